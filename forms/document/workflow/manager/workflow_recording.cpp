#include "forms/document/workflow/manager/invitees.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/document_opening.h"
#include "forms/document/workflow/workflow_manager.h"
#include "forms/util/files/file_names.h"
#include "forms/util/web/url_escape.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/workflow_names.h"

// What happens to workflows, written into their records.

namespace {

// Puts an entry for everybody into the responses. How many of them are the anonymous one.
std::int32_t addInvited(CAS::Cab& responses, const CAS::Text& invitees)
{
    std::int32_t anonymous = 0;
    for (const Invitee& invitee : ParseInvitees(invitees.utf8())) {
        anonymous += invitee.address.find(anonymousRespondent) != invitee.address.npos;
        CAS::Text name, address;
        name.setFromUTF8(invitee.name);
        address.setFromUTF8(invitee.address);
        // Who has answered already keeps his answers.
        const std::string key = RespondentKey(address);
        if (responses.getCab(key).handle())
            continue;
        CAS::Cab response = CAS::Cab::create();
        response.putText("name", name);
        response.putInt("numTotalResps", 0);
        responses.putCab(key, std::move(response));
    }
    return anonymous;
}

const char* driverOfType(std::int32_t type)
{
    return type == WorkflowType::server       ? WorkflowDriver::sharedFolder
        : type == WorkflowType::onlineService ? WorkflowDriver::onlineService
                                              : WorkflowDriver::email;
}

}

CAS::Cab CFormWorkFlowMgr::createInitiatedWorkflow(const CAS::Cab& distribution)
{
    const CAS::Text workflowId = distribution.getText("workflowId");
    CAS::Cab record = createWorkflowRecord(workflowId);
    if (!record.handle())
        return record;
    ASExtra.copyCabInto(record.handle(), distribution.handle());
    record.putInt("userRole", CWorkflowInfo::initiated);
    record.putText("sentDate", CurrentDateText());
    record.putText("lastUpdateDate", CurrentDateText());
    record.putInt("numResponses", 0);
    record.putInt("numNewResponses", 0);
    CAS::Text invitees = distribution.getText("invitees");
    if (distribution.getBool("allowAnonymous", false)) {
        invitees.append(CAS::Text::fromChar(';'));
        invitees.append(CAS::Text::fromBytes(anonymousRespondent));
    }
    CAS::Cab responses = CAS::Cab::create();
    record.putInt("numInvitees", addInvited(responses, invitees));
    record.putCab("responses", std::move(responses));
    countServerWorkflow(record.getText("workspaceURL"), 1);
    commitStore();
    notifyListeners(WorkflowEvent::added, &workflowId);
    return record;
}

void CFormWorkFlowMgr::addInvitees(const CAS::Text& workflowId, const CAS::Text& invitees)
{
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        if (!record.getCab("responses").handle())
            record.putCab("responses", CAS::Cab::create());
        CAS::Cab responses = record.getCab("responses");
        const std::int32_t added = addInvited(responses, invitees);
        record.putInt("numInvitees", record.getInt("numInvitees", 0) + added);
        commitStore();
    }
    notifyListeners(WorkflowEvent::changed, &workflowId);
}

void CFormWorkFlowMgr::noteReceivedFormOpened(ViewDoc view)
{
    const DocFormState* state = getDocStateForView(view);
    const CAS::Text workflowId = state ? state->getWorkflowText("workflowId") : CAS::Text{};
    if (!store_ || workflowId.isEmpty())
        return;
    CAS::Path file;
    file.fromFile(PDModel.getDocFile(state->getPDDoc()));
    const CAS::Text id = MakeRecipientWorkflowId(workflowId);
    bool isNew = false;
    {
        const WorkflowStoreLock lock;
        if (isOwnWorkflow(workflowId) && !PeluView.getBoolPref("AdhocForms", "AllowRcpWf", false))
            return;
        isNew = !findWorkflowRecord(id).handle();
        CAS::Cab record = createWorkflowRecord(id);
        if (isNew) {
            record.putText("workflowId", id);
            record.putInt("userRole", CWorkflowInfo::received);
            record.putText("receiveDate", CurrentDateText());
            record.putText("lastUpdateDate", CurrentDateText());
            CAS::Text name;
            const std::string fileName = GetFileName(file).utf8();
            name.setFromUTF8(UnescapeURL(fileName).value_or(fileName));
            record.putText("formFileName", name);
            record.putText("initiatorEmail", state->getWorkflowText("initiator"));
            record.putText("workspaceURL", state->getWorkflowText("destUrl"));
            record.putText("driver", CAS::Text::fromBytes(driverOfType(state->getWorkflowType())));
            record.putInt("distributionMethod", state->getWorkflowInt("distributionMethod"));
        }
        record.putText("lastFormOpenTime", CurrentDateText());
        if (file.hasPath() && !IsMailAttachmentPath(file))
            record.putText("formFilePath", MakeRecordPath(file));
        commitStore();
    }
    notifyListeners(isNew ? WorkflowEvent::added : WorkflowEvent::changed, &id);
}

void CFormWorkFlowMgr::recordResponse(const CAS::Text& workflowId, const CAS::Text& name,
    const CAS::Text& email, const HostTimeRec& time, const CAS::Text& dataKey)
{
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        if (!record.getCab("responses").handle())
            record.putCab("responses", CAS::Cab::create());
        CAS::Cab responses = record.getCab("responses");
        const std::string key = RespondentKey(email);
        if (!responses.getCab(key).handle())
            responses.putCab(key, CAS::Cab::create());
        CAS::Cab response = responses.getCab(key);
        response.putText("name", name);
        response.putText("lastRespTime", CAS::Text::fromBytes(CAS::Time{time}.toString().c_str()));
        response.putInt("numTotalResps", response.getInt("numTotalResps", 0) + 1);
        response.putText("dataKey", dataKey);
        record.putInt("numResponses", record.getInt("numResponses", 0) + 1);
        commitStore();
    }
    notifyListeners(WorkflowEvent::changed, &workflowId);
}
