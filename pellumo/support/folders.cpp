/*
 * Reads information about files, creates, removes and lists folders, and names temporary files.
 * Remote paths go to the routines of their RemoteFolders, local ones to system calls whose errno
 * becomes an error code. A listing is collected completely by the first call and then handed out
 * item by item until endFolderItems frees it. Temporary paths lie by default in one folder per
 * process, kept locked while the process lives, so that removeForsakenFolders can tell folders in
 * use from abandoned ones.
 */
#include "pellumo/core/errors.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"
#include "pellumo/support/support.h"
#include "pellumo/support/temporary_files.h"
#include "pellumo/text/time_records.h"
#include "system/replacement.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

// A snapshot of a folder and the place reached in it. For remote folders infos runs parallel to
// items; for local ones it stays empty, and the information is read when the item is handed out.
struct FolderItemsRecord {
    std::vector<PathRecord> items;
    std::vector<FileInfo> infos; // of remote ones
    std::size_t next = 0;
};

namespace pellumo {
namespace {

namespace fs = std::filesystem;

// 0, or an error. A record that is too small stays as it is.
std::int32_t fillFileInfo(const fs::path& file, bool followLinks, FileInfo* info)
{
    if (!info || info->size < sizeof(FileInfo))
        return errBadParameter;
    *info = FileInfo{};
    struct statx status;
    if (statx(AT_FDCWD, file.c_str(), followLinks ? 0 : AT_SYMLINK_NOFOLLOW,
            STATX_BASIC_STATS | STATX_BTIME, &status)
        != 0)
        return fileErrorFrom(errno, errFileRead);
    info->exists = 1;
    info->kind = S_ISDIR(status.stx_mode);
    info->isHidden = file.filename().string().starts_with('.');
    // access follows links, so for a link this tells about its target, even when the rest of the
    // record describes the link itself.
    info->isReadOnly = access(file.c_str(), W_OK) != 0;
    // Not every file system keeps a creation time; the mask says whether one was delivered.
    info->hasCreationTime = (status.stx_mask & STATX_BTIME) != 0;
    if (info->hasCreationTime)
        info->creationTime = localRecord(status.stx_btime.tv_sec);
    info->hasModificationTime = 1;
    info->modificationTime = localRecord(status.stx_mtime.tv_sec);
    info->fileSize = info->kind ? 0 : status.stx_size;
    return 0;
}

// mkdtemp replaces the six X with characters of its choice. removeForsakenFolders recognises such
// names by the prefix and the total length, 8 + 6 = 14, so both places must change together.
constexpr std::string_view temporaryPrefix = "pellumo-", temporaryRest = "XXXXXX";

// Locks the folder as long as the descriptor is open; -1 when another process has it.
int lockFolder(const fs::path& folder)
{
    // O_CLOEXEC keeps programs started from here from inheriting the descriptor, which would hold
    // the lock beyond the life of this process. LOCK_NB makes a taken lock an answer instead of a
    // wait.
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (descriptor >= 0 && flock(descriptor, LOCK_EX | LOCK_NB) == 0)
        return descriptor;
    if (descriptor >= 0)
        close(descriptor);
    return -1;
}

// Holds the temporary files of this process, and goes with it. Nobody else can look inside.
class TemporaryFolder {
public:
    // The lock is given up after the files are gone, so no other process clears the same folder
    // meanwhile.
    ~TemporaryFolder()
    {
        std::error_code error;
        if (!path_.empty())
            fs::remove_all(path_, error);
        if (lock_ >= 0)
            close(lock_);
    }

    // Looks at the disk on every call, because the folder may have been deleted since. When no
    // folder can be made the path is empty, and getTempPath then returns null.
    const fs::path& path()
    {
        std::error_code error;
        if (!path_.empty() && fs::is_directory(path_, error))
            return path_;
        make();
        // Another process may have taken it for a forsaken one before it was locked.
        for (int tries = 3; tries > 0 && (lock_ < 0 || !fs::is_directory(path_, error)); --tries) {
            // Removes the folder only if it is empty; with the three tries here, up to four new
            // folders are made in one call.
            fs::remove(path_, error);
            make();
        }
        return path_;
    }

    // The added slash keeps siblings out: with the folder "/tmp/pellumo-abc", the path
    // "/tmp/pellumo-abc.outside" isn't held.
    bool holds(const fs::path& file) const
    {
        return !path_.empty() && file.native().starts_with(path_.native() + '/');
    }

private:
    void make()
    {
        std::error_code error;
        std::string pattern
            = fs::temp_directory_path(error) / std::string{temporaryPrefix}.append(temporaryRest);
        // mkdtemp writes the final name into pattern itself and creates the folder with access for
        // its owner alone.
        path_ = mkdtemp(pattern.data()) ? pattern : "";
        if (lock_ >= 0)
            close(lock_);
        lock_ = path_.empty() ? -1 : lockFolder(path_);
        if (!path_.empty())
            os::countAsLeftover(path_);
    }

    fs::path path_;
    int lock_ = -1;
};

TemporaryFolder& temporaryFolder()
{
    // Made on first use and destroyed at a normal exit. A killed process skips the destructor and
    // leaves its folder to removeForsakenFolders.
    static TemporaryFolder folder;
    return folder;
}

// 0, or an error.
template <class Work> std::int32_t inRemoteFolders(Path path, Work work)
{
    // The answer stays errNotSupported when the path has no folder routines. An error raised by
    // work takes precedence over its answer.
    const RemoteFolders* folders = path->remote->folders;
    std::int32_t answer = errNotSupported;
    const std::int32_t error = catchError([&] { answer = folders ? work(*folders) : answer; });
    return error ? error : answer;
}

}

namespace support {

// Follows links, so a link to a folder is reported as a folder, unlike in a walk over items.
std::int32_t getFileInfo(FileSystem, Path path, FileInfo* info)
{
    if (!path || !path->remote)
        return path ? fillFileInfo(path->file, true, info) : errBadParameter;
    *info = FileInfo{};
    return inRemoteFolders(
        path, [&](const RemoteFolders& folders) { return folders.getInfo(*path, *info); });
}

std::int32_t createFolder(FileSystem, Path path, bool withParents)
{
    if (!path)
        return errBadParameter;
    if (path->remote)
        return inRemoteFolders(
            path, [&](const RemoteFolders& folders) { return folders.createFolder(*path); });
    if (std::error_code error; withParents) {
        // Only the parents are made here. The last folder is left to mkdir, which reports an
        // existing one as an error where create_directories would accept it.
        fs::create_directories(path->file.parent_path(), error);
        if (error)
            return fileErrorFrom(error.value(), errFileWrite);
    }
    return mkdir(path->file.c_str(), 0777) == 0 ? 0 : fileErrorFrom(errno, errFileWrite);
}

std::int32_t removeFile(FileSystem, Path path)
{
    if (!path)
        return errBadParameter;
    if (path->remote)
        return inRemoteFolders(
            path, [&](const RemoteFolders& folders) { return folders.remove(*path, false); });
    // unlink removes a link itself and not its target.
    return unlink(path->file.c_str()) == 0 ? 0 : fileErrorFrom(errno, errFileWrite);
}

std::int32_t removeFolder(FileSystem, Path path)
{
    if (!path)
        return errBadParameter;
    if (path->remote)
        return inRemoteFolders(
            path, [&](const RemoteFolders& folders) { return folders.remove(*path, true); });
    // rmdir refuses a folder that still has content; nothing is deleted recursively.
    return rmdir(path->file.c_str()) == 0 ? 0 : fileErrorFrom(errno, errFileWrite);
}

// Returns a walk that has already handed out its first item, or null when there is none: for an
// empty folder, a null one, or a local one that can't be read. A remote failure is raised instead.
FolderItems firstFolderItem(FileSystem, Path folder, FileInfo* info, Path* item)
{
    *item = nullptr;
    std::error_code error;
    auto items = std::make_unique<FolderItemsRecord>();
    if (folder && folder->remote) {
        const std::int32_t failure = inRemoteFolders(folder, [&](const RemoteFolders& folders) {
            for (const RemoteFolders::Item& each : folders.list(*folder)) {
                items->items.push_back({folders.addressOf(*folder, each.name), folder->remote});
                items->infos.push_back(each.info);
            }
            return 0;
        });
        // Whoever takes the folder for empty may remove it.
        if (failure)
            raiseError(failure);
    } else if (folder) {
        for (fs::directory_iterator entry{folder->file, error}, end; !error && entry != end;
             entry.increment(error))
            items->items.push_back({entry->path()});
        // The system lists entries in no particular order; sorting makes the walk repeatable.
        std::ranges::sort(items->items, {}, &PathRecord::file);
    }
    // Without a first item the record is still owned by the unique_ptr and is freed on return.
    return nextFolderItem(items.get(), info, item) ? items.release() : nullptr;
}

// The item is a new record that the caller must release. At the end the item is null and the
// answer false, but the walk still has to be ended.
bool nextFolderItem(FolderItems items, FileInfo* info, Path* item)
{
    *item = nullptr;
    while (items && items->next < items->items.size()) {
        const std::size_t index = items->next++;
        const PathRecord& path = items->items[index];
        // Links count as files, so that whoever walks over a tree stays in it.
        FileInfo found;
        if (path.remote)
            found = items->infos[index];
        else if (fillFileInfo(path.file, false, &found) != 0)
            continue; // gone meanwhile
        if (info)
            *info = found;
        *item = new PathRecord{path};
        return true;
    }
    return false;
}

void endFolderItems(FolderItems items)
{
    delete items;
}

// Compares paths without creating anything, so the answer is false as long as this process has no
// temporary folder.
bool isTemporaryFile(const fs::path& file)
{
    return temporaryFolder().holds(file);
}

// Considers real folders of the current user whose names have the right form; lstat keeps links
// out.
void removeForsakenFolders()
{
    std::error_code error;
    for (fs::directory_iterator entry{fs::temp_directory_path(error), error}, end;
         !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename();
        struct stat status;
        if (!name.starts_with(temporaryPrefix)
            || name.size() != temporaryPrefix.size() + temporaryRest.size()
            || lstat(entry->path().c_str(), &status) != 0 || !S_ISDIR(status.st_mode)
            || status.st_uid != geteuid())
            continue;
        // A lock that can be taken means that no living process holds the folder. The folder of
        // this process is spared too, because flock conflicts between separate opens even within
        // one process. The lock is kept until the removal is done.
        if (const int lock = lockFolder(entry->path()); lock >= 0) {
            std::error_code ignored;
            fs::remove_all(entry->path(), ignored);
            close(lock);
        }
    }
}

// Only names a file and doesn't create it. A base that is a folder is used directly, and for
// another base its parent is.
Path getTempPath(FileSystem, Path base)
{
    std::error_code error;
    const fs::path folder = !base             ? temporaryFolder().path()
        : fs::is_directory(base->file, error) ? base->file
                                              : base->file.parent_path();
    if (!fs::is_directory(folder, error))
        return nullptr;
    UniqueId id;
    generateUniqueId(&id);
    const std::unique_ptr<char, decltype(&std::free)> name{uniqueIdToString(&id), std::free};
    return new PathRecord{folder / (std::string{"tmp-"} + name.get())};
}

}

}
