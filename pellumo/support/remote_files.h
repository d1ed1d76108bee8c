#pragma once

#include "pellumo/api/pelu_support.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

// File systems whose paths are addresses. Nothing of them ever reaches the disk.

namespace pellumo {

// What fails raises a host error.
class RemoteFile {
public:
    virtual ~RemoteFile() = default;
    virtual std::uint32_t read(char* buffer, std::uint32_t count) = 0;
    virtual std::uint32_t write(std::string_view bytes) = 0;
    virtual std::int64_t size() = 0;
    virtual std::int32_t close() { return 0; } // or an error
};

// Lives as long as the process.
struct RemoteFileSystem : FileSystemRecord {
    using Open = std::unique_ptr<RemoteFile> (*)(const PathRecord& path, std::uint16_t mode);
    // Nothing when no absolute address comes of it. The base may be empty.
    using Resolve = std::optional<std::string> (*)(const std::string& base, const std::string&);

    RemoteFileSystem(const char* ownName, Open open, Resolve resolve);
    static const RemoteFileSystem* of(FileSystem fileSystem); // null for one of the disk

    FileSystem handle() const { return const_cast<RemoteFileSystem*>(this); }
    Path newPath(const std::string& address, Path base) const; // null for what is no address

    const Open open;
    const Resolve resolve;
};

}
