/*
 * Changes attributes of text, from weight and tab stops to lists and indents. The public setters
 * lead to setAttributeOf, which sends some ids their own ways and has attributesFor turn the
 * others into an xqTextAttr, where an empty one means no change. On an empty range a character
 * attribute restyles the caret alone; other attribute changes go through restyleRange, which
 * describes the change first and then hands the operation to applyChange. A restyle may run on a
 * scratch copy as well as on the editor's stream, so it must work on the range it is given.
 */
#include "forms/engine/text/model/edit.h"
#include "forms/ui/textedit/editor/attribute_codes.h"
#include "forms/ui/textedit/editor/operation.h"
#include "forms/ui/textedit/editor/user_units.h"
#include "forms/ui/textedit/gfx/lengths.h"
#include "forms/ui/textedit/text/spans.h"
#include "forms/util/strings/engine_strings.h"

namespace {

using Value = TextAttributeValue;

// Takes the place of a TextAttributeId in the change record, so no id may have this number.
constexpr std::uint8_t plainStyleChange = 99;
constexpr double shiftedScale = 0.66; // of the size of subscripts and superscripts
constexpr double largestSize = 32767;

bool isOfCharacters(TextAttributeId id)
{
    // Relies on the order in which the ids are declared: a new one between color and overline
    // counts as a character attribute.
    return (id >= TextAttributeId::color && id <= TextAttributeId::overline)
        || id == TextAttributeId::baselineShift;
}

// Gives each run of the range what `change` answers for its attributes.
template <class Change> void restyleRuns(xqTextRange& range, Change change)
{
    xqTextStream& stream = *range.getStream();
    // With no characters to walk over, the attributes at the caret are changed and set on the
    // range itself.
    if (range.isEmpty())
        return range.setTextAttr(change(range.getStart().getAttrAtOrDefault()));
    const std::size_t end = range.getEnd().getIndex();
    const auto attrAt = [&](std::size_t index) {
        return &xqTextPosnBase(&stream, index).getAttrAtOrDefault(TextLookup::following);
    };
    TextEdit::run(stream, [&] {
        for (std::size_t from = range.getStart().getIndex(), to = from; from < end; from = to) {
            const xqTextAttr* attr = attrAt(from);
            // Runs are told apart by the address of their attributes, not by comparing contents.
            // If elements 0 to 3 share one object and 4 to 9 another, the stream is changed for 0
            // to 4 and then for 4 to 10, the end being exclusive.
            while (++to < end && attrAt(to) == attr) { }
            stream.setTextAttr(from, to, change(*attr), true);
        }
    });
}

xqTextAttr shifted(const xqTextAttr& run, double ofSize)
{
    xqTextAttr attr;
    // Shift and size are both fractions of the run's size, so without one the result stays empty.
    if (!run.hasSize())
        return attr;
    // For an unshifted run of 12 points, a subscript (0.15) gets a shift of 1.8 and a superscript
    // (-0.31) one of -3.72; both get a size of 7.92.
    attr.setBaselineShift(ScaleMeasurement(run.getSize(), ofSize) - run.getBaselineShift().length);
    attr.setSize(ScaleMeasurement(run.getSize(), shiftedScale));
    return attr;
}

xqTextAttr unshifted(const xqTextAttr& run)
{
    using enum xqTextValue::Kind;
    xqTextAttr attr;
    attr.setBaselineShift({});
    // Shifts by keyword make the text smaller only as it is laid out.
    const xqTextValue& shift = run.getBaselineShift();
    // Undoes the scaling of shifted: 7.92 / 0.66 gives 12 again. A run that was not shifted, or
    // was shifted by keyword, keeps its size, which would otherwise grow with each call.
    if (!shift.isZero() && shift.kind != subscript && shift.kind != superscript && run.hasSize())
        attr.setSize(ScaleMeasurement(run.getSize(), 1 / shiftedScale));
    return attr;
}

xqTextAttr plain(const xqTextAttr& run)
{
    // Starts from the unshifted run, so that size and baseline are put right too. Colour and
    // typeface are not set here.
    xqTextAttr attr = unshifted(run);
    attr.setWeight(xqTextAttr::normalWeight);
    attr.setItalic(false);
    attr.setUnderline(TextLineCode::none);
    return attr;
}

std::uint32_t lineCodeOf(std::span<const std::uint32_t> codes, std::int8_t kind)
{
    // The length of the table is the limit: kind 3 is valid among the five lineCodes, but gives
    // none with the three lineThroughCodes. Negative kinds give none as well.
    return kind >= 0 && kind < std::ssize(codes) ? codes[kind] : TextLineCode::none;
}

void writeAlignment(const Value::Measured& alignment, xqTextAttr& attr)
{
    using Align = xqTextAttr::HorizontalAlign;
    // The engine's values lie one above these codes. A code that fits neither branch leaves attr
    // empty, and so changes nothing.
    if (alignment.code >= Value::left && alignment.code <= Value::justifyAll) {
        attr.setHorizontalAlign(static_cast<Align>(alignment.code + 1));
    } else if (alignment.code == Value::radixToWrite) {
        attr.setHorizontalAlign(Align::radix);
        attr.setMeasure(xqTextAttr::RadixOffset, MeasurementFromFixed(alignment.length));
    }
}

void writeLineSpacing(const xqTextRange& range, const Value::Measured& spacing, xqTextAttr& attr)
{
    xqTextAttr common;
    range.getTextAttr(common);
    // A range of mixed sizes has no common one, so the size at its start decides the line height.
    if (!common.hasSize())
        common = range.getStart().getAttrAtOrDefault(TextLookup::following);
    // Single spacing writes an empty measure instead of a height. For text of 10 points,
    // lineHeightOf gives 10 * 1.2 * 1.5 = 18 for one and a half lines and 24 for two.
    if (spacing.code == Value::singleSpacing)
        attr.setMeasure(xqTextAttr::LineHeight, {});
    else if (spacing.code == Value::oneAndAHalf || spacing.code == Value::doubleSpacing)
        attr.setMeasure(xqTextAttr::LineHeight, lineHeightOf(common, spacing.code));
    else if (spacing.code == Value::exactSpacing)
        attr.setMeasure(xqTextAttr::LineHeight, MeasurementFromFixed(spacing.length));
}

xqTextTabList tabsOf(const xqTextRange& range)
{
    xqTextAttr common;
    range.getTextAttr(common);
    // Paragraphs whose tabs differ count as having none, so a change then starts from an empty
    // list.
    return common.hasTabs() ? common.getTabs() : xqTextTabList();
}

xqTextTabList withStops(const xqTextTabList& old, const Value::Tabs& tabs)
{
    xqTextTabList list;
    // The new stops replace the old ones altogether; only the default stop is carried over.
    list.setDefaultStop(old.getDefaultStop());
    // The count comes from the caller and is capped at what the array holds.
    for (const Value::Measured& stop :
        std::span{tabs.stops, std::min(tabs.count, Value::Tabs::most)}) {
        const auto alignment = static_cast<TabAlignment>(stop.code);
        list.addStop(xqTextTab(MeasurementFromUserUnits(stop.length),
            alignment <= TabAlignment::decimal ? alignment : TabAlignment::left));
    }
    return list;
}

bool isOneOfThree(std::int8_t code)
{
    return code >= 0 && code <= 2;
}

// Empty for a value that means nothing.
xqTextAttr attributesFor(const xqTextRange& range, TextAttributeId id, const Value& value)
{
    xqTextAttr attr;
    using enum TextAttributeId;
    switch (id) {
    case alignment:
        writeAlignment(value.measured, attr);
        break;
    case verticalAlignment:
        // Codes 0 to 2 become the engine's values 1 to 3; any other code leaves attr empty.
        if (isOneOfThree(value.code))
            attr.setVerticalAlign(static_cast<xqTextAttr::VerticalAlign>(value.code + 1));
        break;
    case color:
        attr.setColour({value.color.red, value.color.green, value.color.blue, fixedOne});
        break;
    case typeface:
        attr.setTypeface(xqString(CAS::Text::fromTextHandle(value.typeface).utf8()));
        break;
    case size:
        // A negative size is ignored, while one of 40000 becomes 32767 points.
        if (value.size >= 0)
            attr.setSize(xqMeasurement::of(std::min(value.size, largestSize), MeasureUnit::point));
        break;
    case bold:
        attr.setWeight(value.flag ? xqTextAttr::boldWeight : xqTextAttr::normalWeight);
        break;
    case italic:
        attr.setItalic(value.flag);
        break;
    case lineThrough:
        // Unlike the cases above, an unknown code is not ignored here or in the next two: it
        // writes none and so takes the line away.
        attr.setLineThrough(lineCodeOf(lineThroughCodes, value.code));
        break;
    case underline:
        attr.setUnderline(lineCodeOf(lineCodes, value.code));
        break;
    case overline:
        attr.setOverline(lineCodeOf(lineCodes, value.code));
        break;
    case lineSpacing:
        writeLineSpacing(range, value.measured, attr);
        break;
    case leftMargin:
    case rightMargin:
    case firstLineIndent:
    case spaceBefore:
    case spaceAfter:
        // measureOf finds its entry by the distance from leftMargin, so only these five ids, in
        // their declared order, may come here.
        attr.setMeasure(measureOf(id), MeasurementFromFixed(value.length));
        break;
    case baselineShift:
        attr.setBaselineShift(MeasurementFromFixed(value.length));
        break;
    case runDirection:
    case paragraphDirection:
        if (isOneOfThree(value.code)) {
            // These codes are the engine's own values, so nothing is added to them.
            attr.setEnum(
                id == runDirection ? xqTextAttr::RunDirection : xqTextAttr::ParagraphDirection,
                value.code);
        }
        break;
    case tabInterval: {
        // setTabs takes a whole list, so the existing stops are fetched first and only the
        // interval is replaced.
        xqTextTabList tabs = tabsOf(range);
        tabs.setDefaultStop(xqTextTab(MeasurementFromUserUnits(value.length)));
        attr.setTabs(tabs);
        break;
    }
    case tabStops:
        attr.setTabs(withStops(tabsOf(range), value.tabs));
        break;
    default:
        break;
    }
    return attr;
}

}

void PeluTextEditor::setAttribute(TextAttributeId id, const Value& value)
{
    // A copy, so that the range stays put if the selection moves while the change is carried out.
    setAttributeOf(xqTextRange(selection_), id, value);
}

void PeluTextEditor::setRangeAttribute(
    TextAttributeId id, const Value& value, std::uint32_t start, std::uint32_t end)
{
    setAttributeOf(checkedRangeOf(start, end), id, value);
}

void PeluTextEditor::setAttributeOf(
    const xqTextRange& range, TextAttributeId id, const Value& value)
{
    using enum TextAttributeId;
    switch (id) {
    case subscript:
    case superscript:
        return applyAttributeChange(range, id, [&](xqTextRange& text) {
            restyleRuns(text, [&](const xqTextAttr& run) {
                // The fractions are of each run's own size, which is why this goes run by run
                // instead of through attributesFor.
                return value.flag ? shifted(run, id == subscript ? 0.15 : -0.31) : unshifted(run);
            });
        });
    case digits:
        return handler_.setDigitZero(value.digitZero, isRich_);
    case paragraphDirection:
        return setParagraphDirection(range, value.code);
    case bulletedList:
        // Lists, like the indents below, act on the selection and not on the range passed in.
        return applyList(StyleKind::unorderedList, value.list);
    case numberedList:
        return applyList(StyleKind::orderedList, value.list);
    case decreaseIndent:
    case increaseIndent:
        return changeIndent(id);
    default:
        // The change record names tab stops as tabInterval, though the attributes are made for the
        // real id.
        return applyAttributeChange(
            range, id == tabStops ? tabInterval : id, attributesFor(range, id, value));
    }
}

void PeluTextEditor::applyAttributeChange(
    const xqTextRange& range, TextAttributeId id, const xqTextAttr& attr)
{
    if (attr.isEmpty())
        return;
    applyAttributeChange(range, id, [&](xqTextRange& text) {
        // Vertical alignment goes to the handler when the text is the editor's own. A scratch copy
        // has another stream and takes it as a plain attribute, so that describing a change does
        // not already carry it out.
        if (attr.hasVerticalAlign() && text.getStream() == getStream())
            handler_.setVerticalAlignment(attr.getVerticalAlign());
        else
            text.setTextAttr(attr);
    });
}

void PeluTextEditor::applyAttributeChange(
    const xqTextRange& range, TextAttributeId id, const Restyle& restyle)
{
    // Paragraph attributes have something to change even at a caret, so they go on as a real
    // change.
    if (!range.isEmpty() || !isOfCharacters(id))
        return restyleRange(static_cast<std::uint8_t>(id), range, restyle);
    // That is how what is typed next will look, and no change yet.
    xqTextRange caret = range;
    restyle(caret);
    refresh(true);
}

// The client sees the text as it will look.
void PeluTextEditor::restyleRange(
    std::uint8_t kind, const xqTextRange& range, const Restyle& restyle)
{
    EditChangeRecord change = describeChange(kind, range);
    change.change = OwnedText{NewASTextFromXQString(range.getText()).release()};
    // The restyle runs on a copy here, which shows the result as spans while the editor's stream
    // is still untouched.
    if (isRich_) {
        xqTextStream copy;
        prepareScratchStream(copy, false);
        xqTextRange all(&range.copyToStream(copy));
        restyle(all);
        change.richChange = StreamToSpans(copy, true);
    }
    applyChange(change, {.code = Operation::restyleRange, .range = range, .restyle = restyle});
}

// Text that keeps to the side where its lines begin goes on doing so.
void PeluTextEditor::setParagraphDirection(const xqTextRange& range, std::int8_t direction)
{
    constexpr TextAttributeId id = TextAttributeId::paragraphDirection;
    Value before, alignment;
    // Has to be read before the new direction is written, since the comparison below needs the old
    // one.
    getAttributeOf(range, id, before);
    applyAttributeChange(range, id, attributesFor(range, id, {.code = direction}));
    const bool isRightToLeft = direction == Value::rightToLeft;
    // Left-aligned text turned right-to-left becomes right-aligned, and the reverse. Centred text,
    // text of mixed alignment and text that already had the direction keep what they have.
    if ((isRightToLeft || direction == Value::leftToRight) && before.code != direction
        && getAttributeOf(range, TextAttributeId::alignment, alignment)
        && alignment.code == (isRightToLeft ? Value::left : Value::right)) {
        setAttributeOf(range, TextAttributeId::alignment,
            {.measured = {isRightToLeft ? Value::right : Value::left}});
    }
}

void PeluTextEditor::applyList(StyleKind kind, const Value::List& list)
{
    const auto format = static_cast<ListFormat>(list.style);
    // An unknown format is dropped before any text is touched.
    if (format > ListFormat::upperRoman)
        return;
    changeText(selection_, " ",
        {.code = Operation::applyList,
            .list = makeListCommand(kind, format, list.start, list.continues, list.force)});
}

void PeluTextEditor::changeIndent(TextAttributeId id)
{
    const bool increases = id == TextAttributeId::increaseIndent;
    xqTextRange words = selection_;
    // Without a word at the selection, only a list item can still be indented.
    if (!words.selectWord() && !FindListItemAt(words.getAnchor()))
        return;
    // A bare caret goes to the end of its word before the change is applied.
    if (selection_.isEmpty())
        applyCaretMove(words.getEnd(), false, Atomic::never);
    // Only an increase can make the text too large, so a decrease is not tested.
    if (increases && !handler_.fitsWithTab(words))
        return;
    applyAttributeChange(words, id,
        [&](xqTextRange& text) { increases ? text.increaseIndent() : text.decreaseIndent(); });
}

void PeluTextEditor::makePlain()
{
    // Noted before the restyle, as it decides both what is restyled and whether the caret is moved
    // afterwards.
    const bool isForAll = selection_.isEmpty();
    restyleRange(plainStyleChange, isForAll ? xqTextRange(getStream()) : selection_,
        [](xqTextRange& text) { restyleRuns(text, plain); });
    if (isForAll)
        moveToEdge(true, true, false);
}
