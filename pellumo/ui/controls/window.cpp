/*
 * Keeps the program's windows in one vector that both owns them and gives their stacking order,
 * and carries out their showing, closing and modal runs. A window joins through addWindow and
 * leaves in destroy, which tells its observers first, while it is still whole. Observers may call
 * back in here at any such moment, so loops walk copies and methods hold a shared pointer to what
 * they work on. The two addWindowEntries functions offer all this through the tables.
 */
#include "pellumo/ui/controls/window.h"

#include "pellumo/text/text_record.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

constexpr DevicePoint screen{1440, 900};

std::vector<std::shared_ptr<WindowRecord>> windows;
// Innermost last. The pointers stay good because runModal holds each window for as long as it is
// in here.
std::vector<WindowRecord*> modalWindows;
std::string helpTopic;

// Compares addresses and does not read through the pointer, so null or a window that has gone
// simply gives end().
auto locate(const WindowRecord* window)
{
    return std::ranges::find(windows, window, &std::shared_ptr<WindowRecord>::get);
}

void closeWindowsOf(ViewDoc document, void*)
{
    // destroy() takes the window out of the vector, which would upset a loop over the vector
    // itself. The copy also keeps alive those that go meanwhile.
    for (const auto& window : std::vector{windows}) {
        if (window->document != document)
            continue;
        window->document = nullptr;
        // A modal window still has runModal waiting on it. Marking the end lets that loop finish
        // and give cancelItemId to its caller.
        if (window->modal)
            window->endModal(cancelItemId);
        else
            window->destroy();
    }
}

// What lies over the pages of a page view.
struct Overlay : WindowRecord {
    PageView pageView = nullptr;

    void askToClose() override { announceViewEvent(ViewEvent::closingKey); }
    void returnPressed() override { askToClose(); }
};

Overlay* overlayOf(PageView pageView)
{
    for (const auto& window : windows)
        if (auto* overlay = dynamic_cast<Overlay*>(window.get()))
            if (overlay->pageView == pageView)
                return overlay;
    return nullptr;
}

HostView getPageViewRootView(PageView pageView)
{
    if (!view::getPageViewDoc(pageView))
        return nullptr;
    // There is one overlay for a page view at a time, so asking again gives the same root.
    if (const Overlay* known = overlayOf(pageView))
        return known->root.get();
    const auto overlay = makeWindow<Overlay>();
    overlay->pageView = pageView;
    overlay->title = u"Page View";
    overlay->setRoot(std::make_shared<Box>("column", 1));
    overlay->shown = true;
    // If the overlay has been destroyed before its page view, overlayOf gives null here and
    // destroyWindow passes over it.
    view::addPageViewDestroyCallback(
        pageView, pageViewGoing, [](PageView gone, void*) { destroyWindow(overlayOf(gone)); },
        nullptr);
    return overlay->root.get();
}

void centerWindow(Window window)
{
    const DevicePoint size{
        window->frame.right - window->frame.left, window->frame.bottom - window->frame.top};
    // A window of 400 by 300 gets its corner at (1440 - 400) / 2 = 520 and (900 - 300) / 2 = 300.
    // One wider than the screen starts left of it, at a negative x.
    const DevicePoint corner{(screen.x - size.x) / 2, (screen.y - size.y) / 2};
    window->frame = {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

}

void endTextEditing()
{
    Control* control = focusedControl();
    if (!control || !control->typing())
        return;
    const WindowInUse inUse{*control};
    // The temporary shared pointer keeps the control alive until leave() has returned, even if its
    // window drops it meanwhile.
    control->shared_from_this()->leave();
}

void forgetTyping(const WindowRecord* window)
{
    // Only the mark of a change is taken away; the focus stays where it is.
    if (Control* focus = focusedControl(); focus && focus->typing() && focus->window() == window)
        focus->typing()->changed = false;
}

// The shared pointer keeps the record there for the destructor to count down, even when the window
// is destroyed in between. A control in no window counts nothing.
WindowInUse::WindowInUse(const Control& control)
    : window_(control.window() ? control.window()->shared_from_this() : nullptr)
{
    if (window_)
        ++window_->inUse;
}

WindowInUse::~WindowInUse()
{
    if (window_)
        --window_->inUse;
}

void addWindow(std::shared_ptr<WindowRecord> window)
{
    // The exchange gives false only on the first call, so closeWindowsOf is registered once,
    // before the first window is in the vector.
    if (static bool listening = false; !std::exchange(listening, true))
        hostNotifications().add(HostNotification::didCloseViewDoc, nullptr,
            reinterpret_cast<TableRoutine>(closeWindowsOf), nullptr);
    windows.push_back(std::move(window));
}

std::span<const std::shared_ptr<WindowRecord>> allWindows()
{
    return windows;
}

void destroyWindow(Window window)
{
    if (locate(window) != windows.end())
        window->destroy();
}

void destroyAllWindows()
{
    for (const auto& window : std::vector{windows})
        window->destroy();
}

ItemId runModal(WindowRecord& window)
{
    // The window may be destroyed during the run, and its result and going are still read after
    // that.
    const auto held = window.shared_from_this();
    // Has to come before show(), because endModal ignores a window that is not modal and showing
    // may already lead to the end.
    window.modal = true;
    window.show();
    modalWindows.push_back(&window);
    // A window destroyed without a result also ends the run, which then gives cancelItemId.
    const auto isOver = [&] { return window.result || window.going; };
    if (!isOver())
        person().beginDialog();
    while (!isOver() && person().workInDialog()) { }
    // The person has stopped without an end being marked. The window is asked as if he had closed
    // it, so its observers can still set a result.
    if (!isOver())
        window.askToClose();
    modalWindows.pop_back();
    window.modal = window.shown = false;
    // Emptying the result lets the same window run again; one left over would end the next run at
    // once.
    return std::exchange(window.result, std::nullopt).value_or(cancelItemId);
}

WindowRecord* modalWindow()
{
    return modalWindows.empty() ? nullptr : modalWindows.back();
}

void showHelpTopic(const char* topic)
{
    helpTopic = topic ? topic : "";
}

const std::string& shownHelpTopic()
{
    return helpTopic;
}

void addWindowEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.newWindow, [](std::uint32_t layer, std::uint32_t, ExtensionID) {
        const auto window = makeWindow();
        window->layer = layer;
        return window.get();
    });
    table.set(PeluView.newDialogWindow,
        [](std::uint32_t layer, std::uint32_t, ExtensionID, Window window) {
            if (!window)
                raiseError(errBadParameter);
            window->layer = layer;
            return window;
        });
    table.set(PeluView.destroyWindow, destroyWindow);
    table.set(PeluView.centerWindow, centerWindow);
    table.set(PeluView.showWindow, [](Window window) { window->show(); });
    table.set(PeluView.hideWindow, [](Window window) { window->shown = false; });
    table.set(PeluView.getWindowFrame, [](Window window) { return window->frame; });
    table.set(PeluView.setWindowFrame,
        [](Window window, const DeviceRect& frame) { window->frame = frame; });
    table.set(PeluView.setWindowTitle,
        [](Window window, HostText title) { window->title = unitsOf(title); });
    table.set(PeluView.isWindowFloating,
        [](Window window) { return window->layer == WindowRecord::floating; });
    table.set(PeluView.runModalWindow, [](Window window) { runModal(*window); });
    table.set(PeluView.stopModalWindow, [](Window window) { window->endModal(0); });
    table.set(PeluView.showHelpTopic, showHelpTopic);
    table.set(PeluView.getScreenArea, [] { return DeviceRect{0, 0, screen.x, screen.y}; });
}

void addWindowEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    table.set(ui.isModalActive, [] { return modalWindow() != nullptr; });
    table.set(ui.endTextEditing, endTextEditing);
    table.set(ui.cancelTracking, view::cancelTracking);
    table.set(
        ui.attachToParentWindow, [](Window window, ViewDoc parent) { window->document = parent; });
    table.set(ui.detachFromParentWindow, [](Window window) { window->document = nullptr; });
    table.set(ui.finishWindowSetup, [](Window window) { window->fitToContents(); });
    table.set(ui.keepWindowInFront, [](Window window) { window->bringToFront(); });
    table.set(ui.addWindowObserver,
        [](Window window, std::int32_t kind, WindowObserver observer, void* clientData) {
            window->observers.push_back({kind, observer, clientData});
        });
    table.set(ui.removeWindowObserver,
        [](Window window, std::int32_t kind, WindowObserver observer, void* clientData) {
            std::erase(window->observers, WindowRecord::Observer{kind, observer, clientData});
        });
    table.set(ui.getWindowRootView, [](Window window) -> HostView {
        // A root that is already going counts as none, so nobody adds to it while it is taken
        // down.
        return window && window->root && !window->root->going ? window->root.get() : nullptr;
    });
    table.set(ui.getPageViewRootView, getPageViewRootView);
    table.set(ui.createFloatingWindow, [](ViewDoc document) {
        const auto window = makeWindow();
        window->document = document;
        return window.get();
    });
    table.set(ui.viewToScreenPoint, [](HostView view, DevicePoint point) {
        return view ? controlOf(view)->onScreen(point.x, point.y) : point;
    });
}

}

using namespace pellumo;
using namespace pellumo::ui;

void WindowRecord::setRoot(std::shared_ptr<Control> control)
{
    // The local pointer holds the former root through destroy(), during which it still has its
    // owner.
    if (const auto former = root) {
        former->destroy();
        former->owner = nullptr;
    }
    root = std::move(control);
    if (root)
        root->owner = this;
}

// The top left corner stays and the other one moves: a frame at (100, 50) around contents of 300
// by 200 ends at (400, 250). Without a root nothing changes.
void WindowRecord::fitToContents()
{
    const auto held = root;
    if (!held)
        return;
    const DevicePoint size = held->size();
    held->place({0, 0, size.x, size.y});
    frame = {frame.left, frame.top, frame.left + size.x, frame.top + size.y};
}

void WindowRecord::show()
{
    shown = true;
    bringToFront();
}

void WindowRecord::bringToFront()
{
    if (const auto found = locate(this); found != windows.end())
        std::rotate(found, found + 1, windows.end());
}

void WindowRecord::endModal(ItemId endedBy)
{
    // The first end marked stands, and later ones are ignored until runModal has taken the result.
    if (modal && !result)
        result = endedBy;
}

void WindowRecord::destroy()
{
    // Observers told by willGo() may destroy the window again; that second call ends here.
    if (std::exchange(going, true))
        return;
    // Erasing may drop the last other pointer to this window, which has to outlive the call.
    const auto held = shared_from_this();
    willGo();
    shown = false;
    setRoot(nullptr);
    // Looked up only now, since observers may have moved or removed other windows in the meantime.
    windows.erase(locate(this));
}

void WindowRecord::willGo()
{
    tellObservers(windowGoing);
}

// With an observer for this event the window stays as it is and the observer decides. Otherwise it
// is only hidden, not destroyed.
void WindowRecord::askToClose()
{
    const auto held = shared_from_this();
    if (std::ranges::count(observers, windowCloseAsked, &Observer::kind) > 0)
        tellObservers(windowCloseAsked);
    else
        shown = false;
}

void WindowRecord::moved(const char*)
{
    tellObservers(windowMoved);
}

void WindowRecord::tellObservers(WindowEventKind kind)
{
    // Walks a copy, as observers may add or remove some while they are told. The count leaves out
    // one removed by an earlier observer; one added now first hears of the next event.
    for (const Observer& observer : std::vector{observers})
        if (observer.kind == kind && std::ranges::count(observers, observer) > 0)
            view::callOut([&] { observer.proc(kind, this, observer.clientData); });
}
