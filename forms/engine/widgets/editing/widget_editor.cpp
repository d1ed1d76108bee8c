/*
 * Turns editing commands into xqWidgetTextChange objects, which carry a range, the text or
 * attributes meant for it and flags about the selection, and passes them to submitChange.
 * Insertions go through prepareChange first; deletions, restyling and attribute changes go
 * straight on. Commands that reach beyond the selection put the caret's place into the change as a
 * pending selection, or work on a copied range. Where attributes are set directly, the call names
 * xqTextEditor, because this class's own setSelectionAttr does nothing.
 */
#include "forms/engine/widgets/editing/widget_editor.h"

#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/items.h"
#include "forms/engine/widgets/composite.h"

// Each command as a change.

namespace {

void makePlain(xqTextStream& text)
{
    // The runs are gathered before anything is set, so that the walk over the leaves is finished
    // when their attributes begin to change.
    std::vector<std::pair<std::size_t, xqTextAttrRef>> runs;
    ForEachLeaf(text, 0, textEnd, [&](const xqTextStrItem& leaf) {
        runs.emplace_back(leaf.getCount(), leaf.getStoredAttr());
    });
    std::size_t from = 0;
    for (const auto& [count, old] : runs) {
        xqTextAttr plain;
        plain.setFont({.weight = xqTextAttr::normalWeight, .italic = false});
        plain.setUnderline(TextLineCode::none);
        // A shifted run goes back to the baseline. If its size was reduced along with the shift,
        // dividing by 0.66 undoes that: 6.6 becomes 10 again.
        if (old && old->hasBaselineShift() && !old->getBaselineShift().isZero()) {
            plain.setBaselineShift({});
            // A shift by keyword makes the text smaller by itself; any other came with a size.
            if (old->hasSize() && !old->hasSubOrSuperscript())
                plain.setSize(ScaleMeasurement(old->getSize(), 1 / 0.66));
        }
        // Attributes don't change the number of characters, so the counts taken above still give
        // the right offsets.
        text.setTextAttr(from, from + count, plain, true);
        from += count;
    }
}

}

xqTextRegion* xqWidgetTextEditor::getTextRegion() const
{
    return castStream<xqTextRegion>(getStream());
}

// The limit is kept by the stream, not here: without a stream the call has no effect, and
// getMaxChars gives 0.
void xqWidgetTextEditor::setMaxChars(std::size_t maximum)
{
    if (getStream())
        getStream()->setMaxChars(maximum, true);
}

// Either way of switching forgets the line count of an earlier fit, so that the next one starts
// from nothing.
void xqWidgetTextEditor::setFitsFont(bool on)
{
    fitsFont_ = on;
    fittedLineCount_ = 0;
}

// Only backwards is there a place from which nothing can go.
bool xqWidgetTextEditor::canDelete(bool forward) const
{
    return forward || CountCharsBefore(selection_.getStart()) > 0;
}

// The range is the selection at this moment, so an insertion replaces whatever is selected.
void xqWidgetTextEditor::submitInsertion(xqWidgetTextChange& change, bool isParagraph)
{
    change.range = selection_;
    prepareChange(change, isParagraph);
    submitChange(change, isParagraph);
}

// The change's text stays empty, which makes this a replacement by nothing. There is no new text
// to cut to a limit, so prepareChange is left out.
void xqWidgetTextEditor::submitDeletion(const xqTextRange& range)
{
    xqWidgetTextChange change;
    change.range = range;
    submitChange(change, false);
}

void xqWidgetTextEditor::insertChar(char32_t character, bool keepSelected)
{
    insertText(xqString().appendCodePoint(character), keepSelected);
}

void xqWidgetTextEditor::insertText(const xqString& text, bool keepSelected)
{
    xqWidgetTextChange change;
    // The settings come first, so that the string goes into a stream that already has those of the
    // edited text.
    if (getStream())
        TakeTextSettings(change.text, *getStream());
    change.setText(text);
    change.keepsSelection = keepSelected;
    submitInsertion(change, false);
}

void xqWidgetTextEditor::insertStream(const xqTextStream& stream, bool keepSelected)
{
    xqWidgetTextChange change;
    change.copyTextFrom(stream);
    change.keepsSelection = keepSelected;
    submitInsertion(change, false);
}

void xqWidgetTextEditor::insertParagraph()
{
    xqWidgetTextChange change;
    xqTextPosnBase(&change.text).insertParagraph();
    submitInsertion(change, true);
}

void xqWidgetTextEditor::deleteChar(bool forward)
{
    if (!canDelete(forward) || !selection_.getAnchor().canDeleteAt(forward))
        return;
    // The copy grows by what the key should remove, while the selection itself stays as it is
    // until the change is submitted.
    xqTextRange range = selection_;
    range.extendForDelete(forward);
    submitDeletion(range);
}

void xqWidgetTextEditor::deleteWord(bool forward, bool)
{
    if (!canDelete(forward))
        return;
    // A selection goes together with the rest of the word: forwards from its start to the word
    // boundary after its end, backwards from the boundary before its start to its end.
    xqTextPosnBase start = selection_.getStart(), end = selection_.getEnd();
    forward ? end.nextWord() : start.prevWord();
    submitDeletion(xqTextRange(getStream(), start.getIndex(), end.getIndex()));
}

void xqWidgetTextEditor::applyAttrChange(TextChangeKind kind, const xqTextAttr& attr)
{
    // At a bare caret, a kind that fails ChangeKindTest has no text to change, so the attributes
    // go to the base class without a change being submitted.
    if (selection_.isEmpty() && !ChangeKindTest(kind))
        return xqTextEditor::setSelectionAttr(attr);
    xqTextAttr before, after;
    // This has to be read before the change is submitted, since the old direction is compared with
    // the new one below.
    getSelectionAttr(before);
    xqWidgetTextChange change;
    change.kind = kind;
    change.attributes = attr;
    change.range = selection_;
    submitChange(change, false);
    if (kind != TextChangeKind::paragraphDirection)
        return;

    // A paragraph that was aligned where its lines began still is.
    using enum xqTextAttr::HorizontalAlign;
    getSelectionAttr(after);
    const std::uint32_t direction = after.getEnum(xqTextAttr::ParagraphDirection);
    const bool isRightToLeft = direction == xqTextAttr::rightToLeft;
    // The alignment follows if the direction really changed and the text was aligned to the old
    // starting side; no alignment counts as left. A left-aligned paragraph turned right-to-left
    // becomes right-aligned, while a centred one stays centred.
    if (direction == xqTextAttr::neutral
        || direction == before.getEnum(xqTextAttr::ParagraphDirection)
        || (after.hasHorizontalAlign() ? after.getHorizontalAlign() : left)
            != (isRightToLeft ? left : right))
        return;
    xqTextAttr alignment;
    alignment.setHorizontalAlign(isRightToLeft ? right : left);
    xqTextEditor::setSelectionAttr(alignment);
}

void xqWidgetTextEditor::normalizeText()
{
    if (!getStream())
        return;
    xqWidgetTextChange change;
    change.kind = TextChangeKind::plainFormat;
    change.isRestyle = true;
    const std::size_t caret = CountCharsBefore(selection_.getStart());
    change.keepsSelection = !selection_.isEmpty();
    // With nothing selected the whole text is made plain. The caret's place goes into the change
    // first, because selectAll gives up the selection that held it.
    if (selection_.isEmpty()) {
        change.setPendingSelection(caret, caret);
        selectAll();
    }
    TakeTextSettings(change.text, *getStream());
    copySelectionToStream(change.text);
    makePlain(change.text);
    change.range = selection_;
    submitChange(change, false);
    // If the change came out empty, the selection made by selectAll is still there, and the caret
    // is put back by hand.
    if (change.isEmpty() && !change.keepsSelection)
        select(CharRange(getStream(), caret, caret));
}

void xqWidgetTextEditor::restyleSelection(const xqTextStream& model)
{
    xqWidgetTextChange change;
    change.isRestyle = true;
    change.copyTextFrom(model);
    change.range = selection_;
    submitChange(change, false);
}

void xqWidgetTextEditor::leaveList()
{
    xqTextRange range = selection_;
    const std::size_t caret = range.getStart().getIndex();
    // Behind the last character the range steps back by one, so that selectParagraph finds the
    // last paragraph: in a text of 10 characters the anchor goes from 10 to 9.
    if (caret > 0 && caret == getStream()->getCharCount())
        range.setPosnIndex(xqTextRange::End::anchor, caret - 1);
    range.selectParagraph();
    const auto list = getListState(range);
    if (!list)
        return;
    xqWidgetTextChange change;
    change.isListChange = change.leavesList = true;
    change.listCommand = makeListCommand(list->kind, list->format, list->start, false, false);
    change.range = range;
    range.copyToStream(change.text);
    // The change covers the whole paragraph, so the caret's own place is recorded to be restored.
    const std::size_t before = CountCharsBefore(selection_.getStart());
    change.setPendingSelection(before, before);
    submitChange(change, false);
}

void xqWidgetTextEditor::applyListFormat(const ListCommand& command)
{
    if (!getStream())
        return;
    const bool wasCaret = selection_.isEmpty();
    xqTextRange range = selection_;
    // An empty paragraph gets something to hold on to, over which the range grows if it goes in.
    const bool needsHelper = wasCaret && !range.selectWord();
    // If the space didn't go in, the range is still empty and nothing is removed. Otherwise the
    // deletion is offered like any other, and then carried out on the range in any case.
    const auto removeHelper = [&] {
        if (!needsHelper || range.isEmpty())
            return;
        submitDeletion(range);
        range.deleteText(); // whatever a listener says
    };

    RunThen(
        [&] {
            if (needsHelper)
                insertText(" "_xq);
            xqWidgetTextChange change;
            change.isListChange = true;
            change.listCommand = command;
            change.range = range;
            range.copyToStream(change.text);
            // This change isn't sent through submitInsertion, as its range may be a word and not
            // the selection. If preparing fails it isn't submitted, but the helper is still
            // removed.
            prepareChange(change, false);
            if (!change.hasFailed)
                submitChange(change, false);
        },
        removeHelper);
    // A command given at a caret ends with a caret, even if the change left something selected.
    if (wasCaret && !selection_.isEmpty())
        applyCaretMove(selection_.getEnd(), false, Atomic::never);
}
