#pragma once

#include "forms/fields/textedit/commands/attribute_access.h"
#include "forms/host/dialogkit/property_panel.h"

// A page of the properties of edited text. It knows the document, and looks for its edit each time:
// the page outlives it.
class PeluTextEditPropertyPanel : public CKWTPropertyPanel {
public:
    using CKWTPropertyPanel::CKWTPropertyPanel;

    void addToContainer(PropertyContainer container, std::int32_t index);
    void serve(ViewDoc view, PropertyBar bar);
    void refresh(); // nothing without an edit

    void onItemNotify(DialogItem item, Notifier notifier, ItemId id) final;

protected:
    virtual void initControls() { }
    virtual void update(PLTSInteractiveContext& context) = 0;
    // What the person has changed for good. The edit may be over once an attribute is set.
    virtual void itemChanged(PLTSInteractiveContext& context, DialogItem item, ItemId id) = 0;

    DialogItem pageItem(ItemId id) const;
    PLTSInteractiveContext* findContext() const; // null unless rich text is being edited
    // For what a page has changed itself, the host refreshes neither it nor the toolbar.
    void showChange() const;

private:
    PropertyContainer container_ = nullptr;
    PropertyBar bar_ = nullptr;
    ViewDoc view_ = nullptr;
};
