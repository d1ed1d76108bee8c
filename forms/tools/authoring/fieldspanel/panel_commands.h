#pragma once

#include "pellumo/api/views.h"

class FieldsPanelController;

// What the person does with the selected nodes of the fields panel, and its menus.

// The caller releases it; null when no widget is selected.
Menu BuildFieldsPanelContextMenu(FieldsPanelController& panel);
bool OnTreeCanDelete(ViewDoc view, std::int32_t count);
bool OnTreeDelete(ViewDoc view, std::int32_t count);

// Lent. Their items mean the window that asked for either of them last.
Menu GetFieldsSortMenu(ViewDoc view);
Menu GetTabOrderMenu(ViewDoc view);
void ReleaseFieldsPanelMenus();

// The pages' `Tabs`: "S", "R", "C", "W", or Atom::none.
Atom GetFirstPageTabOrder(const FieldsPanelController& panel);
void SetAllPagesTabOrder(FieldsPanelController& panel, Atom order);
bool IsPanelChangingTabOrder();

// To ask already turns all pages to the manual order.
bool OnTreeCanDrop(ViewDoc view, std::int32_t count, TreePosition position, TreeNode target);
bool OnTreeDrop(ViewDoc view, std::int32_t count, TreePosition position, TreeNode target);
