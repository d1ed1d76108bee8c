/*
 * Saves forms that scripts, typing and the layout have changed, opens the saved text again and
 * compares what came back. Most tests build their packets from field and subform snippets, change
 * the live form through run, type or fire, and read the result through outline, value or run.
 * Several go two rounds, so that a state which was itself restored must survive the next save.
 * With restoreState='auto' changed properties come back unasked; without it values and rows still
 * do, and scripts can fetch a property through its delta.
 */
#include "forms/xfa/form/testing.h"
#include "forms/xfa/security/testing.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

using namespace XFATesting;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

struct XFASavedForm : SecurityTest {
    // Reopened forms pass through here as well, so a saved form that raises an error while it
    // opens fails its test even where the outline would match.
    std::unique_ptr<Form> open(const Form::Packets& packets)
    {
        auto form = std::make_unique<Form>(packets, &pki);
        form->open();
        EXPECT_THAT(form->takeErrors(), IsEmpty());
        return form;
    }
};

// Row starts with 1 instance and may grow to 9. Gone and Same both start with 2, their maximum, so
// that one can lose its rows while in the other only the limit changes.
const std::string content = fieldOf("bound", "<ui><choiceList/></ui>")
    + fieldOf("loose", unbound + "<value><text>D</text></value>")
    + fieldOf("secret", unbound + "<ui><passwordEdit/></ui>")
    + fieldOf("rich", unbound + "<value><exData contentType='text/html'/></value>")
    + fieldOf("sum", calculation("1 + 1"))
    + rowsOf(unbound + logs("initialize") + fieldOf("n", unbound), "min='0' initial='1' max='9'")
    + subformOf("Gone", unbound + "<occur min='0' initial='2' max='2'/>")
    + subformOf("Same", unbound + "<occur min='0' initial='2' max='2'/>");

// The 1 at the end is the script's result, so the expectation shows that it ran through. The
// override lets 9 stand in "sum", where the calculation would give 2.
void fill(const Form& form)
{
    EXPECT_EQ(
        form.run(
            "bound = \"in data\" loose = \"\" secret = \"hush\" bound.addItem(\"item\") "
            "rich.value.exData.loadXML(\"<body "
            "xmlns='http://www.w3.org/1999/xhtml'><p>R</p></body>\", 0) "
            "sum.value.override = \"1\" sum = 9 loose.mandatory = \"error\" loose.presence = "
            "\"hidden\" "
            "_Row.setInstances(3) Row[2].n = 3 _Gone.setInstances(0) _Same.occur.max = \"5\" 1"),
        "1");
}

}

TEST_F(XFASavedForm, ComesBackWithItsValuesRowsAndIfItAsksItsProperties)
{
    for (const bool isAuto : {true, false}) {
        const auto form
            = open(Form::packetsOf(content, "", {.root = isAuto ? "restoreState='auto'" : ""}));
        fill(*form);
        std::string saved = form->save();
        EXPECT_THAT(saved, Not(HasSubstr("hush")));
        // The first and the last occurrence are the same one: a value that the data have isn't
        // written a second time in the form's own packet.
        EXPECT_EQ(saved.find("in data"), saved.rfind("in data"));
        // Equal only if the first save has left nothing behind on the live form. That form also
        // keeps the password which the file leaves out, as the next line checks.
        EXPECT_EQ(form->save(), saved);
        EXPECT_EQ(form->value("secret") + form->value("loose"), "hush");

        for (int round = 0; round < 2; ++round) {
            const auto again = open({saved});
            EXPECT_EQ(again->outline(),
                "(bound=in data loose= secret= rich=R sum=9 Row(n=) Row(n=) Row(n=3) Same() "
                "Same())");
            // The template starts with 1 Row and the file brings 3, so the restored rows have
            // their "initialize" run too.
            EXPECT_EQ(again->takeLog().size(), 3);
            // With "auto" this reads "hidden", 1 added item, a maximum of 5, and 0 because the
            // empty field is mandatory again. Otherwise the template holds: "visible", no items, a
            // maximum of 2, and 1 from a validation that passes.
            EXPECT_EQ(
                again->run("Concat(loose.presence, bound.length, _Same.max, loose.execValidate())"),
                isAuto ? "hidden150" : "visible021");
            saved = again->save();
        }
    }
}

TEST_F(XFASavedForm, WhatWasEmptiedStaysEmpty)
{
    const std::string words = "<value><text>T</text></value>";
    auto form = open(Form::packetsOf("<variables><text name='v'>V</text></variables>"
            + fieldOf("day", unbound + "<value><date>2020-01-01</date></value>")
            + fieldOf("rich",
                unbound
                    + "<value><exData contentType='text/html'><body "
                      "xmlns='http://www.w3.org/1999/xhtml'><p>R</p></body></exData></value>")
            + fieldOf("kept", unbound + words + "<caption>" + words + "</caption>")
            + "<draw name='note'>" + words + "</draw>",
        "", {.root = "restoreState='auto'"}));
    // Each part but "kept" loses a text that the template would bring back. In "kept" only
    // maxChars changes, which must not cost the field its text.
    form->run(R"(v = "" day = "" rich = "" note.rawValue = "" kept.caption.value.text.value = ""
        kept.value.text.maxChars = "5")");
    for (int round = 0; round < 2; ++round) {
        form = open({form->save()});
        // Only "kept" may add to the result. A default that returned would show beside its T, as
        // in "VT" for the variable or "TT" for the draw or the caption.
        EXPECT_EQ(
            form->run("Concat(v, day, rich, note.rawValue, kept.caption.value.text.value, kept)"),
            "T");
    }
}

TEST_F(XFASavedForm, AListWithOneChangedItemKeepsTheOthers)
{
    const auto form = open(Form::packetsOf(
        fieldOf("f", "<items><text>a</text><text>b</text><text/><text>d</text></items>"), "",
        {.root = "restoreState='auto'"}));
    // Changes the second of four items. The third is empty and must still count, or "d" would no
    // longer be found at index 3.
    form->run("f.#items.nodes.item(1).value = \"B\"");
    EXPECT_EQ(open({form->save()})
                  ->run("Concat(f.length, f.getDisplayItem(0), f.getDisplayItem(1), "
                        "f.getDisplayItem(3))"),
        "4aBd");
}

TEST_F(XFASavedForm, AnOrderIsFilledInSentAndOpenedAgain)
{
    std::ostringstream file;
    file << std::ifstream("resources/test-forms/order.xdp").rdbuf();
    const auto form = open({file.str()});
    EXPECT_EQ(form->value("total"), "20");
    // The order matters: Item[1] below is the row that has this index once one was added and the
    // first removed.
    for (const char* button : {"add", "Item[0].remove", "delivery.courier"})
        form->fire("click", button);
    form->type("Item[1].price", "3");
    form->run("_Note.addInstance(1) Note.text = \"Knock\"");
    EXPECT_EQ(form->value("total"), "25");
    form->fire("click", "send");
    // ElementsAre allows no other entry, so the click has submitted once and nothing else was
    // logged.
    EXPECT_THAT(form->takeLog(), ElementsAre(HasSubstr("submit https://example.org/orders")));

    // A PDF keeps its template as it came, so filling in must not have changed that.
    const Form untouched(Form::Packets{file.str()});
    // "untouched" is never opened, so no script or merge has run on its template before the two
    // are compared.
    EXPECT_EQ(savedXML(*GetXFATemplateModel(form->xfa.get())),
        savedXML(*GetXFATemplateModel(untouched.xfa.get())));
    EXPECT_EQ(open({form->save()})->outline(), form->outline());
}

TEST_F(XFASavedForm, WhatTheLayoutRepeatsIsNoRowWhenTheFormIsOpenedAgain)
{
    // Lead and Set start with no instance and Head with one, as its "min" isn't given. That leaves
    // a single Head in the outline until the layout asks for more.
    const auto repeated = [](const std::string& name, const std::string& occur) {
        return "<subform name='" + name + "' id='" + name + "'><occur " + occur + "/>"
            + fieldOf("sum") + fieldOf("note", unbound) + "</subform>";
    };
    std::string saved = "<overflow leader='#Lead' trailer='Set #Head'/>"
        + repeated("Lead", "min='0' max='-1'")
        + "<subformSet name='Set' id='Set'><occur min='0' max='-1'/>" + repeated("In", "max='-1'")
        + "</subformSet>" + repeated("Head", "max='-1'");
    auto form = open(Form::packetsOf("<subform name='T'>" + saved + "</subform>"));
    const std::string rows = "(T(Head(sum= note=)))";
    EXPECT_EQ(form->outline(), rows);
    for (int round = 0; round < 2; ++round) {
        // Plays the part of the layout, which asks for leader and trailer by reference. Head has
        // an ordinary row already, so the one made here is Head[1].
        for (const xqString& reference : {"#Lead"_xq, "#Set"_xq, "#Head"_xq})
            form->model().getLayoutInstance(reference, form->at("T"), false);
        // The first time nobody has filled these parts, and Concat of nulls alone is null. After
        // reopening, the layout's new instances get the 1, 2 and 3 that were saved, though the
        // outline had shown no rows for them.
        EXPECT_EQ(
            form->run("Concat(T.Lead.sum, T.Set.In.sum, T.Head[1].sum)"), round ? "123" : "Null");
        form->run("T.Lead.sum = 1 T.Set.In.sum = 2 T.Head[1].sum = 3 T.Head[1].note = 4");
        form = open({form->save()});
        EXPECT_EQ(form->outline(), rows);
    }
}

TEST_F(XFASavedForm, RowsThatWereDeletedStayAwayAndNotesStayWithTheirRows)
{
    const std::string rows
        = rowsOf(fieldOf("a", "<value><text>D</text></value>"), "min='0' max='-1' initial='2'")
        + "<subform name='Open'><occur min='0' max='-1'/>"
        + boundTo("$.task.[state == &quot;open&quot;]") + fieldOf("state")
        + fieldOf("note", unbound) + "</subform>" + "<subform name='Who'><occur min='0' max='-1'/>"
        + fieldOf("a", boundTo("$record.name")) + "</subform>" + fieldOf("name");
    auto form = open(Form::packetsOf(
        rows, "<name>Ann</name><task><state>open</state></task><task><state>open</state></task>"));
    EXPECT_EQ(form->outline(),
        "(Row(a=D) Row(a=D) Open(state=open note=) Open(state=open note=) name=Ann)");
    // The row of Who shares the data of "name", so removing it must leave Ann there. The first
    // task no longer matches "open" when the file is read again, which leaves one Open row. Its
    // note must be the 2 that belonged to the second task; pairing by position would give 1.
    form->run("_Who.addInstance(1) _Who.removeInstance(0) _Row.setInstances(0) Open.note = 1 "
              "Open[1].note = 2 Open.state = \"done\"");
    for (int round = 0; round < 2; ++round) {
        form = open({form->save()});
        EXPECT_EQ(form->outline(), "(Open(state=open note=2) name=Ann)");
    }
}

TEST_F(XFASavedForm, DoesNotFitOtherData)
{
    const auto form = open(Form::packetsOf(content, "", {.root = "restoreState='auto'"}));
    fill(*form);
    // The text occurs once in the file, in the data, so this changes them and leaves the saved
    // form beside them as it was. Its checksum then no longer fits: "loose" falls back to D, "sum"
    // is calculated as 2, and Row is back to its 1 initial instance.
    const auto again = open({replaced(form->save(), "in data", "In data")});
    EXPECT_EQ(again->outline(), // but rows that were removed stay away
        "(bound=In data loose=D secret= rich= sum=2 Row(n=) Same() Same())");
    // The presence that wasn't restored isn't carried on into the next file either.
    EXPECT_THAT(again->save(), Not(HasSubstr("hidden\"")));
}

// The data may be signed, and what stands beside them isn't.
TEST_F(XFASavedForm, ShowsWhatTheDataHaveWhateverElseItSays)
{
    const auto button = [](const std::string& name) {
        return fieldOf(name, "<ui><checkButton/></ui><items><text>" + name + "</text></items>");
    };
    const auto saying = [](const std::string& name, const std::string& value) {
        return "<field name='" + name + "'><value override='1'>" + value + "</value></field>";
    };
    const std::string fields = fieldOf("name") + fieldOf("place") + fieldOf("loose", unbound)
        + fieldOf("sum", calculation("1 + 1")) + "<exclGroup name='pay'>" + button("cash")
        + button("card") + "</exclGroup>";
    const std::string others = "<subform name='form'>" + saying("name", "<text>Mallory</text>")
        + saying(
            "place", "<text xsi:nil='true' xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'/>")
        + saying("loose", "<text>mine</text>") + saying("sum", "<text>9999</text>")
        + "<exclGroup name='pay'>" + saying("cash", "<text/>") + saying("card", "<text>card</text>")
        + "</exclGroup></subform>";
    for (const std::string root : {"", "restoreState='auto'"}) {
        std::string saved = open(Form::packetsOf(fields,
                                     "<name>Jane</name><place>Rome</place><sum>2</sum>"
                                     "<pay>cash</pay>",
                                     {.root = root}))
                                ->save();
        // Replaces what the saved form contains but keeps its start tag, and so a checksum that
        // still fits template and data. Only the contents contradict the data: for bound fields,
        // the calculated sum and the chosen button the data win, while "loose", which has none,
        // takes "mine".
        const std::size_t start = saved.find('>', saved.find("checksum=")) + 1;
        saved.replace(start, saved.find("</form", start) - start, others);
        const auto again = open({saved});
        EXPECT_EQ(again->outline(), "(name=Jane place=Rome loose=mine sum=2 pay=cash)");
        // The group's value alone wouldn't show whether "card" is switched on as well, so both
        // buttons are read.
        EXPECT_EQ(again->run("Concat(pay.cash, \"+\", pay.card)"), "cash+");
    }
}

TEST_F(XFASavedForm, ScriptsRestoreWhatTheyChoose)
{
    const auto form = open(Form::packetsOf(content));
    fill(*form);
    const auto again = open({form->save()});
    // The saved form has Row[0] to Row[2]. The fourth has no counterpart there, and so no deltas
    // at the end.
    again->run("_Row.addInstance(1)");
    EXPECT_NE(again->run("$.getDeltas().length"), "0");
    EXPECT_EQ(again->rows().getCount(), 4);
    // Without "auto" the field opens visible, and restoring this one delta hides it.
    EXPECT_EQ(again->run("loose.getDelta(\"presence\").restore() loose.presence"), "hidden");
    EXPECT_EQ(again->run("Row[3].getDeltas().length"), "0");
}
