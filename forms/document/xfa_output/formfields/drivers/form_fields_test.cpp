/*
 * Writes small XFA forms into PDF documents and asks pdftk, qpdf and the poppler tools whether the
 * result is the intended form. The usual path is that FormInDocument takes a template, write() or
 * a driver's pass puts it into its document, save() leaves form.pdf in the bench's folder, and a
 * command line tool reads it back as text or as a picture. The expected texts are thus the words
 * of other programs, down to order and spacing. The tests with a ReconDriver run several passes
 * over one document and check what was kept, replaced or taken away.
 */
#include "forms/document/xfa_output/formfields/drivers/conversion_driver.h"
#include "forms/document/xfa_output/formfields/drivers/reconciling_driver.h"
#include "forms/document/xfa_output/formfields/testing.h"
#include "forms/document/xfa_output/toq/testing.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "pellumo/api/errors.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/testing/workbench.h"
#include "system/work_limit.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::HasSubstr;
using testing::Not;

namespace {

// One below the other, by their numbers.
std::string field(
    int line, const std::string& name, const std::string& ui, const std::string& rest = {})
{
    return "<field name='" + name + "' w='80pt' h='12pt' y='" + std::to_string(14 * line)
        + "pt'><font typeface='Helvetica' size='9pt'/><ui>" + ui + "</ui>" + rest + "</field>";
}

std::string value(const std::string& content)
{
    return "<value>" + content + "</value>";
}

// The one item is what the button exports when it is on, and an equal value turns it on: radio(10,
// "L", true) gives a field isL at 140pt with the item L and the value L. Without a value the
// button is off.
std::string radio(int line, const std::string& exported, bool isOn = false)
{
    const std::string text = "<text>" + exported + "</text>";
    return field(line, "is" + exported, "<checkButton shape='round' size='9pt'/>",
        "<items>" + text + "</items>" + (isOn ? value(text) : ""));
}

const std::string sizes
    = "<exclGroup name='size'>" + radio(9, "S") + radio(10, "L", true) + "</exclGroup>";

class XFAFormFields : public pellumo::PluginTest {
protected:
    // A line for each field, as pdftk sees it.
    std::string listFields(const std::string& file)
    {
        // Folds the many lines that pdftk prints for a field into one. Each "---" becomes a mark
        // that ends as the line break before a field, other line breaks become blanks, and a
        // carriage return inside a value becomes a slash, so a value of two lines reads a/b. A
        // value with an @ in it would be torn apart.
        return bench
            .run("pdftk " + file
                + " dump_data_fields_utf8 | sed 's/^---$/@/; s/^Field//; /^Justification: Left/d' "
                  "| tr '\\n\\r' ' /' | tr '@' '\\n'")
            .output;
    }
    // Takes the inside of the Fields array as it stands, so nested names must come as Kids. It
    // reads form.pdf, which the test has to save first, and leaves filled.pdf beside it.
    void fill(const std::string& fields)
    {
        bench.write("data.fdf",
            "%FDF-1.2\n1 0 obj\n<</FDF <</Fields [" + fields
                + "]>>>>\nendobj\ntrailer\n<</Root 1 0 R>>\n%%EOF");
        EXPECT_TRUE(bench.run("pdftk form.pdf fill_form data.fdf output filled.pdf").succeeded);
    }
    // In pixels, two a point.
    pellumo::Picture draw(const std::string& file)
    {
        // A point is 1/72 inch, so 144 dots an inch give two pixels for it, and a place at 50pt is
        // pixel 100. With -singlefile the name is page.png, without a page number.
        bench.run("pdftocairo -png -singlefile -r 144 " + file + " page");
        return pellumo::Picture{bench.read("page.png")};
    }

    // Commands run in its folder, which is why files saved under bench.folder go by their bare
    // names there.
    const pellumo::Workbench bench;
};

}

// The flags in the list are sums of bits from the PDF field dictionary. For land, 393216 is 131072
// + 262144, a combo box that also takes typed text; for size, 49152 is 32768 + 16384, radio
// buttons of which one stays on.
TEST_F(XFAFormFields, OtherProgramsHaveTheSameForm)
{
    FormInDocument form(field(0, "name", "<textEdit/>",
                            value("<text maxChars='20'>Anna</text>")
                                + "<assist><toolTip>Your name</toolTip></assist>"
                                  "<para hAlign='right'/><validate nullTest='error'/>")
        + field(1, "notes", "<textEdit multiLine='1'/>", value("<text>a&#10;b</text>"))
        + field(2, "sum", "<numericEdit/>",
            value("<decimal>1234.5</decimal>") + "<format><picture>z,zz9.99</picture></format>")
        + field(3, "code", "<textEdit><comb numberOfCells='4'/></textEdit>")
        + field(4, "secret", "<passwordEdit/>")
        + field(5, "land", "<choiceList textEntry='1' commitOn='exit'/>",
            "<items><text>Norway</text><text>Fiji</text></items>"
            "<items save='1'><text>NO</text><text>FJ</text></items>"
                + value("<text>FJ</text>"))
        + field(6, "days", "<choiceList open='multiSelect'/>",
            "<items><text>Mo</text><text>Tu</text></items>"
            "<items save='1'><text>1</text><text>2</text></items>"
                + value("<exData contentType='text/xml'><value>2</value><value>9</value></exData>"))
        + field(8, "member", "<checkButton/>",
            "<items><text>yes</text><text>no</text></items>" + value("<text>yes</text>"))
        + sizes
        + field(11, "send", "<button/>", "<caption><value><text>Go</text></value></caption>")
        + field(12, "sign", "<signature/>")
        + field(13, "rich", "<textEdit allowRichText='1'/>",
            value("<exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>"
                  "<p>two\nwords</p></body></exData>")));
    // All flags are cleared first, so the zero after write() shows that writing the form sets none
    // by itself.
    PDModel.clearDocFlags(form.document, ~0U);
    form.write();
    EXPECT_EQ(PDModel.getDocFlags(form.document), 0U);
    form.save(bench.folder / "form.pdf");
    EXPECT_TRUE(bench.run("qpdf --check form.pdf").succeeded);
    // The picture turns 1234.5 into 1,234.50. Of the chosen days 2 and 9 only 2 is left, since no
    // item exports a 9. The line break between "two" and "words" is mere white space in rich text
    // and becomes a blank. The two radio buttons come as one field that has the states of both.
    EXPECT_EQ(listFields("form.pdf"),
        "\n Type: Text Name: form[0].name[0] NameAlt: Your name Flags: 2 Value: Anna"
        " Justification: Right MaxLength: 20 "
        "\n Type: Text Name: form[0].notes[0] NameAlt: notes Flags: 4096 Value: a/b "
        "\n Type: Text Name: form[0].sum[0] NameAlt: sum Flags: 0 Value: 1,234.50 "
        "\n Type: Text Name: form[0].code[0] NameAlt: code Flags: 16777216 MaxLength: 4 "
        "\n Type: Text Name: form[0].secret[0] NameAlt: secret Flags: 8192 "
        "\n Type: Choice Name: form[0].land[0] NameAlt: land Flags: 393216 Value: FJ"
        " StateOption: NO StateOptionDisplay: Norway StateOption: FJ StateOptionDisplay: Fiji "
        "\n Type: Choice Name: form[0].days[0] NameAlt: days Flags: 2097152 Value: 2"
        " StateOption: 1 StateOptionDisplay: Mo StateOption: 2 StateOptionDisplay: Tu "
        "\n Type: Button Name: form[0].member[0] NameAlt: member Flags: 0 Value: yes"
        " StateOption: yes StateOption: Off "
        "\n Type: Button Name: form[0].size[0] NameAlt: size: isL Flags: 49152 Value: L"
        " StateOption: S StateOption: Off StateOption: L "
        "\n Type: Button Name: form[0].send[0] NameAlt: Go Flags: 65536 "
        "\n Type: Signature Name: form[0].sign[0] NameAlt: sign Flags: 0 "
        "\n Type: Text Name: form[0].rich[0] NameAlt: rich Flags: 33554432 Value: two words"
        " StyleDefault: font: \"Helvetica\" 9.00pt; text-align:left; color:#000000 ValueRichText: "
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?><body xmlns=\"http://www.w3.org/1999/xhtml\">"
        "<p>two words</p></body> ");
    // pdftk lists a single NameAlt for the group, but its buttons have one each. sort -u puts them
    // in order and drops repeats.
    EXPECT_EQ(bench.run("qpdf --json form.pdf | grep -o 'size: [^\"]*' | sort -u").output,
        "size: isL\nsize: isS\n");
}

TEST_F(XFAFormFields, WhatOthersFillInLooksAsTheFormSays)
{
    FormInDocument form("<field name='name' w='100pt' h='16pt'><font typeface='Times New Roman' "
                        "size='12pt'><fill><color value='255,0,0'/></fill></font><ui><textEdit/>"
                        "</ui><para hAlign='right'/></field>"
        + sizes);
    form.write();
    form.save(bench.folder / "form.pdf");
    // The names are nested as in the form, with name[0] and size[0] as kids of form[0]. A text
    // value is a string in parentheses, while the state of a button is a name, /S.
    fill("<</T (form[0]) /Kids [<</T (name[0]) /V (Zoe)>> <</T (size[0]) /V /S>>]>>");
    EXPECT_THAT(bench.run("pdftotext -bbox filled.pdf -").output, HasSubstr(">Zoe<"));
    // Takes a place in points and looks at 20pt by 12pt from there, which is 40 by 24 pixels.
    // Whatever isn't pure white is ink, and more than 10 of the 960 pixels must have it, so that a
    // stray one doesn't pass for text.
    const auto inkAt = [](const pellumo::Picture& picture, int left, int top) {
        int ink = 0;
        for (int y = 2 * top; y < 2 * top + 24; ++y)
            for (int x = 2 * left; x < 2 * left + 40; ++x)
                ink += picture.colorsAt({{x, y}}) != "fff ";
        return ink > 10;
    };
    const pellumo::Picture before = draw("form.pdf"), after = draw("filled.pdf");
    // The form starts 10pt in from the left and the top, so the field reaches from 10pt to 110pt.
    // Text set to the right has ink from 90pt on, and none between 20pt and 40pt.
    EXPECT_TRUE(inkAt(after, 90, 10)) << "on the right";
    EXPECT_FALSE(inkAt(after, 20, 10));
    // These are 126 + 10 and 140 + 10, the places in the form plus the margin of the page.
    constexpr int small = 136, large = 150; // the buttons of one group
    EXPECT_TRUE(!inkAt(before, 10, small) && inkAt(before, 10, large));
    EXPECT_TRUE(inkAt(after, 10, small) && !inkAt(after, 10, large));
}

TEST_F(XFAFormFields, ThePageLooksAsItDidOnTheScreen)
{
    const auto image = [](const std::string& place, const std::string& aspect) {
        return "<field w='40pt' h='20pt' " + place + "><ui><imageEdit/></ui><value><image aspect='"
            + aspect
            + "' "
              "contentType='image/png'>iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGP4"
              "zwAE/wEHAAH/4iOeWQAAAABJRU5ErkJggg==</image></value></field>";
    };
    // The edge lies inside the outline and is 2pt wide, four pixels in the pictures; the yellow
    // fill begins behind it.
    const std::string frame = "<border hand='right'><edge thickness='2pt'><color value='255,0,0'/>"
                              "</edge><fill><color value='255,255,0'/></fill></border>";
    const std::string content = "<field name='a' w='80pt' h='20pt'><ui><textEdit>" + frame
        + "</textEdit></ui></field>" + "<field name='b' w='80pt' h='20pt' y='30pt'>" + frame
        + "<ui><button/></ui></field>" + image("name='c' y='60pt'", "fit")
        + image("name='e' y='60pt' x='50pt'", "actual")
        + "<field name='d' w='80pt' h='20pt' y='90pt'><caption reserve='40pt'><value><text>Once"
          "</text></value></caption><ui><textEdit><border><edge/></border></textEdit></ui></field>"
          "<field name='f' w='80pt' h='20pt' y='120pt'><ui><textEdit><comb numberOfCells='2'/>"
          "<border hand='right'><edge presence='hidden'/><edge presence='hidden'/>"
          "<edge thickness='2pt'><color value='255,0,0'/></edge><edge presence='hidden'/></border>"
          "</textEdit></ui></field>";
    FormInDocument form(content);
    form.write();
    form.save(bench.folder / "form.pdf");
    // The same template is drawn twice, from the saved file and as the screen paints it, both with
    // two pixels a point, so that one list of places serves both pictures.
    const pellumo::Picture page = draw("form.pdf"), screen{PaintedForm(content).paint(2)};
    // Fields a and b start at pixel 20, so 22 falls on the left edge and 60 on the fill. In d the
    // caption takes 40pt, which puts the frame of its text at 50pt or pixel 100: 101 is at that
    // edge, and 140 well inside.
    const std::initializer_list<DevicePoint> places{
        {22, 40}, {60, 40}, {22, 100}, {60, 100}, {101, 220}, {140, 220}};
    EXPECT_EQ(page.colorsAt(places), screen.colorsAt(places));
    // Both images span the pixels 140 to 180 downwards. The fitted one fills its field from 20 to
    // 100 and has another colour at either end. In its actual size the image is too small to reach
    // 130 or 190.
    EXPECT_EQ(page.colorsAt({{30, 160}, {90, 160}, {130, 160}, {190, 160}}), "f00 00f fff fff ");
    // Edges are given as top, right, bottom and left, so the bottom one alone is visible, from
    // pixel 296 to 300. The line between the two comb cells at pixel 100 is red as well, while the
    // left side and the top stay white.
    const std::initializer_list<DevicePoint> below{{60, 298}, {100, 280}, {22, 280}, {60, 262}};
    EXPECT_EQ(page.colorsAt(below) + screen.colorsAt(below), "f00 f00 fff fff f00 f00 fff fff ");
    // A caption drawn by both the page and the widget would be found twice.
    EXPECT_EQ(bench.run("pdftotext form.pdf - | grep -c Once").output, "1\n");
}

TEST_F(XFAFormFields, OtherViewersPrintTheFramesOfWhatIsOnPaperAlone)
{
    const std::string frame = "<border><edge/><fill><color value='255,255,0'/></fill></border>";
    FormInDocument form("<field name='a' w='80pt' h='20pt' relevant='-print'>" + frame
        + "<ui><button/></ui></field><field name='b' w='80pt' h='20pt' y='30pt' relevant='print'>"
          "<ui><textEdit>"
        + frame + "</textEdit></ui></field>");
    form.write();
    form.save(bench.folder / "form.pdf");
    bench.run("pdftocairo -pdf form.pdf printed.pdf");
    const std::initializer_list<DevicePoint> places{{60, 40}, {60, 100}};
    // Making a PNG shows the page as on a screen, and making a PDF shows it as on paper. Field a
    // is for the screen and b for the printer, so either picture has just one of the frames.
    EXPECT_EQ(draw("form.pdf").colorsAt(places), "ff0 fff ");
    EXPECT_EQ(draw("printed.pdf").colorsAt(places), "fff ff0 ");
}

TEST_F(XFAFormFields, OnlyWhatChangedIsWrittenAgain)
{
    std::string rows;
    // The rows flow one below the other over three pages, with r30 on the second. The letter v
    // stands once in each row and nowhere else, which lets it be counted at the end.
    for (int i = 0; i < 60; ++i)
        rows += field(0, "r" + std::to_string(i), "<textEdit/>",
            value("<text>v</text>") + "<caption reserve='9pt'>" + value("<text>#</text>")
                + "</caption>");
    FormInDocument form("<subform name='rows' layout='tb' w='100pt'>" + rows + "</subform>");
    form.options.isTagged = true;
    form.write();
    // Collects the Contents entry of each page. If a page has the same object after a second
    // write, its content wasn't replaced.
    const auto contents = [&] {
        std::vector<CosObj> objects;
        for (std::int32_t i = 0; i < PDModel.getPageCount(form.document); ++i) {
            const PDPage page = PDModel.acquirePage(form.document, i);
            objects.push_back(Cos.getDictEntry(PDModel.getPageCosObj(page), "Contents"_atom));
            PDModel.releasePage(page);
        }
        return objects;
    };
    const std::vector<CosObj> before = contents();
    ASSERT_EQ(before.size(), 3U);
    form.type("rows.r30", "other");
    form.write();
    const std::vector<CosObj> after = contents();
    // r30 is on the second page, which gets new contents, while its neighbours keep the objects
    // they had.
    EXPECT_EQ(after[0], before[0]);
    EXPECT_NE(after[1], before[1]);
    EXPECT_EQ(after[2], before[2]);
    form.save(bench.folder / "form.pdf");
    EXPECT_THAT(listFields("form.pdf"), HasSubstr("r30[0] NameAlt: # Flags: 0 Value: other"));
    // "other" has no v in it, so 59 of the 60 rows still match.
    EXPECT_EQ(bench.run("pdftotext form.pdf - | grep -c v").output, "59\n");
    // The rewritten page must keep its place in the structure tree: each page turns up once, and
    // in order.
    EXPECT_EQ(bench.run("pdfinfo -struct form.pdf | grep -o 'Page .'").output,
        "Page 1\nPage 2\nPage 3\n");
}

TEST_F(XFAFormFields, EachWidgetOfALongTextKnowsItsPiece)
{
    std::string text;
    // The words n0 to n299 need more lines than a page has room for, so the field is split into
    // pieces.
    for (int i = 0; i < 300; ++i)
        text += "n" + std::to_string(i) + " ";
    FormInDocument form("<subform layout='tb' w='100pt'><field name='long' w='100pt' minH='9pt'>"
                        "<ui><textEdit multiLine='1'/></ui><value><text>"
        + text + "</text></value></field></subform>");
    form.write();
    CPDField* const field = FindFieldByName(
        GetAllFields(form.document, false), FormString::plain("form[0].#subform[0].long[0]"));
    ASSERT_TRUE(field);
    std::string joined;
    std::uint32_t count = 0;
    // The pieces share one field and have a widget each. getWidget gives null behind the last one,
    // which ends the loop and leaves their number in count. The layout id leads from a widget back
    // to its piece.
    for (; const CWidget* widget = field->getWidget(count); ++count)
        joined += form.layout->findNodeById(widget->getLayoutId())
                      ->getBoxModel()
                      .getFormattedText("plain")
                      .c_str();
    EXPECT_GT(count, 1U);
    // Nothing may be lost or doubled where the text breaks, and that includes the blanks.
    EXPECT_EQ(joined, text);
}

TEST_F(XFAFormFields, AFieldThatCannotBeWrittenLeavesTheOthers)
{
    FormInDocument form(
        field(0, "strange", "<defaultUi/>", value("<exData contentType='text/plain'>x</exData>"))
        + field(1, "taken", "<textEdit/>") + field(2, "last", "<textEdit/>"));
    CPDFieldTree& tree = *GetAllFields(form.document, true);
    const PDPage page = PDModel.createPage(form.document, -1, {0, 100, 100, 0});
    // This field sits below form[0].taken[0], so that name is already a branch of the tree and
    // can't become a field with a value of its own.
    tree.addWidgetToField(FormString::plain("form[0].taken[0].inner"), "Tx"_atom,
        PDModel.addNewAnnot(page, "Widget"_atom, {0, 10, 10, 0}));
    PDModel.releasePage(page);
    form.write();
    form.save(bench.folder / "form.pdf");
    const std::string fields = listFields("form.pdf");
    EXPECT_THAT(fields, HasSubstr("last[0]"));
    EXPECT_THAT(fields, Not(HasSubstr("strange")));
    // One message for "strange" and one for "taken"; neither error keeps "last" from being
    // written.
    EXPECT_EQ(form.messenger->getMessages().size(), 2U);
}

TEST_F(XFAFormFields, OnceTheTimeIsUpNoFieldIsPassedOver)
{
    struct Driver : AFDriver {
        using AFDriver::AFDriver;
        using AFDriver::updateFieldAppearances;
    };
    // Replaces the text service for as long as it lives, so form.write() meets the error too. The
    // field must get into the tree nevertheless, since the test takes it from there.
    const pellumo::Replaced failing(PeluTextServices.drawText,
        [](PLTSLayoutContext*, HostText, const TextEditAttrs*, const FixedRect*, bool) -> HostText {
            os::mayAllocate(std::size_t{1} << 30); // looks at the time
            raiseHostError(errOutOfMemory);
        });
    FormInDocument<Driver> form(field(0, "a", "<textEdit/>", value("<text>b</text>")));
    form.write();
    CPDField& a = *GetAllFields(form.document, true)->getTerminalField(0);
    // Without a time limit the error costs this one field its looks, and is reported as false.
    EXPECT_FALSE(form.driver->updateFieldAppearances(a));
    // With no time left, the look at the clock fails with std::bad_alloc before the host error is
    // raised. That has to reach the caller instead of counting as one more field that failed.
    const os::WorkLimit limit{std::chrono::seconds{0}};
    EXPECT_THROW(form.driver->updateFieldAppearances(a), std::bad_alloc);
}

TEST_F(XFAFormFields, AFieldThatNamesNoWidgetTakesText)
{
    FormInDocument form("<field name='a' w='80pt' h='12pt'/>");
    form.write();
    form.save(bench.folder / "form.pdf");
    EXPECT_THAT(listFields("form.pdf"), HasSubstr("Type: Text Name: form[0].a[0]"));
}

TEST_F(XFAFormFields, AConvertedFormIsAPlainOne)
{
    const std::string row = "<subform name='row' w='100pt' h='12pt'>"
        + field(0, "price", "<textEdit/>") + "</subform>";
    // The rows start at 160pt, below the buttons, which end at 152pt.
    FormInDocument<FCDriver> form(sizes + "<subform name='rows' layout='tb' y='160pt'>" + row + row
        + "</subform><extras name='PellumoCatalogInject'><exData>"
          "<![CDATA[<Made type='name' value='Here'/>]]></exData></extras>");
    form.options.scriptModel = "none"_xq;
    form.write();
    form.save(bench.folder / "form.pdf");
    const std::string fields = listFields("form.pdf");
    // Both rows hold a price, but two fields can't share a name: one is listed with the short
    // name, and another with its path through the rows.
    for (const char* name : {"Name: size[0]", "Name: price[0]", "rows[0].row[0].price[0]"})
        EXPECT_THAT(fields, HasSubstr(name)) << fields;
    EXPECT_THAT(bench.run("qpdf --json form.pdf").output, HasSubstr("\"/Made\": \"/Here\""));
    // The states of the converted buttons are numbers. 0 is the first button, which pdftk lists by
    // its export value S.
    fill("<</T (size[0]) /V /0>>");
    EXPECT_THAT(listFields("filled.pdf"), HasSubstr("Value: S"));
}

TEST_F(XFAFormFields, AShownFormKeepsItsDocumentInStep)
{
    FormInDocument<ReconDriver> form(
        "<subform name='rows' layout='tb' w='100pt'><subform name='row' w='100pt' h='150pt'>"
        "<occur max='-1'/>"
        + field(0, "text", "<textEdit/>") + "</subform></subform>"
        + field(1, "sign", "<signature/>"));
    // Lays the form out, runs one pass and gives the number of pages with the list of fields. The
    // text fields don't appear in that list; the signature is the only one expected.
    const auto run = [&](ReconDriver::Pass pass) {
        form.layout->runLayout(false);
        form.driver->runPass(*form.layout, pass);
        form.save(bench.folder / "form.pdf");
        return std::pair{PDModel.getPageCount(form.document), listFields("form.pdf")};
    };
    form.driver = std::make_unique<ReconDriver>(
        form.options, form.xfa.get(), form.messenger, XFATemplateResolver());
    const std::string signature
        = "\n Type: Signature Name: form[0].sign[0] NameAlt: sign Flags: 0 ";
    using enum ReconDriver::Pass;
    EXPECT_EQ(run(reconcile), (std::pair{1, signature}));
    // Two more rows make three, and with 150pt each they take a page apiece. Going back to one row
    // must take the two surplus pages away again.
    for (int i = 0; i < 2; ++i)
        form.run("rows._row.addInstance(1)");
    EXPECT_EQ(run(reconcile), (std::pair{3, signature}));
    form.run("rows._row.setInstances(1)");
    EXPECT_EQ(run(staticRendering), (std::pair{1, signature}));
    EXPECT_EQ(run(reconcile), (std::pair{1, signature}));
}

TEST_F(XFAFormFields, ThePageKnowsOfCheckBoxesThatShineThrough)
{
    // The items are the values for on, off and neutral, in this order, so typing "2" gives the
    // neutral state, the one that is drawn translucent.
    FormInDocument<ReconDriver> form(field(0, "box", "<checkButton allowNeutral='1'/>",
        "<items><text>1</text><text>0</text><text>2</text></items>"));
    form.driver = std::make_unique<ReconDriver>(
        form.options, form.xfa.get(), form.messenger, XFATemplateResolver());
    const auto hasGroup = [&](const char* state) {
        form.type("box", state);
        form.layout->runLayout(false);
        form.driver->runPass(*form.layout, ReconDriver::Pass::reconcile);
        const PDPage page = PDModel.acquirePage(form.document, 0);
        const CosObj dictionary = PDModel.getPageCosObj(page);
        PDModel.releasePage(page);
        const CosObj resources = Cos.getDictEntry(dictionary, "Resources"_atom);
        const bool has = Cos.dictHasKey(dictionary, "Group"_atom);
        const CosObj states
            = IsDict(resources) ? Cos.getDictEntry(resources, "ExtGState"_atom) : resources;
        // The transparency group of the page and the graphics state must come and go together,
        // whichever state the box is in.
        EXPECT_EQ(has, IsDict(states) && Cos.dictHasKey(states, "GS"_atom));
        return has;
    };
    EXPECT_FALSE(hasGroup("0"));
    EXPECT_TRUE(hasGroup("2"));
    // Runs after the neutral state, and so shows that the group is taken away again.
    EXPECT_FALSE(hasGroup("1"));
}

TEST_F(XFAFormFields, MediaPlayInAnnotationsOfTheirOwn)
{
    FormInDocument<ReconDriver> form(field(0, "film",
        std::string("<exObject classId='") + xfaSWFPlayerClassId
            + "'><float name='speed'>0.5</float><extras><extras name='assets'>"
              "<exData name='b.mp4' contentType='video/mp4'>aGk=</exData>"
              "<exData name='a.mp4' contentType='video/mp4'>aG8=</exData></extras></extras>"
              "</exObject>"));
    form.driver = std::make_unique<ReconDriver>(
        form.options, form.xfa.get(), form.messenger, XFATemplateResolver());
    const auto annotations = [&] {
        using Node = XFALiveLayoutNodeImpl;
        // The node is marked by hand, so that the pass draws the film again even if nothing about
        // it has changed.
        Node::of(*form.layout->getFirstLayoutNode(form.at("film")))
            .setRenderDamage(Node::LocalRenderDamage);
        form.driver->runPass(*form.layout, ReconDriver::Pass::reconcile);
        form.layout->clearDirty();
        std::vector<CosObj> all;
        const PDPage page = PDModel.acquirePage(form.document, 0);
        for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i)
            all.push_back(PDModel.getAnnotCosObj(PDModel.getPageAnnot(page, i)));
        PDModel.releasePage(page);
        return all;
    };
    const std::vector<CosObj> first = annotations();
    ASSERT_EQ(first.size(), 1U);
    // Drawn again with the same data, the film keeps its annotation object, which would otherwise
    // be a new one for each pass.
    EXPECT_EQ(annotations(), first) << "it is the same film";
    form.save(bench.folder / "form.pdf");
    // The file is unpacked and stripped of blanks and line breaks, so a number stands right behind
    // its key. The template names b.mp4 first, but the list in the file has to begin with a.mp4,
    // because names are sorted there.
    const std::string file = bench.run("qpdf --qdf form.pdf - | tr -d ' \\n'").output;
    for (const char* part : {"/Subtype/RichMedia/", "[(a.mp4)", "/Speed0.5", "/Subtype/Video"})
        EXPECT_THAT(file, HasSubstr(part));

    // Renames the first asset, from b.mp4 to c.mp4. Other data means another film, so the old
    // annotation must go and a new one take its place, not stand beside it.
    form.at("film.ui.exObject.#extras.assets[0]")
        .getFirstChild()
        ->setText("c.mp4"_xq, XFATag::name);
    const std::vector<CosObj> second = annotations();
    EXPECT_EQ(second.size(), 1U);
    EXPECT_NE(second, first);
}
