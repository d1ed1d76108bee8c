/*
 * Finds blocks that stand side by side and ask the same things, such as two columns that both have
 * "Name" and "Town". Captions with the same words on one line form a row, and rows below each
 * other with the same columns form a group. The group's range is stretched to headings above and
 * fields below, then dropped if something runs across the columns or the same fields go on outside
 * it. What is left gives one rectangle per column. The lines have to be sorted before rows are
 * sought, as most searches here rely on their order.
 */
#include "system/reading/twin_blocks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <limits>
#include <optional>
#include <set>
#include <string>
#include <utility>

namespace os {
namespace {

// Heights grow upwards, so what is higher on the page has the larger `top`. The stops are held by
// reference and have to outlive the object.
class TwinBlocks {
public:
    TwinBlocks(const PageTexts& texts, const std::vector<TabStop>& stops)
        : stops_{stops}
        , lines_{joinTexts(texts.places, stops)}
    {
        // From the top, and from the left at the same height. `findRows`, `findTop` and
        // `addOwnFields` take the first match in this order for the nearest one.
        std::ranges::stable_sort(lines_, {}, [](const PageLine& line) {
            return std::pair{-middleOf(line.place), line.place.left};
        });
        for (const PageLine& line : lines_) {
            // Filled after the sort, as `words_[i]` has to belong to `lines_[i]`. The texts are
            // joined without spaces, which is enough for comparing them.
            std::string& words = words_.emplace_back();
            for (const std::size_t text : line.texts)
                words += texts.words[text];
        }
        rows_ = findRows();
    }

    std::vector<FixedRect> run() const
    {
        std::vector<FixedRect> blocks;
        for (auto first = rows_.begin(), end = first; first != rows_.end(); first = end) {
            std::set<std::string> different{first->words};
            // Compared with the first row of the group and not with the one before, so small
            // shifts can't add up from row to row.
            for (end = first + 1; end != rows_.end() && isNext(*first, *end); ++end)
                different.insert(end->words);
            // The same caption repeated downwards is not enough: "Name Name" above "Town Town"
            // counts as two, "Name Name" twice as one.
            if (different.size() > 1)
                addBlocks(blocks, *first, *std::prev(end));
        }
        return blocks;
    }

private:
    struct Row {
        std::string words; // of each caption
        std::vector<FixedRect> captions; // from the left
    };

    // Of captions that are there again on their line.
    std::vector<Row> findRows() const
    {
        std::vector<Row> rows;
        std::vector<bool> isTaken(lines_.size());
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            Row row{words_[i], {lines_[i].place}};
            const double height = heightOf(lines_[i].place);
            // Lines further on are no higher, so the difference of the middles can't be negative
            // and needs no absolute value. With a height of 12 they may be less than 3 apart. A
            // line already taken gets no partners and so makes no row of its own.
            for (std::size_t k = i + 1; k < lines_.size(); ++k)
                if (!isTaken[i] && words_[k] == words_[i]
                    && middleOf(lines_[i].place) - middleOf(lines_[k].place) < height / 4) {
                    row.captions.push_back(lines_[k].place);
                    isTaken[k] = true;
                }
            // A caption further right may stand a little higher and so come first in `lines_`;
            // `columnOf` needs them from the left.
            std::ranges::sort(row.captions, {}, &FixedRect::left);
            if (row.captions.size() > 1)
                rows.push_back(std::move(row));
        }
        return rows;
    }

    // Whether it is below another one, with nothing between them that belongs to all.
    bool isNext(const Row& first, const Row& row) const
    {
        const double height = heightOf(first.captions[0]);
        // "Town" may stand behind "Postcode", as far to the right for each.
        const double indent = double(row.captions[0].left) - first.captions[0].left;
        const auto isInLine = [&](const FixedRect& one, const FixedRect& other) {
            return std::abs(other.left - indent - one.left) < height / 2;
        };
        // The shift is measured at the first caption, and the others must have the same one within
        // half a height. Rows with another number of captions are not equal either.
        return indent > -height / 2 && std::ranges::equal(first.captions, row.captions, isInLine)
            && !isCrossed(first, first.captions[0].top, row.captions[0].bottom);
    }

    // Counts from 1; a place belongs to the last caption that starts no more than half a height to
    // its right. With captions at 100 and 300 and a height of 12, a left of 294 gives 2, 293 gives
    // 1 and 93 gives 0.
    static std::size_t columnOf(Fixed left, const Row& row)
    {
        const double reach = heightOf(row.captions[0]) / 2;
        std::size_t column = row.captions.size();
        while (column > 0 && left < row.captions[column - 1].left - reach)
            --column;
        return column; // 0 on the left of all
    }

    // Whether something with its middle between the two heights starts left of the first caption
    // or reaches past the start of the next column. As columns count from 1, `captions[column]` is
    // that next one; the last column has no limit on its right.
    bool isCrossed(const Row& row, Fixed top, Fixed bottom) const
    {
        const auto crosses = [&](const FixedRect& place) {
            const std::size_t column = columnOf(place.left, row);
            return middleOf(place) < top && middleOf(place) > bottom
                && (column == 0
                    || (column < row.captions.size() && place.right > row.captions[column].left));
        };
        return std::ranges::any_of(lines_, crosses, &PageLine::place)
            || std::ranges::any_of(stops_, crosses, &TabStop::place);
    }

    void addBlocks(std::vector<FixedRect>& blocks, const Row& first, const Row& last) const
    {
        const std::optional<Fixed> end = findBottom(last);
        const Fixed top = findTop(first);
        const Fixed bottom = end ? addOwnFields(first, last, top, *end) : 0;
        // This has to come before the fields are counted: it rules out stops in column 0 within
        // the range, for which the index below would wrap around. The 0 for a missing end is not
        // used, as `!end` is tested first.
        if (!end || isCrossed(first, top, bottom) || goesOn(first, top, bottom))
            return;
        std::vector<std::size_t> counts(first.captions.size()); // of fields
        for (const TabStop& stop : stops_)
            if (middleOf(stop.place) < top && middleOf(stop.place) > bottom)
                ++counts[columnOf(stop.place.left, first) - 1];
        if (std::ranges::min(counts) < 2) // a caption may have several lines
            return;
        const double reach = heightOf(first.captions[0]) / 2;
        for (std::size_t i = 0; i < first.captions.size(); ++i) {
            // The same half height as in `columnOf`, so a block begins where its column does and
            // ends where the next block begins.
            const Fixed left = first.captions[i].left - static_cast<Fixed>(reach);
            const Fixed right = i + 1 < first.captions.size()
                ? first.captions[i + 1].left - static_cast<Fixed>(reach)
                : std::numeric_limits<Fixed>::max() / 2;
            blocks.push_back({left, top, right, bottom});
        }
    }

    // The nearest stop on the line of the text that starts right of the text's own left; null if
    // there is none.
    const TabStop* findFieldBeside(const FixedRect& text) const
    {
        const TabStop* next = nullptr;
        for (const TabStop& stop : stops_)
            if (isBeside(text, stop.place) && stop.place.left > text.left
                && (!next || stop.place.left < next->place.left))
                next = &stop;
        return next;
    }

    // Whether one of them is asked something else, too, right above or below that.
    bool goesOn(const Row& row, Fixed top, Fixed bottom) const
    {
        const double height = heightOf(row.captions[0]);
        const auto isAlike = [&](const TabStop& stop, const FixedRect& field) {
            return middleOf(stop.place) < top && middleOf(stop.place) > bottom
                && isNear(stop.place.left, field.left, height / 4);
        };
        const auto isNext = [&](const FixedRect& text) {
            // The larger difference is the distance to the range, and inside it both are negative.
            // With a range from 700 down to 500 and a height of 10, a text with its bottom at 706
            // has a gap of 6 and is next to it; at 720 the gap of 20 is too much.
            const double gap = std::max(double(text.bottom) - top, double(bottom) - text.top);
            return gap > -height / 2 && gap < 1.5 * height;
        };
        // Lines may be far apart, and the next one then is as far.
        std::vector<double> middles;
        double step = 0;
        for (const Row& one : rows_)
            if (const double middle = middleOf(one.captions[0]); middle < top && middle > bottom) {
                // The smallest distance between rows within the range, leaving out those no more
                // than a height apart. Middles at 690, 660 and 640 with a height of 10 give 20, so
                // a line outside may be up to 25 from one of them.
                if (!middles.empty() && middles.back() - middle > height)
                    step = step > 0 ? std::min(step, middles.back() - middle)
                                    : middles.back() - middle;
                middles.push_back(middle);
            }
        const auto isNextLine = [&](const FixedRect& text) {
            const double middle = middleOf(text);
            return isNext(text)
                || ((middle > top || middle < bottom)
                    && std::ranges::any_of(middles,
                        [&](double one) { return std::abs(middle - one) < step + height / 2; }));
        };
        // The first line may name them in its captions, which stand above their fields there.
        const auto hasFieldAbove = [&](const FixedRect& caption) {
            // Looks for a field just above the range that starts where the caption does and has
            // the same left and right as a field inside.
            return std::ranges::any_of(stops_, [&](const TabStop& field) {
                const double gap = double(field.place.bottom) - top;
                return gap > -height / 2 && gap < 1.5 * height
                    && isNear(field.place.left, caption.left, height / 2)
                    && std::ranges::any_of(stops_, [&](const TabStop& stop) {
                           return isAlike(stop, field.place)
                               && isNear(stop.place.right, field.place.right, height / 4);
                       });
            });
        };
        if (std::ranges::all_of(row.captions, hasFieldAbove))
            return true;
        if (std::ranges::any_of(rows_, [&](const Row& one) { return isNext(one.captions[0]); }))
            return true;
        // A single line is enough if it starts like one of the captions and the field beside it
        // starts like a field inside, even if its words are not repeated.
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            const FixedRect& text = line.place;
            const TabStop* const field = findFieldBeside(text);
            return field && isNextLine(text)
                && std::ranges::any_of(row.captions,
                    [&](const FixedRect& one) { return isNear(text.left, one.left, height / 2); })
                && std::ranges::any_of(
                    stops_, [&](const TabStop& stop) { return isAlike(stop, field->place); });
        });
    }

    // Of the fields beside or below the last captions, with those that go on below them. None where
    // the captions are below their fields.
    std::optional<Fixed> findBottom(const Row& last) const
    {
        const FixedRect& caption = last.captions[0];
        const double height = heightOf(caption);
        Fixed bottom = caption.bottom;
        bool hasField = false;
        // `os::` is needed, as the member of the same name would hide the function.
        for (const StopRow& row : os::findRows(stops_)) {
            const FixedRect& place = stops_[row.front()].place;
            if (!isBeside(caption, place)) {
                if (middleOf(place) > middleOf(caption))
                    continue;
                const auto isText = [&](const PageLine& line) {
                    return middleOf(line.place) < bottom && middleOf(line.place) > place.bottom;
                };
                // A row of fields goes on the blocks if it follows within a height, can be shared
                // out evenly and has no text before it. For two captions four fields will do,
                // three will not. The first row that fails ends the search.
                if (double(bottom) - place.top > height || row.size() % last.captions.size() != 0
                    || std::ranges::any_of(lines_, isText))
                    break;
            }
            bottom = std::min(bottom, place.bottom);
            hasField = true;
        }
        return hasField ? std::optional{bottom} : std::nullopt;
    }

    // One of them may be asked more than the others, as for an account, with the caption above its
    // field. That is no further below than the last captions are.
    Fixed addOwnFields(const Row& first, const Row& last, Fixed top, Fixed bottom) const
    {
        const double height = heightOf(last.captions[0]);
        double gap = std::numeric_limits<double>::max();
        // The smallest distance from a field down to the last captions, taken from fields above
        // them. It stays at the maximum if there are none, and then nothing is added.
        for (const TabStop& stop : stops_)
            if (middleOf(stop.place) < top && stop.place.bottom > middleOf(last.captions[0]))
                gap = std::min(gap, double(stop.place.bottom) - last.captions[0].top);
        // `findTop` has gone clearly above the first captions, as it does for headings.
        const bool hasHeads = top > first.captions[0].top + height / 2;
        if (!hasHeads || gap > 2 * height)
            return bottom;
        while (true) {
            const auto caption = std::ranges::find_if(
                lines_, [&](const PageLine& line) { return middleOf(line.place) < bottom; });
            // With a gap of 4 and a height of 10, the next caption may begin up to 6.5 below the
            // bottom reached so far.
            if (caption == lines_.end() || double(bottom) - caption->place.top > gap + height / 4)
                return bottom;
            const FixedRect& text = caption->place;
            const auto isAlike = [&](const FixedRect& field) {
                // `bottom` is read anew in each round, so fields added before count as models for
                // the next one, too.
                return std::ranges::any_of(stops_, [&](const TabStop& stop) {
                    return middleOf(stop.place) < top && middleOf(stop.place) > bottom
                        && isNear(stop.place.left, field.left, height / 4)
                        && isNear(stop.place.right, field.right, height / 4);
                });
            };
            const auto field = std::ranges::find_if(stops_, [&](const TabStop& stop) {
                return stop.kind == TabStop::Kind::field && middleOf(stop.place) < text.bottom
                    && isNear(stop.place.top, text.bottom, height)
                    && isNear(stop.place.left, text.left, height / 2) && isAlike(stop.place);
            });
            if (field == stops_.end())
                return bottom;
            const Fixed end = field->place.bottom;
            const auto isOther = [&](const FixedRect& place) {
                // Compares addresses, so the caption and its field must be references into
                // `lines_` and `stops_`; copies would count as others and end the search.
                return &place != &text && &place != &field->place && middleOf(place) < bottom
                    && middleOf(place) > end;
            };
            if (std::ranges::any_of(lines_, isOther, &PageLine::place)
                || std::ranges::any_of(stops_, isOther, &TabStop::place))
                return bottom;
            // The field lies below its caption and that below the old bottom, so each round goes
            // further down until no line fits.
            bottom = end;
        }
    }

    // With a heading for each.
    Fixed findTop(const Row& first) const
    {
        const double height = heightOf(first.captions[0]);
        Fixed top = first.captions[0].top;
        // A field may be taller than the caption beside it, and the range has to take it in.
        for (const TabStop& stop : stops_)
            if (isBeside(first.captions[0], stop.place))
                top = std::max(top, stop.place.top);
        std::vector<const PageLine*> heads; // the next line above
        // Goes upwards, so the first line found above `top` is the nearest; others join it if they
        // are at its height within a quarter of a caption's height.
        for (auto line = lines_.rbegin(); line != lines_.rend(); ++line)
            if (middleOf(line->place) > top
                && (heads.empty()
                    || middleOf(line->place) - middleOf(heads[0]->place) < height / 4))
                heads.push_back(&*line);
        std::set<std::size_t> columns;
        for (const PageLine* const head : heads) {
            columns.insert(columnOf(head->place.left, first));
            // A line with a field beside it, or with one between it and the captions, is taken for
            // a caption and not for a heading.
            if (std::ranges::any_of(stops_, [&](const TabStop& stop) {
                    return isBeside(head->place, stop.place)
                        || (middleOf(stop.place) < head->place.bottom
                            && middleOf(stop.place) > top);
                }))
                return top;
        }
        // There must be one heading in each column, less than three heights above. Two headings
        // over the first of two columns leave `top` as it is. Otherwise the highest of them sets
        // it, so that all are taken in.
        return heads.size() == first.captions.size() && columns.size() == heads.size()
                && !columns.contains(0) && double(heads[0]->place.bottom) - top < 3 * height
            ? std::ranges::max(heads, {},
                [](const PageLine* head) {
                    return head->place.top;
                })->place.top
            : top;
    }

    const std::vector<TabStop>& stops_;
    std::vector<PageLine> lines_; // from the top
    std::vector<std::string> words_; // of each of them
    std::vector<Row> rows_;
};

}

std::vector<FixedRect> findTwinBlocks(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    // The object lives until the end of this statement, and the blocks are returned by value, so
    // nothing refers to it afterwards.
    return TwinBlocks{texts, stops}.run();
}

}
