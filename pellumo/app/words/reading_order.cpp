#include "pellumo/app/words/reading_order.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <ranges>

namespace pellumo {
namespace {

using Kind = TabStop::Kind;

double centerOf(const FixedRect& rect)
{
    return (double{rect.left} + rect.right) / 2;
}

// How far a text is above or below the line of a stop.
double missOf(const FixedRect& text, const FixedRect& stop)
{
    const double middle = middleOf(text);
    return std::max({stop.bottom - middle, middle - stop.top, 0.0});
}

bool isBeside(const FixedRect& text, const FixedRect& stop)
{
    return missOf(text, stop) <= 0.3 * heightOf(text);
}

class Placing {
public:
    Placing(const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
        : stops_{stops}
        , lines_{lines}
        , next_(lines.size())
        , stacks_(stops.size())
    {
        for (const TabStop& stop : stops)
            labels_.push_back(findLabel(stop));
        findNextStops();
        findStacks();
    }

    std::vector<TextPlace> run() const
    {
        std::vector<TextPlace> places;
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const std::optional<TextPlace> labelled = findLabelled(i);
            if (labelled)
                places.push_back(*labelled);
            else if (i > 0 && places[i - 1].isAfter && goesOn(lines_[i - 1], lines_[i]))
                places.push_back(places[i - 1]);
            else
                places.push_back({next_[i]});
        }
        return places;
    }

private:
    // Those that are in no other column than a line.
    auto stopsNear(const PageLine& line) const
    {
        return std::views::filter(stops_, [this, &line](const TabStop& stop) {
            const auto index = static_cast<std::size_t>(&stop - stops_.data());
            return !areApart(columnsOf(index), line.columns);
        });
    }

    // A stop is in the column of its label.
    const std::vector<std::size_t>& columnsOf(std::size_t stop) const
    {
        static const std::vector<std::size_t> none;
        return labels_[stop] ? labels_[stop]->columns : none;
    }

    // The nearest text that may be one.
    const PageLine* findLabel(const TabStop& stop) const
    {
        const PageLine* found = nullptr;
        double nearest = std::numeric_limits<double>::max();
        for (const PageLine& line : lines_) {
            const double toLeft = double{stop.place.left} - line.place.right;
            const double toRight = double{line.place.left} - stop.place.right;
            double distance = double{line.place.bottom} - stop.place.top;
            if (isBeside(line.place, stop.place))
                distance = stop.kind == Kind::box ? std::max(toLeft, toRight) : toLeft;
            else if (!isAboveOrBelow(line.place, stop.place))
                continue;
            if (distance > -heightOf(line.place) && distance < nearest) {
                nearest = distance;
                found = &line;
            }
        }
        return found;
    }

    // Which stops people come to behind each line. A box comes right before the label on its right,
    // which may be the first text of a column.
    void findNextStops()
    {
        const std::size_t end = std::ranges::max(stops_, {}, &TabStop::number).number + 1;
        std::vector<std::size_t> behind(lines_.size(), end);
        for (std::size_t stop = 0; stop < stops_.size(); ++stop) {
            const PageLine* const label = labels_[stop];
            const bool isBeforeLabel = label && stops_[stop].kind == Kind::box
                && label->place.left >= centerOf(stops_[stop].place);
            for (std::size_t i = lines_.size(); i-- > 0;)
                if (isBeforeLabel ? &lines_[i] < label
                                  : !areApart(columnsOf(stop), lines_[i].columns)
                            && isBefore(lines_[i].place, stops_[stop].place)) {
                    behind[i] = std::min(behind[i], stops_[stop].number);
                    break;
                }
        }
        // Tab may go through a row from its other end.
        for (std::size_t i = lines_.size(), next = end; i-- > 0;) {
            const bool isInRow = i + 1 < lines_.size() && lines_[i].row == lines_[i + 1].row;
            if (behind[i] != end)
                next = isInRow ? std::min(next, behind[i]) : behind[i];
            next_[i] = next;
        }
    }

    static bool isBefore(const FixedRect& text, const FixedRect& stop)
    {
        return isBeside(text, stop) ? centerOf(text) < centerOf(stop)
                                    : middleOf(text) > stop.top && text.left < stop.right;
    }

    // Fields above each other with texts between them, and those beside them.
    struct Stack {
        std::size_t number = 0; // the same for all of its fields
        int captionsAbove = 0, captionsBelow = 0; // if each text next to a field were one
        bool hasTextBetween = false;
    };
    struct Neighbours {
        const TabStop* above = nullptr;
        const TabStop* below = nullptr;
    };

    void findStacks()
    {
        const auto join = [&](const TabStop& one, const TabStop& other) {
            const std::size_t joined = stackOf(one).number, number = stackOf(other).number;
            if (joined != number)
                for (Stack& stack : stacks_)
                    if (stack.number == number)
                        stack.number = joined;
        };
        for (std::size_t i = 0; i < stacks_.size(); ++i)
            stacks_[i].number = i;
        for (const PageLine& line : lines_) {
            const Neighbours& found
                = neighbours_.emplace_back(findNeighbour(line, true), findNeighbour(line, false));
            if (found.above && found.below)
                join(*found.above, *found.below);
        }
        for (const TabStop& stop : stops_)
            for (const TabStop& other : stops_)
                if (stop.kind == Kind::field && other.kind == Kind::field
                    && missOf(stop.place, other.place) == 0)
                    join(stop, other);
        for (const auto& [above, below] : neighbours_) {
            if (above)
                ++stacks_[stackOf(*above).number].captionsBelow;
            if (below)
                ++stacks_[stackOf(*below).number].captionsAbove;
            if (above && below)
                stacks_[stackOf(*above).number].hasTextBetween = true;
        }
    }

    const Stack& stackOf(const TabStop& stop) const
    {
        return stacks_[static_cast<std::size_t>(&stop - stops_.data())];
    }

    // The field next to a text, above or below it, that begins where that begins, or has it in its
    // middle.
    const TabStop* findNeighbour(const PageLine& line, bool isAbove) const
    {
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        const auto gapTo = [&](const FixedRect& place) {
            return isAbove ? double{place.bottom} - text.top : double{text.bottom} - place.top;
        };
        const TabStop* found = nullptr;
        double nearest = 2 * height;
        for (const TabStop& stop : stopsNear(line))
            if (const double gap = gapTo(stop.place); stop.kind == Kind::field && gap > -height / 2
                && gap < nearest && isAligned(text, stop.place)) {
                nearest = gap;
                found = &stop;
            }
        const bool isOtherBetween = std::ranges::any_of(lines_, [&](const PageLine& other) {
            const double gap = gapTo(other.place);
            return gap > -height / 2 && gap < nearest && isAboveOrBelow(other.place, text);
        });
        return isOtherBetween ? nullptr : found;
    }

    static bool isAligned(const FixedRect& text, const FixedRect& field)
    {
        const double height = heightOf(text);
        return std::abs(double{text.left} - field.left) < height
            || std::abs(centerOf(text) - centerOf(field)) < height;
    }

    // More than 0 where the fields around a text have their captions above them, less where they
    // have them below, and 0 where nothing tells.
    int sideOfCaptions(const Neighbours& around) const
    {
        const TabStop* const stop = around.above ? around.above : around.below;
        if (!stop)
            return 0;
        const Stack& stack = stacks_[stackOf(*stop).number];
        return stack.hasTextBetween ? stack.captionsAbove - stack.captionsBelow : 0;
    }

    std::optional<TextPlace> findLabelled(std::size_t index) const
    {
        const PageLine& line = lines_[index];
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        const TabStop* const before = findBeside(line, false); // which the text is before
        const TabStop* const after = findBeside(line, true);
        const double toBefore = before ? double{before->place.left} - text.right : 0;
        const double toAfter = after ? double{text.left} - after->place.right : 0;
        if (after && (!before || toAfter <= toBefore)) {
            const bool isBox = after->kind == Kind::box;
            const double nearEnough = isBox ? 4 : 0.5; // where units stand
            // Between two fields, only what is clearly nearer to the first one is its unit.
            const bool isNearer = isBox || !before || 2 * toAfter <= toBefore;
            if (toAfter < nearEnough * height && isNearer)
                return TextPlace{after->number, true, true};
        }
        const bool isLabel = before && !isTextBetween(line, before->place);
        if (before && toBefore <= 2 * height)
            return TextPlace{before->number, false, isLabel};
        const Neighbours& around = neighbours_[index];
        const int side = sideOfCaptions(around);
        if (side < 0 && around.above)
            return TextPlace{around.above->number, true, true};
        if (side > 0 && around.below)
            return TextPlace{around.below->number, false, true};
        if (const TabStop* const above = side > 0 ? nullptr : findCaptioned(line))
            return TextPlace{above->number, true, true};
        if (const TabStop* const below = findBelow(line); below && !isHeadOfTable(line, *below))
            return TextPlace{below->number, false, true};
        if (isLabel)
            return TextPlace{before->number, false, true};
        if (after && toAfter < 2 * height)
            return TextPlace{after->number, true, true};
        return std::nullopt;
    }

    // The nearest stop on the line of a text, on its left or its right.
    const TabStop* findBeside(const PageLine& line, bool isOnLeft) const
    {
        const FixedRect& text = line.place;
        const TabStop* found = nullptr;
        double best = std::numeric_limits<double>::max();
        for (const TabStop& stop : stopsNear(line)) {
            const bool isInside = text.left >= stop.place.left && text.right <= stop.place.right;
            const bool isAfter = !isInside && centerOf(text) > centerOf(stop.place);
            if (!isBeside(text, stop.place) || isAfter != isOnLeft)
                continue;
            const double distance = std::max(isAfter ? double{text.left} - stop.place.right
                                                     : double{stop.place.left} - text.right,
                0.0);
            // Lines may be so close that the next one is in reach, too.
            if (const double all = distance + 100 * missOf(text, stop.place); all < best) {
                best = all;
                found = &stop;
            }
        }
        return found;
    }

    bool isTextBetween(const PageLine& text, const FixedRect& stop) const
    {
        return std::ranges::any_of(lines_, [&](const PageLine& other) {
            return missOf(other.place, stop) == 0 && other.place.left >= text.place.right
                && other.place.right <= stop.left;
        });
    }

    // The field right below a text that begins where that begins, or is in its middle.
    const TabStop* findBelow(const PageLine& line) const
    {
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        for (const TabStop& stop : stopsNear(line)) {
            const double gap = double{text.bottom} - stop.place.top;
            if (stop.kind == Kind::field && gap > -height / 2 && gap < height
                && missOf(text, stop.place) > 0 && isAligned(text, stop.place))
                return &stop;
        }
        return nullptr;
    }

    // Whether a text above a field heads a column of a table, whose rows say themselves what each
    // field is for.
    bool isHeadOfTable(const PageLine& line, const TabStop& below) const
    {
        const auto isInRow = [&](const PageLine& other) { return other.row == line.row; };
        return std::ranges::any_of(lines_ | std::views::filter(isInRow),
                   [&](const PageLine& other) { return !findBelow(other); })
            && std::ranges::any_of(lines_, [&](const PageLine& other) {
                   return missOf(other.place, below.place) == 0
                       && other.place.right <= below.place.left
                       && !areApart(other.columns, line.columns);
               });
    }

    // The field right above a text, where all fields of that row have such a text, and it isn't as
    // near to one below.
    const TabStop* findCaptioned(const PageLine& line) const
    {
        const FixedRect& text = line.place;
        const auto gapBelow = [&](const FixedRect& place, const FixedRect& caption) {
            return isAboveOrBelow(place, caption) && middleOf(caption) < place.bottom
                ? double{place.bottom} - caption.top
                : std::numeric_limits<double>::max();
        };
        const double height = heightOf(text), reach = 1.5 * height;
        const TabStop* above = nullptr;
        double gap = reach;
        for (const TabStop& stop : stopsNear(line))
            if (const double own = gapBelow(stop.place, text);
                stop.kind == Kind::field && own < gap) {
                gap = own;
                above = &stop;
            }
        if (!above)
            return nullptr;
        for (const TabStop& stop : stopsNear(line)) {
            if (isAboveOrBelow(stop.place, text) && middleOf(text) > stop.place.top
                && double{text.bottom} - stop.place.top <= gap + height / 4)
                return nullptr;
            if (missOf(above->place, stop.place) == 0
                && std::ranges::none_of(lines_, [&](const PageLine& other) {
                       return gapBelow(stop.place, other.place) < reach;
                   }))
                return nullptr;
        }
        return above;
    }

    // Whether a line is the next one of a text.
    static bool goesOn(const PageLine& line, const PageLine& next)
    {
        const double height = heightOf(next.place);
        return line.columns == next.columns
            && std::abs(double{line.place.bottom} - next.place.top) < height / 2
            && std::abs(double{line.place.left} - next.place.left) < height;
    }

    const std::vector<TabStop>& stops_;
    const std::vector<PageLine>& lines_;
    std::vector<const PageLine*> labels_; // of each stop; null for none
    std::vector<std::size_t> next_; // the number of the stop that follows each line
    std::vector<Neighbours> neighbours_; // of each line
    std::vector<Stack> stacks_; // of each stop; what it counts has the one with its number
};

}

std::vector<TextPlace> placeTexts(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
{
    return stops.empty() ? std::vector<TextPlace>(lines.size()) : Placing{stops, lines}.run();
}

}
