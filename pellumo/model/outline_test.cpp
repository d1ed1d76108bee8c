/*
 * Builds bookmarks and layers through the public function tables, then checks them twice: in the
 * open document and in a saved copy read by qpdf or pdftocairo. The outside tools show that the
 * written file holds what the calls reported.
 */
#include "pellumo/content/testing.h"
#include "pellumo/testing/picture.h"

namespace pellumo {
namespace {

class OutlineTest : public PageContentsTest { };

TEST_F(OutlineTest, BookmarksNestAndGoAway)
{
    const PDBookmark root = PDModel.getRootBookmark(document);
    EXPECT_TRUE(PDModel.isBookmarkValid(root));
    // A root without children must not get into the catalog.
    EXPECT_FALSE(Cos.dictHasKey(Cos.getDocRoot(objects), internAtom("Outlines")));
    const PDPage page = PDModel.acquirePage(document, 1);
    const auto add = [&](PDBookmark parent, const char* title) {
        const PDBookmark made = PDModel.addNewChildBookmark(parent, title);
        const FixedRect all{0, fixedFromInt(100), fixedFromInt(100), 0};
        PDModel.setBookmarkAction(
            made, PDModel.newActionFromDest(document, PDModel.newViewDest(page, all, 0)));
        return made;
    };
    // The declarations run from left to right, so First is added before Second, which the check of
    // the previous bookmark relies on.
    const PDBookmark first = add(root, "First"), second = add(root, "Second");
    const PDBookmark inside = add(second, "Inside"), gone = add(first, "Gone");
    const PDBookmark deeper = add(gone, "Deeper");
    EXPECT_EQ(PDModel.getPrevBookmark(second), first);
    EXPECT_EQ(PDModel.getBookmarkParent(inside), second);
    EXPECT_FALSE(PDModel.isBookmarkValid(PDModel.getPrevBookmark(first)));
    // Gone has a child, so this must take Deeper along.
    PDModel.destroyBookmark(gone);
    for (const PDBookmark none : {gone, deeper, PDModel.addNewChildBookmark(gone, "Nowhere")})
        EXPECT_FALSE(PDModel.isBookmarkValid(none));
    PDModel.releasePage(page);

    // Five were added and two went away with Gone; all are open, so the root counts 3.
    EXPECT_EQ(
        Cos.getInteger(Cos.getDictEntry(reinterpret_cast<CosObj>(root), internAtom("Count"))), 3);
    const std::string outline = outputOf("qpdf --json --json-key=outlines " + saved());
    std::string titles;
    // The quoted key has 7 characters and the colon and space after it 2, hence the 9. The value
    // runs to the end of its line. Children are printed before the title of their parent, so
    // Inside comes ahead of Second.
    for (std::size_t at = outline.find("\"title\""); at != outline.npos;
         at = outline.find("\"title\"", at + 1))
        titles += outline.substr(at + 9, outline.find('\n', at) - at - 9) + " ";
    EXPECT_EQ(titles, "\"First\" \"Inside\" \"Second\" ") << outline;
}

TEST_F(OutlineTest, LayersShowOnPaperOrOnScreen)
{
    const auto newGroup = [&](const char* name) {
        const HostText text = ASExtra.newTextFromPlainString(name);
        const CosObj group = PDModel.createOCG(document, text);
        ASExtra.destroyText(text);
        return group;
    };
    EXPECT_FALSE(PDModel.docHasOC(document));
    const CosObj shown = newGroup("Shown"), hidden = newGroup("Hidden");
    PDModel.setOCGInitialState(document, hidden, false);
    EXPECT_TRUE(PDModel.docHasOC(document));
    edit(0, [&](PageContent content) {
        // One square for each layer, side by side, so that a single picture tells which of them is
        // shown.
        for (const auto& [group, x] : {std::pair{shown, 0}, {hidden, 50}}) {
            const Released<ContentElement> layer{
                PDFEditWrite.newContainer(internAtom("OC"), group, false)};
            const Released<PageContent> inside{PDFEditWrite.newContent()};
            append(inside, newSquare(x, 0, 50));
            PDFEditWrite.setContainerContent(layer, inside);
            PDFEditWrite.addContentElement(content, last, layer);
        }
    });
    // Calls saved() each time, so that the second picture can show what processDocOC did. At 72
    // dots per inch a point is one pixel, and 25 and 75 lie midway across the squares.
    const auto colors = [&] {
        const Picture picture{outputOf("pdftocairo -png -r 72 -singlefile " + saved() + " -")};
        return picture.colorsAt({{25, 75}, {75, 75}});
    };
    EXPECT_EQ(colors(), "000 fff ");
    // Afterwards the layers are gone but their content is not: the square that was hidden turns
    // black as well.
    PDModel.processDocOC(document);
    EXPECT_FALSE(PDModel.docHasOC(document));
    EXPECT_EQ(colors(), "000 000 ");
}

}
}
