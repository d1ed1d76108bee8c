/*
 * Each test builds a small document around a device description, then checks what the model
 * answers and which error ids were logged or raised. The Device fixture wraps a test's fragments
 * in the pdl and deviceInfo elements and keeps references to the model and its variables. Faults
 * met while loading are expected in errors(), in the order of the content, while those met on
 * asking for a value are expected as exceptions through errorOf. The later tests ask the barcode
 * resolver, at the end about the shipped device as well.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/fonts/testing.h"
#include "forms/xfa/config/device/device_barcodes.h"
#include "forms/xfa/config/device/variables.h"
#include "forms/xfa/config/testing.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Both fragments are pasted in unescaped, so a test can pass markup, and broken content too. The
// prefix e is bound on pdl alone, so event attributes work in the language part but not in the
// info part.
struct Device : Packets {
    explicit Device(const std::string& info, const std::string& language = {})
        : Packets(packetOf<XDCModelImpl>(std::string("<pdl xmlns:e='") + XFANamespace::events + "'>"
            + language + "</pdl><deviceInfo name='other'>" + info + "</deviceInfo>"))
    {
    }
    // Both references are taken from the loaded document and so rely on the base being built
    // first; vars is in turn taken from xdc, which must stay declared before it.
    XDCModelImpl& xdc = *GetXDCModel(*xfa);
    XDCVarPseudoModelImpl& vars = xdc.getVarPseudoModel();

    std::string expand(const std::string& name) const
    {
        // Reading the script property "value" is what expands a sequence, running its scripts on
        // the way, so two calls for one name may differ.
        return (*this)["pdl." + name].getScriptProperty("value")->getString().c_str();
    }
};

std::string encodingOption(const std::string& name)
{
    return "<option name='outputDeviceLanguageEncoding'>" + name + "</option>";
}

}

TEST(Device, OptionsStayAsTheyWereAtTheFirstQuestion)
{
    // A comment splits the text of the first a, whose parts are joined to "12"; the second a is
    // ignored, as the first of a name holds.
    const Device device("<option name='a'>1<!-- -->2</option><option name='a'>3</option>"
                        "<option name='b'/>");
    // Set before any question, so this value counts. The question about a then fixes b as well,
    // which is why "late" isn't seen below.
    device["deviceInfo.b"].setScriptProperty("value", "set"_xq);
    EXPECT_EQ(device.xdc.getDeviceOptionText("a"), "12");
    device["deviceInfo.b"].setScriptProperty("value", "late"_xq);
    EXPECT_EQ(device.xdc.getDeviceOptionText("b"), "set");
    EXPECT_EQ(device.xdc.getDeviceOption({}), ""_xa);

    const Device empty("");
    // A question to a device without options fixes nothing: the option loaded afterwards is still
    // found.
    EXPECT_EQ(empty.xdc.getDeviceOptionText("a"), "");
    xqFixedMemoryStreamFile option("<option name='a'>1</option>");
    empty["deviceInfo"].loadXML(option, false);
    EXPECT_EQ(empty.xdc.getDeviceOptionText("a"), "1");
}

TEST(Device, LoadingLogsWhatIsWrongAndGoesOn)
{
    // 600 nested elements are more than the loader places. One error is expected for the whole
    // nest, not one for each level.
    std::string deep;
    for (int i = 0; i < 600; ++i)
        deep = "<seq>" + deep + "</seq>";
    // The ids are listed in the order of the content. In the first row the unknown element, the
    // misplaced option and the loose text give one each; in the fifth, a use that points to an
    // element around it is told apart from one that points nowhere.
    for (const auto& [content, expected] : std::initializer_list<std::pair<std::string, Ids>>{
             {"<odd/><option/>text",
                 {XFAError::unknownElement, XFAError::cannotContain, XFAError::cannotContain}},
             {"<seq odd='1'/>", {XFAError::unknownAttribute}},
             {"<initVar/><initVar name='v' dest='odd'/>",
                 {XFAError::variableWithoutName, XFAError::invalidValue}},
             {"<initVar name='v' initSize='x' threshold='1.5'/>",
                 {XFAError::invalidPropertyValue, XFAError::invalidPropertyValue}},
             {"<seq id='a'><seq use='#a'/></seq><seq use='#lost'/>",
                 {XFAError::basedOnItself, XFAError::invalidPropertyValue}},
             {deep, {XFAError::cannotBePlaced}},
         }) {
        // The sequence after the faulty content shows that loading went on: it must still expand
        // to "end".
        const Device device("", content + "<seq name='last'>end</seq>");
        EXPECT_EQ(device.errors(), expected) << content;
        EXPECT_EQ(device.expand("last"), "end");
    }
}

TEST(Device, OldMediaAreConvertedUnlessANewerEditorWroteThem)
{
    // The old width and height become short and long: long is 297mm from h, and the '1' that stood
    // there is dropped. The number 9 turns into the name a4, while 48 has no name and leaves an
    // empty one.
    const std::string media = "<media name='9' w='210mm' h='297mm' long='1'/><media name='48'/>";
    const Device device(media);
    EXPECT_EQ(device["deviceInfo.a4"].getText(XFATag::short_), "210mm");
    EXPECT_THAT(device.save(), HasSubstr("long=\"297mm\"/><medium name=\"\"/>"));

    const Packets newer;
    // With this generator instruction no conversion takes place, so each of the two media elements
    // is logged as unknown.
    newer.load(
        "<?xfa generator='DeviceEditor2_0'?><xdc><deviceInfo>" + media + "</deviceInfo></xdc>");
    EXPECT_EQ(newer.errors(), (Ids{XFAError::unknownElement, XFAError::unknownElement}));
}

TEST(Device, LineStylesAndRasterFonts)
{
    const Device device(
        "<lineStyle name='a' id='a'>10 5\n2</lineStyle><lineStyle name='b' use='#a'/>"
        "<lineStyle name='c'>1 x</lineStyle><rasterSubstitutionFont typeface='T'/>"
        "<rasterSubstitutionFont typeface='T' unicodeRange='U+41'/>");
    // The pattern of b comes from a through use. Spaces and line breaks both part the numbers, so
    // "10 5\n2" gives 10, 5 and 2.
    EXPECT_THAT(device.at<XDCLineStyleImpl>("deviceInfo.b").getPattern(), ElementsAre(10, 5, 2));
    EXPECT_EQ(errorOf([&] { device.at<XDCLineStyleImpl>("deviceInfo.c").getPattern(); }),
        XFAError::malformedValue);
    // Of the two entries for T just the one with a unicodeRange is collected.
    EXPECT_THAT(
        device.xdc.collectRasterSubstitutionFonts(), ElementsAre(testing::Pair("T", "U+41")));
}

TEST(Sequence, ExpandsItsPartsInOrder)
{
    // In a, the inner sequence has the text "own" but also uses p, and it is p's content that
    // comes out. The heir has no content at all and gives the same.
    const Device device("",
        "<proto><seq id='p'><ESC/>E</seq></proto>"
        "<seq name='a'>a<CR/> <![CDATA[<]]><LF/><var name='v'/><seq use='#p'>own</seq><FF/></seq>"
        "<seq name='heir' use='#p'/><seq name='odd'><controlCode/></seq>"
        "<seq name='counts'><var name='n'/><seq e:event='renderCalc'"
        " e:script='$vars.appendStringToVar(\"n\", \"x\")'><var name='n'/></seq></seq>"
        "<seq name='self' e:event='renderCalc' e:script='$.value'>s</seq>");
    // The renderCalc scripts below need a handler for their language, so it is added before the
    // first expansion.
    device.xfa->addScriptHandler(ExpressionHandler(*device.xfa));
    device.vars.setVarText("v"_xa, "V", false);
    // The literal is split after \x1B because E is a hexadecimal digit and would otherwise be read
    // as part of the escape.
    EXPECT_EQ(device.expand("a"),
        "a\r <\nV\x1B"
        "E\f");
    EXPECT_EQ(device.expand("heir"),
        "\x1B"
        "E");
    // A controlCode that states no value loads without complaint and is refused on expansion.
    EXPECT_EQ(errorOf([&] { device.expand("odd"); }), XFAError::invalidValue);
    // The script runs between the two uses of n. At first n is empty, then "x", which gives "x";
    // the second time it starts as "x" and becomes "xx", which gives "xxx".
    EXPECT_EQ(device.expand("counts"), "x");
    EXPECT_EQ(device.expand("counts"), "xxx");
    // The script asks for the value of the very sequence that is being expanded; this must end and
    // still yield "s".
    EXPECT_EQ(device.expand("self"), "s");

    // Setting the value replaces the whole content, controls and nested sequences included, by
    // plain text.
    device["pdl.a"].setScriptProperty("value", "plain"_xq);
    EXPECT_EQ(device.expand("a"), "plain");
    EXPECT_EQ(device.errors(), Ids{});
}

TEST(Sequence, TwoThatUseEachOtherAreRefused)
{
    // Neither sequence lies within the other, so the cycle shows when the uses are followed: a
    // leads to b and b back to a.
    const Device device("",
        "<seq name='a' id='a'>a<seq use='#b'/></seq><seq name='b' id='b'>b<seq use='#a'/></seq>");
    EXPECT_EQ(errorOf([&] { device.expand("a"); }), XFAError::basedOnItself);
}

TEST(Variables, HoldTheBytesOfTheDevicesEncoding)
{
    // Pairs of the stated name and the encoding that is in effect. Plain UTF-16 means little
    // endian, and names are matched with their case, so "utf-8" is unknown, is logged and leaves
    // Latin 1.
    for (const auto& [stated, actual] : {std::pair{"UTF-8", "UTF-8"}, {"UTF-16BE", "UTF-16BE"},
             {"UTF-16LE", "UTF-16LE"}, {"UTF-16", "UTF-16LE"}, {"utf-8", "ISO-8859-1"}}) {
        const Device device(encodingOption(stated), "<initVar name='v'/>");
        device.vars.setVarText("v"_xa, "Grü", false);
        // Appending in two steps shows that the encoded pieces join without anything between them,
        // such as a second byte order mark.
        device.vars.setVarText("v"_xa, "ße", false);
        // The expected bytes come from the iconv program, so the test needs it on the machine that
        // runs it.
        EXPECT_EQ(device.vars.getVarBytes("v"_xa),
            outputOf(std::string("printf Grüße | iconv -f UTF-8 -t ") + actual));
        EXPECT_EQ(device.vars.getScriptProperty("v")->getString(), "Grüße");
        EXPECT_EQ(device.errors(), *stated == 'u' ? Ids{XFAError::unknownCharacterSet} : Ids{});
    }
    // An initVar without text has an entry when texts are held raw, but none when they are
    // encoded, as setVarText drops an empty text there.
    EXPECT_TRUE(Device("", "<initVar name='v'/>").vars.findContent("v"_xa));
    EXPECT_FALSE(Device(encodingOption("UTF-16"), "<initVar name='v'/>").vars.findContent("v"_xa));
}

TEST(Variables, ScriptsFillAndCombineThem)
{
    const Device device("");
    const auto run = [&](const char* call) {
        SOMResolver().resolveExpression(*device.xfa, xqString("$vars.").append(call));
    };
    const auto text
        = [&](const char* name) { return device.vars.getScriptProperty(name)->getString(); };
    device.vars.setScriptProperty("a", "a long enough text"_xq);
    // For a: the copy onto itself with clearing keeps it, the next doubles it, addVar just logs,
    // and the unknown source leaves it alone despite the 1. For b: "1" is cleared, "2" is added,
    // and c, which by then is "4", makes it "24".
    for (const char* call : {"appendVar('a', 'a', 1)", "appendVar('a', 'a')", "addVar('a')",
             "appendVar('a', 'unknown', 1)", "appendStringToVar('b', '1')", "clearVar('b')",
             "appendStringToVar('b', '2')", "appendStringToVar('c', '3')",
             "appendStringToVar('c', '4', 1)", "appendVar('b', 'c')"})
        run(call);
    EXPECT_EQ(text("a"), "a long enough texta long enough text");
    EXPECT_EQ(text("b"), "24");

    // The mark travels with the content to d. Reading d as text then gives nothing and logs the
    // second of the errors below.
    device.vars.findContent("c"_xa)->isBinary = true;
    run("appendVar('d', 'c')");
    EXPECT_EQ(text("d"), "");
    EXPECT_EQ(device.errors(), (Ids{XFAError::variableExists, XFAError::variableIsBinary}));
    std::vector<xqString> names;
    device.vars.listDynamicProperties(names, XFAObjectImpl::DynamicNames::children);
    // The names come sorted, and "unknown" isn't among them: being asked for as a source gave it
    // no content.
    EXPECT_THAT(names, ElementsAre("a", "b", "c", "d"));
}

TEST(Variables, ThoseOfAReplacedDeviceAreRefused)
{
    const Device device("");
    // The reference keeps the object alive after its device is removed. What it must not do is
    // answer for the new device that is loaded below.
    const xqRef kept(&device.vars);
    device.xdc.remove();
    EXPECT_FALSE(device.xfa->getPseudoModel("$vars"_xa));
    device.load(shippedDevice());
    EXPECT_EQ(
        device.xfa->getPseudoModel("$vars"_xa), &GetXDCModel(*device.xfa)->getVarPseudoModel());
    EXPECT_EQ(errorOf([&] { kept->getScriptProperty("v"); }), EngineError::internal);

    // The temporary document is gone at the end of this statement, so the object outlives the
    // document and not just the device.
    const xqRef ofClosedDocument(&Device("").vars);
    EXPECT_EQ(errorOf([&] { ofClosedDocument->addVar("v"_xa); }), EngineError::internal);
}

TEST(DeviceBarcodes, DefinitionsTellSupportWidthsAndData)
{
    // Of the two definitions for a, the first makes the type native, while the widths and data
    // rules checked below are those of the second.
    const Device device(
        "<barcodes><barcodeDefinition type='a' support='hardware' moduleWidth='1in'/>"
        "<barcodeDefinition type='a' moduleWidth='0.01in-0.04in'"
        " dataLength='2,4-5,8-' validDataChars='0é'/>"
        "<barcodeDefinition type='b' support='none' moduleWidth='2mm'/>"
        "<barcodeDefinition type='c' dataLength='x-y'/></barcodes>");
    const XDCBarcodeResolver resolver = NewXDCBarcodeResolver(device.xdc);
    // Types are found whatever their case: "A" is answered from the definitions for a.
    EXPECT_TRUE(resolver->isDeviceNativeType("A") && resolver->isDeviceUnsupportedType("b"));
    EXPECT_FALSE(resolver->isDeviceNativeType("c") || resolver->isDeviceUnsupportedType("c"));

    using enum XFABarcodeResolver::Bound;
    EXPECT_EQ(resolver->getModuleWidth("a", lower), xqMeasurement("0.01in"));
    EXPECT_EQ(resolver->getModuleWidth("a", upper), xqMeasurement("0.04in"));
    EXPECT_EQ(resolver->getModuleWidth("b", upper), xqMeasurement());
    EXPECT_EQ(resolver->getModuleWidth("lost", lower), xqMeasurement());

    // Lengths may be 2, 4 to 5, or 8 and more, counted in bytes: "é" is two in UTF-8 and passes.
    // "01" has a good length but holds a 1, which isn't among the valid characters.
    for (const auto& [data, isValid] : {std::pair{"é", true}, {"00000", true}, {"000", false},
             {"000000000", true}, {"01", false}, {"", false}})
        EXPECT_EQ(resolver->findDefinition("a").isDataValid(data), isValid) << data;
    // A length that can't be read sets no limit, so even empty data passes; a type without a
    // definition takes no data.
    EXPECT_TRUE(resolver->findDefinition("c").isDataValid(""));
    EXPECT_FALSE(resolver->findDefinition("lost").isDataValid("1"));
}

TEST(DeviceBarcodes, TheShippedDeviceTakesTheUsualValueOfEachTypeThatIsDrawn)
{
    const Document document(shippedDevice(), NewXDCModelFactory());
    const XDCBarcodeResolver resolver = NewXDCBarcodeResolver(*GetXDCModel(*document.xfa));
    for (const XFANode& node : GetXDCModel(*document.xfa)->collectBarcodeDefinitions()) {
        const XDCBarcode definition(node);
        const xqString type = definition.getType();
        EXPECT_TRUE(definition.isSoftwareSupported() && resolver->isEngineDrawnType(type)
            && !resolver->isNonLinearType(type))
            << type.view();
        // The euro sign lies outside the characters of each shipped definition, so one that
        // accepts it lacks its limits.
        EXPECT_FALSE(definition.isDataValid("€"));
    }
    // The bad value breaks a single rule: too few digits for ean13, a character outside the set
    // for code3Of9 and code128, and 21 digits where 20 are taken for postUSImb.
    for (const auto& [type, good, bad] : {std::tuple{"ean13", "400638133393", "4006381"},
             {"code3Of9", "A-1", "A_1"}, {"code128", "a\"<&~", "ä"},
             {"postUSImb", "01234567094987654321", "012345670949876543210"}}) {
        EXPECT_TRUE(resolver->findDefinition(type).isDataValid(good)) << type;
        EXPECT_FALSE(resolver->findDefinition(type).isDataValid(bad)) << type;
    }
}
