#pragma once

#include "pellumo/api/types.h"

class CPDField;
class FormString;
struct FieldScripts;

namespace CAS {
class Text;
}

// What scripts have to say about fields: they listen to the forms notifications of a value that is
// typed, committed or shown, and calculate fields from others.

void RegisterFieldScriptListeners();
void ReleaseFieldScriptObjects();
void ExportScriptEntries();

// Switches all calculations off, or on again, which calculates at once.
void ToggleAppCalculation();

// Runs the Keystroke script as at a commit, or for any other trigger the Validate script. Its
// verdict. The field may be null.
bool RunFieldCommitValidate(
    FormString value, const FieldScripts& scripts, Atom trigger, CPDField* field);

// As ExecuteDocScript, for an event of the type "Internal". False also when the script fails.
bool ExecuteInternalScript(PDDoc document, const char* script, char** out);

// The form gets the calculation order that is kept for the document, if any is.
void SaveCalcOrderBeforeSave(PDDoc document);

// The events of an XFA form around a submission. False when its scripts call it off.
bool RunXFAPreSubmit(PDDoc document, bool inWorkflow);
void RunXFAPostSubmit(PDDoc document, bool inWorkflow);

// Menu item "Set Field Calculation Order"
void CalcOrderCommand(void* clientData);
bool CalcOrderEnabled(void* clientData);
