/*
 * Lays out small forms written as template strings and checks where their fields come to stand.
 * Helpers put together fields, groups and repeated subforms, LaidOutForm lays out the result, and
 * flowOf turns the pages into one line of text that is compared with the expected one. Several
 * tests run a table of such pairs and print the content when a pair fails. Others look at page
 * counts, at truncation and at what scripts change before and during a further layout run.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <cmath>

namespace {

using namespace XFATesting;

// The width of 50pt matters where fields share a line: three take 150pt of a 180pt line, and a
// fourth no longer fits.
std::string box(const std::string& name, int height, const std::string& properties = {})
{
    return "<field name='" + name + "' w='50pt' h='" + std::to_string(height) + "pt'>" + properties
        + "</field>";
}

// Has no w or h, so it is as high as its content, and it may be divided between areas unless a
// keep in the properties forbids it.
std::string group(const std::string& properties, const std::string& content)
{
    return "<subform layout='tb'>" + properties + content + "</subform>";
}

// A subform that stands only where an overflow, a bookend or a break puts it.
std::string repeated(const std::string& name, const std::string& layout, const std::string& content,
    const std::string& max = "-1")
{
    // With initial 0 no instance exists from the start, so it takes no room in the normal flow. A
    // max of -1 sets no limit on the repetitions.
    return "<subform id='" + name + "' name='" + name + "' layout='" + layout
        + "'><occur min='0' initial='0' max='" + max + "'/>" + content + "</subform>";
}

// Subform and field share the name: "#H" finds the subform by its id, and flowOf prints the field,
// so "H10" means that the leader stands at 10pt.
std::string lead(const std::string& name, int height, const std::string& max = "-1")
{
    return repeated(name, "position", box(name, height), max);
}

// The fields with their distances from the top of the page: a "/" for each new content area, a "//"
// for each new page.
std::string flowOf(const XFALayout& layout)
{
    std::string text;
    // Goes depth first through the children. The lambda gets itself as an argument because it
    // can't call itself by name. Only fields are printed, so a draw takes up room without showing
    // in the text.
    const auto print = [&](const auto& self, XFALayoutNodeImpl& node) -> void {
        if (node.getFormNode()->isKindOf(classField))
            text += nameOf(*node.getFormNode())
                + std::to_string(
                    std::lround(node.getAbsolutePosition().y.toUnits(MeasureUnit::point)))
                + " ";
        for (XFALayoutNodeImpl* child : node.children())
            self(self, *child);
    };
    // The first area of a page adds a space and a later one "/ ", so an area left empty still
    // shows: " a10 b20 / " has nothing in its second area.
    for (std::size_t i = 0; const XFALayoutNode page = layout.getPage(i); ++i) {
        text += i == 0 ? "" : "//";
        for (XFALayoutNodeImpl* area : page->children()) {
            text += area->getPreviousSibling() ? "/ " : " ";
            print(print, *area);
        }
    }
    return text;
}

// The first area holds 280pt, the second begins at 20 and holds 100. Three fields of 100pt
// therefore give a10 and b110 in the first, and c20, which just fills the second.
const std::string twoAreas
    = "<pageSet><pageArea><contentArea x='10pt' y='10pt' w='80pt' h='280pt'/>"
      "<contentArea name='second' id='second' x='100pt' y='20pt' w='80pt' h='100pt'/>"
      "<medium stock='custom' short='200pt' long='300pt'/></pageArea></pageSet>";

}

using Flow = pellumo::PluginTest;

// Positions count from the top of the page, and the first area begins at 10pt. A field of 100pt at
// the top is therefore followed by one at 110.
TEST_F(Flow, GoesOnInTheNextContentAreaWithWhatIsKeptTogether)
{
    // H is 20pt high, so what follows it at the head of a page starts at 10 + 20 = 30.
    const std::string leads = lead("H", 20) + lead("F", 30);
    // Together they need 300pt, more than one area has, so c moves on. If b is kept with c, it
    // goes along and a stays alone. Where no area can hold both, the keep gives way and they are
    // parted.
    const std::string abc = box("a", 100) + box("b", 100) + box("c", 100);
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {smallPages + abc, " a10 b110 // c10 "},
            {smallPages + box("a", 100) + box("b", 100, "<keep next='contentArea'/>")
                    + box("c", 100),
                " a10 // b10 c110 "},
            {smallPages + box("a", 100) + box("b", 100)
                    + box("c", 100, "<keep previous='contentArea'/>"),
                " a10 // b10 c110 "},
            {smallPages + box("a", 100)
                    + group("<keep intact='contentArea'/>", box("b", 100) + box("c", 100)),
                " a10 // b10 c110 "},
            {smallPages + box("a", 100) + group("", box("b", 100) + box("c", 100)),
                " a10 b110 // c10 "},
            // No content area holds both.
            {smallPages + box("a", 200, "<keep next='contentArea'/>") + box("b", 150),
                " a10 // b10 "},
            {smallPages + box("a", 200)
                    + group("<keep previous='contentArea' intact='contentArea'/>",
                        box("b", 70) + box("c", 20)),
                " a10 // b10 c80 "},
            {smallPages + box("a", 200)
                    + group("<keep previous='contentArea' intact='contentArea'/>",
                        box("b", 60) + "<draw w='50pt' h='25pt'/>"),
                " a10 b210 "},
            {smallPages + box("a", 200, "<keep next='contentArea'/>") + "<subform layout='tb'>"
                    + box("b", 150) + "</subform>",
                " a10 // b10 "},
            // No content area is high enough: it may as well begin here, if any of it has room.
            {smallPages + box("a", 280) + box("b", 500), " a10 // b10 "},
            {smallPages + box("a", 100) + box("b", 500) + box("c", 100), " a10 b110 // c10 "},
            {smallPages + box("a", 100)
                    + group("<breakBefore targetType='pageArea' startNew='1'/>", box("b", 10))
                    + box("c", 10),
                " a10 // b10 c20 "},
            {smallPages + box("a", 100)
                    + group("<breakAfter targetType='pageArea' startNew='1'/>", box("b", 10))
                    + box("c", 10),
                " a10 b110 // c10 "},
            {smallPages + box("a", 100)
                    + group("<breakBefore targetType='pageArea' "
                            "startNew='1'><script>0</script></breakBefore>",
                        box("b", 10)),
                " a10 b110 "},
            {smallPages + leads + box("a", 100)
                    + group("<breakBefore targetType='pageArea' startNew='1' leader='#H' "
                            "trailer='#F'/>",
                        box("b", 10)),
                " a10 F110 // H10 b30 "},
            {twoAreas + abc, " a10 b110 / c20 "},
            {twoAreas + box("a", 10)
                    + group(
                        "<breakBefore targetType='contentArea' target='#second'/>", box("b", 10))
                    + group("<breakBefore targetType='contentArea' target='#second' startNew='1'/>",
                        box("c", 10)),
                " a10 / b20 // c20 / "},
            {twoAreas
                    + group("<breakBefore targetType='contentArea' target='#gone'/>", box("a", 10))
                    + box("b", 10),
                " a10 b20 / "},
            {twoAreas + box("a", 10)
                    + group("<breakBefore targetType='contentArea' startNew='1'/>", box("b", 10))
                    + group("<breakBefore targetType='contentArea'/>", box("c", 10)),
                " a10 / b20 // c10 / "},
            {smallPages + leads
                    + group("<overflow leader='#H' trailer='#F'/>",
                        abc + box("d", 100) + box("e", 100)),
                " a10 b110 F210 // H10 c30 d130 F230 // H10 e30 "},
            {smallPages + lead("H", 20, "1") + lead("I", 10, "1")
                    + group("<overflow leader='#H #I'/>",
                        abc + box("d", 100) + box("e", 100) + box("f", 100) + box("g", 100)),
                " a10 b110 // H10 c30 d130 // I10 e20 f120 // g10 "},
            // One that may stand nowhere else.
            {smallPages + lead("H", 20, "0")
                    + group("<overflow leader='#H'/>", abc + box("d", 100) + box("e", 100)),
                " a10 b110 // H10 c30 d130 // H10 e30 "},
            {smallPages + leads + group("<bookend leader='#H' trailer='#F'/>", box("a", 100)),
                " H10 a30 F130 "},
        })
        EXPECT_EQ(flowOf(*LaidOutForm(content, {}, {.root = "layout='tb'"}).layout), expected)
            << content;
}

// What is repeated is as its author has arranged it: one below the other, or at places of its own.
TEST_F(Flow, LeadersAndTrailersFlowToo)
{
    const std::string around = "<overflow leader='#H' trailer='#F'/>";
    // 40pt high, in a subform of its own. As the trailer it puts G at 210 and K at 230. In the
    // leader it follows the 10pt of H, so G is at 20 and K at 40, and c goes on at 60.
    const std::string inner = group("", box("G", 20) + box("K", 20));
    // Stands at its own y: 10 + 15 = 25, and ends at 45, where c begins. The leader is thus as
    // high as its lowest edge, 35pt, and not the sum of its two fields, 30pt.
    const std::string placed = "<field name='G' w='50pt' h='20pt' y='15pt'/>";
    for (const auto& [leads, expected] : std::initializer_list<std::pair<std::string, std::string>>{
             {repeated("H", "tb", box("H", 10) + inner) + repeated("F", "tb", inner),
                 " a10 b110 G210 K230 // H10 G20 K40 c60 "},
             {repeated("H", "tb", box("H", 10) + placed) + repeated("F", "lr-tb", box("F", 20)),
                 " a10 b110 F210 // H10 G25 c45 "},
         })
        EXPECT_EQ(flowOf(*LaidOutForm(smallPages + leads
                          + group(around, box("a", 100) + box("b", 100) + box("c", 100)),
                      {}, {.root = "layout='tb'"})
                              .layout),
            expected)
            << leads;
}

// Leader and trailer are those of what is divided, and the trailer has room in the area.
TEST_F(Flow, AHeadingStandsAboveWhatItIsKeptWith)
{
    const std::string leads = lead("H", 20) + lead("F", 30);
    const std::string around = "<overflow leader='#H' trailer='#F'/>";
    // The keep ties t to whatever comes next, so t leaves the page together with c, although its
    // own 20pt would still have room below a.
    const std::string heading = box("t", 20, "<keep next='contentArea'/>");
    const std::string c = box("c", 100);
    // A group with nothing placed yet isn't divided: if only c is in it, the result is "t10 c30"
    // without F and H. If a, t and c are all inside, the group is divided: F stands at 210, H at
    // 10, t at 30 and c at 50. A bookend leader belongs to the start of its group instead, so it
    // moves on right before c.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {box("a", 200) + heading + group(around, c), " a10 // t10 c30 "},
            {group(around, box("a", 200) + heading + group("", c)), " a10 F210 // H10 t30 c50 "},
            {box("a", 200) + heading
                    + group("", box("u", 20, "<keep next='contentArea'/>") + group(around, c)),
                " a10 // t10 u30 c50 "},
            {box("a", 200) + heading + "<subformSet>" + group("", c) + "</subformSet>",
                " a10 // t10 c30 "},
            {box("a", 200) + box("t", 20) + group("<keep previous='contentArea'/>", c),
                " a10 // t10 c30 "},
            {box("a", 200) + group("<bookend leader='#H'/>", c), " a10 // H10 c30 "},
            {box("a", 230) + heading
                    + group("",
                        box("u", 20, "<keep next='contentArea'/>")
                            + group("<bookend leader='#H'/>", c)),
                " a10 // t10 u30 H50 c70 "},
            {box("a", 200) + group(around, c), " a10 // c10 "},
            {group(around, box("a", 200) + group("", c)), " a10 F210 // H10 c30 "},
            {group(around, box("a", 200) + group("<overflow leader='#F'/>", c)),
                " a10 F210 // H10 c30 "},
        })
        EXPECT_EQ(
            flowOf(*LaidOutForm(smallPages + leads + content, {}, {.root = "layout='tb'"}).layout),
            expected)
            << content;
}

// A label belongs to what stands beside it.
TEST_F(Flow, WhatStandsInOneLineMovesTogether)
{
    const auto lines = [](const std::string& content) {
        return "<subform layout='lr-tb' w='180pt'>" + content + "</subform>";
    };
    const std::string a = box("a", 200), l = box("l", 20), c = box("c", 100);
    // l, c and d take 150pt of the 180pt line, so l moves on with c. Behind three l, c would reach
    // 200pt; it starts a second line, and the three stay at 210. A group beside l that begins with
    // b can be divided: b stays at 210 and only c moves on.
    for (const auto& [content, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {a + lines(l + c + box("d", 10)), " a10 // l10 c10 d10 "},
            {a + lines(l + box("m", 30) + group("", c)), " a10 // l10 m10 c10 "},
            {a + lines(l + lines(c)), " a10 l210 // c10 "}, // below it
            {a + lines(l + l + l + c), " a10 l210 l210 l210 // c10 "},
            {a + lines(l + group("", box("b", 60) + c)), " a10 l210 b210 // c10 "},
            {lines(a + l + l + box("b", 60) + group("", c)), " a10 l10 l10 // b10 c10 "},
            {a + box("t", 20, "<keep next='contentArea'/>") + lines(l + group("", c)),
                " a10 // t10 l30 c30 "},
            {lead("H", 20) + group("<overflow leader='#H'/>", a + lines(l + group("", c))),
                " a10 // H10 l30 c30 "},
            {repeated("F", "tb", "<field name='F' w='180pt' h='20pt'/>")
                    + group("<overflow trailer='#F'/>", a + lines(l + group("", c))),
                " a10 F210 // l10 c10 "},
            // No content area holds the heading, too.
            {a + box("t", 50, "<keep next='contentArea'/>") + lines(l + box("c", 250)),
                " a10 t210 // l10 c10 "},
        })
        EXPECT_EQ(flowOf(*LaidOutForm(smallPages + content, {}, {.root = "layout='tb'"}).layout),
            expected)
            << content;
}

TEST_F(Flow, LinesEndWhereTheirSurroundingsDo)
{
    // Hides the helper of the same name. These fields are 40pt wide and 10pt high, so three of
    // them need 120pt to share a line.
    const auto box
        = [](const std::string& name) { return "<field name='" + name + "' w='40pt' h='10pt'/>"; };
    const std::string three = box("a") + box("b") + box("c");
    const std::string lines = "<subform layout='lr-tb'>" + three + "</subform>";
    // Less than 120pt is left for the line, so it takes a and b, and c goes 10pt lower. Inside the
    // margin there are 120 - 5 = 115pt, in the exclGroup 100pt, and in the two spanned columns 60
    // + 40 = 100pt.
    for (const std::string& content : {
             "<subform layout='tb' w='120pt'><margin leftInset='5pt'/>" + lines + "</subform>",
             "<exclGroup layout='lr-tb' w='100pt'>" + three + "</exclGroup>",
             "<subform layout='position'><exclGroup x='80pt' layout='lr-tb'>" + three
                 + "</exclGroup></subform>",
             "<subform layout='table' columnWidths='20pt 60pt 40pt'><subform layout='row'>"
             "<draw/><subform layout='tb' colSpan='2'>"
                 + lines + "</subform></subform></subform>",
         })
        EXPECT_EQ(flowOf(*LaidOutForm(smallPages + content, {}, {.root = "layout='tb'"}).layout),
            " a10 b10 c20 ")
            << content;

    // What moves on as a whole ends its lines there.
    const std::string widerThenNarrower
        = "<pageSet><pageArea><contentArea x='10pt' y='10pt' w='130pt' h='100pt'/>"
          "<contentArea x='150pt' y='10pt' w='90pt' h='100pt'/>"
          "<medium stock='custom' short='250pt' long='300pt'/></pageArea></pageSet>"
          "<field name='z' w='40pt' h='90pt'/>";
    // z leaves 10pt of the first area, too little for the 20pt of k. In the 130pt of that area a,
    // b and c would share a line. In the 90pt of the next one a and b take 80pt at 30, and c goes
    // to 40. Lines measured for the old width would give c30.
    const std::string tall = "<field name='k' w='40pt' h='20pt'><keep next='contentArea'/></field>";
    for (const auto& [content, expected] : {
             std::pair{
                 group("<keep intact='contentArea'/>", tall + lines), " z10 / k10 a30 b30 c40 "},
             {tall + group("<keep previous='contentArea'/>", lines), " z10 / k10 a30 b30 c40 "},
         })
        EXPECT_EQ(
            flowOf(*LaidOutForm(widerThenNarrower + content, {}, {.root = "layout='tb'"}).layout),
            expected)
            << content;
}

// The second text ends less than a line above the end of the third page.
TEST_F(Flow, ARowOverSeveralPagesKeepsAllItsTexts)
{
    // Each turn of the loop adds one line break and one letter to the first, so it starts at 1 and
    // a count of 1 gives a single line.
    const auto lines = [](int count) {
        std::string text
            = "<draw w='34mm'><font typeface='Liberation Sans' size='9pt'/><value><text>L";
        for (int i = 1; i < count; ++i)
            text += "&#10;L";
        return text + "</text></value></draw>";
    };
    // The draw of 60mm leaves 90mm of the first area's 150mm for the row. Its left cell holds 1 +
    // 90 + 20 = 111 lines in three texts, the right one 50, so the left cell decides how far the
    // row goes on.
    const LaidOutForm form(
        "<pageSet><pageArea><contentArea w='120mm' h='150mm'/><medium stock='custom' "
        "short='140mm' long='170mm'/></pageArea></pageSet><draw w='100mm' h='60mm'/>"
        "<subform layout='table' columnWidths='40mm 40mm'><subform layout='row'>"
        "<subform layout='tb'>"
            + lines(1) + lines(90) + lines(20) + "</subform><subform layout='tb'>" + lines(50)
            + "</subform></subform></subform>",
        {}, {.root = "layout='tb'"});
    EXPECT_EQ(form.layout->getPageCount(), 4U);
}

TEST_F(Flow, BeginsWithoutAnEmptyPage)
{
    // Both groups ask for a new page, but only the second finds one that is already in use.
    const std::string start
        = "<breakBefore targetType='pageArea' startNew='1' leader='#H' trailer='#F'/>";
    const LaidOutForm form(smallPages + lead("H", 20) + lead("F", 30) + group(start, box("a", 10))
            + group(start, box("b", 10)),
        {}, {.root = "layout='tb'"});
    // The first break begins no further page and places no trailer, yet its leader H stands at 10.
    // The second one puts F below a, at 30 + 10 = 40, and H at the head of the next page.
    EXPECT_EQ(flowOf(*form.layout), " H10 a30 F40 // H10 b30 ");
}

TEST_F(Flow, EndsWhenThePageSetsAreUsedUp)
{
    // A page set and a page area that may each occur once give a single page with 150pt. a takes
    // 100pt of it, b doesn't fit and no page follows. The layout therefore ends with b and c left
    // out, is marked as truncated and reports one error.
    const std::string onePage = "<pageSet><occur max='1'/><pageArea><occur max='1'/><contentArea "
                                "w='200pt' h='150pt'/><medium stock='custom' short='200pt' "
                                "long='300pt'/></pageArea></pageSet>";
    const LaidOutForm form(
        onePage + box("a", 100) + box("b", 100) + box("c", 100), {}, {.root = "layout='tb'"});
    EXPECT_EQ(flowOf(*form.layout), " a0 ");
    EXPECT_TRUE(form.layout->isTruncated);
    EXPECT_EQ(form.takeErrors().size(), 1U);

    // At 0.01pt an area, 9000pt would take 900,000 pages. The pass has to give up long before that
    // and mark the layout as truncated.
    const LaidOutForm slivers("<pageSet><pageArea><contentArea w='200pt' h='0.01pt'/></pageArea>"
                              "</pageSet><subform layout='tb' w='50pt' h='9000pt'/>",
        {}, {.root = "layout='tb'"});
    EXPECT_TRUE(slivers.layout->isTruncated);
    EXPECT_LT(slivers.layout->getPageCount(), 2000U);
}

// They run in the middle of the pass, which goes on with the rows that are left.
TEST_F(Flow, MindsWhatBreakScriptsSayAndDo)
{
    // The script is the condition of the break before each of the three rows. The form comes back
    // by pointer, so that a test can keep it, change it and lay it out again.
    const auto layOut = [](const std::string& script) {
        return std::make_unique<LaidOutForm>(smallPages + box("t", 10)
                + "<subform name='Row' layout='tb'><occur min='0' initial='3' max='-1'/>"
                  "<breakBefore targetType='pageArea' startNew='1'><script>"
                + script + "</script></breakBefore>" + box("a", 100) + "</subform>",
            "", Form::Options{.root = "layout='tb'"});
    };
    // With 1 each row begins a page. An incomplete expression and a failing call count like 0: the
    // rows stand at 20 and 120, and the third moves on only for want of room. Rows that a script
    // removes must not appear later in the same pass: without the third, two are left, and with no
    // instances just t.
    for (const auto& [script, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {"1", " t10 // a10 // a10 // a10 "},
            {"0", " t10 a20 a120 // a10 "},
            {"1 +", " t10 a20 a120 // a10 "},
            {"nothing.here()", " t10 a20 a120 // a10 "},
            {"_Row.removeInstance(2)", " t10 a20 a120 "},
            {"_Row.setInstances(0)", " t10 "},
        })
        EXPECT_EQ(flowOf(*layOut(script)->layout), expected) << script;

    // Also when only a value has changed.
    const auto typed = layOut("a.presence == \"visible\" and t == \"new\"");
    // Changes only a value, no instance. The next layout has to evaluate the conditions again, and
    // now each row breaks.
    typed->run("t = \"new\"");
    typed->layout->runLayout(false);
    EXPECT_EQ(flowOf(*typed->layout), " t10 // a10 // a10 // a10 ");
    // Takes the break from the second row alone (the index counts from 0). It now follows the
    // first at 110, while the third still begins a page.
    typed->run("Row[1].#breakBefore.targetType = \"auto\"");
    typed->layout->runLayout(false);
    EXPECT_EQ(flowOf(*typed->layout), " t10 // a10 a110 // a10 ");

    // Adds a row only while there are fewer than four, so the rows go from three to four and no
    // further. The closing 0 is the script's result and means no break.
    const auto form = layOut("if (_Row.count lt 4) then _Row.addInstance(1) endif 0");
    // The row was added in the middle of the pass, so there is something left to lay out. The
    // second run takes it in, and the four rows stand two to a page.
    EXPECT_TRUE(form->layout->hasDirtyNodes());
    form->layout->runLayout(false);
    EXPECT_EQ(flowOf(*form->layout), " t10 a20 a120 // a10 a110 ");
}
