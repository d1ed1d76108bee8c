/*
 * Reads and writes the data of file entries. A reader takes its bytes from a temporary file with
 * newer content or from the package's own file. A writer goes straight into the target if an
 * update is running and no other entry is being streamed there; otherwise it fills a temporary
 * file, which writeToTarget() copies later. Closing the stream is what makes the written data
 * count, through the callbacks handed to the stream's buffer. At the end of an update the
 * temporary files are dropped and the sizes follow the new record.
 */
#include "forms/package/entry_path.h"
#include "forms/package/package.h"
#include "forms/package/package_entry.h"
#include "forms/package/package_exception.h"
#include "forms/package/update_target.h"
#include "forms/package/zip/record_io.h"

#include <utility>

namespace pkg::zip {

// What was written and isn't in the package yet. Its temporary file goes with it.
class ZipPkgFile::Content {
public:
    Content(std::shared_ptr<IPkgFSFileName> file, bool isRaw)
        : isRaw(isRaw)
        , file_(std::move(file))
    {
    }
    // The callback of an open writer shares this object, so the file of an abandoned stream is
    // deleted as well.
    ~Content() { file_->fileSystem().deleteFile(*file_); }
    // A copy would delete the same file a second time.
    Content(const Content&) = delete;

    std::shared_ptr<IPkgFSFile> open() const
    {
        return file_->fileSystem().reopenTempFile(file_, openRead | openWrite);
    }

    const bool isRaw; // deflated already
    WrittenData written;

private:
    std::shared_ptr<IPkgFSFileName> file_;
};

// Where the bytes lie, whether they have to be inflated, and how many the reader is to deliver.
// For raw reading that is the compressed size.
struct ZipPkgFile::Source {
    DataRange range;
    bool isDeflated = false;
    std::uint64_t size = 0;
};

ZipPkgFile::ZipPkgFile(
    ZipPackage& package, std::string name, std::shared_ptr<ZpCentralDirEntry> record)
    : ZipPkgEntry(package, std::move(name), std::move(record))
{
    if (record_) {
        announcedSize_ = record_->size;
        announcedCRC_ = record_->crc;
    }
}

ZipPkgFile::~ZipPkgFile() = default;

std::shared_ptr<ZipPkgFile> ZipPkgFile::asFile()
{
    return package_.lend(std::static_pointer_cast<ZipPkgFile>(shared_from_this()));
}

void ZipPkgFile::remove()
{
    // The rules demand this entry, so it can't be taken out while they are kept.
    if (name_ == "mimetype" && package_.getOption(kPkgOptMimetype) & keepMimeTypeRules)
        throw PackageException(PackageError::conformanceViolation);
    ZipPkgEntry::remove();
    (package_.update_ ? deferredContent_ : content_).reset();
    // Otherwise getSize() and getCRC(), which fall back on the announced values, would go on
    // reporting the removed data.
    announcedSize_ = 0;
    announcedCRC_ = 0;
}

std::shared_ptr<ZipPkgStream> ZipPkgFile::getStream(std::uint32_t mode, bool raw)
{
    package_.requireOpen();
    const bool writes = mode & openWrite;
    if (!(mode & (openRead | openWrite)))
        throw PackageException(PackageError::badArgument);
    if (writes && mode & openRead)
        throw PackageException(PackageError::notImplemented);
    if (writes && name_ == "mimetype") {
        // The entry has to be stored and may be written only while the package has no valid one.
        const bool breaksRules = method_ != stored || package_.isMimeTypeValid_;
        if (breaksRules && package_.getOption(kPkgOptMimetype) & keepMimeTypeRules)
            throw PackageException(PackageError::conformanceViolation);
    }

    if (writes && method_ == stored)
        raw = false; // it makes no difference
    // This is decided when the stream is opened. A second writer in the same update gets a
    // temporary file.
    const bool isDirect = package_.update_ && !package_.update_->hasDirectWriter;
    const auto stream = std::make_shared<ZipPkgStream>(!writes ? openReader(raw)
            : isDirect                                         ? openTargetWriter(raw)
                                                               : openContentWriter(raw),
        asFile());
    package_.remember(stream, writes);
    if (writes) {
        wasOpenedForWriting_ = true;
        if (name_ == "mimetype")
            package_.isMimeTypeValid_ = true;
    }
    return stream;
}

const std::shared_ptr<ZipPkgFile::Content>& ZipPkgFile::newestContent() const
{
    // Deferred content comes from the running update and is therefore newer than what was pending
    // before it.
    return deferredContent_ ? deferredContent_ : content_;
}

// Whatever the records say, the data lies inside the file.
ZipPkgFile::Source ZipPkgFile::source(bool raw) const
{
    // newRecord_ plays no part here: what the update wrote directly is read only after the commit.
    if (const auto& content = newestContent(); content && !isRemoved_) {
        if (raw && !content->isRaw)
            throw PackageException(PackageError::unsupported); // it isn't compressed yet
        const WrittenData& written = content->written;
        return {{content->open(), 0, written.compressedSize}, content->isRaw && !raw,
            raw ? written.compressedSize : written.size};
    }
    if (!(package_.mode_ & openRead))
        throw PackageException(PackageError::writeOnly);
    if (!record_ || isRemoved_)
        throw PackageException(PackageError::entryNotFound);
    const std::shared_ptr<IPkgFSFile>& file = package_.file_;
    // The local header must be read, as its extra field may differ in length from the one in the
    // directory.
    const std::uint64_t start = readLocalHeader(*file, *record_).dataOffset;
    // Subtracting avoids the overflow of start + compressedSize. With 1000 bytes and a start at
    // 900, a size of 100 passes and 101 throws.
    if (const std::uint64_t end = sizeOf(*file);
        start > end || record_->compressedSize > end - start)
        throw PackageException(PackageError::inflateFailed);
    return {{file, start, start + record_->compressedSize}, !raw && record_->method != stored,
        raw ? record_->compressedSize : record_->size};
}

std::unique_ptr<ZipPkgStreamBuf> ZipPkgFile::openReader(bool raw) const
{
    Source from = source(raw);
    const auto makeTempFile = [&fileSystem = package_.fileSystem()] {
        const auto file = fileSystem.createTempFile();
        fileSystem.deleteFile(*file->fileName()); // it stays as long as it is open
        return file;
    };
    return std::make_unique<ZipPkgReadBuf>(
        std::move(from.range), from.isDeflated, from.size, makeTempFile);
}

std::unique_ptr<ZipPkgStreamBuf> ZipPkgFile::openContentWriter(bool raw)
{
    const auto file = package_.fileSystem().createTempFile();
    const auto content = std::make_shared<Content>(file->fileName(), raw);
    // Runs when the stream is closed, so it is the state at that moment that decides between
    // pending and deferred.
    const auto take = [this, content](const WrittenData& written) {
        content->written = written;
        // The writer has seen only deflated bytes. The size and checksum of the plain data are
        // known from the announcement alone.
        if (content->isRaw)
            content->written = {announcedSize_, written.compressedSize, announcedCRC_};
        (package_.update_ ? deferredContent_ : content_) = content;
        // Writing brings a removed entry back.
        setRemoved(false);
        queue();
    };
    // Nothing is compressed here, so the method can still be changed until writeToTarget() runs.
    return std::make_unique<ZipPkgWriteBuf>(
        std::make_unique<EntryDataWriter>(file, 0, false), ZipPkgWriteBuf::Owner{.end = take});
}

std::unique_ptr<ZipPkgStreamBuf> ZipPkgFile::openTargetWriter(bool raw)
{
    const auto record = makeRecord();
    // The header is laid out before any data comes, so the announced values are all it has to go
    // by. finish() gets the real ones.
    record->size = record->compressedSize = announcedSize_;
    record->crc = announcedCRC_;
    const auto header = std::make_shared<ZpLocalFileEntry>(startInTarget(record));
    const std::shared_ptr<IPkgFSFile> target = package_.update_->target->file();
    auto writer = std::make_unique<EntryDataWriter>(
        target, header->dataOffset(), !raw && method_ == deflated);
    const auto take = [=, this](const WrittenData& written) {
        header->finish(*target, raw ? announcedSize_ : written.size, written.compressedSize,
            raw ? announcedCRC_ : written.crc);
        finishInTarget(record);
        // This data is newer than anything the same update had put off for the entry.
        deferredContent_.reset();
        package_.update_->hasDirectWriter = false;
    };
    // Set from the opening on, not from the first byte, because the header's place in the target
    // is already fixed.
    package_.update_->hasDirectWriter = true;
    return std::make_unique<ZipPkgWriteBuf>(std::move(writer),
        ZipPkgWriteBuf::Owner{.begin = [=] { header->write(*target); },
            .end = take,
            .giveUp = [this] { package_.update_->hasDirectWriter = false; }});
}

void ZipPkgFile::writeToTarget()
{
    const std::shared_ptr<Content> content = newestContent();
    // Without new content the data is copied from the package's file as it is, still compressed.
    const bool raw = !content || content->isRaw;
    const Source from = source(raw);
    const auto record = content ? makeRecord() : std::make_shared<ZpCentralDirEntry>(*record_);
    if (content) {
        // Raw content is deflated whatever method_ says by now.
        if (raw)
            record->method = deflated;
        record->size = content->written.size;
        record->compressedSize = content->written.compressedSize;
        record->crc = content->written.crc;
    }
    const std::uint64_t size = record->size;
    const std::uint32_t crc = record->crc;

    const std::shared_ptr<IPkgFSFile>& target = package_.update_->target->file();
    ZpLocalFileEntry header = startInTarget(record);
    EntryDataWriter writer(target, header.dataOffset(), !raw && record->method == deflated);
    // An empty file has nothing to copy, not even the few bytes that deflating nothing would
    // yield.
    if (size > 0) {
        header.write(*target);
        // The reader doesn't inflate: plain content is compressed by the writer, and the rest
        // passes unchanged.
        EntryDataReader reader(from.range, false);
        char piece[16384];
        while (const std::size_t count = reader.read(piece, sizeof piece))
            writer.write(piece, count);
        // The compressor may still hold bytes, so this has to come before range() is asked for the
        // compressed size.
        writer.finish();
    }
    header.finish(*target, size, writer.range().end - writer.range().start, crc);
    finishInTarget(record);
    deferredContent_.reset();
}

void ZipPkgFile::adoptNewRecord()
{
    // Goes first, because the lines below need the record_ that it sets.
    ZipPkgEntry::adoptNewRecord();
    content_.reset();
    deferredContent_.reset();
    if (record_) {
        announcedSize_ = record_->size;
        announcedCRC_ = record_->crc;
    }
}

void ZipPkgFile::dropNewRecord()
{
    ZipPkgEntry::dropNewRecord();
    // content_ stays and is written by the next update.
    deferredContent_.reset();
}

WrittenData ZipPkgFile::newestData() const
{
    if (isRemoved_)
        return {};
    if (deferredContent_)
        return deferredContent_->written;
    // A record written in this update is newer than the pending content, which in turn is newer
    // than record_.
    if (content_ && !newRecord_)
        return content_->written;
    const auto& record = newRecord_ ? newRecord_ : record_;
    return record ? WrittenData{record->size, record->compressedSize, record->crc} : WrittenData{};
}

std::uint64_t ZipPkgFile::getSize() const
{
    const std::uint64_t size = newestData().size;
    // A size of 0 counts as not known yet: after setSize(500) this is 500 until 300 bytes are
    // written, then 300.
    return size ? size : announcedSize_;
}

std::uint64_t ZipPkgFile::getCompressedSize() const
{
    return newestData().compressedSize;
}

std::uint32_t ZipPkgFile::getCRC() const
{
    const std::uint32_t crc = newestData().crc;
    return crc ? crc : announcedCRC_;
}

std::string ZipPkgFile::resolveReference(std::string_view reference) const
{
    return ResolveEntryReference(reference, name_);
}

std::string ZipPkgFile::getProperty(std::int32_t id) const
{
    return id <= kPkgPropExtra ? package_.properties_.getProperty(name_, id)
                               : package_.properties_.getExtendedProperty(name_, id);
}

void ZipPkgFile::setProperty(std::int32_t id, std::string value)
{
    if (id > kPkgPropExtra)
        return package_.properties_.setExtendedProperty(name_, id, std::move(value));
    // Date, time and extra data belong to the header, which may already be in the target.
    if (wasOpenedForWriting_)
        throw PackageException(PackageError::unsupported);
    package_.properties_.setProperty(name_, id, std::move(value), false);
    package_.hasChangedRecords_ = true;
}

}
