/*
 * Opens a zip package, finds or makes its entries by normalised path, and handles its mimetype,
 * properties and streams. A lookup asks entries_ first, which holds the objects made so far and
 * knows of removals, and then the records in directory_. Objects found in neither are made without
 * a record. Callers get entries through lend(), which keeps the package alive, while entries_
 * holds them plainly. close() ends the streams before it drops this state and closes the file.
 */
#include "forms/package/package.h"

#include "forms/package/entry_path.h"
#include "forms/package/package_factory.h"
#include "forms/package/update_target.h"

#include <algorithm>
#include <iomanip>
#include <set>
#include <utility>

namespace pkg::zip {

// file_ is declared before mode_ and so is ready when mode_ is computed; the parameter has been
// moved from by then.
ZipPackage::ZipPackage(
    std::shared_ptr<IPkgFSFile> file, const IPkgOptions* options, IXMLParser* xmlParser)
    : file_(std::move(file))
    , options_(options)
    , xmlParser_(xmlParser)
    , mode_(file_->openMode() & (openRead | openWrite | openTruncate))
    , properties_(*this)
{
}

// Defined here because UpdateTarget is only declared in the header, and deleting an Update needs
// the complete type.
ZipPackage::~ZipPackage() = default;

void ZipPackage::open()
{
    // Makes the "/" entry while directory_ is still empty, so it has no record. lend() calls
    // shared_from_this(), so a shared_ptr must already own the package; the constructor couldn't
    // do this.
    getRootDirectory();
    // Only a file opened for reading and not truncated has content to read: read with write goes
    // on, while write alone or anything with openTruncate is a new package.
    if ((mode_ & (openRead | openTruncate)) != openRead)
        return; // a new package
    if (!GetPackageFactory().isPackage(*file_))
        throw PackageException(PackageError::notAPackage);
    directory_ = readCentralDirectory(*file_, properties_);
    checkMimeType();
}

// A missing or invalid mimetype is an error under requireMimeType. Otherwise it is noted in
// conformanceStatus_, except that an invalid one is written anew under keepMimeTypeRules.
void ZipPackage::checkMimeType()
{
    const std::uint32_t rules = getOption(kPkgOptMimetype);
    const auto record = directory_.findEntry("mimetype");
    if (!record) {
        if (rules & requireMimeType)
            throw PackageException(PackageError::missingMimeType);
        lacksMimeType_ = rules & keepMimeTypeRules;
        conformanceStatus_ = ConformanceStatus::missingMimeType;
        return;
    }
    // Valid means first in the file and uncompressed by both the central record and the local
    // header. The local header is read only when the record passes.
    isMimeTypeValid_ = record->method == stored && record->localHeaderOffset == 0
        && readLocalHeader(*file_, *record).method == stored;
    if (isMimeTypeValid_)
        return;
    if (rules & requireMimeType)
        throw PackageException(PackageError::invalidMimeType);
    if (!(rules & keepMimeTypeRules)) {
        conformanceStatus_ = ConformanceStatus::invalidMimeType;
        return;
    }
    // The text must be read before its record goes. Reading it puts an object with the old record
    // into entries_, which is erased too, so that setMimeType() starts with a new file.
    const std::string type = getMimeType();
    directory_.removeEntry("mimetype");
    entries_.erase("mimetype");
    setMimeType(type);
    lacksMimeType_ = true;
}

void ZipPackage::requireOpen() const
{
    if (!file_)
        throw PackageException(PackageError::illegalState);
}

IPkgFileSystem& ZipPackage::fileSystem() const
{
    requireOpen();
    return file_->fileName()->fileSystem();
}

std::uint32_t ZipPackage::getOpenMode(bool current) const
{
    requireOpen();
    return current ? mode_ : updateMode_;
}

std::string ZipPackage::getPath() const
{
    requireOpen();
    return file_->fileName()->path();
}

std::shared_ptr<IPkgFSFile> ZipPackage::getPackageFile() const
{
    requireOpen();
    return file_;
}

void ZipPackage::setDefaultCompressionMethod(std::uint32_t method)
{
    requireOpen();
    if (method != stored && method != deflated && method != anyMethod)
        throw PackageException(PackageError::badArgument);
    defaultMethod_ = method;
}

std::uint32_t ZipPackage::getDefaultCompressionMethod() const
{
    requireOpen();
    return defaultMethod_;
}

bool ZipPackage::isModified() const
{
    requireOpen();
    return hasChangedRecords_ || !pending_.empty();
}

EntryType ZipPackage::getEntryType(std::string_view path) const
{
    requireOpen();
    const std::string key = NormalizeEntryPath(path);
    // The object decides before the record does, since a removed entry can still have its record
    // in directory_.
    if (const auto found = entries_.find(key); found != entries_.end())
        return found->second->isRemoved() ? EntryType::none : found->second->getType();
    if (!directory_.findEntry(key))
        return EntryType::none;
    return key.ends_with('/') ? EntryType::directory : EntryType::file;
}

EntryType ZipPackage::getEntryType(std::string_view path, const ZipPkgDirectory& base) const
{
    return getEntryType(JoinEntryPath(path, base.getName()));
}

std::shared_ptr<ZipPkgFile> ZipPackage::getFile(std::string_view path, bool mustExist)
{
    requireOpen();
    const std::string key = NormalizeEntryPath(path);
    if (getOption(kPkgOptMimetype) & keepMimeTypeRules)
        checkMimeTypeComesFirst(key, mustExist);
    if (const auto found = entries_.find(key); found != entries_.end())
        return found->second->asFile();
    if (key.ends_with('/'))
        throw PackageException(PackageError::badArgument);
    auto record = directory_.findEntry(key);
    if (!record && mustExist)
        throw PackageException(PackageError::entryNotFound);
    const auto file = std::make_shared<ZipPkgFile>(*this, key, std::move(record));
    entries_.emplace(key, file);
    // entries_ gets the plain pointer and the caller the lent one. A lent pointer in entries_
    // would make the package own itself, and it would never be freed.
    return lend(file);
}

std::shared_ptr<ZipPkgFile> ZipPackage::getFile(
    std::string_view path, const ZipPkgDirectory& base, bool mustExist)
{
    return getFile(JoinEntryPath(path, base.getName()), mustExist);
}

void ZipPackage::checkMimeTypeComesFirst(std::string_view key, bool mustExist)
{
    const bool isMimeType = key == "mimetype";
    // A package opened without a mimetype accepts only a request to make one, which also sets the
    // status back to valid. After that, or in a new package, any other file is refused while there
    // is no entry: asking for "a.xml" first throws.
    if (!update_ && conformanceStatus_ == ConformanceStatus::missingMimeType) {
        if (!isMimeType || mustExist)
            throw PackageException(PackageError::conformanceViolation);
        conformanceStatus_ = ConformanceStatus::valid;
    } else if (!isMimeType && hasNoEntry()) {
        throw PackageException(PackageError::conformanceViolation);
    }
}

bool ZipPackage::hasNoEntry() const
{
    // During an update the new directory counts, together with the objects made so far apart from
    // the root. Outside one, all pending entries and all records must be removed; with none of
    // either, all_of is true, so a new package has no entry.
    if (update_)
        return update_->directory.entries().empty()
            && std::ranges::all_of(entries_, [](const auto& item) { return item.first == "/"; });
    return std::ranges::all_of(pending_, [](const auto& entry) { return entry->isRemoved(); })
        && std::ranges::all_of(
            directory_.entries(), [&](const auto& record) { return isRemoved(*record); });
}

std::shared_ptr<ZipPkgDirectory> ZipPackage::getDirectory(std::string_view path, bool mustExist)
{
    requireOpen();
    std::string directoryPath(path);
    // The slash marks a directory in keys, so "a" is looked up as "a/" and can't meet a file named
    // "a".
    if (!path.empty() && !path.ends_with('/'))
        directoryPath += '/';
    return directoryOf(NormalizeEntryPath(directoryPath), mustExist);
}

std::shared_ptr<ZipPkgDirectory> ZipPackage::getDirectory(
    std::string_view path, const ZipPkgDirectory& base, bool mustExist)
{
    return getDirectory(JoinEntryPath(path, base.getName()), mustExist);
}

// Expects a key that is already normalised and ends with a slash. Without mustExist, a directory
// that is only implied by the names of its files gets an object with no record.
std::shared_ptr<ZipPkgDirectory> ZipPackage::directoryOf(const std::string& key, bool mustExist)
{
    if (const auto found = entries_.find(key); found != entries_.end())
        return found->second->asDirectory();
    auto record = directory_.findEntry(key);
    if (!record && mustExist)
        throw PackageException(PackageError::entryNotFound);
    const auto directory = std::make_shared<ZipPkgDirectory>(*this, key, std::move(record));
    entries_.emplace(key, directory);
    return lend(directory);
}

bool ZipPackage::isRemoved(const ZpCentralDirEntry& record) const
{
    const auto found = entries_.find(record.name);
    return found != entries_.end() && found->second->isRemoved();
}

std::shared_ptr<ZipPkgEntry> ZipPackage::entryOf(const std::shared_ptr<ZpCentralDirEntry>& record)
{
    // The reference is to the slot in the map, so filling it also registers the entry. The pointer
    // returned isn't lent; getEntryIterator() does that for those it hands out.
    auto& entry = entries_[record->name];
    if (!entry && record->name.ends_with('/'))
        entry = std::make_shared<ZipPkgDirectory>(*this, record->name, record);
    else if (!entry)
        entry = std::make_shared<ZipPkgFile>(*this, record->name, record);
    return entry;
}

ZipPkgEntryIterator ZipPackage::getEntryIterator(const ZipPkgDirectory* directory)
{
    requireOpen();
    const std::string folder
        = !directory || directory->getName() == "/" ? "" : directory->getName();
    std::set<std::string> subdirectories;
    std::vector<std::shared_ptr<ZipPkgEntry>> found;
    const auto visit = [&](const std::shared_ptr<ZipPkgEntry>& entry) {
        const std::string& name = entry->getName();
        if (entry->isRemoved())
            return;
        if (!directory)
            return found.push_back(lend(entry));
        if (!name.starts_with(folder) || name == folder || name == "/")
            return;
        // With folder "a/", "a/b.txt" has no further slash and is listed itself. "a/b/c.txt" has
        // one at 3, so "a/b/" is listed instead, once, however many files lie in it. The search
        // skips the first character of the child's name.
        const std::size_t end = name.find('/', folder.size() + 1);
        if (end == name.npos)
            found.push_back(lend(entry));
        else if (const auto [key, isNew] = subdirectories.insert(name.substr(0, end + 1)); isNew)
            found.push_back(directoryOf(*key, false));
    };
    for (const auto& record : directory_.entries())
        visit(entryOf(record));
    // An entry with a record was visited in the first loop, at its place in the package. Only
    // those without one follow here, so nothing is listed twice.
    for (const auto& entry : pending_)
        if (!directory_.findEntry(entry->getName()))
            visit(entry);
    return ZipPkgEntryIterator(std::move(found));
}

void ZipPackage::setMimeType(std::string_view type)
{
    const auto file = getFile("mimetype");
    // checkMimeType() accepts only a stored entry; a compressed one would count as invalid at the
    // next opening.
    file->setCompressionMethod(stored);
    const auto stream = file->getStream(openWrite);
    stream->write(type.data(), static_cast<std::streamsize>(type.size()));
    stream->close();
}

std::string ZipPackage::getMimeType()
{
    constexpr int longest = 1024; // damaged files could have one without end
    std::string type;
    // Asking for the type first gives an empty text when there is no such file, where getFile()
    // would throw. Reading stops at white space or after 1024 characters.
    if (getEntryType("mimetype") == EntryType::file)
        *getFile("mimetype", true)->getStream(openRead) >> std::setw(longest) >> type;
    return type;
}

std::string ZipPackage::getProperty(std::int32_t id)
{
    requireOpen();
    return id == kPkgPropComment ? properties_.getProperty("/", id)
                                 : properties_.getExtendedProperty("/", id);
}

void ZipPackage::setProperty(std::int32_t id, std::string value)
{
    requireOpen();
    if (id != kPkgPropComment)
        return properties_.setExtendedProperty("/", id, std::move(value));
    // 65,534 bytes are the most that pass. Extended properties have returned before this and don't
    // set the flag below.
    if (value.size() >= 0xFFFF)
        throw PackageException(PackageError::badArgument);
    properties_.setProperty("/", id, std::move(value), false);
    hasChangedRecords_ = true;
}

void ZipPackage::remember(const std::shared_ptr<ZipPkgStream>& stream, bool writes)
{
    Streams& streams = writes ? writers_ : readers_;
    // Only weak pointers are kept, so streams end with their users. Clearing out the dead ones at
    // each call keeps the list from growing with every stream opened.
    std::erase_if(streams, [](const auto& other) { return other.expired(); });
    streams.push_back(stream);
}

void ZipPackage::closeAll(Streams& streams)
{
    while (!streams.empty()) {
        const std::shared_ptr<ZipPkgStream> stream = streams.front().lock();
        // Taken off the list before it is closed, so a close that throws isn't met again. The
        // locked pointer keeps the stream alive meanwhile.
        streams.erase(streams.begin());
        if (stream)
            stream->close();
    }
}

void ZipPackage::abandonWriters()
{
    // Each failed round has removed at least one stream, so the loop ends. If the second of three
    // writers throws, the next round closes the third.
    while (!writers_.empty()) {
        try {
            closeAll(writers_);
        } catch (...) {
        }
    }
}

void ZipPackage::close()
{
    requireOpen();
    abandonWriters();
    // Errors of readers, unlike those of writers, do reach the caller. file_ is then still set, so
    // close() can be called again for the rest.
    closeAll(readers_);
    update_.reset();
    pending_.clear();
    entries_.clear();
    directory_ = {};
    // file_ is null before the file's own close() runs, so the package counts as closed even if
    // that throws.
    std::exchange(file_, nullptr)->close();
}

}
