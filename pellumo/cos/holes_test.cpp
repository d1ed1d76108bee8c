/*
 * Breaks real forms, or writes tiny PDF files as strings, and opens them from memory to see what
 * hasHoles and hasLostFields answer. Damage has to be found wherever it lies, while zeros with a
 * good reason to be there must pass. The built files end in a trailer without a table of
 * positions, so their objects can be changed without counting offsets anew. Each test goes through
 * the fixture's openBytes, whose null result matters: hasHoles answers false for null, just as it
 * does for a whole file.
 */
#include "pellumo/cos/holes.h"

#include "pellumo/cos/files.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/cos/testing.h"

#include <zlib.h>

namespace pellumo::cos {
namespace {

class PdfHoles : public CosTest {
protected:
    // Null when it can't be opened.
    CosDoc openBytes(const std::string& bytes)
    {
        CosDoc document = nullptr;
        // The member hides the function of the same name, so that one needs its cos:: in front.
        return cos::openBytes(bytes, pdfMark, document) == OpenResult::opened ? open(document)
                                                                              : nullptr;
    }
};

TEST_F(PdfHoles, AreFoundWhateverStoodThere)
{
    for (const char* name : {"sample.pdf", "letter.pdf", "test-forms/reportlab-buttons.pdf"}) {
        const std::string whole = readWholeFile("resources/" + std::string{name}).value();
        EXPECT_FALSE(hasHoles(openBytes(whole)));
        int opened = 0;
        // 600 zeros first, then a plain cut of 600 bytes; both are above the 256 that count as a
        // hole. Steps of 290 make neighbouring pieces overlap by 310. The inner rfind starts at
        // "startxref", whose own "xref" begins five characters later, so the outer one finds the
        // table before it, and the damage stops short of that.
        for (const std::size_t left : {600, 0})
            for (std::size_t at = whole.find(" obj");
                 at + 600 < whole.rfind("xref", whole.rfind("startxref")); at += 290)
                if (const CosDoc document
                    = openBytes(std::string{whole}.replace(at, 600, std::string(left, '\0')))) {
                    EXPECT_TRUE(hasHoles(document)) << name << ' ' << at << ' ' << left;
                    ++opened;
                }
        // Files that no longer open are passed over, so this keeps the loop from succeeding
        // without having tested much.
        EXPECT_GT(opened, 18) << name;
    }
}

// Some programs end each line with two characters, whatever the file is.
TEST_F(PdfHoles, AreEverywhereInAFileThatWasTakenForText)
{
    std::string file = *readWholeFile(forms + "libreoffice.pdf");
    // The insertion moves the line feed to at + 1. Searching on from at + 2 steps over it; from at
    // + 1 the same one would be found forever.
    for (std::size_t at = file.find('\n'); at != file.npos; at = file.find('\n', at + 2))
        file.insert(at, "\r");
    EXPECT_TRUE(hasHoles(openBytes(file)));
}

TEST_F(PdfHoles, AreNoZerosThatBelongThere)
{
    const std::string zeros(2000, '\0');
    std::string stored(compressBound(zeros.size()) + 100, '\0');
    uLongf length = stored.size();
    // Without compression the 2000 zeros stay in the packed data as they are. Otherwise they would
    // shrink to a few bytes, with no run left to be taken for a hole.
    compress2(reinterpret_cast<Bytef*>(stored.data()), &length,
        reinterpret_cast<const Bytef*>(zeros.data()), zeros.size(), Z_NO_COMPRESSION);
    stored.resize(length);
    const auto fileWith = [](const std::string& entries, const std::string& data) {
        return "%PDF-1.4\n1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj\n"
               "2 0 obj <</Type /Pages /Kids [] /Count 0>> endobj\n3 0 obj <<"
            + entries + ">> stream\n" + data
            + "\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n";
    };
    // The palette has 3 + 765 = 768 bytes, which are 256 colours of three. The 99 letters look
    // like text before the zeros, which only an embedded file may go on with.
    for (const std::string& file : {
             fileWith("/Subtype /Image", zeros),
             fileWith("/Filter /FlateDecode", stored),
             fileWith(
                 "/ColorSpace [/Indexed /DeviceRGB 255 (\x80\x20\xf0" + zeros.substr(0, 765) + ")]",
                 "ab"),
             fileWith("/Type /Sig /Contents (\x30\x80" + zeros + ")", "ab"),
             fileWith("/Type /EmbeddedFile", std::string(99, 'a') + zeros),
             fileWith("", "q Q") + zeros,
             fileWith("", "q Q") + zeros + "\n4 0 obj null endobj\ntrailer <</Root 1 0 R>>\n",
         }) {
        const CosDoc document = openBytes(file);
        // Needed because a file that didn't open would pass the next check.
        ASSERT_TRUE(document);
        // The first two objects end at 106, so this part of the file shows the entries of the
        // third.
        EXPECT_FALSE(hasHoles(document)) << file.substr(100, 100);
    }
}

TEST_F(PdfHoles, AreDamagedObjectsThatArePackedTogether)
{
    // The numbers in front take 9 bytes, hence /First 9. Object 4 begins at 0 behind them and is
    // 29 long, where object 5 follows.
    const std::string packed = deflateBytes("4 0 5 29 <</FT/Tx/T(name)/V(Ann Lee)>> (other)");
    const auto open = [&](std::string data, const char* count = "2") {
        return openBytes(
            "%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>"
            " endobj\n2 0 obj <</Type/Pages/Kids[]/Count 0>> endobj\n"
            "3 0 obj <</Type/ObjStm/Filter/FlateDecode/First 9/N "
            + std::string{count} + "/Length " + std::to_string(data.size()) + ">> stream\n" + data
            + "\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n");
    };
    EXPECT_FALSE(hasHoles(open(packed)));
    EXPECT_TRUE(hasHoles(open(packed, "9"))) << "members are missing";
    for (std::size_t i = 0; i < packed.size(); ++i) {
        std::string damaged = packed;
        // Flipping all bits changes the byte whatever it was. Even the last four matter, as they
        // hold the checksum of the unpacked data.
        damaged[i] = static_cast<char>(damaged[i] ^ 0xff);
        EXPECT_TRUE(hasHoles(open(damaged))) << i;
    }
}

// Programs that join forms leave out what only the form refers to. Old fields that no page shows
// are missed by nobody.
TEST_F(PdfHoles, MayBeFieldsWhoseButtonsAreThere)
{
    // The button has /FT and /AS but no /T, so it shows something and has no name of its own.
    // Objects 18 and 19 don't exist.
    const auto open = [&](const char* fields, const char* parent) {
        return openBytes("%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields["
            + std::string{fields}
            + "]>>>> endobj\n2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
              "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R]>> endobj\n"
              "4 0 obj <</Subtype/Widget/FT/Btn/AS/red/Parent "
            + parent
            + ">> endobj\n5 0 obj <</T(colour)/Kids[4 0 R]>> endobj\n"
              "6 0 obj <</T(name)/FT/Tx>> endobj\n"
              "trailer <</Root 1 0 R>>\n%%EOF\n");
    };
    EXPECT_TRUE(hasLostFields(open("4 0 R 18 0 R", "18 0 R")));
    EXPECT_TRUE(hasLostFields(open("18 0 R", "19 0 R"))) << "a name of two parts";
    // Field 18 is lost here too, but the button's parent is there, so nothing on the page misses
    // it.
    EXPECT_FALSE(hasLostFields(open("5 0 R 18 0 R", "5 0 R")));
    EXPECT_FALSE(hasLostFields(open("5 0 R", "5 0 R")));
    EXPECT_TRUE(hasLostFields(open("", "null"))) << "nothing is left of the form";
    EXPECT_FALSE(hasLostFields(open("", "5 0 R")));
    EXPECT_TRUE(hasLostFields(open("6 0 R", "null"))) << "somebody has saved what is left";
    // All listed fields exist, so the lost parent alone doesn't decide; the button counts because
    // no listed field leads to it.
    EXPECT_TRUE(hasLostFields(open("6 0 R", "18 0 R")));
    EXPECT_FALSE(hasLostFields(open("6 0 R 5 0 R", "null"))) << "its field knows it";
}

}
}
