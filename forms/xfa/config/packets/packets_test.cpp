/*
 * Loads, saves and creates the small packets and checks what they share. The tests cover a round
 * trip that must not alter the XML, the completeness of the sample file, the getters, the
 * namespaces beside templates of several versions, and the errors that loading logs. Files are
 * compared in canonical form, since two texts may differ and still be the same XML.
 */
#include "forms/engine/fonts/testing.h"
#include "forms/xfa/config/testing.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <filesystem>
#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

std::string canonical(const std::string& xml)
{
    const std::string file = testing::TempDir() + "packets" + std::to_string(getpid());
    // The stream is a temporary, so the file is closed at the end of this statement and complete
    // before xmllint reads it.
    std::ofstream(file) << xml;
    // Exclusive canonical form evens out the order of attributes, the quotes and unused namespace
    // declarations; blanks between elements are dropped too.
    const std::string text = outputOf("xmllint --noblanks --exc-c14n " + file);
    std::filesystem::remove(file);
    // What stands before the root is cut off. A text without an xdp root makes substr throw, which
    // fails the test.
    return text.substr(text.find("<xdp:xdp"));
}

void collectTags(XFANodeImpl& node, std::set<XFATag>& tags)
{
    tags.insert(node.getTag());
    for (XFANodeImpl* child : node.children())
        collectTags(*child, tags);
}

}

TEST(SmallPackets, ReadingEverythingChangesNothingThatIsSaved)
{
    for (const std::string& file : {everyElement(), shippedDevice()}) {
        const Packets document;
        document.load(file);
        // Getters may have to supply defaults, and this shows that doing so neither marks the
        // document as modified nor adds anything to what is saved.
        for (XFAModelImpl* model : document.xfa->getChildModels())
            readAllValues(*model);
        EXPECT_EQ(document.errors(), Ids{});
        EXPECT_FALSE(document.xfa->isModified());
        EXPECT_EQ(canonical(document.save()), canonical(file));
    }
}

TEST(SmallPackets, TheSampleHasEveryElementThatCanStandSomewhere)
{
    const Packets document;
    document.load(everyElement());
    ASSERT_EQ(document.xfa->getChildCount(), 5u);
    using enum XFATag;
    for (XFAModelImpl* model : document.xfa->getChildModels()) {
        std::set<XFATag> loaded;
        collectTags(*model, loaded);
        // These may stand in a packet but are not expected to leave a node of their own. The two
        // passwords, for example, are taken out when the configuration is loaded.
        std::set withoutNodes{userPassword, masterPassword, initVar, CR, ESC, FF, LF};
        // Each child that the schema allows below a loaded element must be loaded somewhere in the
        // same packet. A new element in a schema therefore fails here until the sample has it.
        for (const XFATag tag : loaded)
            for (const XFAChildRelnInfo& child : model->getSchema()->getNodeSchema(tag).children())
                EXPECT_TRUE(loaded.contains(child.tag) || withoutNodes.contains(child.tag))
                    << GetXFATagAtom(child.tag).view();
    }
}

TEST(SmallPackets, GettersMakeOneEmptyPacketEach)
{
    const auto xfa = makeRef<XFAAppModelImpl>();
    const auto getAll = [&](XFACreate create) {
        // The items of a braced list are evaluated from left to right, which fixes the order in
        // which the packets are made and thus the comparison with getChildModels().
        return std::vector<XFAModelImpl*>{GetXFALocaleSetModel(*xfa, create),
            GetXFAConnectionSetModel(*xfa, create), GetXFASourceSetModel(*xfa, create),
            GetXDCModel(*xfa, create)};
    };
    EXPECT_THAT(getAll(XFACreate::no), testing::Each(nullptr));
    const auto made = getAll(XFACreate::yes);
    // Asking again must find the same four objects and not make others.
    EXPECT_EQ(getAll(XFACreate::yes), made);
    EXPECT_EQ(xfa->getChildModels(), made);
    EXPECT_EQ(xfa->getXMLNode()->getLength(), 4u);
    EXPECT_EQ(xfa->resolveNode("$sourceSet").get(), made[2]);
}

TEST(SmallPackets, NamespacesFollowTheTemplate)
{
    const std::string packets = packetOf<XFAConfigurationModelImpl>("", "2.7")
        + packetOf<XFALocaleSetModelImpl>("", "2.6")
        + packetOf<XFAConnectionSetModelImpl>("", "2.6") + packetOf<XFASourceSetModelImpl>("")
        + packetOf<XDCModelImpl>("");
    // The versions stand in the order of the packets above. In the first row there is no template,
    // and the connection set, written as 2.6, still reports 2.4. Beside a template of 2.4 the
    // source set goes down to 1.0.
    for (const auto& [ofTemplate, expected] : {std::pair{"", "2.6/2.6/2.4/2.8/1.0/"},
             {"2.4", "1.0/2.1/2.1/1.0/1.0/"}, {"2.7", "2.6/2.7/2.4/2.4/1.0/"},
             {"2.9", "2.9/2.7/2.8/2.8/1.0/"}, {"3.3", "3.0/2.7/2.8/2.8/1.0/"}}) {
        const Packets document(packets, makeRef<Factory>());
        // The models are taken before the template is loaded, so it isn't among them, and the same
        // objects must answer with new namespaces afterwards.
        const auto models = document.xfa->getChildModels();
        if (*ofTemplate)
            document.load(std::string("<template xmlns='") + XFANamespace::templateBase + ofTemplate
                + "/'/>");
        std::string versions;
        for (XFAModelImpl* model : models)
            versions += model->getNS().view().substr(model->getBaseNS().view().size());
        EXPECT_EQ(versions, expected) << ofTemplate;
    }
}

TEST(SmallPackets, SetsLogWhatIsWrongAndGoOn)
{
    const Packets document(
        packetOf<XFAConnectionSetModelImpl>("<odd/><uri/><xmlConnection odd='1' name='c'/>", "2.9")
        + packetOf<XFASourceSetModelImpl>("<source name='s' db='odd'/>"));
    // In the order of the text: the version, an element that nobody knows, one that is known but
    // can't stand there, the attribute and the value of db.
    EXPECT_EQ(document.errors(),
        (Ids{XFAError::packetTooNew, XFAError::unknownElement, XFAError::cannotContain,
            XFAError::unknownAttribute, XFAError::invalidValue}));
    // The connection behind the two wrong elements is loaded nevertheless, and db falls back to
    // its default.
    EXPECT_EQ(document["c"].getTag(), XFATag::xmlConnection);
    EXPECT_EQ(document["$sourceSet.s"].getText(XFATag::db), "ado");
}
