/*
 * Runs the workflow actions from end to end on files in a temporary folder, with prepared answers
 * to alerts and file dialogs. The fixture records a workflow "w" whose paths lead nowhere, while
 * its form and data set lie beside them as moved.pdf and set.pdf. A test puts file names in
 * `choices`, calls an action and then looks at what the person was told, at the letters in the
 * outbox and at the record. The order inside a test counts, as a path found by one call is stored
 * for the next.
 */
#include "forms/document/workflow/manager/workflow_actions.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/testing.h"
#include "forms/host/resources/ui_string_ids.h"

#include <fstream>
#include <sstream>

using namespace pellumo::ui;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

// A workflow "w" whose form and data set have been moved.
class WorkflowActionsTest : public WorkflowTest {
protected:
    WorkflowActionsTest()
    {
        // Letters left by an earlier test would turn up in letters() otherwise.
        fs::remove_all(dataFolder() / "outbox");
        // mkdtemp writes the final name over the X's, so it needs a string that it may change.
        std::string name = fs::temp_directory_path() / "actions-XXXXXX";
        folder_ = mkdtemp(name.data());
        const PDDoc form = newForm({"/FT /Tx /T (a)"});
        // One document gives three files: saved before it has an id it belongs to no workflow,
        // then it is the form of "w", and at last its data set.
        save(form, "other.pdf");
        stateOf(form).setWorkflowText("workflowId", text("w"));
        stateOf(form).setWorkflowInt("state", WorkflowState::distributedForm);
        save(form, "moved.pdf");
        stateOf(form).setWorkflowInt("state", WorkflowState::dataSet);
        save(form, "set.pdf");
        PDModel.closeDoc(form);

        CAS::Cab settings = CAS::Cab::create();
        settings.putText("workflowId", text("w"));
        settings.putText("formFileName", text("Form.PDF"));
        settings.putText("formFilePath", text(at("lost.pdf")));
        settings.putText("localPath", text(at("lost.pdf")));
        // Differs from the form's lost.pdf in case alone, which makes two places where the file
        // system tells case apart. Neither file exists yet.
        settings.putText("dataSetPath", text(at("Lost.PDF")));
        settings.putBool("allowAnonymous", true);
        store().createInitiatedWorkflow(settings);
        // The quotes, comma, semicolon and brackets in the name put the quoting in letter headers
        // to the test. Ann has answered; Bob, below, is invited and has not.
        store().recordResponses(text("w"),
            {{.id = text("1"),
                .name = text("Lee, \"A\"; <x@y.z>"),
                .email = text("ann@x.org"),
                .date = {}}});
        store().addInvitees(text("w"), text("bob@x.org"));

        person().answerAlert = [this](const Alert& alert) {
            told += alert.message + "\n";
            // Button 1 is the answer with which the actions go on.
            return AlertAnswer{.button = 1};
        };
        person().chooseFiles = [this](const FileDialog&) {
            // Names are used up from the front. Once there are none, the dialog returns no files,
            // as if it were cancelled.
            const std::string next = choices.empty() ? "" : choices.front();
            if (!next.empty())
                choices.erase(choices.begin());
            return next.empty() ? std::vector<std::string>{} : std::vector{at(next)};
        };
    }
    ~WorkflowActionsTest() override { fs::remove_all(folder_); }

    std::string at(const std::string& name) const { return folder_ / name; }
    CWorkflowInfo& info() { return *store().getWorkflowInfo(text("w")); }

    // The letters that have left since the last time.
    std::string letters()
    {
        std::stringstream all;
        for (const auto& entry : fs::directory_iterator{dataFolder() / "outbox"})
            all << std::ifstream{entry.path()}.rdbuf();
        // Emptied, so that the next call sees later letters alone.
        fs::remove_all(dataFolder() / "outbox");
        return all.str();
    }

    std::string told;
    std::vector<std::string> choices;

private:
    void save(PDDoc document, const std::string& name)
    {
        const CAS::Path path = ParseRecordPath(text(at(name)));
        PDModel.saveDoc(document, 1, path.handle(), path.fileSystem());
    }

    fs::path folder_;
};

TEST_F(WorkflowActionsTest, RemindersGoToThosePeopleAndNobodyElse)
{
    // A single choice has to do for both reminders: the second must manage with the path stored by
    // the first, as another dialog would come back empty.
    choices = {"moved.pdf"};
    EXPECT_TRUE(SendReminder(text("w"), false));
    EXPECT_THAT(letters(), HasSubstr("To: bob@x.org\r\n"));
    EXPECT_TRUE(SendReminder(text("w"), true));
    const std::string all = letters();
    EXPECT_THAT(all, HasSubstr(R"(Bcc: "Lee, \"A\"; <x@y.z>" <ann@x.org>)"));
    EXPECT_THAT(all, testing::Not(HasSubstr("\nTo:")));
    EXPECT_THAT(all, testing::Not(HasSubstr("zzzid")));
    EXPECT_FALSE(SendReminder(text("none"), true));

    // letters() has removed the folder, so this makes a plain file of that name, into which no
    // letter can be put.
    std::ofstream{dataFolder() / "outbox"} << "no folder";
    EXPECT_FALSE(SendReminder(text("w"), true));
    EXPECT_THAT(told, HasSubstr("reminder"));
}

TEST_F(WorkflowActionsTest, MorePeopleAreInvitedAndRecorded)
{
    // The data set comes first and is refused as the form; the second choice is right, and the
    // invitation goes on.
    choices = {"set.pdf", "moved.pdf"};
    store().findWorkflowRecord(text("w")).putInt("distributionMethod", 1);
    inNextDialog([] {
        setItem("to", "eve@x.org");
        clickItem("Send");
    });
    EXPECT_TRUE(InviteRecipients(text("w")));
    EXPECT_THAT(told, HasSubstr("This file is not the form"));
    EXPECT_THAT(letters(), HasSubstr("Bcc: eve@x.org\r\n"));
    // Ann, Bob and now Eve.
    EXPECT_EQ(info().getNumRespondents(), 3);
}

TEST_F(WorkflowActionsTest, MovedFilesAreFoundAgain)
{
    fs::copy_file(at("other.pdf"), at("Lost.PDF")); // which has taken its place
    choices = {"new.pdf"};
    // A file of no workflow lies in the data set's place, so there is nothing to save as new.pdf,
    // and none may appear.
    EXPECT_FALSE(MoveWorkflowDataSet(text("w")));
    EXPECT_FALSE(fs::exists(at("new.pdf")));
    EXPECT_EQ(OpenWorkflowDataSet(text("w")), OpenResult::cancelled);
    EXPECT_THAT(told, HasSubstr("Lost.PDF\" is another file by now"));
    // Now that file is in the form's place, and the data set's place is empty.
    fs::rename(at("Lost.PDF"), at("lost.pdf"));
    // Used up in this order: OpenWorkflowForm refuses other.pdf and takes moved.pdf,
    // OpenWorkflowDataSet takes set.pdf, and the move goes to new.pdf.
    choices = {"other.pdf", "moved.pdf", "set.pdf", "new.pdf"};
    EXPECT_TRUE(OpenWorkflowForm(text("w")));
    EXPECT_THAT(told, HasSubstr("lost.pdf\" is another file by now"));
    EXPECT_THAT(told, HasSubstr("This file is not the form \"Form.PDF\""));
    EXPECT_EQ(info().getFormFilePath().utf8(), at("moved.pdf"));
    EXPECT_EQ(OpenWorkflowDataSet(text("w")), OpenResult::opened);
    EXPECT_TRUE(ShowRespondentData(text("w"), text("Ann@x.org")));
    EXPECT_TRUE(MoveWorkflowDataSet(text("w")));
    EXPECT_TRUE(fs::exists(at("new.pdf")));
    EXPECT_EQ(info().getDataSetName().utf8(), "new.pdf");
    EXPECT_TRUE(ConfirmWorkflowDeletion(text("w"), IDS_SHAREDWF_ASK_DEL_WORKFLOW_RECEIVED));
    // The question names the data set without its extension: new.pdf becomes "new".
    EXPECT_THAT(told, HasSubstr("\"new\""));
}

}
