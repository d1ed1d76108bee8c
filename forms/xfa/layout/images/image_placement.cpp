/*
 * Works out how a picture is scaled, moved and turned in its box. The scale comes first, as the
 * offset and the turned extent are computed from it. The functions share no state. For the extent,
 * products and sums are rounded down to floats, so that noise in the last digit doesn't add a
 * point.
 */
#include "forms/xfa/layout/images/image_placement.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr double pointsPerInch = 72;

// To the float at or below it.
float roundDown(double value)
{
    constexpr double largest = std::numeric_limits<float>::max();
    // Clamped first, as a double beyond the range of float has no defined conversion. 0.1 becomes
    // the float 0.100000001, which is above it, so the next lower one is taken.
    const auto nearest = static_cast<float>(std::clamp(value, -largest, largest));
    return nearest > value ? std::nextafter(nearest, -std::numeric_limits<float>::infinity())
                           : nearest;
}

std::int32_t saturated(double value)
{
    constexpr double largest = std::numeric_limits<std::int32_t>::max();
    return std::isnan(value)
        ? 0
        : static_cast<std::int32_t>(std::clamp(std::floor(value), -largest, largest));
}

// The least and the largest value of a·x + c·y over the four corners.
std::pair<std::int32_t, std::int32_t> spanOf(const ImageExtent& corners, float a, float c)
{
    // Just under one, so that adding it and rounding down rounds up: 20 stays 20 and 20.5 becomes
    // 21.
    constexpr float almostOne = 0.99999988f;
    float least = std::numeric_limits<float>::infinity(), most = -least;
    for (const std::int32_t x : {corners.x, corners.width}) {
        for (const std::int32_t y : {corners.y, corners.height}) {
            const float value
                = roundDown(double{roundDown(double{a} * x)} + roundDown(double{c} * y));
            least = std::min(least, value);
            most = std::max(most, value);
        }
    }
    const std::int32_t start = saturated(least);
    const std::int32_t end = saturated(roundDown(double{most} + almostOne));
    // Subtracted as doubles, since the distance between two 32-bit numbers can exceed 32 bits.
    return {start, saturated(double(end) - start)};
}

}

ImagePair computeAspectScale(ImagePair image, XFAAspect aspect, ImagePair box, ImagePair resolution)
{
    const ImagePair filling{box.x / image.x, box.y / image.y};
    const ImagePair byWidth{filling.x, filling.x}, byHeight{filling.y, filling.y};
    switch (aspect) {
    case XFAAspect::none:
        return filling;
    case XFAAspect::fit:
        // A picture of 200 by 100 in a box of 100 by 100 compares 1 with 2, so the width decides
        // and both scales are 0.5. A box of 0 by 0 gives no order and ends at 1.
        if (const auto order = box.x / box.y <=> image.x / image.y;
            order != std::partial_ordering::unordered)
            return order == 0 ? filling : order < 0 ? byWidth : byHeight;
        break;
    case XFAAspect::actual:
        return {pointsPerInch / resolution.x, pointsPerInch / resolution.y};
    case XFAAspect::width:
        return byWidth;
    case XFAAspect::height:
        return byHeight;
    }
    return {1, 1};
}

ImagePair computeAlignmentOffset(
    ImagePair image, XFAHAlign hAlign, XFAVAlign vAlign, ImagePair scale, ImagePair box)
{
    const auto offset = [](double room, bool atEnd, bool inMiddle) {
        // Written so that a room that isn't a number also gives 0.
        return !(room > 0) ? 0 : atEnd ? room : inMiddle ? room / 2 : 0;
    };
    return {
        offset(box.x - image.x * scale.x, hAlign == XFAHAlign::right, hAlign == XFAHAlign::center),
        offset(
            box.y - image.y * scale.y, vAlign == XFAVAlign::bottom, vAlign == XFAVAlign::middle)};
}

ImageExtent computeRotatedExtent(ImageExtent corners, std::int32_t angle, ImagePair scale)
{
    const double radians = -double(angle) * std::numbers::pi / 180;
    // What a right angle leaves of a zero would add a whole point.
    const auto exact = [&](double value) { return angle % 90 == 0 ? std::round(value) : value; };
    const auto sine = static_cast<float>(exact(std::sin(radians)));
    const auto cosine = static_cast<float>(exact(std::cos(radians)));
    const float scaleX = roundDown(scale.x), scaleY = roundDown(scale.y);
    // Turning 200 by 100 by 90 degrees at scale 1 gives sine -1 and cosine 0: x runs from 0 to 100
    // and y from -200 to 0, so the result is 0, -200, 100, 200.
    const auto [x, width] = spanOf(corners, scaleX * cosine, -scaleX * sine);
    const auto [y, height] = spanOf(corners, scaleY * sine, scaleY * cosine);
    return {x, y, width, height};
}
