/*
 * Tests XPath from expression to result: values and node sets, errors, the time limit, the paths
 * BuildPath writes and the tables SelectValueTable fills. Most expressions run through evaluate,
 * which loads the sample document anew, finds a context node and turns the result into text, so
 * that a table of string pairs can state what is expected. The other tests build documents of
 * their own, some of them large, because their point is cost rather than meaning.
 */
#include "forms/engine/xml/query/xpath.h"
#include "forms/engine/xml/xml_error_ids.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "system/evaluation_time.h"

#include <gtest/gtest.h>
#include <string>
#include <utility>

namespace {

// The second a has the string value "20" in two text nodes around b, and another a lies deeper,
// inside n:a. This lets the tests tell children from descendants and text nodes from string
// values.
constexpr std::string_view text
    = "<r xmlns:n='u' xml:lang='en-GB'><a i='1'>one</a><a i='2'>2<b/>0</a><!--c--><?t d?>"
      "<n:a i='3'><c><a>deep</a></c></n:a><e xml:id='x'> s  p </e><f>-1.5</f></r>";

xqDocument read(std::string_view xml = text)
{
    xqFixedMemoryStreamFile stream(xml);
    return LoadXML(stream);
}

// Nodes by their paths, other results as text.
std::string evaluate(std::string_view expression, std::string_view from = "/r")
{
    const xqDocument document = read();
    xqXPathEvaluatorImpl& xpath = document->getXPathEvaluator();
    // Takes the namespaces declared on the root element, which is how "n:" in the expressions gets
    // its meaning.
    const xqXPathNSResolver resolver
        = xqXPathNSResolverImpl::createFromNode(*document->getDocumentElement());
    // at() throws if the starting path finds nothing, instead of going on without a context.
    const xqNode context
        = xpath.evaluate(xqString(from), *document, resolver.get())->getNodes().at(0);
    const xqXPathResult result = xpath.evaluate(xqString(expression), *context, resolver.get());
    switch (result->getResultType()) {
    case xqXPathResultImpl::Type::number:
        // to_string writes six decimals, hence "17.000000" in the expectations.
        return std::to_string(result->getNumberValue());
    case xqXPathResultImpl::Type::string:
        // The quotes keep an empty string apart from an empty node set, which gives no text at
        // all.
        return "'" + std::string(result->getStringValue()) + "'";
    case xqXPathResultImpl::Type::boolean:
        return result->getBooleanValue() ? "true" : "false";
    default:
        break;
    }
    std::string paths;
    for (const xqNode& node : result->getNodes()) {
        XPathPrefixes prefixes;
        paths += (paths.empty() ? "" : " ") + std::string(BuildPath(*node, prefixes));
    }
    return paths;
}

}

TEST(XPath, Expressions)
{
    // Some results need a second look. Unions come in document order, so a[2]/@i precedes n:a/@i.
    // A comparison holds if any node satisfies it, so a both equals 'one' and differs from it.
    // What follows an attribute includes the children of its element: b is first, n:a second.
    // "a[2] mod 7 - f" is 20 mod 7, or 6, minus -1.5. substring rounds 1.5 to 2 and 2.6 to 3,
    // leaving characters 2 to 4.
    for (const auto& [expression, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"a", "/r[1]/a[1] /r[1]/a[2]"},
            {"n:a/@i | a[2]/@i", "/r[1]/a[2]/@i /r[1]/n:a[1]/@i"},
            {"//a[@i]", "/r[1]/a[1] /r[1]/a[2]"},
            {"//a[1]", "/r[1]/a[1] /r[1]/n:a[1]/c[1]/a[1]"},
            {"(//a)[last()]", "/r[1]/n:a[1]/c[1]/a[1]"},
            {"a[2]/preceding-sibling::*", "/r[1]/a[1]"},
            {"f/preceding-sibling::*[1]", "/r[1]/e[1]"},
            {"//c/ancestor::*", "/r[1] /r[1]/n:a[1]"},
            {"a[1]/following::a", "/r[1]/a[2] /r[1]/n:a[1]/c[1]/a[1]"},
            {"f/preceding::a", "/r[1]/a[1] /r[1]/a[2] /r[1]/n:a[1]/c[1]/a[1]"},
            {"comment() | processing-instruction('t')",
                "/r[1]/comment()[1] /r[1]/processing-instruction(\"t\")[1]"},
            {"a/text()[2]", "/r[1]/a[2]/text()[2]"},
            {"id('x nothing')", "/r[1]/e[1]"},
            {"*[self::e or self::f][position() = 2]", "/r[1]/f[1]"},
            {"a[. = 20]/..", "/r[1]"},
            {"namespace::n", "/r[1]/@xmlns:n"},
            {"count(//node())", "17.000000"},
            {"sum(a) + f * 2 - -1 div 4", "nan"},
            {"a[2] mod 7 - f", "7.500000"},
            {"3 > 2 > 1", "false"},
            {"a = 'one' and a != 'one' and not(a = 'two')", "true"},
            {"a/@i = n:a/c/../@i", "false"},
            {"a/@i != a[1]/@i and a/@i < n:a/@i and not(a/@i > f/@i) and x < true()", "true"},
            {"a[2]/@i/following::*[2]", "/r[1]/n:a[1]"},
            {"string(1 div 3)", "'0.3333333333333333'"},
            {"concat(1.0, -0, 1 div 0, number('1e3'))", "'10InfinityNaN'"},
            {"substring('12345', 1.5, 2.6)", "'234'"},
            {"substring('\xC3\xA4\xC3\xB6\xC3\xBC', 2, 1)", "'\xC3\xB6'"},
            {"normalize-space(e)", "'s p'"},
            {"translate('bar', 'abc', 'AB')", "'BAr'"},
            {"substring-after('1999/04/01', '/')", "'04/01'"},
            {"string-length('\xF0\x9F\x98\x80')", "1.000000"},
            {"round(-1.5) + floor(-1.5) + ceiling(-1.5)", "-4.000000"},
            {"name(n:a)", "'n:a'"},
            {"lang('en') and not(lang('de'))", "true"},
            {"document('/etc/passwd')", ""},
        })
        EXPECT_EQ(evaluate(expression), expected) << expression;
}

TEST(XPath, WrongExpressionsTellWhy)
{
    const xqDocument document = read();
    xqXPathEvaluatorImpl& xpath = document->getXPathEvaluator();
    // Far more operators than the parser allows, in one flat chain that never nests a bracket. The
    // run of "(" tests the limit on nesting instead, and the 5000 signs end as a syntax error for
    // want of an operand.
    std::string chain = "1";
    for (int i = 0; i < 100'000; ++i)
        chain += "|1";
    // "unheard()", "p:a", "1 | 2" and "xml:a" get through the parser, so their errors have to come
    // from the evaluation, which has no resolver here.
    for (const std::string& expression :
        {std::string("a["), std::string("a b"), std::string(), std::string("unheard()"),
            std::string("p:a"), std::string("$v"), std::string("1 | 2"), std::string("xml:a"),
            std::string(100'000, '('), chain, std::string("a[") + std::string(5000, '-')}) {
        try {
            xpath.evaluate(xqString(expression), *document);
            // Cut short, since some of these expressions have 100,000 characters or more.
            ADD_FAILURE() << expression.substr(0, 50);
        } catch (const xqExFull& error) {
            EXPECT_TRUE(error.hasMessageId(XMLError::xpathFailed));
        }
    }
    // The same evaluator must still work after all those failures.
    EXPECT_EQ(xpath.evaluate("/r/a", *document)->getNodes().size(), 2U);
}

TEST(XPath, WhatTakesTooLongEnds)
{
    std::string xml = "<r>";
    for (int i = 0; i < 2000; ++i)
        xml += "<a>b</a>";
    const xqDocument document = read(xml + "</r>");
    // The limit is static and shared with other tests, so the old value is kept to be put back
    // below.
    const auto usual = std::exchange(os::EvaluationTime::limit, std::chrono::milliseconds{100});
    // No element has the string value "c", so the search can't end early. The first expression
    // would compare about 2001 times 2001 times 2001 elements.
    for (const char* expression : {"//*[//*[//*[. = 'c']]]", "//a[//a[//r = 'c']]"}) {
        os::EvaluationTime::countAnew();
        EXPECT_THROW(document->getXPathEvaluator().evaluate(expression, *document), xqExFull);
    }
    os::EvaluationTime::limit = usual;
    os::EvaluationTime::countAnew();
    EXPECT_EQ(document->getXPathEvaluator().evaluate("//a", *document)->getNodes().size(), 2000U);
}

TEST(XPath, PathsAndValueTables)
{
    const xqDocument document
        = read("<r xmlns='u'><s xmlns='v'><k a='1'>x</k><k a='2'>y</k><k/></s></r>");
    xqElementImpl* s = asElement(document->getDocumentElement()->getFirstChild());
    XPathPrefixes prefixes;
    // Prefixes are handed out from the node upwards: the namespace of k and s gets "a", that of r
    // gets "b". The later calls reuse the map, so "a" stays the same.
    EXPECT_EQ(BuildPath(*s->getLastChild(), prefixes), "/b:r[1]/a:s[1]/a:k[3]");
    EXPECT_EQ(BuildPath(*s->getLastChild(), prefixes, s->getFirstChild()), "../a:k[3]");
    EXPECT_EQ(BuildPath(*s->getLastChild(), prefixes, s), "/a:k[3]");
    const xqDocument repeated = read("<p:r xmlns:p='u'><p:s xmlns:p='v'/></p:r>");
    // Both namespaces already have prefixes from the calls above. With an empty map, s comes first
    // and keeps its own "p", so r, whose "p" is then taken, gets "a".
    prefixes.clear();
    EXPECT_EQ(
        BuildPath(*repeated->getDocumentElement()->getFirstChild(), prefixes), "/a:r[1]/p:s[1]");

    const xqDocument plain = read("<s><k a='1'>x</k><k a='2'>y</k><k/></s>");
    xqElementImpl& element = *plain->getDocumentElement();
    const std::vector<std::vector<xqAtom>> expected{{"x"_xa, "1"_xa}, {"y"_xa, "2"_xa}};
    // The third k has neither text nor attribute and gives no row.
    EXPECT_EQ(SelectValueTable(element, {"k"_xa, "k/@a"_xa}, element), expected);
    EXPECT_EQ(SelectValues(element, {"k"_xa, "k/@a"_xa}, element), expected[0]);
    // The column "1" is a number and not a set of nodes, and the table stays empty.
    EXPECT_TRUE(SelectValueTable(element, {"k"_xa, "1"_xa}, element).empty());
}

TEST(XPath, LargeDocumentsAreWalkedOnce)
{
    std::string xml = "<r>";
    for (int i = 0; i < 50'000; ++i)
        xml += "<a><b><c/></b></a>";
    const xqDocument document = read(xml + "</r>");
    xqXPathEvaluatorImpl& xpath = document->getXPathEvaluator();
    // Each b is reached twice, from itself and from its c, yet its c may count only once.
    EXPECT_EQ(
        xpath.evaluate("//node()/ancestor-or-self::b/c", *document)->getNodes().size(), 50'000U);
    // The two ".." lead from c back to the last a. On a backward axis [1] is the nearest sibling,
    // so one node is left.
    EXPECT_EQ(xpath.evaluate("/r/a[50000]/b/c/../../preceding-sibling::a[1]", *document)
                  ->getNodes()
                  .size(),
        1U);
}
