#pragma once

#include "forms/xfa/dom/node/node.h"

#include <vector>

struct XFASketchedPart {
    XFANodeImpl* node; // a text, a field or a group of buttons
    double left, top, right, bottom; // in points, from any corner
    // The outermost subform in whose lines it stands, from side to side; null for all others.
    const XFANodeImpl* flow = nullptr;
    bool beginsAnew = false; // it is the first text of a subform in those lines
    bool isInTable = false; // which the field isn't in
    std::vector<XFASketchedPart> buttons = {}; // of a group, from its corner
};

// The field, or button or group, with what people see around it, in the order of the form. Names
// are asked for where nobody has laid out the form, so this works out the places from the template
// alone: near enough to tell what stands beside, above and below what. Of a large form, it has what
// is near, and of a table no more than the cell. Rows that repeat are there once.
std::vector<XFASketchedPart> SketchAroundXFAField(XFANodeImpl& field);
// The part of the form that all its fields are sketched with; null where each has its own.
XFANodeImpl* FindXFASketchOfPage(XFANodeImpl& field);
