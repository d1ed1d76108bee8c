/*
 * Finds the file of the form to which the data of an open document belong. For a kept response it
 * tries the form on record for the response's own workflow, then the one on record for its data
 * set, then blank forms beside the data set's file. Other documents lead to their own file. An
 * empty path means that nothing was found.
 */
#include "forms/fields/above/form_for_data.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_additions.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

namespace {

CAS::Path pathOfSentForm(const DocFormState& ofWorkflow)
{
    const CAS::Cab record
        = GetWorkflowStore().findWorkflowRecord(ofWorkflow.getWorkflowText("workflowId"));
    const CAS::Path form
        = record.handle() ? ParseRecordPath(record.getText("formFilePath")) : CAS::Path{};
    // A record may outlast its file. Callers therefore need to test only hasPath().
    return form.hasPath() && form.isFile() ? form : CAS::Path{};
}

bool isOfVersion(PDDoc answer, const CAS::Path& path)
{
    // Stays false when the form can't be opened, so such a form counts as another version.
    bool isSame = false;
    tryHost([&] {
        const FormFile form{PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
        isSame = form.get() && DigestVersion(form.get()) == DigestVersion(answer);
    });
    return isSame;
}

bool isBlankFormOf(PDDoc answer, const CAS::Path& path)
{
    bool isBlank = false;
    tryHost([&] {
        const FormFile form{PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
        const auto idOf
            = [](PDDoc document) { return GetDocIdBytes(document, DocIdPart::permanent); };
        // Comparing identifiers first spares most files the loading and digesting below.
        if (!form.get() || idOf(form.get()) != idOf(answer))
            return;
        LoadFormWithoutWindow(form.get());
        isBlank
            = DigestVersion(form.get()) == DigestVersion(answer) && !HasFilledFields(form.get());
    });
    return isBlank;
}

// Of an answer to last year's form, say, which never went out for a collection. Beside it, there
// may be those that people have filled in.
CAS::Path findFormBeside(const CAS::Path& dataSet, PDDoc answer)
{
    // The first that fits is taken; the data set itself isn't in the list.
    for (const CAS::Path& file : ListPDFsBeside(dataSet))
        if (isBlankFormOf(answer, file))
            return file;
    return {};
}

}

CAS::Path FindFormForData(PDDoc document)
{
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    const PDDoc dataSet = CoreTool.getParentDocument(document);
    if (state && state->getWorkflowState() == WorkflowState::keptResponse) {
        // This one is taken without comparing versions, unlike that of the data set below.
        if (const CAS::Path form = pathOfSentForm(*state); form.hasPath())
            return form;
        // Somebody may have filled in the file from which the form was distributed.
        if (const DocFormState* const gathering
            = GetOpenDocuments().getDocStateForDocument(dataSet)) {
            const CAS::Path form = pathOfSentForm(*gathering);
            // May be empty: a response whose data set is known doesn't fall back on its own file.
            return form.hasPath() && isOfVersion(document, form)
                ? form
                : findFormBeside(GetPathOfDocument(dataSet), document);
        }
    }
    // Kept responses get here, too, when their data set has no state.
    CAS::Path path;
    if (const HostFile file = PDModel.getDocFile(document))
        path.fromFile(file);
    return path;
}
