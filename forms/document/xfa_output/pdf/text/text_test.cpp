/*
 * Checks written texts from outside: the tests of whole forms write a small one to a PDF in the
 * workbench's folder and read it back with pdftotext, pdffonts or qpdf. Those that need no file
 * drive WholeDocumentDriver or PDFRGraphicHandler directly and look at what they leave behind. The
 * expected positions depend on the widths of the fonts named in the forms. drawText and turned
 * build markup without escaping, so a text must be valid XML as it stands.
 */
#include "forms/document/xfa_output/pdf/testing.h"
#include "forms/document/xfa_output/pdf/text/graphic_handler.h"

#include "forms/engine/base/io/testing.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

using WrittenText = pellumo::PluginTest;

std::string drawText(int y, const std::string& typeface, const std::string& text)
{
    return "<draw w='180pt' h='24pt' y='" + std::to_string(y) + "pt'><font typeface='" + typeface
        + "' size='10pt'/><value><text>" + text + "</text></value></draw>";
}

// Ends a draw element that the caller has opened, since the callers give the place and the turn.
std::string turned(const std::string& text)
{
    return "<font typeface='DejaVu Sans' size='10pt'/><value><text>" + text
        + "</text></value></draw>";
}

}

TEST_F(WrittenText, TextOfEveryScriptIsFoundAgain)
{
    const pellumo::Workbench bench;
    const std::pair<const char*, const char*> lines[]
        = {{"Helvetica", "Plain text"}, {"Liberation Serif", "Zażółć gęślą jaźń"},
            {"DejaVu Sans", "Ξεσκεπάζω την ψυχοφθόρα"}, {"DejaVu Sans", "office efficient"},
            {"Noto Naskh Arabic", "سلام عليكم"}, {"Noto Sans Devanagari", "हिन्दी क्षत्रिय"},
            {"Noto Sans Thai", "กำลัง"}, {"Noto Sans CJK JP", "日本語の書式"}};
    std::string content;
    int y = 0;
    // The boxes are 24 points high and start 30 apart, from 0 to 210, so no two overlap.
    for (const auto& [typeface, text] : lines)
        content += drawText(std::exchange(y, y + 30), typeface, text);
    WrittenForm form(content);
    form.write(bench.folder / "form.pdf");

    EXPECT_EQ(bench.run("qpdf --check form.pdf").errors, "");
    const std::string found = bench.run("pdftotext form.pdf -").output;
    for (const auto& [typeface, text] : lines)
        EXPECT_THAT(found, HasSubstr(text)) << typeface;
    // pdffonts says yes or no to embedded, subset and Unicode map, so a single no fails the test.
    EXPECT_THAT(bench.run("pdffonts form.pdf").output,
        AllOf(HasSubstr("NotoSansDevanagari"), Not(HasSubstr(" no "))));
}

// WinAnsi has codes for ó, ü and the euro sign but none for Ł and ź, so these two come from
// Liberation Sans, while the rest names Nimbus Sans without its file. The no-break space is read
// back as a plain one.
TEST_F(WrittenText, AFontThatMayNotBeEmbeddedIsWrittenByItsCodes)
{
    const pellumo::Workbench bench;
    WrittenForm form(drawText(0, "Nimbus Sans", "Łódź or Zürich, 5\u00A0€"));
    form.options.isDynamic = true; // in which people may change the texts
    form.options.usesFormLayout = true;
    form.write(bench.folder / "form.pdf");
    EXPECT_THAT(bench.run("pdftotext form.pdf -").output, HasSubstr("Łódź or Zürich, 5 €"));
    const std::string fonts = bench.run("pdffonts form.pdf").output;
    EXPECT_THAT(fonts, AllOf(HasSubstr("NimbusSans"), HasSubstr("LiberationSans")));
    EXPECT_THAT(fonts, HasSubstr("WinAnsi          no "));
}

// The bold letter splits the spaced word into several runs, and readers could take the 3 points
// between letters for spaces. One font is written by glyph numbers and the other by its codes, so
// both ways of giving a word its text are covered.
TEST_F(WrittenText, ASpacedWordIsReadAsAWord)
{
    const pellumo::Workbench bench;
    std::string content;
    for (const char* typeface : {"DejaVu Sans", "Nimbus Sans"})
        content += "<draw w='180pt' h='24pt' y='" + std::string(content.empty() ? "0" : "30")
            + "pt'><value><exData contentType='text/html'><body "
              "xmlns='http://www.w3.org/1999/xhtml'><p style=\"font-size:10pt;font-family:'"
            + typeface
            + "'\">Send <span style='letter-spacing:3pt'>SO<b>O</b>N at once</span>, or</p></body>"
              "</exData></value></draw>";
    WrittenForm form(content);
    form.options.isDynamic = true; // which has the second font by its codes
    form.options.usesFormLayout = true;
    form.write(bench.folder / "form.pdf");
    EXPECT_EQ(bench.run("pdftotext form.pdf - | grep -c 'Send SOON at once, or'").output, "2\n");
    // The decimals are cut off, so 38.1 and 38.9 compare alike and the boxes are checked to whole
    // points.
    const std::string words = bench.run("pdftotext -bbox form.pdf - | sed 's/\\.[0-9]*//g'").output;
    EXPECT_THAT(words, HasSubstr(R"(xMin="38" yMin="10" xMax="80" yMax="21">SOON)")) << words;
    EXPECT_THAT(words, HasSubstr(R"(xMin="36" yMin="40" xMax="77" yMax="50">SOON)")) << words;
}

// The expected boxes start 10 points to the right of and below the x and y given. Each object
// turns about its corner: at 90 degrees the text runs up from (30, 140), at 180 it goes left and
// up from (130, 140), and at 270 it runs down from (130, 170).
TEST_F(WrittenText, ATurnedTextStandsWhereItsObjectDoes)
{
    const pellumo::Workbench bench;
    WrittenForm form("<draw x='20pt' y='30pt' w='70pt' h='20pt' rotate='0'>" + turned("none")
        + "<draw x='20pt' y='130pt' w='70pt' h='20pt' rotate='90'>" + turned("left")
        + "<draw x='120pt' y='130pt' w='70pt' h='20pt' rotate='180'>" + turned("over")
        + "<draw x='120pt' y='160pt' w='70pt' h='20pt' rotate='270'>" + turned("right"));
    form.write(bench.folder / "form.pdf");
    const std::string words = bench.run("pdftotext -bbox form.pdf - | sed 's/\\.[0-9]*//g'").output;
    for (const char* word : {R"(xMin="30" yMin="40" xMax="54" yMax="51">none)",
             R"(xMin="30" yMin="123" xMax="41" yMax="140">left)",
             R"(xMin="107" yMin="128" xMax="130" yMax="139">over)",
             R"(xMin="118" yMin="170" xMax="129" yMax="193">right)"})
        EXPECT_THAT(words, HasSubstr(word)) << words;
}

// The form is written twice with different options, and both times the second link must lie where
// its word does on the page, from about 88.02 to 118.02 points.
TEST_F(WrittenText, LinksLeadWhereTheTextSays)
{
    const pellumo::Workbench bench;
    for (const bool hasObjectForms : {false, true}) {
        WrittenForm form(
            "<subform x='30pt' y='50pt'><draw w='150pt' h='40pt'><value>"
            "<exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>"
            "<p><a href='https://a.example/?q=1'>Our</a> and <a href='https://b.example/'>"
            "their</a> pages</p></body></exData></value></draw></subform>");
        form.options.isDynamic = hasObjectForms;
        form.write(bench.folder / "form.pdf");
        const std::string file
            = bench.run("qpdf --qdf --object-streams=disable form.pdf - | tr -d '\\n '").output;
        EXPECT_THAT(file, HasSubstr("/URI(https://a.example/?q=1)"));
        EXPECT_THAT(file,
            ContainsRegex("/URI\\(https://b.example/\\).*/Rect\\[88.0(229|231)[.0-9]*118.02"));
        // Line ends and spaces are gone from the dump, so an array of two references reads like
        // obj[60R70R]; a third annotation would not match.
        EXPECT_THAT(file, ContainsRegex("obj\\[[0-9]+0R[0-9]+0R\\]")) << "each once";
        EXPECT_THAT(bench.run("pdftotext -bbox form.pdf -").output,
            ContainsRegex("xMin=.88.0+. .* xMax=.118.0+. .*>their<"));
    }
}

TEST_F(WrittenText, ThePageIsThereWithoutAFontThatFails)
{
    const pellumo::Workbench bench;
    WrittenForm form(drawText(0, "DejaVu Sans", "lost") + drawText(30, "DejaVu Sans", "too")
        + "<draw y='60pt' w='90pt' h='0pt'><value><line/></value></draw>");
    {
        const ReplacedEntry failing(
            PDFEditWrite.newFontFromSysFont,
            +[](SysFont, ContentEncoding, std::uint32_t, CosDoc) -> ContentFont {
                raiseHostError(1);
            });
        form.write(bench.folder / "form.pdf");
    }
    // The font is logged once though two texts ask for it, and each text then logs its own loss: 1
    // + 2.
    EXPECT_EQ(form.messenger->getMessages().size(), 3U) << "of the font, and of each text";
    // The line operator shows that drawing went on after the texts had failed.
    EXPECT_THAT(bench.run("qpdf --qdf form.pdf - | strings").output, HasSubstr(" l\n"));
}

TEST_F(WrittenText, AnAppearanceNamesAnyFontWhole)
{
    WholeDocumentDriver driver({}, nullptr, {}, {});
    driver.openDocument();
    const CosObj field = Cos.newDictionary(driver.getCosDocument(), false, 1);
    const auto write = [&](const std::string& font, double red) {
        driver.fonts.setDefaultAppearance(field, font, 9.5, red, 0, 0);
        return std::string(CAS::Text::fromCosObject(Cos.getDictEntry(field, "DA"_atom)).utf8());
    };
    // Black is written as grey with a single number. A slash would begin a new name, so inside one
    // it becomes #2F.
    EXPECT_EQ(write("Helv", 0), "/Helv 9.50 Tf 0 g");
    EXPECT_EQ(write("A/B", 1), "/A#2FB 9.50 Tf 1.000 0.000 0.000 rg");
    driver.closeDocument();
}

TEST_F(WrittenText, FieldsFindTheirFontsInTheDefaultResources)
{
    LayoutFonts fonts;
    RenderOptions options;
    options.isInteractive = true;
    WholeDocumentDriver driver(options, nullptr, XFALogMessenger(new XFALogMessengerImpl), {});
    driver.openDocument();
    driver.object.isField = true;
    const auto nameOf = [&](const char* typeface, FontEncodingId encoding) {
        xqFontItem* const item
            = fonts.resolveFont(xqFontInfo(typeface), FindFontEncodingById(encoding), {});
        const PDFFontTable::Font* const font
            = driver.fonts.resolveFont(item->getFontInstance({MeasureUnit::point, 10000}));
        return font ? font->resourceName : "none";
    };
    // The encoding takes part in the choice: DejaVu Sans gets two resources, one for each
    // encoding, while Nimbus Sans has no suffix even for UTF-16.
    const std::pair<std::string, std::string> fontsAndNames[]
        = {{nameOf("Helvetica", FontEncodingId::latin1), "Helv"},
            {nameOf("DejaVu Sans", FontEncodingId::latin1), "DejaVuSans"},
            {nameOf("DejaVu Sans", FontEncodingId::utf16), "DejaVuSans-Identity"},
            {nameOf("Nimbus Sans", FontEncodingId::utf16), "NimbusSans-Regular"}};
    const CosObj resources = GetZazoFormDefaultResources(driver.getCosDocument());
    for (const auto& [found, name] : fontsAndNames) {
        EXPECT_EQ(found, name);
        EXPECT_TRUE(IsDict(LookupDRFont(resources, Core.atomFromString(name.c_str())))) << name;
    }
    xqFontItem* const item = fonts.resolveFont(
        xqFontInfo("DejaVu Sans"), FindFontEncodingById(FontEncodingId::utf16), {});
    const xqFontInstance font = item->getFontInstance({MeasureUnit::point, 10000});
    // Only one letter is shown, so the size checked below can't come from a subset made for it.
    EXPECT_TRUE(driver.texts.makeElement({.text = "a"_xq, .font = font, .look = {}}, {}));
    // Fonts are finished once their texts are known, so the font's file is read after this call.
    driver.fonts.finishFonts();
    const CosObj whole = LookupDRFont(resources, "DejaVuSans-Identity"_atom);
    EXPECT_GT(ReadStreamData(Cos.getDictEntry(GetFontDescriptor(whole), "FontFile2"_atom)).size(),
        300000U)
        << "people may type any letter";
    driver.closeDocument();
}

TEST_F(WrittenText, TheFontsOfATextAreKnownWithoutDrawingIt)
{
    LayoutFonts fonts;
    const xqFontInstance font = fonts.resolveFont(xqFontInfo("DejaVu Sans"), nullptr, {})
                                    ->getFontInstance({MeasureUnit::point, 10000});
    PDFRGraphicHandler handler(nullptr);
    // Two texts without a break between them share a line; the two breaks end it and leave one
    // blank line before the last text.
    for (const char* text : {"ab", "cd", "\n", "\n", "ef"})
        if (*text == '\n')
            handler.beginParagraph();
        else
            handler.drawText({}, text, font, {});
    std::string lines;
    for (const PDFRGraphicHandler::Line& line : handler.getLines())
        lines += std::string(line.text.view()) + "|";
    EXPECT_EQ(lines, "abcd||ef|");
    // Three runs in the same font count as one.
    EXPECT_EQ(handler.getFonts().size(), 1U);
}
