/*
 * Turns one piece of recorded ink into marks of the page. Fills, strokes and pictures become
 * grounds, and a text becomes a mark for each glyph that can be read. Paths are reduced to
 * polygons and clips to boxes before the shared methods of LegiblePage take them. Ink must be
 * added in the order in which it is drawn, because a later mark counts as lying on the earlier
 * ones.
 */
#include "pellumo/core/errors.h"
#include "pellumo/fonts/engine/engine_font.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/graphics/ink_text.h"
#include "pellumo/graphics/port/ink.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/legible_page.h"

#include <cmath>

namespace pellumo::security {

using content::Box;
using content::Matrix;
using content::Point;

namespace {

Matrix matrixOf(const TOQMatrix& matrix)
{
    return {matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty};
}

// A pattern or a shading is neither dark nor light.
double brightnessOf(const graphics::InkStyle& style)
{
    if (!style.paint)
        return 0;
    // Pure yellow comes to 0.89, which is too near to the 1 of white paper for its letters to
    // count as legible.
    const TOQColour& colour = style.paint->shading.from;
    return style.paint->kind == graphics::PaintRecord::constant
        ? 0.3 * colour.red + 0.59 * colour.green + 0.11 * colour.blue
        : 0.5;
}

std::vector<std::vector<Point>> polygonsOf(const graphics::Path& path)
{
    std::vector<std::vector<Point>> polygons;
    for (const auto& [what, points] : path) {
        // A curve ends at its third point, and the two before it merely bend it, so it is reduced
        // to a straight line.
        const graphics::InkPoint& end = points[what == graphics::PathStep::curve ? 2 : 0];
        if (what == graphics::PathStep::move || polygons.empty())
            polygons.emplace_back();
        if (what != graphics::PathStep::close)
            polygons.back().push_back({end.x, end.y});
        else if (!polygons.back().empty())
            polygons.back().push_back(Point{polygons.back().front()});
    }
    return polygons;
}

}

void LegiblePage::addInk(const graphics::Ink& ink)
{
    constexpr float leastOpacity = 0.5;
    // The boxes around all clips are intersected, so a clip that is no rectangle lets through
    // somewhat more than is really seen.
    Box clip = Box::everything();
    for (const auto& path : ink.style.clips) {
        Box inside;
        for (const Polygon& polygon : polygonsOf(*path))
            for (const Point point : polygon)
                inside.add(point);
        clip.limitTo(inside);
    }
    const Matrix matrix = matrixOf(ink.style.matrix);
    const double brightness = brightnessOf(ink.style);
    if (ink.style.alpha < leastOpacity)
        return;
    if (ink.what == graphics::Ink::fill)
        return fill(polygonsOf(ink.path), clip, brightness);
    // The path is taken as it stands, and the matrix scales just the width of the line: 2 becomes
    // 6 where a is 3 and b is 0.
    if (ink.what == graphics::Ink::stroke)
        return stroke(polygonsOf(ink.path), ink.style.lineWidth * std::hypot(matrix.a, matrix.b),
            clip, brightness);
    if (ink.what == graphics::Ink::picture)
        return addGround(
            Box{0, 0, double(ink.image->width), double(ink.image->height)}.transformed(matrix),
            clip, 0.5);

    static const auto* const texts = static_cast<const TpxNewTextInterface*>(
        fonts::findFontEngineInterface(TpxNewTextInterface::name));
    const TpxTextContents& text
        = *texts->GetContents(const_cast<TpxTextRecord*>(ink.letters.get()));
    // One string for each glyph, by the same index. A ligature stays one mark with several
    // letters.
    const std::vector<std::u32string> said = graphics::readGlyphs(ink);
    fonts::EngineFont& font = fonts::EngineFont::of(text.font);
    for (std::size_t i = 0; i < text.count; ++i) {
        std::u16string letter;
        for (const char32_t character : said[i])
            if (character > U' ' && character != U'\u00A0')
                letter += character <= 0xFFFF ? static_cast<char16_t>(character) : u'\xFFFD';
        double width = 0;
        // A glyph that says nothing but blanks, or whose width the font can't tell, leaves no
        // mark.
        if (letter.empty() || catchError([&] {
                width = font.advance(text.glyphs[i].glyph, TpxDirection::horizontal)
                    / font.unitsPerEm();
            }))
            continue;
        constexpr double capital = 0.7; // above the base line, and the text grows downwards
        const Matrix place{text.matrix.a, text.matrix.b, text.matrix.c, text.matrix.d,
            text.glyphs[i].x + text.matrix.tx, text.glyphs[i].y + text.matrix.ty};
        addLetter(shownIn(font.name(), std::move(letter)), {0, -capital, width, 0}, place * matrix,
            clip, brightness);
    }
}

}
