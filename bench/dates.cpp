/*
 * Writes 10,000 days in a row as German text and parses each text back, once with LcDate and once
 * with ICU's SimpleDateFormat. Every date has to come back as the day it was made from, else the
 * run is reported as failed.
 */
#include "forms/engine/locale/lc_date.h"

#include <benchmark/benchmark.h>
#include <unicode/calendar.h>
#include <unicode/smpdtfmt.h>

// Days of thirty years, written and read by a long picture; beside ICU with the same pattern.

namespace {

constexpr std::int32_t firstDay = 36526; // 1 January 2000
// The last day is number 46525, 18 May 2027. ICU counts from 1970 instead, so its days run up to
// 18 May 1997.
constexpr std::int32_t dayCount = 10000;

void pictures(benchmark::State& state)
{
    const xqLocaleFallbackList locale("de_DE");
    const xqString picture = "EEEE, D. MMMM YYYY"_xq;
    for (auto _ : state) {
        for (std::int32_t day = firstDay; day < firstDay + dayCount; ++day) {
            const auto date = LcDate::parse(LcDate(day, locale).format(picture), picture, locale);
            if (!date || date->getDayNumber() != day)
                state.SkipWithError("a date was misread");
        }
    }
}

void icuPatterns(benchmark::State& state)
{
    UErrorCode error = U_ZERO_ERROR;
    icu::SimpleDateFormat format(u"EEEE, d. MMMM yyyy", icu::Locale("de_DE"), error);
    // The comparison below expects midnight in GMT; in another zone the parsed date would be off
    // by that zone's offset. The format takes ownership, hence the clone.
    format.adoptTimeZone(icu::TimeZone::getGMT()->clone());
    constexpr double dayLength = 24 * 60 * 60 * 1000;
    for (auto _ : state) {
        for (std::int32_t day = 0; day < dayCount; ++day) {
            icu::UnicodeString text;
            format.format(day * dayLength, text);
            // ICU leaves a failed error code as it is, so a failure in the constructor shows here
            // as well.
            if (format.parse(text, error) != day * dayLength || U_FAILURE(error))
                state.SkipWithError("a date was misread");
        }
    }
}

BENCHMARK(pictures)->Unit(benchmark::kMillisecond);
BENCHMARK(icuPatterns)->Unit(benchmark::kMillisecond);

}
