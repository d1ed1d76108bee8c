#pragma once

#include "forms/xfa/dom/node/node.h"

class XFAExDataImpl;

// Plain, of a draw or of an object's caption, with what it embeds from other objects of its form.
// That stays empty while the form has no layout.
xqString GetShownXFAText(XFANodeImpl& owner, XFAExDataImpl& exData);
