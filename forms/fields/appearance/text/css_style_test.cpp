/*
 * Checks how rich text styles become CSS, which font of the default resources they are given, and
 * how runs are split at paragraph marks. The fixture builds attribute dictionaries and font
 * resources in a scratch document, new for each test. The first two tests go through
 * CRichTextStyle into a CSSStyleData, while the last works on the runs directly. Expected strings
 * are compared whole, so blanks count as well.
 */
#include "forms/fields/appearance/text/css_style.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/text/rich_text_runs.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/model/testing.h"

namespace {

class CSSStyleTest : public pellumo::ModelTest {
protected:
    static CAgg attributes(std::initializer_list<std::pair<Atom, CAgg>> entries)
    {
        CAgg dictionary{CAgg::AtomDict{}};
        for (const auto& [key, value] : entries)
            dictionary.getEntry(key) = value;
        return dictionary;
    }
    static CAgg families(std::initializer_list<Atom> names)
    {
        CAgg::Array array;
        for (const Atom name : names)
            array.emplace_back(name);
        return array;
    }

    CosObj resources
        = GetZazoFormDefaultResources(PDModel.getCosDoc(open(CoreTool.newScratchDoc())));
};

TEST_F(CSSStyleTest, StylesAreWrittenAsDefaultStyles)
{
    ColorSpec gray;
    // Half of full gray is 127.5 of 255 and is expected as 80 in hexadecimal, which is 128.
    gray.set(ColorSpec::gray, fixedOne / 2);
    // The last style leaves this out on purpose of the comparison: only there does
    // "font-stretch:Normal" appear in the result.
    const auto normal = std::pair{"fontStretch"_atom, CAgg{"normal"_atom}};
    // The sizes cover the three cases: 12 points given by the caller, -1 for the 8 points of the
    // style itself, and 0 for the default, here 12 points. The weight 450 has no CSS name and
    // leaves the second blank after "font:".
    for (const auto& [style, size, expected] :
        std::initializer_list<std::tuple<CAgg, Fixed, const char*>>{
            {attributes({normal, {"fontStyle"_atom, "italic"_atom}, {"fontWeight"_atom, 700},
                 {"fontFamily"_atom, families({"Body Text"_atom, "serif"_atom})},
                 {"alignment"_atom, "center"_atom}, {"underline"_atom, true}}),
                12 * fixedOne,
                "font: italic bold 'Body Text',serif 12.0pt; text-align:center; color:#000000; "
                "text-decoration:underline "},
            {attributes({normal, {"fontFamily"_atom, families({"serif"_atom})},
                 {"fontWeight"_atom, 450}, {"alignment"_atom, "justify"_atom},
                 {"textColor"_atom, gray}, {"strikethrough"_atom, true}, {"textSize"_atom, 8.0}}),
                -1,
                "font:  serif,serif 8.0pt; text-align:left; color:#808080; "
                "text-decoration: line-through "},
            {attributes({}), 0,
                "font: Helvetica 12.0pt;font-stretch:Normal; text-align:left; color:#000000 "},
        }) {
        CSSStyleData css{resources};
        css.assignFromStyle(CRichTextStyle{style});
        EXPECT_EQ(css.toCSSText(size).utf8(), expected);
    }
}

TEST_F(CSSStyleTest, StylesFindTheirFont)
{
    // The resources last for the whole loop, so "Helv" is there from the start and fonts added for
    // one row are still there for the next.
    GetOrAddDRFont(resources, "Helv"_atom);
    // A weight of 700 asks for the bold font, while 600 still gets the plain oblique one. The
    // unknown family ends with bold Helvetica, so the weight survives the fallback. The row with
    // DejaVu Sans needs that font installed.
    for (const auto& [family, weight, posture, font] :
        std::initializer_list<std::tuple<Atom, int, Atom, Atom>>{
            {"Helvetica"_atom, 400, "normal"_atom, "Helv"_atom},
            {"Helvetica"_atom, 700, "italic"_atom, "HeBO"_atom},
            {"Helvetica"_atom, 600, "italic"_atom, "HeOb"_atom},
            {"Times-Roman"_atom, 700, "normal"_atom, "TiBo"_atom},
            {"DejaVu Sans"_atom, 700, "normal"_atom, "DejaVuSans-Bold"_atom},
            {"nobody's"_atom, 700, "normal"_atom, "HeBo"_atom},
            {"monospace"_atom, 400, "italic"_atom, "CoOb"_atom},
            {"Symbol"_atom, 400, "normal"_atom, "Symb"_atom},
        }) {
        CSSStyleData css{resources};
        css.assignFromStyle(CRichTextStyle{attributes({{"fontFamily"_atom, families({family})},
            {"fontWeight"_atom, weight}, {"fontStyle"_atom, posture}})});
        CSSStyleData* const fonts[] = {&css};
        ResolveCSSFonts(fonts);
        EXPECT_EQ(css.getResourceName(), font)
            << Core.getAtomString(family) << " " << Core.getAtomString(css.getResourceName());
        // The name alone isn't enough: the font must also have been put into the resources.
        EXPECT_NE(LookupDRFont(resources, font), Cos.getNullObject());
    }
}

TEST_F(CSSStyleTest, RunsEndWithTheirParagraph)
{
    const auto text = [](const char* characters) { return FormString::plain(characters); };
    // The first run has two paragraph marks and should fall into "a\r", "\r" and "b". The others
    // have one mark and no text at all.
    CAgg runs{CAgg::Array{attributes({{"text"_atom, text("a\r\rb")}, {"endLineNum"_atom, 3},
                              {"endParagraph"_atom, true}, {"fontWeight"_atom, 700}}),
        attributes({{"text"_atom, text("c\r")}}), attributes({})}};
    SplitRunsAtParagraphMarks(runs);
    std::string found;
    for (CAgg& run : runs.asArray()) {
        found += run.getEntry("text"_atom).asFormString().as(FormString::pdfDocEncoding).bytes();
        // Each run is written as its text, then "|" for the end of a paragraph or ";" for none,
        // "?" for a line number and "B" for a weight.
        found += run.hasKey("endParagraph"_atom) ? "|" : ";";
        found += run.hasKey("endLineNum"_atom) ? "?" : "";
        found += run.hasKey("fontWeight"_atom) ? "B" : "";
    }
    // All three pieces of the first run keep its weight. Its line number is gone, and "b" doesn't
    // end a paragraph although its run said so: only a mark in the text counts.
    EXPECT_EQ(found, "a\r|B\r|Bb;Bc\r|;");
}

}
