/*
 * Tests connection sets and their policies on small packets built from strings. A recording proxy
 * shows which connections run; other tests cover copied listeners, schema constraints and the
 * mapping of files. The last one nests helpers to build policy XML and compares the flags read
 * from it with a row of digits.
 */
#include "forms/xfa/config/connections/effective_policy.h"
#include "forms/xfa/config/testing.h"
#include "forms/xfa/dom/events/event_manager.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::ElementsAre;

namespace {

std::string connections(const std::string& content)
{
    return packetOf<XFAConnectionSetModelImpl>(content);
}

// Handles one tag and notes what it is asked to run. Copies share the `calls` pointer, so what a
// model's copy runs shows up in the vector of the test.
struct Proxy : XFAConnectionSetProxy {
    XFATag tag;
    std::vector<std::string>* calls;

    Proxy(XFATag tag, std::vector<std::string>* calls)
        : tag(tag)
        , calls(calls)
    {
    }
    std::unique_ptr<XFAConnectionSetProxy> clone() const override
    {
        return std::make_unique<Proxy>(*this);
    }
    bool handlesClass(XFATag asked) const override { return asked == tag; }
    bool execute(XFANodeImpl& connection, bool remerges) override
    {
        // Holds only if the model set itself as owner of the copy that it runs.
        EXPECT_EQ(getOwner(), connection.getModel());
        calls->push_back(connection.getText(XFATag::dataDescription).c_str()
            + std::string(remerges ? " remerged" : ""));
        return true;
    }
};

// An element of the security policy namespace, with `nested` wrapped in a policy of its own, as
// the reader expects below an assertion. Without it the element is empty.
std::string assertion(const std::string& name, const std::string& nested = {})
{
    return "<sp:" + name + ">" + (nested.empty() ? "" : "<wsp:Policy>" + nested + "</wsp:Policy>")
        + "</sp:" + name + ">";
}

}

TEST(ConnectionSet, ExecutingReachesTheFactorysProxy)
{
    std::vector<std::string> calls;
    const auto factory = NewXFAConnectionSetModelFactory();
    // Comes first and has no vector to write to, so running it by mistake would crash: the model
    // must pass over it by class.
    factory->addProxy(Proxy(XFATag::xmlConnection, nullptr));
    factory->addProxy(Proxy(XFATag::wsdlConnection, &calls));
    const std::string packet = connections(
        "<xmlConnection name='b'/><wsdlConnection name='a' dataDescription='a'/>"
        "<wsdlConnection name='b' dataDescription='first'/><wsdlConnection name='b'/>");
    const Packets document(packet, factory);
    const XFAScriptValue yes[] = {true};
    EXPECT_TRUE(document["a"].callScriptMethod("execute", yes)->getBoolean());
    // Three connections are called \"b\". The XML one has the wrong tag, and of the two web
    // services the earlier one runs, which the entry \"first\" proves.
    EXPECT_TRUE(GetXFAConnectionSetModel(*document.xfa)->executeByName("b", false));
    EXPECT_FALSE(GetXFAConnectionSetModel(*document.xfa)->executeByName("never heard of", false));
    EXPECT_THAT(calls, ElementsAre("a remerged", "first"));
    // The same packet without the factory has no proxy, so the script's call answers false.
    EXPECT_FALSE(Packets(packet)["a"].callScriptMethod("execute", yes)->getBoolean());
}

TEST(ConnectionSet, WhoListensToAConnectionHearsItsCopy)
{
    const Packets document(connections("<wsdlConnection name='a'/><xmlConnection name='b'/>"));
    document.xfa->addScriptHandler(ExpressionHandler(*document.xfa));
    XFAEventManager& events = *document.xfa->getEventManager();
    const XFAEventId event = events.getEventId("preExecute");
    // \"b\" listens to the event of \"a\"; it is registered before the copy is made, because the
    // listeners are borrowed at that moment.
    events.addDispatcher(makeRef<XFAScriptDispatcher>(document["b"], "a", event, "$", ""));

    const XFANode copy = document["a"].clone(XFADepth::deep);
    EXPECT_TRUE(events.dispatchEvent(event, copy.get()));
    // A second copy gives up its dispatchers at once. The original must still be heard after that,
    // so a copy may not release what it has borrowed.
    document["a"].clone(XFADepth::deep)->releaseDispatchers();
    EXPECT_TRUE(events.dispatchEvent(event, &document["a"]));
    // Once the listener is gone, the copy must not reach it through its borrowed map.
    document["b"].remove();
    EXPECT_FALSE(events.dispatchEvent(event, copy.get()));
}

TEST(ConnectionSet, TheLastConstraintTellsWhetherASchemaIsInteractive)
{
    // The second case shows that the whole word has to match, the third that a later empty
    // constraint lifts an earlier one.
    for (const auto& [words, expected] : {std::pair{"type=a constraints=nonInteractive b", false},
             {"constraints=nonInteractive2", true},
             {"constraints=nonInteractive constraints=", true}})
        EXPECT_EQ(Packets(connections(std::string("<xsdConnection name='x'><?filteredConnection ")
                              + words + "?></xsdConnection>"))
                      .at<XFAXSDConnectionImpl>("x")
                      .isInteractive(),
            expected)
            << words;
}

TEST(ConnectionSet, FilesAreMappedOnceEach)
{
    const Packets document(connections(
        "<wsdlConnection><wsdlAddress>http://host/a</wsdlAddress></wsdlConnection>"
        "<wsdlConnection><wsdlAddress>a</wsdlAddress><soapAddress>b</soapAddress></wsdlConnection>"
        "<xmlConnection><uri>a</uri></xmlConnection><xsdConnection><uri>same</uri></"
        "xsdConnection>"));
    PrefixMapper mapper;
    document.xfa->checkVersionCompliance(mapper);
    // \"a\" stands in a wsdlAddress and in a uri but is asked for once. The http address and the
    // soapAddress \"b\" are not asked for at all.
    EXPECT_THAT(mapper.asked, ElementsAre("a", "same"));
    // The uri that shares \"a\" with the earlier wsdlAddress still gets the new name, though the
    // mapper wasn't asked again.
    EXPECT_EQ(GetXFANodeText(document["#xmlConnection.uri"]), "new/a");
}

TEST(EffectivePolicy, TellsWhatTransportAndMessageNeed)
{
    // The chain that getTransportSecurity follows down to the https token; `nested` becomes the
    // policy inside that token.
    const auto https = [](const std::string& nested) {
        return assertion(
            "TransportBinding", assertion("TransportToken", assertion("HttpsToken", nested)));
    };
    const auto policy = [](const std::string& content, const std::string& id = "none") {
        return "<wsp:Policy wsu:Id='" + id + "'>" + content + "</wsp:Policy>";
    };
    const auto reference
        = [](const std::string& uri) { return "<wsp:PolicyReference URI='" + uri + "'/>"; };
    const auto oneOf = [](const std::string& content) {
        return "<wsp:ExactlyOne>" + content + "</wsp:ExactlyOne>";
    };
    const std::string plain = assertion("UsernameToken");
    const std::string hashed = assertion("UsernameToken", assertion("HashPassword"));
    // One policy that can be referred to, then a chain of 60 in which each refers twice to the
    // next and once back to the first. The back reference is cut because \"p0\" is still open. The
    // doubling would take some 2^60 reads, and since the chain stays below the depth limit of 64,
    // the node limit is what ends it.
    std::string shared = policy(https(""), "secure");
    for (int i = 0; i < 60; ++i)
        shared += policy(reference("#p" + std::to_string(i + 1))
                + reference("#p" + std::to_string(i + 1)) + reference("#p0"),
            "p" + std::to_string(i));

    // https, basic, digest, certificate; plain, hashed, X.509
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {"", "0000000"},
            {policy(https(assertion("RequireClientCertificate"))), "1001000"},
            {policy(https(oneOf(
                 assertion("HttpBasicAuthentication") + assertion("HttpDigestAuthentication")))),
                "1110000"},
            {policy(oneOf(https(""))), "0000000"},
            {policy(assertion("SupportingTokens", oneOf(plain + hashed))), "0000110"},
            {policy(assertion("SupportingTokens", plain + plain + hashed + assertion("X509Token"))),
                "0000101"},
            {reference("#secure") + reference("#lost")
                    + policy(assertion("SupportingTokens", hashed)),
                "1000010"},
            {reference("secure"), "0000000"},
            {reference("#p0"), "0000000"},
        }) {
        // The shared policies stand beside the effective policy and not in it, so references to
        // them are resolved only by searching the whole document.
        const Packets document(connections(std::string("<wsdlConnection name='c' xmlns:wsp='")
            + wsPolicyNamespace + "' xmlns:sp='" + wsSecurityPolicyNamespace + "' xmlns:wsu='"
            + wsSecurityUtilityNamespace + "'>" + shared + "<effectiveInputPolicy>" + content
            + "</effectiveInputPolicy></wsdlConnection>"));
        auto& node = document.at<XFAEffectivePolicyImpl>("c.effectiveInputPolicy");
        const auto transport = node.getTransportSecurity();
        const auto tokens = node.getSupportingTokens();
        // One digit per flag makes a failure readable: \"1000010\" is https with a hashed user
        // name token. An ExactlyOne around the whole transport binding gives all zeros, since the
        // top level is searched only among direct children.
        std::string found;
        for (const bool flag :
            {transport.https, transport.basic, transport.digest, transport.clientCertificate,
                tokens.plainUsernameToken, tokens.hashedUsernameToken, tokens.x509Token})
            found += flag ? '1' : '0';
        EXPECT_EQ(found, expected) << content;
        // Lost, malformed and circular references must be ignored without an error report.
        EXPECT_EQ(document.errors(), Ids{});
    }
}
