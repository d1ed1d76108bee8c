/*
 * Checks, through the API tables, how content is read from operators, changed and written back.
 * The fixture gives each test a fresh document, parses a string of operators with its resources
 * into a content, and turns a content back into text with its resources behind it. Tests compare
 * that text, or the boxes of the elements, with what is expected. Contents and elements are
 * counted by reference, so what a test has made or read is released at its end.
 */
#include "pellumo/content/elements.h"
#include "pellumo/cos/testing.h"

#include <random>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo {
namespace {

class ContentTest : public cos::CosTest {
protected:
    // The caller has to release the result. Names that the resources lack, as with the empty
    // default, stay in the operators as they are.
    PageContent read(std::string_view operators, const char* resources = "<< >>")
    {
        return PDFEditRead.newContentFromCos(
            cos::streamOf(document, operators), cos::parseInto(document, resources));
    }

    // The operators that the content is written as, and then its resources.
    std::string written(PageContent content)
    {
        CosObj resources = nullptr;
        const CosObj stream = PDFEditWrite.contentToCosStream(content, document, true, &resources);
        return content::readContents(stream) + cos::text(resources);
    }

    CosDoc document = open(Cos.newDocument());
};

// "left bottom right top" in whole units.
std::string box(const FixedRect& rect)
{
    std::string text;
    // Adding half a unit before the shift rounds to the nearest whole: 1.5 is 98304, plus 32768
    // makes 131072, and shifted by 16 that is 2. The shift alone would round down.
    for (Fixed edge : {rect.left, rect.bottom, rect.right, rect.top})
        text += (text.empty() ? "" : " ") + std::to_string((edge + fixedOne / 2) >> 16);
    return text;
}

TEST_F(ContentTest, MarkedContentIsReadAndWrittenAsItWas)
{
    std::string deep;
    for (int i = 0; i < 300; ++i)
        deep = "/D BMC " + deep + "EMC ";
    // In the first case the trailing 2 w is dropped, as nothing is drawn after it. In the second,
    // 1 g is set inside the marked content but still holds after EMC, so it is written again for
    // the second rectangle.
    for (const auto& [operators, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {"q /A <</MCID 0>> BDC 0 0 1 1 re f /B BMC /X Do EMC Q EMC 2 w",
                "/A <</MCID 0>> BDC\nq\n0 0 1 1 re\nf\n/B BMC\n/X Do\nEMC\nQ\nEMC\n"},
            {"/A BMC 1 g 0 0 1 1 re f EMC 0 0 2 2 re f",
                "/A BMC\nq\n1 g\n0 0 1 1 re\nf\nQ\nEMC\nq\n1 g\n0 0 2 2 re\nf\nQ\n"},
            // Where marked content and texts don't hold each other, both end all the same.
            {"EMC /A BMC BT (a) Tj EMC /B /P BDC ET /X Do EMC q /Open BMC /X Do",
                "/A BMC\nBT\n(a) Tj\n/B /P BDC\nEMC\nET\nEMC\n/X Do\n"
                "/Open BMC\nq\n/X Do\nQ\nEMC\n"},
        }) {
        const PageContent content = read(operators);
        EXPECT_EQ(written(content), expected + "<<>>");
        PDFEditRead.releaseObject(content);
    }
    const PageContent content = read(deep + "/X Do");
    // The 300 nested pairs are one element of the outer content, and /X Do is the other.
    EXPECT_EQ(PDFEditRead.getContentElementCount(content), 2);
    written(content);
    PDFEditRead.releaseObject(content);
}

TEST_F(ContentTest, WhatWasWrittenIsReadAsTheSame)
{
    constexpr const char* pieces[] = {"q", "Q", "2 0 0 2 1 1 cm", "0 0 9 9 re W n", "1 g", "/G gs",
        "/A BMC", "/B <</MCID 1>> BDC", "/C /P BDC", "EMC", "BT", "ET", "/F 9 Tf", "(a) Tj", "7 Tr",
        "0 0 5 5 re f", "0 0 5 5 re W* S", "/X Do", "/S sh", "9 m", "]", "BI ID x EI"};
    // The fixed seed gives the same streams on each run, so a failure can be repeated.
    std::minstd_rand random{1};
    for (int run = 0; run < 300; ++run) {
        std::string operators;
        for (int i = 0; i < 25; ++i)
            operators += std::string{pieces[random() % std::size(pieces)]} + " ";
        const PageContent first = read(operators);
        const std::string once = written(first);
        // The first writing may drop or move operators, so the second is compared with it and not
        // with the random input. The resources at the end are cut off before reading.
        const PageContent second = read(once.substr(0, once.rfind("<<>>")));
        ASSERT_EQ(written(second), once) << operators;
        PDFEditRead.releaseObject(first);
        PDFEditRead.releaseObject(second);
    }
}

TEST_F(ContentTest, ElementsKnowWhatTheyCover)
{
    constexpr auto resources
        = "<< /Font << /F << /Subtype /Type1 /BaseFont /Courier >> >>"
          " /XObject << /Im << /Subtype /Image >>"
          " /Fm << /Subtype /Form /BBox [0 0 10 10] /Matrix [2 0 0 2 0 0] >> >> >>";
    for (auto [operators, boxes] : std::initializer_list<std::pair<const char*, const char*>>{
             {"10 20 30 40 re f", "10 20 40 60"},
             {"2 0 0 2 5 5 cm 0 0 10 10 re f", "5 5 25 25"},
             {"1 0 0 1 0 -35500 cm 0 35550 9 1 re f", "0 50 9 51"},
             {"4 w 10 10 m 20 30 l S", "8 8 22 32"},
             {"q 100 0 0 50 7 8 cm /Im Do Q 0 0 1 1 re f", "7 8 107 58|0 0 1 1"},
             {"/Fm Do", "0 0 20 20"},
             {"0 0 5 5 re W n 0 0 100 100 re f", "0 0 5 5"},
             {"BT /F 10 Tf 100 700 Td (abcde) Tj ET", "100 698 130 708"},
             {"BT /F 10 Tf 1 0 0 1 0 0 Tm 12 TL [(a) 500 (b)] TJ (c) ' ET", "0 -14 7 8"},
             {"BT /F 10 Tf ET 1 0 0 RG", ""},
             {"BI /W 1 /H 1 /BPC 8 /CS /G ID \x01 EIx EI 0 0 2 2 re f", "0 0 1 1|0 0 2 2"},
             {"Q Q 0 0 1 1 re f ] >> ) nonsense", "0 0 1 1"},
         }) {
        const PageContent content = read(operators, resources);
        std::string found;
        // The loop ends when getContentElement returns null for the index behind the last element.
        for (int i = 0; const ContentElement element = PDFEditRead.getContentElement(content, i);
             ++i)
            found += (i ? "|" : "") + box(PDFEditRead.getElementBBox(element));
        EXPECT_EQ(found, boxes) << operators;
        PDFEditRead.releaseObject(content);
    }
}

TEST_F(ContentTest, WhatIsRemovedLeavesTheStateToTheRest)
{
    const PageContent content = read(
        "q 1 0 0 rg 0 0 5 5 re W f BT /F 9 Tf 3 Tr (x) Tj ET 7 0 3 3 re f", "<< /Font 3 0 R >>");
    // The higher index goes first, as removing 0 would move the text to 0. The clip of the removed
    // path and the font and mode of the removed text must remain, since the last rectangle is
    // drawn under them.
    PDFEditWrite.removeContentElement(content, 1);
    PDFEditWrite.removeContentElement(content, 0);
    EXPECT_EQ(written(content),
        "q\n1 0 0 rg\n0 0 5 5 re\nW\nn\n/F 9 Tf\n3 Tr\n7 0 3 3 re\nf\nQ\n<</Font 3 0 R>>");
    // One element is left, so index 1 is out of range and must raise an error.
    EXPECT_NE(catchError([&] { PDFEditWrite.removeContentElement(content, 1); }), 0);
    PDFEditRead.releaseObject(content);
}

TEST_F(ContentTest, NewElementsStandInPageSpace)
{
    const PageContent content = read("2 0 0 2 0 0 cm 0 0 1 1 re f 5 5 1 1 re f");
    const ContentColorSpace gray = PDFEditWrite.newColorSpace(Core.atomFromString("DeviceGray"));
    GraphicsState white;
    white.fill.space = gray;
    white.fill.components[0] = fixedOne;
    // The new path goes behind the element at this index: -1 puts it first, 1 behind the second,
    // and 0x7FFFFFFE at the end. The path added first is 9 wide and the others 8, which tells them
    // apart in the result.
    for (std::int32_t place : {-1, 1, 0x7FFFFFFE}) {
        const ContentElement path = PDFEditWrite.newPath();
        PDFEditWrite.addPathRect(
            path, fixedOne, 0, fixedFromInt(place == -1 ? 9 : 8), fixedOne / 2);
        PDFEditWrite.setPathPaintOp(path, 2);
        PDFEditWrite.setElementGState(path, &white);
        PDFEditWrite.addContentElement(content, place, path);
        PDFEditRead.releaseObject(path);
    }
    PDFEditRead.releaseObject(gray);
    EXPECT_EQ(written(content),
        "q\n1 g\n1 0 9 0.5 re\nf\nQ\n"
        "q\n2 0 0 2 0 0 cm\n0 0 1 1 re\nf\nQ\n"
        "q\n1 g\n1 0 8 0.5 re\nf\nQ\n"
        "q\n2 0 0 2 0 0 cm\n5 5 1 1 re\nf\nQ\n"
        "q\n1 g\n1 0 8 0.5 re\nf\nQ\n<<>>");
    PDFEditRead.releaseObject(content);
}

TEST_F(ContentTest, ImagesAreMadeAndPlaced)
{
    const ContentColorSpace rgb = PDFEditWrite.newColorSpace(Core.atomFromString("DeviceRGB"));
    const std::uint8_t palette[] = {0, 0, 0, 255, 0, 0};
    IndexedSpaceData data;
    data.base = rgb;
    data.highestIndex = 1;
    data.lookup = palette;
    data.lookupLength = sizeof palette;
    const ContentColorSpace indexed
        = PDFEditWrite.newColorSpaceFromData(Core.atomFromString("Indexed"), &data);
    ImageAttributes attributes{.width = 2, .height = 1, .bitsPerComponent = 1};
    // A range of 0 to 1 is the default for one-bit indexes, so no /Decode is expected below.
    attributes.decode[1] = fixedOne;
    const FixedMatrix matrix{fixedFromInt(2), 0, 0, fixedOne, 0, 0};
    // The bits of 0x40 start with 01, so the two pixels take palette entries 0 and 1.
    const ByteStream samples = PeluSupport.openMemoryReadStream("\x40", 1);
    const ContentElement image = PDFEditWrite.newImage(
        &attributes, &matrix, indexed, Core.atomFromString("FlateDecode"), false, samples);
    // The samples are read back only after this, so the image must not need the stream any longer.
    PeluSupport.closeStream(samples);
    const CosObj copy = Cos.copyObject(PDFEditRead.getElementCosObj(image), document, true);
    EXPECT_EQ(content::readContents(copy), "\x40");
    const std::string dictionary = cos::text(copy);
    EXPECT_NE(dictionary.find("/ColorSpace [/Indexed /DeviceRGB 1"), dictionary.npos) << dictionary;
    EXPECT_EQ(dictionary.find("/Decode "), dictionary.npos) << dictionary;

    const PageContent content = PDFEditWrite.newContent();
    const ContentElement placed = PDFEditWrite.newImageFromCosObj(copy, &matrix);
    // The same element is added twice, and both places must share the one resource name X0.
    PDFEditWrite.addContentElement(content, 0x7FFFFFFE, placed);
    PDFEditWrite.addContentElement(content, 0x7FFFFFFE, placed);
    const std::string number = std::to_string(Cos.getObjectNumber(copy));
    EXPECT_EQ(written(content),
        "q\n2 0 0 1 0 0 cm\n/X0 Do\nQ\nq\n2 0 0 1 0 0 cm\n/X0 Do\nQ\n<</XObject <</X0 " + number
            + " 0 R>>>>");
    for (ContentObject object : {ContentObject{image}, ContentObject{placed},
             ContentObject{content}, ContentObject{indexed}, ContentObject{rgb}})
        PDFEditRead.releaseObject(object);
}

TEST_F(ContentTest, TokensComeOutOfAStream)
{
    constexpr std::string_view text
        = "/Helv 12 Tf% size\n-.5 0 g(a\\(b\\)\\101 (c))<4142>[3]0 d<</K/V>>";
    const ByteStream stream
        = PeluSupport.openMemoryReadStream(text.data(), static_cast<std::uint32_t>(text.size()));
    std::string read;
    for (ContentToken token;;) {
        // Integers come as plain numbers but reals as 16.16 ones, so -.5 is printed as -32768.
        // Strings come decoded, with \101 as A and <4142> as AB, and the comment after Tf is
        // skipped.
        PDModel.readContentToken(stream, &token);
        if (token.type == ContentToken::end)
            break;
        read += std::to_string(token.type) + ":";
        read += token.type == ContentToken::integer || token.type == ContentToken::real
            ? std::to_string(token.number)
            : std::string(token.bytes, static_cast<std::size_t>(token.length));
        read += " ";
    }
    PeluSupport.closeStream(stream);
    EXPECT_EQ(read,
        "4:/Helv 1:12 4:Tf 2:-32768 1:0 4:g 5:a(b)A (c) 5:AB 3:[ 1:3 3:] 1:0 4:d 4:<< 4:/K 4:/V "
        "4:>> ");
}

}
}
