#pragma once

#include <cstdint>

class CPDField;

// The field's flags as the file has them. `getFlags` also looks for what locks the field, which
// takes long for one that is just being made; that changes no flag but `flagReadOnly`.
std::uint32_t GetStoredFieldFlags(CPDField& field);
