/*
 * Checks DomSignature against xmlsec1 in both directions: what sign() makes is saved and given to
 * xmlsec1, and templates that xmlsec1 has filled are parsed and given to verify(). Most cases then
 * change a piece of the saved text and parse it again, to see whether the status changes with it.
 * The fixture holds one signer over the test PKI, and the keys and trust of its person decide
 * which certificates are used and believed. OtherPKI replaces that PKI where a step has to fail or
 * another canonical method is wanted.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/testing.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/dsig/signed_nodes.h"

#include "forms/xfa/security/testing.h"
#include "system/clock.h"
#include "system/evaluation_time.h"

#include <chrono>
#include <gmock/gmock.h>
#include <thread>
#include <utility>

namespace {

using enum SignatureStatus;
using testing::HasSubstr;
using testing::Not;

const std::string dsig = "http://www.w3.org/2000/09/xmldsig#";
const std::string more = "http://www.w3.org/2001/04/xmldsig-more#";
const std::string inclusive = "http://www.w3.org/TR/2001/REC-xml-c14n-20010315";
const std::string exclusive = "http://www.w3.org/2001/10/xml-exc-c14n#";

// Has what canonical forms treat differently: an inherited xml:lang, a namespace that nothing
// uses, a prefixed attribute, a comment, an entity and rows that undo the default namespace. The
// rows are therefore found as plain //row, while the elements in urn:form are selected by Id or
// position.
const std::string form = R"(<form xmlns="urn:form" xmlns:x="urn:x" xmlns:v="urn:v" xml:lang="en">
  <data Id="d"><name x:kind="full">Jane &amp; Roe</name><!-- a note --><sum>12</sum></data>
  <x:rows><row xmlns=""/><row xmlns="" n="2">second</row></x:rows>
  <blob Id="b">aGVs<i>bG8=</i></blob>
  <marks/>
</form>)";

std::string transform(const std::string& algorithm, const std::string& content = "")
{
    return "<Transform Algorithm='" + algorithm + "'>" + content + "</Transform>";
}

std::string xpath(const std::string& expression)
{
    return transform(
        "http://www.w3.org/TR/1999/REC-xpath-19991116", "<XPath>" + expression + "</XPath>");
}

// The steps become XPath children of a single Transform, in the order given; a second call of
// filter() makes a Transform of its own.
std::string filter(std::initializer_list<std::pair<std::string, std::string>> steps)
{
    const std::string uri = "http://www.w3.org/2002/06/xmldsig-filter2";
    std::string content;
    for (const auto& [kind, expression] : steps)
        content += "<XPath xmlns='" + uri + "' Filter='" + kind + "'>" + expression + "</XPath>";
    return transform(uri, content);
}

std::string stylesheet(const std::string& method)
{
    // The stylesheet stands inside a Signature, whose namespace is the default there. With
    // xmlns='' the p that it writes stays out of that namespace.
    return transform("http://www.w3.org/TR/1999/REC-xslt-19991116",
        "<t:stylesheet version='1.0' xmlns='' "
        "xmlns:t='http://www.w3.org/1999/XSL/Transform'><t:output method='"
            + method
            + "'/><t:template match='/'><p><t:value-of "
              "select='.'/></p></t:template></t:stylesheet>");
}

// The form with a signature for xmlsec1 to fill.
struct Template {
    // Tests fill the first two fields by position, as in {"#d", transform(exclusive)}, and others
    // by name, which C++ allows only in the order of declaration. Moving a field can thus break
    // them or change what they mean.
    std::string uri = "#d";
    std::string transforms;
    std::string method = dsig + "rsa-sha1";
    std::string methodContent;
    std::string digest = dsig + "sha1";
    std::string canonicalization = "<CanonicalizationMethod Algorithm='" + inclusive + "'/>";
    std::string keyInfo = "<X509Data/>";
    std::string key = "--privkey-pem ann.key,office.pem,ann.pem";
    bool isPrefixed = false;

    std::string text() const
    {
        xqString signature("<Signature xmlns='" + dsig + "'>\n <SignedInfo>\n  " + canonicalization
            + "<SignatureMethod Algorithm='" + method + "'>" + methodContent
            + "</SignatureMethod>\n  <Reference URI='" + uri + "'>"
            + (transforms.empty() ? "" : "<Transforms>" + transforms + "</Transforms>")
            + "<DigestMethod Algorithm='" + digest + "'/><DigestValue/></Reference>\n </SignedInfo>"
            + "<SignatureValue/><KeyInfo>" + keyInfo + "</KeyInfo></Signature>");
        // The first replacement also hits the closing tags, which the second mends: </KeyInfo>
        // becomes <ds:/KeyInfo> and then </ds:KeyInfo>. The third binds the prefix to what was the
        // default namespace. All this comes before the text is put into the form, whose own tags
        // keep their names.
        if (isPrefixed)
            signature.replaceAll("<", "<ds:")
                .replaceAll("<ds:/", "</ds:")
                .replaceAll("xmlns=", "xmlns:ds=");
        return replaced(form, "<marks/>", signature);
    }
};

// Prefers another method, or fails at one step.
struct OtherPKI : piXFAPellumoPKI {
    CanonicalMethod preference = CanonicalMethod::exclusiveWithComments;
    enum { nothing, digesting, signing } failsAt = nothing;

    CanonicalMethod getCanonicalizationPreference() const override { return preference; }
    // Without properties the signature gets no Object, as AllMethodsHoldInPlaceAndApart expects.
    bool fillSignatureProperties(xqElementImpl&, Context) override { return false; }
    std::string digest(std::string_view data, const xqElementImpl& method) override
    {
        // An empty digest makes DomSignature::sign() raise unknownDigestMethod, while an empty
        // signature value below counts as the PKI declining and gives null.
        return failsAt == digesting ? "" : piXFAPellumoPKI::digest(data, method);
    }
    std::string sign(std::string_view data, xqElementImpl& keyInfo, Context context,
        const DSigOptions& options) override
    {
        return failsAt == signing ? "" : piXFAPellumoPKI::sign(data, keyInfo, context, options);
    }
    // Takes any value, and leaves the references to its caller.
    SignatureStatus verify(const Signed&, const ReferenceCheck&, const DSigOptions&) override
    {
        return valid;
    }
};

struct Signatures : SecurityTest {
    Signatures() { person.own({"ann"}); }

    std::string sign(DomSignature& signer, const std::string& targets, const std::string& parent,
        const std::string& file = form)
    {
        // The targets are an XPath and the parent is an element name. The result goes back as
        // text, so whatever checks it sees what has been through saving and parsing, not the tree
        // that was signed.
        const xqDocument document = parse(file);
        EXPECT_TRUE(signer.sign(selectAll(document, targets), named(document, parent).get(), {}));
        return save(*document);
    }
    std::string theirs(const Template& signature) const
    {
        // The form has no DTD that declares its identifiers, so xmlsec1 has to be told which
        // elements carry an Id; otherwise "#d" and "#b" would lead nowhere.
        return xmlsec(
            "--sign --id-attr:Id data --id-attr:Id blob " + signature.key, signature.text());
    }
    void expectAccepted(const std::string& file) const
    {
        xmlsec("--verify --id-attr:Id data --trusted-pem authority.pem", file);
    }
    SignatureStatus verify(const std::string& file) { return verify(parse(file)); }
    SignatureStatus verify(const xqDocument& document)
    {
        return service.verify(named(document, "Signature").get(), {});
    }

    DomSignature service{pki};
};

TEST_F(Signatures, XmlsecAcceptsOurs)
{
    for (const std::string signer : {"ann", "dan"}) {
        person.own({signer});
        // Several pairs put the signature inside what it signs, such as data signed with the
        // signature in data itself or in its child name. The digest must then leave the signature
        // out, or filling it in would change what was digested. Others sign a set of children, the
        // whole document, an attribute or bare text nodes.
        for (const auto& [targets, parent] :
            std::initializer_list<std::pair<std::string, std::string>>{{"//*[@Id='d']", "marks"},
                {"//*[@Id='d']", "data"}, {"//*[@Id='d']", "name"},
                {"//row[2] | //*[@Id='d']/*", "marks"}, {"/*", "form"}, {"/*", "sum"},
                {"/", "marks"}, {"//@n | //*[@Id='d']/*/text()", "form"}}) {
            SCOPED_TRACE(signer + " " + targets + " in " + parent);
            const std::string file = sign(service, targets, parent);
            expectAccepted(file);
            EXPECT_EQ(verify(file), valid);
            // The three changes hit the signed data, the reference to the signature's own
            // properties and the signer's name within these. A changed comment, on the other hand,
            // does no harm, since the method that is used here drops comments.
            for (const auto& [part, with] :
                std::initializer_list<std::pair<std::string, std::string>>{{"Jane", "June"},
                    {"#SignatureProperties", "#SignaturePropertiez"},
                    {">" + signer + "<", ">eve<"}})
                EXPECT_EQ(verify(replaced(file, part, with)), invalid) << part;
            EXPECT_EQ(verify(replaced(file, "a note", "another")), valid);
        }
    }
}

TEST_F(Signatures, ReferencesNameTheirTargetsSoThatTheyAreFound)
{
    const std::string byId = sign(service, "//*[@Id='d']", "marks");
    EXPECT_THAT(byId, HasSubstr("URI=\"#d\""));
    EXPECT_EQ(selectAll(parse(byId), "//*[@URI='#d']//@Algorithm").at(0)->getNodeValue(),
        exclusive.c_str())
        << "without comments, as it holds one";
    // Now data and blob both answer to "#d". The signed data are the same as before, but the
    // reference has become ambiguous and may not be resolved to either of them. In the next line
    // nothing is left that has the identifier.
    EXPECT_EQ(verify(replaced(byId, "Id=\"b\"", "Id=\"d\"")), invalid);
    EXPECT_EQ(verify(replaced(byId, "Id=\"d\"", "Id=\"e\"")), invalid);

    // In the first form two elements share the Id, in the second it is empty, so "#..." can't name
    // the target. The reference then uses a path from the signature: up to its parent, the form,
    // and down to the first data.
    for (const std::string& file :
        {replaced(form, "Id=\"b\"", "Id=\"d\""), replaced(form, "Id=\"d\"", "Id=\"\"")}) {
        const std::string byPath = sign(service, "/*/*[1]", "form", file);
        EXPECT_THAT(byPath, HasSubstr("here()/ancestor::dsig:Signature[1]/../a:data[1]//@* | \n"));
        EXPECT_EQ(verify(byPath), valid);
    }
}

TEST_F(Signatures, AllMethodsHoldInPlaceAndApart)
{
    OtherPKI other;
    DomSignature signer(other);
    // Casting 0 to 3 goes through the canonical methods by their numeric values, so each of these
    // four has to satisfy both xmlsec1 and our own check.
    for (std::uint32_t code = 0; code < 4; ++code) {
        other.preference = CanonicalMethod(code);
        const std::string file = sign(signer, "//row[2] | /*", "marks");
        EXPECT_THAT(file, Not(HasSubstr("<Object")));
        expectAccepted(file);
        const xqDocument changed = parse(replaced(file, "second", "third"));
        EXPECT_EQ(signer.verify(named(changed, "Signature").get(), {}), invalid);

        const xqDocument document = parse(form);
        // Without a parent the signature belongs to the signer's scratch document. The form
        // therefore takes an imported copy, and the references must still find their targets from
        // the place where that copy is put.
        const xqElement apart
            = signer.sign(selectAll(document, "//row[2] | //*[@Id='d']"), nullptr, {});
        named(document, "marks")->appendChild(document->importNode(*apart, true));
        expectAccepted(save(*document));
    }
}

TEST_F(Signatures, TheTreeIsAsItWasUnlessSigningSucceeds)
{
    OtherPKI other;
    DomSignature signer(other);
    const xqDocument document = parse(form);
    const std::vector<xqNode> targets = selectAll(document, "//row");
    const xqElement marks = named(document, "marks");
    const xqElement first = signer.sign(targets, marks.get(), {"s"});
    // The flag is cleared after the one signature that succeeds, so that the attempts below can be
    // shown to leave neither a changed text nor a dirty mark.
    EXPECT_TRUE(document->isDirtyBelow());
    document->clearDirty();
    const std::string before = save(*document);

    // "s" is the signature that already stands there and would be filled anew, "new" would be
    // appended. Both ways have to be undone, after a refusal that returns null as well as after an
    // exception.
    for (const char* id : {"s", "new"}) {
        other.failsAt = OtherPKI::signing;
        EXPECT_FALSE(signer.sign(targets, marks.get(), {id}));
        other.failsAt = OtherPKI::digesting;
        EXPECT_EQ(errorOf([&] { signer.sign(targets, marks.get(), {id}); }),
            SecurityError::unknownDigestMethod);
    }
    other.failsAt = OtherPKI::nothing;
    // "d" belongs to the data element, which must not be overwritten by a signature. The parent in
    // the next check is the text "second" of the second row, and that can't hold an element.
    EXPECT_EQ(errorOf([&] { signer.sign(targets, marks.get(), {"d"}); }),
        SecurityError::idOfOtherElement);
    EXPECT_EQ(errorOf([&] { signer.sign(targets, targets[1]->getFirstChild(), {}); }),
        SecurityError::signatureNeedsElement);
    EXPECT_FALSE(signer.sign({}, marks.get(), {}));
    person.agrees = false;
    EXPECT_FALSE(signer.sign(targets, marks.get(), {"s"}));
    EXPECT_EQ(save(*document), before);
    EXPECT_FALSE(document->isDirtyBelow());

    // Again, it stays the same element in the same place.
    person.agrees = true;
    // The parent is now the form and no longer marks, yet the existing element is kept where it
    // is. Four children mean that its old content was replaced and not added to.
    EXPECT_EQ(service.sign(targets, document->getDocumentElement(), {"s"}), first);
    EXPECT_EQ(first->getLength(), 4U);
    EXPECT_EQ(document->getElementById("s"_xa), first);
    expectAccepted(save(*document));
}

TEST_F(Signatures, AnotherProgramsSignatureIsSignedAgain)
{
    // The blank after the name keeps the replacement away from ds:SignatureMethod and
    // ds:SignatureValue. Adding the Id after xmlsec1 has signed is no problem, as the element gets
    // filled anew under that Id.
    const xqDocument document
        = parse(replaced(theirs({.isPrefixed = true}), "<ds:Signature ", "<ds:Signature Id='s' "));
    ASSERT_TRUE(service.sign(selectAll(document, "//row"), document->getDocumentElement(), {"s"}));
    expectAccepted(save(*document));
    EXPECT_EQ(verify(save(*document)), valid);
}

TEST_F(Signatures, WhatSavingLeavesOutNeedNotBeSigned)
{
    for (const char* targets : {"//*[@Id='d']", "/*"}) {
        const xqDocument document = parse(form);
        // The same signature has to hold twice: for the tree in memory, where sum is merely
        // excluded, and for the saved text that xmlsec1 reads.
        named(document, "sum")->setExcluded(true, true);
        service.setShowsHidden(false);
        service.sign(selectAll(document, targets), named(document, "marks").get(), {});
        EXPECT_EQ(verify(document), valid);
        expectAccepted(save(*document));
    }
}

TEST_F(Signatures, APathCountsTheNamesakesThatAVerifierSees)
{
    // The last node of rows is signed each time, and its path has to count as XPath does. In the
    // first case the earlier r is in another namespace, so the target is the first of its name. In
    // the second, y and x are prefixes of one namespace, so it is the second. In the third, the
    // CDATA section is a text node too, which makes Jane the second text.
    for (const std::string rows : {"<r xmlns='urn:other'/><r>Jane</r>",
             "<y:r xmlns:y='urn:x'/><x:r>Jane</x:r>", "<![CDATA[a]]><r/>Jane"}) {
        const std::string file = sign(service, "/*/*[1]/node()[last()]", "marks",
            "<f xmlns:x='urn:x'><rows>" + rows + "</rows><marks/></f>");
        expectAccepted(file);
        EXPECT_EQ(verify(file), valid) << rows;
        EXPECT_EQ(verify(replaced(file, "Jane", "June")), invalid) << rows;
    }

    // The saved file lacks the excluded row, so the signed one has another position there than in
    // memory. Its path must fit the file, since that is what xmlsec1 gets to see.
    const xqDocument document = parse(form);
    named(document, "row")->setExcluded(true, true);
    service.setShowsHidden(false);
    service.sign(selectAll(document, "//row[2]"), named(document, "marks").get(), {});
    expectAccepted(save(*document));
}

TEST_F(Signatures, WeAcceptXmlsecsMethodsAndKeys)
{
    std::vector<Template> all{
        {.method = dsig + "dsa-sha1", .key = "--privkey-pem dan.key,dan.pem"}};
    for (const auto& [method, digest] : std::initializer_list<std::pair<std::string, std::string>>{
             {dsig + "rsa-sha1", dsig + "sha1"}, {more + "rsa-md5", more + "md5"},
             {more + "rsa-sha256", "http://www.w3.org/2001/04/xmlenc#sha256"},
             {more + "rsa-sha384", more + "sha384"},
             {more + "rsa-sha512", "http://www.w3.org/2001/04/xmlenc#sha512"},
             {more + "rsa-ripemd160", "http://www.w3.org/2001/04/xmlenc#ripemd160"}})
        all.push_back({.method = method, .digest = digest});
    // Each method is tried with a certificate and with a bare key, and with both ways of writing
    // the namespace.
    for (Template signature : all) {
        for (const char* keyInfo : {"<X509Data/>", "<KeyValue/>"}) {
            signature.keyInfo = keyInfo;
            for (const bool isPrefixed : {false, true}) {
                signature.isPrefixed = isPrefixed;
                const std::string file = theirs(signature);
                EXPECT_EQ(verify(file), valid) << file;
                EXPECT_EQ(verify(replaced(file, "Jane", "June")), invalid);
                // An Id on the Reference leaves the digested data alone but changes SignedInfo, so
                // here it is the signature value that no longer fits.
                EXPECT_EQ(verify(replaced(file, "URI=", "Id='r' URI=")), invalid);
            }
        }
    }
}

TEST_F(Signatures, WeAcceptXmlsecsHMACsUnlessTheyAreTooShort)
{
    bench.write("shared", "secret");
    // xmlsec1 signs with a key that it knows by the name k. The name is then exchanged for a
    // KeyValue, so that our side finds the secret in the signature itself. KeyInfo isn't covered
    // by the signature, which is why this can be done afterwards.
    const auto made = [&](const std::string& method, const std::string& bits = "") {
        return replaced(
            theirs({.method = method,
                .methodContent
                = bits.empty() ? "" : "<HMACOutputLength>" + bits + "</HMACOutputLength>",
                .keyInfo = "<KeyName>k</KeyName>",
                .key = "--hmackey:k shared"}),
            "<KeyName>k</KeyName>", "<KeyValue>c2VjcmV0</KeyValue>");
    };
    for (const std::string& method : {dsig + "hmac-sha1", more + "hmac-md5", more + "hmac-sha256",
             more + "hmac-sha384", more + "hmac-sha512", more + "hmac-ripemd160"}) {
        const std::string file = made(method);
        EXPECT_EQ(verify(file), valid) << method;
        EXPECT_EQ(verify(replaced(file, "c2VjcmV0", "c2VjcmV1")), invalid);
    }
    // Of the 160 bits of HMAC-SHA1, 136 are accepted and 120 raise an error, although xmlsec1 made
    // both. Lengths that are altered after signing, to more than the hash has or below zero, give
    // an invalid signature and no error.
    const std::string file = made(dsig + "hmac-sha1", "136");
    EXPECT_EQ(verify(file), valid);
    EXPECT_EQ(verify(replaced(file, ">136<", ">168<")), invalid);
    EXPECT_EQ(verify(replaced(file, ">136<", ">-8<")), invalid);
    EXPECT_EQ(errorOf([&] { verify(made(dsig + "hmac-sha1", "120")); }),
        SecurityError::unknownSignatureMethod);
    // An X509Data holds no shared secret, so the check can't even begin, and that is an error and
    // not a verdict on the signature.
    EXPECT_EQ(
        errorOf([&] { verify(replaced(file, "<KeyValue>c2VjcmV0</KeyValue>", "<X509Data/>")); }),
        SecurityError::sharedSecretNotSupported);
}

TEST_F(Signatures, WeAcceptXmlsecsTransforms)
{
    const std::string enveloped = transform(dsig + "enveloped-signature");
    const std::string prefixes
        = "<InclusiveNamespaces xmlns='" + exclusive + "' PrefixList='v #default'/>";
    // The XPath that calls here() does the work of the enveloped transform: the outermost ancestor
    // of here() that has an element as parent is the Signature, and a node stays if adding this to
    // its own ancestors makes them more. A node with the ancestors form and data gets 3 > 2 and
    // stays; SignedInfo, below form and Signature, gets 3 > 3 and goes. The XPath after it keeps
    // what has a non-empty Id at the outermost ancestor with one, as a string counts as true
    // unless it is empty.
    for (const Template& signature : std::initializer_list<Template>{
             {"", enveloped},
             {"", enveloped + transform(inclusive + "#WithComments")},
             {"#d", transform(exclusive + "WithComments")},
             {.transforms = transform(exclusive, prefixes),
             .canonicalization = "<CanonicalizationMethod Algorithm='" + exclusive + "'>" + prefixes
                     + "</CanonicalizationMethod>"},
             {"#d", transform(inclusive) + transform(exclusive)},
             {"#d", transform(exclusive) + xpath("ancestor-or-self::*[@x:kind]")},
             {"",
                 xpath("count(ancestor-or-self::* | here()/ancestor::*[parent::*][last()]) > "
                       "count(ancestor-or-self::*)")
                     + xpath("string(ancestor-or-self::*/@Id)")},
             {"",
                 enveloped
                     + filter({{"intersect", "//*[@Id]"}, {"subtract", "//*[@Id]/*"},
                         {"union", "//*[@x:kind] | //x:rows"}})},
             {"#d", filter({{"subtract", "//@x:kind"}}) + filter({{"union", "/"}})},
             {"",
                 filter({{"subtract", "here()/ancestor::*[local-name() = 'Signature']"},
                     {"subtract", "//nothing"}})},
             {"#d", stylesheet("text")},
             {"#d", stylesheet("xml") + transform(inclusive)},
         }) {
        const std::string file = theirs(signature);
        EXPECT_EQ(verify(file), valid) << signature.transforms;
        EXPECT_EQ(verify(replaced(file, "Jane", "June")), invalid) << signature.transforms;
    }
    // The digest is of the decoded bytes: a line break within the base64 text changes nothing,
    // another character does.
    const std::string encoded = theirs({"#b", transform(dsig + "base64")});
    EXPECT_EQ(verify(replaced(encoded, "aGVs", "aG\nVs")), valid);
    EXPECT_EQ(verify(replaced(encoded, "aGVs", "aGVt")), invalid);
}

TEST_F(Signatures, DigestsWithCommentsStillVerify)
{
    // With an XPointer, xmlsec1 keeps the comments.
    const xqDocument document = parse(
        replaced(theirs({"#xpointer(id(&apos;d&apos;))", transform(exclusive + "WithComments")}),
            "#xpointer(id('d'))", "#d"));
    EXPECT_TRUE(service.verifyReferences(*named(document, "SignedInfo")));
    selectAll(document, "//comment()").at(0)->setNodeValue("another");
    EXPECT_FALSE(service.verifyReferences(*named(document, "SignedInfo")));
}

TEST_F(Signatures, WhoSignsLaterChangesNothingOfWhatOthersHaveSigned)
{
    // Each round signs the whole form, with the signatures of the earlier rounds in it, and adds
    // its own below marks. The earlier ones stay valid only if the check leaves out the signatures
    // that came later.
    std::string file = form;
    for (const char* signer : {"ann", "dan", "ann"}) {
        person.own({signer});
        file = sign(service, "/*", "marks", file);
    }
    const auto verifyAll = [&](const std::string& text) {
        const xqDocument document = parse(text);
        std::vector<SignatureStatus> found;
        for (const xqNode& signature : selectAll(document, "//*[local-name() = 'Signature']"))
            found.push_back(service.verify(signature.get(), {}));
        return found;
    };
    using testing::ElementsAre;
    EXPECT_THAT(verifyAll(file), ElementsAre(valid, valid, valid));
    EXPECT_THAT(verifyAll(replaced(file, "Jane", "June")), ElementsAre(invalid, invalid, invalid));
    const std::string another = "<Signature xmlns=\"" + dsig + "\"/>";
    // The added signature is blank itself and invalidates the three others, both before them in
    // marks and after them at the end of the form. So does a row behind them: not everything that
    // follows a signature is left out.
    EXPECT_THAT(verifyAll(replaced(file, "<marks>", "<marks>" + another)),
        ElementsAre(blank, invalid, invalid, invalid));
    EXPECT_THAT(verifyAll(replaced(file, "</marks>", "<row/></marks>")),
        ElementsAre(invalid, invalid, invalid));
    EXPECT_THAT(verifyAll(replaced(file, "</form>", another + "</form>")),
        ElementsAre(invalid, invalid, invalid, blank));
}

// What a form shows must be among them: a digest holds for a copy in any other place, too.
TEST_F(Signatures, AVerifierLearnsWhichNodesAreSigned)
{
    const std::string enveloped = transform(dsig + "enveloped-signature");
    // An element is covered when all its content but comments is signed. Taking out blob therefore
    // uncovers the form but not data, and taking out the text uncovers data and name alike. Where
    // a stylesheet or a second parse of canonical text comes in, the digest is over newly made
    // content, and no node of the form can be named for it.
    for (const auto& [signature, expected] :
        std::initializer_list<std::pair<Template, std::string>>{
            {{"#d"}, "data name "},
            {{"", enveloped}, "form data name blob "},
            {{"", enveloped + filter({{"subtract", "//*[@Id='b']"}})}, "data name "},
            {{"#d", xpath("not(self::text())") + transform(exclusive)}, ""},
            {{"#d", xpath("not(self::comment())")}, "data name "},
            {{"#d", stylesheet("text")}, "remade"},
            {{"#d", transform(exclusive) + xpath("true()")}, "remade"},
        }) {
        const xqDocument document = parse(theirs(signature));
        SignedNodes nodes;
        EXPECT_TRUE(service.verifyReferences(*named(document, "SignedInfo"), &nodes));
        std::string found;
        for (const char* name : {"form", "data", "name", "blob"})
            if (nodes.covers(*named(document, name)))
                found.append(name).append(" ");
        EXPECT_EQ(found + (nodes.hasRemade() ? "remade" : ""), expected) << signature.transforms;
    }
}

TEST_F(Signatures, OnlyALocalFileMayReferToLocalFiles)
{
    allowLocalReferences();
    const std::string other = (bench.folder / "other.xml").string();
    // The other file is named by an absolute path, by a relative one and with a fragment; for the
    // fragment its DTD has to declare Id as an identifier. The same signed text is then checked
    // twice: loaded from a local file it is valid, parsed from a string it isn't.
    for (const Template& signature : std::initializer_list<Template>{
             {other}, {"other.xml", transform(exclusive)}, {"other.xml#p"}}) {
        bench.write("other.xml", "<!DOCTYPE o [<!ATTLIST p Id ID #IMPLIED>]><o><p Id='p' /></o>");
        const std::string file = theirs(signature);
        bench.write("signed.xml", file);
        const xqFileId local(xqString((bench.folder / "signed.xml").string()));
        EXPECT_EQ(verify(LoadXMLFile(local)), valid) << signature.uri;
        EXPECT_EQ(verify(file), invalid);
    }
    bench.write("other.xml", "");
    // This signs an empty file, so the digest would also fit if a file that can't be read were
    // taken for empty. Removing the file, and then putting a link to a device in its place, must
    // both end as invalid.
    bench.write("signed.xml", theirs({other}));
    std::filesystem::remove(other);
    EXPECT_EQ(
        verify(LoadXMLFile(xqFileId(xqString((bench.folder / "signed.xml").string())))), invalid)
        << "what is missing is not empty";
    std::filesystem::create_symlink("/dev/null", other);
    EXPECT_EQ(
        verify(LoadXMLFile(xqFileId(xqString((bench.folder / "signed.xml").string())))), invalid)
        << "a device is not read";
    std::filesystem::remove(other);
}

TEST_F(Signatures, TheStatusSaysWhatIsKnownOfTheSigner)
{
    const std::string file = sign(service, "//row", "marks");
    // The Object is added after signing and no reference covers it. The status that it claims must
    // leave the result as it is, both for a valid signature and, further down, for one whose
    // signer is unknown.
    const auto withObject = [](const std::string& signature) {
        return replaced(signature, "</Signature>",
            "<Object><SignatureProperties><status xmlns='http://ns.pellumo.example/pdf/2006' "
            "type='integer'>4</status></SignatureProperties></Object></Signature>");
    };
    EXPECT_EQ(verify(withObject(file)), valid);
    person.trust({"bob"});
    EXPECT_EQ(verify(file), valid);
    person.trust({"authority"});
    EXPECT_EQ(verify(file), trusted);
    EXPECT_EQ(verify(theirs({})), trusted);
    // The new certificate is made for ann's key but signed by that key itself, so the authority
    // doesn't vouch for it. It must not hide the proper one that comes after it.
    bench.run("openssl req -config /dev/null -x509 -key ann.key -subj /CN=old -outform DER -out "
              "old.cer");
    EXPECT_EQ(verify(replaced(file, "<X509Data>",
                  "<X509Data><X509Certificate>" + std::string(certificate("old"))
                      + "</X509Certificate>")),
        trusted)
        << "another certificate of the same key stands first";
    // With a bare key in front the signature holds, but the certificates behind it aren't used to
    // establish trust.
    EXPECT_EQ(verify(theirs({.keyInfo = "<KeyValue/><X509Data/>"})), valid);
    {
        // In 31 days the trust in the certificate is gone, while the signature itself still holds.
        const os::FrozenClock later(os::now() + 31 * 86400);
        EXPECT_EQ(verify(file), valid);
    }
    // These hints describe a certificate without containing it, so it has to come from those that
    // the person has. Once ann is neither owned nor trusted, there is no key to check with, and
    // the result is unknown rather than invalid.
    for (const std::string hint :
        {"<X509SKI>AAM=</X509SKI>", "<X509SubjectName>CN=ann, O=Example</X509SubjectName>",
            "<X509IssuerSerial><X509IssuerName>CN=office,O=Example</X509IssuerName>"
            "<X509SerialNumber>3</X509SerialNumber></X509IssuerSerial>"}) {
        const std::string named = replaced(
            theirs({.keyInfo = "<KeyName>k</KeyName>", .key = "--privkey-pem:k ann.key"}),
            "<KeyName>k</KeyName>", "<X509Data>" + hint + "</X509Data>");
        person.trust({"ann"});
        EXPECT_EQ(verify(named), trusted) << hint;
        person.own({});
        person.trust({"bob"});
        EXPECT_EQ(verify(withObject(named)), unknown) << hint;
    }

    const xqDocument document = parse(file);
    // The override takes the place of the signature's own KeyInfo. With bob's certificate the key
    // no longer fits the value that ann's key made.
    const xqDocument other = parse("<KeyInfo xmlns='" + dsig + "'><X509Data><X509Certificate>"
        + std::string(certificate("bob")) + "</X509Certificate></X509Data></KeyInfo>");
    EXPECT_EQ(service.verify(named(document, "Signature").get(), {}, other->getDocumentElement()),
        invalid);
    EXPECT_EQ(service.verify(document->getDocumentElement(), {}), noSignature);
}

TEST_F(Signatures, AMissingPartOrUnknownAlgorithmIsNeverValid)
{
    const std::string file = theirs({.transforms = transform(exclusive), .keyInfo = "<KeyValue/>"});
    OtherPKI credulous;
    // Each round lacks one attribute or element of the signature. Without a SignatureValue it
    // counts as blank, otherwise as invalid, and only a missing Algorithm may raise an error.
    for (const auto& [name, damaged] : withEachMissing(
             file, "//*[local-name()='Signature']//*/@* | //*[local-name()='Signature']//*")) {
        const xqDocument document = parse(damaged);
        SignatureStatus status = invalid;
        const auto error = errorOf([&] { status = verify(document); });
        EXPECT_EQ(status, name == "SignatureValue" ? blank : invalid) << name;
        EXPECT_TRUE(error == 0 || name == "Algorithm") << name;
        // OtherPKI calls any value valid and doesn't run the reference check, so here DomSignature
        // itself has to notice that the reference is incomplete.
        if (name == "URI" || name == "DigestMethod" || name == "DigestValue") {
            EXPECT_EQ(
                DomSignature(credulous).verify(named(document, "Signature").get(), {}), invalid);
        }
    }
    EXPECT_EQ(errorOf([&] { verify(replaced(file, inclusive, "urn:other")); }),
        SecurityError::unknownCanonicalisation);
    EXPECT_EQ(errorOf([&] { verify(replaced(file, "rsa-sha1", "rsa-sha0")); }),
        SecurityError::unknownSignatureMethod);

    // An error of the reference check comes back through the host.
    EXPECT_EQ(errorOf([&] {
        verify(theirs({"#d", transform("http://www.w3.org/2006/12/xml-c14n11")}));
    }),
        EngineError::notSupported);
    EXPECT_EQ(errorOf([&] { verify(theirs({.digest = more + "sha224"})); }),
        SecurityError::unknownDigestMethod);
}

TEST_F(Signatures, AreFoundDownToADepth)
{
    // The outermost Signature is in no namespace and isn't counted. Below the document, number 3
    // is on level 2, number 1 on level 3 and number 2, inside an Object, on level 5, which gives
    // the expected lists. Depth 0 finds them all.
    const xqDocument document = parse("<Signature><a xmlns='" + dsig
        + "'><Signature n='1'><Object><Signature n='2'/></Object></Signature></a><Signature xmlns='"
        + dsig + "' n='3'/></Signature>");
    for (const auto& [depth, expected] :
        {std::pair{0, "123"}, {1, ""}, {2, "3"}, {3, "13"}, {5, "123"}}) {
        std::vector<xqNode> found;
        FindDSigSignatureElements(found, *document, static_cast<std::size_t>(depth));
        std::string numbers;
        for (const xqNode& signature : found)
            numbers += asElement(signature.get())->getAttribute("n"_xa).view();
        EXPECT_EQ(numbers, expected);
    }
}

}

// A few kilobytes can have the same five megabytes checked a thousand times.
TEST_F(Signatures, WhatTakesTooLongCannotBeChecked)
{
    const xqDocument document = parse(theirs({}));
    const xqElement signature = named(document, "Signature");
    // A negative limit is exceeded as soon as any time has passed. It is static and would also
    // stop the tests that follow, so it is put back, and the time already used is reset before the
    // same signature is checked again.
    const auto usual = std::exchange(os::EvaluationTime::limit, std::chrono::milliseconds{-1});
    std::this_thread::sleep_for(std::chrono::milliseconds{20}); // until its clock has ticked
    EXPECT_EQ(errorOf([&] { service.verify(signature.get(), {}); }), EngineError::hostText);
    os::EvaluationTime::limit = usual;
    os::EvaluationTime::countAnew();
    EXPECT_EQ(service.verify(signature.get(), {}), valid);
}
