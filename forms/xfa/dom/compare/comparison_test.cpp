/*
 * Tests the comparison of XFA trees and some neighbours of it: the shortening of decimal numbers,
 * tabs in rich text, and deltas that restore a saved state. The helpers at the top build documents
 * with one subform s and one field f, so that the cases differ only in the attributes or contents
 * of that field.
 */
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/compare/delta.h"
#include "forms/xfa/dom/kinds/rich_text_node.h"
#include "forms/xfa/dom/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

using Comparison = pellumo::HostTest;

// The attributes go into the tag as they are, so they need their own quotes.
std::string fieldWith(const std::string& attributes, const std::string& content)
{
    return xdpOf(
        "<subform name='s'><field name='f' " + attributes + ">" + content + "</field></subform>");
}

std::string valueOf(const std::string& text)
{
    return fieldWith("", "<value><text>" + text + "</text></value>");
}

std::string richTextOf(const std::string& text)
{
    return fieldWith("",
        "<value><exData><body xmlns='http://www.w3.org/1999/xhtml'>" + text
            + "</body></exData></value>");
}

}

TEST_F(Comparison, TellsWhatMeansTheSame)
{
    // The last member is the expected answer. In the first case both additions only spell out
    // defaults. Text that differs only in case is a difference, in plain and in rich text alike.
    const std::tuple<std::string, std::string, bool> cases[] = {
        {fieldWith("", ""), fieldWith("presence='visible'", "<border hand='even'/>"), true},
        {fieldWith("", ""), fieldWith("presence='hidden'", ""), false},
        {fieldWith("", ""), fieldWith("", "<border><edge thickness='1pt'/></border>"), false},
        {valueOf("Bob"), valueOf("Bob"), true},
        {valueOf("Bob"), valueOf("BOB"), false},
        {richTextOf("<p>Bob</p>"), richTextOf("<p>Bob</p>"), true},
        {richTextOf("<p>Bob</p>"), richTextOf("<p>BOB</p>"), false},
        {xdpOf("", "<p>Bob</p>"), xdpOf("", "<p>BOB</p>"), false},
        {xdpOf("<subform/>"), xdpOf("<subform/><subform/>"), false},
    };
    for (const auto& [first, second, isSame] : cases) {
        const Document a(first);
        const Document b(second);
        // Asked in both directions, since compareWith starts from the first node and its schema
        // but the answer mustn't depend on which one that is.
        EXPECT_EQ(CompareXFANodes(a.xfa->getLastChild(), b.xfa->getLastChild()), isSame) << second;
        EXPECT_EQ(CompareXFANodes(b.xfa->getLastChild(), a.xfa->getLastChild()), isSame) << second;
    }
}

TEST_F(Comparison, NumbersLoseOnlyZerosThatMeanNothing)
{
    // Zeros go only from the end of a fraction: 10.00 loses the point too, but 100 keeps its
    // zeros, and so does an exponent, as in 1.50e10.
    const std::pair<const char*, const char*> cases[] = {
        {"1.500", "1.5"}, {"10.00", "10"}, {"100", "100"}, {"1.50e10", "1.5e10"}, {"1E10", "1E10"}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(NormalizeDecimalText(text).view(), expected);
}

TEST_F(Comparison, RichTextHasABoundedNumberOfTabs)
{
    // A negative count gives no tabs, and one too large for 64 bits ends at the limit of 1000.
    const std::pair<std::string, std::size_t> cases[]
        = {{"2", 2}, {"-1", 0}, {"99999999999999999999", 1000}};
    for (const auto& [count, tabs] : cases) {
        const Document document(richTextOf("<p>a<span style='xfa-tab-count:" + count + "'/>b</p>"));
        const auto* text
            = castObject<XFARichTextNodeImpl>(document["s.f.value.exData"].getFirstChild());
        ASSERT_TRUE(text);
        EXPECT_EQ(text->getPlainText().view(), "a" + std::string(tabs, '\t') + "b") << count;
    }
}

TEST_F(Comparison, DeltasBringASavedStateBack)
{
    // The current state differs from the saved one in three ways: an attribute, an element it
    // doesn't have at all, and the text of the value.
    const Document current(valueOf("new"));
    const std::string state = fieldWith("presence='hidden'",
        "<border><edge thickness='4pt'/></border><value><text>old</text></value>");
    const Document saved(state);
    const XFAList deltas = makeRef<XFAListImpl>();
    current["s"].collectDeltas(saved["s"], deltas.get());
    // Without this, a list with no deltas would show up only as a failed comparison at the end.
    ASSERT_GT(deltas->getLength(), 0u);
    for (std::size_t i = 0; i < deltas->getLength(); ++i)
        castObject<XFADeltaImpl>(deltas->getItem(i))->restore();
    // Compared with a new document made from the same text and not with saved, so that a change to
    // saved while deltas were collected or restored can't hide a failure.
    EXPECT_TRUE(CompareXFANodes(&current["s"], &Document(state)["s"])) << current.save();
}
