#pragma once

namespace os {

// Whenever a script begins, the JavaScript engine starts a timer that may interrupt it, and those
// of the scripts before it run on. After thousands of short ones some fire almost together, and the
// process aborts where the script's thread still answers the last of them. So only the latest timer
// is kept. `dispatchAfter` is the engine's own function, by its exported name.
struct EngineTimer {
    static constexpr const char* nameOfDispatchAfter
        = "_ZN3WTF13WorkQueueBase13dispatchAfterENS_7SecondsEONS_8FunctionIFvvEEE";
    static inline void* dispatchAfter = nullptr;
};

}
