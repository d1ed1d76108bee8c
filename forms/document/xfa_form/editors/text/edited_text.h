#pragma once

#include "forms/engine/text/layout/display_streams.h"
#include "forms/xfa/layout/nodes/layout_node.h"

#include <memory>

class XFAFieldImpl;

// What the editors of fields make of the texts that these show.

inline constexpr xqMeasurement XFANoTextLimit{MeasureUnit::inch, -1};

// A copy that an editor may change, as large as the widget's content: set other limits where it
// scrolls. Null for a field that shows no text.
std::unique_ptr<xqTextRegion> NewXFAEditedText(const XFALayoutNode& node);
// The same look for another text.
void ReplaceXFAEditedText(xqTextRegion& text, const xqString& content);
// Like the page, which shows that part of it alone. The indexes are of the whole text.
void CutXFAEditedText(xqTextRegion& text, std::size_t from, std::size_t to);

// As rich text, which says what the field doesn't say itself. Empty for an empty one.
xqString WriteXFARichText(xqTextRegion& text, XFAFieldImpl& field, class XFALayoutEnv& env);
