#include "forms/package/zip/file_system.h"

#include "forms/host/tables/host_services.h"
#include "forms/package/package_exception.h"
#include "system/replacement.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <bit>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <random>
#include <utility>

namespace pkg {
namespace {

[[noreturn]] void throwSystemError(int error = errno)
{
    throw PackageIOException(std::strerror(error));
}

int systemFlags(std::uint32_t mode)
{
    constexpr std::uint32_t atEndOrBinary = 6; // say nothing here
    switch (mode & ~atEndOrBinary) {
    case openRead:
        return O_RDONLY;
    case openWrite:
    case openWrite | openTruncate:
        return O_WRONLY | O_CREAT | O_TRUNC;
    case openRead | openWrite:
        return O_RDWR;
    case openRead | openWrite | openTruncate:
        return O_RDWR | O_CREAT | O_TRUNC;
    default:
        throw PackageIOException(PackageError::unsupported);
    }
}

class BasePkgFSFileName final : public IPkgFSFileName {
public:
    BasePkgFSFileName(BasePkgFileSystem& fileSystem, std::string path)
        : fileSystem_(fileSystem)
        , path_(std::move(path))
    {
    }
    IPkgFileSystem& fileSystem() const override { return fileSystem_; }
    std::string path() const override { return path_; }

private:
    BasePkgFileSystem& fileSystem_;
    std::string path_;
};

class BasePkgFSFile final : public IPkgFSFile {
public:
    BasePkgFSFile(int descriptor, std::shared_ptr<IPkgFSFileName> name, std::uint32_t mode,
        std::unique_ptr<os::Replacement> replacement = nullptr)
        : descriptor_(descriptor)
        , name_(std::move(name))
        , mode_(mode)
        , replacement_(std::move(replacement))
    {
    }
    ~BasePkgFSFile() override
    {
        if (descriptor_ >= 0)
            ::close(descriptor_);
    }

    std::uint32_t openMode() const override { return mode_; }

    void close() override
    {
        // The system takes the descriptor back even when it reports an error.
        if (::close(std::exchange(descriptor_, -1)) != 0)
            throwSystemError();
    }

    std::uint32_t read(void* buffer, std::uint32_t count) override
    {
        std::uint32_t done = 0;
        while (done < count) {
            const ssize_t part = ::pread(
                descriptor_, static_cast<char*>(buffer) + done, count - done, at(position_));
            if (part < 0 && errno != EINTR)
                throwSystemError();
            if (part == 0)
                break;
            advance(part, done);
        }
        return done;
    }

    void write(const void* bytes, std::uint32_t count) override
    {
        std::uint32_t done = 0;
        while (done < count) {
            const ssize_t part = ::pwrite(
                descriptor_, static_cast<const char*>(bytes) + done, count - done, at(position_));
            if (part < 0 && errno != EINTR)
                throwSystemError();
            if (part == 0)
                throw PackageIOException(PackageError::writeFailed);
            advance(part, done);
        }
    }

    void seek(std::int64_t offset, From from) override
    {
        const std::uint64_t base = from == From::start ? 0
            : from == From::current                    ? position_
                                                       : length();
        std::int64_t target = 0;
        if (__builtin_add_overflow(at(base), offset, &target) || target < 0)
            throwSystemError(EINVAL);
        position_ = static_cast<std::uint64_t>(target);
    }

    std::uint64_t tell() override { return position_; }
    void flush() override { } // every write goes to the system at once

    void truncate(std::uint64_t length) override
    {
        if (::ftruncate(descriptor_, at(length)) != 0)
            throwSystemError();
    }

    std::shared_ptr<IPkgFSFileName> fileName() const override { return name_; }

    void replaceFile(const std::shared_ptr<IPkgFSFileName>& replaced) override
    {
        if (!replacement_)
            throw PackageIOException(PackageError::unsupported);
        if (!replacement_->commit())
            throwSystemError();
        name_ = replaced;
    }

private:
    static off_t at(std::uint64_t position) { return static_cast<off_t>(position); }

    void advance(ssize_t part, std::uint32_t& done)
    {
        if (part < 0) // interrupted
            return;
        done += static_cast<std::uint32_t>(part);
        position_ += static_cast<std::uint64_t>(part);
    }

    std::uint64_t length() const
    {
        struct stat status;
        if (::fstat(descriptor_, &status) != 0)
            throwSystemError();
        return static_cast<std::uint64_t>(status.st_size);
    }

    int descriptor_;
    std::shared_ptr<IPkgFSFileName> name_;
    std::uint32_t mode_;
    std::unique_ptr<os::Replacement> replacement_;
    std::uint64_t position_ = 0;
};

}

std::shared_ptr<IPkgFSFile> reopenForReading(IPkgFSFile& file)
{
    file.flush();
    const auto name = file.fileName();
    return name->fileSystem().openFile(name, openRead);
}

BasePkgFileSystem::BasePkgFileSystem(std::string tempFolder)
    : tempFolder_(std::move(tempFolder))
    , nameMask_(static_cast<std::uint16_t>(std::random_device()()))
    , nameCounter_(static_cast<std::uint16_t>(-::getpid()))
{
    if (!tempFolder_.empty() && !tempFolder_.ends_with('/'))
        tempFolder_ += '/';
}

std::shared_ptr<IPkgFSFile> BasePkgFileSystem::openFile(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
{
    const int descriptor = ::open(name->path().c_str(), systemFlags(mode) | O_CLOEXEC, 0666);
    if (descriptor < 0)
        throwSystemError();
    return std::make_shared<BasePkgFSFile>(descriptor, name, mode);
}

// "ucf", the process and four digits that are new with each call until the counter is round.
std::string BasePkgFileSystem::nextTempName()
{
    const std::uint16_t turned = std::rotr(nameCounter_++, 4);
    char name[32];
    std::snprintf(name, sizeof name, "ucf%05X%04X", static_cast<unsigned>(::getpid()),
        static_cast<unsigned>(nameMask_ ^ turned));
    return name;
}

std::shared_ptr<IPkgFSFile> BasePkgFileSystem::createTempFile()
{
    if (tempFolder_.empty())
        throw PackageIOException(PackageError::noTempFile);
    for (int attempt = 0; attempt < 0x10000; ++attempt) {
        const std::string path = tempFolder_ + nextTempName();
        const int descriptor = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (descriptor >= 0)
            return std::make_shared<BasePkgFSFile>(
                descriptor, makeFileName(path), openRead | openWrite | openTruncate);
        if (errno != EEXIST)
            throwSystemError();
    }
    throw PackageIOException(PackageError::noTempFile);
}

std::shared_ptr<IPkgFSFile> BasePkgFileSystem::reopenTempFile(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
{
    return openFile(name, mode);
}

void BasePkgFileSystem::deleteFile(const IPkgFSFileName& name)
{
    std::remove(name.path().c_str());
}

std::shared_ptr<IPkgFSFileName> BasePkgFileSystem::makeFileName(const std::string& path)
{
    return std::make_shared<BasePkgFSFileName>(*this, path);
}

std::shared_ptr<IPkgFSFile> BasePkgFileSystem::createReplacement(
    const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
{
    const std::string path = name->path();
    const bool mayBeNew = systemFlags(mode) & O_CREAT;
    if (::access(path.c_str(), W_OK) != 0 && (!mayBeNew || errno != ENOENT))
        throwSystemError();
    auto replacement = os::Replacement::begin(path);
    if (!replacement && (errno == EISDIR || errno == ENOTSUP))
        throw PackageIOException(PackageError::unsupported);
    const int descriptor
        = replacement ? ::open(replacement->path().c_str(), O_RDWR | O_CLOEXEC) : -1;
    if (descriptor < 0)
        throwSystemError();
    const auto ownName = makeFileName(replacement->path());
    return std::make_shared<BasePkgFSFile>(
        descriptor, ownName, openRead | openWrite | openTruncate, std::move(replacement));
}

BasePkgFileSystem& GetBasePkgFileSystem()
{
    static BasePkgFileSystem fileSystem(GetTemporaryItemsFolder());
    return fileSystem;
}

}
