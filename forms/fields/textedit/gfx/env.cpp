/*
 * Connects the engine's graphics environment to a text edit control. With a control the
 * environment makes a display driver, and dirty rectangles and caret calls go to that control;
 * without one it makes the plain driver.
 */
#include "forms/fields/textedit/gfx/env.h"

#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/gfx/lengths.h"

PeluGfxEnv::PeluGfxEnv(PeluFontService& service, PeluTextEditCtrl* control)
    : control_(control)
    , driver_(control ? std::make_unique<PeluGfxDisplayDriver>(service, *control)
                      : std::make_unique<PeluGfxDriver>(service))
{
    fontService = &service;
}

void PeluGfxEnv::invalidateRect(const xqMeasureRect& rect, bool)
{
    if (control_ && control_->isActive())
        control_->addDirtyRect(MeasureRectToFixed(rect));
}

PeluGfxDisplayDriver::PeluGfxDisplayDriver(PeluFontService& fontService, PeluTextEditCtrl& control)
    : PeluGfxDriver(fontService)
    , control_(control)
{
}

void PeluGfxDisplayDriver::resetVerticalOffset(const xqFontInstance& font)
{
    recomputeVerticalOffset(font);
    // The next font that is set then becomes the reference, whichever it is.
    forgetOffsetFont();
}

void PeluGfxDisplayDriver::resetAttributes(bool keeps)
{
    drawnRects_.clear();
    PeluGfxDriver::resetAttributes(keeps);
}

void PeluGfxDisplayDriver::absDrawRect(const xqMeasureRect& rect, std::uint32_t)
{
    drawnRects_.push_back(rect);
}

bool PeluGfxDisplayDriver::scrollContent(
    const xqMeasurement& dx, const xqMeasurement& dy, const xqMeasureRect&)
{
    // Distances are captured until one has a vertical part, and the call after that ends the
    // capture. After (0, 0) and (0, 12), a third call makes getOrigin answer from the base class
    // again.
    if (isCapturing_ && captured_.y.getValue() == 0)
        captured_ = {dx, dy};
    else
        isCapturing_ = false;
    return false;
}

xqMeasurePoint PeluGfxDisplayDriver::getOrigin(bool toParent) const
{
    return isCapturing_ ? captured_ : PeluGfxDriver::getOrigin(toParent);
}

void PeluGfxDisplayDriver::showCaret()
{
    control_.showCaret();
}

void PeluGfxDisplayDriver::hideCaret()
{
    control_.hideCaret();
}

bool PeluGfxDisplayDriver::isCaretShown() const
{
    std::uint32_t anchor = 0, focus = 0;
    control_.getAnchorAndFocus(anchor, focus);
    // The caret counts as shown only while nothing is selected, which is when both ends meet.
    return anchor == focus;
}

void PeluGfxDisplayDriver::setCaretPos(const xqMeasurePoint& position)
{
    caretPos_ = position;
    // The offset raises the drawing while the engine's y grows downwards: y 9 with an offset of
    // 0.5 reaches the control as 8.5.
    const xqMeasurement offset = MeasurementFromFixed(getVerticalOffset().value_or(0));
    control_.setCaretPosition(
        {MeasurementToFixed(position.x), MeasurementToFixed(position.y - offset)});
}

void PeluGfxDisplayDriver::setCaretSize(const xqMeasurement& width, const xqMeasurement& height)
{
    caretWidth_ = width;
    caretHeight_ = height;
    control_.setCaretSize(MeasurementToFixed(width), MeasurementToFixed(height));
}
