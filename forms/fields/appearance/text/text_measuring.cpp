/*
 * Measures text and breaks it into lines by handing its UTF-16 units and the font to a string
 * traverser made for each call.
 */
#include "forms/fields/appearance/text/text_measuring.h"

#include "forms/fields/appearance/text/string_traverser.h"
#include "forms/util/strings/marked_string.h"

namespace {

CStringTraverser traverserOf(const FormString& text, PDFont font)
{
    return {text.units(), font};
}

}

Fixed MeasureTextWidth(const FormString& text, PDFont font, bool withTrailingBlanks)
{
    return traverserOf(text, font).measureSpan(withTrailingBlanks);
}

int CountTextLines(const FormString& text, PDFont font, Fixed width, int limit)
{
    return static_cast<int>(traverserOf(text, font).breakLines(width, limit).size());
}

int BreakTextIntoLines(
    const FormString& text, PDFont font, Fixed width, std::vector<FormString>& lines, int limit)
{
    const CStringTraverser traverser = traverserOf(text, font);
    const std::u16string& units = traverser.getText();
    const std::vector<std::size_t> ends = traverser.breakLines(width, limit);
    // Each end is the offset just behind a line: "ab cd" with the ends 3 and 5 gives "ab " and
    // "cd", and the first gets a line feed.
    std::size_t start = 0;
    for (const std::size_t end : ends) {
        std::u16string line = units.substr(start, end - start);
        if (end < units.size() && line.back() != u'\r')
            line += u'\n';
        // The two bytes in front are the byte order mark of big-endian UTF-16.
        lines.emplace_back("\xFE\xFF" + toBigEndian(line), FormString::utf16);
        start = end;
    }
    return static_cast<int>(ends.size());
}
