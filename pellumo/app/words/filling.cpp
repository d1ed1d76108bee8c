/*
 * Fills in fields as a person would, with keys and clicks, and then checks whether the form took
 * it. Each word leaves layout mode, hands a live field to its own path, and otherwise finds the
 * field and refuses one that is locked, save that a signature may be asked for first. Scripts may
 * run at nearly every step and remove, refill or rewrite fields, so values are noted before,
 * watches are set up before the input, and fields are looked up again by name after it. What does
 * not arrive ends in a Refusal.
 */
#include "pellumo/api/forms.h"
#include "pellumo/api/keys.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/entry_watch.h"
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/live_fields.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/shown_list.h"
#include "pellumo/app/words/live_filling.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/app/words/words.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/security.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cctype>

namespace pellumo {
namespace {

// Its lines end as they are typed.
std::string typedValueOf(CPDField* field)
{
    std::string value = valueOf(field);
    std::ranges::replace(value, '\r', '\n');
    return value;
}

// The form may store something other than what was typed and be right, as with a decimal comma, a
// date or a script that reformats. So the stored value is compared with the text in several ways,
// and beeps and warnings decide where the values alone do not.
void type(FormUser& user, Arguments arguments)
{
    user.leaveLayout();
    const std::string& name = arguments[0];
    const std::string text = withoutControls(arguments[1]);
    if (const auto live = findLiveField(user.document(), name))
        return typeLive(user, *live, text);
    CPDField* field = requireField(user.document(), name);
    refuseReadOnly(user.document(), field, name);
    // Noted now, as the secrecy of the field is, since the field may be gone once its scripts have
    // run.
    const std::string before = typedValueOf(field);
    const bool isSecret = isPassword(field);
    const ScriptWatch scripts{fullNameOf(field)};
    const auto beeps = view::beepCount();
    const WarningWatch warnings;
    bool isWhole = false;
    {
        const view::InputToCome untilTheFieldIsLeft;
        typeOver(user, firstWidget(user.document(), field, name), name, text);
        // Has to be asked while the field is still being edited, for leaving it may reformat the
        // text.
        isWhole = isTypedWhole(user.document(), text);
        user.leaveField();
    }

    // A script that failed is told first, before its effects on the value are judged.
    requireScriptsWentWell();
    // Scripts may have removed the field. One that shows a decimal comma stores a point.
    const std::string after = typedValueOf(requireField(user.document(), name));
    // "1,5" also counts as taken when the field holds "1.5".
    std::string withPoint = text;
    std::ranges::replace(withPoint, ',', '.');
    // And 1500 for "1.500", unless the point was refused.
    std::string withoutGroups = text;
    // The beep matters: a field that refuses the point of "1.5" holds 15, which would look the
    // same as a group sign left out.
    std::erase(withoutGroups, '.');
    const bool hadGroups = !after.empty() && after == withoutGroups && view::beepCount() == beeps;
    // "1e3" without its letter is another number.
    const bool lacksLetters = view::beepCount() != beeps
        && std::ranges::any_of(text, [](unsigned char c) { return std::isalpha(c); });
    // A percentage without its sign is one, too.
    const bool lacksSign = view::beepCount() != beeps && text.find('%') != text.npos;
    // So is one without its last digits, however the page groups the others.
    const bool lacksDigits = view::beepCount() != beeps
        && digitsOf(after).size() < digitsOf(text).size()
        && isRest(digitsOf(after), digitsOf(text));
    const auto isHeld = [&] {
        // A value may have several parts. The text may equal any of them, while numbers and dates
        // are looked for in the first. A date may be stored in quite another form than it was
        // typed in, so it is enough that one is there and that nothing beeped or warned. Empty
        // text is judged by the comparisons below instead.
        const std::vector<std::string> held = readFormValue(user.document(), name);
        if (text.empty() || held.empty())
            return false;
        return std::ranges::count(held, text) > 0
            || (!lacksLetters && isSameNumber(held.front(), text, view::beepCount() != beeps))
            || (view::beepCount() == beeps && !warnings.hasWarned && isStoredDate(held.front()));
    };
    // If the field held 5, and 7 is typed, a warning that leaves 5 there means refusal. Typing 5
    // again is none, as the value is then what was asked for.
    const bool isRefused = warnings.hasWarned && after == before && after != text;
    // The field's own script may make of it what was there before, or nothing.
    const bool isRewritten
        = scripts.hasRewritten || (isWhole && view::beepCount() == beeps && !warnings.hasWarned);
    // The last part accepts a value that merely changed, unless it is what remained after
    // characters were dropped: 123 left of a typed 12345 has changed too, but was not taken.
    const bool isTaken = isRewritten || after == text || after == withPoint || hadGroups || isHeld()
        || (after != before && !lacksDigits && !lacksSign && !isRest(after, text)
            && !isRest(after, withPoint));
    // The text of a password is kept out of the message.
    if (scripts.hasRefused || isRefused || !isTaken)
        throw Refusal{inQuotes(name) + " does not take "
            + (isSecret ? "that password" : inQuotes(onOneLine(text)))};
    // The form holds it, and says what is wrong with it.
    wasWarned() |= warnings.hasWarned;
}

bool isMiddleWithin(const DeviceRect& rect, const DeviceRect& other)
{
    // The order of the arguments matters, as it is the middle of the first that has to lie in the
    // second, edges included. A list from 20 to 100 below a widget from 0 to 20 has its middle at
    // 60 and so lies outside, though the two touch.
    const std::int32_t x = (rect.left + rect.right) / 2, y = (rect.top + rect.bottom) / 2;
    return x >= other.left && x <= other.right && y >= other.top && y <= other.bottom;
}

// The appearance that lies over the others, there or anywhere. Scroll bars throw theirs away once
// they are drawn.
const graphics::DrawCall* lastAppearance(PageView pageView, const DeviceRect* place = nullptr)
{
    // Drawn anew first, so that the calls show the window as it is now and not as it was before
    // the last key.
    view::invalidateRect(pageView, nullptr);
    view::drawNow(pageView);
    const graphics::DrawList& drawn = view::drawnOn(pageView);
    // Searched from the end, because what is drawn later lies over what came before.
    const auto last = std::find_if(drawn.rbegin(), drawn.rend(), [&](const auto& call) {
        return call.kind == graphics::DrawKind::appearance
            && cos::getObjectType(call.object) == CosKind::stream
            && (!place || isMiddleWithin(call.rect, *place));
    });
    return last == drawn.rend() ? nullptr : &*last;
}

// What drops down from a widget: it has come to lie over all else, and beside the widget.
class DropDown {
public:
    // Has to be made before the list opens: what lies on top at this moment is what the list is
    // told apart from later.
    DropDown(PageView pageView, PDAnnot widget)
        : pageView_{pageView}
        , widget_{view::getAnnotRect(pageView, widget)}
    {
        const graphics::DrawCall* before = lastAppearance(pageView);
        before_ = before ? before->object : nullptr;
    }

    std::optional<ShownList> operator()() const
    {
        // Draws again at each call, so the same object can be asked repeatedly while the list
        // opens or scrolls.
        const graphics::DrawCall* list = lastAppearance(pageView_);
        // Nothing has dropped down if the top is still the same, or if it lies on the widget
        // itself, whose own appearance may have been redrawn meanwhile.
        if (!list || list->object == before_ || isMiddleWithin(list->rect, widget_))
            return std::nullopt;
        return readList(*list);
    }

private:
    PageView pageView_;
    DeviceRect widget_;
    CosObj before_;
};

// Starts typing as a person would, reads the entries off the list as it is drawn, and closes it
// without choosing one.
void suggest(FormUser& user, Arguments arguments)
{
    user.leaveLayout();
    const std::string& name = arguments[0];
    if (const auto live = findLiveField(user.document(), name))
        return suggestLive(user, *live, withoutControls(arguments[1]));
    CPDField* field = requireField(user.document(), name);
    refuseReadOnly(user.document(), field, name);
    PageView pageView = view::getPageView(user.document());
    PDAnnot widget = firstWidget(user.document(), field, name);
    startTyping(user, widget, name);
    const view::CurrentPage current{pageView, view::annotPage(pageView, widget)};
    // Set up after typing has begun but before the first key that may open the list.
    const DropDown entries{pageView, widget};
    // With no text to type, these two keys are sent in its place, to get the list for an empty
    // field.
    const std::u16string nothing{deleteKey, downKey};
    view::typeText(
        pageView, arguments[1].empty() ? nothing : toKeys(withoutControls(arguments[1])));
    std::vector<std::string> printed; // pages overlap
    lookThroughList(pageView, entries, [&](const ShownList& list) {
        // The row is remembered as it was read and printed on one line, so rows are compared
        // before that change.
        for (const ShownList::Row& row : list.rows)
            if (std::ranges::count(printed, row.text) == 0)
                user.output() << onOneLine(printed.emplace_back(row.text)) << '\n';
        // No row ends the search, since the whole list is wanted.
        return false;
    });
    view::pressKey(pageView, escapeKey);
    user.leaveField();
    requireScriptsWentWell();
}

// Many programs sign without a picture on the page, and people ask for such a signature in a list.
// One that is locked can be asked for, too.
bool tellOfUnseenSignature(ViewDoc document, CPDField* field)
{
    const std::vector<PDAnnot> widgets = allWidgetsOf(field);
    const PDDoc shown = view::getPDFDocument(document);
    // The test for no widgets also guards the front() that follows it.
    if (typeOf(field) != FieldType::signature || widgets.empty()
        || !security::isSigFieldSigned(shown, model::getAnnotCosObj(widgets.front()), nullptr))
        return false;
    const PageView pageView = view::getPageView(document);
    // A widget is seen if it has a page, is shown on the screen and has an area. One whose left
    // and right edges are equal is not.
    const auto isSeen = [&](PDAnnot widget) {
        const FixedRect place = model::getAnnotRect(widget);
        return view::annotPage(pageView, widget) >= 0 && view::isAnnotOnScreen(shown, widget)
            && place.left < place.right && place.bottom < place.top;
    };
    // A locked signature is asked for even if it can be seen, an open one only if none of its
    // widgets can. The key goes to the first widget, and if it is not handled, false lets press go
    // on in the usual way.
    return (isReadOnly(field) || std::ranges::none_of(widgets, isSeen))
        && security::signatureKeyDown(widgets.front(), pageView, returnKey, 0);
}

// Finds the button that is meant, clicks it, and compares state and value with those before. Push
// buttons and signatures have no state to compare, so for them the click without a script failure
// or alert is all that is checked.
void press(FormUser& user, Arguments arguments)
{
    user.leaveLayout();
    // What the form says of the field that is left is no failure of the button.
    if (isEditingText(user.document()))
        user.leaveField();
    const std::string& target = arguments[0];
    // Names may hold colons themselves.
    std::string name = target;
    std::string wanted;
    // Split at the last colon, and only if no field has the whole name: "a:b:On" means the state
    // "On" of "a:b", unless a field is called "a:b:On".
    if (const auto colon = target.rfind(':'); colon != std::string::npos
        && !lookUpField(user.document(), target) && !findLiveField(user.document(), target)) {
        name = target.substr(0, colon);
        wanted = target.substr(colon + 1);
    }
    if (const auto live = findLiveField(user.document(), name))
        return pressLive(user, *live, wanted);
    CPDField* field = requireField(user.document(), name);
    // Comes before the check for locked fields, which would refuse a locked signature.
    if (tellOfUnseenSignature(user.document(), field))
        return;
    refuseReadOnly(user.document(), field, name);
    const FieldType type = typeOf(field);
    // Decides twice below: whether a field that keeps the focus stops the press, and whether a
    // change of state is expected.
    const bool keepsNoState = type == FieldType::button || type == FieldType::signature;
    if (!keepsNoState && type != FieldType::checkBox && type != FieldType::radioButtons)
        throw Refusal{inQuotes(name) + " is nothing to press"};

    const std::vector<PDAnnot> widgets = shownWidgets(user.document(), field, name);
    // Without a state the first shown widget is meant, except for radio buttons, where the state
    // tells which of them to press.
    const auto widget = wanted.empty() && type != FieldType::radioButtons
        ? widgets.begin()
        : findButton(field, widgets, wanted);
    // Lists the states, so that the next attempt can name one.
    if (widget == widgets.end()) {
        std::string states;
        for (PDAnnot candidate : widgets)
            states += (states.empty() ? "" : ", ") + readableState(exportValue(field, candidate));
        throw Refusal{inQuotes(name) + " has the states " + onOneLine(states)};
    }

    if (CPDField* const focus = keepsNoState && isEditingText(user.document())
            ? findFocusedField(user.document())
            : nullptr) { // which the form may not let one leave, and nothing else would tell
        // The name is kept as text, as leaving may run scripts that remove the field. Only the
        // same field still being edited is a refusal. If the focus went on to another one, the
        // press goes ahead.
        const std::string former = fullNameOf(focus);
        user.leaveField();
        CPDField* const now
            = isEditingText(user.document()) ? findFocusedField(user.document()) : nullptr;
        if (now && fullNameOf(now) == former)
            throw Refusal{inQuotes(name) + ": the form stays in " + inQuotes(former) + " instead"};
    }
    // Everything to compare with, and both watches, must be in place before the click.
    const std::string before = state(*widget), valueBefore = valueOf(field);
    const FailureWatch watch;
    const EntryWatch entry{fullNameOf(field)};
    user.clickOn(*widget);
    requireScriptsWentWell();
    watch.tellAlert();
    // Its script may have taken it away, which is no failure of the press.
    if (keepsNoState || view::isViewDocDead(user.document()) || !lookUpField(user.document(), name))
        return;
    field = requireField(user.document(), name);
    // A form that is laid out anew has other widgets.
    const std::vector<PDAnnot> now = shownWidgets(user.document(), field, name);
    // The place in the row of widgets stands for the button: the second before is the second now.
    // If there are fewer than that, the old widget is used.
    const auto place = static_cast<std::size_t>(widget - widgets.begin());
    const PDAnnot pressed = place < now.size() ? now[place] : *widget;
    const std::string after = state(pressed);
    // Pressing a radio button that is on already changes nothing, but what was asked for is so.
    const bool isChosen = type == FieldType::radioButtons && after == onState(pressed);
    // A check box that has a third state is off in two of them.
    if (after == before && !isChosen && valueOf(field) == valueBefore && !entry.hasTaken)
        throw Refusal{inQuotes(target) + " did not change"};
}

// The calendar belongs to the scripts of the field, so it is their refusal that tells whether the
// day was taken.
void pickDay(FormUser& user, CPDField* field, const std::string& name, const std::string& day)
{
    const ScriptWatch scripts{fullNameOf(field)};
    enterField(user, firstWidget(user.document(), field, name), name);
    useCalendar(user, name, day);
    requireScriptsWentWell();
    if (scripts.hasRefused)
        throw Refusal{inQuotes(name) + " does not take " + inQuotes(day)};
}

// Tells whether the option at this place, counted from 0, is picked already.
bool isPicked(CPDField* field, const std::vector<Option>& options, std::size_t place)
{
    const Option& option = options[place];
    const auto hasSameValue = [&](const Option& one) { return one.value == option.value; };
    const CosObj places = model::entryOf(Forms.getFieldCosObj(field), "I"_atom);
    // Options with the same value cannot be told apart by the value of the field. If two both
    // stand for "1", the list of places decides, and [1] means the second. An entry that is no
    // integer becomes -1, which matches no place.
    if (std::ranges::count_if(options, hasSameValue) > 1 && model::isKind(places, CosKind::array)) {
        for (std::int32_t i = 0; i < model::lengthOf(places); ++i)
            if (model::integerOr(model::itemOf(places, i), -1) == static_cast<std::int32_t>(place))
                return true;
        return false;
    }
    // Otherwise the value decides. It may be one text or an array of them, and each may be what
    // the option stores or what it shows.
    const CosObj value = model::entryOf(Forms.getFieldCosObj(field), "V"_atom);
    const auto isOption = [&](CosObj one) {
        const std::string text = model::toText(one);
        return text == option.value || text == option.shown;
    };
    if (!model::isKind(value, CosKind::array))
        return isOption(value);
    for (std::int32_t i = 0; i < model::lengthOf(value); ++i)
        if (isOption(model::itemOf(value, i)))
            return true;
    return false;
}

// Picks an item by clicking its row where it can be seen, and by counting keys where not. With
// beside, the item joins those that are picked; without it, it replaces them.
void pick(FormUser& user, Arguments arguments, bool beside)
{
    user.leaveLayout();
    // A text that grows as it is left moves the list.
    if (isEditingText(user.document()))
        user.leaveField();
    const std::string& name = arguments[0];
    const std::string& item = arguments[1];
    if (const auto live = findLiveField(user.document(), name))
        return pickLive(user, *live, item, beside);
    CPDField* field = requireField(user.document(), name);
    refuseReadOnly(user.document(), field, name);
    const FieldType type = typeOf(field);
    // A text field has no items, but choosing in one means a day in its calendar. Adding to one
    // ends in the refusal below.
    if (type == FieldType::text && !beside)
        return pickDay(user, field, name, item);
    if (type != FieldType::list && type != FieldType::dropDown)
        throw Refusal{inQuotes(name) + " offers no items"};
    if (beside && !takesSeveral(field))
        throw Refusal{inQuotes(name) + " takes one item only"};
    const EntryWatch entry{fullNameOf(field)};
    PageView pageView = view::getPageView(user.document());
    PDAnnot widget = firstWidget(user.document(), field, name);
    // A drop-down list is entered before its options are read, because its scripts may fill it at
    // that moment.
    if (type == FieldType::dropDown)
        enterField(user, widget, name);
    requireField(user.document(), name); // whatever runs scripts may take it away
    const view::CurrentPage current{pageView, view::annotPage(pageView, widget)};
    // Has to be made before the key that opens the list, or the open list would count as what was
    // there before.
    const DropDown items{pageView, widget};
    if (type == FieldType::dropDown)
        view::pressKey(pageView, downKey); // opens the list, which scripts may fill meanwhile
    // Read after the list has opened, with the field looked up anew. The row that is found here is
    // also the number of steps for the keys below.
    const std::vector<Option> options = optionsOf(requireField(user.document(), name));
    // The text has to match exactly, and of several items that show the same the first is taken.
    const auto option = std::find_if(
        options.begin(), options.end(), [&](const Option& one) { return one.shown == item; });
    if (option == options.end())
        throw Refusal{inQuotes(name) + " has no item " + inQuotes(item)};
    const auto row = static_cast<std::size_t>(option - options.begin());
    if (beside && isPicked(field, options, row)) // a click would take it out
        return;

    if (type == FieldType::dropDown) {
        if (!clickRow(pageView, items, item)) {
            // As many steps up as there are options reach the first row from wherever the list
            // stands. For row 2, two steps down and Return then choose it.
            pressKeys(pageView, upKey, options.size());
            pressKeys(pageView, downKey, row);
            view::pressKey(pageView, returnKey);
        }
    } else {
        view::scrollAnnotIntoView(pageView, widget);
        // A click would choose the item under the pointer; Tab chooses none.
        FocusRecord request;
        request.origin = FocusRecord::tab;
        const bool hasFocus = view::setFocusAnnot(pageView, widget, &request);
        // Taking the focus can run scripts, so the field is asked for again before the focus is
        // judged.
        requireField(user.document(), name);
        if (!hasFocus)
            throw Refusal{inQuotes(name) + " does not take the focus"};
        const DeviceRect place = view::getAnnotRect(pageView, widget);
        // What lies over a list shows other rows.
        const bool isCovered = view::getAnnotAtPoint(pageView, (place.left + place.right) / 2,
                                   (place.top + place.bottom) / 2)
            != widget;
        const view::Aim aim{widget};
        // The list lies in its own widget and need not be on top of the page, so the search is
        // bound to its place. It is read anew at each call, as scrolling changes the rows.
        const auto list = [&] {
            const graphics::DrawCall* const drawn = lastAppearance(pageView, &place);
            return drawn ? std::optional{readList(*drawn)} : std::nullopt;
        };
        if (isCovered
            || !clickRow(
                pageView, list, item, beside ? std::int16_t{commandKey} : std::int16_t{0})) {
            // With Control, the keys go along the rows and leave the others picked, until Space
            // adds the one that is reached. Without it, moving to a row picks it.
            const auto keys = beside ? std::int16_t{controlKey} : std::int16_t{0};
            view::pressKey(pageView, homeKey, keys);
            pressKeys(pageView, downKey, row, keys);
            if (beside)
                view::pressKey(pageView, spaceKey, keys);
        }
    }
    user.leaveField();

    // Judged after the field is left, when the value is stored. It may hold either text of the
    // option, among others if several are picked, so it is searched and not compared. What the
    // watch saw taken counts as well, since a script may then have changed the value.
    const std::string after = valueOf(requireField(user.document(), name));
    if (after.find(option->value) == std::string::npos
        && after.find(option->shown) == std::string::npos && !entry.hasTaken)
        throw Refusal{inQuotes(name) + " does not take " + inQuotes(item)};
}

// The words for choosing and adding share pick and differ in its last argument.
constexpr Word fillingTable[] = {
    {"type", "NAME TEXT", "types into a text field, in place of what it holds", type},
    {"suggest", "NAME TEXT", "prints the entries that are offered when one begins so", suggest},
    {"press", "NAME[:STATE]",
        "presses a button, a check box, or the radio button of that state or export value", press},
    {"choose", "NAME ITEM", "picks the item that shows this text, or a day in a calendar",
        [](FormUser& user, Arguments arguments) { pick(user, arguments, false); }},
    {"add", "NAME ITEM", "picks it beside those that are picked already",
        [](FormUser& user, Arguments arguments) { pick(user, arguments, true); }},
};

}

const WordSubject fillingWords{"Filling it in", fillingTable};

}
