/*
 * Checks whether the form in a file can be sent out and makes the scratch copy that the
 * distribution goes on to change. The form is taken from the screen or opened from its file,
 * questions are put to the person, and the copy is saved and opened. Then both documents are
 * handed to the pending documents, and certification, answers and secure delivery are taken off
 * the copy alone. Until that handover a local object closes what it opened; after it, a failure
 * has to release the pending documents. The rest answers questions about a file or document and
 * puts these functions into the host's table.
 */
#include "forms/document/workflow/distribution/form_preparation.h"

#include "forms/document/formdata/accounting_forms.h"
#include "forms/document/formdata/form_reset.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/removing_answers.h"
#include "forms/document/workflow/distribution/certifying.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/manager/form_and_copy.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/message_bar.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/certification.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/forms_private.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

// The document of a file: the one on the screen, or else one that is opened for as long as this
// lives.
class DocumentOfFile {
public:
    explicit DocumentOfFile(const CAS::Path& path)
    {
        if (!path.hasPath() || !path.isFile())
            return;
        // A document on the screen is preferred, so that the form is taken as it stands there and
        // isn't opened a second time.
        ViewOfDocFile shown{.path = path};
        FindViewForDocFile(shown);
        view_ = shown.view;
        document_ = shown.document;
        // Only a document that was opened here is marked as ours to close. Its form has to be
        // loaded by hand, as no window does it.
        if (!document_)
            isOpened_ = tryHost([&] {
                const auto authorize
                    = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
                document_ = PDModel.openDoc(path.handle(), path.fileSystem(), authorize, false);
                LoadFormWithoutWindow(document_);
            }) == 0
                && document_;
    }
    // Leaves a document from the screen, or one that was released, open.
    ~DocumentOfFile()
    {
        if (isOpened_)
            tryHost([&] { PDModel.closeDoc(document_); });
    }
    // A second object for the same document would close it twice.
    DocumentOfFile(const DocumentOfFile&) = delete;
    DocumentOfFile& operator=(const DocumentOfFile&) = delete;

    PDDoc get() const { return document_; }
    ViewDoc view() const { return view_; } // null for one that isn't on the screen
    // get() and view() still answer afterwards; only the duty to close is gone.
    PDDoc release() // for somebody else to close
    {
        isOpened_ = false;
        return document_;
    }
    DocFormState* state() const { return GetOpenDocuments().getDocStateForDocument(document_); }

private:
    PDDoc document_ = nullptr;
    ViewDoc view_ = nullptr;
    bool isOpened_ = false;
};

// Always false, so that a check can tell the reason and fail in one expression.
bool refuse(ViewDoc view, UIStringId reason)
{
    ShowWarningAlertByCode(view, reason);
    return false;
}

// A document without encryption has no handler and restricts nothing. For others, any result but 0
// means that filling in isn't granted.
bool forbidsFillingIn(PDDoc form)
{
    return PDModel.getCryptHandlerName(form) != Atom::none
        && PDModel.checkDocPermission(form, permissionForm, fillInOperation, nullptr) != 0;
}

// Whether others can be sent this form, and it can come back.
bool canGoOut(const DocumentOfFile& form, DocFormState& state)
{
    state.survey.clearSubmitTargets(); // the bar of a window has looked for the first one alone
    if (state.survey.getSubmitKind() == SubmitKind::conflicting)
        return refuse(form.view(), IDS_DIST_CONFLICT_SUBMIT_BTN);
    // For a file that isn't on the screen there is no view to ask about, and this check is passed
    // over.
    if (form.view() && !CanDistributeForm(form.view()))
        return refuse(form.view(), IDS_ERROR_CANNOT_DIST_FORM);
    constexpr int yes = 1;
    // Certification that can't be removed ends it without a question. Otherwise the person must
    // agree to have it removed and put back. Ordinary signatures are asked about only when the
    // document isn't certified, so there is at most one of these questions.
    if (CoreTool.isDocCertified(form.get())) {
        // Nobody else could certify it again.
        if (!DigSigPrivHFT.canRemoveCertification(form.get()))
            return refuse(form.view(), IDS_DIST_FORM_CANNOT_DIST_CERT_DOC);
        if (AskWithTwoButtonsByCode(
                form.view(), IDS_DIST_FORM_UNCERTIFY_RECERTIFY, IDS_YES, IDS_NO, questionIcon)
            != yes)
            return refuse(form.view(), IDS_DIST_FORM_DIST_OP_TERM);
    } else if (HasSignedField(form.get())
        && AskYesNo(form.view(), MakeUIStringTextByKey("$$$/Dialogs/Distribution/Signed"), true)
            != yes)
        return refuse(form.view(), IDS_DIST_FORM_DIST_OP_TERM);
    // Reached when all else is agreed to; refuse() turns a forbidden form into false after telling
    // why.
    return !forbidsFillingIn(form.get()) || refuse(form.view(), IDS_DIST_NO_DIST_SECURITY_SETTINGS);
}

// An earlier distribution may have had the responses encrypted for somebody.
void removeSecureDelivery(DocFormState& copy)
{
    // Buttons for which no XFA node is found are passed over.
    if (copy.survey.getSubmitKind() != SubmitKind::none)
        for (const SubmitButton& button : copy.survey.getSubmitButtons())
            if (const XFANode node = ResolveXFASubmitButton(copy, button))
                RemoveXFASecureDelivery(*node);
}

// A copy in a temporary folder of its own; null when none can be had.
PDDoc makeScratchCopy(PDDoc document, const CAS::Path& path, std::int32_t& error)
{
    // The copy keeps the file's name. Without a place for it, `error` stays as the caller set it
    // and the result is null.
    const CAS::Path place = MakeScratchFile(GetFileName(path));
    PDDoc copy = nullptr;
    if (place.hasPath())
        error = tryHost([&] {
            SaveCopyParams params{.path = place.handle(), .fileSystem = place.fileSystem()};
            PDModel.saveDocWithParams(document, &params);
            // With no function to authorize, a copy that needs a password fails to open instead of
            // asking for it. The caller tells this from other failures by errNotPermitted.
            copy = PDModel.openDoc(place.handle(), place.fileSystem(), nullptr, false);
            LoadFormWithoutWindow(copy);
        });
    // A failed copy leaves no file behind. After success the file has to stay, as the open copy is
    // based on it.
    if (!copy && place.hasPath())
        RemoveScratchFile(place);
    return copy;
}

}

// The order matters: whatever can refuse or be cancelled by the person comes before the copy is
// made, and the copy is changed only once it is with the pending documents.
PreparationResult PrepareFormFileForDistribution(const CAS::Path& path)
{
    using enum PreparationResult;
    constexpr int ok = 1, yes = 1, cancel = 3;
    // Each early return before release() closes the form if it was opened here.
    DocumentOfFile form{path};
    DocFormState* state = form.state();
    if (!state)
        return refused;
    if (IsPortfolio(form.get())) {
        refuse(form.view(), IDS_ERROR_FAIL_DIST_PORTFOLIO);
        return refused;
    }
    // Nothing is copied in this case. OK yields `hasNoFields`, so the caller can have fields
    // added; Cancel yields `refused`.
    if (!HasFieldsAnywhere(form.get()))
        return AskWithTwoButtonsByCode(form.view(), IDS_DIST_FORM_NO_FIELDS_AUTO_DETECT,
                   IDS_OK_BUTTON, IDS_CANCEL_BUTTON, questionIcon)
                == ok
            ? hasNoFields
            : refused;
    if (!canGoOut(form, *state))
        return refused;
    // 0 when the question wasn't asked, else the number of the button: 1 clears, 2 keeps the
    // answers, 3 cancels. So 0 and 2 both leave the answers in the copy.
    int clears = 0;
    // Views of accounting forms are never asked, whatever is filled in.
    if (!(form.view() && IsAccountingFormView(form.view()))
        && (HasFilledFields(form.get()) || IsLockedAnswer(form.get())))
        clears = AskWithThreeButtonsByCode(
            form.view(), IDS_DIST_CLEAR_FORM, IDS_YES, IDS_NO, IDS_CANCEL_BUTTON);
    if (clears == cancel) {
        refuse(form.view(), IDS_DIST_FORM_DIST_OP_TERM);
        return refused;
    }

    std::int32_t error = 0;
    const PDDoc copy = makeScratchCopy(form.get(), path, error);
    if (!copy) {
        if (error == errNotPermitted) // by those who don't know its password
            ShowAlertWithType(
                form.view(), MakeUIStringTextByKey("$$$/Dialogs/Distribution/NeedsPassword"), true);
        else
            ShowAlertWithType(form.view(),
                WithReason(MakeUIStringText(IDS_DIST_FORM_FAIL_CREATE_PUB_FORM), error), true);
        return refused;
    }
    // From here on the pending documents hold both, so failures below must release them; otherwise
    // a refused form would stay pending. form.view() can still be used for alerts.
    SetPendingWorkflowDocs(form.release(), copy, clears == yes);
    // The form's owner may do more than those who get it, and who open it as this copy.
    if (forbidsFillingIn(copy)) {
        refuse(form.view(), IDS_DIST_NO_DIST_SECURITY_SETTINGS);
        ReleasePendingWorkflowDocs(false);
        return refused;
    }
    DocFormState* copyState = GetOpenDocuments().getDocStateForDocument(copy);
    // Certification is suspended before the first change to the copy. For a copy that isn't
    // certified the call is skipped.
    if (!copyState || (CoreTool.isDocCertified(copy) && !SuspendCertification(*copyState))) {
        refuse(form.view(), IDS_ERROR_FAILED_CLEAR_CERT);
        ReleasePendingWorkflowDocs(false);
        return refused;
    }
    if (clears == yes) {
        // Has to be made before the answers go, as it tells afterwards what was cleared. Only the
        // copy is changed; the person's form keeps its answers.
        const HiddenEntries hidden{copy};
        RemoveAnswers(copy); // and not the prices that all are to pay
        hidden.tellOfCleared(form.view());
        TellWhatClearingLeaves(form.view(), copy);
    }
    removeSecureDelivery(*copyState);
    return prepared;
}

SubmitKind GetEmailSubmitStateOfFile(const CAS::Path& path)
{
    const DocumentOfFile form{path};
    DocFormState* state = form.state();
    if (!state)
        return SubmitKind::none;
    state->survey.hasEmailSubmit(true);
    return state->survey.getSubmitKind();
}

bool IsDocumentInWorkflow(PDDoc document)
{
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    // Relies on the order of the enumerators: all states after `finished` count as being in a
    // workflow. A document without a state may still be an XFA form of a workflow server.
    if (state && state->getWorkflowState() > WorkflowState::finished)
        return true;
    piDocumentContext* form = FindDocumentContext(document);
    return form && IsXFAWorkflowServerForm(*form);
}

// Entries of the exported table

namespace {

// Without a path the result is 0, the same as `refused`. The path is copied to `out`, if there is
// one, whatever the result. The number returned is that of PreparationResult, so those values are
// part of what the host relies on.
std::int32_t openWorkflowDocument(HostText path, HostText out)
{
    if (!path)
        return 0;
    const PreparationResult result
        = PrepareFormFileForDistribution(ParseRecordPath(CAS::Text::fromTextHandle(path)));
    if (out)
        ASExtra.copyText(out, path);
    return static_cast<std::int32_t>(result);
}

// Returns the SubmitKind as a number, not just yes or no; a file that can't be opened gives that
// of `none`.
std::int16_t isTrackedFormPath(HostText path)
{
    return static_cast<std::int16_t>(
        GetEmailSubmitStateOfFile(ParseRecordPath(CAS::Text::fromTextHandle(path))));
}

std::int16_t isTrackedFormFile(FileSystem fileSystem, Path path)
{
    return static_cast<std::int16_t>(GetEmailSubmitStateOfFile({path, fileSystem}));
}

}

void ExportDistributionEntries()
{
    exportEntry(FormsPrivate.registerUIHandler, RegisterUIHandler);
    exportEntry(FormsPrivate.unregisterUIHandler, UnregisterUIHandler);
    exportEntry(FormsPrivate.openWorkflowDocument, openWorkflowDocument);
    exportEntry(FormsPrivate.isTrackedFormPath, isTrackedFormPath);
    exportEntry(FormsPrivate.isTrackedFormFile, isTrackedFormFile);
    exportEntry(FormsPrivate.isWorkflowForm, IsDocumentInWorkflow);
    exportEntry(FormsPrivate.getHighlightFieldsState, GetHighlightFieldsState);
    exportEntry(FormsPrivate.toggleHighlightFields, ToggleHighlightFields);
}
