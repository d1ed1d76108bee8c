/*
 * Carries a change of a widget's text from proposal to layout. submitChange lets listeners rewrite
 * the change, applies it, refits the font and reports the outcome through the onChange methods.
 * prepareChange cuts a change down, first to the character limit and then, by trials on a copy of
 * the region, to the room there is. applyText does the editing for the widget's editor and for the
 * trial's, so both take the same path. Overflow is judged after the refit, an order that tryChange
 * and fitText must share.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/model/items.h"
#include "forms/engine/text/text_error_ids.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/engine/widgets/text_widget.h"

#include <numeric>

namespace {

// Takes away the links that lie wholly in the span; their text stays.
void dissolveLinks(xqTextStream& stream, std::size_t from, std::size_t to)
{
    // Unwrapping a link would disturb the walk over the links, so their starts are gathered first
    // and each is looked up anew. In a span from 5 to 10, a link of 4 at 6 goes, while one at 8
    // stays, as it ends at 12.
    std::vector<std::size_t> starts;
    for (const xqStyleAnchor* link = nullptr; (link = FindNextAnchor(stream, link));) {
        const std::size_t start = TextEdit::outermost(*link, 0).getIndex();
        if (start >= from && start + link->getCharCount() <= to)
            starts.push_back(start);
    }
    for (const std::size_t start : starts) {
        if (const auto* link = FindAnchorForRange(xqTextRange(&stream, start, start + 1))) {
            const xqTextPosnBase place = *link->getParentPosn();
            place.getStream()->unwrapNested(place);
        }
    }
}

// Gives the range the look and the links of the same text.
void restyle(const xqTextRange& range, xqTextStream& model)
{
    xqTextStream& stream = *range.getStream();
    const std::size_t start = range.getStart().getIndex();
    TextEdit::run(stream, [&] {
        dissolveLinks(stream, start, start + model.getCharCount());
        for (const xqStyleAnchor* link = nullptr; (link = FindNextAnchor(model, link));) {
            const std::size_t from = start + TextEdit::outermost(*link, 0).getIndex();
            stream.wrapInStyle(from, from + link->getCharCount(), *link);
        }
        std::size_t from = start;
        ForEachLeaf(model, 0, textEnd, [&](const xqTextStrItem& leaf) {
            if (leaf.getStoredAttr())
                stream.setTextAttr(from, from + leaf.getCount(), *leaf.getStoredAttr(), true);
            from += leaf.getCount();
        });
    });
}

// Replaces the selection of any editor, past what it overrides. What has come in stays selected.
void replaceSelection(xqTextEditor& editor, xqWidgetTextChange& change)
{
    const xqTextRange& range = editor.getSelection();
    xqTextStream& text = change.text;
    // Into a list, a stream takes other items as plain new ones, and deletes nothing for them.
    const bool mergesItems
        = FindListItemAt(range.getStart()) && FindListItemAt(xqTextPosnBase(&text));
    // Equal length and text let positions in one stream stand for those in the other, which
    // restyle needs.
    if ((change.isRestyle || mergesItems) && range.getLength() == text.getCharCount()
        && range.getText() == text.getPlainText())
        return restyle(range, text);
    if (mergesItems) {
        editor.xqTextEditor::deleteSelection();
        editor.getStream()->setListPasteFlag(true);
    }
    editor.xqTextEditor::insertStream(text, true);
}

void applyList(xqTextEditor& editor, const xqWidgetTextChange& change)
{
    xqTextRange range = editor.getSelection();
    if (!change.leavesList)
        editor.applyListCommand(range, change.listCommand);
    else if (const xqStyleList* list = GetListState(range).list)
        range.wrapInStyle(*list); // which takes paragraphs out of a list like itself
}

void applyText(xqTextEditor& editor, xqWidgetTextChange& change, bool isParagraph)
{
    xqTextAttr own, alignment;
    // Filled only when the new text brings a vertical alignment, and before the edit, after which
    // the selection could show the alignment of the new text.
    if (xqTextPosnBase(&change.text).getAttrAtOrDefault(TextLookup::following).hasVerticalAlign())
        editor.getSelectionAttr(own);

    if (change.isListChange)
        applyList(editor, change);
    else if (isParagraph && !change.text.isEmpty())
        editor.xqTextEditor::insertParagraph();
    else
        replaceSelection(editor, change);
    // The vertical alignment is the field's, wherever the text has come from.
    if (own.hasVerticalAlign()) {
        alignment.setVerticalAlign(own.getVerticalAlign());
        xqTextRange(editor.getSelection()).setTextAttr(alignment);
    }
    editor.refresh(change.keepsSelection || change.isListChange);
}

// A negative limit is none. With a limit of 100, text from -20 to 90 ends within it but is 110
// wide, so it exceeds it.
bool exceeds(const xqMeasurement& from, const xqMeasurement& to, const xqMeasurement& limit)
{
    // What is aligned at the far side hangs out of the near one.
    return limit.getValue() >= 0 && (to > limit || to - from > limit);
}

}

bool xqWidgetTextEditor::overflows(xqTextRegion& region) const
{
    // Text that scrolls needn't be laid out for that.
    const xqMeasurement limit = isMultiLine ? region.getMaxHeight() : region.getMaxWidth();
    if (limit.getValue() < 0 && (isMultiLine || region.getLineCharCount() == 0))
        return false;
    const xqTextDisplay& display = region.createDisplay();
    if (isMultiLine) {
        const xqMeasureRect text = display.getTextRect(false);
        return display.getLineCount() > 1 && exceeds(text.y0(), text.y1(), region.getMaxHeight());
    }
    if (region.getLineCharCount() == 0) {
        const xqMeasureRect ink = display.getTextRect(true);
        return exceeds(ink.x0(), ink.x1(), region.getMaxWidth());
    }
    // Several characters may share a cell of a comb.
    if (xqTextRange(&region).countChars() <= region.getLineCharCount())
        return false;
    // Whether the characters spill out of the cells shows only when the region may wrap. The check
    // is off meanwhile, lest the region refuse its text. No-wrap is then set whatever it was
    // before, so a region of one line must have it.
    const xqTextRegionDisplayGuard guard(&region);
    region.setNoWrap(false);
    const bool wraps = display.getLineCount() > 1;
    region.setNoWrap(true);
    return wraps;
}

// With fitsFont_, one line is refitted each time. Several are left alone while they fit in as many
// lines as at the last fitText, so the size doesn't change with each character typed.
bool xqWidgetTextEditor::needsRefit(xqTextRegion& region) const
{
    return fitsFont_
        && (!isMultiLine || fittedLineCount_ != region.createDisplay().getLineCount()
            || overflows(region));
}

void xqWidgetTextEditor::refit(xqTextRegion& region) const
{
    const xqMeasureRect& content = widget_.getContentRect();
    // AutoSizeFont wants a box at the origin: content from (10, 5) to (110, 25) becomes (0, 0) to
    // (100, 20).
    AutoSizeFont(&region, OffsetRectBack(content, content.getTopLeft()), isMultiLine);
}

// Whether the text fits with the change. Errors of the first trial will come again when it is
// applied.
bool xqWidgetTextEditor::tryChange(
    xqWidgetTextChange& change, bool isParagraph, bool isFirstTrial) const
{
    xqTextRegion copy;
    CopyTextRegion(copy, *getTextRegion());
    const xqTextPosnBase& start = change.range.getStart();
    xqTextEditor editor;
    editor.select(xqTextRange(&copy, start.getIndex(), change.range.getEnd().getIndex()));
    if (const xqTextAttr* typing = start ? TextEdit::getTypingAttr(start) : nullptr)
        copy.setTypingAttr(&editor.getSelection().getStart(), typing);
    try {
        applyText(editor, change, isParagraph);
    } catch (const xqExFull&) {
        if (!isFirstTrial)
            throw;
        change.hasFailed = change.isListChange;
    }
    // The copy's own check is off, so the real region is asked. Without a check, the trial served
    // only to see whether the change raises an error.
    if (!getTextRegion()->getOverflowCheck())
        return true;
    // The real text will be refitted too, so the copy is judged at its new size.
    if (needsRefit(copy))
        refit(copy);
    return !overflows(copy);
}

// True when the listeners were told that not all of it goes in. A text that is too long already has
// no limit.
bool xqWidgetTextEditor::cutToLimit(xqWidgetTextChange& change)
{
    const std::size_t limit = getMaxChars();
    const std::size_t selected = limit > 0 ? CountChars(selection_) : 0;
    if (limit == 0 || selected + limit < getCharCount())
        return false;
    // Selected characters make room, as they will go. With a limit of 10 and 8 characters, 3 of
    // them selected, the room is 3 + 10 - 8 = 5.
    const std::size_t room = selected + limit - getCharCount();
    // This comes down to a text that is already at its limit: it takes no list change.
    const bool dropsList = change.isListChange && room <= selected;
    if (CountTextChars(change.text) <= room && !dropsList)
        return false;
    widget_.notifyTextStreamChanged(change);
    if (dropsList)
        change.assign({});
    else
        change.truncateChars(room);
    return true;
}

void xqWidgetTextEditor::prepareChange(xqWidgetTextChange& change, bool isParagraph)
{
    const bool wasCut = cutToLimit(change);
    if (!getTextRegion()
        || (!change.isListChange
            && (change.text.isEmpty() || !getTextRegion()->getOverflowCheck())))
        return;
    const bool fits = tryChange(change, isParagraph, true);
    if (!fits && !wasCut)
        widget_.notifyTextStreamChanged(change);
    // A list change goes in whole or not at all. Once it is emptied, isListChange stays set only
    // if the trial raised an error.
    if (change.isListChange && (!fits || change.hasFailed)) {
        change.assign({});
        change.isListChange = change.hasFailed;
        return;
    }
    if (fits || !getTextRegion())
        return;

    // Looks for the longest beginning that fits, each time with a new copy of the change. With 10
    // characters of which 6 fit, it tries 5, 7 and 6.
    std::size_t fitting = 0;
    for (std::size_t tooMany = CountTextChars(change.text); tooMany > fitting + 1;) {
        const std::size_t middle = std::midpoint(fitting, tooMany);
        xqWidgetTextChange shorter;
        shorter.assign(change);
        shorter.truncateChars(middle);
        (tryChange(shorter, false, false) ? fitting : tooMany) = middle;
    }
    change.truncateChars(fitting);
}

void xqWidgetTextEditor::submitChange(xqWidgetTextChange& change, bool isParagraph)
{
    if (!getStream())
        return;
    onChangeProposed(change);
    widget_.notifyTextWillChange(change);
    // A listener's script may have taken the widget off its text.
    if (change.isEmpty() || !getStream())
        return;
    onChangeAccepted(change);
    // Taken and cleared before the edit, which may move the caret itself.
    const bool isCaretUntouched = !std::exchange(hasCaretMoved, false);
    try {
        applyChange(change, isParagraph);
        fitText(CountTextChars(change.text) > 0);
        onChangeCommitted(isCaretUntouched);
    } catch (const xqExFull& error) {
        onChangeFailed(
            error.getFirstMessageId() != TextError::notChanged && !change.range.isEmpty());
        throw;
    }
    onChangeApplied(change);
}

void xqWidgetTextEditor::applyChange(xqWidgetTextChange& change, bool isParagraph)
{
    if (!getStream())
        return;
    // Else the region would delete the selection and then refuse what was to replace it, even
    // where a smaller font is about to make room.
    const xqTextRegionDisplayGuard guard(getTextRegion());
    // Listeners may have moved the range. One in another stream is passed over, and the present
    // selection is used.
    if (change.range.getStream() == getStream() && !change.range.isEqual(selection_))
        select(change.range);
    if (change.kind == TextChangeKind::text || change.kind == TextChangeKind::plainFormat)
        applyText(*this, change, isParagraph);
    else
        xqTextEditor::setSelectionAttr(change.attributes);
    if (const auto& pending = change.pendingSelection)
        select(CharRange(getStream(), pending->first, pending->second));
}

void xqWidgetTextEditor::fitText(bool hasText)
{
    xqTextRegion* const region = getTextRegion();
    if (!region)
        return;
    if (needsRefit(*region))
        refit(*region);
    if (fitsFont_) {
        xqTextDisplay& display = region->createDisplay();
        const xqTextScroller* const scroller = display.getConnection().getScrollingObject();
        const xqGfxEnv* const env = getCaretEnvironment();
        if (auto* scrolling = scroller && env ? scroller->findScrollingEnv(*env) : nullptr)
            scrolling->scrollToPositions(0, 0);
        if (selection_.isEmpty())
            updateCaret();
        // Stored after the refit, as needsRefit compares later line counts with it.
        fittedLineCount_ = display.getLineCount();
    }
    // The guard in applyChange is gone by now, so the region's real setting is seen. A change that
    // brings in no characters isn't refused here, so a text that is too long can still be
    // shortened bit by bit.
    if (hasText && region->getOverflowCheck() && overflows(*region))
        ThrowEngineError(TextError::noRoom);
}
