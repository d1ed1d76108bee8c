/*
 * Sends the substitutions, joining forms, cursive joins, kerning and mark placement of a run to
 * the font's layout tables, and leaves to the base class what they don't answer. Requests work in
 * place on the engine's strikes. Observers write substitutions to the edit log and answer
 * questions on the way, while positions come back as offsets and states on the strikes. Kerning
 * and cursive joins turn these into pen moves and then clear them, so that the next request starts
 * afresh. Kerning leaves the moves of marks in lineExtras, which positionMarks() reads, so it has
 * to come first.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/fonts/opentype_font.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/unicode/languages.h"

#include <unordered_map>

namespace shaping {

namespace {

// Our own tag, which asks for the forms of letters by their place in the word.
constexpr Tag automaticForms = "_APF"_tag;

// Translates the edits of a layout request into entries of the edit log. Single substitutions are
// logged on demand, since joining forms don't want them there.
class EditLogger final : public LayoutObserver {
public:
    EditLogger(EditLog& log, bool logSingles)
        : log_(log)
        , logSingles_(logSingles)
    {
    }

    void glyphEdited(int index, Edit edit, int count, int marks) override
    {
        switch (edit) {
        case Edit::substituted:
            if (logSingles_)
                log_.RecordSingle(index);
            return;
        // One glyph that becomes none is a deletion, not a multiple of zero.
        case Edit::multiplied:
            return count == 0 ? log_.RecordDeletion(1, index) : log_.RecordMultiple(count, index);
        case Edit::firstComponent:
            log_.RecordLigatureStart();
            return log_.RecordLigatureComponent(index);
        case Edit::laterComponent:
            log_.RecordLigatureComponent(index);
            // A count above zero closes the ligature. If all that were counted are marks, zero is
            // logged: a count of 3 gives 0 with 3 marks, but 1 with 1 mark.
            if (count > 0)
                log_.RecordLigatureEnd(marks == count ? 0 : marks);
        }
    }

private:
    EditLog& log_;
    bool logSingles_;
};

// Tells a request which component of a ligature a mark belongs to. The answers are kept by strike
// index, so a finder serves a single request and must not outlive a change to the strikes.
class ComponentFinder final : public LayoutObserver {
public:
    explicit ComponentFinder(FenlixImpl& engine)
        : engine_(engine)
    {
    }

    int ligatureComponentOf(int mark) override
    {
        const auto [known, isNew] = components_.try_emplace(mark);
        if (isNew)
            known->second = engine_.currentScript->getComponentLocator()(engine_, mark);
        return known->second;
    }

private:
    FenlixImpl& engine_;
    // Each answer walks the edit log, and every lookup of the font may ask.
    std::unordered_map<int, int> components_;
};

// Makes kerning of a cursive join: Kannada fonts hang subscripts on their letters so, under "dist".
class JoinKerner final : public LayoutObserver {
public:
    explicit JoinKerner(FenlixImpl& engine)
        : engine_(engine)
    {
    }

    bool joinGlyphs(int earlier, int later, float x, float y) override
    {
        // The sum below assumes that the pen moves from the earlier glyph to the later one, which
        // is not so from right to left.
        if (engine_.run.isRightToLeft())
            return false;
        StrikeBuffer& strikes = engine_.strikes;
        // What the pen still lacks to reach the join. With no offsets, an x of 0.9 and an advance
        // of 0.6 between the two, the gap is 0.3, and it goes to the glyph just before the later
        // one. Glyphs in between count with their own advances.
        float gap = strikes.at(earlier).xOffset + x - strikes.at(later).xOffset;
        for (int i = earlier; i < later; ++i) {
            gap -= engine_.currentFont->GetGlyphInfo(strikes.at(i).glyph).advance
                + strikes.at(i).pendingAdvance;
        }
        strikes.at(later - 1).pendingAdvance += gap;
        strikes.at(later).yOffset = strikes.at(earlier).yOffset - y;
        strikes.at(later).substState = SubstState::attached;
        return true;
    }

private:
    FenlixImpl& engine_;
};

// Splits a range into init, medi, fina and isol ranges by the bidi classes of neighbouring
// characters. Places outside the text count as ON and join nothing. A character before the range
// can join its first letter, but nothing after the range joins its last.
void addPositionalForms(FenlixImpl& engine, const FeatureRange& range, FeatureRangeList& ranges)
{
    const auto classAt = [&](int index) {
        return index >= 0 && index < engine.chars.getCount()
            ? GetBidiClass(engine.chars.at(index).code, engine.getBidiClassProperty())
            : BidiClass::ON;
    };
    const auto joins = [&](int index) {
        const BidiClass type = classAt(index);
        // Class R counts as a neighbour before the range, but gets no form inside it.
        return type == BidiClass::L || type == BidiClass::AL
            || (type == BidiClass::R && index < range.first);
    };
    for (int i = range.first; i <= range.last; ++i) {
        if (!joins(i))
            continue;
        const bool joinsNext = i < range.last && joins(i + 1);
        const Tag form = joins(i - 1) ? (joinsNext ? "medi"_tag : "fina"_tag)
                                      : (joinsNext ? "init"_tag : "isol"_tag);
        // Neighbours of the same form share a range: five joined letters at 4 to 8 give init at 4,
        // medi from 5 to 7 and fina at 8.
        if (i > range.first && !ranges.empty() && ranges.back().tag == form
            && ranges.back().last == i - 1)
            ranges.back().last = i;
        else
            ranges.push_back({form, featureOn, i, i});
    }
}

std::uint16_t positioningFlags(const RunInfo& run)
{
    return LayoutRequest::positioning | (run.isRightToLeft() ? LayoutRequest::rightToLeft : 0);
}

}

// Completes a request with the script and language of the run. The count is a reference, so that
// the run's length can follow glyphs that are added or removed.
Result FenlixFontOT::sendRequest(FenlixImpl& engine, LayoutRequest request, int first, int& count)
{
    request.script = engine.currentScript->getOpenTypeTag();
    request.language = languageTag(engine.run.language);
    return getFontAccess().applyLayout(getFontInstance(), engine.strikes, first, count, request);
}

void FenlixFontOT::substituteRun(
    FenlixImpl& engine, const FeatureRangeList& ranges, EditLog& log, bool logSingles)
{
    // The font engine bounds the growth in one request, but a line goes through several.
    constexpr int maxGlyphsPerCharacter = 8, spareGlyphs = 64;
    // Ten characters allow 8 * 10 + 64 = 144 strikes. Beyond that the request is dropped and the
    // glyphs stay as they are.
    if (ranges.empty()
        || engine.strikes.getCount()
            > maxGlyphsPerCharacter * engine.savedChars.getCount() + spareGlyphs)
        return;
    EditLogger logger(log, logSingles);
    const int version = log.version();
    sendRequest(engine, {.ranges = ranges, .observer = &logger}, engine.runFirst, engine.runCount);
    // When singles are logged, an unchanged version means that no strike was touched. Otherwise
    // singles leave no trace in the log, and the strikes themselves have to be looked through.
    if (logSingles && log.version() == version)
        return;
    for (int i = engine.runFirst; i < engine.runEnd(); ++i) {
        if (engine.strikes.at(i).substState != SubstState::untouched)
            refreshGlyphInfo(engine.strikes.at(i));
    }
}

void FenlixFontOT::applyFeatures(FenlixImpl& engine, const FeatureRangeList& all, EditLog& log)
{
    if (!getFontInstance())
        return;
    const ScriptCode script = engine.run.script;
    FeatureRangeList ranges;
    // Ranges that applyFallbackFeatures() hands back go to the font, together in one request.
    for (const FeatureRange& range :
        applyFallbackFeatures(engine, all, log, [&](SupportQuery query) {
            return queryScriptSupport(script, query) == Support::fallback;
        })) {
        // Arabic and Syriac keep the tag as it is; for other scripts it is replaced by the forms
        // it asks for.
        if (range.tag == automaticForms && script != ScriptCode::arabic
            && script != ScriptCode::syriac)
            addPositionalForms(engine, range, ranges);
        else
            ranges.push_back(range);
    }
    substituteRun(engine, ranges, log, true);
}

void FenlixFontOT::applyJoiningForms(FenlixImpl& engine)
{
    if (queryScriptSupport(engine.run.script, SupportQuery::positionalForms) != Support::openType)
        return FenlixFont::applyJoiningForms(engine);
    FeatureRangeList ranges;
    for (int i = engine.runFirst; i < engine.runEnd(); ++i) {
        const JoiningForm form = engine.joiningForms[i - engine.runFirst];
        // A synthetic form takes precedence, and the font is asked for the rest, one glyph to a
        // range, since neighbours may need different features.
        if (form != JoiningForm::none && !applySyntheticForm(engine, i, form))
            ranges.push_back({engine.currentScript->getJoiningFeature(form), featureOn, i, i});
    }
    substituteRun(engine, ranges, engine.editLog, false);
}

void FenlixFontOT::applyCursiveAttachment(FenlixImpl& engine)
{
    if (queryScriptSupport(engine.run.script, SupportQuery::cursiveAttachment) != Support::openType)
        return;
    const Tag tags[] = {"curs"_tag};
    sendRequest(engine, {.flags = positioningFlags(engine.run), .tags = tags}, engine.runFirst,
        engine.runCount);
    // The last letter of a word stays on the baseline.
    float rise = 0;
    // Goes backwards and gathers the vertical steps of joined glyphs, until an untouched glyph
    // without props takes them back. If two joined glyphs step by -1 each, the glyph before them
    // gets +2, and the three moves add up to zero.
    for (int i = engine.runEnd() - 1; i >= engine.runFirst; --i) {
        const FenlixStrike& strike = engine.strikes.at(i);
        if (strike.substState == SubstState::untouched) {
            if (strike.glyphProps == GlyphProps::none)
                engine.line.addExtraAdvance(i, {0, -std::exchange(rise, 0)});
        } else if (strike.glyphProps != GlyphProps::mark && i > 0) {
            const Offset step{-engine.runSize.x * strike.xOffset
                    - strike.advanceAdjust / (engine.run.sizeScale != 0 ? engine.run.sizeScale : 1),
                -engine.runSize.y * strike.yOffset};
            engine.line.setExtraAdvance(i, step);
            rise += step.y;
        }
    }
    // The offsets are now extra advances. Left here, the kerning request that follows would count
    // them again.
    engine.strikes.clearOffsets(engine.runFirst, engine.runCount);
}

void FenlixFontOT::applyKerning(FenlixImpl& engine, const FenlixGlyphRun& run, int contextCount)
{
    applyCursiveAttachment(engine);
    StrikeBuffer& strikes = engine.strikes;
    const bool fontKerns
        = hasKernFeature(engine.currentScript->getOpenTypeTag(), languageTag(run.runInfo.language))
        && engine.client().allowsKerning(strikes.at(run.first).runInfo.style, getFontID());

    // The glyph behind the next run's marks stands in the place of the first of them meanwhile.
    FenlixGlyphRun own = run;
    // With 7 glyphs and a context of 2, the run's own part is 0 to 4, and strike 4 trades places
    // with strike 6. With no context the swap changes nothing.
    own.count -= contextCount;
    const auto swapContext
        = [&] { std::swap(strikes.at(own.end() - 1), strikes.at(run.end() - 1)); };

    FeatureRangeList ranges = engine.rangeIndex.clampedTo(own.first, own.end() - 1);
    // Marks get their own request in positionMarks(). Where the font kerns, kern and palt are put
    // back below for the whole run, and keeping them here would ask for them twice.
    std::erase_if(ranges, [&](const FeatureRange& range) {
        return range.tag == "mark"_tag || range.tag == "mkmk"_tag || range.tag == "palt"_tag
            || (fontKerns && range.tag == "kern"_tag);
    });
    for (const Tag tag : {"dist"_tag, "kern"_tag, "palt"_tag}) {
        if (fontKerns || tag == "dist"_tag)
            ranges.push_back({tag, featureOn, own.first, own.end() - 1});
    }
    swapContext();
    JoinKerner kerner(engine);
    const Result result = sendRequest(engine,
        {.flags = positioningFlags(run.runInfo), .ranges = ranges, .observer = &kerner}, own.first,
        own.count);
    // A font without data for this has still answered: takeKerning() must run, as it is what asks
    // the client for kerning then.
    const bool isPositioned = result == Result::success || result == Result::noSuchData;
    if (isPositioned)
        takeKerning(engine, own, fontKerns);
    strikes.clearOffsets(own.first, own.count);
    // Comes after takeKerning(), which works on the swapped order, and before the fall-back, which
    // gets the run with its context.
    swapContext();
    if (!isPositioned)
        FenlixFont::applyKerning(engine, run, contextCount);
}

// Turns the offsets of a positioning request into moves of the pen. Marks stay with their base.
void FenlixFontOT::takeKerning(FenlixImpl& engine, const FenlixGlyphRun& run, bool fontKerns)
{
    std::optional<int> base;
    Offset previous;
    for (int i = run.first; i < run.end(); ++i) {
        FenlixStrike& strike = engine.strikes.at(i);
        // Pen moves carry on to later glyphs, so just the change from the last base counts.
        // Offsets of 0, 0.1 and 0.1 give steps of 0, 0.1 and 0. The first base sets the start and
        // is not moved.
        const Offset step{strike.xOffset - previous.x, strike.yOffset - previous.y};
        if (strike.isMark()) {
            // A mark doesn't move the pen. Its step waits in lineExtras until positionMarks() adds
            // it.
            if (strike.substState >= SubstState::positioned) {
                // Along the pen's way, which runs against the page's in a right-to-left run.
                const float dx = run.runInfo.isRightToLeft() ? -step.x : step.x;
                strike.lineExtras = {dx, step.y, strike.substState};
            }
            continue;
        }
        // The pair is the last base and this glyph, with marks between them passed over.
        if (base && !fontKerns)
            engine.line.addExtraAdvance(i, askClientKerning(engine, *base, i, run.runInfo));
        if (base && !(fontKerns && engine.strikes.at(i - 1).hasFixedAdvance()))
            engine.line.addExtraAdvance(i, {step.x * engine.runSize.x, step.y * engine.runSize.y});
        base = i;
        previous = {strike.xOffset, strike.yOffset};
    }
}

void FenlixFontOT::positionMarks(FenlixImpl& engine)
{
    StrikeBuffer& strikes = engine.strikes;
    bool hasMarks = false;
    for (int i = engine.runFirst; i < engine.runEnd() && !hasMarks; ++i)
        hasMarks = isMark(strikes.at(i).glyph);
    if (!hasMarks
        || queryScriptSupport(engine.run.script, SupportQuery::marks) != Support::openType)
        return FenlixFont::positionMarks(engine);

    ComponentFinder finder(engine);
    sendRequest(engine,
        {.flags = positioningFlags(engine.run),
            .tags = engine.currentScript->getPositioningFeatures(),
            .observer = &finder},
        engine.runFirst, engine.runCount);
    const FenlixStrike* base = nullptr;
    for (int i = engine.runFirst; i < engine.runEnd(); ++i) {
        FenlixStrike& strike = strikes.at(i);
        if (!isMark(strike.glyph)) {
            base = &strike;
            continue;
        }
        const LineExtra& extra = strike.lineExtras;
        const bool isPositioned = strike.substState == SubstState::positioned;
        // A mark with no base before it, or that neither this request nor kerning has moved, gets
        // no offset here.
        if (!base || (strike.substState < SubstState::positioned && extra.dx == 0)) {
            strike.xOffset = strike.yOffset = 0;
            continue;
        }
        const float scale = strike.runInfo.sizeScale;
        strike.xOffset = (strike.xOffset - (isPositioned ? base->xOffset : 0) + extra.dx)
            * engine.runSize.x * engine.getJustifyScale() * scale;
        // These offsets are measured from the base, so the pen's way from base to mark comes off.
        // With the base at 10, the mark at 16 and an offset of 1, xOffset becomes -5, and 16 - 5
        // is 1 past the base.
        const bool countsFromBase = isPositioned
            ? !engine.run.isRightToLeft()
            : strike.substState != SubstState::attached && extra.flag == SubstState::positioned;
        if (countsFromBase)
            strike.xOffset -= strike.x - base->x;
        strike.yOffset = (strike.yOffset + extra.dy) * engine.runSize.y * scale;
    }
    FenlixFont::positionMarks(engine);
}

}
