/*
 * Tests push buttons from the dictionaries that go in to the text of those that come out: the
 * faces drawn for each state, icon fit, properties, groups and the conversion of images. The
 * fixture builds a form with one button from a few entries, and writes objects as text so that a
 * whole dictionary can be compared at once. The last test needs no button and works on an image
 * that it changes step by step, so its order matters.
 */
#include "forms/engine/graphics/images/image_data.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/fields/kinds/push_button/icon_image.h"
#include "forms/fields/testing.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/values/cagg.h"

using namespace std::string_literals;

namespace {

class ButtonTest : public FieldsTest {
protected:
    // Hides the function of the base class, so that one has to be called here; the text services
    // come after it.
    static void SetUpTestSuite()
    {
        FieldsTest::SetUpTestSuite();
        connectTextServices();
    }

    CButtonWidget& newButton(const std::string& entries)
    {
        // Field and widget share one dictionary. 65536 is the bit that makes a button field a push
        // button.
        newForm({"<< /T (a) /FT /Btn /Ff 65536 /Subtype /Widget /Rect [10 10 90 30] "
                 "/DA (/Helv 10 Tf 0 g) "
            + entries + " >>"});
        return static_cast<CButtonWidget&>(*find("a")->getWidget(0));
    }

    static std::string textOf(CosObj object)
    {
        // "-" tells a missing object from an empty dictionary, which gives "<<>>".
        return IsNull(object) ? "-" : pellumo::cos::text(object);
    }
    static std::string mkOf(CWidget& widget) { return textOf(widget.getMK()); }

    // Which appearances there are, each with the text that it shows.
    static std::string facesOf(CWidget& widget)
    {
        // A face without a known caption still gives its key, as in "N: ", while a missing one
        // gives nothing. Each entry ends with a space, which the expected texts have too.
        std::string faces;
        for (const Atom key : {"N"_atom, "D"_atom, "R"_atom})
            if (CosObj face = widget.getAppearanceEntry(key, Atom::none); !IsNull(face)) {
                const std::string content = ReadStreamData(face);
                faces += std::string{Core.getAtomString(key)} + ":";
                for (const char* caption : {"Normal", "Down", "Over"})
                    if (content.find(caption) != content.npos)
                        faces += caption;
                faces += " ";
            }
        return faces;
    }
};

}

TEST_F(ButtonTest, EachFaceShowsItsCaptionOrTheNormalOne)
{
    // In the second row there is no AC, so the pressed face shows the normal caption, and an RC
    // equal to CA makes no face of its own. In the third, /H /I leaves only the normal face. The
    // caption of the fourth is a name and not a string, and /TP 1 in the fifth shows the icon
    // alone.
    for (const auto& [entries, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"/H /P /MK << /CA (Normal) /AC (Down) /RC (Over) >>", "N:Normal D:Down R:Over "},
            {"/H /P /MK << /CA (Normal) /RC (Normal) >>", "N:Normal D:Normal "},
            {"/H /I /MK << /CA (Normal) /AC (Down) /RC (Over) >>", "N:Normal "},
            {"/MK << /CA /Normal /BG [1] >>", "N: "},
            {"/MK << /CA (Normal) /TP 1 /BG [1] >>", "N: "},
        }) {
        CButtonWidget& button = newButton(entries);
        find("a")->regenerateAppearances({}, false);
        EXPECT_EQ(facesOf(button), expected) << entries;
    }
}

TEST_F(ButtonTest, WhatTheAuthorDrewStaysWhereTheButtonSaysNothing)
{
    // The marker in place of a real appearance shows whether anything was drawn over it. There is
    // no MK, so it has to survive the reset.
    CButtonWidget& button = newButton("/AP << /N << /Drawn true >> >>");
    find("a")->resetToDefault(false);
    EXPECT_EQ(textOf(button.getAppearanceEntry("N"_atom, Atom::none)), "<</Drawn true>>");
}

TEST_F(ButtonTest, TheIconFitKeepsWhatDiffersFromTheUsual)
{
    const Fixed quarter = fixedOne / 4;
    constexpr Fixed half = fixedOne / 2;
    struct Case {
        const char* present;
        IconFit fit;
        const char* expected;
    };
    // The usual values are removed, and IF goes with them in the first row, but a fit without
    // members leaves an empty IF. With members at 4 only A is touched: fractions of a half remove
    // it while SW stays. keepFraction takes the present number, 1 from [0 1], or a half where IF
    // is no dictionary.
    for (const auto& [present, fit, expected] : std::initializer_list<Case>{
             {"/IF << /SW /N >>", {}, "<<>>"},
             {"", {.members = 0}, "<</IF <<>>>>"},
             {"", {.scaleWhen = "B"_atom, .scaleHow = "A"_atom, .ignoresBorder = 1},
                 "<</IF <</S /A/SW /B/FB true>>>>"},
             {"/IF << /S /A >>", {.members = 2, .scaleHow = "X"_atom}, "<</IF <</S /A>>>>"},
             {"/IF << /A [0 1] /SW /N >>", {.members = 4, .horizontal = half, .vertical = half},
                 "<</IF <</SW /N>>>>"},
             {"/IF << /A [0 1] >>",
                 {.members = 4, .horizontal = quarter, .vertical = CButtonWidget::keepFraction},
                 "<</IF <</A [0.25 1]>>>>"},
             {"/IF 5",
                 {.members = 4, .horizontal = CButtonWidget::keepFraction, .vertical = quarter},
                 "<</IF <</A [0.5 0.25]>>>>"},
         }) {
        CButtonWidget& button = newButton("/MK << " + std::string{present} + " >>");
        button.setIconFit(fit);
        EXPECT_EQ(mkOf(button), expected) << present;
    }
    // Broken entries are read as the usual ones: the missing second fraction and the S that is no
    // name leave their defaults.
    EXPECT_EQ(newButton("/MK << /IF << /A [0] /FB true /S 5 >> >>").getIconFit(),
        (IconFit{.horizontal = 0, .ignoresBorder = 1}));
}

TEST_F(ButtonTest, PropertiesAreThoseThatTheWidgetHad)
{
    const std::string look = "/MK << /CA (Normal) /AC (Down) /TP 2 /IF << /SW /B /A [0.25 1] >> >>";
    CButtonWidget& button = newButton(look);
    CAgg properties;
    button.getProperties(properties);
    CButtonWidget& other = newButton("/MK << /RC (Over) /CA (Other) /RI 5 >>");
    other.setProperties(properties);
    // The properties replace the whole MK: RC and RI, which only the second button had, are gone.
    // The fraction 1 comes back as 1.0 because it went through a fixed number.
    EXPECT_EQ(mkOf(other), "<</CA (Normal)/AC (Down)/TP 2/IF <</SW /B/A [0.25 1.0]>>>>");
}

TEST_F(ButtonTest, AGroupPassesChangesOnToItsPushButtons)
{
    CPDFieldTree& form = newForm({"<< /T (g) /FT /Btn /Ff 65536 >>"});
    CosObj group = Cos.getArrayItem(Cos.getDictEntry(form.getFormDict(), "Fields"_atom), 0);
    addKid(group, "<< /T (a) /FT /Btn /Ff 65536 /Subtype /Widget >>");
    addKid(group, "<< /T (b) /FT /Tx /Subtype /Widget >>");
    auto* buttons = static_cast<CButtonField*>(find("g"));
    buttons->setCaption("RC"_atom, plain("Over"));
    EXPECT_EQ(mkOf(*find("g.a")->getWidget(0)), "<</RC (Over)>>");
    EXPECT_EQ(mkOf(*find("g.b")->getWidget(0)), "-");
    // No button has this icon, yet the group reports true; asked itself, the button below it
    // reports false.
    EXPECT_TRUE(buttons->setIcon(Cos.getNullObject(), "RI"_atom));
    EXPECT_FALSE(static_cast<CButtonField*>(find("g.a"))->setIcon(Cos.getNullObject(), "RI"_atom));

    CPDField* button = find("g.a");
    button->setFlags(CPDField::addFlags, flagReadOnly | flagRequired);
    // 0x10000 for the push button and 1 for read-only; the required bit was dropped on the way.
    EXPECT_EQ(button->getFlags(), 0x10001u);
    EXPECT_FALSE(button->setValueText(plain("text")));
    EXPECT_EQ(valueOf(button), "");
}

TEST_F(ButtonTest, ImagesBecomeIcons)
{
    using Model = xqGfxImageData::ColourModel;
    newForm({});
    CosDoc objects = PDModel.getCosDoc(document);
    xqGfxImageData image;
    image.width = 2;
    image.rows = 2;
    // Gives colour space, mask and data of the image as it is at the time of the call, or "none"
    // if no object can be made.
    const auto describe = [&] {
        CosObj object = NewImageXObject(objects, image);
        if (IsNull(object))
            return std::string{"none"};
        std::string text = textOf(Cos.getDictEntry(object, "ColorSpace"_atom)) + " "
            + textOf(Cos.getDictEntry(object, "Mask"_atom)) + " ";
        for (const unsigned char byte : ReadStreamData(object))
            text += std::to_string(byte) + ",";
        return text;
    };

    image.colourModel = Model::rgbWithAlpha;
    image.bitsPerComponent = 8;
    // Two pixels of four bytes each, the fourth being the opacity.
    image.bytesPerRow = 8;
    image.pixels = {1, 2, 3, 99, 4, 5, 6, 99, 7, 8, 9, 99, 10, 11, 12, 99};
    image.separateAlpha();
    EXPECT_EQ(describe(), "/DeviceRGB - 1,2,3,4,5,6,7,8,9,10,11,12,");
    CosObj opacity = Cos.getDictEntry(NewImageXObject(objects, image), "SMask"_atom);
    // 99 is the character code of "c", once for each of the four pixels.
    EXPECT_EQ(ReadStreamData(opacity), "cccc");
    // Without the opacity the transparent colour shows up in Mask, as a lowest and a highest value
    // for each component.
    image.alpha.clear();
    image.setTransparentColour({255, 0, 7, 256});
    EXPECT_EQ(describe(), "/DeviceRGB [255 255 0 0 7 7] 1,2,3,4,5,6,7,8,9,10,11,12,");

    image.colourModel = Model::gray;
    // Two pixels take two bytes, so the third of each row has to be left out of the data.
    image.bytesPerRow = 3; // with a gap
    image.pixels = {1, 2, 0, 3, 4, 0};
    image.alpha.clear();
    image.transparentIndex = 3;
    EXPECT_EQ(describe(), "/DeviceGray [3 3] 1,2,3,4,");
    // Far more rows than there are pixels.
    image.rows = 0x7FFFFFFF;
    EXPECT_EQ(describe(), "none");

    image.rows = 2;
    image.colourModel = Model::indexed;
    // Indexed pixels without a palette can't be shown.
    EXPECT_EQ(describe(), "none");
    image.palette = {{65, 65, 65, 256}, {66, 66, 66, 256}, {67, 67, 67, 256}};
    // Two bits can name four colours, so the palette of three is filled up with black and the
    // highest index is 3. 0x10 has the indices 0 and 1 in its upper bits, 0x90 has 2 and 1.
    image.bitsPerComponent = 2;
    image.bytesPerRow = 1;
    image.pixels = {0x10, 0x90};
    image.transparentIndex = -1;
    // The suffix makes a std::string, since a plain literal would end at the first zero byte.
    EXPECT_EQ(describe(), "[/Indexed /DeviceRGB 3 (AAABBBCCC\0\0\0)] - 16,144,"s);

    CosObj icon = NewImageIcon(NewImageXObject(objects, image), 2, 2);
    EXPECT_EQ(textOf(Cos.getDictEntry(icon, "BBox"_atom)), "[0.0 0.0 2.0 2.0]");
    EXPECT_EQ(Cos.getObjectType(FindFormImageXObject(icon)), CosKind::stream);
    // The icon is a form with the image in its resources; the image itself has none to find.
    EXPECT_TRUE(IsNull(FindFormImageXObject(FindFormImageXObject(icon))));
}
