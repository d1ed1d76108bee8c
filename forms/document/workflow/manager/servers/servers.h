#pragma once

#include "forms/host/values/cab.h"

#include <cstdint>

class DocFormState;

namespace CAS {
class File;
}

// Workflows whose responses come by way of a server.

void AttachWorkflowStores(); // once, until the records are read anew
void RefreshWorkflowStores(); // asks all servers for new responses

// Puts the form on the server that the distribution names, and notes there where. False after an
// alert.
bool ConnectServerWorkflow(CAS::Cab& distribution);
// Leaves the data of a received form to the viewer, which sends it there when it can.
bool QueueSubmission(const CAS::Text& workflowId, CAS::File& data, const CAS::Text& url);
// An answer that is sent again while it waits here, or since it was refused, leaves once: the id
// that it has. Empty for a new one, as everything is that follows one which has left.
CAS::Text FindUnsentSubmission(const CAS::Text& workflowId, const CAS::Text& answer);
// Says what the submission that was queued last holds, by which it is known again.
void NoteSubmittedAnswer(
    const CAS::Text& workflowId, const CAS::Text& answer, const CAS::Text& submissionId);
// Before the person saves what he has made of a form that somebody else has sent and passed on:
// that isn't the other one's answer.
void ForgetSubmissionOfOthers(DocFormState& form);
// Asks a collection's server for new responses; what a received form has left to send is sent.
// False where no server can be asked.
bool RefreshWorkflow(const CAS::Text& workflowId);
// Hears what has become of answers that earlier runs have left, whatever document is open.
void ListenToServers();

// Stores there what others need to collect the responses, too. The address; empty when that fails.
CAS::Text PublishWorkflowInfo(const CAS::Text& workflowId);

// While a window shows the data set, new responses are added to it, now and every half an hour.
void ConnectOpenDataSet(DocFormState& dataSet);
// Asks whether a data set that came from elsewhere is to collect here, too; with `asksAgain` also a
// person who doesn't want to hear that question any more. False for one that has nowhere to collect
// from, or is known here.
bool OfferToConnect(DocFormState& dataSet, bool asksAgain);
void RefreshDataSet(DocFormState& dataSet, bool tellsOfNothingNew);
void ScheduleDataSetUpdate(DocFormState& dataSet, std::int32_t delay);

// Those that were taken out of the data set go from the server too.
void DeleteRemovedFromServer(const DocFormState& dataSet);

// False when it could not be ended on its server. The record may stay.
bool RemoveWorkflow(const CAS::Text& workflowId, bool deleteRecord);
// Adds what has come on the server to the data set, as when that is opened. False when it can't.
bool CollectNewResponses(const CAS::Text& workflowId);
// Ends a collection, after everything that is on the server was added to the data set. False, after
// an alert, when that can't be; then it goes on as before.
bool CloseOnlineServiceWorkflow(const CAS::Text& workflowId);
// The same, and then the tracker forgets it. Where its server or its data set has gone, the person
// may want that all the same.
bool RemoveCollection(const CAS::Text& workflowId);
void FollowEndOfWorkflow(const CAS::Text& workflowId); // that somebody else has ended
// Who has ended it may find its folder again, and go on. False where that was the person himself.
bool FollowResumedWorkflow(const CAS::Text& workflowId);
