/*
 * Finds the form in the catalog and gets dictionaries or arrays from entries, putting in an empty
 * one where needed.
 */
#include "forms/util/pdf_objects.h"

CosObj GetFormDict(CosDoc document)
{
    return Cos.getDictEntry(Cos.getDocRoot(document), formDictKey);
}

CosObj GetOrCreateDictEntry(CosObj dictionary, Atom key, bool indirect)
{
    CosObj entry = Cos.getDictEntry(dictionary, key);
    // The null object is no dictionary either, so a missing entry and one of another kind go the
    // same way.
    if (!IsDict(entry)) {
        entry = Cos.newDictionary(Cos.getObjectDoc(dictionary), indirect, 2);
        Cos.putDictEntry(dictionary, key, entry);
    }
    return entry;
}

CosObj GetOrCreateArrayEntry(CosObj dictionary, Atom key, bool indirect)
{
    CosObj entry = Cos.getDictEntry(dictionary, key);
    if (!IsArray(entry)) {
        entry = Cos.newArray(Cos.getObjectDoc(dictionary), indirect, 0);
        Cos.putDictEntry(dictionary, key, entry);
    }
    return entry;
}
