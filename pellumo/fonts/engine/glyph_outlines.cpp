/*
 * Reads the outline of a glyph as a list of path steps, scaled to an em of 1 and put through the
 * caller's matrix. FreeType walks the outline and calls the functions in outlineSteps, which reach
 * their OutlineReader through the data pointer and append to its steps. Quadratic curves become
 * cubic ones on the way. What FreeType can't load or walk is raised as a font error.
 */
#include "pellumo/fonts/engine/glyph_outlines.h"

#include "pellumo/fonts/engine/errors.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace pellumo::fonts {
namespace {

struct OutlineReader {
    static OutlineReader& of(void* data) { return *static_cast<OutlineReader*>(data); }

    // With 1000 units per em and a matrix that only scales by 12, an x of 500 becomes 0.5 and then
    // 6.
    TpxLayoutPoint place(const FT_Vector* point) const
    {
        const float x = point->x / unitsPerEm, y = point->y / unitsPerEm;
        return {matrix.a * x + matrix.c * y + matrix.tx, matrix.b * x + matrix.d * y + matrix.ty};
    }
    // The pen ends up at the last point of the step, which a following conic curve needs as its
    // start. The 0 tells FreeType to go on.
    int add(const TpxPathStep& step)
    {
        steps.push_back(step);
        pen = step.points[step.what == TpxPathStep::curveTo ? 2 : 0];
        return 0;
    }
    // FreeType reports no end of a contour, so the next move closes the one before, and
    // readGlyphOutline closes the last.
    void closeContour()
    {
        if (!steps.empty())
            steps.push_back({TpxPathStep::close});
    }

    TpxMatrix matrix;
    float unitsPerEm;
    std::vector<TpxPathStep> steps;
    TpxLayoutPoint pen;
};

// Gives the control points of the cubic curve that equals a quadratic one. From 0 by way of 3 to
// 6, they are (0 + 2 * 3) / 3 = 2 and (6 + 2 * 3) / 3 = 4.
TpxLayoutPoint twoThirdsTowards(TpxLayoutPoint from, TpxLayoutPoint to)
{
    return {(from.x + 2 * to.x) / 3, (from.y + 2 * to.y) / 3};
}

// shift and delta stay 0, so the coordinates arrive in plain font units.
constexpr FT_Outline_Funcs outlineSteps{
    .move_to =
        [](const FT_Vector* to, void* data) {
            OutlineReader& reader = OutlineReader::of(data);
            reader.closeContour();
            return reader.add({TpxPathStep::moveTo, {reader.place(to)}});
        },
    .line_to =
        [](const FT_Vector* to, void* data) {
            OutlineReader& reader = OutlineReader::of(data);
            return reader.add({TpxPathStep::lineTo, {reader.place(to)}});
        },
    .conic_to =
        [](const FT_Vector* control, const FT_Vector* to, void* data) {
            OutlineReader& reader = OutlineReader::of(data);
            const TpxLayoutPoint middle = reader.place(control), end = reader.place(to);
            return reader.add({TpxPathStep::curveTo,
                {twoThirdsTowards(reader.pen, middle), twoThirdsTowards(end, middle), end}});
        },
    .cubic_to =
        [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* data) {
            OutlineReader& reader = OutlineReader::of(data);
            return reader.add({TpxPathStep::curveTo,
                {reader.place(first), reader.place(second), reader.place(to)}});
        },
};

}

std::vector<TpxPathStep> readGlyphOutline(
    EngineFont& font, TpxGlyphID glyph, const TpxMatrix& matrix)
{
    OutlineReader reader{matrix, static_cast<float>(font.unitsPerEm())};
    if (FT_Load_Glyph(font.face(), glyph, FT_LOAD_NO_SCALE))
        raiseFontError(&font, "a glyph can't be read");
    FT_Outline& outline = font.face()->glyph->outline;
    // Room for all, so that nothing is thrown through FreeType.
    reader.steps.reserve(std::size_t(outline.n_points) + 3 * std::size_t(outline.n_contours));
    // A point gives at most one step, and a contour adds at most a move, a closing segment and a
    // close, so the reserved room is enough.
    if (FT_Outline_Decompose(&outline, &outlineSteps, &reader))
        raiseFontError(&font, "a glyph can't be read");
    reader.closeContour();
    return std::move(reader.steps);
}

}
