#pragma once

#include "forms/document/workflow/manager/servers/async_store.h"
#include "forms/document/workflow/manager/workflow_info.h"

#include <map>
#include <memory>
#include <string>

class DocFormState;

// The workflows of which something is on a server, by their ids. Who works with one holds it: it
// may be taken out meanwhile.
struct ServerStores {
    std::map<std::string, std::shared_ptr<CAsyncWFStore>> connected; // that the person has started
    std::multimap<std::string, std::shared_ptr<CAsyncWFStore>> queued; // that he has sent
    bool areAttached = false; // those of all records
};
ServerStores& GetServerStores();
// The store of a workflow that the person has started; null without one.
std::shared_ptr<CAsyncWFStore> FindServerStore(const CAS::Text& workflowId);
void ReleaseServerStores(); // nothing ends on the servers

// Tells what the viewer has found out about a response that was sent. It waits on while it is
// queued; one that was refused stays with the viewer, for the person may send it again.
CWorkflowInfo::CSubmissionInfo::Status OnSubmissionStatus(
    const TrackerNodeInfo& info, const CAS::Text& recipientId);

// Why the server has not given all responses.
void TellOfMissing(std::int32_t status, DocFormState* dataSet, CAsyncWFStore& store);

// How many new responses each workflow has, written into the records.
void RefreshInitiatedCounts();
