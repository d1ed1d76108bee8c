/*
 * Tests the export of several forms from both ends: the writer for open documents is called
 * directly, and the dialog is worked as a person would, up to the file on disk. Both tests use the
 * fixture's temporary file, which is written, read back and compared as a whole text.
 */
#include "forms/document/formdata/spreadsheet/export_writers.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/scripts/testing.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/ui/desktop.h"
#include "pellumo/ui/hands.h"

#include <fstream>

using namespace pellumo::ui;

namespace {

CAS::Text textOf(const char* text)
{
    return CAS::Text::fromBytes(text);
}

// The base class sets up first and goes last, as the temporary file belongs to the time in
// between.
class ManyForms : public FormScriptTest {
protected:
    void SetUp() override
    {
        FormScriptTest::SetUp();
        ASSERT_TRUE(output.makeTempFile(false));
    }
    void TearDown() override
    {
        output.removeFile();
        FormScriptTest::TearDown();
    }

    std::string written() const
    {
        std::ifstream file{output.toPathString()};
        return {std::istreambuf_iterator<char>{file}, {}};
    }

    CAS::Path output;
};

TEST_F(ManyForms, OpenDocumentsAreWrittenUnderTheCallersTitles)
{
    showForm({textField("a", "/V(x\"y)"), textField("p[0].b", "/V(2)")});
    OrderedTextSet columns;
    ExportRowTable rows{{"2", {}}, {"3 has no title", {}}};
    CollectedNumbers numbers;
    CollectDocumentDataRow(
        PeluView.getPDFDocument(view), "1", columns, rows, ColumnNames::ofForm, numbers);
    // The empty name gets no column. Behind _%%_ stands a heading of the caller's, so the next one
    // repeats the cells of a under "A". Both x keep their whole names, since their last parts
    // alone would be the same.
    columns.add(textOf(""));
    columns.add(textOf("a_%%_\"A\""));
    columns.add(textOf("row[0].x"));
    columns.add(textOf("row[1].x"));

    CAS::File file;
    file.open(output, fileOpenWrite | fileOpenCreate);
    WriteCSVWithRowTitles(file, {textOf("Eve;=1"), textOf("Ann")}, columns.texts(), rows);
    file.close();
    EXPECT_EQ(written(),
        ",\"a\",\"b\",\"\"\"A\"\"\",\"row[0].x\",\"row[1].x\"\r"
        "\"Eve;=1\",\"x\"\"y\",\"2\",\"x\"\"y\",,\rAnn,,,,,\r");

    // Open for reading only, so the export must fail, and the error must reach the caller.
    file.open(output, fileOpenRead);
    EXPECT_NE(tryHost([&] { ExportFormDataFiles(file, output, {output}, nullptr, false); }), 0);
}

TEST_F(ManyForms, TheListKeepsEachFileOnceAndRemembersTheLastExport)
{
    showForm({textField("a", "")});
    std::vector<std::string> chosen, offered;
    person().chooseFiles = [&](const FileDialog& dialog) {
        offered = dialog.extensions;
        return dialog.toSave ? std::vector{output.toPathString()} : chosen;
    };
    const auto add = [&](std::vector<std::string> files) {
        chosen = std::move(files);
        clickItem("btn1");
    };
    const auto exportAfter = [&](const std::function<void()>& gather) {
        int step = 0;
        // Called once for the list of files and again for the dialog that tells of the finished
        // export.
        person().workInDialog = [&] {
            if (step++ == 0) {
                gather();
                clickItem("OK");
            } else {
                clickItem("View File");
                clickItem("Close");
            }
            return false;
        };
        chooseCommand("PeluForm:Advanced_CreateSpreadsheet");
        return written();
    };

    // Of the four files, c and d are chosen and taken out again; the second c adds nothing.
    // Neither of the two that stay has data here, and so their rows have titles alone.
    EXPECT_EQ(exportAfter([&] {
        EXPECT_ANY_THROW(clickItem("OK"));
        EXPECT_ANY_THROW(setItem(" cb1", "on"));
        add({"/no/b.xml", "/no/a.pdf", "/no/c.fdf", "/no/d.fdf"});
        add({"/no/c.fdf"});
        setItem("lb01", "/no/c.fdf");
        setItem("lb01:/no/d.fdf", "on");
        clickItem("btn2");
    }),
        ",\r/no/a.pdf\r/no/b.xml\r");
    EXPECT_EQ(offered, (std::vector<std::string>{"csv", "xml"}));
    EXPECT_EQ(fileHandedToDesktop, output.toPathString());

    EXPECT_EQ(exportAfter([&] {
        add({"/no/a.pdf"});
        setItem(" cb1", "on");
        setItem(" cb1", "off");
        EXPECT_ANY_THROW(clickItem("OK"));
        add({"/no/e.fdf"});
    }),
        ",\r/no/e.fdf\r");
    EXPECT_EQ(offered, std::vector<std::string>{"csv"});
}

}
