/*
 * Gives plug-ins contexts to draw in, for a page view, a port or an offscreen. A context draws on
 * its own surface if it has one and otherwise on that of its page view; surfaceOf and clipOf
 * settle this anew at each call, and draw passes the call on with both. Opened contexts live in
 * one list until they are released, ports belong to their page view, and offscreens to whoever
 * created them. addDrawingEntries puts the functions into the table that plug-ins call.
 */
#include "pellumo/core/errors.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/graphics/pdf_content.h"
#include "pellumo/graphics/port/port.h"
#include "pellumo/graphics/rects.h"
#include "pellumo/graphics/ui_font.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/image.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/hooks.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <memory>
#include <vector>

// What plug-ins draw with beside the page view's own calls.

struct DrawContextRecord {
    // Counts for drawing only while surface is null. A context from beginPageViewDrawing has both
    // and draws on its surface.
    PageView pageView = nullptr;
    std::shared_ptr<pellumo::graphics::Surface> surface; // null: that of the page view
    HostColor color;
    std::int32_t lineStyle = 0;
    std::vector<DeviceRect> clips; // each inside the one before
    pellumo::fonts::Counted<pellumo::graphics::PortRecord> port; // null until it is asked for
};

// Drawn at the first copy and then reused. Setting another routine drops the surface, so the next
// copy draws anew.
struct OffscreenRecord {
    DeviceRect bounds;
    OffscreenDrawProc proc = nullptr;
    void* clientData = nullptr;
    std::shared_ptr<pellumo::graphics::Surface> surface; // null until it is first copied
};

namespace pellumo::view {
namespace {

using graphics::DrawCall;
using graphics::DrawKind;
using graphics::Surface;

// The one line style that changes anything, and only for frameRect.
constexpr std::int32_t dottedLine = 2;

struct Port : HostImageRecord {
    std::shared_ptr<Surface> surface; // its contexts may outlive it
};

std::vector<std::unique_ptr<DrawContextRecord>>& contexts()
{
    // Holds pointers rather than the records, so that the handles given out stay good when the
    // vector grows.
    static std::vector<std::unique_ptr<DrawContextRecord>> open;
    return open;
}

PageView required(PageView pageView)
{
    // Contexts keep only the handle of their page view, which may close before they are released.
    // Checking at each use turns that into an error instead of a read of a record that is gone.
    if (!find(pageView))
        raiseError(errBadParameter);
    return pageView;
}

const Port& required(HostImage image)
{
    // Host images come from elsewhere too. The cast gives null for those and for a null image.
    const auto* port = dynamic_cast<const Port*>(image);
    if (!port)
        raiseError(errBadParameter);
    return *port;
}

DrawContext openContext(DrawContextRecord context)
{
    return contexts().emplace_back(std::make_unique<DrawContextRecord>(std::move(context))).get();
}

void closeContext(DrawContext context)
{
    // Compares addresses, so releasing a context twice, or one that isn't in the list, does
    // nothing.
    std::erase_if(contexts(), [context](const auto& open) { return open.get() == context; });
}

Surface& surfaceOf(DrawContext context)
{
    if (!context)
        raiseError(errBadParameter);
    return context->surface ? *context->surface : required(context->pageView)->surface;
}

DeviceRect clipOf(DrawContext context)
{
    // Without a clip of its own a context isn't limited. On a page view the clip that the view has
    // at the moment counts as well; a separate surface doesn't heed it.
    const DeviceRect own = context->clips.empty() ? graphics::everywhere : context->clips.back();
    return context->surface ? own : graphics::intersection(own, required(context->pageView)->clip);
}

void draw(DrawContext context, DrawCall call)
{
    surfaceOf(context).draw(std::move(call), clipOf(context));
}

std::u16string characters(HostText text)
{
    constexpr std::int16_t utf16 = 1;
    // The string copies the characters up to the first zero, so a draw call can keep it without
    // the host text.
    return reinterpret_cast<const char16_t*>(text::getTextUnicode(text, utf16));
}

DrawContext acquirePageViewContext(PageView pageView)
{
    return openContext({required(pageView)});
}

void releasePageViewContext(PageView, DrawContext context)
{
    closeContext(context);
}

DrawContext beginPageViewDrawing(PageView pageView, const DeviceRect& rect)
{
    auto surface = std::make_shared<Surface>(rect);
    // Starts with what the page view shows. endPageViewDrawing copies the whole rectangle back, so
    // parts that nobody drew on must already hold the old picture.
    surface->copy(required(pageView)->surface, rect, rect, rect);
    return openContext({pageView, std::move(surface)});
}

void copyContext(DrawContext source, const DeviceRect& rect, DrawContext target)
{
    // Only the clip of the target counts; that of the source limits what is drawn there, not what
    // is copied from it.
    surfaceOf(target).copy(surfaceOf(source), rect, rect, clipOf(target));
}

bool copyContextToPageView(PageView pageView, const DeviceRect& rect, DrawContext source)
{
    // A closed page view gives false here, where drawing through a context would raise an error.
    if (!find(pageView))
        return false;
    pageView->surface.copy(surfaceOf(source), rect, rect, pageView->clip);
    return true;
}

void endPageViewDrawing(PageView pageView, DrawContext context)
{
    // The bounds are the rectangle given to beginPageViewDrawing. The context stays open and has
    // to be released on its own.
    copyContextToPageView(pageView, surfaceOf(context).bounds(), context);
}

HostImage addPort(PageView pageView, Surface surface)
{
    auto port = std::make_unique<Port>();
    port->surface = std::make_shared<Surface>(std::move(surface));
    // The page view owns the port, so the handle is good until disposePort or until the page
    // view's record goes.
    return required(pageView)->ports.emplace_back(std::move(port)).get();
}

HostImage getDrawingPort(PageView pageView, const DeviceRect& bounds)
{
    return addPort(pageView, Surface{bounds});
}

HostImage captureImage(PageView pageView, const DeviceRect& rect)
{
    return find(pageView) ? addPort(pageView, capture(pageView, rect)) : nullptr;
}

void disposePort(PageView pageView, HostImage port)
{
    // A caller may leave the page view out. Its owner is then searched for among all open
    // documents.
    if (!pageView)
        pageView = findOwner(port);
    if (find(pageView))
        std::erase_if(pageView->ports, [port](const auto& own) { return own.get() == port; });
}

void copyPort(
    DrawContext context, HostImage port, const DeviceRect& source, const DeviceRect& target)
{
    surfaceOf(context).copy(*required(port).surface, source, target, clipOf(context));
}

void copyPortWithOpacity(DrawContext context, HostImage port, Fixed opacity,
    const DeviceRect& source, const DeviceRect& target)
{
    // Goes to the target as one image call, so the opacity applies to the picture as a whole.
    // fixedOne is fully opaque.
    draw(context, required(port).surface->asImage(source, target, opacity));
}

void setDrawColors(DrawContext context, const HostColor& fill, const HostColor&)
{
    context->color = fill; // callers give both colours alike
}

void setLineStyle(DrawContext context, std::int32_t style)
{
    context->lineStyle = style;
}

void fillRect(DrawContext context, const DeviceRect& rect)
{
    draw(context, {DrawKind::fill, rect, context->color});
}

void frameRect(DrawContext context, const DeviceRect& rect)
{
    DrawCall call{DrawKind::frame, rect, context->color, 1};
    if (context->lineStyle == dottedLine)
        call.dashes = {fixedOne};
    draw(context, std::move(call));
}

void drawLine(DrawContext context, std::int32_t x1, std::int32_t y1, std::int32_t x2,
    std::int32_t y2, std::int32_t width)
{
    // The rectangle carries the two end points as they are, so left may be greater than right.
    // Putting the edges in order would turn some lines the other way.
    draw(context, {DrawKind::line, {x1, y1, x2, y2}, context->color, width});
}

void pushClip(DrawContext context, const DeviceRect& rect)
{
    auto& clips = context->clips;
    // Storing the intersection means that only the last clip has to be looked at. After 0 to 10,
    // pushing 5 to 20 stores 5 to 10, and popping it brings 0 to 10 back.
    clips.push_back(clips.empty() ? rect : graphics::intersection(rect, clips.back()));
}

void popClip(DrawContext context)
{
    // One pop too many is ignored.
    if (!context->clips.empty())
        context->clips.pop_back();
}

UIFont getUIFont(std::int32_t size, std::int32_t style)
{
    return graphics::findUIFont(size, style);
}

void measureText(DrawContext, HostText text, UIFont font, std::int32_t* width, std::int32_t* height)
{
    // Size depends on font and text alone, so the context isn't used. Both result pointers must be
    // given.
    const graphics::TextSize size = graphics::measure(font, characters(text));
    *width = size.width;
    *height = size.height;
}

void drawText(DrawContext context, HostText text, UIFont font, std::int32_t x, std::int32_t y)
{
    std::u16string string = characters(text);
    // Measured before the string is moved into the call. Text 30 wide at x 10 gets a rectangle
    // from 10 to 40.
    const graphics::TextSize size = graphics::measure(font, string);
    draw(context,
        {.kind = DrawKind::text,
            .rect = {x, y, x + size.width, y + size.height},
            .color = context->color,
            .string = std::move(string)});
}

void drawTextInRect(DrawContext context, HostText text, UIFont, const DeviceRect& rect)
{
    draw(context,
        {.kind = DrawKind::text,
            .rect = rect,
            .color = context->color,
            .string = characters(text)});
}

void drawFormXObject(DrawContext context, CosObj form, const DeviceRect& rect,
    std::int32_t pageRotation, std::int32_t)
{
    draw(context, graphics::formCall(form, rect, pageRotation));
}

void drawImage(HostImage image, const DeviceRect& rect, DrawContext context, std::int32_t)
{
    // Ports are drawn from their surface, all of it into the rectangle and fully opaque. Other
    // images go into the call as a handle.
    if (const auto* port = dynamic_cast<const Port*>(image))
        return copyPortWithOpacity(context, image, fixedOne, port->surface->bounds(), rect);
    draw(context, {.kind = DrawKind::image, .rect = rect, .image = image});
}

void drawIcon(DrawContext context, HostImage image)
{
    // An icon comes without a place of its own and takes the innermost clip, such as the one that
    // beginRectDraw has pushed.
    drawImage(image, context->clips.empty() ? DeviceRect{} : context->clips.back(), context, 0);
}

void drawPage(DrawContext context, PDPage page, const DeviceRect& rect, const FixedMatrix& matrix)
{
    FixedRect box = model::getCropBox(page);
    support::transformRect(&box, &matrix, &box);
    // The shift drops the fraction of the 16.16 numbers, rounding down: 98304, which is 1.5,
    // becomes 1. The matrix may flip or turn the page, so the edges are put in order again. With
    // braces std::minmax returns values; with two plain arguments it would return references to
    // temporaries that are already gone.
    const auto [left, right] = std::minmax({box.left >> 16, box.right >> 16});
    const auto [top, bottom] = std::minmax({box.top >> 16, box.bottom >> 16});
    draw(context,
        {.kind = DrawKind::page,
            .rect = graphics::intersection({left, top, right, bottom}, rect),
            .object = model::getPageCosObj(page)});
}

void drawWithGraphicsPort(DrawContext context, GraphicsPortProc routine, void* clientData)
{
    // Null when the context is null or its page view has closed. The routine is never called
    // without a port.
    TOQPort port = graphicsPortOf(context);
    if (!port)
        raiseError(errBadParameter);
    routine(port, clientData);
}

void copyOffscreen(Offscreen offscreen, DrawContext context, DevicePoint corner)
{
    const DeviceRect bounds = offscreen->bounds;
    if (!offscreen->surface) {
        // This context lives on the stack and isn't in the list, so the routine may use it only
        // during the call. Without a routine the surface stays empty.
        DrawContextRecord inner{.surface = std::make_shared<Surface>(bounds)};
        if (offscreen->proc)
            offscreen->proc(&inner, offscreen->clientData);
        offscreen->surface = inner.surface;
    }
    // Moves the bounds so that their upper left lies at the corner: from 5, 5 to a corner at 20,
    // 30 is a move by 15 and 25.
    surfaceOf(context).copy(*offscreen->surface, bounds,
        graphics::moved(bounds, corner.x - bounds.left, corner.y - bounds.top), clipOf(context));
}

}

graphics::DrawList drawOffScreen(const std::function<void(DrawContext)>& draw)
{
    // The context ends with this function, so the routine must not keep it. What it drew is
    // returned as a list of calls.
    DrawContextRecord context{.surface = std::make_shared<Surface>()};
    draw(&context);
    return context.surface->calls();
}

TOQPort graphicsPortOf(DrawContext context)
{
    if (!context || (!context->surface && !find(context->pageView)))
        return nullptr;
    // Made once for each context, so later calls return the same port, with the area that was
    // found the first time.
    if (!context->port) {
        // Contexts on a page view cover what it shows.
        const DeviceRect area
            = context->surface ? context->surface->bounds() : context->pageView->aperture;
        const auto record = [context, area](graphics::Kept<graphics::Ink> ink) {
            // Ink is placed relative to the port, whose origin is the upper left of the area. With
            // an area that starts at 100, ink at 5 lands at 105.
            const DeviceRect place = graphics::moved(ink->area, area.left, area.top);
            // The page view may have closed since the port was made. Its ink is then dropped, as
            // drawing it would raise an error.
            if (context->surface || find(context->pageView))
                draw(context, {.kind = DrawKind::ink, .rect = place, .ink = std::move(ink)});
        };
        context->port.reset(new graphics::PortRecord{record});
    }
    return context->port.get();
}

void addDrawingEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    table.set(ui.acquirePageViewContext, acquirePageViewContext);
    table.set(ui.releasePageViewContext, releasePageViewContext);
    table.set(ui.beginPageViewDrawing, beginPageViewDrawing);
    table.set(ui.endPageViewDrawing, endPageViewDrawing);
    table.set(ui.releaseDrawContext, closeContext);
    table.set(ui.beginViewDraw,
        [](PageView pageView, const DeviceRect&) { return acquirePageViewContext(pageView); });
    table.set(ui.endViewDraw, releasePageViewContext);
    table.set(ui.flushDrawContext, [](DrawContext) {}); // nothing ever waits
    table.set(ui.copyContext, copyContext);
    table.set(ui.copyContextToPageView, copyContextToPageView);
    table.set(ui.getDrawingPort, getDrawingPort);
    table.set(ui.getPortBounds, [](HostImage port) { return required(port).surface->bounds(); });
    // The context shares the surface of the port, so what it draws is there for the next copyPort.
    table.set(ui.acquireDrawContext,
        [](HostImage port) { return openContext({.surface = required(port).surface}); });
    table.set(ui.disposePort, disposePort);
    table.set(ui.copyPort, copyPort);
    table.set(ui.copyPortWithOpacity, copyPortWithOpacity);
    table.set(ui.setDrawColors, setDrawColors);
    table.set(ui.setLineStyle, setLineStyle);
    table.set(ui.fillRect, fillRect);
    table.set(ui.frameRect, frameRect);
    table.set(ui.drawLine, drawLine);
    table.set(ui.pushClip, pushClip);
    table.set(ui.popClip, popClip);
    table.set(ui.getUIFont, getUIFont);
    table.set(ui.measureText, measureText);
    table.set(ui.drawText, drawText);
    table.set(ui.drawFormXObject, drawFormXObject);
    table.set(ui.drawImage, drawImage);
    table.set(ui.drawIcon, drawIcon);
    table.set(ui.drawTextInRect, drawTextInRect);
    table.set(ui.setDrawColor,
        [](DrawContext context, const HostColor& color) { context->color = color; });
    // Returns the context it was given, not a new one. Each beginRectDraw needs its endRectDraw,
    // or the clip stays in force for later drawing.
    table.set(ui.beginRectDraw, [](DrawContext context, const DeviceRect& rect) {
        pushClip(context, rect);
        return context;
    });
    table.set(ui.endRectDraw, [](DrawContext context, DrawContext) { popClip(context); });
    table.set(ui.getMeasureContext, [] {
        // One context for all who measure. It isn't in the list of open contexts, so releasing it
        // doesn't destroy it.
        static DrawContextRecord context{.surface = std::make_shared<Surface>()};
        return &context;
    });
    table.set(ui.captureImage, captureImage);
    table.set(ui.drawPage, drawPage);
    table.set(ui.drawFocusRing, [](DrawContext context, const DeviceRect& rect) {
        // Dotted whatever the line style is, and without changing it.
        draw(context, {DrawKind::frame, rect, context->color, 1, {fixedOne}});
    });
    table.set(
        ui.createOffscreen, [](const DeviceRect& bounds) { return new OffscreenRecord{bounds}; });
    // Only the bounds are carried over. The assignment also resets the surface to null, so a
    // picture made by the former routine isn't copied again.
    table.set(ui.setOffscreenDrawProc, [](Offscreen offscreen, OffscreenDrawProc proc, void* data) {
        *offscreen = {offscreen->bounds, proc, data};
    });
    table.set(ui.copyOffscreen, copyOffscreen);
    table.set(ui.drawWithGraphicsPort, drawWithGraphicsPort);
    // The offscreen must come from createOffscreen and can't be used after this.
    table.set(ui.disposeOffscreen, [](Offscreen offscreen) { delete offscreen; });
}

}
