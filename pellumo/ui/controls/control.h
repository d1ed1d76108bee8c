#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/uitcore.h"
#include "pellumo/graphics/draw_list.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

// What windows show: the items of dialogs and the views of bars and panels are the same objects.

struct DialogItemRecord { };
struct HostViewRecord { };

struct NotifierRecord {
    std::string type;
    DialogItem item = nullptr;
};

struct ItemEventRecord {
    void* clientData = nullptr;
    DevicePoint point;
    ListEntry entry = nullptr;
    char16_t key = 0;
    DrawContext port = nullptr;
    DeviceRect rect;
    bool handled = false;
};

namespace pellumo::ui {

// Why the person can't do what he tried, in one line.
struct Refused : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::string narrow(std::u16string_view text);
std::u16string widen(std::string_view text);

// Four characters without the blanks behind them, or a number; empty for 0.
std::string nameOfId(ItemId id);

KWTRect narrowed(const DeviceRect& rect); // as near as 16 bits come

enum class Align { start, center, end, fill };

// The reading of a resource that an item comes from.
struct Origin {
    std::string name;
    std::set<ItemId> absent;
};

// A text that the person can change.
struct Typing {
    std::u16string text;
    std::size_t from = 0; // the selection
    std::size_t to = 0;
    std::size_t limit = std::u16string::npos;
    bool readOnly = false;
    bool changed = false; // since the person came

    void reset(std::u16string newText);
    void replaceSelection(std::u16string_view typed);
};

// Callbacks may destroy whatever they like. Whoever calls out holds what he still needs, and finds
// it `going` afterwards.
class Control : public DialogItemRecord,
                public HostViewRecord,
                public std::enable_shared_from_this<Control> {
public:
    static constexpr const char* plural = "items";

    explicit Control(std::string kind)
        : kind(std::move(kind))
    {
    }
    virtual ~Control() = default;

    const std::string kind; // as resources name it
    ItemId id = 0;
    std::u16string label;
    std::u16string tooltip;
    std::uint32_t style = 0;
    bool visible = true;
    bool enabled = true;
    bool going = false;
    std::shared_ptr<const Origin> origin;

    // The tree.

    Control* parent = nullptr;
    std::vector<std::shared_ptr<Control>> children;
    WindowRecord* owner = nullptr; // of a root, also while it stands in another window

    template <class Kind, class... Arguments> Kind& make(Arguments&&... arguments)
    {
        const auto child = std::make_shared<Kind>(std::forward<Arguments>(arguments)...);
        add(child);
        return *child;
    }
    void add(std::shared_ptr<Control> child); // takes it from its former parent
    void adopt(Control& other); // as add, for a plug-in: what can't be done is its fault
    void destroy(); // children first
    WindowRecord* nearestOwner() const;
    WindowRecord* window() const; // that shows it
    // The first for which the test holds, among the control and all below it.
    Control* find(const std::function<bool(Control&)>& test);
    Control* find(ItemId wanted);
    bool isShown() const; // with all its ancestors
    virtual bool isEnabled() const;

    // Its place.

    DeviceRect frame; // in its dialog or window
    DevicePoint wantedSize; // 0 leaves that side to the kind
    Align horizontal = Align::start;
    Align vertical = Align::start;
    bool pinned = false; // its parent doesn't place it
    UIFont font = nullptr; // null for that of dialogs

    DevicePoint size() const;
    DevicePoint measure(std::u16string_view text, std::int32_t wrapWidth) const;
    virtual void place(const DeviceRect& rect) { frame = rect; }
    DevicePoint onScreen(std::int32_t x, std::int32_t y) const;

    // Who hears of it.

    struct Handler {
        ItemEventKind kind;
        ItemEventProc proc;
        void* clientData;
        std::uint32_t number;
    };
    struct Observer {
        std::int32_t kind;
        ViewObserver proc;
        void* clientData;
        friend bool operator==(const Observer&, const Observer&) = default;
    };
    void* userData = nullptr;
    ItemNotifyProc notifyProc = nullptr;
    ItemDestroyProc destroyProc = nullptr;
    std::vector<Handler> handlers;
    std::vector<Observer> observers;
    std::function<void()> onChange; // by the person

    bool raise(ItemEventKind eventKind, ItemEventRecord event = {}); // true when it was handled
    void notify(Notifier notifier);
    void notifyOwner(Notifier notifier);
    void tellChange(); // everybody, of a change that is final

    // What it shows.

    HostImage image = nullptr;
    DevicePoint pixels; // of what is drawn into; without them, as many as the frame has
    bool frozen = false; // nothing in it is drawn anew

    void invalidate() { drawn_.reset(); }
    const graphics::DrawList& paint();
    std::string picture(); // the names of its images and the texts drawn into it
    virtual bool isListed() const { return kind != "gap"; } // has a line of its own
    virtual bool hasText() const { return true; }
    virtual std::u16string text();
    virtual void setText(std::u16string text);
    virtual Typing* typing() { return nullptr; }
    virtual std::u16string shownLabel() const { return label.empty() ? tooltip : label; }
    virtual std::string value() { return picture(); }
    virtual bool isMarked() const { return false; }
    virtual void describeRows(const std::string& /*indentation*/, std::string& /*lines*/) { }

    // What the person does with it. All may throw Refused.

    virtual bool takesValue() { return typing() != nullptr; }
    virtual void set(const std::string& value);
    virtual void click();
    virtual bool pressKey(char16_t key, std::int32_t modifiers); // true when it was taken
    virtual void hover(bool /*inside*/) { }
    virtual void contextClick();
    virtual void enter() { }
    virtual void leave();
    virtual void setRow(const std::string& row, bool selected);
    virtual void clickRow(const std::string& row);
    virtual void doubleClickRow(const std::string& row);

    [[noreturn]] void refuse(const std::string& why) const;
    void fault(const std::string& what) const; // of the plug-in

protected:
    virtual DevicePoint naturalSize() const;
    virtual void draw(DrawContext context);
    virtual void willGo() { }
    virtual void typed(); // after each change of what is being typed
    virtual void typingEnded() { tellChange(); }
    DevicePoint centre() const;

private:
    void tellObservers(std::int32_t eventKind, Control& about);

    std::optional<graphics::DrawList> drawn_;
};

// Rows, columns, groups and containers: a grid that is filled row by row.
class Box : public Control {
public:
    static constexpr const char* plural = "containers";

    Box(std::string kind, std::size_t columns)
        : Control(std::move(kind))
        , columns(columns)
    {
    }

    std::size_t columns; // 0 puts all into one row
    DevicePoint spacing{8, 8};
    DeviceRect margins;
    Align childHorizontal = Align::start; // for children without a wish of their own
    Align childVertical = Align::start;
    std::optional<HostColor> background;

    bool isListed() const override { return !label.empty(); }
    void place(const DeviceRect& rect) override;

protected:
    DevicePoint naturalSize() const override;

private:
    struct Grid;
    Grid grid() const;
};

// The keyboard focus. Who loses it has left what he typed.
Control* focusedControl();
void moveFocus(Control* control);

std::string escapeBreaks(std::string_view text); // so that it fits between two tabs
bool parseSwitch(const Control& control, const std::string& value); // "on" or "off"
// "#3" is 2; nothing for any other text.
std::optional<std::size_t> parseRowNumber(std::string_view text);

inline Control* controlOf(DialogItem item)
{
    return static_cast<Control*>(item);
}
inline Control* controlOf(HostView view)
{
    return static_cast<Control*>(view);
}

// Runs the work on what stands behind a plug-in's handle. Null, and after a fault a control of
// another kind, answer 0.
template <class Kind, class Handle, class Work> auto with(Handle handle, Work work)
{
    using Result = decltype(work(std::declval<Kind&>()));
    Control* control = controlOf(handle);
    auto* wanted = dynamic_cast<Kind*>(control);
    if (control && !wanted)
        control->fault(std::string{"takes no call that is meant for "} + Kind::plural);
    if (!wanted)
        return Result();
    const auto held = control->shared_from_this();
    return work(*wanted);
}

}
