#include "system/save_lock.h"

#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <map>
#include <string>
#include <thread>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace os {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace {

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

// The processes that see each other's locks of the system have one system, and it is running.
const std::string& idOfSystem()
{
    static const std::string id = [] {
        std::ifstream file{"/proc/sys/kernel/random/boot_id"};
        std::string line;
        std::getline(file, line);
        return line;
    }();
    return id;
}

// Looks at the lock of others: who is killed leaves his.
class Foreign {
public:
    explicit Foreign(fs::path path)
        : path_{std::move(path)}
    {
    }

    void removeIfForsaken()
    {
        struct stat status;
        if (::stat(path_.c_str(), &status) == 0 && isForsaken(status))
            removeThis(status);
    }

private:
    // Of a process here the system knows whether it still has its lock on the file, however long it
    // saves. Before it has that, the file says nothing.
    bool isForsaken(const struct stat& status)
    {
        const int file = ::open(path_.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
        char owner[64];
        const ssize_t length = file < 0 ? 0 : ::read(file, owner, sizeof owner);
        const bool isOfThisSystem
            = length > 0 && std::string(owner, static_cast<std::size_t>(length)) == idOfSystem();
        const bool hasEnded = isOfThisSystem && ::flock(file, LOCK_EX | LOCK_NB) == 0;
        if (file >= 0)
            ::close(file);
        return isOfThisSystem ? hasEnded : isLeftAlone(status);
    }

    // Another machine's clock may tell another time, so only that it stands still counts.
    bool isLeftAlone(const struct stat& status)
    {
        constexpr std::chrono::seconds longestSave{60};
        if (status.st_ino != seen_.st_ino || status.st_mtim.tv_sec != seen_.st_mtim.tv_sec
            || status.st_mtim.tv_nsec != seen_.st_mtim.tv_nsec) {
            seen_ = status;
            since_ = Clock::now();
        }
        return Clock::now() - since_ > longestSave;
    }

    // Somebody may have been quicker, and the next one have taken it.
    void removeThis(const struct stat& status) const
    {
        struct stat now;
        if (::stat(path_.c_str(), &now) == 0 && now.st_ino == status.st_ino)
            ::unlink(path_.c_str());
    }

    const fs::path path_;
    struct stat seen_ = {};
    Clock::time_point since_;
};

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
        struct stat status;
        if (descriptor_ >= 0 && ::fstat(descriptor_, &status) == 0 && status.st_nlink > 0)
            ::unlink(path_.c_str());
        if (descriptor_ >= 0)
            ::close(descriptor_);
    }
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;

    // Null when others keep it too long.
    static std::shared_ptr<Held> take(const fs::path& path)
    {
        using namespace std::chrono_literals;
        Foreign others{path};
        for (const auto end = Clock::now() + 3min; Clock::now() < end;) {
            const int file
                = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC | O_NOFOLLOW, 0666);
            if (file < 0 && errno == EEXIST) {
                others.removeIfForsaken();
                std::this_thread::sleep_for(10ms);
                continue;
            }
            const std::string& id = idOfSystem();
            if (file >= 0 && ::flock(file, LOCK_EX) == 0
                && ::write(file, id.data(), id.size()) != static_cast<ssize_t>(id.size()))
                static_cast<void>(::ftruncate(file, 0)); // then only its age tells
            return std::make_shared<Held>(path, file);
        }
        errno = EBUSY;
        return nullptr;
    }

private:
    const fs::path path_;
    const int descriptor_; // -1 where no file can be made
};

SaveLock::SaveLock(const fs::path& file)
{
    static auto& ofProcess = *new std::map<fs::path, std::weak_ptr<Held>>;
    std::error_code error;
    const fs::path place = fs::weakly_canonical(file, error);
    std::weak_ptr<Held>& known = ofProcess[place];
    held_ = known.lock();
    if (!held_)
        known = held_ = place.has_filename() ? Held::take(pathOfLock(place))
                                             : std::make_shared<Held>(fs::path{}, -1);
}

SaveLock::~SaveLock() = default;

}
