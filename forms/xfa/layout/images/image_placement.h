#pragma once

#include "forms/xfa/dom/names/enums.h"

#include <cstdint>

// Where a picture stands in its box. Pictures are measured in pixels, which must be more than none,
// and boxes in points.

struct ImagePair {
    double x = 0;
    double y = 0;
};

// Points for each pixel; 1 where nothing can be said. The resolution is in pixels an inch.
ImagePair computeAspectScale(
    ImagePair image, XFAAspect aspect, ImagePair box, ImagePair resolution);
// From the box's top left corner, at which a picture stays that is too large.
ImagePair computeAlignmentOffset(
    ImagePair image, XFAHAlign hAlign, XFAVAlign vAlign, ImagePair scale, ImagePair box);

struct ImageExtent {
    std::int32_t x, y, width, height;
    bool operator==(const ImageExtent&) const = default;
};
// The whole points that a rectangle covers once it is turned by so many degrees and then scaled.
// What comes in as width and height is its far corner.
ImageExtent computeRotatedExtent(ImageExtent corners, std::int32_t angle, ImagePair scale);
