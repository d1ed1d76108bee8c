/*
 * Takes pointer and key events from one queue and offers keys and presses to their possible takers
 * in a fixed order until one accepts. runInput() works from the front: keys go through
 * handleCharacter() to handleKeyDown(), while pointer events update the shared pointer state, then
 * may reach followPointer() and handlePress(). That state and the queue serve all page views
 * together. A handler that polls isMouseButtonDown() takes pointer events out of the same queue,
 * ahead of runInput(). Handlers may call back into these functions, so runInput() has to work when
 * nested.
 */
#include "pellumo/view/input.h"

#include "pellumo/model/model.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/focus.h"
#include "pellumo/view/hooks.h"
#include "pellumo/view/records.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/shortcuts.h"
#include "pellumo/view/view.h"
#include "system/keyboards.h"

#include <algorithm>
#include <deque>
#include <unicode/utf16.h>
#include <utility>

namespace pellumo::view {
namespace {

struct Waiting {
    PageView pageView;
    InputEvent event;
};

constexpr DevicePoint nowhere{-1, -1};

std::deque<Waiting> queue;
DevicePoint pointer;
bool buttonDown = false;
std::int32_t modifiers = 0;
int beeps = 0, refusals = 0;
int inputsToCome = 0;
bool isHandling = false;
int inputs = 0;
Cursor shownCursor = nullptr;

HookList<ClickProc> clickHooks;
HookList<ClickProc> contextClickHooks;
HookList<CursorProc> cursorHooks;
HookList<AccessKeyProc> accessKeyHooks;
HookList<PageViewKeyProc> keyHooks;

bool isPointerEvent(const Waiting& waiting)
{
    return waiting.event.kind != InputEvent::key;
}

void takePointer(const InputEvent& event)
{
    pointer = {event.x, event.y};
    modifiers = event.modifiers;
    if (event.kind != InputEvent::move)
        buttonDown = event.kind != InputEvent::release;
}

// Tells annotations that the pointer leaves or enters them, and finds who sets the cursor.
void followPointer(PageView pageView)
{
    // A copy, because a handler called below may poll the button and thereby move `pointer`.
    const auto [x, y] = pointer;
    PDAnnot annotation = getAnnotAtPoint(pageView, x, y);
    const auto tell = [&](PDAnnot whom, auto slot) {
        ViewAnnotHandler* handler = annotHandler(whom);
        if (!handler || !(handler->*slot))
            return;
        CurrentPage current{pageView, annotPage(pageView, whom)};
        callOut([&] { (handler->*slot)(handler, whom, pageView); });
    };
    if (PDAnnot left = pageView->underPointer; left != annotation) {
        // Stored before the handlers run, so that a nested call doesn't report the same change
        // again. The annotations are checked for validity just before they are told, since an
        // earlier handler may have removed them.
        pageView->underPointer = annotation;
        if (left && model::isAnnotValid(left))
            tell(left, &ViewAnnotHandler::pointerExit);
        if (annotation && model::isAnnotValid(annotation))
            tell(annotation, &ViewAnnotHandler::pointerEnter);
    }

    {
        CurrentPage current{pageView, pageAt(*pageView, x, y)};
        if (cursorHooks.visitUntil([&](const auto& hook) {
                return callOut([&] { return hook.proc(pageView, x, y, hook.clientData); });
            }))
            return;
    }
    if (annotation && model::isAnnotValid(annotation)) {
        ViewAnnotHandler* handler = annotHandler(annotation);
        CurrentPage current{pageView, annotPage(pageView, annotation)};
        if (handler && handler->adjustCursor
            && callOut([&] { return handler->adjustCursor(handler, annotation, pageView, x, y); }))
            return;
    }
    setCursor(getStandardCursor(0));
}

// The tools leave it to the annotation that lies there.
bool offerPressToAnnot(PageView pageView, const InputEvent& event)
{
    const PDAnnot annotation = getAnnotAtPoint(pageView, event.x, event.y);
    if (!annotation)
        return false;
    ViewAnnotHandler* handler = annotHandler(annotation);
    // Whatever isn't a press counts as a context click here, so moves, releases and keys must not
    // be passed in.
    const auto slot = event.kind == InputEvent::press ? &ViewAnnotHandler::click
                                                      : &ViewAnnotHandler::contextClick;
    setPageViewPageNum(pageView, annotPage(pageView, annotation));
    if (event.kind == InputEvent::press && followLink(pageView, annotation))
        return true;
    return handler && handler->*slot && callOut([&] {
        return (handler->*slot)(
            handler, annotation, pageView, event.x, event.y, event.modifiers, event.clickCount);
    });
}

void handlePress(PageView pageView, const InputEvent& event)
{
    // The binding names the fields of InputEvent in their order; a field added there needs a name
    // here.
    const auto& [kind, x, y, character, keys, count, isTypedAhead] = event;
    const HookList<ClickProc>& hooks = kind == InputEvent::press ? clickHooks : contextClickHooks;
    const std::int32_t page = pageAt(*pageView, x, y);
    // What another field has opened over the one that is aimed at hears of a press elsewhere.
    const auto [hookX, hookY] = isAimedPast(getFocusAnnot(pageView)) ? nowhere : DevicePoint{x, y};
    bool isHandled = false;
    {
        CurrentPage current{pageView, page};
        isHandled = hooks.visitUntil([&](const auto& hook) {
            return callOut(
                [&] { return hook.proc(pageView, hookX, hookY, keys, count, hook.clientData); });
        });
    }
    if (isHandled) {
        if (page >= 0)
            setPageViewPageNum(pageView, page);
        return;
    }
    if (offerPressToAnnot(pageView, event))
        return;
    // A press on the page itself ends what was going on elsewhere.
    clearSelection(getPageViewDoc(pageView), true);
    clearFocusAnnot(pageView);
    forgetAccessibleFocus();
}

void handleCharacter(PageView pageView, char32_t character, std::int16_t keys)
{
    // handleKeyDown() takes one 16-bit unit. A character beyond that, such as U+1F600, becomes the
    // pair D83D DE00 and goes to the selection alone; shortcuts, key routines and the focus don't
    // see it.
    if (U_IS_BMP(character)) {
        // The system beeps at letters that nobody takes.
        if (!handleKeyDown(pageView, static_cast<std::uint16_t>(character), keys, 0)
            && character > spaceKey && character != deleteKey)
            beep(0);
        return;
    }
    const char16_t pair[] = {U16_LEAD(character), U16_TRAIL(character)};
    offerKeyToSelection(getPageViewDoc(pageView), {pair, 2}, keys);
}

bool offerAccessKey(PageView pageView, char16_t key, std::int16_t keys)
{
    return keys & optionKey && accessKeyHooks.visitUntil([&](const auto& hook) {
        return callOut([&] { return hook.proc(pageView, 1, &key, keys, hook.clientData); });
    });
}

void handle(PageView pageView, const InputEvent& event)
{
    CallScope scope;
    if (event.kind != InputEvent::move && event.kind != InputEvent::release)
        ui::endTextEditing();
    if (!find(pageView))
        return;
    if (event.kind == InputEvent::key) {
        modifiers = event.modifiers;
        // This event has left the queue already, so the front is the one after it. The flag is up
        // just while this key is handled.
        os::setKeyEventPending(!queue.empty() && queue.front().event.isTypedAhead);
        handleCharacter(pageView, event.character, event.modifiers);
        os::setKeyEventPending(false);
        return;
    }
    // Remembered because takePointer() overwrites it. A press that finds the button up first
    // updates what is under the pointer, so pointerEnter comes before the click; moves and the
    // release of a drag skip this.
    const bool wasDown = buttonDown;
    takePointer(event);
    if (!wasDown)
        followPointer(pageView);
    if (event.kind == InputEvent::press || event.kind == InputEvent::contextPress)
        handlePress(pageView, event);
}

bool offerKeyToHooks(PageView pageView, std::uint16_t key, std::int16_t keys)
{
    return keyHooks.visitUntil([&](const auto& hook) {
        return callOut([&] { return hook.proc(pageView, key, keys, hook.clientData); });
    });
}

bool offerKeyToFocus(PageView pageView, std::uint16_t key, std::int16_t keys)
{
    PDAnnot focus = getFocusAnnot(pageView);
    if (!focus || !model::isAnnotValid(focus))
        return false;
    ViewAnnotHandler* handler = annotHandler(focus);
    return handler && handler->keyDownInView
        && callOut([&] { return handler->keyDownInView(handler, focus, pageView, key, keys); });
}

}

// Skips the click routines, and doesn't clear the selection and the focus as handlePress() does
// when no annotation takes the press.
bool handToTool(PageView pageView, const InputEvent& press)
{
    return find(pageView) && offerPressToAnnot(pageView, press);
}

void postInput(PageView pageView, const InputEvent& event)
{
    queue.push_back({pageView, event});
}

void runInput()
{
    while (!queue.empty()) {
        const Waiting next = queue.front();
        queue.pop_front();
        // A handler may run input itself. The inner run then puts back true, and only the
        // outermost one puts back false.
        const bool wasHandling = std::exchange(isHandling, true);
        ++inputs;
        handle(next.pageView, next.event);
        isHandling = wasHandling;
        // Who types fast sees the last key's effect, and long texts aren't laid out for each.
        const bool moreKeysWait = next.event.kind == InputEvent::key && !queue.empty()
            && queue.front().pageView == next.pageView
            && queue.front().event.kind == InputEvent::key;
        // The first drawing prepares the page for whoever types there.
        const bool isSeen
            = inputsToCome == 0 || (find(next.pageView) && next.pageView->surface.calls().empty());
        // For "kk" the first key finds another waiting for the same view and isn't drawn; the
        // second finds the queue empty, and both show in one drawing. While an InputToCome lives,
        // just a view that has nothing on its surface yet is drawn.
        if (!moreKeysWait && isSeen)
            drawNow(next.pageView);
    }
    // A press without a release ends here; otherwise the next event would find the button down and
    // skip followPointer().
    buttonDown = false;
    runIdle();
}

InputToCome::InputToCome()
{
    os::setInputWaiting(++inputsToCome > 0);
}

InputToCome::~InputToCome()
{
    os::setInputWaiting(--inputsToCome > 0);
}

void click(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t keys)
{
    postInput(pageView, {InputEvent::press, x, y, 0, keys});
    // Queued before anything runs, so that a handler following the pointer during the press finds
    // this release.
    postInput(pageView, {InputEvent::release, x, y, 0, keys});
    runInput();
}

void pressKey(PageView pageView, char16_t key, std::int16_t keys)
{
    postInput(pageView, {InputEvent::key, 0, 0, key, keys});
    runInput();
}

void typeText(PageView pageView, std::u16string_view text)
{
    for (std::size_t i = 0; i < text.size();) {
        char32_t character = 0;
        // Moves i on by one unit, or by two for a surrogate pair, which becomes a single event.
        U16_NEXT(text, i, text.size(), character);
        postInput(pageView, {InputEvent::key, 0, 0, character});
    }
    runInput();
}

bool isHandlingInput()
{
    return isHandling;
}

int inputCount()
{
    return inputs;
}

int beepCount()
{
    return beeps;
}

int refusalCount()
{
    return refusals;
}

bool handleKeyDown(PageView pageView, std::uint16_t key, std::int32_t modifierKeys, std::int32_t)
{
    if (!find(pageView))
        return false;
    CallScope scope;
    const auto keys = static_cast<std::int16_t>(modifierKeys);
    const char16_t character = key;
    // The order decides who wins: shortcut, access key, selection, key routines, focus. The first
    // that takes the key ends the chain, and the meanings below apply to what all of them
    // declined.
    if (runShortcut(character, keys) || offerAccessKey(pageView, character, keys)
        || offerKeyToSelection(getPageViewDoc(pageView), {&character, 1}, keys)
        || offerKeyToHooks(pageView, key, keys) || offerKeyToFocus(pageView, key, keys))
        return true;
    switch (key) {
    case tabKey:
        return moveFocusByTab(pageView, keys & shiftKey);
    case spaceKey:
    case returnKey:
    case enterKey:
        return activateFocusAnnot(pageView, ViewAnnotHandler::activate);
    case escapeKey:
        return leaveFocusAnnot(pageView);
    default:
        return false;
    }
}

std::int32_t getModifierKeys()
{
    return modifiers;
}

bool isMouseButtonDown()
{
    // Drawing only wants to know; the release belongs to whoever follows the pointer.
    if (!buttonDown || isDrawing())
        return buttonDown;
    // Each poll takes one pointer event, the oldest, for whichever view, and leaves the keys. With
    // move, key, release waiting, the first poll answers true, the second false, and the key stays
    // for runInput(). handle() doesn't see the events taken here, so they cause no pointerEnter or
    // pointerExit.
    const auto next = std::find_if(queue.begin(), queue.end(), isPointerEvent);
    if (next == queue.end()) {
        buttonDown = false;
    } else {
        // Before the erase, which ends the life of the event that `next` points to.
        takePointer(next->event);
        queue.erase(next);
    }
    return buttonDown;
}

void cancelTracking()
{
    // With the button up already, nothing is erased and waiting moves stay.
    if (std::exchange(buttonDown, false))
        std::erase_if(queue, isPointerEvent);
}

bool isEscapeReserved()
{
    return false; // there is no full-screen mode
}

DevicePoint getMousePosition(PageView)
{
    return pointer;
}

Cursor getStandardCursor(std::int32_t id)
{
    // A deque, because its elements stay in place when one is added at the end, and shownCursor
    // may point to one. The same id gives the same pointer each time.
    static std::deque<CursorRecord> cursors;
    const auto known = std::find_if(cursors.begin(), cursors.end(),
        [id](const CursorRecord& cursor) { return cursor.id == id; });
    return known == cursors.end() ? &cursors.emplace_back(CursorRecord{id}) : &*known;
}

Cursor getCursor()
{
    return shownCursor ? shownCursor : getStandardCursor(0);
}

void setCursor(Cursor cursor)
{
    shownCursor = cursor;
}

void beep(std::int32_t kind)
{
    constexpr std::int32_t error = 0;
    ++beeps;
    refusals += kind == error;
}

// As with the other lists below, the newest routine is asked first. A pair registered twice has
// two entries and has to be removed twice, with the same client data.
void registerClickProc(ClickProc proc, void* clientData)
{
    clickHooks.add(proc, clientData);
}

void unregisterClickProc(ClickProc proc, void* clientData)
{
    clickHooks.remove(proc, clientData);
}

void registerPageViewContextClick(ClickProc proc, void* clientData)
{
    contextClickHooks.add(proc, clientData);
}

void unregisterPageViewContextClick(ClickProc proc, void* clientData)
{
    contextClickHooks.remove(proc, clientData);
}

void registerPageViewKeyDown(PageViewKeyProc proc, void* clientData)
{
    keyHooks.add(proc, clientData);
}

void unregisterPageViewKeyDown(PageViewKeyProc proc, void* clientData)
{
    keyHooks.remove(proc, clientData);
}

void registerAccessKeyHandler(AccessKeyProc proc, void* clientData)
{
    accessKeyHooks.add(proc, clientData);
}

void unregisterAccessKeyHandler(AccessKeyProc proc, void* clientData)
{
    accessKeyHooks.remove(proc, clientData);
}

// A routine that answers true has the last word: neither the annotation nor the standard cursor is
// tried after it.
void registerCursorProc(CursorProc proc, void* clientData)
{
    cursorHooks.add(proc, clientData);
}

void unregisterCursorProc(CursorProc proc, void* clientData)
{
    cursorHooks.remove(proc, clientData);
}

}
