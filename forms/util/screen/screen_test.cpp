/*
 * Tests alerts, file dialogs, menu items, arrow drawing and the page lookup of widgets against a
 * host whose user is scripted. The person() object stands for that user: a test sets what it
 * answers, runs the code and then looks at what was shown or returned. The fixture records the
 * alerts, while other tests read the menus, the drawing calls or the PDF objects.
 */
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/file_dialogs.h"
#include "forms/util/screen/menu_items.h"
#include "forms/util/screen/page_drawing.h"

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/model/testing.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/menus.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/view.h"

#include <gmock/gmock.h>
#include <string>
#include <vector>

// What the user sees, chooses and answers.

namespace {

using pellumo::ui::Alert;
using pellumo::ui::AlertAnswer;
using pellumo::ui::FileDialog;
using pellumo::ui::person;
using ::testing::ElementsAre;

class ScreenTest : public pellumo::ModelTest {
protected:
    ScreenTest()
    {
        person().answerAlert = [this](const Alert& alert) {
            shown.push_back(alert);
            return answer;
        };
    }
    // The script captures this fixture, so it is cleared before the fixture goes.
    ~ScreenTest() override { person() = {}; }

    std::vector<Alert> shown;
    // Given to each alert; a test changes it before the call that it concerns.
    AlertAnswer answer;
};

CAS::Text text(const char* bytes)
{
    return CAS::Text::fromBytes(bytes);
}

// Global because the menu callback is a plain function, which can't capture a counter.
int timesChosen = 0;
void onChoose(void*)
{
    ++timesChosen;
}

bool never(void*)
{
    return false;
}

}

TEST_F(ScreenTest, QuestionsAreAnsweredByTheirButtons)
{
    answer.button = 2;
    EXPECT_EQ(AskYesNo(nullptr, text("Sure?"), true), 2);
    EXPECT_EQ(AskYesNo(nullptr, text("Sure?"), false), 2);
    EXPECT_EQ(shown[0].message, "Sure?");
    // The flag changes which buttons are offered, though the scripted answer is the same.
    EXPECT_NE(shown[0].buttons, shown[1].buttons);

    bool state = false;
    // The tick in the answer has to come back through the pointer to state.
    answer.checked = true;
    AskWithTwoButtons(nullptr, text("?"), IDS_YES, IDS_NO, warningIcon, &state, IDS_OK_BUTTON);
    EXPECT_TRUE(state);
    EXPECT_FALSE(shown[2].checkBox.empty());
}

TEST_F(ScreenTest, ErrorsSayWhatWentWrong)
{
    // The text holds a "%1" of its own, which must survive when the message is put together.
    ShowErrorAlert(nullptr, text("Not saved: 100%1.pdf."), 2);
    EXPECT_TRUE(shown[0].message.starts_with("Not saved: 100%1.pdf. "));
    // The text's own "%1" stands at 14, so a search from 20 finds only a placeholder that was left
    // unfilled.
    EXPECT_EQ(shown[0].message.find("%1", 20), std::string::npos);

    answer.checked = true;
    for (int i = 0; i < 2; ++i)
        ShowAlertOnce(nullptr, text("Tip"), "ScreenTest:Tip", true, noteIcon);
    // One alert comes from the error above and one from the first tip, whose ticked box keeps the
    // second away.
    EXPECT_EQ(shown.size(), 2u) << "the second tip is not shown";
}

TEST_F(ScreenTest, FilesAreChosenInDialogs)
{
    std::vector<FileDialog> dialogs;
    person().chooseFiles = [&](const FileDialog& dialog) {
        dialogs.push_back(dialog);
        // Two files come back whatever was asked for; opening takes both, saving only the first.
        return std::vector<std::string>{"/usr/a.pdf", "/usr/b.pdf"};
    };
    CAS::Path path;
    path.fromString("/usr/start.pdf", CAS::PathSyntax::platform);
    const CAS::Text none;
    EXPECT_EQ(ChoosePDFFilesToOpen(path, true, text("Open"), none).size(), 2u);
    EXPECT_EQ(dialogs[0].title, "Open");
    EXPECT_EQ(dialogs[0].folder, "/usr");
    EXPECT_EQ(dialogs[0].name, "start.pdf");
    EXPECT_THAT(dialogs[0].extensions, ElementsAre("pdf"));

    EXPECT_TRUE(ChoosePDFFileToSave(path, none, none));
    EXPECT_EQ(path.toPathString(), "/usr/a.pdf");
    // With the script cleared nobody chooses a file, which counts as cancelling.
    person() = {};
    EXPECT_FALSE(ChoosePDFFileToSave(path, none, none));
    EXPECT_EQ(path.toPathString(), "/usr/a.pdf");
}

TEST_F(ScreenTest, MenuItemsAreMadeFromTheirDescription)
{
    const Menu menu = PeluView.acquireMenuByName(PeluView.getMenubar(), "PeluForm:EditFieldsMenu");
    ASSERT_NE(menu, nullptr);
    AddMenuItemFromDescription(
        menu, {.titleId = IDS_YES, .name = "UtilTest:Yes", .execute = onChoose});
    // The temporary text lives until the end of this whole statement, so its handle holds while
    // the item is made.
    AddMenuItemFromDescription(menu,
        {.title = text("No").handle(),
            .name = "UtilTest:No",
            .execute = onChoose,
            .enabled = never});
    AddMenuSeparator(menu, 0);
    EXPECT_TRUE(pellumo::ui::choose(pellumo::ui::findMenuItem("UtilTest:Yes")));
    EXPECT_FALSE(pellumo::ui::choose(pellumo::ui::findMenuItem("UtilTest:No")));
    // Only "Yes" ran onChoose; the test routine of "No" returned false and blocked it.
    EXPECT_EQ(timesChosen, 1);
    EXPECT_NE(pellumo::ui::findMenuItem("PeluForm:Separator"), nullptr);
    PeluView.releaseMenu(menu);
}

TEST_F(ScreenTest, ArrowsPointAwayFromTheTopOfTheirBox)
{
    const PDDoc document = CoreTool.newScratchDoc();
    PDModel.releasePage(PDModel.createPage(document, -1, {0, 300 << 16, 300 << 16, 0}));
    const ViewDoc view = PeluView.openDocWindow(document, nullptr);
    const PageView pageView = PeluView.getPageView(view);
    // Earlier calls stay in the view's record, so only those after the old count belong to this
    // arrow.
    const auto lines = [&](int rotation) {
        const std::size_t before = pellumo::view::drawnOn(pageView).size();
        DrawDropDownArrow(pageView, {100, 100, 200, 115}, rotation, false, false);
        std::vector<DeviceRect> drawn;
        const auto& calls = pellumo::view::drawnOn(pageView);
        for (std::size_t i = before; i < calls.size(); ++i)
            drawn.push_back(calls[i].rect);
        return drawn;
    };
    const std::vector<DeviceRect> down = lines(0), up = lines(180);
    ASSERT_EQ(down.size(), 6u);
    // The button spans 185 to 200 across and 100 to 115 down. The longest line starts at 185 + 2
    // and 100 + (15 - 6) / 2 = 104, and ends 11 further on.
    EXPECT_EQ(down.front(), (DeviceRect{187, 104, 198, 104}));
    EXPECT_EQ(down.back(), (DeviceRect{192, 109, 193, 109}));
    // At 180 degrees the button moves to the left end, 100 to 115, and the longest line comes
    // lowest, at 104 + 5.
    EXPECT_EQ(up.front(), (DeviceRect{102, 109, 113, 109}));
    EXPECT_EQ(up.back(), (DeviceRect{107, 104, 108, 104}));
    pellumo::view::closeDoc(view);
}

TEST_F(ScreenTest, WidgetsLearnTheirPages)
{
    constexpr FixedRect size{0, 100 * fixedOne, 100 * fixedOne, 0};
    const PDDoc document = CoreTool.newScratchDoc();
    for (int i = 0; i < 3; ++i)
        PDModel.releasePage(PDModel.createPage(document, i - 1, size));
    const ViewDoc view = PeluView.openDocWindow(document, nullptr);
    PDAnnot widgets[2];
    for (int i = 0; i < 2; ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i + 1));
        widgets[i] = PDModel.createPageAnnot(page.get(), -2, "Widget"_atom, size);
        // Without this entry a widget doesn't name its page, so the page has to be found by other
        // means.
        Cos.removeDictEntry(PDModel.getAnnotCosObj(widgets[i]), "P"_atom);
    }
    EXPECT_EQ(GetAnnotPageIndex(widgets[0]), 1);
    // Only the first widget was asked about, yet the second has its page entry again too.
    EXPECT_TRUE(IsDict(Cos.getDictEntry(PDModel.getAnnotCosObj(widgets[1]), "P"_atom)));
    EXPECT_EQ(GetAnnotPageIndex(PDModel.annotFromCosObj(Cos.getNullObject())), -1);

    const PageView pageView = PeluView.getPageView(view);
    PeluView.goToPage(pageView, 2);
    const int current = PeluView.getCurrentPageNum(pageView);
    int page = -1;
    EXPECT_TRUE(IsAnnotVisible(pageView, widgets[1], page));
    // The index went in as -1 and comes back as the page on which the widget was made.
    EXPECT_EQ(page, 2);
    InvalidateWidgets(view);
    InvalidateAnnotInAllViews(view, widgets[1]);
    // Having widgets drawn anew must not move the view to another page.
    EXPECT_EQ(PeluView.getCurrentPageNum(pageView), current);
    pellumo::view::closeDoc(view);
}
