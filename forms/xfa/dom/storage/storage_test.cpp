/*
 * Loads, edits and saves whole documents and checks that nothing is lost on the way. Most tests
 * compare a document with what comes back after saving, either as text or node by node with
 * CompareXFANodes. The others cover refused input, which must leave the nodes or the file as they
 * were, the lifetime of nodes, and the packets that stay plain XML. The shared sample holds a
 * template and one foreign packet.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>
#include <random>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using XFAStorage = pellumo::HostTest;

// Holds what a round trip could easily lose: a comment, an instruction, blanks and line ends in a
// text, a foreign namespace, rich text and a CDATA section. The field "a" takes its content from
// the prototype with the id "p".
const std::string sample = xdpOf(R"(
  <subform name="form" locale="de_DE">
    <!-- a remark -->
    <?designer expand 1?>
    <proto>
      <field name="base" id="p" w="3cm"><border hand="left"><edge thickness="2pt"/></border>
        <value><text>inherited</text></value></field>
    </proto>
    <field name="a" use="#p"/>
    <field name="b"><value><text>  two &amp; &lt;three&gt;&#13;&#10;é€ </text></value></field>
    <other:thing xmlns:other="urn:other" k="v"><other:inner>text</other:inner></other:thing>
    <area><field name="rich"><value><exData contentType="text/html"><body
      xmlns="http://www.w3.org/1999/xhtml"><p>one <b>two</b></p><p>three</p></body></exData>
    </value></field></area>
  </subform>)",
    R"(<mine xmlns="urn:mine" k="1"><x>y</x><![CDATA[<raw>]]></mine>)");

// Parents come before their children, and the node given is not included. The search doesn't look
// below nodes that aren't containers. The list holds references, so the nodes can be edited while
// it exists.
void collectContainers(XFANodeImpl& node, std::vector<XFANode>& found)
{
    for (XFANodeImpl* child : node.children())
        if (child->isContainer()) {
            found.emplace_back(child);
            collectContainers(*child, found);
        }
}

}

TEST_F(XFAStorage, SavesWhatWasLoadedEvenAfterAllWasRead)
{
    const pellumo::Workbench bench;
    // The root gets a time stamp and an id of its own.
    const auto canonical = [&](const std::string& xml) {
        bench.write("in.xml", xml);
        // The canonical form evens out differences that don't matter, such as the order of
        // attributes or the kind of quotes. What precedes the template is cut off, so the root is
        // not compared.
        const auto outcome = bench.run("xmllint --noblanks --exc-c14n in.xml");
        EXPECT_TRUE(outcome.succeeded) << outcome.errors;
        return outcome.output.substr(outcome.output.find("<template"));
    };
    const Document document(sample);
    EXPECT_THAT(document.errors(), IsEmpty());
    EXPECT_EQ(canonical(document.save()), canonical(sample));

    // Reading resolves prototypes and may create nodes on demand. That must neither mark the model
    // as modified nor write inherited content into the field that uses it.
    document.model().clearModified();
    readEverything(document.model());
    EXPECT_EQ(GetXFANodeText(document["form.a.value.#text"]).view(), "inherited");
    EXPECT_FALSE(document.model().isModified());
    EXPECT_EQ(canonical(document.save()), canonical(sample));
}

TEST_F(XFAStorage, RandomEditsAreAllSaved)
{
    for (unsigned seed = 0; seed < 20; ++seed) {
        // The seed fixes the whole sequence of edits, so a failure can be repeated from the seed
        // in its message.
        std::mt19937 random(seed);
        const Document documents[] = {Document(xdpOf("<subform name='a'><field/></subform>")),
            Document(xdpOf("<subform name='b'><area/></subform>"))};
        // Either document may supply the node, so the edits below also move and copy nodes between
        // the two.
        const auto pick = [&] {
            std::vector<XFANode> nodes;
            collectContainers(documents[random() % 2].model(), nodes);
            return nodes[random() % nodes.size()];
        };
        for (int step = 0; step < 150; ++step) {
            const XFANode node = pick();
            const XFANode other = pick();
            // The top nodes are never moved or removed. Each document thus keeps at least one
            // container, without which pick would divide by zero.
            const bool isTop = node->getParent() == node->getModel();
            // Both documents are saved because one edit can touch both, and an edit that raises an
            // error must have changed neither.
            const std::string before = documents[0].save() + documents[1].save();
            const std::uint16_t error = errorOf([&] {
                constexpr XFATag tags[] = {XFATag::subform, XFATag::area, XFATag::field};
                // There are only four texts, so new nodes are named n0 to n3 and siblings often
                // share a name. Their SOM expressions then need an index to tell them apart.
                const xqString text(std::to_string(random() % 4));
                switch (random() % 8) {
                // Two of the eight cases add nodes and only half of another removes them, so the
                // trees tend to grow.
                case 0:
                case 1:
                    return node->appendChild(
                        *node->getModel()->createNode(tags[random() % 3], "n"_xq.append(text)));
                case 2:
                    return isTop ? void() : other->appendChild(*node);
                case 3:
                    return isTop ? void() : other->getParent()->insertChild(*node, *other);
                case 4:
                    return isTop || random() % 2 ? void() : node->remove();
                case 5:
                    return other->appendChild(*node->clone(XFADepth::deep));
                case 6:
                    return node->setText(text, XFATag::w);
                default:
                    // Not every container has a border, so this step may do nothing. The edge is
                    // one of four, 0 to 3.
                    if (XFANodeImpl* border = node->getElement(XFATag::border))
                        border->getElement(XFATag::edge, random() % 4)
                            ->setText(text, XFATag::thickness);
                }
            });
            if (error) {
                ASSERT_EQ(documents[0].save() + documents[1].save(), before)
                    << seed << " " << error;
            }
        }
        for (const Document& document : documents) {
            // The saved text must load without errors and give an equal tree.
            const Document loaded(document.save());
            EXPECT_THAT(loaded.errors(), IsEmpty());
            ASSERT_TRUE(CompareXFANodes(&document.model(), &loaded.model())) << document.save();
            std::vector<XFANode> containers;
            collectContainers(document.model(), containers);
            // Each container must be found again by its own SOM expression, as the same node and
            // not just one that looks equal.
            for (const XFANode& node : containers)
                ASSERT_EQ(document.xfa->resolveNode(node->getSOMExpression()).get(), node.get())
                    << node->getSOMExpression().view() << "\n"
                    << document.save();
        }
    }
}

TEST_F(XFAStorage, LogsWhatItCannotTakeAndGoesOn)
{
    const Document document(
        xdpOf("<subform name='s' colour='red'><nonsense/><edge/><border/><border/><field name='f'/>"
              "</subform>"));
    // The errors come in document order: the attribute "colour", the element "nonsense", the edge
    // directly in a subform, and the second border. The first border is accepted.
    EXPECT_THAT(document.errors(),
        ElementsAre(XFAError::unknownAttribute, XFAError::unknownElement, XFAError::cannotContain,
            XFAError::cannotContain));
    EXPECT_EQ(document["s.f"].getTag(), XFATag::field);
    // What could not become a node is still in the XML and is saved with it.
    EXPECT_THAT(document.save(), HasSubstr("<nonsense"));
}

TEST_F(XFAStorage, RefusesTreesThatAreTooDeep)
{
    std::string content;
    // Wraps from the inside out, which gives 2000 subforms within each other. A single error is
    // expected, not one for each level.
    for (int i = 0; i < 2000; ++i)
        content = "<subform>" + content + "</subform>";
    EXPECT_THAT(Document(xdpOf(content)).errors(), ElementsAre(XFAError::cannotBePlaced));
}

TEST_F(XFAStorage, BadXMLLeavesTheNodeAsItWas)
{
    const Document document(sample);
    const std::string before = document.save();
    // The end tag doesn't match the open field. Replacing must not drop the old nodes before the
    // new text has proved to be readable.
    xqFixedMemoryStreamFile bad("<subform><field></subform>");
    EXPECT_NE(errorOf([&] { document["form"].loadXML(bad, true, XFALoadMode::replaceNodes); }), 0);
    EXPECT_EQ(document.save(), before);
}

TEST_F(XFAStorage, WritesChosenPacketsWithEscapedRootAttributes)
{
    const Document document(sample);
    // Written without escaping, this text would end the attribute and start an element in the
    // root.
    document.xfa->setText("\"><x y=\"", XFATag::uuid);
    const XFANode packets[] = {&document["xfa.mine"]};
    xqMemoryStreamFile stream;
    XFAXMLStorage().saveXDP({}, stream, packets);

    const Document loaded(stream.getData());
    EXPECT_EQ(loaded.xfa->getText(XFATag::uuid).view(), "\"><x y=\"");
    // Only the packet that was asked for is written; the template stays out.
    ASSERT_EQ(loaded.xfa->getChildCount(), 1u);
    EXPECT_TRUE(CompareXFANodes(packets[0].get(), loaded.xfa->getFirstChild()));
}

TEST_F(XFAStorage, ARaisedVersionRemembersTheOriginal)
{
    const Document document(std::string("<template xmlns='") + XFANamespace::templateBase
        + "2.1/'><subform name='s'><field name='f'/></subform></template>");
    // Setting colSpan raises the version of the template from 21 to 24. The saved file has to
    // carry both numbers, since the loaded document knows nothing else of its past.
    document["s.f"].setText("2", XFATag::colSpan);
    const Document loaded(document.save());
    EXPECT_EQ(loaded.model().getVersion(), 24u);
    EXPECT_EQ(loaded.model().getOriginalVersion(), 21u);
}

TEST_F(XFAStorage, NodesOutliveTheirModel)
{
    // Three ways to be held from outside: a node still in the tree, a clone that was never put
    // into one, and a node that was removed. Once the document is gone, all three are without a
    // model.
    XFANode nodes[3];
    {
        const Document document(sample);
        nodes[0] = &document["form.a"];
        nodes[1] = document["form.b"].clone(XFADepth::deep);
        nodes[2] = &document["form.b"];
        nodes[2]->remove();
    }
    for (const XFANode& node : nodes) {
        EXPECT_EQ(node->getModel(), nullptr);
        EXPECT_EQ(errorOf([&] { node->requireModel(); }), EngineError::internal);
    }
}

TEST_F(XFAStorage, AFileIsReplacedWholeOrNotAtAll)
{
    const pellumo::Workbench bench;
    bench.write("form.xdp", "old");
    XFAXMLStorage storage(xqFileId((bench.folder / "form.xdp").c_str()));
    const Document document(sample);
    // The bad option is refused before the file is touched.
    EXPECT_EQ(errorOf([&] { storage.saveFile(*document.xfa, "format='odd'"); }),
        XFAError::invalidOptionValue);
    EXPECT_EQ(bench.read("form.xdp"), "old");

    storage.saveFile(*document.xfa);
    // A single entry in the folder means that saving left no temporary file beside the form.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(bench.folder), {}), 1);
    const Document loaded("<xfa/>");
    ASSERT_TRUE(storage.loadFile(*loaded.xfa));
    EXPECT_TRUE(CompareXFANodes(&document.model(), &loaded.model()));
}

TEST_F(XFAStorage, AVisitorChangesPacketsBeforeTheyAreModels)
{
    const Document document("<xfa/>");
    std::vector<XFAPacket> packets;
    const auto visit = [&](const XFAPacket& packet) {
        packets.push_back(packet);
        if (packet->getName() == "mine"_xa) {
            packet->setContent("new");
            packet->setAttributeText("2", "l");
            packet->removeAttribute("k");
        }
    };
    xqFixedMemoryStreamFile single("<mine/>");
    // The root "mine" is neither "xdp" nor "xfa", so there are no packets to visit and the load
    // reports false. The count below would otherwise be three.
    EXPECT_FALSE(XFAXMLStorage().loadPackets(*document.xfa, single, visit, true));
    xqFixedMemoryStreamFile stream(sample);
    ASSERT_TRUE(XFAXMLStorage().loadPackets(*document.xfa, stream, visit, true));
    // One is the template, the other "mine". The visitor gets the template as a packet too, before
    // its model exists.
    EXPECT_EQ(packets.size(), 2u);
    EXPECT_THAT(document.save(), HasSubstr(R"(<mine xmlns="urn:mine" l="2">new</mine>)"));

    // The template's element had a packet node first and a model later. Letting go of the old
    // packet must not cut the link from the element to the model.
    packets.clear();
    EXPECT_EQ(XFANodeImpl::ofXMLNode(document.model().getXMLNode()), &document.model());
}

TEST_F(XFAStorage, SignaturesAndEncryptedDataGetANodeForEachElement)
{
    const Document document(xdpOf("",
        "<Signature xmlns='http://www.w3.org/2000/09/xmldsig#' Id='s'><A><B>t</B></A></Signature>"
        "<EncryptedData xmlns='http://www.w3.org/2001/04/xmlenc#'><C/></EncryptedData>"
        "<Signature/>"));
    EXPECT_EQ(document["xfa.Signature.A.B"].getScriptProperty("value")->getString(), "t");
    // The Id is found only because CreatePacketNode declares and registers the id attributes.
    EXPECT_TRUE(document.xfa->getXMLDocument()->getElementById("s"_xa));
    EXPECT_EQ(document.xfa->getChildAt(2)->getFirstChild()->getTag(), XFATag::EncryptedData);
    // Without the namespace of XML signatures, an element named Signature is an ordinary packet.
    EXPECT_EQ(document.xfa->getChildAt(3)->getTag(), XFATag::packet);
}

TEST_F(XFAStorage, ListsSelectPackets)
{
    // The columns are the list, the loose and the strict answer for "pdf". Words may be quoted and
    // are compared whole, so "pdfs" doesn't select it; "-config" does, but only loosely.
    const std::tuple<const char*, bool, bool> cases[] = {{"", false, false}, {"*", true, false},
        {"config \"pdf\"", true, true}, {"pdfs", false, false}, {"-pdf", false, false},
        {"-config", true, false}, {"-*", false, false}};
    for (const auto& [list, loosely, strictly] : cases) {
        EXPECT_EQ(IsPacketSelected("pdf"_xa, list, false), loosely) << list;
        EXPECT_EQ(IsPacketSelected("pdf"_xa, list, true), strictly) << list;
    }
}
