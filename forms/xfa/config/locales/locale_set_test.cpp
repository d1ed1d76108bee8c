#include "forms/engine/fonts/testing.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/xfa/config/testing.h"

#include <filesystem>
#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

std::string localeSetOf(const std::string& name, const std::string& content)
{
    return packetOf<XFALocaleSetModelImpl>("<locale name='" + name + "'>" + content + "</locale>");
}

xqLocaleFallbackList localeIn(const Document& document, const char* name)
{
    return {name, document.xfa->getFormLocales()};
}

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
    document.load(*os::findResource(os::mainBundle(), "test-packages/small_packets.xdp"));
    const xqLocaleFallbackList locale = localeIn(document, "xx-YY");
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
    std::string months;
    for (int i = 1; i <= 13; ++i)
        months += "<month>m" + std::to_string(i) + "</month>";
    const Packets document(packetOf<XFALocaleSetModelImpl>("<locale/><locale name='fr_FR'>"
        + symbolsOf("x", "x") + "</locale><locale name='de_DE'><calendarSymbols><monthNames>"
        + months
        + "</monthNames><dayNames abbr='2'><day>d</day></dayNames></calendarSymbols><datePatterns>"
          "<datePattern name='short'>D</datePattern><datePattern name='short'>M</datePattern>"
          "<datePattern name='odd'>Y</datePattern><datePattern name='short'>E</datePattern>"
          "</datePatterns></locale>"));
    EXPECT_EQ(document.errors(), (Ids{29283, 29283, 30976, 30977}));
    EXPECT_EQ(localeIn(document, "fr_FR").getDecimalSymbol(), ",");
    const xqLocaleFallbackList german = localeIn(document, "de_DE");
    EXPECT_EQ(german.getMonthName(11), "m12");
    EXPECT_EQ(german.getDayName(0), "Sonntag");
    EXPECT_EQ(german.getDatePattern(1), "M");
    EXPECT_EQ(german.getDatePattern(4), xqLocaleFallbackList("de_DE").getDatePattern(4));
}

TEST(LocaleSet, AnotherDocumentDoesNotSeeIt)
{
    const Packets first(localeSetOf("de_DE", symbolsOf("/", "_")));
    const Packets second(localeSetOf("xx_YY", ""));
    EXPECT_EQ(localeIn(first, "de_DE").getDecimalSymbol(), "/");
    EXPECT_EQ(localeIn(second, "de_DE").getDecimalSymbol(), ",");
}
