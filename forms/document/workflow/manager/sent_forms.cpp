#include "forms/document/workflow/manager/sent_forms.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_additions.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/store/store_files.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <set>

CAS::Path PlaceOfSentForm(const CAS::Text& workflowId)
{
    constexpr std::int32_t ofUser = 0, dataFolder = 0;
    CAS::Path place;
    if (place.fromHostFolder(ofUser, dataFolder, true) != 0)
        return {};
    place.appendNameString("SentForms");
    if (!place.isFolder() && !place.createFolder(true))
        return {};
    place.appendNameString(EncodeStoreKey(workflowId.utf8()) + ".pdf");
    return place;
}

void KeepSentForm(const CAS::Text& workflowId, const CAS::Path& form)
{
    if (const CAS::Path place = PlaceOfSentForm(workflowId);
        place.hasPath() && !CopyFileTo(form, place))
        ForgetSentForm(workflowId);
}

namespace {

PDDoc openForm(const CAS::Path& path)
{
    return PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
}

MendedForm compareForms(const CAS::Path& sentForm, const CAS::Path& ownForm)
{
    const FormFile sent{openForm(sentForm)}, own{openForm(ownForm)};
    DocFormState* const before = GetOpenDocuments().getDocStateForDocument(sent.get());
    DocFormState* const now = GetOpenDocuments().getDocStateForDocument(own.get());
    if (!before || !now)
        return MendedForm::none;
    if (before->getWorkflowText("workflowId").compare(now->getWorkflowText("workflowId")) != 0)
        return MendedForm::replaced;
    LoadFormWithoutWindow(sent.get());
    LoadFormWithoutWindow(own.get());
    const bool isBlank = now->getWorkflowState() == WorkflowState::distributedForm
        && now->getWorkflowText("submissionId").isEmpty()
        && !HasFilledFields(own.get(), sent.get());
    // Scripts may have shown or hidden fields for those who have answered.
    const auto digest = isBlank ? DigestBlankForm : DigestVersion;
    if (digest(sent.get()) == digest(own.get()))
        return MendedForm::none;
    const auto areSame
        = [](const CAS::Text& one, const CAS::Text& other) { return one.compare(other) == 0; };
    return isBlank && now->canFillIn() && !HasSignedField(own.get())
            && DigestComments(sent.get()) == DigestComments(own.get())
            && std::ranges::equal(
                CollectDataNames(sent.get()), CollectDataNames(own.get()), areSame)
            && !LacksCalculationsOf(sent.get(), own.get())
        ? MendedForm::goesOut
        : MendedForm::staysBehind;
}

// By which answers are known that other programs have left the identifier of the blank form.
void noteBlankForm(const CAS::Text& workflowId, PDDoc form)
{
    const WorkflowStoreLock lock;
    CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return;
    CAS::Text ids = record.getText(mendedFormsInRecord);
    ids.append(GetIdOfCopy(form));
    ids.append(CAS::Text::fromChar(' '));
    record.putText(mendedFormsInRecord, ids);
    GetWorkflowStore().commitStore();
}

}

MendedForm KeepMendedForm(const CAS::Text& workflowId, const CAS::Path& own)
{
    const CAS::Path place = PlaceOfSentForm(workflowId);
    TempFilePath copy, mended;
    if (!place.hasPath() || !place.isFile() || !own.hasPath() || !own.isFile()
        || copy.createEmpty(GetFileName(own)) || !CopyFileTo(own, copy.path()))
        return MendedForm::none;
    MendedForm found = MendedForm::none;
    const std::int32_t error = tryHost([&] {
        found = compareForms(place, copy.path());
        if (found != MendedForm::goesOut)
            return;
        // Written anew, it has nothing of what he has removed. Opened anew, it has no traces of
        // scripts.
        const FormFile form{openForm(copy.path())};
        if (const std::int32_t failure = mended.saveDoc(form.get(), GetFileName(own)))
            raiseHostError(failure);
        const FormFile written{openForm(mended.path())};
        noteBlankForm(workflowId, written.get());
        KeepSentForm(workflowId, mended.path());
    });
    return found == MendedForm::goesOut && error ? MendedForm::staysBehind : found;
}

namespace {

constexpr const char* originalPath = "originalPath";
constexpr const char* originalVersion = "originalVersion";

std::string versionOf(const CAS::Path& path)
{
    const FormFile form{openForm(path)};
    LoadFormWithoutWindow(form.get());
    return DigestVersion(form.get());
}

}

void NoteOriginal(const CAS::Text& workflowId, const CAS::Path& original)
{
    tryHost([&] {
        const CAS::Text version = CAS::Text::fromUTF8(versionOf(original));
        const WorkflowStoreLock lock;
        CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        record.putText(originalPath, MakeRecordPath(original));
        record.putText(originalVersion, version);
        GetWorkflowStore().commitStore();
    });
}

CAS::Path FindMendedOriginal(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Path original
        = record.handle() ? ParseRecordPath(record.getText(originalPath)) : CAS::Path{};
    bool isMended = false;
    if (original.hasPath() && original.isFile())
        tryHost([&] {
            const std::string version = versionOf(original);
            isMended = version != record.getText(originalVersion).utf8()
                && version != versionOf(PlaceOfSentForm(workflowId));
        });
    return isMended ? original : CAS::Path{};
}

void ForgetSentForm(const CAS::Text& workflowId)
{
    if (CAS::Path place = PlaceOfSentForm(workflowId); place.hasPath() && place.isFile())
        tryHost([&] { place.removeFile(); });
}
