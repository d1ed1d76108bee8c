/*
 * Groups the lines of text that stand right before a field into columns whose right edges and
 * fields line up, and moves the left edges of such captions to a common one. The lines are sorted
 * from the top first, since columns grow downwards and the heading is found by that order. A
 * column that begins in line already, or has something before one of its captions, stays as it is.
 * The result is written into the caller's places.
 */
#include "system/reading/aligned_captions.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <limits>

namespace os {
namespace {

class AlignedCaptions {
public:
    AlignedCaptions(PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
        , lines_{joinTexts(texts.places, stops)}
    {
        std::ranges::stable_sort(
            lines_, std::greater{}, [](const PageLine& line) { return middleOf(line.place); });
    }

    void run()
    {
        std::vector<Column> columns;
        for (const PageLine& line : lines_)
            if (const TabStop* const field = findFieldBehind(line.place)) {
                const auto isHere = [&](const Column& column) {
                    const double height = heightOf(line.place);
                    return isNear(column.captions.back()->place.right, line.place.right, height / 4)
                        && isNear(column.field, field->place.left, height / 4);
                };
                const auto column = std::ranges::find_if(columns, isHere);
                Column& own = column == columns.end() ? columns.emplace_back() : *column;
                own.field = field->place.left;
                own.captions.push_back(&line);
            }
        for (const Column& column : columns)
            align(column);
    }

private:
    struct Column {
        Fixed field = 0; // where those behind them begin
        std::vector<const PageLine*> captions = {}; // from the top
    };

    const TabStop* findFieldBehind(const FixedRect& text) const
    {
        const auto field = std::ranges::find_if(stops_, [&](const TabStop& stop) {
            return stop.kind == TabStop::Kind::field && isBeside(text, stop.place)
                && isNear(text.right, stop.place.left, heightOf(text));
        });
        return field == stops_.end() ? nullptr : &*field;
    }

    void align(const Column& column) const
    {
        const auto leftOf = [](const PageLine* line) { return line->place.left; };
        const Fixed left = leftOf(std::ranges::min(column.captions, {}, leftOf));
        // A single caption ends here, too, as it is its own leftmost.
        if (std::ranges::all_of(column.captions,
                [&](const PageLine* line) { return isNear(line->place.left, left, fixedOne); })
            || std::ranges::any_of(column.captions,
                [&](const PageLine* line) { return hasOtherBefore(line->place, left); }))
            return;
        const Fixed begin = findBegin(column, left);
        // A line may be joined from several texts, and only its first one gets the new edge.
        for (const PageLine* const line : column.captions)
            texts_.places[line->texts.front()].left = begin;
    }

    // In a sentence, words end in line with others by chance.
    bool hasOtherBefore(const FixedRect& caption, Fixed left) const
    {
        // What lies between the new edge and the caption would be covered: with `left` at 50 and a
        // caption at 120, a word from 60 to 110 counts, and one from 10 to 40 doesn't.
        const auto isBefore = [&](const FixedRect& place) {
            return place.left < caption.left && place.right > left && isBeside(caption, place);
        };
        return std::ranges::any_of(lines_, isBefore, &PageLine::place)
            || std::ranges::any_of(stops_, isBefore, &TabStop::place);
    }

    // That of the heading right above them, unless something else is on their left there.
    Fixed findBegin(const Column& column, Fixed left) const
    {
        const FixedRect &first = column.captions.front()->place,
                        &last = column.captions.back()->place;
        const PageLine* heading = nullptr;
        // The lines come from the top, so the last match is the lowest one above the column.
        for (const PageLine& line : lines_)
            if (middleOf(line.place) > first.top && line.place.left < column.field)
                heading = &line;
        if (!heading || heading->place.left >= left
            || double(heading->place.bottom) - first.top > 3 * heightOf(first))
            return left;
        // Finds what stands in the strip over which the captions would be stretched, from the
        // heading's left edge to `left`, anywhere from the heading down to the last caption.
        const auto isOnLeft = [&](const FixedRect& place) {
            return middleOf(place) < heading->place.top && middleOf(place) > last.bottom
                && place.left < left && place.right > heading->place.left;
        };
        const auto isOther
            = [&](const PageLine& line) { return &line != heading && isOnLeft(line.place); };
        return std::ranges::any_of(lines_, isOther)
                || std::ranges::any_of(stops_, isOnLeft, &TabStop::place)
            ? left
            : heading->place.left;
    }

    PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    // The columns point into this, so it mustn't be sorted again or change its size once run has
    // begun.
    std::vector<PageLine> lines_; // from the top
};

}

void beginCaptionsInLine(PageTexts& texts, const std::vector<TabStop>& stops)
{
    AlignedCaptions{texts, stops}.run();
}

}
