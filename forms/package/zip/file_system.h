#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

// Packages read and write files through these classes alone. What fails throws a
// PackageIOException.

namespace pkg {

class IPkgFileSystem;

// How files, packages and the streams of their entries are opened; the bits add up.
enum OpenMode : std::uint32_t {
    openRead = 8,
    openWrite = 16,
    openTruncate = 32,
};

// Names a file of one file system.
class IPkgFSFileName {
public:
    virtual ~IPkgFSFileName() = default;
    virtual IPkgFileSystem& fileSystem() const = 0;
    virtual std::string path() const = 0;
};

// An open file, closed at the latest when it is destroyed.
class IPkgFSFile {
public:
    enum class From { start, current, end };

    virtual ~IPkgFSFile() = default;
    virtual std::uint32_t openMode() const = 0;
    virtual void close() = 0;
    // How many bytes came; fewer than `count` only at the end of the file.
    virtual std::uint32_t read(void* buffer, std::uint32_t count) = 0;
    virtual void write(const void* bytes, std::uint32_t count) = 0; // all of them
    virtual void seek(std::int64_t offset, From from = From::start) = 0;
    virtual std::uint64_t tell() = 0;
    virtual void flush() = 0;
    virtual void truncate(std::uint64_t length) = 0;
    // A file that isn't can only be written from its start to its end.
    virtual bool isSeekable() const { return true; }
    virtual std::shared_ptr<IPkgFSFileName> fileName() const = 0;
    // Puts a file of createReplacement in the place of the other, whose name it has from then on.
    // When that fails, the other one is as it was.
    virtual void replaceFile(const std::shared_ptr<IPkgFSFileName>& replaced) = 0;
};

class IPkgFileSystem {
public:
    virtual ~IPkgFileSystem() = default;
    virtual std::shared_ptr<IPkgFSFile> openFile(
        const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
        = 0;
    // A new file, open for reading and writing. Who asks for it deletes it.
    virtual std::shared_ptr<IPkgFSFile> createTempFile() = 0;
    virtual std::shared_ptr<IPkgFSFile> reopenTempFile(
        const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
        = 0;
    // A file that can't be deleted stays; nobody is told.
    virtual void deleteFile(const IPkgFSFileName& name) = 0;
    virtual std::shared_ptr<IPkgFSFileName> makeFileName(const std::string& path) = 0;

    // Like createTempFile, but the file is made to replace the named one. It throws where openFile
    // would with this mode, which has openWrite.
    virtual std::shared_ptr<IPkgFSFile> createReplacement(
        const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
        = 0;
};

// The same file once more, whatever it is open for.
std::shared_ptr<IPkgFSFile> reopenForReading(IPkgFSFile& file);

// The files of the operating system.
class BasePkgFileSystem final : public IPkgFileSystem {
public:
    // Temporary files go into the folder. An empty name means that there can be none.
    explicit BasePkgFileSystem(std::string tempFolder);

    std::shared_ptr<IPkgFSFile> openFile(
        const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode) override;
    std::shared_ptr<IPkgFSFile> createTempFile() override;
    std::shared_ptr<IPkgFSFile> reopenTempFile(
        const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode) override;
    void deleteFile(const IPkgFSFileName& name) override;
    std::shared_ptr<IPkgFSFileName> makeFileName(const std::string& path) override;
    std::shared_ptr<IPkgFSFile> createReplacement(
        const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode) override;

private:
    std::string nextTempName();

    std::string tempFolder_;
    std::uint16_t nameMask_;
    std::atomic<std::uint16_t> nameCounter_;
};

// The one that packages use when they are given none.
BasePkgFileSystem& GetBasePkgFileSystem();

}
