/*
 * Finds places where a page splits into two parts side by side, and gives a rectangle for each
 * part, the width of the strip between them and a measure of the white around them. The
 * constructor gathers lines of text and stops, sorted from the top, and takes the median line
 * height as the unit of distance. run() tries the left edges of these items, cut() breaks the page
 * where something reaches across such an edge, and addRun() turns the stretches in between into
 * pairs. Heights grow upwards, so a top is greater than a bottom. The pairs may overlap, as
 * several tops and ends are combined.
 */
#include "system/reading/side_blocks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <ranges>
#include <set>
#include <utility>

namespace os {
namespace {

class BlockFinder {
public:
    BlockFinder(const PageTexts& texts, const std::vector<TabStop>& stops)
    {
        std::vector<double> heights;
        for (const PageLine& line : joinTexts(texts.places, stops)) {
            items_.push_back({line.place});
            heights.push_back(heightOf(line.place));
        }
        // Without a line there is no height to measure by. The stops are then left out too, so
        // items_ stays empty and run() returns nothing.
        if (heights.empty())
            return;
        height_ = medianOf(std::move(heights));
        for (const TabStop& stop : stops)
            items_.push_back({stop.place, true});
        // cut() closes a stretch when it meets a crossing item, and addRun() compares an item with
        // the last line alone, so both need this order.
        std::ranges::stable_sort(
            items_, std::greater{}, [](const Item& item) { return middleOf(item.place); });
    }

    std::vector<SideBlocks> run()
    {
        std::vector<Fixed> starts;
        for (const Item& item : items_)
            starts.push_back(item.place.left);
        std::ranges::sort(starts);
        double last = std::numeric_limits<double>::lowest();
        // The distance is taken from the last cut and not from the last edge. With a height of 10,
        // edges at 100, 104 and 106 give cuts at 100 and 106.
        for (const Fixed start : starts)
            if (start - last > height_ / 2) {
                last = start;
                cut(start);
            }
        return std::move(found_);
    }

private:
    struct Item {
        FixedRect place;
        bool isStop = false;
    };

    // Between the things that reach from one side to the other
    void cut(Fixed start)
    {
        const auto isRight = [&](const FixedRect& place) { return place.left >= start; };
        // An item that ends within half a line height of the start counts as crossing, so a strip
        // is wider than that.
        const auto isLeft
            = [&](const FixedRect& place) { return place.right < start - height_ / 2; };
        std::vector<Item> run;
        double crossed = std::numeric_limits<double>::max(); // the end of the last one
        for (const Item& item : items_)
            if (!isRight(item.place) && !isLeft(item.place)) {
                // Others of its line are in no block.
                std::erase_if(
                    run, [&](const Item& one) { return middleOf(one.place) < item.place.top; });
                addRun(run, start);
                run.clear();
                // Later items whose middle is not below the lowest crossing bottom so far are
                // skipped, as they stand beside something that reaches across.
                crossed = std::min<double>(crossed, item.place.bottom);
            } else if (middleOf(item.place) < crossed) {
                run.push_back(item);
            }
        addRun(run, start);
    }

    void addRun(const std::vector<Item>& run, Fixed start)
    {
        // The lines, where both sides are white between them
        struct Line {
            Fixed top = 0, bottom = 0;
            bool hasLeft = false, hasRight = false;
            std::size_t count = 0;
            std::vector<Fixed> stops; // where they begin
        };
        std::vector<Line> lines;
        for (const auto& [place, isStop] : run) {
            // The middle 60 percent of an item decides its line. With a height of 10, an item at
            // 100 covers 103 to 97; one at 96 begins at 99 and joins it, one at 93 begins at 96
            // and opens a new line.
            const auto top = static_cast<Fixed>(middleOf(place) + 0.3 * heightOf(place));
            const auto bottom = static_cast<Fixed>(middleOf(place) - 0.3 * heightOf(place));
            if (lines.empty() || top < lines.back().bottom)
                lines.push_back({top, bottom});
            Line& line = lines.back();
            line.top = std::max(line.top, top);
            line.bottom = std::min(line.bottom, bottom);
            (place.left >= start ? line.hasRight : line.hasLeft) = true;
            if (isStop)
                line.stops.push_back(place.left);
            ++line.count;
        }
        const auto firstRight = std::ranges::find(lines, true, &Line::hasRight) - lines.begin();
        const auto firstLeft = std::ranges::find(lines, true, &Line::hasLeft) - lines.begin();
        const std::ptrdiff_t size = std::ssize(lines);
        if (firstRight == size || firstLeft == size)
            return;
        // One past the last line that has this side. With 5 lines and the last such line at index
        // 3, the reverse search gives 1, and 5 - 1 = 4.
        const auto endOf = [&](bool Line::*has) {
            return size - (std::find_if(lines.rbegin(), lines.rend(), [&](const Line& line) {
                return line.*has;
            }) - lines.rbegin());
        };
        const auto endRight = endOf(&Line::hasRight), endLeft = endOf(&Line::hasLeft);
        const auto gapAbove = [&](std::ptrdiff_t i) {
            return i == 0 || i == size
                ? 3 * height_
                : std::min<double>(lines[i - 1].bottom - lines[i].top, 3 * height_);
        };
        // Of a table; captions of fields are fewer
        const auto isHead = [&](std::ptrdiff_t i) {
            return i < size && lines[i].hasLeft && lines[i].hasRight && lines[i].stops.empty()
                && lines[i].count > 2;
        };
        // Rows continue each other when their stops pair off by left edge. Two lines without stops
        // match as well, so isEndOfTable() has to ask for more than two stops.
        const auto isNextRow = [&](std::ptrdiff_t i) {
            return std::ranges::is_permutation(lines[i - 1].stops, lines[i].stops,
                [&](Fixed one, Fixed other) { return isNear(one, other, height_ / 4); });
        };
        const auto isEndOfTable = [&](std::ptrdiff_t i) {
            return i > 1 && i < size && lines[i - 1].stops.size() > 2 && isNextRow(i - 1)
                && !isNextRow(i);
        };
        // As "Your details" and "Your journey", and unlike the captions of two fields
        const auto hasText = [](const Line& line) { return line.count > line.stops.size(); };
        const auto isPairOfHeads = [&](std::ptrdiff_t i) {
            return i > 0 && i + 1 < size && lines[i].hasLeft && lines[i].hasRight
                && lines[i].stops.empty() && lines[i].count == 2 && hasText(lines[i - 1])
                && hasText(lines[i + 1]) && gapAbove(i) > gapAbove(i + 1);
        };
        std::set<std::ptrdiff_t> tops, ends;
        const auto common = std::max(firstLeft, firstRight),
                   commonEnd = std::min(endRight, endLeft);
        if (commonEnd - common < 2)
            return;
        // Blocks end where their last lines do, or at a wider gap.
        for (std::ptrdiff_t i = 0; i <= size; ++i) {
            // The neighbouring gaps, without those at the edges of the run, whose three line
            // heights are not measured and would hide a real gap next to them.
            const double most
                = std::max(i < 2 ? 0 : gapAbove(i - 1), i + 1 >= size ? 0 : gapAbove(i + 1));
            const bool isEdge = i == 0 || i == size;
            // Captions may be as far from the fields above them.
            if (i == common
                || ((isEdge || isEndOfTable(i) || isPairOfHeads(i) || gapAbove(i) > most + height_)
                    && i < commonEnd - 1))
                tops.insert(i);
            if (i == commonEnd
                || ((isEdge || isHead(i) || gapAbove(i) > most + height_ / 4) && i > common + 1))
                ends.insert(i);
        }
        for (const auto top : tops)
            for (const auto end : ends) {
                // Tops and ends come from separate sets, so an end may lie above its top; a pair
                // needs two lines at least.
                if (end <= top + 1)
                    continue;
                const std::ranges::subrange inside{lines.begin() + top, lines.begin() + end};
                if (std::ranges::none_of(inside, &Line::hasLeft)
                    || std::ranges::none_of(inside, &Line::hasRight))
                    continue;
                constexpr Fixed far = std::numeric_limits<Fixed>::max() / 2;
                const Fixed upper = lines[top].top + static_cast<Fixed>(height_),
                            lower = lines[end - 1].bottom - static_cast<Fixed>(height_);
                const Fixed edge = start - static_cast<Fixed>(height_ / 4);
                const Fixed a = top > 0 ? (lines[top - 1].bottom + lines[top].top) / 2 : upper;
                const Fixed b = end < size ? (lines[end - 1].bottom + lines[end].top) / 2 : lower;
                Fixed right = std::numeric_limits<Fixed>::min();
                for (const auto& [place, isStop] : run)
                    if (place.left < start && middleOf(place) < a && middleOf(place) > b)
                        right = std::max(right, place.right);
                const double strip = std::min(double(start) - right, 4 * height_);
                const double most = 1.5 * height_, above = std::min(gapAbove(top), most),
                             below = isHead(end) ? most : std::min(gapAbove(end), most);
                // The last value is more than the white above and below: the strip adds to it, and
                // each line takes off a little. With a height of 10, gaps of 8 and 30, a strip of
                // 20 and 6 lines, it is 8 + 15 + 20 - 3 = 40.
                found_.push_back({{-far, a, edge, b}, {edge, a, far, b}, strip,
                    above + below + strip - 0.05 * height_ * static_cast<double>(end - top)});
            }
    }

    double height_ = 0;
    std::vector<Item> items_; // from the top
    std::vector<SideBlocks> found_;
};

}

std::vector<SideBlocks> findSideBlocks(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    return BlockFinder{texts, stops}.run();
}

}
