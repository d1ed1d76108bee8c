#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// A line for each page that has numbers on paper which the screen lacks: fields and layers may be
// for one of them alone. Who signs has seen the screen.
std::string describeOtherPaper(PDDoc document);

// A line for each entry below a field or comment that is there on paper alone, and says something
// else.
std::string describeCoveredOnPaper(PDDoc document);

}
