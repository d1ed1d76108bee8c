/*
 * Creates data nodes as a data description demands. findOrCreate walks the description in step
 * with the children that the parent already has and keeps an anchor, the last node met so far, so
 * that new nodes land in the described order. What is missing is made by create, which fills a
 * node with its required content by a walk of its own, and only then puts it into the tree. The
 * two functions at the end use the same maker for a whole record and for all described children of
 * a node.
 */
#include "forms/xfa/data/description/creation.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"

namespace {

// Required counts multiply with each level: 1000 in each of three nested groups would already ask
// for a thousand million nodes.
constexpr std::size_t mostNodes = 1'000'000;

XFANodeImpl* skipToElement(XFANodeImpl* node)
{
    while (node && !node->getXMLElement())
        node = node->getNextSibling();
    return node;
}

void stripDescriptionAttributes(xqElementImpl& element)
{
    const xqAtom space = GetDataDescriptionNamespace();
    // The loop runs over a copy, since removal changes the element's own list. A namespace
    // declaration is recognised by the namespace it declares, any other attribute by the one it
    // belongs to.
    for (const xqAttr& attribute : std::vector(element.getAttributes()))
        if (attribute->isNamespaceDeclaration() ? attribute->getValueAtom() == space
                                                : attribute->getNamespaceURI() == space)
            element.removeAttributeNode(attribute.get());
}

// The last child of each alternative that is present.
void collectChosen(
    XFADataNodeImpl& parent, XFANodeImpl& description, std::vector<XFADataNodeImpl*>& chosen)
{
    for (XFANodeImpl* child : description.children()) {
        // A nested group has no element in the data, so its members are looked for in the same
        // parent.
        if (IsDataDescriptionGroup(*child))
            collectChosen(parent, *child, chosen);
        else if (XFADataNodeImpl* alternative = AsDescribingNode(*child);
                 alternative && alternative->getXMLElement())
            if (XFADataNodeImpl* last = parent.findBoundChildren(*alternative, SIZE_MAX).node)
                chosen.push_back(last);
    }
}

XFADataNodeImpl* findChosen(XFADataNodeImpl& parent, XFANodeImpl& description)
{
    std::vector<XFADataNodeImpl*> chosen;
    collectChosen(parent, description, chosen);
    if (chosen.size() <= 1)
        return chosen.empty() ? nullptr : chosen.front();
    XFANodeImpl* last = parent.getLastChild();
    // Several alternatives are present, and the one that stands last among the children counts.
    // The loop ends before the first child is passed, because the chosen nodes are children of
    // this parent.
    while (std::ranges::find(chosen, last) == chosen.end())
        last = last->getPreviousSibling();
    return XFADataNodeImpl::of(last);
}

}

struct DescribedDataMaker::Walk {
    XFADataNodeImpl& parent;
    XFADataNode target; // none: only what is required is made
    std::optional<std::size_t> index;
    XFANode anchor; // new nodes come behind it, or before all elements
    XFADataNode result;
};

XFANodeImpl* FirstElementChild(XFANodeImpl& parent)
{
    return skipToElement(parent.getFirstChild());
}

// The node is whole before anybody hears of it.
XFADataNode DescribedDataMaker::create(
    XFADataNodeImpl& description, XFADataNodeImpl* parent, XFANodeImpl* before)
{
    XFADataModelImpl* model = (parent ? *parent : description).getDataModel();
    if (!model || !description.getXMLNode())
        ThrowEngineError(EngineError::internal);
    // Only the element and its attributes are copied, not its children. The document is the one of
    // the parent, or the description's when the node gets no parent yet.
    const xqNode xml = model->documentFor((parent ? *parent : description).getXMLNode())
                           .importNode(*description.getXMLNode(), false);
    const XFADataNode node = model->newNode(description.getTag(), *xml);
    const DocumentChangeGuard guard(*node, asDefaults_);
    node->setTreeName(description.getNameOverride());
    node->setDescription(description);
    node->setPlaceholder(true);
    if (xqElementImpl* element = node->getXMLElement()) {
        // This must come before the content is loaded, so that the description's own attributes
        // are gone when nodes are made for the rest.
        stripDescriptionAttributes(*element);
        model->loadContentOf(*node);
        for (XFANodeImpl* child : node->children())
            XFADataNodeImpl::of(child)->setPlaceholder(true);
    }
    // Counts the node and what was just loaded into it. Nodes below that come from the walk are
    // counted by their own calls.
    made_ += 1 + node->getChildCount();
    if (made_ > mostNodes)
        throw xqExMemory();
    if (auto* value = castObject<XFADataValueImpl>(node.get()))
        value->setNull(true, XFADataValueImpl::Notify::no);
    if (asDefaults_)
        node->makeDefault();
    // Without a target the walk adds just the required children. It calls create again for each of
    // them, so the whole branch is complete before the node is inserted.
    Walk inside{*node};
    walk(inside, description, true);

    if (parent && before) {
        parent->insertChild(*node, *before);
        parent->noteNewestChild(*node);
    } else if (parent)
        parent->appendChild(*node);
    return node;
}

XFADataNode DescribedDataMaker::createAtAnchor(
    Walk& state, XFADataNodeImpl& description, std::size_t count)
{
    // Checked before the first node is made, so that an excessive count leaves nothing behind. The
    // subtraction avoids the overflow that a sum with a huge count could cause.
    if (count > mostNodes - made_)
        throw xqExMemory();
    XFADataNode last;
    for (std::size_t i = 0; i < count; ++i) {
        // Without an anchor in this parent, the node goes before the first element, but behind
        // attributes and text that precede it. If no element follows, create appends it.
        const bool hasAnchor = state.anchor && state.anchor->getParent() == &state.parent;
        last = create(description, &state.parent,
            skipToElement(
                hasAnchor ? state.anchor->getNextSibling() : state.parent.getFirstChild()));
        state.anchor = last;
    }
    return last;
}

// Whether the data had none of it before.
bool DescribedDataMaker::reachTarget(Walk& state)
{
    XFADataNodeImpl& target = *state.target;
    // With two nodes there, the index 4 and a minimum of 7, first 4 - 2 + 1 = 3 nodes are made,
    // and the last of them is the result. Then max(7, 5) - 4 - 1 = 2 more follow to reach the
    // minimum. An index at or above the maximum gives no result.
    const auto [count, found] = state.parent.findBoundChildren(target, state.index);
    if (found)
        state.anchor = state.parent.findBoundChildren(target, SIZE_MAX).node;
    // Without an index, a placeholder that is found is used instead of a further node.
    if (found && (state.index ? *state.index < count : found->isPlaceholder())) {
        state.result = found;
        return false;
    }
    const std::size_t index = state.index.value_or(count);
    if (index >= GetDataDescriptionMaxOccur(target))
        return false;
    state.result = createAtAnchor(state, target, index - count + 1);
    createAtAnchor(
        state, target, std::max(GetDataDescriptionMinOccur(target), index + 1) - index - 1);
    return count == 0;
}

void DescribedDataMaker::walkOrdered(Walk& state, XFADataNodeImpl& description, bool addsRequired)
{
    // A member that is present moves the anchor behind its last node. One that is absent is made
    // as often as its minimum says, if required nodes are wanted; a minimum of 0 makes none.
    for (const XFANode& child : description.children().snapshot()) {
        XFADataNodeImpl* node = child->getXMLElement() ? XFADataNodeImpl::of(child.get()) : nullptr;
        if (!node)
            continue;
        // Behind a target that was there, the walk only moves the anchor on.
        if (node == state.target)
            addsRequired &= reachTarget(state);
        else if (IsDataDescriptionGroup(*node))
            walk(state, *node, addsRequired);
        else if (!AsDescribingNode(*node))
            continue;
        else if (XFADataNodeImpl* last = state.parent.findBoundChildren(*node, SIZE_MAX).node)
            state.anchor = last;
        else if (addsRequired)
            createAtAnchor(state, *node, GetDataDescriptionMinOccur(*node));
    }
}

void DescribedDataMaker::walkChoice(Walk& state, XFADataNodeImpl& description, bool addsRequired)
{
    const bool hasTarget = state.target && description.isAncestorOf(*state.target);
    if (hasTarget) {
        const auto [count, found] = state.parent.findBoundChildren(*state.target, state.index);
        // A target that exists is the result at once, and the rest of the walk must add nothing.
        if (found && (state.index ? *state.index < count : found->isPlaceholder())) {
            state.result = found;
            addsRequired = false;
        }
    }
    // What the data already holds decides, even against the target: an alternative that is present
    // is kept, and a target in another one is not made. With neither a chosen node nor a target,
    // the choice stays open and nothing is created.
    XFADataNodeImpl* chosen = findChosen(state.parent, description);
    XFANodeImpl* alternative = chosen ? chosen->getDescription()
        : hasTarget                   ? state.target.get()
                                      : nullptr;
    if (!alternative)
        return;
    // The node may belong to a group nested in the choice, so this climbs to the member directly
    // below it.
    while (alternative->getParent() != &description)
        alternative = alternative->getParent();
    if (IsDataDescriptionGroup(*alternative))
        walk(state, *XFADataNodeImpl::of(alternative), addsRequired);
    else if (alternative == state.target.get())
        reachTarget(state);
    else
        state.anchor = chosen;
}

void DescribedDataMaker::walk(Walk& state, XFADataNodeImpl& description, bool addsRequired)
{
    if (IsDataDescriptionChoice(description))
        walkChoice(state, description, addsRequired);
    else
        walkOrdered(state, description, addsRequired);
}

XFADataNode DescribedDataMaker::findOrCreate(XFADataNodeImpl& parent, XFADataNodeImpl& description,
    XFADataNodeImpl& target, std::optional<std::size_t> index)
{
    // The walk keeps plain references to both, so they are held here in case a change lets go of
    // them.
    const XFANode held[] = {&parent, &description};
    Walk state{parent, &target, index};
    walk(state, description, true);
    return state.result;
}

XFADataNode CreateRecordFromDescription(XFADataNodeImpl& descriptionRoot)
{
    // Only the first group below the root describes the record. The new node has no parent;
    // placing it is up to the caller, and without such a group the result is null.
    XFADataNodeImpl* first
        = XFADataNodeImpl::of(descriptionRoot.getChildByTag(XFATag::dataGroup, 0));
    return first ? DescribedDataMaker().create(*first, nullptr, nullptr) : nullptr;
}

void CreateDescribedChildren(XFADataNodeImpl& node)
{
    // One maker serves all the children, so the limit applies to them together.
    DescribedDataMaker maker;
    const std::function<void(XFANodeImpl&)> createFor = [&](XFANodeImpl& description) {
        // One node is made for each described child, whatever its minimum, and groups are passed
        // through, so a choice gives all its alternatives. Existing children are not looked at, so
        // a second call would append them again.
        for (const XFANode& child : description.children().snapshot())
            if (IsDataDescriptionGroup(*child))
                createFor(*child);
            else if (XFADataNodeImpl* one = AsDescribingNode(*child); one && one->getXMLElement())
                maker.create(*one, &node, nullptr);
    };
    if (const XFANode description = node.getDescription())
        createFor(*description);
}
