#include "forms/host/tables/host_calls.h"

#include "pellumo/api/errors.h"

#include <algorithm>
#include <cstdio>
#include <new>
#include <stdexcept>

ExtensionID extensionID = nullptr;

void HostErrorHandler()
{
    throw HostCallFailure{};
}

void raiseHostError(std::int32_t code)
{
    Core.raiseError(code);
    throw code; // a host whose call returns must not let the caller go on
}

// In a frame of our own a host error is of a type that we know, whoever called.
void callbacks::runGuarded(void (*run)(void*), void* calls)
{
    std::int32_t code = 0;
    try {
        code = tryHost([&] { run(calls); });
    } catch (const std::bad_alloc&) {
        code = errOutOfMemory;
    } catch (const std::length_error&) {
        code = errOutOfMemory;
    } catch (...) {
        code = errGeneral;
    }
    if (code != 0)
        raiseHostError(code);
}

std::size_t callbacks::placeOf(void* routine, void** list, std::size_t length)
{
    void** place = std::find_if(
        list, list + length, [&](void* other) { return other == routine || !other; });
    if (place == list + length) {
        std::fputs("makeCallback has no room for another routine of this signature\n", stderr);
        raiseHostError(errOutOfMemory);
    }
    *place = routine;
    return static_cast<std::size_t>(place - list);
}
