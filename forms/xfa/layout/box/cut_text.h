#pragma once

#include "forms/engine/text/model/position.h"

// A part of a text that is shown alone looks as it does within the whole.

// For the first paragraph of a part that begins within one: its first line is none of a paragraph.
xqTextAttr GetContinuedParagraphAttr(const xqTextAttr& whole);

// Whether the line that ends there reaches both sides, since its justified paragraph goes on.
bool IsLineStretchedAt(const xqTextPosnBase& end);
// The text's last one.
void StretchLastLine(xqTextStream& text);
