#include "forms/scripts/builtin/date_formats.h"
#include "forms/scripts/doc_script_state.h"
#include "forms/scripts/event_object.h"
#include "forms/scripts/field_scripts.h"
#include "pellumo/api/eshft.h"

// No script runs yet: values are taken and shown as they are, and nothing is calculated.

void RegisterFieldScriptListeners() { }
void ReleaseFieldScriptObjects() { }
void SetFormsReady(bool) { }
void RunCalculations(PDDoc, CPDField*) { }
bool RunFieldKeystrokeValidate(
    FormString&, const FieldScripts&, Atom, CPDField*, std::uint32_t, std::uint32_t)
{
    return true;
}
void SaveCalcOrderBeforeSave(PDDoc document)
{
    if (const DocScriptState* state = GetDocScriptState(document, false); state && state->calcOrder)
        WriteCalcOrder(document, *state->calcOrder);
}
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

// Events and fields have no members for scripts.

ScriptObject CreateEventObject(ScriptContext context)
{
    return ESHFT.newScopeObject(context, 0);
}
void SetEventTargetName(ScriptObject, const FormString&) { }
ScriptObject GetFieldObject(ScriptContext, CPDField*)
{
    return nullptr;
}
bool ParseFieldDateTime(CPDField&, const CAS::Text&, HostTimeRec&)
{
    return false;
}
bool ParseTimeText(const CAS::Text&, HostTimeRec&)
{
    return false;
}
CAS::Text FormatPDFDateByScript(const CAS::Text& date, const CAS::Text&)
{
    return date;
}
