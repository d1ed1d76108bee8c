#include "forms/document/workflow/support/uri.h"

#include "forms/util/web/url_escape.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <cstring>

namespace {

bool isOneOf(char c, const char* characters)
{
    return c && std::strchr(characters, c);
}

bool isUnreserved(char c)
{
    return isASCIILetterOrDigit(c) || isOneOf(c, "-._~");
}

void makeLowerCase(std::string& text, std::size_t start = 0)
{
    std::transform(text.begin() + static_cast<std::ptrdiff_t>(start), text.end(),
        text.begin() + static_cast<std::ptrdiff_t>(start), [](char c) { return toASCIILower(c); });
}

// With every escape in its one form. Nothing for an illegal character, unless it is escaped.
std::optional<std::string> normalizeEscapes(std::string_view text, bool escapesIllegal)
{
    std::string normal;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (const auto byte = readPercentEscape(text.substr(i))) {
            normal += isUnreserved(*byte) ? std::string(1, *byte) : percentEscape(*byte);
            i += 2;
        } else if (isUnreserved(c) || isOneOf(c, "!$&'()*+,;=:@/?#[]")) {
            normal += c;
        } else if (escapesIllegal) {
            normal += percentEscape(c);
        } else {
            return std::nullopt;
        }
    }
    return normal;
}

std::string removeDotSegments(std::string_view path)
{
    std::string result;
    while (!path.empty()) {
        const std::size_t end = std::min(path.find('/', 1), path.size());
        const std::string_view segment = path.substr(0, end);
        const std::string_view name = segment.starts_with('/') ? segment.substr(1) : segment;
        path.remove_prefix(end);
        if (name == "..")
            result.resize(result.rfind('/') == result.npos ? 0 : result.rfind('/'));
        if (name != "." && name != "..")
            result += segment;
        else if (path.empty() && segment.starts_with('/'))
            result += '/';
    }
    return result;
}

// The part behind the mark, which goes with it.
std::optional<std::string> splitAt(std::string& text, char mark)
{
    const std::size_t at = text.find(mark);
    if (at == text.npos)
        return std::nullopt;
    std::string part = text.substr(at + 1);
    text.resize(at);
    return part;
}

}

std::optional<URIReference> URIReference::parse(std::string_view text, bool escapesIllegal)
{
    std::optional<std::string> normal = normalizeEscapes(text, escapesIllegal);
    if (!normal)
        return std::nullopt;
    URIReference parsed;
    std::string& rest = *normal;
    parsed.fragment = splitAt(rest, '#');
    parsed.query = splitAt(rest, '?');
    const std::size_t colon = rest.find(':');
    if (colon != rest.npos && isASCIILetter(rest[0])
        && std::all_of(rest.begin(), rest.begin() + static_cast<std::ptrdiff_t>(colon),
            [](char c) { return isASCIILetterOrDigit(c) || isOneOf(c, "+-."); })) {
        parsed.scheme = rest.substr(0, colon);
        makeLowerCase(*parsed.scheme);
        rest.erase(0, colon + 1);
    }
    if (rest.starts_with("//")) {
        const std::size_t end = std::min(rest.find('/', 2), rest.size());
        parsed.authority = rest.substr(2, end - 2);
        const std::size_t user = parsed.authority->find('@');
        makeLowerCase(*parsed.authority, user == rest.npos ? 0 : user);
        rest.erase(0, end);
    }
    parsed.path = parsed.scheme ? removeDotSegments(rest) : rest;
    return parsed;
}

std::string URIReference::toString() const
{
    // Two slashes would begin an authority.
    const std::string start = authority ? "//" + *authority : path.starts_with("//") ? "/." : "";
    return (scheme ? *scheme + ":" : "") + start + path + (query ? "?" + *query : "")
        + (fragment ? "#" + *fragment : "");
}

std::string URIEscape(std::string_view bytes)
{
    std::string escaped;
    for (const char c : bytes)
        if (isASCIILetterOrDigit(c) || isOneOf(c, "!'()*,-./:_~"))
            escaped += c;
        else
            escaped += lowerPercentEscape(c);
    return escaped;
}

std::optional<std::string> URIUnescape(std::string_view text)
{
    return UnescapeURL(text, false, true);
}

std::string URIAppendPath(std::string url, std::string_view segment)
{
    const std::size_t mark = url.rfind('?');
    const std::string query = mark == url.npos ? "" : url.substr(mark);
    url.resize(url.size() - query.size());
    if (!url.empty() && !url.ends_with('/'))
        url += '/';
    if (segment.starts_with('/'))
        segment.remove_prefix(1);
    return url.append(segment) + query;
}
