#pragma once

namespace os {

// What follows an `await` or a promise is a step of its own, which the engine puts into a queue. It
// ends no script between two short steps, so an endless chain of them is ended here: while mayGoOn
// says no, the queue takes none. `enqueue` is the engine's own function, by its exported name.
struct EnginePromises {
    static constexpr const char* nameOfEnqueue
        = "_ZN3JSC14MicrotaskQueue7enqueueEONS_10QueuedTaskE";
    static inline void* enqueue = nullptr;
    static inline bool (*mayGoOn)() = nullptr;
};

}
