#pragma once

class piDocumentContext;

// Names the fields whose text has outgrown them. They would grow with it, but the pages of the form
// are fixed: its author has made them, or somebody has signed them.
void TellOfCutXFATexts(piDocumentContext& form);
