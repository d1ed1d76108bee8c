#pragma once

#include "forms/xfa/dom/schema/schema.h"

// The grammar of `config`. A setting has a type and a default as an attribute has, and is asked for
// like one: by its own tag and that of the element that it stands in.
class XFAConfigurationSchema final : public XFASchema {
public:
    static const XFASchema& get();

    XFAAttribute newAttribute(XFATag tag, const xqString& text, XFATag owner) const override;
    XFAAttribute getDefaultAttribute(XFATag tag, XFATag owner) const override;

private:
    XFAConfigurationSchema();
    bool isPlainText(XFATag tag, XFATag owner) const;

    XFASchema types_; // has each element's attributes, and its settings as further ones
};
