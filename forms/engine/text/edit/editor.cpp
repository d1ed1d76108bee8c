/*
 * Carries out caret moves and edits on the stream that the selection lies in, and keeps highlight
 * and caret in line with it. Caret moves and commands such as selectWord() build a new range for
 * setSelection(), which shows the display the old and the new one before it updates the caret.
 * Edits change the text and end in refresh(), which collapses the selection if asked, notifies the
 * display and updates the caret. Points pass between view and text by way of the scroll offset.
 */
#include "forms/engine/text/edit/editor.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/layout/scroller.h"
#include "forms/engine/text/text_error_ids.h"

namespace {

// The answer of queryEventAt() on which moveToPoint() leaves the selection alone.
constexpr int eventTaken = 2;

xqMeasureRect caretRectAt(const xqTextPosnBase& position)
{
    xqMeasureRect rect;
    position.getCaretRect(rect);
    return rect;
}

// A caret is upright or lies flat, at any angle of the text.
xqMeasureRect turnCaret(xqMeasureRect rect, xqAngle angle)
{
    // The rectangle is turned first and then cut down to one edge, which becomes the caret. 90
    // degrees give the top edge, 180 the left and 270 the bottom one; 45 still give the right edge
    // and 46 the top. Text that isn't turned keeps its rectangle whole.
    const std::int32_t degrees = angle.getDegrees();
    if (degrees == 0)
        return rect;
    rect.rotate({}, angle);
    if (degrees < 46 || degrees >= 315)
        return {rect.getTopRight(), rect.getBottomRight()};
    if (degrees < 135)
        return {rect.getTopLeft(), rect.getTopRight()};
    if (degrees < 226)
        return {rect.getTopLeft(), rect.getBottomLeft()};
    return {rect.getBottomLeft(), rect.getBottomRight()};
}

}

xqTextEditor::xqTextEditor(xqTextStream* stream, xqGfxEnv* caretEnvironment, bool selectAll)
    : caretEnvironment_(caretEnvironment)
{
    // This reaches updateCaret(), which is virtual. While the constructor runs, the versions of
    // this class are called, so an override of it or of getRotation() first counts at the next
    // update.
    attachStream(stream, selectAll);
}

// The copy selects in the same stream and shares the environment. wasParagraphInserted_ isn't
// taken over but starts as true.
xqTextEditor::xqTextEditor(const xqTextEditor& other)
    : selection_(other.selection_)
    , caretEnvironment_(other.caretEnvironment_)
    , isActive_(other.isActive_)
{
}

xqTextEditor::~xqTextEditor()
{
    // An exception that left a destructor would end the program, so the environment's errors stop
    // here.
    try {
        if (isActive_ && caretEnvironment_)
            caretEnvironment_->hideCaret();
    } catch (const xqException&) {
        // An environment that has lost its driver has no caret either.
    }
}

std::unique_ptr<xqTextEditor> xqTextEditor::clone() const
{
    return std::make_unique<xqTextEditor>(*this);
}

xqTextDisplay* xqTextEditor::getDisplay() const
{
    return getStream() ? getStream()->getDisplay() : nullptr;
}

// Null while caret and selection aren't shown.
xqTextDisplay* xqTextEditor::getShownDisplay() const
{
    return isActive_ && caretEnvironment_ ? getDisplay() : nullptr;
}

void xqTextEditor::attachStream(xqTextStream* stream, bool selectAll)
{
    // The range of the new stream replaces the selection in the old one, so this is also how an
    // editor changes streams.
    setSelection(xqTextRange(stream, selectAll ? 0 : textEnd));
}

void xqTextEditor::setActive(bool active)
{
    isActive_ = active;
    if (active)
        updateCaret();
    else if (caretEnvironment_)
        caretEnvironment_->hideCaret();
}

// The display is told first, as it needs the old selection together with the new one, and the old
// one is gone after the assignment. The stream attached so far goes before that of the range,
// which serves only when there is none yet. validate() works on the editor's own copy, so the
// caller's range stays as it was.
void xqTextEditor::setSelection(const xqTextRange& range)
{
    xqTextStream* stream = getStream() ? getStream() : range.getStream();
    if (xqTextDisplay* display = stream ? stream->getDisplay() : nullptr;
        display && isActive_ && caretEnvironment_)
        display->updateSelection(selection_, range, caretEnvironment_, true);
    selection_ = range;
    selection_.validate();
    updateCaret();
}

// The change is made to a copy, because setSelection() has to find the old range still in
// selection_.
template <class Change> void xqTextEditor::changeSelection(Change change)
{
    xqTextRange range = selection_;
    change(range);
    setSelection(range);
}

void xqTextEditor::selectWord(bool useBreaks, bool tabCheck)
{
    changeSelection([&](xqTextRange& range) { range.selectWord(useBreaks, tabCheck); });
}

void xqTextEditor::expandToAtomic()
{
    changeSelection([](xqTextRange& range) { range.expandToAtomic(); });
}

void xqTextEditor::selectLine()
{
    changeSelection([](xqTextRange& range) { range.selectLine(); });
}

void xqTextEditor::selectParagraph()
{
    changeSelection([](xqTextRange& range) { range.selectParagraph(); });
}

void xqTextEditor::selectAll()
{
    setSelection(xqTextRange(getStream()));
}

void xqTextEditor::collapseToEnd()
{
    selection_.setStart(selection_.getEnd());
}

std::size_t xqTextEditor::getSelectedCharCount() const
{
    return selection_.countChars();
}

xqString xqTextEditor::getSelectedText() const
{
    return selection_.getText();
}

xqTextStream& xqTextEditor::copySelectionToStream(xqTextStream& target) const
{
    return selection_.copyToStream(target);
}

xqMeasurePoint xqTextEditor::getSelectionStartPoint() const
{
    return caretRectAt(selection_.getStart()).getTopLeft();
}

xqMeasurePoint xqTextEditor::getSelectionEndPoint() const
{
    return caretRectAt(selection_.getEnd()).getBottomRight();
}

void xqTextEditor::getSelectionAttr(xqTextAttr& out) const
{
    selection_.getTextAttr(out);
}

void xqTextEditor::setSelectionAttr(const xqTextAttr& attr)
{
    selection_.setTextAttr(attr);
    refresh(true);
}

// A stream takes back what it has no room for, but not the deletion before it. All of the text is
// kept for that, as only so do its lists come back as they were; it is no more than fits.
template <class Replace> void xqTextEditor::replaceSelection(bool keepSelected, Replace replace)
{
    // The copy of the text is made only when the stream checks for overflow and something is
    // selected. With anchor and focus at the same index a replacement deletes nothing, so there is
    // nothing to bring back.
    auto* const shown = dynamic_cast<xqTextDispStr*>(getStream());
    const std::size_t anchor = selection_.getAnchor().getIndex();
    const std::size_t focus = selection_.getFocus().getIndex();
    xqTextStream before;
    if (shown && shown->getDisplay() && shown->getOverflowCheck() && anchor != focus) {
        before.setServices(shown->getServices());
        before.assign(*shown);
    }
    try {
        replace();
    } catch (const xqExFull& error) {
        // A copy that isn't empty also tells that one was taken. Other errors of this type pass
        // through without touching the text.
        if (error.getFirstMessageId() == TextError::noRoom && !before.isEmpty()) {
            xqTextRange(shown).deleteText();
            shown->insertStream(xqTextPosnBase(shown), before, TextInsert::noUndo);
            // The old indices fit again because the text is back as it was. Anchor and focus were
            // kept rather than start and end, so a selection made backwards returns as one.
            setSelection(xqTextRange(shown, anchor, focus));
        }
        // The caller still learns that there was no room. refresh() is skipped.
        throw;
    }
    refresh(keepSelected);
}

void xqTextEditor::insertChar(char32_t character, bool keepSelected)
{
    replaceSelection(keepSelected, [&] { selection_.replaceWithChar(character); });
}

void xqTextEditor::insertText(const xqString& text, bool keepSelected)
{
    replaceSelection(keepSelected, [&] { selection_.replaceText(text); });
}

void xqTextEditor::insertStream(const xqTextStream& stream, bool keepSelected)
{
    replaceSelection(keepSelected, [&] { selection_.replaceWithStream(stream); });
}

// The selected text goes first, and it goes even where no paragraph can be inserted;
// wasParagraphInserted() tells the two outcomes apart. The position is taken after the deletion,
// so that it belongs to the text that is left.
void xqTextEditor::insertParagraph()
{
    selection_.deleteText();
    xqTextPosn position = selection_.getAnchor();
    wasParagraphInserted_ = position.canInsertParagraph();
    if (wasParagraphInserted_)
        position.insertParagraph();
    refresh(false);
}

void xqTextEditor::deleteChar(bool forward)
{
    xqTextPosn position = selection_.getFocus();
    if (forward)
        position.deleteForward();
    else
        position.deleteBackward();
    refresh(false);
}

// Deletes the word that selectWord() finds, whichever the direction. Both steps are virtual calls,
// so an override of either changes this command too.
void xqTextEditor::deleteWord(bool, bool useBreaks)
{
    selectWord(useBreaks, false);
    deleteSelection();
}

void xqTextEditor::deleteLine()
{
    selectLine();
    deleteSelection();
}

void xqTextEditor::deleteParagraph()
{
    selectParagraph();
    deleteSelection();
}

void xqTextEditor::deleteAll()
{
    selectAll();
    deleteSelection();
}

void xqTextEditor::deleteSelection()
{
    selection_.deleteText();
    refresh(false);
}

// The selection is collapsed before updateCaret(), which shows a caret only for an empty one. The
// display hears of the change before it is asked where the caret stands.
void xqTextEditor::refresh(bool keepSelected)
{
    if (!keepSelected)
        selection_.setStart(selection_.getEnd());
    notifyChanged(false);
    updateCaret();
}

void xqTextEditor::notifyChanged(bool flag)
{
    if (xqTextDisplay* display = getDisplay())
        display->notifyChanged(flag, 0);
}

// The shift from text to view, or none if there is no display, scroller, view or record of that
// view. With an offset of (0, -50) and a content origin of (0, 0), the text point (10, 80) is at
// (10, 30) in the view, and toTextCoords() leads back by subtracting the same shift.
xqMeasurePoint xqTextEditor::getScrollOffset(const xqGfxEnv* view) const
{
    xqTextDisplay* display = getDisplay();
    const xqTextScroller* scroller
        = display ? display->getConnection().getScrollingObject() : nullptr;
    const xqGfxScrollingEnv* record
        = scroller && view ? scroller->findScrollingEnv(*view) : nullptr;
    return record ? record->getOffset() - scroller->contentOrigin : xqMeasurePoint();
}

void xqTextEditor::toViewCoords(const xqGfxEnv* view, xqMeasurePoint& point) const
{
    point += getScrollOffset(view);
}

void xqTextEditor::toTextCoords(const xqGfxEnv* view, xqMeasurePoint& point) const
{
    point -= getScrollOffset(view);
}

void xqTextEditor::updateCaret()
{
    if (!getShownDisplay())
        return;
    // A selection has a highlight instead of a caret, but its focus is still placed, with the flag
    // set to tell the two cases apart.
    if (!selection_.isEmpty()) {
        caretEnvironment_->hideCaret();
        selection_.getFocus().placeCaret(caretEnvironment_, true);
        return;
    }
    const xqMeasureRect rect = turnCaret(caretRectAt(selection_.getAnchor()), getRotation());
    selection_.getFocus().placeCaret(caretEnvironment_, false);
    xqMeasurePoint corner = rect.getTopLeft();
    // Comes after placeCaret(), so the scroll offset is read as that call leaves it. Only the
    // corner is converted, since a shift doesn't alter the size.
    toViewCoords(caretEnvironment_, corner);
    caretEnvironment_->setCaretSize(rect.getWidth(), rect.getHeight());
    caretEnvironment_->setCaretPos(corner);
    caretEnvironment_->showCaret();
}

// The result is applied even when the focus couldn't move. So a plain move at the end of the text
// still drops the selection, though the answer is false.
template <class Move> bool xqTextEditor::moveFocus(bool extend, Atomic atomic, Move move)
{
    xqTextPosnBase focus = selection_.getFocus();
    const bool hasMoved = move(focus);
    applyCaretMove(focus, extend, atomic);
    return hasMoved;
}

bool xqTextEditor::moveByCluster(bool forward, bool extend, bool logical, Atomic atomic)
{
    return moveFocus(extend, atomic, [&](xqTextPosnBase& focus) {
        const bool hasMoved
            = (forward ? focus.nextCluster(0, !logical) : focus.prevCluster(0, !logical))
            != TextItemKind::end;
        if (hasMoved && logical)
            focus.setLineEndSide(forward);
        return hasMoved;
    });
}

bool xqTextEditor::moveByWord(
    bool forward, bool extend, bool logical, bool useBreaks, Atomic atomic)
{
    return moveFocus(extend, atomic, [&](xqTextPosnBase& focus) {
        return forward ? focus.nextWord(!logical, useBreaks) : focus.prevWord(!logical, useBreaks);
    });
}

// With a selection and no extending, the caret goes to the edge on the side of the arrow and no
// further. The start is on the left in a left-to-right paragraph and on the right in the other
// kind: the right arrow leads to the end in the first and to the start in the second. Without a
// display both arrows lead to the end.
bool xqTextEditor::moveByArrow(bool toRight, bool extend)
{
    if (selection_.isEmpty() || extend)
        return moveByCluster(toRight, extend, false);
    const xqTextPosn start = selection_.getStart();
    const xqTextDisplay* const display = getStream()->getDisplay();
    const bool isStart = display && display->isParagraphRightToLeft(start) == toRight;
    applyCaretMove(isStart ? start : selection_.getEnd(), false, Atomic::never);
    return true;
}

bool xqTextEditor::moveByLine(bool down, bool extend, Atomic atomic)
{
    return moveFocus(extend, atomic, [&](xqTextPosnBase& focus) {
        if (down ? focus.moveLineDown() : focus.moveLineUp())
            return true;
        // On the last line there is none below, so extending downwards takes in the rest of the
        // line, and upwards on the first line what stands before the focus. A plain move stays
        // where it is.
        return extend && (down ? focus.moveToLineEnd() : focus.moveToLineStart());
    });
}

bool xqTextEditor::moveByParagraph(bool forward, bool extend, Atomic atomic)
{
    return moveFocus(extend, atomic, [&](xqTextPosnBase& focus) {
        return forward ? focus.nextParagraph() : focus.prevParagraph();
    });
}

bool xqTextEditor::moveToBoundary(
    bool wholeStream, bool toEnd, bool extend, bool logical, Atomic atomic)
{
    return moveFocus(extend, atomic, [&](xqTextPosnBase& focus) {
        if (!wholeStream)
            return toEnd ? focus.moveToLineEnd(!logical) : focus.moveToLineStart(!logical);
        if (toEnd)
            focus.moveToEnd(!logical);
        else
            focus.moveToStart(!logical);
        // A jump to either end of the stream counts as a move even if the focus was there already.
        return true;
    });
}

// A point that hits nothing leaves the selection alone. Otherwise the answer is true, even if the
// event was taken and the caret stayed.
bool xqTextEditor::moveToPoint(
    xqMeasurePoint point, bool extend, bool reportNested, std::optional<int> event, Atomic atomic)
{
    toTextCoords(caretEnvironment_, point);
    xqTextPosn hit(getStream());
    xqTextStream* nested = nullptr;
    if (!hit.setFromPoint(point, reportNested ? &nested : nullptr))
        return false;
    // The event's handler may take it out of the text.
    const xqRef<const xqTextRefCounted> kept = dynamic_cast<const xqTextRefCounted*>(nested);
    if (!event || hit.queryEventAt(*event) != eventTaken)
        applyCaretMove(hit, extend, atomic, nested);
    return true;
}

xqTextNestedStream* xqTextEditor::dispatchEventAtPoint(int event, xqMeasurePoint point)
{
    // The position only names the stream to search; the point decides what gets the event.
    toTextCoords(caretEnvironment_, point);
    return xqTextPosnBase(getStream()).dispatchEventAt(event, &point);
}

// Extending moves the focus alone and ignores a nested stream. Otherwise a nested stream is
// selected as one element, and without one anchor and focus meet at the new place.
void xqTextEditor::applyCaretMove(
    const xqTextPosnBase& focus, bool extend, Atomic atomic, const xqTextStream* nested)
{
    changeSelection([&](xqTextRange& range) {
        range.setFocus(focus);
        const xqTextPosnBase* holder
            = nested && nested != getStream() ? nested->getParentPosn() : nullptr;
        if (extend) {
            if (atomic != Atomic::never)
                range.expandToAtomic(atomic == Atomic::unlessInsideOne ? 2 : 1);
        } else if (holder) {
            // A copy, as next() moves it. The indices are asked for in the edited stream, since
            // the field may lie deeper inside it. A field that begins at 7 and ends at 8 gives an
            // anchor of 7 and a focus of 8, which replaces the focus set above.
            xqTextPosnBase element = *holder;
            range.setPosnIndex(xqTextRange::End::anchor, element.indexInAncestor(getStream()));
            element.next();
            range.setPosnIndex(xqTextRange::End::focus, element.indexInAncestor(getStream()));
        } else {
            range.setAnchor(focus);
        }
    });
}
