/*
 * Drives a ContentWriter through its public operators and compares the content it writes, and the
 * form XObjects and resource dictionaries it makes, with expected text and values. Short cases run
 * in a writer of their own through `written`, while longer ones use the fixture's writer, whose
 * content grows over the test. Making a form leaves the content in place, so one test can make
 * several forms from one writer and look into each with `entry`.
 */
#include "forms/fields/appearance/content/content_writer.h"

#include "forms/fields/appearance/testing.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"

#include <functional>

namespace {

using pellumo::cos::text;

constexpr Fixed half = fixedOne / 2;

class ContentWriterTest : public AppearanceTest {
protected:
    // Each call starts from a new writer, so no colour, width or font that an earlier case set can
    // keep an operator from being written.
    static std::string written(const std::function<void(ContentWriter&)>& draw)
    {
        ContentWriter writer;
        draw(writer);
        return writer.getContent();
    }
    static FixedMatrix matrixOf(int a, int b, int c, int d, int h, int v)
    {
        return {fixedFromInt(a), fixedFromInt(b), fixedFromInt(c), fixedFromInt(d), fixedFromInt(h),
            fixedFromInt(v)};
    }
    CosObj entry(CosObj form, std::initializer_list<Atom> path)
    {
        for (const Atom key : path)
            form = Cos.getDictEntry(form, key);
        return form;
    }

    // GoogleTest builds a new fixture for each test, so this one starts empty, but within a test
    // its state carries over from step to step.
    ContentWriter writer;
};

TEST_F(ContentWriterTest, WritesOnlyWhatChanges)
{
    const ColorSpec red{ColorSpec::rgb, {fixedOne}}, none{ColorSpec::transparent};
    // Width 1 and miter limit 10 are the values a writer starts with, so setting them gives no
    // operator. In the red case Q brings the saved red back: setting red again is silent, and the
    // gray after it has to be written a second time.
    for (const auto& [draw, expected] :
        std::initializer_list<std::pair<std::function<void(ContentWriter&)>, const char*>>{
            {[](auto& w) { w.setLineWidth(fixedOne), w.setMiterLimit(fixedFromInt(10)); }, ""},
            {[](auto& w) { w.setLineWidth(2 * fixedOne), w.setLineWidth(2 * fixedOne); }, "2 w\n"},
            {[&](auto& w) {
                 w.setFillColor(red), w.saveState(), w.setFillGray(0), w.restoreState(),
                     w.setFillColor(red), w.setFillGray(0);
             },
                "1 0 0 rg\nq\n0 g\nQ\n0 g\n"},
            {[&](auto& w) { w.setFillColor(none), w.fill(), w.setFillGray(0), w.fill(); },
                "n\n0 g\nf\n"},
            {[&](auto& w) { w.setStrokeColor(none), w.stroke(), w.closeStroke(); }, "n\nh\n"},
            {[](auto& w) {
                 // The second dash equals the first and isn't written. The reset then writes only
                 // the empty dash, as nothing else differs from the start.
                 w.setDash({fixedFromInt(3)}), w.setDash({fixedFromInt(3)}), w.resetGraphicsState();
             },
                "[3 ] 0 d\n[] 0 d\n"},
            {[](auto& w) {
                 // The first call registers R0 with a fill alpha of 0.5. Setting that alpha again
                 // changes nothing. The last call keeps the fill alpha, as -1 asks, but alters the
                 // stroke alpha to 0.25, so a second parameter set, R1, is needed.
                 w.setExtGState(half, -1, Atom::none), w.setFillAlpha(half),
                     w.setExtGState(-1, half / 2, "Normal"_atom);
             },
                "/R0 gs\n/R1 gs\n"},
            {[&](auto& w) { w.setFillColor(red), w.appendForeign("0 g\n"), w.setFillColor(red); },
                "1 0 0 rg\n0 g\n1 0 0 rg\n"},
            {[](auto& w) {
                 // The horizontal edges are given the wrong way round, 0.5 before 0. The operator
                 // still starts at the smaller one and has a positive width of 0.5.
                 w.rectangle({half, 0, 0, fixedOne});
             },
                "0 0 0.5 1 re\n"},
        })
        EXPECT_EQ(written(draw), expected);
}

TEST_F(ContentWriterTest, FollowsThePlaceOfText)
{
    writer.beginText();
    writer.setTextMatrix({2 * fixedOne, 0, 0, 2 * fixedOne, fixedOne, 0});
    writer.moveText(fixedFromInt(10), fixedFromInt(5));
    // The offset goes through the text matrix: 2 * 10 + 1 = 21 across and 2 * 5 + 0 = 10 up.
    EXPECT_EQ(writer.getLineMatrix(),
        (FixedMatrix{2 * fixedOne, 0, 0, 2 * fixedOne, fixedFromInt(21), fixedFromInt(10)}));
    writer.setFont("Helv"_atom, fixedFromInt(10));
    // TJ counts in thousandths of the font size and moves left for positive numbers, so 2.5 to the
    // right at size 10 becomes -2.5 / 10 * 1000 = -250. Parentheses, backslash and the byte above
    // ASCII come out as octal escapes.
    writer.showTextBytes("a(b\\\xE4", fixedFromInt(5) / 2);
    writer.endText();
    EXPECT_EQ(writer.getContent(),
        "BT\n2 0 0 2 1 0 Tm\n10 5 Td\n/Helv 10 Tf\n[-250 (a\\050b\\134\\344) ] TJ\nET\n");
    EXPECT_EQ(writer.getTextMatrix(), FixedMatrix{});
}

TEST_F(ContentWriterTest, TheFormCoversWhatWasDrawn)
{
    EXPECT_TRUE(IsNull(writer.makeFormXObject(cosDocument, 0)));
    writer.setLineWidth(fixedFromInt(4));
    writer.moveTo(fixedFromInt(10), fixedFromInt(10));
    writer.lineTo(fixedFromInt(20), fixedFromInt(30));
    writer.stroke();
    CosObj form = writer.makeFormXObject(cosDocument, 0);
    // The points are widened by the whole line width of 4: 6 to 24 across, which is 18, and 6 to
    // 34 up, which is 28. The matrix moves the lower left corner to the origin.
    EXPECT_EQ(GetRectEntry(form, "BBox"_atom), rectOf(6, 6, 18, 28));
    EXPECT_EQ(GetMatrixEntry(form, "Matrix"_atom), matrixOf(1, 0, 0, 1, -6, -6));

    writer.setBBox(rectOf(0, 0, 100, 20));
    // The box stays as it was set; only the matrix turns. Its offsets bring the turned box back to
    // the origin: at 90 degrees x becomes 20 - y and y becomes x, so 100 by 20 covers 0 to 20
    // across and 0 to 100 up.
    for (auto [rotation, matrix] : std::initializer_list<std::pair<int, FixedMatrix>>{
             {0, matrixOf(1, 0, 0, 1, 0, 0)},
             {90, matrixOf(0, 1, -1, 0, 20, 0)},
             {180, matrixOf(-1, 0, 0, -1, 100, 20)},
             {270, matrixOf(0, -1, 1, 0, 0, 100)},
         }) {
        form = writer.makeFormXObject(cosDocument, rotation);
        EXPECT_EQ(GetRectEntry(form, "BBox"_atom), rectOf(0, 0, 100, 20));
        EXPECT_EQ(GetMatrixEntry(form, "Matrix"_atom), matrix);
    }
}

TEST_F(ContentWriterTest, LongContentIsCompressed)
{
    // 256 bytes are the longest content that stays plain; the blank added below makes 257 and
    // brings the filter.
    writer.appendRaw(std::string(256, ' '));
    EXPECT_TRUE(IsNull(entry(writer.makeFormXObject(cosDocument, 0), {"Filter"_atom})));
    writer.appendRaw(" ");
    EXPECT_EQ(
        text(entry(writer.makeFormXObject(cosDocument, 0), {"Filter"_atom})), "[/FlateDecode]");
}

TEST_F(ContentWriterTest, ResourcesStandUnderTheNamesThatTheContentSpells)
{
    const auto name = [](const char* name) { return Core.atomFromString(name); };
    const CosObj font = parse(cosDocument, "<< /Type /Font /Subtype /Type1 /BaseFont /Courier >>");
    // The blank and the byte above ASCII drop out of the name, and the parentheses are written as
    // #28 and #29. The resource has to stand under the name a reader gets back from that,
    // ArialBold(1), or the content would not find its font.
    writer.setFont(name("Arial Bold(1)\xC4"), fixedOne);
    writer.addFont(Atom::none, name("Arial Bold(1)\xC4"), font);
    writer.addFont(Atom::none, "Helv"_atom, nullptr);
    writer.markedContent("Tx"_atom, parse(cosDocument, "<< /Lang (de) >>"));
    writer.setFillAlpha(half);
    writer.markedContent(Atom::none);
    EXPECT_EQ(writer.getContent(), "/ArialBold#281#29 1 Tf\n/Tx /P0 BDC\n/R0 gs\nEMC\n");

    const CosObj resources = entry(writer.makeFormXObject(cosDocument, 0), {"Resources"_atom});
    EXPECT_EQ(text(entry(resources, {"ProcSet"_atom})), "[/PDF /Text]");
    EXPECT_TRUE(Cos.objectsEqual(entry(resources, {"Font"_atom, name("ArialBold(1)")}), font));
    EXPECT_EQ(text(entry(resources, {"Font"_atom, "Helv"_atom, "BaseFont"_atom})), "/Helvetica");
    EXPECT_EQ(text(entry(resources, {"Properties"_atom, "P0"_atom, "Lang"_atom})), "(de)");
    EXPECT_EQ(text(entry(resources, {"ExtGState"_atom, "R0"_atom, "ca"_atom})), "0.5");
    // The stroke alpha was never changed, so R0 holds no CA.
    EXPECT_TRUE(IsNull(entry(resources, {"ExtGState"_atom, "R0"_atom, "CA"_atom})));
}

TEST_F(ContentWriterTest, CJKFontsShowOtherSignsForSomeCharacters)
{
    const auto shown = [&](const char* ordering, const char* encoding) {
        const CosObj font = parse(cosDocument,
            std::string{"<< /Type /Font /Subtype /Type0 /Encoding /"} + encoding
                + " /DescendantFonts [<< /CIDSystemInfo << /Registry (X) /Ordering (" + ordering
                + ") >> >>] >>");
        return written([&](ContentWriter& w) {
            // Big-endian UTF-16 after its byte order mark: backslash, line feed, pound sign. The
            // length is given because the text holds zero bytes, at which a plain C string would
            // end. The line feed is missing from the results, since showText writes one line.
            w.showText(FormString{std::string_view{"\xFE\xFF\0\\\0\n\0\xA3", 8}, FormString::utf16},
                PDModel.fontFromCosObj(font));
        });
    };
    // These encodings take UTF-16 codes, so the hex digits show the characters directly: Japan1
    // turns the backslash into a yen sign, Korea1 into a fullwidth won sign, and Korea1 and GB1
    // make the pound sign fullwidth.
    EXPECT_EQ(shown("Japan1", "UniJIS-UCS2-H"), "<00A500A3> Tj\n");
    EXPECT_EQ(shown("Korea1", "UniKS-UTF16-H"), "<FFE6FFE1> Tj\n");
    EXPECT_EQ(shown("GB1", "UniGB-UCS2-H"), "<005CFFE1> Tj\n");
    EXPECT_EQ(shown("CNS1", "UniCNS-UCS2-H"), "<005C00A3> Tj\n");
}

TEST_F(ContentWriterTest, TextServicesLayTextOutForIt)
{
    const FormString hello{"Hello", FormString::pdfDocEncoding};
    TextEditAttrs style;
    EXPECT_EQ(tryHost([&] { writer.layoutText(hello, &style, 0, 0, false, 0, 0); }), errFailed);
    writer.bindTextServices(cosDocument, false, false);
    EXPECT_EQ(tryHost([&] { writer.setLayoutStyle(style, false); }), errBadParameter);

    // A width of 1000 is far more than the word needs, so only the height and the largest size can
    // limit the result.
    const auto sizeFor = [&](int height, bool multiline, int maxSize) {
        return writer.layoutText(hello, &style, fixedFromInt(1000), fixedFromInt(height), multiline,
                   fixedOne, fixedFromInt(maxSize))
            / double{fixedOne};
    };
    EXPECT_EQ(sizeFor(30, true, 0), 12);
    // At size 20 the line takes 20 * 1.1 = 22 of the 30, so the upper limit decides and not the
    // box.
    EXPECT_EQ(sizeFor(30, false, 20), 20);
    // Ascent and descent fill the em, and half of the gap of 0.2 em counts too.
    EXPECT_NEAR(sizeFor(30, false, 0), 30 / 1.1, 0.02);

    style.fontSize = fixedFromInt(10);
    writer.drawTextRecord(hello, style, rectOf(0, 0, 100, 20), false);
    EXPECT_TRUE(IsDict(entry(
        writer.makeFormXObject(cosDocument, 0), {"Resources"_atom, "Font"_atom, "Helv"_atom})));

    // A new writer, so that the text drawn above isn't part of the content compared.
    ContentWriter other;
    other.bindTextServices(cosDocument, false, false);
    other.drawBarcodeContent({}, style, rectOf(0, 0, 10, 10));
    EXPECT_EQ(other.getContent(), "q\n0 0 10 10 re\n0.75 g\nf\nQ\n");
}

}
