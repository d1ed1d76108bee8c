/*
 * Tests the tracker from the person's side: records are written to the store, and the tests
 * compare the text of the windows, the alerts, the statuses of links and the results of scripts.
 * Each test starts with a new tracker, and alerts are answered with the number in button. Feeds
 * are renewed only when the viewer is idle, so what a window should show after a change has to be
 * read through shown, which lets that happen first.
 */
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/testing.h"
#include "forms/document/workflow/tracker/forms_tracker.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/script/console.h"
#include "pellumo/tracker/addresses.h"
#include "pellumo/tracker/panel.h"

using namespace pellumo::ui;
using pellumo::tracker::openInternalAddress;
namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

namespace {

// Each test has a tracker of its own.
class TrackerTest : public WorkflowTest {
protected:
    // A tracker left from before is ended first; then the handler is called directly, in place of
    // the notification.
    TrackerTest()
    {
        pellumo::tracker::endTracker();
        OnTrackerPanelShowing(nullptr, nullptr);
        // The lambda reads button at each alert, so a test can change its answer midway.
        person().answerAlert = [this](const Alert& alert) {
            told += alert.message + "\n";
            return AlertAnswer{.button = button};
        };
    }
    // This runs before the base class's destructor, so the tracker is gone before the workflow
    // manager is destroyed.
    ~TrackerTest() override { pellumo::tracker::endTracker(); }

    // With only an id and a name this is a distributed form, sent in 2030, in no folder and on no
    // server.
    struct Entry {
        std::string id;
        CWorkflowInfo::Role role = CWorkflowInfo::initiated;
        std::string name; // of the form, or of the data set
        std::string date = "D:20300101120000Z";
        std::string folder;
        std::string server;
    };
    // The inner block ends the lock before the listeners are told, so they aren't called while the
    // store is held.
    static void add(const Entry& entry)
    {
        {
            const WorkflowStoreLock lock;
            CAS::Cab record = store().createWorkflowRecord(text(entry.id));
            // The role decides which entries are written. A distributed form is named by the path
            // of its data set, whose folder needn't exist, and dated by "sentDate"; a received one
            // has its file name and "receiveDate".
            const bool isMine = entry.role == CWorkflowInfo::initiated;
            record.putText("workflowId", text(entry.id));
            record.putInt("userRole", entry.role);
            record.putText(isMine ? "dataSetPath" : "formFileName",
                text(isMine ? "/nowhere/" + entry.name : entry.name));
            record.putText(isMine ? "sentDate" : "receiveDate", text(entry.date));
            record.putText("trackerFolder", text(entry.folder));
            record.putText("workspaceURL", text(entry.server));
            if (!entry.server.empty())
                record.putText("driver", text(WorkflowDriver::webDAV));
            store().commitStore();
        }
        // Feeds change only when listeners hear of it; the record alone would leave the old
        // channel in place.
        store().notifyListeners(WorkflowEvent::added, nullptr);
    }

    static std::string shown()
    {
        pellumo::view::runIdle(); // the feeds are written
        return describeWindows(); // and shown
    }
    // The result is turned into a string, so undefined can be compared as "undefined", and an
    // exception becomes "error" with its number. The event's type decides whether the script may
    // use FormWorkflow: "Console" may, "Doc" may not.
    std::string outcomeOf(const std::string& script, const char* type = "Console")
    {
        return pellumo::script::runInEvent(nullptr,
            "var mine = '" + std::string{TrackerURN::myForms} + "', theirs = '"
                + TrackerURN::participantForms + "'; try { String(" + script
                + ") } catch (e) { 'error ' + e.number }",
            type, "Exec")
            .text;
    }

    // Collects the messages of all alerts of a test, each on its own line.
    std::string told;
    std::int32_t button = 1;
};

// Covers the orders and the titles at once. Folders go by number, with 009 before 9; new.PDF, of
// 2031, stands above old, of 2030; and only a suffix in lower case that leaves a name is cut.
TEST_F(TrackerTest, FeedsHaveFoldersFirstAndTheNewestFormsOnTop)
{
    using enum CWorkflowInfo::Role;
    add({.id = "a", .name = "old.pdf"});
    add({.id = "b", .name = "new.PDF", .date = "D:20310101120000Z"});
    // Folder 10 isn't added to the store: it has to appear because a form names it.
    add({.id = "c", .name = "tax.pdf", .folder = "10"});
    add({.id = "d_rcp", .role = received, .name = ".pdf", .folder = "9"});
    // These two folders hold no distributed form, so they are seen only by their placeholders. The
    // form in the received folder 9 must not turn up here.
    store().addFolder(initiated, text("9"));
    store().addFolder(initiated, text("009"));
    pellumo::tracker::showPanel();
    EXPECT_THAT(shown(),
        HasSubstr("    Distributed\n"
                  "      009\n"
                  "      9\n"
                  "      10\n"
                  "        tax\tC_PDF_Md_N.png\n"
                  "      new.PDF\tC_PDF_Md_N.png\n"
                  "      old\tC_PDF_Md_N.png\n"
                  "    Received\n"
                  "      9\n"
                  "        .pdf\tC_PDF_Md_N.png\n"));
    // The listeners aren't told by hand, so the store itself has to announce the deletion.
    store().deleteWorkflowRecord(text("a"));
    EXPECT_THAT(shown(), Not(HasSubstr("old")));
    closeWindow();
    EXPECT_EQ(shown(), "");
    // The panel is opened at form c, and the star marks the selected row.
    pellumo::tracker::showPanel(TrackerURN::myForms, "c");
    EXPECT_THAT(shown(), HasSubstr("*tax"));
}

// The form without a server has nothing to be listed under. Alpha is looked for only after beta,
// which proves the reversed order.
TEST_F(TrackerTest, ServersAreListedWithTheirForms)
{
    add({.id = "a", .name = "x.pdf", .server = "https://alpha.example/w"});
    add({.id = "b", .name = "y.pdf", .server = "https://beta.example/w"});
    add({.id = "c", .name = "z.pdf"});
    pellumo::tracker::showPanel();
    const std::string servers = shown();
    const std::size_t beta = servers.find("\n  beta.example\n");
    // The test has to stop here if beta is missing, since substr throws for a position past the
    // end.
    ASSERT_NE(beta, servers.npos) << servers;
    EXPECT_THAT(servers.substr(beta), HasSubstr("\n  alpha.example\n"));
}

// What the tracker's links do with ids that others have chosen.
TEST_F(TrackerTest, AnIdAddsNoActionToItsLinks)
{
    // Pasted into a link unescaped, this id would add a second action that removes the form y_rcp.
    const std::string id = "x&action=removeForm&workflow=y_rcp";
    add({.id = id, .role = CWorkflowInfo::received, .name = "evil.pdf"});
    add({.id = "y_rcp", .role = CWorkflowInfo::received, .name = "good.pdf"});
    pellumo::tracker::showPanel();
    // Called for its effect: rows can be clicked only after the feeds are written.
    shown();
    // The form is opened in both ways, by its row and by the button, and y_rcp must survive them.
    doubleClickRow("feed", "evil");
    setItem("feed", "evil");
    clickItem("View Form");
    EXPECT_TRUE(store().findWorkflowRecord(text("y_rcp")).handle());
    // Here the id has to arrive whole, so that exactly this record goes. The question shows the
    // title, without ".pdf".
    clickItem("Remove Form from Tracker...");
    EXPECT_FALSE(store().findWorkflowRecord(text(id)).handle());
    EXPECT_THAT(told, HasSubstr("Do you want to remove \"evil\""));
}

TEST_F(TrackerTest, FormsAreFiledAndFoldersRemoved)
{
    add({.id = "a", .name = "a.pdf"});
    add({.id = "b", .name = "b.pdf"});
    pellumo::tracker::showPanel();
    shown();
    setItem("feed", "a");
    // This adds b to the selection instead of replacing it, so the folder typed next applies to
    // both forms.
    setItem("feed:b", "on");
    // The comma and the quotation marks test that a folder's name gets through the page and back
    // unchanged.
    setItem("fold", "Spring, \"new\"");
    EXPECT_THAT(shown(), HasSubstr("Spring, \"new\"\n        *a\tC_PDF_Md_N.png\n        *b"));
    setItem("feed", "Spring, \"new\"");
    // Removing a folder takes its forms along: afterwards there is neither a workflow nor a
    // folder.
    clickItem("Remove Folder...");
    EXPECT_FALSE(outcomeOf("FormWorkflow.haveFormWorkflows") == "true");
    EXPECT_TRUE(store().getFolders(CWorkflowInfo::initiated).empty());

    // The same for several selected forms that are in no folder.
    add({.id = "c", .name = "c.pdf"});
    add({.id = "d", .name = "d.pdf"});
    shown();
    setItem("feed", "c");
    setItem("feed:d", "on");
    clickItem("Remove Forms from Tracker...");
    EXPECT_THAT(shown(), HasSubstr("No Forms Yet"));
}

// A new form renews the feed while a folder's name is half typed. "Spr" must outlast that, so that
// "ing" and the tab key file the form under Spring.
TEST_F(TrackerTest, WhatIsBeingTypedStaysUntilItsFormGoes)
{
    add({.id = "a", .name = "a.pdf"});
    pellumo::tracker::showPanel(TrackerURN::myForms, "a");
    shown();
    typeInto("fold", u"Spr");
    add({.id = "b", .name = "b.pdf"});
    EXPECT_THAT(shown(), HasSubstr("      b\t"));
    typeInto("fold", u"ing");
    pressKeyIn("fold", u'\t');
    EXPECT_THAT(shown(), HasSubstr("      Spring\n        *a\t"));

    // Now the form goes while text is pending. The text must go with it, and not make a folder
    // Springs.
    typeInto("fold", u"s");
    store().deleteWorkflowRecord(text("a"));
    EXPECT_THAT(shown(), Not(HasSubstr("Springs")));
}

// Each row is a link's query and its status. Deleting an unknown workflow is done, as there is
// nothing to delete, but restarting one fails. Ending is cancelled because the data set isn't
// open.
TEST_F(TrackerTest, LinksAnswerWhatCameOfThem)
{
    add({.id = "w", .name = "set.pdf"});
    add({.id = "v", .name = "other.pdf"});
    // Button 2 declines each question, so w is still there for the deletion after the loop.
    button = 2;
    for (const auto& [query, status] : std::initializer_list<std::pair<const char*, CommandStatus>>{
             {"", CommandStatus::failed},
             {"action=fly&workflow=w", CommandStatus::failed},
             {"action=openForm", CommandStatus::failed},
             {"action=selectData&workflow=w", CommandStatus::failed},
             {"action=RESTART&workflow=none", CommandStatus::failed},
             {"action=end&workflow=w", CommandStatus::cancelled},
             {"action=openResponses&workflow=w", CommandStatus::cancelled},
             {"action=delete&workflow=none", CommandStatus::done},
             {"action=delete&workflow=w", CommandStatus::cancelled},
         })
        EXPECT_EQ(openInternalAddress(std::string{"pellumo:Forms?"} + query), status) << query;
    button = 1;
    // "Delete" is found whatever its case, and %77 is decoded to "w".
    EXPECT_EQ(openInternalAddress("pellumo:Forms?action=Delete&workflow=%77"), CommandStatus::done);
    EXPECT_FALSE(store().findWorkflowRecord(text("w")).handle());
    // The action counts only for the command Forms: the same query at another command or at a web
    // address fails.
    EXPECT_EQ(
        openInternalAddress("pellumo:Submit?action=delete&workflow=v"), CommandStatus::failed);
    EXPECT_EQ(
        openInternalAddress("https://example.org?action=delete&workflow=v"), CommandStatus::failed);
}

TEST_F(TrackerTest, EndingTheCollectionIsWrittenIntoTheDataSet)
{
    const fs::path file = fs::temp_directory_path() / "tracker-set.pdf";
    const PDDoc document = newForm({"/FT /Tx /T (a)"});
    // Both entries must be in the document, as ending looks for an open data set with this
    // workflow's id.
    stateOf(document).setWorkflowText("workflowId", text("w"));
    stateOf(document).setWorkflowInt("state", WorkflowState::dataSet);
    const CAS::Path path = ParseRecordPath(text(file));
    PDModel.saveDoc(document, 1, path.handle(), path.fileSystem());
    show(document);
    add({.id = "w", .name = "set.pdf"});
    {
        // add wrote a path that leads nowhere, so the record is pointed at the real file. The
        // block ends the lock before the link is followed.
        const WorkflowStoreLock lock;
        store().findWorkflowRecord(text("w")).putText("dataSetPath", text(file));
        store().commitStore();
    }
    EXPECT_EQ(openInternalAddress("pellumo:Forms?action=end&workflow=w"), CommandStatus::done);
    EXPECT_THAT(told, HasSubstr("Data collection has ended."));
    EXPECT_EQ(store().getWorkflowInfo(text("w"))->getDataCollectionState(), CWorkflowInfo::ended);
    pellumo::tracker::showPanel();
    // The icon changes although only the data collection has ended.
    EXPECT_THAT(shown(), HasSubstr("A_EndedReviewOrForm_Sm_N.png"));
    fs::remove(file);
}

// The rows run in order and build on each other: folder f is made, w is filed in it, and removing
// f takes w along, so its info is undefined afterwards.
TEST_F(TrackerTest, ScriptsReadAndFileWorkflows)
{
    add({.id = "w", .name = "set.pdf", .server = "https://alpha.example/w"});
    add({.id = "v_rcp", .role = CWorkflowInfo::received, .name = "form.pdf"});
    // The first invitee has an address; the second is a bare id, which scripts see as "Anonymous".
    store().addInvitees(text("w"), text("Ann <ann@x.org>;zzzid"));
    // The response's address differs from the invitation only in case and must be counted for the
    // same recipient.
    store().recordResponses(text("w"),
        {{.id = text("1"), .name = text("Ann"), .email = text("Ann@x.org"), .date = {}}});
    store().findWorkflowRecord(text("w")).putInt("numNewResponses", 1);
    const std::string info = "FormWorkflow.getFormWorkflowInfo('w')";
    for (const auto& [script, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {"FormWorkflow.haveFormWorkflows", "true"},
            {"FormWorkflow.getListOfDistributedWorkflows()", "w"},
            {"FormWorkflow.getListOfParticipatedWorkflows()", "v_rcp"},
            {"FormWorkflow.getFormWorkflowInfo('none')", "undefined"},
            {info + ".cState + " + info + ".cAccessLevel", "ActiveUnknown"},
            {info + ".cFormHost", "alpha.example"},
            {info + ".cLastSubmittedOn", "Not submitted yet"},
            {info + ".cLastOpenedOn", "undefined"},
            {"Object.keys(" + info + ".oRecipients)", "ann@x.org,zzzid"},
            {info + ".oRecipients['ann@x.org'].nResponses", "1"},
            {info + ".oRecipients.zzzid.cEmail", "Anonymous"},
            {"FormWorkflow.getAggregateFormWorkflowInfo().sectionFeed()[''].totalRespondents", "1"},
            {"FormWorkflow.addFormWorkflowFolder(mine)", "error 5"},
            {"FormWorkflow.addFormWorkflowFolder('other', 'f')", "undefined"},
            {"FormWorkflow.addFormWorkflowFolder(mine, 'f')", "undefined"},
            {"FormWorkflow.getFormWorkflowFolders(mine)", "f"},
            {"FormWorkflow.getFormWorkflowFolders()", "error 5"},
            {"FormWorkflow.setFormWorkflowFolder(mine, 'none', 'f')", "error 5"},
            {"FormWorkflow.setFormFolderForMultipleForms(mine, ['w', 5, '', 'none'], 'f')",
                "undefined"},
            {"FormWorkflow.removeFormWorkflowFolder(mine, '')", "error 5"},
            {"FormWorkflow.removeFormWorkflowFolder(mine, 'f')", "true"},
            {info, "undefined"},
            {"FormWorkflow.unregisterFormsWorkflow('v_rcp')", "true"},
            {"FormWorkflow.unregisterFormsWorkflow('v_rcp')", "false"},
        })
        EXPECT_EQ(outcomeOf(script), expected) << script;
    // In an event of type "Doc" the members are refused before they do anything, each with error
    // 11.
    for (const char* member : {"haveFormWorkflows", "getFormWorkflowInfo('w')",
             "unregisterFormsWorkflow('w')", "removeFormWorkflowFolder(mine, 'f')"})
        EXPECT_EQ(outcomeOf(std::string{"FormWorkflow."} + member, "Doc"), "error 11") << member;
}

// Removing a folder must not lose a form whose collection isn't ended. Button 2 keeps the
// collection, so the folder and the record both stay; button 1 lets both go.
TEST_F(TrackerTest, ACollectionThatGoesOnStaysInItsFolder)
{
    add({.id = "w", .name = "set.pdf", .folder = "f", .server = "http://127.0.0.1:1/w/"});
    GetServerStores().areAttached = false; // as when the records are read anew
    outcomeOf("FormWorkflow.addFormWorkflowFolder(mine, 'f')");
    // The round that keeps everything comes first, since the other one leaves nothing to remove.
    for (const bool goesOn : {true, false}) {
        button = goesOn ? 2 : 1;
        outcomeOf("FormWorkflow.removeFormWorkflowFolder(mine, 'f')");
        EXPECT_EQ(outcomeOf("FormWorkflow.getFormWorkflowFolders(mine)"), goesOn ? "f" : "")
            << told;
        EXPECT_EQ(store().findWorkflowRecord(text("w")).handle() != nullptr, goesOn);
    }
}

// The first change calls the handler at once, and the two that follow are held back, so the count
// is 1. After the idle time the next change is reported again, which makes it 2.
TEST_F(TrackerTest, AHandlerHearsOnceOfChanges)
{
    // calls is a global of the script, so later scripts can read it.
    outcomeOf("calls = 0, info = FormWorkflow.getAggregateFormWorkflowInfo(),"
              " info.setHandler({ setFormsSectionHasUpdates: n => calls += n })");
    for (int i = 0; i < 3; ++i)
        store().notifyListeners(WorkflowEvent::changed, nullptr);
    EXPECT_EQ(outcomeOf("calls"), "1");
    pellumo::view::runIdle(300);
    store().notifyListeners(WorkflowEvent::changed, nullptr);
    EXPECT_EQ(outcomeOf("calls"), "2");
}

}
