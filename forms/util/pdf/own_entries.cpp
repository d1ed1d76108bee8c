#include "forms/util/pdf/own_entries.h"

#include "forms/util/pdf/pdf_objects.h"

CosObj GetOwnDictEntry(CosObj owner, Atom key)
{
    const CosObj shared = Cos.getDictEntry(owner, key);
    if (!IsDict(shared) || !Cos.isIndirect(shared))
        return shared;
    const CosObj own = Cos.copyObject(shared, Cos.getObjectDoc(owner), false);
    Cos.putDictEntry(owner, key, own);
    return own;
}

CosObj GetOrCreateOwnDictEntry(CosObj owner, Atom key)
{
    const CosObj own = GetOwnDictEntry(owner, key);
    return IsDict(own) ? own : GetOrCreateDictEntry(owner, key);
}
