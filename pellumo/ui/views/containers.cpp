/*
 * Gives plug-ins the routines that work on any view, the containers, scroll views and notices, and
 * the way to the tables of the other kinds of view. Nothing is installed until a plug-in asks for
 * a table; then tableOfKind installs the whole set. The routines turn a handle into its control
 * with with<> and mostly just note down sizes, margins and flags. Where a view lies is worked out
 * later by layOut, when its bounds are asked for or it has to be brought into sight.
 */
#include "pellumo/text/text_record.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/views/views.h"
#include "pellumo/view/call_out.h"

#include <algorithm>

// What all views have, and the views that hold others.

#define PELU_TABLE_TYPE ViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/ViewProcs.def"
#include "pellumo/core/table_builder.inc"

// The same two macros are defined anew for the next table, so table_builder.inc has to leave them
// undefined at its end.
#define PELU_TABLE_TYPE ContainerViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/ContainerViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE TableContainerViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/TableContainerViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE ScrollViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/ScrollViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE FlipContainerProcsTable
#define PELU_ENTRIES "pellumo/api/entries/FlipContainerProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE NotifyViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/NotifyViewProcs.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {
namespace {

// Limits sizes, margins and spacings through boundedSize. Positions may lie much further out, see
// setBounds.
constexpr std::int32_t largestView = 32767;

// Smaller than what it holds on the sides where it scrolls.
class ScrollView : public Box {
public:
    static constexpr const char* plural = "scroll views";

    ScrollView()
        : Box("scroll", 1)
    {
    }

    bool sideways = false;
    bool upAndDown = true;
    // How far the content is pushed to the left and up; place subtracts it.
    DevicePoint offset;

    // Changes the offset just enough to show the inner view. Both frames must come from the same
    // layout, which has the present offset in it, so the shift is added to the offset and does not
    // replace it.
    void reveal(const Control& inner)
    {
        const auto shift
            = [](std::int32_t from, std::int32_t to, std::int32_t low, std::int32_t high) {
                  // In a view from 0 to 100, something at 150 to 180 shifts by 80, so that its end
                  // shows, and something at -30 to 0 by -30. What lies inside, say 10 to 40, gives
                  // 0. For something too large, at 20 to 200, the smaller value 20 wins and its
                  // start shows.
                  return from < low ? from - low : std::max(0, std::min(to - high, from - low));
              };
        if (sideways)
            offset.x += shift(inner.frame.left, inner.frame.right, frame.left, frame.right);
        if (upAndDown)
            offset.y += shift(inner.frame.top, inner.frame.bottom, frame.top, frame.bottom);
    }

    void place(const DeviceRect& rect) override
    {
        // The content is placed as if the whole view had moved: with offset.y at 80, a child at
        // the very top lands 80 above the view.
        Box::place({rect.left - offset.x, rect.top - offset.y, rect.right - offset.x,
            rect.bottom - offset.y});
        // The view itself has not moved, so its own frame is the one it was given; reveal measures
        // against it.
        frame = rect;
    }

protected:
    // A side that scrolls is cut to 240 at most; the other side needs its full size, because what
    // sticks out there could not be reached. Content of 300 by 600 asks for 300 by 240 with the
    // default settings.
    DevicePoint naturalSize() const override
    {
        constexpr std::int32_t mostShown = 240;
        const DevicePoint whole = Box::naturalSize();
        return {sideways ? std::min(whole.x, mostShown) : whole.x,
            upAndDown ? std::min(whole.y, mostShown) : whole.y};
    }
};

// A coloured band with a message in it.
class Band : public Box {
public:
    static constexpr const char* plural = "notices";

    Band()
        : Box("notice", 1)
    {
    }

    // From 0 to 1, which setOpacity sees to. The value shows it in percent, so 0.5 reads "50%".
    float opacity = 1;
    Callback<ViewPointProc> clicked;

    bool isListed() const override { return true; }
    std::string value() override { return std::to_string(static_cast<int>(opacity * 100)) + "%"; }
    void click() override
    {
        // A click is made without a pointer, so the routine gets 0, 0 as its point.
        view::callOut([&] { clicked(0, 0); });
    }
};

// Views come and go one by one, so they are placed when somebody wants to know where they are.
void layOut(Control& view)
{
    // A view's place depends on its siblings and on everything above it, so the layout starts at
    // the top. A pinned view ends the climb, since its place was given by setBounds and not by its
    // parent.
    Control* top = &view;
    while (top->parent && !top->pinned)
        top = top->parent;
    const auto held = top->shared_from_this();
    // The top keeps its corner and gets the size it asks for now, which may have changed since the
    // last layout.
    const DevicePoint size = top->size();
    const DeviceRect at = top->frame;
    top->place({at.left, at.top, at.left + size.x, at.top + size.y});
}

void setBounds(HostView view, const DeviceRect& bounds)
{
    with<Control>(view, [&](Control& c) {
        // Keeps the subtractions below within an int32: the edges are at most 2^29 from 0, so two
        // of them differ by 2^30 at most.
        constexpr std::int32_t farthest = 1 << 29; // pages lie one below the other
        const auto edge = [&](std::int32_t at) { return std::clamp(at, -farthest, farthest); };
        // From now on layOut starts at this view instead of climbing past it.
        c.pinned = true;
        c.frame = {edge(bounds.left), edge(bounds.top), edge(bounds.right), edge(bounds.bottom)};
        // A rectangle whose edges are swapped gets size 0: left 100 and right 40 make -60, which
        // boundedSize raises. The frame itself keeps the edges as given.
        c.wantedSize = {
            boundedSize(c.frame.right - c.frame.left), boundedSize(c.frame.bottom - c.frame.top)};
        c.invalidate();
    });
}

void installViewTable()
{
    TableBuilder<ViewProcsTable> table{1};
    table.set(ViewProcs.invalidate, [](HostView view, bool now) {
        with<Control>(view, [&](Control& c) {
            c.invalidate();
            // Without this the view is just marked and painted at some later time.
            if (now)
                c.paint();
        });
    });
    table.set(ViewProcs.getBounds, [](HostView view) {
        return with<Control>(view, [](Control& c) {
            // The frame may be out of date, as adding or changing views does not place them.
            layOut(c);
            return c.frame;
        });
    });
    table.set(ViewProcs.setBounds, setBounds);
    table.set(ViewProcs.setVisible, setter<Control, &Control::visible>);
    table.set(ViewProcs.isVisible, getter<Control, &Control::visible>);
    table.set(ViewProcs.setEnabled, setter<Control, &Control::enabled>);
    table.set(ViewProcs.isEnabled, getter<Control, &Control::enabled>);
    // Null is answered before the comparison, or it could match when no control has the focus.
    table.set(ViewProcs.hasFocus,
        [](HostView view) { return view && controlOf(view) == focusedControl(); });
    table.set(ViewProcs.takeFocus, [](std::int32_t, HostView view) { moveFocus(controlOf(view)); });
    table.set(ViewProcs.layOut, [](HostView view) { with<Control>(view, layOut); });
    // Asks for the size the view wants now, without placing anything, so it can differ from the
    // bounds. Both pointers are written to and must not be null.
    table.set(
        ViewProcs.getPreferredSize, [](HostView view, std::int32_t* width, std::int32_t* height) {
            const DevicePoint size = with<Control>(view, [](Control& c) { return c.size(); });
            *width = size.x;
            *height = size.y;
        });
    table.set(ViewProcs.setText, setViewLabel);
}

void installContainerTable()
{
    TableBuilder<ContainerViewProcsTable> table{1};
    const auto& procs = ContainerViewProcs;
    table.set(procs.setMargins, [](HostView view, const DeviceRect& margins) {
        with<Box>(view, [&](Box& b) {
            b.margins = {boundedSize(margins.left), boundedSize(margins.top),
                boundedSize(margins.right), boundedSize(margins.bottom)};
        });
    });
    table.set(procs.setRowSpacing, [](HostView view, std::int32_t spacing) {
        with<Box>(view, [&](Box& b) { b.spacing.y = boundedSize(spacing); });
    });
    table.set(procs.setColumnSpacing, [](HostView view, std::int32_t spacing) {
        with<Box>(view, [&](Box& b) { b.spacing.x = boundedSize(spacing); });
    });
    // Can raise the margin but not lower it: with 8 set, 12 gives 12 and 4 leaves 8. setMargins
    // overwrites the result, so it has to be called before.
    table.set(procs.setLeastTopMargin, [](HostView view, std::int32_t margin) {
        with<Box>(
            view, [&](Box& b) { b.margins.top = std::max(b.margins.top, boundedSize(margin)); });
    });
    // Left and right are raised separately, so margins of 4 and 20 with a least of 10 become 10
    // and 20.
    table.set(procs.setLeastSideMargins, [](HostView view, std::int32_t margin) {
        with<Box>(view, [&](Box& b) {
            for (std::int32_t* side : {&b.margins.left, &b.margins.right})
                *side = std::max(*side, boundedSize(margin));
        });
    });
    table.set(procs.setFrozen, setter<Box, &Box::frozen>);
    // Concerns the vertical place of the children; setFilled below is about the horizontal one.
    table.set(procs.setCentred, [](HostView view, bool centred) {
        with<Box>(view, [&](Box& b) { b.childVertical = centred ? Align::center : Align::start; });
    });
    table.set(procs.setFilled, [](HostView view, bool filled) {
        with<Box>(view, [&](Box& b) { b.childHorizontal = filled ? Align::fill : Align::start; });
    });
    // Null takes the background away. A colour is copied, so the caller's record may go.
    table.set(procs.setBackground, [](HostView view, const HostColor* color) {
        with<Box>(
            view, [&](Box& b) { b.background = color ? std::optional{*color} : std::nullopt; });
    });
}

void installTableContainerTable()
{
    TableBuilder<TableContainerViewProcsTable> table{1};
    const auto& procs = TableContainerViewProcs;
    const auto create = [](HostView parent, const DeviceRect* bounds, ItemId id) -> HostView {
        Box* box = createView<Box>(parent, id, "container", std::size_t{0});
        // With bounds the container is pinned to them; without, its place follows from the layout
        // of its parent.
        if (bounds)
            setBounds(box, *bounds);
        return box;
    };
    table.set(procs.create, create);
    table.set(procs.createInBand, create);
    // The root has no parent to hold it. The handle is a bare pointer, good as long as the window
    // or somebody else shares the ownership.
    table.set(procs.createRoot, [](Window window, ItemId id) -> HostView {
        const auto root = std::make_shared<Box>("container", 1);
        root->id = id;
        window->setRoot(root);
        return root.get();
    });
    table.set(procs.setColumnCount, [](HostView view, std::int32_t count) {
        // The lower limit comes before the cast, which would turn -1 into a huge count.
        with<Box>(view, [&](Box& b) { b.columns = static_cast<std::size_t>(std::max(count, 1)); });
    });
}

void installScrollAndFlipTables()
{
    TableBuilder<ScrollViewProcsTable> scroll{1};
    scroll.set(ScrollViewProcs.create,
        [](HostView parent, ItemId id) -> HostView { return createView<ScrollView>(parent, id); });
    scroll.set(ScrollViewProcs.setScrollsSideways, setter<ScrollView, &ScrollView::sideways>);
    scroll.set(ScrollViewProcs.setScrollsUpAndDown, setter<ScrollView, &ScrollView::upAndDown>);
    scroll.set(ScrollViewProcs.bringIntoSight, [](HostView view, HostView shown) {
        with<ScrollView>(view, [&](ScrollView& s) {
            // reveal compares frames, so these have to be fresh. It changes nothing but the
            // offset, and the views move at the next layout.
            layOut(s);
            with<Control>(shown, [&](Control& inner) { s.reveal(inner); });
        });
    });

    TableBuilder<FlipContainerProcsTable> flip{1};
    flip.set(FlipContainerProcs.create, [](HostView parent, ItemId id) -> HostView {
        return createView<Box>(parent, id, "container", std::size_t{1});
    });
    flip.set(FlipContainerProcs.showChild, [](HostView view, std::int32_t index) {
        with<Box>(view, [&](Box& b) {
            // One child shows and the others are hidden. An index that no child has, such as -1,
            // hides them all.
            for (std::int32_t at = 0; const auto& child : b.children)
                child->visible = at++ == index;
        });
    });
}

void installNotifyTable()
{
    TableBuilder<NotifyViewProcsTable> table{1};
    table.set(NotifyViewProcs.create, [](HostView parent, const HostColor* color, ItemId id) {
        Band* band = createView<Band>(parent, id);
        // Without a colour the band keeps the background it was made with.
        if (band && color)
            band->background = *color;
        return HostView{band};
    });
    table.set(NotifyViewProcs.setContent, [](HostView view, HostView content) {
        with<Band>(
            view, [&](Band& band) { with<Control>(content, [&](Control& c) { band.adopt(c); }); });
    });
    table.set(NotifyViewProcs.setOpacity, [](HostView view, float opacity) {
        // The comparison also sends NaN to 0. -0.5 becomes 0 and 1.5 becomes 1.
        with<Band>(
            view, [&](Band& band) { band.opacity = opacity > 0 ? std::min(opacity, 1.f) : 0; });
    });
    table.set(
        NotifyViewProcs.setClickProc, [](HostView view, ViewPointProc proc, void* clientData) {
            with<Band>(view, [&](Band& band) { band.clicked = {proc, clientData}; });
        });
}

// No view exists before its table was asked for, and most runs ask for none.
template <class Table> HostTable tableOfKind()
{
    // One table stands for the whole set, as they are installed together. A new kind of view has
    // to be installed in this block as well, or its table will not be found below.
    if (!findTable(ViewProcsTable::name, 0)) {
        installContainerTables();
        installStaticViewTables();
        installInputViewTables();
        installTreeTable();
        installCalendarTable();
    }
    return findTable(Table::name, 0);
}

void addObserver(HostView view, std::int32_t kind, ViewObserver observer, void* clientData)
{
    // Does not look for an equal entry, so an observer added twice is in the list twice and has to
    // be removed twice.
    with<Control>(view, [&](Control& c) { c.observers.push_back({kind, observer, clientData}); });
}

void removeObserver(HostView view, std::int32_t kind, ViewObserver observer, void* clientData)
{
    with<Control>(view, [&](Control& c) {
        // Kind, routine and client data must all match. The search runs from the end, so the
        // newest goes first: of A, B, A, removing A leaves A, B.
        const auto found = std::find(c.observers.rbegin(), c.observers.rend(),
            Control::Observer{kind, observer, clientData});
        // A reverse iterator's base() is one place behind its element, so the step to the next one
        // comes first to make erase hit the one that was found. If there is none, nothing happens.
        if (found != c.observers.rend())
            c.observers.erase(std::next(found).base());
    });
}

}

// Negative sizes become 0 and 40000 becomes 32767, so sums of a few such sizes stay far from the
// limits of an int32.
std::int32_t boundedSize(std::int32_t size)
{
    return std::clamp(size, 0, largestView);
}

void setViewLabel(HostView view, HostText text)
{
    with<Control>(view, [&](Control& c) { c.label = unitsOf(text); });
}

void installContainerTables()
{
    installViewTable();
    installContainerTable();
    installTableContainerTable();
    installScrollAndFlipTables();
    installNotifyTable();
}

void addViewServiceEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    // The entries hold the function and not its result; calling it here would install the views in
    // every run.
    table.set(ui.getViewProcs, tableOfKind<ViewProcsTable>);
    table.set(ui.getContainerViewProcs, tableOfKind<ContainerViewProcsTable>);
    table.set(ui.getTableContainerViewProcs, tableOfKind<TableContainerViewProcsTable>);
    table.set(ui.getScrollViewProcs, tableOfKind<ScrollViewProcsTable>);
    table.set(ui.getFlipContainerProcs, tableOfKind<FlipContainerProcsTable>);
    table.set(ui.getCheckBoxViewProcs, tableOfKind<CheckBoxViewProcsTable>);
    table.set(ui.getColorSelectViewProcs, tableOfKind<ColorSelectViewProcsTable>);
    table.set(ui.getLineWeightSelectViewProcs, tableOfKind<LineWeightSelectViewProcsTable>);
    table.set(ui.getLineStyleSelectViewProcs, tableOfKind<LineStyleSelectViewProcsTable>);
    table.set(ui.getPropertyButtonViewProcs, tableOfKind<PropertyButtonViewProcsTable>);
    table.set(ui.getGapViewProcs, tableOfKind<GapViewProcsTable>);
    table.set(ui.getStaticTextViewProcs, tableOfKind<StaticTextViewProcsTable>);
    table.set(ui.getTextEditViewProcs, tableOfKind<TextEditViewProcsTable>);
    table.set(ui.getStaticIconViewProcs, tableOfKind<StaticIconViewProcsTable>);
    table.set(ui.getPopupButtonViewProcs, tableOfKind<PopupButtonViewProcsTable>);
    table.set(ui.getComboBoxViewProcs, tableOfKind<ComboBoxViewProcsTable>);
    table.set(ui.getDateTimeViewProcs, tableOfKind<DateTimeViewProcsTable>);
    table.set(ui.getCustomDrawViewProcs, tableOfKind<CustomDrawViewProcsTable>);
    table.set(ui.getNotifyViewProcs, tableOfKind<NotifyViewProcsTable>);
    table.set(ui.getProgressBarViewProcs, tableOfKind<ProgressBarViewProcsTable>);
    table.set(ui.getTextAlignSelectTable, tableOfKind<TextAlignSelectProcsTable>);
    table.set(ui.getTreeViewProcs, tableOfKind<TreeViewTable>);
    table.set(ui.findViewById, [](HostView view, ItemId id) -> HostView {
        return with<Control>(view, [&](Control& c) { return c.find(id); });
    });
    table.set(ui.getViewId, getter<Control, &Control::id>);
    table.set(ui.destroyView,
        [](HostView view) { with<Control>(view, [](Control& c) { c.destroy(); }); });
    table.set(ui.addViewObserver, addObserver);
    table.set(ui.removeViewObserver, removeObserver);
    // Event handlers share the observers' list and routines, so the kind is what keeps the two
    // apart, and either remove entry can take out what the other pair has added.
    table.set(ui.addViewEventHandler, addObserver);
    table.set(ui.removeViewEventHandler, removeObserver);
}

}
