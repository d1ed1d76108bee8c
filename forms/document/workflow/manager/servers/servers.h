#pragma once

#include "forms/host/values/text.h"

#include <cstdint>

class DocFormState;

// Workflows whose responses come by way of a server.

// Stores there what others need to collect the responses, too. The address; empty when that fails.
CAS::Text PublishWorkflowInfo(const CAS::Text& workflowId);

// While a window shows the data set, new responses are added to it, now and every half an hour.
void ConnectOpenDataSet(DocFormState& dataSet);
void RefreshDataSet(DocFormState& dataSet, bool tellsOfNothingNew);
void ScheduleDataSetUpdate(DocFormState& dataSet, std::int32_t delay);

// One that was taken out of the data set goes from the server too, or it would come again.
void RemoveResponseFromServer(const DocFormState& dataSet, const CAS::Text& name);

// Adds everything that is on the server to the data set, before the workflow ends there. False,
// after an alert, when something would be lost.
bool CollectLastResponses(const CAS::Text& workflowId);
// Ends it there; responses that the person has sent still leave. False when its folder stays; it is
// then collected from as before, unless it is to be forgotten anyway.
bool EndWorkflowOnServer(const CAS::Text& workflowId, bool forgetsAnyway);
