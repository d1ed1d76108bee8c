#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/xfa/dom/names/tags.h"

class XFANodeImpl;

// An attribute that is a length: in thousandths of a point, and no longer than a box can be. 0 when
// nobody states it, and for a node that has none.
xqMeasurement ReadXFALength(XFANodeImpl& node, XFATag tag);
