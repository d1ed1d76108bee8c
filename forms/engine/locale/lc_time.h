#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <cstdint>
#include <optional>

// A time of day, kept in GMT and shown in a zone, as a locale writes it.
class LcTime {
public:
    // Milliseconds since midnight GMT, plus 1. Whole days are taken off; 0 is then no time.
    explicit LcTime(std::int64_t timeNumber, const xqLocaleFallbackList& locale = {});
    static LcTime now(const xqLocaleFallbackList& locale = {}); // in whole seconds
    // Reads the whole text by the body of a time picture, such as "h:MM A". A text without a zone
    // is in the machine's. Nothing for a text or a picture that doesn't fit.
    static std::optional<LcTime> parse(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);
    // "10", "10:20", "10:20:30" or "10:20:30.123", with or without colons, and then perhaps a zone:
    // "Z",
    // "+05:30". What stands before a "T" and space around it are passed over. Nothing for other
    // texts.
    static std::optional<LcTime> parseISO(
        const xqString& text, const xqLocaleFallbackList& locale = {});

    bool isValid() const { return value_ != 0; }
    // From now on the time is shown in the machine's zone; until then it is shown in GMT.
    void setLocalZone();

    std::int32_t getTimeValue() const; // the time number as the zone shows it; 0 for no time
    // -1 for no time.
    std::int32_t getHour() const;
    std::int32_t getMinute() const;
    std::int32_t getSecond() const;
    std::int32_t getMillisecond() const;

    // The time by the body of a time picture. Empty for no time and for a picture that can't be
    // used.
    xqString format(const xqString& picture) const;

private:
    std::int32_t value_ = 0;
    std::int32_t zoneOffset_ = 0; // milliseconds east of GMT
    bool isDaylight_ = false;
    xqLocaleFallbackList locale_;
};

const xqString& GetTimeSymbols(); // the letters of time pictures
const xqString& GetDefaultTimePicture(); // "h:MM:SS A"
const xqString& GetISOTimePicture(); // "HH:MM:SS.FFFzz"
