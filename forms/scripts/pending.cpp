#include "forms/scripts/doc_script_state.h"
#include "forms/scripts/event_object.h"
#include "forms/scripts/events/field_guards.h"
#include "forms/scripts/field_scripts.h"
#include "pellumo/api/eshft.h"

// No script runs yet: values are taken and shown as they are, and nothing is calculated.

void RegisterFieldScriptListeners() { }
void ReleaseFieldScriptObjects() { }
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
bool CanScriptChangeField(ScriptObject)
{
    return false;
}
bool CanScriptSetFieldValue(CPDField*, ScriptObject)
{
    return false;
}
std::int32_t AppendTerminalFieldObjects(
    ScriptContext, ScriptObject, CPDField*, ScriptObject, std::int32_t)
{
    return -1;
}
bool RunXFAPreSubmit(PDDoc, bool)
{
    return true;
}
void RunXFAPostSubmit(PDDoc, bool) { }
