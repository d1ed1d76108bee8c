/*
 * Turns lengths and plain factors into fixed-point numbers, held between -8000 and 8000.
 */
#include "forms/xfa/dom/queries/node_lengths.h"

#include <cmath>

Fixed XFANumberToFixed(double number)
{
    // Several of them are added up.
    constexpr double largest = 8000;
    // NaN is caught first because clamping would let it through; infinity ends up as 8000 times
    // fixedOne.
    return std::isnan(number)
        ? 0
        : static_cast<Fixed>(std::lround(std::clamp(number, -largest, largest) * fixedOne));
}

Fixed GetXFALength(XFANodeImpl& node, XFATag attribute)
{
    const XFAAttribute value = node.getAttribute(attribute);
    const auto* length = castObject<XFAMeasurementImpl>(value.get());
    return XFANumberToFixed((length ? length->getMeasurement() : xqMeasurement(value->toString()))
                                .toUnits(MeasureUnit::point));
}
