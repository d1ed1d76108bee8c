/*
 * Runs the collection of form responses end to end against a server that keeps its files in a
 * local folder, so a test can put, rename or delete files there as other people's programs would.
 * The fixture distributes a form first; a test then changes the folder, asks for a refresh, and
 * compares the names listed in the data set with what it expects. RefreshWorkflow only starts the
 * work, so finishSynchronisation has to run before anything is looked at. What is offered or added
 * on opening a data set comes in idle time, which runIdle provides. The tests that end a
 * collection look at both sides: what is left on the server, and what the response file and the
 * record hold.
 */
#include "forms/document/workflow/manager/servers/servers.h"

#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/testing.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/embedded_files.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/sync/synchronisation.h"
#include "pellumo/testing/folder_server.h"
#include "pellumo/testing/replaced.h"

using namespace pellumo::ui;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

// Each test starts with a collection of its own that is already distributed. `told` gathers the
// text of every alert from then on, so a test that expects silence, or a message from one certain
// step, has to clear it first.
class ServersTest : public WorkflowTest {
protected:
    // The order counts: the alert handler is in place before the form is distributed, so that a
    // failure there can be read in `told`. The distribution chooses the name of its folder itself,
    // which is why that is looked up on the disk; `workspace` stays empty when none was made.
    ServersTest()
    {
        fs::create_directory(server.folder / "files/forms");
        // Reads `answer` when the alert comes up, so a test can change the person's mind between
        // two calls.
        person().answerAlert = [this](const Alert& alert) {
            told += alert.message + "\n";
            return answer;
        };
        workflowId = distribute(server.folder, server.url("/forms"));
        for (const auto& each : fs::directory_iterator{server.folder / "files/forms"})
            workspace = each.path();
    }

    // As any client does.
    void bringResponse(const std::string& name)
    {
        // The distributed form is copied as it is, so all responses have the same content and
        // differ in name and time only. The copy doesn't overwrite: a name that is still there
        // makes it throw.
        fs::copy_file(workspace / "order_distributed.pdf", workspace / "Responses" / name);
    }

    // Looked up anew at each call, so that it shows what the last step has changed. Its handle is
    // null once the record has been deleted.
    CAS::Cab record() { return store().findWorkflowRecord(workflowId); }

    // Puts a space after each name, the last one too: one response gives "first.pdf ", none gives
    // "".
    std::string responsesIn(PDDoc dataSet)
    {
        std::string names;
        for (const CAS::Text& name : ListResponses(dataSet))
            names += name.utf8() + " ";
        return names;
    }

    pellumo::FolderServer server;
    fs::path workspace;
    CAS::Text workflowId;
    std::string told;
    static constexpr AlertAnswer yes{1}, no{2};
    AlertAnswer answer = yes;
};

// With its folder would go whatever lies there.
TEST_F(ServersTest, WhatHasArrivedIsKeptWhenACollectionEnds)
{
    ASSERT_FALSE(workspace.empty()) << told;
    bringResponse("first.pdf");
    // Neither this file nor the empty folder made next keeps the collection from ending: both are
    // still there when it is closed after the loop.
    std::ofstream{workspace / "Responses/Thumbs.db"} << "of a system";
    fs::create_directory(workspace / "Responses/Eve");
    // A PDF that can't be read, a file of another kind, one in a folder below, and one beside
    // Responses. Each is taken away at the end of its pass, so each has to stop the end by itself.
    for (const char* name : {"Responses/broken.pdf", "Responses/answer.odt",
             "Responses/Eve/answer.pdf", "beside.pdf"}) {
        std::ofstream{workspace / name} << "%PDF-1.4 of a kind";
        told.clear();
        EXPECT_FALSE(CloseOnlineServiceWorkflow(workflowId));
        // The alert names the file without its folder: "answer.pdf. Take" for the one that lies in
        // Eve.
        EXPECT_THAT(told, HasSubstr(fs::path{name}.filename().string() + ". Take"));
        EXPECT_TRUE(fs::exists(workspace / name));
        fs::remove(workspace / name);
    }
    // Now the same call goes through. Only the collection's own folder may go, not the one above
    // it that other forms share, and the record stays behind, marked as ended.
    EXPECT_TRUE(CloseOnlineServiceWorkflow(workflowId)) << told;
    EXPECT_FALSE(fs::exists(workspace));
    EXPECT_TRUE(fs::exists(server.folder / "files/forms"));
    EXPECT_EQ(record().getInt("state", 0), CWorkflowInfo::ended);
    const ViewDoc dataSet = open(server.folder / "order_responses.pdf");
    EXPECT_EQ(responsesIn(PeluView.getPDFDocument(dataSet)), "first.pdf ");
}

// People put their answers there with any program, all with the same values here.
TEST_F(ServersTest, WhatLiesUnderANameIsAnAnswerFromWhenItWasChanged)
{
    const fs::path table = server.folder / "order_responses.pdf", kept = server.folder / "kept.pdf";
    const fs::path file = workspace / "Responses/Ann.pdf";
    const PDDoc dataSet = PeluView.getPDFDocument(open(table));
    // Returns how many responses the open data set has after another look at the server.
    const auto lookAgain = [&] {
        EXPECT_TRUE(RefreshWorkflow(workflowId));
        pellumo::sync::finishSynchronisation();
        return ListResponses(dataSet).size();
    };
    // Every put sets the file's time a minute further ahead, to now + 1, then now + 2 and so on,
    // so that no two puts share a time however fast the test runs.
    int minutes = 0;
    const auto put = [&](const char* mark) {
        // The mark follows the end of the PDF as a comment. It changes the bytes but none of the
        // form's values, and the same mark gives the same bytes again.
        fs::copy_file(
            workspace / "order_distributed.pdf", file, fs::copy_options::overwrite_existing);
        std::ofstream{file, std::ios::app} << "%" << mark << "\n";
        fs::last_write_time(
            file, fs::file_time_type::clock::now() + std::chrono::minutes{++minutes});
        return lookAgain();
    };
    EXPECT_EQ(put("two"), 1u);
    // A later time with the same bytes is no new answer. What counts is the difference from the
    // answer taken last, not from all earlier ones: two, two, four, two, four give 1, 1, 2, 3 and
    // 4.
    EXPECT_EQ(put("two"), 1u); // as when a share is restored
    // Keeps the response file as it is with one answer, to be put back below.
    fs::copy_file(table, kept);
    EXPECT_EQ(put("four"), 2u);
    EXPECT_EQ(put("two"), 3u); // changed back
    EXPECT_EQ(put("four"), 4u);

    // What counts is what the response file has taken in, also when it is one of yesterday.
    fs::copy_file(kept, table, fs::copy_options::overwrite_existing);
    // The file put back holds the first "two" only, while the server still has the last "four".
    // That one is added, which makes 2, and the second look finds nothing more.
    EXPECT_EQ(lookAgain(), 2u);
    EXPECT_EQ(lookAgain(), 2u);

    // With an answer goes the file that it was, and no other one.
    for (const bool isLast : {false, true}) {
        // Two answers are left, but both came under the one name Ann.pdf, which now holds the
        // later of them. Removing the first must leave the file alone; removing the second takes
        // it along.
        EXPECT_TRUE(fs::exists(file));
        const std::vector<CAS::Text> names = ListResponses(dataSet);
        ASSERT_FALSE(names.empty());
        EXPECT_TRUE(RemoveEmbeddedFile(dataSet, FormString::fromText(names.front().handle())));
        pellumo::sync::finishSynchronisation();
        EXPECT_EQ(fs::exists(file), !isLast) << names.front().utf8();
    }
}

// Nothing but the names of their files tells these answers apart.
TEST_F(ServersTest, WhoRenamesAnAnswerMakesNoOther)
{
    const PDDoc dataSet = PeluView.getPDFDocument(open(server.folder / "order_responses.pdf"));
    const auto expectResponses = [&](const char* expected) {
        EXPECT_TRUE(RefreshWorkflow(workflowId));
        pellumo::sync::finishSynchronisation();
        EXPECT_EQ(responsesIn(dataSet), expected);
    };
    bringResponse("scan.pdf");
    expectResponses("scan.pdf ");
    // A rename keeps content and time, so the answer is known again and stays in the data set
    // under its first name.
    fs::rename(workspace / "Responses/scan.pdf", workspace / "Responses/Ann.pdf");
    expectResponses("scan.pdf ");
    bringResponse("Bob.pdf");
    // HTTP dates count whole seconds, so without this the copy could carry the same time as
    // Ann.pdf.
    fs::last_write_time(workspace / "Responses/Bob.pdf",
        fs::file_time_type::clock::now() + std::chrono::seconds{2}); // which is later, in any case
    expectResponses("Bob.pdf scan.pdf ");

    // While the server doesn't say when it was saved, nobody knows which one it is.
    CAsyncWFStore& connected = *FindServerStore(workflowId);
    // Holds the import back, so that the renamed file is fetched but not yet judged when the
    // server stops.
    connected.isImporting = true; // the data set waits
    fs::rename(workspace / "Responses/Ann.pdf", workspace / "Responses/Ann Lee.pdf");
    EXPECT_TRUE(RefreshWorkflow(workflowId));
    pellumo::sync::finishSynchronisation();
    server.stop();
    std::int32_t error = 0;
    // An empty list alone would mean that there is nothing new; the error tells that the question
    // is still open.
    EXPECT_TRUE(connected.scanResponsesFolder(dataSet, error).empty());
    EXPECT_NE(error, 0);
}

// Another program of the person's may be fetching some of those that wait there, and each would put
// its own behind the others'.
TEST_F(ServersTest, AnswersComeInOnceAllAreFetched)
{
    const PDDoc dataSet = PeluView.getPDFDocument(open(server.folder / "order_responses.pdf"));
    CAsyncWFStore& connected = *FindServerStore(workflowId);
    // A response that is on record but not in the data set. It counts in the total at the end.
    store().recordResponses(workflowId, {{.id = text("archived.pdf")}});
    connected.isImporting = true; // the data set waits
    bringResponse("first.pdf");
    EXPECT_TRUE(RefreshWorkflow(workflowId));
    pellumo::sync::finishSynchronisation();
    connected.isImporting = false;
    const TrackerNode folder = connected.folderNode();
    // Stands for a file that is still on its way. While this node is in the folder, first.pdf has
    // to wait, though it was fetched already.
    const TrackerNode coming = SOAP.addTrackerNode(
        folder, text(server.url("/other.pdf")).handle(), 0, TrackerNodeKind::remote);
    // In the first pass the node is there and nothing is added. It is removed at the end of that
    // pass, so the second one adds first.pdf.
    for (const char* expected : {"", "first.pdf "}) {
        ScheduleDataSetUpdate(stateOf(dataSet), 0);
        pellumo::view::runIdle(60);
        EXPECT_EQ(responsesIn(dataSet), expected);
        SOAP.removeTrackerNode(folder, coming);
    }
    // archived.pdf, recorded above, and first.pdf.
    EXPECT_EQ(record().getInt("numResponses", 0), 2);
}

// The person says no throughout. The file that can't be read therefore stops the removal, and once
// it has gone the removal succeeds without needing a yes. Unlike a collection that is merely
// closed, a removed one leaves no record.
TEST_F(ServersTest, WhatHasArrivedIsKeptWhenACollectionIsRemoved)
{
    answer = no;
    bringResponse("first.pdf");
    std::ofstream{workspace / "Responses/broken.pdf"} << "%PDF-1.4 of a kind";
    EXPECT_FALSE(RemoveCollection(workflowId));
    EXPECT_TRUE(fs::exists(workspace) && record().handle());

    fs::remove(workspace / "Responses/broken.pdf");
    EXPECT_TRUE(RemoveCollection(workflowId)) << told;
    EXPECT_FALSE(fs::exists(workspace) || record().handle());
    const ViewDoc dataSet = open(server.folder / "order_responses.pdf");
    EXPECT_EQ(responsesIn(PeluView.getPDFDocument(dataSet)), "first.pdf ");
}

// They are in the open response file by then, but nowhere on the disk.
TEST_F(ServersTest, WhatCantBeSavedStaysOnTheServerWhenACollectionIsRemoved)
{
    const fs::path table = server.folder / "order_responses.pdf", kept = server.folder / "kept.pdf";
    const PDDoc dataSet = PeluView.getPDFDocument(open(table));
    // A folder with something in it takes the place of the response file, so saving under that
    // name fails while the open document goes on taking in answers.
    fs::rename(table, kept);
    fs::create_directories(table / "in the way");
    bringResponse("first.pdf");
    EXPECT_TRUE(RefreshWorkflow(workflowId));
    pellumo::sync::finishSynchronisation();
    EXPECT_FALSE(RemoveCollection(workflowId));
    EXPECT_THAT(told, HasSubstr("could not be saved, so data collection goes on"));
    EXPECT_TRUE(fs::exists(workspace / "Responses/first.pdf") && record().handle());

    fs::remove_all(table);
    fs::rename(kept, table);
    EXPECT_TRUE(RemoveCollection(workflowId)) << told;
    EXPECT_FALSE(fs::exists(workspace) || record().handle());
    // Reads the file on the disk, to compare it with the open document: by now the only copy of
    // first.pdf on the server has gone.
    const PDDoc saved = PDModel.openDoc(
        ParseRecordPath(text(table)).handle(), CAS::Path{}.fileSystem(), nullptr, true);
    EXPECT_EQ(responsesIn(saved), responsesIn(dataSet));
    PDModel.closeDoc(saved);
}

// Without the response file there is nowhere to put first.pdf. After the person's yes the folder
// leaves its address but stays on the server under another name, which the alert tells. Opening
// the response file later, even from another place, connects it again and brings the answer in.
TEST_F(ServersTest, ACollectionThatWasGivenUpWithoutItsResponseFileGoesOnWithIt)
{
    const fs::path table = server.folder / "order_responses.pdf", away = server.folder / "away.pdf";
    bringResponse("first.pdf");
    fs::rename(table, away);
    EXPECT_TRUE(RemoveCollection(workflowId)) << told;
    EXPECT_THAT(told, HasSubstr("still on the server: " + server.url("/forms/")));
    EXPECT_FALSE(fs::exists(workspace) || record().handle()); // who answers now hears that

    const PDDoc dataSet = PeluView.getPDFDocument(open(away));
    pellumo::view::runIdle(120);
    pellumo::sync::finishSynchronisation();
    EXPECT_EQ(responsesIn(dataSet), "first.pdf ") << told;
}

TEST_F(ServersTest, ACollectionThatItsServerDoesntEndStaysInTheTracker)
{
    {
        // Makes every deletion fail, of files as of folders, until the end of the block.
        const auto refuse = [](FileSystem, Path) -> std::int32_t { return errFileOpen; };
        const pellumo::Replaced files{PeluSupport.removeFile, refuse};
        const pellumo::Replaced folders{PeluSupport.removeFolder, refuse};
        EXPECT_FALSE(RemoveCollection(workflowId));
        EXPECT_THAT(told, HasSubstr("The collection goes on"));
    }
    const fs::path table = server.folder / "order_responses.pdf", away = server.folder / "away.pdf";
    // The name that the folder would get when it is put aside. With a file there, and the response
    // file gone, the answers can be neither added nor kept, so the collection has to stay.
    const fs::path closed = workspace.string() + ".closed";
    std::ofstream{closed} << "in the way";
    fs::rename(table, away);
    EXPECT_FALSE(RemoveCollection(workflowId));
    EXPECT_THAT(told, HasSubstr("stays in the tracker"));

    // After both failures the collection must still work, so an answer that comes now has to
    // arrive.
    fs::remove(closed);
    fs::rename(away, table);
    bringResponse("late.pdf");
    const PDDoc dataSet = PeluView.getPDFDocument(open(table));
    EXPECT_TRUE(RefreshWorkflow(workflowId));
    pellumo::sync::finishSynchronisation();
    EXPECT_EQ(responsesIn(dataSet), "late.pdf ") << told;
}

// Next year's form has the same name, and last year's files were put away.
TEST_F(ServersTest, WhatArrivesLastGoesIntoNoOtherCollection)
{
    const fs::path former = server.folder / "order_responses.pdf",
                   away = server.folder / "away.pdf";
    bringResponse("first.pdf");
    fs::rename(former, away);
    {
        // Saves a copy of the response file with another workflow id under the former name. The
        // path on record now leads to a data set that exists but belongs to another collection.
        const FormFile next{ParseRecordPath(text(away))};
        stateOf(next.get()).setWorkflowText("workflowId", text("next"));
        const CAS::Path path = ParseRecordPath(text(former));
        PDModel.saveDoc(next.get(), writeAnew, path.handle(), path.fileSystem());
    }
    EXPECT_FALSE(CloseOnlineServiceWorkflow(workflowId));
    EXPECT_THAT(told, HasSubstr("is not where it was. Open it first"));

    // Opening the file at its new place is enough for the next attempt to find it. The other data
    // set must have got neither the answer nor the end.
    const PDDoc own = PeluView.getPDFDocument(open(away));
    EXPECT_TRUE(CloseOnlineServiceWorkflow(workflowId)) << told;
    EXPECT_EQ(responsesIn(own), "first.pdf ");
    const PDDoc other = PeluView.getPDFDocument(open(former));
    EXPECT_EQ(responsesIn(other), "");
    EXPECT_NE(stateOf(other).getWorkflowInt("dataCollectionState"), CWorkflowInfo::ended);
}

// The server can be reached but the folder has gone, so there is nothing left to collect. It takes
// the person's yes to end the collection; after a no it goes on.
TEST_F(ServersTest, ACollectionWhoseFolderSomebodyHasDeletedEndsIfThePersonWantsThat)
{
    fs::remove_all(workspace);
    answer = no;
    EXPECT_FALSE(CloseOnlineServiceWorkflow(workflowId));
    answer = yes;
    EXPECT_TRUE(CloseOnlineServiceWorkflow(workflowId)) << told;
}

// As when the disk of the server wasn't there.
TEST_F(ServersTest, WhoHasEndedACollectionHearsThatItsFolderIsBack)
{
    const fs::path away = server.folder / "away";
    // The collection ends while its folder is missing. When the folder is back, opening the data
    // set makes the collection active again and fetches what has come since.
    fs::rename(workspace, away);
    EXPECT_TRUE(CloseOnlineServiceWorkflow(workflowId)) << told;
    fs::rename(away, workspace);
    bringResponse("late.pdf");
    const PDDoc dataSet = PeluView.getPDFDocument(open(server.folder / "order_responses.pdf"));
    pellumo::view::runIdle(120);
    pellumo::sync::finishSynchronisation();
    EXPECT_EQ(responsesIn(dataSet), "late.pdf ") << told;
    EXPECT_EQ(stateOf(dataSet).getWorkflowInt("dataCollectionState"), CWorkflowInfo::active);
}

// What arrived at the last moment would go with the folder, and nobody would have read it.
TEST_F(ServersTest, NobodyFindsAFolderThatIsAboutToGo)
{
    // Only the first step of an end: the folder has left its address, but the record isn't marked
    // as ended yet.
    EXPECT_TRUE(FindServerStore(workflowId)->closeWorkspace());
    EXPECT_FALSE(fs::exists(workspace));
    // The program is killed, and the collection goes on.
    ReleaseServerStores();
    // Stands for the next start of the program. The stores have to be released first, as they are
    // attached only once; attaching them then brings the folder back for a collection that hasn't
    // ended.
    AttachWorkflowStores();
    EXPECT_TRUE(fs::exists(workspace / "Responses"));
}

// Who may write to a share can put one there, that leads to the person's own files.
TEST_F(ServersTest, OfALinkInPlaceOfTheFolderNothingElseGoes)
{
    const fs::path own = server.folder / "own", link = server.folder / "link";
    fs::create_directory(own);
    std::ofstream{own / ".notes"} << "own";
    fs::create_directory_symlink(own, link);
    // The slash at the end matters, since many file calls follow a link when its path ends with
    // one. The link itself has to go, and what it leads to has to stay.
    EXPECT_TRUE(RemoveServerFolder(ParseRecordPath(text(link.string() + "/"))));
    EXPECT_FALSE(fs::exists(link));
    EXPECT_TRUE(fs::exists(own / ".notes"));
}

TEST_F(ServersTest, HalfAnAnswerIsNoProblemOnceAllOfItIsThere)
{
    const PDDoc dataSet = PeluView.getPDFDocument(open(server.folder / "order_responses.pdf"));
    const fs::path file = workspace / "Responses/Ann.pdf";
    bringResponse("Ann.pdf");
    // Cut in half, the file can't be read: the first pass expects an alert and no response. The
    // second finds the whole file under the same name and has to take it in without a word, so the
    // earlier failure must not be held against the name.
    fs::resize_file(file, fs::file_size(file) / 2);
    for (const auto& [expected, isTold] : {std::pair{"", true}, {"Ann.pdf ", false}}) {
        told.clear();
        EXPECT_TRUE(RefreshWorkflow(workflowId));
        pellumo::sync::finishSynchronisation();
        EXPECT_EQ(responsesIn(dataSet), expected);
        EXPECT_EQ(!told.empty(), isTold) << told;
        fs::remove(file);
        bringResponse("Ann.pdf");
    }
}

TEST_F(ServersTest, AFormWhoseServerHasGoneCanStillBeForgotten)
{
    server.stop();
    const std::string folder = "/forms/" + workspace.filename().string() + "/";
    // A server that doesn't answer is no proof that the folder has gone, so this is no success.
    // For the same reason the collection can't be closed, even with a yes; only its removal from
    // the tracker is left to the person.
    EXPECT_FALSE(RemoveServerFolder(PathOfServerURL(server.url(folder)))); // it may be there
    EXPECT_FALSE(CloseOnlineServiceWorkflow(workflowId));
    answer = no;
    EXPECT_FALSE(RemoveCollection(workflowId));
    EXPECT_TRUE(record().handle());
    answer = yes;
    EXPECT_TRUE(RemoveCollection(workflowId));
    EXPECT_FALSE(record().handle());
}

TEST_F(ServersTest, AnAnswerThatCantBeQueuedCanBeSentAgain)
{
    const std::string address = server.url("/forms/answer.txt");
    std::ofstream{server.folder / "answer.txt"} << "answer";
    // True only when no host error was raised and the submission was queued. tryHost turns a
    // raised error into its number, so a failure doesn't leave the test.
    const auto send = [&] {
        bool isQueued = false;
        const std::int32_t error = tryHost([&] {
            CAS::File data;
            data.open(ParseRecordPath(text(server.folder / "answer.txt")), fileOpenRead);
            isQueued = QueueSubmission(workflowId, data, text(address));
        });
        return error == 0 && isQueued;
    };
    {
        // Fails in the middle of queueing, when the node exists but its flag can't be set. The
        // node has to be taken back, or the next attempt would find a remnant at the same address.
        const pellumo::Replaced full{SOAP.setTrackerNodeFlag,
            [](TrackerNode, std::int32_t) { raiseHostError(errFileDiskFull); }};
        EXPECT_FALSE(send());
    }
    EXPECT_EQ(SOAP.findTrackerNode(address.c_str()), noTrackerNode);
    EXPECT_TRUE(send());
    pellumo::sync::finishSynchronisation();
    EXPECT_EQ(server.read("files/forms/answer.txt"), "answer");

    // One that the viewer never heard of, since the program was killed, leaves in the next run, and
    // never again.
    fs::remove(server.folder / "files/forms/answer.txt");
    {
        // The flag seems to be set but nothing happens, which leaves what a killed program would:
        // a node that the viewer was never told to send.
        const pellumo::Replaced killed{SOAP.setTrackerNodeFlag, [](TrackerNode, std::int32_t) {}};
        const CAS::Text recipientId = MakeRecipientWorkflowId(workflowId);
        CAS::Cab received = store().createWorkflowRecord(recipientId);
        received.putText("workflowId", recipientId);
        received.putText("driver", CAS::Text::fromBytes(WorkflowDriver::webDAV));
        EXPECT_TRUE(send());
    }
    // Each pass is a new run of the program. The first sends what was left; the file is then
    // deleted, so the second would show it if the answer were sent again.
    for (const char* expected : {"answer", ""}) {
        ReleaseServerStores();
        AttachWorkflowStores();
        pellumo::sync::finishSynchronisation();
        EXPECT_EQ(server.read("files/forms/answer.txt"), expected);
        fs::remove(server.folder / "files/forms/answer.txt");
    }
}

// A second machine has the data set and nothing else.
TEST_F(ServersTest, ADataSetFindsItsServerFromElsewhere)
{
    // What a server says of places is not to be believed.
    const fs::path info = workspace / "WorkflowInfo/workflowInfo.xml";
    std::string published = (std::ostringstream{} << std::ifstream{info}.rdbuf()).str();
    EXPECT_THAT(published, testing::Not(HasSubstr("ann@example.org")));
    EXPECT_THAT(published, testing::Not(HasSubstr(server.folder.string())));
    // The numbers are lengths: 12 for workspaceURL, 11 for dataSetPath and 4 for /etc. The entries
    // must be well formed, or they would fail to be read rather than be ignored.
    published.insert(published.find('{') + 1, "12:workspaceURL t4:/etc  11:dataSetPath t4:/etc  ");

    // Takes from this machine all that it knows of the collection: the manager, then the records
    // on the disk, then the tracker's nodes. Only the response file and the server are left.
    DestroyFormWorkFlowMgr();
    fs::remove_all(dataFolder() / "Forms");
    SOAP.removeTrackerNode(noTrackerNode, SOAP.findTrackerGroup(WorkflowGroup::initiated));
    PDDoc dataSet = nullptr;
    // Opens the data set and gives it time to offer the connection, which the person accepts. The
    // view is returned so that the caller can close it and try afresh.
    const auto connect = [&] {
        const ViewDoc view = open(server.folder / "order_responses.pdf");
        dataSet = PeluView.getPDFDocument(view);
        pellumo::view::runIdle(120);
        pellumo::sync::finishSynchronisation();
        return view;
    };
    // Who has a form knows the address of its folder, and may have put it into another data set.
    std::string ofOthers = published;
    // One changed character in the workflow id makes this the information of another form. It must
    // be refused and leave no record.
    ofOthers.replace(ofOthers.find(workflowId.utf8()), 1, "x");
    std::ofstream{info} << ofOthers;
    const ViewDoc refused = connect();
    EXPECT_THAT(told, HasSubstr("that of another form"));
    EXPECT_FALSE(record().handle());
    pellumo::view::closeDoc(refused);
    std::ofstream{info} << published;
    connect();
    EXPECT_THAT(told, HasSubstr("is connected to its server"));
    ASSERT_TRUE(record().handle()) << told;
    // Both places come from the data set and from where it was opened, not from the /etc entries
    // added above.
    EXPECT_EQ(record().getText("workspaceURL").utf8(),
        server.url("/forms/" + workspace.filename().string() + "/"));
    EXPECT_EQ(record().getText("dataSetPath").utf8(), server.folder / "order_responses.pdf");
    EXPECT_EQ(record().getText("initiatorEmail").utf8(), "jane@example.org");

    bringResponse("second.pdf");
    EXPECT_TRUE(RefreshWorkflow(workflowId));
    pellumo::sync::finishSynchronisation();
    EXPECT_EQ(responsesIn(dataSet), "second.pdf ");

    // Removing a response from the data set deletes its file on the server as well, so the refresh
    // that follows must not bring it back.
    EXPECT_TRUE(RemoveEmbeddedFile(dataSet, FormString::fromText(text("second.pdf").handle())));
    pellumo::sync::finishSynchronisation();
    EXPECT_FALSE(fs::exists(workspace / "Responses/second.pdf"));
    EXPECT_TRUE(RefreshWorkflow(workflowId));
    pellumo::sync::finishSynchronisation();
    EXPECT_EQ(responsesIn(dataSet), "");
}

}
