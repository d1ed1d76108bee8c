#include "forms/ui/textedit/editor/attribute_codes.h"
#include "forms/ui/textedit/editor/editor.h"
#include "forms/ui/textedit/editor/user_units.h"
#include "forms/ui/textedit/gfx/lengths.h"
#include "forms/ui/textedit/text/text_handler.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_support.h"

namespace {

using Value = TextAttributeValue;

Fixed lengthOf(const xqTextAttr& attr, xqTextAttr::MeasureId id)
{
    return attr.hasMeasure(id) ? MeasurementToFixed(attr.resolveMeasure(attr.getMeasure(id))) : 0;
}

Value::Measured alignmentOf(const xqTextAttr& attr)
{
    using enum xqTextAttr::HorizontalAlign;
    switch (attr.getHorizontalAlign()) {
    case center:
    case combCenter:
        return {Value::centre};
    case right:
    case combRight:
        return {Value::right};
    case justify:
    case justifyAll:
        return {Value::justify};
    case radix:
        return {Value::radixAsRead, lengthOf(attr, xqTextAttr::RadixOffset)};
    default:
        return {Value::left};
    }
}

Value::Measured lineSpacingOf(const xqTextAttr& attr)
{
    const xqMeasurement height = attr.resolveMeasure(attr.getMeasure(xqTextAttr::LineHeight));
    if (height.getValue() == 0)
        return {Value::singleSpacing};
    for (const std::int8_t spacing : {Value::oneAndAHalf, Value::doubleSpacing}) {
        if (height == lineHeightOf(attr, spacing))
            return {spacing};
    }
    return {Value::exactSpacing, MeasurementToFixed(height)};
}

bool readLine(std::span<const std::uint32_t> codes, std::uint32_t code, Value& value)
{
    const auto found = std::ranges::find(codes, code);
    value.code = static_cast<std::int8_t>(found - codes.begin());
    return found != codes.end();
}

bool readDirection(const xqTextAttr& attr, xqTextAttr::EnumId id, Value& value)
{
    value.code = static_cast<std::int8_t>(attr.getEnum(id));
    return attr.hasEnum(id);
}

void readTabStops(const xqTextTabList& list, Value::Tabs& tabs)
{
    for (const xqTextTab& stop : list.getStops()) {
        if (tabs.count == Value::Tabs::most)
            break;
        tabs.stops[tabs.count++]
            = {static_cast<std::int8_t>(std::min(stop.getAlignment(), TabAlignment::decimal)),
                MeasurementToUserUnits(stop.getPosition())};
    }
}

xqMeasurement nextDefaultTabOf(const xqTextTabList& list)
{
    const auto stops = list.getStops();
    return list.nextStop(stops.empty() ? xqMeasurement() : stops.back().getPosition())
        .getPosition();
}

bool readList(const xqTextRange& range, StyleKind kind, Value::List& list)
{
    const auto state = xqTextEditor::getListState(range);
    if (!state || state->kind != kind)
        return false;
    list = {.style = static_cast<std::uint32_t>(state->format),
        .start = state->start,
        .continues = state->continuation};
    return true;
}

bool getAttributeFrom(const xqTextRange& range, TextAttributeId id, Value& value)
{
    xqTextAttr attr;
    range.getTextAttr(attr);
    const xqTextValue& shift = attr.getBaselineShift();
    using enum TextAttributeId;
    switch (id) {
    case alignment:
        value.measured = alignmentOf(attr);
        return attr.hasHorizontalAlign();
    case verticalAlignment:
        value.code = static_cast<std::int8_t>(static_cast<int>(attr.getVerticalAlign()) - 1);
        return attr.hasVerticalAlign();
    case color:
        value.color = {ColorSpec::rgb, PeluSupport.floatToFixed(attr.getColour().getRed()),
            PeluSupport.floatToFixed(attr.getColour().getGreen()),
            PeluSupport.floatToFixed(attr.getColour().getBlue())};
        return attr.hasColour();
    case typeface:
        if (attr.hasTypeface())
            value.typeface = NewASTextFromXQString(attr.getTypeface()).release();
        return attr.hasTypeface();
    case size:
        value.size = attr.getSize().toUnits(MeasureUnit::point);
        return attr.hasSize();
    case bold:
        value.flag = attr.getWeight() == xqTextAttr::boldWeight;
        return attr.hasWeight();
    case italic:
        value.flag = attr.isItalic();
        return attr.hasItalic();
    case subscript:
    case superscript:
        value.flag = !shift.isZero() && shift.isDownward() == (id == subscript);
        return attr.hasBaselineShift();
    case lineThrough:
        return readLine(lineThroughCodes, attr.getLineThrough(), value);
    case underline:
        return readLine(lineCodes, attr.getUnderline(), value);
    case overline:
        return readLine(lineCodes, attr.getOverline(), value);
    case lineSpacing:
        value.measured = lineSpacingOf(attr);
        return attr.hasMeasure(xqTextAttr::LineHeight);
    case leftMargin:
    case rightMargin:
    case firstLineIndent:
    case spaceBefore:
    case spaceAfter:
        value.length = lengthOf(attr, measureOf(id));
        return attr.hasMeasure(measureOf(id));
    case baselineShift:
        value.length = PeluSupport.floatToFixed(std::atof(shift.formatBaselineShift().c_str()));
        return attr.hasBaselineShift();
    case runDirection:
        return readDirection(attr, xqTextAttr::RunDirection, value);
    case paragraphDirection:
        return readDirection(attr, xqTextAttr::ParagraphDirection, value);
    case tabInterval:
        value.length = MeasurementToUserUnits(attr.getTabs().getDefaultStop().getPosition());
        return attr.hasTabs();
    case tabStops:
        readTabStops(attr.getTabs(), value.tabs);
        return attr.hasTabs() && range.countParagraphs() == 0;
    case nextDefaultTab:
        value.length = MeasurementToUserUnits(nextDefaultTabOf(attr.getTabs()));
        return attr.hasTabs();
    case bulletedList:
        return readList(range, StyleKind::unorderedList, value.list);
    case numberedList:
        return readList(range, StyleKind::orderedList, value.list);
    default:
        return false;
    }
}

}

bool PeluTextEditor::getAttributeOf(
    const xqTextRange& range, TextAttributeId id, Value& value) const
{
    value = {};
    if (id == TextAttributeId::digits) {
        value.digitZero = handler_.getDigitZero();
        return true;
    }
    const bool isPresent = getAttributeFrom(range, id, value);
    if (!isPresent)
        value = {};
    return isPresent;
}

bool PeluTextEditor::getAttribute(TextAttributeId id, Value& value) const
{
    return getAttributeOf(selection_, id, value);
}

bool PeluTextEditor::getRangeAttribute(
    TextAttributeId id, Value& value, std::uint32_t start, std::uint32_t end) const
{
    return getAttributeOf(checkedRangeOf(start, end), id, value);
}
