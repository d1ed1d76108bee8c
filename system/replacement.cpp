#include "system/replacement.h"

#include "system/lasting_acts.h"
#include "system/volumes.h"

#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <map>
#include <mutex>
#include <optional>
#include <random>
#include <set>
#include <utility>

#include <dirent.h>
#include <fcntl.h>
#include <linux/limits.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace os {

namespace fs = std::filesystem;

// A file to remove when a signal ends the process. The handler may look at any moment, so these are
// used again but never freed.
struct Leftover {
    Leftover* next;
    std::atomic<pid_t> owner = 0; // 0 while it is unused
    char path[PATH_MAX] = {};
};

namespace {

std::atomic<Leftover*> leftovers = nullptr;

// With no call that a signal handler may not make. Links are not followed.
void removeAll(int parent, const char* name, int levels)
{
    if (::unlinkat(parent, name, 0) == 0 || levels == 0)
        return;
    const int folder = ::openat(parent, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (folder < 0)
        return;
    alignas(dirent64) char entries[1024];
    for (ssize_t size; (size = ::getdents64(folder, entries, sizeof entries)) > 0;)
        for (ssize_t at = 0; at < size;) {
            const auto* entry = reinterpret_cast<const dirent64*>(entries + at);
            if (const std::string_view each = entry->d_name; each != "." && each != "..")
                removeAll(folder, entry->d_name, levels - 1);
            at += entry->d_reclen;
        }
    ::close(folder);
    ::unlinkat(parent, name, AT_REMOVEDIR);
}

void removeLeftoversAndEnd(int signal)
{
    removeLeftovers();
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

// What the program handles or ignores doesn't end it.
void watchSignals()
{
    for (const int signal : {SIGHUP, SIGINT, SIGQUIT, SIGPIPE, SIGTERM, SIGXCPU, SIGXFSZ}) {
        struct sigaction action;
        if (::sigaction(signal, nullptr, &action) == 0 && action.sa_handler == SIG_DFL)
            std::signal(signal, removeLeftoversAndEnd);
    }
}

Leftover* addLeftover(const fs::path& path)
{
    static std::mutex mutex;
    const std::lock_guard lock{mutex};
    watchSignals();
    Leftover* leftover = leftovers;
    while (leftover && leftover->owner != 0)
        leftover = leftover->next;
    if (!leftover)
        leftovers = leftover = new Leftover{leftovers};
    std::snprintf(leftover->path, sizeof leftover->path, "%s", path.c_str());
    leftover->owner = ::getpid();
    return leftover;
}

// Whether the file is one of the process's own, and ends with it.
bool isInPassingFolder(const fs::path& file)
{
    const pid_t process = ::getpid();
    for (const Leftover* own = leftovers; own; own = own->next)
        if (own->owner == process && file.native().starts_with(own->path))
            return true;
    return false;
}

// On one that keeps the exact times of its files.
bool isOnOwnDisk(const fs::path& file)
{
    struct statfs disk;
    if (::statfs(file.c_str(), &disk) != 0)
        return false;
    switch (disk.f_type) {
    case BTRFS_SUPER_MAGIC:
    case EXT4_SUPER_MAGIC:
    case F2FS_SUPER_MAGIC:
    case OVERLAYFS_SUPER_MAGIC:
    case TMPFS_MAGIC:
    case XFS_SUPER_MAGIC:
        return true;
    default:
        return false;
    }
}

// It has nothing of the target's name, which may be as long as a name can be.
constexpr std::string_view newNameStart = ".pellumo-";
constexpr std::size_t newNameLength = newNameStart.size() + 24;

std::string newName()
{
    std::random_device random;
    char name[newNameLength + 1];
    std::snprintf(name, sizeof name, ".pellumo-%08x%08x%08x", random(), random(), random());
    return name;
}

bool isNewName(std::string_view name)
{
    return name.size() == newNameLength && name.starts_with(newNameStart)
        && name.find_first_not_of("0123456789abcdef", newNameStart.size()) == name.npos;
}

// Of new files on shares, once others are private.
std::optional<mode_t> maskOnShares;

bool takePermissions(int file, const fs::path& target)
{
    struct stat old;
    if (::stat(target.c_str(), &old) != 0) {
        const mode_t mask = ::umask(077);
        ::umask(mask);
        const bool isShared = maskOnShares && isOnShare(target);
        return ::fchmod(file, 0666 & ~(isShared ? *maskOnShares : mask)) == 0;
    }
    // What one group was allowed isn't given to another.
    const bool keepsGroup = ::fchown(file, old.st_uid, old.st_gid) == 0
        || ::fchown(file, static_cast<uid_t>(-1), old.st_gid) == 0;
    constexpr const char* accessList = "system.posix_acl_access";
    ::fremovexattr(file, accessList); // it may have one from its folder
    std::string list(XATTR_SIZE_MAX, '\0');
    const ssize_t size = ::getxattr(target.c_str(), accessList, list.data(), list.size());
    const mode_t others = old.st_mode & 07;
    if (size <= 0)
        return ::fchmod(file, old.st_mode & (keepsGroup ? 0777 : 0707 | others << 3)) == 0;
    // Beside a list, the mode has no rights of the group, but the most that anybody on the list may
    // have. Without the list the group gets none.
    if (::fchmod(file, old.st_mode & 0707) != 0)
        return false;
    if (keepsGroup)
        ::fsetxattr(file, accessList, list.data(), static_cast<std::size_t>(size), 0);
    return true;
}

// Runs `work` on the open file. errno tells of the first failure.
template <class Work> bool withFile(const fs::path& path, int flags, Work work)
{
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | flags);
    if (file < 0)
        return false;
    const bool done = work(file);
    const int error = errno;
    ::close(file);
    errno = error;
    return done;
}

// The file behind all links, also where the last one leads to none yet.
fs::path placeOf(const fs::path& target, std::error_code& error)
{
    constexpr int mostLinks = 40;
    fs::path place = fs::absolute(target, error);
    for (int links = 0; !error; ++links) {
        place = fs::weakly_canonical(place, error);
        if (std::error_code missing; error || !fs::is_symlink(fs::symlink_status(place, missing)))
            break;
        if (links == mostLinks)
            error = std::make_error_code(std::errc::too_many_symbolic_link_levels);
        else
            place = place.parent_path() / fs::read_symlink(place, error);
    }
    return place;
}

// A new file is locked as long as its process works on it.
bool lock(int file)
{
    return ::flock(file, LOCK_EX | LOCK_NB) == 0;
}

// Removes the new files of processes that were killed.
void removeAbandoned(const fs::path& folder)
{
    static std::mutex mutex;
    static std::set<fs::path> done;
    const std::lock_guard guard{mutex};
    if (!done.insert(folder).second)
        return;
    std::error_code error;
    for (fs::directory_iterator each{folder, error}, end; !error && each != end;
         each.increment(error)) {
        const fs::path& path = each->path();
        if (!isNewName(path.filename().string()))
            continue;
        const int file = ::open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        struct stat status;
        if (file >= 0 && ::fstat(file, &status) == 0 && S_ISREG(status.st_mode)
            && status.st_uid == ::geteuid() && lock(file))
            ::unlink(path.c_str());
        if (file >= 0)
            ::close(file);
    }
}

std::string pathOfDescriptor(int file)
{
    return "/proc/self/fd/" + std::to_string(file);
}

// The replacements that exist, by what their files are called meanwhile: a new file may be replaced
// itself.
std::mutex liveMutex;
std::map<fs::path, Replacement*>& live = *new std::map<fs::path, Replacement*>;

}

std::optional<fs::path> Replacement::folderOfLive(const fs::path& path)
{
    const std::lock_guard guard{liveMutex};
    const auto found = live.find(path);
    return found == live.end() ? std::nullopt : std::optional{found->second->name_.parent_path()};
}

fs::path Replacement::targetOf(const fs::path& path)
{
    const std::lock_guard guard{liveMutex};
    fs::path target;
    for (auto found = live.find(path); found != live.end(); found = live.find(target))
        target = found->second->target_;
    return target;
}

std::unique_ptr<Replacement> Replacement::begin(const fs::path& target)
{
    if (const std::optional<fs::path> folder = folderOfLive(target))
        return create(target, *folder);
    std::error_code error;
    const fs::file_status status = fs::status(target, error);
    if (status.type() == fs::file_type::not_found)
        error.clear();
    else if (!error && !fs::is_regular_file(status))
        error.assign(fs::is_directory(status) ? EISDIR : ENOTSUP, std::generic_category());
    const fs::path place = error ? fs::path{} : placeOf(target, error);
    // Who may write the folder could replace it all the same.
    if (!error && fs::exists(status) && ::faccessat(AT_FDCWD, place.c_str(), W_OK, AT_EACCESS) != 0)
        error.assign(errno, std::generic_category());
    if (error) {
        errno = error.value();
        return nullptr;
    }
    removeAbandoned(place.parent_path());
    return create(place, place.parent_path());
}

std::unique_ptr<Replacement> Replacement::create(const fs::path& target, const fs::path& folder)
{
    // Without a name, where the file system can do that: of a process that is killed nothing is
    // left.
    int file = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
    if (file >= 0 && ::access(pathOfDescriptor(file).c_str(), F_OK) == 0) {
        lock(file);
        return std::unique_ptr<Replacement>{
            new Replacement{target, pathOfDescriptor(file), folder / newName(), file}};
    }
    for (;;) {
        if (file >= 0)
            ::close(file);
        const fs::path name = folder / newName();
        file = ::open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (file < 0)
            return nullptr;
        struct stat status;
        // Another process may have taken it for abandoned before it was locked.
        if (!lock(file) || ::fstat(file, &status) != 0 || status.st_nlink > 0)
            return std::unique_ptr<Replacement>{new Replacement{target, name, name, file}};
    }
}

Replacement::Replacement(fs::path target, fs::path path, fs::path name, int descriptor)
    : target_{std::move(target)}
    , path_{std::move(path)}
    , name_{std::move(name)}
    , descriptor_{descriptor}
    , leftover_{hasName() ? addLeftover(name_) : nullptr}
    , accepted_{versionOf(target_)}
{
    const std::lock_guard guard{liveMutex};
    live[path_] = this;
}

Replacement::~Replacement()
{
    const int error = errno;
    {
        const std::lock_guard guard{liveMutex};
        live.erase(path_);
    }
    if (descriptor_ >= 0)
        ::close(descriptor_);
    ::unlink(name_.c_str()); // after a commit nothing has this name
    if (leftover_)
        leftover_->owner = 0;
    errno = error;
}

bool Replacement::append(std::string_view bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = ::write(descriptor_, bytes.data(), bytes.size());
        if (written < 0 && errno != EINTR)
            return false;
        bytes.remove_prefix(written < 0 ? 0 : static_cast<std::size_t>(written));
    }
    return true;
}

Replacement::Version Replacement::versionOf(const fs::path& file)
{
    struct stat status;
    if (::stat(file.c_str(), &status) != 0)
        return {};
    return {static_cast<std::uintmax_t>(status.st_size), status.st_mtim.tv_sec,
        isOnOwnDisk(file) ? status.st_mtim.tv_nsec : 0};
}

void Replacement::acceptTarget()
{
    accepted_ = versionOf(target_);
}

void Replacement::setAside()
{
    if (shelved_)
        return;
    if (!hasName()) {
        const std::lock_guard guard{liveMutex};
        live.erase(path_);
        path_.clear();
    }
    shelved_.emplace(std::exchange(descriptor_, -1));
}

bool Replacement::resume()
{
    if (!shelved_)
        return true;
    descriptor_ = shelved_->take();
    if (descriptor_ < 0)
        return false;
    shelved_.reset();
    if (hasName())
        return true;
    const std::lock_guard guard{liveMutex};
    path_ = pathOfDescriptor(descriptor_);
    live[path_] = this;
    return true;
}

bool Replacement::commit(bool isPassing)
{
    if (!resume())
        return false;
    const std::lock_guard guard{liveMutex};
    const auto found = live.find(target_);
    Replacement* outer = found == live.end() ? nullptr : found->second;
    const bool needsDisk = !isPassing && !isInPassingFolder(target_);
    if (needsDisk)
        ++lastingActs();
    // Others may read it only when the slow part is over.
    const auto finish = [&](int file) {
        return (!needsDisk || ::fsync(file) == 0) && (outer || takePermissions(file, target_));
    };
    if (hasName() ? !withFile(path_, O_NOFOLLOW, finish) : !finish(descriptor_))
        return false;
    if (!outer && versionOf(target_) != accepted_) {
        errno = ESTALE;
        return false;
    }
    if (!outer || outer->hasName()) {
        if (!leftover_)
            leftover_ = addLeftover(name_);
        if (!hasName()
            && ::linkat(AT_FDCWD, path_.c_str(), AT_FDCWD, name_.c_str(), AT_SYMLINK_FOLLOW) != 0)
            return false;
        if (::rename(name_.c_str(), target_.c_str()) != 0)
            return false;
    }
    if (outer)
        return ::dup3(descriptor_, outer->descriptor_, O_CLOEXEC) >= 0;
    // The new name must reach the disk as well. The file is safe either way.
    if (needsDisk)
        withFile(
            target_.parent_path(), O_DIRECTORY, [](int folder) { return ::fsync(folder) == 0; });
    return true;
}

void keepAsPrivateAs(const fs::path& file)
{
    struct stat status;
    if (isInPassingFolder(file))
        return;
    if (::stat(file.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || status.st_mode & 077
        || status.st_nlink == 0) // one that is just being written has no name yet
        return;
    const mode_t mask = ::umask(077);
    ::umask(mask | 077);
    maskOnShares = maskOnShares.value_or(mask) | (isOnShare(file) ? 077 : 0);
}

void countAsLeftover(const fs::path& folder)
{
    addLeftover(folder);
}

void removeLeftovers()
{
    constexpr int deepest = 8;
    for (const Leftover* leftover = leftovers; leftover; leftover = leftover->next)
        if (leftover->owner == ::getpid())
            removeAll(AT_FDCWD, leftover->path, deepest);
}

}
