#pragma once

#include "pellumo/api/types.h"

namespace pellumo::security {

// The null object for a field without one. Some programs write it into one of the field's widgets.
CosObj signatureOf(CosObj field);

// Whether one of the person's digital IDs has made the signature. Anybody could take a signature
// out of a file, but only who made it can put it back.
bool isOwnSignature(CosObj signature);

// Whether the document's security allows that. What the signature itself forbids is no reason
// against it.
bool mayClearSignature(PDDoc document, CosObj field);

// Takes the signature out of the field, whoever made it.
void clearSignature(PDDoc document, CosObj field);

}
