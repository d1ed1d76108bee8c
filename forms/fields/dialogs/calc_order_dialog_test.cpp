/*
 * Drives the calculation order dialog through its buttons and reads the result from calculation
 * scripts that each append their field's name to a variable.
 */
#include "forms/document/scripts/testing.h"
#include "pellumo/ui/hands.h"

using namespace pellumo::ui;

using CalcOrderDialog = FormScriptTest;

TEST_F(CalcOrderDialog, MovesARunOfFieldsAndTheFormCalculatesInThatOrder)
{
    std::vector<std::string> fields;
    for (const std::string name : {"a", "b", "c", "d"})
        fields.push_back(textField(name, actions({{"C", "order += '" + name + "'"}})));
    showForm(fields);
    PeluViewUserInterface.setFormEditMode(view, 1);
    const auto reorder = [&](const char* ending) {
        person().workInDialog = [&] {
            EXPECT_ANY_THROW(clickItem("Up"));
            setItem("list", "b");
            setItem("list:d", "on");
            EXPECT_ANY_THROW(clickItem("Up"));
            setItem("list:c", "on");
            EXPECT_ANY_THROW(clickItem("Down"));
            setItem("list:b", "off");
            // From c and d selected, the moves give acdb, cdab and again acdb. Cancel must leave
            // the form at abcd, which is also where the second round starts.
            for (const char* button : {"Up", "Up", "Down", ending})
                clickItem(button);
            return false;
        };
        chooseCommand("PeluForm:Forms_CalcOrder");
        return run("order = ''; calculateNow(); order");
    };
    // The calculation scripts append to this variable, so it has to exist before one of them runs.
    run("order = ''");
    EXPECT_EQ(reorder("Cancel"), "abcd");
    EXPECT_EQ(reorder("OK"), "acdb");
}
