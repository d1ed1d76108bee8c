#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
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
#include <optional>
#include <vector>

// What plug-ins draw with beside the page view's own calls.

struct DrawContextRecord {
    PageView pageView = nullptr;
    bool offScreen = false;
    HostColor color;
    std::int32_t lineStyle = 0;
    std::vector<DeviceRect> clips;
    pellumo::graphics::DrawList drawn; // off the screen
};

struct OffscreenRecord {
    DeviceRect bounds;
    OffscreenDrawProc proc = nullptr;
    void* clientData = nullptr;
    std::optional<pellumo::graphics::DrawList> drawn;
};

namespace pellumo::view {
namespace {

using graphics::DrawCall;
using graphics::DrawKind;

constexpr std::int32_t dottedLine = 2;

struct Capture : HostImageRecord {
    graphics::DrawList drawn;
};

std::vector<std::unique_ptr<DrawContextRecord>>& contexts()
{
    static std::vector<std::unique_ptr<DrawContextRecord>> open;
    return open;
}

DrawContext openContext(PageView pageView, bool offScreen)
{
    if (!find(pageView))
        raiseError(errBadParameter);
    auto& context = contexts().emplace_back(std::make_unique<DrawContextRecord>());
    context->pageView = pageView;
    context->offScreen = offScreen;
    return context.get();
}

void closeContext(DrawContext context)
{
    std::erase_if(contexts(), [context](const auto& open) { return open.get() == context; });
}

void draw(DrawContext context, DrawCall call)
{
    if (context->offScreen)
        context->drawn.push_back(std::move(call));
    else
        record(context->pageView, std::move(call));
}

std::u16string characters(HostText text)
{
    constexpr std::int16_t utf16 = 1;
    return reinterpret_cast<const char16_t*>(text::getTextUnicode(text, utf16));
}

DrawContext acquirePageViewContext(PageView pageView)
{
    return openContext(pageView, false);
}

void releasePageViewContext(PageView, DrawContext context)
{
    closeContext(context);
}

DrawContext beginPageViewDrawing(PageView pageView, const DeviceRect&)
{
    return openContext(pageView, true);
}

void endPageViewDrawing(PageView pageView, DrawContext context)
{
    for (DrawCall& call : std::exchange(context->drawn, {}))
        record(pageView, std::move(call));
}

DrawContext beginViewDraw(PageView pageView, const DeviceRect&)
{
    return openContext(pageView, false);
}

void endViewDraw(PageView, DrawContext context)
{
    closeContext(context);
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
    draw(context, {DrawKind::line, {x1, y1, x2, y2}, context->color, width});
}

void pushClip(DrawContext context, const DeviceRect& rect)
{
    context->clips.push_back(rect);
    draw(context, {DrawKind::clip, rect});
}

void popClip(DrawContext context)
{
    if (context->clips.empty())
        return;
    draw(context, {DrawKind::unclip, context->clips.back()});
    context->clips.pop_back();
}

UIFont getUIFont(std::int32_t size, std::int32_t style)
{
    return graphics::findUIFont(size, style);
}

void measureText(DrawContext, HostText text, UIFont font, std::int32_t* width, std::int32_t* height)
{
    const graphics::TextSize size = graphics::measure(font, characters(text));
    *width = size.width;
    *height = size.height;
}

void drawText(DrawContext context, HostText text, UIFont font, std::int32_t x, std::int32_t y)
{
    std::u16string string = characters(text);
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

void drawFormXObject(
    DrawContext context, CosObj form, const DeviceRect& rect, std::int32_t, std::int32_t)
{
    draw(context, {.kind = DrawKind::appearance, .rect = rect, .object = form});
}

void drawImage(HostImage image, const DeviceRect& rect, DrawContext context, std::int32_t)
{
    draw(context, {.kind = DrawKind::image, .rect = rect, .image = image});
}

void drawIcon(DrawContext context, HostImage image)
{
    drawImage(image, context->clips.empty() ? DeviceRect{} : context->clips.back(), context, 0);
}

void drawPage(DrawContext context, PDPage page, const DeviceRect& rect, const FixedMatrix& matrix)
{
    FixedRect box = model::getCropBox(page);
    support::transformRect(&box, &matrix, &box);
    const auto [left, right] = std::minmax({box.left >> 16, box.right >> 16});
    const auto [top, bottom] = std::minmax({box.top >> 16, box.bottom >> 16});
    draw(context,
        {.kind = DrawKind::page,
            .rect = graphics::intersection({left, top, right, bottom}, rect),
            .object = model::getPageCosObj(page)});
}

void copyOffscreen(Offscreen offscreen, DrawContext context, DevicePoint corner)
{
    if (!offscreen->drawn && offscreen->proc)
        offscreen->drawn = drawOffScreen(
            [&](DrawContext inner) { offscreen->proc(inner, offscreen->clientData); });
    const std::int32_t dx = corner.x - offscreen->bounds.left,
                       dy = corner.y - offscreen->bounds.top;
    for (DrawCall call : offscreen->drawn.value_or(graphics::DrawList{})) {
        call.rect = {
            call.rect.left + dx, call.rect.top + dy, call.rect.right + dx, call.rect.bottom + dy};
        draw(context, std::move(call));
    }
}

HostImage captureImage(PageView pageView, const DeviceRect& rect)
{
    if (!find(pageView))
        return nullptr;
    auto image = std::make_unique<Capture>();
    image->drawn = capture(pageView, rect);
    return pageView->captures.emplace_back(std::move(image)).get();
}

}

graphics::DrawList drawOffScreen(const std::function<void(DrawContext)>& draw)
{
    DrawContextRecord context{.offScreen = true};
    draw(&context);
    return std::move(context.drawn);
}

void addDrawingEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    table.set(ui.acquirePageViewContext, acquirePageViewContext);
    table.set(ui.releasePageViewContext, releasePageViewContext);
    table.set(ui.beginPageViewDrawing, beginPageViewDrawing);
    table.set(ui.endPageViewDrawing, endPageViewDrawing);
    table.set(ui.releaseDrawContext, closeContext);
    table.set(ui.beginViewDraw, beginViewDraw);
    table.set(ui.endViewDraw, endViewDraw);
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
    table.set(ui.beginRectDraw, [](DrawContext context, const DeviceRect& rect) {
        pushClip(context, rect);
        return context;
    });
    table.set(ui.endRectDraw, [](DrawContext context, DrawContext) { popClip(context); });
    table.set(ui.getMeasureContext, [] {
        static DrawContextRecord context{.offScreen = true};
        return &context;
    });
    table.set(ui.captureImage, captureImage);
    table.set(ui.drawPage, drawPage);
    table.set(ui.drawFocusRing, [](DrawContext context, const DeviceRect& rect) {
        draw(context, {DrawKind::frame, rect, context->color, 1, {fixedOne}});
    });
    table.set(
        ui.createOffscreen, [](const DeviceRect& bounds) { return new OffscreenRecord{bounds}; });
    table.set(ui.setOffscreenDrawProc, [](Offscreen offscreen, OffscreenDrawProc proc, void* data) {
        *offscreen = {offscreen->bounds, proc, data};
    });
    table.set(ui.copyOffscreen, copyOffscreen);
    table.set(ui.disposeOffscreen, [](Offscreen offscreen) { delete offscreen; });
}

}
