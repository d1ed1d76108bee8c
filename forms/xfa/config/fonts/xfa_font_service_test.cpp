/*
 * Tests the way from a form's packets to the fonts that a service picks, and the reading of device
 * character widths. Some tests load packets and look at the settings read from them; others edit
 * the fixture's settings and build a service to see which typeface or embedding results. A service
 * takes its settings in when it is constructed, so an edit shows only in one built afterwards. One
 * test adds a small grammar for `font` elements to go from a loaded document to a font instance.
 */
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include "forms/engine/base/testing.h"
#include "forms/engine/fonts/testing.h"
#include "forms/xfa/config/fonts/device_fonts.h"
#include "forms/xfa/config/testing.h"

namespace {

// The smallest concrete service: it accepts no device font, so the results come from the engine's
// fonts and the settings alone.
struct Service final : XFAFontService {
    explicit Service(const XFAFontSettings& settings)
        : XFAFontService(nullptr, settings)
    {
    }
    xqFontItem* registerDeviceFont(const XFADeviceFont&) override { return nullptr; }

    xqFontItem& item(const char* typeface, const char* text = "")
    {
        return *resolveFontForText(xqFontInfo(typeface), text, false, true, "");
    }
};

class XFAFontServiceTest : public pellumo::ModelTest {
protected:
    // A PDF device that can embed, subset and link. The destination is in capitals, which works
    // because it is compared without regard to case.
    XFAFontSettings settings{{.options{{"language", "PDF"}, {"supportsFontEmbedding", "1"},
                                  {"supportsFontSubsetting", "1"}, {"supportsFontLinking", "1"}},
                                 .supportedEncodings{"ISO-8859-1", "Shift-JIS", "UTF-8", "UTF-16"},
                                 .supportedTechnologies{"TrueType", "CID"}},
        XFAFontConfiguration{.destination = "PDF"}};
    // Refers into the optional, so a test may change the configuration's members but mustn't reset
    // `settings.configuration` while it uses this name.
    XFAFontConfiguration& configuration = *settings.configuration;
};

TEST_F(XFAFontServiceTest, FollowsThePacketsOfAFormOnTheShippedDevice)
{
    // The destination is "print", so the values expected below are those of the `pdf` element with
    // that name, not those of the unnamed one before it.
    const XFATesting::Packets document(R"(<config><present><destination>print</destination><common/>
        <pdf><fontInfo><embed>0</embed></fontInfo></pdf>
        <pdf name="print"><interactive>1</interactive><fontInfo><embed>1</embed>
          <subsetBelow>50</subsetBelow><neverEmbed>A</neverEmbed><neverEmbed>B</neverEmbed>
          <defaultTypeface writingScript="Greek">DejaVu Serif</defaultTypeface>
          <map><equate from="Old_*_*" to="Liberation Mono_*_*" force="0"/>
            <equateRange from="X" to="Y" unicodeRange="U+20-7E"/></map></fontInfo></pdf></present>
        <psMap><font typeface="T" psName="T-Bold" weight="bold" genericFamily="serif"/></psMap>
        <pellumo><pellumo7><dynamicRender>required</dynamicRender></pellumo7></pellumo></config>)");
    // The document has no device yet, so there are no settings at all, although its configuration
    // is complete.
    EXPECT_FALSE(ReadXFAFontSettings(*document.xfa));
    document.load(XFATesting::shippedDevice());

    const XFAFontSettings read = ReadXFAFontSettings(*document.xfa).value();
    const XFAFontConfiguration& found = read.configuration.value();
    EXPECT_EQ(found.interactive, "1");
    EXPECT_EQ(found.dynamicRender, "required");
    EXPECT_EQ(found.neverEmbed, (std::vector<xqString>{"A", "B"}));
    EXPECT_EQ(found.defaultTypefaces.at(0).writingScript, XFAWritingScript::Greek);
    EXPECT_EQ(found.map.at(1).unicodeRange, "U+20-7E");
    EXPECT_EQ(found.psMap.at(0).getFontName(), "T-Bold");
    EXPECT_EQ(found.psMap.at(0).getGenericFamily(), GenericFamily::serif);

    Service service(read);
    // The map has force "0" and still applies, since no font called "Old" is there to be
    // preferred.
    EXPECT_EQ(service.item("Old").getTypeface(), "Liberation Mono");
    EXPECT_EQ(service.item("Old").getEmbedMode(), EmbedMode::subset);
}

TEST_F(XFAFontServiceTest, ReadsDeviceFontsAndSettingsThatTheGrammarLacks)
{
    // Here the `fontInfo` comes from the `agent` that bears the destination's name. The
    // `equateRange` lacks both its target and its range and is left out, which leaves one entry in
    // the map.
    const XFATesting::Packets document(R"(<config><present><destination>own</destination><common/>
        </present><agent name="own"><fontInfo><map><equate from="A" to="B" force="0"/>
        <equateRange from="A"/></map></fontInfo></agent></config>
        <xdc><deviceInfo><font typeface="F" posture="italic"><metrics ascent="700pt" pitch="variable"
        textEncoding="UCS-2"><charWidths>65:600</charWidths></metrics></font><font/></deviceInfo></xdc>)");
    const XFAFontSettings read = ReadXFAFontSettings(*document.xfa).value();
    ASSERT_EQ(read.configuration->map.size(), 1u);
    EXPECT_EQ(read.configuration->map[0].force, "0");

    ASSERT_EQ(read.device.fonts.size(), 2u);
    const XFADeviceFont& font = read.device.fonts[0];
    EXPECT_TRUE(font.description.isItalic());
    EXPECT_EQ(font.ascent.toUnits(MeasureUnit::point), 700);
    EXPECT_EQ(ReadDeviceFontWidths(font)->at(0).width, 600);
    // The second `font` states no pitch and counts as fixed; the first says "variable".
    EXPECT_TRUE(read.device.fonts[1].hasFixedPitch);
}

TEST_F(XFAFontServiceTest, DeviceAndConfigurationDecideWhatIsEmbedded)
{
    using enum EmbedMode;
    // Builds a new service at each call, so that the edits made since the last one are seen.
    const auto mode = [&] { return Service(settings).item("Liberation Mono").getEmbedMode(); };
    // On a PDF device `embed` must be "1" for embedding by default, and here it is empty.
    EXPECT_EQ(mode(), referenced);
    // The name without its blank still finds the typeface. An empty `subsetBelow` gives a
    // threshold of 0, hence the whole font.
    configuration.alwaysEmbed = {"LiberationMono"};
    EXPECT_EQ(mode(), whole);
    configuration.subsetBelow = " 100%";
    EXPECT_EQ(mode(), subset);
    // The typeface is now on both lists and `embed` is on, yet neverEmbed wins.
    configuration.embed = "1";
    configuration.neverEmbed = {"Liberation Mono"};
    EXPECT_EQ(mode(), referenced);
    configuration.destination = "ps"; // has no lists
    configuration.embed = configuration.subsetBelow = "0";
    // In small letters this is no PDF device, so it is treated as a printer: fonts are embedded
    // with a threshold of 100, although both settings say "0".
    settings.device.options["language"] = "pdf";
    EXPECT_EQ(mode(), subset);
    // Only "1" switches an option on, so no threshold is set and the font goes in whole.
    settings.device.options["supportsFontSubsetting"] = "true";
    EXPECT_EQ(mode(), whole);
    // Without this option applyEmbeddingSettings isn't called, and nothing asks for embedding.
    settings.device.options.erase("supportsFontEmbedding");
    EXPECT_EQ(mode(), referenced);
    settings.device.supportedTechnologies = {"truetype"};
    settings.device.options["supportsFontRasterizing"] = "1";
    EXPECT_EQ(mode(), rasterized);

    // The keyword has the wrong case, so the constructor raises inside `mode`.
    settings.device.supportedEncodings = {"utf-16"};
    EXPECT_EQ(errorOf(mode), XFAError::invalidValue);
}

TEST_F(XFAFontServiceTest, TheConfigurationChoosesTypefaces)
{
    // `any` has no script code of its own, which makes its typeface the one for "Unknown" below.
    // The empty typeface for Roman is skipped.
    configuration.defaultTypefaces
        = {{XFAWritingScript::any, "DejaVu Serif"}, {XFAWritingScript::Roman, ""}};
    // The word "false" isn't "0", so Liberation Mono is replaced although it exists. With "0",
    // Liberation Sans stays and only the absent "Gone" is replaced. The range holds just the
    // digits: "7" moves to Noto Sans and "a" doesn't.
    configuration.map = {{"Liberation Mono_*_*", "Liberation Serif_*_*", "false"},
        {"Liberation Sans_*_*", "Liberation Serif_*_*", "0"},
        {"Gone_*_*", "Liberation Serif_*_*", "0"},
        {"DejaVu Sans_*_*", "Noto Sans_*_*", "", "U+0030-U+0039"}};
    configuration.psMap = {xqFontInfo("House", "DejaVuSansMono", false, false)};
    Service service(settings);
    for (const auto& [typeface, text, expected] :
        {std::tuple{"Liberation Mono", "a", "Liberation Serif"},
            {"Liberation Sans", "a", "Liberation Sans"}, {"Gone", "a", "Liberation Serif"},
            {"DejaVu Sans", "a", "DejaVu Sans"}, {"DejaVu Sans", "7", "Noto Sans"},
            {"House", "a", "DejaVu Sans Mono"},
            {"Noto Serif CJK JP Regular", "あ", "Noto Serif CJK JP"}})
        EXPECT_EQ(service.item(typeface, text).getTypeface(), expected) << typeface;
    EXPECT_EQ(service.createFontInstance(xqFontInfo("Unknown"), tenPoints, FontEncodingId::latin1)
                  .getTypeface(),
        "DejaVu Serif");
    // The key is the typeface followed by weight and posture. It is asked for after the request
    // above, which is what leads to the substitution.
    EXPECT_TRUE(service.hasSubstitution("Unknown_Normal_Normal"));

    configuration.destination = "";
    EXPECT_EQ(Service(settings).item("Liberation Mono").getTypeface(), "Liberation Mono");
}

TEST_F(XFAFontServiceTest, AFontElementGivesAnInstanceAndItsLook)
{
    using namespace XFAGrammar;
    using enum XFATag;
    constexpr XFASince always{21, 63};
    // Static, so the rows outlive the test and the schema may go on referring to them.
    static constexpr Row rows[] = {
        // clang-format off
        element(field),
            child(font, single, always),
        genericNode(font, 31910),
            attribute(typeface, always),
            attribute(size, measure("10pt"), always),
            attribute(weight, XFAWeight::normal, always),
            attribute(posture, XFAPosture::normal, always),
            attribute(underline, XFAUnderline::none, always),
            attribute(underlinePeriod, XFAUnderlinePeriod::all, always),
            attribute(overline, XFAOverline::none, always),
            attribute(overlinePeriod, XFAOverlinePeriod::all, always),
            attribute(lineThrough, XFALineThrough::none, always),
            attribute(baselineShift, measure("0"), always),
            attribute(letterSpacing, "0", always),
            attribute(fontHorizontalScale, "100%", always),
            attribute(fontVerticalScale, "100%", always),
            attribute(kerningMode, XFAKerningMode::none, always),
            child(fill, single, always),
        genericNode(fill, 31911),
            child(color, single, always),
        genericNode(color, 31912),
            attribute(value, "0,0,0", always),
        // clang-format on
    };
    const_cast<XFASchema&>(XFATesting::getSchema()).addRows(rows);
    const XFATesting::Document loaded(XFATesting::xdpOf(
        "<subform name='s' locale='pl_PL'><field name='a'><font typeface='Arial' weight='bold' "
        "underline='2' underlinePeriod='word' lineThrough='1' kerningMode='pair'><fill>"
        "<color value='255, 0,7'/></fill></font></field>"
        "<field name='b'><font typeface='DejaVuSerif-Bold' weight='bold'/></field></subform>"));
    // Declared outside the block so that it outlives the service, for the last check.
    xqFontInstance instance;
    {
        Service service(settings);
        XFAFontAppearance look;
        instance = service.createNodeFontInstance(loaded["s.a.font"], &look);
        EXPECT_EQ(instance.getFontInfo()->getFontName(), "LiberationSans-Bold");
        // This letter isn't in Latin-1 but is in ISO-8859-2, so a width shows that the subform's
        // Polish locale chose the encoding.
        EXPECT_GT(instance.getCharWidth(U'ł'), 0);
        // The look names the typeface because another font stands in for it.
        EXPECT_EQ(look.typeface, "Arial");
        EXPECT_EQ(look.colour, xqGfxColour(255, 0, 7, 255));
        // The first hex digit is the number of lines, and the second is 3 for `word` and 2 for
        // `all`: two lines by word give 0x23, one line through gives 0x12, and no overline leaves
        // 2.
        EXPECT_EQ(std::tuple(look.underline, look.overline, look.lineThrough, look.kerning),
            std::tuple(0x23U, 2U, 0x12U, true));
        // An empty locale means the last one looked up, still the Polish one, so this must come
        // before the next two lookups.
        EXPECT_EQ(service.getLocaleEncodingName(""), "ISO-8859-2");
        EXPECT_EQ(service.getLocaleEncodingName("ja_JP"), "Shift-JIS");
        EXPECT_EQ(service.getLocaleEncodingName("xx_YY"), service.getLocaleEncodingName("en_US"));

        // Uses the same look again, to show that the typeface and colour of the first font don't
        // linger.
        service.createNodeFontInstance(loaded["s.b.font"], &look);
        EXPECT_EQ(look.typeface, "") << "it is another name of the same font";
        EXPECT_EQ(look.colour.getRed(), 0);
    }
    EXPECT_EQ(instance.getCharWidth(U'ł'), -1) << "its service has ended";
}

TEST(DeviceFontWidths, AreReadInTheFontsOwnCodes)
{
    using enum XFACharEncoding;
    // Gives the table as its size, then the last code in hex with its width; "none" is no table,
    // as against one without entries. The listed codes are Unicode, and those in the table are the
    // font's own.
    const auto read = [](XFACharEncoding encoding, const std::string& widths) -> std::string {
        const XFADeviceFont font{.textEncoding = encoding,
            .charWidths = xqString(widths),
            .charWidthsEncoding = UCS_2,
            .hasFixedPitch = true,
            .defaultCharWidth = {MeasureUnit::point, 600'000}};
        const auto table = ReadDeviceFontWidths(font);
        if (!table || table->empty())
            return table ? "empty" : "none";
        return (std::ostringstream() << table->size() << " to " << std::hex << table->back().code
                                     << ':' << table->back().width)
            .str();
    };
    // The ends of these ranges fit no integer type, and there are 20,000 of them, so the reader
    // must cut them off and not walk them in full.
    std::string endless;
    for (int i = 0; i < 20'000; ++i)
        endless += "0-99999999999999999999999:5 ";
    // In the first row 126 - 32 + 1 makes 95 codes, and 126 keeps its first width. 8364 becomes
    // 0x80, an inch being 72 points, while 321 has no code there and drops out. An empty list
    // gives the default width to the 224 codes from 0x20 to 0xff.
    for (const auto& [encoding, widths, expected] :
        {std::tuple{ISO_8859_1, "32-126:500  126:1", "95 to 7e:500"},
            {ISO_8859_1, "8364:1in 321:7", "1 to 80:72"},
            {Shift_JIS, "12354:1000", "1 to 82a0:1000"}, {ISO_8859_1, "9-3:1 65536:1", "empty"},
            {ISO_8859_1, "", "224 to ff:600"}, {UTF_16, endless.c_str(), "65536 to ffff:5"},
            {ISO_8859_8, "", "none"}, {UTF_8, "65:1", "none"}})
        EXPECT_EQ(read(encoding, widths), expected) << std::string(widths).substr(0, 30);
    // A code without a width is an error, unlike the reversed or too large codes above, which are
    // merely passed over.
    EXPECT_EQ(errorOf([&] { read(ISO_8859_1, "65:1 66"); }), XFAError::invalidCharWidths);
}

}
