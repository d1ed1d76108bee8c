#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <cstdint>
#include <optional>

struct PictureItem;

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
    // "10", "10:20", "10:20:30" or "10:20:30.123", with or without colons, then perhaps a zone such
    // as "Z" or "+05:30", or else it is the machine's. What stands before a "T" and space around it
    // are passed over. Nothing for other texts.
    static std::optional<LcTime> parseISO(
        const xqString& text, const xqLocaleFallbackList& locale = {});

    bool isValid() const { return elapsed_.has_value(); }
    // From now on the time is shown in the machine's zone; until then it is shown in GMT.
    void setLocalZone();
    // The same time, as another locale writes it.
    LcTime withLocale(const xqLocaleFallbackList& locale) const;

    std::int32_t getTimeValue() const; // the time number as the zone shows it; 0 for no time
    // How many days after the one that the text was read for the shown time lies: a zone may make
    // it the day before or after.
    std::int32_t getDayShift() const;
    // -1 for no time.
    std::int32_t getHour() const;
    std::int32_t getMinute() const;
    std::int32_t getSecond() const;
    std::int32_t getMillisecond() const;

    // The time by the body of a time picture. Empty for no time and for a picture that can't be
    // used.
    xqString format(const xqString& picture) const;

private:
    std::int32_t getShown() const { return *elapsed_ + zoneOffset_; }
    std::int32_t getClockField(std::int32_t unit, std::int32_t count) const;
    std::optional<xqString> formatRun(const PictureItem& run) const;
    std::optional<xqString> formatZone(const PictureItem& run) const;
    xqString getZoneName() const;

    // Milliseconds since midnight GMT of the day that the text was read for. A text with a zone may
    // lie outside of that day.
    std::optional<std::int32_t> elapsed_;
    std::int32_t zoneOffset_ = 0; // milliseconds east of GMT
    bool isDaylight_ = false;
    xqLocaleFallbackList locale_;
};

const xqString& GetTimeSymbols(); // the letters of time pictures
const xqString& GetDefaultTimePicture(); // "h:MM:SS A"
const xqString& GetISOTimePicture(); // "HH:MM:SS.FFFzz"
