#pragma once

#include "forms/document/workflow/manager/servers/async_store.h"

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
void ListenToServers();

// The submissions of a received form, by its record, to which no server has answered yet.
std::vector<TrackerNode> ListQueuedSubmissions(const CAS::Cab& record);

// What the viewer has found out about a response that was sent. True when that is final.
bool OnSubmissionStatus(const TrackerNodeInfo& info, const CAS::Text& recipientId);

// How many new responses each workflow has, written into the records.
void RefreshInitiatedCounts();
