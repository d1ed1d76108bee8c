#pragma once

#include "pellumo/api/types.h"

// A signature field of an XFA form may lock other fields of that form. Which ones, the forms
// plug-in knows; without it, and for any other field, nothing here does anything.

namespace pellumo::security {

// Has the signature say what it locks, before it is made.
void addFieldLock(PDDoc document, CosObj field, CosObj signature);

// While a field is signed, nobody fills in what it locks.
void lockFields(PDDoc document, CosObj field); // before the signature covers them
void freeFields(PDDoc document, CosObj field); // when it isn't signed; others may still lock them
void lockFieldsOfOpenedDocs(); // from now on

}
