/*
 * Decides what happens to a form when its document opens, when the tool changes and when its view
 * closes. Opening first settles the kind of form, then brings the looks of an answered form in
 * line with its data, and last acts on the workflow state: a received form is noted, a returned
 * one is offered to its data set, and a data set is tracked. The offer runs later as a task, which
 * closing the view cancels.
 */
#include "forms/document/workflow/state/document_opening.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/comments.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/performance_timer.h"

namespace {

// Being tied to a scope, the end is marked on every way out of the opening, the early return
// included.
struct LoadingMarks {
    LoadingMarks() { mark("StartFormsLoadPDF"); }
    ~LoadingMarks() { mark("EndFormsLoadPDF"); }

private:
    static void mark(const char* name)
    {
        if (PerformanceTimer)
            PerformanceTimer.markEvent(name);
    }
};

// To a data set, in which it may be missing again.
bool wasAdded(const DocFormState& form)
{
    // The state alone doesn't tell, because adding a field while editing a form also makes it
    // finished. The submission id is what shows that it was returned.
    return form.getWorkflowState() == WorkflowState::finished
        && !form.getWorkflowText("submissionId").isEmpty();
}

// Also one that another program has sent, when it stands in a data set.
bool isAnswer(const DocFormState& form)
{
    const std::uint32_t state = form.getWorkflowState();
    if (state == WorkflowState::returnedForm || state == WorkflowState::keptResponse
        || wasAdded(form))
        return true;
    // The document that this one is embedded in, if there is one. Its state is made here when
    // nobody has asked for it before.
    const PDDoc container = CoreTool.getParentDocument(form.getPDDoc());
    const DocFormState* const outer
        = container ? GetOpenDocuments().getDocStateForDocument(container) : nullptr;
    return outer && outer->getWorkflowState() == WorkflowState::dataSet;
}

// Another program may have drawn anything in the place of what was answered, and the table has
// that.
void drawAnswers(PDDoc document)
{
    // Lives until the walk is over, since the redrawing below alters the document and the person
    // hasn't changed anything yet.
    const DocFlagsGuard openingIsNoChange{document};
    GetAllFields(document, true)->forEachField(true, [](CPDField* field) {
        const Atom type = field->getType();
        // True goes on to the next field; buttons and signatures keep the looks they have.
        if (type == "Button"_atom || type == "Sig"_atom)
            return true;
        if (auto* buttons = dynamic_cast<CChkBxBasedField*>(field))
            buttons->refreshAppearanceStates();
        // Its own script may remove it.
        tryHost([&] { field->regenerateAppearances({}, false); });
        // Reached after a failure too, so one field that can't be drawn doesn't keep the others
        // from it.
        return true;
    });
}

// What is signed stays, and the table may have another total.
void showTotalsOfTable(PDDoc document, ViewDoc view)
{
    const std::vector<XFAOwnValue> others = TakeFreeTotalsOfTable(document);
    if (others.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ResponseTable/SignedTotals");
    message.fillIn({NameInMessage(GetFileName(GetPathOfDocument(document))),
        CAS::Text::fromUTF8(ListXFAValues(others))});
    ShowNoteText(view, message);
}

}

// Mail programs open attachments from folders that they empty when they like.
bool IsMailAttachmentPath(const CAS::Path& path)
{
    constexpr std::pair<const char*, const char*> places[] = {
        {"/tmp/mozilla_", "/"},
        {"/tmp/evolution-", "/"},
        {"/.cache/evolution/tmp/", ""},
        {"/.cache/claws-mail/", ""},
        {"/.claws-mail/mimetmp/", ""},
    };
    const std::string file = path.getNameAsText(CAS::PathName::posix).utf8();
    for (const auto& [first, second] : places)
        if (const std::size_t start = file.find(first);
            start != std::string::npos && file.find(second, start + 1) != std::string::npos)
            return true;
    return false;
}

bool DocFormState::mayTrackOpen() const
{
    const ViewDoc view = getViewDoc();
    // Without a view, or in one that belongs to another program, the document takes no part in
    // data sets.
    return view && !PeluView.isViewDocExternal(view);
}

void DocFormState::handleDocumentOpen()
{
    // Must be set before refreshState(), which leaves the kind unknown until then.
    hasOpened_ = true;
    const int kind = refreshState();
    const ViewDoc view = getViewDoc();
    if (kind == FormKind::noForm && view && DigSigPrivHFT
        && (CoreTool.isDocCertified(document_) || DigSigPrivHFT.wantsMessageBar(document_)))
        PeluViewUserInterface.updateDocumentUI(view, false);
    // An unknown kind ends here as well, not only a document without a form.
    if (kind != FormKind::pdfForm && kind != FormKind::xfaForm)
        return;

    const LoadingMarks marks;
    // A copy, because a form that turns out to be an ad hoc one is treated as returned from there
    // on, whatever state it was read with.
    std::uint32_t workflow = getWorkflowState();
    if (workflow != WorkflowState::none)
        AttachWorkflowStores();
    if (view && isAnswer(*this)) {
        // New appearances would change what was signed. Such a form is left as it is, and a note
        // tells of the totals that differ.
        if (HasSignedField(document_))
            showTotalsOfTable(document_, view);
        else if (kind == FormKind::pdfForm)
            drawAnswers(document_);
    }
    // A returned form of version "1.0" takes the same way as a distributed one.
    if (workflow == WorkflowState::distributedForm
        || (workflow == WorkflowState::returnedForm
            && getWorkflowText("version").utf8() == "1.0")) {
        if (readAdhocFormState()) {
            workflow = WorkflowState::returnedForm;
        } else {
            if (!COMMENTS || !view || !COMMENTS.checkDocMode(view, 2, true))
                return;
            keepAttachment();
            // On a full disk it can be filled in all the same.
            tryHost([&] { GetWorkflowStore().noteReceivedFormOpened(*this); });
        }
    }
    if (mayTrackOpen()) {
        // Tests the local copy, so an ad hoc form recognised above is offered too.
        if (workflow == WorkflowState::returnedForm || wasAdded(*this))
            offerToDataSet();
        else if (workflow == WorkflowState::dataSet || workflow == WorkflowState::archive)
            TrackOpenDataSet(*this);
    }
    messageBar.update();
}

// What the person fills in must not be lost with the mail program's copy.
void DocFormState::keepAttachment()
{
    constexpr std::uint32_t needsSaving = 2;
    CAS::Path path;
    path.fromFile(PDModel.getDocFile(document_));
    // Only marks the document; the file itself stays where it is.
    if (path.hasPath() && IsMailAttachmentPath(path))
        PDModel.setDocFlags(document_, needsSaving);
}

void DocFormState::offerToDataSet()
{
    // A response that stands in a data set is already where it belongs; one in an envelope isn't.
    if (const PDDoc container = CoreTool.getParentDocument(document_)) {
        const DocFormState* state = GetOpenDocuments().getDocStateForDocument(container);
        if (!state || !state->getWorkflowBool("isEnvelope"))
            return;
    }
    constexpr std::int32_t delay = 50;
    // The task holds this object, hence the cancelling in onViewClosing(). While a dialog is open
    // it schedules itself again and repeats the check of the container.
    openTask_.schedule(delay, [this] {
        if (PeluViewUserInterface.isModalActive())
            offerToDataSet();
        else if (!wasAdded(*this) || IsMissingInDataSet(*this))
            AddReturnedFormToDataSet(*this);
    });
}

void DocFormState::onToolChanged(Tool now)
{
    const Atom type = PeluView.getToolType(now);
    const ViewDoc view = getViewDoc();
    if (view && (type == "Hand"_atom || type == "Select"_atom)) {
        // reset() clears the warning as well, but a change of tool is no reason to show it a
        // second time.
        const bool hasWarned = hasShownSaveWarning;
        reset();
        hasShownSaveWarning = hasWarned;
        PeluViewUserInterface.updateDocumentUI(view, false);
    }
}

void DocFormState::onViewClosing()
{
    messageBar.onViewClosing();
    survey.onViewClosing();
    openTask_.cancel();
    if (fieldNamePopup)
        fieldNamePopup->close();
}
