#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/core/tables.h"

#include <span>
#include <vector>

// Annotations that are selected to be edited: a selection of the document as any other, which may
// span pages. It serves the Edit menu, and has a context menu.

namespace pellumo::ui {

// In the place of what is selected. Those that lie on no page are left out; the page of the first
// becomes the current one.
void selectAnnots(ViewDoc document, std::vector<PDAnnot> annotations);
std::span<const PDAnnot> annotsSelectedIn(ViewDoc document);

void forgetCopiedAnnots();

void addWidgetSelectionEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

}
