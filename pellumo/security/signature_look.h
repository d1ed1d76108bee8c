#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::security {

// The appearances of a signed widget: the lines, in UTF-8, as large as its rectangle lets them be,
// and turned as it is.
CosObj newSignatureLook(CosObj widget, const std::vector<std::string>& lines);

}
