/*
 * Tests the resolver on a small form whose ids show which nodes an expression found and in which
 * order. Predicates are run by a script handler that treats the script as an expression itself, so
 * nested predicates go through the resolver again. Further tests cover limits on results and
 * indices, moves that must fail, and properties read and written by path. The last test compares
 * generated expressions with the XPath answers of xmllint.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>
#include <random>

using namespace XFATesting;

namespace {

// A script is an expression, and true when that finds something.
struct Finder : XFAScriptHandler {
    explicit Finder(XFAAppModelImpl& xfa)
        : XFAScriptHandler(nullptr)
        , xfa(xfa)
    {
    }
    // This is the language ParseSOMStep gives to predicates in square brackets. Those in
    // parentheses are "javascript" and don't belong to this handler.
    xqString getLanguage() const override { return "formcalc"; }
    std::unique_ptr<XFAScriptHandler> clone() const override
    {
        return std::make_unique<Finder>(*this);
    }
    XFAScriptValue execute(const xqString& script, const xqString&, XFAActivityCode) override
    {
        const std::size_t count = xfa.getContextNode()->resolveNodes(script)->getLength();
        // Holds in a nested predicate as well, as the inner one must not reopen the app model.
        EXPECT_TRUE(xfa.isAccessDenied()) << script.view();
        // Any count but 0 is true, so the predicate keeps the nodes from which something is found.
        return static_cast<double>(count);
    }
    void checkSyntax(const xqString&) override { }

    XFAAppModelImpl& xfa;
};

struct SOM : pellumo::HostTest {
    // The area and the subform without a name don't form a level of their own for names: "a[*]"
    // from the form finds a0, a1 and a2. The two rows have the same name and differ in what they
    // contain.
    Document document{xdpOf(R"(
      <subform name="form" id="form">
        <field name="a" id="a0" w="2in"/>
        <area name="glass" id="glass"><field name="a" id="a1"/><field name="b.c" id="dotted"/></area>
        <subform id="nameless"><field name="a" id="a2"/></subform>
        <subform name="row" id="r0"><field name="x" id="x0"/></subform>
        <subform name="row" id="r1"><field name="x" id="x1"/>
          <subform name="deep" id="deep"><field name="y" id="y"/></subform></subform>
      </subform>)")};

    // The ids of what it finds.
    std::string find(XFANodeImpl& start, const char* expression)
    {
        std::string ids;
        // The ids stay in the order of the results, so a wrong order fails a test just as a wrong
        // node does.
        for (const XFATree& tree : start.resolveNodes(expression)->snapshot())
            ids += (ids.empty() ? "" : " ")
                + std::string(castObject<XFANodeImpl>(tree.get())->getID().view());
        return ids;
    }
};

}

TEST_F(SOM, FindsByNameClassAndIndex)
{
    // "#subform[1]" is r0 because the subform without a name is counted first. "xfa.template.form"
    // starts at the form and has to climb to the top before it can go down, and "nothing.at.all"
    // ends at its first step without an error.
    const std::pair<const char*, const char*> cases[] = {
        {"$", "form"},
        {"a", "a0"},
        {"a[*]", "a0 a1 a2"},
        {"a[2]", "a2"},
        {"a[3]", ""},
        {"glass.a", "a1"},
        {"b\\.c", "dotted"},
        {"row[*].x", "x0 x1"},
        {"row[1].*", "x1 deep"},
        {"#subform[1]", "r0"},
        {"row[1].#field", "x1"},
        {"$..y", "y"},
        {"$template.form.row[1].deep", "deep"},
        {"xfa.template.form", "form"},
        {"row[1].deep.parent", "r1"},
        {"nothing.at.all", ""},
    };
    for (const auto& [expression, ids] : cases)
        EXPECT_EQ(find(document["form"], expression), ids) << expression;
}

TEST_F(SOM, MalformedExpressionsAndAmbiguousOnesAreErrors)
{
    // Each fails at another place: a bracket that isn't closed, an index that is no number, text
    // behind the bracket, and an argument that names a context object where there are none.
    for (const char* expression : {"a[", "a[x]", "a[1]b", "a.getAttribute(#7)"})
        EXPECT_EQ(errorOf([&] { document["form"].resolveNodes(expression); }),
            XFAError::malformedExpression)
            << expression;
    EXPECT_EQ(errorOf([&] { document["form"].resolveNode("a[*]"); }), XFAError::severalFound);
}

TEST_F(SOM, PredicatesChooseAmongAllAndOnlyRead)
{
    document.xfa->addScriptHandler(Finder(*document.xfa));
    XFANodeImpl& form = document["form"];
    // The first row has no "deep", so its script finds nothing. In the second, the inner predicate
    // finds "y" below "deep" and the outer one then counts one result.
    EXPECT_EQ(find(form, "row.[$.deep.[$.y]]"), "r1");
    // Both rows contain "x". If starMeansLast also applied to predicates, only the last child
    // would be asked and the count would be 1.
    EXPECT_EQ(form.resolveNodes("$.*.[$.x]", {.starMeansLast = true})->getLength(), 2u);
    EXPECT_EQ(errorOf([&] { form.resolveNodes("row.[a...b]"); }), XFAError::malformedExpression);
    // Comes after the failing script on purpose: access must be restored when a predicate ends
    // with an error.
    EXPECT_FALSE(document.xfa->isAccessDenied());
}

TEST_F(SOM, ResultsCannotMultiplyWithoutEnd)
{
    XFANodeImpl& deep = document["form.row[1].deep"];
    // Adds 2299 fields to the one already there, which makes 2300 children.
    for (int i = 1; i < 2300; ++i)
        deep.appendChild(*document.model().createNode(XFATag::field, "many"));
    // Each child leads to the same parent, and the repeats are kept.
    EXPECT_EQ(deep.resolveNodes("$.*.parent")->getLength(), 2300u);
    // The second "*" would give 2300 times 2300, or 5,290,000 results, which is above the limit of
    // 5,000,000.
    EXPECT_THROW(deep.resolveNodes("$.*.parent.*.parent.*"), xqExMemory);
}

TEST_F(SOM, AnIndexCannotMakeNodesWithoutEnd)
{
    // The first index is below the cap of takeNumber, 2147483647, and the second is cut down to
    // it. Both have to be refused instead of creating nodes up to that index.
    for (const char* expression : {"x[2000000000]", "x[99999999999999999999]"}) {
        struct Group : Container {
            using Container::Container;
            // Accepts every name, so that the refusal expected below can't be due to the name.
            bool canCreateChildByName(bool, xqAtom) override { return true; }
        };
        const XFANode group
            = makeRef<Group>(XFANodeInit{.model = &document.model(), .tag = XFATag::subform});
        EXPECT_EQ(errorOf([&] { group->assignNode(expression, "1", XFAAssignMode::createNew); }),
            XFAError::invalidExpression)
            << expression;
    }
}

TEST_F(SOM, ANodeCannotMoveBelowItselfOrBeforeAStranger)
{
    // Compared at the end, since a refused move must leave the document as it was.
    const std::string before = document.save();
    XFANodeImpl& row = document["form.row[1]"];
    XFANodeImpl& deep = document["form.row[1].deep"];
    EXPECT_EQ(errorOf([&] { deep.appendChild(row); }), XFAError::cannotBePlaced);
    // The node to insert before is a proper child here, so what is wrong is just that the row
    // would come below itself.
    EXPECT_EQ(
        errorOf([&] { deep.insertChild(row, *deep.getFirstChild()); }), XFAError::cannotBePlaced);
    // The field could be placed in the row, but the node it should come before is a child of
    // "deep" and not of the row.
    EXPECT_EQ(errorOf([&] { row.insertChild(document["form.a"], *deep.getFirstChild()); }),
        EngineError::notAChild);
    EXPECT_EQ(document.save(), before);
}

TEST_F(SOM, ManyChildrenAreFoundAsFewAre)
{
    XFANodeImpl& form = document["form"];
    std::vector<XFANode> fields;
    // Every seventh field goes into the area, so the count has to run through both parents. After
    // every 50 fields, one added 20 earlier is renamed, which shifts the indices of those behind
    // it.
    for (int i = 0; i < 300; ++i) {
        fields.push_back(document.model().createNode(XFATag::field, "many"));
        (i % 7 ? form : *form.getChildByName("glass"_xa)).appendChild(*fields.back());
        if (i % 50 == 49)
            fields[i - 20]->setName("other"_xa);
        const XFATreeList all = form.resolveNodes("many[*]");
        const std::size_t index = fields.back()->getIndex(XFABy::name);
        // After 50 fields one has been renamed, so 50 - 50 / 50 = 49 are expected.
        ASSERT_EQ(all->getLength(), std::size_t(i + 1 - (i + 1) / 50));
        ASSERT_EQ(all->getItem(index), fields.back().get());
        ASSERT_EQ(&document["form.many[" + std::to_string(index) + "]"], fields.back().get());
    }
    // Of the 300 fields six were renamed, which leaves 294. The count goes down only when the
    // removed field still has the name "many".
    for (std::size_t count = 294; !fields.empty(); fields.pop_back()) {
        count -= fields.back()->getName() == "many"_xa;
        fields.back()->remove();
        ASSERT_EQ(form.resolveNodes("many[*]")->getLength(), count);
    }
}

TEST_F(SOM, ScriptsReadAndWritePropertiesUnlessTheNodeIsClosed)
{
    XFANodeImpl& field = document["form.a"];
    EXPECT_EQ(field.getScriptProperty("w")->getString().view(), "2in");
    EXPECT_EQ(field.getScriptProperty("somExpression")->getString().view(),
        "xfa[0].template[0].form[0].a[0]");
    EXPECT_TRUE(field.getScriptProperty("nonsense")->isError());

    // The field has no border yet, so the assignment has to create the nodes on the path,
    // including the second edge.
    EXPECT_TRUE(field.assignValues("border.edge[1].thickness", "3pt"_xq));
    EXPECT_EQ(document["form.a.border.edge[1]"].getText(XFATag::thickness).view(), "3pt");
    field.setScriptProperty("presence", "hidden");
    EXPECT_EQ(field.getEnum<XFAPresence>(XFATag::presence), XFAPresence::hidden);

    // Closing the form has to protect the field below it too, and the refused write must not
    // change the value.
    document["form"].setAccessDenied(true);
    EXPECT_NE(errorOf([&] { field.setScriptProperty("presence", "visible"); }), 0);
    EXPECT_EQ(field.getEnum<XFAPresence>(XFATag::presence), XFAPresence::hidden);
}

TEST_F(SOM, SelectsWhatXPathDoes)
{
    // The fixed seed gives the same document and the same expressions on each run, so a failure
    // can be repeated.
    std::mt19937 random(1);
    const auto anyName = [&] { return std::string(1, "ab"[random() % 2]); };
    int count = 0;
    // A lambda can't name itself, so it is passed to itself as an argument. The ids are numbered
    // as the elements open, which is document order.
    const auto grow = [&](const auto& grow, std::size_t children, int levels) -> std::string {
        std::string xml;
        while (children-- > 0) {
            xml += "<subform name='" + anyName() + "' id='n" + std::to_string(count++) + "'>";
            xml += (levels ? grow(grow, random() % 6, levels - 1) : "") + "</subform>";
        }
        return xml;
    };
    const std::string xml = xdpOf(grow(grow, 80, 2));
    const Document generated(xml);
    const pellumo::Workbench bench;
    bench.write("in.xml", xml);

    for (int i = 0; i < 40; ++i) {
        std::string som = "$", xpath = "/*/*";
        for (int level = 0; level <= i % 3; ++level) {
            const std::string name = anyName();
            // About half of the 80 outer subforms share a name, so indices up to 44 mostly hit and
            // sometimes miss. Deeper levels have five children at most, hence only 0 and 1.
            const std::size_t index = random() % (level ? 2 : 45);
            const bool isAll = random() % 3 == 0;
            // SOM counts from 0 and XPath from 1, so "a[1]" is compared with position 2. Both
            // count anew for each parent.
            som += "." + name + "[" + (isAll ? "*" : std::to_string(index)) + "]";
            xpath += "/*[@name='" + name + "']"
                + (isAll ? "" : "[" + std::to_string(index + 1) + "]");
        }
        // Takes the ids out of the attributes and joins them with blanks as find does. The line
        // break at the end is why one is added to the expected text below.
        const auto outcome = bench.run(
            "xmllint --xpath \"" + xpath + "/@id\" in.xml | grep -o 'n[0-9]*' | paste -sd ' '");
        EXPECT_EQ(find(generated.model(), som.c_str()) + "\n", outcome.output) << som;
    }
}
