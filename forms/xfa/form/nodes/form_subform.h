/*
 * A template adds the part of a repeated row to either base, the subform or the subform set, and
 * two final classes complete it. The link to the manager and the place among its rows come from
 * XFAInstance, which the manager itself fills in and clears. Subforms can be bound to data as
 * well, while sets are rows only.
 */
#pragma once

#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/subform.h"

// One of the rows that an instance manager keeps. Its "occur" is the manager's.
template <class Base> class XFAFormRepeatableImpl : public Base, public XFAInstance {
public:
    using Base::Base;

    XFANodeImpl* getInstanceManager() override { return getManager(); }
    std::int32_t getInstanceIndex(XFADependencyTracker* tracker = nullptr) override;
    void setInstanceIndex(std::int32_t index) override;

    XFANodeImpl* readElement(
        XFATag tag, std::size_t occurrence, XFARead read, XFACheck check) override;
    XFANodeImpl* setElement(XFANodeImpl* node, XFATag tag, std::size_t occurrence = 0) override;
    bool isPropertyTypeSpecified(
        XFATag tag, XFAPropertyType type, XFAInherit inherit, std::size_t occurrence) override;
    void remove(XFADispatchers dispatchers = XFADispatchers::release) override;

    xqRef<XFATreeListImpl> getNodes() override; // which scripts can't change
    // Goes straight to the container class and passes over what Base would add. The listing below
    // takes the same route, so that names listed and names found agree.
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override
    {
        return XFAContainerImpl::getDynamicProperty(name, by, specifiedOnly);
    }
    void listDynamicProperties(
        std::vector<xqString>& names, XFAObjectImpl::DynamicNames which) override
    {
        XFAContainerImpl::listDynamicProperties(names, which);
    }
};
// Keeps other files from instantiating the members, whose bodies they can't see.
extern template class XFAFormRepeatableImpl<XFASubformImpl>;
extern template class XFAFormRepeatableImpl<XFASubformSetImpl>;

class XFAFormSubformImpl final : public XFAFormRepeatableImpl<XFASubformImpl>,
                                 public XFADataBinding {
public:
    // XFAInstance::of compares this id exactly and then casts, which works because the class is
    // final. A new kind of row needs its own case there.
    XFA_CLASS_ID(21505, XFASubformImpl)

    explicit XFAFormSubformImpl(const XFANodeInit& init);

    void execEvent(const xqString& activity) override;
    bool validate() override;
    XFANodeImpl* getDataNode() override { return getBoundData(); }

    XFATreeImpl* findDescendant(xqAtom name, XFABy by) override; // "pageSet" whatever its name
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;

private:
    // A subform stands for a group, so single values are turned down as its data.
    bool takesData(XFADataNodeImpl& data) override { return data.getTag() == XFATag::dataGroup; }
};

// Has no binding of its own, so the data that belong to such a row are looked for among its
// children.
class XFAFormSubformSetImpl final : public XFAFormRepeatableImpl<XFASubformSetImpl> {
public:
    XFA_CLASS_ID(21507, XFASubformSetImpl)

    using XFAFormRepeatableImpl::XFAFormRepeatableImpl;
};
