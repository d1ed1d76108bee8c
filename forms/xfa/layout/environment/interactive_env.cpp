/*
 * Draws a text with its selection highlighted while an editor's driver accepts the text's origin,
 * and otherwise falls back to the plain drawing of the base class.
 */
#include "forms/xfa/layout/environment/interactive_env.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/text_widget_base.h"

void XFAInteractiveLayoutEnv::setup(bool isInteractive, xqWidget* view,
    const xqGfxColour* foreground, const xqGfxColour* background)
{
    setCaretCapable(isInteractive);
    view_ = view;
    if (foreground)
        foreground_ = *foreground;
    if (background)
        background_ = *background;
}

void XFAInteractiveLayoutEnv::invalidateRect(const xqMeasureRect&, bool)
{
    if (view_ && isCaretCapable())
        view_->invalidateRect(view_->getRect());
}

bool XFAInteractiveLayoutEnv::renderTextDisplay(
    const XFATextDrawing& drawing, xqTextDisplay* display, std::int32_t degrees)
{
    XFALayoutDriver* const driver = display ? getDriver() : nullptr;
    // The driver is asked last, because its true has to be answered with endOffsetOrigin, which
    // the plain path does not call.
    if (!driver || isDeviceDrawing || !isCaretCapable()
        || !driver->beginOffsetOrigin(drawing.origin))
        return XFALayoutEnv::renderTextDisplay(drawing, display, degrees);

    const AtEnd end([&] { driver->endOffsetOrigin(); });
    xqTextHighlight selection;
    selection.setTextColour(foreground_);
    selection.setBackgroundColour(background_);
    // A view that is null or no text widget leaves the highlight with the range it was constructed
    // with.
    if (const auto* const text = dynamic_cast<const xqTextWidgetBase*>(view_))
        selection.setRange(text->getSelection());
    XFATextDrawing whole = drawing; // also what an editor has scrolled out of the field
    whole.isLimited = false;
    drawDisplay(whole, display, degrees, &selection);
    return true;
}
