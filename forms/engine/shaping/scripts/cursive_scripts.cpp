/*
 * Works out which shape each letter of a cursive run takes and how its join to the letter before
 * may be stretched. applyContextualForms has computeJoining fill the engine's joiningForms, one
 * entry per glyph of the run, and then lets the font apply them. For Arabic, refineGlyphClasses
 * narrows the join kinds that computeJoining left in glyphProps, so it has to come later. Syriac
 * instead corrects the forms of its alaph inside computeJoining. Both rely on the joining class
 * bits, which mean different things in the two scripts.
 */
#include "forms/engine/shaping/scripts/cursive_scripts.h"

#include "forms/engine/shaping/fenlix/engine.h"

namespace shaping {

namespace {

// What Arabic shares with Syriac: comma, semicolon, question mark, hamza and tatweel.
constexpr CodeRange sharedSigns[] = {{0x060C}, {0x061B}, {0x061F}, {0x0621}, {tatweel}};

}

// Gives the class as a set of bits, so that one test can cover several kinds of letter. A lam
// 0x0644 gives 8 + 1 = 9, an alef 0x0627 gives 16 + 1 = 17, the Syriac dalath 0x0715 gives 4 + 2 =
// 6 and alaph 0x0710 gives 4 + 1 = 5. Letters in none of the tables give 0.
std::uint8_t GetJoiningClass(char32_t code)
{
    constexpr CodeRange alefs[]
        = {{0x0622, 0x0623}, {0x0625}, {0x0627}, {0x0671, 0x0673}, {0x0675}};
    constexpr CodeRange lams[] = {{0x0644}, {0x06B5, 0x06B8}, {0x076A}};
    // Holds the Arabic seens together with the plain Syriac letters. Alaph, dalath and rish are
    // left out because they need a second bit.
    constexpr CodeRange seens[] = {{0x0633, 0x0634}, {0x069A, 0x069C}, {0x0712, 0x0714},
        {0x0717, 0x0729}, {0x072B, 0x072C}, {0x075C}, {0x076D}};
    constexpr CodeRange kafs[] = {{0x0643}, {0x06A9, 0x06B4}, {0x0762, 0x0764}};
    constexpr CodeRange dalaths[] = {{0x0715, 0x0716}, {0x072A}};
    constexpr char32_t alaph = 0x0710;
    if (!CodeRange{0x0600, 0x077F}.holds(code))
        return 0;
    if (isInRanges(code, alefs))
        return alefLetter | tallLetter;
    if (isInRanges(code, lams))
        return lamLetter | tallLetter;
    if (isInRanges(code, seens))
        return seenLetter;
    if (isInRanges(code, kafs))
        return kafLetter | tallLetter;
    if (isInRanges(code, dalaths))
        return seenLetter | kafLetter;
    return code == alaph ? seenLetter | tallLetter : 0;
}

WRCursiveScript::WRCursiveScript(FenlixImpl& engine, const char* name, ScriptCode code, Tag tag)
    : WRNamedScript(
        engine, name, code, tag, {.mayDropLigatures = false, .movesMarksVertically = true})
{
}

Tag WRCursiveScript::getJoiningFeature(JoiningForm form) const
{
    // Indexed by the value of the form, so the order must match the enum, with 0 for a glyph that
    // has no form. Forms past `final` get 0 here; WRSyriacScript names its extra ones itself.
    constexpr Tag tags[] = {0, "isol"_tag, "init"_tag, "medi"_tag, "fina"_tag};
    return form <= JoiningForm::final ? tags[static_cast<int>(form)] : 0;
}

void WRCursiveScript::applyContextualForms(int first, int count, LanguageCode language)
{
    // Virtual, so Syriac puts in its own step here. The forms must be complete before the font is
    // asked to apply them.
    computeJoining(first, count, language);
    applyJoiningFeatures();
}

void WRCursiveScript::applyJoiningFeatures()
{
    engine_.currentFont->applyJoiningForms(engine_);
}

const GlyphInfo& WRCursiveScript::resolvedInfo(int index, LanguageCode language)
{
    // The info belongs to the font and is filled in place. Forms are looked up only while the flag
    // is unset, and the script and language serve that look-up alone.
    GlyphInfo& info = engine_.currentFont->GetGlyphInfo(engine_.strikes.at(index).glyph);
    if (!(info.flags & GlyphInfo::formsResolved))
        engine_.currentFont->resolveJoiningForms(info, getScriptCode(), language);
    return info;
}

bool WRCursiveScript::hasForm(int index, JoiningForm form, LanguageCode language)
{
    // Synthetic forms, found by character and not by glyph, take the place of the font's own. If
    // the look-up gives null, the font's forms are used.
    const GlyphForms* synthetic = engine_.strikes.at(index).glyphFlags & hasSyntheticForms
        ? engine_.currentFont->getSyntheticForms(engine_.chars.at(index).code)
        : nullptr;
    return (synthetic ? *synthetic : resolvedInfo(index, language).forms)[form] != noGlyph;
}

bool WRCursiveScript::joinsNext(int index, int runEnd, LanguageCode language)
{
    const StrikeBuffer& strikes = engine_.strikes;
    // A letter without an initial form, such as an alef, can't join the letter after it, whatever
    // that letter is.
    if (!(strikes.at(index).glyphFlags & joinerGlyph)
        && !hasForm(index, JoiningForm::initial, language))
        return false;
    for (int next = index + 1; next < strikes.getCount(); ++next) {
        const bool isInRun = next < runEnd;
        // The current font's glyph info is used only inside the run. Past its end the strike
        // itself says whether it is a mark.
        if (isInRun ? resolvedInfo(next, language).isMark() : strikes.at(next).isMark())
            continue;
        // The first glyph that is no mark decides. Beyond the run only a joiner glyph can make the
        // join, as the forms there aren't looked up.
        return strikes.at(next).glyphFlags & joinerGlyph
            || (isInRun && hasForm(next, JoiningForm::final, language));
    }
    return false;
}

// Walks the run once, carrying over whether the letter before joins forwards. Three letters that
// join on both sides become initial, medial and final. With an alef in the middle they become
// initial, final and isolated, because the alef doesn't join forwards.
void WRCursiveScript::computeJoining(int first, int count, LanguageCode language)
{
    using enum JoiningForm;
    StrikeBuffer& strikes = engine_.strikes;
    // Marks and glyphs without forms are skipped below and keep `none`. Entries count from the
    // start of the run, not of the text.
    engine_.joiningForms.assign(count, none);
    // Steps back over marks to find what the run's first letter leans on. As at the run's end,
    // only a joiner glyph joins across the border.
    int before = first - 1;
    while (before >= 0 && strikes.at(before).isMark())
        --before;
    bool isJoined = before >= 0 && strikes.at(before).glyphFlags & joinerGlyph;
    bool mayStretch = true;
    bool followsKashida = false;
    for (int i = first; i < first + count; ++i) {
        const GlyphInfo& info = resolvedInfo(i, language);
        if (info.isMark())
            continue;
        // A glyph without an isolated form breaks the chain, so the next letter starts afresh as
        // if nothing stood before it.
        if (info.forms[isolated] == noGlyph) {
            isJoined = followsKashida = false;
            mayStretch = true;
            continue;
        }
        FenlixStrike& strike = strikes.at(i);
        const bool joinsForwards = joinsNext(i, first + count, language);
        const JoiningForm form
            = joinsForwards ? (isJoined ? medial : initial) : (isJoined ? final : isolated);
        // A joiner glyph keeps its isolated shape, though it still links the letters on its two
        // sides.
        engine_.joiningForms[i - first] = strike.glyphFlags & joinerGlyph ? isolated : form;

        const bool isKashida = strike.glyphKind == GlyphKind::typedKashida;
        if (isJoined) {
            // Describes the join to the letter before, so it is written only where there is one.
            // An unstretchable join outranks a neighbouring kashida.
            strike.glyphProps = !mayStretch    ? GlyphProps::unstretchable
                : followsKashida && !isKashida ? GlyphProps::joinedToKashida
                                               : GlyphProps::joined;
        }
        // Must come before mayStretch is worked out, which reads this flag to decide about the
        // join to the next letter.
        if (!engine_.getKashidaFlag(strike.runInfo.style))
            strike.glyphFlags |= noKashidaBefore;
        // May stay stale when nothing is joined. That does no harm, since it is read only for a
        // joined letter, and the letter before has then just set it.
        if (joinsForwards)
            mayStretch = !(strike.glyphFlags & noKashidaBefore);
        isJoined = joinsForwards;
        followsKashida = isKashida;
    }
}

template <class Visit> void WRCursiveScript::forEachLetter(int first, int count, Visit visit)
{
    // Starts at 0, so a letter in front of the run has no influence on the first one.
    std::uint8_t before = 0;
    for (int i = first; i < first + count; ++i) {
        const GlyphInfo& info = engine_.currentFont->GetGlyphInfo(engine_.strikes.at(i).glyph);
        if (info.isMark())
            continue;
        const bool hasForms = info.forms[JoiningForm::isolated] != noGlyph;
        const std::uint8_t joiningClass = hasForms ? engine_.chars.at(i).joiningClass : 0;
        if (hasForms)
            visit(i, joiningClass, before);
        before = joiningClass;
    }
}

WRArabicScript::WRArabicScript(FenlixImpl& engine)
    : WRCursiveScript(engine, "Arabic", ScriptCode::arabic, "arab"_tag)
{
}

bool WRArabicScript::acceptsChar(char32_t code) const
{
    constexpr CodeRange others[] = {{0xFD3D}, {0xFDFD}, {0xF600, 0xF6FF}};
    return WRScript::acceptsChar(code) || isCommonPunctuation(code) || isInRanges(code, others);
}

bool WRArabicScript::isNeutralChar(char32_t code) const
{
    // WRSyriacScript accepts the same signs, so they count as neutral here and not as Arabic
    // letters.
    return isInRanges(code, sharedSigns) || WRScript::isNeutralChar(code);
}

void WRArabicScript::refineGlyphClasses(int first, int count)
{
    forEachLetter(first, count, [&](int index, int letter, int before) {
        FenlixStrike& strike = engine_.strikes.at(index);
        // Narrows only the plain joins. Unjoined letters, unstretchable joins and joins to a
        // kashida keep what computeJoining gave them.
        if (strike.glyphProps != GlyphProps::joined)
            return;
        // Lam (9) before alef (17) matches here, and no kashida may come between them. Kaf (3)
        // before lam (9) reaches the last branch, which brings them close without setting that
        // flag.
        if (before & lamLetter && letter & alefLetter) {
            strike.glyphProps = GlyphProps::joinedClosely;
            strike.glyphFlags |= noKashidaBefore;
        } else if (before & seenLetter) {
            strike.glyphProps = GlyphProps::joinedToSeen;
        } else if (before & kafLetter && letter & tallLetter) {
            strike.glyphProps = GlyphProps::joinedClosely;
        }
    });
}

WRSyriacScript::WRSyriacScript(FenlixImpl& engine)
    : WRCursiveScript(engine, "Syriac", ScriptCode::syriac, "syrc"_tag)
{
}

bool WRSyriacScript::acceptsChar(char32_t code) const
{
    // Arabic digits and vowel marks, and combining marks from the general block that starts at
    // U+0300.
    constexpr CodeRange borrowed[] = {{0x0660, 0x0670}, {0x064B, 0x0655}, {0x0303, 0x0304},
        {0x0306, 0x0307}, {0x030A}, {0x0320}, {0x0323, 0x0325}, {0x032D, 0x032E}, {0x0330, 0x0331}};
    return WRScript::acceptsChar(code) || isInRanges(code, borrowed)
        || isInRanges(code, sharedSigns);
}

Tag WRSyriacScript::getJoiningFeature(JoiningForm form) const
{
    switch (form) {
    case JoiningForm::final2:
        return "fin2"_tag;
    case JoiningForm::final3:
        return "fin3"_tag;
    case JoiningForm::medial2:
        return "med2"_tag;
    default:
        return WRCursiveScript::getJoiningFeature(form);
    }
}

void WRSyriacScript::computeJoining(int first, int count, LanguageCode language)
{
    // Has to run first: it fills joiningForms and resolves the glyph forms, which forEachLetter
    // reads without resolving them.
    WRCursiveScript::computeJoining(first, count, language);
    forEachLetter(first, count, [&](int index, int letter, int before) {
        // Among the Syriac letters only alaph has the tall bit, and every Syriac letter in the
        // tables has the seen bit.
        const bool isAlaphAfterLetter = before & seenLetter && letter & tallLetter;
        if (!isAlaphAfterLetter)
            return;
        int next = index + 1;
        while (next < first + count && engine_.currentFont->isMark(engine_.strikes.at(next).glyph))
            ++next;
        // The run's end counts as the end of the word, as does a character without the seen bit,
        // such as a space.
        const bool endsWord
            = next == first + count || !(engine_.chars.at(next).joiningClass & seenLetter);
        JoiningForm& form = engine_.joiningForms[index - first];
        // An alaph joined to the letter before takes medial2 inside a word and stays final at its
        // end. An unjoined one at the end takes final3 after a dalath or rish (6 & 2) and final2
        // after another letter, such as 0x0717 with class 4.
        if (!endsWord && form == JoiningForm::final)
            form = JoiningForm::medial2;
        else if (endsWord && form == JoiningForm::isolated)
            form = before & kafLetter ? JoiningForm::final3 : JoiningForm::final2;
    });
}

}
