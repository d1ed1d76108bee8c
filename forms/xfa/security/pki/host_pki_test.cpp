/*
 * Runs the host PKI through whole signatures and also tests its helpers for seed values, property
 * XML and digests. The signing tests go through DomSignature, so they cover what the document
 * looks like afterwards as well as what the PKI answers. Failures are compared by the text that a
 * user would read.
 */
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/pki/property_xml.h"
#include "forms/xfa/security/pki/seed_values.h"
#include "forms/xfa/security/testing.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// A document with a single element, new for each test, which is both what is signed and the place
// of the signature. The element has no Id, so the reference to it goes by path.
struct HostPKI : SecurityTest {
    xqElement sign(const DSigOptions& options)
    {
        const xqNode data = document->getDocumentElement();
        return service.sign({&data, 1}, data.get(), options);
    }
    // An empty result means that nothing was thrown, whether a signature was made or sign()
    // returned null.
    std::string failureOf(const DSigOptions& options)
    {
        try {
            sign(options);
        } catch (const xqExFull& error) {
            error.resolveMessageTexts();
            return std::string(error.getMessageText());
        }
        return {};
    }

    xqDocument document = parse("<data/>");
    DomSignature service{pki};
};

TEST_F(HostPKI, SeedValuesSayWhatTheFormRequires)
{
    SignatureSeedValue seed;
    // A requirement without values behind it must not reach the host as one, or no certificate
    // could meet it. The first half of the test sees to that, and the second adds the values.
    seed.reasonsRequired = seed.keyUsageRequired = seed.urlRequired = true; // of nothing
    CAS::Cab values = MakeSeedValueCabinet(seed);
    EXPECT_EQ(values.numKeys(), 5);
    EXPECT_EQ(values.getInt("flags", 0), 66);
    EXPECT_EQ(values.getCab("certspec").numKeys(), 1);
    EXPECT_EQ(ASExtra.getCabDouble(values.handle(), "version", 0), 1);

    seed.keyUsage[0] = 1;
    seed.keyUsage[2] = 0;
    seed.urlType = "enrollmentServer";
    seed.reasons = {"I agree"};
    seed.subjects = {"", "AAAB"};
    values = MakeSeedValueCabinet(seed);
    const CAS::Cab specification = values.getCab("certspec");
    // The flags go from 66 to 74, so the values add 8 and leave the rest as it was.
    EXPECT_EQ(values.getInt("flags", 0), 74);
    EXPECT_EQ(specification.getInt("flags", 0), 96);
    // One character for each usage: place 0 was set to 1 and place 2 to 0, and the seven left
    // unset give X.
    EXPECT_EQ(specification.getCab("keyUsage").getText("0").utf8(), "1X0XXXXXX");
    EXPECT_EQ(specification.getText("url_type").utf8(), "Browser");
    // Of the two subjects the empty one is dropped, so one key remains.
    EXPECT_EQ(specification.getCab("subject").numKeys(), 1);
    EXPECT_EQ(ASExtra.getCabDouble(values.handle(), "version", 0), 2);
}

TEST_F(HostPKI, ASignatureHoldsChainNameAndReason)
{
    person.own({"ann", "dan"});
    person.trust({"authority"});
    SignatureSeedValue seed;
    seed.reasons = {"I agree", "I saw it"};
    seed.reasonsRequired = seed.oidsRequired = true;
    seed.oids = {"1.2.3.4"};
    const xqElement signature = sign({.flags = 0, .seedValue = &seed});
    // Both own an ID, but with an OID required only ann is offered. The second offer is the list
    // of reasons, and its first entry ends up in the signature.
    EXPECT_THAT(person.offers, ElementsAre(ElementsAre("ann"), ElementsAre("I agree", "I saw it")));
    EXPECT_EQ(GetChildText(named(document, "Reason").get()), "I agree");
    EXPECT_EQ(named(document, "SignatureProperty")->getAttribute("Target"_xa),
        signature->getAttribute("Id"_xa));
    std::vector<xqString> chain;
    for (const xqElement& link : GetChildElements(named(document, "X509Data").get()))
        chain.emplace_back(GetChildText(link.get()));
    // The order counts: the signer comes first, then each issuer up to the root.
    EXPECT_THAT(
        chain, ElementsAre(certificate("ann"), certificate("office"), certificate("authority")));

    const ScriptObject info
        = ESHFT.getDocObject(PeluView.getPDFDocument(open("resources/sample.pdf")));
    // The root is among those that the person trusts, so the result is better than merely valid.
    // What the host's object is told must agree with it.
    EXPECT_EQ(service.verify(signature.get(), {.signatureInfo = info}), SignatureStatus::trusted);
    const auto told
        = CAS::Cab::borrow(static_cast<HostCab>(ESHFT.getPrivateData(info, "signatureInfo")));
    EXPECT_EQ(told.getInt("status", 0), 4);
    EXPECT_EQ(told.getText("signer").utf8(), "ann");
}

TEST_F(HostPKI, FailuresAreToldInWords)
{
    EXPECT_EQ(failureOf({}),
        "The signature service could not sign. You have no digital ID that may sign this form.\n");
    person.own({"dan"});
    std::ofstream(os::dataFolder() / "pellumo/ids/dan.p12") << "damaged";
    EXPECT_THAT(failureOf({}), HasSubstr("\"dan\" cannot be read"));

    // This replaces the damaged file, so that the next failure can come only from the document's
    // permissions.
    person.own({"dan"});
    bench.run("qpdf --encrypt '' owner 256 --modify=none -- "
        + std::filesystem::absolute("resources/sample.pdf").string() + " locked.pdf");
    pki.setDocument(PeluView.getPDFDocument(open(bench.folder / "locked.pdf")));
    // The host gives no words for this refusal, so nothing follows the first sentence.
    EXPECT_EQ(failureOf({}), "The signature service could not sign. \n");
    // After all these failures no half-made Signature may be left in the document.
    EXPECT_FALSE(document->getDocumentElement()->hasChildNodes());
}

TEST_F(HostPKI, PropertiesComeBackFromTheirXML)
{
    CAS::Cab own;
    own.putBool("b", false);
    own.putInt("i", -12);
    own.putUnsigned("u", 4'000'000'000);
    own.putDouble("d", 2.5);
    own.putString("s", "a<b");
    own.putText("t", CAS::Text::fromBytes("text"));
    ASExtra.putCabAtom(own.handle(), "a", Core.atomFromString("Name"));
    own.putCab("c", CAS::Cab::create());
    CAS::Cab all = own;
    // Neither of these two comes back from the XML, so the result is compared with the cabinet
    // that lacks them.
    all.putString("empty", "");
    all.putBinary("binary", "x", 1);

    xqElementImpl& properties = *document->getDocumentElement();
    EXPECT_FALSE(WriteSignatureProperty(properties, "None"_xa, CAS::Cab::create()));
    EXPECT_TRUE(WriteSignatureProperty(properties, "PROP_Sig"_xa, all));
    EXPECT_EQ(GetChildText(named(document, "d").get()), "2.50000000");
    EXPECT_TRUE(ReadSignatureProperties(&properties).getCab("PROP_Sig").equals(own.handle()));

    xqElementImpl* innermost = named(document, "c").get();
    // Far more levels than a reader could follow by calling itself without a limit. The loop
    // starts at PROP_Sig, which counts as 1, so a depth of 31 means that 30 cabinets named "c"
    // come back.
    for (int level = 0; level < 100'000; ++level) {
        innermost = &document->createElementIn(*innermost, innermost->getName());
        innermost->setAttribute("type"_xa, "cabinet"_xa);
    }
    const CAS::Cab read = ReadSignatureProperties(&properties);
    int depth = 0;
    for (CAS::Cab inner = read.getCab("PROP_Sig"); inner.handle(); inner = inner.getCab("c"))
        ++depth;
    EXPECT_EQ(depth, 31);
}

TEST_F(HostPKI, DigestsByIdentifier)
{
    // The SHA-1 of "abc" is a published test value, so this also shows that the identifier leads
    // to the right algorithm.
    EXPECT_EQ(EncodeBase64(pki.digestWithAlgorithm("abc", GetDigestURI(DigestCode::sha1))),
        "qZk+NkcGgWq6PiVxeFDCbJzQ2J0=");
    EXPECT_EQ(errorOf([&] { pki.digestWithAlgorithm("abc", GetDigestURI(DigestCode(7))); }),
        SecurityError::unknownDigestMethod);
}

}
