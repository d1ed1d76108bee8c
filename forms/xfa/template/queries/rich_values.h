#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <optional>

// The markup of a form field's value, on one line. Nothing for any other node, and for a value that
// is no rich text.
std::optional<xqString> GetRichTextValue(const XFANode& field);
xqString GetRichTextValueString(const XFANode& field); // empty in place of nothing

// Rich texts are equal when they are the same XML, however that is written. One that is malformed
// raises the parser's error.
bool FieldValuesEqual(const xqString& a, const xqString& b, bool isRich);
