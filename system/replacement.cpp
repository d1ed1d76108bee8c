#include "system/replacement.h"

#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <mutex>
#include <random>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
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

// It has nothing of the target's name, which may be as long as a name can be.
std::string newName()
{
    std::random_device random;
    char name[40];
    std::snprintf(name, sizeof name, ".pellumo-%08x%08x%08x", random(), random(), random());
    return name;
}

bool takePermissions(int file, const fs::path& target)
{
    struct stat old;
    if (::stat(target.c_str(), &old) != 0) {
        const mode_t mask = ::umask(077);
        ::umask(mask);
        return ::fchmod(file, 0666 & ~mask) == 0;
    }
    // What one group was allowed isn't given to another.
    const bool keepsGroup = ::fchown(file, old.st_uid, old.st_gid) == 0
        || ::fchown(file, static_cast<uid_t>(-1), old.st_gid) == 0;
    const mode_t others = old.st_mode & 07;
    return ::fchmod(file, old.st_mode & (keepsGroup ? 0777 : 0707 | others << 3)) == 0;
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

}

std::unique_ptr<Replacement> Replacement::begin(const fs::path& target)
{
    std::error_code error;
    const fs::file_status status = fs::status(target, error);
    if (status.type() == fs::file_type::not_found)
        error.clear();
    else if (!error && !fs::is_regular_file(status))
        error.assign(fs::is_directory(status) ? EISDIR : ENOTSUP, std::generic_category());
    const fs::path whole = error ? fs::path{} : fs::absolute(target, error);
    const fs::path place = error ? fs::path{} : fs::weakly_canonical(whole, error);
    if (error) {
        errno = error.value();
        return nullptr;
    }
    std::unique_ptr<Replacement> file{new Replacement{place, place.parent_path() / newName()}};
    file->descriptor_ = ::open(file->path_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    return file->descriptor_ >= 0 ? std::move(file) : nullptr;
}

Replacement::Replacement(fs::path target, fs::path path)
    : target_{std::move(target)}
    , path_{std::move(path)}
    , leftover_{addLeftover(path_)}
{
}

Replacement::~Replacement()
{
    const int error = errno;
    if (descriptor_ >= 0) {
        ::close(descriptor_);
        ::unlink(path_.c_str()); // after a commit nothing has this name
    }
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

bool Replacement::commit()
{
    // Others may read it only when the slow part is over.
    const auto finish
        = [&](int file) { return ::fsync(file) == 0 && takePermissions(file, target_); };
    if (!withFile(path_, O_NOFOLLOW, finish) || ::rename(path_.c_str(), target_.c_str()) != 0)
        return false;
    // The new name must reach the disk as well. The file is safe either way.
    withFile(target_.parent_path(), O_DIRECTORY, [](int folder) { return ::fsync(folder) == 0; });
    return true;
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
