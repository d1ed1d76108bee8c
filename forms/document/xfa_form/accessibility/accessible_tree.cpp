#include "forms/document/xfa_form/accessibility/accessible_tree.h"

#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_output/pdf/tags/struct_elements.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "pellumo/api/access_order.h"
#include "pellumo/api/core_tool.h"

#include <algorithm>

using Desc = AccessibleObjectDesc;

namespace {

constexpr std::size_t nowhere = static_cast<std::size_t>(-1);

// As "en-US". Empty where the form leaves it to the machine, or says nothing.
xqString findLanguage(XFANodeImpl& formNode)
{
    for (XFANodeImpl* node = &formNode; node; node = node->getParent()) {
        const XFAAttribute locale = node->isPropertySpecified(XFATag::locale)
            ? node->peekAttribute(XFATag::locale)
            : nullptr;
        if (!locale || locale->isEmpty())
            continue;
        const xqString name = locale->toString();
        return name == "ambient"_xq ? xqString() : xqString(name).replaceAll("_", "-");
    }
    return {};
}

// All that holds it flows from top to bottom.
bool standsAlone(XFANodeImpl& formNode)
{
    XFANodeImpl* around = formNode.getParent();
    while (around
        && (around->getTag() == XFATag::subformSet
            || (around->getTag() == XFATag::subform
                && around->getEnum<XFALayoutStrategy>(XFATag::layout) == XFALayoutStrategy::tb)))
        around = around->getParent();
    return IsXFAKindOf(around, XFAModelImpl::classId);
}

bool isSwitchOn(const char* number, bool fallback)
{
    return CoreTool.isBehaviorSwitchOn(number, fallback);
}

}

bool AccessibleSwitch::hasLanguages()
{
    static const bool isOn = !isSwitchOn("3673328", false);
    return isOn;
}

bool AccessibleSwitch::countsAssistRoles()
{
    static const bool isOn = isSwitchOn("3704174", false);
    return isOn;
}

bool AccessibleSwitch::showsCaptions()
{
    static const bool isOn = isSwitchOn("3833058", false);
    return isOn;
}

bool AccessibleSwitch::namesTexts()
{
    static const bool isOn = isSwitchOn("3768547", true);
    return isOn;
}

XFAAccessibleTree::XFAAccessibleTree(XFAFormLayout& layout, piDocumentContext& form,
    XFAAccessibleView* view, XFAAccessibleObjects& objects)
    : layout_(layout)
    , form_(form)
    , view_(view)
    , objects_(objects)
{
}

void XFAAccessibleTree::build(AccessibleObject root, std::int32_t page)
{
    exclGroupCaptionSwitch = isSwitchOn("3735349", false);
    // Scripts may take part in this. What they change is there before the walk begins.
    XFALayoutNodeList order;
    XFATraversalService(layout_).computeTraversalOrder(order, page, false);
    Places places;
    for (const XFALayoutNode& node : order)
        places.emplace(node->getFormNode().get(), places.size());

    const bool isOnePage = page != XFATraversalService::allPages;
    const std::size_t first = isOnePage ? static_cast<std::size_t>(page) : 0;
    const std::size_t end = isOnePage ? first + 1 : layout_.getPageCount();
    for (std::size_t index = first; index < end; ++index)
        if (const XFALayoutNode node = layout_.getPage(index))
            addItems(makeItem(*node, places).children,
                objects_.put(
                    *node, describe(*node, root, Desc::page), XFAAccessiblePart::page, index));
}

auto XFAAccessibleTree::makeItem(XFALayoutNodeImpl& node, const Places& places) -> Item
{
    // What goes on from an earlier page had its place there.
    const auto own = node.getPreviousPiece() ? places.end() : places.find(node.getFormNode().get());
    Item item{&node, own == places.end() ? nowhere : own->second, {}};
    for (const XFALayoutNode& child : XFATraversalService::getGeometricChildren(node))
        item.children.push_back(makeItem(*child, places));
    // What has no place among the others follows the one before it.
    std::size_t last = 0;
    for (Item& child : item.children) {
        item.place = std::min(item.place, child.place);
        last = child.place = child.place == nowhere ? last : child.place;
    }
    std::ranges::stable_sort(item.children, {}, &Item::place);
    return item;
}

void XFAAccessibleTree::addItems(const std::vector<Item>& items, AccessibleObject parent)
{
    for (const Item& item : items)
        addItem(item, parent);
}

void XFAAccessibleTree::addItem(const Item& item, AccessibleObject parent)
{
    XFALayoutNodeImpl& node = *item.node;
    const XFANode& formNode = node.getFormNode();
    if (GetXFAEffectivePresence(*formNode) != XFAPresence::visible
        || GetInheritedPrintRelevance(formNode) == XFAPrintRelevance::printedOnly)
        return;
    switch (formNode->getTag()) {
    case XFATag::field:
        return addField(node, parent);
    case XFATag::draw:
        return addDraw(node, parent);
    case XFATag::subform:
        if (node.getPreviousPiece() && isTold(item))
            return;
        return addItems(item.children, addSubform(node, parent));
    case XFATag::exclGroup: {
        XFAAccessibleDescription description = describe(node, parent, Desc::group);
        description.name = GetSpokenFieldName(formNode);
        return addItems(item.children, objects_.put(node, description));
    }
    default:
        return addItems(item.children, parent);
    }
}

bool XFAAccessibleTree::isTold(const Item& item) const
{
    const XFANode& formNode = item.node->getFormNode();
    return formNode->getTag() == XFATag::field ? fields_.contains(formNode.get())
                                               : formNode->getTag() != XFATag::draw
            && std::ranges::all_of(item.children, [&](const Item& child) { return isTold(child); });
}

AccessibleObject XFAAccessibleTree::addSubform(XFALayoutNodeImpl& node, AccessibleObject parent)
{
    XFANodeImpl& subform = *node.getFormNode();
    const std::optional<xqString> role = GetXFAAssistRole(subform);
    const bool counts = role && AccessibleSwitch::countsAssistRoles();
    if (node.isTable() || (counts && *role == "Table"_xq))
        return addTable(node, parent);
    if (node.isRow() || (counts && (*role == "TR"_xq || *role == "TH"_xq))) {
        tables_.addRow(node);
        return objects_.put(node, describe(node, parent, Desc::row));
    }
    if (!role)
        return parent;
    XFAAccessibleDescription description = describe(node, parent, Desc::noRole);
    if (*role == "UL"_xq || *role == "LI"_xq) {
        description.role = *role == "UL"_xq ? Desc::list : Desc::listItem;
        description.state = Desc::readOnly;
    }
    description.name = GetSpeakText(&subform);
    return objects_.put(node, description);
}

AccessibleObject XFAAccessibleTree::addTable(XFALayoutNodeImpl& node, AccessibleObject parent)
{
    if (node.isInTableRow())
        parent
            = objects_.put(node, describePart(node, parent, Desc::cell), XFAAccessiblePart::cell);
    XFAAccessibleDescription description = describe(node, parent, Desc::table);
    description.name = GetSpeakText(node.getFormNode());
    const AccessibleObject table = objects_.put(node, description);
    tables_.addTable(node, table);
    return table;
}

auto XFAAccessibleTree::addCell(XFALayoutNodeImpl& node, AccessibleObject parent) -> Cell
{
    XFALayoutNodeImpl* row = node.getParent();
    const xqString role
        = row ? GetXFAAssistRole(*row->getFormNode()).value_or(xqString()) : xqString();
    const bool isHeader = role == "TH"_xq;
    const bool isRow = row && (row->isRow() || AccessibleSwitch::countsAssistRoles());
    if (!isRow || !(isHeader || role == "TR"_xq || role == "TF"_xq))
        return {parent};
    const auto cell = describePart(node, parent, isHeader ? Desc::columnHeader : Desc::cell);
    return {objects_.put(node, cell, XFAAccessiblePart::cell),
        isHeader ? Cell::Kind::header : Cell::Kind::data};
}

void XFAAccessibleTree::tellTable(Cell::Kind kind, XFALayoutNodeImpl& node, AccessibleObject object)
{
    if (kind == Cell::Kind::header)
        tables_.addHeader(node, object);
    else if (kind == Cell::Kind::data)
        tables_.describeCell(node, object);
}

XFAAccessibleDescription XFAAccessibleTree::describe(
    XFALayoutNodeImpl& node, AccessibleObject parent, std::uint32_t role) const
{
    return describePart(
        node, parent, role, form_.isInteractiveForm() ? Desc::noState : Desc::readOnly);
}

XFAAccessibleDescription XFAAccessibleTree::describePart(
    XFALayoutNodeImpl& node, AccessibleObject parent, std::uint32_t role, std::uint32_t state) const
{
    XFAAccessibleDescription description{.parent = parent, .role = role, .state = state};
    if (standsAlone(*node.getFormNode()))
        description.state |= standsAloneState;
    if (AccessibleSwitch::hasLanguages())
        description.language = findLanguage(*node.getFormNode());
    if (view_) {
        description.location = view_->getWidgetDeviceRect(node);
        description.isEdited = view_->isEdited(node);
    }
    return description;
}
