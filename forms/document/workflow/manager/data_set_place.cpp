#include "forms/document/workflow/manager/data_set_place.h"

#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"

bool IsInWorkflow(PDDoc document, const CAS::Text& workflowId, std::uint32_t state)
{
    const DocFormState* known = GetOpenDocuments().getDocStateForDocument(document);
    return known && !workflowId.isEmpty() && known->getWorkflowState() == state
        && known->getWorkflowText("workflowId").compare(GetPlainWorkflowId(workflowId)) == 0;
}

CAS::Path FindDataSet(const CAS::Text& workflowId, const CAS::Cab& record)
{
    CAS::Path path = ParseRecordPath(record.getText("dataSetPath"));
    if (path.hasPath() && path.isFile()) {
        bool isOfOther = false;
        tryHost([&] {
            const FormFile file{path};
            isOfOther = !IsInWorkflow(file.get(), workflowId, WorkflowState::dataSet);
        });
        if (!isOfOther)
            return path;
    }
    const DocFormState* open
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
    path = {};
    if (open)
        path.fromFile(PDModel.getDocFile(open->getPDDoc()));
    return path;
}
