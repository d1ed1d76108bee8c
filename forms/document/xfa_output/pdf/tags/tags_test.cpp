/*
 * Writes small forms as tagged PDF and compares the tree that pdfinfo prints with the one that
 * people should hear. The helpers draw, row and field make pieces of a template, and readAloud
 * puts them into a form, writes it to the fixture's file and returns the tree as text. readEntries
 * searches the same file for single dictionary entries, so it needs a readAloud before it and sees
 * what the last one wrote. The tests need qpdf, pdfinfo and a shell with sed, grep and sort.
 */
#include "forms/document/xfa_output/pdf/testing.h"
#include "forms/engine/fonts/testing.h"

#include <array>
#include <gmock/gmock.h>

using namespace XFATesting;

namespace {

constexpr std::int64_t pdf15 = 21, pdf17 = 33; // the versions of templates that give them

class TagsTest : public pellumo::PluginTest {
protected:
    // Removing a file that isn't there is no error, so a test that stops before it has written one
    // ends normally.
    ~TagsTest() override { std::filesystem::remove(file); }

    // The tree of tags with the text in it, as another program reads it.
    std::string readAloud(const std::string& content, std::int64_t version = pdf17,
        const std::function<void(RenderOptions&)>& change = {},
        const std::string& pages = smallPages)
    {
        WrittenForm form(content, {}, pages);
        form.options.isTagged = true;
        form.options.targetVersion = version;
        // This comes after the defaults, so a test can override them, the version and the tagging
        // included.
        if (change)
            change(form.options);
        form.write(file);
        outputOf("qpdf --check " + file);
        // The line break in front matches the raw strings of the tests, which begin with one. What
        // follows "Object" is cut off, as it would tie the expected trees to the numbering of
        // objects in the file.
        return "\n"
            + outputOf("pdfinfo -struct-text " + file + " 2>/dev/null | sed 's/Object .*/Object/'");
    }
    // What the elements say in place of their text, in the order of the file.
    std::string readEntries(const std::string& keys) const
    {
        // The keys are a grep pattern, with "|" between alternatives. qpdf first unpacks the file,
        // so that its dictionaries can be searched as text. The result is sorted, which makes it
        // independent of where the entries stand, and an entry that occurs twice is listed twice.
        return outputOf("qpdf --qdf --object-streams=disable " + file + " - | grep -aoE '/(" + keys
            + ") .*' | sort");
    }

    // The process number keeps tests that run at the same time in several processes from writing
    // to one file.
    const std::string file = testing::TempDir() + "tagged" + std::to_string(getpid()) + ".pdf";
};

std::string draw(const std::string& text, const std::string& more = {})
{
    // What is passed as more stands before the value. The tag's name with its bracket is five
    // characters long, so tests add attributes to the result with replace(5, 0, ...).
    return "<draw w='80pt' h='16pt'>" + more + "<value><text>" + text + "</text></value></draw>";
}

std::string row(const std::string& more, const std::string& cells)
{
    return "<subform layout='row'>" + more + cells + "</subform>";
}

std::string field(const std::string& ui, const std::string& more)
{
    // The kind of its user interface serves as the field's name, too. Here the start of the tag is
    // six characters long, hence replace(6, 0, ...) in the tests.
    return "<field name='" + ui + "' w='80pt' h='16pt'><ui><" + ui + "/></ui>" + more + "</field>";
}

}

// One form with a heading, a list and a table of three columns. "Day" covers two of them and ends
// at 2, "Cost" ends at 3. In the last row the hidden field takes no column, so "Sum" stands in
// column 0 and the "12" behind it in column 1. Both are below "Day", and the span of -1 becomes 3
// - 1 = 2. The rectangle at the end, which nobody has described, gets no element.
TEST_F(TagsTest, TellsHeadingsListsAndTables)
{
    EXPECT_EQ(
        readAloud("<subform name='s' w='180pt' layout='tb'>" + draw("Travel", "<assist role='H1'/>")
            + "<subform layout='tb'><assist role='UL'/><subform layout='tb'><assist role='LI'/>"
            + draw("ticket") + draw("hotel")
            + "</subform></subform>"
              "<subform name='t' layout='table' columnWidths='60pt 60pt 60pt'>"
              "<assist><toolTip>Costs</toolTip></assist>"
            + row("<assist role='TH'/>",
                "<draw name='day' colSpan='2' h='16pt'><value><text>Day</text></value></draw>"
                "<draw name='cost' h='16pt'><value><text>Cost</text></value></draw>")
            + row({}, draw("Mon", "<assist role='TH'/>") + draw("Tue") + draw("12"))
            + row({},
                "<field presence='hidden'/><subform layout='tb'>" + draw("Sum") + "</subform>"
                    + "<draw colSpan='-1' h='16pt'><value><text>12</text></value></draw>")
            + "</subform></subform><draw w='9pt' h='9pt'><value><rectangle/></value></draw>"),
        R"(
Document
  Part "Page 1"
    Sect
      Div
        H1 (block)
          "Travel"
      L (block)
        LI (block)
          LBody (block)
            Div
              P (block)
                "ticket"
            Div
              P (block)
                "hotel"
      Table (block):
         /Summary (Costs)
        TR
          TH <Page[1].form[0].s[0].t[0].#subform[0].day[0]>:
             /Scope /Column
             /ColSpan 2
            P (block)
              "Day"
          TH <Page[1].form[0].s[0].t[0].#subform[0].cost[0]>:
             /Scope /Column
            P (block)
              "Cost"
        TR
          TH <Page[1].form[0].s[0].t[0].#subform[1].#draw[2]>:
             /Scope /Row
             /Headers [(Page[1].form[0].s[0].t[0].#subform[0].day[0])]
            P (block)
              "Mon"
          TD:
             /Headers [(Page[1].form[0].s[0].t[0].#subform[0].day[0]) (Page[1].form[0].s[0].t[0].#subform[1].#draw[2])]
            P (block)
              "Tue"
          TD:
             /Headers [(Page[1].form[0].s[0].t[0].#subform[0].cost[0]) (Page[1].form[0].s[0].t[0].#subform[1].#draw[2])]
            P (block)
              "12"
        TR
          TD:
             /Headers [(Page[1].form[0].s[0].t[0].#subform[0].day[0])]
            Div
              P (block)
                "Sum"
          TD:
             /ColSpan 2
             /Headers [(Page[1].form[0].s[0].t[0].#subform[0].day[0])]
            P (block)
              "12"
)");
}

// Covers the three outcomes of hasHeadingsAlone: a row of headings and a blank cell, a row with
// one heading before plain texts, and a single heading across all columns.
TEST_F(TagsTest, ARowOfHeadingsAloneHeadsItsColumns)
{
    const std::string marked = "<assist role='TH'/>";
    readAloud("<subform layout='table' columnWidths='60pt 60pt 60pt'>"
        + row({}, draw("") + draw("Price", marked) + draw("Amount", marked))
        + row({}, draw("Sofa", marked) + draw("100") + draw("200"))
        + row({}, "<draw colSpan='-1'>" + marked + "</draw>") + "</subform>");
    // The first row is a header row, so its three cells have the scope Column, the blank one
    // included. "Sofa" and the lone heading of the last row stand in ordinary rows and have the
    // scope Row. Three and two make the five entries.
    EXPECT_EQ(readEntries("Scope"),
        "/Scope /Column\n/Scope /Column\n/Scope /Column\n/Scope /Row\n/Scope /Row\n");
}

// Tables that stand directly among the rows of another don't become a Table again. The first one
// inside is a TBody, and the one inside that is a NonStruct.
TEST_F(TagsTest, ATableAmongTheRowsOfAnotherIsAGroupOfThem)
{
    const auto group = [](const std::string& inside) {
        return "<subform layout='table' columnWidths='60pt 60pt'>" + inside + "</subform>";
    };
    // The role stands at the row, so its cells become headings without being marked themselves.
    const std::string head = "<assist role='TH'/>";
    // "Dig" in column 0 has two headers, "Task" from the outer table and "Garden" from the group
    // around it. The row of "Garden" has one cell, which ends at 1, so "1" in column 1 finds just
    // "Hours".
    EXPECT_EQ(readAloud(group(row(head, draw("Task") + draw("Hours"))
                  + group(row(head, draw("Garden")) + group(row({}, draw("Dig") + draw("1")))))),
        R"(
Document
  Part "Page 1"
    Table (block)
      TR
        TH <Page[1].form[0].#subform[0].#subform[1].#draw[0]>:
           /Scope /Column
          P (block)
            "Task"
        TH <Page[1].form[0].#subform[0].#subform[1].#draw[1]>:
           /Scope /Column
          P (block)
            "Hours"
      TBody
        TR
          TH <Page[1].form[0].#subform[0].#subform[2].#subform[3].#draw[2]>:
             /Scope /Column
             /Headers [(Page[1].form[0].#subform[0].#subform[1].#draw[0])]
            P (block)
              "Garden"
        NonStruct
          TR
            TD:
               /Headers [(Page[1].form[0].#subform[0].#subform[1].#draw[0]) (Page[1].form[0].#subform[0].#subform[2].#subform[3].#draw[2])]
              P (block)
                "Dig"
            TD:
               /Headers [(Page[1].form[0].#subform[0].#subform[1].#draw[1])]
              P (block)
                "1"
)");
}

// The leader has no instance at first and is inserted by the layout. Its header row has to reach
// "Dig", which stands outside the leader, and this is what passRowsOn does when the group ends.
TEST_F(TagsTest, HeadersThatTheLayoutInsertsAreThoseOfTheRowsBelow)
{
    // The string ends with the bracket that closes the start tag, as does the other one in the
    // loop. The leader has once the layout of a table and once a plain one from top to bottom, and
    // both have to give the same tree.
    const std::string table = "layout='table' columnWidths='60pt'>";
    for (const std::string& leader : {table, std::string("layout='tb'>")})
        EXPECT_EQ(readAloud("<subform " + table + "<bookend leader='#lead'/><subform id='lead' "
                      + leader + "<occur min='0' max='-1' initial='0'/>"
                      + row("<assist role='TH'/>", "<draw name='task'/>") + row({}, draw("carried"))
                      + "</subform>" + row({}, draw("Dig")) + "</subform>"),
            R"(
Document
  Part "Page 1"
    Table (block)
      TBody
        TR
          TH <Page[1].form[0].#subform[0].#subform[2].#subform[3].task[0]>:
             /Scope /Column
        TR
          TD:
             /Headers [(Page[1].form[0].#subform[0].#subform[2].#subform[3].task[0])]
            P (block)
              "carried"
      TR
        TD:
           /Headers [(Page[1].form[0].#subform[0].#subform[2].#subform[3].task[0])]
          P (block)
            "Dig"
)");
}

// Here the leader isn't made of rows alone: a text stands above a table of its own. The text has
// to be read before the table, and the leader's inner table must not show up as a second one.
TEST_F(TagsTest, WhatAPageRepeatsAboveATableIsNoPartOfIt)
{
    const std::string table = "<subform layout='table' columnWidths='60pt'>";
    const std::string told = readAloud(table
        + "<bookend leader='#lead'/><subform id='lead' layout='tb'>"
          "<occur min='0' max='-1' initial='0'/>"
        + draw("Class 3a") + table + row("<assist role='TH'/>", draw("Child"))
        + "</subform></subform>" + row({}, draw("Ann")) + "</subform>");
    EXPECT_LT(told.find("Class 3a"), told.find("Table")) << told;
    EXPECT_LT(told.find("Table"), told.find("Child")) << told;
    // The first and the last place of the word are the same just when it doesn't occur twice.
    EXPECT_EQ(told.find("Table"), told.rfind("Table")) << told;
}

// What people can do something with is still there on each page.
TEST_F(TagsTest, RunningHeadersAreReadOnTheFirstPage)
{
    std::string pages = smallPages;
    // The occurrence of 2 makes two pages of the same kind, each with a text, a subform with a
    // text, and a link. They go in before the medium, which the string has to contain, as insert
    // throws when it gets npos for a place.
    pages.insert(pages.find("<medium"),
        "<occur min='2' max='2'/>" + draw("Contract") + "<subform layout='tb'>" + draw("page")
            + "</subform>"
            + "<draw w='80pt' h='16pt'><value><exData contentType='text/html'><body "
              "xmlns='http://www.w3.org/1999/xhtml'><p><a href='http://a.example/'>Help</a></p>"
              "</body></exData></value></draw>");
    // The form itself is empty, so what is read comes from the page alone. Static and dynamic
    // output have to give the same tree.
    for (const bool isDynamic : {false, true}) {
        EXPECT_EQ(
            readAloud(
                "", pdf17, [&](RenderOptions& options) { options.isDynamic = isDynamic; }, pages),
            R"(
Document
  Part "Page 1"
    Div
      P (block)
        "Contract"
    Div
      Link (inline)
        Object
        "Help"
    Sect
      Div
        P (block)
          "page"
  Part "Page 2"
    Div
      Link (inline)
        Object
        "Help"
)");
        // The two texts of the second page are still drawn, but as marked content of the type
        // Pagination outside the tree. That makes two entries, while the link stays in the tree on
        // both pages.
        EXPECT_EQ(readEntries("Type /Pagination>>"),
            "/Type /Pagination>> BDC\n/Type /Pagination>> BDC\n");
    }
}

// Two ways through a form: one that leads through the texts themselves, and one that leads from
// field to field and leaves the texts to their places.
TEST_F(TagsTest, FollowsTheWayThroughTheForm)
{
    // The subform names "b" as its first object, and "b" leads on to "a". Thus the lower draw is
    // read before the upper one, against both its place and the order in the template.
    const std::string content
        = "<subform name='s' w='180pt' h='100pt' layout='position'>"
          "<traversal><traverse operation='first' ref='b'/></traversal>"
          "<draw name='a' w='80pt' h='16pt'><value><text>second</text></value>"
          "</draw><draw name='b' y='40pt' w='80pt' h='16pt'><traversal>"
          "<traverse ref='a'/></traversal><value><text>first</text></value>"
          "</draw></subform>"
        + draw("last", "<traversal/>").replace(5, 0, " y='120pt'");
    const std::string expected = R"(
Document
  Part "Page 1"
    Sect
      Div
        P (block)
          "first"
      Div
        P (block)
          "second"
    Div
      P (block)
        "last"
)";
    EXPECT_EQ(readAloud(content), expected);
    // In PDF 1.5 a page opens no level and its objects are kept in another way, so the order is
    // checked there separately.
    EXPECT_EQ(readAloud(content, pdf15), expected);

    // From field to field alone, which may come before all texts.
    const auto at = [](const std::string& place, const std::string& object) {
        // Puts the attributes behind the tag's name, at the first blank, which works for tags of
        // any length.
        return std::string(object).replace(object.find(' '), 0, place);
    };
    // All fields stand at x = 90pt, to the right of the texts, and each names the one that comes
    // next.
    const auto answer = [](const std::string& name, const std::string& y, const std::string& next) {
        return "<field name='" + name + "' x='90pt' y='" + y
            + "pt' w='80pt' h='16pt'><ui><textEdit/></ui><traversal><traverse ref='" + next
            + "'/></traversal><value><text>" + name + "</text></value></field>";
    };
    for (const std::int64_t version : {pdf15, pdf17}) {
        // The way leads from "One" to "Three" to "Two" and back to "One", so it is a circle that
        // has to end. Each text goes before the field on its line: "third" at 40pt comes with
        // "Three", ahead of "second" at 20pt. The texts are given in reverse, so that the order of
        // the template can't produce the result by chance.
        const std::string all = readAloud("<subform w='180pt' h='90pt' layout='position'>"
                + answer("One", "0", "Three") + answer("Two", "20", "One")
                + answer("Three", "40", "Two") + at(" y='40pt'", draw("third"))
                + at(" y='20pt'", draw("second")) + at(" y='0pt'", draw("first")) + "</subform>",
            version);
        // Each search starts where the last one has found its word, so the words have to come in
        // this order. After a miss the place is npos, and the searches that follow miss as well.
        std::size_t place = 0;
        for (const char* const words : {"first", "One", "third", "Three", "second", "Two"})
            EXPECT_NE(place = all.find(words, place), all.npos) << words << all;
    }
}

// Objects on nearly the same height form one line, which is read from the left or, with Hebrew
// text, from the right.
TEST_F(TagsTest, ReadsWhatIsPlacedByHandLineByLine)
{
    const auto place = [](const std::string& text, const std::string& at) {
        return draw(text).replace(5, 0, at);
    };
    // The one to be read first stands 0.02pt lower than its neighbour. Sorting by the exact height
    // would put it second, so this fails unless such small differences are ignored.
    for (const auto& [first, second, content] : std::initializer_list<std::array<std::string, 3>>{
             {"A", "B", place("A", " y='10.02pt'") + place("B", " x='90pt' y='10pt'")},
             {"א", "ב", place("ב", " y='10pt'") + place("א", " x='90pt' y='10.02pt'")},
         }) {
        for (const std::int64_t version : {pdf15, pdf17}) {
            const std::string all = readAloud("<subform w='180pt' h='60pt' layout='position'>"
                    + content + place("3", " y='30pt'") + "</subform>",
                version);
            EXPECT_LT(all.find(first), all.find(second)) << all;
            // The quotes make sure that the text is found, and not a digit somewhere else in the
            // tree.
            EXPECT_LT(all.find(second), all.find("\"3\"")) << all;
        }
    }
}

// Two blocks with a bold head each stand side by side. They are read one after the other where
// their fields have captions, and line by line where they look like the columns of a table.
TEST_F(TagsTest, BlocksBesideEachOtherAreReadOneAfterTheOther)
{
    // Makes a field whose caption is an L with its height, as in "L20", or a bold text that serves
    // as a head.
    const auto place
        = [](const std::string& x, const std::string& y, const std::string& text, bool isField) {
              const std::string at = " x='" + x + "pt' y='" + y + "pt'";
              return isField ? field("textEdit",
                         "<caption><value><text>L" + y + "</text></value></caption><value><text>"
                             + text + "</text></value>")
                                   .replace(6, 0, at)
                             : draw(text, "<font weight='bold'/>").replace(5, 0, at);
          };
    const auto form = [&](const std::string& more) {
        return "<subform w='180pt' h='90pt' layout='position'>" + place("0", "0", "Seller", false)
            + place("90", "0", "Buyer", false) + place("0", "20", "Ann", true)
            + place("90", "20", "Bob", true) + place("0", "40", "Ash", true) + more + "</subform>";
    };
    // Below heads of a table, a field has no caption.
    const std::string alone
        = field("textEdit", "<value><text>5</text></value>").replace(6, 0, " x='90pt' y='40pt'");
    // In the first case the left block, "Seller Ann Ash", comes before the right one, and "Car"
    // below both comes last. In the second, the field with "5" has no caption, and the same
    // objects are read across: "Seller Buyer", "Ann Bob", "Ash 5".
    for (const std::int64_t version : {pdf15, pdf17})
        for (const auto& [more, expected] : std::initializer_list<std::array<std::string, 2>>{
                 {place("90", "40", "Ben", true) + place("0", "60", "Car", false),
                     "Seller Ann Ash Buyer Bob Ben Car "},
                 {alone, "Seller Buyer Ann Bob Ash 5 "},
             }) {
            const std::string all = readAloud(form(more), version);
            std::string told;
            // Collects the texts between quotes, from the Sect on, so that the title "Page 1"
            // isn't among them. Without a Sect the search starts at npos and nothing is collected.
            // Empty texts are passed over.
            for (std::size_t start = all.find('"', all.find("Sect")); start != all.npos;) {
                const std::size_t end = all.find('"', start + 1);
                if (end > start + 1)
                    told += all.substr(start + 1, end - start - 1) + " ";
                start = all.find('"', end + 1);
            }
            EXPECT_EQ(told, expected) << all;
        }
}

// The words stand beside the group and not in it, and before it in the template. Still each is
// read right after the button on its own line, at 0pt and at 20pt.
TEST_F(TagsTest, WordsBesideTheButtonsOfAGroupAreReadWithEach)
{
    const auto at = [](const std::string& y, const std::string& object) {
        return std::string(object).replace(object.find(' '), 0, " x='20pt' y='" + y + "pt'");
    };
    const std::string button = "<field w='10pt' h='10pt'><ui><checkButton/></ui></field>";
    const std::string all = readAloud("<subform w='180pt' h='90pt' layout='position'>"
        + at("0", draw("cash")) + at("20", draw("card")) + "<exclGroup w='15pt' h='40pt'>" + button
        + std::string(button).replace(6, 0, " y='20pt'") + "</exclGroup></subform>");
    EXPECT_LT(all.find("Form"), all.find("cash")) << all;
    // The search starts at "cash", so it finds the second button and not the first one again.
    EXPECT_LT(all.find("Form", all.find("cash")), all.find("card")) << all;
}

// Goes through a text field, a check button, two push buttons, a picture and a drawn shape, which
// have a tool tip or a text to be spoken. pdfinfo shows just empty strings for most of these, so
// readEntries has to look for the descriptions.
TEST_F(TagsTest, SpeaksForPicturesAndForFieldsThatNobodyFillsIn)
{
    const std::string content = "<subform w='180pt' layout='tb'>"
        + field("textEdit",
            "<assist><toolTip>Your name</toolTip></assist><caption reserve='40pt'><value><text>"
            "Name</text></value></caption><value><text>Ann</text></value>")
        + field("checkButton",
            "<assist><toolTip>Agreed</toolTip></assist><value><text>1</text></value>"
            "<items><text>1</text></items>")
        + field("button",
            "<assist><toolTip>Send it</toolTip></assist><caption><value><text>Send</text></value>"
            "</caption>")
        + field("button",
            "<assist><toolTip>Stop it</toolTip></assist><border><edge/></border><caption><value>"
            "<text>Stop</text></value></caption>")
        + "<draw w='20pt' h='16pt'><assist><toolTip>Our logo</toolTip></assist><value><image "
          "contentType='image/png'>iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP4zwAE"
          "/wEHAAH/4iOeWQAAAABJRU5ErkJggg==</image></value></draw>"
          "<draw w='9pt' h='9pt'><assist><speak>Red dot</speak></assist><value><arc><fill/></arc>"
          "</value></draw></subform>";
    const std::string expected = R"(
Document
  Part "Page 1"
    Sect
      Div
        P (block)
          "Name"
        P (block)
          ""
        Form
          "Ann"
        Form
          ""
      Div
        P (block)
          ""
        Form
          ""
        Form
          ""
      Div
        P (block)
          "Send"
        Form
          ""
      Div
        P (block)
          "Stop"
        Form
          ""
      Div
        Figure
          ""
      Div
        Figure
          ""
)";
    EXPECT_EQ(readAloud(content), expected);
    // This has to come before the next readAloud, which writes the file anew. The text field and
    // the check button have two Form elements each in the tree, and /tv and /cb are found twice,
    // though there is one field of each kind. Each push button has one Form, so the two /pb come
    // from two buttons.
    EXPECT_EQ(readEntries("Alt|Role|checked|Desc"),
        "/Alt (Agreed)\n/Alt (Agreed)\n/Alt (Our logo)\n/Alt (Red dot)\n/Alt (Send it)\n/Alt (Stop "
        "it)\n/Alt (Your "
        "name)\n"
        "/Desc (Send it)\n/Desc (Stop it)\n/Role /cb\n/Role /cb\n/Role /pb\n/Role /pb\n"
        "/Role /tv\n/Role /tv\n/checked /on\n/checked /on\n");
    // The same, when each object is a form of its own.
    EXPECT_EQ(readAloud(content, pdf17, [](RenderOptions& options) { options.isDynamic = true; }),
        expected);
}

// The group's caption has to be read before the button inside, whether the output is static or
// dynamic. This is the case of a form that people fill in, where the fields are annotations.
TEST_F(TagsTest, TheCaptionOfAGroupStandsBeforeItsButtons)
{
    const std::string button = field("checkButton",
        "<caption reserve='40pt'><value><text>Small</text></value></caption><items>"
        "<text>1</text></items>");
    const std::string content = "<exclGroup name='g' w='180pt' layout='tb'><caption placement='top'"
                                " reserve='16pt'><value><text>Size</text></value></caption>"
        + button + "</exclGroup>";
    const auto setLive = [](RenderOptions& options) { options.isInteractive = true; };
    const auto setDynamic = [](RenderOptions& options) {
        // Sets both options, as the assignment runs from right to left.
        options.isInteractive = options.isDynamic = true; // each object is a form of its own
    };
    const std::string expected = R"(
Document
  Part "Page 1"
    Sect
      P (block)
        "Size"
      Div
        P (block)
          "Small"
)";
    EXPECT_EQ(readAloud(content, pdf17, setLive), expected);
    EXPECT_EQ(readAloud(content, pdf17, setDynamic), expected);
    // In PDF 1.5 the caption has a Div of its own, while from the calls above it stands directly
    // in the Sect of the group.
    EXPECT_EQ(readAloud(content, pdf15, setLive), R"(
Document
  Part "Page 1"
    Sect
      Div
        P (block)
          "Size"
      Div
        P (block)
          "Small"
)");
    // A group can be a table's row as well. It is no subform, but beginContainerStructElement and
    // applyCellRole also accept what isRow() says, so the group becomes a TR and its button a TD.
    EXPECT_EQ(readAloud("<subform layout='table' columnWidths='90pt'><exclGroup layout='row'>"
                      + button + "</exclGroup></subform>",
                  pdf17, setLive),
        R"(
Document
  Part "Page 1"
    Table (block)
      TR
        TD
          P (block)
            "Small"
)");
}

// A numbered list with a bulleted one in its first item. The inner list stands in the LBody of
// that item, behind its text, and has its own kind of numbering. The paragraph before the lists
// stays outside them.
TEST_F(TagsTest, ListsInRichTextAreLists)
{
    // At 180pt the first item breaks into two lines, which are two texts in one P. The second item
    // has two paragraphs, and they become two P in the same LBody, with one label for both.
    EXPECT_EQ(
        readAloud(
            "<draw w='180pt'><value><exData contentType='text/html'><body "
            "xmlns='http://www.w3.org/1999/xhtml'><p>Bring</p><ol><li>bread and much "
            "butter for all of us<ul><li>salted <a href='http://a.example/'>here</a></li></ul></li>"
            "<li><p>tea</p><p>or water</p></li></ol></body></exData></value></draw>"),
        R"(
Document
  Part "Page 1"
    Div
      P (block)
        "Bring "
      L (block):
         /ListNumbering /Decimal
        LI (block)
          Lbl (block)
            " 1. "
          LBody (block)
            P (block)
              "bread and much butter "
              "for all of us "
            L (block):
               /ListNumbering /Disc
              LI (block)
                Lbl (block)
                  " o "
                LBody (block)
                  P (block)
                    "salted "
                    Link (inline)
                      Object
                      "here"
                    " "
        LI (block)
          Lbl (block)
            " 2. "
          LBody (block)
            P (block)
              "tea "
            P (block)
              "or water"
)");
}

// The same four paragraphs are put into a draw and into a field, and two more into a heading.
TEST_F(TagsTest, EachParagraphIsToldOnItsOwn)
{
    const auto text = [](const std::string& paragraphs) {
        return "<value><exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>"
            + paragraphs + "</body></exData></value>";
    };
    // The third paragraph holds just a blank that doesn't break. It gets no element, so four
    // paragraphs make three P.
    const std::string clauses = text("<p>Rent is due each month, in advance</p>"
                                     "<p>Keys: <b>two</b></p><p>&#160;</p><p>Pets: none</p>");
    // A heading stays one H1, though it has two paragraphs, since two elements would be told as
    // two headings. In the field the paragraphs stand inside its Form.
    EXPECT_EQ(readAloud("<subform w='120pt' layout='tb'><draw w='120pt'>" + clauses
                  + "</draw><draw w='120pt'><assist role='H1'/>"
                  + text("<p>Contract</p><p>of rent</p>") + "</draw>"
                  + "<field w='120pt'><ui><textEdit multiLine='1'/></ui><assist><toolTip>Terms"
                    "</toolTip></assist>"
                  + clauses + "</field></subform>"),
        R"(
Document
  Part "Page 1"
    Sect
      Div
        P (block)
          "Rent is due each month, in advance "
        P (block)
          "Keys: two   "
        P (block)
          "Pets: none"
      Div
        H1 (block)
          "Contract of rent"
      Div
        P (block)
          ""
        Form
          P (block)
            "Rent is due each month, in advance "
          P (block)
            "Keys: two   "
          P (block)
            "Pets: none"
        Form
          ""
)");
}

// A link in the middle of a text splits it: the words before it, the link and the words behind it
// are three elements in this order.
TEST_F(TagsTest, LinksAndLayersKeepTheirText)
{
    // The draw is left out in print, and its text has to be in the tree all the same.
    EXPECT_EQ(readAloud("<draw w='180pt' h='40pt' relevant='-print'><value>"
                        "<exData contentType='text/html'><body xmlns='http://www.w3.org/1999/"
                        "xhtml'><p>See <a href='http://a.example/'>this page</a> now</p></body>"
                        "</exData></value></draw>"),
        R"(
Document
  Part "Page 1"
    Div
      P (block)
        "See "
      Link (inline)
        Object
        "this page"
      P (block)
        " now"
)");
    // In a justified line, too, whose words are drawn one by one.
    EXPECT_THAT(readAloud("<draw w='100pt' h='40pt'><value><exData contentType='text/html'><body "
                          "xmlns='http://www.w3.org/1999/xhtml'><p style='text-align:justify'>"
                          "<a href='http://a.example/'>Our new page</a> is there for all of you</p>"
                          "</body></exData></value></draw>"),
        testing::HasSubstr("Link (inline)\n        Object\n        \"Our new page\""));
}

// A line that runs from right to left is drawn from its end.
TEST_F(TagsTest, TextAroundALinkStaysInOrderFromRightToLeft)
{
    // The draw is narrow, so the text takes several lines, and the link has words before and
    // behind it on its own line. Read in the order of drawing, the words behind the link would
    // come first. The expected tree has the text before the link, then the link, then the rest.
    EXPECT_EQ(readAloud("<draw w='50pt' h='60pt'><font typeface='Liberation Sans'/><value>"
                        "<exData contentType='text/html'><body xmlns='http://www.w3.org/1999/"
                        "xhtml'><p>אאאא בבבב ג <a href='http://a.example/'>ד</a> ה ווווו</p></body>"
                        "</exData></value></draw>"),
        R"(
Document
  Part "Page 1"
    Div
      P (block)
        "אאאא "
      P (block)
        " ג בבבב "
      Link (inline)
        Object
        "ד"
      P (block)
        "ה "
      P (block)
        "ווווו"
)");
}
