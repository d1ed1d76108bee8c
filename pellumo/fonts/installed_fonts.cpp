/*
 * Lists the machine's fonts through fontconfig, opens them through FreeType, and finds one by its
 * PostScript name or by a character it has. The catalogue is read at the first question and kept
 * until the process ends, so the pointers handed out from it stay valid. Its entries hold what
 * fontconfig knows; details() opens the font file for the rest, once for each font. These answers
 * and the table of known characters are filled in without a lock, so calls must not overlap.
 */
#include "pellumo/fonts/installed_fonts.h"

#include "pellumo/core/atoms.h"

#include <algorithm>
#include <cstdlib>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_CID_H
#include FT_FONT_FORMATS_H
#include FT_MODULE_H
#include FT_TRUETYPE_TABLES_H
#include <fontconfig/fontconfig.h>
#include <malloc.h>
#include <memory>
#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace pellumo::fonts {
namespace {

// Glyphs of glyphs unfold a small font to any size. Without memory, FreeType leaves such a one out.
class LimitedMemory : public FT_MemoryRec_ {
public:
    // FreeType hands this record to each callback, and its user pointer leads back to the object
    // with the count. The object must therefore outlive the library.
    LimitedMemory()
        : FT_MemoryRec_{this, take, release, resize}
    {
    }

private:
    // 256 MiB, for all open faces together.
    static constexpr std::size_t most = std::size_t{256} << 20;

    static void* take(FT_Memory memory, long size) { return resize(memory, 0, size, nullptr); }

    static void release(FT_Memory memory, void* block)
    {
        // The size has to be asked before the block is freed. It is the same measure that resize
        // added, so the count comes back to zero.
        static_cast<LimitedMemory*>(memory->user)->used_ -= ::malloc_usable_size(block);
        std::free(block);
    }

    // A null block has size 0 and realloc then allocates, which is how take uses this. The old
    // size that FreeType passes is ignored in favour of the real one.
    static void* resize(FT_Memory memory, long, long size, void* block)
    {
        std::size_t& used = static_cast<LimitedMemory*>(memory->user)->used_;
        const std::size_t former = ::malloc_usable_size(block);
        // With 200 MiB in use, growing a block from 10 to 70 would make 260 and is refused. The
        // old block stays valid and counted then, as after a failed realloc.
        void* const resized = used - former + static_cast<std::size_t>(size) <= most
            ? std::realloc(block, static_cast<std::size_t>(size))
            : nullptr;
        if (resized)
            used += ::malloc_usable_size(resized) - former;
        return resized;
    }

    std::size_t used_ = 0;
};

FT_Library library()
{
    static LimitedMemory memory;
    static const FT_Library shared = [] {
        FT_Library made = nullptr;
        // FT_New_Library takes the caller's memory but brings no modules, so the font drivers and
        // their properties are added by hand. Without them no font could be opened.
        if (FT_New_Library(&memory, &made) == 0) {
            FT_Add_Default_Modules(made);
            FT_Set_Default_Properties(made);
        }
        return made;
    }();
    return shared;
}

std::string stringOf(FcPattern* pattern, const char* object, int index = 0)
{
    FcChar8* value = nullptr;
    FcPatternGetString(pattern, object, index, &value);
    // The pattern owns the value, so it is copied. An empty string stands for a missing one, which
    // menuNameOf takes as the end of its list.
    return value ? reinterpret_cast<const char*>(value) : "";
}

// In each language the names of the whole family come first, and those of four styles last.
std::string menuNameOf(FcPattern* pattern, const char* names, const char* languages)
{
    const std::string language = stringOf(pattern, languages);
    // Of the names in the language of the first one, the last is taken: DejaVu Sans and DejaVu
    // Sans Light, both English, give the latter. A single name is its own answer.
    int last = 0;
    for (int i = 1; !stringOf(pattern, names, i).empty(); ++i)
        if (stringOf(pattern, languages, i) == language)
            last = i;
    return stringOf(pattern, names, last);
}

int intOf(FcPattern* pattern, const char* object, int fallback)
{
    int value = fallback;
    FcPatternGetInteger(pattern, object, 0, &value);
    return value;
}

bool boolOf(FcPattern* pattern, const char* object)
{
    FcBool value = FcFalse;
    FcPatternGetBool(pattern, object, 0, &value);
    return value;
}

int stretchFromWidth(int width)
{
    constexpr int widths[] = {FC_WIDTH_ULTRACONDENSED, FC_WIDTH_EXTRACONDENSED, FC_WIDTH_CONDENSED,
        FC_WIDTH_SEMICONDENSED, FC_WIDTH_NORMAL, FC_WIDTH_SEMIEXPANDED, FC_WIDTH_EXPANDED,
        FC_WIDTH_EXTRAEXPANDED, FC_WIDTH_ULTRAEXPANDED};
    // The widths rise, so the first one not below the given width is taken: 100 is at index 4 and
    // gives 5, and 80 goes up to 87 and gives 4. Anything above the last counts as 9.
    const auto found = std::ranges::lower_bound(widths, width);
    return found == std::end(widths) ? 9 : static_cast<int>(found - std::begin(widths)) + 1;
}

// Pan-CJK fonts come as one family for each region, and only the family's name tells which.
std::string orderingOfFamily(std::string_view family)
{
    if (family.find("CJK") == family.npos)
        return {};
    // The region must end the name: Noto Sans CJK JP gives Japan1. Taiwan and Hong Kong share one
    // ordering.
    for (auto [region, ordering] : {std::pair{" JP", "Japan1"}, {" KR", "Korea1"}, {" SC", "GB1"},
             {" TC", "CNS1"}, {" HK", "CNS1"}})
        if (family.ends_with(region))
            return ordering;
    return {};
}

std::vector<std::unique_ptr<InstalledFont>> readCatalogue()
{
    std::vector<std::unique_ptr<InstalledFont>> fonts;
    FcPattern* everything = FcPatternCreate();
    FcObjectSet* objects = FcObjectSetBuild(FC_FILE, FC_INDEX, FC_POSTSCRIPT_NAME, FC_FAMILY,
        FC_FULLNAME, FC_WEIGHT, FC_SLANT, FC_WIDTH, FC_SPACING, FC_SYMBOL, FC_FONTFORMAT,
        FC_VARIABLE, FC_FAMILYLANG, FC_STYLE, FC_STYLELANG, nullptr);
    FcFontSet* found = FcFontList(nullptr, everything, objects);
    // Of several fonts with one name the first stays. The name is entered as the last part of the
    // condition below, so a font that is skipped for its format doesn't take the name from one
    // that is kept.
    std::set<std::string> names;
    for (int i = 0; found && i < found->nfont; ++i) {
        FcPattern* pattern = found->fonts[i];
        const std::string format = stringOf(pattern, FC_FONTFORMAT);
        const std::string name = stringOf(pattern, FC_POSTSCRIPT_NAME);
        // Type 1 files are older twins of OpenType fonts that are installed beside them.
        if ((format != "TrueType" && format != "CFF") || boolOf(pattern, FC_VARIABLE)
            || name.empty() || !names.insert(name).second)
            continue;
        auto font = std::make_unique<InstalledFont>();
        font->path = stringOf(pattern, FC_FILE);
        font->index = intOf(pattern, FC_INDEX, 0);
        font->isTrueType = format == "TrueType";
        font->name = internAtom(name);
        font->family = stringOf(pattern, FC_FAMILY);
        font->fullName = stringOf(pattern, FC_FULLNAME);
        const int weight = FcWeightToOpenType(intOf(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR));
        // Rounds to the nearest hundred, 350 to 400 and 649 to 600, and keeps even odd values
        // within 100 to 900.
        font->weight = std::clamp((weight + 50) / 100 * 100, 100, 900);
        font->italic = intOf(pattern, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
        font->monospaced = intOf(pattern, FC_SPACING, FC_PROPORTIONAL) >= FC_MONO;
        font->menuFamily = menuNameOf(pattern, FC_FAMILY, FC_FAMILYLANG);
        // When the menu family is the family itself, the weight decides, from 600 on. Otherwise
        // the family is one of four styles, and the style's name tells which of them is bold.
        font->isMenuBold = font->menuFamily == font->family
            ? font->weight >= 600
            : menuNameOf(pattern, FC_STYLE, FC_STYLELANG).starts_with("Bold");
        if (name == "StandardSymbolsPS")
            font->ownEncoding = BaseEncoding::symbol;
        if (name == "D050000L")
            font->ownEncoding = BaseEncoding::zapfDingbats;
        // The two fonts with an encoding of their own count as symbolic even if fontconfig doesn't
        // say so.
        font->symbolic = boolOf(pattern, FC_SYMBOL) || font->ownEncoding;
        font->stretch = stretchFromWidth(intOf(pattern, FC_WIDTH, FC_WIDTH_NORMAL));
        font->ordering = orderingOfFamily(font->family);
        fonts.push_back(std::move(font));
    }
    if (found)
        FcFontSetDestroy(found);
    FcObjectSetDestroy(objects);
    FcPatternDestroy(everything);
    // Keeps a family together, from light to heavy and upright before italic; the name settles
    // what is left.
    std::ranges::sort(fonts, {}, [](const std::unique_ptr<InstalledFont>& font) {
        return std::tuple{std::string_view{font->family}, font->weight, font->italic, font->name};
    });
    return fonts;
}

const std::vector<std::unique_ptr<InstalledFont>>& catalogue()
{
    static const auto& fonts = *new std::vector{readCatalogue()};
    return fonts;
}

}

void FaceCloser::operator()(FT_FaceRec_* face) const
{
    FT_Done_Face(face);
}

FontProgram programKindOf(FT_FaceRec_* face)
{
    const std::string_view format = FT_Get_Font_Format(face);
    if (format != "CFF")
        return format == "TrueType" ? FontProgram::trueType
            : format == "Type 1"    ? FontProgram::type1
                                    : FontProgram::unknown;
    // Stays 0 if the question fails, so such a font counts as plain CFF.
    FT_Bool isCID = 0;
    FT_Get_CID_Is_Internally_CID_Keyed(face, &isCID);
    return isCID ? FontProgram::cidCff : FontProgram::cff;
}

Face InstalledFont::open() const
{
    FT_Face opened = nullptr;
    // FreeType reads embedded bytes where they lie and doesn't copy them, so the font must outlive
    // the face and keep its program unchanged.
    const FT_Error error = embeddedProgram.empty()
        ? FT_New_Face(library(), path.c_str(), index, &opened)
        : FT_New_Memory_Face(library(), reinterpret_cast<const FT_Byte*>(embeddedProgram.data()),
            static_cast<FT_Long>(embeddedProgram.size()), 0, &opened);
    Face face{error ? nullptr : opened};
    // Fonts of bitmaps alone have no units per em, and scaling by zero would follow. They are
    // treated like files that can't be opened.
    if (face && (face->units_per_EM == 0 || programKindOf(opened) == FontProgram::unknown))
        face.reset();
    return face;
}

Counted<InstalledFont> InstalledFont::renamed(
    std::string_view newName, std::string_view newFamily) const
{
    Counted<InstalledFont> font{new InstalledFont{*this}};
    // The copy has taken over the count of the original, but it has just one owner yet.
    font->references = 1;
    // The details hold the old name in their attributes, so they are worked out again when asked
    // for.
    font->details_.reset();
    font->name = internAtom(newName);
    font->fullName = newName;
    font->family = font->menuFamily = newFamily;
    return font;
}

const InstalledFont::Details& InstalledFont::details() const
{
    if (details_)
        return *details_;
    // Stored before it is filled, so each early return below leaves usable defaults, and a font
    // that can't be opened isn't tried again.
    Details& details = details_.emplace(Details{});
    SysFontAttrs& attrs = details.attributes;
    attrs.name = name;
    attrs.postScriptName = name;
    if (!ordering.empty())
        attrs.ordering = internAtom(ordering);
    if (symbolic)
        attrs.flags |= SysFontAttrs::symbolic;
    const Face face = open();
    if (!face)
        return details;
    // An ordering makes it a Type0 font whatever the format of the file.
    attrs.type = !ordering.empty() ? "Type0"_atom : isTrueType ? "TrueType"_atom : "Type1"_atom;
    attrs.program = programKindOf(face.get());
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face.get(), FT_SFNT_OS2));
    if (!os2)
        return details;
    constexpr unsigned restricted = 2, previewAndPrint = 4, editable = 8, noSubsetting = 0x100;
    // Of several bits, the one that allows most holds.
    if ((os2->fsType & (restricted | previewAndPrint | editable)) == restricted)
        attrs.permission |= SysFontAttrs::mayNotEmbed;
    if ((os2->fsType & (previewAndPrint | editable)) == previewAndPrint)
        attrs.permission |= SysFontAttrs::mayNotEmbedForEditing;
    details.mayBeSubset = (os2->fsType & noSubsetting) == 0;
    const int serifStyle = os2->panose[1]; // 2 to 10 have serifs, 11 to 15 have none
    // 0 and 1 say nothing about serifs, so the family's name has to do.
    details.hasSerifs = serifStyle >= 2 ? serifStyle <= 10 : family.find("Serif") != family.npos;
    return details;
}

const SysFontAttrs& InstalledFont::attributes() const
{
    return details().attributes;
}

bool InstalledFont::hasSerifs() const
{
    return details().hasSerifs;
}

bool InstalledFont::mayBeSubset() const
{
    return details().mayBeSubset;
}

std::span<const std::unique_ptr<InstalledFont>> installedFonts()
{
    return catalogue();
}

std::string_view familyOfFontName(std::string_view name)
{
    // Arial,Bold gives Arial. Without either sign the whole name is returned.
    return name.substr(0, name.find_first_of("-,"));
}

InstalledFont* findInstalledFont(std::string_view name)
{
    using Index = std::unordered_map<std::string_view, InstalledFont*>;
    // The keys are views of the atoms' names, which must stay in place as long as the map does. No
    // name comes twice, as the catalogue has sorted that out.
    static const Index& byName = *new Index{[] {
        Index fonts;
        for (const auto& font : catalogue())
            fonts.emplace(atomName(font->name), font.get());
        return fonts;
    }()};
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

// To put the fonts in order for a character takes a while, and a text can have a million that no
// font has.
static bool isInAnyFont(char32_t character)
{
    const auto destroy = [](FcCharSet* characters) { FcCharSetDestroy(characters); };
    static const std::unique_ptr<FcCharSet, decltype(destroy)> all([] {
        FcCharSet* characters = FcCharSetCreate();
        // Takes in all system fonts, also those that the catalogue skips. A no is therefore final,
        // while a yes only makes the search worthwhile. Each font's own set belongs to its pattern
        // and isn't destroyed here.
        const FcFontSet* const fonts = FcConfigGetFonts(nullptr, FcSetSystem);
        for (int i = 0; fonts && i < fonts->nfont; ++i) {
            FcCharSet* own = nullptr;
            if (FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &own) == FcResultMatch)
                FcCharSetMerge(characters, own, nullptr);
        }
        return characters;
    }());
    return FcCharSetHasChar(all.get(), character);
}

InstalledFont* findInstalledFontWith(char32_t character)
{
    if (!isInAnyFont(character))
        return nullptr;
    static auto& known = *new std::unordered_map<char32_t, InstalledFont*>;
    // The new entry starts as null and stays so if the search finds nothing, so a failure is
    // remembered as well. Characters that no font has don't get this far and can't fill the table.
    const auto [entry, isNew] = known.try_emplace(character);
    if (!isNew)
        return entry->second;
    FcPattern* wanted = FcPatternCreate();
    FcCharSet* characters = FcCharSetCreate();
    FcCharSetAddChar(characters, character);
    FcPatternAddCharSet(wanted, FC_CHARSET, characters);
    FcPatternAddBool(wanted, FC_OUTLINE, FcTrue);
    // Fontconfig needs both substitutions, in this order, before it can sort by the pattern.
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    // Without trimming, a font that adds no characters to those before it stays in the list; it
    // may be the first that the catalogue has.
    FcFontSet* sorted = FcFontSort(nullptr, wanted, FcFalse, nullptr, &result);
    // A font can have the character and still be missing from the catalogue. The lookup gives null
    // then, and the next best one is tried.
    for (int i = 0; sorted && i < sorted->nfont && !entry->second; ++i) {
        FcPattern* pattern = sorted->fonts[i];
        FcCharSet* own = nullptr;
        if (FcPatternGetCharSet(pattern, FC_CHARSET, 0, &own) == FcResultMatch
            && FcCharSetHasChar(own, character) && boolOf(pattern, FC_OUTLINE))
            entry->second = findInstalledFont(stringOf(pattern, FC_POSTSCRIPT_NAME));
    }
    if (sorted)
        FcFontSetDestroy(sorted);
    FcCharSetDestroy(characters);
    FcPatternDestroy(wanted);
    return entry->second;
}

}
