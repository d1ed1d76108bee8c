/*
 * Reaches glyphs through codes of one byte, for Arabic fonts that draw a letter form with one code
 * or two and for fonts that follow a code page. For the Arabic ones readMetrics makes the font
 * instance and builds two ligature sets from the byte tables; lookupCharGlyphs then takes a
 * letter's codes from the subclass and files the glyphs under the isolated ones. placeMark centres
 * a mark on its base by their glyph boxes. The code page font instead maps its whole range in
 * readMetrics. Both turn codes into glyphs through mapCodes, which yields a glyph for each code or
 * nothing.
 */
#include "forms/engine/shaping/fenlix/fonts/platform_fonts.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/unicode/code_pages.h"

namespace shaping {

namespace {

// The bytes of the letters or marks that are replaced, and the byte of the ligature that replaces
// them.
struct PlatformLigature {
    std::string_view components;
    std::uint8_t code;
};

constexpr PlatformLigature platformRequired[] = {{"\x64\x83", 0xD5}, {"\x64\xB8\xC2", 0xF6},
    {"\x71\x6B", 0x76}, {"\x71\x6C", 0x77}, {"\x71\x6D", 0x78}, {"\x71\x6E", 0x73},
    {"\x71\x6F", 0x74}, {"\x71\x70", 0x75}, {"\xB8\x83", 0xEE}};
constexpr PlatformLigature platformStandard[] = {{"\x48\xBB", 0xCC}, {"\x48\xBC", 0xCD},
    {"\x4A\x8E", 0xCE}, {"\x4A\x8F", 0xCF}, {"\x4A\x91", 0xD0}, {"\x4A\x92", 0xD1},
    {"\x4A\xBB", 0xD2}, {"\x4A\xBC", 0xD3}, {"\x61\xC8", 0xD4}, {"\x64\x8E", 0xD6},
    {"\x64\x91", 0xD7}, {"\x64\x94", 0xD8}, {"\x64\xBB\xD6", 0xF3}, {"\x64\xBB\xD7", 0xF4},
    {"\x64\xBB\xD8", 0xF5}, {"\x64\xBB", 0xD9}, {"\x64\xBC", 0xDA}, {"\x64\xC5", 0xDB},
    {"\x64\xC8", 0xDC}, {"\x65\x8E", 0xDD}, {"\x65\x91", 0xDE}, {"\x65\x94", 0xDF},
    {"\x65\xBB", 0xE0}, {"\x65\xBC", 0xE1}, {"\x66\x8E", 0xE2}, {"\x66\x8F", 0xE3},
    {"\x66\xBB", 0xE4}, {"\x66\xBC", 0xE5}, {"\x66\xC8", 0xE6}, {"\x6A\xBB", 0xE7},
    {"\x6A\xBC", 0xE8}, {"\x84\x99", 0xE9}, {"\x84\xBF", 0xEA}, {"\x88\x99", 0xEB},
    {"\x88\xBF", 0xEC}, {"\x8B\x99", 0xED}, {"\xA1\x99", 0x9A}, {"\xA1\x9B", 0x9C},
    {"\xBE\x99", 0xEF}, {"\xBE\xBF", 0xF0}, {"\xC7\x99", 0xF1}, {"\xC7\xBF", 0xF2}};

// The ligatures that begin with it are of two marks.
constexpr char shaddaCode = '\x71';
constexpr CodeRange maddaAndHamzaCodes{0x42, 0x45};
// Part of these four letters is a madda or hamza that is handled as a mark. The last, U+0625, has
// it below the letter and the others have it above, which placeMark relies on.
constexpr CodeRange lettersWithOwnMark{0x0622, 0x0625};

// Empty when it fails.
std::vector<GlyphID> mapCodes(FenlixFont& font, CMap cmap, std::string_view codes)
{
    std::vector<GlyphID> glyphs(codes.size());
    int count = 0;
    if (codes.empty()
        || font.getFontAccess().mapChars16(font.getFontID(), codes, cmap, glyphs, count)
            != Result::success
        || count != std::ssize(codes))
        return {};
    return glyphs;
}

std::string_view lookup(std::span<const CursiveCodes> rows, char32_t ch, JoiningForm form)
{
    const auto row = std::ranges::find(rows, ch, &CursiveCodes::character);
    // Forms count from isolated at 1, hence the minus one below. None and values past final have
    // no place in the row and give an empty view.
    if (row == rows.end() || form == JoiningForm::none || form > JoiningForm::final)
        return {};
    return row->forms[static_cast<int>(form) - 1];
}

}

std::string_view FenlixFontOMtMac::getPlatformCursiveCode(char32_t ch, JoiningForm form) const
{
    return lookup(GetCursiveCodes(macCursiveCodePage), ch, form);
}

std::string_view FenlixFontOMtWin::getPlatformCursiveCode(char32_t ch, JoiningForm form) const
{
    return lookup(GetCursiveCodes(windowsCursiveCodePage), ch, form);
}

Support FenlixFontOMt::queryScriptSupport(ScriptCode script, SupportQuery query)
{
    return script == ScriptCode::arabic && query != SupportQuery::distinctJoiningForms
        ? Support::platform
        : Support::skipped;
}

bool FenlixFontOMt::readMetrics(FontID id)
{
    FenlixFont::readMetrics(id);
    if (!makeFontInstance(getFontAccess().getCMap(platformKind_)))
        return false;
    finishSetUp();
    const auto addSet = [&](LigatureMode mode, std::span<const PlatformLigature> table) {
        std::vector<LigatureEntry> entries;
        for (const PlatformLigature& ligature : table) {
            // The ligature's code is mapped in one call with its components. For 64 83 with D5
            // three glyphs come back: the last is the ligature, and pop_back leaves the two
            // components.
            auto glyphs
                = mapCodes(*this, cmap_, std::string(ligature.components) + char(ligature.code));
            if (glyphs.empty() || glyphs.back() == getMissingGlyph())
                continue;
            GlyphInfo& info = GetGlyphInfo(glyphs.back());
            // A code can lead to a glyph of no height. Using it would make the letters it replaces
            // disappear.
            if (info.box.yMin == info.box.yMax)
                continue;
            // A ligature of marks is a mark itself, and its entry must not skip marks, since marks
            // are what it has to match.
            const bool isOfMarks = ligature.components[0] == shaddaCode;
            info.flags = isOfMarks ? GlyphInfo::mark : GlyphInfo::ligature;
            glyphs.pop_back();
            entries.push_back({std::move(glyphs), !isOfMarks, info.glyph});
        }
        ligatureSets_.appendLigatureSet({mode, ScriptCode::arabic, LigatureSet::anyLanguage})
            .build(std::move(entries));
    };
    addSet(LigatureMode::required, platformRequired);
    addSet(LigatureMode::standard, platformStandard);
    return true;
}

void FenlixFontOMt::lookupCharGlyphs(CodeInfo& info)
{
    const std::uint16_t flags = flagsOfClass(GetCharGlyphClass(info.ch));
    for (const JoiningForm form : GlyphForms::all) {
        const std::string_view codes
            = getFontInstance() ? getPlatformCursiveCode(info.ch, form) : "";
        const std::vector<GlyphID> glyphs = mapCodes(*this, cmap_, codes);
        for (std::size_t k = 0; k < glyphs.size(); ++k) {
            // The first code of a form belongs to glyph and the second to glyph2. Each form is
            // recorded under the isolated glyph of the same piece, and is dropped if that piece
            // has none.
            GlyphID& isolated = k == 0 ? info.glyph : info.glyph2;
            if (form == JoiningForm::isolated)
                isolated = glyphs[k];
            GlyphInfo& piece = GetGlyphInfo(glyphs[k]);
            piece.flags = flags;
            // A second piece is either a mark, such as 42 in the pair 47 42 for U+0622, or the
            // rest of the letter, which hangs on the first piece and so joins backwards. A first
            // piece does so in its medial and final forms.
            if (k > 0 && maddaAndHamzaCodes.holds(static_cast<unsigned char>(codes[k])))
                piece.setClassFlags(GlyphInfo::mark);
            else if (k > 0 || form >= JoiningForm::medial)
                piece.flags |= GlyphInfo::joinsBackwards;
            if (isolated != noGlyph)
                GetGlyphInfo(isolated).forms[form] = glyphs[k];
        }
    }
}

bool FenlixFontOMt::leavesMarksAlone(FenlixImpl&, std::uint32_t flags)
{
    return !(flags & placeMarks);
}

std::optional<Offset> FenlixFontOMt::placeMark(
    FenlixImpl& engine, int mark, MarkBase base, std::optional<MarkGaps> gaps, bool&)
{
    if (lettersWithOwnMark.holds(engine.chars.at(mark).code))
        return std::nullopt;
    // A mark that is its own base has nothing to be centred on.
    if (base.first == mark)
        return Offset();
    const GlyphBox box = scaledBox(engine, mark);
    const GlyphBox edges = baseEdges(engine, mark, base);
    // Brings the middle of the mark to the middle of the base: with edges 0 to 600 and a box from
    // 100 to 200 the shift is 150, which puts both centres at 300.
    float x = (edges.xMin + edges.xMax - box.xMin - box.xMax) / 2;
    GlyphBox letter = scaledBox(engine, base.first);
    bool isAbove = box.yMax < 0;
    // The strike before this mark is then the letter's own madda or hamza, and the one before that
    // is the letter. The mark takes over the xOffset of the former, which must therefore be set
    // already, and the height of the latter. Below 2 those indexes would be negative.
    if (const char32_t code = engine.chars.at(base.first).code;
        lettersWithOwnMark.holds(code) && mark >= 2) {
        x = engine.strikes.at(mark - 1).xOffset;
        letter = scaledBox(engine, mark - 2);
        isAbove = code != lettersWithOwnMark.last;
    } else if (base.last == base.first + 1) {
        // The base is two glyphs, and the mark has to clear the higher and the deeper of them.
        const GlyphBox second = scaledBox(engine, base.last);
        letter.yMin = std::min(letter.yMin, second.yMin);
        letter.yMax = std::max(letter.yMax, second.yMax);
    }
    return Offset{x, gaps ? clearBase(letter, box, isAbove, 0, *gaps) : 0};
}

bool FenlixFontMacCodePage::readMetrics(FontID id)
{
    FenlixFont::readMetrics(id);
    if (!makeFontInstance(getFontAccess().getCMap(singleByteCMapID)))
        return false;
    const std::u16string_view highTable = GetHighTable(codePage_);
    // The bound is exclusive, so 0xFF is left out, and without a high table the last code is 0x7F.
    // Code 0xBD reads entry 0x3D of the table.
    for (int code = ' '; code < (highTable.empty() ? 0x80 : 0xFF); ++code) {
        const char32_t ch = code < 0x80 ? code : highTable[code - 0x80];
        const auto glyphs = mapCodes(*this, cmap_, std::string(1, static_cast<char>(code)));
        if (glyphs.empty() || glyphs[0] == getMissingGlyph())
            continue;
        GetCodeInfo(ch).glyph = glyphs[0];
        GetGlyphInfo(glyphs[0]).flags
            = flagsOfClass(GetCharGlyphClass(ch)) & ~GlyphInfo::formsResolved;
    }
    finishSetUp();
    return true;
}

}
