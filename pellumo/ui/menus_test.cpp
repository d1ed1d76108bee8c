#include "pellumo/ui/menus.h"

#include "pellumo/testing/host_test.h"
#include "pellumo/ui/ui.h"

namespace pellumo::ui {
namespace {

using MenusTest = HostTest;

TEST_F(MenusTest, ThePlugInFindsItsItemsByName)
{
    for (const char* name : {"Tx", "ZqSig", "PeluForm:Forms_ClearForm", "Zorvik:FindsFormFields"}) {
        MenuItem item = acquireMenuItem(getMenubar(), name);
        ASSERT_TRUE(item) << name;
        EXPECT_FALSE(isMenuItemEnabled(item)) << name << " has no command yet";
        releaseMenuItem(item);
    }
    EXPECT_FALSE(acquireMenuItem(getMenubar(), "Task_CreateForm")) << "stands in the task pane";
}

}
}
