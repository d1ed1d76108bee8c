/*
 * Keeps a scrolling list of texts over a page view and turns keys and pointer moves into a set of
 * selected rows. Rows are indices into `texts_`, with -1 for no focus or no anchor. Keys go
 * through `keyDown()` to `moveTo()`, `selectItem()` or `typeAhead()`; a press goes through
 * `mouseDown()` to `selectItem()`. Both paths change the selection first, then scroll and redraw,
 * and tell the listeners last, because a listener may drop the control. The first visible row is
 * held by the metrics and mirrored by the thumb of the scroll bar, so whatever moves one must move
 * the other.
 */
#include "forms/fields/kinds/list_box/list_box_control.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/list_box/list_box_parts.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

PDDoc documentOf(PageView pageView)
{
    return PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
}

// A null widget and a widget without a field both count as not editable.
bool isEditableCombo(CWidget* widget)
{
    CPDField* field = widget ? widget->getField() : nullptr;
    return field && field->getType() == "ComboBox"_atom && field->getFlags() & flagEdit;
}

// Tells the scripts of an XFA form which key the list is handling.
class XFAKeyHints {
public:
    XFAKeyHints(PDDoc document, std::uint16_t key)
        : document_(document)
    {
        // The range test needs the codes of the four arrow keys to be contiguous, from `leftKey`
        // to `downKey`.
        if (XFAFormOfFields* context = FindXFAFormOfFields(document)) {
            context->setKeyDownFlag(key >= leftKey && key <= downKey);
            context->setCommitKey(key == enterKey || key == returnKey ? XFAFormOfFields::byReturn
                    : key == tabKey                                   ? XFAFormOfFields::byTab
                                    : XFAFormOfFields::notCommitted);
        }
    }
    ~XFAKeyHints()
    {
        // The form is looked up again instead of being kept, as a listener may run between the two
        // calls. Only the key-down flag is taken back; the commit key stays as the constructor set
        // it.
        if (XFAFormOfFields* context = FindXFAFormOfFields(document_))
            context->setKeyDownFlag(false);
    }
    XFAKeyHints(const XFAKeyHints&) = delete;
    XFAKeyHints& operator=(const XFAKeyHints&) = delete;

private:
    PDDoc document_;
};

}

// Making

ListBoxEditControl::Owner ListBoxEditControl::create(
    CWidget& widget, PageView pageView, bool fullWidthFit)
{
    ListBoxSetup setup;
    tryHost([&] { FillListBoxSetup(setup, widget); }); // what was read is shown
    return createFromSetup(std::move(setup), pageView, fullWidthFit);
}

ListBoxEditControl::Owner ListBoxEditControl::createFromSetup(
    ListBoxSetup setup, PageView pageView, bool fullWidthFit)
{
    // The constructor is private, so `std::make_shared` could not reach it. The object must be
    // owned by a shared pointer from the start, since `keyDown()` and others call
    // `shared_from_this()`.
    return Owner{new ListBoxEditControl{std::move(setup), pageView, fullWidthFit}};
}

// Members are initialized in the order of their declaration, so `metrics_` sees the whole setup
// before `texts_` moves the items out of it. From then on the body must use `texts_`, not
// `setup.content.texts`.
ListBoxEditControl::ListBoxEditControl(ListBoxSetup&& setup, PageView pageView, bool fullWidthFit)
    : pageView_(pageView)
    , page_(PeluView.getCurrentPageNum(pageView))
    , document_(GetFontScratchDoc(documentOf(pageView)))
    , xfaDocument_(HasXFAForm(documentOf(pageView)))
    , metrics_(std::make_unique<CListBoxMetrics>(
          setup, pageView, setup.widget && setup.widget->isRightToLeft()))
    , texts_(std::move(setup.content.texts))
    , backgroundColor_(setup.background)
    , multipleSelection_(setup.multipleSelection)
    , commitOnSelectionChange_(setup.commitOnSelectionChange)
    , selectOnHover_(setup.selectOnHover)
    , takesTyping_(isEditableCombo(setup.widget))
{
    // Indices past the last row are dropped, and a list of single selection keeps the first valid
    // one. With ten rows and {70, 2}, the selection is {2}. The focus and the anchor then start at
    // the lowest selected row.
    for (const std::uint32_t index : setup.content.selected)
        if (index < texts_.size() && (multipleSelection_ || selection_.empty()))
            selection_.insert(index);
    if (!selection_.empty())
        current_ = anchor_ = static_cast<std::int32_t>(*selection_.begin());

    // The order matters from here: fitting lays out text through `textWriter_`, so it needs the
    // text services; `rowText_` needs the final font size; and `measure()` needs `rowText_`.
    textWriter_.bindTextServices(document_, xfaDocument_, true);
    if (setup.text.fontSize == 0)
        setup.text.fontSize = fitFontSize(setup, fullWidthFit);
    rowText_ = RowAttrsFromDA(document_, setup.text, setup.locale.handle(), xfaDocument_);
    metrics_->setFont(document_, setup.text.font, setup.text.fontSize);
    metrics_->setItemCount(getRowCount());
    // The first text stands for all rows. Its measured height is used only if it exceeds the line
    // height by more than one unit; an empty list takes the line height.
    const Fixed firstHeight = texts_.empty() ? 0 : measure(texts_.front()).y;
    metrics_->setRowHeight(firstHeight > metrics_->getLineHeight() + fixedOne
            ? firstHeight
            : metrics_->getLineHeight());

    scroll_ = std::make_unique<CListBoxScroll>(*this, PageViewHolder{pageView, page_, document_});
    scroll_->setFillColor(setup.background);
    scroll_->setDarkColor(setup.borderColor);
    // An index that is no row is ignored, not clamped. A valid one is limited so that the last
    // rows fill the area: with ten rows of which four fit, 8 becomes 6.
    if (setup.topIndex < texts_.size()) {
        metrics_->setTopItem(std::min(setup.topIndex, metrics_->getMaxTopItem()));
        scroll_->setThumbItem(static_cast<std::int32_t>(metrics_->getTopItem()));
    }
    // The callback gets a raw `this`, so the destructor must unregister with the very same
    // arguments before the object goes.
    PeluView.registerNotification(
        HostNotification::didChangePageView, extensionID, hostCallback<onPageViewChanged>(), this);
}

ListBoxEditControl::~ListBoxEditControl()
{
    PeluView.unregisterNotification(
        HostNotification::didChangePageView, extensionID, hostCallback<onPageViewChanged>(), this);
}

void ListBoxEditControl::onPageViewChanged(
    PageView pageView, std::int32_t changes, ListBoxEditControl* control)
{
    // The notification comes for other page views too, and for changes other than zoom. After a
    // zoom, the cached rows and the captured picture of what lies below no longer match the scale.
    if (pageView != control->pageView_ || !(changes & pageViewZoomed))
        return;
    control->metrics_->layOutScrollBar();
    control->forgetRows();
    control->captured_ = nullptr;
}

// The largest size at which every text fits.
Fixed ListBoxEditControl::fitFontSize(const ListBoxSetup& setup, bool fullWidthFit)
{
    constexpr Fixed smallest = fixedFromInt(4);
    const FixedRect area = metrics_->getContentRect();
    const Fixed height = heightOf(area);
    const Fixed width = widthOf(area) - (fullWidthFit ? 0 : widthOf(metrics_->getScrollBarRect()));
    // Each text can only lower the size, and the loop stops laying out once it is down to 4. An
    // area lower than 4 gives its own height as the size, without any text being laid out.
    Fixed size = std::min(GetDefaultTextSizeForUILanguage(), height);
    const TextEditAttrs attrs = TextAttrsFromDA(setup.text);
    tryHost([&] {
        for (const CAS::Text& text : texts_)
            if (size > smallest)
                size = std::min(size,
                    textWriter_.layoutText(FormString::fromText(text.handle()), &attrs, width,
                        height, false, smallest, size));
    });
    return size;
}

FixedPoint ListBoxEditControl::measure(const CAS::Text& text)
{
    FixedPoint size;
    textWriter_.measureTextRecord(FormString::fromText(text.handle()), rowText_, size.x, size.y);
    return size;
}

// Selecting

void ListBoxEditControl::setChangeCallback(ChangeListener listener)
{
    listeners_.push_back(std::move(listener));
}

void ListBoxEditControl::notifyListeners(bool byKey)
{
    if (current_ < 0)
        return;
    const auto index = static_cast<std::uint32_t>(current_);
    const FormString text = FormString::fromText(texts_[index].handle());
    // The listeners get copies, and the loop runs over a copy of the list of listeners: one of
    // them may replace the items, change the selection, add a listener or release the control.
    const std::set<std::uint32_t> selection = selection_;
    for (const ChangeListener& listener : std::vector{listeners_})
        listener({selection, index, text, byKey});
}

std::vector<std::uint32_t> ListBoxEditControl::getSelection() const
{
    return {selection_.begin(), selection_.end()};
}

// Leaves `current_` alone; the callers have set it before.
void ListBoxEditControl::selectOnly(std::uint32_t index)
{
    selection_ = {index};
    anchor_ = static_cast<std::int32_t>(index);
}

std::set<std::uint32_t> ListBoxEditControl::rangeTo(std::uint32_t index)
{
    // Without an anchor the range starts and ends at `index`, which becomes the anchor. Otherwise
    // the anchor stays, so that a range can grow and turn round: from anchor 5, going to 2 gives 2
    // to 5, and then going to 7 gives 5 to 7.
    if (anchor_ < 0)
        anchor_ = static_cast<std::int32_t>(index);
    auto [first, last] = std::minmax({static_cast<std::uint32_t>(anchor_), index});
    std::set<std::uint32_t> range;
    while (first <= last)
        range.insert(range.end(), first++);
    return range;
}

// The index must be that of a row; it is not checked here. `extend` is set while a press is being
// dragged. The range key is tested before the toggle key, so it wins when both are down. Even
// choosing the row that is already selected counts as a modification.
void ListBoxEditControl::selectItem(std::uint32_t index, std::int32_t modifiers, bool extend)
{
    current_ = static_cast<std::int32_t>(index);
    modified_ = true;
    if (!multipleSelection_) {
        if (!selection_.contains(index))
            selectOnly(index);
    } else if (modifiers & rangeKey) {
        selection_ = rangeTo(index);
    } else if (modifiers & toggleKey && !extend) {
        // The press decides for the whole drag: `toggleAdded_` remembers whether this row was
        // added or removed, and the rows dragged over get the same.
        anchor_ = current_;
        toggleAdded_ = selection_.insert(index).second;
        if (!toggleAdded_)
            selection_.erase(index);
    } else if (modifiers & toggleKey) {
        // Each step starts again from the selection at the press, so rows that the pointer has
        // left return to what they were. From {1, 3} after adding 3, dragging to 5 gives {1, 3, 4,
        // 5}, and back to 4 gives {1, 3, 4}.
        const std::set<std::uint32_t> range = rangeTo(index);
        selection_ = selectionBefore_;
        if (toggleAdded_)
            selection_.insert(range.begin(), range.end());
        else
            std::erase_if(selection_, [&](std::uint32_t row) { return range.contains(row); });
    } else if (extend) {
        selection_ = rangeTo(index);
    } else {
        selectOnly(index);
    }
    forgetPlaces();
}

void ListBoxEditControl::replaceItems(std::vector<CAS::Text> texts)
{
    // The tooltip belongs to a row of the old texts, so it goes first. This neither redraws nor
    // tells the listeners; the caller redraws.
    hideTooltip();
    texts_ = std::move(texts);
    metrics_->setItemCount(getRowCount());
    metrics_->setTopItem(0);
    scroll_->setThumbItem(0);
    selection_.clear();
    current_ = anchor_ = -1;
    forgetRows();
}

// Scrolling

std::uint32_t ListBoxEditControl::getTopIndex() const
{
    return metrics_->getTopItem();
}

void ListBoxEditControl::setTop(std::int32_t position)
{
    // Clamping in 64 bits lets a negative position and an unsigned limit be compared. Nothing is
    // drawn here, unlike in `scrollTo()`.
    const auto top = static_cast<std::uint32_t>(
        std::clamp<std::int64_t>(position, 0, metrics_->getMaxTopItem()));
    metrics_->setTopItem(top);
    scroll_->setThumbItem(static_cast<std::int32_t>(top));
    forgetPlaces();
}

void ListBoxEditControl::scrollTo(std::int32_t position)
{
    setTop(position);
    redraw();
}

void ListBoxEditControl::scrollToFraction(float fraction)
{
    fraction = std::clamp(fraction, 0.f, 1.f);
    if (fraction == scroll_->getThumbFraction())
        return;
    const std::uint32_t furthest = metrics_->getMaxTopItem();
    // The product is cut down to a whole row: with a furthest top of 6, a fraction of 0.5 gives 3
    // and 0.99 gives 5. The thumb keeps the exact fraction, so it does not jump from row to row
    // under the pointer.
    metrics_->setTopItem(
        std::min(furthest, static_cast<std::uint32_t>(static_cast<float>(furthest) * fraction)));
    scroll_->setThumbFraction(fraction);
    forgetPlaces();
    redraw();
}

void ListBoxEditControl::ensureVisible(std::uint32_t index)
{
    // Scrolls no further than needed. With rows 0 to 3 visible, row 4 gives a top of 0 + 4 - 3 =
    // 1.
    const std::uint32_t top = metrics_->getTopItem(), last = metrics_->getLastVisibleItem();
    if (index < top)
        setTop(static_cast<std::int32_t>(index));
    else if (index > last)
        setTop(static_cast<std::int32_t>(top + index - last));
}

// Keys

void ListBoxEditControl::moveTo(std::uint32_t index, std::int32_t modifiers)
{
    current_ = static_cast<std::int32_t>(index);
    ensureVisible(index);
    // The focus key moves the focus without selecting, so `modified_` stays as it was. It does so
    // only for multiple selection; in a list of single selection the row is selected all the same.
    if (multipleSelection_ && modifiers & focusKey)
        return;
    modified_ = true;
    if (multipleSelection_ && modifiers & rangeKey)
        selection_ = rangeTo(index);
    else
        selectOnly(index);
}

void ListBoxEditControl::typeAhead(std::uint16_t key, std::int32_t modifiers)
{
    // The search is given the highest selected row, not the one with the focus, and -1 when
    // nothing is selected. The inner lambda hands out one code unit per call, then zeros at the
    // end of the text.
    const std::int32_t selected
        = selection_.empty() ? -1 : static_cast<std::int32_t>(*selection_.rbegin());
    const std::int32_t found = typeAhead_.find(
        key, static_cast<std::int32_t>(getRowCount()), selected, [this](std::int32_t index) {
            return [row = texts_[static_cast<std::size_t>(index)].units(),
                       i = std::size_t{}]() mutable { return i < row.size() ? row[i++] : u'\0'; };
        });
    if (found < 0 && key > spaceKey && key != deleteKey)
        PeluView.beep(0);
    // Only the range key is passed on; with the focus key, `moveTo()` would leave the found row
    // unselected.
    if (found >= 0 && found != selected)
        moveTo(static_cast<std::uint32_t>(found), modifiers & rangeKey);
}

void ListBoxEditControl::keyDown(std::uint16_t key, std::int32_t modifiers)
{
    // A listener may drop the last outside reference in `notifyListeners()`; this one keeps the
    // control until the method returns.
    const Owner alive = shared_from_this();
    const XFAKeyHints hints{documentOf(pageView_), key};
    if (key == escapeKey) {
        hideTooltip();
        cancelled_ = true;
        return;
    }
    if (texts_.empty()) {
        if (!takesTyping_ || key == upKey || key == downKey)
            PeluView.beep(0);
        return;
    }

    hideTooltip();
    // Control keys, the arrows among them, end the text typed so far, so the next letter starts a
    // new search.
    if (key < spaceKey)
        typeAhead_.end();
    const std::int32_t last = static_cast<std::int32_t>(getRowCount()) - 1;
    const std::int32_t shown = std::max(current_, 0); // where the frame of the focus is
    // The last row that was seen is still there behind it.
    const std::int32_t page
        = std::max(static_cast<std::int32_t>(metrics_->getVisibleRows()) - 1, 1);
    switch (key) {
    case homeKey:
        moveTo(0, modifiers);
        break;
    case endKey:
        moveTo(last, modifiers);
        break;
    case upKey:
    case leftKey:
        moveTo(std::max(shown - 1, 0), modifiers);
        break;
    case downKey:
    case rightKey:
        // Without a focus, Down goes to row 0; counting from `shown` would skip to row 1.
        moveTo(std::min(current_ < 0 ? 0 : shown + 1, last), modifiers);
        break;
    case pageUpKey:
        moveTo(std::max(shown - page, 0), modifiers);
        break;
    case pageDownKey:
        moveTo(std::min(shown + page, last), modifiers);
        break;
    case spaceKey:
        // While a text is being typed, a space belongs to it. Otherwise it selects the focused
        // row, or toggles it with the focus key, which is how rows reached by `moveTo()` without
        // selecting are added.
        if (multipleSelection_ && !typeAhead_.isTyping()) {
            selectItem(shown, modifiers & focusKey ? toggleKey : 0, false);
            break;
        }
        [[fallthrough]];
    default:
        typeAhead(key, modifiers);
    }
    forgetPlaces();
    redraw();
    notifyListeners(true);
}

// The pointer

bool ListBoxEditControl::contains(std::int32_t x, std::int32_t y) const
{
    const CurrentPage current{pageView_, page_};
    return PointInIntRect(x, y, metrics_->getDeviceRect());
}

std::int32_t ListBoxEditControl::itemAt(std::int32_t x, std::int32_t y) const
{
    const CurrentPage current{pageView_, page_};
    const std::uint32_t index = metrics_->itemAtLocalPoint(metrics_->devicePointToLocal({x, y}));
    // The comparison is signed, so an empty list gives -1 instead of a huge index.
    return std::min(static_cast<std::int32_t>(index), static_cast<std::int32_t>(getRowCount()) - 1);
}

bool ListBoxEditControl::mouseDown(std::int32_t x, std::int32_t y)
{
    const Owner alive = shared_from_this();
    if (const CurrentPage current{pageView_, page_}; scroll_->click({x, y}))
        return false;
    if (texts_.empty())
        return true;
    // Read once, so letting go of a modifier key during the drag does not change what the drag
    // does.
    const std::int32_t modifiers = PeluView.getModifierKeys();
    const auto select = [&](std::int32_t index, bool extend) {
        selectItem(index, modifiers, extend);
        ensureVisible(index);
        redraw();
    };
    const std::int32_t first = itemAt(x, y);
    select(first, false);
    // Taken after the press has had its effect, as the base for each step of a toggling drag.
    selectionBefore_ = selection_;
    while (PeluView.isMouseButtonDown()) {
        const DevicePoint pointer = PeluView.getMousePosition(pageView_);
        // Worked out anew on each turn, because `ensureVisible()` may have moved the rows under a
        // pointer that stands still.
        const std::int32_t index = itemAt(pointer.x, pointer.y);
        if (index != current_ && !(modifiers & focusKey && index == first))
            select(index, true);
    }
    selectionBefore_.clear();
    // Listeners hear of a drag once, after the release, with the row it ended on.
    notifyListeners(false);
    return true;
}

void ListBoxEditControl::adjustCursor(std::int32_t x, std::int32_t y)
{
    const Owner alive = shared_from_this();
    const CurrentPage current{pageView_, page_};
    if (scroll_->adjustCursor({x, y}) || !contains(x, y) || texts_.empty())
        return hideTooltip();
    // Without this, a repeated call for a resting pointer would take the selection back from the
    // keys when hovering selects.
    if (lastPointer_ == DevicePoint{x, y})
        return;
    lastPointer_ = {x, y};
    const std::int32_t row = itemAt(x, y);
    if (selectOnHover_ && row != current_) {
        selectItem(row, 0, false);
        redraw();
    }
    if (row != tooltipRow_)
        showTooltipFor(row);
}

// A text that is too long for its row
void ListBoxEditControl::showTooltipFor(std::int32_t row)
{
    hideTooltip();
    const CAS::Text& text = texts_[row];
    if (measure(text).x > widthOf(getTextArea()))
        PeluViewUserInterface.showTooltip(pageView_, text.handle(), 0);
    // Noted even if the text fits and no tooltip was shown, so that the text is not measured again
    // at each move within the row.
    tooltipRow_ = row;
}

void ListBoxEditControl::hideTooltip()
{
    if (std::exchange(tooltipRow_, -1) >= 0)
        PeluViewUserInterface.hideTooltip(pageView_, 0, true);
}

void ListBoxEditControl::setPageNumber(std::int32_t page)
{
    page_ = page;
    scroll_->setPageNumber(page);
}

void ListBoxEditControl::setActive(bool active)
{
    scroll_->setRegistered(active);
}
