/*
 * Prints pages into the bytes of a PDF file. paintPDF first turns down pages with too many
 * annotations, then has the document written out anew, with blank pages where the caller brings
 * content and with annotations where they now stand. Printer reads that file with poppler and
 * draws page after page on one Cairo surface, which hands its bytes to a string. On each page the
 * caller's ink comes first, and what poppler renders goes over it.
 */
#include "pellumo/graphics/printer.h"

#include "pellumo/core/errors.h"
#include "pellumo/graphics/ink_painter.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace pellumo::graphics {
namespace {

// Cairo names a picture among the resources of a page as often as the page shows it, but a
// dictionary has each key once. Spaces leave all objects where the file says they are.
void blankRepeatedPictures(std::string& file)
{
    // Of "/XObject << /x5 5 0 R /x7 7 0 R /x5 5 0 R >>" the last entry becomes ten spaces. Only
    // repeats are overwritten and the string never grows, so the views in known stay valid.
    constexpr std::string_view list = "/XObject <<", name = " /x", end = " 0 R";
    for (auto at = file.find(list); at != file.npos; at = file.find(list, at)) {
        at += list.size();
        std::set<std::string_view> known;
        while (file.compare(at, name.size(), name) == 0) {
            const auto last = file.find(end, at);
            if (last == file.npos)
                return;
            const auto next = last + end.size();
            if (!known.insert(std::string_view{file}.substr(at, next - at)).second)
                std::fill(file.begin() + at, file.begin() + next, ' ');
            at = next;
        }
    }
}

class Printer : PaintingLibrary {
public:
    Printer()
        : PaintingLibrary(paintingLibrary())
    {
    }

    std::string print(const std::string& file, std::span<const PrintedPage> pages)
    {
        // Cairo calls this from C, which no exception may cross. Lack of memory becomes a status
        // that the surface keeps until it is asked for below.
        const auto append = [](void* data, const unsigned char* part, unsigned length) noexcept {
            try {
                static_cast<std::string*>(data)->append(part, part + length);
                return CAIRO_STATUS_SUCCESS;
            } catch (const std::bad_alloc&) {
                return CAIRO_STATUS_NO_MEMORY;
            }
        };
        // Declared before paper and so destroyed after it: when an error leaves the loop, the
        // surface may still append to this string while it is destroyed.
        std::string printed;
        const PageFile source{file};
        const std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)> paper{
            cairo_pdf_surface_create_for_stream(append, &printed, 1, 1), cairo_surface_destroy};
        for (const PrintedPage& page : pages) {
            const auto own = source.getPage(page.index);
            if (!own) // paper must not lack a page that the screen shows
                raiseError(errUnreadableDoc);
            print(page, *own, paper.get());
        }
        // The end of the file is written only now, so the status and the repeated pictures have to
        // wait for this.
        cairo_surface_finish(paper.get());
        if (cairo_surface_status(paper.get()) != CAIRO_STATUS_SUCCESS)
            raiseError(errGeneral, "the pages can't be printed");
        blankRepeatedPictures(printed);
        return printed;
    }

private:
    void print(const PrintedPage& page, PopplerPage& own, cairo_surface_t* paper)
    {
        double width = 0, height = 0;
        poppler_page_get_size(&own, &width, &height);
        // Paper is measured in points: a page 600 wide with a unit of 0.5 gets 300, and the scale
        // below shrinks its contents by the same measure.
        cairo_pdf_surface_set_size(paper, width * page.unit, height * page.unit);
        // One for each page, so that what spoils it ends with the page.
        cairo_t* const context = cairo_create(paper);
        cairo_scale(context, page.unit, page.unit);
        if (page.content)
            for (const Kept<Ink>& ink : *page.content)
                inks_.paint(context, *ink);
        if (!page.hasContentAlone)
            poppler_page_render_for_printing(&own, context);
        cairo_show_page(context);
        cairo_destroy(context);
    }

    InkPainter inks_{InkDevice::paper};
};

}

// The painting library takes more for damage.
static void requireFewAnnotations(CosDoc document, std::int32_t index)
{
    constexpr std::int32_t most = 10'000;
    const PDPage page = model::acquirePage(model::docFromCosDoc(document), index);
    const std::int32_t count
        = model::lengthOf(model::entryOf(model::getPageCosObj(page), "Annots"_atom));
    // Released before the check, as raiseError doesn't come back.
    model::releasePage(page);
    if (count > most)
        raiseError(errGeneral, "a page with more than 10,000 fields and comments can't be printed");
}

std::string paintPDF(CosDoc document, std::span<const PrintedPage> pages)
{
    // The whole job is checked before anything is written. Pages that bring their own content are
    // passed over.
    for (const PrintedPage& page : pages)
        if (!page.content)
            requireFewAnnotations(document, page.index);
    std::set<std::int32_t> blank;
    PlacedAnnotations annotations;
    for (const PrintedPage& page : pages) {
        if (page.content)
            blank.insert(page.index);
        annotations.insert(annotations.end(), page.annotations.begin(), page.annotations.end());
    }
    // Pages must keep their index in this file, because print looks them up by the same
    // page.index.
    const std::string file = writeForPainting(document, blank, annotations, Medium::paper);
    Printer printer;
    return paintApart([&] { return printer.print(file, pages); });
}

}
