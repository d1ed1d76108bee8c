#include "forms/appearance/form_fonts.h"

#include "forms/util/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

Atom programKey(int index)
{
    return index == 0 ? "FontFile"_atom : index == 1 ? "FontFile2"_atom : "FontFile3"_atom;
}

// The null object for a composite font, whose program belongs to its descendant.
CosObj descriptorOf(CosObj fontDictionary)
{
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    return font && PDModel.getFontType(font) != "Type0"_atom
        ? Cos.getDictEntry(fontDictionary, "FontDescriptor"_atom)
        : Cos.getNullObject();
}

}

bool IsFontProgramEmbedded(CosObj font)
{
    const CosObj descriptor = descriptorOf(font);
    for (int i = 0; IsDict(descriptor) && i < 3; ++i)
        if (!IsNull(Cos.getDictEntry(descriptor, programKey(i))))
            return true;
    return false;
}

void RemoveEmbeddedFontProgram(CosObj font)
{
    const CosObj descriptor = descriptorOf(font);
    for (int i = 0; IsDict(descriptor) && i < 3; ++i)
        Cos.removeDictEntry(descriptor, programKey(i));
}
