#pragma once

#include "forms/xfa/xmp/xmp_wrapper.h"

class XFANodeImpl;

// Single items of a template's "desc" elements, on their way to XMP and back.

// A property of the promoted descriptions that points back to `owner`, or a thumbnail.
void PublishDescItem(XMPWrapper& xmp, XFANodeImpl& item, XFANodeImpl& owner);
// The item of that name, which is made if need be, gets that of the Dublin Core array, if there is
// one.
void UpdateDescItemFromXMP(const XMPWrapper& xmp, const xqString& dcName, std::int32_t index,
    XFANodeImpl& desc, const xqString& itemName);
XFANodeImpl* FindDescItem(XFANodeImpl& desc, const xqString& name); // null when there is none

xqString GetTemplateNodePath(XFANodeImpl& node); // "/template/subform[1]/field[2]"
// From the first letter on, with "_" for what a name can't hold.
xqString MakeXMLName(const xqString& text);
