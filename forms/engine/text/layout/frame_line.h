#pragma once

#include "forms/engine/text/attr/text_attr.h"

#include <memory>

class xqTextDispLine;
enum class xqTextBreakKind : std::uint8_t;

// What wrapping knew when it came to a line. By that it can begin there again, and tell that the
// old lines from there on are still right.
struct xqTextWrapPoint {
    xqTextAttrRef paragraphAttr;
    xqTextAttrRef blockAttr; // of the first character of its block, unless it starts that
    xqTextAttrRef characterAttr;
    xqTextBreakKind breakBefore{};
    bool startsBlock = false;
    // What is known of the block's text before the line.
    struct Context {
        bool isComplex = false;
        bool hasOtherDirection = false; // letters against that of the paragraph
        bool hasDirectionControls = false;
        std::size_t openBrackets = 0;
        std::size_t sinceBracket = 0; // from the last that was opened, while any is open
        bool operator==(const Context&) const = default;
    } context;
    // Nothing else of the text before it bears on this line and the next ones, and nothing of them
    // on how that text is measured.
    bool isResumable = false;
};

struct xqTextFrameLine {
    std::unique_ptr<xqTextDispLine> line;
    xqTextWrapPoint point;
};
