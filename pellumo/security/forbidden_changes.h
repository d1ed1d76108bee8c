#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// What somebody has written behind signatures, which stay valid. Each is empty when there is
// nothing to tell.
struct ChangesSinceSigned {
    // Although a signature forbids it: for each of them its field's name, and a line for each field
    // or page that it has seen otherwise.
    std::string forbidden;
    // Who has signed may take that back: the signatures that are gone.
    std::string takenBack;
    // Everybody may write comments, but these read as if the page said so, and the first signer has
    // seen others: his field's name, and a line for each that is new or gone.
    std::string comments;
    // Everybody may fill in the form, but these fields were filled in when somebody signed them,
    // and he has not signed again: as the forbidden ones. The forms plug-in tells those of an XFA
    // form.
    std::string replaced;
    // Nobody was left to sign, and so to fill in anything, but these fields were empty then: one
    // sentence. Again the plug-in tells those of an XFA form.
    std::string late;
    std::string attached; // so were these files: one sentence
    bool isComplete = true; // or there are too many signatures
    bool lacksSignature = false; // whose field can't be read, since the file is damaged
};
// Reads the document's file, so it is asked before anything changes what was opened.
ChangesSinceSigned findChangesSinceSigned(PDDoc document);

}
