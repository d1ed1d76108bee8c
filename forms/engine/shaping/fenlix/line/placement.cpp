/*
 * Turns a line's glyphs into positions, of which a whole pass keeps two sets: `x` is where a glyph
 * stands, and `xLogical` is where spacing and alignment want it. placeGlyphs() takes the runs in
 * turn with a Pen that carries the sums; in a run the natural advances come first, then slant,
 * spacing and kerning into the next run. Moves that carry the following glyphs along are gathered
 * in `extraAdvances_` and applied in one sweep after the runs. A whole pass goes on to tabs and
 * the sharing out of room, while a partial one starts from the `xLogical` of its first glyph.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/line/enclosing_signs.h"
#include "forms/engine/shaping/fonts/font_access.h"

#include <cmath>
#include <numbers>

namespace shaping {

// The running sums of one pass. In a paragraph with a method `plain` leads to `xLogical` and
// `justified` to `x`, so they drift apart by the letter space that joined letters can't take.
struct FenlixLine::Pen {
    bool isWhole;
    VisualEnds ends;
    float natural; // behind the glyphs so far, at their own advances
    // What spacing has added to that: between all glyphs, and between those that aren't joined.
    float plain = 0;
    float justified = 0;
    float pendingLetterSpace = 0; // behind the last base, which its marks don't get
    // 0 stands for none, so a break at the first glyph counts for nothing.
    int lastWordBreak = 0;
};

FenlixLine::FenlixLine(FenlixImpl& engine)
    : engine_(engine)
    , strikes_(engine.strikes)
    , paragraph_(engine.paragraph)
{
}

// The scale is that of the engine's current run, so the glyph's run has to be the selected one.
// placeGlyphs() clears the list when it begins, and a move noted before that is lost.
void FenlixLine::addExtraAdvance(int index, Offset distance)
{
    extraAdvances_[index].x += distance.x * engine_.run.sizeScale;
    extraAdvances_[index].y += distance.y * engine_.run.sizeScale;
}

void FenlixLine::setExtraAdvance(int index, Offset distance)
{
    extraAdvances_[index] = {};
    addExtraAdvance(index, distance);
}

// Keeps the result for one style. The reference is to a member, which the next call for another
// style overwrites.
const FenlixLine::StyleSpacing& FenlixLine::computeStyleSpacing(Style style)
{
    if (spacingStyle_ == style)
        return styleSpacing_;
    spacingStyle_ = style;
    const ParagraphSpacing& spacing = paragraph_.spacing;
    const float size = engine_.runSize.x;
    const float space
        = engine_.askSpaceWidth().value_or(engine_.currentFont->getSpaceAdvance() * size);
    // A setting of 50 at size 12 with a space of 3 gives 0.15, or 0.6 if the setting is absolute.
    // The client's tracking is a part of the size and comes on top.
    const float letterSpace
        = spacing.trackingSetting / 1000 * (spacing.trackingAbsolute ? size : space)
        + engine_.client().getTracking(style) * size;
    return styleSpacing_
        = {letterSpace, space * spacing.wordSpaceDesired, space * spacing.wordSpaceMin};
}

// Marks are passed over because they don't end a join. The end of the line answers like an
// unjoined glyph.
GlyphProps FenlixLine::nextClusterProps(int index) const
{
    for (++index; index < strikes_.getCount(); ++index) {
        if (strikes_.at(index).glyphProps != GlyphProps::mark)
            return strikes_.at(index).glyphProps;
    }
    return GlyphProps::none;
}

// Finds the glyphs at the visible edges, which aren't the first and last in the text where a run
// at the edge goes against the paragraph. An empty stretch gives `nowhere` twice.
FenlixLine::VisualEnds FenlixLine::visualEnds(int first, int end) const
{
    if (first >= end)
        return {};
    const auto runsAgainst
        = [&](int i) { return strikes_.at(i).runInfo.isRightToLeft() != paragraph_.rightToLeft; };
    // With glyphs 0 to 2 right-to-left in a left-to-right paragraph, this stops at 2, which is
    // seen furthest left.
    int start = first;
    while (runsAgainst(start) && start + 1 < end && runsAgainst(start + 1))
        ++start;
    int finish = end - 1;
    while (runsAgainst(finish) && finish > first && runsAgainst(finish - 1))
        --finish;
    // A mark gives way to its base, as the edge of the line is measured at a base.
    for (int* index : {&start, &finish}) {
        while (*index > first && strikes_.at(*index).isMark())
            --*index;
    }
    return paragraph_.rightToLeft ? VisualEnds{finish, start} : VisualEnds{start, finish};
}

LineAlignment FenlixLine::effectiveAlignment() const
{
    return lastLine_ ? paragraph_.lastLineAlignment : paragraph_.alignment;
}

// Each step raises `trailingCount_`, which lowers visibleCount(), so the loop works backwards and
// stops at the first glyph that isn't blank. A line of blanks hangs as a whole.
void FenlixLine::markHangingGlyphs()
{
    trailingCount_ = 0;
    for (;
         paragraph_.hangTrailing && visibleCount() > 0 && strikes_.at(visibleCount() - 1).isBlank();
         ++trailingCount_)
        strikes_.at(visibleCount() - 1).glyphFlags |= hangingGlyph;
}

void FenlixLine::takeSideBearings(VisualEnds ends)
{
    startSideBearing_ = 0;
    if (ends.left == nowhere)
        return;
    // From here `left` means the side where the line starts.
    if (paragraph_.rightToLeft)
        std::swap(ends.left, ends.right);
    startSideBearing_ = engine_.getSideBearing(ends.left, true);
    // The measure itself is shortened, so that later steps fit the line between the bearings. 0
    // means no measure and has to stay 0.
    if (paragraph_.measure != 0)
        paragraph_.measure -= startSideBearing_ + engine_.getSideBearing(ends.right, false);
}

// The hanging glyphs must be known before the ends are sought, and the ends before letter space is
// given out. A partial pass relies on the `trailingCount_` of an earlier whole one.
void FenlixLine::placeGlyphs(bool whole, int from)
{
    if (whole)
        markHangingGlyphs();
    Pen pen{whole, visualEnds(0, visibleCount()), whole ? 0 : strikes_.xLogicalAt(from)};
    if (whole && paragraph_.hasMethod())
        takeSideBearings(pen.ends);
    // One entry more than there are glyphs, so that a move behind the last glyph can be noted;
    // applyExtraAdvances() doesn't read it.
    extraAdvances_.assign(strikes_.getCount() + 1, {});

    engine_.rangeIndex.build(engine_.featureRanges);
    engine_.setGlyphCursor(from);
    while (const auto run = engine_.nextGlyphRun(splitAtScripts | splitAtStyles)) {
        engine_.selectRun(*run);
        // A style's spacing depends on the font, which differs between its runs.
        spacingStyle_.reset();
        // These glyphs have their places within the segment already, and move together.
        if (run->segment != noSegment) {
            placeShapedSegment(*run, pen);
            continue;
        }
        prepareRun(*run);
        const auto aux
            = engine_.queryClientAttribute<float>("CORE"_tag, "alis"_tag, run->runInfo.style, NAN);
        // A NaN fails both comparisons, and the bounds keep the cast to int in range and not below
        // 0.
        const bool isScaled = aux && *aux > -1 && *aux < 1e9f;
        pen.natural = engine_.advanceGlyphs(strikes_, run->first, run->count, pen.natural,
            isScaled ? std::optional(static_cast<int>(*aux)) : std::nullopt);
        slantRun(*run, pen);
        spaceRun(*run, pen);
        kernOverRuns(*run);
    }
    // Both kernings just add to `extraAdvances_`, so they have to run before applyExtraAdvances()
    // sums it up.
    applyMarkerKerning();
    applyExtraKerning(from);
    strikes_.width = pen.natural + (paragraph_.hasMethod() ? pen.justified : pen.plain)
        + applyExtraAdvances(whole, from);

    int lastTab = nowhere;
    if (whole) {
        strikes_.xLogicalEnd = strikes_.width;
        // The width of the hanging glyphs, from the first of them to the end.
        strikes_.trailing = strikes_.width - strikes_.xAt(visibleCount());
        alignOffset_ = 0;
        if (paragraph_.hasMethod())
            lastTab = applyTabs();
    }
    layoutSanahSigns(engine_);
    layoutAyahSigns(engine_);
    // A line with no break behind its last tab has nothing to stretch, so it counts as a last
    // line. This must be set before distributeRoom(), which asks for the alignment.
    lastLine_ = pen.lastWordBreak < 1 || pen.lastWordBreak < lastTab;
    if (whole && paragraph_.hasMethod())
        distributeRoom(lastTab);
}

void FenlixLine::prepareRun(const FenlixGlyphRun& run)
{
    const FenlixFont& font = *engine_.currentFont;
    for (int i = run.first; i < run.end(); ++i) {
        FenlixStrike& strike = strikes_.at(i);
        // slantRun() and spaceRun() add to this, so a second placement would count the first one
        // again.
        strike.advanceAdjust = 0;
        strike.lineExtras = {};
        if (FenlixFont::isFakedGlyph(strike.glyph))
            strike.glyph = font.getMissingGlyph();
        // The glyph is drawn as a blank, and its fixed advance of 0 makes spaceRun() give it
        // neither width nor letter space.
        if (strike.glyphFlags & invisibleGlyph) {
            strike.glyph
                = font.getSpaceGlyph() == noGlyph ? font.getMissingGlyph() : font.getSpaceGlyph();
            strike.fixedAdvance = 0;
        }
    }
    engine_.assignMarkKindsOfRun();
}

// On a slanted baseline each glyph needs the width of its turned box.
void FenlixLine::slantRun(const FenlixGlyphRun& run, Pen& pen)
{
    // The client gives degrees, the functions below take radians.
    const float angle
        = engine_.client().getSlant(run.runInfo.style) * std::numbers::pi_v<float> / 180;
    if (angle == 0)
        return;
    const float height = engine_.runSize.y
        * engine_.getFontAccess().getFontMetricsRecord(engine_.currentFont->getFontID())[1];
    float growth = 0;
    for (int i = run.first; i < run.end(); ++i) {
        FenlixStrike& strike = strikes_.at(i);
        // Glyph `i + 1` hasn't been moved yet, and neither has `pen.natural`, so the difference is
        // the unslanted width.
        const float width = (i + 1 < run.end() ? strikes_.at(i + 1).x : pen.natural) - strike.x;
        const float grown
            = std::abs(width * std::cos(angle)) + std::abs(height * std::sin(angle)) - width;
        strike.x += growth;
        // spaceRun() adds the distance to the next glyph, growth included. A glyph 10 wide that
        // grows by 2 has -2 here and 12 added there, which leaves its own 10.
        strike.advanceAdjust -= grown;
        growth += grown;
    }
    pen.natural += growth;
}

float FenlixLine::baselineShift(Style style) const
{
    const ScriptPosition position = engine_.client().getScriptPosition(style);
    if (position == ScriptPosition::normal)
        return 0;
    const bool isRaised = position == ScriptPosition::superscript;
    // Up is negative. At size 12 without an attribute a superscript moves by -3.96.
    return (isRaised ? -engine_.runSize.y : engine_.runSize.y)
        * engine_.queryClientAttribute<float>("CORE"_tag, isRaised ? "spsh"_tag : "sbsh"_tag, style)
              .value_or(0.33f);
}

// Replaces natural advances by those the style wants and keeps the differences in the pen. Hanging
// glyphs get no letter space and don't count as word breaks.
void FenlixLine::spaceRun(const FenlixGlyphRun& run, Pen& pen)
{
    const float shift = baselineShift(run.runInfo.style);
    const bool marksHaveNoAdvance = engine_.currentScript->getFlags().marksHaveNoAdvance;
    const int visible = visibleCount();
    for (int i = run.first; i < run.end(); ++i) {
        FenlixStrike& strike = strikes_.at(i);
        // Positions are still natural from this glyph on, because the loop shifts them one at a
        // time.
        const float natural = (i + 1 < run.end() ? strikes_.at(i + 1).x : pen.natural) - strike.x;
        strike.advanceAdjust += natural;
        if (pen.isWhole)
            strike.xLogical = strike.x + pen.plain;
        strike.x += paragraph_.hasMethod() ? pen.justified : pen.plain;
        strike.y += shift;

        float advance = natural;
        float letterSpace = 0;
        if (strike.isMark()) {
            if (marksHaveNoAdvance)
                strike.advanceAdjust = advance = 0;
            // The pen already stands behind the letter space of the base, and the mark belongs
            // before it.
            strike.x -= pen.pendingLetterSpace;
        } else {
            const StyleSpacing& spacing = computeStyleSpacing(strike.runInfo.style);
            // The glyph's own advance goes into `advanceAdjust`; a space keeps it there even
            // though the pen moves on by the word space.
            if (strike.hasFixedAdvance())
                strike.advanceAdjust = advance = strike.fixedAdvance;
            if (strike.isSpace())
                advance = spacing.wordSpace;
            if (i < visible && (strike.isSpace() || strike.charFlags & breakBefore))
                pen.lastWordBreak = i;
            if (spacing.letterSpace != 0 && strike.takesLetterSpace() && strike.fixedAdvance != 0
                && i < visible && !pen.ends.isOutermost(i, strike))
                letterSpace = spacing.letterSpace;
            // Joined letters would come apart, so their letter space goes into `plain` alone. With
            // advances of 10 and a letter space of 1, the next glyph has `x` 11 if unjoined; if
            // joined it has `x` 10 and `xLogical` 11, and the 1 is left over as room.
            const bool isGap
                = letterSpace != 0 && (strike.isSpace() || nextClusterProps(i) == GlyphProps::none);
            pen.pendingLetterSpace = isGap ? letterSpace : 0;
            pen.justified += pen.pendingLetterSpace;
        }
        pen.plain += advance - natural + letterSpace;
        pen.justified += advance - natural;
    }
}

// Moves a shaped segment as a block to the pen. From a start of 40 to a pen at 52 its glyphs move
// by 12, and as the start moves along, placing it there again moves nothing.
void FenlixLine::placeShapedSegment(const FenlixGlyphRun& run, Pen& pen)
{
    // A segment can come as several runs, and the first has moved the whole of it.
    if (run.first > 0 && strikes_.at(run.first - 1).segment == run.segment)
        return;
    FenlixSegment& segment = engine_.segments[run.segment];
    const float distance = pen.justified + pen.natural - segment.segStart;
    segment.segStart += distance;
    for (int i = run.first; i < std::min(run.first + segment.segCharCount, strikes_.getCount());
         ++i) {
        FenlixStrike& strike = strikes_.at(i);
        strike.x += distance;
        // `x` includes `pen.justified` by now, which is exchanged for `pen.plain`.
        if (pen.isWhole)
            strike.xLogical = strike.x + pen.plain - pen.justified;
        if (strike.glyphKind == GlyphKind::wordSpace && i < visibleCount())
            pen.lastWordBreak = i;
    }
    pen.natural += segment.segWidth;
}

// Decides whether a pair may kern across the border of two runs.
bool FenlixLine::kernsInto(const FenlixGlyphRun& run, const FenlixStrike& next) const
{
    const Style style = run.runInfo.style;
    // An attribute that is set settles the question: a value means yes, an empty one no.
    const auto kerning = engine_.queryClientAttribute<float>("CORE"_tag, "kern"_tag, style);
    if (kerning != unsetAttribute)
        return kerning.has_value();
    const FontID font = engine_.currentFont->getFontID();
    const FontID nextFont
        = engine_.getFontForChoice(next.runInfo.fontChoice, next.runInfo.style).font;
    // Choice 0 serves as the style's own font, to compare fonts and sizes with.
    const Style firstStyle = strikes_.at(run.first).runInfo.style;
    const SizedFont own = engine_.getFontForChoice(0, firstStyle);
    const SizedFont nextOwn = engine_.getFontForChoice(0, next.runInfo.style);
    if (!engine_.client().allowsKerning(firstStyle, font))
        return font == nextFont || (own.font == font && nextOwn.font == nextFont);
    return engine_.client().isSameStyleForFont(style, next.runInfo.style) && font == nextFont
        && own.size == nextOwn.size;
}

// Lengthens its copy of the run to the next base, so that the font sees the pair at the border. A
// run that ends at 8, with marks at 8 and 9 and a base at 10, grows by 3 and reports 2 marks.
void FenlixLine::kernOverRuns(FenlixGlyphRun run)
{
    if (!engine_.leaveOutMarkers(run))
        return;
    const int end = run.end();
    int marks = 0;
    for (int next = end; next < strikes_.getCount(); ++next) {
        const FenlixStrike& strike = strikes_.at(next);
        // Glyphs of another direction level or shaping stage don't form a pair with this run.
        if (strike.runInfo.level != run.runInfo.level
            || engine_.getGlyphStage(next) != engine_.getRunStage(run))
            break;
        if (strike.isMark())
            continue;
        if (kernsInto(run, strike)) {
            marks = next - end;
            run.count += marks + 1;
        }
        break;
    }
    // Kerning needs two glyphs.
    if (run.count > 1)
        engine_.currentFont->applyKerning(engine_, run, marks);
}

void FenlixLine::applyExtraKerning(int from)
{
    std::optional<Style> style;
    float own = 0;
    float carried = 0;
    for (int i = from; i + 1 < strikes_.getCount(); ++i) {
        const FenlixStrike& strike = strikes_.at(i);
        // The attribute is asked for again just where the style changes.
        if (style != strike.runInfo.style) {
            style = strike.runInfo.style;
            const auto kerning
                = engine_.queryClientAttribute<float>("CORE"_tag, "xkrn"_tag, *style);
            if (!kerning)
                return;
            own = *kerning * strike.fontSize;
        }
        // The space goes before the next unjoined glyph and is that of the base before it: 0.05 at
        // size 20 moves the follower by 1. A joined glyph is left where it is, and a mark doesn't
        // change what is carried.
        if (strike.glyphProps == GlyphProps::none)
            extraAdvances_[i].x += carried;
        if (strike.glyphProps != GlyphProps::mark)
            carried = own;
    }
}

// Markers aren't glyphs of the line, so their kerning goes to the glyph of the character behind
// them.
void FenlixLine::applyMarkerKerning()
{
    const auto& markers = engine_.heldMarkers;
    float sum = 0;
    for (int held = 0; held < std::ssize(markers); ++held) {
        if (markers[held].kerning != 0 && held < strikes_.getCount())
            sum += markers[held].kerning
                * engine_.getFontForChoice(0, strikes_.at(held).runInfo.style).size.x;
        // Markers in a row add up until the last of them. With 2 from position 4 and 1 from
        // position 5, the glyph of character 6 moves by 3.
        const int following = markers[held].position + 1;
        if (sum == 0 || (held + 1 < std::ssize(markers) && markers[held + 1].position == following))
            continue;
        const GlyphPosition place
            = engine_.editLog.MapCharToGlyph({following, 0}, engine_.lineVersion);
        const int glyph = place.index + place.percentage / 100;
        // A place inside a glyph, such as the middle of a ligature, can't be moved on its own, so
        // that kerning is dropped. 100 percent means the glyph after.
        if (place.percentage % 100 == 0 && glyph < std::ssize(extraAdvances_))
            addExtraAdvance(glyph, {sum, 0});
        sum = 0;
    }
}

// Gives what they add to the width.
float FenlixLine::applyExtraAdvances(bool whole, int from)
{
    // A move also carries what follows: moves of 0, 1 and 2 shift three glyphs by 0, 1 and 3.
    // Doubles keep rounding errors from piling up over a long line.
    double sumX = 0, sumY = 0;
    for (int i = from; i < strikes_.getCount(); ++i) {
        FenlixStrike& strike = strikes_.at(i);
        // Hanging glyphs follow the text before them, but their own moves must not widen the line.
        if (!paragraph_.hangTrailing || !(strike.glyphFlags & hangingGlyph)) {
            sumX += extraAdvances_[i].x;
            sumY += extraAdvances_[i].y;
        }
        strike.x += static_cast<float>(sumX);
        strike.y += static_cast<float>(sumY);
        if (whole)
            strike.xLogical += static_cast<float>(sumX);
    }
    return static_cast<float>(sumX);
}

// Changes `xLogical` and `alignOffset_` and leaves `x` alone, so the difference between the two
// positions tells the later steps how much to fill or take away.
void FenlixLine::distributeRoom(int lastTab)
{
    // The shares of the room, before the line and behind its last tab: by alignment, direction and
    // tabs.
    constexpr struct {
        float start, tail;
    } shares[4][2][2] = {{{{0, 0}, {0, 0}}, {{1, 0}, {1, 0}}}, {{{1, 0}, {0, 1}}, {{0, 0}, {0, 1}}},
        {{{0.5, 0}, {0, 0.5}}, {{0.5, 0}, {0.5, 0.5}}}, {}};

    const int visible = visibleCount();
    // Without a measure the line is as wide as its visible text, and there is no room to share.
    if (paragraph_.measure <= 0) {
        paragraph_.measure = strikes_.xLogicalAt(visible);
        return;
    }
    const float room = paragraph_.measure - (strikes_.xLogicalAt(visible) - strikes_.xLogicalAt(0));
    int gaps = 0;
    // Stretching starts behind the last tab, since what stands before it is held by the tab stops.
    // Glyphs with a fixed advance don't open a gap.
    for (int i = lastTab + 1; i < visible - 1; ++i)
        gaps += !strikes_.at(i).hasFixedAdvance();
    // A line that is too wide is squeezed whatever its alignment.
    if (gaps > 0 && (effectiveAlignment() == LineAlignment::justified || room < 0)) {
        int passed = 0;
        for (int i = lastTab + 1; i < visible - 1; ++i) {
            // The share grows with the gaps passed: with four visible glyphs and a room of 6, they
            // move by 0, 2, 4 and 6, the last through the shift below, so the line ends at the
            // measure.
            strikes_.at(i).xLogical += room * static_cast<float>(passed) / static_cast<float>(gaps);
            passed += !strikes_.at(i).hasFixedAdvance();
        }
        strikes_.shiftXLogical(visible - 1, room);
        return;
    }
    const auto share
        = shares[static_cast<int>(effectiveAlignment())][paragraph_.rightToLeft][lastTab >= 0];
    // Centred from left to right with a room of 40, a line without tabs gets an `alignOffset_` of
    // 20; with a tab, the text behind the last one moves by 20 instead.
    strikes_.shiftXLogical(lastTab + 1, share.tail * room);
    alignOffset_ = share.start * room;
}

}
