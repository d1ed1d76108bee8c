#pragma once

#include <cstdint>

// Why a text stays as it is, or is not shown. The numbers are the keys of the texts.
namespace TextError {
enum Id : std::uint16_t {
    notChanged = 18435,
    longerThanLimit = 18436,
    holdsOneLine = 18437,
    hasSeveralLines = 18438,
    noRoom = 18439,
    languageSupportMissing = 18486,
};
}
