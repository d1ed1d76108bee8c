#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstddef>
#include <optional>
#include <vector>

// What stands beside each other in a line or in a row of a table.
struct XFARowPart {
    enum class Kind { text, box, field, other } kind; // a box or field has no words of its own
    xqString text;
    bool isOwn = false; // the field whose name is asked for
};

// Where texts and fields take turns, the text right before a field may belong to another one, as in
// "[ ] adults [ ] children". This is what the part's own field is called there: empty where nobody
// can tell, and nothing where the text before it does name it.
std::optional<xqString> GetNameByTurns(const std::vector<XFARowPart>& parts);
