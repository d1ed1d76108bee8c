/*
 * Checks how names become locale numbers and what is known of a number. The positive numbers
 * expected here are positions in the built-in table, so a name inserted there shifts those after
 * it.
 */
#include "forms/engine/locale/fallback_list.h"
#include "forms/engine/locale/locale_id.h"

#include <gtest/gtest.h>

TEST(LocaleId, KnowsNamesInAnySpelling)
{
    // "en_XX" gives 0 although "en" is known, since no parent is tried.
    for (auto [name, id] : std::initializer_list<std::pair<const char*, int>>{{"en_US", 59},
             {"EN_us", 59}, {"en-us", 59}, {"en_us.utf8", 59}, {"en_us.utf-8", 59}, {"en", 46},
             {"de_DE@euro", 41}, {"az_latn_az", 23}, {"no_no_ny", 142}, {"zh_TW", 190},
             {"zh_hant", 0}, {"en_XX", 0}, {"x", 0}, {"", 0}, {".", 0}, {"_", 0}})
        EXPECT_EQ(xqLocaleId(name).value, id) << name;

    // In "sr-latn-cs" the second hyphen stays, so "cs" isn't seen as a region and keeps its case.
    for (auto [name, normalised] :
        std::initializer_list<std::pair<const char*, const char*>>{{"sr_latn_cs", "sr_Latn_CS"},
            {"sr-latn-cs", "sr_Latn-cs"}, {"zh_hant", "zh_Hant"}, {"en_gb_euro", "en_GB_EURO"},
            {"en_us.utf-8", "en_US.utf-8"}, {"xx_yy.big5", "xx_YY.big5"}})
        EXPECT_EQ(NormaliseLocaleName(name), normalised);
}

TEST(LocaleId, TellsScriptsAndCharacterSets)
{
    const auto of = [](const char* name) { return xqLocaleId(name); };
    EXPECT_TRUE(IsRightToLeftLocale(of("ar_SA")) && IsRightToLeftLocale(of("he")));
    EXPECT_FALSE(IsRightToLeftLocale(of("en")) || IsRightToLeftLocale({}));
    EXPECT_TRUE(IsCJKLocale(of("zh_TW")) && IsThaiLocale(of("th_TH_TH")));
    EXPECT_EQ(GetLocaleCodePage(of("zh_HK")), "hkscs-big5");
    EXPECT_EQ(GetLocaleName({}), "x");
}

TEST(LocaleId, OfAFormNeverChanges)
{
    const xqLocaleId late = RegisterLocaleName("yy_zz.big5");
    // "ab_cd" sorts before "yy_zz", so numbers taken from a sorted order would shift here.
    const xqLocaleId early = RegisterLocaleName("ab_cd");
    EXPECT_LT(late.value, 0);
    EXPECT_EQ(xqLocaleId("yy_ZZ"), late);
    EXPECT_EQ(RegisterLocaleName("yy_ZZ"), late);
    EXPECT_EQ(GetLocaleName(late), "yy_ZZ");
    EXPECT_EQ(GetLocaleName(early), "ab_CD");
}
