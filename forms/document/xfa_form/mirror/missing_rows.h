#pragma once

#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <vector>

class CPDField;
class XFAFormModelImpl;
class piDocumentContext;

// Pages that stand in the file keep the fields of rows that the form's data no longer have. Makes
// the row of such a field, and those before it, with what their fields show. Empty for a field that
// the form doesn't know; raises an error of the engine where the form allows no more rows.
XFANode MakeMissingRows(piDocumentContext& form, CPDField& field);
// Those of fields that only data have, empty, where the form allows them and its pages can be
// written anew.
void MakeMissingRows(piDocumentContext& form, const std::vector<FormString>& fields);
// The same in a form that is being opened, or read without that. No script runs, the rows are
// empty, and it is no error where they aren't allowed.
void MakeMissingRows(XFAFormModelImpl& form, const CPDField& field);
