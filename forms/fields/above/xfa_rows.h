#pragma once

#include <cstdint>

class CPDField;

// Another number once the field may show another row of its XFA form. What was known of the field
// before then is true of a field elsewhere.
std::uint64_t FindLastXFARowMove(CPDField& field);
