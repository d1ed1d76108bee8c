#include "forms/document/workflow/datasets/newer_file.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/embedded_files.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <optional>

namespace {

bool isTakingOver = false;

}

bool IsTakingOverNewerFile()
{
    return isTakingOver;
}

bool TakeOverNewerFile(PDDoc dataSet, const std::vector<CAS::Text>& addedHere)
{
    const CAS::Path path = GetPathOfDocument(dataSet);
    std::optional<FormFile> file;
    const auto idOf = [](PDDoc document) { return GetDocIdBytes(document, DocIdPart::changing); };
    if (tryHost(
            [&] { file.emplace(PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)); })
        || !file->get() || idOf(file->get()) == idOf(dataSet))
        return false;
    const auto isAddedHere = [&](const CAS::Text& name) {
        return std::ranges::any_of(
            addedHere, [&](const CAS::Text& added) { return added.compare(name) == 0; });
    };
    isTakingOver = true;
    const AtEnd end{[] { isTakingOver = false; }};
    const ScopedPermissionGrant grant{dataSet, permissionDocument, modifyOperation};
    AddMissingColumns(dataSet, file->get());
    for (const CAS::Text& name : ListResponses(dataSet))
        if (!isAddedHere(name) && !PDModel.isEmbeddedFileValid(FindResponse(file->get(), name)))
            RemoveEmbeddedFile(dataSet, FormString::fromText(name.handle()));
    for (const CAS::Text& name : ListResponses(file->get())) {
        if (isAddedHere(name))
            continue;
        const CosObj copy
            = Cos.copyObject(PDModel.getEmbeddedFileCosObj(FindResponse(file->get(), name)),
                PDModel.getCosDoc(dataSet), true);
        if (!PutEmbeddedFile(dataSet, FormString::fromText(name.handle()), copy))
            raiseHostError(errGeneral);
    }
    return true;
}
