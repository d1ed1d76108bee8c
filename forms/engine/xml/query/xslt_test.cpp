/*
 * Runs small stylesheets on small inputs and checks the output, the error raised and the files
 * read. The fixture's helpers build on each other: stylesheet wraps a body in the root element,
 * transform returns the output, and errorOf calls transform and turns the expected exception into
 * its text. One test lowers the shared time limit and has to put it back.
 */
#include "forms/engine/xml/query/xslt.h"
#include "forms/engine/xml/xml_error_ids.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/io/testing.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "pellumo/testing/plugin_test.h"
#include "system/evaluation_time.h"

#include <filesystem>
#include <fstream>

namespace {

class XSLT : public pellumo::PluginTest {
protected:
    static std::string stylesheet(std::string_view body)
    {
        return "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
            + std::string(body) + "</xsl:stylesheet>";
    }

    static std::string transform(xqCompiledStylesheet& compiled, std::string_view input)
    {
        xqFixedMemoryStreamFile source(input);
        xqMemoryStreamFile output;
        compiled.transform(source, output);
        return std::string(output.getData());
    }

    static std::string errorOf(xqCompiledStylesheet& compiled, std::string_view input)
    {
        try {
            return "no error, but " + transform(compiled, input);
        } catch (xqExFull& error) {
            EXPECT_TRUE(error.hasMessageId(XMLError::transformationFailed));
            return std::string(error.getMessageText());
        }
    }
};

}

TEST_F(XSLT, TransformsAndTellsWhatIsWrong)
{
    // The message neither ends the run nor shows up in the output. The two escaped bytes are one
    // letter in UTF-8, so they check the encoding as well.
    const std::string good = stylesheet(
        "<xsl:output omit-xml-declaration='yes'/><xsl:template match='/'>"
        "<xsl:message>hello</xsl:message><b><xsl:value-of select='count(//i)'/>\xC3\xA4</b>"
        "</xsl:template>");
    xqFixedMemoryStreamFile source(good);
    xqCompiledStylesheet compiled(source);
    EXPECT_EQ(transform(compiled, "<a><i/><i/></a>"), "<b>2\xC3\xA4</b>\n");
    EXPECT_TRUE(xqString(errorOf(compiled, "<a>")).find("error 77")) << errorOf(compiled, "<a>");
    EXPECT_EQ(transform(compiled, "<a/>"), "<b>0\xC3\xA4</b>\n"); // one bad input spoils no other

    for (const std::string& bad : {std::string("<x"), stylesheet("<xsl:template match='['/>"),
             stylesheet("<xsl:template match='/'><xsl:message terminate='yes'>no</xsl:message>"
                        "</xsl:template>")}) {
        // The constructor stands outside errorOf, so an error raised there would fail the test.
        // The second run shows that a broken stylesheet fails again, not just once.
        xqFixedMemoryStreamFile stream(bad);
        xqCompiledStylesheet broken(stream);
        for (int run = 0; run < 2; ++run)
            EXPECT_FALSE(errorOf(broken, "<a/>").starts_with("no error")) << bad;
    }
}

TEST_F(XSLT, EndsWhatTakesTooMuchTimeOrMemory)
{
    const auto usual = std::exchange(os::EvaluationTime::limit, std::chrono::milliseconds{300});
    // Leaves template t open, for the bodies that use it to close. The first body doubles the 16
    // characters of x while n is below 16: 16 * 2^16 = 1,048,576 characters.
    const std::string head = "<xsl:template match='/'><xsl:call-template name='t'/></xsl:template>"
                             "<xsl:template name='t'><xsl:param name='n' select='0'/>"
                             "<xsl:param name='x' select=\"'0123456789abcdef'\"/>";
    const std::string call
        = "<xsl:call-template name='t'><xsl:with-param name='n' select='$n + 1'/>"
          "<xsl:with-param name='x' select='";
    const std::string end = "'/></xsl:call-template>";
    // The library can't interrupt a single function.
    const std::string endless = head + "<xsl:choose><xsl:when test='$n &lt; 16'>" + call
        + "concat($x, $x)" + end
        + "</xsl:when><xsl:otherwise><xsl:value-of select=\"translate(translate($x, "
          "'0123456789abcdef', 'zzzzzzzzzzzzzzzz'), $x, '')\"/></xsl:otherwise></xsl:choose>"
          "</xsl:template>";
    // In the first, translate looks for each of a million letters z in a million characters that
    // hold none. The second recurses without end and doubles its text each time. The third calls
    // itself twice per level down to n = 60, some 2^60 calls. The last nests four scans of the
    // input's 1,001 elements, about 10^12 steps.
    for (const std::string& body :
        {endless, head + call + "concat($x, $x)" + end + "</xsl:template>",
            head + "<xsl:if test='$n &lt; 60'>" + call + "$x" + end + call + "$x" + end
                + "</xsl:if></xsl:template>",
            std::string("<xsl:template match='/'><xsl:value-of select=\"count(//*[count(//*[count("
                        "//*[count(//*) > 1]) > 1]) > 1])\"/></xsl:template>")}) {
        os::EvaluationTime::countAnew();
        const std::string text = stylesheet(body);
        xqFixedMemoryStreamFile source(text);
        xqCompiledStylesheet compiled(source);
        std::string input = "<a>";
        for (int i = 0; i < 1000; ++i)
            input += "<i/>";
        EXPECT_TRUE(xqString(errorOf(compiled, input + "</a>")).find("too much time or memory"))
            << body;
    }
    os::EvaluationTime::limit = usual;
    os::EvaluationTime::countAnew();
}

TEST_F(XSLT, OnlyFilesReadOtherFiles)
{
    allowLocalReferences();
    // Spaces and the percent sign need escaping in a URL, so a wrongly built base URL wouldn't
    // lead to other.xml. The process number keeps simultaneous runs apart.
    const std::filesystem::path folder = std::filesystem::temp_directory_path()
        / ("pellumo xslt 100% " + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    const auto write = [&](const char* name, const std::string& text) {
        std::ofstream(folder / name) << text;
        return (folder / name).string();
    };
    write("other.xml", "<o>secret</o>");
    // document('') is the stylesheet itself, whose single xsl:output gives the 1 after "secret".
    // The output has to be UTF-8 although this asks for UTF-16.
    const std::string text = stylesheet(
        "<xsl:output omit-xml-declaration='yes' encoding='UTF-16'/><xsl:template match='/'><b>"
        "<xsl:value-of select=\"document('other.xml')\"/>"
        "<xsl:value-of select=\"count(document('')//xsl:output)\"/></b></xsl:template>");
    const xqFileId style{xqString(write("style.xsl", text))};
    const xqFileId input{xqString(
        write("input.xml", "<?xml-stylesheet type=\"text/xsl\" href=\"style.xsl\"?><a/>"))};

    xqStreamFile styleStream(style, {});
    xqCompiledStylesheet compiled(styleStream);
    xqStreamFile inputStream(input, {});
    xqMemoryStreamFile output;
    compiled.transform(inputStream, output);
    EXPECT_EQ(output.getData(), "<b>secret1</b>\n");
    // The stylesheet still comes from its file, but the input is in memory now, and that must be
    // enough to keep other.xml unread.
    EXPECT_EQ(transform(compiled, "<a/>").find("secret"), std::string::npos);

    // Here the instruction in input.xml names the stylesheet; without it the root would still be
    // "a".
    const xqDocument document = LoadXMLFile(input, {.appliesStylesheet = true});
    EXPECT_EQ(document->getDocumentElement()->getNodeName(), "b"_xa);
    std::filesystem::remove_all(folder);
}
