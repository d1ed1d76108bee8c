#pragma once

#include "forms/document/scripts/objects/script_call.h"

// The form methods of the Doc object.
namespace DocMethods {

void submitForm(ScriptCall& call);

void mailForm(ScriptCall& call);
void exportAsFDF(ScriptCall& call);
void exportAsXFDF(ScriptCall& call);
void exportAsText(ScriptCall& call);
void exportXFAData(ScriptCall& call);

void resetForm(ScriptCall& call);
void importAnFDF(ScriptCall& call);
void importAnXFDF(ScriptCall& call);
void importXFAData(ScriptCall& call);
void importTextData(ScriptCall& call);

void getField(ScriptCall& call);
void getNthFieldName(ScriptCall& call);
void addField(ScriptCall& call);
void removeField(ScriptCall& call);
void setPageTabOrder(ScriptCall& call);
void getVariations(ScriptCall& call);

}

class CPDFieldTree;

CPDFieldTree& FieldTreeOf(const ScriptCall& call); // fails for a document that is closing

// The page's Tabs for "rows", "columns" and "structure"; Atom::none for other words.
Atom TabOrderFromName(std::string_view name);
