/*
 * Takes an exclusive flock on a file, which is created when missing, and gives it back by closing
 * the descriptor.
 */
#include "system/file_lock.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#include <utility>

namespace os {

FileLock::FileLock(const std::filesystem::path& file)
    : descriptor_(open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600))
{
    while (descriptor_ >= 0 && flock(descriptor_, LOCK_EX) != 0)
        if (const int error = errno; error != EINTR) {
            // close may change errno, which the caller is to read.
            close(std::exchange(descriptor_, -1));
            errno = error;
        }
}

FileLock::~FileLock()
{
    if (descriptor_ >= 0)
        close(descriptor_);
}

}
