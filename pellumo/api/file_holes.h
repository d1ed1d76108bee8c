#pragma once

#include <cstdint>

// Among the flags of a document: its file lacks a piece, as a broken download leaves it, and with
// it what stood there.
inline constexpr std::uint32_t docHasHoles = 0x100;
// It lacks fields whose places are on its pages, as programs leave it that take pages out of a form
// or join several.
inline constexpr std::uint32_t docLacksFields = 0x200;
