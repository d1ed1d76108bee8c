/*
 * Moves the captions of a form to the height of their fields, so that each pass leaves the words
 * as they are and hands on only changed places. Heights grow upwards, and one index stands for a
 * text in both places and words. The passes for cells start from the frames, the one for heads
 * groups texts by their own distances. Each reads the places as the pass before left them, so
 * their order matters to the result. A group that fails one test keeps its places.
 */
#include "system/reading/cell_texts.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <limits>
#include <numeric>

namespace os {
namespace {

// Compares heights only, so callers have to check the left and right sides themselves. A middle
// right on an edge of the cell doesn't count.
bool isBesideCell(const FixedRect& place, const FixedRect& cell)
{
    return middleOf(place) > cell.bottom && middleOf(place) < cell.top;
}

// The fields of its row; none if they are in several lines, or in the cell.
std::vector<FixedRect> findFieldsBeside(const FixedRect& cell, const std::vector<TabStop>& stops)
{
    std::vector<FixedRect> fields;
    for (const TabStop& stop : stops)
        if (isBesideCell(stop.place, cell)) {
            // A stop that starts left of the cell's right side is in the cell or before it. One
            // such stop rejects the cell, whatever was found until then.
            if (stop.place.left < cell.right
                || (!fields.empty() && !isBeside(stop.place, fields.front())))
                return {};
            fields.push_back(stop.place);
        }
    return fields;
}

}

void joinLinesOfCells(PageTexts& texts, const std::vector<TabStop>& stops)
{
    for (const FixedRect& cell : texts.frames) {
        const std::vector<FixedRect> fields = findFieldsBeside(cell, stops);
        if (fields.empty())
            continue;
        std::vector<std::size_t> lines; // from the top
        Fixed right = 0;
        for (std::size_t i = 0; i < texts.places.size(); ++i)
            if (const FixedRect& text = texts.places[i];
                isBesideCell(text, cell) && text.left >= cell.left && text.right <= cell.right) {
                lines.push_back(i);
                right = std::max(right, text.right);
            }
        std::ranges::stable_sort(
            lines, std::greater{}, [&](std::size_t i) { return middleOf(texts.places[i]); });
        const auto areBeside = [&](std::size_t i, std::size_t k) {
            return isBeside(texts.places[i], texts.places[k]);
        };
        // Neighbours in this order that are beside each other make a row of texts, not the lines
        // of one caption.
        if (lines.size() < 2 || std::ranges::adjacent_find(lines, areBeside) != lines.end())
            continue;
        const FixedRect first = texts.places[lines.front()];
        // A frame may also be around a column of other texts.
        const auto isInLine = [&](std::size_t i) {
            // Measured from the first line, not from the previous, so small shifts can't add up.
            // With a height of 12, a line may be off by less than 3, at its left side or at its
            // center.
            const FixedRect& place = texts.places[i];
            const double near = heightOf(first) / 4;
            return std::abs(double(place.left) - first.left) < near
                || std::abs(centerOf(place) - centerOf(first)) < near;
        };
        if (!std::ranges::all_of(lines, isInLine))
            continue;
        // The joined line is as high as the first one and centered on the fields: a middle of 500
        // and a height of 12 give 506 to 494. It reaches as far right as the widest line.
        const double middle = middleOf(fields.front()), height = heightOf(first);
        putInLine(texts.places, lines,
            {first.left, static_cast<Fixed>(middle + height / 2), right,
                static_cast<Fixed>(middle - height / 2)});
    }
}

void joinLinesOfHeads(PageTexts& texts, const std::vector<TabStop>& stops)
{
    struct Head {
        std::vector<std::size_t> lines; // from the top
        FixedRect place;
    };
    std::vector<std::size_t> fromTop(texts.places.size());
    std::iota(fromTop.begin(), fromTop.end(), 0);
    std::ranges::stable_sort(
        fromTop, std::greater{}, [&](std::size_t i) { return middleOf(texts.places[i]); });
    std::vector<Head> heads;
    for (const std::size_t i : fromTop) {
        const FixedRect& place = texts.places[i];
        const double height = heightOf(place);
        // Beside a field, or right above it with the same left side. Such a text never continues a
        // head, but starts its own.
        const bool isCaption = std::ranges::any_of(stops, [&](const TabStop& stop) {
            return isBeside(place, stop.place)
                || (isNear(place.left, stop.place.left, height)
                    && isNear(place.bottom, stop.place.top, height));
        });
        // Compared with the bottom of the last line, but with the left side and the height of the
        // first. For a height of 12, that is about 6, 3 and 1.2.
        const auto above = std::ranges::find_if(heads, [&](const Head& head) {
            return !isCaption && isNear(head.place.bottom, place.top, height / 2)
                && isNear(head.place.left, place.left, height / 4)
                && isNear(heightOf(texts.places[head.lines[0]]), height, height / 10);
        });
        if (above == heads.end()) {
            heads.push_back({{i}, place});
            continue;
        }
        above->lines.push_back(i);
        above->place.right = std::max(above->place.right, place.right);
        above->place.bottom = place.bottom;
    }
    // With the first caption of its block below it, and no field of its own
    const auto isOfBlock = [&](const Head& head, Fixed bottom) {
        const double height = heightOf(texts.places[head.lines[0]]);
        const auto topBelow = [&](const FixedRect& place) {
            return isNear(place.left, head.place.left, height)
                    && place.top < head.place.bottom + height / 2
                ? place.top
                : std::numeric_limits<Fixed>::lowest();
        };
        // Both stay at the lowest value if nothing is below, and then the strict comparison at the
        // end fails. A field that is as high as the next text, or higher, rules the head out too.
        Fixed caption = std::numeric_limits<Fixed>::lowest(), field = caption;
        for (const FixedRect& text : texts.places)
            caption = std::max(caption, topBelow(text));
        bool hasStop = false;
        for (const TabStop& stop : stops) {
            field = std::max(field, topBelow(stop.place));
            hasStop |= std::ranges::any_of(
                head.lines, [&](std::size_t i) { return isBeside(texts.places[i], stop.place); });
        }
        // With a height of 10 and a bottom of 500, a caption with its top at 485 is near enough,
        // one at 478 is not. A period at the end tells a sentence from a head.
        return !hasStop && caption > field && double(bottom) - caption < 2 * height
            && !texts.words[head.lines.back()].ends_with('.');
    };
    for (const Head& head : heads) {
        if (head.lines.size() < 2 || head.lines.size() > 3 || !isOfBlock(head, head.place.bottom))
            continue;
        // Heads that share some height with this one. With none there is nothing to align, with
        // several it stays as it is.
        std::vector<const Head*> beside;
        for (const Head& other : heads)
            if (&other != &head && other.place.bottom < head.place.top
                && other.place.top > head.place.bottom)
                beside.push_back(&other);
        // The other head is measured from the bottom of this one, as it is moved down to there.
        if (beside.size() != 1 || beside[0]->lines.size() > head.lines.size()
            || !isOfBlock(*beside[0], head.place.bottom))
            continue;
        // Both heads end up at the height of the last line of the longer: with lines at 100 to 90
        // and 88 to 78, both get 88 to 78.
        const FixedRect last = texts.places[head.lines.back()];
        for (const Head* const one : {&head, beside[0]})
            putInLine(texts.places, one->lines,
                {one->place.left, last.top, one->place.right, last.bottom});
    }
}

void lowerCaptionsOfCells(PageTexts& texts, const std::vector<TabStop>& stops)
{
    struct Cell {
        std::vector<std::size_t> captions;
        double bottom = 0; // of the captions
        double middle = 0; // of the stops
    };
    // Collected first and moved later, since the highest field of all cells must be known before
    // any caption moves.
    std::vector<Cell> cells;
    double highest = 0;
    for (const FixedRect& frame : texts.frames) {
        const auto isInside = [&](const FixedRect& place) {
            return isBesideCell(place, frame) && place.left > frame.left - fixedOne
                && place.right < frame.right + fixedOne;
        };
        const TabStop* first = nullptr;
        bool isRow = true;
        for (const TabStop& stop : stops)
            if (isInside(stop.place)) {
                // One middle stands for all fields of the cell, so they have to be in one row.
                isRow = isRow && (!first || missOf(stop.place, first->place) == 0);
                if (!first || stop.place.top > first->place.top)
                    first = &stop;
            }
        if (!first || !isRow)
            continue;
        Cell cell{{}, std::numeric_limits<double>::max(), middleOf(first->place)};
        double height = 0;
        for (std::size_t i = 0; i < texts.places.size(); ++i)
            if (const FixedRect& text = texts.places[i]; isInside(text)) {
                if (middleOf(text) < first->place.top) // beside or below it
                    continue;
                cell.captions.push_back(i);
                cell.bottom = std::min(cell.bottom, double(text.bottom));
                height = std::max(height, heightOf(text));
            }
        // A field of more than 25 above captions of 10 is left out here, before it can raise the
        // common height.
        if (cell.captions.empty() || heightOf(first->place) > 2.5 * height)
            continue;
        highest = std::max(highest, heightOf(first->place));
        cells.push_back(std::move(cell));
    }
    // A text may be in several frames, one within another, but is lowered just once.
    std::vector<bool> isLowered(texts.places.size());
    for (const Cell& cell : cells) {
        // Half of the highest field is kept free above the middle, so captions over fields of one
        // row end at one height. With a bottom of 700, a middle of 600 and a highest field of 120,
        // the gap is 40. All captions of the cell move by it and keep their distances; none is
        // raised.
        const double gap = cell.bottom - (cell.middle + highest / 2);
        for (const std::size_t i : cell.captions)
            if (FixedRect& text = texts.places[i]; gap > 0 && !isLowered[i]) {
                isLowered[i] = true;
                text.top -= static_cast<Fixed>(gap);
                text.bottom -= static_cast<Fixed>(gap);
            }
    }
}

}
