#include "pellumo/cos/safe_file.h"

#include "system/replacement.h"

#include <algorithm>
#include <cerrno>
#include <vector>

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
    const auto size = static_cast<std::size_t>(info.st_size);
    std::string bytes;
    bytes.reserve(size);
    // To fill hundreds of megabytes with zeros first takes longer than to read them.
    std::vector<char> piece(std::min<std::size_t>(size, 256 << 10));
    while (bytes.size() < size) {
        const ssize_t got
            = ::read(file.get(), piece.data(), std::min(piece.size(), size - bytes.size()));
        if (got < 0 && errno != EINTR)
            return std::nullopt;
        if (got == 0)
            break;
        bytes.append(piece.data(), got < 0 ? 0 : static_cast<std::size_t>(got));
    }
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
