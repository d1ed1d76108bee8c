#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::cos {

// The data of a stream as its filters left them, decrypted.
std::string storedBytes(CosObj stream);

}
