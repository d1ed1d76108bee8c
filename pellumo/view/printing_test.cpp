/*
 * Prints one shown document of three pages through the plug-in table, with the file dialog and the
 * alert answered by lambdas, and reads the written file back with pdfinfo. The variable files
 * plays the person's choice: empty means cancelled, and a path means that file.
 */
#include "pellumo/api/notifications.h"
#include "pellumo/testing/workbench.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view_fixture.h"

#include <gmock/gmock.h>

namespace pellumo::view {
namespace {

using testing::HasSubstr;

TEST_F(ViewTest, ThePersonNamesTheFileThatIsPrintedAndAPluginHearsOfItOnce)
{
    open({{}, {}, {}});
    const Workbench bench;
    std::vector<std::string> files;
    ui::person().chooseFiles = [&](const ui::FileDialog&) { return files; };
    // Static, since hear has to become a plain function pointer and so can capture nothing.
    static int prints;
    prints = 0;
    constexpr auto hear = [](ViewDoc, void*) { ++prints; };
    // The same routine listens under two numbers, yet one print may raise the count by one only.
    for (const HostNotification didPrint : {HostNotification::didPrint, HostNotification{128}})
        PeluView.registerNotification(
            didPrint, nullptr, reinterpret_cast<TableRoutine>(+hear), nullptr);

    PeluView.printViewDoc(shown);
    EXPECT_EQ(prints, 0) << "he has cancelled it";
    files = {bench.folder / "all.pdf"};
    PeluView.printViewDoc(shown);
    EXPECT_EQ(prints, 1);
    EXPECT_THAT(bench.run("pdfinfo all.pdf").output, HasSubstr("Pages:           3"));
    // Pages count from 0 here, so 1 to 1 is the second page alone, and the new file has one page.
    PrintParams params{.firstPage = 1, .lastPage = 1};
    PeluView.printViewDocWithParams(shown, &params);
    EXPECT_FALSE(params.isPrinted) << "nobody has agreed to replace the file";
    // Button 1 is "Replace".
    ui::person().answerAlert = [](const ui::Alert&) { return ui::AlertAnswer{1, false}; };
    PeluView.printViewDocWithParams(shown, &params);
    EXPECT_TRUE(params.isPrinted);
    EXPECT_THAT(bench.run("pdfinfo all.pdf").output, HasSubstr("Pages:           1"));

    for (const HostNotification didPrint : {HostNotification::didPrint, HostNotification{128}})
        PeluView.unregisterNotification(
            didPrint, nullptr, reinterpret_cast<TableRoutine>(+hear), nullptr);
    ui::person() = {};
}

}
}
