/*
 * Finds pages whose annotations hide content by painting each page with and without them and
 * comparing the pixels. The document is written several times, with different annotations left
 * out, and a routine run apart paints the pages and sends back one digit for each, in the order of
 * the list. Only its position ties a digit to its page, so the routine must send exactly one per
 * page, and a new try must start from an empty string.
 */
#include "pellumo/graphics/covered_pages.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/graphics/page_reader.h"
#include "pellumo/graphics/painting_library.h"
#include "pellumo/graphics/pdf_content.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/apart.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <map>
#include <optional>
#include <string>
#include <utility>

namespace pellumo::graphics {
namespace {

struct Pixels {
    std::vector<std::uint32_t> colours; // red, green and blue
    int columns = 0;
};

Pixels paintPage(const PaintingLibrary& library, PopplerPage* page, bool isPrinted)
{
    constexpr double finest = 2, longest = 2000; // pixels to the point, and in all
    double width = 0, height = 0;
    if (page)
        library.poppler_page_get_size(page, &width, &height);
    // A page that is missing or has no size yields no pixels, and two such pictures compare as
    // unchanged.
    if (width <= 0 || height <= 0)
        return {};
    // An A4 page of 595 by 842 points is painted at scale 2 as 1191 by 1685 pixels; one 4000
    // points long gets scale 0.5. The added one makes room for a fraction of a pixel.
    const double scale = std::min(finest, longest / std::max(width, height));
    const int columns = static_cast<int>(width * scale) + 1,
              rows = static_cast<int>(height * scale) + 1;
    constexpr std::uint32_t white = 0xFFFFFF;
    Pixels pixels{
        std::vector(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows), white),
        columns};
    cairo_surface_t* const surface = library.cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(pixels.colours.data()), CAIRO_FORMAT_RGB24, columns, rows,
        columns * 4);
    cairo_t* const context = library.cairo_create(surface);
    library.cairo_scale(context, scale, scale);
    if (isPrinted)
        library.poppler_page_render_for_printing(page, context);
    else
        library.poppler_page_render(page, context);
    library.cairo_destroy(context);
    // The surface paints straight into the vector, so it is finished before anyone reads the
    // pixels.
    library.cairo_surface_finish(surface);
    library.cairo_surface_destroy(surface);
    return pixels;
}

int brightnessOf(std::uint32_t pixel)
{
    return static_cast<int>((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF)) / 3;
}

// Whether letters have lost their edges, as below a bar of any colour. A line through them, or the
// colour of a marker, leaves most.
bool isBlackedOut(const Pixels& free, const Pixels& annotated)
{
    if (free.colours.size() != annotated.colours.size())
        return false;
    constexpr int edge = 100, noEdge = 30, sizeOfLetter = 24, leastEdges = 28;
    const auto columns = static_cast<std::size_t>(free.columns);
    // An edge is a step in brightness to the next pixel or to the one below. Black on white is a
    // step of 255: under a black bar it falls to 0 and is lost, under a pure yellow marker it
    // stays at 170.
    const auto isLost = [&](std::size_t i, std::size_t next) {
        const auto contrast = [&](const Pixels& pixels) {
            return std::abs(brightnessOf(pixels.colours[i]) - brightnessOf(pixels.colours[next]));
        };
        return contrast(free) >= edge && contrast(annotated) < noEdge;
    };
    // A letter may stand where two squares meet.
    for (const std::size_t shift : {0, sizeOfLetter / 2}) {
        // Losses are counted in squares of 24 pixels, up to two for a pixel, and 28 in one square
        // decide. Losses spread thinly over the page do not add up.
        std::map<std::pair<std::size_t, std::size_t>, int> lost;
        for (std::size_t i = 0; i + columns < free.colours.size(); ++i)
            if (free.colours[i] != annotated.colours[i])
                if (const int count = isLost(i, i + 1) + isLost(i, i + columns); count
                    && (lost[{(i % columns + shift) / sizeOfLetter,
                            (i / columns + shift) / sizeOfLetter}]
                           += count)
                        >= leastEdges)
                    return true;
    }
    return false;
}

bool isWhitenedOut(const Pixels& free, const Pixels& annotated)
{
    constexpr std::ptrdiff_t leastPixels = 6; // of a minus sign
    // Judged by the darkest channel, coloured text counts as dark too: pure red has 0 there. A
    // pure yellow marker also has 0 and so does not pass for paper.
    const auto darkest = [](std::uint32_t pixel) {
        return std::min({pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF});
    };
    if (free.colours.size() != annotated.colours.size())
        return false;
    std::ptrdiff_t count = 0;
    for (std::size_t i = 0; i < free.colours.size(); ++i)
        if (free.colours[i] != annotated.colours[i]) {
            constexpr std::uint32_t dark = 128, paper = 200;
            count += darkest(free.colours[i]) <= dark && darkest(annotated.colours[i]) >= paper;
        }
    return count >= leastPixels;
}

}

CoveredPages findCoveredPages(CosDoc document, std::span<const std::int32_t> pages,
    const std::vector<CosObj>& annotations, const std::vector<CosObj>& icons)
{
    const PaintingLibrary& library = paintingLibrary();
    const auto write = [&](const std::vector<CosObj>& leftOut) {
        PlacedAnnotations nowhere;
        for (const CosObj annotation : leftOut)
            nowhere.emplace_back(annotation, std::nullopt);
        return writeForPainting(document, {}, nowhere, Medium::paper);
    };
    // The first file has none of the given annotations and the second has them all; the third
    // lacks only the icons and is written only when there are some.
    const std::string freeFile = write(annotations), annotatedFile = write({}),
                      barsFile = icons.empty() ? "" : write(icons);
    const bool hasPaperOnes = std::ranges::any_of(annotations, [](CosObj annotation) {
        constexpr std::int32_t onPaperAlone = annotNoView | annotPrint;
        return (model::integerOr(model::entryOf(annotation, internAtom("F")), 0) & onPaperAlone)
            == onPaperAlone;
    });
    const PagesTime time;
    const auto findAll = [&](const support::PartRoutine& send) {
        const PageFile free{freeFile}, annotated{annotatedFile};
        std::optional<PageFile> bars;
        if (!icons.empty())
            bars.emplace(barsFile);
        for (const std::int32_t index : pages) {
            const auto isCovered = [&](bool isPrinted) {
                const auto paint = [&](const PageFile& file) {
                    return paintPage(library, file.getPage(index).get(), isPrinted);
                };
                const Pixels before = paint(free), now = paint(annotated);
                // White is looked for with the icons present, bars with the icons left out.
                return isWhitenedOut(before, now)
                    || isBlackedOut(before, bars ? paint(*bars) : now);
            };
            // The printed page is painted only if the screen shows nothing covered and some
            // annotation is for paper alone.
            send(isCovered(false) ? "1" : hasPaperOnes && isCovered(true) ? "2" : "0");
        }
    };
    std::string found;
    bool hasEnded = false;
    for (int tries = 0; !hasEnded && time.left().count() > 0 && tries < 5; ++tries) {
        found.clear();
        hasEnded = support::runApartByParts(
            time.left(), findAll, [&](const std::string& part) { found += part; });
    }
    CoveredPages result;
    // With five pages and "01" received, the first is free, the second covered and the other three
    // unknown.
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (i >= found.size())
            result.unknown.push_back(pages[i]);
        else if (found[i] != '0')
            (found[i] == '1' ? result.covered : result.onPaper).push_back(pages[i]);
    return result;
}

}
