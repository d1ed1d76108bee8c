/*
 * Exercises the services that the forms code gets from its host: texts, icons, cursors, alerts and
 * preferences. Alerts are answered by a callback that a test installs, which also counts or
 * records what was shown. Preferences are written in one scope and read through a new object
 * afterwards, so that the tests see what was stored and not what an object still holds.
 */
#include "forms/host/preferences/common_prefs.h"
#include "forms/host/preferences/prefs_cab.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/embedded_resources.h"
#include "forms/host/resources/ui_strings.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/input.h"

#include <string>
#include <vector>

using CAS::Text;

namespace {

// A static object, so it is there before the first test runs and stays until the program ends.
const pellumo::FreshUserFolders userFolders;

class ServicesTest : public pellumo::HostTest {
protected:
    // The callbacks refer to local variables of the test that installed them, so none may stay
    // behind for the next test.
    ~ServicesTest() override { pellumo::ui::person() = {}; }
};

}

TEST_F(ServicesTest, UITextsAreFoundByTheirNumbers)
{
    Text text = Text::fromBytes("before");
    // The count is the first index past the end. Like the unused number below, it must leave the
    // text as it was.
    LoadUIStringByIndex(uiStringCount, text.handle());
    LoadUIStringByIndex(956, text.handle()); // names no text
    EXPECT_EQ(text.utf8(), "before");
    LoadUIStringByIndex(IDS_FULL_NAME, text.handle());
    EXPECT_EQ(text.utf8(), "Pellumo Forms");
    EXPECT_EQ(MakeUIStringText(0).handle(), nullptr);

    // Room for four characters and the terminating zero, hence "Pell".
    char buffer[5];
    EXPECT_STREQ(LoadUIStringToBuffer(IDS_FULL_NAME, buffer, sizeof buffer), "Pell");
    EXPECT_EQ(LoadUIStringToBuffer(-1, buffer, sizeof buffer), nullptr);
}

TEST_F(ServicesTest, IconsAreFoundHoweverTheirNamesAreWritten)
{
    const void* icon = nullptr;
    const void* again = nullptr;
    std::uint32_t size = 0;
    EXPECT_TRUE(GetEmbeddedIcon("A_Barcode_Lg_N.png", &icon, &size));
    EXPECT_GT(size, 0U);
    // Other separators in the name lead to the same data, which the equal pointers show.
    EXPECT_TRUE(GetEmbeddedIcon("A-Barcode Lg_N_png", &again, &size));
    EXPECT_EQ(icon, again);
    // A name with a folder finds nothing, and the failure clears the pointer and the size that the
    // calls before had set.
    EXPECT_FALSE(GetEmbeddedIcon("../icons/A_Barcode_Lg_N.png", &icon, &size));
    EXPECT_EQ(icon, nullptr);
    EXPECT_EQ(size, 0U);
}

TEST_F(ServicesTest, CursorsAreTheHostsButForOne)
{
    EXPECT_EQ(GetCursorByIndex(0), GetCursorByIndex(1));
    EXPECT_EQ(GetCursorByIndex(3), PeluView.getStandardCursor(0));
    const Cursor own = GetCursorByIndex(6);
    ASSERT_NE(own, nullptr);
    EXPECT_EQ(own, GetEmbeddedCursor(1000));
    EXPECT_GT(own->pngLength, 0U);
    EXPECT_EQ(GetEmbeddedCursor(1001), nullptr);
}

TEST_F(ServicesTest, OnlyAYesIsRemembered)
{
    int shown = 0;
    pellumo::ui::AlertAnswer answer;
    // The answer is captured by reference, so each assignment below changes what the next alert
    // returns.
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        ++shown;
        EXPECT_EQ(alert.buttons.size(), 2U);
        return answer;
    };
    const auto ask = [](const char* key) {
        return AskWithDontShowAgain(nullptr, Text::fromBytes("Sure?"), key, 4, false);
    };
    // Button 2 with the box ticked: were this remembered, the next question would not be shown.
    answer = {2, true};
    EXPECT_FALSE(ask("ServicesTest"));
    answer = {1, false};
    EXPECT_TRUE(ask("ServicesTest"));
    answer = {1, true};
    EXPECT_TRUE(ask("ServicesTest"));
    // Answered from what was remembered: four questions so far, but only three alerts.
    EXPECT_TRUE(ask("ServicesTest"));
    EXPECT_EQ(shown, 3);
    answer = {2, true};
    // Without a key there is nothing to look up, so the alert comes although a yes is stored for
    // the other key.
    EXPECT_FALSE(ask(nullptr));
    EXPECT_EQ(shown, 4);
}

TEST_F(ServicesTest, NotesStayAwayWhenAsked)
{
    std::vector<std::string> shown;
    pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert& alert) {
        shown.push_back(alert.message);
        // Ticks the box only where the alert has one.
        return pellumo::ui::AlertAnswer{1, !alert.checkBox.empty()};
    };
    for (int i = 0; i < 2; ++i) {
        ShowNoteWithDontShowAgainById(nullptr, IDS_FULL_NAME, "ServicesTestNote", 1, false);
        ShowNoteWithDontShowAgainById(nullptr, 0, nullptr, 1, false);
    }
    // The first round shows both notes, the second only the one without a key. Number 0 names no
    // text, so its message is empty.
    EXPECT_EQ(shown, (std::vector<std::string>{"Pellumo Forms", "", ""}));
}

TEST_F(ServicesTest, PreferencesAreKeptBySectionAndTold)
{
    // Static, because the lambda must capture nothing to be passed as a plain function.
    static std::string told;
    const auto receive = [](Atom, const char*, const char* section, std::uint32_t, void*) {
        told += std::string{section} + ' ';
    };
    const Atom channel = Core.atomFromString("CDataSync");
    PeluViewUserInterface.subscribeDataChange(channel, "DigSigCPrefsCab", receive, false, nullptr);

    CAS::Cab value = CAS::Cab::create();
    value.putInt("i", 7);
    {
        CPrefsCab prefs{"ServicesTest", true};
        prefs.putCab("Tool", value);
        prefs.putCab("BarcodeTool:Sets", value);
        prefs.putCab("BarcodeTool:More", value);
        // Nothing is told while values are put. The idle run then names each changed section once:
        // three values, but two sections. A key without a section belongs to Main.
        EXPECT_EQ(told, "");
        pellumo::view::runIdle();
        EXPECT_EQ(told, "Main BarcodeTool ");
        prefs.putCab("Tool", value); // nobody is left to tell
    }
    // The object is gone before the idle run, and its last change is not told.
    pellumo::view::runIdle();
    EXPECT_EQ(told, "Main BarcodeTool ");
    PeluViewUserInterface.unsubscribeDataChange(channel, "DigSigCPrefsCab", receive, nullptr);

    const CPrefsCab prefs{"ServicesTest"};
    EXPECT_TRUE(prefs.getCab("Main:Tool").equals(value.handle()));
    EXPECT_TRUE(prefs.getCab("BarcodeTool:More").equals(value.handle()));
    EXPECT_EQ(prefs.getCab("Other:More").handle(), nullptr);
    EXPECT_EQ(prefs.getCab(nullptr).handle(), nullptr);
    CAS::Path folder;
    // Nothing was put under this key here, and still a path comes back.
    prefs.getPath("Main:Folder", folder, 0, 0);
    EXPECT_TRUE(folder.hasPath());
}

TEST_F(ServicesTest, SpellingMarksHaveDefaultsUnderWhatIsStored)
{
    CommonPrefs defaults;
    EXPECT_TRUE(defaults.getSpellUnderline());
    EXPECT_EQ(defaults.getSpellColor(), (ColorSpec{ColorSpec::rgb, {fixedOne, 0, 0}}));

    // Only the underline is stored, so the colour must still come from the defaults.
    CAS::Cab section;
    section.putBool("SpellUnderline", false);
    CAS::Cab stored;
    stored.putCab("Spelling", std::move(section));
    PeluViewUserInterface.setPrefTable("PICommonPrefs", "PICommonPrefs", stored.release());
    {
        CommonPrefs prefs;
        EXPECT_FALSE(prefs.getSpellUnderline());
        EXPECT_EQ(prefs.getSpellColor(), defaults.getSpellColor());
        // The change is made through the object, and the new one below must find it once this
        // scope has ended.
        prefs.edit().getEntryByCString("Spelling").getEntryByCString("SpellUnderline") = CAgg{true};
    }
    EXPECT_TRUE(CommonPrefs{}.getSpellUnderline());
}
