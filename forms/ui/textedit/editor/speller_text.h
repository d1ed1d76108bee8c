#pragma once

#include "forms/host/values/text.h"

#include <algorithm>

// A text as the host's speller takes it.
inline std::string SpellerTextOf(const CAS::Text& text)
{
    return text.getBytesCopy(CAS::TextFormat::markedUTF16).append(2, '\0');
}

// How many characters stand before an offset of the speller's, which counts units of UTF-16.
inline std::uint32_t CountCharsBefore(const CAS::Text& text, std::int32_t offset)
{
    return static_cast<std::uint32_t>(
        std::ranges::count_if(text.units().substr(0, std::max(offset, 0)),
            [](char16_t unit) { return unit < 0xDC00 || unit > 0xDFFF; }));
}
