/*
 * Builds small PDF forms and data set files in a temporary folder, adds the forms to the data
 * sets, and checks the rows, the workflow states and the messages that result. The fixture writes
 * the files and stands in for the person: its alert handler gathers what is said in told and
 * replies with answer, so a test sets answer before the step that may ask. A usual path is
 * buildDataSet(), returnForm(), AddReturnedFormsToDataSet(), then tableOf() or ListResponses() for
 * the outcome. Later tests drive the viewer's commands and dialogs, or import answers that arrive
 * as XFDF files.
 */
#include "forms/document/workflow/data_sets.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/testing.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/embedded_files.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/model/collections.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/ui/data_sets.h"
#include "pellumo/ui/menus.h"

#include <cstring>
#include <fstream>
#include <sstream>

using namespace pellumo::ui;
using testing::HasSubstr;
namespace fs = std::filesystem;
namespace model = pellumo::model;

namespace {

// The protected fields are switches that a test changes between steps: returnForm() reads sending
// and isFromViewer at the time of the call, and the alert handler reads answer at the time of the
// alert.
class DataSetsTest : public WorkflowTest {
protected:
    DataSetsTest()
    {
        // mkdtemp writes the final name over the six X in place, so this string has to be writable
        // and can't be const.
        std::string name = fs::temp_directory_path() / "data-sets-XXXXXX";
        folder_ = mkdtemp(name.data());
        // The handler captures the fixture and not a copy of answer, so one that is set later in a
        // test counts for the alerts after it.
        person().answerAlert = [this](const Alert& alert) {
            told += alert.message + "\n";
            return answer;
        };
    }
    // What the tests leave in the folder goes with it, so they needn't remove their own files.
    ~DataSetsTest() override { fs::remove_all(folder_); }

    // Makes a path whether or not there is a file; a test may write the file afterwards.
    CAS::Path pathOf(const std::string& name) const { return ParseRecordPath(text(at(name))); }
    fs::path at(const std::string& name) const { return folder_ / name; }

    // A file with a returned form of these values.
    CAS::Path returnForm(const std::string& name, const std::string& number,
        const std::string& more = {}, std::uint32_t state = WorkflowState::returnedForm)
    {
        // The name is used as field value, file name and sender, so two calls with one name save
        // to the same file. The number format has a decimal comma, so "1.002,5" means 1002.5. The
        // parentheses of the scripts are escaped because they stand inside a PDF string. The list
        // has two selected values, one of them with a comma, to show how a cell keeps them apart.
        std::vector<std::string> fields{"/FT /Tx /T (name) /V (" + name + ")",
            "/FT /Tx /T (amount) /V (" + number
                + ") /AA <</F <</S /JavaScript /JS (AFNumber_Format\\(2,2,0,0,\"\",true\\);)>>"
                  " /K <</S /JavaScript /JS (AFNumber_Keystroke\\(2,2,0,0,\"\",true\\);)>>>>",
            "/FT /Ch /Ff 2097152 /T (list) /Opt [(a,b) (c)] /V [(a,b) (c)]",
            "/FT /Tx /T (Type) /V (t)", "/FT /Btn /Ff 65536 /T (send)"};
        // An additional field comes behind the usual ones, so a column made for it is expected
        // after theirs.
        if (!more.empty())
            fields.push_back(more);
        const PDDoc form = newForm(fields);
        const CAS::Path path = pathOf(name + ".pdf");
        DocFormState& record = stateOf(form);
        record.setWorkflowText("respondentName", text(name));
        record.setWorkflowText("respondent", text(name + "@example.org"));
        // The submission id names the row in the data set. With sending set to " again", the form
        // of Ann has "id Ann again" in place of "id Ann", but the same sender and values.
        if (isFromViewer)
            record.setWorkflowText("submissionId", text("id " + name + sending));
        record.setWorkflowState(state);
        PDModel.saveDoc(form, 1, path.handle(), path.fileSystem());
        // The form is closed once it is saved, so that a test works with what is in the file and
        // not with this open document.
        PDModel.closeDoc(form);
        return path;
    }

    CAS::Path buildDataSet(const std::string& name = "set.pdf")
    {
        // The blank form is saved as form.pdf with the state of a distributed form. One test gives
        // that path to the store as the form of its workflow.
        const FormFile form{returnForm("form", "", {}, WorkflowState::distributedForm)};
        CAS::Cab settings = CAS::Cab::create();
        settings.putText("dataSetPath", MakeRecordPath(pathOf(name)));
        settings.putText("driver", CAS::Text::fromBytes(WorkflowDriver::email));
        settings.putText("workflowId", text("w1"));
        const FormFile made{BuildDataSetFile(stateOf(form.get()), settings)};
        // A data set that could not be made fails the test here; the path is returned all the
        // same.
        EXPECT_TRUE(made.get());
        return pathOf(name);
    }

    // Writes the labels on the first line, each followed by a space, then a line for each row with
    // its name, a colon and its cells, each after a space. An empty cell therefore shows as two
    // spaces in a row. Date columns are left out, as the time of receipt differs from run to run.
    static std::string tableOf(PDDoc dataSet)
    {
        std::string table;
        const auto columns = model::shownColumns(dataSet);
        for (const auto& column : columns)
            if (column.subtype != "D"_atom)
                table += column.label + " ";
        for (const auto& row : model::portfolioRows(dataSet)) {
            table += "\n" + row.name + ":";
            for (const auto& column : columns)
                if (column.subtype != "D"_atom)
                    table += " " + model::cellText(row, column);
        }
        return table;
    }

    // One line for each alert. A test clears it before a step whose messages it wants to see
    // alone.
    std::string told;
    AlertAnswer answer;
    std::string sending; // of somebody who sends his answer again
    bool isFromViewer = true; // or filled in by a program that knows nothing of us

private:
    fs::path folder_;
};

// Follows two good forms and two unusable files into a data set, then reads the result back in
// four ways: as a table, as documents inside the data set, as input for merging, and as counts for
// the tracker record.
TEST_F(DataSetsTest, ReturnedFormsBecomeRowsOfTheFileAndAreOfferedNoMore)
{
    const CAS::Path path = buildDataSet();
    // The path of damaged.pdf is taken before that file is written below, which does no harm, as
    // nothing opens it until the forms are added. The last entry is itself a data set and no
    // returned form.
    const std::vector<CAS::Path> forms{returnForm("Ann", "123456789"), returnForm("Bob", "1.002,5"),
        pathOf("damaged.pdf"), buildDataSet("other.pdf")};
    std::ofstream{at("damaged.pdf")} << "no PDF";
    {
        const FormFile dataSet{path};
        // The result names Bob, the later of the two that were added. Both unusable files are
        // named in the messages and don't stop the others.
        EXPECT_EQ(AddReturnedFormsToDataSet(dataSet.get(), forms).utf8(), "id Bob");
        EXPECT_THAT(told,
            testing::AllOf(
                HasSubstr("damaged.pdf"), HasSubstr("other.pdf"), HasSubstr("added: 2")));
        told.clear();
        // Adding the same file a second time must leave the table alone and say so.
        AddReturnedFormsToDataSet(dataSet.get(), {forms[0]});
        EXPECT_THAT(told, testing::AllOf(HasSubstr("Ann.pdf\" already"), HasSubstr("added: 0")));
    }
    // The block above has ended, so this opens the data set from its file and shows that the rows
    // were saved.
    const FormFile again{path};
    // "1.002,5" has become 1002.5. The selected values "a,b" and "c" are joined by a comma, so the
    // comma inside the first is escaped with a backslash.
    EXPECT_EQ(tableOf(again.get()),
        "Sender name amount list Type \n"
        "id Ann: Ann Ann 123456789 a\\,b,c t\n"
        "id Bob: Bob Bob 1002.5 a\\,b,c t");
    // The file that was added is marked as finished, while the copy inside the data set, checked
    // below, is marked as a kept response.
    EXPECT_EQ(stateOf(FormFile{forms[0]}.get()).getWorkflowState(), WorkflowState::finished);
    const CAS::Path inside = GetResponsePath(again.get(), text("id Ann"));
    const FormFile response{inside};
    // The path leads into the data set that is already open, so the parent is this very document
    // and not a second one opened from the same file.
    EXPECT_EQ(CoreTool.getParentDocument(response.get()), again.get());
    EXPECT_EQ(stateOf(response.get()).getWorkflowState(), WorkflowState::keptResponse);
    EXPECT_EQ(stateOf(response.get()).getWorkflowText("submissionId").utf8(), "id Ann");

    // Who merges it with other forms has a row for each response, too.
    const std::vector inputs{path};
    CollectedFiles merged{inputs};
    CollectFileDataRow(path, merged);
    ASSERT_EQ(merged.rows.size(), 2u);
    // The key is the path of the data set followed by the file name of the response. The cells are
    // already quoted as for a CSV file, hence the quotes around Ann.
    EXPECT_THAT(merged.rows.begin()->first, testing::EndsWith("set.pdf/Ann.pdf"));
    EXPECT_EQ(merged.rows.begin()->second[text("name")].utf8(), "\"Ann\"");

    CAS::Cab record = CAS::Cab::create();
    // Two rounds must still give 2 responses; adding to the old count would give 4.
    for ([[maybe_unused]] const int time : {1, 2}) // each counts anew
        CountResponsesOfDataSet(again.get(), record);
    EXPECT_EQ(record.getInt("numResponses", 0), 2);
    // Responses are kept under a key made from the sender's address, and dataKey leads from there
    // back to the row.
    const CAS::Cab bob = record.getCab("responses").getCab(RespondentKey(text("bob@example.org")));
    EXPECT_EQ(bob.getInt("numTotalResps", 0), 1);
    EXPECT_EQ(bob.getText("dataKey").utf8(), "id Bob");
}

TEST_F(DataSetsTest, UnsavedChangesOfTheDataSetAreThePersonsToSave)
{
    const CAS::Path path = buildDataSet(), form = returnForm("Ann", "1");
    const FormFile dataSet{path};
    // Makes the data set look as if the person had changed something before the form came in.
    PDModel.setDocFlags(dataSet.get(), docModified);
    AddReturnedFormsToDataSet(dataSet.get(), {form});
    // The row is there, but just in the open document: saving here would also save the person's
    // own changes without being asked.
    EXPECT_EQ(ListResponses(dataSet.get()).size(), 1u);
    EXPECT_TRUE(HasUnsavedChanges(dataSet.get()));
    // The form must stay a returned one. If it were finished now and the person dropped the
    // changes, its answer would be in no saved data set.
    EXPECT_EQ(stateOf(FormFile{form}.get()).getWorkflowState(), WorkflowState::returnedForm);
}

// Many pass a filled form on, and others change it, which keeps its id.
TEST_F(DataSetsTest, TwoProgramsAddDifferentAnswersOfOneIdAtOnce)
{
    const CAS::Path path = buildDataSet();
    // Both are opened before anything is added, so neither document knows of the row that the
    // other one gets.
    const FormFile one{path}, other{path};
    // returnForm() writes Ann.pdf anew in each round, so the two answers share the id "id Ann" and
    // differ in the amount.
    for (const auto& [dataSet, amount] : {std::pair{one.get(), "1"}, {other.get(), "2"}})
        AddReturnedFormsToDataSet(dataSet, {returnForm("Ann", amount)});
    // The file is opened afresh and must hold both answers. The amount 1, which came first, has
    // moved to "id Ann[1]", while the later 2 has the plain name.
    EXPECT_THAT(tableOf(FormFile{path}.get()),
        testing::AllOf(HasSubstr("id Ann: Ann Ann 2"), HasSubstr("id Ann[1]: Ann Ann 1")))
        << told;
}

TEST_F(DataSetsTest, TwoProgramsAddAnAnswerThatWasMailedTwice)
{
    const CAS::Path path = buildDataSet();
    const FormFile one{path}, other{path};
    AddReturnedFormsToDataSet(one.get(), {returnForm("Ann", "1")});
    // From here on Ann's form has another submission id, so it can be recognized just by its
    // sender and values, and not by the name of its row.
    sending = " again";
    AddReturnedFormsToDataSet(other.get(), {returnForm("Ann", "1"), returnForm("Bob", "2")});
    // Three forms were added through two documents, but Ann's second one is the same answer, which
    // leaves Ann and Bob.
    EXPECT_EQ(ListResponses(FormFile{path}.get()).size(), 2u) << tableOf(FormFile{path}.get());
}

TEST_F(DataSetsTest, NewRowsComeLastInATableThatAnotherProgramHasSorted)
{
    const FormFile dataSet{buildDataSet()};
    // Zoe is added before Ann on purpose, so that the order of adding differs from the sorted one.
    AddReturnedFormsToDataSet(dataSet.get(), {returnForm("Zoe", "1"), returnForm("Ann", "2")});
    const CosDoc objects = PDModel.getCosDoc(dataSet.get());
    // Puts a sort by the column "name" into the collection, as another program might leave it.
    const CosObj sort = Cos.newDictionary(objects, false, 1);
    Cos.putDictEntry(sort, "S"_atom, Cos.newName(objects, false, "name"_atom));
    Cos.putDictEntry(PDModel.getCollection(dataSet.get()), "Sort"_atom, sort);
    AddReturnedFormsToDataSet(dataSet.get(), {returnForm("Mia", "3")});
    std::string names;
    for (const auto& row : model::portfolioRows(dataSet.get()))
        names += row.name + ",";
    // Ann stands before Zoe, so the sorted order is kept. Mia comes last, although sorting by name
    // would put her between the two.
    EXPECT_EQ(names, "id Ann,id Zoe,id Mia,");
}

TEST_F(DataSetsTest, FormsThatKeepTheIdentifierOfTheBlankOneAreDifferentAnswers)
{
    // Without a submission id the forms have to be told apart by other means.
    isFromViewer = false;
    const FormFile dataSet{buildDataSet()};
    // The store now knows a workflow w1 whose blank form is form.pdf, so the identifier of the
    // blank form can be compared with those of the returned ones.
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("workflowId", text("w1"));
    settings.putText("formFilePath", MakeRecordPath(pathOf("form.pdf")));
    store().createInitiatedWorkflow(settings);
    const std::vector<CAS::Path> forms{returnForm("Ann", "1"), returnForm("Bob", "1")};
    // Gives the same two bytes as identifier for every document, as when a program fills in the
    // form and keeps the identifier of the blank one.
    const pellumo::Replaced same{
        PDModel.getDocId, [](PDDoc, std::int32_t, void* id, std::int32_t size) {
            // A caller may ask with a small buffer just to learn the length, so the bytes are
            // written only when there is room for both.
            if (size > 1)
                std::memcpy(id, "ID", 2);
            return 2;
        }};
    AddReturnedFormsToDataSet(dataSet.get(), forms);
    // Ann and Bob have the same identifier and the same amount but different names, so both must
    // be added.
    EXPECT_EQ(ListResponses(dataSet.get()).size(), 2u) << told;
    AddReturnedFormsToDataSet(dataSet.get(), {forms[1]});
    // Bob's form comes a second time and must be recognized, even though its identifier alone
    // proves nothing here.
    EXPECT_EQ(ListResponses(dataSet.get()).size(), 2u) << told;
}

// In a survey many say the same. Who sends his answer again has answered once.
TEST_F(DataSetsTest, AnAnswerIsKnownByItsSenderOrItsCopyAndNotByItsValues)
{
    const FormFile dataSet{buildDataSet()};
    // One form to add: the first four members are its file and its marks, and the last is what has
    // to be told.
    struct Sent {
        const char* file;
        const char* sender;
        const char* submission;
        const char* time;
        const char* outcome; // what the person is told
    };
    // Empty until copy.pdf has been added; then the id of that copy, which goes into the
    // documentId of the two forms after it.
    std::string copy;
    // The forms all say Kim and 1, so values can't tell them apart. The second is known by its
    // sender, although the address has other capitals and the submission id is new. The two
    // without a sender both count as new answers. The last has a sender and an id of its own, but
    // its documentId names copy.pdf, so it is already there. That makes four rows: ann, eve, copy
    // and other.
    for (const auto& [file, sender, submission, time, outcome] : std::initializer_list<Sent>{
             {"ann.pdf", "ann@x.org", "submission-000001", "2020-02-02 10:00:00", "added: 1"},
             {"again.pdf", "Ann@x.org", "submission-000002", "", "again.pdf\" already"},
             {"eve.pdf", "eve@x.org", "submission-000003", "2020-02-01 10:00:00", "added: 1"},
             {"copy.pdf", "", "", "", "added: 1"},
             {"other.pdf", "", "", "", "added: 1"},
             {"sent.pdf", "fay@x.org", "submission-000004", "", "sent.pdf\" already"},
         }) {
        const CAS::Path path = pathOf(file);
        {
            // The form is first written as Kim.pdf, then its marks are replaced and it is saved
            // under the file name of this case.
            const FormFile form{returnForm("Kim", "1")};
            for (const auto& [key, value] :
                {std::pair{"respondent", sender}, {"submissionId", submission},
                    {"submissionTime", time}, {"documentId", copy.c_str()}})
                stateOf(form.get()).setWorkflowText(key, text(value));
            PDModel.saveDoc(form.get(), 1, path.handle(), path.fileSystem());
        }
        // A string_view compares the characters; comparing the two pointers would not.
        if (std::string_view{file} == "copy.pdf")
            copy = GetIdOfCopy(FormFile{path}.get()).utf8();
        told.clear();
        AddReturnedFormsToDataSet(dataSet.get(), {path});
        EXPECT_THAT(told, HasSubstr(outcome)) << file;
    }
    // Reads the day from the received date of a row, which tells whether the row took the time of
    // the submission.
    const auto dayOf = [&](const char* name) {
        HostTimeRec time{};
        Portfolio.getCollectionItemDate(FindResponse(dataSet.get(), text(name)),
            Core.atomFromString(receivedDateColumn), &time);
        return time.day;
    };
    // Eve's form says 2020-02-01, so the day is 1 and not that of the run.
    EXPECT_EQ(dayOf("submission-000003"), 1);

    // A response is still that one when somebody saves it as a file of its own.
    const CAS::Path path = pathOf("saved.pdf");
    // Each response is saved over the same saved.pdf and added again. After the loop the file
    // holds the last one, which the next step changes.
    for (const CAS::Text& name : ListResponses(dataSet.get())) {
        const FormFile response{GetResponsePath(dataSet.get(), name)};
        PDModel.saveDoc(response.get(), 1, path.handle(), path.fileSystem());
        told.clear();
        AddReturnedFormsToDataSet(dataSet.get(), {path});
        EXPECT_THAT(told, HasSubstr("saved.pdf\" already")) << name.utf8();
    }
    const FormFile changed{path};
    FindFieldByName(GetAllFields(changed.get(), true), FormString::plain("amount"))
        ->setValueText(FormString::plain("2"));
    PDModel.saveDoc(changed.get(), 1, path.handle(), path.fileSystem());
    // With button 1 as the reply to the question about other values, the changed form is added, so
    // the four rows become five.
    answer = {.button = 1};
    AddReturnedFormsToDataSet(dataSet.get(), {path});
    EXPECT_THAT(told, HasSubstr("with other values"));
    EXPECT_EQ(ListResponses(dataSet.get()).size(), 5u);
}

// An answer counts once, however often it comes in; who changes his mind back says something new.
TEST_F(DataSetsTest, OnlyWhatSomebodyHasSaidLastIsSaidAgain)
{
    const FormFile dataSet{buildDataSet()};
    // A case is either a form to add or, with "corrected" or "archived" as its amount, something
    // done to a response that is already there.
    struct Case {
        const char* amount;
        const char* sent; // on some day, which also names the submission; none for a saved file
        const char* outcome;
        const char* latest; // of the answers, by when they were sent
    };
    // The steps build on each other, so their order matters. The 2 of 12:00 is new because a 4 was
    // said at 11:00 in between, whereas the 4 of 11:30 arrives late and repeats the one of 11:00.
    // Correcting the response of 12:00 to 3 does not make a later 2 new, as the sender still said
    // 2 last. When the 5 is archived, the answer of 12:00 is the latest again, and the same 5 is
    // recognized as taken out.
    for (const auto& [amount, sent, outcome, latest] :
        std::initializer_list<Case>{
            {"2", "202601011000", "added: 1", ""},
            {"2", "202601011005", "already", ""}, // to be sure
            {"4", "202601011100", "added: 1", "202601011100"},
            {"2", "202601011200", "added: 1", "202601011200"}, // changed back
            {"2", "202601011005", "already", "202601011200"}, // all mails are added again
            {"4", "202601011130", "already", "202601011200"}, // was long on its way
            {"2", "202601011001", "already", "202601011200"}, {"corrected", "202601011200", "", ""},
            {"2", "204001010900", "already", "202601011200"}, // nobody has told him of that
            {"5", "204001011000", "added: 1", ""}, {"archived", "204001011000", "", ""},
            {"5", "204001011000", "taken out", "202601011200"},
            {"5", "204001010959", "taken out", "202601011200"}, // sent twice, too
            {"5", "204001011200", "added: 1", ""}, // for the next time
        }) {
        // Joins both parts for the messages of failed checks; the prefix then tells which kind of
        // step this is.
        const std::string what = std::string{amount} + " " + sent;
        const CAS::Text submission = text("submission at " + std::string{sent});
        // Changes the amount inside the data set, not in a form that comes in. Without a path,
        // saveDoc writes the response back to where it was opened from.
        if (what.starts_with("corrected")) {
            const FormFile response{GetResponsePath(dataSet.get(), submission)};
            FindFieldByName(GetAllFields(response.get(), true), FormString::plain("amount"))
                ->setValueText(FormString::plain("3"));
            PDModel.saveDoc(response.get(), 1, nullptr, nullptr);
            continue;
        }
        // The answer is noted while its file is still in the data set. Once the file is gone the
        // marks are set anew, because the removed answer was the latest one.
        if (what.starts_with("archived")) {
            RememberRemovedAnswer(dataSet.get(), submission);
            RemoveEmbeddedFile(dataSet.get(), FormString::fromText(submission.handle()));
            MarkLatestAnswers(dataSet.get());
            continue;
        }
        const CAS::Path path = returnForm("Kim", amount);
        {
            const FormFile form{path};
            stateOf(form.get()).setWorkflowText("submissionId", submission);
            // For "202601011000" this gives "D:20260101100000+00'00'", a PDF date with seconds and
            // time zone.
            stateOf(form.get())
                .setWorkflowText("submissionDate", text("D:" + std::string{sent} + "00+00'00'"));
            PDModel.saveDoc(form.get(), 1, nullptr, nullptr);
        }
        told.clear();
        // Button 2 is the reply to whatever is asked in this step, such as whether to add an
        // answer that was taken out.
        answer = {.button = 2};
        AddReturnedFormsToDataSet(dataSet.get(), {path});
        EXPECT_THAT(told, HasSubstr(outcome)) << what;
        for (const CAS::Text& name : ListResponses(dataSet.get())) {
            // An empty latest means that the marks are not checked after this step.
            if (!*latest)
                break;
            // Row names end with the time of sending, so just the one that ends with latest may
            // say Yes.
            EXPECT_EQ(GetTextCell(FindResponse(dataSet.get(), name), latestColumn).utf8(),
                name.utf8().ends_with(latest) ? "Yes" : "No")
                << what << ": " << name.utf8();
        }
    }
}

// It still has the marks of that. Other programs leave it the state, too, which ours renews.
TEST_F(DataSetsTest, WhatIsCorrectedAfterItWasSentIsFromWhenItWasSaved)
{
    const FormFile dataSet{buildDataSet()};
    answer = {.button = 1};
    // The third and fourth forms have the id and date of the first, 10:00, though an answer from
    // 11:00 is there by then. They have other amounts, so they were changed after sending and must
    // count as the newest. The third also has the state of a distributed form, as another program
    // may leave it.
    for (const auto& [amount, sent, state] :
        std::initializer_list<std::tuple<const char*, const char*, std::uint32_t>>{
            {"1", "202601011000", WorkflowState::returnedForm},
            {"2", "202601011100", WorkflowState::returnedForm},
            {"3", "202601011000", WorkflowState::distributedForm},
            {"4", "202601011000", WorkflowState::returnedForm},
        }) {
        const CAS::Path path = returnForm("Kim", amount);
        {
            const FormFile form{path};
            DocFormState& record = stateOf(form.get());
            record.setWorkflowText("submissionId", text("submission at " + std::string{sent}));
            record.setWorkflowText("submissionDate", text("D:" + std::string{sent} + "00+00'00'"));
            record.setWorkflowState(state);
            PDModel.saveDoc(form.get(), 1, nullptr, nullptr);
        }
        AddReturnedFormsToDataSet(dataSet.get(), {path});
        for (const CAS::Text& name : ListResponses(dataSet.get())) {
            const PDFileSpec row = FindResponse(dataSet.get(), name);
            const std::string latest = GetTextCell(row, latestColumn).utf8();
            const FormFile response{GetResponsePath(dataSet.get(), name)};
            // The rows are told apart by the amount in the response, since their submission ids
            // repeat.
            const std::string value{
                FindFieldByName(GetAllFields(response.get(), true), FormString::plain("amount"))
                    ->getValueString(FormString::pdfDocEncoding)
                    .bytes()};
            // A row without a mark is passed over. Where there is one, it has to be Yes for the
            // amount that was just added and No for the others.
            if (!latest.empty()) {
                EXPECT_EQ(latest, value == amount ? "Yes" : "No") << amount << ": " << value;
            }
        }
    }
    // Four forms give four rows, although three of them share one submission id.
    EXPECT_EQ(ListResponses(dataSet.get()).size(), 4u) << told;
}

TEST_F(DataSetsTest, AFormWithOtherFieldsIsAskedAbout)
{
    const FormFile dataSet{buildDataSet()};
    // Button 2 turns the form down, and the check box is ticked along with it.
    answer = {.button = 2, .checked = true};
    AddReturnedFormsToDataSet(dataSet.get(), {returnForm("Ann", "1", "/FT /Tx /T (more)")});
    EXPECT_THAT(told, HasSubstr("has other fields"));
    EXPECT_EQ(ListResponses(dataSet.get()).size(), 0u);
    told.clear();
    // The reply has not been changed, and a second form with the same additional field is not
    // added either, which the person is told.
    AddReturnedFormsToDataSet(dataSet.get(), {returnForm("Bob", "1", "/FT /Tx /T (more)")});
    EXPECT_THAT(told, HasSubstr("was not added"));
}

TEST_F(DataSetsTest, ACopyThatWasJoinedBehindTheFormHasColumnsOfItsOwn)
{
    const FormFile dataSet{buildDataSet()};
    answer = {.button = 1};
    // The field "1.name" must not be taken for "name": it gets its own column behind those of the
    // form.
    AddReturnedFormsToDataSet(
        dataSet.get(), {returnForm("Ann", "1", "/FT /Tx /T (1.name) /V (Bob)")});
    EXPECT_THAT(tableOf(dataSet.get()), HasSubstr(" Type 1.name "));
}

TEST_F(DataSetsTest, ARowSaysHowManyValuesAFullTableHasNoRoomFor)
{
    const FormFile dataSet{buildDataSet()};
    // Fills up the table with 2000 columns that don't show in the expected text, so that no column
    // can be made for the field "more".
    for (int i = 0; i < 2000; ++i)
        AddColumn(dataSet.get(),
            {MakeColumnKey(text("c" + std::to_string(i))), text("c"), "S"_atom, i, false});
    answer = {.button = 1};
    AddReturnedFormsToDataSet(dataSet.get(),
        {returnForm("Ann", "1", "/FT /Tx /T (more) /V (x)"), returnForm("Bob", "2")});
    // Ann's first 1 counts the value that has no column, and her second is the amount. Bob has
    // nothing to count, so his cell is empty and leaves two spaces.
    const std::string table = "Sender Not shown here Has other fields name amount list Type \n"
                              "id Ann: Ann 1 Yes Ann 1 a\\,b,c t\n"
                              "id Bob: Bob  No Bob 2 a\\,b,c t";
    EXPECT_EQ(tableOf(dataSet.get()), table);
    const PDFileSpec ann = FindResponse(dataSet.get(), text("id Ann"));
    const FormFile response{GetResponsePath(dataSet.get(), text("id Ann"))};
    // Reading the row again from its response must give the same table, without losing the count
    // or adding to it.
    UpdateRow(dataSet.get(), ann, response.get());
    EXPECT_EQ(tableOf(dataSet.get()), table);
}

TEST_F(DataSetsTest, AReturnedFormThatOpensIsOfferedToADataSetWhichThenShowsIt)
{
    const CAS::Path path = buildDataSet();
    const ViewDoc form = open(returnForm("Ann", "1").getNameAsText(CAS::PathName::posix).utf8());
    // The replies to the file dialog and to the next dialog are prepared before idle time runs, as
    // the question comes up from there.
    person().chooseFiles
        = [&](const FileDialog&) { return std::vector<std::string>{at("set.pdf")}; };
    inNextDialog([] {
        clickItem("brw1");
        clickItem("OK");
    });
    pellumo::view::runIdle(60);
    // The form is still open after the first stretch of idle time and closed after the second,
    // when the data set is shown in its place.
    EXPECT_FALSE(pellumo::view::isViewDocDead(form));
    pellumo::view::runIdle(600);
    EXPECT_TRUE(pellumo::view::isViewDocDead(form));
    const ViewDoc shown = PeluView.getActiveViewDoc();
    // The rest of the test works on this view, so it stops here if there is none.
    ASSERT_TRUE(shown);
    EXPECT_THAT(tableOf(PeluView.getPDFDocument(shown)), HasSubstr("id Ann: Ann"));
    EXPECT_THAT(describeCommands(), HasSubstr("Archive Responses"));

    // Cells and fields follow each other.
    const PDDoc dataSet = PeluView.getPDFDocument(shown);
    const auto row = model::portfolioRows(dataSet).at(0);
    const auto columns = model::shownColumns(dataSet);
    // Writes into a cell and returns what the same cell says afterwards, so that a refused change
    // shows as the old value.
    const auto edit = [&](const std::string& label, const char* value) {
        const auto column = std::ranges::find(columns, label, &model::PortfolioColumn::label);
        EXPECT_TRUE(model::editCell(row, *column, value));
        return model::cellText(row, *column);
    };
    EXPECT_EQ(edit("amount", "7.25"), "7.25");
    // The format of the field decides how a number is read: the period groups and the comma starts
    // the decimals. So "1.250,5" is 1250.5 and "1.250" is 1250, not 1.25.
    EXPECT_EQ(edit("amount", "1.250,5"), "1250.5");
    EXPECT_EQ(edit("amount", "1.250"), "1250");
    const auto amounts = std::ranges::find(columns, "amount", &model::PortfolioColumn::label);
    // The cell stores 1250, and the person sees it in the format of the field.
    EXPECT_EQ(ShownCells{dataSet}.text(row, *amounts), "1.250,00");
    EXPECT_EQ(edit("name", ""), "");
    EXPECT_EQ(edit("name", "Anna"), "Anna");
    {
        // Refuses every permission for this block. The edit is still reported as handled, but the
        // cell keeps "Anna" and an alert gives the reason.
        const pellumo::Replaced nothingIsAllowed{PDModel.checkDocPermission,
            [](PDDoc, std::int32_t, std::int32_t, void*) { return -1; }};
        EXPECT_EQ(edit("name", "Eve"), "Anna");
        EXPECT_THAT(told, HasSubstr("does not allow this"));
    }
    const CAS::Path inside = GetResponsePath(dataSet, text("id Ann"));
    const FormFile response{inside};
    CPDField* amount
        = FindFieldByName(GetAllFields(response.get(), true), FormString::plain("amount"));
    // The edits of the cells have reached the field of the response inside the data set.
    EXPECT_EQ(amount->getValueString(FormString::pdfDocEncoding).bytes(), "1250");
    // The other direction: a new field value shows in the table without a separate update of the
    // row.
    amount->setValueText(FormString::plain("8"));
    EXPECT_THAT(tableOf(dataSet), HasSubstr("Anna 8 "));
    pellumo::view::closeDoc(shown);
}

TEST_F(DataSetsTest, ResponsesAreExportedAndArchived)
{
    const CAS::Path path = buildDataSet();
    std::vector<CAS::Path> forms;
    // Makes the forms a to k with the amounts 0 to 10. More than ten are needed to notice rows
    // that are sorted by unpadded numbers.
    for (int i = 0; i < 11; ++i)
        forms.push_back(returnForm(std::string(1, static_cast<char>('a' + i)), std::to_string(i)));
    const ViewDoc view = open(at("set.pdf"));
    const PDDoc dataSet = PeluView.getPDFDocument(view);
    AddReturnedFormsToDataSet(dataSet, forms);

    // Two commands ask for a file. The one for exporting offers more than one extension and gets
    // data.csv; the other gets old.pdf as archive.
    person().chooseFiles = [&](const FileDialog& dialog) {
        return std::vector<std::string>{at(dialog.extensions.size() > 1 ? "data.csv" : "old.pdf")};
    };
    chooseCommand("ExportResponses");
    std::ostringstream table;
    // The form k is the eleventh, with the amount 10. Its title and its data must meet in the same
    // row.
    table << std::ifstream{at("data.csv")}.rdbuf();
    // The eleventh has its own data.
    EXPECT_THAT(table.str(), HasSubstr("\rk.pdf,\"k\","));
    EXPECT_THAT(table.str(), HasSubstr(",\"k\",\"10\","));

    selectResponses(dataSet, {"id a", "id b", "id c", "id d"});
    inNextDialog([] { clickItem("OK"); });
    chooseCommand("ArchiveResponses");
    // Archiving goes on in idle time, so the result can be checked only after some rounds of it.
    for (int i = 0; i < 4; ++i)
        pellumo::view::runIdle(60);
    // Four of the eleven have moved, which leaves seven here and four in the archive.
    EXPECT_EQ(ListResponses(dataSet).size(), 7u);
    // The data set remembers where its archives are; the first entry leads to the file that was
    // just made.
    const CAS::Cab history = GetArchiveHistory(stateOf(dataSet));
    const FormFile archive{ParseRecordPath(history.getText(0))};
    EXPECT_EQ(ListResponses(archive.get()).size(), 4u);
    EXPECT_THAT(tableOf(archive.get()), HasSubstr("id d: d d 3 "));
    EXPECT_EQ(stateOf(archive.get()).getWorkflowState(), WorkflowState::archive);
}

// Another program that gathers the same answer takes its file away when it is done.
TEST_F(DataSetsTest, AnAnswerThatGoesWhileItIsReadKeepsItsSender)
{
    // The listener is a lambda given as a template argument and can't capture, so the path has to
    // be static.
    static fs::path arrived;
    arrived = at("answer.xfdf");
    // The sender's name stands in a comment of the XFDF file and not in a field, so it has to be
    // read from the file itself.
    std::ofstream{arrived}
        << "<xfdf xmlns='http://ns.adobe.com/xfdf/'>"
           "<!--@@forms_metadata\nrespondentName: Ann Lee\n-->"
           "<fields><field name='name'><value>Ann</value></field></fields></xfdf>";
    const FormFile dataSet{buildDataSet()};
    // Removes the file as soon as a first field value changes, which is in the middle of the
    // import. Later calls find no file, which fs::remove accepts without an error.
    const std::uint32_t listener
        = AddFormsNotificationListener(FormsNotification::FieldValueDidChange,
            hostCallback<[](FormsNotificationRecord*, void*) { fs::remove(arrived); }>(), nullptr,
            nullptr);
    ImportArrivedResponses(stateOf(dataSet.get()), {{text("answer.xfdf"), pathOf("answer.xfdf")}});
    // The listener is taken off again so that it does not run for the field changes of later
    // tests.
    RemoveFormsNotificationListener(FormsNotification::FieldValueDidChange, listener);
    // Proves that the listener did run; otherwise the checks below would show nothing.
    EXPECT_FALSE(fs::exists(arrived));
    const auto rows = model::portfolioRows(dataSet.get());
    ASSERT_EQ(rows.size(), 1u) << told;
    // The name must have been read before the file went away.
    EXPECT_EQ(GetTextCell(rows[0].file, respondentNameColumn).utf8(), "Ann Lee");
    HostTimeRec received{};
    Portfolio.getCollectionItemDate(
        rows[0].file, Core.atomFromString(receivedDateColumn), &received);
    // The row also needs a real date, although the file can no longer be asked for one.
    EXPECT_GT(received.year, 1970);
}

TEST_F(DataSetsTest, AnAnswerForWhichThereIsNoTimeWaits)
{
    std::ofstream{at("answer.xfdf")}
        << "<xfdf xmlns='http://ns.adobe.com/xfdf/'>"
           "<fields><field name='name'><value>Ann</value></field></fields></xfdf>";
    const FormFile dataSet{buildDataSet()};
    const std::vector<ArrivedResponse> arrived{{text("answer.xfdf"), pathOf("answer.xfdf")}};
    // With no time at all the file is neither imported nor lost: it counts as unread and is handed
    // back among the waiting ones.
    const ImportedResponses late
        = ImportArrivedResponses(stateOf(dataSet.get()), arrived, std::chrono::seconds{0});
    EXPECT_EQ(late.unread, 1);
    EXPECT_EQ(late.waiting.size(), 1u);
    // The same list works on a second call without that limit, so the first one has left the file
    // in place.
    EXPECT_EQ(ImportArrivedResponses(stateOf(dataSet.get()), arrived).count, 1) << told;
}

// Where people fill in the form, its scripts have run: they are not to change the answers again.
TEST_F(DataSetsTest, AnAnswerThatWasSentHasTheValuesThatWereSent)
{
    // Makes the entry for a script that runs on calculation ("C") or validation ("V"). Parentheses
    // in the text must come escaped, as it is put inside a PDF string.
    const auto script = [](const char* trigger, const char* text) {
        return std::string{" /AA <</"} + trigger + " <</S /JavaScript /JS (" + text + ")>>>>";
    };
    // Each script would spoil an answer if it ran during the import: day would become "today",
    // trip would empty name, and persons would refuse its value. The list bus does not offer the
    // value that is sent for it.
    const PDDoc form = newForm(
        {"/FT /Tx /T (name)", "/FT /Tx /T (day)" + script("C", "event.value = \"today\";"),
            "/FT /Tx /T (trip)" + script("V", "getField\\(\"name\"\\).value = \"\";"),
            "/FT /Tx /T (persons)" + script("V", "event.rc = false;"),
            "/FT /Ch /Ff 131072 /T (bus) /Opt [(choose a trip)]"});
    // The CO entry of a form gives the fields to calculate and their order. Using the whole Fields
    // array makes sure that the script of day would have its turn.
    const CosObj fields = GetAllFields(form, true)->getFormDict();
    Cos.putDictEntry(fields, "CO"_atom, Cos.getDictEntry(fields, "Fields"_atom));
    stateOf(form).setWorkflowState(WorkflowState::distributedForm);
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("dataSetPath", MakeRecordPath(pathOf("days.pdf")));
    const FormFile dataSet{BuildDataSetFile(stateOf(form), settings)};
    PDModel.closeDoc(form);
    std::ofstream{at("sent.xfdf")}
        << "<xfdf xmlns='http://ns.adobe.com/xfdf/'><!--@@forms_metadata\nsubmissionId: 1\n-->"
           "<fields><field name='name'><value>Ann</value></field>"
           "<field name='day'><value>1 May</value></field>"
           "<field name='trip'><value>Sea</value></field>"
           "<field name='persons'><value>4</value></field>"
           "<field name='bus'><value>at noon</value></field></fields></xfdf>";
    ImportArrivedResponses(stateOf(dataSet.get()), {{text("sent.xfdf"), pathOf("sent.xfdf")}});
    // The five values are those of the file, also "at noon", which is not among the choices of the
    // list.
    EXPECT_THAT(tableOf(dataSet.get()), HasSubstr("Ann 1 May Sea 4 at noon")) << told;
}

}
