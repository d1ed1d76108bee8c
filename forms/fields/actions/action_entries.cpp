#include "forms/fields/actions/action_entries.h"

#include "forms/fields/above/submit_request.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/values/text.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr std::uint32_t writtenFlags = submitEmptyFields | submitAsHTML | submitAsXFDF
    | submitAppendSaves | submitAnnotations | submitAsPDF | submitCanonicalFormat;

// Without a list, what it holds is all fields.
std::pair<CosObj, std::uint32_t> readFieldsAndFlags(CosObj action)
{
    const auto number = GetDictValueOfType(action, "Flags"_atom, CosKind::integer);
    const auto flags = static_cast<std::uint32_t>(number ? Cos.getInteger(*number) : 0);
    const CosObj fields = Cos.getDictEntry(action, "Fields"_atom);
    if (!IsArray(fields))
        return {Cos.getNullObject(), flags | submitExclude};
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(action));
    return {ConvertFieldListToNames(document, fields, false), flags};
}

// Several actions may be given one list.
void writeFieldsAndFlags(CosObj action, CosObj fields, std::uint32_t flags)
{
    const CosDoc document = Cos.getObjectDoc(action);
    const bool hasList = IsArray(fields);
    if (!hasList)
        flags &= ~submitExclude;
    Cos.putDictEntry(action, "Fields"_atom,
        hasList ? CopyCosObject(document, fields, false, false) : Cos.getNullObject());
    Cos.putDictEntry(action, "Flags"_atom,
        flags ? Cos.newInteger(document, false, static_cast<std::int32_t>(flags))
              : Cos.getNullObject());
}

}

CosObj ConvertFieldListToNames(PDDoc document, CosObj fields, bool copy)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    CPDFieldTree* tree = GetAllFields(document, true);
    const std::int32_t length = Cos.getArrayLength(fields);
    const CosObj names = copy ? Cos.newArray(objects, false, length) : fields;
    for (std::int32_t i = length - 1; i >= 0; --i) {
        const CosObj item = Cos.getArrayItem(fields, i);
        if (const CPDField* field
            = IsDict(item) ? GetOrCreateFieldForDict(tree, item, true) : nullptr)
            Cos.putArrayItem(names, i, NewStringObject(objects, field->getFullName().bytes()));
        else if (copy)
            Cos.putArrayItem(names, i, CopyCosObject(objects, item, false, false));
    }
    return names;
}

SubmitFormEntries ReadSubmitFormAction(PDAction action)
{
    CAS::Text url;
    if (const CosObj target = GetActionFileSpec(action); !IsNull(target))
        PDModel.getFileSpecText(PDModel.fileSpecFromCosObj(target), url.handle());
    const CosObj dictionary = PDModel.getActionCosObj(action);
    const auto [fields, flags] = readFieldsAndFlags(dictionary);
    SubmitFormEntries entries{url.utf8(), flags, fields};
    if (const auto charset = GetDictValueOfType(dictionary, "CharSet"_atom, CosKind::string))
        entries.charset = CAS::Text::fromCosObject(*charset).utf8();
    return entries;
}

void WriteSubmitFormAction(PDAction action, const SubmitFormEntries& entries)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    const CosDoc document = Cos.getObjectDoc(dictionary);
    CosObj target = Cos.getNullObject();
    if (!entries.url.empty()) {
        target = Cos.newDictionary(document, false, 2);
        Cos.putDictEntry(target, "FS"_atom, Cos.newName(document, false, "URL"_atom));
        Cos.putDictEntry(target, "F"_atom, NewStringObject(document, entries.url));
    }
    SetActionFileSpec(action, target);
    writeFieldsAndFlags(dictionary, entries.fields, entries.flags & (writtenFlags | submitExclude));
}

ResetFormEntries ReadResetFormAction(PDAction action)
{
    const auto [fields, flags] = readFieldsAndFlags(PDModel.getActionCosObj(action));
    return {(flags & submitExclude) != 0, fields};
}

void WriteResetFormAction(PDAction action, const ResetFormEntries& entries)
{
    writeFieldsAndFlags(PDModel.getActionCosObj(action), entries.fields,
        entries.excludes ? submitExclude : SubmitFlag{});
}

CosObj GetActionFileSpec(PDAction action)
{
    return Cos.getDictEntry(PDModel.getActionCosObj(action), "F"_atom);
}

void SetActionFileSpec(PDAction action, CosObj fileSpecification)
{
    Cos.putDictEntry(PDModel.getActionCosObj(action), "F"_atom, fileSpecification);
}
