/*
 * Checks what the entries of a text field's dictionary turn into when its text is laid out and
 * edited. Each case builds a form with the single field "a", reads the parameters of its widget
 * and compares insets, flags or attributes.
 */
#include "forms/appearance/text/field_text.h"

#include "forms/fields/testing.h"
#include "forms/host/values/text.h"

namespace {

class FieldTextTest : public FieldsTest {
protected:
    // The entries go in behind the usual ones, so a case names just what it is about.
    TextEditParams paramsOf(const std::string& entries)
    {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [0 0 100 20] /DA (/Helv 10 Tf) "
            + entries + " >>"});
        TextEditParams params;
        GetTextEditParams(find("a")->getWidget(0)->getAnnot(), params);
        return params;
    }
};

constexpr FixedRect insets(int left, int top, int right, int bottom)
{
    // Whole units in the order left, top, right, bottom.
    return {left * fixedOne, top * fixedOne, right * fixedOne, bottom * fixedOne};
}

}

TEST_F(FieldTextTest, TextKeepsItsDistanceFromTheBorder)
{
    const std::string solid = "/BS << /W 1 >> ", beveled = "/BS << /W 1 /S /B >> ";
    const std::string multiline = "/Ff 4096 ";
    // A beveled border counts double, and a field of several lines gets one unit more at the top.
    // Turning by 90 degrees moves the sides along: the top inset of 2 comes to the left and the
    // bottom one of 1 to the right. Comb fields have no insets.
    for (const auto& [entries, expected] : std::initializer_list<std::pair<std::string, FixedRect>>{
             {solid, insets(2, 1, 2, 1)},
             {beveled, insets(4, 2, 4, 2)},
             {solid + multiline, insets(2, 2, 2, 1)},
             {solid + "/MK << /R 90 >>", insets(1, 2, 1, 2)},
             {solid + multiline + "/MK << /R 90 >>", insets(2, 2, 1, 2)},
             {solid + "/Ff 16777216 /MaxLen 5", insets(0, 0, 0, 0)},
         })
        EXPECT_EQ(paramsOf(entries).insets, expected) << entries;
}

TEST_F(FieldTextTest, FlagsOfTheFieldSayHowItIsEdited)
{
    using P = TextEditParams;
    constexpr unsigned usual = P::editable | P::spellCheck | P::scrolls | P::isTextField;
    // The numbers are sums of field flags: 8392704 is 8388608 for no scrolling plus 4096 for
    // several lines, and 37748736 is 33554432 for rich text plus 4194304 for no spell check.
    for (const auto& [entries, expected] : std::initializer_list<std::pair<std::string, unsigned>>{
             {"", usual},
             {"/Ff 1", usual & ~P::editable},
             {"/Ff 8392704", (usual & ~P::scrolls) | P::multiline},
             {"/Ff 16777216 /MaxLen 5", (usual & ~P::scrolls) | P::comb},
             {"/Ff 37748736", (usual & ~P::spellCheck) | P::richText},
             {"/MK << /BG [1] >>", usual | P::hasBackground},
             {"/AA << /F << /S /JavaScript /JS () >> >>", usual | P::isFormatted},
         })
        EXPECT_EQ(paramsOf(entries).flags, expected) << entries;
    // A rich text field with a plain value and no rich one still gets a rich label.
    const P rich = paramsOf("/Ff 33554432 /V (abc)");
    EXPECT_EQ(rich.richMode, 3);
    EXPECT_TRUE(rich.richLabel.handle());
    EXPECT_EQ(CAS::Text::fromTextHandle(paramsOf("/V (abc)").value.handle()).utf8(), "abc");
}

TEST_F(FieldTextTest, AttributesComeFromTheDefaultAppearanceAndStyle)
{
    using A = TextEditAttrs;
    // The alignment of a comb field has values of its own, so /Q 1 gives combCentre here.
    const A comb = paramsOf("/Ff 16777216 /MaxLen 5 /Q 1").attrs;
    EXPECT_EQ(comb.hAlign, A::combCentre);
    EXPECT_EQ(comb.combCells, 5);
    EXPECT_EQ(paramsOf("/Ff 8192").attrs.passwordChar, U'*');
    // Without /VQ a single line stands in the middle, while several lines start at the top.
    EXPECT_EQ(paramsOf("").attrs.vAlign, A::middle);
    EXPECT_EQ(paramsOf("/VQ 2").attrs.vAlign, A::bottom);
    EXPECT_EQ(paramsOf("/Ff 4096").attrs.vAlign, A::top);
    EXPECT_TRUE(paramsOf("").attrs.hasLineMetrics);

    // The parenthesis stays open here, and the cases close it after their style.
    const std::string rich = "/Ff 33554432 /DS (font: ";
    const A styled
        = paramsOf(rich + "italic 700 14pt 'Body Text',serif; text-decoration: underline)").attrs;
    // The quotes around a family name go, and the fallback family stays in the list.
    EXPECT_EQ(CAS::Text::fromTextHandle(styled.fontName.handle()).utf8(), "Body Text,serif");
    EXPECT_TRUE(styled.bold && styled.italic);
    EXPECT_EQ(styled.fontSize, fixedFromInt(14));
    EXPECT_EQ(styled.underline, A::underlineAll);
    // 600 is not yet bold, whereas the 700 above is.
    EXPECT_FALSE(paramsOf(rich + "600 14pt Helvetica)").attrs.bold);
}
