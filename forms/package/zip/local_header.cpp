#include "forms/package/package_options.h"
#include "forms/package/utf8_text.h"
#include "forms/package/zip/extra_fields.h"
#include "forms/package/zip/little_endian.h"
#include "forms/package/zip/record_io.h"
#include "forms/package/zip/records.h"

#include <utility>

namespace pkg::zip {

LocalHeaderInfo readLocalHeader(IPkgFSFile& file, const ZpCentralDirEntry& entry)
{
    const std::string header
        = readAt(file, entry.localHeaderOffset, localHeaderSize, PackageError::shortHeader);
    if (NumberReader(header).next<std::uint32_t>() != localHeaderSignature)
        throw PackageIOException(PackageError::badLocalHeader);
    LocalHeaderInfo info;
    NumberReader(std::string_view(header).substr(8)).next(info.method);
    NumberReader lengths(std::string_view(header).substr(26));
    info.dataOffset = entry.localHeaderOffset + localHeaderSize;
    info.dataOffset += lengths.next<std::uint16_t>();
    info.dataOffset += lengths.next<std::uint16_t>();
    return info;
}

ZpLocalFileEntry::ZpLocalFileEntry(std::shared_ptr<ZpCentralDirEntry> entry, const IPkgFSFile& file,
    const PkgPropertyMgr& properties, const IPkgOptions* options)
    : entry_(std::move(entry))
    , packageField_(packageFieldFrom(properties.getProperty(entry_->name, kPkgPropExtra)))
    , usesZip64_(entry_->size >= seeZip64 || entry_->compressedSize >= seeZip64)
    , leavesOutCRC_(getOption(options, kPkgOptCRC) == noDirectoryCRC)
{
    entry_->time = storedNumber(properties, entry_->name, kPkgPropTime, entry_->time);
    entry_->date = storedNumber(properties, entry_->name, kPkgPropDate, entry_->date);
    if (isUTF8(entry_->name))
        entry_->flags |= hasUTF8Name;
    const std::uint32_t rule = getOption(options, kPkgOptDataDescriptors);
    if (rule == alwaysDataDescriptors || (rule != neverDataDescriptors && !file.isSeekable()))
        entry_->flags |= hasDataDescriptor;
    if (!(entry_->flags & hasDataDescriptor))
        sizes_ = {entry_->crc, entry_->compressedSize, entry_->size};
}

std::uint64_t ZpLocalFileEntry::dataOffset() const
{
    return entry_->localHeaderOffset + bytes().size();
}

std::string ZpLocalFileEntry::bytes() const
{
    std::string extra;
    if (usesZip64_) {
        std::string numbers;
        append(numbers, sizes_.size);
        append(numbers, sizes_.compressedSize);
        appendExtraField(extra, zip64Field, numbers);
    }
    extra += packageField_;

    std::string bytes;
    append<std::uint32_t>(bytes, localHeaderSignature);
    append(bytes, usesZip64_ ? zip64Version : entry_->versionNeeded);
    append(bytes, entry_->flags);
    append(bytes, entry_->method);
    append(bytes, entry_->time);
    append(bytes, entry_->date);
    append(bytes, sizes_.crc);
    append(bytes, usesZip64_ ? seeZip64 : static_cast<std::uint32_t>(sizes_.compressedSize));
    append(bytes, usesZip64_ ? seeZip64 : static_cast<std::uint32_t>(sizes_.size));
    append(bytes, static_cast<std::uint16_t>(entry_->name.size()));
    append(bytes, static_cast<std::uint16_t>(extra.size()));
    return bytes + entry_->name + extra;
}

std::string ZpLocalFileEntry::dataDescriptor() const
{
    std::string bytes;
    append<std::uint32_t>(bytes, dataDescriptorSignature);
    append(bytes, sizes_.crc);
    for (const std::uint64_t size : {sizes_.compressedSize, sizes_.size})
        if (usesZip64_)
            append(bytes, size);
        else
            append(bytes, static_cast<std::uint32_t>(size));
    return bytes;
}

void ZpLocalFileEntry::write(IPkgFSFile& file)
{
    if (std::exchange(isWritten_, true))
        return;
    seekIfPossible(file, entry_->localHeaderOffset);
    writeBytes(file, bytes());
}

void ZpLocalFileEntry::finish(
    IPkgFSFile& file, std::uint64_t size, std::uint64_t compressedSize, std::uint32_t crc)
{
    if (!usesZip64_ && (size >= seeZip64 || compressedSize >= seeZip64))
        throw PackageException(PackageError::fileTooBig);
    const std::uint64_t dataEnd = dataOffset() + compressedSize;
    const std::string announced = bytes();
    if (size == 0) {
        entry_->method = stored;
        compressedSize = 0;
    }
    entry_->size = size;
    entry_->compressedSize = compressedSize;
    entry_->crc = leavesOutCRC_ ? 0 : crc;

    const bool sizesChanged = sizes_.size != size || sizes_.compressedSize != compressedSize;
    sizes_ = {crc, compressedSize, size};
    const bool isOutdated = isWritten_ && bytes() != announced;
    write(file);
    if (entry_->flags & hasDataDescriptor) {
        seekIfPossible(file, dataEnd);
        writeBytes(file, dataDescriptor());
    } else if (isOutdated && sizesChanged && !file.isSeekable()) {
        throw PackageException(PackageError::badLocalSizes);
    }
    if (isOutdated && file.isSeekable()) {
        isWritten_ = false;
        write(file);
    }
}

}
