/*
 * Finds the description that governs a data node, and the limits that it sets. Binding starts at
 * ApplyDataDescriptions, which picks a top description by name; match then goes down through
 * description and data together, and bind ties a single node to its description. Questions about
 * children below a described node use the same search, findAmongDescribing, which treats the
 * children of a group as if they stood directly in its parent. Binding and checks for room share
 * GetDataDescriptionMaxOccur, so a change there shifts both.
 */
#include "forms/xfa/data/description/description.h"

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <cstdlib>

namespace {

// A missing attribute counts as 1. Text without a leading number gives 0, and a number that is too
// large stops at the highest long long instead of wrapping.
long long readOccurrences(const XFANodeImpl& description, xqAtom name)
{
    const xqAtom text = GetDescriptionAttribute(description.getXMLNode(), name);
    return text.isEmpty() ? 1 : std::strtoll(xqString(text).c_str(), nullptr, 10);
}

// In order, also behind groups, until the visitor gives something.
template <class Visit>
XFADataNodeImpl* findAmongDescribing(XFADataNodeImpl& description, const Visit& visit)
{
    for (XFANodeImpl* child : description.children()) {
        XFADataNodeImpl* node = XFADataNodeImpl::of(child);
        if (node && IsDataDescriptionGroup(*node))
            node = findAmongDescribing(*node, visit);
        else if (!AsDescribingNode(*child) || !visit(*node))
            continue;
        if (node)
            return node;
    }
    return nullptr;
}

// The node that is bound in its place; null when it can't be.
XFADataNode bind(XFADataNodeImpl& description, XFANodeImpl& given, bool converts)
{
    XFADataNode node = XFADataNodeImpl::of(&given);
    if (!node) {
        xqExFull error
            = MakeXFAError(XFAError::unknownElement, {given.getClassName().view()}, xfaWarning);
        if (given.getXMLNode())
            AppendXMLLocation(*given.getXMLNode(), error);
        given.logError(error);
        return nullptr;
    }
    // A node that has a description keeps it, so of two descriptions with one name the later gets
    // only what the earlier left.
    if (node->getDescription())
        return nullptr;
    if (converts && node->getTag() != description.getTag()) {
        // An attribute can't be a group, nor can what is inside a value.
        if (!node->getXMLElement() || node->isProperty())
            return nullptr;
        // Callers must go on with the returned node, not the given one. Without conversion a node
        // of another kind is bound as it is.
        node = ConvertDataNodeKind(*node);
    }
    node->setDescription(description);
    return node;
}

void match(XFADataNodeImpl& node, bool converts)
{
    if (!node.hasChildren())
        return;
    findAmongDescribing(*node.getDescription(), [&](XFADataNodeImpl& description) {
        const std::vector<XFATreeImpl*> namesakes = node.findChildrenByName(description.getName());
        const std::size_t most = namesakes.empty() ? 0 : GetDataDescriptionMaxOccur(description);
        // Nodes bound earlier are counted before a new one is bound, so that they hold their
        // places even when they stand last. With a limit of 4, one bound node at the end leaves
        // room for three others.
        auto count = static_cast<std::size_t>(std::ranges::count_if(namesakes, [&](auto* child) {
            const XFADataNodeImpl* data = XFADataNodeImpl::of(child);
            return data && data->getDescription() == &description;
        }));
        for (XFATreeImpl* child : namesakes) {
            XFADataNode bound = XFADataNodeImpl::of(child);
            if (!bound || bound->getDescription() != &description) {
                bound = count < most
                    ? bind(description, *static_cast<XFANodeImpl*>(child), converts)
                    : nullptr;
                count += bound ? 1 : 0;
            }
            if (bound)
                match(*bound, converts);
        }
        // False keeps the search going, since every description has to be visited.
        return false;
    });
}

XFADataNodeImpl* findTopDescription(XFADataModelImpl& model, xqAtom name)
{
    XFANodeImpl* root = name.isEmpty() ? nullptr : model.findDataDescription(name);
    return root ? XFADataNodeImpl::of(root->getChildByName(name)) : nullptr;
}

}

bool IsDataDescriptionGroup(const XFANodeImpl& node)
{
    return IsDescriptionElement(node.getXMLNode(), "group"_xa);
}

bool IsDataDescriptionRoot(const XFANodeImpl& node)
{
    return IsDescriptionElement(node.getXMLNode(), "dataDescription"_xa);
}

XFADataNodeImpl* FindDataDescriptionRoot(XFADataNodeImpl& description)
{
    XFADataNodeImpl* node = &description;
    while (node && !IsDataDescriptionRoot(*node))
        node = XFADataNodeImpl::of(node->getParent());
    return node;
}

XFADataNodeImpl* AsDescribingNode(XFANodeImpl& node)
{
    return node.getNS() == GetDataDescriptionNamespace() || node.getName().isEmpty()
        ? nullptr
        : XFADataNodeImpl::of(&node);
}

std::size_t GetDataDescriptionMaxOccur(const XFANodeImpl& description)
{
    constexpr std::size_t highest = INT32_MAX;
    std::size_t product = 1;
    const XFANodeImpl* node = &description;
    do {
        const long long own = readOccurrences(*node, "maxOccur"_xa);
        // Going outwards, the first value that isn't positive decides: a negative one means no
        // limit, zero means none at all.
        if (own <= 0)
            return own < 0 ? unboundedOccurrences : 0;
        // Both factors are held to INT32_MAX, so a 64-bit product can't overflow. A node with 2 in
        // a group with 2 gives 4.
        product = std::min(product * std::min(static_cast<std::size_t>(own), highest), highest);
        node = node->getParent();
    } while (node && IsDataDescriptionGroup(*node));
    return product;
}

std::size_t GetDataDescriptionMinOccur(const XFANodeImpl& description)
{
    return static_cast<std::size_t>(std::max(readOccurrences(description, "minOccur"_xa), 0LL));
}

bool IsDataDescriptionChoice(const XFANodeImpl& description)
{
    return GetDescriptionAttribute(description.getXMLNode(), "model"_xa) == "choice"_xa;
}

XFADataNodeImpl* FindDataDescriptionChild(
    XFADataNodeImpl& description, xqAtom name, std::size_t occurrence)
{
    return findAmongDescribing(description, [&](XFADataNodeImpl& child) {
        if (child.getName() != name)
            return false;
        // Each description takes as many occurrences as it allows, and the rest goes to the next
        // of that name. With limits 2 and 3, occurrence 3 leaves 1 after the first and so belongs
        // to the second.
        const std::size_t most = GetDataDescriptionMaxOccur(child);
        if (occurrence < most)
            return true;
        occurrence -= most;
        return false;
    });
}

XFADataNodeImpl* FindDescriptionOfNewChild(XFADataNodeImpl& parent, xqAtom name)
{
    // Below the data root the model's descriptions count, found by name and without a check for
    // room.
    if (XFADataModelImpl* model = parent.getDataModel(); model && model->getDataRoot() == &parent)
        return findTopDescription(*model, name);
    if (!parent.getDescription())
        return nullptr;
    return findAmongDescribing(*parent.getDescription(), [&](XFADataNodeImpl& child) {
        return child.getName() == name && child.getXMLElement()
            && parent.findBoundChildren(child, 0).count < GetDataDescriptionMaxOccur(child);
    });
}

bool CanCreateDataChild(XFADataNodeImpl& parent, bool isValue, xqAtom name)
{
    const XFADataModelImpl* model = parent.getDataModel();
    if (!model || !parent.getXMLElement())
        return false;
    if (!parent.getDescription() || model->ignoresDataDescription())
        return true;
    const XFADataNodeImpl* description = FindDataDescriptionChild(*parent.getDescription(), name);
    if (!description || (description->getTag() == XFATag::dataValue) != isValue)
        return false;
    // Children of the other kind take no room: where one value is described and only a group of
    // that name is there, the second count is 0 and the value can be created.
    const std::size_t most = GetDataDescriptionMaxOccur(*description);
    return parent.countChildren(name, XFABy::name) < most
        || static_cast<std::size_t>(std::ranges::count(
               parent.findChildrenByName(name), description->getTag(), &XFATreeImpl::getTag))
        < most;
}

void ApplyDataDescriptions(XFADataNodeImpl& node)
{
    XFADataModelImpl* model = node.getDataModel();
    if (!model)
        return;
    const bool converts = model->convertsToDescription();
    if (model->getDataRoot() != &node) {
        if (node.getDescription())
            match(node, converts);
        return;
    }
    if (model->getChildCount() == 1)
        return;
    // Converting a child may change the list of children, so the loop runs over a snapshot. A
    // child that is already bound isn't bound again, but what is below it is still matched.
    for (const XFANode& child : node.children().snapshot()) {
        XFADataNode top = XFADataNodeImpl::of(child.get());
        if (!top || !top->getDescription()) {
            XFADataNodeImpl* description = findTopDescription(*model, child->getName());
            top = description ? bind(*description, *child, converts) : nullptr;
        }
        if (top)
            match(*top, converts);
    }
}

void ClearDataPlaceholders(XFADataNodeImpl& node, XFADepth depth)
{
    node.setPlaceholder(false);
    // Upwards it stops at the first ancestor in use, which relies on nothing above that one being
    // a placeholder. Siblings keep their mark.
    if (depth == XFADepth::deep) {
        for (XFANodeImpl* child : node.children())
            if (XFADataNodeImpl* data = XFADataNodeImpl::of(child))
                ClearDataPlaceholders(*data, depth);
    } else if (XFADataNodeImpl* parent = XFADataNodeImpl::of(node.getParent());
               parent && parent->isPlaceholder())
        ClearDataPlaceholders(*parent, depth);
}
