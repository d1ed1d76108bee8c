/*
 * Keeps a list's scroll bar equally wide on the screen at any zoom, and has a combo box remember
 * its picked entry by its number in the full list.
 */
#include "forms/document/xfa_form/editors/choice_widgets.h"

#include "forms/document/xfa_form/display/xfa_display.h"

void piListWidget::createScrollBar()
{
    if (!getScrollBar())
        setScrollBar(std::make_unique<xqScrollWidget>(), {});
    placeScrollBar();
}

void piListWidget::placeScrollBar()
{
    constexpr std::int32_t pixels = 15;
    xqScrollWidget* const bar = getScrollBar();
    const PageView pageView = display_.getPageView();
    if (!bar || !pageView)
        return;
    // Fifteen pixels become a length on the page that shrinks as the zoom grows. If they make 10
    // in a list 200 wide, the bar starts at 190; at twice the zoom, at 195.
    const xqMeasureRect square = display_.deviceRectToXFA(pageView, {0, 0, pixels, pixels});
    bar->setSize(square.getWidth(), getExtent().getHeight());
    const xqMeasurement left
        = isScrollBarAtLeft() ? xqMeasurement() : getExtent().getWidth() - square.getWidth();
    setChildOrigin(*bar, {left, {}});
}

void piComboWidget::setButtonWidth(const xqMeasurement& width, bool isAtLeft)
{
    const xqMeasureRect& extent = getExtent();
    // Zero width stands for a list that can't be changed: no button, no keys.
    takesNoKeys_ = width == xqMeasurement();
    buttonRect = {};
    if (!takesNoKeys_)
        buttonRect = isAtLeft ? xqMeasureRect({}, {}, width, extent.y1())
                              : xqMeasureRect(extent.x1() - width, {}, extent.x1(), extent.y1());
}

void piComboWidget::onChildSelectionChanged(xqWidget& child)
{
    if (const auto* const list = dynamic_cast<const xqListWidget*>(&child)) {
        const std::int32_t row = list->getFocus();
        // Rows count only what is shown. If entries 2, 5 and 7 are, row 1 means entry 5. Without a
        // mapping, or with no row, the number is kept as it is.
        pickedEntry = shownEntries && row != xqListWidget::noEntry
            ? (*shownEntries)[static_cast<std::size_t>(row)]
            : row;
    }
    xqComboWidget::onChildSelectionChanged(child);
}
