/*
 * Tests the built-in locale table and the look-ups made through xqLocaleFallbackList. The first
 * test goes through the whole table and checks that patterns, names and symbols can be told apart
 * when text is read back. The others take chosen locales and records registered in a form, and
 * check inheritance, the locale used for values, patterns in local letters, number pictures and
 * typefaces. One of them sets the environment variable LC_ALL and must clear it again.
 */
#include "forms/engine/locale/fallback_list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

using testing::ElementsAre;

namespace {

// What of the pattern's letters isn't a symbol of the pictures, each with its length; also whatever
// isn't ASCII outside quotes.
std::string findUnknownRuns(std::string_view pattern, const std::set<std::string>& known)
{
    // Gathers the offending runs, so that a failed comparison with "" shows them.
    std::string unknown;
    bool isQuoted = false;
    for (std::size_t i = 0; i < pattern.size();) {
        // A run is one character repeated: "MMM D" gives "MMM", " " and "D". The last run has
        // nothing behind it, where the search gives npos, hence the limit.
        const std::size_t end = std::min(pattern.find_first_not_of(pattern[i], i), pattern.size());
        const std::string run(pattern.substr(i, end - i));
        // A single quote opens or closes quoted text, which isn't checked. A doubled one doesn't
        // switch, and outside quotes it is reported as unknown.
        if (run == "'")
            isQuoted = !isQuoted;
        else if (!isQuoted && !known.contains(run) && run.find_first_not_of(" ,-./:()") != run.npos)
            unknown += run;
        i = end;
    }
    // An open quote must not give an empty result, or a pattern whose tail went unchecked would
    // pass.
    return isQuoted ? "open quote" : unknown;
}

// Compares the names in lower case, so two that differ in case alone count as the same. Two empty
// names collide as well, so at most one can be lacking.
template <class Get> void expectDistinct(const LcDataRecord& record, std::size_t count, Get get)
{
    std::set<std::string> names;
    for (std::size_t i = 0; i < count; ++i)
        EXPECT_TRUE(names.insert(std::string(xqString(get(i)).toLowerRange().view())).second)
            << record.name << ' ' << get(i).view();
}

}

TEST(LocaleTable, HoldsWhatPicturesCanReadBack)
{
    // Dates and times have sets of their own because "M" is in both: "MMM" is fit for a date but
    // not for a time.
    const std::set<std::string> dateRuns{
        "D", "DD", "M", "MM", "MMM", "MMMM", "EEE", "EEEE", "YY", "YYYY"};
    const std::set<std::string> timeRuns{"h", "hh", "H", "HH", "M", "MM", "S", "SS", "A", "Z"};
    const std::set<std::string> numberRuns{
        "$", "s", "S", "z", "zz", "zzz", "zzzz", "zzzzzz", "9", "99", "999", "%", "|"};

    // Has to be changed along with the table when a locale is added or removed.
    EXPECT_EQ(GetBuiltinLocaleTable().size(), 190u);
    EXPECT_TRUE(std::ranges::is_sorted(GetBuiltinLocaleTable(), {},
        [](const LcDataRecord& record) { return std::string_view(record.name); }));
    for (const LcDataRecord& record : GetBuiltinLocaleTable()) {
        // Asks through the whole chain, so what a record inherits is checked together with what it
        // has itself.
        const xqLocaleFallbackList locale(record.name);
        // Finding this very record also shows that no two records share a name, which the check of
        // the order would let pass.
        EXPECT_EQ(FindBuiltinLocaleRecord(record.name), &record);
        for (std::int32_t style = 1; style <= 4; ++style) {
            EXPECT_EQ(findUnknownRuns(locale.getDatePattern(style), dateRuns), "") << record.name;
            EXPECT_EQ(findUnknownRuns(locale.getTimePattern(style), timeRuns), "") << record.name;
        }
        for (std::size_t i = 0; i < 3; ++i)
            EXPECT_EQ(findUnknownRuns(locale.getNumberPattern(i), numberRuns), "") << record.name;

        // A locale may take some names from its parents, and such a mixture must be free of
        // duplicates too.
        expectDistinct(record, 12, [&](std::size_t i) { return locale.getMonthName(i); });
        expectDistinct(record, 12, [&](std::size_t i) { return locale.getMonthAbbr(i); });
        expectDistinct(record, 7, [&](std::size_t i) { return locale.getDayName(i); });
        expectDistinct(record, 7, [&](std::size_t i) { return locale.getDayAbbr(i); });
        expectDistinct(record, 2, [&](std::size_t i) { return locale.getMeridiemName(i); });
        expectDistinct(record, 2, [&](std::size_t i) { return locale.getEraName(i); });

        // With one symbol for both, "1,234" could be read in two ways.
        EXPECT_NE(locale.getDecimalSymbol(), locale.getGroupingSymbol()) << record.name;
        EXPECT_EQ(locale.getMinusSymbol(), "-");
        EXPECT_EQ(locale.getCurrencyCode().length(), 3u);
        // Looks for direction marks and the narrow no-break space, which are hard to see in the
        // data. A null text is one that the record leaves to its parents, and it passes.
        const auto holdsMarks = [](const char* text) {
            for (const char* mark : {"\u200e", "\u200f", "\u061c", "\u202f"})
                if (text && std::string_view(text).find(mark) != std::string_view::npos)
                    return true;
            return false;
        };
        EXPECT_FALSE(std::ranges::any_of(record.texts.numberSymbols, holdsMarks)) << record.name;
        EXPECT_FALSE(std::ranges::any_of(record.texts.currency, holdsMarks)) << record.name;
        EXPECT_FALSE(std::ranges::any_of(record.texts.monthNames, holdsMarks)) << record.name;
    }
    // This look-up takes names exactly as they are written: it neither changes case nor turns "-"
    // into "_", and it doesn't go on to a parent. The constructor of the list does that before and
    // around it.
    for (const char* name : {"ro_MD", "EN_US", "en-US", "", "zzz"})
        EXPECT_EQ(FindBuiltinLocaleRecord(name), nullptr) << name;
}

TEST(FallbackList, TakesWhatALocaleLacksFromItsParents)
{
    // Joins ten texts of different fields into one line, so that a row shows at once which of them
    // a locale inherits.
    const auto describe = [](const char* name) {
        const xqLocaleFallbackList locale(name);
        std::string text;
        for (const xqString& part : {locale.getMonthAbbr(2), locale.getDayName(0),
                 locale.getEraName(1), locale.getDatePattern(2), locale.getTimePattern(1),
                 locale.getNumberPattern(1), locale.getDecimalSymbol(), locale.getGroupingSymbol(),
                 locale.getCurrencySymbol(), locale.getCurrencyCode()})
            text.append(part.view()).append("; ");
        return text;
    };
    // "de-ch.UTF-8" shows that case, separator and encoding are put right before the look-up.
    // "xx_YY" has no record of its own nor of "xx", so its row is what "root" holds.
    for (auto [name, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"en_US",
                 "Mar; Sunday; AD; MMM D, YYYY; h:MM A; $z,zz9.99|($z,zz9.99); .; ,; $; USD; "},
             {"de-ch.UTF-8",
                 "Mrz; Sonntag; n. Chr.; DD.MM.YYYY; HH:MM; $Sz,zz9.99; .; '; CHF; CHF; "},
             {"de_DE@euro", "Mrz; Sonntag; n. Chr.; DD.MM.YYYY; HH:MM; z,zz9.99 $; ,; .; €; EUR; "},
             {"ja_JP", "3月; 日曜日; 西暦; YYYY/MM/DD; H:MM; $z,zz9; .; ,; ￥; JPY; "},
             {"fr_FR",
                 "mars; dimanche; ap. J.-C.; D MMM YYYY; HH:MM; z,zz9.99 $; ,; \u00a0; €; EUR; "},
             {"xx_YY", "Mar; Sunday; AD; MMM D, YYYY; h:MM A; s$ z,zz9.99; .; ,; $; USD; "}})
        EXPECT_EQ(describe(name), expected) << name;

    // The empty name leads to "root" alone here. The user's own locale comes in with forValues,
    // which isn't called.
    const xqLocaleFallbackList root;
    EXPECT_EQ(root.getDatePattern(0), root.getDatePattern(2));
    EXPECT_EQ(root.getDatePattern(-7), root.getDatePattern(2));
    EXPECT_EQ(root.getDatePattern(1), "M/D/YY");
    EXPECT_EQ(root.getDateTimePattern(2, DateTimeForm::plain), "MMM D, YYYY h:MM:SS A");
    EXPECT_EQ(
        root.getDateTimePattern(9, DateTimeForm::clauses), "date{MMM D, YYYY} time{h:MM:SS A}");
    // One past the last day and one past the last number pattern: no record has them, so the
    // search runs to its end.
    EXPECT_TRUE(root.getDayName(7).isEmpty() && root.getNumberPattern(3).isEmpty());
    EXPECT_EQ(root.countFractionDigits("12.345"), 3u);
    EXPECT_EQ(root.countFractionDigits("12"), 0u);
    EXPECT_EQ(xqLocaleFallbackList("ar_SA").getZeroDigit(), U'\u0660');
    EXPECT_EQ(xqLocaleFallbackList("th_TH_TH").getZeroDigit(), U'\u0E50');

    // Null and empty names find the same data, but the difference between them is kept.
    EXPECT_TRUE(xqLocaleFallbackList(xqString()).getName().isNull());
    EXPECT_FALSE(xqLocaleFallbackList(xqString::getEmpty()).getName().isNull());
    EXPECT_EQ(xqLocaleFallbackList("sr-latn-cs").getName(), "sr_Latn_CS");
}

TEST(FallbackList, KnowsTheLocalesOfItsFormAlone)
{
    const auto form = makeRef<xqLocaleSet>();
    // Registered under another spelling, yet found as "xx_YY". The empty second month counts as
    // lacking, so February comes from "root".
    form->registerRecord("xx-yy.big5", {{.monthNames = {"First", ""}, .numberSymbols = {"!"}}});
    // Has a currency symbol but no code, so "US$" comes from the form and "USD" from the built-in
    // record of the same name.
    form->registerRecord("en_US", {{.currency = {"US$"}}, std::vector<xqString>{"Own"}});

    const xqLocaleFallbackList own("xx_YY", form);
    const xqLocaleFallbackList english = own.withName("en_US");
    EXPECT_EQ(own.getMonthName(0), "First");
    EXPECT_EQ(own.getMonthName(1), "February");
    EXPECT_EQ(english.getCurrencySymbol(), "US$");
    EXPECT_EQ(english.getCurrencyCode(), "USD");
    EXPECT_THAT(english.getTypefaces(), ElementsAre("Own"));
    // Made without the form, so the form's "US$" doesn't reach it.
    EXPECT_EQ(xqLocaleFallbackList("en_US").getCurrencySymbol(), "$");

    // The new record is empty. The old list keeps the record it found, while withName searches
    // again and comes to the decimal symbol of "root".
    form->registerRecord("xx_YY", {});
    EXPECT_EQ(own.getDecimalSymbol(), "!"); // still as it was made
    EXPECT_EQ(own.withName("xx_YY").getDecimalSymbol(), ".");

    // Both lists have a name without an id. With the form, which defines it, the name stays;
    // without the form it gives way to the default.
    EXPECT_EQ(own.forValues().getName(), "xx_YY");
    EXPECT_EQ(xqLocaleFallbackList("xx_YY").forValues().getName(), "en_US");

    // A lone decimal symbol passes, as there is no second one to be equal to it.
    EXPECT_TRUE(NumberSymbolsDistinct({{.numberSymbols = {","}}}));
    EXPECT_TRUE(NumberSymbolsDistinct({{.numberSymbols = {",", "."}}}));
    EXPECT_FALSE(NumberSymbolsDistinct({{.numberSymbols = {",", ","}}}));
}

TEST(FallbackList, FindsTheLocaleThatValuesAreWrittenIn)
{
    // The second column matters for an empty name alone: "zz" gives "en_US" although the system
    // says "de_DE". An unknown system locale ends at "en_US" too.
    for (auto [name, system, expected] : std::initializer_list<std::array<const char*, 3>>{
             {"de_DE@euro", "C", "de_DE"}, {"sr-latn-cs", "C", "sr_Latn_CS"},
             {"zz", "de_DE", "en_US"}, {"", "ja_JP.UTF-8", "ja_JP"}, {"", "fr", "fr_FR"},
             {"", "C.UTF-8", "en_US"}, {"", "zz_ZZ", "en_US"}}) {
        setenv("LC_ALL", system, 1);
        EXPECT_EQ(xqLocaleFallbackList(name).forValues().getName(), expected) << name << system;
    }
    // The environment belongs to the whole process, so later tests would otherwise run with the
    // last row's locale.
    unsetenv("LC_ALL");
}

TEST(FallbackList, WritesPatternsInTheLettersOfTheLocale)
{
    EXPECT_EQ(xqLocaleFallbackList("en").getLocalDatePattern(4), "EEEE, MMMM d, yyyy");
    EXPECT_EQ(xqLocaleFallbackList("de_DE").getLocalDatePattern(2), "tt.MM.jjjj");
    EXPECT_EQ(xqLocaleFallbackList("de_DE").getLocalTimePattern(4), "H:mm Uhr z");

    const auto form = makeRef<xqLocaleSet>();
    // The patterns stand from full to short, so style 4 reads the first. The letters are three,
    // the second of which replaces "Y"; "W", "w", "E" and "D" are past the end of the string and
    // stay as they are.
    form->registerRecord("xx",
        {{.datePatterns = {"W w YYYY 'o''clock'", "'open", "", "E*D"}, .patternLetters = {"GäM"}}});
    const xqLocaleFallbackList few("xx", form);
    EXPECT_EQ(few.getLocalDatePattern(4), "W w ääää o'clock");
    // The open quote makes the pattern unusable, and the result is empty rather than the text of a
    // parent.
    EXPECT_EQ(few.getLocalDatePattern(3), "");
    EXPECT_EQ(few.getLocalDatePattern(1), "E D");
    // Replaces the whole record, its letters included, so those of "root" apply again. withName is
    // needed to see it.
    form->registerRecord("xx", {{.datePatterns = {"W w"}}});
    EXPECT_EQ(few.withName("xx").getLocalDatePattern(4), "w W"); // of the year and of the month
}

TEST(FallbackList, MakesNumberPictures)
{
    using Options = NumberPictureOptions;
    constexpr Options groups{.hasGroups = true};
    constexpr Options wide{.hasGroups = true, .isExactPrecision = true};
    // Differs from `wide` in keeping the locale's own fraction: "9.99" stays so, where `wide`
    // makes it "9.zz".
    constexpr Options asIs{.hasGroups = true, .keepsFraction = true, .isExactPrecision = true};
    constexpr auto integer = NumberStyle::integer, decimal = NumberStyle::decimal,
                   currency = NumberStyle::currency, percent = NumberStyle::percent;
    struct Case {
        const char* locale;
        NumberStyle style;
        Options options;
        const char* expected;
    };
    // With precision 4 and a digitCount of 10, "zzzz9.8888" has five digits before the point and
    // four behind it. The "ja_JP" row asks for precision 2 but not exactly, so with a digitCount
    // of 6 the fraction gives way altogether. "en_IN" shows groups of two beyond the first three
    // digits.
    for (const Case& c :
        std::initializer_list<Case>{{"root", integer, groups, "z,zzz,zzz,zz9"},
            {"root", decimal, wide, "z,zzz,zzz,zzz,zzz,zz9.zzz"},
            {"root", NumberStyle(-1), wide, "z,zzz,zzz,zzz,zzz,zz9.zzz"},
            {"root", currency, wide, "s$ z,zzz,zzz,zzz,zzz,zz9.zz"},
            {"root", currency, asIs, "s$ z,zzz,zzz,zzz,zzz,zz9.99"},
            {"root", percent, groups, "z,zzz,zzz,zzz,zzz,zzz,zz9%"},
            {"root", integer, {}, "zzzzzzzzzzzz9"},
            {"root", decimal, {.padsFraction = true, .precision = 4, .digitCount = 10},
                "zzzz9.8888"},
            {"root", decimal, {.precision = 0, .digitCount = 5}, "zzzz9"},
            {"c", currency, asIs, "$ zzzzzzzzzzzzzz9.99"},
            {"tr", percent, groups, "%z,zzz,zzz,zzz,zzz,zzz,zz9"},
            {"ja_JP", currency, {.hasGroups = true, .precision = 2, .digitCount = 6}, "$z,zzz,zz9"},
            {"en_IN", decimal, {.hasGroups = true, .digitCount = 12}, "z,zz,zz,zz,zz9.zzz"}})
        EXPECT_EQ(xqLocaleFallbackList(c.locale).getNumberPicture(c.style, c.options), c.expected)
            << c.locale;
}

TEST(FallbackList, NamesTypefacesOfTheScriptFirst)
{
    const auto japanese = xqLocaleFallbackList("ja_JP").getTypefaces();
    const auto usual = xqLocaleFallbackList("fr").getTypefaces();
    // Stops the test on another size, as the lines below index into the list.
    ASSERT_EQ(japanese.size(), 14u);
    EXPECT_THAT(usual, testing::UnorderedElementsAreArray(japanese));
    // "fr" falls back to the row of "root", which keeps the default order, so its indexes are
    // those of the default list. Japanese moves 7 and 8 to the front and goes on with 0.
    EXPECT_EQ(japanese[0], usual[7]);
    EXPECT_EQ(japanese[1], usual[8]);
    EXPECT_EQ(japanese[2], usual[0]);
}
