#include "pellumo/fonts/font_making.h"
#include "pellumo/model/testing.h"

#include <cstdio>
#include <cstring>

// Pages that are written here, as other programs read them.

namespace pellumo {
namespace {

constexpr std::int32_t last = 0x7FFFFFFE;

std::string outputOf(const std::string& command)
{
    std::string text;
    std::FILE* output = popen((command + " 2>&1").c_str(), "r");
    for (char piece[4096]; const std::size_t count = std::fread(piece, 1, sizeof piece, output);)
        text.append(piece, count);
    EXPECT_EQ(pclose(output), 0) << command << '\n' << text;
    return text;
}

// The numbers that the characters' glyphs have in the font.
std::string glyphCodes(const char* font, std::u32string_view text)
{
    std::string codes;
    const fonts::GlyphTexts texts = fonts::textsOfGlyphs(*fonts::findInstalledFont(font));
    for (const char32_t character : text)
        for (const auto& [glyph, shown] : texts)
            if (shown[0] == character)
                codes += {static_cast<char>(glyph >> 8), static_cast<char>(glyph & 0xFF)};
    return codes;
}

template <class Handle> struct Released {
    Handle handle;
    ~Released() { PDFEditRead.releaseObject(handle); }
    operator Handle() const { return handle; }
};

class PageContentsTest : public ModelTest {
protected:
    PageContentsTest()
    {
        state.fill.space = rgb;
        state.stroke.space = rgb;
    }

    void append(PageContent content, ContentElement element)
    {
        PDFEditWrite.addContentElement(content, last, element);
        PDFEditRead.releaseObject(element);
    }

    ContentElement newText(ContentFont font, std::string_view codes, int x, int y)
    {
        const ContentElement text = PDFEditWrite.newText();
        const FixedMatrix matrix{
            fixedFromInt(10), 0, 0, fixedFromInt(10), fixedFromInt(x), fixedFromInt(y)};
        PDFEditWrite.addText(text, reinterpret_cast<const std::uint8_t*>(codes.data()),
            static_cast<std::int32_t>(codes.size()), font, &state, &matrix);
        return text;
    }

    ContentElement newSquare(int x, int y, int size)
    {
        const ContentElement path = PDFEditWrite.newPath();
        const std::int32_t words[]
            = {5, fixedFromInt(x), fixedFromInt(y), fixedFromInt(size), fixedFromInt(size)};
        PDFEditWrite.setPathData(path, words, 5);
        PDFEditWrite.setPathPaintOp(path, 2);
        PDFEditWrite.setElementGState(path, &state);
        return path;
    }

    // Calls `edit` with the content of the page, and then sets it.
    template <class Edit> void edit(int page, Edit change)
    {
        const PDPage held = PDModel.acquirePage(document, page);
        change(PagePDEContent.acquirePageContent(held));
        PagePDEContent.releasePageContent(held);
        PagePDEContent.setContentFilters(held, internAtom("FlateDecode"));
        PagePDEContent.setPageContent(held);
        PDModel.releasePage(held);
    }

    std::string saved()
    {
        const std::string file = saveToNewFile(document, "out.pdf");
        outputOf("qpdf --check " + file);
        return file;
    }

    // The colour in the middle of a square of a page, as "r g b".
    std::string colourAt(const std::string& file, int page, int x, int y)
    {
        const std::string pixel = outputOf("pdftocairo -png -r 72 -f " + std::to_string(page + 1)
            + " -singlefile -x " + std::to_string(x) + " -y " + std::to_string(99 - y)
            + " -W 1 -H 1 " + file + " - | pngtopnm -plain 2>/dev/null | tail -1");
        return pixel.substr(0, pixel.find_last_not_of(" \n") + 1);
    }

    PDDoc document = newDocument(2);
    CosDoc objects = PDModel.getCosDoc(document);
    Released<ContentColorSpace> rgb{PDFEditWrite.newColorSpace(internAtom("DeviceRGB"))};
    GraphicsState state;
};

TEST_F(PageContentsTest, WhatIsChangedStaysUntilItIsSet)
{
    const PDPage page = PDModel.acquirePage(document, 0);
    const PageContent content = PagePDEContent.acquirePageContent(page);
    append(content, newSquare(0, 0, 10));
    PagePDEContent.releasePageContent(page);
    PDModel.releasePage(page);

    const PDPage again = PDModel.acquirePage(document, 0);
    EXPECT_EQ(PagePDEContent.acquirePageContent(again), content);
    PagePDEContent.releasePageContent(again);
    EXPECT_FALSE(Cos.dictHasKey(dictionaryOf(document, 0), internAtom("Contents")));
    PagePDEContent.setPageContent(again);
    const CosObj written = Cos.getDictEntry(dictionaryOf(document, 0), internAtom("Contents"));
    EXPECT_EQ(Cos.getObjectType(written), CosKind::stream);

    // What nobody has changed isn't written, and what was emptied doesn't come back.
    PagePDEContent.acquirePageContent(again);
    PagePDEContent.releasePageContent(again);
    PagePDEContent.setPageContent(again);
    EXPECT_EQ(Cos.getDictEntry(dictionaryOf(document, 0), internAtom("Contents")), written);
    append(PagePDEContent.acquirePageContent(again), newSquare(0, 0, 10));
    PagePDEContent.releasePageContent(again);
    Cos.removeDictEntry(dictionaryOf(document, 0), internAtom("Contents"));
    PDModel.setPageContentChanged(again);
    EXPECT_EQ(PDFEditRead.getContentElementCount(PagePDEContent.acquirePageContent(again)), 0);
    PagePDEContent.releasePageContent(again);
    PDModel.releasePage(again);
}

TEST_F(PageContentsTest, TextIsFoundAndItsFontHasTheGlyphsOfAllPages)
{
    const auto installed = [](const char* name) {
        SysFontAttrs wanted;
        wanted.name = internAtom(name);
        return PDSysFont.findFontByAttrs(&wanted, 1);
    };
    constexpr std::uint32_t embedded = 1;
    const Released<ContentEncoding> glyphs{
        PDFEditWrite.newEncodingFromCMap(internAtom("Identity-H"))};
    const Released<ContentFont> font{
        PDFEditWrite.newFontFromSysFont(installed("DejaVuSans"), glyphs, embedded, objects)};
    const Released<ContentFont> plain{
        PDFEditWrite.newFont(internAtom("Helvetica"), internAtom("WinAnsiEncoding"), objects)};

    // "Zażółć" by the numbers that the glyphs have in this font.
    const std::string first = glyphCodes("DejaVuSans", U"Za\u017C"),
                      second = glyphCodes("DejaVuSans", U"\u00F3\u0142\u0107");
    edit(0, [&](PageContent content) {
        append(content, newText(font, first, 10, 50));
        append(content, newText(plain, "(caf\xE9)", 10, 20));
    });
    edit(1, [&](PageContent content) {
        const Released<PageContent> inside{PDFEditWrite.newContent()};
        append(inside, newText(font, second, 0, 0));
        CosObj resources = nullptr;
        const CosObj form = PDFEditWrite.contentToCosStream(inside, objects, true, &resources);
        Cos.putDictEntry(
            form, internAtom("Subtype"), Cos.newName(objects, false, internAtom("Form")));
        Cos.putDictEntry(form, internAtom("BBox"), cos::parseInto(objects, "[0 -10 100 20]"));
        const FixedMatrix moved{fixedOne, 0, 0, fixedOne, fixedFromInt(10), fixedFromInt(50)};
        append(content, PDFEditWrite.newFormElement(form, resources, &moved));
    });
    PDFEditWrite.finishFont(font);
    const std::string file = saved();
    EXPECT_EQ(outputOf("pdftotext -f 1 -l 1 " + file + " - | tr -d '\\f'"), "Zaż\n(café)\n\n");
    EXPECT_EQ(outputOf("pdftotext -f 2 -l 2 " + file + " - | tr -d '\\f'"), "ółć\n\n");
    EXPECT_NE(outputOf("pdffonts " + file).find("+DejaVuSans"), std::string::npos);
    EXPECT_LT(std::filesystem::file_size(file), 30'000u);
}

}
}
