#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/widgets/widget.h"
#include "forms/xfa/layout/nodes/layout_node.h"

#include <span>

class XFAFieldImpl;
class xqGfxEnv;
class xqListWidget;
class xqTextRegion;

// What a choice list offers: the texts that it shows, and the value that each stands for. An entry
// without one stands for its own text.
struct XFAChoiceEntries {
    std::vector<xqString> shown;
    std::vector<xqString> saved;
    bool operator==(const XFAChoiceEntries&) const = default;
};
XFAChoiceEntries ReadXFAChoiceEntries(XFAFieldImpl& field);

// The entries that the field's value stands for, in the order of its values, whatever the case of
// their letters.
std::vector<std::int32_t> FindXFAChosenEntries(XFAFieldImpl& field, const XFAChoiceEntries& all);

// Puts the entries into a laid-out text, from the top, each in one line, whatever breaks it has.
void SetXFAEntryLines(xqTextRegion& region, std::span<const xqString> entries);
// Has the list show them in that text, beside its scroll bar if it needs one.
void ShowXFAEntries(
    xqListWidget& list, xqTextRegion& region, xqGfxEnv& env, const std::vector<xqString>& entries);
// With which the entry is in sight, at the bottom unless it is there without scrolling.
std::int64_t FindXFATopEntry(const xqListWidget& list, std::int32_t entry);

// The whole text of an entry under the pointer that is wider than its list; else empty.
xqString GetXFAClippedEntry(const xqListWidget& list, const std::optional<xqString>& entry);
