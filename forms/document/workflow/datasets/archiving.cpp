/*
 * Moves responses out of a data set into an archive, a portfolio of the same kind.
 * StartArchiveResponses asks for the archive, creates it if need be, and hands both documents to a
 * ResponseArchiving, which works in small batches from an idle task so that the person can go on.
 * In each batch the archive is saved before anything is removed from the data set; a failure can
 * thus leave a response in both files, but not in neither. The object is held by the data set's
 * tracked part and ends itself through that. While the dialog is open, ValidateArchiveFile
 * compares a candidate with the data set in askingDataSet.
 */
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/host_process.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/progress.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

// For which an archive is being chosen.
DocFormState* askingDataSet = nullptr;

CAS::Text aboutFile(UIStringId id, const CAS::Text& name)
{
    CAS::Text message = MakeUIStringText(id);
    message.replaceCString("%1", NameInMessage(name));
    return message;
}

// The data set without its responses. When it can't be made, nothing has changed at the path.
PDDoc createArchive(DocFormState& dataSet, const CAS::Path& path)
{
    // Declared before `made`, so that when something raises, the document is closed before its
    // temporary file goes. All changes are made to this copy, and the chosen path is written only
    // by the last step.
    TempFilePath copy;
    if (path.isSame(GetPathOfDocument(dataSet.getPDDoc())))
        raiseHostError(errFileInUse);
    if (const std::int32_t error = copy.saveDoc(dataSet.getPDDoc(), GetFileName(path)))
        raiseHostError(error);
    FormFile made{copy.path()};
    const ScopedPermissionGrant grant{made.get(), permissionDocument, modifyOperation};
    Portfolio.removeNameTree(made.get(), "EmbeddedFiles"_atom);
    Cos.removeDictEntry(PDModel.getCollection(made.get()), "D"_atom);
    // The copy brings along what the data set remembers of removed responses and taken files. That
    // isn't true of the archive, which starts with neither.
    ForgetRemovedResponses(made.get());
    ForgetTakenFiles(made.get());
    DocFormState* state = GetOpenDocuments().getDocStateForDocument(made.get());
    if (!state)
        raiseHostError(errGeneral);
    // ValidateArchiveFile accepts a file by this state only; without it the archive couldn't be
    // chosen a second time.
    state->setWorkflowState(WorkflowState::archive);
    PDModel.saveDoc(made.get(), writeAnew, path.handle(), path.fileSystem());
    return made.release();
}

void recordArchiveFile(DocFormState& dataSet, const CAS::Path& archive)
{
    constexpr std::size_t mostArchives = 20;
    // Held from reading the list to committing it, so that a name which another holder of the lock
    // adds isn't lost.
    const WorkflowStoreLock lock;
    CAS::Cab history = GetArchiveHistory(dataSet);
    if (!history.handle())
        return;
    std::vector<CAS::Text> files;
    history.getTextList(files);
    const CAS::Text name = archive.getNameAsText(CAS::PathName::display);
    // An archive is named once, however many batches go into it: archiveBatch calls this after
    // each save.
    if (std::ranges::any_of(files, [&](const CAS::Text& file) { return file.compare(name) == 0; }))
        return;
    files.push_back(name);
    // With 20 names in the list, the 21st pushes out the first, which is the oldest. The list is
    // then written anew as a whole.
    if (files.size() > mostArchives)
        files.erase(files.begin());
    history.clear(true);
    history.putTextList(files);
    GetWorkflowStore().commitStore();
}

}

// Moves responses into an archive. It belongs to its data set, and ends with that.
class ResponseArchiving {
public:
    // The progress counts two steps for each response, one for copying and one for removing. The
    // size is taken from responses_, as the parameter has been moved from by then.
    ResponseArchiving(
        DocFormState& dataSet, PDDoc archive, bool isNew, std::vector<CAS::Text> responses)
        : dataSet_{dataSet}
        , archive_{archive}
        , isNew_{isNew}
        , responses_{std::move(responses)}
        , progress_{static_cast<std::int32_t>(2 * responses_.size()), IDS_SHAREDWF_ARCHIVING}
    {
        scheduleBatch();
    }

private:
    void scheduleBatch()
    {
        constexpr std::int32_t aSecond = 60;
        task_.schedule(aSecond, [this] { archiveBatch(); });
    }

    void archiveBatch()
    {
        // Who closes the archive's window ends this.
        if (archive_.view() && !PeluView.findViewDoc(archive_.get()))
            return dataSet_.dataSet->archiving.reset();
        constexpr std::size_t batchSize = 3;
        // Seven responses make batches of 3, 3 and 1. `next_` is the first response that hasn't
        // been tried yet.
        const std::size_t end = std::min(next_ + batchSize, responses_.size());
        const std::int32_t error = tryHost([&] {
            // Other programs may be gathering, too.
            const DataSetLock archiveLock{archive_.get()}, lock{dataSet_.getPDDoc()};
            // Both documents take over what is new in their files before anything is changed here,
            // and under the locks, which last until both are saved. The result says how each is to
            // be saved below.
            const std::uint16_t howToSaveArchive = CatchUpWithFile(archive_.get());
            const std::uint16_t howToSave = CatchUpWithFile(dataSet_.getPDDoc());
            FollowSendersOfDataSet(dataSet_.getPDDoc(), dataSet_.getWorkflowText("workflowId"));
            std::vector<CAS::Text> copied;
            AddMissingColumns(archive_.get(), dataSet_.getPDDoc());
            for (std::size_t i = next_; i < end; ++i) {
                // A batch begins at twice next_, since the earlier ones took two steps for each
                // response. The second batch of three copies at steps 6, 7 and 8, and removes from
                // step 9, which is next_ + end.
                progress_.report(static_cast<std::int32_t>(next_ + i),
                    aboutFile(IDS_SHAREDWF_ARCHIVING, responses_[i]));
                // One that can't be copied doesn't end the batch. It isn't in `copied`, so it
                // stays in the data set and isn't counted.
                if (!tryHost([&] { copyIntoArchive(responses_[i]); }))
                    copied.push_back(responses_[i]);
            }
            // Only what is safe there may go here.
            PDModel.saveDoc(archive_.get(), howToSaveArchive, nullptr, nullptr);
            // Stays true if anything fails from here until the data set is saved; finish() then
            // tells that the responses weren't taken out.
            isInArchive_ = true;
            recordArchiveFile(dataSet_, GetPathOfDocument(archive_.get()));
            progress_.report(static_cast<std::int32_t>(next_ + end), IDS_SHAREDWF_UPDATING_DATASET);
            for (const CAS::Text& name : copied) {
                RememberRemovedAnswer(dataSet_.getPDDoc(), name);
                archived_
                    += RemoveEmbeddedFile(dataSet_.getPDDoc(), FormString::fromText(name.handle()));
            }
            PDModel.saveDoc(dataSet_.getPDDoc(), howToSave, nullptr, nullptr);
            isInArchive_ = false;
        });
        next_ = end;
        // Canceling is noticed only between batches, so it never leaves one half done. It isn't an
        // error: finish() reports the number archived so far.
        if (!error && next_ < responses_.size() && !CheckUserCancel())
            return scheduleBatch();
        finish(error);
    }

    void copyIntoArchive(const CAS::Text& name)
    {
        const PDFileSpec response = FindResponse(dataSet_.getPDDoc(), name);
        if (!PDModel.isEmbeddedFileValid(response))
            raiseHostError(errBadParameter);
        // It may have come there before the disk was full, or the program killed.
        const PDFileSpec archived = FindResponse(archive_.get(), name);
        // The same name with the same content counts as copied, and the caller removes it from the
        // data set. The same name with other content is another response, and gets a free name
        // below.
        if (PDModel.isEmbeddedFileValid(archived)
            && DigestResponse(archived).finish() == DigestResponse(response).finish())
            return;
        const CAS::Text free = GetFreeResponseName(archive_.get(), name);
        // With its data and its cells.
        const ScopedPermissionGrant grant{archive_.get(), permissionDocument, modifyOperation};
        const CosObj copy = Cos.copyObject(
            PDModel.getEmbeddedFileCosObj(response), PDModel.getCosDoc(archive_.get()), true);
        if (!PutEmbeddedFile(archive_.get(), FormString::fromText(free.handle()), copy))
            raiseHostError(errGeneral);
        PutRowsLast(archive_.get(), {free});
    }

    // On a full disk, the archive may have been made and no response got into it.
    static bool hasNoResponses(const CAS::Path& archive)
    {
        bool isEmpty = false;
        // When the archive can't be read, the answer is false, so that finish() doesn't delete a
        // file whose content isn't known.
        tryHost([&] {
            const FormFile file{
                PDModel.openDoc(archive.handle(), archive.fileSystem(), nullptr, true)};
            isEmpty = ListResponses(file.get()).empty();
        });
        return isEmpty;
    }

    void finish(std::int32_t error)
    {
        // Brings the marks of the latest answers up to date in both files. An error in it is
        // dropped, as the responses have been moved by then.
        if (!error)
            tryHost([&] {
                for (const PDDoc document : {archive_.get(), dataSet_.getPDDoc()}) {
                    // Saving would also write changes that the person hasn't saved himself, so
                    // such a document is left as it is.
                    if (HasUnsavedChanges(document))
                        continue;
                    const DataSetLock lock{document};
                    TakeOverNewerFile(document);
                    // The archive comes first in the loop, and learns here which later answers the
                    // data set has before its own are marked.
                    if (document == archive_.get())
                        RememberLaterAnswers(document, dataSet_.getPDDoc());
                    MarkLatestAnswers(document);
                    PDModel.saveDoc(document, writeAnew, nullptr, nullptr);
                }
            });
        tryHost([&] { DeleteRemovedFromServer(dataSet_); });
        DocFormState& dataSet = dataSet_;
        // Everything that the messages need is copied into locals, because the object is gone
        // after the reset below.
        const CAS::Path path = GetPathOfDocument(archive_.get());
        const CAS::Text name = GetFileName(path);
        const bool isOfNoUse = error && isNew_ && hasNoResponses(path);
        CAS::Text failure = aboutFile(IDS_DIST_FORM_FAIL_CREATE_DATA_SET, name);
        // Of five responses, say the first three are moved. If saving the archive fails in the
        // second batch, archived_ is 3 and the flag false, which gives the message about a part.
        // If saving the data set fails, the flag is true and wins over the count, since the last
        // batch is in both files.
        if (isInArchive_) {
            failure = MakeUIStringTextByKey("$$$/Dialogs/Archive/NotTakenOut");
            failure.replaceCString(
                "%1", NameInMessage(GetFileName(GetPathOfDocument(dataSet.getPDDoc()))));
        } else if (archived_ > 0) { // and are nowhere else
            failure = MakeUIStringTextByKey("$$$/Dialogs/Archive/Partly");
            failure.fillIn({CAS::Text::fromInt(archived_), NameInMessage(name)});
        }
        const CAS::Text message
            = aboutFile(IDS_SHAREDWF_ACRHIVE_DONE, CAS::Text::fromInt(archived_));
        dataSet.dataSet->archiving.reset(); // which is this
        // Only after the reset, which closes the archive: an open file might not be removable.
        // This concerns a new archive that got no response before the error.
        if (isOfNoUse)
            tryHost([&] { CAS::Path{path}.removeFile(); });
        if (error)
            ShowErrorAlert(dataSet.getViewDoc(), failure, error);
        else
            dataSet.messageBar.showNotice(message, "QV_Form_Lg_N.png");
    }

    DocFormState& dataSet_;
    // Owns the archive from the start of the work, and closes it when the object ends.
    const FormFile archive_;
    const bool isNew_;
    const std::vector<CAS::Text> responses_;
    // Has to come after responses_, from whose size it is initialized: members are initialized in
    // the order of their declaration.
    Progress progress_;
    std::size_t next_ = 0;
    std::int32_t archived_ = 0;
    bool isInArchive_ = false; // what still is in the data set, too
    // Its callback holds `this`. Being the last member, it is destroyed first, before anything
    // that a batch uses.
    IdleTask task_;
};

namespace {

// False when the person doesn't want an archive of another form.
bool acceptsArchive(const DocFormState& archive, const DocFormState& dataSet)
{
    constexpr int ok = 1;
    const CAS::Text itsWorkflow = archive.getWorkflowText("workflowId");
    const CAS::Text ownWorkflow = dataSet.getWorkflowText("workflowId");
    const bool bothKnown = !itsWorkflow.isEmpty() && !ownWorkflow.isEmpty();
    // The ids decide only if both files have one. If either is empty, the columns have to be the
    // same, and the question that follows speaks of fields instead of the workflow.
    if (bothKnown ? itsWorkflow.compare(ownWorkflow) == 0
                  : GetColumnSubtypes(archive.getPDDoc()) == GetColumnSubtypes(dataSet.getPDDoc()))
        return true;
    return AskWithTwoButtonsByCode(dataSet.getViewDoc(),
               bothKnown ? IDS_SHAREDWF_ARCHIVE_DIFF_FORM_WF
                         : IDS_SHAREDWF_ARCHIVE_DIFF_FORM_FIELDS,
               IDS_OK_BUTTON, IDS_CANCEL_BUTTON, questionIcon)
        == ok;
}

}

// Paths that name no response are dropped. Nothing happens without a window, or while an earlier
// archiving of this data set is still running.
void StartArchiveResponses(DocFormState& dataSet, const std::vector<CAS::Path>& responses)
{
    std::vector<CAS::Text> names;
    for (const CAS::Path& path : responses)
        if (CAS::Text name = ResponseNameOfPath(path); !name.isEmpty())
            names.push_back(std::move(name));
    const ViewDoc view = dataSet.getViewDoc();
    if (names.empty() || !view || !dataSet.dataSet || dataSet.dataSet->archiving)
        return;
    // Set only while the dialog runs, since ValidateArchiveFile gets just a path and has no other
    // way to know the data set.
    askingDataSet = &dataSet;
    const DataSetChoice choice = RunArchiveDialog(view);
    askingDataSet = nullptr;
    if (!choice.path.hasPath())
        return;
    // The dialog passes on an existing archive already opened; null means that it has to be made.
    // The same null later tells ResponseArchiving that the archive is new, and may be deleted if
    // it stays empty.
    PDDoc archive = choice.document;
    const std::int32_t error = tryHost([&] {
        if (!archive)
            archive = createArchive(dataSet, choice.path);
    });
    if (!error)
        dataSet.dataSet->archiving = std::make_shared<ResponseArchiving>(
            dataSet, archive, !choice.document, std::move(names));
    else
        ShowErrorAlert(view,
            aboutFile(
                IDS_DIST_FORM_FAIL_CREATE_DATA_SET, choice.path.getNameAsText(CAS::PathName::text)),
            error);
}

// The lists of all workflows are in the one global record, each under its own key: the id "42"
// gives "arHist_42". Without an id the cabinet has no handle, which callers have to check.
CAS::Cab GetArchiveHistory(DocFormState& state)
{
    const std::string workflowId = state.getWorkflowText("workflowId").utf8();
    CAS::Cab global = workflowId.empty() ? CAS::Cab{} : GetWorkflowStore().getGlobalRecord();
    return global.handle() ? GetOrCreateCab(global, "arHist_" + workflowId) : CAS::Cab{};
}

bool ValidateArchiveFile(const CAS::Path& path, PDDoc* opened)
{
    // A path where no file is yet will do, as the archive is made there later. `opened` isn't
    // touched then.
    if (!path.isFile())
        return true;
    bool isUsable = false;
    const std::int32_t error = tryHost([&] {
        FormFile file{path};
        const DocFormState* archive = GetOpenDocuments().getDocStateForDocument(file.get());
        if (!archive || archive->getWorkflowState() != WorkflowState::archive) {
            ShowAlertText(
                nullptr, aboutFile(IDS_ERROR_DATASET_NOT_ARCHIVE_FILE, GetFileName(path)));
            return;
        }
        // Outside of StartArchiveResponses there is no data set to compare with, and the file
        // isn't accepted.
        isUsable = askingDataSet && acceptsArchive(*archive, *askingDataSet);
        // Only a usable file that the caller wants is released to him; in the other cases `file`
        // closes it at the end of this block.
        if (isUsable && opened)
            *opened = file.release();
    });
    if (error)
        ShowErrorAlert(
            nullptr, aboutFile(IDS_ERROR_DATASET_NOT_ARCHIVE_FILE, GetFileName(path)), error);
    return isUsable;
}
