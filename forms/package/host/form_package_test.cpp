/*
 * Tests opening packages and unpacking entries on real files, with the host's own calls beneath.
 * Packages are written, damaged or made too large, and then read back through the functions under
 * test. For the last test, host routines are replaced by ones that count down callsUntilFailure
 * and fail once when it reaches zero. That counter is shared by all replacements, so it picks one
 * call out of the whole sequence, whichever routine it belongs to.
 */
#include "forms/package/host/form_package.h"
#include "forms/package/host/host_file_system.h"
#include "forms/package/testing.h"

#include "forms/engine/base/io/testing.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/core/errors.h"

using pkg::openRead;
using pkg::openTruncate;
using pkg::openWrite;
using pkg::PackageError;

namespace {

CAS::Path hostPath(const std::string& file)
{
    CAS::Path path;
    path.fromString(file.c_str(), CAS::PathSyntax::platform);
    return path;
}

// Zero means that nothing fails. With n, the nth counted call fails and leaves zero behind.
int callsUntilFailure = 0; // of the host, which then works again

bool isFailing()
{
    // The first test keeps the counter from going below zero. From 2, the first call leaves 1 and
    // works, the second leaves 0 and fails, and the third no longer counts.
    return callsUntilFailure > 0 && --callsUntilFailure == 0;
}

// What answers with an error code does so; the rest raises it.
template <auto routine> struct Failing;
// Takes the signature apart, so that call() has the same one as the routine and fits its place in
// the host's table.
template <class Result, class... Parameters, Result (*routine)(Parameters...)>
struct Failing<routine> {
    static Result call(Parameters... parameters)
    {
        if (isFailing()) {
            if constexpr (std::is_same_v<Result, std::int32_t>)
                return errFile;
            pellumo::raiseError(errFile);
        }
        return routine(parameters...);
    }
};

// The host's own routine, kept while the one below stands in for it. It has to be set before that
// one is called.
std::int32_t (*moveFile)(MachineFile*, Path, Path) = nullptr;
std::int32_t moveFileUnlessFailing(MachineFile* file, Path source, Path target)
{
    return isFailing() ? errFile : moveFile(file, source, target);
}

// What was written may turn out to be lost only now.
std::int32_t closeUnlessFailing(HostFile file)
{
    // The mode is asked for first, as the file can't be asked once it is closed. Files that were
    // only read don't use up the count.
    const bool isWritten = pellumo::support::getFileOpenMode(file) & fileOpenWrite;
    return isWritten && isFailing() ? errFile : pellumo::support::closeFile(file);
}

// Its files aren't flushed, which takes time.
std::int32_t flushNothing(HostFile)
{
    return isFailing() ? errFile : 0;
}

}

using FormPackageTest = pkg::PackageTest;

TEST_F(FormPackageTest, TheDesignComesOutAsItIs)
{
    // The document stands in the first entry, so that readers of either kind find theirs.
    const std::string design = [] {
        std::string text;
        // Gives 40,000 bytes, more than two of the 16,384-byte pieces in which an entry is copied,
        // with zero bytes among them. The largest square, 39,999 * 39,999, still fits an int of 32
        // bits.
        for (int i = 0; i < 40'000; ++i)
            text += static_cast<char>(i * i % 251);
        return text;
    }();
    {
        const auto package = open(path("form.vuvo"), openWrite);
        package->beginUpdate();
        package->setDefaultCompressionMethod(pkg::stored);
        // Stored, the PDF stands in the package byte for byte; the design after it is deflated, so
        // unpacking is tested too.
        put(*package, "form.pdf", "%PDF-1.7\n%%EOF\n");
        package->setDefaultCompressionMethod(pkg::deflated);
        put(*package, "Designs/Pellumo.xdp", design);
        // An entry without content must give an empty file, which differs from the missing path of
        // a failure.
        put(*package, "empty", "");
        package->commitUpdate();
    }
    const auto package = OpenHostPackage(hostPath(path("form.vuvo")));
    ASSERT_TRUE(package);
    EXPECT_EQ(package->getEntryType("Designs/Pellumo.xdp"), pkg::EntryType::file);
    for (const auto& [name, content] : {std::pair("Designs/Pellumo.xdp", design), {"empty", ""}}) {
        CAS::Path copy = ExtractPackageEntryToTempFile(*package, name);
        ASSERT_TRUE(copy.hasPath());
        EXPECT_EQ(pkg::contentOf(copy.toPathString()), content);
        copy.removeFile();
    }
    // This is only the directory part of an entry's name, not a file.
    EXPECT_FALSE(ExtractPackageEntryToTempFile(*package, "Designs").hasPath());
}

TEST_F(FormPackageTest, WhatUnfoldsToTooMuchLeavesNothing)
{
    {
        const auto package = open(path("bomb.vuvo"), openWrite);
        package->beginUpdate();
        // One byte above the limit, so a check that is off by one would let it pass.
        put(*package, "blanks", std::string(maxDecodedBytes + 1, ' '));
        package->commitUpdate();
    }
    const auto package = OpenHostPackage(hostPath(path("bomb.vuvo")));
    EXPECT_EQ(
        tryHost([&] { ExtractPackageEntryToTempFile(*package, "blanks"); }), errDecodesTooLarge);
}

// Cut or changed anywhere, it is whole or not there.
TEST_F(FormPackageTest, DamageIsNoticed)
{
    const std::string whole = pkg::contentOf("resources/test-packages/document.zip");
    // Read from the undamaged package, as the measure for every copy that is accepted below.
    const std::string design
        = get(*open("resources/test-packages/document.zip"), "Designs/Pellumo.xdp");
    int found = 0;
    // Two outcomes are fine: the package or the entry is refused, or the copy equals the design. A
    // copy with other content fails the test.
    const auto check = [&](const std::string& content) {
        pkg::writeFile(path("damaged.zip"), content);
        const auto package = OpenHostPackage(hostPath(path("damaged.zip")));
        if (!package)
            return;
        CAS::Path copy = ExtractPackageEntryToTempFile(*package, "Designs/Pellumo.xdp");
        if (!copy.hasPath())
            return;
        ++found;
        EXPECT_EQ(pkg::contentOf(copy.toPathString()), design);
        copy.removeFile();
    };
    // Each position gives two damaged packages: one cut off before this byte, from the empty file
    // on, and one with all bits of this byte flipped.
    for (std::size_t at = 0; at < whole.size(); ++at) {
        check(whole.substr(0, at));
        std::string changed = whole;
        changed[at] = static_cast<char>(~changed[at]);
        check(changed);
    }
    // Without this, the test would also pass if every package were refused.
    EXPECT_GT(found, 0) << "some bytes don't matter";
    EXPECT_FALSE(OpenHostPackage(hostPath(path("missing.zip"))));
}

TEST_F(FormPackageTest, HostFilesTakeShortWritesTogether)
{
    auto& fileSystem = GetASPkgFileSystem(PeluSupport.getDefaultFileSystem());
    // The same host file system must give the same adapter object, not a new one for each call.
    EXPECT_EQ(&fileSystem, &GetASPkgFileSystem(PeluSupport.getDefaultFileSystem()));
    const auto name = MakeASPkgFSFileName(hostPath(path("file")));
    const auto file = fileSystem.openFile(name, openRead | openWrite | openTruncate);
    EXPECT_EQ(file->openMode(), std::uint32_t{openRead | openWrite | openTruncate});
    const auto sizeAfter = [&](std::size_t count) {
        file->write(std::string(count, 'x').data(), static_cast<std::uint32_t>(count));
        return std::filesystem::file_size(path("file"));
    };
    // Short writes are held back: 100 and 3000 don't reach the disk yet. The next 1000 push out
    // those 3100 and wait themselves, then 5000 go out together with them, which makes 9100. The
    // last 10 wait again.
    EXPECT_EQ(sizeAfter(100), 0u);
    EXPECT_EQ(sizeAfter(3000), 0u);
    EXPECT_EQ(sizeAfter(1000), 3100u);
    EXPECT_EQ(sizeAfter(5000), 9100u);
    EXPECT_EQ(sizeAfter(10), 9100u);
    // The position includes the 10 bytes that aren't on the disk yet.
    EXPECT_EQ(file->tell(), 9110u);
    // Starts at 9099, so the read covers the last byte on the disk and the 10 held back. It asks
    // for 20 and gets the 11 that are there.
    file->seek(-11, pkg::IPkgFSFile::From::end);
    char bytes[20] = {};
    EXPECT_EQ(file->read(bytes, sizeof bytes), 11u);
    EXPECT_EQ(
        errorOf([&] { file->seek(-1, pkg::IPkgFSFile::From::start); }), PackageError::systemError);
    EXPECT_EQ(errorOf([&] { fileSystem.makeFileName("x"); }), PackageError::systemError);
    // On Linux this device can be opened, but writes to it fail for lack of space. 5000 bytes are
    // enough to be written at once, as above, so the error comes from write itself.
    const auto fullDisk
        = fileSystem.openFile(MakeASPkgFSFileName(hostPath("/dev/full")), openWrite);
    EXPECT_EQ(errorOf([&] { fullDisk->write(std::string(5000, 'x').data(), 5000); }),
        PackageError::writeFailed);
    EXPECT_THROW(fileSystem.openFile(MakeASPkgFSFileName(hostPath(path("missing"))), openRead),
        ASPkgException);
}

// Whichever host call fails, the files are as they were, the package goes on, and the next try
// works.
TEST_F(FormPackageTest, NothingIsLostWhenTheHostFails)
{
    using namespace pellumo::support;
    const ReplacedEntry opening(PeluSupport.openFile, Failing<openFile>::call);
    const ReplacedEntry closing(PeluSupport.closeFile, closeUnlessFailing);
    const ReplacedEntry reading(PeluSupport.readFile, Failing<readFile>::call);
    const ReplacedEntry writing(PeluSupport.writeFile, Failing<writeFile>::call);
    const ReplacedEntry moving(PeluSupport.setFilePosition64, Failing<setFilePosition64>::call);
    const ReplacedEntry measuring(PeluSupport.getFileSize64, Failing<getFileSize64>::call);
    const ReplacedEntry cutting(PeluSupport.setFileSize64, Failing<setFileSize64>::call);
    const ReplacedEntry naming(PeluSupport.getTempPath, Failing<getTempPath>::call);
    const ReplacedEntry flushing(PeluSupport.flushFile, flushNothing);
    FileSystemRecord& fileSystem = *getDefaultFileSystem();
    // This routine sits in the record of the file system and not in the PeluSupport table, so it
    // is swapped by hand and put back at the end.
    moveFile = std::exchange(fileSystem.moveFile, moveFileUnlessFailing);

    const std::string samples = "resources/test-packages/";
    const auto own = MakeASPkgFSFileName(hostPath(path("own.zip")));
    const auto other = MakeASPkgFSFileName(hostPath(path("other.zip")));
    constexpr std::uint32_t anew = openRead | openWrite | openTruncate;
    using Package = pkg::zip::ZipPackage;
    // begin() is called inside the try, so abortUpdate also follows when the update couldn't even
    // start. The error is passed on for the loop below to see.
    const auto runUpdate = [](Package& package, const std::function<void()>& begin) {
        try {
            begin();
            put(package, "late.txt", "late");
            package.commitUpdate();
        } catch (...) {
            package.abortUpdate();
            throw;
        }
    };
    // Each row has a name for messages, the file that should hold the result, and the action.
    // Those that write to other.zip must leave it alone too when they fail.
    for (const auto& [what, target, action] :
        std::initializer_list<std::tuple<const char*, const char*, std::function<void(Package&)>>>{
            {"save", "own.zip", [](Package& package) { package.save(); }},
            {"save anew", "own.zip", [&](Package& package) { package.saveAs(own, anew); }},
            {"save as another", "other.zip",
                [&](Package& package) { package.saveAs(other, openWrite | openRead); }},
            {"update", "own.zip",
                [&](Package& package) { runUpdate(package, [&] { package.beginUpdate(); }); }},
            {"update into another", "other.zip",
                [&](Package& package) {
                    runUpdate(package, [&] { package.beginUpdate(other, anew); });
                }},
        }) {
        int failures = 0;
        // Lets the first host call of the action fail, then the second, and so on, until the
        // action ends before the count does. An action with 3 calls takes 4 rounds.
        for (int calls = 1;; ++calls) {
            SCOPED_TRACE(what + (" " + std::to_string(calls)));
            const std::string before = pkg::contentOf(samples + "document.zip");
            const std::string otherBefore = pkg::contentOf(samples + "streamed.zip");
            // Every round starts from the same two files, since the round before has changed at
            // least one of them.
            pkg::writeFile(path("own.zip"), before);
            pkg::writeFile(path("other.zip"), otherBefore);
            const auto package
                = pkg::zip::GetPackageFactory().openPackage(own, openRead | openWrite);
            // One entry is written anew, one is added and one removed, so the changes that must
            // survive a failure are of different kinds.
            put(*package, "META-INF/manifest.xml", "new");
            put(*package, "new.txt", std::string(5000, 'n'));
            package->getFile("mimetype")->remove();
            const std::string changed = list(*package);

            // Set only now, so that the host calls of the preparation aren't counted.
            callsUntilFailure = calls;
            bool hasFailed = false;
            try {
                action(*package);
            } catch (...) {
                hasFailed = true;
            }
            // A rest above zero means that no call was made to fail, so this was the last round.
            // Setting zero also lets the host work again for the checks and the second try.
            const bool isDone = std::exchange(callsUntilFailure, 0) > 0;
            if (hasFailed) {
                ++failures;
                ASSERT_TRUE(pkg::contentOf(path("own.zip")) == before);
                ASSERT_TRUE(pkg::contentOf(path("other.zip")) == otherBefore);
                // The package in memory must still have its unsaved changes, or the second try
                // would save something else.
                ASSERT_EQ(list(*package), changed);
                action(*package);
            }
            // Only the start is compared, because the updates also put late.txt into the package.
            ASSERT_TRUE(list(*open(path(target))).starts_with(changed));
            // Just own.zip and other.zip may be in the folder; a temporary file left by a failed
            // or finished action would be a third.
            ASSERT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);
            if (isDone)
                break;
        }
        // Shows that the replaced routines are really reached; otherwise the first round would end
        // the loop without testing a failure.
        EXPECT_GT(failures, 10) << what;
    }
    fileSystem.moveFile = moveFile;
}
