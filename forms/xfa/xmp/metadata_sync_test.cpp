/*
 * Runs the sync on small forms and looks for fragments of the resulting RDF and for the changed
 * items of the template. Form fixes the template's time stamp at the start of 2024, and
 * datedPacket() sets the date of the XMP, so the date that a test passes decides which side wins.
 * The tests cover both directions, the kinds of items, PDF/A, and the storing of the packet in the
 * form.
 */
#include "forms/xfa/xmp/metadata_sync.h"

#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/template/testing.h"
#include "forms/xfa/xmp/template_descriptions.h"
#include "forms/xfa/xmp/testing.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

// Three of the names belong to Dublin Core. "1 dept.x" becomes the promoted "dept_x", since a name
// starts at its first letter and the dot turns into "_".
const std::string ownItems = "<text name='title'>Own</text><text name='creator'>Ann</text>"
                             "<text name='issued'>2021</text><text name='1 dept.x'>Tax</text>";

struct Form : XFATesting::Design {
    // The template was changed at the start of 2024.
    explicit Form(const std::string& content, const std::string& packet = {})
        : Design(content, "3.6", packet)
    {
        xfa->setText("2024-01-01T00:00:00Z", XFATag::timeStamp);
        xfa->setText("own", XFATag::uuid);
    }

    // Starts from the form's own packet, publishes the date "2025" and may change the template.
    // The tool and the producer are only stored at first, so the direction decides whether they
    // show up. The empty amendment writes no "amd".
    std::string synchronize(std::uint32_t pdfaPart = 0) const
    {
        XFAMetadataSync sync{*xfa, ReadXDPMetadataPacket(*xfa), "2025", true};
        sync.setCreatorTool("Tool", false);
        sync.setProducer("Producer", false);
        sync.setPDFAIdentification(pdfaPart, "B", "");
        return plain(sync.synchronize(0));
    }
    std::string item(const std::string& name) const
    {
        XFANodeImpl* found = FindDescItem(at("#desc"), xqString{name});
        return found ? GetXFANodeText(*found).c_str() : "missing";
    }
};

// Has a property for each fate: the title exists on both sides, p:old is a promoted description
// that goes when the template wins, and u:kept is in a namespace that the sync doesn't touch.
std::string datedPacket(const std::string& date, const std::string& properties = {})
{
    return packetOf(
        "<d:title><rdf:Alt><rdf:li xml:lang='x-default'>Other</rdf:li></rdf:Alt></d:title>"
        "<p:old>1</p:old><u:kept>1</u:kept>"
            + properties,
        "b:MetadataDate='" + date + "'");
}

// 00:59:59 at +01:00 is 23:59:59 UTC on the day before, one second older than the time stamp,
// though it would sort later as text.
TEST(MetadataSync, ANewerTemplateReplacesWhatItDescribes)
{
    // "created" is a date element here, not a text, so it isn't read, and "issued" takes the first
    // place in the array.
    const Form form{"<desc>" + ownItems + "<date name='created'>2020-01-01</date></desc>",
        datedPacket("2024-01-01T00:59:59+01:00")};
    const std::string rdf = form.synchronize();
    for (const char* expected : {"<xmp:MetadataDate>2025<", "<xmp:CreatorTool>Tool<",
             "<pdf:Producer>Producer<", "<xmpMM:DocumentID>uuid:own<", "'x-default'>Own<",
             "<dc:creator><rdf:Seq><rdf:li>Ann</rdf:li></rdf:Seq>", "<u:kept>1<",
             "<dc:date><rdf:Seq><rdf:li rdf:parseType='Resource'><rdf:value>2021</rdf:value>"
             "<dc:element-refinement>dc:issued</dc:element-refinement></rdf:li></rdf:Seq>",
             "<desc:dept_x rdf:parseType='Resource'><rdf:value>Tax</rdf:value>"
             "<desc:ref>/template/subform[1]<"})
        EXPECT_THAT(rdf, HasSubstr(expected));
    for (const char* gone : {"Other", "desc:old", "desc:title", "2020", "pdfaid"})
        EXPECT_THAT(rdf, Not(HasSubstr(gone)));
}

// "2024" stands for midnight UTC on January 1, the same instant as the time stamp, and a tie goes
// to the XMP.
TEST(MetadataSync, XMPThatIsAsNewGoesIntoTheTemplate)
{
    const auto date = [](const std::string& first, const std::string& second) {
        return "<d:date><rdf:Seq>" + first + second + "</rdf:Seq></d:date>";
    };
    // Each expected text is the uuid, "created" and "issued". Two plain dates go by their place; a
    // single one leaves the template's "2021" in "issued"; and one qualified as "dc:issued" goes
    // there although it is the first, so "created" isn't made.
    for (const auto& [properties, expected] :
        Cases{
            {"<m:DocumentID>uuid:new</m:DocumentID>"
                    + date("<rdf:li>1</rdf:li>", "<rdf:li>2</rdf:li>"),
                "new 1 2"},
            {"<m:DocumentID>xmp.did:1</m:DocumentID>" + date("<rdf:li>1</rdf:li>", ""),
                "xmp.did:1 1 2021"},
            {date("<rdf:li rdf:value='3' d:element-refinement='dc:issued'/>", ""), "own missing 3"},
        }) {
        const Form form{"<desc>" + ownItems + "</desc>", datedPacket("2024", properties)};
        const std::string rdf = form.synchronize();
        EXPECT_EQ(form.xfa->getText(XFATag::uuid).c_str() + (' ' + form.item("created")) + ' '
                + form.item("issued"),
            expected);
        // The packet names no creator, so the template keeps "Ann".
        EXPECT_EQ(form.item("title") + form.item("creator"), "OtherAnn");
        EXPECT_EQ(form.xfa->getText(XFATag::timeStamp), "2024");
        // Nothing is scrubbed in this direction, and the producer is written regardless of it.
        EXPECT_THAT(rdf, testing::AllOf(HasSubstr("desc:old"), HasSubstr(">Producer<")));
        EXPECT_THAT(rdf, Not(testing::AnyOf(HasSubstr("Tool"), HasSubstr("Tax"))));
    }
}

// These forms have no root desc, so the XMP counts as current, but the items of lower nodes are
// published all the same.
TEST(MetadataSync, PublishesTheItemsOfOtherNodesByTheirKind)
{
    const std::string ref = "<desc:ref>/template/subform[1]/subform[1]/field[2]<";
    // In the first case the nameless item takes the name "f" of its field, and the next one finds
    // that name in use, so "a" stays. The embedded image in the last case becomes a thumbnail and
    // no promoted property.
    for (const auto& [items, expected] : Cases{
             {"<text>a</text><text name='f'>b</text>", "<rdf:value>a</rdf:value>" + ref},
             {"<decimal>1.50</decimal>", ">1.5<"},
             {"<float>1e3</float>", ">1000<"},
             {"<integer>-3</integer>", ">-3<"},
             {"<boolean>1</boolean>", ">True<"},
             {"<date>20240229</date>", ">2024-02-29<"},
             {"<time>10:20</time>", ">T10:20:00<"},
             {"<image href='a.png'/>", "<rdf:value rdf:resource='a.png'/>" + ref},
             {"<exData href='a.txt'/>", "<rdf:value rdf:resource='a.txt'/>" + ref},
             {"<exData>abc</exData>",
                 "'data:;base64,YWJj'/><desc:contentType>text/plain</desc:contentType>" + ref},
             {"<image contentType='image/jpeg'>AAAA</image>", ">JPEG</xmpGImg:format>"},
         })
        EXPECT_THAT(
            Form{"<subform><field/><field name='f'><desc>" + items + "</desc></field></subform>"}
                .synchronize(),
            HasSubstr(expected));
}

// "2023" is older than the time stamp and "2025" is newer, so both directions have to drop the
// packet's date and the descriptions of either side.
TEST(MetadataSync, PDFAKeepsOutDatesAndPromotedDescriptions)
{
    for (const char* date : {"2023", "2025"}) {
        const std::string rdf
            = Form{"<desc>" + ownItems + "</desc><field name='f'><desc><text/></desc></field>",
                datedPacket(date, "<d:date>2020</d:date>")}
                  .synchronize(2);
        EXPECT_THAT(rdf, HasSubstr("<pdfaid:conformance>B</pdfaid:conformance><pdfaid:part>2<"));
        for (const char* gone : {"desc:", "dc:date", "amd"})
            EXPECT_THAT(rdf, Not(HasSubstr(gone))) << date;
    }
}

TEST(MetadataSync, StoresWhatTheTemplateHasWonInTheForm)
{
    const Form form{"<desc>" + ownItems + "</desc>", datedPacket("2023")};
    // Without a date the present is published. That is later than the time stamp of 2024, so the
    // new sync at the end finds the XMP current.
    XFAMetadataSync{*form.xfa, ReadXDPMetadataPacket(*form.xfa), {}, false}.reconcile(true);
    const XMPWrapper stored{ReadXDPMetadataPacket(*form.xfa)};
    EXPECT_EQ(property(stored, dc, "title[1]") + property(stored, "urn:u", "kept"), "Own1");
    EXPECT_THAT(form.save(), Not(HasSubstr("Other")));
    EXPECT_TRUE(
        (XFAMetadataSync{*form.xfa, ReadXDPMetadataPacket(*form.xfa), {}, false}.isXMPCurrent()));
}

}
