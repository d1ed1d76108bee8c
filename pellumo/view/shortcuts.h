#pragma once

#include "pellumo/api/pelu_view.h"

namespace pellumo::view {

// See entries/PeluViewUserInterface.def.
void registerShortcut(char16_t key, std::int16_t modifiers, ExecuteProc proc, void* clientData);
void unregisterShortcut(char16_t key, std::int16_t modifiers);

// False when the keys are no shortcut.
bool runShortcut(char16_t key, std::int16_t modifiers);

}
