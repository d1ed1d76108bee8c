/*
 * Changes the look of text. Calls for the selection and for a range of indices meet in one
 * dispatcher, which turns most attributes into a restyling function, hands digits to the handler
 * and sends lists on as a text change. For rich text the function runs on a copy first, to show
 * the client the result, and on the text itself once applyChange has the client's consent. A
 * character attribute set at a bare caret takes a shorter way and asks nobody.
 */
#include "forms/engine/text/model/edit.h"
#include "forms/fields/textedit/editor/operation.h"
#include "forms/fields/textedit/text/attribute_converters.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/util/strings/engine_strings.h"

namespace {

using Value = TextAttributeValue;

// The kind that the record of makePlain carries, where the other restyles carry the id of their
// attribute.
constexpr std::uint8_t plainStyleChange = 99;

// Leans on the order of the enumeration: an id added between color and overline counts as one of
// characters, and is then set at a bare caret without a change record.
bool isOfCharacters(TextAttributeId id)
{
    return (id >= TextAttributeId::color && id <= TextAttributeId::overline)
        || id == TextAttributeId::baselineShift;
}

// Gives each run of the range what `change` answers for its attributes.
template <class Change> void restyleRuns(xqTextRange& range, Change change)
{
    xqTextStream& stream = *range.getStream();
    // An empty range has no runs to walk, so the change is worked out from the attributes at its
    // start and set on the range.
    if (range.isEmpty())
        return range.setTextAttr(change(range.getStart().getAttrAtOrDefault()));
    const std::size_t end = range.getEnd().getIndex();
    // Runs are told apart by the address of their attributes, not by their values. If indices 0 to
    // 2 share one object and 3 to 4 another, the loop restyles 0 to 3 and then 3 to 5, the end
    // being exclusive.
    const auto attrAt = [&](std::size_t index) {
        return &xqTextPosnBase(&stream, index).getAttrAtOrDefault(TextLookup::following);
    };
    TextEdit::run(stream, [&] {
        for (std::size_t from = range.getStart().getIndex(), to = from; from < end; from = to) {
            const xqTextAttr* attr = attrAt(from);
            while (++to < end && attrAt(to) == attr) { }
            stream.setTextAttr(from, to, change(*attr), true);
        }
    });
}

// Shift and new size both come from the size the run has now, so runs of different sizes each get
// their own. A run without a size yields no attributes.
xqTextAttr shifted(const xqTextAttr& run, double ofSize)
{
    xqTextAttr attr;
    if (!run.hasSize())
        return attr;
    attr.setBaselineShift(ScaleMeasurement(run.getSize(), ofSize) - run.getBaselineShift().length);
    attr.setSize(ScaleMeasurement(run.getSize(), shiftedSizeFactor));
    return attr;
}

// Gives back the size that shifted() took: were the factor 0.5, a run brought from 12 to 6 would
// return to 12. A run that has no shift keeps its size, or it would grow each time this is
// applied.
xqTextAttr unshifted(const xqTextAttr& run)
{
    using enum xqTextValue::Kind;
    xqTextAttr attr;
    attr.setBaselineShift({});
    // Shifts by keyword make the text smaller only as it is laid out.
    const xqTextValue& shift = run.getBaselineShift();
    if (!shift.isZero() && shift.kind != subscript && shift.kind != superscript && run.hasSize())
        attr.setSize(ScaleMeasurement(run.getSize(), 1 / shiftedSizeFactor));
    return attr;
}

// Goes through unshifted() so that the size lost to a shift is restored as well. What isn't named
// here, such as the color, is left out of the result.
xqTextAttr plain(const xqTextAttr& run)
{
    xqTextAttr attr = unshifted(run);
    attr.setWeight(xqTextAttr::normalWeight);
    attr.setItalic(false);
    attr.setUnderline(TextLineCode::none);
    return attr;
}

// The converters would put another value in the place of one that isn't.
bool isMeaningful(TextAttributeId id, const Value& value)
{
    // Negative codes are refused too, as the code is signed.
    const auto isUpTo = [&](int last) { return value.code >= 0 && value.code <= last; };
    switch (id) {
    case TextAttributeId::alignment:
        return isUpTo(Value::justifyAll) || value.code == Value::radixToWrite;
    case TextAttributeId::verticalAlignment:
        return isUpTo(2);
    case TextAttributeId::lineSpacing:
        return isUpTo(Value::exactSpacing);
    case TextAttributeId::size:
        return value.size >= 0;
    default:
        return true;
    }
}

// Empty for a value that means nothing.
xqTextAttr attributesFor(const xqTextRange& range, TextAttributeId id, const Value& value)
{
    xqTextAttr attr;
    if (isMeaningful(id, value))
        WriteTextAttribute(attr, id, value, range);
    return attr;
}

}

// Works on a copy of the selection, since making the change can select something else while the
// range is still needed.
void PeluTextEditor::setAttribute(TextAttributeId id, const Value& value)
{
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
        // A restyle by runs, because the new shift depends on the size of each run; one set of
        // attributes for the whole range couldn't express that.
        return applyAttributeChange(range, id, [&](xqTextRange& text) {
            restyleRuns(text, [&](const xqTextAttr& run) {
                return value.flag
                    ? shifted(run, id == subscript ? subscriptShift : superscriptShift)
                    : unshifted(run);
            });
        });
    case digits:
        return handler_.setDigitZero(value.digitZero, isRich_);
    case paragraphDirection:
        return setParagraphDirection(range, value.code);
    case bulletedList:
        // Lists and indents work on the selection, not on the range that was passed in.
        return applyList(StyleKind::unorderedList, value.list);
    case numberedList:
        return applyList(StyleKind::orderedList, value.list);
    case decreaseIndent:
    case increaseIndent:
        return changeIndent(id);
    default:
        // Tab stops are announced to the client under the id of the tab interval, but their value
        // is still converted under their own id.
        return applyAttributeChange(
            range, id == tabStops ? tabInterval : id, attributesFor(range, id, value));
    }
}

void PeluTextEditor::applyAttributeChange(
    const xqTextRange& range, TextAttributeId id, const xqTextAttr& attr)
{
    // A value that means nothing arrives here as an empty set. Stopping now spares the client a
    // proposal that changes nothing.
    if (attr.isEmpty())
        return;
    applyAttributeChange(range, id, [&](xqTextRange& text) {
        // In the field's own stream the vertical alignment is the handler's affair. The scratch
        // copy that restyleRange makes is another stream and takes it as an ordinary attribute, so
        // that it shows in the record.
        if (attr.hasVerticalAlign() && text.getStream() == getStream())
            handler_.setVerticalAlignment(attr.getVerticalAlign());
        else
            text.setTextAttr(attr);
    });
}

void PeluTextEditor::applyAttributeChange(
    const xqTextRange& range, TextAttributeId id, const Restyle& restyle)
{
    // Attributes that aren't of characters go on to the client even for an empty range; a color at
    // a bare caret doesn't.
    if (!range.isEmpty() || !isOfCharacters(id))
        return restyleRange(static_cast<std::uint8_t>(id), range, restyle);
    // What is typed next will look like this; nothing changes yet.
    xqTextRange caret = range;
    restyle(caret);
    refresh(true);
}

// The client sees the text as it will look.
void PeluTextEditor::restyleRange(
    std::uint8_t kind, const xqTextRange& range, const Restyle& restyle)
{
    EditChangeRecord change = describeChange(kind, range);
    // Only the look changes, so the proposed characters are those already in the range.
    change.change = OwnedText{NewASTextFromXQString(range.getText()).release()};
    if (isRich_) {
        // The restyle must not touch the field's text before the client has agreed, hence the
        // copy. The operation below carries the same function and runs it again on the real range.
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
    // Has to be read before the change, which overwrites it.
    getAttributeOf(range, id, before);
    applyAttributeChange(range, id, attributesFor(range, id, {.code = direction}));
    const bool isRightToLeft = direction == Value::rightToLeft;
    // Left-to-right text aligned left is aligned right once it turns right-to-left, and the other
    // way round. Centered text, or text already on the far side, stays as it is, and so does
    // everything when the direction was the same before. The alignment goes out as a second
    // change, which the client may refuse by itself.
    if ((isRightToLeft || direction == Value::leftToRight) && before.code != direction
        && getAttributeOf(range, TextAttributeId::alignment, alignment)
        && alignment.code == (isRightToLeft ? Value::left : Value::right)) {
        setAttributeOf(range, TextAttributeId::alignment,
            {.measured = {isRightToLeft ? Value::right : Value::left}});
    }
}

void PeluTextEditor::applyList(StyleKind kind, const Value::List& list)
{
    // A style beyond the last format is dropped before the client hears of anything.
    const auto format = static_cast<ListFormat>(list.style);
    if (format > ListFormat::upperRoman)
        return;
    // The client is shown a single space in the place of the selection, while the operation makes
    // the list. If the client rewrites the record, its text is inserted and no list is made.
    changeText(selection_, " ",
        {.code = Operation::applyList,
            .list = makeListCommand(kind, format, list.start, list.continues, list.force)});
}

void PeluTextEditor::changeIndent(TextAttributeId id)
{
    const bool increases = id == TextAttributeId::increaseIndent;
    xqTextRange words = selection_;
    // A caret that touches no word has nothing to indent, except within a list item.
    if (!words.selectWord() && !FindListItemAt(words.getAnchor()))
        return;
    // The caret goes to the end of the word before the change is described.
    if (selection_.isEmpty())
        applyCaretMove(words.getEnd(), false, Atomic::never);
    if (increases && !handler_.fitsWithTab(words))
        return;
    applyAttributeChange(words, id,
        [&](xqTextRange& text) { increases ? text.increaseIndent() : text.decreaseIndent(); });
}

void PeluTextEditor::makePlain()
{
    // Noted first, because restyling can alter the selection. Without a selection the whole text
    // is made plain, and the caret ends up behind it.
    const bool isForAll = selection_.isEmpty();
    restyleRange(plainStyleChange, isForAll ? xqTextRange(getStream()) : selection_,
        [](xqTextRange& text) { restyleRuns(text, plain); });
    if (isForAll)
        moveToEdge(true, true, false);
}
