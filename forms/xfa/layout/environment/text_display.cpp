/*
 * Prepares a text region for layout with the context, services, legacy setting and attribute pool
 * of its environment, then gives it the text and its size limits.
 */
#include "forms/xfa/layout/environment/text_display.h"

#include "forms/xfa/layout/environment/layout_env.h"

// The pool is declared before the region, so it is destroyed after it and can still take the
// attributes back.
XFAOMRADisplayImpl::XFAOMRADisplayImpl(XFALayoutEnv& env, const xqString& text)
    : attrPool_(env.shareAttrPool())
{
    region_.setContext(&env.getTextContext());
    region_.setServices(env.getTextServices());
    region_.setLegacy(env.textLegacy);
    region_.setText(text);
    // A width or height of -1 inch means no limit, while the minimums are plain default
    // measurements.
    const xqMeasurement none(MeasureUnit::inch, -1);
    region_.setMinWidth({});
    region_.setMinHeight({});
    region_.setWidth(none);
    region_.setHeight(none);
}
