/*
 * Drops a list from a widget, draws it over the page and passes on what the user picks. The
 * constructor sets up the list control, measures it, finds a visible place beside the widget and
 * builds the frame. Showing the list registers click, cursor and draw callbacks with a plain
 * pointer to the pop-up; hiding it, which the destructor also does, takes them back. Clicks and
 * keys go to the control, which reports changes to choose and so to the listener. The listener may
 * release the pop-up, so the entry points that lead there hold a reference of their own.
 */
#include "forms/fields/kinds/choice/list_popup.h"

#include "forms/fields/above/accessible_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/list_box/list_box_parts.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

constexpr std::uint32_t mostRows = 10;
constexpr std::uint32_t leastRows = 3; // that should be seen without scrolling

// A stretch along one axis of the page.
struct Span {
    // Page space counts y upwards, so the low end of a vertical span is the bottom.
    Fixed low, high;

    Fixed length() const { return high - low; }
    Fixed lengthWithin(const Span& other) const
    {
        // The overlap of both spans, 0 when they don't meet: 10 to 50 within 30 to 100 gives 20.
        return std::max(std::min(high, other.high) - std::max(low, other.low), 0);
    }
};

Span alongX(const FixedRect& rect)
{
    return {rect.left, rect.right};
}

Span alongY(const FixedRect& rect)
{
    return {rect.bottom, rect.top};
}

FixedRect rectOf(const Span& x, const Span& y)
{
    // The members run left, top, right, bottom, so the high end of y comes second.
    return {x.low, y.high, x.high, y.low};
}

// Where the list drops to: it touches the widget with one end, which it keeps when it gets shorter.
struct Drop {
    Span widget;
    bool upwards; // towards the higher numbers

    Span place(Fixed length) const
    {
        // For a widget from 100 to 120 and a length of 50 this gives 120 to 170 upwards and 50 to
        // 100 downwards.
        return upwards ? Span{widget.high, widget.high + length}
                       : Span{widget.low - length, widget.low};
    }
    Span opposite(Fixed length) const { return Drop{widget, !upwards}.place(length); }
    Span cutTo(Span list, const Span& visible) const
    {
        // Only the far end is cut, so the list stays attached to the widget: 50 to 100 dropping
        // downwards, with 70 as the lowest visible point, becomes 70 to 100.
        if (upwards)
            list.high = std::min(list.high, visible.high);
        else
            list.low = std::max(list.low, visible.low);
        return list;
    }
};

Span moveInside(Span list, const Span& visible, Fixed tolerance)
{
    // The list is moved before it is shortened. With 0 to 100 visible, 80 to 130 becomes 50 to 100
    // and -20 to 30 becomes 0 to 50; only a list longer than the visible span loses length.
    if (list.low >= visible.low && list.high <= visible.high)
        return list;
    if (list.low >= visible.low - tolerance)
        return {std::max(visible.high - list.length(), visible.low), visible.high};
    return {visible.low, std::min(visible.low + list.length(), visible.high)};
}

}

// Making

ListPopup::Owner ListPopup::create(CWidget& widget, PageView pageView, ChoiceListener listener)
{
    ListBoxSetup setup;
    tryHost([&] { FillListBoxSetup(setup, widget); }); // what was read is shown
    return createFromSetup(std::move(setup), pageView, std::move(listener));
}

ListPopup::Owner ListPopup::createFromSetup(
    ListBoxSetup setup, PageView pageView, ChoiceListener listener)
{
    // The constructor is private, out of reach of make_shared. The object must belong to a
    // shared_ptr because keyDown, click and adjustCursor call shared_from_this.
    return Owner{new ListPopup{std::move(setup), pageView, std::move(listener)}};
}

ListPopup::ListPopup(ListBoxSetup&& setup, PageView pageView, ChoiceListener&& listener)
    : pageView_(pageView)
    , page_(setup.widget ? setup.widget->getPageIndex() : PeluView.getCurrentPageNum(pageView))
    , widgetRect_(setup.rect)
    , rotation_(setup.rotation)
    , listener_(std::move(listener))
{
    if (setup.widget) {
        // The guard tells later whether the widget still exists; the annotation may be used only
        // while it does.
        widget_ = std::make_unique<WidgetGuard>(*setup.widget);
        annotation_ = setup.widget->getAnnot();
    }
    setup.border = {BorderStyle::solid, 1};
    // A transparent background would let the page show through the rows, so it becomes white.
    if (setup.background.isSpace(ColorSpec::transparent))
        setup.background.set(ColorSpec::rgb, fixedOne, fixedOne, fixedOne);
    if (setup.borderColor.isSpace(ColorSpec::transparent))
        setup.borderColor.set(ColorSpec::rgb);
    // Copied now because the setup is moved into the control on the next line, and buildFrame
    // needs the colours afterwards.
    const ColorSpec border = setup.borderColor, background = setup.background;
    control_ = ListBoxEditControl::createFromSetup(std::move(setup), pageView, false);
    control_->setPageNumber(page_);

    // Placing the list converts screen to page coordinates and asks the page view for its page, so
    // the list's own page has to be the current one.
    const CurrentPage current{pageView_, page_};
    control_->getMetrics().setRect(fitToVisibleArea(computeRect()));
    buildFrame(border, background);
    if (const auto selected = control_->getSelection(); selected.size() == 1)
        chosenRow_ = static_cast<std::int32_t>(selected.front());
    // Set last, so that nothing the control does while it is being set up reaches the listener.
    control_->setChangeCallback([this](const auto& change) { choose(change); });
}

ListPopup::~ListPopup()
{
    // The registered callbacks hold this pointer and must not outlive the object.
    setShown(false);
}

FixedRect ListPopup::computeRect() const
{
    constexpr Fixed highest = fixedFromInt(120);
    const CListBoxMetrics& metrics = control_->getMetrics();
    const Fixed row = metrics.getRowHeight();
    const auto heightOfRows = [&](std::uint32_t most) {
        return static_cast<Fixed>(std::min(getRowCount(), most)) * row - metrics.getDescent();
    };
    Fixed height = heightOfRows(mostRows);
    // Too high a list is cut to the whole rows that fit into 120 points, unless three rows already
    // need more. With 30 rows of 14 points and no descent, 140 is too much and becomes 120 / 14 *
    // 14 = 112, or 8 rows; the fifth of a row added below makes it 114.8. Rows of 50 points keep
    // three rows, 150 points.
    if (height > highest && heightOfRows(leastRows) < highest)
        height = highest / row * row;
    else if (height > highest)
        height = heightOfRows(leastRows);
    height += row / 5;

    const Span x = alongX(widgetRect_), y = alongY(widgetRect_);
    // The list drops away from the lower edge of the text as the widget is turned, and keeps the
    // widget's extent along the other axis. fitToVisibleArea derives the same direction from the
    // rotation, so the two must agree.
    switch (rotation_) {
    case 90:
        return rectOf(Drop{x, true}.place(height), y);
    case 180:
        return rectOf(x, Drop{y, true}.place(height));
    case 270:
        return rectOf(Drop{x, false}.place(height), y);
    default:
        return rectOf(x, Drop{y, false}.place(height));
    }
}

// As many rows as can be seen, up to three, decide on which side of the widget the list lies.
FixedRect ListPopup::fitToVisibleArea(const FixedRect& rect) const
{
    if (getRowCount() == 0)
        return rect;
    FixedRect visible = PeluView.deviceRectToPage(pageView_, PeluView.getAperture(pageView_));
    // Only what lies both in the window and in the crop box can be seen.
    IntersectFixedRect(visible, visible, PDModel.getCropBox(PeluView.getPageViewPage(pageView_)));

    const bool dropsSideways = rotation_ == 90 || rotation_ == 270;
    const Span area = dropsSideways ? alongX(visible) : alongY(visible);
    const Drop drop{dropsSideways ? alongX(widgetRect_) : alongY(widgetRect_),
        rotation_ == 90 || rotation_ == 180};
    Span list = dropsSideways ? alongX(rect) : alongY(rect);
    // Each round asks whether this many rows are visible on the list's own side, then on the
    // opposite one. Say the widget spans 100 to 120, the area starts at 90, rows are 12 high and
    // the list is 50 long: three rows need 36, below there are 10, so the list goes to 120 to 170.
    // The round with one row always ends the loop, so the unsigned count doesn't wrap.
    for (std::uint32_t rows = std::min(getRowCount(), leastRows);; --rows) {
        const Fixed required = control_->getMetrics().getRangeHeight(0, rows);
        const Span opposite = drop.opposite(list.length());
        if (list.lengthWithin(area) >= required) {
            list = drop.cutTo(list, area);
            break;
        }
        if (opposite.lengthWithin(area) >= required
            || (rows == 1 && opposite.lengthWithin(area) > list.lengthWithin(area))) {
            list = opposite;
            break;
        }
        // Neither side was enough. The next round wants one row less, of a list shortened to
        // match, again on the first side.
        list = drop.place(control_->getMetrics().getRangeHeight(0, std::max(rows - 1, 1u)));
        if (rows == 1)
            break;
    }

    if (dropsSideways)
        return rectOf(list, moveInside(alongY(rect), alongY(visible), fixedOne));
    return rectOf(moveInside(alongX(rect), alongX(visible), 0), list);
}

void ListPopup::buildFrame(const ColorSpec& border, const ColorSpec& background)
{
    const FixedRect box = control_->getMetrics().getLocalRect();
    FixedRect line = box;
    // A line is stroked half to each side of its path, so half a point of inset keeps the
    // one-point border within the box.
    InsetFixedRect(line, fixedOne / 2, fixedOne / 2);
    ContentWriter writer;
    const auto finish = [&] {
        writer.setStrokeColor(border);
        writer.rectangle(line);
        writer.stroke();
        writer.setBBox(box);
        ScratchForm form;
        form.reset(writer.makeFormXObject(control_->getDocument(), 0));
        return form;
    };
    control_->setForeground(finish().get());
    // The foreground holds the border alone. The writer is emptied and starts with the fill, over
    // which finish strokes the same border, so the background holds both.
    writer.reset();
    writer.setFillColor(background);
    writer.rectangle(box);
    writer.fill();
    control_->setBackground(finish().get());
}

// Showing

void ListPopup::setShown(bool shown)
{
    // A repeated call changes nothing, which keeps the callbacks registered at most once.
    if (std::exchange(shown_, shown) == shown)
        return;
    if (widget_ && *widget_)
        tryHost([&] { TellFormListShown(*GetFieldFromAnnot(annotation_), shown); });
    if (!shown) {
        PeluView.unregisterClickProc(hostCallback<onClick>(), this);
        PeluView.unregisterCursorProc(hostCallback<onCursor>(), this);
        PeluView.unregisterDrawProcWithData(hostCallback<onDraw>(), this);
        const CurrentPage current{pageView_, page_};
        const DeviceRect rect = control_->getMetrics().getDeviceRect();
        // The page is painted again where the list was.
        return PeluView.invalidateRect(pageView_, &rect);
    }
    PeluView.registerClickProc(hostCallback<onClick>(), this);
    PeluView.registerCursorProc(hostCallback<onCursor>(), this);
    PeluView.registerDrawProc(hostCallback<onDraw>(), this);
    if (const auto selected = control_->getSelection(); !selected.empty())
        control_->ensureVisible(selected.front());
    control_->redraw();
}

void ListPopup::showRows(std::vector<CAS::Text> texts, std::vector<std::uint32_t> options)
{
    // Numbers and choice are replaced before the control gets its rows, so that a change it might
    // report is read with the new numbers. The old choice counted rows that are gone.
    options_ = std::move(options);
    chosenRow_ = -1;
    control_->replaceItems(std::move(texts));
    if (shown_)
        control_->redraw();
}

void ListPopup::draw(const DeviceRect& update)
{
    if (PeluView.getCurrentPageNum(pageView_) == page_
        && IntersectIntRects(update, control_->getMetrics().getDeviceRect()))
        control_->draw();
}

// Choosing

std::int32_t ListPopup::getChosenOption() const
{
    const auto row = static_cast<std::size_t>(chosenRow_);
    // With options 4, 7 and 9, row 1 is option 7. Without numbers the row itself is the answer,
    // and -1 stays -1.
    return chosenRow_ >= 0 && row < options_.size() ? static_cast<std::int32_t>(options_[row])
                                                    : chosenRow_;
}

void ListPopup::setChosenOption(std::int32_t option)
{
    const auto found = std::ranges::find(options_, static_cast<std::uint32_t>(option));
    const auto row = static_cast<std::uint32_t>(
        options_.empty() || option < 0 ? option : found - options_.begin());
    // With options 4, 7 and 9, option 7 is row 1, while an unknown 5 gives row 3, past the end,
    // and so -1. A negative option turns into a huge unsigned row and ends the same way. The
    // control's selection is then left as it is.
    chosenRow_ = row < getRowCount() ? static_cast<std::int32_t>(row) : -1;
    if (chosenRow_ >= 0)
        control_->selectItem(row, 0, false);
}

void ListPopup::choose(const ListBoxEditControl::Change& change)
{
    // Several selected rows count as no choice, just like none.
    chosenRow_
        = change.selection.size() == 1 ? static_cast<std::int32_t>(*change.selection.begin()) : -1;
    if (!listener_)
        return;
    struct Busy {
        bool& flag;
        // Runs even if the listener throws. It writes to a member, so the pop-up has to outlive
        // the listener; keyDown and click see to that.
        ~Busy() { flag = false; }
    } const scope{busy_};
    busy_ = true;
    listener_(change);
}

void ListPopup::keyDown(std::uint16_t key, std::int32_t modifiers)
{
    const Owner alive = shared_from_this();
    control_->keyDown(key, modifiers);
}

// True when the click was the list's.
bool ListPopup::click(std::int32_t x, std::int32_t y)
{
    const Owner alive = shared_from_this();
    if (!control_->contains(x, y)) {
        const bool isInWidget = widget_ && *widget_
            && PointInIntRect(x, y, PeluView.getAnnotRect(pageView_, annotation_));
        if (!isInWidget)
            chosenRow_ = -1;
        return false;
    }
    // A use count of 1 means that the listener released the pop-up during the click and only this
    // function still holds it. Nothing is left to do then, as the destructor hides the list on
    // return.
    const bool isLetGo = !control_->mouseDown(x, y) || alive.use_count() == 1;
    if (isLetGo)
        return true;
    // Hidden first, because clearing the selection may make the owner let go of the pop-up.
    setShown(false);
    if (control_->commitsOnSelectionChange()) // which ends the edit
        PeluView.clearSelection(PeluView.getPageViewDoc(pageView_), true);
    return true;
}

bool ListPopup::adjustCursor(std::int32_t x, std::int32_t y)
{
    const Owner alive = shared_from_this();
    if ((widget_ && !*widget_) || PeluView.getCurrentPageNum(pageView_) != page_)
        return false;
    // The control hears of positions outside the list too.
    control_->adjustCursor(x, y);
    if (!control_->contains(x, y))
        return false;
    PeluView.setCursor(PeluView.getStandardCursor(0));
    return true;
}

bool ListPopup::onClick(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* popup)
{
    auto* self = static_cast<ListPopup*>(popup);
    // The callback isn't registered for a particular page view, so clicks in other ones are turned
    // away here.
    return pageView == self->pageView_ && self->click(x, y);
}

bool ListPopup::onCursor(PageView pageView, std::int32_t x, std::int32_t y, void* popup)
{
    auto* self = static_cast<ListPopup*>(popup);
    return pageView == self->pageView_ && self->adjustCursor(x, y);
}

void ListPopup::onDraw(PageView pageView, const DeviceRect* update, void* popup)
{
    auto* self = static_cast<ListPopup*>(popup);
    if (pageView == self->pageView_)
        self->draw(*update);
}
