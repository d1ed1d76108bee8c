#pragma once

#include "pellumo/api/pelu_view.h"

#include <string>
#include <vector>

namespace pellumo::graphics {

enum class DrawKind {
    page, // white paper with the contents of the page
    appearance, // a form XObject that fills the rectangle
    image,
    fill,
    frame,
    handles, // a frame with the handles of a selected object
    line, // from left top to right bottom
    invert,
    text, // from the left top corner
    clip, // what follows stays inside, until unclip
    unclip,
};

// One thing drawn, in device units.
struct DrawCall {
    DrawKind kind;
    DeviceRect rect;
    HostColor color;
    std::int32_t width = 0; // of lines
    std::vector<Fixed> dashes;
    CosObj object = nullptr;
    HostImage image = nullptr;
    std::u16string string;
};

using DrawList = std::vector<DrawCall>;

}
