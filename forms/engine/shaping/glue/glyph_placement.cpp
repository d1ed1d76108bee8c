/*
 * Copies the strikes that the engine has made of a line into the line's own glyphs, with
 * placements for those that are drawn off their places and clusters that tie glyphs to characters.
 * A placer first clears the line and traces each strike to its characters, then appends one glyph
 * per strike in order, so a strike, its source and its glyph share one index. Extra spacing comes
 * last, since it needs each glyph's neighbour. Logical order treats the line as one span; visual
 * order first has the engine build spans by direction.
 */
#include "forms/engine/shaping/glue/glyph_placement.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/glue/glyph_sources.h"
#include "forms/engine/text/display/line/line_base.h"
#include "forms/engine/text/display/line/tab.h"

namespace shaping {

namespace {

class GlyphPlacer {
public:
    // The trace reads the edit log as it is now, so whatever adds to the log has to happen before
    // a placer is made. Clusters are needed once an edit other than a single replacement may have
    // broken the match of one character to one glyph.
    GlyphPlacer(FenlixImpl& engine, xqTextDispLineBase& line)
        : strikes_(engine.strikes)
        , line_(line)
        , sources_(TraceGlyphSources(engine.getEditLog(), line.getContent().characters))
        , makesClusters_(line.flags.hasClusters || !engine.getEditLog().hasOnlySingles(0))
    {
        line.clearGlyphs();
        line.getContent().glyphs.reserve(strikes_.getCount());
    }

    // The span's last glyph ends at `end`, and all are drawn `shift` away from their places.
    void placeSpan(int first, int count, bool rightToLeft, float end, float shift)
    {
        // A glyph ends where the next strike begins: strikes at 0, 5 and 9 with an `end` of 12 get
        // widths of 5, 4 and 3. The spans must be placed in the order of their strikes, without
        // gaps, as glyphs are only ever appended.
        for (int index = first; index < first + count; ++index)
            placeGlyph(index, rightToLeft,
                index + 1 < first + count ? strikes_.xAt(index + 1) : end, shift);
    }

    float getTabWidths() const { return tabWidths_; }
    // Gives what the line has grown by.
    float applyExtraSpacing();

private:
    void placeGlyph(int index, bool rightToLeft, float end, float shift);
    bool standsForSeveral(const xqGfxIndexSet& characters) const;

    const StrikeBuffer& strikes_;
    xqTextDispLineBase& line_;
    const RecordBuffer<GlyphSource> sources_;
    const bool makesClusters_;
    float tabWidths_ = 0; // so far, of the tabs whose widths the engine doesn't know
};

bool GlyphPlacer::standsForSeveral(const xqGfxIndexSet& characters) const
{
    // Asks about text that was already several to one before shaping. A glyph with more than one
    // character is told by its cluster instead, and without an uneven map the lookup is spared.
    if (!line_.flags.hasUnevenMap || characters.first() != characters.last())
        return false;
    const xqTextDispPosnItem* item = line_.getMapItemAt(characters.first());
    return item && GetMapKind(*item) == xqTextMapKind::manyToOne;
}

void GlyphPlacer::placeGlyph(int index, bool rightToLeft, float end, float shift)
{
    const FenlixStrike& strike = strikes_.at(index);
    const GlyphSource& source = sources_.at(index);
    const std::size_t character = source.characters.first();
    xqTextDispGlyph glyph{
        .id = strike.glyph,
        .x0 = strike.x + tabWidths_,
        // A mark would leave its base.
        .extraSpacing = strike.isMark()
            ? 0
            : GetLengthInPoints(line_.getAttrAt(character), xqTextAttr::ExtraSpacing),
        .isRightToLeft = rightToLeft,
        .isOneOfSeveral = source.isOneOfSeveral,
        .standsForSeveral = standsForSeveral(source.characters),
    };
    const xqTextDispFiller* filler = line_.getTabOrAlignAt(character);
    const bool isTrailingTab
        = filler && filler->isKindOf(xqTextDispTab::classId) && filler->isAtLineEnd();
    // Puts the tab's own width in place of the engine's. If the tab is 36 points wide and the
    // engine gave it 10, the sum grows by 26. The glyph's x0 has the old sum and x1 gets the new
    // one, so the tab becomes 36 wide and what follows moves by 26.
    if (isTrailingTab)
        tabWidths_ += MeasurementToPoints(filler->getWidth()) - (end - strike.x);
    glyph.x1 = end + tabWidths_;
    line_.appendGlyph(glyph);

    const xqTextDispGlyphPlacement placement{
        .xOffset = shift + strike.xOffset,
        .yOffset = strike.y + strike.yOffset,
        .adjustedWidth = isTrailingTab ? 0 : glyph.getAdvance(),
        .naturalWidth = rightToLeft ? strike.advanceAdjust : 0,
        .groupId = source.group,
    };
    // Most plain glyphs need no placement, so one is made only when it says something. The
    // adjusted width alone isn't a reason, as it follows from x0 and x1.
    if (placement.xOffset != 0 || placement.yOffset != 0 || placement.naturalWidth != 0
        || placement.groupId != 0)
        line_.ensurePlacement(index) = placement;
    if (makesClusters_)
        line_.addCluster({source.characters, {static_cast<std::size_t>(index), 1}});
}

// The room lies before a glyph in the order of reading, and not at the edge of the line.
float GlyphPlacer::applyExtraSpacing()
{
    std::vector<xqTextDispGlyph>& glyphs = line_.getContent().glyphs;
    float shift = 0;
    // Before means on the left for a left-to-right glyph and on the right for a right-to-left one.
    // The gap after a glyph thus gets its own room if it runs right to left, and the next one's if
    // that runs left to right.
    for (std::size_t index = 0; index < glyphs.size(); ++index) {
        xqTextDispGlyph& glyph = glyphs[index];
        float room = 0;
        if (index + 1 < glyphs.size()) {
            const xqTextDispGlyph& next = glyphs[index + 1];
            room = (glyph.isRightToLeft ? glyph.extraSpacing : 0)
                + (next.isRightToLeft ? 0 : next.extraSpacing);
        }
        // x0 moves by the room so far and x1 also by the new room. Three left-to-right glyphs 10
        // wide with spacing 2 end up at 0 to 12, 12 to 24 and 24 to 34, and the result is 4.
        glyph.x0 += shift;
        glyph.x1 += shift += room;
        if (room != 0 && (glyph.isRightToLeft || line_.getPlacement(index))) {
            xqTextDispGlyphPlacement& placement = line_.ensurePlacement(index);
            placement.adjustedWidth = glyph.getAdvance();
            placement.naturalWidth += room;
        }
    }
    return shift;
}

// A right-to-left line that is too long sticks out on the left. Its trailing white space does so
// anyway.
float findVisualStart(const xqTextDispLineBase& line)
{
    // With room for 100 and a width of 120 without trailing space, the line starts at -20. A room
    // of 0 sets no limit, and the start stays 0.
    const float room = line.getWrapperValue(), width = line.getWidth() - line.getTrailingWidth();
    return line.flags.isRightToLeft && line.displayOptions == 0 && room != 0 && width > room
        ? room - width
        : 0;
}

}

void PlaceInLogicalOrder(FenlixImpl& engine, xqTextDispLineBase& line)
{
    GlyphPlacer placer(engine, line);
    placer.placeSpan(0, engine.getStrikeCount(), false, engine.strikes.widthWithoutTrailing(), 0);
    line.setWidth(engine.getWidth() + placer.applyExtraSpacing());
}

void PlaceInVisualOrder(FenlixImpl& engine, xqTextDispLineBase& line)
{
    // Must come before the placer, which traces the edit log in its constructor, because building
    // the spans adds to that log.
    engine.buildSpans(true);
    GlyphPlacer placer(engine, line);
    // The spans lie side by side by now.
    const float shift
        = findVisualStart(line) - (engine.getStrikeCount() > 0 ? engine.strikes.xAt(0) : 0);
    for (const FenlixGlyphRun& span : engine.getSpans())
        placer.placeSpan(span.first, span.count, span.runInfo.isRightToLeft(),
            engine.strikes.xAt(span.end()), shift);
    // The tab widths are complete only after all spans have been placed. The spacing is applied
    // once, as a second call would move the glyphs again.
    line.setWidth(engine.getWidth() + placer.getTabWidths() + placer.applyExtraSpacing());
    // The tabs that were widened stand at the end of the line, so their growth counts as trailing
    // too.
    line.setTrailingWidth(engine.getTrailing() + placer.getTabWidths());
}

}
