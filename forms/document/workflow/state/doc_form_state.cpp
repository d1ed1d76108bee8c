/*
 * Keeps what is known of one open document up to date while its fields and signatures change. Two
 * kinds of callbacks, registered in the constructor with the object's own address, lead back to
 * it: an added field can end the form's part in its workflow, and a signature event makes the
 * survey of its fields look again. FieldColours holds the document's own choice of highlighting,
 * which lasts until the preference changes.
 */
#include "forms/document/workflow/doc_form_state.h"
#include "forms/fields/base/field.h"

#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/web/mailto.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <utility>

namespace {

enum SignatureEventNumber { willSign = 5, didSign = 6 };
// Matched by index with signatureSubscriptions_, so it needs at least as many entries.
constexpr std::int32_t signatureEvents[] = {SignatureEvent::signingStarted,
    SignatureEvent::signingEnded, SignatureEvent::didClear, SignatureEvent::didSign, 0, 1};

}

// A document without a window counts as opened at once. For one in a window refreshState() doesn't
// examine the form before handleDocumentOpen() has run. The callbacks keep the address of this
// object, so it must not move while they are registered.
DocFormState::DocFormState(PDDoc document, bool isInWindow)
    : FormInWorkflow{document}
    , document_{document}
    , hasOpened_{!isInWindow}
    , fieldAddedListener_{AddFormsNotificationListener(
          FormsNotification::FieldWasAdded, hostCallback<onFieldAdded>(), nullptr, this)}
{
    if (DigSigHFT)
        for (std::size_t i = 0; i < signatureSubscriptions_.size(); ++i)
            signatureSubscriptions_[i] = DigSigHFT.registerEventCallback(
                signatureEvents[i], hostCallback<onSignatureEvent>(), this, 0);
}

DocFormState::~DocFormState()
{
    if (DigSigHFT)
        for (void* subscription : signatureSubscriptions_)
            DigSigHFT.unregisterEventCallback(subscription);
    // An error of the host must not leave a destructor, as that would end the program.
    tryHost([&] {
        RemoveFormsNotificationListener(FormsNotification::FieldWasAdded, fieldAddedListener_);
    });
}

ViewDoc DocFormState::getViewDoc() const
{
    return PeluView.findViewDoc(document_);
}

void DocFormState::reset()
{
    kind_ = FormKind::unknown;
    survey.reset();
    mail_.reset();
    hasShownSaveWarning = false;
    isSecurityEnvelope_.reset();
}

void DocFormState::onFieldAdded(FormsNotificationRecord* record, void* state)
{
    auto& self = *static_cast<DocFormState*>(state);
    if (record->document != self.document_ || !record->field)
        return;
    const Atom type = record->field->getType();
    // Read before the state is overwritten, since only a form that had been distributed gets the
    // note below.
    const std::uint32_t before = self.getWorkflowState();
    // Who changes a form's fields makes it another form.
    if (!GetFormEditMode(self.getViewDoc()).active || type == "Button"_atom
        || type == "Barcode"_atom || type == "Sig"_atom || before == WorkflowState::finished)
        return;
    self.setWorkflowState(WorkflowState::finished);
    if (before == WorkflowState::distributedForm)
        ShowNoteText(self.getViewDoc(), MakeUIStringTextByKey("$$$/Forms/EditDistributed"));
}

void DocFormState::onSignatureEvent(const SignatureEvent* event, void* state)
{
    auto& self = *static_cast<DocFormState*>(state);
    if (event->document != self.document_ || event->number == willSign)
        return;
    if (event->number != didSign) {
        // Asked for its effect, not its answer: the survey counts unsigned signature fields afresh
        // and updates the window itself when the result has changed.
        self.survey.hasFillableFields(true);
        return;
    }
    // The buttons are examined again when somebody next asks for them.
    self.survey.clearSubmitTargets();
    if (const ViewDoc view = self.getViewDoc())
        PeluViewUserInterface.updateDocumentUI(view, false);
}

FieldColours::FieldColours(PDDoc document)
    : document_{document}
    , preferred_{GetFormsBoolPreference(FormsPreference::RuntimeHighlight)}
    , highlightsFields_{preferred_}
    , highlightsRequired_{preferred_}
{
}

// The person may have changed it in another window.
void FieldColours::followPreference() const
{
    const bool isPreferred = GetFormsBoolPreference(FormsPreference::RuntimeHighlight);
    // Both highlights are overwritten only when the preference differs from the one seen last.
    // With the preference on, setRuntimeHighlight(false) turns off the fields alone, and that
    // stays so until the preference is found to be off, which turns off both.
    if (std::exchange(preferred_, isPreferred) != isPreferred)
        highlightsFields_ = highlightsRequired_ = isPreferred;
}

bool FieldColours::isHighlightFieldsOn() const
{
    followPreference();
    return highlightsFields_;
}

bool FieldColours::isHighlightRequiredOn() const
{
    followPreference();
    return highlightsRequired_;
}

void FieldColours::setRuntimeHighlight(bool on)
{
    // Has to come before the new choice is stored; a change of the preference not yet noticed
    // would otherwise overwrite it at the next question.
    followPreference();
    highlightsFields_ = on;
    redrawFields();
}

void FieldColours::setRequiredHighlight(bool on)
{
    followPreference();
    highlightsRequired_ = on;
    redrawFields();
}

void FieldColours::redrawFields() const
{
    if (const ViewDoc view = PeluView.findViewDoc(document_))
        if (const PageView pageView = PeluView.getPageView(view))
            PeluView.invalidateRect(pageView, nullptr);
}
