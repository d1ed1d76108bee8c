/*
 * Converts a specified length to thousandths of a point and clamps it on both sides, so negative
 * values stay negative.
 */
#include "forms/xfa/layout/lengths.h"

#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/layout/limits.h"

#include <algorithm>

xqMeasurement ReadXFALength(XFANodeImpl& node, XFATag tag)
{
    if (!node.isPropertySpecified(tag))
        return {};
    const long long value = node.getMeasurement(tag).getValueIn(MeasureUnit::inch);
    return {MeasureUnit::inch, std::clamp(value, -maxXFABoxLength, maxXFABoxLength)};
}
