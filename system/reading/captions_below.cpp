/*
 * Moves captions that a form has below its fields in front of them, by writing new places for the
 * texts and a new left edge for the field. run() joins the lines to rows, looks for the fields
 * right above and below these, and keeps the rows that may be captions by their position, size or
 * parentheses. Rows with fields in common form a group, which counts whether more fields are
 * served if its texts belong to what is above them; if so, raise() moves them. The lines and the
 * rows of stops are found once, before anything moves, while texts and stops change in place.
 */
#include "system/reading/captions_below.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <string>
#include <utility>

namespace os {
namespace {

// Up is positive, so a gap is the bottom of the upper rectangle minus the top of the lower one,
// and negative where they overlap. Limits are multiples of a height, so that they hold for small
// and large print alike.
class CaptionsBelow {
public:
    // Both arguments are kept as references and changed by run(), so they must outlive the object.
    // rowsOfStops_ holds indices into the stops, whose order and number must therefore stay as
    // they are.
    CaptionsBelow(PageTexts& texts, std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
        , lines_{joinNotedTexts(texts, stops)}
        , rowsOfStops_{findRows(stops)}
    {
    }

    // The usual height of texts has to be known before isSmall() or raise() is called, and the
    // captions that are certain by their position before the small ones are sorted out. Groups
    // vote last, as one without an opinion follows the others of its size.
    void run()
    {
        std::vector<double> others; // the heights of other texts
        std::vector<Row> rows;
        for (Row& row : findRowsOfTexts()) {
            row.above = findFields(row, true);
            row.below = findFields(row, false);
            // A row counts once for each of its texts, so that three short texts side by side
            // weigh as much as three lines.
            if (row.above.empty() && row.below.empty())
                others.insert(others.end(), row.texts.size(), row.height);
            else
                rows.push_back(std::move(row));
        }
        if (rows.empty())
            return;
        if (others.empty())
            others.push_back(std::ranges::max(rows, {}, &Row::height).height);
        std::ranges::sort(others);
        // The lower middle one: 8, 10, 10, 12 give 10, and 8, 12 give 8. Without other texts the
        // largest row stands in, so no row is below the usual height then.
        textHeight_ = others[(others.size() - 1) / 2];
        // These point into rows, which must not grow or be sorted before the kept ones have been
        // moved out below. After that the set is no longer used.
        std::set<const Row*> captions;
        for (const Row& row : rows)
            if (isRowOfCaptions(row)) {
                const std::vector<const Row*> all = findCaptionsUpFrom(row, rows);
                captions.insert(all.begin(), all.end());
                if (!isHeadingBelow(row))
                    captions.insert(&row);
            }
        // From a copy, as addSingleCaptions() adds to the set, and what it adds is not to be a
        // start of its own.
        for (const Row* const row : std::vector(captions.begin(), captions.end()))
            addSingleCaptions(*row, rows, captions);
        addNearest(rows, captions);
        // A text over fields that have exactly the captions of another row below them. Being small
        // does not make it a caption too.
        const auto isHead = [&](const Row& row) {
            return row.above.empty() && std::ranges::any_of(captions, [&](const Row* caption) {
                return caption->above == row.below;
            });
        };
        // Moving a row out empties its fields, which isHead still reads from the captions. This
        // works because rows run from the top down: a head is looked at before the captions below
        // its fields are moved.
        std::vector<Row> kept;
        for (Row& row : rows)
            if (captions.contains(&row)
                || ((isSmall(row.height) || areInParentheses(row)) && !isHead(row)))
                kept.push_back(std::move(row));
        rows = std::move(kept);

        std::vector<Group> groups;
        for (Row& first : rows) {
            if (first.isSorted)
                continue;
            std::vector<Row*> group{&first};
            first.isSorted = true;
            // The group grows while it is walked, so rows are reached through others: one below
            // field 1 and over field 2 brings in the row below field 2. Indices are used because
            // adding to the vector may move its elements.
            for (std::size_t i = 0; i < group.size(); ++i)
                for (Row& next : rows)
                    if (!next.isSorted && isNext(*group[i], next)) {
                        next.isSorted = true;
                        group.push_back(&next);
                    }
            // Counted before the group is moved, since the members in the braces below are
            // evaluated from left to right and the rows would be gone by then.
            const std::ptrdiff_t below = countBelow(group);
            groups.push_back({std::move(group), below});
        }
        // Zero is no opinion. Such a group takes the sum of the groups whose first row is as
        // large: with 3 and -1 from two others it gets 2 and is raised, with 1 and -1 it stays. A
        // caption framed together with the field below it settles the matter before that.
        for (const Group& group : groups) {
            std::ptrdiff_t below = group.below;
            if (below == 0 && std::ranges::any_of(group.rows, [&](const Row* row) {
                    return isFramedWithFieldBelow(*row);
                }))
                continue;
            for (const Group& other : groups)
                if (group.below == 0 && areAsLarge(*group.rows[0], *other.rows[0]))
                    below += other.below;
            if (below > 0)
                for (const Row* row : group.rows)
                    if (!row->above.empty() && !isHint(*row)
                        && (areInParentheses(*row) || !isHeadingBelow(*row)))
                        raise(*row);
        }
    }

private:
    struct Text {
        FixedRect place;
        std::vector<const PageLine*> lines; // from the top
    };

    // The texts are sorted before fields are looked up, as above[i] and below[i] belong to
    // texts[i]. Either list is empty or as long as texts, and the same field may be in it more
    // than once.
    struct Row {
        std::vector<Text> texts; // from the left
        double height = 0; // of a line
        bool isOfStops = false; // beside it, as the words of boxes in another column
        std::vector<std::size_t> above, below; // the field there for each text, if all have one
        bool isSorted = false;
    };

    // That have fields in common.
    struct Group {
        std::vector<Row*> rows;
        std::ptrdiff_t below = 0; // whether they are below their fields; 0 where others tell that
    };

    // Goes through the lines from the top down, so that a line finds the text it continues already
    // there. A line joins such a text, or else a row of its size at its height, or begins a new
    // row. The texts point into lines_.
    std::vector<Row> findRowsOfTexts() const
    {
        std::vector<const PageLine*> fromTop;
        for (const PageLine& line : lines_)
            fromTop.push_back(&line);
        std::ranges::stable_sort(
            fromTop, std::greater{}, [](const PageLine* line) { return middleOf(line->place); });
        std::vector<Row> rows;
        for (const PageLine* line : fromTop) {
            const FixedRect& place = line->place;
            const double height = heightOf(place);
            const bool isOfStop = std::ranges::any_of(stops_,
                [&](const TabStop& stop) { return isOfStopBeside(place, height, stop.place); });
            const auto isAsLarge = [&](const Row& row) {
                return std::abs(row.height - height) < height / 10 && row.isOfStops == isOfStop;
            };
            // For a height of 10 the line must begin less than 5 from the end of the text so far,
            // with left edges or centers less than 2.5 apart. A closing parenthesis ends a text.
            // Otherwise the line has to go on with a sentence, or its first word must have been
            // too long for the line above, or two captions below each other would become one.
            const auto isAbove = [&](const Text& text) {
                return std::abs(double(text.place.bottom) - place.top) < height / 2
                    && (std::abs(double(text.place.left) - place.left) < height / 4
                        || std::abs(centerOf(text.place) - centerOf(place)) < height / 4)
                    && text.lines.back()->last != ')'
                    && (line->beginsInSentence || isFull(text, line->firstWord));
            };
            Text* above = nullptr;
            // The search goes on after a match, so the last row that fits wins. That is the one
            // that began lowest, as rows are added from the top down.
            for (Row& row : rows)
                if (isAsLarge(row))
                    if (const auto text = std::ranges::find_if(row.texts, isAbove);
                        text != row.texts.end())
                        above = &*text;
            if (above) {
                above->lines.push_back(line);
                above->place = {std::min(above->place.left, place.left), above->place.top,
                    std::max(above->place.right, place.right), place.bottom};
                continue;
            }
            // Compares first lines, not whole texts, so that a caption of two lines still has its
            // neighbours of one line in its row. The texts are not sorted by then, so the first is
            // the one that began the row.
            const auto row = std::ranges::find_if(rows, [&](const Row& one) {
                return isAsLarge(one)
                    && std::abs(middleOf(one.texts[0].lines[0]->place) - middleOf(place))
                    < height / 4;
            });
            Row& own = row == rows.end() ? rows.emplace_back() : *row;
            own.height = height;
            own.isOfStops = isOfStop;
            own.texts.push_back({place, {line}});
        }
        for (Row& row : rows)
            std::ranges::sort(row.texts, {}, [](const Text& text) { return text.place.left; });
        return rows;
    }

    // One for each field of a row, and nothing that they may be heads of.
    bool isRowOfCaptions(const Row& row) const
    {
        return isBelowEachField(row) && std::ranges::all_of(row.texts, [&](const Text& text) {
            return isFarFromNext(text.place, 3 * row.height);
        });
    }

    // Unless the next fields would have none.
    void addNearest(const std::vector<Row>& rows, std::set<const Row*>& captions) const
    {
        std::vector<const Row*> nearest;
        for (const Row& row : rows)
            if (isNearestToFieldsAbove(row))
                nearest.push_back(&row);
        const auto hasCaption = [&](const auto& rowsBelow, std::size_t stop) {
            return std::ranges::any_of(rowsBelow, [&](const Row* row) {
                return std::ranges::find(row->above, stop) != row->above.end();
            });
        };
        const auto isHead = [&](const Row* row) {
            const std::optional<std::size_t> next = findFieldBelow(row->texts[0].place);
            return next && needsCaption(*next) && !hasCaption(nearest, *next)
                && !hasCaption(captions, *next);
        };
        // Dropping one row may take the caption of a field from another row's view, so this is
        // repeated until nothing more goes. The list gets shorter with each round, so it ends.
        while (std::erase_if(nearest, isHead) > 0)
            continue;
        // Those above them are alike, though a heading may be as near to the first field.
        for (const Row& row : rows | std::views::reverse)
            if (touchesFieldsAbove(row)) {
                const std::optional<std::size_t> next = findFieldBelow(row.texts[0].place);
                if (next && std::ranges::any_of(nearest, [&](const Row* lower) {
                        return lower->above[0] == *next && areAsLarge(row, *lower);
                    }))
                    nearest.push_back(&row);
            }
        captions.insert(nearest.begin(), nearest.end());
    }

    // With nothing between them but an empty line at most.
    std::optional<std::size_t> findFieldBelow(const FixedRect& text) const
    {
        for (std::size_t i = 0; i < stops_.size(); ++i)
            if (const FixedRect& field = stops_[i].place; stops_[i].kind == TabStop::Kind::field
                && isAboveOrBelow(field, text) && middleOf(field) < text.bottom
                && double(text.bottom) - field.top < 2.5 * heightOf(text)
                && std::ranges::none_of(lines_, [&](const PageLine& line) {
                       return isAboveOrBelow(line.place, text) && middleOf(line.place) < text.bottom
                           && middleOf(line.place) > field.top;
                   }))
                return i;
        return std::nullopt;
    }

    // The fields have no other text near them.
    bool isNearestToFieldsAbove(const Row& row) const
    {
        return touchesFieldsAbove(row)
            && std::ranges::all_of(rowOf(row.above[0]), [&](std::size_t i) {
                   const FixedRect& field = stops_[i].place;
                   const double most = field.bottom - double(row.texts[0].place.top) + nearby(row);
                   const auto isNear = [&](const FixedRect& other) {
                       return isAboveOrBelow(other, field) && middleOf(other) > field.top
                           && double(other.bottom) - field.top < most;
                   };
                   return std::ranges::none_of(stops_, isNear, &TabStop::place)
                       && std::ranges::none_of(lines_, isNear, &PageLine::place);
               });
    }

    // And nothing below it, as where an empty line follows each caption.
    bool touchesFieldsAbove(const Row& row) const
    {
        return !row.above.empty() && std::ranges::all_of(rowOf(row.above[0]), [&](std::size_t i) {
            return double(stops_[i].place.bottom) - row.texts[0].place.top < nearby(row)
                && isBare(i);
        }) && std::ranges::all_of(row.texts, [&](const Text& text) {
            return isFarFromNext(text.place, nearby(row));
        });
    }

    static double nearby(const Row& row) { return 0.6 * row.height; }

    // Two texts below field 1 and none below field 2 give one distinct field against two in the
    // row, so the row does not pass. A row of one field does not pass either, as it proves too
    // little.
    bool isBelowEachField(const Row& row) const
    {
        return row.above.size() > 1
            && std::set<std::size_t>(row.above.begin(), row.above.end()).size()
            == rowOf(row.above[0]).size()
            && std::ranges::all_of(row.above, [&](std::size_t i) { return isBare(i); });
    }

    // Rows of fields and texts may take turns up to fields with no text above them. Those of two
    // people beside each other may have a head each there, and below it the same captions.
    std::vector<const Row*> findCaptionsUpFrom(const Row& last, const std::vector<Row>& rows) const
    {
        std::vector<const Row*> all;
        bool areSame = true;
        for (const Row* row = &last;;) {
            all.push_back(row);
            areSame = areSame && isOneText(*row);
            const auto next = std::ranges::find_if(rows, [&](const Row& one) {
                return one.below == row->above && areAsLarge(one, *row)
                    && middleOf(one.texts[0].place) > middleOf(row->texts[0].place);
            });
            if (next == rows.end())
                return isBelowField(row->above[0]) ? std::vector<const Row*>{} : all;
            if (!isBelowEachField(*next))
                return areSame && !isOneText(*next) ? all : std::vector<const Row*>{};
            row = &*next;
        }
    }

    // A single text over several fields, with their captions below them, is that of the field above
    // it. So are those further up, as far as the title of the page.
    void addSingleCaptions(
        const Row& last, const std::vector<Row>& rows, std::set<const Row*>& captions) const
    {
        if (last.above.size() < 2)
            return;
        std::vector<const Row*> found{&last};
        while (true) {
            const Row& lower = *found.back();
            const auto next = std::ranges::find_if(rows, [&](const Row& one) {
                return one.texts.size() == 1 && !one.below.empty() && areAsLarge(one, lower)
                    && std::ranges::find(lower.above, one.below[0]) != lower.above.end()
                    && middleOf(one.texts[0].place) > middleOf(lower.texts[0].place);
            });
            if (next == rows.end() || (next->above.empty() && isTitle(next->texts[0].place)))
                break;
            if (next->above.size() != 1 || rowOf(next->above[0]).size() != 1
                || !isBare(next->above[0]))
                return;
            found.push_back(&*next);
        }
        captions.insert(found.begin(), found.end());
    }

    // Looks at the full width of the page: anything whose middle is higher than the top of the
    // text, even far to the side, makes it no title.
    bool isTitle(const FixedRect& text) const
    {
        const auto isAbove = [&](const FixedRect& other) { return middleOf(other) > text.top; };
        return std::ranges::none_of(lines_, isAbove, &PageLine::place)
            && std::ranges::none_of(stops_, isAbove, &TabStop::place);
    }

    // Said again for each field
    bool isOneText(const Row& row) const
    {
        const auto wordsOf = [&](const Text& text) {
            std::string words;
            for (const PageLine* line : text.lines)
                for (const std::size_t i : line->texts)
                    words += texts_.words[i];
            return words;
        };
        return std::ranges::all_of(
            row.texts, [&](const Text& text) { return wordsOf(text) == wordsOf(row.texts[0]); });
    }

    // The field does not find itself here: its own gap is minus its height, which is below the
    // lower limit of minus half of it.
    bool isBelowField(std::size_t stop) const
    {
        const FixedRect& place = stops_[stop].place;
        return std::ranges::any_of(stops_, [&](const TabStop& other) {
            const double gap = double(other.place.bottom) - place.top;
            return isAboveOrBelow(other.place, place) && gap > -heightOf(place) / 2
                && gap < 1.5 * heightOf(place);
        });
    }

    bool areInParentheses(const Row& row) const
    {
        return std::ranges::all_of(row.texts, [&](const Text& text) {
            return texts_.words[text.lines.front()->texts.front()].starts_with('(')
                && texts_.words[text.lines.back()->texts.back()].ends_with(')');
        });
    }

    // Whether the next word had no room below its field.
    bool isFull(const Text& text, double nextWord) const
    {
        const FixedRect& place = text.lines.back()->place;
        const double height = heightOf(place);
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double gap = double(stop.place.bottom) - text.place.top;
            return gap > -height / 2 && gap < 2 * height && isAboveOrBelow(stop.place, place)
                && place.right + nextWord + 1.8 * height > stop.place.right;
        });
    }

    // And no heading of captions that are smaller still.
    bool isSmall(double height) const
    {
        std::size_t larger = 0, smaller = 0;
        for (const PageLine& line : lines_) {
            const double other = heightOf(line.place);
            larger += height < 0.95 * other ? 1 : 0;
            smaller += other < 0.95 * height ? 1 : 0;
        }
        return height < 0.95 * textHeight_ && 2 * larger > smaller;
    }

    // For each text of a row.
    std::vector<std::size_t> findFields(const Row& row, bool isAbove) const
    {
        const StopRow* fields = nullptr;
        for (const Text& text : row.texts)
            for (const StopRow& stops : rowsOfStops_)
                for (const std::size_t i : stops) {
                    const FixedRect& place = stops_[i].place;
                    if (isOfStopBeside(text.place, row.height, place))
                        return {};
                    // Cells have more room below a caption than above it.
                    const double gap = isAbove ? double(place.bottom) - text.place.top
                                               : double(text.place.bottom) - place.top;
                    // For a row 10 high, a field above may be up to 10 away, and one below up to
                    // 15. From 10 to 20 above, it still counts if no line is between and twice the
                    // gap is free below the text: 15 above needs 30 below.
                    if (gap < -row.height / 2 || !isAboveOrBelow(place, text.place)
                        || (gap > (isAbove ? 1 : 1.5) * row.height
                            && !(isAbove && gap < 2 * row.height && isNext(text.place, place)
                                && isFarFromNext(text.place, 2 * gap))))
                        continue;
                    if (!isAbove && stops_[i].kind == TabStop::Kind::box && !hasTextBehind(place))
                        return {}; // the heads of columns of boxes
                    if (stops_[i].kind == TabStop::Kind::field)
                        fields = &stops;
                }
        if (!fields)
            return {};
        // Blanks between captions in one line hardly bring each below the middle of its field.
        if (fields->size() == row.texts.size())
            return *fields;
        std::vector<std::size_t> found;
        for (const Text& text : row.texts) {
            const auto own = std::ranges::find_if(*fields, [&](std::size_t i) {
                const FixedRect& place = stops_[i].place;
                return std::min(place.right, text.place.right)
                    - double(std::max(place.left, text.place.left))
                    > row.height / 2;
            });
            if (own == fields->end())
                return {};
            found.push_back(*own);
        }
        return found;
    }

    // Whether a frame holds nothing but one of the texts and the field below it.
    bool isFramedWithFieldBelow(const Row& row) const
    {
        const auto isIn = [](const FixedRect& place, const FixedRect& frame) {
            return middleOf(place) > frame.bottom && middleOf(place) < frame.top
                && centerOf(place) > frame.left && centerOf(place) < frame.right;
        };
        for (std::size_t i = 0; i < row.below.size(); ++i)
            for (const FixedRect& frame : texts_.frames)
                if (const Text& text = row.texts[i]; isIn(text.place, frame)
                    && isIn(stops_[row.below[i]].place, frame)
                    && std::ranges::count_if(
                           stops_, [&](const TabStop& stop) { return isIn(stop.place, frame); })
                        == 1
                    && std::ranges::count_if(
                           lines_, [&](const PageLine& line) { return isIn(line.place, frame); })
                        == std::ssize(text.lines))
                    return true;
        return false;
    }

    // Without another text between them.
    bool isNext(const FixedRect& text, const FixedRect& fieldAbove) const
    {
        return std::ranges::none_of(lines_, [&](const PageLine& line) {
            return isAboveOrBelow(line.place, text) && middleOf(line.place) > text.top
                && middleOf(line.place) < fieldAbove.bottom;
        });
    }

    // What is below it
    bool isFarFromNext(const FixedRect& text, double distance) const
    {
        const auto isNear = [&](const FixedRect& next) {
            return isAboveOrBelow(next, text) && middleOf(next) < text.bottom
                && double(text.bottom) - next.top < distance;
        };
        return std::ranges::none_of(stops_, isNear, &TabStop::place)
            && std::ranges::none_of(lines_, isNear, &PageLine::place);
    }

    // As its label, its unit, its words or a note on it.
    bool isOfStopBeside(const FixedRect& text, double height, const FixedRect& stop) const
    {
        return isBeside(text, stop)
            && (isNear(text.left, stop.right, (isRightBelowField(text) ? 1.5 : 4) * height)
                || (stop.left >= text.right && !isRightBelowField(text)
                    && std::ranges::none_of(lines_, [&](const PageLine& line) {
                           return line.place.left >= text.right && line.place.left < stop.left
                               && isBeside(line.place, stop);
                       })));
    }

    // And begins with it.
    bool isRightBelowField(const FixedRect& text) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double gap = double(stop.place.bottom) - text.top, height = heightOf(text);
            return stop.kind == TabStop::Kind::field && gap > -height / 2 && gap < height
                && std::abs(double(stop.place.left) - text.left) < height / 2;
        });
    }

    // For words 10 high, they may begin from 5 before the right edge of the box to 15 behind it.
    bool hasTextBehind(const FixedRect& box) const
    {
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            const double gap = double(line.place.left) - box.right, height = heightOf(line.place);
            return isBeside(line.place, box) && gap > -height / 2 && gap < 1.5 * height;
        });
    }

    // The limit comes from the first row: 11 and 10 are alike, as 1 is less than 1.1, but 10 and
    // 11 are not.
    static bool areAsLarge(const Row& one, const Row& other)
    {
        return std::abs(one.height - other.height) < one.height / 10;
    }

    // A row over a field and a row below it compete for that field, so they must be in one group
    // to be weighed against each other.
    static bool isNext(const Row& one, const Row& other)
    {
        const auto meet = [](const auto& fields, const auto& others) {
            return std::ranges::find_first_of(fields, others) != fields.end();
        };
        return areAsLarge(one, other)
            && (meet(one.above, other.above) || meet(one.above, other.below)
                || meet(one.below, other.above) || meet(one.below, other.below));
    }

    // How many more fields have a caption if all are below theirs. Those without a text before them
    // count first. Where each has one, small print may say something else.
    std::ptrdiff_t countBelow(const std::vector<Row*>& group) const
    {
        std::set<std::size_t> above, below;
        for (const Row* row : group) {
            above.insert(row->above.begin(), row->above.end());
            below.insert(row->below.begin(), row->below.end());
        }
        const auto countBare = [&](const std::set<std::size_t>& fields) {
            return std::ranges::count_if(fields, [&](std::size_t i) { return needsCaption(i); });
        };
        const std::ptrdiff_t bare = countBare(above), moreBare = bare - countBare(below);
        if (moreBare != 0)
            return moreBare;
        const std::ptrdiff_t more = std::ssize(above) - std::ssize(below);
        const bool areCaptions = bare > 0
            || std::ranges::all_of(group, [&](const Row* row) { return areInParentheses(*row); });
        return areCaptions ? more : std::min(more, std::ptrdiff_t{0});
    }

    // The first field of a line of words, as "[ ] euros are due on [ ]", has these.
    bool needsCaption(std::size_t stop) const
    {
        return isBare(stop) && !hasTextBehind(stops_[stop].place);
    }

    // A label counts up to 10 of its heights away, unless another stop begins between the two. In
    // "Name [ ] [ ]" the first field has the label and the second is bare.
    bool isBare(std::size_t stop) const
    {
        const FixedRect& field = stops_[stop].place;
        return std::ranges::none_of(lines_, [&](const PageLine& line) {
            const double gap = double(field.left) - line.place.right;
            return isBeside(line.place, field) && line.place.left < field.left
                && gap < 10 * heightOf(line.place)
                && std::ranges::none_of(stops_, [&](const TabStop& other) {
                       return isBeside(line.place, other.place)
                           && other.place.left > line.place.left && other.place.left < field.left;
                   });
        });
    }

    // As "dd.mm.yyyy" in small letters below a field with a caption before it
    bool isHint(const Row& row) const
    {
        const auto isCaption = [&](const PageLine& line) {
            const FixedRect& field = stops_[row.above[0]].place;
            return isBeside(line.place, field) && line.place.right < field.left
                && heightOf(line.place) > 1.2 * row.height;
        };
        return row.texts.size() == 1 && !areInParentheses(row) && !isBare(row.above[0])
            && std::ranges::any_of(lines_, isCaption);
    }

    // Whether each field has a text right above it, however small, which is as near to no other
    // one.
    bool isHeadingBelow(const Row& row) const
    {
        return std::ranges::all_of(row.above, [&](std::size_t stop) {
            const FixedRect& field = stops_[stop].place;
            const double below = double(field.bottom) - row.texts[0].place.top;
            return std::ranges::any_of(lines_, [&](const PageLine& line) {
                const double above = double(line.place.bottom) - field.top;
                const bool isAsLarge
                    = std::abs(heightOf(line.place) - row.height) < row.height / 10;
                return middleOf(line.place) > field.top && above < (isAsLarge ? 0.8 : 0.5) * below
                    && std::abs(double(line.place.left) - field.left) < row.height / 2
                    && !isBelowField(line.place, above + row.height / 4);
            });
        });
    }

    bool isBelowField(const FixedRect& text, double most) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double gap = double(stop.place.bottom) - text.top;
            return isAboveOrBelow(stop.place, text) && gap > -heightOf(text) / 2 && gap < most;
        });
    }

    // Shares the left half of the field among its captions and lets the field begin behind them.
    // Small print gets the usual height on the way, so that it is read as part of the field's
    // line.
    void raise(const Row& row)
    {
        std::map<std::size_t, std::vector<const PageLine*>> captions;
        for (std::size_t i = 0; i < row.above.size(); ++i)
            std::ranges::copy(row.texts[i].lines, std::back_inserter(captions[row.above[i]]));
        // One height for the whole row keeps its captions in one line. A field more than 2.5 lines
        // high gets them at its top: for one from 100 down to 60 and texts 10 high the middle is
        // 90, and a caption reaches from 95 to 85.
        const FixedRect& first = stops_[row.above[0]].place;
        const double middle
            = heightOf(first) > 2.5 * textHeight_ ? first.top - textHeight_ : middleOf(first);
        for (const auto& [stop, lines] : captions) {
            FixedRect& field = stops_[stop].place;
            // A text that ends at the field's edge would run into the caption, so this begins half
            // a text height later.
            const bool isBehindText = std::ranges::any_of(lines_, [&](const PageLine& line) {
                return isBeside(line.place, field)
                    && std::abs(double(field.left) - line.place.right) < textHeight_ / 2;
            });
            double left = field.left + (isBehindText ? textHeight_ / 2 : 0);
            const double room = (double(field.right) - left) / 2 - textHeight_ / 2;
            double width = 0;
            for (const PageLine* line : lines)
                width += double(line->place.right) - line->place.left;
            for (const PageLine* line : lines)
                for (const std::size_t text : line->texts) {
                    FixedRect& place = texts_.places[text];
                    const double end
                        = left + room * (double(place.right) - place.left) / std::max(width, 1.0);
                    place = {static_cast<Fixed>(left), static_cast<Fixed>(middle + textHeight_ / 2),
                        static_cast<Fixed>(end), static_cast<Fixed>(middle - textHeight_ / 2)};
                    left = end;
                }
            // This changes the caller's stop, so groups that come later see the field already
            // shortened, while lines_ still has the texts where they were.
            field.left = static_cast<Fixed>(left + textHeight_ / 4);
        }
    }

    // The stop must be in one of the rows, as the result of the search is used unchecked. Those
    // from findFields() are, because they are taken from these rows.
    const StopRow& rowOf(std::size_t stop) const
    {
        return *std::ranges::find_if(rowsOfStops_,
            [&](const StopRow& row) { return std::ranges::find(row, stop) != row.end(); });
    }

    PageTexts& texts_;
    std::vector<TabStop>& stops_;
    std::vector<PageLine> lines_;
    std::vector<StopRow> rowsOfStops_;
    // Zero until run() has seen the heights.
    double textHeight_ = 0; // of most others
};

}

void raiseCaptionsBelow(PageTexts& texts, std::vector<TabStop>& stops)
{
    CaptionsBelow{texts, stops}.run();
}

}
