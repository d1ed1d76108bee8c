#pragma once

#include "forms/host/values/cab.h"
#include "forms/util/files/temp_files.h"

// What the person does with a workflow, from the tracker. False when he was told why not, or when
// the workflow exists no more.

// Letters

bool SendReminder(const CAS::Text& workflowId, bool toEveryone);
bool EmailInitiator(const CAS::Text& workflowId);
bool InviteRecipients(const CAS::Text& workflowId);
// Hands a letter to the host's mail service. False after an alert: the message with the reason in
// the place of "%1".
bool SendLetter(const CAS::Cab& letter, std::int32_t failureMessage);
// Whether the workflow goes on, or the person says that he writes to people all the same.
bool ConfirmLetter(const CAS::Text& workflowId);
// A blank copy of the workflow's form, for a letter. Where none is found, the person is asked for
// one; false when he gives up.
bool CopyFormForLetter(const CAS::Text& workflowId, TempFilePath& copy);

// Files

bool OpenWorkflowForm(const CAS::Text& workflowId);
enum class OpenResult { failed, opened, cancelled };
OpenResult OpenWorkflowDataSet(const CAS::Text& workflowId);
bool MoveWorkflowDataSet(const CAS::Text& workflowId);
bool ShowRespondentData(const CAS::Text& workflowId, const CAS::Text& email);

bool ConfirmWorkflowDeletion(const CAS::Text& workflowId, std::int32_t question);
