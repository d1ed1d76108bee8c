#pragma once

#include "forms/engine/base/xq_string.h"

// The number as a list marker has it, in one of the styles 0 to 28; empty for any other. What a
// style has no sign for is written in decimal digits.
xqString FormatListNumber(std::int32_t number, std::uint32_t style);
