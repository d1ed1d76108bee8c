#pragma once

#include "forms/document/xfa_form/mirror/former_revision.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

// The form as its last signer has seen it, whatever others have written behind his signature.
class SignedRevision {
public:
    explicit SignedRevision(PDDoc document);
    SignedRevision(PDDoc document, CosObj signatureField); // as that signer has seen it

    // The document itself where the last signature is over the whole file; null where nobody has
    // signed it, or where it was written anew since.
    PDDoc get() const { return isWhole_ ? present_ : former_ ? former_->get() : nullptr; }

    static bool isWholeFile(PDDoc document);

private:
    SignedRevision(PDDoc document, std::int64_t end);

    const PDDoc present_;
    const bool isWhole_;
    std::optional<FormerRevision> former_;
};

// Behind the last byte that the signature of the field covers; 0 without any.
std::int64_t GetEndOfSignature(CosObj field);

// The fields that its signer had emptied, of what others had filled in before him and nobody had
// signed. What they said is not kept: a draft may hold what nobody else should read.
std::set<std::string> ReadStruckOutEntries(CosObj signatureField);

// An author's certification alone is none: it is there before anybody has filled in the form.
bool IsSignedByOthers(PDDoc document);

// Tells the person that a signed form shows other values than were signed: those that its scripts
// have replaced, and what they have put where nothing was.
void TellOfChangesSinceSigning(const std::vector<XFAOwnValue>& replaced,
    const std::vector<XFAOwnValue>& filled, bool areInCopies);
