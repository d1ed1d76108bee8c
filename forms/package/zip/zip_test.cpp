#include "forms/package/testing.h"
#include "forms/package/zip/hex_strings.h"

using namespace pkg;

namespace {

class WrappedFile : public IPkgFSFile {
public:
    explicit WrappedFile(std::shared_ptr<IPkgFSFile> file)
        : file_(std::move(file))
    {
    }
    std::uint32_t openMode() const override { return file_->openMode(); }
    void close() override { file_->close(); }
    std::uint32_t read(void* buffer, std::uint32_t count) override
    {
        return file_->read(buffer, count);
    }
    void write(const void* bytes, std::uint32_t count) override { file_->write(bytes, count); }
    void seek(std::int64_t offset, From from) override { file_->seek(offset, from); }
    std::uint64_t tell() override { return file_->tell(); }
    void flush() override { file_->flush(); }
    void truncate(std::uint64_t length) override { file_->truncate(length); }
    std::shared_ptr<IPkgFSFileName> fileName() const override { return file_->fileName(); }
    void replaceFile(const std::shared_ptr<IPkgFSFileName>& replaced) override
    {
        file_->replaceFile(replaced);
    }

private:
    std::shared_ptr<IPkgFSFile> file_;
};

// Takes bytes in their order only, like a pipe.
class OneWayFile final : public WrappedFile {
public:
    using WrappedFile::WrappedFile;
    std::uint32_t read(void*, std::uint32_t) override { throw std::logic_error("read"); }
    void seek(std::int64_t, From) override { throw std::logic_error("seek"); }
    void truncate(std::uint64_t) override { throw std::logic_error("truncate"); }
    bool isSeekable() const override { return false; }
};

// The disk is full at one write.
class FailingFile final : public WrappedFile {
public:
    using WrappedFile::WrappedFile;
    void write(const void* bytes, std::uint32_t count) override
    {
        if (--writesUntilFull == 0) {
            WrappedFile::write(bytes, count / 2);
            throw PackageIOException(PackageError::writeFailed);
        }
        WrappedFile::write(bytes, count);
    }
    int writesUntilFull = 0;
};

struct NoDescriptors final : IPkgOptions {
    std::uint32_t getOption(std::uint32_t key) const override
    {
        return key == kPkgOptDataDescriptors ? std::uint32_t{neverDataDescriptors} : 0;
    }
};

}

class ZipTest : public PackageTest {
protected:
    template <class File> std::shared_ptr<File> openFile(std::uint32_t mode)
    {
        BasePkgFileSystem& fileSystem = GetBasePkgFileSystem();
        return std::make_shared<File>(
            fileSystem.openFile(fileSystem.makeFileName(path("a.zip")), mode));
    }
};

TEST_F(ZipTest, PackagesAreWrittenInOneGo)
{
    const auto package = zip::GetPackageFactory().openPackage(openFile<OneWayFile>(openWrite));
    package->beginUpdate();
    put(*package, "a.txt", "deflated, with its sizes behind it");
    put(*package, "empty.txt", "");
    package->commitUpdate();
    EXPECT_EQ(std::system(("unzip -tqq " + path("a.zip")).c_str()), 0);
    EXPECT_EQ(list(*open(path("a.zip"))), "a.txt=deflated, with its sizes behind it\nempty.txt=\n");
}

// Without descriptors, sizes have to be right before the data comes.
TEST_F(ZipTest, AnnouncedSizesHaveToBeTrue)
{
    const NoDescriptors options;
    const auto package
        = zip::GetPackageFactory().openPackage(openFile<OneWayFile>(openWrite), &options);
    package->setDefaultCompressionMethod(stored);
    package->beginUpdate();
    package->getFile("a.txt")->setSize(5);
    put(*package, "a.txt", "12345");
    package->getFile("b.txt")->setSize(5);
    EXPECT_EQ(errorOf([&] { put(*package, "b.txt", "123456"); }), PackageError::badLocalSizes);
    package->commitUpdate();
    EXPECT_EQ(list(*open(path("a.zip"))), "a.txt=12345\n");
}

TEST_F(ZipTest, AFailedSaveLosesNothing)
{
    std::filesystem::copy_file("resources/test-packages/document.zip", path("a.zip"));
    const std::string before = contentOf(path("a.zip"));
    const auto file = openFile<FailingFile>(openRead | openWrite);
    const auto package = zip::GetPackageFactory().openPackage(file);
    put(*package, "META-INF/manifest.xml", "new");
    put(*package, "b.txt", "b");
    package->getFile("mimetype")->remove();
    const std::string changed = list(*package);
    int failures = 0;
    for (;; ++failures) {
        file->writesUntilFull = failures + 1;
        if (errorOf([&] { package->save(); }) == PackageError{})
            break;
        ASSERT_EQ(contentOf(path("a.zip")), before) << failures;
        ASSERT_EQ(list(*package), changed) << failures;
    }
    EXPECT_GT(failures, 5);
    EXPECT_EQ(list(*open(path("a.zip"))), changed);

    EXPECT_EQ(errorOf([&] { open(path("a.zip"))->save(); }), PackageError::systemError);
    EXPECT_EQ(list(*open(path("a.zip"))), changed);
}

TEST_F(ZipTest, ManyEntriesNeedLargerRecords)
{
    constexpr std::size_t count = 0xFFFF, zip64Records = 56 + 20, endRecord = 22;
    const auto file = openFile<WrappedFile>(openRead | openWrite | openTruncate);
    zip::ZipPackage package(file, nullptr, nullptr);
    PkgPropertyMgr properties(package);
    zip::ZpCentralDir directory;
    const auto entry = std::make_shared<zip::ZpCentralDirEntry>();
    for (std::size_t i = 0; i < count; ++i)
        directory.addEntry(entry);
    zip::writeCentralDirectory(directory, *file, properties);
    EXPECT_EQ(zip::readCentralDirectory(*file, properties).entries().size(), count);

    // Some programs write the larger records for one entry more only.
    std::string content = contentOf(path("a.zip"));
    content.erase(content.size() - endRecord - zip64Records, zip64Records);
    writeFile(path("a.zip"), content);
    EXPECT_EQ(
        zip::readCentralDirectory(*openFile<WrappedFile>(openRead), properties).entries().size(),
        count);
}

TEST_F(ZipTest, TemporaryFilesAreNewAndHaveTheSystemsErrors)
{
    BasePkgFileSystem fileSystem(folder.string());
    const auto first = fileSystem.createTempFile(), second = fileSystem.createTempFile();
    EXPECT_TRUE(first->fileName()->path().starts_with(path("ucf")));
    EXPECT_NE(first->fileName()->path(), second->fileName()->path());
    EXPECT_EQ(errorOf([] { BasePkgFileSystem("").createTempFile(); }), PackageError::noTempFile);
    EXPECT_EQ(errorOf([&] { fileSystem.openFile(first->fileName(), openRead | 1); }),
        PackageError::unsupported);
    try {
        fileSystem.openFile(fileSystem.makeFileName(path("missing")), openRead);
        ADD_FAILURE();
    } catch (const PackageIOException& error) {
        EXPECT_STREQ(error.what(), std::strerror(ENOENT));
    }
}

TEST(HexStrings, PutTheLowestByteFirst)
{
    EXPECT_EQ(toHex(0x12345678), "78563412");
    EXPECT_EQ(fromHex<std::uint16_t>("215A"), 0x5A21);
    EXPECT_EQ(fromHex<std::uint16_t>("7"), 0);
    EXPECT_EQ(fromHex<std::uint16_t>("41"), 0x41);
    EXPECT_EQ(fromHex<std::uint32_t>("0102030405"), 0x04030201u);
    EXPECT_EQ(hexToBytes("41424"), "AB");
}
