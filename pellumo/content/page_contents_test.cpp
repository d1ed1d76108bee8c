/*
 * Builds pages through the public tables of functions, such as PDFEditWrite and PagePDEContent,
 * and judges most of them by what outside programs make of the saved file. The usual path is: make
 * elements with the fixture's helpers, put them on a page with edit, write the file with saved,
 * and compare the output of pdftotext, pdffonts, pdftoppm or pdftocairo. The first test takes the
 * steps of edit one by one, because their order is what it is about, and the one about forms
 * counts the objects in memory without saving.
 */
#include "pellumo/content/testing.h"
#include "pellumo/cos/document.h"
#include "pellumo/testing/picture.h"

namespace pellumo {
namespace {

// The first handle is released completely before the second is acquired, so nothing but the
// waiting change keeps the content alive. The same pointer has to come back.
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
    // Releasing must not write: the new page has no Contents until setPageContent is called.
    EXPECT_FALSE(Cos.dictHasKey(dictionaryOf(document, 0), internAtom("Contents")));
    PagePDEContent.setPageContent(again);
    const CosObj written = Cos.getDictEntry(dictionaryOf(document, 0), internAtom("Contents"));
    EXPECT_EQ(Cos.getObjectType(written), CosKind::stream);

    // What nobody has changed isn't written, and what was emptied doesn't come back.
    PagePDEContent.acquirePageContent(again);
    PagePDEContent.releasePageContent(again);
    PagePDEContent.setPageContent(again);
    // Compares the objects themselves, so even an equal stream written anew would fail here.
    EXPECT_EQ(Cos.getDictEntry(dictionaryOf(document, 0), internAtom("Contents")), written);
    append(PagePDEContent.acquirePageContent(again), newSquare(0, 0, 10));
    PagePDEContent.releasePageContent(again);
    // The second square is still waiting to be set when the entry is taken away. After
    // setPageContentChanged the page counts as it stands in the document, so neither the square
    // already written nor the waiting one may be found: 0 elements.
    Cos.removeDictEntry(dictionaryOf(document, 0), internAtom("Contents"));
    PDModel.setPageContentChanged(again);
    EXPECT_EQ(PDFEditRead.getContentElementCount(PagePDEContent.acquirePageContent(again)), 0);
    PagePDEContent.releasePageContent(again);
    PDModel.releasePage(again);
}

SysFont installed(const char* name)
{
    SysFontAttrs wanted;
    wanted.name = internAtom(name);
    return PDSysFont.findFontByAttrs(&wanted, 1);
}

// One font serves both pages, and the second page shows its text inside a form. finishFont has to
// wait until both edits are through, since the glyphs shown on either page belong in the embedded
// font, and it has to come before the file is saved.
TEST_F(PageContentsTest, TextIsFoundAndItsFontHasTheGlyphsOfAllPages)
{
    constexpr std::uint32_t embedded = 3; // with the glyphs that are shown
    // Identity-H passes codes of two bytes through unchanged, which is why the text is given as
    // glyph numbers and not as characters.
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
        // 0xE9 is é in WinAnsiEncoding. pdftotext gives it back in UTF-8, as the expected text has
        // it.
        append(content, newText(plain, "(caf\xE9)", 10, 20));
    });
    edit(1, [&](PageContent content) {
        const Released<PageContent> inside{PDFEditWrite.newContent()};
        const CosObj form = newForm(inside, newText(font, second, 0, 0));
        // The text is at 0, 0 within the form, and the matrix moves it by 10 and 50, to where the
        // first page has its own.
        const FixedMatrix moved{fixedOne, 0, 0, fixedOne, fixedFromInt(10), fixedFromInt(50)};
        append(content, PDFEditWrite.newFormElement(form, nullptr, &moved));
    });
    PDFEditWrite.finishFont(font);
    const std::string file = saved();
    // tr takes out the form feed that pdftotext puts after a page.
    EXPECT_EQ(outputOf("pdftotext -f 1 -l 1 " + file + " - | tr -d '\\f'"), "Zaż\n(café)\n\n");
    EXPECT_EQ(outputOf("pdftotext -f 2 -l 2 " + file + " - | tr -d '\\f'"), "ółć\n\n");
    // A subset's name has a tag and a plus sign in front, so the plus shows that the font isn't
    // embedded whole. The limit on the size checks the same: all of DejaVu Sans takes several
    // hundred thousand bytes.
    EXPECT_NE(outputOf("pdffonts " + file).find("+DejaVuSans"), std::string::npos);
    EXPECT_LT(std::filesystem::file_size(file), 30'000u);
}

TEST_F(PageContentsTest, JapaneseTextIsEmbeddedWhereItIsWrittenInUnicode)
{
    const Released<ContentEncoding> unicode{
        PDFEditWrite.newEncodingFromCMap(internAtom("UniJIS-UTF16-H"))};
    const Released<ContentFont> font{
        PDFEditWrite.newFontFromSysFont(installed("NotoSansCJKjp-Regular"), unicode, 1, objects)};
    edit(0, [&](PageContent content) {
        // UTF-16 with the high byte first: 0041 is A, 65E5 is 日 and 672C is 本. The length of 6 has
        // to be given, because the text begins with a zero byte and would otherwise end there.
        append(content, newText(font, {"\0A\x65\xE5\x67\x2C", 6}, 10, 50));
    });
    PDFEditWrite.finishFont(font);
    const std::string file = saved();
    EXPECT_EQ(outputOf("pdftotext -l 1 " + file + " - | tr -d '\\f\\n'"), "A日本");
    const std::string fonts = outputOf("pdffonts " + file);
    // The three columns of pdffonts say that the font is embedded, that it is a subset, and that
    // it has a map to Unicode.
    EXPECT_NE(fonts.find("yes yes yes"), fonts.npos) << fonts;
    EXPECT_LT(std::filesystem::file_size(file), 20'000u);
}

// Each piece is a form in a container, and the first of each page has the same name.
TEST_F(PageContentsTest, PiecesOfReadPagesAreMovedReplacedAndRemoved)
{
    constexpr FixedMatrix identity;
    const Released<ContentFont> font{
        PDFEditWrite.newFont(internAtom("Helvetica"), internAtom("WinAnsiEncoding"), objects)};
    // The text is drawn in a form, the form is placed in a body, and the body becomes the content
    // of a container whose properties carry the same text as T. The properties tell the pieces
    // apart after reading.
    const auto newPiece = [&](std::string_view text, int y) {
        const Released<PageContent> drawing{PDFEditWrite.newContent()},
            body{newContentWith(newForm(drawing, newText(font, text, 10, y)), identity)};
        const CosObj properties = Cos.newDictionary(objects, false, 1);
        Cos.putDictEntry(properties, internAtom("T"),
            Cos.newString(objects, false, text.data(), static_cast<std::int32_t>(text.size())));
        const ContentElement piece
            = PDFEditWrite.newContainer(internAtom("Draw"), properties, true);
        PDFEditWrite.setContainerContent(piece, body);
        return piece;
    };
    edit(0, [&](PageContent content) {
        for (const auto& [text, y] : {std::pair{"moved", 80}, {"kept", 60}, {"removed", 40}})
            append(content, newPiece(text, y));
    });
    edit(1, [&](PageContent content) { append(content, newPiece("there", 20)); });

    // Opened again so that the pieces are read ones and not those made above. objects has to
    // follow, as it belongs to the document.
    document = openFile(saved());
    objects = PDModel.getCosDoc(document);
    ContentElement moved = nullptr;
    edit(0, [&](PageContent content) {
        moved = PDFEditRead.getContentElement(content, 0);
        CosObj properties = nullptr;
        ASSERT_TRUE(PDFEditRead.getContainerDict(moved, &properties));
        EXPECT_EQ(cos::text(properties), "<</T (moved)>>");
        // The page gives up its hold on the piece two lines below. This one keeps it alive until
        // it is appended to the other page, where append releases it.
        PDFEditRead.acquireObject(moved);
        // From the back to the front: if 0 went first, the piece at 2 would have moved to 1.
        PDFEditWrite.removeContentElement(content, 2);
        PDFEditWrite.removeContentElement(content, 0);
    });
    // The piece brings along a form whose name the second page already uses for another. If the
    // names weren't kept apart, one text would show twice and the other not at all.
    edit(1, [&](PageContent content) { append(content, moved); });
    const std::string file = saved();
    EXPECT_EQ(outputOf("pdftotext -f 1 -l 1 " + file + " - | tr -d '\\f\\n'"), "kept");
    // The moved piece is appended last but stands at 80, above the other at 20, and so is read
    // first.
    EXPECT_EQ(outputOf("pdftotext -f 2 -l 2 " + file + " - | tr -d '\\f\\n'"), "movedthere");
    // The forms of the pieces that left must go from the resources too, not just from the
    // operators.
    const CosObj resources = Cos.getDictEntry(dictionaryOf(document, 0), internAtom("Resources"));
    EXPECT_EQ(cos::text(Cos.getDictEntry(resources, internAtom("XObject"))).find("X0"),
        std::string::npos);
}

// Rows that come and go in a form that is open for weeks do so thousands of times.
TEST_F(PageContentsTest, FormsThatAreWrittenAnewLeaveNothingOfTheFormer)
{
    constexpr FixedMatrix identity;
    for (int i = 0; i < 2000; ++i) {
        const Released<PageContent> square{PDFEditWrite.newContent()};
        const CosObj inner = newForm(square, newSquare(0, 0, 10));
        const Released<PageContent> around{newContentWith(inner, identity)};
        const CosObj outer = newForm(around, newSquare(20, 0, 10));
        // Reads the outer form back, so that the third form is written from read content and
        // refers to the inner form once more.
        const Released<PageContent> read{
            PDFEditRead.newContentFromCos(outer, Cos.getDictEntry(outer, internAtom("Resources")))};
        const CosObj changed
            = newForm(read, PDFEditWrite.newFormElement(inner, nullptr, &identity));
        for (const CosObj form : {inner, outer, changed}) {
            // The resources are looked up through the form, so they have to be released before it.
            Cos.releaseObject(Cos.getDictEntry(form, internAtom("Resources")));
            Cos.releaseObject(form);
        }
    }
    // The limit lies between one and two objects for a round: two left behind each time would make
    // 4000.
    EXPECT_LT(objects->objects.size(), 3000);
}

TEST_F(PageContentsTest, PagesOfOtherProgramsLookTheSameWhenTheyAreWrittenAgain)
{
    for (const std::string name : {"libreoffice.pdf", "reportlab.pdf", "barcodes.pdf"}) {
        document = openForm(name);
        // The square is added and taken away again. The elements are as before, but the content
        // counts as changed; otherwise setPageContent would return without writing and the test
        // would compare the file with itself.
        edit(0, [&](PageContent content) {
            append(content, newSquare(0, 0, 1));
            PDFEditWrite.removeContentElement(
                content, PDFEditRead.getContentElementCount(content) - 1);
        });
        // The sum is taken over the pixels of the first page at 40 dots per inch, so the files may
        // differ as long as they look alike.
        const auto looksOf = [](const std::string& file) {
            return outputOf("pdftoppm -q -r 40 -l 1 " + file + " | md5sum");
        };
        EXPECT_EQ(looksOf(saved()), looksOf("resources/test-forms/" + name)) << name;
    }
}

TEST_F(PageContentsTest, PaintIsSeenAsItWasAskedFor)
{
    constexpr FixedMatrix identity;
    const auto streamWith = [&](std::string_view bytes, std::string_view entries) {
        const CosObj stream = content::newStreamOf(objects, bytes);
        // unnumbered
        Cos.enumerateEntries(
            cos::parseInto(objects, entries),
            [](CosObj key, CosObj value, void* data) {
                // The function can't capture anything, as it is passed as a plain pointer. The
                // stream comes in through data instead.
                Cos.putDictEntry(static_cast<CosObj>(data), Cos.getNameAtom(key), value);
                return true;
            },
            stream);
        return stream;
    };
    edit(0, [&](PageContent content) {
        setFill(fixedOne, 0, 0); // ten by ten, drawn twice as large
        const Released<ContentElement> scaled{newSquare(0, 0, 10)};
        const FixedMatrix twice{fixedFromInt(2), 0, 0, fixedFromInt(2), 0, 0};
        PDFEditWrite.setElementMatrix(scaled, &twice);
        // Added directly and not with append, which would release the handle that Released gives
        // back at the end.
        PDFEditWrite.addContentElement(content, last, scaled);

        setFill(0, 0, fixedOne); // its left half
        const Released<ContentElement> half{newSquare(20, 0, 20)}, window{newSquare(10, 0, 20)};
        // The square reaches from 20 to 40 and the window from 10 to 30, so 20 to 30 stays blue
        // and 35 is white.
        PDFEditWrite.setElementClip(half, window);
        PDFEditWrite.addContentElement(content, last, half);

        setFill(0, 0, 0); // half of it shines through
        const Released<ContentExtGState> opacity{PDFEditWrite.newExtGState(objects)};
        PDFEditWrite.setExtGStateFillOpacity(opacity, fixedOne / 2);
        state.extGState = opacity;
        append(content, newSquare(40, 0, 20));
        // Otherwise the squares made after this would shine through as well.
        state.extGState = nullptr;

        const Released<ContentElement> tile{
            PDFEditWrite.newPattern(streamWith("0 1 0 rg 0 0 9 9 re f",
                "<< /PatternType 1 /PaintType 1 /TilingType 1"
                " /BBox [0 0 9 9] /XStep 9 /YStep 9"
                " /Resources << >> >>"))};
        const Released<ContentColorSpace> patterns{
            PDFEditWrite.newColorSpaceFromCos(cos::parseInto(objects, "[/Pattern /DeviceRGB]"))};
        // A copy, so that the pattern doesn't stay in the state that later squares are given.
        GraphicsState tiled = state;
        tiled.fill.space = patterns;
        tiled.fill.pattern = tile;
        const Released<ContentElement> square{newSquare(60, 0, 20)};
        PDFEditWrite.setElementGState(square, &tiled);
        PDFEditWrite.addContentElement(content, last, square);

        const Released<ContentElement> shading{PDFEditWrite.newShading(
            cos::parseInto(objects,
                "<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 100 0] /Function"
                " << /FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 1 0] /N 1 >> >>"),
            &identity)};
        const Released<ContentElement> band{newSquare(0, 50, 20)};
        // The shading runs from red at x = 0 to green at x = 100 and has no edge of its own here;
        // the clip limits it to a band 20 wide.
        PDFEditWrite.setElementClip(shading, band);
        PDFEditWrite.addContentElement(content, last, shading);

        // Two blue pixels, of which the mask hides the second.
        const Released<ContentColorSpace> gray{
            PDFEditWrite.newColorSpace(internAtom("DeviceGray"))};
        const FixedMatrix place{
            fixedFromInt(40), 0, 0, fixedFromInt(20), fixedFromInt(40), fixedFromInt(50)};
        const auto newImage = [&](std::string_view samples, ContentColorSpace space) {
            ImageAttributes attributes{.width = 2, .height = 1, .bitsPerComponent = 8};
            // Sets the upper end of the four pairs in decode to 1.
            for (int i = 1; i < 8; i += 2)
                attributes.decode[i] = fixedOne;
            const ByteStream stream = PeluSupport.openMemoryReadStream(
                samples.data(), static_cast<std::uint32_t>(samples.size()));
            const ContentElement image = PDFEditWrite.newImage(
                &attributes, &place, space, internAtom("FlateDecode"), false, stream);
            // Closed at once, so newImage has to be done with the samples when it returns.
            PeluSupport.closeStream(stream);
            return image;
        };
        // The lengths are given because the samples contain zero bytes. In the mask 255 shows a
        // pixel and 0 hides it.
        const Released<ContentElement> image{newImage({"\0\0\xFF\0\0\xFF", 6}, rgb)},
            mask{newImage({"\xFF\0", 2}, gray)};
        PDFEditWrite.setImageSoftMask(image, mask);
        PDFEditWrite.addContentElement(content, last, image);
    });
    const std::string file = saved();
    const Picture picture{outputOf("pdftocairo -png -r 72 -singlefile -f 1 " + file + " -")};
    // Heights are counted from the top here, so squares from 0 to 20 are met at 85 and 90. The red
    // at 15 is there only if the square was doubled, and black at half opacity over white gives
    // 127, or 7F, of which the first digit is shown.
    EXPECT_EQ(picture.colorsAt({{15, 85}, {25, 90}, {35, 90}, {50, 90}, {70, 90}}),
        "f00 00f fff 777 0f0 ");
    // At x = 19 the shading is about a fifth of the way: red 0.8 * 255 is about 205, or CD, and
    // green about 50, or 31 in hexadecimal digits, hence c30. The image spans 40 to 80, so 45 is
    // in its blue pixel and 75 in the hidden one.
    EXPECT_EQ(picture.colorsAt({{1, 40}, {19, 40}, {30, 40}, {45, 40}, {75, 40}}),
        "f00 c30 fff 00f fff ");
}

}
}
