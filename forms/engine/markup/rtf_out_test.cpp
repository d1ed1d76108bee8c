/*
 * Compares complete RTF results for a document with its own tables, a fragment over the caller's
 * lists, and characters that need a locale's code page.
 */
#include "forms/engine/markup/rtf_out.h"
#include "forms/engine/text/model/testing.h"

#include <gtest/gtest.h>

namespace {

xqTextAttr lookOf(const char* typeface, const xqGfxColour& colour, const char* locale = "en_US")
{
    xqTextAttr attr;
    attr.setTypeface(typeface);
    attr.setColour(colour);
    attr.setLocale(locale);
    return attr;
}

TEST(RtfWriter, WritesDocumentsAndFragments)
{
    xqTextStream stream(marked("a{¶bc"));
    stream.setTextAttr(0, 3, lookOf("A;{b}", {100, 0, 50, 100}));
    stream.setTextAttr(3, 4, lookOf("B", {0, 0, 0, 100}));
    // Differs from the first typeface in case alone, so it must come back as \f0.
    stream.setTextAttr(4, 5, lookOf("a;{B}", {0, 0, 0, 100}));

    xqMarkupRtfOut document;
    stream.writeMarkup(document);
    // The first result is dropped on purpose: asking again must not add to the text or the tables.
    document.getResult();
    EXPECT_EQ(document.getResult().view(),
        "{\\rtf1\n{\\fonttbl\n{}\n{\\f0\\fcharset0\\fprq2 A\\'3b\\{b\\};}\n"
        "{\\f1\\fcharset0\\fprq2 B;}}\n{\\colortbl\\red255\\green0\\blue128;\\red0\\green0\\blue0;}"
        "\\f0 \\cf0 \n{a\\{}\\par \\f1 \\cf1 \n{b}\\f0 \n{c}}");

    // Black on a scale of 255 matches black on a scale of 100 and becomes \cf0. The font and
    // colour not listed count on as 1.
    const std::vector<xqGfxColour> colours{{0, 0, 0, 255}};
    const std::vector<xqString> fonts{"b"};
    xqMarkupRtfOut fragment(nullptr, &colours, &fonts);
    stream.writeMarkup(fragment);
    EXPECT_EQ(fragment.getResult().view(), R"(\f1 \cf1 {a\{}\par \f0 \cf0 {b}\f1 {c})");
}

TEST(RtfWriter, FallsBackOnTheLocalesCodePage)
{
    // Ж isn't in code page 1252, so "?" stands in for it. The unknown locale xx_YY falls back on
    // 1252.
    for (const auto& [locale, text, codePage, expected] :
        {std::tuple{"en_US", "éЖ\x01", "1252", R"({\u233\'e9\u1046?\'01})"},
            {"ru_RU", "Ж", "1251", R"({\u1046\'c6})"},
            {"ja_JP", "ああ한", "932", R"({\uc2\u12354\'82\'a0\u12354\'82\'a0\uc1\u54620?})"},
            {"xx_YY", "€", "1252", R"({\u8364\'80})"}}) {
        xqTextStream stream(text);
        stream.setTextAttr(0, textEnd, lookOf("A", {}, locale));
        xqMarkupRtfOut writer;
        stream.writeMarkup(writer);
        const xqString& result = writer.getResult();
        EXPECT_TRUE(result.view().starts_with(std::string("{\\rtf1\\ansi\\ansicpg") + codePage)
            && result.find(expected))
            << result.view();
    }
}

}
