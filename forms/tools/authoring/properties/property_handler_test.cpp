/*
 * Drives the properties window and the bar through their controls, as a user would, and compares
 * tabs, enabled states and displayed values with what the widgets then hold. The fixture adds
 * fields to a laid-out document and selects them with pick, which makes the handler update tabs
 * and bar. Steps within a test build on one another, so their order matters. The last two tests
 * call the functions behind orientation and size directly.
 */
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/tools/authoring/fieldspanel/testing.h"
#include "forms/tools/authoring/properties/appearance_values.h"
#include "forms/tools/authoring/properties/general_values.h"
#include "forms/util/pdf/pdf_objects.h"

namespace {

using namespace pellumo::ui;
using testing::HasSubstr;

struct PropertyHandlerTest : LayoutTest {
    // With a star behind the one in front.
    static std::string tabs()
    {
        std::string names;
        // Starting from the General tab, its parent's children give the tabs in their displayed
        // order. Hidden ones are left out.
        for (const auto& tab : findControl("General").parent->children)
            if (tab->visible)
                names += narrow(tab->label) + (tab->isMarked() ? "* " : " ");
        return names;
    }
    WidgetStyle styleOf(PDAnnot widget) const
    {
        WidgetStyle style;
        ReadWidgetStyle(view, widget, style);
        return style;
    }
    // The components not named are zero.
    static constexpr ColorSpec red{ColorSpec::rgb, {fixedOne}};
};

TEST_F(PropertyHandlerTest, TheTabsSuitTheSelection)
{
    const PDAnnot text = add("a"), other = add("b"), box = add("c", "CheckBox"),
                  barcode = add("d", "Barcode");
    pick({text});
    chooseCommand("Properties");
    EXPECT_THAT(describeWindows(), HasSubstr("Text Field Properties\n"));
    // Puts a tab in front that a single text field has and two together don't. The first row below
    // expects it to stay in front, the second expects General to take over.
    clickItem("Validate");
    for (const auto& [widgets, expected] :
        std::initializer_list<std::pair<std::vector<PDAnnot>, const char*>>{
            {{other}, "General Appearance Position Options Actions Format Validate* Calculate "},
            {{text, other}, "General* Appearance Position Options Actions "},
            {{text, box}, "General* Appearance Position Actions "},
            {{add("e", "ListBox")},
                "General* Appearance Position Options Actions Selection Change "},
            {{add("f", "Sig")}, "General* Appearance Position Actions Signed "},
            {{barcode}, "General* Position Options Actions Value "},
            {{barcode, add("g", "Barcode")}, "General* Position Actions "},
        }) {
        pick(widgets);
        EXPECT_EQ(tabs(), expected);
    }

    // An entry in the form dictionary is enough to change the kind of form. Picking the text field
    // again then shows it without Actions, Format, Validate and Calculate.
    const CosDoc objects = PDModel.getCosDoc(document);
    Cos.putDictEntry(
        GetFormDict(objects), "ZRVK_Sivorn"_atom, Cos.newDictionary(objects, false, 0));
    pick({text});
    EXPECT_EQ(tabs(), "General* Appearance Position Options ");
}

TEST_F(PropertyHandlerTest, WhatIsLockedOrSignedCannotBeChanged)
{
    const PDAnnot button = add("a", "Button"), signature = add("b", "Sig");
    pick({button});
    chooseCommand("Properties");
    setItem("lock", "on");
    // Brings the button's own options forward, so that "layo" is checked in a panel and "wfcs" in
    // the bar.
    clickItem("Options");
    EXPECT_TRUE(IsWidgetLocked(button));
    for (const char* item : {"layo", "wfcs"})
        EXPECT_FALSE(findControl(item).isEnabled()) << item;
    chooseCommand("Undo");
    for (const char* item : {"layo", "wfcs"})
        EXPECT_TRUE(findControl(item).isEnabled()) << item;

    pick({signature});
    setItem("lock", "on");
    // Without a signature, unlocking works. After sign, the same two steps leave the field locked.
    setItem("lock", "off");
    EXPECT_FALSE(IsWidgetLocked(signature));
    sign(signature);
    pick({signature, button});
    EXPECT_FALSE(findControl("wfcs").isEnabled());
    setItem("lock", "on");
    setItem("lock", "off");
    EXPECT_TRUE(IsWidgetLocked(signature));
}

TEST_F(PropertyHandlerTest, TheBarWritesOnlyWhatWasChanged)
{
    const PDAnnot bare = add("a"), framed = add("b");
    GetWidgetFromAnnot(framed)->setBorderColor(red);
    GetWidgetFromAnnot(framed)->setBorderStyle({BorderStyle::dashed, 3});
    // One widget without a border and one with a red dashed border of 3, so that a single change
    // has to treat them differently.
    pick({bare, framed});
    setItem("wlws", "2");
    EXPECT_EQ(styleOf(bare).borderColor, ColorSpec{ColorSpec::rgb});
    EXPECT_EQ(styleOf(bare).border, (BorderStyle{BorderStyle::solid, 2}));
    EXPECT_EQ(styleOf(framed).borderColor, red);
    EXPECT_EQ(styleOf(framed).border, (BorderStyle{BorderStyle::dashed, 2}));
    // Returns the framed widget to width 3, which the next step needs to show that a new style
    // keeps each widget's own width.
    chooseCommand("Undo");
    setItem("wlss", "Inset");
    EXPECT_EQ(styleOf(bare).border, (BorderStyle{BorderStyle::inset, 1}));
    EXPECT_EQ(styleOf(framed).border, (BorderStyle{BorderStyle::inset, 3}));
    // Chooses the entry without a line. The style of the border is gone from view because its
    // colour is, and the width control then shows 0.
    setItem("wlss", "#1");
    EXPECT_FALSE(styleOf(framed).hasBorder());
    EXPECT_EQ(valueOf("wlws"), "0");

    setItem("fnpp", "Courier");
    EXPECT_EQ(styleOf(framed).text.font, "Courier"_atom);
    // The rows depend on their order. 1 and 400 are brought to the limits 2 and 300, and the two
    // unusable texts after them show 300 because that size is still in force.
    for (const auto& [typed, shown] : {std::pair{"12.5", "12.5"}, {"1", "2"}, {"400", "300"},
             {"1.2.3", "300"}, {"big", "300"}, {"Auto", "Auto"}}) {
        setItem("fste", typed);
        EXPECT_EQ(valueOf("fste"), shown);
    }

    chooseCommand("Properties");
    clickItem("Appearance");
    // A size set in the window's Appearance tab has to reach the bar as well.
    setItem("size", "14");
    EXPECT_EQ(valueOf("fste"), "14");

    const PDAnnot box = add("c", "CheckBox");
    // The text field comes first but doesn't settle the matter; the check box after it disables
    // the font. In the next selection the signature comes first and decides, so the check box
    // behind it has no say.
    pick({bare, box});
    EXPECT_FALSE(findControl("fnpp").isEnabled());
    pick({add("d", "Sig"), box});
    EXPECT_TRUE(findControl("fnpp").isEnabled());
    EXPECT_FALSE(findControl("fste").isEnabled());
}

TEST_F(PropertyHandlerTest, WithoutWidgetsTheBarHasTheToolsDefaults)
{
    const PDAnnot widget = add("a", "ListBox");
    PeluView.setActiveTool(PeluView.getToolByType("ListBox"_atom), true);
    EXPECT_THAT(describeWindows(), HasSubstr("List Box Properties Bar\n"));
    // With no widget selected, the colour goes into the defaults for list boxes. The list box
    // already on the page must stay without a fill.
    setItem("wfcs", "#ff0000");
    EXPECT_EQ(ReadTypeAppearanceDefaults("ListBox"_atom).fillColor, red);
    EXPECT_FALSE(styleOf(widget).hasFill());
}

TEST_F(PropertyHandlerTest, OrientationsCountFromThePage)
{
    // With the page turned by 90, a widget rotation of 90 is index 0, and 45 is no quarter turn
    // and gives -1. Writing index 1 adds one quarter to the page's: 90 + 90 = 180.
    Cos.putDictEntry(PDModel.getPageCosObj(page(0).get()), "Rotate"_atom,
        Cos.newInteger(PDModel.getCosDoc(document), false, 90));
    CWidget& widget = *GetWidgetFromAnnot(add("a"));
    EXPECT_EQ(OrientationIndexFromRotation(widget, 90), 0);
    EXPECT_EQ(OrientationIndexFromRotation(widget, 45), -1);
    CPropUtilsBasic::writeRotation(widget, 1);
    EXPECT_EQ(widget.getRotation(), 180);
}

TEST_F(PropertyHandlerTest, AWidgetOfAnotherSizeIsDrawnAnew)
{
    CWidget& widget = *GetWidgetFromAnnot(add("a"));
    CPropUtilsAppearance::writeBorderColor(widget, red);
    // Only left and width are given: the right edge becomes -10 + 50 = 40, while 300 and 200 stay.
    // The appearance must be 50 wide too, which shows it was redrawn and not just stretched.
    SetWidgetRect(widget, {.left = fixedFromInt(-10), .width = fixedFromInt(50)});
    EXPECT_EQ(PDModel.getAnnotRect(widget.getAnnot()),
        (FixedRect{fixedFromInt(-10), fixedFromInt(300), fixedFromInt(40), fixedFromInt(200)}));
    EXPECT_EQ(widthOf(GetFormXObjectBounds(widget.getCurrentAppearance())), fixedFromInt(50));
}

}
