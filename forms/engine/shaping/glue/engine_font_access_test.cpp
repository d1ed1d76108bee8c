/*
 * Tests the font access against real fonts, with a control that has been started and a font table
 * separate from the control's. Listing fonts therefore has to go through the control, while the
 * other tests take wrappers straight from the fixture's table. Beyond mapping, measuring and
 * outlines, the tests cover the translators for code pages that need a font or the platform, and
 * the control's choice of keyboard.
 */
#include "forms/engine/shaping/glue/engine_font_access.h"

#include "forms/engine/fonts/testing.h"
#include "forms/engine/shaping/fonts/font_enumerator.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/fonts/library.h"
#include "forms/engine/shaping/glue/control.h"
#include "forms/engine/shaping/unicode/translators.h"
#include "system/keyboards.h"

using namespace shaping;

namespace {

class EngineFontAccess : public FontServiceTest {
protected:
    EngineFontAccess() { control.startUp(); }

    // Goes round the font list and the service, so a test can have a font without setting a
    // service on the control.
    FontID fontOf(const char* name)
    {
        return FontIDOf(&table.getWrapper(&itemOf(name, FontEncodingId::utf16)));
    }

    OMRAWRSControl control;
    xqTextDispFontCache table;
    OMRAFontAccess access{control, table};
};

TEST_F(EngineFontAccess, ListsFontsOnceTheControlHasAService)
{
    // The access's own table never gets a service. The fonts can't be resolved until the control's
    // table has one, which the next line sets.
    EXPECT_FALSE(WRFontEnumerator(access).nextFont());
    control.getFontTable().setFontService(&service);
    const FontListItem item = access.findFontByName(access.getFontList(), "DejaVu Sans Mono");
    ASSERT_TRUE(item);
    const FontID font = access.getFontForItem(item, 0);
    EXPECT_NE(font, control.getFontAccess()->getFontForItem(item, 0))
        << "each table has its own wrapper";
    EXPECT_EQ(access.getFontNameAnsi(font), "DejaVu Sans Mono");
    EXPECT_EQ(access.getFontTechnology(font), trueTypeTechnology);
    EXPECT_TRUE(WRGetFontInfo()->hasCodePage(font, 1252));
    EXPECT_TRUE(WRGetFontInfo()->supportsScript(font, shaping::ScriptCode::greek));
}

TEST_F(EngineFontAccess, MapsAndMeasures)
{
    const FontID font = fontOf("NotoSans-Regular");
    const CMap unicode = access.getUnicodeCMap(font);
    const GlyphID a = *access.findGlyph(font, U"A", unicode),
                  v = *access.findGlyph(font, U"V", unicode);
    GlyphID glyphs[2];
    int count = 0;
    // The same two letters, once as UTF-16 with the low byte first and once as single bytes. The
    // length 4 is given because the first string contains zero bytes, at which it would otherwise
    // end.
    for (const auto& [bytes, cmap] : {std::pair{std::string_view("A\0V\0", 4), unicode},
             {"AV", access.getCMap(singleByteCMapID)}}) {
        EXPECT_EQ(access.mapChars16(font, bytes, cmap, glyphs, count), Result::success);
        EXPECT_EQ(std::vector(glyphs, glyphs + count), (std::vector{a, v}));
        // Room for one glyph when two are needed.
        EXPECT_EQ(access.mapChars16(font, bytes, cmap, {glyphs, 1}, count), Result::notDone);
    }
    EXPECT_EQ(access.mapChars32(font, U"ก", unicode, glyphs, count), Result::noGlyph);

    // At size 1 the measures come out as fractions of the em, so an advance of 0.639 is 639
    // thousandths.
    const FontInstance instance = access.createFontInstance(font, {1, 1}, unicode);
    EXPECT_NEAR(access.getGlyphAdvance(instance, a), 0.639, 0.001);
    EXPECT_NEAR(access.getPairKerning(instance, a, v).value_or(0), -0.04, 0.001);
    StrikeBuffer strikes;
    // The handle of a plain font is a wrapper too, but not a sized one, so the layout must refuse
    // it.
    EXPECT_EQ(access.applyLayout(reinterpret_cast<FontInstance>(font), strikes, 0, count, {}),
        Result::failure);

    // The ends of the curves of a round letter lie on its box.
    const GlyphID o = *access.findGlyph(font, U"o", unicode);
    int contours = 0;
    float top = 0;
    access.getGlyphOutline(font, o, [&](OutlineStep step, std::span<const Offset> points) {
        // Each contour begins with a move, and the letter has two, the outside and the hole.
        contours += step == OutlineStep::moveTo;
        EXPECT_EQ(points.size(), step == OutlineStep::curveTo ? 3u : 1u);
        top = std::max(top, points.back().y);
    });
    EXPECT_EQ(contours, 2);
    // The outline counts y upwards and the box downwards, so the top of the one is minus the yMin
    // of the other.
    EXPECT_NEAR(top, -access.getGlyphBounds(instance, o).yMin, 0.001);
    access.releaseFontInstance(instance);
}

TEST_F(EngineFontAccess, TranslatesWhatHasNoCodec)
{
    const WRFromUnicodeTranslator& from = WRGetFromUnicodeTranslator();
    const WRToUnicodeTranslator& to = WRGetToUnicodeTranslator();
    const FontID font = fontOf("NotoSansCJKjp-Regular");
    // The letter takes one byte in code page 932 and each of the two characters two bytes.
    EXPECT_EQ(from.fromUTF32WithFallback(0, 932, font, U"a日本", 0).output, "a\x93\xFA\x96\x7B");
    // The two characters need four bytes, one more than the 3 passed here. The next cases fail for
    // a letter that the code page lacks and for want of a font.
    EXPECT_EQ(
        from.fromUTF16WithFallback(0, 932, font, u"日本", 3).result, CodecResult::platformFailure);
    EXPECT_EQ(
        from.fromUTF16WithFallback(0, 932, font, u"א", 0).result, CodecResult::platformFailure);
    EXPECT_EQ(
        from.fromUTF16WithFallback(0, 932, nullptr, u"a", 0).result, CodecResult::platformFailure);
    EXPECT_EQ(from.measureUTF16(0, 936, font, u"日本"), 4u);
    EXPECT_EQ(from.measureUTF16(0, 4711, font, u"a"), std::nullopt);
    EXPECT_EQ(from.fromUTF16ForScript(u"א", 0, font, shaping::ScriptCode::hebrew), "\xE0");
    EXPECT_EQ(from.fromUTF16ForScript(u"a", 0, font, shaping::ScriptCode::roman), "");
    // Code page 20127 is plain ASCII, so conversion stops before the euro sign with two characters
    // consumed.
    EXPECT_EQ(from.fromUTF32Checked(U"ab€", 0, 20127).consumed, 2u);

    std::string_view bytes = "\x93\xFA\x96\x7B";
    EXPECT_EQ(to.toUTF32Full(0, 932, font, bytes, 0).result, CodecResult::noCodec);
    // The view is passed by reference and moves past what was read, which is why it is empty
    // afterwards.
    EXPECT_TRUE(to.toUTF16Incremental(0, 932, font, bytes, 2).output == u"日本");
    EXPECT_EQ(bytes, "");
    bytes = "a\xF0\x9F\x98\x80";
    // The emoji needs two UTF-16 units, but after the letter only one of the 2 is left. Its four
    // bytes must stay unread for the next call.
    EXPECT_TRUE(to.toUTF16Incremental(0, 65001, nullptr, bytes, 2).output == u"a");
    EXPECT_EQ(bytes.size(), 4u) << "a character stays whole";
    EXPECT_EQ(access.mapCodes(access.getCMap(singleByteCMapID), 0xE4), 0xE4u);
}

TEST_F(EngineFontAccess, ControlSwitchesTheKeyboard)
{
    // Persian is written from right to left, so asking for that direction must pick the second
    // keyboard.
    os::setKeyboardSources({{"us", {"en"}}, {"ir", {"fa"}}});
    EXPECT_TRUE(control.selectKeyboardForDirection(true));
    EXPECT_EQ(os::currentKeyboardSource()->id, "ir");
    EXPECT_TRUE(control.selectKeyboardForDirection(false));
    EXPECT_EQ(os::currentKeyboardSource()->id, "us");
    control.shutDown();
    EXPECT_FALSE(WRGetFontContext() || WRGetFontAccess());
}

}
