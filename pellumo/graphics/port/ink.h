#pragma once

#include "pellumo/api/graphics_manager.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// What is painted through the ports of the graphics manager, kept until a picture is asked for.

namespace pellumo::graphics {

template <class Record> using Kept = std::shared_ptr<const Record>;

struct InkPoint {
    float x = 0, y = 0;
};
struct PathStep {
    enum What : std::uint8_t { move, line, curve, close } what;
    InkPoint points[3];
};
using Path = std::vector<PathStep>;

struct Ink;
struct PaintRecord final : TOQPaintRecord {
    enum Kind { constant, axial, radial, cell } kind = constant;
    TOQShading shading; // a constant one has its first colour alone
    std::vector<Kept<Ink>> inks; // of a cell
    float width = 0, height = 0;
};

// As Cairo has its pixels: alpha, red, green, blue, each colour multiplied by its alpha.
struct PictureRecord final : TOQImageRecord {
    std::int32_t width = 0, height = 0;
    std::vector<std::uint32_t> pixels;
    std::string jpeg; // the same picture, if it came so
};

struct InkStyle {
    TOQMatrix matrix;
    std::vector<Kept<Path>> clips;
    Kept<PaintRecord> paint; // black when there is none
    TOQMatrix paintMatrix; // that held when it was set
    float alpha = 1;
    float lineWidth = 1;
    std::vector<float> dashes; // none, or some that lead on
    float dashPhase = 0;
    TOQLineCap cap = TOQLineCap::butt;
    bool strokeAdjust = false;
};

// One thing painted. Paths and clips are in the units of the port, the rest is in those of the
// matrix. All numbers are such that Cairo takes them.
struct Ink {
    enum What { fill, stroke, picture, text } what = fill;
    InkStyle style;
    Path path{};
    Kept<PictureRecord> image{};
    Kept<TpxTextRecord> letters{};
    DeviceRect area{}; // that it may touch, in the units of the port
};

}
