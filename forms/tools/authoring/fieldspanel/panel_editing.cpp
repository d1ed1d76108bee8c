/*
 * Puts the panel's two rename commands into the authoring context menu, and tells the host whether
 * and how the selected nodes can be deleted. Menu tests and the deletion test both go through
 * CheckSelectedItemsOperation, which asks the selected items of the view's panel one after
 * another. The commands only open a node's label for editing; what the typed label changes is up
 * to the item. Deleting works on the widgets and leaves the nodes alone.
 */
#include "forms/tools/authoring/fieldspanel/panel_commands.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/tools/authoring/fieldspanel/fields_panel.h"
#include "forms/tools/authoring/fieldspanel/panel_controller.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/menu_items.h"
#include "pellumo/api/pd_model.h"

namespace {

PanelStatus CheckSelectedItemsOperation(ViewDoc view, PanelOperation operation, bool singleOnly)
{
    const FieldsPanelController* panel = FieldsPanelController::of(view);
    if (!panel || !CanEditFieldsInPanel(view))
        return panelNotApplicable;
    const std::vector<FieldPanelItem*> items = panel->getSelectedItems();
    if (items.empty() || (singleOnly && items.size() > 1))
        return panelNotApplicable;
    // The first item that objects decides, counted from the top of the tree. A locked widget above
    // a page node gives panelLocked, though the page alone would give panelNotApplicable.
    for (FieldPanelItem* item : items)
        if (const PanelStatus status = item->checkOperation(operation, false))
            return status;
    return panelAllowed;
}

void OnPanelRenameItem(void* view)
{
    FieldsPanelController* panel = FieldsPanelController::of(static_cast<ViewDoc>(view));
    if (TreeNode node = nullptr; panel && panel->tree.getSelectedNodes(&node, 1) > 0)
        panel->tree.editNodeLabel(node);
}

// A test gets only the client data, which is the view, so the operation has to be part of the
// function itself.
template <PanelOperation operation> bool isAllowedForOneNode(void* view)
{
    return CheckSelectedItemsOperation(static_cast<ViewDoc>(view), operation, true) == panelAllowed;
}

}

Menu BuildFieldsPanelContextMenu(FieldsPanelController& panel)
{
    const ViewDoc view = panel.viewDocument;
    if (panel.tree.getSelectedNodes(nullptr, 0) == 0 || GetFormEditSelection(view).empty())
        return nullptr;
    const Menu menu = PeluViewUserInterface.getAuthoringContextMenu(view);
    if (!menu)
        return nullptr;
    // A name that this menu does not have is passed over. The first one makes room for the panel's
    // own rename command added below.
    for (const char* name : {"PeluForm:Field_Rename", "Size", "Align", "Copy", "Paste", "Cut",
             "SelectAll", "DeselectAll", "ShowGrid"})
        if (const MenuItem item = PeluViewUserInterface.getTaskMenuItem(menu, name)) {
            PeluView.detachMenuItem(menu, item);
            PeluView.releaseMenuItem(item);
        }

    const MenuItem mark = PeluViewUserInterface.getTaskMenuItem(menu, "AVAuthorTopMenuExtensions");
    const std::int32_t position = PeluView.getMenuItemIndex(menu, mark) + 1;
    PeluView.releaseMenuItem(mark);
    const auto add = [&](const char* name, TestProc enabled) {
        AddMenuItemFromDescription(menu,
            {.titleId = IDS_FIELD_RENAME,
                .name = name,
                .position = position,
                .clientData = view,
                .execute = OnPanelRenameItem,
                .enabled = enabled});
    };
    // Both have the same title and handler, but at most one is enabled: radio buttons refuse
    // rename, fields and groups refuse changeValue, and pages refuse both.
    add("PeluForm:Panel_Rename", isAllowedForOneNode<PanelOperation::rename>);
    add("PeluForm:Panel_ChangeValue", isAllowedForOneNode<PanelOperation::changeValue>);
    return menu;
}

bool OnTreeCanDelete(ViewDoc view, std::int32_t)
{
    return CheckSelectedItemsOperation(view, PanelOperation::remove, false) == panelAllowed;
}

// The nodes go when the form tells of its loss.
bool OnTreeDelete(ViewDoc view, std::int32_t)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    if (!FieldsPanelController::of(view) || HasXFAForm(document))
        return false;
    if (PeluView.getSelectionType(view) == "Authoring"_atom)
        return PeluView.deleteSelection(view);
    tryHost([&] {
        // Collected before anything is removed, because each removal can take a node, and with it
        // a part of the selection, out of the tree.
        const std::vector<PDAnnot> widgets = CollectSelectedWidgetAnnots(view);
        // Three widgets come back with one undo; a single one needs no group, and the null view
        // stands for that.
        const UndoGroup oneStep{widgets.size() > 1 ? view : nullptr};
        PeluView.clearFocusAnnot(PeluView.getPageView(view));
        if (PeluView.getSelectionType(view) == GetTextSelectionType())
            PeluView.clearSelection(view, true);
        // A widget that is on no page has a negative index and is skipped. The temporary HeldPage
        // keeps its page until the removal has returned.
        for (const PDAnnot annotation : widgets)
            if (const int page = GetAnnotPageIndex(annotation); page >= 0)
                RemoveAnnotFromPage(
                    HeldPage::own(PDModel.acquirePage(document, page)).get(), annotation);
    });
    return false;
}
