/*
 * Checks annotations from creation to removal through the PDModel table: identity and order,
 * notifications, copies and export, handlers, looks and layers. The fixture gives each test a
 * document of two pages and a handle of the first, to which add() adds. Listeners and handlers are
 * functions without captures, so what they record goes to static strings, which are cleared first.
 * Some tests write to the Cos objects directly, as code does that passes the model by.
 */
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/optional_content.h"
#include "pellumo/model/testing.h"

namespace pellumo {
namespace {

constexpr std::int32_t atEnd = -2;

class AnnotationsTest : public ModelTest {
protected:
    ~AnnotationsTest() override { PDModel.releasePage(page); }

    PDAnnot add(std::int32_t after = atEnd, const char* type = "Square")
    {
        // The rectangle goes left, top, right, bottom in 16.16 fixed point: 10 wide and 20 high.
        return PDModel.createPageAnnot(page, after, internAtom(type), {0, 20 << 16, 10 << 16, 0});
    }

    // page is acquired from document, so document has to be declared first.
    PDDoc document = newDocument(2);
    PDPage page = PDModel.acquirePage(document, 0);
};

TEST_F(AnnotationsTest, AreTheSameHoweverTheyAreReached)
{
    const PDAnnot annotation = add();
    const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    EXPECT_TRUE(PDModel.annotsEqual(PDModel.getPageAnnot(page, 0), annotation));
    EXPECT_TRUE(PDModel.annotsEqual(PDModel.annotFromCosObj(dictionary), annotation));
    EXPECT_FALSE(PDModel.annotsEqual(add(), annotation));
    EXPECT_TRUE(PDModel.isAnnotValid(annotation));
    EXPECT_FALSE(PDModel.isAnnotValid(CoreTool.getNullAnnot()));
    EXPECT_TRUE(PDModel.annotsEqual(CoreTool.getNullAnnot(), nullptr));
}

TEST_F(AnnotationsTest, KeepTheirOrder)
{
    // b and d go to the end, a to the front, and c behind index 1, where b stands by then, which
    // gives a, b, c, d.
    const PDAnnot b = add(), d = add(), a = add(-1), c = add(1);
    const auto order = [&] {
        // The indexes of a, b, c and d are joined without a gap, so 0-112 reads 0, -1, 1, 2.
        std::string text;
        for (PDAnnot annotation : {a, b, c, d})
            text += std::to_string(PDModel.getPageAnnotIndex(page, annotation));
        return text;
    };
    EXPECT_EQ(order(), "0123");
    PDModel.removePageAnnot(page, 1);
    EXPECT_EQ(order(), "0-112");
    // Others write to the array too.
    const CosObj annots = Cos.getDictEntry(PDModel.getPageCosObj(page), internAtom("Annots"));
    // The array becomes d, c, a. Its length stays 3, so only a look at the found index shows that
    // the order is out of date: a was at 0, where d stands now.
    Cos.putArrayItem(annots, 0, PDModel.getAnnotCosObj(d));
    Cos.putArrayItem(annots, 2, PDModel.getAnnotCosObj(a));
    EXPECT_EQ(order(), "2-110");
    Cos.insertArrayItem(annots, 0, PDModel.getAnnotCosObj(b));
    EXPECT_EQ(order(), "3021");
    // One of them stands there twice.
    Cos.insertArrayItem(annots, 4, PDModel.getAnnotCosObj(b));
    // The array is b, d, c, a, b, and the first place of b counts.
    EXPECT_EQ(order(), "3021");
    // d, c, a, b remain, and the length fits again. b is found at 3 only because removing an
    // annotation that stood there twice makes the order be read anew.
    PDModel.removePageAnnot(page, 0);
    EXPECT_EQ(order(), "2310");
    const PDPage other = PDModel.acquirePage(document, 1);
    EXPECT_EQ(PDModel.getPageAnnotIndex(other, a), -1);
    EXPECT_EQ(PDModel.getPageAnnotCount(other), 0);
    PDModel.releasePage(other);
    // 4 is one past the last index, and add(4) would need index 5 in an array of 4.
    for (int index : {-1, 4})
        EXPECT_EQ(catchError([&] { PDModel.getPageAnnot(page, index); }), errBadParameter);
    EXPECT_EQ(catchError([&] { add(4); }), errBadParameter);
}

TEST_F(AnnotationsTest, TellWhatHappensToThem)
{
    static std::string story;
    story.clear();
    const auto added = +[](PDAnnot annotation, PDPage where, void*) {
        story += "added " + std::to_string(PDModel.getPageAnnotIndex(where, annotation));
    };
    // Sent before the removal, so the count still includes the annotation, whereas didAddAnnot
    // comes when the new one already has its index.
    const auto leaves = +[](PDPage where, std::int32_t index, void*) {
        story += " leaves " + std::to_string(index) + " of "
            + std::to_string(PDModel.getPageAnnotCount(where));
    };
    // Adds the flags to the key: the 4 after F shows that the notification comes after the write.
    const auto changed = +[](PDAnnot annotation, Atom key, void*) {
        story += std::string{" "} + Core.getAtomString(key) + " "
            + std::to_string(PDModel.getAnnotFlags(annotation));
    };
    const std::pair<HostNotification, TableRoutine> listeners[]
        = {{HostNotification::didAddAnnot, reinterpret_cast<TableRoutine>(added)},
            {HostNotification::willRemoveAnnot, reinterpret_cast<TableRoutine>(leaves)},
            {HostNotification::didChangeAnnot, reinterpret_cast<TableRoutine>(changed)}};
    for (auto [number, listener] : listeners)
        PeluView.registerNotification(number, nullptr, listener, nullptr);
    const PDAnnot annotation = add();
    PDModel.setAnnotFlags(annotation, 4);
    PDModel.setAnnotRect(annotation, {0, 5, 5, 0});
    PDModel.removePageAnnot(page, 0);
    for (auto [number, listener] : listeners)
        PeluView.unregisterNotification(number, nullptr, listener, nullptr);
    EXPECT_EQ(story, "added 0 F 4 Rect 4 leaves 0 of 1");
    EXPECT_EQ(PDModel.getAnnotRect(annotation), (FixedRect{0, 5, 5, 0}));
}

TEST_F(AnnotationsTest, AreCopiedToOtherDocuments)
{
    const PDAnnot annotation = add();
    const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    Cos.putDictEntryString(dictionary, "NM", cos::parseInto(PDModel.getCosDoc(document), "(id)"));
    const PDAnnotCopy copy = PDModel.copyAnnot(page, annotation);
    // The copy has to hold without the original on its page.
    PDModel.removePageAnnot(page, 0);

    const PDDoc target = newDocument(1);
    const PDPage there = PDModel.acquirePage(target, 0);
    const FixedPoint centre{50 << 16, 50 << 16};
    ASSERT_TRUE(PDModel.canPasteAnnot(there, &centre, copy));
    const PDAnnot pasted = PDModel.pasteAnnot(there, &centre, copy);
    PDModel.destroyAnnotCopy(copy);
    EXPECT_EQ(PDModel.getPageAnnotIndex(there, pasted), 0);
    // 10 by 20 around the centre (50, 50) gives 45 to 55 across and 40 to 60 upward.
    EXPECT_EQ(PDModel.getAnnotRect(pasted), (FixedRect{45 << 16, 60 << 16, 55 << 16, 40 << 16}));
    const CosObj entries = PDModel.getAnnotCosObj(pasted);
    EXPECT_EQ(Cos.getDictEntry(entries, internAtom("P")), PDModel.getPageCosObj(there));
    // NM has to be unique among the annotations of a page, so a pasted one must not bring it
    // along.
    EXPECT_FALSE(Cos.dictHasKeyString(entries, "NM"));
    PDModel.releasePage(there);
}

TEST_F(AnnotationsTest, AreExportedWithTheirPages)
{
    const CosDoc file = PDModel.getCosDoc(document);
    const PDAnnot note = add(atEnd, "Text"), popup = add(atEnd, "Popup");
    Cos.putDictEntryString(PDModel.getAnnotCosObj(note), "Popup", PDModel.getAnnotCosObj(popup));
    Cos.putDictEntryString(PDModel.getAnnotCosObj(popup), "Parent", PDModel.getAnnotCosObj(note));
    // The popup comes twice and the widget is no comment, so 2 of the 4 are exported.
    const PDAnnot all[] = {note, popup, popup, add(atEnd, "Widget")};
    // The second page lists all four, though they were added to the first: Page follows this table
    // and becomes 1.
    const AnnotsOfPage pages[] = {{}, {4, all}};
    std::uint32_t status = 0;
    const CosDoc fdf = PDModel.exportAnnotsFDF(document, 0, 0, 0, 0, 0, pages, &status);
    const auto entry = [](CosObj dictionary, const char* key) {
        return cos::getDictEntry(dictionary, internAtom(key));
    };
    const CosObj annots = entry(entry(cos::getDocRoot(fdf), "FDF"), "Annots");
    ASSERT_EQ(cos::getArrayLength(annots), 2);
    const CosObj first = cos::getArrayItem(annots, 0), second = cos::getArrayItem(annots, 1);
    EXPECT_EQ(cos::getObjectDoc(first), fdf);
    EXPECT_EQ(cos::getInteger(entry(second, "Page")), 1);
    // References between exported annotations lead to the copies, while P, which leads to a page
    // of the source, is gone.
    EXPECT_EQ(entry(first, "Popup"), second);
    EXPECT_EQ(entry(second, "Parent"), first);
    EXPECT_FALSE(cos::dictHasKeyString(first, "P"));
    EXPECT_EQ(cos::getObjectDoc(PDModel.getAnnotCosObj(note)), file);
    cos::closeDocument(fdf);
}

TEST_F(AnnotationsTest, HandlersOfTheirTypeDecide)
{
    static std::string calls;
    calls.clear();
    AnnotHandler handler;
    handler.getType = [](AnnotHandler*) { return internAtom("TestType"); };
    handler.canCopy = [](AnnotHandler*, PDPage, PDAnnot) { return true; };
    handler.copy = [](AnnotHandler*, PDPage, PDAnnot) -> void* { return &calls; };
    // Refuses a paste with a centre, so that the test gets either outcome by passing a point or
    // null.
    handler.canPaste
        = [](AnnotHandler*, PDPage, const FixedPoint* centre, void*) { return centre == nullptr; };
    handler.paste = [](AnnotHandler*, PDPage where, const FixedPoint*, void*) {
        calls += "paste ";
        return PDModel.getPageAnnot(where, 0);
    };
    handler.destroyData
        = [](AnnotHandler*, void* data) { calls += data == &calls ? "destroy" : "?"; };
    handler.getAppearance = [](AnnotHandler*, PDAnnot annotation, void*, std::int32_t mode) {
        calls += "mode " + std::to_string(mode) + " ";
        return PDModel.getAnnotCosObj(annotation);
    };
    PDModel.registerAnnotHandler(&handler);
    EXPECT_EQ(PDModel.getAnnotHandlerByType(internAtom("TestType")), &handler);

    const PDAnnot annotation = add(atEnd, "TestType");
    // What the handler returns is passed on, here the annotation's own dictionary, though that is
    // no stream.
    EXPECT_EQ(model::getAnnotAppearance(annotation), PDModel.getAnnotCosObj(annotation));
    const PDAnnotCopy copy = PDModel.copyAnnot(nullptr, annotation);
    const FixedPoint point;
    EXPECT_FALSE(PDModel.isAnnotValid(PDModel.pasteAnnot(page, &point, copy)));
    EXPECT_EQ(PDModel.pasteAnnot(page, nullptr, copy), annotation);
    PDModel.destroyAnnotCopy(copy);
    EXPECT_EQ(calls, "mode 1 paste destroy");
    handler = {};
}

// Other viewers show no look of a popup's own, so nobody would expect one on a signed page.
TEST_F(AnnotationsTest, WindowsOfCommentsHaveNoLook)
{
    const CosDoc file = PDModel.getCosDoc(document);
    const CosObj none = cos::getNullObject(),
                 look = Cos.newStream(file, true, nullptr, 0, false, none, none, 0);
    // Both types get the same look, so only the type can make the difference.
    for (const char* type : {"Square", "Popup"}) {
        const PDAnnot annotation = add(atEnd, type);
        Cos.putDictEntryString(
            PDModel.getAnnotCosObj(annotation), "AP", cos::parseInto(file, "<</Type /Look>>"));
        Cos.putDictEntryString(
            cos::getDictEntry(PDModel.getAnnotCosObj(annotation), internAtom("AP")), "N", look);
        EXPECT_EQ(model::getAnnotAppearance(annotation), *type == 'P' ? none : look) << type;
    }
}

TEST_F(AnnotationsTest, LayersHideThem)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj on = Cos.newDictionary(objects, true, 1),
                 off = Cos.newDictionary(objects, true, 1);
    const std::string onText = std::to_string(Cos.getObjectNumber(on)) + " 0 R";
    const std::string offText = std::to_string(Cos.getObjectNumber(off)) + " 0 R";
    Cos.putDictEntryString(Cos.getDocRoot(objects), "OCProperties",
        cos::parseInto(objects, "<< /D << /OFF [" + offText + "] >> >>"));
    // Each level names the one below three times, so 30 levels come to about 2 * 10^14 operands if
    // each is visited. All of them are on, so And can't stop early at one that is off.
    CosObj nested = on; // 3^30 operands
    for (int depth = 0; depth < 30; ++depth) {
        const CosObj outer = Cos.newArray(objects, true, 4);
        Cos.putArrayItem(outer, 0, Cos.newName(objects, false, internAtom("And")));
        for (const int operand : {1, 2, 3})
            Cos.putArrayItem(outer, operand, nested);
        nested = outer;
    }
    const std::string endless = std::to_string(Cos.getObjectNumber(nested)) + " 0 R";
    const PDAnnot annotation = add();
    // Without P, one group that is on is enough. AllOff holds because its single group is off, and
    // AnyOff fails because its group is on. VE is an expression: And of on and Not off is true, Or
    // of off and Not on is false.
    for (auto [layer, isVisible] : std::initializer_list<std::pair<std::string, bool>>{
             {onText, true},
             {offText, false},
             {"<< /Type /OCMD /VE " + endless + " >>", true},
             {"null", true},
             {"<< /Type /OCMD /OCGs [" + onText + " " + offText + "] >>", true},
             {"<< /Type /OCMD /P /AllOn /OCGs [" + onText + " " + offText + "] >>", false},
             {"<< /Type /OCMD /P /AllOff /OCGs " + offText + " >>", true},
             {"<< /Type /OCMD /P /AnyOff /OCGs " + onText + " >>", false},
             {"<< /Type /OCMD /VE [/And " + onText + " [/Not " + offText + "]] >>", true},
             {"<< /Type /OCMD /VE [/Or " + offText + " [/Not " + onText + "]] >>", false},
         }) {
        // The text is parsed as the only item of an array, which lets references, null and
        // dictionaries be taken out in the same way.
        Cos.putDictEntryString(PDModel.getAnnotCosObj(annotation), "OC",
            Cos.getArrayItem(cos::parseInto(objects, "[" + layer + "]"), 0));
        EXPECT_EQ(PDModel.isAnnotVisible(annotation, PDModel.getOCContext(document)), isVisible)
            << layer;
    }
}

TEST_F(AnnotationsTest, PaperHasLayersOfItsOwn)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj group = Cos.newDictionary(objects, true, 1);
    const std::string name = std::to_string(Cos.getObjectNumber(group)) + " 0 R";
    // BaseState gives the state of the group, and AS changes it only for its event and the
    // categories it names. The third case stays on because its event is View, the fourth stays off
    // because its usage says nothing about Print, and in the last one Zoom turns off what Print
    // turns on.
    for (auto [state, events, usage, isOnPaper] :
        std::initializer_list<std::tuple<std::string, std::string, const char*, bool>>{
            {"OFF", "/Event /Print /Category [/Print]", "/Print << /PrintState /ON >>", true},
            {"ON", "/Event /Print /Category [/Print]", "/Print << /PrintState /OFF >>", false},
            {"ON", "/Event /View /Category [/Print]", "/Print << /PrintState /OFF >>", true},
            {"OFF", "/Event /Print /Category [/Print]", "/View << /ViewState /ON >>", false},
            {"ON", "/Event /Print /Category [/Print /Zoom]",
                "/Print << /PrintState /ON >> /Zoom << /min 2 >>", false},
        }) {
        Cos.putDictEntryString(
            group, "Usage", cos::parseInto(objects, std::string{"<< "} + usage + " >>"));
        Cos.putDictEntryString(Cos.getDocRoot(objects), "OCProperties",
            cos::parseInto(objects,
                "<< /OCGs [" + name + "] /D << /BaseState /" + state + " /AS [<< " + events
                    + " /OCGs [" + name + "] >>] >> >>"));
        EXPECT_EQ(model::groupsOnPaper(document).size(), isOnPaper ? 1U : 0U)
            << state << events << usage;
    }
}

}
}
