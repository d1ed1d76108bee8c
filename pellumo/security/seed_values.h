#pragma once

#include "pellumo/security/document_signing.h"

#include <openssl/types.h>
#include <string>

namespace pellumo::security {

// What the author of a signature field demands of its signature.
struct SeedValues {
    // What the person signs with.
    SeedValues(CosObj field, const Identity& signer, const PrivateKey& own,
        const std::string& reason, Certification chosen);

    std::string refusal; // why it can't be met; empty when it is
    const EVP_MD* digest = nullptr;
    Certification certification;
    bool locksDocument = false;
};

}
