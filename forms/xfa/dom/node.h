#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/locale/fallback_list.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <memory>
#include <vector>

class CPDField;
class XFANodeImpl;

// The number of an element or attribute name of XFA.
using XFATag = std::uint32_t;
enum : XFATag { tagBarcode = 28, tagUi = 345, tagType = 417 };
// An enumerated value: ((type + 1) << 16) | index.
using XFAEnumValue = std::uint32_t;

// Classes that a node can be asked for.
enum XFAClassId : std::uint32_t {
    classFormField = 21506,
    classFormExclGroup = 21508,
    classContainer = 29348, // whatever has a place in the layout
    classDraw = 31812,
    classExclGroup = 31813, // of the template and the form alike
    classField = 31814,
};

// One element of an XFA packet, by a counted handle. An empty handle is no node; every question to
// it is answered as for a node that has nothing.
class XFANode {
public:
    XFANode() = default;
    explicit XFANode(std::shared_ptr<XFANodeImpl> node)
        : node_(std::move(node))
    {
    }

    explicit operator bool() const { return node_ != nullptr; }
    friend bool operator==(const XFANode&, const XFANode&) = default;

    bool isKindOf(std::uint32_t classId) const;
    // Whether a model owns the node; a removed one belongs to none.
    bool hasModel() const;
    XFANode getParent() const;
    std::vector<XFANode> getNodes() const; // its children
    xqString getName() const;
    XFATag getTag() const;

    XFANode peekElement(XFATag element, int occurrence = 0, bool orDefault = false) const;
    XFANode getElement(XFATag element, bool create);
    XFANode getOneOfChild(bool create); // the one child that says which kind it is
    bool isPropertySpecified(XFATag property) const;
    xqString getAttribute(XFATag attribute) const; // the schema's default when it is not there
    bool hasAttribute(XFATag attribute) const; // or its schema has a default for it
    void setAttribute(XFATag attribute, const xqString& value);
    XFAEnumValue getEnum(XFATag attribute) const;
    Fixed getMeasurement(XFATag attribute) const; // in points
    std::vector<XFATag> getAllowedAttributes() const; // by the schema
    xqLocaleFallbackList resolveLocale() const; // that holds here, with the form's own data
    XFAEnumValue getEffectiveAccess() const; // the strictest of a container and those around it
    XFAEnumValue getEffectivePresence() const; // likewise
    XFANode createNode(XFATag element) const; // of the same model, and without a place in it
    void setOneOfChild(const XFANode& child); // in place of the present one
    xqString getText() const;

    // The field of the document's form that stands for this form field or exclusion group.
    CPDField* getBoundField() const;
    void setBoundField(CPDField* field);

private:
    std::shared_ptr<XFANodeImpl> node_;
};

// The expression by which scripts reach the node.
xqString GetXFANodeSOMExpression(const XFANode& node);
