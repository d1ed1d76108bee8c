#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// Where lines of text may end: the rules of Unicode's annex 14 in the form of a pair table.

enum class LineBreakClass : std::uint32_t {
    OP, // opening punctuation
    CL, // closing punctuation
    QU, // quotation marks
    GL, // joins what stands beside it
    NS, // begins no line
    EX, // exclamation and question marks
    SY, // slashes
    IS, // points and commas in numbers
    PR, // before a number
    PO, // behind a number
    NU, // digits
    AL, // letters, and all that is nothing else
    ID, // ideographs
    IN, // leaders
    HY, // the hyphen
    BA, // a break may follow
    BB, // a break may stand before it
    B2, // both
    ZW, // a break without a width
    CM, // combining marks and controls
    SP = 21,
    CR,
    LF,
    BK, // pages, and lines and paragraphs as Unicode has them
    highSurrogate,
    lowSurrogate,
};

// Japanese text counts more signs as brackets, and small kana begin no line.
LineBreakClass GetLineBreakClass(char16_t unit, bool japanese);
bool PairBreakAllowed(LineBreakClass before, LineBreakClass after, bool spacesBetween);

// A text with the width of each of its UTF-16 units.
class CStringTraverser {
public:
    CStringTraverser(std::u16string text, std::vector<Fixed> widths, bool japanese = false);
    // At size 1; without a font everything is 1 wide.
    CStringTraverser(std::u16string text, PDFont font);

    const std::u16string& getText() const { return text_; }

    // The ends of the lines, at most `limit` of them unless that is 0. A carriage return ends a
    // line; it and the blanks that the line has no room for belong to it. An empty text is one
    // line.
    std::vector<std::size_t> breakLines(Fixed width, int limit = 0) const;

    Fixed measureSpan(bool withTrailingBlanks) const;

private:
    LineBreakClass charClass(std::size_t index) const
    {
        return GetLineBreakClass(text_[index], japanese_);
    }
    std::size_t findBreakBefore(std::size_t start, std::size_t overflow) const;
    std::size_t absorbBlanks(std::size_t index) const;

    std::u16string text_;
    std::vector<Fixed> widths_;
    bool japanese_ = false;
};
