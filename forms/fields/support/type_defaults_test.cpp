/*
 * Looks at the defaults from both ends: the preferences as text, through `stored`, and the widgets
 * that are drawn with them. The tests cover fields drawn without stored looks, the merging of
 * borders, values that are too short, and the menu item that makes a selected widget the model of
 * later ones. TearDown writes empty values to the keys of the text and radio button sections, so
 * that what one test stores doesn't shape the fields of the next.
 */
#include "forms/fields/support/type_defaults.h"

#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/tools/authoring/editmode/testing.h"

namespace {

class TypeDefaultsTest : public EditModeTest {
protected:
    static std::string stored(const char* section, const char* key)
    {
        // HostMemory takes over the text that the host returns. Null is reported as "absent",
        // which keeps a missing key apart from an empty value.
        const HostMemory<char> text{PeluView.getStringPref(section, key)};
        return text ? text.get() : "absent";
    }

    void TearDown() override
    {
        for (const char* section : {"Tx Properties", "RadioButton Properties"})
            for (const char* key : {"BorderColor", "BkgndColor", "TextColor", "Border", "TextFont",
                     "TextSize", "NativeDigits", "APOptions", "WidgetSize", "Tx", "RadioButton"})
                WritePref(section, key, {});
        EditModeTest::TearDown();
    }
};

TEST_F(TypeDefaultsTest, NewFieldsLookAsSuitsTheirType)
{
    newDocument();
    for (const auto& [type, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"Tx", "border  fill  style 0 Helvetica 12"},
             {"Button", "border  fill 0.753 g  style 0 Helvetica-Bold 12"},
             {"RadioButton", "border 0 g  fill 1 g  style 3 ZapfDingbats 0"},
             {"ListBox", "border  fill 1 g  style 0 Helvetica 12"},
         }) {
        CWidget* widget = GetWidgetFromAnnot(draw(type, ""));
        WidgetStyle style;
        widget->getBorderColor(style.borderColor);
        widget->getBackgroundColor(style.fillColor);
        widget->getBorderStyle(style.border);
        widget->getTextAttributes(style.text);
        std::ostringstream look;
        look << "border " << ColorToOperatorText(style.borderColor, true) << " fill "
             << ColorToOperatorText(style.fillColor, true) << " style " << style.border.style << ' '
             << Core.getAtomString(style.text.font) << ' ' << style.text.fontSize / 65536.0;
        EXPECT_EQ(look.str(), expected) << type;
    }
    // Nobody stored this border explicitly: drawing the radio button did, with inset (3) and the
    // default width of 1.
    EXPECT_EQ(stored("RadioButton Properties", "Border"), "3 1");
    EXPECT_EQ(ReadTypeAppearanceDefaults("Tx"_atom).text.fontSize, 0) << "unlike a new field's";
}

TEST_F(TypeDefaultsTest, ABorderKeepsWhatIsNotGivenAndShortValuesReadAsZero)
{
    // No border is stored yet, so the inset style and width 1 are made up first, and only the
    // width is replaced.
    StoreBorderDefault("RadioButton"_atom, {BorderStyle::keepStyle, 2});
    EXPECT_EQ(stored("RadioButton Properties", "Border"), "3 2");
    StoreBorderDefault("RadioButton"_atom, {BorderStyle::dashed, BorderStyle::keepWidth});
    EXPECT_EQ(stored("RadioButton Properties", "Border"), "1 2");
    // Two values where four are expected: green and blue read as 0, which leaves pure red.
    WritePref("Tx Properties", "BorderColor", {false, 65535});
    EXPECT_EQ(
        ReadTypeAppearanceDefaults("Tx"_atom).borderColor, (ColorSpec{ColorSpec::rgb, {fixedOne}}));
}

TEST_F(TypeDefaultsTest, AWidgetOnATurnedPageBecomesTheModelOfNewOnes)
{
    // The first page is turned by 90 degrees and the second isn't. The model is drawn on the
    // first, the new field on the second.
    newDocument({90, 0});
    CWidget* model = GetWidgetFromAnnot(draw("Tx", "model"));
    // In the page's own coordinates the box is 40 wide and 200 high; on the turned page a person
    // sees it 200 wide and 40 high.
    pellumo::ui::resizeSelection(view, box(100, 100, 140, 300));
    const ColorSpec red{ColorSpec::rgb, {fixedOne}};
    model->setBorderColor(red);
    model->setTextAttributes(
        {.fontSize = fixedFromInt(14), .font = "Courier"_atom}, maskFont | maskFontSize);
    model->setAlignment(2);
    model->getField()->setFlags(CPDField::addFlags, flagMultiline | flagDoNotScroll | flagRequired);
    menu("PeluForm:Field_UseAsDefault");
    EXPECT_EQ(stored("Tx Properties", "BorderColor"), "N 65535 0 0");

    const PDAnnot made = draw("Tx", "made", 100, 700, 1);
    CWidget* widget = GetWidgetFromAnnot(made);
    // The size as seen is what carries over: from the corner at 100, 700 the field extends 200 to
    // the right, to 300, and 40 down, to 660.
    EXPECT_EQ(rectOf(made), "100 660 300 700");
    // The model's flagRequired isn't passed on, unlike its other two flags.
    EXPECT_EQ(field("made")->getFlags(), flagMultiline | flagDoNotScroll);
    WidgetStyle style;
    widget->getBorderColor(style.borderColor);
    widget->getTextAttributes(style.text);
    EXPECT_EQ(style.borderColor, red);
    EXPECT_EQ(style.text.font, "Courier"_atom);
    EXPECT_EQ(style.text.fontSize, fixedFromInt(14));
    EXPECT_EQ(style.text.quadding, 2);
}

}
