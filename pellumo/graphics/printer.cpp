#include "pellumo/graphics/printer.h"

#include "pellumo/core/errors.h"
#include "pellumo/graphics/ink_painter.h"
#include "pellumo/support/apart.h"

#include <algorithm>
#include <ctime>

namespace pellumo::graphics {
namespace {

class Printer : PaintingLibrary {
public:
    explicit Printer(Medium medium)
        : PaintingLibrary(paintingLibrary())
        , medium_(medium)
    {
    }

    std::string print(const std::string& file, std::span<const PrintedPage> pages)
    {
        const auto append = [](void* data, const unsigned char* part, unsigned length) noexcept {
            try {
                static_cast<std::string*>(data)->append(part, part + length);
                return CAIRO_STATUS_SUCCESS;
            } catch (const std::bad_alloc&) {
                return CAIRO_STATUS_NO_MEMORY;
            }
        };
        std::string printed;
        GBytes* const bytes = g_bytes_new(file.data(), file.size());
        const std::unique_ptr<PopplerDocument, void (*)(void*)> document{
            poppler_document_new_from_bytes(bytes, nullptr, nullptr), g_object_unref};
        g_bytes_unref(bytes);
        if (!document)
            raiseError(errUnreadableDoc);
        const std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)> paper{
            cairo_pdf_surface_create_for_stream(append, &printed, 1, 1), cairo_surface_destroy};
        // A small file can have any number of pages that each keep to their time.
        const std::chrono::milliseconds all = 2 * timeForAPage
            + std::chrono::milliseconds{file.size() / 20}; // much more than a real page takes
        for (const PrintedPage& page : pages) {
            const std::chrono::milliseconds used{std::clock() / (CLOCKS_PER_SEC / 1000)};
            support::grantTime(std::clamp<std::chrono::milliseconds>(
                all - used, std::chrono::milliseconds{1}, timeForAPage));
            const std::unique_ptr<PopplerPage, void (*)(void*)> own{
                poppler_document_get_page(document.get(), page.index), g_object_unref};
            if (own)
                print(page, *own, paper.get());
        }
        cairo_surface_finish(paper.get());
        if (cairo_surface_status(paper.get()) != CAIRO_STATUS_SUCCESS)
            raiseError(errGeneral, "the pages can't be printed");
        return printed;
    }

private:
    void print(const PrintedPage& page, PopplerPage& own, cairo_surface_t* paper)
    {
        double width = 0, height = 0;
        poppler_page_get_size(&own, &width, &height);
        cairo_pdf_surface_set_size(paper, width * page.unit, height * page.unit);
        // One for each page, so that what spoils it ends with the page.
        cairo_t* const context = cairo_create(paper);
        cairo_scale(context, page.unit, page.unit);
        if (page.content)
            for (const Kept<Ink>& ink : *page.content)
                inks_.paint(context, *ink);
        if (!page.hasContentAlone && medium_ == Medium::paper)
            poppler_page_render_for_printing(&own, context);
        else if (!page.hasContentAlone)
            poppler_page_render(&own, context);
        cairo_show_page(context);
        cairo_destroy(context);
    }

    Medium medium_;
    InkPainter inks_{InkDevice::paper};
};

}

std::string paintPDF(CosDoc document, std::span<const PrintedPage> pages, Medium medium)
{
    std::set<std::int32_t> blank;
    PlacedAnnotations annotations;
    for (const PrintedPage& page : pages) {
        if (page.content)
            blank.insert(page.index);
        annotations.insert(annotations.end(), page.annotations.begin(), page.annotations.end());
    }
    const std::string file = writeForPainting(document, blank, annotations, medium);
    Printer printer{medium};
    return paintApart([&] { return printer.print(file, pages); });
}

}
