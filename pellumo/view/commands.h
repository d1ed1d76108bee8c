#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::view {

// What buttons and scripts of a document may have the viewer do: "NextPage", "Print", "SaveAs" and
// the like. False for any other name.
bool performCommand(ViewDoc document, const std::string& name);

}
