#pragma once

#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/template/containers/container.h"

// What scripts see alike of fields, exclusion groups and subforms: short ways to their properties.
// Reading makes only defaults, and writing changes no prototype.
namespace XFAShortcuts {

xqString getNullTest(XFAContainerImpl& container);
void setNullTest(XFAContainerImpl& container, const xqString& level);

// "scriptTest", "nullTest" or "formatTest".
xqString getValidationMessageText(XFAContainerImpl& container, xqAtom test);
void setValidationMessageText(XFAContainerImpl& container, xqAtom test, const xqString& text);
template <XFATag test> xqString getMessage(XFAContainerImpl& container)
{
    return getValidationMessageText(container, GetXFATagAtom(test));
}
template <XFATag test> void setMessage(XFAContainerImpl& container, const xqString& text)
{
    setValidationMessageText(container, GetXFATagAtom(test), text);
}

xqString getFontColor(XFAContainerImpl& container);
void setFontColor(XFAContainerImpl& container, const xqString& color);
xqString getFillColor(XFAContainerImpl& container);
void setFillColor(XFAContainerImpl& container, const xqString& color);
// Read from the first edge, and written to the edges and corners that are specified.
xqString getBorderColor(XFAContainerImpl& container);
void setBorderColor(XFAContainerImpl& container, const xqString& color);
xqString getBorderWidth(XFAContainerImpl& container);
void setBorderWidth(XFAContainerImpl& container, const xqString& width);

// The rows with those that all three have.
std::vector<XFAScriptPropertyRecord> withSharedProperties(
    std::vector<XFAScriptPropertyRecord> own, XFAAvailability ofValidationMessage = 63);
std::vector<XFAScriptMethodRecord> withSharedMethods(std::vector<XFAScriptMethodRecord> own);

}
