#include "forms/fields/actions/action_field_names.h"

#include "forms/util/pdf/pdf_objects.h"

#include <unordered_set>
#include <vector>

namespace {

// The null object when the value names no field that was renamed.
CosObj renamed(CosObj value, const FieldRenames& names)
{
    if (Cos.getObjectType(value) != CosKind::string)
        return Cos.getNullObject();
    const FormString* name = names.find(FormString::fromCosObj(value));
    if (!name)
        return Cos.getNullObject();
    const std::string_view bytes = name->bytes();
    return Cos.newString(
        Cos.getObjectDoc(value), false, bytes.data(), static_cast<std::int32_t>(bytes.size()));
}

void renameFieldsOf(CosObj action, Atom key, const FieldRenames& names)
{
    CosObj fields = Cos.getDictEntry(action, key);
    if (CosObj name = renamed(fields, names); !IsNull(name))
        return Cos.putDictEntry(action, key, name);
    for (std::int32_t i = 0; IsArray(fields) && i < Cos.getArrayLength(fields); ++i)
        if (CosObj name = renamed(Cos.getArrayItem(fields, i), names); !IsNull(name))
            Cos.putArrayItem(fields, i, name);
}

}

void RenameFieldInActions(CosObj action, const FieldRenames& names)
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
                renameFieldsOf(next, "T"_atom, names);
            else if (kind == "SubmitForm"_atom || kind == "ResetForm"_atom)
                renameFieldsOf(next, "Fields"_atom, names);
        }
        waiting.push_back(Cos.getDictEntry(next, "Next"_atom));
    }
}
