/*
 * Splits URLs into their parts and builds resolving, the origin check and comparison on that
 * parser. The parts are views, so the string given to the parser must outlive them. Query and
 * fragment keep their leading "?" and "#", which lets a URL be put together again by plain
 * joining. Comparison evens out file URLs, parses both sides and checks the parts chosen by the
 * flags; paths come last, because their result can also say which one lies below the other.
 */
#include "forms/util/web/url.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <arpa/inet.h>
#include <charconv>
#include <cstdio>
#include <strings.h>

namespace {

// A colon ends a scheme only when nothing but these stands before it, so "a/b:c" has no scheme.
constexpr std::string_view schemeCharacters
    = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789+-.";

constexpr struct {
    std::string_view name;
    ParsedURL::Kind kind;
    // What a URL without a port of its own gets; 0 where the table gives none.
    std::int32_t port;
} schemes[] = {{"http", ParsedURL::http, 80}, {"https", ParsedURL::https, 443},
    {"file", ParsedURL::file, 0}, {"ftp", ParsedURL::ftp, 21}, {"smb", ParsedURL::smb, 0},
    {"javascript", ParsedURL::javascript, 0}};

bool CompareURLPart(std::string_view a, std::string_view b, bool ignoreCase)
{
    // The sizes are compared first, which keeps strncasecmp() inside both views.
    return a.size() == b.size()
        && (a == b || (ignoreCase && strncasecmp(a.data(), b.data(), a.size()) == 0));
}

bool startsWithNoCase(std::string_view text, std::string_view start)
{
    return CompareURLPart(text.substr(0, start.size()), start, true);
}

// Splits the text at the first of the characters; the second part begins with it.
std::string_view cutBefore(std::string_view& text, const char* characters)
{
    // When none of the characters occurs, the text stays whole and the second part is empty.
    const std::size_t at = std::min(text.find_first_of(characters), text.size());
    const std::string_view rest = text.substr(at);
    text = text.substr(0, at);
    return rest;
}

// Makes a path of what follows "file:". "///a/b" gives "/a/b", "//C|/x" gives "/C|/x" and
// "//localhost/x" gives "/x". "//server/x" is returned whole, so a server name remains part of the
// path.
std::string_view pathOfFileURL(std::string_view rest)
{
    if (!rest.starts_with("//"))
        return rest;
    // Exactly five slashes lose two, and "/////server/x" ends up as "/server/x".
    if (rest.starts_with("/////") && !rest.starts_with("//////"))
        rest.remove_prefix(2);
    const std::string_view text = rest.substr(2);
    const std::size_t slash = text.find('/');
    if (slash == text.npos || slash == 0)
        return text;
    if (text[slash - 1] == '|')
        return rest.substr(1);
    if (slash == 9 && startsWithNoCase(text, "localhost"))
        return text.substr(slash);
    return rest;
}

bool parsePort(std::string_view digits, std::int32_t& port)
{
    // A colon with nothing behind it keeps the port of the scheme, which is already in `port`.
    if (digits.empty())
        return true;
    // The width sets the upper limit: 65536 makes from_chars() report an error. Digits followed by
    // something else, as in "80x", fail because `end` stops short.
    std::uint16_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    port = number;
    return error == std::errc() && end == digits.data() + digits.size();
}

// False when the brackets around an address don't match.
bool stripBrackets(ParsedURL& url)
{
    for (const auto& [open, close] : {std::pair{"[", "]"}, {"%5B", "%5D"}}) {
        const std::size_t length = std::string_view(open).size();
        if (!startsWithNoCase(url.host, open))
            continue;
        // The host must have room for both brackets, and the closing one must be of the same kind
        // as the opening one.
        url.bracketedHost = url.host.size() >= 2 * length
            && startsWithNoCase(url.host.substr(url.host.size() - length), close);
        if (!url.bracketedHost)
            return false;
        url.host = url.host.substr(length, url.host.size() - 2 * length);
    }
    return true;
}

// Where the search for the colon of a port may begin, since an address in brackets has colons
// itself: 4 for "[::1]:80" and 0 for a host without brackets. The result is npos when the closing
// bracket is missing.
std::size_t endOfAddress(std::string_view host)
{
    if (host.starts_with('['))
        return host.find(']');
    if (!startsWithNoCase(host, "%5B"))
        return 0;
    for (std::size_t i = 0; i + 3 <= host.size(); ++i)
        if (startsWithNoCase(host.substr(i), "%5D"))
            return i;
    return host.npos;
}

bool parseAuthority(ParsedURL& url)
{
    // No reader of URLs should find another host in it than this one does.
    const auto isUnsafe = [](char c) { return c == '\\' || c == '#' || (c >= 0 && c <= ' '); };
    if (std::any_of(url.authority.begin(), url.authority.end(), isUnsafe))
        return false;
    url.host = url.authority;
    // The last "@" divides, so the part before it may contain others.
    if (const std::size_t at = url.authority.rfind('@'); at != url.authority.npos) {
        url.user = url.authority.substr(0, at);
        // Leaves the name in `user` and returns the password with its colon, which the next line
        // drops if there is one.
        url.password = cutBefore(url.user, ":");
        url.password.remove_prefix(std::min<std::size_t>(1, url.password.size()));
        url.host = url.authority.substr(at + 1);
    }
    const std::size_t address = endOfAddress(url.host);
    if (address == url.host.npos)
        return false;
    if (const std::size_t colon = url.host.find(':', address); colon != url.host.npos) {
        if (!parsePort(url.host.substr(colon + 1), url.port))
            return false;
        url.host = url.host.substr(0, colon);
    }
    // Brackets are looked at after the port is gone, because the closing one must be the last
    // thing in the host. Only schemes outside the table may have an empty host.
    return (!url.host.empty() || url.kind == ParsedURL::other) && stripBrackets(url);
}

bool comparePart(std::string_view a, std::string_view b, std::uint32_t flags, std::uint32_t part,
    std::uint32_t ignoreCase)
{
    // A part that the flags don't ask for counts as equal.
    return !(flags & part) || CompareURLPart(a, b, flags & ignoreCase);
}

bool sameHost(const ParsedURL& a, const ParsedURL& b)
{
    if (a.bracketedHost != b.bracketedHost)
        return false;
    if (!a.bracketedHost)
        return CompareURLPart(a.host, b.host, true);
    // Addresses are compared written out in full, so "::1" equals "0:0:0:0:0:0:0:1". One that
    // cannot be read equals nothing, not even itself.
    const std::string address = ExpandIPv6Host(a.host);
    return !address.empty() && address == ExpandIPv6Host(b.host);
}

URLComparison comparePaths(const ParsedURL& a, const ParsedURL& b, std::uint32_t flags)
{
    const bool ignoreCase = flags & ignorePathCase, lowerEscapes = flags & ignoreEscapeCase;
    const std::string first = NormalizeURLPath(std::string(a.path), lowerEscapes);
    const std::string second = NormalizeURLPath(std::string(b.path), lowerEscapes);
    if (CompareURLPart(first, second, ignoreCase))
        return URLComparison::equal;
    const auto folder = [](std::string_view path) {
        // Up to and including the last slash. A path without a slash is taken whole, and for an
        // empty one both sums wrap around to 0.
        return path.substr(0, std::min(path.rfind('/'), path.size() - 1) + 1);
    };
    const std::string_view firstFolder = folder(first), secondFolder = folder(second);
    // Folders with a slash at the end cannot match halfway through a name. "/a/b" and "/a/c/d"
    // compare "/a/" with "/a/c/": the shared start is equal and the second is longer, so it lies
    // below.
    const std::size_t common = std::min(firstFolder.size(), secondFolder.size());
    if (!CompareURLPart(firstFolder.substr(0, common), secondFolder.substr(0, common), ignoreCase))
        return URLComparison::different;
    return firstFolder.size() < secondFolder.size() ? URLComparison::secondIsBelow
        : firstFolder.size() > secondFolder.size()  ? URLComparison::firstIsBelow
                                                    : URLComparison::sameFolder;
}

}

URLError ParseURL(const char* url, ParsedURL& parsed)
{
    parsed = {};
    if (!url)
        return urlMissing;
    std::string_view rest = url;
    const std::string_view whole = rest;
    // Cut off before all else, so that a ":", "/" or "?" in the fragment divides nothing.
    parsed.fragment = cutBefore(rest, "#");

    parsed.kind = ParsedURL::relative;
    if (const std::size_t colon = rest.find_first_not_of(schemeCharacters);
        colon != rest.npos && rest[colon] == ':') {
        parsed.scheme = rest.substr(0, colon);
        rest.remove_prefix(colon + 1);
        if (!parsed.scheme.empty())
            parsed.kind = ParsedURL::other;
        for (const auto& scheme : schemes)
            if (CompareURLPart(parsed.scheme, scheme.name, true)) {
                parsed.kind = scheme.kind;
                parsed.port = scheme.port;
            }
    }
    if (whole.find_first_of("<>") != whole.npos)
        return urlMalformed;

    // No authority is split off a file URL; its host stays empty.
    if (parsed.kind == ParsedURL::file) {
        if (rest.empty())
            return urlMalformed;
        rest = pathOfFileURL(rest);
    } else if (rest.starts_with("//")) {
        parsed.authority = rest.substr(2);
        rest = cutBefore(parsed.authority, "/?");
        // A fragment right behind the host is no part of a URL that servers see.
        if ((rest.empty() && !parsed.fragment.empty()) || !parseAuthority(parsed))
            return urlMalformed;
    } else if (parsed.kind != ParsedURL::other && parsed.kind != ParsedURL::javascript) {
        // "http:a/b" lacks the two slashes and is read as the relative path "a/b", so the scheme
        // and port found above are dropped again.
        parsed.kind = ParsedURL::relative;
        parsed.scheme = {};
        parsed.port = 0;
    }
    parsed.query = cutBefore(rest, "?");
    parsed.path = rest;
    return urlOk;
}

std::string ResolveURL(const char* documentURL, const char* reference)
{
    ParsedURL base, target;
    // A reference with a scheme of its own goes back unchanged, as does one where either URL
    // cannot be parsed. Null becomes an empty string.
    if (ParseURL(reference, target) != urlOk || target.kind != ParsedURL::relative
        || ParseURL(documentURL, base) != urlOk)
        return reference ? reference : "";
    const auto join = [](auto... parts) { return (std::string() + ... + std::string(parts)); };
    const std::string scheme = join(base.scheme, base.scheme.empty() ? "" : ":");
    if (!target.authority.empty())
        return join(scheme, "//", target.authority, target.path, target.query, target.fragment);

    std::string path(target.path);
    std::string_view query = target.query;
    // "?q" keeps the path of the document and replaces its query; "#f" keeps both.
    if (path.empty()) {
        path = base.path;
        if (query.empty())
            query = base.query;
    } else if (!path.starts_with('/')) {
        // With the document at "/a/b.html", the reference "c" becomes "/a/c".
        const std::size_t folder = base.path.rfind('/') + 1; // 0 when there is none
        path.insert(0, folder == 0 ? "/" : base.path.substr(0, folder));
    }
    const bool hasAuthority = !base.authority.empty() || base.kind == ParsedURL::file;
    return join(scheme, hasAuthority ? "//" : "", base.authority, NormalizeURLPath(path, false),
        query, target.fragment);
}

bool IsSameOrigin(const char* documentURL, const char* reference)
{
    return CompareURLs(ResolveURL(documentURL, reference).c_str(), documentURL,
               compareScheme | compareHost | comparePort)
        == URLComparison::equal;
}

URLComparison CompareURLs(
    const char* first, const char* second, std::uint32_t flags, URLError* error)
{
    // `a` and `b` point into these copies, which must therefore stay alive to the end. Null is
    // handed on as null below, so that it is reported as missing and not parsed as an empty URL.
    const std::string firstCopy = NormalizeFileURL(first ? first : "");
    const std::string secondCopy = NormalizeFileURL(second ? second : "");
    ParsedURL a, b;
    URLError result = ParseURL(first ? firstCopy.c_str() : nullptr, a);
    // The second URL is parsed only if the first succeeded, so the first error is the one
    // reported.
    if (result == urlOk)
        result = ParseURL(second ? secondCopy.c_str() : nullptr, b);
    if (error)
        *error = result;
    if (result != urlOk)
        return URLComparison::failed;

    const bool same = (!(flags & compareScheme) || a.kind == b.kind)
        && (!(flags & compareHost) || sameHost(a, b))
        && (!(flags & comparePort) || a.port == b.port)
        && comparePart(a.user, b.user, flags, compareUser, ignoreUserCase)
        && comparePart(a.password, b.password, flags, comparePassword, ignorePasswordCase)
        && comparePart(a.query, b.query, flags, compareQuery, ignoreQueryCase);
    if (!same)
        return URLComparison::different;
    return flags & comparePath ? comparePaths(a, b, flags) : URLComparison::equal;
}

std::string NormalizeFileURL(std::string url)
{
    if (startsWithNoCase(url, "file://")) {
        if (url.size() > 8 && url[8] == ':')
            url[8] = '|';
        std::replace(url.begin(), url.end(), '\\', '/');
    }
    return url;
}

std::string NormalizeURLPath(std::string path, bool lowerCaseEscapes)
{
    // Only the two digits of an escape change, so "%2F" and "%2f" compare equal while other
    // letters keep their case.
    for (std::size_t i = 0; lowerCaseEscapes && i + 2 < path.size(); ++i)
        if (readPercentEscape(std::string_view(path).substr(i))) {
            path[i + 1] |= 0x20; // digits have that bit already
            path[i + 2] |= 0x20;
        }

    const bool isAbsolute = path.starts_with('/');
    std::string normal = isAbsolute ? "/" : "";
    std::string_view rest = path;
    rest.remove_prefix(isAbsolute);
    while (!rest.empty()) {
        const std::size_t slash = rest.find('/');
        const std::string_view segment = rest.substr(0, slash);
        const bool isLast = slash == rest.npos;
        rest.remove_prefix(isLast ? rest.size() : slash + 1);
        // For "/a/b/../c", `normal` is "/a/b/" here and is cut back to "/a/", which gives "/a/c".
        // At the top there is nothing to cut: "/.." stays "/", and "../x" becomes "x".
        if (segment == "..") {
            // `normal` ends behind a slash here, or is empty.
            const std::size_t parent
                = normal.size() > 1 ? normal.rfind('/', normal.size() - 2) + 1 : isAbsolute;
            normal.resize(parent);
        } else if (segment != ".") {
            normal.append(segment).append(isLast ? "" : "/");
        }
    }
    return normal;
}

std::string ExpandIPv6Host(std::string_view host)
{
    in6_addr address;
    // Whatever is no IPv6 address gives an empty string, which callers must not take for a match.
    if (inet_pton(AF_INET6, std::string(host).c_str(), &address) != 1)
        return {};
    std::string groups;
    for (int i = 0; i < 16; i += 2) {
        // Room for a colon, four digits and the closing zero. Eight such groups, the first without
        // its colon, make up the address.
        char group[6];
        std::snprintf(group, sizeof group, i ? ":%02x%02x" : "%02x%02x", address.s6_addr[i],
            address.s6_addr[i + 1]);
        groups += group;
    }
    return groups;
}
