/*
 * Finds a font in the default resources that shows a text, and adds one when none of them does.
 * The field's own font is tried first, then a CJK font by its resource name, and for other scripts
 * an installed font from which a dictionary with fitting codes is built. Built fonts are named
 * after the installed one with a number behind, so later texts can use them again. A font that is
 * built enters the resources only once it is known to show the whole text.
 */
#include "forms/appearance/fonts/fallback_fonts.h"

#include "forms/appearance/fonts/default_resources.h"
#include "forms/appearance/fonts/font_families.h"
#include "forms/appearance/fonts/measured_font.h"
#include "forms/appearance/fonts/system_fonts.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <array>
#include <string>

namespace {

constexpr char16_t firstArabicForm = 0xFE80, lastArabicForm = 0xFEFC;

bool isArabic(char16_t unit)
{
    return (unit >= 0x0600 && unit < 0x0700) || (unit >= 0xFE70 && unit <= lastArabicForm);
}
bool isCJK(char16_t unit)
{
    // Everything from U+2E80 up counts, surrogates too, apart from the Arabic forms U+FE70 to
    // U+FEFC.
    return unit >= 0x2E80 && !isArabic(unit);
}

bool showsAll(CosObj fontDictionary, std::u16string_view text)
{
    // No font means false, even for an empty text. With a font, an empty text is shown.
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    return font && std::ranges::all_of(text, [&](char16_t unit) {
        return MeasuredFont::get(font).hasCodeFor(unit);
    });
}

bool isEncodable(std::u16string_view text, std::int32_t hostEncoding)
{
    std::string bytes;
    // The high byte goes first: U+65E5 becomes 65 E5.
    for (const char16_t unit : text)
        bytes.append({static_cast<char>(unit >> 8), static_cast<char>(unit)});
    std::int32_t status = conversionOk;
    // With no room for output the call serves for its status alone.
    CoreTool.convertFromUnicode(
        hostEncoding, bytes.data(), static_cast<std::int32_t>(bytes.size()), nullptr, 0, &status);
    return status != conversionLossy;
}

// The language by what its usual encoding holds; Japanese for text that none of them does.
Atom findCJKFont(CosObj resources, std::u16string_view text)
{
    const std::pair<std::int32_t, Atom> fonts[]
        = {{1, "KaGo"_atom}, {25, "STSo"_atom}, {2, "MSun"_atom}, {3, "HySm"_atom}};
    Atom font = fonts[0].second;
    // The first encoding that holds the whole text wins, so the order decides for characters that
    // several of them share.
    for (const auto& [encoding, name] : fonts)
        if (isEncodable(text, encoding)) {
            font = name;
            break;
        }
    return IsDict(GetOrAddDRFont(resources, font)) ? font : Atom::none;
}

// ASCII is where it always is. The other half of the codes goes to the characters of the text and
// to as many of their neighbours as there is room for, so that the next text finds its font there.
// The bullet keeps its code, as it stands for all that a font lacks.
CosObj newFontFor(CosObj resources, SysFont installed, std::u16string_view text)
{
    // The place in this string is the code less 0x80, so the first character gets code 0x80.
    std::u16string characters;
    const auto add = [&](char16_t unit) {
        constexpr std::size_t placeOfBullet = 0x95 - 0x80;
        // With 21 characters in place the next call puts the bullet at index 21, which is code
        // 0x95, before it looks at its own character.
        if (characters.size() == placeOfBullet)
            characters += u'\u2022';
        if (unit >= 0x80 && characters.size() < 128 && characters.find(unit) == characters.npos)
            characters += unit;
    };
    // The text goes before its neighbours, as the 128 places may not do for both.
    std::ranges::for_each(text, add);
    const bool withArabicForms = std::ranges::any_of(text, isArabic);
    // The 128 characters around the first one: U+041F gives U+0400 to U+047F. For a text in plain
    // ASCII the string is still empty, its terminator gives block 0, and nothing is added.
    const char16_t block = characters[0] & ~0x7F;
    const char16_t first = withArabicForms ? firstArabicForm : block;
    const char16_t last = withArabicForms ? lastArabicForm : block + 0x7F;
    // This can't wrap round at U+FFFF: CJK text is dealt with before, so the end is U+FEFC at
    // most. The 125 Arabic forms and the bullet fit into the 128 places.
    for (char16_t unit = first; unit <= last; ++unit)
        add(unit);

    // The glyph table holds pointers into these strings, so they have to live until the dictionary
    // is made.
    std::array<std::string, 128> names;
    GlyphNames glyphs{};
    for (std::size_t i = 0; i < characters.size(); ++i) {
        // Room for "uni", four hexadecimal digits and the final null.
        char name[8];
        std::snprintf(name, sizeof name, "uni%04X", characters[i]);
        names[i] = name;
        glyphs[i + 0x80] = names[i].c_str();
    }
    return NewFontDictFromSysFont(installed, Cos.getObjectDoc(resources), true, true, glyphs);
}

// Fonts that may be embedded, each as regular, bold, italic and bold italic.
using Styles = std::array<const char*, 4>;
constexpr Styles sans{
    "NotoSans-Regular", "NotoSans-Bold", "NotoSans-Italic", "NotoSans-BoldItalic"};
constexpr Styles serif{
    "NotoSerif-Regular", "NotoSerif-Bold", "NotoSerif-Italic", "NotoSerif-BoldItalic"};
constexpr Styles mono{"DejaVuSansMono", "DejaVuSansMono-Bold", "DejaVuSansMono-Oblique",
    "DejaVuSansMono-BoldOblique"};
constexpr Styles manyScripts{
    "DejaVuSans", "DejaVuSans-Bold", "DejaVuSans-Oblique", "DejaVuSans-BoldOblique"};
// The two italic styles are left null, and findFullFont then takes the regular one.
constexpr Styles thai{"NotoSansThai-Regular", "NotoSansThai-Bold"};

// The installed font that looks like the field's own, or the one with the most scripts. Null when
// there is none.
SysFont findFullFont(Atom fontResource, std::u16string_view text)
{
    // Latin, Greek and Cyrillic lie below this. A single character above it, such as the euro
    // sign, already leads to the fonts with many scripts.
    constexpr char16_t afterCyrillic = 0x0530;
    const auto [family, bold, italic] = FamilyForFontAlias(fontResource);
    const bool isCommon
        = std::ranges::all_of(text, [](char16_t unit) { return unit < afterCyrillic; });
    const bool isThai
        = std::ranges::any_of(text, [](char16_t unit) { return unit >= 0x0E00 && unit < 0x0E80; });
    // Thai is asked for first, since it would also count as not common.
    const Styles& styles = isThai  ? thai
        : !isCommon                ? manyScripts
        : family == "Courier"_atom ? mono
        : family == "Times"_atom   ? serif
                                   : sans;
    const auto find = [](const char* name) { return FindSysFont({Core.atomFromString(name)}); };
    // The index follows the order in Styles: bold is 1, italic 2, bold italic 3.
    const char* styled = styles[bold + 2 * italic];
    const SysFont font = styled ? find(styled) : nullptr;
    return font ? font : find(styles[0]);
}

}

Atom FindFontForText(CosObj resources, Atom fontResource, std::u16string_view text)
{
    if (showsAll(GetOrAddDRFont(resources, fontResource), text))
        return fontResource;
    // One CJK character is enough to go this way, and no font is built from an installed one for
    // such text.
    if (std::ranges::any_of(text, isCJK)) {
        const Atom font = findCJKFont(resources, text);
        return font == Atom::none ? fontResource : font;
    }
    const SysFont installed = findFullFont(fontResource, text);
    if (!installed)
        return fontResource;
    const Atom full = PDSysFont.getFontName(installed);
    // Goes through the numbers until a font shows the text or a name is free. "DejaVuSans-1" made
    // for Arabic lacks Armenian letters, so these get "DejaVuSans-2".
    for (int number = 1;; ++number) {
        const Atom name = Core.atomFromString(
            (std::string{Core.getAtomString(full)} + "-" + std::to_string(number)).c_str());
        const CosObj known = LookupDRFont(resources, name);
        if (showsAll(known, text))
            return name;
        // The name belongs to a font that lacks some character. It may be in use by other fields,
        // so it isn't replaced.
        if (!IsNull(known))
            continue;
        const CosObj font = newFontFor(resources, installed, text);
        // Checked before the font is entered, so a failure leaves no useless entry behind.
        if (!showsAll(font, text))
            return fontResource;
        Cos.putDictEntry(GetOrCreateDictEntry(resources, "Font"_atom), name, font);
        return name;
    }
}
