/*
 * Checks the drawing entries as a caller outside the library sees them, through the Forms and
 * FormsPrivate tables. Most tests pass a lambda to drawn, which makes a new builder, runs the
 * calls, finishes the stream and returns its content as text to compare. The Unicode entries take
 * a document and return the form themselves, so their test reads the stream directly and needs no
 * builder.
 */
#include "forms/fields/appearance/appearance_builder.h"

#include "forms/fields/appearance/exported_entries.h"
#include "forms/fields/appearance/testing.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "pellumo/api/forms.h"

#include <gmock/gmock.h>

namespace {

using ::testing::HasSubstr;
using ::testing::Not;

// As another plug-in calls the entries.
class AppearanceBuilderTest : public AppearanceTest {
protected:
    // Hides the set-up of the base class, which therefore has to be called by name.
    static void SetUpTestSuite()
    {
        AppearanceTest::SetUpTestSuite();
        ExportAppearanceEntries();
        connectOwnTable<FormsTable>(53);
        connectOwnTable<FormsPrivateHFTTable>(36);
    }

    // The builder is still null in a test that never calls drawn, so the entry has to accept null;
    // the first call of drawn relies on that too.
    ~AppearanceBuilderTest() override { Forms.destroyAppearanceBuilder(builder); }

    std::string content()
    {
        const CosObj form = Forms.finishAppearanceStream(cosDocument, builder);
        return IsNull(form) ? "" : ReadStreamData(form);
    }
    // The content of a new builder after the drawing.
    template <class Draw> std::string drawn(Draw draw, int rotation = 0)
    {
        // Each drawing starts with empty content, and just the last builder is left for the
        // destructor.
        Forms.destroyAppearanceBuilder(builder);
        builder = Forms.newAppearanceBuilder(&rect, static_cast<std::int16_t>(rotation));
        draw();
        return content();
    }

    TextAttributes attributes = [] {
        TextAttributes black;
        black.font = "Helvetica"_atom;
        black.fontResource = "Helv"_atom;
        black.fontSize = fixedFromInt(10);
        return black;
    }();
    // The rectangle starts at 10 10, but the expected operators start at 0 0: appearances are
    // drawn relative to their own corner.
    FixedRect rect = rectOf(10, 10, 100, 20);
    BorderStyle border;
    AppearanceBuilder* builder = nullptr;
};

TEST_F(AppearanceBuilderTest, DrawsFramesInsideTheBox)
{
    // CMYK without any ink is white, so its components can stay zero.
    const ColorSpec none{ColorSpec::transparent}, black{}, white{ColorSpec::gray, {fixedOne}},
        cmykWhite{ColorSpec::cmyk};
    const auto frame = [&](BorderStyle style, const ColorSpec& line, const ColorSpec& fill,
                           bool pressed = false) {
        return drawn([&] { Forms.drawAppearanceBorder(builder, &style, &line, &fill, pressed); });
    };
    EXPECT_EQ(frame({BorderStyle::solid, 2}, none, none), "");
    // The fill covers the whole box, while the line runs 1 inside it, half its width of 2, so that
    // the stroke stays in the box. Black is the initial stroke colour and isn't written.
    EXPECT_EQ(frame({BorderStyle::solid, 2}, black, white),
        "1 g\n0 0 100 20 re\nf\n2 w\n1 1 98 18 re\ns\n");
    EXPECT_EQ(frame({BorderStyle::dashed, 2}, black, none), "2 w\n[3 ] 0 d\n1 1 98 18 re\ns\n");
    EXPECT_EQ(frame({BorderStyle::underline, 2}, black, none), "2 w\n0 1 m\n100 1 l\ns\n");
    // A pressed frame darkens its background, and the resulting grey differs slightly between a
    // gray and a CMYK white.
    EXPECT_THAT(frame({BorderStyle::solid, 1}, none, white, true), HasSubstr("0.7529"));
    EXPECT_THAT(frame({BorderStyle::solid, 1}, none, cmykWhite, true), HasSubstr("0.7490"));
    // 40000 is beyond the range of Fixed and is expected to end at the largest value, which prints
    // as 32768.
    EXPECT_THAT(frame({BorderStyle::solid, 40000}, black, none), HasSubstr("32768 w\n"));
    // An unknown style draws nothing at all, not even the background.
    EXPECT_EQ(frame({7, 1}, black, white), "");
}

TEST_F(AppearanceBuilderTest, DrawsTextInTheFontOfTheAttributes)
{
    const auto line = [&](const char* text, bool multiline = false, Fixed least = 0) {
        return drawn([&] {
            Forms.drawAppearanceTextEx(builder, multiline, 0, &border, &attributes, text, least, 0);
        });
    };
    const std::string clip = "q\n1 1 98 18 re\nW\nn\n";
    EXPECT_THAT(line("A\nB"), HasSubstr("(AB) Tj"));
    // Blank text still leaves the clip, opened and closed around nothing.
    EXPECT_EQ(line(""), clip + "Q\n");
    // The written zero and the one that ends the literal together make the two zero bytes that end
    // a UTF-16 string. \245 is octal for 0xA5.
    EXPECT_THAT(line("\xFE\xFF\xFF\xE5\0"), HasSubstr("(\\245) Tj")) << "the yen of a Latin font";
    attributes.characterSpacing = attributes.wordSpacing = attributes.leading = fixedOne;
    // A single line takes the character spacing but leaves out leading and word spacing.
    EXPECT_THAT(line("A"), HasSubstr("/Helv 10 Tf\n1 Tc\n"));
    EXPECT_THAT(line("A", true), HasSubstr("/Helv 10 Tf\n1 TL\n1 Tc\n1 Tw\n"));
    // Half a unit counts as automatic. Nothing from 8 upwards fits, so the given minimum of 8 is
    // used.
    attributes.fontSize = fixedOne / 2;
    EXPECT_THAT(line("many words, for which even the least size is too large; they go on and on "
                     "until the field is full and beyond",
                    true, fixedFromInt(8)),
        HasSubstr("/Helv 8 Tf"));
    attributes.quadding = 3;
    EXPECT_EQ(line("A"), clip + "Q\n");
    // The quadding is still 3, so this shows the clip alone: a quarter turn swaps the sides of the
    // box to 20 by 100.
    EXPECT_THAT(
        drawn([&] { Forms.drawAppearanceText(builder, false, 0, &border, &attributes, "A"); }, 90),
        HasSubstr("1 1 18 98 re"));
}

TEST_F(AppearanceBuilderTest, DrawsUnicodeTextInTheDigitsOfItsScript)
{
    const CAS::Text font = CAS::Text::fromBytes("Helvetica"), words = CAS::Text::fromBytes("A1");
    UnicodeTextParams params;
    params.fontName = font.handle();
    params.nativeZeroDigit = u'0';
    params.color.set(ColorSpec::rgb, fixedOne);
    const auto draw = [&](CosDoc into) {
        return Forms.drawAppearanceUnicodeText(
            into, &rect, 0, false, &border, &params, words.handle(), 0, 0);
    };
    EXPECT_THAT(ReadStreamData(draw(cosDocument)), HasSubstr("1 0 0 rg"));
    EXPECT_THAT(ReadStreamData(draw(cosDocument)), HasSubstr("(A1) Tj"));
    // U+0660 is the Arabic-Indic zero, so the 1 is drawn as U+0661 and the plain digits disappear.
    params.nativeZeroDigit = 0x0660;
    EXPECT_THAT(ReadStreamData(draw(cosDocument)), Not(HasSubstr("A1")));
    const CAS::Text nothing;
    EXPECT_TRUE(IsNull(Forms.drawAppearanceUnicodeText(
        cosDocument, &rect, 0, false, &border, &params, nothing.handle(), 0, 0)));

    // Without a document the public entry answers with the null object, while the private one lets
    // the host error through.
    EXPECT_TRUE(IsNull(draw(nullptr)));
    EXPECT_NE(tryHost([&] {
        FormsPrivate.drawAppearanceUnicodeTextEx(
            nullptr, &rect, 0, false, &border, &params, words.handle(), 0, 0, 0);
    }),
        0);
}

TEST_F(AppearanceBuilderTest, PutsCaptionsBesideIcons)
{
    const CosObj icon = NewContentStream(cosDocument, "0 0 10 10 re f");
    Cos.putDictEntry(icon, "BBox"_atom, parse(cosDocument, "[0 0 10 10]"));
    // An inset of 2 on each side leaves an area of 100 by 50 for icon and caption.
    rect = rectOf(0, 0, 104, 54);
    const auto button = [&](int place, CosObj icon, const char* caption) {
        return drawn(
            [&] { Forms.drawAppearanceIcon(builder, place, icon, &border, &attributes, caption); });
    };
    const std::string onlyClip = "q\n1 1 102 52 re\nW\nn\nQ\n";
    EXPECT_EQ(button(1, Cos.getNullObject(), "A"), onlyClip);
    EXPECT_EQ(button(0, icon, ""), onlyClip);
    // A place out of range draws nothing beside an icon, but without one the caption is drawn
    // alone.
    EXPECT_EQ(button(7, icon, "A"), onlyClip);
    EXPECT_THAT(button(7, Cos.getNullObject(), "A"), HasSubstr("(A) Tj"));
    // A line is 11.56 high, the gap 1.
    EXPECT_THAT(button(2, icon, "A"), HasSubstr("2 14.5601 100 37.4399 re"));
    // The icon gets 50 less 11.56 less 1, about 37.44. With the caption above, it starts at the
    // bottom of the area, 2, and otherwise at 2 + 11.56 + 1.
    EXPECT_THAT(button(3, icon, "A"), HasSubstr("2 2 100 37.4399 re"));
    EXPECT_THAT(
        button(4, icon, "a caption that is wider than all of the button"), Not(HasSubstr("Do")));
}

}
