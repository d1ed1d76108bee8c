/*
 * Converts rectangles between 16.16 fixed numbers and doubles. Dividing by 65536 is exact in a
 * double, and the way back leaves the conversion to the host's `floatToFixed`.
 */
#include "forms/util/values/double_rect.h"

#include "pellumo/api/pelu_support.h"

DoubleRect DoubleRect::fromFixedRect(const FixedRect& rect)
{
    return {.bottom = rect.bottom / 65536.0,
        .left = rect.left / 65536.0,
        .right = rect.right / 65536.0,
        .top = rect.top / 65536.0};
}

FixedRect DoubleRect::toFixedRect() const
{
    return {.left = PeluSupport.floatToFixed(left),
        .top = PeluSupport.floatToFixed(top),
        .right = PeluSupport.floatToFixed(right),
        .bottom = PeluSupport.floatToFixed(bottom)};
}
