/*
 * Connects the editing of fields with the page view of the host: redrawing, scrolling, visible
 * area, colours, tool tips and focus reports. Areas come in as measurements on a form page and are
 * converted to device rectangles; the visible area goes the other way. Most of this first asks for
 * the page view and does nothing, or falls back to a plain answer, when there is none. Scrolling
 * sets a shared flag for as long as it lasts, so that other code of the manager can tell it from
 * scrolling by the user.
 */
#include "forms/document/xfa_form/editors/client_manager.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/graphics/colour.h"
#include "forms/engine/widgets/list_widget.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/textedit/text/link_style.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

xqGfxColour toEngineColour(const HostColor& colour)
{
    xqGfxColour result(0, 0, 0, 255);
    result.setRed(PeluSupport.fixedToFloat(colour.components[0]));
    result.setGreen(PeluSupport.fixedToFloat(colour.components[1]));
    result.setBlue(PeluSupport.fixedToFloat(colour.components[2]));
    return result;
}

// Brings a rectangle of a page into view: in the middle, or near the corner when it is large.
void scrollToRect(PageView pageView, std::int32_t page, const std::function<DeviceRect()>& find)
{
    // The rectangle is asked for after the page has been changed, because device coordinates
    // depend on what the view shows.
    if (page < PeluView.getFirstShownPage(pageView) || page > PeluView.getLastShownPage(pageView))
        PeluView.goToPage(pageView, page);
    const DeviceRect rect = find();
    const DeviceRect visible = PeluView.getAperture(pageView);
    DeviceRect common;
    const bool overlaps = IntersectIntRects(rect, visible, &common);
    if (common == rect)
        return;
    // A rectangle of 100 starting at 500, in a room of 300, gives 400, which leaves 100 free on
    // both sides. One that is as large as the room or larger begins 10 pixels after the edge.
    const auto place = [](std::int32_t start, std::int32_t size, std::int32_t room) {
        constexpr std::int32_t margin = 10;
        return size < room ? start - (room - size) / 2 : start - margin;
    };
    PeluView.scrollTo(pageView,
        place(rect.left, rect.right - rect.left, visible.right - visible.left),
        overlaps ? visible.top
                 : place(rect.top, rect.bottom - rect.top, visible.bottom - visible.top));
}

}

bool XFAClientManager::isEventInFocusView() const
{
    return display_.getEventPageView() == display_.getPageView();
}

bool XFAClientManager::canFillIn() const
{
    const PDDoc document = display_.getForm().getDocument();
    return document && CanFillInForm(document, PeluView.findViewDoc(document));
}

bool XFAClientManager::isActionCancelled(xqAtom action) const
{
    return display_.getForm().events().isActionCancelled(action);
}

// The form may have fewer pages by now than when somebody began to edit a field.
PageView XFAClientManager::getPageViewFor(std::size_t page) const
{
    // The index is one of the form's own pages and is turned into a page of the document before it
    // is compared with the page count.
    const PDDoc document = display_.getForm().getDocument();
    return document && display_.getDocumentPage(page) < PDModel.getPageCount(document)
        ? display_.getPageView()
        : nullptr;
}

void XFAClientManager::invalidateArea(const xqMeasureRect& onFocusPage, const xqWidget* widget)
{
    // The widget goes along so that a focus frame drawn outside it is redrawn as well.
    redraw(onFocusPage, getFocusPageIndex(), widget);
}

void XFAClientManager::invalidateNode(const XFALayoutNode& node)
{
    if (const auto page = GetLayoutNodePageIndex(getLayout(), node))
        redraw(OffsetRect(node->getNominalExtent(), node->getAbsolutePosition()), *page, nullptr);
}

void XFAClientManager::redraw(const xqMeasureRect& rect, std::size_t page, const xqWidget* widget)
{
    const PageView pageView = getPageViewFor(page);
    if (!pageView)
        return;
    // Set up before the conversion, for the page that the rectangle belongs to.
    const CurrentPage current(pageView, display_.getDocumentPage(page));
    DeviceRect area = display_.xfaRectToDevice(pageView, rect);
    constexpr int frameWidth = 1;
    // A negative inset lies outside the widget and widens the area. A check box with -2 is redrawn
    // 3 pixels further out on each side, 2 for the frame and 1 for its width; a button with 2 just
    // gets the 1.
    const int outside = widget ? -GetFocusFrameInset(*widget).value_or(0) : 0;
    area = InsetIntRect(
        area, -std::max(outside, 0) - frameWidth, -std::max(outside, 0) - frameWidth);
    PeluView.invalidateRect(pageView, &area);
}

// Positive values lie inside the widget and negative ones outside. Nothing is returned for a
// widget without a focus frame, which is not the same as 0, a frame right on the edge.
std::optional<std::int32_t> GetFocusFrameInset(const xqWidget& widget)
{
    switch (widget.getType()) {
    case xqWidget::Type::list: {
        const auto& list = static_cast<const xqListWidget&>(widget);
        if (!list.isMultiple)
            return -2;
        // In a list with multiple choice the frame depends on an entry having the focus.
        return list.getFocus() != xqListWidget::noEntry ? std::optional(0) : std::nullopt;
    }
    case xqWidget::Type::button:
        return 2;
    case xqWidget::Type::radio:
    case xqWidget::Type::check:
        return -2;
    case xqWidget::Type::image:
    case xqWidget::Type::link:
        return 0;
    default:
        return std::nullopt;
    }
}

void XFAClientManager::onPageChange(std::int32_t page)
{
    display_.onPageChanged(page);
}

bool XFAClientManager::scrollIntoView(const XFALayoutNode& node)
{
    const PageView pageView = display_.getPageView();
    const std::optional<std::size_t> page = GetLayoutNodePageIndex(getLayout(), node);
    if (!pageView || !page)
        return false;
    const AtEnd end([this] { isScrolling_ = false; });
    isScrolling_ = true;
    // The rectangle is passed as a function, since scrollToRect may change the page before it
    // needs it.
    scrollToRect(pageView, display_.getDocumentPage(*page),
        [&] { return display_.getNodeDeviceRect(*node, true); });
    return true;
}

// In the measurements of the focus page. Without a view the whole page counts as visible, so that
// callers still have an area to lay things out in.
xqMeasureRect XFAClientManager::getVisibleArea() const
{
    const std::size_t page = getFocusPageIndex();
    const xqMeasureRect whole(
        {}, {}, getLayout().getPageWidth(page), getLayout().getPageHeight(page));
    const PageView pageView = getPageViewFor(page);
    if (!pageView)
        return whole;
    const CurrentPage current(pageView, display_.getDocumentPage(page));
    return IntersectRects(
        whole, display_.deviceRectToXFA(pageView, PeluView.getAperture(pageView)));
}

void XFAClientManager::scrollToArea(const xqMeasureRect& onFocusPage)
{
    const PageView pageView = getPageViewFor(getFocusPageIndex());
    if (!pageView)
        return;
    const CurrentPage current(pageView, display_.getDocumentPage(getFocusPageIndex()));
    const DeviceRect area = display_.xfaRectToDevice(pageView, onFocusPage);
    const DeviceRect visible = PeluView.getAperture(pageView);
    // Gives the smallest move that brings one direction into view, with 2 pixels to spare. With
    // 100 to 400 visible, an area from 380 to 420 gives 22, and one from 90 to 150 gives -12. An
    // area that sticks out on both sides is aligned at its start.
    const auto shift
        = [](std::int32_t from, std::int32_t to, std::int32_t first, std::int32_t last) {
              constexpr std::int32_t margin = 2;
              return from < first ? from - margin - first : to > last ? to + margin - last : 0;
          };
    const std::int32_t across = shift(area.left, area.right, visible.left, visible.right);
    const std::int32_t down = shift(area.top, area.bottom, visible.top, visible.bottom);
    if (across == 0 && down == 0)
        return;
    // Puts the earlier value back, so a scroll within another one does not clear the flag too
    // early.
    const AtEnd end([this, was = isScrolling_] { isScrolling_ = was; });
    isScrolling_ = true;
    PeluView.scrollTo(pageView, visible.left + across, visible.top + down);
}

xqAngle XFAClientManager::getPageRotation() const
{
    const PageView pageView = display_.getPageView();
    const PDPage page = pageView ? PeluView.getPageViewPage(pageView) : nullptr;
    const std::int32_t clockwise = page ? PDModel.getPageRotate(page) : 0;
    // The host counts clockwise and the angle here runs the other way, so 90 becomes 270. Anything
    // but 90, 180 or 270 counts as not turned.
    return clockwise % 90 == 0 && clockwise > 0 && clockwise < 360 ? xqAngle(360 - clockwise)
                                                                   : xqAngle();
}

void XFAClientManager::getHighlightColours(xqGfxColour& text, xqGfxColour& background) const
{
    constexpr std::int32_t selectedText = 11, selection = 0;
    text = toEngineColour(PeluViewUserInterface.getUIColor(selectedText));
    background = toEngineColour(PeluViewUserInterface.getUIColor(selection));
}

void XFAClientManager::setToolTip(const xqString& text, const void* source)
{
    // The same text from the same source is not shown again; the comparison ignores case.
    if (toolTip_.compareNoCase(text) == 0 && toolTipSource_ == source)
        return;
    toolTip_ = text;
    toolTipSource_ = source;
    showToolTip(text);
}

void XFAClientManager::clearToolTip()
{
    if (toolTip_.isEmpty() && !toolTipSource_)
        return;
    toolTip_ = {};
    toolTipSource_ = nullptr;
    hideToolTip();
    // With the explicit tip gone, the one of the node under the pointer comes back, provided that
    // node is still part of the layout.
    if (IsLayoutNodeLive(hover_.node))
        showHoverToolTip();
}

void XFAClientManager::showToolTip(const xqString& text)
{
    const PageView pageView = display_.getPageView();
    if (!pageView)
        return;
    xqString lines = text;
    // Unicode line and paragraph separators become the line breaks that the tip is given.
    lines.replaceAll("\u2028", "\r\n").replaceAll("\u2029", "\r\n");
    tryHost([&] {
        PeluViewUserInterface.showTooltip(pageView, NewASTextFromXQString(lines).handle(), 0);
    });
}

void XFAClientManager::hideToolTip()
{
    if (const PageView pageView = display_.getPageView())
        tryHost([&] { PeluViewUserInterface.hideTooltip(pageView, 0, true); });
}

void XFAClientManager::openLink(const xqString& url)
{
    OpenTextLink(display_.getForm().getDocument(), url);
}

void XFAClientManager::reportFocus() const
{
    const auto object = reinterpret_cast<AccessibleObject>(getFocusWidgetHandle());
    if (!object || !activeEditor_)
        return;
    // A text box reports itself to the reader; for other widgets a general focus event is raised.
    if (piTextWidget* const text = FindTextBox(activeEditor_->getWidget()))
        text->tellReader(object);
    else
        Access.raiseAccessibilityEvent(AccessibilityEvent::focus, object);
}

// The accessible object as a number. It is 0 without a tagger or a focused node, and reportFocus
// then stays silent.
std::uint64_t XFAClientManager::getFocusWidgetHandle() const
{
    const piXFAAccessibilityTagger* const tagger = display_.getAccessibilityTagger();
    const XFALayoutNode& node = getFocusLayoutNode();
    return tagger && node ? reinterpret_cast<std::uint64_t>(tagger->findObjectForNode(node.get()))
                          : 0;
}
