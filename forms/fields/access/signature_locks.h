#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <string>
#include <unordered_set>
#include <vector>

class CPDField;

// What a signature locks. Whoever is named speaks for all below it.
class SignatureLock {
public:
    explicit SignatureLock(CosObj lock); // or what the signature itself says of it
    bool covers(const FormString& fullName) const;

private:
    Atom action_;
    std::unordered_set<std::u16string> names_;
};

// The value of a signature field, which some programs write into one of its widgets; the null
// object when there is none.
CosObj GetSignature(CosObj signatureField);

// What a signature field asks to lock, and what its signature says, which other programs may have
// made without being asked.
std::vector<SignatureLock> ReadSignatureLocks(CosObj signatureField);

// A signature may lock fields: they keep their values for as long as it is there. Buttons have
// none, and go on. Fields of an XFA form are locked in that form.
bool IsLockedBySignature(CPDField& field);
// What buttons show is part of what was signed, like the text of a page.
bool IsLookLockedBySignature(CPDField& field);
// Whether a field of that name would be, unless it is a button: nobody could ever fill it in.
bool IsNameLockedBySignature(PDDoc document, const FormString& fullName);

// Whether anybody has signed a form that isn't an XFA form. Quick enough to be asked for each
// field.
bool IsSignedPlainForm(PDDoc document);

// Whether the XFA form of the field has locked it.
bool IsLockedInXFAForm(CPDField& field);

// For a document that is read and never saved: what its form comes to is wanted there, also where a
// signature keeps the file from saying so.
void LiftSignatureLocks(PDDoc document);
bool AreSignatureLocksLifted(PDDoc document);

// A field was signed, or cleared.
void ForgetSignatureLocks(PDDoc document);
