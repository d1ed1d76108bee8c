/*
 * Shapes with what a font's Unicode cmap offers: presentation forms serve as joining forms, and
 * precomposed characters as ligatures of their decompositions. readMetrics makes the font
 * instance, registers the ranges of possible ligatures and classifies marks. lookupCharGlyphs
 * fills in a character's glyph and its forms, or turns to findStandIn when the cmap lacks it.
 * findLigatureSet builds a set when it is first asked for, under the lock that readMetrics also
 * takes, and makeLigatureEntry picks the component glyphs from the forms that the lookups
 * recorded.
 */
#include "forms/engine/shaping/fenlix/fonts/unicode_font.h"

#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/unicode/char_properties.h"
#include "forms/engine/shaping/unicode/languages.h"

#include <mutex>

namespace shaping {

namespace {

// Ranges are walked as they are listed, so entries reach the set in this order and not by
// character number: U+FDF3 comes ahead of U+FC00.
constexpr CodeRange arabicStandard[] = {{0xFDF3, 0xFDF8}, {0xFD50, 0xFD8F}, {0xFD92, 0xFDC7},
    {0xFDF0, 0xFDF2}, {0xFDF9}, {0xFBEA, 0xFBFB}, {0xFC00, 0xFD3D}};
constexpr CodeRange arabicRequired[] = {{0xFDF2}, {0xE818}, {0xFC5E, 0xFC63}, {0xFEF5, 0xFEFC}};
constexpr CodeRange hebrewRequired[]
    = {{0xFB2C, 0xFB2D}, {0xE805}, {0xFB2A, 0xFB2B}, {0xFB2E, 0xFB36}, {0xFB38, 0xFB3C}, {0xFB3E},
        {0xFB40, 0xFB41}, {0xFB43, 0xFB44}, {0xFB46, 0xFB4E}, {0xE802, 0xE804}};
constexpr CodeRange hebrewDiscretionary[] = {{0xFB1F}, {0xFB4F}};
// The gaps pass over letters that Unicode does not decompose, such as U+00D8. The block with the
// Vietnamese letters of two accents comes first.
constexpr CodeRange romanRequired[] = {{0x1EA0, 0x1EFF}, {0x00C0, 0x00D6}, {0x00D9, 0x00DD},
    {0x00E0, 0x00E5}, {0x00E7, 0x00EF}, {0x00F1, 0x00F6}, {0x00F9, 0x00FD}, {0x00FF, 0x010F},
    {0x0112, 0x0125}, {0x0128, 0x012F}, {0x0134, 0x0137}, {0x0139, 0x013E}, {0x0143, 0x0148},
    {0x014C, 0x0151}, {0x0154, 0x0165}, {0x0168, 0x017E}, {0x01A0, 0x01A1}, {0x01AF, 0x01B0},
    {0x01CD, 0x01DC}, {0x01DE, 0x01E3}, {0x01E6, 0x01F0}, {0x01F4, 0x0217}, {0x1E00, 0x1E9B}};
constexpr CodeRange armenianRequired[] = {{0xFB13, 0xFB17}};
// U+FB01 and U+FB03 are left out because they contain an i: a ligature can hide its dot, and
// Turkish tells the dotted i from the dotless one.
constexpr CodeRange turkishStandard[] = {{0xFB04}, {0xFB00}, {0xFB02}, {0xFB05, 0xFB06}};
constexpr CodeRange longSLigatures[] = {{0xFB05, 0xFB06}};
// The ligatures of three letters, U+FB03 and U+FB04, come before those of two that begin the same
// way.
constexpr CodeRange romanStandard[] = {{0xFB03, 0xFB04}, {0xFB00, 0xFB02}, {0xFB05, 0xFB06}};
constexpr CodeRange greekRequired[]
    = {{0x1F82, 0x1F87}, {0x1F8A, 0x1F8F}, {0x1F92, 0x1F97}, {0x1F9A, 0x1F9F}, {0x1FA2, 0x1FA7},
        {0x1FAA, 0x1FAF}, {0x0390}, {0x03B0}, {0x1F02, 0x1F07}, {0x1F0A, 0x1F15}, {0x1F12, 0x1F15},
        {0x1F1A, 0x1F1D}, {0x1F22, 0x1F27}, {0x1F2A, 0x1F2F}, {0x1F32, 0x1F37}, {0x1F3A, 0x1F3F},
        {0x1F42, 0x1F45}, {0x1F4A, 0x1F4D}, {0x1F52, 0x1F57}, {0x1F5B}, {0x1F5D}, {0x1F5F},
        {0x1F62, 0x1F67}, {0x1F6A, 0x1F6F}, {0x1F80, 0x1F81}, {0x1F88, 0x1F89}, {0x1F90, 0x1F91},
        {0x1F98, 0x1F99}, {0x1FA0, 0x1FA1}, {0x1FA8, 0x1FA9}, {0x1FB2, 0x1FB4}, {0x1FB7},
        {0x1FC2, 0x1FC4}, {0x1FC7}, {0x1FD2, 0x1FD3}, {0x1FE2, 0x1FE3}, {0x1FE7}, {0x1FF2},
        {0x1FF4}, {0x1FF7}, {0x0385, 0x0386}, {0x0388, 0x038A}, {0x038C}, {0x038E, 0x038F},
        {0x03AA, 0x03B0}, {0x03AA, 0x03AF}, {0x03CA, 0x03CE}, {0x03D3, 0x03D4}, {0x1F00, 0x1F01},
        {0x1F08, 0x1F09}, {0x1F10, 0x1F11}, {0x1F18, 0x1F19}, {0x1F20, 0x1F21}, {0x1F28, 0x1F29},
        {0x1F30, 0x1F31}, {0x1F38, 0x1F39}, {0x1F40, 0x1F41}, {0x1F48, 0x1F49}, {0x1F50, 0x1F51},
        {0x1F59}, {0x1F60, 0x1F61}, {0x1F68, 0x1F69}, {0x1F70, 0x1F7D}, {0x1FB0, 0x1FB1}, {0x1FB6},
        {0x1FB6, 0x1FBC}, {0x1FC1}, {0x1FC6}, {0x1FC8, 0x1FD1}, {0x1FD6, 0x1FDB}, {0x1FDD, 0x1FE1},
        {0x1FE4, 0x1FE6}, {0x1FE8, 0x1FEE}, {0x1FF3}, {0x1FF6}, {0x1FF8, 0x1FFC}};

// Each range is inclusive and carries the class that classifyMarks stores with the glyph. Shadda
// and its ligatures U+FC5E to U+FC63 share class 4, so a ligated shadda counts like a single one.
constexpr std::pair<CodeRange, std::uint32_t> markClasses[]
    = {{{0x0591, 0x05AF}, 10}, {{0x05B0, 0x05BB}, 8}, {{0x05BC, 0x05BC}, 9}, {{0x05BD, 0x05BD}, 8},
        {{0x05BF, 0x05BF}, 9}, {{0x05C1, 0x05C2}, 9}, {{0x05C4, 0x05C5}, 8}, {{0x05C7, 0x05C7}, 8},
        {{0x0610, 0x0615}, 6}, {{0x064B, 0x0650}, 5}, {{0x0651, 0x0651}, 4}, {{0x0652, 0x0653}, 5},
        {{0x0654, 0x0655}, 2}, {{0x0656, 0x065E}, 5}, {{0x0670, 0x0670}, 5}, {{0x06D6, 0x06DC}, 6},
        {{0x06DF, 0x06E3}, 6}, {{0x06E4, 0x06E4}, 5}, {{0x06E7, 0x06E8}, 6}, {{0x06EA, 0x06ED}, 6},
        {{0xE818, 0xE818}, 4}, {{0xFC5E, 0xFC63}, 4}, {{0xFE70, 0xFE70}, 5}, {{0xFE72, 0xFE72}, 5},
        {{0xFE74, 0xFE74}, 5}, {{0xFE76, 0xFE76}, 5}, {{0xFE78, 0xFE78}, 5}, {{0xFE7A, 0xFE7A}, 5},
        {{0xFE7C, 0xFE7C}, 4}, {{0xFE7E, 0xFE7E}, 5}};

// Shadda with fathatan, where Arabic fonts have long had it.
constexpr char32_t privateShaddaLigature = 0xE818;

std::optional<GlyphID> fakedGlyphOf(char32_t ch, bool hasHebrew)
{
    constexpr std::pair<char32_t, int> hebrewPoints[]
        = {{0x05F2, -6}, {0x05BC, -5}, {0x05C1, -4}, {0x05C2, -3}};
    // The difference falls below zero: U+0300 gives -0x60 and U+034F gives -0x11. These numbers
    // stay clear of -6 to -3, which the Hebrew points use.
    if (CodeRange{0x0300, 0x034F}.holds(ch))
        return ch - 0x360;
    for (const auto& [point, glyph] : hebrewPoints) {
        if (hasHebrew && ch == point)
            return glyph;
    }
    return std::nullopt;
}

}

bool FenlixFontUC::readMetrics(FontID id)
{
    FenlixFont::readMetrics(id);
    isSymbolFont_ = isSymbolFontName(getFontAccess().getFontName(id));
    if (!makeFontInstance(getFontAccess().getUnicodeCMap(id)))
        return false;
    finishSetUp();
    // One letter, U+05EA, stands for the whole script. The test needs the font instance made
    // above, as mapCharacter finds nothing without one.
    hasHebrew_ = mapCharacter(0x05EA).has_value();
    {
        using enum LigatureMode;
        using enum ScriptCode;
        constexpr LanguageCode any = LigatureSet::anyLanguage;
        const std::lock_guard guard(ligatureSetLock_);
        // The sets are registered with their ranges alone. Looking up all these characters is put
        // off until findLigatureSet is asked for a set, so scripts that a text does not use cost
        // nothing.
        for (const LigatureSet& set : std::initializer_list<LigatureSet>{
                 {standard, arabic, any, arabicStandard},
                 {required, arabic, any, arabicRequired},
                 {required, hebrew, any, hebrewRequired},
                 {discretionary, hebrew, any, hebrewDiscretionary},
                 {required, roman, any, romanRequired},
                 {required, armenian, any, armenianRequired},
                 {required, greek, any, greekRequired},
                 {standard, roman, languages::turkish, turkishStandard},
                 {standard, roman, languages::italian, longSLigatures},
                 {standard, roman, languages::portuguese, longSLigatures},
                 {standard, roman, any, romanStandard},
             })
            ligatureSets_.appendLigatureSet(set);
    }
    // Every tab and object of a line is a font of two glyphs, and these records would double its
    // size.
    if (getFontAccess().getFontGlyphCount(id) > 2)
        classifyMarks();
    return true;
}

void FenlixFontUC::classifyMarks()
{
    for (const auto& [range, markClass] : markClasses) {
        for (char32_t ch = range.first; ch <= range.last; ++ch) {
            if (const GlyphID glyph = getGlyphForChar(ch); glyph != noGlyph) {
                GetGlyphInfo(glyph).setClassFlags(GlyphInfo::mark);
                GetGlyphInfo(glyph).markClass = markClass;
            }
        }
    }
    // Tamil and Bengali vowel signs that follow their consonant in the text but are drawn before
    // it.
    for (const char32_t vowel : {0x0BC6, 0x0BC7, 0x0BC8, 0x09BF, 0x09C7, 0x09C8}) {
        if (const GlyphID glyph = getGlyphForChar(vowel); glyph != noGlyph)
            GetGlyphInfo(glyph).setClassFlags(GlyphInfo::preBaseVowel);
    }
}

std::optional<GlyphID> FenlixFontUC::mapCharacter(char32_t ch)
{
    // Having no font instance looks the same to callers as a character that the cmap lacks.
    return getFontInstance() ? getFontAccess().findGlyph(getFontID(), {&ch, 1}, cmap_)
                             : std::nullopt;
}

bool FenlixFontUC::substituteChar(CodeInfo& info)
{
    constexpr std::pair<char32_t, char32_t> lookAlikes[]
        = {{'\t', ' '}, {'"', 0x05F4}, {'\'', 0x05F3}, {':', 0x05C3}, {0x05BE, 0x2013}};
    // Pairs work in both directions: a quotation mark falls back to U+05F4, and U+05F4 to a
    // quotation mark. The partner is looked up by the cmap alone, so two missing partners cannot
    // send the search back and forth.
    const auto pair = std::ranges::find_if(lookAlikes,
        [&](const auto& both) { return both.first == info.ch || both.second == info.ch; });
    if (pair != std::end(lookAlikes)) {
        info.glyph
            = mapCharacter(pair->first == info.ch ? pair->second : pair->first).value_or(noGlyph);
    } else if (isSymbolFont_ && info.ch <= 0xFF) {
        const char code = static_cast<char>(info.ch);
        // Starts as the missing glyph, so a call that leaves it untouched counts as not found. No
        // cmap is passed, and the character number itself serves as the byte, which is why the
        // branch stops at 0xFF.
        GlyphID glyph = getMissingGlyph();
        int count = 0;
        if (getFontAccess().mapChars16(getFontID(), {&code, 1}, nullptr, {&glyph, 1}, count)
                == Result::success
            && glyph != getMissingGlyph())
            info.glyph = glyph;
    }
    return info.glyph != noGlyph;
}

void FenlixFontUC::findStandIn(CodeInfo& info)
{
    // A glyph that the font really has is preferred to a faked one. If neither is found, the
    // character keeps noGlyph.
    if (!getFontInstance() || substituteChar(info))
        return;
    if (const auto faked = fakedGlyphOf(info.ch, hasHebrew_))
        info.glyph = GetFakedGlyphInfo(*faked, getMissingGlyph()).glyph;
}

void FenlixFontUC::lookupCharGlyphs(CodeInfo& info)
{
    const auto glyph = mapCharacter(info.ch);
    if (!glyph)
        return findStandIn(info);
    info.glyph = *glyph;
    GlyphInfo& letter = GetGlyphInfo(*glyph);
    // Characters can share a glyph, so a class that has been settled already is not overwritten by
    // that of a later character.
    if (!(letter.flags & GlyphInfo::classified))
        letter.flags = flagsOfClass(GetCharGlyphClass(info.ch));
    // Tatweel joins on both sides and looks the same in every position, so it stands for all four
    // of its forms.
    const PositionalForms forms = info.ch == tatweel
        ? PositionalForms{tatweel, tatweel, tatweel, tatweel}
        : GetPositionalForms(info.ch);
    if (!forms.isolated)
        return;
    // In the order of JoiningForm, which starts with isolated at 1; the loop subtracts one to find
    // the place.
    const char32_t formChars[] = {forms.isolated, forms.initial, forms.medial, forms.final};
    for (const JoiningForm form : GlyphForms::all) {
        const char32_t formChar = formChars[static_cast<int>(form) - 1];
        const auto formGlyph = formChar ? mapCharacter(formChar) : std::nullopt;
        // A form that maps to the letter's own glyph is no separate form and is not recorded.
        // Tatweel is excepted, because there the same glyph is the right answer.
        if (!formGlyph || (formGlyph == glyph && info.ch != tatweel))
            continue;
        letter.forms[form] = *formGlyph;
        if (GlyphInfo& shaped = GetGlyphInfo(*formGlyph); !(shaped.flags & GlyphInfo::classified))
            shaped.flags
                = letter.flags | (form >= JoiningForm::medial ? GlyphInfo::joinsBackwards : 0);
    }
}

std::optional<LigatureEntry> FenlixFontUC::makeLigatureEntry(
    char32_t ligature, GlyphID glyph, std::u32string_view letters)
{
    using enum JoiningForm;
    if (letters.size() < 2 || letters.size() > 5)
        return std::nullopt;
    LigatureEntry entry{{}, true, glyph};
    for (const char32_t letter : letters)
        entry.components.push_back(getGlyphForChar(letter));
    // A ligature whose parts the font cannot show one by one gets no entry.
    if (std::ranges::count(entry.components, noGlyph))
        return std::nullopt;
    const auto isSpacing = [this](GlyphID component) { return !isMark(component); };
    // Marks between the letters may be skipped only if no component is a mark. For e with an acute
    // accent, skipping marks would pass over the accent that has to match.
    entry.skipsMarks = std::ranges::all_of(entry.components, isSpacing);
    const bool isAllMarks = std::ranges::none_of(entry.components, isSpacing);

    const DecompositionType type = GetDecompositionType(ligature);
    const bool joinsBefore = type == DecompositionType::medial || type == DecompositionType::final;
    const bool joinsAfter = type == DecompositionType::medial || type == DecompositionType::initial;
    // Chooses the form in which each letter will stand when the ligature is looked for. For
    // isolated lam-alef, U+FEFB, lam starts unjoined and becomes initial, and alef becomes final.
    // For the final one, U+FEFC, the run starts joined, so lam becomes medial and alef again
    // final. Other types of decomposition skip the loop and keep the plain glyphs.
    bool isJoined = joinsBefore;
    for (auto component = entry.components.begin(), end = entry.components.end();
         component != end && (joinsBefore || joinsAfter || type == DecompositionType::isolated);
         ++component) {
        // Marks have no joining form and do not interrupt the joining of the letters around them.
        if (!isSpacing(*component))
            continue;
        const GlyphForms forms = GetGlyphInfo(*component).forms;
        // Components are replaced from front to back, so the next one is still the plain glyph,
        // under which the forms are recorded.
        const auto next = std::find_if(component + 1, end, isSpacing);
        const bool joinsNext = forms[initial] != noGlyph
            && (next == end ? joinsAfter : GetGlyphInfo(*next).forms[final] != noGlyph);
        *component
            = forms[joinsNext ? (isJoined ? medial : initial) : (isJoined ? final : isolated)];
        // Without the needed form the sequence cannot occur in shaped text, and the ligature is
        // given up.
        if (*component == noGlyph)
            return std::nullopt;
        isJoined = joinsNext;
    }
    if (GlyphInfo& info = GetGlyphInfo(glyph); !(info.flags & GlyphInfo::classified)) {
        info.flags = (isAllMarks ? GlyphInfo::mark : GlyphInfo::ligature)
            | (joinsBefore ? GlyphInfo::joinsBackwards : 0);
    }
    return entry;
}

const LigatureSet* FenlixFontUC::findLigatureSet(
    LigatureMode mode, ScriptCode script, LanguageCode language)
{
    LigatureSet* set = ligatureSets_.findLigatureSet(mode, script, language);
    // Held through the whole build, so that two threads asking for the same set do not both build
    // it.
    const std::lock_guard guard(ligatureSetLock_);
    if (!set || set->isBuilt())
        return set;
    const bool hasSeen = mapCharacter(0x0633).has_value();
    std::vector<LigatureEntry> entries;
    for (const CodeRange& range : set->characters()) {
        for (char32_t ligature = range.first; ligature <= range.last; ++ligature) {
            const auto glyph = mapCharacter(ligature);
            if (!glyph)
                continue;
            // A private code point can mean anything in another font, so U+E818 is read as shadda
            // with fathatan only if the font also has the Arabic letter U+0633. A character with
            // several decompositions gives an entry for each that the font can match.
            for (const std::u32string& letters : ligature == privateShaddaLigature && hasSeen
                    ? std::vector<std::u32string>{U"\u0651\u064B"}
                    : GetDecompositions(ligature)) {
                if (auto entry = makeLigatureEntry(ligature, *glyph, letters))
                    entries.push_back(std::move(*entry));
            }
        }
    }
    set->build(std::move(entries));
    return set;
}

}
