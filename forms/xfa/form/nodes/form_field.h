#pragma once

#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/fields/field.h"

class XFAFormFieldImpl : public XFAFieldImpl, public XFADataBinding, public XFADocumentLink {
public:
    XFA_CLASS_ID(21506, XFAFieldImpl)

    explicit XFAFormFieldImpl(const XFANodeInit& init);

    bool isNull() override; // as its data says, if it has any
    bool isValueNull(); // as it says itself; an empty text counts, unless it is said to be a value
    void resetToDefault();
    // What makes its items anew when their data changes; may be null.
    xqPeer itemsListener;

    void execEvent(const xqString& activity) override; // not inside the same one of this field
    bool validate() override;
    XFANodeImpl* getDataNode() override { return getBoundData(); }

    void loadValueFromData(XFADataNodeImpl& data, bool keepsDefault) override;
    void saveValueToData(XFADataNodeImpl& data) override;
    void releaseBindings() override;

    void remove(XFADispatchers dispatchers = XFADispatchers::release) override; // for good
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;

protected:
    bool takesData(XFADataNodeImpl& data) override { return data.getTag() == XFATag::dataValue; }
    void prepareData(XFADataNodeImpl& data, const XFABindOptions& options) override;

private:
    std::vector<xqString> runningEvents_;
};

using XFAFormField = xqRef<XFAFormFieldImpl>;

// A list of which several items can be selected. Its data is a group with a value for each.
class XFAFormChoiceListFieldImpl final : public XFAFormFieldImpl {
public:
    XFA_CLASS_ID(21513, XFAFormFieldImpl)

    using XFAFormFieldImpl::XFAFormFieldImpl;

    void setNull(bool, bool = true) override { }
    void loadValueFromData(XFADataNodeImpl& group, bool keepsDefault) override;
    void saveValueToData(XFADataNodeImpl& group) override;

private:
    bool takesData(XFADataNodeImpl& data) override { return data.getTag() == XFATag::dataGroup; }
    void prepareData(XFADataNodeImpl&, const XFABindOptions&) override { }
};

bool IsMultiSelectField(XFANodeImpl& node); // of a template too
