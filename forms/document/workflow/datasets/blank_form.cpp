#include "forms/document/workflow/datasets/blank_form.h"

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/portfolios.h"
#include "pellumo/api/xfa.h"

#include <algorithm>

namespace {

void removeAllBut(CosObj dictionary, std::initializer_list<Atom> kept)
{
    std::vector<Atom> others;
    Cos.enumerateEntries(dictionary, hostCallback<[](CosObj key, CosObj, void* list) {
        static_cast<std::vector<Atom>*>(list)->push_back(Cos.getNameAtom(key));
        return true;
    }>(),
        &others);
    for (const Atom key : others)
        if (std::ranges::find(kept, key) == kept.end())
            Cos.removeDictEntry(dictionary, key);
}

void keepValuesAlone(CosObj fields, int depth)
{
    constexpr int deepestField = 100;
    if (depth > deepestField)
        raiseHostError(errBadForm);
    for (std::int32_t i = 0; IsArray(fields) && i < Cos.getArrayLength(fields); ++i) {
        const CosObj field = Cos.getArrayItem(fields, i);
        if (!IsDict(field))
            continue;
        removeAllBut(field, {"T"_atom, "V"_atom, "RV"_atom, "Kids"_atom});
        keepValuesAlone(Cos.getDictEntry(field, "Kids"_atom), depth + 1);
    }
}

// Other programs write amounts and dates into data as people have typed them.
void readShownValues(PDDoc form)
{
    const xqRef context{FindDocumentContext(form, true)};
    const XFAFormModel model = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (model && !ReadXFAShownValues(*model).empty())
        RecalculateReturnedForm(form, {});
}

// Rows that another program has put into the data have none in the document.
void resetFieldsWithoutWidgets(PDDoc document)
{
    const xqRef context{FindDocumentContext(document, true)};
    if (const XFAFormModel form = context ? GetXFAFormModel(context->getAppModel()) : nullptr)
        VisitFormFields(form, [&](XFANodeImpl& field) {
            if (GetXFAEffectivePresence(field) == XFAPresence::visible && !GetBoundField(&field))
                form->resetFields(&field);
            return true;
        });
}

}

BlankForm::BlankForm(PDDoc dataSet)
{
    if (const std::int32_t error = copy_.saveDoc(dataSet, GetFileName(GetPathOfDocument(dataSet))))
        raiseHostError(error);
    open();
    const ScopedPermissionGrant grant{get(), permissionDocument, modifyOperation};
    Portfolio.removeNameTree(get(), "EmbeddedFiles"_atom);
    Portfolio.removeDocCollection(get());
    LoadReturnedForm(get());
    const KeptAnswers none{get()};
    resetFieldsWithoutWidgets(get());
    ResetFormFields(get(), Cos.getNullObject(), false);
    PDModel.saveDoc(get(), writeAnew, nullptr, nullptr);
}

void BlankForm::open()
{
    form_.reset();
    form_.emplace(copy_.path());
}

CAS::Text BlankForm::fillIn(const CAS::Path& data, bool hasOldTotals)
{
    open();
    const PDDoc form = get();
    LoadReturnedForm(form);
    if (XFA.isXFADocument(form)) {
        if (const xqRef context{FindDocumentContext(form, true)}; context && hasOldTotals)
            context->loading().replaceSentTotals();
        if (!ImportXMLDataIntoDoc(nullptr, form, data))
            raiseHostError(errGeneral);
        readShownValues(form);
        return {};
    }
    const SharedFDF values
        = OwnedFDF{XFA.convertXMLFileToPDFTree(data.fileSystem(), data.handle())};
    if (!values)
        raiseHostError(errGeneral);
    const CosObj fdf = RequireFDFDict(values.get());
    removeAllBut(fdf, {"Fields"_atom});
    keepValuesAlone(Cos.getDictEntry(fdf, "Fields"_atom), 0);
    const KeptAnswers asSent{form};
    ImportMisfits misfits;
    ImportFDFIntoDoc(nullptr, form, values, {.misfits = &misfits});
    return misfits.describeLeftOut();
}

std::vector<XFAOwnValue> BlankForm::fillInAs(PDDoc sent, bool keepsLocks)
{
    open();
    std::vector<XFAOwnValue> ofAddedRows;
    const bool isXFA = HasXFAForm(get());
    {
        const KeptAnswers asSent{get()};
        GetAllFields(sent, true)->forEachField(true, [&](CPDField* field) {
            if (field->getType() == "Sig"_atom)
                return true;
            CPDField* const own = FindFieldByName(GetAllFields(get(), true), field->getFullName());
            if (own) {
                const FormString sentText = field->getValueKey(FormString::utf16),
                                 text = isXFA ? sentText : RewriteValue(*own, *field, sentText);
                if (text == sentText)
                    SetGivenValue(*own, field->getEntry("V"_atom));
                else
                    SetGivenTexts(*own, {text});
                if (!isXFA && !keepsLocks && !(field->getFlags() & flagReadOnly))
                    own->setFlags(CPDField::clearFlags, flagReadOnly);
            } else if (isXFA && !IsBlankValue(field->getEntry("V"_atom))) {
                ofAddedRows.push_back({field->getFullName().toText(),
                    field->getValueKey(FormString::utf16).toText()});
            }
            return true;
        });
    }
    LoadReturnedForm(get());
    return ofAddedRows;
}
