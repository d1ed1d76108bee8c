#pragma once

#include "forms/engine/locale/picture.h"
#include "forms/xfa/dom/protos/protoable_node.h"

// "picture": a picture clause. In a field of text, a pattern that may be a text's is taken for one.
class XFAPictureImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31829, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    xqString getPattern();
    void setPattern(const xqString& pattern); // an empty one changes nothing

    // Without a pattern, every value matches as it is.
    xqPicture::Result formatValue(const xqString& value, const xqLocaleFallbackList& locale);
    xqPicture::Result parseValue(const xqString& text, const xqLocaleFallbackList& locale);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool isForText(const xqString& pattern);
};

// The pattern of a date with all digits of the year, which people may well write where the locale's
// own has two.
xqString WithWholeYear(xqString pattern);
