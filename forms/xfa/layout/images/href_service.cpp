/*
 * Reads where a form's relative references start from its configuration, once at construction, and
 * keeps the results unchanged for as long as the service lives.
 */
#include "forms/xfa/layout/images/href_service.h"

#include "forms/xfa/dom/queries/node_paths.h"

namespace {

// Text is read only from a node with exactly one child; a null configuration or nothing found
// gives an empty text.
xqString settingOf(const XFANode& common, const char* expression)
{
    const XFATree found
        = common ? common->resolveNode(xqString(expression), {.peekOnly = true}) : nullptr;
    const XFANode node = castObject<XFANodeImpl>(found.get());
    return node && node->getChildCount() == 1 ? PeekXFAText(node) : xqString::getEmpty();
}

}

xqString GetTemplateBase(const XFANode& common)
{
    return settingOf(common, "template.base");
}

xqString GetTemplateUri(const XFANode& common)
{
    xqFileId file(settingOf(common, "template.uri"));
    if (file.isEmpty())
        return xqString::getEmpty();
    // Dropping the file name leaves the folder.
    file.setFileName(xqString::getEmpty());
    return file.getNormalizedName();
}

XFAHrefService::XFAHrefService(const XFANode& common)
    : common(common)
    , base(GetTemplateBase(common))
    , uri(GetTemplateUri(common))
{
}

XFAHrefService::~XFAHrefService() = default;
