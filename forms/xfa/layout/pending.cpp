#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box_model.h"
#include "forms/xfa/layout/layout_node.h"

// No form is laid out yet, so every handle is empty.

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
XFANode XFALayoutNode::getFormNode() const
{
    return {};
}
