#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <string>

namespace pellumo::graphics {

struct ThinnedPicture {
    std::int32_t width = 0, height = 0;
    std::string rows; // as the picture has them, without a filter
};

// An image XObject that has far more pixels than any paper shows, with every second or tenth of
// them. Nothing for others, which the painting library reads in time, and where a filter is unknown
// here; raises errDecodesTooLarge where that is of no use.
std::optional<ThinnedPicture> thinOut(CosObj picture, const std::string& storedBytes);

}
