/*
 * Shapes short texts with one Arabic and one code page font and compares the glyphs with the
 * expected code bytes.
 */
#include "forms/engine/shaping/fonts/font_database.h"
#include "forms/engine/shaping/testing.h"

#include <gtest/gtest.h>

using namespace shaping;

namespace {

// The test's font access reads a byte as the character of that number.
TEST(PlatformFonts, MapThroughTheirCodes)
{
    TestShaper shaper("DejaVuSans");
    const WRWideString builtIn;
    WRGetFontDatabase().setDatabasePaths(&builtIn, nullptr);
    shaper.font.keyName = "OMtNaskh";
    shaper.shape(U"\u0644\u0640 \u0622 \u0644\u064B");
    // U+0622 becomes two glyphs, 47 and 42. The second is strike 4, which must be a mark and still
    // lead back to character 3.
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"\x64\x60 \x47\x42 \xBA\x6B"));
    EXPECT_TRUE(shaper.engine.getStrike(4).isMark());
    EXPECT_EQ(shaper.engine.getEditLog().MapGlyphToChar({4, 0}).index, 3);

    shaper.font.keyName = "Espiago";
    shaper.fonts.context.dropFont(&shaper.font);
    shaper.shape(U"fi\u2126\u02C7");
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"fi\xBD\uFFFF")) << "the last byte is never mapped";
}

}
