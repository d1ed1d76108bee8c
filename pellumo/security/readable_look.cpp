/*
 * Judges from the entries of annotations alone, without drawing anything, whether people can read
 * a widget on paper and whether another one covers it. Places are compared as overlapping
 * rectangles, and colours as one brightness from 0 to 1, so that letters and ground can be
 * subtracted from each other. Nothing is kept between calls.
 */
#include "pellumo/security/readable_look.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

namespace pellumo::security {
namespace {

using cos::Token;
using model::entryOf;

FixedRect rectOf(CosObj widget)
{
    return model::rectOr(entryOf(widget, "Rect"_atom), {});
}

// Where the two lie apart, left ends up beyond right or bottom above top. That is left so, as
// areaOf takes such a rectangle for an empty one.
FixedRect commonPart(const FixedRect& one, const FixedRect& other)
{
    return {std::max(one.left, other.left), std::min(one.top, other.top),
        std::min(one.right, other.right), std::max(one.bottom, other.bottom)};
}

double areaOf(const FixedRect& rect)
{
    // The sides become doubles before they are multiplied, as the product of two fixed-point
    // numbers may not fit. The result isn't in points, so it is good for comparing areas alone.
    return rect.right > rect.left && rect.top > rect.bottom
        ? double(rect.right - rect.left) * double(rect.top - rect.bottom)
        : 0;
}

// From 0 for black to 1 for white; nothing for a ground without a colour.
std::optional<double> brightnessOf(const std::vector<double>& colour)
{
    const double sum = std::accumulate(colour.begin(), colour.end(), 0.0);
    constexpr std::size_t cmyk = 4;
    if (colour.empty())
        return std::nullopt;
    // Black ink darkens in full and the others by a third each: 1 0 0 0 gives 0.67, and 0 0 0 1
    // gives 0. Four full inks would give -1, hence the limit.
    return colour.size() == cmyk
        ? std::max(0.0, 1 - colour.back() - (sum - colour.back()) / (cmyk - 1))
        : sum / static_cast<double>(colour.size());
}

struct Letters {
    double size = 0; // 0 fits the field
    double brightness = 0;
};

Letters lettersOf(CosObj widget)
{
    Letters letters;
    std::vector<double> operands;
    const std::string appearance{model::bytesOf(model::inheritedEntry(widget, "DA"_atom))};
    cos::Lexer lexer{appearance};
    // In "/Helv 12 Tf 0 g", the name is skipped, Tf takes 12 as the size, and g takes 0 as black.
    // A later operator replaces what an earlier one has set.
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        if (token.kind == Token::Kind::integer || token.kind == Token::Kind::real) {
            operands.push_back(
                double(support::stringToFixed(std::string{token.text}.c_str())) / fixedOne);
        } else if (token.kind == Token::Kind::keyword) {
            if (token.text == "Tf" && !operands.empty())
                letters.size = operands.back();
            else if (token.text == "g" || token.text == "rg" || token.text == "k")
                letters.brightness = brightnessOf(operands).value_or(0);
            // Otherwise the 12 before Tf would count as a part of the next colour.
            operands.clear();
        }
    }
    return letters;
}

std::optional<double> groundOf(CosObj widget)
{
    const CosObj colour = entryOf(entryOf(widget, "MK"_atom), "BG"_atom);
    std::vector<double> parts;
    for (std::int32_t i = 0; i < model::lengthOf(colour); ++i)
        parts.push_back(double(model::fixedOr(model::itemOf(colour, i), 0)) / fixedOne);
    return brightnessOf(parts);
}

}

bool isReadableOnPaper(CosObj widget)
{
    constexpr double smallestSize = 2, leastContrast = 0.25;
    const std::int32_t flags = model::integerOr(entryOf(widget, "F"_atom), 0);
    const Letters letters = lettersOf(widget);
    const FixedRect page = model::rectOr(
        model::inheritedEntry(entryOf(widget, "P"_atom), "MediaBox"_atom), rectOf(widget));
    // A widget without flags isn't printed. Without a ground, the paper counts as white: grey
    // letters of 0.8 differ from it by 0.2 and are too pale, while those of 0.7 are readable.
    return (flags & annotPrint) && !(flags & annotHidden)
        && areaOf(commonPart(page, rectOf(widget))) > 0
        && (letters.size == 0 || letters.size >= smallestSize)
        && std::abs(groundOf(widget).value_or(1) - letters.brightness) >= leastContrast;
}

bool isBelow(CosObj widget, CosObj other)
{
    const CosObj page = entryOf(widget, "P"_atom);
    const bool isField = model::nameOf(entryOf(other, "Subtype"_atom)) == "Widget"_atom;
    // Exactly half isn't enough: of an area of 2000, more than 1000 must be covered. A widget
    // without any area is never below another.
    if ((isField && (page != entryOf(other, "P"_atom) || !groundOf(other)))
        || areaOf(commonPart(rectOf(widget), rectOf(other))) <= areaOf(rectOf(widget)) / 2)
        return false;
    const CosObj annotations = entryOf(page, "Annots"_atom); // the last one is drawn on top
    // Going down from the top, the first of the two to turn up is the upper one.
    for (std::int32_t i = model::lengthOf(annotations) - 1; i >= 0; --i)
        if (const CosObj each = model::itemOf(annotations, i); each == widget || each == other)
            return each == other;
    return false;
}

}
