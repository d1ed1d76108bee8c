/*
 * Keeps the tree that all kinds of XML nodes share: inserting, removing, copying, marking and
 * noticing changes. Public changes are checked completely first, then go through insert and
 * remove, which report the change before link and unlink alter the pointers. Each parent holds one
 * reference to each child. The next pointers end in null, while the previous ones form a ring, so
 * the first child leads straight to the last. Attributes aren't in that list, so walks through the
 * tree have to visit them separately.
 */
#include "forms/engine/xml/node.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/peers.h"
#include "forms/engine/xml/change_count.h"
#include "forms/engine/xml/document.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <vector>

namespace {

using enum XMLNodeType;

// One count for all documents. It grows with each markDirty, even where a document isn't tracking
// changes, and clearDirty doesn't take it back.
std::uint64_t xmlChangeCount = 1;

bool mayHold(XMLNodeType parent, XMLNodeType child)
{
    switch (parent) {
    case element:
    case entityReference:
    case entity:
    case documentFragment:
        // The range goes by the order of the enumerators, so a new one between element and
        // entityReference would be let in here too.
        return (child >= element && child <= entityReference) || child == processingInstruction
            || child == comment;
    case attribute:
        return child == text || child == entityReference;
    case document:
        return child == element || child == text || child == processingInstruction
            || child == comment || child == documentType;
    case documentType:
        return child == entity || child == notation;
    default:
        return false;
    }
}

}

xqNodeImpl::xqNodeImpl(XMLNodeType type, Owner& owner, const XMLName* name)
    : type_(type)
    , owner_(&owner)
    , name_(name)
{
    // The nodes keep their owner alive: the destructor of the last one deletes it.
    ++owner.nodes;
}

// Children that go with their parent leave it their own first, so that deep trees don't fill the
// stack.
xqNodeImpl::~xqNodeImpl()
{
    while (xqNodeImpl* child = firstChild_) {
        // A child that nobody else holds puts its children into this list right behind itself.
        // With b(c, d) and e, the list becomes b, c, d, e, and b goes without children, so no
        // destructor calls nest. A child held elsewhere keeps its subtree.
        if (child->firstChild_ && child->getReferenceCount() == 1) {
            child->getLastChild()->next_ = child->next_;
            child->next_ = std::exchange(child->firstChild_, nullptr);
        }
        firstChild_ = child->next_;
        // Also clears what moved children still have of their former parent, and leaves a child
        // that somebody holds as the root of its own tree.
        child->parent_ = child->previous_ = child->next_ = nullptr;
        child->removeRef();
    }
    if (--owner_->nodes == 0)
        delete owner_;
}

template <class Action> void xqNodeImpl::forEachAttribute(Action action) const
{
    if (isElement()) {
        for (const xqAttr& attribute : static_cast<const xqElementImpl*>(this)->getAttributes())
            action(*attribute);
    }
}

xqString xqNodeImpl::getNodeValue() const
{
    return xqString::getEmpty();
}
void xqNodeImpl::setNodeValue(const xqString&)
{
    // For the kinds of nodes without a value; those that have one must override this.
    ThrowEngineError(XMLError::readOnly);
}

void xqNodeImpl::setNodeName(xqAtom qualifiedName)
{
    if (!isElement() && type_ != attribute)
        return;
    IsValidXMLName(qualifiedName, true);
    setName(GetXMLName(getNamespaceURI(), qualifiedName));
    CheckPrefixedName(*name_, type_ == attribute);
}

void xqNodeImpl::setName(const XMLName* name)
{
    markDirty();
    xqElementImpl* element = asElement(type_ == attribute ? parent_ : this);
    // The name changes inside the call, with the element it concerns: the node itself, or for an
    // attribute its parent.
    xqDocumentImpl::keepIds(element, [&] { name_ = name; });
}

xqAtom xqNodeImpl::lookupNamespaceURI(xqAtom prefix) const
{
    // The nearest declaration wins, beginning with the node itself.
    for (const xqNodeImpl* node = this; node; node = node->parent_) {
        const xqElementImpl* element = asElement(node);
        if (const auto* declaration = element ? element->getNamespaceDeclaration(prefix) : nullptr)
            return declaration->getValueAtom();
    }
    return ""_xa;
}

xqNodeImpl* xqNodeImpl::item(std::size_t index) const
{
    // Counts from the first child each time, so a loop over indices takes time with the square of
    // their number. An index past the end gives null.
    xqNodeImpl* child = firstChild_;
    for (; child && index > 0; --index)
        child = child->next_;
    return child;
}

std::size_t xqNodeImpl::getLength() const
{
    std::size_t length = 0;
    for (const xqNodeImpl* child = firstChild_; child; child = child->next_)
        ++length;
    return length;
}

// Document order: children first, then the next sibling, then that of the nearest ancestor with
// one. In a(b(c), d) with root a, c leads to d and d to null. The root must be this node, one of
// its ancestors or null, which means up to the very top.
xqNodeImpl* xqNodeImpl::getNextInTree(const xqNodeImpl* root, bool intoChildren) const
{
    if (intoChildren && firstChild_)
        return firstChild_;
    const xqNodeImpl* node = this;
    while (node != root && !node->next_)
        node = node->parent_;
    return node == root ? nullptr : node->next_;
}

xqNode xqNodeImpl::insertBefore(xqNode child, xqNodeImpl* reference)
{
    checkInsertion(*child, reference, nullptr);
    // A node inserted before itself is about to leave its place, so what follows it becomes the
    // reference.
    insert(*child, reference == child.get() ? reference->next_ : reference);
    return child;
}

xqNode xqNodeImpl::replaceChild(xqNode child, xqNodeImpl* old)
{
    checkInsertion(*child, old, old);
    // The list may hold the last reference, so the old node is held before it is removed.
    xqNode replaced(old);
    xqNodeImpl* reference = old->next_;
    // The new child may be the old one's neighbour. It leaves its place on insertion and can't
    // serve as the reference.
    if (reference == child.get())
        reference = reference->next_;
    remove(*old);
    insert(*child, reference);
    return replaced;
}

xqNode xqNodeImpl::removeChild(xqNodeImpl* child)
{
    if (!child)
        return nullptr;
    if (child->isReadOnly_)
        ThrowEngineError(XMLError::readOnly);
    if (child->owner_ != owner_)
        ThrowEngineError(XMLError::ofOtherDocument);
    if (isInside(*child))
        ThrowEngineError(XMLError::invalidPlace);
    if (child->getParentNode() != this)
        ThrowEngineError(XMLError::notAChild);
    xqNode removed(child);
    remove(*child);
    return removed;
}

void xqNodeImpl::checkInsertion(
    const xqNodeImpl& child, const xqNodeImpl* reference, const xqNodeImpl* replaced) const
{
    if (child.owner_ != owner_)
        ThrowEngineError(XMLError::ofOtherDocument);
    if (&child == this || isInside(child))
        ThrowEngineError(XMLError::invalidPlace);
    if (reference && reference->getParentNode() != this)
        ThrowEngineError(XMLError::notAChild);

    std::size_t elements = 0;
    const auto check = [&](const xqNodeImpl& node) {
        if (!mayHold(type_, node.type_))
            ThrowEngineError(XMLError::invalidPlace);
        elements += node.isElement();
    };
    // A fragment never enters the tree itself, so its children are checked in its place.
    if (child.type_ == documentFragment) {
        for (const xqNodeImpl* node = child.firstChild_; node; node = node->next_)
            check(*node);
    } else {
        check(child);
    }
    if (type_ != XMLNodeType::document || elements == 0)
        return;
    const xqNodeImpl* root = document()->getDocumentElement();
    // A document has one element at most. With a root already there, another is refused, unless
    // that root is being replaced or is itself the child being moved.
    if (elements > 1 || (root && root != replaced && root != &child))
        ThrowEngineError(XMLError::invalidPlace);
}

bool xqNodeImpl::isInside(const xqNodeImpl& node) const
{
    // A new leaf is answered at once, which spares the climb through all ancestors for each
    // insertion.
    if (!node.firstChild_)
        return false;
    const xqNodeImpl* ancestor = parent_;
    while (ancestor && ancestor != &node)
        ancestor = ancestor->parent_;
    return ancestor;
}

void xqNodeImpl::insert(xqNodeImpl& child, xqNodeImpl* reference)
{
    markDirty();
    if (child.type_ == documentFragment) {
        // Each insertion takes the first child out of the fragment, which ends the loop. All go
        // before the same reference and so keep their order: x, y before r gives x, y, r.
        while (child.firstChild_)
            insert(*child.firstChild_, reference);
        return;
    }
    if (child.type_ == attribute && isElement()) {
        static_cast<xqElementImpl*>(this)->setAttributeNode(static_cast<xqAttrImpl*>(&child));
        return;
    }
    // The former parent may hold the only reference, and leaveParent gives it up before link takes
    // a new one.
    const xqNode held(&child);
    child.leaveParent();
    link(child, reference);
}

void xqNodeImpl::leaveParent()
{
    if (!parent_)
        return;
    if (type_ == attribute && parent_->isElement())
        static_cast<xqElementImpl*>(parent_)->removeAttributeNode(static_cast<xqAttrImpl*>(this));
    else
        parent_->remove(*this);
}

void xqNodeImpl::remove(xqNodeImpl& child)
{
    markDirty();
    unlink(child);
}

void xqNodeImpl::link(xqNodeImpl& child, xqNodeImpl* reference)
{
    // The reference that the list holds until unlink gives it back. The child must have no parent
    // at this point.
    child.addRef();
    child.parent_ = this;
    child.next_ = reference;
    xqNodeImpl* following = reference ? reference : firstChild_; // in the ring of previous nodes
    // The ring passes from the last child to the first. Appending c to a, b takes b from a's
    // previous pointer, puts c there and lets b lead on to c. An only child is its own previous
    // node.
    child.previous_ = following ? std::exchange(following->previous_, &child) : &child;
    (reference == firstChild_ ? firstChild_ : child.previous_->next_) = &child;
    if (child.isElement() && (isConnected_ || type_ == XMLNodeType::document) && document())
        document()->connect(static_cast<xqElementImpl&>(child));
}

void xqNodeImpl::unlink(xqNodeImpl& child)
{
    // Happens while the child is still in its place. The cast relies on link, which connects
    // nothing but elements.
    if (child.isConnected_ && document())
        document()->disconnect(static_cast<xqElementImpl&>(child));
    (child.next_ ? child.next_ : firstChild_)->previous_ = child.previous_;
    (&child == firstChild_ ? firstChild_ : child.previous_->next_) = child.next_;
    child.parent_ = child.previous_ = child.next_ = nullptr;
    // Last, because it may destroy the child.
    child.removeRef();
}

xqNode xqNodeImpl::cloneNode(bool deep) const
{
    return copyTree(*owner_, deep);
}

xqNode xqNodeImpl::copyTree(Owner& owner, bool deep) const
{
    const xqNode copy = copyAlone(owner);
    copy->copyMarks(*this);
    xqNodeImpl* to = copy.get(); // the copy of `from`
    const xqNodeImpl* next = nullptr;
    // Walks the original and its copy in step, without recursion. In a(b(c), d), after c comes d,
    // whose parent is a: from climbs two levels, so to does too, and the copy of d lands under the
    // copy of a.
    for (const xqNodeImpl* from = this; deep && (next = from->getNextInTree(this)); from = next) {
        for (; from != next->parent_; from = from->parent_)
            to = to->parent_;
        const xqNode child = next->copyAlone(*copy->owner_);
        child->copyMarks(*next);
        to->link(*child, nullptr);
        to = child.get();
    }
    return copy;
}

void xqNodeImpl::copyMarks(const xqNodeImpl& other)
{
    // Of the marks only those in kept pass to a copy. Whether a node is read-only or dirty isn't
    // copied here.
    marks_ = other.marks_ & kept;
    keepsLayout_ = other.keepsLayout_;
}

void xqNodeImpl::setReadOnly(bool isReadOnly, bool deep)
{
    for (xqNodeImpl* node = this; node; node = deep ? node->getNextInTree(this) : nullptr) {
        node->isReadOnly_ = isReadOnly;
        node->forEachAttribute([&](xqNodeImpl& attribute) { attribute.isReadOnly_ = isReadOnly; });
    }
}

void xqNodeImpl::setMark(Mark mark, bool isSet, bool deep, bool coversSubtree)
{
    // Without deep, a node already in the wanted state counts as done, and so does everything
    // below it: the walk doesn't enter its children. With deep every node is visited.
    const auto isDone
        = [&](const xqNodeImpl& node) { return !deep && !(node.marks_ & mark) == !isSet; };
    if (isDone(*this))
        return;
    bool descends = true;
    for (xqNodeImpl* node = this; node;
         node = coversSubtree ? node->getNextInTree(this, descends) : nullptr) {
        descends = !isDone(*node);
        if (descends)
            node->setMarkHere(mark, isSet);
    }
    if (isSet)
        return;
    // After clearing, no marked ancestor may be left directly above. The climb ends at the first
    // one without the mark.
    for (xqNodeImpl* ancestor = parent_; ancestor && ancestor->marks_ & mark;
         ancestor = ancestor->parent_)
        ancestor->setMarkHere(mark, false);
}

void xqNodeImpl::setMarkHere(Mark mark, bool isSet)
{
    const auto apply = [&](xqNodeImpl& node) {
        node.marks_ = static_cast<std::uint8_t>(isSet ? node.marks_ | mark : node.marks_ & ~mark);
    };
    apply(*this);
    // Attributes share their element's mark, as nobody reaches them by walking the tree.
    forEachAttribute(apply);
}

void xqNodeImpl::checkWritable() const
{
    if (isReadOnly_)
        ThrowEngineError(XMLError::readOnly);
}

std::uint64_t GetXMLChangeCount()
{
    return xmlChangeCount;
}

void xqNodeImpl::markDirty()
{
    // Callers come here before they change anything, so notified peers still see the old state.
    ++xmlChangeCount;
    if (isDirty_ || !document() || !document()->isTrackingChanges())
        return;
    const auto notify = [](xqNodeImpl& node) {
        if (auto* peer = node.wantsChanges_ ? castObject<xqPeerImpl>(node.attached_) : nullptr)
            peer->notifyPeers(0, "Dirtied"_xq, nullptr);
    };
    // Set before the peer is told, so a change it makes to this node in turn ends at the test
    // above.
    isDirty_ = true;
    notify(*this);
    // Stops at the first ancestor already flagged, as those above it were told then. The node is
    // held because a peer may let go of it.
    for (xqNode node(parent_); node && !node->isDirty_ && !node->isDirtyBelow_;
         node = node->parent_) {
        node->isDirtyBelow_ = true;
        notify(*node);
    }
}

// Attributes too: a change of one that stayed dirty would not be noticed any more.
void xqNodeImpl::clearDirty()
{
    const auto clear = [](xqNodeImpl& node) { node.isDirty_ = node.isDirtyBelow_ = false; };
    // Covers this node and what is below. Ancestors keep isDirtyBelow_, so after clearing only a
    // subtree they aren't told of its next change.
    for (xqNodeImpl* node = this; node; node = node->getNextInTree(this)) {
        clear(*node);
        node->forEachAttribute(clear);
    }
}

bool xqNodeImpl::isWhitespaceText() const
{
    return isText() && static_cast<const xqCharacterDataImpl*>(this)->isWhitespace();
}

void xqNodeImpl::removeWhitespaceChildren(bool tracksChanges)
{
    std::optional<XMLTrackingPause> pause;
    // Lasts until the method returns.
    if (!tracksChanges && document())
        pause.emplace(*document());
    for (xqNodeImpl* child = firstChild_; child;) {
        // Read beforehand, since removing the child clears its pointer and may destroy it.
        xqNodeImpl* next = child->next_;
        if (child->isWhitespaceText())
            remove(*child);
        child = next;
    }
}

xqNodeImpl* xqNodeImpl::mergeTextChildren()
{
    std::vector<xqCharacterDataImpl*> texts;
    // Texts needn't be neighbours: "x<b/>y" becomes "xy<b/>", with everything in the place of the
    // first.
    for (xqNodeImpl* child = firstChild_; child; child = child->next_) {
        if (child->isText())
            texts.push_back(static_cast<xqCharacterDataImpl*>(child));
    }
    if (texts.empty())
        return nullptr;

    xqNode survivor(texts.front());
    xqString merged = texts.front()->getData();
    for (std::size_t i = 1; i < texts.size(); ++i)
        merged.append(texts[i]->getData());
    // A CDATA section can't become ordinary text, so a new node takes its place. It goes in before
    // the old one is removed, which serves as the reference.
    if (survivor->type_ == cdataSection) {
        survivor = new xqCharacterDataImpl(text, *owner_, merged);
        insert(*survivor, texts.front());
        remove(*texts.front());
    } else if (merged.length() > texts.front()->getDataLength()) {
        // Skipped when the other texts are all empty, so that an unchanged value doesn't count as
        // a change.
        survivor->setNodeValue(merged);
    }
    for (std::size_t i = 1; i < texts.size(); ++i)
        remove(*texts[i]);
    return survivor.get();
}

void xqNodeImpl::setAttachedObject(xqObjImpl* object, bool wantsChanges)
{
    attached_ = object;
    wantsChanges_ = wantsChanges;
}
