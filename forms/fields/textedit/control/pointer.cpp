/*
 * Answers the pointer while a field is being edited: places the caret, selects by click and drag,
 * opens the context menu, sets the cursor and link tooltip, and finds the word at a point. The
 * hooks first ask takesPointer, and points then go through deviceToTextPoint. During a press a
 * SelectionMonitor reports each change of the selection, so typed text has to be flushed before it
 * starts.
 */
#include "forms/engine/text/styles/styles.h"
#include "forms/fields/textedit/commands/context_menu.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/files/host_process.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr int followLink = 2; // the event

}

// The manager has seen to it that the point lies in the field.
bool PeluTextEditCtrl::takesPointer(PageView pageView) const
{
    // The document may be on screen in several page views; only the one in which the field is
    // edited counts. A false leaves the event to the host.
    return shown_ && active_ && !ending_ && !externallyDriven_ && pageView == pageView_;
}

bool PeluTextEditCtrl::click(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t clickCount)
{
    if (!takesPointer(pageView))
        return false;
    trackMouse(x, y, clickCount);
    return true;
}

bool PeluTextEditCtrl::contextClick(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t)
{
    if (!takesPointer(pageView))
        return false;
    popUpContextMenu(x, y);
    return true;
}

bool PeluTextEditCtrl::adjustCursor(PageView pageView, std::int32_t x, std::int32_t y)
{
    if (!takesPointer(pageView))
        return false;
    adjustCursorAt(x, y);
    return true;
}

void PeluTextEditCtrl::popUpContextMenu(std::int32_t x, std::int32_t y)
{
    const Call call{context_};
    flushTypedText();
    // Asked again, because takesPointer was asked before the typed text was flushed.
    if (!ending_)
        TextEditContextMenu{context_}.popUp(pageView_, x, y);
}

xqMeasurePoint PeluTextEditCtrl::deviceToTextPoint(std::int32_t x, std::int32_t y)
{
    // From device to page, then by the matrix into upright text space. The vertical offset is
    // added because the text may be scrolled: a point 10 below the top of the box, with an offset
    // of 50, is at 60 in the text.
    const FixedPoint point = Mapped(devicePointToPage(pageView_, {x, y}), getPageToTextMatrix());
    return {MeasurementFromFixed(point.x), MeasurementFromFixed(Sum(point.y, getVerticalOffset()))};
}

void PeluTextEditCtrl::trackMouse(std::int32_t x, std::int32_t y, std::int16_t clickCount)
{
    const Call call{context_};
    // Typed text goes in first: the click is to be mapped onto the complete text, and the monitor
    // below must remember the selection as it is after the typing.
    flushTypedText();
    editor_->getSpelling().flushPendingWord();
    editor_->breakMerge = true;
    SelectionMonitor monitor{*this};
    const std::int32_t modifiers = PeluView.getModifierKeys();
    const xqMeasurePoint point = deviceToTextPoint(x, y);
    // The second argument extends the selection instead of starting a new one: here with shift, in
    // followPointer throughout.
    editor_->moveToPoint(point, modifiers & shiftKey, false,
        modifiers & commandKey ? std::optional{followLink} : std::nullopt);
    // In an empty text a triple click is treated like a single one and goes on to followPointer.
    const bool selectsLine = clickCount > 2 && getTextLength() > 0;
    if (clickCount == 2)
        editor_->selectWord();
    else if (selectsLine)
        editor_->selectLine();
    // Reports the press before the drag, which is then compared with the new selection.
    monitor.restart();
    refresh();
    // After a word or line has been selected the pointer isn't followed, or the slightest move
    // would change that selection.
    if (clickCount != 2 && !selectsLine)
        followPointer({x, y}, monitor);
}

void PeluTextEditCtrl::followPointer(DevicePoint last, SelectionMonitor& monitor)
{
    // Reporting and refreshing can run other code that ends the editing or closes the document, so
    // all three conditions are asked again in each round.
    while (!ending_ && PeluView.isMouseButtonDown() && !PeluView.isViewDocDead(getViewDoc())) {
        const DevicePoint pointer = PeluView.getMousePosition(pageView_);
        // Starts with the place of the click, so a pointer that rests causes no work and no
        // reports.
        if (std::exchange(last, pointer) == pointer)
            continue;
        editor_->moveToPoint(deviceToTextPoint(pointer.x, pointer.y), true);
        monitor.restart();
        refresh();
        if (IsBrowserPluginHost())
            PeluView.drawNow(pageView_);
    }
    // The monitor's destructor, which runs when trackMouse returns, would otherwise report to the
    // client of a closed document.
    if (PeluView.isViewDocDead(getViewDoc()))
        monitor.suppress();
}

void PeluTextEditCtrl::adjustCursorAt(std::int32_t x, std::int32_t y)
{
    constexpr std::uint32_t text = 2, textUpwards = 5, hand = 6;
    // Null both where nothing answers the event and where something other than a link does.
    const auto* link = dynamic_cast<const xqStyleAnchor*>(
        editor_->dispatchEventAtPoint(followLink, deviceToTextPoint(x, y)));
    // The tooltip changes only when the link does. Going straight from one link to another shows
    // the new one without hiding the old first.
    if (link && link != hoveredLink_) {
        CAS::Text tooltip = NewASTextFromXQString(link->getHref());
        tooltip.append(CAS::Text::fromChar('\n'));
        tooltip.append(MakeUIStringText(IDS_RICHTEXT_CMDCLICKFORLINK));
        PeluViewUserInterface.showTooltip(pageView_, tooltip.handle(), 0);
    } else if (!link && hoveredLink_) {
        PeluViewUserInterface.hideTooltip(pageView_, 0, true);
    }
    hoveredLink_ = link;
    // Without the command key a link gets the text cursor, as a plain click there places the
    // caret. A rotation_ of 0 or 180 leaves 0 and gives text; 90 or 270 leaves 90 and gives
    // textUpwards.
    if (link && PeluView.getModifierKeys() & commandKey)
        PeluView.setCursor(GetCursorByIndex(hand));
    else
        PeluView.setCursor(GetCursorByIndex(rotation_ % 180 == 0 ? text : textUpwards));
}

// True means that the word is a marked suspect and checking is on. False can also come with a word
// that is fine; where no word is found, word is empty and start and end stay as they were.
bool PeluTextEditCtrl::getWordAtPoint(
    std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start, std::uint32_t& end)
{
    word = {};
    xqTextPosn position{editor_->getStream()};
    if (PointInIntRectInclusive(toDevice(fieldRect_), x, y)) {
        xqMeasurePoint point = deviceToTextPoint(x, y);
        editor_->toTextCoords(&context_.getEnvironment(), point);
        if (!position.setFromPoint(point))
            return false;
    } else { // the keyboard asks for the word at the caret
        position = editor_->getSelection().getStart();
    }
    // Punctuation may stand between the blanks too, and several words.
    const TextSpelling& spelling = editor_->getSpelling();
    // Starts empty at the position. A suspect around it comes first, so that the range matches
    // what the checker has marked; otherwise selectWord widens it.
    xqTextRange range{position.getStream(), position.getIndex(), position.getIndex()};
    if (const xqTextRange* suspect = spelling.findSuspectAround(position.getIndex()))
        range = *suspect;
    else if (!range.selectWord())
        return false;
    word = NewASTextFromXQString(range.getText());
    start = static_cast<std::uint32_t>(CharIndexOf(range.getStart()));
    end = static_cast<std::uint32_t>(CharIndexOf(range.getEnd()));
    return spellCheckOn_ && spelling.hasSuspectAt(range);
}
