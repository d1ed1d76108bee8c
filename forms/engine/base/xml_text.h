#pragma once

#include "forms/engine/base/xq_string.h"

// The text as a rich text of XHTML, one paragraph for each line. Tabs and runs of spaces are marked
// up, since XML readers would lose them.
xqString PlainTextToXHTML(const xqString& text, bool withDeclaration);
