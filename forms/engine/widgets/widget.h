#pragma once

#include "forms/engine/base/geometry.h"

#include <algorithm>
#include <vector>

class xqStyleAnchor;
class xqTextRange;
class xqWidget;
struct xqWidgetTextChange;

// Any other code is a character: one unit of UTF-16.
using WidgetKey = std::uint16_t;
namespace WidgetKeys {
enum : WidgetKey {
    home = 1,
    enter = 3,
    end = 4,
    help = 5,
    backspace = 8,
    tab = 9,
    pageUp = 11,
    pageDown = 12,
    returnKey = 13,
    escape = 27,
    left = 28,
    right = 29,
    up = 30,
    down = 31,
    space = 32,
    forwardDelete = 127,
};
}
xqString GetTypedText(WidgetKey key); // empty for what XML can't hold

using WidgetModifiers = std::uint16_t;
namespace WidgetModifier {
inline constexpr WidgetModifiers extend = 1;
inline constexpr WidgetModifiers follow = 2; // a press on a link is for the link
inline constexpr WidgetModifiers toggle = 4;
inline constexpr WidgetModifiers alternate = 8;
}

// The event with which editing begins or ends.
struct xqWidgetActivation {
    enum Kind : std::uint32_t { none, mouse, keyboard, other };

    Kind kind = none;
    std::uint32_t flags = 0;
    xqMeasurePoint position; // of a press
    WidgetKey key = 0;
    WidgetModifiers modifiers = 0;
    bool opensList = false; // of a combo box
    std::uint64_t context = 0; // the owner's
};

// A listener must leave its widgets before it goes, and may come or leave during a broadcast.
class xqWidgetListener {
public:
    virtual void onInvalidate(xqWidget&, const xqMeasureRect&, bool /* erase */, bool /* update */)
    {
    }
    virtual void onAction(xqWidget&) { }
    virtual void onActivate(xqWidget&) { }
    virtual void onDeactivate(xqWidget&) { }
    virtual void onNavigate(xqWidget&, bool /* forward */, WidgetKey, bool /* notAlternate */) { }
    // It may rewrite the change, and refuses it by emptying it; the answer refuses nothing.
    virtual bool onTextWillChange(xqWidget&, xqWidgetTextChange&) { return true; }
    // With all of an insertion that is about to be cut.
    virtual void onTextStreamChanged(xqWidget&, xqWidgetTextChange&) { }
    virtual void onSelectionChanged(xqWidget&) { }
    virtual void onScrolled(xqWidget&, std::int64_t /* position */) { }
    virtual void onPrepareList(xqWidget&) { }
    virtual void onPrepareListEnd(xqWidget&) { }
    virtual void onFormatStateChanged(xqWidget&) { }
    // These are sent by the viewer's own widgets.
    virtual void onTextRangeShown(xqWidget&, const xqTextRange&) { }
    virtual void onLinkHover(xqWidget&, const xqStyleAnchor*) { }
    virtual void onLinkHoverEnd(xqWidget&) { }

protected:
    ~xqWidgetListener() = default;
};

// A control that takes events, in its own coordinates, and answers whether they were for it. It
// never paints: it tells its listeners what has changed. While inactive it ignores nearly all.
class xqWidget {
public:
    enum class Type : std::uint32_t {
        text = 1,
        list,
        combo,
        button,
        radio,
        check,
        image,
        scroll,
        signature = 10,
        link,
        swf,
    };

    xqWidget(const xqWidget&) = delete;
    virtual ~xqWidget() = default;

    Type getType() const { return type_; }
    bool isActive() const { return isActive_; }
    const xqMeasureRect& getExtent() const { return extent_; }
    const xqMeasureRect& getContentRect() const { return contentRect_; }
    bool containsPoint(const xqMeasurePoint& point) const { return extent_.containsPoint(point); }

    virtual void setSize(const xqMeasurement& width, const xqMeasurement& height);
    virtual void setContentRect(const xqMeasureRect& rect); // as far as it is in the extent
    virtual xqMeasureRect getRect() const { return extent_; } // with all that hangs out of it
    virtual xqMeasurePoint toDeviceCoords(const xqMeasurePoint& inContent) const;

    virtual bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) = 0;
    virtual bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) = 0;
    virtual void onMouseStillDown(const xqMeasurePoint&, WidgetModifiers) { }
    virtual bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) = 0;
    virtual bool onKeyDown(WidgetKey, WidgetModifiers) = 0;
    virtual bool onRightMouseDown(const xqMeasurePoint&, WidgetModifiers) = 0;
    virtual bool onRightMouseUp(const xqMeasurePoint&, WidgetModifiers) = 0;
    virtual bool onDoubleClick(const xqMeasurePoint&, WidgetModifiers) { return false; }
    virtual bool onTripleClick(const xqMeasurePoint&, WidgetModifiers) { return false; }

    virtual bool activate(const xqWidgetActivation&);
    virtual bool deactivate(const xqWidgetActivation&);
    virtual void invalidateRect(const xqMeasureRect& rect) { repaint(rect, false); }

    // False when it is one already, or is none.
    bool addListener(xqWidgetListener& listener);
    bool removeListener(xqWidgetListener& listener);

protected:
    explicit xqWidget(Type type)
        : type_(type)
    {
    }

    // Tells the listeners that are there when it starts, and still are when it is their turn.
    template <class Tell> void forEachListener(Tell tell)
    {
        for (xqWidgetListener* listener : std::vector(listeners_)) {
            if (std::ranges::count(listeners_, listener) > 0)
                tell(*listener);
        }
    }
    template <class Event, class... Arguments> void broadcast(Event event, Arguments&&... arguments)
    {
        forEachListener(
            [&](xqWidgetListener& listener) { (listener.*event)(*this, arguments...); });
    }
    bool broadcastTextWillChange(xqWidgetTextChange& change); // the last answer; true without any
    void repaint(const xqMeasureRect& rect, bool erase);

private:
    xqMeasureRect extent_;
    xqMeasureRect contentRect_;
    bool isActive_ = false;
    const Type type_;
    std::vector<xqWidgetListener*> listeners_;
};

const xqMeasurePoint& GetWidgetFarPoint(); // outside every widget
