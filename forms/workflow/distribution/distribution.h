#pragma once

#include "forms/host/files/path.h"
#include "forms/workflow/doc_form_state.h"

// Sending a form out to be filled in.

bool CanDistributeForm(ViewDoc view);
void StartDistribution(ViewDoc view, bool showsTracker); // asks for all it needs

enum class DistributionStep { begin = 1, distribute = 2, chooseFile = 3 };
void ScheduleDistributionStep(DistributionStep step, ViewDoc view, bool showsTracker);

// Makes the copy that people get and the data set for their responses, and sends the copy. After
// false, of which the person was told, there is no new file and nothing has left.
bool DistributeForm(ViewDoc view, const CAS::Cab& settings, bool showsTracker);

// A free place beside the document's file.
CAS::Path DefaultDistributionPath(
    ViewDoc view, const CAS::Text& suffix, const char* extension = nullptr);

// Writes the note and the scripts into the copy.
void PrepareDistributedCopy(DocFormState& copy, CAS::Cab& settings);
// One of the scripts that run when the document opens.
void SetDocumentScript(DocFormState& state, const char* name, const CAS::Text& script);

enum class InvitationResult { sent = 0, nothingToSend = 1, failed = 9 };
// The settings are those of a distribution, or the record of its workflow.
InvitationResult SendInvitation(CAS::Cab& settings, const CAS::Path& copy);
