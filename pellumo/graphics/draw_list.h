#pragma once

#include "pellumo/api/pelu_view.h"

#include <memory>
#include <string>
#include <vector>

namespace pellumo::graphics {

struct DrawCall;
struct Ink;
struct PDFContent;
using DrawList = std::vector<DrawCall>;

enum class DrawKind {
    page, // white paper with the contents of the page
    appearance, // a form XObject that fills the rectangle
    image, // an icon, or what another surface showed
    fill,
    frame,
    handles, // a frame with the handles of a selected object
    line, // from left top to right bottom
    invert,
    text, // from the left top corner
    ink, // something painted through the graphics manager; the rectangle is its area
};

// How far the edges of a rectangle that begins and ends between device units lie from those of the
// whole one in its place.
struct EdgeOffsets {
    double left = 0, top = 0, right = 0, bottom = 0;
};

// One thing drawn, in device units.
struct DrawCall {
    DrawKind kind;
    DeviceRect rect;
    HostColor color;
    std::int32_t width = 0; // of lines
    std::vector<Fixed> dashes;
    CosObj object = nullptr; // which form it was; it may be gone by now
    HostImage image = nullptr;
    std::u16string string;

    std::shared_ptr<const PDFContent> content; // of pages and forms
    std::int32_t rotation = 0; // of the page, clockwise
    EdgeOffsets offsets; // likewise: what stands in one line on the page does so here
    std::shared_ptr<const Ink> ink;
    std::shared_ptr<const DrawList> layer; // from the left top corner, on white
    Fixed opacity = fixedOne;

    // Where it can be seen: inside its clip, and under nothing opaque. They don't overlap.
    std::vector<DeviceRect> visible;
};

}
