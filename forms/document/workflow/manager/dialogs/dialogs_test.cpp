/*
 * Drives the workflow dialogs by queued actions: what is passed to inNextDialog runs while the
 * modal call after it is open, so it has to be queued before the call whose result is checked. The
 * cases cover the way a form is sent, the server proposed from the last time, the choice of an
 * identity and a warning with a link. Server preferences are written by one case and emptied again
 * at its end, so that the others start without servers.
 */
#include "forms/document/workflow/manager/dialogs/choose_secure_id.h"
#include "forms/document/workflow/manager/dialogs/distribution_start.h"
#include "forms/document/workflow/testing.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/eshft.h"

using namespace pellumo::ui;

namespace {

class WorkflowDialogsTest : public WorkflowTest {
protected:
    // One server that reviews know, and one that forms have used last.
    static void offerServers()
    {
        // Has the shape that fillServerPopup reads: a cabinet for each server with its name under
        // "UI" and its address under "URL". The third address marks a server for reviews only,
        // which the popup leaves out, so just Alpha and Beta are listed.
        CAS::Cab servers = CAS::Cab::create();
        for (const auto& [key, name, url] : {std::tuple{"0", "Alpha", "https://alpha.example/"},
                 {"1", "Beta", "https://beta.example/"},
                 {"2", "Reviews", "urn:pellumo:Collaboration/SharedReview/WebDAV"}}) {
            CAS::Cab server = CAS::Cab::create();
            server.putText("UI", text(name));
            server.putText("URL", text(url));
            servers.putCab(key, std::move(server));
        }
        PeluViewUserInterface.setPrefTable("Collab", "ReviewServers", servers.release());
        // Name and address both have to match an entry before it is proposed. They match Beta, the
        // second one, because Alpha would also be selected if nothing matched.
        PeluViewUserInterface.setPrefText(
            "FormsPrefs", "LastUsedDistSeverUI", text("Beta").handle());
        PeluViewUserInterface.setPrefText(
            "FormsPrefs", "LastUsedDistSeverURL", text("https://beta.example/").handle());
    }
    static void forgetServers()
    {
        PeluViewUserInterface.setPrefTable("Collab", "ReviewServers", CAS::Cab::create().release());
    }
};

TEST_F(WorkflowDialogsTest, FormsGoByMailUnlessThePersonChoosesAnotherWay)
{
    inNextDialog([] { clickItem("Continue"); });
    EXPECT_EQ(RunDistributionStartDialog(nullptr).choice, DistributionStart::email);
    // A click on a description selects its option. The one on "fads" changes nothing, as its radio
    // button is disabled, so the web page stays chosen and the button still reads "Launch".
    inNextDialog([] {
        EXPECT_THAT(describeWindows(), testing::Not(testing::HasSubstr("adco")));
        clickItem("fods");
        clickItem("fads"); // the application isn't installed
        clickItem("Launch");
    });
    EXPECT_EQ(RunDistributionStartDialog(nullptr).choice, DistributionStart::webPage);
    inNextDialog([] { clickItem("Cancel"); });
    EXPECT_EQ(RunDistributionStartDialog(nullptr).choice, DistributionStart::cancelled);
}

TEST_F(WorkflowDialogsTest, TheServerOfTheLastTimeIsProposed)
{
    offerServers();
    inNextDialog([] {
        clickItem("islb");
        clickItem("Continue");
    });
    const DistributionStart proposed = RunDistributionStartDialog(nullptr);
    EXPECT_EQ(proposed.choice, DistributionStart::server);
    EXPECT_EQ(proposed.serverURL.utf8(), "https://beta.example/");
    // Picking an entry in the popup selects the server option too, without a click on its radio
    // button. "New Server..." stands for no known server, hence the empty address.
    inNextDialog([] {
        setItem("ispu", "New Server...");
        clickItem("Continue");
    });
    const DistributionStart fresh = RunDistributionStartDialog(nullptr);
    EXPECT_EQ(fresh.choice, DistributionStart::server);
    EXPECT_TRUE(fresh.serverURL.isEmpty());
    forgetServers();
}

TEST_F(WorkflowDialogsTest, AnIdentityIsChosenByItsName)
{
    const PDDoc form = newForm({});
    const StScriptContext context{form};
    CAS::Cab identities = CAS::Cab::create();
    std::int32_t count = 0;
    for (const char* source : {"({ subjectDN: { cn: 'No issuer', e: '' } })",
             "({ issuerDN: {}, subjectDN: { cn: 'Jane', e: 'jane@x.org' } })",
             "({ issuerDN: {}, subjectDN: { cn: 'Jane', e: '' } })"}) {
        const ScriptValue identity = ESHFT.newUndefinedValue(context.get(), true);
        ESHFT.runScript(form, nullptr, source, nullptr, identity, true, false);
        ASExtra.putCabPointer(identities.handle(), std::to_string(count++).c_str(), "ESObject",
            ESHFT.toObject(identity, true), nullptr);
    }
    std::string told;
    person().answerAlert = [&](const Alert& alert) {
        told += alert.message;
        return AlertAnswer{};
    };
    inNextDialog([] {
        // OK is refused while nothing is selected, and the dialog stays open for the steps that
        // follow.
        EXPECT_THAT(refusalOf([] { clickItem("OK"); }), testing::HasSubstr("Select a digital ID"));
        setItem("list", "#2");
        clickItem("OK");
    });
    EXPECT_EQ(ChooseSecureID(stateOf(form), identities, false), 2);
    inNextDialog([] { clickItem("Cancel"); });
    EXPECT_EQ(ChooseSecureID(stateOf(form), identities, true), -1);
    // Nothing is queued for the empty cabinet, since the answer has to come without a person
    // choosing.
    EXPECT_EQ(ChooseSecureID(stateOf(form), {}, true), -1);
    PDModel.closeDoc(form);
}

TEST_F(WorkflowDialogsTest, TheWarningLeadsToAPageAndStaysOpen)
{
    std::string opened;
    person().openURL = [&](const std::string& address) { return !(opened = address).empty(); };
    inNextDialog([] {
        clickItem("lnk1");
        clickItem("OK");
    });
    ShowCirrovaneFormwrightWarning();
    EXPECT_NE(opened, "");
}

}
