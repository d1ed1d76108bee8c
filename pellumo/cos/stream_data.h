#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <string>

namespace pellumo::cos {

// The data of a stream as its filters left them, decrypted.
std::string storedBytes(CosObj stream);

// Gives a stream other data, which are made when somebody first asks for them. `Length1`, where the
// stream has it, becomes their length before the filters.
void makeDataLater(CosObj stream, std::function<std::string()> make);

}
