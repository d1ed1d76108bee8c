/*
 * Resolves references against small data packets with descriptions, and checks what is made, bound
 * and saved. Data holds a packet and reaches its nodes by path, use resolves a reference and marks
 * the result as in use, and outline and xmlOf turn nodes into text to compare. One test has
 * xmllint judge the saved record; the others compare with literal values, direct lookups or a
 * fresh scan of the children.
 */
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/description/references.h"
#include "forms/xfa/data/testing.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>
#include <random>

using namespace XFATesting;
using testing::HasSubstr;

namespace {

using Descriptions = pellumo::HostTest;

const std::string order = R"(<order><no/>
    <note dd:minOccur="0" dd:nullType="exclude"/>
    <dd:group dd:model="choice"><card/><dd:group><bank/><account/></dd:group></dd:group>
    <item dd:maxOccur="-1" unit=""><name/><count dd:nullType="xsi"/></item>
    <sign dd:minOccur="2" dd:maxOccur="3"/><total/></order>)";

// States the rules of order once more for xmllint, so the two must change together. Because of
// minLength an empty note is invalid here, which shows when an excluded note is written after all.
const std::string orderSchema = R"(<schema xmlns="http://www.w3.org/2001/XMLSchema">
  <element name="order"><complexType><sequence><element name="no"/>
    <element name="note" minOccurs="0"><simpleType><restriction base="string">
      <minLength value="1"/></restriction></simpleType></element>
    <choice><element name="card"/>
      <sequence><element name="bank"/><element name="account"/></sequence></choice>
    <element name="item" maxOccurs="unbounded"><complexType><sequence><element name="name"/>
      <element name="count" type="int" nillable="true"/></sequence>
      <attribute name="unit"/></complexType></element>
    <element name="sign" minOccurs="2" maxOccurs="3"/><element name="total"/>
  </sequence></complexType></element></schema>)";

// As the merge does.
XFANode use(const Data& data, const char* reference, bool wantsValue = true)
{
    const XFANode node = ResolveDataReference(data.at("$record"), reference, wantsValue);
    if (node)
        ClearDataPlaceholders(*XFADataNodeImpl::of(node.get()), XFADepth::shallow);
    return node;
}

}

TEST_F(Descriptions, DataMadeInAnyOrderIsValid)
{
    const pellumo::Workbench bench;
    bench.write("order.xsd", orderSchema);
    // Some of these can't find room: sign is asked for by four free references and by sign[3], a
    // fourth occurrence, with 3 allowed, and card competes with account for the one choice.
    std::vector<const char*> references{"note", "card", "$record.account", "item[2].count",
        "item[*].name", "$data.order.sign[*]", "sign[*]", "sign[*]", "sign[*]", "sign[3]", "total",
        "item[1].unit"};
    for (unsigned seed = 0; seed < 20; ++seed) {
        // Each round shuffles the order left by the last one, so to repeat a failure at seed 7 the
        // rounds before it must run too. Odd seeds also fill in values, even ones leave them
        // empty.
        std::ranges::shuffle(references, std::mt19937(seed));
        const Data data(datasetsOf("<order/>", order));
        for (const char* reference : references)
            if (const XFANode node = use(data, reference); node && seed % 2)
                castObject<XFADataValueImpl>(node.get())->setValue("1");
        bench.write("in.xml", xmlOf(data.at("$record")));
        const auto outcome = bench.run("xmllint --noout --schema order.xsd in.xml");
        ASSERT_TRUE(outcome.succeeded) << outcome.errors << bench.read("in.xml");
    }
}

TEST_F(Descriptions, FreeOccurrencesComeInOrder)
{
    const Data data(datasetsOf("<order><no>1</no><total>2</total></order>", order));
    // The path is there in full and asks for no free occurrence, so nothing is given although the
    // node exists.
    EXPECT_EQ(use(data, "no"), nullptr);
    EXPECT_EQ(use(data, "unknown"), nullptr);
    for (std::size_t i = 0; i < 200; ++i) {
        const XFANode item = use(data, "item[*]", false);
        ASSERT_EQ(item.get(), &data.at("$record.item[" + std::to_string(i) + "]"));
    }
    EXPECT_EQ(data.at("$record").getLastChild(), &data.at("$record.total"));

    // From here a failed lookup by description goes on to the general resolver, which finds what
    // is there and makes even undescribed nodes.
    data.model().setIgnoreDataDescription(true);
    EXPECT_EQ(use(data, "no").get(), &data.at("$record.no"));
    EXPECT_EQ(outline(*use(data, "extra.name")->getParent()), "extra(name=)");
}

TEST_F(Descriptions, BindWithinTheirLimits)
{
    const Data data(datasetsOf("<r><a/><a/><a/><a/><a/><g/><v><w>1</w></v></r>",
        "<r><dd:group dd:maxOccur='2'><a dd:maxOccur='2'/></dd:group><g><x/></g><v/></r>"));
    auto& record = data.at<XFADataGroupImpl>("$record");
    ApplyDataDescriptions(record);
    EXPECT_EQ(outline(record), "r(a= a= a= a= a= g() v=(w=1))");
    // The group's 2 times the node's own 2 gives 4, so indexes 0 to 3 are bound and index 4 is
    // left over.
    EXPECT_NE(data.value("$record.a[3]").getDescription(), nullptr);
    EXPECT_EQ(data.value("$record.a[4]").getDescription(), nullptr);
    EXPECT_FALSE(record.canCreateChildByName(true, "a"_xa));
    EXPECT_FALSE(data.at("$record.g").canCreateChildByName(false, "x"_xa));
    EXPECT_TRUE(data.at("$record.g").canCreateChildByName(true, "x"_xa));
    EXPECT_FALSE(record.isModified());
}

TEST_F(Descriptions, AnEmptyGroupIsLeftOutOnlyWhileItIsEmpty)
{
    const Data data(datasetsOf("<r><k/></r>", "<r><k/><g dd:nullType='exclude'><a/></g></r>"));
    const XFANode value = use(data, "g.a");
    // Both g and a are in use by now, yet an excluded group that is empty isn't written.
    EXPECT_EQ(xmlOf(data.at("$record")), "<r><k/></r>");
    castObject<XFADataValueImpl>(value.get())->setValue("1");
    EXPECT_EQ(xmlOf(data.at("$record")), "<r><k/><g><a>1</a></g></r>");
}

TEST_F(Descriptions, ANullValueThatGetsContentIsReadAndSaved)
{
    // Three ways to give a value content without calling its own setValue: loading rich text,
    // creating a value inside it, and moving the sibling k into it. Each leaves x to be read.
    const std::function<void(XFANodeImpl&)> fills[] = {
        [](XFANodeImpl& value) {
            xqFixedMemoryStreamFile rich("<p xmlns='http://www.w3.org/1999/xhtml'>x</p>");
            value.loadXML(rich, false, XFALoadMode::replaceAll);
        },
        [](XFANodeImpl& value) {
            const XFANode inner
                = value.requireModel().createNode(XFATag::dataValue, &value, "b"_xa, ""_xa, false);
            castObject<XFADataValueImpl>(inner.get())->setValue("x");
        },
        [](XFANodeImpl& value) { value.appendChild(*value.getPreviousSibling()); },
    };
    for (const std::string type : {"xsi", "exclude"})
        for (const auto& fill : fills) {
            const Data data(
                datasetsOf("<r><k>x</k></r>", "<r><k/><a dd:nullType='" + type + "'/></r>"));
            fill(*use(data, "a"));
            EXPECT_EQ(data.value("$record.a").getValue().view(), "x") << type;
            EXPECT_EQ(Data(data.savePacket()).value("$record.a").getValue().view(), "x") << type;
        }
}

TEST_F(Descriptions, ManyChildrenStayKnownWhileTheyMove)
{
    const Data data(datasetsOf("<r><a/></r>", "<r><a dd:maxOccur='-1'/><z/></r>"));
    auto& record = data.at<XFADataGroupImpl>("$record");
    XFADataNodeImpl& description = *data.value("$record.a").getDescription();
    use(data, "a[60]");
    std::mt19937 random(1);
    for (int step = 0; step < 300; ++step) {
        std::vector<XFATreeImpl*> rows = record.findChildrenByName("a"_xa);
        XFATreeImpl* const some[] = {rows.front(), rows.back(), rows[random() % rows.size()]};
        XFATreeImpl& row = *some[random() % 3];
        // Of five choices two move the row to the end, one takes a free row, one moves the row
        // before the second, and one removes it. A 3 that hits the second row itself falls through
        // to removal. Removal needs more than 40 rows, so rows[1] is there throughout.
        if (const auto choice = random() % 5; choice < 2)
            record.appendChild(row);
        else if (choice == 2)
            use(data, "a[*]");
        else if (choice == 3 && &row != rows[1])
            record.insertChild(row, *rows[1]);
        else if (rows.size() > 40)
            row.remove();
        rows = record.findChildrenByName("a"_xa);
        const auto free = std::ranges::find_if(
            rows, [](XFATreeImpl* one) { return XFADataNodeImpl::of(one)->isPlaceholder(); });
        // The answer must match a plain scan: all rows counted, and the first placeholder found,
        // or the last row when none is free.
        const auto [count, found] = record.findBoundChildren(description, std::nullopt);
        ASSERT_EQ(count, rows.size());
        ASSERT_EQ(found, free != rows.end() ? *free : rows.back());
    }
}

TEST_F(Descriptions, HugeCountsEnd)
{
    const Data data(datasetsOf(
        "<r><k/></r>", "<r><k/><a dd:maxOccur='-1'/><b dd:minOccur='99999999999999999999'/></r>"));
    // The description sets no limit on a, so only the maker's own count ends this.
    EXPECT_THROW(use(data, "a[2000000000]"), xqExMemory);
    // The minimum of b is cut to the highest long long, and making a calls for the required b as
    // well.
    EXPECT_THROW(use(data, "a"), xqExMemory);
}

TEST_F(Descriptions, AssociationsFindRecordsByTheirKeys)
{
    const Data data(
        datasetsOf(R"(<shop><order id="1" by="2"><x/></order><order id="2" by="2"><x/></order>
          <order id="3" by="9"><x/></order>
          <customer><id>1</id></customer><customer><id>2</id></customer></shop>)",
            R"(<shop><order dd:maxOccur="-1" dd:primaryKey="@id" id="" by=""><x/>
            <dd:association dd:name="buyer" dd:key="@by" dd:target="customer"/></order>
          <customer dd:maxOccur="-1" dd:primaryKey="id"><id/>
            <dd:association dd:name="orders" dd:mappedBy="buyer" dd:target="order"/></customer>
        </shop>)"));
    const auto follow = [&](const char* from, const char* name) {
        return xqObjRef(data.at(from).getScriptProperty(name)->getObject());
    };
    const auto countOrders = [&](const char* customer) {
        return castObject<XFATreeListImpl>(follow(customer, "orders").get())->getLength();
    };
    // The first order has 2 in by, which is the id of the second customer, at index 1. The third
    // has 9, which no customer has.
    EXPECT_EQ(&data.at("$record.order.buyer"), &data.at("$record.customer[1]"));
    EXPECT_EQ(follow("$record.order[2]", "buyer"), nullptr);
    EXPECT_EQ(countOrders("$record.customer[0]"), 0u);
    EXPECT_EQ(countOrders("$record.customer[1]"), 2u);

    // The third order must be changed before the first is removed, or index 2 would no longer
    // reach it. It then counts for the first customer, and the second keeps one order of two.
    data.value("$record.order[2].by").setValue("1");
    data.at("$record.order").remove();
    EXPECT_EQ(countOrders("$record.customer[0]"), 1u);
    EXPECT_EQ(countOrders("$record.customer[1]"), 1u);
}
