/*
 * Carries out the edits of the text. An entry point describes its edit in a record for the client
 * and in an operation for the engine; applyChange has the record validated and then makes either
 * the operation or what the client wrote instead, within an undo step that can take it back on
 * failure. Suggested text stays outside this path: it waits as an unfinished step until it is
 * dropped or accepted. Entry points that insert drop it before they read the selection. Without a
 * control there is no client and no undo, and operations run directly.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/text_error_ids.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/editor/operation.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/editor/undo_recorder.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/scrolling.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/util/strings/engine_strings.h"

namespace {

// A part of one item is copied with its list around it, and would come back as an item of its own.
void shedListOfPartialItem(xqTextStream& stream)
{
    // A paragraph counted here means that more than part of an item was copied, and the list is
    // kept.
    if (xqTextRange(&stream).countParagraphs() > 0)
        return;
    TextEdit::run(stream, [&] {
        // Dissolving a list can bring up the one nested in it as the first item, so a part taken
        // from two levels deep needs two rounds.
        for (const xqTextNestedStream* style;
             (style = stream.getFirstItem().getNestedStream()) && style->isListStyle();)
            TextEdit::dissolve(stream.getFirstItem());
    });
}

// What decides whether a client has really rewritten a change. The characters are copied, so the
// comparison holds after the client has put another text into the record. The wish for a selection
// is left out: setting newStart and newEnd alone is no rewrite.
auto contentOf(const EditChangeRecord& change)
{
    return std::tuple{change.start, change.end,
        std::u16string{CAS::Text::fromTextHandle(change.change.handle()).units()},
        change.richChange};
}

}

void PeluTextEditor::insertChar(char32_t character, bool keepSelected)
{
    insertText(xqString().appendCodePoint(character), keepSelected);
}

void PeluTextEditor::insertText(const xqString& text, bool keepSelected)
{
    // Without a control nobody is to be asked and nothing recorded, so the engine does it alone.
    if (!control_)
        return xqTextEditor::insertText(text, keepSelected);
    dropSuggestion();
    changeText(selection_, text, {.code = Operation::insertText, .text = text});
}

void PeluTextEditor::insertStream(const xqTextStream& stream, bool keepSelected)
{
    if (!control_)
        return xqTextEditor::insertStream(stream, keepSelected);
    dropSuggestion();
    // The operation only points to this copy, which therefore has to live until applyChange
    // returns. Its services are set before it takes the content.
    xqTextStream copy;
    prepareScratchStream(copy, false);
    shedListOfPartialItem(copy.assign(stream));
    EditChangeRecord change = describeChange(EditChangeRecord::textChange, selection_);
    setChangeText(change, copy);
    applyChange(change, {.code = Operation::insertStream, .stream = &copy});
}

void PeluTextEditor::insertParagraph()
{
    if (!control_)
        return xqTextEditor::insertParagraph();
    dropSuggestion();
    changeText(selection_, "\n", {.code = Operation::insertParagraph});
    updateCaret();
}

void PeluTextEditor::deleteChar(bool forward)
{
    // The extended range is a copy, so the selection stays as it was if the client refuses.
    xqTextRange range = selection_;
    if (!selection_.getAnchor().canDeleteAt(forward) || !range.extendForDelete(forward))
        return;
    changeText(range, {}, {.code = Operation::deleteRange, .range = range});
}

void PeluTextEditor::deleteWord(bool forward, bool)
{
    // The deletion starts from the outer edge of the selection: with characters 4 to 7 selected,
    // going forward removes everything from 4 to the word position after 7.
    xqTextPosnBase start = selection_.getStart(), end = selection_.getEnd();
    if (!(forward ? end.nextWord() : start.prevWord()))
        return;
    const xqTextRange range(getStream(), start.getIndex(), end.getIndex());
    changeText(range, {}, {.code = Operation::deleteRange, .range = range});
}

void PeluTextEditor::deleteSelection()
{
    // Deleting while a suggestion is shown takes away just the suggestion. The client isn't asked,
    // only told with an empty record. A suggestion needs the undo recorder, which exists only
    // along with a control, so control_ is set here.
    if (dropSuggestion())
        return control_->reportChange({});
    changeText(selection_, {}, {.code = Operation::deleteRange, .range = selection_});
}

void PeluTextEditor::replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end)
{
    selectRange(start, end);
    insertText(XQStringFromText(text.handle()));
}

void PeluTextEditor::setText(const CAS::Text& text)
{
    setTextString(XQStringFromText(text.handle()));
}

void PeluTextEditor::setTextString(const xqString& text)
{
    selectAll();
    insertText(text);
}

void PeluTextEditor::replaceCharAtCaret(const CAS::Text& text)
{
    // Kept so that the selection can be put back after the insertion has moved it.
    const xqTextRange kept = selection_;
    xqTextPosnBase end = kept.getStart();
    end.nextChar();
    // A variation selector is a character of its own behind the one it modifies. Left standing, it
    // would attach itself to the replacement.
    if (getCharAtCaret().variationSelector)
        end.nextChar();
    select(xqTextRange(getStream(), kept.getStart().getIndex(), end.getIndex()));
    insertText(XQStringFromText(text.handle()));
    select(kept);
}

// Must run before the text is touched, as it takes the whole text and the range as they are.
// Stream positions are converted, since the client counts in characters.
EditChangeRecord PeluTextEditor::describeChange(std::uint8_t kind, const xqTextRange& range) const
{
    return {.kind = kind,
        .textBefore = OwnedText{getFieldText().release()},
        .start = static_cast<std::uint32_t>(CharIndexOf(range.getStart())),
        .end = static_cast<std::uint32_t>(CharIndexOf(range.getEnd()))};
}

void PeluTextEditor::changeText(const xqTextRange& range, const xqString& text, Operation operation)
{
    EditChangeRecord change = describeChange(EditChangeRecord::textChange, range);
    setChangeText(change, text);
    // setChangeText has put an empty text here, but the record marks a deletion by a null one.
    if (operation.code == Operation::deleteRange)
        change.change = {};
    applyChange(change, std::move(operation));
}

void PeluTextEditor::setChangeText(EditChangeRecord& change, const xqString& text) const
{
    change.change = OwnedText{NewASTextFromXQString(text).release()};
    if (isRich_)
        change.richChange = buildRichChange(selection_.getStart(), text);
}

void PeluTextEditor::setChangeText(EditChangeRecord& change, xqTextStream& stream)
{
    change.change = OwnedText{NewASTextFromXQString(stream.getPlainText(true)).release()};
    change.richChange = StreamToSpans(stream, true);
}

CAgg PeluTextEditor::buildRichChange(const xqTextPosnBase& position, const xqString& text) const
{
    // The new text is given the attributes found at the position, so the client sees the spans as
    // they would look there.
    xqTextStream scratch;
    prepareScratchStream(scratch, false);
    scratch.setAttrAtEnd(position.getAttrAtOrDefault());
    scratch.appendText(text);
    return StreamToSpans(scratch, true);
}

void PeluTextEditor::applyChange(EditChangeRecord& change, Operation operation)
{
    if (!control_)
        return perform(operation);
    // Comes before the proposal is noted; otherwise the cut that the control makes would pass for
    // a rewrite by the client.
    const bool isAllowed = limitInsertion(change, operation);
    const auto proposal = contentOf(change);
    // A refusal leaves text, selection and undo records as they are.
    if (!control_->validateChange(change))
        return;

    // Many scripts put back what they were given. The record can't stand for the change then: it
    // has no links, lists or paragraph styles.
    const bool isRewritten = change.replaced && contentOf(change) != proposal;
    if (isRewritten) {
        // A client may hand back any indices. In a text of 5 characters, a start of 9 and an end
        // of 2 become 2 to 5, and atEnd becomes 5.
        const std::uint32_t count = getCharCount();
        std::tie(change.start, change.end)
            = std::minmax({std::min(change.start, count), std::min(change.end, count)});
    } else if (!isAllowed) {
        // A change that wasn't allowed is not made, though it is reported. One that the client has
        // rewritten gets past this and is made all the same.
        breakMerge = false;
        getStream()->refreshDisplay();
        return control_->reportChange(change);
    }

    const xqTextRange affected = rangeOf(change.start, change.end);
    // The speller lets go of the range before its text changes and looks at it again afterwards,
    // also when the engine has thrown. On an exception the change isn't reported to the client.
    spelling_->forget(affected);
    try {
        performRecorded(change, operation, isRewritten);
    } catch (const xqExFull&) {
        spelling_->check(affected, false);
        throw;
    }
    control_->reportChange(change);
    spelling_->check(affected, true);
}

void PeluTextEditor::performRecorded(
    const EditChangeRecord& change, Operation& operation, bool isRewritten)
{
    const auto make = [&] {
        // The client's wish for a selection counts only if it has set both ends and the flag. It
        // is applied before afterChange, which places the caret.
        isRewritten ? replayChange(change) : perform(operation);
        if (change.replaced && change.newStart != EditChangeRecord::noIndex
            && change.newEnd != EditChangeRecord::noIndex)
            selectRange(change.newStart, change.newEnd);
        // A plain deletion isn't tested for room, so text that is already too long can still be
        // shortened.
        afterChange(isRewritten || operation.code != Operation::deleteRange);
    };
    if (programmatic)
        return make();

    // Taken as anchor and focus rather than start and end, so that a selection made backwards is
    // restored backwards.
    std::uint32_t anchor = 0, focus = 0;
    getAnchorAndFocus(anchor, focus);
    std::unique_ptr<TextEditUndoStep> step = undo_->beginStep(change);
    // What stays in the text must be counted, or it would never be stored.
    const auto afterFailure = [&](bool stays) {
        // Tells whether the text differs at all. If it doesn't, there is nothing to store or take
        // back.
        const bool hasChanged = undo_->endStep(*step);
        if (hasChanged && stays) {
            commitChange(std::move(step), false);
        } else if (hasChanged) {
            // Swapping the step with the text a first time brings back what was there before.
            swapText(*step);
            selectRange(anchor, focus);
            refresh(true);
        }
        breakMerge = false;
    };
    try {
        make();
    } catch (const xqExFull& error) {
        const std::uint16_t id = error.getFirstMessageId();
        // The noRoom error comes from afterChange, when the text has already been altered. Typing
        // leaves a bare caret, so what was typed stays; a restyle that keeps its text selected is
        // taken back. The exception goes on to the caller in both cases.
        afterFailure(
            id == TextError::notChanged || (id == TextError::noRoom && selection_.isEmpty()));
        throw;
    } catch (...) {
        // Nothing is known about how far the change got, so whatever is in the text is kept and
        // counted.
        afterFailure(true);
        throw;
    }
    undo_->endStep(*step);
    commitChange(std::move(step), true);
}

void PeluTextEditor::perform(Operation& operation)
{
    switch (operation.code) {
    case Operation::insertText:
        xqTextEditor::insertText(operation.text);
        return checkThaiInText(operation.text);
    case Operation::insertStream:
        insertStreamKeepingAlignment(*operation.stream);
        return checkThaiInText(operation.stream->getPlainText());
    case Operation::insertParagraph:
        return xqTextEditor::insertParagraph();
    case Operation::applyList: {
        // Read before the command runs, which may alter the selection.
        const bool keepSelected = !selection_.isEmpty();
        applyListCommand(selection_, operation.list);
        return refresh(keepSelected);
    }
    case Operation::deleteRange:
        operation.range.deleteText();
        return refresh(false);
    case Operation::restyleRange:
        operation.restyle(operation.range);
        return refresh(true);
    }
}

void PeluTextEditor::replayChange(const EditChangeRecord& change)
{
    // Comes first, because both ways of inserting replace the selection, and the scratch stream
    // takes its locale from where it starts. For rich text the spans win over the plain
    // characters.
    selectRange(change.start, change.end);
    if (change.richChange.getType() == CAgg::Type::Empty) {
        xqTextEditor::insertText(XQStringFromText(change.change.handle()));
    } else {
        xqTextStream stream;
        prepareScratchStream(stream, true);
        FillStreamFromSpans(change.richChange, stream);
        insertStreamKeepingAlignment(stream);
    }
}

void PeluTextEditor::replaceWithStream(xqTextRange& range, const xqTextStream& stream)
{
    // Items that go into a list replace nothing, and the engine takes a first call for a trial.
    if (FindListItemAt(xqTextPosnBase(const_cast<xqTextStream*>(&stream))))
        range.deleteText();
    range.getStream()->setListPasteFlag(true);
    range.replaceWithStream(stream);
}

// The vertical alignment is the whole field's, whatever the inserted text had.
void PeluTextEditor::insertStreamKeepingAlignment(const xqTextStream& stream)
{
    // Read before the replacement, which would carry off the attributes it is taken from.
    xqTextAttr alignment;
    alignment.setVerticalAlign(selection_.getStart().getAttrAtOrDefault().getVerticalAlign());
    replaceWithStream(selection_, stream);
    if (alignment.hasVerticalAlign())
        selection_.setTextAttr(alignment);
    refresh(false);
}

// Throws noRoom after the change is in the text, so a caller that checks the fit must be ready to
// take the text back or keep it knowingly.
void PeluTextEditor::afterChange(bool checkFit)
{
    if (!isRich_)
        handler_.followTypedDirection(selection_.getStart().getIndex());
    if (!isAutoSize_ && checkFit && !handler_.textFits())
        ThrowEngineError(TextError::noRoom);
    if (!isLayoutStale())
        return;
    handler_.fitFontSize(layoutRect_);
    if (xqGfxScrollingEnv* scrolling = findScrolling()) {
        scrolling->reset();
        scrolling->getObject().updateBars(scrolling->getEnv());
    }
    if (selection_.isEmpty())
        updateCaret();
    // Remembered for isLayoutStale, which compares the next layout with it.
    lastLineCount_ = handler_.getDisplay()->getLineCount();
}

// In a single line any change can alter the fitted size. With several lines a new fit waits until
// their number changes: 3 lines that are still 3 keep their size.
bool PeluTextEditor::isLayoutStale() const
{
    const xqTextDisplay* display = handler_.getDisplay();
    return isAutoSize_ && display && (!isMultiLine_ || display->getLineCount() != lastLineCount_);
}

void PeluTextEditor::relayoutToHandler()
{
    if (!isAutoSize_)
        return;
    layoutRect_ = handler_.getBox();
    handler_.fitFontSize(layoutRect_);
}

void PeluTextEditor::commitChange(std::unique_ptr<TextEditUndoStep> step, bool merge)
{
    // The flag holds for one commit and is cleared even where merging wasn't wanted anyway.
    const bool mayMerge = !std::exchange(breakMerge, false) && merge;
    changeCount_ += undo_->commitStep(std::move(step), mayMerge);
}

// Shows text behind the existing one and leaves it selected, so that typing replaces it. The
// client isn't asked and changeCount_ stays, because the step is kept in suggestion_ and not
// committed.
void PeluTextEditor::suggest(const CAS::Text& rest)
{
    dropSuggestion();
    const std::uint32_t start = getCharCount();
    std::unique_ptr<TextEditUndoStep> step = undo_->beginStep({.start = start, .end = start});
    try {
        selectRange(start, start);
        xqTextEditor::insertText(XQStringFromText(rest.handle()), true);
        afterChange(true);
    } catch (const xqExFull&) {
        // A suggestion that doesn't fit is withdrawn without an error, and the caret goes back to
        // the end of the text.
        if (undo_->endStep(*step))
            swapText(*step);
        selectRange(start, start);
        return afterChange(false);
    }
    if (undo_->endStep(*step))
        suggestion_ = std::move(step);
}

bool PeluTextEditor::dropSuggestion()
{
    // Moved out first: updating the caret calls takeSuggestionOnceLeft, which would otherwise
    // commit the very text that is being removed.
    const std::unique_ptr<TextEditUndoStep> step = std::move(suggestion_);
    if (!step)
        return false;
    swapText(*step);
    selectRange(step->start, step->start);
    refresh(false);
    afterChange(false);
    return true;
}

CAS::Text PeluTextEditor::getSuggestion() const
{
    return suggestion_ ? getRangeText(suggestion_->start, suggestion_->newEnd) : CAS::Text{};
}

void PeluTextEditor::takeSuggestionOnceLeft()
{
    if (!suggestion_)
        return;
    std::uint32_t start = 0, end = 0;
    getSelectionIndices(start, end);
    // As long as exactly the suggested text is selected it remains a mere offer. Any other
    // selection accepts it, as an undo step of its own.
    if (start != suggestion_->start || end != suggestion_->newEnd)
        commitChange(std::move(suggestion_), false);
}

void PeluTextEditor::armThaiCheck()
{
    thaiCheck_ = ThaiCheck::armed;
    checkThaiInText(getStream()->getPlainText());
}

void PeluTextEditor::checkThaiInText(const xqString& text)
{
    // Works once for each arming, so later Thai text doesn't set the locale again.
    if (thaiCheck_ != ThaiCheck::armed || !ContainsThai(text))
        return;
    handler_.setThaiLocale();
    thaiCheck_ = ThaiCheck::done;
    updateCaret();
}

// Works in both directions: the step takes the present text in exchange for its own, which serves
// undo, redo and taking back a failed change alike.
void PeluTextEditor::swapText(TextEditUndoStep& step)
{
    const TemporaryScroll scroll(handler_);
    step.swapWith(*getStream(), *spelling_);
}

void PeluTextEditor::applyUndoRecord(TextEditUndoStep& step, bool isUndo)
{
    const PLTSPeluInteractiveContext::Call call(control_->getContext());
    // The indices of the step don't reckon with suggested characters, so those have to go before
    // the swap.
    dropSuggestion();
    const CAS::Text before = getFieldText();
    changeCount_ += isUndo ? -1 : 1;
    breakMerge = true; // a record that grew would leave those that can be redone out of date
    control_->requestScrollIntoView();
    swapText(step);
    if (thaiCheck_ == ThaiCheck::done) // the locale may have gone with the text
        armThaiCheck();
    if (isAutoSize_) { // and the size may have been fitted since
        xqTextAttr size;
        size.setSize(xqTextPosnBase(getStream()).getAttrAtOrDefault().getSize());
        xqTextRange(getStream()).setTextAttr(size);
        // No layout has that many lines, so afterChange is sure to fit the size again.
        lastLineCount_ = textEnd;
    }

    // What takes the place of something else is selected.
    const std::uint32_t end = isUndo ? step.end : step.newEnd;
    // Undoing the deletion of 5 to 8 has newEnd equal to start, so the caret goes to 8, behind
    // what came back. Undoing a replacement of 5 to 8 selects 5 to 8 again. Undoing text typed at
    // 5 has both ends at 5, which is a bare caret.
    const bool replacesNothing = (isUndo ? step.newEnd : step.end) == step.start;
    selectRange(replacesNothing ? end : step.start, end);
    refresh(true);
    afterChange(false);
    control_->refreshAfterUndo();
    // Reported as a change in the direction just taken: the end is that of the text which has now
    // gone, the opposite of the one selected above.
    control_->reportUndone({.change = OwnedText{getRangeText(step.start, end).release()},
        .textBefore = OwnedText{CAS::Text{before}.release()},
        .start = step.start,
        .end = isUndo ? step.newEnd : step.end});
}

std::vector<TextEditUndoStep> PeluTextEditor::getPlainSteps() const
{
    return undo_->getPlainSteps();
}

void PeluTextEditor::takePlainSteps(std::vector<TextEditUndoStep> steps)
{
    // Each step is committed unmerged, so they can be undone one by one.
    for (TextEditUndoStep& step : steps)
        commitChange(std::make_unique<TextEditUndoStep>(std::move(step)), false);
}

void PeluTextEditor::clearUndoGroup()
{
    if (undo_)
        undo_->forgetGroup();
}

void PeluTextEditor::closeUndoGroup()
{
    if (undo_)
        undo_->closeGroup();
}
