/*
 * Tests the encryption of XML nodes against a second implementation, the xmlsec command line, as
 * well as against itself. The fixture's encrypt swaps a node of a parsed text for the element that
 * the service makes of it and returns the saved text; decrypt parses such text, puts the nodes it
 * gets in the element's place and returns canonical text, which a test can compare with plain.
 * Since text lies between the two, nothing left in the first tree can help the second step. The
 * outcome depends on the fixture's params and person, so a test sets these before the call, and
 * the change lasts until its end.
 */
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/xenc/dom_encryption.h"

#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/testing.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;
using testing::Not;

const std::string xenc = "http://www.w3.org/2001/04/xmlenc#";
const std::string dsig = "http://www.w3.org/2000/09/xmldsig#";

const std::string form
    = R"(<form xmlns="urn:form" xmlns:x="urn:x" xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/">)"
      R"(<before/><x:group xmlns:q="urn:q" ref="q:name" xfa:dataNode="dataGroup">)"
      R"(<ssn>078 &amp; 05</ssn><!--é--><plain xmlns="">1120</plain> and text</x:group><after/></form>)";

// Comments are part of the text, so a lost comment makes two results differ.
std::string canonical(const xqDocument& document)
{
    return XMLSerializer(document).serializeToBuffer(CanonicalMethod::inclusiveWithComments);
}

struct Encryption : SecurityTest {
    Encryption() { person.own({"bob"}); }

    std::string encrypt(const std::string& target, const std::string& file = form)
    {
        const xqDocument document = parse(file);
        const xqNode node = selectAll(document, target).at(0);
        // The node is still in its place while it is encrypted, so the declarations of its
        // ancestors can be seen; it is taken out only afterwards.
        node->getParentNode()->replaceChild(service.encrypt(node, params), node.get());
        return save(*document);
    }
    // The canonical text with the nodes in their place.
    std::string decrypt(const std::string& file) { return decrypt(parse(file)); }
    std::string decrypt(const xqDocument& document)
    {
        const xqElement element = named(document, "EncryptedData");
        const std::vector<xqNode> nodes = service.decrypt(element, {});
        // An empty result means that no key fits or that the person refused. Damaged input raises
        // an error instead, and the tests below rely on the difference.
        if (nodes.empty())
            return "no key";
        // One element can give several nodes: the content of the group comes back as ssn, comment,
        // plain and a text. The fragment puts them in the element's place in one step and in their
        // order.
        const xqNode all = document->createFragment();
        for (const xqNode& node : nodes)
            all->appendChild(node);
        element->getParentNode()->replaceChild(all, element.get());
        return canonical(document);
    }
    // The group, or its content, for bob.
    std::string theirs(const std::string& cipher, const std::string& key,
        const std::string& transport, const std::string& type)
    {
        bench.write("form.xml", form);
        // xmlsec makes a session key, encrypts it for bob's certificate and fills the empty
        // CipherValue elements of the template. The key has to suit the cipher in size, as aes-128
        // does aes128-cbc. The line feeds between the children make the reader pass over white
        // space.
        return xmlsec("--encrypt --pubkey-cert-pem bob.pem --xml-data form.xml --node-name "
                      "urn:x:group --session-key "
                + key,
            "<EncryptedData xmlns='" + xenc + "' Type='" + xenc + type
                + "'>\n<EncryptionMethod Algorithm='" + xenc + cipher + "'/><d:KeyInfo xmlns:d='"
                + dsig + "'><EncryptedKey Id='k'><EncryptionMethod Algorithm='" + xenc + transport
                + "'/><d:KeyInfo><d:X509Data/></d:KeyInfo><CipherData><CipherValue/></CipherData></"
                  "EncryptedKey>"
                  "</d:KeyInfo>\n<CipherData><CipherValue/></CipherData></EncryptedData>");
    }

    DomEncryption service{&pki};
    // There are two recipients while the person starts with bob's key alone, so the reader has to
    // find the key that fits among several.
    EncryptionParams params{.algorithm = GetEncryptionURIByName("AES128-CBC"),
        .recipients = {certificate("cat"), certificate("bob")}};
    const std::string plain = canonical(parse(form));
};

TEST_F(Encryption, EachRecipientOpensOursWithXmlsecAndWithUs)
{
    for (const char* cipher : cipherNames) {
        params.algorithm = GetEncryptionURIByName(cipher);
        const std::string file = encrypt("/*/*[2]");
        // The space belongs to the check: Base64 has none, so the cipher text can't contain this
        // by chance.
        EXPECT_THAT(file, Not(HasSubstr("078 ")));
        for (const std::string name : {"bob", "cat"}) {
            EXPECT_EQ(
                canonical(parse(xmlsec(
                    "--decrypt --trusted-pem authority.pem --privkey-pem " + name + ".key", file))),
                plain);
            person.own({name});
            EXPECT_EQ(decrypt(file), plain);
        }
    }
    // The same node and the same params must give different texts, which fails if the key and the
    // initialization vector are ever reused together.
    EXPECT_NE(encrypt("/*/*[2]"), encrypt("/*/*[2]"));
}

TEST_F(Encryption, NodesComeBackWithTheirMeaning)
{
    // The targets cover the document element, an element in no namespace, one in the default
    // namespace and a text node, here the one inside ssn.
    for (const char* target : {"/*", "//plain", "//*[local-name()='ssn']", "//text()"})
        EXPECT_EQ(decrypt(encrypt(target)), plain) << target;
    // Here b and d are in no namespace although a sets a default one. If xmlns='' got lost on the
    // way, they would come back as elements of urn:a.
    const std::string unqualified
        = "<a xmlns='urn:a'><b xmlns=''><p:c xmlns:p='urn:p'><d/></p:c></b></a>";
    EXPECT_EQ(decrypt(encrypt("/*/*", unqualified)), canonical(parse(unqualified)));

    // The prefixes of a signature's path are used by no name.
    person.own({"ann", "bob"});
    const xqDocument document = parse(form);
    DomSignature signatures(pki);
    // The signature is put into the group and goes through encryption with it. It verifies
    // afterwards only if the prefixes that its path uses are still declared.
    signatures.sign(
        selectAll(document, "//*[local-name()='ssn']"), named(document, "group").get(), {});
    const xqDocument back = parse(decrypt(encrypt("/*/*[2]", save(*document))));
    EXPECT_EQ(signatures.verify(named(back, "Signature").get(), {}), SignatureStatus::valid);
}

TEST_F(Encryption, TheElementTellsWhatItReplaces)
{
    params.id = "e";
    const xqDocument document = parse(encrypt("/*/*[2]"));
    const xqElement element = named(document, "EncryptedData");
    EXPECT_EQ(DomEncryption::getReplacementName(element.get()), "group"_xa);
    // The element holds an empty copy of the group's tag: the name and xfa:dataNode are kept,
    // while ref and the content, which are secret, are not shown.
    EXPECT_EQ(XMLSerializer(named(document, "group")).serializeToBuffer(CanonicalMethod::exclusive),
        R"(<group xmlns="urn:x" xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/" xfa:dataNode="dataGroup"></group>)");

    DomEncryption::registerIdAttributes(*document);
    // From here on the document knows the id "e" as taken, so encrypting with the same id must
    // fail.
    document->registerIds(*document->getDocumentElement());
    EXPECT_EQ(errorOf([&] { service.encrypt(element, params); }), XMLError::idInUse);
    params.id = "";
    // An EncryptedData can be encrypted once more, and the outer element still names the group,
    // not the EncryptedData inside it.
    EXPECT_EQ(
        DomEncryption::getReplacementName(service.encrypt(element, params).get()), "group"_xa);
    // A text has no name, so there is none to return.
    EXPECT_FALSE(DomEncryption::getReplacementName(
        parse(encrypt("/*/text()", "<a>b</a>"))->getFirstChild()->getFirstChild()));
}

TEST_F(Encryption, WeOpenXmlsecs)
{
    for (const auto& [cipher, key] : {std::pair{"aes256-cbc", "aes-256"}, {"aes192-cbc", "aes-192"},
             {"aes128-cbc", "aes-128"}, {"tripledes-cbc", "des-192"}}) {
        EXPECT_EQ(decrypt(theirs(cipher, key, "rsa-1_5", "Element")), plain) << cipher;
        EXPECT_EQ(decrypt(theirs(cipher, key, "rsa-oaep-mgf1p", "Content")), plain) << cipher;
    }
}

TEST_F(Encryption, KeysAndCiphersMayStandElsewhere)
{
    const xqDocument document = parse(theirs("aes128-cbc", "aes-128", "rsa-1_5", "Element"));
    const xqElement after = named(document, "after");
    // The path is form, EncryptedData, CipherData, CipherValue. The CipherValue of the
    // EncryptedKey lies deeper, so this selects the one of the data.
    const xqNode value = selectAll(document, "/*/*/*/*[local-name()='CipherValue']").at(0);
    asElement(value.get())->setAttribute("Id"_xa, "c"_xa);
    const auto moveAway = [&](const xqNode& node, const std::string& reference) {
        // The reference has to go in first, while the node still marks the place; appendChild then
        // moves the node away.
        node->getParentNode()->insertBefore(
            document->importNode(*parse(reference)->getFirstChild(), true), node.get());
        after->appendChild(node);
    };
    moveAway(value,
        "<CipherReference xmlns='" + xenc + "' URI='#c'><Transforms><Transform xmlns='" + dsig
            + "' Algorithm='" + dsig + "base64'/></Transforms></CipherReference>");
    moveAway(named(document, "EncryptedKey"),
        "<RetrievalMethod xmlns='" + dsig + "' URI='#k' Type='" + xenc + "EncryptedKey'/>");
    const std::string file = save(*document);
    // The moved elements stay behind in after, so the result can't equal plain and only a part of
    // it is compared.
    EXPECT_THAT(decrypt(file), HasSubstr("<ssn>078 &amp; 05</ssn>"));

    // The file holds the very text that #c leads to, yet a URI that names it must be an error. The
    // other two cases are an id that no element has and a type that isn't an EncryptedKey.
    bench.write("cipher", value->getFirstChild()->getNodeValue());
    for (const std::string& damaged : {replaced(file, "#c\"", (bench.folder / "cipher\"").string()),
             replaced(file, "#k\"", "#none\""), replaced(file, "#EncryptedKey", "#Other")})
        EXPECT_EQ(errorOf([&] { decrypt(damaged); }), SecurityError::cannotReadEncryptedData);
}

TEST_F(Encryption, WithoutAFittingKeyOrConsentThereIsNothing)
{
    const std::string file = encrypt("//plain");
    person.agrees = false;
    EXPECT_EQ(decrypt(file), "no key");
    person.agrees = true;
    // This takes bob's key away again; own replaces the earlier set.
    person.own({"ann"});
    EXPECT_EQ(decrypt(file), "no key");
    // The one question comes from the refusal. With ann's key nothing fits, so the person isn't
    // asked.
    EXPECT_EQ(person.questions.size(), 1U);
}

TEST_F(Encryption, WhatCannotBeDoneIsAnError)
{
    // With a second recipient, a file without one key could still be opened with the other, and
    // the loop below would fail.
    params.recipients = {certificate("bob")};
    for (const auto& [name, damaged] : withEachMissing(encrypt("//plain"),
             "//@Algorithm | //*[local-name()='EncryptedData']/*[position() < "
             "4]/descendant-or-self::*")) {
        std::string outcome;
        const auto error = errorOf([&] { outcome = decrypt(damaged); });
        // Which of the two outcomes comes depends on the part that is missing, but a plaintext
        // must not come out.
        EXPECT_TRUE(error == SecurityError::cannotReadEncryptedData || outcome == "no key")
            << name << " " << error;
    }
    EXPECT_EQ(
        errorOf([&] { service.decrypt(parse(form), {}); }), SecurityError::cannotReadEncryptedData);

    EXPECT_EQ(errorOf([&] { encrypt("//comment()"); }), SecurityError::cannotWriteEncryptedData);
    // No recipient and text that isn't Base64 give one error, Base64 that can't serve as a
    // certificate the other: AAAA decodes well, to three zero bytes.
    for (const auto& [recipients, error] :
        std::initializer_list<std::pair<std::vector<xqString>, int>>{
            {{}, SecurityError::cannotWriteEncryptedData},
            {{"no Base64!"}, SecurityError::cannotWriteEncryptedData},
            {{"AAAA"}, SecurityError::cannotEncrypt},
            {{certificate("dan")}, SecurityError::cannotEncrypt}}) {
        params.recipients = recipients;
        EXPECT_EQ(errorOf([&] { encrypt("//plain"); }), error);
    }
    params.algorithm = InternAtom(xenc + "rsa-1_5");
    EXPECT_EQ(errorOf([&] { encrypt("//plain"); }), SecurityError::cannotEncrypt);
}

}
