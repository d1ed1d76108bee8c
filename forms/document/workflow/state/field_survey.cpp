#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

using Kind = FieldAdaptor::Kind;

bool isTextLike(Kind kind)
{
    return kind == Kind::text || kind == Kind::password || kind == Kind::numeric
        || kind == Kind::dateTime;
}

}

bool VisitDocumentFields(PDDoc document, const std::function<bool(const FieldAdaptor&)>& routine)
{
    if (piDocumentContext* form = FindDocumentContext(document)) {
        const XFANode model = form->getFormModel();
        return !model || VisitFormFields(model, [&](XFANodeImpl& field) {
            return routine(FieldAdaptor{XFANode{&field}});
        });
    }
    // Looking at a document gives it no form.
    CPDFieldTree* tree = GetAllFields(document, IsDict(GetFormDict(PDModel.getCosDoc(document))));
    bool isDone = true;
    if (tree)
        tree->forEachField(
            true, [&](CPDField* field) { return isDone = routine(FieldAdaptor{*field}); });
    return isDone;
}

// Anything in a workflow is there to be filled in. So is a form with very many fields; any other is
// looked at field by field.
bool DocFormState::quickCountFields()
{
    constexpr std::int32_t manyFields = 100;
    if (survey.isFillable)
        return *survey.isFillable;
    if (const std::uint32_t state = getWorkflowState(); state != WorkflowState::none) {
        survey.isFillable = true;
        examinationIsPending_ = state == WorkflowState::distributedForm && !pageViewSeen_;
    } else if (const CosObj form = GetFormDict(PDModel.getCosDoc(document_)); IsDict(form)) {
        const CosObj fields = Cos.getDictEntry(form, "Fields"_atom);
        if (IsArray(fields) && Cos.getArrayLength(fields) > manyFields)
            survey.isFillable = true;
    }
    return survey.isFillable == true;
}

bool DocFormState::hasFillableFields(bool rescan)
{
    if (rescan && survey.isFillable) {
        const bool former = *survey.isFillable;
        survey.isFillable.reset();
        survey.countedFields = survey.textFields = survey.unsignedSignatureFields = 0;
        const bool now = hasFillableFields(false);
        if (now != former)
            if (const ViewDoc view = getViewDoc())
                PeluViewUserInterface.updateDocumentUI(view, false);
        return now;
    }
    if (!survey.isFillable && !quickCountFields())
        walkFields(everything);
    return survey.isFillable == true;
}

bool DocFormState::walkFields(unsigned mode)
{
    survey.submitRescan = true;
    bool isDone = false;
    const std::int32_t error = tryHost([&] {
        isDone = VisitDocumentFields(document_, [&](const FieldAdaptor& field) {
            const bool seeksButtons = ExamineSubmitButton(*this, field, (mode & again) != 0);
            if (mode & submitOnly)
                return seeksButtons;
            const bool seeksRequired = NoteFillableField(*this, field);
            const bool counts = countField(field);
            return seeksButtons || seeksRequired || counts;
        });
    });
    if (CPDFieldTree* tree = error ? GetAllFields(document_, false) : nullptr) {
        // Whoever works with the fields is to hear of it.
        tree->setPendingError(error);
        tree->rearmErrorReport();
    }
    if (error || !isDone)
        return false;
    if (survey.submitKind == SubmitKind::unknown)
        survey.submitKind = SubmitKind::none;
    if (!(mode & submitOnly)) {
        survey.isFillable = survey.isFillable.value_or(false);
        survey.hasRequiredField = survey.hasRequiredField.value_or(false);
    }
    return true;
}

// False once it is clear whether people would want to fill the form in: they sign it, or enter a
// text among at least three fields.
bool DocFormState::countField(const FieldAdaptor& field)
{
    if (survey.isFillable)
        return false;
    if (getWorkflowState() == WorkflowState::none && survey.hasRequiredField != true
        && survey.submitKind != SubmitKind::email) {
        const Kind kind = field.getKind();
        if (kind == Kind::pushButton || field.isHidden() || !field.isVisible(document_))
            return true;
        ++survey.countedFields;
        survey.textFields += isTextLike(kind);
        survey.unsignedSignatureFields += kind == Kind::signature && !field.isSigned();
        if (survey.unsignedSignatureFields == 0
            && (survey.textFields == 0 || survey.countedFields < 3))
            return true;
    }
    survey.isFillable = true;
    return false;
}

bool DocFormState::hasEmailSubmit(bool rescan)
{
    if (!examinationIsPending_ && (rescan || survey.submitKind == SubmitKind::unknown))
        walkFields(rescan ? again : everything);
    return survey.submitKind == SubmitKind::email;
}

SubmitKind DocFormState::getSubmitKind()
{
    if (survey.submitKind == SubmitKind::unknown)
        walkFields(submitOnly | again);
    return survey.submitKind;
}

void DocFormState::clearSubmitTargets()
{
    survey.submitKind = SubmitKind::unknown;
    survey.submitButtons.clear();
    survey.submitRescan = true;
}
