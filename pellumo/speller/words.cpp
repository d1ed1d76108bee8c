/*
 * Finds the words in UTF-16 text by the Unicode category of single units. nextWord walks to the
 * next letter or digit, has skipAddress jump over an address that begins there, and otherwise
 * extends the word to its end. Spans are offsets into the given text, with the end exclusive.
 */
#include "pellumo/speller/words.h"

#include <algorithm>
#include <unicode/uchar.h>

namespace pellumo::speller {
namespace {

// Half of a surrogate pair is neither letter, mark nor digit, so an emoji separates words.
bool isInWords(char16_t unit)
{
    return (U_GET_GC_MASK(unit) & (U_GC_L_MASK | U_GC_M_MASK | U_GC_ND_MASK))
        && !u_hasBinaryProperty(unit, UCHAR_IDEOGRAPHIC);
}

// Where the address ends that begins there; the same offset when none does.
std::size_t skipAddress(std::u16string_view text, std::size_t start)
{
    // Bounds the look ahead, which is repeated at word after word in a long run.
    constexpr std::size_t longest = 2048;
    constexpr std::u16string_view signs = u"-_\\.:/~%*$[]?!@=&#+";
    const std::u16string_view rest = text.substr(start, longest);
    const std::u16string_view run{rest.begin(), std::ranges::find_if_not(rest, [&](char16_t unit) {
                                      return isInWords(unit) || signs.find(unit) != signs.npos;
                                  })};
    const auto has = [&](std::u16string_view part) { return run.find(part) != run.npos; };
    return run.starts_with(u'/') || has(u"@") || has(u"://") || has(u":\\") ? start + run.size()
                                                                            : start;
}

}

std::optional<WordSpan> nextWord(std::u16string_view text, std::size_t from)
{
    for (std::size_t start = from; start < text.size(); ++start) {
        const bool beginsPath
            = text[start] == u'/' && (start == 0 || u_isUWhiteSpace(text[start - 1]));
        if (!beginsPath && !isInWords(text[start]))
            continue;
        if (const std::size_t behind = skipAddress(text, start); behind > start) {
            // The loop's own increment then lands on `behind`.
            start = behind - 1;
            continue;
        }
        const auto continuesAt
            = [&](std::size_t i) { return i < text.size() && isInWords(text[i]); };
        // An apostrophe counts only with a letter or digit behind it: `don't` stays whole, while
        // `helo'` ends at 4.
        std::size_t end = start;
        while (
            continuesAt(end) || (continuesAt(end + 1) && (text[end] == u'\'' || text[end] == u'’')))
            ++end;
        return WordSpan{start, end};
    }
    return std::nullopt;
}

// For `(helo)` this gives 1 to 5; what lies between the two ends isn't looked at.
WordSpan trimToWord(std::u16string_view text)
{
    const auto first = std::ranges::find_if(text, isInWords);
    if (first == text.end())
        return {};
    const auto last = std::find_if(text.rbegin(), text.rend(), isInWords).base();
    return {static_cast<std::size_t>(first - text.begin()),
        static_cast<std::size_t>(last - text.begin())};
}

}
