/*
 * Gives the words that list, choose and work the menus and dialogs of the window. Those that act
 * hand a function to actOnScreen, which also runs the work it leaves for idle time and turns a
 * ui::Refused into the Refusal that the words throw. Undo, Redo and Paste are judged apart in
 * menu, where a warning can take the place of a refusal.
 */
#include "pellumo/api/direction_marks.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/app/words/words.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/input.h"

#include <ostream>

namespace pellumo {

namespace {

// Keeps the message and changes the type. Other exceptions pass through as they are.
void tellRefusals(const std::function<void()>& action)
{
    try {
        action();
    } catch (const ui::Refused& refused) {
        throw Refusal{refused.what()};
    }
}

}

// The idle work runs inside both wrappers, so what it refuses is reported like a refusal of the
// action itself.
void actOnScreen(const std::function<void()>& action)
{
    tellRefusals([&] {
        ui::refusingErrorAlerts([&] {
            action();
            view::runIdle(); // what it has put off counts too
        });
    });
}

namespace {

void menu(FormUser& user, Arguments arguments)
{
    // These may bring back a value that the form refuses, as if it were typed again.
    if (arguments[0] == "Undo" || arguments[0] == "Redo") {
        // Has to exist before the command runs, as it is asked afterwards what happened in
        // between.
        const WarningWatch warnings;
        tellRefusals([&] {
            ui::chooseCommand(arguments[0]);
            view::runIdle();
        });
        // Joined with what was there, so that an earlier warning is not lost.
        wasWarned() |= warnings.hasWarned;
        return;
    }
    // Asked before the command runs, which may change what is being edited.
    const bool isPaste = arguments[0] == "Paste" && isEditingText(user.document());
    const int beeps = view::beepCount();
    actOnScreen([&] { ui::chooseCommand(arguments[0]); });
    if (!isPaste || view::beepCount() == beeps)
        return;
    // A beep during a paste means that part of it was left out. The rest stays in the field, so
    // this is a warning and no Refusal.
    ui::tellPerson("Not all of what was pasted is taken.");
    wasWarned() = true;
}

constexpr Word dialogsTable[] = {
    {"menus", "", "lists the menus and toolbar buttons",
        [](FormUser& user, Arguments) {
            user.output() << ui::escapeControls(ui::describeCommands());
        },
        true},
    {"menu", "ITEM", "chooses one of them, or an item of the selection's context menu", menu},
    {"dialog", "", "prints the modal dialog, or else all open windows, bars and panels",
        [](FormUser& user, Arguments) {
            user.output() << ui::escapeControls(escapeDirectionMarks(ui::describeWindows()));
        },
        true},
    {"set", "ITEM[:ROW] VALUE", "types a text, or gives on, off, an entry or a colour",
        [](FormUser&, Arguments arguments) {
            actOnScreen([&] { ui::setItem(arguments[0], arguments[1]); });
        },
        true},
    {"click", "ITEM[:ROW]", "presses a button, link or tab, or the picture in front of a row",
        [](FormUser&, Arguments arguments) { actOnScreen([&] { ui::clickItem(arguments[0]); }); },
        true},
};

}

const WordSubject dialogWords{"Menus and dialogs", dialogsTable};

}
