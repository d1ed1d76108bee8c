#pragma once

#include "forms/engine/text/layout/frame.h"

// One pass of wrapping. (The part that the line builder and list styles use; the rest follows.)
class xqTextWrapState {
public:
    // What the given attribute comes to: the override holds over it, and the character attribute
    // and the display's fill what it leaves open. Null when there is none of them.
    xqTextAttrRef getMergedAttr(const xqTextAttr* attr) const;

    xqTextAttrRef characterAttr;
    xqTextAttrRef overrideAttr;
    bool isParagraphStartPending = true;
    bool isRightToLeft = false; // the current paragraph
};
