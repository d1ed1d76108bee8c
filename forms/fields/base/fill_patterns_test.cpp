/*
 * Paints a row of areas on one page, each with another built-in pattern, then draws the saved page
 * and measures the ink in each area.
 */
#include "forms/fields/base/fill_patterns.h"

#include "forms/fields/testing.h"

using FillPatternsTest = FieldsTest;

TEST_F(FillPatternsTest, EachFillsAnAreaInTheColourAskedFor)
{
    newForm({});
    CosDoc objects = PDModel.getCosDoc(document);
    CosObj page = dictionaryOf(document, 0);
    CosObj resources = parse("<< /ColorSpace << /Hatch [/Pattern /DeviceGray] >> >>");
    Cos.putDictEntry(page, "Resources"_atom, resources);
    EXPECT_TRUE(IsNull(MakeBuiltInPattern(resources, "other"_atom)));
    EXPECT_FALSE(Cos.dictHasKey(resources, "Pattern"_atom));

    std::string content = "/Hatch cs ";
    int left = 0;
    for (const Atom name :
        {"squiggly"_atom, "nehatch"_atom, "nwhatch"_atom, "vhatch"_atom, "hhatch"_atom}) {
        CosObj pattern = MakeBuiltInPattern(resources, name);
        EXPECT_EQ(LookupPattern(resources, name), pattern);
        // The 0 is the gray tone, black, that the uncoloured pattern is painted in. Areas are 18
        // wide and start 20 apart, so ink of one isn't counted for the next.
        content += "0 /" + std::string{Core.getAtomString(name)} + " scn " + std::to_string(left)
            + " 0 18 20 re f ";
        left += 20;
    }
    Cos.putDictEntry(page, "Contents"_atom, MakeCosStringOrStream(objects, content, 0));
    const PagePicture picture{save()};
    for (double x = 0; x < 100; x += 20) {
        const PagePicture::Box ink = picture.inkIn({x, 0, x + 18, 20});
        // A single tile is at most 10 wide, so this fails unless the pattern repeats.
        EXPECT_GT(ink.right - ink.left, 14) << x;
        EXPECT_GT(ink.top - ink.bottom, 14) << x;
    }
}
