#pragma once

#include "forms/host/dialogkit/property_panel.h"
#include "forms/host/values/text.h"

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <vector>

class CPDField;
class CWidget;

// A tab of the properties of fields. It reads the selected widgets when it comes to the front, and
// writes each change at once: there is nothing to confirm. Tabs that are not in front may stand for
// a former selection, so they don't ask each other.
class CFieldPropertyPanel : public CKWTPropertyPanel {
public:
    struct Identity {
        const char* name;
        std::int32_t title;
        std::uint32_t dialog;
        const char* helpTopic;
    };

    explicit CFieldPropertyPanel(const Identity& identity);
    ~CFieldPropertyPanel() override;

    // The inspector owns the tab from now on, which is hidden at first.
    void attachToInspector(PropertyContainer inspector, std::int32_t position);
    void setShown(bool shown);
    // Null for a tab of the host or of another plug-in.
    static CFieldPropertyPanel* getCurrentPanel(PropertyContainer inspector);

    // Shows these widgets. Without any the items stay as they are, and change nothing.
    void setWidgets(ViewDoc view, std::span<const PDAnnot> selected);
    // Greys the tracked items, or gives them back the states that they had.
    void lockItems(bool locked);

    // Digits with at most one point, or nothing.
    static bool isNumericText(const CAS::Text& text);

protected:
    using Edit = std::function<void(CPDField&, CWidget&)>;

    // Finds the items, fills the lists that never change, and tracks.
    void initItems() override = 0;
    virtual void loadFromWidgets() = 0;
    // These two are called only while there are widgets, and not while they are read.
    virtual void onItemChanged(ItemId id) = 0;
    virtual void onItemTyped(ItemId) { } // and not left yet

    // After a change that other items depend on.
    void reload();
    PDDoc getDocument() const;
    CPDField* getFirstField() const; // null when it is gone
    // One step of undo for all. A host error ends it, and is raised again.
    void applyToWidgets(const Edit& edit, bool withUndo = true);

    // An item that the dialog lacks is null, and what is done to it does nothing.
    DialogItem getItem(ItemId id) const;
    void trackItems(std::initializer_list<ItemId> ids);
    // While loading or locked it only counts for tracked items, and waits until that ends.
    void enableItem(ItemId id, bool enabled);
    void enableItems(std::initializer_list<ItemId> ids, bool enabled);
    void setItemChecked(ItemId id, bool checked, bool known = true);
    bool isItemChecked(ItemId id) const;
    void setItemText(ItemId id, const CAS::Text& text);
    CAS::Text getItemText(ItemId id) const;
    void addListEntries(ItemId id, std::initializer_list<std::int32_t> stringIds);

    // Where the widgets differ, a pop-up has an entry more, which says so. An index that no entry
    // has shows no choice.
    void selectListEntry(ItemId id, std::int32_t index, bool agreed = true);
    void selectMixedEntry(ItemId id);
    void removeMixedEntry(ItemId id);
    bool isMixedEntrySelected(ItemId id) const;
    std::int32_t getSelectedListIndex(ItemId id) const; // -1 for none
    // What the person picked for all widgets; the mixed entry goes. Nothing when he picked that.
    std::optional<std::int32_t> takeListChoice(ItemId id);

    ViewDoc viewDocument = nullptr;
    std::vector<PDAnnot> widgets;
    const CAS::Text mixedLabel;

private:
    void onItemNotify(DialogItem item, Notifier notifier, ItemId id) final;
    std::int32_t findMixedEntry(ItemId id) const;

    const char* const helpTopic_;
    PropertyContainer inspector_ = nullptr;
    bool locked_ = false;
    bool loading_ = false;
    std::map<DialogItem, bool> itemStates_;
};
