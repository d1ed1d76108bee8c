/*
 * Converts colours, held as a space and up to four 16.16 components, between gray, RGB, CMYK and
 * transparent, and exchanges them with 8-bit and 16-bit RGB, PDF arrays and PDF operator text. The
 * component count of the space decides how many components are written or compared. Exports to RGB
 * convert a copy, so the colour itself is unchanged.
 */
#include "forms/util/values/color_spec.h"

#include "pellumo/api/cos.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <span>

namespace {

constexpr Fixed half = fixedOne / 2;

// Zero covers both transparent and unknown spaces, so callers that must tell them apart test for
// transparent as well.
std::size_t componentCount(int space)
{
    switch (space) {
    case ColorSpec::gray:
        return 1;
    case ColorSpec::rgb:
        return 3;
    case ColorSpec::cmyk:
        return 4;
    default:
        return 0;
    }
}

// Takes 64 bits so that differences of several components can be formed without overflow before
// they are limited.
Fixed clampToOne(std::int64_t value)
{
    return static_cast<Fixed>(std::clamp<std::int64_t>(value, 0, fixedOne));
}

// The gray of red, green and blue, or of the inks.
Fixed weigh(const Fixed (&c)[4])
{
    const auto weighted = [](Fixed value, double weight) {
        return PeluSupport.fixedMultiply(value, PeluSupport.floatToFixed(weight));
    };
    // The weights add up to 1, so three full components give about fixedOne.
    return weighted(c[0], 0.3) + weighted(c[1], 0.59) + weighted(c[2], 0.11);
}

std::string writeComponents(std::span<const Fixed> components, int size = 34, int decimals = 6)
{
    std::string text;
    for (const Fixed component : components) {
        // A caller's size must not exceed this buffer's 34 characters.
        char digits[34];
        PeluSupport.fixedToString(component, digits, size, decimals);
        text.append(digits).append(" ");
    }
    return text;
}

}

std::span<const Fixed> ColorSpec::usedComponents() const
{
    return {components, componentCount(space)};
}

void ColorSpec::set(Space newSpace, Fixed c1, Fixed c2, Fixed c3, Fixed c4)
{
    *this = {newSpace, {c1, c2, c3, c4}};
}

bool ColorSpec::convertToSpace(Space target)
{
    // An unknown target is refused before anything changes.
    if (target != transparent && componentCount(target) == 0)
        return false;
    if (target == space)
        return true;
    // This refers to the components that set overwrites. It works because set takes its arguments
    // by value, so they are computed first.
    const auto& c = components;
    switch (target) {
    case cmyk:
        if (space == rgb)
            set(cmyk, fixedOne - c[0], fixedOne - c[1], fixedOne - c[2], 0);
        else
            set(cmyk, 0, 0, 0, space == gray ? fixedOne - c[0] : half);
        break;
    case rgb:
        if (space == cmyk) {
            // Ink 0.7 with black 0.5 gives -0.2, which is limited to 0.
            const auto without
                = [&](Fixed ink) { return clampToOne(std::int64_t{fixedOne} - ink - c[3]); };
            set(rgb, without(c[0]), without(c[1]), without(c[2]));
        } else {
            const Fixed level = space == gray ? c[0] : half;
            set(rgb, level, level, level);
        }
        break;
    case gray:
        if (space == cmyk)
            set(gray, clampToOne(std::int64_t{fixedOne} - weigh(c) - c[3]));
        else
            set(gray, space == rgb ? weigh(c) : half);
        break;
    case transparent:
        set(transparent);
        break;
    }
    return true;
}

void ColorSpec::setRGB8(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
{
    const auto component
        = [](std::uint8_t value) { return PeluSupport.floatToFixed(value / 255.0); };
    set(rgb, component(red), component(green), component(blue), components[3]);
}

ColorSpec::RGB8 ColorSpec::getRGB8() const
{
    ColorSpec color = *this;
    color.convertToSpace(rgb);
    const auto value = [&](int i) {
        // Adding 0x8000 rounds to nearest: 0x8000 * 255 + 0x8000 is 0x800000, which gives 128.
        return static_cast<std::uint8_t>((clampToOne(color.components[i]) * 255 + 0x8000) >> 16);
    };
    return {value(0), value(1), value(2)};
}

bool ColorSpec::setFromCosArray(CosObj array)
{
    if (Cos.getObjectType(array) != CosKind::array)
        return false;
    // Any other length, even zero, makes the colour transparent and still counts as success.
    const std::int32_t length = Cos.getArrayLength(array);
    set(length == 4 ? cmyk : length == 3 ? rgb : length == 1 ? gray : transparent);
    for (std::size_t i = 0; i < componentCount(space); ++i)
        components[i]
            = clampToOne(Cos.getFixed(Cos.getArrayItem(array, static_cast<std::int32_t>(i))));
    return true;
}

std::string ColorSpec::toPDFOperator(bool stroke) const
{
    const std::span<const Fixed> used = usedComponents();
    switch (space) {
    case rgb:
        // Equal components are written as one gray number, which is shorter.
        if (used[0] == used[1] && used[1] == used[2])
            return writeComponents(used.first(1)) + (stroke ? "G" : "g");
        return writeComponents(used) + (stroke ? "RG" : "rg");
    case cmyk:
        return writeComponents(used) + (stroke ? "K" : "k");
    case gray:
        return writeComponents(used) + (stroke ? "G" : "g");
    default:
        return {};
    }
}

bool ColorSpec::equals(const ColorSpec& other) const
{
    // Unused components are ignored. A colour in an unknown space equals nothing, itself included.
    const std::size_t count = componentCount(space);
    return space == other.space && (count > 0 || space == transparent)
        && std::equal(components, components + count, other.components);
}

std::optional<RGB16> ColorToRGB16(const ColorSpec& color)
{
    ColorSpec inRGB = color;
    // Transparent is turned away here because convertToSpace would make it middle gray.
    if (componentCount(color.space) == 0 || !inRGB.convertToSpace(ColorSpec::rgb))
        return std::nullopt;
    const auto value = [&](int i) {
        // Full intensity, 0x10000, doesn't fit 16 bits, so one is subtracted, giving 0xFFFF; zero
        // stays zero.
        return static_cast<std::uint16_t>(std::max(0, clampToOne(inRGB.components[i]) - 1));
    };
    return RGB16{value(0), value(1), value(2)};
}

ColorSpec RGB16ToColor(const RGB16& color)
{
    // Undoes that step, so 0xFFFF becomes fixedOne again.
    const auto component = [](std::uint16_t value) { return value == 0 ? 0 : value + 1; };
    return {ColorSpec::rgb, {component(color.red), component(color.green), component(color.blue)}};
}

std::string ColorToOperatorText(const ColorSpec& color, bool fill)
{
    const std::span<const Fixed> used = color.usedComponents();
    if (used.empty())
        return {};
    constexpr const char* names[] = {"G ", "g ", "RG ", "rg ", "K ", "k "};
    // The index relies on gray, rgb and cmyk being 0, 1 and 2: a cmyk fill picks entry 5. The flag
    // means fill, the reverse of toPDFOperator's.
    return writeComponents(used, 6, 4) + names[color.space * 2 + fill];
}

bool IsColorZero(const ColorSpec& color)
{
    const std::span<const Fixed> used = color.usedComponents();
    // Without the empty check, a transparent colour would pass, since all_of is true for no
    // elements.
    return !used.empty() && std::all_of(used.begin(), used.end(), [](Fixed c) { return c == 0; });
}
