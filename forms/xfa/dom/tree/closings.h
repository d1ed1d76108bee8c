#pragma once

#include <cstdint>

// Grows whenever a tree that has a parent is closed to scripts: what was found open stays so until
// then. Never 0.
std::uint64_t GetXFAClosingCount();
