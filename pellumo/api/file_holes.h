#pragma once

#include <cstdint>

// Among the flags of a document: its file lacks a piece in the middle, as a broken download or a
// program that joins files leaves it, and with it what stood there.
inline constexpr std::uint32_t docHasHoles = 0x100;
