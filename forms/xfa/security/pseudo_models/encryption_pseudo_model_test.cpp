/*
 * Drives the encryption object as a script would: a small form is loaded, nodes are encrypted and
 * decrypted through named method calls, and the saved XML is compared before and after. A subclass
 * takes the cipher and recipients from the call itself, and a simple data model gives the tests a
 * tree of plain groups. The fixture holds the form and the object; each load replaces both, so
 * nodes fetched earlier belong to the former form. The last test needs no form: it builds its own
 * schema and checks how a filter element becomes plain values.
 */
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/security/pseudo_models/encryption_pseudo_model.h"

#include "forms/xfa/data/testing.h"
#include "forms/xfa/security/testing.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Takes its recipients and its cipher from the script's arguments.
struct Encryption : XFAEncryptionPseudoModelImpl {
    using XFAEncryptionPseudoModelImpl::XFAEncryptionPseudoModelImpl;

    std::vector<Replacement> encrypt(
        std::span<const XFANode> nodes, EncryptionParams& params) override
    {
        // Both choices must be in the parameters before the base class runs, since it encrypts
        // with what it finds there. at(0) throws if the call named no cipher.
        params.algorithm = GetEncryptionURIByName(params.filter->encryptionMethods.at(0));
        params.recipients = params.filter->certificates;
        return XFAEncryptionPseudoModelImpl::encrypt(nodes, params);
    }
    // The comma counts the attempt before answering, so a refresh that fails is counted too.
    bool refreshForm() override { return ++refreshes, canRefresh; }

    int refreshes = 0;
    bool canRefresh = true;
};

// A likeness of the data: every element is a group, but for those named "skipped".
struct Group : XFANodeImpl {
    using XFANodeImpl::XFANodeImpl;
    // Expressions such as datasets.data.person address the tree by element names, so the name
    // comes from the XML.
    xqAtom getName() override { return getXMLNode()->getLocalName(); }
    bool checkChildAllowed(XFATag, std::uint16_t) override { return true; }
    XFAPropertyType getPropertyType(XFATag) override { return XFAPropertyType::child; }
};

struct DataModel : XFAModelImpl {
    DataModel(XFAAppModelImpl& appModel, xqElementImpl& packet)
        : XFAModelImpl(
            {&appModel, nullptr, &packet, XFATag::dataModel}, "datasets"_xa, "$data"_xa, nullptr)
    {
    }
    XFAPropertyType getPropertyType(XFATag) override { return XFAPropertyType::child; }
    // Builds the tree from the top down. Text, comments and "skipped" elements get no node, and
    // neither do their contents. An EncryptedData element gets its own kind of node from create(),
    // and the recursion stops there, so its inner elements never become groups.
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override
    {
        if (!xml.isElement() || xml.getLocalName() == "skipped"_xa
            || XFAEncryptedDataImpl::create({&parent, this, &xml}))
            return;
        auto* group = new Group({&parent, this, &xml, XFATag::dataGroup});
        for (xqNodeImpl* child = xml.getFirstChild(); child; child = child->getNextSibling())
            loadNode(*group, *child, creator);
    }
};

struct DataFactory : XFAModelFactoryImpl {
    DataFactory()
        : XFAModelFactoryImpl(XFATag::dataModel, "datasets"_xa, "$data"_xa)
    {
    }
    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override
    {
        return makeRef<DataModel>(appModel, packet);
    }
    // The documents loaded with this factory bring their own datasets packet, so there is none to
    // make.
    xqElement newPacketElement(xqElementImpl&) override { return nullptr; }
};

const std::string data = "<datasets><data><person><name>Jane</name><ssn>078-05</ssn><city>Ulm</"
                         "city></person></data></datasets>";

struct EncryptionObject : SecurityTest {
    EncryptionObject()
    {
        person.own({"bob"});
        // The second packet, beside the data, lets a test hide a packet as a whole.
        load(data + "<notes><note>private</note></notes>");
    }

    // Starts afresh with a new form and a new object bound to it. The factories go in before the
    // stream is loaded, because loading needs them to build the models.
    void load(
        const std::string& packets, xqRef<XFAModelFactoryImpl> factory = makeRef<DataFactory>())
    {
        xfa = makeRef<XFAAppModelImpl>();
        xfa->addFactory(makeRef<XFATesting::Factory>());
        xfa->addFactory(factory);
        // Bob's certificate is the text of a field in the template, where a script expression can
        // find it.
        const std::string xdp
            = XFATesting::xdpOf("<subform name='form'><field name='bob'><value><text>"
                    + std::string(certificate("bob")) + "</text></value></field></subform>",
                packets);
        xqFixedMemoryStreamFile stream(xdp);
        XFAXMLStorage().loadStream(*xfa, stream);
        object = makeRef<Encryption>(xfa.get(), &pki);
    }
    XFANode at(const char* expression) const
    {
        return castObject<XFANodeImpl>(xfa->resolveNode(expression).get());
    }
    std::string saved() const { return save(*xfa->getXMLDocument()); }
    XFAScriptValue call(const char* method, std::vector<XFAScriptValue> arguments = {})
    {
        return object->callScriptMethod(method, arguments).value();
    }
    // Encrypts for bob. The recipient list is untidy on purpose: it has empty entries at both ends
    // and in the middle, and $template.form names a subform, which yields no certificate text.
    // Only the expression for bob's text gives a recipient.
    bool encrypt(XFAScriptValue target, const char* id = "")
    {
        return call("encrypt",
            {target, true, false, id, "AES256-CBC",
                ",$template.form.bob.value.#text,,$template.form,"})
            .getBoolean();
    }
    // An element for bob that holds any text.
    std::string sealed(const std::string& plaintext)
    {
        // Encrypting a throwaway element gives the right structure; its two cipher values are then
        // exchanged for ones made from the plaintext. That way the content can be something other
        // than a single element, such as two elements with a comment between them.
        const xqDocument document = parse("<a/>");
        const xqAtom algorithm = GetEncryptionURIByName("AES128-CBC");
        const PKI_Base::Encrypted encrypted = pki.encryptData(algorithm, plaintext);
        // The content key is new, so it has to be wrapped for bob again, by the key transport that
        // the element declares.
        const ByteBuffer key = pki.encryptKey(GetKeyTransportURI(KeyTransportIndex::rsa15),
            encrypted.key, ByteBuffer(bench.read("bob.cer")));
        document->replaceChild(DomEncryption(&pki).encrypt(document->getFirstChild(),
                                   {.algorithm = algorithm, .recipients = {certificate("bob")}}),
            document->getFirstChild());
        const std::vector<xqNode> values
            = selectAll(document, "//*[local-name()='CipherValue']/text()");
        // In document order the wrapped key comes first and the content second. Both must be
        // exchanged together, as the old key would not open the new content.
        values.at(0)->setNodeValue(EncodeBase64(key.view()));
        values.at(1)->setNodeValue(EncodeBase64(encrypted.cipher.view()));
        // Exclusive canonical form writes the namespaces that the element uses on the element
        // itself, so the text can be pasted into any packet.
        return XMLSerializer(document).serializeToBuffer(CanonicalMethod::exclusive);
    }

    XFAAppModel xfa;
    xqRef<Encryption> object;
};

TEST_F(EncryptionObject, ANodeIsHiddenUnderItsNameAndComesBackInItsPlace)
{
    const std::string plain = saved();
    EXPECT_TRUE(encrypt(at("datasets.data.person.ssn"), "secret"));
    EXPECT_THAT(saved(), Not(HasSubstr("078-05")));
    // An independent tool opens the result with bob's key, which shows that the output is standard
    // XML Encryption and that the element kept its place between its siblings.
    EXPECT_THAT(xmlsec("--decrypt --trusted-pem authority.pem --privkey-pem bob.key", saved()),
        HasSubstr("<name>Jane</name><ssn>078-05</ssn><city>"));

    // The same expression now finds the encrypted node, which has taken over the name of what it
    // hides.
    const XFANode hidden = at("datasets.data.person.ssn");
    ASSERT_TRUE(XFAEncryptedDataImpl::isEncryptedDataNode(hidden.get()));
    EXPECT_EQ(object->findEncryptedDataById("secret").get(), hidden.get());
    EXPECT_FALSE(object->findEncryptedDataById("other"));
    // The elements inside share the class of the outer one, so the class id alone can't tell them
    // apart; isEncryptedDataNode() is true for the outer one only.
    const XFANode value = at("datasets.data.person.ssn.CipherData.CipherValue");
    EXPECT_EQ(value->getClassId(), XFAEncryptedDataImpl::classId);
    EXPECT_FALSE(XFAEncryptedDataImpl::isEncryptedDataNode(value.get()));
    const auto attribute = [&](XFAScriptValue name) {
        return hidden->callScriptMethod("getAttribute", {&name, 1})->getString();
    };
    EXPECT_EQ(attribute("Id"), "secret");
    EXPECT_EQ(errorOf([&] { attribute("missing"); }), XFAError::propertyNotFound);

    const std::string encrypted = saved();
    // With another person's key, decryption answers false and leaves the document as it was.
    person.own({"cat"});
    EXPECT_FALSE(call("decrypt", {hidden}).getBoolean());
    EXPECT_EQ(saved(), encrypted);
    person.own({"bob"});
    EXPECT_TRUE(call("decrypt", {hidden, false}).getBoolean());
    EXPECT_EQ(saved(), plain);
    // Index 1 lies between name at 0 and city at 2, so the group is back in its old position.
    EXPECT_EQ(at("datasets.data.person")->getChildAt(1)->getTag(), XFATag::dataGroup);
    // The one refresh belongs to the encryption. The failed decryption replaced nothing, and the
    // second passed false to go without.
    EXPECT_EQ(object->refreshes, 1);
}

// Repeats the round trip with the real data model, once for a single value and once for a group
// that holds values.
TEST_F(EncryptionObject, TheRealDataModelSavesNothingOfAnEncryptedValue)
{
    const auto loadData
        = [&](const std::string& packet) { load(packet, makeRef<XFADataModelFactoryImpl>()); };
    for (const char* target : {"datasets.data.person.ssn", "datasets.data.person"}) {
        SCOPED_TRACE(target);
        loadData(XFATesting::datasetsOf(
            "<person><name>Jane</name><ssn>078-05</ssn><city>Ulm</city></person>"));
        EXPECT_TRUE(encrypt(at(target)));
        EXPECT_THAT(saved(), Not(HasSubstr("078-05")));

        // Loading the saved packet into a new form proves that the file alone is enough to
        // decrypt, and that the hidden name is saved with it, since the same expression still
        // finds the node. Inclusive form carries along the namespaces declared further out.
        loadData(XMLSerializer(named(parse(saved()), "datasets"))
                     .serializeToBuffer(CanonicalMethod::inclusive));
        EXPECT_TRUE(call("decrypt", {at(target)}).getBoolean());
        EXPECT_EQ(XFATesting::outline(*at("datasets.data.person")),
            "person(name=Jane ssn=078-05 city=Ulm)");
        EXPECT_THAT(saved(), HasSubstr(">078-05</ssn><city>"));
        EXPECT_THAT(saved(), Not(HasSubstr("EncryptedData")));
    }
}

TEST_F(EncryptionObject, ListsAndWholePacketsGoTheSameWay)
{
    const std::string plain = saved();
    EXPECT_TRUE(encrypt(at("datasets.data.person")->getNodes()));
    EXPECT_TRUE(encrypt(at("notes"), "notes"));
    // The template has to come last: it holds the certificate that the helper's expression names.
    EXPECT_TRUE(encrypt(at("template")));
    // The character after each word keeps a chance run of letters within the base64 text from
    // matching.
    for (const char* value : {"Jane<", "Ulm<", "private<", "subform "})
        EXPECT_THAT(saved(), Not(HasSubstr(value)));
    EXPECT_EQ(object->findEncryptedDataById("notes").get(), at("notes").get());

    const XFAScriptValue all = call("enumerate");
    // Three come from the list (name, ssn and city), and one each from the notes and template
    // packets.
    EXPECT_EQ(castObject<XFAListImpl>(all.getObject())->getLength(), 5U);
    EXPECT_TRUE(call("decrypt", {all}).getBoolean());
    // Canonical forms are compared, so that harmless differences, such as a repeated namespace
    // declaration, don't count.
    EXPECT_EQ(XMLSerializer(parse(saved())).serializeToBuffer(CanonicalMethod::inclusive),
        XMLSerializer(parse(plain)).serializeToBuffer(CanonicalMethod::inclusive));
    EXPECT_TRUE(object->collectEncryptedData().empty());
    // The restored template is part of the form again, not just XML in the document.
    EXPECT_EQ(at("$template.form.bob")->getAppModel(), xfa.get());
}

// Decrypted content may enter the document only where the model can take it in; otherwise the
// encrypted element stays.
TEST_F(EncryptionObject, PlaintextStaysOnlyInThePlaceOfWhatHidIt)
{
    load("<datasets><data>" + sealed("<skipped>078-05</skipped>") + sealed("<b/><!--c--><d/>")
        + "<last/></data></datasets>" + "<notes>" + sealed("<e/>") + "</notes>");
    const std::vector<XFANode> all = object->collectEncryptedData();
    ASSERT_EQ(all.size(), 3U);
    const std::string before = saved();
    // The data model makes no node for "skipped", so its plaintext is refused. The element inside
    // notes is refused too, and neither attempt changes the saved form.
    EXPECT_FALSE(call("decrypt", {all[0]}).getBoolean());
    EXPECT_FALSE(call("decrypt", {all[2]}).getBoolean());
    EXPECT_EQ(saved(), before);
    EXPECT_TRUE(call("decrypt", {all[1]}).getBoolean());
    // The pieces take the place of the second element in their order, comment included, between
    // the first element, still encrypted, and "last".
    EXPECT_THAT(saved(), HasSubstr("</EncryptedData><b/><!--c--><d/><last/>"));
    // The comment is in the XML but has no node, so the children are the encrypted node at 0, b at
    // 1 and d at 2.
    EXPECT_EQ(at("datasets.data")->getChildAt(2)->getName(), "d"_xa);
}

TEST_F(EncryptionObject, RefusesWhatItMayNotOrCannotDo)
{
    const std::string plain = saved();
    // Closing one value also bars each node above it, because encrypting those would take the
    // closed value along.
    at("datasets.data.person.ssn")->setAccessDenied(true);
    for (const char* target :
        {"datasets", "datasets.data", "datasets.data.person", "datasets.data.person.ssn"})
        EXPECT_EQ(errorOf([&] { encrypt(at(target)); }), XFAError::notAllowed) << target;
    // One closed member refuses the whole list, though name by itself gets past this check further
    // down.
    EXPECT_EQ(
        errorOf([&] { encrypt(at("datasets.data.person")->getNodes()); }), XFAError::notAllowed);
    const XFANode name = at("datasets.data.person.name");
    // In turn: an object that is neither node nor list, a number where a truth value belongs, and
    // a node that isn't encrypted.
    EXPECT_EQ(errorOf([&] { encrypt(object); }), XFAError::wrongArgumentType);
    EXPECT_EQ(errorOf([&] { call("encrypt", {name, 1}); }), XFAError::wrongArgumentType);
    EXPECT_EQ(errorOf([&] { call("decrypt", {name}); }), XFAError::wrongArgumentType);
    EXPECT_EQ(saved(), plain);

    // The refresh comes after the replacement and its failure doesn't undo it. The name node is
    // therefore out of the tree, and the second try fails even though refreshing works again.
    object->canRefresh = false;
    EXPECT_EQ(errorOf([&] { encrypt(name); }), XFAError::cannotPlaceEncrypted);
    object->canRefresh = true;
    EXPECT_EQ(errorOf([&] { encrypt(name); }), XFAError::cannotPlaceEncrypted)
        << "it has no parent any more";
}

TEST(SecurityFilter, IsReadIntoPlainValues)
{
    using namespace XFAGrammar;
    using enum XFATag;
    constexpr XFASince always{21, 63};
    std::vector<Row> rows;
    // Adds the row of an element, then those of its attributes and children. The rows name no
    // owner: they belong to the element row before them, so their order matters.
    const auto declare
        = [&](XFATag tag, std::initializer_list<XFATag> children, XFAChildReln relation = single) {
              rows.push_back(genericText(tag, 31900));
              rows.push_back(attribute(type, XFASeedValueType::optional, always));
              for (const XFATag inner : children)
                  rows.push_back(child(inner, relation, always));
          };
    declare(filter, {handler, certificates, encryptionMethods});
    declare(certificates, {encryption, issuers, oids, subjectDNs, keyUsage});
    for (const auto& [list, item] : {std::pair{encryption, certificate}, {issuers, certificate},
             {oids, oid}, {encryptionMethods, encryptionMethod}, {subjectDNs, subjectDN}}) {
        declare(list, {item}, zeroOrMore);
        declare(item, {hashText});
    }
    // Belongs to subjectDN, the last element declared by the loop. That pair must stay last, or
    // the delimiter would go to another element.
    rows.push_back(attribute(delimiter, ",", always));
    declare(handler, {hashText});
    declare(keyUsage, {});
    for (const XFATag usage : {digitalSignature, nonRepudiation, keyEncipherment, dataEncipherment,
             keyAgreement, keyCertSign, crlSign, encipherOnly, decipherOnly})
        rows.push_back(attribute(usage, always));
    rows.push_back(element(template_));
    rows.push_back(child(filter, single, always));
    XFASchema schema(""_xa);
    schema.addRows(rows);

    // Mixes plain cases with edge cases: an empty certificate, a doubled comma, a value with an
    // equals sign in it, a part without one, a delimiter of its own, and "Yes" with a capital.
    const xqDocument document = ::parse(
        "<filter><handler type='required'>Mine</handler><certificates>"
        "<encryption type='required'><certificate>R</certificate></encryption>"
        "<issuers><certificate>A</certificate><certificate/><certificate>B</certificate></issuers>"
        "<subjectDNs type='required'><subjectDN>O=a b,, CN= c=d,E</subjectDN><subjectDN "
        "delimiter=';'>O=e,f</subjectDN></subjectDNs>"
        "<keyUsage digitalSignature='yes' nonRepudiation='Yes' "
        "keyEncipherment='no'/></certificates>"
        "<encryptionMethods><encryptionMethod>AES128-CBC</encryptionMethod></encryptionMethods></"
        "filter>");
    const auto model = makeRef<XFAModelImpl>(
        XFANodeInit{.tag = template_}, "template"_xa, "$template"_xa, &schema);
    EncryptionFilterInfo info;
    XFAEncryptionPseudoModelImpl::readFilter(
        model->loadElement(*model, *document->getFirstChild(), {}), info);

    EXPECT_EQ(info.handler, "Mine");
    EXPECT_TRUE(info.handlerRequired && info.certificatesRequired && info.subjectDNsRequired);
    // These lists are absent or have no type, and the schema's default is optional.
    EXPECT_FALSE(info.issuersRequired || info.oidsRequired || info.keyUsageRequired
        || info.encryptionMethodsRequired);
    EXPECT_THAT(info.certificates, ElementsAre("R"));
    EXPECT_THAT(info.issuers, ElementsAre("A", "B"));
    EXPECT_THAT(info.encryptionMethods, ElementsAre("AES128-CBC"));
    // The order is that of the usages declared above: "yes" gives 1, "Yes" is not recognised and
    // gives -1, "no" gives 0, and the six that are absent give -1.
    EXPECT_THAT(info.keyUsage, ElementsAre(1, -1, 0, -1, -1, -1, -1, -1, -1));
    std::string names;
    for (const StringKeyedMap& name : info.subjectDNs) {
        for (const auto& [key, text] : name.records())
            names += "[" + std::string(key) + ":" + std::string(text) + "]";
        names += ";";
    }
    // The records come out by key, not as written. The doubled comma adds no part, E has an empty
    // value, and the space before "c=d" is kept while the one before CN is dropped. With ";" as
    // delimiter, "O=e,f" stays whole.
    EXPECT_EQ(names, "[CN: c=d][E:][O:a b];[O:e,f];");
}

}
