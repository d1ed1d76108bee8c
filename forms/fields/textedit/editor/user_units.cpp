/*
 * Converts between Fixed page lengths and engine measurements in the unit set in the application's
 * preferences, which is read anew on each call.
 */
#include "forms/fields/textedit/editor/user_units.h"

#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

MeasureUnit GetUserUnit()
{
    using enum MeasureUnit;
    constexpr std::int32_t pageUnits = 39;
    constexpr MeasureUnit units[] = {point, inch, millimetre, centimetre, pica};
    const std::intptr_t chosen = PeluView.getAppPref(pageUnits);
    // A preference outside the table's five entries counts as points.
    return chosen >= 0 && chosen < std::ssize(units) ? units[chosen] : point;
}

xqMeasurement MeasurementFromUserUnits(Fixed number)
{
    return xqMeasurement::of(static_cast<double>(number) / fixedOne, GetUserUnit());
}

Fixed MeasurementToUserUnits(const xqMeasurement& length)
{
    return PeluSupport.floatToFixed(length.toUnits(GetUserUnit()));
}
