/*
 * Looks entries up along the Parent links of a dictionary and carries entries from one dictionary
 * to another, within a document or across two. The lookup is a single walk that yields the owner,
 * from which the value is then read. Copying goes through CopyCosObject, which either refers to an
 * object or duplicates it and turns host errors into the null object. Errors raised by the lookup
 * itself reach the caller.
 */
#include "forms/fields/appearance/inherited_entries.h"

#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"

namespace {

// A direct object as an object of its own; what it holds stays as it is.
CosObj makeIndirectObject(CosDoc document, CosObj object)
{
    switch (Cos.getObjectType(object)) {
    case CosKind::integer:
        return Cos.newInteger(document, true, Cos.getInteger(object));
    case CosKind::fixed:
        return Cos.newFixed(document, true, Cos.getFixed(object));
    case CosKind::boolean:
        return Cos.newBoolean(document, true, Cos.getBoolean(object));
    case CosKind::name:
        return Cos.newName(document, true, Cos.getNameAtom(object));
    case CosKind::string: {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(object, &length);
        return Cos.newString(document, true, bytes, length);
    }
    case CosKind::dictionary: {
        CosObj result = Cos.newDictionary(document, true, 4);
        // The new dictionary travels as the callback's data pointer, since a lambda used as a
        // template argument can't capture it.
        Cos.enumerateEntries(object, hostCallback<[](CosObj key, CosObj value, void* to) {
            Cos.putDictEntry(static_cast<CosObj>(to), Cos.getNameAtom(key), value);
            return true;
        }>(),
            result);
        return result;
    }
    case CosKind::array: {
        const std::int32_t length = Cos.getArrayLength(object);
        CosObj result = Cos.newArray(document, true, length);
        for (std::int32_t i = 0; i < length; ++i)
            Cos.putArrayItem(result, i, Cos.getArrayItem(object, i));
        return result;
    }
    case CosKind::null:
    case CosKind::stream: // these are never direct
        break;
    }
    return object;
}

}

CosObj FindInheritedEntryOwner(CosObj dictionary, Atom key, bool orFromForm)
{
    // The second walker goes up at half the speed: the first one meets it again only in a loop.
    CosObj slow = dictionary;
    // With A and B as each other's parents, `current` visits B, A, B while `slow` is at A, B, B,
    // so the third step raises the error. A key that is found on the way returns before the loop
    // is noticed.
    bool slowMoves = false;
    for (CosObj current = dictionary; IsDict(current);) {
        if (!IsNull(Cos.getDictEntry(current, key)))
            return current;
        current = Cos.getDictEntry(current, "Parent"_atom);
        if (slowMoves)
            slow = Cos.getDictEntry(slow, "Parent"_atom);
        slowMoves = !slowMoves;
        if (current == slow)
            raiseHostError(errParentLoop);
    }
    if (orFromForm)
        if (CosObj form = GetFormDict(Cos.getObjectDoc(dictionary));
            IsDict(form) && !IsNull(Cos.getDictEntry(form, key)))
            return form;
    return Cos.getNullObject();
}

CosObj GetInheritedEntry(CosObj dictionary, Atom key, bool orFromForm)
{
    const CosObj owner = FindInheritedEntryOwner(dictionary, key, orFromForm);
    return IsNull(owner) ? owner : Cos.getDictEntry(owner, key);
}

void CopyDictEntry(CosObj source, Atom key, CosObj destination, bool move, bool inherited)
{
    CosObj value = inherited ? GetInheritedEntry(source, key) : Cos.getDictEntry(source, key);
    if (IsNull(value))
        return Cos.removeDictEntry(destination, key);
    // The value has been read by now. Only the source's own entry goes: a value that came from a
    // parent stays there too.
    if (move)
        Cos.removeDictEntry(source, key);
    CosDoc document = Cos.getObjectDoc(destination);
    // Within one document an indirect or moved value is put in as it is. A direct one that stays
    // in the source is duplicated, so that the two dictionaries don't hold the same object.
    if (Cos.getObjectDoc(source) != document || !(Cos.isIndirect(value) || move))
        value = CopyCosObject(document, value, true, false);
    Cos.putDictEntry(destination, key, value);
}

CosObj CopyCosObject(CosDoc document, CosObj object, bool share, bool makeIndirect)
{
    CosObj copy = Cos.getNullObject();
    const std::int32_t error = tryHost([&] {
        const bool isOurs = Cos.getObjectDoc(object) == document;
        if (share && isOurs && Cos.isIndirect(object)) {
            copy = object;
            return;
        }
        copy = Cos.copyObject(object, document, !(share && isOurs));
        if (makeIndirect && !Cos.isIndirect(copy))
            copy = makeIndirectObject(document, copy);
    });
    // A copy that was made is dropped as well when making it indirect raised an error.
    return error ? Cos.getNullObject() : copy;
}
