#pragma once

#include <vector>

class piDocumentContext;
struct XFAOwnValue;

// The fields that would grow with their text, if the pages of the form weren't fixed: its author
// has made them, or somebody has signed them.
std::vector<XFAOwnValue> FindXFATextsCutByPages(piDocumentContext& form);

// Names the fields that paper doesn't show whole: amounts and dates that are wider than their
// field, and texts for which it would grow if the pages weren't fixed.
void TellOfCutXFATexts(piDocumentContext& form);

// Names the texts for which the pages of a signed form don't grow any more, each once as long as
// the document is open.
void TellOfXFATextsCutBySignature(piDocumentContext& form);
