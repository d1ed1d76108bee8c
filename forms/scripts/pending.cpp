#include "forms/scripts/events/xfa_events.h"
#include "forms/scripts/field_scripts.h"

// No document has an XFA form yet, nothing is tracked, and nothing checks signatures.

void FireXFASignatureChange(piDocumentContext&, CPDField&) { }
bool InstallFormWorkflowObject(ScriptContext)
{
    return false;
}
int ValidateSignature(PDDoc, CPDField*)
{
    return 1; // not known
}
