#pragma once

class piDocumentContext;

// What another program has done to the fields that the form is about to write anew: those that it
// has locked stay so, and those of pages that it has taken out leave their names to the new ones.
void TakeOverXFAFields(piDocumentContext& form);

// The pages of other forms stay as they are in the file. Whoever opens one hears what was entered
// on those that are gone.
void TellOfXFAEntriesWithoutPage(piDocumentContext& form);
