/*
 * Turns one change notice from a form container into damage marks on the layout nodes of that
 * container. noteFormChange is the way in: it has classifyChange choose the layout and render
 * damage, raises the flags that later decide between repair and full pass, and then marks the
 * pieces from the given first one on. For growable fields whose value changes it also stores the
 * size they have at that moment. noteGrowth compares those sizes with the new ones, so it has to
 * run after the pages are laid out and the notices before.
 */
#include "forms/xfa/dom/kinds/multi_select_node.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/queries/display_state.h"

#include <algorithm>
#include <array>
#include <utility>

// What a change of the form means for its pages: nothing, something that can be repaired in place,
// something that is only to be drawn again, or a full pass.

using Node = XFALiveLayoutNodeImpl;

namespace {

// A prototype's changes are its users' own.
std::uint32_t asOwnEvent(std::uint32_t event)
{
    using namespace XFANotification;
    constexpr std::pair<std::uint32_t, std::uint32_t> relayed[]
        = {{protoAttributeChanged, attributeChanged}, {protoValueChanged, valueChanged},
            {protoChildAdded, childAdded}, {protoChildRemoved, childRemoved},
            {protoChildAttributeChanged, childAttributeChanged},
            {protoChildValueChanged, childValueChanged}, {protoDescendantAdded, descendantAdded},
            {protoDescendantRemoved, descendantRemoved}};
    // The first column is searched and the second returned: protoValueChanged gives valueChanged,
    // while an event without a row, such as parentChanged, comes back as it was.
    const auto row
        = std::ranges::find(relayed, event, &std::pair<std::uint32_t, std::uint32_t>::first);
    return row == std::end(relayed) ? event : row->second;
}

template <std::size_t count> bool isOneOf(XFATag tag, const std::array<XFATag, count>& tags)
{
    return std::ranges::count(tags, tag) > 0;
}

// At or above the changed node, but in the same container.
bool isWithin(const XFANodeImpl* changed, XFATag tag)
{
    // The walk ends at the nearest container without testing it, so the container's own tag never
    // matches. A null node gives false.
    for (; changed && !changed->isContainer(); changed = changed->getParent())
        if (changed->getTag() == tag)
            return true;
    return false;
}

// A field's name shows nowhere, unless its picture or its barcode is made with it.
bool showsName(XFANodeImpl& container, const XFABarcodeResolver* barcodes)
{
    XFANodeImpl* const widget = GetXFAChoice(&container, XFATag::ui);
    // For a barcode the resolver decides by the text of its type; without a resolver the name
    // counts as not shown.
    if (GetXFATag(widget) == XFATag::barcode)
        return barcodes && barcodes->isNonLinearType(widget->getText(XFATag::type));
    if (GetXFATag(widget) != XFATag::defaultUi && GetXFATag(widget) != XFATag::imageEdit)
        return false;
    // An image value with fewer than four characters of text counts as no picture, so the name
    // doesn't matter for it.
    constexpr std::size_t shortestPicture = 4;
    XFANodeImpl* const content = PeekXFAChoice(&container, XFATag::value);
    return GetXFATag(content) == XFATag::image && content->toString().length() >= shortestPicture;
}

// Tells whether only the value of a field is concerned, so that ValueDamage is enough and the
// whole box needn't be measured. Captions are ruled out first, because a caption holds a value
// with the same content elements in it.
bool isValueChange(std::uint32_t event, XFATag attribute, const XFANodeImpl& changed)
{
    using namespace XFANotification;
    constexpr std::array contents{XFATag::text, XFATag::exData, XFATag::boolean, XFATag::date,
        XFATag::time, XFATag::dateTime, XFATag::decimal, XFATag::float_, XFATag::image,
        XFATag::integer, XFATag::items};
    if (isWithin(&changed, XFATag::caption))
        return false;
    const bool isInside
        = event == childValueChanged || event == descendantAdded || event == descendantRemoved;
    // For changes further down, the node must stand at or below a value element and be a content
    // element or a multi-select node itself. A text under the value passes; a text elsewhere in
    // the widget doesn't.
    if (isInside)
        return isWithin(&changed, XFATag::value)
            && (isOneOf(changed.getTag(), contents)
                || changed.isKindOf(XFAXMLMultiSelectNodeImpl::classId));
    // Here the value element itself comes, goes or gets an attribute, or some child has an
    // attribute called value. A color has an attribute of that name too, which is why colors are
    // taken out again.
    const bool isDirect
        = event == childAdded || event == childRemoved || event == childAttributeChanged;
    return isDirect && (changed.getTag() == XFATag::value || attribute == XFATag::value)
        && !isWithin(&changed, XFATag::color);
}

// Layout damage says what to place or measure again, render damage what to paint again. A Change
// with nothing set means that the pages aren't concerned, and noteFormChange then leaves the
// pieces alone.
struct Change {
    unsigned layoutDamage = 0;
    unsigned renderDamage = 0;
    bool isParentDrawnAnew = false;
};

// Works by elimination, so the order of the tests counts: unseen changes leave first, then the
// container's own attributes, content areas, groups, and last fields and draws. For instance, a
// new w on a field returns SizeDamage long before the field tests. What no test catches in a field
// or draw is measured anew.
Change classifyChange(XFANodeImpl& container, std::uint32_t event, const xqString& argument,
    xqObjImpl* object, const XFABarcodeResolver* barcodes)
{
    constexpr Change nothing;
    // A full pass may use old nodes again: the mark keeps it from taking this one.
    constexpr Change fullPass{.layoutDamage = Node::UnrepairableDamage};
    constexpr Change drawnAnew{.renderDamage = Node::LocalRenderDamage};
    constexpr Change measuredAnew{
        .layoutDamage = Node::BoxModelDamage, .renderDamage = Node::LocalRenderDamage};

    // Has to come first, since the comparisons below know only the direct events, not those
    // relayed from a prototype.
    event = asOwnEvent(event);
    // An empty or unknown argument ends as the tag none, and the decision then rests on the event
    // and the changed node alone.
    const auto found = argument.isEmpty()
        ? std::nullopt
        : LookupXFATagByText(argument.view(),
            event == XFANotification::attributeChanged
                    || event == XFANotification::childAttributeChanged
                ? XFANameKind::attribute
                : XFANameKind::either);
    const XFATag tag = found.value_or(XFATag::none);
    // An own attribute comes with its new value.
    XFANodeImpl* const changed
        = event == XFANotification::attributeChanged ? &container : castObject<XFANodeImpl>(object);
    const XFATag changedTag = changed ? changed->getTag() : XFATag::none;
    const bool isFieldOrDraw = container.isKindOf(classField) || container.isKindOf(classDraw);
    // A new name matters only to a field or draw for which showsName says yes; for a group it is
    // dropped here.
    if (changedTag == XFATag::extras || changedTag == XFATag::desc || tag == XFATag::id
        || (tag == XFATag::name && (!isFieldOrDraw || !showsName(container, barcodes))))
        return nothing;

    if (event == XFANotification::attributeChanged) {
        switch (tag) {
        // UnrepairableDamage makes noteFormChange set needsFullRelayout_, and with that
        // canRepairPages refuses.
        case XFATag::colSpan:
        case XFATag::hAlign:
            return fullPass;
        case XFATag::presence:
            return {.layoutDamage = Node::PresenceDamage};
        case XFATag::anchorType:
        case XFATag::x:
        case XFATag::y:
            return {.layoutDamage = Node::TranslateDamage};
        case XFATag::w:
        case XFATag::h:
            return {.layoutDamage = Node::SizeDamage};
        default:
            break;
        }
    }
    if (container.getTag() == XFATag::contentArea) {
        if (tag == XFATag::x || tag == XFATag::y)
            return {.layoutDamage = Node::TranslateDamage};
        return tag == XFATag::w || tag == XFATag::h || event == XFANotification::parentChanged
            ? fullPass
            : nothing;
    }

    const bool isMargin = changedTag == XFATag::margin && tag != XFATag::id;
    if (!isFieldOrDraw) {
        // Through these a group steers the flow of its content, so a change may move content from
        // page to page, which can't be mended in place.
        constexpr std::array flowElements{XFATag::break_, XFATag::breakBefore, XFATag::breakAfter,
            XFATag::overflow, XFATag::bookend, XFATag::keep, XFATag::margin};
        constexpr std::array flowAttributes{XFATag::layout, XFATag::columnWidths, XFATag::minW,
            XFATag::minH, XFATag::maxW, XFATag::maxH};
        const bool isGroup = container.getTag() == XFATag::subform
            || container.getTag() == XFATag::area || container.getTag() == XFATag::exclGroup;
        if (!isGroup || !changed)
            return nothing;
        if (tag == XFATag::relevant || tag == XFATag::access)
            return {.renderDamage = Node::FullRenderDamage};
        // Must precede the test for flowElements, because margin is in that list as well: a margin
        // inside the border only has the group measured again, a margin directly in the group
        // takes a full pass.
        if (isWithin(changed, XFATag::border))
            return isMargin ? measuredAnew : drawnAnew;
        if (isOneOf(changedTag, flowElements) || isOneOf(tag, flowAttributes)
            || isWithin(changed, XFATag::caption))
            return fullPass;
        return tag == XFATag::locale ? Change{.layoutDamage = Node::ValueDamage} : nothing;
    }

    // Without a node nothing can be ruled out, so the object is both measured and drawn again.
    if (!changed)
        return measuredAnew;
    constexpr std::array unseen{XFATag::signature, XFATag::validate, XFATag::calculate,
        XFATag::assist, XFATag::bind, XFATag::traversal, XFATag::event, XFATag::connect};
    const XFANodeImpl* const parent = changed->getParent();
    // A text node counts only under a content element. Under another parent it is passed over;
    // without a parent it goes on to the tests below.
    if (isOneOf(changedTag, unseen) || tag == XFATag::lock
        || (changed->isKindOf(XFATextNodeImpl::classId) && parent
            && !parent->isKindOf(XFAContentImpl::classId)))
        return nothing;
    if (tag == XFATag::access)
        return drawnAnew;
    if (tag == XFATag::relevant)
        return {.renderDamage = Node::LocalRenderDamage, .isParentDrawnAnew = true};
    if (isWithin(changed, XFATag::border)) {
        // The thickness of an edge in the widget's border has the field measured again, while the
        // same change on the field's own border only has it redrawn.
        const bool isWidgetEdge = changedTag == XFATag::edge && tag == XFATag::thickness
            && isWithin(changed, XFATag::ui);
        return isWidgetEdge || isMargin ? measuredAnew : drawnAnew;
    }
    if (container.isKindOf(classField)) {
        // Must stand before isValueChange, which takes an attribute of the value element for a new
        // value.
        if (changedTag == XFATag::value && tag == XFATag::override)
            return nothing;
        if (isValueChange(event, tag, *changed))
            return {.layoutDamage = Node::ValueDamage};
    }
    return changedTag == XFATag::keep ? fullPass : measuredAnew;
}

// Whether it may have changed what stands beside the fields' own texts: a draw, or a caption.
// Objects that show others in their texts tell of those without saying what has changed.
bool isOutsideOfValue(const XFANodeImpl& container, std::uint32_t event, xqObjImpl* object)
{
    return container.isKindOf(classDraw) || (event == XFANotification::valueChanged && !object)
        || isWithin(castObject<XFANodeImpl>(object), XFATag::caption);
}

// Of all its pieces together.
xqMeasurePoint sizeOf(const XFALayoutNodeImpl* firstPiece)
{
    // A sum to compare, not an extent: pieces of 100 by 40 and 100 by 10 give 200 by 50. Without a
    // piece it stays as constructed.
    xqMeasurePoint size;
    for (const XFALayoutNodeImpl* piece = firstPiece; piece; piece = piece->getNextPiece()) {
        size.x += piece->getWidth();
        size.y += piece->getHeight();
    }
    return size;
}

}

// Sets haveContentsChanged when a noted field has another size now or goes on in a second piece. A
// single piece of 100 by 20 that is still 100 by 20 leaves the flag as it was. The map is emptied
// before the loop, so later changes start a new comparison.
void XFAFormLayout::noteGrowth()
{
    // Each pass makes leaders and trailers anew: those of the one before have ended, not shrunk.
    for (const auto& [container, before] : std::exchange(textsChanged_, {}))
        if (IsNodeInModel(before.first)) {
            const XFALayoutNode first = getFirstLayoutNode(*container);
            // Beside a longer text, one may go on on the next page without taking more room.
            haveContentsChanged
                |= sizeOf(first.get()) != before.second || (first && first->getNextPiece());
        }
}

void XFAFormLayout::noteFormChange(Node& firstPiece, xqPeerImpl& source, std::uint32_t event,
    const xqString& argument, xqObjImpl* object)
{
    auto* const container = castObject<XFANodeImpl>(&source);
    // While an instance is being added, removed or moved, the calls of its manager do the marking,
    // and what the form reports in between is dropped.
    if (instanceChanges_ > 0 || !container || event == XFANotification::accessDenied
        || event == XFANotification::accessGranted)
        return;
    const Change change = classifyChange(*container, event, argument, object, env_.barcodeResolver);
    // Scripts at the end of each pass say again what is to be seen on which page.
    if ((change.layoutDamage & Node::PresenceDamage)
        && !firstPiece.notePresence(container->getEnum<XFAPresence>(XFATag::presence)))
        return;
    // The flag only gathers here and is taken back in resetLayout, so one unrepairable change
    // between two passes is enough.
    needsFullRelayout_ |= (change.layoutDamage & Node::UnrepairableDamage) != 0;
    haveContentsChanged |= (change.layoutDamage & Node::PresenceDamage) != 0;
    haveContentsChanged
        |= (change.layoutDamage & (Node::BoxModelDamage | Node::UnrepairableDamage)) != 0
        && isOutsideOfValue(*container, event, object);
    // Only a field that may grow can change its size through its value. try_emplace keeps the
    // first entry: after three new texts the comparison is still with the size before the first of
    // them.
    if (change.layoutDamage & Node::ValueDamage)
        if (auto* const field = castObject<XFAContainerImpl>(container);
            field && (field->isWidthGrowable() || field->isHeightGrowable()))
            textsChanged_.try_emplace(container, container, sizeOf(&firstPiece));
    // Most changes concern no layout, and a group that goes over 500 pages hears of each member's.
    if (!change.isParentDrawnAnew && !change.layoutDamage && !change.renderDamage)
        return;
    // A container split over pages has a piece on each of them, and repairPages goes by the marks
    // of each page, so marking the first piece alone would leave the others as they are.
    for (XFALayoutNodeImpl* piece = &firstPiece; piece; piece = piece->getNextPiece()) {
        if (change.isParentDrawnAnew && piece->getParent())
            Node::of(*piece->getParent()).setRenderDamage(Node::FullRenderDamage);
        if (change.layoutDamage)
            Node::of(*piece).addLayoutDamage(change.layoutDamage);
        if (change.renderDamage)
            Node::of(*piece).setRenderDamage(change.renderDamage);
    }
}
