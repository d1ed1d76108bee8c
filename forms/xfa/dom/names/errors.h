#pragma once

#include "forms/engine/base/exceptions.h"

#include <initializer_list>
#include <string_view>

// The engine's message of that number, with its parameters in place.
xqExFull MakeXFAError(std::uint16_t messageId, std::initializer_list<std::string_view> parameters,
    std::uint32_t severity = 0);
[[noreturn]] void ThrowXFAError(
    std::uint16_t messageId, std::initializer_list<std::string_view> parameters);
