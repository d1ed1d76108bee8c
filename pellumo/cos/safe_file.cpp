#include "pellumo/cos/safe_file.h"

#include <cerrno>
#include <filesystem>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pellumo::cos {
namespace {

class FileDescriptor {
public:
    explicit FileDescriptor(int descriptor)
        : descriptor_{descriptor}
    {
    }
    FileDescriptor(const FileDescriptor&) = delete;
    ~FileDescriptor() { close(); }

    explicit operator bool() const { return descriptor_ >= 0; }
    int get() const { return descriptor_; }
    bool close()
    {
        const int descriptor = std::exchange(descriptor_, -1);
        return descriptor < 0 || ::close(descriptor) == 0;
    }

private:
    int descriptor_;
};

bool writeAll(int descriptor, std::string_view bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = ::write(descriptor, bytes.data(), bytes.size());
        if (written < 0 && errno != EINTR)
            return false;
        bytes.remove_prefix(written < 0 ? 0 : static_cast<std::size_t>(written));
    }
    return true;
}

// The permissions of the file that is replaced, or those of any new file.
mode_t modeFor(const std::string& path)
{
    struct stat old;
    if (::stat(path.c_str(), &old) == 0)
        return old.st_mode & 07777;
    const mode_t mask = ::umask(0);
    ::umask(mask);
    return 0666 & ~mask;
}

}

std::optional<std::string> readWholeFile(const std::string& path)
{
    const FileDescriptor file{::open(path.c_str(), O_RDONLY | O_CLOEXEC)};
    struct stat info;
    if (!file || ::fstat(file.get(), &info) != 0)
        return std::nullopt;
    std::string bytes(static_cast<std::size_t>(info.st_size), '\0');
    std::size_t length = 0;
    while (length < bytes.size()) {
        const ssize_t got = ::read(file.get(), &bytes[length], bytes.size() - length);
        if (got < 0 && errno != EINTR)
            return std::nullopt;
        if (got == 0)
            break;
        length += got < 0 ? 0 : static_cast<std::size_t>(got);
    }
    bytes.resize(length);
    return bytes;
}

bool replaceFile(const std::string& path, std::initializer_list<std::string_view> contents)
{
    // The file behind a link is replaced, not the link.
    std::error_code missing;
    const std::filesystem::path resolved = std::filesystem::canonical(path, missing);
    const std::string target = missing ? path : resolved.string();

    std::string temporary = target + ".XXXXXX";
    FileDescriptor file{::mkostemp(temporary.data(), O_CLOEXEC)};
    if (!file)
        return false;
    bool done = ::fchmod(file.get(), modeFor(target)) == 0;
    for (const std::string_view part : contents)
        done = done && writeAll(file.get(), part);
    done = done && ::fsync(file.get()) == 0 && file.close()
        && ::rename(temporary.c_str(), target.c_str()) == 0;
    if (!done) {
        const int error = errno;
        ::unlink(temporary.c_str());
        errno = error;
        return false;
    }
    // The new name must reach the disk as well. The file is safe either way.
    const auto folder = std::filesystem::path{target}.parent_path();
    const FileDescriptor directory{
        ::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)};
    if (directory)
        ::fsync(directory.get());
    return true;
}

}
