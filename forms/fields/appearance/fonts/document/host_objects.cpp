/*
 * Converts between the host's atoms and font dictionaries and the engine's strings and fonts, with
 * empty or null results for what can't be converted.
 */
#include "forms/fields/appearance/fonts/document/host_objects.h"

#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

Atom AtomOfName(const xqString& name)
{
    return Core.atomFromString(name.c_str());
}

xqString NameOfAtom(Atom atom)
{
    const char* text = Core.getAtomString(atom);
    return xqString(std::string_view(text ? text : ""));
}

TpxRef<TpxFont> EngineFontOfDictionary(CosObj dictionary)
{
    const PDFont font = PDModel.fontFromCosObj(dictionary);
    // The reference takes over the engine font, so callers release nothing themselves.
    return AdoptTpx(font ? CoreTool.getEngineFont(font) : nullptr);
}

bool IsCompositeFont(CosObj dictionary)
{
    const PDFont font = PDModel.fontFromCosObj(dictionary);
    return font && PDModel.getFontType(font) == "Type0"_atom;
}

DescriptorStyle GetDescriptorStyle(CosObj descriptor)
{
    DescriptorStyle style;
    if (!IsDict(descriptor))
        return style;
    // 600 is bold and 500 is not. A missing or non-integer value leaves the field empty, so the
    // caller's fallback decides.
    if (const auto weight = GetDictValueOfType(descriptor, "FontWeight"_atom, CosKind::integer))
        style.bold = Cos.getInteger(*weight) >= 600;
    // A slant either way is italic: -12 gives true and 0 gives false.
    if (const auto angle = GetDictValueOfType(descriptor, "ItalicAngle"_atom, CosKind::integer))
        style.italic = Cos.getInteger(*angle) != 0;
    return style;
}
