#include "forms/document/workflow/datasets/newer_file.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <memory>

namespace {

bool isTakingOver = false;

void takeOver(PDDoc dataSet, PDDoc newer, const std::vector<CAS::Text>& addedHere)
{
    const auto isAddedHere = [&](const CAS::Text& name) {
        return std::ranges::any_of(
            addedHere, [&](const CAS::Text& added) { return added.compare(name) == 0; });
    };
    isTakingOver = true;
    const AtEnd end{[] { isTakingOver = false; }};
    const ScopedPermissionGrant grant{dataSet, permissionDocument, modifyOperation};
    AddMissingColumns(dataSet, newer);
    AddRemovedResponses(dataSet, newer);
    CopyTakenFiles(dataSet, newer);
    for (const CAS::Text& name : ListResponses(dataSet))
        if (!isAddedHere(name) && !PDModel.isEmbeddedFileValid(FindResponse(newer, name)))
            RemoveEmbeddedFile(dataSet, FormString::fromText(name.handle()));
    for (const CAS::Text& name : ListResponses(newer)) {
        if (isAddedHere(name))
            continue;
        const CosObj copy = Cos.copyObject(PDModel.getEmbeddedFileCosObj(FindResponse(newer, name)),
            PDModel.getCosDoc(dataSet), true);
        if (!PutEmbeddedFile(dataSet, FormString::fromText(name.handle()), copy))
            raiseHostError(errGeneral);
    }
}

// Null when the file is as it was read here.
std::unique_ptr<FormFile> openNewerFile(PDDoc dataSet)
{
    const CAS::Path path = GetPathOfDocument(dataSet);
    std::unique_ptr<FormFile> file;
    const auto idOf = [](PDDoc document) { return GetDocIdBytes(document, DocIdPart::changing); };
    const std::int32_t error = tryHost([&] {
        file = std::make_unique<FormFile>(
            PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true));
    });
    return !error && file->get() && idOf(file->get()) != idOf(dataSet) ? std::move(file) : nullptr;
}

}

DataSetLock::DataSetLock(PDDoc dataSet)
    : file_{GetPathOfDocument(dataSet).getNameAsText(CAS::PathName::posix).utf8()}
{
    if (!file_)
        raiseHostError(errFileInUse);
}

bool IsTakingOverNewerFile()
{
    return isTakingOver;
}

bool TakeOverNewerFile(PDDoc dataSet, const std::vector<CAS::Text>& addedHere)
{
    const std::unique_ptr<FormFile> newer = openNewerFile(dataSet);
    if (newer)
        takeOver(dataSet, newer->get(), addedHere);
    return newer != nullptr;
}

bool TakeOverNewerFileWithArrived(PDDoc dataSet, std::vector<CAS::Text>& addedHere)
{
    const std::unique_ptr<FormFile> newer = openNewerFile(dataSet);
    if (!newer)
        return false;
    const std::set<std::string> removed = ListRemovedResponses(newer->get());
    std::erase_if(addedHere, [&](const CAS::Text& name) {
        return removed.contains(name.utf8())
            || PDModel.isEmbeddedFileValid(FindResponse(newer->get(), name));
    });
    takeOver(dataSet, newer->get(), addedHere);
    return true;
}

void FollowNewerFile(PDDoc dataSet)
{
    if (HasUnsavedChanges(dataSet))
        return;
    const DataSetLock lock{dataSet};
    if (TakeOverNewerFile(dataSet))
        PDModel.saveDoc(dataSet, writeAnew, nullptr, nullptr);
}
