/*
 * Checks four services that plug-ins call through the host's tables: resource strings, user
 * folders, deferred calls and data change messages. Each test calls the table entry directly and
 * compares what comes back. The callbacks are plain function pointers without captures, so they
 * record what they saw in static variables, and idle turns are run by hand to make the order of
 * deferred calls visible.
 */
#include "pellumo/support/support.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/input.h"

#include <cstring>

namespace pellumo::ui {
namespace {

using InterfaceTest = HostTest;

TEST_F(InterfaceTest, TextsComeFromThePlugInsResources)
{
    HostText text = text::newText();
    EXPECT_TRUE(PeluViewUserInterface.loadLocalizedString(
        UITCORE.getResourceContext(), "IDS_FULL_NAME", text));
    EXPECT_EQ(toUTF8(text), "Pellumo Forms");
    EXPECT_TRUE(PeluViewUserInterface.loadLocalizedString(nullptr, "IDS_ERMSG_UNEXPECTED", text));
    EXPECT_EQ(toUTF8(text), "An unexpected error occurred.\n");
    // A failed lookup leaves the text alone, so the next check still sees the message of the
    // lookup before.
    EXPECT_FALSE(PeluViewUserInterface.loadLocalizedString(nullptr, "IDS_NO_SUCH_KEY", text));
    EXPECT_EQ(toUTF8(text), "An unexpected error occurred.\n");
    text::destroyText(text);
}

TEST_F(InterfaceTest, WellKnownFoldersAreMadeOnRequest)
{
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    constexpr int ofUser = 0, dataFolder = 0, unknown = 99;
    // This must come before the call that makes the folder, as it expects an error while creation
    // is not asked for.
    EXPECT_NE(PeluView.getFolderPath(ofUser, dataFolder, false, &fileSystem, &path), 0);
    EXPECT_NE(PeluView.getFolderPath(ofUser, unknown, true, &fileSystem, &path), 0);
    ASSERT_EQ(PeluView.getFolderPath(ofUser, dataFolder, true, &fileSystem, &path), 0);
    FileInfo info;
    EXPECT_EQ(PeluSupport.getFileInfo(fileSystem, path, &info), 0);
    EXPECT_EQ(info.kind, 1);
    PeluSupport.releasePath(fileSystem, path);
}

TEST_F(InterfaceTest, DeferredCallsComeOnceInTheNextTurn)
{
    static std::string calls;
    static const auto call = [](void* name) { calls += static_cast<const char*>(name); };
    static char again[] = "again ", gone[] = "gone ";
    // Runs in the middle of a turn: "again " must wait for the next one, and "gone ", already
    // queued behind this call, must no longer run.
    const auto first = [](void*) {
        calls += "first ";
        PeluViewUserInterface.deferCall(call, again);
        PeluViewUserInterface.cancelDeferredCall(call, gone);
    };
    PeluViewUserInterface.deferCall(first, nullptr);
    PeluViewUserInterface.deferCall(call, gone);
    EXPECT_EQ(calls, "");
    view::runIdle(1);
    EXPECT_EQ(calls, "first ");
    // The second turn brings "again "; the third shows that a call is not repeated.
    view::runIdle(1);
    view::runIdle(1);
    EXPECT_EQ(calls, "first again ");
}

TEST_F(InterfaceTest, ReceiversHearOfChangesInTheirChannelUntilTheyLeave)
{
    static int heard;
    // Leaves its channel while a message is being delivered, which must not make the other
    // subscriber miss it.
    static const DataChangeReceiver once
        = [](Atom channel, const char* name, const char* section, std::uint32_t, void* data) {
              heard += std::strcmp(section, "Main") == 0;
              PeluViewUserInterface.unsubscribeDataChange(channel, name, once, data);
          };
    const Atom channel = Core.atomFromString("CDataSync");
    // The numbers 1 and 2 serve as client data, so the same procedure counts as two subscribers.
    for (int subscriber : {1, 2})
        PeluViewUserInterface.subscribeDataChange(
            channel, "one", once, false, reinterpret_cast<void*>(subscriber));
    PeluViewUserInterface.publishDataChange(channel, "other", "Main", true);
    EXPECT_EQ(heard, 0);
    PeluViewUserInterface.publishDataChange(channel, "one", "Main", true);
    PeluViewUserInterface.publishDataChange(channel, "one", "Main", true);
    // Each subscriber heard the first message, which makes 2; the second message found nobody.
    EXPECT_EQ(heard, 2);
}

}
}
