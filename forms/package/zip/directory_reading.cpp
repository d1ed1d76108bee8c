/*
 * Reads the directory of a package, beginning with the records at the end of the file.
 * findEndRecord locates the end record, readEndOfCentralDir takes the place of the directory and
 * the package's comment from it, and readZip64EndOfCentralDir replaces that place when its numbers
 * are too large for the record. readCentralDirectory then goes to the offset and reads one header
 * after the other, each beginning where the last one ended. Dates, times, client data and the
 * comment go to the property manager as values from the archive, the rest into the entries.
 */
#include "forms/package/zip/extra_fields.h"
#include "forms/package/zip/little_endian.h"
#include "forms/package/zip/record_io.h"
#include "forms/package/zip/records.h"

#include <algorithm>
#include <optional>

namespace pkg::zip {
namespace {

constexpr std::uint32_t endRecordSize = 22;
constexpr std::uint32_t zip64LocatorSize = 20;
constexpr std::uint32_t zip64EndRecordSize = 56;

// What the records at the end say of the directory.
struct DirectoryPlace {
    std::uint64_t entryCount = 0;
    std::uint64_t size = 0;
    std::uint64_t offset = 0;
};

// A comment may hold the signature, too: the record is the one whose comment ends with the file.
std::optional<std::uint64_t> findRecordBeforeComment(
    IPkgFSFile& file, std::uint64_t fileSize, std::string_view signature)
{
    // The record has 22 bytes and its comment at most 65,535, so it can't begin earlier than
    // 65,557 bytes before the end.
    const std::uint64_t start = fileSize - std::min<std::uint64_t>(fileSize, endRecordSize + 0xFFFF);
    const std::string tail = readAt(
        file, start, static_cast<std::uint32_t>(fileSize - start), PackageError::shortEndRecord);
    // The tail has at least 22 bytes, as findEndRecord has checked; otherwise this subtraction
    // would wrap.
    for (std::size_t end = tail.size() - endRecordSize;; --end) {
        const std::size_t found = tail.rfind(signature, end);
        if (found == tail.npos)
            return std::nullopt;
        const std::size_t comment = found + endRecordSize;
        // The last two bytes of the record are the comment's length. With a tail of 100 bytes and
        // a signature at 70, the comment begins at 92 and the length must be 8.
        if (NumberReader(std::string_view(tail).substr(comment - 2)).next<std::uint16_t>()
            == tail.size() - comment)
            return start + found;
        if (found == 0)
            return std::nullopt;
        end = found;
    }
}

// Where the end record stands. Behind the comment there may be anything, and the comment may be cut
// off; then it is the last signature with room for the record.
std::uint64_t findEndRecord(IPkgFSFile& file, std::uint64_t fileSize)
{
    constexpr std::uint64_t windowSize = 16384;
    std::string signature;
    append<std::uint32_t>(signature, endRecordSignature);
    if (fileSize < endRecordSize)
        throw PackageIOException(PackageError::shortEndRecord);
    if (const auto record = findRecordBeforeComment(file, fileSize, signature))
        return *record;
    // Goes backwards in windows from the last place where a signature still has room for 22 bytes.
    // Each window reaches three bytes into the one before, as a signature may lie across the
    // border: in a file of 40,000 bytes the first goes from 23,598 to 39,982 and the next ends at
    // 23,601.
    for (std::uint64_t end = fileSize - endRecordSize + signature.size(), start = end; start > 0;
         end = start + signature.size() - 1) {
        start = end - std::min(end, windowSize);
        const std::string window = readAt(
            file, start, static_cast<std::uint32_t>(end - start), PackageError::shortEndRecord);
        if (const std::size_t found = window.rfind(signature); found != window.npos)
            return start + found;
    }
    throw PackageException(PackageError::noEndRecord);
}

DirectoryPlace readZip64EndOfCentralDir(
    IPkgFSFile& file, std::uint64_t endRecord, const DirectoryPlace& place)
{
    // Only the entry count can have led here then, and 65,535 may also be a real count. A marker
    // in size or offset is taken as a reference to the Zip64 record, so a missing locator is an
    // error there.
    const bool mayBeMeant = place.size != seeZip64 && place.offset != seeZip64;
    if (endRecord < zip64LocatorSize)
        throw PackageIOException(PackageError::shortZip64Locator);
    const std::string locator = readAt(
        file, endRecord - zip64LocatorSize, zip64LocatorSize, PackageError::shortZip64Locator);
    NumberReader numbers(locator);
    if (numbers.next<std::uint32_t>() != zip64LocatorSignature) {
        if (mayBeMeant) // exactly 65,535 entries
            return place;
        throw PackageIOException(PackageError::badZip64Locator);
    }
    numbers.next<std::uint32_t>(); // disk
    const std::string record = readAt(
        file, numbers.next<std::uint64_t>(), zip64EndRecordSize, PackageError::shortZip64EndRecord);
    numbers = NumberReader(record);
    if (numbers.next<std::uint32_t>() != zip64EndRecordSignature)
        throw PackageIOException(PackageError::badZip64EndRecord);
    numbers = NumberReader(numbers.rest().substr(28)); // sizes, versions and disks
    DirectoryPlace result;
    numbers.next(result.entryCount);
    numbers.next(result.size);
    numbers.next(result.offset);
    return result;
}

DirectoryPlace readEndOfCentralDir(
    IPkgFSFile& file, std::uint64_t fileSize, PkgPropertyMgr& properties)
{
    const std::uint64_t position = findEndRecord(file, fileSize);
    const std::string record = readAt(file, position, endRecordSize, PackageError::shortEndRecord);
    NumberReader numbers(std::string_view(record).substr(10)); // signature and disks
    DirectoryPlace place;
    place.entryCount = numbers.next<std::uint16_t>();
    place.size = numbers.next<std::uint32_t>();
    place.offset = numbers.next<std::uint32_t>();
    const auto length = numbers.next<std::uint16_t>();
    // The comment must be read now, while the file still stands behind the record; reading the
    // locator moves it. A comment that is wholly cut off is left out.
    if (length > 0 && position + endRecordSize < fileSize)
        properties.setProperty(
            "/", kPkgPropComment, readExactly(file, length, PackageError::shortComment), true);
    const bool needsZip64
        = place.entryCount == 0xFFFF || place.size == seeZip64 || place.offset == seeZip64;
    return needsZip64 ? readZip64EndOfCentralDir(file, position, place) : place;
}

// The field has only those numbers, in this order, that the header has no room for.
void readZip64Numbers(std::string_view data, ZpCentralDirEntry& entry)
{
    NumberReader numbers(data);
    // The size comes first, unlike in the header. When only the offset has the marker, the field's
    // first eight bytes are the offset; a number that the field is too short for keeps the marker.
    for (std::uint64_t* number : {&entry.size, &entry.compressedSize, &entry.localHeaderOffset})
        if (*number == seeZip64 && numbers.rest().size() >= sizeof *number)
            numbers.next(*number);
}

// Zip64 numbers and client data are taken out here because appendCentralHeader makes both anew;
// were they kept in entry.extra, they would be written twice.
void readExtraFields(std::string_view extra, ZpCentralDirEntry& entry, PkgPropertyMgr& properties)
{
    std::uint16_t id = 0;
    std::string_view data;
    while (nextExtraField(extra, id, data)) {
        if (id == zip64Field)
            readZip64Numbers(data, entry);
        else if (std::string clientData = clientDataOf(id, data); !clientData.empty())
            properties.setProperty(entry.name, kPkgPropExtra, std::move(clientData), true);
        else
            appendExtraField(entry.extra, id, data);
    }
}

std::shared_ptr<ZpCentralDirEntry> readCentralDirHeader(
    IPkgFSFile& file, PkgPropertyMgr& properties)
{
    const std::string header = readExactly(file, centralHeaderSize, PackageError::shortHeader);
    NumberReader numbers(header);
    if (numbers.next<std::uint32_t>() != centralHeaderSignature)
        throw PackageIOException(PackageError::badDirectoryHeader);
    auto entry = std::make_shared<ZpCentralDirEntry>();
    numbers.next(entry->madeBy);
    numbers.next(entry->versionNeeded);
    numbers.next(entry->flags);
    numbers.next(entry->method);
    numbers.next(entry->time);
    numbers.next(entry->date);
    numbers.next(entry->crc);
    entry->compressedSize = numbers.next<std::uint32_t>();
    entry->size = numbers.next<std::uint32_t>();
    const auto nameLength = numbers.next<std::uint16_t>();
    const auto extraLength = numbers.next<std::uint16_t>();
    const auto commentLength = numbers.next<std::uint16_t>();
    numbers.next<std::uint16_t>(); // disk
    numbers.next(entry->internalAttributes);
    numbers.next(entry->externalAttributes);
    entry->localHeaderOffset = numbers.next<std::uint32_t>();

    // These three follow the fixed part in this order. The name has to be there before
    // readExtraFields, which stores the client data under it.
    entry->name = readExactly(file, nameLength, PackageError::shortName);
    const std::string extra = readExactly(file, extraLength, PackageError::shortExtraField);
    entry->comment = readExactly(file, commentLength, PackageError::shortComment);
    readExtraFields(extra, *entry, properties);
    return entry;
}

}

ZpCentralDir readCentralDirectory(IPkgFSFile& file, PkgPropertyMgr& properties)
{
    if (!file.isSeekable())
        throw PackageIOException(PackageError::shortEndRecord);
    const std::uint64_t fileSize = sizeOf(file);
    const DirectoryPlace place = readEndOfCentralDir(file, fileSize, properties);
    // Keeps the subtraction below from wrapping.
    if (place.offset > fileSize)
        throw PackageIOException(PackageError::shortHeader);
    // Each entry takes at least the 46 bytes of its fixed part, so 1000 bytes hold 21 at most. An
    // impossible count is refused here before any entry is read.
    if (place.entryCount > (fileSize - place.offset) / centralHeaderSize)
        throw PackageIOException(PackageError::tooManyEntries);

    ZpCentralDir directory;
    directory.offset = place.offset;
    file.seek(static_cast<std::int64_t>(place.offset));
    for (std::uint64_t i = 0; i < place.entryCount; ++i) {
        auto entry = readCentralDirHeader(file, properties);
        if (entry->name == "/") // some programs list the root
            continue;
        properties.setProperty(entry->name, kPkgPropDate, toHex(entry->date), true);
        properties.setProperty(entry->name, kPkgPropTime, toHex(entry->time), true);
        directory.addEntry(std::move(entry));
    }
    // What was really read counts, not the size in the record.
    directory.size = file.tell() - place.offset;
    return directory;
}

}
