/*
 * Tests the WSDL document model, and the listing of operations that plug-ins get from it, on a
 * sample service and on small texts built in place. The fixture turns operations and part schemas
 * into strings, so one comparison covers many fields at once. Operations come through a callback
 * that appends to the fixture, while schemas are read straight from a loaded document. The last
 * test serves files from a test server and checks which imports are fetched, how often the user is
 * asked, and that cycles end.
 */
#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_services/testing.h"
#include "forms/document/xfa_services/wsdl/wsdl_model.h"
#include "forms/engine/schema/xsd/testing.h"
#include "forms/engine/xml/testing.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/xfa.h"

using namespace testing;

namespace {

using Kind = xqWSDLNode::Kind;

struct WSDL : XFAWebTest {
    // The stream dies on return, so the document can't depend on it afterwards. Relative import
    // locations are resolved against the second argument.
    static std::unique_ptr<xqWSDLDocument> load(const std::string& text, const std::string& at = {})
    {
        xqFixedMemoryStreamFile stream(text);
        return xqWSDLDocument::load(stream, xqString(at));
    }

    // The schema of each part of the message.
    static std::vector<std::string> schemasOf(const xqWSDLDocument& document, const char* message)
    {
        std::vector<std::string> schemas;
        // The message must exist, because the result of findChild is used without a check.
        for (const xqWSDLNode* part : document.getDefinitions()
                                          .findChild(Kind::message, message)
                                          ->getChildrenOfKind(Kind::part)) {
            xqString root;
            const xqXSDModel model = static_cast<const xqWSDLPart*>(part)->createSchema(root);
            // Without a model the entry is just the root name, so the part still keeps its place
            // in the list.
            schemas.push_back(model ? describeModel(*model) : root.c_str());
        }
        return schemas;
    }

    bool enumerate(const std::string& text)
    {
        // Captures nothing and reaches the fixture through data, which enumerate fills with this.
        const auto note = [](const WSDLOperationInfo* info, void* data) {
            const auto textOf = [](HostText text) {
                // The leading space is written even for empty text, so a missing value shows up as
                // a doubled space.
                return " " + std::string(CAS::Text::fromTextHandle(text).utf8());
            };
            std::string line = info->endpoint + textOf(info->name) + textOf(info->namespaceURI)
                + " " + info->soapAction + " " + std::to_string(info->style);
            for (const auto& message : {info->input, info->output}) {
                line += ";" + textOf(message.name) + textOf(message.bodyNamespace) + " "
                    + std::to_string(message.use);
                const CAS::Cab parts = CAS::Cab::borrow(message.parts);
                // The list of parts has no count here: the first entry without a NAME ends it.
                for (int i = 0; const char* name = parts.getCab(i).getString("NAME"); ++i)
                    line += std::string(" ") + name;
            }
            auto& self = *static_cast<WSDL*>(data);
            self.operations.push_back(line);
            return self.wantsMore;
        };
        operations.clear();
        return XFA.enumWSDLOperations(
            PeluSupport.openMemoryReadStream(text.data(), static_cast<std::uint32_t>(text.size())),
            note, this);
    }

    const std::string shop
        = server.read(std::filesystem::absolute("resources/test-forms/services/shop.wsdl"));
    std::vector<std::string> operations;
    bool wantsMore = true;
};

// Binds t and u, so that content can use both prefixes. No default namespace is declared, which
// leaves the WSDL elements in none.
std::string definitionsOf(const std::string& content)
{
    return "<definitions xmlns:t='urn:t' xmlns:u='urn:u' targetNamespace='urn:t'>" + content
        + "</definitions>";
}

}

TEST_F(WSDL, OtherPlugInsLearnTheOperations)
{
    EXPECT_TRUE(enumerate(shop));
    // In the first line, urn:buy is the SOAP action and 1 the style. The two spaces after Order
    // stand around an empty body namespace, then come use 1 and the part body. An operation
    // without output, such as wish, still ends in an empty message.
    EXPECT_THAT(operations,
        ElementsAre(
            "http://one/ buy urn:shop urn:buy 1; Order  1 body; Answer urn:out 2 count größe note",
            "http://one/ wish urn:shop  2; Order urn:in 1 body;   1", StartsWith("http://two/ buy"),
            StartsWith("http://two/ wish")));
    // A false from the callback ends the operations of one endpoint, not the whole listing: wish
    // is skipped, yet buy of the second endpoint still arrives. The call as a whole then gives
    // false.
    wantsMore = false;
    EXPECT_FALSE(enumerate(shop));
    EXPECT_THAT(operations, ElementsAre(HasSubstr("one/ buy"), HasSubstr("two/ buy")));

    wantsMore = true;
    // Empty text, an element left open, a wrong root and a failing import must come out as false;
    // an exception would fail the test.
    for (const std::string& text : {std::string(), std::string("<a>"), std::string("<a/>"),
             definitionsOf("<import location='" + server.url("/hangup") + "'/>")})
        EXPECT_FALSE(enumerate(text)) << text;
}

TEST_F(WSDL, EachPartHasASchema)
{
    const auto document = load(shop);
    // Kept to show that building schemas leaves the document's own elements unchanged.
    const std::string before = describe(document->getDefinitions().getElement());
    // Asked for as order, the message is found as Order, and the root name takes the spelling of
    // the document.
    EXPECT_THAT(schemasOf(*document, "shop:order"),
        ElementsAre("Order___body:45(order:45(item+:45@id:36!(name:1, price?:5)))"));
    EXPECT_THAT(schemasOf(*document, "Answer"),
        ElementsAre(
            "Answer___count:36", "Answer___größe:45@id:36!(name:1, price?:5)", "Answer___note:1"));
    EXPECT_EQ(describe(document->getDefinitions().getElement()), before);
    // A message Order exists, but the prefix has to fit as well.
    EXPECT_FALSE(document->getDefinitions().findChild(Kind::message, "other:Order"));

    const auto& buy = static_cast<const xqWSDLOperation&>(
        *document->getDefinitions().findChild(Kind::portType)->findChild(Kind::operation, "buy"));
    // WSDL 1.1 gives these names to an unnamed input and output of a request-response operation:
    // buy plus Request or Response.
    EXPECT_EQ(buy.getInputName(), "buyRequest");
    EXPECT_EQ(buy.findChild(Kind::output)->getName(), "buyResponse");
}

TEST_F(WSDL, ImportsComeFromTheWebWithLeaveAndNeverFromTheDisk)
{
    showForm({});
    const piProtocol::ActingFor acting(GetHostProtocol(), document);
    std::filesystem::create_directory(server.folder / "in");
    const std::string type = "<simpleType name='T'><restriction base='xs:date'/></simpleType>";
    // The two schemas include each other, by differently written paths, and more.wsdl imports
    // itself. Loading ends only if a file already seen is recognised.
    server.write("in/u.xsd", schemaOf("<include schemaLocation='../in/v.xsd'/>", "urn:u"));
    server.write("in/v.xsd", schemaOf("<include schemaLocation='./u.xsd'/>" + type, "urn:u"));
    server.write("more.wsdl", definitionsOf("<import namespace='urn:u' location='more.wsdl'/>"));
    const auto partWith = [&](const std::string& location) {
        const auto document
            = load(definitionsOf("<import namespace='urn:u' location='/file/more.wsdl'/><types>"
                       + schemaOf("<import namespace='urn:u' schemaLocation='" + location + "'/>")
                       + "</types><message name='m'><part name='p' type='u:T'/></message>"),
                server.url("/file/main.wsdl"));
        // The message m belongs to urn:t, but is found as u:m because the import makes urn:u a
        // known namespace.
        return schemasOf(*document, "u:m").at(0);
    };
    EXPECT_EQ(partWith("in/u.xsd"), "m___p:12");
    // A bound on the requests shows that the cycles were cut; one question covers the fetches from
    // the server.
    EXPECT_LT(server.requestCount(), 12);
    EXPECT_THAT(questions, SizeIs(1));
    // The same type is there on the disk, but a file location isn't followed, so the part stays
    // without content.
    EXPECT_EQ(partWith("file://" + (server.folder / "in/v.xsd").string()), "m___p");

    const std::string local = definitionsOf("<import namespace='urn:u' location='"
        + (server.folder / "more.wsdl").string() + "'/><message name='m'/>");
    // The message m is in the text itself, so a null for u:m shows that the import didn't make
    // urn:u known.
    EXPECT_FALSE(load(local)->getDefinitions().findChild(Kind::message, "u:m"));
}
