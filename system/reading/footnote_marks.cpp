/*
 * Gives a small raised mark the top and bottom of the taller text that ends right before it, so
 * that both share one line; its left and right stay as they are.
 */
#include "system/reading/footnote_marks.h"

#include <algorithm>
#include <cstddef>
#include <string>

namespace os {

void lowerFootnoteMarks(PageTexts& texts)
{
    constexpr std::size_t longest = 3; // as "12)"
    for (std::size_t i = 0; i < texts.places.size(); ++i) {
        FixedRect& mark = texts.places[i];
        const std::string& words = texts.words[i];
        if (words.empty() || words.size() > longest || hasLetters(words, false))
            continue;
        const auto isBefore = [&](const FixedRect& text) {
            const double height = heightOf(text);
            // Beside a text 10 high, a mark must be more than 4 and less than 8 high, so no text
            // matches itself.
            return heightOf(mark) < 0.8 * height && heightOf(mark) > 0.4 * height
                && middleOf(mark) > middleOf(text) && isNear(mark.top, text.top, 0.4 * height)
                && isNear(mark.left, text.right, 0.3 * height);
        };
        const auto text = std::ranges::find_if(texts.places, isBefore);
        if (text != texts.places.end()) {
            mark.top = text->top;
            mark.bottom = text->bottom;
        }
    }
}

}
