#pragma once

#include <memory>

// What is known from the start of the plug-in to its end; null before and after.
struct FormsState {
    // Whether a widget is being pressed or entered: then alone, "D" and "R" appearances show.
    bool pointerTracking = false;
};

extern std::unique_ptr<FormsState> formsState;
