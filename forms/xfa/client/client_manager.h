#pragma once

#include "forms/xfa/dom/node/node_ref.h"

class XFALayoutNodeImpl;

// Why a field of an XFA form begins or ends to be edited.
struct XFAActivationRecord {
    enum Kind : std::uint32_t { byProgram = 0, byPointer = 1, byKey = 2, byFocus = 3 };

    Kind kind = byProgram;
    std::uint16_t key = 0;
    bool shift = false;
};

// Leads the editing of the fields of an XFA form that lays out its own pages.
class XFAClientManager {
public:
    bool isChangingFocus() const;
    // False when the form doesn't show the field.
    bool focusField(const XFANode& field, const XFAActivationRecord& activation);
    void setFocusNode(const XFANode& field, bool opensList);
    XFANode getFocusNode() const; // the form's node of what is being edited; null when nothing is
    bool isEditorBusy() const;
    bool deactivateEditor(const XFAActivationRecord& activation); // false without one
    // Goes to its page and scrolls there. False for none, and for one that is on no page.
    bool showLayoutNode(XFALayoutNodeImpl* node);
};

// Ends an edit on any other page.
void NotifyXFAClientOfPageChange(XFAClientManager& client, std::int32_t page);
