/*
 * Turns the loosely typed arguments of an export script into what the exporters take. Field names
 * become an optional list, from which FieldNameList builds a Cos array; packet names become plain
 * strings. The array lasts as long as its FieldNameList, so whoever takes it with get() must be
 * done with it before that object leaves its scope.
 */
#include "forms/document/scripts/objects/doc/data_arguments.h"

#include "forms/document/formdata/export/fdf_export.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/script_engine/script_values.h"
#include "pellumo/api/pd_model.h"

namespace {

CosObj newEntry(CosDoc document, const FormString& name, bool withFlags)
{
    const CosObj string = NewStringObject(document, name.bytes());
    if (!withFlags)
        return string;
    // With flags the entry for "a.b" is an array of the name, V, F and Ff, hence the room for
    // four.
    const CosObj entry = Cos.newArray(document, false, 4);
    AppendArrayItem(entry, string);
    for (const Atom key : {"V"_atom, "F"_atom, "Ff"_atom})
        AppendArrayItem(entry, Cos.newName(document, false, key));
    return entry;
}

}

FieldNames ReadFieldNames(ScriptValue fields)
{
    // A null value counts as undefined and so ends up as all fields.
    const ScriptType type = fields ? ESHFT.getValueType(fields) : ScriptType::undefined;
    if (type == ScriptType::object)
        return ScriptArrayToTexts(ESHFT.toObject(fields, true));
    if (type == ScriptType::string)
        if (const FormString name = ScriptValueToText(fields); !name.isEmpty())
            return std::vector{name.as(FormString::pdfText)};
    return {};
}

FieldNameList::FieldNameList(const ScriptCall& call, const FieldNames& names, bool withFlags)
    : call_(call)
{
    const CosDoc document = PDModel.getCosDoc(call.document());
    if (!names) {
        list_ = withFlags ? MakeAllFieldsKeyList(document) : Cos.getNullObject();
        return;
    }
    // A list that is present but empty makes an empty array, not the null object, so it doesn't
    // stand for all fields.
    list_ = Cos.newArray(document, false, static_cast<std::int32_t>(names->size()));
    for (const FormString& name : *names)
        AppendArrayItem(list_, newEntry(document, name, withFlags));
}

FieldNameList::~FieldNameList()
{
    if (call_.isAlive() && !IsNull(list_)) // else it has gone with its document
        Cos.destroyObject(list_);
}

std::vector<std::string> MakePacketNameList(ScriptObject packets)
{
    // Only a missing array gets the defaults; an empty one gives no names.
    if (!packets)
        return {"datasets", "xfdf"};
    std::vector<std::string> names;
    ForEachScriptElement(
        packets, [&](ScriptValue name) { names.emplace_back(ESHFT.toCString(name, true)); });
    return names;
}
