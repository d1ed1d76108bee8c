/*
 * Gives the tests a new document of two pages, helpers that make text, paths and forms, and a way
 * to run other programs on the saved file. The element helpers return handles that the caller has
 * to release: append does so once the content has the element, and Released does so at the end of
 * its scope, so a handle goes to one of them and not to both.
 */
#pragma once

#include "pellumo/content/elements.h"
#include "pellumo/fonts/font_making.h"
#include "pellumo/model/testing.h"

#include <cstdio>

// Pages that are written here, as other programs read them.

namespace pellumo {

inline constexpr std::int32_t last = 0x7FFFFFFE;

// The shell runs the command, so pipes work. Errors are mixed into the text, and an exit status
// other than 0 fails the test and shows what was printed.
inline std::string outputOf(const std::string& command)
{
    std::string text;
    std::FILE* output = popen((command + " 2>&1").c_str(), "r");
    for (char piece[4096]; const std::size_t count = std::fread(piece, 1, sizeof piece, output);)
        text.append(piece, count);
    EXPECT_EQ(pclose(output), 0) << command << '\n' << text;
    return text;
}

// The numbers that the characters' glyphs have in the font.
inline std::string glyphCodes(const char* font, std::u32string_view text)
{
    std::string codes;
    const fonts::GlyphTexts texts = fonts::textsOfGlyphs(*fonts::findInstalledFont(font));
    // Keeps the order of the text and puts the high byte first: glyph 0x0123 becomes 01 23. A
    // character without a glyph adds nothing.
    for (const char32_t character : text)
        for (const auto& [glyph, shown] : texts)
            if (shown[0] == character)
                codes += {static_cast<char>(glyph >> 8), static_cast<char>(glyph & 0xFF)};
    return codes;
}

// Not to be copied, as every copy would release the same handle.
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
        const TextState textState;
        PDFEditWrite.addText(text, reinterpret_cast<const std::uint8_t*>(codes.data()),
            static_cast<std::int32_t>(codes.size()), font, &state, &textState, &matrix);
        return text;
    }

    void setFill(Fixed red, Fixed green, Fixed blue)
    {
        state.fill.components[0] = red;
        state.fill.components[1] = green;
        state.fill.components[2] = blue;
    }

    ContentElement newSquare(int x, int y, int size)
    {
        const ContentElement path = PDFEditWrite.newPath();
        // The operator 5 is followed by x, y, width and height, which makes five words in all. The
        // paint operation 2 below fills without stroking.
        const std::int32_t words[]
            = {5, fixedFromInt(x), fixedFromInt(y), fixedFromInt(size), fixedFromInt(size)};
        PDFEditWrite.setPathData(path, words, 5);
        PDFEditWrite.setPathPaintOp(path, 2);
        PDFEditWrite.setElementGState(path, &state);
        return path;
    }

    // A form that shows the elements of the content, which gets this one more.
    CosObj newForm(PageContent content, ContentElement element)
    {
        append(content, element);
        CosObj resources = nullptr;
        const CosObj form = PDFEditWrite.contentToCosStream(content, objects, true, &resources);
        Cos.putDictEntry(
            form, internAtom("Subtype"), Cos.newName(objects, false, internAtom("Form")));
        // The box begins at -10, so that what hangs below a baseline at 0 isn't cut off.
        Cos.putDictEntry(form, internAtom("BBox"), cos::parseInto(objects, "[0 -10 100 100]"));
        Cos.putDictEntry(form, internAtom("Resources"), resources);
        return form;
    }

    PageContent newContentWith(CosObj form, const FixedMatrix& place)
    {
        const PageContent content = PDFEditWrite.newContent();
        append(content, PDFEditWrite.newFormElement(form, nullptr, &place));
        return content;
    }

    // Calls `edit` with the content of the page, and then sets it.
    template <class Edit> void edit(int page, Edit change)
    {
        const PDPage held = PDModel.acquirePage(document, page);
        change(PagePDEContent.acquirePageContent(held));
        // The content is released before it is set, which works because a changed content is kept
        // without users. If nothing was changed, the entry is gone by now and the next two calls
        // do nothing.
        PagePDEContent.releasePageContent(held);
        PagePDEContent.setContentFilters(held, internAtom("FlateDecode"));
        PagePDEContent.setPageContent(held);
        PDModel.releasePage(held);
    }

    std::string saved()
    {
        const std::string file = saveToNewFile(document, "out.pdf");
        // qpdf exits with a status other than 0 when it finds something wrong, and outputOf turns
        // that into a failure.
        outputOf("qpdf --check " + file);
        return file;
    }

    // The order counts, as objects is taken from document. A test that opens another document has
    // to set objects again before it makes objects for it.
    PDDoc document = newDocument(2);
    CosDoc objects = PDModel.getCosDoc(document);
    Released<ContentColorSpace> rgb{PDFEditWrite.newColorSpace(internAtom("DeviceRGB"))};
    GraphicsState state;
};

}
