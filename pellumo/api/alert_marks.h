#pragma once

#include <cstdint>

// In AlertRecord::reserved: the message is the form's own, whose author may write anything.
inline constexpr std::uint64_t alertOfForm = 1;
