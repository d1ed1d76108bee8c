#pragma once

#include "forms/fields/support/forms_state.h"

#include <utility>

// While one lives, widgets under the pointer are drawn in their "D" and "R" appearances.
class PointerTracking {
public:
    PointerTracking()
        : before_(std::exchange(formsState->pointerTracking, true))
    {
    }
    ~PointerTracking() { formsState->pointerTracking = before_; }
    PointerTracking(const PointerTracking&) = delete;
    PointerTracking& operator=(const PointerTracking&) = delete;

private:
    bool before_;
};
