/*
 * Turns mouse and key events into calls on the editor, and gathers the repaints and selection
 * reports that follow. Handlers do their work inside `whileBusy` or `whileWatched`: repaints
 * collect in `pending_` until the outermost `endBusy`, and a watched step compares the selection
 * before and after it. `attach` must come first, since it makes the editor; `detach` cuts that
 * editor off from region and environment but keeps it. Mouse events are offered to the child
 * widgets before the text gets them, except for moves during a selection drag.
 */
#include "forms/engine/widgets/text_widget.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"

// Its attachment, its repaints, and the mouse and the keys.

namespace {

constexpr int followEvent = 2;

// Both switches are shared by the whole process, so a change also reaches text widgets that
// already exist.
bool returnIsForLists = true;
bool backspaceIsForLists = true;

}

void SetListKeySwitches(bool forReturn, bool forBackspace)
{
    returnIsForLists = forReturn;
    backspaceIsForLists = forBackspace;
}

xqTextWidget::xqTextWidget()
    : xqTextWidgetBase(Type::text)
{
}

xqTextWidget::~xqTextWidget()
{
    // An exception that left a destructor would end the program.
    try {
        xqTextWidget::detach();
    } catch (const xqException&) {
        // An environment that has lost its driver; the view still leaves it.
    }
}

std::unique_ptr<xqWidgetTextEditor> xqTextWidget::createEditor()
{
    return std::make_unique<xqWidgetTextEditor>(*this);
}

xqWidgetTextEditor& xqTextWidget::getEditor() const
{
    // Fails before the first `attach`, but not after a `detach`, which leaves the editor in place.
    if (!editor_)
        ThrowEngineError(EngineError::internal);
    return *editor_;
}

void xqTextWidget::attach(xqTextRegion* region, xqGfxEnv* env)
{
    if (!region || !env)
        return;
    // The qualified name keeps a subclass's `detach` from running when the widget merely changes
    // its region.
    xqTextWidget::detach();
    // Made here because a constructor's call to the virtual `createEditor` would not reach a
    // subclass. Later attachments use the same editor again.
    if (!editor_)
        editor_ = createEditor();
    editor_->setActive(false);
    editor_->attachStream(region, false);
    editor_->setCaretEnvironment(env);
    view_.attach(*region, *env);
    // Told last, when region, environment and view are all in place.
    editor_->onAttach();
}

void xqTextWidget::detach()
{
    // The environment stands for the whole attachment. Without this test, a widget that was never
    // attached would use a null `editor_` below.
    if (!getEnvironment())
        return;
    // Told first, while the region and the environment are still attached.
    editor_->onDetach();
    if (editor_->isActive())
        editor_->setActive(false);
    editor_->setCaretEnvironment(nullptr);
    editor_->attachStream(nullptr, false);
    view_.detach();
    // It may be the bar's own event that has led here.
    if (getScrollBar())
        removeChild(*getScrollBar());
}

void xqTextWidget::setupScrolling(Orientation orientation, bool createsScrollBar)
{
    // The bar has to exist before the view sets up scrolling, because that is where the two are
    // linked.
    if (orientation == Orientation::vertical && createsScrollBar)
        createScrollBar();
    view_.setupScrolling(orientation);
}

auto xqTextWidget::getScrollKind() const -> std::optional<Orientation>
{
    for (const Orientation orientation : {Orientation::horizontal, Orientation::vertical}) {
        if (view_.scrolls(orientation))
            return orientation;
    }
    return std::nullopt;
}

bool xqTextWidget::hasVerticalScrollBar() const
{
    return view_.scrolls(Orientation::vertical) && getScrollBar();
}

xqMeasureRect xqTextWidget::getRect() const
{
    return hasVerticalScrollBar() && getScrollBar()->isScrollable() ? xqCompositeWidget::getRect()
                                                                    : getExtent();
}

bool xqTextWidget::activate(const xqWidgetActivation& activation)
{
    // Fetched first, so that a widget without an editor raises its error before the bar or the
    // base has been changed.
    xqWidgetTextEditor& editor = getEditor();
    if (hasVerticalScrollBar())
        getScrollBar()->activate(activation);
    editor.fitText(false);
    xqWidget::activate(activation);
    // Follows `isActive()` and not a plain true, so the editor agrees with whatever the base call
    // decided.
    editor.setActive(isActive());
    return true;
}

bool xqTextWidget::deactivate(const xqWidgetActivation& activation)
{
    if (hasVerticalScrollBar())
        getScrollBar()->deactivate(activation);
    // Done before the base call, because `invalidateRect` drops requests of an inactive widget and
    // a repaint that the editor asks for here would be lost.
    getEditor().setActive(false);
    return xqWidget::deactivate(activation);
}

void xqTextWidget::invalidateRect(const xqMeasureRect& rect)
{
    if (!isActive())
        return;
    if (busyCount_ > 0)
        pending_.add(rect);
    else
        repaint(rect, std::exchange(pending_.erase, false));
}

void xqTextWidget::onChildInvalidate(xqWidget& child, const xqMeasureRect& rect, bool erase, bool)
{
    if (!isActive())
        return;
    // `invalidateRect` has no parameter for erasing, so the wish travels in `pending_`. It is used
    // up at once, or kept until `endBusy`, where one request for erasing is enough for the whole
    // batch.
    pending_.erase |= erase;
    // The child's rectangle is relative to the child: for a bar placed at x = 90, its left edge 0
    // becomes 90 here.
    invalidateRect(OffsetRect(rect, originOf(child)));
}

void xqTextWidget::endBusy()
{
    // A surplus call at zero is ignored, as the unsigned count would wrap around. When nested,
    // going from 2 to 1 returns here, and only going from 1 to 0 repaints.
    if (busyCount_ == 0 || --busyCount_ > 0)
        return;
    // Emptied before the repaint, so that a request coming in meanwhile isn't wiped out with the
    // old ones.
    if (const CollectedRepaint collected = std::exchange(pending_, {}); !collected.rect.isEmpty())
        repaint(collected.rect, collected.erase);
}

auto xqTextWidget::getSelectionState() const -> SelectionState
{
    const xqTextRange& selection = getSelection();
    // Holds counts and a copied attribute, because `getSelection` refers to the live range, which
    // would already show the new state when the two are compared.
    SelectionState state{
        CountCharsBefore(selection.getStart()), CountCharsBefore(selection.getEnd())};
    if (isRichText())
        selection.getTextAttr(state.attr);
    return state;
}

void xqTextWidget::reportSelection(const SelectionState& before)
{
    const SelectionState now = getSelectionState();
    // Only the offsets count. A caret that goes from 3 to 4 is reported, but deleting the
    // character after a caret at 3 leaves it at 3 and reports nothing.
    if (now.start == before.start && now.end == before.end)
        return;
    broadcast(&xqWidgetListener::onSelectionChanged);
    // Fetched after the broadcast, as a listener may have detached the widget and left it without
    // a text.
    xqTextStream* const text = getTextStream();
    // Equal attributes don't prove an equal format: links and list items are asked about
    // separately, and so is a change between a caret and a range.
    if (isRichText() && text
        && (now.attr != before.attr || StreamHasAnchor(*text)
            || (now.start == now.end) != (before.start == before.end)
            || FindListItemAt(xqTextPosnBase(text))))
        broadcast(&xqWidgetListener::onFormatStateChanged);
}

void xqTextWidget::moveCaretToPosition(const xqTextPosnBase& position)
{
    xqTextPosnBase own(getTextStream());
    own.moveTo(position);
    const xqTextDisplay* const display = view_.getDisplay();
    const auto place = display ? display->locateLine(own) : std::nullopt;
    if (!place)
        return;
    // One busy stretch joins the repaints of the scroll and of the caret. If no line is found for
    // the position, neither happens.
    whileBusy([&] {
        view_.scrollToLine(static_cast<std::int64_t>(place->line));
        editor_->applyCaretMove(own, false, xqTextEditor::Atomic::never);
    });
}

template <class Select> bool xqTextWidget::selectAt(const xqMeasurePoint& point, Select select)
{
    // Tested first, so a point outside neither moves the caret nor leads to a selection report.
    return containsPoint(point) && whileWatched([&] {
        select();
        editor_->hasCaretMoved = true;
    });
}

bool xqTextWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return whileBusy([&] {
        // A press that a child takes, such as one on the bar, doesn't reach the text, so the caret
        // stays where it was.
        return xqCompositeWidget::onMouseDown(point, modifiers) || selectAt(point, [&] {
            // Set only for a press that landed on the text, so that no other press can start a
            // drag.
            isSelecting_ = true;
            editor_->moveToPoint(point - getContentRect().getTopLeft(), false, false,
                modifiers & WidgetModifier::follow ? std::optional(followEvent) : std::nullopt);
        });
    });
}

bool xqTextWidget::onMouseMove(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // During a drag the children are passed over and the point isn't tested, so the selection can
    // go on past the edge.
    if (!isSelecting_)
        return whileBusy([&] { return xqCompositeWidget::onMouseMove(point, modifiers); });
    return whileWatched([&] { editor_->moveToPoint(point - getContentRect().getTopLeft(), true); });
}

bool xqTextWidget::onMouseUp(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // Cleared wherever the button is released, or the next move would go on selecting.
    isSelecting_ = false;
    return whileBusy([&] { return xqCompositeWidget::onMouseUp(point, modifiers); });
}

bool xqTextWidget::onDoubleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return whileBusy([&] {
        return xqCompositeWidget::onDoubleClick(point, modifiers)
            || selectAt(point, [&] { editor_->selectWord(); });
    });
}

bool xqTextWidget::onTripleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return whileBusy([&] {
        return xqCompositeWidget::onTripleClick(point, modifiers)
            || selectAt(point, [&] { editor_->selectLine(); });
    });
}

bool xqTextWidget::onKeyDown(WidgetKey key, WidgetModifiers modifiers)
{
    return isActive() && whileWatched([&] {
        try {
            return handleKey(key, modifiers);
        } catch (const xqExFull&) {
            // A text that is full uses up the key. As the `try` is inside the watched step, a
            // selection that moved before the failure is still reported.
            return true;
        }
    });
}

bool xqTextWidget::handleKey(WidgetKey key, WidgetModifiers modifiers)
{
    using namespace WidgetKeys;
    const bool extends = modifiers & WidgetModifier::extend;
    const bool isAlternate = modifiers & WidgetModifier::alternate;
    switch (key) {
    case help:
    case pageUp:
    case pageDown:
    case escape:
        // Left to the caller, as the box has no use for these keys.
        return false;
    case home:
    case end:
    case left:
    case right:
    case up:
    case down:
        moveByKey(key, extends, isAlternate);
        editor_->hasCaretMoved = true;
        return true;
    case enter:
    case returnKey:
        if (isEditable() && isMultiLine())
            typeReturn(extends);
        // Taken even if the box is read-only or has a single line, so Return is not passed on from
        // there.
        return true;
    case backspace:
    case forwardDelete:
        if (isEditable())
            typeDelete(key == forwardDelete, isAlternate);
        return true;
    case tab:
        // A plain Tab goes back to the caller. In rich text, an alternate Tab drops the selection
        // to a caret at its start and goes on to be typed below.
        if (!isAlternate || !isRichText())
            return false;
        editor_->applyCaretMove(getSelection().getStart(), false, xqTextEditor::Atomic::never);
        break;
    }
    if (!isEditable())
        return false;
    // A key that stands for no text inserts nothing, yet counts as handled.
    if (const xqString text = GetTypedText(key); !text.isEmpty())
        editor_->insertText(text); // a listener may end the edit
    return true;
}

void xqTextWidget::moveByKey(WidgetKey key, bool extends, bool isAlternate)
{
    using namespace WidgetKeys;
    const bool forward = key == end || key == right || key == down;
    if (key == home || key == end) {
        editor_->moveToBoundary(isAlternate, forward, extends, true);
    } else if (key == up || key == down) {
        // Both modifiers are needed to move by paragraph. With `isAlternate` alone, up and down
        // still move by line.
        if (extends && isAlternate)
            editor_->moveByParagraph(forward, true);
        else
            editor_->moveByLine(forward, extends);
    } else if (isAlternate) {
        editor_->moveByWord(forward, extends, false, false);
    } else {
        editor_->moveByArrow(forward, extends);
    }
}

void xqTextWidget::typeReturn(bool extends)
{
    // Plain text has no paragraphs of its own here, so each Return there is a line break, as is an
    // extended one in rich text.
    if (extends || !isRichText())
        return editor_->insertChar(U'\n');
    editor_->insertParagraph();
    // An empty item takes no further one, and ends the list instead.
    const xqStyleListItem* const item = FindListItemAt(getSelection().getStart());
    // A count of 1 with a paragraph end means that the item holds only its paragraph mark. An item
    // with the letter "a" counts 2 and stays in the list.
    if (returnIsForLists && !editor_->wasParagraphInserted() && item && item->getCharCount() == 1
        && item->endsWithParagraph())
        editor_->leaveList();
}

void xqTextWidget::typeDelete(bool forward, bool byWord)
{
    // A selection is removed whole, whichever of the two keys was pressed and whatever `byWord`
    // says.
    if (!getSelection().isEmpty())
        return editor_->deleteSelection();
    // Only a bare caret gets this far. At the start of an item, Backspace gives up the list
    // membership and deletes no character.
    if (const xqTextStream* const text = getTextStream(); !forward && backspaceIsForLists && text
        && text->isAtListItemStart(getSelection().getStart()))
        return editor_->leaveList();
    if (byWord)
        editor_->deleteWord(forward, false);
    else
        editor_->deleteChar(forward);
}
