/*
 * Answers questions about single pieces, with null, false or empty text for a node that is
 * missing. Searches go either down a given tree or through the layout's own lookup by form node.
 * Page index and hit test first ask whether the node is live, and the text edit questions all go
 * through GetUIWidget, which lets only form fields pass.
 */
#include "forms/xfa/layout/layout_queries.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

bool isTextEditWith(const XFALayoutNode& node, XFATag flag)
{
    XFANodeImpl* widget = GetUIWidget(node);
    // GetUIWidget gives null for what is no form field, so the tag has to be compared before the
    // widget is dereferenced.
    return GetXFATag(widget) == XFATag::textEdit && widget->getFlag(flag);
}

}

XFALayoutNode FindLayoutNodeInTree(const XFALayoutNode& root, const XFANode& formNode)
{
    if (!root || root->getFormNode() == formNode)
        return root;
    // Depth first: a match deep inside an earlier child comes before a match that is a later child
    // itself.
    for (XFALayoutNodeImpl* child : root->children())
        if (XFALayoutNode found = FindLayoutNodeInTree(child, formNode))
            return found;
    return nullptr;
}

XFALayoutNode FindLayoutNode(const XFALayout& layout, const XFANode& formNode)
{
    return formNode ? layout.getFirstLayoutNode(*formNode) : nullptr;
}

XFALayoutNode FindLayoutNodeBySOM(
    const XFALayout& layout, const XFANode& context, const xqString& expression)
{
    if (!context || expression.isEmpty())
        return nullptr;
    // An expression may lead to something other than a node, or to nothing. The cast then gives
    // null, which FindLayoutNode accepts.
    return FindLayoutNode(layout, castObject<XFANodeImpl>(context->resolveNode(expression).get()));
}

bool IsLayoutNodeLive(const XFALayoutNode& node)
{
    // A node without a parent isn't live, even if it is a page itself. The form node is checked
    // separately, since a piece keeps its reference after that node has left the model.
    return node && node->getParent() && node->getPageNode() && IsNodeInModel(node->getFormNode());
}

std::optional<std::size_t> GetLayoutNodePageIndex(
    const XFALayout& layout, const XFALayoutNode& node)
{
    return IsLayoutNodeLive(node) ? layout.getPageIndex(*node) : std::nullopt;
}

bool HitTestLayoutNode(const xqMeasurePoint& point, const XFALayoutNode& node, XFAHitArea area)
{
    if (!IsLayoutNodeLive(node))
        return false;
    xqMeasureRect rect = area == XFAHitArea::widget ? node->getWidgetExtent()
        : area == XFAHitArea::caption               ? node->getCaptionExtent()
                                                    : node->getNominalExtent();
    // Extents are in the node's own coordinates and the point is in the page's. A 20 by 10 extent
    // that begins at 0, 0 in a node at 100, 50 is tested as 100 to 120 across and 50 to 60 down.
    rect.offset(node->getAbsolutePosition());
    return rect.containsPoint(point);
}

bool IsFormFieldLayoutNode(const XFALayoutNode& node)
{
    return node && node->getFormNode()->isKindOf(classFormField);
}

XFANodeImpl* GetUIWidget(const XFALayoutNode& node)
{
    return IsFormFieldLayoutNode(node) ? PeekXFAChoice(node->getFormNode(), XFATag::ui) : nullptr;
}

bool IsRichTextEdit(const XFALayoutNode& node)
{
    return isTextEditWith(node, XFATag::allowRichText);
}

bool IsMultiLineTextEdit(const XFALayoutNode& node)
{
    return isTextEditWith(node, XFATag::multiLine);
}

bool IsExportableSignatureField(const XFALayoutNode& node)
{
    return node && !node->isPageAreaContent() && IsSignatureField(node->getFormNode());
}

xqString GetCaptionText(const XFALayoutNode& node, XFACaptionSource source)
{
    // Checked for both sources, so the box model is built only for a node whose caption is
    // specified.
    if (!node || !node->getFormNode()->isPropertySpecified(XFATag::caption))
        return xqString::getEmpty();
    return source == XFACaptionSource::node ? GetNodeCaptionText(node->getFormNode())
                                            : node->getBoxModel().getCaptionText("plain");
}
