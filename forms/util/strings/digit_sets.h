#pragma once

#include "forms/host/values/text.h"

#include <vector>

// The digits that a field may show: a text of ten for each set, which may begin with U+206F.
using DigitSetList = std::vector<CAS::Text>;

// The known sets that have this zero or "0".
DigitSetList ListDigitSets(char16_t zero);
char16_t GetDigitSetZero(const DigitSetList& sets, std::int32_t index); // "0" where there is none
std::int32_t FindDigitSet(const DigitSetList& sets, char16_t zero); // 0 when none has it
