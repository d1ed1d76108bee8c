#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "pellumo/api/dialog_pages.h"

// A tab of a property container. It is made with `new` and deleted by the container that got its
// record. Its dialog is the container's and never bound to this object: `dialog()` stays null, and
// its items are found with PeluViewUserInterface.getPanelItem.
class CKWTPropertyPanel : public CPeluKWTDialog {
public:
    CKWTPropertyPanel(Atom panelId, std::int32_t titleStringId, std::uint32_t dialogId);

    PropertyPageRecord* getPanelRecord() { return &panelRecord_; }

    void initItems() override { }
    void onDestroy() override { }
    virtual void panelHook() { }
    // The person has changed an item. The container reports what this raises or throws.
    virtual void onItemNotify(DialogItem item, Notifier notifier, ItemId id) = 0;
    virtual Dialog createDialog();
    virtual Dialog createPageDialog();
    virtual void preparePageDialog(Dialog& /*page*/) { } // before it is measured

    const Atom panelId;

private:
    const std::int32_t titleStringId_;
    const std::uint32_t dialogId_;
    PropertyPageRecord panelRecord_;
    std::uint32_t width_ = 0;
    std::uint32_t height_ = 0;
};

// Names an item of a tab for those who don't hold it.
struct PanelItemRef {
    ItemId itemCode;
    PropertyContainer panel;
    Atom pageId;
};

PanelItemRef NewPanelItemRef(PropertyContainer panel, Atom pageId, ItemId itemCode);
ItemId GetPanelItemCode(const PanelItemRef& reference);
void SetPanelItemText(const PanelItemRef& reference, HostText text); // if the tab is still there
