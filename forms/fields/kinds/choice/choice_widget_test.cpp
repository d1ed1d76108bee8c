/*
 * Draws combo boxes and list boxes from small PDF dictionaries and checks the content streams that
 * come out. The fixture builds a form with one field "a", has it drawn, clears the modified flag
 * and hands out the field's first widget, so a test sees just the effects of its own calls. List
 * boxes are checked for scrolling and selection, combo boxes for the text they show and for the
 * appearance they keep while being edited. Appearances for the screen must leave both the
 * dictionary and the modified flag alone.
 */
#include "forms/fields/kinds/choice/choice_widget.h"

#include "forms/fields/testing.h"
#include "forms/host/values/stream_data.h"

namespace {

class ChoiceWidgetTest : public FieldsTest {
protected:
    // A drawn widget with these entries, 80 by 50 points unless they say otherwise.
    CChoiceBasedWidget& newWidget(const std::string& entries)
    {
        // The entries come last because tests repeat keys such as /Opt and /MK to replace the ones
        // given here.
        newForm({"<< /T (a) /FT /Ch /Subtype /Widget /Rect [10 10 90 60] /DA (/Helv 10 Tf 0 g) "
                 "/MK << /BC [0] >> /Opt [[(1) (One)] [(2) (Two)] (3) (4) (5) (6) (7) (8) (9) (X)] "
            + entries + " >>"});
        find("a")->regenerateAppearances({}, false);
        PDModel.clearDocFlags(document, docModified);
        // The cast holds because /FT /Ch makes the field a combo box or a list box.
        return static_cast<CChoiceBasedWidget&>(*find("a")->getWidget(0));
    }

    static std::string contentOf(CosObj appearance)
    {
        return IsNull(appearance) ? "nothing" : ReadStreamData(appearance);
    }
    static std::string shownIn(CWidget& widget) { return contentOf(widget.getCurrentAppearance()); }
    static bool has(const std::string& content, const char* part)
    {
        return content.find(part) != std::string::npos;
    }
    bool isModified() const { return PDModel.getDocFlags(document) & docModified; }
};

}

// Four rows fit, and a part of the fifth one.
TEST_F(ChoiceWidgetTest, AListIsScrolledToItsSelectionAndNeverTooFar)
{
    // Options count from 0, so (8) is row 7. Ten rows with four in sight give 6 as the last top
    // row, which is where 8 and 25 end up. Row 4 for (5) is only partly visible from the top, so
    // the list scrolls to it. From top row 4, row 5 is in sight and nothing moves, while row 2
    // lies above and becomes the top.
    for (const auto& [entries, top] : std::initializer_list<std::pair<const char*, unsigned>>{
             {"", 0},
             {"/TI 3", 3},
             {"/TI 8", 6},
             {"/TI 25", 6},
             {"/TI -2", 0},
             {"/V (8)", 6},
             {"/V (5)", 4},
             {"/TI 4 /V (6)", 4},
             {"/TI 4 /V (3)", 2},
             {"/TI 25 /I [900]", 6},
         }) {
        CWidget& widget = newWidget(entries);
        EXPECT_EQ(static_cast<CLstBxField*>(widget.getField())->getTopIndex(), top) << entries;
    }
    EXPECT_FALSE(has(shownIn(newWidget("/Opt []")), "Tj"));
}

TEST_F(ChoiceWidgetTest, SelectedRowsStandOut)
{
    CWidget& widget = newWidget("/Ff 2097152 /V [(1) (3) (5)]");
    const std::string content = shownIn(widget);
    std::size_t bands = 0;
    // The string matches a rectangle 78 wide and 11 and a fraction high, which is the band behind
    // one selected row.
    for (std::size_t at = 0; (at = content.find("78 11.", at)) != std::string::npos; ++at)
        ++bands;
    EXPECT_EQ(bands, 3u) << content; // the last row is cut off
    EXPECT_TRUE(has(content, "(One)"));
    EXPECT_FALSE(has(content, "(1)"));
    EXPECT_FALSE(has(content, "(6)")); // below the edge
}

TEST_F(ChoiceWidgetTest, AComboBoxShowsTheTextOfItsItemOrWhatWasTyped)
{
    // The value wins over /I: (2) with /I [0] still shows the second item. A value that matches no
    // option is shown as it was typed.
    for (const auto& [value, shown] : std::initializer_list<std::pair<const char*, const char*>>{
             {"/V (2)", "(Two)"},
             {"/V (2) /I [0]", "(Two)"},
             {"/V (typed)", "(typed)"},
             {"/V [(2)]", "(Two)"},
         })
        for (const char* look : {"", "/MK 0 /AP 0", "/MK << /R 90 >>"}) {
            const std::string content
                = shownIn(newWidget(std::string{"/Ff 131072 "} + value + look));
            EXPECT_TRUE(has(content, shown)) << value << look << content;
        }
    // Without a text drawContent returns before it begins the variable text, so the marker is
    // missing too.
    EXPECT_FALSE(has(shownIn(newWidget("/Ff 131072")), "Tx"));
}

TEST_F(ChoiceWidgetTest, WhatIsShownWhileEditingFollowsTheValue)
{
    auto& widget = static_cast<CComboWidget&>(newWidget("/Ff 131072 /V (1)"));
    const ColorSpec none{ColorSpec::transparent};
    const Fixed width = fixedFromInt(15);
    EXPECT_TRUE(IsNull(widget.getEditAppearance(width, none, none)));
    CosObj appearance = widget.buildEditAppearance(width, none, none);
    EXPECT_TRUE(has(contentOf(appearance), "(One)"));
    EXPECT_EQ(widget.getEditAppearance(width, none, none), appearance);
    EXPECT_FALSE(isModified());

    // Drawing the field anew drops the kept edit appearance, which would still show the old value.
    widget.getField()->setValueText(plain("2"));
    widget.getField()->regenerateAppearances({}, false);
    EXPECT_TRUE(IsNull(widget.getEditAppearance(width, none, none)));
    widget.buildEditAppearance(width, none, none);
    // A question with another width also throws the kept appearance away, so the next one with the
    // right width finds nothing either.
    EXPECT_TRUE(IsNull(widget.getEditAppearance(width + 1, none, none)));
    EXPECT_TRUE(IsNull(widget.getEditAppearance(width, none, none)));
    // 70 of the 80 points are reserved, too many for the text, yet such a drawing must not change
    // what wasTextCut says.
    widget.buildEditAppearance(fixedFromInt(70), none, none);
    EXPECT_FALSE(widget.wasTextCut()) << "the page has no arrow beside it";
}

TEST_F(ChoiceWidgetTest, LooksForTheScreenLeaveTheFileAlone)
{
    for (const char* entries : {"/Ff 131072 /V (2)", "/V (8)"}) {
        CWidget& widget = newWidget(entries);
        // The first drawing may have stored the top row. With the entry gone, a list that writes
        // it while drawing for the screen is found out below.
        Cos.removeDictEntry(find("a")->getDict(), "TI"_atom);
        PDModel.clearDocFlags(document, docModified);
        CosObj bare = widget.getStateAppearance(2);
        EXPECT_TRUE(has(contentOf(bare), "Tx"));
        EXPECT_FALSE(has(contentOf(bare), "re\ns")); // the border
        EXPECT_EQ(widget.getStateAppearance(2), bare);
        EXPECT_TRUE(
            IsNull(widget.getHighlightAppearance(nullptr, nullptr, Atom::none, Atom::none)));
        ColorSpec red;
        red.set(ColorSpec::rgb, fixedOne);
        CosObj colored = widget.getHighlightAppearance(&red, nullptr, Atom::none, Atom::none);
        EXPECT_TRUE(has(contentOf(colored), "1 0 0 RG"));
        EXPECT_TRUE(has(contentOf(colored), "Tx"));
        EXPECT_FALSE(Cos.dictHasKey(find("a")->getDict(), "TI"_atom));
        EXPECT_FALSE(isModified());
    }
}

TEST_F(ChoiceWidgetTest, AHiddenWidgetIsDrawnWhenItIsShownAgain)
{
    CWidget& widget = newWidget("/F 2 /V (2)");
    EXPECT_EQ(shownIn(widget), "nothing");
    // The widget was hidden when the form was drawn, so it has no appearance until clearing the
    // flag makes one.
    widget.setAnnotFlags(annotHidden, CWidget::clearAnnotFlags);
    EXPECT_TRUE(has(shownIn(widget), "(Two)"));
}
