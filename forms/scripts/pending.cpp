#include "forms/scripts/events/xfa_events.h"
#include "forms/scripts/field_scripts.h"

// Nothing is tracked, and nothing checks signatures.

bool InstallFormWorkflowObject(ScriptContext)
{
    return false;
}
int ValidateSignature(PDDoc, CPDField*)
{
    return 1; // not known
}
