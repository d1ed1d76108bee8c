/*
 * Builds structure trees through PDSWrite and reads them back through PDSRead, and once through
 * pdfinfo on a saved file. The fixture begins each test with a root and one Document element below
 * it, and its helpers add elements and tagged text. The tests cover the order of reading, the keys
 * that lead from annotations to their elements, and the lookup of ids.
 */
#include "pellumo/content/testing.h"

namespace pellumo {
namespace {

class StructureTest : public PageContentsTest {
protected:
    static const std::uint8_t* bytes(const char* text)
    {
        // Just another view of the same characters, so the text has to outlive the call that gets
        // it.
        return reinterpret_cast<const std::uint8_t*>(text);
    }

    CosObj newElement(CosObj parent, const char* type)
    {
        const CosObj element = PDSWrite.newStructElement(document);
        PDSWrite.setStructElementType(element, internAtom(type));
        // The root takes its kids through an entry of its own. The comparison is with the member,
        // so a test that makes a new root has to assign it there.
        if (parent == root)
            PDSWrite.insertStructKid(root, last, element);
        else
            PDSWrite.insertElementKid(parent, last, element);
        return element;
    }

    // A text as marked content, and as a kid of the element.
    void appendTagged(PageContent content, CosObj element, std::string_view text, int number, int y)
    {
        const Released<ContentElement> container{
            PDFEditWrite.newContainer(internAtom("Content"), nullptr, true)};
        const Released<PageContent> inside{PDFEditWrite.newContent()};
        append(inside, newText(font, text, 10, y));
        PDFEditWrite.setContainerContent(container, inside);
        PDFEditWrite.addContentElement(content, last, container);
        // The number given here is the marked content's number within its page or form. The
        // reference is needed only until the kid is inserted, and is freed by hand.
        const MarkedContentRef reference = PDSWrite.newMarkedContentRef(container, objects, number);
        PDSWrite.insertMarkedContentKid(element, last, reference);
        PDSWrite.freeMarkedContentRef(reference);
    }

    std::string kinds(CosObj element)
    {
        std::string all;
        // A null result asks for the kind alone. Each kind is followed by a space, so two pieces
        // of marked content give "MC MC ".
        for (std::int32_t i = 0; i < PDSRead.getStructElemKidCount(element); ++i)
            all += std::string{Core.getAtomString(PDSRead.getStructElemKid(element, i, nullptr))}
                + " ";
        return all;
    }

    // The order of these members matters: newElement compares with root and adds to it, so root
    // must be set before body.
    CosObj root = PDSWrite.createStructTreeRoot(document);
    CosObj body = newElement(root, "Document");
    Released<ContentFont> font{
        PDFEditWrite.newFont(internAtom("Helvetica"), internAtom("WinAnsiEncoding"), objects)};
};

TEST_F(StructureTest, TaggedPagesAreReadInTheOrderOfTheirTree)
{
    Cos.putDictEntry(Cos.getDocRoot(objects), internAtom("MarkInfo"),
        cos::parseInto(objects, "<< /Marked true >>"));
    // Makes Field stand for a standard type, and pdfinfo then prints it as Div.
    PDSWrite.mapRole(PDSWrite.createRoleMap(root), internAtom("Field"), internAtom("Div"));
    const CosObj field = newElement(body, "Field"), heading = newElement(body, "H1");
    PDSWrite.setStructElementAlt(field, bytes("A name"), 6);
    // The texts are drawn in the opposite order to their names, so reading by page contents
    // instead of by the tree would fail the test.
    edit(0, [&](PageContent content) {
        appendTagged(content, field, "second", 0, 20);
        appendTagged(content, heading, "first", 1, 60);
    });
    // A form on another page, whose marked content has numbers of its own.
    edit(1, [&](PageContent content) {
        const Released<PageContent> inside{PDFEditWrite.newContent()};
        const Released<ContentElement> container{
            PDFEditWrite.newContainer(internAtom("Content"), nullptr, true)};
        const Released<PageContent> text{PDFEditWrite.newContent()};
        append(text, newText(font, "third", 0, 0));
        PDFEditWrite.setContainerContent(container, text);
        // Number 0 is already used by "second" on the first page. The two stay apart because this
        // one is tied to its form.
        const MarkedContentRef reference = PDSWrite.newMarkedContentRef(container, objects, 0);
        PDFEditRead.acquireObject(container);
        const CosObj form = newForm(inside, container);
        // Page and form are set before the kid is inserted, and both are read back from it further
        // down.
        PDFEditWrite.setContentPage(inside, dictionaryOf(document, 1));
        PDFEditWrite.setContentForm(inside, form);
        PDSWrite.insertMarkedContentKid(field, last, reference);
        PDSWrite.freeMarkedContentRef(reference);
        constexpr FixedMatrix identity;
        append(content, PDFEditWrite.newFormElement(form, nullptr, &identity));
    });
    PDSWrite.removeElementKid(body, heading);
    // The heading was made after the field; -1 puts it in front, so the tree gives "first" before
    // "second".
    PDSWrite.insertElementKid(body, -1, heading);
    EXPECT_EQ(kinds(field), "MC MC ");
    StructKid kid;
    PDSRead.readStructElemKid(field, 1, &kid);
    EXPECT_EQ(kid.page, dictionaryOf(document, 1));
    EXPECT_NE(kid.form, nullptr);

    const std::string read = outputOf("pdfinfo -struct-text " + saved());
    EXPECT_EQ(
        read, "Document\n  H1 (block)\n    \"first\"\n  Div\n    \"second\"\n    \"third\"\n");
}

TEST_F(StructureTest, KeysOfParentsAreNeverGivenOutTwice)
{
    const PDPage page = PDModel.acquirePage(document, 0);
    const auto keyOf = [](PDAnnot annotation) {
        const CosObj key
            = Cos.getDictEntry(PDModel.getAnnotCosObj(annotation), internAtom("StructParent"));
        // A missing key gives -1, which is below the keys compared at the end.
        return Cos.getObjectType(key) == CosKind::integer ? Cos.getInteger(key) : -1;
    };
    const auto tagged = [&](CosObj parent) {
        const PDAnnot annotation
            = PDModel.createPageAnnot(page, -2, internAtom("Widget"), {0, fixedOne, fixedOne, 0});
        PDSWrite.insertObjectRefKid(
            parent, last, PDModel.getAnnotCosObj(annotation), PDModel.getPageCosObj(page));
        return annotation;
    };
    // Both annotations get their keys from the same tree, before one of them is taken out.
    const PDAnnot kept = tagged(body), removed = tagged(body);
    EXPECT_EQ(PDSRead.getObjectParent(PDModel.getAnnotCosObj(kept)), body);
    PDSWrite.removeObjectRefKid(body, PDModel.getAnnotCosObj(removed));
    EXPECT_EQ(kinds(body), "OBJR ");
    // Taking the kid out must also cut the way back from the annotation to its element.
    EXPECT_EQ(
        Cos.getObjectType(PDSRead.getObjectParent(PDModel.getAnnotCosObj(removed))), CosKind::null);

    PDSWrite.detachElement(body);
    PDSWrite.removeRootKid(root, body);
    PDSWrite.removeStructTreeRoot(document);
    // The old tree is gone, yet the annotations remain on the page. A new root that began counting
    // afresh could give a key that one of them still carries.
    root = PDSWrite.createStructTreeRoot(document);
    EXPECT_GT(keyOf(tagged(newElement(root, "Document"))), std::max(keyOf(kept), keyOf(removed)));
    PDModel.releasePage(page);
}

TEST_F(StructureTest, ElementsAreFoundByTheirIds)
{
    std::vector<CosObj> elements;
    for (int i = 0; i < 1000; ++i) {
        elements.push_back(newElement(body, "Div"));
        // 7919 has no factor in common with 1000, so each id from f0 to f999 comes once but out of
        // order: f0, f919, f838 and so on. The id tree has to sort them in as they come.
        const std::string id = "f" + std::to_string(i * 7919 % 1000);
        PDSWrite.setStructElementId(
            elements.back(), bytes(id.c_str()), static_cast<std::int32_t>(id.size()));
    }
    const CosObj seventh = PDSRead.findElementById(root, bytes("f7"), 2);
    ASSERT_EQ(Cos.getObjectType(seventh), CosKind::dictionary);
    // Detaching an element must take its id out of the tree as well, as the next lookup shows.
    PDSWrite.detachElement(seventh);
    EXPECT_EQ(Cos.getObjectType(PDSRead.findElementById(root, bytes("f7"), 2)), CosKind::null);
    // A tree that leads back to itself ends all the same.
    PDSWrite.insertElementKid(elements[1], last, body);
    // The body is now also a kid of one of its own kids. Detaching has to go through all that is
    // below it, which removes f8, without going round for ever.
    PDSWrite.detachElement(body);
    EXPECT_EQ(Cos.getObjectType(PDSRead.findElementById(root, bytes("f8"), 2)), CosKind::null);
}

}
}
