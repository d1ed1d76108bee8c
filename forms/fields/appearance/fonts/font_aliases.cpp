/*
 * Translates between the full names of well-known fonts and their four-letter aliases. The fixed
 * list knownFonts has them all; a second table, built from it on first use, has the standard fonts
 * and those of the scripts that ScriptsWithMainFont reports. Lookups through the table therefore
 * depend on the host, while MapBaseFontToStdAlias, IsStandardFontAlias and IsCJKFontAlias read the
 * fixed list and give the same answer everywhere.
 */
#include "forms/fields/appearance/fonts/font_aliases.h"

#include "forms/fields/appearance/fonts/script_support.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <span>
#include <vector>

namespace {

struct KnownFont {
    CachedAtom baseFont;
    CachedAtom alias;
    FontKind kind;
    UIStringId displayString;
};

// The order counts: the standard fonts come first, and standardFontCount marks where the others
// begin. GetFontAliasAt follows this order for the standard fonts.
KnownFont knownFonts[] = {
    {{"Courier"}, {"Cour"}, FontKind::latin, IDS_FONT_COURIER},
    {{"Courier-Oblique"}, {"CoOb"}, FontKind::latin, IDS_FONT_COURIER_OBLIQUE},
    {{"Courier-Bold"}, {"CoBo"}, FontKind::latin, IDS_FONT_COURIER_BOLD},
    {{"Courier-BoldOblique"}, {"CoBO"}, FontKind::latin, IDS_FONT_COURIER_BOLD_OBLIQUE},
    {{"Helvetica"}, {"Helv"}, FontKind::latin, IDS_FONT_HELV},
    {{"Helvetica-Oblique"}, {"HeOb"}, FontKind::latin, IDS_FONT_HELV_OBLIQUE},
    {{"Helvetica-Bold"}, {"HeBo"}, FontKind::latin, IDS_FONT_HELV_BOLD},
    {{"Helvetica-BoldOblique"}, {"HeBO"}, FontKind::latin, IDS_FONT_HELV_BOLD_OBLIQUE},
    {{"Times-Roman"}, {"TiRo"}, FontKind::latin, IDS_FONT_TIMES_ROMAN},
    {{"Times-Italic"}, {"TiIt"}, FontKind::latin, IDS_FONT_TIMES_ITALIC},
    {{"Times-Bold"}, {"TiBo"}, FontKind::latin, IDS_FONT_TIMES_BOLD},
    {{"Times-BoldItalic"}, {"TiBI"}, FontKind::latin, IDS_FONT_TIMES_BOLD_ITALIC},
    {{"Symbol"}, {"Symb"}, FontKind::symbol, IDS_FONT_SYMBOL},
    {{"ZapfDingbats"}, {"ZaDb"}, FontKind::symbol, IDS_FONT_ZAPF_DINGBATS},

    {{"HeiseiKakuGo-W5-UniJIS-UCS2-H"}, {"KaGo"}, FontKind::japanese, IDS_FONT_KANJI_GOTHIC},
    {{"HeiseiMin-W3-UniJIS-UCS2-H"}, {"KaMi"}, FontKind::japanese, IDS_FONT_KANJI_MINCHO},
    {{"MHei-Medium-UniCNS-UCS2-H"}, {"MHei"}, FontKind::traditionalChinese, IDS_FONT_MHEI},
    {{"MSung-Light-UniCNS-UCS2-H"}, {"MSun"}, FontKind::traditionalChinese, IDS_FONT_MSUNG},
    {{"STSong-Light-UniGB-UCS2-H"}, {"STSo"}, FontKind::simplifiedChinese, IDS_FONT_STSONG},
    {{"HYSMyeongJo-Medium-UniKS-UCS2-H"}, {"HySm"}, FontKind::korean, IDS_FONT_HYSMYEONGJO},
    {{"HYGoThic-Medium-UniKS-UCS2-H"}, {"HyGo"}, FontKind::korean, IDS_FONT_HYGOTHIC},
};
// Twelve Latin fonts and two symbol fonts. A standard font added to the list must go before the
// Japanese ones and raise this number, or ZapfDingbats would count as a CJK font.
constexpr std::size_t standardFontCount = 14;

// Every number but 1, 2 and 3 ends as simplified Chinese, so a further script would need a case of
// its own.
constexpr FontKind kindOfScript(std::int32_t script)
{
    return script == 1 ? FontKind::japanese
        : script == 2  ? FontKind::traditionalChinese
        : script == 3  ? FontKind::korean
                       : FontKind::simplifiedChinese;
}

// Latin and symbol fonts share the default, "ENU".
constexpr const char* languageOf(FontKind kind)
{
    switch (kind) {
    case FontKind::japanese:
        return "JPN";
    case FontKind::traditionalChinese:
        return "CHT";
    case FontKind::simplifiedChinese:
        return "CHS";
    case FontKind::korean:
        return "KOR";
    default:
        return "ENU";
    }
}

std::optional<std::vector<FontAliasRecord>> fontAliasTable;

std::vector<FontAliasRecord> BuildFontAliasTable()
{
    std::vector<FontAliasRecord> table;
    const auto add = [&](KnownFont& font) {
        table.push_back(
            {font.baseFont, font.alias, font.kind, font.displayString, languageOf(font.kind)});
    };
    const std::span fonts{knownFonts};
    for (KnownFont& font : fonts.first(standardFontCount))
        add(font);
    // The scripts set the order of these rows. With scripts 1 and 3 the table has 14 standard, 2
    // Japanese and 2 Korean rows, 18 in all.
    for (const std::int32_t script : ScriptsWithMainFont())
        for (KnownFont& font : fonts.subspan(standardFontCount))
            if (font.kind == kindOfScript(script))
                add(font);
    return table;
}

// The reference, and the rows that findRow points to, last until ReleaseFontAliasTable. Callers
// here copy what they need and keep no row.
const std::vector<FontAliasRecord>& table()
{
    if (!fontAliasTable)
        fontAliasTable = BuildFontAliasTable();
    return *fontAliasTable;
}

// Null when no row has that name.
const FontAliasRecord* findRow(Atom FontAliasRecord::*name, Atom wanted)
{
    // The member pointer chooses the column to search, so one function serves both directions.
    const auto row = std::ranges::find(table(), wanted, name);
    return row == table().end() ? nullptr : &*row;
}

bool isAliasIn(std::span<KnownFont> fonts, Atom alias)
{
    return std::ranges::any_of(fonts, [&](KnownFont& font) { return font.alias == alias; });
}

}

void ReleaseFontAliasTable()
{
    fontAliasTable.reset();
}

int GetFontAliasCount()
{
    return static_cast<int>(table().size());
}

Atom GetFontAliasAt(int index)
{
    // A negative index is turned away before the cast, which would make it a huge number.
    return index >= 0 && index < GetFontAliasCount()
        ? table()[static_cast<std::size_t>(index)].alias
        : Atom::none;
}

// Without Japanese rows in the table, "HeiseiMin-W3-UniJIS-UCS2-H" comes back unchanged here,
// while MapBaseFontToStdAlias still gives "KaMi".
Atom MapFontNameAlias(Atom baseFont)
{
    const FontAliasRecord* row = findRow(&FontAliasRecord::baseFont, baseFont);
    return row ? row->alias : baseFont;
}

Atom MapFontAliasToBaseName(Atom alias)
{
    const FontAliasRecord* row = findRow(&FontAliasRecord::alias, alias);
    return row ? row->baseFont : alias;
}

Atom MapBaseFontToStdAlias(Atom baseFont)
{
    const auto font = std::ranges::find_if(
        knownFonts, [&](KnownFont& known) { return known.baseFont == baseFont; });
    return font == std::end(knownFonts) ? baseFont : Atom{font->alias};
}

FontKind GetFontAliasKind(Atom alias)
{
    const FontAliasRecord* row = findRow(&FontAliasRecord::alias, alias);
    return row ? row->kind : FontKind::none;
}

const char* GetFontAliasLanguage(Atom name)
{
    // The language is a string literal, so the result stays valid after the table is released.
    const auto row = std::ranges::find_if(
        table(), [&](const auto& known) { return known.alias == name || known.baseFont == name; });
    return row == table().end() ? nullptr : row->language;
}

bool GetFontAliasDisplayName(Atom alias, HostText text)
{
    const FontAliasRecord* row = findRow(&FontAliasRecord::alias, alias);
    if (row)
        LoadUIStringByIndex(row->displayString, text);
    return row != nullptr;
}

bool IsStandardFontAlias(Atom alias)
{
    return isAliasIn(std::span{knownFonts}.first(standardFontCount), alias);
}

bool IsCJKFontAlias(Atom alias)
{
    return isAliasIn(std::span{knownFonts}.subspan(standardFontCount), alias);
}

bool IsKnownFontName(Atom name)
{
    const Atom alias = MapFontNameAlias(name);
    // The callback returns false at the wanted name to end the enumeration, and the negation turns
    // that into true. The installed fonts are asked last, only when the list doesn't know the
    // name. The full name of a CJK font whose script has no rows isn't mapped, so it has to be
    // installed, while its alias passes at once.
    return IsStandardFontAlias(alias) || IsCJKFontAlias(alias)
        || !EnumerateSysFontNames([&](Atom installed, HostText) { return installed != name; });
}
