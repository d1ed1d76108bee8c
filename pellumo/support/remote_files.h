#pragma once

#include "pellumo/api/pelu_support.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// File systems whose paths are addresses. Nothing of them ever reaches the disk.

namespace pellumo {

// What fails raises a host error.
class RemoteFile {
public:
    virtual ~RemoteFile() = default;
    virtual std::uint32_t read(char* buffer, std::uint32_t count) = 0;
    virtual std::uint32_t write(std::string_view bytes) = 0;
    virtual std::int64_t size() = 0;
    virtual void finishWriting() { } // its stream was closed; close() tells what came of that
    virtual std::int32_t close() { return 0; } // or an error
};

// What a file system does with its folders. Codes are 0 or an error.
class RemoteFolders {
public:
    struct Item {
        std::string name;
        FileInfo info;
    };

    virtual std::string addressOf(const PathRecord& folder, const std::string& name) const = 0;
    virtual std::int32_t getInfo(const PathRecord& path, FileInfo& info) const = 0;
    virtual std::int32_t createFolder(const PathRecord& path) const = 0;
    // A folder may go with all that is in it.
    virtual std::int32_t remove(const PathRecord& path, bool isFolder) const = 0;
    virtual std::vector<Item> list(const PathRecord& folder) const = 0; // raises what fails
    // Operations that have names; see file_operations.h.
    virtual bool offers(std::string_view operation) const = 0;
    virtual std::int32_t perform(
        std::string_view operation, const PathRecord& path, HostCab parameters) const = 0;

protected:
    ~RemoteFolders() = default;
};

// Lives as long as the process.
struct RemoteFileSystem : FileSystemRecord {
    using Open = std::unique_ptr<RemoteFile> (*)(const PathRecord& path, std::uint16_t mode);
    // Nothing when no absolute address comes of it. The base may be empty.
    using Resolve = std::optional<std::string> (*)(const std::string& base, const std::string&);

    RemoteFileSystem(
        const char* ownName, Open open, Resolve resolve, const RemoteFolders* folders = nullptr);
    static const RemoteFileSystem* of(FileSystem fileSystem); // null for one of the disk
    static const RemoteFileSystem* named(Atom name); // null when there is none

    FileSystem handle() const { return const_cast<RemoteFileSystem*>(this); }
    Path newPath(const std::string& address, Path base) const; // null for what is no address

    const Open open;
    const Resolve resolve;
    const RemoteFolders* const folders; // null where there are none
};

}
