#pragma once

#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <string_view>
#include <utility>

// What a HostText points to.
struct HostTextRecord {
    std::u16string units;
    std::uint16_t language = 0;
    std::uint16_t country = 0;

    // What was lent of the text, by kind and code: it lasts until the text changes.
    enum class Lent { encoded, unicode };
    std::map<std::pair<Lent, std::int32_t>, std::string> lent;
};

namespace pellumo {

HostText newTextOf(std::u16string units);

// The characters of a text; none for a null one.
std::u16string_view unitsOf(HostText text);

// Every change of a text goes through here.
void setUnits(HostText text, std::u16string units);

// The text in UTF-8.
std::string utf8Of(HostText text);

}
