/*
 * Runs short scripts against forms made for each test and compares the text of the result, or the
 * number of the error, with what is expected. The tests cover fields, calculation, tab order,
 * paths, submissions, permissions and the replacing of files. In the numbers, 0 is outOfRange, 5
 * refusedArgument, 7 cannotSet, 11 notAllowed and 14 the usual failure. The pairs of one list run
 * in order on the same document, so a later one builds on what earlier ones left behind.
 */
#include "forms/document/scripts/objects/doc/submit_method.h"

#include "forms/document/scripts/objects/field/field_object.h"
#include "forms/document/scripts/objects/testing.h"
#include "forms/host/files/file.h"
#include "pellumo/api/xfa.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/testing/workbench.h"

namespace {

using DocMembers = ScriptObjectsTest;

TEST_F(DocMembers, FieldsAreCountedAddedAndRemoved)
{
    // The action of "self" tries to remove its own field while its event runs, and keeps the
    // number of the error for a later line to read.
    showScriptedForm({textField("g.a"), textField("g.b"),
        textField("self",
            actions({{"V", "try { removeField('self') } catch (e) { refusal = e.number }"}}))});
    // The counts follow from one another: three fields at first, four with 'Ω', and two once 'g'
    // has taken "g.a" and "g.b" with it. None of the refused additions may change the four: a type
    // in capitals, names already taken by a parent or a field, three coordinates instead of four,
    // and a page that doesn't exist. Removing an unknown or blank name is no error.
    expect({
        {"[numFields, getNthFieldName(1), getNthFieldName(3)]", "3,g.b,"},
        {"getNthFieldName(-1)", "error 5"},
        {"[getField('none'), getField('.')].map(f => f === null)", "true,true"},
        {"addNewField('Ω', 'combobox', 0, [10, 30, 90, 10]).type + getField('Ω').rect",
            "combobox10,30,90,10"},
        {"[add('x', 'TEXT'), add('g', 'text'), add('Ω', 'text'), addField('x', 'text', 0, [1, 2, "
         "3]), "
         "addField('x', 'text', 5, [1, 2, 3, 4])].every(f => f === null) && numFields",
            "4"},
        {"getField('self').value = 1; refusal", "11"},
        {"removeField('none'); removeField(' '); removeField('g'); numFields", "2"},
    });
    // Private data under this key is enough for removeField to refuse. Its value doesn't matter as
    // long as it isn't null, so the test itself serves.
    ESHFT.setPrivateData(
        GetFieldObject(ESHFT.getObjectContext(ESHFT.getDocObject(document)), find("self")),
        "ESLocked", this);
    expect({{"removeField('self')", "error 11"}, {"removeField('Ω'); numFields", "1"}});
}

TEST_F(DocMembers, CalculationCanWait)
{
    showScriptedForm(
        {textField("a"), textField("b", actions({{"C", "event.value = getField('a').value"}}))});
    // While the document's calculate is false even calculateNow leaves b empty; once it is true,
    // the same call brings b to 1. With app.calculate off, a becomes 2 but b stays at 1, and
    // switching it on again doesn't catch up. The doubled delay assignments check that repeating a
    // value is harmless.
    expect({
        {"var a = getField('a'), b = getField('b'); [calculate, delay, app.calculate]",
            "true,false,true"},
        {"calculate = false; a.value = 1; calculateNow(); b.value", ""},
        {"calculate = true; calculateNow(); b.value", "1"},
        {"app.calculate = ''; a.value = 2; app.calculate = 1; b.value", "1"},
        {"delay = true; delay = true; delay = false; delay = false; delay", "false"},
        {"dirty = false; var before = dirty; a.value = 3; [before, dirty]", "false,true"},
    });
}

TEST_F(DocMembers, PagesGetATabOrderAndThePanelIsMissing)
{
    showScriptedForm();
    // Order words are case-sensitive and pages count from 0, so 'ROWS' and page 1 of this form are
    // both out of range. There is no fields panel here: reading from it fails with 14, a word it
    // would know gives 7, and an unknown tab order is refused with 5 before the panel is asked.
    // The emoji lies above 0xFFFF and the last call has an empty font name.
    expect({
        {"setPageTabOrder(0, 'ROWS')", "error 0"},
        {"setPageTabOrder(1, 'rows')", "error 0"},
        {"setPageTabOrder(0, 'columns'); [canAccessFieldTree, isSivornForm, formEditMode]",
            "false,false,false"},
        {"[dynamicXFAForm, XFAForeground, directXFARender]", "false,false,false"},
        {"sortFieldsBy", "error 14"},
        {"sortFieldsBy = 'size'", "error 14"},
        {"sortFieldsBy = 'tab'", "error 7"},
        {"tabOrder = 'any'", "error 5"},
        {"tabOrder = 'unspecified'", "error 7"},
        {"sortFieldNames", "error 14"},
        {"getVariations(0, 'Helvetica', '😀')", "error 5"},
        {"getVariations(65, '')", "error 5"},
    });
    // The method's own answer shows nothing, so the page itself is read: 'columns' must have
    // become the name C under Tabs. The page acquired for this has to be released again.
    const PDPage page = PDModel.acquirePage(document, 0);
    EXPECT_EQ(
        Cos.getNameAtom(Cos.getDictEntry(PDModel.getPageCosObj(page), "Tabs"_atom)), "C"_atom);
    PDModel.releasePage(page);
}

TEST_F(DocMembers, ADocumentReachesNoFileByItself)
{
    showScriptedForm({textField("a")});
    // Run as the document's own scripts, where naming a path is refused whatever its extension.
    expect(
        {
            {"exportAsFDF({cPath: '/tmp/a.fdf'})", "error 11"},
            {"exportAsXFDF(false, true, null, '/tmp/a.xfdf')", "error 11"},
            {"exportAsText(true, null, '/tmp/a.txt')", "error 11"},
            {"exportXFAData('/tmp/a.xdp')", "error 11"},
            {"importXFAData('/tmp/a.xml')", "error 11"},
            {"importTextData('/tmp/a.txt', 0)", "error 11"},
            {"app.exportFiles('/tmp/a.csv', [])", "error 11"},
        },
        "Doc");
    // Here a path may be named, but it still has to suit the format: '.sh' is refused for FDF, and
    // '.xdp' when bXDP is false and XML is written. An unknown file system is the usual failure,
    // not a lack of permission.
    expect({
        {"exportAsFDF({cPath: '/tmp/a.sh'})", "error 11"},
        {"exportXFAData('/tmp/a.xdp', false)", "error 11"},
        {"exportAsText(true, null, '/tmp/a.txt', 'NoSuchSystem')", "error 14"},
        {"exportAsFDF({aFields: new Array(4e9)})", "error 14"},
        {"app.exportFiles('', [])", "error 5"},
        {"app.exportFiles('/no/such/a.csv', [])", "error 14"},
    });
    button = 2; // the person refuses
    expect({{"importAnFDF('/tmp/a.fdf')", "error 11"},
               {"submitForm('https://example.org/')", "error 11"}},
        "Doc");
    // One question for each of the two calls, so neither was refused without asking.
    EXPECT_EQ(alerts.size(), 2u);
}

TEST_F(DocMembers, ASubmissionIsCheckedBeforeItLeaves)
{
    showScriptedForm({textField("a")});
    expect({
        {"submitForm('')", "error 5"},
        {"submitForm({cURL: 'https://example.org/', cPassword: ''})", "error 5"},
        {"submitForm({cURL: 'https://example.org/', cPermID: '00ff'})", "error 11"},
        {"submitForm('javascript:1')", "error 11"},
    });
    // The array element closes the document while it is being turned into text, in the middle of
    // the call. The method must notice this and end with error 13 rather than go on with a
    // document that is gone.
    makeUnseenForm();
    expect({{"submitForm('https://example.org/', true, true, [{toString: () => closeNow()}])",
        "error 13"}});
}

TEST(SubmitChoices, NameOneFormat)
{
    // Choices that don't go with the format leave no bit. The first two rows differ only in asFDF:
    // with it byGet is dropped and 0x40 remains, without it appendSaves is dropped and 0xC
    // remains. Format names are matched as written, so "html" gives 0 where "HTML" counts. In the
    // sixth row asPDF wins over the named format.
    for (const auto& [choices, flags] :
        std::initializer_list<std::pair<SubmitChoices, std::uint32_t>>{
            {{.byGet = true, .appendSaves = true}, 0x40},
            {{.asFDF = false, .byGet = true, .appendSaves = true}, 0xC},
            {{.format = "HTML", .emptyFields = true}, 0x6},
            {{.format = "html"}, 0},
            {{.format = "XDP", .asFDF = false, .byGet = true}, 0x1000},
            {{.format = "XFDF", .asPDF = true}, 0x100},
            {{.asXFDF = true, .appendSaves = true, .annotations = true}, 0xA0},
            {{.format = "URLENCODED", .canonical = true, .annotationNames = true}, 0x24200},
        })
        EXPECT_EQ(choices.flags(), flags);
}

TEST_F(DocMembers, ScriptsKeepToTheSecurityOfTheDocument)
{
    showScriptedForm({textField("a")});
    run("var a = getField('a'), box = add('c', 'checkbox'), list = add('l', 'listbox'), "
        "template = createTemplate('T')");
    // Installed only after the fields and the template exist, since creating them needs the very
    // permission that is refused from here on.
    const pellumo::Replaced refusesAll{PDModel.checkDocPermission,
        [](PDDoc, std::int32_t, std::int32_t, void*) -> std::int32_t { return -1; }};
    for (const char* script : {"a.value = 1", "a.readonly = true", "a.textSize = 9",
             "a.setAction('Format', '')", "box.checkThisBox(0)", "list.currentValueIndices = 0",
             "list.setItems([1])", "add('b', 'text')", "removeField('a')", "exportAsFDF()",
             "exportXFAData()", "importAnFDF()", "importTextData()", "template.spawn()",
             "template.hidden = true", "createTemplate('U')", "removeTemplate('T')"})
        expect({{script, "error 11"}});
    // resetForm reports the refusal as 14 instead of 11, and reading calculate needs no permission
    // at all.
    expect({{"resetForm()", "error 14"}, {"resetForm('a')", "error 14"}, {"calculate", "true"}});
    expect({{"a.textSize = 9", "error 11"}, {"a.value = 1", "error 11"}}, "Doc");
    // Where people may fill it in, the form's own scripts may change its look.
    const pellumo::Replaced letsFillIn{PDModel.checkDocPermission,
        [](PDDoc, std::int32_t, std::int32_t operation, void*) -> std::int32_t {
            return operation == fillInOperation ? 0 : -1;
        }};
    // The same assignment gives different results here: it is refused in the default context and
    // carried out for a script of the document.
    expect({{"a.textSize = 9", "error 11"}});
    expect({{"a.textSize = 9; a.textSize", "9"}}, "Doc");
}

TEST_F(DocMembers, AnExportReplacesItsFileWholeOrNotAtAll)
{
    // Static because the replacement is a plain function pointer, whose lambda can't capture a
    // local variable.
    static std::string asked;
    const pellumo::Replaced exporter{XFA.exportFormDataEx,
        [](FileSystem fileSystem, Path path, PDDoc, std::int32_t format, const char* const* packets,
            const char*) {
            asked += std::to_string(format);
            for (; packets && *packets; ++packets)
                asked += std::string{" "} + *packets;
            asked += "|";
            CAS::File file;
            file.open({path, fileSystem}, fileOpenWrite | fileOpenCreate);
            file.write("new", 3);
            // Format 2 fails after the file has already been written, which is the case that would
            // ruin the old file if the export went straight to it.
            return format == 1;
        }};
    const pellumo::Workbench bench;
    for (const char* name : {"a.xdp", "a.xml", "a.csv"})
        bench.write(name, "old");
    showScriptedForm();
    run("var a = '" + bench.folder.string() + "/a'");
    expect({
        {"exportXFAData(a + '.xdp'); exportXFAData(a + '.xdp', true, ['form']); 1", "1"},
        {"exportXFAData(a + '.xml', false)", "error 14"},
        {"app.exportFiles(a + '.csv', [a + '.xml', a + '.csv'])", "error 5"},
    });
    // Without an array the default packets are asked for, with one just its names, and for plain
    // XML none.
    EXPECT_EQ(asked, "1 datasets xfdf|1 form|2|");
    EXPECT_EQ(bench.read("a.xdp"), "new");
    for (const char* name : {"a.xml", "a.csv"})
        EXPECT_EQ(bench.read(name), "old") << name;
    // Still three files, so neither the successful nor the failed export has left a draft behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator{bench.folder}, {}), 3);
}

}
