/*
 * Lets the package code work on the host's files, with names that carry a CAS::Path instead of a
 * text. callHost() turns a host error code into an ASPkgException, and openHostFile() wraps what
 * the host opened in an ASPkgFSFile. That object keeps its own position and gathers small writes,
 * so reading, sizing, truncating and closing flush the buffer first. A replacement stays with the
 * file that was opened for it until replaceFile() commits it.
 */
#include "forms/package/host/host_file_system.h"

#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_calls.h"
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

// Callers pass lambdas that capture by reference, since the lambda is copied here and its results
// must still reach the caller's variables.
template <class Calls> void callHost(Calls calls)
{
    CheckHostFileError(tryHost(calls));
}

// Both sides have the same three bits.
constexpr int modeShift = 3;
// openMode() and openFile() convert by shifting alone. A flag changed on one side stops the build
// here instead of opening files in the wrong mode.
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

// A name of another class makes the cast throw std::bad_cast. The reference points into the name,
// so it must not outlive it.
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
    // Puts back what setFileMode returned at the start, under the same mask. A copy would do so
    // twice, which is why copying is deleted.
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
    ASPkgFSFile(HostFile file, CAS::Path path, std::unique_ptr<CAS::Replacement> replacement)
        : file_(file)
        , path_(std::move(path))
        , replacement_(std::move(replacement))
    {
    }
    // An exception must not leave a destructor, so an error in the last flush is lost here.
    // Whoever needs to hear of it has to call close() first.
    ~ASPkgFSFile() override
    {
        try {
            if (file_)
                close();
        } catch (...) {
            PeluSupport.closeFile(file_); // or the host would keep it
        }
    }

    std::uint32_t openMode() const override
    {
        return std::uint32_t{PeluSupport.getFileOpenMode(file_)} << modeShift;
    }

    // The flush needs the host's file and so comes first. file_ turns null only after both steps
    // succeeded, which tells the destructor that nothing is left to do.
    void close() override
    {
        flushBuffer();
        CheckHostFileError(PeluSupport.closeFile(file_));
        file_ = nullptr;
    }

    std::uint32_t read(void* buffer, std::uint32_t count) override
    {
        std::uint32_t got = 0;
        // Buffered bytes have to reach the host before it reads, or the read would miss them; they
        // also belong before position_, which is about to move.
        flushBuffer();
        callHost([&] {
            const PlainReading plain(file_);
            PeluSupport.setFilePosition64(file_, position_);
            got = PeluSupport.readFile(file_, buffer, count);
        });
        position_ += got;
        return got;
    }

    void write(const void* bytes, std::uint32_t count) override
    {
        // With 4000 bytes buffered, 100 more make 4100, so the 4000 are flushed and the 100 start
        // a new buffer. After 3000 buffered bytes, a block of 2500 also causes the flush but then
        // goes straight to the host, as it is at least 2048 long. What reaches the memcpy always
        // fits.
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
        const std::int64_t base = from == From::start ? 0
            : from == From::current                   ? position_
                                                      : length();
        std::int64_t target = 0;
        // Moving behind the end is allowed here; only a sum that overflows or lies before the
        // start is refused, and then position_ is unchanged.
        if (__builtin_add_overflow(base, offset, &target) || target < 0)
            throw PackageIOException("illegal seek parameter");
        // Buffered bytes are located by counting back from position_. With 20 bytes buffered at
        // position 100 they belong at 80; moved to 500 unflushed, they would land at 480. Seeking
        // to the present position keeps the buffer.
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
        // Flushing first lets the new size apply to buffered bytes too; written later, they could
        // make the file longer again. position_ stays where it was.
        flushBuffer();
        callHost([&] { PeluSupport.setFileSize64(file_, static_cast<std::int64_t>(length)); });
    }

    std::shared_ptr<pkg::IPkgFSFileName> fileName() const override
    {
        return MakeASPkgFSFileName(path_);
    }

    void replaceFile(const std::shared_ptr<pkg::IPkgFSFileName>& replaced) override
    {
        if (!replacement_)
            throw PackageIOException(PackageError::unsupported);
        if (tryHost([&] { replacement_->commit(); }))
            throw PackageIOException(PackageError::writeFailed);
        // From now on fileName() gives the replaced name, not the path the replacement was written
        // under.
        path_ = hostPathOf(*replaced);
    }

private:
    std::int64_t length()
    {
        // The host knows nothing of buffered bytes, so without this a seek from the end would
        // start too early.
        flushBuffer();
        std::int64_t length = 0;
        callHost([&] { length = PeluSupport.getFileSize64(file_); });
        return length;
    }

    void flushBuffer()
    {
        // buffered_ is zeroed before the write, so bytes whose write failed aren't tried again by
        // a later flush. They start at position_ - count because position_ already stands behind
        // them.
        if (const std::uint32_t count = std::exchange(buffered_, 0))
            writeAt(position_ - count, buffer_, count);
    }

    void writeAt(std::int64_t position, const void* bytes, std::uint32_t count)
    {
        std::uint32_t written = 0;
        callHost([&] {
            PeluSupport.setFilePosition64(file_, position);
            written = PeluSupport.writeFile(file_, bytes, count);
        });
        // The host can take fewer bytes without an error of its own, so the count has to be
        // compared.
        if (written < count)
            throw PackageIOException(PackageError::writeFailed);
    }

    HostFile file_; // null when closed
    CAS::Path path_;
    std::unique_ptr<CAS::Replacement> replacement_;
    std::int64_t position_ = 0; // behind what is buffered
    std::uint32_t buffered_ = 0;
    char buffer_[4096];
};

std::shared_ptr<pkg::IPkgFSFile> openHostFile(const CAS::Path& path, std::uint16_t mode,
    std::unique_ptr<CAS::Replacement> replacement = nullptr)
{
    HostFile file = nullptr;
    callHost([&] {
        CheckHostFileError(PeluSupport.openFile(path.fileSystem(), path.handle(), mode, &file));
    });
    return std::make_shared<ASPkgFSFile>(file, path, std::move(replacement));
}

// No path when the file system has no place for temporary files.
CAS::Path newTempPath(FileSystem fileSystem)
{
    CAS::Path path;
    // The result of tryHost is dropped on purpose: createTempFile() asks hasPath() and tries
    // another file system.
    tryHost([&] { path.adopt(PeluSupport.getTempPath(fileSystem, nullptr), fileSystem); });
    return path;
}

constexpr std::uint16_t allModes = fileOpenRead | fileOpenWrite | fileOpenCreate;

}

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::openFile(
    const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode)
{
    // The shift binds tighter than the mask, so bits outside the three shared ones are dropped on
    // both sides.
    return openHostFile(
        hostPathOf(*name), static_cast<std::uint16_t>(mode >> modeShift & allModes));
}

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::createTempFile()
{
    // The file may end up in the default file system instead of this one. Its name still leads to
    // the right object, as fileSystem() goes by the path.
    CAS::Path path = newTempPath(fileSystem_);
    if (!path.hasPath())
        path = newTempPath(PeluSupport.getDefaultFileSystem());
    if (!path.hasPath())
        throw PackageIOException("could not create temp file path");
    return openHostFile(path, allModes);
}

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::reopenTempFile(
    const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode)
{
    try {
        return openFile(name, mode);
    } catch (const ASPkgException&) {
        // Only host errors are translated; a PackageIOException passes through as it is.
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

std::shared_ptr<pkg::IPkgFSFile> ASPkgFileSystem::createReplacement(
    const std::shared_ptr<pkg::IPkgFSFileName>& name, std::uint32_t mode)
{
    const CAS::Path& path = hostPathOf(*name);
    // The file opened here is closed at once, since nobody keeps the pointer; only an error
    // matters. With openTruncate and nothing at the path the test is left out, as there is nothing
    // to open yet.
    if (!(mode & pkg::openTruncate) || path.isFile() || path.isFolder())
        openHostFile(path, fileOpenWrite); // what can't be written isn't replaced
    std::unique_ptr<CAS::Replacement> replacement;
    callHost([&] { replacement = std::make_unique<CAS::Replacement>(path); });
    // Fetched before the call, because the argument that moves the pointer could be evaluated
    // before replacement->path(). The object itself doesn't move, so the reference holds.
    const CAS::Path& ownPath = replacement->path();
    return openHostFile(ownPath, allModes, std::move(replacement));
}

ASPkgFileSystem& GetASPkgFileSystem(FileSystem fileSystem)
{
    // Elements of an unordered_map stay in place when it grows and none is erased here, so the
    // returned references remain valid. try_emplace makes an object only at the first request.
    static std::unordered_map<FileSystem, ASPkgFileSystem> registry;
    return registry.try_emplace(fileSystem, fileSystem).first->second;
}

std::shared_ptr<pkg::IPkgFSFileName> MakeASPkgFSFileName(const CAS::Path& path)
{
    return std::make_shared<ASPkgFSFileName>(path);
}
