#pragma once

#include "pellumo/api/types.h"

class CPDField;

// A signature may lock fields: they keep their values for as long as it is there. Buttons have
// none, and go on. Fields of an XFA form are locked in that form.
bool IsLockedBySignature(CPDField& field);

// A field was signed, or cleared.
void ForgetSignatureLocks(PDDoc document);
