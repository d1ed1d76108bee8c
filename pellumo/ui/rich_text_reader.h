#pragma once

#include "pellumo/ui/text_style.h"

namespace pellumo::ui {

// A stretch of text of one style. A carriage return ends a paragraph or a line.
struct Span {
    std::string text;
    TextStyle style;
};

// XHTML takes several blanks for one. Blanks that shall stay are written as no-break spaces in
// spans with this style, which makes them blanks again.
inline constexpr std::string_view spaceRun = "xfa-spacerun:yes";
inline constexpr std::string_view tabCount = "xfa-tab-count:";
inline constexpr std::string_view noBreakSpace = "\xC2\xA0";

// The spans of an XHTML body, whose styles build on the given one. Nothing when the text is no such
// body.
std::optional<std::vector<Span>> readRichText(const std::string& text, const TextStyle& style);

}
