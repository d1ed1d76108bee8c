#include "forms/util/strings/identifiers.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/network_volumes.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/web/url_escape.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/server_answers.h"
#include "pellumo/api/soap.h"
#include "system/network.h"

#include <algorithm>
#include <array>

namespace {

CAS::Text fromASCII(const std::string& text)
{
    return CAS::Text::fromBytes(text.c_str());
}

std::string_view viewOf(std::span<const std::uint8_t> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

int statusMessage(std::int32_t status)
{
    switch (status) {
    case 403:
        return IDS_ERROR_NO_ACCESS_RIGHT;
    case 404:
    case 410:
        return IDS_ERROR_RESOURCE_NOT_FOUND;
    case 500:
        return IDS_ERROR_INTERNAL_SERVER_ERR;
    case 429: // too many requests
    case 502:
    case 503:
        return IDS_ERROR_SERVER_UNAVAILABLE;
    case 1000:
        return IDS_ERROR_FAIL_ACCESS_RESOURCE;
    default:
        return status >= 400 && status <= 499 ? IDS_ERROR_FAIL_ACCESS_RESOURCE
            : status >= 501 && status <= 599  ? IDS_ERROR_FAIL_REACH_SERVER
                                              : -1;
    }
}

}

CAS::Text BytesToHexText(std::span<const std::uint8_t> bytes)
{
    return fromASCII(toHex(viewOf(bytes)));
}

CAS::Text NewUniqueIdText()
{
    UniqueId id;
    PeluSupport.generateUniqueId(&id);
    return fromASCII(toLowerHex(viewOf(id.bytes)));
}

CAS::Text GetPrimaryMACAddressText()
{
    return BytesToHexText(os::primaryHardwareAddress().value_or(std::array<std::uint8_t, 6>{}));
}

CAS::Text HTTPStatusText(std::int32_t status)
{
    constexpr std::int32_t needsLogin = 401, isFull = 507;
    if (status == needsLogin || status == isFull || status == ownDiskIsFull)
        return MakeUIStringTextByKey(std::string{"$$$/Dialogs/ServerStatus/"}
            + (status == needsLogin    ? "Login"
                    : status == isFull ? "Full"
                                       : "OwnDiskIsFull"));
    CAS::Text text = CAS::Text::fromTextHandle(nullptr);
    if (const int message = statusMessage(status); message >= 0)
        text.setFromScriptCode(static_cast<std::int16_t>(message));
    return text;
}

bool GetServerNameFromURL(std::string_view url, CAS::Text& name)
{
    const std::size_t start = url.find("//");
    if (start == url.npos)
        return false;
    std::string_view server = url.substr(start + 2);
    server = server.substr(0, server.find_first_of("/?#\\"));
    server.remove_prefix(server.rfind('@') + 1); // 0 when there is none
    const std::size_t address = server.starts_with('[') ? server.find(']') : 0;
    const std::size_t colon = std::min(server.find(':', address), server.size());
    name = GetHostDisplayName(server.substr(0, colon));
    if (colon + 1 < server.size())
        name.append(fromASCII(std::string(server.substr(colon))));
    return true;
}

CAS::Text GetHostDisplayName(std::string_view host)
{
    CAS::Text name = CAS::Text::fromUTF8(host);
    if (SOAP) {
        CAS::Text shown = CAS::Text::own(SOAP.getHostDisplayName(name.handle()));
        if (!shown.isEmpty())
            return shown;
    }
    return name;
}

bool ConvertSMBURLToPath(CAS::Text& text)
{
    const std::string url = text.utf8();
    if (url.find("smb://") == url.npos)
        return false;
    constexpr std::string_view scheme = "file://";
    const std::string local = MapShareURLToLocalPath(url);
    if (!local.starts_with(scheme))
        return false;
    text.setFromUTF8(*UnescapeURL(local.substr(scheme.size())));
    return true;
}

CAS::Text TextFromMarkedUTF16(std::string_view bytes)
{
    const bool isBigEndian = bytes.starts_with("\xFE\xFF");
    bytes.remove_prefix(std::min<std::size_t>(2, bytes.size()));
    std::u16string units = fromBigEndian(bytes);
    if (!isBigEndian)
        for (char16_t& unit : units)
            unit = static_cast<char16_t>(unit << 8 | unit >> 8);
    CAS::Text text;
    text.setFromUnicode(units);
    return text;
}
