/*
 * Shapes a run without layout tables: it forms ligatures, picks joining forms, asks the client for
 * kerning and places marks over or under their bases. Substitutions go through the strike buffer
 * and are recorded in the edit log, which later maps feature ranges to the new glyph positions and
 * marks to the characters of their cluster. Each substitution must therefore keep the log, the
 * strikes and the engine's run count in step. Mark placement reads glyph boxes in ems, scales them
 * to the run and writes the offsets into the strikes.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/log/replay.h"
#include "forms/engine/shaping/fonts/font_access.h"

#include <cmath>

namespace shaping {

// Works through the ranges in their order and, after each feature that edited the run, moves all
// of them to the new glyph positions. So a later feature sees the glyphs that an earlier one left,
// and the caller gets ranges that fit the final run.
FeatureRangeList FenlixFont::applyFallbackFeatures(FenlixImpl& engine, const FeatureRangeList& all,
    EditLog& log, const std::function<bool(SupportQuery)>& isWanted)
{
    FeatureRangeList ranges = all.clampedTo(engine.runFirst, engine.runEnd() - 1);
    for (std::size_t done = 0; done < ranges.size();) {
        // The range is copied out, because the list is rebuilt further down.
        const auto [tag, value, first, last] = ranges[done++];
        // Version and run count are taken before the edit; remapping needs both to know what the
        // old positions meant.
        const int version = log.version();
        const int count = engine.runCount;
        if (tag == "ccmp"_tag && isWanted(SupportQuery::composition))
            applyComposition(engine, log, first, last);
        else if (tag == "rlig"_tag && isWanted(SupportQuery::requiredLigatures))
            applyLigatures(LigatureMode::required, engine, log, first, last);
        else if (tag == "liga"_tag && isWanted(SupportQuery::standardLigatures))
            applyLigatures(LigatureMode::standard, engine, log, first, last);
        else if (tag == "dlig"_tag && isWanted(SupportQuery::discretionaryLigatures))
            applyLigatures(LigatureMode::discretionary, engine, log, first, last);
        if (log.version() == version)
            continue;
        // Finished and pending ranges are remapped apart, so that the place to go on from is known
        // even if remapping changes the length of either list.
        FeatureRangeList later(ranges.begin() + done, ranges.end());
        ranges.resize(done);
        remapFeatureRanges(ranges, log, version, engine.runFirst, count);
        remapFeatureRanges(later, log, version, engine.runFirst, count);
        done = ranges.size();
        ranges.insert(ranges.end(), later.begin(), later.end());
    }
    return ranges;
}

void FenlixFont::applyFeatures(FenlixImpl& engine, const FeatureRangeList& ranges, EditLog& log)
{
    applyFallbackFeatures(engine, ranges, log, [](SupportQuery) { return true; });
}

// Replaces glyph sequences between first and last by ligatures, from left to right. At each
// position the entries are tried in the order of the set, and the first match wins, so a longer
// ligature must stand before a shorter one that it begins with.
void FenlixFont::applyLigatures(
    LigatureMode mode, FenlixImpl& engine, EditLog& log, int first, int last)
{
    const LigatureSet* set = findLigatureSet(mode, engine.run.script, engine.run.language);
    if (!set)
        return;
    StrikeBuffer& strikes = engine.strikes;
    std::vector<int> positions;
    int marks = 0;
    const auto matches = [&](const LigatureEntry& entry, int position) {
        positions.assign(1, position);
        marks = 0;
        // The first component is matched already, by the lookup that gave the entry.
        for (const GlyphID component : std::span(entry.components).subspan(1)) {
            ++position;
            while (entry.skipsMarks && position <= last && isMark(strikes.at(position).glyph))
                ++position;
            if (position > last || strikes.at(position).glyph != component)
                return false;
            // Counts the marks that end the sequence: a base with two marks gives 2, while a mark
            // followed by a base gives 0.
            marks = isMark(component) ? marks + 1 : 0;
            positions.push_back(position);
        }
        return true;
    };
    // Compares the characters covered from the first component to the last with the number of
    // components. With two components a distance of 1 passes, and one of 2 means that something
    // else lies between.
    const auto spansOtherCharacters = [&] {
        return log.MapGlyphToChar({positions.back(), 100}).index
            - log.MapGlyphToChar({positions.front(), 0}).index
            >= std::ssize(positions);
    };
    for (int position = first; position < last; ++position) {
        // A cheap test that spares most positions the search. A mark must pass, since an entry may
        // skip it to reach its second component.
        if (const FenlixStrike& next = strikes.at(position + 1);
            !set->mayHaveSecond(next.glyph) && !isMark(next.glyph))
            continue;
        for (const LigatureEntry& entry : set->startingWith(strikes.at(position).glyph)) {
            if (!matches(entry, position))
                continue;
            // Gives up on this position altogether, without trying the entries that follow.
            if (isMark(entry.glyph) && spansOtherCharacters())
                break;
            // The log takes the component positions as they are before the strikes change, so
            // recording has to come first.
            log.RecordLigatureStart();
            for (const int component : positions)
                log.RecordLigatureComponent(component);
            log.RecordLigatureEnd(marks);
            strikes.ligateIndexed(0, positions, entry.glyph);
            const int removed = static_cast<int>(positions.size()) - 1;
            // Three components leave one glyph, so an end at 9 moves to 7 and a run of 6 shrinks
            // to 4. Without this the loop would read on into the next run.
            last -= removed;
            engine.runCount -= removed;
            break;
        }
    }
    strikes.closeGap();
}

// True says that the letter has synthetic forms, even if the wanted one is missing and the glyph
// stays. The caller then leaves the glyph's own forms alone. One index serves for strikes and
// characters, so they must still match one to one.
bool FenlixFont::applySyntheticForm(FenlixImpl& engine, int index, JoiningForm form)
{
    FenlixStrike& strike = engine.strikes.at(index);
    const GlyphForms* forms = strike.glyphFlags & hasSyntheticForms
        ? getSyntheticForms(engine.chars.at(index).code)
        : nullptr;
    if (forms && form <= JoiningForm::final && (*forms)[form] != noGlyph)
        strike.glyph = (*forms)[form];
    return forms;
}

void FenlixFont::applyJoiningForms(FenlixImpl& engine)
{
    for (int i = engine.runFirst; i < engine.runEnd(); ++i) {
        // The joining forms are counted from the start of the run, the strikes from the start of
        // the buffer.
        const JoiningForm form = engine.joiningForms[i - engine.runFirst];
        if (form == JoiningForm::none || form > JoiningForm::final
            || applySyntheticForm(engine, i, form))
            continue;
        GlyphID& glyph = engine.strikes.at(i).glyph;
        if (const GlyphID shaped = GetGlyphInfo(glyph).forms[form]; shaped != noGlyph)
            glyph = shaped;
    }
}

Offset FenlixFont::askClientKerning(FenlixImpl& engine, int left, int right, const RunInfo& run)
{
    // The pair may cross a change of style, so the left glyph gives the style it ends in and the
    // right one the style it starts in.
    const FenlixStrike& first = engine.strikes.at(left);
    const FenlixStrike& second = engine.strikes.at(right);
    return engine.client().kernPair(first.endStyle, first.glyph, second.runInfo.style, second.glyph,
        run.isRightToLeft(), fontID_);
}

// Kerning is kept on the right glyph of a pair. Marks are stepped over: in A, mark, V the mark
// gets no extra advance and V gets the kerning of A with V. The first glyph of the run is left
// untouched, as its left neighbour is outside.
void FenlixFont::applyKerning(FenlixImpl& engine, const FenlixGlyphRun& run, int)
{
    std::optional<int> previous;
    for (int i = run.first; i < run.end(); ++i) {
        if (isMark(engine.strikes.at(i).glyph)) {
            if (i > run.first)
                engine.line.setExtraAdvance(i, {});
            continue;
        }
        if (previous)
            engine.line.setExtraAdvance(i, askClientKerning(engine, *previous, i, run.runInfo));
        previous = i;
    }
}

bool FenlixFont::leavesMarksAlone(FenlixImpl& engine, std::uint32_t flags)
{
    return !(flags & placeMarks)
        || (flags & unlessFontPlaces
            && queryScriptSupport(engine.run.script, SupportQuery::marks) == Support::openType);
}

// The mark itself when it begins its cluster; nothing when the base lies before the run.
std::optional<FenlixFont::MarkBase> FenlixFont::findMarkBase(FenlixImpl& engine, int mark)
{
    const EditLog& log = engine.editLog;
    const int character = log.MapGlyphToChar({mark, 0}, engine.lineVersion).index;
    const Cluster* cluster = engine.getClusterLog().findCluster(character);
    // Covers both a missing cluster and a mark that begins one; placeMark then gives a zero
    // offset.
    if (!cluster || cluster->start == character)
        return MarkBase{mark, mark, 0, 100};
    const GlyphPosition start = log.MapCharToGlyph({cluster->start, 0}, engine.lineVersion);
    const GlyphPosition end = log.MapCharToGlyph({cluster->start, 100}, engine.lineVersion);
    if (start.index < engine.runFirst || start.index >= mark)
        return std::nullopt;
    // The base must end before the mark. The percentages matter when the cluster owns only a part
    // of a ligature.
    MarkBase base{start.index, std::clamp(end.index, start.index, mark - 1), start.percentage,
        end.percentage};
    // Earlier marks at the end don't count as base: glyphs 3 to 5 with a mark at 5 become 3 to 4.
    // The glyph now at the end counts in full.
    for (; base.last > base.first && isMark(engine.strikes.at(base.last).glyph); --base.last)
        base.endPercent = 100;
    for (; base.first < base.last && engine.strikes.at(base.first).glyph == kashidaGlyph_;
         ++base.first)
        base.startPercent = 0;
    return base;
}

// Sets the offsets of the run's marks and clears those of other glyphs. What depends on the style
// is worked out again only when the style changes, while isAttached carries over from mark to mark
// through the whole run.
void FenlixFont::positionMarks(FenlixImpl& engine)
{
    constexpr MarkGaps gapRows[] = {{0.2f, 0.5f}, {0.2f, 0.4f}, {0.15f, 0.3f}, {0.1f, 0.2f}};
    std::optional<Style> style;
    bool leavesAlone = false;
    std::optional<MarkGaps> gaps;
    bool isAttached = false;
    for (int i = engine.runFirst; i < engine.runEnd(); ++i) {
        FenlixStrike& strike = engine.strikes.at(i);
        if (!isMark(strike.glyph)) {
            strike.xOffset = strike.yOffset = 0;
            continue;
        }
        if (style != strike.runInfo.style) {
            style = strike.runInfo.style;
            const std::uint32_t flags = engine.getPlacementFlags(*style);
            leavesAlone = leavesMarksAlone(engine, flags);
            const MarkGaps row = gapRows[flags & markGapRow];
            gaps.reset();
            // Row 0 never moves a mark vertically. Row 1 at a run height of 20 gives a gap of 4
            // and a reach of 8.
            if (flags & markGapRow && engine.currentScript->getFlags().movesMarksVertically)
                gaps = {row.gap * engine.runSize.y, row.reach * engine.runSize.y};
        }
        const auto base = leavesAlone ? std::nullopt : findMarkBase(engine, i);
        if (const auto offset
            = base ? placeMark(engine, i, *base, gaps, isAttached) : std::nullopt) {
            strike.xOffset = offset->x;
            strike.yOffset = offset->y;
        }
    }
}

GlyphBox FenlixFont::scaledBox(FenlixImpl& engine, int index, float scale)
{
    const GlyphBox& box = getGlyphBox(engine.strikes.at(index).glyph);
    const PointSize size{engine.runSize.x * scale, engine.runSize.y * scale};
    return {box.xMin * size.x, box.yMin * size.y, box.xMax * size.x, box.yMax * size.y};
}

GlyphBox FenlixFont::baseEdges(FenlixImpl& engine, int mark, MarkBase base)
{
    // A right-to-left mark is drawn at the left edge of its base, whose parts count from the right.
    const bool isReversed = engine.run.isRightToLeft();
    // Offsets count from where the mark would be drawn unmoved; left to right, that is the end of
    // the glyph before it.
    const float origin = isReversed ? engine.positionInGlyph(base.first, 0)
                                    : engine.positionInGlyph(mark - 1, 100);
    // Right to left the parts are mirrored: the first half of a ligature, 0 to 50, lies at 50 to
    // 100 from the left.
    const int left = isReversed ? 100 - base.endPercent : base.startPercent;
    const int right = isReversed ? 100 - base.startPercent : base.endPercent;
    return {.xMin = engine.positionInGlyph(base.first, left) - origin,
        .xMax = engine.positionAfterGlyphPart(base.last, right) - origin};
}

// The vertical move that leaves a gap between mark and base. A mark that was drawn further off than
// that keeps some of its distance.
float FenlixFont::clearBase(
    const GlyphBox& base, const GlyphBox& mark, bool isAbove, float axis, MarkGaps gaps)
{
    // Vertical measures grow downwards, so moving away from the base means a negative shift above
    // and a positive one below.
    const float outwards = isAbove ? -1 : 1;
    const float baseEdge = isAbove ? base.yMin : base.yMax;
    const float markEdge = isAbove ? mark.yMax : mark.yMin;
    const float shift = baseEdge + outwards * gaps.gap - markEdge;
    const float divisor = markEdge - axis - outwards * gaps.gap;
    // A mark that is too close is pushed out to the gap. The test on the divisor keeps the blend
    // from dividing by almost zero.
    if (outwards * shift >= 0 || std::abs(divisor) < 1e-6f)
        return shift;
    // Take a base top of -10, a mark bottom of -22, axis 0, gap 2 and reach 5. The blend is -10 /
    // -20 = 0.5, the shifts 10 and 7 mix to 8.5, and the mark ends at -13.5, between -12 and -15.
    const float blend = (baseEdge - axis) / divisor;
    return shift * blend + (baseEdge + outwards * gaps.reach - markEdge) * (1 - blend);
}

std::optional<Offset> FenlixFont::placeMark(
    FenlixImpl& engine, int mark, MarkBase base, std::optional<MarkGaps> gaps, bool& isAttached)
{
    if (base.first == mark)
        return Offset();
    const FenlixStrike& strike = engine.strikes.at(mark);
    // Just the mark is scaled by its own size; the base boxes below use the run size as it is.
    const GlyphBox box = scaledBox(engine, mark, strike.runInfo.sizeScale);
    const auto horizontal = [&]() -> float {
        // A kerning value from the font for this pair goes before the script's rule. It is in ems,
        // hence the run size.
        if (const auto offset = getFontAccess().getPairKerning(
                fontInstance_, engine.strikes.at(base.last).glyph, strike.glyph))
            return -*offset * engine.runSize.x;
        const GlyphBox edges = baseEdges(engine, mark, base);
        const char32_t baseCode = engine.chars.at(base.first).code;
        const char32_t markCode = engine.chars.at(mark).code;
        switch (engine.currentScript->getMarkPlacement(baseCode, markCode)) {
        case MarkPlacement::centred:
            // With a base from 0 to 10 and a mark box from 1 to 5 this gives 2, so the mark lies
            // from 3 to 7.
            return (edges.xMin + edges.xMax - box.xMax - box.xMin) / 2;
        case MarkPlacement::leftOfBase:
            return edges.xMin - box.xMax;
        case MarkPlacement::atLeftEdge:
            return edges.xMin - box.xMin;
        case MarkPlacement::atRightEdge:
            return edges.xMax - box.xMax;
        case MarkPlacement::rightOfBase:
            return edges.xMax - box.xMin;
        case MarkPlacement::centredOnPen:
            return -(box.xMax + box.xMin) / 2;
        case MarkPlacement::custom:
            // The script does the placing here and hands back the state for the next mark, so the
            // offset stays 0.
            isAttached = engine.currentScript->placeMarkCustom(baseCode, markCode, isAttached);
            return 0;
        default:
            return 0;
        }
    };
    if (!gaps)
        return Offset{horizontal(), 0};

    GlyphBox letter = scaledBox(engine, base.first);
    // Of two base glyphs the higher top and the higher bottom count. For a longer base just the
    // first glyph is measured.
    if (base.last == base.first + 1) {
        const GlyphBox second = scaledBox(engine, base.last);
        letter.yMin = std::min(letter.yMin, second.yMin);
        letter.yMax = std::min(letter.yMax, second.yMax);
    }
    const bool isCursive
        = engine.run.script == ScriptCode::arabic || engine.run.script == ScriptCode::syriac;
    // Compares the middles, doubled on both sides. The larger sum lies lower, so a lower letter
    // means a mark above.
    const bool isAbove = letter.yMin + letter.yMax > box.yMin + box.yMax;
    return Offset{horizontal(),
        clearBase(letter, box, isAbove, isCursive ? kashidaTop_ * engine.runSize.y : 0, *gaps)};
}

}
