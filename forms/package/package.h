#pragma once

#include "forms/package/package_entry.h"
#include "forms/package/package_exception.h"
#include "forms/package/package_options.h"
#include "forms/package/property_store.h"
#include "forms/package/zip/file_system.h"
#include "forms/package/zip/records.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pkg {

class IXMLParser;

namespace zip {

class UpdateTarget;

// Goes through entries in the order of the package. Files removed meanwhile are passed over.
class ZipPkgEntryIterator {
public:
    explicit ZipPkgEntryIterator(std::vector<std::shared_ptr<ZipPkgEntry>> entries)
        : entries_(std::move(entries))
    {
        skipRemoved();
    }
    bool isValid() const { return at_ < entries_.size(); }
    const std::shared_ptr<ZipPkgEntry>& current() const { return entries_[at_]; }
    void next()
    {
        ++at_;
        skipRemoved();
    }

private:
    void skipRemoved()
    {
        while (isValid() && current()->getType() == EntryType::file && current()->isRemoved())
            ++at_;
    }
    std::vector<std::shared_ptr<ZipPkgEntry>> entries_;
    std::size_t at_ = 0;
};

// A zip file whose first entry may be "mimetype", which names the kind of its content. The factory
// opens it.
//
// What is written outside an update waits for the next one. An update that isn't committed leaves
// the package's own file as it was. Everything throws PackageExceptions; on a closed package,
// "illegal state".
class ZipPackage : public std::enable_shared_from_this<ZipPackage> {
public:
    ZipPackage(std::shared_ptr<IPkgFSFile> file, const IPkgOptions* options, IXMLParser* xmlParser);
    ~ZipPackage();

    // The mode of the package's file, or that of the last update's.
    std::uint32_t getOpenMode(bool current = true) const;
    std::string getPath() const;
    std::shared_ptr<IPkgFSFile> getPackageFile() const;
    const IPkgOptions* getOptions() const { return options_; }
    std::uint32_t getOption(PackageOption key) const { return pkg::getOption(options_, key); }
    IXMLParser* getXMLParser() const { return xmlParser_; }

    // The compression method of new files; anyMethod leaves it to the library.
    static constexpr std::uint32_t anyMethod = 0xFFFFFFFF;
    void setDefaultCompressionMethod(std::uint32_t method);
    std::uint32_t getDefaultCompressionMethod() const;

    // Paths are normalised. A directory without an entry of its own has type none.
    EntryType getEntryType(std::string_view path) const;
    EntryType getEntryType(std::string_view path, const ZipPkgDirectory& base) const;
    // Unless the entry must exist, it is made; a new file is in the package once it is written.
    std::shared_ptr<ZipPkgFile> getFile(std::string_view path, bool mustExist = false);
    std::shared_ptr<ZipPkgFile> getFile(
        std::string_view path, const ZipPkgDirectory& base, bool mustExist = false);
    std::shared_ptr<ZipPkgDirectory> getDirectory(std::string_view path, bool mustExist = false);
    std::shared_ptr<ZipPkgDirectory> getDirectory(
        std::string_view path, const ZipPkgDirectory& base, bool mustExist = false);
    std::shared_ptr<ZipPkgDirectory> getRootDirectory() { return getDirectory("/"); }
    // Goes over all entries, or over what stands directly in the directory.
    ZipPkgEntryIterator getEntryIterator(const ZipPkgDirectory* directory = nullptr);

    void setMimeType(std::string_view type);
    std::string getMimeType(); // empty when there is none
    // What was wrong with the mimetype entry when the package was opened, if that was tolerated.
    enum class ConformanceStatus { valid = 0, invalidMimeType = 46, missingMimeType = 47 };
    ConformanceStatus getConformanceStatus() const { return conformanceStatus_; }

    // See PackageProperty; a package has a comment of less than 65,535 bytes.
    std::string getProperty(std::int32_t id);
    void setProperty(std::int32_t id, std::string value);

    // Whether something waits for an update.
    bool isModified() const;

    // Writes what changed into the package's own file: save over the directory that ends it, an
    // update of several steps behind that.
    void save();
    void beginUpdate();
    // Writes all into another file, which the package continues on when the update is committed.
    // Until then, what is there by that name stays as it is; it may be the package's own file.
    void saveAs(const std::string& path, std::uint32_t mode);
    void saveAs(const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode);
    void beginUpdate(const std::string& path, std::uint32_t mode);
    void beginUpdate(const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode);
    // After an error the update goes on, until it is committed or aborted; one that couldn't even
    // begin can only be aborted.
    void commitUpdate();
    void abortUpdate();

    // Gives up what hasn't been committed.
    void close();

private:
    friend class ZipPackageFactory;
    friend class ZipPkgEntry;
    friend class ZipPkgFile;
    friend class ZipPkgDirectory;

    struct Update {
        std::unique_ptr<UpdateTarget> target;
        ZpCentralDir directory;
        std::vector<std::shared_ptr<ZipPkgEntry>> deferred; // to be written at the end
        bool hasBegun = false; // with all that the package held before
        bool hasDirectWriter = false; // a stream that goes straight into the target
        bool hasWritten = false;
        bool hadChangedRecords = false; // before it began
    };

    void open();
    void checkMimeType();
    void checkMimeTypeComesFirst(std::string_view key, bool mustExist);
    bool hasNoEntry() const;

    void requireOpen() const;
    IPkgFileSystem& fileSystem() const;
    IPkgFSFile& targetFile() const;

    bool isRemoved(const ZpCentralDirEntry& record) const;
    std::shared_ptr<ZipPkgEntry> entryOf(const std::shared_ptr<ZpCentralDirEntry>& record);
    std::shared_ptr<ZipPkgDirectory> directoryOf(const std::string& key, bool mustExist);
    // Lets callers hold an entry without the package.
    template <class Kind> std::shared_ptr<Kind> lend(std::shared_ptr<Kind> entry)
    {
        using Loan = std::pair<std::shared_ptr<ZipPackage>, std::shared_ptr<Kind>>;
        const auto loan = std::make_shared<Loan>(shared_from_this(), std::move(entry));
        return {loan, loan->second.get()};
    }

    void requireNoUpdate() const;
    void startUpdate(std::unique_ptr<UpdateTarget> target, std::uint32_t mode);
    void beginInPlace(bool replacesDirectory);
    bool directoryEndsFile() const;
    void writeMimeTypeFirst();
    void writePending();
    void runUpdate(const std::function<void()>& begin);
    void adoptUpdate();

    using Streams = std::vector<std::weak_ptr<ZipPkgStream>>;
    void remember(const std::shared_ptr<ZipPkgStream>& stream, bool writes);
    static void closeAll(Streams& streams);
    void abandonWriters(); // without a word about errors

    std::shared_ptr<IPkgFSFile> file_; // null when closed
    const IPkgOptions* options_;
    IXMLParser* xmlParser_;
    std::uint32_t mode_;
    std::uint32_t updateMode_ = 0;
    std::uint32_t defaultMethod_ = deflated;
    PkgPropertyMgr properties_;
    ZpCentralDir directory_;
    std::map<std::string, std::shared_ptr<ZipPkgEntry>, std::less<>> entries_; // made so far
    std::vector<std::shared_ptr<ZipPkgEntry>> pending_; // to be written by the next update
    std::unique_ptr<Update> update_;
    Streams readers_;
    Streams writers_;
    bool hasChangedRecords_ = false; // entries removed or properties set
    bool isMimeTypeValid_ = false;
    bool lacksMimeType_ = false; // which has to be there before everything is written anew
    ConformanceStatus conformanceStatus_ = ConformanceStatus::valid;
};

}

}
