/*
 * Tests what wrappers answer with a font, without one and around an embedded object. Glyph buffers
 * are reused between calls, so the order of the calls decides what later checks read. An instance
 * that a test measures is released before its wrapper goes.
 */
#include "forms/engine/fonts/font_item.h"
#include "forms/engine/text/display/line/testing.h"
#include "forms/engine/text/display/wrappers/font_wrapper.h"

using Status = xqTextDispWrapper::Status;
using WrapperTest = LineTest;

TEST_F(WrapperTest, FontMapsMeasuresAndNamesItself)
{
    xqFontItem& item = itemOf("LiberationMono", FontEncodingId::utf16);
    xqTextDispFontWrapper font(&item, 2, 1);
    TpxRunGlyph glyphs[5];
    std::size_t count = 0;
    EXPECT_EQ(font.mapChars(U"abcde", {glyphs, 2}, count), Status::outputTooSmall);
    EXPECT_EQ(count, 5u);
    EXPECT_EQ(font.mapChars(U"a\u0E01b", glyphs, count), Status::noGlyph);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(font.mapTextUnscaled(u"łab", glyphs, count), Status::done);
    EXPECT_EQ(glyphs[0].glyph, item.getGlyphID(U'ł'));
    // With one slot this call can't reach glyphs[1], which keeps the glyph of the letter a from
    // the call before; the instance below measures that one.
    EXPECT_EQ(font.mapTextUnscaled(u"łab", {glyphs, 1}, count), Status::outputTooSmall);

    xqTextDispWrapper* instance = font.createInstance({10, 0, 0, 10});
    EXPECT_NEAR(instance->getGlyphAdvance(glyphs[1].glyph), 2 * cell, 0.001);
    // Boxes grow downwards, so the top of the letter has a negative y0.
    EXPECT_LT(instance->getGlyphBounds(glyphs[1].glyph).y0, -4);
    char name[16];
    // The name has 15 characters and needs 16 bytes with its NUL, so 15 are refused and the whole
    // array is just enough.
    EXPECT_FALSE(instance->getFamilyName({name, 15}));
    ASSERT_TRUE(instance->getFamilyName(name));
    EXPECT_STREQ(name, "Liberation Mono");
    instance->releaseInstance();
}

TEST_F(WrapperTest, WithoutAFontTheDefaultsHold)
{
    xqTextDispFontWrapper none;
    TpxRunGlyph glyphs[2];
    std::size_t count = 7;
    EXPECT_EQ(none.createInstance({}), &GetDefaultDispWrapper());
    EXPECT_EQ(none.mapChars(U"ab", glyphs, count), Status::unsupported);
    EXPECT_EQ(none.getFeatures(0, {}, count, 0, 0), Status::noFont);
    EXPECT_EQ(none.mapTextUnscaled(u"ab", glyphs, count), Status::done);
    EXPECT_EQ(glyphs[1].glyph, TpxGlyphID{'b'});
    char name[40] = "";
    // This name has 13 characters, so 13 bytes leave no place for the NUL: the buffer stays empty,
    // though the answer is true.
    EXPECT_TRUE(GetDefaultDispWrapper().getFamilyName({name, 13}));
    EXPECT_STREQ(name, "");
    ASSERT_TRUE(none.getFontName(name));
    EXPECT_TRUE(
        std::string_view(name).starts_with(" \\\\") && std::string_view(name).ends_with("//"));
}

TEST_F(WrapperTest, ObjectIsAFontOfTwoGlyphsAndTellsOfItsEnd)
{
    struct Watcher : xqTextDispWrapper::Watcher {
        virtual ~Watcher() = default;
        void wrapperDestroyed(const xqTextDispWrapper&) override { ++ends; }
        int ends = 0;
    };
    // Lives outside the block, so that it is still there to be told when the wrapper's reference
    // ends with the block.
    const auto watcher = std::make_shared<Watcher>();
    {
        const xqRef wrapper
            = makeRef<xqTextDispObjWrapper>(nullptr, *makeRef<BoxEmbed>(24, 6), nullptr);
        wrapper->addWatcher(watcher);
        TpxRunGlyph glyphs[3];
        std::size_t count = 0;
        EXPECT_EQ(wrapper->mapText(u"\uFFFC x", glyphs, count), Status::noGlyph);
        EXPECT_EQ(std::vector({glyphs[0].glyph, glyphs[1].glyph, glyphs[2].glyph}),
            std::vector<TpxGlyphID>({1, 2, 0}));
        xqTextDispWrapper* instance = wrapper->createInstance({});
        // The box is 24 wide and 6 high. An advance of 2 and a top of -0.5 are these sizes divided
        // by 12, while getObjectWidth() keeps to points.
        EXPECT_EQ(instance->getGlyphAdvance(1), 2);
        EXPECT_EQ(instance->getObjectWidth(1), 24);
        EXPECT_EQ(instance->getGlyphBounds(1).y0, -0.5);
        instance->releaseInstance();
    }
    EXPECT_EQ(watcher->ends, 1);
}
