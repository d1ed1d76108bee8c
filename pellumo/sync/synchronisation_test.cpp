/*
 * Drives tracker nodes against a local server and checks what arrives on disk, what arrives on the
 * server and which callbacks tell of it. Setting a node's flag or state only leaves work behind;
 * takeHeard() then runs the idle loop to its end and hands over what the callback has collected.
 * Where a test needs many nodes at once, or a state left by an earlier run, it writes them through
 * NodeFile::Change and calls findTrackerNode, so that SOAP reads the list. Later tests use
 * NodeFile, the listing reader and the web file system directly, without the idle loop.
 */
#include "pellumo/sync/synchronisation.h"

#include "pellumo/api/server_answers.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/net/web_folders.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/sync/node_file.h"
#include "pellumo/testing/folder_server.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/testing/web_server.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/dialogs.h"
#include "system/folders.h"

#include <gmock/gmock.h>

#include <csignal>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace pellumo;
using testing::ElementsAre;
namespace fs = std::filesystem;

namespace {

class SynchronisationTest : public HostTest {
protected:
    SynchronisationTest() { SOAP.registerCallback(hear, this); }
    // The same pair of function and pointer as in the constructor takes the callback out again.
    // This runs before the members are destroyed, so no callback can reach a heard that is gone.
    ~SynchronisationTest() override { SOAP.unregisterCallback(hear, this); }

    static void hear(std::int32_t, const TrackerNodeInfo* info, void* test)
    {
        auto& self = *static_cast<SynchronisationTest*>(test);
        const std::unique_ptr<char, decltype(&std::free)> address{
            SOAP.getTrackerNodeUri(info->node), std::free};
        const std::string whole = address ? address.get() : "";
        // The search for the slash starts one character before the end, so that a folder keeps its
        // closing slash: ".../in%20it/" gives "in%20it/", and ".../c.txt" gives "c.txt". With an
        // empty address the start wraps round to a huge number, rfind finds nothing, and npos + 1
        // is 0, which leaves an empty name.
        self.heard.push_back(whole.substr(whole.rfind('/', whole.size() - 2) + 1) + " "
            + std::to_string(info->status) + " " + std::to_string(info->childCount));
    }

    static TrackerNode add(TrackerNode parent, const std::string& address, TrackerNodeKind kind)
    {
        const HostText text = text::newTextFromString(address.c_str(), 2);
        const TrackerNode node = SOAP.addTrackerNode(parent, text, 0, kind);
        // The text remains ours after the call and has to be destroyed here.
        text::destroyText(text);
        return node;
    }

    static TrackerNode addWorkflow(const char* group, const std::string& id)
    {
        return add(
            SOAP.findTrackerGroup(group), std::string{group} + "/" + id, TrackerNodeKind::group);
    }

    static fs::path copyOf(TrackerNode node)
    {
        // The node is handed over by its address, under the type "ResourceID". The record is owned
        // here, and its file name is copied out before the record goes.
        const std::unique_ptr<PathRecord> path{
            support::createPath(nullptr, Core.atomFromString("ResourceID"), &node, nullptr)};
        return path->file;
    }

    static std::string contentOf(TrackerNode node)
    {
        // A missing copy reads as an empty string, just as an empty one does, so tests that care
        // about the difference ask fs::exists.
        return (std::ostringstream{} << std::ifstream{copyOf(node)}.rdbuf()).str();
    }

    std::vector<std::string> takeHeard()
    {
        sync::finishSynchronisation();
        // Leaves the vector empty, so that each call returns only what was told since the one
        // before.
        return std::exchange(heard, {});
    }

    // One entry for each callback, in order: last part of the address, status, number of children.
    std::vector<std::string> heard;
    FolderServer server;
};

TEST_F(SynchronisationTest, FetchesWhatIsNewInAFolder)
{
    fs::create_directory(server.folder / "files/in it");
    server.write("files/in it/a&b.txt", "first");
    const TrackerNode folder = add(addWorkflow(WorkflowGroup::initiated, "w1"),
        server.url("/in%20it/"), TrackerNodeKind::remote);
    // Adding a folder alone asks nothing of the server; the flag below does.
    EXPECT_THAT(takeHeard(), ElementsAre());
    SOAP.setTrackerNodeFlag(folder, 1);
    EXPECT_THAT(heard, ElementsAre()) << "inside the call";
    EXPECT_THAT(takeHeard(), ElementsAre("in%20it/ 200 1", "a%26b.txt 200 0"));
    const TrackerNode first = SOAP.findTrackerNode(server.url("/in%20it/a%26b.txt").c_str());
    EXPECT_EQ(contentOf(first), "first");
    // A taken node no longer counts as new. That is why the feed further down has one new child,
    // c.txt, though the folder has two.
    SOAP.setTrackerNodeState(first, TrackerNodeState::taken);

    server.write("files/in it/c.txt", "second");
    SOAP.setTrackerNodeFlag(folder, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("in%20it/ 200 2", "c.txt 200 0"));
    // One GET for each file: the second look at the folder doesn't fetch a%26b.txt again, and
    // listing the folder is no GET.
    EXPECT_EQ(server.count("GET"), 2) << server.log();
    const HostCab feed = SOAP.getFeedEntries(WorkflowGroup::initiated);
    EXPECT_EQ(text::getCabInt(text::getCabCab(feed, "0"), "NewChildren", -1), 1);
    text::destroyCab(feed);

    // What a server has refused once, it may give the next time.
    const TrackerNode second = SOAP.findTrackerNode(server.url("/in%20it/c.txt").c_str());
    const fs::path list = os::dataFolder() / "pellumo/nodes";
    // Writes a status and a task into the record of c.txt through a NodeFile of its own, as if an
    // earlier run had left them there.
    const auto leaveWith = [&](std::int32_t status, sync::ServerNode::Task task) {
        sync::NodeFile file{list};
        sync::NodeFile::Change change{file};
        sync::ServerNode node = *file.find(second);
        node.status = status;
        node.task = task;
        change.put(node);
        change.commit();
        SOAP.findTrackerNode(""); // which reads the list
    };
    leaveWith(503, sync::ServerNode::none);
    // The node has no task of its own any more, only an error status. Listing its folder must be
    // enough to have it fetched again, and must not add it a second time: the count stays at 2.
    SOAP.setTrackerNodeFlag(folder, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("in%20it/ 200 2", "c.txt 200 0"));

    // On a full disk nobody can write that a file is there. It is told, and not fetched for ever.
    leaveWith(trackerNoAnswerYet, sync::ServerNode::fetch);
    const auto before = server.count("GET");
    fs::remove(list / "lock");
    // A directory can't be opened for writing as the lock file is, so no change to the list gets
    // through. The plain file has to go first to make room for the name.
    fs::create_directory(list / "lock");
    EXPECT_THAT(takeHeard(), ElementsAre("c.txt 1507 0"));
    EXPECT_EQ(server.count("GET"), before + 1);
    fs::remove(list / "lock");
    SOAP.setTrackerNodeFlag(second, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("c.txt 200 0"));

    // Nobody has seen yet what has taken its place there.
    server.write("files/in it/a&b.txt", "another");
    // The server's file differs from the copy that was fetched, so the first request to delete
    // brings the new content instead and leaves the file there. Only the second, made when copy
    // and server agree, deletes it and is answered with 204.
    SOAP.setTrackerNodeState(first, TrackerNodeState::deleted);
    EXPECT_THAT(takeHeard(), ElementsAre("a%26b.txt 200 0"));
    EXPECT_EQ(contentOf(first), "another");
    EXPECT_TRUE(fs::exists(server.folder / "files/in it/a&b.txt"));
    SOAP.setTrackerNodeState(first, TrackerNodeState::deleted);
    EXPECT_THAT(takeHeard(), ElementsAre("a%26b.txt 204 0"));
    EXPECT_FALSE(fs::exists(server.folder / "files/in it/a&b.txt"));
    fs::remove_all(server.folder / "files/in it");
    SOAP.setTrackerNodeFlag(folder, 0);
    // A folder that has vanished keeps its nodes: both are still counted, even the one deleted on
    // the server.
    EXPECT_THAT(takeHeard(), ElementsAre("in%20it/ 404 2"));
}

TEST_F(SynchronisationTest, WhatIsSentWaitsForItsServerAndLeavesOnce)
{
    fs::create_directory(server.folder / "files/Responses");
    server.stop();
    const TrackerNode file = add(addWorkflow(WorkflowGroup::submit, "w2_rcp"),
        server.url("/Responses/my answer.txt"), TrackerNodeKind::group);
    // What is to be sent has to lie at the node's own place before the flag is set.
    std::ofstream{copyOf(file)} << "answer";
    SOAP.setTrackerNodeFlag(file, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("my answer.txt 1500 0"));
    // A server that couldn't be reached isn't tried again by itself in the same run; the task
    // stays in the list, and setting the flag again starts it.
    EXPECT_THAT(takeHeard(), ElementsAre()) << "in this run";
    {
        // Another program finds it in the list.
        const sync::NodeFile list{os::dataFolder() / "pellumo/nodes"};
        ASSERT_NE(list.find(file), nullptr);
        EXPECT_EQ(list.find(file)->task, sync::ServerNode::send);
    }
    server.start();
    SOAP.setTrackerNodeFlag(file, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("my answer.txt 201 0"));
    EXPECT_EQ(server.read("files/Responses/my answer.txt"), "answer");
    // The copy goes once the server has taken it. In the two failures below it must stay.
    EXPECT_FALSE(fs::exists(copyOf(file)));
    EXPECT_EQ(server.count("PUT"), 1) << server.log();

    const TrackerNode late = add(SOAP.findTrackerGroup(WorkflowGroup::submit),
        server.url("/gone/a.txt"), TrackerNodeKind::group);
    std::ofstream{copyOf(late)} << "answer";
    SOAP.setTrackerNodeFlag(late, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("a.txt 404 0"));
    EXPECT_TRUE(fs::exists(copyOf(late))) << "nobody can send it again";

    // Nobody else has to look for the half that is there.
    const WebServer full;
    const TrackerNode half = add(SOAP.findTrackerGroup(WorkflowGroup::submit),
        full.url("/full/a.txt"), TrackerNodeKind::group);
    std::ofstream{copyOf(half)} << "answer";
    SOAP.setTrackerNodeFlag(half, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("a.txt 405 0"));
    // After a refused PUT the same address is deleted, since part of the file may have arrived.
    EXPECT_THAT(full.lastRequest(), testing::StartsWith("DELETE /full/a.txt"));
    EXPECT_TRUE(fs::exists(copyOf(half)));
}

// It takes what is asked of it, and never answers.
class HangingServer {
public:
    HangingServer()
    {
        address_.sin_family = AF_INET;
        address_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t length = sizeof address_;
        // The port is still 0 here, so the system picks a free one, and getsockname writes it back
        // for url(). The calls must run in this order, which || guarantees. Connections are
        // completed by the system while they wait in the queue, so a client gets connected though
        // nobody accepts it.
        if (bind(socket_, reinterpret_cast<sockaddr*>(&address_), length) || listen(socket_, 20)
            || getsockname(socket_, reinterpret_cast<sockaddr*>(&address_), &length))
            throw std::runtime_error{"nobody can connect"};
    }
    ~HangingServer() { close(socket_); }

    std::string url(const std::string& path) const
    {
        return "http://127.0.0.1:" + std::to_string(ntohs(address_.sin_port)) + path;
    }
    // Takes the waiting connections out of the queue, so a second call counts only those that came
    // in between.
    int countConnections() const
    {
        int count = 0;
        for (int one; (one = accept(socket_, nullptr, nullptr)) >= 0; ++count)
            close(one);
        return count;
    }

private:
    // Not blocking, so that accept fails once the queue is empty and the count ends, instead of
    // waiting for another client.
    const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
    sockaddr_in address_{};
};

TEST_F(SynchronisationTest, AServerThatHangsIsSoonLeftAlone)
{
    const HangingServer hanging;
    server.write("files/last", "here");
    {
        sync::NodeFile file{os::dataFolder() / "pellumo/nodes"};
        sync::NodeFile::Change change{file};
        for (int i = 0; i < 9; ++i)
            change.add({.kind = TrackerNodeKind::remote,
                .task = sync::ServerNode::fetch,
                .address = hanging.url("/" + std::to_string(i))});
        change.add({.kind = TrackerNodeKind::remote,
            .task = sync::ServerNode::fetch,
            .address = server.url("/last")});
        change.commit();
    }
    SOAP.findTrackerNode(""); // which reads the list
    const std::vector<std::string> told = takeHeard();
    // All ten are told, although fewer than four connections reach the hanging server: after a few
    // vain tries its other nodes get 1500 without being tried, and the node of the other server
    // still gets its turn.
    EXPECT_EQ(told.size(), 10U);
    EXPECT_EQ(told.front(), "0 1500 0");
    EXPECT_EQ(told.back(), "last 200 0") << "another server";
    EXPECT_LT(hanging.countConnections(), 4);
}

TEST_F(SynchronisationTest, ManyFilesOfAFolderHoldUpNoOtherRun)
{
    // The second number has to match how many files one run fetches unasked, and the first must be
    // larger, so that the last node is left over.
    constexpr int count = 30, fetchedByItself = 20;
    fs::create_directory(server.folder / "files/many");
    TrackerNode folder = noTrackerNode, last = noTrackerNode;
    {
        sync::NodeFile file{os::dataFolder() / "pellumo/nodes"};
        sync::NodeFile::Change change{file};
        // The folder has no task, so it isn't among the 20 that are told. Its ID can serve as
        // parent before the change is committed.
        folder = change.add({.kind = TrackerNodeKind::remote, .address = server.url("/many/")});
        for (int i = 0; i < count; ++i) {
            server.write("files/many/" + std::to_string(i), "hello");
            last = change.add({.parent = folder,
                .kind = TrackerNodeKind::remote,
                .task = sync::ServerNode::fetch,
                .address = server.url("/many/" + std::to_string(i))});
        }
        change.commit();
    }
    const auto statusOfLast = [&] {
        TrackerNodeInfo info;
        SOAP.getTrackerNodeInfo(last, &info);
        return info.status;
    };
    EXPECT_EQ(statusOfLast(), trackerNoAnswerYet);
    EXPECT_EQ(takeHeard().size(), fetchedByItself);
    EXPECT_EQ(statusOfLast(), comesNextTime);
    // Asking for the folder lifts the limit for its files, so the ten that were put off come now.
    SOAP.setTrackerNodeFlag(folder, 0); // somebody opens the response file
    takeHeard();
    EXPECT_EQ(statusOfLast(), 200);
}

TEST_F(SynchronisationTest, AFullDiskLeavesNoEmptyAnswer)
{
    const TrackerNode group = addWorkflow(WorkflowGroup::submit, "w4_rcp");
    const auto addAnswer = [&](const char* name) {
        return add(group, server.url(std::string{"/"} + name), TrackerNodeKind::group);
    };
    // Puts a file where the next node's copy will lie, counting on IDs that go up by one. Adding
    // the node has to clear it away, or a stranger's content would be sent as the answer.
    std::ofstream{copyOf(group + 1)} << "of nobody";
    {
        // Without this the signal for a file that grows too large would end the process; ignored,
        // it lets the write fail with an error.
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit before;
        getrlimit(RLIMIT_FSIZE, &before);
        // With the limit at the list's present size nothing can be appended to it. The hard limit
        // stays as it was, so that the soft one can be raised again afterwards.
        const rlimit full{fs::file_size(os::dataFolder() / "pellumo/nodes/list"), before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        EXPECT_EQ(addAnswer("a.txt"), noTrackerNode);
        setrlimit(RLIMIT_FSIZE, &before);
    }
    const TrackerNode file = addAnswer("a.txt");
    EXPECT_FALSE(fs::exists(copyOf(file)));
    // Leaves an empty file, as a full disk would. It must be told as an error, and never reach the
    // server as an answer.
    std::ofstream{copyOf(file)};
    SOAP.setTrackerNodeFlag(file, 0);
    EXPECT_THAT(takeHeard(), ElementsAre("a.txt 1507 0"));
    EXPECT_EQ(server.count("PUT"), 0);
}

TEST_F(SynchronisationTest, SharesAreFoldersHere)
{
    fs::create_directories(os::preferencesFolder() / "pellumo");
    const fs::path shares = os::preferencesFolder() / "pellumo/shares";
    // Each line names a share and the folder that takes its place. The address below writes the
    // server as "Files" and the space as %20, and still has to match.
    std::ofstream{shares} << "//files/our forms " << (server.folder / "files").string() << "\n";
    server.write("files/a.txt", "first");
    const TrackerNode folder = add(addWorkflow(WorkflowGroup::initiated, "w3"),
        "smb://Files/our%20forms/", TrackerNodeKind::remote);
    SOAP.setTrackerNodeFlag(folder, 1);
    EXPECT_THAT(takeHeard(), ElementsAre("our%20forms/ 200 1", "a.txt 200 0"));
    const TrackerNode file = SOAP.findTrackerNode("smb://Files/our%20forms/a.txt");
    EXPECT_EQ(contentOf(file), "first");
    server.write("files/a.txt", "another");
    SOAP.setTrackerNodeState(file, TrackerNodeState::deleted);
    EXPECT_THAT(takeHeard(), ElementsAre("a.txt 200 0"));
    EXPECT_EQ(contentOf(file), "another");
    // Without its line the share can't be reached: the folder gets 1500 like a silent server, and
    // keeps its child.
    fs::remove(shares);
    SOAP.setTrackerNodeFlag(folder, 1);
    EXPECT_THAT(takeHeard(), ElementsAre("our%20forms/ 1500 1"));
}

TEST_F(SynchronisationTest, ListsOutliveDamageAndGrowNoLongerThanTheirNodes)
{
    const fs::path folder = server.folder / "nodes";
    // Two objects on one folder behave like two programs that share the list.
    sync::NodeFile first{folder}, second{folder};
    TrackerNode id = noTrackerNode, gone = noTrackerNode;
    {
        sync::NodeFile::Change change{first};
        id = change.add({.address = "one"});
        gone = change.add({.address = "two"});
        change.commit();
    }
    // A record cut off in the middle, without an end of line, under the ID of "one". It must
    // neither replace that node nor spoil the record written after it.
    std::ofstream{folder / "list", std::ios::app} << id << "\t5\t5\t0\t0\t0\t0\t7\t\thal";
    for (int i = 0; i < 3000; ++i) {
        sync::NodeFile::Change change{i % 2 ? first : second};
        // Looked up only after the change has begun, because the other object made the change
        // before. If either worked on an old record, a step would be lost and the sum would fall
        // short of 3000.
        sync::ServerNode node = *(i % 2 ? first : second).find(id);
        ++node.transfers;
        change.put(node);
        if (i == 0)
            change.remove(gone);
        change.commit();
    }
    first.refresh();
    EXPECT_EQ(first.find(id)->transfers, 3000u);
    EXPECT_EQ(first.find(id)->address, "one");
    EXPECT_EQ(first.find(gone), nullptr);
    EXPECT_THAT(first.takeAnswered(), testing::Contains(id));
    EXPECT_LT(fs::file_size(folder / "list"), 100'000u);
    sync::NodeFile third{folder};
    sync::NodeFile::Change change{third};
    // The removed node had the latest ID. Counting on from the nodes that are left could give it
    // out again, and old records would then speak of the new node.
    EXPECT_GT(change.add({.address = "three"}), gone) << "records still have the old one";
}

TEST(WebFolders, TakeNoNonsense)
{
    const std::string start = "<multistatus xmlns='DAV:'>",
                      item = "<response><href>/f/</href></response>";
    // Tells three results apart: "nothing" for an answer that is refused, an empty string for a
    // listing without usable items, and "[]" for an item without a name, which is the folder
    // itself.
    const auto read = [](const std::string& answer) {
        const auto items = net::readListing(answer, "http://h/f/");
        std::string names;
        for (const net::WebItem& each : items.value_or(std::vector<net::WebItem>{}))
            names += "[" + each.name + "]";
        return items ? names : "nothing";
    };
    for (const auto& [answer, expected] :
        std::initializer_list<std::pair<std::string, std::string>>{
            {start + item
                    + "<response><href>http://other/x/a%2Fb%20c</href></response></multistatus>",
                "[][b c]"},
            {start + "<response><href>/f/..</href></response></multistatus>", ""},
            {start + item, "nothing"},
            {"<html/>", "nothing"},
            {"<!DOCTYPE m [<!ENTITY a 'b'>]>" + start + item + "</multistatus>", "nothing"},
        })
        EXPECT_EQ(read(answer), expected) << answer;
    bool isWhole = true;
    const std::string failed = start + item + "</multistatus>Internal Server Error";
    EXPECT_EQ(read(failed), "nothing");
    // A caller that passes isWhole gets the items read before the stray text, and learns from
    // false that the answer was damaged. Without it the same answer is refused.
    EXPECT_TRUE(net::readListing(failed, "http://h/f/", &isWhole));
    EXPECT_FALSE(isWhole);
}

// Files on web servers, as any plug-in uses them
TEST_F(SynchronisationTest, WebFoldersAreAFileSystem)
{
    const FileSystem web = PeluSupport.getFileSystemByName(Core.atomFromString("CHTTP"));
    const auto at = [&](const std::string& path) {
        return PeluSupport.createPath(
            web, Core.atomFromString("Cstring"), server.url(path).c_str(), nullptr);
    };
    const Path folder = at("/new"), file = at("/new/a b.txt"), lost = at("/none/a.txt");
    EXPECT_EQ(PeluSupport.createFolder(web, folder, false), 0);
    const auto write = [&](Path path) {
        HostFile opened = nullptr;
        EXPECT_EQ(PeluSupport.openFile(web, path, fileOpenWrite | fileOpenCreate, &opened), 0);
        const ByteStream stream = PeluSupport.openFileWriteStream(opened, 0);
        PeluSupport.writeStream("hello", 1, 5, stream);
        PeluSupport.closeStream(stream);
        // Opening succeeds even for a file in a folder that doesn't exist; the server's refusal
        // shows only here. After an error the file is closed a second time.
        const std::int32_t error = PeluSupport.closeFile(opened);
        if (error)
            PeluSupport.closeFile(opened);
        return error;
    };
    EXPECT_EQ(write(file), 0);
    EXPECT_NE(write(lost), 0);
    FileInfo info;
    EXPECT_EQ(PeluSupport.getFileInfo(web, file, &info), 0);
    EXPECT_EQ(info.fileSize, 5u);
    EXPECT_NE(PeluSupport.getFileInfo(web, lost, &info), 0);
    Path item = nullptr;
    const FolderItems items = PeluSupport.firstFolderItem(web, folder, &info, &item);
    ASSERT_NE(items, nullptr);
    EXPECT_EQ(item->file.string(), server.url("/new/a%20b.txt"));
    PeluSupport.endFolderItems(items);
    // The folder still holds a file; both go at once.
    EXPECT_EQ(PeluSupport.removeFolder(web, folder), 0);
    EXPECT_FALSE(fs::exists(server.folder / "files/new"));
    const Path behindGateway = at("/gateway"); // which tells of errors that there were none
    EXPECT_EQ(PeluSupport.createFolder(web, behindGateway, false), 0);
    EXPECT_EQ(PeluSupport.createFolder(web, behindGateway, false), errFileExists);
    EXPECT_EQ(PeluSupport.removeFolder(web, behindGateway), 0);
    // The path that came from the folder's items is ours to release, like those made with
    // createPath.
    for (const Path path : {folder, file, lost, item, behindGateway})
        PeluSupport.releasePath(web, path);
}

TEST_F(SynchronisationTest, AProcessThatWasStartedMeanwhileKeepsNobodyFromTheList)
{
    const fs::path folder = server.folder / "nodes";
    sync::NodeFile file{folder};
    pid_t child = 0;
    {
        const sync::NodeFile::Change change{file};
        // The child inherits the open lock file, and a flock lasts as long as any process has that
        // opening of it. Closing it here therefore isn't enough: the change has to unlock it when
        // it ends.
        child = fork();
        if (child == 0) {
            pause();
            // Leaves without running the rest of the tests a second time in the child.
            _exit(0);
        }
    }
    // A fresh opening has a lock of its own, so this attempt fails at once if the child still
    // holds the old one.
    const int lock = open((folder / "lock").c_str(), O_RDWR | O_CLOEXEC);
    EXPECT_EQ(flock(lock, LOCK_EX | LOCK_NB), 0);
    close(lock);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

}
