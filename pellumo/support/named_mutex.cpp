/*
 * Provides named locks shared between processes, each backed by a lock on a file. Handles with the
 * same name share one LockFile within the process; the system lock is taken with the first count
 * and released with the last. Handles in one process therefore don't shut each other out.
 */
#include "pellumo/support/named_mutex.h"

#include "system/folders.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cctype>
#include <cstdio>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <system_error>

namespace pellumo {
namespace {

// The lock is one of the system's on a file, which the system gives back when the process ends.
struct LockFile {
    explicit LockFile(const std::string& path)
        : descriptor(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600))
    {
    }
    ~LockFile()
    {
        if (descriptor >= 0)
            close(descriptor);
    }
    // A copy would close the same descriptor twice.
    LockFile(const LockFile&) = delete;
    LockFile& operator=(const LockFile&) = delete;

    int descriptor;
    int lockCount = 0;
};

// In the person's own folder, where nobody else can hold it, and which all his programs know, also
// those that a service starts.
std::string lockPath(const char* name)
{
    const std::filesystem::path folder = os::dataFolder() / "pellumo" / "locks";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    std::string path = folder.native() + '/';
    for (; *name; ++name) {
        const auto byte = static_cast<unsigned char>(*name);
        // Room for a percent sign, two hex digits and the terminator. Escaping keeps the name a
        // single file name: "a/b" becomes "a%2Fb.lock".
        char code[4];
        std::snprintf(code, sizeof code, std::isalnum(byte) ? "%c" : "%%%02X", byte);
        path += code;
    }
    return path + ".lock";
}

std::shared_ptr<LockFile> lockFileFor(const char* name)
{
    // Weak pointers let the file close with its last handle, while a later handle for the name
    // still finds one that is open.
    static std::map<std::string, std::weak_ptr<LockFile>> open;
    std::weak_ptr<LockFile>& known = open[name];
    std::shared_ptr<LockFile> file = known.lock();
    if (!file)
        known = file = std::make_shared<LockFile>(lockPath(name));
    return file;
}

}

}

struct HostMutexRecord {
    std::shared_ptr<pellumo::LockFile> file;
    int lockCount = 0; // those taken through this handle
};

namespace pellumo {

HostMutex createMutex(const char* name)
{
    if (!name || !*name)
        return nullptr;
    std::shared_ptr<LockFile> file = lockFileFor(name);
    return file->descriptor < 0 ? nullptr : new HostMutexRecord{std::move(file)};
}

// Gives back the locks taken through this handle and leaves those of other handles alone.
void destroyMutex(HostMutex mutex)
{
    while (mutex && unlockMutex(mutex)) { }
    delete mutex;
}

bool tryLockMutex(HostMutex mutex)
{
    LockFile& file = *mutex->file;
    // The system is asked only when nobody in this process holds the lock; otherwise counting is
    // enough. A refusal changes neither count.
    if (file.lockCount == 0 && flock(file.descriptor, LOCK_EX | LOCK_NB) != 0)
        return false;
    ++file.lockCount;
    ++mutex->lockCount;
    return true;
}

bool unlockMutex(HostMutex mutex)
{
    // A handle can't release a lock that was taken through another one.
    if (mutex->lockCount == 0)
        return false;
    --mutex->lockCount;
    if (--mutex->file->lockCount == 0)
        flock(mutex->file->descriptor, LOCK_UN);
    return true;
}

}
