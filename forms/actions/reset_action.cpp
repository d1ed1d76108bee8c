#include "forms/actions/reset_action.h"

#include "forms/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/pageview/annot_focus.h"
#include "forms/ui/dialogs/select_fields_dialog.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <span>

namespace {

// To exclude no list is to take all fields.
struct FieldChoice {
    CosObj fields;
    bool excludes;
};

// In place: the dictionaries of fields give way to their full names.
void ConvertFieldListToNames(PDDoc document, CosObj fields)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    for (std::int32_t i = Cos.getArrayLength(fields) - 1; i >= 0; --i)
        if (const CosObj item = Cos.getArrayItem(fields, i); IsDict(item))
            if (const CPDField* field = GetOrCreateFieldForDict(tree, item, true))
                Cos.putArrayItem(fields, i,
                    NewStringObject(Cos.getObjectDoc(fields), field->getFullName().bytes()));
}

FieldChoice ReadResetFormAction(PDAction action, ViewDoc view)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    const CosObj fields = Cos.getDictEntry(dictionary, "Fields"_atom);
    if (!IsArray(fields))
        return {Cos.getNullObject(), true};
    ConvertFieldListToNames(PeluView.getPDFDocument(view), fields);
    const auto flags = GetDictValueOfType(dictionary, "Flags"_atom, CosKind::integer);
    return {fields, flags && Cos.getInteger(*flags) & CPropsSelFieldsDialog::excludes};
}

void WriteResetFormAction(PDAction action, const FieldChoice& choice)
{
    const CosObj dictionary = PDModel.getActionCosObj(action);
    const CosDoc document = Cos.getObjectDoc(dictionary);
    const bool hasList = IsArray(choice.fields);
    Cos.putDictEntry(dictionary, "Fields"_atom,
        hasList ? CopyCosObject(document, choice.fields, false, false) : Cos.getNullObject());
    Cos.putDictEntry(dictionary, "Flags"_atom,
        hasList && choice.excludes ? Cos.newInteger(document, false, 1) : Cos.getNullObject());
}

void ResetFormPerform(void*, PDAction action, ViewDoc view)
{
    const FieldChoice choice = ReadResetFormAction(action, view);
    if (HasFieldFocus(view))
        PeluView.clearSelection(view, true);
    const std::int32_t error = tryHost(
        [&] { Forms.resetForm(PeluView.getPDFDocument(view), choice.fields, !choice.excludes); });
    OfferMissingLanguage(PeluView.getPageView(view), error, IDS_SELFHEAL_FORM_ACTION);
}

bool ResetFormProperties(void*, ViewDoc view, PDAction* actions, std::int32_t count)
{
    using Dialog = CPropsSelFieldsDialog;
    if (count < 1)
        return false;
    FieldChoice choice = ReadResetFormAction(actions[0], view);
    std::uint32_t flags = choice.excludes ? Dialog::excludes : Dialog::Flag{};
    if (!Dialog::run(
            view, Dialog::reset, choice.fields, flags, IDS_SELECT_RESET, IDS_RESET_A_FORM, true))
        return false;
    choice.excludes = flags & Dialog::excludes;
    for (const PDAction action : std::span{actions, actions + count})
        WriteResetFormAction(action, choice);
    return true;
}

}

void RegisterResetFormAction()
{
    ViewActionProcs procs;
    procs.perform = makeCallback(ResetFormPerform);
    procs.editProperties = makeCallback(ResetFormProperties);
    char title[130];
    LoadUIStringBytes(IDS_RESET_FORM, title, sizeof title);
    PeluView.registerActionHandler(&procs, nullptr, "ResetForm", title);
}
