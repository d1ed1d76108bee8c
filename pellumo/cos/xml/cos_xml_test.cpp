/*
 * Feeds small XML texts to parseXML and checks the catalog that comes out, then has writeXML turn
 * parsed PDF syntax into XML and looks for fragments of it. Entries are read back through the
 * document's root, since the root takes over the content of the DICT in CATALOG. Failures are
 * compared by error code, and a refused XML must leave the new document's root and object table
 * untouched.
 */
#include "pellumo/cos/xml/cos_xml.h"

#include "pellumo/core/errors.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/cos/testing.h"

#include <gmock/gmock.h>

namespace pellumo::cos {
namespace {

using ::testing::HasSubstr;

class CosXML : public CosTest {
protected:
    std::int32_t read(std::string xml)
    {
        document = open(newDocument());
        // The first call of the reader gives the whole XML and the next one an empty view, which
        // parseXML takes as the end.
        std::string_view rest = xml;
        return catchError([&] { parseXML([&] { return std::exchange(rest, {}); }, document); });
    }
    static std::string pdfOf(const std::string& entries)
    {
        return "<PDF><CATALOG><DICT DEFINE='1/0'>" + entries + "</DICT></CATALOG></PDF>";
    }
    CosObj entry(const char* name) const { return getDictEntry(getDocRoot(document), key(name)); }

    CosDoc document = nullptr;
};

TEST_F(CosXML, TakesAnyValue)
{
    // 9007199254740993 is 2^53 + 1, which a double can't hold, so it shows that integers aren't
    // read as reals. OTHER is no known tag, so the INT inside it is dropped too and the array ends
    // up with three items.
    for (const auto& [element, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"<FIXED VAL=' 2.50 '/>", "2.50"},
            {"<FIXED VAL='1.5e3'/>", "1500.0"},
            {"<FIXED VAL='1e300'/>", "340282346638528859811704183484516925440.0"},
            {"<FIXED VAL='nan'/><INT VAL='abc'/><INT/>", "0.0 0.0 0.0"},
            {"<INT VAL='9007199254740993'/>", "9007199254740993"},
            {"<NAME VAL=''/><NAME/><NAME VAL='é' VALHEX='E9'/>", "/ / /#E9"},
            {"<BOOL VAL='true'/><BOOL/><NULL/><OTHER><INT/></OTHER>", "true false null"},
            {"<STRING ENCODING='HEX'>4 8\n6c</STRING><STRING/>", "<486C> ()"},
            {"<STRING ENCODING='Unicode'>é€&#13;</STRING>", "(\xE9\xA0\\r)"},
            {"<STRING>Жж</STRING>", "(\xFE\xFF\x04\x16\x04\x36)"},
        }) {
        ASSERT_EQ(read(pdfOf(std::string{"<ARRAY KEY='A'>"} + element + "</ARRAY>")), 0) << element;
        EXPECT_EQ(text(entry("A")), std::string{"["} + expected + "]");
    }
}

TEST_F(CosXML, ResolvesReferencesAndMeasuresStreams)
{
    ASSERT_EQ(
        read(pdfOf("<DICT KEY='Early' REF='7/0'/><DICT KEY='Lost' REF='8/0'/>"
                   "<DICT KEY='Own' DEFINE=''/><DICT KEY='Root' REF='1/0'/>"
                   "<DICT KEY='Late' DEFINE='7/0'/><DICT KEY='Twice' DEFINE='1/0'/>"
                   "<STREAM KEY='Raw'><INT KEY='Length' VAL='99'/><NAME KEY='Filter' VAL='X'/>"
                   "<DATA MODE='RAW' ENCODING='HEX'>61\n62</DATA></STREAM>"
                   "<STREAM KEY='Plain'><DATA MODE='FILTERED' ENCODING='ASCII'>q Q</DATA>"
                   "<NAME KEY='Filter' VAL='FlateDecode'/></STREAM>")),
        0);
    // Early is met before 7/0 is defined, and Own has an empty DEFINE, which still makes it
    // indirect.
    EXPECT_TRUE(isIndirect(entry("Early")) && isIndirect(entry("Own")));
    EXPECT_EQ(entry("Early"), entry("Late"));
    EXPECT_EQ(getObjectType(entry("Lost")), CosKind::null);
    EXPECT_EQ(entry("Root"), getDocRoot(document));
    // The catalog holds 1/0 already, so the second definition gets a number of its own.
    EXPECT_NE(entry("Twice"), getDocRoot(document));
    EXPECT_EQ(storedBytes(entry("Raw")) + text(entry("Raw")), "ab<</Filter /X>>");
    EXPECT_EQ(getInteger(getDictEntry(entry("Raw"), key("Length"))), 2);
    EXPECT_EQ(storedBytes(entry("Plain")) + text(entry("Plain")), "q Q<<>>");
}

TEST_F(CosXML, AnErrorLeavesTheDocumentAsItWas)
{
    std::string deep, names;
    // 20,000 is beyond both the 1000 levels of nesting and the 16,000 new names that the parser
    // takes.
    for (int i = 0; i < 20'000; ++i) {
        deep += "<ARRAY KEY='A'>";
        names += "<NAME KEY='A' VAL='n" + std::to_string(i) + "'/>";
    }
    for (const std::string& xml : {pdfOf("<DICT KEY='A' DEFINE=''/><INT>"), pdfOf(deep),
             pdfOf(names), std::string{"<DICT/>"}, std::string{}}) {
        EXPECT_EQ(read(xml), errBadParameter);
        EXPECT_EQ(text(getDocRoot(document)), "<<>>");
        EXPECT_EQ(document->objects.size(), 2);
    }
}

TEST_F(CosXML, WritesTextAsCharactersAndTheRestAsDigits)
{
    const std::string xml = writeXML(
        parse("<</FDF <</ID [(ab)] /A (x\\r<) /B <FEFF0416> /C <0001> /CheckSum (ab) /D /#E9>>>>"));
    for (const char* expected : {R"(?><DICT DEFINE="1/0"><DICT KEY="FDF">)",
             R"(<ARRAY KEY="ID"><STRING ENCODING="HEX">6162<)",
             R"("A" ENCODING="ASCII">x&#13;&#60;<)", R"("B" ENCODING="Unicode">Ж<)",
             R"("C" ENCODING="HEX">0001<)", R"("CheckSum" ENCODING="HEX">6162<)",
             R"("D" VAL="é" VALHEX="E9")"})
        EXPECT_THAT(xml, HasSubstr(expected));
}

TEST_F(CosXML, RefusesFieldsThatAreTheirOwnKids)
{
    // Kids are written in full wherever they are met, so this field unfolds into itself, two
    // levels a round, until the limit on depth stops it.
    ASSERT_EQ(read(pdfOf("<DICT KEY='FDF'><ARRAY KEY='Fields'><DICT DEFINE='2/0'><ARRAY KEY='Kids'>"
                         "<DICT REF='2/0'/></ARRAY></DICT></ARRAY></DICT>")),
        0);
    EXPECT_EQ(catchError([&] { writeXML(getDocRoot(document)); }), errBadForm);
}

}
}
