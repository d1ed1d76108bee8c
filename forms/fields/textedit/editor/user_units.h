#pragma once

#include "forms/engine/base/measurement.h"
#include "pellumo/api/types.h"

// The unit in which the person measures pages, and numbers of it.
MeasureUnit GetUserUnit();
xqMeasurement MeasurementFromUserUnits(Fixed number);
Fixed MeasurementToUserUnits(const xqMeasurement& length);
