#pragma once

#include "pellumo/text/text.h"

#include <string>

namespace pellumo::ui {

// The characters of a text; empty for null.
inline std::string toUTF8(HostText text)
{
    return text ? text::getTextUnicode(text, 2) : std::string{};
}

inline void setUTF8(HostText text, const std::string& characters)
{
    text::setTextFromString(text, characters.c_str(), 2);
}

}
