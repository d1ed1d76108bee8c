#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <span>

class XFAFieldImpl;

// Where the list that drops down from a field lies on the page. It belongs under the field as that
// is read, and goes above it where too little is in view there and more on the other side.
struct XFADropDownPlace {
    xqMeasurePoint corner;
    xqMeasurement height; // of the list, as it is read
    bool isAbove = false;
};
XFADropDownPlace PlaceXFADropDown(const xqMeasureRect& widget, std::int32_t degrees,
    const xqMeasureRect& visible, const xqMeasurement& minimum, const xqMeasurement& wanted);

// The list itself: a copy of the field with a plain look of its own. It has the room for the
// entries, and the first of them.
struct XFADropDown {
    XFALayoutNode node; // at its place; null for a field without entries
    XFADropDownPlace place;
};
// Texts without a size get the one that is given.
XFADropDown LayOutXFADropDown(const XFALayoutNode& field, XFALayoutEnv& env,
    std::span<const xqString> entries, const xqMeasureRect& visible,
    const xqMeasurement& automaticSize);
