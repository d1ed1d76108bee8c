/*
 * Loads locale sets from XML and asks for their symbols, names and patterns through a fallback
 * list that is given the document's own locales. The tests check that texts arrive in the right
 * place, that wrong entries give way to the built-in locale, and that one document's locales don't
 * reach another. One of them takes a language that has no built-in record, fills a form's locale
 * set from the system's locale tools and compares the formatted fields with what these tools
 * print.
 */
#include "forms/engine/fonts/testing.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/xfa/config/testing.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <filesystem>
#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

// Name and content go into the XML as they are, so both must already be escaped.
std::string localeSetOf(const std::string& name, const std::string& content)
{
    return packetOf<XFALocaleSetModelImpl>("<locale name='" + name + "'>" + content + "</locale>");
}

// Without the form locales in the second argument the list would know the built-in ones alone.
xqLocaleFallbackList localeIn(const Document& document, const char* name)
{
    return {name, document.xfa->getFormLocales()};
}

// Only these two symbols are given; what else a locale needs has to come from the fallback.
std::string symbolsOf(const std::string& decimal, const std::string& grouping)
{
    return "<numberSymbols><numberSymbol name='decimal'>" + decimal
        + "</numberSymbol><numberSymbol name='grouping'>" + grouping
        + "</numberSymbol></numberSymbols>";
}

}

TEST(LocaleSet, EachElementFillsItsOwnTexts)
{
    const Packets document;
    document.load(everyElement());
    const xqLocaleFallbackList locale = localeIn(document, "xx-YY");
    // Names count from 0, so getMonthName(1) is the "Second" month and getMonthAbbr(0) the "1st".
    // The texts expected here are those in everyElement() and must be changed along with it.
    EXPECT_THAT(
        (std::vector{locale.getMonthName(1), locale.getMonthAbbr(0), locale.getDayName(0),
            locale.getMeridiemName(1), locale.getEraName(0), locale.getDatePattern(1),
            locale.getTimePattern(2), locale.getNumberPattern(2), locale.getGroupingSymbol(),
            locale.getCurrencyCode(), locale.getTypefaces().at(0)}),
        testing::ElementsAre("Second", "1st", "Rest", "late", "old", "D.M.YY", "HH.MM", "z9%", "'",
            "XXX", "DejaVu Sans"));
}

TEST(LocaleSet, WhatIsWrongCostsItsElementOrItsLocale)
{
    // Thirteen months are one more than the schema's upTo(12).
    std::string months;
    for (int i = 1; i <= 13; ++i)
        months += "<month>m" + std::to_string(i) + "</month>";
    const Packets document(packetOf<XFALocaleSetModelImpl>("<locale/><locale name='fr_FR'>"
        + symbolsOf("x", "x")
        + "</locale><locale name='it_IT'><numberSymbols>"
          "<numberSymbol name='decimal'>1</numberSymbol><numberSymbol "
          "name='grouping'>:</numberSymbol>"
          "<numberSymbol name='zero'>1</numberSymbol></numberSymbols></locale>"
          "<locale name='de_DE'><calendarSymbols><monthNames>"
        + months
        + "</monthNames><dayNames abbr='2'><day>d</day></dayNames></calendarSymbols><datePatterns>"
          "<datePattern name='short'>D</datePattern><datePattern name='short'>M</datePattern>"
          "<datePattern name='odd'>Y</datePattern><datePattern name='short'>E</datePattern>"
          "</datePatterns></locale>"));
    // The whole list is compared, so the order counts as well. More is wrong in the text than
    // these four ids tell; the rest is passed over without an error.
    EXPECT_EQ(document.errors(),
        (Ids{XFAError::invalidValue, XFAError::invalidValue, XFAError::cannotCreateLocale,
            XFAError::sameSeparators}));
    // Both separators were "x", which makes them useless as a pair, so the French comma stays.
    EXPECT_EQ(localeIn(document, "fr_FR").getDecimalSymbol(), ",");
    const xqLocaleFallbackList italian = localeIn(document, "it_IT");
    // A digit can't be the decimal symbol, so "1" gives way to the comma, but the ":" beside it is
    // kept: the failure costs one symbol and not the whole element.
    EXPECT_EQ(italian.getDecimalSymbol(), ",");
    EXPECT_EQ(italian.getGroupingSymbol(), ":");
    EXPECT_EQ(italian.getZeroDigit(), U'0');
    const xqLocaleFallbackList german = localeIn(document, "de_DE");
    // Index 11 is the twelfth of the thirteen months given. The surplus one doesn't push out the
    // others.
    EXPECT_EQ(german.getMonthName(11), "m12");
    // The abbr of 2 is neither on nor off, and the day inside doesn't replace the built-in Sunday.
    EXPECT_EQ(german.getDayName(0), "Sonntag");
    // Three patterns are named short: D, M and E. The second is the one expected to count.
    EXPECT_EQ(german.getDatePattern(1), "M");
    // The pattern with the unknown name must not land here, so the answer equals that of a list
    // without form locales.
    EXPECT_EQ(german.getDatePattern(4), xqLocaleFallbackList("de_DE").getDatePattern(4));
}

TEST(LocaleSet, AFieldSpeaksALanguageThatOnlyItsFormKnows)
{
    // With a built-in record the names could come from there, and the test would prove nothing
    // about the form's locale set.
    ASSERT_FALSE(FindBuiltinLocaleRecord("fur_IT"));
    // The process id keeps test runs apart that go on at the same time.
    const std::string folder = testing::TempDir() + "locales" + std::to_string(getpid());
    outputOf("mkdir " + folder + " && localedef -i fur_IT -f UTF-8 " + folder + "/fur_IT.UTF-8");
    const auto inFriulian = [&](const std::string& command) {
        // The last character is the newline that ends the output. There has to be some output, as
        // erase throws on a position behind the end.
        std::string text = outputOf("LOCPATH=" + folder + " LC_ALL=fur_IT.UTF-8 " + command);
        return text.erase(text.size() - 1);
    };
    const auto keyword = [&](const std::string& name) {
        // The tool prints a line such as decimal_point="," and the part between the quotes is what
        // is wanted.
        return inFriulian("locale -k " + name + " | cut -d'\"' -f2");
    };
    const auto names = [&](const std::string& tag, const std::string& name) {
        // The keywords abmon and abday hold the short names, mon and day the long ones, so the
        // first two letters decide about abbr.
        std::string list = "<" + tag + "Names abbr='" + (name.starts_with("ab") ? "1'>" : "0'>");
        std::istringstream items(keyword(name));
        for (std::string item; std::getline(items, item, ';');)
            list += "<" + tag + ">" + item + "</" + tag + ">";
        return list + "</" + tag + "Names>";
    };

    const Design design(Design::Packets{
        xdpWith(templateOf("<subform locale='fur_IT'><field name='f'><value><date/></value><format>"
                           "<picture>date{EEEE, EEE, MMMM, MMM}</picture></format></field>"
                           "<field name='n'><value><decimal>1234.5</decimal></value><format>"
                           "<picture>num{z,zz9.99}</picture></format></field></subform>")
            + localeSetOf("fur_IT",
                "<calendarSymbols>" + names("month", "mon") + names("month", "abmon")
                    + names("day", "day") + names("day", "abday") + "</calendarSymbols>"
                    + symbolsOf(keyword("decimal_point"), keyword("thousands_sep"))))});
    // The fifth of each month in 2024 meets all twelve months and also all seven weekdays: Friday,
    // Monday, Tuesday, Friday, Sunday, Wednesday and so on, with Saturday in October.
    for (int month = 1; month <= 12; ++month) {
        // Adding 100 and dropping the first digit pads the month: 3 becomes 103 and then "03".
        const std::string date = "2024-" + std::to_string(100 + month).substr(1) + "-05";
        design.field().setRawValue(xqString(date));
        EXPECT_EQ(design.field().getFormattedValue().view(),
            inFriulian("date -d " + date + " '+%A, %a, %B, %b'"));
    }
    // The number is written with a comma because printf reads it by the same locale. Calling it
    // through env avoids the shell's own printf, and the quote in the format asks for grouping.
    EXPECT_EQ(
        design.field("n").getFormattedValue().view(), inFriulian("env printf \"%'.2f\\n\" 1234,5"));
    std::filesystem::remove_all(folder);
}

TEST(LocaleSet, AnotherDocumentDoesNotSeeIt)
{
    const std::string field
        = "<field name='f' locale='de_DE'><value><decimal>1234.56</decimal></value></field>";
    // Both documents are alive while the fields are read, so a locale kept in a common place would
    // show in the second one. That has a locale set too, but for another locale, and 1234.56 must
    // keep the built-in German separators there.
    const Design first(field, "3.6", localeSetOf("de_DE", symbolsOf("/", "_")));
    const Design second(field, "3.6", localeSetOf("xx_YY", ""));
    EXPECT_EQ(first.field().getFormattedValue(), "1_234/56");
    EXPECT_EQ(second.field().getFormattedValue(), "1.234,56");
}
