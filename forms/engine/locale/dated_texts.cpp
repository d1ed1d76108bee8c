/*
 * Tells whether a text was calculated from other entries or merely at another time. It calculates
 * the text again at two later moments, takes the words that stay the same as independent of the
 * clock, and compares only those with the earlier text. The clock offset is shared with the
 * calculation, so it has to be moved before each call and put back afterwards.
 */
#include "forms/engine/locale/dated_texts.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/locale/clock_reads.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace {

std::vector<std::string> wordsIn(std::string_view text)
{
    std::vector<std::string> words;
    bool isInWord = false;
    for (const char byte : text) {
        const auto code = static_cast<unsigned char>(byte);
        // Bytes from 0x80 on count as part of a word, so no UTF-8 character is split.
        const bool isOfWord = code >= 0x80 || isASCIILetterOrDigit(code);
        if (isOfWord && !isInWord)
            words.emplace_back();
        if (isOfWord)
            words.back() += byte;
        isInWord = isOfWord;
    }
    return words;
}

}

bool IsOfOtherEntries(std::string_view before, std::string_view now,
    const std::function<std::string()>& calculateAgain)
{
    // No part of a date or time is the same at all three moments, nor is the half of the day or the
    // quarter of the year.
    constexpr std::int64_t hour = 3600, day = 24 * hour;
    const std::vector<std::string> present = wordsIn(now);
    std::vector<bool> isFixed(present.size(), true);
    for (const std::int64_t later : {1140 * day + 5 * hour + 1033, 2381 * day + 17 * hour + 2077}) {
        calculationClockAhead += later;
        // Takes the step back at the end of each round, even on the early return, so the steps
        // don't add up.
        const AtEnd back([&] { calculationClockAhead -= later; });
        const std::vector<std::string> other = wordsIn(calculateAgain());
        if (other.size() != present.size())
            return false; // nobody knows which words are the same
        for (std::size_t i = 0; i < present.size(); ++i)
            isFixed[i] = isFixed[i] && other[i] == present[i];
    }
    const std::vector<std::string> old = wordsIn(before);
    // Words can't be paired by position here, so a single fixed word is enough for true.
    if (old.size() != present.size())
        return std::ranges::find(isFixed, true) != isFixed.end();
    for (std::size_t i = 0; i < present.size(); ++i)
        if (isFixed[i] && old[i] != present[i])
            return true;
    return false;
}
