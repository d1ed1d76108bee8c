/*
 * Connects a control that is drawn on a page view with the host's mouse callbacks, and draws it
 * from kept pictures. While registered, the control is the data of three callbacks, which pass
 * events of its own page view on to its virtual methods. Each part keeps a port with its picture.
 * A translucent control also keeps a composite of background and parts, which is blended as a
 * whole. These ports stay as they are until releaseCaches drops them, so whoever changes what they
 * show has to call it.
 */
#include "forms/fields/textedit/scrollbar/control.h"

#include "forms/engine/base/at_end.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/page_drawing.h"

#include <utility>

namespace {

constexpr auto& host = PeluViewUserInterface;

// A control answers for its own page view, with its page current.
template <class Handle> bool offer(void* data, PageView pageView, Handle handle)
{
    auto& control = *static_cast<CPDTEControl*>(data);
    // Refused before the page is touched, so an event for another view has no effect here.
    if (pageView != control.getHolder().pageView)
        return false;
    // Lives until the handler has returned, so the whole handler runs with this page.
    const CurrentPage current{pageView, control.getHolder().page};
    return handle(control);
}

bool clickProc(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t,
    std::int16_t clickCount, void* data)
{
    return offer(data, pageView, [&](CPDTEControl& control) {
        // Only a count of exactly 2 is a double click; a third click in a row is an ordinary press
        // again.
        return control.click(
            {x, y}, clickCount == 2 ? ScrollFlags::doubleClick : ScrollFlags::pressed);
    });
}

bool contextClickProc(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* data)
{
    return offer(data, pageView, [&](CPDTEControl& control) {
        return control.contextClick({x, y});
    });
}

bool cursorProc(PageView pageView, std::int32_t x, std::int32_t y, void* data)
{
    return offer(data, pageView, [&](CPDTEControl& control) {
        return control.adjustCursor({x, y});
    });
}

}

// The port is a member that exists before anything is drawn. If drawing throws, the context is
// released first and then the port disposed of. Normally the release comes after the flush.
OffscreenPort::OffscreenPort(
    PageView pageView, const DeviceRect& bounds, const std::function<void(DrawContext)>& draw)
    : port_(host.getDrawingPort(pageView, bounds), {pageView})
{
    const DrawContext context = host.acquireDrawContext(port_.get());
    const AtEnd release([context] { host.releaseDrawContext(context); });
    draw(context);
    host.flushDrawContext(context);
}

OffscreenPort OffscreenPort::of(CosObj form, PageView pageView, const DeviceRect& bounds)
{
    const AtEnd destroy([form] {
        if (!IsNull(form))
            Cos.destroyObject(form);
    });
    // The constructor draws at once, so the lambda's references are used up before this returns,
    // and the form is destroyed only after it has been drawn.
    return {pageView, bounds,
        [&](DrawContext context) { host.drawFormXObject(context, form, bounds, 0, 0); }};
}

// The page view travels with the port when it is moved. An empty OffscreenPort never gets here, as
// unique_ptr doesn't call its deleter for null.
void OffscreenPort::Dispose::operator()(HostImage port) const
{
    host.disposePort(pageView, port);
}

// Needs a port to copy from, so callers make the picture first. The source is always the whole
// port, whatever the target rectangle.
void OffscreenPort::copyTo(DrawContext context, const DeviceRect& rect, Fixed opacity) const
{
    const DeviceRect bounds = host.getPortBounds(port_.get());
    if (opacity < fixedOne)
        host.copyPortWithOpacity(context, port_.get(), opacity, bounds, rect);
    else
        host.copyPort(context, port_.get(), bounds, rect);
}

const OffscreenPort& CPDTESubControl::getPicture()
{
    // Made at the first drawing and then only copied, until releasePicture empties it.
    if (!picture_)
        picture_ = makePicture();
    return picture_;
}

CPDTEControl::CPDTEControl(const PageViewHolder& holder, CPDTEMetrics& metrics)
    : metrics_(metrics)
    , holder_(holder)
{
}

CPDTEControl::~CPDTEControl()
{
    // First, so that the host holds no pointer to a control that is going away. The bounds below
    // still come from the metrics, which therefore have to exist at this point.
    setRegistered(false);
    const CurrentPage current{holder_.pageView, holder_.page};
    const DeviceRect bounds = getBounds();
    PeluView.invalidateRect(holder_.pageView, &bounds);
}

void CPDTEControl::setRegistered(bool on)
{
    // Repeating the present state does nothing, so a control is never registered twice and
    // unregisters only what it has registered.
    if (std::exchange(isRegistered_, on) == on)
        return;
    if (on) {
        PeluView.registerClickProc(hostCallback<clickProc>(), this);
        PeluView.registerPageViewContextClick(hostCallback<contextClickProc>(), this);
        PeluView.registerCursorProc(hostCallback<cursorProc>(), this);
    } else {
        PeluView.unregisterClickProc(hostCallback<clickProc>(), this);
        PeluView.unregisterPageViewContextClick(hostCallback<contextClickProc>(), this);
        PeluView.unregisterCursorProc(hostCallback<cursorProc>(), this);
    }
}

DeviceRect CPDTEControl::getBounds() const
{
    return metrics_.getSubRectDevice(CPDTEMetrics::scrollBar);
}

void CPDTEControl::setBackgroundPicture(HostImage picture)
{
    backgroundPicture_ = picture;
    // Only the composite contains the background; the pictures of the parts remain valid.
    releaseCaches(false);
}

void CPDTEControl::setFillColor(const ColorSpec& color)
{
    if (!color.isSpace(ColorSpec::transparent))
        fill_ = color;
}

void CPDTEControl::releaseCaches(bool all)
{
    composite_ = {};
    if (all)
        for (const auto& part : subControls_)
            part->releasePicture();
}

void CPDTEControl::draw(DrawContext context)
{
    if (!isVisible())
        return;
    // At full opacity nothing shows through, so the parts are copied directly, without background
    // or composite.
    if (opacity_ >= maxOpacity)
        return drawSubControls(context);
    // Blending the finished composite, and not each part, keeps overlapping parts from showing
    // through one another. The opacity is applied when copying, so a change of it needs no new
    // composite.
    if (!composite_)
        composite_ = {holder_.pageView, getBounds(), [this](DrawContext inner) {
                          drawBackground(inner);
                          drawSubControls(inner);
                      }};
    composite_.copyTo(context, getBounds(), opacity_);
}

void CPDTEControl::drawBackground(DrawContext context) const
{
    const DeviceRect bounds = getBounds();
    if (backgroundPicture_)
        host.copyPort(context, backgroundPicture_, bounds, bounds);
    // After the picture, so that with both set the fill lies over it.
    if (fill_) {
        host.setDrawColors(context, ToHostColor(*fill_), ToHostColor(*fill_));
        host.fillRect(context, bounds);
    }
}

void CPDTEControl::drawSubControls(DrawContext context)
{
    // The topmost part is first in the list, so going backwards paints it last, over the others.
    for (auto part = subControls_.rbegin(); part != subControls_.rend(); ++part)
        if ((*part)->isVisible())
            (*part)->getPicture().copyTo(context, (*part)->getBounds());
}
