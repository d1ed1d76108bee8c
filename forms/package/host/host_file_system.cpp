#include "forms/package/host/host_file_system.h"

#include "forms/host/host_calls.h"
#include "forms/package/package_exception.h"
#include "pellumo/api/pelu_support.h"

#include <cstring>
#include <unordered_map>
#include <utility>

using pkg::PackageError;
using pkg::PackageIOException;

namespace {

void CheckHostFileError(std::int32_t error)
{
    if (error != 0)
        throw ASPkgException(error);
}

// Both sides have the same three bits.
constexpr int modeShift = 3;
static_assert(fileOpenRead << modeShift == pkg::openRead
    && fileOpenWrite << modeShift == pkg::openWrite
    && fileOpenCreate << modeShift == pkg::openTruncate);

class ASPkgFSFileName final : public pkg::IPkgFSFileName {
public:
    explicit ASPkgFSFileName(CAS::Path path)
        : path_(std::move(path))
    {
    }
    pkg::IPkgFileSystem& fileSystem() const override
    {
        return GetASPkgFileSystem(path_.fileSystem());
    }
    std::string path() const override { throw PackageIOException("not supported"); }
    const CAS::Path& hostPath() const { return path_; }

private:
    CAS::Path path_;
};

const CAS::Path& hostPathOf(const pkg::IPkgFSFileName& name)
{
    return dynamic_cast<const ASPkgFSFileName&>(name).hostPath();
}

// The host may serve these two kinds of readers otherwise; here, all bytes are wanted at once.
class PlainReading {
public:
    explicit PlainReading(HostFile file)
        : file_(file)
        , modeBefore_(PeluSupport.setFileMode(file, 0, modeBits))
    {
    }
    ~PlainReading() { PeluSupport.setFileMode(file_, modeBefore_, modeBits); }
    PlainReading(const PlainReading&) = delete;

private:
    static constexpr std::uint32_t modeBits = 12;
    HostFile file_;
    std::uint32_t modeBefore_;
};

// Gathers short writes. The host's own position is set for each transfer.
class ASPkgFSFile final : public pkg::IPkgFSFile {
public:
    explicit ASPkgFSFile(HostFile file)
        : file_(file)
    {
    }
    ~ASPkgFSFile() override
    {
        try {
            flushBuffer();
        } catch (...) {
        }
        if (file_)
            PeluSupport.closeFile(file_);
    }

    std::uint32_t openMode() const override
    {
        return std::uint32_t{PeluSupport.getFileOpenMode(file_)} << modeShift;
    }

    void close() override
    {
        flushBuffer();
        CheckHostFileError(PeluSupport.closeFile(file_));
        file_ = nullptr;
    }

    std::uint32_t read(void* buffer, std::uint32_t count) override
    {
        const PlainReading plain(file_);
        flushBuffer();
        PeluSupport.setFilePosition64(file_, position_);
        const std::uint32_t got = PeluSupport.readFile(file_, buffer, count);
        position_ += got;
        return got;
    }

    void write(const void* bytes, std::uint32_t count) override
    {
        if (buffered_ + count >= sizeof buffer_) {
            flushBuffer();
            if (count >= sizeof buffer_ / 2) {
                writeAt(position_, bytes, count);
                position_ += count;
                return;
            }
        }
        std::memcpy(buffer_ + buffered_, bytes, count);
        buffered_ += count;
        position_ += count;
    }

    void seek(std::int64_t offset, From from) override
    {
        if (from == From::end)
            flushBuffer();
        const std::int64_t base = from == From::start ? 0
            : from == From::current                   ? position_
                                                      : PeluSupport.getFileSize64(file_);
        std::int64_t target = 0;
        if (__builtin_add_overflow(base, offset, &target) || target < 0)
            throw PackageIOException("illegal seek parameter");
        if (target != position_)
            flushBuffer();
        position_ = target;
    }

    std::uint64_t tell() override { return static_cast<std::uint64_t>(position_); }

    void flush() override
    {
        flushBuffer();
        CheckHostFileError(PeluSupport.flushFile(file_));
    }

    void truncate(std::uint64_t length) override
    {
        flushBuffer();
        PeluSupport.setFileSize64(file_, static_cast<std::int64_t>(length));
    }

    std::shared_ptr<pkg::IPkgFSFileName> fileName() const override
    {
        return MakeASPkgFSFileName(
            CAS::Path::own(PeluSupport.getFilePath(file_), PeluSupport.getFileFileSystem(file_)));
    }

private:
    void flushBuffer()
    {
        if (const std::uint32_t count = std::exchange(buffered_, 0))
            writeAt(position_ - count, buffer_, count);
    }

    void writeAt(std::int64_t position, const void* bytes, std::uint32_t count)
    {
        PeluSupport.setFilePosition64(file_, position);
        if (PeluSupport.writeFile(file_, bytes, count) < count)
            throw PackageIOException(PackageError::writeFailed);
    }

    HostFile file_; // null when closed
    std::int64_t position_ = 0; // behind what is buffered
    std::uint32_t buffered_ = 0;
    char buffer_[4096];
};

std::shared_ptr<pkg::IPkgFSFile> openHostFile(const CAS::Path& path, std::uint16_t mode)
{
    HostFile file = nullptr;
    CheckHostFileError(PeluSupport.openFile(path.fileSystem(), path.handle(), mode, &file));
    return std::make_shared<ASPkgFSFile>(file);
}

CAS::Path newTempPath(FileSystem fileSystem)
{
    CAS::Path path;
    tryHost([&] { path.adopt(PeluSupport.getTempPath(fileSystem, nullptr), fileSystem); });
    return path;
}

}

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::openFile(
    const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode)
{
    constexpr std::uint32_t allModes = fileOpenRead | fileOpenWrite | fileOpenCreate;
    return openHostFile(
        hostPathOf(*name), static_cast<std::uint16_t>(mode >> modeShift & allModes));
}

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::createTempFile()
{
    CAS::Path path = newTempPath(fileSystem_);
    if (!path.hasPath())
        path = newTempPath(PeluSupport.getDefaultFileSystem());
    if (!path.hasPath())
        throw PackageIOException("could not create temp file path");
    return openHostFile(path, fileOpenRead | fileOpenWrite | fileOpenCreate);
}

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::reopenTempFile(
    const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode)
{
    try {
        return openFile(name, mode);
    } catch (const ASPkgException&) {
        throw PackageIOException("could not reopen temp file");
    }
}

void ASPkgFileSystem::deleteFile(const pkg::IPkgFSFileName& name)
{
    const CAS::Path& path = hostPathOf(name);
    PeluSupport.removeFile(path.fileSystem(), path.handle());
}

std::shared_ptr<pkg::IPkgFSFileName> ASPkgFileSystem::makeFileName(const std::string&)
{
    throw PackageIOException("not supported");
}

bool ASPkgFileSystem::isSameFile(const pkg::IPkgFSFileName& a, const pkg::IPkgFSFileName& b)
{
    return hostPathOf(a).isSame(hostPathOf(b));
}

void ASPkgFileSystem::replaceFile(const pkg::IPkgFSFileName&, const pkg::IPkgFSFileName&)
{
    throw PackageIOException("not supported");
}

ASPkgFileSystem& GetASPkgFileSystem(FileSystem fileSystem)
{
    static std::unordered_map<FileSystem, ASPkgFileSystem> registry;
    return registry.try_emplace(fileSystem, fileSystem).first->second;
}

std::shared_ptr<pkg::IPkgFSFileName> MakeASPkgFSFileName(const CAS::Path& path)
{
    return std::make_shared<ASPkgFSFileName>(path);
}
