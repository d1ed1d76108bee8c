/*
 * Checks the font service of a document by its answers and by what other programs read in the
 * saved file. A test fills the default resources of a document in memory, or opens a form, obtains
 * the service, resolves a typeface or a text to a font instance, and takes the PDF font for
 * writing from that instance. The service keeps what it has registered for its document, so order
 * matters: fonts that it should know as the form's go into the resources before its first
 * question. Tests that write set lines on a page, save the file and let qpdf, pdftotext or
 * pdffonts judge it.
 */
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"

#include "forms/engine/base/io/testing.h"
#include "forms/engine/base/testing.h"
#include "forms/engine/fonts/testing.h"
#include "forms/engine/locale/char_converter.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/font_scripts.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "pellumo/fonts/engine/engine_font.h"
#include "pellumo/view/input.h"

#include <gmock/gmock.h>

#include <random>

namespace {

using ::testing::ContainsRegex;
using ::testing::HasSubstr;

// The helpers read document and cosDocument anew at each call. A test that goes on with a fresh
// document must therefore assign both together, or the service and the resources would belong to
// different documents.
class DocumentFontsTest : public AppearanceTest {
protected:
    PeluFontService& service(bool isXFA = false)
    {
        // The flag counts only when the service is made. After service(true), a plain service()
        // for the same document returns the same XFA service.
        return GetFontServiceForDocument(document, isXFA);
    }
    CosObj resources() { return GetZazoFormDefaultResources(cosDocument); }
    void addFont(const char* key, CosObj font)
    {
        // The Font dictionary is created on first use, so a test can also check that a document
        // still has none. A second font under the same key replaces the first.
        Cos.putDictEntry(GetOrCreateDictEntry(resources(), "Font"_atom), AtomOfName(key), font);
    }
    void addFont(const char* key, std::string_view font) { addFont(key, parse(cosDocument, font)); }

    // The typeface and style that a name stands for.
    static std::string mapped(PeluFontService& service, xqString name)
    {
        // The service rewrites the name and both styles in place, hence the parameter by value.
        // The result joins them with blanks, as "DejaVuSerifCondensed-Bold" gives "DejaVu Serif
        // Condensed Bold"; an unknown name gives "none".
        bool bold = false, italic = false;
        return service.mapTypeface(name, bold, italic)
            ? xqFontInfo(name, bold, italic).getStyleKey(" ", " ", " ", false).c_str()
            : "none";
    }
    xqFontInstance instanceOf(const char* typeface, const xqString& text = {})
    {
        // The item is used without a check, so the text must be one that some installed font can
        // show. Tests that expect no font call the service directly.
        return service()
            .resolveFontForText(xqFontInfo(typeface), text, false, false, "")
            ->getFontInstance(tenPoints);
    }

    // Sets a line as a writer does: in the item's encoding, or by glyphs when that is Unicode.
    void write(const xqFontInstance& instance, const xqString& text, bool forScratch)
    {
        // For an item in another encoding than Unicode, these bytes are the string that is shown.
        // For a Unicode item they are dropped below and replaced by glyph numbers.
        xqFontItem& item = *instance.getFontInfo();
        std::string bytes = text.toEncodedArray(item.getConverter());
        FontResource font;
        if (item.getEncodingId() != FontEncodingId::utf16) {
            font = service().getFontResource(instance, forScratch);
            // Must come before the lookup: a font made for scratch reaches the default resources
            // only by this call.
            service().commitUsedFonts();
            // The dictionary that came back belongs to the scratch document and can't be put into
            // a page of this one. Its key leads to the copy that was just committed.
            if (forScratch)
                font.dictionary = LookupDRFont(resources(), font.key);
        } else {
            // Made in the real document and embedded, whatever forScratch says, since the page
            // below refers to the dictionary directly.
            const IdentityFontResource made
                = service().getIdentityFontResource(instance, false, true);
            // Releases the font at the end of the block if the service didn't keep it. A font that
            // was found stays with the service, and releasing it here would take it from later
            // lines.
            const HeldContent<ContentFont> mine{made.found ? nullptr : made.font};
            bytes.clear();
            for (const char32_t character : UTF8ToUCS4(text)) {
                // The item must have a glyph for each character, as the optional is read
                // unchecked. Each glyph stands for exactly one character here, the first of the
                // one passed along.
                const ShownGlyph shown{
                    .glyph = static_cast<std::uint16_t>(*item.getGlyphID(character)),
                    .first = 0,
                    .count = 1};
                PDFEditWrite.getActualTextSpans(made.font, &shown, 1, &character);
                // Two bytes a glyph, the high one first, as Identity-H reads them: glyph 0x0124
                // becomes 01 24.
                bytes += {static_cast<char>(shown.glyph >> 8), static_cast<char>(shown.glyph)};
            }
            // Comes after the last glyph of the line and before the dictionary is used. The font
            // may serve further lines, and each of them finishes it again.
            PDFEditWrite.finishFont(made.font);
            font = made;
        }
        // Each line has a font name of its own in the page, F1, F2 and so on, so that fonts of
        // earlier lines keep their names.
        const std::string name = "F" + std::to_string(++lines_);
        const CosObj page = dictionaryOf(document, 0);
        Cos.putDictEntry(
            GetOrCreateDictEntry(GetOrCreateDictEntry(page, "Resources"_atom), "Font"_atom),
            AtomOfName(name.c_str()), font.dictionary);
        // Lines go down by 28 points from 372: the second is at 344. The size of 18 and the left
        // edge of 20 are used again where CJKTextIsDrawnAsWideAsItWasMeasured compares widths.
        content_ += "BT /" + name + " 18 Tf 20 " + std::to_string(400 - 28 * lines_) + " Td "
            + pellumo::cos::text(
                Cos.newString(cosDocument, false, bytes.data(), static_cast<int>(bytes.size())))
            + " Tj ET\n";
        // Replaces the contents by a stream of all lines so far, so the page is complete after
        // each call.
        Cos.putDictEntry(page, "Contents"_atom, pellumo::cos::streamOf(cosDocument, content_));
    }

    // With the letters of Latin 1.
    std::string smallProgram()
    {
        // Lets the service's own maker of fonts embed a subset, and then takes the program back
        // out of the descriptor.
        const CosObj font
            = NewFontDictFromSysFont(FindSysFont({"DejaVuSerif"_atom}), cosDocument, true, true);
        const ByteStream stream = Cos.openStreamData(
            Cos.getDictEntry(GetFontDescriptor(font), "FontFile2"_atom), CosData::decoded);
        // Room for one MiB; the string is then cut to the number of bytes that were really read.
        std::string program(1 << 20, '\0');
        program.resize(PeluSupport.readStream(program.data(), 1, 1 << 20, stream));
        PeluSupport.closeStream(stream);
        return program;
    }

private:
    std::string content_;
    int lines_ = 0;
};

// Goes through twelve requests, two kinds of form by three typefaces by two weights, each in a new
// document, so that no font resolved for one request can help another.
TEST_F(DocumentFontsTest, EveryScriptFindsAFontWithoutWarning)
{
    for (const bool isXFA : {false, true})
        for (const char* typeface : {"Helvetica", "Not Installed", "DejaVu Sans,Bold"})
            for (const bool bold : {false, true}) {
                PeluFontService& fonts = GetFontServiceForDocument(newDocument(1), isXFA);
                const xqFontInfo request(typeface, bold);
                EXPECT_TRUE(fonts.createFontInstance(request, tenPoints).getGlyphID(U'a'));
                for (const char* text : {"Zażółć gęślą", "Καλημέρα", "Привет", "Tiếng Việt", "שלום",
                         "مرحبا", "สวัสดี", "नमस्ते", "こんにちは世界", "你好简体", "안녕하세요"}) {
                    // The first character may decide here, and the requested names needn't be
                    // kept, so a typeface without the script gives way to another font.
                    xqFontItem* item
                        = fonts.resolveFontForText(request, text, false, true, "en_US");
                    ASSERT_TRUE(item) << typeface << " " << text;
                    EXPECT_TRUE(item->supportsText(text));
                    // The weight asked for survives the change of font. It also goes before the
                    // one in the name: "DejaVu Sans,Bold" without the bold flag gives an item that
                    // isn't bold.
                    EXPECT_EQ(item->isBold(), bold) << item->getFontName().c_str() << text;
                }
                // A private-use character at the end of Unicode, which no installed font has,
                // gives null rather than a font that would show a box.
                EXPECT_FALSE(fonts.resolveFontForText(request, "\U0010FFFD", false, true, ""));
                // Widths are for ten points, so 7.91 stands for 791 thousandths of an em.
                EXPECT_DOUBLE_EQ(fonts.getSymbolFontInstance(tenPoints).getCharWidth(U'l'), 7.91);
                EXPECT_DOUBLE_EQ(fonts.createFontInstance(xqFontInfo("ZapfDingbats"), tenPoints)
                                     .getCharWidth(U'4'),
                    8.46);
            }
}

// Runs in a process of its own, which reports by its exit code, as the host's folders have to be
// missing from the first question on.
TEST_F(DocumentFontsTest, AMissingScriptIsAWarning)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a process that hasn't asked yet
    const auto withoutResources = [&] {
        const ReplacedEntry noFolder(
            PeluView.getFolderPath,
            +[](std::int32_t, std::int32_t, bool, FileSystem*, Path*) -> std::int32_t {
                return 1;
            });
        // Stays 0 if nothing is thrown, so a missing warning fails the check below just as a wrong
        // one does.
        std::int32_t code = 0;
        try {
            service().resolveFont(xqFontInfo("Heisei Min"), nullptr, "");
        } catch (const xqExFull& warning) {
            // Only an exception of severity 1 counts as the warning; one of another severity
            // leaves 0.
            code = warning.severity == 1 ? EngineErrorToHostError(warning) : 0;
        }
        // Japanese, Korean and simplified Chinese are each asked in another way. The combining
        // accent U+0301 belongs to no script that needs those resources and must still be
        // supported.
        const bool isRight = code == errNoJapanese
            && errorOf([&] { instanceOf("Noto Sans CJK KR"); }) == FontError::noKorean
            && !service().findScriptEntry(FindFontEncodingById(FontEncodingId::gbk))
            && !IsCharacterScriptSupported(U'あ') && IsCharacterScriptSupported(U'\u0301');
        // Ends the process at once, without running destructors or exit handlers, so that only the
        // verdict sets the code.
        std::_Exit(isRight ? 0 : 1);
    };
    EXPECT_EXIT(withoutResources(), ::testing::ExitedWithCode(0), "");
}

// Knowing the fonts of a form must not count as editing it, so the document flags and the
// descriptor of F2 are compared before and after.
TEST_F(DocumentFontsTest, FontsOfOtherProgramsAreKnownAndLeaveTheFormUnchanged)
{
    for (const bool whileIdle : {false, true}) {
        const PDDoc form = openForm("libreoffice.pdf");
        const std::uint32_t flags = PDModel.getDocFlags(form);
        // Looks the font up again at each call, so that a replaced dictionary would be noticed as
        // well as a changed one.
        const auto written = [&] {
            return pellumo::cos::text(GetFontDescriptor(
                LookupDRFont(GetZazoFormDefaultResources(PDModel.getCosDoc(form)), "F2"_atom)));
        };
        const std::string before = written();
        // In this round registration starts in idle time and is interrupted; in the other, the
        // first request for the service does it in one go. Both must end with the same answers.
        if (whileIdle) {
            PrepareFontServiceForDocument(form, false);
            for (int cycle = 0; cycle < 3; ++cycle) // the rest is done on demand
                pellumo::view::runIdle();
        }
        PeluFontService& fonts = GetFontServiceForDocument(form, false);
        // Idle work that was still scheduled finds the fonts done and must change nothing.
        pellumo::view::runIdle();
        EXPECT_EQ(mapped(fonts, "He"), "Helvetica");
        EXPECT_EQ(mapped(fonts, "F4"), "Noto Sans");
        EXPECT_EQ(mapped(fonts, "F3"), "OpenSymbol");

        const xqFontInstance text = fonts.createFontInstance(xqFontInfo("Noto Sans"), tenPoints);
        EXPECT_DOUBLE_EQ(text.getCharWidth(U'A'), 6.39);
        // The form's own F4 serves the installed typeface, so no new resource is added.
        EXPECT_EQ(fonts.getFontResource(text, false).key, "F4"_atom);
        const xqFontInstance subset
            = fonts.createFontInstance(xqFontInfo(mapped(fonts, "F2").c_str()), tenPoints);
        // The subset has its own codes, and code 1 has a width of 907 thousandths of an em.
        EXPECT_DOUBLE_EQ(subset.getCharWidth(1), 9.07);
        EXPECT_EQ(fonts.getFontResource(subset, false).key, "F2"_atom);
        // Null, because this font came with the document; the installed one below has a system
        // font.
        EXPECT_FALSE(fonts.getSystemFontForInstance(subset));
        EXPECT_TRUE(fonts.getSystemFontForInstance(text));
        // F1 is a subset of it with one glyph.
        const xqFontInstance whole
            = fonts.createFontInstance(xqFontInfo("DejaVu Serif"), tenPoints);
        // One glyph can't serve a whole typeface, so a new font is made under another key. It is
        // made for scratch and not committed, which keeps the form as it was.
        EXPECT_EQ(fonts.getFontResource(whole, true).key, "DejaVuSerif"_atom);
        EXPECT_EQ(PDModel.getDocFlags(form), flags);
        EXPECT_EQ(written(), before);
    }

    const PDDoc form = openForm("reportlab.pdf");
    const std::uint32_t flags = PDModel.getDocFlags(form);
    PeluFontService& fonts = GetFontServiceForDocument(form, false);
    const xqFontInstance helvetica
        = fonts.createFontInstance(xqFontInfo(mapped(fonts, "Helv").c_str()), tenPoints);
    EXPECT_DOUBLE_EQ(helvetica.getCharWidth(U'A'), 6.67);
    // The very dictionary of the form comes back, not a copy, so writing with it adds nothing.
    EXPECT_EQ(fonts.getFontResource(helvetica, false).dictionary,
        LookupDRFont(GetZazoFormDefaultResources(PDModel.getCosDoc(form)), "Helv"_atom));
    EXPECT_EQ(PDModel.getDocFlags(form), flags);
}

TEST_F(DocumentFontsTest, KeysGetTypefacesOfTheirOwn)
{
    // No program is embedded, and "A", code 65, is 444 thousandths wide. That odd width later
    // tells whether the dictionary or an installed program was measured.
    const auto font = [](const std::string& name, const std::string& descriptor = "") {
        return "<< /Subtype /TrueType /BaseFont /" + name
            + " /Encoding /WinAnsiEncoding /FirstChar 65 /Widths [444] /FontDescriptor << "
            + descriptor + " >> >>";
    };
    // Used for two documents: addFont goes by the cosDocument of the moment.
    const auto fill = [&] {
        addFont("Second", font("DejaVuSans"));
        // A weight of 599 is still regular, while the 600 of the next font is bold.
        addFont("First", font("DejaVuSans", "/FontWeight 599"));
        // The family of the descriptor goes before the BaseFont, and the slant comes from the
        // italic angle, so "Missing" is known as "Mine Bold Italic".
        addFont("Heavy", font("Missing", "/FontFamily (Mine) /FontWeight 600 /ItalicAngle -9"));
        // The key looks like a known font name, yet the form's font decides: BaseFont
        // "Missing,Bold" gives "Missing Bold".
        addFont("Arial-BoldMT", font("Missing,Bold"));
        addFont("ABCDEF+Lost", font("DejaVuSerif"));
        addFont("MyISO-8859-2", font("DejaVuSerif"));
    };
    fill();
    // First and Second share a typeface, so one gets a number. Times-Italic, KaGo and
    // DejaVuSerifCondensed-Bold aren't keys of this form; they are known as fonts of forms or as
    // installed ones.
    for (const auto& [name, expected] : {std::pair{"First", "DejaVu Sans"},
             {"Second", "DejaVu Sans1"}, {"Heavy", "Mine Bold Italic"},
             {"Arial-BoldMT", "Missing Bold"}, {"ABCDEF+Lost", "none"}, {"MyISO-8859-2", "none"},
             {"Times-Italic", "Times Italic"}, {"KaGo", "Heisei Kaku Go"},
             {"DejaVuSerifCondensed-Bold", "DejaVu Serif Condensed Bold"}, {"Nothing", "none"}})
        EXPECT_EQ(mapped(service(), name), expected);
    // 444 thousandths at ten points: without XFA, the width in the dictionary is used.
    EXPECT_DOUBLE_EQ(instanceOf("DejaVu Sans1").getCharWidth(U'A'), 4.44);

    xqString typeface = "DejaVuSans";
    bool bold, italic;
    ASSERT_TRUE(service().resolveTypeface(typeface, bold, italic));
    // "DejaVu Sans" and "DejaVu Sans1" belong to keys of the form already, so the next number is
    // taken. The resource key still comes from the name that was asked for.
    EXPECT_EQ(typeface, "DejaVu Sans2");
    EXPECT_EQ(service().getFontResource(instanceOf("DejaVu Sans2"), true).key, "DejaVuSans"_atom);
    EXPECT_EQ(service().getFontScript("Noto Sans CJK KR", true, false), ScriptCode::korean);
    EXPECT_EQ(service().getFontScript("Nothing", false, false), -1);
    const auto metrics
        = service().getFontMetrics(CAS::Text::fromBytes("Liberation Sans").handle(), false, false);
    // The program has 2048 units an em, so the ascent is about 0.905 em. The descent, about 0.212,
    // is positive although it lies below the baseline.
    EXPECT_EQ(metrics.ascent, 1854 * fixedOne / 2048);
    EXPECT_EQ(metrics.descent, 434 * fixedOne / 2048);

    // A new document is needed to get an XFA service, as the old document keeps the service it
    // has.
    cosDocument = PDModel.getCosDoc(document = newDocument(1));
    fill();
    // With XFA the typefaces follow the keys instead of the descriptors: "Second" stays itself,
    // and "Arial-BoldMT" is Arial Bold although its BaseFont is Missing.
    EXPECT_EQ(mapped(service(true), "Second"), "Second");
    EXPECT_EQ(mapped(service(), "Arial-BoldMT"), "Arial Bold");
    EXPECT_NE(instanceOf("Second").getCharWidth(U'A'), 4.44) << "XFA measures by the program";
}

// Writes with each way that the service has of making a font, then lets other programs check the
// file, extract the text and list the fonts.
TEST_F(DocumentFontsTest, OtherProgramsReadWhatIsWrittenWithTheResources)
{
    addFont("Own", newEmbeddedFont(cosDocument, "Own", "FontFile2", smallProgram()));
    const std::vector<std::pair<const char*, const char*>> lines{{"Helvetica", "Grüße"},
        {"DejaVu Sans", "Café €5"}, {"Helvetica", "Zażółć Привет"},
        {"Helvetica", "日本語のテキスト"}, {"HY Go Thic", "안녕하세요"}, {"Nimbus Roman", "Señor"},
        {"Helvetica", "한국어"}, {"Helvetica", "简体说明"}, {"Helvetica", "ㅋㅋ"},
        {"HY Go Thic", "né"}};
    // The flag lives through the whole loop, and the exchange below flips it, so the lines take
    // turns: the first goes through scratch, the second directly into the document.
    for (bool forScratch = true; const auto& [typeface, text] : lines) {
        // The result is dropped. The typeface is resolved alone first, so that the request with
        // the text meets a service that knows it already.
        instanceOf(typeface);
        write(instanceOf(typeface, text), text, std::exchange(forScratch, !forScratch));
    }
    write(service().createFontInstance(
              xqFontInfo("Courier New"), tenPoints, FontEncodingId::macRoman),
        "déjà vu", true);
    // The fallback item is written by glyphs, which gives the DejaVuSerif-Identity-H font in the
    // list below.
    write(instanceOf("DejaVu Serif").getFontInfo()->getFallbackItem()->getFontInstance(tenPoints),
        "Ærø", false);
    // Set only before the last line, as it would make the fonts of other lines whole too.
    service().fontCreationFlag = true;
    write(instanceOf("Liberation Serif"), "whole", true);

    const std::string file = save();
    outputOf("qpdf --check " + file);
    const std::string text = outputOf("pdftotext -layout " + file + " -");
    for (const auto& [typeface, line] : lines)
        EXPECT_THAT(text, HasSubstr(line));
    EXPECT_THAT(text, ContainsRegex("déjà vu\\s+Ærø\\s+whole"));
    const std::string fonts = outputOf("pdffonts " + file);
    // The columns after the encoding say whether a font is embedded and whether it is a subset. A
    // leading \n excludes a subset prefix and \+ demands one, so Liberation Serif, made with
    // fontCreationFlag, must be "yes no".
    for (const char* expected :
        {"\nHelvetica +Type 1 +Custom +no ", "\\+DejaVuSans +TrueType +WinAnsi +yes yes",
            "\\+LiberationSans-Identity-H +CID TrueType +Identity-H +yes",
            "NotoSansCJKjp-Regular.* UniJIS-UTF16-H +no ",
            "NotoSansCJKkr-Regular.* UniKS-UTF16-H +no ",
            "\nNimbusRoman-Regular +Type 1 +WinAnsi +no ",
            "\\+LiberationMono +TrueType +MacRoman +yes",
            "\\+DejaVuSerif-Identity-H +CID TrueType +Identity-H +yes",
            "\nLiberationSerif +TrueType +WinAnsi +yes no "})
        EXPECT_THAT(fonts, ContainsRegex(expected));
}

// Covers characters outside the scripts that the service has fonts for by name, including some
// above U+FFFF. The last pair shows that null is the answer when no font has the character.
TEST_F(DocumentFontsTest, AnyInstalledFontMayServeACharacter)
{
    for (const auto& [text, family] : {std::pair{"བཀའ", "Noto Serif Tibetan"},
             {"\U0001F321", "Noto Sans Symbols2"}, {"𝐀𝑥", "Math"}, {"\U0010FFFD", "none"}}) {
        const xqFontItem* item
            = service().resolveFontForText(xqFontInfo("Helvetica"), text, false, false, "");
        EXPECT_THAT(item ? item->getTypeface().c_str() : "none", HasSubstr(family)) << text;
    }
}

// Ownership follows the found flag. A font that isn't embedded is shared by both documents, an
// embedded one for the document is kept, and one embedded for scratch belongs to the caller.
TEST_F(DocumentFontsTest, TheServiceOwnsTheGlyphFontsThatItKeeps)
{
    const xqFontInstance thai = instanceOf("Helvetica", "ก");
    const IdentityFontResource first = service().getIdentityFontResource(thai, true, false);
    const IdentityFontResource again = service().getIdentityFontResource(thai, false, false);
    EXPECT_TRUE(first.font && first.found && again.found);
    EXPECT_EQ(again.font, first.font);
    // One content font has two dictionaries, one in each document; the second is added when it is
    // first asked for.
    EXPECT_NE(Cos.getObjectDoc(first.dictionary), cosDocument);
    EXPECT_EQ(Cos.getObjectDoc(again.dictionary), cosDocument);
    const IdentityFontResource subset = service().getIdentityFontResource(thai, false, true);
    EXPECT_TRUE(subset.found && subset.isSubset);
    EXPECT_EQ(service().getIdentityFontResource(thai, false, true).font, subset.font);
    const IdentityFontResource mine = service().getIdentityFontResource(thai, true, true);
    EXPECT_FALSE(mine.found);
    // found is false, so the release is up to this test.
    PDFEditRead.releaseObject(mine.font);
    // This font may not be embedded, so no glyph font can be made.
    EXPECT_FALSE(service().getIdentityFontResource(instanceOf("Nimbus Sans"), false, true).font);
}

TEST_F(DocumentFontsTest, AFontThatCouldNotBeMadeChangesNothing)
{
    const xqFontInstance instance = instanceOf("DejaVu Sans");
    // Makes each new font fail at its last step, when much of it exists already.
    const ReplacedEntry failing(
        PDFEditWrite.finishFont, +[](ContentFont) { raiseHostError(1); });
    // Scratch is asked twice, since a failed attempt that was remembered would show only at the
    // second request.
    for (const bool forScratch : {true, true, false})
        EXPECT_TRUE(IsNull(service().getFontResource(instance, forScratch).dictionary));
    service().commitUsedFonts();
    // Not even an empty Font dictionary may be left in the form.
    EXPECT_FALSE(Cos.dictHasKey(resources(), "Font"_atom));
}

// The form's font can't be used for writing, so the installed one takes its place without its
// program, and the form's font moves to another key instead of being lost.
TEST_F(DocumentFontsTest, AProgramThatMayNotBeEditedMakesWayForTheInstalledFont)
{
    const std::string program
        = contentOf(fontFolder + "opentype/urw-base35/NimbusSans-Regular.otf");
    const CosObj font = newEmbeddedFont(cosDocument, "NimbusSans-Regular", "FontFile3", program);
    addFont("NimbusSans-Regular", font);
    const FontResource resource = service().getFontResource(instanceOf("Nimbus Sans"), true);
    EXPECT_FALSE(IsFontProgramEmbedded(resource.dictionary));
    service().commitUsedFonts();
    EXPECT_FALSE(IsFontProgramEmbedded(LookupDRFont(resources(), resource.key)));
    // Read after the commit, when the form's font is filed under its BaseFont. The two lookups
    // must differ: the font under the resource's key has no program, the one under this key has.
    const Atom moved = Cos.getNameAtom(Cos.getDictEntry(font, "BaseFont"_atom));
    EXPECT_TRUE(IsFontProgramEmbedded(LookupDRFont(resources(), moved)));
    EXPECT_EQ(mapped(service(), NameOfAtom(moved)), "Nimbus Sans");
}

// The font is first found by its family and then, in a second document, by its key.
TEST_F(DocumentFontsTest, ACompositeFontOfTheFormServesItsKeyAndFamily)
{
    const auto made = NewContentFontFromSysFont(
        FindSysFont({"DejaVuSerif"_atom}), true, true, cosDocument, true);
    PDFEditWrite.finishFont(made.get());
    const CosObj font = PDFEditRead.getFontCosObj(made.get());
    SetFontFamilyEntry(font, "Ünique");
    Cos.putDictEntry(GetFontDescriptor(font), "FontWeight"_atom, parse(cosDocument, "400"));
    addFont("C0", font);
    EXPECT_EQ(instanceOf("Ünique").getTypeface(), "DejaVu Serif");
    // The family exists only with weight 400, so a bold request gets no host font.
    EXPECT_TRUE(service().findHostFont(xqFontInfo("Ünique", true)) == nullptr);

    cosDocument = PDModel.getCosDoc(document = newDocument(1));
    // An object belongs to one document, so the font has to be copied before it can enter the
    // resources of another.
    addFont("C0", Cos.copyObject(font, cosDocument, true));
    EXPECT_TRUE(Tpx().fontDict.WasEmbedded(instanceOf("C0").getFontInfo()->getFont()));
}

TEST_F(DocumentFontsTest, ASubsetDoesNotStandInForTheInstalledFontOfItsName)
{
    const std::string threeLetters
        = outputOf("/usr/bin/python3 -m fontTools.subset --text=old --output-file=/dev/stdout "
            + fontFolder + "truetype/dejavu/DejaVuSerif.ttf");
    // The subset with the Latin 1 letters is good enough to serve the installed font under its own
    // key. The one with only "o", "l" and "d" isn't, so a new font gets the next key,
    // DejaVuSerif1.
    for (const auto& [program, key] :
        {std::pair{smallProgram(), "DejaVuSerif"}, {threeLetters, "DejaVuSerif1"}}) {
        cosDocument = PDModel.getCosDoc(document = newDocument(1));
        // Taken before the font is added, so that the instance is of the installed font and not of
        // the subset.
        const xqFontInstance installed = instanceOf("DejaVu Serif");
        addFont("DejaVuSerif", newEmbeddedFont(cosDocument, "Own", "FontFile2", program));
        // Scratch and document must agree on the key, or text measured with one would be written
        // with the other.
        for (const bool forScratch : {true, false})
            EXPECT_EQ(service().getFontResource(installed, forScratch).key, AtomOfName(key));
    }
}

TEST_F(DocumentFontsTest, OtherLettersComeFromTheInstalledFontOnceASubsetWasShaped)
{
    addFont(
        "DejaVuSerif", newEmbeddedFont(cosDocument, "DejaVuSerif", "FontFile2", smallProgram()));
    SetFontFamilyEntry(LookupDRFont(resources(), "DejaVuSerif"_atom), "DejaVu Serif");
    PeluFontService& fonts = service(true);
    const xqFontInfo request("DejaVu Serif");
    xqFontItem* subset = fonts.resolveFont(request, nullptr, "");
    ASSERT_TRUE(Tpx().fontDict.WasEmbedded(subset->getFont()));
    // Asking for the fallback first is the point: it must not keep the next request from finding
    // the installed font.
    EXPECT_TRUE(subset->getFallbackItem());
    // "ż" lies outside Latin 1, so the subset doesn't have it.
    EXPECT_EQ(
        fonts.resolveFontForText(request, "ż", false, true, "")->getTypeface(), "DejaVu Serif");
}

TEST_F(DocumentFontsTest, EachTextFindsTheSubstituteOfACompositeSubset)
{
    const auto made = NewContentFontFromSysFont(
        FindSysFont({"DejaVuSerif"_atom}), true, true, cosDocument, true);
    PDFEditWrite.finishFont(made.get());
    const CosObj font = PDFEditRead.getFontCosObj(made.get());
    // Claims that the font has only "A", for code 1, which makes it too small to serve the
    // typeface.
    Cos.putDictEntry(font, "ToUnicode"_atom,
        pellumo::cos::streamOf(cosDocument, "1 beginbfchar <0001> <0041> endbfchar"));
    addFont("DejaVuSerif", font);
    // The first round makes the substitute; the others must find it again instead of adding a
    // DejaVuSerif2.
    for (int text = 0; text < 3; ++text) {
        // Set anew in each round, as resolveTypeface overwrites it.
        xqString typeface = "DejaVuSerif";
        bool bold = false, italic = false;
        ASSERT_TRUE(service().resolveTypeface(typeface, bold, italic));
        EXPECT_EQ(service().getFontResource(instanceOf(typeface.c_str()), false).key,
            "DejaVuSerif1"_atom);
    }
}

TEST_F(DocumentFontsTest, DeviceFontsBringTheirMeasures)
{
    const auto points = [](double value) { return xqMeasurement::of(value, MeasureUnit::point); };
    XFAFontSettings settings;
    for (const char* typeface : {"Times", "itc zapf dingbats", "Arial"})
        settings.device.fonts.push_back(
            {xqFontInfo(typeface, *typeface == 'T'), XFACharEncoding::none, points(900),
                points(250), points(1150), "65:333", XFACharEncoding::UCS_2});
    // Made directly and not through the registry, since the settings go to the constructor.
    PeluFontService fonts(cosDocument, settings, false, false);
    EXPECT_TRUE(fonts.hasFlag(xqFontService::embedByDefault)) << "without a configuration";

    const xqFontInstance times = fonts.createFontInstance(xqFontInfo("Times", true), tenPoints);
    // 900 thousandths of an em at ten points are 9 points, counted in thousandths of a point.
    EXPECT_EQ(times.getAscent().getValue(), 9000);
    EXPECT_EQ(times.getLineGap().getValue(), 1500);
    // "65:333" gives code 65, "A", a width of 333 thousandths, so 3.33 at ten points.
    EXPECT_DOUBLE_EQ(times.getCharWidth(U'A'), 3.33);
    const FontResource resource = fonts.getFontResource(times, false);
    EXPECT_EQ(resource.key, "TiBo"_atom);
    EXPECT_THAT(pellumo::cos::text(resource.dictionary), HasSubstr("WinAnsiEncoding"));
    // The name is found whatever its case, but this font doesn't take over the ascent of 0.9 from
    // the settings.
    EXPECT_NE(fonts.exactLookup(xqFontInfo("ITC Zapf Dingbats"), nullptr)->getAscent(), 0.9);
    // Arial is neither a standard nor a CJK font of PDF forms, so its device font isn't
    // registered.
    EXPECT_FALSE(fonts.exactLookup(xqFontInfo("Arial"), nullptr));
}

TEST_F(DocumentFontsTest, AFormThatIsOnlyRenderedKeepsProgramsThatMayBePrinted)
{
    addFont("F1",
        newEmbeddedFont(cosDocument, "NimbusSans-Regular", "FontFile3",
            contentOf(fontFolder + "opentype/urw-base35/NimbusSans-Regular.otf")));
    for (const bool needsRendering : {false, true}) {
        // "/true" is a name and not a boolean, so in the first round the form doesn't count as one
        // that is only rendered. The entry has to be there before the service is made.
        Cos.putDictEntry(Cos.getDocRoot(cosDocument), "NeedsRendering"_atom,
            parse(cosDocument, needsRendering ? "true" : "/true"));
        PeluFontService fonts(cosDocument, true, false, false);
        const xqFontItem* item = fonts.resolveFont(xqFontInfo("Nimbus Sans"), nullptr, "");
        EXPECT_EQ(Tpx().fontDict.WasEmbedded(item->getFont()), needsRendering);
    }
}

TEST_F(DocumentFontsTest, AGlyphFontServesOnlyItsOwnProgram)
{
    addFont("Own", newEmbeddedFont(cosDocument, "Own", "FontFile2", smallProgram()));
    // Differs from the installed "DejaVu Serif" only by the blank, so the two could easily be
    // taken for each other.
    SetFontFamilyEntry(LookupDRFont(resources(), "Own"_atom), "DejaVuSerif");
    const auto glyphFont = [&](const char* typeface) {
        const xqFontItem& own = *instanceOf(typeface).getFontInfo();
        // A new item with the same program but Unicode encoding. It ends with the lambda, while
        // the returned font lives on, as the service keeps it.
        xqFontItem item(
            own, &service(), own.getFont(), FontEncodingId::utf16, EmbedMode::whole, false, true);
        return service().getIdentityFontResource(item.getFontInstance(tenPoints), true, false).font;
    };
    const ContentFont subset = glyphFont("DejaVuSerif");
    // Asking in the order subset, installed, subset shows that the second font neither reuses nor
    // replaces the first.
    EXPECT_NE(glyphFont("DejaVu Serif"), subset);
    EXPECT_EQ(glyphFont("DejaVuSerif"), subset);
}

TEST_F(DocumentFontsTest, LettersThatAProgramCannotDrawComeFromAnotherFont)
{
    // "A" is emptied, as some programs cut their subsets, and "B" is damaged.
    const std::string bareCFF = outputOf(R"py(/usr/bin/python3 -c "import sys, fontTools.ttLib as t
font = t.TTFont(sys.argv[1], recalcBBoxes=False)
glyphs = font['CFF '].cff[0].CharStrings
glyphs['A'].setBytecode(b'\x0e')
glyphs['B'].setBytecode(b'\x1c\x7f\xff\x0a')
sys.stdout.buffer.write(font['CFF '].compile(font))" )py"
        + fontFolder + "opentype/urw-base35/NimbusSans-Bold.otf");
    addFont("Own", newEmbeddedFont(cosDocument, "Own", "FontFile3", bareCFF));
    SetFontFamilyEntry(LookupDRFont(resources(), "Own"_atom), "Own");
    // Makes the service an XFA one; the plain service() calls below then get this same one.
    service(true);
    const auto instance = [&](const char* text) {
        return service()
            .resolveFontForText(xqFontInfo("Own", true), text, false, false, "")
            ->getFontInstance(tenPoints);
    };
    // "A" and "B" are in the program by name, but one draws nothing and the other can't be drawn,
    // so each comes from another font. "C D" shows that the undamaged letters, and the blank,
    // still come from Own.
    EXPECT_EQ(instance("A").getTypeface(), "Liberation Sans");
    EXPECT_EQ(instance("B").getTypeface(), "Liberation Sans");
    const xqFontInstance own = instance("C D");
    ASSERT_EQ(own.getTypeface(), "Own");

    write(own.getFontInfo()->getFallbackItem()->getFontInstance(tenPoints), "Łódź", false);
    Cos.removeDictEntry(resources(), "Font"_atom); // poppler would complain of the damaged one
    // Error output is mixed in, so a complaint that poppler prints before the text makes this fail
    // too.
    EXPECT_THAT(outputOf("pdftotext " + save() + " - 2>&1"), ::testing::StartsWith("Łódź"));
}

TEST_F(DocumentFontsTest, OneProgramUnderManyKeysDoesNotFillTheMemory)
{
    const std::string program = smallProgram();
    const CosObj font = newEmbeddedFont(cosDocument, "Own", "FontFile2", program);
    SetFontFamilyEntry(font, "Own");
    {
        std::size_t& held = pellumo::fonts::EngineFont::embeddedBytes;
        // Leaves room for exactly one more program under the limit of 512 MiB. The sum may not
        // exceed that limit beforehand, as the difference is unsigned.
        const std::size_t others = (512 << 20) - held - program.size();
        held += others;
        TpxRef last = EngineFontOfDictionary(font);
        // The first font takes up the remaining room and is held by last, so a second one is
        // refused.
        EXPECT_TRUE(last && !EngineFontOfDictionary(font));
        // Letting go of the font gives its bytes back, and the next request succeeds.
        last = {};
        EXPECT_TRUE(EngineFontOfDictionary(font));
        // The counter is shared by the whole process and must be restored for later tests.
        held -= others;
    }

    // Each stream claims 100 MiB, so that the limit for copied programs is reached with small
    // ones.
    const ReplacedEntry large(
        Cos.getStreamLength, +[](CosObj) -> std::int64_t { return 100 << 20; });
    for (const char* key : {"K0", "K1", "K2"})
        addFont(key, Cos.copyObject(font, cosDocument, false));
    // K1 has a number, so another key already holds "Own". Two programs were thus accepted, and
    // K0, the third, is left without a typeface.
    EXPECT_EQ(mapped(service(), "K1"), "Own1");
    EXPECT_EQ(mapped(service(), "K0"), "none");
}

TEST_F(DocumentFontsTest, CJKTextIsDrawnAsWideAsItWasMeasured)
{
    for (const auto& [typeface, text] : {std::pair{"Heisei Min", "ｱｶﾞﾝｦﾟ日本a"},
             {"HY Go Thic", "가힝갂힣똠伽詰a"}, {"Noto Sans CJK SC", "简体a"}}) {
        const xqFontInstance instance = instanceOf(typeface);
        write(instance, text, false);
        double measured = 0;
        // Measured at ten points but written at 18, hence the factor 1.8.
        for (const char32_t character : UTF8ToUCS4(text))
            measured += instance.getCharWidth(character) * 1.8;
        // The texts have no blanks, so each is one word, and the last word on the page is the line
        // just written. Its right edge less the left margin of 20 is the drawn width.
        const std::string right = outputOf("pdftotext -bbox " + save()
            + " - | grep '<word' | tail -1 | sed -E 's/.*xMax=.([0-9.]+).*/\\1/'");
        EXPECT_NEAR(std::stod(right) - 20, measured, 0.01) << text;
    }
}

TEST_F(DocumentFontsTest, ADamagedFontCostsThatFontAlone)
{
    const std::string program = smallProgram();
    std::vector<std::string> keys;
    const auto add = [&](auto font) {
        // The number is taken before the key is added, so the first key is K0. It takes either a
        // finished object or the text of one.
        addFont(keys.emplace_back("K" + std::to_string(keys.size())).c_str(), font);
    };
    addFont("Good", newEmbeddedFont(cosDocument, "Good", "FontFile2", program));
    SetFontFamilyEntry(LookupDRFont(resources(), "Good"_atom), "Good");
    for (const char* mistyped : {"7", "[/Font]", "<< >>", "<< /Subtype /Type3 >>",
             "<< /Subtype /Type0 /DescendantFonts 3 >>",
             "<< /Subtype /Type1 /BaseFont (x) /Encoding 1 /FontDescriptor /x >>",
             "<< /Subtype /Type1 /BaseFont /X /Widths [/a 1e9 -99999] /FirstChar -2147483648 >>",
             "<< /Subtype /TrueType /BaseFont /X /FontDescriptor << /FontFile2 (x) /FontFamily 1 "
             ">> >>"})
        add(std::string_view(mistyped));
    // Has its default seed, so each run damages the same bytes and a failure can be repeated.
    std::minstd_rand random;
    for (std::size_t i = 0; i < 60; ++i) {
        // Every third program is also cut short: the first is empty, number 30 keeps half. The
        // others keep their length.
        std::string damaged = program.substr(0, i % 3 ? program.size() : program.size() * i / 60);
        // Odd numbers are hit within the first 400 bytes, where the table directory is, even ones
        // anywhere. An empty program is skipped, as the remainder by its size of 0 would be
        // undefined.
        for (int flip = 0; flip < 8 && !damaged.empty(); ++flip)
            damaged[random() % std::min<std::size_t>(damaged.size(), i % 2 ? 400 : 1 << 20)]
                = static_cast<char>(random());
        add(newEmbeddedFont(cosDocument, "Bad", "FontFile2", damaged));
    }

    // The good font must keep its width although the damaged ones are registered with it.
    EXPECT_DOUBLE_EQ(instanceOf("Good").getCharWidth(U'B'), 5.02);
    for (const std::string& key : keys) {
        // May be "none" for a font that wasn't registered. That is then looked up like a typeface
        // that isn't installed, and must still lead to a font with both letters.
        const std::string typeface = mapped(service(), key.c_str());
        const xqFontInstance instance = instanceOf(typeface.c_str(), "Ał");
        EXPECT_TRUE(instance.getGlyphID(U'A') && instance.getGlyphID(U'ł')) << key;
    }
}

TEST_F(DocumentFontsTest, AServiceEndsWithItsDocument)
{
    // The second round starts after the services of the first have ended, so anything they left
    // behind would show.
    for (int round = 0; round < 2; ++round) {
        const PDDoc idle = CoreTool.newScratchDoc(), used = CoreTool.newScratchDoc();
        PrepareFontServiceForDocument(idle, false);
        PeluFontService& fonts = GetFontServiceForCosDoc(PDModel.getCosDoc(used), false);
        // The same service comes back by either kind of document and in spite of the other flag.
        EXPECT_EQ(&fonts, &GetFontServiceForDocument(used, true));
        const xqFontInstance instance = fonts.createFontInstance(xqFontInfo("Times"), tenPoints);
        PDModel.closeDoc(idle);
        // The first document closed while its fonts were still waiting to be registered, so idle
        // work must no longer reach its service.
        pellumo::view::runIdle();
        EXPECT_TRUE(HasFontServiceForDocument(used));
        PDModel.closeDoc(used);
        EXPECT_FALSE(HasFontServiceForDocument(idle) || HasFontServiceForDocument(used));
        // An instance may outlive its service; it then reports -1 instead of a width.
        EXPECT_EQ(instance.getCharWidth(U'a'), -1);
    }
}

}
