#pragma once

#include "pellumo/api/direction_marks.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <utility>
#include <vector>

// What people are told of the fields, with their values, that were filled in once nobody was left
// to sign. Nothing of none.
inline std::string describeLateEntries(
    const std::vector<std::pair<std::string, std::string>>& entries)
{
    constexpr std::size_t longestList = 20, longestValue = 60;
    std::string list;
    for (std::size_t i = 0; i < std::min(entries.size(), longestList); ++i) {
        std::string value = entries[i].second;
        if (value.size() > longestValue) {
            std::size_t end = longestValue;
            while (end > 0 && (static_cast<unsigned char>(value[end]) & 0xC0) == 0x80)
                --end; // in the middle of a character
            value = value.substr(0, end) + "...";
        }
        std::ranges::replace_if(
            value, [](char each) { return each == '\r' || each == '\n'; }, ' ');
        list += (list.empty() ? "\"" : ", \"") + entries[i].first + "\" (" + value + ")";
    }
    if (entries.size() > longestList)
        list += " and " + std::to_string(entries.size() - longestList) + " more";
    return list.empty()
        ? ""
        : "Filled in after everybody had signed: " + escapeDirectionMarks(list) + ".";
}
