/*
 * Asks the template queries about single objects of small XFA forms: whether they are shown or
 * printed, which words are spoken for them, which captions, borders and font sizes they have, and
 * whether two rich values are equal. Apart from the comparison of rich values, the tests put a
 * template together from strings, parse it as a Design, fetch an object by its path and compare
 * the answer. The larger tests run through tables of markup and expected answer, and stream the
 * markup or a part of it into the message, so that a failing row can be found. In the tables of
 * spoken names, an expected "x" means that the words around the field were not taken and its own
 * name or caption is left.
 */
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "forms/xfa/template/testing.h"
#include "pellumo/testing/host_test.h"

#include <array>
#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

using TemplateQueries = pellumo::HostTest;

// The text goes in unescaped, so it has to be valid XML content already.
std::string captionOf(const std::string& text)
{
    return "<caption><value><text>" + text + "</text></value></caption>";
}

}

// A field's own print word comes before the one of the subform around it, and within one list the
// first print word comes before a later one.
TEST_F(TemplateQueries, DisplayStateComesFromPresenceAndTheNearestPrintWord)
{
    using enum DisplayState;
    // '-print print' gives shownOnly, so the second word does not undo the first. '+print' inside
    // '-print' gives printedOnly, because the field's own word is nearer. 'Print' with a capital
    // is not taken for the print word, so the outer '-print' still decides and the field is
    // shownOnly. An invisible field is hidden even inside '-print'.
    for (const auto& [outer, own, expected] :
        std::initializer_list<std::tuple<std::string, std::string, DisplayState>>{
            {"", "relevant='-print print'", shownOnly},
            {"", "relevant='-screen \" print\" -print'", printedOnly},
            {"-print", "relevant='Print'", shownOnly},
            {"-print", "relevant='+print'", printedOnly},
            {"-print", "presence='invisible'", hidden},
            {"", "presence='hidden'", visible},
        }) {
        const Design design(
            "<subform relevant='" + outer + "'><field name='f' " + own + "/></subform>");
        EXPECT_EQ(GetDisplayState(&design.field()), expected) << own;
    }
    // With "2.4" as the second argument, the outer '-print' wins over the field's '+print'. The
    // same pair in the table above ends as printedOnly, so the nearest word does not decide for
    // both kinds of template.
    const Design old(
        "<subform relevant='-print'><field name='f' relevant='+print'/></subform>", "2.4");
    EXPECT_EQ(GetDisplayState(&old.field()), shownOnly);

    // The field gets '-print' from its prototype and has no word of its own. Setting it to visible
    // therefore can't work by just removing something from the field: it has to state something
    // that overrules the prototype.
    const Design design(
        "<field name='f' use='#p'/><proto><field id='p' relevant='-print'/></proto>");
    // The states are set one after the other on the same design, so each new state also has to
    // clear away what the one before has left behind.
    for (const DisplayState state : {visible, hidden, printedOnly, shownOnly}) {
        SetDisplayState(design.field(), state);
        // Saved and parsed again, so the state has to be in the saved XML and not just in memory.
        // The temporary Design lives until the end of the whole expression, which keeps the
        // pointer to its field valid during the call.
        EXPECT_EQ(GetDisplayState(&Design(Design::Packets{design.save()}).field()), state);
    }
}

// The spoken text has several sources: speak, tool tip, caption and name. The priority attribute
// moves one of them to the front, and an empty source is passed over for the next.
TEST_F(TemplateQueries, ObjectsAreCalledWhatTheyAskFor)
{
    const std::string tip = "<toolTip>tip</toolTip>";
    const auto assist
        = [](const std::string& content) { return "<assist>" + content + "</assist>"; };
    // Offers a speak text and a tool tip at once, so that the attributes alone decide which of the
    // two is told.
    const auto all = [&](const std::string& attributes) {
        return assist("<speak " + attributes + ">spoken</speak>" + tip);
    };
    // With priority='caption' a field that has a caption is called "caption", but without one it
    // falls back to "spoken". An empty speak element gives way to the tool tip. With
    // priority='name' a draw is called by its name, x.
    for (const auto& [element, content, expected] :
        std::initializer_list<std::tuple<std::string, std::string, std::string>>{
            {"field", all("") + captionOf("caption"), "spoken"},
            {"field", all("priority='toolTip'"), "tip"},
            {"field", all("priority='caption'") + captionOf("caption"), "caption"},
            {"field", all("priority='caption'"), "spoken"},
            {"field", all("disable='1'"), ""},
            {"field", assist("<speak/>" + tip), "tip"},
            {"field", captionOf("caption"), "caption"},
            {"field", captionOf(""), "x"},
            {"draw", "", ""},
            {"draw", all("priority='name'"), "x"},
            {"subform", assist(tip), "tip"},
            {"subform", all("priority='name'"), ""},
        }) {
        const Design design("<" + element + " name='x'>" + content + "</" + element + ">");
        EXPECT_EQ(GetSpeakText(&design.at("x")).view(), expected) << content;
        // Asked once more after the object has been read: reading must not leave anything behind
        // in the node that a later query would take for a text of its own.
        readEverything(design.at("x"));
        EXPECT_EQ(GetSpeakText(&design.at("x")).view(), expected) << "once read: " << content;
    }

    // The group has a speak text and the button in it has a caption, so both are there to be told
    // or left out. The switch below decides whether the group's words come first: "Gender Male"
    // with it, "Male" without.
    const Design group("<exclGroup name='g'>" + assist("<speak>Gender</speak>") + "<field name='f'>"
        + captionOf("Male") + "</field></exclGroup>");
    exclGroupCaptionSwitch = true;
    EXPECT_EQ(GetSpeakText(&group.field("g.f")).view(), "Gender Male");
    // The switch is not part of the design and would stay on for the checks and tests that follow.
    // The expectations before this line are EXPECT and not ASSERT, so a failing one does not skip
    // the reset.
    exclGroupCaptionSwitch = false;
    EXPECT_EQ(GetSpeakText(&group.field("g.f")).view(), "Male");
    group.field("g.f").setEnum(XFAPresence::hidden, XFATag::presence);
    EXPECT_EQ(GetSpeakText(&group.field("g.f")).view(), "");
}

// A field that is spoken by its tool tip alone would lose its visible caption, so the two are
// joined, with the caption first.
TEST_F(TemplateQueries, AToolTipIsToldWithTheCaptionThatItDoesNotRepeat)
{
    // Takes the place of the function of the same name above, because this test also needs
    // attributes on the caption.
    const auto captionOf = [](const std::string& text, const std::string& attributes = "") {
        return "<caption " + attributes + "><value><text>" + text + "</text></value></caption>";
    };
    const std::string tip = "<assist><toolTip>Letters only</toolTip></assist>";
    // "Full name" gets a full stop before the tip, while "Name: " has its own punctuation and is
    // followed by one space. The caption "letters" is dropped, as "Letters only" already contains
    // it when case is ignored. A hidden caption isn't told either. A speak text stands alone:
    // "Who?" is not joined with the caption "Full name".
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {tip + captionOf("Full name"), "Full name. Letters only"},
            {tip + captionOf("Name: "), "Name: Letters only"},
            {tip + captionOf("letters"), "Letters only"},
            {tip + captionOf("Full name", "presence='hidden'"), "Letters only"},
            {tip, "Letters only"},
            {captionOf("Full name"), "Full name"},
            {"<assist><speak>Who?</speak></assist>" + captionOf("Full name"), "Who?"},
        }) {
        const Design design("<field name='x'>" + content + "</field>");
        EXPECT_EQ(GetSpokenFieldName(&design.at("x")).view(), expected) << content;
    }
}

// In a table, a field without a caption is named by the words before it in its row and by the
// heading of its column, in this order: "Apples. Pieces". The rows of the table below vary what
// counts as such words and where they are looked for.
TEST_F(TemplateQueries, FieldsOfTablesAreCalledWhatStandsAboveAndBeforeThem)
{
    // One cell of words. The attributes carry its colSpan or presence, which decide the columns it
    // covers or whether its words count.
    const auto text = [](const std::string& text, const std::string& attributes = "") {
        return "<draw " + attributes + "><value><text>" + text + "</text></value></draw>";
    };
    // The row under test is called r, so the path t.r.x finds it whatever other rows stand above
    // or below.
    const auto row = [](const std::string& cells, const std::string& name = "") {
        return "<subform layout='row' name='" + name + "'>" + cells + "</subform>";
    };
    // The field x is the one asked about. The y fields fill the other cells, and so move x to its
    // column.
    const std::string x = "<field name='x'/>", y = "<field name='y'/>";
    const std::string boxX = "<field name='x'><ui><checkButton/></ui></field>",
                      boxY = "<field name='y'><ui><checkButton/></ui></field>";
    const std::string role = "<assist role='TH'/>";
    // A read-only field with a value. It is read like printed words and not as something to fill
    // in, so it can serve as a heading or as the beginning of a row.
    const auto shown = [](const std::string& text) {
        return "<field access='readOnly'><value><text>" + text + "</text></value></field>";
    };
    // A cell with the role TH is the heading of its row, even if other words stand before it:
    // after "Red" and this cell, x is called "Apples. Pieces".
    const std::string marked = "<draw><value><text>Apples</text></value>" + role + "</draw>";
    // Fruit is above column 1, Pieces above columns 2 and 3, Price above column 4. Headings are
    // therefore found by column and not by counting cells: after two fields x is in column 3 and
    // is called "Pieces", after three it is in column 4 and is called "Price".
    const std::string header = row(text("Fruit") + text("Pieces", "colSpan='2'") + text("Price"));
    // Here the row itself has the role TH. It takes over from the header above for the rows that
    // follow it, so that x in column 2 becomes "Figs. Bags" and no longer "Figs. Pieces".
    const std::string again = row(role + text("Sort") + text("Bags"));
    // A row that isn't seen must count neither as a heading nor as a row that ends the reach of
    // the header. With it above and below the header, the answer is still "Card. Pieces".
    const std::string hidden
        = "<subform layout='row' presence='hidden'>" + text("Town") + y + "</subform>";
    // Two traces show the rules. With "Sum" over columns 1 and 2 and "Excess" over 3 and 4, and
    // Basic, Plus, Basic, Plus below, x in column 3 has the heading "Basic", which occurs twice,
    // so the one above it is added: "Excess. Basic". With "1." and "Apples" before x in column 4,
    // the number is passed over for the words: "Apples. Price". Where there is nothing but the
    // number 2, it is kept: "2. Pieces".
    for (const auto& [rows, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {header + row(y + y + y + x, "r"), "Price"},
            {header + row(y + y + x, "r"), "Pieces"},
            {header + row(text("Apples") + x, "r"), "Apples. Pieces"},
            {header + row(text("", "presence='hidden'") + x, "r"), "Fruit"},
            {header + row(text("1.") + text("Apples") + y + x, "r"), "Apples. Price"},
            {header + row(text("Red") + marked + x, "r"), "Apples. Pieces"},
            {header + row(text("2") + x, "r"), "2. Pieces"},
            {header + row("<field name='x'>" + captionOf("Own") + "</field>", "r"), "Own"},
            {header + row("<field name='x' colSpan='-1'/>", "r"), "x"},
            {row(text("Fruit")) + row("<field name='x' colSpan='-1'/>", "r"), "Fruit"},
            {row(text("From") + y + text("to") + x, "r"), "to"},
            {row(x, "r"), "x"},
            {row(text("Total") + text("€") + x, "r"), "Total"},
            // Words that come with the data.
            {row(role + text("Risk") + shown("2026")) + row(shown("Fire") + x, "r"), "Fire. 2026"},
            {row(shown("1") + shown("Fire") + x, "r"), "Fire"},
            {header + row(y + shown("Fire") + y + x, "r"), "Price"},
            {row(y + shown("5.00") + x + shown("Paid"), "r"), "x"},
            // Further down, too, unless it is a row without fields.
            {header + row(y + y) + row(text("Bank") + text("IBAN")) + row(y + x, "r"), "IBAN"},
            {header + row(text("Plums") + text("sold out")) + row(text("Apples") + x, "r"),
                "Apples. sold out"},
            {header + row(text("Nuts") + y) + row(text("Plums") + text("sold out"))
                    + row(text("Apples") + x, "r"),
                "Apples. Pieces"},
            {row(text("Fruit") + text("Pieces")) + row(text("Plums") + text("sold out"))
                    + row(text("Apples") + x, "r"),
                "Apples. Pieces"},
            {row(text("") + text("May") + text("June"))
                    + row(text("Mornings") + text("8-12") + text("8-12"))
                    + row(text("Seats") + y + y)
                    + row(text("Evenings") + text("18-20") + text("18-20"))
                    + row(text("Seats") + x, "r"),
                "Seats. May. 18-20"},
            {row(text("") + text("Plan") + text("Done")) + row(text("May") + y + y)
                    + row(text("") + text("Paid") + text("Due")) + row(text("June") + x, "r"),
                "June. Paid"},
            {row(text("Name") + text("Born")) + row(text("(all)") + text("(day)"))
                    + row(y + x, "r"),
                "Born. (day)"},
            {header + row(text("From our garden", "colSpan='-1'")) + row(y + x, "r"), "Pieces"},
            {row(text("At", "colSpan='4'")) + row(text("Way") + y + text("No.") + x, "r"), "No."},
            {header + row(y) + again + row(text("Figs") + x, "r"), "Figs. Bags"},
            {row(text("Sum", "colSpan='2'") + text("Excess", "colSpan='2'"))
                    + row(text("Basic") + text("Plus") + text("Basic") + text("Plus"))
                    + row(y + y + x, "r"),
                "Excess. Basic"},
            {header + row(x + text("Apples") + text("2 €"), "r"), "Apples. Fruit"},
            {row(x + text("Apples"), "r"), "Apples"},
            // Answers before their question, but no amounts or words between two answers.
            {header + row(x + y + text("Apples") + y, "r"), "Apples. Fruit"},
            {header + row(y + x + y + text("Apples"), "r"), "Apples. Pieces"},
            {header + row(x + y + y + text("3 EUR"), "r"), "Fruit"},
            {header + row(y + x + text("until") + y, "r"), "Pieces"},
            {row(text("Yes") + text("Club") + text("Yes") + text("Club"))
                    + row(y + text("Choir") + x + text("Chess"), "r"),
                "Chess. Yes"},
            {header + row("<field name='x' access='readOnly'/>" + text("Apples"), "r"), "Fruit"},
            {row(x + text("to") + y, "r"), "x"},
            {"<subform layout='table'>" + header + "</subform>" + row(text("Apples") + x, "r"),
                "Apples. Pieces"},
            // A whole form in one table.
            {header + row(y + y + y) + row(text("Parent") + text("Job") + text("Phone"))
                    + row(text("Mother") + y + x, "r"),
                "Mother. Phone"},
            {header + row(y + y + y) + row(text("Rent") + y + text("Heating") + x, "r"), "Heating"},
            {header + row(text("Nuts") + y + y) + row(text("") + text("") + text(""))
                    + row(text("Card") + x, "r"),
                "Card"},
            {hidden + header + row(text("Nuts") + y) + hidden + row(text("Card") + x, "r"),
                "Card. Pieces"},
            {header + row(text("Nuts") + y + y + y)
                    + row(text("Notes") + x.substr(0, 6) + " colSpan='3'" + x.substr(6), "r"),
                "Notes"},
            {header
                    + row("<field name='x'>" + captionOf("Name") + "</field><field>"
                            + captionOf("Name") + "</field>",
                        "r"),
                "Name. Fruit"},
            // Words behind their boxes or fields.
            {row(text("Smoker") + boxY + text("yes") + boxX + text("no"), "r"), "Smoker. no"},
            {row(text("Question") + text("Answer", "colSpan='4'"))
                    + row(text("Smoker") + boxX + text("yes") + boxY + text("no"), "r"),
                "Smoker. yes"},
            {row(boxY + text("Choir") + text("3 EUR") + boxX + text("Chess"), "r"), "Chess"},
            {row(text("yes") + boxY + text("no") + boxX, "r"), "no"},
            {row(text("yes") + boxY + text("no") + boxX + text("since") + y, "r"), "x"},
            {row(text("Pets") + boxY + text("no") + boxX + text("yes, namely") + y, "r"),
                "Pets. yes"},
            {row(y + text("adults") + x + text("children"), "r"), "children"},
            {row(y + text("rooms") + x + text("m²"), "r"), "m²"},
            {row(text("Né(e) le") + y + text("à") + x, "r"), "à"},
            {header + row(y + y + y + y) + row(text("Total", "colSpan='3'") + x, "r"),
                "Total. Price"},
            // Words in the row below. A table that ends with fields may be read both ways.
            {row(y + x, "r") + row(text("Name") + text("Town")) + row(y + y)
                    + row(text("Guest") + text("Home")),
                "Town"},
            {row(y + y) + row(text("Name") + text("Town")) + row(y + x, "r")
                    + row(text("Guest") + text("Home")),
                "Home"},
            {row(y + y) + row(text("Name") + text("Town")) + row(y + x, "r"), "x"},
            {row(y + y) + row(text("Name") + text("Town:")) + row(y + x, "r"), "Town:"},
            {row(text("Name")) + row(y) + row(text("Town")) + row(x, "r"), "Town"},
            // The same columns twice, to save room.
            {row(text("Club") + text("Yes") + text("Club") + text("Yes"))
                    + row(text("Choir") + y + text("Chess") + x, "r"),
                "Chess. Yes"},
            {row(text("Father") + text("") + text("Mother") + text(""))
                    + row(text("Name") + y + text("Name") + x, "r"),
                "Name. Mother"},
            {row(text("No.") + text("Child") + text("No.") + text("Child"))
                    + row(text("1") + y + text("2") + x, "r"),
                "2. Child"},
            {row(text("Boys", "colSpan='2'") + text("Girls", "colSpan='2'"))
                    + row(text("Club") + text("Yes") + text("Club") + text("Yes"))
                    + row(text("Choir") + y + text("Chess") + x, "r"),
                "Chess. Girls. Yes"},
        }) {
        // The name t and the layout 'table' make the rows direct children of one table, so the
        // columns are counted across all of them.
        const Design design("<subform name='t' layout='table'>" + rows + "</subform>");
        // Reading behind the field depends on what the other cells hold. For "Smoker", box, "yes",
        // box x, "no", the words follow their boxes and the answer is "Smoker. no". For "yes",
        // box, "no", box x, they come before, and the answer is "no". If "since" and a text field
        // follow that second row, both readings are possible and the field keeps its name x.
        EXPECT_EQ(GetSpokenFieldName(&design.field("t.r.x")).view(), expected) << rows;
    }

    // All answers in one cell.
    const auto cell = [](const std::string& content) {
        // A flowing subform that fills a single cell. The boxes inside share one column, so the
        // column's heading can't tell them apart and the words next to them must.
        return "<subform layout='lr-tb' name='c'>" + content + "</subform>";
    };
    // The word behind the box comes last, after the question. In "Size", box y, "small", box x,
    // "large" the answer is "Size. large". "Pay by" inside the cell is nearer than "Photo" before
    // it and takes its place: "Pay by. cash". A box alone in its cell is called by the row's
    // words, "Figs".
    for (const auto& [rows, expected] : std::initializer_list<std::pair<std::string, std::string>>{
             {row(text("Size") + cell(boxX + text("small") + boxY + text("large")), "r"),
                 "Size. small"},
             {row(text("Size") + cell(boxY + text("small") + boxX + text("large")), "r"),
                 "Size. large"},
             {header + row(text("Figs") + cell(boxY + text("few") + boxX + text("many")), "r"),
                 "Figs. Pieces. many"},
             {row(text("Photo") + cell(text("Pay by") + boxY + text("card") + boxX + text("cash")),
                  "r"),
                 "Pay by. cash"},
             {row(text("Figs") + cell(boxX), "r"), "Figs"},
             {row(cell(boxX + text("I agree")), "r"), "I agree"},
         }) {
        const Design design("<subform name='t' layout='table'>" + rows + "</subform>");
        EXPECT_EQ(GetSpokenFieldName(&design.field("t.r.c.x")).view(), expected) << rows;
    }

    // From the layout's leader, and in a table with many rows.
    std::string rows = header;
    // 200 rows of fields stand between the header and the row that is asked about, so the search
    // upwards must not give up after a few rows.
    for (int i = 0; i < 200; ++i)
        rows += row(y + y + y + y);
    // Headings can also come from outside the table: t and v have no heading row themselves and
    // name another subform as the leader of a bookend or an overflow. In w, the inner table g has
    // such a leader too, but it stands in a table with a header. In all of them x is in column 2,
    // where the two possible answers are "Pieces" and "Bags".
    const Design far("<subform name='heads' layout='table'>" + header + "</subform>"
        + "<subform name='t' layout='table'><bookend leader='heads'/>" + row(y + x, "r")
        + "</subform><subform name='u' layout='table'>" + rows + row(y + x, "r") + again
        + "<subformSet>" + row(y + x, "r") + "</subformSet></subform>"
        + "<subform name='further' layout='table'>" + again + "</subform>"
        + "<subform name='v' layout='table'><overflow leader='further'/>" + row(y + x, "r")
        + "</subform><subform name='w' layout='table'>" + header
        + "<subform name='g' layout='table'><overflow leader='further'/>" + row(y + x, "r")
        + "</subform></subform>");
    EXPECT_EQ(GetSpokenFieldName(&far.field("t.r.x")).view(), "Pieces");
    EXPECT_EQ(GetSpokenFieldName(&far.field("u.r.x")).view(), "Pieces");
    // This r is inside a subformSet, which must be looked through as if its rows were rows of the
    // table itself. The nearer heading row is the later one, so the answer changes from "Pieces"
    // to "Bags".
    EXPECT_EQ(GetSpokenFieldName(&far.field("u.r[1].x")).view(), "Bags");
    EXPECT_EQ(GetSpokenFieldName(&far.field("v.r.x")).view(), "Bags");
    // The header of the table around g comes before the overflow leader of g, which would have
    // given "Bags".
    EXPECT_EQ(GetSpokenFieldName(&far.field("w.g.r.x")).view(), "Pieces");

    // A question with a column for each answer.
    for (const auto& [answers, group, button] : std::initializer_list<std::array<std::string, 3>>{
             {text("Yes") + text("No"), "Married?", "No"},
             {text("Answer", "colSpan='2'"), "Married? Answer", "x"},
         }) {
        // The group covers two columns and its fields split them. The x of 9pt on the second field
        // matters for the layout 'position', where places and not the order of cells tell the
        // column. In the other layouts it has no effect.
        const auto choicesIn = [&](const std::string& layout, const std::string& span = "2") {
            return "<exclGroup name='g' colSpan='" + span + "' layout='" + layout
                + "'><field name='y'/>" + "<field name='x' x='9pt'/></exclGroup>";
        };
        const std::string choices = choicesIn("row");
        const std::string box = "<subform name='b' layout='tb' colSpan='2'>" + choices;
        // The columns are 9pt wide. In the last row the group begins at column 2, thus at 9pt, and
        // its field x lies another 9pt to the right, at 18pt, where column 3 begins: its heading
        // is "No". The other rows reach the same answer from the order of the fields, also through
        // a subform b around the group or with a span of -1 for the columns that are left.
        const Design design("<subform name='t' layout='table' columnWidths='9pt 9pt 9pt'>"
            + row(text("Question") + answers) + row(text("Married?") + choices, "r")
            + row(text("Married?") + box + "</subform>", "r")
            + row(text("Both?") + box + choices + "</subform>", "r")
            + row(text("Married?") + choicesIn("lr-tb", "-1"), "r")
            + row(text("Married?") + choicesIn("position"), "r") + "</subform>");
        for (const std::string place : {"t.r.g", "t.r[1].b.g", "t.r[3].g", "t.r[4].g"}) {
            // The question belongs to the group and the answer to the button, so neither repeats
            // the other. If one heading "Answer" covers both columns, it can't tell the buttons
            // apart: it goes to the group as "Married? Answer", and the button is left with its
            // name x.
            EXPECT_EQ(GetSpokenFieldName(&design.at(place)).view(), group);
            EXPECT_EQ(GetSpokenFieldName(&design.field(place + ".x")).view(), button);
        }
        EXPECT_EQ(GetSpokenFieldName(&design.at("t.r[2].b.g[1]")).view(), "");
    }

    // The group covers columns 4 and 5, so x stands below "B". The dishes are nearer to the group
    // than "Monday", but the row is named by its first words.
    const Design menu("<subform name='t' layout='table'>"
        + row(text("") + text("Menu A") + text("Menu B") + text("A") + text("B"))
        + row(text("Monday") + text("Pasta") + text("Fish")
                + "<exclGroup name='g' colSpan='2' layout='row'>" + y + x + "</exclGroup>",
            "r")
        + "</subform>");
    EXPECT_EQ(GetSpokenFieldName(&menu.at("t.r.g")).view(), "Monday");
    EXPECT_EQ(GetSpokenFieldName(&menu.field("t.r.g.x")).view(), "B");

    // These boxes have captions of their own, so what is tested is whether the words of the row
    // are added to them.
    const auto box = [&](const std::string& name) {
        return "<field name='" + name + "'><ui><checkButton/></ui>" + captionOf("Own") + "</field>";
    };
    // The box b follows "House" with just another box between them and is called "House. Own". The
    // text field y ends the series, so c behind it is a question of its own and is called "Own".
    const Design boxes("<subform name='t' layout='table'>" + header
        + row(text("House") + box("a") + box("b") + y + box("c"), "r") + "</subform>");
    EXPECT_EQ(GetSpokenFieldName(&boxes.field("t.r.b")).view(), "House. Own");
    EXPECT_EQ(GetSpokenFieldName(&boxes.field("t.r.c")).view(), "Own");

    // Groups of rows, with answers of their own or as tables in the table.
    const std::string choices
        = "<exclGroup name='g' colSpan='2' layout='row'>" + y + x + "</exclGroup>";
    // A line across all three columns. It is the heading of the rows below it and must not be
    // taken for the heading of a column.
    const auto heading = [&](const std::string& words) { return row(text(words, "colSpan='3'")); };
    // The column headings Good and Poor reach past "Letters" and "Prices", until Often and Never
    // replace them. The inner table has no column headings itself and takes those of the table
    // around it, as it spans the same three columns.
    const Design design("<subform name='t' layout='table'>"
        + row(text("") + text("Good") + text("Poor")) + heading("Letters")
        + row(text("Quick?") + choices, "r") + heading("Prices") + row(text("Fair?") + choices, "r")
        + row(text("") + text("Often") + text("Never")) + row(text("Read?") + choices, "r")
        + "<subform name='t' layout='table' colSpan='3'>" + heading("Calls")
        + row(text("Kind?") + y + x, "r") + "</subform></subform>");
    // The group is told the section behind its question, "Fair? Prices", while its button gets
    // just the column, "Poor". The field in the inner table isn't in a group and gets both parts
    // at once: "Kind? Never".
    for (const auto& [place, expected] : std::initializer_list<std::pair<std::string, std::string>>{
             {"t.r.g", "Quick? Letters"},
             {"t.r[1].g", "Fair? Prices"},
             {"t.r[1].g.x", "Poor"},
             {"t.r[2].g.x", "Never"},
             {"t.t.r.x", "Kind? Never"},
         })
        EXPECT_EQ(GetSpokenFieldName(&design.at(place)).view(), expected) << place;
}

// Outside of tables, the order of the content tells which words belong to a field. Words before
// it, and words behind it that go on with the sentence, are joined by " ... ".
TEST_F(TemplateQueries, FieldsThatFollowATextAreCalledByIt)
{
    const auto words = [](const std::string& words) {
        return "<draw><value><text>" + words + "</text></value></draw>";
    };
    // The field y competes with x for the words. Where it stands decides whether a text belongs to
    // x, to y or to both.
    const std::string x = "<field name='x'/>", y = "<field name='y'/>", text = words("Town");
    const std::string boxX = "<field name='x'><ui><checkButton/></ui></field>",
                      boxY = "<field name='y'><ui><checkButton/></ui></field>";
    // In "Kündigungsfrist:", x, "Wochen." the words behind complete the sentence, so both are
    // told. In y, "adults", x, "children" the words stand behind their fields, so x is "children".
    // A lone "£" or "-" is no name, and the search goes on to "Town". The same holds for a caption
    // "$". In the layout 'position' the order of the elements says nothing about what is beside
    // what, so "Town" isn't taken and x keeps its name.
    for (const auto& [layout, content, expected] :
        std::initializer_list<std::array<std::string, 3>>{
            {"tb", text + x, "Town"},
            {"lr-tb", y + text + x + "<draw/>" + y, "Town"},
            {"lr-tb", text + x + "<draw><value><text>since</text></value></draw>" + y,
                "Town ... since"},
            {"tb",
                text + "<exclGroup name='x'><field/></exclGroup><field>" + captionOf("Own")
                    + "</field>",
                "Town"},
            {"tb", text + y + x, "Town"}, // a heading of both
            {"tb", text + x + words("(Name)") + y + words("(Address)"), "(Name)"},
            {"tb", text + x + words("(if any)") + words("Name") + y + words("(in full)"), "Town"},
            {"tb", text + "<field name='x'><ui><checkButton/></ui></field>", "x"},
            {"position", text + x, "x"},
            {"lr-tb", "<field><ui><checkButton/></ui>" + captionOf("Yes, namely") + "</field>" + x,
                "Yes, namely"},
            // What they ask for may stand behind them.
            {"lr-tb", y + words("adults") + x + words("children"), "children"},
            {"lr-tb", text + x + words("adults") + y + words("children"), "Town ... adults"},
            {"lr-tb", text + y + words("adults and") + x + words("children"), "children"},
            {"lr-tb", text + y + words("Name:") + x + words("in capitals"),
                "Name: ... in capitals"},
            {"lr-tb", text + y + words("Name") + x + words("(in capitals)"), "Name"},
            {"lr-tb", boxX + words("I am a member, number") + y, "I am a member"},
            {"lr-tb", words("I pay by") + boxX + words("card") + boxY + words("other:") + y,
                "I pay by. card"},
            {"lr-tb", words("yes") + boxX + words("no") + boxY + words("since") + y, "x"},
            {"lr-tb", words("ja") + boxX + words("nein") + boxY + words("Anzahl") + y, "x"},
            {"lr-tb", words("Smoker? Yes") + boxX + words("No") + boxY + words("Age:") + y, "x"},
            {"lr-tb",
                words("Smoker? Yes") + boxX + words("No") + boxY + words("If yes, how many?") + y,
                "x"},
            {"lr-tb", words("between") + x + words("(the landlord)"), "between ... (the landlord)"},
            {"lr-tb", words("Kündigungsfrist:") + x + words("Wochen."),
                "Kündigungsfrist: ... Wochen."},
            {"lr-tb", y + words("has paid £") + x + words("for the trip."),
                "has paid £ ... for the trip."},
            {"lr-tb", y + words("Tage") + x + words("Std."), "Std."},
            {"lr-tb", words("Shirts:") + y + words("M") + x + words("L"), "L"},
            {"lr-tb", text + y + words("-") + x, "Town"},
            {"lr-tb", text + words("£") + x, "Town"},
            {"lr-tb", text + words("(if any)") + x, "Town (if any)"},
            {"lr-tb", words("Ill?") + words("yes") + boxY + words("no") + boxX, "Ill? no"},
            {"lr-tb", text + "<field name='x'>" + captionOf("$") + "</field>", "Town"},
        }) {
        // The container is named s and the object x, which may also be a group: at() is used here,
        // where field() serves the rows that ask for fields alone.
        const Design design("<subform name='s' layout='" + layout + "'>" + content + "</subform>");
        EXPECT_EQ(GetSpokenFieldName(&design.at("s.x")).view(), expected) << layout << content;
    }
    // A sentence that leaves room for its box is no heading.
    std::string rules;
    // A box of 20pt and a sentence of 480pt fill the 500pt of the subform exactly, so each pair
    // has a line to itself. Without the widths, the first sentence could just as well be read as
    // standing before the box y.
    for (const char* const name : {"x", "y"})
        rules += std::string("<field name='") + name
            + "' w='20pt'><ui><checkButton/></ui></field><draw w='480pt'><value><text>I agree to "
            + name + "</text></value></draw>";
    const Design design("<subform name='s' layout='lr-tb' w='500pt'>" + rules + "</subform>");
    EXPECT_EQ(GetSpokenFieldName(&design.at("s.x")).view(), "I agree to x");
}

// With the layout 'position' the distances count: the words nearest to a box on its line name it,
// and words that stand apart from the series of boxes are the question for them.
TEST_F(TemplateQueries, BoxesAtPlacesOfTheirOwnAreCalledTheWordsBesideThem)
{
    // A box named x, y or z, or words, at a place from the left; a line for each '/'.
    using Placed = std::pair<int, std::string>;
    // With "Yes" at 0, y at 40, "No" at 52 and x at 92, the words are 38pt wide, so both end 2pt
    // before a box and x is "No". If "Smoker: yes" comes first and a further question follows the
    // last box, "no" could belong to either box, and x keeps its name instead of a word that may
    // mean the opposite. In the Arabic row the reading goes from right to left: the question is at
    // the right end, and the answer stands to the left of its box.
    for (const auto& [parts, expected] :
        std::initializer_list<std::pair<std::vector<Placed>, std::string>>{
            {{{20, "x"}, {33, "By phone"}, {0, "/"}, {33, "By mail"}}, "By phone"},
            {{{0, "Smoker?"}, {90, "y"}, {102, "yes"}, {150, "x"}, {162, "no"}}, "Smoker? no"},
            {{{0, "y"}, {12, "Tea"}, {60, "x"}, {72, "Milk"}}, "Milk"},
            {{{0, "Yes"}, {40, "y"}, {52, "No"}, {92, "x"}}, "No"},
            {{{0, "Paid by"}, {50, "card"}, {90, "y"}, {110, "cash"}, {150, "x"}}, "Paid by. cash"},
            {{{0, "y"}, {12, "yes"}, {60, "x"}, {72, "no"}, {130, "Smoker?"}}, "Smoker? no"},
            {{{0, "Monday"}, {40, "x"}, {60, "y"}}, "x"},
            {{{26, "am"}, {86, "pm"}, {0, "/"}, {0, "Monday"}, {40, "y"}, {100, "x"}},
                "Monday. pm"},
            {{{0, "Photo"}, {40, "x"}, {52, "enclosed"}}, "enclosed"},
            {{{0, "Smoker: yes"}, {40, "x"}, {52, "no"}, {92, "y"}, {104, "If yes, how many?"},
                 {200, "z"}},
                "x"},
            {{{0, "Name"}, {40, "z"}, {95, "y"}, {107, "parked"}, {150, "x"}, {162, "Name"},
                 {202, "z"}},
                "x"},
            {{{0, "Own car"}, {60, "x"}, {75, "Plate"}, {115, "z"}}, "x"},
            {{{0, "لا"}, {40, "x"}, {52, "نعم"}, {92, "y"}, {104, "مدخن؟"}}, "مدخن؟. لا"},
        }) {
        std::string content;
        // Distance of the current line from the top, in points. It grows with each '/'.
        int top = 0;
        for (const auto& [left, what] : parts) {
            // Made before the kind of part is known. For a '/' it is not used, so the number given
            // with a '/' has no effect.
            const std::string place
                = " x='" + std::to_string(left) + "pt' y='" + std::to_string(top) + "pt' h='10pt' ";
            if (what == "/")
                top += 12;
            else if (what == "z")
                content += "<field name='z' w='50pt'" + place + "/>";
            else if (what == "x" || what == "y")
                content += "<field name='" + what + "' w='10pt'" + place
                    + "><ui><checkButton/></ui></field>";
            else
                content += "<draw w='38pt'" + place + "><value><text>" + what
                    + "</text></value></draw>";
        }
        const Design design("<subform name='s' layout='position'>" + content + "</subform>");
        EXPECT_EQ(GetSpokenFieldName(&design.at("s.x")).view(), expected) << content;
    }
    // The places of the buttons are relative to their group and have to be added up. The button x
    // is at 9 + 12 = 21pt from the top and ends at 20 + 9 = 29pt from the left. The words begin at
    // 33pt, also 21pt from the top, so they are beside x and not beside y.
    const Design buttons(
        "<subform name='s' layout='position'><exclGroup name='g' x='20pt' y='9pt'><field name='y' "
        "w='9pt' h='9pt'/><field name='x' y='12pt' w='9pt' h='9pt'><ui><checkButton/></ui></field>"
        "</exclGroup><draw x='33pt' y='21pt' w='99pt' h='9pt'><value><text>By mail</text></value>"
        "</draw></subform>");
    EXPECT_EQ(GetSpokenFieldName(&buttons.at("s.g.x")).view(), "By mail");
}

// Brings together what the tests before look at one by one: words beside, above or below a field,
// across subforms, and words that occur twice in a form and need the heading of their part.
TEST_F(TemplateQueries, FieldsAreCalledByWhatPeopleReadAroundThem)
{
    // Puts the place and the size into an element that is already written.
    const auto at = [](int x, int y, int w, const std::string& object) {
        const std::string place = " x='" + std::to_string(x) + "pt' y='" + std::to_string(y)
            + "pt' w='" + std::to_string(w) + "pt' h='12pt'";
        // The attributes go in right behind the tag name: in "<draw><value>" the first of the
        // three characters is the '>' at index 5, which gives "<draw x='0pt' ...>". The object
        // must therefore begin with its opening tag. A string without any of these characters
        // would make insert() throw. The copy is needed because the object is const.
        return std::string(object).insert(object.find_first_of(" >/"), place);
    };
    // By default at the top left corner. In flowing layouts the place is ignored and the width
    // alone matters, as it decides how much fits into one line.
    const auto words = [&](const std::string& text, int x = 0, int y = 0, int w = 90) {
        return at(x, y, w, "<draw><value><text>" + text + "</text></value></draw>");
    };
    const auto field = [&](const std::string& name, int x = 0, int y = 0) {
        return at(x, y, 90, "<field name='" + name + "'/>");
    };
    // The caption is the same as the name, so the box x is called "x" by itself, and what stands
    // before it in an expected answer comes from the words around it.
    const auto box = [&](const std::string& name, int x = 0, int y = 0) {
        return at(x, y, 60,
            "<field name='" + name + "'><ui><checkButton/></ui>" + captionOf(name) + "</field>");
    };
    // The subform has no name, and the test below has to find x at any depth.
    const auto in = [](const std::string& layout, const std::string& content) {
        return "<subform layout='" + layout + "'>" + content + "</subform>";
    };
    // For the same words twice: both "Job" texts stand beside a field, so "Job" alone would not
    // tell them apart, and x at 290 gets the heading above its own words at 200, "Father. Job".
    // For words below: "Holder" at 33 begins 1pt under x, which ends at 20 + 12 = 32, but ends 5pt
    // above the next field at 50. It therefore belongs to x, and "Bank details" is a heading. A
    // single box below "Terms" is not an answer to it and stays "x", while two boxes below
    // "Sports" are: "Sports. x".
    for (const auto& [layout, content, expected] :
        std::initializer_list<std::array<std::string, 3>>{
            // Beside or above them, wherever the author has put them
            {"position", field("x", 90) + field("y", 90, 20) + words("Town", 0, 20) + words("Name"),
                "Name"},
            {"position",
                field("x", 100, 12) + field("y", 0, 12) + words("Name") + words("Town", 100),
                "Town"},
            {"tb", words("Why?") + in("tb", field("x")), "Why?"},
            {"position",
                words("Address") + field("y", 90) + field("x", 90, 14) + field("z", 90, 28),
                "Address"},
            // Below them, where the first has nothing above it and the last words have no field
            // below
            {"tb", field("x") + words("Place") + field("y") + words("Signature"), "Place"},
            {"tb", words("I agree.") + field("y") + words("Place") + field("x") + words("Name"),
                "Name"},
            {"tb", field("y") + words("Place") + field("x"), "Place"},
            {"position",
                field("y") + field("x", 100) + words("Place", 0, 13) + words("Name", 100, 13),
                "Name"},
            {"tb", field("x") + words("Thank you"), "x"},
            {"position",
                words("Members") + field("x", 0, 20) + words("Name", 0, 32) + field("y", 0, 60)
                    + words("Town", 0, 72),
                "Name"},
            {"position",
                words("Name", 0, 0, 60) + field("y", 0, 12) + words("Street", 0, 28)
                    + at(0, 40, 190, "<field name='x'/>") + words("Code", 0, 58, 60)
                    + words("Town", 90, 58, 60) + field("z", 0, 70) + field("z", 95, 70),
                "Street"},
            // Before its article, in a list
            {"position",
                words("Order") + field("y", 0, 20) + words("Tea", 95, 20) + field("x", 0, 40)
                    + words("Cake", 95, 40),
                "Cake"},
            // Heads of columns
            {"tb",
                in("lr-tb", words("Name") + words("Phone")) + in("lr-tb", field("y") + field("x")),
                "Phone"},
            // A sentence over several subforms; one that begins with its own words stands for
            // itself
            {"lr-tb",
                in("lr-tb", words("Weight", 0, 0, 40)) + in("lr-tb", field("y") + words("kg"))
                    + in("lr-tb", words("Height", 0, 0, 40))
                    + in("lr-tb", field("x") + words("cm")),
                "Height ... cm"},
            {"lr-tb",
                in("lr-tb", words("Adults:") + field("x"))
                    + in("lr-tb", words("Children") + field("y")),
                "Adults:"},
            {"lr-tb", words("It has") + field("y") + words("rooms and") + field("x") + words("m²"),
                "m²"},
            // Parts of the form with the same words, unless one goes on with the other
            {"tb",
                in("tb", words("Landlord") + in("lr-tb", words("Name") + field("x")))
                    + in("tb", words("Tenant") + in("lr-tb", words("Name") + field("y"))),
                "Landlord. Name"},
            {"tb",
                in("tb", words("Landlord") + in("lr-tb", words("Name") + field("x")))
                    + in("tb", words("Flat") + in("lr-tb", words("Town") + field("y"))),
                "Name"},
            // The same words below two headings, or in two lines
            {"position",
                words("Mother", 0, 0) + words("Father", 200, 0) + words("Job", 0, 20)
                    + field("y", 90, 20) + words("Job", 200, 20) + field("x", 290, 20),
                "Father. Job"},
            {"position",
                words("Street", 0, 0) + words("Town", 200, 0) + field("y", 0, 14)
                    + field("y", 200, 14) + words("Job", 0, 40) + words("Job", 200, 40)
                    + field("y", 0, 54) + field("x", 200, 54),
                "Job"},
            {"position",
                words("Monday") + words("from", 90, 0, 20) + field("y", 110)
                    + words("Tuesday", 0, 20) + words("from", 90, 20, 20) + field("x", 110, 20),
                "Tuesday. from"},
            {"position",
                words("Mother") + words("Father", 200) + box("Name", 0, 20) + box("Name", 200, 20)
                    + words("Doctor", 0, 60)
                    + at(0, 80, 90, "<field name='x'>" + captionOf("Name") + "</field>"),
                "Doctor. Name"},
            // Each text names one field, and what is left is a heading
            {"position",
                words("First name") + words("Surname", 100) + field("y", 0, 11)
                    + field("y", 100, 11) + words("Street", 0, 28)
                    + at(0, 39, 190, "<field name='y'/>") + words("Town", 0, 56)
                    + at(0, 67, 190, "<field name='x'/>") + words("Your order", 0, 90)
                    + words("Article", 0, 110) + field("y", 0, 121),
                "Town"},
            {"position",
                words("Bank details") + field("x", 0, 20) + words("Holder", 0, 33)
                    + field("y", 0, 50) + words("IBAN", 0, 63),
                "Holder"},
            // What boxes answer
            {"position",
                words("Hungry?") + box("yes", 0, 14) + box("no", 0, 28) + words("Tired?", 0, 50)
                    + box("yes", 0, 64) + box("x", 0, 78) + words("Cold?", 200)
                    + box("yes", 200, 14) + words("Ill?", 200, 44) + box("yes", 200, 58)
                    + box("no", 200, 72),
                "Tired? x"},
            {"tb", words("Which?") + in("lr-tb", box("y") + box("x")), "Which? x"},
            {"tb", words("Sports") + box("x") + box("y"), "Sports. x"},
            {"position", box("y", 90) + box("x", 90, 14) + words("Pay by"), "Pay by. x"},
            {"lr-tb",
                in("tb", words("Sports") + box("y") + box("z"))
                    + in("tb", words("Music") + box("z") + box("x")),
                "Music. x"},
            {"tb", words("Terms") + box("x"), "x"},
            {"tb", words("You can always cancel.") + box("x") + box("y"), "x"},
        }) {
        const Design design("<subform name='s' layout='" + layout + "'>" + content + "</subform>");
        // The two dots in the path search all levels below s, so the same lookup works for x
        // directly in s and for x inside nested subforms.
        EXPECT_EQ(GetSpokenFieldName(&design.at("s..x")).view(), expected) << content;
    }
}

// Both fields have the same items and differ in the button alone, so a difference in the answer
// can come from nothing else.
TEST_F(TemplateQueries, OnlyButtonsHaveCaptionsForTheirStates)
{
    // The item for 'down' is there but has no text, to tell it apart from one with words.
    const std::string items = "<items><text name='down'/><text name='rollover'>Go</text></items>";
    const Design design("<field name='b'><ui><button/></ui>" + items + "</field><field name='f'>"
        + items + "</field>");
    const XFAButtonStateCaptions captions = GetButtonStateCaptions(&design.field("b"));
    // ASSERT ends the test here if there is no caption, since the next line dereferences it.
    ASSERT_TRUE(captions.rollover);
    EXPECT_EQ(captions.rollover->text.view(), "Go");
    // An item without text counts as no caption for this state.
    EXPECT_FALSE(captions.down);
    EXPECT_FALSE(GetButtonStateCaptions(&design.field()));
}

// The third argument tells whether the values are rich. If so, they are compared by their XML
// content, otherwise character by character.
TEST_F(TemplateQueries, RichValuesAreComparedAsXML)
{
    // The body needs the XHTML namespace. The content goes in as it is, which also lets the test
    // below write a tag that isn't closed.
    const auto body = [](const std::string& content) {
        return xqString(
            std::string("<body xmlns='") + XFANamespace::xhtml + "'>" + content + "</body>");
    };
    // Neither the order of the attributes nor the way an empty element is written makes a
    // difference here. The same two ways of writing <p> are unequal in the next line, where the
    // values are not rich.
    EXPECT_TRUE(FieldValuesEqual(body("<p a='1' b='2'/>"), body("<p b='2' a='1'></p>"), true));
    EXPECT_FALSE(FieldValuesEqual(body("<p/>"), body("<p></p>"), false));
    // Case counts in rich text. In the line below, a body isn't equal to the bare words in it
    // either.
    EXPECT_FALSE(FieldValuesEqual(body("Bob"), body("BOB"), true));
    EXPECT_FALSE(FieldValuesEqual(body("Bob"), "Bob", true));
    // Malformed XML is reported as an error and not as "unequal", so a caller that compares rich
    // values has to expect the exception.
    EXPECT_EQ(errorOf([&] { FieldValuesEqual(body("<p>"), body(""), true); }), XMLError::malformed);
}

// A border has four edges, but the template may give fewer. The missing ones are taken from those
// that are there.
TEST_F(TemplateQueries, MissingEdgesRepeatTheOthers)
{
    // With two edges of 1pt and 3pt, the third repeats the first and the fourth the second: 1, 3,
    // 1, 3. With three, the fourth again repeats the second: 0.5, 3, 4, 3. An edge without a
    // thickness has 0.5pt. An embossed edge of 1pt takes up 2pt and makes the border 3D.
    for (const auto& [edges, expected] : std::initializer_list<std::pair<std::string, std::string>>{
             {"", "0.5pt 0.5pt 0.5pt 0.5pt "},
             {"<edge thickness='1pt' stroke='embossed'/>", "2pt 2pt 2pt 2pt 3D"},
             {"<edge thickness='1pt'/><edge thickness='3pt'/>", "1pt 3pt 1pt 3pt "},
             {"<edge/><edge thickness='3pt'/><edge thickness='4pt'/>", "0.5pt 3pt 4pt 3pt "},
         }) {
        const Design design("<field name='f'><border>" + edges + "</border></field>");
        const XFABorderThicknesses border = GetBorderEdgeThicknesses(&design.field());
        std::string text;
        // Every edge adds a space behind it, also the last, so the expected texts end with a space
        // or have "3D" directly after it.
        for (const xqMeasurement& edge : border.edges)
            text += std::string(edge.toString().view()) + " ";
        EXPECT_EQ(text + (border.is3D ? "3D" : ""), expected);
    }
}

// A size of zero in the template must be told apart from having no font at all, and the font of
// the object from the one of its caption.
TEST_F(TemplateQueries, FontSizesOfZeroAreToldApart)
{
    // The zero is given in mm, so the check can't depend on the unit pt. The caption has a size of
    // its own, 8pt, and must not be taken for zero because of the field around it.
    const Design design("<field name='f'><font size='0mm'/><caption><font size='8pt'/></caption>"
                        "</field><field name='plain'/>");
    EXPECT_TRUE(IsFontSizeZero(&design.field(), XFAFontOf::object));
    EXPECT_FALSE(IsFontSizeZero(&design.field(), XFAFontOf::caption));
    // A field without a font element has no size of zero: what isn't stated doesn't count as 0.
    EXPECT_FALSE(IsFontSizeZero(&design.field("plain"), XFAFontOf::object));
}
