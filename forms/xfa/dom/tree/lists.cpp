/*
 * Implements the lists that scripts receive. A plain list stores references, while a tree list
 * with an owner stores nothing itself and passes reads and changes on to the owner's children.
 * Script calls that change a list name a permission check beside the operation, and the tree list
 * overrides those checks to protect closed trees. Direct calls from C++ don't run these checks,
 * but still respect the read-only flag.
 */
#include "forms/xfa/dom/tree/lists.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/closings.h"

namespace {

XFATreeImpl& requireTree(xqObjImpl* object)
{
    XFATreeImpl* tree = castObject<XFATreeImpl>(object);
    if (!tree)
        ThrowEngineError(XFAError::wrongArgumentType);
    return *tree;
}

// Goes through the trees in document order. A level count of 0 stays 0 and has no limit; 2 becomes
// 1 for the children, whose own children are then left out. A tree that isn't accepted may still
// be descended into.
void collectBelow(
    XFATreeListImpl& list, XFATreeListFilter& filter, XFATreeImpl& parent, std::size_t levels)
{
    for (XFATreeImpl* child : parent.children()) {
        // Tested before each child and on every level, so the outer loops end too once the filter
        // is done.
        if (filter.isDone())
            return;
        if (filter.accept(*child))
            list.append(child);
        if (filter.descend(*child) && levels != 1)
            collectBelow(list, filter, *child, levels ? levels - 1 : 0);
    }
}

xqObjImpl* scriptItem(XFAListImpl& list, std::int32_t index)
{
    // A negative index turns into a huge one, -1 into 4294967295, and fails as out of range
    // instead of counting from the end.
    return list.getItem(static_cast<std::uint32_t>(index));
}
void scriptAppend(XFAListImpl& list, XFATreeImpl& tree)
{
    list.append(&tree);
}
void scriptRemove(XFAListImpl& list, XFATreeImpl& tree)
{
    list.remove(&tree);
}
void scriptInsert(XFAListImpl& list, XFATreeImpl& tree, XFATreeImpl& before)
{
    list.insert(&tree, &before);
}
// A tree that isn't a node raises an error here, rather than being reported as a refused
// permission.
bool mayRemove(XFAListImpl& list, XFATreeImpl& tree)
{
    if (!tree.isKindOf(XFANodeImpl::classId))
        ThrowEngineError(XFAError::wrongArgumentType);
    return list.removePermsCheck(tree);
}

}

XFAListImpl::XFAListImpl()
    : XFAListImpl("list"_xa)
{
}

XFAListImpl::XFAListImpl(xqAtom className)
    : XFAObjectImpl(className)
{
}

std::size_t XFAListImpl::getLength() const
{
    return items_.size();
}

xqObjImpl* XFAListImpl::getItem(std::size_t index) const
{
    if (index >= items_.size())
        ThrowEngineError(EngineError::indexOutOfRange);
    return items_[index].get();
}

void XFAListImpl::append(xqObjImpl* object)
{
    if (!isReadOnly_)
        items_.emplace_back(object);
}

void XFAListImpl::remove(xqObjImpl* object)
{
    const auto found = std::ranges::find(items_, object, &xqObjRef::get);
    if (!isReadOnly_ && found != items_.end())
        items_.erase(found);
}

void XFAListImpl::insert(xqObjImpl* object, xqObjImpl* before)
{
    const auto found = std::ranges::find(items_, before, &xqObjRef::get);
    if (!isReadOnly_ && found != items_.end())
        items_.emplace(found, object);
}

// The three base checks throw, which is how scripts are kept from changing a plain list although
// its class offers the methods. C++ callers can still use append, remove and insert.
bool XFAListImpl::appendPermsCheck(XFATreeImpl&)
{
    ThrowXFAError(XFAError::noSuchMethod, {getClassName().view(), "appendPermsCheck"});
}

bool XFAListImpl::removePermsCheck(XFATreeImpl&)
{
    ThrowXFAError(XFAError::noSuchMethod, {getClassName().view(), "removePermsCheck"});
}

bool XFAListImpl::insertPermsCheck(XFATreeImpl&, XFATreeImpl&)
{
    ThrowXFAError(XFAError::noSuchMethod, {getClassName().view(), "insertPermsCheck"});
}

const XFAScriptClass& XFAListImpl::scriptClass()
{
    using namespace XFAScript;
    // The checks for append and insert are virtual, so the same entries use the overrides when the
    // object is a tree list. Removal goes through mayRemove, which first tests the argument's
    // type.
    static const XFAScriptClass listClass{"list", &XFAObjectImpl::scriptClass(),
        {property<&XFAListImpl::getLength>("length", {10, 9})},
        {
            method<scriptItem>("item", {10, 9}),
            method<scriptAppend, &XFAListImpl::appendPermsCheck>("append", {10, 9}),
            method<scriptRemove, mayRemove>("remove", {10, 9}),
            method<scriptInsert, &XFAListImpl::insertPermsCheck>("insert", {10, 9}),
        }};
    return listClass;
}

XFATreeListImpl::XFATreeListImpl()
    : XFAListImpl("nodeList"_xa)
{
}

XFATreeListImpl::XFATreeListImpl(XFATreeImpl& owner)
    : XFAListImpl("nodeList"_xa)
    , owner_(&owner)
{
    setReadOnly(owner.isReadOnly());
}

XFATreeList XFATreeListImpl::of(const std::vector<XFATreeImpl*>& trees)
{
    const auto list = makeRef<XFATreeListImpl>();
    // The qualified call skips the type check and the owner test of the override, as these are
    // known to be trees and the new list has no owner.
    for (XFATreeImpl* tree : trees)
        list->XFAListImpl::append(tree);
    return list;
}

std::size_t XFATreeListImpl::getLength() const
{
    return owner_ ? owner_->getChildCount() : XFAListImpl::getLength();
}

XFATreeImpl* XFATreeListImpl::getItem(std::size_t index) const
{
    // The cast holds because append and insert of this class let in nothing but trees.
    if (!owner_)
        return static_cast<XFATreeImpl*>(XFAListImpl::getItem(index));
    XFATreeImpl* child = owner_->getChildAt(index);
    if (!child)
        ThrowEngineError(EngineError::indexOutOfRange);
    return child;
}

// The result holds references, so the trees stay alive and the loop stays valid while a caller
// changes the list.
std::vector<XFATree> XFATreeListImpl::snapshot() const
{
    if (owner_)
        return owner_->children().snapshot();
    std::vector<XFATree> trees(getLength());
    for (std::size_t i = 0; i < trees.size(); ++i)
        trees[i] = getItem(i);
    return trees;
}

XFATreeList XFATreeListImpl::copy() const
{
    // The new list has no owner, so appending to it leaves the trees where they stand.
    const auto list = makeRef<XFATreeListImpl>();
    for (const XFATree& tree : snapshot())
        list->append(tree.get());
    return list;
}

// Null is ignored, but an object that isn't a tree raises an error. With an owner this moves the
// tree below it; otherwise a reference is stored.
void XFATreeListImpl::append(xqObjImpl* object)
{
    if (isReadOnly() || !object)
        return;
    XFATreeImpl& tree = requireTree(object);
    if (owner_)
        owner_->appendChild(tree);
    else
        XFAListImpl::append(object);
}

void XFATreeListImpl::remove(xqObjImpl* object)
{
    if (isReadOnly() || !object)
        return;
    XFATreeImpl& tree = requireTree(object);
    if (!owner_)
        return XFAListImpl::remove(object);
    // On a live list, a tree without a parent is ignored, while one that stands under another
    // parent is an error.
    if (!tree.getParent())
        return;
    if (owner_ != tree.getParent())
        ThrowEngineError(XFAError::nothingToRemove);
    owner_->removeChild(tree);
}

// A null `before` is an error for both kinds of list. One that isn't in the list is an error for a
// live list, but a plain list ignores the call.
void XFATreeListImpl::insert(xqObjImpl* object, xqObjImpl* before)
{
    if (isReadOnly() || !object)
        return;
    if (!before)
        ThrowEngineError(XFAError::neighbourNotFound);
    XFATreeImpl& tree = requireTree(object);
    XFATreeImpl& reference = requireTree(before);
    if (!owner_)
        return XFAListImpl::insert(object, before);
    if (owner_ != reference.getParent())
        ThrowEngineError(XFAError::neighbourNotFound);
    owner_->insertChild(tree, reference);
}

// A plain list moves nothing, so it needs no permission. For a live one, the tree must also be
// free to leave the place where it stands now.
bool XFATreeListImpl::appendPermsCheck(XFATreeImpl& node)
{
    return !owner_ || (owner_->checkAncestorPerms() && MayXFATreeLeave(node));
}

bool XFATreeListImpl::removePermsCheck(XFATreeImpl& node)
{
    // The subtree is tested again because the first check doesn't look at it for a plain list or
    // for a tree without a parent.
    return appendPermsCheck(node) && node.isSubtreeAccessible();
}

bool XFATreeListImpl::insertPermsCheck(XFATreeImpl& node, XFATreeImpl& before)
{
    // Unlike appending, inserting puts a tree in front of others, so closed namesakes from
    // `before` onwards would shift.
    return appendPermsCheck(node)
        && (!owner_ || MayXFANamesakesShift(*owner_, node.getName(), &before));
}

void XFATreeListImpl::collect(XFATreeListFilter& filter, XFATreeImpl& root, std::size_t depthLimit)
{
    // Comes before the owner test, so a read-only live list returns quietly instead of raising an
    // error.
    if (isReadOnly())
        return;
    if (owner_)
        ThrowEngineError(XFAError::listIsFixed);
    // A filter may be used for several walks, so whatever state it keeps is reset before this one.
    filter.reset();
    collectBelow(*this, filter, root, depthLimit);
}

XFATreeImpl* XFATreeListImpl::findItem(xqAtom name, xqAtom className, std::size_t occurrence) const
{
    if (!name && !className)
        return nullptr;
    for (std::size_t i = 0; i < getLength(); ++i) {
        XFATreeImpl* tree = getItem(i);
        // The countdown is the last operand, so it moves only on a match: occurrence 2 skips two
        // matching trees and returns the third.
        if ((!name || tree->getTreeName() == name)
            && (!className || tree->getClassName() == className) && occurrence-- == 0)
            return tree;
    }
    return nullptr;
}

// Counts the earlier items that share both name and class. In the order field a, field b, field a,
// the last one is occurrence 1. A tree that isn't in the list gives no value, which differs from
// 0.
std::optional<std::size_t> XFATreeListImpl::getOccurrence(XFATreeImpl& tree) const
{
    std::size_t count = 0;
    for (std::size_t i = 0; i < getLength(); ++i) {
        XFATreeImpl* item = getItem(i);
        if (item == &tree)
            return count;
        count += item->getClassName() == tree.getClassName()
            && item->getTreeName() == tree.getTreeName();
    }
    return std::nullopt;
}

XFATreeImpl* XFATreeListImpl::namedItem(const xqString& name) const
{
    // If there is no atom for the name, both keys are empty and findItem returns null rather than
    // the first item.
    return findItem(FindAtom(name), {}, 0);
}

const XFAScriptClass& XFATreeListImpl::scriptClass()
{
    static const XFAScriptClass nodeListClass{"nodeList", &XFAListImpl::scriptClass(), {},
        {XFAScript::method<&XFATreeListImpl::namedItem>("namedItem", {10, 9})}};
    return nodeListClass;
}
