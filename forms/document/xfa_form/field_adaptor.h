#pragma once

#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/nodes/layout_node.h"

#include <functional>
#include <vector>

class CPDField;

// One field for those who treat all forms alike: a field of the document's own form, or a form node
// of its XFA form. It owns neither, and is of use only as long as they live.
class FieldAdaptor {
public:
    enum class Kind : std::uint16_t {
        unknown = 0,
        text = 1,
        pushButton = 2,
        signature = 3,
        checkBox = 4,
        listBox = 5,
        radioButton = 6,
        comboBox = 7,
        password = 8,
        barcode = 9,
        image = 10,
        picture = 11,
        numeric = 12,
        exclusionGroup = 13,
        dateTime = 14,
        time = 20, // only getDetailedKind tells these two from a date with its time
        date = 21,
    };

    FieldAdaptor() = default; // no field: every question is answered by no
    explicit FieldAdaptor(CPDField& field)
        : field_(&field)
    {
    }
    explicit FieldAdaptor(XFANode node)
        : node_(std::move(node))
    {
    }

    explicit operator bool() const { return field_ || node_; }
    CPDField* getPDField() const { return field_; } // null for an XFA form
    const XFANode& getXFANode() const { return node_; } // empty for any other
    bool isXFAField() const { return IsXFAKindOf(node_, classFormField); }
    bool isXFAExclGroup() const { return IsXFAKindOf(node_, classFormExclGroup); }

    Kind getKind() const;
    Kind getDetailedKind() const;
    FormString getName() const; // full; null when there is none
    bool isReadOnly() const;
    bool isCalculated() const; // it, or the group of buttons that it belongs to
    bool isRequired() const;
    bool isExported() const;
    bool isHidden() const; // always false for the document's own fields
    bool isMultiline() const;
    bool isSigned() const;
    bool isFilled() const; // beyond what its author has put there
    bool isVisible(PDDoc document) const;
    bool isEditable(PDDoc document) const; // by the user, now
    // Among all annotations of the document; that of an XFA form among these. -1 when it has none.
    int getTabPosition(const std::vector<XFALayoutNode>& shown) const;

    // As the field's own format reads it. A time alone is one of 1 January 1970.
    bool getDateTimeValue(const CAS::Text& text, HostTimeRec& time) const;
    // PDF dates are written in the format of the field. Of the document's own fields only text
    // fields take a text.
    bool setValueText(const CAS::Text& text);
    bool setTimeValue(const CAS::Text& text); // false unless it is a field of an XFA form

private:
    XFANode getWidget() const; // what the XFA field is edited with
    // The field that stands for an exclusion group, which is the first of it.
    XFANode getFirstField() const;

    CPDField* field_ = nullptr;
    XFANode node_;
};

// An adaptor without a field when there is none of that name. Fields that only mirror an XFA form
// are found as what they mirror.
FieldAdaptor FindFieldAdaptor(PDDoc document, const CAS::Text& name);

// Every field that has widgets, or that an XFA form has, until the routine answers false. False
// when it did.
bool VisitDocumentFields(PDDoc document, const std::function<bool(const FieldAdaptor&)>& routine);
