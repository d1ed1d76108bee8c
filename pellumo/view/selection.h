#pragma once

#include "pellumo/api/pelu_view.h"

namespace pellumo::view {

// False when nothing is selected, or when the selection itself hands back the key it was given.
bool offerKeyToSelection(ViewDoc document, char16_t key, std::int16_t modifiers);

// The command of the Edit menu. False when nothing there can be selected.
bool selectAll(ViewDoc document);

}
