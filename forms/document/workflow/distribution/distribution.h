#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/host/files/path.h"

#include <string_view>

// Sending a form out to be filled in.

bool CanDistributeForm(ViewDoc view);
void StartDistribution(ViewDoc view, bool showsTracker); // asks for all it needs

// Menu items
void DistributeFormCommand(void* clientData);
bool DistributeFormEnabled(void* clientData);

// From the pending documents, makes the copy that people get and the data set for their responses,
// and sends the copy. After false, of which the person was told, there is no new file and nothing
// has left.
bool DistributeForm(const CAS::Cab& settings, bool showsTracker);

// Writes the note and the scripts into the copy. The name is that of a submit button that was added
// for this distribution; it may be empty.
void PrepareDistributedCopy(
    DocFormState& copy, CAS::Cab& settings, const CAS::Text& addedSubmitButton);
// One of the scripts that run when the document opens; takes the place of a namesake.
void SetDocumentScript(PDDoc document, std::string_view name, const CAS::Text& script);
// The one that a copy has for viewers that don't know how to return it. Whoever returns it may have
// written anything there.
inline constexpr std::string_view returnScript = "FormsWorkflowScript"; // of the document
void RemoveReturnScript(PDDoc returned);

enum class InvitationResult { sent = 0, nothingToSend = 1, failed = 9 };
// The settings are those of a distribution, or the record of its workflow. The copy is the form,
// for those who get it as an attachment.
InvitationResult SendInvitation(CAS::Cab& settings, const CAS::Path& copy);
