/*
 * Tests the fonts of forms from their names to what is seen on the page. The first two tests write
 * text, save the document and read it back with pdftotext and as a picture, so an error in codes,
 * widths or embedded programs shows up outside the code that made it. The others look at the
 * dictionaries that are written, at the tables of names and at the rules for embedding, and some
 * replace parts of the host or of the user for that. What they change there has to be put back
 * before the next test runs.
 */
#include "forms/fields/appearance/fonts/form_fonts.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/font_embed_alert.h"
#include "forms/fields/appearance/fonts/font_families.h"
#include "forms/fields/appearance/fonts/font_metrics.h"
#include "forms/fields/appearance/fonts/script_support.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/appearance/text/text_measuring.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "pellumo/ui/dialogs.h"

#include <cstdio>
#include <gmock/gmock.h>
#include <hb.h>
#include <tuple>

namespace {

using ::testing::HasSubstr;
using ::testing::Not;
using ::testing::StartsWith;

std::string_view textOf(Atom name)
{
    // The host may return null for an atom, from which a string_view can't be made.
    const char* text = Core.getAtomString(name);
    return text ? text : "none";
}

Atom atom(const char* name)
{
    return Core.atomFromString(name);
}

// Goes by way of a host text, which can read UTF-8, and ends in UTF-16 whatever form that gives at
// first.
FormString unicode(const char* utf8)
{
    CAS::Text text;
    text.setFromUTF8(utf8);
    FormString string = FormString::fromText(text.handle());
    string.convertTo(FormString::utf16);
    return string;
}

class FormFontsTest : public AppearanceTest {
protected:
    std::string written(CosObj object) { return pellumo::cos::text(object); }

    CosObj entry(CosObj dictionary, std::initializer_list<const char*> path)
    {
        // A key that is missing on the way leads to a null object, which the comparison at the end
        // then shows.
        for (const char* key : path)
            dictionary = Cos.getDictEntry(dictionary, atom(key));
        return dictionary;
    }

    // The fonts that a test adds go in here, into the form of the document that is saved.
    CosObj resources = GetZazoFormDefaultResources(cosDocument);
};

// What another program finds in the file.
std::string textIn(const std::string& pdfFile)
{
    std::string text;
    // The dash sends the text to the pipe instead of a file, and the layout option keeps the words
    // of a line together.
    std::FILE* output = popen(("pdftotext -layout '" + pdfFile + "' -").c_str(), "r");
    // Reads until a piece is empty, so output longer than the buffer arrives whole.
    for (char piece[4096]; const std::size_t count = std::fread(piece, 1, sizeof piece, output);)
        text.append(piece, count);
    pclose(output);
    return text;
}

// The part of a name before the plus sign is the code page in which the text is written, the part
// after it the installed font. The sample lines have letters that differ between these pages.
TEST_F(FormFontsTest, OtherProgramsShowAndFindTextInTheCodesOfAWindowsCodePage)
{
    const std::tuple<const char*, const char*> lines[] = {
        {"Helv", "Plain café €"},
        {"WinCP1250+DejaVuSans", "Árvíztűrő fúrógép, żółć, đ"},
        {"WinCP1250+NimbusRoman-Regular", "Árvíztűrő fúrógép, żółć, đ"},
        {"WinCP1251+DejaVuSans", "Съешь ещё этих булок №5"},
        {"WinCP1252+DejaVuSerif", "Das naïve Œuvre · 5 µm"},
        {"WinCP1253+DejaVuSerif", "Ξεσκεπάζω ΔΩμ ψυχοφθόρα ΰ"},
        {"WinCP1253+DejaVuSansMono", "Λόγος"},
    };
    // Lines go down by 25 from 370, so the seventh is at 220. Each is 24 high and doesn't touch
    // the next, so the ink can be measured line by line.
    int bottom = 370;
    for (const auto& [fontName, text] : lines) {
        const Atom name = atom(fontName);
        const CosObj font = GetOrAddDRFont(resources, name);
        // What was added must be found again as the same object, not as a copy.
        ASSERT_EQ(LookupDRFont(resources, name), font) << fontName;
        ContentWriter writer;
        writer.setBBox(rectOf(0, 0, 380, 24));
        writer.beginText();
        writer.setFont(name, fixedFromInt(16));
        // The form gets the font under the same name as the one in the content, or that name would
        // lead nowhere.
        writer.addFont(name, Atom::none, font);
        writer.moveText(0, fixedFromInt(6));
        writer.showText(unicode(text), PDModel.fontFromCosObj(font));
        writer.endText();
        show(writer.makeFormXObject(cosDocument, 0), rectOf(10, bottom, 380, 24));
        bottom -= 25;
    }
    // Both checks read the saved file, so they can't see anything that is just in memory.
    const std::string file = save();
    const std::string found = textIn(file);
    const PagePicture page{file};
    bottom = 370;
    for (const auto& [fontName, text] : lines) {
        EXPECT_THAT(found, HasSubstr(text)) << fontName;
        // The widths of the dictionary are those of the glyphs.
        const PDFont font = PDModel.fontFromCosObj(LookupDRFont(resources, atom(fontName)));
        // The measured width is for a size of one and in fixed numbers: a result of 2 times
        // fixedOne is 32 points at size 16.
        const double width = 16. * MeasureTextWidth(unicode(text), font, true) / fixedOne;
        const PagePicture::Box ink = page.inkIn({0, double(bottom), 400, bottom + 24.});
        // Text begins at 10, where the form is placed. Widths that didn't fit the glyphs would add
        // up over the line and move its right end by more than the 2 points allowed.
        EXPECT_NEAR(ink.right, 10 + width, 2) << fontName;
        bottom -= 25;
    }
}

// Shapes a line of text and shows its glyphs, as the text services do.
std::string shapeLine(ContentFont font, const char* file, unsigned index, const char* text)
{
    hb_blob_t* blob = hb_blob_create_from_file(file);
    hb_face_t* face = hb_face_create(blob, index);
    hb_font_t* shaper = hb_font_create(face);
    hb_buffer_t* buffer = hb_buffer_create();
    const std::u16string units = unicode(text).units();
    // The sample texts have no character that takes two units, so each unit can be widened to a
    // whole character.
    const std::u32string characters{units.begin(), units.end()};
    hb_buffer_add_codepoints(buffer, reinterpret_cast<const hb_codepoint_t*>(characters.data()),
        static_cast<int>(characters.size()), 0, -1);
    // Sets script and direction from the text, without which Arabic and Hebrew wouldn't be shaped
    // from right to left.
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(shaper, buffer, nullptr, 0);

    std::string codes;
    std::vector<ShownGlyph> glyphs;
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    for (unsigned i = 0; i < count; ++i) {
        // After shaping, this field has the number of a glyph and no longer a character.
        const auto glyph = static_cast<std::uint16_t>(infos[i].codepoint);
        codes.append({static_cast<char>(glyph >> 8), static_cast<char>(glyph)});
        // The cluster is the index of the character from which the glyph came, by which the host
        // can tell what text the glyph stands for.
        glyphs.push_back({glyph, static_cast<std::int32_t>(infos[i].cluster), 1});
    }
    // The spans are given back at once, as the content written here has none of them.
    PDFEditWrite.releaseActualTextSpans(PDFEditWrite.getActualTextSpans(
        font, glyphs.data(), static_cast<std::int32_t>(count), characters.data()));
    hb_buffer_destroy(buffer);
    hb_font_destroy(shaper);
    hb_face_destroy(face);
    hb_blob_destroy(blob);
    return codes;
}

TEST_F(FormFontsTest, OtherProgramsShowAndFindShapedTextInEmbeddedFonts)
{
    constexpr auto cjk = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";
    constexpr auto arabic = "/usr/share/fonts/truetype/noto/NotoNaskhArabic-Regular.ttf";
    constexpr auto hebrew = "/usr/share/fonts/truetype/noto/NotoSansHebrew-Regular.ttf";
    // The three CJK fonts are in one file and differ by their index; the shaper must open the same
    // one that the host finds by name, or the glyph numbers wouldn't fit.
    const std::tuple<const char*, const char*, unsigned, const char*> lines[] = {
        {"NotoSansCJKjp-Regular", cjk, 0, "日本語のテキスト"},
        {"NotoSansCJKkr-Regular", cjk, 1, "한국어 글자"},
        {"NotoSansCJKsc-Regular", cjk, 2, "简体中文的文字"},
        {"NotoNaskhArabic-Regular", arabic, 0, "السلام عليكم"},
        {"NotoSansHebrew-Regular", hebrew, 0, "שלום עולם"},
    };
    int bottom = 370;
    for (const auto& [fontName, fontFile, index, text] : lines) {
        // The content font is new for each line, and it has to live until its form is made.
        const auto font = NewContentFontFromSysFont(
            FindSysFont({atom(fontName)}), true, true, cosDocument, true);
        ASSERT_TRUE(font) << fontName;
        ContentWriter writer;
        writer.setBBox(rectOf(0, 0, 380, 24));
        writer.beginText();
        // Each form has fonts of its own, so one name can serve for all lines.
        writer.setFont("F0"_atom, fixedFromInt(16));
        writer.addFont("F0"_atom, Atom::none, PDFEditRead.getFontCosObj(font.get()));
        writer.moveText(0, fixedFromInt(6));
        writer.showTextBytes(shapeLine(font.get(), fontFile, index, text));
        writer.endText();
        // Comes after the shaping, when the glyphs that the line uses are known to the font.
        PDFEditWrite.finishFont(font.get());
        show(writer.makeFormXObject(cosDocument, 0), rectOf(10, bottom, 380, 24));
        bottom -= 25;
    }
    const std::string file = save();
    // A whole CJK font is far larger than this, so the limit holds only if just parts of the fonts
    // are embedded.
    EXPECT_LT(std::filesystem::file_size(file), 100'000u);
    const std::string found = textIn(file);
    const PagePicture page{file};
    bottom = 370;
    for (const auto& [fontName, fontFile, index, text] : lines) {
        EXPECT_THAT(found, HasSubstr(text));
        // The line begins at 10, so this asks for some 50 points of ink. It shows that glyphs are
        // drawn at all, not that their widths are right.
        EXPECT_GT(page.inkIn({0, double(bottom), 400, bottom + 24.}).right, 60) << fontName;
        bottom -= 25;
    }
}

TEST_F(FormFontsTest, StandardFontsShareTheirEncoding)
{
    const CosObj helvetica = GetOrAddDRFont(resources, "Helv"_atom);
    EXPECT_EQ(GetOrAddDRFont(resources, "Helv"_atom), helvetica);
    EXPECT_TRUE(Cos.isIndirect(helvetica));
    // The encoding is kept once in the resources, and the fonts for text refer to that object
    // instead of having their own.
    const CosObj encoding = entry(resources, {"Encoding", "PDFDocEncoding"});
    EXPECT_THAT(written(encoding), StartsWith("<</Type /Encoding/Differences [24 /breve"));
    EXPECT_EQ(entry(helvetica, {"Encoding"}), encoding);
    EXPECT_EQ(entry(GetOrAddDRFont(resources, "TiBo"_atom), {"Encoding"}), encoding);
    // A font of signs has an encoding built in, so its dictionary names none.
    EXPECT_EQ(written(GetOrAddDRFont(resources, "ZaDb"_atom)),
        "<</Type /Font/Name /ZaDb/BaseFont /ZapfDingbats/Subtype /Type1>>");
    // An unknown name gives a null object, and isn't an error.
    EXPECT_TRUE(IsNull(GetOrAddDRFont(resources, "No Such Font"_atom)));
}

TEST_F(FormFontsTest, CJKFontsAreNamedAndMeasured)
{
    const CosObj gothic = GetOrAddDRFont(resources, "KaGo"_atom);
    EXPECT_THAT(written(gothic),
        StartsWith("<</Type /Font/Name /KaGo/BaseFont /HeiseiKakuGo-W5-UniJIS-UCS2-H"
                   "/Subtype /Type0/Encoding /UniJIS-UTF16-H/DescendantFonts"));
    const CosObj descendant = Cos.getArrayItem(entry(gothic, {"DescendantFonts"}), 0);
    // The widths come in two forms, in thousandths of the size: 1 2 278 gives the glyphs 1 to 2
    // the width 278, and 3 [355] lists them one by one.
    EXPECT_THAT(written(entry(descendant, {"W"})), StartsWith("[1 2 278 3 [355] 4 5 556 6 [889]"));
    EXPECT_EQ(written(entry(descendant, {"CIDSystemInfo"})),
        "<</Registry (Adobe)/Ordering (Japan1)/Supplement 2>>");
    const PDFont font = PDModel.fontFromCosObj(gothic);
    // The Japanese sign is as wide as the size, 1.0, and the letter adds 0.667.
    EXPECT_NEAR(MeasureTextWidth(unicode("A日"), font, true), 1.667 * fixedOne, 64);

    const CosObj hei
        = Cos.getArrayItem(entry(GetOrAddDRFont(resources, "MHei"_atom), {"DescendantFonts"}), 0);
    EXPECT_EQ(written(entry(hei, {"BaseFont"})), "/MHei-Medium");
    EXPECT_EQ(written(entry(hei, {"FontDescriptor", "Style"})), "<<>>");

    // Whatever signs it has, its lines are no higher than those of others.
    Cos.putDictEntry(entry(resources, {"Font"}), "Large"_atom,
        parse(cosDocument,
            "<< /Type /Font /Subtype /Type0 /BaseFont /X /Encoding /Identity-H /DescendantFonts [<<"
            " /Type /Font /Subtype /CIDFontType2 /BaseFont /X /FontDescriptor << /FontName /X"
            " /Flags 32 /FontBBox [-1002 -1048 2928 1808] /Descent -288 >> >>] >>"));
    // The box of this font is 1808 + 1048 = 2856 thousandths high. Lines by that measure would be
    // nearly three times as high as the size of the text.
    EXPECT_EQ(GetLineMetrics(cosDocument, "Large"_atom, fixedOne).height,
        GetLineMetrics(cosDocument, "MHei"_atom, fixedOne).height);
}

TEST_F(FormFontsTest, ToUnicodeMapsAreWrittenOncePerCodePage)
{
    const CosObj map = GetOrAddDRToUnicode(resources, "WinCP1252"_atom);
    // The second request returns the first map, so several fonts with one code page share it.
    EXPECT_EQ(GetOrAddDRToUnicode(resources, "WinCP1252"_atom), map);
    const std::string text = ReadStreamData(map);
    // The first range ends at 80 because the code page has no character at 81.
    EXPECT_THAT(text, HasSubstr("\n6 begincodespacerange\n<20> <80>\n"));
    // The ASCII characters have the numbers of their codes, so one range covers all 95 of them.
    EXPECT_THAT(text, HasSubstr("\n\n29 beginbfrange\n<20> <7E> <0020>\n"));
    // From B8 on the codes are again those of Unicode, and the last range covers 72 of them.
    EXPECT_THAT(text, HasSubstr("\n<B8> <FF> <00B8>\nendbfrange\nendcmap\n"));
    // No map is made for these two, and the answer is a null object.
    for (const Atom name : {"PDFDocEncoding"_atom, "WinCP1254"_atom})
        EXPECT_TRUE(IsNull(GetOrAddDRToUnicode(resources, name)));
}

TEST_F(FormFontsTest, FontsAreKnownByShortNamesFamiliesAndTheirOwn)
{
    // A short name maps to itself, so callers needn't know which kind of name they have.
    EXPECT_EQ(MapFontNameAlias("Helvetica"_atom), "Helv"_atom);
    EXPECT_EQ(MapFontNameAlias("Helv"_atom), "Helv"_atom);
    EXPECT_EQ(MapFontAliasToBaseName("TiBI"_atom), "Times-BoldItalic"_atom);
    // A name that isn't in the table comes back unchanged.
    EXPECT_EQ(MapFontAliasToBaseName("Arial"_atom), "Arial"_atom);
    // The index just behind the last entry gives none, so a loop may also end there.
    EXPECT_EQ(GetFontAliasAt(GetFontAliasCount()), Atom::none);
    EXPECT_STREQ(GetFontAliasLanguage("HySm"_atom), "KOR");
    EXPECT_EQ(GetFontAliasLanguage("Arial"_atom), nullptr);
    CAS::Text name;
    EXPECT_TRUE(GetFontAliasDisplayName("HeBO"_atom, name.handle()));
    EXPECT_EQ(name.utf8(), "Helvetica Bold Oblique");
    // Fonts are known by their PostScript names; the full name with spaces isn't one.
    for (const auto& [font, isKnown] : {std::pair{"Times-Roman", true}, {"KaMi", true},
             {"DejaVuSans-Bold", true}, {"DejaVu Sans Bold", false}})
        EXPECT_EQ(IsKnownFontName(atom(font)), isKnown) << font;

    // The style is chosen by the two flags, bold and then italic. Symbol has no bold form, and
    // Times-Roman is the name of a font and not of a family, so neither gives a short name.
    EXPECT_EQ(FontAliasForFamily("Times"_atom, true, false), "TiBo"_atom);
    EXPECT_EQ(FontAliasForFamily("Heisei Min"_atom, false, false), "KaMi"_atom);
    EXPECT_EQ(FontAliasForFamily("Symbol"_atom, true, false), Atom::none);
    EXPECT_EQ(FontAliasForFamily("Times-Roman"_atom, false, false), Atom::none);
    const FontFamily courier = FamilyForFontAlias("CoBO"_atom);
    EXPECT_EQ(textOf(courier.name), "Courier");
    EXPECT_TRUE(courier.bold && courier.italic);
    EXPECT_EQ(FamilyForFontAlias("Arial"_atom).name, Atom::none);
}

// Puts another routine behind an entry of the host.
template <class Table, class Entry> class Replaced {
public:
    Replaced(const Entry&, typename Entry::Routine routine)
        : before_{Table::routines[Entry::number]}
    {
        // The table keeps its routines without their types, so the typed one has to be cast.
        Table::routines[Entry::number] = reinterpret_cast<TableRoutine>(routine);
    }
    // Runs however the test ends, so that later tests find the host's own routine again.
    ~Replaced() { Table::routines[Entry::number] = before_; }
    // A copy would put the old routine back while the other object still counts on the new one.
    Replaced(const Replaced&) = delete;
    Replaced& operator=(const Replaced&) = delete;

private:
    TableRoutine before_;
};

TEST_F(FormFontsTest, ScriptsNeedTheirResources)
{
    for (const std::int32_t script : {-1, 0, 1, 2, 3, 6, 25})
        EXPECT_TRUE(IsScriptSupportInstalled(script)) << script;
    // The table is built when it is first used and then kept. Releasing it makes sure that the
    // count is of one built with the resources there.
    ReleaseFontAliasTable();
    EXPECT_EQ(GetFontAliasCount(), 21);

    using GetFolder = std::remove_cvref_t<decltype(PeluView.getFolderPath)>;
    // The host now fails to name its folders, as if the resources weren't installed.
    const Replaced<PeluViewTable, GetFolder> noFolder{PeluView.getFolderPath,
        [](std::int32_t, std::int32_t, bool, FileSystem*, Path*) -> std::int32_t { return 1; }};
    for (const auto& [script, isSupported] : {std::pair{0, true}, {1, false}, {25, false}})
        EXPECT_EQ(IsScriptSupportInstalled(script), isSupported) << script;
    // The failure code of the folder routine, 1, isn't what comes out for a script that isn't
    // supported.
    EXPECT_NE(tryHost([] { IsScriptSupportInstalled(5); }), 1);
    // Without this the table of 21 from above would still be there.
    ReleaseFontAliasTable();
    // The seven names missing now include KaGo, which therefore maps to itself, although its long
    // name still leads to the short one.
    EXPECT_EQ(GetFontAliasCount(), 14);
    EXPECT_EQ(MapFontAliasToBaseName("KaGo"_atom), "KaGo"_atom);
    EXPECT_EQ(MapBaseFontToStdAlias("HeiseiKakuGo-W5-UniJIS-UCS2-H"_atom), "KaGo"_atom);
    // The next use comes after the folder routine is back, and so builds the full table.
    ReleaseFontAliasTable();
}

TEST_F(FormFontsTest, LicencesDecideWhatIsEmbedded)
{
    const SysFont free = FindSysFont({"DejaVuSans"_atom});
    const SysFont forViewing = FindSysFont({"NimbusSans-Regular"_atom});
    EXPECT_TRUE(CanEmbedSysFont(free, EmbeddingUse::editing));
    EXPECT_TRUE(CanEmbedSysFont(forViewing, EmbeddingUse::viewing));
    EXPECT_FALSE(CanEmbedSysFont(forViewing, EmbeddingUse::editing));
    // The search by name returns the font for editing all the same; making an embedded font from
    // it is what fails.
    EXPECT_EQ(FindEmbeddableSysFont("NimbusSans-Regular"_atom, EmbeddingUse::editing), forViewing);
    EXPECT_FALSE(NewContentFontFromSysFont(forViewing, true, true, nullptr, true));

    std::vector<std::string> alerts;
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        alerts.push_back(alert.message);
        return pellumo::ui::AlertAnswer{1, true};
    };
    // Three calls bring one alert in all, so repeating the call for the same font must stay
    // silent.
    for (const SysFont font : {free, forViewing, forViewing})
        ShowFontEmbedAlert(font, nullptr);
    EXPECT_THAT(alerts, ::testing::ElementsAre(StartsWith("The font may not be embedded.")));
    // The answer refers to the local list of alerts, so it mustn't outlive this test.
    pellumo::ui::person() = {};
}

TEST_F(FormFontsTest, FamiliesAreCompletedWithoutChangingTheDocument)
{
    const CosObj font = parse(cosDocument,
        "<< /Subtype /Type0 /BaseFont /X /DescendantFonts [<< /FontDescriptor"
        " << /FontName /Verdana-Bold >> >>] >>");
    const CosObj embedded = parse(cosDocument,
        "<< /Subtype /TrueType /BaseFont /Verdana-Bold /FontDescriptor << /Flags 32 >> >>");
    // Building the fonts may have marked the document as modified, so the mark is cleared before
    // the call that mustn't set it.
    PDModel.clearDocFlags(document, docModified);
    EXPECT_EQ(textOf(GetFontFamilyAtom(embedded)), "Verdana");
    EXPECT_EQ(PDModel.getDocFlags(document) & docModified, 0u);
    // The family is worked out from the name and then written into the descriptor: Verdana-Bold
    // gives Verdana and, for bold, the weight 700.
    EXPECT_EQ(written(entry(embedded, {"FontDescriptor"})),
        "<</Flags 32/FontFamily (Verdana)/FontStretch /Normal/FontWeight 700>>");
    // For a composite font the name in its own dictionary counts, not the one in the descriptor of
    // its descendant.
    EXPECT_EQ(textOf(GetFontFamilyAtom(font)), "X");
    EXPECT_EQ(GetFontFamilyAtom(parse(cosDocument, "[1]")), Atom::none);
}

TEST_F(FormFontsTest, EmbeddedFontsMoveOutOfTheWayOfNewText)
{
    // A string stands in for the font program here, which is enough for the font to count as
    // embedded.
    const CosObj old = parse(cosDocument,
        "<< /Type /Font /Subtype /TrueType /Name /Helv /BaseFont /ABCDEF+Old"
        " /FontDescriptor << /FontName /ABCDEF+Old /FontFile2 (program) >> >>");
    Cos.putDictEntry(GetOrCreateDictEntry(resources, "Font"_atom), "Helv"_atom, old);
    Cos.putDictEntry(GetFormDict(cosDocument), "DA"_atom, parse(cosDocument, "(/Helv 0 Tf 0 g)"));
    // The annotations cover the cases of a default appearance: one that uses the font, one with
    // another font, none at all, and one outside the form fields.
    const PDPage page = PDModel.acquirePage(document, 0);
    const auto addAnnot = [&](Atom type, const char* appearance) {
        const PDAnnot annotation = PDModel.createPageAnnot(page, -2, type, rectOf(0, 0, 9, 9));
        const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
        // Without an appearance the entry is left out, so the search also meets an annotation that
        // has none.
        if (appearance)
            Cos.putDictEntry(dictionary, "DA"_atom, parse(cosDocument, appearance));
        Cos.putDictEntry(dictionary, "DS"_atom, parse(cosDocument, "(font: Helv)"));
        return dictionary;
    };
    const CosObj widget = addAnnot("Widget"_atom, "(0 g /Helv 12 Tf)");
    const CosObj other = addAnnot("Widget"_atom, "(/TiRo 12 Tf)");
    addAnnot("Widget"_atom, nullptr);
    const CosObj note = addAnnot("FreeText"_atom, "(/Helv 9 Tf)");
    PDModel.releasePage(page);

    EXPECT_FALSE(RenameEmbeddedDRFont(cosDocument, "Helv"_atom)) << "no font of that name is here";
    Atom moved = Atom::none;
    // With force, a font that may not be embedded is accepted, and the standard Helvetica takes
    // the old place.
    ASSERT_TRUE(RenameEmbeddedDRFont(cosDocument, "Helv"_atom, &moved, true));
    const std::string name{textOf(moved)};
    // Six letters, a hyphen and the four of Helv make 11, and the first seven of them are the
    // prefix.
    EXPECT_TRUE(name.size() == 11 && name.ends_with("-Helv")) << name;
    EXPECT_EQ(GetSubsetTagPrefix(moved), name.substr(0, 7));
    EXPECT_EQ(LookupDRFont(resources, moved), old);
    // The prefix goes in front of the subset mark that the name already has, giving a name such as
    // AAAFMT-ABCDEF+Old.
    EXPECT_EQ(written(entry(old, {"BaseFont"})), "/" + name.substr(0, 7) + "ABCDEF+Old");
    EXPECT_EQ(written(entry(LookupDRFont(resources, "Helv"_atom), {"BaseFont"})), "/Helvetica");
    // Just the name is replaced; the colour and the size around it stay, in whatever order they
    // come.
    EXPECT_EQ(written(entry(widget, {"DA"})), "(0 g /" + name + " 12 Tf)");
    EXPECT_EQ(written(entry(other, {"DA"})), "(/TiRo 12 Tf)");
    EXPECT_EQ(written(entry(note, {"DA"})), "(/" + name + " 9 Tf)");
    // The style string also names the font, but it is removed and not rewritten.
    EXPECT_TRUE(IsNull(entry(note, {"DS"})));
    EXPECT_EQ(written(entry(GetFormDict(cosDocument), {"DA"})), "(/" + name + " 0 Tf 0 g)");

    // Taking the prefix off again leaves the subset mark, which belongs to the font.
    EXPECT_TRUE(StripFontNamePrefix(name.substr(0, 7), old));
    EXPECT_EQ(written(entry(old, {"FontDescriptor", "FontName"})), "/ABCDEF+Old");
    // A subset mark has six capitals, so the small f makes this an ordinary name.
    EXPECT_EQ(GetSubsetTagPrefix("ABCDEf+Helvetica"_atom), "");
    // A prefix counts at the start of a name alone, and here it comes one letter later.
    EXPECT_EQ(StripAtomPrefix("XABCDEF+"_atom, "ABCDEF+"), Atom::none);
}

}
