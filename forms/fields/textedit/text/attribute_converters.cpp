/*
 * Translates text attributes between the engine's xqTextAttr and the numbered attributes and
 * values of the editing interface. Reading fills a value and answers whether the attribute is
 * present; for a range it starts from the attributes that getTextAttr gathers. Writing sets the
 * attribute in the given xqTextAttr, and looks at the range where the new value depends on what is
 * there, as for shifts, relative line heights and tabs. Lists go their own way, through the
 * editor's list state.
 */
#include "forms/fields/textedit/text/attribute_converters.h"

#include "forms/engine/text/edit/editor.h"
#include "forms/fields/textedit/editor/user_units.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/colours.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

using Id = TextAttributeId;
using Value = TextAttributeValue;
using Align = xqTextAttr::HorizontalAlign;

// The index is the kind in a TextAttributeValue, from 0 for none to 4 for twice. readLineKind and
// LineCodeOfKind both go by it, so a change of order changes the meaning of kinds in both
// directions.
constexpr std::uint32_t lineCodes[] = {TextLineCode::none, TextLineCode::singleWords,
    TextLineCode::single, TextLineCode::twiceWords, TextLineCode::twice};

// Reading and writing both ask here first; an attribute that isn't a plain length gives nullopt
// and goes on to their switches.
std::optional<xqTextAttr::MeasureId> measureOf(Id id)
{
    switch (id) {
    case Id::leftMargin:
        return xqTextAttr::MarginLeft;
    case Id::rightMargin:
        return xqTextAttr::MarginRight;
    case Id::firstLineIndent:
        return xqTextAttr::TextIndent;
    case Id::spaceBefore:
        return xqTextAttr::SpaceBefore;
    case Id::spaceAfter:
        return xqTextAttr::SpaceAfter;
    default:
        return std::nullopt;
    }
}

xqTextAttr::EnumId directionOf(Id id)
{
    return id == Id::runDirection ? xqTextAttr::RunDirection : xqTextAttr::ParagraphDirection;
}

xqMeasurement lengthOf(const xqTextAttr& attr, xqTextAttr::MeasureId id)
{
    return attr.hasMeasure(id) ? attr.resolveMeasure(attr.getMeasure(id)) : xqMeasurement();
}

xqMeasurement sizeOf(const xqTextAttr& attr)
{
    return attr.hasSize() ? attr.getSize() : xqMeasurement();
}

// Positive downwards.
xqMeasurement shiftOf(const xqTextAttr& attr)
{
    return attr.hasBaselineShift() ? attr.getBaselineShift().resolveBaselineShift({}, sizeOf(attr))
                                   : xqMeasurement();
}

xqMeasurement lineHeightOfSize(const xqMeasurement& size)
{
    // A line is the size and a fifth: 12 points for a size of 10.
    return size + ScaleMeasurement(size, 0.2);
}

// Reading

bool readAlignment(const xqTextAttr& attr, Value::Measured& value)
{
    const Align align = attr.hasHorizontalAlign() ? attr.getHorizontalAlign() : Align::absent;
    if (align == Align::absent || align > Align::radix)
        return false;
    // Radix alignment also carries an offset. The others have a code one below the engine's
    // number, and anything between justify and radix reads as justify.
    if (align == Align::radix)
        value = {Value::radixAsRead, MeasurementToFixed(lengthOf(attr, xqTextAttr::RadixOffset))};
    else
        value.code
            = static_cast<std::int8_t>(static_cast<int>(std::min(align, Align::justify)) - 1);
    return true;
}

bool readLineKind(std::uint32_t code, std::int8_t& kind)
{
    const auto found = std::ranges::find(lineCodes, code);
    // A code that isn't in the table gives kind 0. The answer is a separate matter: it is false
    // just for an absent line.
    kind = static_cast<std::int8_t>(found == std::end(lineCodes) ? 0 : found - lineCodes);
    return code != TextLineCode::absent;
}

bool readLineSpacing(const xqTextAttr& attr, Value::Measured& value)
{
    const xqMeasurement height = lengthOf(attr, xqTextAttr::LineHeight);
    const xqMeasurement base = lineHeightOfSize(sizeOf(attr));
    // For a size of 10 the base is 12, so a height of 18 reads as one and a half, 24 as double and
    // 15 as exactly 15. Zero is how single spacing is stored; an absent height takes the same
    // branch but answers false. Without a size the base is zero, and a height other than zero
    // reads as exact.
    if (height.getValue() == 0)
        value.code = Value::singleSpacing;
    else if (height == ScaleMeasurement(base, 1.5))
        value.code = Value::oneAndAHalf;
    else if (height == base * 2)
        value.code = Value::doubleSpacing;
    else
        value = {Value::exactSpacing, MeasurementToFixed(height)};
    return attr.hasMeasure(xqTextAttr::LineHeight);
}

void readTabStops(const xqTextTabList& tabs, Value::Tabs& value)
{
    for (const xqTextTab& stop : tabs.getStops()) {
        // Stops beyond Tabs::most are left out, and alignments past decimal become left.
        if (value.count == Value::Tabs::most)
            return;
        const TabAlignment alignment = stop.getAlignment() <= TabAlignment::decimal
            ? stop.getAlignment()
            : TabAlignment::left;
        value.stops[value.count++]
            = {static_cast<std::int8_t>(alignment), MeasurementToUserUnits(stop.getPosition())};
    }
}

xqMeasurement nextDefaultTab(const xqTextTabList& tabs)
{
    const auto stops = tabs.getStops();
    return tabs.nextStop(stops.empty() ? xqMeasurement() : stops.back().getPosition())
        .getPosition();
}

// Writing

void writeAlignment(xqTextAttr& attr, const Value::Measured& value)
{
    if (value.code == Value::radixToWrite) {
        attr.setHorizontalAlign(Align::radix);
        attr.setMeasure(xqTextAttr::RadixOffset, MeasurementFromFixed(value.length));
    } else {
        // The code is one below the engine's number, as in readAlignment; a code outside left to
        // justifyAll becomes left.
        const bool isKnown = value.code >= Value::left && value.code <= Value::justifyAll;
        attr.setHorizontalAlign(isKnown ? static_cast<Align>(value.code + 1) : Align::left);
    }
}

// On adds a share of the size to the shift that is there and scales the size by shiftedSizeFactor.
// Off removes the whole shift and divides by the same factor, so a size of 12 that was shifted
// once is 12 again. `current` is the state before the change, `attr` takes the new one.
void writeShift(xqTextAttr& attr, const xqTextAttr& current, bool on, double shift)
{
    const xqMeasurement size = sizeOf(current);
    attr.setBaselineShift(
        on ? xqTextValue(ScaleMeasurement(size, shift) + shiftOf(current)) : xqTextValue());
    // Switching off where nothing is shifted must leave the size alone, or it would be divided
    // without having been multiplied. Without a common size there is nothing to scale.
    if (current.hasSize() && (on || shiftOf(current).getValue() != 0))
        attr.setSize(ScaleMeasurement(size, on ? shiftedSizeFactor : 1 / shiftedSizeFactor));
}

xqMeasurement lineHeightOf(const Value::Measured& value, const xqTextRange& range)
{
    switch (value.code) {
    case Value::oneAndAHalf:
        return ScaleMeasurement(ComputeBaseLineHeight(range), 1.5);
    case Value::doubleSpacing:
        return ComputeBaseLineHeight(range) * 2;
    case Value::exactSpacing:
        return MeasurementFromFixed(value.length);
    default:
        // Zero stands for single spacing, as readLineSpacing takes it.
        return {};
    }
}

xqTextTabList tabListOf(const Value::Tabs& value, const xqTextTabList& current)
{
    xqTextTabList tabs;
    // The new list replaces the old one whole, so the default stop is carried over.
    tabs.setDefaultStop(current.getDefaultStop());
    for (const auto& [code, position] :
        std::span(value.stops, std::min(value.count, Value::Tabs::most)))
        tabs.addStop(xqTextTab(MeasurementFromUserUnits(position),
            code >= 0 && code <= 3 ? static_cast<TabAlignment>(code) : TabAlignment::left));
    return tabs;
}

}

std::uint32_t LineCodeOfKind(int kind)
{
    // Kind 4 gives twice; 0, 5 and negative kinds give none.
    return kind > 0 && kind < std::ssize(lineCodes) ? lineCodes[kind] : TextLineCode::none;
}

std::uint32_t LineCodeOfCount(int count)
{
    return count == 1 ? TextLineCode::single
        : count == 2  ? TextLineCode::twice
                      : TextLineCode::none;
}

xqMeasurement ComputeBaseLineHeight(const xqTextRange& range)
{
    xqTextAttr common;
    range.getTextAttr(common);
    // Where the range has no common size, the size at its start, looked up towards the following
    // text, serves instead.
    return lineHeightOfSize(sizeOf(
        common.hasSize() ? common : range.getStart().getAttrAtOrDefault(TextLookup::following)));
}

bool ReadTextAttribute(const xqTextAttr& attr, Id id, Value& value)
{
    // Cleared so that nothing of an earlier read shows through. Several cases below fill the value
    // even where the attribute is absent, so the returned bool decides whether it counts.
    value = {};
    if (const auto measure = measureOf(id)) {
        value.length = MeasurementToFixed(lengthOf(attr, *measure));
        return attr.hasMeasure(*measure);
    }
    switch (id) {
    case Id::alignment:
        return readAlignment(attr, value.measured);
    case Id::verticalAlignment:
        if (!attr.hasVerticalAlign())
            return false;
        value.code = static_cast<std::int8_t>(static_cast<int>(attr.getVerticalAlign()) - 1);
        return true;
    case Id::color: {
        const ColorSpec rgb = ToColorSpec(attr.getColour());
        value.color = {rgb.space, rgb.components[0], rgb.components[1], rgb.components[2]};
        return attr.hasColour();
    }
    case Id::typeface:
        // release gives up the handle, so whoever holds the value owns it from here on.
        if (attr.hasTypeface())
            value.typeface = NewASTextFromXQString(attr.getTypeface()).release();
        return attr.hasTypeface();
    case Id::size:
        value.size = sizeOf(attr).toUnits(MeasureUnit::point);
        return attr.hasSize();
    case Id::bold:
        value.flag = attr.getWeight() == xqTextAttr::boldWeight;
        return attr.hasWeight();
    case Id::italic:
        value.flag = attr.hasItalic() && attr.isItalic();
        return attr.hasItalic();
    case Id::subscript:
    case Id::superscript:
        // A shift of zero counts as present but is neither of the two; a downward one is
        // subscript, another superscript.
        value.flag = attr.hasBaselineShift() && !attr.getBaselineShift().isZero()
            && attr.getBaselineShift().isDownward() == (id == Id::subscript);
        return attr.hasBaselineShift();
    case Id::lineThrough:
        value.code = attr.getLineThrough() == TextLineCode::twice
            ? 2
            : attr.getLineThrough() == TextLineCode::single;
        // The count is 0, 1 or 2. Turning it back into a code shows whether it says enough:
        // twiceWords gives count 0, hence none, which differs, so the answer is false.
        return attr.getLineThrough() == LineCodeOfCount(value.code);
    case Id::underline:
        return readLineKind(attr.getUnderline(), value.code);
    case Id::overline:
        return readLineKind(attr.getOverline(), value.code);
    case Id::lineSpacing:
        return readLineSpacing(attr, value.measured);
    case Id::baselineShift:
        value.length = MeasurementToFixed(-shiftOf(attr));
        return attr.hasBaselineShift();
    case Id::runDirection:
    case Id::paragraphDirection:
        value.code = static_cast<std::int8_t>(attr.getEnum(directionOf(id)));
        return attr.getEnum(directionOf(id)) <= xqTextAttr::rightToLeft;
    case Id::tabInterval:
        value.length = MeasurementToUserUnits(attr.getTabs().getDefaultStop().getPosition());
        return attr.hasTabs();
    case Id::tabStops:
        readTabStops(attr.getTabs(), value.tabs);
        return attr.hasTabs();
    case Id::nextDefaultTab:
        value.length = MeasurementToUserUnits(nextDefaultTab(attr.getTabs()));
        return attr.hasTabs();
    default:
        return false;
    }
}

bool WriteTextAttribute(xqTextAttr& attr, Id id, const Value& value, const xqTextRange& range)
{
    if (const auto measure = measureOf(id)) {
        attr.setMeasure(*measure, MeasurementFromFixed(value.length));
        return true;
    }
    const auto current = [&] {
        xqTextAttr common;
        range.getTextAttr(common);
        return common;
    };
    switch (id) {
    case Id::alignment:
        writeAlignment(attr, value.measured);
        return true;
    case Id::verticalAlignment:
        attr.setVerticalAlign(VerticalAlignOfCode(value.code));
        return true;
    case Id::color:
        attr.setColour({value.color.red, value.color.green, value.color.blue, fixedOne});
        return true;
    case Id::typeface:
        attr.setTypeface(xqString(CAS::Text::fromTextHandle(value.typeface).utf8()));
        return true;
    case Id::size:
        attr.setSize(MeasurementFromFixed(PeluSupport.floatToFixed(value.size)));
        return true;
    case Id::bold:
        attr.setWeight(value.flag ? xqTextAttr::boldWeight : xqTextAttr::normalWeight);
        return true;
    case Id::italic:
        attr.setItalic(value.flag);
        return true;
    case Id::subscript:
    case Id::superscript:
        writeShift(
            attr, current(), value.flag, id == Id::subscript ? subscriptShift : superscriptShift);
        return true;
    case Id::lineThrough:
        attr.setLineThrough(LineCodeOfCount(value.code));
        return true;
    case Id::underline:
        attr.setUnderline(LineCodeOfKind(value.code));
        return true;
    case Id::overline:
        attr.setOverline(LineCodeOfKind(value.code));
        return true;
    case Id::lineSpacing:
        attr.setMeasure(xqTextAttr::LineHeight, lineHeightOf(value.measured, range));
        return true;
    case Id::baselineShift:
        attr.setBaselineShift(MeasurementFromFixed(value.length));
        return true;
    case Id::runDirection:
    case Id::paragraphDirection:
        // Directions outside neutral to rightToLeft are refused with nothing written, where an
        // unknown alignment is replaced by left.
        if (value.code < Value::neutral || value.code > Value::rightToLeft)
            return false;
        attr.setEnum(directionOf(id), static_cast<std::uint32_t>(value.code));
        return true;
    case Id::tabInterval: {
        // setTabs takes a whole list, so the present stops are copied and the default stop alone
        // is changed.
        xqTextTabList tabs = current().getTabs();
        tabs.setDefaultStop(xqTextTab(MeasurementFromUserUnits(value.length)));
        attr.setTabs(tabs);
        return true;
    }
    case Id::tabStops:
        attr.setTabs(tabListOf(value.tabs, current().getTabs()));
        return true;
    default:
        return false;
    }
}

bool GetListAttribute(const xqTextRange& range, Id id, Value::List& value)
{
    const auto list = xqTextEditor::getListState(range);
    // A list of the other kind answers false too and leaves the value as it was: a numbered list
    // isn't found under bulletedList.
    if (!list
        || list->kind
            != (id == Id::bulletedList ? StyleKind::unorderedList : StyleKind::orderedList))
        return false;
    value = {.style = static_cast<std::uint32_t>(list->format),
        .start = list->start,
        .continues = list->continuation};
    return true;
}

bool ReadRangeAttribute(const xqTextRange& range, TextAttributeId id, TextAttributeValue& value)
{
    using enum TextAttributeId;
    // ReadTextAttribute knows no lists, so these two go to the editor's list state.
    if (id == bulletedList || id == numberedList)
        return GetListAttribute(range, id, value.list);
    xqTextAttr attr;
    range.getTextAttr(attr);
    if (!ReadTextAttribute(attr, id, value))
        return false;
    // ReadTextAttribute tests just the range of the direction; here it must be set as well.
    if (id == runDirection || id == paragraphDirection)
        return attr.hasEnum(
            id == runDirection ? xqTextAttr::RunDirection : xqTextAttr::ParagraphDirection);
    if (id != tabStops)
        return true;
    // Replaces what readTabStops chose for alignments past decimal: here they become decimal, not
    // left. The count can't exceed the number of stops, so the index holds.
    for (std::uint32_t i = 0; i < value.tabs.count; ++i)
        value.tabs.stops[i].code = static_cast<std::int8_t>(
            std::min(attr.getTabs().getStops()[i].getAlignment(), TabAlignment::decimal));
    return range.countParagraphs() == 0;
}
