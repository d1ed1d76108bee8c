/*
 * Records damage on each node and counts, for each kind of mark, the children that have it at or
 * below them. Each change of damage or children follows the same order: read the marks, change
 * them, then pass the difference up. So a parent can tell at once whether its subtree has damage.
 * Boxes, form changes and the life of a node are reported to the owner, if there is one.
 */
#include "forms/xfa/layout/nodes/live_layout_node.h"

#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/layout/box/plain_boxes.h"

#include <utility>

using Node = XFALiveLayoutNodeImpl;

// The owner gets the node before its damage and counts are initialised, so addNode must neither
// read nor set them.
Node::XFALiveLayoutNodeImpl(XFANodeImpl& formNode, XFABoxModel box, XFALayoutNodeOwner* owner)
    : XFALayoutNodeImpl(formNode, std::move(box))
    , owner_(owner)
    , id_(owner ? owner->addNode(*this) : 0)
{
    if (owner && getBoxModel() && getBoxModel()->hasResolvedReferences())
        owner->noteBox(*this);
}

Node::~XFALiveLayoutNodeImpl()
{
    if (owner_)
        owner_->removeNode(*this);
}

auto Node::getMarks() const -> Marks
{
    // A new node has a render bit set but isn't damaged, so these two marks can differ.
    return {layoutDamage_ || children_.hasLayoutDamage, isRenderDamaged(true),
        renderDamage_ || children_.hasRenderDamage};
}

void Node::countChild(const Marks& marks, int change)
{
    // A change of -1 wraps around in the unsigned count and still comes out right: 3 becomes 2.
    children_.hasLayoutDamage += marks.hasLayoutDamage * change;
    children_.isRenderDamaged += marks.isRenderDamaged * change;
    children_.hasRenderDamage += marks.hasRenderDamage * change;
}

void Node::passMarksOn(Marks before)
{
    // The climb ends where the marks stay the same. If one of two damaged children is cleared, the
    // count goes from 2 to 1 and nothing changes further up.
    for (Node* node = this; node->getMarks() != before;) {
        auto* const parent = castObject<Node>(node->getParent());
        if (!parent)
            return;
        const Marks parentBefore = parent->getMarks();
        parent->countChild(before, -1);
        parent->countChild(node->getMarks(), 1);
        before = parentBefore;
        node = parent;
    }
}

void Node::childAttached(const XFALayoutNodeImpl& child)
{
    const Marks before = getMarks();
    // The cast requires live nodes as children.
    countChild(static_cast<const Node&>(child).getMarks(), 1);
    passMarksOn(before);
}

void Node::childWillLeave(const XFALayoutNodeImpl& child)
{
    const Marks before = getMarks();
    countChild(static_cast<const Node&>(child).getMarks(), -1);
    passMarksOn(before);
}

void Node::addLayoutDamage(unsigned damage)
{
    const Marks before = getMarks();
    layoutDamage_ |= damage;
    passMarksOn(before);
}

void Node::clearLayoutDamage(unsigned damage)
{
    const Marks before = getMarks();
    layoutDamage_ &= ~damage;
    passMarksOn(before);
}

bool Node::isDirty(bool deep) const
{
    return layoutDamage_ || (deep && children_.hasLayoutDamage);
}

void Node::clearDirty(bool deep)
{
    // Each child cleared below lowers the count here, so the marks above vanish with the last one.
    clearLayoutDamage(allLayoutDamage);
    if (!deep)
        return;
    for (XFALayoutNodeImpl* child : children())
        if (child->isDirty(true))
            child->clearDirty(true);
}

void Node::setRenderDamage(unsigned damage, bool isOn)
{
    const Marks before = getMarks();
    renderDamage_ = isOn ? renderDamage_ | damage : renderDamage_ & ~damage;
    // This counts calls, also those that clear a bit or change nothing.
    ++timesRenderDamaged_;
    passMarksOn(before);
    // DescendantRenderDamage is left out because markPage sets it through this method, which would
    // otherwise call itself forever.
    if (damage & countedRenderDamage & ~DescendantRenderDamage)
        markPage();
}

void Node::markPage()
{
    XFALayoutNodeImpl* top = this;
    while (top->getParent())
        top = top->getParent();
    of(*top).setRenderDamage(DescendantRenderDamage);
}

void Node::clearRenderDamage(bool deep)
{
    const Marks before = getMarks();
    renderDamage_ = 0;
    passMarksOn(before);
    // Each child cleared lowers the count, so the loop stops behind the last one with marks.
    for (XFALayoutNodeImpl* child = deep ? getFirstChild() : nullptr;
         child && children_.hasRenderDamage; child = child->getNextSibling())
        of(*child).clearRenderDamage(true);
}

void Node::markNewSubtree()
{
    const auto mark = [](const auto& self, Node& node) -> void {
        const Marks before = node.getMarks();
        // The bit is set directly so that the page is marked once at the end, not for each node.
        // As parents come first, their marks are already set and the climb from a child is short.
        node.renderDamage_ |= FullRenderDamage;
        ++timesRenderDamaged_;
        node.passMarksOn(before);
        for (XFALayoutNodeImpl* child : node.children())
            self(self, of(*child));
    };
    mark(mark, *this);
    markPage();
}

bool Node::hasLayoutProxyBoxModel() const
{
    return getBoxModel().as<XFABoxModelLayoutProxyImpl>();
}

void Node::resolveLayoutProxy()
{
    // Without an owner nobody can make a full box, so the proxy stays.
    if (owner_ && hasLayoutProxyBoxModel())
        setBoxModel(owner_->createBox(*getFormNode()));
}

void Node::resolveRenderProxy()
{
    if (owner_ && getBoxModel() && getBoxModel()->hasRenderedContent())
        setBoxModel(owner_->createBox(*getFormNode()));
}

void Node::setBoxModel(XFABoxModel box)
{
    XFALayoutNodeImpl::setBoxModel(std::move(box));
    if (owner_)
        owner_->noteBox(*this);
}

bool Node::notePresence(XFAPresence presence)
{
    return std::exchange(presence_, presence) != presence;
}

bool Node::isLayoutInstantiated() const
{
    const XFAInstance* const instance = XFAInstance::of(getFormNode().get());
    return getFormNode()->getTag() == XFATag::subform && instance && instance->isMadeByLayout;
}

bool Node::isWithin(const XFANodeImpl* formNode, XFATag tag)
{
    while (formNode && formNode->getTag() != tag)
        formNode = formNode->getParent();
    return formNode;
}

void Node::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    if (owner_)
        owner_->noteFormChange(*this, source, event, argument, object);
}

Node* FindLiveLayoutNode(const XFANodeImpl& formNode, const XFALayoutNodeOwner& owner)
{
    // Several layouts may listen to one form node, so the owner decides. Later pieces aren't among
    // the listeners, so a match is a first piece.
    for (std::size_t i = 0; xqPeerImpl* const listener = formNode.getPeer(i); ++i)
        if (auto* const node = castObject<Node>(listener); node && node->getOwner() == &owner)
            return node;
    return nullptr;
}
