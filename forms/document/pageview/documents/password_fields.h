#pragma once

#include "pellumo/api/types.h"

// While a file is written, the document's password fields have their default values. What was typed
// into them comes back afterwards: no file gets it, and the person goes on with it.
void TakePasswordsOut(PDDoc document);
void PutPasswordsBack(CosDoc objects);

// Whether the file would get one. A document that nobody has changed is saved as it is.
bool HoldsPassword(PDDoc document);
// Names what was entered for all to see, before a script made a password field of its field: it
// won't be in the file. Once for each.
void TellOfMadePasswords(PDDoc document);
// Names the fields that repeat a password, since a script has copied it: whoever gets the file or
// the data can read it there. Once for each.
void TellOfCopiedPasswords(PDDoc document);
