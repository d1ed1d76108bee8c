/*
 * Tests how returned forms become rows of a data set, and the rules by which forms count as filled
 * in or locked and totals as equal. The fixture gives each test a folder of its own and collects
 * the text of every alert, so that a test can check what the person was told. The first test goes
 * the whole way from files on disk to rows and the count in the store; the others run tables of
 * small cases through one function each.
 */
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/testing.h"
#include "forms/util/pdf/embedded_files.h"

#include <fstream>

using namespace pellumo::ui;
namespace fs = std::filesystem;

namespace {

class DataSetTest : public WorkflowTest {
protected:
    DataSetTest()
    {
        // A string of its own, since mkdtemp writes the name of the new folder over the last six
        // letters.
        std::string name = fs::temp_directory_path() / "dataset-XXXXXX";
        folder_ = mkdtemp(name.data());
        // Messages are appended, so a test finds its words whether they came in one alert or in
        // several.
        person().answerAlert = [this](const Alert& alert) {
            told += alert.message + "\n";
            return AlertAnswer{.button = 2};
        };
    }
    ~DataSetTest() override { fs::remove_all(folder_); }

    CAS::Path pathOf(const std::string& name) { return ParseRecordPath(text(folder_ / name)); }

    // Writes an answer to "<id>.pdf" and closes it, so that only the path is left, as for a file
    // that was received. The identifier is also what cell() finds the row by.
    CAS::Path returned(const std::string& id, const std::vector<std::string>& fields)
    {
        const PDDoc form = newForm(fields);
        stateOf(form).setWorkflowText("submissionId", text(id));
        stateOf(form).setWorkflowText("respondent", text(id + "@x.org"));
        stateOf(form).setWorkflowInt("state", WorkflowState::returnedForm);
        CAS::Path path = pathOf(id + ".pdf");
        PDModel.saveDoc(form, 1, path.handle(), path.fileSystem());
        PDModel.closeDoc(form);
        return path;
    }

    // What stands in the row of that response.
    static std::string cell(PDDoc dataSet, const std::string& id, const char* column)
    {
        // The row is the file's own dictionary, and its values stand under "CI" by the names of
        // the columns. A column that is missing does not fail here but shows in the comparison.
        const CosObj file = PDModel.getEmbeddedFileCosObj(
            FindEmbeddedFile(dataSet, FormString::fromText(text(id).handle())));
        return CAS::Text::fromCosObject(
            Cos.getDictEntry(Cos.getDictEntry(file, "CI"_atom), Core.atomFromString(column)))
            .utf8();
    }

    std::string told;

private:
    fs::path folder_;
};

TEST_F(DataSetTest, EachReturnedFormIsARowAndComesInOnce)
{
    const PDDoc form = newForm({"/FT /Tx /T (a)", "/FT /Tx /T (Type)"});
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("workflowId", text("w"));
    store().createInitiatedWorkflow(settings);
    settings.putText("dataSetPath", MakeRecordPath(pathOf("set.pdf")));
    const PDDoc dataSet = BuildDataSetFile(stateOf(form), settings);
    // Everything below needs the file, so the test stops here without it.
    ASSERT_TRUE(dataSet);
    EXPECT_EQ(stateOf(dataSet).getWorkflowState(), WorkflowState::dataSet);

    std::ofstream{pathOf("junk.pdf").toPathString()} << "junk";
    const CAS::Path ann = returned("ann", {"/FT /Tx /T (a) /V (1,2)", "/FT /Tx /T (Type) /V (t)"});
    // Five paths make one row: "ann" comes in, the second "ann" is known already, "bob" has a
    // field that the form lacks, "junk.pdf" is no PDF, and "set.pdf" is the data set itself.
    AddReturnedFormsToDataSet(dataSet,
        {ann, pathOf("junk.pdf"), returned("bob", {"/FT /Tx /T (b)"}), ann, pathOf("set.pdf")});
    EXPECT_EQ(CountEmbeddedFiles(dataSet), 1);
    EXPECT_EQ(cell(dataSet, "ann", "a"), "1,2");
    // The form's own field "Type" has its column under a marked name, while "a" keeps its plain
    // one.
    EXPECT_EQ(cell(dataSet, "ann", "@@Type@@"), "t");
    // The answer gives only an address, which then stands for the name as well.
    EXPECT_EQ(cell(dataSet, "ann", "@@RespondentName@@"), "ann@x.org");
    for (const char* part :
        {"junk.pdf", "bob.pdf\" has other", "ann.pdf\" already", "set.pdf\" is a response"})
        EXPECT_THAT(told, testing::HasSubstr(part));
    // Files that were refused must not be counted in the workflow either.
    EXPECT_EQ(store().getWorkflowInfo(text("w"))->getNumResponses(), 1);
    PDModel.closeDoc(dataSet);
    PDModel.closeDoc(form);
}

TEST_F(DataSetTest, AFormIsFilledInOnceAValueIsNotItsOwn)
{
    // Only a value that differs from the default, in a field that can be changed, counts as filled
    // in. So "x" counts alone, but not with "x" as its default or in a read-only field. A button
    // that is off does not count, and a list with several choices is compared as a whole.
    for (const auto& [field, isFilled] :
        std::initializer_list<std::pair<const char*, bool>>{{"/FT /Tx /T (a)", false},
            {"/FT /Tx /T (a) /V (x)", true}, {"/FT /Tx /T (a) /V (x) /DV (x)", false},
            {"/FT /Tx /T (a) /V (x) /Ff 1", false}, {"/FT /Btn /T (a) /V /Off", false},
            {"/FT /Ch /Ff 2097152 /Opt [(x) (y)] /T (a) /V [(x) (y)] /DV [(x) (y)]", false}}) {
        const PDDoc form = newForm({field});
        EXPECT_EQ(HasFilledFields(form), isFilled) << field;
        PDModel.closeDoc(form);
    }
    // The first field is filled in and read-only each time, so the second decides: one field that
    // can still be changed, even an unsigned signature, leaves the answer unlocked.
    for (const auto& [field, isLocked] :
        std::initializer_list<std::pair<const char*, bool>>{{"/FT /Tx /T (b) /Ff 1", true},
            {"/FT /Tx /T (b)", false}, {"/FT /Sig /T (b)", false}}) {
        const PDDoc form = newForm({"/FT /Tx /T (a) /V (x) /Ff 1", field});
        EXPECT_EQ(IsLockedAnswer(form), isLocked) << field;
        PDModel.closeDoc(form);
    }
}

TEST_F(DataSetTest, TotalsAreTheSameForWhoReadsThem)
{
    // Numbers are compared by value, with a comma or a point, and an empty total equals zero, but
    // a word does not. In texts, composed and decomposed letters are the same, and so are kinds
    // and lengths of white space. Spaces still separate: "12 3" is not "1 23". A raised 2 must not
    // become a plain one, or ten squared would equal 102.
    for (const auto& [first, second, isSame] :
        std::initializer_list<std::tuple<const char*, const char*, bool>>{
            {"0.30000000000000004", "0.3", true}, {"", "0,00", true}, {"0.31", "0.3", false},
            {"", "7", false}, {"none", "0", false}, {"M\u00FCller", "Mu\u0308ller", true},
            {"Jane\u00A0Roe\r\n12 Kent Rd", "Jane Roe\n12  Kent Rd ", true},
            {"Ring 12 3", "Ring 1 23", false}, {"10\u00B2", "102", false}})
        EXPECT_EQ(IsSameTotal(CAS::Text::fromUTF8(first), CAS::Text::fromUTF8(second)), isSame)
            << first << " " << second;
}

}
