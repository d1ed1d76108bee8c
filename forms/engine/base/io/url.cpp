/*
 * Takes addresses apart, puts them together again and turns file addresses into local paths.
 * ParseUrl does the splitting for the others; NormalizeUrl lets the protocol of the scheme decide
 * on the path. For a file address CutFileUrl gives the path without its root, and RestoreRoot then
 * makes it a full one.
 */
#include "forms/engine/base/io/url.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/protocol.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr std::string_view suffix = "://";

bool startsWithNoCase(const xqString& text, std::string_view start)
{
    return text.compareNoCase(start, start.size()) == 0;
}

}

UrlParts ParseUrl(const xqString& url)
{
    UrlParts parts;
    xqString rest = url;
    if (const auto end = url.find(suffix)) {
        parts.scheme = url.substring(0, *end);
        rest = url.substring(*end + suffix.size());
        // The path is cut off first, so an "@" or ":" in it can't be taken for that of a user or
        // port.
        if (const auto slash = rest.findChar('/')) {
            parts.path = rest.substring(*slash + 1);
            rest.truncate(*slash);
        }
    } else if (const auto colon = url.findChar(':')) {
        parts.scheme = url.substring(0, *colon);
        rest = url.substring(*colon + 1);
    }
    // This also serves addresses without slashes: "mailto:me@host" has the user "me" and the host
    // "host".
    if (const auto at = rest.findChar('@')) {
        parts.user = rest.substring(0, *at);
        rest.remove(0, *at + 1);
        if (const auto colon = parts.user.findChar(':')) {
            parts.password = parts.user.substring(*colon + 1);
            parts.user.truncate(*colon);
        }
    }
    // The colons of an address in brackets are its own.
    if (const auto colon = rest.findChar(':', rest.findChar(']').value_or(0))) {
        parts.port = rest.substring(*colon + 1);
        rest.truncate(*colon);
    }
    parts.host = rest;
    return parts;
}

xqString ComposeUrl(
    const xqString& scheme, const xqString& host, const xqString& port, const xqString& path)
{
    constexpr std::string_view withSlashes[]
        = {"file", "ftp", "ftps", "gopher", "http", "https", "ldap", "nntp", "telnet"};
    // A scheme outside this list gets a colon alone.
    const bool hasSlashes = std::ranges::any_of(
        withSlashes, [&](std::string_view name) { return scheme.compareNoCase(name) == 0; });
    xqString url = scheme;
    url.append(hasSlashes ? suffix : ":").append(host);
    if (!port.isEmpty())
        url.append(":").append(port);
    if (!path.isEmpty())
        url.append("/").append(path);
    return url;
}

xqString NormalizeUrl(const xqString& url)
{
    const UrlParts parts = ParseUrl(url);
    xqProtocol* protocol = LookupProtocol(parts.scheme);
    if (!protocol)
        ThrowEngineError(EngineError::unknownProtocol);
    if (protocol->isCanonical(url))
        return url;
    const xqString path = protocol->mapPath(parts.path);
    // An unchanged path returns the address as it came, which keeps its user and password;
    // ComposeUrl would drop them.
    return path == parts.path ? url : ComposeUrl(parts.scheme, parts.host, parts.port, path);
}

bool IsFileUrl(const xqString& url)
{
    return startsWithNoCase(url, "file:/");
}

xqString CutFileUrl(const xqString& url)
{
    constexpr std::string_view local = "file:///";
    constexpr std::string_view withHost = "file://";
    xqString path;
    if (startsWithNoCase(url, local)) {
        path = url.substring(local.size());
    } else if (startsWithNoCase(url, withHost)) {
        const auto slash = url.findChar('/', withHost.size());
        if (!slash)
            ThrowEngineError(EngineError::cannotReadFile);
        const xqString host = ParseUrl(url).host;
        if (!host.isEmpty() && host != "localhost")
            return {};
        path = url.substring(*slash + 1);
    } else {
        path = url.substring(std::string_view("file:/").size());
    }
    // Old file addresses write the colon of a drive as a bar.
    if (path.length() > 1 && path.view()[1] == '|')
        path.setCharAt(':', 1);
    return path;
}

xqString RestoreRoot(const xqString& path)
{
    // "tmp/f.xml" becomes "/tmp/f.xml", while "C:/f.xml", a path that has its slash and an empty
    // one stay as they are.
    const bool hasDrive = path.length() > 1 && path.view()[1] == ':';
    return path.isEmpty() || hasDrive || path.view()[0] == '/' ? path : ConcatStrings("/"_xq, path);
}
