#include "forms/package/zip/extra_fields.h"

#include "forms/package/zip/hex_strings.h"
#include "forms/package/zip/little_endian.h"
#include "pellumo/api/ascii.h"

namespace pkg::zip {
namespace {

constexpr std::string_view packageMark = "ZPIT";
constexpr std::size_t clientDataSize = 8;

}

bool nextExtraField(std::string_view& extra, std::uint16_t& id, std::string_view& data)
{
    if (extra.size() < 4)
        return false;
    NumberReader reader(extra);
    reader.next(id);
    const auto size = reader.next<std::uint16_t>();
    if (size > reader.rest().size())
        return false;
    data = reader.rest().substr(0, size);
    extra = reader.rest().substr(size);
    return true;
}

void appendExtraField(std::string& extra, std::uint16_t id, std::string_view data)
{
    append(extra, id);
    append(extra, static_cast<std::uint16_t>(data.size()));
    extra += data;
}

std::string clientDataOf(std::uint16_t id, std::string_view data)
{
    const bool isOurs = id == packageField && data.starts_with(packageMark)
        && data.size() >= packageMark.size() + clientDataSize;
    return isOurs ? ::toHex(data.substr(packageMark.size(), clientDataSize)) : std::string();
}

std::string packageFieldFrom(std::string_view storedClientData)
{
    std::string field;
    if (storedClientData.empty())
        return field;
    std::string data = hexToBytes(storedClientData);
    data.resize(clientDataSize);
    appendExtraField(field, packageField, std::string(packageMark) + data);
    return field;
}

}
