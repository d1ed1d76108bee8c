/*
 * Checks text layout by what reaches the page. Most tests draw through an appearance context, and
 * some use the layout context directly. The results are judged from the content operators, from
 * the ink on a rendered page, or from what pdftotext, pdffonts and zbarimg read in the saved
 * document, so these tools must be installed. Ink and tools see only what was placed on the page
 * with show() and then written by save().
 */
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/fields/textedit/services/layout_context.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/host/values/text.h"
#include "forms/util/values/cagg.h"

#include <gmock/gmock.h>

#include <map>
#include <sstream>

namespace {

using ::testing::AllOf, ::testing::HasSubstr, ::testing::Not;

class TextLayoutTest : public AppearanceTest {
protected:
    // The height of a line of 12-point text, 13.872 points, by which inkOfLine finds its bands.
    static constexpr double lineHeight = 12 * 1.156;
    static constexpr FixedRect rect = rectOf(0, 0, 200, 200), lineRect = rectOf(0, 0, 200, 24);

    static TextEditAttrs attrs(const char* font, int size)
    {
        TextEditAttrs attrs;
        // release() gives up the text's handle, and OwnedText takes it over.
        attrs.fontName = OwnedText{CAS::Text::fromBytes(font).release()};
        attrs.fontSize = fixedFromInt(size);
        attrs.color.set(ColorSpec::gray, 0);
        return attrs;
    }

    // Draws into the rectangle; the content.
    std::string draw(const std::string& paragraphs, TextEditAttrs style)
    {
        // The content is returned for checks on operators, and the same drawing is placed on the
        // page for checks on ink.
        WidgetAppearanceContext appearance{&rect, 0, cosDocument};
        appearance.drawRichText(unicode("<body>" + paragraphs + "</body>"), style, {}, true);
        show(appearance.finish(), rect);
        return appearance.getWriter().getContent();
    }
    // One line in a field's font, 24 points high.
    void drawLine(const std::string& text, int bottom, const char* font = "Helv")
    {
        WidgetAppearanceContext appearance{&lineRect, 0, cosDocument};
        TextEditAttrs style = attrs(font, 12);
        // Takes the metrics from the form's font, which puts the layout in baseline mode, as for a
        // real field.
        style.hasLineMetrics = GetDAFontLineMetrics(cosDocument, Core.atomFromString(font), style);
        style.vAlign = TextEditAttrs::middle;
        // The rectangle starts at 0, so its top is also its height, 24 points.
        style.boxHeight = lineRect.top;
        appearance.drawSingleLineText({}, style, unicode(text), nullptr);
        // Drawn in a box at 0 but placed at `bottom`, so a test can stack several lines on one
        // page.
        show(appearance.finish(), rectOf(0, bottom, 200, 24));
        content = appearance.getWriter().getContent();
    }
    static std::string outputOf(const std::string& command)
    {
        std::string output;
        // Only the standard output is read and the exit status is ignored. A tool that fails gives
        // little or no text, and the expectations on that text then fail.
        FILE* pipe = popen(command.c_str(), "r");
        // An int, so that a byte of 0xFF isn't taken for the end.
        for (int byte; (byte = std::fgetc(pipe)) != EOF;)
            output += static_cast<char>(byte);
        pclose(pipe);
        return output;
    }
    static int count(const std::string& text, std::string_view part)
    {
        int found = 0;
        // Goes on one character after each find, so overlapping finds count too: "aa" is in "aaa"
        // twice.
        for (std::size_t i = text.find(part); i != text.npos; i = text.find(part, i + 1))
            ++found;
        return found;
    }
    static FormString unicode(const std::string& text)
    {
        CAS::Text host;
        host.setFromUTF8(text);
        return FormString::fromText(host.handle());
    }

    static PagePicture::Box inkOfLine(const PagePicture& page, int line)
    {
        const double top = 200 - line * lineHeight;
        return page.inkIn({0, top - lineHeight, 200, top});
    }

    std::string content; // of the last line
};

TEST_F(TextLayoutTest, LinesFarBelowTheBoxAreLeftOut)
{
    for (const int size : {0, 12}) { // 0 is fitted
        FixedRect extent;
        const auto drawLines = [&](std::size_t lineCount) {
            std::string text;
            // Each line takes two bytes, so 100 lines make a text of 200.
            while (text.size() < 2 * lineCount)
                text += "a\n";
            WidgetAppearanceContext appearance{&rect, 0, cosDocument};
            appearance.drawMultiLineText({}, attrs("Helv", size), unicode(text), &extent);
            return appearance.getWriter().getContent();
        };
        const std::string some = drawLines(100), many = drawLines(300'000);
        // Only the first half is compared, since the two contents may end differently.
        EXPECT_EQ(many.substr(0, some.size() / 2), some.substr(0, some.size() / 2));
        // Comes to 10 bytes for each of the 300,000 lines, too few for moving to every line and
        // showing its letter.
        EXPECT_LT(many.size(), 3'000'000u) << size;
        // The extent is that of the longer text, drawn last. It still reaches beyond the box
        // although the lines there aren't drawn.
        EXPECT_GT(extent.top, rect.top) << size;
    }
}

TEST_F(TextLayoutTest, ParagraphsStandWhereTheyWant)
{
    draw("<p style=\"text-align:center\">HH</p><p/><p/>"
         "<p style=\"text-align:right;font-weight:bold\">HH</p><p>HH</p>"
         "<p style=\"text-align:justify\">HHHHHHHH HHHHHHHH HHHHHHHH HH</p>",
        attrs("Helvetica,sans-serif", 12));
    const PagePicture page{save()};
    const auto expectLine = [&](int line, double left, double right) {
        const PagePicture::Box ink = inkOfLine(page, line);
        EXPECT_NEAR(ink.left, left, 0.7) << line;
        EXPECT_NEAR(ink.right, right, 0.7) << line;
    };
    // An H of 12 points is 8.67 wide, so "HH" takes 17.34. Centred, its ink runs from 100 - 8.67 +
    // 0.9 = 92.23 to 107.77.
    constexpr double width = 2 * 8.67, beside = 0.9; // an H has some space around it
    expectLine(0, 100 - width / 2 + beside, 100 + width / 2 - beside);
    // A band without ink gives a box whose left is greater than its right.
    for (const int blank : {1, 2})
        EXPECT_GT(inkOfLine(page, blank).left, inkOfLine(page, blank).right);
    expectLine(3, 200 - width + beside, 200 - beside);
    expectLine(4, beside, width - beside);
    expectLine(5, beside, 200 - beside);
    // The last line of a justified paragraph isn't stretched: eight letters, a space of 3.33 and
    // two letters end at 90.03, less the space beside the H.
    expectLine(6, beside, 8 * 8.67 + 3.33 + width - beside);
}

TEST_F(TextLayoutTest, EveryRunHasItsOwnLook)
{
    TextEditAttrs style = attrs("Times", 12);
    // Runs inherit bold from the style, and only the span with a normal weight gets the regular
    // font.
    style.bold = true;
    const std::string content
        = draw("<p>a<span style=\"color:#ff0000;font-size:24pt;font-weight:normal\">b</span>"
               "<i>c</i><span style=\"font-family:Courier\">d</span><sup>e</sup>"
               "<span style=\"font-family:'Courier New'\">\xD0\x96 \xE6\x97\xA5 "
               "f\xF0\x9F\x98\x80g</span></p>",
            style);
    // The superscript is set at 7.92 points, 0.66 of 12. Each entry ends with a line break, so a
    // longer number or name can't match by chance.
    for (const char* run : {"0 g\n/TiBo 12 Tf\n", "1 0 0 rg\n/TiRo 24 Tf\n", "/TiBI 12 Tf\n",
             "/CoBo 12 Tf\n", "/TiBo 7.92 Tf\n", "/LiberationMono-Bold 12 Tf\n", "/F1 12 Tf\n"})
        EXPECT_THAT(content, HasSubstr(run));
}

TEST_F(TextLayoutTest, LinesAreDrawnUnderTextAndThroughIt)
{
    TextEditAttrs style = attrs("Helvetica", 12);
    for (const auto& [underline, lineThrough, rules] :
        std::initializer_list<std::tuple<TextEditAttrs::Underline, int, int>>{
            {TextEditAttrs::noUnderline, 0, 0},
            {TextEditAttrs::underlineAll, 0, 1},
            {TextEditAttrs::underlineWords, 0, 2},
            {TextEditAttrs::doubleUnderlineAll, 0, 2},
            {TextEditAttrs::doubleUnderlineWords, 1, 4 + 1},
        }) {
        style.underline = underline;
        style.lineThrough = static_cast<std::uint8_t>(lineThrough);
        // Each rule is one line operator. "two words" gives one when underlined throughout and two
        // when only the words are; double lines make that four, and the line through the text adds
        // one.
        EXPECT_EQ(count(draw("<p>two words</p>", style), " l\n"), rules) << int{underline};
    }
}

TEST_F(TextLayoutTest, TextOfTwoDirectionsIsReadFromTheSideOfItsFirstLetter)
{
    // Expected is the order on the page from left to right. Where the first letter is Hebrew, the
    // exclamation mark that ends the text stands at the far left. Parentheses appear as their
    // octal escapes.
    for (const auto& [text, expected] : {std::pair{"א (abc) 12 ב!", "!# 12 \\050abc\\051##"},
             {"abc (א) ב!", "abc \\050#\\051 #!"}}) {
        drawLine(text, 0);
        // What each operator shows, by its place; a glyph is "#".
        std::map<double, std::string> pieces;
        std::istringstream operators{content};
        // Td moves relative to the place before, so the moves are added up. The sum is the key of
        // the map, which thereby sorts the pieces from left to right in whatever order they were
        // written.
        double x = 0;
        // Of "(abc) Tj" the substring keeps 3 of 8 characters, "abc". A string in hex starts with
        // "<" and counts as one glyph.
        for (std::string line; std::getline(operators, line);)
            if (line.ends_with(" Td"))
                x += std::stod(line);
            else if (line.ends_with(" Tj"))
                pieces[x] += line[0] == '<' ? "#" : line.substr(1, line.size() - 5);
        std::string shown;
        for (const auto& [place, piece] : pieces)
            shown += piece;
        EXPECT_EQ(shown, expected) << content;
    }
}

// With the letters of a ligature, for which Unicode has a character.
std::string spelledOut(std::string text)
{
    constexpr std::string_view ligature = "\uFEFB";
    // Ends because the two letters put in don't contain the ligature.
    for (std::size_t at; (at = text.find(ligature)) != text.npos;)
        text.replace(at, ligature.size(), "\u0644\u0627");
    return text;
}

TEST_F(TextLayoutTest, LettersThatTheFontLacksAreShownOnItsBaselineAndCanBeRead)
{
    const std::vector<std::string> texts = {"Grüße", "żółć", "Ελλάδα", "Привет", "שלום", "السلام",
        "क्षत्रिय", "สวัสดี", "日本語", "한국어", "ԱԲԳ", "☑", "தமிழ்", "አማርኛ"};
    for (int bottom = 0; const std::string& text : texts) {
        drawLine("H " + text, bottom);
        // Boxes of 24 points stand 28 apart, so the ink of one line can't be measured with its
        // neighbour's.
        bottom += 28;
    }
    const std::string file = save();
    const PagePicture page{file};
    const std::string read = spelledOut(outputOf("pdftotext '" + file + "' -"));
    // The H of the first line gives the baseline. Its 8.67 points lie within the first 9, before
    // the text under test begins.
    const double baseline = page.inkIn({0, 0, 9, 24}).bottom;
    for (double bottom = 0; const std::string& text : texts) {
        EXPECT_THAT(read, HasSubstr(text));
        // Letters from another font must not move the H up or down from where it stands in the
        // first line.
        EXPECT_NEAR(page.inkIn({0, bottom, 9, bottom + 24}).bottom - bottom, baseline, 0.3) << text;
        // "H " ends at about 12 points, so ink beyond 18 shows that the text behind it was really
        // drawn.
        EXPECT_GT(page.inkIn({12, bottom, 200, bottom + 24}).right, 18) << text;
        bottom += 28;
    }
}

TEST_F(TextLayoutTest, WhatIsTypedIsWhatIsShownInAnyEncoding)
{
    // The fonts are put into the form's default resources before drawing, as drawLine looks them
    // up there by name.
    const CosObj fonts
        = GetOrCreateDictEntry(GetZazoFormDefaultResources(cosDocument), "Font"_atom);
    // "Helv" and "Bare" have no encoding at all. The differences of "Own" count on from 128, so
    // udieresis is at 129.
    for (const auto& [key, entries] : {std::pair{"Win", "/Encoding /WinAnsiEncoding"}, {"Helv", ""},
             {"Bare", ""}, {"Own", "/Encoding <</Differences [128 /eacute /udieresis]>>"}}) {
        Cos.putDictEntry(fonts, Core.atomFromString(key),
            parse(cosDocument,
                std::string{"<</Type /Font /Subtype /Type1 /BaseFont /Helvetica "} + entries
                    + ">>"));
    }
    int bottom = 0;
    for (const char* key : {"Win", "Helv", "Bare", "Own"}) {
        drawLine("Jose\u0301 M\u00FC\u200Dller's 1\u00A0000 a\u00ADb \u00DF\u200B.", bottom, key);
        bottom += 30;
    }
    const std::string file = save();
    const std::string read = outputOf("pdftotext '" + file + "' -");
    // One for each of the four fonts. The parts avoid the places of the invisible characters,
    // which a reader may keep or drop.
    for (const char* part : {"Mü", "ller's 1", "b ß"})
        EXPECT_EQ(count(read, part), 4) << part << read;
    // The accented letter may be read as one character or as two, so both forms are added up.
    EXPECT_EQ(count(read, "Jos\u00E9") + count(read, "Jose\u0301"), 4) << read;
    EXPECT_THAT(read, Not(HasSubstr("•")));
    const PagePicture page{file};
    // The line at 0 is the measure for those at 30, 60 and 90. Equal right edges mean that no
    // encoding makes the text wider or narrower.
    for (double line = 30; line < bottom; line += 30)
        EXPECT_NEAR(
            page.inkIn({0, line, 200, line + 24}).right, page.inkIn({0, 0, 200, 24}).right, 0.5);
}

TEST_F(TextLayoutTest, LettersComeFromAFontThatLooksLikeTheOwn)
{
    // Neither font has Cyrillic letters, so others must step in: a bold one with serifs for the
    // first, and one of fixed width for the second.
    drawLine("Жук", 0, "TiBo");
    drawLine("Жук", 30, "Cour");
    EXPECT_THAT(outputOf("pdffonts '" + save() + "'"),
        AllOf(HasSubstr("LiberationSerif-Bold"), HasSubstr("LiberationMono")));
}

TEST_F(TextLayoutTest, FontsOfGlyphsDoNotTakeTheNamesOfTheForm)
{
    // Takes the name F0 in the form's resources, so the font made for the Arabic glyphs has to be
    // called F1.
    Cos.putDictEntry(GetOrCreateDictEntry(GetZazoFormDefaultResources(cosDocument), "Font"_atom),
        "F0"_atom,
        parse(cosDocument,
            "<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>"));
    drawLine("a سلام", 0, "F0");
    EXPECT_THAT(content, HasSubstr("/F1 12 Tf"));
    EXPECT_THAT(spelledOut(outputOf("pdftotext '" + save() + "' -")), HasSubstr("سلام"));
}

TEST_F(TextLayoutTest, TextFlowsFromBoxToBox)
{
    PLTSLayoutContext layout{cosDocument, false, false, false};
    // Shares the layout's font service, and serves only to turn plain text into the spans that
    // newTextStream takes.
    PeluTextHandler source{&layout.getFontService()};
    source.applyStyle(attrs("Helvetica", 12), true);
    source.setPlainText("one\ntwo\nthree"_xq);
    const auto text
        = layout.newTextStream(StreamToSpans(source.getStream()), attrs("Helvetica", 12));

    // The stream is both source and rest: after the first call it holds only "three", which the
    // second call then draws.
    const auto first = layout.flowText(*text, rectOf(0, 0, 100, 35), true, true, text.get());
    const auto second = layout.flowText(*text, rectOf(0, 0, 100, 35), true, true, text.get());
    EXPECT_FALSE(first.allFitted);
    EXPECT_TRUE(second.allFitted);
    // Two lines of 14.4 points. The second box gives 12 because all its text is drawn, and its
    // height then comes from the extent of the text and not from the sum of its lines.
    EXPECT_NEAR(first.usedHeight, 28.8 * fixedOne, fixedOne);
    EXPECT_NEAR(second.usedHeight, 12 * fixedOne, fixedOne);
    EXPECT_THAT(
        std::string(first.content.utf8()), AllOf(HasSubstr("two"), Not(HasSubstr("three"))));
    // Each content stands alone.
    EXPECT_THAT(std::string(second.content.utf8()),
        AllOf(HasSubstr("three"), HasSubstr(" Tf"), HasSubstr("0 g"), Not(HasSubstr("two"))));
    // Both boxes use the same font, which is listed once. Taking the resources empties the list.
    EXPECT_EQ(layout.takeResources().size(), 1u);
    EXPECT_TRUE(layout.takeResources().empty());
}

TEST_F(TextLayoutTest, BarcodesCanBeScanned)
{
    int bottom = 10;
    for (const auto& [type, data] : {std::pair{"code3Of9", "FORM-39"}, {"code128", "Form 128"},
             {"ean13", "400638133393"}, {"ean8", "9638507"}, {"upcA", "03600029145"},
             {"codabar", "12-345"}, {"code2Of5Interleaved", "12345678"}}) {
        XFABarcodeParams barcode;
        barcode.type = OwnedText{CAS::Text::fromBytes(type).release()};
        barcode.data = OwnedText{CAS::Text::fromBytes(data).release()};
        barcode.dataLength = std::strlen(data); // without a module width it fills the box
        barcode.moduleHeight = fixedFromInt(35);
        // The types that don't start with "c" are the EAN and UPC ones. Their data lacks the check
        // digit, which the drawing adds: 400638133393 is read as 4006381333931.
        barcode.checksum = type[0] != 'c';
        barcode.usesRatio = !barcode.checksum && type != std::string_view{"code128"};
        barcode.textLocation = 2;
        PLTSLayoutContext layout{cosDocument, false, false, false};
        const CAS::Text drawn
            = layout.drawBarcode(barcode, attrs("Helvetica", 10), rectOf(0, 0, 200, 52));
        WidgetAppearanceContext appearance{&rect, 0, cosDocument};
        appearance.getWriter().appendRaw(drawn.utf8());
        // The content names its fonts by alias, so each one must be in the resources of the
        // appearance that takes over the raw content.
        for (const ContentResource& font : layout.takeResources())
            appearance.getWriter().addFont(Atom::none, font.alias, font.object);
        // The placed squares overlap, but each barcode fills only the lowest 52 points of its own,
        // and the next one starts above that.
        show(appearance.finish(), rectOf(50, bottom, 200, 200));
        bottom += 52;
    }
    const std::string file = save();
    const PagePicture page{file};
    const std::string read = outputOf("zbarimg -q --nodbus '" + file + ".pgm'");
    // UPC-A is read as EAN-13 with a 0 in front, and Codabar with its start and stop letters.
    for (const char* symbol : {"CODE-39:FORM-39", "CODE-128:Form 128", "EAN-13:4006381333931",
             "EAN-8:96385074", "EAN-13:0036000291452", "Codabar:A12-345B", "I2/5:12345678"})
        EXPECT_THAT(read, HasSubstr(symbol));
}

TEST_F(TextLayoutTest, TextsOfAnyLengthAreLaidOut)
{
    // Has no space to break at, so the multiline case must break within the word.
    const std::string words(50000, 'W');
    std::string lines;
    for (int i = 0; i < 5000; ++i)
        lines += "line\r";
    for (const int size : {0, 12})
        for (const auto& [text, multiline] :
            {std::pair{words, false}, {words, true}, {lines, true}}) {
            WidgetAppearanceContext appearance{&rect, 0, cosDocument};
            TextEditAttrs style = attrs("Helvetica", size);
            FixedRect extent;
            if (multiline)
                appearance.drawMultiLineText({}, style, unicode(text), &extent);
            else
                appearance.drawSingleLineText({}, style, unicode(text), &extent);
            // A text this long may exceed what a Fixed can hold, so the test asks only for a large
            // extent. One that had wrapped round to a negative number would fail.
            EXPECT_GT(multiline ? extent.top : extent.right, fixedFromInt(1000));
        }
}

}
