#pragma once

#include "forms/engine/base/measurement.h"

#include <cstddef>

// What a form can make the layout do. A form that is meant to be read stays far below.

// A pass that needs more ends with those that it has, as one whose page sets are used up.
inline constexpr std::size_t maxXFALayoutPages = 400'000;
// A pass ends, too, that needs so many content areas in a row that are lower than this, in
// thousandths of a point: they show nobody anything.
inline constexpr long long lowestXFAContentArea = 2'000;
inline constexpr std::size_t maxLowXFAContentAreas = 1'000;
// The most columns of a table. A cell that reaches further ends there.
inline constexpr std::size_t maxXFATableColumns = 4096;
// How deep texts may show other objects, and how many one text may show. What lies beyond stays
// empty.
inline constexpr std::size_t maxXFAEmbeddingDepth = 32;
inline constexpr std::size_t maxXFAEmbeddedObjects = 10'000;
// By how much a line or a content area may hold more than its room, in thousandths of a point: what
// is stated in millimetres is rounded for each object.
inline constexpr xqMeasurement xfaFitTolerance(MeasureUnit::inch, 50);
// Longer ones are brought into range where a box reads them: 10,000 inches.
inline constexpr long long maxXFABoxLength = 10'000LL * 72'000; // in thousandths of a point
