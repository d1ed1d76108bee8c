#include "forms/xfa/layout/box_model.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/layout/layout.h"

// No form is laid out yet, so there are no pages, and no node has a box.

bool XFABoxModel::hasText() const
{
    return false;
}
xqString XFABoxModel::getFormattedText(const char*) const
{
    return {};
}
bool XFABoxModel::getTextRange(xqTextPosn&, xqTextPosn&) const
{
    return false;
}
std::optional<FixedRect> XFABoxModel::getWidgetMargins() const
{
    return std::nullopt;
}
XFABoxModel FindLayoutBoxModel(const piDocumentContext&, std::uint32_t)
{
    return {};
}
xqString XFABoxModel::getCaptionText(const char*) const
{
    return {};
}
XFABoxModel XFALayoutNodeImpl::getBoxModel() const
{
    return {};
}
xqMeasureRect XFALayoutNodeImpl::getNominalExtent() const
{
    return {};
}
xqMeasureRect XFALayoutNodeImpl::getWidgetExtent() const
{
    return {};
}
xqMeasureRect XFALayoutNodeImpl::getCaptionExtent() const
{
    return {};
}
XFALayoutNode XFALayout::getFirstLayoutNode(const XFANodeImpl&) const
{
    return {};
}
std::optional<std::size_t> XFALayout::getPageIndex(XFALayoutNodeImpl&) const
{
    return {};
}
xqTextRegion* GetLayoutNodeTextRegion(const XFALayoutNode&)
{
    return nullptr;
}
