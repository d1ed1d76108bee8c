/*
 * Reads the picture of an object: its groups, transforms, colors, lengths and glyphs. Attributes
 * are fetched as text and turned into numbers by one lenient parser, which takes the digits at the
 * start and ignores the rest. Questions about the whole picture first climb from the given node to
 * the svg element around it, so they may start at any node inside.
 */
#include "forms/xfa/template/svg/svg_queries.h"

#include <cstdlib>
#include <limits>

namespace {

// Text without a number at its start gives 0, and numbers out of range are clamped instead of
// wrapping: "12.7" gives 12, "-5" as an unsigned number 0, and "300" as a byte 255.
template <class Number> Number leadingNumber(const xqString& text, int base = 10)
{
    using Limits = std::numeric_limits<Number>;
    return static_cast<Number>(std::clamp<long long>(
        std::strtoll(text.c_str(), nullptr, base), Limits::min(), Limits::max()));
}

xqMeasurement lengthOf(const xqString& text)
{
    // The number is taken as thousandths of a point: "12500" is 12.5 points.
    return {MeasureUnit::point, leadingNumber<std::int32_t>(text)};
}

// The search begins with the node itself, so an svg element finds itself. Outside a picture the
// result is null.
XFANodeImpl* findPicture(XFANodeImpl* node)
{
    while (node && node->getTag() != SVGTag::svg)
        node = node->getParent();
    return node;
}

xqMeasurement getPictureSize(XFANodeImpl* node, XFATag attribute)
{
    XFANodeImpl* picture = findPicture(node);
    // Unlike lengthOf, this leaves the text to the measurement's own parser and doesn't take it as
    // a bare number of thousandths.
    return picture ? xqMeasurement(picture->getText(attribute)) : xqMeasurement();
}

}

bool IsSVGGroupOfKind(XFANodeImpl& node, SVGGroup kind)
{
    if (node.getTag() != SVGTag::g)
        return false;
    XFANodeImpl* description = node.getChildByTag(SVGTag::desc, 0);
    auto* text = castObject<SVGTextDataImpl>(description ? description->getFirstChild() : nullptr);
    if (!text || text->isDefault())
        return kind == SVGGroup::content;
    // A group described in any other words is of neither kind.
    return text->getText() == (kind == SVGGroup::caption ? "Caption" : "Content");
}

// A node that already is such a group is returned as it is. Otherwise the first match among the
// direct children of the picture is taken, so a content group can be used to find the caption
// beside it; groups nested deeper are not searched.
XFANodeImpl* FindSVGGroup(XFANodeImpl* node, SVGGroup kind)
{
    if (node && IsSVGGroupOfKind(*node, kind))
        return node;
    const XFANodeImpl* picture = findPicture(node);
    for (XFANodeImpl* child = picture ? picture->getFirstChild() : nullptr; child;
         child = child->getNextSibling())
        if (IsSVGGroupOfKind(*child, kind))
            return child;
    return nullptr;
}

SVGTransform GetSVGTransform(XFANodeImpl* node)
{
    if (!node)
        return {};
    const xqString text = node->getText(SVGTag::transform);
    std::size_t position = 0;
    // Brackets, commas and blanks all separate words, so "translate(1000,2000) rotate(90)" is read
    // as translate, 1000, 2000, rotate, 90, and gives x 1000, y 2000 and angle 90. Words that are
    // neither of the two names are passed over.
    const auto next = [&] { return text.nextToken("() ,\t"_xq, position); };
    SVGTransform transform{lengthOf({}), lengthOf({})};
    while (const auto word = next()) {
        const auto first = *word == "translate" || *word == "rotate" ? next() : std::nullopt;
        if (first && *word == "rotate")
            transform.angle = leadingNumber<std::int32_t>(*first);
        else if (first) {
            transform.x = lengthOf(*first);
            if (const auto second = next())
                transform.y = lengthOf(*second);
        }
    }
    return transform;
}

XFARGB GetSVGColor(XFANodeImpl* node, XFATag attribute)
{
    const xqString text = node ? node->getText(attribute) : xqString();
    const auto component = [&](std::size_t start) {
        return leadingNumber<std::uint8_t>(text.substring(start, 2), 16);
    };
    // The digits begin after the "#", two for each component: "#ff8000" gives 255, 128, 0.
    return {component(1), component(3), component(5)};
}

xqMeasurement GetSVGLength(XFANodeImpl* node, XFATag attribute)
{
    return node ? lengthOf(node->getText(attribute)) : xqMeasurement();
}

xqMeasurement GetSVGWidth(XFANodeImpl* node)
{
    return getPictureSize(node, SVGTag::width);
}

xqMeasurement GetSVGHeight(XFANodeImpl* node)
{
    return getPictureSize(node, SVGTag::height);
}

std::vector<std::uint32_t> ParseGlyphList(const xqString& text)
{
    const xqString list = xqString(text).trimBlank();
    std::vector<std::uint32_t> glyphs;
    // Each word yields one glyph, and one that is no number yields 0, so the others keep their
    // places: "36 x 72" gives 36, 0, 72.
    for (std::size_t position = 0; const auto word = list.nextToken(" "_xq, position);)
        glyphs.push_back(leadingNumber<std::uint32_t>(*word));
    return glyphs;
}
