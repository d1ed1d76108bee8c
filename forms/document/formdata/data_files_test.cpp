/*
 * Tests the way of form data through files: telling kinds by their bytes, proposing names, the
 * save dialog, reading tab text, scripts that export and import, and opening data together with
 * its form. The fixture answers the file dialogs in place of a person and keeps the view and
 * document of the last file that opened. Within a test, later steps often build on files, views
 * and answers left by earlier ones.
 */
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/datafiles/data_files.h"
#include "forms/document/formdata/data_commands.h"
#include "forms/document/formdata/import/import_budget.h"
#include "forms/document/formdata/tab_text.h"
#include "forms/document/formdata/testing.h"
#include "forms/util/files/file_writing.h"
#include "pellumo/api/errors.h"
#include "pellumo/view/opening.h"

#include <gmock/gmock.h>

namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

class DataFiles : public FormDataTest {
protected:
    // Replaces the fixture's view and document only when something opened, so after a failure the
    // former ones are still there to compare with.
    ViewDoc openFile(const CAS::Path& path)
    {
        const ViewDoc opened = pellumo::view::openFile(path.handle(), path.fileSystem());
        if (opened)
            view = show(document = PeluView.getPDFDocument(opened));
        return opened;
    }
    void copySample(const std::string& name)
    {
        std::filesystem::copy_file("resources/sample.pdf", bench.folder / name);
    }
    // Every file dialog from here on gets this one file as its answer, until the next call. The
    // name is captured by value because the handler outlives the call. The file need not exist, as
    // when it is the target of an export.
    void choose(const std::string& name)
    {
        pellumo::ui::person().chooseFiles = [this, name](const pellumo::ui::FileDialog& dialog) {
            shownDialog = dialog;
            return std::vector<std::string>{bench.folder / name};
        };
    }

    // Appended to the other FDF entries; a form that was really filled then has "Ann" in its field
    // "name".
    const std::string ann = "/Fields [<</T (name) /V (Ann)>>]";
    pellumo::ui::FileDialog shownDialog;
};

TEST(DataKinds, AreToldByTheFirstBytes)
{
    // The s suffix matters where bytes contain zeros, since a plain literal would end at the first
    // one. Root names must match whole: "<xfdfs>" is just XML. UTF-16 without a mark is known with
    // the low byte first, but not with the high byte first.
    for (const auto& [bytes, kind] :
        std::vector<std::pair<std::string, DataFormat>>{{"junk %FDF-1.2", formatFDF},
            {"% %FDF-1.2", formatUnknown}, {"%PDF-1.7", formatPDF}, {"PK\3\4", formatPackage},
            {"<?xml ?><xfdf >", formatXFDF}, {"<xfdf xmlns=''>", formatXFDF},
            {"<xfdfs>", formatXML}, {"\xEF\xBB\xBF\n<xdp:xdp>", formatXDP},
            {"a <b>", formatUnknown}, {"<HTML>", formatUnknown}, {"<!DOCTYPE html>", formatUnknown},
            {"<?xml ?><xfdf ><xdp:x", formatXDP}, {"<?xml ?><?xfa ?>", formatXDP},
            {"<?xml ?><a/>\0<xfdf "s, formatXML}, {"<!-- --><?xml ?>", formatUnknown},
            {"\xFE\xFF\0<\0?\0x\0m\0l\0 "s, formatXML},
            {"\xFF\xFE<\0?\0x\0m\0l\0 \0<\0x\0d\0p\0:\0"s, formatXDP},
            {"<\0?\0x\0m\0l\0 \0<\0x\0d\0p\0:\0"s, formatXDP},
            {"\0<\0?\0x\0m\0l\0 "s, formatUnknown}, {"", formatUnknown}})
        EXPECT_EQ(SniffDataKind(bytes), kind) << bytes;
}

TEST_F(DataFiles, AreNamedAfterTheirDocument)
{
    // With several formats the name here takes the extension of FDF, and with none it gets "tmp".
    // The 300 letters are cut to 250 before the extension, which takes the "_data" away as well.
    for (const auto& [name, formats, expected] :
        std::vector<std::tuple<std::string, std::uint32_t, std::string>>{
            {"Order Form.pdf", formatFDF | formatXFDF, "Order Form_data.fdf"},
            {"a.b.pdf", formatPDF, "a.b.pdf"}, {"plain", 0, "plain_data.tmp"},
            {std::string(300, 'x'), formatXFDF, std::string(250, 'x') + ".xfdf"}}) {
        CAS::Text text = CAS::Text::fromBytes(name.c_str());
        SetDataFileNameAndExtension(text, formats, nullptr, true);
        EXPECT_EQ(text.utf8(), expected);
    }
    copySample("Order.pdf");
    openFile(pathOf("Order.pdf"));
    std::filesystem::path attachment;
    {
        // The scope holds the last share of the scratch file. When it ends, the file's folder must
        // be gone too, so only the path is kept for the checks below.
        const DataFile file = ShareScratchFile(MakeDocNamedTempPath(document, formatFDF, true));
        WriteWholeFile(*file, "x");
        attachment = file->getNameAsText(CAS::PathName::posix).utf8();
    }
    EXPECT_EQ(attachment.filename(), "Order_data.fdf");
    EXPECT_FALSE(std::filesystem::exists(attachment.parent_path()));
}

TEST_F(DataFiles, DialogsOfferTypesAndTellWhichWasChosen)
{
    copySample("Order.pdf");
    openFile(pathOf("Order.pdf"));
    writeFDF("", {}, "data.bin");
    const std::uint32_t plain = formatFDF | formatXFDF | formatTabText | formatXML;
    // "data.bin" holds FDF under a name that tells nothing: it comes back as FDF where that is on
    // offer, and as unknown between XDP and XML. "a.XFDF" was never written, so its extension has
    // to be enough, in capitals too.
    for (const auto& [offered, file, chosen, proposal] :
        std::vector<std::tuple<std::uint32_t, std::string, DataFormat, std::string>>{
            {formatXDP | formatXML, "data.bin", formatUnknown, "Order_data.xdp"},
            {plain, "a.XFDF", formatXFDF, "Order.fdf"},
            {plain, "data.bin", formatFDF, "Order.fdf"}}) {
        choose(file);
        std::uint32_t formats = offered;
        EXPECT_TRUE(SaveFormDataDialog(view, formats).hasPath());
        EXPECT_EQ(formats, chosen) << file;
        EXPECT_EQ(shownDialog.name, proposal);
    }
    EXPECT_THAT(shownDialog.extensions, ElementsAre("fdf", "xfdf", "xml", "txt"));
}

TEST_F(DataFiles, TabTextIsReadCellByCell)
{
    // In the expected text each cell ends with "|" and each row with "/". Thus "1||/" is a row of
    // "1" and an empty cell, and "a\r\rb\n" gives three rows, the middle one with a single empty
    // cell. A line break inside quotes comes back as "\r", and a quote that is never closed stays
    // an ordinary character.
    for (const auto& [bytes, cells] :
        Cases{{"a\tb\r\n1\t\n\r\t2", "a|b|/1||/|2|/"}, {"a\r\rb\n", "a|/|/b|/"},
            {"\"a\"\"b\"c\tx\"\"y", "a\"bc|x\"\"y|/"},
            {"\"1\r\n2\t3\"\t\"open", "1\r2\t3|\"open|/"},
            {"a\t\"\nb\t\"\n\"open\tc\n", "a|\"|/b|\"|/\"open|c|/"},
            {"a\tb\n1\t\"open\n5\"\t2\n3\t\"c\nd\"", "a|b|/1|\"open|/5\"|2|/3|c\rd|/"},
            {"a\tb\tc\n\"open\t1\t2\n3\t4\t5\"\n", "a|b|c|/\"open|1|2|/3|4|5\"|/"},
            // Tabs and lines in quotes that leave no doubt make no rows.
            {"a\tb\tc\r\"1\t2\t3\r4\t5\"\t\"6\r7\"\t8\r", "a|b|c|/1\t2\t3\r4\t5|6\r7|8|/"},
            {"\"a\"\t\"\"\"\"\r\"1\"\t\"2\r\"\"3\"\"\"\t\"4\"\r", "a|\"|/1|2\r\"3\"|4|/"},
            {"\xEF\xBB\xBF"
             "Жé",
                "Жé|/"},
            // Semicolons and commas are between the cells of a table, and belong to all other
            // texts.
            {"a;b;c\r\n1,5;\"x;\"\"y\"\"\";\r\n\r\n", "a|b|c|/1,5|x;\"y\"||/|/"},
            {",a,b\n1,\"2,5\",3\n", "|a|b|/1|2,5|3|/"}, {"a;b\n1;2;3\n", "a;b|/1;2;3|/"},
            {"sep=;\r\na;b\r\n1,5;2,5\r\n", "a|b|/1,5|2,5|/"}, {"sep=\t\na\tb\n", "a|b|/"},
            {"a;b;c\n1;\t2\n3;4;\"5\t6\"\n", "a|b|c|/1|\t2||/3|4|5\t6|/"},
            {"a,b,c\n1,2\n", "a|b|c|/1|2||/"}, {"Hello,\nI will come.\n", "Hello,|/I will come.|/"},
            {"Graz, May\nDear Ann, hi\n", "Graz, May|/Dear Ann, hi|/"}, {"a\n1;2\n", "a|/1;2|/"},
            {"José\tЖ\n", "José|Ж|/"}, {"\xFF\xFE\x16\x04\t\0b\0"s, "Ж|b|/"},
            {"\xFE\xFF\x04\x16\0\t\0b"s, "Ж|b|/"}, {"M\xFCller \x96 \x80", "Müller – €|/"}}) {
        bench.write("a.txt", bytes);
        std::string read;
        // The rows are held in a variable of the loop, as a temporary taken apart in the range
        // itself could be gone before the first pass.
        for (const TabTextRows rows = *ReadTabTextFile(pathOf("a.txt")); const auto& row : rows) {
            for (const FormString& cell : row)
                read += utf8(cell) + '|';
            read += '/';
        }
        EXPECT_EQ(read, cells);
    }
    // This many tabs give no rows at all, without an error. The limit on bytes at the end of the
    // test raises errOutOfMemory instead.
    bench.write("a.txt", std::string(8'000'001, '\t'));
    EXPECT_FALSE(ReadTabTextFile(pathOf("a.txt")));
    // Tells whole files from those cut off. After a header of two cells, a last row "1" counts as
    // whole if a line break follows and as cut off if none does.
    for (const auto& [bytes, isWhole] :
        std::vector<std::pair<std::string, bool>>{{"a\tb\n1\t\"2,50\"", true},
            {"a\tb\n1\t\"2,5", false}, {"a\tb\n1\t\"", true}, {"a\tb\r1\t2", false},
            {"a\tb\n1", false}, {"a;b\n1", false}, {"a\tb\n1\n", true}, {"a\tb\t\n1\t2", true}}) {
        bench.write("a.txt", bytes);
        EXPECT_EQ(ReadTabTextFile(pathOf("a.txt")).has_value(), isWhole) << bytes;
    }
    bench.write("a.txt", "name\n" + std::string(maxFDFUnfoldedBytes + 1, 'x'));
    EXPECT_EQ(tryHost([&] { ReadTabTextFile(pathOf("a.txt")); }), errOutOfMemory);
}

TEST_F(DataFiles, TabTextLeavesASignatureAlone)
{
    showForm({textField("a"), widget("signed", "/FT /Sig /V <</Name (Ann)>>")});
    bench.write("a.txt", "signed\ta\nx\ty\n");
    ImportMisfits misfits;
    // The row has two cells but only one field is filled, so the count is 1 and the signature
    // keeps its dictionary.
    EXPECT_EQ(ImportTabTextRow(document, *ReadTabTextFile(pathOf("a.txt")), 1, misfits), 1u);
    EXPECT_EQ(describe(GetAllFields(document, true)->getTerminalField(1)->getEntry("V"_atom)),
        "</Name(Ann)>");
}

TEST_F(DataFiles, ScriptsExportAndImportEveryFormat)
{
    // Between them the values hold a tab, a comma, quotes, a line break and two choices at once,
    // all of which the text format has to keep apart.
    showScriptedForm({textField("a", "/V (x\\ty, \"z\")"), textField("b", "/Ff 4096 /V (1\\r2)"),
        widget("list", "/FT /Ch /Ff 2097152 /Opt [(\"A) (B)] /V [(\"A) (B)]"),
        widget("box", "/FT /Btn /V /Yes /AP <</N <</Yes <<>> >> >>"),
        textField("secret", "/Ff 8192 /V (s)"), textField("z")});
    run("var folder = '" + bench.folder.string()
        + "/'; function values() { return JSON.stringify("
          "['a', 'b', 'list', 'box', 'z'].map(n => getField(n).value)) }");
    expect({{"exportAsText({cPath: folder + 'a.txt'}); 1", "1"}});
    // Columns come in the order of the names, "box" before "list", and "secret" is left out. Cells
    // with tabs, quotes or breaks are quoted with inner quotes doubled, so the choices "A and B
    // become one cell, joined by "\r".
    EXPECT_EQ(bench.read("a.txt"),
        "a\tb\tbox\tlist\tz\r\"x\ty, \"\"z\"\"\"\t\"1\r2\"\tYes\t\"\"\"A\rB\"\t\r");

    // The first export had no mark in front. One character beyond ASCII is enough to bring the
    // UTF-8 mark.
    run("getField('z').value = 'José'; exportAsText({cPath: folder + 'a.txt'})");
    EXPECT_TRUE(bench.read("a.txt").starts_with("\xEF\xBB\xBF"
                                                "a\t"));
    EXPECT_THAT(bench.read("a.txt"), HasSubstr("\tJosé\r"));

    const std::string before = run("getField('z').value = 'Жあ'; values()");
    // The reset between export and import empties what was there, so values equal to the former
    // ones must have come from the file.
    for (const auto& [out, in] :
        Cases{{"exportAsText({cPath: folder + 'a.txt'})", "importTextData(folder + 'a.txt', 0)"},
            {"exportAsFDF({cPath: folder + 'a.fdf'})", "importAnFDF(folder + 'a.fdf')"},
            {"exportAsFDF({cPath: folder + 'a.fdf', bFlags: true})",
                "importAnFDF(folder + 'a.fdf')"},
            {"exportAsXFDF({cPath: folder + 'a.xfdf'})", "importAnXFDF(folder + 'a.xfdf')"}})
        expect({{out + "; resetForm(); " + in + "; values()", before}});
    EXPECT_TRUE(bench.read("a.txt").starts_with("\xEF\xBB\xBF"));
    EXPECT_THAT(outcomeOf("importAnFDF(folder + 'a.txt')"), HasSubstr("error"));
}

TEST_F(DataFiles, OpeningDataOpensAndFillsItsForm)
{
    copySample("förm.pdf");
    // The form is named by a plain string, by /UF where /F names a file that is not there, by a
    // dictionary, and by an embedded file whose bytes are object 2. In a PDF string, \366 is the
    // octal escape for "ö".
    for (const auto& [entries, objects] :
        std::vector<std::pair<std::string, std::vector<std::string>>>{{"/F (förm.pdf)", {}},
            {"/F (other.pdf) /UF (f\\366rm.pdf)", {}}, {"/F <</F (förm.pdf)>>", {}},
            {"/F <</F (../inside.pdf) /EF <</F 2 0 R>> >>", {stream(bench.read("förm.pdf"))}}}) {
        ASSERT_TRUE(openFile(writeFDF(entries + ann, objects))) << entries;
        EXPECT_EQ(valueOf("name"), "Ann");
        pellumo::view::closeDoc(view);
    }
    EXPECT_THAT(alerts, ElementsAre());

    choose("förm.pdf");
    // The path leads nowhere, so an alert names the missing file and the dialog's answer supplies
    // the form.
    ASSERT_TRUE(openFile(writeFDF("/F (moved/gone.pdf)" + ann)));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\"gone.pdf\"")));

    choose("exported.fdf");
    ExportFormDataCommand(nullptr);
    std::filesystem::create_directory(bench.folder / "elsewhere");
    // Once moved, the data no longer lie where a path relative to them leads to the form. Opening
    // them must return the view that is already open, and the reset makes sure that "Ann" is read
    // anew.
    std::filesystem::rename(bench.folder / "exported.fdf", bench.folder / "elsewhere/exported.fdf");
    const ViewDoc byItsIdentifier = view;
    run("resetForm()");
    EXPECT_EQ(openFile(pathOf("elsewhere/exported.fdf")), byItsIdentifier);
    EXPECT_EQ(valueOf("name"), "Ann");
}

TEST_F(DataFiles, DataThatCannotBeOpenedGivesOneAlertAndClosesNoWork)
{
    copySample("form.pdf");
    copySample("second.pdf");
    bench.write("damaged.pdf", "%PDF-1.4");
    const ViewDoc work = openFile(pathOf("form.pdf"));
    button = 2;
    // Some of these fail over the form and some over the data. form.pdf is already open as the
    // work and must stay so; second.pdf is a form that was not open, and after its failure the
    // work must be the active view again.
    for (const std::string entries :
        {"/F (data.fdf)", "/F (damaged.pdf)", "/F (gone.pdf)", "/F (form.pdf) /Fields [5]",
            "/F (second.pdf) /Fields [5]", "/Pages [5]", "/F (http://a.test/form.pdf)"}) {
        alerts.clear();
        EXPECT_FALSE(openFile(writeFDF(entries))) << entries;
        EXPECT_EQ(alerts.size(), 1u) << entries;
        EXPECT_EQ(PeluView.getActiveViewDoc(), work) << entries;
    }
    alerts.clear();
    // The form may open here, but the script must not run: the alert speaks of scripts and the
    // console stays empty.
    openFile(writeFDF("/F (form.pdf) /JavaScript <</After (console.println(1))>>"));
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("scripts")));
    EXPECT_THAT(console, ElementsAre());
}

}
