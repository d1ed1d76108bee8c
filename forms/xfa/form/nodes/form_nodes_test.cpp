/*
 * Tests how fields, exclusion groups, repeated rows and manifests behave in small forms that are
 * built from template and data strings. The tests type values, run scripts or call the instance
 * manager, and then compare the values of the form with its data, where "(a=1 Row(q=2))" stands
 * for nested nodes. Many check both directions, as a value may come from the form or from the
 * data. Errors and log entries pile up in the form until they are taken, so the order of those
 * calls is part of a test.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "pellumo/testing/plugin_test.h"

#include <gmock/gmock.h>
#include <numeric>
#include <random>

using namespace XFATesting;
using XFAInstanceManager = pellumo::PluginTest;
using XFAFormValues = pellumo::PluginTest;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

std::string dataXML(const Form& form)
{
    return savedXML(form.at("$record"));
}

// The one item is the on value. There is none for off, and a member that is off reads as null.
std::string button(const std::string& name, const std::string& value)
{
    return fieldOf(name, "<ui><checkButton/></ui><items><text>" + value + "</text></items>");
}

}

// Else it would be found elsewhere when the form is opened again, or something else in its place.
TEST_F(XFAFormValues, WhatIsClosedStaysWhereItIsFoundAndSeen)
{
    const Form form(fieldOf("a") + "<subform name='Part'>" + fieldOf("b") + "</subform>",
        "<x>0</x><a>1</a><a>2</a><Part><b>3</b></Part><Part><b>4</b></Part>");
    // Closed are the b of the first Part and the second a. The first a and the second Part stay
    // open, so a refusal below comes from what the change would do to its closed neighbours.
    form.at("$record.Part[0].b").setAccessDenied(true);
    form.at("$record.a[1]").setAccessDenied(true);
    const std::string before = form.data();
    // Most of these would change the index of something closed: a clone put before a[0] makes a[1]
    // into a[2], removing or appending a[0] makes it a[0], and x renamed to "a" stands before
    // both. Others would rename the closed part or change how it is seen.
    for (const char* change :
        {"$record.nodes.insert(Ref($record.a[0].clone(1)), Ref($record.a[0]))",
            "$record.nodes.insert(Ref($record.Part[1]), Ref($record.Part[0]))",
            "$record.nodes.remove(Ref($record.a[0]))", "$record.nodes.append(Ref($record.a[0]))",
            "$record.nodes.append(Ref($record.Part[0]))", "$record.Part[0].name = \"q\"",
            "$record.x.name = \"a\"", "$record.x.name = \"Part\"",
            "$record.setAttribute(\"5\", \"a\")",
            "$data.nodes.insert(Ref($record.x), Ref($record))", "Part.presence = \"hidden\"",
            "Part.name = \"q\"", "Part.h = \"1pt\"",
            "Part.setAttribute(\"-print\", \"relevant\")"}) {
        EXPECT_THAT(
            form.run(change), testing::AnyOf(HasSubstr("not allowed"), HasSubstr("permission")))
            << change;
        // A refused change must not leave half of its work behind.
        EXPECT_EQ(form.data(), before) << change;
    }
    // The errors of the refused changes are dropped, so that the next loop sees its own alone.
    form.takeErrors();
    // These leave the closed nodes their index: a clone at the end comes after a[1], and Part[1]
    // comes after the closed Part[0]. The order counts, since y exists only after x is renamed.
    for (const char* change : {"$record.nodes.append(Ref($record.a[0].clone(1)))",
             "$record.x.name = \"y\"", "$record.nodes.insert(Ref($record.y), Ref($record.Part[0]))",
             "$record.nodes.remove(Ref($record.Part[1]))", "Part.presence = \"visible\"",
             "Part.access = \"readOnly\""}) {
        const std::string answer = form.run(change);
        EXPECT_THAT(form.takeErrors(), IsEmpty()) << change << ": " << answer;
    }
}

TEST_F(XFAFormValues, ValueAndDataFollowEachOther)
{
    // The fields a and same share one data node, day is stored by a picture, and length is
    // calculated from bare without data of its own.
    const Form form(
        fieldOf("a", "<value><text>D</text></value><caption><value><text/></value></caption>")
            + fieldOf("same", boundTo("$.a"))
            + fieldOf("day", "<value><date/></value><bind><picture>DD.MM.YYYY</picture></bind>")
            + fieldOf("bare") + fieldOf("length", unbound + calculation("Len(bare)")),
        "<a>1</a><day>29.02.2024</day><bare>xx</bare>");
    // The picture works both ways: "29.02.2024" is read as 2024-02-29, and the typed 2025-01-31 is
    // written as "31.01.2025".
    EXPECT_EQ(form.value("day"), "2024-02-29");
    form.type("day", "2025-01-31");
    form.type("same", "2");
    // A caption has a value as well, but its text must not reach the data of the field, where a is
    // still 2 below.
    form.run("a.caption.value.#text.value = \"caption\"");
    EXPECT_EQ(dataXML(form), "<form><a>2</a><day>31.01.2025</day><bare>xx</bare></form>");
    // One change in the data reaches both fields, hence "33".
    form.run("$record.a.value = \"3\"");
    EXPECT_EQ(form.value("a") + form.value("same"), "33");
    EXPECT_EQ(form.run("$form.formNodes(Ref($record.a)).length"), "2");

    // Access belongs to the shared data node: closing it closes the fields bound to it, also after
    // a new merge, and opening it through one field opens the other.
    form.at("$record.a").setAccessDenied(true);
    EXPECT_TRUE(form.at("same").isAccessDenied());
    form.model().remerge();
    EXPECT_TRUE(form.at("same").isAccessDenied());
    EXPECT_EQ(form.at("same").getText(XFATag::access), "readOnly");
    form.at("same").setAccessDenied(false);
    EXPECT_FALSE(form.at("a").isAccessDenied());

    form.model().resetFields(&form.at("bare"));
    form.model().resetFields(&form.at("a"));
    // The calculation of length waits for the change of bare and has to run before it is read.
    form.settle();
    // The default "D" is back in the data and bare is empty, while day was not reset. It appears
    // here by its value, not by the picture used in the XML.
    EXPECT_EQ(form.data(), "(a=D day=2025-01-31 bare=)");
    EXPECT_EQ(form.value("length"), "null");
}

TEST_F(XFAFormValues, DaysAndTimesOfDataAreAsTyped)
{
    // The entries are the kind of content, the text in the data and the value expected in the
    // field. A zone or a midnight time after a day is dropped without moving the day, a time gets
    // its seconds, and thousandths stay unless they are zero. What is no full day or time comes
    // through unchanged.
    for (const auto& [kind, given, value] : std::initializer_list<std::array<std::string, 3>>{
             {"date", "2026-03-05+01:00", "2026-03-05"},
             {"date", "2026-03-05T00:00:00+01:00", "2026-03-05"},
             {"date", "2026-03-05Z", "2026-03-05"},
             {"date", "2026-03-05-late", "2026-03-05-late"},
             {"date", "20260305", "2026-03-05"},
             {"date", "2026-03", "2026-03"},
             {"time", "08:00", "08:00:00"},
             {"time", "0800", "08:00:00"},
             {"time", "08:00:00.0000000", "08:00:00"},
             {"time", "08:00:00.250", "08:00:00.250"},
             {"time", "2026-12-01T08:00:00", "08:00:00"},
             {"time", "late", "late"},
         }) {
        const Form form(fieldOf("a", "<value><" + kind + "/></value>"), "<a>" + given + "</a>");
        EXPECT_EQ(form.value("a"), value) << given;
        EXPECT_EQ(form.run("$record.a.value"), given); // until it is changed
    }
}

TEST_F(XFAFormValues, RichTextImagesAndSelectionsReachTheData)
{
    const std::string body = std::string("<body xmlns='") + XFANamespace::xhtml + "'>";
    const std::string multi
        = "<ui><choiceList open='multiSelect'/></ui><items><text>x</text><text>y</text></items>";
    // The field made has no data at first, so its two default lines must create a group with two
    // values. The field empty has an element without values.
    const Form form(fieldOf("r", "<value><exData contentType='text/html'/></value>")
            + fieldOf("i", "<value><image/></value>") + fieldOf("linked", "<value><image/></value>")
            + fieldOf("m", multi) + fieldOf("empty", multi)
            + fieldOf("made", multi + "<value><exData>x\ny</exData></value>"),
        "<r>" + body
            + "<p>rich</p></body></r><i xfa:contentType='application/pdf'>QQ==</i>"
              "<linked href='a.png'/><m k='1'><value>y</value></m><empty/>");
    // Just the image of type "application/pdf" is reported, and it is loaded nevertheless, as
    // i=QQ== shows.
    EXPECT_THAT(form.takeErrors(), ElementsAre(XFAError::contentTypeMismatch));
    EXPECT_EQ(form.outline(), "(r=rich i=QQ== linked=a.png m=y empty= made=x\ny)");
    EXPECT_THAT(dataXML(form), HasSubstr("<made><value>x</value><value>y</value></made>"));

    // Plain text has to replace the markup completely, and the markup loaded next has to replace
    // the text.
    form.type("r", "plain");
    EXPECT_THAT(dataXML(form), HasSubstr("<r>plain</r>"));
    xqFixedMemoryStreamFile rich("<body xmlns='http://www.w3.org/1999/xhtml'><b>new</b></body>");
    GetXFAValueContent(form.field("r")).loadXML(rich, false);
    EXPECT_THAT(dataXML(form), HasSubstr("<r>" + body + "<b>new</b></body></r>"));

    // A new file name alone must reach the data, although the image has no text.
    form.run("linked.value.image.href = \"b.png\"");
    EXPECT_THAT(dataXML(form), HasSubstr("href='b.png'"));

    // A newly selected item is added after those selected before: x follows y, although it comes
    // first among the items. The attribute k is not part of the selection and survives.
    form.field("m").setItemState(0, true);
    form.field("empty").setItemState(0, true);
    EXPECT_THAT(dataXML(form),
        HasSubstr("<m k='1'><value>y</value><value>x</value></m><empty><value>x</value></empty>"));
    // The opposite way: a value changed inside the group shows up in the field's list.
    form.run("$record.m.value[0].value = \"z\"");
    EXPECT_EQ(form.value("m"), "z\nx");
    // The reset empties the selections without a default, keeps the attribute k, and gives made
    // its two lines again.
    form.model().resetFields();
    EXPECT_THAT(form.data(), HasSubstr("m(@k=1) empty() made(value=x value=y)"));
}

TEST(XFAFormExclGroup, OneMemberIsOnAndTheDataHasItsValue)
{
    const std::string members = button("x", "1") + button("y", "2");
    // The same members are used twice: g is bound to a single value, each to a data group with a
    // value per member.
    const Form form("<exclGroup name='g'>" + members + "</exclGroup><exclGroup name='each'>"
            + members + "</exclGroup>" + fieldOf("echo", unbound + calculation("g")),
        "<g>2</g><each><x>1</x></each>");
    EXPECT_EQ(form.outline(), "(g=2 each=1 echo=2)");
    // Turning on x turns y off, so y is null and the calculation that reads the group gives 1.
    form.type("g.x", "1");
    form.type("each.y", "2");
    EXPECT_EQ(form.value("g.y") + form.value("echo"), "null1");
    // In g the one value changes. In each the members keep their own data, and that of x is
    // emptied.
    EXPECT_EQ(form.data(), "(g=1 each(x= y=2))");
    // Emptying the data must turn the member off as well.
    form.run("$record.g.value = \"\"");
    EXPECT_EQ(form.value("g.x") + form.value("echo"), "nullnull");
    // Turned on again, so that the reset has something to undo.
    form.type("g.x", "1");
    form.model().resetFields();
    EXPECT_EQ(form.data(), "(g= each(x= y=))");
}

TEST(XFAFormExclGroup, AMemberThatCantHoldItsValueIsLeftOut)
{
    // Such a field is a member beside a usable button in g and the sole member in h, where its
    // item even matches the data. Reset must get through both and leave their data empty.
    for (const std::string wrong : {"<line/>", "<boolean/>"}) {
        const std::string value = "<value>" + wrong + "</value>";
        const Form form("<exclGroup name='g'>" + fieldOf("x", value) + button("y", "2")
                + "</exclGroup><exclGroup name='h'>"
                + fieldOf("x", value + "<ui><checkButton/></ui><items><text>on</text></items>")
                + "</exclGroup>",
            "<g>other</g><h>on</h>");
        form.model().resetFields();
        EXPECT_EQ(form.data(), "(g= h=)") << wrong;
    }
}

TEST_F(XFAInstanceManager, RowsAndTheirDataStayInStep)
{
    // Each row doubles its q and the total adds the doubles up, so a row lost by the calculations
    // shows in the total.
    const std::string cells = fieldOf("q") + fieldOf("twice", calculation("q * 2"));
    const std::string total = fieldOf("total", calculation("Sum(Row[*].twice)"));
    // Each binding comes with the path where the q values are then found: in rows matched by name,
    // under an explicit path, directly in the record for unbound rows, with an inner subform on
    // the same data, and next to a global field.
    for (const auto& [binding, path] : {std::pair{std::string(), "$record.Row[*].q"},
             {boundTo("$.list.item[*]"), "$record.list.item[*].q"}, {unbound, "$record.q[*]"},
             {subformOf("Same", boundTo("$")), "$record.Row[*].q"},
             {unbound + fieldOf("g", "<bind match='global'/>"), "$record.q[*]"}}) {
        SCOPED_TRACE(binding);
        const Form form(total + rowsOf(binding + cells, "max='-1'") + fieldOf("after"));
        // This list repeats each change in plain numbers and is what the form is compared with. A
        // row without input counts as 0.
        std::vector<int> rows{0};
        // The fixed seed makes a failure repeatable.
        std::mt19937 random(7);
        for (int step = 0; step < 600; ++step) {
            const auto pick = [&](std::size_t count) { return static_cast<int>(random() % count); };
            // Of the first five cases two insert, one types, one moves and one removes, so the
            // rows increase by about one in five steps. From step 400 there are eight cases, four
            // of which remove, and the rows become fewer again.
            const int what = pick(step < 400 ? 5 : 8), row = pick(rows.size()),
                      other = pick(rows.size());
            if (what < 2) {
                const int place = what ? row : static_cast<int>(rows.size());
                // The second argument is false at every third step, so both ways of inserting are
                // mixed.
                form.rows().insertInstance(place, step % 3);
                rows.insert(rows.begin() + place, 0);
            } else if (what == 2) {
                // The step number is stored in the list and typed in one go.
                form.type("Row[" + std::to_string(row) + "].q", std::to_string(rows[row] = step));
            } else if (what == 3) {
                // The target index counts after the row is taken out: moving row 0 to 2 turns a,
                // b, c into b, c, a.
                form.rows().moveInstance(row, other);
                const int moved = rows[row];
                rows.erase(rows.begin() + row);
                rows.insert(rows.begin() + other, moved);
            } else if (rows.size() > 1) {
                form.rows().removeInstance(row);
                rows.erase(rows.begin() + row);
            }
            // Twenty changes pile up between two checks, and step 599 is still checked.
            if (step % 20 != 19)
                continue;
            form.settle();
            std::vector<int> inData;
            for (const XFATree& value : form.at("$").resolveNodes(path)->snapshot())
                inData.push_back(
                    std::atoi(static_cast<XFADataValueImpl&>(*value).getValue().c_str()));
            ASSERT_EQ(inData, rows) << step;
            ASSERT_EQ(form.value("total"),
                std::to_string(2 * std::accumulate(rows.begin(), rows.end(), 0)));
        }
        // The template field lists its users in the order of the rows too, which other code can
        // rely on when it counts through them.
        const XFAProtoableNodeImpl& design = *form.field("Row.q").getProto();
        for (std::size_t i = 0; i < rows.size(); ++i)
            EXPECT_EQ(design.getUser(i), &form.at("Row[" + std::to_string(i) + "].q"));
        // Merging again from the data must give the same form, so nothing may exist in the form
        // alone.
        const std::string before = form.outline();
        form.model().remerge();
        EXPECT_EQ(form.outline(), before);
        EXPECT_THAT(form.takeErrors(), IsEmpty());
    }
}

TEST_F(XFAInstanceManager, NewDataStandWhereTheFormHasTheRow)
{
    // The total stands behind the rows, so data appended at the end of the record would be in the
    // wrong place.
    const std::string row = "<Row><q>1</q></Row>", total = "<total>1</total>";
    // The data of the new row must stand before total: after an existing Row, in place of one
    // where there is none, as a loose q, or after the last item but before end.
    for (const auto& [binding, data, expected] : std::initializer_list<std::array<std::string, 3>>{
             {"", row + total, "(Row(q=1) Row(q=2) total=1)"},
             {"", total, "(Row(q=2) total=1)"},
             {unbound, "<q>1</q>" + total, "(q=1 q=2 total=1)"},
             {boundTo("$.list.item[*]"), "<list><item><q>1</q></item><end/></list>" + total,
                 "(list(item(q=1) item(q=2) end=) total=1)"},
         }) {
        const Form form(
            rowsOf(binding + fieldOf("q"), "min='0' max='-1'") + fieldOf("total"), data);
        // Either 0 or 1, depending on the data. It is the place of the new row and also its index
        // afterwards.
        const auto count = static_cast<std::int32_t>(form.rows().getCount());
        form.rows().insertInstance(count, true);
        form.type("Row[" + std::to_string(count) + "].q", "2");
        EXPECT_EQ(form.data(), expected);
    }
}

TEST_F(XFAInstanceManager, ChangesAreLimitedAndAnnounced)
{
    Form form(rowsOf(logs("initialize") + on("indexChange", "xfa.host.messageBox($.instanceIndex)")
            + fieldOf("g", "<bind match='global'/>"),
        "min='1' max='3'"));
    // A small letter is heard before a change and a capital one after it; "-" would mean that the
    // added row was gone again.
    struct Layout : XFAFormInstanceManagerImpl::InstanceListener {
        std::string heard;
        void willAddInstance() override { heard += "a"; }
        void willRemoveInstance(XFANodeImpl&) override { heard += "r"; }
        void willMoveInstance(XFANodeImpl&) override { heard += "m"; }
        void didAddInstance(XFANodeImpl* row) override { heard += row ? "A" : "-"; }
        void didRemoveInstance(XFANodeImpl&) override { heard += "R"; }
        void didMoveInstance(XFANodeImpl&) override { heard += "M"; }
    } layout;
    auto& rows = form.rows();
    rows.setInstanceListener(&layout);
    EXPECT_THAT(form.takeLog(), ElementsAre("initialize Row", "0"));
    // One row exists and one to three are allowed: removing it goes below the minimum, places 2
    // and -1 do not exist, and four are too many. None of these attempts may be announced, as the
    // full record below confirms.
    EXPECT_EQ(errorOf([&] { rows.removeInstance(0); }), XFAError::limitReached);
    EXPECT_EQ(errorOf([&] { rows.insertInstance(2); }), EngineError::indexOutOfRange);
    EXPECT_EQ(errorOf([&] { rows.moveInstance(0, -1); }), EngineError::indexOutOfRange);
    EXPECT_EQ(errorOf([&] { rows.setInstances(4); }), XFAError::limitReached);
    // The count of 2 adds a row with index 1. Inserting at 1 gives the new row that index and
    // pushes the older one to 2, hence the messages 1 and 2.
    form.run("Row.g = 5 _Row.count = 2 _Row.insertInstance(1)");
    EXPECT_THAT(form.takeLog(), ElementsAre("initialize Row", "1", "initialize Row", "1", "2"));
    EXPECT_EQ(errorOf([&] { rows.insertInstance(0); }), XFAError::limitReached);
    // Moving the row from 2 to 1 swaps two rows and reports both. Removing row 1 then brings the
    // last one back to 1.
    form.run("Row[2].instanceIndex = 1 _Row.removeInstance(1)");
    EXPECT_THAT(form.takeLog(), ElementsAre("1", "2", "1"));
    // Growing to two rows is "aA". Inserting in the middle is an addition followed by a move,
    // "aAmM"; the new index gives "mM" and the removal "rR".
    EXPECT_EQ(layout.heard, "aAaAmMmMrR");
    EXPECT_EQ(form.data(), "(Row() Row() g=5)");

    // A new row would have to share the closed global value, so it is refused.
    form.at("Row[1].g").setAccessDenied(true);
    EXPECT_THAT(form.run("_Row.addInstance(1)"), HasSubstr("no \"Row\" can be added"));
    // With this merge mode the number of rows is not to be changed at all.
    const Form fixed(rowsOf(""), "", {.root = "mergeMode='matchTemplate'"});
    EXPECT_EQ(errorOf([&] { fixed.rows().insertInstance(0); }), XFAError::instancesAreFixed);
}

TEST_F(XFAInstanceManager, AGlobalValueOutlastsTheRowInWhichItWasFound)
{
    const Form form(rowsOf(fieldOf("g", "<bind match='global'/>")),
        "<Row><g>1</g></Row><Row><g>old</g></Row><Row><x>x</x></Row>");
    // The global 1 stood in the removed row. It moves to the next row that has a g and replaces
    // "old" there.
    form.rows().removeInstance(0);
    EXPECT_EQ(form.data(), "(Row(g=1) Row(x=x))");
    form.rows().removeInstance(0);
    // No remaining row has a g in its data, so the typed value is stored in the record itself.
    form.type("Row.g", "2");
    EXPECT_EQ(form.data(), "(Row(x=x) g=2)");
}

TEST_F(XFAInstanceManager, ScriptsOfNewRowsCannotGoOnForEver)
{
    // Each new row removes itself while it is being initialized. The request for three must still
    // end, without rows, data or errors.
    const Form leaving(
        rowsOf(on("initialize", "_Row.removeInstance($.index)") + fieldOf("a", calculation("1"))));
    leaving.run("_Row.setInstances(3)");
    EXPECT_EQ(leaving.data(), "()");
    EXPECT_THAT(leaving.takeErrors(), IsEmpty());

    // Here each new row asks for another one. The chain has to break with one failed script and
    // leave a single row.
    const Form adding(rowsOf(on("initialize", "_Row.addInstance(1)")));
    adding.run("_Row.addInstance(1)");
    EXPECT_EQ(adding.outline(), "(Row())");
    EXPECT_THAT(adding.takeErrors(), ElementsAre(XFAError::scriptFailed));
}

TEST(XFAFormManifest, RunsWhatASignatureCovers)
{
    const std::string needed = "<validate nullTest='error'/>";
    for (const auto& [action, failed] :
        {std::pair<std::string, Log>{"include", {"null a", "null a"}}, {"exclude", {"null b"}},
            {"all", {"null a", "null a", "null b"}}}) {
        // The reference names Row, which exists twice. So "include" reports a for both rows,
        // "exclude" reports b, and "all" reports the three; s has no such test and stays silent.
        Form form(rowsOf(fieldOf("a", needed), "min='2' max='2'") + fieldOf("b", needed)
            + fieldOf("s",
                "<ui><signature><manifest action='" + action
                    + "'><ref>Row</ref></manifest></signature></ui>"));
        // The two messages for a show that validation goes on after the first failure, though the
        // result is already false.
        EXPECT_EQ(form.run("s.ui.signature.manifest.execValidate()"), "0");
        EXPECT_EQ(form.takeLog(), failed) << action;
    }
}
