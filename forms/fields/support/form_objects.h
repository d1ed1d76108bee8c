#pragma once

#include "forms/util/pdf/pdf_objects.h"

#include <vector>

// Objects of which forms are made.

inline bool IsWidgetDict(CosObj dictionary)
{
    const auto subtype = GetDictValueOfType(dictionary, "Subtype"_atom, CosKind::name);
    return subtype && Cos.getNameAtom(*subtype) == "Widget"_atom;
}

// A node of the page tree has Kids too, but no field may get among them: it counts as no parent.
inline CosObj GetParentFieldDict(CosObj dictionary)
{
    const CosObj parent = Cos.getDictEntry(dictionary, "Parent"_atom);
    const auto type
        = IsDict(parent) ? GetDictValueOfType(parent, "Type"_atom, CosKind::name) : std::nullopt;
    return type && Cos.getNameAtom(*type) == "Pages"_atom ? Cos.getNullObject() : parent;
}

// None when it isn't an array.
inline std::vector<CosObj> GetArrayItems(CosObj array)
{
    std::vector<CosObj> items;
    const std::int32_t length = IsArray(array) ? Cos.getArrayLength(array) : 0;
    for (std::int32_t i = 0; i < length; ++i)
        items.push_back(Cos.getArrayItem(array, i));
    return items;
}

inline void AppendArrayItem(CosObj array, CosObj item)
{
    Cos.insertArrayItem(array, Cos.getArrayLength(array), item);
}
