/*
 * Runs page insertion, deletion and inheritance against real documents through the PDModel, Cos
 * and PeluView tables. The fixture registers listeners for five notifications before a test body
 * starts, and each appends a short code to one shared string, which a test clears and then
 * compares whole. Dictionaries fetched before a change are kept and asked about afterwards, so the
 * tests see what became of the objects and not just the page count. Page indexes count from 0, and
 * an insertion names the page after which it goes, with -1 for the very front.
 */
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/testing.h"

namespace pellumo {
namespace {

// At namespace scope because the listeners are plain function pointers, which can capture nothing,
// and they are registered with null client data.
std::string story; // what the listeners were told

std::string countIn(PDDoc document)
{
    // The count is the one at the time of the call, so "/1 " before and "/2 " after show on which
    // side of the change a listener ran.
    return "/" + std::to_string(PDModel.getPageCount(document)) + " ";
}

class PagesTest : public ModelTest {
protected:
    PagesTest()
    {
        // The unary + turns each lambda into a function pointer, which listen needs to deduce its
        // type and to cast it.
        listen(
            HostNotification::willInsertPages,
            +[](PDDoc document, std::int32_t after, PDDoc source, void*) {
                // An "s" marks an insertion that names a source document; createPage leaves it
                // out, as "15:0/1 " against "15:-1s/2 " shows.
                story += "15:" + std::to_string(after) + (source ? "s" : "") + countIn(document);
            });
        listen(
            HostNotification::didInsertPages,
            +[](PDDoc document, std::int32_t after, PDDoc, std::int32_t first, std::int32_t last,
                 std::int32_t error, void*) {
                story += "16:" + std::to_string(after);
                // The error comes last, so "16:0,0,0,0/2 " reads: after page 0, first 0, last 0,
                // error 0, two pages now.
                for (std::int32_t number : {first, last, error})
                    story += "," + std::to_string(number);
                story += countIn(document);
            });
        listen(
            HostNotification::willDeletePages,
            +[](PDDoc document, std::int32_t first, std::int32_t last, void*) {
                // The page can still be acquired here, since nothing is deleted yet. It must be
                // released again before the listener returns.
                const PDPage page = PDModel.acquirePage(document, first);
                story += "21:" + std::to_string(first) + "-" + std::to_string(last) + " with "
                    + std::to_string(PDModel.getPageAnnotCount(page)) + countIn(document);
                PDModel.releasePage(page);
            });
        listen(
            HostNotification::didDeletePages,
            +[](PDDoc document, std::int32_t first, std::int32_t, std::int32_t, void*) {
                story += "22:" + std::to_string(first) + countIn(document);
            });
        // Listens only so that a "37 " would spoil the expected story if deleting a page told of
        // its annotations.
        listen(
            HostNotification::willRemoveAnnot,
            +[](PDPage, std::int32_t, void*) { story += "37 "; });
        // The string outlives each fixture, so what an earlier test left in it has to go.
        story.clear();
    }
    ~PagesTest() override
    {
        // PeluView keeps its registrations beyond the fixture's life. Each is taken back with the
        // number and the cast pointer it was made with.
        for (const auto& [number, listener] : listeners_)
            PeluView.unregisterNotification(number, nullptr, listener, nullptr);
    }

    std::string numbersOf(PDDoc document, std::initializer_list<CosObj> pages)
    {
        std::string numbers;
        for (const CosObj page : pages)
            numbers += std::to_string(PDModel.pageFromCosObj(page)) + " ";
        // For example "-1 -1 1 of 2": two dictionaries that are no longer pages, one at index 1,
        // two pages in all.
        return numbers += "of " + std::to_string(PDModel.getPageCount(document));
    }

private:
    template <class Listener> void listen(HostNotification number, Listener* listener)
    {
        // Whoever calls the listener has to cast it back to its true signature, so the lambda's
        // parameters must match what the notification passes. The compiler can't check that after
        // this cast.
        listeners_.emplace_back(number, reinterpret_cast<TableRoutine>(listener));
        PeluView.registerNotification(number, nullptr, listeners_.back().second, nullptr);
    }

    std::vector<std::pair<HostNotification, TableRoutine>> listeners_;
};

TEST_F(PagesTest, ComeAndGoInOrder)
{
    const PDDoc document = newDocument(3);
    // Taken before anything moves: the dictionaries stay the same objects while their indexes
    // change.
    const CosObj first = dictionaryOf(document, 0), second = dictionaryOf(document, 1),
                 third = dictionaryOf(document, 2);
    const PDPage held = PDModel.acquirePage(document, 2);
    // createPage returns a page that is held, so it is released at once. The new one takes index 0
    // and pushes the others to 1, 2 and 3.
    PDModel.releasePage(PDModel.createPage(document, -1, {}));
    EXPECT_EQ(numbersOf(document, {first, second, third}), "1 2 3 of 4");
    EXPECT_EQ(PDModel.getPageNumber(held), 3);
    // Both ends are included: indexes 1 and 2 are the former first and second, and the third moves
    // from 3 to 1.
    PDModel.deletePages(document, 1, 2);
    EXPECT_EQ(numbersOf(document, {first, second, third}), "-1 -1 1 of 2");
    PDModel.deletePages(document, 1, 1);
    // A held page whose dictionary is gone can still be asked for its number and must still be
    // released.
    EXPECT_EQ(PDModel.getPageNumber(held), -1);
    EXPECT_EQ(Cos.getObjectType(third), CosKind::null);
    PDModel.releasePage(held);
    // One page is left, so 0 is the sole valid index. The pairs try an end past the last page, a
    // negative start, and a start after the end.
    for (auto [from, to] : {std::pair{0, 1}, {-1, 0}, {1, 0}})
        EXPECT_EQ(catchError([&] { PDModel.deletePages(document, from, to); }), errBadParameter);
    EXPECT_EQ(catchError([&] { PDModel.createPage(document, 1, {}); }), errBadParameter);
    EXPECT_EQ(catchError([&] { PDModel.acquirePage(document, 1); }), errBadParameter);
}

TEST_F(PagesTest, LeaveTheTreeThatTheyMisnameAsTheirParent)
{
    const PDDoc document = newDocument(2);
    const CosObj page = dictionaryOf(document, 0);
    const CosObj parent = Cos.getDictEntry(page, internAtom("Parent"));
    // The page now names its sibling as its parent. Deletion has to find the Kids array that
    // really holds it, which is why the true parent was fetched first.
    Cos.putDictEntry(page, internAtom("Parent"), dictionaryOf(document, 1));
    PDModel.deletePages(document, 0, 0);
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(parent, internAtom("Kids"))), 1);
}

TEST_F(PagesTest, ListenersHearBeforeAndAfter)
{
    const PDDoc document = openForm("libreoffice.pdf"), source = openForm("plain.pdf");
    story.clear();
    PDModel.releasePage(PDModel.createPage(document, 0, {}));
    EXPECT_EQ(story, "15:0/1 16:0,0,0,0/2 ");
    story.clear();
    // Goes to the front, so the deletion below takes this very page, with the two annotations it
    // brought from its source.
    model::insertPages(document, -1, source, 0, 0);
    EXPECT_EQ(story, "15:-1s/2 16:-1,0,0,0/3 ");
    story.clear();
    PDModel.deletePages(document, 0, 0);
    EXPECT_EQ(story, "21:0-0 with 2/3 22:0/2 ") << "and nobody is told of the annotations";
}

TEST_F(PagesTest, DeletedPagesLeaveTheirContentsAndAnnotations)
{
    const PDDoc document = openForm("reportlab.pdf");
    const CosObj page = dictionaryOf(document, 0);
    const CosObj contents = Cos.getDictEntry(page, internAtom("Contents"));
    const CosObj widget = Cos.getArrayItem(Cos.getDictEntry(page, internAtom("Annots")), 0);
    // The document keeps a page once its first one is deleted.
    PDModel.releasePage(PDModel.createPage(document, 0, {}));
    PDModel.deletePages(document, 0, 0);
    EXPECT_EQ(Cos.getObjectType(contents), CosKind::stream);
    EXPECT_EQ(Cos.getObjectType(widget), CosKind::dictionary);
    // The widget still refers to its page, but a reference to an object that is gone reads as
    // null.
    EXPECT_EQ(Cos.getObjectType(Cos.getDictEntry(widget, internAtom("P"))), CosKind::null);
}

TEST_F(PagesTest, InsertedPagesBringTheirFieldsAndNotTheirDocument)
{
    const PDDoc source = openForm("reportlab.pdf"), document = newDocument(1);
    const PDPage elsewhere = PDModel.createPage(source, 0, {});
    const CosObj link
        = PDModel.getAnnotCosObj(PDModel.createPageAnnot(elsewhere, -2, internAtom("Link"), {}));
    const CosDoc objects = PDModel.getCosDoc(source);
    // The null holds the place of the target, which the next lines replace with the source's first
    // page.
    Cos.putDictEntryString(link, "Dest", cos::parseInto(objects, "[null /Fit]"));
    const CosObj destination = Cos.getDictEntry(link, internAtom("Dest"));
    Cos.putArrayItem(destination, 0, dictionaryOf(source, 0));
    PDModel.releasePage(elsewhere);

    // Both source pages go in after page 0 and become pages 1 and 2.
    model::insertPages(document, 0, source, 0, 1);
    const CosObj page = dictionaryOf(document, 1);
    const CosObj annots = Cos.getDictEntry(page, internAtom("Annots"));
    ASSERT_EQ(Cos.getArrayLength(annots), 5);
    const auto parentOf = [&](int index) {
        return Cos.getDictEntry(Cos.getArrayItem(annots, index), internAtom("Parent"));
    };
    EXPECT_EQ(Cos.getObjectDoc(parentOf(0)), PDModel.getCosDoc(document));
    EXPECT_EQ(cos::text(Cos.getDictEntry(parentOf(0), internAtom("T"))), "(person)");
    // The two widgets shared a parent field in the source and must share one copy here, not get
    // one each.
    EXPECT_EQ(parentOf(0), parentOf(1));
    const CosObj kids = Cos.getDictEntry(parentOf(0), internAtom("Kids"));
    ASSERT_EQ(Cos.getArrayLength(kids), 2);
    EXPECT_EQ(Cos.getArrayItem(kids, 1), Cos.getArrayItem(annots, 1));
    // The back reference has to lead to the copied page, not to the one in the source.
    EXPECT_EQ(Cos.getDictEntry(Cos.getArrayItem(annots, 0), internAtom("P")), page);

    const auto targetOfLink = [&](PDDoc where, int linkPage) {
        const CosObj links = Cos.getDictEntry(dictionaryOf(where, linkPage), internAtom("Annots"));
        return Cos.getArrayItem(
            Cos.getDictEntry(Cos.getArrayItem(links, 0), internAtom("Dest")), 0);
    };
    // The link's target was copied in the same call, so the link follows it to the copy.
    EXPECT_EQ(targetOfLink(document, 2), page);
    // This time the link's page comes alone, as page 3, and its target has no counterpart from
    // this call.
    model::insertPages(document, 2, source, 1, 1);
    EXPECT_EQ(Cos.getObjectType(targetOfLink(document, 3)), CosKind::null)
        << "a page that didn't come along";
}

TEST_F(PagesTest, BoxesAndRotationAreInherited)
{
    const PDDoc document = newDocument(1);
    const PDPage page = PDModel.acquirePage(document, 0);
    const CosObj dictionary = PDModel.getPageCosObj(page);
    const CosObj parent = Cos.getDictEntry(dictionary, internAtom("Parent"));
    // The corners are given in reverse. Sorted they are left 10, bottom 10.5, right 90, top 90,
    // and the half is 0x8000 in 16.16 fixed point.
    Cos.putDictEntryString(
        parent, "CropBox", cos::parseInto(PDModel.getCosDoc(document), "[90 90 10 10.5]"));
    EXPECT_EQ(
        PDModel.getCropBox(page), (FixedRect{10 << 16, 90 << 16, 90 << 16, (10 << 16) + 0x8000}));
    // Lies wholly beyond the page's 100 by 100 units, so the getter answers with the full page.
    // The page's own entry also hides the inherited one.
    PDModel.setCropBox(page, {500 << 16, 600 << 16, 600 << 16, 500 << 16});
    EXPECT_EQ(PDModel.getCropBox(page), (FixedRect{0, 100 << 16, 100 << 16, 0}))
        << "a crop box outside the page counts for nothing";
    Cos.putDictEntryString(parent, "Rotate", cos::parseInto(PDModel.getCosDoc(document), "-90"));
    // Angles come back within one turn: -90 + 360 is 270, and below 450 - 360 is 90.
    EXPECT_EQ(PDModel.getPageRotate(page), 270);
    PDModel.setPageRotate(page, 450);
    EXPECT_EQ(PDModel.getPageRotate(page), 90);
    const FixedRect nothing = PDModel.getPageBounds(page);
    // Left beyond right is how bounds that enclose nothing are told, so callers can't take the
    // width as positive.
    EXPECT_GT(nothing.left, nothing.right);
    PDModel.releasePage(page);
}

TEST_F(PagesTest, HeldPagesSurviveTheirDocument)
{
    const PDDoc document = CoreTool.newScratchDoc();
    const PDPage page = PDModel.createPage(document, -1, {});
    // There is nothing to expect in this test: it passes when releasing the page after its
    // document has closed neither raises nor crashes.
    PDModel.closeDoc(document);
    PDModel.releasePage(page);
}

}
}
