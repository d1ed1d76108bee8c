/*
 * Finds the parts of a page that are set in columns, by the order in which their texts were drawn:
 * a text that is higher than the one drawn before it, and right of what it stands beside, may
 * begin the next column. findFlows() cuts that order into flows, run() takes them in groups, and
 * findColumns() makes a rectangle for each flow of a group, or none if fields and captions don't
 * fit. forgetDrawingByChance() has to come before this to have an effect, as it sets a useless
 * order to 0, and texts with 0 get into no flow.
 */
#include "system/reading/drawn_columns.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <iterator>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

namespace os {
namespace {

// Half of the largest value, so that the difference between far and -far still fits into Fixed.
constexpr Fixed far = std::numeric_limits<Fixed>::max() / 2;

// Holds the texts and stops by reference, so both must outlive it and stay unchanged: indexOf()
// works out an index from the address of a place.
class DrawnColumns {
public:
    DrawnColumns(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
    {
        // Texts without an order begin no column and end none, but the checks that go through all
        // places still see them as captions or as being in the way.
        for (std::size_t i = 0; i < texts.places.size(); ++i)
            if (texts.drawn[i] > 0)
                order_.push_back(i);
        std::ranges::stable_sort(order_, {}, [&](std::size_t i) { return texts.drawn[i]; });
    }

    std::vector<std::vector<FixedRect>> run()
    {
        findFlows();
        std::vector<std::vector<FixedRect>> found;
        Fixed bottom = -far;
        // Goes from the last group to the first, because a group may reach down only to the top of
        // the one drawn after it. The inner loop can't run past the start: the first flow is made
        // without isNextColumn, as there is none before it.
        for (std::size_t end = flows_.size(), first = end; end > 0; end = first) {
            do
                --first;
            while (flows_[first].isNextColumn);
            const std::span<const Flow> flows{&flows_[first], end - first};
            Fixed top = topOf(flows[0]);
            for (const Flow& flow : flows)
                top = std::max(top, topOf(flow));
            if (flows.size() > 1)
                if (std::vector<FixedRect> columns = findColumns(flows, bottom); !columns.empty()) {
                    top = columns[0].top;
                    found.push_back(std::move(columns));
                }
            // A group that gave no columns limits the one before it as well.
            bottom = top;
        }
        return found;
    }

private:
    // Texts that were drawn from the top
    struct Flow {
        std::vector<std::size_t> texts;
        bool isNextColumn = false; // right of the one before
        Fixed left = -far; // what begins further left is none of it
    };

    const FixedRect& placeOf(std::size_t text) const { return texts_.places[text]; }

    // With the field beside its first text
    Fixed topOf(const Flow& flow) const
    {
        // The field on the right of a text may be higher than the text itself. Without it, the
        // line at the top of the columns would cut through that field.
        const FixedRect& first = placeOf(flow.texts.front());
        Fixed top = first.top;
        for (const TabStop& stop : stops_)
            if (isBeside(first, stop.place) && stop.place.left > first.left)
                top = std::max(top, stop.place.top);
        return top;
    }

    void findFlows()
    {
        for (const std::size_t i : order_) {
            const FixedRect& place = placeOf(i);
            if (flows_.empty() || place.left < flows_.back().left) {
                flows_.push_back({{i}});
                continue;
            }
            // This may add a flow and so move all of them in memory, hence the reference to the
            // last flow's texts is taken only afterwards.
            splitLastLine(place);
            std::vector<std::size_t>& texts = flows_.back().texts;
            // After a text whose top is at 700, one with its middle at 695 goes on in the same
            // flow, whether in the next line or further right. One with its middle at 750 begins a
            // column or a new flow.
            if (middleOf(place) <= placeOf(texts.back()).top)
                texts.push_back(i);
            else if (!addNextColumn({i}))
                flows_.push_back({{i}});
        }
    }

    // What follows below the last text of a line, and not below its first, is in the column of
    // that.
    void splitLastLine(const FixedRect& next)
    {
        std::vector<std::size_t>& texts = flows_.back().texts;
        const FixedRect& last = placeOf(texts.back());
        // Only a text that shares its line with the one before it can be split off, so at least
        // one stays in the flow, which topOf() and others rely on.
        if (texts.size() < 2 || middleOf(next) > last.bottom
            || next.left < last.left - heightOf(last)
            || std::abs(middleOf(placeOf(texts[texts.size() - 2])) - middleOf(last))
                > heightOf(last) / 2)
            return;
        const auto isInRowAbove = [&](std::size_t text) { // which was drawn before
            const double gap = double(placeOf(text).bottom) - last.top;
            return placeOf(text).right > last.left && gap > -heightOf(last) / 2
                && gap < 3 * heightOf(last);
        };
        // Something above that reaches over the left edge of the last text shows that it isn't the
        // start of a column, but part of wider lines.
        if (std::ranges::any_of(texts, isInRowAbove))
            return;
        const std::size_t text = texts.back();
        // Has to be taken out first: addNextColumn() compares it with all that is left in the
        // flow, and would find it not to be right of itself. It is put back only on failure, when
        // flows_ is unchanged and the reference still holds.
        texts.pop_back();
        if (!addNextColumn({text}))
            texts.push_back(text);
    }

    // False if it isn't right of all that it stands beside, or above.
    bool addNextColumn(std::vector<std::size_t> texts)
    {
        const FixedRect& place = placeOf(texts[0]);
        const double height = heightOf(place);
        Fixed right = -far;
        for (const std::size_t other : flows_.back().texts)
            if (placeOf(other).bottom < place.top)
                right = std::max(right, placeOf(other).right);
        if (place.left <= right + height)
            return false;
        // Fixed before the loop, so that one field can't draw in the next. If the texts end at 200
        // and the height is 10, a field from 205 to 280 moves the limit to 280, but one that
        // begins at 290 is left to the new column.
        const Fixed end = right + static_cast<Fixed>(height);
        for (const TabStop& stop : stops_) // that are for these
            if (stop.place.left < end && stop.place.right < place.left
                && stop.place.bottom < place.top)
                right = std::max(right, stop.place.right);
        flows_.push_back({std::move(texts), true, right});
        return true;
    }

    // None where their fields have captions elsewhere, as those of a table.
    std::vector<FixedRect> findColumns(std::span<const Flow> flows, Fixed bottom) const
    {
        std::vector<FixedRect> columns = placeColumns(flows, bottom);
        if (columns.empty())
            return {};
        const auto countStops = [&](const FixedRect& column) {
            return std::ranges::count_if(
                stops_, [&](const TabStop& stop) { return isIn(stop.place, column); });
        };
        // A column without fields is accepted only if it is running text, as an explanation beside
        // a form.
        for (std::size_t i = 0; i < columns.size(); ++i)
            if (countStops(columns[i]) == 0 && !isParagraph(flows[i]))
                return {};
        std::vector<bool> goOn(columns.size()); // with the first field of the next column
        // The last column has none after it, so its entry stays false.
        for (std::size_t i = 0; i + 1 < columns.size(); ++i)
            goOn[i] = isCaptionAlone(flows[i].texts.back(), columns[i]);
        // findTop() comes first, as it settles which fields and captions the line must not part;
        // headings are then sought right above that line.
        const Fixed top = raiseOverHeads(columns, findTop(columns, goOn));
        for (FixedRect& column : columns)
            column.top = top;
        const auto isRow = [&](const FixedRect& column) { return countStops(column) < 2; };
        // Counted again with the new top, as fields may have come in. Where no column has two of
        // them, the group is taken for a single row and not for columns.
        if (std::ranges::all_of(columns, isRow) || beginBelowField(top, columns[0].bottom))
            return {};
        for (std::size_t i = 0; i < columns.size(); ++i)
            if (!hasOwnCaptions(columns[i], i > 0 && goOn[i - 1])
                || (i > 0 && goesOnInLine(flows[i - 1].texts.back(), flows[i].texts.front())))
                return {};
        return columns;
    }

    // With its caption, which touches it and is above no other one.
    bool beginBelowField(Fixed top, Fixed bottom) const
    {
        // Here the caption stands under its field. If the field is above the line and the caption
        // below, the line would part them.
        return std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
            const auto touches = [&](const TabStop& stop) {
                return stop.kind == TabStop::Kind::field && middleOf(stop.place) > top
                    && isAboveOrBelow(text, stop.place)
                    && isNear(text.top, stop.place.bottom, heightOf(text) / 4);
            };
            return middleOf(text) < top && middleOf(text) > bottom
                && std::ranges::any_of(stops_, touches) && !findFieldBeside(text)
                && std::ranges::none_of(
                    stops_, [&](const TabStop& stop) { return isRightAbove(text, stop); });
        });
    }

    // From the first text of those on the right to the end of all; none if fields reach over.
    std::vector<FixedRect> placeColumns(std::span<const Flow> flows, Fixed bottom) const
    {
        // The top comes from the flows on the right, since the first one may also hold what was
        // drawn above the columns. findTop() raises it later where needed.
        Fixed top = -far, left = far, end = far;
        for (const Flow& flow : flows.subspan(1))
            top = std::max(top, topOf(flow));
        for (const std::size_t i : flows[0].texts)
            left = std::min(left, placeOf(i).left);
        // Boxes may stand left of their words, so the stops count for the left edge too.
        for (const TabStop& stop : stops_)
            left = std::min(left, stop.place.left);
        left -= fixedOne; // what stands in the margin is in none
        std::vector<FixedRect> columns{{left, top, far, bottom}};
        for (const Flow& flow : flows.subspan(1)) {
            const auto edge = findEdge(flow, top, bottom);
            if (!edge || *edge <= columns.back().left)
                return {};
            columns.back().right = *edge;
            columns.push_back({*edge, top, far, bottom});
        }
        // The columns still reach down to the limit of the group here, so that bottomOf() finds a
        // field below the last text. All get the same bottom, that of the one which ends lowest.
        for (std::size_t i = 0; i < flows.size(); ++i)
            end = std::min(end, bottomOf(flows[i].texts.back(), columns[i]));
        for (FixedRect& column : columns)
            column.bottom = std::max(leaveHeads(flows.back(), bottom), end);
        return columns;
    }

    // In the widest gap between the fields on both sides
    std::optional<Fixed> findEdge(const Flow& flow, Fixed top, Fixed bottom) const
    {
        Fixed first = far;
        for (const std::size_t i : flow.texts)
            first = std::min(first, placeOf(i).left);
        std::vector<std::pair<Fixed, Fixed>> between;
        for (const TabStop& stop : stops_)
            if (stop.place.bottom < top && middleOf(stop.place) > bottom
                && stop.place.right > flow.left && stop.place.left < first)
                between.emplace_back(stop.place.left, stop.place.right);
        // Ends the search at the first text of the column: the gap before it counts like those
        // between fields.
        between.emplace_back(first, first);
        std::ranges::sort(between);
        Fixed end = flow.left, widest = 0;
        std::optional<Fixed> edge;
        for (const auto& [left, right] : between) {
            // With a limit of 200, a field from 210 to 300 and text from 340, the gaps are 10 and
            // 40, and the edge is at 320. Of equal gaps, the one further right wins. If fields
            // fill everything, there is no edge, and the group gives no columns.
            if (left - end >= widest && left > end) {
                widest = left - end;
                edge = end + widest / 2;
            }
            end = std::max(end, right);
        }
        return edge;
    }

    static bool isIn(const FixedRect& place, const FixedRect& column)
    {
        // Goes by the centre, so that a place reaching over an edge is in one column at most.
        // findColumn() is stricter and wants all of its width inside.
        return centerOf(place) > column.left && centerOf(place) < column.right
            && middleOf(place) < column.top && middleOf(place) > column.bottom;
    }

    // Those of the table that follows may begin in the last column.
    Fixed leaveHeads(const Flow& last, Fixed bottom) const
    {
        const auto isHead = [&](const FixedRect& text) {
            double above = far, below = 5 * heightOf(text); // to the fields there
            bool hasOwn = false;
            for (const TabStop& stop : stops_)
                if (isAboveOrBelow(text, stop.place)) {
                    const bool isNext = middleOf(stop.place) < bottom;
                    if (isNext)
                        below = std::min(below, double(text.bottom) - stop.place.top);
                    else if (middleOf(stop.place) > text.top)
                        above = std::min(above, double(stop.place.bottom) - text.top);
                    hasOwn |= !isNext && isRightAbove(text, stop);
                }
            // With a height of 10 and a field 20 below, the nearest field above must be more than
            // 10 away. Else the text is rather taken to belong to what is above it.
            return !hasOwn && below < 5 * heightOf(text) && 2 * above > below
                && !findFieldBeside(text);
        };
        Fixed end = bottom;
        // Goes up from the last text and stops at the first that is no heading, so that only those
        // at the end are cut off.
        for (auto i = last.texts.rbegin(); i != last.texts.rend() && isHead(placeOf(*i)); ++i)
            end = std::max(end, placeOf(*i).top);
        return end;
    }

    static bool isRightAbove(const FixedRect& text, const TabStop& stop)
    {
        return isAboveOrBelow(text, stop.place)
            && isNear(text.bottom, stop.place.top, 1.2 * heightOf(text));
    }

    // With the field that its last text is for
    Fixed bottomOf(std::size_t last, const FixedRect& column) const
    {
        const FixedRect& text = placeOf(last);
        const double height = heightOf(text);
        Fixed bottom = text.bottom;
        if (const TabStop* const beside = findFieldBeside(text, column))
            bottom = std::min(bottom, beside->place.bottom);
        else
            for (const TabStop& stop : stops_)
                if (isIn(stop.place, column) && isRightAbove(text, stop))
                    bottom = std::min(bottom, stop.place.bottom);
        // A little lower than the text or field itself, so that small differences in height don't
        // leave out what stands in the same line.
        return bottom - static_cast<Fixed>(height / 4);
    }

    static std::optional<std::size_t> findColumn(
        const std::vector<FixedRect>& columns, const FixedRect& place)
    {
        const auto column = std::ranges::find_if(columns, [&](const FixedRect& one) {
            return place.left >= one.left && place.right <= one.right;
        });
        return column == columns.end()
            ? std::nullopt
            : std::optional{static_cast<std::size_t>(column - columns.begin())};
    }

    // The first column may begin higher than the others, or one of them with a field.
    Fixed findTop(const std::vector<FixedRect>& columns, const std::vector<bool>& goOn) const
    {
        Fixed top = columns[0].top;
        // Raising the line may make it cut something that was looked at before, so all is gone
        // through again until nothing changes. This ends, as the line only goes up, each time to
        // the top of some text or field.
        for (bool isRaised = true; std::exchange(isRaised, false);) {
            const auto lookAt = [&](const FixedRect& place, bool isStop) {
                const auto column = findColumn(columns, place);
                if (middleOf(place) <= top || !column)
                    return;
                const double gap = double(place.bottom) - top;
                // In the first column, a place 16 high is taken in if the line cuts off more than
                // 2 of it, or if it is the caption of a field below the line. In the others, only
                // a field counts that goes with a caption left alone at the end of the column
                // before.
                if (*column == 0
                        ? gap < -heightOf(place) / 8 || (!isStop && isCaptionOf(place, top))
                        : isStop && goOn[*column - 1] && gap < 3 * heightOf(place)) {
                    top = place.top;
                    isRaised = true;
                }
            };
            for (const FixedRect& place : texts_.places)
                lookAt(place, false);
            for (const TabStop& stop : stops_)
                lookAt(stop.place, true);
        }
        return top;
    }

    // Those of all columns may have been drawn before them.
    Fixed raiseOverHeads(const std::vector<FixedRect>& columns, Fixed top) const
    {
        std::vector<std::size_t> counts(columns.size());
        Fixed raised = top;
        for (const FixedRect& place : texts_.places)
            if (middleOf(place) > top && double(place.bottom) - top < 1.5 * heightOf(place)) {
                const auto column = findColumn(columns, place);
                // A text that reaches over an edge, or that goes on from a line above, is no
                // heading of a single column, so the line stays where it was.
                if (!column || findLineAbove(place))
                    return top;
                ++counts[*column];
                raised = std::max(raised, place.top);
            }
        const auto isBeside = [&](const TabStop& stop) {
            return middleOf(stop.place) > top && middleOf(stop.place) < raised;
        };
        // Each column must have just one: with two columns, counts of 1 and 1 raise the line, but
        // 2 and 0 or 1 and 0 don't. Nor may a field lie in the strip that would be added.
        return std::ranges::count(counts, 1U) == std::ssize(columns)
                && std::ranges::none_of(stops_, isBeside)
            ? raised
            : top;
    }

    // Of a field below that line
    bool isCaptionOf(const FixedRect& text, Fixed line) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return middleOf(stop.place) < line && isRightAbove(text, stop)
                && std::ranges::none_of(texts_.places, [&](const FixedRect& other) {
                       return other.left < stop.place.left && isBeside(other, stop.place);
                   });
        });
    }

    // Of the same text, as where a caption has several lines
    const FixedRect* findLineAbove(const FixedRect& text) const
    {
        const auto isRightBelow = [&](const FixedRect& above) {
            return middleOf(above) > text.top && isNear(above.left, text.left, heightOf(text) / 4)
                && isNear(above.bottom, text.top, heightOf(text) / 2);
        };
        const auto above = std::ranges::find_if(texts_.places, isRightBelow);
        if (above == texts_.places.end())
            return nullptr;
        // The text must be an element of texts_.places and not a copy, since indexOf() subtracts
        // addresses.
        const PageLine upper = noteLine(indexOf(*above)), lower = noteLine(indexOf(text));
        const bool goesOn = (upper.isLong || lower.beginsInSentence)
            && std::string_view{".:?!"}.find(upper.last) == std::string_view::npos;
        return goesOn ? &*above : nullptr;
    }

    std::size_t indexOf(const FixedRect& text) const
    {
        return static_cast<std::size_t>(&text - texts_.places.data());
    }

    PageLine noteLine(std::size_t text) const
    {
        PageLine line{placeOf(text), {text}};
        noteWords(line, texts_.words);
        return line;
    }

    // As "from" behind the name of a day, and unlike the next line of a paragraph
    bool goesOnInLine(std::size_t last, std::size_t first) const
    {
        // A sentence that goes on although the line before it had room left is one line across the
        // page, and its parts are no columns.
        return noteLine(first).beginsInSentence && !noteLine(last).isLong;
    }

    // Which has nothing to fill in, and belongs to no single field
    bool isParagraph(const Flow& flow) const
    {
        std::vector<PageLine> lines;
        std::ranges::transform(
            flow.texts, std::back_inserter(lines), [&](std::size_t i) { return noteLine(i); });
        bool goesOn = false;
        std::vector<const PageLine*> all{&lines[0]};
        // Each line must follow closely below the one before and begin at about the same left
        // edge. A single line is no paragraph, as nothing goes on in it.
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const PageLine &above = lines[i - 1], &line = lines[i];
            if (!isNear(above.place.bottom, line.place.top, heightOf(line.place) / 2)
                || !isNear(above.place.left, line.place.left, heightOf(line.place)))
                return false;
            goesOn |= above.isLong && line.beginsInSentence;
            // Points into lines, which is complete by now and doesn't move any more.
            all.push_back(&line);
        }
        std::vector<FixedRect> fields;
        for (const TabStop& stop : stops_)
            fields.push_back(stop.place);
        return goesOn && !areNotes(all, fields);
    }

    // Beside any of its lines
    const TabStop* findFieldBeside(
        const FixedRect& text, const FixedRect& column = {-far, far, far, -far}) const
    {
        // Each step goes to a line higher up, so this comes to an end. It lets a caption of
        // several lines have its field beside the first of them.
        for (const FixedRect* line = &text; line; line = findLineAbove(*line))
            for (const TabStop& stop : stops_)
                if (isIn(stop.place, column) && isBeside(*line, stop.place))
                    return &stop;
        return nullptr;
    }

    // Without a field beside or below it
    bool isCaptionAlone(std::size_t last, const FixedRect& column) const
    {
        const std::string& words = texts_.words[last];
        // A full stop ends a sentence, and such a text waits for no field.
        return !words.empty() && words.back() != '.' && !findFieldBeside(placeOf(last), column)
            && std::ranges::none_of(stops_, [&](const TabStop& stop) {
                   return isIn(stop.place, column) && isRightAbove(placeOf(last), stop);
               });
    }

    bool hasOwnCaptions(const FixedRect& column, bool goesOnFromLast) const
    {
        const auto isFirst = [&](const TabStop& stop) {
            const auto isAbove = [&](const FixedRect& place) {
                return isIn(place, column) && middleOf(place) > stop.place.top;
            };
            // Neither text nor another stop may be above it in this column. Only that one can
            // belong to the caption at the end of the column before.
            return std::ranges::none_of(texts_.places, isAbove)
                && std::ranges::none_of(stops_, isAbove, &TabStop::place);
        };
        return std::ranges::all_of(stops_, [&](const TabStop& stop) {
            return !isIn(stop.place, column) || hasCaption(stop, column)
                || (goesOnFromLast && isFirst(stop));
        });
    }

    // Before it, or right above it. Boxes may have theirs behind them, which then is in no other
    // column, nor is their question.
    bool hasCaption(const TabStop& stop, const FixedRect& column) const
    {
        bool hasBeside = false, hasAbove = false;
        const FixedRect* before = nullptr;
        for (const FixedRect& text : texts_.places) {
            const double height = heightOf(text);
            if (!isBeside(text, stop.place)) {
                hasAbove |= isIn(text, column) && isRightAbove(text, stop);
                continue;
            }
            const bool isWord = stop.kind == TabStop::Kind::box
                && isNear(text.left, stop.place.right, 2 * height);
            // The words of a box in another column mean that the edge runs between both, which
            // makes the whole group fail in findColumns().
            if (isWord && !isIn(text, column))
                return false;
            hasBeside |= isIn(text, column) && (isWord || text.left < stop.place.left);
            // Keeps the nearest text on the left, whatever column it is in, to see below whether
            // it is the question that a box answers.
            if (text.right <= stop.place.left && (!before || before->left < text.left))
                before = &text;
        }
        if (stop.kind == TabStop::Kind::box && before && !isIn(*before, column)
            && isQuestion(*before, stop.place))
            return false;
        // A text above is not enough in a table, where it heads all the rows below it.
        return hasBeside || (hasAbove && !isInTable(stop));
    }

    bool isQuestion(const FixedRect& text, const FixedRect& answer) const
    {
        const std::string& words = texts_.words[indexOf(text)];
        // Without a question mark, up to three words will do: "Marital status" has one space and
        // may be a question, while a text with three spaces is too long. It must also have no
        // field or box of its own, neither below it nor on the way to the answer.
        return (words.ends_with('?') || std::ranges::count(words, ' ') < 3)
            && !isBehindBox(text, stops_) && std::ranges::none_of(stops_, [&](const TabStop& stop) {
                   return (isBeside(text, stop.place) && stop.place.left >= text.right
                              && stop.place.right < answer.left)
                       || isRightAbove(text, stop);
               });
    }

    // Whether the same is filled in right below it, without another caption.
    bool isInTable(const TabStop& stop) const
    {
        const double height = heightOf(stop.place);
        const auto isNext = [&](const TabStop& next) {
            // The next one may be at any distance below, as long as its edges are the same within
            // a quarter of the height and no text stands between. The stop itself is no match, as
            // its top is above its own bottom by more than that.
            return next.place.top <= stop.place.bottom + height / 4
                && isNear(next.place.left, stop.place.left, height / 4)
                && isNear(next.place.right, stop.place.right, height / 4)
                && std::ranges::none_of(texts_.places, [&](const FixedRect& text) {
                       return middleOf(text) < stop.place.bottom && middleOf(text) > next.place.top
                           && isAboveOrBelow(text, stop.place);
                   });
        };
        return std::ranges::any_of(stops_, isNext);
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    std::vector<std::size_t> order_; // in which the texts were drawn
    std::vector<Flow> flows_;
};

}

// Gives one list of rectangles for each part with columns, from left to right. The parts come in
// reverse order of drawing, so the last one drawn is first.
std::vector<std::vector<FixedRect>> findDrawnColumns(
    const PageTexts& texts, const std::vector<TabStop>& stops)
{
    return DrawnColumns{texts, stops}.run();
}

void forgetDrawingByChance(PageTexts& texts)
{
    // Each text is compared with each other one, which makes 9 million pairs at this limit. Above
    // it, the order is kept as it is.
    constexpr std::size_t most = 3000; // else it would take long
    if (texts.places.size() > most)
        return;
    std::size_t count = 0; // of those that were drawn before the next one above them
    for (std::size_t i = 0; i < texts.places.size(); ++i) {
        const FixedRect& place = texts.places[i];
        // Stays i if nothing is above. The text is then compared with itself below and not
        // counted.
        std::size_t above = i;
        for (std::size_t k = 0; k < texts.places.size(); ++k)
            if (const FixedRect& other = texts.places[k]; isAboveOrBelow(other, place)
                && middleOf(other) > place.top
                && (above == i || middleOf(other) < middleOf(texts.places[above])))
                above = k;
        // Finds texts drawn earlier than their nearest one above, against the way one reads. Of
        // 100 texts, 20 such are still accepted, while 21 set the order of all to 0.
        if (texts.drawn[i] < texts.drawn[above])
            ++count;
    }
    // A few may have been added later, and what all pages have comes first.
    if (5 * count > texts.places.size())
        std::ranges::fill(texts.drawn, 0);
}

}
