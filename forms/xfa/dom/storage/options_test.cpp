/*
 * Checks options from the single record up to their effect on loading and saving. The first tests
 * cover how a text picks its alternative and which error a bad text raises. The others pass
 * options to XFAXMLStorage and look at what comes out: the saved bytes, the packets that were
 * kept, the result of a stylesheet, or the nodes read from a large template.
 */
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::HasSubstr;
using testing::Not;

namespace {

using XFAOptions = pellumo::HostTest;

// The result is pasted in as markup, so it must be well-formed and may hold instructions with the
// prefix x.
xqString stylesheetThatWrites(const std::string& result)
{
    return xqString("<x:stylesheet version='1.0' xmlns:x='http://www.w3.org/1999/XSL/Transform'>"
                    "<x:template match='/'>"
        + result + "</x:template></x:stylesheet>");
}

}

TEST_F(XFAOptions, AValueIsOfTheFirstAlternativeThatFits)
{
    // "1" fits "%b" before "%d" is tried, and "None" differs from the word "none" in case, so it
    // falls through to "%lf", which takes texts that are no numbers too.
    XFAOptionRecord option("o", "%b|%d|none|%lf");
    for (const auto& [text, index] :
        {std::pair{"1", 0}, {" 12", 1}, {"none", 2}, {"None", 3}, {"2.5", 3}}) {
        option.setValue(text);
        EXPECT_EQ(option.getMatchIndex(), index) << text;
    }
    EXPECT_EQ(option.getNumber(), 2.5);
    EXPECT_EQ(errorOf([&] { option.getInteger(); }), XFAError::wrongOptionType);

    option.setValue("7", true);
    option.setValue("8");
    // "07" parses to the same integer as the fixed 7 and so passes; the unfixed "8" before it was
    // ignored without an error.
    option.setValue("07", true);
    EXPECT_EQ(errorOf([&] { option.setValue("8", true); }), XFAError::optionIsFixed);
    EXPECT_EQ(option.getNumber(), 7);
}

TEST_F(XFAOptions, BadTextsAreRefused)
{
    const std::pair<const char*, int> cases[] = {
        {" processXSL='1'  xfd_format=\"raw\" ", 0},
        {"format=raw", XFAError::malformedOptions},
        {"format='raw", XFAError::malformedOptions},
        {"format=", XFAError::malformedOptions},
        {"format='raw' rest", XFAError::malformedOptions},
        {"colour='red'", XFAError::unknownOption},
        {"abc_format='raw'", XFAError::unknownOption},
        {"indentLevel='2x'", XFAError::invalidOptionValue},
        {"processXSL='true'", XFAError::invalidOptionValue},
    };
    for (const auto& [text, error] : cases)
        EXPECT_EQ(errorOf([&] { XFAXMLStorage().parseOptions(text, nullptr); }), error) << text;
    // The same name raises unknownOption when it comes through parseOptions above, but
    // invalidOptionPrefix when it is set directly.
    EXPECT_EQ(errorOf([] { XFAXMLStorage().setOption("abc_format", "raw"); }),
        XFAError::invalidOptionPrefix);
}

TEST_F(XFAOptions, ShapeTheSavedFileAndItsInstructions)
{
    const Document document("<?xfa generator='old'?><?xfa setPI='early x'?>"
        + xdpOf("<subform name='é'><field/></subform>"));
    // This second setPI competes with the one in the document's own text. The later one is written
    // as an instruction, while the earlier stays an attribute of the xfa instruction.
    document.load("<?xfa setPI='late y'?><more/>");
    xqMemoryStreamFile stream;
    XFAXMLStorage().saveStream(*document.xfa, stream,
        "format='pretty' indentLevel='1' attributeQuoteChar=\"'\" minEntityCharRange='128' "
        "maxEntityCharRange='255' XFAOption='encoding=\"x\"'");
    const std::string saved(stream.getData());
    // é is 233, within 128 to 255, so it is written as the reference e9 in hexadecimal. With an
    // indent of 1, the subform gets two spaces and its field three.
    EXPECT_THAT(saved, HasSubstr("\n  <subform name='&#xe9;'>\n   <field/>"));
    EXPECT_THAT(saved,
        HasSubstr("<?late y?>\n<?xfa generator='XFA2_4' setPI='early x' encoding=\"x\" "
                  "APIVersion=\"3.6.14118.0\"?>"));
    EXPECT_THAT(saved, Not(HasSubstr("<?early")));
}

TEST_F(XFAOptions, ModelDropsOnlyWhatOtherFactoriesKnow)
{
    const Document document("<xfa/>");
    document.load(xdpOf("", "<unknown/>"), "Model='config'");
    // The template packet is gone because Model names only config, but the unknown element belongs
    // to no factory and is kept.
    ASSERT_EQ(document.xfa->getChildCount(), 1u);
    EXPECT_EQ(document.xfa->getFirstChild()->getName(), "unknown"_xa);
}

TEST_F(XFAOptions, AStylesheetMakesWhatIsLoaded)
{
    const pellumo::Workbench bench;
    const Document document("<xfa/>");
    const auto load = [&](const std::string& result) {
        XFAXMLStorage storage;
        storage.setOption("XSLFile", stylesheetThatWrites(result));
        xqFixedMemoryStreamFile stream("<in>words</in>");
        storage.loadStream(*document.xfa, stream, {}, (bench.folder / "debug.xml").c_str());
    };
    EXPECT_EQ(errorOf([&] { load("no XML"); }), XMLError::invalidTransformation);
    // The debug file gets the output of the stylesheet even when that can't be parsed, which is
    // when it is needed.
    EXPECT_THAT(bench.read("debug.xml"), HasSubstr("no XML"));
    EXPECT_FALSE(document.xfa->hasChildren());

    load("<out><x:value-of select='in'/></out>");
    EXPECT_EQ(castObject<XFAPacketImpl>(document.xfa->getFirstChild())->getContent(), "words");
    EXPECT_THAT(bench.read("debug.xml"), HasSubstr("<out"));
}

TEST_F(XFAOptions, ForwardOnlyStillReadsAllOfATemplate)
{
    std::string fields;
    for (int i = 0; i < 20'000; ++i)
        fields += "<field/>";
    const std::string xml = xdpOf("<subform name='s'>" + fields + "</subform>");
    xqFixedMemoryStreamFile stream(xml);
    const Document document("<xfa/>");
    XFAXMLStorage().loadStream(*document.xfa, stream, "incrementalLoad='forwardOnly'");
    // The template is read to its end although the load is forward only, and the pending load is
    // still there afterwards.
    EXPECT_EQ(document["s"].getChildCount(), 20'000u);
    EXPECT_TRUE(document.xfa->getForwardLoad(document.model().getXMLDocument()));
}
