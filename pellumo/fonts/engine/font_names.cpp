/*
 * Reads one name of a font through FreeType and gives it back in UTF-8. An sfnt font is searched
 * for the record of its name table with the highest preference; any other font has only the few
 * strings of its Type 1 font info. Both ways pass through UTF-16 and end in an empty string when
 * nothing is found.
 */
#include "pellumo/fonts/engine/font_names.h"

#include "pellumo/text/encodings.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_IDS_H
#include FT_TYPE1_TABLES_H

namespace pellumo::fonts {
namespace {

constexpr std::int32_t utf16BigEndian = 0, utf8 = 2;

// 0 for a name that can't be read.
int preferenceOf(const FT_SfntName& name)
{
    // American English from Microsoft comes first with 4, then Unicode, then Macintosh Roman;
    // Microsoft's other languages are a last resort with 1.
    switch (name.platform_id) {
    case TT_PLATFORM_MICROSOFT:
        return name.language_id == TT_MS_LANGID_ENGLISH_UNITED_STATES ? 4 : 1;
    case TT_PLATFORM_APPLE_UNICODE:
        return 3;
    case TT_PLATFORM_MACINTOSH:
        return name.encoding_id == TT_MAC_ID_ROMAN ? 2 : 0;
    default:
        return 0;
    }
}

std::u16string readNameTable(FT_Face face, std::uint16_t id)
{
    FT_SfntName best{};
    int bestPreference = 0;
    for (FT_UInt i = 0; i < FT_Get_Sfnt_Name_Count(face); ++i) {
        FT_SfntName name;
        // Only a strictly higher preference replaces the best, so the first of equals stays and a
        // record of preference 0 is not taken.
        if (FT_Get_Sfnt_Name(face, i, &name) == 0 && name.name_id == id
            && preferenceOf(name) > bestPreference) {
            best = name;
            bestPreference = preferenceOf(name);
        }
    }
    const std::string_view bytes{reinterpret_cast<const char*>(best.string), best.string_len};
    if (bytes.empty())
        return {};
    // A Macintosh record that gets this far is in Roman, with one byte to a character; the others
    // are in big-endian UTF-16.
    return best.platform_id == TT_PLATFORM_MACINTOSH ? decodeText(bytes, platformEncoding)
                                                     : decodeUnicode(bytes, utf16BigEndian);
}

std::u16string readFontInfo(FT_Face face, std::uint16_t id)
{
    PS_FontInfoRec info;
    if (FT_Get_PS_Font_Info(face, &info) != 0)
        return {};
    const char* text = id == copyrightName ? info.notice
        : id == menuFamilyName             ? info.family_name
        : id == fullFontName               ? info.full_name
                                           : nullptr;
    return decodeUnicode(text ? text : "", utf8);
}

}

std::string readFontName(FT_FaceRec_* face, std::uint16_t id)
{
    return encodeUnicode(FT_IS_SFNT(face) ? readNameTable(face, id) : readFontInfo(face, id), utf8);
}

}
