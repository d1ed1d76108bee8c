#include "forms/document/workflow/above/tools.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/tools/dialogs/wizard/wizard_dialog.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/virezize.h"
#include "pellumo/core/tables.h"
#include "pellumo/ui/testing.h"

using namespace pellumo::ui;
using testing::HasSubstr;
using testing::Not;

namespace {

std::string notes;

struct NotingPage : CWizardHandler {
    NotingPage(std::string name, bool enabled)
        : CWizardHandler(IDS_CREATE_FORM_START, 8010, enabled)
        , name(std::move(name))
    {
    }
    void initPanel() override { notes += name + ".init "; }
    bool canLeave() override { return !holds; }
    void apply() override { notes += name + ".apply "; }
    void destroyPanel() override { notes += name + ".destroy "; }
    void onNotify(Notifier) override { notes += name + ".notify "; }
    void onActivate() override { notes += name + ".on "; }
    void onDeactivate() override { notes += name + ".off "; }

    std::string name;
    bool holds = false;
};

struct FourPages : CWizardDialog {
    FourPages()
        : CWizardDialog("A_CreateNewForm_Lg_N.png", IDS_CREATE_FORM)
    {
        notes.clear();
    }
    ~FourPages() override { notes += "deleted"; }

    NotingPage a{"a", true}, b{"b", false}, c{"c", true}, d{"d", false};
    CWizardHandler* all[4] = {&a, &b, &c, &d};
};

using Wizard = DialogTest;

TEST_F(Wizard, PassesOverDisabledPagesAndStaysWhereAPageHoldsIt)
{
    FourPages wizard;
    inNextDialog([&] {
        EXPECT_THAT(describeWindows(), HasSubstr("Step 1 of 2"));
        EXPECT_FALSE(findControl("prev").isEnabled());
        clickItem("Next");
        EXPECT_THAT(describeWindows(), HasSubstr("Step 2 of 2"));
        clickItem("brws");
        wizard.c.holds = true;
        clickItem("Back");
        clickItem("Finish");
        EXPECT_FALSE(wizard.onOK());
        wizard.c.holds = false;
        EXPECT_TRUE(wizard.onOK());
        clickItem("Back");
        clickItem("Next");
        clickItem("Finish");
    });
    EXPECT_TRUE(wizard.runModal(wizard.all, true, false));
    EXPECT_EQ(notes,
        "a.init a.on c.init a.off c.on c.notify a.apply c.apply c.off a.on a.off c.on a.destroy "
        "c.destroy ");
}

TEST_F(Wizard, AModelessOneDeletesItselfWhenTheHostIsIdle)
{
    auto* wizard = new FourPages;
    ASSERT_EQ(wizard->run(wizard->all, false, true), okItemId);
    EXPECT_THAT(describeWindows(), HasSubstr("wt03"));
    EXPECT_THAT(describeWindows(), Not(HasSubstr("wt02")));
    clickItem("Cancel");
    pellumo::view::runIdle(10);
    EXPECT_EQ(
        notes, "a.init b.init c.init d.init a.on a.destroy b.destroy c.destroy d.destroy deleted");
}

struct CreateFormWizard : DialogTest {
    // What the person is told on the way; he cancels every question.
    std::string run(std::function<void()> steps)
    {
        std::string told;
        person().answerAlert = [&](const Alert& alert) {
            told += alert.message + "\n";
            return AlertAnswer{static_cast<std::int32_t>(alert.buttons.size())};
        };
        person().openURL = [&](const std::string& address) { return !(told += address).empty(); };
        inNextDialog(std::move(steps));
        RunCreateFormWizard();
        for (int step = 0; step < 3; ++step)
            pellumo::view::runIdle(20);
        return told;
    }
    std::string clicking(std::vector<const char*> items)
    {
        return run([&] { std::ranges::for_each(items, clickItem); });
    }
    static void browseTo(const std::string& file)
    {
        person().chooseFiles = [file](const FileDialog&) { return std::vector{file}; };
        clickItem("brws");
    }
    static bool isEditing()
    {
        std::uint16_t mode = 0;
        return PeluViewUserInterface.getFormEditMode(PeluView.getActiveViewDoc(), &mode);
    }
};

TEST_F(CreateFormWizard, WithoutADocumentItInsistsOnAFileThatOpens)
{
    EXPECT_THAT(run([] {
        EXPECT_FALSE(findControl("pfst").isEnabled());
        clickItem("Next");
        EXPECT_FALSE(findControl("crnt").isEnabled());
        clickItem("Continue");
        browseTo("/nowhere/gone.pdf");
        clickItem("Continue");
        browseTo("README.md");
        clickItem("Continue");
    }),
        testing::MatchesRegex("Choose a document.\nThe file .*gone.pdf. does not exist.\n"
                              "The form could not be created.\n"));
}

TEST_F(CreateFormWizard, ALabelChoosesTheWebPage)
{
    EXPECT_EQ(
        clicking({"Next", "Back", "rslb", "Launch"}), "https://vellhub.example.com/forms/create");
}

TEST_F(CreateFormWizard, RefusesUnsavedChangesAndPortfolios)
{
    const PDDoc document = PeluView.getPDFDocument(open("resources/letter.pdf"));
    PDModel.setDocFlags(document, docModified);
    EXPECT_THAT(clicking({"Next", "Continue"}), HasSubstr("now?\nThe form could not be created."));
    EXPECT_FALSE(isEditing());

    const CosDoc objects = PDModel.getCosDoc(document);
    Cos.putDictEntryString(
        Cos.getDocRoot(objects), "Collection", Cos.newDictionary(objects, false, 0));
    PDModel.clearDocFlags(document, 3);
    EXPECT_THAT(clicking({"Next", "Continue"}), HasSubstr("A portfolio cannot"));
    EXPECT_FALSE(isEditing());
}

TEST_F(CreateFormWizard, EditsWhatAScannerBrings)
{
    open("resources/letter.pdf");
    const auto scan = [&] { return clicking({"Next", "scan", "Continue"}); };
    EXPECT_THAT(scan(), HasSubstr("could not be scanned"));

    static std::uint64_t result;
    void (*scanner)(ScanRequest*) = [](ScanRequest* request) {
        request->result = result;
        PeluView.registerIdleProc(request->done, request, 0);
    };
    const HostTable table = pellumo::newTable(1, 0x20000);
    table[Virezize.scanDocument.number] = reinterpret_cast<TableRoutine>(scanner);
    pellumo::registerTable("Virezize", table);
    result = 0;
    EXPECT_THAT(scan(), HasSubstr("could not be scanned"));
    EXPECT_FALSE(isEditing());
    result = 1;
    EXPECT_EQ(scan(), "");
    EXPECT_TRUE(isEditing());
}

}
