#pragma once

#include "forms/xfa/dom/node/node.h"

// What a field or group is called that has no words of its own, after the texts around it. In a
// table that is the header of its column, behind what its row begins with, or else the text before
// it; a button of a group that goes over several columns is called by the header of its own. Where
// texts and fields follow each other, it is the text right before it, or behind it if all have
// theirs there. Empty for all others.
xqString GetXFALabel(const XFANode& field);
