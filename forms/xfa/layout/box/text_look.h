#pragma once

#include "forms/engine/text/attr/text_attr.h"
#include "forms/xfa/dom/node/node.h"

class XFALayoutEnv;

// How the texts of a form's objects look, from their `font` and `para`.

// An element of the object. Where nobody states it, the template's node has the default that all
// objects made of it share.
XFANodeImpl* FindXFAStyle(XFANodeImpl& owner, XFATag tag);

// Font, paragraph, alignment and hyphenation. With `isGrowable`, lines can't be stretched to the
// width that they decide on.
xqTextAttr ReadXFATextLook(
    XFANodeImpl& owner, XFALayoutEnv& env, const xqString& locale, bool isGrowable);
// The look that its font alone gives.
xqTextAttr ReadXFAFontLook(XFANodeImpl& owner, XFALayoutEnv& env, const xqString& locale);
// A size of 0 is only fitted to the box of a field, and to one that doesn't grow with its text.
void ReplaceAutomaticSize(xqTextAttr& attr);
void ApplyXFATabs(XFANodeImpl* para, xqTextAttr& attr);
