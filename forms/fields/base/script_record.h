#pragma once

#include "forms/host/values/text.h"

class CPDField;

// The scripts of a field that check, calculate and format its value. A field may lack any of them,
// which is not the same as an empty one.
struct FieldScripts {
    // What the format panel shows: "General" without scripts, the name of a built-in format such as
    // "Number" or "Date", "SecureMasked", or "Custom".
    Atom category;
    PDDoc document = nullptr;
    CAS::Text format;
    CAS::Text keystroke;
    CAS::Text validate;
    CAS::Text calculate;
};

FieldScripts LoadFieldScripts(CPDField* field); // without a field, those of one without scripts
bool HasBuiltInFormat(CPDField& field); // of a number, date, time or the like
void StoreFieldScripts(CPDField* field, const FieldScripts& scripts);

// Nothing changes when the field has this very script. An empty text removes the action.
void SetFieldScriptText(CPDField* field, Atom trigger, const CAS::Text& script);
