/*
 * Breaks a text into lines by the classes of its characters and their widths. breakLines adds up
 * widths until a character has no room, goes back to the last place where the pair table allows a
 * break, and lets the line swallow the blanks that follow. Classes come from ICU, with exceptions
 * for Japanese, and are reduced to those that the table knows. All positions are indices of UTF-16
 * units, and each returned end is also the start of the next line.
 */
#include "forms/fields/appearance/text/string_traverser.h"

#include "forms/fields/appearance/fonts/measured_font.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

namespace {

using Class = LineBreakClass;

LineBreakClass classOf(char16_t unit)
{
    // Older than the properties of today
    if (unit == 0x034F || unit == 0x000B || unit == 0x0085)
        return Class::CM;
    if (unit == 0x3000)
        return Class::ID;
    switch (u_getIntPropertyValue(unit, UCHAR_LINE_BREAK)) {
    case U_LB_OPEN_PUNCTUATION:
        return Class::OP;
    case U_LB_CLOSE_PUNCTUATION:
    case U_LB_CLOSE_PARENTHESIS:
        return Class::CL;
    case U_LB_QUOTATION:
        return Class::QU;
    case U_LB_GLUE:
    case U_LB_WORD_JOINER:
        return Class::GL;
    case U_LB_NONSTARTER:
    case U_LB_CONDITIONAL_JAPANESE_STARTER:
        return Class::NS;
    case U_LB_EXCLAMATION:
        return Class::EX;
    case U_LB_BREAK_SYMBOLS:
        return Class::SY;
    case U_LB_INFIX_NUMERIC:
        return Class::IS;
    case U_LB_PREFIX_NUMERIC:
        return Class::PR;
    case U_LB_POSTFIX_NUMERIC:
        return Class::PO;
    case U_LB_NUMERIC:
        return Class::NU;
    // The table has no rows for Hangul and emoji, so they break like ideographs.
    case U_LB_IDEOGRAPHIC:
    case U_LB_E_BASE:
    case U_LB_E_MODIFIER:
    case U_LB_H2:
    case U_LB_H3:
    case U_LB_JL:
    case U_LB_JT:
    case U_LB_JV:
        return Class::ID;
    case U_LB_INSEPARABLE:
        return Class::IN;
    case U_LB_HYPHEN:
        return Class::HY;
    case U_LB_BREAK_AFTER:
        return Class::BA;
    case U_LB_BREAK_BEFORE:
        return Class::BB;
    case U_LB_BREAK_BOTH:
        return Class::B2;
    case U_LB_ZWSPACE:
        return Class::ZW;
    case U_LB_COMBINING_MARK:
    case U_LB_ZWJ:
        return Class::CM;
    case U_LB_SPACE:
        return Class::SP;
    case U_LB_CARRIAGE_RETURN:
        return Class::CR;
    case U_LB_LINE_FEED:
        return Class::LF;
    case U_LB_MANDATORY_BREAK:
        return Class::BK;
    // A single unit can't tell the class of the whole character; the two halves get classes of
    // their own so that PairBreakAllowed can hold them together.
    case U_LB_SURROGATE:
        return U16_IS_LEAD(unit) ? Class::highSurrogate : Class::lowSurrogate;
    default:
        return Class::AL;
    }
}

constexpr std::u16string_view japaneseOpening
    = u"\u00A7\u266F\u3012\uFF20\u2018\u201C\uFF04\uFFE1\uFFE5\uFFE0";
constexpr std::u16string_view japaneseClosing
    = u"\u2019\u201D\u3005\u30FC\uFF1A\uFF1B\uFF01\uFF1F"
      u"\u3041\u3043\u3045\u3047\u3049\u3063\u3083\u3085\u3087\u308E"
      u"\u30A1\u30A3\u30A5\u30A7\u30A9\u30C3\u30E3\u30E5\u30E7\u30EE\u30F5\u30F6";

// By the class before (row) and after (column): / a break, ^ none, % one where spaces stand
// between.
constexpr char pairs[][21] = {
    "^^^^^^^^^^^^^^^^^^^%", // OP
    "/^%%^^^^/%////%%//^%", // CL
    "^^%%%^^^%%%%%%%%%%^%", // QU
    "%^%%%^^^%%%%%%%%%%^%", // GL
    "/^%%%^^^//////%%//^%", // NS
    "/^%%%^^^//////%%//^%", // EX
    "/^%%%^^^//%///%%//^%", // SY
    "/^%%%^^^//%///%%//^%", // IS
    "%^%%%^^^//%%%/%%//^%", // PR
    "/^%%%^^^//////%%//^%", // PO
    "/^%%%^^^/%%%/%%%//^%", // NU
    "/^%%%^^^//%%/%%%//^%", // AL
    "/^%%%^^^/%///%%%//^%", // ID
    "/^%%%^^^/////%%%//^%", // IN
    "/^%%%^^^//////%%//^%", // HY
    "/^%%%^^^//////%%//^%", // BA
    "%^%%%^^^%%%%%%%%%%^%", // BB
    "/^%%%^^^//////%%/^^%", // B2
    "//////////////////^%", // ZW
    "/^%%%^^^//%%/%%%//^%", // CM
};

bool isLineEnd(LineBreakClass kind)
{
    return kind == Class::CR || kind == Class::LF || kind == Class::BK;
}

bool isBlank(LineBreakClass kind)
{
    return kind == Class::SP || kind == Class::CM || isLineEnd(kind);
}

}

LineBreakClass GetLineBreakClass(char16_t unit, bool japanese)
{
    if (japanese && japaneseOpening.find(unit) != japaneseOpening.npos)
        return Class::OP;
    // As closing punctuation these can't begin a line even behind spaces: the column CL has ^ in
    // every row but that of ZW. As NS, small kana could do so.
    if (japanese && japaneseClosing.find(unit) != japaneseClosing.npos)
        return Class::CL;
    return classOf(unit);
}

bool PairBreakAllowed(LineBreakClass before, LineBreakClass after, bool spacesBetween)
{
    // Spaces stay on the line that they follow, so a break comes behind the last of them.
    if (after == Class::SP)
        return false;
    if (before == Class::SP)
        return true;
    if (before == Class::CR)
        return after != Class::LF;
    if (before == Class::LF || before == Class::BK)
        return true;
    if ((before == Class::highSurrogate && after == Class::lowSurrogate) || isLineEnd(after))
        return false;
    // Spaces and line ends have been dealt with above, so only the halves of surrogate pairs lie
    // beyond CM here. They count as letters, and two emoji outside the BMP have no break between
    // them without a space.
    const auto inTable = [](LineBreakClass kind) {
        return static_cast<std::size_t>(kind > Class::CM ? Class::AL : kind);
    };
    const char rule = pairs[inTable(before)][inTable(after)];
    return rule == '/' || (rule == '%' && spacesBetween);
}

// There must be one width for each unit of the text, as both are read with the same index.
CStringTraverser::CStringTraverser(std::u16string text, std::vector<Fixed> widths, bool japanese)
    : text_(std::move(text))
    , widths_(std::move(widths))
    , japanese_(japanese)
{
}

// The widths take their count from text_, not from the parameter, which has been moved from. That
// works because text_ is declared before widths_.
CStringTraverser::CStringTraverser(std::u16string text, PDFont font)
    : text_(std::move(text))
    , widths_(text_.size(), fixedOne)
{
    if (!font)
        return;
    const MeasuredFont& measured = MeasuredFont::get(font);
    japanese_ = measured.encoding().script == 1;
    std::ranges::transform(
        text_, widths_.begin(), [&](char16_t unit) { return measured.widthOf(unit); });
}

std::vector<std::size_t> CStringTraverser::breakLines(Fixed width, int limit) const
{
    if (text_.empty())
        return {0};
    std::vector<std::size_t> ends;
    const auto isFull
        = [&] { return limit != 0 && ends.size() >= static_cast<std::size_t>(limit); };
    std::size_t start = 0, next = 0;
    // 64 bits, since the sum of many widths can exceed a Fixed.
    std::int64_t used = 0;
    const auto endLine = [&](std::size_t end) {
        ends.push_back(end);
        start = next = end;
        used = 0;
    };
    while (next < text_.size() && !isFull()) {
        const LineBreakClass kind = charClass(next);
        // Only a carriage return ends a line at once. A line feed behind it begins the next line,
        // so "abc\r\ndef" gives "abc\r" and "\ndef".
        if (kind == Class::CR) {
            endLine(next + 1);
            continue;
        }
        // Marks, controls and the other line ends take no room; spaces do.
        const Fixed advance = isBlank(kind) && kind != Class::SP ? 0 : widths_[next];
        if (used + advance <= width) {
            used += advance;
            ++next;
            continue;
        }
        endLine(absorbBlanks(findBreakBefore(start, next)));
    }
    // What is left is the last line. A text that ends with a carriage return leaves nothing, so no
    // empty line follows, and beyond the limit the rest is dropped.
    if (start < text_.size() && !isFull())
        ends.push_back(text_.size());
    return ends;
}

// In front of the spaces there; in the middle of a word that is wider than the line.
std::size_t CStringTraverser::findBreakBefore(std::size_t start, std::size_t overflow) const
{
    // Each round looks at the gap around end: after goes forward over the spaces and end goes back
    // over them, so that the characters on both sides are compared. In "ab cde" with room for 4,
    // "c" and "d" allow no break; one step back the gap lies between "b" and "c", and 2 is
    // returned.
    for (std::size_t end = overflow; end > start; --end) {
        std::size_t after = end;
        while (after < text_.size() && charClass(after) == Class::SP)
            ++after;
        while (end > start && charClass(end - 1) == Class::SP)
            --end;
        if (end == start)
            return overflow; // all of the line is blank
        const bool hasSpaces = after > end;
        const bool endsParagraph = after == text_.size() || isLineEnd(charClass(after));
        // The spaces at the end of a paragraph need no room.
        if (endsParagraph ? hasSpaces
                          : PairBreakAllowed(charClass(end - 1), charClass(after), hasSpaces))
            return end;
    }
    const std::size_t end = std::max(overflow, start + 1); // a line has at least one character
    const bool splitsPair
        = end < text_.size() && U16_IS_TRAIL(text_[end]) && U16_IS_LEAD(text_[end - 1]);
    // A pair moves to the next line as a whole. When it begins the line, it stays and exceeds the
    // width, as otherwise the line would be empty and breakLines would get no further.
    return !splitsPair ? end : end - 1 > start ? end - 1 : end + 1;
}

// Up to one end of a line: those that follow are blank lines.
std::size_t CStringTraverser::absorbBlanks(std::size_t index) const
{
    // The index moves on before the loop ends, so the line end itself still belongs to the line.
    // For "abc \r\r\rdef" with room for 3, the first line takes the space and one carriage return,
    // and the other two make blank lines.
    while (index < text_.size() && isBlank(charClass(index)))
        if (isLineEnd(charClass(index++)))
            break;
    return index;
}

Fixed CStringTraverser::measureSpan(bool withTrailingBlanks) const
{
    std::size_t end = text_.size();
    while (!withTrailingBlanks && end > 0 && isBlank(charClass(end - 1)))
        --end;
    // Added up in 64 bits and held to the largest Fixed, so a very long text can't come out
    // negative.
    const std::int64_t width = std::accumulate(
        widths_.begin(), widths_.begin() + static_cast<std::ptrdiff_t>(end), std::int64_t{0});
    return static_cast<Fixed>(std::min<std::int64_t>(width, std::numeric_limits<Fixed>::max()));
}
