#include "system/reading/field_tables.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>
#include <set>
#include <span>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <utility>

namespace os {
namespace {

using Cell = FieldTable::Cell;

struct Column {
    double left = 0, right = 0;
    std::optional<TabStop::Kind> stops = std::nullopt; // which all are of this kind
    std::vector<std::size_t> head = {}, texts = {}; // from the top
    double told = 0; // from where on its cells are told
};

// Fields may have been drawn by hand, a little aside of each other.
constexpr double aside = 2.5 * fixedOne;

bool isOver(const FixedRect& text, const Column& column)
{
    return text.left < column.right - aside && text.right > column.left + aside;
}

// How far a text is out of line with a column: at its left or right side, or in its middle.
double missOf(const FixedRect& text, const Column& column)
{
    return std::min({std::abs(text.left - column.left), std::abs(text.right - column.right),
        std::abs(centerOf(text) - (column.left + column.right) / 2)});
}

class Finder {
public:
    Finder(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
    {
    }

    std::vector<FieldTable> run()
    {
        const std::vector<StopRow> rows = findRows(stops_);
        gaps_.assign(rows.size(), 0);
        for (std::size_t row = 1; row < rows.size(); ++row)
            gaps_[row] = findGapAbove(rows, row);
        std::vector<FieldTable> found;
        const auto isShorter
            = [](const StopRow& one, const StopRow& other) { return one.size() < other.size(); };
        const auto add = [&](std::size_t first, std::size_t end, bool isLast, bool isGrid) {
            std::optional<FieldTable> table
                = read(std::span{rows}.subspan(first, end - first), isGrid);
            std::size_t sums = end;
            const std::size_t most
                = std::max_element(&rows[first], &rows[first] + (end - first), isShorter)->size();
            if (!table && end > first + 2 && rows[first].size() < most)
                table = read(
                    std::span{rows}.subspan(first + 1, end - first - 1), isGrid, &rows[first]);
            // Sums may lack what the other rows tell, as a price.
            while (!table && sums > first + 2 && end - sums < 3 && rows[sums - 1].size() < most)
                table = read(std::span{rows}.subspan(first, --sums - first), isGrid);
            if (isLast && end < rows.size() && !isApart(rows, first, end))
                ++end;
            for (; table && sums < end; ++sums)
                addSums(*table, rows[sums]);
            const bool isNext = table && (found.empty() || found.back().bottom >= table->top);
            if (isNext)
                found.push_back(std::move(*table));
            return isNext;
        };
        for (std::size_t first = 0, end = 0, endOfGrid = 0; first < rows.size(); first = end) {
            if (first >= endOfGrid) {
                endOfGrid = findEndOfGrid(rows, first);
                if (endOfGrid > first && add(first, endOfGrid, true, true)) {
                    end = endOfGrid;
                    continue;
                }
            }
            end = first + 1;
            std::vector<Column> columns;
            if (hasLabelsBelow(rows[first]) || !joinColumns(columns, rows[first]))
                continue;
            while (end < rows.size() && !hasLabelsBelow(rows[end]) && !isApart(rows, first, end)
                && !hasTextInColumn(columns, rows[end]) && joinColumns(columns, rows[end]))
                ++end;
            const bool isOneRow = end == first + 1;
            for (std::size_t next = first; first < end && (columns.size() > 1 || !isOneRow);
                 first = next) {
                while (++next < end && !hasHeadsBetween(rows[next - 1], rows[next])) { }
                // A label may be above or below each field of several rows.
                if (next == first + 1 && !isOneRow)
                    continue;
                add(first, next, next == end, false);
            }
        }
        return found;
    }

private:
    using PlacedCells = std::vector<std::pair<double, Cell>>; // by where in their row they are told
    using CellTexts = std::vector<std::vector<std::size_t>>; // of a column, in each row

    // Behind the rows of a table whose first ones have other fields each, but none has all, as an
    // order of shirts that don't come in each size; `first` where there is no such table. Each row
    // has a name.
    std::size_t findEndOfGrid(const std::vector<StopRow>& rows, std::size_t first) const
    {
        std::vector<Column> columns;
        bool hasHoles = false;
        std::size_t end = first;
        for (; end < rows.size(); ++end) {
            std::vector<Column> joined = columns;
            if (!joinColumns(joined, rows[end], true) || !hasName(rows[end])
                || (end > first
                    && (isApart(rows, first, end) || hasTextInColumn(columns, rows[end])
                        || hasHeadsBetween(rows[end - 1], rows[end])))
                || hasLabelsBelow(rows[end]))
                break;
            std::vector<Column> more{
                joined.begin() + static_cast<std::ptrdiff_t>(columns.size()), joined.end()};
            for (Column& column : more)
                column.left -= 2 * aside; // no field begins right behind the longest name
            if (!more.empty() && std::any_of(&rows[first], &rows[end], [&](const StopRow& row) {
                    return hasTextInColumn(more, row);
                }))
                break;
            columns = std::move(joined);
            hasHoles = hasHoles || (!more.empty() && rows[end].size() < columns.size());
        }
        return hasHoles ? end : first;
    }

    // Whether a row has its stops in these columns, or in all of them and more, as where another
    // row has a hole. In a grid, each row may have one.
    bool joinColumns(std::vector<Column>& columns, const StopRow& row, bool isGrid = false) const
    {
        std::vector<Column> more;
        for (const std::size_t i : row) {
            const FixedRect& place = stops_[i].place;
            const auto isHere = [&](const Column& column) {
                constexpr double miss = 2 * aside;
                return stops_[i].kind == column.stops && std::abs(place.left - column.left) < miss
                    && std::abs(place.right - column.right) < miss;
            };
            if (std::ranges::any_of(columns, isHere))
                continue;
            if (stops_[i].kind == TabStop::Kind::button
                || std::ranges::any_of(
                    columns, [&](const Column& column) { return isOver(place, column); }))
                return false;
            more.push_back({double(place.left), double(place.right), stops_[i].kind});
        }
        if (!isGrid && !more.empty() && row.size() != columns.size() + more.size())
            return false;
        columns.insert(columns.end(), more.begin(), more.end());
        return true;
    }

    // On its left, as "Hotel" in a list of costs.
    bool hasName(const StopRow& row) const
    {
        const FixedRect& first = stops_[row.front()].place;
        return std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
            return isBeside(text, first) && text.right < first.left + aside;
        });
    }

    // As the sum below a table, whose name stands in the place of other fields.
    bool hasTextInColumn(const std::vector<Column>& columns, const StopRow& row) const
    {
        return std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
            return isBeside(text, stops_[row.front()].place)
                && std::ranges::any_of(
                    columns, [&](const Column& column) { return isOver(text, column); });
        });
    }

    // Whether a row is no more of the table that begins with the first one: the number of a page
    // may stand below the last column, and other fields behind an empty line, each with its
    // caption.
    bool isApart(const std::vector<StopRow>& rows, std::size_t first, std::size_t next) const
    {
        double height = 0;
        for (const std::size_t row : {next - 1, next})
            for (const std::size_t i : rows[row])
                height = std::max(height, heightOf(stops_[i].place));
        std::size_t most = rows[first].size();
        double widest = 0.4 * height;
        if (next - first == 1 && next + 1 < rows.size())
            widest = std::max(widest, gaps_[next + 1]);
        for (std::size_t row = first + 1; row < next; ++row) {
            most = std::max(most, rows[row].size());
            widest = std::max(widest, gaps_[row]);
        }
        return rows[next].size() < most
            && (gaps_[next] > 5 * height
                || (hasName(rows[next]) && gaps_[next] > widest + 0.4 * height));
    }

    // Nothing stands in it.
    double findGapAbove(const std::vector<StopRow>& rows, std::size_t row) const
    {
        const FixedRect &above = stops_[rows[row - 1].front()].place,
                        &below = stops_[rows[row].front()].place;
        double bottom = above.bottom;
        for (const FixedRect& text : texts_.places)
            if (middleOf(text) < above.bottom && middleOf(text) > below.top)
                bottom = std::min(bottom, double(text.bottom));
        return bottom - below.top;
    }

    // Tables of the same columns may stand below each other, as in questionnaires.
    bool hasHeadsBetween(const StopRow& row, const StopRow& next) const
    {
        const double top = middleOf(stops_[row.front()].place);
        const double bottom = middleOf(stops_[next.front()].place);
        return std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
            const double middle = middleOf(text);
            return middle < top && middle > bottom && std::ranges::any_of(next, [&](std::size_t i) {
                const FixedRect& place = stops_[i].place;
                return isOver(text, {double(place.left), double(place.right)});
            });
        });
    }

    // And not those of the next fields, nor the heads of a table with more columns.
    bool hasLabelsBelow(const StopRow& row) const
    {
        return std::ranges::all_of(row, [&](std::size_t i) {
            const FixedRect& field = stops_[i].place;
            return std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
                const double height = heightOf(text), gap = double(field.bottom) - text.top;
                return gap > -height / 2 && gap < height
                    && std::abs(double(text.left) - field.left) < height
                    && std::ranges::none_of(texts_.places,
                        [&](const FixedRect& other) {
                            return std::abs(middleOf(other) - middleOf(text)) < height / 2
                                && other.left - double(text.right) > height
                                && other.right < field.right;
                        })
                    && std::ranges::none_of(stops_, [&](const TabStop& next) {
                           return isAboveOrBelow(next.place, text) && next.place.top < text.top
                               && double(text.bottom) - next.place.top < std::max(gap, height / 2);
                       });
            });
        });
    }

    // What was carried over from the last page may stand above the other rows.
    std::optional<FieldTable> read(
        std::span<const StopRow> rows, bool isGrid = false, const StopRow* carried = nullptr)
    {
        rows_ = rows;
        carried_ = carried;
        columns_.clear();
        hasSharedHeads_ = false;
        top_ = std::numeric_limits<double>::lowest();
        bottom_ = std::numeric_limits<double>::max();
        for (const std::size_t i : carried ? *carried : rows.front())
            top_ = std::max(top_, double(stops_[i].place.top));
        for (const std::size_t i : rows.back()) {
            const FixedRect& stop = stops_[i].place;
            bottom_ = std::min(bottom_, double(stop.bottom));
            // Boxes may stand a little higher than what their row is for.
            for (const FixedRect& text : texts_.places)
                if (isBeside(text, stop))
                    bottom_ = std::min(bottom_, middleOf(text) - 1);
        }
        if (!findColumns(isGrid) || haveBoxesOwnWords())
            return std::nullopt;
        // One field behind each text is found without its table.
        const bool hasOneField = countStops() == 1;
        if (hasOneField && (columns_.size() == 1 || !columns_.front().stops))
            return std::nullopt;
        const std::vector<Column> apart = columns_;
        if (!findHeads() && !(joinNames(apart) && findHeads()))
            return std::nullopt;
        addLastLines();
        FieldTable table{headTop_, bottom_};
        const bool isOneRow = rows.size() == 1; // which has a label above each field
        if (isOneRow && !hasLongLabels())
            return std::nullopt;
        // Who hears a row takes the fields behind what it is for. So are those before that told.
        const std::size_t names = isOneRow ? 0 : findNamesBehindFields();
        // A dash or a unit between two fields has no head, either.
        const bool hasHeads = !names_ || !names_->head.empty() || isName(columns_.front())
            || names > 0 || (!isOneRow && countDifferent(names_->texts) == 1)
            || (isBoxList() && isName(columns_[1]) && !columns_[0].head.empty()); // over its box

        if (!hasHeads || (hasOneField && names == 0))
            return std::nullopt;
        const bool isRepeated = tellBehindNames(names);
        const bool isWithEachField = isOneRow || names > 0 || hasSharedHeads_ || areAlike();
        for (const Column& column : columns_)
            if (!column.head.empty() && !(isWithEachField && column.stops))
                table.cells.push_back({column.head});
        std::vector<CellTexts> texts; // of each column
        for (const Column& column : columns_)
            texts.push_back(splitIntoRows(column.texts));
        // What stands beside some rows only belongs to the rest of the page. A sum has no name.
        for (std::size_t i = 1; i < columns_.size(); ++i)
            if (!columns_[i].stops && !isRepeated
                && std::any_of(texts[i].begin(), texts[i].end() - (i == names ? 1 : 0),
                    [](const auto& cell) { return cell.empty(); }))
                return std::nullopt;
        if (carried && !addCarried(table))
            return std::nullopt;
        addRows(table, texts, isWithEachField);
        return isAlone(table) ? std::optional{std::move(table)} : std::nullopt;
    }

    void addRows(FieldTable& table, std::vector<CellTexts>& texts, bool isWithEachField) const
    {
        std::vector<bool> areNamed(rows_.size());
        for (const CellTexts& column : texts)
            for (std::size_t row = 0; row < column.size(); ++row)
                areNamed[row] = areNamed[row] || !column[row].empty();
        for (std::size_t row = 0, end = 0; row < rows_.size(); row = end) {
            for (end = row + 1; areNamed[row] && end < rows_.size() && isNextLine(end, areNamed);)
                ++end;
            // Nobody can count to a column where others have no field, or several.
            const bool isUneven = std::cmp_less(rows_[row].size(), countStops()) || end > row + 1;
            std::size_t next = 0;
            PlacedCells cells;
            for (std::size_t i = 0; i < columns_.size(); ++i)
                if (!columns_[i].stops) {
                    // The title of the next rows may stand above the first one's name.
                    for (auto first = texts[i][row].begin(), end = texts[i][row].end();
                         first != end;) {
                        const auto last = std::adjacent_find(
                            first, end, [&](std::size_t text, std::size_t next) {
                                return distanceBetween(text, next)
                                    > 1.4 * heightOf(texts_.places[next]);
                            });
                        const auto next = last == end ? end : last + 1;
                        cells.push_back({columns_[i].left, {{first, next}}});
                        first = next;
                    }
                } else if (next < rows_[row].size()
                    && isOver(stops_[rows_[row][next]].place, columns_[i])) {
                    const bool isNamed = isTick(columns_[i]); // by the words behind it
                    if (!isNamed && (isWithEachField || isUneven || (carried_ && row == 0)))
                        cells.push_back({columns_[i].told, {columns_[i].head}});
                    else if (!isNamed && row > 0 && next == 0
                        && !areNamed[row]) // else no ear hears its end
                        cells.push_back({columns_[i].told, {findWholeHead(columns_[i])}});
                    for (std::size_t line = row; line < end; ++line)
                        cells.push_back({columns_[i].told, {{}, rows_[line][next]}});
                    ++next;
                }
            addRow(table, std::move(cells));
        }
    }

    // With lines that stand above the heads of all others
    std::vector<std::size_t> findWholeHead(const Column& column) const
    {
        std::vector<std::size_t> head = column.head;
        for (std::size_t i = 0; !head.empty() && i < texts_.places.size(); ++i)
            if (distanceBetween(i, head.front()) > heightOf(texts_.places[i]) / 2
                && goesOn(i, head.front())) {
                head.insert(head.begin(), i);
                i = 0;
            }
        return head;
    }

    // Whether a row is the next line of the answers above it, as that of two people's addresses:
    // nothing says what else it is for, and it is nearer to them than other rows are.
    bool isNextLine(std::size_t row, const std::vector<bool>& areNamed) const
    {
        const auto gapAbove = [&](std::size_t i) {
            return double(stops_[rows_[i - 1][0]].place.bottom) - stops_[rows_[i][0]].place.top;
        };
        const double width = columns_.back().right - columns_.back().left;
        const double least = gapAbove(row) + heightOf(stops_[rows_[row][0]].place) / 4;
        const auto isAlike = [&](const Column& column) {
            return !column.stops
                || (column.stops == TabStop::Kind::field
                    && std::abs(column.right - column.left - width) < 2 * aside);
        };
        if (areNamed[row] || countStops() < 2 || !std::ranges::all_of(columns_, isAlike)
            || std::cmp_not_equal(rows_[row].size(), countStops())
            || rows_[row - 1].size() != rows_[row].size())
            return false;
        for (std::size_t i = 1; i < rows_.size(); ++i)
            if (areNamed[i] && gapAbove(i) < least)
                return false;
        return true;
    }

    // The column that tells the rows apart, if fields stand before it; 0 where none do. A box
    // before its text is told so everywhere.
    std::size_t findNamesBehindFields() const
    {
        const auto names
            = std::ranges::find(columns_, std::optional<TabStop::Kind>{}, &Column::stops);
        if (names == columns_.end() || isBoxList())
            return 0;
        return countDifferent(names->texts) == rows_.size()
            ? static_cast<std::size_t>(names - columns_.begin())
            : 0;
    }

    // Fields that stand before what they are for are told behind that. Such columns may be there
    // again, as "Number", "Drinks", "Number", "Food"; returns whether they are.
    bool tellBehindNames(std::size_t names)
    {
        for (Column& column : columns_)
            column.told = column.left;
        if (names == 0)
            return false;
        const auto isText = [](const Column& column) { return !column.stops; };
        const auto begin = columns_.begin();
        const auto end
            = std::find_if_not(begin + static_cast<std::ptrdiff_t>(names), columns_.end(), isText);
        const auto width = static_cast<std::size_t>(end - begin);
        bool isRepeated = columns_.size() > width && columns_.size() % width == 0;
        for (std::size_t i = width; isRepeated && i < columns_.size(); ++i)
            isRepeated = columns_[i - width].stops == columns_[i].stops
                && (i % width != names || countDifferent(columns_[i].texts) > rows_.size() / 2);
        for (std::size_t i = 0; i < (isRepeated ? columns_.size() : width); ++i)
            if (columns_[i].stops)
                columns_[i].told = columns_[i - i % width + width - 1].right;
        return isRepeated;
    }

    bool isBoxList() const
    {
        return columns_.front().stops == TabStop::Kind::box
            && std::ranges::count(columns_, TabStop::Kind::box, &Column::stops) == 1;
    }

    // The cells of a column
    std::size_t countDifferent(const std::vector<std::size_t>& texts) const
    {
        std::set<std::string> different;
        for (const std::vector<std::size_t>& cell : splitIntoRows(texts)) {
            std::string words;
            for (const std::size_t text : cell)
                words += text < texts_.words.size() ? texts_.words[text] : "";
            different.insert(std::move(words));
        }
        return different.size();
    }

    bool isCarried(const FixedRect& text) const
    {
        return carried_ && isBeside(text, stops_[carried_->front()].place);
    }

    bool addCarried(FieldTable& table) const
    {
        PlacedCells cells;
        if (!addFields(cells, *carried_))
            return false;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (isCarried(texts_.places[i]))
                cells.push_back({double(texts_.places[i].left), {{i}}});
        addRow(table, std::move(cells));
        return true;
    }

    // With the heads of their columns
    bool addFields(PlacedCells& cells, const StopRow& row) const
    {
        for (const std::size_t i : row) {
            const FixedRect& place = stops_[i].place;
            const auto column = std::ranges::find_if(columns_, [&](const Column& one) {
                return one.stops == stops_[i].kind && std::abs(place.left - one.left) < 2 * aside
                    && std::abs(place.right - one.right) < 2 * aside;
            });
            if (column == columns_.end())
                return false;
            cells.push_back({column->told, {column->head}});
            cells.push_back({column->told, {{}, i}});
        }
        return true;
    }

    // Whether boxes behind others have different words right behind them, as the answers to one of
    // several questions beside each other.
    bool haveBoxesOwnWords() const
    {
        for (std::size_t i = 1; i + 1 < columns_.size(); ++i)
            if (const Column& box = columns_[i], &words = columns_[i + 1];
                box.stops == TabStop::Kind::box && !words.stops
                && words.left < box.right + heightOf(texts_.places[words.texts.front()])
                && countDifferent(words.texts) > 1)
                return true;
        return false;
    }

    // As "yes" and "no" of a question below the table, right behind each.
    bool haveOwnWords(const StopRow& row) const
    {
        return std::ranges::any_of(row, [&](std::size_t i) {
            const FixedRect& box = stops_[i].place;
            return stops_[i].kind == TabStop::Kind::box
                && std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
                       return isBeside(text, box) && isNear(text.left, box.right, heightOf(text));
                   });
        });
    }

    // The last row may have its name in the place of a field, and fields in some columns only.
    void addSums(FieldTable& table, const StopRow& row) const
    {
        PlacedCells cells;
        if (haveOwnWords(row) || !addFields(cells, row))
            return;
        double bottom = table.bottom;
        for (const std::size_t i : row)
            bottom = std::min(bottom, double(stops_[i].place.bottom));
        const auto isHere = [&](const FixedRect& place) {
            return middleOf(place) < table.bottom && middleOf(place) >= bottom;
        };
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (isHere(texts_.places[i])) {
                if (std::ranges::none_of(row,
                        [&](std::size_t stop) {
                            return isBeside(texts_.places[i], stops_[stop].place);
                        })
                    || std::ranges::count_if(columns_,
                           [&](const Column& column) { return isOver(texts_.places[i], column); })
                        > 1) // the label of a field
                    return;
                cells.push_back({double(texts_.places[i].left), {{i}}});
            }
        if (std::cmp_not_equal(row.size(), std::ranges::count_if(stops_, isHere, &TabStop::place)))
            return;
        addRow(table, std::move(cells));
        table.bottom = bottom;
    }

    static void addRow(FieldTable& table, PlacedCells cells)
    {
        std::ranges::stable_sort(cells, {}, &PlacedCells::value_type::first);
        for (auto& [place, cell] : cells)
            table.cells.push_back(std::move(cell));
    }

    // Texts on the rows are in columns of their own.
    bool findColumns(bool isGrid)
    {
        for (const StopRow& row : rows_)
            if (!joinColumns(columns_, row, isGrid))
                return false;
        std::vector<std::size_t> texts;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const double middle = middleOf(texts_.places[i]);
                middle < top_ && middle > bottom_ && !isCarried(texts_.places[i]))
                texts.push_back(i);
        std::ranges::stable_sort(texts, {}, [&](std::size_t i) { return texts_.places[i].left; });
        const std::size_t withStops = columns_.size();
        for (const std::size_t i : texts) {
            const FixedRect& place = texts_.places[i];
            for (std::size_t k = 0; k < withStops; ++k)
                if (isOver(place, columns_[k]))
                    return false;
            if (columns_.size() == withStops || place.left >= columns_.back().right)
                columns_.push_back({double(place.left), double(place.right)});
            columns_.back().right = std::max(columns_.back().right, double(place.right));
            columns_.back().texts.push_back(i);
        }
        std::ranges::stable_sort(columns_, {}, &Column::left);
        const auto names
            = std::ranges::find(columns_, std::optional<TabStop::Kind>{}, &Column::stops);
        const bool haveNames
            = names != columns_.end() && (names == columns_.begin() || columns_.size() > 2);
        names_ = haveNames ? &*names : nullptr;
        return std::ranges::adjacent_find(columns_, [](const Column& one, const Column& next) {
            return next.left < one.right - 2 * aside;
        }) == columns_.end();
    }

    // The lines of official forms have numbers before what they are for, mostly without a head.
    bool joinNames(std::vector<Column> columns)
    {
        const auto end = std::ranges::find_if(
            columns, [&](const Column& column) { return column.stops || isOfFields(column); });
        if (end - columns.begin() < 2 || end == columns.end())
            return false;
        Column& names = columns.front();
        for (auto next = columns.begin() + 1; next != end; ++next) {
            names.right = next->right;
            std::ranges::copy(next->texts, std::back_inserter(names.texts));
        }
        columns.erase(columns.begin() + 1, end);
        columns_ = std::move(columns);
        names_ = &columns_.front();
        hasSharedHeads_ = false;
        return true;
    }

    // Two addresses beside each other look like a table, and then nothing but its head tells whose
    // a field is.
    bool areAlike() const
    {
        if (columns_.size() != 2)
            return false;
        const Column &one = columns_[0], &other = columns_[1];
        return one.stops == TabStop::Kind::field && other.stops == TabStop::Kind::field
            && std::abs((one.right - one.left) - (other.right - other.left)) < 2 * aside;
    }

    std::ptrdiff_t countStops() const
    {
        return std::ranges::count_if(
            columns_, [](const Column& column) { return column.stops.has_value(); });
    }

    bool isName(const Column& column) const { return &column == names_; }

    // The box that a row begins with needs no head.
    bool isTick(const Column& column) const { return &column == &columns_.front() && isBoxList(); }

    // As "EUR" behind the fields of a column, or the number of each before it, which need none.
    bool isOfFields(const Column& column) const
    {
        if (column.stops || column.texts.empty())
            return false;
        const std::string& first = texts_.words[column.texts.front()];
        const double reach = heightOf(texts_.places[column.texts.front()]);
        return std::ranges::all_of(column.texts, [&](std::size_t i) {
            const std::string& words = texts_.words[i];
            return (words == first && words.find(' ') == words.npos)
                || words.find_first_not_of("0123456789") == words.npos;
        }) && std::ranges::any_of(columns_, [&](const Column& other) {
            return other.stops == TabStop::Kind::field
                && (std::abs(column.left - other.right) < reach
                    || std::abs(other.left - column.right) < reach);
        });
    }

    bool needsHead(const Column& column) const
    {
        return !isName(column) && !isTick(column) && !isOfFields(column);
    }

    // The column that a text above the rows is the head of.
    Column* findColumn(const FixedRect& text)
    {
        const auto isBelow = [&](const Column& column) { return isOver(text, column); };
        const auto isStopBelow
            = [&](const Column& column) { return column.stops && isBelow(column); };
        if (std::ranges::count_if(columns_, isStopBelow) > 1)
            return nullptr;
        const auto stops = std::ranges::find_if(columns_, isStopBelow);
        if (stops != columns_.end())
            return &*stops;
        // The head of a box may begin right behind the fields before it.
        const auto nearest = std::ranges::min_element(columns_, {}, [&](const Column& column) {
            const bool isBehind
                = column.stops == TabStop::Kind::field && text.left > column.right - aside;
            return std::pair{isBehind, missOf(text, column)};
        });
        const bool isOverNames
            = nearest == columns_.begin() && isName(*nearest) && text.right < columns_[1].left;
        if (isOverNames || isBelow(*nearest) || missOf(text, *nearest) < 3 * heightOf(text))
            return &*nearest;
        if (isInCellAround(*nearest, text))
            return &*nearest;
        // Cells may be wider than their fields, which are on the left.
        const double reach = heightOf(text) / 2;
        const auto next = std::ranges::upper_bound(columns_, text.left + reach, {}, &Column::left);
        if (next == columns_.begin() || (next != columns_.end() && text.right > next->left + reach))
            return nullptr;
        const auto own = std::prev(next);
        const double width = own == columns_.begin() ? columns_[1].left - own->left
                                                     : own->left - std::prev(own)->left;
        return !own->stops || text.right < own->left + width + reach ? &*own : nullptr;
    }

    // Boxes may stand in the middle of cells whose heads are on the left.
    bool isInCellAround(const Column& box, const FixedRect& text) const
    {
        const auto middle = [](const Column& column) { return (column.left + column.right) / 2; };
        double reach = std::numeric_limits<double>::max();
        for (const Column& other : columns_)
            if (&other != &box && other.stops == TabStop::Kind::box)
                reach = std::min(reach, std::abs(middle(other) - middle(box)) / 2);
        return box.stops == TabStop::Kind::box && reach < std::numeric_limits<double>::max()
            && text.left > middle(box) - reach && text.right < middle(box) + reach;
    }

    // Beside a stop that is no part of the table, or a further line of such a text.
    bool isOfRowAbove(std::size_t text) const
    {
        const FixedRect& place = texts_.places[text];
        const auto isBesideText = [&](const TabStop& stop) {
            return middleOf(stop.place) > top_ && isBeside(place, stop.place);
        };
        if (std::ranges::any_of(stops_, isBesideText))
            return true;
        const double height = heightOf(place);
        for (std::size_t i = 0; isInSentence(text) && i < texts_.places.size(); ++i)
            if (const FixedRect& above = texts_.places[i]; middleOf(above) > place.top
                && isNear(above.bottom, place.top, 0.4 * height)
                && isNear(above.left, place.left, height / 4))
                return isOfRowAbove(i);
        return false;
    }

    bool findHeads()
    {
        std::vector<std::size_t> above; // from the bottom
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const FixedRect& place = texts_.places[i]; middleOf(place) >= top_
                && place.bottom < top_ + 6 * heightOf(place) && !isOfRowAbove(i))
                above.push_back(i);
        std::ranges::stable_sort(
            above, {}, [&](std::size_t i) { return middleOf(texts_.places[i]); });
        std::vector<std::size_t> ofName, others;
        for (const std::size_t i : above) {
            Column* const column = findColumn(texts_.places[i]);
            if (column && isName(*column))
                ofName.push_back(i);
            else if (column && (column->head.empty() || goesOn(i, column->head.back())))
                column->head.push_back(i);
            else
                others.push_back(i);
        }
        headTop_ = std::numeric_limits<double>::lowest();
        double headBottom = std::numeric_limits<double>::max();
        for (Column& column : columns_) {
            if (isName(column) || (column.head.empty() && !needsHead(column)))
                continue;
            if (column.head.empty())
                return false;
            if (&column != &columns_.front())
                headTop_ = std::max(headTop_, double(texts_.places[column.head.back()].top));
            headBottom = std::min(headBottom, double(texts_.places[column.head.front()].bottom));
        }
        for (const std::size_t i : others)
            if (isShared(i) && !isCaptionBelow(i)
                && (hasTextBeside(columns_.front().head, i) || hasTextBeside(ofName, i)))
                headTop_ = std::max(headTop_, double(texts_.places[i].top));
        if (!isName(columns_.front()))
            cutHead(columns_.front().head);
        cutHead(ofName);
        double firstTop = top_;
        for (const std::size_t i : ofName) {
            const bool isHead = middleOf(texts_.places[i]) > headBottom;
            (isHead ? names_->head : names_->texts).push_back(i);
            if (!isHead)
                firstTop = std::max(firstTop, double(texts_.places[i].top));
        }
        double highestBottom = std::numeric_limits<double>::lowest(), lowestTop = -highestBottom;
        double height = 0;
        for (Column& column : columns_) {
            sortFromTop(column.head);
            sortFromTop(column.texts);
            if (column.head.empty())
                continue;
            const FixedRect& last = texts_.places[column.head.back()];
            highestBottom = std::max(highestBottom, double(last.bottom));
            lowestTop = std::min(lowestTop, double(texts_.places[column.head.front()].top));
            height = heightOf(last);
        }
        lengthenHead(columns_.front());
        // Captions of the fields above a list are no heads.
        if (isTick(columns_.front()) && std::ranges::all_of(columns_, [&](const Column& column) {
                return std::ranges::all_of(
                    column.head, [&](std::size_t i) { return isCaptionBelow(i); });
            }))
            return false;
        return headBottom < firstTop + 2 * height
            && std::ranges::all_of(columns_,
                [&](const Column& column) { return !column.head.empty() || !needsHead(column); })
            && (highestBottom < lowestTop || addSharedHeads(others, highestBottom, lowestTop));
    }

    bool hasTextBeside(const std::vector<std::size_t>& texts, std::size_t text) const
    {
        return std::ranges::any_of(texts, [&](std::size_t other) {
            return std::abs(distanceBetween(text, other)) < heightOf(texts_.places[text]) / 4;
        });
    }

    // Whether it may be the head of several columns.
    bool isShared(std::size_t text) const
    {
        const FixedRect& place = texts_.places[text];
        const auto isBelow = [&](const Column& column) {
            return column.stops && &column != &columns_.front() && column.left < centerOf(place);
        };
        const auto isBetween = [&](const TabStop& stop) {
            return middleOf(stop.place) > top_ && stop.place.top < place.top;
        };
        return rows_.size() > 1 && std::ranges::any_of(columns_, isBelow)
            && std::ranges::none_of(stops_, isBetween);
    }

    // Of a field that has none above it
    bool isCaptionBelow(std::size_t text) const
    {
        const FixedRect& place = texts_.places[text];
        const double height = heightOf(place);
        const auto isInLine = [&](const FixedRect& one, const FixedRect& other) {
            return std::abs(double(one.left) - other.left) < height
                || std::abs(centerOf(one) - centerOf(other)) < height;
        };
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double gap = double(stop.place.bottom) - place.top;
            const auto isAbove = [&](const FixedRect& other) {
                const double own = double(other.bottom) - stop.place.top;
                return own > -height / 2 && own < std::min(gap + height / 4, height)
                    && isInLine(other, stop.place);
            };
            return gap > -height / 2 && gap < 1.5 * height && isInLine(place, stop.place)
                && std::ranges::none_of(texts_.places, isAbove);
        });
    }

    // Columns may share a head, which stands above their own and beside those of others. It is told
    // with the first of them.
    bool addSharedHeads(std::vector<std::size_t> shared, double highestBottom, double lowestTop)
    {
        const auto isHigh
            = [&](std::size_t i) { return middleOf(texts_.places[i]) > highestBottom; };
        const auto isLow = [&](const Column& column) {
            return !column.head.empty() && middleOf(texts_.places[column.head.back()]) < lowestTop;
        };
        std::erase_if(shared, [&](std::size_t i) { return texts_.places[i].top > headTop_; });
        for (Column& column : columns_)
            if (isLow(column)) {
                std::ranges::copy_if(column.head, std::back_inserter(shared), isHigh);
                std::erase_if(column.head, isHigh);
            }
        if (!std::ranges::all_of(shared, [&](std::size_t i) { return isHigh(i) && isShared(i); })
            || std::ranges::all_of(shared, [&](std::size_t i) { return isCaptionBelow(i); }))
            return false;
        std::ranges::sort(shared, {}, [&](std::size_t i) { return texts_.places[i].left; });
        auto next = shared.begin();
        for (auto column = columns_.begin(); column != columns_.end();) {
            const auto end = std::find_if_not(column, columns_.end(), isLow);
            if (end == column) {
                ++column;
                continue;
            }
            const double limit
                = end == columns_.end() ? std::numeric_limits<double>::max() : end->left;
            if (next == shared.end() || centerOf(texts_.places[*next]) > limit)
                return false;
            while (true) {
                column->head.insert(column->head.begin(), *next);
                const FixedRect& last = texts_.places[*next++];
                if (next == shared.end() || centerOf(texts_.places[*next]) > limit)
                    break;
                column = findEndOfShared(column, end, last, texts_.places[*next]);
                if (column == end)
                    return false;
            }
            column = end;
        }
        hasSharedHeads_ = next == shared.end();
        return hasSharedHeads_;
    }

    // The column that the next shared head begins with, or from which on this one is no more in the
    // middle of its own.
    std::vector<Column>::iterator findEndOfShared(std::vector<Column>::iterator first,
        std::vector<Column>::iterator end, const FixedRect& head, const FixedRect& next) const
    {
        const auto isAtLeft = [](const FixedRect& text, const Column& column) {
            return std::abs(text.left - column.left) < heightOf(text) / 2;
        };
        if (first + 1 == end)
            return end;
        if (isAtLeft(head, *first))
            if (const auto begins = std::find_if(
                    first + 1, end, [&](const Column& column) { return isAtLeft(next, column); });
                begins != end)
                return begins;
        return std::ranges::min_element(first + 1, end, {}, [&](const Column& column) {
            return std::abs((first->left + (&column - 1)->right) / 2 - centerOf(head));
        });
    }

    // A question may stand right above the first column. Else its head reaches as far above the
    // others as it does below them. All texts are from the bottom.
    void cutHead(std::vector<std::size_t>& texts)
    {
        const auto placeOf = [&](std::size_t i) -> const FixedRect& { return texts_.places[i]; };
        const auto isAbove
            = [&](std::size_t i) { return placeOf(i).top > headTop_ + heightOf(placeOf(i)) / 4; };
        auto last = std::ranges::find_if(texts, isAbove);
        if (last != texts.end()) {
            double bottom = std::numeric_limits<double>::max();
            for (auto column = columns_.begin() + 1; column != columns_.end(); ++column)
                if (!isName(*column) && !column->head.empty())
                    bottom = std::min(bottom, double(placeOf(column->head.front()).bottom));
            while (last != texts.begin()
                && distanceBetween(*last, *std::prev(last)) < 1.5 * heightOf(placeOf(*last)))
                --last;
            headTop_ += std::max(bottom - placeOf(*last).bottom, 0.0);
            std::erase_if(texts, isAbove);
        }
        if (!texts.empty())
            headTop_ = std::max(headTop_, double(placeOf(texts.back()).top));
    }

    // It may have more lines than the others. The first row begins behind a wider gap.
    void lengthenHead(Column& column) const
    {
        std::vector<std::size_t>&head = column.head, &texts = column.texts;
        while (isName(column) && !head.empty() && texts.size() > 1
            && !findRowBeside(texts_.places[texts[0]])
            && distanceBetween(head.back(), texts[0]) < 1.5 * heightOf(texts_.places[texts[0]])
            && distanceBetween(head.back(), texts[0]) < 0.9 * distanceBetween(texts[0], texts[1])) {
            head.push_back(texts.front());
            texts.erase(texts.begin());
        }
    }

    // Whether a text is the line before one of the same head.
    bool goesOn(std::size_t text, std::size_t below) const
    {
        const FixedRect &place = texts_.places[text], &next = texts_.places[below];
        const double height = heightOf(next), distance = middleOf(place) - middleOf(next);
        const Column line{double(next.left), double(next.right)};
        return std::abs(heightOf(place) - height) < 0.15 * height
            && (distance < height / 4
                || (distance < 1.5 * height && missOf(place, line) < height / 3));
    }

    // Labels of one line are found without their row. What is drawn between them belongs to one of
    // several cells, with more below its first field.
    bool hasLongLabels() const
    {
        bool areLong = false;
        std::set<std::uint32_t> drawn;
        for (const Column& column : columns_)
            for (std::size_t i = 0; column.stops && i < column.head.size(); ++i) {
                const std::size_t text = column.head[i];
                if (missOf(texts_.places[text], column) > heightOf(texts_.places[text]) / 2
                    || (i > 0 && texts_.drawn[column.head[i - 1]] + 1 != texts_.drawn[text]))
                    return false;
                areLong = areLong || i > 0;
                drawn.insert(texts_.drawn[text]);
            }
        return areLong && *drawn.rbegin() - *drawn.begin() < drawn.size();
    }

    void sortFromTop(std::vector<std::size_t>& texts) const
    {
        std::ranges::stable_sort(texts, [&](std::size_t i, std::size_t k) {
            const FixedRect &one = texts_.places[i], &other = texts_.places[k];
            if (std::abs(middleOf(one) - middleOf(other)) < heightOf(one) / 4)
                return one.left < other.left;
            return middleOf(one) > middleOf(other);
        });
    }

    bool isInSentence(std::size_t text) const
    {
        if (text >= texts_.words.size())
            return true;
        const std::string& words = texts_.words[text];
        std::int32_t end = 0;
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(words.data(), end, static_cast<std::int32_t>(words.size()), character);
        return u_islower(character);
    }

    std::optional<std::size_t> findRowBeside(const FixedRect& text) const
    {
        std::optional<std::size_t> found;
        double least = std::numeric_limits<double>::max();
        for (std::size_t row = 0; row < rows_.size(); ++row) {
            const FixedRect& stop = stops_[rows_[row].front()].place;
            const double miss = std::abs(middleOf(stop) - middleOf(text));
            if (isBeside(text, stop) && miss < least) {
                least = miss;
                found = row;
            }
        }
        return found;
    }

    double distanceBetween(std::size_t text, std::size_t next) const
    {
        return middleOf(texts_.places[text]) - middleOf(texts_.places[next]);
    }

    // A cell's lines may go beyond its fields, above or below. The next cell begins behind the
    // widest gap.
    CellTexts splitIntoRows(const std::vector<std::size_t>& texts) const
    {
        CellTexts rows(rows_.size());
        std::size_t last = 0; // row, and the first text behind it
        for (std::size_t i = 0, next = 0; i <= texts.size(); ++i) {
            const std::optional<std::size_t> row
                = i < texts.size() ? findRowBeside(texts_.places[texts[i]]) : rows_.size() - 1;
            if (!row)
                continue;
            std::size_t begin = next; // of what belongs to this row
            if (i == texts.size())
                begin = i;
            else if (next > 0 && *row != last) {
                double widest = 0;
                for (std::size_t k = next; k <= i; ++k) {
                    const double gap = distanceBetween(texts[k - 1], texts[k])
                        + (isInSentence(texts[k]) ? 0 : heightOf(texts_.places[texts[k]]) / 10);
                    if (gap > widest) {
                        widest = gap;
                        begin = k;
                    }
                }
            }
            for (; next < begin; ++next)
                rows[last].push_back(texts[next]);
            last = std::max(last, *row);
            for (; next < std::min(i + 1, texts.size()); ++next)
                rows[last].push_back(texts[next]);
        }
        return rows;
    }

    // Of the last row's name.
    void addLastLines()
    {
        if (!names_ || names_->texts.empty())
            return;
        std::vector<std::size_t>& texts = names_->texts;
        std::vector<std::size_t> below;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (middleOf(texts_.places[i]) <= bottom_)
                below.push_back(i);
        sortFromTop(below);
        double least = std::numeric_limits<double>::max(); // between the names of two rows
        for (std::size_t i = 1; i < texts.size(); ++i)
            if (findRowBeside(texts_.places[texts[i]]))
                least = std::min(least, distanceBetween(texts[i - 1], texts[i]));
        for (const std::size_t i : below) {
            const FixedRect &place = texts_.places[i], &above = texts_.places[texts.back()];
            const double height = heightOf(place), indent = double(place.left) - above.left;
            const std::string& words = texts_.words[texts.back()];
            const std::string first = words.substr(0, words.find(' '));
            const bool isNumber = first.find_first_not_of("0123456789") == first.npos;
            const bool isBehindNumber = isInSentence(i) && (isNumber || isItemNumber(first));
            if (std::abs(double(above.bottom) - place.top) > height / 2 || indent < -height / 2
                || indent > (isBehindNumber ? 4 : 0.5) * height
                || !(isInSentence(i)
                    || (texts.size() > 1 && distanceBetween(texts.back(), i) < 0.8 * least
                        && above.left == place.left)))
                break;
            texts.push_back(i);
            bottom_ = middleOf(place);
        }
    }

    // Whether nothing else stands beside it.
    bool isAlone(const FieldTable& table) const
    {
        const auto isHere = [&](const FixedRect& place) {
            return middleOf(place) < table.top && middleOf(place) >= table.bottom;
        };
        std::set<std::size_t> texts; // heads may be heard again
        std::size_t stops = 0;
        for (const Cell& cell : table.cells) {
            std::ranges::copy_if(cell.texts, std::inserter(texts, texts.end()),
                [&](std::size_t i) { return isHere(texts_.places[i]); });
            stops += cell.stop ? 1 : 0;
        }
        return std::cmp_equal(texts.size(), std::ranges::count_if(texts_.places, isHere))
            && std::cmp_equal(stops, std::ranges::count_if(stops_, isHere, &TabStop::place));
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    std::vector<double> gaps_; // above each row
    // Of the table that is being read
    std::span<const StopRow> rows_;
    const StopRow* carried_ = nullptr;
    std::vector<Column> columns_; // from the left
    // What the rows are for. A field may stand on each side of that, which has no head then.
    Column* names_ = nullptr;
    double top_ = 0, bottom_ = 0; // of its rows
    double headTop_ = 0;
    bool hasSharedHeads_ = false;
};

}

std::vector<FieldTable> findFieldTables(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    return Finder{texts, stops}.run();
}

}
