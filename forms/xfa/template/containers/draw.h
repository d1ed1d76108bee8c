#pragma once

#include "forms/xfa/template/containers/container.h"

// "draw": a text, picture or shape that nobody fills in.
class XFADrawImpl final : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31812, XFAContainerImpl)

    using XFAContainerImpl::XFAContainerImpl;

    xqString getRawValue(); // empty for what is no text, date or number
    void setRawValue(const xqString& text); // XFAError::notApplicable for a shape or a boolean

    bool canGrowWidth() override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};
