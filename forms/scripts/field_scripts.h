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

// Calculates every field of the document's calculation order. `changed` is what the calculations
// are told as their cause. Nothing happens during such a pass or where scripts are off.
void RunCalculations(PDDoc document, CPDField* changed);

// Runs the Keystroke or Validate script with the text as what is typed into an empty field. Its
// verdict; the text is what it made of it.
bool RunFieldKeystrokeValidate(FormString& text, const FieldScripts& scripts, Atom trigger,
    CPDField* field, std::uint32_t selectionStart, std::uint32_t selectionEnd);

// The script of a JavaScript action; empty for other actions.
CAS::Text GetJavaScriptText(PDAction action);
void SetJavaScriptActionText(PDAction action, const CAS::Text& script);
// The null action for an empty text.
PDAction NewJavaScriptAction(CosDoc document, const CAS::Text& script);

// The form gets the calculation order that is kept for the document, if any is.
void SaveCalcOrderBeforeSave(PDDoc document);

// The events of an XFA form around a submission. False when its scripts call it off.
bool RunXFAPreSubmit(PDDoc document, bool inWorkflow);
void RunXFAPostSubmit(PDDoc document, bool inWorkflow);

// Menu item "Set Field Calculation Order"
void CalcOrderCommand(void* clientData);
bool CalcOrderEnabled(void* clientData);

// Whether a script has set this property of the document's object to something true.
bool IsDocPropertyTrue(PDDoc document, const char* name);
// The status of the signature in a field, as scripts get it: 3 valid, 4 valid with changes since,
// any other not valid or not known.
int ValidateSignature(PDDoc document, CPDField* field);
