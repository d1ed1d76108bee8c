#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::fonts {

// What can be read off a form XObject: a text for it and for each that it draws, where they show
// any, in the order of drawing. A code that its font does not explain is U+FFFD.
std::vector<std::u16string> textsShownBy(CosObj form);

}
