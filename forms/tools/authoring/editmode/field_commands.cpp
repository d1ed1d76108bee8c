/*
 * Provides the commands on the widgets selected in edit mode and the context menu that offers
 * them. Each command reads the selection of the active view afresh, and a matching function
 * decides whether its item is enabled, so nothing is kept between opening the menu and running an
 * item. Commands for Required and duplication go through helpers that record for undo or check
 * rights, while renaming only opens the pop-up. Some menu items are built here and others are
 * renamed copies of menu bar items.
 */
#include "forms/tools/authoring/editmode/field_commands.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/states_batch.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/tools/authoring/editmode/field_name_popup.h"
#include "forms/tools/authoring/editmode/new_field_defaults.h"
#include "forms/tools/dialogs/duplicate_field_dialog.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/menu_items.h"
#include "forms/util/screen/progress.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

std::vector<PDAnnot> activeSelection()
{
    return GetFormEditSelection(PeluView.getActiveViewDoc());
}

// Required

bool canChangeRequired(PDAnnot widget)
{
    // The order matters: the field is used without a null check, so only widgets that
    // CanChangeWidget accepts may get that far.
    return CanChangeWidget(widget) && GetFieldFromAnnot(widget)->supportsRequired();
}

// Marked only if every field that can be required is. A required text field with a push button
// gives true; with an optional text field, or with a widget that has no field, it gives false. An
// empty selection or push buttons alone give false.
bool IsRequiredMarked(void*)
{
    bool isAnyRequired = false;
    for (const PDAnnot widget : activeSelection()) {
        CPDField* field = GetFieldFromAnnot(widget);
        if (field && !field->supportsRequired())
            continue;
        if (!field || !(field->getFlags() & flagRequired))
            return false;
        isAnyRequired = true;
    }
    return isAnyRequired;
}

bool CanToggleRequired(void*)
{
    return std::ranges::any_of(activeSelection(), canChangeRequired);
}

void ToggleRequiredCommand(void*)
{
    // Decided once, before any edit changes the answer. A mixed selection therefore becomes
    // required as a whole, and the next call clears it.
    const auto operation = IsRequiredMarked(nullptr) ? CPDField::clearFlags : CPDField::addFlags;
    std::vector<PDAnnot> widgets = activeSelection();
    // One changeable widget is enough to enable the command, so the others have to be taken out
    // here.
    std::erase_if(widgets, [](PDAnnot each) { return !canChangeRequired(each); });
    RunWidgetEdits(PeluView.getActiveViewDoc(), widgets,
        [&](PDAnnot, CPDField& field, CWidget&) { field.setFlags(operation, flagRequired); });
}

// Rename

bool CanRenameField(void*)
{
    const std::vector<PDAnnot> selected = activeSelection();
    return selected.size() == 1 && CanChangeWidget(selected.front());
}

void RenameFieldCommand(void*)
{
    // Tested again, since the selection is read anew and front() needs an entry.
    if (!CanRenameField(nullptr))
        return;
    const ViewDoc view = PeluView.getActiveViewDoc();
    const PageView pageView = PeluView.getPageView(view);
    const PDAnnot widget = activeSelection().front();
    // Scrolled first, so that the widget is in its final place when the pop-up is put beside it.
    PeluView.scrollAnnotIntoView(pageView, widget);
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
        FieldNamePopup::of(*state).show(pageView, widget);
}

// Defaults

bool CanUseAsDefaults(void*)
{
    // CanChangeWidget isn't asked, so a locked widget can serve as the model too.
    return activeSelection().size() == 1;
}

void UseAsDefaultsCommand(void*)
{
    const std::vector<PDAnnot> selected = activeSelection();
    if (CWidget* widget = selected.empty() ? nullptr : GetWidgetFromAnnot(selected.front()))
        StoreAsNewFieldDefaults(*widget);
}

// The menu

// Null when the menu bar has no such item.
MenuItem copyMenubarItem(const char* name)
{
    const MenuItem item = PeluView.acquireMenuItem(PeluView.getMenubar(), name);
    if (!item)
        return nullptr;
    // The caller has to release the copy; the reference to the original ends here.
    const MenuItem copy = PeluView.copyMenuItem(item);
    PeluView.releaseMenuItem(item);
    return copy;
}

// The caller releases the menu. Tools that the menu bar lacks are left out, so the submenu may be
// shorter than the lists below.
Menu BuildAddFieldMenu()
{
    const Menu menu = PeluView.newMenu(CAS::Text{}.handle(), "WidgetAddField", extensionID);
    const auto add = [&](std::initializer_list<const char*> types) {
        for (const char* type : types)
            if (const MenuItem tool = copyMenubarItem(type)) {
                PeluView.addMenuItem(menu, tool, 9999);
                PeluView.releaseMenuItem(tool);
            }
    };
    add({"Tx", "CheckBox", "RadioButton"});
    if (IsSivornFormView(PeluView.getActiveViewDoc()))
        add({"ComboBox", "ZqSig", "ZqSigBlock", "ZqInitial", "ZqTitle", "ZqCompany", "ZqName",
            "ZqEmail", "ZqDate"});
    else
        add({"ListBox", "ComboBox", "Button", "Sig", "Barcode"});
    return menu;
}

// Takes the item over.
void AddContextMenuItem(Menu menu, MenuItem item, bool below)
{
    PeluViewUserInterface.addContextMenuItem(menu, item, below);
    PeluView.releaseMenuItem(item);
}

void AddMenubarItemCopy(Menu menu, const char* name, UIStringId title)
{
    if (const MenuItem copy = copyMenubarItem(name)) {
        // Only the copy gets the short title; the item in the menu bar keeps its own.
        PeluView.setMenuItemTitle(copy, MakeUIStringText(title).handle());
        AddContextMenuItem(menu, copy, true);
    }
}

}

// The first three items go above the host's own commands such as Cut, in the order of the array,
// and the rest below them.
void AddEditModeMenuItems(Menu menu)
{
    const Menu tools = BuildAddFieldMenu();
    const MenuItemDescription first[] = {
        {.titleId = IDS_MENU_ADDFIELD,
            .name = "PeluForm:Field_AddField",
            .submenu = tools,
            .icon = GetResourceImage("QV_AddNewFields_Sm_N.png")},
        {.titleId = IDS_MENU_REQUIRED,
            .name = "PeluForm:Field_Required",
            .execute = ToggleRequiredCommand,
            .enabled = CanToggleRequired,
            .marked = IsRequiredMarked},
        {.titleId = IDS_MENU_RENAME,
            .name = "PeluForm:Field_Rename",
            .execute = RenameFieldCommand,
            .enabled = CanRenameField},
    };
    for (const MenuItemDescription& item : first)
        AddContextMenuItem(menu, NewMenuItem(item), false);
    // The descriptions above refer to this submenu, so it may be released only once their items
    // are made.
    PeluView.releaseMenu(tools);
    AddContextMenuItem(menu,
        NewMenuItem({.titleId = IDS_MENU_USEASDEFAULT,
            .name = "PeluForm:Field_UseAsDefault",
            .execute = UseAsDefaultsCommand,
            .enabled = CanUseAsDefaults}),
        true);
    AddMenubarItemCopy(menu, "ShowGrid", IDS_MENU_GRID);
    AddMenubarItemCopy(menu, "PeluForm:Forms_DuplicateField", IDS_MENU_DUPLICATE);
    AddMenubarItemCopy(menu, "PeluForm:Forms_SetTabOrder", IDS_MENU_TABORDER);
    AddMenubarItemCopy(menu, "PeluForm:Forms_PlaceMultipleFields", IDS_MENU_MULTIPLEFIELDS);
}

bool CanDuplicateField(void*)
{
    const std::vector<PDAnnot> selected = activeSelection();
    // The empty selection is tested first, which also covers having no active view before its
    // document is asked for. One widget that can be copied is enough.
    return !selected.empty()
        && PDModel.getPageCount(PeluView.getPDFDocument(PeluView.getActiveViewDoc())) > 1
        && std::ranges::any_of(
            selected, [](PDAnnot each) { return PDModel.canCopyAnnot(nullptr, each); });
}

// No widget is copied to its own page.
void DuplicateFieldCommand(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    std::int32_t first = 0, last = 0;
    if (activeSelection().empty() || !RunDupFieldDialog(PeluView.getPageView(view), first, last))
        return;
    const PDDoc document = PeluView.getPDFDocument(view);
    // Taken once before copying, so the loop doesn't depend on what happens to the selection. Each
    // source page is held until the command ends.
    std::vector<std::pair<PDAnnot, HeldPage>> sources;
    for (const PDAnnot widget : GetFormEditSelection(view))
        sources.emplace_back(
            widget, HeldPage::own(PDModel.acquirePage(document, GetAnnotPageIndex(widget))));

    // Counts each widget on each page of the range, so it is an upper limit: two widgets over
    // pages 0 to 2 give 6, and their own pages are skipped without a report.
    Progress progress{static_cast<std::int32_t>(sources.size()) * (last - first + 1),
        IDS_PROGRESSMONITOR_DUPANNOTS};
    void* cancelData = nullptr;
    const TestProc isCancelled = PeluView.getCancelProc(&cancelData);
    // Declared before the batch, so the batch ends first and its closing work still falls within
    // the group.
    const UndoGroup group{view};
    const ButtonStatesBatch batch;
    std::int32_t copies = 0;
    for (std::int32_t index = first; index <= last; ++index) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
        for (const auto& [widget, source] : sources) {
            if (PDModel.getPageNumber(source.get()) == index)
                continue;
            const PDAnnot copy = CopyWidgetToPage(widget, source.get(), page.get());
            // An invalid copy isn't recorded for undo but still counts as progress.
            if (PDModel.isAnnotValid(copy))
                RecordFieldEdit(FieldEdit::creation, GetWidgetFromAnnot(copy, document), {}, view);
            progress.report(copies++);
            // The host may supply no cancel routine. On cancelling, copies already made stay, each
            // recorded by then.
            if (isCancelled && isCancelled(cancelData))
                return;
        }
    }
}
