#pragma once

class piDocumentContext;

// Names the fields that paper doesn't show whole: amounts and dates that are wider than their
// field, and texts for which it would grow if the pages weren't fixed.
void TellOfCutXFATexts(piDocumentContext& form);
