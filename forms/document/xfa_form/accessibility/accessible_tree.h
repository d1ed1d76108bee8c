#pragma once

#include "forms/document/xfa_form/accessibility/accessible_objects.h"
#include "forms/document/xfa_form/accessibility/accessible_tables.h"

#include <unordered_set>

class XFAAccessibleView;
class XFAFieldImpl;
class XFAFormLayout;
class piDocumentContext;
class xqStyleAnchor;
class xqStyleListItem;
class xqTextStream;

// One walk over a laid-out form that describes what people can read or fill in. Containers that say
// nothing of themselves get no object: what they hold belongs to the next one around them.
class XFAAccessibleTree {
public:
    // The view may be null.
    XFAAccessibleTree(XFAFormLayout& layout, piDocumentContext& form, XFAAccessibleView* view,
        XFAAccessibleObjects& objects);

    void build(AccessibleObject root, std::int32_t page); // -1 for all pages

private:
    // A laid-out node with what it holds, in the order in which people go through it.
    struct Item {
        XFALayoutNode node;
        std::size_t place = 0; // of the first field or draw in it
        std::vector<Item> children;
    };
    using Places = std::unordered_map<const XFANodeImpl*, std::size_t>;
    static Item makeItem(XFALayoutNodeImpl& node, const Places& places);

    void addItems(const std::vector<Item>& items, AccessibleObject parent);
    void addItem(const Item& item, AccessibleObject parent);
    // Whether there is nothing in it but fields of earlier pages that go on.
    bool isTold(const Item& item) const;
    // These give the container's object, which is the parent when it has none of its own.
    AccessibleObject addSubform(XFALayoutNodeImpl& node, AccessibleObject parent);
    AccessibleObject addTable(XFALayoutNodeImpl& node, AccessibleObject parent);

    void addField(XFALayoutNodeImpl& node, AccessibleObject parent);
    void describeWidget(
        XFAFieldImpl& field, XFALayoutNodeImpl& node, XFAAccessibleDescription& description);
    void addChoices(
        XFAFieldImpl& field, XFALayoutNodeImpl& node, XFAAccessibleDescription description);
    void addCaption(XFALayoutNodeImpl& node, AccessibleObject parent);

    void addDraw(XFALayoutNodeImpl& node, AccessibleObject parent);
    bool addHeading(XFALayoutNodeImpl& node, AccessibleObject parent); // false when it is none
    // The first object that it makes; null when the draw shows no text.
    AccessibleObject addText(XFALayoutNodeImpl& node, const XFAAccessibleDescription& description);
    // The object of an item in a text, within that of its list.
    using ListObjects = std::unordered_map<const xqTextStream*, AccessibleObject>;
    AccessibleObject addListItem(XFALayoutNodeImpl& node, AccessibleObject parent,
        xqStyleListItem& item, ListObjects& objects);
    // What shows a field or draw stands in a cell when its row has a role in a table.
    struct Cell {
        AccessibleObject parent = nullptr; // around the cell, when it is none
        enum class Kind { none, header, data } kind = Kind::none;
    };
    Cell addCell(XFALayoutNodeImpl& node, AccessibleObject parent);
    void tellTable(Cell::Kind kind, XFALayoutNodeImpl& node, AccessibleObject object);

    XFAAccessibleDescription describe(
        XFALayoutNodeImpl& node, AccessibleObject parent, std::uint32_t role) const;
    // Describes something that belongs to a field or draw: it has no state but these bits.
    XFAAccessibleDescription describePart(XFALayoutNodeImpl& node, AccessibleObject parent,
        std::uint32_t role, std::uint32_t state = 0) const;

    XFAFormLayout& layout_;
    piDocumentContext& form_;
    XFAAccessibleView* view_;
    XFAAccessibleObjects& objects_;
    XFAAccessibleTables tables_;
    std::unordered_set<const XFANodeImpl*> fields_; // that have their object: each comes once
    std::unordered_map<const xqTextStream*, const xqStyleAnchor*> lastLinks_; // of cut texts
};

// What the document's widget says of a signature field: name, value and state.
void DescribeSignatureWidget(
    PDDoc document, PDAnnot annotation, XFAAccessibleDescription& description);

// What a list shows of its value; several items stand side by side.
xqString GetShownXFAItems(XFAFieldImpl& field);

// That there is one in an image field; empty without any.
xqString DescribeXFAImage(XFANodeImpl& field);

// What is told of a password: its masking character for each of its own.
xqString MaskXFAPassword(XFANodeImpl& passwordEdit, const xqString& password);

// By the numbers that the host knows them by, asked once.
namespace AccessibleSwitch {
bool hasLanguages();
bool countsAssistRoles();
bool showsCaptions(); // in place of the names of fields
bool namesTexts(); // a text's own name takes the place of its last part
}
