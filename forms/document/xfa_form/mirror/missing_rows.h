#pragma once

#include "forms/xfa/dom/node/node_ref.h"

class CPDField;
class piDocumentContext;

// Pages that stand in the file keep the fields of rows that the form's data no longer have. Makes
// the row of such a field, and those before it, with what their fields show. Empty for a field that
// the form doesn't know; raises an error of the engine where the form allows no more rows.
XFANode MakeMissingRows(piDocumentContext& form, CPDField& field);
