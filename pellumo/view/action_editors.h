#pragma once

#include "pellumo/api/types.h"

#include <span>
#include <string>
#include <vector>

// What the handlers of actions offer to somebody who edits them.

namespace pellumo::view {

std::vector<Atom> editableActionTypes(); // in the order of their titles
std::string titleOfActionType(Atom type); // its name where it has no handler
// All get what the person makes of the first one. False when he cancelled.
bool editActions(ViewDoc document, Atom type, std::span<PDAction> actions);

}
