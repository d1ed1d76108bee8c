#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/view/hooks.h"

#include <string_view>

namespace pellumo::view {

// False when nothing is selected, or when the selection itself hands back the key it was given.
bool offerKeyToSelection(ViewDoc document, std::u16string_view characters, std::int16_t modifiers);

// They hear that a document has another selection, or none any more.
HookList<void (*)(ViewDoc, void*)>& selectionHooks();
void tellSelectionHooks(ViewDoc document);

// While a document has no selection, this server gets its Edit commands and its context menu,
// without data.
void serveEmptySelections(SelectionServer* server);

// Has the selection pop its context menu up, if it has one.
void showSelectionMenu(ViewDoc document);

// The commands of the Edit menu that the selection's server carries out. None runs unless the
// server's test allows it: that alone keeps passwords off the pasteboard.
enum class EditCommand { cut, copy, paste, clear, selectAll };
bool canPerform(ViewDoc document, EditCommand command);
bool perform(ViewDoc document, EditCommand command); // false when it is not allowed

}
