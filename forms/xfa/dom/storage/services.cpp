/*
 * Supplies the fallback for services without options and finds the files that a configuration
 * names.
 */
#include "forms/xfa/dom/storage/services.h"

#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

void XFAService::setOption(const xqString& name, const xqString&, bool)
{
    ThrowXFAError(XFAError::unknownOption, {name});
}

std::optional<xqFileId> XFAUriPath::resolve(const xqString& name) const
{
    if (name.isEmpty())
        return std::nullopt;
    xqFileId file(name);
    // An absolute name skips both folders. A relative one that neither holds is finally resolved
    // by itself, so the order decides between files of the same name.
    for (const xqString& path : {firstPath, secondPath})
        if (file.isRelative() && !path.isEmpty())
            if (const xqFileId found = xqFileId::inFolder(name, path); found.exists())
                return found;
    file.resolveFullName();
    return file.exists() ? std::optional(file) : std::nullopt;
}
