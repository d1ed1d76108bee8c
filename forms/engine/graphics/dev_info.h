#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/base/objects.h"

#include <cstdint>

// A device as fonts see it: how fine it is, and how lengths fall on its pixels.
class xqGfxDevInfo {
public:
    enum class Snap { down, nearest, none, nearestUnlessExact };

    xqGfxDevInfo() = default;
    xqGfxDevInfo(xqClassId driverClassId, std::int64_t resolution, Snap snapMode);

    static constexpr xqClassId anyDriver = 17430; // the class that all are of

    std::int64_t getResolution() const { return resolution_; } // device units per inch
    void setResolution(std::int64_t resolution);

    // The length in whole device units.
    xqMeasurement snap(xqMeasurement length, bool keepsExact) const;

    friend bool operator==(const xqGfxDevInfo&, const xqGfxDevInfo&) = default;

private:
    xqClassId driverClassId_ = anyDriver;
    std::int64_t resolution_ = 1;
    xqMeasurement pixelSize_{MeasureUnit::inch, 72000};
    Snap snapMode_ = Snap::nearest;
};
