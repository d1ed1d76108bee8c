#include "forms/engine/base/base64.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/layout/box/testing.h"
#include "forms/xfa/layout/box/widgets/matrix_barcode_box.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "pellumo/testing/plugin_test.h"

using namespace XFATesting;

namespace {

using WidgetBoxes = pellumo::PluginTest;

std::string captionOf(const std::string& attributes, const std::string& text = "Yes")
{
    return "<caption " + attributes + "><value><text>" + text + "</text></value></caption>";
}
std::string fieldWith(const std::string& size, const std::string& widget, const std::string& more)
{
    return "<field name='f' " + size + "><ui>" + widget + "</ui>" + more + "</field>";
}

}

TEST_F(WidgetBoxes, AMarkStandsBesideItsCaption)
{
    const std::string button = "<checkButton size='10pt' mark='star'/>";
    const std::string centred = "<para vAlign='middle' hAlign='center'/>";
    for (const auto& [size, more, expected] : {
             std::tuple{"w='100pt' h='20pt'", centred + captionOf("placement='left'"),
                 "100x20 | 90,5 10x10 | 0,0 90x20"},
             {"w='100pt' h='20pt'", centred + captionOf("placement='left' reserve='30pt'"),
                 "100x20 | 60,5 10x10 | 0,0 30x20"},
             {"w='100pt' h='40pt'",
                 "<margin leftInset='10pt' rightInset='10pt' topInset='10pt' bottomInset='10pt'/>"
                     + centred + captionOf("placement='right' reserve='30pt'"),
                 "100x40 | 30,15 10x10 | 60,10 30x20"},
             {"w='100pt' h='40pt'", captionOf("placement='bottom'"),
                 "100x40 | 0,0 10x10 | 0,10 100x30"},
             {"w='100pt' h='20pt' rotate='90'", centred + captionOf("placement='left'"),
                 "20x100 | 5,0 10x10 | 0,10 20x90"},
             {"w='12pt' h='12pt'", "", "12x12 | 0,0 10x10"},
             {"w='100pt' h='20pt'", centred, "100x20 | 45,5 10x10"},
         }) {
        Boxes form(fieldWith(size, button, more));
        EXPECT_EQ(form.print(form.make("f")), expected) << size << more;
    }
}

TEST_F(WidgetBoxes, AWidgetThatGrowsHasRoomForItsCaptionInsideTheMargins)
{
    const std::string margins
        = "<margin leftInset='4pt' rightInset='4pt' topInset='3pt' bottomInset='3pt'/>";
    const std::string label = "<caption placement='PLACE'>" + margins
        + "<value><text>Several words of a caption</text></value></caption>";
    for (const std::string widget : {"<checkButton size='10pt'/>", "<button/>"})
        for (const std::string place : {"left", "right", "top", "bottom"})
            for (const std::string size : {"", "w='60pt'", "maxW='50pt'", "h='70pt'"}) {
                std::string caption = label;
                caption.replace(caption.find("PLACE"), 5, place);
                Boxes form(fieldWith(size, widget, margins + caption));
                const XFABoxModel box = form.make("f");
                const std::string what = widget + place + ' ' + size + ": " + form.print(box);
                EXPECT_FALSE(box->isCaptionOverflowing()) << what;
                EXPECT_TRUE(box->getNominalExtent().containsRect(box->getCaptionExtent())) << what;
                EXPECT_TRUE(box->getNominalExtent().containsRect(box->getContentExtent())) << what;

                const std::string before = form.print(box);
                box->setSize(box->getWidth(), box->getHeight());
                EXPECT_EQ(form.print(box), before) << what;
                EXPECT_FALSE(box->isCaptionOverflowing()) << what;
            }
}

TEST_F(WidgetBoxes, ABoxOfANewSizeLooksAsIfItHadBeenLaidOutSo)
{
    const std::string more = "<margin leftInset='1pt' topInset='2pt' rightInset='3pt'/>"
        + captionOf("placement='left' reserve='15pt'");
    for (const char* widget : {"<checkButton size='10pt'/>", "<button/>", "<imageEdit/>",
             "<barcode type='code3Of9'/>", "<barcode type='QRCode'/>"})
        for (const std::string turn : {"0", "90", "180", "270"}) {
            const std::string rotated = " rotate='" + turn + "'";
            Boxes form(fieldWith("w='80pt' h='30pt'" + rotated, widget, more));
            const bool isTurned = turn == "90" || turn == "270";
            Boxes other(fieldWith("w='100pt' h='40pt'" + rotated, widget, more));
            const XFABoxModel box = form.make("f");
            for (int pass = 0; pass < 2; ++pass) {
                box->setSize(points(isTurned ? 40 : 100), points(isTurned ? 100 : 40));
                EXPECT_EQ(form.print(box), other.print(other.make("f"))) << widget << turn;
            }
            box->setWidth(points(120));
            EXPECT_EQ(box->getWidth(), points(120)) << widget << turn;
        }
}

TEST_F(WidgetBoxes, AGroupIsAsLargeAsItsMembersAndItsCaption)
{
    for (const auto& [more, expected] : {
             std::pair{std::string("<margin leftInset='5pt' topInset='5pt' rightInset='5pt' "
                                   "bottomInset='5pt'/>"),
                 "110x60 | 5,5 100x50"},
             {captionOf("placement='top' reserve='12pt'"), "100x62 | 0,12 100x50 | 0,0 100x12"},
             {captionOf("placement='left' reserve='30pt'"), "130x50 | 30,0 100x50 | 0,0 30x50"},
         }) {
        Boxes form("<exclGroup name='g'>" + more + "</exclGroup>");
        const XFABoxModel box = form.make("g");
        box->setContentSize(points(100), points(50));
        EXPECT_EQ(form.print(box), expected) << more;
        box->setWidth(points(150));
        EXPECT_EQ(box->getWidth(), points(150));
    }
}

// A BMP of 100 by 50 dots, one to a point.
std::string pictureOf()
{
    constexpr std::uint32_t row = 16, size = 50 * row, perMetre = 2835;
    std::string file = "BM";
    for (const std::uint32_t word : {62 + size, 0U, 62U, 40U, 100U, 50U, 0x00010001U, 0U, size,
             perMetre, perMetre, 0U, 0U, 0U, 0xFFFFFFFFU})
        for (const int shift : {0, 8, 16, 24})
            file += static_cast<char>(word >> shift);
    return EncodeBase64(file + std::string(size, '\0'), false).c_str();
}

TEST_F(WidgetBoxes, APictureHasItsOwnSizeWhereNobodyStatesOne)
{
    const std::string value = "<value><image contentType='image/bmp'>" + pictureOf()
        + "</image></value><margin leftInset='2pt' topInset='2pt' rightInset='2pt' "
          "bottomInset='2pt'/>";
    for (const auto& [size, more, expected] : {
             std::tuple{"", std::string(), "104x54 | 2,2 100x50"},
             {"w='64pt'", captionOf("placement='right' reserve='20pt'"),
                 "64x54 | 2,2 40x50 | 42,2 20x50"},
             {"h='44pt'", captionOf("placement='bottom' reserve='10pt'"),
                 "104x44 | 2,2 100x30 | 2,32 100x10"},
             {"w='60pt' h='40pt'", captionOf("placement='left' reserve='20pt'"),
                 "60x40 | 22,2 36x36 | 2,2 20x36"},
         }) {
        Boxes form("<draw name='f' " + std::string(size) + ">" + value + more + "</draw>");
        EXPECT_EQ(form.print(form.make("f")), expected) << size << more;
    }
    // Without one, there is room for the caption.
    Boxes form("<field name='f' w='60pt'><ui><imageEdit/></ui>"
        + captionOf("placement='left' reserve='40pt'") + "</field>");
    EXPECT_GE(form.make("f")->getHeight(), xqMeasurement(MeasureUnit::point, 10000));
}

TEST_F(WidgetBoxes, AFormWithABadPictureIsLaidOut)
{
    Boxes form("<draw name='f' w='20pt' h='10pt'><value><image transferEncoding='none'>x</image>"
               "</value></draw>");
    EXPECT_EQ(form.print(form.make("f")), "20x10 | 0,0 20x10");
    EXPECT_EQ(form.takeErrors(), std::vector<std::uint16_t>{XFAError::cannotLoadImage});
}

// Gathers where bars end and letters stand. Letters come as if nothing were turned.
struct Ink final : XFALayoutHandler {
    Ink(XFAModelImpl& model, const xqMeasurePoint& origin, std::int32_t degrees)
        : XFALayoutHandler(&model)
        , origin(origin)
        , degrees(degrees)
    {
    }

    void drawText(const xqMeasurePoint& place, const xqString&, const xqFontInstance&,
        const XFAFontAppearance&) override
    {
        places.push_back(RotatePoint(place, origin, degrees));
    }
    void drawChars(const xqMeasurePoint& place, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance&) override
    {
        places.push_back(RotatePoint(place, origin, degrees));
        const TpxBox box = font.getGlyphBox(glyphs.front()).value_or(TpxBox());
        middle = (place.y - origin.y).toUnits(MeasureUnit::point) + (box.y0 + box.y1) / 2;
    }
    void drawRectangle(const xqMeasureRect&, XFANodeImpl&) override { }
    void drawLine(const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl&) override
    {
        places.push_back(from);
        places.push_back(from + extent);
    }
    void setClipRect(const xqMeasureRect&) override { }

    xqMeasurePoint origin;
    xqAngle degrees;
    std::vector<xqMeasurePoint> places;
    double middle = 0; // of the last glyph, in points from the top
};

TEST_F(WidgetBoxes, MarksAndBarsStandInTheirPartOfTheBox)
{
    for (const auto& [widget, value] : {std::pair{"<checkButton mark='star' size='12pt'/>", ""},
             {"<barcode type='code3Of9'/>", "ABC"}, {"<barcode type='ean13'/>", "400638133393"}})
        for (const char* turn : {"0", "90", "180", "270"}) {
            Boxes form(fieldWith("w='90pt' h='30pt' rotate='" + std::string(turn) + "'", widget,
                "<value><text>" + std::string(value) + "</text></value>"
                    + captionOf("placement='left' reserve='20pt'")));
            XFALayoutDriver driver;
            driver.setLayoutEnv(&form.env);
            form.env.swapDriver(&driver);
            const XFABoxModel box = form.make("f");
            const xqMeasureRect content = box->getContentExtent();
            Ink ink(
                form.model(), content.getTopLeft() - box->getContentOrigin(), box->getRotation());
            box->drawContent({ink, ink.origin});
            EXPECT_FALSE(ink.places.empty()) << widget << turn;
            for (const xqMeasurePoint& place : ink.places)
                EXPECT_TRUE(content.containsPoint(place))
                    << widget << turn << ": " << form.print(content) << " lacks "
                    << form.print({place, place});
            if (std::string_view(widget).starts_with("<checkButton"))
                EXPECT_NEAR(ink.middle, 6, 0.1) << turn;
            form.env.swapDriver(nullptr);
        }
}

TEST_F(WidgetBoxes, OnlyPostalCodesMakeRoomForThemselves)
{
    const auto barcode = [](const char* type, const std::string& value, const char* more = "") {
        return fieldWith("w='50pt' h='20pt'",
            "<barcode type='" + std::string(type) + "'" + more + "/>",
            "<value><text>" + value + "</text></value>"
                + captionOf("placement='right' reserve='10pt'"));
    };
    Boxes linear(barcode("code3Of9", "12345", " moduleWidth='1in'"));
    XFABoxModel box = linear.make("f");
    EXPECT_EQ(linear.print(box), "50x20 | 0,0 40x20 | 40,0 10x20");
    EXPECT_EQ(box.getFormattedText("plain"), "12345");

    Boxes postal(barcode("postUS5Zip", "12345", " textLocation='none'"));
    box = postal.make("f");
    EXPECT_GT(box->getWidth(), points(60));
    EXPECT_EQ(box->getCaptionExtent().x1(), box->getWidth());
    EXPECT_EQ(box->getCaptionExtent().getWidth(), points(10));
    EXPECT_EQ(box.getFormattedText("plain"), "");
}

TEST_F(WidgetBoxes, ATwoDimensionalSymbolIsAPicture)
{
    const auto field
        = [](const std::string& type, const std::string& value, const std::string& inside = {}) {
              return fieldWith("w='10pt' h='10pt'",
                  "<barcode type='" + type + "'>" + inside + "</barcode>",
                  "<value><text>" + value + "</text></value>");
          };
    const auto make = [](Boxes& form) {
        const XFABoxModel box = form.make("f");
        EXPECT_EQ(box.as<XFABoxModelPMDBarcodeImpl>()->hasEncodingError(),
            !form.images.isRegistered(&form.at("f")));
        return box;
    };
    for (const char* type : {"QRCode", "codeQR", "pdf417", "dataMatrix"}) {
        Boxes form(field(type, "data"));
        const XFABoxModel box = make(form);
        ASSERT_TRUE(form.images.isRegistered(&form.at("f"))) << type;
        EXPECT_EQ(box->getWidth(), form.images.getImageWidth(&form.at("f"))) << type;
        form.type("f", "");
        box->relayout();
        EXPECT_FALSE(form.images.isRegistered(&form.at("f"))) << type;
    }
    // Nobody but the one that it is for may read it.
    Boxes secret(field("QRCode", "data", "<encrypt><certificate>a2V5</certificate></encrypt>"));
    EXPECT_EQ(Boxes::print(make(secret)), "10x10 | 0,0 10x10");
}

TEST_F(WidgetBoxes, NoLengthOfAFormIsTooLong)
{
    const std::string digits(20'000, '7');
    for (const std::string length : {"1e30in", "-1e30in", "9999999999999999mm", "0pt"}) {
        const std::string margin = "<margin leftInset='" + length + "' topInset='" + length
            + "' rightInset='" + length + "'/>";
        const std::string more = margin + "<value><text>" + digits + "</text></value>"
            + "<caption placement='left' reserve='" + length + "'>" + margin
            + "<value><text>Yes</text></value></caption>";
        for (const std::string widget :
            {"<checkButton size='" + length + "'>" + margin + "</checkButton>",
                std::string("<button/>"), std::string("<imageEdit/>"),
                "<barcode type='code3Of9' wideNarrowRatio='1e300:1e-300' moduleWidth='" + length
                    + "' moduleHeight='" + length + "'/>",
                "<barcode type='postJapan' moduleWidth='" + length + "'/>",
                "<barcode type='QRCode' moduleWidth='" + length + "'/>"})
            for (const std::string size :
                {"w='" + length + "' h='" + length + "'", "minW='" + length + "'"}) {
                Boxes form(fieldWith(size + " rotate='90'", widget, more));
                const XFABoxModel box = form.make("f");
                box->setWidth(points(10));
                box->setSize(box->getHeight(), box->getWidth());
                EXPECT_GE(box->getInflatedExtent().getWidth(), xqMeasurement()) << widget << size;
            }
    }
}

TEST_F(WidgetBoxes, AFormWhoseWidgetsChangeLooksAsIfItWereLaidOutAfresh)
{
    const std::string grows = captionOf("placement='right'");
    const std::string members
        = "<field name='a' w='50pt' h='10pt'><ui><checkButton/></ui></field>"
          "<field name='b' w='60pt' h='10pt' y='10pt'><ui><checkButton/></ui></field>";
    const auto widget = [](const std::string& name, const std::string& attributes,
                            const std::string& kind, const std::string& more) {
        return "<field name='" + name + "' " + attributes + "><ui><" + kind + "/></ui>" + more
            + "</field>";
    };
    const std::string digits = "<value><text>12345</text></value>";
    LaidOutForm form(smallPages + widget("fixed", "w='50pt' h='10pt'", "button", grows)
            + widget("check", "", "checkButton", grows)
            + widget("turned", "rotate='90'", "button", grows)
            + widget("picture", "", "imageEdit", "<value><image/></value>" + grows)
            + widget("bars", "w='10pt' h='5pt'", "barcode type='postUS5Zip'", digits)
            + widget("symbol", "w='10pt' h='10pt'", "barcode type='QRCode'", digits)
            + "<exclGroup name='flowing' layout='tb'>" + captionOf("placement='top'") + members
            + "</exclGroup><exclGroup name='placed'>" + captionOf("placement='left'") + members
            + "</exclGroup><subform name='T' layout='table' columnWidths='80pt 60pt 40pt'>"
              "<subform name='row' layout='row'>"
            + widget("cell", "", "checkButton", grows) + widget("other", "h='30pt'", "textEdit", "")
            + widget("code", "", "barcode type='postUS5Zip'", digits + grows)
            + "</subform></subform>",
        {}, {.root = "layout='tb'"});
    const xqRef<Resolver> resolver = makeRef<Resolver>();
    form.layout->getLayoutEnv().barcodeResolver = resolver.get();
    std::string before = form.printAfresh();
    for (const std::string script : {std::string("fixed.minH = \"40pt\""),
             std::string("check.caption.value.text = \"Another text\""),
             std::string("turned.caption.value.text = \"Another text\""),
             "picture.rawValue = \"" + pictureOf() + '"', std::string("bars.rawValue = \"1\""),
             std::string("symbol.rawValue = Concat(\"https://example.com/\", check.name, T.name, "
                         "\"/a-long-way-to-the-page-that-it-leads-to\")"),
             std::string("flowing.b.w = \"90pt\""), std::string("placed.b.h = \"30pt\""),
             std::string("flowing.caption.value.text = \"Several words of a caption\""),
             std::string("placed.caption.reserve = \"20pt\""),
             std::string("T.row.cell.caption.value.text = \"More words than fit in one line\""),
             std::string("T.row.other.h = \"50pt\""), std::string("picture.rawValue = null")}) {
        form.run(script);
        form.layout->runLayout(false);
        const std::string changed = form.print();
        EXPECT_NE(changed, before) << script;
        before = form.printAfresh();
        EXPECT_EQ(changed, before) << script;
    }
}
