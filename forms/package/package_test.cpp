/*
 * Tests packages from the outside: they are opened, changed, saved and read back, and the unzip
 * program is asked whether it finds them whole. Helpers such as open(), put(), get(), list() and
 * errorOf() come from testing.h; an errorOf() equal to PackageError{} means that nothing was
 * thrown. The samples are never saved to: tests that write to one work on a copy. Both they and
 * unzip have to be there, with the samples relative to the working directory.
 */
#include "forms/package/testing.h"

#include <cstdlib>

using pkg::EntryType;
using pkg::openRead;
using pkg::openTruncate;
using pkg::openWrite;
using pkg::PackageError;
using pkg::zip::ZipPackage;

namespace {

const std::string samples = "resources/test-packages/";

struct Options : pkg::IPkgOptions {
    explicit Options(std::uint32_t mimeTypeRules)
        : mimeTypeRules(mimeTypeRules)
    {
    }
    std::uint32_t getOption(std::uint32_t key) const override
    {
        // Other keys get 0, which is the same as having no options.
        return key == pkg::kPkgOptMimetype ? mimeTypeRules : 0;
    }
    std::uint32_t mimeTypeRules;
};

// Other programs agree that it is whole.
bool passesUnzip(const std::string& path)
{
    // The option t checks the data against its checksums without unpacking it. If unzip isn't
    // installed, the status isn't 0 either and the test fails.
    return std::system(("unzip -tqq '" + path + "'").c_str()) == 0;
}

}

using PackageTest = pkg::PackageTest;

TEST_F(PackageTest, ReadsPackagesOfOtherPrograms)
{
    const auto document = open(samples + "document.zip");
    EXPECT_EQ(document->getMimeType(), "application/vnd.example.form");
    EXPECT_EQ(document->getConformanceStatus(), ZipPackage::ConformanceStatus::valid);
    EXPECT_EQ(document->getProperty(pkg::kPkgPropComment), "A comment");
    // A leading slash, ".." and a doubled slash lead to the same entry as the plain name.
    EXPECT_EQ(get(*document, "/META-INF/../META-INF//manifest.xml"), "<manifest/>");
    // The DOS date in hexadecimal digits: 5D58 is 46 << 9 | 10 << 5 | 24, so year 46 after 1980,
    // month 10, day 24.
    EXPECT_EQ(document->getFile("mimetype")->getProperty(pkg::kPkgPropDate), "5D58");
    EXPECT_EQ(document->getEntryType("META-INF/"), EntryType::none) << "it has no entry of its own";
    EXPECT_EQ(document->getEntryType("/"), EntryType::directory);
    // The second argument demands that the entry exists. Without it, the caller gets an object
    // that can be written.
    EXPECT_EQ(errorOf([&] { document->getFile("missing", true); }), PackageError::entryNotFound);

    // With data descriptors and fields for large files.
    const auto streamed = open(samples + "streamed.zip");
    EXPECT_EQ(streamed->getConformanceStatus(), ZipPackage::ConformanceStatus::missingMimeType);
    EXPECT_EQ(get(*streamed, "a.txt").size(), 180u);
    EXPECT_EQ(get(*streamed, "caf\u00e9.txt"), "stored");
}

TEST_F(PackageTest, ListsWhatStandsInADirectory)
{
    const auto document = open(samples + "document.zip");
    // The iterator gives only what stands directly in the directory, so each subdirectory appears
    // once, with its slash.
    const auto names = [&](const pkg::zip::ZipPkgDirectory& directory) {
        std::string result;
        for (auto entry = document->getEntryIterator(&directory); entry.isValid(); entry.next())
            result += entry.current()->getName() + " ";
        return result;
    };
    // Neither file has been saved when the names are listed. The new one also makes "Designs/sub/"
    // appear, which has no entry of its own.
    put(*document, "Designs/sub/new.xml", "");
    put(*document, "Designs/Pellumo.xdp", "changed");
    EXPECT_EQ(names(*document->getRootDirectory()), "mimetype Designs/ META-INF/ ");
    EXPECT_EQ(names(*document->getDirectory("Designs")), "Designs/Pellumo.xdp Designs/sub/ ");
    document->getFile("mimetype")->remove();
    EXPECT_EQ(names(*document->getRootDirectory()), "Designs/ META-INF/ ");
    document->getDirectory("Designs")->remove();
    EXPECT_EQ(names(*document->getRootDirectory()), "Designs/ META-INF/ ") << "it isn't empty";
}

TEST_F(PackageTest, AnEntryForTheRootIsPassedOver)
{
    {
        const auto package = open(path("root.zip"), openWrite);
        put(*package, "a.txt", "a");
        // The name is one character long, so it can be turned into "/" without moving anything.
        // The entry is written last, where rfind() will find its headers.
        put(*package, "x", "");
        package->save();
    }
    std::string content = pkg::contentOf(path("root.zip"));
    // A name starts 30 bytes into a local header and 46 bytes into a directory record. Both have
    // to be changed, or they would contradict each other.
    for (const auto& [signature, name] : {std::pair{"PK\3\4", 30U}, {"PK\1\2", 46U}})
        content[content.rfind(signature) + name] = '/';
    pkg::writeFile(path("root.zip"), content);
    const auto package = open(path("root.zip"), openRead | openWrite);
    put(*package, "b.txt", "b");
    package->save();
    // The entry named "/" is gone from the list, and its neighbours have survived the saving.
    EXPECT_EQ(list(*open(path("root.zip"))), "a.txt=a\nb.txt=b\n");
}

TEST_F(PackageTest, OtherProgramsReadWhatIsWritten)
{
    const std::string file = path("new.zip");
    const std::string text(100'000, 'x');
    {
        const auto package
            = pkg::zip::GetPackageFactory().createPackage(file, "application/x-test", true);
        // Goes straight into the target, since no other stream is open.
        put(*package, "text.txt", text);
        put(*package, "empty.txt", "");
        package->getDirectory("folder")->create();
        package->setProperty(pkg::kPkgPropComment, std::string(65534, 'c'));

        // Only one entry goes straight into the file. The others wait, whoever is done first.
        const auto direct = package->getFile("caf\u00e9.txt")->getStream(openWrite);
        *direct << "first ";
        // The stream of the other entry is still open, so this one is closed first but written
        // only by the commit.
        put(*package, "meanwhile.txt", "waits");
        *direct << 'x';
        direct->close();
        package->commitUpdate();
    }
    EXPECT_TRUE(passesUnzip(file));
    // The comment alone takes 65534 bytes, which leaves 4466 for the rest. The 100000 characters
    // fit only if they were deflated.
    EXPECT_LT(std::filesystem::file_size(file), 70'000u);
    const auto package = open(file);
    EXPECT_EQ(package->getMimeType(), "application/x-test");
    EXPECT_EQ(package->getConformanceStatus(), ZipPackage::ConformanceStatus::valid);
    // The order is that of writing: "meanwhile.txt" stands last because it had to wait.
    EXPECT_EQ(list(*package),
        "mimetype=application/x-test\ntext.txt=" + text
            + "\nempty.txt=\nfolder/\ncaf\u00e9.txt=first x\nmeanwhile.txt=waits\n");
}

TEST_F(PackageTest, ACommentMayLookLikeARecord)
{
    // The signature of an end record with 40 bytes behind it, enough for a whole false one of 22
    // bytes. A search from the back of the file meets it before the real one. Its own comment
    // length would read as "cc", 0x6363 or 25443, though only 22 bytes follow.
    const std::string comment = "PK\5\6" + std::string(40, 'c');
    const std::string file = path("comment.zip");
    {
        const auto package = pkg::zip::GetPackageFactory().createPackage(file, "", true);
        put(*package, "a", "1");
        package->setProperty(pkg::kPkgPropComment, comment);
        package->commitUpdate();
    }
    EXPECT_EQ(open(file)->getProperty(pkg::kPkgPropComment), comment);
    EXPECT_EQ(get(*open(file), "a"), "1");
}

TEST_F(PackageTest, SavingKeepsWhatHasntChanged)
{
    const std::string file = path("saved.zip");
    std::filesystem::copy_file(samples + "document.zip", file);
    const auto before = pkg::contentOf(file);
    const auto package = open(file, openRead | openWrite);
    EXPECT_FALSE(package->isModified());
    put(*package, "META-INF/manifest.xml", "old news");
    // The entry is already queued, and the later content replaces the earlier.
    put(*package, "META-INF/manifest.xml", "new");
    // Made and removed before the saving, so it must leave no trace in the lists below.
    put(*package, "removed.txt", "");
    package->getFile("removed.txt")->remove();
    EXPECT_TRUE(package->isModified());
    // Until save() the changes wait outside the package's file.
    EXPECT_EQ(pkg::contentOf(file), before);

    const std::string design = get(*package, "Designs/Pellumo.xdp");
    const std::string expected = "mimetype=application/vnd.example.form\nDesigns/Pellumo.xdp="
        + design + "\nMETA-INF/manifest.xml=new\n";
    package->save();
    EXPECT_FALSE(package->isModified());
    EXPECT_EQ(list(*package), expected);
    EXPECT_EQ(list(*open(file)), expected);
    EXPECT_TRUE(passesUnzip(file));
    // Saving adds behind the old entries, so the start of the file stays byte for byte the same.
    EXPECT_EQ(pkg::contentOf(file).substr(0, 200), before.substr(0, 200));

    // Nothing has changed since the last save(), so the file must not grow.
    const auto size = std::filesystem::file_size(file);
    package->save();
    EXPECT_EQ(std::filesystem::file_size(file), size) << "the directory doesn't pile up";

    // A longer update, in which one entry is removed and nothing written.
    package->beginUpdate();
    package->getFile("Designs/Pellumo.xdp")->remove();
    package->commitUpdate();
    // A removal alone has to bring about a new directory, although no entry is written.
    EXPECT_EQ(
        list(*open(file)), "mimetype=application/vnd.example.form\nMETA-INF/manifest.xml=new\n");
    EXPECT_TRUE(passesUnzip(file));
}

TEST_F(PackageTest, SavesAsAnotherFileOrItsOwn)
{
    const std::string own = path("own.zip");
    std::filesystem::copy_file(samples + "document.zip", own);
    // The target is relative to the link's own directory, so it means the file made above.
    std::filesystem::create_symlink("own.zip", path("link.zip"));
    pkg::writeFile(path("other.zip"), "old");
    // Narrower than what new files usually get, so that the check below notices a file that was
    // replaced without its permissions.
    constexpr auto permissions
        = std::filesystem::perms::owner_read | std::filesystem::perms::owner_write;
    std::filesystem::permissions(path("other.zip"), permissions);
    const std::string design = get(*open(own), "Designs/Pellumo.xdp");
    // A foreign file, the package's own file, and that file by way of a link. In the last two the
    // source is also the target, so its data must not be lost before it has been copied.
    for (const char* name : {"other.zip", "own.zip", "link.zip"}) {
        // Opened anew each time. The third round starts from what the second saved and still has
        // to end with the same list.
        const auto package = open(own);
        put(*package, "META-INF/manifest.xml", name);
        put(*package, "late.txt", "x");
        package->saveAs(path(name), openRead | openWrite | openTruncate);
        const std::string expected = "mimetype=application/vnd.example.form\nDesigns/Pellumo.xdp="
            + design + "\nMETA-INF/manifest.xml=" + name + "\nlate.txt=x\n";
        // After saving, the package goes on with the new file, as its entries and path show.
        EXPECT_EQ(list(*package), expected);
        EXPECT_EQ(list(*open(path(name))), expected);
        EXPECT_EQ(package->getPath(), path(name));
        EXPECT_TRUE(passesUnzip(path(name)));
    }
    // The file behind the link is rewritten, and the link itself isn't replaced.
    EXPECT_TRUE(std::filesystem::is_symlink(path("link.zip")));
    EXPECT_EQ(std::filesystem::status(path("other.zip")).permissions(), permissions);

    const auto package = open(own);
    // Without openTruncate the file has to exist, without openWrite it can't be a target, and a
    // directory is refused.
    for (const auto& [name, mode, expected] :
        {std::tuple("missing.zip", openRead | openWrite, PackageError::systemError),
            {"missing/a.zip", openWrite | openTruncate, PackageError::systemError},
            {".", openRead | openWrite, PackageError::unsupported},
            {"a.zip", openWrite | 1, PackageError::unsupported},
            {"a.zip", openRead | 0, PackageError::updateNeedsWriting}})
        EXPECT_EQ(errorOf([&] { package->saveAs(path(name), mode); }), expected) << name;
}

TEST_F(PackageTest, AnAbortedUpdateLeavesNothing)
{
    const std::string file = path("aborted.zip");
    std::filesystem::copy_file(samples + "document.zip", file);
    const std::string before = pkg::contentOf(file);
    const auto package = open(file, openRead | openWrite);
    const std::string listed = list(*package);
    // Covers one change of each kind: an entry overwritten, added and removed, and a property of
    // the package. It leaves the update open, so each call needs an end of its own.
    const auto change = [&] {
        package->beginUpdate();
        put(*package, "META-INF/manifest.xml", "changed");
        put(*package, "new.txt", std::string(10'000, 'n'));
        package->getFile("mimetype")->remove();
        package->setProperty(pkg::kPkgPropComment, "changed");
    };
    change();
    // Updates don't nest, and the failed attempt leaves the first one running.
    EXPECT_EQ(errorOf([&] { package->beginUpdate(); }), PackageError::updateInProgress);
    package->abortUpdate();
    // Compared byte by byte, so whatever the update had appended must be gone again.
    EXPECT_EQ(pkg::contentOf(file), before);
    EXPECT_EQ(list(*package), listed);
    EXPECT_EQ(package->getEntryType("new.txt"), EntryType::none);
    EXPECT_EQ(package->getProperty(pkg::kPkgPropComment), "A comment");
    EXPECT_FALSE(package->isModified());
    EXPECT_EQ(errorOf([&] { package->commitUpdate(); }), PackageError::noUpdate);

    // This time the update is ended by close(), which must drop it just as abortUpdate() does.
    change();
    package->close();
    EXPECT_EQ(pkg::contentOf(file), before);
    EXPECT_EQ(errorOf([&] { package->getFile("mimetype"); }), PackageError::illegalState);
}

TEST_F(PackageTest, EntriesAndStreamsOutliveTheirPackage)
{
    const std::string file = path("outlived.zip");
    std::filesystem::copy_file(samples + "document.zip", file);
    auto package = open(file, openRead | openWrite);
    const auto entry = package->getFile("Designs/Pellumo.xdp");
    const auto stream = entry->getStream(openRead);
    package->save();
    // The stream was opened before this and goes on reading the old data.
    put(*package, "Designs/Pellumo.xdp", "new");
    std::string word;
    // Reading stops at the first space, so the word is the start of the XML declaration.
    EXPECT_TRUE(*stream >> word);
    EXPECT_EQ(word, "<?xml");
    package->close();
    // The size is known from the record and needs no open file, unlike the streams below.
    EXPECT_GT(entry->getSize(), 0u);
    EXPECT_EQ(errorOf([&] { entry->getStream(openRead); }), PackageError::illegalState);
    EXPECT_EQ(errorOf([&] { stream->seekg(0); }), PackageError::illegalState);

    // The pointer that open() returned is gone after this statement. Only the entry still keeps
    // the package alive.
    const auto file2 = open(file)->getFile("mimetype");
    EXPECT_EQ(file2->getPackage().getMimeType(), "application/vnd.example.form");
}

TEST_F(PackageTest, StreamsMoveAndPutBack)
{
    const std::string file = path("streams.zip");
    {
        const auto package = open(file, openWrite);
        package->beginUpdate();
        const auto entry = package->getFile("stored.txt");
        // Only stored data can be overwritten in place, which the moves below depend on.
        entry->setCompressionMethod(pkg::stored);
        const auto stream = entry->getStream(openWrite);
        *stream << "0123456789";
        // Replaces "01" at the start and leaves the other eight digits.
        stream->seekp(0);
        *stream << "ab";
        // Two bytes beyond the end: "z" lands at offset 12, and the gap at 10 and 11 is filled
        // with zeros.
        stream->seekp(2, std::ios::end);
        *stream << "z";
        stream->close();
        const auto deflating = package->getFile("deflated.txt")->getStream(openWrite);
        *deflating << "0123456789";
        // The position counts the bytes given to the stream, not the compressed ones.
        EXPECT_EQ(deflating->tellp(), 10);
        EXPECT_EQ(errorOf([&] { deflating->seekp(0); }), PackageError::unsupported);
        // The refused move leaves the stream in a failed state, which has to be cleared before it
        // goes on.
        deflating->clear();
        deflating->close();
        package->commitUpdate();
    }
    EXPECT_TRUE(passesUnzip(file));
    const auto package = open(file);
    // The length is given because the text contains zeros, at which a plain literal would end.
    EXPECT_EQ(get(*package, "stored.txt"), std::string("ab23456789\0\0z", 13));
    for (const char* name : {"stored.txt", "deflated.txt"}) {
        const auto stream = package->getFile(name)->getStream(openRead);
        char bytes[6] = {};
        stream->read(bytes, 5);
        // Five bytes read and four put back leave the position at 1.
        for (int i = 0; i < 4; ++i)
            stream->unget();
        EXPECT_EQ(stream->get(), bytes[1]);
        // One back from 2 is the same byte again. For deflated data this means going back in what
        // has already been inflated.
        stream->seekg(-1, std::ios::cur);
        EXPECT_EQ(stream->get(), bytes[1]);
        // Both files have "7" at offset 7, as only the first two bytes of the stored one were
        // overwritten.
        stream->seekg(7);
        EXPECT_EQ(stream->get(), '7');
        // Beyond the end of both files, which hold 13 and 10 bytes: reading there ends the stream
        // and doesn't throw.
        stream->seekg(100);
        EXPECT_EQ(stream->get(), EOF);
    }
}

TEST_F(PackageTest, RawStreamsMoveDataAsItIs)
{
    const auto source = open(samples + "document.zip")->getFile("Designs/Pellumo.xdp");
    // The stream is a temporary that lives until the end of the statement, long enough to be read
    // to its end.
    const std::string raw(std::istreambuf_iterator<char>(*source->getStream(openRead, true)), {});
    EXPECT_EQ(raw.size(), source->getCompressedSize());
    // Raw data takes two ways: inside an update straight into the target, otherwise through a
    // temporary file.
    for (const bool inUpdate : {false, true}) {
        const auto package = open(path("raw.zip"), openWrite);
        if (inUpdate)
            package->beginUpdate();
        const auto file = package->getFile("a.xdp");
        // Size and checksum of the plain data can't be learnt from the deflated bytes, so they are
        // announced before the stream is opened.
        file->setSize(source->getSize());
        file->setCRC(source->getCRC());
        const auto stream = file->getStream(openWrite, true);
        *stream << raw;
        stream->close();
        // Comes after the data, which stays deflated. The record must say so whatever the entry's
        // method is now.
        file->setCompressionMethod(pkg::stored);
        inUpdate ? package->commitUpdate() : package->save();
        EXPECT_TRUE(passesUnzip(path("raw.zip")));
        EXPECT_EQ(
            get(*open(path("raw.zip")), "a.xdp"), get(source->getPackage(), "Designs/Pellumo.xdp"));
    }
}

TEST_F(PackageTest, EntriesRefuseWhatTheyCantDo)
{
    // The entry objects below are handed out although the new package has nothing in it yet.
    const auto package = open(path("new.zip"), openRead | openWrite | openTruncate);
    const auto file = package->getFile("a.txt");
    const auto directory = package->getDirectory("a");
    // The actions run in this order and build on each other: create() works once and then fails,
    // and the date can be set until the file has been written. PackageError{} stands for success.
    for (const auto& [action, expected] :
        std::initializer_list<std::pair<std::function<void()>, PackageError>>{
            {[&] { file->getStream(openTruncate); }, PackageError::badArgument},
            {[&] { file->getStream(openRead | openWrite); }, PackageError::notImplemented},
            {[&] { file->getStream(openRead); }, PackageError::entryNotFound},
            {[&] { file->setCompressionMethod(12); }, PackageError::badArgument},
            {[&] { file->asDirectory(); }, PackageError::unsupported},
            {[&] { package->getFile("a/"); }, PackageError::unsupported},
            {[&] { package->getFile("b/"); }, PackageError::badArgument},
            {[&] { package->getDirectory("b", true); }, PackageError::entryNotFound},
            {[&] { directory->create(); }, PackageError{}},
            {[&] { directory->create(); }, PackageError::directoryExists},
            {[&] { package->getRootDirectory()->create(); }, PackageError::directoryExists},
            {[&] { file->setProperty(pkg::kPkgPropDate, "215A"); }, PackageError{}},
            {[&] { put(*package, "a.txt", "a"); }, PackageError{}},
            {[&] { file->setProperty(pkg::kPkgPropDate, "215A"); }, PackageError::unsupported},
            {[&] { package->setProperty(pkg::kPkgPropComment, std::string(65535, 'c')); },
                PackageError::badArgument},
        })
        EXPECT_EQ(errorOf(action), expected);
    // Removing takes the entry out of sight, but the same name can be written again.
    file->remove();
    EXPECT_EQ(package->getEntryType("a.txt"), EntryType::none);
    put(*package, "a.txt", "back");
    EXPECT_EQ(get(*package, "a.txt"), "back");
}

TEST_F(PackageTest, KeepsTheRulesOfTheMimeTypeEntry)
{
    const std::string file = path("rules.zip");
    const Options keep(pkg::keepMimeTypeRules), require(pkg::requireMimeType);
    // The sample has no such entry, so it can't even be opened under this rule.
    EXPECT_EQ(errorOf([&] { open(samples + "streamed.zip", openRead, &require); }),
        PackageError::missingMimeType);

    // It comes late and deflated.
    {
        const auto package = open(file, openWrite);
        package->beginUpdate();
        put(*package, "a.txt", "a");
        // Breaks the rules in its place, its compression and its text, of which only the first
        // word is kept when it is mended.
        put(*package, "mimetype", "application/x-late and more");
        package->commitUpdate();
    }
    EXPECT_EQ(open(file)->getConformanceStatus(), ZipPackage::ConformanceStatus::invalidMimeType);
    EXPECT_EQ(errorOf([&] { open(file, openRead, &require); }), PackageError::invalidMimeType);
    // Mending has to work straight from the opened file and also after a save() in between.
    for (const bool savesBefore : {false, true}) {
        const auto mended = open(file, openRead | openWrite, &keep);
        if (savesBefore)
            mended->save();
        mended->saveAs(path("mended.zip"), openWrite | openTruncate);
        const auto package = open(path("mended.zip"), openRead, &require);
        // The entry has moved to the front, and the text after the space is gone.
        EXPECT_EQ(list(*package), "mimetype=application/x-late\na.txt=a\n");
    }
    std::filesystem::copy_file(samples + "streamed.zip", path("lacking.zip"));
    const auto lacking = open(path("lacking.zip"), openRead | openWrite, &keep);
    EXPECT_EQ(
        errorOf([&] { lacking->saveAs(path("x.zip"), openWrite); }), PackageError::missingMimeType);
    // The update fails to begin properly but isn't over: it can't be committed and has to be
    // aborted before the package is used again.
    EXPECT_EQ(errorOf([&] { lacking->beginUpdate(path("x.zip"), openWrite); }),
        PackageError::missingMimeType);
    EXPECT_EQ(errorOf([&] { lacking->commitUpdate(); }), PackageError::illegalState);
    lacking->abortUpdate();
    lacking->setMimeType("application/x-new");
    // Now that there is a MIME type, the saving refused above goes through.
    lacking->saveAs(path("x.zip"), openWrite);
    EXPECT_EQ(open(path("x.zip"), openRead, &require)->getMimeType(), "application/x-new");

    const auto strict = open(path("strict.zip"), openWrite, &keep);
    // In a new package under these rules, no other entry is handed out before the MIME type is
    // set.
    EXPECT_EQ(errorOf([&] { strict->getFile("a.txt"); }), PackageError::conformanceViolation);
    strict->setMimeType("application/x-first");
    EXPECT_EQ(errorOf([&] { strict->getFile("mimetype")->remove(); }),
        PackageError::conformanceViolation);
    strict->getFile("a.txt");
}

// Whatever is wrong with a file, it ends with an exception or with data of the length that the file
// itself has.
TEST_F(PackageTest, DamagedPackagesAreRefused)
{
    const std::string whole = pkg::contentOf(samples + "document.zip");
    // The end record, searched from the back. Its fixed part has 22 bytes, and the comment
    // follows.
    const std::size_t end = whole.rfind("PK\5\6");
    const std::size_t directory = whole.find("PK\1\2");
    // Starts at 1 to pass over the header of the first entry at 0.
    const std::size_t design = whole.find("PK\3\4", 1);
    const std::size_t designRecord = whole.find("PK\1\2", directory + 1);
    // Overwrites as many bytes as it is given, so all other offsets stay right. It then opens the
    // package and reads an entry, so failures of either step are caught.
    const auto openChanged = [&](std::size_t at, std::string_view bytes) {
        std::string changed = whole;
        changed.replace(at, bytes.size(), bytes);
        pkg::writeFile(path("damaged.zip"), changed);
        return errorOf([&] { get(*open(path("damaged.zip")), "Designs/Pellumo.xdp"); });
    };
    using namespace std::string_view_literals;
    // Writes the bytes that are already there, to show that the helper itself causes no error.
    EXPECT_EQ(openChanged(0, "PK\3\4"), PackageError{});
    EXPECT_EQ(openChanged(0, "PK\5\6"), PackageError::notAPackage);
    EXPECT_EQ(openChanged(0, "PK\7\10"), PackageError::splitPackage);
    EXPECT_EQ(openChanged(end, "xx"), PackageError::noEndRecord);
    // Offset 10 holds the number of entries, here 65534, far more than the directory has.
    EXPECT_EQ(openChanged(end + 10, "\xFE\xFF"), PackageError::tooManyEntries);
    EXPECT_EQ(openChanged(end + 10, "\xFF\xFF"), PackageError::tooManyEntries);
    // The offset of the directory, 0x7F000000, lies beyond the end of the file. The suffix keeps
    // the zeros in the literal.
    EXPECT_EQ(openChanged(end + 16, "\0\0\0\x7F"sv), PackageError::shortHeader);
    // All bits set refer the reader to a Zip64 locator, and this file has none.
    EXPECT_EQ(openChanged(end + 16, "\xFF\xFF\xFF\xFF"), PackageError::badZip64Locator);
    EXPECT_EQ(openChanged(end + 20, "\xFF"), PackageError::shortComment);
    EXPECT_EQ(openChanged(directory, "x"), PackageError::badDirectoryHeader);
    EXPECT_EQ(openChanged(designRecord + 28, "\xFF\xFF"), PackageError::shortName);
    EXPECT_EQ(openChanged(design, "x"), PackageError::badLocalHeader);
    // Header and name take 30 + 19 = 49 bytes, so this hits the deflated data and not the header.
    EXPECT_EQ(openChanged(design + 60, "\xFF\xFF\xFF"), PackageError::inflateFailed);
    // The compressed size becomes 16, which cuts the deflated data off early.
    EXPECT_EQ(openChanged(designRecord + 20, "\x10\0"sv), PackageError::inflateFailed)
        << "too short";
    EXPECT_EQ(openChanged(designRecord + 20, "\0\0\1"sv), PackageError::inflateFailed)
        << "too long";
    // The offset of the local header, one below the value that stands for Zip64.
    EXPECT_EQ(openChanged(designRecord + 42, "\xFE\xFF\xFF\xFF"), PackageError::shortHeader);
    EXPECT_EQ(errorOf([&] { open(samples); }), PackageError::systemError);
    // Cuts right behind the fixed part of the end record. A comment that is missing entirely is
    // tolerated, while the one with a false length above isn't.
    pkg::writeFile(path("damaged.zip"), whole.substr(0, end + 22));
    EXPECT_EQ(open(path("damaged.zip"))->getMimeType(), "application/vnd.example.form")
        << "only the comment is missing";
}
