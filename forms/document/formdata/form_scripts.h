#pragma once

#include "pellumo/api/types.h"

#include <array>
#include <map>
#include <string>

class CPDField;

// What a form calculates with: the same for two files whose scripts say the same, whichever
// programs have written them.
struct FormScripts {
    using OfField = std::array<std::u16string, 4>;
    std::map<std::u16string, OfField> ofFields; // that have any
    std::map<std::u16string, std::u16string> ofDocument;
    std::u16string atOpening;
    std::string xfaTemplate; // a digest

    bool operator==(const FormScripts&) const = default;
};
FormScripts ReadFormScripts(PDDoc form);
// All that the scripts of a plain form say, also those of its buttons.
std::string JoinScripts(PDDoc form);
std::string JoinScripts(CPDField& field); // its own and those of its widgets
