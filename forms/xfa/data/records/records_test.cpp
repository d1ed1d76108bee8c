/*
 * Loads small generated documents and checks which groups become records, how the current one
 * moves and what is left of those already passed. Forward-only loads are compared with loads of
 * the whole text, since both must show the same records.
 */
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/data/testing.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

using Records = pellumo::HostTest;

constexpr const char* forwardOnly = "incrementalLoad='forwardOnly'";

std::string recordsOf(int count, std::size_t padding = 0)
{
    // The padding grows with i modulo 7, so that records differ in length and the ends of read
    // blocks fall at different places in them.
    std::string xml = "<all>\n <head>h</head>";
    for (int i = 0; i < count; ++i)
        xml += "\n <r k='" + std::to_string(i) + "'><n>" + std::to_string(i) + "</n> <g><p>"
            + std::string(padding * (i % 7), 'x') + "</p></g></r>";
    return xml + "\n</all>";
}

std::vector<std::string> walk(const Data& data)
{
    // The outlines are taken one by one, as a forward load may drop a record once the window has
    // moved on. Afterwards no record is current.
    std::vector<std::string> outlines;
    for (; data.window().isDefined(); data.window().moveCurrentRecord(1))
        outlines.push_back(outline(data.at("$record")));
    return outlines;
}

}

TEST_F(Records, TheWindowMoves)
{
    const Data data(recordsOf(3), {{"record", "2"}});
    XFADataWindowImpl& window = data.window();
    EXPECT_EQ(window.getRecordsAfter(), 2u);
    EXPECT_EQ(errorOf([&] { window.getRecord(3); }), XFAError::noRecordHere);
    EXPECT_EQ(errorOf([&] { window.getRecord(-1); }), XFAError::noRecordHere);
    EXPECT_EQ(data.value("$dataWindow.record(1).n").getValue().view(), "1");
    window.moveCurrentRecord(2);
    EXPECT_EQ(data.value("xfa.record.n").getValue().view(), "2");
    EXPECT_TRUE(data.at<XFADataGroupImpl>("$data.all.r").isOtherRecord());

    // The last record leaves the list but not the tree, and the one before it becomes current.
    EXPECT_TRUE(window.removeRecord(*window.getRecord(0)));
    EXPECT_EQ(data.value("$record.n").getValue().view(), "1");
    window.gotoRecord(5);
    EXPECT_EQ(errorOf([&] { window.getRecordsBefore(); }), XFAError::noCurrentRecord);

    // Now the records are collected anew from the tree. With the first gone, the one with 1 leads,
    // and the record removed from the list above counts again.
    data.at("$data.all.r").remove();
    EXPECT_EQ(data.value("$record.n").getValue().view(), "1");
    data.at("$data.all").remove();
    EXPECT_FALSE(window.isDefined());
}

TEST_F(Records, RangesAndNamesChoose)
{
    // Of the ordinals 0 to 8 the ranges take 2, 3, 7 and 8, in the order of the data and not of
    // the pieces. So the entry at offset 2 has ordinal 7.
    const Data data(recordsOf(9), {{"record", "r"}, {"range", "7-,2-3"}});
    EXPECT_EQ(data.window().getRecordOrdinal(2), 7u);
    EXPECT_EQ(walk(data).size(), 4u);
    EXPECT_EQ(
        Data(recordsOf(1), {{"record", "none"}}).model().getErrorList().at(0).getFirstMessageId(),
        XFAError::noRecords);
}

TEST_F(Records, ForwardOnlyGivesTheSameWhereverBlocksEnd)
{
    for (const std::size_t padding : {0, 13, 101, 997, 5003})
        for (const char* record : {"2", "r", "g"})
            for (const std::string& xml :
                {recordsOf(120, padding), datasetsOf(recordsOf(60, padding))}) {
                const Data forward(xml, {{"record", record}}, forwardOnly);
                ASSERT_EQ(walk(forward), walk(Data(xml, {{"record", record}})))
                    << padding << record;
                EXPECT_LE(forward.xfa->resolveNodes(xqString("$data.all.r[*].g"))->getLength(), 1u);
            }
}

TEST_F(Records, OldOnesAreDropped)
{
    const Data data(recordsOf(5000), {{"record", "r"}, {"window", "1"}}, forwardOnly);
    // The window keeps one record on each side, so that 9, 10 and 11 remain. The element around
    // them is still open, because most of the 5000 records haven't been read.
    data.window().gotoRecord(10);
    EXPECT_EQ(data.xfa->resolveNodes("$data.all.r[*]")->getLength(), 3u);
    EXPECT_EQ(data.value("$dataWindow.record(-1).n").getValue().view(), "9");
    EXPECT_TRUE(data.at("$data.all").getXMLNode()->isOpen());
    EXPECT_EQ(errorOf([&] { data.window().gotoRecord(5); }), XFAError::recordGone);
}

TEST_F(Records, EachGoesThroughTheStylesheet)
{
    const auto load = [](const std::string& body) {
        const std::string options = std::string(forwardOnly)
            + " XSLFile=\"<x:stylesheet version='1.0' "
              "xmlns:x='http://www.w3.org/1999/XSL/Transform'><x:template match='/*'>"
            + body + "</x:template></x:stylesheet>\"";
        return walk(Data(recordsOf(2), {{"record", "r"}}, options.c_str()));
    };
    // Each record is transformed by itself, so n + 1 turns 0 and 1 into 1 and 2. The result must
    // still be an element with the name of the records.
    EXPECT_THAT(load("<r><m><x:value-of select='n + 1'/></m></r>"),
        testing::ElementsAre("r(m=1)", "r(m=2)"));
    EXPECT_EQ(errorOf([&] { load("<other/>"); }), XFAError::noLongerRecord);
    EXPECT_EQ(errorOf([&] { load("text"); }), XMLError::invalidTransformation);
}
