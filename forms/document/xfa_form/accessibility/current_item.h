#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

class piXFAAccessibilityTagger;

// Where a person is in the list that has the focus, which need not be selected. The one told before
// is none any more; the tagger may be null.
void TellCurrentItem(
    const piXFAAccessibilityTagger* tagger, XFALayoutNodeImpl& list, std::int32_t index);
void TellNoCurrentItem(const piXFAAccessibilityTagger* tagger); // another field has the focus
