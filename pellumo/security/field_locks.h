#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

// A signature field may lock other fields. Which ones, the forms plug-in knows, and it keeps people
// from changing them; those of an XFA form it is told to lock and to free.

namespace pellumo::security {

// Has the signature say what it locks, before it is made.
void addFieldLock(PDDoc document, CosObj field, CosObj signature);

bool isFieldLocked(CosObj field); // or read-only

// What a signature field asks to lock, and what its signature says, which other programs may have
// made without being asked.
std::vector<CosObj> locksOf(CosObj signatureField);
// Whether one of these locks the field of that full name. Whoever is named speaks for all below it.
bool covers(CosObj lock, const std::string& name);
// Whether it names fields, so that its author has left this one to others on purpose.
bool leavesOpen(CosObj lock, const std::string& name);
// Where the part of the file ends that a signature covers: a later one covers more.
std::int64_t endOfSigned(CosObj signature);
// Whether somebody else has locked the person's signature with a later one.
bool isLockedByOthersSince(PDDoc document, CosObj signatureField);
// Whether a signature keeps people from filling in this field, or signing it, which nobody has
// done.
bool isLockedBySignature(PDDoc document, CosObj field);
std::string fullNameOf(CosObj field);
std::vector<CosObj> widgetsOf(CosObj field);

// While a field is signed, nobody fills in what it locks.
void lockFields(PDDoc document, CosObj field); // before the signature covers them
void freeFields(PDDoc document, CosObj field); // when it isn't signed; others may still lock them
void lockFieldsOfOpenedDocs(); // from now on

}
