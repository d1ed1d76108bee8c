/*
 * Works out where a referenced document lies, and loads it within limits. A caller takes the
 * folder of the referring document from GetFolderOfLocation, combines it with the reference in
 * ResolveLocation, and passes the result to ReferencedDocuments::load. One ReferencedDocuments
 * object has to serve a whole load, because it holds the count of requests. SplitQName is
 * separate, and parts a prefix from a local name.
 */
#include "forms/engine/schema/referenced_documents.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <filesystem>

namespace {

constexpr std::size_t npos = std::string_view::npos;

// The length of scheme and server; 0 for a path.
std::size_t originLength(std::string_view location)
{
    const std::size_t scheme = location.find("://");
    return scheme == npos ? 0 : std::min(location.find('/', scheme + 3), location.size());
}

// Else two documents that name each other by way of ".." would have ever new names.
xqString withoutDots(const std::string& location)
{
    const std::size_t start = originLength(location);
    const std::size_t end = std::min(location.find('?', start), location.size());
    const std::string path = location.substr(start, end - start);
    if (path.find("./") == npos)
        return xqString(location);
    return xqString(location.substr(0, start)
        + std::filesystem::path(path).lexically_normal().string() + location.substr(end));
}

}

xqString GetFolderOfLocation(const xqString& location)
{
    const std::size_t origin = originLength(location);
    // Cut at the query only if there is a server, so that a slash in the query isn't taken for the
    // last separator. In a plain path "?" is left alone.
    const std::string_view name
        = location.view().substr(0, origin ? location.view().find('?') : npos);
    const std::size_t separator = name.rfind(name.find('/') != npos ? '/' : '\\');
    return xqString(separator != npos && separator < origin ? name : name.substr(0, separator + 1));
}

xqString ResolveLocation(const xqString& location, const xqString& givenFolder)
{
    std::string folder(givenFolder.view());
    if (originLength(location))
        folder.clear();
    else if (location.view().starts_with('/'))
        folder.resize(originLength(folder));
    else if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\'))
        folder += '/';
    return withoutDots(folder.append(location.view()));
}

xqDocument ReferencedDocuments::load(const xqString& location, const xqString& referringFolder)
{
    const xqFileId file(location);
    const bool isFromLocalFile = !referringFolder.isEmpty() && xqFileId(referringFolder).isLocal();
    // Counted before the permission is asked, so refused requests use up the limit, too.
    if (++count_ > maxReferencedDocuments || !MayReadReference(file, isFromLocalFile))
        return nullptr;
    xqStreamFile stream(file, {});
    return LoadSelfContainedXML(stream);
}

xqDocument LoadSelfContainedXML(xqStreamFile& stream)
try {
    return LoadXML(stream, {.refusesReferences = true});
} catch (const xqExFull& error) {
    // Only malformed XML becomes null; other errors go on to the caller.
    if (error.getFirstMessageId() != XMLError::malformed)
        throw;
    return nullptr;
}

QualifiedName SplitQName(xqAtom name)
{
    // "a:b:c" gives the prefix "a" and the local name "b:c".
    const std::size_t colon = name.view().find(':');
    if (colon == npos)
        return {{}, name};
    return {InternAtom(name.view().substr(0, colon)), InternAtom(name.view().substr(colon + 1))};
}
