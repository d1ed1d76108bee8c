#include "forms/scripts/field_scripts.h"

// No script runs yet: values are taken and shown as they are, and nothing is calculated.

void RegisterFieldScriptListeners() { }
void ReleaseFieldScriptObjects() { }
void SetFormsReady(bool) { }
void RunCalculations(PDDoc, CPDField*) { }
void CalcOrderCommand(void*) { }
bool CalcOrderEnabled(void*)
{
    return false;
}
bool IsDocPropertyTrue(PDDoc, const char*)
{
    return false;
}
int ValidateSignature(PDDoc, CPDField*)
{
    return 1; // not known
}
