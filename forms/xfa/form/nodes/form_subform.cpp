/*
 * Subforms and subform sets become rows here by sending whatever concerns their number or place to
 * the instance manager that keeps them. A row without a manager falls back to the behaviour of its
 * base class. Reading, setting and querying "occur" all have to agree on the manager's element, or
 * scripts would see two different ones. The subform adds events, validation and a data binding on
 * top.
 */
#include "forms/xfa/form/nodes/form_subform.h"

#include "forms/xfa/form/model/form_model.h"

// Gives null for a null node and for every other class. The cast goes through the concrete class
// because XFAInstance is a second base, at another address than the node.
XFAInstance* XFAInstance::of(XFANodeImpl* node)
{
    switch (node ? node->getClassId() : 0) {
    case XFAFormSubformImpl::classId:
        return static_cast<XFAFormSubformImpl*>(node);
    case XFAFormSubformSetImpl::classId:
        return static_cast<XFAFormSubformSetImpl*>(node);
    default:
        return nullptr;
    }
}

// The index is the stored place, not a search. The manager is what gets recorded as read, since a
// row's place changes through its manager.
template <class Base>
std::int32_t XFAFormRepeatableImpl<Base>::getInstanceIndex(XFADependencyTracker* tracker)
{
    if (tracker && getManager())
        tracker->hasRead(*getManager());
    return static_cast<std::int32_t>(getPlace());
}

// Without a manager this does nothing. The manager checks the range and may refuse the move.
template <class Base> void XFAFormRepeatableImpl<Base>::setInstanceIndex(std::int32_t index)
{
    if (XFAFormInstanceManagerImpl* manager = getManager())
        manager->moveInstance(static_cast<std::int32_t>(getPlace()), index);
}

template <class Base>
XFANodeImpl* XFAFormRepeatableImpl<Base>::readElement(
    XFATag tag, std::size_t occurrence, XFARead read, XFACheck check)
{
    return tag == XFATag::occur && getManager()
        ? getManager()->readElement(tag, occurrence, read, check)
        : Base::readElement(tag, occurrence, read, check);
}

template <class Base>
XFANodeImpl* XFAFormRepeatableImpl<Base>::setElement(
    XFANodeImpl* node, XFATag tag, std::size_t occurrence)
{
    // A given node decides by its own tag; the tag argument counts only when node is null. The
    // base class is called as well, and its result is the one returned.
    if ((node ? node->getTag() : tag) == XFATag::occur && getManager())
        getManager()->setElement(node, tag, occurrence);
    return Base::setElement(node, tag, occurrence);
}

template <class Base>
bool XFAFormRepeatableImpl<Base>::isPropertyTypeSpecified(
    XFATag tag, XFAPropertyType type, XFAInherit inherit, std::size_t occurrence)
{
    if (tag != XFATag::occur || !getManager())
        return Base::isPropertyTypeSpecified(tag, type, inherit, occurrence);
    // There is just one "occur" for a row, so any later occurrence counts as unspecified.
    XFANodeImpl* occur = occurrence == 0 ? getManager()->peekElement(tag) : nullptr;
    return occur && !occur->isDefault(inherit);
}

template <class Base> void XFAFormRepeatableImpl<Base>::remove(XFADispatchers dispatchers)
{
    // The manager has to drop its plain pointer and renumber the rest before the row leaves the
    // tree. If takeOut has already done this, leaveManager finds no manager and does nothing.
    if (dispatchers == XFADispatchers::release && this->getParent())
        leaveManager();
    Base::remove(dispatchers);
}

template <class Base> XFATreeList XFAFormRepeatableImpl<Base>::getNodes()
{
    const XFATreeList nodes = Base::getNodes();
    nodes->setReadOnly(true);
    return nodes;
}

// The member bodies are in this file alone, so both instantiations must be made here for the
// extern declarations in the header to link.
template class XFAFormRepeatableImpl<XFASubformImpl>;
template class XFAFormRepeatableImpl<XFASubformSetImpl>;

XFAFormSubformImpl::XFAFormSubformImpl(const XFANodeInit& init)
    : XFAFormRepeatableImpl(init)
    , XFADataBinding(static_cast<XFANodeImpl&>(*this))
{
}

void XFAFormSubformImpl::execEvent(const xqString& activity)
{
    if (XFAFormModelImpl* form = XFAFormModelImpl::of(this))
        form->executeEvent(activity, this);
}

bool XFAFormSubformImpl::validate()
{
    XFAFormModelImpl* form = XFAFormModelImpl::of(this);
    // Outside a form there is nothing to check against, and the subform counts as valid.
    return !form || form->isValid(this, XFADepth::deep);
}

XFATreeImpl* XFAFormSubformImpl::findDescendant(xqAtom name, XFABy by)
{
    // The first pageSet child wins over any node that carries this name; without one, the usual
    // search runs.
    XFATreeImpl* pageSet = name == "pageSet"_xa ? getChildByTag(XFATag::pageSet, 0) : nullptr;
    return pageSet ? pageSet : XFASubformImpl::findDescendant(name, by);
}

void XFAFormSubformImpl::notifyPeers(
    std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    noteValidateChange(object);
    XFASubformImpl::notifyPeers(event, argument, object);
}
