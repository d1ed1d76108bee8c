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

// Run a PDF text in an event "Exec" of the type "Doc", "External" or "Internal". False when the
// script refuses its event, or for the second when it fails. `out`, which may be null, gets the
// event's value unless that is empty: in the host's encoding or in UTF-16, for
// PeluSupport.freeMemory.
bool ExecuteDocScript(PDDoc document, const char* script, char** out, bool asDocEvent);
bool ExecuteInternalScript(PDDoc document, const char* script, char** out);

// The form gets the calculation order that is kept for the document, if any is.
void SaveCalcOrderBeforeSave(PDDoc document);

// The events of an XFA form around a submission. False when its scripts call it off.
bool RunXFAPreSubmit(PDDoc document, bool inWorkflow);
void RunXFAPostSubmit(PDDoc document, bool inWorkflow);

// Menu item "Set Field Calculation Order"
void CalcOrderCommand(void* clientData);
bool CalcOrderEnabled(void* clientData);

// The status of the signature in a field, as scripts get it: 3 valid, 4 valid with changes since,
// any other not valid or not known.
int ValidateSignature(PDDoc document, CPDField* field);
