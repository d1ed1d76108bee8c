/*
 * Writes small XFA templates, turns them into dynamic PDFs, opens them with assistive technology
 * running, and compares the objects the host holds with expected text. Each test calls openForm
 * first, because the other helpers work on the document and context it opens. From there a test
 * either prints the whole tree or goes from a field's name to its layout piece, to its object and
 * to what the host knows of it. Later tests change the form and regenerate it to see which objects
 * survive, or send events and actions through the same objects.
 */
#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"

#include "forms/document/xfa_form/accessibility/event_reports.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/list_widget.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/view/accessibility.h"

#include <gmock/gmock.h>

using pellumo::view::AccessibleItem;
using testing::ElementsAre;
using testing::IsEmpty;
using Desc = AccessibleObjectDesc;

namespace {

// Each object on a line: its role, its name or text, its value, and a letter for each state.
void printItem(const AccessibleItem& item, std::string& text, std::size_t depth = 0)
{
    // A role that is not listed makes at() throw, so an unexpected kind of object fails the test
    // instead of passing unnoticed.
    static const std::map<std::uint32_t, std::string> roles{{Desc::document, "document"},
        {Desc::group, "group"}, {Desc::table, "table"}, {Desc::columnHeader, "header"},
        {Desc::row, "row"}, {Desc::cell, "cell"}, {Desc::link, "link"}, {Desc::list, "list"},
        {Desc::listItem, "item"}, {Desc::graphic, "picture"}, {Desc::staticText, "text"},
        {Desc::editableText, "entry"}, {Desc::pushButton, "button"}, {Desc::checkButton, "check"},
        {Desc::radioButton, "radio"}, {Desc::comboBox, "combo"}, {Desc::dateEditor, "date"},
        {Desc::heading, "heading"}, {Desc::imageMap, "image"}, {Desc::page, "page"},
        {Desc::signature, "signature"}, {Desc::barcode, "barcode"}};
    text.append(2 * depth, ' ').append(roles.at(item.role));
    // The text is printed only for want of a name. What follows "=" is the value, so "text=Town"
    // is an object with a value and neither name nor text.
    if (const std::string& name = item.name.empty() ? item.text : item.name; !name.empty())
        text.append(" ").append(name);
    if (!item.value.empty())
        text.append("=").append(item.value);
    std::string states;
    // Letters come in the order of this list, whatever the bits are: read-only and required give
    // "(r!)". A state that is not listed, such as focusable, leaves no trace in the output.
    for (const auto& [state, letter] : std::initializer_list<std::pair<std::uint32_t, char>>{
             {Desc::selected, 's'}, {Desc::focused, 'f'}, {Desc::checked, 'c'}, {Desc::mixed, 'm'},
             {Desc::readOnly, 'r'}, {Desc::busy, 'b'}, {Desc::invisible, 'i'},
             {Desc::protectedText, 'p'}, {Desc::required, '!'}})
        if (item.state & state)
            states += letter;
    text.append(states.empty() ? "" : " (" + states + ")").append("\n");
    for (const AccessibleItem& child : item.children)
        printItem(child, text, depth + 1);
}

// The attributes go into the start tag, and the further elements follow the ui.
std::string fieldWith(const std::string& name, const std::string& ui, const std::string& more = {},
    const std::string& attributes = {})
{
    return "<field name='" + name + "' w='100pt' h='20pt' " + attributes + "><ui>" + ui + "</ui>"
        + more + "</field>";
}

std::string caption(const std::string& text)
{
    return "<caption><value><text>" + text + "</text></value></caption>";
}

std::string assist(const std::string& role)
{
    return "<assist role='" + role + "'/>";
}

std::string draw(const std::string& text, const std::string& more = {})
{
    return "<draw w='100pt' h='20pt'><value><text>" + text + "</text></value>" + more + "</draw>";
}

std::string richValue(const std::string& body)
{
    return "<value><exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml' "
           "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'>"
        + body + "</body></exData></value>";
}

std::string rich(const std::string& body, const std::string& more = {})
{
    return "<draw w='400pt' h='60pt'>" + more + richValue(body) + "</draw>";
}

// The content area is 500pt high and the subform "all" flows from top to bottom, so content beyond
// 500pt goes on to another page. The tests find their fields by paths below "all".
class XFAAccessibility : public StaticXFATest {
protected:
    // One thing below the other.
    void openForm(const std::string& content)
    {
        bench.write("form.xdp",
            "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
            "<subform name='form' locale='en_US'><pageSet><pageArea name='P'>"
            "<contentArea x='10pt' y='10pt' w='500pt' h='500pt'/>"
            "<medium stock='custom' short='520pt' long='520pt'/></pageArea></pageSet>"
            "<subform name='all' layout='tb' w='500pt'>"
                + content + "</subform></subform></template></xfa>");
        const std::string script
            = std::filesystem::absolute("resources/test-forms/xfa/to_pdf.py").string();
        const auto made = bench.run("python3 " + script + " form.xdp form.pdf --dynamic");
        ASSERT_TRUE(made.succeeded) << made.errors;
        openFile("form.pdf");
        pellumo::view::startAssistiveTechnology();
    }
    // A test's listener may hold references to its local variables, which are gone by now. It is
    // taken out here, before the base class clears up the document.
    ~XFAAccessibility() override { pellumo::view::accessibilityListener() = nullptr; }

    piXFAAccessibilityTagger& tagger() { return *context->rendering().getAccessibility(); }
    // What stands on the pages.
    std::string print()
    {
        // The document and its pages get no line themselves: depth 0 is what stands directly on a
        // page, and several pages follow each other without a mark.
        const AccessibleItem root = pellumo::view::readAccessibleDocument(document);
        std::string text;
        for (const AccessibleItem& page : root.children)
            for (const AccessibleItem& item : page.children)
                printItem(item, text);
        return text;
    }
    XFANode nodeOf(const std::string& name)
    {
        // The last index is added here, those before it are the caller's: "s[0].x" becomes
        // "form[0].all[0].s[0].x[0]".
        return FindXFAFieldNode(context.get(), xqString("form[0].all[0]." + name + "[0]"));
    }
    XFALayoutNode pieceOf(const std::string& name)
    {
        // The field must exist, since its node is dereferenced. One that is split over pages is
        // represented by its first piece.
        return context->rendering().getLayout()->getFirstLayoutNode(*nodeOf(name));
    }
    AccessibleObject objectOf(const std::string& name)
    {
        return tagger().findObjectForNode(pieceOf(name).get());
    }
    // Only for objects that still exist. Tests that expect an object to be gone ask findAccessible
    // themselves and check for null.
    static const AccessibleItem& read(AccessibleObject object)
    {
        return *pellumo::view::findAccessible(object);
    }
};

}

TEST_F(XFAAccessibility, TellsOfEachFieldWhatThePageShows)
{
    // The entries stand for on, off and neutral in that order, so the value "-" makes the box that
    // allows neutral print as mixed.
    const std::string yesNo = "<items><text>on</text><text>off</text><text>-</text></items>";
    // The first list is shown and the second is saved: the value NO has to be told as Norway.
    const std::string countries = "<items><text>Japan</text><text>Norway</text></items>"
                                  "<items save='1'><text>JP</text><text>NO</text></items>";
    // Two values need a trace. The picture 999-99 turns 12345 into 123-45. The password has three
    // characters that take six bytes in UTF-8, and must give three stars, not six.
    openForm(fieldWith("t", "<textEdit/>", caption("Town") + "<value><text>Oslo</text></value>")
        + fieldWith("n", "<numericEdit/>",
            "<assist><toolTip>Age in years</toolTip></assist><value><integer>7</integer></value>"
            "<validate nullTest='error'/>",
            "access='readOnly'")
        + fieldWith("z", "<textEdit/>",
            "<format><picture>text{999-99}</picture></format><value><text>12345</text></value>")
        + fieldWith("p", "<passwordEdit/>", "<value><text>&#xE4;b&#x65E5;</text></value>")
        + fieldWith("day", "<dateTimeEdit/>", "<value><date/></value>")
        + fieldWith("hour", "<dateTimeEdit/>", "<value><time/></value>")
        + fieldWith("c", "<checkButton/>", yesNo + "<value><text>on</text></value>")
        + fieldWith("m", "<checkButton allowNeutral='1'/>", yesNo + "<value><text>-</text></value>")
        + "<exclGroup name='g' layout='tb'><assist><speak>Sex</speak></assist>"
        + fieldWith("f", "<checkButton/>", caption("Female") + "<items><text>f</text></items>")
        + fieldWith("m", "<checkButton/>",
            caption("Male") + "<items><text>m</text></items><value><text>m</text></value>")
        + "</exclGroup>"
        + fieldWith("d", "<choiceList open='onEntry' textEntry='1'/>",
            countries + "<value><text>NO</text></value>")
        + fieldWith("l", "<choiceList open='always'/>", countries)
        + fieldWith("b", "<button/>", caption("Send"))
        + fieldWith("hidden", "<textEdit/>", {}, "presence='hidden'")
        + fieldWith("s", "<textEdit/>", "<assist><speak disable='1'>x</speak></assist>"));
    // A caption is told twice, as a text of its own and as the name of its field. The tool tip
    // names the second field, and those with neither go by their field name, except the last,
    // whose speech is disabled. The hidden field has no line. A time alone is a plain entry, not a
    // date. The combo box keeps its list as an invisible part, while the list that is always open
    // has its entries directly below it.
    EXPECT_EQ(print(), R"(text=Town
entry Town=Oslo
entry Age in years=7 (r!)
entry z=123-45
entry p=*** (p)
date day
entry hour
check c=on (c)
check m=- (m)
group Sex
  text=Female
  radio Female
  text=Male
  radio Male=m (c)
combo d=Norway
  list=Norway (i)
    item=Japan
    item=Norway (s)
  entry=Norway
list l
  item=Japan
  item=Norway
button Send
entry
)");
    // The field sets no locale; it has that of the outermost subform, with the underscore turned
    // into a hyphen.
    EXPECT_EQ(read(objectOf("t")).language, "en-US");
}

TEST_F(XFAAccessibility, GoesByTheTabKeyAndTellsOfTheLanguage)
{
    const auto linked = [](const char* target) {
        return "<traversal><traverse ref='" + std::string(target) + "'/></traversal>";
    };
    // In the order of the template this would be a, b, x, c. The links lead from a to c and from c
    // to b, and x, to which no link leads, comes after them.
    openForm(fieldWith("a", "<textEdit/>", linked("c"), "locale='de_DE'")
        + fieldWith("b", "<textEdit/>", {}, "locale='ambient'")
        + "<subform name='s' layout='tb' locale='fr_FR'>" + fieldWith("x", "<textEdit/>")
        + "</subform>" + fieldWith("c", "<textEdit/>", linked("b")));
    EXPECT_EQ(print(), "entry a\nentry c\nentry b\nentry x\n");
    EXPECT_EQ(read(objectOf("a")).language, "de-DE");
    // The ambient locale names no language, so none is told, although the form around the field
    // has one.
    EXPECT_EQ(read(objectOf("b")).language, "");
    EXPECT_EQ(read(objectOf("s[0].x")).language, "fr-FR");
}

TEST_F(XFAAccessibility, EachCellKnowsItsColumnAndTheHeadersOfItsOwnTable)
{
    // The role makes the row a header row (TH) or an ordinary one (TR), and with it the kind of
    // its cells.
    const auto row = [](const char* role, const std::string& cells) {
        return "<subform layout='row'>" + assist(role) + cells + "</subform>";
    };
    const auto cell = [](const std::string& text, const char* span = "1") {
        return "<draw colSpan='" + std::string(span) + "'><value><text>" + text
            + "</text></value></draw>";
    };
    const auto table = [](const std::string& rows) {
        return "<subform layout='table' columnWidths='50pt 50pt 50pt'>" + rows + "</subform>";
    };
    // "What" spans columns 0 and 1, so "Price" heads column 2. In the second table a span of -1
    // lets "Day" reach over all the columns that are left, and the huge span of "x" puts "Monday"
    // in column 2000000000, which still fits a signed 32-bit number. Headers must therefore be
    // found without walking column by column.
    openForm(table(row("TH", cell("What", "2") + cell("Price"))
                 + row("TR", cell("Tea") + cell("green") + fieldWith("price", "<numericEdit/>")))
        + table(
            row("TH", cell("Day", "-1")) + row("TR", cell("x", "2000000000") + cell("Monday"))));
    // The price field has no caption, so its name is made of the first cell of its row and the
    // header of its column: "Tea. Price".
    EXPECT_EQ(print(), R"(table
  row
    header
      text=What
    header
      text=Price
  row
    cell
      text=Tea
    cell
      text=green
    cell
      entry Tea. Price
table
  row
    header
      text=Day
  row
    cell
      text=x
    cell
      text=Monday
)");

    const AccessibleItem root = pellumo::view::readAccessibleDocument(document);
    std::string columns;
    // Both tables stand on the first page. Their row 1 is the one below the headers, and column
    // and headers are read from what is in the cell, not from the cell.
    for (const AccessibleItem& found : root.children.at(0).children) {
        EXPECT_EQ(found.rowCount, 2u);
        for (const AccessibleItem& each : found.children.at(1).children) {
            const AccessibleItem& content = each.children.back();
            columns += std::to_string(content.column) + ":";
            for (const AccessibleObject header : content.headers)
                columns += read(header).value + " ";
        }
    }
    // Tea and green both get "What", the price gets "Price", and in the second table both cells
    // get "Day".
    EXPECT_EQ(columns, "0:What 1:What 2:Price 0:Day 2000000000:Day ");
}

TEST_F(XFAAccessibility, ATableThatGoesOnKeepsItsHeaders)
{
    // 41 rows of 20pt make 820pt, more than one content area of 500pt and less than two, hence the
    // two pages expected below.
    std::string rows = "<subform layout='row'>" + assist("TH") + draw("Item") + "</subform>";
    for (int i = 0; i < 40; ++i)
        rows += "<subform layout='row'>" + assist("TR") + draw(std::to_string(i)) + "</subform>";
    openForm("<subform layout='table' columnWidths='50pt'>" + rows + "</subform>");
    const AccessibleItem root = pellumo::view::readAccessibleDocument(document);
    ASSERT_EQ(root.children.size(), 2u);
    // Last page, its last object, which is the table, and then the table's last row. Below that
    // come the cell and its text.
    const AccessibleItem& lastRow = root.children.back().children.back().children.back();
    const AccessibleItem& text = lastRow.children.at(0).children.at(0);
    EXPECT_EQ(text.value, "39");
    ASSERT_EQ(text.headers.size(), 1u);
    // The header row was laid out at the top of the table, a page earlier, and the cell still
    // refers to its object.
    EXPECT_EQ(read(text.headers[0]).value, "Item");
}

TEST_F(XFAAccessibility, TextsFallIntoPartsAndLinks)
{
    // Roles are compared by case: H2 is a heading of level 2 and H one of level 1, but h2 leaves a
    // plain text. An empty line divides a text, a single line break doesn't. The anchor without a
    // target stays part of the text around it, and the paragraph with only a no-break space yields
    // nothing.
    openForm(draw("Chapter", assist("H2")) + draw("Part", assist("H")) + draw("lower", assist("h2"))
        + draw("Name\nAddress\n\nTown", "<assist><speak>Where</speak></assist>")
        + rich("<p>See <a href='https://example.org/a'>our page</a> or <a name='x'>here</a></p>"
               "<p>&#160;</p><p>Bye</p>")
        + "<draw w='10pt' h='10pt'><value><line/></value></draw>"
          "<draw w='10pt' h='10pt'><assist><speak>Red "
          "dot</speak></assist><value><arc/></value></draw>"
        + "<subform layout='tb'>" + assist("UL") + "<subform layout='tb'>" + assist("LI")
        + draw("one") + "</subform></subform>");
    // The spoken "Where" stands in the place of the draw's last part, "Town". The line without
    // speech has no object, while the arc with speech is a picture.
    EXPECT_EQ(print(), R"(heading Chapter=2
heading Part=1
text=lower
text=Name
Address
text=Where
text=See 
link our page=https://example.org/a
text= or here
text=Bye
picture Red dot
list (r)
  item (r)
    text=one
)");
}

TEST_F(XFAAccessibility, HeadingsAndNamesHaveWhatTheyEmbed)
{
    // The span is empty in the template and refers to the field with the id "y", so its text
    // exists only once the form has been worked out.
    const std::string text = "<p>Price in <span xfa:embed='#y' xfa:embedType='uri'/></p>";
    // The embedded text is used as a heading, as a caption and as the header of a table column.
    // The field it comes from is hidden and must not appear itself.
    openForm("<field name='year' id='y' presence='hidden'><ui><textEdit/></ui><value><text>2027"
             "</text></value></field>"
        + rich(text, assist("H2"))
        + fieldWith("a", "<textEdit/>", "<caption>" + richValue(text) + "</caption>")
        + "<subform layout='table' columnWidths='100pt'><subform layout='row'>" + assist("TH")
        + rich(text) + "</subform><subform layout='row'>" + fieldWith("b", "<textEdit/>")
        + "</subform></subform>");
    const std::string first = print();
    // Field b has no caption and takes its name from the column header, including the embedded
    // number.
    EXPECT_EQ(first, R"(heading Price in 2027=2
text=Price in 2027
entry Price in 2027
table
  row
    header
      text=Price in 2027
  row
    entry Price in 2027
)");
    // All places have to follow the new value, not just the visible text: the same output is
    // expected with 2028 for 2027.
    AsXFAField(nodeOf("year"))->setRawValue("2028");
    context->rendering().regenerate(true);
    EXPECT_EQ(print(), xqString(first).replaceAll("2027", "2028").view());
}

TEST_F(XFAAccessibility, ListsInTextsAreToldWithTheirMarkers)
{
    // The second item begins with a link, so its marker can't join the following text and stands
    // alone as "2. ". The inner list belongs to that item and counts from 1 again.
    openForm(
        rich("<p>Bring</p><ol><li>a map</li><li><a href='x'>a boat</a> or<ol><li>oars</li></ol>"
             "</li></ol><p>Bye</p>"));
    EXPECT_EQ(print(), R"(text=Bring
list (r)
  item (r)
    text=1. a map
  item (r)
    text=2. 
    link a boat=x
    text= or
    list (r)
      item (r)
        text=1. oars
text=Bye
)");
}

TEST_F(XFAAccessibility, ObjectsStayTheSameWhileTheFormChanges)
{
    openForm(fieldWith("a", "<textEdit/>", "<value><text>1</text></value>")
        + fieldWith("b", "<textEdit/>") + fieldWith("c", "<textEdit/>"));
    // Kept as bare handles, to be compared after the change: an assistive technology holds on to
    // them in the same way.
    const AccessibleObject a = objectOf("a"), b = objectOf("b"), c = objectOf("c");
    EXPECT_EQ(tagger().getNodeIdOfObject(a), XFALiveLayoutNodeImpl::of(*pieceOf("a")).getNodeId());
    EXPECT_FALSE(tagger().getNodeIdOfObject(nullptr));

    // One field loses its value and another its place on the page, and both changes reach the
    // objects with one regeneration.
    AsXFAField(nodeOf("a"))->setRawValue({});
    nodeOf("b")->setEnum(XFAPresence::hidden, XFATag::presence);
    context->rendering().regenerate(true);
    EXPECT_EQ(print(), "entry a\nentry c\n");
    EXPECT_EQ(objectOf("a"), a);
    EXPECT_EQ(objectOf("c"), c);
    // The object of the hidden field must be gone from the host, not merely missing from the page.
    EXPECT_FALSE(pellumo::view::findAccessible(b));

    // Who edits a field tells of it himself.
    struct View final : XFAAccessibleView {
        std::optional<DeviceRect> getWidgetDeviceRect(XFALayoutNodeImpl&) override
        {
            return DeviceRect{1, 2, 3, 4};
        }
        // Compared by address: the same layout piece, not one for the same field.
        bool isEdited(const XFALayoutNodeImpl& node) override { return &node == edited; }
        const XFALayoutNodeImpl* edited = nullptr;
    } view;
    view.edited = pieceOf("a").get();
    tagger().setView(&view);
    // Written past the tagger into both objects, so that it shows afterwards which of them a
    // rebuild has overwritten.
    Desc typed;
    typed.mask = Desc::valueField;
    typed.value = "typed";
    Access.setObjectProperties(a, &typed);
    Access.setObjectProperties(c, &typed);
    tagger().rebuild(false); // nothing is due
    EXPECT_EQ(read(c).value, "typed");
    tagger().rebuild(true);
    // The edited field a is passed over and keeps "typed"; c gets back the empty value it has in
    // the form.
    EXPECT_EQ(read(a).value + read(c).value, "typed");
    EXPECT_EQ(read(c).location, (DeviceRect{1, 2, 3, 4}));
    // The tagger keeps only a pointer, and the view ends with this test.
    tagger().setView(nullptr);
}

TEST_F(XFAAccessibility, WhatAFailedBuildHasMadeGoesWithTheNextOne)
{
    // The order matters: b stands before the table, so it gets its object before the build fails
    // at the table.
    openForm(fieldWith("b", "<textEdit/>", {}, "presence='hidden'")
        + "<subform layout='table' columnWidths='50pt'><subform layout='row'>" + draw("x")
        + "</subform></subform>");
    const std::string before = print();
    const auto show = [&](XFAPresence presence) {
        nodeOf("b")->setEnum(presence, XFATag::presence);
        context->rendering().regenerate(true);
    };
    {
        // Replaced only within this block. The error breaks the build off while the field is being
        // shown, and the regeneration below needs the real routine again.
        const pellumo::Replaced failing(Access.setTableInfo,
            [](AccessibleObject, const AccessibleTableInfo*) { pellumo::raiseError(errGeneral); });
        show(XFAPresence::visible);
    }
    const AccessibleObject made = objectOf("b");
    // The failed build had already made this object, and it can be found although the build never
    // came to its end.
    EXPECT_TRUE(made);
    show(XFAPresence::hidden);
    // The next build doesn't meet the field again and so drops its object. The tree is then as it
    // was before the failure, with the table complete.
    EXPECT_FALSE(pellumo::view::findAccessible(made));
    EXPECT_EQ(print(), before);
}

namespace {

// As the client manager would answer.
struct Editing final : XFAEditedFields {
    // The answers are whatever the test has put into the members; the widget is the same for any
    // node that is asked about.
    const XFALayoutNode& getFocusLayoutNode() const override { return focus; }
    XFALayoutNode getLastFocusLayoutNode() override { return last; }
    const xqWidget* findWidget(XFALayoutNodeImpl&) const override { return widget; }
    bool isNavigatingList() const override { return false; }

    XFALayoutNode focus, last;
    const xqWidget* widget = nullptr;
};

}

TEST_F(XFAAccessibility, EventsOfFieldsAreTold)
{
    const std::string onOff = "<items><text>1</text><text>0</text></items>";
    openForm(fieldWith("t", "<textEdit/>", "<value><text>kept</text></value>")
        + fieldWith("p", "<passwordEdit passwordChar='#'/>")
        + fieldWith("c", "<checkButton/>", onOff + "<value><text>1</text></value>")
        + fieldWith("l", "<choiceList open='always'/>",
            "<items><text>red</text><text>blue</text></items><value><text>red</text></value>"));
    std::vector<std::string> heard;
    pellumo::view::accessibilityListener() = [&](std::int32_t event, AccessibleObject object) {
        // Events are noted as their distance from the focus event, followed by the object's value
        // at that moment: "01" is the focus on an object with the value 1.
        heard.push_back(std::to_string(event - AccessibilityEvent::focus) + read(object).value);
    };
    Editing editing;
    XFAEventInfo event;
    // Puts the focus on the field and gives the event one text in all three places. The previous
    // text and the selection stay as the event had them.
    const auto report = [&](const char* name, XFAActivity activity, const char* fullText) {
        editing.focus = pieceOf(name);
        event.fullText = event.newText = event.change = xqString(fullText);
        ReportXFAFieldEvent(&tagger(), editing, activity, event);
    };

    report("t", XFAActivity::enter, "");
    EXPECT_THAT(heard, IsEmpty()); // its text box tells of the focus
    report("t", XFAActivity::change, "new");
    EXPECT_EQ(read(objectOf("t")).value, "new");
    // The field holds "new" with the cursor behind it, and an "x" is typed. In the first case the
    // change has been emptied, in the second the new text is the old one. Neither may put "newx"
    // into the object.
    event.prevText = "new"_xq;
    event.selStart = event.selEnd = 3;
    for (const auto& [newText, change] : std::initializer_list<std::pair<const char*, const char*>>{
             {"newx", ""}, {"new", ""}}) { // refused by a script, and by a field that is full
        event.fullText = "newx"_xq;
        event.newText = xqString(newText);
        event.change = xqString(change);
        ReportXFAFieldEvent(&tagger(), editing, XFAActivity::change, event);
        EXPECT_EQ(read(objectOf("t")).value, "new");
    }
    // Otherwise the previous text and the cursor position would go into the report on the next
    // field.
    event = {};
    report("p", XFAActivity::change, "äb");
    // Two characters, one of them two bytes long, give two of the field's own password characters
    // and never the text itself.
    EXPECT_EQ(read(objectOf("p")).value, "##");

    report("c", XFAActivity::enter, "");
    AsXFAField(nodeOf("c"))->setRawValue("0"_xq);
    report("c", XFAActivity::change, "0");
    // Nothing has been cleared since the start, so this also shows that the changes of the text
    // and password fields raised none of these events.
    EXPECT_THAT(heard, ElementsAre("01", "50")); // the focus, and the state
    EXPECT_FALSE(read(objectOf("c")).state & Desc::checked);

    heard.clear();
    // Stands for the widget on the page. It has "blue" selected while the form's own value remains
    // "red", which shows where the report gets its answer.
    xqListWidget list;
    list.setEntries({"red"_xq, "blue"_xq});
    const std::int32_t blue[] = {1};
    list.addToSelection(blue);
    editing.widget = &list;
    report("l", XFAActivity::change, "blue");
    // Two events for one change, and the object already has its new value when the first one is
    // raised.
    EXPECT_THAT(heard, ElementsAre("1blue", "9blue"));
    std::string items;
    printItem(
        pellumo::view::readAccessibleDocument(document).children.at(0).children.back(), items);
    // The entries follow the selection in the widget: blue is marked, and red has lost its mark.
    EXPECT_EQ(items, "list l=blue\n  item=red\n  item=blue (s)\n");
    list.isMultiple = true; // the event tells of the last row that was chosen
    const std::int32_t red[] = {0};
    list.addToSelection(red);
    report("l", XFAActivity::change, "red");
    // The event speaks of red alone, but the value lists all selected rows, in the order of the
    // list and not in that of the choosing.
    EXPECT_EQ(read(objectOf("l")).value, "red, blue");

    // The focus has moved on, and the texts are another field's.
    editing.focus = nullptr;
    // Without a focused piece, the one that had the focus last is reported on. The object goes
    // back to the value of its own field, "kept", and the foreign texts are removed from the
    // event.
    editing.last = pieceOf("t");
    event.fullText = event.change = "other"_xq;
    ReportXFAFieldEvent(&tagger(), editing, XFAActivity::exit, event);
    EXPECT_EQ(read(objectOf("t")).value, "kept");
    EXPECT_EQ(event.fullText.view(), "");
    // Without a tagger the report has to be harmless.
    ReportXFAFieldEvent(nullptr, editing, XFAActivity::exit, event);
}

TEST_F(XFAAccessibility, ARecorderHearsOfActions)
{
    openForm(fieldWith("t", "<textEdit/>"));
    // Static, because the routines below must be plain function pointers, and lambdas that become
    // such pointers can't capture anything.
    static std::vector<std::string> recorded;
    static bool isRecording = false;
    TableRoutine routines[3] = {};
    // The host looks routines up by their number, so each goes to its own place in the table.
    routines[ZRVK_Automation.isRecording.number]
        = reinterpret_cast<TableRoutine>(+[] { return isRecording; });
    routines[ZRVK_Automation.recordFormAction.number] = reinterpret_cast<TableRoutine>(
        +[](std::int32_t, std::int32_t action, PDDoc, const char* field) {
            recorded.push_back(std::to_string(action) + field);
        });
    // Reports the same four activities each time, so that the runs differ only in the table and in
    // the answer of isRecording.
    const auto record = [&] {
        for (const auto code : {XFAActivityCode::calculate, XFAActivityCode::click,
                 XFAActivityCode::validate, XFAActivityCode::exit})
            RecordXFAFieldAction(document, pieceOf("t"), code);
    };
    // The first run has no table, and the second has one whose recorder is not recording. Both
    // must leave nothing behind.
    record();
    ZRVK_AutomationTable::routines = routines;
    record();
    isRecording = true;
    record();
    // The table is a local array, so the pointer to it must not outlive the test.
    ZRVK_AutomationTable::routines = nullptr;
    const std::string t = "xfa[0].form[0].form[0].all[0].t[0]";
    // Only the third run counts, and it leaves three entries for its four activities. Each
    // consists of the action's number and the full path of the field.
    EXPECT_THAT(recorded, ElementsAre("5" + t, "1" + t, "4" + t));
}

TEST_F(XFAAccessibility, ActionsReachTheFieldsOfLivePages)
{
    // The button's script writes into the other field, so that a click leaves something to check.
    openForm(fieldWith("t", "<textEdit/>")
        + fieldWith("b", "<button/>",
            caption("Fill") + "<event activity='click'>" + script("t.rawValue = 'pressed'")
                + "</event>"));
    const AccessibleObject t = objectOf("t");
    // With live pages there is a view that knows where the widget is, so the location is no longer
    // the empty rectangle.
    EXPECT_NE(read(t).location, DeviceRect());
    EXPECT_TRUE(pellumo::view::performAccessibleAction(t, "ScrollTo"));
    EXPECT_TRUE(pellumo::view::performAccessibleAction(t, "TakeFocus"));
    // The action must move the real focus of the editors, not just the state of the object.
    EXPECT_EQ(context->rendering().getClientManager()->getFocusLayoutNode(), pieceOf("t"));
    EXPECT_TRUE(pellumo::view::performAccessibleAction(objectOf("b"), "DefaultAction"));
    // The default action of a button is the click, and its script has run by the time the call
    // returns.
    EXPECT_EQ(AsXFAField(nodeOf("t"))->getRawValueText().view(), "pressed");
    // The document's own object belongs to no field, so there is nothing that could take the
    // focus, and the action is refused.
    EXPECT_FALSE(pellumo::view::performAccessibleAction(
        pellumo::view::readAccessibleDocument(document).object, "TakeFocus"));
}
