/*
 * Checks the variation functions against FreeType, which reads the same installed font on its own,
 * and checks that font and sequence survive the trip through a key. The first test needs the Noto
 * CJK and Liberation fonts on the machine, while the second works on strings alone.
 */
#include "forms/fields/appearance/fonts/variations/variation_fonts.h"

#include "forms/fields/appearance/fonts/variations/glyph_variations.h"
#include "forms/host/values/text.h"
#include "pellumo/testing/plugin_test.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

using VariationFontsTest = pellumo::PluginTest;

TEST_F(VariationFontsTest, TheSequencesAreThoseThatFreeTypeFinds)
{
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    ASSERT_EQ(
        FT_New_Face(library, "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc", 0, &face),
        0);
    // Looks the font up by PostScript name and by family name, so both routes of FindVariationFont
    // are taken.
    for (const char* name :
        {FT_Get_Postscript_Name(face), static_cast<const char*>(face->family_name)})
        for (const char32_t base : {U'葛', U'邊', U'辻', U'𠮟', U'A'}) {
            std::vector<std::u16string> expected, found;
            // The list ends with a zero and lies in a buffer of the face, which the next such
            // query overwrites, so it is copied at once.
            for (const FT_UInt32* selector = FT_Face_GetVariantsOfChar(face, base); *selector;
                 ++selector)
                expected.push_back(MakeVariationSequence(base, *selector));
            std::vector<FormString> sequences;
            EXPECT_TRUE(GetVariationSequences(base, CAS::Text::fromBytes(name), sequences));
            for (const FormString& sequence : sequences)
                found.push_back(sequence.units());
            EXPECT_EQ(found, expected);
            // Without this, two empty lists would pass as equal for the ideographs.
            EXPECT_EQ(found.empty(), base == U'A');
        }
    FT_Done_FreeType(library);

    EXPECT_TRUE(FontHasVariationSequences(FindVariationFont(u"Noto Sans CJK JP")));
    EXPECT_FALSE(FontHasVariationSequences(FindVariationFont(u"Liberation Sans")));
    // The ideograph is one em wide, so its advance equals the size.
    EXPECT_EQ(GetVariationGlyph({u"Noto Sans CJK JP", u"葛\U000E0100"}, 60)->advance, 60);
    std::vector<FormString> sequences;
    EXPECT_FALSE(GetVariationSequences(U'葛', CAS::Text::fromBytes("No Such Font"), sequences));
}

TEST(Variation, AKeyIsSplitInFrontOfItsSequence)
{
    // The plus signs stand where a simple search would split wrongly: inside the name, at its end,
    // and as the base with and without a selector.
    for (const CVariation& variation : {CVariation{u"Plain", u"葛\U000E0100"},
             {u"M+ 1p+", u"𠮟\U000E0101"}, {u"A+B", u"+\uFE00"}, {u"A", u"+"}}) {
        const CVariation read = CVariation::fromKey(variation.getKey());
        EXPECT_EQ(read.fontName, variation.fontName);
        EXPECT_EQ(read.sequence, variation.sequence);
    }
    EXPECT_EQ(CVariation::fromKey(u"葛").sequence, u"葛");
}

}
