/*
 * Fits a line to the paragraph's measure, one stretch between tabs at a time, and then aligns the
 * whole. `fitLine` finds the end of a stretch, gathers how much its spaces and letters can give,
 * justifies it and places it at its tab. `justifyLine` tries flush spaces, then kashidas or
 * alternates, and leaves the remaining slack to word spaces, letter spaces and glyph widths. The
 * stages share `lineStart_`, `lineLength_` and `lineTrailing_`, which mark the current stretch and
 * must be right before a stage runs.
 */
#include "forms/engine/shaping/fenlix/engine.h"

#include <cmath>

namespace shaping {

namespace {

constexpr float tiny = 1e-7f;

}

void FenlixLine::fitLine()
{
    applied_ = {};
    justificationQuality_ = 0;
    resultTracking_ = paragraph_.spacing.trackingSetting;
    lineStart_ = static_cast<int>(engine_.heldMarkers.size());
    for (lineNumber_ = 0; lineStart_ < strikes_.getCount(); ++lineNumber_) {
        findLineEnd();
        gatherLineStatistics();
        alignLineStart();
        justifyLine();
        engine_.syncChars();
        // Kashidas have moved the tab that ends this stretch.
        if (lineNumber_ + 1 < std::ssize(tabSegments_))
            tabSegments_[lineNumber_ + 1].tabGlyph = lineEnd();
        const int nextStart = lineEnd() + 1;
        // A stretch that starts at 0 isn't moved to a tab, and the last one is left to the
        // alignment below.
        if (lineStart_ != 0 && nextStart < strikes_.getCount())
            placeLineAtTab();
        lineStart_ = nextStart;
    }
    lineStart_ = strikes_.getCount();
    alignLineStart();
    alignLine();
    if (paragraph_.hasMethod())
        fillTabLeaders();
}

void FenlixLine::findLineEnd()
{
    // The lengths are reset first, because the loops below find the ends of the stretch through
    // them while they grow.
    lineLength_ = lineTrailing_ = 0;
    while (lineEnd() < strikes_.getCount() && !strikes_.at(lineEnd()).endsTabSegment())
        ++lineLength_;
    for (; lineTrailing_ < lineLength_ && strikes_.at(lineVisibleEnd() - 1).isBlank();
         ++lineTrailing_)
        strikes_.at(lineVisibleEnd() - 1).glyphFlags |= hangingGlyph;
}

void FenlixLine::gatherLineStatistics()
{
    statistics_ = {};
    if (!paragraph_.hasMethod())
        return;
    // A break before a glyph is noted on the letter in front of it, past any marks, since it is
    // that letter which gets the extra width.
    for (int i = lineStart_ + 1; i < lineEnd(); ++i) {
        if (strikes_.at(i).charFlags & breakBefore && letterBefore(i) != nowhere)
            strikes_.at(letterBefore(i)).charFlags |= breakAfter;
    }
    const VisualEnds ends = visualEnds(lineStart_, lineVisibleEnd());
    engine_.setGlyphCursor(lineStart_);
    for (auto run = engine_.nextGlyphRun(stopAtTab); run && run->count > 0;
         run = engine_.nextGlyphRun(stopAtTab)) {
        engine_.selectRun(*run);
        spacingStyle_.reset();
        const StyleSpacing& spacing = computeStyleSpacing(run->runInfo.style);
        for (int i = run->first; i < std::min(run->end(), lineVisibleEnd()); ++i) {
            const FenlixStrike& strike = strikes_.at(i);
            if (strike.isMark())
                continue;
            const GlyphProps next = nextClusterProps(i);
            statistics_.joinPoints
                += next >= GlyphProps::joined && next <= GlyphProps::joinedClosely;
            if (strike.glyphKind == GlyphKind::wordSpace) {
                statistics_.spaceWidthSum += strike.spaceWidth;
                // How far word spaces can go below their desired width. Alternates and stretched
                // forms may overrun the room by this much.
                statistics_.shrinkable += spacing.wordSpace - spacing.wordSpaceLow;
            }
            // `applyJustification` repeats these tests. Both must pick the same glyphs, or the
            // widths given out there don't add up to the slack computed from these sums.
            if (!strike.takesLetterSpace() || next != GlyphProps::none
                || ends.isOutermost(i, strike))
                continue;
            if (strike.fixedAdvance != 0)
                statistics_.letterWidthSum += strike.spaceWidth;
            if (!strike.isSpace() && strike.charFlags & breakAfter)
                statistics_.breakWidthSum += strike.spaceWidth;
        }
    }
}

void FenlixLine::justifyLine()
{
    using enum JustificationMethod;
    const JustificationMethod method = paragraph_.method;
    resultTracking_ = paragraph_.spacing.trackingSetting;
    justificationQuality_ = 0;
    applied_ = {};
    if (method == none)
        return;
    // The comparisons here and for `isEven` depend on the order of the enumerators, so a new
    // method has to be put in the right place.
    if (method != alignOnly && method <= evenStretchedForms) {
        flushSpaceFill();
        if (method == kashidasInEachWord) {
            stretchWordKashidas();
        } else if (method != spacing) {
            reshapeSegments();
            if (method == alternates)
                applyJustificationAlternates();
            const bool isEven = method >= evenKashidas;
            float spare = 0;
            // Classes are tried in order of preference. A word with a join of an earlier class
            // isn't stretched at a later one, and a later class gets just the slack that is left.
            for (const GlyphProps join :
                {GlyphProps::joinedToKashida, GlyphProps::joinedToSeen, GlyphProps::joined})
                spare += stretchAtClass(join, method != kashidas && method != evenKashidas, isEven);
            if (isEven)
                distributeKashidaStretch(spare);
        }
        applyJustification();
    }
    // A rounding residue is moved into the trailing width. With a measure of 100, a width of
    // 105.003 and 5 trailing, the trailing width becomes 5.003 and the visible part fits exactly.
    if (std::abs(strikes_.widthWithoutTrailing() - paragraph_.measure) < 0.004f)
        strikes_.trailing = strikes_.width - paragraph_.measure;
}

// Gives the whole slack to the last flush space in the last stretch, by moving what stands behind
// it.
void FenlixLine::flushSpaceFill()
{
    if (!engine_.hasFlushSpace || lineEnd() < strikes_.getCount() || slack() <= 0)
        return;
    for (int i = lineEnd() - 1; i >= lineStart_; --i) {
        if (strikes_.at(i).glyphKind == GlyphKind::flushSpace)
            return strikes_.shiftX(i + 1, slack());
    }
}

// Word spaces go first, then letter spaces and glyph widths, and then the spaces beyond their
// limits.
std::optional<FenlixLine::Stretch> FenlixLine::computeJustification()
{
    constexpr float mostWordShrink = 0.8f;

    if (slack() == 0)
        return std::nullopt;
    const bool stretches = slack() > 0;
    const float room = std::abs(slack());
    const auto signedStretch = [&](float word, float letter, float glyph) {
        return stretches ? Stretch{word, letter, glyph} : Stretch{-word, -letter, -glyph};
    };
    const auto rangeOf = [&](float least, float desired, float most) {
        return stretches ? most - desired : desired - least;
    };
    const ParagraphSpacing& limits = paragraph_.spacing;
    const float wordRange
        = rangeOf(limits.wordSpaceMin, limits.wordSpaceDesired, limits.wordSpaceMax);
    // Letter space limits are in thousandths: a setting of 0 and a maximum of 50 give a range of
    // 0.05.
    const float letterRange
        = rangeOf(limits.letterSpaceMin, limits.trackingSetting, limits.letterSpaceMax) / 1000;
    const float glyphRange
        = rangeOf(limits.glyphScaleMin, limits.glyphScaleDesired, limits.glyphScaleMax);
    // Break places widen like word spaces but don't shrink, so they count when stretching.
    const float spaces = statistics_.spaceWidthSum + (stretches ? statistics_.breakWidthSum : 0);
    const float letters = statistics_.letterWidthSum;
    const float width = strikes_.xAt(lineVisibleEnd()) - strikes_.xAt(lineStart_);

    // With spaces of 20 in sum and a word range of 0.5, word spaces can give 10. A room of 6 then
    // takes 0.6 of the range, a stretch of 0.3. Without any capacity, `tiny` makes the quotient
    // huge instead of dividing by zero, and the next step is tried.
    if (const float part = room / (spaces * wordRange + tiny); part >= 0 && part <= 1)
        return signedStretch(wordRange * part, 0, 0);
    // Word spaces are at their limit now. With a room of 14, 4 remain; if letters can give 4 and
    // glyph widths 4, both go halfway.
    if (const float part
        = (room - spaces * wordRange) / (letters * letterRange + width * glyphRange + tiny);
        part >= 0 && part <= 1)
        return signedStretch(wordRange, letterRange * part, glyphRange * part);

    const float rest = room - width * glyphRange;
    const bool hasSpaces = spaces > tiny, hasLetters = letters > tiny;
    float word = 0, letter = 0;
    const float capacity = letters * letterRange + spaces * wordRange;
    // Past the limits, glyphs stay at theirs while word and letter spaces exceed theirs by one
    // factor. With a room of 26 in the same example, rest is 22 and capacity 14, so the word range
    // of 0.5 becomes about 0.79.
    if (std::abs(stretches ? spaces * wordRange : capacity) >= tiny && std::abs(capacity) >= tiny) {
        word = hasSpaces ? rest / capacity * wordRange : 0;
        letter = hasLetters ? rest / capacity * letterRange : 0;
    } else if (hasSpaces) {
        // The word spaces have no range to scale, so letters go to their limit and the spaces take
        // what is left.
        letter = letterRange;
        word = (rest - letterRange * letters) / spaces;
    } else if (hasLetters) {
        letter = rest / letters;
    }
    // While there are letters to take the rest, a word space keeps at least a fifth of its width.
    if (!stretches && word > mostWordShrink && hasLetters) {
        word = mostWordShrink;
        letter = (rest - word * spaces) / letters;
    }
    const float allowed = word == 0 ? 0 : wordRange / word;
    // The further word spaces pass their limit, the higher the number: 0.5 allowed of 0.79 is
    // about 0.64 and gives 2. No word stretch at all gives 4. Results within the limits have
    // returned above and leave 0.
    justificationQuality_ = allowed < 0.25f ? 4 : allowed < 0.4f ? 3 : allowed < 0.65f ? 2 : 1;
    return signedStretch(word, letter, glyphRange);
}

void FenlixLine::applyJustification()
{
    const std::optional<Stretch> stretch = computeJustification();
    if (!stretch)
        return;
    applied_ = *stretch;
    const VisualEnds ends = visualEnds(lineStart_, lineVisibleEnd());
    float shift = 0;
    float pending = 0; // behind the last base, which its marks don't get
    for (int i = lineStart_; i < lineVisibleEnd(); ++i) {
        FenlixStrike& strike = strikes_.at(i);
        const float advance = engine_.getAdvance(i);
        // `shift` already holds the letter space behind the base. A mark takes that off again, so
        // that it stays with its base.
        strike.x += shift - (strike.isMark() ? pending : 0);
        // What follows a mark was kerned against its base, and grows with it.
        shift += advance * applied_.glyph;
        if (strike.isMark())
            continue;
        pending = 0;
        if (strike.glyphKind == GlyphKind::wordSpace)
            shift += applied_.word * strike.spaceWidth;
        if (!strike.takesLetterSpace())
            continue;
        if (nextClusterProps(i) == GlyphProps::none && !ends.isOutermost(i, strike)) {
            if (strike.fixedAdvance != 0)
                pending += applied_.letter * strike.spaceWidth;
            if (!strike.isSpace() && strike.charFlags & breakAfter)
                pending += std::max(applied_.word, 0.0f) * strike.spaceWidth;
        }
        shift += pending;
        strike.advanceAdjust *= 1 + applied_.glyph;
        if (engine_.getGlyphStage(i) & 0xFF)
            strike.xOffset *= 1 + applied_.glyph;
    }
    // Trailing blanks and later stretches move by the full growth.
    strikes_.shiftX(lineVisibleEnd(), shift);
    resultTracking_ *= applied_.letter;
}

// Trailing blanks are squeezed into the room that the alignment leaves them.
void FenlixLine::alignLine()
{
    if (paragraph_.measure == 0)
        return;
    float room = paragraph_.measure - strikes_.widthWithoutTrailing();
    if (effectiveAlignment() == LineAlignment::centre)
        room /= 2;
    else if (effectiveAlignment() == LineAlignment::right)
        room = 0;
    // With a room of 4 and trailing blanks of 10, the distances from the first blank shrink to
    // 0.4. That blank keeps its place, so the loop starts behind it.
    if (trailingCount_ > 0 && room < strikes_.trailing && strikes_.trailing > tiny) {
        const float start = strikes_.xAt(visibleCount());
        const float factor = std::max(room, 0.0f) / strikes_.trailing;
        for (int i = visibleCount() + 1; i < strikes_.getCount(); ++i)
            strikes_.at(i).x = start + (strikes_.at(i).x - start) * factor;
        strikes_.trailing = (strikes_.width - start) * factor;
        strikes_.width = start + strikes_.trailing;
    }
    // In right-to-left paragraphs the line is offset by its trailing blanks, after they were
    // squeezed.
    if (paragraph_.rightToLeft)
        alignOffset_ -= strikes_.trailing;
}

}
