/*
 * Lets a C++ object draw and size a host view. The host gets one table of functions shared by
 * these views, with the object as data, and each function calls the matching virtual method. The
 * text view measures its text as a single line, derives the wrapped height from that and narrows
 * maximumWidth to the text. Both results are kept in the object, so setting a text and answering a
 * size query update the same state.
 */
#include "forms/host/dialogkit/views/custom_draw_view.h"

#include <algorithm>

namespace {

template <auto operation> struct Route;

// Takes the member pointer's type apart, so that call gets the same parameters with the object
// pointer added at the end. A null object answers with an empty result: false, 0 or nothing.
template <class Result, class... Values, Result (CAVCustomDrawView::*operation)(Values...)>
struct Route<operation> {
    static Result call(Values... values, void* view)
    {
        return view ? (static_cast<CAVCustomDrawView*>(view)->*operation)(values...) : Result();
    }
};

template <auto operation> auto routeTo()
{
    return hostCallback<Route<operation>::call>();
}

const CustomDrawProcs& routes()
{
    using View = CAVCustomDrawView;
    // The entries are matched by position, so their order must be that of the fields in
    // CustomDrawProcs. The table is static because its address is handed to the host.
    static const CustomDrawProcs procs{routeTo<&View::draw>(), routeTo<&View::getPreferredSize>(),
        routeTo<&View::getWidthForHeight>(), routeTo<&View::getHeightForWidth>(),
        routeTo<&View::onMouseDown>(), routeTo<&View::onContextClick>(),
        routeTo<&View::onPointerEnter>(), routeTo<&View::onFocusIn>(), routeTo<&View::onFocusOut>(),
        routeTo<&View::onKeyDown>(), routeTo<&View::onPointerLeave>()};
    return procs;
}

}

CAVCustomDrawView::CAVCustomDrawView(HostView parent, ItemId id)
{
    setView(customDrawProcs().create(parent, id, &routes(), this));
}

CFixedWidthStaticTextView::CFixedWidthStaticTextView(HostView parent)
    : CAVCustomDrawView(parent, 0)
    , font_(PeluViewUserInterface.getUIFont(-11, 0))
{
}

std::unique_ptr<CFixedWidthStaticTextView> CFixedWidthStaticTextView::create(HostView parent,
    std::int32_t maximumWidth, std::int32_t height, ClickProc clickProc, void* clientData)
{
    // The constructor is private, which rules out std::make_unique.
    std::unique_ptr<CFixedWidthStaticTextView> view{new CFixedWidthStaticTextView(parent)};
    view->maximumWidth = maximumWidth;
    view->height_ = height;
    view->clickProc_ = clickProc;
    view->clientData_ = clientData;
    return view;
}

void CFixedWidthStaticTextView::setText(HostText text)
{
    text_ = CAS::Text::fromTextHandle(text);
    if (maximumWidth <= 0)
        return;
    // Called only for its effect on maximumWidth and height_, hence the null results.
    getPreferredSize(nullptr, nullptr);
    invalidate();
}

DevicePoint CFixedWidthStaticTextView::measureLine() const
{
    DevicePoint line;
    if (!text_.isEmpty())
        PeluViewUserInterface.measureText(
            PeluViewUserInterface.getMeasureContext(), text_.handle(), font_, &line.x, &line.y);
    return line;
}

void CFixedWidthStaticTextView::fitWidth(DevicePoint line)
{
    if (line.x != 0)
        maximumWidth = std::min(maximumWidth, line.x);
}

// A text wider than maximumWidth is counted in lines of nine tenths of that width, rounded up.
// With a maximum of 200 and a line of 500 by 14, wrapWidth is 180, (500 + 179) / 180 gives 3
// lines, and the height is 42. A measure of 0 leaves the earlier height.
void CFixedWidthStaticTextView::fitHeight(DevicePoint line)
{
    if (line.x == 0 || line.y == 0)
        return;
    // Words don't fill a line to its end.
    const std::int32_t wrapWidth = std::max(1, static_cast<std::int32_t>(maximumWidth * 0.9));
    height_ = line.x > maximumWidth ? (line.x + wrapWidth - 1) / wrapWidth * line.y : line.y;
}

void CFixedWidthStaticTextView::getPreferredSize(std::int32_t* width, std::int32_t* height)
{
    const DevicePoint line = measureLine();
    fitHeight(line);
    fitWidth(line);
    if (width)
        *width = maximumWidth;
    if (height)
        *height = height_;
}

std::int32_t CFixedWidthStaticTextView::getWidthForHeight(std::int32_t)
{
    fitWidth(measureLine());
    return maximumWidth;
}

// The offered width is ignored: the text wraps to maximumWidth.
std::int32_t CFixedWidthStaticTextView::getHeightForWidth(std::int32_t)
{
    fitHeight(measureLine());
    return height_;
}

bool CFixedWidthStaticTextView::draw(DrawContext context, const DeviceRect& rect)
{
    if (!context || rect.right <= rect.left || rect.bottom <= rect.top)
        return true;
    // The background goes first, or it would cover the text.
    if (drawBackground) {
        PeluViewUserInterface.setDrawColor(context, backgroundColor);
        PeluViewUserInterface.fillRect(context, rect);
    }
    if (isVisible() && !text_.isEmpty()) {
        PeluViewUserInterface.setDrawColor(context, textColor);
        PeluViewUserInterface.drawTextInRect(context, text_.handle(), font_, rect);
    }
    return true;
}

bool CFixedWidthStaticTextView::onMouseDown(
    std::int32_t x, std::int32_t y, std::int32_t, std::int32_t clickCount)
{
    return clickProc_ && clickProc_(*this, x, y, clickCount, clientData_);
}
