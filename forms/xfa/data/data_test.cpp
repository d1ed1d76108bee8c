/*
 * Checks how XML becomes data nodes, how these are edited, replaced and compared, and how they are
 * saved again. Most checks compare outlines, a short notation in which a(…) is a group, a=x a
 * value, @k=1 an attribute and =x a piece of text without a name. Saved text is often loaded into
 * a second document, whose outline must equal the first. Where an outside opinion is wanted, the
 * fixture runs xmllint on the same XML.
 */
#include "forms/xfa/data/testing.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>
#include <random>

using namespace XFATesting;
using testing::HasSubstr;
using testing::Not;

namespace {

struct XFAData : pellumo::HostTest {
    pellumo::Workbench bench;

    // Each call overwrites in.xml, so the file holds the XML of the latest call only. A command
    // that fails is reported with its errors and the XML, but the test goes on with whatever
    // output there was.
    std::string outputFor(const std::string& command, const std::string& xml) const
    {
        bench.write("in.xml", xml);
        const auto outcome = bench.run(command + " in.xml");
        EXPECT_TRUE(outcome.succeeded) << outcome.errors << xml;
        return outcome.output;
    }
};

const std::string ofData = std::string(" xmlns:xfa='") + XFANamespace::data + "' ";
const std::string ofInstances = " xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' ";
const std::string xhtml = "<p xmlns='http://www.w3.org/1999/xhtml'>a <b>b</b></p>";

// Parents come before their children. The list holds references of its own, so that a node stays
// alive while a test removes it from the tree.
void collect(XFANodeImpl& node, std::vector<XFANode>& all)
{
    for (XFANodeImpl* child : node.children()) {
        all.emplace_back(child);
        collect(*child, all);
    }
}

}

TEST_F(XFAData, TellsGroupsFromValues)
{
    // An element becomes a group when it has child elements, even if these are empty, and a value
    // otherwise. Text beside elements turns it into a value with nameless pieces, as in a=(=x
    // b=(c=y) =z). White space counts as text only where it is the whole content, as in c.
    const std::pair<std::string, const char*> cases[] = {
        {"<r> <a> <b/> </a> <c> </c></r>", "r(a(b=) c= )"},
        {"<r k='1' xml:lang='en'><a u='m'>2</a></r>", "r(@k=1 a=2(@u=m))"},
        {"<r><a>x<b><c>y</c></b>z</a></r>", "r(a=(=x b=(c=y) =z))"},
        {"<r><!-- c --><a><!-- c -->x<?p?></a></r>", "r(a=x)"},
        {"<r" + ofData + "><g xfa:dataNode='dataGroup'/><v xfa:dataNode='dataValue'><w/></v></r>",
            "r(g() v=(w=))"},
        {"<r" + ofData + "><t xfa:dataNode='dataGroup'>" + xhtml + "</t></r>", "r(t=a b)"},
        {"<r><e:script xmlns:e='http://www.xfa.org/schema/xfa-events/1.0'>1</e:script><a/></r>",
            "r(a=)"},
        {"<r><Signature xmlns='http://www.w3.org/2000/09/xmldsig#'><x/></Signature></r>",
            "r(Signature(x()))"},
    };
    for (const auto& [xml, expected] : cases) {
        EXPECT_EQ(Data(xml).outline(), std::string("data(") + expected + ")");
        // The same XML inside a datasets packet must give the same nodes as the bare file.
        EXPECT_EQ(Data(datasetsOf(xml)).outline(), std::string("data(") + expected + ")");
    }
}

TEST_F(XFAData, WhatIsAddedStandsInTheNamespaceOfItsPlace)
{
    // The second string ends with the closing tag of the root, so both strings together are the
    // whole expected element. No namespace declaration may show up on what is added, since the
    // parent's is in force; in the last case the neighbour in urn:b has no influence.
    const std::pair<std::string, const char*> cases[] = {
        {"<r><a/>", "<g><n/></g></r>"},
        {"<r xmlns=\"urn:a\"><a/>", "<g><n/></g></r>"},
        {"<p:r xmlns:p=\"urn:a\"><a/>", "<g><n/></g></p:r>"},
        {"<p:r xmlns:p=\"urn:a\"><b xmlns=\"urn:b\"/><p:a/>", "<p:g><p:n/></p:g></p:r>"},
    };
    for (const auto& [before, added] : cases) {
        const Data data(datasetsOf(before + (before.starts_with("<r") ? "</r>" : "</p:r>")));
        const XFANode group
            = data.model().createNode(XFATag::dataGroup, &data.at("$record"), "g"_xa, ""_xa, false);
        data.model().createNode(XFATag::dataValue, group.get(), "n"_xa, ""_xa, false);
        EXPECT_EQ(xmlOf(data.at("$record")), before + added);
        EXPECT_TRUE(data.at("$record.g.n").getParent());
    }
}

TEST_F(XFAData, AForeignFileIsReadAndSavedUnchanged)
{
    // One of fontconfig's, without the reference to its grammar.
    const std::string xml = bench.run("xmllint --dropdtd /etc/fonts/fonts.conf").output;
    const Data data(xml);
    // The expression counts from 0 and XPath from 1, so match[1] and match[2] mean the same
    // element. The line break is added because xmllint ends its output with one.
    EXPECT_EQ(std::string(data.value("$record.match[1].test.string").getValue().view()) + "\n",
        outputFor("xmllint --xpath 'string(/*/match[2]/test/string)'", xml));
    EXPECT_EQ(data.at("$record.match").getAll(XFABy::name)->getLength(),
        std::stoul(outputFor("xmllint --xpath 'count(/*/match)'", xml)));

    readAllValues(data.model());
    // Reading may create defaults on the way, but must not count as a change of the data.
    EXPECT_FALSE(data.at("$record").isModified());
    // Canonical XML evens out quotes and the order of attributes, and --noblanks drops the
    // indentation. What stands before the root element is cut off, so only the element itself is
    // compared.
    const auto canonical = [&](const std::string& text) {
        const std::string all = outputFor("xmllint --noblanks --c14n", text);
        return all.substr(all.find("<fontconfig"));
    };
    EXPECT_EQ(canonical(data.saveDocument()), canonical(xml));
    EXPECT_EQ(Data(data.savePacket()).outline(), data.outline());
    // Asked a second time, because writing the packet in between must leave the document as it
    // was.
    EXPECT_EQ(canonical(data.saveDocument()), canonical(xml));
}

TEST_F(XFAData, EditsAreSavedInEveryForm)
{
    // The seed alone determines a run, so a failure can be repeated. Odd seeds start from a bare
    // file, even ones from a datasets packet.
    for (unsigned seed = 0; seed < 30; ++seed) {
        std::mt19937 random(seed);
        const std::string xml = "<r k='1'><a>1</a><g><b>2</b></g></r>";
        const Data data(seed % 2 ? xml : datasetsOf(xml));
        for (int step = 0; step < 60; ++step) {
            // Listed anew for each step, since the step before may have added, moved or removed
            // nodes. The first entry is the data root, which is neither moved nor removed.
            std::vector<XFANode> all{data.model().getDataRoot()};
            collect(*all.front(), all);
            const XFANode node = all[random() % all.size()];
            const XFANode other = all[random() % all.size()];
            auto* value = castObject<XFADataValueImpl>(node.get());
            // Only nodes with an element of their own are moved or copied; this leaves out
            // attributes and pieces of text.
            const bool isMovable = node != all.front() && node->getXMLElement();
            const bool isGroup = other->getTag() == XFATag::dataGroup;
            const xqString text("n" + std::to_string(random() % 3));
            // Some random edits are impossible, such as moving a group into itself. Their errors
            // are ignored, but the tree they leave behind must still be saved properly.
            errorOf([&] {
                // Two of the seven choices add a child, while removal needs a second draw to
                // succeed, so that the tree tends to grow. A choice whose condition fails does
                // nothing in this step.
                if (const auto choice = random() % 7; choice < 2 && isGroup)
                    other->createChildByName(random() % 2, InternAtom(text));
                else if (choice == 2 && value)
                    value->setValue(text);
                else if (choice == 3 && isMovable && isGroup)
                    other->appendChild(*node);
                else if (choice == 4 && isMovable && isGroup)
                    node->clone(other.get(), XFADepth::deep);
                else if (choice == 5 && node != all.front() && random() % 2)
                    node->remove();
                else if (choice == 6 && isMovable && other != all.front() && other->getXMLElement())
                    other->getParent()->insertChild(*node, *other);
            });
        }
        // Taken once, before anything is saved. All forms are compared with it, so a save that
        // altered the nodes would show up in the next one.
        const std::string expected = data.outline();
        ASSERT_EQ(Data(data.savePacket()).outline(), expected) << data.savePacket();
        for (const auto format :
            {XFADataModelImpl::SaveFormat::package, XFADataModelImpl::SaveFormat::datasets}) {
            data.model().setSaveFormat(format);
            const Data loaded(data.saveDocument());
            ASSERT_EQ(loaded.outline(), expected) << data.saveDocument();
            // The format is recognised from the saved text, so a loaded file would be saved again
            // in the form it came in.
            EXPECT_EQ(loaded.model().getSaveFormat(), format);
            EXPECT_EQ(loaded.window().isDefined(), data.window().isDefined());
            ASSERT_EQ(Data(data.savePacket()).outline(), expected) << data.savePacket();
        }
    }
}

TEST_F(XFAData, ABareFileKeepsItsIgnoredWrappersInAPacket)
{
    const Data data("<w><r><a>1</a></r><r><a>2</a></r></w>",
        {{"transform", "ref='w' presence='ignore'"}, {"record", "r"}});
    // The ignored w has no node and its two records stand directly below the data, yet the packet
    // must still contain the element.
    EXPECT_EQ(data.outline(), "data(r(a=1) r(a=2))");
    EXPECT_THAT(data.savePacket(), HasSubstr("<xfa:data><w><r><a>1</a></r><r>"));
    // The copy is appended to the data node but has to land inside w, behind the last record. The
    // window still stands on the first of now three records, which leaves two after it.
    data.at("$data").appendChild(*data.at("$record").clone(XFADepth::deep));
    EXPECT_EQ(data.window().getRecordsAfter(), 2u);
    EXPECT_THAT(data.saveDocument(), HasSubstr("<a>2</a></r><r><a>1</a></r></w></xfa:data>"));
}

TEST_F(XFAData, ValuesAreWrittenWhereTheyStand)
{
    const Data data("<r" + ofInstances + "id='7'><a>12</a><n xsi:nil='true'/><t>" + xhtml
        + "</t><d>31.12.2026</d></r>");
    EXPECT_TRUE(data.value("$record.n").isNull());
    EXPECT_THAT(data.saveDocument(), HasSubstr("xsi:nil=\"true\""));
    // A new value also takes away the xsi:nil mark, which would contradict the content.
    data.value("$record.n").setScriptProperty("value", "5");
    EXPECT_THAT(data.saveDocument(), HasSubstr("<n>5</n>"));

    XFADataValueImpl& a = data.value("$record.a");
    // The text 12 was the value's own. Once a child joins it, the text becomes a nameless piece
    // beside b, and the value reads as both joined: 12 and 3 give 123. Setting a value then
    // replaces all the pieces.
    const XFANode b = data.model().createNode(XFATag::dataValue, &a, "b"_xa, ""_xa, false);
    castObject<XFADataValueImpl>(b.get())->setValue("3");
    EXPECT_EQ(outline(a), "a=(=12 b=3)");
    EXPECT_EQ(a.getValue().view(), "123");
    a.setValue("4");
    EXPECT_EQ(outline(a), "a=4");

    EXPECT_EQ(data.value("$record.t").getContentType().view(), "text/html");
    data.value("$record.t").setValue("plain");
    EXPECT_THAT(data.saveDocument(), HasSubstr("<t>plain</t>"));

    XFADataValueImpl& date = data.value("$record.d");
    // With the picture, 31.12.2026 in the file is read as 2026-12-31, and the value set in that
    // form is written back through the picture. A second picture for the same value is an error.
    date.setPicture("date{DD.MM.YYYY}", std::nullopt, false);
    EXPECT_EQ(date.getValue().view(), "2026-12-31");
    date.setValue("2027-01-02");
    EXPECT_THAT(data.saveDocument(), HasSubstr("<d>02.01.2027</d>"));
    EXPECT_EQ(
        errorOf([&] { date.setPicture("9", std::nullopt, false); }), XFAError::secondPictureClause);

    // This turns the attribute id into an element and the element a into an attribute. The saved
    // root therefore has a in its start tag, directly before n, and id as its last child.
    data.value("$record.id").setContains("data");
    a.setContains("metaData");
    EXPECT_THAT(data.saveDocument(), HasSubstr(" a=\"4\"><n>"));
    EXPECT_THAT(data.saveDocument(), HasSubstr("<id>7</id></r>"));
}

TEST_F(XFAData, AnElementKeepsOneAttributeOfAName)
{
    const Data data("<r a='1' b='2'><v a='3'/></r>");
    // The name is already taken by the first attribute, which gives way: the value 2 of the
    // renamed one remains. Copying it to v replaces the 3 there in the same manner.
    data.at("$record.b").setName("a"_xa);
    EXPECT_EQ(Data(data.saveDocument()).outline(), "data(r(@a=2 v=(@a=3)))");
    data.at("$record.a").clone(&data.at("$record.v"), XFADepth::deep);
    EXPECT_EQ(data.outline(), "data(r(@a=2 v=(@a=2)))");
}

TEST_F(XFAData, XMLIsLoadedIntoNodes)
{
    const Data data("<r k='1'><a>old</a></r>");
    const auto load
        = [&](const char* where, const std::string& xml, bool ignoresRoot, bool replaces) {
              const XFAScriptValue arguments[] = {xqString(xml), ignoresRoot, replaces};
              data.at(where).callScriptMethod("loadXML", arguments);
          };
    // With its root ignored, x itself is not added, but its attributes and children go to the
    // record, so k changes from 1 to 2. The next call replaces the content of a by the formatted
    // text.
    load("$record", "<x k='2' l='3'><b>4</b></x>", true, false);
    load("$record.a", xhtml, false, true);
    EXPECT_EQ(data.value("$record.a").getValue().view(), "a b");
    EXPECT_EQ(data.value("$record.k").getValue().view(), "2");
    load("$data", "<s><c/></s>", false, true);
    EXPECT_EQ(Data(data.saveDocument()).outline(), "data(s(c=))");
    EXPECT_EQ(data.at("$record").getName(), "s"_xa);
}

TEST_F(XFAData, AnImportReplacesTheDataUnlessItFails)
{
    const Data data(xdpOf("", datasetsOf("<r><a>1</a></r><r><a>2</a></r>")));
    // Records are counted from 0, so this is the second one. That it is still current after the
    // failed import shows in the value 2 further down.
    data.window().gotoRecord(1);
    std::string deep = "<s/>";
    // The loop wraps the innermost element 600 times, which is deeper than an import accepts. The
    // error must come before the old data is touched.
    for (int i = 0; i < 600; ++i)
        deep = "<s>" + deep + "</s>";
    const std::string before = data.saveDocument();
    EXPECT_EQ(errorOf([&] { data.import(deep); }), XFAError::cannotBePlaced);
    EXPECT_EQ(data.saveDocument(), before);
    EXPECT_EQ(data.value("$record.a").getValue().view(), "2");

    data.import("<s><b>3</b></s>");
    EXPECT_EQ(data.value("$record.b").getValue().view(), "3");
    // An empty c would be a value by itself. The second argument shows c with a child, which makes
    // it a group, and the saved document must carry that along.
    data.import(datasetsOf("<t><c/></t>", "<t><c><d/></c></t>"));
    EXPECT_EQ(data.outline(), "data(t(c()))");
    EXPECT_EQ(outline(Data(data.saveDocument()).model()), outline(data.model()));
}

TEST_F(XFAData, WhatReplacesTheDataIsSavedAndHasRecords)
{
    const std::string old = "<all><r><a>old</a></r></all>";
    const std::string fresh = "<r><a>new</a></r>";
    // Saving in the package format is used here to obtain input of that form from plain XML.
    const auto packageOf = [](const std::string& xml) {
        const Data data(xml);
        data.model().setSaveFormat(XFADataModelImpl::SaveFormat::package);
        return data.saveDocument();
    };
    // The record is read through $record as well as by the outline, since the window could still
    // point to the old data while the tree is already new.
    const auto check = [](const Data& data) {
        EXPECT_EQ(data.outline(), "data(r(a=new))");
        EXPECT_EQ(data.value("$record.a").getValue().view(), "new");
        EXPECT_EQ(Data(data.saveDocument()).outline(), data.outline());
    };
    // Both ways of loading are combined with the three forms of the old file, and each pair goes
    // through an import, an import after clearing, and loadXML.
    for (const char* options : {"", "incrementalLoad='forwardOnly'"})
        for (const std::string& xml : {old, datasetsOf(old), packageOf(old)}) {
            SCOPED_TRACE(options + xml);
            const Data imported(xml, {{"record", "r"}}, options);
            imported.import(packageOf(fresh));
            check(imported);

            const Data cleared(xml, {{"record", "r"}}, options);
            cleared.model().clearData();
            cleared.import(fresh);
            check(cleared);

            // The packet is loaded into the datasets node with its own root ignored; the bare file
            // is loaded into the data node with its root kept.
            for (const bool isPacket : {false, true}) {
                const Data loaded(xml, {{"record", "r"}}, options);
                const XFAScriptValue arguments[]
                    = {xqString(isPacket ? datasetsOf(fresh) : fresh), isPacket, true};
                loaded.at(isPacket ? "xfa.datasets" : "$data")
                    .callScriptMethod("loadXML", arguments);
                check(loaded);
            }
        }

    const Data emptied(old);
    emptied.at("$record").remove();
    EXPECT_EQ(Data(emptied.saveDocument()).outline(), "data()");
}

TEST_F(XFAData, WrappersThatAreNoDataHaveALimitOfDepthToo)
{
    // The prefix xml needs no declaration. These wrappers give no nodes, so a limit that counted
    // nodes alone would not notice the 600 levels.
    std::string deep = "<a/>";
    for (int i = 0; i < 600; ++i)
        deep = "<xml:w>" + deep + "</xml:w>";
    EXPECT_EQ(errorOf([&] { Data{datasetsOf(deep)}; }), XFAError::cannotBePlaced);
}

TEST_F(XFAData, OnlyALocalFileReadsLocalFiles)
{
    bench.write("secret.txt", "secret");
    // One reference is an absolute path, one is relative and one names a device that has no end.
    const std::string xml = "<r" + ofData + "><a xfa:contentType='text/plain' xfa:href='"
        + (bench.folder / "secret.txt").string()
        + "'/><b xfa:href='secret.txt'/><c xfa:href='/dev/zero'/></r>";
    // Data that comes from a string has no place of its own in the file system, and all three stay
    // empty.
    EXPECT_EQ(Data(xml).outline(), "data(r(a= b= c=))");

    bench.write("data.xml", xml);
    const Data data("<none/>");
    // The file now stands in the same folder as secret.txt. As text/plain the content is taken as
    // it is, without a content type it appears in base64, and the device still gives nothing.
    XFAXMLStorage(xqFileId((bench.folder / "data.xml").c_str())).loadFile(*data.xfa);
    EXPECT_EQ(data.outline(), "data(r(a=secret b=c2VjcmV0 c=))");
    // Content that was fetched is not copied into the saved document; only a value set afterwards
    // is written.
    EXPECT_THAT(data.saveDocument(), Not(HasSubstr("c2VjcmV0")));
    data.value("$record.b").setValue("bmV3");
    EXPECT_THAT(data.saveDocument(), HasSubstr("bmV3"));
}

TEST_F(XFAData, DifferencesAreExact)
{
    struct Listener : CompareListener {
        std::string heard;
        void propertyDiffers(XFANodeImpl*, const xqString&, const xqString&, std::uint32_t) override
        {
        }
        void valueDiffers(XFANodeImpl*, const xqString&, std::uint32_t) override { }
        void nodeUnmatched(XFANodeImpl*, XFANodeImpl&, std::uint32_t) override { }
        void dataDifference(const DataSide& first, const DataSide& second, const xqString& text,
            std::uint32_t) override
        {
            // A minus before the bar means that this side has no node. So the n that differs gives
            // "|" alone, while m, which only the first document has, gives "-|".
            heard
                += std::string(text.view()) + (first.node ? "" : "-") + (second.node ? "|" : "-|");
        }
    } listener;
    const Data data("<r a='1' b='2'><n>Bob</n><m/></r>");
    // Neither the order of attributes nor an unused namespace declaration makes a difference.
    EXPECT_TRUE(CompareXFANodes(
        &data.at("$data"), &Data("<r xmlns:p='urn:p' b='2' a='1'><n>Bob</n><m/></r>").at("$data")));
    EXPECT_FALSE(CompareXFANodes(
        &data.at("$data"), &Data("<r a='1' b='2'><n>BOB</n></r>").at("$data"), &listener));
    EXPECT_EQ(listener.heard, "<n>Bob</n>|<m/>-|");
}

TEST_F(XFAData, OptionsAreChecked)
{
    // Each case is an option, its value and the expected error, where 0 means that the document
    // loads. The start nodes fail for different reasons: malformed syntax, a root not named q, a
    // third g where there are two, and a value where a group is needed.
    const std::tuple<const char*, const char*, std::uint16_t> cases[] = {
        {"datasets_record", "2", 0},
        {"template_record", "2", XFAError::invalidOptionPrefix},
        {"data_nonsense", "2", XFAError::unknownOption},
        {"window", "1,2,3", XFAError::invalidOptionValue},
        {"window", "-1", XFAError::invalidOptionValue},
        {"range", "-3", XFAError::malformedOptions},
        {"transform", "ref='a", XFAError::malformedOptions},
        {"startNode", "r.g", XFAError::invalidOptionValue},
        {"startNode", "xfasom(r.g[x])", XFAError::malformedExpression},
        {"startNode", "xfasom(q.g)", XFAError::startNodeMissing},
        {"startNode", "xfasom(r.g[2])", XFAError::startNodeMissing},
        {"startNode", "xfasom(r.g.a)", XFAError::dataBeginsWithText},
    };
    const std::string xml = "<r><g><a>1</a></g><g k='1'><x:b xmlns:x='urn:x'><c/></x:b></g></r>";
    for (const auto& [name, value, error] : cases)
        EXPECT_EQ(errorOf([&] { Data(xml, {{name, value}}); }), error) << value;
    // The second g becomes the start. Its attribute k is ignored, and x:b is left out for its
    // namespace, but the child c moves up into g.
    EXPECT_EQ(
        Data(xml,
            {{"startNode", "xfasom(r.g[1])"}, {"attributes", "ignore"}, {"excludeNS", "a urn:x"}})
            .outline(),
        "data(g(c=))");
}

TEST_F(XFAData, AModelIsMadeOnDemandAndTakesItsShortcutsAlong)
{
    const XFAAppModel xfa = makeRef<XFAAppModelImpl>();
    EXPECT_EQ(GetXFADataModel(*xfa), nullptr);
    const XFADataModel model = GetXFADataModel(*xfa, XFADataModelCreation::inOwnDocument);
    EXPECT_FALSE(model->getDataWindow().isDefined());
    // Assigning to a[1] in an empty model must also create r and the a before it, which stays
    // empty.
    xfa->assignNode("$data.r.a[1]", "x", XFAAssignMode::assign);
    EXPECT_EQ(outline(*castObject<XFANodeImpl>(xfa->resolveNode("$record").get())), "r(a= a=x)");
    model->remove();
    EXPECT_EQ(xfa->getPseudoModel("$record"_xa), nullptr);
}
