#pragma once

#include "forms/xfa/template/containers/container.h"

class XFAFieldImpl;

// "exclGroup": fields of which at most one is on. Its value is that one's.
class XFAExclGroupImpl : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31813, XFAContainerImpl)

    using XFAContainerImpl::XFAContainerImpl;

    std::vector<xqRef<XFAFieldImpl>> getMembers();
    XFAFieldImpl* getSelectedMember(); // null when none is on
    void setSelectedMember(const xqString& expression); // one that names no member turns all off
    void turnOn(XFAFieldImpl* selected); // and all others off

    XFAScriptValue getRawValue();
    xqString getRawValueText();
    xqString getItemValue(); // as XFAFieldImpl's
    xqString getFormattedValue();
    // Turns on who has that for his on value. Else the first member without one takes the text.
    void setRawValue(const xqString& text);

    bool canGrowWidth() override { return true; }
    bool supportsConnect() override { return true; }
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

using XFAExclGroup = xqRef<XFAExclGroupImpl>;

// The value of a field or a group. Any other node has no value, and takes none.
xqString GetXFARawValueText(XFANodeImpl& node);
void SetXFARawValue(XFANodeImpl& node, const xqString& text);
