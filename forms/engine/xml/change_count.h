#pragma once

#include <cstdint>

// Grows whenever anything in any document changes: till then, what was worked out from one stays
// true.
std::uint64_t GetXMLChangeCount();
