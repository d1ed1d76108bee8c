/*
 * Leads the drawing of a text display to the handler that asked for it: the handler is current
 * only during that drawing, with the origin and rotation pushed around it.
 */
#include "forms/xfa/layout/environment/layout_env.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/layout/display.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/model/model.h"

XFALayoutEnv::XFALayoutEnv(const XFALayoutServices& services, XFALayoutDriver* driver)
    : services_(services)
    , driver_(driver)
    , attrPool_(std::make_shared<xqGfxAttrPool>())
    , textContext_(new xqTextContext)
{
    fontService = services.fonts;
    if (driver)
        driver->setLayoutEnv(this);
}

XFALayoutEnv::~XFALayoutEnv()
{
    // The driver may belong to another environment by now, whose pointer must stay.
    if (driver_ && driver_->getLayoutEnv() == this)
        driver_->setLayoutEnv(nullptr);
}

xqTextServicePair XFALayoutEnv::getTextServices()
{
    return {attrPool_.get(), services_.fonts, formModel_ ? formModel_->getFormLocales() : nullptr};
}

void XFALayoutEnv::setFormModel(XFAModelImpl* model)
{
    formModel_ = model;
}

XFALayoutDriver* XFALayoutEnv::swapDriver(XFALayoutDriver* driver)
{
    // Neither driver's pointer to its environment changes here; the caller sets that with
    // setLayoutEnv.
    return std::exchange(driver_, driver);
}

xqRef<xqObjImpl> XFALayoutEnv::swapRecentBox(xqRef<xqObjImpl> box)
{
    // A ring of 64 slots: a box comes back 64 calls after it was put in, and the first 64 calls
    // give null.
    oldestBox_ = (oldestBox_ + 1) % recentBoxes_.size();
    return std::exchange(recentBoxes_[oldestBox_], std::move(box));
}

bool XFALayoutEnv::renderTextDisplay(
    const XFATextDrawing& drawing, xqTextDisplay* display, std::int32_t degrees)
{
    return drawDisplay(drawing, display, degrees, nullptr);
}

bool XFALayoutEnv::drawDisplay(const XFATextDrawing& drawing, xqTextDisplay* display,
    std::int32_t degrees, const xqTextHighlight* selection)
{
    if (!display || !driver_)
        return false;
    XFALayoutHandler* const outer = std::exchange(handler_, &drawing.handler);
    // Guards run in reverse order: rotation, origin and session end before the outer handler
    // returns, also when the drawing throws.
    const AtEnd restore([&] { handler_ = outer; });
    const xqGfxDrawing session(*this);
    session->pushOrigin(true, drawing.origin);
    const AtEnd popOrigin([&] { session->popOrigin(); });
    session->pushRotation(true, xqAngle(degrees), true, {});
    const AtEnd popRotation([&] { session->popRotation(); });
    return display->draw({.env = *this, .firstHighlight = selection}, drawing.clip,
        xqTextDisplay::ContentMode::limits, drawing.isLimited);
}
