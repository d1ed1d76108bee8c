/*
 * Finds the areas of a page in which boxes, their texts and a field form one answer. Frames on the
 * page are tried first; boxes outside the accepted ones are then gathered into lines that stand
 * below each other. Such a group becomes a cell when a field follows a text within it, and when it
 * looks neither like part of a table nor like the beginning of a wider line. Whether a text begins
 * within a sentence is worked out once, in the constructor, and steers several of the tests.
 * Heights grow upwards, so a top is greater than its bottom.
 */
#include "system/reading/answer_cells.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <ranges>
#include <string>

namespace os {
namespace {

class AnswerCells {
public:
    AnswerCells(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
    {
        for (std::size_t i = 0; i < texts.places.size(); ++i) {
            // Each text is looked at as a line of its own, so goesOn_ has the same indexes as
            // places and words.
            PageLine line{texts.places[i], {i}};
            noteWords(line, texts.words);
            goesOn_.push_back(line.beginsInSentence);
        }
    }

    std::vector<FixedRect> run() const
    {
        std::vector<FixedRect> cells;
        for (const FixedRect& frame : texts_.frames)
            if (isCell(frame))
                cells.push_back(frame);
        // Boxes in an accepted frame are settled and mustn't form a second cell.
        const auto isFramed = [&](const FixedRect& place) {
            return std::ranges::any_of(
                cells, [&](const FixedRect& cell) { return isIn(place, cell); });
        };
        std::vector<const TabStop*> boxes; // from the top
        for (const TabStop& stop : stops_)
            if (stop.kind != TabStop::Kind::field && !isFramed(stop.place))
                boxes.push_back(&stop);
        std::ranges::stable_sort(
            boxes, std::greater{}, [](const TabStop* stop) { return middleOf(stop->place); });
        // takeLines removes at least the first box, so this ends. A box with no line below it
        // makes no cell.
        while (!boxes.empty())
            if (const std::vector<FixedRect> lines = takeLines(boxes); lines.size() > 1) {
                const FixedRect cell = around(lines);
                if (hasAnswerWithField(cell) && !areSame(lines) && !areRowsOfTable(lines)
                    && std::ranges::none_of(
                        lines, [&](const FixedRect& line) { return hasFieldFurtherOn(line); }))
                    cells.push_back(cell);
            }
        return cells;
    }

private:
    // Its centre decides, so a place may stick out: in a cell from 0 to 100, one from 60 to 110 is
    // inside, and one from 90 to 130 isn't.
    static bool isIn(const FixedRect& place, const FixedRect& cell)
    {
        return middleOf(place) > cell.bottom && middleOf(place) < cell.top
            && centerOf(place) > cell.left && centerOf(place) < cell.right;
    }

    // There has to be at least one place, as std::ranges::min and max need an element.
    static FixedRect around(const std::vector<FixedRect>& places)
    {
        return {std::ranges::min(places, {}, &FixedRect::left).left,
            std::ranges::max(places, {}, &FixedRect::top).top,
            std::ranges::max(places, {}, &FixedRect::right).right,
            std::ranges::min(places, {}, &FixedRect::bottom).bottom};
    }

    // Whether a field stands right behind a text there, and a box does, too, or that text goes on
    // with what stands above it.
    bool hasAnswerWithField(const FixedRect& cell) const
    {
        const bool hasBox = std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return stop.kind != TabStop::Kind::field && isIn(stop.place, cell);
        });
        const auto isBeforeField = [&](const FixedRect& text) {
            return std::ranges::any_of(stops_, [&](const TabStop& stop) {
                return stop.kind == TabStop::Kind::field && isIn(stop.place, cell)
                    && isRightBehind(text, stop.place);
            });
        };
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (isIn(texts_.places[i], cell) && (hasBox || goesOn_[i])
                && isBeforeField(texts_.places[i]))
                return true;
        return false;
    }

    bool isCell(const FixedRect& frame) const
    {
        // When a narrower frame within this one has text of its own, this one merely surrounds it.
        // Asking for a narrower one also keeps a frame from counting against itself.
        const auto isCellWithin = [&](const FixedRect& other) {
            return other.right - double(other.left) < frame.right - double(frame.left)
                && isIn(other, frame) && std::ranges::any_of(texts_.places, [&](const auto& text) {
                       return isIn(text, other);
                   });
        };
        // Text that runs across a side of the frame rules it out: with a frame from 100 to 300,
        // one from 90 to 150 does.
        const auto isOverEdge = [&](const FixedRect& text) {
            return middleOf(text) > frame.bottom && middleOf(text) < frame.top
                && ((text.left < frame.left && text.right > frame.left)
                    || (text.left < frame.right && text.right > frame.right));
        };
        const auto isInside = [&](const FixedRect& place) { return isIn(place, frame); };
        return std::ranges::any_of(stops_, isInside, &TabStop::place)
            && std::ranges::any_of(texts_.places, isInside)
            && std::ranges::none_of(texts_.places, isOverEdge)
            && std::ranges::none_of(texts_.frames, isCellWithin);
    }

    // The higher of the two sets the scale: with 10, an overlap below 5 or a gap below 10 will do,
    // and a gap below 30 when `most` is 3.
    static bool isRightBehind(const FixedRect& place, const FixedRect& next, double most = 1)
    {
        const double height = std::max(heightOf(place), heightOf(next));
        const double gap = double(next.left) - place.right;
        return gap > -height / 2 && gap < most * height && isBeside(place, next);
    }

    // What follows a box as words do.
    FixedRect findLine(const FixedRect& box) const
    {
        std::vector<FixedRect> line{box};
        const auto add = [&](const FixedRect& place, double most = 1) {
            // Only what begins further right than the last piece is added, so nothing comes twice
            // and the search below ends.
            const bool isNext
                = place.left > line.back().left && isRightBehind(line.back(), place, most);
            if (isNext)
                line.push_back(place);
            return isNext;
        };
        // The rest of a sentence may stand up to three heights away, a new text only one.
        const auto addText
            = [&](std::size_t i) { return add(texts_.places[i], goesOn_[i] ? 3 : 1); };
        // Each piece that is added changes what can follow, so the search starts over after it,
        // with the texts before the stops.
        while (std::ranges::any_of(std::views::iota(std::size_t{0}, texts_.places.size()), addText)
            || std::ranges::any_of(stops_, [&](const TabStop& stop) { return add(stop.place); })) {
        }
        return around(line);
    }

    // As in a column of a table, with "[ ] on" and a day in each row.
    bool areSame(const std::vector<FixedRect>& lines) const
    {
        // Boxes and fields add nothing to the words, so lines without any text are the same, too.
        const auto wordsOf = [&](const FixedRect& line) {
            std::string words;
            for (std::size_t i = 0; i < texts_.places.size(); ++i)
                if (isIn(texts_.places[i], line))
                    words += texts_.words[i];
            return words;
        };
        const std::string first = wordsOf(lines.front());
        return std::ranges::all_of(
            lines, [&](const FixedRect& line) { return wordsOf(line) == first; });
    }

    // Whether each but the last has its fields behind it, as in an order that ends with "deliver it
    // on [   ]".
    bool areRowsOfTable(const std::vector<FixedRect>& lines) const
    {
        return std::ranges::all_of(lines, [&](const FixedRect& line) {
            bool isWithin = false, isBehind = false;
            // A field counts as within the line when it begins before the line's right edge,
            // otherwise as behind it.
            for (const TabStop& stop : stops_)
                if (stop.kind == TabStop::Kind::field && isBeside(stop.place, line))
                    (stop.place.left < line.right ? isWithin : isBehind) = true;
            // Compared by address, so the lambda has to take its lines by reference.
            const bool isLast = &line == &lines.back();
            // The last line must have fields only within it, and each of the others only behind
            // it.
            return isWithin == isLast && isBehind != isLast;
        });
    }

    // As "self-employed since" behind a tab. Below a caption or another field, it is a line of
    // theirs.
    bool hasFieldFurtherOn(const FixedRect& line) const
    {
        const FixedRect* next = nullptr;
        bool isOfLine = false, isText = false; // as "as" before another field
        const auto isBeforeField = [&](const FixedRect& text) {
            return std::ranges::any_of(stops_, [&](const TabStop& stop) {
                return stop.kind == TabStop::Kind::field && stop.place.left > text.left
                    && isRightBehind(text, stop.place);
            });
        };
        // Closes in on the nearest piece to the right. As the stops come after the texts, one of
        // them takes a text's place only when it begins further left.
        const auto isNext = [&](const FixedRect& place) {
            return place.left >= line.right && isBeside(place, line)
                && (!next || place.left < next->left);
        };
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const FixedRect& text = texts_.places[i]; isNext(text)) {
                next = &text;
                isOfLine = isText = goesOn_[i] && isBeforeField(text);
            }
        for (const TabStop& stop : stops_)
            if (isNext(stop.place)) {
                next = &stop.place;
                isOfLine = stop.kind == TabStop::Kind::field;
                isText = false;
            }
        // This also covers a line that nothing follows, so `next` is set from here on.
        if (!isOfLine)
            return false;
        const auto isAbove = [&](const FixedRect& place) {
            // With `next` 10 high and its top at 500, a place counts whose bottom is below 520 and
            // whose left edge is at most about 5 away.
            const double height = heightOf(*next);
            return middleOf(place) > next->top && double(place.bottom) - next->top < 2 * height
                && isNear(place.left, next->left, height / 2);
        };
        // When a field comes next, a text above it that has its own field right behind it is no
        // caption for this one. When a text comes next, any text above it counts.
        const auto isCaptionAbove = [&](const FixedRect& text) {
            return isAbove(text) && (isText || !isBeforeField(text));
        };
        return std::ranges::none_of(texts_.places, isCaptionAbove)
            && std::ranges::none_of(stops_, [&](const TabStop& stop) {
                   return stop.kind == TabStop::Kind::field && isAbove(stop.place);
               });
    }

    // A caption on the left means that the box begins something new and isn't a further line of
    // the group. A text that goes on within a sentence is no caption, unless it stands behind a
    // box itself.
    bool isBehindCaption(const FixedRect& box) const
    {
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const FixedRect& text = texts_.places[i]; isBeside(text, box)
                && text.right < centerOf(box) && (!goesOn_[i] || isBehindBox(text, stops_)))
                return true;
        return false;
    }

    // Of the first box and those right below it.
    std::vector<FixedRect> takeLines(std::vector<const TabStop*>& boxes) const
    {
        std::vector<FixedRect> lines;
        for (auto next = boxes.begin(); next != boxes.end();) {
            lines.push_back(findLine((*next)->place));
            // This makes `next` invalid, and the search below sets it again. Only the box that
            // begins the line leaves the list; others further along in it stay there.
            boxes.erase(next);
            const FixedRect& last = lines.back();
            next = std::ranges::find_if(boxes, [&](const TabStop* box) {
                return std::abs(double(box->place.left) - last.left) < heightOf(last) / 4
                    && double(last.bottom) - box->place.top < heightOf(last)
                    && double(last.bottom) - findLine(box->place).top < 0.45 * heightOf(last)
                    && !isBehindCaption(box->place);
            });
        }
        return lines;
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    std::vector<bool> goesOn_; // which texts begin within a sentence
};

}

std::vector<FixedRect> findAnswerCells(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    return AnswerCells{texts, stops}.run();
}

}
