/*
 * Works out the order in which the lines and stops of a page are read. Lines are first joined from
 * texts and given notes about their words. arrangePage then corrects some labels and lets
 * RowReader split the page into regions, form rows, join texts of several lines and attach labels
 * and answers. Finally it rebuilds the lists of stops and lines in that order and notes for each
 * line which stop it is heard with. Labels refer to stops by number, so on entry each stop's
 * number must equal its index.
 */
#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <iterator>
#include <limits>
#include <optional>
#include <string_view>
#include <unicode/uchar.h>
#include <unicode/utf8.h>
#include <utility>

namespace os {
namespace {

// The index alone doesn't tell which list it belongs to, so isStop must be checked before looking
// it up.
struct Item {
    // For a high field this may be just its upper part, so measurements of the real field go to
    // the stop itself.
    FixedRect place;
    std::size_t index = 0; // of the line or the stop
    bool isStop = false;
};

// The middle and height aren't updated as items are added. Otherwise a row could drift step by
// step and take in the next one.
struct Row {
    std::vector<Item> items; // from the left
    double middle = 0, height = 0; // of its first text, or stop
};

// A part of the page whose lines are in the same columns.
struct Region {
    std::vector<std::size_t> lines, stops;
    std::optional<FixedRect> place;

    // Grows the place to the smallest rectangle around both; the first one included becomes the
    // place itself.
    void include(const FixedRect& one)
    {
        const FixedRect all = place.value_or(one);
        place = FixedRect{std::min(all.left, one.left), std::max(all.top, one.top),
            std::max(all.right, one.right), std::min(all.bottom, one.bottom)};
    }

    // From its texts to a stop. What stands below them rather belongs to them.
    double distanceTo(const FixedRect& stop) const
    {
        // Needs a place. Sideways distance counts half, and a stop above costs half as much again
        // as one below: 20 aside and 10 below gives 10 + 10 = 20, while 20 aside and 10 above
        // gives 10 + 15 = 25.
        const double x = centerOf(stop), y = middleOf(stop);
        return std::max({place->left - x, x - place->right, 0.0}) / 2
            + std::max(place->bottom - y, 0.0) + 1.5 * std::max(y - place->top, 0.0);
    }
};

bool isRightBelow(const PageLine& line, const PageLine& above)
{
    // Takes lines of about the same size only, with a gap or a slight overlap of less than half a
    // height.
    const double height = heightOf(line.place);
    return std::abs(heightOf(above.place) - height) < 0.2 * height
        && std::abs(double(above.place.bottom) - line.place.top) < height / 2;
}

// Whether a line is the next one of a paragraph.
bool goesOn(const PageLine& line, const PageLine& next)
{
    const double height = heightOf(next.place), indent = double(next.place.left) - line.place.left;
    return isRightBelow(next, line) && indent > -height && indent < height;
}

// As "km" behind a field.
bool isUnit(const PageLine& line, const TabStop& stop)
{
    // A text that begins a little inside the field passes as well, as the gap is taken without its
    // sign.
    const double gap = double(line.place.left) - stop.place.right;
    return isBeside(line.place, stop.place) && std::abs(gap) < 0.8 * heightOf(line.place);
}

// Serves for one page and one run. Its vectors run parallel to the lines or the stops and are
// filled step by step: rows first, then the links between lines, then labels, then the order.
// Items keep only indices, so neither list may be reordered meanwhile.
class RowReader {
public:
    RowReader(const std::vector<TabStop>& stops, std::vector<PageLine>& lines, bool isAboveTable)
        : stops_{stops}
        , lines_{lines}
        , isAboveTable_{isAboveTable}
        , rowOf_(lines.size())
        , next_(lines.size())
        , first_(lines.size())
        , limits_(lines.size(), std::numeric_limits<double>::max())
        , isHeading_(lines.size())
        , headings_(stops.size())
        , endings_(stops.size())
        , below_(lines.size())
        , hasLabel_(stops.size())
        , isRead_(stops.size())
    {
        for (const PageLine& line : lines)
            if (line.labelled)
                hasLabel_[*line.labelled] = true;
    }

    std::vector<Item> run()
    {
        // The steps build on each other. Joining lines needs the rows, lowering texts needs the
        // joined lines, headings are judged by the rows next to them, and answers are merged last
        // because that removes rows.
        for (const Region& region : findRegions()) {
            formRows(region);
            joinLines(region);
            lowerTexts();
            findHeadings();
            // The size is asked for anew each time, as joinAnswers may remove rows behind i.
            for (std::size_t i = 0; i < rows_.size(); ++i)
                joinAnswers(i);
            // Headings are left out because their stop reads them, and later lines of a text
            // because its first line does. Without this they would be heard twice.
            for (const Row& row : rows_)
                for (const Item& item : row.items)
                    if (item.isStop)
                        readStop(item);
                    else if (!isHeading_[item.index] && !first_[item.index])
                        readLine(item.index);
        }
        return std::move(read_);
    }

private:
    std::vector<Region> findRegions()
    {
        std::vector<Region> regions;
        std::vector<bool> isFound(stops_.size());
        // A new region begins whenever the columns change from one line to the next, so lines with
        // equal columns must follow each other in the list. A labelled stop goes wherever its
        // label is, however far away it stands.
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            if (i == 0 || lines_[i].columns != lines_[i - 1].columns)
                regions.emplace_back();
            Region& region = regions.back();
            region.lines.push_back(i);
            region.include(lines_[i].place);
            if (const auto stop = lines_[i].labelled) {
                region.stops.push_back(*stop);
                region.include(stops_[*stop].place);
                isFound[*stop] = true;
            }
        }
        // A page without lines still needs one region, or its stops would have none to go to.
        if (regions.empty())
            regions.emplace_back();
        std::vector<std::size_t> unlabelled; // from the top, since they may be rows of a table
        for (std::size_t i = 0; i < stops_.size(); ++i)
            if (!isFound[i])
                unlabelled.push_back(i);
        std::ranges::stable_sort(
            unlabelled, std::greater{}, [&](std::size_t i) { return middleOf(stops_[i].place); });
        for (const std::size_t i : unlabelled) {
            const auto region = std::ranges::min_element(regions, {}, [&](const Region& one) {
                if (!one.place)
                    return std::pair{false, 0.0};
                const std::optional<double> gap = gapInLine(one, stops_[i].place);
                return std::pair{!gap, gap ? *gap : one.distanceTo(stops_[i].place)};
            });
            region->stops.push_back(i);
            // Widens the region for the stops that follow, so a table can grow downwards row by
            // row.
            region->include(stops_[i].place);
        }
        return regions;
    }

    // To the next text of the region that is beside it: right there, or outside of all columns.
    std::optional<double> gapInLine(const Region& region, const FixedRect& stop) const
    {
        std::optional<double> least;
        for (const std::size_t i : region.lines) {
            const FixedRect& text = lines_[i].place;
            // Zero where the two overlap sideways.
            const double gap
                = std::max({double(stop.left) - text.right, double(text.left) - stop.right, 0.0});
            // Within columns a text 10 high is asked only about stops less than 40 away, since
            // farther ones may be beside it in another column.
            if (isBeside(text, stop) && (lines_[i].columns.empty() || gap < 4 * heightOf(text)))
                least = std::min(least.value_or(gap), gap);
        }
        return least;
    }

    // Texts make the rows, and the stops are then put into them. Stops that fit none form rows
    // among themselves. The rows are numbered anew by the sort near the end, so row numbers taken
    // before it hold only until then.
    void formRows(const Region& region)
    {
        rows_.clear();
        std::vector<std::size_t> lines = region.lines;
        std::ranges::stable_sort(
            lines, std::greater{}, [&](std::size_t i) { return middleOf(lines_[i].place); });
        for (const std::size_t i : lines)
            addToRow({lines_[i].place, i}, 0);
        // The height of the line halfway down stands for all, so a large title rarely matters.
        // Without texts it is 0, and no field is cut.
        const double textHeight
            = lines.empty() ? 0 : heightOf(lines_[lines[lines.size() / 2]].place);

        // Fields may be higher than a row. Their texts, and so their rows, are at their top.
        std::vector<Item> stops, alone;
        for (const std::size_t i : region.stops) {
            stops.push_back({stops_[i].place, i, true});
            FixedRect& place = stops.back().place;
            // With texts 10 high, a field from 500 down to 440 is treated as ending at 485, so its
            // middle is 492.5 instead of 470. Only the item is changed, not the stop.
            if (textHeight > 0 && heightOf(place) > 2.5 * textHeight)
                place.bottom = place.top - static_cast<Fixed>(1.5 * textHeight);
        }
        const std::size_t withTexts = rows_.size();
        // Has to be complete before any stop enters a row, because findRowOfLabel takes each
        // item's index for that of a line.
        std::vector<std::optional<std::size_t>> found; // the rows of their labels
        for (const Item& stop : stops)
            found.push_back(findRowOfLabel(stop.index));
        for (std::size_t i = 0; i < stops.size(); ++i) {
            // Its own label decides first, then the label of a stop in the same row, and last a
            // text beside it. So a field without a label follows its neighbour instead of a text
            // that is closer by chance.
            std::optional<std::size_t> row = found[i];
            for (std::size_t k = 0; k < stops.size() && !row; ++k)
                if (isInOneRow(stops[i].place, stops[k].place))
                    row = found[k];
            if (!row)
                row = findRow(findFirstGroup(stops[i].place, stops), withTexts);
            if (row)
                rows_[*row].items.push_back(stops[i]);
            else
                alone.push_back(stops[i]);
        }
        std::ranges::stable_sort(
            alone, std::greater{}, [](const Item& stop) { return middleOf(stop.place); });
        // Starting at withTexts keeps these stops out of the rows of texts, which have been ruled
        // out for them.
        for (const Item& stop : alone)
            addToRow(stop, withTexts);
        std::ranges::stable_sort(rows_, std::greater{}, &Row::middle);
        for (std::size_t i = 0; i < rows_.size(); ++i) {
            std::ranges::stable_sort(
                rows_[i].items, {}, [&](const Item& item) { return startOf(item); });
            // Noted only now that the rows have their final order; joinLines and lowerTexts look
            // lines up by it.
            for (const Item& item : rows_[i].items)
                if (!item.isStop)
                    rowOf_[item.index] = i;
        }
    }

    void addToRow(const Item& item, std::size_t firstRow)
    {
        const double middle = middleOf(item.place), height = heightOf(item.place);
        // Items that overlap sideways by more than half a height can't be read one after the
        // other, so they get rows of their own.
        const auto isOver = [&](const Item& other) {
            return std::min(other.place.right, item.place.right)
                - double(std::max(other.place.left, item.place.left))
                > height / 2;
        };
        const auto row = std::find_if(rows_.begin() + static_cast<std::ptrdiff_t>(firstRow),
            rows_.end(), [&](const Row& one) {
                // Texts must match by half of the lower height, stops by half of the greater. For
                // heights of 10 and 20, two texts may be less than 5 apart, while a stop may be
                // less than 10 away.
                const auto [less, more] = std::minmax(one.height, height);
                return std::abs(one.middle - middle) < (item.isStop ? more : less) / 2
                    && std::ranges::none_of(one.items, isOver);
            });
        if (row == rows_.end())
            rows_.push_back({{item}, middle, height});
        else
            row->items.push_back(item);
    }

    static bool isInOneRow(const FixedRect& one, const FixedRect& other)
    {
        return std::abs(middleOf(one) - middleOf(other))
            < std::max(heightOf(one), heightOf(other)) / 2;
    }

    std::optional<std::size_t> findRowOfLabel(std::size_t stop) const
    {
        // A label above or below its stop gives no row, since the stop isn't on the label's row
        // then.
        for (std::size_t i = 0; i < rows_.size(); ++i)
            for (const Item& item : rows_[i].items)
                if (lines_[item.index].labelled == stop && isLabelBeside(lines_[item.index]))
                    return i;
        return std::nullopt;
    }

    // Of those that lead up to a field, as the groups of an IBAN do, whose label may stand right
    // above the first one.
    static FixedRect findFirstGroup(FixedRect field, const std::vector<Item>& stops)
    {
        const auto isRightBefore = [&](const Item& stop) {
            const double gap = double(field.left) - stop.place.right;
            return stop.place.left < field.left && std::abs(gap) < heightOf(field) / 2
                && isInOneRow(stop.place, field);
        };
        // Comes to an end because each step goes to a stop that begins farther left. A field with
        // nothing right before it is returned as it is.
        while (true) {
            const auto stop = std::ranges::find_if(stops, isRightBefore);
            if (stop == stops.end())
                return field;
            field = stop->place;
        }
    }

    std::optional<std::size_t> findRow(const FixedRect& stop, std::size_t count) const
    {
        // A row with a text straight above or below the stop is not its row, even if another text
        // of it is beside the stop.
        const auto isOver = [&](const Item& item) {
            return !item.isStop && isAboveOrBelow(item.place, stop) && !isBeside(item.place, stop);
        };
        std::optional<std::size_t> found;
        for (std::size_t i = 0; i < count; ++i) {
            if (std::ranges::any_of(rows_[i].items, isOver))
                continue;
            // Among the rows left, the one whose middle is nearest wins, and the upper one on a
            // tie.
            for (const Item& item : rows_[i].items)
                if (!item.isStop && isBeside(item.place, stop)
                    && (!found
                        || std::abs(rows_[i].middle - middleOf(stop))
                            < std::abs(rows_[*found].middle - middleOf(stop))))
                    found = i;
        }
        return found;
    }

    // A text that stands in a field is heard before it.
    double startOf(const Item& item) const
    {
        // A label that begins at 104 in a field from 100 on gets 99, so it sorts before the field.
        // A label that begins farther left keeps its own place, and one noted as behind the field
        // isn't moved.
        if (!item.isStop)
            if (const PageLine& line = lines_[item.index]; line.labelled && !line.isBehindLabelled
                && isBeside(line.place, stops_[*line.labelled].place))
                return std::min(double(line.place.left), stops_[*line.labelled].place.left - 1.0);
        return item.place.left;
    }

    // A label or question of several lines may have its field or boxes beside the first one.
    void joinLines(const Region& region)
    {
        for (const Row& row : rows_)
            for (const Item& item : row.items) {
                if (item.isStop || first_[item.index])
                    continue;
                const auto before = findLineBefore(region, item.index);
                // Each line has at most one successor. If two lines could go on from the same one,
                // the first found keeps it and the other begins a text of its own.
                if (before && !next_[*before]) {
                    next_[*before] = item.index;
                    // Rows are taken from the top, so the line before already knows the beginning
                    // of its text, and all later lines point straight to that.
                    first_[item.index] = first_[*before].value_or(*before);
                }
            }
    }

    // A label of several lines may begin above the row that its field is in, behind others.
    void lowerTexts()
    {
        // A row moves down only if each of its texts goes on in a lower row behind something that
        // begins there or behind a stop. If one text doesn't, the row is heard where it stands.
        for (std::size_t i = 0; i < rows_.size(); ++i) {
            const auto findLower = [&](const Item& item) -> Item* {
                if (item.isStop || first_[item.index])
                    return nullptr;
                for (auto line = next_[item.index]; line; line = next_[*line]) {
                    std::vector<Item>& row = rows_[rowOf_[*line]].items;
                    const auto place = std::ranges::find_if(
                        row, [&](const Item& one) { return !one.isStop && one.index == *line; });
                    // Later lines of other texts don't count, as they aren't heard in that row.
                    const bool isBehind = std::any_of(row.begin(), place,
                        [&](const Item& one) { return one.isStop || !first_[one.index]; });
                    if (rowOf_[*line] != i && place != row.end() && isBehind)
                        return &*place;
                }
                return nullptr;
            };
            if (!std::ranges::all_of(rows_[i].items, findLower))
                continue;
            // The lower item now names the first line, so the whole text is read there through
            // next_. Its place stays that of the lower line, which keeps the row sorted.
            for (const Item& item : rows_[i].items)
                findLower(item)->index = item.index;
            rows_[i].items.clear();
        }
        // Rows are removed only after the loop because rowOf_ holds their numbers. From here on
        // those numbers no longer fit, and the later steps don't use them.
        std::erase_if(rows_, [](const Row& row) { return row.items.empty(); });
    }

    std::optional<std::size_t> findLineBefore(const Region& region, std::size_t line)
    {
        // The line must already be in the row that rowOf_ names, since its neighbours there are
        // looked up.
        const PageLine& own = lines_[line];
        const double height = heightOf(own.place);
        const std::vector<Item>& row = rows_[rowOf_[line]].items;
        const auto here = std::ranges::find_if(
            row, [&](const Item& item) { return !item.isStop && item.index == line; });
        // Right behind a field is the next column, or what goes on there.
        const bool isLabel = isLabelBeside(own) && !own.isBehindLabelled;
        // With a height of 10, a text less than 15 behind a stop begins anew. For a label of its
        // own stop just 6 are kept, since columns of labelled fields may be close together.
        if (here != row.begin() && std::prev(here)->isStop
            && own.place.left - std::prev(here)->place.right < (isLabel ? 0.6 : 1.5) * height)
            return std::nullopt;
        // What goes on behind the last of several answers may stand below any text. Labels of
        // several lines in the next column have them in line.
        const bool isBehindAnswer = own.beginsInSentence && here != row.begin()
            && !std::prev(here)->isStop && lines_[std::prev(here)->index].isBehindLabelled;
        const auto isEndOfAnswers = [&](const PageLine& above) {
            return isBehindAnswer
                && (above.last == '.'
                    || (isLabelBeside(above)
                        && std::abs(double(above.place.left) - own.place.left) > height / 4));
        };
        // A label below "km" isn't the second line of it.
        const auto isUnitAbove = [&](const PageLine& above) {
            return isLabel && std::ranges::any_of(stops_, [&](const TabStop& stop) {
                return isUnit(above, stop);
            });
        };
        const Item* const following = std::next(here) == row.end() ? nullptr : &*std::next(here);
        // Looks up to 3 heights above. The first text that fits by position is the only one tried;
        // if it turns out to be another text, none higher is asked.
        for (std::size_t i = rowOf_[line];
             i-- > 0 && rows_[i].middle - middleOf(own.place) < 3 * height;)
            for (const Item& item : rows_[i].items) {
                const PageLine& above = lines_[item.isStop ? line : item.index];
                if (item.isStop || !isRightBelow(own, above) || !isInLine(own, above)
                    || isEndOfAnswers(above) || isUnitAbove(above))
                    continue;
                return isOneText(region, item.index, line, following) ? std::optional{item.index}
                                                                      : std::nullopt;
            }
        return std::nullopt;
    }

    static bool isInLine(const PageLine& line, const PageLine& above)
    {
        const double height = heightOf(line.place);
        const double indent = double(line.place.left) - above.place.left;
        const double longestNumber = above.isLong ? 3 : 1;
        return (indent > -height / 2 && indent < longestNumber * height)
            || std::abs(double(line.place.right) - above.place.right) < 0.3 * height
            || std::abs(centerOf(line.place) - centerOf(above.place)) < 0.3 * height;
    }

    // Texts go on in the next line where the next word had no room before what stands on the right.
    bool isOneText(const Region& region, std::size_t above, std::size_t line, const Item* following)
    {
        const PageLine &first = lines_[above], &own = lines_[line];
        const double height = heightOf(own.place);
        // What stands to the right of the upper line in its row, and all of the rows between the
        // two. The nearest left edge among these tells how far the text could go.
        std::vector<Item> between;
        for (std::size_t i = rowOf_[above]; i < rowOf_[line]; ++i)
            for (const Item& item : rows_[i].items)
                if (i > rowOf_[above] || item.place.left > first.place.left)
                    between.push_back(item);
        std::erase_if(
            between, [&](const Item& item) { return !item.isStop && first_[item.index]; });
        // Starts from the limit of the line above, so a narrow column found once holds for the
        // rest of the text.
        double limit = limits_[above];
        for (const Item& item : between)
            limit = std::min(limit, double(item.place.left));
        // Fails if something begins well inside the upper line, or if the lower line reaches past
        // the limit and so can't be in the same column.
        if (limit < first.place.right - height / 2 || own.place.right > limit + 0.3 * height)
            return false;
        const double space = 0.3 * height;
        // For a limit of 200, a line ending at 180 and 10 high is full if the next word is 20
        // wide: 180 + 3 + 20 is 203. With nothing on the right the limit is the largest double,
        // and no line is full.
        const bool isFull = first.place.right + space + own.firstWord > limit;
        const bool hasStop = following && following->isStop;
        // A field beside the last line of its label leaves as much room on those above, less what
        // cells have around their texts.
        const bool isFullCell = hasStop && between.empty()
            && first.place.right + space + own.firstWord + 1.5 * height > following->place.left;
        bool goesOn = false;
        // A small letter or a comma at the start makes a continuation likely, so little else is
        // asked: no closing "?", "!" or ":" above, and not two labels of different stops. Other
        // beginnings need much stronger signs, among them a full line and a stop beside the text.
        if (own.beginsInSentence) {
            const bool areLabels
                = isLabelBeside(first) && own.labelled && first.labelled != own.labelled;
            goesOn = std::string_view{"?!:"}.find(first.last) == std::string_view::npos
                && !areLabels
                && (hasStop         ? isFullCell || (first.isLong && isFull)
                        : following ? isFull || isFromOtherRow(own)
                                    : true);
        } else {
            // What ends as a question has its own answers below it.
            goesOn = isFull && first.isLong && !following && !own.labelled && own.last != '?'
                && first.place.bottom - double(own.place.top) < height / 4
                && std::string_view{".?!:"}.find(first.last) == std::string_view::npos
                && std::ranges::any_of(between, &Item::isStop);
        }
        // Or a sentence does so around its fields and boxes, and behind the last of them.
        const bool isRunning = isRunningText(first, between);
        const auto isInSentence = [&](const Item& item) {
            return !item.isStop && lines_[item.index].beginsInSentence
                && (isRunning || lines_[item.index].isLong);
        };
        // Where the sentence already goes on behind a stop, the lower line follows that part and
        // not the beginning of the row.
        if (std::ranges::any_of(between, isInSentence)
            && std::ranges::any_of(between, &Item::isStop))
            return false;
        if (goesOn && isRunning) {
            // If the next word had no room behind the last item either, the sentence broke at the
            // edge of the region and goes on from there. If it had room, the break belongs to the
            // upper line alone. There is a last item, as isRunningText is false without one.
            const double end = between.back().place.right + space + own.firstWord;
            if (!own.beginsInSentence || end > region.place->right)
                return false;
        }
        // Handed on to the next line of the text, which starts from it.
        if (goesOn)
            limits_[line] = limit;
        return goesOn;
    }

    // Whether what is behind a text, a field or a box first, follows as the next words would.
    static bool isRunningText(const PageLine& text, const std::vector<Item>& behind)
    {
        const double most = 0.6 * heightOf(text.place);
        double end = text.place.right;
        // Each gap may be at most 0.6 heights, about what a space takes, measured from the end of
        // the item before.
        for (const Item& item : behind) {
            if (item.place.left - end > most)
                return false;
            end = item.place.right;
        }
        return !behind.empty() && behind.front().isStop;
    }

    bool isLabelBeside(const PageLine& line) const
    {
        return line.labelled && isBeside(line.place, stops_[*line.labelled].place);
    }

    bool isFromOtherRow(const PageLine& line) const
    {
        return line.labelled && !isLabelBeside(line);
    }

    // Labels above or below the fields of a row are heard with their own. What stands before a
    // field is no label of another row.
    void findHeadings()
    {
        // Captions below a row come first. A row that is taken whole as captions is done with,
        // since its texts are then heard with the fields above.
        for (std::size_t i = 0; i < rows_.size(); ++i) {
            // What is nearer to the next row may be labels of that, or heads of a table's heads.
            const bool isNear = i + 1 == rows_.size()
                ? !isAboveTable_
                : (i > 0
                    && rows_[i - 1].middle - rows_[i].middle
                        < rows_[i].middle - rows_[i + 1].middle);
            if (i > 0 && addCaptions(rows_[i - 1].items, rows_[i].items, isNear))
                continue;
            const std::vector<Item>& row = rows_[i].items;
            // Heads of a table stay where they are, so they are heard as a row of their own and
            // not spread over the first row of fields.
            if (isHeadOfTable(i))
                continue;
            addHeadsOfBoxes(row);
            for (auto item = row.begin(); item != row.end(); ++item) {
                if (item->isStop || !isFromOtherRow(lines_[item->index])
                    || (std::next(item) != row.end() && isBefore(item->index, *std::next(item))))
                    continue;
                const PageLine& line = lines_[item->index];
                // Beside others that have their fields on this row, it has its own here, too.
                if (middleOf(line.place) > stops_[*line.labelled].place.top
                    && std::any_of(item, row.end(), [](const Item& one) { return one.isStop; }))
                    below_[item->index] = line.labelled;
                else
                    addHeading(item->index, *line.labelled, line.isBehindLabelled);
            }
        }
    }

    // Of several columns, which go on in the second row, and of which some have no fields.
    bool isHeadOfTable(std::size_t row) const
    {
        // Columns show only if they go on, so two more rows are needed.
        if (row + 2 >= rows_.size())
            return false;
        const std::vector<Item>& heads = rows_[row].items;
        const std::vector<Item>&first = rows_[row + 1].items, &second = rows_[row + 2].items;
        const bool hasTexts = !std::ranges::all_of(first, &Item::isStop);
        const auto hasField = [&](const Item& head) {
            const auto label = head.isStop ? std::nullopt : lines_[head.index].labelled;
            // Looks up the stop of the label and may be called only when there is one; the return
            // statement below checks that first.
            const auto isBelow = [&](const Item& item) {
                // Texts count in the second row only if the first row has some, too. Otherwise a
                // text below a row of mere fields would pass for a cell.
                return (item.isStop || hasTexts)
                    && std::abs(double(item.place.left) - stops_[*label].place.left)
                    < heightOf(head.place) / 4;
            };
            return label && std::ranges::any_of(first, [&](const Item& item) {
                return item.isStop && isBelow(item);
            }) && std::ranges::any_of(second, isBelow);
        };
        const auto isText
            = [&](const Item& head) { return !head.isStop && !lines_[head.index].labelled; };
        // Rows have at least one item here, since lowerTexts removed the empty ones.
        const auto beginsWithBox = [&](const std::vector<Item>& items) {
            return items.front().isStop && stops_[items.front().index].kind == TabStop::Kind::box;
        };
        const bool isOrder = beginsWithBox(first) && beginsWithBox(second); // of what is ticked
        // Three heads are needed, one of them without a field, as two labels above two fields are
        // common outside of tables. If both rows begin with a box, two heads are enough.
        return (isOrder ? heads.size() > 1 : heads.size() > 2 && std::ranges::any_of(heads, isText))
            && std::ranges::all_of(
                heads, [&](const Item& head) { return isText(head) || hasField(head); });
    }

    // Among labels above a row of fields, there may be one of a box.
    void addHeadsOfBoxes(const std::vector<Item>& row)
    {
        const auto isHead = [&](const Item& item) {
            return !item.isStop && isFromOtherRow(lines_[item.index])
                && !lines_[item.index].isBehindLabelled;
        };
        for (const Item& item : row) {
            // Such a text is looked at only if another one in the row is a label from above, and
            // the box must not have a label yet.
            if (item.isStop || lines_[item.index].labelled || std::ranges::none_of(row, isHead))
                continue;
            const auto box = std::ranges::find_if(stops_, [&](const TabStop& stop) {
                return isQuestionAbove(item.place, stop) && !hasLabel_[stop.number];
            });
            if (box != stops_.end())
                addHeading(item.index, box->number, false);
        }
    }

    // Whether a text that may be the label of another row belongs to what follows it in its own.
    // That may also be in the next column.
    bool isBefore(std::size_t line, const Item& next) const
    {
        // The text must have a label's stop, which the caller has checked.
        const PageLine& text = lines_[line];
        // Asks again about the stop of that label, keeping the label's place. It ends there,
        // because the second call is for a stop.
        if (!next.isStop && isLabelBeside(lines_[next.index])
            && !lines_[next.index].isBehindLabelled)
            return isBefore(line, {next.place, *lines_[next.index].labelled, true});
        // Three signs suffice: the stop is less than 1.5 heights behind, the text's own stop
        // reaches past where the next one begins, or a question stands before a box.
        return next.isStop
            && (next.place.left - text.place.right < 1.5 * heightOf(text.place)
                || stops_[*text.labelled].place.right > next.place.left
                || (text.last == '?' && stops_[next.index].kind == TabStop::Kind::box));
    }

    // A row of texts right below one of fields, as "Day", "Month" and "Year", whose first field may
    // have a label on its left, too.
    bool addCaptions(
        const std::vector<Item>& fields, const std::vector<Item>& captions, bool isNear)
    {
        // Takes the whole row or nothing: the headings are added only after all captions have
        // passed, so a failed try leaves no trace.
        std::vector<std::size_t> found;
        std::ptrdiff_t balance = 0; // of those that are labels of these fields, and of others
        // Where each field has one, they may begin anywhere below it.
        const bool hasEachOne
            = std::ranges::count_if(fields, &Item::isStop) == std::ssize(captions);
        bool areInLine = true;
        for (const Item& caption : captions) {
            const double height = heightOf(caption.place);
            const auto field = std::ranges::find_if(fields, [&](const Item& item) {
                if (!item.isStop || stops_[item.index].kind != TabStop::Kind::field)
                    return false;
                const FixedRect& place = stops_[item.index].place;
                // Captions usually share the left edge or the centre of their field, each within
                // one height.
                const bool isInLine = std::abs(double(place.left) - caption.place.left) < height
                    || std::abs(centerOf(place) - centerOf(caption.place)) < height;
                // With captions 10 high, their top must be less than 15 from the bottom of the
                // field. If the counts match, being anywhere below is enough, but then each field
                // can be taken only once in that way.
                const bool isBelow
                    = std::abs(double(place.bottom) - caption.place.top) < 1.5 * height
                    && (isInLine
                        || (hasEachOne && isAboveOrBelow(place, caption.place)
                            && std::ranges::find(found, item.index) == found.end()));
                // Remembers whether a caption was accepted just because the counts match, which
                // asks for more certainty below.
                areInLine = areInLine && (isInLine || !isBelow);
                return isBelow;
            });
            if (caption.isStop || field == fields.end())
                return false;
            found.push_back(field->index);
            const PageLine& line = lines_[caption.index];
            if (line.labelled)
                balance += line.labelled == field->index ? 1 : -1;
        }
        const auto isQuestion = [&](const Item& caption) {
            return std::ranges::any_of(
                stops_, [&](const TabStop& stop) { return isQuestionAbove(caption.place, stop); });
        };
        // Three captions without labels have a balance of 0, which is enough if they are near and
        // in line; otherwise more must belong to these fields than to others. Two for and one
        // against give 1 and pass in both cases.
        if (found.size() < 2 || balance < (isNear && areInLine ? 0 : 1)
            || std::ranges::any_of(captions, isQuestion))
            return false;
        for (std::size_t i = 0; i < found.size(); ++i)
            addHeading(captions[i].index, found[i], false);
        return true;
    }

    void addHeading(std::size_t line, std::size_t stop, bool isBehind)
    {
        // The stop reads a text from its first line, so that line is noted whichever line was
        // found.
        const std::size_t first = first_[line].value_or(line);
        // The first stop to claim a text keeps it, or it would be heard twice.
        if (isHeading_[first])
            return;
        isHeading_[first] = true;
        (isBehind ? endings_ : headings_)[stop].push_back(first);
    }

    // What belongs to one text of a row, as in a cell: its fields, and boxes below it.
    struct Cell {
        std::vector<Item> items;
        // Kept apart from the items because lower rows are matched with the boxes' left edges.
        std::vector<Fixed> boxes; // where they begin
        bool hasField = false;

        void add(const Item& item, const std::vector<TabStop>& stops)
        {
            items.push_back(item);
            if (item.isStop && stops[item.index].kind == TabStop::Kind::box)
                boxes.push_back(item.place.left);
            hasField = hasField || (item.isStop && stops[item.index].kind == TabStop::Kind::field);
        }
    };

    std::vector<Cell> findCells(const std::vector<Item>& row) const
    {
        std::vector<Cell> cells;
        for (auto item = row.begin(); item != row.end(); ++item) {
            // With a text 10 high, less than 8 behind a stop counts as the words of that stop and
            // stays in its cell.
            const bool isBehindStop = item != row.begin() && std::prev(item)->isStop
                && item->place.left - std::prev(item)->place.right < 0.8 * heightOf(item->place);
            const auto isOfBox = [&](const PageLine& line) { // which may have its word before it
                return isLabelBeside(line) && stops_[*line.labelled].kind == TabStop::Kind::box;
            };
            // "yes, from", a day, "to", another day
            const bool goesOnBehindBox = !cells.empty() && cells.back().hasField
                && cells.back().items.front().isStop && !cells.back().boxes.empty();
            // In "Sex [ ] m [ ] f  Married? [ ] yes" a cell begins at "Sex" and another at
            // "Married?", while "m", "f" and "yes" stay with their boxes. A stop alone never
            // begins a cell, except at the start of the row.
            if (cells.empty()
                || (!item->isStop && !isBehindStop && !goesOnBehindBox
                    && !isOfBox(lines_[item->index])))
                cells.emplace_back();
            cells.back().add(*item, stops_);
        }
        return cells;
    }

    // Whether a row has all that the one above it has, and in the same columns. Boxes below it are
    // no answers to what it says.
    bool isNextOfTable(const std::vector<Item>& above, const std::vector<Item>& row) const
    {
        const auto isInColumn = [&](const Item& upper, const Item& item) {
            const FixedRect &one = upper.place, &other = item.place;
            // One match of left edge, right edge or centre is enough, as cells may be aligned in
            // any of these ways.
            const double miss = std::min(
                {std::abs(double(one.left) - other.left), std::abs(double(one.right) - other.right),
                    std::abs(centerOf(one) - centerOf(other))});
            return upper.isStop == item.isStop && miss < heightOf(other) / 2
                && (!item.isStop || stops_[upper.index].kind == stops_[item.index].kind);
        };
        // Rows of different length are never equal. A row of texts alone is not taken for one of
        // the table.
        return std::ranges::any_of(row, &Item::isStop)
            && std::ranges::equal(above, row, isInColumn);
    }

    // Questions beside each other may have their boxes below them, in several rows. Each is heard
    // with its own.
    void joinAnswers(std::size_t first)
    {
        if (first > 0 && isNextOfTable(rows_[first - 1].items, rows_[first].items))
            return;
        // With a single cell there is nothing to sort out, as the rows are already heard one after
        // the other.
        std::vector<Cell> cells = findCells(rows_[first].items);
        const double height = rows_[first].height;
        std::size_t end = first + 1;
        // The distance is taken from the row before, so many rows may follow in short steps. With
        // heights of 10 each step must be less than 35.
        while (cells.size() > 1 && end < rows_.size()
            && rows_[end - 1].middle - rows_[end].middle < 3.5 * std::max(height, rows_[end].height)
            && addAnswers(cells, rows_[end].items, height))
            ++end;
        if (end == first + 1)
            return;
        // The items are written back cell by cell, so each question is followed by all of its own
        // answers. The row must not be sorted by position afterwards, or they would mix again.
        rows_[first].items.clear();
        for (const Cell& cell : cells)
            std::ranges::copy(cell.items, std::back_inserter(rows_[first].items));
        rows_.erase(rows_.begin() + static_cast<std::ptrdiff_t>(first) + 1,
            rows_.begin() + static_cast<std::ptrdiff_t>(end));
    }

    // As "Other", with a field and maybe a box, below the boxes of each.
    bool hasFieldForEach(const std::vector<Cell>& cells, const std::vector<Item>& row) const
    {
        // Either a label and its field, or a box before both. Needs at least one cell; the caller
        // has two or more.
        const std::size_t size = row.size() / cells.size(); // of what each has
        if (size < 2 || size > 3 || row.size() != size * cells.size())
            return false;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            const Item &first = row[size * i], &label = row[size * i + size - 2],
                       &field = row[size * i + size - 1];
            // The words must be the same in each cell, so a row of different labels isn't taken.
            // The first label is checked before the others are compared with it.
            if (cells[i].boxes.empty() || label.isStop || !field.isStop
                || stops_[field.index].kind != TabStop::Kind::field
                || (size == 3 && !(first.isStop && stops_[first.index].kind == TabStop::Kind::box))
                || (lines_[label.index].labelled != field.index
                    && !(size == 3 && lines_[label.index].labelled == first.index))
                || lines_[label.index].words != lines_[row[size - 2].index].words
                || std::abs(double(first.place.left) - cells[i].items.front().place.left)
                    > heightOf(label.place))
                return false;
        }
        return true;
    }

    // False where a row has more than what belongs into the cells above it.
    bool addAnswers(std::vector<Cell>& cells, const std::vector<Item>& row, double height) const
    {
        // Works on a copy, so cells are unchanged if an item of the row doesn't fit.
        std::vector<Cell> all = cells;
        std::vector<bool> isBegun(cells.size());
        const bool isForEach = hasFieldForEach(cells, row);
        for (const Item& item : row) {
            // Takes the rightmost cell that begins at most one height right of the item. For cells
            // at 100 and 300 and a height of 10, an item at 292 goes to the second and one at 285
            // to the first.
            std::size_t i = cells.size() - 1;
            while (i > 0 && cells[i].items.front().place.left > item.place.left + height)
                --i;
            // An item that reaches into the next cell spans several and so ends the answers.
            if (i + 1 < cells.size() && item.place.right > cells[i + 1].items.front().place.left)
                return false;
            const Cell& cell = cells[i];
            const auto isHere
                = [&](Fixed place) { return std::abs(double(place) - item.place.left) < height; };
            // The first item of a row must begin below a box, or below the question if it has
            // neither boxes nor a field yet. Those behind it need not, as the cell has begun.
            const bool isInLine = cell.boxes.empty()
                ? !cell.hasField && isHere(cell.items.front().place.left)
                : std::ranges::any_of(cell.boxes, isHere);
            // The name of a table's row may be taken for the label of a box in the next column.
            const auto isLabelHere = [&](const PageLine& line) {
                return isLabelBeside(line)
                    && (i + 1 == cells.size()
                        || stops_[*line.labelled].place.left
                            < cells[i + 1].items.front().place.left - height / 2);
            };
            const bool isField = item.isStop && stops_[item.index].kind == TabStop::Kind::field;
            const auto isItsLabel = [&](const Item& label) {
                return !label.isStop && lines_[label.index].labelled == item.index;
            };
            // A field without a label fits if it has the same left and right edge as the last stop
            // of the cell, within a quarter of the height.
            const auto isRightBelow = [&](const Item& above) { // as the next line of an address
                return above.isStop && !hasLabel_[item.index]
                    && std::abs(double(above.place.left) - item.place.left) < height / 4
                    && std::abs(double(above.place.right) - item.place.right) < height / 4;
            };
            // A field needs a label in the cell or that other field above. A box needs a label
            // somewhere, and a text must be the label of a stop here or a later line of another
            // text.
            const bool isAnswer = isField
                ? isRightBelow(cell.items.back()) || std::ranges::any_of(cell.items, isItsLabel)
                : (isBegun[i] || isInLine)
                    && (item.isStop ? hasLabel_[item.index]
                                    : isLabelHere(lines_[item.index]) || first_[item.index]);
            if (!isAnswer && !isForEach)
                return false;
            isBegun[i] = isBegun[i] || !isField;
            all[i].add(item, stops_);
        }
        cells = std::move(all);
        return true;
    }

    void readLine(std::size_t line)
    {
        std::optional<std::size_t> stop;
        // Follows the whole text, and a stop noted for its lines comes only after the last of
        // them. If several lines have one, the last counts.
        for (std::optional<std::size_t> one = line; one; one = next_[*one]) {
            read_.push_back({lines_[*one].place, *one});
            stop = below_[*one] ? below_[*one] : stop;
        }
        if (stop)
            readStop({stops_[*stop].place, *stop, true});
    }

    void readStop(const Item& stop)
    {
        // A stop can turn up twice, as when two lines are its labels or a text has already taken
        // it along.
        if (isRead_[stop.index])
            return;
        // Set before the headings are read, since these may lead back to the same stop and would
        // otherwise never end.
        isRead_[stop.index] = true;
        for (const std::size_t heading : headings_[stop.index])
            readLine(heading);
        // Uses the full place of the stop, not the upper part that formRows may have kept.
        read_.push_back({stops_[stop.index].place, stop.index, true});
        for (const std::size_t ending : endings_[stop.index])
            readLine(ending);
    }

    const std::vector<TabStop>& stops_;
    std::vector<PageLine>& lines_;
    bool isAboveTable_ = false;
    std::vector<Row> rows_;
    std::vector<std::size_t> rowOf_; // each line
    // first_ is empty for the line that begins a text, and also for one that stands alone, so an
    // empty value means that the line is heard by itself.
    std::vector<std::optional<std::size_t>> next_, first_; // of a text of several lines
    std::vector<double> limits_; // how far its lines could go to the right
    std::vector<bool> isHeading_;
    std::vector<std::vector<std::size_t>> headings_, endings_; // before and behind each stop
    std::vector<std::optional<std::size_t>> below_; // the stop that each line has there
    std::vector<bool> hasLabel_, isRead_; // of the stops
    std::vector<Item> read_;
};

// What ends with a colon between two fields is the label of the lower one, however close the upper.
void lowerLabels(const std::vector<TabStop>& stops, std::vector<PageLine>& lines)
{
    for (PageLine& line : lines) {
        const FixedRect& text = line.place;
        // Only labels whose middle isn't above the bottom of their field are looked at; one beside
        // or above it is already right.
        if (line.last != ':' || !line.labelled
            || middleOf(text) > stops[*line.labelled].place.bottom)
            continue;
        const auto next = std::ranges::find_if(stops, [&](const TabStop& stop) {
            // For a text 10 high with its bottom at 500, the top of the lower field must be above
            // 487 and below 505.
            const double height = heightOf(text), gap = double(text.bottom) - stop.place.top;
            return stop.kind == TabStop::Kind::field && gap > -height / 2 && gap < 1.3 * height
                && std::abs(double(text.left) - stop.place.left) < height / 2;
        });
        // A field that has a label keeps it, and the line then stays with the upper field.
        if (next == stops.end()
            || std::ranges::find(lines, next->number, &PageLine::labelled) != lines.end())
            continue;
        line.labelled = next->number;
        line.isBehindLabelled = false;
    }
}

// Below the last row of a table, whose other fields have none, stands no caption.
void releaseHeadings(const std::vector<TabStop>& stops, std::vector<PageLine>& lines)
{
    // Looks at places alone, not at labels, so releasing one line doesn't change the outcome for
    // the next.
    const auto isRightBelow = [](const FixedRect& text, const TabStop& stop) {
        const double height = heightOf(text);
        return middleOf(text) < stop.place.bottom && isAboveOrBelow(text, stop.place)
            && double(stop.place.bottom) - text.top < 1.5 * height;
    };
    for (PageLine& line : lines) {
        if (!line.labelled || !isRightBelow(line.place, stops[*line.labelled]))
            continue;
        const TabStop& own = stops[*line.labelled];
        std::size_t others = 0;
        bool hasCaptions = false;
        // Counts the stops for which missOf gives 0 against its own, and notes whether one of them
        // has a text right below it.
        for (const TabStop& stop : stops)
            if (&stop != &own && missOf(stop.place, own.place) == 0) {
                ++others;
                hasCaptions |= std::ranges::any_of(lines, [&](const PageLine& one) {
                    return &one != &line && isRightBelow(one.place, stop);
                });
            }
        const bool hasTextBeside = std::ranges::any_of(
            lines, [&](const PageLine& one) { return isBeside(one.place, own.place); });
        // Two others without captions are needed, as one alone might simply lack its caption. A
        // text beside the field speaks for a single row and keeps the label.
        if (others > 1 && !hasCaptions && !hasTextBeside) {
            line.labelled.reset();
            line.isBehindLabelled = false;
        }
    }
}

}

void noteWords(PageLine& line, const std::vector<std::string>& wordsOfTexts)
{
    // The texts are joined without anything between them, so spaces count only where the texts
    // themselves have them.
    std::string words;
    for (const std::size_t text : line.texts)
        words += wordsOfTexts[text];
    const auto size = static_cast<std::int32_t>(words.size());
    std::int32_t end = 0;
    UChar32 character = 0;
    // Bytes that are no valid UTF-8 give U+FFFD, which is no small letter. For empty words this
    // reads the zero at the end of the string, so such a line doesn't begin in a sentence.
    U8_NEXT_OR_FFFD(words.data(), end, size, character);
    line.beginsInSentence = u_islower(character) || character == ',';
    // This is a byte and not a whole character. It is compared with ASCII signs, which no byte of
    // a longer UTF-8 character equals.
    line.last = words.empty() ? '\0' : words.back();
    // Two spaces are enough: "The food is" is long, and "First name" isn't.
    line.isLong = std::ranges::count(words, ' ') > 1;
    const std::size_t first = std::min(words.find(' '), words.size());
    line.firstWord = (double(line.place.right) - line.place.left) * static_cast<double>(first)
        / static_cast<double>(std::max<std::size_t>(words.size(), 1));
    // Moved last, since the size and the first space are read from it before.
    line.words = std::move(words);
}

std::vector<PageLine> joinNotedTexts(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    // The lines hold indices of texts, so words must have an entry for each place.
    std::vector<PageLine> lines = joinTexts(texts.places, stops);
    for (PageLine& line : lines)
        noteWords(line, texts.words);
    return lines;
}

std::vector<PageLine> joinTextsFromTop(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    std::vector<PageLine> lines = joinNotedTexts(texts, stops);
    // Lines at the same height keep the order in which they were joined.
    std::ranges::stable_sort(
        lines, std::greater{}, [](const PageLine& line) { return middleOf(line.place); });
    return lines;
}

std::vector<TextPlace> arrangePage(
    std::vector<TabStop>& stops, std::vector<PageLine>& lines, bool isAboveTable)
{
    // Labels are moved to lower fields first, so that those lines are then judged by their new
    // stop.
    lowerLabels(stops, lines);
    releaseHeadings(stops, lines);
    const std::vector<Item> order = RowReader{stops, lines, isAboveTable}.run();
    std::vector<TabStop> arrangedStops;
    std::vector<PageLine> arrangedLines;
    std::vector<TextPlace> places;
    const auto isOf = [&](const PageLine& line, std::size_t stop) { return line.labelled == stop; };
    // Goes through the order once. When a stop comes, the lines since the last stop are checked
    // backwards and marked as its label, up to the first that isn't.
    for (const Item& item : order)
        if (item.isStop) {
            // Its label is next to it.
            for (std::size_t i = arrangedLines.size(); i-- > 0
                 && places[i].stop == arrangedStops.size() && !places[i].isAfter
                 && isOf(arrangedLines[i], item.index);)
                places[i].isLabel = true;
            // The stop keeps its old number, and so do the labels of the lines. After this its
            // index is another one, so a label must be compared with number and no longer used as
            // an index.
            arrangedStops.push_back(stops[item.index]);
        } else {
            const PageLine& line = lines[item.index];
            // The index that the next stop will get. A line after the last stop that isn't
            // attached to it gets the number of all stops, which is no valid index.
            const std::size_t next = arrangedStops.size();
            TextPlace place{next};
            // Only a text directly behind a stop can belong to it: once another line waits for the
            // next stop, this is false.
            const bool isNext = next > 0 && (places.empty() || places.back().stop < next);
            if (isNext
                && (line.labelled ? isOf(line, arrangedStops.back().number)
                                  : isUnit(line, arrangedStops.back())))
                place = {next - 1, true, true};
            else if (!line.labelled && !places.empty() && places.back().isAfter
                && places.back().stop + 1 == next && goesOn(arrangedLines.back(), line))
                place = places.back();
            // Added together with the line, so places and lines keep the same indices.
            places.push_back(place);
            arrangedLines.push_back(line);
        }
    stops = std::move(arrangedStops);
    lines = std::move(arrangedLines);
    return places;
}

}
