/*
 * Puts returned forms into a data set, either the one that is open in a window or a list of files,
 * and answers whether a data set still knows a form. Both ways open the form, read it as it was
 * sent, hand it to a ResponseCompiler and save the data set through that; the form itself is
 * marked as added only once the save has succeeded. What goes wrong with one form is gathered in
 * the compiler's reports and told at the end, so that one bad file doesn't stop the rest. Host
 * errors are raised inside tryHost, which turns them into a number where zero means success. Work
 * on windows is put off to idle tasks that belong to the state of the document concerned.
 */
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/compiling.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/host_process.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/held_alerts.h"
#include "forms/util/screen/progress.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/api/xfa.h"

#include <algorithm>

namespace {

constexpr std::int32_t whenIdle = 500;

// The tracked part is made on first use, so a form that is no data set gets one as well when a
// task has to be scheduled for it. The state owns it.
TrackedDataSet& trackedPart(DocFormState& state)
{
    if (!state.dataSet)
        state.dataSet = std::make_unique<TrackedDataSet>();
    return *state.dataSet;
}

// Only `text` goes through NameInMessage; `more` is filled in as it stands, which suits a reason
// that the host has already worded.
CAS::Text messageWith(UIStringId id, const CAS::Text& text, const CAS::Text& more = {})
{
    CAS::Text message = MakeUIStringText(id);
    message.fillIn({NameInMessage(text), more});
    return message;
}

// FDF, XFDF and XML are sound, and yet no forms.
CAS::Text messageAboutData(const CAS::Text& file)
{
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/TakesPDF");
    message.replaceCString("%1", NameInMessage(file));
    return message;
}

// Without a window there is no message bar to show the notice in, so the count comes as a note
// instead.
void tellCount(DocFormState& dataSet, std::int32_t count)
{
    const CAS::Text message = messageWith(IDS_SHAREDWF_UPDATE_NEW_DATA, CAS::Text::fromInt(count));
    if (dataSet.getViewDoc())
        dataSet.messageBar.showNotice(message, "QV_Form_Lg_N.png");
    else
        ShowNoteText(nullptr, message);
}

// Every type other than the two named here counts as e-mail, also a form without a known workflow
// type.
const char* driverOf(std::int32_t workflowType)
{
    return workflowType == WorkflowType::server       ? WorkflowDriver::sharedFolder
        : workflowType == WorkflowType::onlineService ? WorkflowDriver::onlineService
                                                      : WorkflowDriver::email;
}

// Null after an alert.
PDDoc createDataSet(DocFormState& form, const CAS::Path& path)
{
    // The settings are a cabinet of their own, not the workflow's record. That is touched only
    // after the file exists, so a failure here leaves the record pointing to the earlier data set.
    CAS::Cab settings = CAS::Cab::create();
    const CAS::Text workflowId = form.getWorkflowText("workflowId");
    settings.putText("dataSetPath", MakeRecordPath(path));
    settings.putText("driver", CAS::Text::fromBytes(driverOf(form.getWorkflowType())));
    settings.putText("workflowId", workflowId);
    PDDoc dataSet = nullptr;
    if (const std::int32_t error = tryHost([&] { dataSet = BuildDataSetFile(form, settings); })) {
        ShowErrorAlert(
            nullptr, messageWith(IDS_DIST_FORM_FAIL_CREATE_DATA_SET, GetFileName(path)), error);
        return nullptr;
    }
    WorkflowStore& workflows = GetWorkflowStore();
    {
        // The lock covers finding, changing and committing the record, and ends before the
        // listeners are called. Without an id or a record the new file is still good: it is
        // returned, and there is nothing to announce.
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (workflowId.isEmpty() || !record.handle())
            return dataSet;
        record.putText("dataSetPath", MakeRecordPath(path));
        workflows.commitStore();
    }
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
    return dataSet;
}

void showDataSet(DocFormState& dataSet, const CAS::Text& response, bool isNew)
{
    const PDDoc document = dataSet.getPDDoc();
    ViewDoc view = dataSet.getViewDoc();
    if (view)
        PeluView.selectWindow(PeluView.getViewDocWindow(view));
    else
        view = PeluView.openDocWindow(document, nullptr);
    // The entry holds a bare pointer and a length in bytes, not in characters. The bytes belong to
    // `name`, which therefore has to live until the call below has returned.
    const auto name = response.getBytes(CAS::TextFormat::markedUTF16);
    HostNameRecord entry;
    entry.bytes = name.data();
    entry.length = static_cast<std::uint32_t>(name.size());
    PeluViewUserInterface.showDataSetEntry(view, entry);
    // The count is always 1 here, as this way adds a single form. For an answer that the data set
    // had already, the entry is shown without a notice.
    if (DocFormState* state = isNew ? GetOpenDocuments().getDocStateForView(view) : nullptr)
        tellCount(*state, 1);
}

// Reads the form once more from its file, since the open document may differ from it by now. Other
// errors only cost the notes, but a file that is too large is raised again. In
// AddReturnedFormToDataSet that happens between adding and saving, so the save is skipped and the
// form counts as refused.
void noteOwnValuesOfFile(PDDoc form, const CAS::Path& path, InputReports& reports)
{
    if (!XFA.isXFADocument(form))
        return;
    const std::int32_t error = StopErrors([&] {
        const InputDocument stored{path};
        NoteOwnValues(stored.form(), path.getNameAsText(CAS::PathName::text), reports);
    });
    if (error == errFileTooLarge)
        raiseHostError(error);
}

// The form as its file has it, unless the person has changed it: the scripts that run when a form
// opens have been at what he sees.
class FormAsSent {
public:
    FormAsSent(DocFormState& shown, bool hasChanges)
        : state_{&shown}
    {
        // Only XFA forms are opened a second time. With changes, what the person sees is the
        // answer, and state() stays the shown one.
        if (hasChanges || !XFA.isXFADocument(shown.getPDDoc()))
            return;
        const CAS::Path path = GetPathOfDocument(shown.getPDDoc());
        const auto authorize
            = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
        // A file that can't be opened or loaded is no error: state_ changes in the last step only,
        // so until then it names the shown form, and the caller goes on with that.
        tryHost([&] {
            file_.emplace(PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true));
            DocFormState* state = GetOpenDocuments().getDocStateForDocument(file_->get());
            LoadReturnedForm(file_->get());
            state_ = state ? state : state_;
        });
    }

    // Valid only as long as this object lives, because the state may belong to the document that
    // file_ holds.
    DocFormState& state() const { return *state_; }

private:
    std::optional<FormFile> file_;
    DocFormState* state_;
};

// Adds what a file holds. False for what is no returned form.
bool addFile(const CAS::Path& path, ResponseCompiler& compiler, CAS::Text& name)
{
    const FormFile file{path};
    DocFormState* state = GetOpenDocuments().getDocStateForDocument(file.get());
    if (!state)
        raiseHostError(errGeneral);
    const CAS::Text shown = path.getNameAsText(CAS::PathName::text);
    // A data set or an archive can't be a response itself. This is reported and not raised, so the
    // caller doesn't add a second message for the same file.
    if (const std::uint32_t kind = state->getWorkflowState();
        kind == WorkflowState::dataSet || kind == WorkflowState::archive) {
        compiler.reports.add(messageWith(IDS_ERROR_CANNOT_ADD_DATASET, shown));
        return false;
    }
    // Declared outside the block because `state` points into the inner document from there on,
    // which has to stay open until the form has been added.
    std::optional<FormFile> inner;
    if (state->getWorkflowBool("isEnvelope")) {
        inner.emplace(OpenEnvelopeForm(file.get()));
        state = inner->get() ? GetOpenDocuments().getDocStateForDocument(inner->get()) : nullptr;
        if (!state) {
            compiler.reports.add(messageWith(IDS_COMPILEDATA_INVALID_DATA, shown));
            return false;
        }
    }
    const DayOfAnswer day{state->getPDDoc()};
    noteOwnValuesOfFile(state->getPDDoc(), path, compiler.reports);
    LoadReturnedForm(state->getPDDoc());
    AddedResponse response;
    if (const CAS::Text named = GetInputName(file.get()); named.compare(GetFileName(path)) != 0)
        response.shownName = named;
    // A form without a window is taken as it was opened just now; a second copy is read only for
    // one that is in a window and has no unsaved changes.
    const FormAsSent sent{
        *state, !PeluView.findViewDoc(state->getPDDoc()) || HasUnsavedChanges(state->getPDDoc())};
    const AddResult result = compiler.add(sent.state(), response);
    // The name is set for an answer that was known already, too, while the result is true only for
    // a new one. So the caller can show a response that it doesn't count.
    if (result != AddResult::refused)
        name = response.name;
    return result == AddResult::added;
}

// Forms from other programs don't say when they were sent. Of two from one person, the later file
// is the latest answer, whatever their names.
std::vector<CAS::Path> inOrderOfSaving(const std::vector<CAS::Path>& forms)
{
    std::vector<std::pair<std::int32_t, CAS::Path>> timed;
    for (const CAS::Path& form : forms) {
        FileInfo file;
        form.getItemInfo(file);
        timed.emplace_back(ToAnswerTime(file.modificationTime), form);
    }
    // Sorts by time alone, and keeps the given order among equal times: files a, b and c saved at
    // 10, 5 and 10 come out as b, a, c.
    std::ranges::stable_sort(timed, {}, &std::pair<std::int32_t, CAS::Path>::first);
    std::vector<CAS::Path> sorted;
    for (auto& [time, form] : timed)
        sorted.push_back(std::move(form));
    return sorted;
}

}

// The permission check gives zero for what is allowed. Both operations have to be allowed, since a
// response is imported data and a new entry as well.
bool MayAddResponses(PDDoc dataSet)
{
    return !PDModel.checkDocPermission(dataSet, permissionPortfolio, importDataOperation, nullptr)
        && !PDModel.checkDocPermission(dataSet, permissionPortfolio, createOperation, nullptr);
}

// Null for a document that is no envelope, for an empty one, and after an alert when the first
// file in it can't be opened. The caller closes the form that he gets.
PDDoc OpenEnvelopeForm(PDDoc document)
{
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    if (!state || !state->getWorkflowBool("isEnvelope"))
        return nullptr;
    const std::vector<CAS::Text> files = ListResponses(document);
    PDDoc form = nullptr;
    if (!files.empty() && tryHost([&] {
            const CAS::Path path = GetResponsePath(document, files.front());
            form = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
        }))
        ShowAlertText(nullptr, messageWith(IDS_ERROR_COULD_NOT_OPEN_DATA_ITEM, files.front()));
    return form;
}

// Each way out before release() closes the data set again through `file`. Errors, a refusal by the
// compiler and missing permission all end as `refused`, for which there is one message near the
// end.
void AddReturnedFormToDataSet(DocFormState& form)
{
    const ViewDoc formView = form.getViewDoc();
    const DataSetChoice choice = RunAddToDataSetDialog(formView);
    if (!choice.path.hasPath())
        return;
    const CAS::Text name = choice.path.getNameAsText(CAS::PathName::fileName);
    std::optional<FormFile> file;
    // createDataSet has told the person already when it returns null, so nothing more is said. For
    // an existing file the reason comes from the host's error text.
    if (choice.isNew) {
        const PDDoc made = createDataSet(form, choice.path);
        if (!made)
            return;
        file.emplace(made);
    } else if (const std::int32_t error = tryHost([&] { file.emplace(choice.path); })) {
        CAS::Text reason;
        PeluSupport.getErrorText(error, reason.handle());
        ShowAlertText(formView, messageWith(IDS_ADDTODATASET_FAIL_OPEN_DATA_SET, name, reason));
        return;
    }
    DocFormState* dataSet = file ? GetOpenDocuments().getDocStateForDocument(file->get()) : nullptr;
    AddResult result = AddResult::refused;
    AddedResponse response;
    std::int32_t error = 0;
    if (dataSet && !IsPortfolio(file->get())) {
        ShowAlertText(formView, messageWith(IDS_ERROR_NOT_DATASET, name));
        return;
    }
    if (dataSet && !MayAddResponses(file->get())) {
        ShowAlertByCode(formView, IDS_AUTERC_PERMISSION_DENIED);
    } else if (dataSet) {
        error = tryHost([&] {
            LoadFormWithoutWindow(file->get()); // whose lists and buttons tell what a cell says
            ResponseCompiler compiler{*dataSet};
            // Storing the form takes the passwords out of it, which is a change, too.
            const bool hadChanges = HasUnsavedChanges(form.getPDDoc());
            // The order matters from here on: hadChanges is read before anything works on the
            // form, and it decides both which copy is read and how the form is marked afterwards.
            const DayOfAnswer day{form.getPDDoc()};
            const FormAsSent sent{form, hadChanges};
            result = compiler.add(sent.state(), response);
            noteOwnValuesOfFile(
                form.getPDDoc(), GetPathOfDocument(form.getPDDoc()), compiler.reports);
            compiler.reports.tell(formView, result == AddResult::refused);
            // A form must not be marked as added when the data set couldn't be written, or it
            // would claim to be in a file that doesn't have it.
            if (compiler.save() && result != AddResult::refused)
                MarkAsAdded(form, hadChanges);
        });
        if (error)
            result = AddResult::refused;
    }
    if (result == AddResult::refused) {
        ShowErrorAlert(formView, messageWith(IDS_ADDTODATASET_FAILED_ADD_FILE, name), error);
        return;
    }
    // From here on the data set stays open for its window; otherwise it would be closed on return,
    // before the idle task below could show it.
    file->release();
    trackedPart(*dataSet).task.schedule(
        whenIdle, [dataSet, id = response.name, isNew = result == AddResult::added] {
            showDataSet(*dataSet, id, isNew);
        });
    // The form's window is closed later and not here, because `form` is still in use by this
    // function and its caller.
    if (formView)
        trackedPart(form).task.schedule(
            whenIdle, [formView] { PeluView.closeViewDoc(formView, true); });
}

// True only when a data set was really opened and doesn't know the form. A path that isn't known,
// a file that isn't there and one that can't be opened all give false, as they prove nothing.
bool IsMissingInDataSet(DocFormState& form)
{
    const CAS::Path path = FindDataSetLocation(form);
    bool isMissing = false;
    if (path.hasPath() && path.isFile())
        tryHost([&] {
            const FormFile file{PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
            DocFormState* dataSet = GetOpenDocuments().getDocStateForDocument(file.get());
            const FormAsSent sent{form, false};
            isMissing = dataSet && dataSet->getWorkflowState() == WorkflowState::dataSet
                && !ResponseCompiler{*dataSet}.knows(sent.state());
        });
    return isMissing;
}

CAS::Text AddReturnedFormsToDataSet(PDDoc document, const std::vector<CAS::Path>& chosen)
{
    const std::vector<CAS::Path> forms = inOrderOfSaving(chosen);
    CAS::Text last;
    DocFormState* dataSet = GetOpenDocuments().getDocStateForDocument(document);
    if (!dataSet || !MayAddResponses(document) || !IsPortfolio(document)) {
        ShowAlertByCode(nullptr, IDS_AUTERC_PERMISSION_DENIED);
        return last;
    }
    NoteInputNames(forms);
    ResponseCompiler compiler{*dataSet};
    std::vector<CAS::Path> added;
    {
        // The block ends the progress display before the data set is saved. Canceling only ends
        // the loop: the forms added until then are saved and marked like the others.
        Progress progress{static_cast<std::int32_t>(forms.size()), IDS_COMPILEDATA_PROCESSING_FILE};
        for (std::int32_t i = 0; const CAS::Path& form : forms) {
            if (CheckUserCancel())
                break;
            progress.report(i++, messageWith(IDS_COMPILEDATA_PROCESSING_FILE, GetFileName(form)));
            bool isAdded = false;
            // Has to exist before addFile opens the form, so that the alerts raised meanwhile are
            // held and go into the reports under the file's name.
            const EngineAlertsHeld damage;
            const std::int32_t error = tryHost([&] { isAdded = addFile(form, compiler, last); });
            if (isAdded)
                added.push_back(form);
            const CAS::Text name = form.getNameAsText(CAS::PathName::text);
            compiler.reports.addDamage(GetFileName(form), damage);
            // For a file that exists but isn't a PDF, the general error would say little; the
            // person is told that data files aren't taken here.
            if (error && form.isFile() && GetInputKind(form) != InputKind::pdf)
                compiler.reports.add(messageAboutData(name));
            else if (error)
                compiler.reports.addFailure(name, error);
        }
    }
    // Only new answers are in `added`. Their files are opened again, since addFile has closed
    // them, and this comes after the save so that no form is marked for a response that wasn't
    // written.
    if (compiler.save())
        for (const CAS::Path& form : added)
            // One that can't be marked is known when it is offered again.
            tryHost([&] {
                const EngineAlertsHeld isToldAlready;
                const FormFile file{form};
                if (DocFormState* state = GetOpenDocuments().getDocStateForDocument(file.get()))
                    MarkAsAdded(*state, HasUnsavedChanges(file.get()));
            });
    tellCount(*dataSet, static_cast<std::int32_t>(added.size()));
    compiler.reports.tell(dataSet->getViewDoc());
    return last;
}
