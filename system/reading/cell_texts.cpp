#include "system/reading/cell_texts.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <limits>

namespace os {
namespace {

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
        double width = 0, right = 0;
        for (std::size_t i = 0; i < texts.places.size(); ++i)
            if (const FixedRect& text = texts.places[i];
                isBesideCell(text, cell) && text.left >= cell.left && text.right <= cell.right) {
                lines.push_back(i);
                width += double(text.right) - text.left;
                right = std::max(right, double(text.right));
            }
        std::ranges::stable_sort(
            lines, std::greater{}, [&](std::size_t i) { return middleOf(texts.places[i]); });
        const auto areBeside = [&](std::size_t i, std::size_t k) {
            return isBeside(texts.places[i], texts.places[k]);
        };
        if (lines.size() < 2 || std::ranges::adjacent_find(lines, areBeside) != lines.end())
            continue;
        const FixedRect first = texts.places[lines.front()];
        // A frame may also be around a column of other texts.
        const auto isInLine = [&](std::size_t i) {
            const FixedRect& place = texts.places[i];
            const double near = heightOf(first) / 4;
            return std::abs(double(place.left) - first.left) < near
                || std::abs(centerOf(place) - centerOf(first)) < near;
        };
        if (!std::ranges::all_of(lines, isInLine))
            continue;
        const double middle = middleOf(fields.front()), height = heightOf(first),
                     scale = (right - first.left) / std::max(width, 1.0);
        double left = first.left;
        for (const std::size_t i : lines) {
            FixedRect& place = texts.places[i];
            const double end = left + scale * (double(place.right) - place.left);
            place = {static_cast<Fixed>(left), static_cast<Fixed>(middle + height / 2),
                static_cast<Fixed>(end), static_cast<Fixed>(middle - height / 2)};
            left = end;
        }
    }
}

void lowerCaptionsOfCells(PageTexts& texts, const std::vector<TabStop>& stops)
{
    struct Cell {
        std::vector<std::size_t> captions;
        double bottom = 0; // of the captions
        double middle = 0; // of the stops
    };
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
        if (cell.captions.empty() || heightOf(first->place) > 2.5 * height)
            continue;
        highest = std::max(highest, heightOf(first->place));
        cells.push_back(std::move(cell));
    }
    std::vector<bool> isLowered(texts.places.size());
    for (const Cell& cell : cells) {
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
