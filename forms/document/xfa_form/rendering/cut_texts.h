#pragma once

#include "pellumo/api/types.h"

class piDocumentContext;

// Names the fields that paper doesn't show whole: amounts and dates that are wider than their
// field, and texts for which it would grow if the pages weren't fixed.
void TellOfCutXFATexts(piDocumentContext& form);

// Names the texts for which the pages of a signed form don't grow any more, each once as long as
// the document is open.
void TellOfXFATextsCutBySignature(piDocumentContext& form);
void ForgetXFATextsCutBySignature(PDDoc document);
