/*
 * Presses a signature field by mouse and by key where signing is not available, and checks the
 * alert and the order of the script events.
 */
#include "forms/document/xfa_form/editors/testing.h"
#include "pellumo/api/keys.h"

using XFASignatures = XFAEditingTest;

TEST_F(XFASignatures, PressingOneSignsOrSaysWhyNot)
{
    std::string events;
    for (const std::string name : {"enter", "mouseDown", "mouseUp", "click", "exit"})
        events += "<event activity='" + name + "'>" + script("console.println(xfa.event.name)")
            + "</event>";
    openLive(fieldOf("a", "<textEdit/>") + fieldOf("seal", "<signature/>", events)
        + fieldOf("b", "<textEdit/>"));
    // Empties both lists, so each check sees only what the last step caused.
    const auto take
        = [&] { return std::pair(std::exchange(alerts, {}), std::exchange(console, {})); };
    using Lines = std::vector<std::string>;
    const Lines why{"Signatures are not available"};
    click("seal");
    // The press is reported before the field is entered, and the click after the release.
    EXPECT_EQ(take(), std::pair(why, Lines{"mouseDown", "enter", "mouseUp", "click"}));
    click("a");
    EXPECT_EQ(take(), std::pair(Lines(), Lines{"exit"}));
    key(tabKey);
    EXPECT_EQ(take(), std::pair(Lines(), Lines{"enter"}));
    // A key causes the same alert, but no mouse events.
    key(returnKey);
    EXPECT_EQ(take(), std::pair(why, Lines{"click"}));
    key(tabKey);
    EXPECT_EQ(manager()->getFocusFormNode(), place("b")->getFormNode());
}
