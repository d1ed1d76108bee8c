#include "forms/document/workflow/distribution/distribution.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/removing_answers.h"
#include "forms/document/workflow/distribution/certifying.h"
#include "forms/document/workflow/distribution/submit_script.h"
#include "forms/document/workflow/manager/dialogs/distribution_start.h"
#include "forms/document/workflow/manager/form_and_copy.h"
#include "forms/document/workflow/manager/sent_forms.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/online/desktop_app.h"
#include "forms/document/workflow/online/online_service.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/workflow/tracker/forms_tracker.h"
#include "forms/document/workflow/unique_file_path.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/host_process.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/progress.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/comments.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/web_link.h"
#include "pellumo/api/workflow_names.h"

namespace {

// Stands in the form until its responses have another place to go to than the author's mailbox.
constexpr const char* noWorkspace = "http://workspace.invalid";

constexpr std::int32_t onlySave = 3; // method: no message is sent

constexpr std::uint32_t fullSave = 0x1, linearized = 0x4, withoutGarbage = 0x20;

CAS::Path pathOf(PDDoc document)
{
    CAS::Path path;
    path.fromFile(PDModel.getDocFile(document));
    return path;
}

// One distribution, from the prepared form to the message. What it has made goes again unless it
// succeeds.
class Distribution {
public:
    Distribution(PDDoc original, PDDoc form, const CAS::Cab& settings)
        : original_{original}
        , form_{form}
        , settings_{settings}
    {
    }
    ~Distribution();

    bool run();
    CAS::Text workflowId() const { return settings_.getText("workflowId"); }

private:
    bool fail(UIStringId message, std::int32_t error = 0, const CAS::Text& detail = {});
    bool isCancelled(std::int32_t progress, UIStringId step);
    void completeSettings();
    CAS::Path choosePath(const char* key);
    bool makeDataSet();
    bool makeCopy();
    bool certify(DocFormState& copy, const CAS::Text& fieldName);
    bool ensureSubmitButton(DocFormState& copy, CAS::Text& added);
    bool record();
    void tellDataSet();
    static void discard(PDDoc document, const CAS::Path& path);

    const PDDoc original_; // the author's own
    const PDDoc form_;
    CAS::Cab settings_;
    Progress progress_{100, IDS_SHAREDWF_PREPARING_FORM};

    CAS::Path dataSetPath_, copyPath_; // none until there is a file
    PDDoc dataSet_ = nullptr, copy_ = nullptr;
    bool isRecorded_ = false;
    bool isDone_ = false;
};

Distribution::~Distribution()
{
    // The files go first: on a full disk they leave room to write that the workflow is gone.
    discard(copy_, isDone_ ? CAS::Path{} : copyPath_);
    discard(dataSet_, isDone_ ? CAS::Path{} : dataSetPath_);
    if (isRecorded_ && !isDone_)
        tryHost([&] { RemoveWorkflow(workflowId(), true); });
}

// Closes the document, and removes the file where there is one to remove.
void Distribution::discard(PDDoc document, const CAS::Path& path)
{
    if (document)
        tryHost([&] { PDModel.closeDoc(document); });
    if (path.hasPath() && path.isFile())
        tryHost([&] { CAS::Path{path}.removeFile(); });
}

bool Distribution::fail(UIStringId message, std::int32_t error, const CAS::Text& detail)
{
    CAS::Text text = MakeUIStringText(message);
    text.replaceCString("%1", detail);
    ShowAlertWithType(nullptr, error ? WithReason(text, error) : text, true);
    return false;
}

bool Distribution::isCancelled(std::int32_t progress, UIStringId step)
{
    progress_.report(progress, step);
    return CheckUserCancel();
}

void Distribution::completeSettings()
{
    constexpr std::int32_t fullName = 1, emailAddress = 3;
    settings_.putText("workflowId", NewUniqueIdText());
    settings_.putText("initiatorName", CAS::Text::own(PeluView.getIdentityText(fullName)));
    settings_.putText("initiatorEmail", CAS::Text::own(PeluView.getIdentityText(emailAddress)));
    if (IsOnlineServiceURL(settings_.getText("initiationURL").utf8()))
        settings_.putText("driver", CAS::Text::fromBytes(WorkflowDriver::onlineService));
    if (GetWorkflowType(settings_) == WorkflowType::onlineService)
        settings_.putText("setACL",
            CAS::Text::fromBytes(settings_.getInt("accessLevel", 1) == 2 ? "true" : "false"));
}

// As the settings say, or else beside the author's form; a file that is there stays.
CAS::Path Distribution::choosePath(const char* key)
{
    CAS::Path path = ParseRecordPath(settings_.getText(key));
    if (!path.hasPath())
        path = UniqueFilePath(
            pathOf(original_), MakeUIStringText(IDS_SHAREDWF_DISTRIBUTED_NAME_KEY), ".pdf");
    else if (path.isFile() || path.isFolder())
        path = UniqueFilePath(path, {}, nullptr);
    settings_.putText(key, MakeRecordPath(path));
    return path;
}

bool Distribution::makeDataSet()
{
    if (isCancelled(5, IDS_SHAREDWF_CREATING_DATASET))
        return false;
    dataSetPath_ = choosePath("dataSetPath");
    DocFormState* form = GetOpenDocuments().getDocStateForDocument(form_);
    const std::int32_t error
        = tryHost([&] { dataSet_ = form ? BuildDataSetFile(*form, settings_) : nullptr; });
    return dataSet_ || fail(IDS_DIST_FORM_FAIL_CREATE_DATA_SET, error, GetFileName(dataSetPath_));
}

bool Distribution::ensureSubmitButton(DocFormState& copy, CAS::Text& added)
{
    if (copy.survey.getSubmitKind() != SubmitKind::none)
        return true;
    constexpr std::int32_t firstPage = 0;
    if (!AddDistributionSubmitButton(copy.getPDDoc(), firstPage, &added))
        return false;
    // Viewers don't offer by themselves to return forms of the online service.
    if (GetWorkflowType(settings_) == WorkflowType::onlineService)
        if (CPDField* button = FindFieldByName(
                GetAllFields(copy.getPDDoc(), true), FormString::fromText(added.handle())))
            button->setFlags(CPDField::clearAnnotFlags, annotHidden | annotPrint);
    copy.survey.clearSubmitTargets();
    return copy.survey.getSubmitKind() == SubmitKind::email;
}

bool Distribution::makeCopy()
{
    if (isCancelled(20, IDS_SHAREDWF_PREPARING_FORM))
        return false;
    copyPath_ = choosePath("savePath");
    settings_.putText("formFileName", GetFileName(copyPath_));
    for (const char* key : {"formFilePath", "localPath"})
        settings_.putText(key, MakeRecordPath(copyPath_));
    if (const std::int32_t error = tryHost([&] {
            SaveCopyParams params{.path = copyPath_.handle(), .fileSystem = copyPath_.fileSystem()};
            PDModel.saveDocWithParams(form_, &params);
            copy_ = PDModel.openDoc(copyPath_.handle(), copyPath_.fileSystem(), nullptr, false);
            LoadFormWithoutWindow(copy_);
            if (IsPendingCopyCleared()) // as it opened, it has filled in the date of today
                RemoveAnswers(copy_);
        }))
        return fail(IDS_DIST_FORM_FAIL_CREATE_PUB_FORM, error);

    DocFormState* copy = GetOpenDocuments().getDocStateForDocument(copy_);
    const DocFormState* original = GetOpenDocuments().getDocStateForDocument(original_);
    if (!copy)
        return fail(IDS_DIST_FORM_FAIL_SET_METADATA);
    const CAS::Text certified = copy->getWorkflowText("certFieldName");
    // Whoever got this form, and from whom, is nobody else's business.
    if (tryHost([&] {
            copy->removeWorkflowRecord();
            if (original)
                copy->setWorkflowText(
                    "quickBooksCompanyFile", original->getWorkflowText("quickBooksCompanyFile"));
            RecordDistributedForm(*copy, settings_, dataSetPath_);
        }))
        return fail(IDS_DIST_FORM_FAIL_SET_METADATA);
    CAS::Text addedButton;
    if (!ensureSubmitButton(*copy, addedButton)
        || !ReplaceSubmitActions(*copy, settings_.getText("initiatorEmail")))
        return fail(IDS_ERROR_FAIL_ADD_SUBMIT_BUTTON);
    if (isCancelled(50, IDS_SHAREDWF_SAVING_FORM))
        return false;
    if (const std::int32_t error = tryHost([&] {
            PrepareDistributedCopy(*copy, settings_, addedButton);
            copy->setWorkflowText("destUrl", CAS::Text::fromBytes(noWorkspace));
            PDModel.saveDoc(copy_, fullSave | linearized | withoutGarbage, copyPath_.handle(),
                copyPath_.fileSystem());
        }))
        return fail(IDS_DIST_FORM_FAIL_CREATE_PUB_FORM, error);
    return certified.isEmpty() || certify(*copy, certified);
}

// Whatever changed the copy afterwards would break its signature.
bool Distribution::certify(DocFormState& copy, const CAS::Text& fieldName)
{
    constexpr int goOn = 1;
    if (isCancelled(60, IDS_SHAREDWF_CERTIFYING_FORM))
        return false;
    return CertifyDistributedCopy(copy, fieldName)
        || AskWithTwoButtonsByCode(nullptr, IDS_DIST_FORM_FAIL_CERTIFY, IDS_CONTINUE_BUTTON,
               IDS_CANCEL_BUTTON, questionIcon)
        == goOn;
}

// From other machines, too, the data set finds its server, and knows the form that everybody got.
void Distribution::tellDataSet()
{
    const bool hasServer = GetWorkflowType(settings_) != WorkflowType::email;
    const CAS::Text info = hasServer ? PublishWorkflowInfo(workflowId()) : CAS::Text{};
    if (hasServer && info.isEmpty())
        ShowWarningAlertByCode(nullptr, IDS_ERROR_FAIL_UPLOAD_WFINFO);
    tryHost([&] {
        DocFormState* state = GetOpenDocuments().getDocStateForDocument(dataSet_);
        if (!state)
            return;
        if (hasServer) {
            state->setWorkflowText("destUrl", settings_.getText("workspaceURL"));
            state->setWorkflowText("workflowInfoUrl", info);
        }
        const FormFile sent{
            PDModel.openDoc(copyPath_.handle(), copyPath_.fileSystem(), nullptr, true)};
        // The form that it was made from may be on a website as well.
        CAS::Text ids = GetIdOfCopy(sent.get());
        ids.append(CAS::Text::fromChar(' '));
        ids.append(GetIdOfCopy(original_));
        state->setWorkflowText("blankFormId", ids);
        PDModel.saveDoc(dataSet_, 0, nullptr, nullptr);
    });
}

// Before anything leaves: responses to a form that nobody has recorded would find no data set.
bool Distribution::record()
{
    const bool hasServer = GetWorkflowType(settings_) != WorkflowType::email;
    if (hasServer) {
        progress_.report(70, IDS_SHAREDWF_SETTING_UP_WORKSPACE);
        if (!ConnectServerWorkflow(settings_))
            return fail(IDS_ERROR_FAIL_SETUP_WF_FOLDER);
    }
    isRecorded_ = true;
    const std::int32_t error = tryHost([&] {
        const WorkflowStoreLock lock;
        GetWorkflowStore().createInitiatedWorkflow(settings_);
    });
    if (error) {
        ShowHostErrorAlert(error);
        return false;
    }
    KeepSentForm(workflowId(), copyPath_);
    NoteOriginal(workflowId(), pathOf(original_));
    tellDataSet();
    return true;
}

bool Distribution::run()
{
    completeSettings();
    if (!makeDataSet() || !makeCopy() || isCancelled(85, IDS_SHAREDWF_SENDING_FORM) || !record())
        return false;
    // From here on it is too late to cancel. The online service has invited people already.
    if (settings_.getInt("distributionMethod", 0) != onlySave
        && GetWorkflowType(settings_) != WorkflowType::onlineService
        && SendInvitation(settings_, copyPath_) != InvitationResult::sent)
        return fail(IDS_DIST_FORM_FAIL_SEND_FORM);
    progress_.report(100, IDS_SHAREDWF_DISTRIBUTION_DONE);
    return isDone_ = true;
}

// From the menu to the wizard

void detectFields(ViewDoc view)
{
    constexpr std::uint16_t editLayout = 0;
    if (!CanRunFieldDetection(view))
        return;
    ExecuteFieldDetectionCommand();
    PeluViewUserInterface.setFormEditMode(view, editLayout);
}

void openWebPage()
{
    if (WebLink)
        WebLink.openURL(
            nullptr, MakeUIStringText(IDS_DISTRIBUTE_FORM_START_VELLHUB_GOURL).utf8().c_str(), 0);
}

// The file is what is distributed. False when it isn't saved.
bool saveChanges(ViewDoc view)
{
    constexpr std::uint32_t needsSaving = 2;
    if (!(PDModel.getDocFlags(PeluView.getPDFDocument(view)) & (docModified | needsSaving)))
        return true;
    constexpr int save = 1;
    return AskWithTwoButtonsByCode(
               view, IDS_DIST_FORM_SAVE_DOC, IDS_SAVE, IDS_CANCEL_BUTTON, questionIcon)
        == save
        && PeluView.saveDoc(view);
}

// Workflows know their files by texts, which can't hold every name that a disk has.
bool isNameText(const CAS::Path& path)
{
    return !path.isFile() || ParseRecordPath(MakeRecordPath(path)).isFile();
}

void runWizard(ViewDoc view, const char* driver, const CAS::Text& server, bool showsTracker)
{
    enum WizardResult { distribute = 1, detect = 4 };
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("driver", CAS::Text::fromBytes(driver));
    settings.putText("initiationURL", server);
    if (!view || !PDModel.getDocFile(PeluView.getPDFDocument(view)))
        settings.putBool("selectFile", true);
    const std::int32_t result = SOAP.runDistributionWizard(settings.handle());
    if (result == distribute)
        DistributeForm(settings, showsTracker);
    else if (result == detect && view)
        detectFields(view);
    ReleasePendingWorkflowDocs(false);
}

}

bool DistributeForm(const CAS::Cab& settings, bool showsTracker)
{
    const PDDoc original = GetPendingForm(), form = GetPendingCopy();
    if (!form)
        return false;
    CAS::Text workflowId;
    bool isDone = false;
    {
        Distribution distribution{original, form, settings};
        tryHost([&] { isDone = distribution.run(); });
        workflowId = distribution.workflowId();
    }
    if (!isDone)
        ShowAlertByCode(nullptr, IDS_DIST_FORM_DIST_OP_TERM);
    else if (showsTracker)
        OpenTracker(workflowId);
    return isDone;
}

bool CanDistributeForm(ViewDoc view)
{
    DocFormState* state = GetOpenDocuments().getDocStateForView(view);
    if (!state)
        return true;
    const std::uint32_t workflow = state->getWorkflowState();
    return state->survey.getSubmitKind() != SubmitKind::conflicting
        && workflow != WorkflowState::dataSet && workflow != WorkflowState::returnedForm
        && workflow != WorkflowState::keptResponse && workflow != WorkflowState::archive
        && !state->hasServiceSubmitURL();
}

void StartDistribution(ViewDoc view, bool showsTracker)
{
    if (!SOAP)
        return;
    const PDDoc document = view ? PeluView.getPDFDocument(view) : nullptr;
    if (view) {
        if (!COMMENTS || !COMMENTS.checkDocumentForWorkflow(view, 1, false))
            return;
        if (GetFormEditMode(view).active)
            PeluViewUserInterface.leaveFormEditMode(view);
        constexpr int ok = 1;
        if (!HasFieldsAnywhere(document)) {
            if (AskWithTwoButtonsByCode(view, IDS_DIST_FORM_NO_FIELDS_AUTO_DETECT, IDS_OK_BUTTON,
                    IDS_CANCEL_BUTTON, questionIcon)
                == ok)
                detectFields(view);
            return;
        }
        if (!saveChanges(view))
            return;
        if (!isNameText(pathOf(document)))
            return ShowAlertWithType(
                view, MakeUIStringTextByKey("$$$/Dialogs/Distribution/NoTextName"), true);
    }
    switch (const DistributionStart start = RunDistributionStartDialog(view); start.choice) {
    case DistributionStart::email:
        return runWizard(view, WorkflowDriver::email, {}, showsTracker);
    case DistributionStart::server:
    case DistributionStart::documentCentre:
        return runWizard(view, WorkflowDriver::sharedFolder, start.serverURL, showsTracker);
    case DistributionStart::onlineService:
        return LaunchDesktopApp(MakeRecordPath(pathOf(document)));
    case DistributionStart::webPage:
        return openWebPage();
    case DistributionStart::cancelled:
        return;
    }
}

void DistributeFormCommand(void*)
{
    StartDistribution(PeluView.getActiveViewDoc(), true);
}

bool DistributeFormEnabled(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    if (!view)
        return false;
    const DocFormState* state = GetOpenDocuments().getDocStateForView(view);
    return !state || !state->hasServiceSubmitURL();
}
