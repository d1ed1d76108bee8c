#include "forms/document/workflow/online/online_service.h"

#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/online/distribution_server.h"
#include "forms/document/workflow/online/service_requests.h"
#include "forms/document/workflow/testing.h"
#include "pellumo/api/workflow_names.h"
#include "pellumo/sync/synchronisation.h"
#include "pellumo/testing/web_server.h"

using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

TEST(ServiceAnswers, TellOfNodes)
{
    const auto node = ReadNodeAnswer(R"(<response status="ok">
        <node nodeid="a" name="Forms" recipienturl="http://x/" directory="true"
            behavior="&lt;datafolderid>F1&lt;/datafolderid>"/>
        <children>
          <node nodeid="b" hascontent="true" filesize="12" recipienturl="http://x/b"/>
          <node nodeid="c" hascontent="false"/>
          <node nodeid="d" directory="true"/>
          <node nodeid="e" directory="true" hascontent="true" zorvikdoc="true"/>
        </children></response>)");
    ASSERT_TRUE(node);
    EXPECT_EQ(node->id + node->name + node->url + node->dataFolderId, "aFormsF1");
    ASSERT_EQ(node->children.size(), 2u);
    EXPECT_EQ(node->children[0].parentId + node->children[0].url, "ahttp://x/b");
    EXPECT_EQ(node->children[0].size, 12u);
    EXPECT_EQ(node->children[1].id, "d");
    for (const char* hostile : {"", "<response>", "<!DOCTYPE a [<!ENTITY b 'c'>]><a>&b;</a>"})
        EXPECT_FALSE(ReadNodeAnswer(hostile)) << hostile;
}

TEST(ServiceAnswers, TellWhoMayDoWhat)
{
    using List = std::vector<ParticipantAccess>;
    EXPECT_EQ(ReadAccessList(R"(<acl><user id="ann" rights=" Read, DELETE"/><user rights="owner"/>
        <user id="ben" rights="contributor,"/><user id="eve" rights="FullControl"/></acl>)"),
        (List{{"ann", 5}, {"", 0}, {"ben", 2}, {"eve", 7}}));
}

TEST(ServiceRequests, AreXMLWhateverPeopleWrite)
{
    ShareRequest request{.users = {"anna", "ben"}, .nodeId = "alpha"};
    EXPECT_EQ(request.text(),
        "<request><share><user>anna</user><user>ben</user><node>alpha</node></share>"
        "<level>2</level></request>");
    request = {.users = {"x<y"}, .subject = "Tom & Jerry", .isForThemAlone = true};
    for (const auto& [message, sent] : std::initializer_list<std::pair<const char*, const char*>>{
             {"Hello <table>", "Hello "},
             {"Hello <b>", "Hello &lt;b&gt;"},
             {"See <http://a.b/>", "See &lt;http://a.b/&gt;"},
             {"If it is < 5 but > 3\x01", "If it is &lt; 5 but &gt; 3"},
         }) {
        request.message = message;
        EXPECT_EQ(request.text(),
            "<request><share><user>x&lt;y</user><node></node></share><subject>Tom &amp; Jerry"
            "</subject><message>"
                + std::string{sent} + "</message><level>1</level></request>");
    }
    EXPECT_EQ(BuildACLRequest({{"\"anna\"", 7}, {"ben", 3}, {"carl", 1}}),
        R"(<request><acl inherit="true"><user id="&quot;anna&quot;" rights="full"/>)"
        R"(<user id="ben" rights="contributor"/><user id="carl" rights=""/></acl></request>)");
}

class OnlineServiceTest : public WorkflowTest {
protected:
    ~OnlineServiceTest() override { useService({}); }

    // As the agent writes it.
    static void useService(
        const std::vector<std::pair<const char*, std::string>>& values, bool usesOtherLogin = true)
    {
        CAS::Cab active = CAS::Cab::create(), service = CAS::Cab::create();
        for (const auto& [key, value] : values)
            active.putText(key, text(value));
        active.putBool("UseTessoAuth", usesOtherLogin);
        service.putText("ActiveSettings", text("main"));
        service.putCab("main", std::move(active));
        PeluViewUserInterface.setPrefTable("CollabAgent", OnlineServiceName, service.release());
    }

    // Opens the data set, with what has come.
    std::size_t countResponses(const pellumo::WebServer& server)
    {
        const ViewDoc view = open(server.folder / "order_responses.pdf");
        pellumo::view::runIdle(60);
        pellumo::sync::finishSynchronisation();
        const std::size_t count = ListResponses(PeluView.getPDFDocument(view)).size();
        pellumo::view::closeDoc(view);
        return count;
    }
};

TEST_F(OnlineServiceTest, IsWhatTheSettingsName)
{
    EXPECT_FALSE(IsOnlineServiceURL("https://share.example.org/"));
    useService({{"HostURL", "https://api.share.example.org/x"}});
    EXPECT_FALSE(IsOnlineServiceURL("https://share.example.org/")) << "half of the settings";
    useService({{"HostURL", "https://api.share.example.org/x"}, {"BaseURL", "https://b.org/v1"}});
    EXPECT_EQ(GetNodeURLById("12 3"), "https://share.example.org/x/.docid/12%203/");
    EXPECT_EQ(GetShareEndpoint("123"), "https://b.org/v1/dc/123/share/");
    for (const char* url : {"http://share.example.org", "https://API.share.example.org/y z"})
        EXPECT_TRUE(IsOnlineServiceURL(url)) << url;
    for (const char* url : {"", "file:///x", "https://b.org/", "https://apix.share.example.org/"})
        EXPECT_FALSE(IsOnlineServiceURL(url)) << url;
    useService({{"HostURL", "https://share.example.org"}, {"BaseURL", "https://b.org/v1/"}}, false);
    EXPECT_TRUE(IsOnlineServiceURL("https://b.org/v1/auth/"));
}

TEST_F(OnlineServiceTest, TakesAFormAndGivesAnswersBack)
{
    pellumo::WebServer server{"online_service.py"};
    std::string told;
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        told += alert.message + "\n";
        return pellumo::ui::AlertAnswer{};
    };
    useService({{"HostURL", server.url("")}, {"BaseURL", server.url("/api/")}});
    const CAS::Text workflowId = distribute(server.folder, server.url("/"));
    ASSERT_FALSE(workflowId.isEmpty()) << told;

    fs::path workspace;
    for (const auto& each : fs::directory_iterator{server.folder / "files"})
        workspace = each.path();
    ASSERT_TRUE(fs::exists(workspace / "order_distributed.pdf")) << told;
    EXPECT_TRUE(server.run("xmllint --noout share.xml acl.xml").succeeded);
    EXPECT_THAT(server.read("share.xml"), HasSubstr("<user>ann@example.org</user>"));
    EXPECT_THAT(server.read("acl.xml"), HasSubstr(R"("jane@example.org" rights="full")"));

    fs::copy_file(workspace / "order_distributed.pdf", workspace / "Responses/ann.pdf");
    EXPECT_EQ(countResponses(server), 1u) << told;

    // The next run ends it for the tracker, and leaves to the service what is there.
    DestroyFormWorkFlowMgr();
    AttachWorkflowStores();
    EXPECT_EQ(store().getWorkflowInfo(workflowId)->getState(), CWorkflowInfo::ended);
    fs::copy_file(workspace / "order_distributed.pdf", workspace / "Responses/ben.pdf");
    EXPECT_EQ(countResponses(server), 2u) << told;
}

TEST_F(OnlineServiceTest, LetsInWhomTheAuthorNamesAndNobodyElse)
{
    pellumo::WebServer server{"online_service.py"};
    useService({{"HostURL", server.url("")}, {"BaseURL", server.url("/api/")}});
    server.write("acl.xml", R"(<acl><user id="zoe" rights="contributor"/></acl>)");
    server.write("form.pdf", "%PDF");
    CAS::Cab settings = CAS::Cab::create();
    for (const auto& [key, value] : std::initializer_list<std::pair<const char*, std::string>>{
             {"driver", WorkflowDriver::onlineService},
             {"localPath", server.folder / "form.pdf"},
             {"invitees", "\"Lee, Ann\" <ann@example.org>;zoe"},
             {"initiatorEmail", "jane@example.org"},
             {"setACL", "true"},
         })
        settings.putText(key, text(value));
    const auto workflow = DocCtrWorkflow::make(std::move(settings));
    EXPECT_TRUE(workflow->prepareWorkspace() && workflow->upload() && workflow->shareFiles());
    EXPECT_THAT(
        server.read("share.xml"), HasSubstr("<user>ann@example.org</user><user>zoe</user><node>"));
    EXPECT_THAT(server.read("share.xml"), HasSubstr("<level>1</level>"));
    EXPECT_EQ(server.read("acl.xml"),
        R"(<request><acl inherit="true"><user id="ann@example.org" rights="contributor"/>)"
        R"(<user id="jane@example.org" rights="full"/><user id="zoe" rights="contributor"/>)"
        "</acl></request>");
}

TEST_F(OnlineServiceTest, KeepsNothingOfAFormThatDoesNotGoOut)
{
    pellumo::WebServer server{"online_service.py"};
    pellumo::ui::person().answerAlert
        = [](const pellumo::ui::Alert&) { return pellumo::ui::AlertAnswer{}; };
    useService({{"HostURL", server.url("")}, {"BaseURL", server.url("/nothing/")}});
    EXPECT_TRUE(distribute(server.folder, server.url("/")).isEmpty());
    EXPECT_TRUE(fs::is_empty(server.folder / "files"));
}

}
