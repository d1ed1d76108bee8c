/*
 * Checks that a form whose rows come, go and move leaves a correct PDF behind, by reading the
 * saved file with command-line PDF tools. A test builds a RecordedForm, changes it by script,
 * writes it again and compares texts, field names, places of annotations or object numbers. The
 * helpers read the form.pdf that was saved last, so they show the state of the last write and not
 * of the last script. One form lives through a whole test, and each step starts from what the step
 * before has left.
 */
#include "forms/document/xfa_output/formfields/drivers/layout_driver.h"

#include "forms/document/xfa_output/formfields/testing.h"
#include "pellumo/testing/workbench.h"

using namespace XFATesting;

namespace {

// Rows of a label and a field, below a title and above a last line.
const std::string list
    = "<subform name='s' layout='tb' w='180pt'><draw w='170pt' h='16pt'><value><text>Title</text>"
      "</value></draw><subform name='Row' layout='lr-tb' w='170pt'><occur min='0' max='-1'/>"
      "<border><edge/></border><draw name='label' w='60pt' h='20pt'><value><text>Row</text></value>"
      "</draw><field name='a' w='100pt' h='20pt'><ui><textEdit/></ui></field></subform>"
      "<draw w='170pt' h='16pt'><value><text>End</text></value></draw></subform>";

class LayoutDriverTest : public pellumo::PluginTest {
protected:
    struct RecordedForm : FormInDocument<AFLayoutDriver> {
        explicit RecordedForm(const std::string& content, const std::string& data = {})
            : FormInDocument(content, data)
        {
            // Without tags pdfinfo would have no structure text to print, and the comparison of
            // reading orders in write() would fail.
            options.isDynamic = true;
            options.isTagged = true;
        }
    };
    // The texts of its pages from top to bottom, and its fields, as other programs see them.
    std::string write(RecordedForm& form)
    {
        form.write();
        form.save(bench.folder / "form.pdf");
        // What qpdf prints goes to the error stream as well, so that one search finds a warning in
        // either of its outputs.
        EXPECT_EQ(bench.run("qpdf --check form.pdf >&2").errors.find("WARNING"), std::string::npos);
        // It is read in that order, too.
        EXPECT_EQ(bench
                      .run("pdfinfo -struct-text form.pdf | grep -v Page | grep -o '\"[A-Z].*\"' | "
                           "tr -d '\"'")
                      .output,
            bench.run("pdftotext -layout form.pdf - | grep -oE '[A-Z][a-z]+( [0-9])?'").output);
        // pdftotext ends a page with a form feed, which becomes "|", and runs of line breaks
        // shrink to one "/". Two pages thus read as "Title/.../|Row last/End/|". The full names of
        // the fields follow on a second line, in the order of the file and with a space after
        // each.
        return bench
            .run("pdftotext -layout form.pdf - | sed 's/  */ /; s/\\f/|/' | tr -s '\\n' /;"
                 "echo; qpdf --json --json-key=acroform form.pdf |"
                 "sed -n 's/.*\"fullname\": \"\\(.*\\)\".*/\\1/p' | tr '\\n' ' '")
            .output;
    }
    // The numbers of the objects that the fields are.
    std::string listObjects()
    {
        // Equal results before and after a change mean that the fields are still the same objects
        // and weren't made anew. It reads the saved file, so write() has to come first.
        return bench.run("qpdf --json --json-key=acroform form.pdf | grep '\"object\"'").output;
    }

    const pellumo::Workbench bench;
};

// The names of the field in the first rows, as write() gives them. The result for a smaller count
// is the beginning of that for a larger one, which lets a test cut rows off at the front.
std::string names(int count)
{
    std::string text;
    for (int i = 0; i < count; ++i)
        text += "form[0].s[0].Row[" + std::to_string(i) + "].a[0] ";
    return text;
}

}

TEST_F(LayoutDriverTest, RowsComeAndGo)
{
    RecordedForm form(list, "<s><Row><a>one</a></Row><Row><a>two</a></Row></s>");
    EXPECT_EQ(write(form), "Title/Row one/Row two/End/|\n" + names(2));
    const std::string before = listObjects();
    form.run("s.Row[1].a.rawValue = \"other\"");
    EXPECT_EQ(write(form), "Title/Row one/Row other/End/|\n" + names(2));
    // A new value changes what a field shows, not which object it is.
    EXPECT_EQ(listObjects(), before);

    // A field that comes back does so in its place among the others.
    form.run("s.Row[0].a.presence = \"hidden\"");
    // Cutting names(1) off names(2) leaves just the field of Row[1]. The hidden one is gone from
    // the list, but its row and label are still there.
    EXPECT_EQ(write(form), "Title/Row/Row other/End/|\n" + names(2).substr(names(1).size()));
    form.run("s.Row[0].a.presence = \"visible\"");
    EXPECT_EQ(write(form), "Title/Row one/Row other/End/|\n" + names(2));

    // The new row comes first, so that the field which was Row[0].a is called Row[1].a now, while
    // its text "one" stays with it.
    form.run("s._Row.insertInstance(0) s.Row[0].a.rawValue = \"new\"");
    EXPECT_EQ(write(form), "Title/Row new/Row one/Row other/End/|\n" + names(3));
    // Three rows and eleven more make 14. The title and 13 rows take 16 + 13 * 20 = 276pt of the
    // first page, and Row[13] goes to a second one.
    form.run("for i = 1 upto 11 do s._Row.addInstance(1) endfor s.Row[13].a.rawValue = \"last\"");
    EXPECT_EQ(write(form),
        "Title/Row new/Row one/Row other/Row/Row/Row/Row/Row/Row/Row/Row/Row/Row/|Row last/End/|\n"
            + names(14));
    // The second index counts after the first removal, so it takes one of the empty rows. The 12
    // that are left fit on one page again, the second page has to go, and the field with "last"
    // changes its name from Row[13] to Row[11].
    form.run("s._Row.removeInstance(0) s._Row.removeInstance(5)");
    EXPECT_EQ(write(form),
        "Title/Row one/Row other/Row/Row/Row/Row/Row/Row/Row/Row/Row/Row last/End/|\n" + names(12));
    form.run("s._Row.setInstances(1)");
    EXPECT_EQ(write(form), "Title/Row one/End/|\n" + names(1));
}

TEST_F(LayoutDriverTest, WhatMovesTakesItsFieldsAndLinksAlong)
{
    const std::string group
        = "<exclGroup name='g' layout='lr-tb' w='100pt'><field name='one' w='50pt' h='16pt'><ui>"
          "<checkButton/></ui><items><text>1</text></items></field><field name='two' w='50pt' "
          "h='16pt'><ui><checkButton/></ui><items><text>2</text></items></field></exclGroup>";
    RecordedForm form("<subform name='s' layout='position' w='180pt' h='200pt'>" + group
        + "<draw name='link' w='80pt' h='16pt' y='40pt'><value><exData contentType='text/html'>"
          "<body xmlns='http://www.w3.org/1999/xhtml'><p><a href='http://a.example/'>There</a></p>"
          "</body></exData></value></draw></subform>");
    // The corners of all annotations in the saved file, four numbers for each: left, bottom, right
    // and top, measured from the lower left of the page. Here they are two check boxes and then
    // the link.
    const auto places = [&] {
        return bench
            .run("qpdf --qdf --object-streams=disable form.pdf - | grep -a -A5 '/Rect' |"
                 "grep -aoE '[0-9.]+$' | tr '\\n' ' '")
            .output;
    };
    write(form);
    const std::string before = listObjects();
    EXPECT_EQ(places(), "10.0 280.0 20.0 290.0 60.0 280.0 70.0 290.0 10.0 240.00002 40.0 250.0 ");
    // The container moves down by 50pt, and everything inside goes along: 280 becomes 230 for the
    // boxes and 240.00002 becomes 190.00002 for the link.
    form.run("s.y = \"50pt\"");
    write(form);
    EXPECT_EQ(places(), "10.0 230.0 20.0 240.0 60.0 230.0 70.0 240.0 10.0 190.00002 40.0 200.0 ");
    // Only the group moves, by another 20pt from 230 to 210, and the link stays at 190.00002. The
    // new choice in the group mustn't change places or objects.
    form.run("s.g.y = \"20pt\" s.g = \"2\"");
    write(form);
    EXPECT_EQ(places(), "10.0 210.0 20.0 220.0 60.0 210.0 70.0 220.0 10.0 190.00002 40.0 200.0 ");
    EXPECT_EQ(listObjects(), before);
    // An invisible object keeps its space and a hidden one doesn't, but neither may leave text or
    // an annotation on the page.
    form.run("s.g.presence = \"invisible\" s.link.presence = \"hidden\"");
    EXPECT_EQ(write(form), "|\n");
    EXPECT_EQ(places(), "");
}

TEST_F(LayoutDriverTest, ChangesLeaveWhatWritingTheFormAfreshGives)
{
    const auto button = [](const std::string& name) {
        return "<field name='" + name + "' w='20pt' h='16pt'><ui><checkButton/></ui><items><text>"
            + name + "</text></items></field>";
    };
    RecordedForm form("<subform name='s' layout='tb' w='180pt'><draw name='title' w='99pt' "
                      "h='16pt'><value><text>Title</text></value></draw><subform name='Row' "
                      "layout='lr-tb' w='170pt'><occur max='-1'/><border><edge/></border><field "
                      "name='a' w='60pt' h='20pt'><ui><textEdit/></ui></field><exclGroup name='g' "
                      "layout='lr-tb' w='60pt'>"
        + button("x") + button("z")
        + "</exclGroup></subform><subform name='p' layout='position' w='170pt' h='50pt'><draw "
          "name='m' w='60pt' h='16pt'><value><text>Here</text></value></draw></subform></subform>");
    // Saves the given document in place of the form's own and swaps back afterwards. What it
    // returns covers the words with their boxes, a checksum of the page images, and each field's
    // name, value and page. The fields are sorted, so their order in the file may differ between
    // the two documents.
    const auto look = [&](PDDoc document) {
        std::swap(form.document, document);
        std::filesystem::remove(bench.folder / "form.pdf"); // which the other document has saved
        form.save(bench.folder / "form.pdf");
        std::swap(form.document, document);
        return bench
            .run("pdftotext -bbox form.pdf - | grep '<word'; pdftocairo -png -r 36 form.pdf page;"
                 "cat page*.png | md5sum; rm page*.png; qpdf --json --json-key=acroform form.pdf |"
                 "grep -E '\"(fullname|value|pageposfrom1)\"' | paste - - - | sort")
            .output;
    };
    form.write();
    // The changes add up: the rows go from 1 to 3, then 4, then 16, and at last back to 2.
    for (const char* change : {"s._Row.addInstance(1) s._Row.addInstance(1) s.Row[1].g = \"x\"",
             "s._Row.insertInstance(1) s.Row[2].g = \"z\"", "s.title.presence = \"hidden\"",
             "s._Row.moveInstance(0, 2) s.p.m.y = \"9pt\" s.Row[1].a.presence = \"invisible\"",
             "for i = 1 upto 12 do s._Row.insertInstance(1) endfor s.title.presence = \"visible\"",
             "s._Row.setInstances(2)"}) {
        form.run(change);
        form.write();
        const PDDoc other = pellumo::model::newScratchDoc();
        RenderOptions options = form.options;
        options.document = other;
        // Both drivers work on the same layout. Its pages are marked as new, so that the second
        // driver writes all of them and not just what the last change has touched.
        for (std::size_t i = 0; const XFALayoutNode page = form.layout->getPage(i); ++i)
            XFALiveLayoutNodeImpl::of(*page).markNewSubtree();
        AFLayoutDriver afresh(options, form.xfa.get(), form.messenger, {});
        afresh.openDocument();
        afresh.setPageRange(0, form.layout->getPageCount());
        afresh.render(*form.layout);
        EXPECT_EQ(look(form.document), look(other)) << change;
        afresh.closeDocument();
        pellumo::model::closeDoc(other);
    }
}
