/*
 * Checks elements, attributes and texts through the trees they form: most tests change a small
 * tree under root and compare its description, or look up what the document finds afterwards. The
 * fixture's document and root are shared by the steps within a test, so later expectations rest on
 * earlier changes and their order matters. Errors are compared by number, with 0 for none.
 * Identifiers and keys are looked up in the document after elements enter, change or leave the
 * tree, and the transformation runs under a fixture of its own.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/dtd.h"
#include "forms/engine/xml/query/xpath.h"
#include "forms/engine/xml/testing.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "pellumo/testing/plugin_test.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Another year than the one setNil writes, to show that isNil accepts both.
constexpr const char* schemaInstance = "http://www.w3.org/1999/XMLSchema-instance";

struct XMLElements : XMLTree {
    // The attribute stands in no element until a test hands it to setAttributeNode.
    xqAttr attribute(const char* namespaceURI, const char* name, const char* value)
    {
        const xqAttr made = document->createAttributeNS(InternAtom(namespaceURI), InternAtom(name));
        made->setNodeValue(value);
        return made;
    }
    // The values of the attribute "id" of all elements.
    std::string ids(const char* name = "id")
    {
        // A space follows each value, even an empty one, so an element without the attribute still
        // shows. The root itself is left out.
        std::string all;
        for (const xqElement& element : root->getElementsByTagNameNS("*"_xa, "*"_xa))
            all += std::string(element->getAttribute(InternAtom(name)).view()) + " ";
        return all;
    }
};

TEST_F(XMLElements, FindAttributesByTheirLocalNames)
{
    root->setAttribute("xmlns:k"_xa, "u"_xa);
    // While no attribute is called k, the declaration of the prefix k answers for it.
    EXPECT_EQ(root->getAttribute("k"_xa), "u"_xa);
    root->setAttributeNode(attribute("n", "k", "1"));
    root->setAttributeNode(attribute("n", "p:j", "2"));
    EXPECT_EQ(describe(*root), "<root xmlns:k=u k=1 p:j=2/>");
    EXPECT_EQ(root->getAttribute("k"_xa), "1"_xa);
    EXPECT_EQ(root->getAttributeValueNS("n"_xa, "j"_xa), "2"_xa);
    // A prefixed attribute needs its namespace, unlike k above, which is also found without one.
    EXPECT_EQ(root->getAttribute("j"_xa), ""_xa);
    // The null atom isn't the empty namespace and matches nothing here.
    EXPECT_FALSE(root->hasAttributeNS(xqAtom(), "k"_xa));

    const xqAttr old(root->getAttributeNodeNS("n"_xa, "k"_xa));
    // Replaces the k in the namespace "n", since that has no prefix. The old node lives on through
    // the reference above, without an owner but with its value.
    root->setAttribute("k"_xa, "3"_xa);
    EXPECT_EQ(old->getOwnerElement(), nullptr);
    EXPECT_EQ(old->getValueAtom(), "1"_xa);
    EXPECT_EQ(describe(*root), "<root xmlns:k=u k=3 p:j=2/>");

    const xqElement other = add(*root, "other");
    other->setAttribute("j"_xa, "4"_xa);
    other->setAttribute("k"_xa, "5"_xa);
    // Index 1 is k=5. It leaves the other element, takes the place of k=3 and hands that back.
    EXPECT_EQ(root->setAttributeNode(other->getAttributes()[1])->getValueAtom(), "3"_xa);
    EXPECT_EQ(describe(*root), "<root xmlns:k=u k=5 p:j=2><other j=4/></root>");
    // This k has just moved away, so removing it does nothing and raises no error.
    other->removeAttributeNS(""_xa, "k"_xa);
    other->removeAttributeNS(""_xa, "j"_xa);
    EXPECT_EQ(describe(*other), "<other/>");
}

TEST_F(XMLElements, RefuseAttributesOfOthers)
{
    root->setAttribute("k"_xa, "1"_xa);
    const xqAttr k(root->getAttributes().front());
    // Equal in name and value, but removal goes by the node itself and not by its name.
    const xqNode clone = k->cloneNode(true);
    EXPECT_EQ(errorOf([&] { root->removeAttributeNode(static_cast<xqAttrImpl*>(clone.get())); }),
        XMLError::notAChild);
    EXPECT_EQ(errorOf([&] {
        xqDocumentImpl::create()->createElementNS(""_xa, "e"_xa)->setAttributeNode(k);
    }),
        XMLError::ofOtherDocument);
    root->setReadOnly(true, false);
    EXPECT_EQ(errorOf([&] { k->setValueAtom("2"_xa); }), XMLError::readOnly);
    EXPECT_EQ(errorOf([&] { root->setAttribute("j"_xa, "2"_xa); }), XMLError::readOnly);
    EXPECT_EQ(errorOf([&] { root->removeAttributeNS(""_xa, "k"_xa); }), XMLError::readOnly);
    // The receiving element is writable; the refusal comes from where the attribute stands now. It
    // must come before anything is changed, as the last check shows.
    EXPECT_EQ(errorOf([&] { make("e")->setAttributeNode(k); }), XMLError::readOnly);
    EXPECT_EQ(describe(*root), "<root k=1/>");
}

TEST_F(XMLElements, HaveValidNames)
{
    // The numbers are the errors expected when the name is used for an element and for an
    // attribute. All names are tried with the empty namespace, so an ordinary prefix is unbound.
    // Only attributes may have the prefix xmlns, in capitals too, while xmlnsx is a prefix like
    // others.
    struct Case {
        const char* name;
        int asElement;
        int asAttribute;
    };
    for (const auto& [name, asElement, asAttribute] : std::initializer_list<Case>{
             {"a-1._b", 0, 0},
             {"_", 0, 0},
             {"\u00E9t\u00E9", 0, 0},
             {"", XMLError::invalidName, XMLError::invalidName},
             {"1a", XMLError::invalidName, XMLError::invalidName},
             {"-a", XMLError::invalidName, XMLError::invalidName},
             {"a b", XMLError::invalidName, XMLError::invalidName},
             {"a:", XMLError::invalidName, XMLError::invalidName},
             {"p:a", XMLError::unboundPrefix, XMLError::unboundPrefix},
             {"xmlns:a", XMLError::unboundPrefix, 0},
             {"XMLNS:a", XMLError::unboundPrefix, 0},
             {"xmlnsx:a", XMLError::unboundPrefix, XMLError::unboundPrefix},
         }) {
        const xqAtom atom = InternAtom(name);
        EXPECT_EQ(errorOf([&] { document->createElementNS(""_xa, atom); }), asElement) << name;
        EXPECT_EQ(errorOf([&] { document->createAttributeNS(""_xa, atom); }), asAttribute) << name;
        EXPECT_EQ(errorOf([&] { root->setNodeName(atom); }), asElement) << name;
        // Renaming to p:a reports the unbound prefix, yet the new name stands; an invalid name
        // such as "1a" leaves the old one.
        EXPECT_EQ(root->getNodeName() == atom, asElement != XMLError::invalidName) << name;
    }
    EXPECT_FALSE(IsValidXMLName("a b"_xa, false));
    // An empty name throws even when the last argument is false, whereas "a b" just gives false.
    EXPECT_EQ(errorOf([&] { IsValidXMLName(""_xa, false); }), XMLError::invalidName);
    try {
        IsValidXMLName("a b"_xa, true);
    } catch (xqExFull& error) {
        EXPECT_TRUE(error.getMessageText().find("a b"));
    }
}

TEST_F(XMLElements, AreMovedToOtherNamespaces)
{
    const xqElement outer = document->createElementNS("u"_xa, "p:x"_xa);
    // Has the local name of the prefix, and must not be taken for its declaration when the element
    // moves.
    outer->setAttribute("p"_xa, "plain"_xa);
    outer->setAttribute("xmlns:p"_xa, "u"_xa);
    outer->setAttributeNS("u"_xa, "p:k"_xa, "v"_xa);
    const xqElement inner = document->createElementNS("w"_xa, "y"_xa);
    inner->setAttribute("xmlns"_xa, "w"_xa);
    outer->appendChild(inner);
    EXPECT_EQ(inner->lookupNamespaceURI("p"_xa), "u"_xa);
    EXPECT_EQ(inner->lookupNamespaceURI("xmlns"_xa), "w"_xa);
    EXPECT_EQ(outer->lookupNamespaceURI("xmlns"_xa), ""_xa);

    SetNamespaceURI(*outer, "n"_xa, {.deep = true});
    // The prefix p now stands for "n", and p:k went along. The inner element had its own default
    // declaration, which is changed in the same way.
    EXPECT_EQ(describe(*outer), "<p:x p=plain xmlns:p=n p:k=v><y xmlns=n/></p:x>");
    EXPECT_EQ(inner->getNamespaceURI(), "n"_xa);
    EXPECT_EQ(outer->getAttributeValueNS("n"_xa, "k"_xa), "v"_xa);
    // Taken while everything is in "n", so that both moves below start from the same tree.
    const xqNode copy = outer->cloneNode(true);
    SetNamespaceURI(*outer, "m"_xa, {.deep = true, .dropsPrefix = true});
    EXPECT_EQ(describe(*outer), "<x p=plain p:k=v><y/></x>");
    // "xmlns:p" can't be empty.
    SetNamespaceURI(*copy, ""_xa, {.deep = true});
    // The outer element and its k lose their prefix together with the declaration. The default
    // declaration may be empty, so the inner one stays with an empty value.
    EXPECT_EQ(describe(*copy), "<x p=plain k=v><y xmlns=/></x>");
}

TEST_F(XMLElements, MayBeNil)
{
    root->setNodeName("other"_xa);
    // The right local name in a foreign namespace doesn't count, so setNil has to add an attribute
    // of its own. The second call then changes that one.
    root->setAttributeNode(attribute("urn:other", "nil", "true"));
    EXPECT_EQ(root->getNilAttribute(), nullptr);
    root->setNil("true"_xa);
    EXPECT_EQ(describe(*root), "<other nil=true xsi:nil=true/>");
    root->setNil("false"_xa);
    EXPECT_EQ(describe(*root), "<other nil=true xsi:nil=false/>");
    EXPECT_TRUE(attribute(schemaInstance, "xsi:null", "")->isNil());
    EXPECT_FALSE(attribute(schemaInstance, "xsi:type", "")->isNil());
}

TEST_F(XMLElements, KeepIdentifiersUnique)
{
    // Only 2.8 is named here, but the elements in 3.3 are covered as well and a lookup with 1.0
    // finds them. Those in "urn:other/28/" are not.
    document->setIdAttributeForNamespace("urn:forms/2.8/"_xa, "id"_xa);
    const auto addWithId = [&](const char* namespaceURI) {
        const xqElement element = document->createElementNS(InternAtom(namespaceURI), "e"_xa);
        // Set before the element enters the tree, so its identifier is made unique on entry.
        element->setAttribute("id"_xa, "a"_xa);
        return root->appendChild(element);
    };
    const xqNode first = addWithId("urn:forms/2.8/");
    const xqNode second = addWithId("urn:forms/3.3/");
    const xqNode third = addWithId("urn:forms/2.8/");
    addWithId("urn:other/28/");
    EXPECT_EQ(ids(), "a a_copy1 a_copy2 a ");
    // The length of "_copy2".
    EXPECT_EQ(asElement(third.get())->getAttributes()[0]->getIdSuffixLength(), 6u);
    // Registering the same tree again must not take the elements for copies of themselves.
    document->registerIds(*root);
    EXPECT_EQ(ids(), "a a_copy1 a_copy2 a ");
    EXPECT_EQ(document->getElementByIdNS("urn:forms/1.0/"_xa, "a_copy1"_xa), second.get());
    EXPECT_EQ(document->getElementByIdNS(""_xa, "a"_xa), first.get());
    // Without a namespace, the other lookup doesn't see identifiers that were declared for one.
    EXPECT_EQ(document->getElementById("a"_xa), nullptr);

    root->removeChild(second.get());
    // The removed element gives its identifier back, and the next copy takes the free number 1
    // although 2 is in use.
    EXPECT_FALSE(document->isIdRegistered("a_copy1"_xa));
    addWithId("urn:forms/2.8/");
    EXPECT_EQ(ids(), "a a_copy2 a a_copy1 ");
    asElement(third.get())->setAttribute("id"_xa, "b"_xa);
    EXPECT_EQ(asElement(third.get())->getAttributes()[0]->getIdSuffixLength(), 0u);
    document->clearIdTables();
    EXPECT_FALSE(document->isIdRegistered("a"_xa));
}

// An element is never found by what it isn't called any more.
TEST_F(XMLElements, AreFoundByTheirPresentIdentifiers)
{
    document->setIdAttributeForElement(""_xa, "e"_xa, "name"_xa);
    const xqElement e = make("e");
    e->setAttribute("name"_xa, "a"_xa);
    // An element outside the tree has the attribute, but isn't registered yet.
    EXPECT_FALSE(document->isIdRegistered("a"_xa));
    add(*root, "parent")->appendChild(e);
    // Lists those of the four identifiers that lead to e, in the order given here: "cx" means that
    // it is found by both c and x.
    const auto found = [&] {
        std::string all;
        for (const char* id : {"a", "b", "c", "x"})
            all += document->getElementById(InternAtom(id)) == e ? id : "";
        return all;
    };
    EXPECT_EQ(found(), "a");
    e->getAttributes()[0]->setNodeValue("b");
    EXPECT_EQ(found(), "b");
    // Puts a new node in place of the old attribute, where the step before changed the value of
    // the same node.
    e->setAttribute("name"_xa, "c"_xa);
    EXPECT_EQ(found(), "c");
    // Holds an identifier without any declaration, next to the one in "name".
    e->setAttributeNS("http://www.w3.org/XML/1998/namespace"_xa, "xml:id"_xa, "x"_xa);
    EXPECT_EQ(found(), "cx");
    // The attribute "name" was declared for elements called e only, so c is lost while xml:id
    // still works.
    e->setNodeName("f"_xa);
    EXPECT_EQ(found(), "x");
    e->setNodeName("e"_xa);
    // Now the element has its name back but the attribute hasn't, so c isn't found until the
    // attribute is renamed too.
    e->getAttributes()[0]->setNodeName("other"_xa);
    EXPECT_EQ(found(), "x");
    e->getAttributes()[0]->setNodeName("name"_xa);
    e->removeAttributeNode(e->getAttributes()[1].get());
    EXPECT_EQ(found(), "c");
    // Takes out the parent, and e has to be forgotten with the whole subtree.
    root->removeChild(e->getParentNode());
    EXPECT_EQ(found(), "");
}

TEST_F(XMLElements, ManyCopiesOfAnIdentifierAreNamedAtOnce)
{
    constexpr int copies = 20'000;
    document->setIdAttributeForElement(""_xa, "e"_xa, "id"_xa);
    // Makes 20,001 elements: the first keeps "a" and the last becomes "a_copy20000". Trying the
    // numbers from 1 for each of them would take about 200 million attempts, which would make this
    // test very slow.
    for (int i = 0; i <= copies; ++i) {
        const xqElement e = make("e");
        e->setAttribute("id"_xa, "a"_xa);
        root->appendChild(e);
    }
    EXPECT_EQ(document->getElementById(InternAtom("a_copy" + std::to_string(copies))),
        root->getLastChild());
}

TEST_F(XMLElements, AreFoundByKeys)
{
    const auto addRecord = [&](const char* number) {
        const xqElement record = make("record");
        record->setAttribute("n"_xa, InternAtom(number));
        addText(*add(*record, "name"), "x");
        return root->appendChild(record);
    };
    const auto find = [&](const char* number) {
        return document->getElementByKey({InternAtom(number), "x"_xa});
    };
    // A key has two fields, the attribute n and the child called name, so a lookup needs both
    // values in that order.
    document->defineKey(""_xa, "record"_xa, "@n, name", nullptr);
    const xqNode first = addRecord("1");
    // Has the same key as the first record, which remains the one that is found.
    addRecord("1");
    const xqNode third = addRecord("2");
    // Has neither field, and must enter the tree without an error.
    root->appendChild(make("record"));
    EXPECT_EQ(find("1"), first.get());
    EXPECT_EQ(find("2"), third.get());

    // Found by the old key until it is registered again, and not any more once it has gone.
    asElement(third.get())->setAttribute("n"_xa, "3"_xa);
    EXPECT_EQ(find("2"), third.get());
    document->registerIds(*root);
    EXPECT_EQ(find("2"), nullptr);
    EXPECT_EQ(find("3"), third.get());
    // Takes away a field first, so the key can't be worked out from the record's content any more
    // when it is removed. It must be forgotten all the same.
    third->removeChild(third->getFirstChild());
    root->removeChild(third.get());
    EXPECT_EQ(find("3"), nullptr);
}

TEST_F(XMLElements, TakeIdentifiersFromTheDocumentType)
{
    EXPECT_EQ(document->getDTDSchema(), nullptr);
    xqDTDSchemaImpl& schema = document->ensureDTDSchema();
    EXPECT_EQ(document->getDTDSchema(), &schema);
    // Comes before the declaration of e, and makes the element that is completed below.
    schema.declareAttribute("e"_xa, "key"_xa, "ID"_xa, ""_xa, true);
    schema.declareAttribute("e"_xa, "ref"_xa, "IDREF"_xa, "a"_xa, false);
    schema.declareElement("f"_xa, DTDContentType::any, DTDQuantifier::none);
    auto& e = schema.declareElement("e"_xa, DTDContentType::sequence, DTDQuantifier::oneOrMore);
    e.addParticle("a"_xa, DTDContentType::name, DTDQuantifier::none);
    ASSERT_EQ(schema.getElements().size(), 2u);
    // It stands before f, since its attributes came first, and it isn't listed a second time.
    EXPECT_EQ(schema.getElements()[0], &e);
    EXPECT_EQ(e.contentType, DTDContentType::sequence);
    EXPECT_EQ(e.attributes.size(), 2u);
    EXPECT_EQ(e.particles.size(), 1u);

    const xqElement element = add(*root, "e");
    element->setAttribute("key"_xa, "1"_xa);
    element->setAttribute("ref"_xa, "2"_xa);
    EXPECT_EQ(document->getElementById("1"_xa), element.get());
    // Only the type "ID" makes identifiers; "IDREF" doesn't.
    EXPECT_EQ(document->getElementById("2"_xa), nullptr);
}

struct XMLTransformation : pellumo::PluginTest { }; // the host has the processor

TEST_F(XMLTransformation, MakesElementsOfTheSameDocument)
{
    // Makes a comment before the element, so that the result differs from the first node of the
    // output.
    constexpr std::string_view stylesheet
        = "<x:stylesheet version='1.0' xmlns:x='http://www.w3.org/1999/XSL/Transform'>"
          "<x:template match='/a'><x:comment>c</x:comment><b><x:value-of select='@k'/></b>"
          "</x:template></x:stylesheet>";
    const xqDocument document = xqDocumentImpl::create();
    const xqElement a = document->createElementNS(""_xa, "a"_xa);
    a->setAttribute("k"_xa, "v"_xa);

    xqFixedMemoryStreamFile input(stylesheet);
    xqMemoryStreamFile output;
    const xqElement b = a->transformWithStylesheet(input, &output);
    ASSERT_TRUE(b);
    EXPECT_EQ(describe(*b), "<b>v</b>");
    EXPECT_EQ(b->getOwnerDocument(), document.get());
    // The element has been taken out of the container that the output was parsed into.
    EXPECT_EQ(b->getParentNode(), nullptr);
    EXPECT_TRUE(output.getText().find("<!--c-->\n<b>v</b>"));

    // The tag isn't closed, so this is no stylesheet.
    xqFixedMemoryStreamFile broken("<x/");
    EXPECT_EQ(errorOf([&] { a->transformWithStylesheet(broken); }), XMLError::transformationFailed);
}

TEST_F(XMLElements, TextsMayStayInTheirStream)
{
    const auto stream = std::make_shared<xqMemoryStreamFile>();
    stream->writeBytes("<a>0123456789</a>");
    const auto onDisk = [&] {
        const xqCharacterData text = document->createTextNode("");
        // The range runs from 3 up to but not including 13: the ten digits between the tags.
        text->setSourceRange(stream, 3, 13);
        return text;
    };

    const xqCharacterData text = onDisk();
    EXPECT_EQ(text->getDataLength(), 10u);
    char part[4] = "...";
    // Only two characters are left from position 8, so the third place in the buffer keeps its
    // dot.
    EXPECT_EQ(text->readRange(part, 8, 3), 2u);
    EXPECT_STREQ(part, "89.");
    EXPECT_EQ(text->readRange(part, 10, 3), 0u);
    EXPECT_EQ(errorOf([&] { text->readRange(nullptr, 0, 1); }), EngineError::internal);
    // Reading ranges leaves the text in the stream; getData is what loads it.
    EXPECT_FALSE(text->isLoaded());
    EXPECT_EQ(text->getData(), "0123456789");
    EXPECT_TRUE(text->isLoaded());

    root->appendChild(onDisk());
    // The text is still in its stream here, and must not be taken for whitespace. The copy then
    // has to bring its characters along.
    root->removeWhitespaceChildren(true);
    EXPECT_EQ(describe(*root->cloneNode(true)), "<root>0123456789</root>");
    const xqCharacterData set = onDisk();
    set->setNodeValue("new");
    EXPECT_EQ(set->getData(), "new");
    const xqCharacterData extended = onDisk();
    // The digits must be fetched before the new character is added to them.
    extended->appendData("!");
    EXPECT_EQ(extended->getData(), "0123456789!");

    text->setReadOnly(true, false);
    EXPECT_EQ(errorOf([&] { text->appendData("!"); }), XMLError::readOnly);
    EXPECT_EQ(errorOf([&] { text->setNodeValue("!"); }), XMLError::readOnly);
    // This call does without the check for read-only nodes that the two before it make.
    text->setDataIfChanged("!");
    EXPECT_EQ(text->getData(), "!");

    const xqCharacterData cut = document->createTextNode("");
    // The stream has 17 bytes, so the range ends far beyond it. That is an error and not a shorter
    // text, and the node doesn't count as loaded.
    cut->setSourceRange(stream, 10, 100);
    EXPECT_EQ(errorOf([&] { cut->getData(); }), EngineError::cannotReadFile);
    EXPECT_FALSE(cut->isLoaded());
}

TEST_F(XMLElements, AnswerForTheirClasses)
{
    const auto kinds = [](const xqNodeImpl& node) {
        // The node's own class comes first, then each number from 30200 to 30239 it answers for,
        // in rising order. The root gives 30217, then 30208 for the base class and 30217 again.
        std::vector<int> ids{node.getClassId()};
        for (int id = 30200; id < 30240; ++id) {
            if (node.isKindOf(static_cast<xqClassId>(id)))
                ids.push_back(id);
        }
        EXPECT_TRUE(node.isKindOf(xqObj::classId));
        return ids;
    };
    EXPECT_THAT(kinds(*root), ElementsAre(30217, 30208, 30217));
    EXPECT_THAT(kinds(*document), ElementsAre(30214, 30208, 30214));
    EXPECT_THAT(kinds(*document->createFragment()), ElementsAre(30215, 30208, 30215));
    EXPECT_THAT(kinds(*attribute("", "a", "")), ElementsAre(30209, 30208, 30209));
    EXPECT_THAT(kinds(*document->createTextNode("")), ElementsAre(30211, 30208, 30210, 30211));
    // A CDATA section also answers as a text, 30211, whereas a comment shares only 30210 with
    // them.
    EXPECT_THAT(
        kinds(*document->createCDATASection("")), ElementsAre(30212, 30208, 30210, 30211, 30212));
    EXPECT_THAT(kinds(*document->createComment("")), ElementsAre(30213, 30208, 30210, 30213));
    EXPECT_THAT(kinds(*document->createProcessingInstruction("p"_xa, "")),
        ElementsAre(30222, 30208, 30222));
}

}
