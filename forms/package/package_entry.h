#pragma once

#include "forms/package/zip/entry_stream.h"
#include "forms/package/zip/records.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace pkg {

enum class EntryType {
    none = 0,
    file = 1,
    directory = 2,
};

namespace zip {

class ZipPackage;
class ZipPkgDirectory;
class ZipPkgFile;

// A member of a package: a file or a directory. There is one object for each, and it keeps the
// package alive for whoever holds it.
class ZipPkgEntry : public std::enable_shared_from_this<ZipPkgEntry> {
public:
    virtual ~ZipPkgEntry() = default;

    virtual EntryType getType() const = 0;
    const std::string& getName() const { return name_; } // of directories with "/" at the end
    ZipPackage& getPackage() const { return package_; }
    // The same entry; "unsupported" when it is of the other kind.
    virtual std::shared_ptr<ZipPkgFile> asFile();
    virtual std::shared_ptr<ZipPkgDirectory> asDirectory();

    // Compresses what is written from now on.
    void setCompressionMethod(std::uint32_t method);
    std::uint32_t getCompressionMethod() const { return method_; }

    // A removed entry can be written again.
    virtual void remove();
    bool isRemoved() const { return isRemoved_; }
    // Whether the next update has to write it.
    bool isModified() const { return isPending_; }

protected:
    ZipPkgEntry(ZipPackage& package, std::string name, std::shared_ptr<ZpCentralDirEntry> record);

    friend class ZipPackage;
    // Puts the entry as it is now behind what the update has written.
    virtual void writeToTarget() = 0;
    // When an update ends, with success or without.
    virtual void adoptNewRecord();
    virtual void dropNewRecord();

    std::shared_ptr<ZpCentralDirEntry> makeRecord() const;
    ZpLocalFileEntry startInTarget(const std::shared_ptr<ZpCentralDirEntry>& record) const;
    void finishInTarget(const std::shared_ptr<ZpCentralDirEntry>& record);
    // Leaves the entry to the next update or, while there is one, to its end.
    void queue();
    void setRemoved(bool isRemoved);
    bool isOnlyInUpdate() const;

    ZipPackage& package_;
    const std::string name_;
    std::uint16_t method_;
    std::shared_ptr<ZpCentralDirEntry> record_; // null until the package's file has the entry
    std::shared_ptr<ZpCentralDirEntry> newRecord_; // written by the update in progress
    bool isRemoved_ = false;
    bool wasRemoved_ = false; // without the update in progress
    bool isPending_ = false; // until the next update
    bool isDeferred_ = false; // until the end of this one
};

class ZipPkgFile final : public ZipPkgEntry {
public:
    ZipPkgFile(ZipPackage& package, std::string name, std::shared_ptr<ZpCentralDirEntry> record);
    ~ZipPkgFile() override;

    EntryType getType() const override { return EntryType::file; }
    std::shared_ptr<ZipPkgFile> asFile() override;
    void remove() override;

    // `mode` is openRead or openWrite. Raw streams move the data as it is stored. What is written
    // counts when the stream is closed; until then, and until an update is committed that wrote it
    // directly, the entry is read as it was.
    std::shared_ptr<ZipPkgStream> getStream(std::uint32_t mode, bool raw = false);

    std::uint64_t getSize() const;
    std::uint64_t getCompressedSize() const;
    std::uint32_t getCRC() const;
    // Announces data that isn't written yet. Raw data has no other size and checksum than these,
    // and files of 4 GiB and more need their size announced.
    void setSize(std::uint64_t size) { announcedSize_ = size; }
    void setCRC(std::uint32_t crc) { announcedCRC_ = crc; }

    std::string resolveReference(std::string_view reference) const;

    // See PackageProperty. Date, time and extra data can't be set once the file has been written.
    std::string getProperty(std::int32_t id) const;
    void setProperty(std::int32_t id, std::string value);

private:
    friend class ZipPackage;
    class Content;
    struct Source;

    void writeToTarget() override;
    void adoptNewRecord() override;
    void dropNewRecord() override;

    const std::shared_ptr<Content>& newestContent() const;
    WrittenData newestData() const;
    Source source(bool raw) const;
    std::unique_ptr<ZipPkgStreamBuf> openReader(bool raw) const;
    std::unique_ptr<ZipPkgStreamBuf> openContentWriter(bool raw);
    std::unique_ptr<ZipPkgStreamBuf> openTargetWriter(bool raw);

    std::uint64_t announcedSize_ = 0;
    std::uint32_t announcedCRC_ = 0;
    bool wasOpenedForWriting_ = false;
    std::shared_ptr<Content> content_; // written outside an update
    std::shared_ptr<Content> deferredContent_; // written in one that couldn't take it at once
};

class ZipPkgDirectory final : public ZipPkgEntry {
public:
    ZipPkgDirectory(
        ZipPackage& package, std::string name, std::shared_ptr<ZpCentralDirEntry> record);

    EntryType getType() const override { return EntryType::directory; }
    std::shared_ptr<ZipPkgDirectory> asDirectory() override;

    // Gives the directory an entry of its own; without one it exists as long as something is in it.
    void create();

private:
    void writeToTarget() override;
};

}

}
