#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/core/tables.h"

#include <optional>
#include <string>
#include <vector>

// The panel beside the layout of form-edit mode: a tree that the forms plug-in fills, and its two
// menus. It closes with its document.

namespace pellumo::ui {

// Both may be called again; without the plug-in there is no panel.
void showFieldsPanel(ViewDoc document);
void hideFieldsPanel(ViewDoc document);

// The order of the annotations on some page has changed. Nothing happens without a panel.
void updateFieldsPanel(ViewDoc document);

// The panel's menus that can be opened now; none without a panel. They are lent.
std::vector<Menu> fieldsPanelMenus(ViewDoc document);

// Drags a node behind another, or to the front of its siblings. A node is named by its label, a
// radio button as "GROUP:STATE". Throws Refused.
void orderInFieldsPanel(
    ViewDoc document, const std::string& name, const std::optional<std::string>& behind);

void addFieldsPanelEntries(TableBuilder<PeluViewTable>& table);
void addFieldsPanelEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

}
