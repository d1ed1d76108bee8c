/*
 * Presses keys and types text wherever the focus is, without looking for a field by name. Both
 * words leave the layout first, note what has been refused so far, send their keys to the page
 * view and compare afterwards. A word that cannot be carried out, such as an unknown key or
 * several lines for a field of one, throws before a key is sent. What the form itself turns down
 * is told and marked in wasWarned() instead.
 */
#include "pellumo/api/keys.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/refusal.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/accessible.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/app/words/words.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <unicode/utf16.h>
#include <utility>

namespace pellumo {
namespace {

// Each prefix is tried once, in this order: "Shift+Ctrl+Tab" is read, while "Ctrl+Shift+Tab"
// leaves "Shift+Tab", which names no key.
constexpr std::pair<std::string_view, std::int16_t> modifierNames[] = {
    {"Shift+", shiftKey},
    {"Ctrl+", controlKey},
    {"Alt+", optionKey},
    {"Cmd+", commandKey},
};

constexpr std::pair<std::string_view, char16_t> keyNames[] = {
    {"Tab", tabKey},
    {"Space", spaceKey},
    {"Return", returnKey},
    {"Enter", enterKey},
    {"Escape", escapeKey},
    {"Left", leftKey},
    {"Right", rightKey},
    {"Up", upKey},
    {"Down", downKey},
    {"Home", homeKey},
    {"End", endKey},
    {"PageUp", pageUpKey},
    {"PageDown", pageDownKey},
    {"Backspace", backspaceKey},
    {"Delete", deleteKey},
};

void pressNamedKey(FormUser& user, Arguments arguments)
{
    user.leaveLayout();
    std::string_view name = arguments[0];
    std::int16_t modifiers = 0;
    for (const auto& [prefix, modifier] : modifierNames)
        if (name.starts_with(prefix)) {
            name.remove_prefix(prefix.size());
            modifiers = static_cast<std::int16_t>(modifiers | modifier);
        }
    char16_t key = 0;
    for (const auto& [known, code] : keyNames)
        if (name == known)
            key = code;
    // Other viewers have commands there, which the menus have here.
    const bool isCommand = modifiers & (controlKey | optionKey | commandKey);
    // A name outside the table counts if it makes exactly one UTF-16 unit: "Shift+a" sends a with
    // shiftKey, "ab" is refused. With Ctrl, Alt or Cmd only the table's names are left.
    if (const std::u16string character = key || isCommand ? u"" : toKeys(std::string{name});
        character.size() == 1)
        key = character.front();
    if (!key)
        throw Refusal{"there is no key " + inQuotes(arguments[0])};
    // This and the field's name are read before the press, since Tab moves the focus away.
    const bool isTyping = isEditingText(user.document());
    const bool pressesButton
        = !isTyping && (key == spaceKey || key == returnKey || key == enterKey);
    const bool leavesText = isTyping && key == tabKey;
    const std::string field = leavesText ? onOneLine(nameOfFocus(user)) : "";
    const int refusals = view::refusalCount();
    const WarningWatch warnings;
    view::pressKey(view::getPageView(user.document()), key, modifiers);
    // A refusal that came without a warning has to be told here.
    if (leavesText && !warnings.hasWarned && view::refusalCount() != refusals) {
        ui::tellPerson(inQuotes(field) + " does not take what was entered.");
        wasWarned() = true;
    }
    // What a button or the field that is left refuses is told, and the next words can mend it. The
    // program ends with 1 all the same.
    wasWarned() |= (pressesButton || leavesText) && warnings.hasWarned;
}

// A field that is full may lead to the next one, which its form does between two letters.
void typeLetters(PageView pageView, std::u16string_view keys)
{
    // U16_FWD_1 moves i past one code point, so both halves of a surrogate pair go in one call.
    // The idle time after each lets a form move the focus before the next letter.
    for (std::size_t i = 0; i < keys.size();) {
        const std::size_t start = i;
        U16_FWD_1(keys, i, keys.size());
        view::typeText(pageView, keys.substr(start, i - start));
        view::runIdle(1);
    }
}

void write(FormUser& user, Arguments arguments)
{
    user.leaveLayout();
    // A line end at the close of the text is no second line: "a\n" passes in a field of one line,
    // "a\nb" does not. Without a line end both searches give npos.
    const std::string text = withoutControls(arguments[0]);
    // Each line would replace the one before, which Return has stored and selected.
    if (text.find_first_not_of("\r\n", text.find_first_of("\r\n")) != text.npos
        && isFocusOfOneLine(user))
        throw Refusal{inQuotes(onOneLine(nameOfFocus(user))) + " takes only one line"};
    const ScriptWatch scripts;
    const int refusals = view::refusalCount(); // a wrong number is told when its field is left
    typeLetters(view::getPageView(user.document()), toKeys(text));
    if (view::refusalCount() == refusals && !scripts.hasRefused)
        return;
    // The focus may have moved on while typing, so this names the field that has it now.
    const std::string field = onOneLine(nameOfFocus(user));
    ui::tellPerson("Not all of what was typed is taken"
        + (field.empty() ? "" : " by " + inQuotes(field)) + ".");
    wasWarned() = true;
}

constexpr Word keyboardTable[] = {
    {"key", "KEY", "presses a key where the focus is: Tab, Shift+Tab, Space, Down, Ctrl+Space, ...",
        pressNamedKey},
    {"write", "TEXT", "presses the keys of a text there", write},
};

}

const WordSubject keyboardWords{"With the keyboard alone", keyboardTable};

}
