/*
 * Finds out whether people would want to fill a form in and where its buttons send it. Cheap signs
 * are tried first: the workflow state, then the number of fields. Only when they don't settle it
 * does walkFields take each field past three examiners, which store what they learn in found_ and
 * say whether they need to see more. Questions are answered from found_ as long as it has an
 * answer, so whoever changes the form must reset it or ask for a rescan.
 */
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/base/field.h"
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

void FieldSurvey::reset()
{
    // pageViewSeen_ stays as it is: a page that was shown needn't be waited for again.
    found_ = {};
    examinationIsPending_ = false;
}

// Anything in a workflow is there to be filled in. So is a form with very many fields; any other is
// looked at field by field.
bool FieldSurvey::quickCountFields()
{
    constexpr std::int32_t manyFields = 100;
    if (found_.isFillable)
        return *found_.isFillable;
    if (const std::uint32_t state = form_.getWorkflowState(); state != WorkflowState::none) {
        found_.isFillable = true;
        // A distributed form can appear before its buttons are examined. hasEmailSubmit() doesn't
        // walk while this is set; onPageViewShown() makes up for it.
        examinationIsPending_ = state == WorkflowState::distributedForm && !pageViewSeen_;
    } else if (const CosObj form = GetFormDict(PDModel.getCosDoc(form_.getPDDoc())); IsDict(form)) {
        // These are the fields at the root of the tree. A form with one root and 500 fields below
        // it has a count of 1 and is walked.
        const CosObj fields = Cos.getDictEntry(form, "Fields"_atom);
        if (IsArray(fields) && Cos.getArrayLength(fields) > manyFields)
            found_.isFillable = true;
    }
    // False means "no" as well as "not known yet".
    return found_.isFillable == true;
}

bool FieldSurvey::hasFillableFields(bool rescan)
{
    if (rescan && found_.isFillable) {
        const bool former = *found_.isFillable;
        found_.isFillable.reset();
        // Old counts would add up with the new ones. Two text fields are too few, but starting
        // again from 2 the first of them would make 3 and the form fillable.
        found_.countedFields = found_.textFields = found_.unsignedSignatureFields = 0;
        const bool now = hasFillableFields(false);
        if (now != former)
            if (const ViewDoc view = form_.getViewDoc())
                PeluViewUserInterface.updateDocumentUI(view, false);
        return now;
    }
    return found_.isFillable ? *found_.isFillable : findFillableFields();
}

bool FieldSurvey::findFillableFields()
{
    if (!quickCountFields())
        walkFields(everything);
    return found_.isFillable == true;
}

bool FieldSurvey::walkFields(unsigned mode)
{
    // Lets the note of the distribution be read once in each walk.
    found_.submitRescan = true;
    bool isDone = false;
    const std::int32_t error = tryHost([&] {
        isDone = VisitDocumentFields(form_.getPDDoc(), [&](const FieldAdaptor& field) {
            // Each examiner gets the field before the results are combined; joined directly by
            // "or", the first that wants more would keep it from the rest. countField() comes last
            // because it uses what the other two have just found.
            const bool seeksButtons = examineSubmitButton(field, (mode & again) != 0);
            if (mode & submitOnly)
                return seeksButtons;
            const bool seeksRequired = noteFillableField(field);
            const bool counts = countField(field);
            return seeksButtons || seeksRequired || counts;
        });
    });
    if (CPDFieldTree* tree = error ? GetAllFields(form_.getPDDoc(), false) : nullptr) {
        // Whoever works with the fields is to hear of it.
        tree->setPendingError(error);
        tree->rearmErrorReport();
    }
    // Only a walk that got to its end proves that something is absent. After any other, what is
    // unknown stays unknown.
    if (error || !isDone)
        return false;
    if (found_.submitKind == SubmitKind::unknown)
        found_.submitKind = SubmitKind::none;
    if (!(mode & submitOnly)) {
        found_.isFillable = found_.isFillable.value_or(false);
        found_.hasRequiredField = found_.hasRequiredField.value_or(false);
    }
    return true;
}

// Adds what the field says of the form's own buttons. False when further fields can't change that.
bool FieldSurvey::examineSubmitButton(const FieldAdaptor& field, bool force)
{
    if (found_.submitKind == SubmitKind::conflicting || found_.submitButtons.size() > 1
        || (!force && found_.submitKind != SubmitKind::unknown))
        return false;
    if (std::exchange(found_.submitRescan, false)) {
        const FormStateNote note = ReadFormStateNote(form_);
        // A button named by the distribution's note settles the matter without a look at the
        // fields, and the initiator is its target.
        if (note.submitButton) {
            found_.submitKind = SubmitKind::email;
            found_.submitButtons = {{note.submitButton->getFullName(), note.initiator}};
            return false;
        }
    }
    CAS::Text target;
    const SubmitKind kind = DetectSubmitTarget(form_, field, target);
    if (kind == SubmitKind::none)
        return true;
    if (found_.submitButtons.empty()) {
        found_.submitKind = kind;
        found_.submitButtons = {{field.getName(), target}};
        // A forced walk goes on to see whether another button disagrees; otherwise the first one
        // is enough.
        return force;
    }
    const SubmitButton& known = found_.submitButtons.front();
    const FormString name = field.getName();
    if (name == known.name)
        return true;
    // With A sending mail to x, a button B that also mails to x is added and the kind stays email.
    // If B goes to a URL instead, the kind becomes conflicting and A remains the only one listed.
    if (kind == found_.submitKind && target.compare(known.target) == 0) {
        found_.submitButtons.push_back({name, target});
        return true;
    }
    found_.submitKind = SubmitKind::conflicting;
    return false;
}

// Whether to go on looking for a required field that people can fill in.
bool FieldSurvey::noteFillableField(const FieldAdaptor& field)
{
    if (found_.hasRequiredField)
        return false;
    if (field.getKind() == FieldAdaptor::Kind::pushButton || !field.isRequired()
        || field.isReadOnly() || !field.isVisible(form_.getPDDoc()))
        return true;
    // Zero means permitted. A refusal holds for the whole document, so no further field is tried
    // in that case either.
    if (PDModel.checkDocPermission(form_.getPDDoc(), permissionForm, fillInOperation, nullptr) == 0)
        found_.hasRequiredField = true;
    return false;
}

// False once it is clear whether people would want to fill the form in: they sign it, or enter a
// text among at least three fields.
bool FieldSurvey::countField(const FieldAdaptor& field)
{
    if (found_.isFillable)
        return false;
    // In a workflow, with a required field or with a button that sends mail, the form is fillable
    // at once and nothing is counted.
    if (form_.getWorkflowState() == WorkflowState::none && found_.hasRequiredField != true
        && found_.submitKind != SubmitKind::email) {
        const Kind kind = field.getKind();
        if (kind == Kind::pushButton || field.isHidden() || !field.isVisible(form_.getPDDoc()))
            return true;
        ++found_.countedFields;
        found_.textFields += isTextLike(kind);
        found_.unsignedSignatureFields += kind == Kind::signature && !field.isSigned();
        // One unsigned signature field is enough. Two check boxes and a text make 3 fields with 1
        // text, enough too; a text and one check box are not.
        if (found_.unsignedSignatureFields == 0
            && (found_.textFields == 0 || found_.countedFields < 3))
            return true;
    }
    found_.isFillable = true;
    return false;
}

bool FieldSurvey::hasEmailSubmit(bool rescan)
{
    if (!examinationIsPending_ && (rescan || found_.submitKind == SubmitKind::unknown))
        walkFields(rescan ? again : everything);
    return found_.submitKind == SubmitKind::email;
}

SubmitKind FieldSurvey::getSubmitKind()
{
    // Forced, so that the walk doesn't stop at the first button and can notice a conflict.
    if (found_.submitKind == SubmitKind::unknown)
        walkFields(submitOnly | again);
    return found_.submitKind;
}

void FieldSurvey::clearSubmitTargets()
{
    found_.submitKind = SubmitKind::unknown;
    found_.submitButtons.clear();
    found_.submitRescan = true;
}

void FieldSurvey::onPageViewShown()
{
    // The exchange stands first so that the page is remembered even when no examination is
    // waiting.
    if (std::exchange(pageViewSeen_, true) || !examinationIsPending_)
        return;
    constexpr std::int32_t delay = 100;
    examinationTask_.schedule(delay, [this] {
        // Cleared before the walk and the message bar, as hasEmailSubmit() refuses to walk while
        // it is set.
        examinationIsPending_ = false;
        walkFields(submitOnly);
        form_.messageBar.update();
    });
}
