/*
 * Writes the directory at the file's current position: a header for each entry, then the end
 * records and the package's comment. Client data and that comment are fetched from the property
 * manager while writing. Offset and size of the directory are measured on the file, and the end
 * records can only be built after that. Numbers that don't fit into their 32 or 16 bits go into
 * Zip64 fields and records, in the form that the reading code takes apart.
 */
#include "forms/package/zip/extra_fields.h"
#include "forms/package/zip/little_endian.h"
#include "forms/package/zip/record_io.h"
#include "forms/package/zip/records.h"

#include <algorithm>

namespace pkg::zip {
namespace {

std::string zip64Numbers(const ZpCentralDirEntry& entry)
{
    std::string numbers;
    // The order is the one that readZip64Numbers expects. A number equal to the marker also goes
    // in here, because a reader would take it for a reference.
    for (const std::uint64_t number : {entry.size, entry.compressedSize, entry.localHeaderOffset})
        if (number >= seeZip64)
            append(numbers, number);
    return numbers;
}

void appendCentralHeader(
    std::string& bytes, const ZpCentralDirEntry& entry, const PkgPropertyMgr& properties)
{
    const std::string numbers = zip64Numbers(entry);
    std::string extra;
    if (!numbers.empty())
        appendExtraField(extra, zip64Field, numbers);
    extra += packageFieldFrom(properties.getProperty(entry.name, kPkgPropExtra));
    // The length field has 16 bits; the entry's other fields are left out as a whole when they
    // don't fit, while Zip64 numbers and client data stay.
    if (extra.size() + entry.extra.size() <= 0xFFFF)
        extra += entry.extra;
    const std::uint16_t leastVersion = numbers.empty() ? 0 : zip64Version;

    append<std::uint32_t>(bytes, centralHeaderSignature);
    append(bytes, entry.madeBy);
    append(bytes, std::max(entry.versionNeeded, leastVersion));
    append(bytes, entry.flags);
    append(bytes, entry.method);
    append(bytes, storedNumber(properties, entry.name, kPkgPropTime, entry.time));
    append(bytes, storedNumber(properties, entry.name, kPkgPropDate, entry.date));
    append(bytes, entry.crc);
    append(bytes, low32(entry.compressedSize));
    append(bytes, low32(entry.size));
    append(bytes, static_cast<std::uint16_t>(entry.name.size()));
    append(bytes, static_cast<std::uint16_t>(extra.size()));
    append(bytes, static_cast<std::uint16_t>(entry.comment.size()));
    append<std::uint16_t>(bytes, 0); // disk
    append(bytes, entry.internalAttributes);
    append(bytes, entry.externalAttributes);
    append(bytes, low32(entry.localHeaderOffset));
    bytes += entry.name;
    bytes += extra;
    bytes += entry.comment;
}

void appendZip64EndRecords(std::string& bytes, const ZpCentralDir& directory)
{
    // The Zip64 record stands directly behind the directory, and the locator has to name its
    // place.
    const std::uint64_t position = directory.offset + directory.size;
    append<std::uint32_t>(bytes, zip64EndRecordSignature);
    // The record has 56 bytes; its signature and this number itself don't count, so 56 - 4 - 8.
    append<std::uint64_t>(bytes, 44); // the rest of the record
    append<std::uint16_t>(bytes, zip64Version);
    append<std::uint16_t>(bytes, 0); // the version needed, which entries tell
    append<std::uint64_t>(bytes, 0); // disks
    append<std::uint64_t>(bytes, directory.entries().size());
    append<std::uint64_t>(bytes, directory.entries().size());
    append(bytes, directory.size);
    append(bytes, directory.offset);

    append<std::uint32_t>(bytes, zip64LocatorSignature);
    append<std::uint32_t>(bytes, 0); // disk
    append(bytes, position);
    append<std::uint32_t>(bytes, 1); // number of disks
}

std::string endOfCentralDir(const ZpCentralDir& directory, const std::string& comment)
{
    const std::uint64_t entryCount = directory.entries().size();
    // 70,000 entries give 65,535 here, which makes readers look into the Zip64 records. Exactly
    // 65,535 entries give the same, so the records are written then, too.
    const auto count16 = static_cast<std::uint16_t>(std::min<std::uint64_t>(entryCount, 0xFFFF));
    std::string bytes;
    if (count16 == 0xFFFF || directory.size >= seeZip64 || directory.offset >= seeZip64)
        appendZip64EndRecords(bytes, directory);
    append<std::uint32_t>(bytes, endRecordSignature);
    append<std::uint32_t>(bytes, 0); // disks
    append(bytes, count16);
    append(bytes, count16);
    append(bytes, low32(directory.size));
    append(bytes, low32(directory.offset));
    append(bytes, static_cast<std::uint16_t>(comment.size()));
    return bytes + comment;
}

}

void writeCentralDirectory(
    ZpCentralDir& directory, IPkgFSFile& file, const PkgPropertyMgr& properties)
{
    constexpr std::size_t blockSize = 65536;
    directory.offset = file.tell();
    std::string bytes;
    for (const auto& entry : directory.entries()) {
        appendCentralHeader(bytes, *entry, properties);
        // Writing in blocks keeps the memory small when there are many entries, without a call for
        // each header.
        if (bytes.size() >= blockSize) {
            writeBytes(file, bytes);
            bytes.clear();
        }
    }
    writeBytes(file, bytes);
    directory.size = file.tell() - directory.offset;
    writeBytes(file, endOfCentralDir(directory, properties.getProperty("/", kPkgPropComment)));
}

}
