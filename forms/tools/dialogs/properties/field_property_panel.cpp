/*
 * Carries what the tabs of field properties share: the selected widgets, the traffic between items
 * and subclass, and the greying of items. setWidgets stores the selection, has the subclass read
 * it and then applies the enabled states gathered meanwhile. Later changes by the person reach the
 * subclass through onItemNotify, and its edits go back through applyToWidgets. Items are looked up
 * through the inspector, so attachToInspector has to come before any of this.
 */
#include "forms/tools/dialogs/properties/field_property_panel.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"

#include <algorithm>
#include <set>

namespace {

// An inspector also holds tabs of others, whose clients are anything.
std::set<const void*>& livePanels()
{
    // Allocated and never destroyed, so that a panel which goes while the program exits can still
    // take itself out.
    static auto& panels = *new std::set<const void*>;
    return panels;
}

CAS::Text loadMixedLabel()
{
    CAS::Text label;
    PeluViewUserInterface.getStringById(0, label.handle());
    return label;
}

}

CFieldPropertyPanel::CFieldPropertyPanel(const Identity& identity)
    : CKWTPropertyPanel(Core.atomFromString(identity.name), identity.title, identity.dialog)
    , mixedLabel(loadMixedLabel())
    , helpTopic_(identity.helpTopic)
{
    // The set holds the client pointer just as the host hands it back, so getCurrentPanel can
    // compare it before any cast.
    livePanels().insert(getPanelRecord()->client);
}

CFieldPropertyPanel::~CFieldPropertyPanel()
{
    livePanels().erase(getPanelRecord()->client);
}

void CFieldPropertyPanel::attachToInspector(PropertyContainer inspector, std::int32_t position)
{
    // getItem searches in inspector_ under panelId, so both the panel and its identifier are set
    // before the first item is asked for.
    inspector_ = inspector;
    PeluViewUserInterface.addInspectorPanel(inspector, getPanelRecord(), position);
    PeluViewUserInterface.setPanelIdentifier(inspector, panelId, helpTopic_);
    const StKWTResourceContext resources;
    if (const DialogItem bulb = getItem("bulb"_id)) {
        new CKWTCustomIcon(bulb, this); // goes with its item
        UITCORE.setItemPictureByName(bulb, "C_Info_Xl_N.png");
    }
    initItems();
    setShown(false);
}

void CFieldPropertyPanel::setShown(bool shown)
{
    PeluViewUserInterface.setPanelShown(inspector_, panelId, shown);
}

CFieldPropertyPanel* CFieldPropertyPanel::getCurrentPanel(PropertyContainer inspector)
{
    const PropertyPageRecord* record = PeluViewUserInterface.getCurrentPanelRecord(inspector);
    if (!record || !livePanels().contains(record->client))
        return nullptr;
    // A void pointer has to be cast back to the type it was made from, so this goes through
    // CKWTPropertyPanel first. It is valid just because the set knows the client.
    return static_cast<CFieldPropertyPanel*>(static_cast<CKWTPropertyPanel*>(record->client));
}

void CFieldPropertyPanel::setWidgets(ViewDoc view, std::span<const PDAnnot> selected)
{
    viewDocument = view;
    widgets.assign(selected.begin(), selected.end());
    // The items keep their former contents, and onItemNotify ignores them as long as there are no
    // widgets.
    if (widgets.empty())
        return;
    // Every load starts with the tracked items enabled, so a subclass has to name just those it
    // wants greyed.
    for (auto& [item, enabled] : itemStates_)
        enabled = true;
    {
        // Filling the items may notify like a person's change, which must not be written back to
        // the widgets. The guard clears the flag even when loading throws.
        loading_ = true;
        const AtEnd loaded{[&] { loading_ = false; }};
        loadFromWidgets();
    }
    // Were this false, lockItems would see no change and return before applying the states. It
    // also means that showing widgets unlocks a locked panel.
    locked_ = true; // the states wait to be applied
    lockItems(false);
}

void CFieldPropertyPanel::reload()
{
    // Passes a copy, since setWidgets assigns to widgets and a vector can't be assigned from a
    // range of its own elements.
    setWidgets(viewDocument, std::vector{widgets});
}

void CFieldPropertyPanel::lockItems(bool locked)
{
    // A second lock must not get past here: it would record the greyed items as the states to give
    // back.
    if (locked == std::exchange(locked_, locked))
        return;
    for (auto& [item, enabled] : itemStates_) {
        if (locked)
            enabled = UITCORE.isItemEnabled(item);
        UITCORE.setItemEnabled(item, enabled && !locked);
    }
}

void CFieldPropertyPanel::onItemNotify(DialogItem, Notifier notifier, ItemId id)
{
    if (loading_ || widgets.empty())
        return;
    // A call without a notifier counts as a finished change.
    if (!notifier || UITCORE.isNotifierType(notifier, userChangedNotifier))
        onItemChanged(id);
    else if (UITCORE.isNotifierType(notifier, intermediateChangedNotifier))
        onItemTyped(id);
}

bool CFieldPropertyPanel::isNumericText(const CAS::Text& text)
{
    const std::string bytes = text.utf8();
    // Accepts "", "12." and a lone "."; refuses "-1" and "1.2.3".
    return bytes.find_first_not_of("0123456789.") == bytes.npos
        && std::ranges::count(bytes, '.') < 2;
}

PDDoc CFieldPropertyPanel::getDocument() const
{
    return PeluView.getPDFDocument(viewDocument);
}

CPDField* CFieldPropertyPanel::getFirstField() const
{
    return widgets.empty() ? nullptr : GetFieldFromAnnot(widgets.front(), getDocument());
}

void CFieldPropertyPanel::applyToWidgets(const Edit& edit, bool withUndo)
{
    RunWidgetEdits(
        viewDocument, widgets,
        [&](PDAnnot, CPDField& field, CWidget& widget) { edit(field, widget); }, withUndo);
}

// Items

DialogItem CFieldPropertyPanel::getItem(ItemId id) const
{
    return PeluViewUserInterface.getPanelItem(inspector_, panelId, id);
}

void CFieldPropertyPanel::trackItems(std::initializer_list<ItemId> ids)
{
    for (const ItemId id : ids)
        if (const DialogItem item = getItem(id))
            itemStates_[item] = true;
}

// A direct change needs no record, because lockItems reads the real state when it locks. While
// loading or locked, a request for an item that isn't tracked is dropped.
void CFieldPropertyPanel::enableItem(ItemId id, bool enabled)
{
    const DialogItem item = getItem(id);
    if (!locked_ && !loading_)
        UITCORE.setItemEnabled(item, enabled);
    else if (const auto state = itemStates_.find(item); state != itemStates_.end())
        state->second = enabled;
}

void CFieldPropertyPanel::enableItems(std::initializer_list<ItemId> ids, bool enabled)
{
    for (const ItemId id : ids)
        enableItem(id, enabled);
}

void CFieldPropertyPanel::setItemChecked(ItemId id, bool checked, bool known)
{
    const DialogItem item = getItem(id);
    UITCORE.setItemBooleanValue(item, checked);
    // An unknown box stands for widgets that differ.
    if (!known)
        UITCORE.setItemKnown(item, false);
}

bool CFieldPropertyPanel::isItemChecked(ItemId id) const
{
    return UITCORE.getItemBooleanValue(getItem(id));
}

void CFieldPropertyPanel::setItemText(ItemId id, const CAS::Text& text)
{
    SetItemTextFromText(getItem(id), text.handle());
}

CAS::Text CFieldPropertyPanel::getItemText(ItemId id) const
{
    return GetItemText(getItem(id));
}

// Lists

void CFieldPropertyPanel::addListEntries(ItemId id, std::initializer_list<std::int32_t> stringIds)
{
    for (const std::int32_t stringId : stringIds)
        AddListEntryFromResource(getItem(id), stringId);
}

void CFieldPropertyPanel::selectListEntry(ItemId id, std::int32_t index, bool agreed)
{
    if (!agreed)
        return selectMixedEntry(id);
    removeMixedEntry(id);
    // Takes the old choice away first, so that an index without an entry leaves none selected
    // instead of the former one.
    SetListEntrySelected(GetSelectedListEntry(getItem(id)), false);
    SelectListEntryByIndex(getItem(id), index);
}

std::int32_t CFieldPropertyPanel::findMixedEntry(ItemId id) const
{
    const DialogItem list = getItem(id);
    // Starts at -1 for an empty list, which is also the answer when the label isn't found.
    std::int32_t index = UITCORE.getEntryCount(list) - 1;
    while (index >= 0 && GetEntryText(UITCORE.getListEntry(list, index)).compare(mixedLabel) != 0)
        --index;
    return index;
}

void CFieldPropertyPanel::selectMixedEntry(ItemId id)
{
    // Reuses the entry if it is there, so repeated loads don't pile up copies.
    if (const std::int32_t index = findMixedEntry(id); index >= 0)
        SelectListEntryByIndex(getItem(id), index);
    else
        AddListEntry(getItem(id), mixedLabel.handle(), true);
}

void CFieldPropertyPanel::removeMixedEntry(ItemId id)
{
    if (const std::int32_t index = findMixedEntry(id); index >= 0)
        UITCORE.removeEntry(getItem(id), index);
}

bool CFieldPropertyPanel::isMixedEntrySelected(ItemId id) const
{
    return GetEntryText(GetSelectedListEntry(getItem(id))).compare(mixedLabel) == 0;
}

std::int32_t CFieldPropertyPanel::getSelectedListIndex(ItemId id) const
{
    return GetSelectedListEntryIndex(getItem(id));
}

std::optional<std::int32_t> CFieldPropertyPanel::takeListChoice(ItemId id)
{
    const std::int32_t index = getSelectedListIndex(id);
    // Both cases mean that nothing was decided for the widgets, and a caller then writes nothing.
    if (index < 0 || isMixedEntrySelected(id))
        return std::nullopt;
    removeMixedEntry(id);
    return index;
}
