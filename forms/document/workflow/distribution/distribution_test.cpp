/*
 * Drives a whole distribution through its menu command and dialogs, then checks what is left
 * behind: files, alerts, the mail that went out and the workflow state of the copy. The fixture
 * gives each test a temporary folder and gathers the alerts in `told`. Tests that distribute first
 * show a form from that folder, because the new files are expected beside it. SendMail.sendMail is
 * replaced by a lambda, so no mail leaves and a failure can be staged. Two further tests skip the
 * dialogs and check how submit buttons are classified and how their actions are rewritten.
 */
#include "forms/document/workflow/distribution/distribution.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/distribution/submit_script.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/workflow/testing.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/util/files/file_names.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/ui/menus.h"

#include <fstream>
#include <set>

using namespace pellumo::ui;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

// The folder is made anew for each test and removed with everything in it afterwards, so lists of
// its files can be compared exactly.
class DistributionTest : public WorkflowTest {
protected:
    DistributionTest()
    {
        // mkdtemp writes the unique letters over the six X's in this very buffer, so it has to be
        // a string that can be changed.
        std::string name = fs::temp_directory_path() / "distribution-XXXXXX";
        folder_ = mkdtemp(name.data());
        // Alerts get a default answer at once, so a test doesn't wait for a person. Each text is
        // followed by a line break, and tests look for parts of the whole.
        person().answerAlert = [this](const Alert& alert) {
            told += alert.message + "\n";
            return AlertAnswer{};
        };
    }
    ~DistributionTest() override { fs::remove_all(folder_); }

    // A form with three texts, in a file and on the screen.
    ViewDoc showOrder()
    {
        const PDDoc form = newForm({"/FT /Tx /T (a)", "/FT /Tx /T (b) /V (x)", "/FT /Tx /T (c)"});
        const CAS::Path path = pathOf("order.pdf");
        // The form is saved, closed and opened again from the file, so that the document on the
        // screen has a name, from which those of the copy and the data set are made.
        PDModel.saveDoc(form, 1, path.handle(), path.fileSystem());
        PDModel.closeDoc(form);
        return open(folder_ / "order.pdf");
    }

    // Handlers are set before what opens their dialog: the first before the command, the second
    // while the first dialog is still up, before Continue is clicked. `steps` runs after the usual
    // entries and before Distribute, so it can change or add to them.
    void distribute(const std::function<void()>& steps)
    {
        inNextDialog([=, this] {
            inNextDialog([=] {
                setItem("name", "Jane");
                setItem("mail", "jane@example.org");
                setItem("to", "ann@example.org");
                steps();
                clickItem("Distribute");
            });
            clickItem("Continue");
        });
        chooseCommand("PeluForm:Forms_DistributeForm");
    }

    // The order in which a folder is listed isn't defined, so the set sorts the names. A space
    // follows each one, the last too; expected lists therefore end in a space.
    std::string files() const
    {
        std::set<std::string> names;
        for (const auto& entry : fs::directory_iterator{folder_})
            names.insert(entry.path().filename());
        std::string all;
        for (const std::string& name : names)
            all += name + " ";
        return all;
    }

    CAS::Path pathOf(const std::string& name) const { return ParseRecordPath(text(at(name))); }
    fs::path at(const std::string& name) const { return folder_ / name; }

    // Grows over the whole test; a second distribution adds to what the first one told.
    std::string told;

private:
    fs::path folder_;
};

// In PDF the field flag 65536, bit 17, makes a button a pushbutton, which keeps no value.
std::string button(const std::string& name, const std::string& action)
{
    return "/FT /Btn /Ff 65536 /T (" + name + ") " + action;
}

// Flag 256, bit 9 of a submit action, asks for the whole document as PDF instead of field data.
std::string submit(const std::string& url)
{
    return "/A <</S /SubmitForm /F (" + url + ") /Flags 256>>";
}

TEST_F(DistributionTest, SubmitButtonsMustAgree)
{
    // Two mail buttons agree when their addresses do, even if only one has a subject. With a mail
    // and a web address the kind is conflicting and one button alone is listed. An address without
    // "mailto:" counts as a URL, and a script that only beeps doesn't submit.
    for (const auto& [fields, kind, count] :
        std::initializer_list<std::tuple<std::vector<std::string>, SubmitKind, std::size_t>>{
            {{button("a", "")}, SubmitKind::none, 0},
            {{button("a", submit("mailto:x@y.z?subject=s")), button("b", submit("mailto:x@y.z"))},
                SubmitKind::email, 2},
            {{button("a", submit("mailto:x@y.z")), button("b", submit("http://y.z"))},
                SubmitKind::conflicting, 1},
            {{button("a", submit("x@y.z"))}, SubmitKind::url, 1},
            {{button("a", "/A <</S /JavaScript /JS (app.beep\\(\\))>>")}, SubmitKind::none, 0},
        }) {
        const PDDoc form = newForm(fields);
        EXPECT_EQ(stateOf(form).survey.getSubmitKind(), kind);
        ASSERT_EQ(stateOf(form).survey.getSubmitButtons().size(), count);
        if (kind == SubmitKind::email) {
            // The target is the bare address: the scheme and "?subject=s" are gone.
            EXPECT_EQ(stateOf(form).survey.getSubmitButtons()[0].target.utf8(), "x@y.z");
        }
        PDModel.closeDoc(form);
    }
    CAS::Text value;
    // The value ends at its own closing quote, so "b" in the next line isn't taken; without a
    // closing quote there is no marker.
    EXPECT_TRUE(FindSubmitMarker(text("// @@SUBMITURL \"mailto:a\"\nx(\"b\")"), value));
    EXPECT_EQ(value.utf8(), "mailto:a");
    EXPECT_FALSE(FindSubmitMarker(text("// @@SUBMITURL \"mailto:a"), value));
}

TEST_F(DistributionTest, OneScriptTakesThePlaceOfWhatSubmitsAndNoAddressEndsItsString)
{
    const std::string others = "/AA <</E <</S /JavaScript /JS (hover\\(\\))>>>>";
    // Releasing the mouse runs check() and then, through /Next, the submit action. Entering the
    // button runs hover(), which has nothing to do with submitting.
    const PDDoc form = newForm({button("a",
        "/A <</S /JavaScript /JS (check\\(\\)) /Next <</S "
        "/SubmitForm /F (mailto:x@y.z)>>>> "
            + others)});
    DocFormState& state = stateOf(form);
    EXPECT_FALSE(FormSubmitsAsPDF(state));
    ASSERT_TRUE(ReplaceSubmitActions(state, text("\");evil(\"@y.z?cc=w&x")));
    const CosObj widget
        = FindFieldByName(GetAllFields(form, true), FormString::plain("a"))->getDict();
    const auto scriptsOf = [&](Atom trigger) {
        std::vector<std::string> scripts;
        const ActionList actions = ActionList::collect(widget, trigger, true);
        for (std::size_t i = 0; i < actions.count(); ++i)
            scripts.push_back(GetJavaScriptText(actions.at(i)).utf8());
        return scripts;
    };
    // Still two actions: check() stays first and the new script stands where the submit action
    // was.
    ASSERT_EQ(scriptsOf("U"_atom).size(), 2u);
    EXPECT_EQ(scriptsOf("U"_atom)[0], "check()");
    // The address appears twice, encoded for each place. In the marker its quote, "?" and "&"
    // become %22, %3F and %26, so the only "?" that begins a query is the one before "subject",
    // and no cc is added. In the script's string the quotes get backslashes, so evil( stays text.
    EXPECT_THAT(scriptsOf("U"_atom)[1],
        testing::AllOf(HasSubstr("// @@SUBMITURL \"mailto:%22);evil(%22@y.z%3Fcc=w%26x?subject="),
            HasSubstr("\"mailto:\\\");evil(\\\"@y.z")));
    EXPECT_EQ(scriptsOf("E"_atom), std::vector<std::string>{"hover()"});
    PDModel.closeDoc(form);
}

TEST_F(DistributionTest, TheCopyThatPeopleGetFindsItsWayBack)
{
    // Static, so that the lambda can use it without a capture.
    static std::string sent;
    const pellumo::Replaced outbox{SendMail.sendMail, [](HostCab message) {
                                       const CAS::Cab mail = CAS::Cab::borrow(message);
                                       CAS::Path attachment;
                                       mail.getPath("attachment", attachment);
                                       sent = mail.getText("bcc").utf8() + " "
                                           + GetFileName(attachment).utf8();
                                   }};
    const ViewDoc view = showOrder();
    // Set on the form beforehand, to show below that the copy doesn't carry over who filled it in.
    stateOf(PeluView.getPDFDocument(view)).setWorkflowText("respondentName", text("Bob"));
    distribute([] {});
    EXPECT_EQ(sent, "ann@example.org order_distributed.pdf");
    EXPECT_EQ(files(), "order.pdf order_distributed.pdf order_responses.pdf ");
    EXPECT_THAT(told, testing::Not(HasSubstr("not distributed")));

    DocFormState& state = stateOf(PeluView.getPDFDocument(open(at("order_distributed.pdf"))));
    EXPECT_EQ(state.getWorkflowState(), WorkflowState::distributedForm);
    EXPECT_EQ(state.getWorkflowText("initiator").utf8(), "jane@example.org");
    EXPECT_EQ(state.getWorkflowText("respondentName").utf8(), "");
    EXPECT_EQ(state.getWorkflowText("workflowId").utf16Length(), 32u);
    // The initiator is in the note as well as in the workflow texts, and both must agree.
    EXPECT_EQ(ReadFormStateNote(state).initiator.utf8(), "jane@example.org");
    ASSERT_EQ(state.survey.getSubmitKind(), SubmitKind::email);
    EXPECT_EQ(state.survey.getSubmitButtons().front().target.utf8(), "jane@example.org");
    EXPECT_THAT(describeCommands(), HasSubstr("PeluForm:SubmitForm"));

    // A response can't be sent on as if it were the form.
    EXPECT_TRUE(CanDistributeForm(view));
    state.setWorkflowState(WorkflowState::returnedForm);
    EXPECT_FALSE(CanDistributeForm(state.getViewDoc()));
}

TEST_F(DistributionTest, NothingIsLeftOfADistributionThatFails)
{
    showOrder();
    {
        // A mailer reports failure by putting an "error" entry into the message it was given. The
        // replacement lasts for this block, so the distribution further down can succeed.
        const pellumo::Replaced broken{SendMail.sendMail, [](HostCab message) {
                                           CAS::Cab::borrow(message).putText(
                                               "error", text("The outbox is full."));
                                       }};
        distribute([] {});
    }
    EXPECT_THAT(
        told, testing::AllOf(HasSubstr("The outbox is full."), HasSubstr("not distributed")));
    EXPECT_EQ(files(), "order.pdf ");
    int workflows = 0;
    GetWorkflowStore().visitAllWorkflows([&](const CAS::Text&) { return ++workflows; });
    EXPECT_EQ(workflows, 0);

    // The temporary stream closes at the end of the statement, so the file exists before the
    // distribution starts. As the name is taken, the data set becomes order_responses_0001.pdf and
    // the person's own file stays.
    std::ofstream{at("order_responses.pdf")} << "mine";
    distribute([] { setItem("save", "on"); });
    EXPECT_EQ(
        files(), "order.pdf order_distributed.pdf order_responses.pdf order_responses_0001.pdf ");
}

}
