/*
 * Tests pictures from their syntax up to whole values: splitting into alternatives, parsing and
 * resolving clauses, telling categories apart, then formatting values and parsing the texts back.
 * The helpers turn results into plain strings, so that tables of input and expected output can
 * cover success and failure alike. The later tests run in both directions, and one of them goes
 * through the whole table of built-in locales to check that what is shown can be read again.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/locale/picture.h"

#include "forms/engine/base/exceptions.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

// Stands for failure in the tables, so it must differ from the texts that a successful case
// expects.
constexpr const char* noResult = "(none)";

std::string show(const xqPicture::Result& result)
{
    // The match is checked first, then null, so a match with a null text shows as "(null)" and one
    // with an empty text as an empty string.
    return !result.isMatch ? noResult : result.text.isNull() ? "(null)" : result.text.c_str();
}
std::string show(const xqPicture::Text& text)
{
    return text ? text->c_str() : noResult;
}

// Gives category, locale and body joined by bars. The locale passed in is the one for clauses that
// name none.
std::string describe(const char* picture, const char* locale)
{
    const auto clause = xqPicture::parseClause(picture, 0, xqString(locale));
    if (!clause)
        return noResult;
    std::string text(clause->category.view());
    return text.append("|").append(clause->locale.view()).append("|").append(clause->body.view());
}

// Like describe, but for a picture that may be a bare body or have text around its clause. A bare
// body leaves category and locale empty, as in "||zzz9".
std::string resolve(const char* picture, const char* category, const char* locale = "")
{
    const auto clause = xqPicture::resolve(picture, category, xqString(locale));
    if (!clause)
        return noResult;
    std::string text(clause->category.view());
    return text.append("|").append(clause->locale.view()).append("|").append(clause->body.view());
}

}

TEST(Picture, ThatIsHugeFitsNothing)
{
    const xqLocaleFallbackList locale("en_US");
    // The spaces are literals of the picture. With 1000 of them it stays below maxPictureLength
    // and is written in full; with a million it is refused before any piece is made.
    const auto spaced = [](std::size_t count) { return xqString(std::string(count, ' ') + '9'); };
    EXPECT_EQ(show(xqPicture::format(locale, "1", spaced(1000))), std::string(1000, ' ') + '1');
    EXPECT_FALSE(xqPicture::format(locale, "1", spaced(1'000'000)).isMatch);
    EXPECT_FALSE(xqPicture::parse(locale, "1", spaced(1'000'000)).isMatch);
    EXPECT_FALSE(xqPicture::formatNum("1", spaced(1'000'000), locale));
}

TEST(Picture, HasAlternatives)
{
    const auto split = [](const char* picture) { return *xqPicture::splitAlternatives(picture); };
    EXPECT_THAT(split("num{9.99}|num{z,zz9}"), ElementsAre("num{9.99}", "num{z,zz9}"));
    // A bar inside quotes doesn't split, and the doubled quote doesn't end the quoted text.
    EXPECT_THAT(split("'a|b''|'"), ElementsAre("'a|b''|'"));
    EXPECT_THAT(split("a||b"), ElementsAre("a", "", "b"));
    // Two bars at the end yield a last alternative "|", whereas two in the middle enclose an empty
    // one.
    EXPECT_THAT(split("abc||"), ElementsAre("abc", "|"));
    EXPECT_THAT(split("|abc"), ElementsAre("", "abc"));
    EXPECT_THAT(split(""), ElementsAre());
    EXPECT_FALSE(xqPicture::splitAlternatives("'abc"));

    for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {R"(a\u0042'\u007c'\u0000)", "aB'|'"}, {R"(\u12\x41\)", R"(\u12\x41\)"},
             {R"(\uD83D\uDE00!)", "😀!"}, {R"(\uD83D\u0041)", R"(\uD83DA)"},
             {R"(\uDE00)", R"(\uDE00)"}})
        EXPECT_EQ(xqPicture::unescape(text), expected);
}

TEST(Picture, IsMadeOfClauses)
{
    // A named style takes its body from the locale and ignores what stands in the braces. A locale
    // in parentheses wins over the one passed in. An unknown style fails for num but is dropped
    // for text, and a quoted brace doesn't close the clause.
    for (auto [picture, locale, expected] : std::initializer_list<std::array<const char*, 3>>{
             {"date.short{}", "", "date.short||M/D/YY"},
             {"date.short{ignored}", "de_DE", "date.short|de_DE|DD.MM.YY"},
             {"time.default{}", "en_US", "time.default|en_US|h:MM:SS A"},
             {"date(de_DE){DD.MM.YYYY} more", "en_US", "date|de_DE|DD.MM.YYYY"},
             {"text.xyz{X}", "", "text||X"}, {"num{'}'9}", "", "num||'}'9"},
             {"num.percent(en_US){}", "", "num.percent|en_US|z,zzz,zzz,zzz,zzz,zzz,zz9%"},
             {"datetime.short{}", "", "datetime.short||date(en_US){M/D/YY} time(en_US){h:MM A}"},
             {"num.bogus{}", "", noResult}, {"num.short{}", "", noResult},
             {"datetime{D}", "", noResult}, {"Date{DD}", "", noResult}, {"num{9", "", noResult},
             {"num{'9}", "", noResult}, {"num{''}", "", noResult}, {"num", "", noResult},
             {"num.", "", noResult}, {"num(", "", noResult}, {"num(x)", "", noResult},
             {"num.integer(de)x{}", "", noResult}, {"", "", noResult}})
        EXPECT_EQ(describe(picture, locale), expected) << picture;

    EXPECT_EQ(resolve("zzz9", "num"), "||zzz9");
    EXPECT_EQ(resolve("99.99", "num"), "||99.99");
    EXPECT_EQ(resolve("num{zzz9}", "num"), "num|en_US|zzz9");
    // Text around the clause becomes part of the body, and the clause's own fr beats the de passed
    // in. An unquoted letter such as the x below makes the whole picture fail.
    EXPECT_EQ(resolve("'Total: 'num(fr){zzz9}， 9", "num", "de"), "num|fr|'Total: 'zzz9， 9");
    EXPECT_EQ(resolve("num{9}x", "num"), noResult);
    EXPECT_EQ(resolve("num.currency{}", "num", "en_GB"), "num|en_GB|$z,zzz,zzz,zzz,zzz,zz9.99");
    // Parsing starts at byte 2, and the end lies behind the closing brace: "num{9}" takes bytes 2
    // to 7, so the end is 8.
    EXPECT_EQ(xqPicture::parseClause("x num{9}!", 2, {})->end, 8u);

    // The index counts within the body, not the whole picture. In '.'zz9.99 the quoted point is
    // passed over, and the radix is at 6.
    EXPECT_EQ(FindPictureRadix("num{'.'zz9.99}", "en"), 6);
    EXPECT_EQ(FindPictureRadix("zz9", "en"), std::nullopt);
    EXPECT_EQ(FindPictureRadix("text{X.X}", "en"), std::nullopt);
}

TEST(Picture, HasACategory)
{
    // The names of the tests that hold are joined in the order of this table, each with a space
    // behind it. The expected strings below depend on that order and on the final space.
    const struct {
        const char* name;
        bool (*test)(const xqString&);
    } tests[]
        = {{"null", xqPicture::isNull}, {"zero", xqPicture::isZero}, {"num", xqPicture::isNum},
            {"date", xqPicture::isDate}, {"time", xqPicture::isTime}, {"text", xqPicture::isText},
            {"emptybody", xqPicture::isEmptyBodyClause}, {"compound", xqPicture::isCompound},
            {"datetime", [](const xqString& picture) { return !!xqPicture::isDateTime(picture); }}};
    // One picture can belong to several categories: "9.99" passes for num, text and compound.
    // Small changes matter, as "$zz9CR" is a num picture but "$zz9C" is none, and a space before
    // "null{}" is enough to lose the category.
    for (auto [picture, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"", "num date time text compound "}, {"null{} num{9}", "null "}, {" null{}", ""},
             {"zero{'x'}", "zero "}, {"num{}", "num emptybody compound "},
             {"text{}", "text emptybody compound "}, {"date.short{}", "date compound "},
             {"num.integer{}", "num compound "}, {"9.99", "num text compound "},
             {"'Total: 'zz9", "num "}, {"num{abc}", ""}, {"9.99X", "text "}, {"C", ""},
             {"DBzz9", "num "}, {"$zz9CR", "num "}, {"$zz9C", ""}, {"DD/MM/YYYY", "date "},
             {"h:MM A", "time "}, {"datetime.short{}", "datetime "},
             {"date{YYYY-MM-DD}Ttime{HH:MM:SS}", "datetime "}, {"date{YYYY}", "date compound "},
             {"num{z9} text{X}", "compound "}, {"num{z9} null{}", ""}, {"9''9", ""}}) {
        std::string found;
        for (const auto& test : tests)
            if (test.test(picture))
                found.append(test.name).append(" ");
        EXPECT_EQ(found, expected) << picture;
    }

    const auto parts = *xqPicture::isDateTime("date(fr_FR){DD MMMM YYYY} 'à' time{HH:MM}");
    EXPECT_EQ(parts.date, "date(fr_FR){DD MMMM YYYY}");
    EXPECT_EQ(parts.time, "time{HH:MM}");
    // The text between the clauses comes without its quotes, but with the spaces around them.
    EXPECT_EQ(parts.between, " à ");
    // With two date clauses the last one counts.
    EXPECT_EQ(xqPicture::isDateTime("date{DD} time{HH} date{MM}")->date, "date{MM}");

    // Here too the last clause of the category decides: fr_FR is found when it stands in the
    // second date clause, but not when only the first one names it. A bare body with an empty
    // category gives an empty locale, which is not the same as none.
    for (auto [picture, category, expected] : std::initializer_list<std::array<const char*, 3>>{
             {"date(de_DE){DD.MM.YYYY}", "date", "de_DE"},
             {"date{DD} date(fr_FR){MM}", "date", "fr_FR"},
             {"date(fr_FR){DD} date{MM}", "date", noResult}, {"date.short{}", "date", noResult},
             {"time{HH}", "date", noResult}, {"'x' 9", "", ""}, {"date{D}", "", noResult}})
        EXPECT_EQ(show(xqPicture::getClauseLocale(picture, category)), expected) << picture;
}

TEST(Picture, ShowsAndReadsNumbersAndTexts)
{
    const xqLocaleFallbackList english("en_US");
    // Alternatives are tried until one fits, so "5" passes over null{'none'} and is shown by
    // num{z9}. The symbols in a picture are the same for every locale: de_DE needs "z,zz9.99" to
    // show 1.234,50, and "z.zz9,99" fails. The zero clause takes "0" but not "0.0".
    for (auto [value, picture, expected] : std::initializer_list<std::array<const char*, 3>>{
             {"1234.5", "num{z,zz9.99}|num{9}", "1,234.50"},
             {"abc", "num{z,zz9.99}|num{9}", noResult}, {nullptr, "null{'none'}|num{z9}", "none"},
             {"5", "null{'none'}|num{z9}", "5"}, {nullptr, "num{z9}", noResult},
             {nullptr, "null{}", ""}, {"", "num{}", ""}, {"", "null{}", noResult},
             {"", "num{9}", noResult}, {"0", "zero{'nil'}|num{9.99}", "nil"},
             {"0.0", "zero{'nil'}|num{9.99}", "0.00"}, {"1234.5", "num(de_DE){z.zz9,99}", noResult},
             {"1234.5", "num(de_DE){z,zz9.99}", "1.234,50"},
             {"1234.5", "num.currency{}", " $1,234.50 "}, {"5", R"(num{9'\u20AC'})", "5€"},
             {"ab1", "text{'#'AA-9}", "#ab-1"}, {"5", "", noResult}, {"5", "'9", noResult}})
        EXPECT_EQ(show(xqPicture::format(english, value, picture)), expected) << picture;
    // An empty picture is no match, as the table above shows, yet the text still holds the value
    // unchanged.
    EXPECT_EQ(xqPicture::format(english, "any", "").text, "any");

    // The way back gives plain values: grouping and currency signs go, "nil" becomes "0", and a
    // text read by a null clause matches with a null text.
    for (auto [text, picture, expected] :
        std::initializer_list<std::array<const char*, 3>>{{"1,234.50", "num{z,zz9.99}", "1234.5"},
            {"12x", "num{z,zz9.99}", noResult}, {"n/a", "null{'n/a'}|num{9}", "(null)"},
            {"7", "null{'n/a'}|num{9}", "7"}, {"nil", "zero{'nil'}", "0"},
            {"5", "zero{9}", noResult}, {"#ab-1", "text{'#'AA-9}", "ab1"}, {"", "num{9}", noResult},
            {"1.234,50 €", "num.currency(de_DE){}", "1234.5"}})
        EXPECT_EQ(show(xqPicture::parse(english, text, picture)), expected) << picture;
    EXPECT_TRUE(xqPicture::parse(english, xqString(), "num{9}").text.isNull());
    EXPECT_TRUE(xqPicture::parse(english, "5", "'9").text.isNull());
    EXPECT_FALSE(xqPicture::parse(english, "x", "num{9}").text.isNull());

    // Clauses of two categories in one alternative throw, even though the alternative after them
    // would fit. ADD_FAILURE is reached only if nothing was thrown.
    for (const auto use : {xqPicture::format, xqPicture::parse}) {
        try {
            use(english, "5", "num{9} text{X}|num{9}");
            ADD_FAILURE();
        } catch (const xqExFull& error) {
            EXPECT_EQ(error.getFirstMessageId(), EngineError::notSupported);
        }
    }
}

TEST(Picture, ReadsWhatItShowsInEveryLocale)
{
    // Shows the value and reads the result by the same picture and locale. Numbers are compared by
    // value if the texts differ; dates and times must come back exactly.
    const auto expectSame
        = [](const xqLocaleFallbackList& locale, const char* picture, const char* value) {
              const auto shown = xqPicture::format(locale, value, picture);
              const auto read = xqPicture::parse(locale, shown.text, picture);
              double number = 0;
              // Numbers may come back as "5." or ".5".
              const bool isSame = read.text == value
                  || (std::string_view(picture).starts_with("num") && read.text.toDouble(number)
                      && number == std::strtod(value, nullptr));
              EXPECT_TRUE(shown.isMatch && read.isMatch && isSame)
                  << locale.getName().c_str() << ' ' << picture << ": " << value << " is shown as '"
                  << shown.text.c_str() << "' and read as " << read.text.c_str();
          };
    for (const LcDataRecord& record : GetBuiltinLocaleTable()) {
        const xqLocaleFallbackList locale(record.name);
        for (const char* picture :
            {"num.integer{}", "num.decimal{}", "num.currency{}", "num.percent{}"})
            for (const char* value : {"0", "7", "-7", "1234567", "-1234"})
                expectSame(locale, picture, value);
        // Fractions go through num.decimal only, while the whole numbers above are tried with the
        // four styles.
        for (const char* value : {"0.25", "-0.25", "-98765.5"})
            expectSame(locale, "num.decimal{}", value);
        // The seconds are 00 because some styles, such as the short time of en_US, don't show
        // them, and others couldn't come back. Minute 59 after midnight and noon exercise the
        // 12-hour clock, and 29 February a leap day.
        for (const char* style : {"short", "medium", "long", "full", "default"}) {
            const std::string clause = std::string(style) + "{}";
            expectSame(locale, ("date." + clause).c_str(), "2024-12-31");
            expectSame(locale, ("time." + clause).c_str(), "00:59:00");
            expectSame(locale, ("datetime." + clause).c_str(), "2024-02-29T14:07:00");
            // The time stands first in this picture, yet the value read back still starts with the
            // date.
            expectSame(
                locale, ("time." + clause + "', 'date." + clause).c_str(), "2005-03-07T12:00:00");
        }
    }
}

TEST(Picture, ShowsAndReadsDatesWithTimes)
{
    const xqLocaleFallbackList english("en_US");
    // A row is checked both ways. Outside the clauses "*" is written as one space, and '' in
    // quotes as an apostrophe. In the row with HHMM the clauses touch: the time takes four digits
    // of "14072024", and the year the rest.
    for (auto [value, picture, text] : std::initializer_list<std::array<const char*, 3>>{
             {"2024-03-05T14:07:00", "date.short{} time.short{}", "3/5/24 2:07 PM"},
             {"2024-03-05T14:07:00", "'date: 'date{D MMM YY}', time: 'time{HH:MM}",
                 "date: 5 Mar 24, time: 14:07"},
             {"2024-03-05T14:07:00", "'update 'date{YYYY-MM-DD}*time{HH:MM}' o''clock'",
                 "update 2024-03-05 14:07 o'clock"},
             {"2024-03-05T14:07:00", "time{HHMM}date(de_DE){YYYYMMMMDD}", "14072024März05"},
             {"2024-03-05T14:00:00", "datetime.short(fr_FR){}", "05/03/2024 14:00"}}) {
        EXPECT_EQ(xqPicture::format(english, value, picture).text, text) << picture;
        EXPECT_EQ(xqPicture::parse(english, text, picture).text, value) << text;
    }
    // The value may also be written in the way of the locale, not only in the canonical form.
    EXPECT_EQ(xqPicture::format(english, "3/5/24 2:07 PM", "date{D.M.YY} time{HH:MM}").text,
        "5.3.24 14:07");
    EXPECT_EQ(
        xqPicture::format({}, "2024-03-05", "date(de_DE){DD. MMMM YYYY}").text, "05. März 2024");
    // A picture with both clauses needs both halves: a lone date or time, month 13, other text and
    // an empty value all fail.
    for (const char* value : {"2024-03-05", "14:07", "2024-13-05T14:07", "x y", ""})
        EXPECT_FALSE(xqPicture::format(english, value, "date{D} time{H}").isMatch) << value;

    // A form's own locale can't make a date pattern of clauses.
    const auto form = makeRef<xqLocaleSet>();
    // The pattern holds braces of its own: set between the braces of a date clause, it would close
    // that clause early and name datetime.short once more. Neither reading nor showing may match
    // with it.
    form->registerRecord("xx", {{.datePatterns = {"", "", "", "} datetime.short{} x{"}}});
    const xqLocaleFallbackList own("xx", form);
    for (const char* picture : {"date.short{}", "datetime.short{}"}) {
        EXPECT_FALSE(xqPicture::parse(own, "2024-03-05", picture).isMatch);
        EXPECT_FALSE(xqPicture::format(own, "2024-03-05T10", picture).isMatch);
    }
}
