#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

#include <cstdint>
#include <string_view>

namespace pellumo::graphics {

// The system's sans-serif font with so many pixels (the sign does not matter);
// style bits: 1 bold, 2 italic. Fonts live as long as the process.
UIFont findUIFont(std::int32_t size, std::int32_t style);

struct TextSize {
    std::int32_t width = 0;
    std::int32_t height = 0;
};
TextSize measure(UIFont font, std::u16string_view text);

}
