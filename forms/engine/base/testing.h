#pragma once

#include "forms/engine/base/exceptions.h"

// The engine's message that the calls raise; 0 when they succeed.
template <class Calls> std::uint16_t errorOf(Calls&& calls)
{
    try {
        calls();
        return 0;
    } catch (const xqExFull& error) {
        return error.getFirstMessageId();
    }
}
