/*
 * Works windows, controls and menus as a person would, with items given by id, label or number.
 * findTarget looks a name up in the windows within reach, then use moves the focus there and runs
 * the action, and what can't be done is thrown as Refused. While a modal window is open it alone
 * can be reached, and the menus are refused. describeWindows and lookUp number nameless controls
 * by the same walk, so a number from the description holds until the windows change.
 */
#include "pellumo/ui/hands.h"

#include "pellumo/api/keys.h"
#include "pellumo/ui/command.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/views/tree.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/input.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

using HeldControl = std::shared_ptr<Control>;
using HeldWindow = std::shared_ptr<WindowRecord>;

// The topmost first. The event loop has turned since the person last did something.
std::vector<HeldWindow> windowsInReach()
{
    view::runIdle();
    // Shuts out all other windows, so their items aren't found while it is open.
    if (WindowRecord* modal = modalWindow())
        return {modal->shared_from_this()};
    std::vector<HeldWindow> windows;
    // Inserting at the front turns the order of allWindows around. Windows without any controls
    // are left out.
    for (const HeldWindow& window : allWindows())
        if (window->shown && window->root && !window->root->children.empty())
            windows.insert(windows.begin(), window);
    return windows;
}

HeldWindow topmostWindow()
{
    const std::vector<HeldWindow> windows = windowsInReach();
    if (windows.empty())
        throw Refused{"no window is open"};
    return windows.front();
}

struct Listed {
    HeldControl control;
    std::string name; // its id, or its number
};

// Hidden ones too, which get no number.
std::vector<Listed> listControls(const WindowRecord& window, int& lastNumber)
{
    std::vector<Listed> listed;
    // Used as a walk: the test returns false for each control, so the search goes on to the last
    // one, and its result doesn't matter.
    if (window.root)
        window.root->find([&](Control& each) {
            if (!each.isListed())
                return false;
            // A number is needed only where neither an id nor a label names a visible control. The
            // count goes on from window to window, so "#3" exists once among all of them.
            const bool numbered = !each.id && each.shownLabel().empty() && each.isShown();
            listed.push_back({each.shared_from_this(),
                numbered ? std::string{"#"}.append(std::to_string(++lastNumber))
                         : nameOfId(each.id)});
            return false;
        });
    return listed;
}

enum class Use { value, press };

// One that is visible comes before any that is hidden, then the window above, then an id before a
// label, and of two labels that of an item which can be used so.
HeldControl lookUp(const std::vector<HeldWindow>& windows, const std::string& name, Use use)
{
    HeldControl best;
    std::tuple<bool, std::size_t, bool, bool> bestRank;
    const std::u16string label = widen(name);
    int lastNumber = 0;
    // An empty name would fit every control without a label, so it finds nothing.
    for (std::size_t depth = 0; depth < windows.size() && !name.empty(); ++depth)
        for (const auto& [control, id] : listControls(*windows[depth], lastNumber)) {
            const bool fits = use == Use::value
                ? control->takesValue()
                : control->kind == "button" || control->kind == "tab";
            // Each part is true for what is worse, since false sorts before true, and the parts
            // count from left to right. A visible item in the second window, starting {false, 1},
            // beats a hidden one in the first, {true, 0}.
            const std::tuple rank{!control->isShown(), depth, id != name, !fits};
            // With equal ranks the one found first stays.
            if ((id == name || control->shownLabel() == label) && (!best || rank < bestRank)) {
                best = control;
                bestRank = rank;
            }
        }
    return best;
}

struct Target {
    HeldControl control;
    std::optional<std::string> row;
};

// Labels and rows may have colons of their own.
Target findTarget(const std::string& name, Use use)
{
    const std::vector<HeldWindow> windows = windowsInReach();
    // A name that fits as a whole is never taken apart.
    if (const HeldControl whole = lookUp(windows, name, use))
        return {whole};
    // Cuts from the right: "a:b:c" is tried as row "c" of "a:b", then as row "b:c" of "a". A colon
    // at the start ends the search, since no name would be left before it.
    for (std::size_t colon = name.rfind(':'); colon != name.npos && colon > 0;
         colon = name.rfind(':', colon - 1))
        if (const HeldControl list = lookUp(windows, name.substr(0, colon), Use::value))
            return {list, name.substr(colon + 1)};
    throw Refused{
        windows.empty() ? "no dialog is open" : "there is no item '" + escapeBreaks(name) + "'"};
}

void requireUsable(const Control& control)
{
    if (!control.isShown())
        control.refuse("is hidden");
    if (!control.isEnabled())
        control.refuse("is disabled");
}

void use(const HeldControl& control, const std::function<void(Control&)>& action)
{
    requireUsable(*control);
    view::CallScope scope;
    // Comes before the action, so that the former item has been left by then.
    moveFocus(control.get());
    requireUsable(*control); // leaving the former item may have changed that
    // Lasts until the action has returned.
    const WindowInUse inUse{*control};
    action(*control);
}

void press(const HeldControl& control)
{
    // Held here, since the click may close the window, which is still looked at afterwards.
    const HeldWindow window = control->window()->shared_from_this();
    use(control, &Control::click);
    // OK was turned down if the window is still shown and has no result, for instance when its
    // listener returned false. The caller must not take that for success.
    if (control->id == okItemId && window->shown && !window->result)
        throw Refused{"'" + escapeBreaks(narrow(window->title)) + "' stays open"};
}

HeldControl defaultItemOf(const WindowRecord& window)
{
    // Null when the window has no contents or no such item.
    Control* item = window.root ? window.root->find(window.defaultItem) : nullptr;
    return item ? item->shared_from_this() : nullptr;
}

void reframe(const std::function<DeviceRect(const DeviceRect&)>& change, const char* notifierType)
{
    const HeldWindow window = topmostWindow();
    window->frame = narrowed(change(window->frame)).widened();
    // Told after the frame is set, so that whoever is notified finds the new one.
    window->moved(notifierType);
}

// Opens the context menu of what is selected and chooses from it. Nothing when it has no such item.
std::optional<bool> chooseInContextMenu(const std::string& name)
{
    // Nothing means that no menu had the item, false that it was disabled, and true that it could
    // be chosen.
    std::optional<bool> chosen;
    // Answers the menus that open below instead of the person. It refers to locals, so the former
    // one has to be back before the return.
    const auto former = std::exchange(person().chooseInMenu, [&](Menu menu) {
        const MenuItem item = findShownItem(menu, name);
        if (item)
            chosen = isMenuItemEnabled(item);
        return item;
    });
    const ViewDoc document = view::getActiveViewDoc();
    Tree* tree = treeWithSelection(document);
    try {
        if (tree)
            use(tree->shared_from_this(), &Control::contextClick);
    } catch (const Refused&) { // it has none
    }
    // The document's own menu is tried only when the tree's didn't have the item, or there is no
    // tree.
    if (!chosen)
        view::showSelectionMenu(document);
    person().chooseInMenu = former;
    return chosen;
}

}

std::string describeWindows()
{
    std::string lines;
    int lastNumber = 0;
    for (const HeldWindow& window : windowsInReach()) {
        lines += escapeBreaks(narrow(window->title)) + "\n";
        for (const auto& [control, name] : listControls(*window, lastNumber)) {
            // Hidden controls have no number, so leaving them out makes no gap in the count.
            if (!control->isShown())
                continue;
            const std::string line = name + "\t" + control->kind + "\t"
                + escapeBreaks(narrow(control->shownLabel())) + "\t"
                + escapeBreaks(control->value());
            lines += markLine(line, control->isMarked(), control->isEnabled()) + "\n";
            control->describeRows("  ", lines);
        }
    }
    // The message bar belongs to the document and is out of reach while a modal window is open.
    return modalWindow() ? lines : describeMessageBar(view::getActiveViewDoc()) + lines;
}

Control& findControl(const std::string& item)
{
    // The reference keeps nothing alive. It is good for as long as the window keeps the control.
    return *findTarget(item, Use::value).control;
}

void setItem(const std::string& item, const std::string& value)
{
    const Target target = findTarget(item, Use::value);
    use(target.control, [&](Control& control) {
        // With a row the value is a switch for that row. Otherwise it goes to the control as it
        // is.
        target.row ? control.setRow(*target.row, parseSwitch(control, value)) : control.set(value);
    });
}

void clickItem(const std::string& item)
{
    const Target target = findTarget(item, Use::press);
    // A row is clicked directly, while a control goes through press, which notices an OK that had
    // no effect.
    if (target.row)
        use(target.control, [&](Control& control) { control.clickRow(*target.row); });
    else
        press(target.control);
}

void doubleClickRow(const std::string& item, const std::string& row)
{
    use(findTarget(item, Use::value).control,
        [&](Control& control) { control.doubleClickRow(row); });
}

void dragRow(const std::string& tree, const std::string& row, TreePosition position,
    const std::string& target)
{
    use(findTarget(tree, Use::value).control, [&](Control& control) {
        auto* outline = dynamic_cast<Tree*>(&control);
        // Rows are dragged in trees alone, and another control is refused.
        if (!outline)
            control.refuse("has nothing to drag");
        outline->dragRow(row, position, target);
    });
}

void contextClickItem(const std::string& item)
{
    use(findTarget(item, Use::press).control, &Control::contextClick);
}

void hoverOverItem(const std::string& item, bool inside)
{
    // Doesn't go through use: the pointer can rest on a disabled item, and it doesn't move the
    // focus.
    findTarget(item, Use::press).control->hover(inside);
}

void pressKeyIn(const std::string& item, char16_t key, std::int32_t modifiers)
{
    const HeldControl control = findTarget(item, Use::value).control;
    // Kept, since the key may close the window before the last lines are done with it.
    const HeldWindow window = control->window()->shared_from_this();
    use(control, [&](Control&) {
        // The control has the first claim on a key. The window's meaning for it comes into play
        // only when the control doesn't take it and the window isn't closing.
        if (control->pressKey(key, modifiers) || window->going)
            return;
        const bool confirms = key == returnKey || key == enterKey;
        // The field is left before the default button is pressed, so that what was typed is taken
        // over first.
        if (key == tabKey || confirms)
            moveFocus(nullptr);
        if (const HeldControl button = defaultItemOf(*window); button && confirms) {
            press(button);
        } else if (key == escapeKey) {
            // Comes before the closing, so that the typing is dropped and not taken over.
            forgetTyping(window.get());
            window->askToClose();
        } else if (confirms) {
            window->returnPressed();
        }
    });
}

void typeInto(const std::string& item, std::u16string_view text)
{
    // The item is looked up again for each character, since a key can change what is open or
    // usable.
    for (const char16_t key : text)
        pressKeyIn(item, key);
}

void moveWindow(std::int32_t left, std::int32_t top)
{
    reframe(
        [&](const DeviceRect& now) {
            // Keeps the size: {10, 20, 110, 70} moved to 30, 40 becomes {30, 40, 130, 90}.
            return DeviceRect{left, top, left + now.right - now.left, top + now.bottom - now.top};
        },
        windowMovedNotifier);
}

void resizeWindow(std::int32_t width, std::int32_t height)
{
    reframe(
        [&](const DeviceRect& now) {
            // The upper left corner stays where it is.
            return DeviceRect{now.left, now.top, now.left + width, now.top + height};
        },
        boundsChangedNotifier);
}

void closeWindow()
{
    const HeldWindow window = topmostWindow();
    endTextEditing();
    // Ending the editing may have closed the window already.
    if (!window->going)
        window->askToClose();
}

void fillInAndConfirm(std::deque<std::string>& replies)
{
    // A modal window must be open, as there is no test for null here.
    const HeldWindow window = modalWindow()->shared_from_this();
    int lastNumber = 0;
    for (const auto& [control, name] : listControls(*window, lastNumber)) {
        // What can be typed in takes a reply unless it is read-only. Of the others, lists and
        // tables do.
        const bool takesReply = control->typing()
            ? !control->typing()->readOnly
            : control->kind == "list" || control->kind == "table";
        // A control that is passed over uses up no reply. Replies that are left stay in the queue
        // for the caller.
        if (replies.empty() || !takesReply || !control->isShown() || !control->isEnabled())
            continue;
        const std::string reply = std::move(replies.front());
        replies.pop_front();
        use(control, [&](Control& each) { each.set(reply); });
    }
    // Setting a control may have ended the dialog already, and then nothing is pressed.
    if (const HeldControl button = defaultItemOf(*window); button && !window->result)
        press(button);
}

void chooseCommand(const std::string& name)
{
    view::runIdle();
    if (modalWindow())
        throw Refused{"the menus wait for the open dialog"};
    view::CallScope scope;
    // Typing that is still open is finished first, so that the command works on what was entered.
    endTextEditing();
    std::optional<bool> chosen;
    const MenuItem item = findShownItem(name);
    // A menu item and a button may both have the name. The button is tried when the item is
    // missing or wasn't carried out.
    if (const ToolbarButton button = findShownButton(name); item || button)
        chosen = (item && choose(item)) || (button && choose(button));
    // The context menu is the last resort. If it has the item, its answer replaces the earlier
    // one.
    if (chosen != true)
        if (const std::optional<bool> inContext = chooseInContextMenu(name))
            chosen = inContext;
    // A value says that something had the name but couldn't be used, and none that nothing had it.
    if (chosen != true)
        throw Refused{"'" + escapeBreaks(name) + (chosen ? "' is disabled" : "' is in no menu")};
}

void refusingErrorAlerts(const std::function<void()>& action)
{
    constexpr std::int32_t errorIcon = 1;
    // The destructor puts the former answer back on every way out, exceptions included.
    struct Watch {
        std::function<AlertAnswer(const Alert&)> former = person().answerAlert;
        std::optional<std::string> message;
        ~Watch() { person().answerAlert = former; }
    } watch;
    person().answerAlert = [&](const Alert& alert) {
        if (alert.icon != errorIcon)
            return watch.former(alert);
        // Keeps the first message, since later alerts often just follow from it.
        watch.message = watch.message.value_or(alert.message);
        // Presses the last button, as they are counted from one: with two buttons the answer is 2.
        return AlertAnswer{static_cast<std::int32_t>(alert.buttons.size()), alert.checked};
    };
    try {
        action();
    } catch (const Refused&) {
        if (!watch.message) // which says more than that the dialog stays open
            throw;
    }
    // Refuses even when the action itself came to its end, since an error was shown on the way.
    if (watch.message)
        throw Refused{escapeBreaks(*watch.message)};
}

void closeAllWindows()
{
    // The property handlers end first, while the windows are still there.
    endPropertyHandlers();
    destroyAllWindows();
}

}
