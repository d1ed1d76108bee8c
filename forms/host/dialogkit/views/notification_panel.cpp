/*
 * Builds, shows, fades and closes one short message, either as a band in a document's page view or
 * in a window of its own. Both show methods close what was up, build the same contents and fill
 * them through setContents, which starts the fade timer if the mode asks for it. Clicks, the timer
 * and window events arrive in static procedures that recover the panel from their data pointer.
 * Clicks ask for a deferred close, so that no view is destroyed while its own callback runs.
 */
#include "forms/host/dialogkit/views/notification_panel.h"

#include "forms/host/dialogkit/views/input_views.h"
#include "forms/host/resources/ui_strings.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

// The greys and reds repeat one byte in each sixteen-bit channel, so 0x9E becomes 0x9E9E, while
// white uses fixedOne for full strength.
constexpr HostColor darkGrey{1, {0x1818, 0x1818, 0x1818}};
constexpr HostColor darkRed{1, {0x9E9E, 0x0A0A, 0x0B0B}};
constexpr HostColor white{1, {fixedOne, fixedOne, fixedOne}};

constexpr std::int32_t fadePeriod = 5; // in ticks
// With a period of 5 ticks, 50 held calls keep the message at full opacity for about 250 ticks.
constexpr std::int32_t idleCallsBeforeFading = 50;
constexpr Fixed fadeStep = fixedOne / 8;

CNotificationPanel& panelOf(void* panel)
{
    return *static_cast<CNotificationPanel*>(panel);
}

}

const HostColor* CNotificationPanel::background() const
{
    // Depends on the order of the Mode values: fading and persistent lie below withButton and are
    // grey. Null is left for neverShown, with which both show methods return before they ask for a
    // colour.
    return mode == Mode::withButton ? &darkRed : mode < Mode::withButton ? &darkGrey : nullptr;
}

void CNotificationPanel::ShowInDocument(ViewDoc document, HostText text, HostImage icon)
{
    // Comes before the checks, so an earlier message goes away even if the new one can't be shown.
    ClosePanel();
    const PageView pageView = PeluView.getPageView(document);
    if (!pageView || mode == Mode::neverShown)
        return;
    band_.setView(CAVNotifyView::create(
        PeluViewUserInterface.getPageViewRootView(pageView), background(), 0));
    CAVTableContainerView container{CAVTableContainerView::createInBand(band_.view(), nullptr, 0)};
    container.setLeastSideMargins(10);
    band_.setContent(container);
    band_.setClickProc(bandProc, this);
    buildContents(container);

    setContents(text, icon);
    band_.setOpacity(1);
    band_.setVisible(true);
}

void CNotificationPanel::ShowAsWindow(HostText text, HostImage icon)
{
    ClosePanel();
    if (mode == Mode::neverShown)
        return;
    window_ = PeluView.newWindow(2, 0x500000, extensionID);
    for (const WindowEventKind kind : {windowGoing, windowCloseAsked})
        PeluViewUserInterface.addWindowObserver(window_, kind, hostCallback<windowProc>(), this);
    windowRoot_.setView(CAVTableContainerView::createRoot(window_, 0));
    PeluViewUserInterface.finishWindowSetup(window_);
    // A provisional frame, which stays in use if placeWindow finds no active document.
    PeluView.setWindowFrame(window_, {100, 100, 600, 600});
    windowRoot_.setMargins({20, 10, 20, 10});
    windowRoot_.setBackground(background());
    buildContents(windowRoot_);

    setContents(text, icon);
    // Has to follow setContents, because the preferred size depends on the text and icon.
    placeWindow();
    PeluView.showWindow(window_);
}

void CNotificationPanel::buildContents(CAVTableContainerView& container)
{
    // Clicks on the icon or text take the same path as clicks on the band, with 0, 0 in place of a
    // position.
    const ViewProc messageProc = [](HostView, void* panel) { bandProc(0, 0, panel); };
    // One column for each child: icon, inner container, gap and stop icon. The button joins the
    // text in the inner container and so needs no column.
    container.setColumnCount(4);
    container.setFilled(true);
    container.setCentred(true);

    icon_.setView(CAVStaticIconView::create(container.view(), 0));
    icon_.setClickProc(messageProc);
    icon_.setClickData(this);

    const HostView inner = CAVTableContainerView::create(container.view(), nullptr, 0);
    message_.setView(CAVStaticTextView::create(inner, 0));
    message_.setFont(PeluViewUserInterface.getUIFont(-13, 1));
    message_.setTextColor(white);
    message_.setClickProc(messageProc);
    message_.setClickData(this);
    if (mode == Mode::withButton) {
        CAVPropertyButtonView button{CAVPropertyButtonView::create(inner, 0)};
        // The copied bytes are a temporary that lasts until setLabel returns.
        button.setLabel(MakeUIStringText(IDS_SHAREDWF_OFFLINE_WORK_BEZEL)
                            .getBytesCopy(CAS::TextFormat::userInterface)
                            .c_str());
        button.setClickProc(buttonProc, this);
    }

    CAVGapView gap{CAVGapView::create(container.view(), 0)};
    gap.setWidth(20);
    gap.setLeastWidth(2);
    gap.setMostWidth(-1);

    stopIcon_.setView(CAVStaticIconView::create(container.view(), 0));
    // Goes straight to the deferred close, so the listener can't keep the panel open here.
    stopIcon_.setClickProc([](HostView, void* panel) { panelOf(panel).scheduleClose(); });
    stopIcon_.setClickData(this);
    tryHost([&] {
        stopIcon_.setIcon(PeluViewUserInterface.getIconByName("A_ProgressStop_15x15_N.png"));
    });
}

void CNotificationPanel::setContents(HostText text, HostImage icon)
{
    icon_.setIcon(icon);
    icon_.setVisible(true);
    message_.setText(text);
    message_.setVisible(true);
    opacity_ = fixedOne;
    // Of the modes that get this far, only fading passes this test; the others stay until they are
    // closed.
    const bool fades = mode != Mode::persistent && mode != Mode::withButton;
    holdTicks_ = fades ? idleCallsBeforeFading : 0;
    if (fades)
        PeluView.registerIdleProc(hostCallback<fadeProc>(), this, fadePeriod);
}

void CNotificationPanel::placeWindow()
{
    const ViewDoc front = PeluView.getActiveViewDoc();
    if (!front)
        return;
    const DevicePoint size = windowRoot_.preferredSize();
    const DeviceRect beside = PeluView.getWindowFrame(PeluView.getViewDocWindow(front));
    // Example: a document window with its right edge at 1200 and top at 50, and a preferred size
    // of 300 by 60, give the frame 860, 120, 1160, 180. In a narrow window the left edge stops at
    // 0.
    const std::int32_t left = std::max(0, beside.right - size.x - 40);
    const std::int32_t top = beside.top + 70;
    PeluView.setWindowFrame(window_, {left, top, left + size.x, top + size.y});
}

void CNotificationPanel::ClosePanel()
{
    band_.release();
    // window_ is cleared before the window is destroyed, so a nested ClosePanel can't destroy it
    // twice.
    if (window_)
        PeluView.destroyWindow(std::exchange(window_, nullptr));
    // Both registrations hold this panel's address, so they have to end before the panel does. The
    // destructor relies on that.
    PeluView.unregisterIdleProc(hostCallback<fadeProc>(), this);
    PeluViewUserInterface.cancelDeferredCall(hostCallback<closeProc>(), this);
}

// Never from inside a view's own callback.
void CNotificationPanel::scheduleClose()
{
    PeluViewUserInterface.scheduleCallback(hostCallback<closeProc>(), this, 0);
}

void CNotificationPanel::closeProc(void* panel)
{
    panelOf(panel).ClosePanel();
}

void CNotificationPanel::fadeProc(void* data)
{
    CNotificationPanel& panel = panelOf(data);
    // Calls 1 to 50 return here. Calls 51 to 57 set the band to 7/8 down to 1/8, and call 58
    // reaches zero and closes the panel. A window isn't dimmed, but closes after the same count.
    if (panel.holdTicks_-- > 0)
        return;
    panel.opacity_ -= fadeStep;
    if (panel.opacity_ > 0)
        panel.band_.setOpacity(PeluSupport.fixedToFloat(panel.opacity_));
    else
        panel.ClosePanel();
}

bool CNotificationPanel::bandProc(std::int32_t x, std::int32_t y, void* data)
{
    CNotificationPanel& panel = panelOf(data);
    // Without a listener, or when it answers false, a click closes the panel.
    if (!panel.listener || !panel.listener->clicked(panel, x, y))
        panel.scheduleClose();
    return true;
}

void CNotificationPanel::buttonProc(void* data)
{
    CNotificationPanel& panel = panelOf(data);
    if (panel.listener)
        panel.listener->buttonPressed(panel);
    panel.scheduleClose();
}

void CNotificationPanel::windowProc(std::int32_t kind, Window, void* panel)
{
    // A request to close is deferred. The other observed event, windowGoing, means the window is
    // being destroyed, so only the handle is dropped and ClosePanel won't destroy it again.
    if (kind == windowCloseAsked)
        panelOf(panel).scheduleClose();
    else
        panelOf(panel).window_ = nullptr;
}
