#include "system/save_lock.h"

#include "system/shelved_file.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <map>
#include <optional>
#include <sstream>
#include <string>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace os {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// On another machine, no save takes that long. Whoever waits has it a moment later.
constexpr std::chrono::seconds longestSave = 60s;
constexpr std::chrono::seconds longestWait = longestSave + 1s;

// The same on every machine, and short whatever the file is called.
fs::path pathOfLock(const fs::path& file)
{
    std::uint64_t hash = 0xCBF29CE484222325; // FNV-1a
    const fs::path own = file.filename();
    for (const char byte : own.native())
        hash = (hash ^ static_cast<unsigned char>(byte)) * 0x100000001B3;
    char name[40];
    std::snprintf(
        name, sizeof name, ".pellumo-lock-%016llx", static_cast<unsigned long long>(hash));
    return file.parent_path() / name;
}

std::string firstLineOf(const char* file)
{
    std::ifstream stream{file};
    std::string line;
    std::getline(stream, line);
    return line;
}

// What a lock's file says, a line each.
struct Owner {
    std::string system; // while it runs: processes that see each other's locks of the system
    std::string machine; // still the same after it went down
    std::string person; // and where he is, for people

    static const Owner& here()
    {
        static const Owner own = [] {
            char host[256] = "";
            ::gethostname(host, sizeof host - 1);
            const std::string machine = firstLineOf("/etc/machine-id");
            const passwd* const user = ::getpwuid(::getuid());
            return Owner{firstLineOf("/proc/sys/kernel/random/boot_id"),
                // Copies of a machine have one id, but other names.
                machine.empty() ? machine : machine + ' ' + host,
                (user ? std::string{user->pw_name} + " on " : std::string{}) + host};
        }();
        return own;
    }

    static Owner read(int file)
    {
        char bytes[1024];
        const ssize_t length = ::pread(file, bytes, sizeof bytes, 0);
        std::istringstream text{
            std::string(bytes, static_cast<std::size_t>(std::max<ssize_t>(length, 0)))};
        Owner owner;
        std::getline(text, owner.system);
        std::getline(text, owner.machine);
        std::getline(text, owner.person);
        return owner;
    }

    bool write(int file) const
    {
        const std::string text = system + '\n' + machine + '\n' + person + '\n';
        return ::write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size());
    }
};

// Looks at the lock of others: who is killed leaves his.
class Foreign {
public:
    explicit Foreign(fs::path path)
        : path_{std::move(path)}
    {
    }

    void removeIfForsaken()
    {
        // Some shares lock only what can be written.
        int file = ::open(path_.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
        if (file < 0)
            file = ::open(path_.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
        if (file < 0)
            return;
        // While it is open, no other file has its number, and while it is locked, nobody else
        // removes it and makes a new one.
        struct stat own, now;
        if (::fstat(file, &own) == 0 && isForsaken(file, own) && ::lstat(path_.c_str(), &now) == 0
            && own.st_ino == now.st_ino && own.st_dev == now.st_dev)
            ::unlink(path_.c_str());
        ::close(file);
    }

    const std::string& owner() const { return person_; }

private:
    // The system knows whether a process here still has its lock on the file, however long it
    // saves. Of other machines only what the file says is known.
    bool isForsaken(int file, const struct stat& status)
    {
        const bool isLocked = ::flock(file, LOCK_EX | LOCK_NB) == 0;
        const bool isInUse = !isLocked && errno == EWOULDBLOCK;
        const Owner owner = Owner::read(file);
        person_ = owner.person;
        if (isInUse)
            return false;
        if (owner.system.empty()) // whoever has just made it is about to say so
            return isLeftAlone(status, 1s);
        const Owner& here = Owner::here();
        const bool isOfThisMachine = owner.system == here.system
            || (!owner.machine.empty() && owner.machine == here.machine);
        return (isLocked && isOfThisMachine) || isOfAnotherDay(status)
            || isLeftAlone(status, longestSave);
    }

    // No save takes that long, and no two clocks are that far apart.
    static bool isOfAnotherDay(const struct stat& status)
    {
        constexpr std::time_t aDay = 24 * 60 * 60;
        return std::time(nullptr) - status.st_mtim.tv_sec > aDay;
    }

    // Another machine's clock may tell another time, so only that it stands still counts.
    bool isLeftAlone(const struct stat& status, std::chrono::seconds longest)
    {
        if (status.st_ino != seen_.st_ino || status.st_mtim.tv_sec != seen_.st_mtim.tv_sec
            || status.st_mtim.tv_nsec != seen_.st_mtim.tv_nsec) {
            seen_ = status;
            since_ = Clock::now();
        }
        return Clock::now() - since_ > longest;
    }

    const fs::path path_;
    std::string person_;
    struct stat seen_ = {};
    Clock::time_point since_;
};

// -1, with errno set to EEXIST, where there is one. Whoever sees the file can read whose it is, but
// on shares that know no files without a name: who is killed there may leave an empty one.
int makeLock(const fs::path& path)
{
    struct stat status;
    if (::lstat(path.c_str(), &status) == 0) {
        // Locks are plain files. What else has the name keeps nobody waiting.
        const bool isLock = S_ISREG(status.st_mode) || std::remove(path.c_str()) == 0;
        errno = isLock ? EEXIST : ENOTSUP;
        return -1;
    }
    const fs::path folder = path.has_parent_path() ? path.parent_path() : fs::path{"."};
    if (const int file = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0666); file >= 0) {
        const std::string own = "/proc/self/fd/" + std::to_string(file);
        if (::flock(file, LOCK_EX) == 0 && Owner::here().write(file)
            && ::linkat(AT_FDCWD, own.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0)
            return file;
        const int error = errno;
        ::close(file);
        if (error == EEXIST) {
            errno = error;
            return -1;
        }
    }
    const int file = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC | O_NOFOLLOW, 0666);
    if (file >= 0) {
        ::flock(file, LOCK_EX);
        Owner::here().write(file);
        ::fsync(file); // for other machines
    }
    return file;
}

}

class SaveLock::Held {
public:
    Held(fs::path path, int descriptor)
        : path_{std::move(path)}
        , descriptor_{descriptor}
    {
    }
    ~Held()
    {
        if (shelved_)
            descriptor_ = shelved_->take();
        struct stat status;
        if (descriptor_ >= 0 && ::fstat(descriptor_, &status) == 0 && status.st_nlink > 0)
            ::unlink(path_.c_str());
        if (descriptor_ >= 0)
            ::close(descriptor_);
    }
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;

    void setAside()
    {
        if (!shelved_)
            shelved_.emplace(std::exchange(descriptor_, -1));
    }

    // Null when others keep it too long.
    static std::shared_ptr<Held> take(const fs::path& file)
    {
        const fs::path path = pathOfLock(file);
        Foreign others{path};
        const auto begin = Clock::now();
        for (bool isTold = false; Clock::now() - begin < longestWait;) {
            if (const int made = makeLock(path); made >= 0 || errno != EEXIST)
                return std::make_shared<Held>(path, made);
            others.removeIfForsaken();
            if (!isTold && whenWaiting() && Clock::now() - begin > 2s) {
                isTold = true;
                whenWaiting()(file, others.owner());
            }
            std::this_thread::sleep_for(10ms);
        }
        errno = EBUSY;
        return nullptr;
    }

private:
    const fs::path path_;
    int descriptor_; // -1 where no file can be made, or while it is set aside
    std::optional<ShelvedFile> shelved_;
};

namespace {

fs::path placeOf(const fs::path& file)
{
    std::error_code error;
    return fs::weakly_canonical(file, error);
}

}

std::map<fs::path, std::weak_ptr<SaveLock::Held>>& SaveLock::ofProcess()
{
    static auto& locks = *new std::map<fs::path, std::weak_ptr<Held>>;
    return locks;
}

SaveLock::SaveLock(const fs::path& file)
{
    const fs::path place = placeOf(file);
    std::weak_ptr<Held>& known = ofProcess()[place];
    held_ = known.lock();
    if (!held_)
        known = held_
            = place.has_filename() ? Held::take(place) : std::make_shared<Held>(fs::path{}, -1);
}

SaveLock::~SaveLock() = default;

void SaveLock::setAside()
{
    if (held_)
        held_->setAside();
}

bool SaveLock::isHeldHere(const fs::path& file)
{
    const auto known = ofProcess().find(placeOf(file));
    return known != ofProcess().end() && !known->second.expired();
}

SaveLock::Waiting& SaveLock::whenWaiting()
{
    static auto& listener = *new Waiting;
    return listener;
}

}
