#pragma once

#include "pellumo/security/field_values.h"
#include "pellumo/security/identities.h"

namespace pellumo::security {

// The handler of PDF signatures, as files and scripts name it.
inline constexpr char signatureHandlerName[] = "Zorvik.Vantrel";
// What it writes: CMS signed data in DER, without the data.
inline constexpr char signatureValueFormat[] = "adbe.pkcs7.detached";

// What others may do with a certified document, as a DocMDP transform has it.
enum class Certification : std::int32_t {
    none = 0, // an approval
    forbidsChanges = 1,
    permitsFillIn = 2,
    permitsFillInAndComments = 3,
};

Certification certificationBy(CosObj signature);

// What the signer may say; each may be empty.
struct SigningDetails {
    std::string reason, location, contactInfo;
    std::filesystem::path file; // in which the document is saved from now on, in place of its own
};

// The first of this full name; null for none.
CosObj findSignatureField(PDDoc document, const std::string& name);

// Puts a signature into the field, and saves the document's file with it and with all changes that
// are still unsaved; what the form's scripts fill in once it is signed comes behind it. The person
// is asked first when scripts have changed what he has seen. False when nothing was signed; the
// file and the fields are then as they were.
bool signDocument(PDDoc document, CosObj field, const Identity& signer, const PrivateKey& own,
    Certification certification, const FieldValues& seen, const SigningDetails& details = {});

// Once a script on the console has ended: one that has opened a digital ID to sign with it may have
// been led elsewhere by the form, and to it all seems well.
void tellOfMissedSignature();

}
