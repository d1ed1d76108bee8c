#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::security {

// The full names of fields that nobody has signed, and that look as if somebody had: the look of a
// signature has stayed there, or a name was drawn on them, as browsers and tablets offer it.
std::vector<std::string> findImitatedSignatures(PDDoc document);

}
