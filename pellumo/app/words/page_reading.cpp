/*
 * Reads a page in stretches: the tables of fields cell by cell, and what is above, between and
 * below them as ordinary lines. Texts that stand sideways are sorted out beforehand; heads of
 * columns are laid flat and read with the rest, others are added at the end. Each stretch works
 * with numbers of its own, which are turned back into those of the whole page before its lines
 * join the result. The stops come back in reading order, and the place of each line refers to that
 * order.
 */
#include "pellumo/app/words/page_reading.h"

#include "pellumo/app/words/wrapped_captions.h"
#include "pellumo/app/words/wrapped_labels.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <unicode/utf8.h>
#include <utility>

namespace pellumo {
namespace {

// Lines and places are added in pairs, so the same index fits both. Rows are numbered on through
// all stretches.
class Parts {
public:
    Parts(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
    {
    }

    // What is above and below a table has nothing to do with its columns.
    ReadPage run()
    {
        // Counts on the tables coming from top to bottom. Without any, the last call reads the
        // whole page.
        double top = std::numeric_limits<double>::max();
        for (const FieldTable& table : findFieldTables(texts_, stops_)) {
            readBetween(top, table.top);
            readTable(table);
            top = table.bottom;
        }
        readBetween(top, std::numeric_limits<double>::lowest());
        return std::move(read_);
    }

    // To be called after run, which fills the list, and once, as it is moved out.
    std::vector<TabStop> arrangedStops() { return std::move(arranged_); }

private:
    void readBetween(double top, double bottom)
    {
        const auto isHere = [&](const FixedRect& place) {
            // One border is included and the other isn't, so a text right on it is read once. What
            // has its middle within a table is left to readTable.
            return middleOf(place) < top && middleOf(place) >= bottom;
        };
        PageTexts texts;
        std::vector<std::size_t> numbers;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (isHere(texts_.places[i])) {
                numbers.push_back(i);
                texts.places.push_back(texts_.places[i]);
                texts.drawn.push_back(texts_.drawn[i]);
                texts.words.push_back(i < texts_.words.size() ? texts_.words[i] : "");
            }
        std::vector<TabStop> stops;
        std::vector<std::size_t> numbersOfStops;
        for (const TabStop& stop : stops_)
            if (isHere(stop.place)) {
                numbersOfStops.push_back(stop.number);
                stops.push_back(stop);
                // The stop gets its number within the stretch; the one it had is kept in
                // numbersOfStops.
                stops.back().number = stops.size() - 1;
            }
        joinWrappedCaptions(texts, stops);
        straightenLabels(texts, stops);
        std::vector<PageLine> lines = joinTexts(texts.places, stops);
        for (PageLine& line : lines)
            noteWords(line, texts.words);
        lines = readLines(
            std::move(lines), texts.drawn, stops, bottom == std::numeric_limits<double>::lowest());
        // Only now, because readLines still looks up drawn by the numbers of the stretch.
        for (PageLine& line : lines)
            for (std::size_t& text : line.texts)
                text = numbers[text];
        const std::vector<TextPlace> places = arrangePage(stops, lines);
        const std::size_t firstRow = nextRow_;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            PageLine& line = lines[i];
            // If five rows are taken, rows 1 to 3 become 6 to 8 and the next free one is 9.
            // firstRow must stay fixed while nextRow_ moves on.
            line.row += firstRow;
            nextRow_ = std::max(nextRow_, line.row + 1);
            if (line.labelled)
                line.labelled = numbersOfStops[*line.labelled];
            read_.lines.push_back(std::move(line));
            read_.places.push_back(places[i]);
            // Shifts the place behind the stops of earlier stretches, so it has to happen before
            // this stretch adds its own below.
            read_.places.back().stop += arranged_.size();
        }
        // Goes by the number that each stop carries, so the order that stops has by now is kept,
        // while the stop itself is taken as it was given.
        for (const TabStop& stop : stops)
            arranged_.push_back(stops_[numbersOfStops[stop.number]]);
    }

    void readTable(const FieldTable& table)
    {
        for (const FieldTable::Cell& cell : table.cells) {
            if (cell.stop) {
                arranged_.push_back(stops_[*cell.stop]);
                continue;
            }
            for (const std::size_t text : cell.texts) {
                // The texts of a cell share a row, and their place is the count of stops so far,
                // which puts them before the next stop.
                read_.lines.push_back({texts_.places[text], {text}, nextRow_});
                read_.lines.back().isInCell = true;
                read_.places.push_back({arranged_.size()});
            }
            ++nextRow_;
        }
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    ReadPage read_;
    std::vector<TabStop> arranged_;
    std::size_t nextRow_ = 0;
};

bool isSideways(const PageTexts& texts, std::size_t i)
{
    const FixedRect& place = texts.places[i];
    const auto isLetter = [](char byte) { return !U8_IS_TRAIL(byte); };
    // Counts characters and not bytes. Four of them in a place 10 wide and 25 high are sideways;
    // three aren't, as short words in narrow places may just be tall.
    return i < texts.words.size() && std::ranges::count_if(texts.words[i], isLetter) > 3
        && heightOf(place) > 2 * (double(place.right) - place.left);
}

// Heads of narrow columns stand beside each other, right above the first row. Beside the lines of a
// margin there are others.
bool isSidewaysHead(const PageTexts& texts, const std::vector<TabStop>& stops, std::size_t i)
{
    const FixedRect& head = texts.places[i];
    // The text is turned, so its width is the height of its letters.
    const double height = double(head.right) - head.left; // of its letters
    bool hasRow = false, hasNext = false, hasLineBeside = false;
    const auto lookAt = [&](const FixedRect& place) {
        // For a head from 100 to 200 with letters 10 high, a text from 85 to 95 is the row below.
        // One with its middle between 160 and 200 stands beside it, and lower ones don't count.
        const double above = middleOf(place) - head.bottom;
        hasRow |= above < 0 && double(head.bottom) - place.top < 2 * height;
        hasLineBeside |= above > 0.6 * heightOf(head) && above < heightOf(head);
    };
    for (const TabStop& stop : stops)
        lookAt(stop.place);
    for (std::size_t k = 0; k < texts.places.size(); ++k) {
        const FixedRect& place = texts.places[k];
        if (!isSideways(texts, k))
            lookAt(place);
        else if (k != i)
            hasNext |= std::abs(double(place.bottom) - head.bottom) < height / 2
                && std::abs(double(place.left) - head.left) < heightOf(head) + 4 * height;
    }
    return hasRow && hasNext && !hasLineBeside;
}

}

ReadPage readPage(const PageTexts& texts, std::vector<TabStop>& stops)
{
    // A number that stands sideways in the margin is between no label and its field.
    PageTexts upright;
    std::vector<std::size_t> numbers, sideways;
    for (std::size_t i = 0; i < texts.places.size(); ++i) {
        const std::string words = i < texts.words.size() ? texts.words[i] : "";
        FixedRect place = texts.places[i];
        if (isSideways(texts, i)) {
            if (!isSidewaysHead(texts, stops, i)) {
                sideways.push_back(i);
                continue;
            }
            // Shrinks the head to a square at its lower end: 10 wide and from 100 to 200 becomes
            // 100 to 110. So it is read right above its column and doesn't reach into lines
            // further up.
            place.top = place.bottom + place.right - place.left;
        }
        numbers.push_back(i);
        upright.places.push_back(place);
        upright.drawn.push_back(texts.drawn[i]);
        upright.words.push_back(words);
    }
    Parts reader{upright, stops};
    ReadPage read = reader.run();
    // The reader refers to stops, so this must follow run, and the reader is of no use afterwards.
    stops = reader.arrangedStops();
    std::size_t lastRow = 0;
    for (PageLine& line : read.lines) {
        lastRow = std::max(lastRow, line.row);
        for (std::size_t& text : line.texts)
            text = numbers[text];
    }
    // Each gets a row of its own after the last one, and a place behind all stops.
    for (const std::size_t i : sideways) {
        read.lines.push_back({texts.places[i], {i}, ++lastRow});
        read.places.push_back({stops.size()});
    }
    return read;
}

}
