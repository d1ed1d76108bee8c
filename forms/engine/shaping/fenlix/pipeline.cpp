/*
 * Turns the characters into placed glyphs. shapeText readies them, moves markers to the front,
 * saves that state and lets runPasses work on it; if the fitted tracking rules out ligatures, it
 * restores the state and runs the passes once more without them. The passes go run by run from the
 * end, and selectRun sets the run, font and script that the other methods read. Glyph edits go to
 * editLog, from which syncChars brings the characters and feature ranges into step after each
 * round.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_cache.h"
#include "forms/engine/shaping/unicode/languages.h"

namespace shaping {

// Returns the length of the text as it came in, before expandSpecialText adds or removes
// characters.
int FenlixImpl::shapeText(unsigned options)
{
    const int count = chars.getCount();
    results_ = {};
    spans_.clear();
    editLog.clear(count);
    classifyChars();
    buildClusterLog(editLog);
    expandSpecialText();
    if (options & trailingBlanksFollowParagraph) {
        // Runs after the expansion, so a suffix counts as the end of the text. The first character
        // from the end that is no blank, a marker included, stops the loop.
        for (int i = chars.getCount() - 1;
             i >= 0 && (chars.at(i).code == '\r' || chars.at(i).code == ' '); --i)
            chars.at(i).level = paragraph.rightToLeft;
    }
    // Markers go to the front before the state is saved, because heldMarkers is not part of that
    // state and has to fit both attempts.
    holdOutMarkers();
    saveInput();
    if (!runPasses(options & withMarkPass, false)) {
        restoreInput();
        runPasses(options & withMarkPass, true);
    }
    restoreMarkers();
    editLog.glyphCount = strikes.getCount();
    return count;
}

// From the end, so that the glyphs a pass adds or removes don't move the runs still to come.
// The markers in front are left out: they go back by their index, whatever a font does to spaces.
template <class Pass> void FenlixImpl::forEachRunBackwards(Pass pass)
{
    const auto visit = [&](FenlixGlyphRun glyphRun) {
        if (!leaveOutMarkers(glyphRun))
            return;
        selectRun(glyphRun);
        pass(glyphRun);
    };
    glyphCursorToEnd();
    // The first uniformCount_ glyphs share their runInfo and are visited as one run. With 8 glyphs
    // and a count of 5, a last run of glyphs 3 to 7 leaves the cursor at 3, so 3 glyphs remain for
    // that visit.
    while (glyphCursor_ > uniformCount_)
        visit(*prevGlyphRun(splitAtScripts));
    // Unless they were part of a longer run.
    uniformCount_ = std::exchange(glyphCursor_, 0);
    if (const int count = strikes.getCount(); uniformCount_ > 0) {
        visit({0, uniformCount_, strikes.at(0).runInfo});
        uniformCount_ += strikes.getCount() - count;
    }
    // The characters may lag behind until here, since edits made from the end leave the indices of
    // the runs still to come as they were.
    syncChars();
}

bool FenlixImpl::runPasses(bool withMarks, bool withoutLigatures)
{
    const FontsInUse inUse(getFontCache());
    hasFlushSpace = false;
    // On the second attempt the log and the characters are back at the saved version, so the
    // replay has to start there too.
    syncedVersion = savedEditLog.version();
    strikes.resize(0);
    strikes.reserve(chars.getCount());
    segments.clear();
    mapText();
    uniformCount_ = 0;
    while (segments.empty() && uniformCount_ < strikes.getCount()
        && strikes.at(uniformCount_).runInfo == strikes.at(0).runInfo)
        ++uniformCount_;

    // A segment may already be past this stage, and then its glyphs are skipped. The stage moves
    // on after the whole round, so that its runs are judged alike.
    const auto advanceTo = [&](Stage next, auto pass) {
        forEachRunBackwards([&](const FenlixGlyphRun& glyphRun) {
            if (getRunStage(glyphRun) < next)
                pass();
        });
        stage = next;
    };
    advanceTo(stages::defaultsApplied, [&] { currentScript->applyDefaultFeatures(); });
    advanceTo(stages::formsApplied,
        [&] { currentScript->applyContextualForms(runFirst, runCount, run.language); });
    forEachRunBackwards([&](const FenlixGlyphRun& glyphRun) {
        if (glyphRun.segment != noSegment)
            return;
        assignMarkKindsOfRun();
        currentScript->refineGlyphClasses(runFirst, runCount);
    });
    if (featureRanges.removeTag("rlig"_tag))
        forEachRunBackwards([&](const FenlixGlyphRun&) { applyToRun({"rlig"_tag}); });
    forEachRunBackwards([&](const FenlixGlyphRun&) {
        if (run.script == ScriptCode::arabic || run.script == ScriptCode::syriac)
            applyToRun({"calt"_tag});
    });
    // Has to come before the index is built, since it replaces the client's ranges with the pairs
    // that the index must hold.
    markStretchPoints();
    // Built once for the round below: that round edits from the end, so the index still fits the
    // runs not yet visited.
    rangeIndex.build(featureRanges);
    advanceTo(stages::featuresApplied, [&] { applyRunFeatures(withoutLigatures); });

    line.placeGlyphs(true, 0);
    stage = stages::layingOutLine;
    line.fitLine();
    if (withMarks)
        finishMarks();
    stage = stages::done;
    currentFont = styleFontObject = nullptr;
    return paragraph.spacing.keepsLigaturesAt(line.getResultTracking() / 1000);
}

// Script and language are read from the first glyph of the run, because leaveOutMarkers may have
// moved it past the glyph that runInfo was taken from.
void FenlixImpl::selectRun(const FenlixGlyphRun& glyphRun)
{
    run = glyphRun.runInfo;
    run.script = strikes.at(glyphRun.first).runInfo.script;
    run.language = strikes.at(glyphRun.first).runInfo.language;
    runFirst = glyphRun.first;
    runCount = glyphRun.count;
    const SizedFont font = getFontForChoice(run.fontChoice, run.style);
    runSize = font.size;
    currentFont = &getFont(font.font);
    // The line may have fonts of both models of a script.
    currentScript = &scriptServer_.selectIndicScriptVersion(
        scriptServer_.getScript(run.script), *currentFont);
}

// Relies on the held markers being the first glyphs. With 2 of them, 5 glyphs from 0 become 3 from
// 2, while 2 glyphs from 0 leave nothing and give false.
bool FenlixImpl::leaveOutMarkers(FenlixGlyphRun& glyphRun) const
{
    const int end = glyphRun.end();
    glyphRun.first = std::max(glyphRun.first, static_cast<int>(heldMarkers.size()));
    glyphRun.count = end - glyphRun.first;
    return glyphRun.count > 0;
}

void FenlixImpl::selectRunOfGlyph(int index)
{
    selectRun({index, 1, strikes.at(index).runInfo, strikes.at(index).segment});
}

// Needs a selected run. Ranges include their last glyph, so a run of 3 from 4 gets 4 to 6.
void FenlixImpl::applyToRun(std::initializer_list<Tag> features)
{
    wholeRunRanges_.clear();
    for (const Tag tag : features)
        wholeRunRanges_.push_back({tag, featureOn, runFirst, runEnd() - 1});
    currentFont->applyFeatures(*this, wholeRunRanges_, editLog);
}

void FenlixImpl::assignMarkKindsOfRun()
{
    const bool keepsUnstretchable = currentScript->keepsUnstretchable();
    for (int i = runFirst, end = runEnd(); i < end; ++i) {
        FenlixStrike& strike = strikes.at(i);
        if (currentFont->isMark(strike.glyph)) {
            strike.glyphKind = GlyphKind::mark;
            strike.glyphProps = GlyphProps::mark;
        } else if (strike.isMark()) {
            // The strike says mark but the font does not. Outside Hebrew the glyph must not be
            // stretched, and the branch below, being an else, does not undo that.
            strike.glyphKind = GlyphKind::formerMark;
            strike.glyphProps
                = run.script == ScriptCode::hebrew ? GlyphProps::none : GlyphProps::unstretchable;
        } else if (strike.glyphProps == GlyphProps::unstretchable && !keepsUnstretchable) {
            strike.glyphProps = GlyphProps::none;
        }
    }
}

// Of the places where the client wants a word stretched, the last that is a join stays.
void FenlixImpl::markStretchPoints()
{
    if (std::ranges::find(featureRanges, "strr"_tag, &FeatureRange::tag) == featureRanges.end())
        return;
    const int count = strikes.getCount();
    std::vector<bool> isMarked(count);
    for (const FeatureRange& range : featureRanges.clampedTo(0, count - 1)) {
        if (range.tag == "strr"_tag)
            std::fill(isMarked.begin() + range.first, isMarked.begin() + range.last + 1, true);
    }
    featureRanges.cut(0, count - 1, "strr"_tag);
    for (int first = 0, end = 0; first < count; first = end + 1) {
        for (end = first; end < count && !strikes.at(end).isSpace();)
            ++end;
        bool isKept = false;
        // Starts one before the last glyph, as a pair needs a following glyph in the word. With
        // glyphs 0 to 4, marks on 1 and 3 and a join at 4, the mark on 3 is kept and the one on 1
        // cleared.
        for (int i = end - 2; i >= first; --i) {
            isMarked[i] = !isKept && isMarked[i] && strikes.at(i + 1).isStretchableJoin();
            isKept = isKept || isMarked[i];
        }
        // The joins of a word with a kept pair stop stretching. This has to follow the scan above,
        // which still looks for stretchable joins.
        for (int i = first + 1; isKept && i < end; ++i) {
            if (strikes.at(i).isStretchableJoin())
                strikes.at(i).glyphProps = GlyphProps::unstretchable;
        }
    }
    for (int i = 1; i < count; ++i) {
        if (isMarked[i - 1]) {
            featureRanges.add({"strl"_tag, 1, i, i});
            featureRanges.add({"strr"_tag, 1, i - 1, i - 1});
        }
    }
}

bool FenlixImpl::keepsLigatures()
{
    const ParagraphSpacing& spacing = paragraph.spacing;
    float tracking = client().getTracking(run.style);
    // Relative tracking is measured against the space: 0.02 with a space of 0.25 gives 0.08, and a
    // setting of 50 adds 0.05, so 0.13 is tested. A space of no width leaves the tracking
    // undivided.
    if (!spacing.trackingAbsolute && currentFont->getSpaceAdvance() != 0)
        tracking /= currentFont->getSpaceAdvance();
    if (!spacing.keepsLigaturesAt(spacing.trackingSetting / 1000 + tracking))
        return false;
    if (!currentScript->getFlags().hasCapitals
        || client().getCapitalization(run.style) == Capitalization::none)
        return true;
    const auto fontHas = [&](Tag feature) {
        return getFontAccess().hasFeature(currentFont->getFontID(), feature,
            currentScript->getOpenTypeTag(), languageTag(run.language));
    };
    return fontHas("smcp"_tag) && fontHas("c2sc"_tag);
}

void FenlixImpl::applyRunFeatures(bool withoutLigatures)
{
    FeatureRangeList ranges = rangeIndex.clampedTo(runFirst, runEnd() - 1);
    if (currentScript->getFlags().mayDropLigatures && (withoutLigatures || !keepsLigatures()))
        ranges.cut(runFirst, runEnd() - 1, "liga"_tag);
    currentFont->applyFeatures(*this, ranges, editLog);
}

void FenlixImpl::finishMarks()
{
    constexpr Stage marksPositioned = 5;
    resetGlyphCursor();
    while (const auto glyphRun = nextGlyphRun(splitAtScripts)) {
        // The low byte tells how far the marks are: at 4 they are positioned and then offset, at 5
        // just offset, and at 6 the run is skipped.
        const Stage lineStage = getRunStage(*glyphRun) & 0xFF;
        if (lineStage > marksPositioned)
            continue;
        selectRun(*glyphRun);
        if (lineStage != marksPositioned)
            currentFont->positionMarks(*this);
        if (!currentScript->getFlags().ignoresMarkOffsets)
            offsetMarksOfRun();
    }
}

void FenlixImpl::offsetMarksOfRun()
{
    // In points. Without `above` only vowel marks are moved.
    struct MarkOffsets {
        float along;
        std::optional<float> above;
        float outwards;
    };
    const auto getMarkOffsets = [&](Style style) {
        const Offset standard = client().getMarkOffsets(style);
        // Values are thousandths of the size: 100 at 12 points is 1.2. Without an answer
        // `otherwise` counts, while an unset value gives none, which for `above` is not the same
        // as 0.
        const auto ask = [&](Tag key, float otherwise, float size) {
            const float value
                = queryClientAttribute<float>("WRS "_tag, key, style).value_or(otherwise);
            return value == unsetAttribute ? std::nullopt : std::optional(size * value / 1000);
        };
        return MarkOffsets{ask("mkdx"_tag, standard.x, runSize.x).value_or(0),
            ask("mkdy"_tag, standard.y, runSize.y), ask("mkry"_tag, 0, runSize.y).value_or(0)};
    };
    std::optional<Style> style;
    MarkOffsets offsets{};
    for (int i = runFirst; i < runEnd(); ++i) {
        FenlixStrike& strike = strikes.at(i);
        const GlyphInfo& info = currentFont->GetGlyphInfo(strike.glyph);
        if (!strike.isMark() && !info.isMark())
            continue;
        if (style != strike.runInfo.style) {
            style = strike.runInfo.style;
            offsets = getMarkOffsets(*style);
        }
        const bool isVowel = strike.markFlags & 1;
        if (isVowel || offsets.above)
            strike.xOffset += offsets.along;
        if (isVowel) {
            // y grows downwards, so a box whose middle is lower than half the kashida's top counts
            // as below. A positive `outwards` moves such a mark down and others up.
            const bool isBelow = info.box.yMin + info.box.yMax > currentFont->getKashidaTop();
            strike.yOffset += isBelow ? offsets.outwards : -offsets.outwards;
        }
        strike.yOffset -= offsets.above.value_or(0);

        // The room behind a mark goes to the glyph before it, and the mark stays where it is drawn.
        const float room = i + 1 < strikes.getCount() ? getAdvance(i) : 0;
        // In left-to-right text a room of 2 adds 2 to x and takes 2 from the offset. The last
        // glyph has no next one and gives no room.
        strike.xOffset += run.isRightToLeft() ? room : -room;
        strike.x += room;
    }
}

}
