#pragma once

#include "pellumo/api/types.h"

#include <openssl/types.h>
#include <string>

namespace pellumo::security {

// What the author of a signature field demands of its signature.
struct SeedValues {
    SeedValues(CosObj field, const std::string& reason); // for which the person signs

    std::string refusal; // why it can't be met; empty when it is
    const EVP_MD* digest = nullptr;
};

}
