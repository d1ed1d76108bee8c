/*
 * Holds the state of one member of a package and carries it from change to change. Outside an
 * update, a change is queued in the package's pending list. During one, it is written behind the
 * target's data by startInTarget() and finishInTarget(), or put off until the update ends. Then
 * adoptNewRecord() or dropNewRecord() decides which record and flags count from there on.
 * Directories are handled here too, as entries without data.
 */
#include "forms/package/package_entry.h"

#include "forms/package/package.h"
#include "forms/package/package_exception.h"
#include "forms/package/zip/hex_strings.h"

#include <ctime>
#include <utility>

namespace pkg::zip {
namespace {

struct DosTime {
    std::uint16_t date = 0x0021; // the first day of 1980, before which there is none
    std::uint16_t time = 0;
};

// The clock of MS-DOS counts in steps of two seconds.
DosTime currentDosTime()
{
    std::time_t now = std::time(nullptr);
    // Odd seconds are rounded up before the split, so the carry reaches minutes and days: 59
    // becomes 0 of the next minute.
    now += now & 1;
    std::tm local{};
    localtime_r(&now, &local);
    if (local.tm_year < 80)
        return {};
    // Seven bits of years since 1980, four of month, five of day: year 1981, month 2, day 3 give 1
    // << 9 | 2 << 5 | 3 = 0x0243.
    return {static_cast<std::uint16_t>(
                (local.tm_year - 80) << 9 | (local.tm_mon + 1) << 5 | local.tm_mday),
        static_cast<std::uint16_t>(local.tm_hour << 11 | local.tm_min << 5 | local.tm_sec >> 1)};
}

}

ZipPkgEntry::ZipPkgEntry(
    ZipPackage& package, std::string name, std::shared_ptr<ZpCentralDirEntry> record)
    : package_(package)
    , name_(std::move(name))
    , method_(package.defaultMethod_ == stored ? stored : deflated)
    , record_(std::move(record))
{
    if (record_)
        method_ = record_->method == stored ? stored : deflated;
}

std::shared_ptr<ZipPkgFile> ZipPkgEntry::asFile()
{
    throw PackageException(PackageError::unsupported);
}

std::shared_ptr<ZipPkgDirectory> ZipPkgEntry::asDirectory()
{
    throw PackageException(PackageError::unsupported);
}

void ZipPkgEntry::setCompressionMethod(std::uint32_t method)
{
    // Tested before the cast, which drops the upper bits: 65536 would pass as 0.
    if (method != stored && method != deflated)
        throw PackageException(PackageError::badArgument);
    method_ = static_cast<std::uint16_t>(method);
}

void ZipPkgEntry::setRemoved(bool isRemoved)
{
    isRemoved_ = isRemoved;
    // Outside an update there is nothing to go back to. During one, the old value stays for
    // dropNewRecord().
    if (!package_.update_)
        wasRemoved_ = isRemoved;
}

void ZipPkgEntry::remove()
{
    setRemoved(true);
    package_.hasChangedRecords_ = true;
    if (package_.update_) {
        package_.update_->directory.removeEntry(name_);
        // record_ is kept, so that an aborted update can bring the entry back.
        newRecord_.reset();
        isDeferred_ = false;
    }
}

void ZipPkgEntry::queue()
{
    package_.entries_[name_] = shared_from_this(); // an update may have dropped it
    bool& isQueued = package_.update_ ? isDeferred_ : isPending_;
    // The flag keeps an entry that is written twice from standing in the same list twice.
    if (!std::exchange(isQueued, true))
        (package_.update_ ? package_.update_->deferred : package_.pending_)
            .push_back(shared_from_this());
}

bool ZipPkgEntry::isOnlyInUpdate() const
{
    return (newRecord_ || isDeferred_) && !record_ && !isPending_;
}

std::shared_ptr<ZpCentralDirEntry> ZipPkgEntry::makeRecord() const
{
    // The format has 16 bits for the length of a name.
    if (name_.size() > 0xFFFF)
        throw PackageException(PackageError::badArgument);
    const DosTime now = currentDosTime();
    PkgPropertyMgr& properties = package_.properties_;
    // Only missing values are filled in, so a date that the client has set stays.
    for (const auto& [id, number] : {std::pair(kPkgPropDate, now.date), {kPkgPropTime, now.time}})
        if (properties.getProperty(name_, id).empty())
            properties.setProperty(name_, id, toHex(number), true);
    auto record = std::make_shared<ZpCentralDirEntry>();
    record->name = name_;
    record->method = method_;
    record->flags = method_ == deflated ? maximalCompression : 0;
    return record;
}

ZpLocalFileEntry ZipPkgEntry::startInTarget(const std::shared_ptr<ZpCentralDirEntry>& record) const
{
    IPkgFSFile& target = package_.targetFile();
    // The header's offset is taken from tell(), so the position must be at the end first.
    if (target.isSeekable())
        target.seek(0, IPkgFSFile::From::end);
    record->localHeaderOffset = target.tell();
    return ZpLocalFileEntry(record, target, package_.properties_, package_.options_);
}

void ZipPkgEntry::finishInTarget(const std::shared_ptr<ZpCentralDirEntry>& record)
{
    ZipPackage::Update& update = *package_.update_;
    // The old record goes first, so that the name is listed once.
    update.directory.removeEntry(name_);
    update.directory.addEntry(record);
    update.hasWritten = true;
    newRecord_ = record;
    isDeferred_ = false;
    isRemoved_ = false;
    package_.entries_[name_] = shared_from_this();
}

void ZipPkgEntry::adoptNewRecord()
{
    if (newRecord_)
        record_ = std::exchange(newRecord_, nullptr);
    // A removal is final only now, when the update has succeeded.
    if (isRemoved_)
        record_.reset();
    wasRemoved_ = isRemoved_;
    isPending_ = false;
    isDeferred_ = false;
}

void ZipPkgEntry::dropNewRecord()
{
    // record_ and isPending_ are untouched: what waited before the update still waits.
    newRecord_.reset();
    isRemoved_ = wasRemoved_;
    isDeferred_ = false;
}

ZipPkgDirectory::ZipPkgDirectory(
    ZipPackage& package, std::string name, std::shared_ptr<ZpCentralDirEntry> record)
    : ZipPkgEntry(package, std::move(name), std::move(record))
{
    method_ = stored;
}

std::shared_ptr<ZipPkgDirectory> ZipPkgDirectory::asDirectory()
{
    return package_.lend(std::static_pointer_cast<ZipPkgDirectory>(shared_from_this()));
}

void ZipPkgDirectory::create()
{
    const bool isThere = record_ || newRecord_ || isPending_ || isDeferred_ || name_ == "/";
    if (isThere && !isRemoved_)
        throw PackageException(PackageError::directoryExists);
    // While another entry streams into the target, nothing may be written there, so this one is
    // queued.
    if (package_.update_ && !package_.update_->hasDirectWriter)
        return writeToTarget();
    setRemoved(false);
    queue();
}

void ZipPkgDirectory::writeToTarget()
{
    constexpr std::uint32_t isDirectory = 16; // an attribute of MS-DOS
    // A copy, since record_ must stay as it was if the update is aborted.
    const auto record = record_ ? std::make_shared<ZpCentralDirEntry>(*record_) : makeRecord();
    record->externalAttributes |= isDirectory;
    startInTarget(record).finish(package_.targetFile(), 0, 0, 0);
    finishInTarget(record);
}

}
