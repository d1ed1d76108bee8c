/*
 * Moves the places of texts, so that a caption which was broken off at the end of a row of boxes
 * stands behind the last box or text of that row. Lines of text and stops are first sorted into
 * rows from the top, then each row is compared with the one below it. Only the places in PageTexts
 * change; the rows and lines made here serve to decide.
 */
#include "pellumo/app/words/wrapped_captions.h"

#include "pellumo/app/words/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <utility>

namespace pellumo {
namespace {

class BoxParagraphs {
public:
    BoxParagraphs(PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , lines_{joinTexts(texts.places, stops)}
    {
        std::vector<Item> items;
        for (PageLine& line : lines_) {
            noteWords(line, texts.words);
            // Items point into lines_, so it must neither grow nor shrink from here on.
            items.push_back({line.place, &line});
        }
        for (const TabStop& stop : stops)
            items.push_back({stop.place, nullptr, stop.kind == TabStop::Kind::box});
        for (const Item& item : items)
            end_ = std::max(end_, double(item.place.right));
        findRows(std::move(items));
    }

    void run()
    {
        // A line that was moved is taken out of its row, which then begins with a box. That lets
        // it pass isRunning in the next round, so a paragraph of many rows is followed down to its
        // end. A row that is left empty fails there by its size, before its front is asked for.
        for (std::size_t i = 1; i < rows_.size(); ++i) {
            if (!isRunning(rows_[i - 1]) || !goesOn(rows_[i - 1], rows_[i]))
                continue;
            moveBehind(rows_[i - 1].items.back().place, *rows_[i].items.front().text);
            rows_[i].items.erase(rows_[i].items.begin());
        }
    }

private:
    struct Item {
        FixedRect place;
        const PageLine* text = nullptr; // null for a stop
        bool isBox = false;
    };

    struct Row {
        double left = 0, middle = 0;
        std::vector<Item> items; // from the left
    };

    // From the top.
    void findRows(std::vector<Item> items)
    {
        std::ranges::stable_sort(
            items, std::greater{}, [](const Item& item) { return middleOf(item.place); });
        for (const Item& item : items) {
            const double middle = middleOf(item.place);
            // The middle of a row is that of its highest item. With it at 700, an item 12 high
            // joins at 695, as 5 is not above 6, and begins a new row at 693.
            if (rows_.empty() || rows_.back().middle - middle > heightOf(item.place) / 2)
                rows_.push_back({0, middle, {}});
            rows_.back().items.push_back(item);
        }
        for (Row& row : rows_) {
            std::ranges::stable_sort(
                row.items, {}, [](const Item& item) { return item.place.left; });
            row.left = row.items.front().place.left;
        }
    }

    // Whether boxes and their captions follow each other as words do. In a table they are apart.
    static bool isRunning(const Row& row)
    {
        // Box and text have to take turns, with gaps of at most 1.5 times the lower height: for
        // heights of 10 and 12, up to 15.
        const auto isApart = [](const Item& item, const Item& next) {
            const double height = std::min(heightOf(item.place), heightOf(next.place));
            return item.isBox == next.isBox
                || next.place.left - double(item.place.right) > 1.5 * height;
        };
        return row.items.size() > 2 && row.items.front().isBox
            && std::ranges::all_of(
                row.items, [](const Item& item) { return item.isBox || item.text; })
            && std::ranges::adjacent_find(row.items, isApart) == row.items.end();
    }

    // Whether the last box of a row has its caption, or the rest of it, on the next line.
    bool goesOn(const Row& row, const Row& next) const
    {
        const PageLine* const text = next.items.front().text;
        if (!text || (next.items.size() > 1 && !next.items[1].isBox))
            return false;
        const double height = heightOf(text->place);
        const Item& last = row.items.back();
        // The line was full if the first word below would not have fitted behind it. With a height
        // of 10, an end at 480, a first word of 30 and the longest row ending at 500, 480 + 3 + 30
        // is 513, so the word had to wrap.
        const bool isFull = last.place.right + 0.3 * height + text->firstWord > end_;
        return std::abs(row.left - next.left) < height / 2 && row.middle - next.middle < 2 * height
            && (last.isBox || (isFull && text->beginsInSentence));
    }

    void moveBehind(const FixedRect& last, const PageLine& line)
    {
        const double height = heightOf(line.place);
        // One shift serves all texts of the line, so their distances stay. With the last item
        // ending at 200, a line that begins at 50 and is 10 high goes 200 + 3 - 50 = 153 to the
        // right.
        const auto right = static_cast<Fixed>(last.right + 0.3 * height - line.place.left);
        const auto up = static_cast<Fixed>(middleOf(last) - middleOf(line.place));
        for (const std::size_t text : line.texts) {
            FixedRect& place = texts_.places[text];
            place = {place.left + right, place.top + up, place.right + right, place.bottom + up};
        }
    }

    PageTexts& texts_;
    std::vector<PageLine> lines_;
    std::vector<Row> rows_;
    double end_ = 0; // of the longest row
};

}

void joinWrappedCaptions(PageTexts& texts, const std::vector<TabStop>& stops)
{
    BoxParagraphs{texts, stops}.run();
}

}
