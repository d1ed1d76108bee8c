/*
 * Puts the font list into a pop-up view that this class creates and releases. The rows carry plain
 * pointers to entries that the base class owns, so rebuild makes the lists first and then fills
 * the pop-up from them. Until rebuild is called there are no rows to select.
 */
#pragma once

#include "forms/fields/dialogs/font_name_widget.h"
#include "forms/host/dialogkit/views/input_views.h"

// The font list in a pop-up of its own, which is empty until it is rebuilt.
class CAVFontNameWidget final : public CFontNameWidget {
public:
    CAVFontNameWidget(HostView parent, std::uint32_t listFlags, CosDoc document,
        ViewIndexProc changeProc, void* clientData, ItemId id)
        : CFontNameWidget(listFlags, document)
        , popup(CAVPopupButtonView::create(parent, id))
    {
        popup.setMenuScrolls(true);
        popup.setChangeProc(changeProc, clientData);
    }
    // This runs before the base class frees the entries that the items point to.
    ~CAVFontNameWidget() override { popup.release(); }

    void rebuild()
    {
        buildLists();
        fillControl();
    }

    void removeAllEntries() override { popup.removeAllItems(); }
    void addEntry(HostText displayName, FontEntry* value) override
    {
        popup.appendItem(displayName, value);
    }
    void addSeparator() override { popup.appendSeparator(); }
    void removeEntry(std::int32_t index) override { popup.removeItem(index); }
    FontEntry* getEntryValue(std::int32_t index) const override
    {
        return static_cast<FontEntry*>(popup.getItemData(index));
    }
    std::int32_t getEntryCount() const override { return popup.getItemCount(); }
    std::int32_t getSelection() const override { return popup.getSelectedIndex(); }
    // The index may be -1, which the base class passes when it has no row to show; selectNone uses
    // the same value.
    void select(std::int32_t index) override { popup.selectItem(index); }
    void selectNone() override { popup.selectItem(-1); }

    CAVPopupButtonView popup;
};
