/*
 * Feeds default appearance strings, the short content that sets the font, size and colours of a
 * field, through the parser into TextAttributes and back out through the writer. Comparing text
 * with text checks both directions at once. Further tests look at the error codes, at the
 * completion of unusable strings, at font lookup by resource name and at edits that touch nothing
 * but the operands of Tf.
 */
#include "forms/fields/appearance/content/default_appearance.h"

#include "forms/fields/appearance/content/content_op_parser.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/testing.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

namespace {

class DefaultAppearanceTest : public AppearanceTest {
protected:
    // Parsing the object literal and reading it both happen inside tryHost, so an error raised by
    // either comes back as a code, with 0 for success. Attributes set before the failure keep
    // their new values.
    std::int32_t read(std::string_view object, TextAttributes& attributes)
    {
        return tryHost([&] { ParseDefaultAppearance(parse(cosDocument, object), attributes); });
    }
    // What is left of the string once it was read and written again.
    std::string rewritten(std::string_view object)
    {
        // Fresh attributes for each string, so whatever it doesn't set comes out as the default: a
        // string with just a font gains "0 g".
        TextAttributes attributes;
        std::string text;
        const std::int32_t error = read(object, attributes);
        // The two failures are kept apart: "error" means the reading failed, "unwritable" that the
        // reading worked but the writer refused the attributes, as it does for text mode 4.
        return error ? "error" : WriteDefaultAppearance(attributes, text) ? text : "unwritable";
    }
};

TEST_F(DefaultAppearanceTest, KeepsWhatSaysHowTextLooks)
{
    // The writer has an order of its own: font, spacing, text mode, stroke colour, fill colour.
    // Black in RGB shrinks to "0 g", but four zeros in CMYK are white and stay. Mode 1 only
    // strokes, so the fill colour is dropped there. The quote operator takes word spacing before
    // character spacing, so 1 and 2 come out as "2 Tc 1 Tw". Surplus operands, such as "7 7", are
    // ignored.
    for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"(/Helv 12 Tf 0 g)", "/Helv 12 Tf 0 g "},
             {"(0.25 0.5 1 rg /TiRo 10.5 Tf)", "/TiRo 10.5 Tf 0.25 0.5 1 rg "},
             {"(/Helv 0 Tf 0 0 0 rg)", "/Helv 0 Tf 0 g "},
             {"(/Helv 0 Tf 0 0 0 0 k)", "/Helv 0 Tf 0 0 0 0 k "}, // white
             {"(/Helv 9 Tf 1 Tc 2 Tw 80 Tz 3 TL 4 Ts 1 0 0 RG 0 1 0 rg 2 Tr)",
                 "/Helv 9 Tf 1 Tc 2 Tw 80 Tz 3 TL 4 Ts 2 Tr 1 0 0 RG 0 1 0 rg "},
             {"(/Helv 9 Tf 1 0 0 RG 0 1 0 rg 1 Tr)", "/Helv 9 Tf 1 Tr 1 0 0 RG "},
             {"(/Helv 9 Tf 4 Tr)", "unwritable"},
             {"(BT [3 1]0 d /Helv 9 Tf)", "error"},
             {"([3 1]0 d % comment\n/Helv 9 Tf 1 2 (a) \")", "/Helv 9 Tf 2 Tc 1 Tw 0 g "},
             {"(/Tag << /A << /B [1 [/X] 2] /C (x) >> /D true >> BDC /He#6Cv 9 Tf EMC)",
                 "/Helv 9 Tf 0 g "},
             {"(7 7 /Helv 9 Tf 0.5 g)", "/Helv 9 Tf 0.5 g "},
             {"(0 g)", "error"},
             {"/Helv", "error"},
         })
        EXPECT_EQ(rewritten(text), expected) << text;
}

TEST_F(DefaultAppearanceTest, ErrorsSayWhatIsWrong)
{
    // Shared by the reads below. The spacing of 12 is looked at after a read that failed for want
    // of a font, which shows that attributes are filled in as the operators come.
    TextAttributes attributes;
    EXPECT_EQ(read("5", attributes), errBadParameter);
    EXPECT_EQ(read("(12 Tc)", attributes), errNoDAFont);
    EXPECT_EQ(attributes.characterSpacing, fixedFromInt(12));
    EXPECT_EQ(read("(BX)", attributes), ContentOpParser::unknownOperator);
    EXPECT_EQ(read("(g)", attributes), ContentOpParser::noNumber);
    EXPECT_EQ(read("(1 2 sc)", attributes), ContentOpParser::wrongComponentCount);
    EXPECT_EQ(read("(<< 1 2 >>)", attributes), ContentOpParser::dictionaryKeyIsNoName);
    // A 16.16 number ends just below 32768, so 40000 can't be held as it is. The size is limited
    // to 1000 and the read still succeeds.
    EXPECT_EQ(read("(/Helv 40000 Tf)", attributes), 0);
    EXPECT_EQ(attributes.fontSize, fixedFromInt(1000));
    std::string nested = "(";
    // Dictionaries opened 100000 deep and never closed must end in an ordinary error code, not in
    // an exhausted stack.
    for (int i = 0; i < 100000; ++i)
        nested += "<</A";
    EXPECT_EQ(read(nested + ")", attributes), errNoDAFont);
}

TEST_F(DefaultAppearanceTest, WhatCanBeReadOfOneCounts)
{
    // Completion keeps a usable string and repairs the rest. A missing font becomes "/Helv 0 Tf",
    // a decimal comma is read as a point, 1e9 is limited to 1000 and a size that is no number
    // becomes 0. Here the colour goes before the font, unlike in the output of
    // WriteDefaultAppearance.
    for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"(/Helv 12 Tf 0 g)", "/Helv 12 Tf 0 g"},
             {"(1 g)", "1 g /Helv 0 Tf"},
             {"/Helv", "0 g /Helv 0 Tf"},
             {"(/TiRo 12,5 Tf 1 0 0 rg)", "1 0 0 rg /TiRo 12.5 Tf"},
             {"(/TiRo 1e9 Tf)", "/TiRo 1000 Tf"},
             {"(BT /TiRo auto Tf 0 foo g)", "/TiRo 0 Tf"},
         }) {
        const CosObj complete = CompleteDefaultAppearance(cosDocument, parse(cosDocument, text));
        EXPECT_EQ(FormString::fromCosObj(complete).bytes(), expected) << text;
    }
}

TEST_F(DefaultAppearanceTest, FontsAreFoundByTheNameThatWasWritten)
{
    const CosObj resources = GetZazoFormDefaultResources(cosDocument);
    const CosObj font = parse(cosDocument, "<< /Type /Font /Subtype /Type1 /BaseFont /Arial >>");
    // The key in the resources holds a space, so the writer has to escape it as #20 for the name
    // to survive a second reading.
    Cos.putDictEntry(
        GetOrCreateDictEntry(resources, "Font"_atom), Core.atomFromString("Arial Bold"), font);
    const std::string written = rewritten("(/Arial#20Bold 9 Tf)");
    TextAttributes attributes;
    ASSERT_EQ(read("(" + written + ")", attributes), 0);
    EXPECT_TRUE(Cos.objectsEqual(LookupDRFont(resources, attributes.fontResource), font));
    // "Arial" is the BaseFont of that font, not its key in the resources, and the lookup goes by
    // the key.
    EXPECT_TRUE(IsNull(LookupDRFont(resources, "Arial"_atom)));
}

TEST_F(DefaultAppearanceTest, ReadingLeavesTheDocumentUnchanged)
{
    // Made before the flag is cleared, so that nothing but the reading could set it again.
    const CosObj string = parse(cosDocument, "(/Helv 12 Tf)");
    Cos.setDocDirty(cosDocument, false);
    TextAttributes attributes;
    ParseDefaultAppearance(string, attributes);
    EXPECT_EQ(PDModel.getDocFlags(document) & docModified, 0u);
}

TEST_F(DefaultAppearanceTest, OnlyTheOperandsOfTheFontAreReplaced)
{
    // 12.5 exactly: half of a fixed 25 leaves no remainder.
    const Fixed size = fixedFromInt(25) / 2;
    // A size is filled in where it is 0, however it is written; 10 stays. "0 Tf" inside a string
    // operand is no operator, and a Tf without a font name before it is left alone.
    for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"/Helv 0 Tf 0 g", "/Helv 12.5 Tf 0 g"},
             {"0 0 1 rg /Helv 0.0 Tf", "0 0 1 rg /Helv 12.5 Tf"},
             {"/Helv 10 Tf", "/Helv 10 Tf"},
             {"/F (0 Tf) /G 0 Tf", "/F (0 Tf) /G 12.5 Tf"},
             {"0 Tf", "0 Tf"},
         })
        EXPECT_EQ(SetDAFontSize(text, size), expected);
    // The operator g and the operand of gs have the same spelling as the font but stay. The slash
    // in the new name is written as #2F, and the next line finds the font by its decoded name.
    EXPECT_EQ(RenameDAFont("0 g /g 0 Tf /g gs", "g"_atom, "a/g"_atom), "0 g /a#2Fg 0 Tf /g gs");
    EXPECT_EQ(RenameDAFont("/a#2Fg 9 Tf", "a/g"_atom, "g"_atom), "/g 9 Tf");
}

}
