/*
 * Converts points and rectangles between the form's lengths, the page's own space and the device
 * space of a page view, and page numbers between form and document. XFAPageSpace does the step
 * between form and page, and PeluView the one between page and device; a rectangle of a node takes
 * both in turn. When the view has no page, the results are empty.
 */
#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <utility>

// The form's lengths start at the top left corner of the page, whatever part of it is shown, and
// count points; those of the page start at the bottom, in units of its own.

namespace {

DeviceRect toDevice(PageView pageView, const xqMeasureRect& rect)
{
    const PDPage page = PeluView.getPageViewPage(pageView);
    if (!page)
        return {};
    const XFAPageSpace space(page);
    // Two corners are enough, as toPage only shifts, scales and flips. The flip makes the y of the
    // top corner the larger one, which is the order that the rectangle below wants.
    const FixedPoint corner = space.toPage(rect.getTopLeft());
    const FixedPoint opposite = space.toPage(rect.getBottomRight());
    return PeluView.pageRectToDevice(pageView, {corner.x, corner.y, opposite.x, opposite.y});
}

}

XFAPageSpace::XFAPageSpace(PDPage page)
    : unit(PDModel.getPageUserUnit(page))
{
    // The origin is the corner of the media box, so a crop box does not move the form on its page.
    const FixedRect box = PDModel.getMediaBox(page);
    left = PeluSupport.fixedToFloat(box.left);
    top = PeluSupport.fixedToFloat(box.top);
}

FixedPoint XFAPageSpace::toPage(const xqMeasurePoint& point) const
{
    // With left 0, top 792 and a unit of 2, the form's point (100pt, 200pt) becomes (50, 692);
    // fromPage takes it back by (792 - 692) * 2 = 200.
    return {PeluSupport.floatToFixed(left + point.x.toUnits(MeasureUnit::point) / unit),
        PeluSupport.floatToFixed(top - point.y.toUnits(MeasureUnit::point) / unit)};
}

xqMeasurePoint XFAPageSpace::fromPage(const FixedPoint& point) const
{
    return {
        xqMeasurement::of((PeluSupport.fixedToFloat(point.x) - left) * unit, MeasureUnit::point),
        xqMeasurement::of((top - PeluSupport.fixedToFloat(point.y)) * unit, MeasureUnit::point)};
}

TOQMatrix XFAPageSpace::toPort(const TOQMatrix& ofPage) const
{
    const auto& [a, b, c, d, tx, ty] = ofPage;
    const auto scale = static_cast<float>(1 / unit);
    const auto x = static_cast<float>(left), y = static_cast<float>(top);
    // This is the step from form to page followed by ofPage, in one matrix. Since y is flipped, c
    // and d change their sign, and the corner of the page goes into the offset. With the identity,
    // left 0, top 792 and a unit of 1 it gives {1, 0, 0, -1, 0, 792}, which takes (100, 200) to
    // (100, 592).
    return {a * scale, b * scale, -c * scale, -d * scale, x * a + y * c + tx, x * b + y * d + ty};
}

std::int32_t piXFADisplay::getDocumentPage(std::size_t formPage) const
{
    return static_cast<std::int32_t>(formPage) + CountPagesBeforeForm(form_.getDocument());
}

std::size_t piXFADisplay::getFormPage(std::int32_t documentPage) const
{
    const std::int32_t page = documentPage - CountPagesBeforeForm(form_.getDocument());
    // A page ahead of the form has no index in it, and a negative one would wrap around in the
    // cast. With two pages before the form, page 1 gives maxXFALayoutPages and page 2 gives 0.
    return page < 0 ? maxXFALayoutPages : static_cast<std::size_t>(page);
}

xqMeasurePoint piXFADisplay::devicePointToXFA(PageView pageView, DevicePoint point) const
{
    const PDPage page = PeluView.getPageViewPage(pageView);
    return page ? XFAPageSpace(page).fromPage(PeluView.devicePointToPage(pageView, point))
                : xqMeasurePoint();
}

DevicePoint piXFADisplay::xfaPointToDevice(PageView pageView, const xqMeasurePoint& point) const
{
    const PDPage page = PeluView.getPageViewPage(pageView);
    return page ? PeluView.pagePointToDevice(pageView, XFAPageSpace(page).toPage(point))
                : DevicePoint();
}

DeviceRect piXFADisplay::xfaRectToDevice(PageView pageView, const xqMeasureRect& rect) const
{
    return toDevice(pageView, rect);
}

xqMeasureRect piXFADisplay::deviceRectToXFA(PageView pageView, const DeviceRect& rect) const
{
    const PDPage page = PeluView.getPageViewPage(pageView);
    return page ? XFAPageSpace(page).fromPage(PeluView.deviceRectToPage(pageView, rect))
                : xqMeasureRect();
}

xqMeasureRect XFAPageSpace::fromPage(const FixedRect& rect) const
{
    return {
        fromPage(FixedPoint{rect.left, rect.top}), fromPage(FixedPoint{rect.right, rect.bottom})};
}

DeviceRect piXFADisplay::getNodeDeviceRect(XFALayoutNodeImpl& node, bool isWidget) const
{
    return GetXFANodeDeviceRect(getPageView(), form_.getDocument(), *layout_, node, isWidget);
}

DeviceRect GetXFANodeDeviceRect(PageView pageView, PDDoc document, XFAFormLayout& layout,
    XFALayoutNodeImpl& node, bool isWidget)
{
    const std::optional<std::size_t> page = GetLayoutNodePageIndex(layout, &node);
    if (!pageView || !page)
        return {};
    const std::int32_t number = static_cast<std::int32_t>(*page) + CountPagesBeforeForm(document);
    // The document gets a new page only after that was laid out.
    if (number >= PDModel.getPageCount(document))
        return {};
    // toDevice asks the view for its page, which need not be that of the node. So current has to
    // stay in scope until the conversion is done.
    const CurrentPage current(pageView, number);
    return toDevice(pageView,
        OffsetRect(isWidget ? node.getWidgetExtent() : node.getNominalExtent(),
            node.getAbsolutePosition()));
}

std::optional<DeviceRect> piXFADisplay::getWidgetDeviceRect(XFALayoutNodeImpl& node)
{
    const DeviceRect rect = getNodeDeviceRect(node, true);
    // getNodeDeviceRect answers with a default rectangle when the node has no page or there is no
    // view; callers of this method get nullopt for it.
    return rect == DeviceRect() ? std::nullopt : std::optional(rect);
}
