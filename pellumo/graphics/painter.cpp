/*
 * Paints a list of draw calls into a picture in memory and gives it back as PNG. paintPNG has a
 * Painter do so within paintApart: it covers the picture with white, then clips to the visible
 * pieces of each call and paints by its kind. Contents of a PDF go through poppler, ink through
 * InkPainter, and the rest straight to cairo. A layer is a list of its own, for which the same
 * path is taken again.
 */
#include "pellumo/graphics/painter.h"

#include "pellumo/core/errors.h"
#include "pellumo/graphics/ink_painter.h"
#include "pellumo/graphics/pdf_content.h"
#include "pellumo/graphics/surface.h"
#include "pellumo/text/encodings.h"

#include <map>

namespace pellumo::graphics {
namespace {

constexpr HostColor white{0, {fixedOne}};

// The functions of cairo, glib and poppler that are called here are members of PaintingLibrary,
// which the constructor copies.
class Painter : PaintingLibrary {
public:
    Painter(const PaintingLibrary& library, const DeviceRect& area)
        : PaintingLibrary(library)
        , picture_(cairo_image_surface_create(
                       CAIRO_FORMAT_RGB24, area.right - area.left, area.bottom - area.top),
              cairo_surface_destroy)
        , context_(cairo_create(picture_.get()), cairo_destroy)
        , to_(context_.get())
    {
        // Calls keep their own coordinates: with an area from 100 on, what stands at 120 lands on
        // pixel 20.
        cairo_translate(to_, -area.left, -area.top);
    }

    void paint(const DrawList& calls)
    {
        cover(white);
        for (const DrawCall& call : calls) {
            // Clip, translation, scale, operator and dashes of a call would otherwise reach the
            // following ones. A call without visible pieces is clipped to nothing.
            cairo_save(to_);
            for (const DeviceRect& piece : call.visible)
                addRect(piece);
            cairo_clip(to_);
            paint(call);
            cairo_restore(to_);
        }
    }

    std::string encode()
    {
        std::string bytes;
        // Cairo calls this from C, which no exception may pass through, so a lack of memory
        // becomes a status.
        const auto append = [](void* data, const unsigned char* part, unsigned length) noexcept {
            try {
                static_cast<std::string*>(data)->append(part, part + length);
                return CAIRO_STATUS_SUCCESS;
            } catch (const std::bad_alloc&) {
                return CAIRO_STATUS_NO_MEMORY;
            }
        };
        // Objects of cairo keep their first error and ignore later drawing, so a size that failed
        // in the constructor comes out here.
        if (cairo_surface_write_to_png_stream(picture_.get(), append, &bytes))
            raiseError(errBadParameter, "no picture has that size");
        return bytes;
    }

private:
    template <class Object> using Held = std::unique_ptr<Object, void (*)(void*)>;

    void paint(const DrawCall& call)
    {
        setColor(call.color);
        switch (call.kind) {
        case DrawKind::page: // on the white that it has left
        case DrawKind::appearance:
            return paintContent(call);
        case DrawKind::image:
            return paintLayer(call);
        case DrawKind::fill:
            return cairo_paint(to_);
        case DrawKind::frame:
            return paintFrame(call);
        case DrawKind::handles:
            paintFrame(call);
            return paintHandles(call.rect);
        case DrawKind::line:
            return paintLine(call);
        case DrawKind::invert:
            // The difference from white turns each part around: 0.2 becomes 0.8.
            cairo_set_operator(to_, CAIRO_OPERATOR_DIFFERENCE);
            return cover(white);
        case DrawKind::text:
            return paintText(call);
        case DrawKind::ink:
            // Brings the corner of the ink's area to that of the rectangle: from 10 to 50 it moves
            // by 40.
            cairo_translate(
                to_, call.rect.left - call.ink->area.left, call.rect.top - call.ink->area.top);
            return inks_.paint(to_, *call.ink);
        }
    }

    void setColor(const HostColor& color)
    {
        const auto part = [&](int i) { return color.components[i] / double{fixedOne}; };
        // Space 0 is grey and 1 is RGB; others are taken as CMYK, where cyan 0.2 and black 0.5
        // leave a red of 0.3. Cairo cuts sums below 0 off at 0.
        const auto light = [&](int i) {
            return color.space == 0 ? part(0) : color.space == 1 ? part(i) : 1 - part(i) - part(3);
        };
        cairo_set_source_rgb(to_, light(0), light(1), light(2));
    }

    void cover(const HostColor& color)
    {
        setColor(color);
        cairo_paint(to_);
    }

    void addRect(const DeviceRect& rect, double inset = 0)
    {
        // The leading zero makes these differences doubles, which far corners can't overflow. A
        // negative inset widens the rectangle.
        cairo_rectangle(to_, rect.left + inset, rect.top + inset,
            double{0} + rect.right - rect.left - 2 * inset,
            double{0} + rect.bottom - rect.top - 2 * inset);
    }

    PopplerPage* pageOf(const DrawCall& call)
    {
        // Each holds its fonts: those of thousands of fields would take all memory.
        constexpr std::size_t mostPages = 100;
        if (pages_.size() >= mostPages && !pages_.contains(call.content.get()))
            pages_.clear();
        // A content that gives no page keeps its null entry, so it isn't tried again for each call
        // until the map is cleared.
        const auto [known, isNew] = pages_.try_emplace(call.content.get(), nullptr, g_object_unref);
        if (const std::string file = isNew ? writeAsFile(*call.content, call.rotation) : "";
            !file.empty()) {
            GBytes* bytes = g_bytes_new(file.data(), file.size());
            const Held<PopplerDocument> document{
                poppler_document_new_from_bytes(bytes, nullptr, nullptr), g_object_unref};
            // The document holds the bytes itself, and the page holds the document, so both may be
            // let go here.
            g_bytes_unref(bytes);
            if (document)
                known->second.reset(poppler_document_get_page(document.get(), 0));
        }
        return known->second.get();
    }

    void paintContent(const DrawCall& call)
    {
        PopplerPage* page = call.content && !isEmpty(call.rect) ? pageOf(call) : nullptr;
        double width = 0, height = 0;
        if (page)
            poppler_page_get_size(page, &width, &height);
        // Also leaves when there is no page, and keeps the scale below from dividing by 0.
        if (width <= 0 || height <= 0)
            return;
        const double left = call.rect.left + call.offsets.left;
        const double top = call.rect.top + call.offsets.top;
        // Moves before it scales, so that the offset stays in pixels. A page 100 wide on a
        // rectangle of 200 is drawn at twice its size.
        cairo_translate(to_, left, top);
        cairo_scale(to_, (call.rect.right + call.offsets.right - left) / width,
            (call.rect.bottom + call.offsets.bottom - top) / height);
        poppler_page_render(page, to_);
    }

    void paintLayer(const DrawCall& call)
    {
        if (!call.layer)
            return;
        cairo_translate(to_, call.rect.left, call.rect.top);
        // The group fades as one picture, so calls that overlap in it don't shine through each
        // other. It starts with the white of its own list.
        cairo_push_group(to_);
        paint(*call.layer);
        cairo_pop_group_to_source(to_);
        cairo_paint_with_alpha(to_, call.opacity / double{fixedOne});
    }

    void paintFrame(const DrawCall& call)
    {
        // Cairo refuses negative dashes, and a list of zeros alone. An empty list gives a solid
        // line.
        std::vector<double> dashes;
        for (const Fixed dash : call.dashes)
            if (dash > 0)
                dashes.push_back(dash / double{fixedOne});
        cairo_set_dash(to_, dashes.data(), static_cast<int>(dashes.size()), 0);
        cairo_set_line_width(to_, call.width);
        // A stroke lies half on each side of its path. With a width of 3 the path is 1.5 further
        // in, so the frame stays within its rectangle.
        addRect(call.rect, call.width / 2.0);
        cairo_stroke(to_);
    }

    void paintHandles(const DeviceRect& rect)
    {
        const std::int32_t middle = rect.left + (rect.right - rect.left) / 2;
        const std::int32_t level = rect.top + (rect.bottom - rect.top) / 2;
        for (const std::int32_t x : {rect.left, middle, rect.right})
            for (const std::int32_t y : {rect.top, level, rect.bottom})
                if (x != middle || y != level)
                    addRect({x, y, x, y}, -handleRadius);
        cairo_fill(to_);
    }

    // Through the middles of the pixels.
    void paintLine(const DrawCall& call)
    {
        // A line of width 0 still shows as one pixel. At level 10 it runs along 10.5 and fills
        // just that row.
        cairo_set_line_width(to_, std::max(call.width, 1));
        cairo_move_to(to_, call.rect.left + 0.5, call.rect.top + 0.5);
        cairo_line_to(to_, call.rect.right + 0.5, call.rect.bottom + 0.5);
        cairo_stroke(to_);
    }

    // Its rectangle is a line high.
    void paintText(const DrawCall& call)
    {
        constexpr std::int32_t utf8 = 2;
        // A rectangle 13 high gives size 10 and a baseline 10 below its top, with 3 left for what
        // hangs under it.
        const double size = (call.rect.bottom - call.rect.top) / 1.3;
        cairo_set_font_size(to_, std::max(size, 1.0));
        cairo_move_to(to_, call.rect.left, call.rect.top + size);
        cairo_show_text(to_, encodeUnicode(call.string, utf8).c_str());
    }

    // The order matters: the context is made from the picture, and `to_` from the context.
    std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)> picture_;
    std::unique_ptr<cairo_t, void (*)(cairo_t*)> context_;
    cairo_t* to_;
    InkPainter inks_{InkDevice::screen};
    std::map<const PDFContent*, Held<PopplerPage>> pages_;
};

}

std::string paintPNG(const DrawList& calls, const DeviceRect& area)
{
    const PaintingLibrary& library = paintingLibrary();
    // The Painter lives inside the routine, so its cairo objects go where they were made, and the
    // PNG alone comes back.
    return paintApart([&] {
        Painter painter{library, area};
        painter.paint(calls);
        return painter.encode();
    });
}

}
