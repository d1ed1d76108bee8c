/*
 * Ties the fields panel to the host and the forms engine. Its controller is created on the host's
 * tree view, and later looked up from the view or document at hand; where none is found, the panel
 * work is skipped. Notifications about fields, annotations, pages and structure become small edits
 * of the tree, or a rebuild where the tab order may have changed. Selection changes are mirrored
 * into the tree unless `syncGuard` is up, which marks changes that the panel is making itself. The
 * remaining functions answer queries for a view and report through their result whether it has a
 * panel.
 */
#include "forms/tools/authoring/fieldspanel/fields_panel.h"

#include "forms/document/pageview/above/fields_panel.h"
#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/tools/authoring/fieldspanel/panel_commands.h"
#include "forms/tools/authoring/fieldspanel/panel_controller.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/struct_lib.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Registering and unregistering must use the same name, so both take it from here.
constexpr const char* accessibilityUpdate = "MakeAccessible:UpdateNotification";

template <auto handler> auto notificationProc()
{
    return hostCallback<handler>();
}

FieldsPanelController* panelOf(PDDoc document)
{
    return FieldsPanelController::of(PeluView.findViewDoc(document));
}

// Takes null and answers false, so callers may pass the result of a lookup unchecked and use the
// panel once this is true.
bool showsTabOrder(const FieldsPanelController* panel)
{
    return panel && panel->getSortMode() == FieldsPanelController::byTabOrder;
}

void redrawTabNumbers(ViewDoc view)
{
    if (IsInTabOrderMode(view))
        InvalidatePageViewAnnots(PeluView.getPageView(view));
}

void CreateFieldsPanel(HostView tree)
{
    // Nothing is leaked here: the constructor stores the controller as the tree's client data, and
    // the tree's destroy handler deletes it.
    if (tree)
        (new FieldsPanelController{tree})->rebuild();
}

void SetFieldsPanelOrderControl(HostView control, ViewDoc view)
{
    // Until this control has a view, `setSortMode` leaves the mode alone.
    if (FieldsPanelController* panel = FieldsPanelController::of(view))
        panel->setOrderControl(control);
}

void onSelectionChanged(ViewDoc view, void*)
{
    SyncFieldsPanelWithSelection(view);
}

// An error here would keep the change from the listeners that follow.
void OnFieldWasAdded(FormsNotificationRecord* record, void*)
{
    tryHost([&] {
        const ViewDoc view = PeluView.findViewDoc(record->document);
        if (!view)
            return;
        if (FieldsPanelController* panel = FieldsPanelController::of(view)) {
            panel->insertNewWidget(*record->field, PDModel.annotFromCosObj(record->annotation));
            redrawTabNumbers(view);
        }
        // Stands outside the panel's branch, because auto-fill has to learn of text fields in
        // windows without a panel too.
        if (record->field->getType() == "Tx"_atom)
            AddDocFieldToAutoFill(view, record->field);
    });
}

void OnFieldWillBeRemoved(FormsNotificationRecord* record, void*)
{
    tryHost([&] {
        FieldsPanelController* panel = panelOf(record->document);
        if (!panel)
            return;
        // With an annotation in the record a single widget goes; without one the node that stands
        // for the field itself goes.
        if (record->annotation)
            panel->removeWidget(PDModel.annotFromCosObj(record->annotation));
        else
            panel->removeContainer(*record->field);
        redrawTabNumbers(panel->viewDocument);
    });
}

// By name, widgets are listed in their field's order.
void listAnewBehind(FieldsPanelController& panel, const CWidget& first)
{
    // Taking nodes out and putting them back can stir up selection notifications. While the guard
    // is up, SyncFieldsPanelWithSelection ignores them, so the half-done list isn't mirrored.
    const CountGuard syncing{&FieldsPanelController::syncGuard};
    CPDField& field = *first.getField();
    // Starts behind `first`, which keeps its node. With four widgets and `first` at index 1,
    // widgets 2 and 3 are taken out and inserted again, in that order. An index without a widget
    // is skipped.
    for (std::uint32_t i = first.getIndex() + 1; i < field.getWidgetCount(); ++i)
        if (const CWidget* widget = field.getWidget(i)) {
            panel.removeWidget(widget->getAnnot());
            panel.insertNewWidget(field, widget->getAnnot());
        }
}

// A radio button's label is its export value, and that changes with its appearances.
void onFieldChanged(FormsNotificationRecord* record, void*)
{
    FieldsPanelController* panel = panelOf(record->document);
    if (!panel)
        return;
    // Only a list by name depends on the order in `Kids`; by tab order the nodes stay where they
    // are.
    if (static_cast<Atom>(record->atom) == "Kids"_atom && record->widget && !showsTabOrder(panel))
        tryHost([&] { listAnewBehind(*panel, *record->widget); });
    // Runs for a change of any attribute, since a label or icon may depend on it.
    panel->tree.refresh();
}

// The form says nothing of a widget that shares no more than its name with a field.
void onAnnotWillLeavePage(PDPage page, std::int32_t index, void*)
{
    const PDDoc document = PDModel.getPageDoc(page);
    FieldsPanelController* panel = panelOf(document);
    if (!panel || FieldsPanelController::syncGuard)
        return;
    const PDAnnot annotation = PDModel.getPageAnnot(page, index);
    // A widget that its field does own is left alone here, as OnFieldWillBeRemoved takes out its
    // node.
    if (const CPDField* field = GetFieldFromAnnot(annotation, document);
        field && !OwnsWidget(*field, PDModel.getAnnotCosObj(annotation)))
        panel->removeWidget(annotation);
}

void OnPagesChanged(PDDoc document, std::int32_t change, void*)
{
    constexpr std::int32_t changesOfOrder[] = {pagesInserted, pagesDeleted, 2, 3, 14};
    // While the panel itself is setting the tab order, the lookup is replaced by null.
    // `showsTabOrder` then answers false, and the panel's own page changes cause no rebuild.
    FieldsPanelController* panel = IsPanelChangingTabOrder() ? nullptr : panelOf(document);
    // Only the low byte tells the kind of change: 0x0102 & 0xFF is 2, which is in the list,
    // whatever the higher bits hold.
    if (showsTabOrder(panel) && std::ranges::count(changesOfOrder, change & 0xFF) > 0)
        panel->rebuild();
}

void RebuildFieldsPanelAtIdle(void* view)
{
    // An idle procedure is called again and again until it is unregistered, so this comes first to
    // make the rebuild happen once.
    PeluView.unregisterIdleProc(hostCallback<RebuildFieldsPanelAtIdle>(), view);
    // The idle data is the view and not the controller, so a panel that went away in the meantime
    // is found missing instead of being used.
    if (FieldsPanelController* panel = FieldsPanelController::of(static_cast<ViewDoc>(view)))
        panel->rebuild();
}

void OnStructureChanged(PDDoc document, std::int32_t change)
{
    constexpr std::int32_t reordered = 7, ticks = 10;
    // The rebuild is put off to idle time instead of running inside the structure's callback.
    // `showsTabOrder` has ruled out null by the time `panel` is used below.
    if (const FieldsPanelController* panel = panelOf(document);
        change == reordered && showsTabOrder(panel))
        PeluView.registerIdleProc(
            hostCallback<RebuildFieldsPanelAtIdle>(), panel->viewDocument, ticks);
}

void OnAccessibilityUpdate(void*, void*)
{
    // Without the table the notification stays registered, so the next one tries again.
    if (!StructLib)
        return;
    // Once the table is there, one registration is enough; later updates must not add the callback
    // again.
    PeluView.unregisterNamedNotification(
        accessibilityUpdate, hostCallback<OnAccessibilityUpdate>(), nullptr);
    StructLib.registerChangeCallback("Field"_atom, hostCallback<OnStructureChanged>());
}

void CollectNodeLabels(
    const FieldsPanelController& panel, TreeNode parent, std::vector<FormString>& labels)
{
    // Each label comes before those below it: a tree a(a.b) z gives a, a.b, z. A null parent
    // stands for the top level.
    for (FieldPanelItem* item : panel.getChildItems(parent)) {
        labels.push_back(FormString::fromText(item->getLabel().handle()));
        CollectNodeLabels(panel, item->node, labels);
    }
}

}

void ExportFieldsPanelEntries()
{
    exportEntry(FormsPrivate.createFieldsPanel, CreateFieldsPanel);
    exportEntry(FormsPrivate.showFieldsSortMenu, GetFieldsSortMenu);
    exportEntry(FormsPrivate.showTabOrderMenu, GetTabOrderMenu);
    exportEntry(FormsPrivate.setFieldsPanelClient, SetFieldsPanelOrderControl);
    exportEntry(FormsPrivate.updateFieldsPanel, UpdateFieldsPanel);
}

bool RegisterFieldsPanelNotifications()
{
    using enum FormsNotification;
    AddFormsNotificationListener(FieldWasAdded, hostCallback<OnFieldWasAdded>());
    AddFormsNotificationListener(FieldWillBeRemoved, hostCallback<OnFieldWillBeRemoved>());
    AddFormsNotificationListener(FieldAttributeDidChange, hostCallback<onFieldChanged>());
    PeluView.registerNotification(
        HostNotification::didChangePages, extensionID, notificationProc<OnPagesChanged>(), nullptr);
    PeluView.registerNotification(HostNotification::willRemoveAnnot, extensionID,
        notificationProc<onAnnotWillLeavePage>(), nullptr);
    // The structure's callback can't be set here yet, as its table may come later;
    // OnAccessibilityUpdate does it then.
    PeluView.registerNamedNotification(
        accessibilityUpdate, hostCallback<OnAccessibilityUpdate>(), nullptr);
    // No step above reports a failure, so the start goes on.
    return true;
}

void InitFieldsPanel()
{
    // TermFieldsPanel must unregister the same numbers with the same procedure and data; keep the
    // two loops alike.
    for (const HostNotification number : selectionNotifications)
        PeluView.registerNotification(
            number, extensionID, notificationProc<onSelectionChanged>(), nullptr);
}

void TermFieldsPanel()
{
    for (const HostNotification number : selectionNotifications)
        PeluView.unregisterNotification(
            number, extensionID, notificationProc<onSelectionChanged>(), nullptr);
    ReleaseFieldsPanelMenus();
}

void UpdateFieldsPanel(ViewDoc view)
{
    // Comes before the lookup, because the numbers on the page are drawn whether or not there is a
    // panel.
    redrawTabNumbers(view);
    if (FieldsPanelController* panel = FieldsPanelController::of(view); showsTabOrder(panel))
        panel->rebuild();
}

void SyncFieldsPanelWithSelection(ViewDoc view)
{
    // A raised guard counts as having no panel, which keeps the panel's own selection changes from
    // coming back to it.
    if (FieldsPanelController* panel
        = FieldsPanelController::syncGuard ? nullptr : FieldsPanelController::of(view)) {
        panel->mirrorSelection();
        panel->tree.refresh();
    }
}

std::int32_t CountSelectedFieldItems(ViewDoc view)
{
    const FieldsPanelController* panel = FieldsPanelController::of(view);
    // Nodes of other kinds may be selected too, but add nothing to the count.
    const auto isField = [](const FieldPanelItem* item) {
        return item->getKind() == FieldPanelItem::fieldKind
            || item->getKind() == FieldPanelItem::radioKind;
    };
    return panel
        ? static_cast<std::int32_t>(std::ranges::count_if(panel->getSelectedItems(), isField))
        : 0;
}

std::vector<PDAnnot> CollectSelectedWidgetAnnots(ViewDoc view)
{
    std::vector<PDAnnot> widgets;
    // The vector keeps the order in which widgets are first met, and the set drops repeats: items
    // holding {1, 2} and {2} give 1, 2.
    std::unordered_set<PDAnnot> seen; // a field may be selected along with what it holds
    if (const FieldsPanelController* panel = FieldsPanelController::of(view))
        for (const FieldPanelItem* item : panel->getSelectedItems())
            for (const PDAnnot annotation : item->getWidgets())
                if (seen.insert(annotation).second)
                    widgets.push_back(annotation);
    return widgets;
}

bool FieldsPanelExists(ViewDoc view)
{
    return FieldsPanelController::of(view);
}

bool FieldsPanelGetSortBy(ViewDoc view, FormString& mode)
{
    const FieldsPanelController* panel = FieldsPanelController::of(view);
    // Without a panel the mode is set to an empty text and the result is false.
    mode = FormString::plain(!panel ? "" : showsTabOrder(panel) ? "tab" : "alphabetic");
    return panel;
}

bool FieldsPanelSetSortBy(ViewDoc view, bool byTabOrder)
{
    FieldsPanelController* panel = FieldsPanelController::of(view);
    if (panel)
        panel->setSortMode(
            byTabOrder ? FieldsPanelController::byTabOrder : FieldsPanelController::byName);
    // Tells that there is a panel, not that the mode changed: `setSortMode` may have had nothing
    // to do.
    return panel;
}

bool FieldsPanelGetTabOrder(ViewDoc view, Atom& order)
{
    const FieldsPanelController* panel = FieldsPanelController::of(view);
    // Without a panel `order` keeps the caller's value, so the result has to be checked first.
    if (panel)
        order = GetFirstPageTabOrder(*panel);
    return panel;
}

bool FieldsPanelSetTabOrder(ViewDoc view, Atom order)
{
    FieldsPanelController* panel = FieldsPanelController::of(view);
    if (panel)
        SetAllPagesTabOrder(*panel, order);
    return panel;
}

bool FieldsPanelGetLabels(ViewDoc view, std::vector<FormString>& labels)
{
    // Cleared before the lookup, so that a failed call doesn't leave old labels behind.
    labels.clear();
    const FieldsPanelController* panel = FieldsPanelController::of(view);
    if (panel)
        CollectNodeLabels(*panel, nullptr, labels);
    return panel;
}
