/*
 * Checks which changes of a dated text count as other entries and which come from another day
 * alone. A frozen clock fixes today, and the table pairs an earlier text with one whose "@" stands
 * for the date.
 */
#include "forms/engine/locale/clock_reads.h"
#include "forms/engine/locale/dated_texts.h"
#include "forms/engine/locale/lc_date.h"
#include "system/clock.h"

#include <gtest/gtest.h>

TEST(DatedTexts, TellWhetherTheirOtherWordsStillFit)
{
    const os::FrozenClock today{1'798'628'400}; // 30 December 2026
    const auto dated = [](std::string text) {
        // The time is read with calculationClockAhead added, or setting the clock ahead would
        // leave the date unchanged.
        const os::FrozenClock clock{os::now() + calculationClockAhead};
        const std::string date{LcDate::today().format("D MMMM YYYY").view()};
        return text.replace(text.find('@'), 1, date);
    };
    for (const auto& [before, now, isOld] :
        std::initializer_list<std::tuple<const char*, const char*, bool>>{
            {"Ann Ray, 6 visits from 4 May 2025", "Ann Ray, 6 visits from @", false},
            {"Ann Ray, 2 visits from 4 May 2025", "Ann Ray, 6 visits from @", true},
            {"the client, 6 visits from 4 May 2025", "Ann, 6 visits from @", true},
            {"", "Ann Ray, from @", true},
            {"4 May 2025", "@", false},
            {"", "@", false},
        })
        EXPECT_EQ(IsOfOtherEntries(before, dated(now), [&] { return dated(now); }), isOld)
            << before << " / " << now;
}
