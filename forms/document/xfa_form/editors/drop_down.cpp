/*
 * Lays out the list that drops down from a field as a layout node of its own and works out where
 * on the page it goes. The node is made from a bare copy of the field, and the plain frame, insets
 * and size are set on that copy. It is laid out at a provisional height first, to measure the rows
 * and what surrounds them. Those heights go into the placing step, and its answer gives the box
 * its final size and position.
 */
#include "forms/document/xfa_form/editors/drop_down.h"

#include "forms/document/xfa_form/editors/choice_entries.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/proto_copy.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/properties/color.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

// Counts in thousandths of a point: 1500 is 1.5 points and 100'000 is 100 points.
constexpr xqMeasurement points(std::int64_t thousandths)
{
    return {MeasureUnit::point, thousandths};
}

void setLength(XFANodeImpl& node, XFATag tag, const xqMeasurement& length)
{
    node.setAttribute(makeRef<XFAMeasurementImpl>(length), tag);
}

void setInsets(XFANodeImpl& owner, const xqMeasurement& inset)
{
    XFANodeImpl& margin = *owner.getElement(XFATag::margin);
    for (const XFATag side :
        {XFATag::topInset, XFATag::rightInset, XFATag::bottomInset, XFATag::leftInset})
        setLength(margin, side, inset);
}

void setColour(XFANodeImpl& owner, XFARGB colour)
{
    static_cast<XFAColorImpl&>(*owner.getElement(XFATag::color)).setRGB(colour);
}

// With what makes a text look as in the field, and not with its items, which may be thousands.
XFANode copyLook(const XFANode& field)
{
    const XFANode copy = field->clone(XFADepth::shallow);
    // A part for which no copy comes back is left out here.
    for (const XFATag part : {XFATag::font, XFATag::para, XFATag::ui})
        if (const XFANode own = CreateProtoCopy(field->peekElement(part)))
            copy->appendChild(*own);
    if (const XFAAttribute rotation = field->peekAttribute(XFATag::rotate))
        copy->setAttribute(rotation, XFATag::rotate);
    // The locale is written out as resolved on the field, since the copy is not put into the form,
    // where it could take one over from its surroundings.
    copy->setText(field->resolveLocaleName(), XFATag::locale);
    return copy;
}

// A thin black frame around a white ground, whatever the field looks like.
void makePlain(XFANodeImpl& copy, XFANodeImpl& widget)
{
    copy.getElement(XFATag::caption)->setEnum(XFAPresence::hidden, XFATag::presence);
    setInsets(copy, {});
    setInsets(widget, points(1500));
    copy.getElement(XFATag::para)->setEnum(XFAVAlign::top, XFATag::vAlign);
    widget.setEnum(XFAOpen::always, XFATag::open);

    XFANodeImpl& border = *widget.getElement(XFATag::border);
    border.setEnum(XFAPresence::visible, XFATag::presence);
    border.setEnum(XFAHand::right, XFATag::hand);
    for (std::size_t side = 0; side < 4; ++side)
        for (const XFATag part : {XFATag::edge, XFATag::corner}) {
            XFANodeImpl& line = *border.getElement(part, side);
            line.setEnum(XFAPresence::visible, XFATag::presence);
            line.setEnum(XFAStroke::solid, XFATag::stroke);
            setLength(line, XFATag::thickness, points(1000));
            setColour(line, {});
        }
    // A fill that the border already specifies stays; white is put in where there is none.
    if (!border.isPropertySpecified(XFATag::fill))
        setColour(*border.getElement(XFATag::fill), {255, 255, 255});
}

}

XFADropDownPlace PlaceXFADropDown(const xqMeasureRect& widget, std::int32_t degrees,
    const xqMeasureRect& visible, const xqMeasurement& minimum, const xqMeasurement& wanted)
{
    const bool isSideways = degrees == 90 || degrees == 270;
    // Below and above are meant as the field is read. At 180 degrees the list therefore extends up
    // the page, and at 270 degrees to the left.
    const bool growsForward = degrees == 0 || degrees == 90; // down the page, or to the right
    const xqMeasurement end = isSideways ? widget.x1() : widget.y1();
    const xqMeasurement start = isSideways ? widget.x0() : widget.y0();
    // The room on either side is capped at the wanted height. It turns negative where that edge of
    // the field lies beyond the visible area.
    const xqMeasurement after = std::min((isSideways ? visible.x1() : visible.y1()) - end, wanted);
    const xqMeasurement before
        = std::min(start - (isSideways ? visible.x0() : visible.y0()), wanted);
    const xqMeasurement& below = growsForward ? after : before;
    const xqMeasurement& above = growsForward ? before : after;

    XFADropDownPlace place;
    // With 0 to 200 visible, a minimum of 30 and 90 wanted, a field from 100 to 120 has 80 below
    // and keeps its list there, 80 high. A field from 180 to 195 has 5 below and 90 above, so the
    // list goes above, from 90 to 180.
    place.isAbove = below <= minimum && above > below;
    const xqMeasurement& room = place.isAbove ? above : below;
    place.height = room > xqMeasurement() ? room : minimum; // the field itself is out of view
    // A list that extends forward on the page begins at the end of the field. Otherwise it is
    // moved back by its own height, so that it ends where the field begins.
    const xqMeasurement edge = place.isAbove != growsForward ? end : start - place.height;
    place.corner
        = isSideways ? xqMeasurePoint{edge, widget.y0()} : xqMeasurePoint{widget.x0(), edge};
    return place;
}

XFADropDown LayOutXFADropDown(const XFALayoutNode& field, XFALayoutEnv& env,
    std::span<const xqString> entries, const xqMeasureRect& visible,
    const xqMeasurement& automaticSize)
{
    constexpr std::size_t mostRows = 9, fewestRows = 3;
    const XFANode copy = entries.empty() ? nullptr : copyLook(field->getFormNode());
    XFANode choices = copy ? PeekXFAWidget(*copy) : nullptr;
    if (!copy)
        return {};
    if (GetXFATag(choices) != XFATag::choiceList) { // the list of a text
        choices = copy->getModel()->createNode(XFATag::choiceList);
        copy->getElement(XFATag::ui)->setOneOfChild(choices.get());
    }
    makePlain(*copy, *choices);
    const xqMeasureRect widget = OffsetRect(field->getWidgetExtent(), field->getAbsolutePosition());
    const std::int32_t degrees = GetFieldRotation(field).getDegrees();
    const bool isSideways = degrees == 90 || degrees == 270;
    // The width runs along the lines of text, so for a field on its side it is the height of the
    // widget on the page.
    const xqMeasurement width = isSideways ? widget.getHeight() : widget.getWidth();
    setLength(*copy, XFATag::w, width);
    // A provisional height, replaced once the place is known. The measuring below subtracts from
    // the same 100 points, so the two have to agree.
    setLength(*copy, XFATag::h, points(100'000));

    XFADropDown list;
    const XFABoxModel box = CreateXFABoxModel(*copy, env, false);
    list.node = new XFALayoutNodeImpl(*copy, box);
    xqTextRegion* const text = GetLayoutNodeTextRegion(list.node);
    if (!text)
        return {};
    // The size has to be set before the rows are measured, as their height depends on it.
    if (IsFontSizeZero(copy, XFAFontOf::object))
        SetRegionFontSize(text, automaticSize);
    // Which are all as high.
    SetXFAEntryLines(*text, entries.first(std::min(entries.size(), mostRows)));

    const xqMeasureRect content = ComputeContentRect(list.node);
    // What the layout keeps for insets around the rows: if 97 of the 100 points are left for
    // content, each height below gets 3 added.
    const xqMeasurement around = points(100'000) - content.getHeight();
    const xqTextDisplay& lines = text->createDisplay();
    // Asked for no more rows than were put into the text. With two entries, the minimum and the
    // wanted height are both two rows.
    const auto heightOf = [&](std::size_t rows) { return lines.getLinesExtent(0, rows) + around; };
    list.place
        = PlaceXFADropDown(widget, degrees, visible, heightOf(std::min(entries.size(), fewestRows)),
            heightOf(std::min(entries.size(), mostRows)));
    // The box is sized as it lies on the page, so width and height change places for a field on
    // its side.
    box->setSize(isSideways ? list.place.height : width, isSideways ? width : list.place.height);
    list.node->setPosition(list.place.corner);
    return list;
}
