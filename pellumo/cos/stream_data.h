#pragma once

#include "pellumo/api/types.h"
#include "pellumo/cos/shared_bytes.h"

#include <functional>
#include <string>

namespace pellumo::cos {

// The data of a stream as its filters left them, decrypted. The first is a copy to work on.
std::string storedBytes(CosObj stream);
SharedBytes sharedBytes(CosObj stream);
// Without its filters. Empty where one of them isn't known, and for what is no stream.
std::string decodedBytes(CosObj stream);

// Gives a stream other data, which are made when somebody first asks for them. `Length1`, where the
// stream has it, becomes their length before the filters.
void makeDataLater(CosObj stream, std::function<std::string()> make);

}
