/*
 * Replaces field names in the lists that actions hold. RenameFieldInActions lets VisitFieldLists
 * walk a chain and hands the lists it reports to RenameFieldsInEntry, which changes the dictionary
 * in place. Names are looked up by their UTF-16 units and not by their stored bytes.
 */
#include "forms/fields/actions/action_field_names.h"

#include "forms/util/pdf/pdf_objects.h"

#include <unordered_set>
#include <vector>

namespace {

const std::vector<FormString>* findNewNames(CosObj value, const NewFieldNames& names)
{
    return Cos.getObjectType(value) == CosKind::string ? names.find(FormString::fromCosObj(value))
                                                       : nullptr;
}

}

void RenameFieldsInEntry(CosObj dictionary, Atom key, const NewFieldNames& names)
{
    const CosDoc document = Cos.getObjectDoc(dictionary);
    const CosObj fields = Cos.getDictEntry(dictionary, key);
    // A lone string stays a string for one new name and becomes an array for several: if a is now
    // a and b, (a) turns into [(a) (b)].
    if (const auto* found = findNewNames(fields, names)) {
        if (found->size() == 1)
            return Cos.putDictEntry(
                dictionary, key, NewStringObject(document, found->front().bytes()));
        const CosObj list = Cos.newArray(document, false, static_cast<std::int32_t>(found->size()));
        for (std::int32_t i = 0; const FormString& name : *found)
            Cos.putArrayItem(list, i++, NewStringObject(document, name.bytes()));
        return Cos.putDictEntry(dictionary, key, list);
    }
    if (!IsArray(fields))
        return;
    // Names that stay, and each new one once.
    std::unordered_set<std::u16string> listed;
    // The names that stay are gathered before anything is inserted, so a new name isn't added when
    // it stands further on in the list. With a renamed to b, [(a) (b)] becomes [(b)].
    for (std::int32_t i = 0; i < Cos.getArrayLength(fields); ++i)
        if (const CosObj item = Cos.getArrayItem(fields, i);
            Cos.getObjectType(item) == CosKind::string && !findNewNames(item, names))
            listed.insert(FormString::fromCosObj(item).units());
    // The index moves past the names just inserted, so a name that maps to itself isn't found
    // again and the loop ends. If a is now a and b, [(a) (c)] becomes [(a) (b) (c)].
    for (std::int32_t i = 0; i < Cos.getArrayLength(fields);) {
        const auto* found = findNewNames(Cos.getArrayItem(fields, i), names);
        if (!found) {
            ++i;
            continue;
        }
        Cos.removeArrayItemAt(fields, i);
        for (const FormString& name : *found)
            if (listed.insert(name.units()).second)
                Cos.insertArrayItem(fields, i++, NewStringObject(document, name.bytes()));
    }
}

void VisitFieldLists(CosObj action, const FieldListVisitor& visit)
{
    std::vector<CosObj> waiting{action};
    std::unordered_set<CosObj> seen; // chains of damaged files lead back into themselves
    while (!waiting.empty()) {
        CosObj next = waiting.back();
        waiting.pop_back();
        if (!seen.insert(next).second)
            continue;
        for (std::int32_t i = 0; IsArray(next) && i < Cos.getArrayLength(next); ++i)
            waiting.push_back(Cos.getArrayItem(next, i));
        if (!IsDict(next))
            continue;
        if (const auto type = GetDictValueOfType(next, "S"_atom, CosKind::name)) {
            const Atom kind = Cos.getNameAtom(*type);
            if (kind == "Hide"_atom)
                visit(next, "T"_atom);
            else if (kind == "SubmitForm"_atom || kind == "ResetForm"_atom)
                visit(next, "Fields"_atom);
        }
        // Next may hold one action or an array of them; a missing one is dropped by the checks
        // above.
        waiting.push_back(Cos.getDictEntry(next, "Next"_atom));
    }
}

void RenameFieldInActions(CosObj action, const NewFieldNames& names)
{
    VisitFieldLists(action, [&](CosObj list, Atom key) { RenameFieldsInEntry(list, key, names); });
}
