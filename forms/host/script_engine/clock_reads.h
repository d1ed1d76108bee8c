#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// How often scripts in this context have asked for the present date or time, or for a random
// number: what they have made of that would be something else tomorrow.
std::int32_t CountClockReads(ScriptContext context);

// Scripts in this context find the clock where calculations have it, while this lives.
class CalculationClock {
public:
    explicit CalculationClock(ScriptContext context);
    ~CalculationClock();
    CalculationClock(const CalculationClock&) = delete;
    CalculationClock& operator=(const CalculationClock&) = delete;

private:
    const ScriptContext context_;
    const bool isSet_;
};
