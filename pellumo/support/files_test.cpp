/*
 * Runs the support layer's paths, files, folders, temporary names and streams against the real
 * file system. The fixture makes a new temporary folder for each test and deletes it afterwards;
 * helpers build paths inside it and turn results into strings that are easy to compare. Some
 * failures come back as return codes, while others are raised and caught through catchError, and
 * the tests tell the two apart. The last test works on streams in memory and needs no folder.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "system/work_limit.h"

#include <gmock/gmock.h>

#include <unistd.h>

#include <fstream>
#include <memory>

using namespace pellumo;
using namespace pellumo::support;
using testing::ElementsAre;

namespace {

namespace fs = std::filesystem;

// Lets a unique_ptr give a path back through releasePath, so that temporaries inside an
// expectation are freed as well.
struct ReleasePath {
    void operator()(Path path) const { releasePath(nullptr, path); }
};
using OwnedPath = std::unique_ptr<PathRecord, ReleasePath>;

// What value and extra mean depends on the form: DIPath takes a string and an optional base path,
// FolderPathName takes a folder path and then a name.
OwnedPath pathOf(const char* form, const void* value, const void* extra = nullptr)
{
    return OwnedPath{createPath(nullptr, internAtom(form), value, extra)};
}

// A null path becomes "none", so refused input can be expected in the same way as a real path.
std::string string(const OwnedPath& path)
{
    return path ? path->file.string() : "none";
}

// Copies the string before freeing it, because the caller of the routine owns the buffer.
std::string taken(char* string)
{
    const std::string result = string;
    freeMemory(string);
    return result;
}

class Files : public testing::Test {
protected:
    void SetUp() override
    {
        // getTempPath only chooses a name, so the folder has to be created here. Its parent
        // already exists, which is why no parents are asked for.
        folder.reset(getTempPath(nullptr, nullptr));
        ASSERT_TRUE(folder);
        ASSERT_EQ(createFolder(nullptr, folder.get(), false), 0);
    }
    void TearDown() override
    {
        // Taking an error code keeps a failed clean-up from throwing out of the fixture.
        std::error_code error;
        fs::remove_all(folder->file, error);
    }

    OwnedPath in(const char* name) { return pathOf("FolderPathName", folder.get(), name); }

    // A function that returns a value can't use ASSERT, so a failed open is recorded as a failure
    // and the handle is returned all the same.
    HostFile opened(const char* name, std::uint16_t mode)
    {
        HostFile file = nullptr;
        EXPECT_EQ(openFile(nullptr, in(name).get(), mode, &file), 0) << name;
        return file;
    }

    void write(const char* name, const std::string& content)
    {
        // The stream is a temporary and closes at the end of the statement, so the content is in
        // the file before the next step reads it.
        std::ofstream{folder->file / name} << content;
    }

    OwnedPath folder;
};

}

TEST_F(Files, PathsAreMadeOfEveryForm)
{
    const std::string base = string(folder);
    write("file", "");
    const OwnedPath file = in("file");
    const HostText text = text::newTextFromString("日本\\a", 2);
    const HostText name = text::newTextFromString("日本.pdf", 2);
    using Case = std::tuple<const char*, const void*, const void*, std::string>;
    // Each row gives form, value, extra and the expected path. "/a/./b/../c.pdf" loses "." and
    // lets "b/.." cancel out, which leaves "/a/c.pdf". With a file as base, ".." starts from the
    // file's folder and so gives the parent of that folder. A backslash separates folders in
    // DIPathWithASText but is an ordinary character in POSIXPath. FolderPathName refuses names
    // that would leave the folder, and CFURLRef refuses a cut-off escape and a scheme other than
    // file.
    for (const auto& [form, value, extra, expected] : std::initializer_list<Case>{
             {"DIPath", "/a/./b/../c.pdf", nullptr, "/a/c.pdf"},
             {"DIPath", "/a/b/", nullptr, "/a/b"},
             {"DIPath", "c.pdf", folder.get(), base + "/c.pdf"},
             {"DIPath", "c.pdf", file.get(), base + "/c.pdf"}, // beside a file
             {"DIPath", "..", file.get(), fs::path{base}.parent_path()},
             {"Cstring", "/caf\x8E", nullptr, "/café"}, // in the platform's encoding
             {"Cstring", "/café", nullptr, "/café"},
             {"DIPathWithASText", text, folder.get(), base + "/日本/a"},
             {"POSIXPath", "/a\\b", nullptr, "/a\\b"},
             {"FolderPathNameWithASText", folder.get(), name, base + "/日本.pdf"},
             {"CFURLRef", "file:///a%20b%C3%A9", nullptr, "/a bé"},
             {"CFURLRef", "file:///a%2", nullptr, "none"},
             {"CFURLRef", "https://host/a", nullptr, "none"},
             {"DIPath", "", nullptr, "none"},
             {"FolderPathName", folder.get(), "../x", "none"},
             {"FolderPathName", folder.get(), "..", "none"},
             {"no such form", "/a", nullptr, "none"},
         })
        EXPECT_EQ(string(pathOf(form, value, extra)), expected) << form;
    text::destroyText(text);
    text::destroyText(name);
}

TEST_F(Files, WhatAPathSaysMakesItAgain)
{
    const HostText text = text::newText();
    // "a%20b" is there because percent signs must stay as they are outside URLs.
    for (const char* name : {"plain", "café", "日本", "a%20b"}) {
        const OwnedPath path = in(name);
        getPathDisplayText(nullptr, path.get(), nullptr, text);
        EXPECT_EQ(string(pathOf("DIPathWithASText", text)), string(path));
        // The local variable hides the helper of the same name, which is why the next line calls
        // ::string.
        const std::string string = taken(getPathString(nullptr, path.get(), nullptr));
        EXPECT_EQ(::string(pathOf("Cstring", string.c_str())), ::string(path));
        // With a folder as the third argument the text is relative to that folder, so just the
        // name remains.
        getPathDisplayText(nullptr, path.get(), folder.get(), text);
        EXPECT_EQ(utf8Of(text), name);
    }
    EXPECT_EQ(taken(getDIPathString(nullptr, pathOf("POSIXPath", "/é").get())), "/\x8E");

    // "a.otf" needs 6 bytes with its terminator and fits; "long name" needs 10 and doesn't. The
    // buffer still holds the first name at that point, so the empty string shows that a failure
    // clears it.
    char buffer[8];
    EXPECT_EQ(getPathStringToBuffer(nullptr, in("a.otf").get(), buffer, sizeof buffer), 0);
    EXPECT_STREQ(buffer, "a.otf");
    EXPECT_NE(getPathStringToBuffer(nullptr, in("long name").get(), buffer, sizeof buffer), 0);
    EXPECT_STREQ(buffer, "");

    const OwnedPath root = pathOf("DIPath", "/");
    EXPECT_EQ(string(OwnedPath{getParentPath(nullptr, in("x").get())}), string(folder));
    // The root has no parent, and the answer is null rather than the root again.
    EXPECT_EQ(getParentPath(nullptr, root.get()), nullptr);
    text::destroyText(text);
}

TEST_F(Files, ReadWriteAndChangeTheirSize)
{
    HostFile file = opened("f", fileOpenRead | fileOpenWrite | fileOpenCreate);
    char buffer[16] = {};
    EXPECT_EQ(writeFile(file, "0123456789", 10), 10u);
    EXPECT_EQ(getFilePosition(file), 10u);
    // Position 8 of 10 bytes leaves 2 to read, although 16 are asked for.
    setFilePosition(file, 8);
    EXPECT_EQ(readFile(file, buffer, 16), 2u) << "short only at the end";
    setFileSize(file, 4);
    EXPECT_EQ(getFileSize(file), 4u);
    // A size above 32 bits: 4294967296 + 5. getFileSize can't express it and answers 0xFFFFFFFF,
    // while getFileSize64 gives it in full. Reading from 4294967296 then finds the last 5 bytes.
    setFileSize64(file, (std::int64_t{1} << 32) + 5);
    EXPECT_EQ(getFileSize64(file), (std::int64_t{1} << 32) + 5);
    EXPECT_EQ(getFileSize(file), 0xFFFFFFFF);
    setFilePosition64(file, std::int64_t{1} << 32);
    EXPECT_EQ(readFile(file, buffer, 16), 5u);
    // A negative position is raised as an error, not returned.
    EXPECT_EQ(catchError([&] { setFilePosition64(file, -1); }), errFilePosition);
    EXPECT_EQ(getFileOpenMode(file), 7);
    // setFileMode returns the mode from before the call, and its last argument is the mask of bits
    // to change. 0x100C is set first; clearing the bit 4 leaves 0x1008, which the third call
    // returns while its mask of 0 changes nothing.
    EXPECT_EQ(setFileMode(file, 0x100C, 0x100C), 0u);
    EXPECT_EQ(setFileMode(file, 0, 4), 0x100Cu);
    EXPECT_EQ(setFileMode(file, 0xFFFF, 0), 0x1008u);
    EXPECT_EQ(flushFile(file), 0);
    EXPECT_EQ(closeFile(file), 0);

    file = opened("f", fileOpenWrite | fileOpenCreate);
    EXPECT_EQ(getFileSize(file), 0u) << "creating empties";
    // Reading without the right to read raises an error, whereas writing to a file opened for
    // reading just reports 0 bytes written.
    EXPECT_EQ(catchError([&] { readFile(file, buffer, 1); }), errFileRead);
    EXPECT_EQ(closeFile(file), 0);
    file = opened("f", fileOpenRead);
    EXPECT_EQ(writeFile(file, "x", 1), 0u);
    // Closing the descriptor behind the handle's back makes closeFile fail. The second call
    // returns 0, so a failed close must not be tried again on the same descriptor.
    close(file->descriptor);
    EXPECT_NE(closeFile(file), 0);
    EXPECT_EQ(closeFile(file), 0) << "may be called again";
}

TEST_F(Files, ErrorsComeAsCodes)
{
    write("f", "");
    // A value other than null, so that the check below proves that a failed open resets the
    // handle.
    HostFile file = reinterpret_cast<HostFile>(1);
    EXPECT_EQ(openFile(nullptr, in("missing").get(), fileOpenRead, &file), errFileNotFound);
    EXPECT_EQ(file, nullptr);
    // Writing without fileOpenCreate doesn't make a missing file.
    EXPECT_EQ(openFile(nullptr, in("missing").get(), fileOpenWrite, &file), errFileNotFound);
    EXPECT_EQ(openFile(nullptr, folder.get(), fileOpenRead, &file), errFileIsFolder);
    EXPECT_EQ(openFile(nullptr, nullptr, fileOpenRead, &file), errBadParameter);

    FileInfo info;
    EXPECT_EQ(getFileInfo(nullptr, in("missing").get(), &info), errFileNotFound);
    // The record is reset before the file is looked up, so exists is 0 even though the call
    // failed.
    EXPECT_EQ(info.exists, 0);
    EXPECT_EQ(removeFile(nullptr, in("missing").get()), errFileNotFound);
    EXPECT_EQ(removeFolder(nullptr, in("missing").get()), errFileNotFound);
    // The file "f" written above keeps the folder from being empty.
    EXPECT_EQ(removeFolder(nullptr, folder.get()), errFolderNotEmpty);
    EXPECT_EQ(createFolder(nullptr, in("f").get(), true), errFileExists);
    const OwnedPath deep = pathOf("DIPath", "a/b/c", folder.get());
    // Without parents the missing "a/b" makes this fail; the next call creates "a" and "a/b"
    // before "c".
    EXPECT_EQ(createFolder(nullptr, deep.get(), false), errFileNotFound);
    EXPECT_EQ(createFolder(nullptr, deep.get(), true), 0);
    EXPECT_EQ(getFileInfo(nullptr, deep.get(), &info), 0);
    EXPECT_EQ(info.kind, 1);
}

TEST_F(Files, FoldersTellTheirItemsAndLinksAreFiles)
{
    write("b", "12345");
    fs::create_directory(folder->file / "a");
    fs::create_directory_symlink(folder->file / "a", folder->file / "link");
    std::vector<std::string> items;
    FileInfo info;
    Path item = nullptr;
    FolderItems walk = firstFolderItem(nullptr, folder.get(), &info, &item);
    // Each item belongs to the caller, and OwnedPath frees it within the loop. The walk itself
    // stays allocated after the last item until endFolderItems.
    for (bool more = walk; more; more = nextFolderItem(walk, &info, &item)) {
        // The name is followed by the kind, 1 for a folder and 0 for a file. A "?" would mark a
        // file without a modification time.
        items.push_back(OwnedPath { item } -> file.filename().string() + std::to_string(info.kind)
            + (info.kind || info.hasModificationTime ? "" : "?"));
        // Items come sorted by path, so the second one is "b" with its 5 bytes.
        if (items.size() == 2) {
            EXPECT_EQ(info.fileSize, 5u);
        }
    }
    endFolderItems(walk);
    EXPECT_THAT(items, ElementsAre("a1", "b0", "link0"));
    // An empty folder and a missing one both give no walk at all.
    EXPECT_EQ(firstFolderItem(nullptr, in("a").get(), nullptr, &item), nullptr);
    EXPECT_EQ(firstFolderItem(nullptr, in("missing").get(), nullptr, &item), nullptr);
    EXPECT_EQ(item, nullptr);

    FileSystem fileSystem = getDefaultFileSystem();
    // Here the link is followed to "a", unlike in the walk above, where it counts as a file.
    EXPECT_TRUE(fileSystem->isSameItem(in("a").get(), in("link").get()));
    EXPECT_FALSE(fileSystem->isSameItem(in("a").get(), in("b").get()));
    EXPECT_TRUE(fileSystem->isSameItem(in("x").get(), in("x").get())) << "need not exist";
}

TEST_F(Files, MovingRefusesAnExistingTarget)
{
    write("old", "content");
    write("taken", "");
    HostFile file = opened("old", fileOpenRead);
    MachineFile machineFile = nullptr;
    FileSystem fileSystem = nullptr;
    getFileMachineHandle(file, &machineFile, &fileSystem);
    // The refused move must leave the source and its handle usable, since the next move uses both.
    EXPECT_EQ(
        fileSystem->moveFile(&machineFile, in("old").get(), in("taken").get()), errFileExists);
    EXPECT_EQ(fileSystem->moveFile(&machineFile, in("old").get(), in("new").get()), 0);
    file = fileFromMachineHandle(machineFile, fileSystem);
    // The file made from the machine handle knows its new path, and its 7 bytes are "content".
    EXPECT_EQ(string(OwnedPath{getFilePath(file)}), string(in("new")));
    EXPECT_EQ(getFileSize(file), 7u);
    closeFile(file);
    EXPECT_FALSE(fs::exists(folder->file / "old"));
}

TEST_F(Files, TemporaryPathsAreFreeAndNeverTheSame)
{
    const OwnedPath first{getTempPath(nullptr, nullptr)};
    const OwnedPath second{getTempPath(nullptr, nullptr)};
    EXPECT_NE(string(first), string(second));
    EXPECT_FALSE(fs::exists(first->file));
    EXPECT_EQ(
        OwnedPath { getTempPath(nullptr, folder.get()) } -> file.parent_path(), folder->file);
    // "dummy" isn't a folder, so the new path lies beside it, in its parent.
    EXPECT_EQ(
        OwnedPath { getTempPath(nullptr, in("dummy").get()) } -> file.parent_path(), folder->file);
    // Neither "/missing/x" nor its parent is a folder, so there is nowhere to put a file.
    EXPECT_EQ(getTempPath(nullptr, pathOf("DIPath", "/missing/x").get()), nullptr);

    // This removes the temporary folder of the whole process, with the fixture's own folder inside
    // it, so it has to come last.
    fs::remove_all(first->file.parent_path());
    const OwnedPath third{getTempPath(nullptr, nullptr)};
    EXPECT_TRUE(fs::is_directory(third->file.parent_path())) << "made again when it is gone";
}

// A small file that unfolds would otherwise be its own leave to take more.
TEST_F(Files, OnlyWhatComesFromOutsideRaisesTheLimitOfMemory)
{
    constexpr std::size_t size = std::size_t{1} << 33;
    write("unpacked", "");
    // 8 GiB in size but without written content, so file systems that keep holes spend hardly any
    // space on it.
    fs::resize_file(folder->file / "unpacked", size);
    const os::WorkLimit limit;
    // The round inside the temporary folder comes first, while no file from outside has raised the
    // limit yet.
    for (const bool isOutside : {false, true}) {
        const OwnedPath moved{getTempPath(nullptr, nullptr)};
        // A sibling of the temporary folder whose path begins with the same characters, so a plain
        // comparison of prefixes would wrongly take it for a temporary file.
        const fs::path outside = moved->file.parent_path().string() + ".outside";
        if (isOutside)
            fs::rename(folder->file / "unpacked", outside);
        HostFile file = nullptr;
        const OwnedPath path = isOutside ? pathOf("DIPath", outside.c_str()) : in("unpacked");
        ASSERT_EQ(openFile(nullptr, path.get(), fileOpenRead, &file), 0);
        closeFile(file);
        EXPECT_EQ(os::mayAllocate(size), isOutside);
        fs::remove(outside);
    }
}

TEST_F(Files, StreamsOnFilesHaveTheirOwnPosition)
{
    HostFile file = opened("f", 7);
    writeFile(file, "head", 4);
    ByteStream out = openFileWriteStream(file, 0);
    EXPECT_EQ(writeStream("12345678", 4, 2, out), 2u);
    closeStream(out);
    ByteStream in = openFileReadStream(file, 0);
    char buffer[16];
    // "head" and the 8 streamed bytes make 12. That is two elements of 5; the 2 bytes left over
    // don't count as an element.
    EXPECT_EQ(readStream(buffer, 5, 3, in), 2u) << "whole elements";
    EXPECT_EQ(getFilePosition(file), 12u);
    EXPECT_EQ(catchError([&] { writeStream("x", 1, 1, in); }), errNotSupported);
    closeStream(in);
    closeFile(file);
}

TEST(Streams, RoutinesAreAskedOnceAndDestroyedOnce)
{
    struct State {
        int reads = 0;
        int destroyed = 0;
    } state;
    StreamProcs procs;
    // Gives one byte per call and nothing from the fourth call on. The state comes in through data
    // because a lambda used as a plain function pointer can't capture.
    procs.read = [](void* buffer, std::uint32_t count, void* data) -> std::uint32_t {
        if (++static_cast<State*>(data)->reads > 3)
            return 0;
        *static_cast<char*>(buffer) = 'a';
        return std::min(count, 1u);
    };
    procs.destroy = [](void* data) { ++static_cast<State*>(data)->destroyed; };
    char buffer[8];
    ByteStream stream = newProcsStream(&procs, &state);
    // One byte already makes a whole element, so the stream returns it without asking again for
    // the other 7. The next read needs 2 bytes for its element and uses the second and third
    // calls; the one after it meets the end.
    EXPECT_EQ(readStream(buffer, 1, 8, stream), 1u);
    EXPECT_EQ(state.reads, 1);
    EXPECT_EQ(readStream(buffer, 2, 1, stream), 1u);
    EXPECT_EQ(readStream(buffer, 1, 8, stream), 0u);
    closeStream(stream);
    EXPECT_EQ(state.destroyed, 1);
    // A size too small for the record is refused.
    procs.size = 8;
    EXPECT_EQ(catchError([&] { newProcsStream(&procs, nullptr); }), errBadParameter);

    std::string bytes = "abc";
    stream = openMemoryReadStream(bytes.data(), 3);
    bytes = "xyz";
    EXPECT_EQ(readToEnd(stream), "abc") << "a copy";
    closeStream(stream);
}
