#pragma once

#include "forms/engine/base/exceptions.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

// Hands the input to a reader of the engine, which may refuse it with an error of the engine's own.
template <class Read> int feedEngine(const std::uint8_t* bytes, std::size_t size, Read read)
{
    try {
        read(std::string_view{reinterpret_cast<const char*>(bytes), size});
    } catch (const xqException&) {
    }
    return 0;
}
