/*
 * Changes pages and annotations through the host and checks what becomes of the document's fields.
 * Most of the checks compare the whole form as one text, from list() or calculationOrder(). Both
 * read the fixture's `document` and `tree`, which newForm and insertPage turn to another document,
 * so a test keeps its source in a variable before it makes the target. The fixture answers the
 * alerts and counts them.
 */
#include "forms/fields/tree/field_tree_notifications.h"

#include "forms/fields/testing.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"

namespace {

class FieldTreeNotificationsTest : public FieldsTest {
protected:
    static void SetUpTestSuite()
    {
        FieldsTest::SetUpTestSuite();
        followPages();
    }

    void SetUp() override
    {
        FieldsTest::SetUp();
        // Each alert is answered with 1 and the wish not to see it again, which the second
        // insertion of the first test relies on.
        pellumo::ui::person().answerAlert = [this](const pellumo::ui::Alert&) {
            ++alerts;
            return pellumo::ui::AlertAnswer{1, true};
        };
    }
    void TearDown() override
    {
        // The answer holds `this`, so it must not outlive the test. The remembered choice goes as
        // well, or a later test would count no alert.
        pellumo::ui::person() = {};
        pellumo::ui::setAlertChoice("InsertPagesResultedInFieldNameCollisions", 0);
        FieldsTest::TearDown();
    }

    // The fields with their values, and how many widgets those have that have several.
    std::string list()
    {
        std::string text;
        for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i) {
            CPDField* field = tree->getTerminalField(i);
            text += bytesOf(field->getFullName()) + "=" + valueOf(field);
            // A single widget isn't marked; two give "same=old x2; ".
            if (field->getWidgetCount() > 1)
                text += " x" + std::to_string(field->getWidgetCount());
            text += "; ";
        }
        return text;
    }

    std::string calculationOrder()
    {
        // A form without a CO array gives an empty text. The names are computed from the
        // dictionaries, whether or not field objects exist for them.
        CosObj order = Cos.getDictEntry(tree->getFormDict(), "CO"_atom);
        std::string names;
        for (int i = 0; IsArray(order) && i < Cos.getArrayLength(order); ++i)
            names += bytesOf(tree->computeFullName(Cos.getArrayItem(order, i))) + " ";
        return names;
    }

    // The page of the first document before the one of the second.
    void insertPage(PDDoc target, PDDoc source)
    {
        // -1 puts the source's page 0 before the target's first page, so the new widgets stand on
        // page 0.
        pellumo::model::insertPages(target, -1, source, 0, 0);
        document = target;
        tree = GetAllFields(target, true);
    }

    int alerts = 0;
};

// Entries of a text field with a calculation action, without name or brackets; the test puts those
// around them.
constexpr const char* calculated
    = "/Subtype /Widget /FT /Tx /AA << /C << /S /JavaScript /JS (1) >> >>";

}

// Six widgets come and three stay. `same` joins the text field of that name, which keeps `old`,
// and the two kids of `group` are new. adoptWidgetAnnot refuses the rest: `other` is a signature
// whose name is taken, `signed` has its signature already, and the last one has no name.
TEST_F(FieldTreeNotificationsTest, InsertedWidgetsJoinTheFormOrLeaveThePage)
{
    newForm({"<< /T (same) /FT /Tx /V (new) /Subtype /Widget >>",
        "<< /T (other) /FT /Sig /Subtype /Widget >>", "<< /T (group) /TU (a hint) /FT /Tx >>",
        "<< /T (signed) /FT /Sig /V << /Type /Sig >> /Subtype /Widget >>",
        "<< /Subtype /Widget >>"});
    CosObj fields = Cos.getDictEntry(tree->getFormDict(), "Fields"_atom);
    addKid(Cos.getArrayItem(fields, 2), "<< /T (a) /V (1) /Subtype /Widget >>");
    addKid(Cos.getArrayItem(fields, 2), "<< /T (b) /V (2) /Subtype /Widget >>");
    PDDoc source = document;

    newForm({"<< /T (same) /FT /Tx /V (old) /Subtype /Widget >>",
        "<< /T (other) /FT /Tx /V (text) /Subtype /Widget >>"});
    EXPECT_EQ(list(), "other=text; same=old; ");
    insertPage(document, source);
    EXPECT_EQ(list(), "group.a=1; group.b=2; other=text; same=old x2; ");
    const PDPage page = PDModel.acquirePage(document, 0);
    EXPECT_EQ(PDModel.getPageAnnotCount(page), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_NE(GetWidgetFromAnnot(PDModel.getPageAnnot(page, i)), nullptr);
    PDModel.releasePage(page);
    EXPECT_EQ(alerts, 1);
    // This time all three that stay meet a field of their name, yet the count of alerts remains 1.
    insertPage(document, source);
    EXPECT_EQ(alerts, 1) << "he had asked not to see it again";
    EXPECT_EQ(list(), "group.a=1 x2; group.b=2 x2; other=text; same=old x3; ");
}

// The listener runs while the first widget is being adopted and asks for the field of each
// annotation on the page. That makes field objects for dictionaries that are still to be adopted,
// and adoptWidgetAnnot has to forget them again.
TEST_F(FieldTreeNotificationsTest, ListenersMayLookAtWidgetsThatAreYetToCome)
{
    newForm({"<< /T (group) /FT /Tx >>"});
    CosObj group = Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0);
    addKid(group, "<< /T (a) /V (1) /Subtype /Widget >>");
    addKid(group, "<< /T (b) /V (2) /Subtype /Widget >>");
    PDDoc source = document;
    newForm({});
    const TestListener looks{FormsNotification::FieldWasAdded, [](auto& record) {
                                 const PDPage page = PDModel.acquirePage(record.document, 0);
                                 for (int i = 0; i < PDModel.getPageAnnotCount(page); ++i)
                                     EXPECT_NE(
                                         GetFieldFromAnnot(PDModel.getPageAnnot(page, i)), nullptr);
                                 PDModel.releasePage(page);
                             }};
    insertPage(document, source);
    EXPECT_EQ(list(), "group.a=1; group.b=2; ");
    // Both kids came under one `group`, not under one each.
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom)), 1);
}

// `never` has a calculation but no place in its source's CO. Adopting it as a new field adds it to
// the order at first, so the merge afterwards has to leave it out.
TEST_F(FieldTreeNotificationsTest, InsertedFieldsAreCalculatedInTheOrderOfTheirSource)
{
    const auto field = [](const char* name) {
        return std::string{"<< /T ("} + name + ") " + calculated + " >>";
    };
    // Appends the root fields at these places to CO, so {1, 0} gives y and then x.
    const auto order = [&](std::initializer_list<int> places) {
        CosObj array = GetOrCreateArrayEntry(tree->getFormDict(), "CO"_atom);
        for (int place : places)
            Cos.insertArrayItem(array, Cos.getArrayLength(array),
                Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), place));
    };
    newForm({field("x"), field("y"), field("never")});
    order({1, 0});
    PDDoc source = document;
    newForm({field("own")});
    order({0});
    insertPage(document, source);
    EXPECT_EQ(calculationOrder(), "own y x ");
}

TEST_F(FieldTreeNotificationsTest, FieldsGoWithTheirPagesUnlessTheyAreLocked)
{
    newForm({"<< /T (one) /FT /Tx /Subtype /Widget >>", "<< /T (two) /FT /Tx >>"});
    CosObj two = Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 1);
    addKid(two, "<< /Subtype /Widget >>");
    // Comes behind page 0 and so becomes page 1.
    PDModel.releasePage(PDModel.createPage(document, 0, {0, fixedOne, fixedOne, 0}));
    const PDPage last = PDModel.acquirePage(document, 1);
    PDAnnot second = PDModel.createPageAnnot(last, -2, "Widget"_atom, {});
    EXPECT_EQ(PDModel.getAnnotFlags(second), 4U) << "printed, and on its page";
    EXPECT_EQ(
        Cos.getDictEntry(PDModel.getAnnotCosObj(second), "P"_atom), PDModel.getPageCosObj(last));
    tree->addWidgetToField(plain("two"), "Tx"_atom, second);
    EXPECT_EQ(list(), "one=; two= x2; ");

    SetFieldLockProp(second, 1);
    // The annotation leaves its page, but the lock on `two` keeps the widget in the field, which
    // still counts two.
    PDModel.removePageAnnot(last, 0);
    PDModel.releasePage(last);
    EXPECT_EQ(list(), "one=; two= x2; ");
    SetFieldLockProp(second, 0);
    // The page has lost the annotation already, so the tree is told directly.
    tree->removeWidgetAnnot(second, true);
    EXPECT_EQ(list(), "one=; two=; ");

    SetDocFieldLockProp(document, 1);
    PDModel.deletePages(document, 1, 1);
    EXPECT_EQ(list(), "one=; two=; ");
    SetDocFieldLockProp(document, 0);
    // A blank page goes behind page 0 first, so that the document still has one when page 0 is
    // deleted with the last two widgets.
    PDModel.releasePage(PDModel.createPage(document, 0, {0, fixedOne, fixedOne, 0}));
    PDModel.deletePages(document, 0, 0);
    EXPECT_EQ(list(), "");
}

TEST_F(FieldTreeNotificationsTest, AFieldIsDeletedByTakingItsWidgetsFromTheirPages)
{
    openFields("test-forms/widget-on-no-page.pdf");
    // Its widget stands on no page and can't be taken from one, so the answer is false and the
    // field stays.
    EXPECT_FALSE(tree->deleteFieldAnnots(find("hidden")));
    EXPECT_TRUE(tree->deleteFieldAnnots(find("shown")));
    EXPECT_EQ(list(), "hidden=two; ");

    openFields("test-forms/reportlab.pdf");
    EXPECT_TRUE(tree->deleteFieldAnnots(find("person")));
    EXPECT_EQ(find("person"), nullptr);
    // Two of the five fields with widgets were under `person`; the other groups have the remaining
    // three.
    EXPECT_EQ(tree->getTerminalFieldCount(), 3U);
    EXPECT_TRUE(tree->deleteFieldAnnots(tree->getRoot()));
    EXPECT_EQ(list(), "");
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom)), 0);

    for (const char* damaged : {"kids-without-names", "missing-parents", "no-type", "same-name"}) {
        openFields(std::string{"test-forms/"} + damaged + ".pdf");
        // Reading a damaged form can raise an error. It is caught here, so that the deletion
        // starts from a tree that was loaded.
        tryHost([&] { tree->load(); });
        EXPECT_TRUE(tree->deleteFieldAnnots(tree->getRoot())) << damaged;
        EXPECT_EQ(list(), "") << damaged;
    }
}
