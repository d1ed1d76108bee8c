#pragma once

#include "pellumo/api/types.h"

#include <vector>

class CPDField;

// What keeps the author from changing a form.

// False for a null view, one inside another application, and where the security forbids it.
bool CanAuthorFormsInView(ViewDoc view);

// A signature field with a signature. Where the host knows nothing of signatures, any value is one.
bool IsFieldSigned(CPDField& field);

// Whether removing or changing the field would take away a signature, or what one has locked.
bool IsKeptBySignature(CPDField& field);

// Whether the form itself may change more of the field than its value: by its scripts, its actions
// and the data that it takes. Not where the field, or one below it, is signed or locked by a
// signature, nor where the form can't even be filled in.
bool CanFormChangeField(CPDField& field);

// Nobody takes a page away that somebody has signed.
bool HasSignedField(PDDoc document);
std::vector<CosObj> FindSignedFields(PDDoc document); // as the file has them

bool IsWidgetLocked(PDAnnot widget);

// Whether it has a field, and is neither locked, by a signature or else, nor signed.
bool CanChangeWidget(PDAnnot widget);
