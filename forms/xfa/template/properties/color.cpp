/*
 * Converts colours between text, bytes and graphics colours, and gives colour nodes their value
 * and defaults. Every conversion into XFARGB ends in clamped(), so components stay within 0 to
 * 255. A colour node keeps its last parsed value together with the attribute it came from, and
 * parses again only when the attribute is another.
 */
#include "forms/xfa/template/properties/color.h"

#include "forms/xfa/dom/script/script_class.h"

#include <cmath>
#include <cstdlib>

XFARGB XFARGB::clamped(std::int64_t red, std::int64_t green, std::int64_t blue)
{
    // Takes 64 bits so that large numbers saturate and don't wrap: 300 gives 255 and -5 gives 0.
    const auto clamp = [](std::int64_t component) {
        return static_cast<std::uint8_t>(std::clamp<std::int64_t>(component, 0, 255));
    };
    return {clamp(red), clamp(green), clamp(blue)};
}

XFARGB XFARGB::of(const xqGfxColour& colour)
{
    // Rounds to the nearest byte, so 0.5 gives 128.
    const auto byte = [](double part) { return std::llround(part * 255); };
    return clamped(byte(colour.getRed()), byte(colour.getGreen()), byte(colour.getBlue()));
}

XFARGB XFARGB::parse(const xqString& text)
{
    std::int64_t components[3] = {};
    const char* next = text.c_str();
    for (std::int64_t& component : components) {
        char* end = nullptr;
        component = std::strtoll(next, &end, 10);
        // The component is stored before this check, so "12,34" gives 12, 34, 0. "12 ,34" stops at
        // the space and gives 12, 0, 0.
        if (end == next || *end != ',')
            break;
        next = end + 1;
    }
    return clamped(components[0], components[1], components[2]);
}

xqString XFARGB::format(char separator) const
{
    return xqString(
        std::to_string(red) + separator + std::to_string(green) + separator + std::to_string(blue));
}

XFARGB XFAColorImpl::getRGB()
{
    if (XFAAttribute value = getAttribute(XFATag::value); value != parsedFrom_) {
        parsed_ = XFARGB::parse(value->toString());
        parsedFrom_ = std::move(value);
    }
    return parsed_;
}

std::int32_t XFAColorImpl::getGrayLevel()
{
    const XFARGB color = getRGB();
    // The weights add up to 100, so white gives exactly 255. The division drops the fraction: pure
    // red is 7650 / 100 = 76.
    return (30 * color.red + 59 * color.green + 11 * color.blue) / 100;
}

XFAAttribute XFAColorImpl::createAttributeValue(XFATag tag, const xqString& text)
{
    // An empty value means the default, which may be white; parsed as text it would be black.
    return tag == XFATag::value && text.isEmpty()
        ? getDefaultAttribute(tag)
        : XFAProtoableNodeImpl::createAttributeValue(tag, text);
}

XFAAttribute XFAColorImpl::getDefaultAttribute(XFATag tag)
{
    static const XFAAttribute white = XFAStringImpl::fromText("255,255,255"_xq);
    const XFANodeImpl* fill = getParent();
    // The fill of a font is left out, so text doesn't turn white by default.
    if (tag == XFATag::value && fill && fill->getTag() == XFATag::fill
        && !(fill->getParent() && fill->getParent()->getTag() == XFATag::font))
        return white;
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

bool XFAColorImpl::isProtoRestricted(XFATag tag)
{
    return tag == XFATag::value || XFAProtoableNodeImpl::isProtoRestricted(tag);
}

const XFAScriptClass& XFAColorImpl::scriptClass()
{
    static const XFAScriptClass colorClass{"color", &XFANodeImpl::scriptClass(), {}};
    return colorClass;
}
