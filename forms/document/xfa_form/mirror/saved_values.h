#pragma once

#include "pellumo/api/types.h"

#include <string>

class CPDField;
class XFAFormModelImpl;

// Others know the fields of a saved form, or its data, and change one of them alone. So a field
// notes which value of the data it was saved with; a signed document stays as it is.
//
// One that nobody has filled in is saved with an empty text: other viewers look for the value of a
// field without any in the form's data, by its last name alone, and find that of another row.
void NoteSavedXFAValues(PDDoc document);

// Which amounts somebody has corrected is known by a packet that other programs may leave out. So
// the document lists them, too.
void NoteSavedXFACorrections(PDDoc document, XFAFormModelImpl& form);
// Those that are still in the data count as corrected again.
void RestoreSavedXFACorrections(PDDoc document, XFAFormModelImpl& form);

// It holds what the data said when the form was saved, and nobody has typed that since.
bool HoldsSavedXFAValue(CPDField& field);
// Browsers and viewers date what somebody fills in. Here, the dates go when a form is saved.
bool WasXFAFieldDated(CPDField& field);
// Whether that is noted at all. It is for empty fields only where the form calculates them.
bool HasSavedXFAValue(CPDField& field);
// It was saved with this text, or with these items, a line each, whatever it holds now.
bool WasSavedWithXFAText(CPDField& field, std::string text);
