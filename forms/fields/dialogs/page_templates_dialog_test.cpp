/*
 * Drives the page templates dialog on a sample document through its controls. A test goes to a
 * page, queues its steps and runs the dialog, and then checks item states, alerts and the document
 * itself. Alerts are answered with `button`, and the last message stays in `asked`.
 */
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/templates/page_templates.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/ui/testing.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

struct PageTemplatesDialog : DialogTest {
    void SetUp() override
    {
        DialogTest::SetUp();
        view = open("resources/letter.pdf");
        // `button` is read when an alert comes up, so steps can change the answer while the dialog
        // is open.
        person().answerAlert = [this](const Alert& alert) {
            asked = alert.message;
            return AlertAnswer{button, false};
        };
    }

    void onPage(std::int32_t page, std::function<void()> steps)
    {
        PeluView.goToPage(PeluView.getPageView(view), page);
        // The steps are queued first because the next call returns only once the modal dialog has
        // closed.
        inNextDialog(std::move(steps));
        RunPageTemplatesDialog(view);
    }
    static void add(const char* name)
    {
        setItem("name", name);
        clickItem("Add");
    }
    // One letter for an enabled button and a dash for a disabled one: "-cdg" means that all but
    // the add button can be pressed.
    static std::string enabled()
    {
        std::string all;
        for (const char* id : {"addd", "chan", "dele", "goto"})
            all += findControl(id).isEnabled() ? id[0] : '-';
        return all;
    }
    std::int32_t shownPage() { return PDModel.pageFromCosObj(PDModel.getPageCosObj(page())); }
    PDPage page() { return PeluView.getPageViewPage(PeluView.getPageView(view)); }

    ViewDoc view = nullptr;
    std::string asked;
    std::int32_t button = 1;
};

}

TEST_F(PageTemplatesDialog, NamesAreTrimmedBeforeTheyAreLookedUp)
{
    onPage(0, [&] {
        EXPECT_EQ(enabled(), "----");
        add("  ");
        EXPECT_EQ(asked, "A template needs a name.");
        add(" ä\u3000");
        EXPECT_THAT(describeWindows(), HasSubstr("*ä\tOdlb_eye2.png"));
    });
    onPage(1, [&] {
        setItem("name", " ä");
        EXPECT_EQ(enabled(), "-cdg");
        clickItem("GoTo");
        EXPECT_EQ(shownPage(), 0);
        // GoTo went back to page 0, which is the template ä, so this renames it and the count
        // stays 1.
        add("b");
        EXPECT_THAT(asked, HasSubstr("already is a template"));
        EXPECT_EQ(CountTemplates(PeluView.getPDFDocument(view)), 1);
    });
}

TEST_F(PageTemplatesDialog, ChangesAndDeletesOnlyAfterYes)
{
    onPage(0, [] { add("a"); });
    onPage(1, [] { add("b"); });
    onPage(2, [&] {
        setItem("list", "b");
        // 2 answers no, so b must stay on page 1 and page 2 stays without a name.
        button = 2;
        clickItem("Change");
        clickItem("Delete");
        EXPECT_FALSE(GetPageTemplateName(page()));
        button = 1;
        clickItem("Change");
        EXPECT_TRUE(GetPageTemplateName(page()));
        clickItem("Delete");
        // Deleting b, the last entry, moves the selection up to a.
        EXPECT_EQ(valueOf("name"), "a");
        clickItem("list:a");
        EXPECT_THAT(describeWindows(), HasSubstr("*a\tOdlb_eye1.png"));
        // The name is taken, so adding is off, and a is hidden, so the other three are off too.
        EXPECT_EQ(enabled(), "----");
        clickItem("list:a");
        clickItem("Delete");
        EXPECT_EQ(valueOf("name"), "");
    });
    EXPECT_EQ(CountTemplates(PeluView.getPDFDocument(view)), 0);
}

TEST_F(PageTemplatesDialog, AsksNothingWhereTheHostSaysSo)
{
    const pellumo::Replaced quiet{PeluView.getAppPref,
        [](std::int32_t preference) -> std::intptr_t { return preference == 14; }};
    onPage(0, [] { add("a"); });
    onPage(1, [&] {
        setItem("list", "a");
        clickItem("Change");
        EXPECT_TRUE(GetPageTemplateName(page()));
        clickItem("Delete");
        EXPECT_FALSE(GetPageTemplateName(page()));
    });
    // Still empty, so neither a question nor an error alert came up.
    EXPECT_EQ(asked, "");
}

TEST_F(PageTemplatesDialog, TheEyeDoesNothingWithoutASelection)
{
    onPage(0, [] {
        add("a");
        // Replaced after adding, so that just the click meets the missing selection; onListClick
        // then returns before it touches the document.
        const pellumo::Replaced none{
            UITCORE.getSelectedEntry, [](DialogItem) -> ListEntry { return nullptr; }};
        clickItem("list:a");
    });
    EXPECT_EQ(PDModel.getPageCount(PeluView.getPDFDocument(view)), 3);
}
