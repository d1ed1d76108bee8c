/*
 * Puts the texts and tab stops of a page in the order in which they are to be heard. `readPage`
 * tidies the texts and sets item numbers aside, then `OrderChooser` compares orders with and
 * without blocks read one after the other. A try goes down through `readWithBlocks`, `FramedPage`
 * and `readWhole` to `Parts`, which reads strip by strip. The layers work on a part of the page
 * with indexes of its own and map them back before they return. Stops come back through their
 * parameter in the order heard, and the `stop` of a `TextPlace` counts in that order, so both must
 * be used together.
 */
#include "system/reading/page_reading.h"

#include "system/reading/aligned_captions.h"
#include "system/reading/answer_cells.h"
#include "system/reading/captions_below.h"
#include "system/reading/cell_texts.h"
#include "system/reading/column_heads.h"
#include "system/reading/drawn_columns.h"
#include "system/reading/field_lists.h"
#include "system/reading/field_stacks.h"
#include "system/reading/footnote_marks.h"
#include "system/reading/headed_blocks.h"
#include "system/reading/item_numbers.h"
#include "system/reading/justified_lines.h"
#include "system/reading/line_breaks.h"
#include "system/reading/questionnaires.h"
#include "system/reading/side_blocks.h"
#include "system/reading/told_order.h"
#include "system/reading/twin_blocks.h"
#include "system/reading/wrapped_captions.h"
#include "system/reading/wrapped_fields.h"
#include "system/reading/wrapped_labels.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>
#include <optional>
#include <string>
#include <unicode/utf8.h>
#include <utility>

namespace os {
namespace {

// Reads the page in strips from top to bottom. `read_` and `arranged_` grow together, because the
// places in the one are positions in the other. Both are moved out at the end, so an object serves
// for one page. The number of a stop must be its index in `stops_`.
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
        // The bottom of a table becomes the top of the next strip, so this relies on the tables
        // coming from top to bottom.
        double top = std::numeric_limits<double>::max();
        for (const FieldTable& table : findFieldTables(texts_, stops_)) {
            readBetween(top, table.top);
            readTable(table);
            top = table.bottom;
        }
        // The lowest value is more than a limit: `readBetween` compares with it to know that no
        // table follows.
        readBetween(top, std::numeric_limits<double>::lowest());
        return std::move(read_);
    }

    // To be called once and after `run`, which fills what is moved out here.
    std::vector<TabStop> arrangedStops() { return std::move(arranged_); }

private:
    // Copies what lies in the strip, reads that with indexes from zero, and appends the result
    // with rows, texts and stops counted for the whole page.
    void readBetween(double top, double bottom)
    {
        // The middle decides, and only the lower limit belongs to the strip. A text whose middle
        // is just at the top of a table is thus read above it, and one at its bottom is not read
        // again below it.
        const auto isHere = [&](const FixedRect& place) {
            return middleOf(place) < top && middleOf(place) >= bottom;
        };
        PageTexts texts;
        texts.frames = texts_.frames;
        // From the index in the strip to that in `texts_`; the lines need it once they are read.
        std::vector<std::size_t> numbers;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (isHere(texts_.places[i])) {
                numbers.push_back(i);
                texts.places.push_back(texts_.places[i]);
                texts.drawn.push_back(texts_.drawn[i]);
                texts.words.push_back(texts_.words[i]);
            }
        std::vector<TabStop> stops;
        std::vector<std::size_t> numbersOfStops;
        for (const TabStop& stop : stops_)
            if (isHere(stop.place)) {
                // Keeps the old number before the copy gets a new one, as the steps below find a
                // stop by its position in the strip.
                numbersOfStops.push_back(stop.number);
                stops.push_back(stop);
                stops.back().number = stops.size() - 1;
            }
        moveFieldsBehindLabels(texts, stops);
        joinLineBreaks(texts, stops);
        spreadWrappedFields(texts, stops);
        // From here on `stops` has one entry for a whole stack, with new numbers. `stacks` leads
        // from these to the numbers in the strip, and `numbersOfStops` from there to the page.
        const std::vector<StopRow> stacks = joinStacks(texts, stops);
        raiseCaptionsBelow(texts, stops);
        joinWrappedCaptions(texts, stops);
        straightenLabels(texts, stops, bottom != std::numeric_limits<double>::lowest());
        std::vector<PageLine> lines = readLines(joinNotedTexts(texts, stops), texts.drawn, stops,
            bottom == std::numeric_limits<double>::lowest());
        findColumnHeads(lines, stops);
        // Has to wait until the heads are found, since up to then the lines name the texts of the
        // strip.
        for (PageLine& line : lines)
            for (std::size_t& text : line.texts)
                text = numbers[text];
        const std::vector<TextPlace> places
            = arrangePage(stops, lines, bottom != std::numeric_limits<double>::lowest());
        const std::size_t firstRow = nextRow_;
        // Counts parts, not stacks, and starts from what was arranged before. With 2 stops
        // arranged and stacks of 1 and 3 parts, this gets 3 and 6. The stops may have changed
        // places by now, so the stack is found by number and not by position.
        std::vector<std::size_t> ends; // how many stops are heard up to each
        for (const TabStop& stop : stops)
            ends.push_back(
                (ends.empty() ? arranged_.size() : ends.back()) + stacks[stop.number].size());
        for (std::size_t i = 0; i < lines.size(); ++i) {
            PageLine& line = lines[i];
            // Rows begin at zero in a strip, so they are moved behind those of the strips and
            // tables above.
            line.row += firstRow;
            nextRow_ = std::max(nextRow_, line.row + 1);
            // A label of a stack is given to its first part.
            if (line.labelled)
                line.labelled = numbersOfStops[stacks[*line.labelled].front()];
            read_.lines.push_back(std::move(line));
            TextPlace place = places[i];
            // With the ends 3 and 6, a line before the second stack gets 3, the position of its
            // first part, and one after it gets 5, that of its last. A line behind all the stops
            // has the count of them as its stop and gets the last end.
            const std::size_t before = place.stop == 0 ? arranged_.size() : ends[place.stop - 1];
            place.stop = place.isAfter ? ends[place.stop] - 1 : before;
            read_.places.push_back(place);
        }
        // Only now, because the ends and places above were counted with the old size of
        // `arranged_`.
        for (const TabStop& stop : stops)
            for (const std::size_t part : stacks[stop.number])
                arranged_.push_back(stops_[numbersOfStops[part]]);
    }

    // The numbers of the parts that each of the stops has then.
    static std::vector<StopRow> joinStacks(const PageTexts& texts, std::vector<TabStop>& stops)
    {
        std::vector<StopRow> parts(stops.size());
        // A stop that is in no stack is its own single part.
        for (std::size_t i = 0; i < stops.size(); ++i)
            parts[i] = {i};
        // The nearest field stands for the stack. All its fields are emptied first and the nearest
        // is filled after that, as it may be one of them; the other way round its parts would be
        // lost.
        for (const FieldStack& stack : findFieldStacks(texts, stops)) {
            for (const std::size_t part : stack.fields)
                parts[part].clear();
            parts[stack.nearest] = stack.fields;
            FixedRect& place = stops[stack.nearest].place;
            // Only parts in the same line widen the place, and only to the right, so that it does
            // not grow over other lines.
            for (const std::size_t part : stack.fields)
                if (isBeside(stops[part].place, place))
                    place.right = std::max(place.right, stops[part].place.right);
        }
        // The stops go first, since their old numbers are still indexes in `parts`. Both keep
        // their order, so afterwards entry `i` of the one belongs to entry `i` of the other. Of
        // four stops with 1, 2 and 3 in a stack, {0} and {1, 2, 3} are left.
        std::erase_if(stops, [&](const TabStop& stop) { return parts[stop.number].empty(); });
        std::erase_if(parts, [](const StopRow& part) { return part.empty(); });
        for (std::size_t i = 0; i < stops.size(); ++i)
            stops[i].number = i;
        return parts;
    }

    // Tables skip all the steps of `readBetween`: the cells are told in the order in which they
    // come, with the places as they are.
    void readTable(const FieldTable& table)
    {
        for (const FieldTable::Cell& cell : table.cells) {
            if (cell.stop) {
                arranged_.push_back(stops_[*cell.stop]);
                continue;
            }
            for (const std::size_t text : cell.texts) {
                // The texts of a cell are lines of their own but share a row. They are placed
                // before the next stop to be arranged, so behind the stops of the cells already
                // read.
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
    // In the order heard, with the numbers they have in `stops_`.
    std::vector<TabStop> arranged_;
    // One more than the highest row given so far.
    std::size_t nextRow_ = 0;
};

// Upright words can be higher than wide if they are short, as a single digit is, so at least four
// letters are needed. Bytes that continue a UTF-8 sequence are not counted, which makes "ü" one
// letter. Four letters 10 wide are sideways from a height above 20.
bool isSideways(const PageTexts& texts, std::size_t i)
{
    const FixedRect& place = texts.places[i];
    const auto isLetter = [](char byte) { return !U8_IS_TRAIL(byte); };
    return std::ranges::count_if(texts.words[i], isLetter) > 3
        && heightOf(place) > 2 * (double(place.right) - place.left);
}

// What stands there sideways is in no block of the page.
PageTexts withoutMargins(const PageTexts& texts)
{
    // Neither the frames nor the old indexes are kept, so this is only good for finders that
    // answer with rectangles.
    PageTexts upright;
    for (std::size_t i = 0; i < texts.places.size(); ++i)
        if (!isSideways(texts, i)) {
            upright.places.push_back(texts.places[i]);
            upright.drawn.push_back(texts.drawn[i]);
            upright.words.push_back(texts.words[i]);
        }
    return upright;
}

// Heads of narrow columns stand beside each other, right above the first row. Beside the lines of a
// margin there are others.
bool isSidewaysHead(const PageTexts& texts, const std::vector<TabStop>& stops, std::size_t i)
{
    const FixedRect& head = texts.places[i];
    // The letters lie on their side, so the width of the text is their height. The distances below
    // are measured by it.
    const double height = double(head.right) - head.left; // of its letters
    bool hasRow = false, hasNext = false, hasLineBeside = false;
    const auto lookAt = [&](const FixedRect& place) {
        const double above = middleOf(place) - head.bottom;
        // Something must begin less than two letter heights below the foot of the head, with its
        // middle below that foot.
        hasRow |= above < 0 && double(head.bottom) - place.top < 2 * height;
        // In a head 100 high, this is an upright text or a stop whose middle is more than 60 and
        // less than 100 above its foot. How far away it is sideways does not matter, so one such
        // line anywhere across the page is enough to make it a margin.
        hasLineBeside |= above > 0.6 * heightOf(head) && above < heightOf(head);
    };
    for (const TabStop& stop : stops)
        lookAt(stop.place);
    for (std::size_t k = 0; k < texts.places.size(); ++k) {
        const FixedRect& place = texts.places[k];
        // Upright texts count as rows or lines beside it, sideways ones only as neighbours. A
        // neighbour has its foot at nearly the same height and is not too far off, and the head
        // itself must be left out, or it would be its own neighbour.
        if (!isSideways(texts, k))
            lookAt(place);
        else if (k != i)
            hasNext |= std::abs(double(place.bottom) - head.bottom) < height / 2
                && std::abs(double(place.left) - head.left) < heightOf(head) + 4 * height;
    }
    return hasRow && hasNext && !hasLineBeside;
}

// Reads what is upright with `Parts` and adds the margins at the end. On return `stops` is in the
// order heard, and the places of the lines count in it.
ReadPage readWhole(const PageTexts& texts, std::vector<TabStop>& stops)
{
    // A number that stands sideways in the margin is between no label and its field.
    PageTexts upright;
    upright.frames = texts.frames;
    std::vector<std::size_t> numbers, sideways;
    for (std::size_t i = 0; i < texts.places.size(); ++i) {
        const std::string words = texts.words[i];
        FixedRect place = texts.places[i];
        if (isSideways(texts, i)) {
            if (!isSidewaysHead(texts, stops, i)) {
                sideways.push_back(i);
                continue;
            }
            // The head is cut down to a square at its foot, so it passes for an ordinary line
            // right above the first row. One from 100 to 110 across with its foot at 500 gets its
            // top at 510.
            place.top = place.bottom + place.right - place.left;
        }
        numbers.push_back(i);
        upright.places.push_back(place);
        upright.drawn.push_back(texts.drawn[i]);
        upright.words.push_back(words);
    }
    // Before the reader is made and not while it runs, as it holds references to both. For the
    // same reason `stops` is only replaced after `run`.
    closeJustifiedLines(upright, stops);
    Parts reader{upright, stops};
    ReadPage read = reader.run();
    stops = reader.arrangedStops();
    std::size_t lastRow = 0;
    for (PageLine& line : read.lines) {
        lastRow = std::max(lastRow, line.row);
        for (std::size_t& text : line.texts)
            text = numbers[text];
    }
    // Margins are heard behind the last stop, each in a row of its own, and keep their full place.
    for (const std::size_t i : sideways) {
        read.lines.push_back({texts.places[i], {i}, ++lastRow});
        read.places.push_back({stops.size()});
    }
    return read;
}

// What is told of a page, one thing after the other.
struct Told {
    FixedRect place; // of its frame, if it is in one
    // With a stop the line stays empty, so look here before using `line.texts`.
    std::optional<TabStop> stop; // or else
    PageLine line;
    bool isAfter = false, isLabel = false; // as `TextPlace` has them

    // True for a line that waits for a stop still to come; a stop itself is neither before nor
    // after.
    bool isBefore() const { return !stop && !isAfter; }
};

// With the blocks and all that have a frame, each for itself
ReadPage readWithBlocks(
    const PageTexts& texts, std::vector<TabStop>& stops, const std::vector<FixedRect>& blocks = {});

// A page with parts that have a frame each.
class FramedPage {
public:
    FramedPage(const PageTexts& texts, const std::vector<TabStop>& stops,
        const std::vector<FixedRect>& blocks = {})
        : texts_{texts}
        , stops_{stops}
        , frames_{blocks}
        , blocks_{blocks.size()}
    {
        // The largest come first, so of two that overlap the larger is kept, unless it is no part
        // itself. The given blocks are in `frames_` already and win over both.
        std::vector<FixedRect> frames = texts.frames;
        std::ranges::stable_sort(frames, std::greater{}, [](const FixedRect& frame) {
            return heightOf(frame) * (double(frame.right) - frame.left);
        });
        for (const FixedRect& frame : frames) {
            if (isApart(frame) && isPart(frame))
                frames_.push_back(frame);
        }
        // In this order, since `addTornCells` reads what is left outside the frames found so far.
        // `frames_` then has the blocks first, up to `blocks_`, next the parts, up to `parts_`,
        // and last what the two calls add.
        addTwins();
        addTornCells();
    }

    bool hasFrames() const { return !frames_.empty(); }

    // What is in a frame is heard in one go, behind what stands on its left.
    ReadPage run(std::vector<TabStop>& arranged)
    {
        // Part 0 is what is in no frame, and frame `n` of the list is part `n + 1`. It is the
        // ground into which the others are put one by one, so a later frame also finds its place
        // among those put in before.
        std::vector<Told> all = readPart(0);
        for (std::size_t frame = 1; frame <= frames_.size(); ++frame) {
            std::vector<Told> inside = readPart(frame);
            const auto place = findPlace(all, frames_[frame - 1], frame > parts_);
            all.insert(place, std::make_move_iterator(inside.begin()),
                std::make_move_iterator(inside.end()));
        }
        ReadPage read;
        arranged.clear();
        for (Told& one : all)
            if (one.stop) {
                arranged.push_back(*one.stop);
            } else {
                // After three stops, a line that belongs after the last of them gets 2, the
                // position of that stop, and one before the next gets 3.
                read.places.push_back(
                    {arranged.size() - (one.isAfter ? 1 : 0), one.isAfter, one.isLabel});
                read.lines.push_back(std::move(one.line));
            }
        return read;
    }

private:
    static constexpr Fixed near = 3 * fixedOne; // the rule between two cells

    // Whether one is above or below the other.
    static bool reaches(const FixedRect& one, const FixedRect& other)
    {
        // An overlap of up to `near` is taken for a common rule. In the units of `near`, one from
        // 0 to 100 does not reach one from 98 to 200, but does reach one from 90 to 200.
        return one.left < other.right - near && other.left < one.right - near;
    }

    static bool isBesideFrame(const FixedRect& place, const FixedRect& frame)
    {
        return middleOf(place) > frame.bottom && middleOf(place) < frame.top;
    }

    // From the others
    bool isApart(const FixedRect& frame) const
    {
        // Only an overlap in both directions counts, which includes a frame inside another. Frames
        // that merely touch are apart.
        return std::ranges::none_of(frames_, [&](const FixedRect& one) {
            return reaches(one, frame) && one.bottom < frame.top - near
                && frame.bottom < one.top - near;
        });
    }

    void addTwins()
    {
        // Taken before anything is added, as `groupOf` and `run` tell parts from cells by this
        // number.
        parts_ = frames_.size();
        const auto add = [&](const std::vector<FixedRect>& blocks) {
            // All or none: if one block of a group overlaps a frame, the others alone would tear
            // the group apart. They are compared with the frames there already, not with each
            // other.
            if (std::ranges::all_of(blocks, [&](const FixedRect& block) { return isApart(block); }))
                frames_.insert(frames_.end(), blocks.begin(), blocks.end());
        };
        const PageTexts upright = withoutMargins(texts_);
        const auto columns = findDrawnColumns(upright, stops_);
        const auto pairs = findHeadedBlocks(upright, stops_);
        // Whether they were drawn row by row, and only their last lines column by column
        const auto isCut = [&](const std::vector<FixedRect>& pair) {
            return std::ranges::any_of(columns, [&](const std::vector<FixedRect>& drawn) {
                return drawn[0].top < pair[0].top && drawn[0].top > pair[0].bottom;
            });
        };
        // What comes first wins, so pairs that are cut by drawn columns must be added before
        // these. When all the pairs are added below, those already in overlap themselves and are
        // passed over.
        for (const std::vector<FixedRect>& pair : pairs)
            if (isCut(pair))
                add(pair);
        std::ranges::for_each(columns, add);
        std::ranges::for_each(pairs, add);
        add(findTwinBlocks(texts_, stops_));
    }

    // Answers that would be heard among what stands beside them, or behind what is on their right.
    void addTornCells()
    {
        const std::vector<FixedRect> cells = findAnswerCells(texts_, stops_);
        if (cells.empty())
            return;
        // The order as it would be without the cells; it stays the measure for all of them, though
        // `frames_` grows meanwhile.
        const std::vector<Told> all = readPart(0);
        // `readPart` has counted rows for this trial, and `run` reads everything again from the
        // start.
        firstRow_ = 0;
        for (const FixedRect& cell : cells) {
            const auto isHere = [&](const Told& one) {
                return isIn(one.stop ? one.place : texts_.places[one.line.texts.front()], cell);
            };
            // The first unbroken run of things in the cell. The cell is needed if more of it comes
            // after that run, or if a stop at its height but on its right is heard before it.
            // Otherwise the order is good already and no frame is added.
            const auto first = std::ranges::find_if(all, isHere);
            const auto end = std::find_if_not(first, all.end(), isHere);
            const auto isBehind = [&](const Told& one) {
                return one.stop && isBesideFrame(one.place, cell)
                    && one.place.left > cell.right - near;
            };
            if ((std::any_of(end, all.end(), isHere) || std::any_of(all.begin(), first, isBehind))
                && isApart(cell))
                frames_.push_back(cell);
        }
    }

    static bool isIn(const FixedRect& place, const FixedRect& frame)
    {
        return isBesideFrame(place, frame) && centerOf(place) > frame.left
            && centerOf(place) < frame.right;
    }

    // Whether it is around a heading and its own fields, and others are beside it, as those of the
    // applicant beside the office's. Cells of tables, which touch each other, may have that, too,
    // but most have a single question with its answers.
    bool isPart(const FixedRect& frame) const
    {
        std::vector<FixedRect> texts, stops;
        bool hasOther = false, isCrossed = false;
        const auto sort = [&](const FixedRect& place, std::vector<FixedRect>& inside) {
            if (!isBesideFrame(place, frame))
                return;
            // Something at the height of the frame that sticks out on both sides of an edge shows
            // that the frame does not divide the page there, and rules it out.
            const auto isOver
                = [&](Fixed edge) { return place.left < edge - near && place.right > edge + near; };
            isCrossed = isCrossed || isOver(frame.left) || isOver(frame.right);
            if (isIn(place, frame))
                inside.push_back(place);
            else
                hasOther = true;
        };
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (!isSideways(texts_, i))
                sort(texts_.places[i], texts);
        for (const TabStop& stop : stops_)
            sort(stop.place, stops);
        if (stops.empty() || !hasOther || isCrossed)
            return false;
        // There is at least one stop here, as the check above has returned otherwise; the maximum
        // of nothing would be undefined.
        const FixedRect& first = std::ranges::max(stops, {}, &FixedRect::top);
        const auto isCaptionAbove = [](const FixedRect& text, const FixedRect& field) {
            const double height = heightOf(text);
            return isNear(text.bottom, field.top, height) && isNear(text.left, field.left, height);
        };
        const bool hasHeading = std::ranges::any_of(
            texts, [&](const FixedRect& text) { return middleOf(text) > first.top; });
        // Stops of other kinds count in `stops` but are never labelled here.
        const auto hasCaption = [&](const TabStop& stop, auto isCaption) {
            return stop.kind == TabStop::Kind::field && isIn(stop.place, frame)
                && std::ranges::any_of(
                    texts, [&](const FixedRect& text) { return isCaption(text, stop.place); });
        };
        auto labelled = std::ranges::count_if(stops_, [&](const TabStop& stop) {
            return hasCaption(stop, [](const FixedRect& text, const FixedRect& field) {
                return isBeside(text, field) && text.left < field.left;
            });
        });
        // Captions may also stand above their fields, and the heading above the first of these.
        const auto above = std::ranges::count_if(
            stops_, [&](const TabStop& stop) { return hasCaption(stop, isCaptionAbove); });
        // A caption above the first field would pass for a heading too, so another text must be
        // above that field which is not its caption.
        if (above > 1 && std::ranges::any_of(texts, [&](const FixedRect& text) {
                return middleOf(text) > first.top && !isCaptionAbove(text, first);
            }))
            labelled = std::max(labelled, above);
        // Whether the other frame shares an edge with this one, above, below or beside it. The
        // frame itself is in the list as well but does not touch itself, unless it is hardly
        // higher than a rule.
        const auto isNextCell = [&](const FixedRect& other) {
            const auto touch
                = [](Fixed one, Fixed next) { return std::abs(double(one) - next) < near; };
            return reaches(frame, other)
                ? touch(other.bottom, frame.top) || touch(other.top, frame.bottom)
                : other.bottom < frame.top - near && frame.bottom < other.top - near
                    && (touch(other.left, frame.right) || touch(other.right, frame.left));
        };
        // Two labelled fields are enough even in a table. With fewer, the frame must touch no
        // other, and needs either two stops or one that is labelled: one field with its label
        // makes 1 + 1, while a single field without one makes only 1.
        return hasHeading
            && (labelled > 1
                || (stops.size() + static_cast<std::size_t>(labelled) > 1
                    && std::ranges::none_of(texts_.frames, isNextCell)));
    }

    std::size_t frameOf(const FixedRect& place) const
    {
        // Counted from 1, with 0 for none.
        const auto frame
            = std::ranges::find_if(frames_, [&](const FixedRect& one) { return isIn(place, one); });
        return frame == frames_.end() ? 0 : static_cast<std::size_t>(frame - frames_.begin()) + 1;
    }

    // Blocks and cells are none of their own.
    std::size_t groupOf(std::size_t frame) const
    {
        // With 2 blocks and `parts_` at 3, only frame 3 is a group; 1 and 2 are blocks and 4 is a
        // cell.
        return frame > parts_ || frame <= blocks_ ? 0 : frame;
    }

    // The inside of a frame, or with 0 all that is in none.
    std::vector<Told> readPart(std::size_t frame)
    {
        PageTexts texts;
        texts.frames = texts_.frames;
        std::vector<std::size_t> numbers, numbersOfStops;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (frameOf(texts_.places[i]) == frame) {
                numbers.push_back(i);
                texts.places.push_back(texts_.places[i]);
                texts.drawn.push_back(texts_.drawn[i]);
                texts.words.push_back(texts_.words[i]);
            }
        std::vector<TabStop> stops;
        for (const TabStop& stop : stops_)
            if (frameOf(stop.place) == frame) {
                numbersOfStops.push_back(stop.number);
                stops.push_back(stop);
                stops.back().number = stops.size() - 1;
            }
        // A block may have frames inside, so it is read as a page of its own. That call gets no
        // blocks, so it goes no deeper than this.
        const bool isBlock = frame > 0 && frame <= blocks_;
        ReadPage read = isBlock ? readWithBlocks(texts, stops) : readWhole(texts, stops);
        std::vector<Told> told;
        // All that is in a frame gets the place of the frame, so that `findPlace` sees it as one
        // thing.
        const auto placeOf
            = [&](const FixedRect& own) { return frame > 0 ? frames_[frame - 1] : own; };
        std::vector<std::size_t> order(read.lines.size());
        std::iota(order.begin(), order.end(), 0);
        // Stable, so lines with the same place stay in the order in which they were read.
        std::ranges::stable_sort(order, [&](std::size_t one, std::size_t other) {
            return read.places[one] < read.places[other];
        });
        auto next = order.begin();
        const auto addLines = [&](const TextPlace& end) {
            for (; next != order.end() && read.places[*next] < end; ++next) {
                PageLine& line = read.lines[*next];
                const TextPlace& place = read.places[*next];
                // Texts, label, row and frame have to be set before the line is moved away below.
                // Its place is read in the same braces as the move, but these are evaluated from
                // left to right.
                for (std::size_t& text : line.texts)
                    text = numbers[text];
                if (line.labelled)
                    line.labelled = numbersOfStops[*line.labelled];
                line.row += firstRow_;
                line.frame = groupOf(frame);
                told.push_back(
                    {placeOf(line.place), {}, std::move(line), place.isAfter, place.isLabel});
            }
        };
        for (std::size_t i = 0; i < stops.size(); ++i) {
            // Lines whose place sorts below this one are told ahead of the stop, the others wait
            // until it is told.
            addLines({i, true, true});
            // Taken anew from `stops_`, so it has its number and place on the page again and not
            // those of this part.
            TabStop stop = stops_[numbersOfStops[stops[i].number]];
            stop.frame = groupOf(frame);
            told.push_back({placeOf(stop.place), stop, {}});
        }
        // No place is behind the count of the stops, so this takes all that is left.
        addLines({stops.size() + 1});
        // Keeps the rows of one part from being taken for those of the next.
        for (const Told& one : told)
            firstRow_ = std::max(firstRow_, one.line.row + 1);
        return told;
    }

    // Never between a field and its label, or within a paragraph.
    std::vector<Told>::iterator findPlace(
        std::vector<Told>& all, const FixedRect& frame, bool isCell) const
    {
        const auto isOnLeft = [&](const Told& one) {
            return (one.stop || !isSideways(texts_, one.line.texts.front()))
                && isBesideFrame(one.place, frame) && centerOf(one.place) < frame.left;
        };
        // Searched from the end, so this is right behind the last thing on the left of the frame.
        auto place = std::find_if(all.rbegin(), all.rend(), isOnLeft).base();
        if (place == all.begin()) {
            // With nothing on its left, the frame goes ahead of the first thing below its top, or
            // ahead of the margins, which are told last.
            place = std::ranges::find_if(all, [&](const Told& one) {
                return middleOf(one.place) < frame.top
                    || (!one.stop && isSideways(texts_, one.line.texts.front()));
            });
            // Goes back over the labels of the next stop, which would otherwise be cut off from
            // it.
            while (
                place != all.begin() && std::prev(place)->isBefore() && std::prev(place)->isLabel)
                --place;
            return place;
        }
        // Two lines are one paragraph if less than half a line is between them and their left
        // edges are less than a line height apart. At a height of 10, a gap of 4 with an indent of
        // 8 goes on, and a gap of 5 does not. The own places are compared, since two things in one
        // frame have the same `place`.
        const auto goesOn = [&](const Told& one, const Told& next) {
            const FixedRect &upper = one.line.place, &lower = next.line.place; // not the frames
            const double height = heightOf(upper);
            return next.isAfter || (one.isBefore() && one.isLabel)
                || (!one.stop && !next.stop
                    && std::abs(double(upper.bottom) - lower.top) < height / 2
                    && std::abs(double(upper.left) - lower.left) < height);
        };
        // Cells do not wait for the end of a paragraph but go right behind what is on their left.
        // There is always something before `place` here, as the beginning was dealt with above.
        while (!isCell && place != all.end() && goesOn(*std::prev(place), *place))
            ++place;
        return place;
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    std::vector<FixedRect> frames_;
    std::size_t blocks_ = 0; // how many of them have only a blank strip between them
    std::size_t parts_ = 0; // how many of them have a heading; the others are cells with answers
    std::size_t firstRow_ = 0; // of the next part
};

ReadPage readWithBlocks(
    const PageTexts& texts, std::vector<TabStop>& stops, const std::vector<FixedRect>& blocks)
{
    // `run` clears `stops` and fills it anew while it still reads the old ones, so the page must
    // refer to a copy.
    const std::vector<TabStop> all = stops;
    FramedPage page{texts, all, blocks};
    return page.hasFrames() ? page.run(stops) : readWhole(texts, stops);
}

// One order that was tried. `page` and `told` both rest on the order of `stops`, so the three must
// be replaced together.
struct Reading {
    ReadPage page;
    std::vector<TabStop> stops;
    std::vector<ToldItem> told;
    // The sum of what the judge finds wrong with `told`; less is better.
    double amiss = 0;
};

// Blocks that stand beside each other may be told one after the other, though rows go across them.
// Compares how well each order can be followed, and leaves a page as it is where that is no worse.
class OrderChooser {
public:
    OrderChooser(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
        , judge_{straighten(texts, stops)}
        , mostReadings_{countReadings(texts.places.size() + stops.size())}
    {
    }

    Reading run()
    {
        // The plain order is the one to beat, and stays if nothing does.
        Reading best = read({});
        std::vector<SideBlocks> found = findSideBlocks(texts_, stops_);
        // Blocks at the height of drawn columns are left out, as `FramedPage` looks for these
        // columns itself whatever blocks it is given.
        for (const auto& columns : findDrawnColumns(withoutMargins(texts_), stops_))
            std::erase_if(found, [&](const SideBlocks& sides) {
                return sides.left.top > columns[0].bottom && sides.left.bottom < columns[0].top;
            });
        // A pass accepts one cut at most, and the next starts from there. This ends because
        // accepted cuts have to lower the cost and the number of readings is limited over all
        // passes.
        while (improve(found, best)) { }
        return best;
    }

private:
    // What belongs together stands in one line then, or right above each other.
    static OrderJudge straighten(const PageTexts& texts, const std::vector<TabStop>& stops)
    {
        PageTexts lines = texts;
        std::vector<TabStop> fields = stops;
        moveFieldsBehindLabels(lines, fields);
        joinLineBreaks(lines, fields);
        spreadWrappedFields(lines, fields);
        raiseCaptionsBelow(lines, fields);
        joinWrappedCaptions(lines, fields);
        straightenLabels(lines, fields, false);
        // `readTable` takes cells where they stand, so the judge must see them there too. This
        // relies on the steps above keeping the texts and stops in their order, as they are put
        // back by index.
        for (const FieldTable& table : findFieldTables(texts, stops)) {
            const auto isInTable = [&](const FixedRect& place) {
                return middleOf(place) < table.top && middleOf(place) >= table.bottom;
            };
            for (std::size_t i = 0; i < texts.places.size(); ++i)
                if (isInTable(texts.places[i]))
                    lines.places[i] = texts.places[i];
            for (std::size_t i = 0; i < stops.size(); ++i)
                if (isInTable(stops[i].place))
                    fields[i].place = stops[i].place;
        }
        return {lines, fields};
    }

    // One takes four times as long for twice as many things.
    static std::size_t countReadings(std::size_t things)
    {
        // Up to 141 things get all 200 readings, 200 things get 100 and 600 get 11. There must be
        // at least one thing, or this divides by zero; `readWithoutNumbers` does not come here
        // without stops.
        return std::min<std::size_t>(200, 4'000'000 / (things * things));
    }

    // Used twice: a pair with less amiss than this is not even read, and a first choice must gain
    // more than this.
    static constexpr double leastGain = 0.49;

    // Cuts the blocks apart that gain most by it; false if there are none.
    bool improve(const std::vector<SideBlocks>& sides, Reading& best)
    {
        // The costs of the best order so far, from which a pair can be ruled out without reading
        // the page again.
        const std::vector<double> amiss = judge_.judge(best.told);
        std::optional<Reading> chosen;
        double most = 0, space = 0;
        std::vector<FixedRect> blocks;
        std::optional<SideBlocks> whole;
        for (const SideBlocks& found : sides) {
            std::vector<FixedRect> all = blocks_;
            SideBlocks one = found;
            // Any block already cut at this height, wherever it is across the page. The new pair
            // can then only be used if it divides just such a block.
            const auto around = std::ranges::find_if(all, [&](const FixedRect& block) {
                return block.bottom < one.left.top && one.left.bottom < block.top;
            });
            if (around != all.end()) {
                // One of three blocks may be cut off from the two others.
                const auto block = std::ranges::find_if(all, [&](const FixedRect& place) {
                    return place.top == one.left.top && place.bottom == one.left.bottom
                        && place.left < one.right.left && place.right > one.right.left;
                });
                if (block == all.end())
                    continue;
                // The new pair takes the outer edges of the old block, which is then removed. If
                // that went from 200 to 600 and the right part begins at 400, the two together
                // again reach from 200 to 600. Left in, it would overlap them.
                one.left.left = block->left;
                one.right.right = block->right;
                all.erase(block);
            }
            all.push_back(one.left);
            all.push_back(one.right);
            // Across a narrow strip jumps are not counted, neither before nor after, so the two
            // sums can be compared.
            const bool isWide = one.strip > 2 * judge_.height();
            const double jumps = isWide ? judge_.countJumps(best.told, one.left, one.right) : 0;
            // What is below blocks that are told whole has nothing to do with their headings.
            if (whole && whole->left.top == one.left.top && whole->right.left == one.right.left)
                continue;
            constexpr double once = 0.15; // from one to the other
            // Remembered for the rest of this pass, so it only holds back pairs that come later in
            // `sides`.
            if (jumps > 0 && jumps < once)
                whole = one;
            // All that can be told without a reading comes first, because readings take long and
            // are limited.
            if (one.strip < 1.7 * judge_.height() || cutsFrame(one)
                || judge_.sumWithin(amiss, one.left, one.right) + jumps < leastGain
                || judge_.cutsName(one.left, one.right))
                continue;
            // A cut chosen earlier in this pass is still used after this.
            if (readings_ >= mostReadings_)
                break;
            ++readings_;
            Reading other = read(all);
            const double before = best.amiss + jumps;
            const double after
                = other.amiss + (isWide ? judge_.countJumps(other.told, one.left, one.right) : 0);
            // With a best gain of 1, another replaces it above 1.15, whatever its space. Between
            // 0.85 and 1.15 it must have more space around it. Either way what is left must be
            // below 0.55 of before: of 2, less than 1.1.
            const double gain = before - after;
            // Of those that are as good, the one that stands freest.
            const bool isBetter = blocks.empty() || gain > most + 0.15;
            if (after < 0.55 * before
                && (isBetter ? gain > leastGain : gain > most - 0.15 && one.space > space)) {
                most = gain;
                chosen = std::move(other);
                space = one.space;
                blocks = std::move(all);
            }
        }
        if (!chosen)
            return false;
        blocks_ = std::move(blocks);
        best = std::move(*chosen);
        return true;
    }

    // Whether they go on above or below a frame, as that of a table, which has parts on both sides.
    bool cutsFrame(const SideBlocks& sides) const
    {
        // The frame must reach well over the dividing edge on both sides, enclose the height of
        // the blocks or nearly so, and go on above or below by more than two line heights. At a
        // height of 10, one that ends 30 above the blocks is cut, one that ends 15 above and below
        // is not.
        const double edge = sides.right.left, least = 2 * judge_.height();
        return std::ranges::any_of(texts_.frames, [&](const FixedRect& frame) {
            const double above = double(sides.left.top) - frame.top,
                         below = double(frame.bottom) - sides.left.bottom;
            return frame.left < edge - least && frame.right > edge + least && above > -least
                && below > -least && std::max(above, below) > least;
        });
    }

    Reading read(const std::vector<FixedRect>& blocks) const
    {
        // Starts from the original stops, which the next call puts in order; `tellAll` needs them
        // in that order.
        Reading reading{{}, stops_};
        reading.page = readWithBlocks(texts_, reading.stops, blocks);
        reading.told = tellAll(reading.page, reading.stops);
        const std::vector<double> costs = judge_.judge(reading.told);
        reading.amiss = std::accumulate(costs.begin(), costs.end(), 0.0);
        return reading;
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    OrderJudge judge_;
    std::vector<FixedRect> blocks_;
    // Counted over all the passes of `improve`, not for each.
    std::size_t readings_ = 0;
    const std::size_t mostReadings_;
};

// A field may be so high that it touches the words above it, which are no part of its line.
void keepFromTextsAbove(std::vector<TabStop>& stops, std::vector<FixedRect> texts)
{
    // Sorted by their lower edges, so the search can begin with the first text that is wholly
    // above the middle of the field. Texts that begin lower may be in its line and are passed
    // over.
    std::ranges::sort(texts, {}, &FixedRect::bottom);
    for (TabStop& stop : stops) {
        FixedRect& place = stop.place;
        if (stop.kind != TabStop::Kind::field)
            continue;
        const auto above = std::ranges::find_if(
            std::ranges::upper_bound(texts, middleOf(place), {}, &FixedRect::bottom), texts.end(),
            [&](const FixedRect& text) {
                return text.bottom >= place.top
                    || (isAboveOrBelow(text, place) && middleOf(text) > place.top);
            });
        // For a field from 100 to 130 and words above it that begin at 125 with their middle at
        // 131, the top becomes 125. A text that begins at or above the top ends the search and
        // changes nothing, since the smaller value is kept.
        if (above != texts.end())
            place.top = std::min(place.top, above->bottom);
    }
}

ReadPage readWithoutNumbers(const PageTexts& joined, std::vector<TabStop>& stops)
{
    // The chooser holds references to these, and `stops` is replaced by its result.
    const std::vector<TabStop> all = stops;
    constexpr std::size_t most = 600; // else it would take long
    // Without stops there is no order to choose, and the number of readings could not be worked
    // out for an empty page.
    if (all.empty() || all.size() + joined.places.size() > most)
        return readWithBlocks(joined, stops);
    Reading reading = OrderChooser{joined, all}.run();
    stops = std::move(reading.stops);
    return std::move(reading.page);
}

}

ReadPage readPage(const PageTexts& texts, std::vector<TabStop>& stops)
{
    // Comes first, so that the copy below and all later steps have the lowered fields.
    keepFromTextsAbove(stops, texts.places);
    const std::vector<TabStop> all = stops;
    PageTexts joined = texts;
    // Texts are copied with their words by index from here on, so there has to be an entry for
    // each.
    joined.words.resize(texts.places.size()); // links have none
    // These steps change the texts in place. They must keep their number and order, as the lines
    // that are returned name the texts by the indexes of the caller.
    lowerFootnoteMarks(joined);
    gatherQuestions(joined, all);
    lowerCaptionsOfCells(joined, all);
    joinLinesOfCells(joined, all);
    joinLinesOfHeads(joined, all);
    beginCaptionsInLine(joined, all);
    // A number in the margin is heard right before its text, wherever that is.
    std::vector<std::optional<std::size_t>> numbers(joined.places.size()); // of the texts
    std::vector<bool> isNumber(joined.places.size());
    // The first number found for a text is taken. Another one for the same text stays an ordinary
    // text and is read where it stands.
    for (const auto& [number, text] : findItemNumbers(joined, all))
        if (!numbers[text]) {
            numbers[text] = number;
            isNumber[number] = true;
        }
    PageTexts others;
    others.frames = joined.frames;
    // From the index without the numbers to that in `joined`.
    std::vector<std::size_t> kept;
    for (std::size_t i = 0; i < joined.places.size(); ++i)
        if (!isNumber[i]) {
            kept.push_back(i);
            others.places.push_back(joined.places[i]);
            others.drawn.push_back(joined.drawn[i]);
            others.words.push_back(joined.words[i]);
        }
    // The numbers are out of the way here, so they neither shape the columns nor cost anything in
    // the judged order.
    ReadPage read = readWithoutNumbers(others, stops);
    for (PageLine& line : read.lines) {
        std::vector<std::size_t> own;
        // The number joins the line of its text, right ahead of it. The places stay as they are,
        // since they count stops and not texts.
        for (const std::size_t text : line.texts) {
            if (const auto number = numbers[kept[text]])
                own.push_back(*number);
            own.push_back(kept[text]);
        }
        line.texts = std::move(own);
    }
    return read;
}

// Merges lines and stops into one list. `stops` must be in the order that came with `read`,
// because the places are positions in it.
std::vector<ToldItem> tellAll(const ReadPage& read, const std::vector<TabStop>& stops)
{
    std::vector<std::size_t> order(read.lines.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order,
        [&](std::size_t one, std::size_t other) { return read.places[one] < read.places[other]; });
    std::vector<ToldItem> told;
    auto next = order.begin();
    const auto addUntil = [&](const TextPlace& end) {
        for (; next != order.end() && read.places[*next] < end; ++next)
            for (const std::size_t text : read.lines[*next].texts)
                told.push_back({false, text});
    };
    for (std::size_t i = 0; i < stops.size(); ++i) {
        addUntil({i, true, true});
        // The item has the number of the stop, which stays the same in all orders, and not its
        // position in this one.
        told.push_back({true, stops[i].number});
    }
    // Takes the lines behind the last stop, or all of them if there are no stops.
    addUntil({stops.size() + 1});
    return told;
}

}
