/*
 * Turns a font dictionary or the attributes of a rich text span into a CSSStyleData, and that into
 * the CSS of a default style. The assign functions fill the fields and leave at least one family
 * behind, which the writing of the font relies on. The resource names of the families stay empty
 * here and are only read, so a style has to be resolved before it can name its font.
 */
#include "forms/fields/appearance/text/css_style.h"

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <string>

namespace {

const char* nameOf(Atom atom)
{
    return Core.getAtomString(atom);
}

CAgg attributeOf(const CRichTextStyle& style, Atom key)
{
    // A missing attribute comes back as an empty value, and the callers take what its conversion
    // gives as the default.
    const CAgg* value = style.attributes.find(key);
    return value ? *value : CAgg{};
}

// "SemiCondensed" as "semi-condensed"; "normal" for everything that CSS doesn't know.
Atom stretchFromPDF(Atom stretch)
{
    // The names are compared as PDF spells them, so "Normal" and also a name already in CSS
    // spelling, such as "condensed", end as "normal".
    for (const auto& [pdf, css] : {
             std::pair{"UltraCondensed"_atom, "ultra-condensed"_atom},
             {"ExtraCondensed"_atom, "extra-condensed"_atom},
             {"Condensed"_atom, "condensed"_atom},
             {"SemiCondensed"_atom, "semi-condensed"_atom},
             {"SemiExpanded"_atom, "semi-expanded"_atom},
             {"Expanded"_atom, "expanded"_atom},
             {"ExtraExpanded"_atom, "extra-expanded"_atom},
             {"UltraExpanded"_atom, "ultra-expanded"_atom},
         })
        if (pdf == stretch)
            return css;
    return "normal"_atom;
}

bool isGeneric(Atom family)
{
    // "Symbol" counts as generic here, although CSS has no such generic family.
    const Atom names[] = {"Symbol"_atom, "serif"_atom, "sans-serif"_atom, "cursive"_atom,
        "monospace"_atom, "fantasy"_atom};
    return std::ranges::find(names, family) != std::end(names);
}

// With a blank behind it; other weights than those of CSS have no name.
std::string weightInCSS(std::int32_t weight)
{
    // 700 gives "bold ", 600 gives "600 " and 400 nothing. 450 leaves a lone blank, so the font
    // then starts with two of them.
    if (weight == 400)
        return "";
    if (weight < 100 || weight > 900 || weight % 100 != 0)
        return " ";
    return weight == 700 ? "bold " : std::to_string(weight) + " ";
}

std::string quoted(const std::string& family)
{
    return family.find(' ') == std::string::npos ? family : "'" + family + "'";
}

}

CRichTextStyle::CRichTextStyle(CAgg attributes)
    : attributes(std::move(attributes))
{
    // The parameter has the same name and has been moved from, hence `this->`. The conversion lets
    // the attributes be looked up by atom, whatever form they came in.
    this->attributes.convertTo(CAgg::Type::AtomDict);
}

CSSStyleData::CSSStyleData(CosObj defaultResources)
    : defaultResources(defaultResources)
    , stretch("normal"_atom)
    , useNonEmbeddable(PeluView.getBoolPref("CommonFontPrefs", "UseNonEmbeddable", true))
    , useSymbolicNonEmbeddable(
          PeluView.getBoolPref("CommonFontPrefs", "UseSymbolicNonEmbeddable", true))
{
}

void CSSStyleData::assignFromFont(CosObj font)
{
    const HeldContent<ContentFont> contentFont{PDFEditWrite.newFontFromCosObj(font)};
    // Comes before the style is read, so that the reading finds the entries completed.
    CompleteFontStyleEntries(font);
    FontStyleRecord style;
    CoreTool.getContentFontStyle(contentFont.get(), &style, 0);
    weight = style.weight;
    italic = style.italic;
    script = style.scriptCode;
    stretch = stretchFromPDF(style.stretch);
    genericFamily = style.genericFamily;
    families = {{style.family}};
}

void CSSStyleData::assignFontFromStyle(const CRichTextStyle& style)
{
    weight = attributeOf(style, "fontWeight"_atom).asInt();
    if (weight == 0)
        weight = 400;
    italic = attributeOf(style, "fontStyle"_atom).asAtom() == "italic"_atom;
    stretch = attributeOf(style, "fontStretch"_atom).asAtom();
    // The capital matters: toCSSFont leaves out only "normal", so a style without a stretch is
    // written with "font-stretch:Normal". hasStretch takes both spellings as the same.
    if (stretch == Atom::none)
        stretch = "Normal"_atom;
    script = -1;

    families.clear();
    CAgg names = attributeOf(style, "fontFamily"_atom);
    // Generic names don't join the families. The last of several wins, and when there is none
    // `genericFamily` keeps its earlier value.
    for (CAgg& name : names.asArray())
        if (isGeneric(name.asAtom()))
            genericFamily = name.asAtom();
        else
            families.push_back({name.asAtom()});
    // With generic names alone the first also becomes the family, so "serif" is later written as
    // "serif,serif". Without any name it is Helvetica.
    if (families.empty())
        families.push_back(
            {names.asArray().empty() ? "Helvetica"_atom : names.elementAt(0).asAtom()});
}

bool CSSStyleData::hasStretch(Atom pdfStretch) const
{
    return stretchFromPDF(pdfStretch) == (stretch == "Normal"_atom ? "normal"_atom : stretch);
}

Atom CSSStyleData::getResourceName() const
{
    // The order of preference decides, and the generic font counts only when no family has a
    // resource.
    for (const Family& family : families)
        if (family.resourceName != Atom::none)
            return family.resourceName;
    return genericResourceName;
}

std::string CSSStyleData::toCSSFont(Fixed size) const
{
    std::string css = "font: ";
    if (italic)
        css += "italic ";
    css += weightInCSS(weight);
    // The address tells the first family, which gets no comma before it, even if a later one has
    // the same name.
    for (const Family& family : families)
        css += (&family == &families.front() ? "" : ",") + quoted(nameOf(family.name));
    if (genericFamily != Atom::none)
        css += std::string{","} + nameOf(genericFamily);
    const Fixed shown = size ? size : GetDefaultTextSizeForUILanguage();
    css += FormatString(" %.1fpt", PeluSupport.fixedToFloat(shown));
    if (stretch != "normal"_atom)
        css += std::string{";font-stretch:"} + nameOf(stretch);
    return css;
}

void CSSStyleData::assignFromStyle(const CRichTextStyle& style)
{
    assignFontFromStyle(style);
    const CAgg* given = style.attributes.find("textColor"_atom);
    // Without a colour of its own the text takes the style's default one. Either is brought to
    // RGB, in which toCSSText writes it.
    color = given ? CAgg{*given}.asColor() : style.defaultColor;
    color.convertToSpace(ColorSpec::rgb);
    const Atom aligned = attributeOf(style, "alignment"_atom).asAtom();
    // Everything but "center" and "right" is left, "justify" included.
    alignment = aligned == "center"_atom ? center : aligned == "right"_atom ? right : left;
    underline = attributeOf(style, "underline"_atom).asBool();
    lineThrough = attributeOf(style, "strikethrough"_atom).asBool();
    // A size of 0 is kept as such and becomes the default text size only when the CSS is written.
    size = PeluSupport.floatToFixed(attributeOf(style, "textSize"_atom).asDouble());
}

CAS::Text CSSStyleData::toCSSText(Fixed shownSize) const
{
    const ColorSpec::RGB8 rgb = color.getRGB8();
    std::string css = toCSSFont(shownSize < 0 ? size : shownSize);
    css += "; text-align:";
    css += alignment == right ? "right" : alignment == center ? "center" : "left";
    css += FormatString("; color:#%02X%02X%02X", rgb.red, rgb.green, rgb.blue);
    if (underline || lineThrough)
        css += "; text-decoration:";
    if (underline)
        css += "underline";
    // The blank in front parts it from "underline" when the text has both, and stays when it
    // stands alone.
    if (lineThrough)
        css += " line-through";
    return CAS::Text::fromUTF8(css + " ");
}
