/*
 * Finds for each text style the font resources that it will be shown with. The steps run from
 * fonts in the default resources over the standard aliases to installed fonts and a generic one.
 * They pass their results on in CSSStyleData: a family gets a resource name or an installed font,
 * and isResolved says that a good match was found. At the end addToResources turns a chosen
 * installed font into a resource, so it has to come after the matching.
 */
#include "forms/fields/appearance/text/css_style.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/font_families.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"

#include <algorithm>

// Fonts for text styles, from the most particular to the most general.

namespace {

constexpr std::int32_t bold = 700;

// Makes sure that the resources have the font.
bool isAvailable(const CSSStyleData& font, Atom name)
{
    return name != Atom::none && IsDict(GetOrAddDRFont(font.defaultResources, name));
}

// The font of the family "Times", "Helvetica" or "Courier" that looks so.
Atom standardFont(const CSSStyleData& font, Atom family)
{
    return FontAliasForFamily(family, font.weight >= bold, font.italic);
}

// Fonts of the resources

bool isAcceptable(const CSSStyleData& font, ContentFont candidate)
{
    // A font that isn't embedded passes only if both flags allow it.
    return (font.useNonEmbeddable && font.useSymbolicNonEmbeddable)
        || PDFEditRead.isFontEmbedded(candidate);
}

void matchResourceFonts(CSSStyleData& font)
{
    Cos.enumerateEntries(GetOrCreateDictEntry(font.defaultResources, "Font"_atom),
        hostCallback<[](CosObj key, CosObj value, void* data) {
            auto& font = *static_cast<CSSStyleData*>(data);
            const HeldContent<ContentFont> candidate{PDFEditWrite.newFontFromCosObj(value)};
            if (!isAcceptable(font, candidate.get()))
                return false;
            FontStyleRecord style;
            CoreTool.getContentFontStyle(candidate.get(), &style, 0);
            // Weight and slant both have to be the wanted ones, since a near match from the
            // resources would keep the later steps from finding a better font.
            if (style.weight != font.weight || bool{style.italic != 0} != font.italic)
                return true;
            // The first font found for a family stays: a family that has a resource name isn't
            // given another.
            for (CSSStyleData::Family& family : font.families)
                if (family.name == style.family && family.resourceName == Atom::none) {
                    // The key in the resources is what a text has to name, which may differ from
                    // the font's own name.
                    family.resourceName = Cos.getNameAtom(key);
                    font.isResolved = true;
                    break;
                }
            return true;
        }>(),
        &font);
}

// Fonts that every form may have

Atom aliasOf(const CSSStyleData& font, Atom family)
{
    // "Times-Roman" gets the Times font of the right weight and slant. "Times" itself matches
    // nothing here, as the loop below leaves it out, and so goes on to the installed fonts.
    if (family == "Times-Roman"_atom)
        return standardFont(font, "Times"_atom);
    if (family == "Helvetica"_atom || family == "Courier"_atom)
        return standardFont(font, family);
    // These aliases are chosen by family alone, without regard to weight and slant.
    for (int i = 0; i < GetFontAliasCount(); ++i)
        if (const Atom alias = GetFontAliasAt(i);
            family != "Times"_atom && FamilyNameForFontAlias(alias) == family)
            return alias;
    return Atom::none;
}

// Families stand in order of preference. The search ends at one that already has a resource, since
// a standard font for a later family mustn't take its place. Asking isAvailable also adds the font
// to the resources.
void matchStandardFont(CSSStyleData& font)
{
    for (CSSStyleData::Family& family : font.families) {
        if (family.resourceName != Atom::none)
            return;
        if (const Atom alias = aliasOf(font, family.name); isAvailable(font, alias)) {
            family.resourceName = alias;
            font.isResolved = true;
            return;
        }
    }
}

// Installed fonts

void matchSysFont(CSSStyleData& font, SysFont candidate, const FontStyleRecord& style)
{
    const bool sameWeight = style.weight == font.weight;
    const bool sameItalic = bool{style.italic != 0} == font.italic;
    for (CSSStyleData::Family& family : font.families) {
        if (family.name != style.family)
            continue;
        if (!font.useNonEmbeddable && !font.useSymbolicNonEmbeddable
            && !CanEmbedSysFont(candidate, EmbeddingUse::editing))
            return;
        // The family may have narrow fonts as well.
        const bool isExact = sameWeight && sameItalic && font.hasStretch(style.stretch);
        // Any font of the family is better than none, so the first one is taken whatever its
        // style.
        const bool isFirst = !family.sysFont && family.resourceName == Atom::none;
        // Until an exact match turns up, a font that is right in one respect replaces the one
        // held. For a bold italic, a regular italic qualifies by its slant and an upright bold by
        // its weight; of several such fonts the last one stays.
        const bool isNearer = !font.isResolved
            && ((font.weight >= bold && sameItalic) || (font.italic && sameWeight));
        if (isExact || isFirst || isNearer)
            family.sysFont = candidate;
        if (isExact) {
            font.isResolved = true;
            return;
        }
    }
}

bool allResolved(std::span<CSSStyleData* const> fonts)
{
    return std::ranges::all_of(fonts, &CSSStyleData::isResolved);
}

// Goes through the installed fonts once for all styles together, and stops as soon as each has its
// match. Styles already resolved are passed over, so that a later candidate can't replace an exact
// one.
void matchSysFonts(std::span<CSSStyleData* const> fonts)
{
    PDSysFont.enumerateFonts(hostCallback<[](SysFont candidate, void* data) {
        // The callback captures nothing, so the styles reach it through the data pointer. It
        // points to the parameter of this function, which lives until the enumeration ends.
        const auto fonts = *static_cast<std::span<CSSStyleData* const>*>(data);
        FontStyleRecord style;
        CoreTool.getSysFontStyle(candidate, &style);
        for (CSSStyleData* font : fonts)
            if (!font->isResolved)
                matchSysFont(*font, candidate, style);
        return !allResolved(fonts);
    }>(),
        &fonts);
}

// The last resort

void matchGenericFont(CSSStyleData& font)
{
    // A script listed here goes before the generic family, as its text needs a font with the right
    // characters. A family that isn't listed ends up with Helvetica.
    const Atom generic = font.genericFamily;
    const Atom name = font.script == 1 ? "KaGo"_atom
        : font.script == 2             ? "MHei"_atom
        : font.script == 3             ? "HySm"_atom
        : font.script == 25            ? "STSo"_atom
        : generic == "Symbol"_atom     ? "Symb"_atom
        : generic == "monospace"_atom  ? standardFont(font, "Courier"_atom)
        : generic == "serif"_atom || generic == "fantasy"_atom || generic == "cursive"_atom
        ? standardFont(font, "Times"_atom)
        : standardFont(font, "Helvetica"_atom);
    // When the font can't be made, the name stays empty, and addToResources may fill in "Helv".
    if (isAvailable(font, name))
        font.genericResourceName = name;
}

// The first family with any font decides. If it has a resource there is nothing to add, and the
// function ends without touching the generic name. An installed font becomes a resource under its
// own name, or is replaced by "Helv" if that fails.
void addToResources(CSSStyleData& font)
{
    for (CSSStyleData::Family& family : font.families) {
        if (family.resourceName != Atom::none)
            return;
        if (family.sysFont) {
            const Atom name = PDSysFont.getFontName(family.sysFont);
            family.resourceName = isAvailable(font, name) ? name : "Helv"_atom;
            break;
        }
    }
    // Needed for both uses of the name, above for the family and below for the generic font.
    GetOrAddDRFont(font.defaultResources, "Helv"_atom);
    if (font.genericResourceName == Atom::none)
        font.genericResourceName = "Helv"_atom;
}

}

void ResolveCSSFonts(std::span<CSSStyleData* const> fonts)
{
    for (CSSStyleData* font : fonts)
        matchResourceFonts(*font);
    if (!allResolved(fonts))
        for (CSSStyleData* font : fonts)
            matchStandardFont(*font);
    if (!allResolved(fonts))
        matchSysFonts(fonts);
    for (CSSStyleData* font : fonts) {
        // A style can be unresolved and still hold a near match among the installed fonts. It then
        // gets the generic font besides, and addToResources still uses the near one for its
        // family.
        if (!font->isResolved && font->genericResourceName == Atom::none)
            matchGenericFont(*font);
        addToResources(*font);
    }
}
