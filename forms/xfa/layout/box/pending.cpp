/*
 * Gives the captioned box, the content box and the text resolver constant answers: the void steps
 * leave their object as it is, and the queries return false, null, or an empty or zero value. The
 * one thing stored is the app model given to the resolver's second constructor. No method here
 * calls another, so they need no order of calls.
 */
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/box/captioned_box.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/layout_box.h"
#include "forms/xfa/layout/box/plain_boxes.h"
#include "forms/xfa/layout/box/render_proxy_box.h"
#include "forms/xfa/layout/box/text_resolver.h"

// No box measures anything yet.

void XFABoxModelCaptionableImpl::resetLayout() { }
xqMeasurement XFABoxModelCaptionableImpl::getCaptionHeight() const
{
    return {};
}
xqString XFABoxModelCaptionableImpl::getCaptionText(const char*) const
{
    return {};
}
// Draws nothing and says so: false means that something was left out.
bool XFABoxModelCaptionableImpl::drawCaption(const XFATextDrawing&)
{
    return false;
}
bool XFABoxModelCaptionableImpl::isCaptionOverflowing() const
{
    return false;
}
std::int32_t XFABoxModelCaptionableImpl::getDisplayMarker() const
{
    return {};
}
bool XFABoxModelCaptionableImpl::setCaptionTextRange(const xqTextPosn&, const xqTextPosn&)
{
    return false;
}
xqMeasureRect XFABoxModelCaptionableImpl::getContentRect() const
{
    return {};
}
xqMeasureRect XFABoxModelCaptionableImpl::getWidgetRect() const
{
    return {};
}
void XFABoxModelCaptionableImpl::readCaption() { }
// With the return type at the end, TextSize is looked up within the class and needs no qualifier.
auto XFABoxModelCaptionableImpl::measureCaption(const TextLimits&) -> TextSize
{
    return {};
}
void XFABoxModelCaptionableImpl::fitCaptionToRect() { }
bool XFABoxModelCaptionableImpl::isTextOverflowing(const xqMeasureRect&, const TextSize&) const
{
    return false;
}
// The attribute comes by reference and is left alone, so the caller keeps what it had set.
void XFABoxModelCaptionableImpl::applyFontAndPara(
    XFANodeImpl*, XFANodeImpl*, xqTextAttr&, const xqString&) const
{
}
void XFABoxModelCaptionableImpl::applyTabs(XFANodeImpl&, xqTextAttr&) { }
xqString ExportTextRange(const char*, const xqTextPosn&, const xqTextPosn&)
{
    return {};
}
XFABoxModelContentImpl::~XFABoxModelContentImpl() = default;
// Null here, as for the display and the positions below, so callers must test before they use it.
xqTextRegion* XFABoxModelContentImpl::getTextRegion()
{
    return nullptr;
}
xqTextDisplay* XFABoxModelContentImpl::getTextDisplay()
{
    return nullptr;
}
auto XFABoxModelContentImpl::getTextPositions() -> const Positions*
{
    return nullptr;
}
void XFABoxModelContentImpl::dropText() { }
xqMeasurement XFABoxModelContentImpl::getSplitHeight(const xqMeasurement&)
{
    return {};
}
auto XFABoxModelContentImpl::getPageBreaks() -> std::vector<xqMeasurement>
{
    return {};
}
void XFABoxModelContentImpl::resetLayout() { }
void XFABoxModelContentImpl::relayoutGrowable(bool) { }
xqString XFABoxModelContentImpl::getContentText(const char*) const
{
    return {};
}
bool XFABoxModelContentImpl::drawContent(const XFATextDrawing&)
{
    return false;
}
bool XFABoxModelContentImpl::isContentOverflowing() const
{
    return false;
}
std::int32_t XFABoxModelContentImpl::getDisplayMarker() const
{
    return {};
}
// Agrees with `getPageBreaks`, whose list is empty.
bool XFABoxModelContentImpl::hasPageBreak() const
{
    return false;
}
// An empty box tells the caller that nothing was cut and that this box is unchanged.
XFABoxModel XFABoxModelContentImpl::split(const xqMeasurement&, bool)
{
    return {};
}
void XFABoxModelContentImpl::prepare() { }
void XFABoxModelContentImpl::place() { }
XFALayoutTextResolver::XFALayoutTextResolver() = default;
XFALayoutTextResolver::XFALayoutTextResolver(XFAAppModelImpl* appModel)
    : appModel_(appModel)
{
}
XFALayoutTextResolver::~XFALayoutTextResolver() = default;
void XFALayoutTextResolver::setLayoutEnv(XFALayoutEnv*) { }
// The field stays as it came, in line with `hasResolved`, which gives false.
void XFALayoutTextResolver::resolve(xqTextField&) { }
XFANode XFALayoutTextResolver::findNode(const xqTextFieldInfo&)
{
    return {};
}
XFANode XFALayoutTextResolver::findNodeById(const xqString&)
{
    return {};
}
XFALayoutTextResolver::Reading::~Reading() = default;
bool XFALayoutTextResolver::Reading::hasResolved() const
{
    return false;
}
// The same empty text for each node, so it can't serve to tell nodes apart.
xqString GetXFATemplateId(XFANodeImpl&)
{
    return {};
}
