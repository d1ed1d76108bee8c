/*
 * Runs isNewDateAlone on pairs of texts under a frozen clock, so that the expected answers don't
 * depend on the day of the run.
 */
#include "pellumo/security/todays_date.h"

#include "system/clock.h"

#include <gtest/gtest.h>

namespace pellumo::security {
namespace {

TEST(TodaysDate, IsNoAmount)
{
    const os::FrozenClock clock{1'798'632'000}; // Wednesday, 30 December 2026, 12:00
    struct {
        const char *before, *now;
        bool isDate;
    } const cases[] = {
        {"", "30.12.2026", true},
        {"29.12.2026", "30.12.2026", true},
        {"Date", "Wednesday, 30 December 2026, 8:41 PM", true},
        {"Graz, am 2. Mai 1999 um 8:15 Uhr", "Graz, am 30. Dezember 2026 um 9:03 Uhr", true},
        {"I owe 100 (29.12.2026)", "I owe 100 (30.12.2026)", true},
        {"I owe 100 (30.12.2026)", "I owe 999 (30.12.2026)", false},
        {"I owe 1 (29.12.2026)", "I owe 30 (30.12.2026)", false},
        {"I owe nothing (29.12.2026)", "I owe everything (30.12.2026)", false},
        {"I owe 1", "I owe 30", false},
        {"30.12.2026", "30.12.2027", false},
        {"I owe 1000", "I owe 100", false},
        {"I owe 100", "", false},
    };
    for (const auto& [before, now, isDate] : cases)
        EXPECT_EQ(isNewDateAlone(before, now), isDate) << before << " -> " << now;
}

}
}
