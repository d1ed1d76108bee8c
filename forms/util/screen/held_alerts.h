#pragma once

#include "forms/engine/base/xq_string.h"

// While it lives, the first error or warning of the engine waits here, and others are dropped. Who
// reads many files in a row names the one that it is about, and goes on.
class EngineAlertsHeld {
public:
    EngineAlertsHeld();
    ~EngineAlertsHeld();
    EngineAlertsHeld(const EngineAlertsHeld&) = delete;
    EngineAlertsHeld& operator=(const EngineAlertsHeld&) = delete;

    xqString message; // empty for none

private:
    EngineAlertsHeld* const outer_;
};
