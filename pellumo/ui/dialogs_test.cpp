/*
 * Plays the person through the callbacks of person() and checks what alerts and file dialogs hand
 * back. Each test fills in a record, calls the dialog functions with it, compares the results and
 * then gives back the texts, paths and memory that it holds.
 */
#include "pellumo/ui/dialogs.h"

#include "pellumo/support/support.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

#include <gmock/gmock.h>

namespace pellumo::ui {
namespace {

struct DialogsTest : HostTest {
    // Resets the callbacks, since the one in the alert test refers to a local that is gone once
    // the test's body ends.
    ~DialogsTest() override { person() = {}; }
};

TEST_F(DialogsTest, AlertsShowWhatIsInTheRecordAndReturnTheButton)
{
    Alert seen;
    person().answerAlert = [&](const Alert& alert) {
        seen = alert;
        // Buttons are counted from one among those shown. The box comes back checked, which may
        // reach the record only if a box was shown.
        return AlertAnswer{2, true};
    };
    HostText message = text::newTextFromString("Save first?", 2);
    HostText label = text::newTextFromString("Save", 2);
    AlertRecord record;
    record.message = message;
    record.icon = 4;
    record.buttons[0] = {1, label};
    // Slot 1 stays unused, so the two shown buttons sit in slots 0 and 2. A null label must still
    // give a button with some text.
    record.buttons[2] = {1, nullptr};
    EXPECT_EQ(showAlert(&record), 3) << "the second that is shown is the third of the record";
    EXPECT_FALSE(record.checked) << "there was no check box";
    record.checkBox.shown = 1;
    showAlert(&record);
    EXPECT_TRUE(record.checked);
    EXPECT_EQ(seen.message, "Save first?");
    EXPECT_THAT(seen.buttons, testing::ElementsAre("Save", testing::Not("")));
    EXPECT_NE(seen.checkBox, "");
    text::destroyText(message);
    text::destroyText(label);
}

TEST_F(DialogsTest, FileDialogsGiveTheChosenPaths)
{
    FileDialogRecord record;
    Path* paths = nullptr;
    std::uint16_t count = 0;
    EXPECT_FALSE(openFileDialog(&record, nullptr, &paths, &count, nullptr)) << "cancelled";

    person().chooseFiles = [](const FileDialog&) {
        // Two files, although the first record asks for a single one.
        return std::vector<std::string>{"/tmp/a.pdf", "/tmp/b.pdf"};
    };
    ASSERT_TRUE(openFileDialog(&record, nullptr, &paths, &count, nullptr));
    EXPECT_EQ(count, 1) << "one only, unless several are asked for";
    support::releasePath(nullptr, paths[0]);
    support::freeMemory(paths);

    record.flags = FileDialogRecord::severalFiles;
    FileSystem fileSystem = nullptr;
    ASSERT_TRUE(openFileDialog(&record, &fileSystem, &paths, &count, nullptr));
    ASSERT_EQ(count, 2);
    char* name = nullptr;
    char* extension = nullptr;
    splitFileName(fileSystem, paths[1], nullptr, &name, &extension);
    EXPECT_STREQ(name, "b");
    EXPECT_STREQ(extension, "pdf");
    for (void* memory : {static_cast<void*>(name), static_cast<void*>(extension)})
        support::freeMemory(memory);
    // The array and the paths in it are given back separately.
    for (int i = 0; i < count; ++i)
        support::releasePath(fileSystem, paths[i]);
    support::freeMemory(paths);
}

}
}
