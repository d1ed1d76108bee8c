/*
 * Reads files piece by piece and replaces them as a whole. readWholeFile is built on readInPieces
 * and gathers its pieces in one string, while replaceFile hands its parts to an os::Replacement
 * and commits once all are in. The descriptor closes itself on every return.
 */
#include "pellumo/cos/safe_file.h"

#include "system/replacement.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <filesystem>
#include <utility>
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

bool readInPieces(const std::string& path, const std::function<bool(std::string_view)>& take)
{
    // O_NONBLOCK keeps open from waiting when the path is a pipe that nobody writes to.
    const FileDescriptor file{::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)};
    struct stat info;
    if (!file || ::fstat(file.get(), &info) != 0)
        return false;
    // To fill hundreds of megabytes with zeros first takes longer than to read them.
    std::size_t left = static_cast<std::size_t>(info.st_size);
    // At most 256 KiB; a smaller file gets a buffer of its own size.
    std::vector<char> piece(std::min<std::size_t>(left, 256 << 10));
    while (left > 0) {
        const ssize_t got = ::read(file.get(), piece.data(), std::min(piece.size(), left));
        if (got < 0 && errno != EINTR)
            return false;
        // The file ended before the size that fstat gave; what was read still counts as success.
        if (got == 0)
            break;
        if (got > 0 && !take({piece.data(), static_cast<std::size_t>(got)}))
            break;
        // A read that a signal interrupted takes nothing off and is tried again.
        left -= got < 0 ? 0 : static_cast<std::size_t>(got);
    }
    return true;
}

std::optional<std::string> readWholeFile(const std::string& path)
{
    std::string bytes;
    std::error_code error;
    // The size merely saves reallocations; when it can't be had, readInPieces decides on success.
    if (const std::uintmax_t size = std::filesystem::file_size(path, error); !error)
        bytes.reserve(size);
    const bool isRead = readInPieces(path, [&](std::string_view piece) {
        bytes += piece;
        return true;
    });
    return isRead ? std::optional{std::move(bytes)} : std::nullopt;
}

bool replaceFile(const std::string& path, std::span<const std::string_view> contents)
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
