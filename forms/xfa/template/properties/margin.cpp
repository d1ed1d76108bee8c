/*
 * Works out the insets that a margin leaves out. XFAMarginImpl::getDefaultAttribute picks the rule
 * by the parent: under a text widget the inset clears the border's line, and under a caption it is
 * read from the margin of the widget that belongs to it. That read may end in getDefaultAttribute
 * again, for the widget's margin, so a caption can follow an inset that was itself computed. A
 * null attribute from either rule hands the question to the base class.
 */
#include "forms/xfa/template/properties/margin.h"

#include "forms/xfa/template/content/value.h"

namespace {

// In the order of a border's edges.
constexpr XFATag insetTags[]
    = {XFATag::topInset, XFATag::rightInset, XFATag::bottomInset, XFATag::leftInset};

// The index does more than name a side: it picks the border's edge, and its parity tells top and
// bottom from right and left. The order of insetTags must therefore stay.
std::optional<std::size_t> sideOf(XFATag tag)
{
    const auto* found = std::ranges::find(insetTags, tag);
    return found != std::end(insetTags) ? std::optional<std::size_t>(found - insetTags)
                                        : std::nullopt;
}

bool isTextWidget(const XFANodeImpl* widget)
{
    using enum XFATag;
    const XFATag tag = widget ? widget->getTag() : none;
    return tag == textEdit || tag == numericEdit || tag == dateTimeEdit || tag == passwordEdit
        || tag == choiceList || tag == signature;
}

bool isFieldOrDraw(const XFANodeImpl* node)
{
    return node && (node->getTag() == XFATag::field || node->getTag() == XFATag::draw);
}

bool takesNoRoom(XFANodeImpl& node)
{
    const auto presence = node.getEnum<XFAPresence>(XFATag::presence);
    return presence == XFAPresence::hidden || presence == XFAPresence::inactive;
}

// True if the lines that show share one stroke and it has depth. One lowered edge beside an etched
// one gives false, and a corner of radius 0 doesn't count. Without a line that shows, common stays
// empty and equals no stroke.
bool isThreeDimensional(XFANodeImpl& border)
{
    std::optional<XFAStroke> common;
    for (std::size_t side = 0; side < 4; ++side) {
        for (const XFATag tag : {XFATag::edge, XFATag::corner}) {
            XFANodeImpl* line = border.peekElement(tag, side);
            if (!line || line->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
                || (tag == XFATag::corner && line->getMeasurement(XFATag::radius).getValue() == 0))
                continue;
            const auto stroke = line->getEnum<XFAStroke>(XFATag::stroke);
            if (common.value_or(stroke) != stroke)
                return false;
            common = stroke;
        }
    }
    return common == XFAStroke::lowered || common == XFAStroke::raised
        || common == XFAStroke::etched || common == XFAStroke::embossed;
}

// An edge of 1pt gives 2pt, with a comb 1pt, and 4pt if the border is lowered. At the top a
// quarter of the font size is added: 2.5pt for 10pt text. Null means that there is no border to
// clear.
XFAAttribute insetInsideBorder(XFANodeImpl& widget, std::size_t side)
{
    if (!widget.isPropertySpecified(XFATag::border))
        return nullptr;
    XFANodeImpl& border = *widget.peekElement(XFATag::border);
    const bool countsHidden = widget.hasCompatibilityFlag(XFACompatibilityFlag::legacyPositioning);
    if (!countsHidden && takesNoRoom(border))
        return nullptr;

    xqMeasurement inset;
    // An edge that takes no room adds nothing, but the share of the font below still counts at the
    // top.
    if (XFANodeImpl& edge = *border.peekElementOrDefault(XFATag::edge, side);
        countsHidden || !takesNoRoom(edge)) {
        inset = ScaleMeasurement(edge.getMeasurement(XFATag::thickness),
            (widget.isPropertySpecified(XFATag::comb) ? 1 : 2)
                * (isThreeDimensional(border) ? 2 : 1));
    }
    if (XFANodeImpl* owner = widget.getParent() ? widget.getParent()->getParent() : nullptr;
        side == 0 && isFieldOrDraw(owner))
        inset += owner->peekElementOrDefault(XFATag::font)->getMeasurement(XFATag::size) / 4;
    return makeRef<XFAMeasurementImpl>(inset);
}

// A caption at the left or right takes over top and bottom (sides 0 and 2), one above or below
// takes right and left. The other two sides get null.
XFAAttribute insetBesideWidget(XFANodeImpl& caption, std::size_t side)
{
    XFANodeImpl* widget
        = isFieldOrDraw(caption.getParent()) ? PeekXFAWidget(*caption.getParent()) : nullptr;
    XFANodeImpl* margin = isTextWidget(widget) ? widget->peekElement(XFATag::margin) : nullptr;
    const auto placement = caption.getEnum<XFAPlacement>(XFATag::placement);
    const bool standsBeside = placement == XFAPlacement::left || placement == XFAPlacement::right;
    if (!margin || placement == XFAPlacement::inline_ || standsBeside != (side % 2 == 0))
        return nullptr;
    return margin->getAttribute(insetTags[side]);
}

}

XFAMarginImpl::Insets XFAMarginImpl::getInsets()
{
    return {getMeasurement(XFATag::topInset), getMeasurement(XFATag::rightInset),
        getMeasurement(XFATag::bottomInset), getMeasurement(XFATag::leftInset)};
}

XFAAttribute XFAMarginImpl::getDefaultAttribute(XFATag tag)
{
    XFAAttribute inset;
    XFANodeImpl* parent = getParent();
    // Without a parent neither rule can apply, so side stays empty and the base class answers.
    if (const auto side = parent ? sideOf(tag) : std::nullopt) {
        if (isTextWidget(parent) && !isDefault(XFAInherit::yes))
            inset = insetInsideBorder(*parent, *side);
        else if (parent->getTag() == XFATag::caption)
            inset = insetBesideWidget(*parent, *side);
    }
    return inset ? inset : XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

bool XFAMarginImpl::isProtoRestricted(XFATag tag)
{
    return sideOf(tag) || XFAProtoableNodeImpl::isProtoRestricted(tag);
}
