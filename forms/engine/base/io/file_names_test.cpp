/*
 * Checks names of files and addresses as text, and then what the file calls do on disk. The tables
 * pair an input with its expected text; where a name has several parts, they are flattened into
 * one string, so a failure shows them all at once. The tests for copying and for file information
 * also count the files in the folder, which catches leftovers.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/local_copy.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/testing.h"
#include "forms/engine/base/io/url.h"

namespace {

using FileNameTest = IoTest;

template <class Change> std::string changed(const char* name, Change&& change)
{
    xqFileId file(name);
    change(file);
    return std::string(file.getName());
}

}

TEST_F(FileNameTest, NamesAreTakenApart)
{
    // The columns are protocol, device, directory, base name and extension; a local absolute name
    // has no word behind them. A point in a folder's name or at the end of a file's name starts no
    // extension, and "mailto:x" has no protocol for lack of "://".
    for (auto [name, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"C:\\dir\\file.txt", "|C:|\\dir|file|txt"},
             {"/Users/x/f.pdf", "||/Users/x|f|pdf"},
             {"f.txt", "|||f|txt relative"},
             {"dir.d/file", "||dir.d|file| relative"},
             {"archive.tar.gz", "|||archive.tar|gz relative"},
             {"file.", "|||file.| relative"},
             {"/", "||/||"},
             {"", "|||| relative"},
             {"ftp://h/p/f.html", "ftp://||h/p|f|html remote"},
             {"file:///C:/dir/f", "file:///|C:|/dir|f|"},
             {"mailto:x", "|||mailto:x| relative"},
         }) {
        const xqFileId file(name);
        const xqFileId::Parts parts = file.split();
        std::string text;
        for (const xqString& part : {parts.protocol, parts.device, parts.directory, parts.baseName})
            (text += part) += '|';
        text += parts.extension;
        text += file.isRelative() ? " relative" : file.isLocal() ? "" : " remote";
        EXPECT_EQ(text, expected) << name;
    }
    EXPECT_EQ(xqFileId::inFolder("f.xml"_xq, {}).getName(), "/f.xml");
    EXPECT_EQ(xqFileId::inFolder("f.xml"_xq, "a"_xq).getName(), "a/f.xml");
    EXPECT_EQ(xqFileId::inFolder("/abs/f.xml"_xq, "C:\\dir"_xq).getName(), "/abs/f.xml");
}

TEST_F(FileNameTest, PartsAreReplaced)
{
    // Putting a name together again joins directory and file with a backslash but leaves slashes
    // within the directory: "h/p" and "g.html" give "h/p\g.html".
    EXPECT_EQ(
        changed("ftp://h/p/f.html", [](auto& f) { f.setBaseName("g"); }), "ftp://h/p\\g.html");
    // Points, colons and slashes are optional in the new parts: ".xdp" gives one point, "ftp:"
    // gets its slashes and "D" its colon.
    EXPECT_EQ(changed("file:///tmp/f.xml", [](auto& f) { f.setExtension(".xdp"); }),
        "file:///tmp\\f.xdp");
    EXPECT_EQ(changed("f", [](auto& f) { f.setProtocol("ftp:"); }), "ftp://f");
    EXPECT_EQ(changed("C:\\a\\f", [](auto& f) { f.setDrive("D"); }), "D:\\a\\f");
    EXPECT_EQ(changed("ftp://h/f", [](auto& f) { f.setDevice("C:"); }), "C:h\\f");
    EXPECT_EQ(changed("f.x", [](auto& f) { f.setDevicePath("C:\\a"); }), "C:\\a\\f.x");
    EXPECT_EQ(changed("f.x", [](auto& f) { f.setDevicePath("ftp://"); }), "ftp://f.x");
    EXPECT_EQ(changed("a/f.x", [](auto& f) { f.setFileName("g.tar.gz"); }), "a\\g.tar.gz");
    EXPECT_EQ(changed("f.x", [](auto& f) { f.setDefaultExtension("y"); }), "f.x");
    EXPECT_EQ(changed("f", [](auto& f) { f.appendDirectory("x"); }), "\\x\\f");
    EXPECT_EQ(changed("/a/b/f", [](auto& f) { f.removeLastDirectory(); }), "/a\\f");
    // The root survives when its last folder goes: "/a/f" becomes "/f", but "a/f" becomes "f".
    EXPECT_EQ(changed("/a/f", [](auto& f) { f.removeLastDirectory(); }), "/f");
    EXPECT_EQ(changed("a/f", [](auto& f) { f.removeLastDirectory(); }), "f");
    EXPECT_EQ(xqFileId("C:\\a\\f"_xq).getDevicePath(), "C:\\a");

    for (auto [name, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"C:/dir/sub/file.TXT", "C:\\dir\\sub\\file.TXT"},
             {"file:///tmp/f", "\\tmp\\f"},
             {"..", ".."},
         })
        EXPECT_EQ(xqFileId(name).getNormalizedName(), expected);
    // Folders nearest the file go first. The full name has 28 characters; for 26 "second" gives
    // way, which leaves 25, and for 20 "first" does as well, which leaves 19. Only then is the
    // base name cut, and the extension stays.
    for (auto [length, expected] : std::initializer_list<std::pair<std::size_t, const char*>>{
             {99, "C:\\first\\second\\document.pdf"},
             {26, "C:\\first\\...\\document.pdf"},
             {20, "C:\\...\\document.pdf"},
             {17, "C:\\...\\docu....pdf"},
         })
        EXPECT_EQ(
            xqFileId("C:\\first\\second\\document.pdf"_xq).getAbbreviatedName(length), expected);
}

TEST_F(FileNameTest, NamesAreRelatedToOthers)
{
    newFile("f", "");
    const std::string folderName = folder;
    const auto absolute = [&](const char* name, const std::string& base) {
        return changed(name, [&](auto& f) { f.makeAbsolute(xqFileId(base.c_str())); });
    };
    EXPECT_EQ(absolute("x\\f.txt", "C:\\a\\b.pdf"), "C:\\a\\x\\f.txt");
    // The base is a folder here, so the name goes into it; of "C:\a\b.pdf" above, the last part
    // was dropped as a file's name. The folder's parent keeps its slashes, and only the last two
    // joints are backslashes.
    EXPECT_EQ(absolute("f.txt", folderName),
        folder.parent_path().string() + "\\" + folder.filename().string() + "\\f.txt");
    EXPECT_EQ(absolute("/x/f.txt", "C:\\a\\b.pdf"), "/x/f.txt");
    EXPECT_EQ(absolute("file:///x/f.txt", "C:\\a\\b.pdf"), "file:///x/f.txt");

    const auto relative = [&](const char* name, const char* base) {
        return changed(name, [&](auto& f) { f.makeRelative(xqFileId(base)); });
    };
    EXPECT_EQ(relative("C:\\a\\b\\f.txt", "C:\\a\\x.pdf"), "b\\f.txt");
    // Another drive leaves no relative way, and "C:\ab" merely begins with the same letters as
    // "C:\a": whole folder names have to match.
    EXPECT_EQ(relative("C:\\a\\b\\f.txt", "D:\\a\\x.pdf"), "C:\\a\\b\\f.txt");
    EXPECT_EQ(relative("C:\\ab\\f.txt", "C:\\a\\x.pdf"), "C:\\ab\\f.txt");

    const auto resolve = [](auto& f) { f.resolveFullName(); };
    EXPECT_EQ(changed("/a/f", resolve), "/a/f");
    EXPECT_EQ(changed("a/f", resolve), std::filesystem::current_path() / "a/f");
}

TEST(Url, IsTakenApartAndPutTogether)
{
    // The columns are scheme, user, password, host, port and path. Colons within brackets belong
    // to the host, the path loses its first slash and keeps the query, and a word without a scheme
    // counts as the host.
    for (auto [url, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"ftp://me:secret@h:8080/a/b?q=1", "ftp|me|secret|h|8080|a/b?q=1"},
             {"ftp://[::1]:21", "ftp|||[::1]|21|"},
             {"mailto:me@there", "mailto|me||there||"},
             {"plain", "|||plain||"},
         }) {
        const UrlParts parts = ParseUrl(url);
        std::string text(parts.scheme);
        for (const xqString& part :
            {parts.user, parts.password, parts.host, parts.port, parts.path})
            (text += '|') += part;
        EXPECT_EQ(text, expected);
    }
    EXPECT_EQ(ComposeUrl("FTP"_xq, "h"_xq, {}, "p"_xq), "FTP://h/p");
    EXPECT_EQ(ComposeUrl("mailto"_xq, "h"_xq, "1"_xq, {}), "mailto:h:1");
}

TEST_F(FileNameTest, LocalNamesAreFound)
{
    // A "file:" address gives "C:" for "C|" and a path without the root's slash; "localhost"
    // counts as no host, while another host gives an empty name. Plain names come back unchanged.
    for (auto [name, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"file:///C|/dir/f.xml", "C:/dir/f.xml"},
             {"file://localhost/C|/f.xml", "C:/f.xml"},
             {"file://otherhost/f.xml", ""},
             {"FILE:/tmp/f.xml", "tmp/f.xml"},
             {"/Users/x/f.xml", "/Users/x/f.xml"},
             {"folder/", "folder/"},
         })
        EXPECT_EQ(xqLocalCopy().resolve(xqFileId(name)), expected) << name;
    EXPECT_EQ(errorOf([] { xqLocalCopy().resolve(xqFileId("file://host"_xq)); }),
        EngineError::cannotReadFile);
    EXPECT_EQ(errorOf([] { xqLocalCopy().resolve(xqFileId("none://host/f"_xq)); }),
        EngineError::unknownProtocol);

    newFile("f.xml", "x");
    // Three spellings of one address have to reach the same file, both for the question and for
    // opening.
    for (const char* start : {"file://", "file://localhost", "file:"}) {
        const xqFileId file((start + (folder / "f.xml").string()).c_str());
        EXPECT_TRUE(file.exists()) << start;
        xqStreamFile stream(file, {.access = xqStreamOpenMode::Access::readWrite});
        EXPECT_EQ(stream.readLine(), "x") << start;
        stream.close();
    }
}

TEST_F(FileNameTest, FilesAreCopiedAndMovedWholeOrNotAtAll)
{
    // The copy has to take more than one write, or the simulated full disk below would never be
    // met.
    const std::string large(40000, 'x');
    const xqFileId source = newFile("source", large);
    const xqFileId target = newFile("target", "old");
    EXPECT_EQ(errorOf([&] { source.copyTo(target, false); }), EngineError::cannotCopyFile);
    EXPECT_EQ(errorOf([&] { file("missing").copyTo(target, true); }), EngineError::cannotCopyFile);
    EXPECT_EQ(errorOf([&] { source.copyTo(xqFileId(folder.c_str()), true); }),
        EngineError::cannotCopyFile);
    // moveTo changes its id, so it works on a copy of the constant source.
    EXPECT_EQ(
        errorOf([&] { xqFileId(source).moveTo(target, false); }), EngineError::cannotMoveFile);
    EXPECT_EQ(errorOf([&] { file("missing").moveTo(target, true); }), EngineError::cannotMoveFile);
    {
        static int calls;
        // The counter is static because a lambda that becomes a plain function pointer can't
        // capture; the first write passes and later ones write 0 bytes.
        calls = 0;
        const ReplacedEntry fullDisk(
            PeluSupport.writeFile, +[](HostFile file, const void* bytes, std::uint32_t count) {
                return ++calls < 2 ? pellumo::support::writeFile(file, bytes, count) : 0;
            });
        EXPECT_EQ(errorOf([&] { source.copyTo(target, true); }), EngineError::cannotCopyFile);
    }
    // None of the failures above may have touched the target.
    EXPECT_EQ(contentOf("target"), "old");
    source.copyTo(source, true);
    EXPECT_EQ(contentOf("source"), large);

    source.copyTo(target, true);
    EXPECT_EQ(contentOf("target"), large);
    xqFileId moved = newFile("other", "new");
    moved.moveTo(moved, true);
    moved.moveTo(target, true);
    EXPECT_EQ(moved.getName(), target.getName());
    EXPECT_EQ(contentOf("target"), "new");
    EXPECT_EQ(countFiles(), 2) << "nothing is left beside them";
}

TEST_F(FileNameTest, TheHostTellsOfFiles)
{
    const xqFileId there = newFile("f", "12345");
    EXPECT_EQ(there.getSize(), 5);
    EXPECT_GT(there.getModificationDate().date.getYear(), 2000);
    EXPECT_EQ(file("missing").getModificationDate(), xqDateTime());
    const xqFileId sub = file("sub");
    sub.createFolder();
    EXPECT_TRUE(sub.isFolder());
    EXPECT_EQ(sub.getSize(), 0);
    sub.removeFolder();
    there.remove();
    EXPECT_EQ(countFiles(), 0);
    EXPECT_FALSE(xqFileId().fileExists());

    xqFileId temporary;
    temporary.makeTemporary("xml"_xq);
    EXPECT_EQ(temporary.getExtension(), "xml");
    EXPECT_FALSE(temporary.fileExists());

    const CAS::Path path = there.getHostPath();
    xqFileId made = xqFileId::fromHostPath(path.fileSystem(), path.handle());
    EXPECT_EQ(made.getName(), there.getName());
    // A new name has to drop the path the id was made from, or getHostPath would still lead to the
    // old file.
    made.setName(sub.getName());
    EXPECT_TRUE(made.getHostPath().isSame(sub.getHostPath()));
}
