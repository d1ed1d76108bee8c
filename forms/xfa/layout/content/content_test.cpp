#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/testing/plugin_test.h"

using namespace XFATesting;

namespace {

using LaidOutContent = pellumo::PluginTest;

const std::string cut = "<keep intact='none'/>";

// A line of 12 points has room for two words in a width of 70, and for one in 50.
std::string textOf(int words)
{
    std::string text;
    for (int i = 0; i < words; ++i)
        text += (i ? " word" : "word") + std::to_string(i + 1);
    return text;
}
std::string textField(const std::string& attributes, const std::string& text)
{
    return "<field " + attributes
        + "><ui><textEdit multiLine='1'/></ui><font typeface='Liberation Sans' size='10pt'/>"
          "<para lineHeight='12pt' orphans='2' widows='2'/><value><text>"
        + text + "</text></value></field>";
}
// What the pieces of a field or draw show, each with its height.
std::string piecesOf(const LaidOutForm& form, const std::string& name)
{
    std::ostringstream pieces;
    for (XFALayoutNode node = form.layout->getFirstLayoutNode(form.at(name)); node;
         node = node->getNextPiece()) {
        const std::string text(node->getBoxModel().getFormattedText("plain").view());
        pieces << node->getHeight().toUnits(MeasureUnit::point) << ": " << text << '|';
    }
    return pieces.str();
}

// The fields and draws on each page, with their places and sizes in points.
std::string leavesOf(const LaidOutForm& form)
{
    std::istringstream lines(form.print());
    std::string leaves;
    for (std::string line; std::getline(lines, line);) {
        const std::size_t start = line.find_first_not_of(' ');
        if (line.starts_with("page "))
            leaves += leaves.empty() ? "" : "/ ";
        for (const std::string_view kind : {"field ", "draw "})
            if (line.compare(start, kind.size(), kind) == 0)
                leaves += line.substr(start + kind.size()) + " ";
    }
    return leaves;
}
std::string leavesOf(const std::string& content, const std::string& version = "3.6")
{
    return leavesOf(
        LaidOutForm(smallPages + content, {}, {.root = "layout='tb'", .version = version}));
}

std::string cell(const std::string& name, const std::string& attributes)
{
    return "<field name='" + name + "' " + attributes + "/>";
}
std::string subform(
    const std::string& layout, const std::string& content, const std::string& attributes = {})
{
    return "<subform layout='" + layout + "' " + attributes + ">" + content + "</subform>";
}
std::string row(const std::string& cells, const std::string& name = "r")
{
    return subform("row", cells, "name='" + name + "'");
}

}

TEST_F(LaidOutContent, CellsGetTheWidthsOfTheirColumns)
{
    const std::string a = cell("a", "w='10pt' h='20pt'"), b = cell("b", "w='50pt' h='35pt'"),
                      c = cell("c", "w='7pt' h='5pt'"), x = cell("x", "h='5pt'");
    const auto choices = [](const std::string& fields) {
        return "<exclGroup layout='row' colSpan='-1'>" + fields + "</exclGroup>";
    };
    const auto wide = [](const char* span) {
        return cell("s", std::string("w='60pt' h='9pt' colSpan='") + span + "'");
    };
    for (const auto& [widths, rows, expected] : {
             std::tuple{"columnWidths='40pt 20pt 30pt'", row(a + b + c),
                 "a 10,10 40x35 b 50,10 20x35 c 70,10 30x35 "},
             {"columnWidths='40pt 20pt 30pt'", row(wide("2") + a) + row(a + wide("-1")),
                 "s 10,10 60x20 a 70,10 30x20 a 10,30 40x20 s 50,30 50x20 "},
             {"columnWidths='40pt 20pt'", row(wide("2000000000")) + row(wide("-3") + a + c),
                 "s 10,10 67x9 s 10,19 40x20 a 50,19 20x20 c 70,19 7x20 "},
             {"columnWidths='40pt 20pt'", subform("rl-row", a + c, "name='r'"),
                 "a 30,10 40x20 c 10,10 20x20 "},
             {"columnWidths='40pt 20pt'", subform("row", a, "h='30pt'") + row(c),
                 "a 10,10 40x30 c 10,40 40x5 "},
             {"columnWidths='40pt 20pt 30pt'",
                 "<exclGroup layout='row'>" + a + wide("2") + "</exclGroup>",
                 "a 10,10 40x20 s 50,10 50x20 "},
             // In a cell, too, unless they have widths of their own.
             {"columnWidths='40pt 20pt 30pt'", row(a + choices(x + x)) + row(a + choices(c + c)),
                 "a 10,10 40x20 x 50,10 20x20 x 70,10 30x20 "
                 "a 10,30 40x20 c 50,30 7x20 c 57,30 7x20 "},
             // Unknown ones are as wide as their widest cell.
             {"columnWidths='40pt -1 30pt'", row(a + a + a) + row(a + b),
                 "a 10,10 40x20 a 50,10 50x20 a 100,10 30x20 a 10,30 40x35 b 50,30 50x35 "},
             {"", row(a + b) + row(wide("2") + c) + row(c),
                 "a 10,10 30x35 b 40,10 50x35 s 10,45 80x9 c 90,45 7x9 c 10,54 30x5 "},
         })
        EXPECT_EQ(leavesOf(subform("table", rows, widths)), expected) << widths << rows;
    EXPECT_EQ(leavesOf("<exclGroup layout='row'>" + a + c + "</exclGroup>"),
        "a 10,10 10x20 c 20,10 7x5 ");
}

TEST_F(LaidOutContent, WhatACellHoldsFlowsInsideIt)
{
    const std::string box = cell("x", "w='25pt' h='10pt'");
    EXPECT_EQ(leavesOf(subform("table",
                  row(subform("lr-tb", box + box + box, "w='200pt'") + cell("a", "h='5pt'"))
                      + row(subform("table", row(box + box), "columnWidths='20pt 30pt'")
                          + cell("b", "w='1pt' h='44pt'")),
                  "columnWidths='60pt 40pt'")),
        "x 10,10 25x10 x 35,10 25x10 x 10,20 25x10 a 70,10 40x20 "
        "x 10,30 20x10 x 30,30 30x10 b 70,30 40x44 ");
    // A text wraps in its column, whatever the row's other cells have and need.
    EXPECT_EQ(leavesOf(subform("table",
                  row(cell("n", "w='9pt' h='9pt'") + textField("name='f'", textOf(6))
                      + subform("tb", box + box)),
                  "columnWidths='-1 70pt 30pt'")),
        "n 10,10 9x36 f 19,10 70x36 x 89,10 25x10 x 89,20 25x10 ");
}

TEST_F(LaidOutContent, ATableRepeatsItsHeaderOnEachPage)
{
    const std::string header
        = subform("row", "<occur min='1' max='-1'/>" + cell("h", "h='20pt'"), "name='H'");
    EXPECT_EQ(leavesOf(subform("table",
                  "<overflow leader='H'/>" + header + row(cell("a", "h='100pt'"))
                      + row(cell("b", "h='100pt'")) + row(cell("c", "h='100pt'"))
                      + row(cell("d", "h='170pt'")),
                  "columnWidths='60pt'")),
        "h 10,10 60x20 a 10,30 60x100 b 10,130 60x100 "
        "/ h 10,10 60x20 c 10,30 60x100 "
        "/ h 10,10 60x20 d 10,30 60x170 ");
    // One of two rows stays together at a page's end.
    const std::string two = subform("table",
        "<occur min='1' max='-1'/>" + row(cell("h", "h='20pt'")) + row(cell("i", "h='20pt'")),
        "id='H' columnWidths='60pt'");
    EXPECT_EQ(leavesOf(cell("f", "w='10pt' h='250pt'")
                  + subform("table", "<overflow leader='#H'/>" + two + row(cell("a", "h='100pt'")),
                      "columnWidths='60pt'")),
        "f 10,10 10x250 / h 10,10 60x20 i 10,30 60x20 a 10,50 60x100 ");
    // It stands above the leader of a group that goes on.
    const std::string columns = "columnWidths='60pt'", rows = row(cell("a", "h='150pt'"));
    const std::string more
        = subform("row", "<occur min='0' max='-1'/>" + cell("m", "h='9pt'"), "name='M'");
    EXPECT_EQ(
        leavesOf(subform("table",
            "<overflow leader='H'/>" + header
                + subform("table", "<overflow leader='M'/>" + more + rows + rows + rows, columns),
            columns)),
        "h 10,10 60x20 a 10,30 60x150 / h 10,10 60x20 m 10,30 60x9 a 10,39 60x150 "
        "/ h 10,10 60x20 m 10,30 60x9 a 10,39 60x150 ");
    // It keeps its columns where the page ends inside a group, and so does the trailer.
    const auto narrow = [](const std::string& name) {
        return subform("row",
            "<occur min='0' max='-1'/>" + cell("x", "h='9pt'") + cell("y", "h='9pt'"),
            "name='" + name + "'");
    };
    const std::string field = cell("a", "w='90pt' h='150pt'");
    for (const std::string& group : {subform("tb", field + field),
             subform("table", row(cell("a", "h='150pt'")) + row(cell("a", "h='150pt'")),
                 "columnWidths='90pt'")})
        EXPECT_EQ(leavesOf(subform("table",
                      "<overflow leader='L' trailer='T'/>" + narrow("L") + narrow("T") + group,
                      "columnWidths='60pt 30pt'")),
            "a 10,10 90x150 x 10,160 60x9 y 70,160 30x9 "
            "/ x 10,10 60x9 y 70,10 30x9 a 10,19 90x150 ");
    // One that is kept with the group stays above its first part, and is repeated above the next.
    EXPECT_EQ(
        leavesOf(subform("table",
            "<overflow leader='H'/>"
                + subform("row", "<keep next='contentArea'/>" + cell("h", "h='20pt'"), "name='H'")
                + subform("tb", field + field),
            columns)),
        "h 10,10 60x20 a 10,30 90x150 / h 10,10 60x20 a 10,30 90x150 ");
}

TEST_F(LaidOutContent, TheLastRowIsCutAboveTheTrailer)
{
    const std::string trailer
        = subform("row", "<occur min='0' max='-1'/>" + cell("t", "h='20pt'"), "name='T'");
    const std::string texts = cell("a", "w='60pt' h='40pt'") + cell("b", "w='60pt' h='30pt'")
        + cell("c", "w='60pt' h='40pt'");
    EXPECT_EQ(leavesOf(cell("f", "w='10pt' h='200pt'")
                  + subform("table",
                      "<overflow trailer='T'/>" + row(cut + subform("tb", cut + texts)) + trailer,
                      "columnWidths='60pt'")),
        "f 10,10 10x200 a 10,210 60x40 t 10,270 60x20 / b 10,10 60x30 c 10,40 60x40 ");
}

TEST_F(LaidOutContent, GroupsOfATableFillThePageAboveTheTrailer)
{
    const auto repeated
        = [](const std::string& name, const std::string& layout, const std::string& content) {
              return subform(layout, "<occur min='0' max='-1'/>" + content,
                  "columnWidths='60pt' name='" + name + "'");
          };
    const auto rowOf = [](const std::string& name, int height) {
        return row(cell(name, "h='" + std::to_string(height) + "pt'"));
    };
    const auto group
        = [](const std::string& rows) { return subform("table", rows, "columnWidths='60pt'"); };
    const std::string trailer = repeated("T", "row", cell("t", "h='20pt'"));
    // Below the last group of all there is none.
    EXPECT_EQ(leavesOf(subform("table",
                  "<overflow trailer='T'/>" + group(rowOf("a", 100))
                      + group(rowOf("b", 100) + rowOf("c", 80)) + trailer,
                  "columnWidths='60pt'")),
        "a 10,10 60x100 b 10,110 60x100 c 10,210 60x80 ");
    // Below the last row of an inner one there may be one.
    const std::string sum = row("<keep previous='contentArea'/>" + cell("s", "h='20pt'"));
    EXPECT_EQ(
        leavesOf(subform("table",
            "<overflow trailer='T'/>" + row("<keep next='contentArea'/>" + cell("h", "h='20pt'"))
                + group(group(rowOf("a", 100) + rowOf("b", 100) + rowOf("c", 40)) + sum)
                + group(rowOf("d", 100)) + trailer,
            "columnWidths='60pt'")),
        "h 10,10 60x20 a 10,30 60x100 b 10,130 60x100 t 10,230 60x20 "
        "/ c 10,10 60x40 s 10,50 60x20 d 10,70 60x100 ");
    // It has room once, also where a leader of several rows stands above the group.
    EXPECT_EQ(leavesOf(subform("table",
                  "<overflow leader='L' trailer='T'/>" + group(rowOf("a", 250))
                      + group(rowOf("b", 100) + rowOf("c", 110)) + group(rowOf("d", 40)) + trailer
                      + repeated("L", "table", rowOf("h", 20) + rowOf("i", 20)),
                  "columnWidths='60pt'")),
        "a 10,10 60x250 t 10,260 60x20 / h 10,10 60x20 i 10,30 60x20 b 10,50 60x100 "
        "c 10,150 60x110 t 10,260 60x20 / h 10,10 60x20 i 10,30 60x20 d 10,50 60x40 ");
}

// All of it together has no room on any page: it begins where it can.
TEST_F(LaidOutContent, AHeadingAndAllRowsBelowItMayBeKeptTogether)
{
    const std::string heading
        = "<field name='t' w='60pt' h='60pt'><keep next='contentArea'/></field>";
    EXPECT_EQ(leavesOf(heading
                  + subform("table",
                      row(cell("u", "h='200pt'"))
                          + row("<keep previous='contentArea'/>" + cell("v", "h='70pt'")),
                      "columnWidths='60pt'")),
        "t 10,10 60x60 u 10,70 60x200 / v 10,10 60x70 ");
}

// A signature takes the last row and the sums with it, of however many groups they are the end.
TEST_F(LaidOutContent, OnlyTheEndOfGroupsGoesOnWithWhatIsKeptWithIt)
{
    const std::string kept = "<keep previous='contentArea'/>";
    const auto group
        = [](const std::string& rows) { return subform("table", rows, "columnWidths='60pt'"); };
    const std::string rows = row(cell("a", "h='90pt'")) + row(cell("b", "h='90pt'"));
    const std::string sum = row(kept + cell("s", "h='20pt'"));
    const std::string total = row(kept + cell("t", "h='20pt'"));
    const std::string signature = subform("tb", kept + cell("x", "w='60pt' h='70pt'"));
    const std::string head = row("<keep next='contentArea'/>" + cell("h", "h='10pt'"));
    const std::string end = "/ b 10,10 60x90 s 10,100 60x20 t 10,120 60x20 x 10,140 60x70 ";
    EXPECT_EQ(leavesOf(group(group(rows + sum) + total) + signature), "a 10,10 60x90 " + end);
    EXPECT_EQ(leavesOf(group(head + group(group(rows) + sum) + total) + signature),
        "h 10,10 60x10 a 10,20 60x90 " + end);
}

TEST_F(LaidOutContent, LinesFromRightToLeftBeginAtTheRight)
{
    const std::string box = cell("x", "w='25pt' h='10pt'");
    for (const char* version : {"3.2", "3.6"}) {
        const std::string lines = subform("rl-tb", box + box + box, "w='60pt'");
        for (const std::string& form : {lines, subform("table", row(lines), "columnWidths='60pt'")})
            EXPECT_EQ(leavesOf(form, version), "x 45,10 25x10 x 20,10 25x10 x 45,20 25x10 ")
                << version << form;
    }
}

TEST_F(LaidOutContent, ACaptionBelowALongTextGoesOnWithTheLastLines)
{
    std::string field = textField("name='f' w='70pt'", textOf(44));
    field.insert(field.find("<ui>"),
        "<caption placement='bottom' reserve='30pt'><value><text>below</text></value></caption>");
    EXPECT_EQ(leavesOf(subform("table", row(field), "columnWidths='70pt'")),
        "f 10,10 70x240 / f 10,10 70x54 ");
}

// In older forms it is as large as its choices, which still keep to the width that it states.
TEST_F(LaidOutContent, AGroupOfChoicesHasTheSizeThatItStates)
{
    const std::string box = cell("x", "w='25pt' h='10pt'"), next = cell("n", "w='9pt' h='9pt'");
    const auto group = [&](const char* size) {
        return std::string("<exclGroup layout='lr-tb' ") + size + ">" + box + box + box
            + "</exclGroup>";
    };
    const std::string inLines = subform("lr-tb", group("w='70pt'") + next),
                      inCell
        = subform("table", row(subform("tb", group("w='70pt'") + next)), "columnWidths='90pt'"),
                      low = group("h='15pt'") + next;
    const std::string twoLines = "x 10,10 25x10 x 35,10 25x10 x 10,20 25x10 ";
    const std::string oneLine = "x 10,10 25x10 x 35,10 25x10 x 60,10 25x10 ";
    for (const char* version : {"3.2", "3.6"}) {
        const bool isOlder = version == std::string_view{"3.2"};
        EXPECT_EQ(
            leavesOf(inLines, version), twoLines + (isOlder ? "n 60,10 9x9 " : "n 80,10 9x9 "));
        EXPECT_EQ(leavesOf(inCell, version), twoLines + "n 10,30 9x9 ") << version;
        EXPECT_EQ(leavesOf(low, version), oneLine + (isOlder ? "n 10,20 9x9 " : "n 10,25 9x9 "));
    }
}

TEST_F(LaidOutContent, AGroupHasRoomForItsCaptionAndChoices)
{
    const std::string box = cell("x", "w='50pt' h='10pt'"), next = cell("n", "w='9pt' h='9pt'");
    for (const auto& [placement, expected] : {
             std::pair{"left' reserve='50pt",
                 "x 60,10 50x10 x 110,10 50x10 x 60,20 50x10 n 10,152.1 9x9 "},
             {"top", "x 10,44.13 50x10 x 60,44.13 50x10 x 110,44.13 50x10 n 10,54.13 9x9 "},
         })
        EXPECT_EQ(leavesOf("<exclGroup layout='lr-tb'><caption placement='" + std::string(placement)
                      + "'><value><text>" + textOf(12) + "</text></value></caption>" + box + box
                      + box + "</exclGroup>" + next),
            expected);
}

TEST_F(LaidOutContent, OlderFormsLoseNoLinesOfLongRows)
{
    const std::string text = textField("name='f' w='70pt'", textOf(60)),
                      next = row(cell("n", "h='20pt'")), one = cell("o", "h='20pt'");
    const auto table = [](const std::string& rows) {
        return subform("table", rows, "columnWidths='70pt 30pt'");
    };
    for (const char* version : {"2.8", "3.6"})
        EXPECT_EQ(leavesOf(table(row(text + one) + next), version),
            "f 10,10 70x280 o 80,10 30x280 / f 10,10 70x84 o 80,10 30x84 n 10,94 70x20 ")
            << version;
    // What follows the rest of a text stands below it.
    for (const char* version : {"3.2", "3.3"}) {
        const std::string cells = subform("tb", cut + one + text) + one;
        EXPECT_TRUE(leavesOf(table(row(cut + cells) + next), version)
                        .ends_with("/ f 10,10 70x108 o 80,10 30x108 n 10,118 70x20 "))
            << version;
    }
}

// What is cut at the end of a page goes on with the next piece, and all pieces of a row are level.
TEST_F(LaidOutContent, WhatMayBeCutGoesOnOnTheNextPage)
{
    const std::string filler = cell("f", "w='10pt' h='200pt'");
    const std::string a = cell("a", "w='50pt' h='50pt'"),
                      b = cell("b", "x='60pt' y='60pt' w='50pt' h='40pt'"),
                      c = cell("c", "y='110pt' w='50pt' h='50pt'");
    EXPECT_EQ(leavesOf(filler + subform("position", a + b + c)),
        "f 10,10 10x200 / a 10,10 50x50 b 70,70 50x40 c 10,120 50x50 ");
    EXPECT_EQ(leavesOf(filler + subform("position", cut + a + b + c)),
        "f 10,10 10x200 a 10,210 50x50 / b 70,10 50x40 c 10,60 50x50 ");
}

TEST_F(LaidOutContent, ATextGoesOnOnTheNextPage)
{
    const std::string filler = cell("a", "w='10pt' h='230pt'");
    LaidOutForm form(smallPages + filler + textField("name='f' w='70pt'", textOf(9)), {},
        {.root = "layout='tb'"});
    // Two lines at least stay together, on either side.
    EXPECT_EQ(
        piecesOf(form, "f"), "36: word1 word2 word3 word4 word5 word6 |24: word7 word8 word9|");
    // A new value fills the pieces anew.
    form.run("f.rawValue = \"" + textOf(3) + "\"");
    form.layout->runLayout(false);
    EXPECT_EQ(piecesOf(form, "f"), "24: word1 word2 word3|");
    form.run("f.rawValue = \"" + textOf(7) + "\"");
    form.layout->runLayout(false);
    EXPECT_EQ(piecesOf(form, "f"), "48: word1 word2 word3 word4 word5 word6 word7|");
}

// Each between its own lines; then they are level again, also beside one that has nothing more.
TEST_F(LaidOutContent, TheCellsOfARowGoOnTogether)
{
    const std::string filler = cell("a", "w='10pt' h='230pt'");
    const std::string cells = cut + textField("name='x'", textOf(6)) + textField("name='y'", "y")
        + textField("name='z'", textOf(8));
    LaidOutForm form(smallPages + filler
            + subform(
                "table", row(cells) + row(cell("b", "h='9pt'")), "columnWidths='50pt 50pt 50pt'"),
        {}, {.root = "layout='tb'"});
    EXPECT_EQ(leavesOf(form),
        "a 10,10 10x230 x 10,240 50x50 y 60,240 50x50 z 110,240 50x50 "
        "/ x 10,10 50x48 y 60,10 50x48 z 110,10 50x48 b 10,58 50x9 ");
    EXPECT_EQ(piecesOf(form, "$..x"), "50: word1 word2 word3 word4 |48: word5 word6|");
    EXPECT_EQ(piecesOf(form, "$..y"), "50: y|48: |");
}

TEST_F(LaidOutContent, ATextShowsOtherObjects)
{
    const auto rich = [](const std::string& name, const std::string& text) {
        return "<draw name='" + name + "' id='" + name
            + "' w='150pt'><value><exData contentType='text/html'><body "
              "xmlns='http://www.w3.org/1999/xhtml'><p>"
            + text + "</p></body></exData></value></draw>";
    };
    const auto show = [](const std::string& reference, const std::string& more = {}) {
        return "<span embed='" + reference + "' embedMode='raw' " + more + "/>";
    };
    LaidOutForm form(smallPages + rich("a", "a" + show("f")) + rich("b", "b" + show("a"))
            + rich("self", "s" + show("self")) + rich("one", "1" + show("two"))
            + rich("two", "2" + show("one")) + rich("id", "i" + show("#F", "embedType='uri'"))
            + rich("near", "n" + show("$.parent.f"))
            + rich("left", "l" + show("#right", "embedType='uri'"))
            + rich("right", "r" + show("#left", "embedType='uri'"))
            + "<field name='f' id='F' w='9pt' h='9pt'><value><text>x</text></value></field>",
        {}, {.root = "layout='tb'"});
    const auto textOf = [&](const char* name) {
        const XFALayoutNode node = form.layout->getFirstLayoutNode(form.at(name));
        return xqTextRange(node->getBoxModel().as<XFABoxModelContentImpl>()->getTextRegion())
            .getText(true);
    };
    EXPECT_EQ(textOf("b"), "bax");
    EXPECT_EQ(textOf("self"), "s");
    EXPECT_EQ(textOf("one"), "12");
    EXPECT_EQ(textOf("id"), "ix");
    EXPECT_EQ(textOf("near"), "nx");
    EXPECT_EQ(textOf("left"), "lr");
    form.run("f.rawValue = \"y\"");
    form.layout->runLayout(false);
    EXPECT_EQ(textOf("b"), "bay");
}

TEST_F(LaidOutContent, EachPageIsMadeFromThePageAreaThatIsMeantForIt)
{
    const auto area = [](const std::string& name, const std::string& attributes) {
        return "<pageArea name='" + name + "' " + attributes
            + "><contentArea w='180pt' h='100pt'/><medium stock='custom' short='200pt' "
              "long='150pt'/></pageArea>";
    };
    const auto pagesOf
        = [](const std::string& relation, const std::string& areas, const std::string& content) {
              const LaidOutForm form(
                  "<pageSet relation='" + relation + "Paginated'>" + areas + "</pageSet>" + content,
                  {}, {.root = "layout='tb'"});
              std::string names;
              for (std::size_t i = 0; i < form.layout->getPageCount(); ++i)
                  names += nameOf(*form.layout->getPage(i)->getFormNode()) + " ";
              return names;
          };
    const std::string one = cell("a", "w='9pt' h='60pt'");
    const std::string places = area("First", "pagePosition='first'")
        + area("Rest", "pagePosition='rest'") + area("Last", "pagePosition='last'")
        + area("Only", "pagePosition='only'");
    for (const char* relation : {"simplex", "duplex"}) {
        EXPECT_EQ(pagesOf(relation, places, one), "Only ");
        EXPECT_EQ(pagesOf(relation, places, one + one), "First Last ");
        EXPECT_EQ(pagesOf(relation, places, one + one + one + one), "First Rest Rest Last ");
    }

    // Chapters begin on the front of a sheet.
    const std::string sides = area("Front", "oddOrEven='odd' blankOrNotBlank='notBlank'")
        + area("Back", "oddOrEven='even' blankOrNotBlank='notBlank'")
        + area("Blank", "blankOrNotBlank='blank'");
    const auto chapter = [](const std::string& content) {
        return subform("tb", "<breakBefore targetType='pageOdd'/>" + content);
    };
    EXPECT_EQ(pagesOf("duplex", sides, one + chapter(one + one) + chapter(one + one + one)),
        "Front Blank Front Back Front Back Front ");
}

// Whatever has ended beside it.
TEST_F(LaidOutContent, WhatGoesOnStaysBelowItsOwnPlace)
{
    const std::string filler = cell("a", "w='10pt' h='230pt'"), b = cell("b", "w='60pt' h='20pt'"),
                      c = cell("c", "w='60pt' h='9pt'"), text = textField("w='50pt'", textOf(8));
    for (const auto& [flow, line, expected] : {
             std::tuple{
                 "lr-tb", b + text + c, "b 10,240 60x20 70,240 50x48 / 70,10 50x48 c 120,10 60x9 "},
             {"lr-tb", b + subform("tb", text) + b + c,
                 "b 10,240 60x20 70,240 50x48 / 70,10 50x48 b 120,10 60x20 c 10,58 60x9 "},
             {"rl-tb", b + text, "b 120,240 60x20 70,240 50x48 / 70,10 50x48 "},
         })
        EXPECT_EQ(leavesOf(filler + subform(flow, line, "w='170pt'")),
            "a 10,10 10x230 " + std::string(expected));
}

// A mark or a label beside a long text may not be cut, but needn't be. A list, a drop-down or a
// signature is shown once. The frame of each cell goes on.
TEST_F(LaidOutContent, WhatEndsAboveTheCutStaysThere)
{
    const std::string cells = cut + "<field name='c'><ui><checkButton size='9pt'/></ui></field>"
        + "<draw name='l'><para vAlign='middle'/><value><text>Label</text></value></draw>"
        + subform("position", cell("p", "x='3pt' w='9pt' h='9pt'"))
        + textField("name='t'", textOf(8));
    LaidOutForm form(smallPages + cell("a", "w='10pt' h='230pt'")
            + subform("table", row(cells), "columnWidths='20pt 40pt 20pt 50pt'"),
        {}, {.root = "layout='tb'"});
    EXPECT_EQ(leavesOf(form),
        "a 10,10 10x230 c 10,240 20x50 l 30,240 40x50 p 73,240 9x9 t 90,240 50x50 "
        "/ c 10,10 20x48 l 30,10 40x48 t 90,10 50x48 ");
    EXPECT_EQ(piecesOf(form, "$..l"), "50: Label|48: |");

    for (const std::string widget :
        {"<choiceList open='always'/>", "<choiceList open='onEntry'/>", "<signature/>"})
        EXPECT_EQ(leavesOf(cell("a", "w='10pt' h='230pt'")
                      + subform("table",
                          row(cut + "<field name='w' h='30pt'><ui>" + widget
                              + "</ui><para vAlign='middle'/><items><text>x</text></items></field>"
                              + textField("name='t'", textOf(8))),
                          "columnWidths='20pt 50pt'")),
            "a 10,10 10x230 w 10,240 20x50 t 30,240 50x50 / w 10,10 20x48 t 30,10 50x48 ")
            << widget;
}
