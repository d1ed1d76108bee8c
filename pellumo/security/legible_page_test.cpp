/*
 * Checks what is read in one place of a page against small streams of page contents. Each case is
 * wrapped into a whole document, drawn through addContents, and read in a box around the amount.
 * The result has the form front[text]behind, so a case shows which letters count as the place's
 * own and which as its neighbours.
 */
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/testing.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/legible_page.h"

#include <string>
#include <utility>

namespace pellumo::security {
namespace {

struct LegiblePageTest : cos::CosTest {
    std::string read(const std::string& contents)
    {
        CosDoc document = nullptr;
        // The file has no table of cross-references, so the offsets of the objects don't matter,
        // and the length of the contents may vary.
        cos::openBytes(
            "%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
            "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
            "3 0 obj <</Type/Page/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>> endobj\n"
            "4 0 obj <</Length "
                + std::to_string(contents.size()) + ">> stream\n" + contents
                + "\nendstream endobj\n5 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica"
                  "/Encoding/WinAnsiEncoding>> endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n",
            cos::pdfMark, document);
        const CosObj pages = model::entryOf(cos::getDocRoot(open(document)), "Pages"_atom);
        LegiblePage page{LegiblePage::newFonts()};
        page.addContents(model::itemOf(model::entryOf(pages, "Kids"_atom), 0));
        // The digits of the amount are 5.56 wide and have their centres at 14.78, 20.34 and 25.9,
        // inside the box. Those of "00" at 29 lie outside it.
        const LegibleWords words = page.read(content::Box{10, 10, 29, 24});
        return script::toUTF8(words.front + u'[' + words.text + u']' + words.behind);
    }
};

TEST_F(LegiblePageTest, ReadsWhatPeopleSee)
{
    const std::string amount = "BT /F 10 Tf 12 12 Td (125) Tj ET ";
    // Capitals are 7 high here, so neighbours count up to a gap of 4.2. The amount ends at 28.68:
    // "00" at 29 adjoins it, and "pieces" at 35 doesn't.
    for (const auto& [contents, words] : std::initializer_list<std::pair<std::string, const char*>>{
             {amount, "[125]"},
             {"BT /F 10 Tf 12 12 Td [(1) -20 (2 5)] TJ ET", "[125]"},
             {amount + "BT /F 10 Tf 29 12 Td (00) Tj ET", "[125]00"},
             {amount + "BT /F 10 Tf 6 12 Td (9) Tj ET", "9[125]"},
             {amount + "0 g 8.5 12 0.8 7 re f", "|[125]"},
             {amount + "BT /F 10 Tf 35 12 Td (pieces) Tj ET", "[125]"},
             {amount + "BT /F 10 Tf 29 40 Td (00) Tj ET", "[125]"},
             {"1 g " + amount, "[]"},
             {"1 0 0 rg " + amount, "[125]"},
             {"0 g 9 9 40 14 re f " + amount, "[]"},
             {"0 g 9 9 40 14 re f 1 g " + amount, "[125]"},
             {amount + "1 g 9 9 13 14 re f", "[5]"},
             {amount + "9 9 40 14 re S", "[125]"},
             {amount + "0 g 9 15 14 0.5 re f", "[1\u03362\u03365]"},
             {amount + "0 g 9 10.5 40 0.5 re f", "[125]"},
             {"q 9 9 10 14 re W n " + amount + "Q", "[1]"},
             {"BT /F 1.5 Tf 12 12 Td (125) Tj ET", "[]"},
             {"BT 3 Tr /F 10 Tf 12 12 Td (125) Tj ET", "[]"},
         })
        EXPECT_EQ(read(contents), words) << contents;
}

}
}
