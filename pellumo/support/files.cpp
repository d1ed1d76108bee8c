/*
 * Opens, reads, writes, sizes and closes files behind HostFile handles. openFile makes a record
 * that holds either a system descriptor or a remote file, and reading, writing, the size and
 * closing go to whichever is there. Opening, closing and flushing return an error code, whereas
 * reading, positions and sizes of local files raise theirs through `checked`. closeFile deletes
 * the record, after which the handle must not be used.
 */
#include "pellumo/core/errors.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/support.h"
#include "pellumo/support/temporary_files.h"
#include "system/work_limit.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <limits>

namespace pellumo {
namespace {

// Creating implies writing: fileOpenCreate alone gives O_WRONLY with O_CREAT and O_TRUNC, and with
// fileOpenRead it gives O_RDWR. Writing without creating neither makes nor empties a file.
int systemFlags(std::uint16_t mode)
{
    const int access = (mode & (fileOpenWrite | fileOpenCreate)) == 0 ? O_RDONLY
        : mode & fileOpenRead                                         ? O_RDWR
                                                                      : O_WRONLY;
    return access | O_CLOEXEC | (mode & fileOpenCreate ? O_CREAT | O_TRUNC : 0);
}

// Reads errno, so it must get the system call's result before anything else can change that.
template <class Result> Result checked(Result result, FileError error)
{
    if (result < 0)
        raiseError(fileErrorFrom(errno, error));
    return result;
}

}

namespace support {

std::int32_t openFile(FileSystem fileSystem, Path path, std::uint16_t mode, HostFile* file)
{
    *file = nullptr;
    if (!path || !(mode & (fileOpenRead | fileOpenWrite | fileOpenCreate)))
        return errBadParameter;
    // A remote file system raises its errors; catchError makes a code of them, and `*file` stays
    // null.
    if (const RemoteFileSystem* remote = path->remote)
        return catchError([&] {
            auto opened = remote->open(*path, mode);
            *file = new HostFileRecord{-1, remote->handle(), *path, mode, 0, std::move(opened)};
        });
    // A document may name any file to be read, and a pipe or a terminal would wait for ever.
    const bool onlyReads = (systemFlags(mode) & O_ACCMODE) == O_RDONLY;
    // With O_NONBLOCK, opening a pipe that has no writer returns at once, and the check of its
    // type below can refuse it.
    const int descriptor
        = open(path->file.c_str(), systemFlags(mode) | (onlyReads ? O_NONBLOCK : 0), 0666);
    if (descriptor < 0)
        return fileErrorFrom(errno, errFileOpen);
    struct stat status;
    // Asks the descriptor, not the name, so the answer is about the very file that was opened. The
    // system lets a folder be opened for reading, hence the separate code for it.
    if (fstat(descriptor, &status) == 0 && onlyReads && !S_ISREG(status.st_mode)) {
        close(descriptor);
        return S_ISDIR(status.st_mode) ? errFileIsFolder : errFileOpen;
    }
    if (onlyReads && !isTemporaryFile(path->file)) // or what unfolds would raise the limit itself
        os::noteFileSize(static_cast<std::uint64_t>(status.st_size));
    *file = new HostFileRecord{
        descriptor, fileSystem ? fileSystem : getDefaultFileSystem(), *path, mode};
    return 0;
}

// After an error from close the record still exists, with its descriptor at -1. A second call then
// doesn't close that number again, which may belong to another file by now, and deletes the
// record.
std::int32_t closeFile(HostFile file)
{
    if (!file)
        return errBadParameter;
    // The system takes the descriptor back even when it reports an error.
    if (const int descriptor = std::exchange(file->descriptor, -1);
        descriptor >= 0 && close(descriptor) != 0)
        return fileErrorFrom(errno, errFileWrite);
    if (const std::int32_t error = file->remote ? file->remote->close() : 0)
        return error;
    delete file;
    return 0;
}

// One system read may bring less than was asked for, so this goes on until the count is reached or
// the file ends. For a local file, a smaller result therefore means the end; an error raises.
std::uint32_t readFile(HostFile file, void* buffer, std::uint32_t count)
{
    if (file->remote)
        return file->remote->read(static_cast<char*>(buffer), count);
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t part
            = read(file->descriptor, static_cast<char*>(buffer) + done, count - done);
        if (part < 0 && errno == EINTR)
            continue;
        if (checked(part, errFileRead) == 0)
            break;
        done += static_cast<std::uint32_t>(part);
    }
    return done;
}

// Raises nothing for a local file: a result below `count` is how the caller learns that writing
// failed.
std::uint32_t writeFile(HostFile file, const void* bytes, std::uint32_t count)
{
    if (file->remote)
        return file->remote->write({static_cast<const char*>(bytes), count});
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t part
            = write(file->descriptor, static_cast<const char*>(bytes) + done, count - done);
        if (part < 0 && errno == EINTR)
            continue;
        if (part <= 0)
            break;
        done += static_cast<std::uint32_t>(part);
    }
    return done;
}

std::int32_t flushFile(HostFile file)
{
    // Pipes and the like have nothing to flush.
    return fsync(file->descriptor) == 0 || errno == EINVAL ? 0 : fileErrorFrom(errno, errFileWrite);
}

// Moving by 0 from the current place just asks for it. Positions that don't fit are held at
// 4294967295; a plain cast would make 1 GiB of 5 GiB.
std::uint32_t getFilePosition(HostFile file)
{
    return static_cast<std::uint32_t>(
        std::min<off_t>(checked(lseek(file->descriptor, 0, SEEK_CUR), errFilePosition),
            std::numeric_limits<std::uint32_t>::max()));
}

// A place behind the end is allowed and doesn't change the size; a negative one raises
// errFilePosition.
void setFilePosition64(HostFile file, std::int64_t position)
{
    checked(lseek(file->descriptor, position, SEEK_SET), errFilePosition);
}

void setFilePosition(HostFile file, std::uint32_t position)
{
    setFilePosition64(file, position);
}

std::int64_t getFileSize64(HostFile file)
{
    if (file->remote)
        return file->remote->size();
    struct stat status;
    checked(fstat(file->descriptor, &status), errFileRead);
    return status.st_size;
}

// Held at the largest 32-bit value, like the position; getFileSize64 has the true size.
std::uint32_t getFileSize(HostFile file)
{
    return static_cast<std::uint32_t>(
        std::min<std::int64_t>(getFileSize64(file), std::numeric_limits<std::uint32_t>::max()));
}

// Files here are known by their extensions alone.
void setFileTypeCreator(FileSystem, Path, const char*, const char*) { }

void getFileTypeCreator(FileSystem, Path, std::uint32_t* type, std::uint32_t* creator)
{
    *type = *creator = 0;
}

// Cuts the file or extends it with zeros; the position stays where it was.
void setFileSize64(HostFile file, std::int64_t size)
{
    checked(ftruncate(file->descriptor, size), errFileWrite);
}

void setFileSize(HostFile file, std::uint32_t size)
{
    setFileSize64(file, size);
}

// Changes just the bits in `mask` and returns the mode from before: 6 with a mode of 5 and a mask
// of 3 becomes 5, and 6 comes back. A mask of 0 only asks.
std::uint32_t setFileMode(HostFile file, std::uint32_t mode, std::uint32_t mask)
{
    return std::exchange(file->mode, (file->mode & ~mask) | (mode & mask));
}

std::uint16_t getFileOpenMode(HostFile file)
{
    return file->openMode;
}

FileSystem getFileFileSystem(HostFile file)
{
    return file->fileSystem;
}

// The caller gets a copy of its own, which a later move of the file doesn't alter.
Path getFilePath(HostFile file)
{
    return new PathRecord{file->path};
}

void getFileMachineHandle(HostFile file, MachineFile* machineFile, FileSystem* fileSystem)
{
    *machineFile = reinterpret_cast<MachineFile>(file);
    *fileSystem = file->fileSystem;
}

// Undoes getFileMachineHandle: both handles are the same pointer, so no second record arises and
// closing one ends the other.
HostFile fileFromMachineHandle(MachineFile machineFile, FileSystem)
{
    return fileOf(machineFile);
}

}

}
