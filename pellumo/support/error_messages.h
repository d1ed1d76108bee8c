#pragma once

#include <cstdint>
#include <string>

namespace pellumo {

std::string messageOfError(std::int32_t error); // in UTF-8; empty when it has none

}
