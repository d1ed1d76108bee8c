#include "forms/document/formdata/form_reset.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/form_scripts.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/entries.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/former_state.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/mirror/shown_use.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/xfa_entries.h"
#include "forms/document/xfa_form/xfa_reset.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/whole_save.h"

#include <string>
#include <unordered_set>
#include <utility>

namespace {

using Names = std::vector<FormString>;

// Resetting runs scripts, which may delete fields: hence their names, each once. Signatures come
// first, since they may lock the others.
Names chooseFields(CPDFieldTree& tree, const Names& listed, bool include)
{
    Names names;
    std::ptrdiff_t signatures = 0;
    std::unordered_set<const CPDField*> seen;
    const auto choose = [&](CPDField& field) {
        if (!seen.insert(&field).second || field.getType() == "Button"_atom)
            return;
        const bool isSignature = field.getType() == "Sig"_atom;
        names.insert(isSignature ? names.begin() + signatures++ : names.end(), field.getFullName());
    };
    // What has no text, as a reference to a deleted field, would find the form itself.
    std::unordered_set<const CPDField*> walked{nullptr, tree.getRoot()};
    for (const FormString& name : listed)
        if (CPDField* field = FindFieldByName(&tree, name); walked.insert(field).second)
            field->forEachTerminal(choose);
    if (include)
        return names;

    signatures = 0;
    names.clear(); // and those that have been seen are not chosen again
    for (std::uint32_t i = 0; CPDField* field = tree.getTerminalField(i); ++i)
        choose(*field);
    return names;
}

void resetField(CPDField* field)
{
    if (field && !field->resetToDefault(true))
        raiseHostError(errNotPermitted);
}

Names namesIn(CosObj array)
{
    Names names;
    for (const CosObj name : GetArrayItems(array))
        names.push_back(FormString::fromCosObj(name));
    return names;
}

// Of what was to be reset.
bool keepsAnyValue(PDDoc document, CosObj fields, bool include)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return false;
    bool keepsAny = false;
    const auto look = [&](CPDField& field) {
        if (field.getType() == "Sig"_atom || !IsLockedBySignature(field))
            return;
        const CosObj value = field.getEntry("V"_atom), normal = field.getDVKey();
        keepsAny |= !(IsBlankValue(value) && IsBlankValue(normal))
            && !CosObjectsEquivalent(value, normal);
    };
    if (!IsArray(fields))
        tree->getRoot()->forEachTerminal(look);
    else
        for (const FormString& name : chooseFields(*tree, namesIn(fields), include))
            if (CPDField* field = FindFieldByName(tree, name))
                look(*field);
    return keepsAny;
}

void tellOfKeptValues(ViewDoc view, CAVAlert::Icon icon)
{
    CAVAlert{view}.run(
        icon, AlertRecord::ok, MakeUIStringTextByKey("$$$/Forms/Reset/Locked").handle());
}

// Who clears a form expects that nobody can read any more what it held. Where somebody has signed
// it, that stays in its file.
void tellOfClearedValuesInFile(ViewDoc view, PDDoc document)
{
    if (!HasSignedField(document))
        return;
    CAVAlert{view}.run(
        CAVAlert::note, AlertRecord::ok, MakeUIStringTextByKey("$$$/Forms/Reset/InFile").handle());
    TellOfKeptSignatures(view, document, Cos.getNullObject(), true);
    GetDocScriptState(document, true)->knowsKeptSignatures = true;
}

void resetSignatures(CPDFieldTree& tree, const Names& listed, bool include)
{
    for (const FormString& name : chooseFields(tree, listed, include))
        if (CPDField* field = FindFieldByName(&tree, name); field && IsFieldSigned(*field))
            tryHost([&] { resetField(field); });
}

void resetFields(PDDoc document, CosObj fields, bool include)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    piDocumentContext* context = FindDocumentContext(document, true);
    const bool hasList = IsArray(fields);
    const Names listed = namesIn(fields);
    const auto isLocked
        = [&] { return context && !CheckXFAResetPermission(*context, fields, include); };
    if (isLocked()) {
        // The person may take back his own signature, and what it locks is free.
        if (tree)
            resetSignatures(*tree, listed, include && hasList);
        if (isLocked())
            RaiseLockedDataError();
    }

    if (XFAFormModelImpl* const form
        = context && !hasList ? GetXFAFormModel(context->getAppModel()) : nullptr)
        form->state().forget();
    if (XFAUsesZazoFormLayout(document)) {
        // Without names, all of it would be reset, and a list that is there names none.
        if (context && (!hasList || (include && !listed.empty())))
            ResetXFAForm(*context, listed);
        return;
    }
    if (!tree)
        return;
    // Damage is reported, but doesn't keep the sound fields from being reset.
    const std::int32_t damage = tryHost([&] { tree->load(); });
    if (!hasList)
        resetField(tree->getRoot());
    else
        for (const FormString& name : chooseFields(*tree, listed, include))
            resetField(FindFieldByName(tree, name));
    if (context)
        ResetXFAFieldsWithoutWidgets(*context, listed, include && hasList);
    if (damage)
        raiseHostError(damage);
}

}

bool HoldsEntries(PDDoc document)
{
    bool isBlank = true;
    tryHost([&] {
        isBlank = VisitDocumentFields(document, [&](const FieldAdaptor& field) {
            return !field.isFilled() || field.isCalculated() || field.isReadOnly()
                || field.getKind() == FieldAdaptor::Kind::signature || !field.isVisible(document);
        });
    });
    return !isBlank;
}

void ResetFormFieldsInView(ViewDoc view, CosObj fields, bool include)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    const HiddenEntries hidden{document};
    {
        const ValueStep step{view, ValueStep::command};
        IsArray(fields) ? ResetFormFields(document, fields, include) : ClearForm(document);
    }
    if (PeluView.findViewDoc(document) != view) // a script has closed it
        return;
    if (keepsAnyValue(document, fields, include))
        tellOfKeptValues(view, CAVAlert::warning);
    TellOfKeptSignatures(view, document, fields, include);
    hidden.tellOfCleared(view);
}

void TellOfKeptSignatures(ViewDoc view, PDDoc document, CosObj fields, bool include)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    if (!tree || !HasSignedField(document))
        return;
    const CosObj certified = DigSigHFT.getCertificationField(document);
    std::string kept;
    for (const FormString& name : chooseFields(*tree, namesIn(fields), include && IsArray(fields)))
        if (CPDField* const field = FindFieldByName(tree, name);
            field && IsFieldSigned(*field) && field->getDict() != certified)
            kept += (kept.empty() ? "\"" : ", \"") + name.toText().utf8() + '"';
    if (kept.empty() || std::exchange(GetDocScriptState(document, true)->knowsKeptSignatures, true))
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Reset/Signed");
    message.replaceCString("%1", CAS::Text::fromUTF8(escapeDirectionMarks(kept)));
    CAVAlert{view}.run(CAVAlert::note, AlertRecord::ok, message.handle());
}

void TellWhatClearingLeaves(ViewDoc view, PDDoc document)
{
    if (keepsAnyValue(document, Cos.getNullObject(), true))
        tellOfKeptValues(view, CAVAlert::note);
    TellOfDataWithoutFields(document);
    tellOfClearedValuesInFile(view, document);
}

void TellOfDataWithoutFields(PDDoc document)
{
    TellXFAValues(document, FindUnusedXFAValues(document), "$$$/Forms/Reset/Unused");
}

namespace {

// A plain form has no field for a photo: people put it on a button, as its icon.
void removePhotos(PDDoc document)
{
    if (HasXFAForm(document))
        return;
    for (std::uint32_t i = 0;
         CPDField* const field = GetAllFields(document, true)->getTerminalField(i); ++i) {
        auto* const button = dynamic_cast<CButtonField*>(field);
        if (!button || IsLockedBySignature(*button)
            || JoinScripts(*button).find("buttonImportIcon") == std::string::npos)
            continue;
        KeepFormerState(*button);
        for (const Atom key : {"I"_atom, "RI"_atom, "IX"_atom})
            button->setIcon(Cos.getNullObject(), key);
    }
}

void resetForm(PDDoc document, CosObj fields, bool include, bool beginsAnew)
{
    const WaitCursor cursor;
    const ViewDoc view = PeluView.findViewDoc(document);
    if (view)
        CommitFocusedListBox(view);
    if (beginsAnew)
        removePhotos(document);
    const bool wasFilledIn = view && HasSignedField(document) && HoldsEntries(document);
    XFAFormStep step(document);
    WithoutCalculations(document, [&] {
        resetFields(document, fields, include);
        const xqRef<piDocumentContext> form(FindDocumentContext(document, true));
        // What is signed stays in sight.
        if (!beginsAnew || !form || !form->isInteractiveForm() || HasSignedField(document))
            return;
        BeginXFAFormAnew(*form);
    });
    if (piDocumentContext* form = FindDocumentContext(document, true)) {
        // Nobody has had the chance to fill in what is empty now.
        form->events().recalculateWithScriptTests();
        form->recalculate();
    }
    step.record();
    if (PeluView.findViewDoc(document) != view) // a script has closed it
        return;
    GetDocScriptState(document, true)->wasCleared |= !IsArray(fields);
    ForgetGoneAutoFillValues(view);
    // Nor is anybody to read in the file what was cleared.
    if (PDModel.getDocFlags(document) & docModified)
        PDModel.setDocFlags(document, docNeedsWholeSave);
    // Scripts reset single fields while the person fills in others.
    const bool namesFields = IsArray(fields) && include;
    if (wasFilledIn && !(namesFields && HoldsEntries(document)))
        tellOfClearedValuesInFile(view, document);
}

}

void ResetFormFields(PDDoc document, CosObj fields, bool include)
{
    resetForm(document, fields, include, false);
}

void ClearForm(PDDoc document)
{
    resetForm(document, Cos.getNullObject(), true, true);
}

namespace {

// What is printed alone is out of sight for who fills in the form.
bool isOnScreen(const FieldAdaptor& field, PDDoc document)
{
    CPDField* const own
        = field.getPDField() ? field.getPDField() : GetBoundField(field.getXFANode());
    const CWidget* const widget = own ? own->getWidget(0) : nullptr;
    return field.isVisible(document) && !(widget && (widget->getAnnotFlags() & annotNoView));
}

}

HiddenEntries::HiddenEntries(PDDoc document)
    : document_{document}
{
    tryHost([&] {
        VisitDocumentFields(document, [&](const FieldAdaptor& field) {
            if (!field.isCalculated() && field.getKind() != FieldAdaptor::Kind::signature
                && field.isFilled() && !isOnScreen(field, document))
                entries_.push_back({field.getName().toText(), ReadEntry(field)});
            return true;
        });
    });
}

void HiddenEntries::leaveOut(const std::vector<FormString>& named)
{
    const auto isSeen = [&](const FormString& name) {
        const FieldAdaptor field = FindFieldAdaptor(document_, name.toText());
        return field && isOnScreen(field, document_);
    };
    if (std::ranges::any_of(named, isSeen))
        return;
    for (const FormString& each : named) {
        const CAS::Text name = each.toText();
        std::erase_if(entries_, [&](const Entry& entry) { return entry.field.compare(name) == 0; });
    }
}

void HiddenEntries::tellOfCleared(ViewDoc view) const
{
    std::vector<XFAOwnValue> cleared;
    for (const Entry& entry : entries_)
        if (!FindFieldAdaptor(document_, entry.field).isFilled())
            cleared.push_back(entry.shown);
    if (cleared.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Reset/Hidden");
    message.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(cleared)));
    CAVAlert{view}.run(CAVAlert::note, AlertRecord::ok, message.handle());
}
