/*
 * Carries a package from one saved state to the next. An update is begun in place or into another
 * file, entries are written to its target, and then commitUpdate() or abortUpdate() ends it. Until
 * the commit, the new records and the new mode are kept apart from directory_ and mode_, so that
 * an abort can go back to them. save() and saveAs() run the whole course in one call, while
 * callers of beginUpdate() have to end the update themselves.
 */
#include "forms/package/package.h"
#include "forms/package/update_target.h"
#include "forms/package/zip/record_io.h"

#include <algorithm>
#include <utility>

namespace pkg::zip {

IPkgFSFile& ZipPackage::targetFile() const
{
    return *update_->target->file();
}

void ZipPackage::requireNoUpdate() const
{
    requireOpen();
    if (update_)
        throw PackageException(PackageError::updateInProgress);
}

void ZipPackage::startUpdate(std::unique_ptr<UpdateTarget> target, std::uint32_t mode)
{
    update_ = std::make_unique<Update>();
    update_->target = std::move(target);
    // abortUpdate() puts this back, since changes made before the update outlive it.
    update_->hadChangedRecords = hasChangedRecords_;
    updateMode_ = mode;
    isMimeTypeValid_ = false;
    properties_.beginUpdate();
}

void ZipPackage::beginUpdate()
{
    beginInPlace(false);
}

void ZipPackage::beginInPlace(bool replacesDirectory)
{
    requireNoUpdate();
    closeAll(writers_);
    std::optional<std::uint64_t> cutAt;
    if (replacesDirectory && directoryEndsFile())
        cutAt = directory_.offset;
    // The target is made before startUpdate() sets update_, so a failure in making it leaves no
    // update behind.
    startUpdate(updateInPlace(file_, cutAt), mode_);
    for (const auto& record : directory_.entries())
        if (!isRemoved(*record))
            update_->directory.addEntry(record);
    writePending();
    // Set last: if a write above throws, update_ stays but commitUpdate() refuses it, which leaves
    // abortUpdate() as the way out.
    update_->hasBegun = true;
}

// Records of other programs, and damaged ones, may tell of data behind the directory.
bool ZipPackage::directoryEndsFile() const
{
    constexpr std::uint64_t largestEnd = 0x10000 + 98; // the comment and the records at the end
    if (!file_->isSeekable())
        return false;
    const std::uint64_t offset = directory_.offset;
    // With offset 1000 and size 200, the file may have at most 66834 bytes (1000 + 200 + 65634).
    return sizeOf(*file_) - offset <= directory_.size + largestEnd
        && std::ranges::all_of(directory_.entries(), [&](const auto& record) {
               // Compared first, as the unsigned subtraction below would wrap otherwise. With the
               // directory at 1000, a record at 900 may have at most 100 compressed bytes.
               return record->localHeaderOffset <= offset
                   && record->compressedSize <= offset - record->localHeaderOffset;
           });
}

void ZipPackage::beginUpdate(const std::string& path, std::uint32_t mode)
{
    beginUpdate(fileSystem().makeFileName(path), mode);
}

void ZipPackage::beginUpdate(const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
{
    requireNoUpdate();
    if (!(mode & openWrite))
        throw PackageException(PackageError::updateNeedsWriting);
    closeAll(writers_);
    startUpdate(updateInto(name, mode), mode);
    writeMimeTypeFirst();
    for (const auto& record : directory_.entries())
        if (const auto entry = entryOf(record); !entry->isRemoved() && !entry->newRecord_)
            entry->writeToTarget();
    writePending();
    update_->hasBegun = true;
}

// Whatever its place in the directory, it keeps or gets the first one in the file.
void ZipPackage::writeMimeTypeFirst()
{
    const bool keepsRules = getOption(kPkgOptMimetype) & keepMimeTypeRules;
    const auto record = directory_.findEntry("mimetype");
    // Without the option, a record that isn't at offset 0 isn't moved to the front.
    if (record && !isRemoved(*record) && (keepsRules || record->localHeaderOffset == 0))
        return entryOf(record)->writeToTarget();
    if (!lacksMimeType_)
        return;
    // When lacksMimeType_ is set, mimetype has to be the first pending entry; behind another one
    // it counts as missing.
    if (pending_.empty() || pending_.front()->getName() != "mimetype")
        throw PackageException(PackageError::missingMimeType);
    pending_.front()->writeToTarget();
}

void ZipPackage::writePending()
{
    for (const auto& entry : pending_)
        if (!entry->isRemoved() && !entry->newRecord_)
            entry->writeToTarget();
}

void ZipPackage::save()
{
    runUpdate([&] {
        beginInPlace(true);
        // Makes commitUpdate() write a directory even if no record has changed.
        update_->hasWritten = true;
    });
}

void ZipPackage::saveAs(const std::string& path, std::uint32_t mode)
{
    saveAs(fileSystem().makeFileName(path), mode);
}

void ZipPackage::saveAs(const std::shared_ptr<IPkgFSFileName>& name, std::uint32_t mode)
{
    runUpdate([&] { beginUpdate(name, mode); });
}

void ZipPackage::runUpdate(const std::function<void()>& begin)
{
    // Stands outside the try: inside it, the catch would abort an update that the caller had begun
    // earlier.
    requireNoUpdate();
    try {
        begin();
        commitUpdate();
    } catch (...) {
        if (update_)
            abortUpdate();
        throw;
    }
}

void ZipPackage::commitUpdate()
{
    requireOpen();
    if (!update_)
        throw PackageException(PackageError::noUpdate);
    if (!update_->hasBegun)
        throw PackageException(PackageError::illegalState);
    closeAll(writers_);
    // The document is itself an entry of the package, so it has to be written while update_ is
    // there and before the directory is.
    properties_.writeDocument();
    for (const auto& entry : update_->deferred)
        if (entry->isDeferred_)
            entry->writeToTarget();
    if (update_->hasWritten || hasChangedRecords_)
        adoptUpdate();
    properties_.endUpdate();
    update_.reset();
}

void ZipPackage::adoptUpdate()
{
    IPkgFSFile& target = targetFile();
    if (target.isSeekable())
        target.seek(0, IPkgFSFile::From::end);
    // This and the target's commit come before the members change. If either throws, an abort
    // still finds the old file_ and directory_.
    writeCentralDirectory(update_->directory, target, properties_);
    update_->target->commit();
    file_ = update_->target->file();
    mode_ = updateMode_;
    directory_ = std::move(update_->directory);
    for (const auto& [name, entry] : entries_)
        entry->adoptNewRecord();
    std::erase_if(entries_, [](const auto& item) { return item.second->isRemoved(); });
    pending_.clear();
    hasChangedRecords_ = false;
    lacksMimeType_ = lacksMimeType_ && !directory_.findEntry("mimetype");
}

void ZipPackage::abortUpdate()
{
    requireOpen();
    if (!update_)
        throw PackageException(PackageError::noUpdate);
    abandonWriters();
    properties_.abandonUpdate();
    std::erase_if(entries_, [](const auto& item) {
        const bool isGone = item.second->isOnlyInUpdate();
        item.second->dropNewRecord();
        return isGone;
    });
    hasChangedRecords_ = update_->hadChangedRecords;
    // Taken out of update_ first, so that the package has left the update even if rollBack()
    // throws.
    const std::unique_ptr<Update> update = std::move(update_);
    update->target->rollBack();
}

}
