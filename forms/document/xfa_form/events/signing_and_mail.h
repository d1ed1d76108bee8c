#pragma once

#include "pellumo/api/types.h"

class CPDField;
class piDocumentContext;

// What the host tells while it signs or mails a document: its form has events for both, whose
// scripts may call them off.
void ListenToSigningAndMail();

// Mailing the document of the front window. False keeps it here.
std::int32_t OnWillEmail(void*);
std::int32_t OnDidEmail(void*);

void OnDocumentPermissionsChanged(PDDoc document, void*);

// Fires "change" on the node of a signature field, if it has one.
void FireXFASignatureChange(piDocumentContext& context, CPDField& field);
