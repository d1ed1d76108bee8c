/*
 * Answers questions about one font: its names, kind and measures, and the ways between characters,
 * codes and glyphs. What the catalogue entry can't tell comes from the program, which face() opens
 * at first need. Name records, code pages, layout tables and the map from glyphs back to
 * characters are kept once found. Lookups share that one face along with its selected cmap
 * subtable and its glyph slot, so a method that selects another subtable has to put the first one
 * back.
 */
#include "pellumo/fonts/engine/engine_font.h"

#include "pellumo/core/atoms.h"
#include "pellumo/fonts/content_fonts.h"
#include "pellumo/fonts/engine/errors.h"
#include "pellumo/fonts/engine/font_names.h"
#include "pellumo/fonts/font_dictionary.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_BBOX_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

namespace pellumo::fonts {
namespace {

constexpr int macPlatform = 1, windowsPlatform = 3, postScriptPlatform = 7;

struct CharacterSet {
    std::int32_t codePage;
    std::int32_t script;
    std::u32string_view letters; // by which it is known that a font has it
    bool excludesOthers = false; // when it is the first of a font's
};

// The order matters: findCodePages looks at excludesOthers just for the set that it finds first.
constexpr CharacterSet alphabets[] = {
    {-9994, 29, U"ąčłőř"},
    {-9991, 7, U"Жжя"},
    {-9989, 6, U"Ξαςώ"},
    {-9988, tpxNone, U"ğİş"},
    {-9986, 4, U"ابي", true},
    {-9987, 5, U"אבת", true},
    {-9984, 21, U"กาเ", true},
    {-9985, 30, U"ơưđ\u0323", true},
};

std::int32_t codePageOfCJKScript(std::int32_t script)
{
    // The results are keys of the character sets that EngineEncoding::ofCodePage knows. Any script
    // but 1, 2 and 3 gets -9998.
    return script == 1 ? -9999 : script == 2 ? -9996 : script == 3 ? -9997 : -9998;
}

// Nobody types, or looks for, the characters that Unicode has for ligatures and joined letters.
std::u32string lettersOf(char32_t character)
{
    std::u32string letters{character};
    const bool isPresentationForm = (character >= 0xFB00 && character <= 0xFDFF)
        || (character >= 0xFE70 && character <= 0xFEFC);
    if (!isPresentationForm)
        return letters;
    UErrorCode error = U_ZERO_ERROR;
    char16_t units[32];
    // U+FB01 comes apart into f and i. A negative length means that the character has no
    // decomposition, and it is then kept as it is.
    const std::int32_t length = unorm2_getDecomposition(unorm2_getNFKDInstance(&error),
        static_cast<UChar32>(character), units, std::size(units), &error);
    if (U_FAILURE(error) || length <= 0)
        return letters;
    return {units, units + length}; // all of the basic plane
}

}

EngineFont::EngineFont(Counted<InstalledFont> source, const StandardFont* standard)
    : source_{std::move(source)}
    , standard_{standard}
{
    // The parameter has been moved from, so the size is taken from source_. The destructor
    // subtracts the same size, which holds as long as the embedded program isn't changed in
    // between.
    embeddedBytes += source_->embeddedProgram.size();
}

EngineFont::~EngineFont()
{
    embeddedBytes -= source_->embeddedProgram.size();
}

const char* EngineFont::name() const
{
    const bool isPi = standard_ && standard_->builtInEncoding == BaseEncoding::zapfDingbats;
    return isPi ? tpxPiFontName : atomName(source_->name);
}

TpxTechnology EngineFont::technology() const
{
    // Answered from the catalogue entry alone, without opening the program. The ordering counts
    // only for fonts that aren't TrueType.
    return source_->isTrueType      ? TpxTechnology::trueType
        : source_->ordering.empty() ? TpxTechnology::type1
                                    : TpxTechnology::cid;
}

TpxFontType EngineFont::type()
{
    using enum TpxFontType;
    // A font that stands in for a standard one passes for Type 1, whatever its real program is.
    if (standard_)
        return type1;
    const bool hasTables = FT_IS_SFNT(face());
    const auto hasTable = [&](OpenTypeTag tag) {
        // With a length of 0 and no buffer, FreeType just reports the size, and fails when there
        // is no such table.
        FT_ULong length = 0;
        return FT_Load_Sfnt_Table(face(), tag, 0, nullptr, &length) == 0;
    };
    switch (programKindOf(face())) {
    case FontProgram::trueType:
        return hasTable("GSUB"_tag) || hasTable("GPOS"_tag) ? openTypeTrueType : trueType;
    case FontProgram::cff:
        return hasTables ? openTypeCFF : bareCFF;
    case FontProgram::cidCff:
        return hasTables ? openTypeCID : bareCID;
    default:
        return type1;
    }
}

std::uint32_t EngineFont::permissions()
{
    const std::uint32_t limits = source_->attributes().permission;
    return limits & SysFontAttrs::mayNotEmbed          ? 0U
        : limits & SysFontAttrs::mayNotEmbedForEditing ? tpxMayPrint
                                                       : tpxMayPrint | tpxMayEdit;
}

const char* EngineFont::styleName()
{
    return face()->style_name ? face()->style_name : "";
}

const std::string& EngineFont::nameRecord(std::uint16_t id)
{
    auto known = nameRecords_.find(id);
    // An empty answer is kept too, so a missing record is looked for once. References into the map
    // stay valid when more records are added.
    if (known == nameRecords_.end())
        known = nameRecords_.emplace(id, readFontName(face(), id)).first;
    return known->second;
}

const std::vector<TpxCodePage>& EngineFont::codePages()
{
    // Being optional, it also remembers an empty list as an answer.
    if (!codePages_)
        codePages_ = findCodePages();
    return *codePages_;
}

// What the OS/2 table claims is of no use: pan-CJK fonts claim every language, and subsets what the
// whole font had.
std::vector<TpxCodePage> EngineFont::findCodePages()
{
    if (source_->symbolic)
        return {};
    if (const std::int32_t script = scriptOfOrdering(source_->ordering))
        return {{codePageOfCJKScript(script), script, TpxCodePage::whole}};

    // Goes through glyphOfCharacter, so a letter whose glyph a subset has emptied doesn't count.
    const auto has = [&](char32_t character) { return glyphOfCharacter(character) != 0; };
    // Fonts of other scripts have digits too, but a subset may have nothing else.
    bool isRoman = false;
    // One glyph in the range is enough. For an embedded program the range starts at the digits and
    // takes in the capitals.
    for (char32_t character = isEmbedded() ? U'0' : U'a'; character <= U'z'; ++character)
        isRoman = isRoman || has(character);
    const std::uint32_t roman = has(U'é') ? TpxCodePage::whole : TpxCodePage::partial;

    std::vector<TpxCodePage> pages;
    bool beginsExclusively = false;
    if (isRoman)
        pages.push_back({-10000, 0, roman});
    for (const CharacterSet& alphabet : alphabets) {
        if (!std::ranges::all_of(alphabet.letters, has))
            continue;
        // True only when neither Roman nor an earlier alphabet was found.
        if (pages.empty())
            beginsExclusively = alphabet.excludesOthers;
        pages.push_back({alphabet.codePage, alphabet.script, TpxCodePage::whole});
    }
    if (isRoman)
        pages.push_back({1252, 0, roman});
    // A font with Arabic and Hebrew but no Roman letters ends up with no pages, and one with
    // Arabic alone keeps its page. With Roman letters as well, the list is -10000, -9986, 1252,
    // since Roman came first.
    if (beginsExclusively && pages.size() > 1)
        pages.clear();
    return pages;
}

std::vector<TpxcmapInfo> EngineFont::cmaps()
{
    std::vector<TpxcmapInfo> subtables;
    for (const FT_CharMap cmap : std::span(face()->charmaps, face()->num_charmaps))
        if (const FT_Long format = FT_Get_CMap_Format(cmap); format >= 0) // else it is FreeType's
            subtables.push_back(
                {cmap->platform_id, cmap->encoding_id, static_cast<std::uint16_t>(format),
                    static_cast<std::uint32_t>(FT_Get_CMap_Language_ID(cmap))});
    return subtables;
}

TpxHorizontalMetrics EngineFont::horizontalMetrics()
{
    const double em = unitsPerEm();
    const auto* hhea = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(face(), FT_SFNT_HHEA));
    // An hhea table with both values 0 tells nothing, so FreeType's own values are used. The signs
    // turn around because the result grows downwards: 800 and -200 in an em of 1000 become -0.8
    // and 0.2.
    if (hhea && (hhea->Ascender != 0 || hhea->Descender != 0))
        return {-hhea->Ascender / em, -hhea->Descender / em, hhea->Line_Gap / em};
    return {-face()->ascender / em, -face()->descender / em, 0};
}

TpxBox EngineFont::fontBox()
{
    const auto scaled
        = [&](FT_Pos edge) { return static_cast<float>(edge * 1000. / unitsPerEm()); };
    const FT_BBox& box = face()->bbox;
    return {scaled(box.xMin), scaled(box.yMin), scaled(box.xMax), scaled(box.yMax)};
}

FT_FaceRec_* EngineFont::face()
{
    if (!face_)
        face_ = source_->open();
    // A failed opening isn't remembered, so each later question tries again and raises again. The
    // other methods rely on this and use the face without a test for null.
    if (!face_)
        raiseFontError(this, "the font program can't be read");
    return face_.get();
}

std::string EngineFont::table(OpenTypeTag tag)
{
    FT_ULong length = 0;
    // The first call asks for the length, the second fills the string.
    if (FT_Load_Sfnt_Table(face(), tag, 0, nullptr, &length))
        return {};
    std::string bytes(length, '\0');
    if (FT_Load_Sfnt_Table(face(), tag, 0, reinterpret_cast<FT_Byte*>(bytes.data()), &length))
        return {};
    return bytes;
}

OpenTypeLayout& EngineFont::layout()
{
    if (!layout_)
        layout_.emplace(
            OpenTypeLayout::Tables{table("GDEF"_tag), table("GSUB"_tag), table("GPOS"_tag)},
            unitsPerEm(), static_cast<int>(glyphCount()));
    return *layout_;
}

int EngineFont::unitsPerEm()
{
    return face()->units_per_EM;
}

std::uint32_t EngineFont::glyphCount()
{
    return static_cast<std::uint32_t>(face()->num_glyphs);
}

TpxGlyphID EngineFont::glyphOfName(std::string_view name)
{
    // FreeType wants a terminated string, which a view need not be. It gives 0 for a name it
    // doesn't find.
    return name.empty() ? 0 : FT_Get_Name_Index(face(), std::string{name}.c_str());
}

TpxGlyphID EngineFont::glyphOfCharacter(char32_t character)
{
    const TpxGlyphID glyph = mapCharacter(character);
    if (!glyph || !isEmbedded())
        return glyph;
    // A document's program may be damaged, or a subset that has kept the whole cmap and emptied the
    // glyphs. Such letters must come from another font.
    if (FT_Load_Glyph(face(), glyph, FT_LOAD_NO_SCALE))
        return 0;
    const auto letter = static_cast<UChar32>(character);
    // A space or an ignorable character may rightly be empty and keeps its glyph, while an A
    // without contours gives 0.
    const bool isVisible
        = u_isgraph(letter) && !u_hasBinaryProperty(letter, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
    return isVisible && face()->glyph->outline.n_contours == 0 ? 0 : glyph;
}

TpxGlyphID EngineFont::mapCharacter(char32_t character)
{
    // Here the way leads from the character to its code, to the name of that code and to the glyph
    // of that name.
    if (const auto encoding = source_->ownEncoding)
        return glyphOfName(glyphName(*encoding, encode(*encoding, character)));
    // No composite font can be made of a Type 1 program, so other letters couldn't be written.
    if (source_->attributes().program == FontProgram::type1
        && !encode(BaseEncoding::winAnsi, character) && !encode(BaseEncoding::macRoman, character))
        return 0;
    // FreeType has chosen a Unicode subtable, or made one of the glyphs' names, where it can.
    if (face()->charmap && face()->charmap->encoding == FT_ENCODING_UNICODE)
        return FT_Get_Char_Index(face(), character);
    // Without a Unicode subtable, the Macintosh one is asked by its Roman code, 0x8E for é. The
    // codes of a symbolic font don't stand for characters, so it gets no glyph this way.
    const std::uint8_t code = source_->symbolic ? 0 : encode(BaseEncoding::macRoman, character);
    return code ? glyphOfSubtableCode(macPlatform, 0, code) : 0;
}

TpxGlyphID EngineFont::glyphOfVariation(char32_t character, char32_t selector)
{
    return FT_Face_GetCharVariantIndex(face(), character, selector);
}

std::u32string EngineFont::charactersOf(TpxGlyphID glyph)
{
    if (characters_.empty()) {
        FT_UInt found = 0;
        // Characters come in rising order and try_emplace keeps the first, so a glyph shared by
        // U+0020 and U+00A0 stands for U+0020.
        for (FT_ULong character = FT_Get_First_Char(face(), &found); found;
             character = FT_Get_Next_Char(face(), character, &found))
            characters_.try_emplace(found, static_cast<char32_t>(character));
        // Gives the missing glyph no text. It also leaves the map filled even when the font maps
        // nothing, so that it isn't built again.
        characters_.try_emplace(0, U'\0');
    }
    std::u32string text;
    // Ligatures may be made of others, and malformed ones of themselves.
    constexpr std::size_t mostParts = 64;
    // A stack of glyphs still to be explained. The parts go on in reverse, so the first is taken
    // next and the text keeps its order: for a ligature of f, f and i, the i goes in first and
    // comes out last. A glyph with neither a character nor parts adds nothing.
    std::vector<TpxGlyphID> waiting{glyph};
    for (std::size_t count = 0; !waiting.empty() && count < mostParts; ++count) {
        const TpxGlyphID next = waiting.back();
        waiting.pop_back();
        if (const auto known = characters_.find(next); known != characters_.end()) {
            if (known->second)
                text += lettersOf(known->second);
        } else {
            const auto& parts = layout().originsOf(next);
            waiting.insert(waiting.end(), parts.rbegin(), parts.rend());
        }
    }
    return text;
}

std::vector<char32_t> EngineFont::variationSelectors(char32_t character)
{
    std::vector<char32_t> selectors;
    // The list ends with 0 and belongs to the face, where a later FreeType call may overwrite it;
    // hence the copy.
    for (const FT_UInt32* next = FT_Face_GetVariantsOfChar(face(), character); next && *next;
         ++next)
        selectors.push_back(*next);
    return selectors;
}

TpxGlyphID EngineFont::glyphOfOwnCode(std::uint8_t code)
{
    if (const auto encoding = source_->ownEncoding)
        return glyphOfName(glyphName(*encoding, code));
    constexpr int standard = 0, custom = 2;
    // The first subtable with a glyph for the code wins, so a code that one lacks is still looked
    // for in the next.
    for (const auto& [platform, encoding] : {std::pair{windowsPlatform, 0},
             {postScriptPlatform, custom}, {postScriptPlatform, standard}, {macPlatform, 0}})
        if (const TpxGlyphID glyph = glyphOfSubtableCode(platform, encoding, code))
            return glyph;
    // As a last resort the code is taken for the character of the same number, 0x41 for U+0041.
    return glyphOfCharacter(code);
}

TpxGlyphID EngineFont::glyphOfSubtableCode(int platform, int encoding, std::uint8_t code)
{
    const std::span subtables(face()->charmaps, face()->num_charmaps);
    const auto subtable = std::ranges::find_if(subtables, [&](FT_CharMap cmap) {
        return cmap->platform_id == platform && cmap->encoding_id == encoding;
    });
    // Remembered because mapCharacter and charactersOf read whichever subtable is selected. Left
    // on another one, they would take its codes for characters.
    const FT_CharMap chosen = face()->charmap;
    if (subtable == subtables.end() || FT_Set_Charmap(face(), *subtable) != 0)
        return 0;
    // The codes of a symbol font stand in a private area, or are characters themselves.
    constexpr char32_t symbolArea = 0xF000;
    // Code 0x41 is looked for at U+F041 first, then at 0x41.
    TpxGlyphID glyph = platform == windowsPlatform && encoding == 0
        ? FT_Get_Char_Index(face(), symbolArea + code)
        : 0;
    if (!glyph)
        glyph = FT_Get_Char_Index(face(), code);
    if (chosen)
        FT_Set_Charmap(face(), chosen);
    return glyph;
}

double EngineFont::advance(TpxGlyphID glyph, TpxDirection direction)
{
    const bool isVertical = direction == TpxDirection::vertical;
    // Without vertical metrics each glyph advances by a whole em.
    if (isVertical && !FT_HAS_VERTICAL(face()))
        return unitsPerEm();
    // Standard widths go by glyph name and count thousandths of the em, so 500 gives 1024 in an em
    // of 2048. A glyph without a name or a listed width is measured in the program.
    if (char name[32]; standard_ && FT_Get_Glyph_Name(face(), glyph, name, sizeof name) == 0)
        if (const auto width = glyphWidth(*standard_, name))
            return *width * unitsPerEm() / 1000.;
    FT_Fixed units = 0;
    if (FT_Get_Advance(
            face(), glyph, FT_LOAD_NO_SCALE | (isVertical ? FT_LOAD_VERTICAL_LAYOUT : 0), &units))
        raiseFontError(this, "a glyph can't be measured");
    return static_cast<double>(units);
}

TpxBox EngineFont::box(TpxGlyphID glyph)
{
    FT_BBox box;
    // The box is that of the curves themselves, not of their control points. A glyph without an
    // outline, such as a space, has a box of zeros.
    if (FT_Load_Glyph(face(), glyph, FT_LOAD_NO_SCALE)
        || FT_Outline_Get_BBox(&face()->glyph->outline, &box))
        raiseFontError(this, "a glyph can't be read");
    return {static_cast<float>(box.xMin), static_cast<float>(box.yMin),
        static_cast<float>(box.xMax), static_cast<float>(box.yMax)};
}

ContentFont EngineFont::contentFont()
{
    if (!contentFont_)
        contentFont_.reset(newFontFromSysFont(source_.get(), nullptr, 0, nullptr));
    return contentFont_.get();
}

}
