#include "pellumo/cos/safe_file.h"

#include "system/replacement.h"

#include <cerrno>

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
    ~FileDescriptor()
    {
        if (descriptor_ >= 0)
            ::close(descriptor_);
    }

    explicit operator bool() const { return descriptor_ >= 0; }
    int get() const { return descriptor_; }

private:
    int descriptor_;
};

}

std::optional<std::string> readWholeFile(const std::string& path)
{
    const FileDescriptor file{::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)};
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
    const auto file = os::Replacement::begin(path);
    if (!file)
        return false;
    for (const std::string_view part : contents)
        if (!file->append(part))
            return false;
    return file->commit();
}

}
