#pragma once

#include "pellumo/api/types.h"

#include <string>

class piDocumentContext;
class XFAFormModelImpl;

// What another program has changed in a form since it was signed, although a signature locks these
// fields, or forbids all changes: for each of them its field's name, and a line for each field.
// What the document's own fields show, too, and the PDF says to be locked, isn't there, since the
// viewer tells of those. The form is merged, and no script has run.
std::string DescribeForbiddenXFAChanges(piDocumentContext& context, XFAFormModelImpl& form);
