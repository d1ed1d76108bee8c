#pragma once

#include "forms/package/package_exception.h"
#include "forms/package/property_store.h"
#include "forms/package/zip/file_system.h"
#include "forms/package/zip/hex_strings.h"

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

namespace pkg::zip {

enum RecordSignature : std::uint32_t {
    localHeaderSignature = 0x04034B50,
    centralHeaderSignature = 0x02014B50,
    endRecordSignature = 0x06054B50,
    zip64EndRecordSignature = 0x06064B50,
    zip64LocatorSignature = 0x07064B50,
    dataDescriptorSignature = 0x08074B50,
};

constexpr std::size_t localHeaderSize = 30;
constexpr std::size_t centralHeaderSize = 46;

// What stands in a 32-bit field when the number needs 64 and is found elsewhere.
constexpr std::uint32_t seeZip64 = 0xFFFFFFFF;
constexpr std::uint16_t zip64Version = 45;

constexpr std::uint32_t low32(std::uint64_t number)
{
    return number < seeZip64 ? static_cast<std::uint32_t>(number) : seeZip64;
}

inline std::string readExactly(IPkgFSFile& file, std::uint32_t count, PackageError ifShort)
{
    std::string bytes(count, '\0');
    if (file.read(bytes.data(), count) < count)
        throw PackageIOException(ifShort);
    return bytes;
}

inline std::string readAt(
    IPkgFSFile& file, std::uint64_t position, std::uint32_t count, PackageError ifShort)
{
    if (position > std::numeric_limits<std::int64_t>::max())
        throw PackageIOException(ifShort);
    file.seek(static_cast<std::int64_t>(position));
    return readExactly(file, count, ifShort);
}

inline void writeBytes(IPkgFSFile& file, std::string_view bytes)
{
    file.write(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

inline void seekIfPossible(IPkgFSFile& file, std::uint64_t position)
{
    if (file.isSeekable())
        file.seek(static_cast<std::int64_t>(position));
}

inline std::uint64_t sizeOf(IPkgFSFile& file)
{
    file.seek(0, IPkgFSFile::From::end);
    return file.tell();
}

// The date or time that the store has for the entry, else the one it brings.
inline std::uint16_t storedNumber(const PkgPropertyMgr& properties, std::string_view name,
    PackageProperty id, std::uint16_t otherwise)
{
    const std::string text = properties.getProperty(name, id);
    return text.empty() ? otherwise : fromHex<std::uint16_t>(text);
}

}
