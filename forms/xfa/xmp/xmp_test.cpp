/*
 * Checks the wrapper from outside: packets are parsed, changed through its setters and read back
 * as single values or as serialized text. Together the tests cover the round trip of RDF forms,
 * tolerance of wrappings, formatting of values, growth of arrays, wording of errors and comparison
 * of dates. The cases double as a list of what the reader understands and what it merely
 * preserves.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/xmp/testing.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

// In each case an empty second string means that the input must come back as it was; otherwise it
// gives the form expected instead. Short forms come back as the long ones, the default language
// moves to the front, and what has no form in XMP stays as written.
TEST(XMP, KeepsEveryFormOfAProperty)
{
    const std::string resource = "<u:a rdf:parseType='Resource'><u:b>1</u:b></u:a>";
    const std::string qualified
        = "<u:a rdf:parseType='Resource'><rdf:value>v</rdf:value><u:q>1</u:q></u:a>";
    std::string deep;
    // Makes 10,000 elements nested in each other, far beyond the reader's limit of 100. An opening
    // tag has 30 characters, so the 200,000 compared below hold 6,666 whole tags.
    for (int i = 0; i < 20'000; ++i)
        deep = i < 10'000 ? deep.append("<u:a rdf:parseType='Resource'>") : deep.append("</u:a>");
    for (const auto& [read, written] :
        Cases{
            {"<u:a xml:lang='de'> &lt;</u:a>", ""},
            {"<u:a rdf:resource='urn:r'/>", ""},
            {resource, ""},
            {"<u:a u:b='1'/>", resource},
            {"<u:a> <rdf:Description u:b='1'/> </u:a>", resource},
            {qualified, ""},
            {"<u:a u:q='1' rdf:value='v'/>", qualified},
            {"<u:a><rdf:Bag><rdf:li><rdf:Seq><rdf:li>1</rdf:li></rdf:Seq></rdf:li></rdf:Bag></u:a>",
                ""},
            {"<d:title><rdf:Alt><rdf:li xml:lang='de'>a</rdf:li><rdf:li xml:lang='x-default'>b"
             "</rdf:li></rdf:Alt></d:title>",
                "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>b</rdf:li><rdf:li "
                "xml:lang='de'>a"},
            {"<u:a rdf:parseType='Literal'>a <b>c</b> <i/></u:a>", ""},
            {"<u:a rdf:datatype='urn:t'>1</u:a><u:a>2</u:a>", ""},
            {"<u:a><u:Type u:b='1'/></u:a>", ""},
            {"</rdf:Description><rdf:Description rdf:nodeID='n'><d:x>1</d:x>",
                "rdf:nodeID='n'><d:x"},
            {deep, deep.substr(0, 200'000)},
        }) {
        const xqString once = XMPWrapper{xqString{packetOf(read)}}.SerializeToBuffer(0);
        EXPECT_NE(plain(once).find(written.empty() ? read : written), std::string::npos)
            << plain(once).substr(0, 600);
        // Reading the output again must give the same output, which shows that nothing is lost or
        // reordered the second time. Formats 0 and 1 must also agree.
        EXPECT_TRUE(XMPWrapper{once}.SerializeToBuffer(1) == once) << read.substr(0, 100);
    }
}

// A bare rdf:RDF element is as good as a full packet. Text that isn't well-formed, here for want
// of its first character, gives an empty object rather than an exception, and so does a document
// that refers to an external entity.
TEST(XMP, ReadsPacketsInAnyWrappingAndNoOtherFile)
{
    const std::string packet = packetOf("", "d:format='pdf'");
    // Cutting from here to the closing x: tag leaves the rdf:RDF element alone.
    const std::size_t start = packet.find("<rdf:RDF");
    for (const auto& [text, expected] : Cases{
             {"<?xpacket begin='\uFEFF' id='W5M0MpCehiHzreSzNTczkc9d'?>" + packet
                     + "  \n<?xpacket end='w'?>",
                 "pdf"},
             {packet.substr(start, packet.find("</x:") - start), "pdf"},
             {packet.substr(1), "missing"},
             {"<!DOCTYPE x [<!ENTITY e SYSTEM '/etc/hostname'>]>"
                     + packetOf("<d:format>&e;</d:format>"),
                 "missing"},
         })
        EXPECT_EQ(property(XMPWrapper{xqString{text}}, dc, "format"), expected) << text;
}

// Any integer but 0 is true. A time that can't be parsed is written as an all-zero date, whereas
// an alternative array isn't set at all by this call.
TEST(XMP, WritesValuesOfEveryKind)
{
    using enum XMPValueKind;
    for (const auto& [kind, value, expected] :
        std::initializer_list<std::tuple<XMPValueKind, XMPWrapper::Value, const char*>>{
            {real, 1234.5, "1234.5"},
            {integer, -7, "-7"},
            {boolean, 2, "True"},
            {dateTime, "2024", "2024"},
            {dateTime, "20240229T2330-0530", "2024-02-29T23:30:00-05:30"},
            {dateTime, "2024-02-29T01:02:03.250", "2024-02-29T01:02:03.25"},
            {timeOfDay, "10:20:30.500", "T10:20:30.5"},
            {timeOfDay, "noon", "0000"},
            {alternativeArray, {}, "missing"},
        }) {
        XMPWrapper xmp;
        xmp.SetProperty(desc, "a", kind, value);
        EXPECT_EQ(property(xmp, desc, "a"), expected);
    }
}

TEST(XMP, ArraysGrowAtTheirEndAlone)
{
    // The title starts as a simple value and p:a occurs twice, so the calls below must cope with a
    // value that isn't yet an array and with a repeated property.
    XMPWrapper xmp{
        xqString{packetOf("<d:title>old</d:title><p:a>1</p:a><p:a>2</p:a><p:b u:c=''/>")}};
    xmp.SetProperty(dc, "date", XMPValueKind::orderedArray);
    xmp.SetArrayItem(dc, "date", 1, "a", XMPWrapper::ItemKind::text);
    // The array already exists as an ordered one and stays so; the kind given here would matter
    // only for a missing array.
    xmp.AppendArrayItem(dc, "date", XMPValueKind::unorderedArray, "b");
    // There are two items, so 3 would append, but 4 would leave a gap.
    EXPECT_THROW(xmp.SetArrayItem(dc, "date", 4, "c", XMPWrapper::ItemKind::text), xqExFull);
    xmp.DeleteProperty(dc, "date[1]");
    // Deleting what isn't there must not throw.
    xmp.DeleteProperty(dc, "nothing[1]");
    xmp.SetLocalizedText(dc, "title", "a");
    xmp.SetLocalizedText(dc, "title", "b");
    xmp.ScrubProperties(desc);
    // The subtype must be jpeg in any case of letters, with or without "image/", while the
    // encoding must match exactly.
    EXPECT_FALSE(xmp.AddThumbnail("image/jpg", "base64", "a"));
    EXPECT_FALSE(xmp.AddThumbnail("image/jpeg", "Base64", "a"));
    EXPECT_TRUE(
        xmp.AddThumbnail("JPEG", "base64", "a") && xmp.AddThumbnail("image/jpeg", "base64", "b"));

    const std::string rdf = plain(xmp.SerializeToBuffer(0));
    // Only "b" is left in both: item 1 of the dates was deleted, and the second title replaced the
    // first. The date precedes the title because properties are sorted by name.
    EXPECT_THAT(rdf,
        HasSubstr("<dc:date><rdf:Seq><rdf:li>b</rdf:li></rdf:Seq></dc:date><dc:title><rdf:Alt>"
                  "<rdf:li xml:lang='x-default'>b</rdf:li></rdf:Alt>"));
    EXPECT_THAT(rdf, testing::ContainsRegex("<xmp:Thumbnails><rdf:Alt>.*>JPEG<.*>a<.*>JPEG<.*>b<"));
    EXPECT_THAT(rdf, Not(HasSubstr("desc:")));
    EXPECT_EQ(xmp.SerializeToBuffer(2), "");
}

TEST(XMP, ErrorsNameTheirOperation)
{
    XMPWrapper xmp;
    // Returns an empty text when nothing is thrown, so a missing error fails the checks below too.
    const auto messageOf = [](auto call) -> std::string {
        try {
            call();
        } catch (const xqExFull& error) {
            return error.getMessageText().c_str();
        }
        return {};
    };
    // 2023 is no leap year, so it has no 29 February.
    EXPECT_EQ(messageOf([&] { xmp.SetProperty(dc, "a", XMPValueKind::dateTime, "2023-02-29"); }),
        "SXMPMeta::SetProperty: Invalid date\n");
    EXPECT_THAT(messageOf([&] { property(xmp, dc, ""); }), HasSubstr("SXMPMeta::GetProperty: "));
    EXPECT_THAT(
        messageOf([&] { xmp.SetLocalizedText("urn:new", "a", "b"); }), HasSubstr("Unregistered"));
    EXPECT_THAT(
        messageOf([&] { xmp.SetQualifier(dc, "a", dc, "b", "c"); }), HasSubstr("not exist"));
    // The index is too large for 32 bits and must be refused rather than wrap round.
    EXPECT_THAT(messageOf([&] { property(xmp, dc, "a[99999999999]"); }), HasSubstr("index"));
}

TEST(XMP, ComparesDatesAsInstants)
{
    // 00:30 at one hour ahead of UTC is 23:30 UTC on the day before, so both are one instant.
    EXPECT_EQ(XMPWrapper::CompareDateTime("2024-01-01T00:30+01:00", "2023-12-31T23:30:00Z"), 0);
    // A bare year counts as its first moment, a millisecond before the other date.
    EXPECT_EQ(XMPWrapper::CompareDateTime("2024", "2024-01-01T00:00:00.001"), -1);
    EXPECT_EQ(XMPWrapper::CompareDateTime(XMPWrapper::CurrentDateTimeUTC(), "2024-06"), 1);
    EXPECT_THROW(XMPWrapper::CompareDateTime("2024", ""), XMP_Error);
    EXPECT_THROW(XMPWrapper::CompareDateTime("99999999999", "2024"), XMP_Error);
}

}
