#pragma once

#include "pellumo/api/types.h"

class CPDField;
class piDocumentContext;

// What the scripts of fields need of XFA forms and of the tracker.

// Fires "change" on the node of a signature field, if it has one.
void FireXFASignatureChange(piDocumentContext& context, CPDField& field);

// Give a new global scope "XMLData" and "FormWorkflow".
bool InstallXMLDataObject(ScriptContext context);
bool InstallFormWorkflowObject(ScriptContext context);
