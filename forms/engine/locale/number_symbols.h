#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstdint>
#include <optional>

// How a locale writes numbers. An empty name is that of the engine's own locale.

char32_t GetLocaleZeroDigit(const xqString& locale);

// The place of the radix point among the characters of a numeric picture, in the picture's own
// locale or else the given one. Nothing when it has none, or the picture is for something else.
std::optional<std::int32_t> FindPictureRadix(const xqString& picture, const xqString& locale);
