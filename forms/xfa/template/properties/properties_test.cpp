/*
 * Loads small templates from strings and checks what their nodes then report: defaults, copies
 * made on writing, inherited states, resolved references, page sizes, colours and scripts of
 * events. A Design holds the loaded template, and its nodes are found by path through at or field.
 * Most expectations are read back as text, so they cover the conversion to text as well.
 */
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/properties/bindings.h"
#include "forms/xfa/template/properties/event.h"
#include "forms/xfa/template/testing.h"

#include <gmock/gmock.h>

using namespace XFATesting;

TEST(XFAProperties, DefaultsDependOnPlaceAndVersion)
{
    // The first argument lands in the textEdit beside its empty margin, the second in the field
    // beside its ui. The margin has to be there, as its insets are what several cases ask for.
    const auto edit = [](const std::string& inside, const std::string& more = {}) {
        return "<field name='f'><ui><textEdit><margin/>" + inside + "</textEdit></ui>" + more
            + "</field>";
    };
    const std::string line = "<border><edge thickness='1pt'/></border>";
    const std::string hidden = "<border presence='hidden'><edge thickness='1pt'/></border>";
    const std::string calculation = "<calculate><script>1</script></calculate>";
    const std::string traversal = "<traversal><traverse operation='first'/></traversal>";
    const std::string sized = "<proto><subform id='p' h='2in'/></proto>";
    // A case without a version runs as 3.6, and one without a number of warnings must load without
    // any.
    struct Case {
        std::string content, property, expected, version = "3.6";
        std::size_t warnings = 0;
    };
    // The top inset of 4.5pt is twice the edge of 1pt plus 2.5pt, a quarter of the default font
    // size of 10pt. A comb halves the share of the edge to 1pt, and a lowered stroke doubles it to
    // 4pt. A hidden border counts for nothing in 3.6 but for its full 2pt in 2.1. With two edges
    // given, the third repeats the first and the fourth the second. Limits of an occur that
    // contradict each other are moved and reported: an initial of 7 with a max of 5 becomes 5,
    // with one warning.
    for (const Case& c :
        std::initializer_list<Case>{
            {"", "border.presence", "hidden"},
            {"<border/>", "border.edge.presence", "visible"},
            {"<border/>", "border.fill.presence", "hidden"},
            {"<border/>", "border.fill.color.value", "255,255,255"},
            {"<field name='f'/>", "f.font.fill.color.value", "0,0,0"},
            {"<border><edge cap='round'/><edge cap='butt'/></border>", "border.edge[2].cap",
                "round"},
            {"<border><edge cap='round'/><edge cap='butt'/></border>", "border.edge[3].cap",
                "butt"},
            {edit(line), "f.ui.textEdit.margin.topInset", "4.5pt"},
            {edit(line + "<comb/>"), "f.ui.textEdit.margin.leftInset", "1pt"},
            {edit("<border><edge thickness='1pt' stroke='lowered'/></border>"),
                "f.ui.textEdit.margin.leftInset", "4pt"},
            {edit(hidden), "f.ui.textEdit.margin.leftInset", "0in"},
            {edit(hidden), "f.ui.textEdit.margin.leftInset", "2pt", "2.1"},
            {edit(line, "<caption/>"), "f.caption.margin.bottomInset", "2pt"},
            {edit(line, "<caption placement='top'/>"), "f.caption.margin.bottomInset", "0in"},
            {edit("", "<font size='12pt'/><caption/>"), "f.caption.font.size", "12pt"},
            {edit("", "<value><exData/></value>"), "f.ui.textEdit.allowRichText", "1"},
            {edit(""), "f.ui.textEdit.multiLine", "0"},
            {edit(""), "f.locale", "en_US"},
            {edit(""), "f.keep.intact", "none"},
            {"", "keep.intact", "contentArea"},
            {"<field name='f'><value><integer/></value></field>", "f.ui.oneOfChild.className",
                "numericEdit"},
            {"<field name='f'><ui><numericEdit/></ui></field>", "f.value.oneOfChild.className",
                "float"},
            {"<field name='f'><ui><button/></ui></field>", "f.ui.button.highlight", "push", "2.5"},
            {"<field name='f' rotate='-90'/>", "f.rotate", "270"},
            {"<field name='f' rotate='720'/>", "f.rotate", "360"},
            {calculation, "calculate.override", "error"},
            {calculation, "calculate.override", "disabled", "2.1"},
            {traversal, "traversal.#traverse.name", "first"},
            {"<field name='f' colSpan='two'/>", "f.colSpan", "1", "3.6", 1},
            {"<occur min='3'/>", "occur.max", "3"},
            {"<pageSet/>", "pageSet.occur.max", "-1"},
            {"<occur min='2' max='5' initial='7'/>", "occur.initial", "5", "3.6", 1},
            {"<occur min='2' max='1'/>", "occur.max", "2", "3.6", 1},
            {"<occur min='-1'/>", "occur.min", "1", "3.6", 1},
            {"<subform name='s' use='#p'/>" + sized, "s.h", "2in"},
            {"<subform name='s' use='#p' minH='1in'/>" + sized, "s.h", "0in"},
            {"<draw name='d'><value><float>1.5</float></value></draw>", "d.rawValue", "1.50000000"},
        }) {
        SCOPED_TRACE(c.content + c.property);
        const Design design(c.content, c.version);
        const std::size_t dot = c.property.rfind('.');
        // The part before the last dot is the path of the node, the rest is the property asked of
        // it: "f.ui.textEdit.margin.topInset" asks the margin for "topInset".
        XFANodeImpl& owner = design.at(c.property.substr(0, dot));
        EXPECT_EQ(owner.getScriptProperty(xqString(c.property.substr(dot + 1)))->toString().view(),
            c.expected);
        // Counted after the property was read, so errors raised by the reading count along with
        // those of the loading.
        EXPECT_EQ(design.takeErrors().size(), c.warnings);
    }
    // The same traversal that is named "first" in the table has no name in 2.1, where the
    // operation doesn't serve as one.
    EXPECT_EQ(Design(traversal, "2.1").at("traversal.#traverse").getName(), ""_xa);
}

// Elements that are missing but inherited from a sibling or from the field become copies once they
// are written to. Such a copy has to carry everything it showed before, or saving would lose it.
TEST(XFAProperties, ACopyThatIsWrittenToIsSavedWhole)
{
    const std::string properties
        = "<border><edge thickness='2pt'><color value='1,2,3'/></edge></border><caption/>"
          "<font size='12pt'><fill><color value='4,5,6'/></fill></font>";
    // Runs once with the properties in the field itself and once with all of them coming from a
    // proto, where the copy has to be made across the reference.
    for (const std::string& content : {"<field name='f'>" + properties + "</field>",
             "<field name='f' use='#p'/><proto><field id='p'>" + properties + "</field></proto>"}) {
        SCOPED_TRACE(content);
        const Design design(content);
        XFAFieldImpl& field = design.field();
        // The border has one edge, so the fourth exists just as a repetition of it until this line
        // writes to it.
        field.getElement(XFATag::border)
            ->getElement(XFATag::edge, 3)
            ->setText("hidden", XFATag::presence);
        // The caption has no font of its own and shows the field's, at 12pt. Making it bold must
        // keep that size and the colour.
        field.getElement(XFATag::caption)
            ->getElement(XFATag::font)
            ->setText("bold", XFATag::weight);

        // Loading what was saved shows what was really written out, not what the first design
        // still has in memory.
        const Design again(Design::Packets{design.save()});
        for (const std::string side : {"f.border.edge[1]", "f.border.edge[3]"}) {
            EXPECT_EQ(again.at(side).getText(XFATag::thickness), "2pt");
            EXPECT_EQ(again.at(side + ".color").getText(XFATag::value), "1,2,3");
        }
        // The edges between the first and the written one must not become hidden with it.
        EXPECT_EQ(again.at("f.border.edge[2]").getText(XFATag::presence), "visible");
        EXPECT_EQ(again.at("f.caption.font").getText(XFATag::size), "12pt");
        EXPECT_EQ(again.at("f.caption.font.fill.color").getText(XFATag::value), "4,5,6");
        // The field's own font stays normal, so the caption wrote to a copy and not to the shared
        // font.
        EXPECT_EQ(again.at("f.font").getText(XFATag::weight), "normal");
    }
}

TEST(XFAProperties, SizesStayInOrderAndStatesAreInherited)
{
    const Design design(
        "<subform name='s' h='1in' maxH='2in' presence='hidden' access='protected'>"
        "<area name='a'><field name='f' access='readOnly' presence='invisible'/></area>"
        "</subform>");
    auto& subform = design.at<XFAContainerImpl>("s");
    // A fixed h of 1in rules out growing, although maxH would leave room up to 2in.
    EXPECT_FALSE(subform.isHeightGrowable());
    // A wrong value set at run time is an error, while the same kind of mistake in a loaded
    // template is a warning and falls back to the default.
    EXPECT_NE(errorOf([&] { subform.setText("x", XFATag::colSpan); }), 0);
    // A minH of 3in lies above the maxH of 2in, so maxH moves up to 3in, and the fixed h goes
    // away.
    subform.setText("3in", XFATag::minH);
    EXPECT_EQ(subform.getText(XFATag::maxH), "3in");
    EXPECT_FALSE(subform.peekAttribute(XFATag::h));
    // 10cm is more than the minH of 3in, which is 7.62cm, so the height has a range again.
    subform.setText("10cm", XFATag::maxH);
    EXPECT_TRUE(subform.isHeightGrowable());
    subform.setText("1cm", XFATag::h);
    EXPECT_FALSE(subform.peekAttribute(XFATag::minH));

    XFAFieldImpl& field = design.field("s.f");
    // The field says invisible and readOnly, but what its subform says two levels up goes further
    // and wins, through the area between them.
    EXPECT_EQ(field.getEffectivePresence(), XFAPresence::hidden);
    EXPECT_EQ(field.getEffectiveAccess(), XFAAccess::protected_);
    field.validationState = 1;
    const auto invalid = [&] {
        XFATreeListImpl list;
        design.at<XFAContainerImpl>("$").collectInvalidContainers(list);
        return list.getLength();
    };
    // An invalid field still counts inside a hidden subform, but no longer once that subform is
    // inactive.
    EXPECT_EQ(invalid(), 1);
    subform.setEnum(XFAPresence::inactive, XFATag::presence);
    EXPECT_EQ(invalid(), 0);
    EXPECT_FALSE(design.at("$").getScriptProperty("_s")->isError());
}

TEST(XFAProperties, ReferencesAreResolvedAsFarAsTheTemplateCanTell)
{
    const std::string field = "<field name='f'><bind match='dataRef' ref='$.a'/>"
                              "<connect connection='c' ref='b'/><bindItems ref='i'/></field>";
    const auto inside
        = [&](const std::string& own) { return "<subform name='s'>" + own + field + "</subform>"; };
    // Each row has a template, the node to ask and the reference expected. A subform without a
    // name doesn't stand in the way, so "$.a" starts at the record. A named one without a bind
    // leaves it open, and "$.a" stays. If that subform is bound to "$.g", the field's reference
    // continues it as "$record.g.a". A connect continues the subform's "!body" to "!body.b", but
    // not where the subform's is for import alone.
    for (const auto& [content, node, resolved] : std::initializer_list<std::array<std::string, 3>>{
             {"<subform>" + field + "</subform>", "f.bind", "$record.a"},
             {field, "f.#bindItems", "$record.a.i"},
             {inside(""), "s.f.bind", "$.a"},
             {inside("<bind match='dataRef' ref='$.g'/>"), "s.f.bind", "$record.g.a"},
             {inside("<connect connection='c' ref='!body'/>"), "s.f.#connect", "!body.b"},
             {inside("<connect connection='c' ref='!body' usage='importOnly'/>"), "s.f.#connect",
                 "b"},
         }) {
        const Design design(content);
        auto& binding = design.at<XFABindingNodeImpl>(node);
        binding.updateResolvedReference();
        EXPECT_EQ(binding.getResolvedReference().view(), resolved) << content;
    }
}

TEST(XFAProperties, PagesColoursAndEvents)
{
    const Design design(
        "<pageSet><pageArea name='p'><medium short='8.5in' long='11in' orientation='landscape'/>"
        "<contentArea/><field/><draw/><contentArea/></pageArea><pageArea name='q'>"
        "<medium short='215.9mm' long='11in'/></pageArea></pageSet>"
        "<border><edge><color use='#c'/></edge></border><proto><color id='c' value='10, "
        "20,300'/></proto>"
        "<event><submit/></event>");
    auto& page = design.at<XFAPageAreaImpl>("pageSet.p");
    // In landscape the long side of 11in is the width.
    EXPECT_EQ(page.getWidth().toString(), "11in");
    // 215.9mm are 8.5in, so the sizes agree in spite of their units, and the landscape orientation
    // given for the first page makes no difference.
    EXPECT_TRUE(page.hasSameMedium(&design.at<XFAPageAreaImpl>("pageSet.q")));
    // The field and the draw between the two content areas are passed over.
    EXPECT_EQ(page.getNextContentArea(page.getContentArea(0)), page.getLastChild());
    // The draw comes first in the page's content although a field stands before it.
    EXPECT_EQ(page.getPageContent()->getItem(0)->getTag(), XFATag::draw);

    auto& color = design.at<XFAColorImpl>("border.edge.color");
    // Blanks around the numbers are ignored, and 300 is cut to 255.
    EXPECT_EQ(color.formatValue(' '), "10 20 255");
    // The colour has no value of its own yet, so setRed takes green and blue from the proto as it
    // is now, 2 and 3, and cuts 999 to 255.
    color.getProto()->setText("1,2,3", XFATag::value);
    color.setRed(999);
    EXPECT_EQ(color.getText(XFATag::value), "255,2,3");

    const XFAEvent event(design.at("#event"));
    // An empty text for an event that has a submit must not create a script. The text "1" does,
    // and choosing the language afterwards has to leave that text as it is.
    event.setScriptText("");
    EXPECT_FALSE(event.getScript());
    event.setScriptText("1");
    event.setScriptLanguage("javascript");
    EXPECT_EQ(event.peekScript()->getText(XFATag::contentType), "application/x-javascript");
    EXPECT_EQ(event.getScriptText(), "1");
}
