#pragma once

#include "pellumo/cos/objects.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::security {

class RevisionForm;

// Whether it has a place for signatures, or says that it had one.
bool mayHaveBeenSigned(PDDoc document);
// Where signatures end that the file still holds, and its form no longer has: another program has
// taken them out, or signed in their place. Who takes back his own leaves nothing of it.
std::vector<std::int64_t> findLostSignatures(PDDoc document, std::string_view file);
// What has become of the field that had one; nothing where its signer has signed it again.
struct LostSignature {
    std::string field, change;
    bool isUnreadable = false; // the file is damaged, and nobody knows which field that was
};
LostSignature describeLostSignature(
    PDDoc document, std::string_view file, std::int64_t end, const RevisionForm& present);

}
