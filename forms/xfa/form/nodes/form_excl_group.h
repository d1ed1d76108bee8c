#pragma once

#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"

// Turns its other members off when one is turned on. Bound to a data group, it leaves the values to
// them.
class XFAFormExclGroupImpl final : public XFAExclGroupImpl,
                                   public XFADataBinding,
                                   public XFADocumentLink {
public:
    XFA_CLASS_ID(21508, XFAExclGroupImpl)

    explicit XFAFormExclGroupImpl(const XFANodeInit& init);

    bool isNull() override; // as its data says, if that is a value
    bool isValueNull(); // all its members are
    // The member that is meant. In the data of a group that has a value of its own, those that
    // share an on value are one.
    bool isSelected(XFAFieldImpl& member);
    void select(XFAFieldImpl& member);

    void execEvent(const xqString& activity) override;
    bool validate() override;
    XFANodeImpl* getDataNode() override { return getBoundData(); }

    void loadValueFromData(XFADataNodeImpl& data, bool keepsDefault) override;
    void saveValueToData(XFADataNodeImpl& data) override;
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;

private:
    bool hasOwnValue() const;
    bool takesData(XFADataNodeImpl&) override { return true; }
    void turnOthersOff(XFANodeImpl& content);

    bool isExcluding_ = false;
};
