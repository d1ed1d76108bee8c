/*
 * Converts between raw URL bytes, percent escapes and Latin-1. EscapeURL and UnescapeURL both use
 * readPercentEscape to see whether an escape starts at the current byte, so text that is already
 * escaped passes through EscapeURL unchanged. The two CAS::Text functions start from UTF-8 and
 * choose between the converters.
 */
#include "forms/util/web/url_escape.h"

#include "forms/host/values/text.h"
#include "pellumo/api/ascii.h"

#include <bit>

namespace {

bool needsEscape(char c, URLEscape set)
{
    if (set == URLEscape::minimal)
        return c == ' ' || c == '#' || c == '%';
    if (c == '#')
        return set == URLEscape::full;
    // Where char is signed, bytes from 0x80 on are negative, so the first test catches them along
    // with the controls and the space.
    return c <= ' ' || c == 0x7F
        || std::string_view("\"%<>\\^`{}~").find(c) != std::string_view::npos;
}

// True for characters below U+0100, in two bytes at most.
bool fitsLatin1(std::string_view utf8)
{
    for (std::size_t i = 0; i < utf8.size(); ++i) {
        const auto byte = static_cast<unsigned char>(utf8[i]);
        // Lead bytes up to 0xC3 reach U+00FF at most. The ++i steps over the second byte and also
        // refuses a pair that is cut off at the end.
        if (byte >= 0x80 && (byte < 0xC0 || byte > 0xC3 || ++i == utf8.size()))
            return false;
    }
    return true;
}

}

std::string EscapeURL(std::string_view bytes, URLEscape set)
{
    std::string escaped;
    escaped.reserve(bytes.size());
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        const char c = bytes[i];
        if (!needsEscape(c, set) || readPercentEscape(bytes.substr(i)))
            escaped += c;
        else
            escaped += percentEscape(c);
    }
    return escaped;
}

std::optional<std::string> UnescapeURL(std::string_view escaped, bool keepASCII, bool strict)
{
    std::string bytes;
    bytes.reserve(escaped.size());
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        if (const auto byte = readPercentEscape(escaped.substr(i))) {
            // With keepASCII an escape such as "%41" falls through: its "%" is copied below and
            // its digits in the next two rounds.
            if (!keepASCII || *byte & 0x80) {
                bytes += *byte;
                i += 2;
                continue;
            }
        } else if (strict && escaped[i] == '%') {
            return std::nullopt;
        }
        bytes += escaped[i];
    }
    return bytes;
}

std::string TextToURLBytes(const CAS::Text& text)
{
    const std::string utf8 = text.utf8();
    return fitsLatin1(utf8) ? UTF8ToLatin1(utf8) : EscapeURL(utf8, URLEscape::keepFragment);
}

std::string TextToEscapedURL(const CAS::Text& text)
{
    return EscapeURL(text.utf8());
}

std::string UTF8ToLatin1(std::string_view utf8)
{
    std::string latin1;
    while (!utf8.empty()) {
        const auto lead = static_cast<unsigned char>(utf8[0]);
        // The leading one bits give the length: 0xC3 is 11000011, so 2. A stray continuation byte
        // gives 1 and is refused.
        const int length = lead < 0x80 ? 1 : std::countl_one(lead);
        if ((lead >= 0x80 && length == 1) || length > 6
            || utf8.size() < static_cast<std::size_t>(length))
            break;
        // For C3 A9 the mask is 0x7F >> 2 = 0x1F, which leaves 3; then 3 << 6 | 0x29 is 0xE9.
        unsigned character = lead < 0x80 ? lead : lead & (0x7F >> length);
        for (const char c : utf8.substr(1, length - 1)) {
            if ((c & 0xC0) != 0x80)
                return latin1;
            character = character << 6 | (c & 0x3F);
        }
        latin1 += static_cast<char>(character);
        utf8.remove_prefix(length);
    }
    return latin1;
}
