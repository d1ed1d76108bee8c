#pragma once

#include "forms/engine/base/geometry.h"
#include "pellumo/api/types.h"

// Between the host's points, in 16.16, and the engine's lengths. What is too long for a Fixed
// becomes the longest there is.

xqMeasurement MeasurementFromFixed(Fixed points);
Fixed MeasurementToFixed(const xqMeasurement& length);
// Left, top, right, bottom are x0, y0, x1, y1: y grows downwards in both.
xqMeasureRect MeasureRectFromFixed(const FixedRect& rect);
FixedRect MeasureRectToFixed(const xqMeasureRect& rect);
