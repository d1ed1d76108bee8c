/*
 * Tests radio button groups on small forms written as PDF source: how new buttons are named, what
 * clicks, a reset and a rename do, and how the styles look when drawn. The fixture makes one group
 * whose buttons are squares of 20 units, side by side from the left edge, so that a test can work
 * out where to sample the picture. Each button can be given its own entries, such as an appearance
 * or a style.
 */
#include "forms/fields/kinds/radio_button/radio_field.h"

#include "forms/fields/testing.h"

namespace {

class RadioFieldTest : public FieldsTest {
protected:
    // A group with these buttons, each written as in a file.
    CRadioField& newGroup(std::initializer_list<std::string> buttons)
    {
        newForm({"<< /T (group) /FT /Btn /Ff 49152 >>"});
        CosObj group = Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0);
        int left = 0;
        for (const std::string& button : buttons) {
            const std::string x = std::to_string(left), right = std::to_string(left + 20);
            // The third button, for example, gets /Rect [40 0 60 20].
            addKid(group,
                "<< /Subtype /Widget /Rect [" + x + " 0 " + right + " 20] " + button + " >>");
            left += 20;
        }
        return static_cast<CRadioField&>(*find("group"));
    }

    static CRadioWidget& button(CRadioField& group, std::uint32_t index)
    {
        return static_cast<CRadioWidget&>(*group.getWidget(index));
    }
    static std::string states(CRadioField& group)
    {
        std::string text;
        for (std::uint32_t i = 0; i < group.getWidgetCount(); ++i) {
            const Atom state = button(group, i).getAppearanceState();
            // A space follows each state, also the last, so the expected strings end in one.
            text += state == Atom::none ? "none" : Core.getAtomString(state);
            text += " ";
        }
        return text;
    }
};

}

TEST_F(RadioFieldTest, NewButtonsTakeTheFirstFreeNumber)
{
    // The last three buttons have no on state: two lack an appearance and one knows only Off. They
    // are named in turn. The third finds 1 taken and gets 2, the fourth passes 2 and 3 and gets 4,
    // the fifth gets 5.
    CRadioField& group = newGroup({"/AP << /N << /Choice1 << >> >> >>",
        "/AP << /N << /Off << >> /Choice3 << >> >> >>", "", "", "/AP << /N << /Off << >> >> >>"});
    std::string names;
    for (std::uint32_t i = 0; i < group.getWidgetCount(); ++i)
        names += bytesOf(button(group, i).getExportValue()) + " ";
    EXPECT_EQ(names, "Choice1 Choice3 Choice2 Choice4 Choice5 ");
    EXPECT_EQ(group.countWidgetsWithExportValue(plain("Choice4")), 1);
    // An empty FormString counts buttons without an on state, and by now each has one.
    EXPECT_EQ(group.countWidgetsWithExportValue({}), 0);
}

TEST_F(RadioFieldTest, AClickTurnsOneButtonOnAndNoneOff)
{
    CRadioField& group = newGroup({"/MK << >>", "/MK << >>"});
    group.regenerateAppearances({}, false);
    EXPECT_EQ(states(group), "Off Off ");
    int changes = 0;
    const TestListener counts{FormsNotification::FieldValueDidChange, [&](auto&) { ++changes; }};
    // The first click turns on button 0, the second moves the choice to button 1, and the third
    // hits the button that is already on and changes nothing. That makes two notifications for
    // three clicks.
    for (const std::uint32_t clicked : {0, 1, 1})
        button(group, clicked).toggle();
    EXPECT_EQ(states(group), "Off Choice2 ");
    EXPECT_EQ(changes, 2);
    EXPECT_TRUE(group.resetToDefault(true));
    EXPECT_EQ(states(group), "Off Off ");
}

TEST_F(RadioFieldTest, AGroupThatIsOnThePageItselfLeavesNothingBehindWhenItIsRenamed)
{
    CRadioField& group = newGroup({"/AP << /N << /a 1 >> >>", "/AP << /N << /b 1 >> >>"});
    const CosObj former = group.getDict();
    // Now the group's own dictionary can pass for a widget annotation too, so the old dictionary
    // must stop leading to a field once the group is renamed.
    Cos.putDictEntry(former, "Subtype"_atom, parse("/Widget"));
    group.setValueText(plain("b"));
    ASSERT_TRUE(group.rename(plain("new"), nullptr, true));
    EXPECT_EQ(GetFieldFromAnnot(PDModel.annotFromCosObj(former)), nullptr);
    EXPECT_FALSE(Cos.dictHasKey(former, "V"_atom));
    EXPECT_EQ(valueOf(find("new")), "b");
}

// A disc or a cross in the middle, and a frame around it
TEST_F(RadioFieldTest, EachStyleOfButtonShowsInOtherPrograms)
{
    CRadioField& group = newGroup({"/MK << /BC [0] >>", "/MK << /BC [0] /CA (8) >>",
        "/MK << /BC [0] /CA (n) >>", "/MK << /BC [0] >>"});
    group.regenerateAppearances({}, false);
    // The fourth button stays off, to show a frame with an empty middle.
    for (std::uint32_t i = 0; i < 3; ++i)
        button(group, i).setAppearanceState(button(group, i).getOnState());
    const PagePicture picture{save()};
    for (int i = 0; i < 4; ++i) {
        const double left = 20 * i;
        EXPECT_EQ(picture.at(left + 10, 10) < 128, i < 3) << i;
        EXPECT_LT(picture.at(left + 0.5, 10), 128) << i;
        // Only the two buttons with a /CA style have a square frame, which darkens the corner. The
        // others are round and leave it light.
        const bool hasCorner = i == 1 || i == 2;
        EXPECT_EQ(picture.at(left + 0.5, 19.5) < 128, hasCorner) << i;
        EXPECT_EQ(button(group, i).getStyleIndex(), i == 1 ? 2 : i == 2 ? 4 : 1);
    }
}
