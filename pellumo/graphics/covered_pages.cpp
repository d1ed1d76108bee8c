#include "pellumo/graphics/covered_pages.h"

#include "pellumo/graphics/painting_library.h"
#include "pellumo/graphics/pdf_content.h"
#include "pellumo/support/apart.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>

namespace pellumo::graphics {
namespace {

using Pixels = std::vector<std::uint32_t>; // red, green and blue

Pixels paintPage(const PaintingLibrary& library, PopplerPage* page)
{
    constexpr double finest = 2, longest = 2000; // pixels to the point, and in all
    double width = 0, height = 0;
    if (page)
        library.poppler_page_get_size(page, &width, &height);
    if (width <= 0 || height <= 0)
        return {};
    const double scale = std::min(finest, longest / std::max(width, height));
    const int columns = static_cast<int>(width * scale) + 1,
              rows = static_cast<int>(height * scale) + 1;
    constexpr std::uint32_t white = 0xFFFFFF;
    Pixels pixels(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows), white);
    cairo_surface_t* const surface = library.cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(pixels.data()), CAIRO_FORMAT_RGB24, columns, rows,
        columns * 4);
    cairo_t* const context = library.cairo_create(surface);
    library.cairo_scale(context, scale, scale);
    library.poppler_page_render(page, context);
    library.cairo_destroy(context);
    library.cairo_surface_finish(surface);
    library.cairo_surface_destroy(surface);
    return pixels;
}

bool isCovered(const Pixels& free, const Pixels& annotated)
{
    constexpr std::ptrdiff_t leastPixels = 6; // of a minus sign
    const auto darkest = [](std::uint32_t pixel) {
        return std::min({pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF});
    };
    std::ptrdiff_t count = 0;
    for (std::size_t i = 0; i < std::min(free.size(), annotated.size()); ++i)
        if (free[i] != annotated[i]) {
            constexpr std::uint32_t dark = 128, paper = 200;
            count += darkest(free[i]) <= dark && darkest(annotated[i]) >= paper;
        }
    return count >= leastPixels;
}

}

CoveredPages findCoveredPages(
    CosDoc document, std::span<const std::int32_t> pages, const std::vector<CosObj>& annotations)
{
    const PaintingLibrary& library = paintingLibrary();
    PlacedAnnotations nowhere;
    for (const CosObj annotation : annotations)
        nowhere.emplace_back(annotation, std::nullopt);
    const std::string freeFile = writeForPainting(document, {}, nowhere, Medium::paper),
                      annotatedFile = writeForPainting(document, {}, {}, Medium::paper);
    const auto findAll = [&](const support::SendPart& send) {
        const PageFile free{freeFile}, annotated{annotatedFile};
        for (const std::int32_t index : pages)
            send(isCovered(paintPage(library, free.startPage(index).get()),
                     paintPage(library, annotated.startPage(index).get()))
                    ? "1"
                    : "0");
    };
    support::PartsDone found{.isStuck = true};
    for (int tries = 0; found.isStuck && tries < 5; ++tries)
        found = support::runApartByParts(timeForAPage, findAll);
    CoveredPages result;
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (i >= found.bytes.size())
            result.unknown.push_back(pages[i]);
        else if (found.bytes[i] == '1')
            result.covered.push_back(pages[i]);
    return result;
}

}
