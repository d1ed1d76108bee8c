#pragma once

#include "forms/xfa/dom/kinds/text_node.h"

// "#xml": what is selected in a list that takes several items, an element for each.
class XFAXMLMultiSelectNodeImpl final : public XFAOpaqueNodeImpl {
public:
    XFA_CLASS_ID(29352, XFAOpaqueNodeImpl)

    using XFAOpaqueNodeImpl::XFAOpaqueNodeImpl;

    std::vector<xqString> getValues() const;
    void setValues(std::span<const xqString> values);
    // A line for each.
    xqString getValueText() const;
    void setValueText(const xqString& text);
    xqString getXMLText(bool omitsDeclaration) const;

    // In place of the element's children, and named as the first of those was.
    static void writeValues(xqElementImpl& element, std::span<const xqString> values);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

using XFAXMLMultiSelectNode = xqRef<XFAXMLMultiSelectNodeImpl>;
