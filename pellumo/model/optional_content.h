#pragma once

#include "pellumo/api/types.h"

#include <vector>

namespace pellumo::model {

// The layers that a printed copy shows: a document may have others for paper than for the screen.
std::vector<CosObj> groupsOnPaper(PDDoc document);

}
