#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// A date of ISO 8601 that is only as exact as it was given, a time of day, or both.
struct XMPDateTime {
    std::int32_t year = 0;
    std::int32_t month = 0; // 0 for a year alone
    std::int32_t day = 0; // 0 for a year or a month alone
    bool hasDate = false;
    bool hasTime = false;
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    std::int32_t nanosecond = 0;
    std::optional<std::int32_t> zone; // minutes east of UTC

    // With or without its dashes and colons; a time alone starts with "T". Throws XMP_Error.
    static XMPDateTime parse(std::string_view text);
    static XMPDateTime nowInUTC();
    std::string format() const;

    // -1, 0 or 1, as instants. What has no zone is in UTC, and a year or a month is its first day.
    int compare(const XMPDateTime& other) const;
};
