/*
 * Fills, edits and presses fields of the open document as a person would, with clicks and keys,
 * and then judges by the outcome whether the field took it. Each function checks the kind of
 * field, starts its watches and counts before the first input, and acts through click or typeOver.
 * Typing and picking leave the field before the value is judged, while editLive stays in it. As
 * scripts may change or remove a field, its state is read anew by name through readAgain, and the
 * LiveField passed in serves as the state before.
 */
#include "pellumo/app/words/live_filling.h"

#include "pellumo/app/answers.h"
#include "pellumo/app/entry_watch.h"
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/live_fields.h"
#include "pellumo/app/live_list.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/input.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <utility>

namespace pellumo {
namespace {

// Buttons and signature fields skip the second check, as pressing them fills nothing in.
void refuseReadOnly(const FormUser& user, const LiveField& field)
{
    if (field.isReadOnly)
        throw Refusal{inQuotes(field.name)
            + (isLiveFieldLocked(user.document(), field) ? " is locked by a signature"
                                                         : " is read-only")};
    if (field.type != FieldType::button && field.type != FieldType::signature)
        requireFillingIn(user.document());
}

// Another field may lie there, too. The one that has the focus gets the click.
void click(FormUser& user, const LiveField& field, std::size_t button = 0)
{
    if (isAtOtherLiveField(user.document(), field))
        user.leaveField(); // as a person does, who takes what he sees there
    focusLiveField(user.document(), field);
    view::runIdle(1);
    // The place is asked for after the focus has moved and idle work has run, so that it holds at
    // the moment of the click. The click goes to the middle: left 10 and right 30 give 20.
    const auto [page, rect] = showLiveField(user.document(), field, button);
    const PageView pageView = view::getPageView(user.document());
    const view::CurrentPage current{pageView, page};
    view::click(pageView, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
}

// Scripts may have removed the field.
LiveField readAgain(FormUser& user, const LiveField& field)
{
    // A failed script is reported first, ahead of a field that is missing because of it.
    requireScriptsWentWell();
    const auto found = findLiveField(user.document(), field.name);
    if (!found)
        throw Refusal{"there is no field " + inQuotes(field.name) + " any more"};
    return *found;
}

// Replaces the whole content but does not leave the field, so the callers decide when the entry is
// stored and how it is judged.
void typeOver(FormUser& user, const LiveField& field, const std::string& text)
{
    refuseReadOnly(user, field);
    if (field.type != FieldType::text && field.type != FieldType::dropDown)
        throw Refusal{inQuotes(field.name) + " takes no text"};
    const PageView pageView = view::getPageView(user.document());
    click(user, field);
    // Where the command cannot be performed, Ctrl+Home and Ctrl+Shift+End select the same by keys.
    if (!view::perform(user.document(), view::EditCommand::selectAll)) {
        view::pressKey(pageView, homeKey, controlKey);
        view::pressKey(pageView, endKey, controlKey | shiftKey);
    }
    refuseLines(user, field.name, text);
    view::typeText(pageView, toKeys(text));
    // For an empty text no letter has replaced the selection, so it is this key that clears the
    // field.
    view::pressKey(pageView, deleteKey); // what stands selected: a completion, or the old text
}

// A number loses all that only makes it readable, and a date is stored in one notation.
bool isTaken(const LiveField& before, const LiveField& after, const std::string& text,
    bool hasBeeped, bool hasWarned)
{
    // This comes first so that typing what the field already holds counts as taken, though nothing
    // changes.
    if (after.value == text || after.shown == text)
        return true;
    const bool isChanged = after.value != before.value;
    if (hasWarned && !isChanged)
        return false;
    if (!after.isNumber)
        return (!hasBeeped && isStoredDate(after.value))
            || (isChanged && !(isRest(after.value, text) && isRest(after.shown, text)));
    // The beep tells that a key was turned down. If "12a" leaves 12 after a beep, the letter is
    // lost and the entry does not count.
    if (hasBeeped && std::ranges::any_of(text, [](unsigned char c) { return std::isalpha(c); }))
        return false;
    const std::string number = plainNumber(after.value, after.value.find('.'));
    // A decimal comma must not hide that only a part arrived: "1,5" is also held against the
    // number as "1.5".
    std::string withPoint = text;
    std::ranges::replace(withPoint, ',', '.');
    return isSameNumber(number, text, hasBeeped)
        || (isChanged && !isRest(number, text) && !isRest(number, withPoint));
}

}

// Types a text, leaves the field and throws if the result does not fit the text. A value that
// differs is accepted when the whole text stood in the field and neither a beep nor a warning
// came.
void typeLive(FormUser& user, const LiveField& field, const std::string& text)
{
    const int beeps = view::beepCount();
    const WarningWatch warnings;
    bool isWhole = false;
    {
        // Lives until the field is left, so it covers both the typing and what leaving sets off.
        const view::InputToCome untilTheFieldIsLeft;
        typeOver(user, field, text);
        // Has to be read before leaving, when the field may still rewrite its content.
        isWhole = isTypedWhole(user.document(), text);
        user.leaveField();
    }
    const bool hasBeeped = view::beepCount() != beeps;
    const LiveField after = readAgain(user, field);
    // Its own script may make of it what was there before, or nothing.
    const bool isRewritten = isWhole && !hasBeeped && !warnings.hasWarned;
    if (!isRewritten && !isTaken(field, after, text, hasBeeped, warnings.hasWarned))
        throw Refusal{inQuotes(field.name) + " does not take "
            + (field.isPassword ? "that password" : inQuotes(onOneLine(text)))};
    wasWarned() |= warnings.hasWarned;
}

// The field keeps the focus and its entry stays open, so there is no stored value to compare; a
// beep is the sign that a key was turned down.
void editLive(FormUser& user, const LiveField& field, const std::string& text)
{
    const int beeps = view::beepCount();
    typeOver(user, field, text);
    requireScriptsWentWell();
    if (view::beepCount() != beeps)
        throw Refusal{inQuotes(field.name) + " does not take what was typed"};
}

// The arrow puts one entry after the other into the field.
void suggestLive(FormUser& user, const LiveField& field, const std::string& text)
{
    if (field.type != FieldType::text)
        throw Refusal{inQuotes(field.name) + " takes no text"};
    typeOver(user, field, text);
    const PageView pageView = view::getPageView(user.document());
    // Starting from the typed text, a field without suggestions ends the loop at once. With "Rom"
    // typed and the entries Rome and Romford, both are printed, and a further Down that shows
    // Romford again ends it.
    std::string last = text;
    for (;;) {
        view::pressKey(pageView, downKey);
        const std::string entry = readEditedText(user.document());
        if (entry.empty() || entry == last)
            break;
        user.output() << onOneLine(entry) << '\n';
        last = entry;
    }
    view::pressKey(pageView, escapeKey);
    user.leaveField();
    requireScriptsWentWell();
}

// Clicks a button, check box or radio button. A state is looked up by value first and by the shown
// text second, so a value wins where both would match. Only radio buttons need a match; the others
// are clicked at their first place.
void pressLive(FormUser& user, const LiveField& field, const std::string& state)
{
    refuseReadOnly(user, field);
    const bool isRadio = field.type == FieldType::radioButtons;
    if (!isRadio && field.type != FieldType::button && field.type != FieldType::checkBox)
        throw Refusal{inQuotes(field.name) + " is nothing to press"};
    auto button = std::ranges::find(field.options, state, &Option::value);
    if (button == field.options.end())
        button = std::ranges::find(field.options, state, &Option::shown);
    if (isRadio && button == field.options.end()) {
        std::string states;
        for (const Option& option : field.options)
            states += (states.empty() ? "" : ", ") + option.value;
        throw Refusal{inQuotes(field.name) + " has the states " + onOneLine(states)};
    }

    const FailureWatch watch;
    const EntryWatch entry{field.name};
    click(user, field, isRadio ? static_cast<std::size_t>(button - field.options.begin()) : 0);
    requireScriptsWentWell();
    watch.tellAlert();
    // A button has no value to compare, and after a click that closed the document no field can be
    // read again.
    if (field.type == FieldType::button || view::isViewDocDead(user.document()))
        return;
    const std::string after = readAgain(user, field).value;
    // A radio button that was already on keeps its value and still counts. Otherwise an unchanged
    // value is refused, unless the watch saw the entry taken.
    if (after == field.value && !(isRadio && after == button->value) && !entry.hasTaken)
        throw Refusal{inQuotes(field.name) + " did not change"};
}

// Chooses an item by the text it shows. With beside it is added to those already chosen, which
// only a field that takes several allows. A text field without beside is handed to its calendar.
// The row is clicked if it can be found on the screen, else reached by keys.
void pickLive(FormUser& user, const LiveField& field, const std::string& item, bool beside)
{
    refuseReadOnly(user, field);
    if (field.type == FieldType::text && !beside) {
        click(user, field);
        return useCalendar(user, field.name, item);
    }
    if (field.type != FieldType::list && field.type != FieldType::dropDown)
        throw Refusal{inQuotes(field.name) + " offers no items"};
    if (beside && !field.takesSeveral)
        throw Refusal{inQuotes(field.name) + " takes one item only"};
    // The watches start before the field is entered, as opening it may already warn or beep.
    const WarningWatch warnings;
    const int beeps = view::beepCount();
    const EntryWatch entry{field.name};
    const PageView pageView = view::getPageView(user.document());
    const bool dropsDown = field.type == FieldType::dropDown;
    if (dropsDown) {
        click(user, field);
    } else { // where a click would choose the item under the pointer
        focusLiveField(user.document(), field);
        view::runIdle(1); // another field is left first
    }
    std::optional<LiveList> list;
    // May run twice, so it looks up the place anew, and it sets up the list before the Up key
    // drops it down.
    const auto openList = [&] {
        list.emplace(pageView, showLiveField(user.document(), field).rect, dropsDown);
        if (dropsDown)
            view::pressKey(pageView, upKey);
    };
    openList();
    // The item and its index must come from these options, not from those in field, which may be
    // out of date.
    const LiveField open = readAgain(user, field); // scripts may fill it as it opens
    const auto option = std::ranges::find(open.options, item, &Option::shown);
    if (option == open.options.end())
        throw Refusal{inQuotes(field.name) + " has no item " + inQuotes(item)};

    // Several chosen items stand in the value on lines of their own. The added line ends keep
    // "blu" from being found in "blue".
    if (beside && ('\n' + open.value + '\n').find('\n' + option->value + '\n') != std::string::npos)
        return user.leaveField(); // a click would take it out
    std::vector<std::string> texts;
    std::ranges::transform(open.options, std::back_inserter(texts), &Option::shown);
    if (dropsDown && !list->read(texts)) { // or write something where it lies, which stays there
        view::pressKey(pageView, escapeKey);
        openList();
    }
    // To add an item, a click needs commandKey but the keyboard path needs controlKey.
    const std::int16_t whileClicking = beside ? commandKey : 0, keys = beside ? controlKey : 0;
    if (!clickRow(
            pageView, [&] { return list->read(texts); }, item, whileClicking)) {
        // As many Ups as there are options reach the top from wherever the list stands. The third
        // item has index 2 and then takes two Downs. In an open list Home does this, and with
        // beside Ctrl is held to the end, so that moving does not drop the items already chosen
        // before Space adds this one.
        if (dropsDown)
            pressKeys(pageView, upKey, open.options.size());
        else
            view::pressKey(pageView, homeKey, keys);
        pressKeys(pageView, downKey, static_cast<std::size_t>(option - open.options.begin()), keys);
        if (dropsDown)
            view::pressKey(pageView, returnKey);
        else if (beside)
            view::pressKey(pageView, spaceKey, keys);
    }
    user.leaveField();
    // The value is searched, not compared whole, since it may hold several items. If neither it
    // nor the shown text fits, the pick still passes when the entry was taken without a warning or
    // beep, as a script may have rewritten it.
    const LiveField after = readAgain(user, field);
    wasWarned() |= warnings.hasWarned;
    // A number has lost the zero of "02".
    if (after.value.find(option->value) == std::string::npos && after.shown != item
        && (warnings.hasWarned || view::beepCount() != beeps || !entry.hasTaken))
        throw Refusal{inQuotes(field.name) + " does not take " + inQuotes(item)};
}

}
