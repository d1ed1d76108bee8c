/*
 * Keeps the children of a tree in a linked list and moves trees between parents. Appending and
 * inserting check the place first, then detach the child from its old parent and attach it to the
 * new one. The pointers change in link and unlink alone, which also drop the remembered scopes;
 * the peers are told afterwards. A parent owns one reference to each child, taken in link and
 * given back by whoever calls unlink. Searches ask the child index first and walk the children
 * when it has no row. The counters at the top are shared by the trees of all documents.
 */
#include "forms/xfa/dom/tree/tree.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/tree/child_index.h"
#include "forms/xfa/dom/tree/closings.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/dom/tree/scopes.h"

namespace {

// closedCount goes up and down with the trees that are closed now, while the two below only grow.
std::size_t closedCount = 0;
std::uint64_t closingCount = 1;
std::uint64_t changeCount = 1;

// A tree without a parent has depth 1, as a leaf has height 1 in heightOf. So the depth of a
// parent plus the height of a new child is the depth of the lowest tree.
std::size_t depthOf(const XFATreeImpl& tree)
{
    std::size_t depth = 1;
    for (const XFATreeImpl* ancestor = tree.getParent(); ancestor; ancestor = ancestor->getParent())
        ++depth;
    return depth;
}

std::size_t heightOf(const XFATreeImpl& tree)
{
    std::size_t below = 0;
    for (const XFATreeImpl* child : tree.children())
        below = std::max(below, heightOf(*child));
    return below + 1;
}

XFATreeImpl* findChild(XFATreeImpl& parent, XFABy by, xqAtom key, std::size_t occurrence)
{
    if (const auto* row = XFAChildIndex::findRow(parent, XFAReach::children, by, key))
        return occurrence < row->trees().size() ? row->trees()[occurrence] : nullptr;
    // The key is compared first, so only matches count down. For occurrence 1 the first match
    // lowers it to 0 and the second is returned.
    for (XFATreeImpl* child : parent.children())
        if (KeyOf(*child, by) == key && occurrence-- == 0)
            return child;
    return nullptr;
}

}

XFATreeImpl::XFATreeImpl(XFATreeImpl* parent, xqAtom className, XFATag tag)
    : XFAObjectImpl(className, tag)
{
    if (!parent)
        return;
    // Must come before the link: a constructor that raises here never runs its destructor, and the
    // parent would keep a pointer to freed memory.
    if (depthOf(*parent) >= maxXFADepth)
        ThrowXFAError(XFAError::cannotBePlaced, {className.view()});
    parent->link(*this, nullptr);
}

XFATreeImpl::~XFATreeImpl()
{
    closedCount -= isAccessDenied_;
    // A parent holds its children, so only a tree whose constructor raised still has one.
    if (parent_) {
        // A scope reaches through transparent trees, so the index of any ancestor may still list
        // this one.
        for (XFATreeImpl* ancestor = parent_; ancestor; ancestor = ancestor->parent_)
            ancestor->index_.reset();
        unlink();
    }
    index_.reset();
    // unlink moves firstChild_ on, which ends the loop. It also clears the child's parent before
    // the reference goes, so a child that dies here finds none, and one held elsewhere lives on as
    // a top.
    while (XFATreeImpl* child = firstChild_) {
        child->unlink();
        child->removeRef();
    }
}

void XFATreeImpl::link(XFATreeImpl& child, XFATreeImpl* before)
{
    child.addRef();
    child.parent_ = this;
    child.next_ = before;
    XFATreeImpl* following = before ? before : firstChild_; // in the ring of previous trees
    // The first child's previous_ is the last child, and a single child points to itself.
    // Appending c to a and b gives c.previous_ = b and a.previous_ = c, then b.next_ = c. If
    // before equals firstChild_, as when both are null in an empty tree, the child becomes the
    // first instead.
    child.previous_ = following ? std::exchange(following->previous_, &child) : &child;
    (before == firstChild_ ? firstChild_ : child.previous_->next_) = &child;
    ++childCount_;
    childrenChanged_ = true;
    ++changeCount;
    ForgetXFAScopes();
    XFAChildIndex::childAdded(child);
}

// Needs a parent. Taking c from a, b, c sets a.previous_ to b, the new last child, and ends the
// list at b. Taking a makes b the first and hands it the pointer to c. The tree's own links are
// cleared last, as both steps read them.
void XFATreeImpl::unlink()
{
    XFATreeImpl& parent = *std::exchange(parent_, nullptr);
    (next_ ? next_ : parent.firstChild_)->previous_ = previous_;
    (parent.firstChild_ == this ? parent.firstChild_ : previous_->next_) = next_;
    previous_ = next_ = nullptr;
    --parent.childCount_;
    parent.childrenChanged_ = true;
    ForgetXFAScopes();
}

std::uint64_t XFATreeImpl::getChangeCount()
{
    return changeCount;
}

bool XFATreeImpl::isAncestorOf(const XFATreeImpl& other) const
{
    for (const XFATreeImpl* ancestor = other.parent_; ancestor; ancestor = ancestor->parent_)
        if (ancestor == this)
            return true;
    return false;
}

XFATreeImpl* XFATreeImpl::getChildAt(std::size_t index)
{
    if (index >= childCount_)
        return nullptr;
    // The ring gives the last child without a walk or an index.
    if (index + 1 == childCount_)
        return getLastChild();
    if (const auto* children = index > 0 ? XFAChildIndex::findChildren(*this) : nullptr)
        return (*children)[index];
    XFATreeImpl* child = firstChild_;
    while (index-- > 0)
        child = child->next_;
    return child;
}

XFATreeImpl* XFATreeImpl::getChildByName(xqAtom name, std::size_t occurrence)
{
    return findChild(*this, XFABy::name, name, occurrence);
}

XFATreeImpl* XFATreeImpl::getChildByClassName(xqAtom className, std::size_t occurrence)
{
    return findChild(*this, XFABy::className, className, occurrence);
}

std::vector<XFATreeImpl*> XFATreeImpl::findChildren(xqAtom name, XFABy by)
{
    // The row is copied, so the result stays whole while the caller moves children, though its
    // pointers hold nothing.
    if (const auto* row = XFAChildIndex::findRow(*this, XFAReach::children, by, name))
        return row->trees();
    std::vector<XFATreeImpl*> found;
    for (XFATreeImpl* child : children())
        if (KeyOf(*child, by) == name)
            found.push_back(child);
    return found;
}

std::size_t XFATreeImpl::countChildren(xqAtom name, XFABy by)
{
    if (const auto* row = XFAChildIndex::findRow(*this, XFAReach::children, by, name))
        return row->trees().size();
    return static_cast<std::size_t>(std::ranges::count(
        children(), name, [&](XFATreeImpl* child) { return KeyOf(*child, by); }));
}

std::size_t XFATreeImpl::getOccurrenceInParent()
{
    if (!parent_)
        return 0;
    if (auto* row
        = XFAChildIndex::findRow(*parent_, XFAReach::children, XFABy::className, getClassName()))
        return row->placeOf(*this);
    // Among a field, a subform and another field, the last one gets 1.
    std::size_t count = 0;
    for (XFATreeImpl* sibling = parent_->firstChild_; sibling != this; sibling = sibling->next_)
        count += sibling->getClassName() == getClassName();
    return count;
}

XFATreeList XFATreeImpl::getNodes()
{
    return makeRef<XFATreeListImpl>(*this);
}

void XFATreeImpl::checkPlace(XFATreeImpl& child)
{
    // The first two tests prevent a cycle. A child already here keeps its depth, so only others
    // are measured: under a tree at depth 3, a child of height 2 reaches depth 5.
    if (&child == this || child.isAncestorOf(*this)
        || (child.parent_ != this && depthOf(*this) + heightOf(child) > maxXFADepth))
        ThrowXFAError(XFAError::cannotBePlaced, {child.getName().view()});
}

void XFATreeImpl::attachChild(XFATreeImpl& child, XFATreeImpl* before)
{
    // A peer may remove the child again while it is told, and the calls after that still need it.
    const XFATree held(&child);
    link(child, before);
    if (!child.isMuted())
        child.notifyPeers(XFANotification::parentChanged, getClassName(), this);
    if (!isMuted())
        notifyPeers(XFANotification::childAdded, child.getClassName(), &child);
}

void XFATreeImpl::detachFromParent()
{
    if (!parent_)
        return;
    // The parent's reference may be the last one to this tree, and a peer may let go of the
    // parent. Both are needed to the end.
    const XFATree held(this);
    const XFATree parent(parent_);
    // Has to run while parent_ still leads to the indexes that list this tree.
    XFAChildIndex::childWillLeave(*this);
    unlink();
    // Gives back the reference that link took.
    removeRef();
    if (!isMuted())
        notifyPeers(XFANotification::parentChanged, parent->getClassName(), parent.get());
    if (!parent->isMuted())
        parent->notifyPeers(XFANotification::childRemoved, getClassName(), this);
}

void XFATreeImpl::appendChild(XFATreeImpl& child, XFAValidate)
{
    const XFATree held(&child);
    // Checked before the child is detached, so a refused child stays where it was.
    checkPlace(child);
    child.detachFromParent();
    attachChild(child, nullptr);
}

void XFATreeImpl::insertChild(XFATreeImpl& child, XFATreeImpl& before, XFAValidate)
{
    const XFATree held(&child);
    // A child can't be its own neighbour: detaching it would leave `before` without this parent.
    if (before.parent_ != this || &before == &child)
        ThrowEngineError(XFAError::neighbourNotFound);
    checkPlace(child);
    child.detachFromParent();
    attachChild(child, &before);
}

void XFATreeImpl::remove(XFADispatchers)
{
    detachFromParent();
}

void XFATreeImpl::removeChild(XFATreeImpl& child)
{
    if (!hasChildren())
        ThrowEngineError(XFAError::nothingToRemove);
    if (child.parent_ != this)
        ThrowEngineError(EngineError::notAChild);
    child.remove();
}

void XFATreeImpl::setTransparent(bool isTransparent)
{
    isTransparent_ = isTransparent;
    // Transparency decides which scope the children belong to, so it is treated like a new name,
    // once the flag is set.
    nameChanged();
}

void XFATreeImpl::nameChanged()
{
    ++changeCount;
    ForgetXFAScopes();
    XFAChildIndex::childRenamed(*this);
}

bool XFATreeImpl::canCreateChildByName(bool, xqAtom)
{
    return false;
}

XFATreeImpl* XFATreeImpl::createChildByName(bool, xqAtom)
{
    ThrowEngineError(EngineError::internal);
}

void XFATreeImpl::lock(bool)
{
    if (isReadOnly_)
        return;
    // The children get false, so that only the tree that was asked can record the lock.
    for (XFATreeImpl* child : children())
        child->lock(false);
    isReadOnly_ = true;
}

void XFATreeImpl::setAccessDenied(bool isDenied)
{
    // Adds the new state and takes off the old, so closing a closed tree changes nothing. The flag
    // must still hold the old state here.
    closedCount = closedCount + isDenied - isAccessDenied_;
    closingCount += isDenied && parent_;
    isAccessDenied_ = isDenied;
    notifyPeers(isDenied ? XFANotification::accessDenied : XFANotification::accessGranted,
        xqString::getEmpty(), nullptr);
}

std::uint64_t GetXFAClosingCount()
{
    return closingCount;
}

bool XFATreeImpl::isAnyClosed()
{
    return closedCount > 0;
}

// Looks upwards from this tree, while isSubtreeAccessible looks downwards and ignores the
// ancestors.
bool XFATreeImpl::checkAncestorPerms()
{
    for (const XFATreeImpl* tree = this; tree; tree = tree->parent_)
        if (tree->isAccessDenied_)
            return false;
    return true;
}

bool XFATreeImpl::isSubtreeAccessible() const
{
    return !isAccessDenied_ && std::ranges::all_of(children(), &XFATreeImpl::isSubtreeAccessible);
}
