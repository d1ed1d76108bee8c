#pragma once

#include "forms/package/zip/file_system.h"

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace pkg {

class IPkgOptions;
class PkgPropertyMgr;

// How the data of an entry is kept. What is read with any other method counts as deflated.
enum CompressionMethod : std::uint16_t {
    stored = 0,
    deflated = 8,
};

namespace zip {

enum EntryFlags : std::uint16_t {
    maximalCompression = 0x0002,
    hasDataDescriptor = 0x0008, // sizes and checksum stand behind the data
    hasUTF8Name = 0x0800,
};

// An entry as the directory at the end of the package lists it.
struct ZpCentralDirEntry {
    std::uint16_t madeBy = 20; // a version, and in the high byte the system
    std::uint16_t versionNeeded = 20;
    std::uint16_t flags = 0;
    std::uint16_t method = stored;
    std::uint16_t time = 0;
    std::uint16_t date = 0;
    std::uint32_t crc = 0;
    std::uint64_t compressedSize = 0;
    std::uint64_t size = 0;
    std::uint16_t internalAttributes = 0;
    std::uint32_t externalAttributes = 0;
    std::uint64_t localHeaderOffset = 0;
    std::string name;
    std::string extra; // fields that mean nothing to this library
    std::string comment;
};

// The directory, in the order in which it is written. Of two entries with one name, the first
// counts.
class ZpCentralDir {
public:
    using EntryPtr = std::shared_ptr<ZpCentralDirEntry>;

    ZpCentralDir() = default;
    ZpCentralDir(ZpCentralDir&&) = default;
    ZpCentralDir& operator=(ZpCentralDir&&) = default;

    const std::list<EntryPtr>& entries() const { return entries_; }
    EntryPtr findEntry(std::string_view name) const; // null when there is none
    void addEntry(EntryPtr entry);
    void removeEntry(std::string_view name); // all of that name

    // Where it stands in the file, without the records that end the file.
    std::uint64_t offset = 0;
    std::uint64_t size = 0;

private:
    std::list<EntryPtr> entries_;
    std::multimap<std::string_view, std::list<EntryPtr>::iterator> byName_;
};

// Reads the whole directory. The store gets dates, times and extra data of the entries and the
// comment of the package.
ZpCentralDir readCentralDirectory(IPkgFSFile& file, PkgPropertyMgr& properties);
// Writes it where the file stands, with the records that end a package. What the store holds goes
// before what the entries do.
void writeCentralDirectory(
    ZpCentralDir& directory, IPkgFSFile& file, const PkgPropertyMgr& properties);

// What the header in front of an entry's data is asked for.
struct LocalHeaderInfo {
    std::uint16_t method = stored;
    std::uint64_t dataOffset = 0;
};
LocalHeaderInfo readLocalHeader(IPkgFSFile& file, const ZpCentralDirEntry& entry);

// The header in front of an entry that is being written. It is written before the data and, if the
// file allows it, once more when sizes and checksum are known.
class ZpLocalFileEntry {
public:
    // What the entry says of its data is taken for announced: a file that can only be written from
    // start to end may get nothing better.
    ZpLocalFileEntry(std::shared_ptr<ZpCentralDirEntry> entry, const IPkgFSFile& file,
        const PkgPropertyMgr& properties, const IPkgOptions* options);

    std::uint64_t dataOffset() const;
    void write(IPkgFSFile& file); // does nothing the second time
    // Completes header and entry. The file stands behind the data.
    void finish(
        IPkgFSFile& file, std::uint64_t size, std::uint64_t compressedSize, std::uint32_t crc);

private:
    struct Sizes {
        std::uint32_t crc = 0;
        std::uint64_t compressedSize = 0;
        std::uint64_t size = 0;
    };
    std::string bytes() const;
    std::string dataDescriptor() const;

    std::shared_ptr<ZpCentralDirEntry> entry_;
    Sizes sizes_;
    std::string packageField_;
    bool usesZip64_;
    bool leavesOutCRC_;
    bool isWritten_ = false;
};

}

}
