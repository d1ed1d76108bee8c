/*
 * Checks, through the host's own calls, that installed handlers carry form fields and actions
 * through copy and paste, and that a widget's rotation is reckoned against its page. The fixture
 * installs the widget handler on top of the common form setup, and the tests then build a small
 * form, copy from it, change or replace the form, and paste. What is expected is read back from
 * the field tree and the raw dictionaries, so that both must agree with what the host was told.
 */
#include "forms/fields/base/annot_handler.h"

#include "forms/fields/testing.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/annot_views.h"

namespace {

class AnnotHandlerTest : public FieldsTest {
protected:
    void SetUp() override
    {
        FieldsTest::SetUp();
        InstallWidgetAnnotHandler();
    }

    PDAnnot widgetOf(const char* name) { return find(name)->getWidget(0)->getAnnot(); }

    // As the host does when the user copies and pastes. Null when it is refused.
    PDAnnot pasteCopy(PDAnnot annotation, const FixedPoint* centre = nullptr)
    {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
        // The deleter hands the copy back on every way out, also when the paste is refused. As the
        // page is declared first, it is still held when the copy goes.
        const std::unique_ptr<std::remove_pointer_t<PDAnnotCopy>, void (*)(PDAnnotCopy)> copy{
            PDModel.copyAnnot(page.get(), annotation),
            [](PDAnnotCopy copy) { PDModel.destroyAnnotCopy(copy); }};
        // The host asks before it pastes, so a refusal shows here as null, with nothing pasted.
        if (!copy || !PDModel.canPasteAnnot(page.get(), centre, copy.get()))
            return nullptr;
        return PDModel.pasteAnnot(page.get(), centre, copy.get());
    }
};

constexpr FixedRect rectOf(int left, int bottom, int right, int top)
{
    // The arguments come in the order of a Rect array, left, bottom, right, top, while the members
    // begin with left and top.
    return {.left = fixedFromInt(left),
        .top = fixedFromInt(top),
        .right = fixedFromInt(right),
        .bottom = fixedFromInt(bottom)};
}

}

TEST_F(AnnotHandlerTest, APastedWidgetJoinsItsField)
{
    newForm({"<< /T (a) /FT /Tx /V (text) /Subtype /Widget /Rect [10 20 30 50] >>"});
    const FixedPoint centre{fixedFromInt(60), fixedFromInt(70)};
    PDAnnot pasted = pasteCopy(widgetOf("a"), &centre);
    ASSERT_TRUE(pasted);
    // The rectangle is 20 wide and 30 high and keeps that size around the centre: 60 - 10 = 50 to
    // 70 across, 70 - 15 = 55 to 85 upwards.
    EXPECT_EQ(PDModel.getAnnotRect(pasted), rectOf(50, 55, 70, 85));
    CPDField* field = find("a");
    ASSERT_EQ(field->getWidgetCount(), 2u);
    EXPECT_EQ(field->getWidget(1)->getAnnot(), pasted);
    // Both widgets now belong to one field, so they need ids that tell them apart.
    EXPECT_NE(field->getWidget(1)->getWidgetId(), field->getWidget(0)->getWidgetId());
    EXPECT_EQ(valueOf(field), "text");
}

TEST_F(AnnotHandlerTest, OfButtonsThatAreAllCutAndPastedTheSameOneIsOn)
{
    for (const auto& [entries, count, on] :
        std::initializer_list<std::tuple<const char*, std::uint32_t, std::uint32_t>>{
            {"/Opt [(OK)] /V /s0", 1, 0},
            {"/Ff 49152 /Opt [(A) (B) (C)] /V /s1", 3, 1},
            {"/Ff 49152 /Opt [(x) (x)] /V /s1", 2, 1},
        }) {
        newForm({"<< /T (a) /FT /Btn " + std::string{entries} + " >>"});
        const CosObj own
            = Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0);
        // Kid i has the states Off and s<i>, so a V of /s1 means the widget with index 1.
        for (std::uint32_t i = 0; i < count; ++i)
            addKid(own,
                "<< /Subtype /Widget /Rect [0 0 9 9] /AP << /N << /Off 0 /s" + std::to_string(i)
                    + " 1 >> >> >>");
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
        std::vector<PDAnnotCopy> copies;
        for (std::uint32_t i = 0; i < count; ++i)
            copies.push_back(PDModel.copyAnnot(page.get(), find("a")->getWidget(i)->getAnnot()));
        // Index 0 is always the next one, as those behind it move up. With its last widget the
        // field itself goes, so the pastes below have just the copies to restore it from.
        while (CPDField* left = find("a"))
            tree->removeWidgetAnnot(left->getWidget(0)->getAnnot(), true);
        for (PDAnnotCopy copy : copies) {
            EXPECT_TRUE(PDModel.pasteAnnot(page.get(), nullptr, copy));
            PDModel.destroyAnnotCopy(copy);
        }
        // The pastes went in the order of copying, so index i is again the widget that had the
        // state s<i>. The case of two equal options shows that the state can't be told from the
        // option's text.
        for (std::uint32_t i = 0; i < count; ++i)
            EXPECT_EQ(Cos.getNameAtom(
                          Cos.getDictEntry(find("a")->getWidget(i)->getAnnotDict(), "AS"_atom))
                    != "Off"_atom,
                i == on)
                << entries << i;
    }
}

TEST_F(AnnotHandlerTest, AWidgetIsNotPastedWhereItsNameIsTaken)
{
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget >>"});
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
    PDAnnotCopy copy = PDModel.copyAnnot(page.get(), widgetOf("a"));
    // The copy was taken while the field was called a. If it looked up the name later, it would
    // find b, and no clash with the signature field of the next form.
    find("a")->rename(plain("b"), nullptr, false);
    newForm({"<< /T (a) /FT /Sig /Subtype /Widget >>"});
    const HeldPage other = HeldPage::own(PDModel.acquirePage(document, 0));
    EXPECT_FALSE(PDModel.canPasteAnnot(other.get(), nullptr, copy));
    PDModel.destroyAnnotCopy(copy);
}

TEST_F(AnnotHandlerTest, ActionsAreCopiedWhole)
{
    InstallFormActionHandlers();
    newForm({});
    PDAction action = PDModel.actionFromCosObj(
        parse("<< /S /JavaScript /JS (x) /Next << /S /ResetForm /Fields [(a)] >> >>"));
    ActionClipboard copy = PDModel.copyAction(action);
    // The second form stands in for another document, and the copy has to outlive the first.
    newForm({});
    PDAction pasted = PDModel.pasteAction(document, copy);
    PDModel.destroyActionCopy(copy);
    CosObj object = PDModel.getActionCosObj(pasted);
    EXPECT_EQ(Cos.getObjectDoc(object), PDModel.getCosDoc(document));
    EXPECT_EQ(pellumo::cos::text(Cos.getDictEntry(object, "Next"_atom)),
        "<</S /ResetForm/Fields [(a)]>>");
    pellumo::model::destroyActionHandlers();
}

TEST_F(AnnotHandlerTest, AWidgetStandsOnATurnedPage)
{
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget >>"});
    const HeldPage page = HeldPage::own(PDModel.acquirePage(document, 0));
    // The page's rotation is taken from the widget's, modulo 360: 0 - 90 gives 270, and 90 - 270
    // gives 180. 45 is no quarter turn and counts as 0.
    for (const auto& [pageRotation, rotation, expected] :
        {std::array{270, 90, 180}, {90, 0, 270}, {0, 45, 0}, {0, 360, 0}}) {
        PDModel.setPageRotate(page.get(), pageRotation);
        EXPECT_EQ(GetRotationRelativeToPage(widgetOf("a"), rotation, 0), expected);
    }
    // The last round left page 0 unturned, where 90 would give 90, so the 0 comes from the page
    // number.
    EXPECT_EQ(GetRotationRelativeToPage(widgetOf("a"), 90, 5), 0) << "there is no such page";
}
