/*
 * Turns the decorated glyphs of a line into strokes. For each glyph, update widens the open stroke
 * and merges the font into its metrics, and it calls flush first when the number of strokes
 * changes or, for a line-through, the height. flush places the strokes by the merged metrics,
 * stores them through InsertDecorationSegment and resets the state, so the last stroke of a line
 * needs a closing flush.
 */
#include "forms/engine/text/display/draw/decorations.h"

#include "forms/engine/text/display/line/line.h"

std::size_t InsertDecorationSegment(
    xqTextDecorationSegments& segments, const xqTextDecorationSegment& segment, bool unique)
{
    const auto rangeOf = [](const xqTextDecorationSegment& s) { return std::pair(s.x0, s.x1); };
    auto place = std::ranges::lower_bound(segments, rangeOf(segment), {}, rangeOf);
    if (place != segments.end() && rangeOf(*place) == rangeOf(segment)) {
        if (unique)
            return place - segments.begin();
        ++place;
    }
    place = segments.insert(place, segment);
    return place - segments.begin();
}

xqTextDecoration::xqTextDecoration(Kind kind, const xqTextDispLine& line,
    const xqTextDrawRequest& request, xqTextDecorationSegments& segments)
    : kind_(kind)
    , lineBaseline_(request.baseline)
    , segments_(segments)
    , baseline_(request.baseline)
{
    metrics_.legacy = line.getLegacy();
}

void xqTextDecoration::update(const Glyph& glyph)
{
    constexpr std::int32_t wordsOnly = 3;
    const TextLines code = DecodeTextLineCode(glyph.attr ? getCode(*glyph.attr) : 0);
    const bool isDrawn
        = code.isDrawn && !glyph.isUndecorated && !(code.count == wordsOnly && glyph.isWhiteSpace);
    const int lineCount = isDrawn ? code.mode : 0;

    // An underline stays below raised text, and an overline above lowered text.
    xqMeasurement y = lineBaseline_ + ResolveBaselineShift(glyph.attr);
    // With both baselines at 10, a shift of -3 leaves an underline at 10, while one of 2 moves it
    // to 12.
    if (y != lineBaseline_ && kind_ == Kind::underline)
        y = std::max(y, baseline_);
    else if (y != lineBaseline_ && kind_ == Kind::overline)
        y = std::min(y, baseline_);

    const auto changesHeight = [&] {
        const xqFontInstance& font = glyph.attr->getFontInstance();
        return y != baseline_
            || (font && !glyph.isVertical
                && ToMillipoints(metrics_.isFixedHeight() ? font.getFontAscent() : font.getAscent())
                    != metrics_.ascent);
    };
    // Underlines and overlines run on through a change of font, but a line-through is cut there,
    // because its height follows the ascent.
    if (lineCount != lineCount_ || (isDrawn && kind_ == Kind::lineThrough && changesHeight())) {
        // Must come before the new count is stored: flush draws by the old one and sets it to 0.
        flush(true);
        lineCount_ = lineCount;
        start_ = end_ = endWithSpaces_ = glyph.left;
    }
    if (!isDrawn)
        return;
    metrics_.mergeAttr(glyph.attr,
        glyph.isVertical ? xqTextOrientation::vertical : xqTextOrientation::none, false);
    baseline_ = y;
    // A mark ends inside its letter.
    float& end = glyph.isWhiteSpace ? endWithSpaces_ : end_;
    // With letters 6 wide, "ab " leaves end_ at 12 and endWithSpaces_ at 18, so flush can still
    // drop the space.
    end = std::max(end, glyph.right);
}

void xqTextDecoration::flush(bool includeTrailing)
{
    const float right = includeTrailing ? std::max(end_, endWithSpaces_) : end_;
    if (lineCount_ > 0 && right > start_) {
        // Without a descent, a third of the ascent stands in, to the nearest millipoint: 800 gives
        // 267.
        const std::int64_t descent
            = metrics_.descent ? metrics_.descent : (metrics_.ascent + 1) / 3;
        const xqMeasurement base
            = FromMillipoints(kind_ == Kind::underline ? descent : metrics_.ascent);
        const Geometry geometry = getGeometry(lineCount_ == 2);
        const xqMeasurement thickness = ScaleMeasurement(base, geometry.thickness);
        for (int i = 0; i < lineCount_; ++i) {
            const double offset = i == 0 ? geometry.firstOffset : geometry.secondOffset;
            // For a descent of 2, a single underline lies 0.4 * 2 + 0.32 / 4 = 0.88 below the
            // baseline.
            InsertDecorationSegment(segments_,
                {start_, right, ScaleMeasurement(base, offset) + thickness / 4 + baseline_,
                    thickness},
                false);
        }
    }
    lineCount_ = 0;
    metrics_.clear();
    baseline_ = lineBaseline_;
}

void xqTextDecoration::flushLineThrough()
{
    if (kind_ == Kind::lineThrough)
        flush(true);
}
