#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// What a plain form's scripts make of its looks by themselves as it opens: another amount by a
// field's format, a new page, a text in white. Its signer may have seen the form on paper or the
// last time, so he is asked whether he wants to sign that. The plug-in asks of the values.

// Before any of its scripts runs.
void watchOpeningLooks(PDDoc document);
// False when he doesn't.
bool agreesToOpeningLooks(PDDoc document, CosObj signedField);

// Asks the signer, who has just been told what.
bool agreesToSign(const std::string& changes);

}
