/*
 * Works out the colours of stipples, blends and gradients, and draws gradients as rows of strokes.
 * A stipple's colour is turned into hue, lightness and saturation, made lighter there and turned
 * back. The two gradient fills take a colour for each band from ColourSteps and hand it to
 * drawLine or drawArc, moving box_ from band to band and restoring it at the end. They answer
 * false, with nothing drawn, when there is no length to divide into bands.
 */
#include "forms/document/xfa_output/base/shapes/gradients.h"

#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/properties/rotate.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Hue, lightness and saturation of 0 to 240, in whole numbers as stored forms were made with.
struct HLS {
    int hue, lightness, saturation;
};
constexpr int hlsMax = 240, rgbMax = 255, hueless = hlsMax * 2 / 3;

// The divisions add half their divisor first, so that they round to the nearest. Pure red has a
// sum and a range of 255: lightness is (255 * 240 + 255) / 510 = 120, saturation 240, and hue 40 -
// 40 = 0.
HLS toHLS(XFARGB colour)
{
    const int r = colour.red, g = colour.green, b = colour.blue;
    const int high = std::max({r, g, b}), low = std::min({r, g, b});
    const int sum = high + low, range = high - low;
    HLS result{hueless, (sum * hlsMax + rgbMax) / (2 * rgbMax), 0};
    if (range == 0)
        return result;
    // Cannot be 0 here, since only black and white would make it so, and their range of 0 has
    // already returned.
    const int whole = result.lightness <= hlsMax / 2 ? sum : 2 * rgbMax - sum;
    result.saturation = (range * hlsMax + whole / 2) / whole;
    const auto part
        = [&](int value) { return ((high - value) * (hlsMax / 6) + range / 2) / range; };
    if (r == high)
        result.hue = part(b) - part(g);
    else if (g == high)
        result.hue = hlsMax / 3 + part(r) - part(b);
    else
        result.hue = 2 * hlsMax / 3 + part(g) - part(r);
    // Brings negative hues back into the circle: 255, 0, 255 gives 0 - 40 and becomes 200.
    result.hue = (result.hue + hlsMax) % hlsMax;
    return result;
}

// One component's course around the circle: it rises from 0 to 40, stays high until 120, falls
// until 160 and is low for the rest. The hue may lie up to a full turn below 0, which toRGB needs
// for hue - 80.
int hueToRGB(int low, int high, int hue)
{
    hue = (hue + hlsMax) % hlsMax;
    const int sixth = hlsMax / 6, half = sixth / 2;
    if (hue < sixth)
        return low + ((high - low) * hue + half) / sixth;
    if (hue < hlsMax / 2)
        return high;
    if (hue < hlsMax * 2 / 3)
        return low + ((high - low) * (hlsMax * 2 / 3 - hue) + half) / sixth;
    return low;
}

XFARGB toRGB(const HLS& colour)
{
    const auto [hue, lightness, saturation] = colour;
    if (saturation == 0) {
        const int gray = lightness * rgbMax / hlsMax;
        return XFARGB::clamped(gray, gray, gray);
    }
    // The largest and smallest component on the scale of 240, with the lightness halfway between
    // them.
    const int high = lightness <= hlsMax / 2
        ? (lightness * (hlsMax + saturation) + hlsMax / 2) / hlsMax
        : lightness + saturation - (lightness * saturation + hlsMax / 2) / hlsMax;
    const int low = 2 * lightness - high;
    const auto component
        = [&](int of) { return (hueToRGB(low, high, of) * rgbMax + hlsMax / 2) / hlsMax; };
    return XFARGB::clamped(
        component(hue + hlsMax / 3), component(hue), component(hue - hlsMax / 3));
}

}

XFARGB GetXFAStippleColour(XFARGB colour, double rate)
{
    HLS lighter = toHLS(colour);
    // From 0 steps at rate 100 to 4 at rate 0. Black at rate 50 has 2 steps of 220 / 3 + 1 = 74,
    // plus 25: its lightness goes from 0 to 173, which is gray 183.
    const double steps = (100 - std::clamp(rate, 0.0, 100.0)) / 25;
    const int step = (220 - lighter.lightness) / 3 + 1;
    if (steps > 0) {
        const double added = lighter.lightness < 175 ? steps * step + 25 : steps * 10;
        lighter.lightness += static_cast<int>(added);
        // From here on the rate alone decides, within 190 to 230. Black at rate 0 would reach 321
        // and is set to 230.
        if (lighter.lightness > 220)
            lighter.lightness = static_cast<int>(190 + steps * 10);
    }
    return toRGB(lighter);
}

XFARGB BlendXFAColours(XFARGB first, XFARGB second, double percent)
{
    // Put as a negation so that NaN is turned away too.
    if (!(percent > 0 && percent <= 100))
        return {};
    const auto mix = [&](int a, int b) {
        return static_cast<std::int64_t>(b * ((100 - percent) / 100) + a * (percent / 100));
    };
    return XFARGB::clamped(
        mix(first.red, second.red), mix(first.green, second.green), mix(first.blue, second.blue));
}

XFALinearType RotateXFAGradient(XFALinearType direction, std::int32_t degrees)
{
    // In the order in which they stand, each is the next one's turned by 90 degrees.
    constexpr std::uint32_t first = static_cast<std::uint32_t>(XFALinearType::toRight);
    // Unsigned on purpose: a direction that stands before toRight wraps to a huge index and is
    // returned unchanged below.
    const std::uint32_t index = static_cast<std::uint32_t>(direction) - first;
    if (index > 3 || degrees % 90 != 0 || degrees < 0)
        return direction;
    const std::uint32_t turns = static_cast<std::uint32_t>(degrees / 90) % 4;
    // A quarter turn goes one place back: the second direction becomes the first, and the first
    // becomes the fourth.
    return static_cast<XFALinearType>(first + (index + 4 - turns) % 4);
}

// fill.kind must be set.
XFARGB GetXFASecondColour(const XFAFillShape& fill)
{
    auto* const stated = castObject<XFAColorImpl>(fill.kind->peekElement(XFATag::color));
    return stated ? stated->getRGB() : XFARGB();
}

bool IsXFAHatchTurned(const XFAFillShape& fill)
{
    XFANodeImpl* object = fill.kind.get();
    while (object && !object->isKindOf(classField) && !object->isKindOf(classDraw))
        object = object->getParent();
    const XFAAttribute rotate = object ? object->getAttribute(XFATag::rotate) : XFAAttribute();
    const auto* const angle = castObject<XFARotateImpl>(rotate.get());
    // 90 and 270 count as turned, 0 and 180 do not. Fractions of a degree are cut off first.
    return angle && static_cast<std::int32_t>(angle->getDegrees()) % 180 != 0;
}

namespace {

const xqMeasurement gradientStep(MeasureUnit::inch, 4500);
constexpr std::int64_t mostBands = 2000; // twice as many as the longest page has room for

// From one colour to the other in so many bands.
class ColourSteps {
public:
    // The count must be above 0, which both callers check. Steps are rounded to whole values: 0 to
    // 255 in 100 bands makes 3 a band, so 255 is reached after 85 bands and the clamp in take()
    // holds it there.
    ColourSteps(XFARGB from, XFARGB to, double count)
        : values_{double(from.red), double(from.green), double(from.blue)}
        , steps_{std::round((to.red - from.red) / count),
              std::round((to.green - from.green) / count),
              std::round((to.blue - from.blue) / count)}
    {
    }
    // Answers the present colour before moving on, so the first band has the starting colour
    // itself.
    XFARGB take()
    {
        const XFARGB colour = XFARGB::clamped(
            std::int64_t(values_[0]), std::int64_t(values_[1]), std::int64_t(values_[2]));
        for (std::size_t i = 0; i < 3; ++i)
            values_[i] = std::clamp(values_[i] + steps_[i], 0.0, 255.0);
        return colour;
    }

private:
    std::array<double, 3> values_, steps_;
};

}

bool DeviceDriver::fillLinearGradient(XFARGB first, XFARGB second, XFALinearType direction)
{
    const XFADrawingBox box = box_;
    const bool runsAcross
        = direction == XFALinearType::toRight || direction == XFALinearType::toLeft;
    // Bands are laid from the left or the top, so the opposite directions only exchange the
    // colours.
    if (direction == XFALinearType::toLeft || direction == XFALinearType::toTop)
        std::swap(first, second);
    const xqMeasurement& length = runsAcross ? box.width : box.height;
    const double count = MeasurementRatio(length, gradientStep);
    if (!(count > 0))
        return false;
    ColourSteps colours(first, second, count);
    const xqMeasurement hairline(MeasureUnit::inch, 1);
    // Each line is centred on its position. A length of 10 steps needs 11 lines, at 0 to 10, or
    // the last half step would stay bare.
    const auto bands = std::min(mostBands, static_cast<std::int64_t>(std::ceil(count)) + 1);
    for (std::int64_t i = 0; i < bands; ++i) {
        (runsAcross ? box_.x : box_.y) = (runsAcross ? box.x : box.y) + gradientStep * i;
        (runsAcross ? box_.width : box_.height) = hairline;
        drawLine({.thickness = gradientStep, .colour = colours.take()}, XFAHand::even, false, false,
            true);
    }
    box_ = box;
    return true;
}

bool DeviceDriver::fillRadialGradient(XFARGB first, XFARGB second, XFARadialType type)
{
    const XFADrawingBox box = box_;
    const xqMeasurement radius = std::max(box.width, box.height) / 2;
    // Twice the number of steps, because the reach grows by only half a step and neighbouring
    // rings overlap.
    const double count = 2 * MeasurementRatio(radius, gradientStep);
    if (!(count > 0))
        return false;
    if (type == XFARadialType::toCenter)
        std::swap(first, second);
    ColourSteps colours(first, second, count);
    std::optional<XFAFillShape> fill = XFAFillShape{.colour = first}; // of the innermost alone
    // The corners of a square lie about 1.41 times the radius from its centre.
    const xqMeasurement furthest = ScaleMeasurement(radius, 1.5); // into the corners
    xqMeasurement reach = gradientStep;
    for (std::int64_t i = 0; i < mostBands && reach < furthest; ++i) {
        box_
            = {box.x + box.width / 2 - reach, box.y + box.height / 2 - reach, reach * 2, reach * 2};
        drawArc({.thickness = gradientStep, .colour = colours.take()}, fill, XFAHand::even);
        fill.reset();
        reach += gradientStep / 2;
    }
    box_ = box;
    return true;
}
