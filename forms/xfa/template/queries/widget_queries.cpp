/*
 * Answers questions about template nodes from their tags, attributes and children, and keeps
 * nothing between calls. The answers build on one another: the cells of a field come from its
 * comb, and the comb falls back on the length limit of the field's value. Signature and button
 * fields share one test of the widget, and a drop-down list is a choice list that is not a list
 * box. Borders are read edge by edge, each missing edge taking its value from one already worked
 * out.
 */
#include "forms/xfa/template/queries/widget_queries.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/occur.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/properties/event.h"

#include <algorithm>

namespace {

bool isFieldWith(const XFANode& node, XFATag widget)
{
    return IsXFAKindOf(node, classField) && GetXFATag(PeekXFAChoice(node, XFATag::ui)) == widget;
}

}

// Only single-line text, date and numeric widgets can have cells. A kind that matches also proves
// that there is a widget, so it is asked for its flag and its comb only after that test.
std::int32_t CountXFACells(XFANodeImpl& field)
{
    XFANodeImpl* const widget = PeekXFAWidget(field);
    const XFATag kind = GetXFATag(widget);
    if (field.getTag() != XFATag::field
        || (kind != XFATag::textEdit && kind != XFATag::dateTimeEdit && kind != XFATag::numericEdit)
        || (kind == XFATag::textEdit && widget->getFlag(XFATag::multiLine)))
        return 0;
    XFANodeImpl* const comb = widget->peekElement(XFATag::comb);
    return comb ? CountXFACombCells(*comb, PeekXFAValueContent(field)) : 0;
}

// Plain text and rich text keep their limit under different attributes. For exData the limit
// counts only if the content type is HTML or plain text, in any case of letters; other types give
// 0, which is no limit.
std::int32_t GetXFAMaxLength(XFANodeImpl* content)
{
    if (GetXFATag(content) == XFATag::text)
        return content->getInteger(XFATag::maxChars);
    if (GetXFATag(content) != XFATag::exData)
        return 0;
    const xqString type = content->getText(XFATag::contentType);
    const bool isText
        = type.compareNoCase("text/html") == 0 || type.compareNoCase("text/plain") == 0;
    return isText ? content->getInteger(XFATag::maxLength) : 0;
}

std::int32_t CountXFACombCells(XFANodeImpl& comb, XFANodeImpl* content)
{
    const std::int32_t cells = comb.getInteger(XFATag::numberOfCells);
    // A comb without a number of its own has a cell for each letter allowed, and at least one: 0
    // cells with maxChars 8 gives 8, and without a limit 1. So a result of 0 from CountXFACells
    // can't come from a comb.
    return cells >= 1 ? cells : std::max(GetXFAMaxLength(content), 1);
}

std::size_t GetColumnSpan(XFANodeImpl& cell)
{
    if (!cell.isValidAttribute(XFATag::colSpan))
        return 1;
    const std::int32_t span = cell.getInteger(XFATag::colSpan);
    // The -1 has to be told apart before the lower bound is applied, which would make it 1. A span
    // of 0 or -5 counts as 1.
    return span == -1 ? toEndOfRow : static_cast<std::size_t>(std::max(span, 1));
}

bool IsBevelled(XFAStroke stroke)
{
    return stroke == XFAStroke::lowered || stroke == XFAStroke::raised
        || stroke == XFAStroke::etched || stroke == XFAStroke::embossed;
}

bool IsSignatureField(const XFANode& node)
{
    return isFieldWith(node, XFATag::signature);
}

bool IsButtonField(const XFANode& node)
{
    return isFieldWith(node, XFATag::button);
}

bool IsFilledInByXFALayout(const XFANode& node)
{
    // Both attributes must be stated on the event itself; defaults don't count, even if they would
    // match.
    return node && std::ranges::any_of(node->children(), [](XFANodeImpl* child) {
        return child->getTag() == XFATag::event && child->isPropertySpecified(XFATag::activity)
            && child->isPropertySpecified(XFATag::ref)
            && child->getEnum<XFAActivity>(XFATag::activity) == XFAActivity::ready
            && child->getText(XFATag::ref) == "$layout"_xq;
    });
}

bool IsXFADropDownList(XFANodeImpl* widget)
{
    return GetXFATag(widget) == XFATag::choiceList && !IsXFAListBox(widget);
}

bool IsXFAListBox(XFANodeImpl* widget)
{
    if (GetXFATag(widget) != XFATag::choiceList)
        return false;
    const auto open = widget->getEnum<XFAOpen>(XFATag::open);
    return open == XFAOpen::always || open == XFAOpen::multiSelect;
}

bool IsInRepeatableContainer(const XFANode& start)
{
    // The walk begins with the node itself, but only subforms and subform sets are asked: an occur
    // on a field has no effect here. One without an occur counts as occurring once, and the search
    // goes on above it.
    for (XFANodeImpl* node = start.get(); node; node = node->getParent()) {
        if (node->getTag() != XFATag::subform && node->getTag() != XFATag::subformSet)
            continue;
        XFANodeImpl* occur = PeekXFAPath(node, {XFATag::occur});
        const std::int32_t most = occur ? occur->getInteger(XFATag::max) : 1;
        if (most == XFAOccurImpl::unlimited || most > 1)
            return true;
    }
    return false;
}

bool IsFontSizeZero(const XFANode& node, XFAFontOf which)
{
    XFANodeImpl* font = which == XFAFontOf::caption
        ? PeekXFAPath(node, {XFATag::caption, XFATag::font})
        : PeekXFAPath(node, {XFATag::font});
    return font && font->getMeasurement(XFATag::size).getValue() == 0;
}

XFABorderThicknesses GetBorderEdgeThicknesses(const XFANode& node)
{
    XFABorderThicknesses result;
    if (!node || !node->getModel() || !node->getChildRelation(XFATag::border))
        return result;
    XFANodeImpl& border = *node->peekElementOrDefault(XFATag::border);
    // The order matters, since a missing edge copies an earlier one: right and bottom take the
    // top, left takes the right. Edges of 1pt and 3pt alone give 1, 3, 1, 3.
    for (std::size_t side = 0; side < result.edges.size(); ++side) {
        XFANodeImpl* edge = side == 0 ? border.peekElementOrDefault(XFATag::edge)
                                      : border.peekElement(XFATag::edge, side);
        if (!edge) {
            result.edges[side] = result.edges[side == 3 ? 1 : 0];
            continue;
        }
        // A bevelled edge of 1pt counts as 2pt. Edges copied from it get the doubled value, so
        // they are not scaled again.
        const bool isDoubled = IsBevelled(edge->getEnum<XFAStroke>(XFATag::stroke));
        result.edges[side]
            = ScaleMeasurement(edge->getMeasurement(XFATag::thickness), isDoubled ? 2 : 1);
        result.is3D |= isDoubled;
    }
    return result;
}
