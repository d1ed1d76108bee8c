#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <span>

class piXFAAccessibilityTagger;

// What drops down from a field.
void TellListShown(const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& field, bool isShown);
// What is selected in the form's own list for a field that is edited in a widget.
void TellSelectedItems(const piXFAAccessibilityTagger& tagger, XFALayoutNodeImpl& field,
    std::span<const std::uint32_t> selection);
// Where a person is in the list that has the focus, which need not be selected. The one told before
// is none any more; the tagger may be null.
void TellCurrentItem(
    const piXFAAccessibilityTagger* tagger, XFALayoutNodeImpl& list, std::int32_t index);
void TellNoCurrentItem(const piXFAAccessibilityTagger* tagger); // another field has the focus
