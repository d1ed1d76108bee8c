#pragma once

#include "pellumo/api/types.h"
#include "pellumo/security/certificate.h"

#include <optional>
#include <string>
#include <vector>

namespace pellumo::security {

// Full names of fields.
struct DoubtfulSignatures {
    std::vector<std::string> broken, unknown;
    std::vector<std::string> weak; // they fit, and may do so with another file
    std::vector<std::string> imitated; // nobody has signed there, whatever the page shows
    bool isCertificationGone = false; // the file still says that it has one, and has no signature
};

// The signatures that don't fit the document's file: somebody has changed what was signed, or the
// signature itself, or another program has written the file anew. Unknown are those whose
// algorithms nothing here has. Whose certificate it is isn't asked.
DoubtfulSignatures findDoubtfulSignatures(PDDoc document);

// Whether somebody has signed there, as far as the file still bears that out. The range that a
// broken signature names says nothing of when it was made.
bool isSoundlySigned(PDDoc document, CosObj field);
// The same where its signature also fits: nobody has to take the file's word for it.
bool isSignatureChecked(PDDoc document, CosObj field);

// The certificate of who has made it; nothing where there is none.
std::optional<Certificate> signerOf(CosObj signature);

}
