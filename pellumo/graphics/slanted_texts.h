#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::graphics {

// Poppler takes each letter of a slanted line for a word of its own. So it gets contents whose
// slanted lines begin where they do, but run along the nearer side of the page, as far as they have
// come on that. A form XObject that is drawn slanted is turned as a whole. Empty when nothing is.
std::string straightenTexts(const std::string& contents, CosObj resources);

}
