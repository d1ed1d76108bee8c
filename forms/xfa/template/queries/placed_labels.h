#pragma once

#include "forms/xfa/dom/node/node.h"

// What a box is called that stands at a place of its own, after the words right beside it. Where
// these may as well be another box's, it has no name.
xqString GetNameAtPlace(XFANodeImpl& box);
