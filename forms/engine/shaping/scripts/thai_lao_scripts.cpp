/*
 * Shapes Thai and Lao text a cluster at a time: a consonant, the marks after it and perhaps one
 * AM. The shared `processCluster` finds the end of the cluster and writes its glyphs, while the
 * Thai and Lao classes say which characters belong and which code is written for each. Lao marks
 * go out as they are; Thai ones may give way to private use codes when the font has no OpenType
 * mark positioning. That choice depends on the consonant and on what is already above it, so marks
 * are written in text order with one flag carried along.
 */
#include "forms/engine/shaping/scripts/thai_lao_scripts.h"

#include "forms/engine/shaping/fenlix/engine.h"

namespace shaping {

namespace {

// Counts the characters after the consonant, AM included, so a cluster has at most 256 characters.
constexpr int maxMarks = 255;

constexpr char32_t thaiAA = 0x0E32, thaiAM = 0x0E33, nikhahit = 0x0E4D;
constexpr char32_t laoAA = 0x0EB2, laoAM = 0x0EB3;
constexpr CodeRange thaiLowerVowels{0x0E38, 0x0E3A};
constexpr CodeRange tallConsonants[] = {{0x0E1B}, {0x0E1D}, {0x0E1F}, {0x0E2C}};
constexpr CodeRange descendingConsonants{0x0E0E, 0x0E0F};

}

WRSouthEastAsianScript::CharClass WRSouthEastAsianScript::ClassifyClusterChar(int position)
{
    if (position >= engine_.fontRunEnd())
        return CharClass::other;
    const char32_t code = engine_.chars.at(position).code;
    const CharClass charClass = getClusterClass(code);
    // A character that the font can't map ends the cluster, even if its code is a mark.
    if (charClass == CharClass::other || !engine_.mapChar(code, position).info)
        return CharClass::other;
    return charClass;
}

// The font was chosen for the characters of the text. What stands for them comes from the same.
void WRSouthEastAsianScript::write(char32_t code, int position)
{
    engine_.run.style = engine_.chars.at(position).style;
    engine_.appendGlyph(&engine_.currentFont->GetCodeInfo(code), noCharacter, 1);
}

std::optional<int> WRSouthEastAsianScript::processCluster(int position, int glyphStart)
{
    if (ClassifyClusterChar(position) != CharClass::consonant)
        return WRScript::processCluster(position, glyphStart);
    char32_t base = engine_.chars.at(position).code;
    int end = position + 1;
    bool hasAM = false;
    for (; end - position <= maxMarks && !hasAM; ++end) {
        const CharClass next = ClassifyClusterChar(end);
        // The consonant is written before its marks but its form can depend on them, so the whole
        // cluster is read before anything is written.
        if (next == CharClass::mark)
            base = adjustBaseForMark(base, engine_.chars.at(end).code);
        else if (next == CharClass::am)
            hasAM = true;
        else
            break;
    }

    write(base, position);
    // `write` appends glyphs without a character, so the flags of the consonant are carried over
    // by hand. This needs `glyphStart` to be the index of the glyph just written.
    engine_.strikes.at(glyphStart).charFlags = engine_.chars.at(position).charFlags;
    // The circle goes first and counts as an upper mark, so a tone mark that stands before AM in
    // the text is treated as the second one.
    if (hasAM)
        write(getAmUpperPart(base), position + 1);
    bool hasUpperMark = hasAM;
    for (int i = position + 1; i < end; ++i)
        write(getClusterMark(base, engine_.chars.at(i).code, hasUpperMark), i);
    // AM yields two glyphs, so there is one more glyph than characters: consonant, tone mark and
    // AM are 3 characters and 4 glyphs.
    if (hasAM)
        engine_.editLog.RecordReplace(end - position, glyphStart, end - position + 1);
    return end;
}

WRThaiScript::WRThaiScript(FenlixImpl& engine)
    : WRSouthEastAsianScript(engine, "Thai", ScriptCode::thai, "thai"_tag)
{
}

WRThaiScript::CharClass WRThaiScript::getClusterClass(char32_t code) const
{
    constexpr CodeRange consonants[] = {{0x0E01, 0x0E23}, {0x0E25}, {0x0E27, 0x0E2E}};
    constexpr CodeRange marks[] = {{0x0E31}, {0x0E34, 0x0E3A}, {0x0E47, 0x0E4E}};
    if (isInRanges(code, consonants))
        return CharClass::consonant;
    if (isInRanges(code, marks))
        return CharClass::mark;
    return code == thaiAM ? CharClass::am : CharClass::other;
}

char32_t WRThaiScript::adjustBaseForMark(char32_t base, char32_t mark) const
{
    if (!thaiLowerVowels.holds(mark))
        return base;
    return base == 0x0E0D ? 0xF70F : base == 0x0E10 ? 0xF700 : base;
}

char32_t WRThaiScript::getAmUpperPart(char32_t base) const
{
    return isInRanges(base, tallConsonants) ? getMarkVariant(nikhahit, Variant::lowLeft) : nikhahit;
}

char32_t WRThaiScript::getClusterMark(char32_t base, char32_t mark, bool& hasUpperMark) const
{
    if (mark == thaiAM) {
        // AA starts with nothing above it.
        hasUpperMark = false;
        return thaiAA;
    }
    // Marks below leave `hasUpperMark` alone, so a tone mark after one of them still counts as the
    // first above.
    if (thaiLowerVowels.holds(mark))
        return descendingConsonants.holds(base) ? getMarkVariant(mark, Variant::low) : mark;
    // The first mark above is lowered onto the consonant, and a later one keeps its full height.
    // Over a tall consonant both move left as well.
    const bool isSecond = std::exchange(hasUpperMark, true);
    if (isInRanges(base, tallConsonants))
        return getMarkVariant(mark, isSecond ? Variant::highLeft : Variant::lowLeft);
    return isSecond ? mark : getMarkVariant(mark, Variant::low);
}

char32_t WRThaiScript::getMarkVariant(char32_t mark, Variant variant) const
{
    static constexpr struct {
        CodeRange marks;
        char32_t variantsOfFirst[3];
    } table[] = {
        {{0x0E31}, {0, 0xF710, 0xF710}},
        {{0x0E34, 0x0E37}, {0, 0xF701, 0xF701}},
        {thaiLowerVowels, {0xF718, 0, 0}},
        {{0x0E47}, {0, 0xF712, 0xF712}},
        {{0x0E48, 0x0E4C}, {0xF70A, 0xF713, 0xF705}},
        {{nikhahit}, {0, 0xF711, 0xF711}},
    };
    FenlixFont& font = *engine_.currentFont;
    if (font.queryScriptSupport(engine_.run.script, SupportQuery::marks) == Support::openType)
        return mark;
    for (const auto& row : table) {
        const char32_t first = row.variantsOfFirst[static_cast<int>(variant)];
        // The variants of a row follow each other in the order of its marks: for U+0E49 and `low`
        // this is 0xF70A + 1 = 0xF70B. For a row that doesn't hold the mark the number is
        // meaningless, and the test below drops it.
        const char32_t code = first + mark - row.marks.first;
        if (row.marks.holds(mark) && first && font.getGlyphForChar(code) != noGlyph)
            return code;
    }
    return mark;
}

WRLaotianScript::WRLaotianScript(FenlixImpl& engine)
    : WRSouthEastAsianScript(engine, "Laotian", ScriptCode::lao, "lao "_tag)
{
}

WRLaotianScript::CharClass WRLaotianScript::getClusterClass(char32_t code) const
{
    // The first range also spans unassigned codes. `ClassifyClusterChar` turns those into `other`
    // when the font has no glyph for them.
    constexpr CodeRange consonants[] = {{0x0E81, 0x0EAE}, {0x0EDC, 0x0EDD}};
    constexpr CodeRange marks[] = {{0x0EB1}, {0x0EB4, 0x0EB9}, {0x0EBB, 0x0EBC}, {0x0EC8, 0x0ECD}};
    if (isInRanges(code, consonants))
        return CharClass::consonant;
    if (isInRanges(code, marks))
        return CharClass::mark;
    return code == laoAM ? CharClass::am : CharClass::other;
}

char32_t WRLaotianScript::getClusterMark(char32_t, char32_t mark, bool&) const
{
    return mark == laoAM ? laoAA : mark;
}

}
