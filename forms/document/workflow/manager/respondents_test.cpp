#include "forms/document/workflow/respondents.h"

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/testing.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/ui/identity.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

class RespondentsTest : public WorkflowTest {
protected:
    static std::string responsesTo(const std::string& workflow)
    {
        std::string people;
        store().getWorkflowInfo(text(workflow))->enumerateResponses([&](const auto& recipient) {
            people += recipient.user.name.utf8() + "<" + recipient.user.email.utf8() + ">"
                + std::to_string(recipient.numTotalResponses) + " ";
            return true;
        });
        return people;
    }
};

TEST_F(RespondentsTest, NoNameEndsTheCommentOrAddsALine)
{
    const PDDoc form = newForm({"/FT /Tx /T (a)"});
    stateOf(form).setWorkflowText("workflowId", text("w"));
    for (const std::string name :
        {"--><x/>\r\nsubmissionId: 2", "a---b-", "&#45;&#; &#999; &amp;", "Zo\xC3\xAB: <y>"}) {
        const std::string block
            = BuildFormsMetadataBlock(form, text(name), text("a--b@c.d"), {}, text("1")).utf8();
        EXPECT_EQ(block.find("--"), block.npos) << block;
        const CAS::Cab values = ParseFormsMetadataBlock(block);
        EXPECT_EQ(values.getText("respondentName").utf8(), name);
        EXPECT_EQ(values.getText("respondent").utf8(), "a--b@c.d");
        EXPECT_EQ(values.getText("submissionId").utf8(), "1");
        EXPECT_EQ(values.getText("workflowId").utf8(), "w");
    }
    EXPECT_FALSE(ParseFormsMetadataBlock("respondent: a").handle());
    PDModel.closeDoc(form);
}

TEST_F(RespondentsTest, OneNameIsWrittenInManyWays)
{
    const std::string name = FoldName(text("Ida \xC3\x9C"
                                           "bel"))
                                 .utf8();
    for (const char* other : {"ida \xC3\xBC"
                              "bel",
             " Ida\xC2\xA0  U\xCC\x88"
             "bel "})
        EXPECT_EQ(FoldName(text(other)).utf8(), name);
    EXPECT_NE(FoldName(text("Ida Ubel")).utf8(), name);
}

TEST_F(RespondentsTest, ResponsesAreCountedWithThoseWhoWereInvited)
{
    CAS::Cab distribution = CAS::Cab::create();
    distribution.putText("workflowId", text("w"));
    distribution.putText("invitees", text("Ann Lee <ann@x.org>; bob@x.org;"));
    store().createInitiatedWorkflow(distribution);
    EXPECT_TRUE(store().isOwnWorkflow(text("w")));

    for (const char* id : {"1", "2", "2"}) // which comes again
        store().recordResponses(text("w"),
            {{.id = text(id), .name = text("Bob"), .email = text("Bob@x.org"), .date = {}}});
    store().addInvitees(text("w"), text("bob@x.org\tEve <eve@x.org>"));
    EXPECT_EQ(responsesTo("w"), "Ann Lee<ann@x.org>0 Bob<bob@x.org>2 Eve<eve@x.org>0 ");
    EXPECT_EQ(store().getWorkflowInfo(text("w"))->getNumResponses(), 2);
}

TEST_F(RespondentsTest, WhoReturnsAFormSaysWhoHeIsAndMayBeRemembered)
{
    const PDDoc form = newForm({"/FT /Tx /T (a)"});
    stateOf(form).setWorkflowText("initiator", text("boss@x.org"));
    const ViewDoc view = show(form);
    const auto answer = [&](const std::function<void()>& steps) {
        inNextDialog([=] {
            EXPECT_THAT(describeWindows(), HasSubstr("boss@x.org"));
            steps();
            clickItem("Submit");
        });
        CAskIdentityDialog dialog{view};
        return dialog.run() == okItemId ? dialog.name.utf8() + "," + dialog.email.utf8() : "";
    };
    const auto sayWho = [] {
        setItem("name", "Ann Lee");
        for (const char* address : {"", "ann at x.org"}) {
            setItem("emal", address);
            EXPECT_NE(refusalOf([] { clickItem("Submit"); }), "") << address;
        }
        setItem("emal", "ann@x.org");
        setItem("remb", "on");
    };
    EXPECT_EQ(answer(sayWho), "Ann Lee,ann@x.org");
    EXPECT_EQ(answer([] {}), "Ann Lee,ann@x.org");
    EXPECT_EQ(getIdentity(emailAddress), "ann@x.org");
    for (const int item : {1, 3, 6, 7})
        setIdentity(item, "");
}

}
