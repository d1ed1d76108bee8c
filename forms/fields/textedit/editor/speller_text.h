#pragma once

#include "forms/host/values/text.h"

// A text as the host's speller takes it.
inline std::string SpellerTextOf(const CAS::Text& text)
{
    return text.getBytesCopy(CAS::TextFormat::markedUTF16).append(2, '\0');
}
