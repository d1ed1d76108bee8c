/*
 * Loads small documents under transformation rules and checks both results: the tree of data
 * nodes, written as an outline, and the XML as it is then saved. The first test runs a table of
 * rules through one loop; the second checks that records which end up empty are no longer counted.
 */
#include "forms/xfa/data/testing.h"
#include "pellumo/testing/host_test.h"

#include <gtest/gtest.h>

using namespace XFATesting;

using Transformations = pellumo::HostTest;

TEST_F(Transformations, ReshapeNodesAndXML)
{
    struct Case {
        std::vector<const char*> rules;
        const char* xml;
        const char* outline;
        const char* saved = nullptr; // where it differs
    };
    // The two results may part ways: ignore, rename and picture change only the nodes, while
    // remove, dissolve, trimming and grouping change the XML too. Groups are made for each parent,
    // so in the last case the b inside q gets its own g, though the g inside p has no b yet.
    const Case cases[] = {
        {{"ref='w' presence='ignore'"}, "<r><w><a/></w><b/></r>", "r(a= b=)"},
        {{"ref='w' presence='dissolve'", "ref='w' Presence='IGNORE'"},
            "<r><w><a/><w>x<b/></w></w><c/></r>", "r(a= b= c=)", "<r><a/><b/><c/></r>"},
        {{"ref='r' presence='dissolveStructure'"}, "<r><a/><g><h><b>1</b></h><c/></g><d/></r>",
            "r(a= b=1 c= d=)", "<r><a/><b>1</b><c/><d/></r>"},
        {{"ref='a' whitespace='ltrim'", "ref='' whitespace='rtrim'"},
            "<r><a u=\"m\"> 1 </a><b> 2 </b></r>", "r(a=1(@u=m) b= 2)",
            "<r><a u=\"m\">1</a><b> 2</b></r>"},
        {{"ref='a' whitespace='normalize'"}, "<r><a> \"x  y\" <i> z </i></a></r>",
            "r(a=(=\"x y\"  i=z))", "<r><a>\"x y\" <i>z</i></a></r>"},
        {{"ref='' ifEmpty='remove'"}, "<r><g><a/></g><b>1</b></r>", "r(b=1)", "<r><b>1</b></r>"},
        {{"ref='a' ifEmpty='ignore'"}, "<r><a k=\"1\"/><b/></r>", "r(b=)"},
        {{"ref='a' ifEmpty='dataGroup'", "ref='a' rename='z'"}, "<r><a/></r>", "r(z=)"},
        {{"ref='' rename='x'", "ref='a r' rename='y'", "ref='c' nameAttr='n'"},
            "<r><a/><b/><c n=\"given\"/></r>", "y(y= x= given=)", "<r><a/><b/><c/></r>"},
        {{"ref='a' picture='date{DD.MM.YYYY}'"}, "<r><a>01.02.2026</a></r>", "r(a=2026-02-01)"},
        {{"ref='a b' groupParent='g'", "ref='g' groupParent='h'"}, "<r><a/><b/><a/><b/></r>",
            "r(h(g(a= b=) g(a= b=)))", "<r><h><g><a/><b/></g><g><a/><b/></g></h></r>"},
        {{"ref='a a b' groupParent='g'"}, "<r><p><a/><a/></p><q><b/></q></r>",
            "r(p(g(a= a=)) q(g(b=)))", "<r><p><g><a/><a/></g></p><q><g><b/></g></q></r>"},
    };
    for (const Case& one : cases) {
        Data::Options options;
        for (const char* rule : one.rules)
            options.emplace_back("data_transform", rule);
        const Data data(datasetsOf(one.xml), options);
        EXPECT_EQ(outline(data.at("$record")), one.outline) << one.rules[0];
        EXPECT_EQ(xmlOf(data.at("$record")), one.saved ? one.saved : one.xml) << one.rules[0];
    }
}

TEST_F(Transformations, EmptyRecordsLeaveTheWindow)
{
    // In the first and third record, a is empty and is ignored, which leaves r empty and ignored
    // as well. Only the middle record remains, so it is the current one and none come after it.
    const Data data("<all><r><a/></r><r><a>1</a></r><r><a/></r></all>",
        {{"record", "r"}, {"transform", "ref='a r' ifEmpty='ignore'"}});
    EXPECT_EQ(data.window().getRecordsAfter(), 0u);
    EXPECT_EQ(outline(data.at("$record")), "r(a=1)");
}
