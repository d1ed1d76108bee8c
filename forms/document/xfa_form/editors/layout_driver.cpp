/*
 * Keeps a blinking caret for the widget being typed into, by taking the place of the layout
 * environment's own driver while attached. Attaching remembers the driver it replaces, and
 * detaching hides the caret before putting that one back. Nothing is painted here: a new place or
 * blink phase only invalidates the caret's rectangle on the page, and getCaretRect then answers
 * whether there is a caret to draw and where. The idle procedure that flips the phase is
 * registered only while the caret counts as shown.
 */
#include "forms/document/xfa_form/editors/layout_driver.h"

#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/engine/graphics/colour.h"
#include "forms/host/tables/host_callback.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::int32_t blinkTicks = 30;

}

XFAClientLayoutDriver::XFAClientLayoutDriver(XFAClientEditor& editor)
    : editor_(editor)
{
}

XFAClientLayoutDriver::~XFAClientLayoutDriver()
{
    // The idle procedure and the environment both hold a plain pointer to this driver, so both
    // have to be undone before it goes.
    detachFromEnv();
}

XFAInteractiveLayoutEnv& XFAClientLayoutDriver::attachToEnv(xqWidget& widget)
{
    // Attaching twice in a row would otherwise put this very driver into before_, and the one it
    // first replaced could not be brought back.
    detachFromEnv();
    XFAInteractiveLayoutEnv& env = editor_.getManager().getLayout().getLayoutEnv();
    xqGfxColour text, background;
    editor_.getManager().getHighlightColours(text, background);
    env.setup(true, &widget, &text, &background);
    env_ = &env;
    widget_ = &widget;
    setLayoutEnv(&env);
    before_ = env.swapDriver(this);
    return env;
}

void XFAClientLayoutDriver::detachFromEnv()
{
    if (!env_)
        return;
    // Has to come while widget_ is still set: without it findCaretRect finds nothing, and the
    // caret's last area would not be invalidated.
    hideCaret();
    setLayoutEnv(nullptr);
    env_->swapDriver(before_);
    if (before_)
        before_->setLayoutEnv(env_);
    env_->setup(false, nullptr);
    env_ = nullptr;
    before_ = nullptr;
    widget_ = nullptr;
}

std::int64_t XFAClientLayoutDriver::getDeviceHeight() const
{
    // An extent that converts to 0 gives 1, the same as having no widget, and 200 gives 201.
    return widget_ ? toDeviceHeight(widget_->getExtent().getHeight()) + 1 : 1;
}

std::int64_t XFAClientLayoutDriver::getDeviceWidth() const
{
    return widget_ ? toDeviceWidth(widget_->getExtent().getWidth()) + 1 : 1;
}

// What is as large as the widget cuts nothing off.
void XFAClientLayoutDriver::applyClip(const xqMeasureRect& clip)
{
    const xqMeasureRect device = getDeviceRect();
    // Only sizes are compared. With a device of 200 by 20, a clip of 200 by 20 is replaced by an
    // empty rectangle, as an empty clip is, while one of 150 by 20 is passed on.
    const bool isSmaller = !clip.isEmpty()
        && (clip.getWidth() != device.getWidth() || clip.getHeight() != device.getHeight());
    XFALayoutDriver::applyClip(isSmaller ? clip : xqMeasureRect());
}

// The caret is drawn with the rest of the widget, so all that it takes is to have that done.

void XFAClientLayoutDriver::showCaret()
{
    if (!env_)
        return;
    // Showing a caret that is shown already must not register the procedure again, since hideCaret
    // unregisters it once.
    if (!std::exchange(isCaretShown_, true))
        PeluView.registerIdleProc(hostCallback<blink>(), this, blinkTicks);
    // The next blink is let pass, so that a caret moved or shown late in an interval does not go
    // dark at once: shown 29 ticks into one, it stays lit for 31 ticks instead of 1.
    skipsBlink_ = true;
    isDark_ = false;
    // The request holds for one showing and is used up even if there is no caret rectangle to
    // scroll to.
    if (std::exchange(scrollsToCaret, false))
        if (const std::optional<xqMeasureRect> caret = findCaretRect())
            editor_.getManager().scrollToArea(*caret);
    redrawCaret();
}

void XFAClientLayoutDriver::hideCaret()
{
    if (!isCaretShown_)
        return;
    // Comes before the flag is cleared, because redrawCaret does nothing for a caret that counts
    // as hidden.
    redrawCaret();
    isCaretShown_ = false;
    PeluView.unregisterIdleProc(hostCallback<blink>(), this);
}

void XFAClientLayoutDriver::allowCaret(bool isAllowed)
{
    isCaretAllowed_ = isAllowed;
    // Works in both directions, since redrawCaret does not ask whether the caret is allowed; a
    // caret just forbidden is thus painted over.
    redrawCaret();
}

void XFAClientLayoutDriver::blink(void* self)
{
    auto& driver = *static_cast<XFAClientLayoutDriver*>(self);
    if (std::exchange(driver.skipsBlink_, false))
        return;
    driver.isDark_ = !driver.isDark_;
    driver.redrawCaret();
}

void XFAClientLayoutDriver::setCaretPos(const xqMeasurePoint& position)
{
    // Once for the place it leaves and once for the place it takes; without the first, the old
    // caret would stay on the page.
    redrawCaret();
    caretPos_ = position;
    redrawCaret();
}

void XFAClientLayoutDriver::setCaretSize(const xqMeasurement& width, const xqMeasurement& height)
{
    redrawCaret();
    caretWidth_ = width;
    caretHeight_ = height;
}

void XFAClientLayoutDriver::redrawCaret() const
{
    // The dark phase is deliberately not asked about here: the blink that turns the caret dark
    // needs its area redrawn too.
    if (const std::optional<xqMeasureRect> caret = isCaretShown_ ? findCaretRect() : std::nullopt)
        editor_.getManager().invalidateArea(*caret, nullptr);
}

std::optional<xqMeasureRect> XFAClientLayoutDriver::getCaretRect() const
{
    return isCaretShown_ && isCaretAllowed_ && !isDark_ ? findCaretRect() : std::nullopt;
}

// As far as it lies in the widget, and not on its border.
std::optional<xqMeasureRect> XFAClientLayoutDriver::findCaretRect() const
{
    constexpr xqMeasurement none, border(MeasureUnit::point, 1000);
    if (!widget_ || !editor_.getManager().getFocusLayoutNode()
        || (caretWidth_ == none && caretHeight_ == none))
        return std::nullopt;
    const xqMeasureRect& size = widget_->getExtent();
    const auto inside
        = [](const xqMeasurement& place, const xqMeasurement& start, const xqMeasurement& end) {
              // std::clamp requires that the upper bound is not below the lower. In a widget
              // narrower than two borders the end would be, so it is raised to the start and both
              // edges land there.
              return std::clamp(place, start, std::max(start, end));
          };
    const auto across
        = [&](const xqMeasurement& x) { return inside(x, border, size.getWidth() - border); };
    const auto down = [&](const xqMeasurement& y) { return inside(y, none, size.getHeight()); };
    // Each edge is clamped by itself. In a widget 20 high, a caret 12 tall at 15 is cut to 15
    // through 20, and one at 30 shrinks to nothing at 20.
    const xqMeasurePoint corner = widget_->toDeviceCoords(caretPos_);
    return editor_.widgetToPageRect({across(corner.x), down(corner.y),
        across(corner.x + caretWidth_), down(corner.y + caretHeight_)});
}
