/*
 * Takes the host's events for page views and hands them to the form's client manager as points on
 * the form's pages. Mouse, key, caret and view events go through handle, which keeps the display
 * and its document context alive, turns away foreign page views and notes the view being served. A
 * press is followed in a loop until the button is up, so mouse down and mouse up fall into one
 * call of the host. What the manager does can detach the display, and therefore isAttached_ is
 * asked again between steps. Activation and drawing events only keep track of which view is active
 * or being drawn, apart from dropping the focus when its view is left.
 */
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/drawers/widget_drawer.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/widget.h"
#include "forms/fields/access/active_tools.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <chrono>

// Whatever fails inside ends the handler alone, and counts as not handled.
template <class Result, class Handle>
Result piXFADisplay::handle(void* self, PageView pageView, Handle handler)
{
    const std::shared_ptr<piXFADisplay> display
        = static_cast<piXFADisplay*>(self)->shared_from_this();
    const xqRef<piDocumentContext> form(&display->form_);
    // Handlers can count on a manager when they start, but must ask isAttached_ again after a call
    // that may run the form's own code.
    if (!display->manager_ || !display->ownsPageView(pageView))
        return Result();
    // The earlier view is put back instead of null, because an event can arrive while another is
    // still being served, for example when trackPress draws.
    const AtEnd end([&, before = display->eventPageView_] { display->eventPageView_ = before; });
    display->eventPageView_ = pageView;
    if constexpr (std::is_void_v<Result>) {
        tryHost([&] { ReportingEngineErrors([&] { handler(*display); }); });
    } else {
        // Stays false for a bool handler that throws before it has an answer.
        Result result{};
        tryHost([&] { ReportingEngineErrors([&] { result = handler(*display); }); });
        return result;
    }
}

std::optional<std::size_t> piXFADisplay::findFormPage(PageView pageView) const
{
    // The host gives a negative number when the view shows no page, and callers get an empty
    // optional for it.
    const std::int32_t page = PeluView.getCurrentPageNum(pageView);
    return page < 0 ? std::nullopt : std::optional(getFormPage(page));
}

// Follows the pointer until its button is up; gives where it then is, or nothing outside the pages.
template <class Follow> void piXFADisplay::trackPress(PageView pageView, Follow follow)
{
    XFAPagePoint last{
        *findFormPage(pageView), devicePointToXFA(pageView, PeluView.getMousePosition(pageView))};
    using namespace std::chrono_literals;
    using Clock = std::chrono::steady_clock;
    const Clock::time_point pressed = Clock::now();
    Clock::time_point repeated = pressed;
    // Attachment is asked in each round, as the moves and drags sent below may end it.
    while (isAttached_ && PeluView.isMouseButtonDown()) {
        const std::optional<std::size_t> page = findFormPage(pageView);
        // Off the pages nothing is sent, and last keeps the last page that was seen.
        if (!page)
            continue;
        const XFAPagePoint at{
            *page, devicePointToXFA(pageView, PeluView.getMousePosition(pageView))};
        if (at.page != last.page || at.point != last.point)
            manager_->mouseMove(at);
        last = at;
        const Clock::time_point now = Clock::now();
        // Drags repeat even when the pointer rests, first after more than 400 ms and then at least
        // 6 ms apart. With the press at 0, a round at 401 sends one, a round at 405 doesn't, and
        // one at 407 does.
        if (now - pressed > 400ms && now - repeated >= 6ms) {
            manager_->mouseDrag(at);
            repeated = now;
        }
        PeluView.drawNow(pageView);
    }
    // The page is the last one seen in the loop, while the point is read afresh, so a release
    // beside the pages still counts on that page.
    if (isAttached_)
        follow(XFAPagePoint{
            last.page, devicePointToXFA(pageView, PeluView.getMousePosition(pageView))});
}

bool piXFADisplay::click(PageView pageView, DevicePoint point, int clickCount)
{
    // Whoever is fast is ahead of what the scripts of his last step have done to the layout.
    followLayout();
    // Asked only after followLayout, which can change the pages and even detach the display.
    const std::optional<std::size_t> page = findFormPage(pageView);
    if (!isAttached_ || !page || !IsSelectOrHandToolActive())
        return false;
    const XFAPagePoint at{*page, devicePointToXFA(pageView, point)};
    // Clicks beyond the third start over: 4 counts as 1, 5 as 2, 6 as 3 and 7 as 1 again. Zero and
    // negative counts stay as they are and are refused below.
    const int count = clickCount > 3 ? (clickCount - 1) % 3 + 1 : clickCount;
    if (count == 3)
        return manager_->mouseTripleClick(at);
    if (count == 2)
        return manager_->mouseDoubleClick(at);
    if (count != 1 || !manager_->mouseDown(at))
        return false;
    // Only a single click is followed to its release; double and triple clicks have returned by
    // now.
    trackPress(pageView, [&](const XFAPagePoint& end) { manager_->mouseUp(end); });
    return true;
}

bool piXFADisplay::onClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t,
    std::int16_t clickCount, void* self)
{
    return handle<bool>(self, pageView, [&](piXFADisplay& display) {
        // Caught here, inside handle, so that this one error goes to the form's rendering before
        // the general reporting sees it.
        try {
            return display.click(pageView, {x, y}, clickCount);
        } catch (const xqExFull& error) {
            display.form_.rendering().reportFailure(error);
            return false;
        }
    });
}

bool piXFADisplay::onRightClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t,
    std::int16_t clickCount, void* self)
{
    return handle<bool>(self, pageView, [&](piXFADisplay& display) {
        const std::optional<std::size_t> page = display.findFormPage(pageView);
        if (!page || !IsSelectOrHandToolActive())
            return false;
        XFAClientManager& manager = *display.manager_;
        const XFAPagePoint at{*page, display.devicePointToXFA(pageView, {x, y})};
        if (clickCount == 3)
            return manager.rightMouseTripleClick(at);
        if (clickCount == 2)
            return manager.rightMouseDoubleClick(at);
        // Counts aren't wrapped as they are in click, so a fourth quick press is refused.
        if (clickCount != 1 || !manager.rightMouseDown(at))
            return false;
        display.trackPress(pageView, [&](const XFAPagePoint& end) {
            manager.rightMouseUp(end);
            // The release may have detached the display, and then no context click may follow.
            if (display.isAttached_)
                manager.contextClick(end);
        });
        return true;
    });
}

bool piXFADisplay::onAdjustCursor(PageView pageView, std::int32_t x, std::int32_t y, void* self)
{
    return handle<bool>(self, pageView, [&](piXFADisplay& display) {
        const std::optional<std::size_t> page = display.findFormPage(pageView);
        if (!page)
            return false;
        const CursorQuery query{
            pageView, static_cast<std::int32_t>(*page), x, y, PeluView.getModifierKeys()};
        // The same view, page, point and modifier keys get the remembered answer without troubling
        // the manager. A rendering of the dynamic pages empties the query, so that the next call
        // asks afresh.
        if (query == display.cursorQuery_)
            return display.cursorAnswer_;
        const XFAPagePoint at{*page, display.devicePointToXFA(pageView, {x, y})};
        const bool answer = IsSelectOrHandToolActive() && display.manager_->adjustCursor(at);
        // The manager hears of the move whatever the answer was, also when another tool is active.
        if (display.isAttached_)
            display.manager_->mouseMove(at);
        // Remembered only after both calls, so a failure in either leaves no answer behind.
        display.cursorQuery_ = query;
        display.cursorAnswer_ = answer;
        return answer;
    });
}

bool piXFADisplay::onKeyDown(
    PageView pageView, std::uint16_t key, std::int16_t modifiers, void* self)
{
    return handle<bool>(self, pageView, [&](piXFADisplay& display) {
        const XFAClientEditor* const editor = display.manager_->getActiveEditor();
        // While the active editor is a selection, only the tab key reaches the manager; other keys
        // go back as not handled.
        if (editor && editor->isSelection() && key != WidgetKeys::tab)
            return false;
        return display.manager_->keyDown(key, static_cast<WidgetModifiers>(modifiers));
    });
}

void piXFADisplay::onDraw(PageView pageView, const DeviceRect* update, void* self)
{
    handle<void>(self, pageView,
        [&](piXFADisplay& display) { display.drawer_->drawWidgets(pageView, *update); });
}

void piXFADisplay::onViewChanged(PageView pageView, std::uint16_t changes, void* self)
{
    handle<void>(self, pageView, [&](piXFADisplay& display) {
        // The page change comes first because it can drop the focus; the editor asked for below is
        // the one that is left.
        if (changes & pageViewTurned)
            display.onPageChanged(PeluView.getCurrentPageNum(pageView));
        if (XFAClientEditor* const editor
            = display.isAttached_ ? display.manager_->getActiveEditor() : nullptr)
            editor->onViewChange(changes);
    });
}

void piXFADisplay::onPageChanged(std::int32_t page)
{
    // Dropping the focus can turn the page again, and the flag ends such a nested call at once.
    if (isChangingPage_ || !isAttached_)
        return;
    const AtEnd end([this] { isChangingPage_ = false; });
    isChangingPage_ = true;
    // The focus stays when the manager itself is scrolling, or when the page now shown is the one
    // that holds it.
    if (manager_ && manager_->getActiveEditor() && !manager_->isScrolling()
        && manager_->getFocusPageIndex() != getFormPage(page))
        killFocus();
    if (tagger_) {
        tagger_->setPage(page);
        tagger_->rebuild(false);
    }
}

void piXFADisplay::onPageViewActivated(
    ViewDoc document, PageView activated, PageView before, void* self)
{
    const std::shared_ptr<piXFADisplay> display
        = static_cast<piXFADisplay*>(self)->shared_from_this();
    const xqRef<piDocumentContext> form(&display->form_);
    if (!form->getDocument() || !document
        || PeluView.getPDFDocument(document) != form->getDocument())
        return;
    // The first view document with an active page view is kept. Activations in another window on
    // the same document are then passed over, but a null view goes on, so that leaving a view
    // drops the focus and clears activePageView_.
    if (!display->viewDocument_)
        display->viewDocument_ = activated ? document : nullptr;
    else if (activated && display->viewDocument_ != document)
        return;
    if (before && display->ownsPageView(before) && !display->manager_->isScrolling())
        display->killFocus();
    display->activePageView_ = activated;
}

void piXFADisplay::onPageViewDrawBegin(PageView pageView, void* self)
{
    auto& display = *static_cast<piXFADisplay*>(self);
    if (display.ownsPageView(pageView))
        display.drawingPageView_ = pageView;
}

void piXFADisplay::onPageViewDrawEnd(PageView pageView, void* self)
{
    auto& display = *static_cast<piXFADisplay*>(self);
    if (display.ownsPageView(pageView))
        display.drawingPageView_ = nullptr;
}

void piXFADisplay::onWindowBack(PageView pageView, void* self)
{
    handle<void>(self, pageView, [](piXFADisplay& display) { display.killFocus(); });
}

void piXFADisplay::changeCaret(bool isAllowed)
{
    if (XFAClientEditor* const editor = manager_->getActiveEditor())
        editor->onCaretChange(isAllowed);
}

void piXFADisplay::onCaretStarts(PageView pageView, void* self)
{
    handle<void>(self, pageView, [](piXFADisplay& display) { display.changeCaret(true); });
}

void piXFADisplay::onCaretStops(PageView pageView, void* self)
{
    handle<void>(self, pageView, [](piXFADisplay& display) { display.changeCaret(false); });
}

// Registering and unregistering share this one list, so an event added here is also taken away
// again.
template <class Change> void piXFADisplay::forWindowEvents(Change change)
{
    change(pageViewWentBack, hostCallback<onWindowBack>());
    change(caretShows, hostCallback<onCaretStarts>());
    change(caretHides, hostCallback<onCaretStops>());
}

void piXFADisplay::registerWindowEvents()
{
    if (windowEventsOf_ || !focusPageView)
        return;
    // Kept apart from focusPageView, which may point elsewhere by the time the callbacks have to
    // be removed. While it is set, a second registration does nothing.
    windowEventsOf_ = focusPageView;
    forWindowEvents([this](PageViewEventKind event, auto routine) {
        PeluViewUserInterface.addPageViewDestroyCallback(windowEventsOf_, event, routine, this);
    });
}

void piXFADisplay::unregisterWindowEvents()
{
    if (!windowEventsOf_)
        return;
    forWindowEvents([this](PageViewEventKind event, auto routine) {
        PeluViewUserInterface.removePageViewDestroyCallback(windowEventsOf_, event, routine, this);
    });
    // Cleared last, since the removals above need the view that the callbacks were added for.
    windowEventsOf_ = nullptr;
}
