#include "system/reading/field_labels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

namespace os {
namespace {

using Kind = TabStop::Kind;

enum Side : std::size_t { left, above, below, right };

// A text that may be the label of a field. The less the costs, the more people take it for one.
struct Candidate {
    const PageLine* line = nullptr;
    double distance = std::numeric_limits<double>::max();
    double cost = 0;
    bool isLoose = false; // not in line with the field, or right behind another
};
using Candidates = std::array<Candidate, 4>;

constexpr double asideCost = 0.3; // of a text above or below that isn't in line with its field

class Labelling {
public:
    Labelling(
        const std::vector<PageLine>& lines, const std::vector<TabStop>& stops, bool isAboveTable)
        : lines_{lines}
        , stops_{stops}
        , isAboveTable_{isAboveTable}
    {
        for (const PageLine& line : lines)
            owners_.push_back(findOwner(line.place));
        for (const TabStop& stop : stops)
            candidates_.push_back(stop.kind == Kind::button ? Candidates{} : findCandidates(stop));
        leaveTextsBelowTables();
        leaveHeadings();
        preferCaptionsAbove();
    }

    using Labels = std::vector<std::optional<std::pair<std::size_t, Side>>>; // of each line

    // Twice: fields beside each other have their labels all above or all below.
    Labels run()
    {
        std::vector<int> isAbove(stops_.size()); // less than 0 below
        for (const auto& label : assign())
            if (label && (label->second == above || label->second == below))
                isAbove[label->first] = label->second == above ? 1 : -1;
        for (std::size_t i = 0; i < stops_.size(); ++i) {
            int others = 0;
            for (std::size_t k = 0; k < stops_.size(); ++k)
                if (k != i && missOf(stops_[k].place, stops_[i].place) == 0)
                    others += isAbove[k];
            if (others != 0)
                candidates_[i][others > 0 ? below : above].cost += 0.1;
        }
        return assign();
    }

private:
    // What follows below the last row of a table isn't in line with all of its fields, and its
    // boxes have no words of their own.
    void leaveTextsBelowTables()
    {
        std::vector<std::size_t> last, bare, alone;
        for (std::size_t i = 0; i < stops_.size(); ++i)
            if (stops_[i].kind == Kind::field && isFieldNext(stops_[i].place, above))
                last.push_back(i);
            else if (stops_[i].kind == Kind::box
                && std::ranges::none_of(candidates_[i], &Candidate::line))
                bare.push_back(i);
        for (std::size_t i = 0; i < stops_.size(); ++i) {
            const auto isInRow = [&](std::size_t k) {
                return missOf(stops_[k].place, stops_[i].place) == 0 && !isTextBetween(i, k);
            };
            const auto isAlone = [&](std::size_t k) {
                const Candidate& label = candidates_[k][below];
                return isInRow(k) && (!label.line || label.cost > asideCost);
            };
            if (std::ranges::any_of(bare, isInRow)
                || (std::ranges::binary_search(last, i) && std::ranges::any_of(last, isAlone)))
                alone.push_back(i);
        }
        for (const std::size_t i : alone)
            candidates_[i][below] = {};
    }

    // What stands above one field of a row is a heading where the next has its label below, and
    // nothing above.
    void leaveHeadings()
    {
        const auto isBelowText = [&](const FixedRect& field) { // as of "Postcode  Town"
            return std::ranges::any_of(lines_, [&](const PageLine& line) {
                const double gap = double(line.place.bottom) - field.top;
                const double height = heightOf(line.place);
                return isAboveOrBelow(line.place, field) && line.place.left < field.left - height
                    && gap > -height / 2 && gap < height / 2;
            });
        };
        std::vector<FixedRect> labelledBelow;
        for (std::size_t i = 0; i < stops_.size(); ++i)
            if (const Candidates& one = candidates_[i]; one[below].line && !one[below].isLoose
                && !one[above].line && !one[left].line && !isBelowText(stops_[i].place))
                labelledBelow.push_back(stops_[i].place);
        for (std::size_t i = 0; i < stops_.size(); ++i)
            if (candidates_[i][below].line
                && std::ranges::any_of(labelledBelow,
                    [&](const FixedRect& next) { return missOf(next, stops_[i].place) == 0; }))
                candidates_[i][above] = {};
    }

    // Captions above a column of fields may touch the fields before them. Then each field has one
    // at the same distance, and the last has none below.
    void preferCaptionsAbove()
    {
        const auto isAsFar = [](const Candidate& one, const Candidate& other) {
            const double height = heightOf(one.line->place);
            return std::abs(one.distance - other.distance) < height / 10
                && std::abs(heightOf(other.line->place) - height) < height / 10;
        };
        const auto hasOneBelow = [&](std::size_t i) {
            const PageLine* const line = candidates_[i][below].line;
            return line && owners_[indexOf(line)] == stops_.end();
        };
        for (std::size_t last = 0; last < stops_.size(); ++last) {
            const Candidate& own = candidates_[last][above];
            if (stops_[last].kind != Kind::field || !own.line || own.isLoose || hasOneBelow(last))
                continue;
            std::vector<std::size_t> column;
            bool haveAll = true;
            for (std::size_t i = 0; i < stops_.size(); ++i) {
                const FixedRect &place = stops_[i].place, &end = stops_[last].place;
                if (std::abs(double(place.left) - end.left) > fixedOne
                    || std::abs(double(place.right) - end.right) > fixedOne)
                    continue;
                column.push_back(i);
                const Candidate& other = candidates_[i][above];
                haveAll = haveAll && middleOf(place) >= middleOf(end) && other.line
                    && !other.isLoose && isAsFar(own, other);
            }
            if (haveAll)
                for (const std::size_t i : column)
                    candidates_[i][below].cost += 0.1;
        }
    }

    bool isTextBetween(std::size_t one, std::size_t other) const
    {
        const auto [left, right]
            = std::minmax({centerOf(stops_[one].place), centerOf(stops_[other].place)});
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            const double center = centerOf(line.place);
            return center > left && center < right && isBeside(line.place, stops_[one].place);
        });
    }

    // Fields bid for the texts around them, and who is outbid looks for the next best.
    Labels assign() const
    {
        std::vector<double> prices(lines_.size());
        constexpr double none = 0.7, step = 0.002;
        std::vector<std::size_t> waiting;
        for (std::size_t stop = stops_.size(); stop-- > 0;)
            waiting.push_back(stop);
        Labels found(lines_.size());
        while (!waiting.empty()) {
            const std::size_t stop = waiting.back();
            waiting.pop_back();
            double best = none, next = none;
            std::optional<Side> side;
            for (const Side each : {left, above, below, right})
                if (const Candidate& one = candidates_[stop][each]; one.line) {
                    const double all = one.cost + prices[indexOf(one.line)];
                    if (all < best) {
                        next = best;
                        best = all;
                        side = each;
                    } else {
                        next = std::min(next, all);
                    }
                }
            if (!side)
                continue;
            const std::size_t line = indexOf(candidates_[stop][*side].line);
            prices[line] += next - best + step;
            if (found[line])
                waiting.push_back(found[line]->first);
            found[line] = {stop, *side};
        }
        return found;
    }

    std::size_t indexOf(const PageLine* line) const
    {
        return static_cast<std::size_t>(line - lines_.data());
    }

    // Whether a text stands so close to a stop that it hardly is the caption of a field above or
    // below: on its line, or as a question above its first answer.
    bool belongsTo(const FixedRect& text, const TabStop& stop) const
    {
        const FixedRect& place = stop.place;
        const double height = heightOf(text);
        if (isBeside(text, place)) {
            const bool isUnit = stop.kind == Kind::field && centerOf(text) > centerOf(place);
            const double gap
                = std::max(double(place.left) - text.right, double(text.left) - place.right);
            return gap > -height / 2 && gap < (isUnit ? 0.8 : 1.5) * height
                && !(isUnit && isOverLargeField(text));
        }
        return isQuestionAbove(text, stop);
    }

    // As "Remarks" beside an address, however close to its fields.
    bool isOverLargeField(const FixedRect& text) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double height = heightOf(text), gap = double(text.bottom) - stop.place.top;
            return stop.kind == Kind::field && heightOf(stop.place) > 2.5 * height
                && gap > -height / 2 && gap < height
                && std::abs(double(text.left) - stop.place.left) < fixedOne;
        });
    }

    // Whether it stands right before or behind another stop on its line.
    bool isHeldByOther(const FixedRect& text, const TabStop& stop) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& other) {
            return &other != &stop && isBeside(text, other.place) && belongsTo(text, other);
        });
    }

    // On its line, from the left
    const TabStop* findFirstBeside(const FixedRect& place) const
    {
        const TabStop* first = nullptr;
        for (const TabStop& stop : stops_)
            if (isBeside(place, stop.place) && (!first || stop.place.left < first->place.left))
                first = &stop;
        return first;
    }

    // As the price of what people tick or count, below that of the row before.
    bool isOfList(const FixedRect& text, const FixedRect& field) const
    {
        const auto isNear = [&](Fixed one, Fixed other) {
            return std::abs(double(one) - other) < heightOf(text) / 4;
        };
        const TabStop* const own = findFirstBeside(text);
        if (!own || own->place.right >= text.left)
            return false;
        const TabStop* const next = findFirstBeside(field);
        if (next && next != own && own->kind == Kind::box && next->kind == Kind::box
            && isNear(own->place.left, next->place.left))
            return true;
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            const double gap = double(line.place.bottom) - text.top;
            if (gap < 0 || gap > 2 * heightOf(text)
                || !(isNear(line.place.left, text.left) || isNear(line.place.right, text.right)))
                return false;
            const TabStop* const above = findFirstBeside(line.place);
            return above && above != own && isNear(above->place.left, own->place.left);
        });
    }

    // As "km" behind a field, or what a box stands for.
    bool isRightBehindStop(const FixedRect& text) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double gap = double(text.left) - stop.place.right;
            return isBeside(text, stop.place)
                && std::abs(gap) < (stop.kind == Kind::box ? 1.5 : 0.8) * heightOf(text)
                && !(stop.kind == Kind::field && isOverLargeField(text));
        });
    }

    // As "2025" beside "2026", right above a table with "planned" and "actual" below each.
    bool isOverHeads(const FixedRect& text) const
    {
        const double height = heightOf(text);
        const auto isBeside = [&](const PageLine& line) {
            return std::abs(middleOf(line.place) - middleOf(text)) < height / 4
                && line.place.left > text.right;
        };
        const auto isBelow = [&](const auto& one) { return middleOf(one.place) < text.bottom; };
        return isAboveTable_ && std::ranges::any_of(lines_, isBeside)
            && std::ranges::none_of(lines_, isBelow) && std::ranges::none_of(stops_, isBelow);
    }

    // As "cm" apart from its field, and before no other.
    bool isUnitOfOther(const FixedRect& text) const
    {
        const auto isBefore = [&](const FixedRect& place) {
            return isBeside(text, place) && place.right <= text.left;
        };
        double field = std::numeric_limits<double>::lowest();
        for (const TabStop& stop : stops_)
            if (stop.kind == Kind::field && isBefore(stop.place))
                field = std::max(field, double(stop.place.right));
        return text.left - field < 3 * heightOf(text)
            && std::ranges::none_of(lines_, [&](const PageLine& line) {
                   return isBefore(line.place) && line.place.left >= field;
               });
    }

    // As "for two nights." behind the last of several answers.
    bool goesOnBehindBoxes(const PageLine& line) const
    {
        return line.beginsInSentence && isBehindBox(line.place, stops_);
    }

    // Whether a text stands behind a box, and nearer to it than to what follows.
    bool isWordOfBox(const FixedRect& text, double toNext) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            const double gap = double(text.left) - stop.place.right;
            return stop.kind == Kind::box && isBeside(text, stop.place) && gap > -heightOf(text) / 2
                && gap < std::min(toNext, heightOf(text));
        });
    }

    // Or the field or the boxes of a question follow on its line, however far.
    std::vector<TabStop>::const_iterator findOwner(const FixedRect& text) const
    {
        const auto owner = std::ranges::find_if(
            stops_, [&](const TabStop& stop) { return belongsTo(text, stop); });
        if (owner != stops_.end())
            return owner;
        const auto isNext = [&](const FixedRect& place, const FixedRect* next) {
            return isBeside(text, place) && place.left >= text.right
                && (!next || place.left < next->left);
        };
        auto next = stops_.end();
        for (auto stop = stops_.begin(); stop != stops_.end(); ++stop)
            if (isNext(stop->place, next == stops_.end() ? nullptr : &next->place))
                next = stop;
        const bool isQuestion = next != stops_.end() && next->kind != Kind::button
            && std::ranges::none_of(
                lines_, [&](const PageLine& line) { return isNext(line.place, &next->place); });
        // Where that has a caption above it, so has the one below this text.
        const bool isOther = isQuestion && isRightAboveField(text)
            && std::ranges::any_of(
                lines_, [&](const PageLine& line) { return isRightAbove(line.place, *next); });
        return isQuestion && !isOther ? next : stops_.end();
    }

    Candidates findCandidates(const TabStop& stop) const
    {
        const FixedRect& place = stop.place;
        Candidates found;
        const auto offer = [&](Side side, const PageLine& line, double distance, double cost,
                               bool isLoose = false) {
            if (distance < found[side].distance)
                found[side] = {&line, distance, cost, isLoose};
        };
        // Both may stand in cells of their own.
        const bool isFirstInRow = std::ranges::none_of(lines_, [&](const PageLine& line) {
            return isBeside(line.place, place) && centerOf(line.place) < centerOf(place);
        });
        const double reach = isFirstInRow ? 25 : 8; // of a box, in heights of its text
        const bool isBeforeText = std::ranges::any_of(lines_, [&](const PageLine& line) {
            return isBeside(line.place, place) && centerOf(line.place) >= centerOf(place)
                && belongsTo(line.place, stop);
        });
        const bool beginsSentence = isFirstInRow && isBeforeText; // as in "[  ] adults will come"
        const bool haveWordsBehind = isBeforeText && !isRowOfLabels(place);
        for (const PageLine& line : lines_) {
            const FixedRect& text = line.place;
            const double height = std::max(heightOf(text), 1.0);
            const auto owner = owners_[indexOf(&line)];
            const double ofOther = owner != stops_.end() && &*owner != &stop ? 0.2 : 0;
            if (isBeside(text, place)) {
                // Lines may be so close that the next one is in reach, too.
                const double miss = heightOf(place) < 2 * height
                    ? std::abs(middleOf(text) - middleOf(place))
                    : missOf(text, place);
                const bool isInside = text.left >= place.left && text.right <= place.right;
                const double toLeft = double(place.left) - text.right;
                const double toRight = double(text.left) - place.right;
                if (!isInside && std::max(toLeft, toRight) < -height / 2)
                    continue; // the lines of a text above or below may reach in
                if (haveWordsBehind && toLeft > 1.5 * height && isRightBehindStop(text))
                    continue; // each has its own words behind it
                if (isInside)
                    offer(left, line, 10 * miss, 0);
                else if (centerOf(text) < centerOf(place))
                    offer(left, line, std::max(toLeft, 0.0) + 10 * miss,
                        (toLeft < 0.6 * height // as within a sentence
                                ? 0
                                : 0.1 + std::min(0.005 * toLeft / height, 0.1))
                            + ofOther + (isWordOfBox(text, toLeft) ? 0.1 : 0));
                else if (stop.kind == Kind::box && toRight < reach * height)
                    offer(right, line, toRight + 10 * miss,
                        0.05 + 0.02 * std::max(toRight, 0.0) / height
                            + (toRight > height && isRightAboveField(text) ? 0.6 : 0));
                continue;
            }
            if (stop.kind == Kind::box || !isAboveOrBelow(text, place) || isHeldByOther(text, stop)
                || goesOnBehindBoxes(line))
                continue;
            const double toSide = std::abs(double(text.left) - place.left);
            const double aside = text.right - text.left <= place.right - place.left
                ? std::min({toSide, std::abs(centerOf(text) - centerOf(place)),
                    std::abs(double(text.right) - place.right)})
                : toSide;
            const double unit = std::clamp(heightOf(place), 1.0, height);
            const double more = ofOther
                + (aside >= unit         ? asideCost + 0.02 * aside / unit
                        : toSide >= unit ? 0.1
                                         : 0);
            const bool isLoose = aside >= unit || (ofOther > 0 && isRightBehindStop(text));
            const double toAbove = double(text.bottom) - place.top;
            const double toBelow = double(place.bottom) - text.top;
            if (beginsSentence && middleOf(text) < place.bottom)
                continue;
            // Cells have small labels at their top.
            const double mostAbove = std::max(2 * unit, std::min(heightOf(place), 3 * height));
            // As "What did you buy?" beside the date of a receipt, right above its own field
            const bool isAsked = line.last == '?' && isRightAbove(text, stop);
            if (middleOf(text) > place.top && toAbove < mostAbove
                && (isAsked || !isOfList(text, place)))
                offer(above, line, toAbove + aside, 0.1 * std::max(toAbove, 0.0) / unit + more,
                    isLoose);
            else if (middleOf(text) < place.bottom && toBelow < 2 * unit
                && !(line.isLong && line.last == '.')) // which is a sentence
                offer(below, line, toBelow + aside,
                    0.03 + 0.1 * std::max(toBelow, 0.0) / unit + more
                        + (isInRowOfLabels(text) ? 0.1 : 0),
                    isLoose);
        }
        // A text above the first of such fields may be the heading of them all.
        const auto isInRow = [&](const TabStop& other) {
            return &other != &stop && missOf(other.place, place) == 0;
        };
        if (found[left].line && isFieldNext(place, below)
            && (found[left].distance < 4 * heightOf(found[left].line->place)
                || std::ranges::none_of(stops_, isInRow)))
            found[above].cost += 0.2;
        if (found[left].line && found[above].line && isOverNext(found[above].line->place, stop))
            found[above].cost += 0.1;
        // What ends the line above, or a hint there, may stand over the second field of "Name" and
        // "Phone".
        if (found[left].line && found[above].line
            && (found[above].line->beginsInSentence
                || heightOf(found[above].line->place) < 0.8 * heightOf(found[left].line->place)
                || !isRightAbove(found[above].line->place, stop))
            && isRowOfLabels(place))
            found[above].cost += 0.2;
        if (isFieldNext(place, above)) {
            found[below].cost += 0.1;
            if (isRightBelowField(place)) // a cell, whose row says what it is for
                found[below] = {};
        }
        // It goes on with its row, unless that is a table's.
        if (std::ranges::any_of(stops_, [&](const TabStop& other) {
                return missOf(other.place, place) == 0 && other.place.right <= place.left;
            })) {
            const bool hasRowName = std::ranges::any_of(lines_, [&](const PageLine& line) {
                return isBeside(line.place, place) && line.place.right <= place.left;
            });
            for (const Side side : {above, below})
                if (found[side].isLoose
                    || (hasRowName && side == below && found[side].line
                        && found[side].distance > heightOf(found[side].line->place)))
                    found[side] = {};
                else if (hasRowName)
                    found[side].cost += 0.05;
        }
        for (const Side side : {left, above, below, right})
            if (found[side].line && isOtherBetween(stop, found[side].line->place, side))
                found[side] = {};
        if (found[left].line && found[below].line && isOverHeads(found[below].line->place))
            found[below].cost += 0.2;
        if (found[left].line && found[above].line && isUnitOfOther(found[above].line->place)
            && found[left].distance < 8 * heightOf(found[left].line->place))
            found[above] = {};
        return found;
    }

    // Whether each stop on the line of a field has one text before it, however close that is to the
    // stop before.
    bool isRowOfLabels(const FixedRect& place) const
    {
        std::vector<std::pair<double, bool>> row; // and whether it is a stop
        for (const TabStop& stop : stops_)
            if (missOf(stop.place, place) == 0)
                row.emplace_back(centerOf(stop.place), true);
        for (const PageLine& line : lines_)
            if (isBeside(line.place, place))
                row.emplace_back(centerOf(line.place), false);
        std::ranges::sort(row);
        for (std::size_t i = 0; i < row.size(); ++i)
            if (row[i].second != (i % 2 == 1))
                return false;
        return row.size() % 2 == 0;
    }

    // Whether another field is nearer to one, above or below it, than any text: in columns of
    // tables, whose rows say what each field is for.
    bool isFieldNext(const FixedRect& place, Side side) const
    {
        const auto gapTo = [&](const FixedRect& other) {
            const double gap = side == above ? double(other.bottom) - place.top
                                             : double(place.bottom) - other.top;
            return isAboveOrBelow(other, place) && gap > -heightOf(other) / 2
                ? gap
                : std::numeric_limits<double>::max();
        };
        double toField = std::numeric_limits<double>::max(), toText = toField;
        for (const TabStop& stop : stops_)
            if (stop.kind == Kind::field)
                toField = std::min(toField, gapTo(stop.place));
        for (const PageLine& line : lines_)
            toText = std::min(toText, gapTo(line.place));
        return toField < toText;
    }

    // Whether a text above a field reaches over the next one in its row, as headings do.
    bool isOverNext(const FixedRect& text, const TabStop& stop) const
    {
        return std::ranges::any_of(stops_, [&](const TabStop& next) {
            return missOf(next.place, stop.place) == 0 && next.place.left > stop.place.right
                && next.place.left < text.right;
        });
    }

    // As a label in the next column.
    bool isRightAboveField(const FixedRect& text) const
    {
        return std::ranges::any_of(
            stops_, [&](const TabStop& stop) { return isRightAbove(text, stop); });
    }

    static bool isRightAbove(const FixedRect& text, const TabStop& stop)
    {
        const double height = heightOf(text), gap = double(text.bottom) - stop.place.top;
        return stop.kind == Kind::field && gap > -height / 2 && gap < 1.3 * height
            && std::abs(double(text.left) - stop.place.left) < height / 4;
    }

    // Each above its own field.
    bool isInRowOfLabels(const FixedRect& text) const
    {
        return isRightAboveField(text) && std::ranges::any_of(lines_, [&](const PageLine& line) {
            return std::abs(middleOf(line.place) - middleOf(text)) < heightOf(text) / 4
                && line.place.left != text.left && isRightAboveField(line.place);
        });
    }

    bool isRightBelowField(const FixedRect& place) const
    {
        const auto isNear = [&](Fixed one, Fixed other) {
            return std::abs(double(one) - other) < heightOf(place) / 4;
        };
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return stop.kind == Kind::field && isNear(stop.place.bottom, place.top)
                && isNear(stop.place.left, place.left) && isNear(stop.place.right, place.right);
        });
    }

    bool isOtherBetween(const TabStop& stop, const FixedRect& text, Side side) const
    {
        const auto isBetween = [](double place, double one, double other) {
            return place > std::min(one, other) && place < std::max(one, other);
        };
        const double height = heightOf(text);
        if ((side == above || side == below)
            && std::ranges::any_of(lines_, [&](const PageLine& other) {
                   return isAboveOrBelow(other.place, stop.place)
                       && isBetween(middleOf(other.place), middleOf(text), middleOf(stop.place))
                       && std::abs(middleOf(other.place) - middleOf(text)) > height / 2;
               }))
            return true;
        return std::ranges::any_of(stops_, [&](const TabStop& other) {
            return side == left || side == right ? missOf(other.place, stop.place) == 0
                    && isBetween(centerOf(other.place), centerOf(text), centerOf(stop.place))
                                                 : isAboveOrBelow(other.place, stop.place)
                    && isBetween(middleOf(other.place), middleOf(text), middleOf(stop.place));
        });
    }

    const std::vector<PageLine>& lines_;
    const std::vector<TabStop>& stops_;
    bool isAboveTable_;
    std::vector<Candidates> candidates_; // of each stop
    std::vector<std::vector<TabStop>::const_iterator> owners_; // of each line; the end for none
};

}

// Labels are heard before their fields, also those below. What stands there below a single field
// may as well be the heading of the next ones, if any, and comes behind it.
void findLabels(std::vector<PageLine>& lines, const std::vector<TabStop>& stops, bool isEndOfPage)
{
    const auto found = Labelling{lines, stops, !isEndOfPage}.run();
    std::vector<bool> isBelow(stops.size());
    for (const auto& label : found)
        if (label && label->second == below)
            isBelow[label->first] = true;
    const auto isLabelled = [](const auto& label) { return label.has_value(); };
    const bool areMostBelow
        = 2 * std::ranges::count(isBelow, true) > std::ranges::count_if(found, isLabelled);
    // What is larger than the next fields' labels is a heading.
    const auto findNextLine = [&](const PageLine& line) {
        const PageLine* next = nullptr;
        for (const PageLine& other : lines)
            if (middleOf(other.place) < line.place.bottom
                && (!next || middleOf(other.place) > middleOf(next->place)))
                next = &other;
        return next;
    };
    const auto isHeading = [&](const PageLine& line) {
        const PageLine* const next = findNextLine(line);
        return next && heightOf(next->place) < 0.95 * heightOf(line.place)
            && std::ranges::any_of(
                stops, [&](const TabStop& stop) { return isBeside(next->place, stop.place); });
    };
    // As a heading that is no larger, below a field that is alone on its line.
    const auto isNearNextLabel = [&](const TabStop& stop, const PageLine& line) {
        const PageLine* const next = findNextLine(line);
        const double height = heightOf(line.place);
        return next && std::abs(double(next->place.left) - line.place.left) < height / 4
            && double(line.place.bottom) - next->place.top
            < double(stop.place.bottom) - line.place.top
            && std::ranges::any_of(stops,
                [&](const TabStop& other) {
                    return other.kind == Kind::field && other.place.left > next->place.right
                        && isBeside(next->place, other.place);
                })
            && std::ranges::none_of(stops, [&](const TabStop& other) {
                   return &other != &stop && missOf(other.place, stop.place) == 0;
               });
    };
    // As that of a table's first column, which has texts and no fields.
    const auto isHeadOfTable = [&](const PageLine& line) {
        const auto isInRow = [&](std::size_t i, Side side) {
            return &lines[i] != &line && found[i] && found[i]->second == side
                && std::abs(middleOf(lines[i].place) - middleOf(line.place))
                < heightOf(line.place) / 4;
        };
        bool isAbove = false;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            if (isInRow(i, below))
                return false;
            isAbove = isAbove || isInRow(i, above);
        }
        return isAbove;
    };
    const auto isSurelyBelow = [&](std::size_t stop, const PageLine& line) {
        const bool isLast = isEndOfPage && std::ranges::none_of(stops, [&](const TabStop& next) {
            return middleOf(next.place) < line.place.bottom;
        });
        if (isHeading(line) || isHeadOfTable(line) || isNearNextLabel(stops[stop], line))
            return false;
        if (areMostBelow || isLast)
            return true;
        std::size_t count = 0;
        for (std::size_t i = 0; i < stops.size(); ++i)
            if (stops[i].kind == Kind::field && missOf(stops[i].place, stops[stop].place) == 0) {
                if (!isBelow[i])
                    return false;
                ++count;
            }
        return count > 1;
    };
    for (std::size_t i = 0; i < lines.size(); ++i)
        if (found[i]) {
            const auto [stop, side] = *found[i];
            lines[i].labelled = stop;
            lines[i].isBehindLabelled
                = side == right || (side == below && !isSurelyBelow(stop, lines[i]));
        }
}

}
