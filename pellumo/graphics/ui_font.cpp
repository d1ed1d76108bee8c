/*
 * Asks Fontconfig for a sans-serif font file, opens it with FreeType and measures text with it.
 * Each pair of pixel size and style is opened once and then kept in a static map, and the handle
 * given out points into that map. Measuring loads one character after another into the face that
 * all holders of the handle share, so it leaves a different glyph loaded there.
 */
#include "pellumo/graphics/ui_font.h"

#include "pellumo/core/errors.h"

#include <cstdlib>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <map>
#include <utility>
#include FT_FREETYPE_H

struct UIFontRecord {
    FT_Face face;
};

namespace pellumo::graphics {
namespace {

FT_Face openFace(std::int32_t pixels, std::int32_t style)
{
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();

    FcPattern* wanted = FcPatternCreate();
    FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>("sans-serif"));
    FcPatternAddInteger(wanted, FC_WEIGHT, style & 1 ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted, FC_SLANT, style & 2 ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result = FcResultNoMatch;
    FcPattern* found = FcFontMatch(nullptr, wanted, &result);
    FcPatternDestroy(wanted);

    FT_Face face = nullptr;
    FcChar8* file = nullptr;
    int index = 0;
    // The file name belongs to the found pattern, so that pattern may be destroyed only after
    // FreeType has opened the file.
    if (found && FcPatternGetString(found, FC_FILE, 0, &file) == FcResultMatch) {
        FcPatternGetInteger(found, FC_INDEX, 0, &index);
        FT_New_Face(library, reinterpret_cast<const char*>(file), index, &face);
    }
    if (found)
        FcPatternDestroy(found);
    if (!face)
        raiseError(errGeneral, "no font for the user interface is installed");
    FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(pixels));
    return face;
}

}

UIFont findUIFont(std::int32_t size, std::int32_t style)
{
    static std::map<std::pair<std::int32_t, std::int32_t>, UIFontRecord> fonts;
    // Sizes 12 and -12 share one font, and 0 becomes 1.
    const std::int32_t pixels = std::max(std::abs(size), 1);
    const auto known = fonts.find({pixels, style});
    if (known != fonts.end())
        return &known->second;
    // A map doesn't move its entries when it grows, so earlier handles stay good.
    return &fonts.emplace(std::pair{pixels, style}, UIFontRecord{openFace(pixels, style)})
                .first->second;
}

TextSize measure(UIFont font, std::u16string_view text)
{
    // FreeType counts in 64ths of a pixel, and adding 63 rounds up: 449 gives 512 / 64 = 8. A
    // character that fails to load adds no width.
    FT_Pos width = 0;
    for (const char16_t character : text)
        if (FT_Load_Char(font->face, character, FT_LOAD_DEFAULT) == 0)
            width += font->face->glyph->advance.x;
    return {static_cast<std::int32_t>((width + 63) / 64),
        static_cast<std::int32_t>((font->face->size->metrics.height + 63) / 64)};
}

}
