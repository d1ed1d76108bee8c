/*
 * Widens Arabic text to fill a line, by inserting kashidas, putting in wider alternates or asking
 * segments to shape themselves again. Joins are picked from the end of the stretch, at most one in
 * a word for a join class, and weighed against the room between `xLogical` and `x`. Glyph changes
 * are tried on the live strikes beside a saved copy; what doesn't fit is cut from
 * `stretchRanges_`, the copy is restored and the rest tried again. Insertions change glyph counts,
 * so they are recorded in the edit log, and `syncChars` has to follow before characters are looked
 * up by glyph index.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/log/replay.h"

#include <cmath>

namespace shaping {

// Gives -1 when nothing but marks stands in front; callers test for that as `nowhere`.
int FenlixLine::letterBefore(int index) const
{
    for (--index; index >= 0 && strikes_.at(index).isMark();)
        --index;
    return index;
}

// The gaps come from the end of the line. Glyphs are moved in one sweep, not once for each gap.
void FenlixLine::insertKashidas(std::span<const KashidaGap> gaps)
{
    const int count = strikes_.getCount();
    std::vector<std::pair<int, float>> shifts; // of so many glyphs at the end
    for (const KashidaGap& gap : gaps) {
        // Counted from the end, a place keeps its number while kashidas go in further forward.
        // That is why the gaps must come in falling order of position.
        const int behind = strikes_.getCount() - gap.position;
        shifts.emplace_back(behind, fillWithKashidas(gap));
    }
    // This also ends the call for an empty list, where `shifts.back()` would have nothing to give.
    if (strikes_.getCount() == count)
        return;
    double shift = 0;
    // Starts at the foremost gap and adds a gap's width on reaching it. If a front gap grew by 4
    // and a later one by 2, glyphs between them move by 4, the later gap's kashidas included, and
    // those behind both by 6.
    for (int behind = shifts.back().first; behind > 0; --behind) {
        for (; !shifts.empty() && shifts.back().first >= behind; shifts.pop_back())
            shift += shifts.back().second;
        strikes_.at(strikes_.getCount() - behind).x += static_cast<float>(shift);
    }
    strikes_.width += static_cast<float>(shift);
}

// Kashidas overlap, so that together they are as wide as the amount. Gives their width.
float FenlixLine::fillWithKashidas(KashidaGap gap)
{
    auto [position, amount, minimum] = gap;
    constexpr float maxKashidas = 1000;

    FenlixStrike kashida = strikes_.at(position);
    const float advance = kashida.kashidaAdvance;
    // The negated comparisons also turn away NaN. An amount below one kashida inserts nothing, as
    // a kashida can't be made narrower.
    if (kashida.kashidaGlyph == noGlyph || !(advance > 0) || !(amount >= advance))
        return 0;
    amount = std::min(amount, maxKashidas * advance);
    // An amount of 25 with an advance of 10 needs 3 kashidas. A higher minimum lays more of them
    // over the same width, which `distributeKashidaStretch` can pull apart later.
    const int count
        = static_cast<int>(std::fmin(std::ceil(std::fmax(amount / advance, minimum)), maxKashidas));
    // The last kashida has to end at the amount: for 25, 10 and 3 the step is 7.5, so they start
    // at 0, 7.5 and 15.
    const float step = (amount - advance) / static_cast<float>(std::max(count - 1, 1));
    kashida.glyph = kashida.kashidaGlyph;
    kashida.glyphKind = GlyphKind::base;
    kashida.charFlags = 0;
    kashida.advanceAdjust = advance;
    strikes_.insert(position, count, kashida);
    for (int k = 1; k < count; ++k)
        strikes_.at(position + k).x += static_cast<float>(k) * step;
    // The glyph at `position` now stands for itself and the kashidas in front of it, hence one
    // more than the count.
    engine_.editLog.RecordMultiple(count + 1, position);
    return amount;
}

void FenlixLine::stretchWordKashidas()
{
    if (slack() <= 0 || statistics_.joinPoints == 0)
        return;
    const auto takesKashida = [&](int i) {
        return strikes_.at(i).isStretchableJoin() && !(strikes_.at(i).glyphFlags & noKashidaBefore);
    };
    std::vector<KashidaGap> gaps;
    // Walks word by word from the end; `--start` steps over the space between two words.
    for (int end = lineVisibleEnd(), start = end; end > lineStart_; end = --start) {
        int points = 0;
        float widest = 0;
        for (; start > lineStart_ && !strikes_.at(start - 1).isSpace(); --start) {
            points += takesKashida(start - 1);
            widest = std::max(widest, strikes_.at(start - 1).kashidaAdvance);
        }
        // A word's room is how much wider it is by `xLogical` than by `x`.
        const float room = strikes_.xLogicalAt(end) - strikes_.xLogicalAt(start)
            - (strikes_.xAt(end) - strikes_.xAt(start));
        const float share = room / static_cast<float>(std::max(points, 1));
        // Either the word's joins all get the same share or none does. With a room of 30 and two
        // joins the share is 15: enough for kashidas up to 15 wide, while a widest one of 16
        // leaves the word as it is.
        for (int i = end - 1; i >= start && share >= widest; --i) {
            if (takesKashida(i))
                gaps.push_back({i, share, 1});
        }
    }
    insertKashidas(gaps);
    engine_.syncChars();
}

// Pulls apart the kashidas that were laid on top of each other.
void FenlixLine::distributeKashidaStretch(float total)
{
    if (slack() <= 0 || !(total > 1e-7f))
        return;
    // When the slack is less than the kashidas could give, they are all pulled apart by the same
    // fraction.
    const float part = std::min(slack(), total) / total;
    float shift = 0;
    for (int i = lineStart_; i < lineVisibleEnd(); ++i) {
        FenlixStrike& strike = strikes_.at(i);
        if (strike.isInsertedKashida() && i > lineStart_
            && strikes_.at(i - 1).isInsertedKashida()) {
            const float weight = engine_.getKashidaWidthFactor(strike.runInfo.style);
            // A weight of 3 and an advance of 10 leave three kashidas on one spot with 20 to
            // spare. The second and third move by 10 each, which adds up to 20. A weight above 1
            // rounds up to at least 2, so the divisor isn't zero.
            if (weight > 1)
                shift += (weight - 1) * strike.kashidaAdvance / (std::ceil(weight) - 1) * part;
        }
        strike.x += shift;
    }
    strikes_.shiftX(lineVisibleEnd(), shift);
}

void FenlixLine::restoreSegmentSource(const FenlixSegment& segment)
{
    // The new log is built aside, because the edits outside the segment are copied from the
    // engine's log, which is replaced afterwards.
    EditLog log = engine_.savedEditLog;
    log.CopyLogExcludingWindow(engine_.editLog, segment.segIndex, segment.segGlyphCount);
    engine_.editLog = std::move(log);
    // The characters are put back by hand below, so the log counts as synced already.
    engine_.syncedVersion = engine_.editLog.version();
    engine_.chars.replaceRange(engine_.savedChars, segment.segIndex, segment.segGlyphCount,
        engine_.runFirst, segment.segCharCount);
    lineLength_ += segment.segGlyphCount - segment.segCharCount;
    strikes_.setEditPoint(engine_.runEnd());
    engine_.featureRanges = engine_.savedFeatureRanges;
    remapFeatureRanges(engine_.featureRanges, engine_.editLog, engine_.savedEditLog.version(), 0,
        engine_.savedChars.getCount());
}

void FenlixLine::reshapeSegments()
{
    if (slack() <= 0)
        return;
    bool isReshaped = false;
    engine_.setGlyphCursor(lineStart_);
    while (const auto run = engine_.nextGlyphRun(splitAtScripts | stopAtTab)) {
        if (run->count == 0 || run->segment == noSegment || !engine_.segments[run->segment].segData)
            continue;
        const FenlixSegment& segment = engine_.segments[run->segment];
        engine_.selectRun(*run);
        // Needs the run selected above, since it reads the run's first and last glyph from the
        // engine.
        restoreSegmentSource(segment);
        ShapeMessage message{.engine = &engine_,
            .font = engine_.currentFont,
            .size = engine_.runSize,
            .segment = run->segment};
        isReshaped |= segment.segData->send(message);
        strikes_.closeGap();
        engine_.syncChars();
        engine_.setGlyphCursor(run->first + segment.segCharCount);
    }
    // Placing the glyphs once at the end serves all segments that were shaped again.
    if (isReshaped)
        placeGlyphs(false, lineStart_);
}

// Applies `stretchRanges_`, in the runs where that only puts one glyph for another. Says whether a
// glyph changed.
bool FenlixLine::tryAlternates(const StrikeBuffer& saved, bool needsStretchedForms)
{
    bool isChanged = false;
    EditLog log;
    engine_.setGlyphCursor(lineStart_);
    while (const auto run = engine_.nextGlyphRun(splitAtScripts | stopAtTab)) {
        if (run->count == 0 || run->segment != noSegment)
            continue;
        engine_.selectRun(*run);
        if (needsStretchedForms
            && engine_.currentFont->queryScriptSupport(
                   engine_.run.script, SupportQuery::stretchedForms)
                != Support::openType)
            continue;
        // The log is emptied for a new run, so that the test below sees just this run's edits.
        log.cutBackTo(0);
        engine_.currentFont->applyFeatures(engine_, stretchRanges_, log);
        // Single substitutions keep the glyph count, so an index means the same glyph here and in
        // `saved`. Other edits would break that: the run is put back and its ranges are cut, so
        // that it isn't tried again.
        if (log.hasOnlySingles(0)) {
            isChanged = isChanged || log.version() > 0;
        } else {
            stretchRanges_.cut(run->first, run->end() - 1);
            strikes_.restoreStrikes(saved, run->first);
        }
    }
    return isChanged;
}

// Cuts out of `stretchRanges_` the alternates that take more than their share of the room, until
// the rest fits. False when there were none.
bool FenlixLine::undoWidestAlternates(const StrikeBuffer& saved, float room)
{
    float growth = strikes_.widthWithoutTrailing() - saved.widthWithoutTrailing();
    float kept = 0, undone = 0;
    bool isUndone = false;
    for (int i = lineStart_; i < lineEnd() && growth > room + statistics_.shrinkable; ++i) {
        if (strikes_.at(i).glyph == saved.at(i).glyph)
            continue;
        // Compares where this glyph would end with and without its alternate, given what was
        // decided in front of it. If it ends at 112 with and 100 without, and `xLogical` is 104,
        // it is undone, as 4 is less than 8; at 108 it is kept.
        const float with = strikes_.xAt(i + 1) - undone;
        const float without = saved.xAt(i + 1) + kept;
        const float logical = strikes_.xLogicalAt(i + 1);
        const float own = with - without;
        if (own >= room + statistics_.shrinkable
            || std::abs(without - logical) <= std::abs(with - logical)) {
            // A font may change a glyph from outside its ranges; cutting that again ends nothing.
            isUndone = isUndone || !stretchRanges_.clampedTo(i, i).empty();
            stretchRanges_.cut(i, i);
            undone += own;
        } else {
            room -= own;
            kept += own;
        }
        growth -= own;
    }
    return isUndone;
}

void FenlixLine::applyJustificationAlternates()
{
    const float room = slack();
    if (room <= 0)
        return;
    stretchRanges_.clear();
    // One range for each glyph, so that a single alternate can be cut later.
    for (int i = lineStart_; i < lineEnd(); ++i) {
        if (!(strikes_.at(i).glyphFlags & noKashidaBefore))
            stretchRanges_.add({"jalt"_tag, 1, i, i});
    }
    const StrikeBuffer saved = strikes_;
    // Going round again means that at least one range was cut, so the loop comes to an end. `room`
    // stays the slack from before, because the growth is measured against `saved`.
    while (tryAlternates(saved, false)) {
        placeGlyphs(false, lineStart_);
        if (!undoWidestAlternates(saved, room))
            return;
        strikes_ = saved;
    }
}

// One in each word: the last join of the class. The word's other joins are never stretched then.
void FenlixLine::findStretchPoints(GlyphProps joinClass)
{
    stretchRanges_.clear();
    for (int point = lineEnd() - 1; point >= lineStart_; --point) {
        if (strikes_.at(point).glyphProps != joinClass || strikes_.at(point).isInsertedKashida())
            continue;
        const int earlier = letterBefore(point);
        stretchRanges_.add({"strl"_tag, 1, point, point});
        stretchRanges_.add({"strr"_tag, 1, earlier, earlier});
        // Marks the joins on either side as far as the next space. Going on towards the front, the
        // outer loop then finds its next point in an earlier word, and later classes pass over
        // this word too.
        const auto exclude = [&](int i, int direction) {
            for (; i >= lineStart_ && i < lineEnd() && !strikes_.at(i).isSpace(); i += direction) {
                if (strikes_.at(i).isStretchableJoin())
                    strikes_.at(i).glyphProps = GlyphProps::unstretchable;
            }
        };
        exclude(point + 1, 1);
        exclude(point - 1, -1);
    }
}

void FenlixLine::excludePair(int earlier, int point, StrikeBuffer& saved)
{
    // The mark goes into both buffers, because `strikes_` is replaced by `saved` before the next
    // try.
    strikes_.at(point).glyphProps = saved.at(point).glyphProps = GlyphProps::unstretchable;
    stretchRanges_.cut(earlier, point);
}

// A stretched form joins only the stretched form of its neighbour.
void FenlixLine::undoHalfPairs(GlyphProps joinClass, StrikeBuffer& saved)
{
    const auto isChanged = [&](int i) { return strikes_.at(i).glyph != saved.at(i).glyph; };
    for (int point = lineStart_; point < lineEnd(); ++point) {
        const int earlier
            = strikes_.at(point).glyphProps == joinClass ? letterBefore(point) : nowhere;
        if (earlier == nowhere || isChanged(earlier) == isChanged(point))
            continue;
        // Just the glyphs are put back here; the caller places them again afterwards.
        for (const int i : {earlier, point})
            strikes_.at(i).glyph = saved.at(i).glyph;
        excludePair(earlier, point, saved);
    }
}

// Gives how much further the kashidas could be pulled apart; nothing when a stretched pair had no
// room and was excluded, so that all has to be tried again.
std::optional<float> FenlixLine::stretchPoints(
    GlyphProps joinClass, bool unweighted, StrikeBuffer& saved)
{
    struct Point {
        int index;
        bool isAlternate;
        float amount;
        float weight;
    };
    std::vector<Point> points;
    // Starts with the growth from alternates, to which the loop adds what kashidas would take at
    // the other points.
    float capacity = strikes_.widthWithoutTrailing() - saved.widthWithoutTrailing();
    for (int i = lineEnd() - 1; i >= lineStart_; --i) {
        const FenlixStrike& strike = strikes_.at(i);
        const int earlier = strike.glyphProps == joinClass ? letterBefore(i) : nowhere;
        if (earlier == nowhere || strike.isInsertedKashida() || strike.glyphFlags & noKashidaBefore)
            continue;
        const float weight = engine_.getKashidaWidthFactor(strike.runInfo.style);
        if (strike.glyph != saved.at(i).glyph) {
            points.push_back({i, true,
                strikes_.xAt(i + 1) - strikes_.xAt(earlier)
                    - (saved.xAt(i + 1) - saved.xAt(earlier)),
                weight});
        } else {
            // Unweighted kashidas ask for one advance here and get the rest of their weight from
            // the spare width later.
            points.push_back({i, false, (unweighted ? 1 : weight) * strike.kashidaAdvance, weight});
            capacity += points.back().amount;
        }
    }

    float room = saved.xLogicalAt(lineEnd()) - saved.xAt(lineEnd());
    std::vector<KashidaGap> chosen;
    bool isUndone = false;
    for (const Point& point : points) {
        const float limit = room + statistics_.shrinkable;
        // If `xLogical` is 10 ahead of `x` at the point and the room is 15, the excess is -5. An
        // amount of 8 brings it to 3 and stays; one of 12 would bring it to 7 and goes.
        const float excess = saved.xLogicalAt(point.index) - saved.xAt(point.index) - room;
        const bool stays = limit >= capacity
            || (point.amount <= limit && std::abs(excess + point.amount) < std::abs(excess));
        // Once everything left fits, the room needn't be counted down any more.
        if (stays && limit < capacity)
            room -= point.amount;
        capacity -= point.amount;
        if (stays && !point.isAlternate) {
            chosen.push_back({point.index, point.amount, point.weight});
        } else if (!stays && point.isAlternate) {
            // An alternate can't be taken back alone without moving the others, so the pair is
            // excluded for the next try. A kashida that doesn't fit is simply not inserted.
            excludePair(letterBefore(point.index), point.index, saved);
            isUndone = true;
        }
    }
    if (isUndone)
        return std::nullopt;
    // Has to come before the insertion, which makes the positions stale. A weight of 3 with an
    // advance of 10 and an amount of 10 leaves 20 to spare; weighted amounts leave none.
    float spare = 0;
    for (const KashidaGap& gap : chosen)
        spare += gap.minimum * strikes_.at(gap.position).kashidaAdvance - gap.amount;
    insertKashidas(chosen);
    return spare;
}

float FenlixLine::stretchAtClass(GlyphProps joinClass, bool withAlternates, bool unweighted)
{
    if (slack() <= 0 || statistics_.joinPoints == 0)
        return 0;
    findStretchPoints(joinClass);
    if (stretchRanges_.empty())
        return 0;
    // The copy is taken after `findStretchPoints`, so that the joins excluded there stay excluded
    // when it is restored. A new try follows just when a stretched pair was excluded, so the tries
    // run out with the pairs.
    for (StrikeBuffer saved = strikes_;; strikes_ = saved) {
        if (withAlternates && tryAlternates(saved, true)) {
            undoHalfPairs(joinClass, saved);
            placeGlyphs(false, lineStart_);
        }
        if (const auto spare = stretchPoints(joinClass, unweighted, saved)) {
            engine_.syncChars();
            return *spare;
        }
    }
}

}
