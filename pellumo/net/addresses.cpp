#include "pellumo/net/addresses.h"

#include "pellumo/api/ascii.h"
#include "pellumo/net/curl_library.h"

#include <algorithm>
#include <cctype>
#include <memory>

namespace pellumo::net {
namespace {

std::string inLowerCase(std::string_view text)
{
    std::string lower{text};
    for (char& c : lower)
        c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    return lower;
}

// Browsers read a backslash as a slash and the library doesn't: escaped, it is one for neither.
std::string escaped(std::string_view address)
{
    std::string result;
    for (const char c : address)
        if (c > ' ' && c < 0x7F && c != '\\')
            result += c;
        else
            result += percentEscape(c);
    return result;
}

class ParsedAddress {
public:
    // One that is relative starts from the one that was set before.
    bool set(const std::string& address)
    {
        return curl().url_set(
                   url_.get(), CURLUPART_URL, escaped(address).c_str(), CURLU_NON_SUPPORT_SCHEME)
            == CURLUE_OK;
    }

    std::string get(CURLUPart part, unsigned flags = 0) const
    {
        char* text = nullptr;
        curl().url_get(url_.get(), part, &text, flags);
        const std::unique_ptr<char, void (*)(void*)> owned{text, curl().free};
        return text ? text : "";
    }

private:
    std::unique_ptr<CURLU, void (*)(CURLU*)> url_{curl().url(), curl().url_cleanup};
};

}

bool hasScheme(std::string_view address)
{
    const std::size_t colon = address.find(':');
    return colon != address.npos && std::isalpha(static_cast<unsigned char>(address[0]))
        && std::ranges::all_of(address.substr(0, colon),
            [](unsigned char c) { return std::isalnum(c) || c == '+' || c == '-' || c == '.'; });
}

bool isWebAddress(std::string_view address)
{
    const std::string start = inLowerCase(address.substr(0, 6));
    return start.starts_with("http:") || start == "https:";
}

std::optional<std::string> resolveAddress(const std::string& base, const std::string& address)
{
    if (hasScheme(address))
        return escaped(address);
    ParsedAddress parsed;
    if (!hasScheme(base) || !parsed.set(base))
        return std::nullopt;
    // The library would drop the last part of the path for these.
    if (address.empty() || address.starts_with('#'))
        return escaped(base.substr(0, base.find('#')) + address);
    return parsed.set(address) ? std::optional{parsed.get(CURLUPART_URL)} : std::nullopt;
}

std::string originOf(const std::string& address)
{
    if (!isWebAddress(address))
        return {};
    ParsedAddress parsed;
    if (!parsed.set(address))
        return {};
    const std::string port = parsed.get(CURLUPART_PORT, CURLU_NO_DEFAULT_PORT);
    return inLowerCase(parsed.get(CURLUPART_SCHEME) + "://" + parsed.get(CURLUPART_HOST))
        + (port.empty() ? "" : ":" + port);
}

std::optional<std::pair<std::string, std::string>> loginIn(const std::string& address)
{
    ParsedAddress parsed;
    if (!isWebAddress(address) || !parsed.set(address))
        return std::nullopt;
    std::pair login{parsed.get(CURLUPART_USER, CURLU_URLDECODE),
        parsed.get(CURLUPART_PASSWORD, CURLU_URLDECODE)};
    return login.second.empty() ? std::nullopt : std::optional{std::move(login)};
}

}
