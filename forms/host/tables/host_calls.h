#pragma once

#include "pellumo/api/core.h"

#include <cstdint>
#include <utility>

// Thrown by HostErrorHandler out of the host call that failed. It says nothing of the error: the
// code is asked from the host.
struct _miExceptionInfo {
    std::int32_t value = 0;
};

// The handler behind every exception frame of the plug-in.
[[noreturn]] void HostErrorHandler();

// Raises a host error; the nearest tryHost above, here or in the host, gets its code.
[[noreturn]] void raiseHostError(std::int32_t code);

// Runs host calls that may fail. The code of the host error that ended them, or 0. Any other
// exception passes through.
template <class Calls> std::int32_t tryHost(Calls&& calls)
{
    struct Frame {
        Frame() { Core.pushExceptionFrame(nullptr, HostErrorHandler); }
        ~Frame() { Core.popExceptionFrame(); }
    };
    try {
        Frame frame;
        std::forward<Calls>(calls)();
        return 0;
    } catch (const _miExceptionInfo&) {
        return Core.getExceptionCode();
    }
}

// The identity under which the host knows this plug-in.
extern ExtensionID extensionID;

// What the host calls instead of `routine`. Only routines of the plug-in that went through here may
// be handed to the host; no exception but a host error may leave them.
template <class Result, class... Parameters> auto makeCallback(Result (*routine)(Parameters...))
{
    return reinterpret_cast<Result (*)(Parameters...)>(
        Core.createCallback(extensionID, reinterpret_cast<void*>(routine)));
}
