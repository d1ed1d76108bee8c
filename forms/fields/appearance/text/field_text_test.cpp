/*
 * Checks the layout parameters that a text field gets from its dictionary, and what becomes of
 * indents, alignment and soft hyphens when only a part of a laid out text is copied. The first
 * three tests describe a field by its PDF entries and go through paramsOf, which makes a new form
 * on each call, so that the rows don't influence each other. The last one builds a text stream and
 * copies ranges of it.
 */
#include "forms/fields/appearance/text/field_text.h"

#include "forms/engine/text/model/position.h"
#include "forms/engine/text/model/stream.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/fields/testing.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/engine_strings.h"

namespace {

class FieldTextTest : public FieldsTest {
protected:
    TextEditParams paramsOf(const std::string& entries)
    {
        // Field and widget are one dictionary, 100 by 20 points with Helvetica at 10 points; the
        // entries of the caller are added to it.
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [0 0 100 20] /DA (/Helv 10 Tf) "
            + entries + " >>"});
        TextEditParams params;
        GetTextEditParams(find("a")->getWidget(0)->getAnnot(), params);
        return params;
    }
};

constexpr FixedRect insets(int left, int top, int right, int bottom)
{
    return {left * fixedOne, top * fixedOne, right * fixedOne, bottom * fixedOne};
}

}

TEST_F(FieldTextTest, TextKeepsItsDistanceFromTheBorder)
{
    const std::string solid = "/BS << /W 1 >> ", beveled = "/BS << /W 1 /S /B >> ";
    const std::string multiline = "/Ff 4096 ";
    // A beveled border takes twice the distance of a solid one, and multiline adds one point at
    // the top. A rotation by 90 turns the sides along: 2, 2, 2, 1 becomes 2, 2, 1, 2, the top
    // going to the left and the bottom to the right. Comb fields have no insets.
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
    // The flags are sums of powers of two: 8392704 is 8388608, which forbids scrolling, and 4096
    // for multiline; 37748736 is 33554432 for rich text and 4194304, which forbids the spell
    // check. A comb field doesn't scroll either, though its flags don't say so.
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
    const P rich = paramsOf("/Ff 33554432 /V (abc)");
    EXPECT_EQ(rich.richMode, 3);
    EXPECT_TRUE(rich.richLabel.handle());
    EXPECT_EQ(CAS::Text::fromTextHandle(paramsOf("/V (abc)").value.handle()).utf8(), "abc");
}

TEST_F(FieldTextTest, AttributesComeFromTheDefaultAppearanceAndStyle)
{
    using A = TextEditAttrs;
    // `/Q 1` centres the text, and the comb flag turns that into the comb's own centre. The number
    // of cells is that of `/MaxLen`.
    const A comb = paramsOf("/Ff 16777216 /MaxLen 5 /Q 1").attrs;
    EXPECT_EQ(comb.hAlign, A::combCentre);
    EXPECT_EQ(comb.combCells, 5);
    EXPECT_EQ(paramsOf("/Ff 8192").attrs.passwordChar, U'*');
    EXPECT_EQ(paramsOf("").attrs.vAlign, A::middle);
    EXPECT_EQ(paramsOf("/VQ 2").attrs.vAlign, A::bottom);
    EXPECT_EQ(paramsOf("/Ff 4096").attrs.vAlign, A::top);
    EXPECT_TRUE(paramsOf("").attrs.hasLineMetrics);

    // The default style needs the rich text flag to be used. Its 14 points then replace the 10 of
    // the default appearance.
    const std::string rich = "/Ff 33554432 /DS (font: ";
    const A styled
        = paramsOf(rich + "italic 700 14pt 'Body Text',serif; text-decoration: underline)").attrs;
    EXPECT_EQ(CAS::Text::fromTextHandle(styled.fontName.handle()).utf8(), "Body Text,serif");
    EXPECT_TRUE(styled.bold && styled.italic);
    EXPECT_EQ(styled.fontSize, fixedFromInt(14));
    EXPECT_EQ(styled.underline, A::underlineAll);
    EXPECT_FALSE(paramsOf(rich + "600 14pt Helvetica)").attrs.bold);
}

TEST_F(FieldTextTest, OnlyTheBeginningOfAParagraphIsIndented)
{
    newForm({});
    xqTextStream whole("One twothree");
    // Splits the text into "One two" and "three". The paragraph mark takes a position, so the
    // second paragraph starts at 8 and the text ends at 13.
    xqTextPosnBase(&whole, 7).insertParagraph();
    const std::string markup = "<body xmlns='http://www.w3.org/1999/xhtml'>"
                               "<p style='text-indent:20pt'>two</p></body>";
    // The ranges from 0 and 8 start a paragraph and keep the indent; the one from 4 starts within
    // a paragraph and loses it. The bottom alignment gives way to the top for that range and for
    // the one that stops at 4, before the end of the text.
    for (const auto& [from, to, isIndented, align] :
        {std::tuple{0U, 13U, true, TextEditAttrs::bottom}, {4U, 13U, false, TextEditAttrs::top},
            {0U, 4U, true, TextEditAttrs::top}, {8U, 13U, true, TextEditAttrs::bottom}}) {
        const xqTextPosn start(&whole, from), end(&whole, to);
        TextEditAttrs attrs;
        attrs.vAlign = TextEditAttrs::bottom;
        attrs.textIndent = 20 * fixedOne;
        FormString text(markup, FormString::pdfDocEncoding);
        // With `true` the indent is looked for in the markup, with `false` further down in the
        // attributes.
        CopyLaidOutRichText({start, end}, attrs, text, true, document);
        EXPECT_EQ(XQStringFromFormString(text).view().find("text-indent:20pt") != std::string::npos,
            isIndented)
            << XQStringFromFormString(text).view();
        CopyLaidOutRichText({start, end}, attrs, text, false, document);
        EXPECT_EQ(attrs.textIndent != 0, isIndented) << from;
        EXPECT_EQ(attrs.vAlign, align) << from;
    }

    // A line that breaks at a soft hyphen still shows it where the rest is on the next page.
    FormString list = NewFormStringFromXQString("<body xmlns='http://www.w3.org/1999/xhtml'>"
                                                "<ul><li>One two\u00AD</li></ul></body>"_xq);
    TextEditAttrs attrs;
    CopyLaidOutRichText(
        {xqTextPosn(&whole, 0), xqTextPosn(&whole, 6)}, attrs, list, true, document);
    // The "<" behind the hyphen shows that it is the last character of the item.
    EXPECT_NE(XQStringFromFormString(list).view().find("One two-<"), std::string::npos);
}
