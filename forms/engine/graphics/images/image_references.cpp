/*
 * Turns the name that a form gives for an image into a file or address that can be opened, and
 * reads it. A relative name is tried in the search folders, at the base, at the secondary base and
 * finally as it stands; the first hit wins. Local candidates must be permitted and exist, while a
 * base that is an address is taken without a look at what is there. Both read functions go through
 * resolveReference, so the same permission holds for them.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/io/url.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/image_store.h"

// Where the images are that forms refer to.

namespace {

xqString asFolder(const xqString& name)
{
    // An empty name stays empty; with a separator it would become the root folder.
    const bool isComplete = name.isEmpty() || name.lastChar() == '/' || name.lastChar() == '\\';
    return isComplete ? name : ConcatStrings(name, "/");
}

xqString normaliseUrlSeparators(const xqString& text)
{
    const auto startsWith
        = [&](std::string_view start) { return text.compareNoCase(start, start.size()) == 0; };
    // Only addresses are changed, https among them. In other names a backslash may belong to a
    // local path and stays.
    return startsWith("http") || startsWith("repository:") ? xqString(text).replaceAll("\\", "/")
                                                           : text;
}

// Takes "/./" and "/name/../" out of the path of an address, never more than the path has.
xqString normaliseDotSegments(const xqString& url)
{
    const std::string_view text = url;
    const std::size_t scheme = text.find("://");
    const std::size_t root
        = std::min(text.find('/', scheme == text.npos ? 0 : scheme + 3), text.size());
    std::string result(text.substr(0, root));
    bool climbs = true; // until there is nothing to climb from
    for (std::size_t start = root, end; start < text.size(); start = end) {
        // A segment takes its leading slash along, and the next one starts at the slash where it
        // ends. A "/." or "/.." at the very end is kept, as no slash follows it.
        end = std::min(text.find('/', start + 1), text.size());
        const std::string_view segment = text.substr(start, end - start);
        if (segment == "/." && end < text.size())
            continue;
        if (segment == "/.." && end < text.size() && climbs) {
            const std::size_t parent = result.rfind('/');
            climbs = parent != result.npos && parent >= root && parent + 1 < result.size();
            if (climbs) {
                result.resize(parent);
                continue;
            }
        }
        result += segment;
    }
    return xqString(result);
}

// Takes a copy, because resolving the full name changes the object.
xqString fullNameOf(xqFileId file)
{
    file.resolveFullName();
    return normaliseUrlSeparators(file.getName());
}

}

xqString xqGfxImageStore::resolveReference(
    const xqString& href, const std::vector<xqFileId>& searchPaths)
{
    xqString name = href;
    // Has to come before the test for a relative name, which should see the drive with its colon.
    if (const auto bar = name.findChar('|')) // of "C|/x.png"
        name.setCharAt(':', *bar);
    if (const xqFileId file(name); file.isRelative()) {
        // A hit returns at once and skips the permission check at the end, which isAvailable has
        // already made.
        for (const xqFileId& folder : searchPaths)
            if (const xqFileId found(ConcatStrings(asFolder(folder.getName()), name));
                isAvailable(found))
                return fullNameOf(found);
        std::optional<xqString> location = resolveAgainstBase(basePath_, name);
        if (!location)
            location = resolveAgainstBase(secondaryBase, name);
        if (!location && isAvailable(file))
            location = fullNameOf(file);
        name = location.value_or(xqString());
    }
    const xqFileId file(name);
    // Forbidden and missing files raise the same message, with the name as the form wrote it, so a
    // form can't find out which local files exist.
    if (name.isEmpty() || !isAllowed(file))
        ThrowEngineMessage(xqMessage(ImageError::imageMissing, href));
    return !file.isLocal() && LookupProtocol(name) ? NormalizeUrl(name) : name;
}

// The base gets a separator at its end. What an address leads to is only known when it is opened.
std::optional<xqString> xqGfxImageStore::resolveAgainstBase(
    xqString& base, const xqString& name) const
{
    if (base.isEmpty())
        return std::nullopt;
    // Changes the caller's base for good, through the reference, so this store's later uses of it
    // see the separator too.
    base = asFolder(base);
    const xqString location = normaliseUrlSeparators(ConcatStrings(base, name));
    // An address as base always gives a location, so nothing after it in the order is tried, not
    // even the secondary base.
    if (!xqFileId(base).getProtocol().isEmpty())
        return normaliseDotSegments(location);
    return isAvailable(xqFileId(location)) ? std::optional(location) : std::nullopt;
}

std::string xqGfxImageStore::readReferenceBytes(
    const xqString& href, const std::vector<xqFileId>& searchPaths)
{
    return xqStreamFile(xqFileId(resolveReference(href, searchPaths)), {}).readRest();
}

xqString xqGfxImageStore::readReferenceAsBase64(
    const xqString& href, const std::vector<xqFileId>& searchPaths)
{
    xqStreamFile stream(xqFileId(resolveReference(href, searchPaths)), {});
    // Must be in place before the first read, so that all of the text passes through it.
    stream.pushTransformer(makeBase64StreamTransformer());
    xqString text;
    stream.readAllText(text);
    return text;
}
