/*
 * Turns the text of an angle into degrees from 0 to 360 and back into text. The constructor does
 * the reduction, so every way to a value, newValue and CreateXFARotate included, ends in that
 * range.
 */
#include "forms/xfa/template/properties/rotate.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <cmath>

XFARotateImpl::XFARotateImpl(const xqString& text)
    : XFAAttributeImpl(text.isEmpty())
{
    const double degrees = text.isEmpty() ? 0 : ParseEngineNumber(text, true);
    if (!std::isfinite(degrees))
        ThrowXFAError(XFAError::malformedValue, {text, "rotate"});
    // fmod keeps the sign: -90 becomes 270 and 450 becomes 90. Positive whole turns stay 360, so
    // 720 gives 360, while 0 and -360 give 0; abs removes the sign of a negative zero.
    const double rest = std::fmod(degrees, 360);
    angle_ = xqAngle(rest < 0 || (rest == 0 && degrees > 0) ? rest + 360 : std::abs(rest));
}

xqString XFARotateImpl::toString() const
{
    return xqString().assignDouble(getDegrees(), 8, true);
}

XFAAttribute XFARotateImpl::newValue(const xqString& text) const
{
    return CreateXFARotate(text);
}

XFAAttribute CreateXFARotate(const xqString& degrees)
{
    return makeRef<XFARotateImpl>(degrees);
}
