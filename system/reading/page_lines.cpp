/*
 * Joins texts to lines, puts these into reading order, and offers the geometric tests that this
 * rests on, such as whether a text is beside a field. The order comes from cutting again and
 * again: a page into bands from top to bottom, groups of bands into columns, and each column into
 * bands once more. Whether bands form columns is judged by the order of drawing, or by headings
 * with labels and fields below them. Lines are handled by index until they are moved into the
 * result, where they get the number of their row and the columns around them.
 */
#include "system/reading/page_lines.h"

#include "system/reading/field_labels.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <span>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <utility>

namespace os {
namespace {

// Heights count upwards, so the larger top and the smaller bottom are the outer ones.
void include(FixedRect& all, const FixedRect& one)
{
    all = {std::min(all.left, one.left), std::max(all.top, one.top), std::max(all.right, one.right),
        std::min(all.bottom, one.bottom)};
}

// Lines may reach into those above and below, as Japanese fonts do, and labels may stand a little
// higher than what they belong to.
constexpr double innerPart = 0.3; // of the height, above and below the middle

// A line from 100 to 110 counts from 102 to 108 only. One from 108 to 118 above it counts from 110
// on, so the two are apart although they overlap.
double upperEdge(const PageLine& line)
{
    return middleOf(line.place) + innerPart * heightOf(line.place);
}

double lowerEdge(const PageLine& line)
{
    return middleOf(line.place) - innerPart * heightOf(line.place);
}

// The places of several lines in the order of drawing. Those of which nobody knows it don't count.
struct Drawn {
    // The limits start out so that the first place included replaces both. While count is 0 they
    // mean nothing, but isBefore may hold all the same; joinMixed therefore asks for the count
    // first.
    std::size_t count = 0;
    std::size_t first = std::numeric_limits<std::size_t>::max(), last = 0;

    void include(const Drawn& other)
    {
        count += other.count;
        first = std::min(first, other.first);
        last = std::max(last, other.last);
    }
    bool isBefore(const Drawn& other) const { return last < other.first; }
    // Places 4 to 6 with a count of 3 leave no room for others. With a count of 2, something else
    // was drawn in between.
    bool isInOneGo() const { return last - first + 1 == count; }
};

// Good for one run, as the lines are moved out of it into the result. withFields_ and drawn_ share
// the indices of lines_, whose size and order must therefore stay as they are.
class Reader {
public:
    Reader(std::vector<PageLine> lines, const std::vector<std::uint32_t>& drawn,
        const std::vector<TabStop>& stops, bool isEndOfPage)
        : stops_{stops}
        , lines_{std::move(lines)}
        , drawn_(lines_.size())
    {
        // Has to come first, since findFields widens a line by the field that it is labelled with.
        findLabels(lines_, stops, isEndOfPage);
        for (const PageLine& line : lines_)
            withFields_.push_back(findFields(line));
        std::vector<std::pair<std::uint32_t, std::size_t>> order;
        // A line takes its place from the first of its texts that has a known one. If there is
        // none, it keeps an empty Drawn, which changes no sum.
        for (std::size_t i = 0; i < lines_.size(); ++i)
            for (const std::size_t text : lines_[i].texts)
                if (drawn[text] > 0) {
                    order.emplace_back(drawn[text], i);
                    break;
                }
        std::ranges::sort(order);
        for (std::size_t first = 0, end = 0; first < order.size(); first = end) {
            while (end < order.size() && order[end].first == order[first].first)
                ++end;
            // Lines with the same number share its whole range. Three of them at places 4 to 6 get
            // a count of 1 each, so none is in one go alone or before another, but the three
            // together are in one go.
            for (std::size_t place = first; place < end; ++place)
                drawn_[order[place].second] = {1, first, end - 1}; // nobody knows which is first
        }
    }

    std::vector<PageLine> run()
    {
        Part all(lines_.size());
        std::iota(all.begin(), all.end(), 0);
        read(std::move(all));
        return std::move(read_);
    }

private:
    using Part = std::vector<std::size_t>; // of the page: numbers of its lines
    using Bands = std::span<const Part>; // between which the page is white from side to side
    // Lists of these are sorted by left. When the column of a line is looked up, right plays no
    // part: a column reaches to where the next one begins.
    struct Column {
        Fixed left = 0, right = 0;
        Drawn drawn;
    };

    // A label and its field are never in two columns, nor are a box and the words right behind it.
    FixedRect findFields(const PageLine& line) const
    {
        FixedRect all = line.place;
        if (line.labelled)
            include(all, stops_[*line.labelled].place);
        // Taking in the box moves the left edge of the line to it, so that words behind boxes are
        // sorted into columns by their boxes.
        for (const TabStop& stop : stops_)
            if (stop.kind == TabStop::Kind::box && isBeside(line.place, stop.place)
                && std::abs(double(line.place.left) - stop.place.right)
                    < 1.5 * heightOf(line.place))
                include(all, stop.place);
        return all;
    }

    // Goes from the top, one group of bands at a time. If a group has columns, its lines are dealt
    // out to them and each column is read by a further call, as it may have columns of its own. If
    // not, the first band is read as a row and the search starts again at the next.
    void read(Part part)
    {
        // Counted by the columns around the part. At this depth bands are read as plain rows,
        // which bounds the recursion.
        constexpr std::size_t deepest = 50;
        const std::vector<Part> bands = cutIntoBands(std::move(part));
        for (std::size_t first = 0; first < bands.size();) {
            const auto [count, columns, isRow] = findColumnsOrBlocks(Bands{bands}.subspan(first));
            if (columns.size() < 2 || around_.size() == deepest) {
                readRow(bands[first++]);
                continue;
            }
            std::vector<Part> inColumn(columns.size());
            // This also moves first past the group, to where the outer loop goes on.
            for (const std::size_t end = first + count; first < end; ++first)
                for (const std::size_t line : bands[first])
                    inColumn[columnOf(line, columns)].push_back(line);
            std::vector<std::size_t> order(columns.size());
            std::iota(order.begin(), order.end(), 0);
            // The column drawn first is read first here, even if it is on the right. In a row the
            // columns keep their order from the left.
            if (!isRow)
                std::ranges::sort(order, {}, [&](std::size_t i) { return columns[i].drawn.first; });
            for (const std::size_t i : order) {
                around_.push_back(++lastColumn_);
                read(std::move(inColumn[i]));
                around_.pop_back();
            }
        }
    }

    // A band goes on as long as the next line reaches above the lowest edge so far. A tall line
    // thus holds together small ones beside it that are apart from each other. An empty part gives
    // no bands.
    std::vector<Part> cutIntoBands(Part part) const
    {
        std::ranges::stable_sort(
            part, std::greater{}, [&](std::size_t i) { return upperEdge(lines_[i]); });
        std::vector<Part> bands;
        double end = 0;
        for (const std::size_t i : part) {
            if (bands.empty() || upperEdge(lines_[i]) <= end) {
                bands.emplace_back();
                end = lowerEdge(lines_[i]);
            }
            bands.back().push_back(i);
            end = std::min(end, lowerEdge(lines_[i]));
        }
        return bands;
    }

    struct Group {
        std::size_t count = 0; // of its bands
        std::vector<Column> columns; // less than two for none
        bool isRow = false; // which is read from the left, whatever was drawn first
    };

    Group findColumnsOrBlocks(Bands bands) const
    {
        Group found = findColumns(bands);
        // Blocks win even if they cover just as many bands as the columns, since they don't depend
        // on the order of drawing. Those with labels are tried before those that are counted.
        for (Group blocks : {findBlocks(bands), findCountedBlocks(bands)})
            if (blocks.count > 0 && blocks.count >= found.count)
                return blocks;
        return found;
    }

    // Blocks beside each other, as of a sender and a recipient, have a heading each and below it
    // labels with their fields, which begin where it does, then also boxes and others. They may be
    // drawn row by row, and end before a wider gap.
    Group findBlocks(Bands bands) const
    {
        const Part& headings = bands[0];
        const auto isOther = [&](std::size_t line) {
            return lines_[line].labelled.has_value()
                || std::ranges::any_of(stops_,
                    [&](const TabStop& stop) { return isQuestionAbove(lines_[line].place, stop); });
        };
        // Two texts at least have to stand side by side on top, and neither a label nor a question
        // above boxes can be a heading.
        if (headings.size() < 2 || std::ranges::any_of(headings, isOther))
            return {};
        std::vector<Column> columns;
        for (const std::size_t line : headings)
            // The edge of a box may be a little further left than the letters above it.
            columns.push_back(
                {lines_[line].place.left - fixedOne, lines_[line].place.right, drawn_[line]});
        std::ranges::sort(columns, {}, &Column::left);
        if (bands.size() > 1)
            beginAtLabels(columns, bands[1]);
        // Fields whose labels begin their column, from the top. The first in a column is what
        // those below it are compared with.
        std::vector<std::vector<FixedRect>> fields(columns.size());
        bool hasOnlyFields = true;
        // Bands up to the last one that surely belongs to the blocks. One below the first block
        // alone may leave this as it is; if a later band then reaches the other blocks, it takes
        // in the doubtful one as well.
        std::size_t count = 0;
        double bottom = 0, widestGap = 0;
        for (std::size_t i = 1; i < bands.size(); ++i) {
            const Part& band = bands[i];
            FixedRect place = withField(lines_[band.front()]);
            for (const std::size_t line : band)
                include(place, withField(lines_[line]));
            const double gap = i > 1 ? bottom - place.top : 0;
            if (i > 2 && gap > widestGap + heightOf(lines_[band.front()].place) / 2)
                break;
            widestGap = i > 2 ? std::max(widestGap, gap) : gap;
            bottom = i > 1 ? std::min(bottom, double(place.bottom)) : place.bottom;

            const auto isInFirst = [&](std::size_t line) { return columnOf(line, columns) == 0; };
            const bool isBelowFirst = std::ranges::all_of(band, isInFirst);
            // A question whose boxes go on below the other blocks is none of the first one.
            if (isBelowFirst && !lines_[band.front()].labelled && i + 1 < bands.size()
                && std::ranges::any_of(bands[i + 1],
                    [&](std::size_t line) { return !isInFirst(line) && isWordOfBox(line); }))
                break;

            // Whether the field begins where the first one in its column does, or is to be the
            // first itself. The line must have a label, as its stop is read without a check.
            const auto isBelowOthers = [&](std::size_t line) {
                const std::vector<FixedRect>& above = fields[columnOf(line, columns)];
                const FixedRect& field = stops_[*lines_[line].labelled].place;
                return above.empty()
                    || std::abs(double(above[0].left) - field.left) < heightOf(field) / 4;
            };
            // A label beside its field must have that field in line with those above, or close
            // behind it. Labels above their fields pass. Other lines must belong to a field, a box
            // or the line above.
            const auto isInBlock = [&](std::size_t line) {
                if (!isLabelBefore(line))
                    return isPartOfBlock(line, bands[i - 1], columns);
                const FixedRect& label = lines_[line].place;
                return !isQuestion(line) || isBelowOthers(line)
                    || stops_[*lines_[line].labelled].place.left - label.right
                    < heightOf(label); // right behind it
            };
            // Labels above their fields must be as many in one column as in the others. Otherwise
            // the band is a row across the page, and the blocks end before it.
            if (!beginsInColumns(band, columns) || !std::ranges::all_of(band, isInBlock)
                || (hasLabelAbove(band) && !isInEachColumn(band, columns)))
                break;
            hasOnlyFields = hasOnlyFields && std::ranges::all_of(band, [&](std::size_t line) {
                return isLabelBefore(line) || isUnit(line);
            });
            // Reads the first field of the column, so it has to be asked after isBelowOthers,
            // which already holds if there is none yet.
            const auto isAsWide = [&](std::size_t line) {
                const FixedRect &field = stops_[*lines_[line].labelled].place,
                                &above = fields[columnOf(line, columns)].front();
                return std::abs(
                           double(field.right) - field.left - (double(above.right) - above.left))
                    < heightOf(field) / 4;
            };
            // A last line below the first block alone may concern them all.
            if (!isBelowFirst
                || (hasOnlyFields && (isBelowOthers(band.front()) || isAsWide(band.front()))))
                count = i + 1;
            for (const std::size_t line : band)
                if (isLabelBefore(line) && beginsInColumns({line}, columns))
                    fields[columnOf(line, columns)].push_back(stops_[*lines_[line].labelled].place);
        }
        // A heading with a single field below it could be any label, so two are needed in each
        // column.
        const bool areBlocks
            = std::ranges::all_of(fields, [](const auto& column) { return column.size() > 1; });
        return areBlocks ? Group{count, std::move(columns), true} : Group{};
    }

    // Headings may stand above the middle of their blocks, or of the cells that these are in, or a
    // little aside.
    void beginAtLabels(std::vector<Column>& columns, Part labels) const
    {
        // Moves either all the columns or none: each heading is first compared with the label at
        // the same place from the left, and a single misfit leaves the columns as the headings
        // gave them.
        std::ranges::sort(labels, {}, [&](std::size_t line) { return lines_[line].place.left; });
        if (labels.size() != columns.size())
            return;
        bool areInCells = false; // as nobody knows of the last one, which has no end
        for (std::size_t i = 0; i < labels.size(); ++i) {
            const FixedRect block = withField(lines_[labels[i]]);
            const double height = heightOf(lines_[labels[i]].place);
            // Positive if the heading begins to the right of its label. That may be far if it is
            // centred, but it must begin less than half a height to the left.
            const double aside = double(columns[i].left) - block.left;
            const double center = (double(columns[i].left) + columns[i].right) / 2;
            const bool isOver = columns[i].right <= block.right
                && (aside < height || std::abs(center - centerOf(block)) < height);
            // With labels at 100 and 300, a heading from 180 to 220 has its middle at 200, which
            // is that of the cell. The last label has no next one and keeps the answer of the
            // label before it.
            if (i + 1 < labels.size())
                areInCells
                    = std::abs(center - (double(block.left) + lines_[labels[i + 1]].place.left) / 2)
                    < height;
            if (!isLabelBefore(labels[i]) || aside <= -height / 2 || !(isOver || areInCells))
                return;
        }
        for (std::size_t i = 0; i < labels.size(); ++i) {
            const FixedRect& label = lines_[labels[i]].place;
            // Leaves a little room, so that lines which begin slightly before the label still fall
            // into its column.
            columns[i].left = label.left - static_cast<Fixed>(heightOf(label) / 4);
        }
    }

    // Such blocks may have their fields before the words, as where people say how many they need.
    Group findCountedBlocks(Bands bands) const
    {
        const Part& headings = bands[0];
        if (headings.size() < 2 || std::ranges::any_of(headings, [&](std::size_t line) {
                return isQuestion(line) || findStopBefore(line);
            }))
            return {};
        std::vector<Column> columns;
        // Columns begin this much to the left of their headings. Adding it again below gives the
        // heading's own edge, from which the field or box may differ by the same amount.
        const double aside = heightOf(lines_[headings.front()].place) / 2; // of their edges
        for (const std::size_t line : headings) {
            const FixedRect& place = lines_[line].place;
            columns.push_back({place.left - static_cast<Fixed>(aside), place.right, drawn_[line]});
        }
        std::ranges::sort(columns, {}, &Column::left);
        std::vector<std::size_t> rows(columns.size());
        bool hasField = false;
        const auto isInBlock = [&](std::size_t line) {
            const TabStop* const stop = findStopBefore(line);
            const std::size_t column = columnAt(lines_[line].place.left, columns);
            if (!stop || std::abs(stop->place.left - columns[column].left - aside) > aside
                || (column + 1 < columns.size()
                    && lines_[line].place.right >= columns[column + 1].left))
                return false;
            ++rows[column];
            hasField = hasField || stop->kind == TabStop::Kind::field;
            return true;
        };
        // Goes on while bands consist of such rows. Each column needs two of them, and a field
        // must be among their stops: boxes alone don't make these blocks.
        std::size_t count = 1;
        while (count < bands.size() && std::ranges::all_of(bands[count], isInBlock))
            ++count;
        return hasField && std::ranges::none_of(rows, [](std::size_t each) { return each < 2; })
            ? Group{count, std::move(columns), true}
            : Group{};
    }

    const TabStop* findStopBefore(std::size_t line) const
    {
        // The right edge of the stop must be less than a height from where the text begins. The
        // first that fits is taken, in the order of stops_.
        const FixedRect& text = lines_[line].place;
        const auto stop = std::ranges::find_if(stops_, [&](const TabStop& one) {
            return isBeside(text, one.place)
                && std::abs(double(text.left) - one.place.right) < heightOf(text);
        });
        return stop == stops_.end() ? nullptr : &*stop;
    }

    // Whether the first line of a band in each column begins where the column does, and none
    // reaches into the next one.
    bool beginsInColumns(const Part& band, const std::vector<Column>& columns) const
    {
        // Fields and boxes count as part of their lines here. In a column the leftmost line
        // decides, and may be off by less than 0.7 of its height; columns without a line in this
        // band don't matter.
        std::vector<const PageLine*> first(columns.size());
        for (const std::size_t line : band) {
            const std::size_t column = columnOf(line, columns);
            const FixedRect place = withField(lines_[line]);
            if (column + 1 < columns.size() && place.right >= columns[column + 1].left)
                return false;
            if (!first[column] || place.left < withField(*first[column]).left)
                first[column] = &lines_[line];
        }
        for (std::size_t i = 0; i < columns.size(); ++i)
            if (first[i]
                && std::abs(double(withField(*first[i]).left) - columns[i].left)
                    >= 0.7 * heightOf(first[i]->place))
                return false;
        return true;
    }

    // The label may be above its field or on the same line, but not beneath, as its middle has to
    // be higher than the field's bottom edge.
    bool isLabelBefore(std::size_t line) const
    {
        return lines_[line].labelled && !lines_[line].isBehindLabelled
            && stops_[*lines_[line].labelled].kind == TabStop::Kind::field
            && middleOf(lines_[line].place) > stops_[*lines_[line].labelled].place.bottom;
    }

    bool hasLabelAbove(const Part& band) const
    {
        return std::ranges::any_of(
            band, [&](std::size_t line) { return isLabelBefore(line) && !isQuestion(line); });
    }

    // As often as in the others.
    bool isInEachColumn(const Part& band, const std::vector<Column>& columns) const
    {
        std::vector<std::size_t> counts(columns.size());
        for (const std::size_t line : band)
            ++counts[columnOf(line, columns)];
        // Looks for two neighbours that differ: counts of 2 and 2 pass, 2 and 1 don't.
        return std::ranges::adjacent_find(counts, std::not_equal_to{}) == counts.end();
    }

    // As "euros" behind a field with a label.
    bool isUnit(std::size_t line) const
    {
        const FixedRect& text = lines_[line].place;
        return !lines_[line].labelled && std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return stop.kind == TabStop::Kind::field && isBeside(text, stop.place)
                && isNear(text.left, stop.place.right, heightOf(text))
                && std::ranges::any_of(lines_, [&](const PageLine& line) {
                       // Elsewhere labelled is an index into stops_, so this relies on each stop
                       // having its own index as its number.
                       return line.labelled == stop.number && line.place.left < stop.place.left;
                   });
        });
    }

    // Whether it belongs to boxes, or to a field below it or before it.
    bool isPartOfBlock(
        std::size_t line, const Part& above, const std::vector<Column>& columns) const
    {
        const FixedRect& place = lines_[line].place;
        if (lines_[line].labelled || isUnit(line))
            return true;
        const std::size_t column = columnOf(line, columns);
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return isQuestionAbove(place, stop)
                || (stop.kind == TabStop::Kind::box && isBeside(place, stop.place)
                    && columnAt(stop.place.left, columns) == column);
        }) || std::ranges::any_of(above, [&](std::size_t other) {
            // The second line of words behind a box or a field has no label itself, but begins
            // right below the first one, and so belongs to the block.
            const FixedRect& text = lines_[other].place;
            return lines_[other].isBehindLabelled && isRightBelow(place, text)
                && std::abs(double(text.left) - place.left) < heightOf(place) / 2;
        });
    }

    // With its field on the same line.
    bool isQuestion(std::size_t line) const
    {
        return lines_[line].labelled
            && isBeside(lines_[line].place, stops_[*lines_[line].labelled].place);
    }

    // Whether any column is still apart from the one before it.
    static bool keepsAny(const std::vector<Column>& columns, const std::vector<Column>& next)
    {
        // With columns at 100 and 300, one at 250 in next keeps the second apart from the first.
        // One at 350 doesn't, nor does a single one at 100.
        for (std::size_t i = 1; i < columns.size(); ++i)
            if (std::ranges::any_of(next, [&](const Column& column) {
                    return column.left > columns[i - 1].left && column.left <= columns[i].left;
                }))
                return true;
        return false;
    }

    // As many bands from the first one on as are in columns that were drawn in one go, each to its
    // end. A row that was drawn before all that is below it comes first anyway.
    Group findColumns(Bands bands) const
    {
        constexpr std::size_t mostAlone = 100; // before another column begins
        // The longest group that has passed so far. A band that leaves gaps in the order of
        // drawing doesn't end the search, since a later one may fill them.
        Group found;
        std::vector<Column> columns;
        Drawn all;
        for (std::size_t i = 0; i < bands.size(); ++i) {
            all.include(drawnOf(bands[i]));
            columns = withBand(std::move(columns), bands[i]);
            // Less than two columns are accepted only while everything so far is one column and
            // this band is, too. A second column may still begin further down, but not after
            // mostAlone bands.
            std::vector<Column> apart = joinMixed(columns);
            if (apart.size() < 2
                && (columns.size() > 1 || withBand({}, bands[i]).size() > 1 || i == mostAlone))
                break;
            // What follows may be a question that has its answers on the right.
            if (found.count > 1 && !keepsAny(found.columns, apart))
                break;
            if (apart.size() > 1 && all.isInOneGo())
                found = {i + 1, std::move(apart)};
        }
        // A first row drawn before the rest is left to be read alone. With a single band nothing
        // is below, which counts as drawn later, so one plain row never becomes columns here.
        Drawn below;
        for (std::size_t i = 1; i < found.count; ++i)
            below.include(drawnOf(bands[i]));
        return isOneRow(bands[0]) && drawnOf(bands[0]).isBefore(below)
            ? Group{}
            : cutRow(bands, std::move(found));
    }

    // Whether no line is above another.
    bool isOneRow(Part band) const
    {
        // Sorted from the left, a line that begins before its neighbour ends must lie above or
        // below it.
        std::ranges::sort(band, {}, [&](std::size_t i) { return lines_[i].place.left; });
        return std::ranges::adjacent_find(band, [&](std::size_t i, std::size_t next) {
            return lines_[next].place.left < lines_[i].place.right;
        }) == band.end();
    }

    // Columns may be those of a table after all: one has texts without fields, apart from each
    // other, and each on a line with what the others say to it, as questions and their answers.
    // Then only the first row is left.
    Group cutRow(Bands bands, Group found) const
    {
        std::vector<Column>& columns = found.columns;
        if (columns.size() < 2)
            return found;
        const auto findEnd = [&] { return findEndOfRow(bands.first(found.count), columns); };
        std::size_t end = findEnd();
        // Joins the end of a row to the column on its left and tests again with the wider one. The
        // first column has nothing to its left, and joining the last two would leave no columns at
        // all.
        for (; columns.size() > 2 && end > 0 && end < columns.size(); end = findEnd()) {
            join(columns[end - 1], columns[end]); // as the last answer of several on a line
            columns.erase(columns.begin() + static_cast<std::ptrdiff_t>(end));
        }
        // An empty group makes read take the first band as a row and search again from the second.
        if (end < columns.size() || hasNotes(bands.first(found.count), columns)
            || hasAnswersOnly(bands.first(found.count), columns)
            || goesOnBehindBoxes(bands.first(found.count), columns))
            return {};
        // If no line of the group has a label, this is running text and the columns stay as they
        // are.
        std::vector<bool> hasFields(columns.size());
        for (const Part& band : bands.first(found.count))
            for (const std::size_t line : band)
                if (lines_[line].labelled)
                    hasFields[columnOf(line, columns)] = true;
        if (std::ranges::find(hasFields, true) == hasFields.end())
            return found;
        for (std::size_t column = 0; column < columns.size(); ++column) {
            std::size_t rows = 0, others = 0, next = 0;
            const PageLine* above = nullptr;
            for (std::size_t i = 0; i < found.count; ++i)
                for (const std::size_t line : bands[i]) {
                    if (columnOf(line, columns) != column)
                        continue;
                    const PageLine* const last = std::exchange(above, &lines_[line]);
                    // A line that directly follows the one above it in its column goes on with
                    // that text and begins no row.
                    const bool isRow = !(last && isRightBelow(lines_[line].place, last->place))
                        && std::ranges::any_of(bands[i], [&](std::size_t other) {
                               return columnOf(other, columns) != column
                                   && isBeside(lines_[line].place, lines_[other].place);
                           });
                    // Rows without a label must outnumber everything else in the column. Three
                    // such rows and one labelled line speak for a table, two and two don't.
                    ++(isRow && !lines_[line].labelled ? rows : others);
                    if (isRow && i > 0 && next == 0)
                        next = i;
                }
            // The group is cut where the second row begins, so its first row may take up several
            // bands. If that is the second band already, an empty group leaves the first band to
            // be read alone.
            if (next > 0 && rows > 1 && rows > others)
                return next == 1 ? Group{} : Group{next, std::move(found.columns), true};
        }
        return found;
    }

    // Which may have been drawn behind all others, too
    bool hasNotes(Bands bands, const std::vector<Column>& columns) const
    {
        std::vector<FixedRect> fields;
        for (const TabStop& stop : stops_)
            fields.push_back(stop.place);
        // Only the last column can be notes, as they stand to the right of their fields. A single
        // label in it rules them out.
        std::vector<const PageLine*> lines;
        for (const Part& band : bands)
            for (const std::size_t line : band)
                if (columnOf(line, columns) + 1 == columns.size())
                    lines.push_back(&lines_[line]);
        return std::ranges::none_of(lines, [](const PageLine* line) {
            return line->labelled.has_value();
        }) && areNotes(lines, fields);
    }

    // Some programs draw the words of boxes behind all others. A column of them alone is none where
    // each of its rows begins beside a question.
    bool hasAnswersOnly(Bands bands, const std::vector<Column>& columns) const
    {
        for (std::size_t column = 1; column < columns.size(); ++column) {
            const auto isHere = [&](std::size_t line) { return columnOf(line, columns) == column; };
            // Stays true over bands that have nothing in this column, as they speak neither for
            // nor against it.
            bool areAnswers = true;
            for (std::size_t i = 0; i < bands.size() && areAnswers; ++i) {
                const auto first = std::ranges::find_if(bands[i], isHere);
                if (first == bands[i].end())
                    continue;
                // They may stand between two lines of the question.
                const std::size_t count = std::min<std::size_t>(bands.size() - i, 2);
                const PageLine* question = nullptr;
                for (const Part& band : bands.subspan(i, count))
                    for (const std::size_t line : band)
                        if (columnOf(line, columns) < column
                            && isBeside(lines_[line].place, lines_[*first].place)
                            && (!question || question->place.left < lines_[line].place.left))
                            question = &lines_[line];
                // The nearest text to the left must wait for an answer. If it is labelled itself,
                // it already has a stop, and the words here may well be a column.
                areAnswers = question && !question->labelled
                    && std::ranges::all_of(bands[i],
                        [&](std::size_t line) { return !isHere(line) || isWordOfBox(line); });
            }
            if (areAnswers)
                return true;
        }
        return false;
    }

    bool isWordOfBox(std::size_t line) const
    {
        return lines_[line].labelled && lines_[line].isBehindLabelled
            && stops_[*lines_[line].labelled].kind == TabStop::Kind::box;
    }

    // Others draw the words of all boxes before what follows these on their lines: "Monday", "from"
    // and a time, or "by transfer from", an account, "Bank" and its name.
    bool goesOnBehindBoxes(Bands bands, const std::vector<Column>& columns) const
    {
        const auto isBehind = [&](std::size_t line, std::size_t word) {
            const FixedRect &text = lines_[line].place, &before = lines_[word].place;
            // The word must be in the column directly to the left. A text that goes on in its
            // sentence, or has a field between the two, forms one line with it that columns would
            // tear apart.
            return columnOf(word, columns) + 1 == columnOf(line, columns) && isWordOfBox(word)
                && (lines_[line].beginsInSentence
                    || std::ranges::any_of(stops_, [&](const TabStop& stop) {
                           return stop.kind == TabStop::Kind::field && isBeside(before, stop.place)
                               && before.right <= stop.place.left && stop.place.right <= text.left;
                       }));
        };
        for (std::size_t column = 1; column < columns.size(); ++column) {
            const auto isHere = [&](std::size_t line) { return columnOf(line, columns) == column; };
            // The first line that each band has in this column decides. Bands without one pass.
            if (std::ranges::all_of(bands, [&](const Part& band) {
                    const auto first = std::ranges::find_if(band, isHere);
                    return first == band.end() || std::ranges::any_of(band, [&](std::size_t word) {
                        return isBehind(*first, word);
                    });
                }))
                return true;
        }
        return false;
    }

    // Nor is there one where a single text stands to the right of others, unless these are one
    // paragraph. One on their first line, drawn behind them all, is a cell beside theirs; but the
    // words of boxes may be drawn late. Returns its column; their number for none.
    std::size_t findEndOfRow(Bands bands, const std::vector<Column>& columns) const
    {
        // Bands are taken from the top, so the lines of a column are in that order, too.
        // isParagraph needs this, as it compares neighbours only.
        std::vector<std::vector<std::size_t>> inColumn(columns.size());
        for (const Part& band : bands)
            for (const std::size_t line : band)
                inColumn[columnOf(line, columns)].push_back(line);
        const auto goesOn = [&](std::size_t line, std::size_t next) {
            const FixedRect &above = lines_[line].place, &place = lines_[next].place;
            // It is enough if either the left edges or the middles agree, so centred paragraphs
            // count as well. A label with its field on the same line is never part of one.
            return !isQuestion(line) && !isQuestion(next) && isRightBelow(place, above)
                && std::min(std::abs(double(above.left) - place.left),
                       std::abs(centerOf(above) - centerOf(place)))
                < heightOf(place) / 2;
        };
        const auto isParagraph = [&](const std::vector<std::size_t>& column) {
            return std::ranges::adjacent_find(column, std::not_fn(goesOn)) == column.end();
        };
        const auto isEndOfRow = [&](const std::vector<std::size_t>& column) {
            return column.size() == 1
                && (lines_[column.front()].isBehindLabelled
                    || std::ranges::find(bands[0], column.front()) == bands[0].end());
        };
        // None is found in two ways with one result: if all are paragraphs the number of columns
        // is returned directly, and otherwise find_if stops at the end, which gives the same.
        return std::ranges::all_of(inColumn, isParagraph)
            ? columns.size()
            : static_cast<std::size_t>(
                std::ranges::find_if(inColumn, isEndOfRow) - inColumn.begin());
    }

    static bool isRightBelow(const FixedRect& place, const FixedRect& above)
    {
        return std::abs(double(above.bottom) - place.top) < heightOf(place) / 2;
    }

    Drawn drawnOf(const Part& part) const
    {
        Drawn all;
        for (const std::size_t line : part)
            all.include(drawn_[line]);
        return all;
    }

    // The index is worked out from the address, so line has to be an element of lines_ itself, not
    // a copy of one.
    const FixedRect& withField(const PageLine& line) const
    {
        return withFields_[static_cast<std::size_t>(&line - lines_.data())];
    }

    // Columns that a band has something between are one.
    std::vector<Column> withBand(std::vector<Column> columns, const Part& band) const
    {
        for (const std::size_t i : band) {
            const FixedRect place = withField(lines_[i]);
            columns.push_back({place.left, place.right, drawn_[i]});
        }
        std::ranges::sort(columns, {}, &Column::left);
        // As the columns are sorted, one pass is enough: a new one begins where nothing before it
        // reaches further than its left edge. Edges that just touch stay apart.
        std::vector<Column> apart;
        for (const Column& column : columns)
            if (apart.empty() || column.left >= apart.back().right)
                apart.push_back(column);
            else
                join(apart.back(), column);
        return apart;
    }

    // Leaves the left edge alone, so next must not begin further left than column.
    static void join(Column& column, const Column& next)
    {
        column.right = std::max(column.right, next.right);
        column.drawn.include(next.drawn);
    }

    // Only where all on the left was drawn before all on the right, or behind it, are they apart.
    static std::vector<Column> joinMixed(const std::vector<Column>& columns)
    {
        // onRight[i] sums up column i and those behind it, with an empty entry past the end, while
        // onLeft grows from the other side. Columns drawn at 0 to 3 and 4 to 7 stay apart; those
        // at 0, 2 and 1, 3 are joined, and so are columns where nothing is known of one side.
        std::vector<Drawn> onRight(columns.size() + 1);
        for (std::size_t i = columns.size(); i-- > 0;) {
            onRight[i] = onRight[i + 1];
            onRight[i].include(columns[i].drawn);
        }
        std::vector<Column> apart;
        Drawn onLeft;
        for (std::size_t i = 0; i < columns.size(); ++i) {
            const bool areKnown = onLeft.count > 0 && onRight[i].count > 0;
            if (i == 0
                || (areKnown && (onLeft.isBefore(onRight[i]) || onRight[i].isBefore(onLeft))))
                apart.push_back(columns[i]);
            else
                join(apart.back(), columns[i]);
            onLeft.include(columns[i].drawn);
        }
        return apart;
    }

    void readRow(Part row)
    {
        const std::vector<Column> columns = withBand({}, row);
        // Has to be stable, so that lines in the same cell stay in the order from the top that
        // cutIntoBands gave them.
        std::ranges::stable_sort(row, {}, [&](std::size_t i) { return columnOf(i, columns); });
        const bool goesOn = goesOnInCell(row);
        if (!goesOn)
            ++row_;
        for (const std::size_t line : row) {
            read_.push_back(std::move(lines_[line]));
            // Cells beside each other share a number, while lines in a single column get one each.
            // Numbers grow but may skip: after row 4, a line that stands alone gets 6.
            read_.back().row = goesOn || columns.size() > 1 ? row_ : ++row_;
            read_.back().columns = around_;
        }
    }

    // Whether it is the next line in the last cell of the row before.
    bool goesOnInCell(const Part& row) const
    {
        // If the last two lines read share a row, that row had several cells, and a single line
        // right below the last may go on in it.
        if (row.size() != 1 || read_.size() < 2
            || read_.back().row != std::prev(read_.end(), 2)->row)
            return false;
        const FixedRect& place = lines_[row.front()].place;
        const FixedRect& above = read_.back().place;
        const double height = heightOf(place);
        return std::abs(double(above.left) - place.left) < height / 2
            && std::abs(double(above.bottom) - place.top) < height / 2;
    }

    std::size_t columnOf(std::size_t line, const std::vector<Column>& columns) const
    {
        return columnAt(withField(lines_[line]).left, columns);
    }

    static std::size_t columnAt(Fixed left, const std::vector<Column>& columns)
    {
        // Finds the last column that begins at or before left; the list must be sorted. With
        // columns at 100 and 300, 299 gives 0 and 300 gives 1. Whatever is left of the first
        // column counts to it, too.
        const auto next = std::ranges::upper_bound(columns, left, {}, &Column::left);
        return static_cast<std::size_t>(std::max(next - columns.begin(), std::ptrdiff_t{1})) - 1;
    }

    const std::vector<TabStop>& stops_;
    std::vector<PageLine> lines_;
    std::vector<FixedRect> withFields_; // where each of them is, with what belongs to it
    std::vector<Drawn> drawn_; // each of them
    std::vector<PageLine> read_;
    // lastColumn_ only grows, so no two columns get the same number, wherever they are nested.
    std::size_t row_ = 0, lastColumn_ = 0;
    std::vector<std::size_t> around_; // what is being read: its columns
};

}

// Positive if letters written from the right prevail: five Hebrew and three Latin ones give 2.
// Digits, most signs and broken bytes count for neither. The length of -1 makes the macro rely on
// the closing zero, which data() provides.
std::int32_t lettersFromRight(const std::string& text)
{
    std::int32_t count = 0;
    for (std::int32_t i = 0; i < static_cast<std::int32_t>(text.size());) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), i, -1, character);
        const UCharDirection direction = u_charDirection(character);
        if (direction == U_LEFT_TO_RIGHT)
            --count;
        else if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC)
            ++count;
    }
    return count;
}

bool hasLetters(const std::string& text, bool orDigits)
{
    const auto size = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < size;) {
        UChar32 character = 0;
        // Broken bytes are read as U+FFFD, which is neither a letter nor a digit, so they can't
        // make this true.
        U8_NEXT_OR_FFFD(text.data(), i, size, character);
        if (orDigits ? u_isalnum(character) : u_isalpha(character))
            return true;
    }
    return false;
}

bool isItemNumber(const std::string& text)
{
    std::int32_t first = 0;
    UChar32 character = 0;
    U8_NEXT_OR_FFFD(text.data(), first, static_cast<std::int32_t>(text.size()), character);
    if (!u_isalnum(character)) {
        // first is now the number of bytes in the first character, so a single sign passes, as a
        // bullet does. Signs of percent and currency don't: they are units behind a field.
        const bool isUnit = character == '%' || u_charType(character) == U_CURRENCY_SYMBOL;
        return !isUnit && text.size() == static_cast<std::size_t>(first);
    }
    // "12." and "a)" pass. Without digits one byte is taken for the letter, so "ab." fails, as
    // does a letter that needs several bytes.
    const std::size_t end
        = std::max<std::size_t>(std::min(text.find_first_not_of("0123456789"), text.size()), 1);
    return text.size() == end + 1 && (text.back() == '.' || text.back() == ')');
}

// There must be at least one number. Of an even count the upper middle one is taken: 1, 2, 3 and 4
// give 3. The copy is reordered, so the caller's list stays as it is.
double medianOf(std::vector<double> numbers)
{
    const auto middle = numbers.begin() + std::ssize(numbers) / 2;
    std::ranges::nth_element(numbers, middle);
    return *middle;
}

// Zero while the middle of the text is between the edges of the stop. With a stop from 100 to 120,
// a middle at 125 misses it by 5.
double missOf(const FixedRect& text, const FixedRect& stop)
{
    const double middle = middleOf(text);
    return std::max({stop.bottom - middle, middle - stop.top, 0.0});
}

bool isBeside(const FixedRect& text, const FixedRect& stop)
{
    // What stands over a stop may as well be in the row above it, whose fields nearly touch it.
    return missOf(text, stop) <= (isAboveOrBelow(text, stop) ? 0 : 0.3 * heightOf(text));
}

// The distance to the box doesn't matter, nor what stands between them.
bool isBehindBox(const FixedRect& text, const std::vector<TabStop>& stops)
{
    return std::ranges::any_of(stops, [&](const TabStop& stop) {
        return stop.kind == TabStop::Kind::box && stop.place.right < text.left
            && isBeside(text, stop.place);
    });
}

bool isQuestionAbove(const FixedRect& text, const TabStop& stop)
{
    // The gap may range from half a line of overlap to a full line, or to 1.4 times the height of
    // the box if that is more.
    const double height = heightOf(text), gap = double(text.bottom) - stop.place.top;
    return stop.kind == TabStop::Kind::box && gap > -height / 2
        && gap < std::max(height, 1.4 * heightOf(stop.place))
        && std::abs(double(text.left) - stop.place.left) < height;
}

std::vector<StopRow> findRows(const std::vector<TabStop>& stops)
{
    std::vector<std::size_t> fromTop(stops.size());
    std::iota(fromTop.begin(), fromTop.end(), 0);
    std::ranges::stable_sort(
        fromTop, std::greater{}, [&](std::size_t i) { return middleOf(stops[i].place); });
    std::vector<StopRow> rows;
    for (const std::size_t i : fromTop) {
        const FixedRect& place = stops[i].place;
        // The front is the highest stop of the row, because rows are sorted from the left only at
        // the very end. Comparing with it, not with the last one added, keeps a slanting row from
        // creeping down the page.
        const auto isInRow = [&](const StopRow& row) {
            const FixedRect& first = stops[row.front()].place;
            // Boxes drawn by hand may be a little aside of their neighbours.
            const bool isNext = std::ranges::none_of(
                row, [&](std::size_t k) { return isAboveOrBelow(stops[k].place, place); });
            // For stops 10 high with middles 6 apart, a neighbour is still in the row, as up to 7
            // are allowed, but one above or below another isn't, as the limit is 5.
            return middleOf(first) - middleOf(place)
                <= (isNext ? 0.7 : 0.5) * std::max(heightOf(place), heightOf(first));
        };
        if (rows.empty() || !isInRow(rows.back()))
            rows.emplace_back();
        rows.back().push_back(i);
    }
    for (StopRow& row : rows)
        std::ranges::stable_sort(row, {}, [&](std::size_t i) { return stops[i].place.left; });
    return rows;
}

void putInLine(
    std::vector<FixedRect>& places, const std::vector<std::size_t>& texts, const FixedRect& line)
{
    double width = 0;
    for (const std::size_t text : texts)
        width += double(places[text].right) - places[text].left;
    // Widths of 20 and 60 in a line from 0 to 40 are halved, which gives 0 to 10 and 10 to 40.
    // Dividing by 1 at least keeps texts without any width from causing a division by zero.
    const double scale = (double(line.right) - line.left) / std::max(width, 1.0);
    double left = line.left;
    for (const std::size_t text : texts) {
        FixedRect& place = places[text];
        const double end = left + scale * (double(place.right) - place.left);
        place = {static_cast<Fixed>(left), line.top, static_cast<Fixed>(end), line.bottom};
        left = end;
    }
}

bool areNotes(const std::vector<const PageLine*>& lines, const std::vector<FixedRect>& fields)
{
    double right = std::numeric_limits<double>::lowest();
    for (const PageLine* const line : lines)
        right = std::max(right, double(line->place.right));
    std::size_t count = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const FixedRect& place = lines[i]->place;
        const double height = heightOf(place);
        const PageLine* const above = i > 0 ? lines[i - 1] : nullptr;
        // If the first word had no room behind the line above, that line was broken there and the
        // text goes on. With a right edge of 500 and a height of 12, a line that ends at 470 has
        // no room for a word of 40, as 470 + 4 + 40 is 514.
        const bool goesOn = above && isNear(above->place.bottom, place.top, height / 2)
            && (lines[i]->beginsInSentence
                || above->place.right + height / 3 + lines[i]->firstWord > right);
        const auto isLevel = [&](const FixedRect& field) {
            return field.right < place.left
                && std::abs(middleOf(field) - middleOf(place)) < height / 2;
        };
        if (goesOn)
            continue;
        if (std::ranges::none_of(fields, isLevel))
            return false;
        ++count;
    }
    // One note among several lines is not enough, but a sole line is. An empty list is refused
    // before its first line would be read.
    return (count > 1 || lines.size() == 1) && lines[0]->last != ':';
}

std::vector<PageLine> joinTexts(
    const std::vector<FixedRect>& places, const std::vector<TabStop>& stops)
{
    // Tells whether a text stands over a field, up to three heights above it, or closely under
    // one, and begins where it does. Two such texts side by side are two labels and must not be
    // joined, however close they are.
    const auto beginsWithField = [&](const FixedRect& text, double miss) {
        return std::ranges::any_of(stops, [&](const TabStop& stop) {
            const double toAbove = double(stop.place.bottom) - text.top;
            const double toBelow = double(text.bottom) - stop.place.top;
            const double height = heightOf(text);
            return stop.kind == TabStop::Kind::field
                && (middleOf(stop.place) < middleOf(text) ? toBelow < 3 * height
                                                          : std::abs(toAbove) < height / 2)
                && std::abs(double(text.left) - stop.place.left) < miss;
        });
    };
    std::vector<std::size_t> fromLeft(places.size());
    std::iota(fromLeft.begin(), fromLeft.end(), 0);
    // Going from the left, a text can only be added behind a line that has already begun, and the
    // texts of a line end up in that order.
    std::ranges::stable_sort(fromLeft, {}, [&](std::size_t i) { return places[i].left; });
    std::vector<PageLine> lines;
    for (const std::size_t i : fromLeft) {
        const FixedRect& place = places[i];
        const auto isBefore = [&](const PageLine& line) {
            const double height = std::min(heightOf(line.place), heightOf(place));
            const double gap = double(place.left) - line.place.right;
            // Across no more than a space the edges must agree almost exactly, since a word within
            // a label may happen to begin near the edge of a field.
            const double miss = gap > 0.3 * height ? height / 3 : fixedOne; // wider than a space
            return std::abs(middleOf(line.place) - middleOf(place)) < height / 2
                && std::abs(gap) < height / 2
                && !(beginsWithField(line.place, miss) && beginsWithField(place, miss));
        };
        const auto line = std::ranges::find_if(lines, isBefore);
        if (line == lines.end()) {
            lines.push_back({place, {i}});
        } else {
            include(line->place, place);
            line->texts.push_back(i);
        }
    }
    return lines;
}

// The texts of a line are indices into drawn, which needs an entry for each of them; 0 stands for
// an unknown order.
std::vector<PageLine> readLines(std::vector<PageLine> lines,
    const std::vector<std::uint32_t>& drawn, const std::vector<TabStop>& stops, bool isEndOfPage)
{
    return Reader{std::move(lines), drawn, stops, isEndOfPage}.run();
}

}
