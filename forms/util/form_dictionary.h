#pragma once

#include "forms/util/atoms.h"
#include "pellumo/api/cos.h"

// The key under which a document's catalog holds its interactive form.
inline constinit CachedAtom formDictKey{"AcroForm"};

// The document's form as the catalog has it; no dictionary when there is none.
inline CosObj GetFormDict(CosDoc document)
{
    return Cos.getDictEntry(Cos.getDocRoot(document), formDictKey);
}

inline bool IsDict(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::dictionary;
}

inline bool IsArray(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::array;
}
