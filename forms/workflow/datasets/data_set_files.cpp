/*
 * Turns a form into a data set file and collects returned forms in it, each as an embedded file
 * with a row of its values. A Compilation takes the files one by one through add() and ends with a
 * single finish(), which saves the data set and then reports the responses to the workflow.
 * Refusals travel as message numbers, host errors as the result of tryHost; both are shown per
 * file, so one bad file doesn't stop the others.
 */
#include "forms/engine/base/at_end.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_time.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/progress.h"
#include "forms/util/strings/identifiers.h"
#include "forms/workflow/data_sets.h"
#include "forms/workflow/datasets/responses.h"
#include "forms/workflow/distribution/submit_buttons.h"
#include "forms/workflow/manager/workflow_info.h"
#include "forms/workflow/state/workflow_metadata.h"
#include "forms/workflow/workflow_manager.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <ranges>

namespace {

// Raises a host error instead of returning null, so callers either run inside tryHost or let the
// error pass on to their own caller.
DocFormState& stateOf(PDDoc document)
{
    DocFormState* state = GetFormWorkFlowMgr()->getDocStateForPDDoc(document);
    if (!state)
        raiseHostError(errUnreadableDoc);
    return *state;
}

CAS::Text aboutFile(std::int32_t message, const CAS::Path& path)
{
    CAS::Text text = MakeUIStringText(message);
    text.replaceCString("%1", GetFileName(path));
    return text;
}

// By which a response is known again.
CAS::Text submissionIdOf(const DocFormState& form)
{
    // The id also names the embedded file, which is how addForm notices a form that was added
    // before.
    const CAS::Text id = form.getWorkflowText("submissionId");
    if (!id.isEmpty())
        return id;
    constexpr std::int32_t changingPart = 1;
    std::uint8_t bytes[256];
    const std::int32_t length
        = PDModel.getDocId(form.getPDDoc(), changingPart, bytes, sizeof bytes);
    // Clamped to the buffer: a length of -1 becomes 0 and one of 300 becomes 256.
    return BytesToHexText({bytes, std::min<std::size_t>(std::max(length, 0), sizeof bytes)});
}

struct Response {
    Respondent respondent;
    CAS::Text id;
};

// Puts returned forms into one data set.
class Compilation {
public:
    explicit Compilation(PDDoc dataSet)
        : dataSet_(dataSet)
        , fields_(CollectFieldValues(dataSet))
    {
    }

    // The person is told why a form can't be added.
    void add(const CAS::Path& path)
    {
        PDDoc form = nullptr;
        // Set up before the form is opened, so that it is closed on every way out, even when
        // stateOf or addForm raises. The inner tryHost keeps an error in closing from leaving the
        // cleanup.
        const AtEnd close{[&] {
            if (form)
                tryHost([&] { PDModel.closeDoc(form); });
        }};
        const std::int32_t error = tryHost([&] {
            const auto authorize = [](PDDoc locked) { return PeluView.authorizeDoc(locked); };
            form = PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true);
            // 0 means that the form was added or that the person declined it; neither needs an
            // alert.
            if (const std::int32_t refusal = addForm(stateOf(form), path))
                ShowAlertText(nullptr, aboutFile(refusal, path));
        });
        if (error)
            ShowErrorAlert(nullptr, aboutFile(IDS_COMPILEDATA_FAIL_OPEN_DATA, path), error);
    }

    // The workflow hears of responses once they are safe.
    void finish()
    {
        if (added_.empty())
            return;
        // If saving raises, nothing below runs, and the workflow never records a response that
        // isn't in the file.
        PDModel.saveDoc(dataSet_, 0, nullptr, nullptr);
        const CAS::Text workflowId = stateOf(dataSet_).getWorkflowText("workflowId");
        CAS::Time now;
        now.setToNow();
        for (const Response& response : added_)
            GetFormWorkFlowMgr()->recordResponse(workflowId, response.respondent.name,
                response.respondent.email, now.getRecord(), response.id);
    }

    std::size_t count() const { return added_.size(); }

private:
    // A message that names the file, or 0.
    std::int32_t addForm(DocFormState& form, const CAS::Path& path)
    {
        // A data set or an archive is itself made by the workflow and is no single response.
        const std::uint32_t state = form.getWorkflowState();
        if (state == WorkflowState::dataSet || state == WorkflowState::archive)
            return IDS_ERROR_CANNOT_ADD_DATASET;
        const FieldValues values = CollectFieldValues(form.getPDDoc());
        if (values.empty())
            return IDS_COMPILEDATA_INVALID_DATA;
        Response response{
            {form.getWorkflowText("respondentName"), form.getWorkflowText("respondent")},
            submissionIdOf(form)};
        const FormString name = FormStringFromText(response.id.handle());
        if (HasEmbeddedFile(dataSet_, name))
            return IDS_ERROR_DATA_ALREADY_IN_DATASET;
        // Asked only when the fields differ, and before anything is put into the data set. Every
        // answer but 1 leaves the form out without a further message, as that was the person's
        // choice.
        if (!hasSameFields(values)
            && AskYesNo(nullptr, aboutFile(IDS_ADDTODATASET_ALLOW_MISMATCHED_FORM, path), true)
                != 1)
            return 0;

        CAS::File file;
        file.open(path, fileOpenRead);
        const CosObj entry = PDModel.getEmbeddedFileCosObj(PDModel.newEmbeddedFile(
            PDModel.getCosDoc(dataSet_), file.handle(), "FlateDecode"_atom));
        // A copy, because the name made up for the row, the email or else the anonymous label,
        // must not reach the workflow's record of the response.
        Respondent shown = response.respondent;
        if (shown.name.isEmpty())
            shown.name = shown.email.isEmpty() ? MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)
                                               : shown.email;
        FillInRow(dataSet_, entry, shown, values);
        if (!PutEmbeddedFile(dataSet_, name, entry))
            return IDS_ADDTODATASET_FAILED_ADD_FILE;
        // Reached only after the file has been embedded, so count() and finish() deal with nothing
        // that was refused.
        added_.push_back(std::move(response));
        return 0;
    }

    bool hasSameFields(const FieldValues& values) const
    {
        // Compares names, number and order, not values: a form with one field more than the data
        // set doesn't match.
        return std::ranges::equal(std::views::keys(values), std::views::keys(fields_));
    }

    PDDoc dataSet_;
    // Read once at the start, so every form is measured against the same fields however many were
    // added before it.
    const FieldValues fields_;
    std::vector<Response> added_;
};

}

// Returns the open data set, which the caller then has to close, or null when there is no path or
// a step failed.
PDDoc BuildDataSetFile(DocFormState& form, CAS::Cab& distribution)
{
    const CAS::Path path = ParseRecordPath(distribution.getText("dataSetPath"));
    if (!path.hasPath())
        return nullptr;
    PDDoc dataSet = nullptr;
    const std::int32_t error = tryHost([&] {
        const SaveCopyParams params{.path = path.handle(), .fileSystem = path.fileSystem()};
        // Everything after this works on the saved copy, so the form's own document doesn't become
        // a data set.
        PDModel.saveDocWithParams(form.getPDDoc(), &params);
        dataSet = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
        // The copy still carries the form's workflow record, which has to go before the data set's
        // own is written.
        stateOf(dataSet).removeWorkflowRecord();
        RecordDataSetWorkflow(stateOf(dataSet), distribution);
        MakeDataSetTable(dataSet);
        constexpr std::uint16_t whole = 1;
        PDModel.saveDoc(dataSet, whole, path.handle(), path.fileSystem());
    });
    if (!error)
        return dataSet;
    // Removes the half-made file, closing it first if it was opened. A second tryHost keeps errors
    // in the cleanup from reaching the caller, who gets null either way.
    tryHost([&] {
        if (dataSet)
            PDModel.closeDoc(dataSet);
        CAS::Path{path}.removeFile();
    });
    return nullptr;
}

void AddReturnedFormsToDataSet(PDDoc dataSet, const std::vector<CAS::Path>& forms, const CAS::Text&)
{
    Compilation compilation{dataSet};
    {
        // The inner scope ends the progress display before finish() saves and the notice appears.
        Progress progress{static_cast<std::int32_t>(forms.size()), IDS_COMPILEDATA_PROCESSING_FILE};
        for (std::size_t i = 0; i < forms.size(); ++i) {
            progress.report(static_cast<std::int32_t>(i));
            compilation.add(forms[i]);
        }
    }
    compilation.finish();
    CAS::Text summary = MakeUIStringText(IDS_SHAREDWF_UPDATE_NEW_DATA);
    // Counts the forms that were added, not those handed in: with three files and one refused it
    // says 2.
    summary.replaceCString("%1", CAS::Text::fromBytes(std::to_string(compilation.count()).c_str()));
    ShowWorkflowNotice(stateOf(dataSet), summary);
}
