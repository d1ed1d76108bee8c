/*
 * Provides the common behaviour of controls: their tree, focus, typing, events and drawing, with
 * defaults that refuse what a plain control can't do. A parent owns its children through shared
 * pointers, and a child points back with a plain one; add, detach and destroy keep the two in
 * step. Input such as set, click and pressKey becomes events for the handlers through raise, and
 * notices to notifyProc or the owning window through notify. Code called on the way may destroy
 * the control, so these paths hold a shared pointer to it and look at the going flag.
 */
#include "pellumo/ui/controls/control.h"

#include "pellumo/api/keys.h"
#include "pellumo/text/encodings.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/faults.h"
#include "pellumo/ui/image.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/drawing.h"

#include <algorithm>
#include <charconv>
#include <unicode/utf16.h>

namespace pellumo::ui {
namespace {

constexpr std::int32_t utf8 = 2;

// Weak, so that having the focus doesn't keep a removed control alive.
std::weak_ptr<Control> focus;

void detach(Control& control)
{
    Control* parent = std::exchange(control.parent, nullptr);
    if (!parent)
        return;
    auto& siblings = parent->children;
    // Searched from the back, because destroy takes the last child first.
    const auto found = std::find_if(siblings.rbegin(), siblings.rend(),
        [&](const auto& each) { return each.get() == &control; });
    // The base of a reverse iterator lies one element further on, hence the step by one. Erasing
    // may drop the last reference, so callers hold one of their own.
    siblings.erase(std::next(found).base());
}

}

std::string narrow(std::u16string_view text)
{
    return encodeUnicode(text, utf8);
}

std::u16string widen(std::string_view text)
{
    return decodeUnicode(text, utf8);
}

std::string nameOfId(ItemId id)
{
    std::string name;
    // Reads the id as four characters, highest byte first: 0x6F6B2020 becomes "ok" after the
    // trailing spaces are cut. If any byte isn't printable ASCII the number itself is the name, so
    // 5 gives "5", and 0 gives an empty name.
    for (int shift = 24; shift >= 0; shift -= 8)
        name += static_cast<char>(id >> shift);
    if (!std::ranges::all_of(name, [](char c) { return c >= ' ' && c <= '~'; }))
        return id ? std::to_string(id) : "";
    return name.substr(0, name.find_last_not_of(' ') + 1);
}

KWTRect narrowed(const DeviceRect& rect)
{
    const auto edge = [](std::int32_t value) {
        // Clamped, as a plain cast would wrap: 40000 becomes 32767 and not a negative edge.
        return static_cast<std::int16_t>(std::clamp(value, -32768, 32767));
    };
    return {edge(rect.top), edge(rect.left), edge(rect.bottom), edge(rect.right)};
}

std::string escapeBreaks(std::string_view text)
{
    std::string escaped;
    for (const char c : text) {
        const std::size_t special = std::string_view{"\n\r\t\\"}.find(c);
        if (special != std::string_view::npos)
            escaped += '\\';
        // The position in the first string picks the letter from the second, so a line break, at
        // position 0, becomes a backslash and "n".
        escaped += special == std::string_view::npos ? c : "nrt\\"[special];
    }
    return escaped;
}

bool parseSwitch(const Control& control, const std::string& value)
{
    if (value != "on" && value != "off")
        control.refuse("takes 'on' or 'off'");
    return value == "on";
}

std::optional<std::size_t> parseRowNumber(std::string_view text)
{
    std::size_t number = 0;
    const char* end = text.data() + text.size();
    // "#3" gives row 2, counted from 0. The number keeps its starting 0 when no digits follow or
    // the value overflows, so the test for 0 refuses these along with "#0". Trailing characters,
    // as in "#3x", leave the end unreached.
    if (!text.starts_with('#') || std::from_chars(text.data() + 1, end, number).ptr != end
        || number == 0)
        return std::nullopt;
    return number - 1;
}

void Typing::reset(std::u16string newText)
{
    text = std::move(newText);
    from = to = text.size();
}

void Typing::replaceSelection(std::u16string_view typed)
{
    const std::size_t kept = text.size() - (to - from);
    // Only what fits under the limit is taken: with a limit of 10, 8 units of text and 3 of them
    // selected, 5 are kept and 5 of 7 typed ones go in. The inner min keeps the unsigned
    // difference from wrapping when the text is already longer than the limit.
    std::size_t length = std::min(typed.size(), limit - std::min(limit, kept));
    // If the cut falls inside a surrogate pair, its first half is dropped too.
    if (length > 0 && length < typed.size() && U16_IS_LEAD(typed[length - 1]))
        --length;
    text.replace(from, to - from, typed.substr(0, length));
    from = to = from + length;
    changed = true;
}

Control* focusedControl()
{
    const auto control = focus.lock();
    return control && !control->going ? control.get() : nullptr;
}

void moveFocus(Control* control)
{
    const auto former = focus.lock();
    const auto next = control ? control->shared_from_this() : nullptr;
    if (former == next)
        return;
    // Set before the former control is left, so code that runs meanwhile sees the new focus. That
    // code may also destroy the next control, which is why its going flag is read only afterwards.
    focus = next;
    if (former && !former->going) {
        const WindowInUse inUse{*former};
        former->leave();
    }
    if (next && !next->going)
        next->enter();
}

void Control::add(std::shared_ptr<Control> child)
{
    detach(*child);
    child->parent = this;
    children.push_back(std::move(child));
}

void Control::adopt(Control& other)
{
    // Searching the other control's own tree for this one keeps a control from being put into
    // itself or its descendants, which would make a cycle. The root of a window can't be moved
    // either.
    if (other.owner || other.find([&](Control& each) { return &each == this; }))
        other.fault("can't be moved there");
    else if (!going && !other.going)
        add(other.shared_from_this());
}

void Control::destroy()
{
    // A second call, perhaps from a handler told below, returns at once.
    if (std::exchange(going, true))
        return;
    const auto held = shared_from_this();
    while (!children.empty()) {
        const auto child = children.back();
        child->destroy();
        detach(*child); // one that was going already is still there
    }
    // Children are gone by now, but the link to the parent still stands, so those told here can
    // reach the window. Detaching comes last for that reason.
    willGo();
    raise(ItemEventKind::itemGoing);
    tellObservers(viewGoing, *this);
    if (destroyProc)
        view::callOut([&] { destroyProc(this); });
    detach(*this);
}

WindowRecord* Control::nearestOwner() const
{
    return owner || !parent ? owner : parent->nearestOwner();
}

WindowRecord* Control::window() const
{
    // Goes to the root of the tree, whereas nearestOwner stops at the first control with an owner.
    // The two differ where a control with its own owner sits inside another window.
    return parent ? parent->window() : owner;
}

Control* Control::find(const std::function<bool(Control&)>& test)
{
    if (test(*this))
        return this;
    for (const auto& child : children)
        if (Control* found = child->find(test))
            return found;
    return nullptr;
}

Control* Control::find(ItemId wanted)
{
    // An id of 0 means that there is none, so it never matches.
    return wanted ? find([&](Control& each) { return each.id == wanted; }) : nullptr;
}

bool Control::isShown() const
{
    return visible && !going && (!parent || parent->isShown());
}

bool Control::isEnabled() const
{
    return enabled && (!parent || parent->isEnabled());
}

DevicePoint Control::onScreen(std::int32_t x, std::int32_t y) const
{
    const WindowRecord* dialog = nearestOwner();
    // Control frames are relative to the nearest owning window, so a single offset is enough
    // however deep the control lies.
    return dialog ? DevicePoint{dialog->frame.left + x, dialog->frame.top + y} : DevicePoint{x, y};
}

DevicePoint Control::centre() const
{
    return onScreen((frame.left + frame.right) / 2, (frame.top + frame.bottom) / 2);
}

bool Control::raise(ItemEventKind eventKind, ItemEventRecord event)
{
    const auto held = shared_from_this();
    // Walks a copy, since handlers may add or remove others. Looking up the number in the current
    // list skips those removed meanwhile, and once the event is handled the rest are passed over.
    for (const Handler& handler : std::vector{handlers}) {
        const auto isThere = [&](const Handler& each) { return each.number == handler.number; };
        if (handler.kind != eventKind || event.handled || std::ranges::none_of(handlers, isThere))
            continue;
        // After a handler has destroyed the control, only itemGoing is still delivered.
        if (going && eventKind != ItemEventKind::itemGoing)
            break;
        event.clientData = handler.clientData;
        view::callOut([&] { handler.proc(&event); });
    }
    return event.handled;
}

void Control::tellObservers(std::int32_t eventKind, Control& about)
{
    for (const Observer& observer : std::vector{observers})
        if (observer.kind == eventKind && std::ranges::count(observers, observer) > 0)
            view::callOut([&] { observer.proc(eventKind, &about, observer.clientData); });
}

void Control::notify(Notifier notifier)
{
    const auto held = shared_from_this();
    if (going)
        return;
    // A notifyProc takes the place of the owner's notice. It can pass the notice on through
    // notifyOwner.
    if (notifyProc)
        view::callOut([&] { notifyProc(this, notifier); });
    else
        notifyOwner(notifier);
}

void Control::notifyOwner(Notifier notifier)
{
    const auto held = shared_from_this();
    if (WindowRecord* dialog = nearestOwner())
        dialog->shared_from_this()->itemChanged(*this, notifier);
}

void Control::tellChange()
{
    const auto held = shared_from_this();
    if (onChange && !going)
        view::callOut(std::function{onChange}); // a copy: it may replace itself
    NotifierRecord notifier{userChangedNotifier, this};
    notify(&notifier);
    // Observers on this control hear first, then those on each ancestor. The shared pointer keeps
    // the current listener alive, and the walk ends if one of them destroys this control.
    for (auto listener = held; listener && !going;) {
        listener->tellObservers(viewUsed, *this);
        listener = listener->parent ? listener->parent->shared_from_this() : nullptr;
    }
}

const graphics::DrawList& Control::paint()
{
    static const graphics::DrawList nothing;
    // Frozen controls, or those inside one, show nothing only while they have no drawing yet. An
    // existing one is returned as it is.
    for (const Control* each = this; each && !drawn_; each = each->parent)
        if (each->frozen)
            return nothing;
    if (!drawn_)
        drawn_ = view::drawOffScreen([&](DrawContext context) { draw(context); });
    return *drawn_;
}

void Control::draw(DrawContext context)
{
    const DeviceRect rect{0, 0, pixels.x ? pixels.x : frame.right - frame.left,
        pixels.y ? pixels.y : frame.bottom - frame.top};
    raise(ItemEventKind::draw, {.port = context, .rect = rect});
}

std::string Control::picture()
{
    std::string shown = image ? image->name : "";
    for (const graphics::DrawCall& call : paint()) {
        const std::string part = call.image ? call.image->name : narrow(call.string);
        shown += shown.empty() || part.empty() ? part : " " + part;
    }
    return shown;
}

std::u16string Control::text()
{
    return typing() ? typing()->text : label;
}

void Control::setText(std::u16string text)
{
    if (typing())
        typing()->reset(std::move(text));
    else
        label = std::move(text);
}

void Control::set(const std::string& value)
{
    Typing* edit = typing();
    if (!edit)
        refuse("takes no value");
    if (edit->readOnly)
        refuse("is read-only");
    // Selects everything and types over it, so the limit applies as for a person. The notice of
    // typing comes first, then leave reports the end of the edit.
    edit->from = 0;
    edit->to = edit->text.size();
    edit->replaceSelection(widen(value));
    typed();
    leave();
}

void Control::click()
{
    const auto hearsClicks = [](const Handler& each) { return each.kind == ItemEventKind::click; };
    if (std::ranges::none_of(handlers, hearsClicks))
        refuse("can't be pressed");
    raise(ItemEventKind::click, {.point = centre()});
}

bool Control::pressKey(char16_t key, std::int32_t)
{
    // Handlers come first, and a key they handle never reaches the text.
    if (raise(ItemEventKind::key, {.key = key}))
        return true;
    Typing* edit = typing();
    if (!edit || edit->readOnly || (key != backspaceKey && (key < spaceKey || key == deleteKey)))
        return false;
    // With nothing selected, backspace first extends the selection over the character before the
    // caret, both halves of a surrogate pair included. Replacing it with an empty string then
    // deletes it.
    if (key == backspaceKey && edit->from == edit->to && edit->from > 0)
        U16_BACK_1(edit->text, 0, edit->from);
    edit->replaceSelection(std::u16string(key == backspaceKey ? 0 : 1, key));
    typed();
    return true;
}

void Control::typed()
{
    NotifierRecord notifier{intermediateChangedNotifier, this};
    notify(&notifier);
}

void Control::leave()
{
    // Resetting the flag in the same step makes typingEnded run once for an edit, however often
    // the control is left.
    if (typing() && std::exchange(typing()->changed, false))
        typingEnded();
}

void Control::contextClick()
{
    refuse("has no context menu");
}

void Control::setRow(const std::string&, bool)
{
    refuse("has no rows");
}

void Control::clickRow(const std::string&)
{
    refuse("has no rows");
}

void Control::doubleClickRow(const std::string&)
{
    refuse("has no rows");
}

void Control::refuse(const std::string& why) const
{
    // A control without an id is named by its label, escaped so that the message stays on one
    // line.
    const std::string name = id ? nameOfId(id) : escapeBreaks(narrow(shownLabel()));
    throw Refused{"the " + kind + " '" + name + "' " + why};
}

void Control::fault(const std::string& what) const
{
    // Reports and returns, unlike refuse, which throws. Callers must therefore skip the rest
    // themselves, as adopt does.
    faultListener()(
        (origin ? origin->name : "a window") + ": the " + kind + " '" + nameOfId(id) + "' " + what);
}

}
