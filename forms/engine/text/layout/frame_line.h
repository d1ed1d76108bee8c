#pragma once

#include "forms/engine/text/attr/text_attr.h"

#include <memory>

class xqTextDispLine;

// A line of a frame, with what wrapping knew when it came to that line. By that it can begin there
// again, and tell that the old lines from there on are still right.
struct xqTextFrameLine {
    std::unique_ptr<xqTextDispLine> line;
    xqTextAttrRef paragraphAttr;
    xqTextAttrRef blockAttr; // of the block's first character; null for its first line
    xqTextAttrRef characterAttr;
    // Nothing else of the text before it bears on this line and the next ones, and nothing of them
    // on how that text is measured.
    bool isResumable = false;
};
