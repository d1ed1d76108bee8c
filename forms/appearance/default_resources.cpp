#include "forms/appearance/default_resources.h"

#include "forms/util/pdf_objects.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>

namespace {

struct StandardFont {
    CachedAtom baseFont;
    CachedAtom alias;
    bool isSymbolic = false; // such a font has an encoding of its own
};

StandardFont standardFonts[] = {
    {{"Courier"}, {"Cour"}},
    {{"Courier-Oblique"}, {"CoOb"}},
    {{"Courier-Bold"}, {"CoBo"}},
    {{"Courier-BoldOblique"}, {"CoBO"}},
    {{"Helvetica"}, {"Helv"}},
    {{"Helvetica-Oblique"}, {"HeOb"}},
    {{"Helvetica-Bold"}, {"HeBo"}},
    {{"Helvetica-BoldOblique"}, {"HeBO"}},
    {{"Times-Roman"}, {"TiRo"}},
    {{"Times-Italic"}, {"TiIt"}},
    {{"Times-Bold"}, {"TiBo"}},
    {{"Times-BoldItalic"}, {"TiBI"}},
    {{"Symbol"}, {"Symb"}, true},
    {{"ZapfDingbats"}, {"ZaDb"}, true},
};

StandardFont* findStandardFont(CachedAtom StandardFont::*name, Atom wanted)
{
    const auto font = std::find_if(std::begin(standardFonts), std::end(standardFonts),
        [&](StandardFont& candidate) { return candidate.*name == wanted; });
    return font == std::end(standardFonts) ? nullptr : font;
}

CosObj newStandardFont(CosObj resources, StandardFont& font)
{
    CosDoc document = Cos.getObjectDoc(resources);
    CosObj dictionary = Cos.newDictionary(document, true, 6);
    const auto put = [&](Atom key, Atom name) {
        Cos.putDictEntry(dictionary, key, Cos.newName(document, false, name));
    };
    put("Type"_atom, "Font"_atom);
    put("Name"_atom, font.alias);
    put("BaseFont"_atom, font.baseFont);
    put("Subtype"_atom, "Type1"_atom);
    if (!font.isSymbolic)
        Cos.putDictEntry(
            dictionary, "Encoding"_atom, GetOrAddDREncoding(resources, "PDFDocEncoding"_atom));
    return dictionary;
}

}

CosObj GetZazoFormDefaultResources(CosDoc document)
{
    PDModel.prepareFormAccess(PDModel.docFromCosDoc(document));
    CosObj form = GetOrCreateDictEntry(Cos.getDocRoot(document), formDictKey, true);
    CosObj resources = GetOrCreateDictEntry(form, "DR"_atom);
    GetOrCreateArrayEntry(form, "Fields"_atom, true);
    return resources;
}

CosObj LookupDRFont(CosObj resources, Atom name)
{
    CosObj fonts = Cos.getDictEntry(resources, "Font"_atom);
    return IsDict(fonts) ? Cos.getDictEntry(fonts, name) : Cos.getNullObject();
}

CosObj GetOrAddDRFont(CosObj resources, Atom name)
{
    CosObj font = LookupDRFont(resources, name);
    return IsDict(font) ? font : AddDRFont(resources, name);
}

CosObj AddDRFont(CosObj resources, Atom name)
{
    StandardFont* standard = findStandardFont(&StandardFont::alias, name);
    if (!standard)
        return Cos.getNullObject();
    CosObj font = newStandardFont(resources, *standard);
    Cos.putDictEntry(GetOrCreateDictEntry(resources, "Font"_atom), name, font);
    return font;
}

Atom MapFontNameAlias(Atom baseFont)
{
    StandardFont* font = findStandardFont(&StandardFont::baseFont, baseFont);
    return font ? Atom{font->alias} : baseFont;
}

Atom MapFontAliasToBaseName(Atom alias)
{
    StandardFont* font = findStandardFont(&StandardFont::alias, alias);
    return font ? Atom{font->baseFont} : alias;
}

const char* GetFontAliasLanguage(Atom name)
{
    const bool isKnown = findStandardFont(&StandardFont::alias, name)
        || findStandardFont(&StandardFont::baseFont, name);
    return isKnown ? "ENU" : nullptr;
}
