/*
 * Checks paths, the folder walker and file access against real files on disk. The fixture gives
 * each test a fresh temporary folder and deletes it with its contents afterwards. Its helpers
 * write and read there through the standard library, so the host's view is compared with something
 * that does not go through the host. Paths are made from the folder's name and an item's name;
 * nothing has to exist under that name.
 */
#include "forms/host/files/path.h"

#include "forms/host/files/file.h"
#include "forms/host/files/folder_walker.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/testing/host_test.h"

#include <filesystem>
#include <fstream>
#include <vector>

namespace CAS {
namespace {

class PathTest : public pellumo::HostTest {
protected:
    PathTest()
    {
        // mkdtemp replaces the six X in place, so the pattern has to be a string of our own that
        // can be written to.
        std::string pattern = std::filesystem::temp_directory_path() / "forms_path_XXXXXX";
        folder = mkdtemp(pattern.data());
    }
    ~PathTest() override { std::filesystem::remove_all(folder); }

    void write(const std::string& name, const std::string& content) const
    {
        std::ofstream{folder / name, std::ios::binary} << content;
    }

    std::string read(const std::string& name) const
    {
        // Both helpers work on binary streams, so line ends reach the tests as the bytes they are.
        std::ifstream file{folder / name, std::ios::binary};
        return {std::istreambuf_iterator<char>{file}, {}};
    }

    Path path(const std::string& name) const
    {
        Path made;
        // The path is made in the host's default file system, since the holder was given no other.
        made.fromString((folder / name).c_str(), PathSyntax::platform);
        return made;
    }

    std::filesystem::path folder;
};

}

TEST_F(PathTest, NothingToMakeAPathFromLeavesNone)
{
    Path path = this->path("a");
    EXPECT_TRUE(path.hasPath());
    // The path held a value before, so this also shows that a null text clears it instead of
    // leaving the old one.
    path.fromText(Text{}.handle(), PathSyntax::platform);
    EXPECT_FALSE(path.hasPath());
    path.fromString("", PathSyntax::deviceIndependent);
    EXPECT_FALSE(path.hasPath());
    EXPECT_FALSE(path.isFile());
    EXPECT_EQ(path.getNameAsText(PathName::display).handle(), nullptr);
    // Two holders without a path count as the same, while one without and one with a path do not.
    EXPECT_TRUE(path.isSame(Path{}));
    EXPECT_FALSE(path.isSame(this->path("a")));
}

TEST_F(PathTest, NamesAreAddedAndTakenOff)
{
    Path item = path("sub");
    EXPECT_TRUE(item.createFolder(false));
    EXPECT_TRUE(item.isFolder());
    EXPECT_FALSE(item.createFolder(false)) << "it is there already";

    Path named = item;
    named.appendName("Jörg", "txt");
    write("sub/Jörg.txt", "x");
    EXPECT_TRUE(named.isFile());
    EXPECT_EQ(named.getNameAsText(PathName::posix).utf8(), folder / "sub/Jörg.txt");
    EXPECT_TRUE(named.parent().isSame(item));

    Path sameByText = item;
    // The extension has its dot here and had none in appendName above; both ways lead to
    // sub/Jörg.txt.
    sameByText.fromFolderAndName(
        Text::fromBytes("Jörg", TextFormat::unicode, unicodeUTF8).handle(), ".txt");
    EXPECT_TRUE(sameByText.isSame(named));

    // The file system for Unicode names knows the same files.
    Path unicode{nullptr, PeluSupport.getUnicodeFileSystem()};
    // The holder has a file system but no path yet, and making one from text keeps that file
    // system. The two comparisons below thus go across file systems, once from either side.
    unicode.fromText(
        named.getNameAsText(PathName::display).handle(), PathSyntax::deviceIndependent);
    EXPECT_TRUE(unicode.isSame(named));
    EXPECT_TRUE(named.isSame(unicode));
}

TEST_F(PathTest, TemporaryPlacesAreNew)
{
    for (const bool inHostFolder : {false, true}) {
        Path first, second;
        EXPECT_TRUE(first.makeTempFile(inHostFolder));
        EXPECT_TRUE(second.makeTempFile(inHostFolder));
        // Neither place has been written to, so the second call has to differ from the first
        // without finding a file there.
        EXPECT_FALSE(first.isSame(second));
        EXPECT_FALSE(first.isFile());
    }
}

TEST_F(PathTest, FormFilesAreKnownByNameAndContent)
{
    using Kind = Path::Kind;
    write("a.PDF", "%PDF-1.7\n");
    write("b.fdf", "%FDF-1.2\n");
    write("c.fdf", "nothing");
    write("d.txt", "%PDF-1.7\n");
    write("e.pdf", "");
    struct Case {
        const char* name;
        bool checkContent;
        Kind kind;
        bool expected;
    };
    // The extension counts in any case of letters, as a.PDF shows. The content check can only
    // narrow the answer: c.fdf passes by name and fails by content, while d.txt fails although it
    // holds a PDF header. Without the check the file need not even exist, as with missing.pdf.
    for (const auto& [name, checkContent, kind, expected] : std::initializer_list<Case>{
             {"a.PDF", true, Kind::pdf, true},
             {"a.PDF", false, Kind::fdf, false},
             {"b.fdf", true, Kind::either, true},
             {"b.fdf", true, Kind::fdf, true},
             {"c.fdf", false, Kind::either, true},
             {"c.fdf", true, Kind::either, false},
             {"d.txt", true, Kind::either, false},
             {"e.pdf", true, Kind::pdf, false},
             {"missing.pdf", true, Kind::pdf, false},
             {"missing.pdf", false, Kind::pdf, true},
         })
        EXPECT_EQ(path(name).isPDFOrFDF(checkContent, kind), expected) << name;
}

TEST_F(PathTest, FoldersAreWalkedThroughWithAllTheyHold)
{
    std::filesystem::create_directories(folder / "sub/empty");
    write("a", "");
    write("sub/b", "");
    // An empty name yields the folder itself, with a separator at its end.
    const Path root = path("");
    std::vector<std::string> names;
    FolderWalker walker;
    // The names are cut to what follows the folder and its slash, so that sub/b is compared and
    // not the full path.
    for (bool more = walker.start(root.fileSystem(), root.handle()); more; more = walker.next())
        names.push_back(Path{walker.currentItem(), root.fileSystem()}
                            .getNameAsText(PathName::posix)
                            .utf8()
                            .substr(folder.string().size() + 1));
    const auto at = [&](const char* name) {
        return std::find(names.begin(), names.end(), name) - names.begin();
    };
    // These are a, sub, sub/b and sub/empty; the root itself is not among them.
    EXPECT_EQ(names.size(), 4U);
    // For a name that was not found the result is the list's size, 4, so anything less means that
    // it is there.
    EXPECT_LT(at("a"), 4);
    EXPECT_LT(at("sub"), at("sub/b"));
    EXPECT_LT(at("sub"), at("sub/empty"));
    EXPECT_FALSE(walker.isCutShort());
    EXPECT_FALSE(walker.start(nullptr, nullptr));

    std::string inside = "sub";
    // This makes a chain of 200 folders below sub. The walker has to give up on the way down and
    // say so, instead of reporting them all.
    for (int i = 0; i < 200; ++i)
        inside += "/n";
    std::filesystem::create_directories(folder / inside);
    int count = 0;
    for (bool more = walker.start(root.fileSystem(), root.handle()); more; more = walker.next())
        ++count;
    EXPECT_TRUE(walker.isCutShort() && count < 200);
}

TEST_F(PathTest, FilesAreReadWrittenAndCopied)
{
    const std::string block(16384, 'x');
    write("a", block);
    File source, copy;
    source.open(path("a"), fileOpenRead | fileOpenWrite);
    // The line end of two characters is written as one, so 4 bytes are added and the file has
    // 16384 + 4 = 16388.
    EXPECT_EQ(source.appendLine("end\r\n"), 4U);
    copy.open(path("b"), fileOpenRead | fileOpenWrite | fileOpenCreate);
    EXPECT_TRUE(File::copyContents(source, copy));
    copy.close();
    EXPECT_EQ(read("b"), block + "end\n");
    // The target was closed above, and copying to it reports failure.
    EXPECT_FALSE(File::copyContents(source, copy));

    EXPECT_EQ(File::readAll(path("a"), 16388).size(), 16388U);
    // The limit may equal the size of 16388 bytes; one byte less raises an error instead of
    // returning part of the file.
    EXPECT_EQ(tryHost([&] { File::readAll(path("a"), 16387); }), 0x400A0019);
    // This is one byte past the end.
    EXPECT_EQ(tryHost([&] { source.seek(16389); }), 0x400A0009);
    // The low 16 bits are masked off, so the test asks for an error of the errFile group and
    // leaves open which.
    EXPECT_EQ(tryHost([&] { File{}.open(path("missing"), fileOpenRead); }) & ~0xFFFF, errFile);
}

}
