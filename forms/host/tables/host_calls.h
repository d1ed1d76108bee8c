#pragma once

#include "pellumo/api/core.h"

#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

// Thrown by HostErrorHandler out of the host call that failed. It says nothing of the error: the
// code is asked from the host.
struct HostCallFailure {
    std::int32_t value = 0;
};

// The handler behind every exception frame of the plug-in.
[[noreturn]] void HostErrorHandler();

// Raises a host error; the nearest tryHost above, here or in the host, gets its code.
[[noreturn]] void raiseHostError(std::int32_t code);

// The one way to a HostCallback in the plug-in.
struct CallbackMaker {
    template <class Result, class... Parameters>
    static HostCallback<Result(Parameters...)> make(Result (*guarded)(Parameters...))
    {
        HostCallback<Result(Parameters...)> callback;
        callback.routine_ = guarded;
        return callback;
    }
};

// Runs host calls that may fail. The code of the host error that ended them, or 0. Any other
// exception passes through.
template <class Calls> std::int32_t tryHost(Calls&& calls)
{
    struct Frame {
        Frame() { Core.pushExceptionFrame(nullptr, CallbackMaker::make(HostErrorHandler)); }
        ~Frame() { Core.popExceptionFrame(); }
    };
    try {
        Frame frame;
        std::forward<Calls>(calls)();
        return 0;
    } catch (const HostCallFailure&) {
        return Core.getExceptionCode();
    }
}

// The identity under which the host knows this plug-in.
extern ExtensionID extensionID;

namespace callbacks {

void runGuarded(void (*run)(void*), void* calls);

// The place of the routine in the list, or else the first free one, which it takes.
std::size_t placeOf(void* routine, void** list, std::size_t length);

}

// Runs calls that nothing but a host error may leave: any other exception becomes one,
// errOutOfMemory or errGeneral.
template <class Calls> auto guardCallback(Calls calls)
{
    if constexpr (std::is_void_v<decltype(calls())>) {
        callbacks::runGuarded([](void* calls) { (*static_cast<Calls*>(calls))(); }, &calls);
    } else {
        decltype(calls()) result{};
        guardCallback([&] { result = calls(); });
        return result;
    }
}

namespace callbacks {

// Functions that each call one routine under guardCallback: the host hands a callback nothing by
// which to tell which routine is meant. Routines of one signature and `Key` share `count` of them.
template <class Key, std::size_t count, class Result, class... Parameters> class Guards {
public:
    static void* around(Result (*routine)(Parameters...))
    {
        return pick(placeOf(reinterpret_cast<void*>(routine), routines_, count),
            std::make_index_sequence<count>{});
    }

private:
    [[gnu::noinline]] static Result run(std::size_t place, Parameters... arguments)
    {
        return guardCallback([&] {
            return reinterpret_cast<Result (*)(Parameters...)>(routines_[place])(
                std::forward<Parameters>(arguments)...);
        });
    }

    template <std::size_t place> static Result guard(Parameters... arguments)
    {
        return run(place, static_cast<Parameters&&>(arguments)...);
    }

    template <std::size_t... places>
    static void* pick(std::size_t place, std::index_sequence<places...>)
    {
        static constexpr Result (*guards[])(Parameters...) = {guard<places>...};
        return reinterpret_cast<void*>(guards[place]);
    }

    static inline void* routines_[count] = {};
};

template <class Guards, class Routine> auto create(Routine routine)
{
    return CallbackMaker::make(reinterpret_cast<Routine>(
        Core.createCallback(extensionID, routine ? Guards::around(routine) : nullptr)));
}

}

// What the host calls instead of `routine`, under guardCallback. Only routines of the plug-in that
// went through here or through hostCallback may be handed to the host. There is room for 32
// routines of one signature, and for 256 of those that menus and buttons have; hostCallback has no
// such limit.
template <class Result, class... Parameters> auto makeCallback(Result (*routine)(Parameters...))
{
    constexpr bool isCommand = std::is_same_v<void(Parameters...), void(void*)>;
    return callbacks::create<callbacks::Guards<void, isCommand ? 256 : 32, Result, Parameters...>>(
        routine);
}
