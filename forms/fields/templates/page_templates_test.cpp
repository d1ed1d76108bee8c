/*
 * Runs templates through their life in real documents: naming, hiding and showing, refusals,
 * spawning with fields and actions, and drawing; the last test renames fields in an action. Most
 * tests begin with newTemplate, which makes a document of two pages with the template first. They
 * then compare the one-line summaries of `describe` and `fieldNames`, or look at fields,
 * dictionaries and the saved file. SetUpTestSuite connects the handlers through which names and
 * widgets follow their pages.
 */
#include "forms/fields/testing.h"

#include "forms/fields/actions/action_field_names.h"
#include "forms/fields/base/annot_handler.h"
#include "forms/fields/templates/page_templates.h"
#include "forms/fields/templates/template_names.h"
#include "forms/fields/templates/template_spawning.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/util/pdf/held_page.h"

namespace {

class PageTemplatesTest : public FieldsTest {
protected:
    static void SetUpTestSuite()
    {
        FieldsTest::SetUpTestSuite();
        followPages();
        // Without this registration the name "t" would outlive its page when the test of hiding
        // and showing deletes it.
        InitPageTemplates();
        InstallWidgetAnnotHandler();
    }

    // Two pages, the first one with the fields and a template of that name.
    void newTemplate(std::initializer_list<std::string> fields, const FormString& name)
    {
        // The form brings the first page. The second, 100 by 100 points, goes after it and is
        // released at once, as only the document has to keep it.
        newForm(fields);
        PDModel.releasePage(
            PDModel.createPage(document, 0, {0, fixedFromInt(100), fixedFromInt(100), 0}));
        const auto page = HeldPage::own(PDModel.acquirePage(document, 0));
        ASSERT_TRUE(SetPageTemplateName(document, name, page.get()));
    }

    std::string describe() const
    {
        // Gives for example "2 pages: b" or "1 pages: t (hidden)", in the order of the template
        // indexes.
        std::string text = std::to_string(PDModel.getPageCount(document)) + " pages:";
        for (std::int32_t i = 0; i < CountTemplates(document); ++i) {
            const FormString name = GetTemplateNameAt(document, i);
            text += " " + bytesOf(name) + (IsTemplateVisible(document, name) ? "" : " (hidden)");
        }
        return text;
    }

    std::string fieldNames()
    {
        std::string names;
        for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i) {
            CPDField* field = tree->getTerminalField(i);
            // The number after a name counts its widgets: "A2" is one field A that is shown in two
            // places.
            names += bytesOf(field->getFullName()) + std::to_string(field->getWidgetCount()) + " ";
        }
        return names;
    }
};

FormString utf16(const std::string& text)
{
    return FormString::plain(text).as(FormString::utf16);
}

}

TEST_F(PageTemplatesTest, PagesHaveOneNameInEitherEncoding)
{
    newTemplate({}, plain("a"));
    // The name was set in the other encoding, so the lookup has to compare the text and not the
    // bytes.
    EXPECT_FALSE(IsNull(FindTemplate(document, utf16("a"))));
    const auto page = HeldPage::own(PDModel.acquirePage(document, 0));
    EXPECT_TRUE(SetPageTemplateName(document, utf16("b"), page.get()));
    EXPECT_EQ(describe(), "2 pages: b");
    EXPECT_EQ(bytesOf(GetPageTemplateName(page.get())), "b");
    // The second name has replaced the first, which is no longer there to be removed.
    EXPECT_FALSE(RemoveTemplateName(document, plain("a")));
    EXPECT_TRUE(RemoveTemplateName(document, plain("b")));
    EXPECT_EQ(describe(), "2 pages:");
}

TEST_F(PageTemplatesTest, ATemplateIsHiddenAndShownWithItsFields)
{
    newTemplate({"<< /T (a) /FT /Tx /V (kept) /Subtype /Widget /Rect [0 0 9 9] >>"}, plain("t"));
    // An entry of the page itself, which shows below that more than the fields survives being
    // hidden and shown again.
    Cos.putDictEntry(dictionaryOf(document, 0), "CropBox"_atom, parse("[10 10 90 90]"));
    CWidget* widget = find("a")->getWidget(0);

    EXPECT_TRUE(SetTemplateVisible(document, plain("t"), false));
    EXPECT_EQ(describe(), "1 pages: t (hidden)");
    // While the template is hidden its field and widget live on, but the widget belongs to no
    // page, which reads as -1.
    EXPECT_EQ(widget->getPageIndex(), -1);
    EXPECT_FALSE(HideTemplate(document, plain("t")));

    EXPECT_TRUE(SetTemplateVisible(document, plain("t"), true));
    EXPECT_EQ(describe(), "2 pages: t");
    // The page was the first one and comes back as the last, so its index is now 1.
    EXPECT_EQ(widget->getPageIndex(), 1);
    EXPECT_EQ(valueOf(find("a")), "kept");
    EXPECT_EQ(pellumo::cos::text(Cos.getDictEntry(dictionaryOf(document, 1), "CropBox"_atom)),
        "[10 10 90 90]");

    // Deleting the visible page takes both the template's name and the field with it.
    PDModel.deletePages(document, 1, 1);
    EXPECT_EQ(describe(), "1 pages:");
    EXPECT_EQ(find("a"), nullptr);
}

TEST_F(PageTemplatesTest, ARefusedPageStaysATemplate)
{
    newTemplate({"<< /T (a) /FT /Tx /Subtype /Widget >>"}, plain("t"));
    // Only the template's own page is left. Hiding it would leave the document without pages, and
    // showing it fails because it is already visible.
    PDModel.deletePages(document, 1, 1);
    EXPECT_FALSE(HideTemplate(document, plain("t"))); // the last page
    EXPECT_FALSE(ShowTemplate(document, plain("t")));
    EXPECT_FALSE(HideTemplate(document, plain("other")));
    EXPECT_EQ(describe(), "1 pages: t");
    EXPECT_EQ(find("a")->getWidget(0)->getPageIndex(), 0);
}

TEST_F(PageTemplatesTest, SpawnedFieldsHaveNamesOfTheirOwn)
{
    constexpr std::uint32_t newPage = spawnAnnots | spawnNewPage;
    newTemplate(
        {"<< /T (A) /FT /Tx /V (1) /Subtype /Widget /Rect [10 10 30 20] "
         "/A << /S /Hide /T [(B) (A) (other)] /Next << /S /ResetForm /Fields [(B)] >> >> >>",
            "<< /T (B) /FT /Tx /Subtype /Widget /Rect [10 30 30 40] >>"},
        plain("t"));
    // Spawning has to give the same result from the visible page and from the hidden template.
    // After the second round the template stays hidden.
    for (const bool visible : {true, false}) {
        SetTemplateVisible(document, plain("t"), visible);
        const std::string prefix = visible ? "P0.t." : "P1.t.";
        ASSERT_TRUE(
            SpawnPageFromTemplate(document, document, plain("t"), 0, newPage, plain(prefix)));
        CPDField* copy = find(prefix + "A");
        ASSERT_TRUE(copy);
        EXPECT_EQ(valueOf(copy), "1");
        // The new page comes right after page 0 in both rounds.
        EXPECT_EQ(copy->getWidget(0)->getPageIndex(), 1);
        EXPECT_EQ(PDModel.getAnnotRect(copy->getWidget(0)->getAnnot()),
            PDModel.getAnnotRect(find("A")->getWidget(0)->getAnnot()));
        CosObj action = Cos.getDictEntry(copy->getWidget(0)->getAnnotDict(), "A"_atom);
        EXPECT_EQ(pellumo::cos::text(Cos.getDictEntry(action, "T"_atom)),
            "[(" + prefix + "B) (" + prefix + "A) (other)]");
        EXPECT_EQ(pellumo::cos::text(
                      Cos.getDictEntry(Cos.getDictEntry(action, "Next"_atom), "Fields"_atom)),
            "[(" + prefix + "B)]");
    }
    EXPECT_EQ(fieldNames(), "A1 B1 P0.t.A1 P0.t.B1 P1.t.A1 P1.t.B1 ");
    // Without a prefix the copies keep the names of the originals and become further widgets of A
    // and B, so no field is added but both counts rise to 2.
    ASSERT_TRUE(SpawnPageFromTemplate(document, document, plain("t"), 0, newPage));
    EXPECT_EQ(fieldNames(), "A2 B2 P0.t.A1 P0.t.B1 P1.t.A1 P1.t.B1 ");

    const int count = PDModel.getPageCount(document);
    // Refused are a call that asks neither for a new page nor for drawing over one, a page index
    // one past the end, and an unknown template. None of them may leave a page behind.
    EXPECT_FALSE(SpawnPageFromTemplate(document, document, plain("t"), 0, spawnAnnots));
    EXPECT_FALSE(
        SpawnPageFromTemplate(document, document, plain("t"), count, spawnAnnots | spawnOverPage));
    EXPECT_FALSE(SpawnPageFromTemplate(document, document, plain("none"), 0, newPage));
    EXPECT_EQ(PDModel.getPageCount(document), count);
}

TEST_F(PageTemplatesTest, ATemplateIsDrawnOnItsPageOrOverAnother)
{
    newTemplate({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [10 10 30 20] >>"}, plain("a template"));
    // A black square, drawn by the resources of all pages
    CosDoc objects = PDModel.getCosDoc(document);
    const auto newContents
        = [&](const std::string& content) { return MakeCosStringOrStream(objects, content, 0); };
    for (const int page : {0, 1})
        Cos.removeDictEntry(dictionaryOf(document, page), "Resources"_atom);
    // The resources stand in the parent node, from which the pages inherit them. Content that is
    // drawn elsewhere must still find /Solid.
    Cos.putDictEntry(Cos.getDictEntry(dictionaryOf(document, 0), "Parent"_atom), "Resources"_atom,
        parse("<< /ExtGState << /Solid << /ca 1 >> >> >>"));
    Cos.putDictEntry(
        dictionaryOf(document, 0), "Contents"_atom, newContents("/Solid gs 20 40 20 20 re f"));
    // The other page leaves its graphics state turned upside down.
    Cos.putDictEntry(dictionaryOf(document, 1), "Contents"_atom,
        newContents("/Solid gs -1 0 0 -1 100 100 cm 0 0 10 10 re f"));

    CosObj content = Cos.getNullObject();
    for (const auto& [page, flags] :
        std::initializer_list<std::pair<int, std::uint32_t>>{{1, spawnOverPage}, {1, spawnNewPage}})
        ASSERT_TRUE(SpawnPageFromTemplate(document, document, plain("a template"), page,
            spawnContent | spawnAnnots | flags, plain("new."), &content));
    // Both calls use the same prefix, so the copy over page 1 and the one on the new page are
    // widgets of one field.
    EXPECT_EQ(find("new.a")->getWidgetCount(), 2);
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(dictionaryOf(document, 1), "Contents"_atom)), 4);

    const std::string file = save();
    EXPECT_EQ(std::system(("qpdf --check " + file + " >/dev/null").c_str()), 0);
    // These are the template, the page it was drawn over, and the new page after that; PagePicture
    // counts from 1. Each must show the template's square at 30, 50, and only the middle one its
    // own square at 95, 95.
    for (const int page : {0, 1, 2}) {
        const PagePicture picture{file, page + 1};
        EXPECT_EQ(picture.at(30, 50), 0) << page;
        EXPECT_EQ(picture.at(50, 50), 255) << page;
        EXPECT_EQ(picture.at(95, 95), page == 1 ? 0 : 255) << page;
    }
}

TEST_F(PageTemplatesTest, RenamingEndsWhereActionsLeadBack)
{
    newForm({});
    CosObj action
        = CopyCosObject(PDModel.getCosDoc(document), parse("<< /S /Hide /T (a) >>"), false, true);
    // The action is its own successor, so following Next without remembering where one has been
    // would never end.
    Cos.putDictEntry(action, "Next"_atom, action);
    NewFieldNames names;
    names.add(utf16("a"), plain("b"));
    RenameFieldInActions(action, names);
    EXPECT_EQ(pellumo::cos::text(Cos.getDictEntry(action, "T"_atom)), "(b)");
}
