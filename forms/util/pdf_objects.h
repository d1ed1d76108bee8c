#pragma once

#include "forms/util/atoms.h"
#include "pellumo/api/cos.h"

// The catalog's key for the document's interactive form.
inline constinit CachedAtom formDictKey{"AcroForm"};

// The form as the catalog has it; the null object when there is none.
CosObj GetFormDict(CosDoc document);

inline bool IsNull(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::null;
}
inline bool IsDict(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::dictionary;
}
inline bool IsArray(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::array;
}

// The dictionary or array under the key. An empty one takes the place of anything else.
CosObj GetOrCreateDictEntry(CosObj dictionary, Atom key, bool indirect = false);
CosObj GetOrCreateArrayEntry(CosObj dictionary, Atom key, bool indirect = false);
