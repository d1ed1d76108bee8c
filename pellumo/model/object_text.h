#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::model {

// What a name, a number, a string, a stream or an array of them says, in UTF-8.
std::string toText(CosObj object);
std::string textStringToText(const std::string& bytes); // of a string in a PDF file

}
