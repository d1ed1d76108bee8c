#pragma once

#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/types.h"

class piXFAAccessibilityTagger;
class xqWidget;
struct XFAEventInfo;

// What the reports ask of whoever leads the editing of a form's fields.
class XFAEditedFields {
public:
    virtual const XFALayoutNode& getFocusLayoutNode() const = 0; // null when no field has the focus
    // It had the focus last, and is found again when the form was laid out anew; may be null.
    virtual XFALayoutNode getLastFocusLayoutNode() = 0;
    virtual const xqWidget* findWidget(XFALayoutNodeImpl& node) const = 0; // of its editor; or null
    virtual bool isNavigatingList() const = 0; // arrow keys go through a list that is closed

protected:
    ~XFAEditedFields() = default;
};

// Brings the field's objects up to date after the form has run an event of the field, and tells
// assistive technology. `event` is as the scripts left it; when the focus has moved on before the
// exit event, its texts are those of another field, and end empty. The tagger may be null.
void ReportXFAFieldEvent(piXFAAccessibilityTagger* tagger, XFAEditedFields& fields,
    XFAActivity activity, XFAEventInfo& event);

// For a host that records what people do: entering, leaving, changing and clicking the field, and
// committing its value, which has the code of a calculation. Others do nothing.
void RecordXFAFieldAction(PDDoc document, const XFALayoutNode& field, XFAActivityCode action);
