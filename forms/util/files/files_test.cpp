/*
 * Runs the file helpers on the machine's real file system and checks with std::filesystem what
 * they leave there. The tests follow temporary and scratch files from their making to their
 * removal, compare names and paths in their shown and encoded forms, and look for files around the
 * running program.
 */
#include "forms/util/files/file_names.h"
#include "forms/util/files/host_process.h"
#include "forms/util/files/temp_files.h"

#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/testing/host_test.h"

#include <filesystem>
#include <fstream>
#include <string>

namespace {

namespace fs = std::filesystem;
using FilesTest = pellumo::HostTest;

CAS::Text text(const char* utf8)
{
    CAS::Text result;
    result.setFromUTF8(utf8);
    return result;
}

fs::path fileOf(const CAS::Path& path)
{
    return path.toPathString();
}

CAS::Path pathOf(const char* file)
{
    CAS::Path path;
    path.fromString(file, CAS::PathSyntax::platform);
    return path;
}

}

TEST_F(FilesTest, TemporaryFilesGoWithTheirHolder)
{
    fs::path folder, outside = fs::temp_directory_path() / "forms_util_outside";
    fs::create_directories(outside / "kept");
    {
        TempFilePath file;
        // Saving reads the stream but does not close it, so that is left to the test.
        const ByteStream stream = PeluSupport.openMemoryReadStream("data", 4);
        ASSERT_EQ(file.saveStream(stream, text("a b.txt")), 0);
        PeluSupport.closeStream(stream);
        EXPECT_EQ(fileOf(file.path()).filename(), "a b.txt");
        EXPECT_EQ(fs::file_size(fileOf(file.path())), 4u);
        folder = fileOf(file.path()).parent_path();
        // Folders inside the folder make the removal recurse, and the link leads to a folder with
        // content that must survive it.
        fs::create_directories(folder / "more" / "below");
        fs::create_directory_symlink(outside, folder / "link");

        // Each of these could name something outside the folder, so it is refused before anything
        // is made on the disk.
        for (const char* name : {"../x", "..", "a/b", "/etc/x"})
            EXPECT_EQ(file.createEmpty(text(name)), errBadParameter) << name;
        EXPECT_TRUE(fs::exists(fileOf(file.path()))) << "it keeps what it has";
    }
    EXPECT_FALSE(fs::exists(folder));
    EXPECT_TRUE(fs::exists(outside / "kept")) << "links are not followed";
    fs::remove_all(outside);

    TempFilePath untitled;
    EXPECT_EQ(untitled.createEmpty(CAS::Text()), 0);
    EXPECT_EQ(fileOf(untitled.path()).filename(), "Untitled.pdf");
}

TEST_F(FilesTest, ScratchFilesHaveFoldersOfTheirOwn)
{
    const CAS::Path a = MakeScratchFile(text("http://x/y/name.xml"));
    const CAS::Path b = MakeScratchFile(text("name.xml"));
    EXPECT_EQ(fileOf(a).filename(), "name.xml");
    EXPECT_NE(fileOf(a).parent_path(), fileOf(b).parent_path());
    EXPECT_TRUE(fs::is_directory(fileOf(a).parent_path()));
    // No file was made at these paths: the folder must go although there is no file in it to
    // remove.
    for (const CAS::Path& path : {a, b}) {
        RemoveScratchFile(path);
        EXPECT_FALSE(fs::exists(fileOf(path).parent_path()));
    }
    // Behind the last slash these leave an empty name twice and then "..", and neither is taken.
    for (const char* name : {"", "x/", "x/.."})
        EXPECT_FALSE(MakeScratchFile(text(name)).hasPath()) << name;
}

TEST_F(FilesTest, NamesAreMadeFitToShowAndToStore)
{
    const auto shorten
        = [](const char* file) { return ShortenFileNameForDisplay(pathOf(file), 9).utf8(); };
    // "Quarterly" fills the 9 units, then come three dots and the extension with its own. "short"
    // has 5 and stays whole.
    EXPECT_EQ(shorten("/x/Quarterly report.pdf"), "Quarterly....pdf");
    EXPECT_EQ(shorten("/x/short.pdf"), "short.pdf");
    EXPECT_EQ(shorten("/x/name"), "name");

    CAS::Text name = text("a:b?\xC3\xA9");
    EXPECT_TRUE(CheckFileNameChars(name, false));
    // The call before stripped nothing, so the marks are found again; this one removes them, and
    // the next finds none.
    EXPECT_TRUE(CheckFileNameChars(name, true));
    EXPECT_EQ(name.utf8(), "ab\xC3\xA9");
    EXPECT_FALSE(CheckFileNameChars(name, true));

    EXPECT_EQ(EncodeNameChars("A b"), "A_20b");
    EXPECT_EQ(EncodeNameChars("A b", true), "a_20b");
    // An underscore is encoded too, so a name that looks like an escape, such as "_20", comes back
    // unchanged.
    for (const char* any : {"A b_2", "\xC3\xA9_", "_20"})
        EXPECT_EQ(DecodeNameChars(EncodeNameChars(any)), any);
    // One digit behind the underscore makes no escape, and the text stays as it is.
    EXPECT_EQ(DecodeNameChars("a_2"), "a_2");
}

TEST_F(FilesTest, PathsAreShownFromTheirBase)
{
    EXPECT_EQ(GetPathSpecString(pathOf("/a/b/c.pdf")), "/a/b/c.pdf");
    EXPECT_EQ(GetPathSpecString(pathOf("/usr/b/c.pdf"), pathOf("/usr")), "b/c.pdf");
    const CAS::Path path = MakeDIPath(text("b/c.pdf"), pathOf("/usr"));
    EXPECT_EQ(path.toPathString(), "/usr/b/c.pdf");
}

TEST_F(FilesTest, TheProgramAndThePluginKnowTheirFiles)
{
    EXPECT_FALSE(IsBrowserPluginHost());
    EXPECT_TRUE(fs::exists(fileOf(GetPluginExecutablePath())));
    EXPECT_FALSE(FindSupportFile("no such file").hasPath());
    EXPECT_EQ(OpenResourceStream("no such icon"), nullptr);
    const ByteStream icon = OpenResourceStream("A_Button_Sm_N.png");
    char bytes[4];
    ASSERT_NE(icon, nullptr);
    EXPECT_EQ(PeluSupport.readStream(bytes, 1, 4, icon), 4u);
    // A PNG file starts with a byte that is no ASCII character, then these three letters.
    EXPECT_EQ(std::string(bytes + 1, 3), "PNG");
    PeluSupport.closeStream(icon);
}
