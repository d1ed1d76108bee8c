/*
 * Takes the label away from headings above columns of fields, and gives it to the caption on the
 * left of the row. run() goes through pairs of rows that follow each other: findColumns() gives
 * the left edges they share, findCaption() must succeed for both, and findHeads() must give just
 * one heading for each column. If one of these fails, the lines stay as they are. The pointers to
 * lines point into the caller's vector, which is not resized here.
 */
#include "system/reading/column_heads.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>

namespace os {
namespace {

class ColumnHeads {
public:
    ColumnHeads(std::vector<PageLine>& lines, const std::vector<TabStop>& stops)
        : lines_{lines}
        , stops_{stops}
        , rows_{findRows(stops)}
    {
    }

    void run()
    {
        // Written as a sum, since size() - 1 would wrap around where there are no rows. The last
        // row is only looked at as the lower one of a pair.
        for (std::size_t i = 0; i + 1 < rows_.size(); ++i) {
            const std::vector<Fixed> columns = findColumns(rows_[i], rows_[i + 1]);
            PageLine* const caption = findCaption(rows_[i]);
            if (columns.size() < 2 || !caption || !findCaption(rows_[i + 1]))
                continue;
            const std::vector<PageLine*> heads = findHeads(rows_[i], columns);
            if (heads.size() != columns.size())
                continue;
            for (PageLine* const head : heads) {
                head->labelled.reset();
                head->isBehindLabelled = false;
            }
            // A label that the caption already has is kept; else it gets the number of the first
            // field in its row.
            if (!caption->labelled)
                caption->labelled = stops_[rows_[i].front()].number;
        }
    }

private:
    // Where fields of both rows begin, from the left: none if one of them has others.
    std::vector<Fixed> findColumns(const StopRow& row, const StopRow& next) const
    {
        std::vector<Fixed> columns;
        const FixedRect& first = stops_[row.front()].place;
        // With a field 20 high, the next row may begin up to 30 below it, and left edges count as
        // the same if they differ by less than 5.
        if (double(first.bottom) - stops_[next.front()].place.top > 1.5 * heightOf(first))
            return {};
        for (const std::size_t i : next)
            for (const std::size_t k : row)
                if (std::abs(double(stops_[i].place.left) - stops_[k].place.left)
                    < heightOf(first) / 4)
                    columns.push_back(stops_[k].place.left);
        return !columns.empty() && columns.front() == first.left ? columns : std::vector<Fixed>{};
    }

    // On the left of its first field.
    PageLine* findCaption(const StopRow& row) const
    {
        const FixedRect& first = stops_[row.front()].place;
        const auto caption = std::ranges::find_if(lines_, [&](const PageLine& line) {
            return isBeside(line.place, first) && line.place.right < centerOf(first);
        });
        return caption == lines_.end() ? nullptr : &*caption;
    }

    // Right above a row: one for each column, which it is within, and nothing else.
    std::vector<PageLine*> findHeads(const StopRow& row, const std::vector<Fixed>& columns) const
    {
        const FixedRect& first = stops_[row.front()].place;
        std::vector<PageLine*> heads;
        for (PageLine& line : lines_) {
            // The bottom of a heading 10 high may be up to 5 below the top of the field, or up to
            // 10 above it.
            const double gap = double(line.place.bottom) - first.top, height = heightOf(line.place);
            if (gap > -height / 2 && gap < height && !isBeside(line.place, first))
                heads.push_back(&line);
        }
        std::ranges::sort(heads, {}, [](const PageLine* line) { return line->place.left; });
        // With columns at 100 and 300 and headings 10 high, the first must lie between 95 and 300,
        // while the last has no limit on its right. If the numbers of headings and columns differ,
        // run() notices it by their sizes.
        for (std::size_t i = 0; i < heads.size() && i < columns.size(); ++i) {
            const FixedRect& head = heads[i]->place;
            const double end = i + 1 < columns.size() ? double(columns[i + 1])
                                                      : std::numeric_limits<double>::max();
            if (head.left < columns[i] - heightOf(head) / 2 || head.right > end
                || std::ranges::any_of(
                    stops_, [&](const TabStop& stop) { return isBeside(head, stop.place); }))
                return {};
        }
        return heads;
    }

    std::vector<PageLine>& lines_;
    const std::vector<TabStop>& stops_;
    std::vector<StopRow> rows_;
};

}

void findColumnHeads(std::vector<PageLine>& lines, const std::vector<TabStop>& stops)
{
    ColumnHeads{lines, stops}.run();
}

}
