/*
 * Converts rectangles between fixed-point numbers and doubles, edge by edge; the edges are not
 * sorted, so an inverted rectangle stays inverted.
 */
#include "forms/util/double_rect.h"

#include "pellumo/api/pelu_support.h"

DoubleRect DoubleRect::fromFixedRect(const FixedRect& rect)
{
    return {.bottom = PeluSupport.fixedToFloat(rect.bottom),
        .left = PeluSupport.fixedToFloat(rect.left),
        .right = PeluSupport.fixedToFloat(rect.right),
        .top = PeluSupport.fixedToFloat(rect.top)};
}

FixedRect DoubleRect::toFixedRect() const
{
    // Designated initialisers have to follow the order of the members, which differs between the
    // two types.
    return {.left = PeluSupport.floatToFixed(left),
        .top = PeluSupport.floatToFixed(top),
        .right = PeluSupport.floatToFixed(right),
        .bottom = PeluSupport.floatToFixed(bottom)};
}
