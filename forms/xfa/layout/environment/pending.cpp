/*
 * Gives the interactive environment, the layout driver and the layout environment definitions that
 * accept their calls without drawing. The drawing and run-setting calls have empty bodies, the
 * getters return null or value-initialised results, and both versions of renderTextDisplay return
 * false. Construction is what has an effect: a driver sets its resolution, and an environment
 * keeps its services and ties itself to the driver it is given.
 */
#include "forms/xfa/layout/environment/interactive_env.h"
#include "forms/xfa/layout/environment/layout_driver.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/environment/text_display.h"

#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/model/model.h"

// Nothing is drawn yet.

void VADArozudirEdeduzOvo::setup(bool, xqWidget*, const xqGfxColour*, const xqGfxColour*) { }
void VADArozudirEdeduzOvo::invalidateRect(const xqMeasureRect&, bool) { }
bool VADArozudirEdeduzOvo::renderTextDisplay(const XFATextDrawing&, xqTextDisplay*, std::int32_t)
{
    return false;
}
XFALayoutDriver::XFALayoutDriver()
{
    // Set at construction, so a driver has a resolution before an environment is attached to it.
    setResolution(1200, 1200);
}
void XFALayoutDriver::absLineTo(const xqMeasurePoint&, std::uint32_t) { }
void XFALayoutDriver::absDrawRect(const xqMeasureRect&, std::uint32_t) { }
void XFALayoutDriver::absDrawText(const xqString&) { }
void XFALayoutDriver::absDrawChars(std::span<const std::uint32_t>) { }
void XFALayoutDriver::setRunText(std::u32string_view) { }
void XFALayoutDriver::setRunClusters(const xqGfxClusterList&, bool) { }
void XFALayoutDriver::setRunAuxPointer(const xqGfxStyle&) { }
void XFALayoutDriver::setRunAuxValue(const xqGfxStyle&) { }
void XFALayoutDriver::hookB() { }
xqGfxDevInfo XFALayoutDriver::getDevInfo() const
{
    return {};
}
// Value-initialised to 0, as is the width, so neither can serve as a divisor.
std::int64_t XFALayoutDriver::getDeviceHeight() const
{
    return {};
}
std::int64_t XFALayoutDriver::getDeviceWidth() const
{
    return {};
}
void XFALayoutDriver::applyClip(const xqMeasureRect&) { }
// Null for a driver of this class itself, so callers must test the result before they draw through
// it.
XFALayoutHandler* XFALayoutDriver::getHandler() const
{
    return nullptr;
}
XFALayoutEnv::XFALayoutEnv(const XFALayoutServices& services, XFALayoutDriver* driver)
    : services_(services)
    , driver_(driver)
    , textContext_(new xqTextContext)
{
    fontService = services.fonts;
    // The driver may be null, and the environment then goes without one. It is told of this
    // environment last, when the services, the text context and the font service are already set,
    // because setLayoutEnv gets an object whose constructor is still running.
    if (driver)
        driver->setLayoutEnv(this);
}
XFALayoutEnv::~XFALayoutEnv() = default;
xqTextServicePair XFALayoutEnv::getTextServices()
{
    return {};
}
void XFALayoutEnv::setFormModel(XFAModelImpl*) { }
xqGfxDriver* XFALayoutEnv::swapDriver(xqGfxDriver*)
{
    return nullptr;
}
bool XFALayoutEnv::renderTextDisplay(const XFATextDrawing&, xqTextDisplay*, std::int32_t)
{
    return false;
}
XFAOMRADisplayImpl::XFAOMRADisplayImpl(XFALayoutEnv&, const xqString& text)
    : region_(text)
{
}
