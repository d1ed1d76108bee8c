/*
 * Uses menus both as plug-ins do, by name and handle, and as the person does, by choosing. The
 * fixture owns one item whose tests and command read and write the fixture's fields, so a test
 * changes the item by setting a field. One further test follows the active tool and its change
 * notifications.
 */
#include "pellumo/ui/menus.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/notifications.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

#include <gmock/gmock.h>

namespace pellumo::ui {
namespace {

// A menu item whose looks and work are the test's.
struct MenusTest : HostTest {
    bool enabled = true, marked = false, visible = true;
    int runs = 0;
    // The fixture is the first holder and gives that hold back in its destructor.
    MenuItem item = newItem("item");

    static MenuItem newItem(const char* name)
    {
        HostText title = text::newTextFromString("Item", 2);
        MenuItem item = newMenuItem(title, name, nullptr, false, 0, 0, nullptr, nullptr);
        // The item keeps its title as a string of its own, so the text can go at once.
        text::destroyText(title);
        return item;
    }
    // Turns client data back into the fixture, so each procedure set with this must expect a
    // MenusTest.
    static MenusTest& of(void* test) { return *static_cast<MenusTest*>(test); }

    void SetUp() override
    {
        setMenuItemEnabledTest(
            item, [](void* test) { return of(test).enabled; }, this);
        setMenuItemMarkedTest(
            item, [](void* test) { return of(test).marked; }, this);
        setMenuItemVisibleTest(
            item, [](void* test) { return of(test).visible; }, this);
        setMenuItemExecute(
            item, [](void* test) { ++of(test).runs; }, this);
    }
    ~MenusTest() override { releaseMenuItem(item); }
};

TEST_F(MenusTest, PlugInsFindTheirItemsByName)
{
    for (const char* name : {"Tx", "ZqSig", "PeluForm:Forms_ClearForm", "Zorvik:FindsFormFields"}) {
        MenuItem found = acquireMenuItem(getMenubar(), name);
        ASSERT_TRUE(found) << name;
        EXPECT_FALSE(isMenuItemEnabled(found)) << name << " has no command yet";
        // Acquiring added a hold, which has to be given back even though the menu keeps the item.
        releaseMenuItem(found);
    }
    // The menu bar search gives null here, so there is nothing to release.
    EXPECT_FALSE(acquireMenuItem(getMenubar(), "Task_EditForm")) << "stands in the task pane";
    MenuItem task = getTaskMenuItem(getTaskMenu("FormTasksMenu"), "Task_EditForm");
    EXPECT_EQ(titleOf(task), "Add or Edit Fields");
    releaseMenuItem(task);
}

TEST_F(MenusTest, ItemsAreAsTheirTestsSayEachTime)
{
    EXPECT_TRUE(choose(item));
    enabled = false;
    EXPECT_FALSE(choose(item));
    enabled = true;
    visible = false;
    EXPECT_FALSE(choose(item));
    // Only the first choice ran: the second was stopped by the enabled test and the third by the
    // visible test.
    EXPECT_EQ(runs, 1);

    visible = marked = true;
    Menu menu = acquireMenuByName(getMenubar(), "PeluForm:EditFieldsMenu");
    // Position 0 makes it the first line of the description. The menu now has a hold of its own.
    addMenuItem(menu, item, 0);
    // The star comes from the marked test, and the parenthesis on the next line shows that the
    // item there is disabled.
    EXPECT_THAT(describeMenu(menu), testing::StartsWith("*[item] Item\n([PeluForm:Forms_"));
    setMenuItemEnabledTest(
        item, [](void*) -> bool { raiseError(errGeneral); }, nullptr);
    EXPECT_FALSE(isMenuItemEnabled(item)) << "a test that fails says no";
    // The shared menu keeps the item after the fixture is gone, so this test must not reach for
    // the fixture. As a hidden item it is also left out of later descriptions.
    setMenuItemVisibleTest(
        item, [](void*) { return false; }, nullptr);
    releaseMenu(menu);
}

TEST_F(MenusTest, ACommandMayRemoveItselfWhileItRuns)
{
    // Static, because the command reaches it without a capture.
    static MenuItem once;
    once = newItem("once");
    setMenuItemExecute(
        once,
        [](void* test) {
            ++of(test).runs;
            setMenuItemExecute(once, nullptr, nullptr);
            // Gives up the only hold apart from the one executeMenuItem took. The count after it
            // shows that the command ran to its end: 2.
            releaseMenuItem(once);
            ++of(test).runs;
        },
        this);
    executeMenuItem(once);
    EXPECT_EQ(runs, 2);
}

TEST_F(MenusTest, ThePersonHearsOfAFailedCommand)
{
    std::string message;
    person().answerAlert = [&](const Alert& alert) {
        message = alert.message;
        return AlertAnswer{};
    };
    setMenuItemExecute(
        item, [](void*) { raiseError(errOutOfMemory); }, nullptr);
    // True although the command fails, since the item could be chosen; the error arrives as an
    // alert.
    EXPECT_TRUE(choose(item));
    EXPECT_NE(message, "");
    // The answer refers to the local message, so it must not outlive this test.
    person() = {};
}

TEST_F(MenusTest, ToolsStayActiveAndTellOfTheirChange)
{
    static std::vector<std::pair<Tool, Tool>> changes;
    const auto hear = [](ViewDoc, Tool old, Tool now, void*) { changes.emplace_back(old, now); };
    // The plus makes a function pointer of the lambda, which a cast to the general routine type
    // needs.
    const TableRoutine listener = reinterpret_cast<TableRoutine>(+hear);
    hostNotifications().add(HostNotification::didChangeTool, nullptr, listener, nullptr);
    Tool hand = getActiveTool();
    Tool field = getToolByType(internAtom("Tx"));
    setActiveTool(field, true);
    // Choosing the active tool again must tell nobody: the listener hears two changes from three
    // calls.
    setActiveTool(field, true);
    EXPECT_EQ(getToolType(getActiveTool()), internAtom("Tx"));
    EXPECT_TRUE(getToolFlag(field));
    setActiveTool(hand, true);
    EXPECT_THAT(changes, testing::ElementsAre(std::pair{hand, field}, std::pair{field, hand}));
    // Removed with the same arguments it was added with, or it would go on hearing the tool
    // changes of later tests.
    hostNotifications().remove(HostNotification::didChangeTool, nullptr, listener, nullptr);
}

}
}
