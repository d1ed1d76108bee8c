#include "forms/package/host/form_package.h"
#include "forms/package/host/host_file_system.h"
#include "forms/package/testing.h"

#include "pellumo/api/errors.h"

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

}

using FormPackageTest = pkg::PackageTest;

TEST_F(FormPackageTest, TheDesignComesOutAsItIs)
{
    // The document stands in the first entry, so that readers of either kind find theirs.
    const std::string design = [] {
        std::string text;
        for (int i = 0; i < 40'000; ++i)
            text += static_cast<char>(i * i % 251);
        return text;
    }();
    {
        const auto package = open(path("form.vuvo"), openWrite);
        package->beginUpdate();
        package->setDefaultCompressionMethod(pkg::stored);
        put(*package, "form.pdf", "%PDF-1.7\n%%EOF\n");
        package->setDefaultCompressionMethod(pkg::deflated);
        put(*package, "Designs/Pellumo.xdp", design);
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
    EXPECT_FALSE(ExtractPackageEntryToTempFile(*package, "Designs").hasPath());
}

// Cut or changed anywhere, it is whole or not there.
TEST_F(FormPackageTest, DamageIsNoticed)
{
    const std::string whole = pkg::contentOf("resources/test-packages/document.zip");
    const std::string design
        = get(*open("resources/test-packages/document.zip"), "Designs/Pellumo.xdp");
    int found = 0;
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
    for (std::size_t at = 0; at < whole.size(); ++at) {
        check(whole.substr(0, at));
        std::string changed = whole;
        changed[at] = static_cast<char>(~changed[at]);
        check(changed);
    }
    EXPECT_GT(found, 0) << "some bytes don't matter";
    EXPECT_FALSE(OpenHostPackage(hostPath(path("missing.zip"))));
}

TEST_F(FormPackageTest, HostFilesTakeShortWritesTogether)
{
    auto& fileSystem = GetASPkgFileSystem(PeluSupport.getDefaultFileSystem());
    EXPECT_EQ(&fileSystem, &GetASPkgFileSystem(PeluSupport.getDefaultFileSystem()));
    const auto name = MakeASPkgFSFileName(hostPath(path("file")));
    const auto file = fileSystem.openFile(name, openRead | openWrite | openTruncate);
    EXPECT_EQ(file->openMode(), std::uint32_t{openRead | openWrite | openTruncate});
    const auto sizeAfter = [&](std::size_t count) {
        file->write(std::string(count, 'x').data(), static_cast<std::uint32_t>(count));
        return std::filesystem::file_size(path("file"));
    };
    EXPECT_EQ(sizeAfter(100), 0u);
    EXPECT_EQ(sizeAfter(3000), 0u);
    EXPECT_EQ(sizeAfter(1000), 3100u);
    EXPECT_EQ(sizeAfter(5000), 9100u);
    EXPECT_EQ(sizeAfter(10), 9100u);
    EXPECT_EQ(file->tell(), 9110u);
    file->seek(-11, pkg::IPkgFSFile::From::end);
    char bytes[20] = {};
    EXPECT_EQ(file->read(bytes, sizeof bytes), 11u);
    EXPECT_EQ(
        errorOf([&] { file->seek(-1, pkg::IPkgFSFile::From::start); }), PackageError::systemError);
    EXPECT_EQ(errorOf([&] { fileSystem.makeFileName("x"); }), PackageError::systemError);
    const auto fullDisk
        = fileSystem.openFile(MakeASPkgFSFileName(hostPath("/dev/full")), openWrite);
    EXPECT_EQ(errorOf([&] { fullDisk->write(std::string(5000, 'x').data(), 5000); }),
        PackageError::writeFailed);
    EXPECT_THROW(fileSystem.openFile(MakeASPkgFSFileName(hostPath(path("missing"))), openRead),
        ASPkgException);
}

// The host's file system has no way to replace a file at once.
TEST_F(FormPackageTest, HostPackagesAreSavedInPlaceOnly)
{
    std::filesystem::copy_file("resources/test-packages/document.zip", path("a.zip"));
    const auto name = MakeASPkgFSFileName(hostPath(path("a.zip")));
    const auto package = pkg::zip::GetPackageFactory().openPackage(name, openRead | openWrite);
    put(*package, "META-INF/manifest.xml", "new");
    package->save();
    EXPECT_EQ(get(*open(path("a.zip")), "META-INF/manifest.xml"), "new");
    const std::string before = pkg::contentOf(path("a.zip"));
    EXPECT_EQ(errorOf([&] { package->saveAs(name, openWrite | openTruncate); }),
        PackageError::systemError);
    EXPECT_EQ(pkg::contentOf(path("a.zip")), before);
}
