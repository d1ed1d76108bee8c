/*
 * Replaces an indirect dictionary under a key by a direct, shallow copy. Later calls find that
 * direct one and return it without copying again.
 */
#include "forms/util/pdf/own_entries.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"

CosObj GetOwnDictEntry(CosObj owner, Atom key)
{
    const CosObj shared = Cos.getDictEntry(owner, key);
    if (!IsDict(shared) || !Cos.isIndirect(shared))
        return shared;
    // A direct one, or it would be copied again at each change.
    CosObj own = Cos.newDictionary(Cos.getObjectDoc(owner), false, 4);
    Cos.enumerateEntries(shared, hostCallback<[](CosObj name, CosObj value, void* data) {
        const CosObj copy = *static_cast<CosObj*>(data);
        // Indirect values stay shared with the former dictionary; only direct ones are copied.
        Cos.putDictEntry(copy, Cos.getNameAtom(name),
            Cos.isIndirect(value) ? value : Cos.copyObject(value, Cos.getObjectDoc(copy), false));
        return true;
    }>(),
        &own);
    Cos.putDictEntry(owner, key, own);
    return own;
}

CosObj GetOrCreateOwnDictEntry(CosObj owner, Atom key)
{
    const CosObj own = GetOwnDictEntry(owner, key);
    // Here a missing entry or one of another kind gives way to an empty dictionary.
    return IsDict(own) ? own : GetOrCreateDictEntry(owner, key);
}
