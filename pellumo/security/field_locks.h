#pragma once

#include "pellumo/api/types.h"

// A signature field may lock other fields. Which ones, the forms plug-in knows, and it keeps people
// from changing them; those of an XFA form it is told to lock and to free.

namespace pellumo::security {

// Has the signature say what it locks, before it is made.
void addFieldLock(PDDoc document, CosObj field, CosObj signature);

bool isFieldLocked(CosObj field); // or read-only

// While a field is signed, nobody fills in what it locks.
void lockFields(PDDoc document, CosObj field); // before the signature covers them
void freeFields(PDDoc document, CosObj field); // when it isn't signed; others may still lock them
void lockFieldsOfOpenedDocs(); // from now on

}
