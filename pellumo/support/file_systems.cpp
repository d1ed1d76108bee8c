/*
 * Provides the file systems by which callers name and move files. Two records stand for the same
 * disk and share their routines; a FileSystem handle for them is a pointer into a static array.
 * Lookups by name try these two first and then the remote ones, while lookups by path form choose
 * between the two disk records.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/support/support.h"

#include <fcntl.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <cstring>

namespace pellumo {
namespace {

namespace fs = std::filesystem;

// Equal names are compared first, since fs::equivalent gives false for files that don't exist. It
// also recognizes one file behind different names, such as links. A null path equals nothing.
bool isSameItem(Path a, Path b)
{
    std::error_code error;
    return a && b && (a->file == b->file || fs::equivalent(a->file, b->file, error));
}

// Refuses a target that exists, and removes the source only after the whole copy has succeeded. If
// that removal fails, an error comes back and both files remain.
std::int32_t copyAndRemove(const fs::path& source, const fs::path& target)
{
    std::error_code error;
    fs::copy_file(source, target, fs::copy_options::none, error);
    if (!error)
        fs::remove(source, error);
    return error ? fileErrorFrom(error.value(), errFileWrite) : 0;
}

std::int32_t moveFile(MachineFile* file, Path source, Path target)
{
    // With RENAME_NOREPLACE the system itself refuses an existing target, so no file can slip in
    // between a check and the move; EEXIST becomes errFileExists.
    if (renameat2(AT_FDCWD, source->file.c_str(), AT_FDCWD, target->file.c_str(), RENAME_NOREPLACE)
        != 0) {
        // A rename can't cross from one mounted file system to another; then copying has to do.
        if (errno != EXDEV)
            return fileErrorFrom(errno, errFileWrite);
        if (const std::int32_t error = copyAndRemove(source->file, target->file))
            return error;
    }
    fileOf(*file)->path = *target;
    return 0;
}

FileSystemRecord makeFileSystem(const char* name)
{
    FileSystemRecord record;
    record.name = internAtom(name);
    record.isSameItem = isSameItem;
    record.moveFile = moveFile;
    return record;
}

// One disk, under two names: plug-ins make paths of C strings in the first and of texts in the
// second.
std::array<FileSystemRecord, 2>& fileSystems()
{
    static std::array records{makeFileSystem("Disk"), makeFileSystem("UnicodeDisk")};
    return records;
}

}

namespace support {

FileSystem getDefaultFileSystem()
{
    return &fileSystems()[0];
}

FileSystem getUnicodeFileSystem()
{
    return &fileSystems()[1];
}

FileSystem getTempFileSystem()
{
    return getDefaultFileSystem();
}

FileSystem getFileSystemByName(Atom name)
{
    const auto found = std::find_if(fileSystems().begin(), fileSystems().end(),
        [&](const FileSystemRecord& record) { return record.name == name; });
    if (found != fileSystems().end())
        return &*found;
    const RemoteFileSystem* remote = RemoteFileSystem::named(name);
    return remote ? remote->handle() : nullptr;
}

FileSystem getFileSystemForPathForm(Atom form, const void*)
{
    // The name may be null, which matches no form and so ends in null.
    const char* name = atomName(form);
    for (const char* known : {"DIPathWithASText", "FolderPathNameWithASText", "POSIXPath"})
        if (name && std::strcmp(name, known) == 0)
            return getUnicodeFileSystem();
    for (const char* known : {"DIPath", "Cstring", "FolderPathName", "CFURLRef"})
        if (name && std::strcmp(name, known) == 0)
            return getDefaultFileSystem();
    return nullptr;
}

}

}
