/*
 * Checks which font a text gets, by the name of the resource that comes back. The cases of a test
 * share one set of resources, so fonts added by one case are there for the next, and the order of
 * the rows matters.
 */
#include "forms/appearance/fonts/fallback_fonts.h"

#include "forms/appearance/fonts/default_resources.h"
#include "forms/appearance/testing.h"

namespace {

class FallbackFontsTest : public AppearanceTest { };

TEST_F(FallbackFontsTest, TextInAnotherScriptGetsAFontThatHasIt)
{
    const CosObj resources = GetZazoFormDefaultResources(cosDocument);
    // "мир" finds the font made for "Привет é", because that one took in neighbouring letters. The
    // Armenian row gets number 2, as the Arabic one took number 1; its 23 letters also reach past
    // the place of the bullet.
    for (auto [own, text, expected] :
        std::initializer_list<std::tuple<const char*, const char16_t*, const char*>>{
            {"Helv", u"Grüße, 5 €", "Helv"},
            {"Helv", u"Привет é", "NotoSans-Regular-1"},
            {"Helv", u"мир", "NotoSans-Regular-1"},
            {"HeBo", u"Ελλάδα", "NotoSans-Bold-1"},
            {"TiRo", u"żółć", "NotoSerif-Regular-1"},
            {"Helv", u"\uFEB3\uFEFC\uFEE1 1", "DejaVuSans-1"}, // Arabic
            {"Cour", u"\uFE8D", "DejaVuSans-1"},
            {"Helv", u"ԱԲԳԴԵԶԷԸԹԺԻԼԽԾԿՀՁՂՃՄՅՆՇ", "DejaVuSans-2"},
            {"HeBo", u"สวัสดี", "NotoSansThai-Bold-1"},
            {"Helv", u"日本語", "KaGo"},
            {"Helv", u"简体字", "STSo"},
            {"Helv", u"한국어", "HySm"},
            {"KaGo", u"日本語 abc", "KaGo"},
        })
        EXPECT_STREQ(Core.getAtomString(FindFontForText(resources, Core.atomFromString(own), text)),
            expected);
}

TEST_F(FallbackFontsTest, TextThatASubsetLacksGetsAWholeFont)
{
    const CosObj resources = GetZazoFormDefaultResources(cosDocument);
    Cos.putDictEntry(GetOrCreateDictEntry(resources, "Font"_atom), "Sub"_atom,
        parse(cosDocument,
            "<< /Type /Font /Subtype /TrueType /BaseFont /ABCDEF+Some /Encoding /WinAnsiEncoding "
            "/FirstChar 97 /LastChar 99 /Widths [600 0 600] >>"));
    // The widths start at code 97, so "b" has width 0 and counts as missing, while "d" lies after
    // the last code.
    for (auto [text, expected] : std::initializer_list<std::pair<const char16_t*, const char*>>{
             {u"ca", "Sub"}, {u"cab", "NotoSans-Regular-1"}, {u"cad", "NotoSans-Regular-1"}})
        EXPECT_STREQ(Core.getAtomString(FindFontForText(resources, "Sub"_atom, text)), expected);
}

}
