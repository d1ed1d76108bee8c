#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/view/hooks.h"

namespace pellumo::view {

// False when nothing is selected, or when the selection itself hands back the key it was given.
bool offerKeyToSelection(ViewDoc document, char16_t key, std::int16_t modifiers);

// They hear that a document has another selection, or none any more.
HookList<void (*)(ViewDoc, void*)>& selectionHooks();

// Has the selection pop its context menu up, if it has one.
void showSelectionMenu(ViewDoc document);

// The command of the Edit menu. False when nothing there can be selected.
bool selectAll(ViewDoc document);

}
