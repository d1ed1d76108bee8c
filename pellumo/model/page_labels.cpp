/*
 * Makes the label of a page from the range of the PageLabels tree that covers it, and finds a page
 * by making the labels in turn until one matches. Both directions share writeLabel, so they agree.
 * The ranges are read anew for each call, and no state is kept between calls.
 */
#include "pellumo/model/model.h"
#include "pellumo/model/number_trees.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"

#include <charconv>
#include <map>

// What people call the pages: ISO 32000-1, 12.4.2.

namespace pellumo::model {
namespace {

using Ranges = std::map<std::int32_t, CosObj>; // by their first pages

// Numbers beyond it are written in digits, whatever the style.
constexpr std::int64_t largestInLetters = 9999;

// Keys that are no integers or are negative are dropped. Of two ranges with the same first page,
// the one met first stays.
Ranges readRanges(PDDoc document)
{
    Ranges ranges;
    const CosObj labels = entryOf(cos::getDocRoot(getCosDoc(document)), "PageLabels"_atom);
    for (const auto& [key, range] : numberTreeEntries(labels))
        if (const std::int32_t first = integerOr(key, -1); first >= 0)
            ranges.emplace(first, range);
    return ranges;
}

// Takes off the largest value that fits until nothing is left: 1994 gives m, cm, xc, iv. The pairs
// such as cm have to stand before the smaller values, or 900 would become dcccc.
std::string inRomanNumerals(std::int64_t number)
{
    constexpr std::pair<int, const char*> numerals[]
        = {{1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
            {40, "xl"}, {10, "x"}, {9, "ix"}, {5, "v"}, {4, "iv"}, {1, "i"}};
    std::string text;
    for (const auto& [value, letters] : numerals)
        for (; number >= value; number -= value)
            text += letters;
    return text;
}

std::string inStyle(std::int64_t number, Atom style)
{
    if (style == Atom::none)
        return {};
    const bool isRoman = style == "R"_atom || style == "r"_atom;
    // The limit keeps labels short: 9999 in letters already takes 385 of them, and a start near
    // the largest integer would take over 80 million.
    if (number > largestInLetters || !(isRoman || style == "A"_atom || style == "a"_atom))
        return std::to_string(number);
    // Letters repeat after z: 26 is z, 27 is aa, and 28 gives 27 / 26 + 1 = 2 times b.
    std::string text = isRoman ? inRomanNumerals(number)
                               : std::string(static_cast<std::size_t>((number - 1) / 26 + 1),
                                   static_cast<char>('a' + (number - 1) % 26));
    if (style == "R"_atom || style == "A"_atom)
        for (char& letter : text)
            letter = static_cast<char>(letter - 'a' + 'A');
    return text;
}

void writeLabel(const Ranges& ranges, std::int32_t index, HostText label)
{
    std::u16string units;
    std::string number;
    // upper_bound finds the first range that starts behind the page, so the one before it covers
    // the page. With ranges at 0 and 4, page index 5 falls to the second; if that starts at 3, its
    // number is 3 + 5 - 4 = 4.
    if (auto range = ranges.upper_bound(index); range != ranges.begin()) {
        const auto& [first, entries] = *--range;
        const std::string_view prefix = bytesOf(entryOf(entries, "P"_atom));
        const HostText decoded = text::newTextFromPlainStringN(
            prefix.data(), static_cast<std::int32_t>(prefix.size()));
        units = unitsOf(decoded);
        text::destroyText(decoded);
        // A start below 1 counts as 1, and 64 bits keep the sum from overflowing.
        const std::int64_t start = std::max(integerOr(entryOf(entries, "St"_atom), 1), 1);
        number = inStyle(start + index - first, nameOf(entryOf(entries, "S"_atom)));
    }
    // Pages before the first range, or in one that yields neither prefix nor number, get their
    // plain page number.
    if (units.empty() && number.empty())
        number = std::to_string(index + 1);
    setUnits(label, units.append(number.begin(), number.end()));
}

}

void getPageLabel(PDDoc document, std::int32_t index, HostText label)
{
    writeLabel(readRanges(document), index, label);
}

std::int32_t pageIndexFromLabel(PDDoc document, HostText label)
{
    const Ranges ranges = readRanges(document);
    const std::int32_t count = getPageCount(document);
    // If several pages share a label, the first one is found.
    HostTextRecord other;
    for (std::int32_t index = 0; index < count; ++index)
        if (writeLabel(ranges, index, &other); other.units == unitsOf(label))
            return index;
    const std::string digits = utf8Of(label);
    std::int32_t number = 0;
    const char* end = digits.data() + digits.size();
    // A label that no page has may still be a page number: 12 gives index 11. All of it must be
    // digits; an empty text or a number too large leaves 0 and so gives -1.
    return std::from_chars(digits.data(), end, number).ptr == end && number >= 1 && number <= count
        ? number - 1
        : -1;
}

}
