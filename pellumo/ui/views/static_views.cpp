/*
 * Fills the tables for views that show something or take up room without holding a value. Texts
 * and icons share StaticView, gaps work out their size from three lengths for each direction, and
 * CustomView hands drawing, measuring and input to procedures that the caller supplies. Calls into
 * the caller's code go through view::callOut. The create entries make the views, and the other
 * entries then set single fields on them.
 */
#include "pellumo/ui/views/views.h"
#include "pellumo/view/call_out.h"

#include <algorithm>

// Views that hold no value: texts, icons, gaps, and what plug-ins draw themselves.

#define PELU_TABLE_TYPE StaticTextViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/StaticTextViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE StaticIconViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/StaticIconViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE GapViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/GapViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE ProgressBarViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/ProgressBarViewProcs.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE CustomDrawViewProcsTable
#define PELU_ENTRIES "pellumo/api/entries/CustomDrawViewProcs.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {
namespace {

// One class serves both texts and icons; the kind given at creation tells them apart. Each of its
// three callbacks can be set on its own.
class StaticView : public Control {
public:
    static constexpr const char* plural = "texts and icons";
    using Control::Control;

    Callback<ViewProc> clicked, entered, left;

    void click() override
    {
        // A text or icon can be pressed only if someone listens for it, so a click without a
        // procedure is refused and not silently dropped.
        if (!clicked.proc)
            refuse("can't be pressed");
        view::callOut([&] { clicked(this); });
        tellChange();
    }
    void hover(bool inside) override
    {
        view::callOut([&] { (inside ? entered : left)(this); });
    }
};

class Gap : public Control {
public:
    static constexpr const char* plural = "gaps";

    Gap()
        : Control("gap")
    {
    }

    // The lengths for one direction. They are stored as given and weighed against each other only
    // in length(), so they can be set in any order.
    struct Extent {
        std::int32_t liked = 0;
        std::int32_t least = 0;
        // A negative value means no upper limit, whereas 0 is a real limit.
        std::int32_t most = -1;

        std::int32_t length() const
        {
            // The upper limit is applied first and the lower one last, so the lower one wins if
            // they clash. Liked 30, least 10 and most 20 give 20; liked 5 with the same limits
            // gives 10; least 25 with most 20 gives 25.
            return boundedSize(std::max(least, most < 0 ? liked : std::min(liked, most)));
        }
    };
    Extent width, height;

protected:
    DevicePoint naturalSize() const override { return {width.length(), height.length()}; }
};

// A view whose looks and behaviour come from the caller's procedures. Every call to them passes
// through ask(), which copes with procedures that are absent.
class CustomView : public Control {
public:
    CustomView(const CustomDrawProcs& procs, void* clientData)
        : Control("picture")
        , procs_(procs)
        , clientData_(clientData)
    {
    }

    void click() override
    {
        // An absent procedure and one that answers false look the same here, and both lead to the
        // refusal.
        if (!ask(procs_.onMouseDown, 0, 0, 0, 1))
            refuse("can't be pressed");
    }
    void contextClick() override
    {
        // If the procedure is absent or doesn't take the click, the usual handling of Control
        // steps in.
        if (!ask(procs_.onContextClick, 0, 0, 0, 1))
            Control::contextClick();
    }
    bool pressKey(char16_t key, std::int32_t modifiers) override
    {
        return ask(procs_.onKeyDown, key, modifiers);
    }
    void hover(bool inside) override
    {
        inside ? ask(procs_.onPointerEnter) : ask(procs_.onPointerLeave, 0, 0);
    }
    void enter() override { ask(procs_.onFocusIn, 0); }
    void leave() override { ask(procs_.onFocusOut); }

protected:
    DevicePoint naturalSize() const override
    {
        DevicePoint size;
        // With one side fixed, only the other is asked for: a wanted width of 200 goes to
        // getHeightForWidth, and the answer becomes the height. If both are fixed, the width
        // decides. With neither, the procedure fills in both sides through the pointers.
        if (wantedSize.x)
            size.y = ask(procs_.getHeightForWidth, wantedSize.x);
        else if (wantedSize.y)
            size.x = ask(procs_.getWidthForHeight, wantedSize.y);
        else
            ask(procs_.getPreferredSize, &size.x, &size.y);
        return {boundedSize(size.x), boundedSize(size.y)};
    }
    void draw(DrawContext context) override
    {
        const DevicePoint whole = size();
        // The rectangle starts at 0, 0, so the procedure is told the view's size but not its place
        // in the window.
        ask(procs_.draw, context, DeviceRect{0, 0, whole.x, whole.y});
    }

private:
    // Calls a procedure with the client data added as the last argument. If the procedure is null
    // or the view is going, nothing is called and the answer is an empty Result: false, 0 or
    // nothing at all. Arguments have a pack of their own so that a plain 0 can convert to whatever
    // type the procedure takes.
    template <class Result, class... Parameters, class... Arguments>
    Result ask(Result (*proc)(Parameters...), Arguments... arguments) const
    {
        if (going || !proc)
            return Result();
        return view::callOut([&] { return proc(arguments..., clientData_); });
    }

    // A reference and not a copy: the caller's table must outlive the view, and changes made to it
    // later take effect at the next call.
    const CustomDrawProcs& procs_;
    void* clientData_;
};

// A template because the text and icon tables are different types that name these six entries
// alike.
template <class Table> void setPointerEntries(TableBuilder<Table>& table, const Table& procs)
{
    using Pair = Callback<ViewProc>;
    table.set(procs.setClickProc, setter<StaticView, &StaticView::clicked, &Pair::proc>);
    table.set(procs.setClickData, setter<StaticView, &StaticView::clicked, &Pair::clientData>);
    table.set(procs.setEnterProc, setter<StaticView, &StaticView::entered, &Pair::proc>);
    table.set(procs.setEnterData, setter<StaticView, &StaticView::entered, &Pair::clientData>);
    table.set(procs.setLeaveProc, setter<StaticView, &StaticView::left, &Pair::proc>);
    table.set(procs.setLeaveData, setter<StaticView, &StaticView::left, &Pair::clientData>);
}

}

void installStaticViewTables()
{
    TableBuilder<StaticTextViewProcsTable> text{1};
    setPointerEntries(text, StaticTextViewProcs);
    text.set(StaticTextViewProcs.create, [](HostView parent, ItemId id) -> HostView {
        return createView<StaticView>(parent, id, "static_text");
    });
    text.set(StaticTextViewProcs.setText, setViewLabel);
    text.set(StaticTextViewProcs.setFont, setter<StaticView, &StaticView::font>);
    text.set(StaticTextViewProcs.setTextColor, looks<StaticView, const HostColor&>);

    TableBuilder<StaticIconViewProcsTable> icon{1};
    setPointerEntries(icon, StaticIconViewProcs);
    icon.set(StaticIconViewProcs.create, [](HostView parent, ItemId id) -> HostView {
        return createView<StaticView>(parent, id, "picture");
    });
    icon.set(StaticIconViewProcs.setIcon, setter<StaticView, &StaticView::image>);

    TableBuilder<GapViewProcsTable> gap{1};
    gap.set(GapViewProcs.create,
        [](HostView parent, ItemId id) -> HostView { return createView<Gap>(parent, id); });
    gap.set(GapViewProcs.setWidth, setter<Gap, &Gap::width, &Gap::Extent::liked>);
    gap.set(GapViewProcs.setLeastWidth, setter<Gap, &Gap::width, &Gap::Extent::least>);
    gap.set(GapViewProcs.setMostWidth, setter<Gap, &Gap::width, &Gap::Extent::most>);
    gap.set(GapViewProcs.setHeight, setter<Gap, &Gap::height, &Gap::Extent::liked>);
    gap.set(GapViewProcs.setLeastHeight, setter<Gap, &Gap::height, &Gap::Extent::least>);
    gap.set(GapViewProcs.setMostHeight, setter<Gap, &Gap::height, &Gap::Extent::most>);

    TableBuilder<CustomDrawViewProcsTable> custom{1};
    custom.set(CustomDrawViewProcs.create,
        [](HostView parent, ItemId id, const CustomDrawProcs* procs, void* clientData) -> HostView {
            // The table of procedures is dereferenced at once, so the caller mustn't pass null.
            return createView<CustomView>(parent, id, *procs, clientData);
        });

    TableBuilder<ProgressBarViewProcsTable>{1}; // nothing makes such a view
}

}
