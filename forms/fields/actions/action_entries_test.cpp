/*
 * Runs the form action helpers against a shown form: dictionaries are read, written back and
 * compared as text, a field list is turned into names, and the import action's editor is driven by
 * a scripted file chooser. The expected strings fix the exact order and notation of the entries.
 */
#include "forms/fields/actions/action_entries.h"

#include "forms/document/scripts/testing.h"
#include "pellumo/cos/testing.h"
#include "pellumo/testing/workbench.h"

using ActionEntries = FormScriptTest;

TEST_F(ActionEntries, SubmitActionsAreWrittenBackAsTheDialogKnowsThem)
{
    showForm({textField("g.a")});
    // Each row has the entries between the brackets, the flags that reading must report and the
    // whole dictionary after writing. The two can differ: flags 13 are read as 13 but come back as
    // 4, and an empty dictionary reads as 1 yet stays empty.
    for (auto [given, read, written] :
        std::initializer_list<std::tuple<const char*, int, const char*>>{
            {"", 1, "<<>>"},
            {"/Flags 13 /F (http://x)", 13, "<</Flags 4/F <</FS /URL/F (http://x)>>>>"},
            {"/Fields [(b)]", 0, "<</Fields [(b)]>>"},
            {"/Fields [(b)] /Flags 65535", 65535, "<</Fields [(b)]/Flags 999>>"},
        }) {
        const CosObj dictionary = parse(std::string{"<<"} + given + ">>");
        const PDAction action = PDModel.actionFromCosObj(dictionary);
        const SubmitFormEntries entries = ReadSubmitFormAction(action);
        EXPECT_EQ(entries.flags, read) << given;
        WriteSubmitFormAction(action, entries);
        EXPECT_EQ(
            pellumo::cos::text(Cos.copyObject(dictionary, PDModel.getCosDoc(document), false)),
            written);
    }
}

TEST_F(ActionEntries, ACopiedListHasNamesAndLeavesTheOriginal)
{
    showForm({textField("g.a")});
    const CosObj fields = parse("[(b)]");
    // Puts the field's own dictionary beside the string, so that the conversion meets both kinds
    // of item.
    Cos.insertArrayItem(fields, 1, find("g.a")->getDict());
    EXPECT_EQ(pellumo::cos::text(ConvertFieldListToNames(document, fields, true)), "[(b) (g.a)]");
    EXPECT_TRUE(IsDict(Cos.getArrayItem(fields, 1)));
}

TEST_F(ActionEntries, ImportActionsTakeAnFDFFileAndNoOther)
{
    const pellumo::Workbench bench;
    bench.write("data.fdf", "%FDF-1.2\n");
    std::filesystem::copy("resources/sample.pdf", bench.folder / "form.pdf");
    view = open(bench.folder / "form.pdf");
    document = PeluView.getPDFDocument(view);
    int asked = 0;
    pellumo::ui::person().chooseFiles = [&](const auto&) {
        // The first question is answered with the PDF and later ones with the FDF file, as asked++
        // gives 0 first; the editor has to alert once and ask again.
        return std::vector<std::string>{bench.folder / (asked++ ? "data.fdf" : "form.pdf")};
    };
    PDAction actions[]
        = {PDModel.actionFromCosObj(parse("<<>>")), PDModel.actionFromCosObj(parse("<<>>"))};
    const ViewActionProcs* procs
        = PeluView.getActionHandlerProcs(PeluView.getActionHandlerByType("ImportData"_atom));
    EXPECT_TRUE(procs->editProperties(nullptr, view, actions, 2));
    EXPECT_EQ(alerts.size(), 1);
    for (const PDAction action : actions)
        EXPECT_EQ(ReadSubmitFormAction(action).url, "data.fdf");
}
