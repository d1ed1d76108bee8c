/*
 * Measures text by laying it out in a temporary region without limits or wrapping and taking the
 * width of the resulting display.
 */
#include "forms/xfa/layout/text_width.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"

xqMeasurement MeasureTextWidth(const xqString& text, xqTextAttr attr, xqTextContext& context,
    const xqTextServicePair& services, xqTextLegacy legacy)
{
    constexpr xqMeasurement unlimited{MeasureUnit::inch, -1};
    xqTextRegion region;
    region.setContext(&context);
    region.setServices(services);
    region.setLegacy(legacy);
    region.setHeight(unlimited);
    region.setWidth(unlimited);
    region.setNoWrap(true);
    region.setText(text);
    // attr is a copy, so the caller's alignment stays as it was.
    attr.setVerticalAlign(xqTextAttr::VerticalAlign::top);
    attr.setHorizontalAlign(xqTextAttr::HorizontalAlign::left);
    xqTextRange(&region).setTextAttr(attr);
    return region.createDisplay().getTextRect(false).getWidth();
}
