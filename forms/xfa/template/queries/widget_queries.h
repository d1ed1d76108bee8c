#pragma once

#include "forms/xfa/dom/node/node.h"

#include <array>
#include <cstddef>
#include <cstdint>

// Each takes any node, or none.

bool IsSignatureField(const XFANode& node);
bool IsButtonField(const XFANode& node);
// It has a script that runs whenever the form has been laid out, as page numbers do.
bool IsFilledInByXFALayout(const XFANode& node);
// A choice list either drops down or always shows its items. Null, and any other widget, is
// neither.
bool IsXFADropDownList(XFANodeImpl* widget);
bool IsXFAListBox(XFANodeImpl* widget);
// It, or a subform or subform set above it, may occur more than once.
bool IsInRepeatableContainer(const XFANode& node);

enum class XFAFontOf : bool { object, caption };
bool IsFontSizeZero(const XFANode& node, XFAFontOf which); // false where there is no such font

// How many letters the content of a value may have; 0 or less without a limit.
std::int32_t GetXFAMaxLength(XFANodeImpl* content);
// Into which the text of a field is divided, a letter each; 0 without a comb.
std::int32_t CountXFACells(XFANodeImpl& field);
std::int32_t CountXFACombCells(XFANodeImpl& comb, XFANodeImpl* content); // of any widget with one

// How many columns the cell of a table takes, or all that are left.
std::size_t GetColumnSpan(XFANodeImpl& cell);
inline constexpr std::size_t toEndOfRow = static_cast<std::size_t>(-1);

bool IsBevelled(XFAStroke stroke); // drawn with light and shadow
struct XFABorderThicknesses {
    std::array<xqMeasurement, 4> edges; // top, right, bottom, left
    bool is3D = false; // one of them is, and takes twice its thickness
};
// All 0 for what can have no border.
XFABorderThicknesses GetBorderEdgeThicknesses(const XFANode& node);
