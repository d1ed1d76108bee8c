/*
 * Keeps the pending form and copy in one record for the whole program. Setting a new pair or
 * releasing the current one first closes the old copy and removes its folder.
 */
#include "forms/document/workflow/manager/form_and_copy.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/files/temp_files.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <utility>

namespace {

struct PendingDocs {
    PDDoc form = nullptr;
    PDDoc copy = nullptr;
    // Remembered from the start: the person may save the copy elsewhere.
    CAS::Path folder;
    bool isCleared = false;
} pendingDocs;

void closeDocument(PDDoc document)
{
    // A document with a view is closed through it, any other directly. A failure stays inside
    // tryHost, so releaseCopy still goes on to remove the folder.
    tryHost([&] {
        if (const ViewDoc view = PeluView.findViewDoc(document))
            PeluView.closeViewDoc(view, true);
        else
            PDModel.closeDoc(document);
    });
}

void releaseCopy()
{
    if (!pendingDocs.copy)
        return;
    // The document is closed before its folder goes, as its file lies in there. Each field is
    // emptied before the call that uses its old value.
    closeDocument(std::exchange(pendingDocs.copy, nullptr));
    RemoveFolderTree(std::exchange(pendingDocs.folder, {}));
}

}

void SetPendingWorkflowDocs(PDDoc form, PDDoc copy, bool isCleared)
{
    // Has to come before the record is overwritten, or the old copy and its folder could no longer
    // be found.
    releaseCopy();
    CAS::Path file;
    file.fromFile(PDModel.getDocFile(copy));
    pendingDocs = {form, copy, file.parent(), isCleared};
}

PDDoc GetPendingForm()
{
    return pendingDocs.form;
}

PDDoc GetPendingCopy()
{
    return pendingDocs.copy;
}

bool IsPendingCopyCleared()
{
    return pendingDocs.isCleared;
}

void ReleasePendingWorkflowDocs(bool closeForm)
{
    releaseCopy();
    if (const PDDoc form = std::exchange(pendingDocs.form, nullptr))
        if (closeForm || !PeluView.findViewDoc(form))
            closeDocument(form);
}
