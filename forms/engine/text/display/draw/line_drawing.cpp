/*
 * Draws one line of text to the request's driver. DrawLine tells the driver of the text, puts the
 * line's measures into the request and runs a LineDrawing, which paints backgrounds, hands glyphs
 * to a writer that gathers them into batches, and strokes the decorations last. Embedded objects
 * and leaders draw to the same driver in between, so the writer has to yield it first. The result
 * is false when a selection left out something visible.
 */
#include "forms/engine/text/display/draw/line_drawing.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/graphics/driver.h"
#include "forms/engine/text/display/draw/leaders.h"
#include "forms/engine/text/display/draw/run_writer.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/line/tab.h"

void xqTextDrawRequest::setClip(const xqMeasureRect& rect)
{
    clip = rect;
    clipX0 = MeasurementToPoints(clip.x0());
    clipX1 = MeasurementToPoints(clip.x1());
}

void xqTextDrawRequest::setSelection(const xqMeasureRect* rect)
{
    selection = rect ? std::optional(*rect) : std::nullopt;
    // Without a selection both edges are 0, so selection itself must be tested before they are
    // used.
    selectionX0 = rect ? MeasurementToPoints(selection->x0()) : 0;
    selectionX1 = rect ? MeasurementToPoints(selection->x1()) : 0;
}

void xqTextDrawRequest::rotate(const xqMeasurePoint& origin, bool rotated)
{
    setClip(FromFrameRect(origin, rotated, clip));
    if (selection) {
        const xqMeasureRect rect = FromFrameRect(origin, rotated, *selection);
        setSelection(&rect);
    }
}

void xqTextDrawRequest::setLineMetrics(const xqTextDispLine& line)
{
    const xqTextLineMetrics& metrics = line.getMetrics();
    baseline = FromMillipoints(metrics.getBaseline());
    middle = FromMillipoints(metrics.getBaseline(true));
}

namespace {

class LineDrawing {
public:
    LineDrawing(const xqTextDispLine& line, const xqTextDrawRequest& request)
        : line_(line)
        , request_(request)
        , glyphs_(line, request)
        , writer_(line, request)
        , isPlain_(!line.flags.isJustifiedByShaping && request.context.whiteSpaceMode != 1)
    {
    }

    bool run()
    {
        // Must come before the first glyph, as next goes by the spans gathered here.
        glyphs_.drawBackgrounds();
        while (glyphs_.next(info_)) {
            if (info_.startsBatch)
                writer_.flush();
            const float x = line_.getGlyphOriginX(info_.glyphIndex) + line_.getLeftInPoints();
            // isSelected goes first, so that isComplete_ takes account of glyphs outside the clip
            // too. info_ lives on between glyphs, and with it a state change met at a glyph that
            // isn't drawn.
            if (isSelected(x) && isInClip(x))
                drawGlyph(x);
            if (info_.endsBatch)
                writer_.flush();
        }
        writer_.finish();
        glyphs_.drawDecorations();
        return isComplete_;
    }

private:
    bool isSelected(float x)
    {
        if (!request_.selection
            || (x >= request_.selectionX0
                && line_.getGlyphEndX(info_.glyphIndex) + line_.getLeftInPoints()
                    <= request_.selectionX1 + selectionOverhang))
            return true;
        const bool isSeveral = line_.getCluster(info_.clusterIndex).chars.size() > 1;
        const xqTextDispTab* tab = isSeveral ? nullptr : line_.getTabAt(info_.displayIndex);
        // A tab counts as visible by its leader, another single character by lying before the
        // visible end, and a cluster of several in any case.
        if (tab ? tab->hasVisibleLeader() : isSeveral || info_.displayIndex < line_.getVisibleEnd())
            isComplete_ = false;
        // A tab is passed on even if it isn't wholly inside; its leader then picks the units that
        // touch the clip.
        return tab;
    }

    bool isInClip(float x) const
    {
        const TpxBox ink = line_.getGlyphBounds(info_.glyphIndex, false);
        return x + ink.x0 <= request_.clipX1 && x + ink.x1 >= request_.clipX0;
    }

    void drawGlyph(float x)
    {
        const float y
            = line_.getGlyphOffsetY(info_.glyphIndex) + MeasurementToPoints(info_.baseline);
        if (xqTextEmbed* object = line_.getObjectAt(info_.displayIndex)) {
            isPlain_ = false;
            if (!object->isKindOf(xqTextDispFiller::classId))
                return drawObject(*object, x, y);
            if (const xqTextDispTab* tab = line_.getTabAt(info_.displayIndex);
                tab && tab->hasVisibleLeader()) {
                writer_.yieldDriver();
                DrawLeader(line_, request_, info_.glyphIndex, *tab);
            }
            if (line_.getLegacy().has(LineLegacy::oldestLayout))
                return;
        }
        if (info_.glyphId == xqTextDispGlyph::empty || !glyphs_.getState().font)
            return;

        const xqTextDispGlyph& glyph = line_.getGlyph(info_.glyphIndex);
        // The first moved glyph ends plain drawing for the rest of the line; what was gathered
        // until then goes out by itself.
        if ((glyph.followsWidenedSpace || glyph.isInCombCell) && std::exchange(isPlain_, false))
            writer_.flush();
        writer_.addGlyph(glyphs_.getState(), info_, x, y);
        // In mode 2 the space closes its word: "to be or" goes out in three parts, the first two
        // with their space.
        if (isPlain_ && request_.context.whiteSpaceMode == 2 && line_.isSpace(info_.displayIndex))
            writer_.flush();
    }

    void drawObject(xqTextEmbed& object, float x, float y)
    {
        writer_.yieldDriver();
        xqGfxDriver& driver = *request_.driver;
        driver.pushOrigin(true,
            line_.toFrame(xqMeasurePoint{
                PointsToMeasurement(x), line_.getObjectTop(object, PointsToMeasurement(y))}));
        const AtEnd pop([&] { driver.popOrigin(); });
        object.draw(request_.context.env);
    }

    const xqTextDispLine& line_;
    const xqTextDrawRequest& request_;
    xqTextDispGlyphRunIterator glyphs_;
    xqTextDispRunWriter writer_;
    xqTextDispGlyphInfo info_;
    bool isPlain_; // so far: no glyph has been moved, and no object met
    bool isComplete_ = true;
};

}

bool DrawLine(const xqTextDispLine& line, xqTextDrawRequest& request)
{
    if (line.getGlyphCount() == 0)
        return true;
    // For a leader's text the driver is told nothing, so it stays with the text of the tab's line.
    if (!request.leaderTextIndex) {
        if (line.flags.startsParagraph && !line.flags.startsText)
            request.driver->beginParagraph();
        request.driver->setRunText(line.getSourceText());
    }
    // The glyph iterator reads these measures through the request, so they must be set before run.
    request.setLineMetrics(line);
    return LineDrawing(line, request).run();
}
