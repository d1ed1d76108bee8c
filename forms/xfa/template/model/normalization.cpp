/*
 * Decides what can be dropped from a template because it adds nothing. pruneNode judges one node
 * at a time: a marked node goes at once, a caption has rules of its own, and a border or rectangle
 * loses its surplus edges and corners before it is judged itself. Attributes are judged
 * separately, by isDefaultAttributeValue.
 */
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

bool isAnyOf(XFATag tag, std::initializer_list<XFATag> tags)
{
    return std::ranges::count(tags, tag) > 0;
}

xqString colorTextOf(XFANodeImpl& side)
{
    // A side without a colour element counts as black, and so equals one that spells out 0,0,0.
    XFANodeImpl* color = side.peekElement(XFATag::color);
    return color ? color->getText(XFATag::value) : "0,0,0"_xq;
}

// Compares two edges or two corners. How corners are joined doesn't count.
bool areSidesEquivalent(XFANodeImpl& a, XFANodeImpl& b)
{
    const auto sameText = [&](XFATag tag) { return a.getText(tag) == b.getText(tag); };
    // Lengths are compared in millimetres, so the unit each was written in makes no difference.
    const auto sameLength = [&](XFATag tag) {
        return a.getMeasurement(tag).getValueIn(MeasureUnit::millimetre)
            == b.getMeasurement(tag).getValueIn(MeasureUnit::millimetre);
    };
    // Asking a for its tag is enough, since pruneSides compares sides of one tag only.
    return sameText(XFATag::stroke) && sameLength(XFATag::thickness) && sameText(XFATag::presence)
        && sameText(XFATag::use) && colorTextOf(a) == colorTextOf(b)
        && (a.getTag() == XFATag::edge ? sameText(XFATag::cap)
                                       : sameText(XFATag::inverted) && sameLength(XFATag::radius));
}

void pruneSides(XFANodeImpl& outline, XFATag tag)
{
    // A snapshot, because remove() below changes the outline's own children.
    std::vector<XFANode> sides = outline.children().snapshot();
    std::erase_if(sides, [&](const XFANode& child) { return child->getTag() != tag; });
    // Sides after the fourth don't matter here, as they go in either case. Of five edges whose
    // first four are alike, one stays; of three alike edges, all stay.
    const bool areAlike = sides.size() >= 4
        && std::all_of(&sides[1], sides.data() + 4,
            [&](const XFANode& other) { return areSidesEquivalent(*sides[0], *other); });
    for (; sides.size() > (areAlike ? 1 : 4); sides.pop_back())
        sides.back()->remove();
}

void pruneCaption(XFANodeImpl& caption)
{
    XFANodeImpl& owner = *caption.getParent();
    XFANodeImpl* font = caption.getChildByTag(XFATag::font, 0);
    XFANodeImpl* ownersFont = owner.isContainer() ? owner.peekElement(XFATag::font) : nullptr;
    const auto sameText = [&](XFATag tag) {
        return font->getText(tag).compareNoCase(ownersFont->getText(tag)) == 0;
    };
    // Both null checks must come before sameText, which dereferences the two fonts. The font goes
    // before the caption is tested for children, so a caption that held just its owner's font is
    // empty by then.
    if (font && ownersFont && CompareXFANodes(font, ownersFont) && sameText(XFATag::usehref)
        && sameText(XFATag::use))
        font->remove();

    XFANodeImpl* items = owner.peekElement(XFATag::items);
    const bool hasStates
        = items && (items->getChildByName("rollover"_xa) || items->getChildByName("down"_xa));
    if (!caption.hasChildren() && !hasStates && !caption.isPropertySpecified(XFATag::reserve)
        && !caption.isPropertySpecified(XFATag::placement))
        caption.remove();
}

bool saysNothing(XFANodeImpl& candidate, bool keptAttribute, bool hasChildren)
{
    using enum XFATag;
    if (const xqNodeImpl* xml = candidate.getXMLNode(); xml && xml->isText())
        return xml->getNodeValue().isEmpty();
    const XFATag parent = candidate.getParent()->getTag();
    // Outside a font, an empty fill goes when it states a presence other than visible. One that
    // states no presence stays.
    if (candidate.getTag() == fill && parent != font)
        return !hasChildren && candidate.isPropertySpecified(presence)
            && candidate.getEnum<XFAPresence>(presence) != XFAPresence::visible;
    if (hasChildren || keptAttribute || isAnyOf(candidate.getTag(), {border, comb, edge}))
        return false;
    if (candidate.getTag() == corner)
        return candidate.isDefault();
    return candidate.getTag() != margin || isAnyOf(parent, {subform, field, border, caption, draw});
}

}

// Even at their defaults, these say something by being there.
bool XFATemplateModelImpl::isDefaultAttributeValue(
    XFANodeImpl& candidate, XFATag tag, const xqString& given)
{
    using enum XFATag;
    return !isAnyOf(tag, {h, initialNumber, leader, overflowLeader, overflowTrailer, trailer, w})
        && XFAModelImpl::isDefaultAttributeValue(candidate, tag, given);
}

void XFATemplateModelImpl::pruneNode(XFANodeImpl& node, bool keptAttribute, bool hasChildren)
{
    if (node.isMarked())
        return node.remove();
    if (node.getTag() == XFATag::caption)
        return pruneCaption(node);
    if (isAnyOf(node.getTag(), {XFATag::border, XFATag::rectangle})) {
        pruneSides(node, XFATag::edge);
        pruneSides(node, XFATag::corner);
    }
    if (saysNothing(node, keptAttribute, hasChildren))
        node.remove();
}
