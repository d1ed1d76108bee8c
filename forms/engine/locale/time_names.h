#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// What a locale calls a time zone. Names may be missing.
struct ZoneNames {
    std::int32_t offset; // in minutes east of GMT, without daylight-saving time
    bool isDaylight; // the row is for daylight-saving time
    std::string_view standard;
    std::string_view daylight;
};

// In order of preference; none for most locales.
std::span<const ZoneNames> GetZoneNames(std::string_view locale);

// What a run of "A" stands for before and after noon: the names, or their first characters where
// these differ. Nothing for longer runs.
std::optional<std::array<xqString, 2>> GetMeridiemNames(
    const xqLocaleFallbackList& locale, std::size_t count);
