#pragma once

#include "forms/document/workflow/manager/workflow_info.h"
#include "pellumo/api/soap.h"

#include <vector>

// How often a received form was returned, in its record: an entry for each time, under the number
// of the viewer's node for what is sent.

std::vector<TrackerNode> ListSubmissions(const CAS::Cab& record); // the last one is the newest
CWorkflowInfo::CSubmissionInfo::Status GetSubmissionStatus(
    const CAS::Cab& record, TrackerNode file);
void PutSubmissionStatus(
    CAS::Cab& record, TrackerNode file, CWorkflowInfo::CSubmissionInfo::Status status);
// Whether some haven't reached their server. They outlive the record: it finds them again when the
// form is opened, and gets a new one.
bool HasUnsentAnswers(const CAS::Cab& record);
bool HasRefusedAnswers(const CAS::Cab& record); // which the person can send again
void AdoptSubmissions(CAS::Cab& record, const CAS::Text& recipientId);
