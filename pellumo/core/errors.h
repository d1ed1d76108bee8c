#pragma once

#include "pellumo/api/errors.h"

#include <cstdint>
#include <utility>

namespace pellumo {

// Raises a host error: the handler of the innermost exception frame throws, through whatever host
// code stands between. Without a frame an UnframedError is thrown.
[[noreturn]] void raiseError(std::int32_t code);

// Like raiseError; `what` reaches the person who reads the program's standard error.
[[noreturn]] void raiseError(std::int32_t code, const char* what);

struct UnframedError {
    std::int32_t code;
};

void pushExceptionFrame(void* environment, void (*handler)());
void popExceptionFrame();
std::int32_t lastErrorCode();

namespace detail {
struct HostErrorSignal { };
[[noreturn]] void throwHostErrorSignal();
}

// Runs `work` as the host's own caller of whatever may raise, plug-in callbacks above all.
// The code of the error that ended it, or 0.
template <class Work> std::int32_t catchError(Work&& work)
{
    struct Frame {
        Frame() { pushExceptionFrame(nullptr, detail::throwHostErrorSignal); }
        ~Frame() { popExceptionFrame(); }
    };
    try {
        Frame frame;
        std::forward<Work>(work)();
        return 0;
    } catch (const detail::HostErrorSignal&) {
        return lastErrorCode();
    }
}

}
