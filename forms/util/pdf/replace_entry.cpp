/*
 * Takes values out of dictionaries and releases them. The former value is fetched before the entry
 * changes, since it can't be looked up afterwards, and released only once the dictionary no longer
 * refers to it.
 */
#include "forms/util/pdf/replace_entry.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/cos.h"

namespace {

bool releaseLook(CosObj, CosObj look, void*)
{
    if (!IsDict(look)) // a file may have them within each other, without end
        Cos.releaseObject(look);
    return true;
}

// A look, or a dictionary of looks by state.
bool releaseLooks(CosObj key, CosObj looks, void*)
{
    // Goes down one level only, to the states of a look; dictionaries found there are left alone.
    if (IsDict(looks))
        Cos.enumerateEntries(looks, hostCallback<releaseLook>(), nullptr);
    return releaseLook(key, looks, nullptr);
}

}

void ReplaceDictEntry(CosObj dictionary, Atom key, CosObj value)
{
    const CosObj former = Cos.getDictEntry(dictionary, key);
    Cos.putDictEntry(dictionary, key, value);
    Cos.releaseObject(former);
}

void RemoveAppearances(CosObj widget)
{
    const CosObj appearances = Cos.getDictEntry(widget, "AP"_atom);
    Cos.removeDictEntry(widget, "AP"_atom);
    if (!IsDict(appearances))
        return;
    Cos.enumerateEntries(appearances, hostCallback<releaseLooks>(), nullptr);
    Cos.releaseObject(appearances);
}
