/*
 * Turns one syllable of an Indic script into glyphs. processCluster reads it into syllable_ and
 * nodes_, has it written as characters with feature ranges, and emitGlyphs appends their glyphs
 * and lets the font substitute in them. A block with two passes gets its presentation features in
 * a second request, after the pre-base vowel has moved; the others get all in one. The members
 * hold the state of a single syllable and are reset for each, so the steps can't be called out of
 * order.
 */
#include "forms/engine/shaping/scripts/indic/indic_script.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/unicode/languages.h"

namespace shaping {

// Does nothing without a font instance, so the glyphs stay as they were. Script and language come
// from the engine's current state, which must already be that of the syllable.
void applyIndicRanges(
    FenlixImpl& engine, StrikeBuffer& strikes, std::span<const FeatureRange> ranges)
{
    const FenlixFont& font = *engine.currentFont;
    if (!font.getFontInstance())
        return;
    int count = strikes.getCount();
    font.getFontAccess().applyLayout(font.getFontInstance(), strikes, 0, count,
        {.ranges = ranges,
            .script = engine.currentScript->getOpenTypeTag(),
            .language = languageTag(engine.run.language)});
}

void recordSyllable(FenlixImpl& engine, int characters, int glyphStart)
{
    // A font may delete all but a joiner, and the characters need a glyph to be found by.
    if (engine.strikes.getCount() == glyphStart)
        engine.appendSpecialGlyph(engine.currentFont->getSpaceGlyph(), GlyphKind::base, 0);
    // One character that became one glyph needs no record. Five characters that became four glyphs
    // are noted as 5 and 4.
    const int glyphs = engine.strikes.getCount() - glyphStart;
    if (characters > 1 || glyphs > 1)
        engine.editLog.RecordReplace(characters, glyphStart, glyphs);
}

WRIndicScript::WRIndicScript(FenlixImpl& engine, const IndicBlock& block, int nodeValue)
    : WRNamedScript(engine, block.name, block.script, block.tag, {.marksHaveNoAdvance = false})
    , block_(block)
    , nodeValue_(nodeValue)
{
}

bool WRIndicScript::acceptsChar(char32_t code) const
{
    // Dandas are Devanagari's code points, so scripts that borrow them must accept them beside
    // their own.
    return (block_.borrowsDandas && dandas.holds(code)) || WRScript::acceptsChar(code);
}

std::span<const Tag> WRIndicScript::getPositioningFeatures() const
{
    static constexpr Tag tags[] = {"abvm"_tag, "blwm"_tag};
    return tags;
}

WRScript::ComponentLocator WRIndicScript::getComponentLocator() const
{
    return [](FenlixImpl&, int) { return 0; };
}

std::uint32_t WRIndicScript::filterPlacementFlags(std::uint32_t) const
{
    return unlessFontPlaces;
}

std::optional<int> WRIndicScript::processCluster(int position, int glyphStart)
{
    syllable_ = {};
    nodes_.clear();
    start_ = next_ = position;
    // Loads the first character into ahead_, which the parsing looks at before it takes anything.
    readAhead();
    parseSyllable();

    syllableChars_.clear();
    syllableRanges_.clear();
    presentationRanges_.clear();
    glyphStart_ = glyphStart;
    // Needs the vowel sign that parsing has found, and must be known before anything is written.
    vowelParts_ = block_.getVowelParts(syllable_.vowelSign);
    switch (syllable_.type) {
    case SyllableType::none:
        // Nothing has been written by now, so WRScript can start afresh from the same position.
        return WRScript::processCluster(position, glyphStart);
    case SyllableType::consonant:
        findBaseConsonant();
        writeSyllable();
        break;
    case SyllableType::halant:
        findBaseConsonant();
        writeHalantSyllable();
        break;
    case SyllableType::independentVowel:
        write({syllable_.independentVowel, syllable_.aboveModifier, syllable_.tiryakSign,
            syllable_.visargaSign, syllable_.stressSign});
        break;
    case SyllableType::loneVowelSign:
        writeLoneVowelSign();
        break;
    case SyllableType::loneMark:
        write({engine_.getLoneMarkBase(), syllable_.vowelSign});
    }
    addSyllableFeatures();
    emitGlyphs();
    return next_;
}

bool WRIndicScript::formsOneGlyph(
    std::u32string_view codes, std::initializer_list<FeatureRange> ranges)
{
    // Uses a buffer of its own, so that asking leaves the line's glyphs untouched. An empty text
    // gives false.
    probeStrikes_.resize(0);
    for (const char32_t code : codes)
        probeStrikes_.append().glyph = engine_.currentFont->getGlyphForChar(code);
    applyIndicRanges(engine_, probeStrikes_, ranges);
    return probeStrikes_.getCount() == 1;
}

void WRIndicScript::emitGlyphs()
{
    FenlixFont& font = *engine_.currentFont;
    // Taken before any glyph is appended, so that cutting back drops just the notes made for this
    // syllable.
    const int version = engine_.editLog.version();
    engine_.run.style = engine_.chars.at(start_).style;
    // All from the syllable's font: a joiner or a vowel's part must not ask for another.
    for (const char32_t code : syllableChars_) {
        if (code == zeroWidthJoiner && !block_.hasTwoPasses)
            engine_.appendSpecialGlyph(font.getZwjGlyph(), GlyphKind::base, 0);
        else
            engine_.appendGlyph(&font.GetCodeInfo(code), noCharacter, 1);
    }
    // A second glyph of a character was noted, but the syllable's record will count it.
    engine_.editLog.cutBackTo(version);
    // The glyphs were appended without a character, so the flags are copied from the last
    // character of the syllable to its first glyph.
    engine_.strikes.at(glyphStart_).charFlags = engine_.chars.at(next_ - 1).charFlags;

    localLog_.clear(0);
    if (block_.hasTwoPasses)
        applyInTwoPasses();
    else
        applyInOnePass();
    recordSyllable(engine_, next_ - start_, glyphStart_);
}

void WRIndicScript::applyInOnePass()
{
    for (const FeatureRange& range : presentationRanges_)
        syllableRanges_.add(range);
    engine_.applyToSyllable(glyphStart_, syllableRanges_, localLog_);

    // Joiners are known by their advance: in a font without one they look like missing letters.
    StrikeBuffer& strikes = engine_.strikes;
    // Runs backwards, so that a removal doesn't shift the glyphs still to be visited. A glyph that
    // the font put in a joiner's place fails the second test and gets its natural advance.
    for (int i = strikes.getCount() - 1; i >= glyphStart_; --i) {
        if (strikes.at(i).hasFixedAdvance()
            && strikes.at(i).glyph == engine_.currentFont->getZwjGlyph())
            strikes.remove(i, 1);
        else
            strikes.at(i).fixedAdvance = naturalAdvance;
    }
}

void WRIndicScript::applyInTwoPasses()
{
    engine_.applyToSyllable(glyphStart_, syllableRanges_, localLog_);
    // Only the first pass may run before this: the presentation features must see the vowel beside
    // its base.
    if (vowelParts_.preBase && syllable_.type == SyllableType::consonant)
        movePreBaseMatraGlyph(glyphStart_ + getVowelTarget());
    engine_.applyToSyllable(glyphStart_, presentationRanges_, localLog_);

    // A joiner is blanked later, but its place may hold a letter by now.
    if (syllableChars_.find(zeroWidthJoiner) == std::u32string::npos)
        return;
    const GlyphID joiner = engine_.currentFont->getGlyphForChar(zeroWidthJoiner);
    for (int i = glyphStart_; i < engine_.strikes.getCount(); ++i) {
        FenlixStrike& strike = engine_.strikes.at(i);
        strike.glyphFlags &= ~invisibleGlyph;
        // Without the test for noGlyph, a font that lacks the joiner would have its missing
        // letters hidden as well.
        if (strike.glyph == joiner && joiner != noGlyph)
            strike.glyphFlags |= invisibleGlyph;
    }
}

// Expects the vowel as the syllable's first glyph. `baseGlyph` is a place from before the first
// pass, and the local log tells where it is now.
void WRIndicScript::movePreBaseMatraGlyph(int baseGlyph)
{
    StrikeBuffer& strikes = engine_.strikes;
    const int limit
        = std::min(localLog_.MapCharToGlyph({baseGlyph, 0}).index, strikes.getCount() - 1);
    // Carries the vowel to the place before `limit`. With the syllable at 0 and a limit of 3 it
    // goes from 0 to 1 to 2, and the others move one forward. A limit of 1 moves nothing. Only the
    // glyph numbers change places, not the rest of the strikes.
    for (int i = glyphStart_; i + 1 < limit; ++i)
        std::swap(strikes.at(i).glyph, strikes.at(i + 1).glyph);
}

}
