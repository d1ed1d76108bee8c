/*
 * Exercises the workflow store against real files under XDG_DATA_HOME. The fixture writes records
 * with add and reads their ids back with ids, while restart destroys the manager so that the next
 * GetWorkflowStore call opens the files afresh. The cases cover recovery from the backup, several
 * writing processes, folders, listeners, the reading of a record and the encoding of keys. Store
 * files outlive a restart, so the fixture's destructor has to remove them before another case
 * runs.
 */
#include "forms/document/workflow/workflow_manager.h"

#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/store/store_files.h"
#include "forms/document/workflow/workflow_store.h"
#include "pellumo/testing/plugin_test.h"
#include "pellumo/view/view.h"

#include <sys/wait.h>

#include <fstream>

using pellumo::PluginTest;
namespace fs = std::filesystem;

namespace {

CAS::Text text(const std::string& utf8)
{
    CAS::Text made;
    made.setFromUTF8(utf8);
    return made;
}

class WorkflowManagerTest : public PluginTest {
protected:
    // The manager goes first, so that the directory isn't removed under an open store.
    ~WorkflowManagerTest() override
    {
        restart();
        fs::remove_all(store().parent_path());
    }

    fs::path store(const char* name = "AdhocWorkflow")
    {
        return fs::path{std::getenv("XDG_DATA_HOME")} / "pellumo/Forms" / name;
    }
    void restart() { DestroyFormWorkFlowMgr(); }

    void add(const std::string& id, int role, const std::string& folder = {})
    {
        // The lock is held from creation to commit, so another process can't save its own version
        // in between and drop this record.
        const WorkflowStoreLock lock;
        CAS::Cab record = GetWorkflowStore().createWorkflowRecord(text(id));
        record.putText("workflowId", text(id));
        record.putInt("userRole", role);
        record.putText("trackerFolder", text(folder));
        GetWorkflowStore().commitStore();
    }
    std::vector<std::string> ids()
    {
        std::vector<std::string> found;
        GetWorkflowStore().visitAllWorkflows([&](const CAS::Text& id) {
            found.push_back(id.utf8());
            return true;
        });
        return found;
    }
};

using Ids = std::vector<std::string>;

TEST_F(WorkflowManagerTest, RecordsLastAndALostStoreComesBackButNotAnEmptiedOne)
{
    add("one", CWorkflowInfo::initiated);
    restart();
    // Opening the store is what copies it to the backup; a commit leaves the backup alone unless
    // the store is empty. Without this read the damaged store below would have nothing to come
    // back from.
    EXPECT_EQ(ids(), Ids{"one"});
    restart();
    for (const char* damage : {"", "cab1{3:"}) {
        std::ofstream{store()} << damage;
        EXPECT_EQ(ids(), Ids{"one"}) << damage;
        restart();
    }
    EXPECT_TRUE(GetWorkflowStore().deleteWorkflowRecord(text("one")));
    // Deleting the last record empties the backup too, so the reopening below finds nothing to
    // restore.
    EXPECT_FALSE(fs::exists(store()));
    restart();
    EXPECT_EQ(ids(), Ids{});
}

TEST_F(WorkflowManagerTest, ProcessesThatRecordAtOnceLoseNothing)
{
    add("first", CWorkflowInfo::initiated);
    constexpr int count = 8;
    for (int i = 0; i < count; ++i)
        if (fork() == 0) {
            restart(); // with a lock of its own
            add("of process " + std::to_string(i), CWorkflowInfo::received);
            // Leaving through _exit skips the fixture's destructor, which would remove the store
            // under the other processes.
            _exit(0);
        }
    for (int i = 0; i < count; ++i) {
        int status = 0;
        wait(&status);
        EXPECT_EQ(status, 0);
    }
    // The parent's copy dates from before the children wrote. Taking the lock in add notices the
    // changed file stamp and reloads; saving the old copy would lose their eight records and leave
    // 2 instead of 10.
    add("last", CWorkflowInfo::initiated);
    EXPECT_EQ(ids().size(), count + 2u);
}

TEST_F(WorkflowManagerTest, AFolderGoesWithItsOwnWorkflowsAlone)
{
    using Info = CWorkflowInfo;
    EXPECT_TRUE(GetWorkflowStore().addFolder(Info::received, text("Steuer/2024")));
    EXPECT_FALSE(GetWorkflowStore().addFolder(Info::received, text("Steuer/2024")));
    add("mine", Info::initiated, "Steuer/2024");
    add("theirs_rcp", Info::received, "Steuer/2024");
    // This folder differs from the removed one only in the case of a letter, so its workflow has
    // to stay. The one called mine stays because of its role.
    add("other_rcp", Info::received, "steuer/2024");
    ASSERT_EQ(GetWorkflowStore().getFolders(Info::received).size(), 1u);
    EXPECT_EQ(GetWorkflowStore().getFolders(Info::received)[0].utf8(), "Steuer/2024");
    EXPECT_TRUE(GetWorkflowStore().removeFolder(Info::received, text("Steuer/2024")));
    EXPECT_EQ(ids(), (Ids{"mine", "other_rcp"}));
}

TEST_F(WorkflowManagerTest, ListenersHearOnceOfAnUpdate)
{
    // The listener is compared and stored as a plain function pointer, which a capturing lambda
    // can't become, so it writes into a static.
    static std::string heard;
    heard.clear();
    const WorkflowListener listener = [](WorkflowEvent event, const CAS::Text* id, void* client) {
        heard += std::to_string(static_cast<int>(event)) + (id ? id->utf8() : "")
            + static_cast<const char*>(client) + " ";
    };
    char first[] = "A", second[] = "B";
    GetWorkflowStore().addListener(listener, first);
    GetWorkflowStore().addListener(listener, second);
    add("w", CWorkflowInfo::initiated);
    GetWorkflowStore().beginUpdate();
    GetWorkflowStore().getWorkflowInfo(text("w"))->setTrackerFolder(text("f"));
    RemoveWorkflow(text("w"), true);
    EXPECT_EQ(heard, "");
    GetWorkflowStore().endUpdate();
    GetWorkflowStore().removeListener(listener, first);
    GetWorkflowStore().deleteWorkflowRecord(text("w"));
    // Two changes inside the update arrive as one event 3 without an id, once for each client. The
    // removal afterwards is event 2 with the id w, and only B is left to hear it.
    EXPECT_EQ(heard, "3A 3B 2wB ");
}

TEST_F(WorkflowManagerTest, ARecordReadsAsItsParts)
{
    CAS::Cab record;
    CAS::Cab responses, jane, history;
    jane.putText("name", text("Jane"));
    jane.putInt("numTotalResps", 2);
    jane.putText("lastRespTime", text("D:20240229233000Z"));
    responses.putCab(RespondentKey(text("Jane.Doe+x@Example.org")), std::move(jane));
    responses.putCab(RespondentKey({}), CAS::Cab::create());
    record.putCab("responses", std::move(responses));
    record.putBool("allowAnonymous", true);
    history.putText("7", text("time:D:20240229233000Z;status: 2"));
    record.putCab("submitHistory", std::move(history));
    record.putText("formFilePath", text("https://example.org/f.pdf"));
    record.putInt("distributionMethod", 4);
    record.putInt("accessLevel", 5);
    CWorkflowInfo info{record};
    EXPECT_EQ(info.getNumRespondents(), 1);
    std::string people;
    info.enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& recipient) {
        people += recipient.user.name.utf8() + "<" + recipient.user.email.utf8() + ">"
            + (recipient.lastResponseTime ? std::to_string(recipient.lastResponseTime->day) : "-")
            + " ";
        return true;
    });
    // The address comes back in lower case, and 29 is the day in D:20240229233000Z. Only the start
    // is compared, as the second entry may follow.
    EXPECT_EQ(people.find("Jane<jane.doe+x@example.org>29 "), 0u) << people;
    ASSERT_EQ(info.getSubmitHistory().size(), 1u);
    EXPECT_EQ(info.getSubmitHistory()[0].status, 2);
    EXPECT_EQ(info.getSubmitHistory()[0].time->minute, 30);
    EXPECT_EQ(info.getFormFilePath().utf8(), "https://example.org/f.pdf");
    EXPECT_EQ(info.getUserRole(), CWorkflowInfo::initiated);
    EXPECT_EQ(info.getDistributionMethod() + info.getAccessLevel(), 0);
    EXPECT_FALSE(info.getSentDate());
}

TEST_F(WorkflowManagerTest, StoreKeysTakeAnyName)
{
    // An underscore introduces four hex digits, 5f for the underscore itself and 2e for the dot. A
    // literal underscore must be escaped as well, or decoding would be ambiguous.
    for (const auto& [name, key] : std::initializer_list<std::pair<const char*, const char*>>{
             {"", "_sSs_"}, {"a_b.c", "a_005fb_002ec"}, {"hello", "hello"}}) {
        EXPECT_EQ(EncodeStoreKey(name), key);
        EXPECT_EQ(DecodeStoreKey(key), name);
    }
}

}
