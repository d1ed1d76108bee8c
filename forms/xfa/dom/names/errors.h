#pragma once

#include "forms/engine/base/exceptions.h"

#include <initializer_list>
#include <string_view>

// The engine's message of that number, with its parameters in place.
xqExFull MakeXFAError(std::uint16_t messageId, std::initializer_list<std::string_view> parameters,
    std::uint32_t severity = 0);
[[noreturn]] void ThrowXFAError(
    std::uint16_t messageId, std::initializer_list<std::string_view> parameters);

// Whether a script could not add, move or remove a row. That is no fault of the script, and the
// message is for whoever has set it off.
bool IsXFARowRefusal(std::uint16_t messageId);
