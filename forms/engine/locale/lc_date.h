#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <cstdint>
#include <optional>

// A day of the Gregorian calendar, from 1 January 1900 on, as a locale writes it.
class LcDate {
public:
    // Two-digit years from this on are 19xx, those below 20xx; with a split of 0 all are 20xx.
    static constexpr std::int32_t defaultCenturySplit = 30;

    // Day 1 is 1 January 1900. A day number below that makes an invalid date.
    explicit LcDate(std::int32_t dayNumber,
        const xqLocaleFallbackList& locale = xqLocaleFallbackList::getDefault());
    // By the machine's clock and time zone.
    static LcDate today(const xqLocaleFallbackList& locale = xqLocaleFallbackList::getDefault());
    // Reads the whole text by the body of a date picture, such as "MMM D, YYYY". Nothing for a text
    // or a picture that doesn't fit, and for days before 1900.
    static std::optional<LcDate> parse(const xqString& text, const xqString& picture,
        const xqLocaleFallbackList& locale, std::int32_t centurySplit = defaultCenturySplit);
    // "2024-05-17", "20240517", "2024-05" or "2024", in ASCII digits. Space around it and what
    // follows a "T" are passed over. Nothing for any other text.
    static std::optional<LcDate> parseISO(const xqString& text,
        const xqLocaleFallbackList& locale = xqLocaleFallbackList::getDefault());

    bool isValid() const { return dayNumber_ > 0; }
    const xqLocaleFallbackList& getLocale() const { return locale_; }

    std::int32_t getDayNumber() const { return dayNumber_; }
    // -1 for an invalid date.
    std::int32_t getYear() const;
    std::int32_t getMonth() const; // 1 to 12
    std::int32_t getDay() const; // 1 to 31
    std::int32_t getDayOfYear() const; // 1 to 366
    std::int32_t
    getWeekOfMonth() const; // from 0; week 1 is the first with four days from Sunday on
    std::int32_t getISOWeek() const; // 1 to 53
    std::int32_t getISOWeekYear() const; // the year that the ISO week belongs to

    // The date by the body of a date picture. Empty for an invalid date and for a picture that
    // can't be used: an open quote, or a run of letters of a length that means nothing.
    xqString format(const xqString& picture) const;

private:
    std::int32_t dayNumber_;
    xqLocaleFallbackList locale_;
};

// Day numbers of years from 1900 on, which are given less 1900. 0 for a day that doesn't exist.
std::int32_t DayNumberFromYMD(std::int32_t day, std::int32_t month, std::int32_t year);
std::int32_t DayNumberFromYearDay(std::int32_t dayOfYear, std::int32_t year);
std::int32_t DayNumberFromISOWeek(std::int32_t weekday, std::int32_t week, std::int32_t weekYear);
std::int32_t DayNumberFromMonthWeek(
    std::int32_t weekday, std::int32_t week, std::int32_t month, std::int32_t year);

const xqString& GetDateSymbols(); // the letters of date pictures
const xqString& GetDefaultDatePicture(); // "MMM D, YYYY"
const xqString& GetISODatePicture(); // "YYYY-MM-DD"
