#include "forms/workflow/datasets/responses.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/workflow/data_sets.h"
#include "forms/workflow/doc_form_state.h"
#include "forms/workflow/manager/workflow_info.h"
#include "forms/workflow/state/field_survey.h"
#include "forms/xfa/client/field_adaptor.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr const char* nameColumn = "@@RespondentName@@";
constexpr const char* dateColumn = "@@ReceivedDate@@";
constexpr const char* emailColumn = "@@RespondentEmail@@";

// "Type" is an entry that rows and columns have themselves.
Atom columnOf(const std::string& fieldName)
{
    return Core.atomFromString(fieldName == "Type" ? "@@Type@@" : fieldName.c_str());
}

// The last part of the name, unless that is only a number.
CAS::Text headingOf(const std::string& fieldName)
{
    const std::string last = fieldName.substr(fieldName.rfind('.') + 1);
    CAS::Text heading;
    heading.setFromUTF8(last.find_first_not_of("0123456789") == last.npos ? fieldName : last);
    return heading;
}

bool isData(const FieldAdaptor& field)
{
    using Kind = FieldAdaptor::Kind;
    const Kind kind = field.getKind();
    return field.getPDField() && field.isExported() && kind != Kind::pushButton
        && kind != Kind::signature && kind != Kind::password && kind != Kind::image
        && kind != Kind::picture;
}

CAS::Text joinValues(CosObj values)
{
    std::string joined;
    for (int i = 0, count = Cos.getArrayLength(values); i < count; ++i) {
        joined += i ? "," : "";
        for (const char c : CAS::Text::fromCosObject(Cos.getArrayItem(values, i)).utf8())
            joined += c == ',' ? "\\," : std::string(1, c);
    }
    CAS::Text text;
    text.setFromUTF8(joined);
    return text;
}

CAS::Text valueOf(const FieldAdaptor& field)
{
    CPDField& own = *field.getPDField();
    const CosObj value = own.getEntry("V"_atom);
    return IsArray(value) ? joinValues(value)
                          : FormStringToText(own.getValueString(FormString::utf16));
}

void addColumn(CosObj schema, Atom key, const CAS::Text& heading, const char* type, int order,
    bool isShown = true)
{
    const CosObj column = GetOrCreateDictEntry(schema, key);
    const CosDoc document = Cos.getObjectDoc(schema);
    Cos.putDictEntry(column, "Subtype"_atom, Cos.newNameFromString(document, false, type));
    PutTextEntry(column, "N"_atom, FormStringFromText(heading.handle()));
    Cos.putDictEntry(column, "O"_atom, Cos.newInteger(document, false, order));
    Cos.putDictEntry(column, "V"_atom, Cos.newBoolean(document, false, isShown));
}

}

bool HasFilledFields(DocFormState& form)
{
    const PDDoc document = form.getPDDoc();
    return !VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        if (!isData(field) || field.isReadOnly() || !field.isVisible(document)
            || field.getKind() == FieldAdaptor::Kind::barcode)
            return true;
        CPDField& own = *field.getPDField();
        const std::string text = valueOf(field).utf8();
        return text.empty() || text == "Off"
            || CosObjectsEquivalent(own.getEntry("V"_atom), own.getDVKey())
            || PDModel.isActionValid(GetTriggerAction(own.getDict(), "C"_atom, false));
    });
}

FieldValues CollectFieldValues(PDDoc form)
{
    FieldValues values;
    VisitDocumentFields(form, [&](const FieldAdaptor& field) {
        if (isData(field))
            values[FormStringToText(field.getName()).utf8()] = valueOf(field);
        return true;
    });
    return values;
}

void MakeDataSetTable(PDDoc document)
{
    while (CountEmbeddedFiles(document)
        && RemoveEmbeddedFile(document, GetEmbeddedFileName(document, 0))) { }
    const CosObj collection = PDModel.createDocCollection(document);
    const CosDoc objects = PDModel.getCosDoc(document);
    Cos.putDictEntry(collection, "View"_atom, Cos.newName(objects, false, "D"_atom));
    const CosObj schema = Cos.newDictionary(objects, false, 8);
    Cos.putDictEntry(collection, "Schema"_atom, schema);
    int order = 0;
    const auto addOwn = [&](const char* key, UIStringId heading, const char* type) {
        addColumn(schema, Core.atomFromString(key), MakeUIStringText(heading), type, order++);
    };
    addOwn(nameColumn, IDS_SHAREDWF_RESPONDENT_NAME, "S");
    addOwn(dateColumn, IDS_SHAREDWF_RECEIVED_DATE, "D");
    addOwn(emailColumn, IDS_SHAREDWF_RESPONDENT_EMAIL, "S");
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        if (isData(field)) {
            const std::string name = FormStringToText(field.getName()).utf8();
            const int place = field.getTabPosition({});
            addColumn(schema, columnOf(name), headingOf(name), "S", order + std::max(place, 0));
        }
        return true;
    });
}

void FillInRow(PDDoc dataSet, CosObj fileSpecification, const Respondent& respondent,
    const FieldValues& values)
{
    const CosObj schema = GetOrCreateDictEntry(PDModel.getCollection(dataSet), "Schema"_atom);
    const CosObj row = GetOrCreateDictEntry(fileSpecification, "CI"_atom);
    const auto put = [&](Atom column, const CAS::Text& text) {
        if (IsDict(Cos.getDictEntry(schema, column)))
            PutTextEntry(row, column, FormStringFromText(text.handle()));
    };
    put(Core.atomFromString(nameColumn), respondent.name);
    put(Core.atomFromString(dateColumn), CurrentDateText());
    put(Core.atomFromString(emailColumn), respondent.email);
    for (const auto& [name, value] : values)
        put(columnOf(name), value);
}
