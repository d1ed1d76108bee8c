#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// Some programs write what was filled in into the widget, and others into its field: the page shows
// which of the two is the newer one.
CosObj presentValue(CosObj field);
CosObj findNewerValue(CosObj field); // that widget; null where the field's value counts

std::string textOf(CosObj field, CosObj value); // in UTF-8; a box that is off has none
// Lists and buttons may have codes for what people choose.
std::string shownText(CosObj field, CosObj value);

}
