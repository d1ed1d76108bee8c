/*
 * Merges small templates with small data and compares the resulting form and data trees, written
 * as compact outlines, with expected text. A template is put together from string fragments, Form
 * opens it with a data record, and the tests then read outline() for the form side and data() for
 * the data side. Most of the checks are about stability: what a merge or a script has put into the
 * data must be found again by a remerge, by a new layout or by a second form that opens the saved
 * XML. Many tests loop over an empty root and the matchTemplate attribute, so that one set of
 * expectations holds for both merge modes. Errors are collected with takeErrors() where the merge
 * goes on, and caught with errorOf() where it stops.
 */
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/merge/connection_data.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/template/containers/page_area.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using XFAMerge = pellumo::PluginTest;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// In an outline a field is its name, an equals sign and its value, so an empty field a reads "a=".
// A group puts its children in parentheses, as in "S(a=1 b=)".
const std::string a = fieldOf("a"), b = fieldOf("b");
const std::string withDefault = "<value><text>D</text></value>";
const std::string global = fieldOf("g", "<bind match='global'/>");
// This goes among the attributes of the root subform. An empty string in its place leaves the
// attribute out, which is how the loops over root switch between the two modes.
const std::string matchTemplate = "mergeMode='matchTemplate'";

// A stands before B in every set made here. The cases give the data with B first, so the outline
// shows whether the relation follows the template ("ordered" gives A, B) or the data ("choice" and
// "unordered" give B first).
std::string setOf(const std::string& relation, const std::string& occur)
{
    return "<subformSet relation='" + relation + "'><occur " + occur + "/>" + subformOf("A", a)
        + subformOf("B", b) + "</subformSet>";
}

// The suffix is added here, so callers pass "export" or "import" and the template gets exportOnly
// or importOnly. A container that takes part in both directions needs two of these elements.
std::string connect(const std::string& usage, const std::string& reference)
{
    return "<connect connection='ws' usage='" + usage + "Only' ref='" + reference + "'/>";
}

// The table entries are aggregates that may end early. An entry without dataAfter leaves that
// string empty, and check() takes the empty string to mean that the data aren't compared.
struct Case {
    const char* what;
    std::string content, data, form, dataAfter; // without the last, the data isn't looked at
    // Last, so that entries which need no description can leave it out. The loop over both modes
    // fills in root afterwards and leaves a description as it was.
    Form::Options options;
};

// Opens the case, compares both trees, then merges a second time. The second merge is checked for
// each case, also for those without dataAfter, because it is compared with the data the first
// merge left and not with a text in the table.
void check(const Case& c)
{
    // The root is part of the trace because the same case runs in both modes, and its name alone
    // wouldn't tell which of them failed.
    SCOPED_TRACE(c.what + c.options.root);
    const Form form(c.content, c.data, c.options);
    EXPECT_EQ(form.outline(), c.form);
    if (!c.dataAfter.empty()) {
        EXPECT_EQ(form.data(), c.dataAfter);
    }
    // None of the tabled cases may report an error on the way, even where data are left over or a
    // field finds nothing.
    EXPECT_THAT(form.takeErrors(), IsEmpty());
    // What it has made, it finds again.
    const std::string data = form.data();
    // A second merge that missed its own nodes would add new ones, for example a fourth "a" to the
    // data "(a=1 a=2 a=)" of the first case.
    form.model().remerge();
    EXPECT_EQ(form.data(), data);
}

}

// Three fields a with the values 1 and 2 give "(a=1 a=2 a=)": values are handed out in order and
// the third field gets a new empty node. New nodes go behind those that exist. A field a before
// two subforms a, with one group a in the data, therefore gives the form order "a= a(b=2) a(b=)"
// but the data order "a(b=2) a= a(b=)", since a field can't take a group. Data that are present
// but empty win over a default, while absent data are made from it.
TEST_F(XFAMerge, BothModesFindOrMakeTheirData)
{
    // The cases are copied, not taken by reference, because the elements of an initializer_list
    // are const and root has to be set in each.
    for (const std::string& root : {std::string(), matchTemplate})
        for (Case c : std::initializer_list<Case>{
                 {"namesakes", a + a + a, "<a>1</a><a>2</a>", "(a=1 a=2 a=)", "(a=1 a=2 a=)"},
                 {"a field and subforms of one name", a + subformOf("a", b) + subformOf("a", b),
                     "<a><b>2</b></a>", "(a= a(b=2) a(b=))", "(a(b=2) a= a(b=))"},
                 {"no data", subformOf("S", fieldOf("a", withDefault)) + b, "", "(S(a=D) b=)",
                     "(S(a=D) b=)"},
                 {"a group without content", subformOf("S", a) + b, "<S/><b>1</b>", "(S(a=) b=1)",
                     "(S(a=) b=1)"},
                 {"null data", fieldOf("a", withDefault), "<a/><x>1</x>", "(a=)"},
                 {"rows", rowsOf(a, "min='3' max='5'"), "<Row><a>1</a></Row><Row><a>2</a></Row>",
                     "(Row(a=1) Row(a=2) Row(a=))", "(Row(a=1) Row(a=2) Row(a=))"},
                 {"an empty row between others", rowsOf(a),
                     "<Row><a>1</a></Row><Row/><Row><a>2</a></Row>", "(Row(a=1) Row(a=) Row(a=2))",
                     "(Row(a=1) Row(a=) Row(a=2))"},
                 {"empty rows alone", rowsOf(a, "min='1' max='-1'"), "<Row/><Row/><Row/>",
                     "(Row(a=) Row(a=) Row(a=))", "(Row(a=) Row(a=) Row(a=))"},
                 {"empty rows around others", rowsOf(a), "<Row/><Row><a>1</a></Row><Row/>",
                     "(Row(a=) Row(a=1) Row(a=))", "(Row(a=) Row(a=1) Row(a=))"},
                 {"the only row is empty", rowsOf(a), "<Row/>", "(Row(a=))", "(Row(a=))"},
                 {"empty groups around the second of three",
                     subformOf("S", a) + subformOf("S", a) + subformOf("S", a),
                     "<S/><S><a>1</a></S><S/>", "(S(a=) S(a=1) S(a=))", "(S(a=) S(a=1) S(a=))"},
                 {"an empty group before the only one", subformOf("S", a), "<S/><S><a>1</a></S>",
                     "(S(a=1))"},
                 {"a namesake behind the rows", rowsOf(a) + a, "<Row><a>1</a></Row><a>2</a>",
                     "(Row(a=1) a=2)", "(Row(a=1) a=2)"},
                 {"initial", rowsOf(a, "min='1' initial='2' max='5'"), "<x>1</x>",
                     "(Row(a=) Row(a=))"},
                 {"max", rowsOf(a, "max='1'"), "<Row><a>1</a></Row><Row><a>2</a></Row>",
                     "(Row(a=1))"},
                 {"never", rowsOf(a, "min='0' max='0'"), "<Row><a>1</a></Row>", "()"},
                 {"references",
                     rowsOf(boundTo("$.l.i[*]") + fieldOf("a", boundTo("$.name"))
                         + fieldOf("b", boundTo("$record.top"))),
                     "<l><i><name>1</name></i><i x='1'><y>2</y></i></l><top>T</top>",
                     "(Row(a=1 b=T) Row(a= b=T))", "(l(i(name=1) i(@x=1 y=2 name=)) top=T)"},
                 {"a predicate", rowsOf(boundTo("$.i.[a &gt; 1]") + a),
                     "<i><a>1</a></i><i><a>2</a></i>", "(Row(a=2))"},
                 {"one row for ever", rowsOf(boundTo("$.i") + a), "<i><a>1</a></i>", "(Row(a=1))"},
                 {"flat rows", rowsOf(unbound + a), "<a>1</a><a>2</a>", "(Row(a=1) Row(a=2))"},
                 {"global", rowsOf(global), "<Row><x>1</x></Row><Row><y><g>G</g></y></Row>",
                     "(Row(g=G) Row(g=G))"},
                 {"a new global", subformOf("S", global) + global, "<x>1</x>", "(S(g=) g=)"},
                 {"an attribute", a + b, "<a b='2'>1</a>", "(a=1 b=2)", "(a=1(@b=2))"},
                 {"an attribute of a value that comes later",
                     fieldOf("b", boundTo("$.n.u") + withDefault) + fieldOf("a", boundTo("$.n")),
                     "", "(b=D a=)", "(n=(@u=D))"},
                 {"what is said to a validator", a + fieldOf("type"),
                     "<S xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:type='T'/>",
                     "(a= type=)"},
                 {"the row's own group", rowsOf(subformOf("S", boundTo("$") + a)),
                     "<Row><a>1</a></Row><Row><a>2</a></Row>", "(Row(S(a=1)) Row(S(a=2)))"},
                 {"a value for a selection",
                     fieldOf("m", "<ui><choiceList open='multiSelect'/></ui>"), "<m>x</m>", "(m=x)",
                     "(m(value=x))"},
                 {"a choice", setOf("choice", "max='-1'"), "<B><b>1</b></B><A><a>2</a></A>",
                     "((B(b=1)) (A(a=2)))"},
                 {"unordered", setOf("unordered", ""), "<B><b>1</b></B><A><a>2</a></A>",
                     "((B(b=1) A(a=2)))"},
                 {"ordered", setOf("ordered", "max='-1'"),
                     "<B><b>1</b></B><A><a>2</a></A><A><a>3</a></A>",
                     "((A(a=2) B(b=1)) (A(a=3) B(b=)))"},
                 {"described",
                     rowsOf(a, "min='2' max='-1'") + fieldOf("b", withDefault) + fieldOf("c"), "",
                     "(Row(a=) Row(a=) b=D c=)", "(b=D Row(a=) Row(a=))",
                     {.description = "<form><b/><Row dd:maxOccur='-1'><a/></Row></form>"}},
             }) {
            c.options.root = root;
            check(c);
        }
    // A plain value for a multiple selection is turned into a group that holds a child "value".
    // The tabled case sees this in the outline only, so here the XML itself is read.
    const Form chosen(fieldOf("m", "<ui><choiceList open='multiSelect'/></ui>"), "<m>x</m>");
    EXPECT_THAT(savedXML(*chosen.model().getDataModel()), HasSubstr("<m><value>x</value></m>"));
}

// These cases are about data that lie outside the container that asks. With the fields S.a and a
// and the values 1 and 2 at the outer level, the outer field takes 1, as it is at home there, and
// S.a reaches outwards for 2. That value is then moved into the group S, so the data end as "(a=1
// S(a=2))". A container with a reference of its own doesn't reach outwards: with S bound to $.S,
// the outer a=1 stays where it is and S.a is empty.
TEST_F(XFAMerge, ConsumedDataIsFoundFurtherOutAndNeverWiped)
{
    // Only the default mode is tested here, as root stays empty in these entries. A row is not
    // made merely to repeat a value that another field shows: rows of a and b beside a field a,
    // with one value a=1, give "(a=1)" without a row.
    for (const Case& c :
        std::initializer_list<Case>{
            {"a reference that starts around its own container",
                subformOf("S", fieldOf("a", boundTo("$.t")) + b), "<t>1</t>", "(S(a=1 b=))",
                "(t=1 b=)"},
            {"widening", subformOf("S", a + b), "<S><b>2</b></S><a>1</a>", "(S(a=1 b=2))",
                "(S(b=2 a=1))"},
            {"widening out of an empty group", subformOf("S", fieldOf("a", boundTo("$.a")) + b),
                "<a>1</a><S/><b>2</b>", "(S(a= b=2))", "(a=1 S(b=2 a=))"},
            {"rows of its own place before those of another", subformOf("S", rowsOf(a)) + rowsOf(a),
                "<S><Row><a>1</a></Row></S><Row><a>2</a></Row>", "(S(Row(a=1)) Row(a=2))",
                "(S(Row(a=1)) Row(a=2))"},
            {"no row for what another field shows", rowsOf(a + b) + a, "<a>1</a>", "(a=1)",
                "(a=1)"},
            {"no row for what a reference would repeat",
                rowsOf(fieldOf("b", boundTo("$record.a")) + fieldOf("c", boundTo("$.a"))) + a,
                "<a>1</a>", "(a=1)", "(a=1)"},
            {"a second value goes to whom nobody is before", subformOf("S", a) + a,
                "<a>1</a><a>2</a>", "(S(a=2) a=1)", "(a=1 S(a=2))"},
            {"two values, of which a reference repeats one", fieldOf("b", boundTo("$.a")) + a + a,
                "<a>1</a><a>2</a>", "(b=1 a=1 a=2)", "(a=1 a=2)"},
            {"no widening below a reference", subformOf("S", boundTo("$.S") + a),
                "<S><b>2</b></S><a>1</a>", "(S(a=))"},
            {"data for a child that is never made",
                rowsOf(unbound + subformOf("S", "<occur min='0' max='0'/>")), "<S><a>1</a></S>",
                "(Row())"},
            {"a shared value in rows", rowsOf(unbound + fieldOf("a", boundTo("$record.a"))),
                "<a>1</a>", "(Row(a=1))"},
            {"in a subform without data",
                subformOf("S", boundTo("$.S") + fieldOf("a", boundTo("$record.a"))), "<a>1</a>",
                "(S(a=1))"},
        })
        check(c);
}

// A merge that fails must leave the model so that opening again fails in the same way and doesn't
// build on the remains of the first attempt.
TEST_F(XFAMerge, BadFormsEndWithAMessageAndMergeAgain)
{
    // The first pair is spelled out so that the type of the list can be deduced; the other braces
    // then follow it. The three faults are a global and a plain field of one name, a field whose
    // reference names the group S, and two fields that show the same value but give it different
    // picture clauses.
    for (const auto& [content, message] :
        {std::pair{global + fieldOf("g"), XFAError::globalBindingExpected},
            {fieldOf("a", boundTo("$.S")), XFAError::wrongDataKind},
            {fieldOf("a", "<bind><picture>9</picture></bind>")
                    + fieldOf("b", "<bind ref='$.a'><picture>A</picture></bind>"),
                XFAError::secondPictureClause}}) {
        // packetsOf() only prepares the form. The merge happens in open(), where errorOf() can
        // catch its error.
        Form form(Form::packetsOf(content, "<S><x>1</x></S><a>1</a>"));
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(errorOf([&] { form.open(); }), message) << content;
            // The count is the same after both rounds, so the second attempt hasn't put another
            // tree beside that of the first.
            EXPECT_EQ(form.model().getChildCount(), 1);
        }
    }
    // The template has no subform at all, so there is nothing to start from. That is a message of
    // its own, not an empty form.
    Form empty(Form::Packets{xdpWith(templateOf(""))});
    EXPECT_EQ(errorOf([&] { empty.open(); }), XFAError::nothingToMerge);

    // An element name can't contain a space, so this field gets no data node. The merge carries
    // on: the field a still gets its node and one error is kept for the caller.
    const Form odd(fieldOf("1 st") + a);
    EXPECT_EQ(odd.data(), "(a=)");
    EXPECT_EQ(odd.takeErrors().size(), 1);
    // Asking the form model directly for a field gives null.
    EXPECT_FALSE(odd.model().createNode(XFATag::field));
}

// What is filled in must be there when the data is merged again.
TEST_F(XFAMerge, WhatIsFilledInIsFoundAgain)
{
    // For "home" this gives a field home that is bound to the number of the phone whose type
    // equals "home". Filling it in when there is no such phone has to make the type as well as the
    // number, or the condition would miss the value the next time.
    const auto phone = [](const std::string& type) {
        return fieldOf(type, boundTo("$.phone.[type == &quot;" + type + "&quot;].number"));
    };
    // With min='0' an empty list shows no rows, so the first row has to be made by a script, and
    // its data must go into lines.line for the reference to find them.
    const std::string row = "<occur min='0' max='-1'/>" + boundTo("$.lines.line[*]") + a;
    // Each entry goes through three states: form is the outline after the first merge, fill is the
    // script that changes it, and refilled is the outline expected both right after the script and
    // after the saved data have been opened again.
    struct Refilled {
        const char* what;
        std::string content, data, form, fill, refilled;
    };
    // New data have to fulfil the condition of the reference that led to them. For rows with t
    // equal to "i" and n equal to 1, addInstance must write both t and n, and it must also work if
    // the operands are turned round or "ne" and "<>" are used. Where the existing records keep the
    // tested value in an attribute, as in p with t='f', a new p for "h" has to be found by its t
    // as well.
    for (const std::string& root : {std::string(), matchTemplate})
        for (const Refilled& c :
            std::initializer_list<Refilled>{
                {"conditions that find nothing", phone("home") + phone("fax"), "", "(home= fax=)",
                    "home = 1 fax = 2", "(home=1 fax=2)"},
                {"a record without what the condition reads", phone("home"),
                    "<phone><number>1</number></phone><phone><type>home</type><number>2</number></"
                    "phone>",
                    "(home=2)", "home = 3", "(home=3)"},
                {"rows of a condition",
                    subformOf("T",
                        "<occur min='0' max='-1'/>"
                            + boundTo("$.r.[t eq &quot;i&quot; and $.n == 1]") + a)
                        + fieldOf("x"),
                    "<r><t>i</t><n>2</n></r><r><t>i</t><n>1</n><a>1</a></r>", "(T(a=1) x=)",
                    "_T.addInstance(1) T[1].a = 5", "(T(a=1) T(a=5) x=)"},
                {"rows of conditions that are written otherwise",
                    subformOf("T",
                        "<occur min='0' max='-1'/>" + boundTo("$.r.[t &lt;&gt; &quot;i&quot;]") + a)
                        + subformOf("U",
                            "<occur min='0' max='-1'/>" + boundTo("$.s.[&quot;i&quot; == t]") + a)
                        + subformOf("V",
                            "<occur min='0' max='-1'/>"
                                + boundTo("$.v.[t.value eq &quot;i&quot; and 0 ne n]") + a),
                    "", "()",
                    "_T.addInstance(1) _U.addInstance(1) _V.addInstance(1) T.a = 5 U.a = 6 V.a = 7",
                    "(T(a=5) U(a=6) V(a=7))"},
                {"a value of a condition on its attribute",
                    fieldOf("h", boundTo("$.p.[t == &quot;h&quot;]"))
                        + fieldOf("f", boundTo("$.p.[t == &quot;f&quot;]")),
                    "<p t='f'>1</p>", "(h= f=1)", "h = 2", "(h=2 f=1)"},
                {"rows of a condition on their attributes",
                    subformOf(
                        "T", "<occur min='0' max='-1'/>" + boundTo("$.r.[t == &quot;i&quot;]") + a),
                    "<r t='o' a='0'/><r t='i' a='1'/>", "(T(a=1))", "_T.addInstance(1) T[1].a = 5",
                    "(T(a=1) T(a=5))"},
                {"rows beside the empty one of another condition",
                    subformOf("T", "<occur min='1' max='-1'/>" + boundTo("$.r.[t == 1]") + a)
                        + subformOf("U", "<occur min='1' max='-1'/>" + boundTo("$.r.[t == 2]") + a),
                    "", "(T(a=) U(a=))", "_U.addInstance(1) T.a = 3 U.a = 4 U[1].a = 5",
                    "(T(a=3) U(a=4) U(a=5))"},
                {"rows with references beside their namesakes",
                    rowsOf(fieldOf("b", boundTo("$.a")) + fieldOf("x")) + a,
                    "<Row><a>1</a></Row><a>2</a>", "(Row(b=1 x=) a=2)",
                    "_Row.addInstance(1) Row[1].b = 3 Row[1].x = 4",
                    "(Row(b=1 x=) Row(b=3 x=4) a=2)"},
                {"groups that the data lack, beside namesakes of what they hold",
                    a
                        + subformOf("S",
                            fieldOf("a", boundTo("$.a"))
                                + subformOf("T", boundTo("$.T") + fieldOf("b", boundTo("$.b"))))
                        + subformOf("U",
                            "<occur min='0'/>" + boundTo("$.U[*]") + fieldOf("a", boundTo("$.a"))),
                    "<a>1</a><T><b>2</b></T>", "(a=1 S(a= T(b=)))", "S.a = 3 S.T.b = 4",
                    "(a=1 S(a=3 T(b=4)))"},
                {"an empty group beside namesakes of what it holds",
                    subformOf("S",
                        fieldOf("a", boundTo("$.a"))
                            + subformOf("T",
                                "<occur min='0' max='-1'/>" + boundTo("$.T[*]")
                                    + fieldOf("a", boundTo("$.a")))),
                    "<a>1</a><S/><T><a>3</a></T>", "(S(a=))", "S.a = 4", "(S(a=4))"},
                {"an empty list", subformOf("line", row), "<lines/>", "()",
                    "_line.addInstance(1) line.a = 5", "(line(a=5))"},
                {"an empty section", subformOf("S", boundTo("$.addr") + a), "<addr/>", "(S(a=))",
                    "S.a = 5", "(S(a=5))"},
                {"a value that a heading repeats", fieldOf("who", boundTo("$record.a")) + a,
                    "<a>1</a>", "(who=1 a=1)", "a = 2", "(who=2 a=2)"},
                {"an attribute that a value lacks",
                    fieldOf("a", boundTo("$.n")) + fieldOf("b", boundTo("$.n.u")), "<n>1</n>",
                    "(a=1 b=)", "b = 2", "(a=1 b=2)"},
                {"an attribute before its value",
                    fieldOf("b", boundTo("$.n.u")) + fieldOf("c", boundTo("$.n.v"))
                        + fieldOf("a", boundTo("$.n")),
                    "", "(b= c= a=)", "b = 2 c = 3 a = 1", "(b=2 c=3 a=1)"},
                {"an element beside an attribute of its name",
                    subformOf("S", a) + subformOf("T", fieldOf("b", boundTo("$.a"))),
                    "<S a='0'><a>1</a></S><T a='0'><a>2</a></T>", "(S(a=1) T(b=2))",
                    "S.a = 3 T.b = 4", "(S(a=3) T(b=4))"},
                {"rows that are named from the root of all packets",
                    subformOf("T",
                        "<occur min='0' max='-1'/>" + boundTo("xfa.datasets.data.form.l.r[*]") + a)
                        + fieldOf("b", boundTo("xfa.record.m.b"))
                        + fieldOf("c", boundTo("xfa.data.form.m.c")),
                    "<l><r><a>1</a></r></l>", "(T(a=1) b= c=)",
                    "_T.addInstance(1) T[1].a = 5 b = 6 c = 7", "(T(a=1) T(a=5) b=6 c=7)"},
                {"a hyphen behind a backslash", fieldOf("a", boundTo("$.e\\-m")), "", "(a=)",
                    "a = 1", "(a=1)"},
                {"an attribute", subformOf("S", a), "<S a='1'/>", "(S(a=1))", "S.a = 2",
                    "(S(a=2))"},
                {"rows of attributes", rowsOf(a + b), "<Row a='1' b='2'/><Row a='3' b='4'/>",
                    "(Row(a=1 b=2) Row(a=3 b=4))", "Row[1].b = 5", "(Row(a=1 b=2) Row(a=3 b=5))"},
            }) {
            // Only the cases that add rows are left out with matchTemplate. The others, which just
            // set values, run in both modes.
            if (!root.empty() && c.fill.find("addInstance") != std::string::npos)
                continue; // such a form has no scripts that add rows
            SCOPED_TRACE(c.what + root);
            const Form form(c.content, c.data, {.root = root});
            EXPECT_EQ(form.outline(), c.form);
            // The script runs here, as the argument of the trace, and its result is shown if a
            // later check fails. Without this line the form would never be filled.
            SCOPED_TRACE(form.run(c.fill));
            EXPECT_EQ(form.outline(), c.refilled);
            EXPECT_THAT(form.takeErrors(), IsEmpty());
            // The whole data model is saved, not just the record, as the second form gets it as a
            // packet.
            const std::string saved = savedXML(*form.model().getDataModel());
            // The data argument is empty and the saved text goes in through the options, so
            // whatever the second form shows has come from that text. The root must be the same,
            // or the other merge mode would read the data.
            Form again(Form::packetsOf(c.content, "", {.root = root, .packets = saved}));
            again.open();
            EXPECT_EQ(again.outline(), c.refilled) << saved;
        }

    // A reference that can't be parsed costs its own field the value and adds one error, while the
    // next field is merged as usual.
    const Form malformed(fieldOf("a", boundTo("$.[")) + b, "<b>1</b>");
    EXPECT_EQ(malformed.outline(), "(a= b=1)");
    EXPECT_THAT(malformed.takeErrors(), ElementsAre(XFAError::notApplicable));
}

// The limit counts what the template demands without data to match. Rows that the data call for
// are free, however many there are.
TEST_F(XFAMerge, RowsThatNoDataAsksForAreLimited)
{
    const std::string many = "min='2000000000' max='-1'";
    // Thirty levels with two rows each make 2 to the power of 30, more than a thousand million,
    // innermost rows. No single occur asks for more than two, so the count has to run across all
    // levels and not start anew in each.
    std::string nested = a, data;
    for (int i = 0; i < 30; ++i)
        nested = rowsOf(nested, "min='2' max='2'");
    // The 200 rows are twice the limit set below. The elements v lie between them and carry t as
    // an attribute, which the fields t near the end of the test read.
    for (int i = 0; i < 200; ++i)
        data += "<Row><a>1</a></Row><v t='" + std::to_string(i) + "'>1</v>";
    for (const std::string& root : {std::string(), matchTemplate}) {
        // The limit has to be lowered between the preparation of the form and open(), since open()
        // does the merge. The small number makes the failing cases stop early.
        const auto errorOfMerge = [&](const std::string& content, const std::string& data) {
            Form form(Form::packetsOf(content, data, {.root = root}));
            form.model().merge().mostUnaskedContainers = 100;
            return errorOf([&] { form.open(); });
        };
        // The third content pairs a reference to a single $.i, which makes at most one row in
        // spite of its large max, with rows that have a min of two thousand million. In the
        // fourth, two fields of each row name the same value.
        for (const std::string& content : {rowsOf(a, many), nested,
                 rowsOf(boundTo("$.i") + a, "max='2000000000'") + rowsOf(b, many),
                 rowsOf(a + fieldOf("again", boundTo("$.a")), many)})
            for (const char* data : {"", "<i><a>1</a></i>"})
                EXPECT_EQ(errorOfMerge(content, data), XFAError::limitReached)
                    << root << content << data;
        // 200 rows under a limit of 100 are no error, because each has its data. The fields b in
        // them, for which there are no data, don't use up the limit either.
        EXPECT_EQ(errorOfMerge(rowsOf(a + b), data), 0) << root;
    }

    // The two fields t take the attributes of the first two elements v, "0" and "1", although rows
    // lie between those elements.
    const Form form(rowsOf(a) + fieldOf("t") + fieldOf("t"), data);
    EXPECT_EQ(form.value("t[0]") + form.value("t[1]"), "01");
    // The form is already open here, so the lower limit only concerns what is added from now on.
    form.model().merge().mostUnaskedContainers = 100;
    EXPECT_EQ(errorOf([&] { form.rows().setInstances(2'000'000'000); }), XFAError::limitReached);
    // The 200 rows of the data stay and 50 are added before the limit stops the call. This fits a
    // count in which each new row uses two of the 100, one for itself and one for its field.
    EXPECT_EQ(form.rows().getCount(), 250);
    // From 250 to 290 rows are 40 more, or 80 containers by the same count. That this passes shows
    // that the count starts again with each call; a running total would already be used up.
    EXPECT_EQ(errorOf([&] { form.rows().setInstances(290); }), 0);
}

// xmllint reads the same XML without any knowledge of forms, so a value that was escaped wrongly
// or put in the wrong place shows up as a difference.
TEST_F(XFAMerge, AnotherReaderFindsTheSameValues)
{
    const pellumo::Workbench bench;
    // The text has what readers could treat differently: a letter beyond ASCII, an entity beside a
    // CDATA section, a comment between rows, and a row whose a comes after its parts.
    const std::string data = "<head no='7'><to>Zoë &amp; <![CDATA[<Co>]]></to></head>"
                             "<Row><a unit='kg'>1</a><part><n>x</n></part></Row><!-- none -->"
                             "<Row><part><n>y</n></part><part><n>z</n></part><a>2</a></Row>"
                             "<far><g>G</g></far>";
    const std::string content = subformOf("head", fieldOf("no") + fieldOf("to"))
        + rowsOf(a + fieldOf("unit") + global + fieldOf("to", boundTo("$record.head.to"))
            + rowsOf(boundTo("$.part[*]") + fieldOf("n")));
    // Form paths count from 0 and XPath counts from 1, so Row[1].Row[1].n belongs to
    // Row[2]/part[2]/n. The inner rows are named Row in the form but part in the data, because
    // they are bound by reference.
    const std::pair<const char*, const char*> places[] = {{"head.no", "head/@no"},
        {"head.to", "head/to"}, {"Row[0].unit", "Row[1]/a/@unit"}, {"Row[1].a", "Row[2]/a"},
        {"Row[1].g", "far/g"}, {"Row[1].to", "head/to"}, {"Row[1].Row[1].n", "Row[2]/part[2]/n"}};
    for (const std::string& root : {std::string(), matchTemplate}) {
        const Form form(content, data, {.root = root});
        // The query looks for form at any depth, so it serves the bare element as well as the
        // complete saved file. xmllint ends its output with a line break, which is why one is
        // added to the form's value.
        const auto compareWith = [&](const std::string& xml) {
            bench.write("in.xml", xml);
            for (const auto& [field, path] : places)
                EXPECT_EQ(form.value(field) + "\n",
                    bench.run(std::string("xmllint --xpath 'string(//form/") + path + ")' in.xml")
                        .output)
                    << root << field;
        };
        // Before anything is typed, both readers have to agree on the data as given.
        compareWith("<form>" + data + "</form>");
        // The typed text has angle brackets and an accented letter, which the saved file must
        // escape or encode. It ends with the data path, so two fields of one value, such as
        // head.to and Row[1].to, type the same text and the later one doesn't spoil the check of
        // the earlier.
        for (const auto& place : places)
            form.type(place.first, std::string("<é> ") + place.second);
        compareWith(form.save());
    }
}

// The description fixes order, choice and nullness of the data, and xmllint checks the outcome
// against a schema that demands the same.
TEST_F(XFAMerge, DataThatIsMadeOfADescriptionIsValid)
{
    const pellumo::Workbench bench;
    // The schema is strict where the merge could go wrong: an empty note is too short, card and
    // bank exclude each other, count must be a number or marked as nil, and each element has its
    // place in a sequence.
    bench.write("form.xsd", R"(<schema xmlns="http://www.w3.org/2001/XMLSchema">
      <element name="form"><complexType><sequence><element name="unshown"/>
        <element name="note" minOccurs="0"><simpleType><restriction base="string">
          <minLength value="1"/></restriction></simpleType></element>
        <choice><element name="card"/><element name="bank"/></choice>
        <element name="Row" maxOccurs="unbounded"><complexType><sequence><element name="a"/>
          <element name="count" type="int" nillable="true"/></sequence>
          <attribute name="unit"/></complexType></element>
        <element name="b"/></sequence></complexType></element></schema>)");
    // This is the same structure in the words of a data description. An empty note is to be left
    // out, an empty count is to be written with xsi:nil, and the group allows one of card and
    // bank.
    const std::string description
        = "<form><unshown/><note dd:minOccur='0' dd:nullType='exclude'/>"
          "<dd:group dd:model='choice'><card/><bank/></dd:group><Row dd:maxOccur='-1' unit=''>"
          "<a/><count dd:nullType='xsi'/></Row><b/></form>";
    // The fields stand in another order than the description: b comes first though its element is
    // last, and count comes before a. The field "undescribed" has a default that must stay out of
    // the data, for the schema has no element for it.
    const std::string content = b + fieldOf("undescribed", withDefault)
        + rowsOf(fieldOf("count") + fieldOf("unit") + a, "min='2' max='-1'") + fieldOf("bank")
        + fieldOf("note");
    for (const std::string& root : {std::string(), matchTemplate}) {
        const Form form(content, "", {.root = root, .description = description});
        // The record is written anew at each call, so the lambda judges the data as they are at
        // that moment. count holds the number of rows as xmllint prints it, with the line break.
        const auto expectValid = [&](const char* count) {
            bench.write("in.xml", savedXML(form.at("$record")));
            const auto outcome
                = bench.run("xmllint --schema form.xsd --xpath 'count(/form/Row)' in.xml");
            EXPECT_TRUE(outcome.succeeded) << root << outcome.errors << bench.read("in.xml");
            EXPECT_EQ(outcome.output, count) << root;
        };
        // The untouched form must be valid already, with the two rows that min asks for, without a
        // note and with each count marked as nil.
        expectValid("2\n");
        // Filling bank has to settle the choice in its favour, and the count that gets a value can
        // no longer be nil.
        form.run("note = \"n\" Row[1].count = 3 Row[1].unit = \"kg\" bank = \"B\"");
        expectValid("2\n");
        // Rows can't be added by script in this mode, so the rest is for the default mode only.
        if (root == matchTemplate)
            continue;
        form.run("_Row.addInstance() _Row.insertInstance(0) _Row.moveInstance(2, 3) "
                 "_Row.removeInstance(1) note = null");
        expectValid("3\n");
        EXPECT_EQ(form.run("$record.Row[2].count.value"), "3");
    }
}

// With initial='1' the first rows would normally start with one empty row. Data marked as an
// answer are taken to be complete, so the absence of rows in them counts and none is made. The
// unbound rows have no data that could say so and still get their initial one.
TEST_F(XFAMerge, DataThatHaveAllRowsGetNoOthers)
{
    const std::string rows = "min='0' initial='1' max='-1'";
    Form form(Form::packetsOf(rowsOf(a, rows) + rowsOf(unbound + b, rows), "<x>1</x>"));
    // This must be set before open(), as the merge in it decides about the rows.
    form.model().state().dataOrigin = XFAFormState::Origin::answer;
    form.open();
    EXPECT_EQ(form.outline(), "(Row(b=))");
}

// A merge that creates no data leaves even the record's own group out of the saved file. Typing
// into b then makes the group and b, but not the field a that nobody touched.
TEST_F(XFAMerge, DataThatIsNotToBeMadeIsSavedOnceItIsFilled)
{
    Form form(Form::packetsOf(a + b, "", {.root = matchTemplate}));
    form.model().doMerge({.createsData = false});
    // The second merge is there to show that it doesn't make the data either.
    form.model().remerge();
    EXPECT_THAT(savedXML(*form.model().getDataModel()), Not(HasSubstr("<form")));
    form.type("b", "2");
    EXPECT_THAT(savedXML(*form.model().getDataModel()), HasSubstr("<form><b>2</b></form>"));
}

TEST_F(XFAMerge, PropertiesAndItemsComeFromTheData)
{
    // The bindItems tag is left open on purpose: f adds a labelRef before closing it, and g closes
    // it at once.
    const std::string list = "<ui><choiceList/></ui><bindItems ref='$record.c[*]' valueRef='v' ";
    const Form form(
        fieldOf("f",
            list
                + "labelRef='l'/><setProperty ref='$record.tip' target='assist.toolTip'/>"
                  "<setProperty ref='$record.tip' target='validate.message.nullTest'/>"
                  "<setProperty ref='$record.tip' target='access'/><setProperty ref='$record.tip' "
                  "target='g.name'/>")
            + fieldOf("g", list + "/>")
            + "<draw name='d'><value><text/></value><setProperty ref='$record.tip' "
              "target='value.#text'/></draw>",
        "<c><l>one</l><v>1</v></c><c><l>two</l><v>2</v></c><tip>T</tip>");
    // In order, these are the second label of f (two), its second value (2), the first label of g,
    // which shows the value 1 for lack of a labelRef, the text of the draw (T) and the message of
    // f (T).
    EXPECT_EQ(form.run("Concat(f.getDisplayItem(1), f.getSaveItem(1), g.getDisplayItem(0), "
                       "d.rawValue, f.mandatoryMessage)"),
        "two21TT");
    // The tip has become the tool tip of f and so its accessible name. g has none and answers with
    // its own name, which the property aimed at g.name from within f hasn't changed.
    EXPECT_EQ(XFAFormModelImpl::getAccessibleName(&form.at("f")), "T");
    EXPECT_EQ(XFAFormModelImpl::getAccessibleName(&form.at("g")), "g");
    EXPECT_EQ(form.takeErrors().size(), 1); // "T" is no access
    // The label of the second entry is changed and the first entry is removed, both in the data
    // only. The final 1 gives the script a result that can be compared.
    EXPECT_EQ(
        form.run("$record.c[1].l.value = \"deux\" $record.nodes.remove(Ref($record.c[0])) 1"), "1");
    // The list has followed the data without a new merge: one item is left and it has the new
    // label.
    EXPECT_EQ(form.run("Concat(f.length, f.getDisplayItem(0))"), "1deux");
    // Items that come from the data aren't saved with the form as well.
    EXPECT_THAT(savedXML(form.model()), Not(HasSubstr("deux")));

    // This stands in for a database: it knows the connection "db" only and derives each column
    // from the name asked for.
    struct Database : XFAConnectionDataProvider {
        bool hasConnection(XFANodeImpl&, const xqString& name) override { return name == "db"; }
        std::vector<xqString> getColumn(
            XFANodeImpl&, const xqString&, const xqString& name) override
        {
            // The name also sets the length of the column, so "ll" gives two entries and "vvv"
            // three. The columns are unequal, and the two labels yield two items.
            return std::vector(name.length(), name);
        }
    };
    const Form fed(
        fieldOf(
            "f", "<ui><choiceList/></ui><bindItems connection='db' labelRef='ll' valueRef='vvv'/>"),
        "<f/>");
    fed.model().getDataModel()->setConnectionDataProvider(makeRef<Database>().get());
    // The provider is set after the form was merged, so the items can only be fetched by another
    // merge.
    fed.model().remerge();
    EXPECT_EQ(fed.run("Concat(f.length, f.getDisplayItem(1), f.getSaveItem(1))"), "2llvvv");
}

// Their references start in the data around the field, as that of its "bind" does.
TEST_F(XFAMerge, PropertiesAndItemsComeFromTheRowAround)
{
    // The label reference "$" means the item node itself, so each c gives its own text as the
    // label.
    const std::string fed = "<ui><choiceList/></ui><bindItems ref='$.c[*]' labelRef='$'/>"
                            "<setProperty ref='$.tip' target='assist.toolTip'/>";
    const Form form(rowsOf(fieldOf("f", fed) + fieldOf("g", fed + "<bind match='none'/>")
                        + fieldOf("h", fed + boundTo("$.x"))
                        + fieldOf("further",
                            "<ui><choiceList/></ui><bindItems ref='$.parent.d[*]' labelRef='$'/>")),
        "<Row><c>1</c><tip>A</tip></Row><Row><c>2</c><c>3</c><tip>B</tip></Row><d>4</d>");
    // The three fields differ in their bind: by name, none at all, and a reference to $.x. Each
    // must still read c and tip of its own row, so for the second row the result is two items, the
    // second of them 3, and the tool tip B.
    for (const std::string name : {"f", "g", "h"}) {
        const std::string field = "Row[1]." + name;
        EXPECT_EQ(form.run("Concat(" + field + ".length, " + field + ".getDisplayItem(1), " + field
                      + ".assist.toolTip)"),
            "23B")
            << name;
    }
    // The element d exists one level above the rows, but a reference that climbs there by way of
    // parent yields no items.
    EXPECT_EQ(form.run("Row[1].further.length"), "0");
}

// Who reads the data finds "n" and "s" in the attributes of each row.
TEST_F(XFAMerge, NewRowsAreWrittenAsTheOthers)
{
    // The first Row has neither n nor s and its in has no m; only the second shows that these are
    // attributes. The field r reads s by reference, so the attribute takes the name from the
    // reference and not from the field.
    Form form(rowsOf(fieldOf("n") + a + fieldOf("r", boundTo("$.s")) + "<subform name='in'>"
                  + fieldOf("m") + "</subform>"),
        "<Row><a>1</a><in/></Row><Row n='1' s='2'><a>1</a><in m='3'/></Row>");
    // The new row comes last, as Row[2], behind the two from the data.
    form.run("_Row.addInstance(1)");
    form.type("Row[0].n", "4");
    form.type("Row[2].n", "5");
    form.type("Row[2].r", "6");
    form.type("Row[2].in.m", "7");
    const std::string saved = savedXML(*form.model().getDataModel());
    // Even a row of the data that lacked the attribute gets it as an attribute, after the example
    // of its neighbour.
    EXPECT_THAT(saved, HasSubstr("<Row n='4'>"));
    // The new row follows the others down to its inner group, while a, which is an element in
    // them, stays an element.
    EXPECT_THAT(saved, HasSubstr("<Row n='5' s='6'><a/><in m='7' "));
}

// The merge makes empty nodes for what the data lack, and these must not show up in the saved file
// until a user fills something in there.
TEST_F(XFAMerge, WhatNobodyHasFilledInIsNotSaved)
{
    // A calculated value alone doesn't count as filled in: the second row has sum=2 from the start
    // and still isn't saved.
    const std::string row = rowsOf(a + fieldOf("sum", calculation("1 + 1")), "min='1' max='-1'");
    const Form form(
        row + row + b + fieldOf("home", boundTo("$.phone.[type == &quot;home&quot;].number")),
        "<Row><a>1</a></Row>");
    // A lambda, because the data have to be saved anew after each change.
    const auto saved = [&] { return savedXML(*form.model().getDataModel()); };
    form.type("b", "2");
    EXPECT_EQ(form.outline(), "(Row(a=1 sum=2) Row(a= sum=2) b=2 home=)");
    EXPECT_THAT(saved(), Not(HasSubstr("phone")));
    // Two closing tags of Row would mean that the second, untouched row was saved.
    EXPECT_THAT(saved(), Not(ContainsRegex("Row.*</Row.*</Row")));
    form.type("Row[1].a", "3");
    form.type("home", "4");
    // With a typed, the whole row is saved, including the sum that was held back before. The
    // patterns allow for attributes in the tags.
    EXPECT_THAT(saved(), ContainsRegex("<a[^<]*>3</a[^<]*><sum[^<]*>2</sum"));
    // Typing the number must also save the type that the condition tests, or the value couldn't be
    // found again.
    EXPECT_THAT(saved(), ContainsRegex("<type[^<]*>home</type[^<]*><number[^<]*>4</number"));
}

TEST_F(XFAMerge, ConditionsFindTheirRecordsAmongMany)
{
    std::string records;
    // Record i has the key i and the value 2 * i, except that the keys 7 and 8 are written "007"
    // and "k8". A lookup by number and one by text thus need different comparisons.
    for (int i = 0; i < 40; ++i)
        records += "<r><k>"
            + std::string(i == 7 ? "00"
                    : i == 8     ? "k"
                                 : "")
            + std::to_string(i) + "</k><v>" + std::to_string(i * 2) + "</v></r>";
    // A number is passed as it is and a text with its quotes escaped, since the reference becomes
    // part of the template's XML.
    const auto find = [](const std::string& name, const std::string& asked) {
        return fieldOf(name, boundTo("$.r.[k == " + asked + "].v"));
    };
    // Asked as the number 7, "007" matches and gives 14; "k8" gives 16 and "9" as text gives 18.
    // No record has "k99", so the two fields that ask for it must share one new record, and typing
    // into the first shows in the second as well. The field less finds k8, but its value 16 is not
    // below 3.
    for (const std::string& root : {std::string(), matchTemplate}) {
        const Form form(find("n", "7") + find("t", "&quot;k8&quot;") + find("q", "&quot;9&quot;")
                + find("new", "&quot;k99&quot;") + find("again", "&quot;k99&quot;")
                + find("less", "&quot;k8&quot; and v &lt; 3"),
            records, {.root = root});
        form.type("new", "N");
        // The first 34 characters end right behind the name less, so its value isn't compared.
        EXPECT_EQ(form.outline().substr(0, 34), "(n=14 t=16 q=18 new=N again=N less") << root;
    }
}

// The reference ends in line without an asterisk, so it names a single node. The first row can
// have it, but a second row has to share it, and that is reported.
TEST_F(XFAMerge, ARowThatSharesItsDataSaysSo)
{
    const Form form(subformOf("line", "<occur min='0' max='-1'/>" + boundTo("$.lines.line") + a),
        "<lines xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:nil='true'/>");
    form.run("_line.addInstance(1)");
    EXPECT_THAT(form.takeErrors(), IsEmpty());
    // The list was marked as nil. Once it has a row the mark would contradict its content, so it
    // has to go.
    EXPECT_THAT(savedXML(*form.model().getDataModel()), Not(HasSubstr("nil")));
    form.run("_line.addInstance(1)");
    EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::notApplicable));
}

// Export and import use different names: the field a goes out as v and comes back as w, and the
// rows go out as q.r and come back as out.
TEST_F(XFAMerge, AWebServiceGetsAndGivesValues)
{
    const std::string content
        = rowsOf(connect("export", "q.r[*]") + connect("import", "out[*]")
              + fieldOf("a", connect("export", "$.v") + connect("import", "$.w")))
        + fieldOf("b",
            connect("import", "sum")
                + "<ui><choiceList/></ui><bindItems ref='$record.Row[*]' valueRef='a'/>");
    // The description says that r may repeat, so the two rows can become two elements r in the
    // request.
    Form form(Form::packetsOf(content, "<Row><a>1</a></Row><Row><a>2</a></Row>",
        {.description = "<ws><q><r dd:maxOccur='-1'><v/></r></q></ws>"}));
    // The description gets its name here, before the form is opened, because buildConnectionData()
    // asks for it by this name.
    static_cast<XFANodeImpl&>(*form.xfa->resolveNode("!dataDescription"))
        .getXMLElement()
        ->setAttributeNS(InternAtom(XFANamespace::dataDescription), "dd:name"_xa, "request"_xa);
    form.open();
    XFAConnectionData connection(form.model(), "ws");
    // Building twice must give the same as building once. A second call that added to the first
    // would leave four elements r.
    for (int call = 0; call < 2; ++call)
        connection.buildConnectionData("request");
    EXPECT_EQ(
        outline(*connection.findGroup()->getParent()), "connectionData(ws(q(r(v=1) r(v=2))))");

    xqFixedMemoryStreamFile answer(
        "<ws><out><w>7</w></out><out><w>8</w></out><out><w>9</w></out><sum>24</sum></ws>");
    // The answer takes the place of the request in the same group, where the import looks for it.
    connection.findGroup()->loadXML(answer, true, XFALoadMode::replaceAll);
    // The field b comes after the rows, so an import that wrote as it went would have changed both
    // rows before it failed. The unchanged outline shows that a refused import changes nothing.
    form.at("b").setAccessDenied(true);
    EXPECT_EQ(errorOf([&] { connection.importConnectionData(); }), XFAError::notAllowed);
    EXPECT_EQ(form.outline(), "(Row(a=1) Row(a=2) b=)");
    form.at("b").setAccessDenied(false);
    // A plain import only fills what is there: the two rows get 7 and 8, and the third element out
    // has no row to go to.
    connection.importConnectionData();
    EXPECT_EQ(form.data(), "(Row(a=7) Row(a=8) b=24)");

    // A merge with the connection also makes rows. The 9 gets a new Row, whose data go to the end,
    // behind b.
    form.model().doMerge({.connection = "ws"});
    EXPECT_EQ(form.data(), "(Row(a=7) Row(a=8) b=24 Row(a=9))");
    // The items of b are read from the rows, so the list has grown with them.
    EXPECT_EQ(form.field("b").getItemCount(), 3);

    // Shorter answers take rows away as well: first to a single row, then to none, with b still
    // taking its sum.
    for (const auto& [fewer, data] :
        {std::pair{"<ws><out><w>5</w></out><sum>5</sum></ws>", "(Row(a=5) b=5)"},
            {"<ws><sum>0</sum></ws>", "(b=0)"}}) {
        xqFixedMemoryStreamFile text(fewer);
        connection.findGroup()->loadXML(text, true, XFALoadMode::replaceAll);
        form.model().doMerge({.connection = "ws"});
        EXPECT_EQ(form.data(), data);
    }
}

// Only what the answer contains is written. The field a imports "absent", which isn't in the
// answer, so it keeps its value. The field b is bound to own, so pick goes there, and the element
// that happens to be called b stays as it was.
TEST_F(XFAMerge, AnAnswerGoesIntoTheDataThatWasThere)
{
    // Neither button has a reference or a name in the data; the group g holds the value, and 2 is
    // the item of the second button.
    const std::string buttons = fieldOf("x", "<ui><checkButton/></ui><items><text>1</text></items>")
        + fieldOf("y", "<ui><checkButton/></ui><items><text>2</text></items>");
    for (const std::string& root : {std::string(), matchTemplate}) {
        const Form form("<exclGroup name='g'>" + connect("import", "pick") + buttons
                + "</exclGroup>" + fieldOf("a", connect("import", "absent"))
                + fieldOf("b", boundTo("$.own") + connect("import", "pick")),
            "<g>1</g><a>kept</a><own>old</own><b>other</b>", {.root = root});
        XFAConnectionData connection(form.model(), "ws");
        // Built for its side effect: this makes the group that the answer is loaded into next.
        connection.buildConnectionData({});
        xqFixedMemoryStreamFile answer("<ws><pick>2</pick></ws>");
        connection.findGroup()->loadXML(answer, true, XFALoadMode::replaceAll);
        form.model().doMerge({.connection = "ws"});
        EXPECT_EQ(form.outline(), "(g=2 a=kept b=2)") << root;
        EXPECT_EQ(form.data(), "(g=2 a=kept own=2 b=other)") << root;
    }
}

// Page contents are thrown away and made again with each layout. The fields cover the ways a value
// can be kept: bound data, unbound plain and rich text, a default, and calculations with and
// without data.
TEST_F(XFAMerge, WhatIsTypedOnAPageOutlastsItsLayout)
{
    const std::string rich = "<value><exData contentType='text/html'/></value>";
    const Form form("<pageSet><pageArea name='P'>" + a + fieldOf("b", unbound)
        + fieldOf("c", unbound + "<value><text>C</text></value>") + fieldOf("d", unbound + rich)
        + fieldOf("e", unbound + calculation("a")) + fieldOf("f", calculation("a"))
        + "</pageArea></pageSet>");
    auto& set = static_cast<XFAPageSetImpl&>(*form.xfa->resolveNode("$template.form.pageSet"));
    // One round of layout: drop the old pages, make the set and then its pages, and calculate
    // last, since e and f take their value from the a of their own page.
    const auto layOut = [&](int pages) {
        form.model().discardLayoutInstances();
        form.model().createPageSet(set);
        while (pages-- > 0)
            form.model().createPageArea(static_cast<XFAPageAreaImpl&>(*set.getFirstChild()));
        form.model().runCalculations(true, nullptr);
    };
    layOut(2);
    form.type("pageSet.P.a", "typed");
    // On the first page c is emptied, which must not bring back its default C, and f is marked as
    // overridden so that its calculation doesn't replace the 9.
    form.run("pageSet.P[1].b = \"B\" pageSet.P.c = \"\" pageSet.P.d.value.exData.loadXML(\"<body "
             "xmlns='http://www.w3.org/1999/xhtml'><p>R</p></body>\", 0) "
             "pageSet.P.f.value.override = \"1\" pageSet.P.f = 9");
    // The layout with one page in the middle is the hard case: the second page isn't made at all
    // there, yet its b=B has to be back in the third round.
    for (const int pages : {2, 1, 2}) {
        layOut(pages);
        EXPECT_EQ(form.outline(),
            pages == 1 ? "((P(a=typed b= c= d=R e=typed f=9)))"
                       : "((P(a=typed b= c= d=R e=typed f=9) P(a= b=B c=C d= e= f=)))");
    }
    // The values also outlast a new merge of the whole form.
    form.model().remerge();
    layOut(1);
    EXPECT_EQ(form.outline(), "((P(a=typed b= c= d=R e=typed f=9)))");
    // A reset forgets them: the default of c returns, and e and f are empty again because a is.
    form.model().resetFields();
    layOut(1);
    EXPECT_EQ(form.outline(), "((P(a= b= c=C d= e= f=)))");
}

// What stands on all pages shows the same data, unless scripts fill it on each.
TEST_F(XFAMerge, PagesThatMatchTheTemplateHaveANumberEach)
{
    // The script makes the difference between the two fields: n has one and gets a value for each
    // page, while a has none and shows the single A on all three.
    Form form("<pageSet><pageArea name='P'>" + fieldOf("n", logs("initialize")) + a
            + "</pageArea></pageSet>",
        "<a>A</a>", {.root = matchTemplate});
    auto& set = static_cast<XFAPageSetImpl&>(*form.xfa->resolveNode("$template.form.pageSet"));
    for (int layout = 0; layout < 2; ++layout) {
        form.model().discardLayoutInstances();
        form.model().createPageSet(set);
        for (const char* number : {"1", "2", "3"}) {
            form.model().createPageArea(static_cast<XFAPageAreaImpl&>(*set.getFirstChild()));
            // The digit before the page number is its index, so "1" goes to P[0].
            form.type(std::string("pageSet.P[") + char(number[0] - 1) + "].n", number);
        }
        EXPECT_EQ(form.outline(), "((P(n=1 a=A) P(n=2 a=A) P(n=3 a=A)))");
    }
    // The second layout found the three values of the first again, otherwise there would be six.
    EXPECT_EQ(form.data(), "(a=A n=1 n=2 n=3)");
}

// The fields reach for the data by name, in rows, globally, and by references to the record and to
// the whole data, so that each of these ways is shown to write nothing beside the encrypted
// element.
TEST_F(XFAMerge, AnEncryptedRecordOpensEmptyAndGetsNoPlainData)
{
    const std::string content = subformOf("S", a) + rowsOf(b + global, "max='-1'")
        + fieldOf("r", boundTo("$record.x")) + fieldOf("d", boundTo("$data.form.x"));
    for (const std::string& root : {std::string(), matchTemplate}) {
        Form form(Form::Packets{
            xdpWith(templateOf("<subform name='form' " + root + ">" + content + "</subform>")
                + datasetsOf("<EncryptedData xmlns='http://www.w3.org/2001/04/xmlenc#'/>"))});
        // Saved before open(), so that the later comparison also covers what the first merge might
        // add.
        const std::string before = savedXML(*form.model().getDataModel());
        form.open();
        // The script fills four fields and merges again. The values are gone afterwards because
        // they had nowhere to be kept.
        form.run("S.a = 1 Row.g = 2 r = 3 d = 4 xfa.form.remerge()");
        EXPECT_EQ(form.outline(), "(S(a=) Row(b= g=) r= d=)") << root;
        EXPECT_EQ(savedXML(*form.model().getDataModel()), before) << root;
    }
}

// Pages, inner page sets and repeated subforms are made on request and dropped again, twice, with
// the same outcome both times.
TEST_F(XFAMerge, TheLayoutGetsPagesAndLeaders)
{
    Form form("<pageSet><pageArea name='P'>" + fieldOf("n", logs("initialize"))
            + subformOf("S", global) + "</pageArea><pageSet name='inner'/></pageSet>" + a
            + "<proto><subform name='L' id='l'>" + logs("initialize")
            + fieldOf("c", unbound + calculation("a")) + "</subform></proto>",
        "<a>A</a><n>1</n><n>2</n><g>G</g>");
    XFAFormModelImpl& model = form.model();
    auto& sets = static_cast<XFAPageSetImpl&>(*form.xfa->resolveNode("$template.form.pageSet"));
    auto& page = static_cast<XFAPageAreaImpl&>(*sets.getFirstChild());
    for (int layout = 0; layout < 2; ++layout) {
        // The set is kept in a variable because the inner sets made below must have this very
        // object as their parent.
        const auto set = model.createPageSet(sets);
        model.createPageArea(page);
        model.createPageArea(page);
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(model.createPageSet(static_cast<XFAPageSetImpl&>(*sets.getLastChild()))
                          ->getParent(),
                set.get());
        // An unknown id gives null instead of an error.
        EXPECT_FALSE(model.getLayoutInstance("#none", form.at("$"), false));
        // With true the instance stays outside the form: it has no parent, is absent from the
        // outline below, and its initialize script doesn't appear in the log.
        EXPECT_FALSE(model.getLayoutInstance("#l", form.at("$"), true)->getParent());
        model.getLayoutInstance("#l", form.at("$"), false);
        model.initializeNewInstances();
        // The first call has dealt with all new instances, so the second has nothing to do and
        // says so.
        EXPECT_FALSE(model.initializeNewInstances());
        form.settle();
        // One entry for each of the two pages and one for the L that was put into the form.
        EXPECT_THAT(form.takeLog(), ElementsAre("initialize n", "initialize n", "initialize L"));
        EXPECT_EQ(form.outline(), "(a=A (P(n=1 S(g=G)) P(n=2 S(g=G)) inner() inner()) L(c=A))");
        // The page was made from a template with one S, so there must be exactly one child named
        // _S.
        EXPECT_EQ(form.at("pageSet.P[1]").countChildren("_S"_xa, XFABy::name), 1);
        // This takes away the repeated subform; the pages go with the discard that follows.
        model.removeLayoutSubforms(form.at("$"));
        EXPECT_THAT(form.outline(), Not(HasSubstr("L(")));
        model.discardLayoutInstances();
        EXPECT_EQ(form.outline(), "(a=A)");
    }
    // Each page made a group S of its own, though its field is global and reads g. There are two
    // after two layouts and not four, so the second layout used them again.
    EXPECT_EQ(form.data(), "(a=A n=1 n=2 g=G S() S())");
}

// The copy is placed beside the original and calculated there, so p shows 1 in it and 0 in the
// original, while a is the same in both.
TEST_F(XFAMerge, ARepeatedHeadingSaysWhatItSaysInItsPlace)
{
    Form form("<subform name='H' id='h'>" + a
            + fieldOf("p", unbound + calculation("$.parent.index")) + "</subform>",
        "<H><a>A</a></H>");
    for (int layout = 0; layout < 2; ++layout) {
        form.model().getLayoutInstance("#h", form.at("$"), false);
        form.model().initializeNewInstances();
        form.settle();
        EXPECT_EQ(form.outline(), "(H(a=A p=0) H(a=A p=1))");
        form.model().discardLayoutInstances();
    }
    // The copies share the data of the original: two layouts have added no second H.
    EXPECT_EQ(form.data(), "(H(a=A))");
}
