#pragma once

#include "forms/xfa/dom/node/node.h"

struct XFABoxWords {
    xqString answer; // its caption, or else the words around it
    // What people read before they come to a box that is one of several answers; empty for one that
    // says all itself.
    xqString question;
};
XFABoxWords GetWordsOfBox(XFANodeImpl& box, const xqString& caption);
