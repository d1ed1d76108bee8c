#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// What a form's scripts make of it by themselves as it opens: other amounts and texts, a new page,
// a text in white. Its signer may have seen the form in another program, on paper or the last time,
// so he is asked whether he wants to sign that.

// Before any script of a plain form runs. An XFA form is compared with its file as it is signed.
void watchOpening(PDDoc document);
// False when he doesn't.
bool agreesToOpeningChanges(PDDoc document, CosObj signedField);

// Asks the signer, who has just been told what.
bool agreesToSign(const std::string& changes);

}
