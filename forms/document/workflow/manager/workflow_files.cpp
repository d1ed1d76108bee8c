/*
 * Finds, opens, moves and copies the files that belong to a workflow, and asks the person when one
 * is not where the record says. An action reads the recorded path, looks whether the file there is
 * the workflow's, and otherwise lets the person choose until verifyFile or copyForm accepts one or
 * he gives up; storePath then records the new place and tells the listeners. Forms for letters are
 * copied from several sources in turn, and InviteRecipients builds on that to send an invitation
 * and record whom it went to.
 */
#include "forms/document/workflow/manager/workflow_actions.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/manager/data_set_place.h"
#include "forms/document/workflow/manager/sent_forms.h"
#include "forms/document/workflow/manager/servers/submission_history.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/web_link.h"

#include <strings.h>

// The files of workflows, which people move about. While somebody looks for one, the store is not
// locked, so that records are looked up again afterwards.

namespace {

// Where the record keeps the two paths; storePath is given one of these keys.
constexpr const char* formKey = "formFilePath";
constexpr const char* dataSetKey = "dataSetPath";

CAS::Text withPath(UIStringId message, const CAS::Path& path)
{
    CAS::Text text = MakeUIStringText(message);
    text.replaceCString("%1", NameInMessage(GetPathDisplayText(path)));
    return text;
}

void storePath(const CAS::Text& workflowId, const char* key, const CAS::Path& path)
{
    // The record is looked up anew, as a dialog may have been open since the caller read it. When
    // it has gone meanwhile, nothing is stored and no event is sent.
    WorkflowStore& workflows = GetWorkflowStore();
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        record.putText(key, MakeRecordPath(path));
        workflows.commitStore();
    }
    // Sent after the block above has given up the lock, so that listeners don't run under it.
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
}

PDDoc openFile(const CAS::Path& path)
{
    // Lets the viewer authorize a locked document. isFormOfOther and copyForm pass null in its
    // place, so they don't bring in the viewer.
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    return PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true);
}

void refuseFile(const CAS::Text& workflowId, std::uint32_t expected)
{
    // The expected state picks the message, but both name the workflow by its form's file name.
    CAS::Text alert = expected == WorkflowState::dataSet
        ? MakeUIStringTextByKey("$$$/Dialogs/Tracker/NotItsResponses")
        : MakeUIStringText(IDS_ERROR_FILE_NOT_IN_WORKFLOW);
    alert.replaceCString("%1",
        NameInMessage(GetWorkflowStore().findWorkflowRecord(workflowId).getText("formFileName")));
    ShowAlertText(nullptr, alert);
}

// Whether the file is the workflow's form or data set, as the state says. The caller closes what he
// gets in `opened`, which may be null.
bool verifyFile(
    const CAS::Path& path, const CAS::Text& workflowId, std::uint32_t expected, PDDoc* opened)
{
    PDDoc document = nullptr;
    // A null document counts as a failure even without an error code, so nothing below has to deal
    // with one.
    if (const std::int32_t error = tryHost([&] { document = openFile(path); }); !document) {
        ShowErrorAlert(nullptr, withPath(IDS_ERROR_FAILED_OPEN_FORM, path), error);
        return false;
    }
    const bool belongs = IsInWorkflow(document, workflowId, expected);
    // This is the one way out on which the document stays open, and it is the caller's from here
    // on. A caller that passes null just wants the answer.
    if (belongs && opened) {
        *opened = document;
        return true;
    }
    // Closed before the alert, so that the refused file isn't held open while the person reads it.
    tryHost([&] { PDModel.closeDoc(document); });
    if (!belongs)
        refuseFile(workflowId, expected);
    return belongs;
}

// Next year's form often gets the name of this year's.
bool isFormOfOther(const CAS::Path& path, const CAS::Text& workflowId)
{
    // Stays false when the file can't be opened or has no state. OpenWorkflowForm then hands it to
    // the viewer as it is, without asking for another.
    bool isOfOther = false;
    tryHost([&] { // one with a password is opened as it is
        const FormFile file{PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
        const DocFormState* state = GetOpenDocuments().getDocStateForDocument(file.get());
        // The document is compared with the plain id, as the store may know the workflow by a
        // recipient's id made from it. A form without an id differs as well and counts as
        // another's.
        isOfOther = state
            && state->getWorkflowText("workflowId").compare(GetPlainWorkflowId(workflowId)) != 0;
    });
    return isOfOther;
}

CAS::Path chooseForm(const CAS::Path& start)
{
    const std::vector<CAS::Path> chosen
        = ChoosePDFFilesToOpen(start, false, MakeUIStringText(IDS_SHAREDWF_LOCATE_FORM), {});
    // An empty path stands for a cancelled dialog, and callers test it with hasPath.
    return chosen.empty() ? CAS::Path{} : chosen.front();
}

// False for what isn't the form. The person's own file may have his answers by now, which are for
// nobody else; others were sent out as they are.
bool copyForm(const CAS::Path& form, const CAS::Cab& record, TempFilePath& copy, bool mustBeBlank)
{
    // The checks below run on the temporary copy, so the original isn't opened as a document.
    // createEmpty gives an error code, so a value other than zero ends the attempt, as a failed
    // copy does.
    if (!form.hasPath() || !form.isFile() || copy.createEmpty(record.getText("formFileName"))
        || !CopyFileTo(form, copy.path()))
        return false;
    bool isForm = false;
    tryHost([&] {
        const FormFile file{
            PDModel.openDoc(copy.path().handle(), copy.path().fileSystem(), nullptr, true)};
        isForm = IsInWorkflow(
            file.get(), record.getText("workflowId"), WorkflowState::distributedForm);
        // A form that was sent out needs no look at its fields; the person's own file goes on to
        // the test for answers.
        if (!isForm || !mustBeBlank)
            return;
        // The form is loaded before its fields are examined, as no window has done that for this
        // copy.
        LoadFormWithoutWindow(file.get());
        DocFormState& state = *GetOpenDocuments().getDocStateForDocument(file.get());
        // From here on the result also means blank: a submission id or one filled field is enough
        // to refuse the right form.
        isForm = state.getWorkflowText("submissionId").isEmpty() && !HasFilledFields(file.get());
    });
    return isForm;
}

CAS::Text askForDataSet(const CAS::Path& recorded, const CAS::Cab& record)
{
    // Tells two cases apart: nothing lies in the recorded place, or something does that
    // FindDataSet didn't accept.
    if (!recorded.isFile())
        return withPath(IDS_ERROR_DATASET_NOT_FOUND, recorded);
    CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/Tracker/OtherResponses");
    question.fillIn({NameInMessage(GetPathDisplayText(recorded)),
        NameInMessage(record.getText("formFileName"))});
    return question;
}

std::int32_t saveDataSetAs(const CAS::Text& workflowId, const CAS::Path& old, const CAS::Path& path)
{
    const DocFormState* const shown
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
    // Gives zero when the file was saved, so that MoveWorkflowDataSet can test the result as an
    // error.
    return tryHost([&] {
        // A data set that is open in a window is saved from there; otherwise it is read from its
        // old place.
        const FormFile dataSet{shown ? shown->getPDDoc() : openFile(old)};
        // What others have added meanwhile moves, too.
        const DataSetLock lock{dataSet.get()};
        // Comes after the lock and before saving. Without the lock, a response added in between
        // would be missing from the new file.
        CatchUpWithFile(dataSet.get());
        PDModel.saveDoc(dataSet.get(), writeAnew, path.handle(), path.fileSystem());
    });
}

bool bringToFront(const CAS::Text& workflowId, std::uint32_t state)
{
    const DocFormState* document = GetOpenDocuments().findOpenDocState(workflowId, state);
    if (document)
        PeluView.selectWindow(PeluView.getViewDocWindow(document->getViewDoc()));
    // False just means that no such document is open, and callers then go on to open one.
    return document;
}

}

bool OpenWorkflowForm(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    const CAS::Text stored = record.getText(formKey);
    // A form on a server is recorded by its address. It goes to the browser, and no file is looked
    // for.
    if (const std::string address = stored.utf8(); address.find("://") != address.npos) {
        const WebLinkParams params{.frame = "_blank"};
        WebLink.openURLWithParams(nullptr, address.c_str(), 0, &params);
        return true;
    }
    CAS::Path path = ParseRecordPath(stored);
    const bool isThere = path.hasPath() && path.isFile();
    // The usual way out: the recorded file is there and doesn't belong to another workflow.
    if (isThere && !isFormOfOther(path, workflowId))
        return PeluView.openDocFromFile(path.handle(), path.fileSystem(), nullptr);
    // The form may still be open although its file has gone or was replaced, so the person isn't
    // asked to search for it.
    if (bringToFront(workflowId, WorkflowState::distributedForm))
        return true;
    CAS::Text question = MakeUIStringText(IDS_ERROR_CANNOT_FIND_FORM_FILE);
    if (isThere) { // else there may be no path at all
        question = MakeUIStringTextByKey("$$$/Dialogs/Tracker/OtherForm");
        question.replaceCString("%1", NameInMessage(GetPathDisplayText(path)));
    }
    // The first button gives 1; other results end the action before a file dialog appears.
    if (AskWithTwoButtons(nullptr, question, IDS_OK_BUTTON, IDS_CANCEL_BUTTON, questionIcon) != 1)
        return false;
    PDDoc form = nullptr;
    do {
        // The last choice is where the next dialog starts, so a refused file brings the person
        // back to the same folder.
        path = chooseForm(path);
        if (!path.hasPath())
            return false;
    } while (!verifyFile(path, workflowId, WorkflowState::distributedForm, &form));
    storePath(workflowId, formKey, path);
    // verifyFile has left the document open for this, so it gets its window without being read a
    // second time.
    return PeluView.openDocWindow(form, nullptr);
}

OpenResult OpenWorkflowDataSet(const CAS::Text& workflowId)
{
    // A copy, because the record is used again in the loop below, after dialogs during which the
    // store isn't locked.
    const CAS::Cab record
        = CAS::Cab::copyFrom(GetWorkflowStore().findWorkflowRecord(workflowId).handle());
    if (!record.handle())
        return OpenResult::failed;
    const CAS::Path recorded = ParseRecordPath(record.getText(dataSetKey));
    // Without a recorded path there is no name to put in the question, so the action ends with an
    // alert and does not search.
    if (!recorded.hasPath()) {
        ShowAlertByCode(nullptr, IDS_ERROR_FORM_PATH_NOT_AVAIL);
        return OpenResult::failed;
    }
    CAS::Path path = FindDataSet(workflowId, record);
    // Skipped when FindDataSet has a file. Otherwise it goes round until a file fits or one of the
    // two dialogs is cancelled.
    while (!path.hasPath()) {
        if (AskWithTwoButtons(nullptr, askForDataSet(recorded, record), IDS_SHAREDWF_LOCATE_FILE,
                IDS_CANCEL_BUTTON, questionIcon)
            != 1)
            return OpenResult::cancelled;
        const std::vector<CAS::Path> chosen = ChoosePDFFilesToOpen(recorded, false,
            MakeUIStringText(IDS_SHAREDWF_LOCATE_DATASET), MakeUIStringText(IDS_CREATE_FORM_OPEN));
        if (chosen.empty())
            return OpenResult::cancelled;
        // The file is opened for the check alone and closed again. A wrong one leaves `path`
        // empty, so the question comes back.
        if (!verifyFile(chosen.front(), workflowId, WorkflowState::dataSet, nullptr))
            continue;
        path = chosen.front();
        storePath(workflowId, dataSetKey, path);
    }
    return PeluView.openDocFromFile(path.handle(), path.fileSystem(), nullptr) ? OpenResult::opened
                                                                               : OpenResult::failed;
}

bool MoveWorkflowDataSet(const CAS::Text& workflowId)
{
    const CAS::Cab record
        = CAS::Cab::copyFrom(GetWorkflowStore().findWorkflowRecord(workflowId).handle());
    // A workflow that is gone gives an empty path here and ends below, before `record` is read any
    // further.
    const CAS::Path old
        = record.handle() ? ParseRecordPath(record.getText(dataSetKey)) : CAS::Path{};
    CAS::Path path = old;
    if (!old.hasPath()
        || !ChoosePDFFileToSave(path, MakeUIStringText(IDS_SHAREDWF_CHOOSE_NEW_RESPONSES_LOC), {}))
        return false;
    // Looked up after the dialog, so it tells where the data set is now; that need not be the
    // recorded place.
    const CAS::Path present = FindDataSet(workflowId, record);
    // Somebody may have moved or copied the file already, and gone on in it. That one holds.
    if (path.isFile() && !(path.isSame(old) && path.isSame(present))) {
        // The chosen file exists and isn't the data set in its recorded place. It is taken over as
        // it stands if it belongs to the workflow, and is not written over; a stranger is refused.
        if (!verifyFile(path, workflowId, WorkflowState::dataSet, nullptr))
            return false;
    } else if (!present.hasPath()) {
        CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/NoResponseFile");
        message.replaceCString("%1", NameInMessage(record.getText("formFileName")));
        ShowAlertText(nullptr, message);
        // Nothing has been saved or recorded by now, so the old path stays in force.
        return false;
    } else if (const std::int32_t error = saveDataSetAs(workflowId, present, path)) {
        ShowHostErrorAlert(error);
        return false;
    }
    storePath(workflowId, dataSetKey, path);
    // The former file is left where it is, so the person is told of it. A data set saved in its
    // own place gets no note.
    if (present.hasPath() && !path.isSame(present)) {
        CAS::Text note = MakeUIStringTextByKey("$$$/Dialogs/Tracker/FormerResponses");
        note.replaceCString("%1", NameInMessage(GetPathDisplayText(present)));
        ShowNoteText(nullptr, note);
    }
    return true;
}

bool ConfirmWorkflowDeletion(const CAS::Text& workflowId, std::int32_t question)
{
    const CWorkflowInfo* info = GetWorkflowStore().getWorkflowInfo(workflowId);
    if (!info)
        return false;
    const bool isOwn = info->getUserRole() == CWorkflowInfo::initiated;
    // The initiator knows the workflow by its data set, a recipient by the form that he got.
    std::string name = (isOwn ? info->getDataSetName() : info->getFormFileName()).utf8();
    // Cut off in either case of letters: "Form.PDF" becomes "Form". A name that is nothing but
    // ".pdf" is kept, as the question would have no name otherwise.
    constexpr std::string_view extension = ".pdf";
    if (name.size() > extension.size()
        && !strcasecmp(name.c_str() + name.size() - extension.size(), extension.data()))
        name.resize(name.size() - extension.size());
    CAS::Text text = MakeUIStringText(question);
    text.replaceCString("%formname%", NameInMessage(CAS::Text::fromUTF8(name)));
    // A recipient is warned in the same question when answers haven't been accepted yet, because
    // they outlive the record that is about to go.
    if (!isOwn && HasUnsentAnswers(GetWorkflowStore().findWorkflowRecord(workflowId))) {
        text.append(CAS::Text::fromChar(' '));
        text.append(MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/KeptWithoutForm"));
    }
    return AskYesNo(nullptr, text, true) == 1;
}

bool ShowRespondentData(const CAS::Text& workflowId, const CAS::Text& email)
{
    // An open data set is brought to the front; otherwise it is opened, which may take the person
    // through the search for it.
    if (!bringToFront(workflowId, WorkflowState::dataSet)
        && OpenWorkflowDataSet(workflowId) != OpenResult::opened)
        return false;
    // Looked up after that step, as the document may have been opened just now. The record is read
    // afresh too, since dialogs may have come between.
    const DocFormState* dataSet
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Cab responses = record.handle() ? record.getCab("responses") : CAS::Cab{};
    if (!dataSet || !responses.handle())
        return false;
    const CAS::Cab response = responses.getCab(RespondentKey(email));
    // Still a success: the data set is in view, there is just no entry to point at for this
    // address.
    if (!response.handle())
        return true;
    const CAS::Text name = response.getText("dataKey");
    // The entry below points into this string, so it has to live until showDataSetEntry has
    // returned. The length counts bytes, of which UTF-16 takes at least two for a character.
    const std::string bytes = name.getBytesCopy(CAS::TextFormat::markedUTF16);
    HostNameRecord entry;
    entry.bytes = bytes.data();
    entry.length = static_cast<std::uint32_t>(bytes.size());
    // The entry is shown in the data set first, so the person has it even when no file of the
    // response can be opened.
    PeluViewUserInterface.showDataSetEntry(dataSet->getViewDoc(), entry);
    // The table alone says little of a long form.
    if (!PDModel.isEmbeddedFileValid(FindResponse(dataSet->getPDDoc(), name)))
        return true;
    // Reached when the data set holds the response as a valid embedded file, which is then opened
    // as a document of its own.
    const CAS::Path answer = GetResponsePath(dataSet->getPDDoc(), name);
    return PeluView.openDocFromFile(answer.handle(), answer.fileSystem(), nullptr);
}

bool CopyFormForLetter(const CAS::Text& workflowId, TempFilePath& copy)
{
    // A copy, since notes, questions and file dialogs may come before its last use.
    const CAS::Cab record
        = CAS::Cab::copyFrom(GetWorkflowStore().findWorkflowRecord(workflowId).handle());
    const CAS::Path own = ParseRecordPath(record.getText(formKey));
    const std::string link = MakeFormLink(record, record.getText("formFileName")).utf8();
    const CAS::Path onServer = PathOfServerURL(link);
    const char* told = nullptr;
    // Settles first what becomes of a mended form, as the copies further down are taken from the
    // places that this may change.
    switch (KeepMendedForm(workflowId, own)) {
    case MendedForm::none:
        // The share may have been away when it was mended.
        if (!record.getText(mendedFormsInRecord).isEmpty() && IsPlainServerFile(onServer))
            ReplaceServerFile(PlaceOfSentForm(workflowId), link);
        break;
    case MendedForm::goesOut: // to those who fill it in on the server, too
        // The server's form is replaced as well. When that fails, the letter still goes on, but
        // the person learns that the former one is there.
        if (!link.empty() && !ReplaceServerFile(PlaceOfSentForm(workflowId), link))
            told = "$$$/Dialogs/Tracker/FormerOnServer";
        break;
    case MendedForm::staysBehind:
        told = "$$$/Dialogs/Tracker/AsSentOut";
        break;
    case MendedForm::replaced:
        told = "$$$/Dialogs/Tracker/Replaced";
    }
    // One note at the most: the hint about a mended original comes when the switch had nothing to
    // tell.
    if (told) {
        CAS::Text note = MakeUIStringTextByKey(told);
        note.replaceCString("%1", NameInMessage(CWorkflowInfo{record}.getFormFilePath()));
        ShowNoteText(nullptr, note);
    } else if (const CAS::Path original = FindMendedOriginal(workflowId); original.hasPath()) {
        CAS::Text note = MakeUIStringTextByKey("$$$/Dialogs/Tracker/OriginalMended");
        note.fillIn({NameInMessage(GetFileName(original)),
            NameInMessage(CWorkflowInfo{record}.getFormFilePath())});
        ShowNoteText(nullptr, note);
    }
    // The order matters: the form as it was sent out, then the one on the server, and the person's
    // own file last. That one must be blank, as it may hold his answers.
    if (copyForm(PlaceOfSentForm(workflowId), record, copy, false)
        || (IsPlainServerFile(onServer) && copyForm(onServer, record, copy, false))
        || copyForm(own, record, copy, true))
        return true;
    // If his own file is there, it was refused as not being the blank form; otherwise the question
    // says that it wasn't found.
    CAS::Text question = own.isFile() ? MakeUIStringTextByKey("$$$/Dialogs/Tracker/NotBlank")
                                      : MakeUIStringText(IDS_ERROR_DIST_FILE_NOT_FOUND);
    question.replaceCString("%1", NameInMessage(CWorkflowInfo{record}.getFormFilePath()));
    if (AskWithTwoButtons(nullptr, question, IDS_OK_BUTTON, IDS_CANCEL_BUTTON, questionIcon) != 1)
        return false;
    CAS::Path path = own;
    // Goes round until a file passes as the blank form; a cancelled dialog gives an empty path and
    // ends it.
    while ((path = chooseForm(path)).hasPath()) {
        if (copyForm(path, record, copy, true)) {
            // Recorded as the form's place, so that the next letter starts from this file.
            storePath(workflowId, formKey, path);
            return true;
        }
        refuseFile(workflowId, WorkflowState::distributedForm);
    }
    return false;
}

bool InviteRecipients(const CAS::Text& workflowId)
{
    if (!ConfirmLetter(workflowId))
        return false;
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    CAS::Cab invitation{record};
    // Read anew at each call, as the dialog puts the addresses into the cab while it runs.
    const auto invitees = [&] { return invitation.getText("invitees"); };
    // Cancelling, or naming nobody, is no failure: true is returned, and nothing is sent or
    // recorded.
    if (SOAP.runDistributionDialog(invitation.handle()) != 1 || invitees().isEmpty())
        return true;
    if (invitation.getText(formKey).isEmpty()) {
        ShowAlertByCode(nullptr, IDS_ERROR_WORKFLOW_INFO_CORRUPTED);
        return false;
    }
    TempFilePath form;
    // An invitation without an attached form needs no copy, and `form` stays unused. With one, the
    // copy has to last until SendInvitation is done, so it is declared out here.
    if (IsFormAttached(invitation) && !CopyFormForLetter(workflowId, form))
        return false;
    if (SendInvitation(invitation, form.path()) == InvitationResult::failed)
        return false;
    // Comes after the sending, so that people whose letter failed aren't counted among the
    // invited.
    GetWorkflowStore().addInvitees(workflowId, invitees());
    return true;
}
