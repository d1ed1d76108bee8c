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
    {
        for (const TabStop& stop : stops)
            columns_.push_back(findColumns(stop));
        findNextStops();
    }

    std::vector<TextPlace> run() const
    {
        std::vector<TextPlace> places;
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const std::optional<TextPlace> labelled = findLabelled(lines_[i]);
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
            return !areApart(columns_[index], line.columns);
        });
    }

    // A stop is in the column of the nearest text that may be its label.
    std::vector<std::size_t> findColumns(const TabStop& stop) const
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
        return found ? found->columns : std::vector<std::size_t>{};
    }

    // Which stops people come to behind each line.
    void findNextStops()
    {
        const std::size_t end = std::ranges::max(stops_, {}, &TabStop::number).number + 1;
        std::vector<std::size_t> behind(lines_.size(), end);
        for (std::size_t stop = 0; stop < stops_.size(); ++stop)
            for (std::size_t i = lines_.size(); i-- > 0;)
                if (!areApart(columns_[stop], lines_[i].columns)
                    && isBefore(lines_[i].place, stops_[stop].place)) {
                    behind[i] = std::min(behind[i], stops_[stop].number);
                    break;
                }
        for (std::size_t i = lines_.size(), next = end; i-- > 0;)
            next = next_[i] = behind[i] == end ? next : behind[i];
    }

    static bool isBefore(const FixedRect& text, const FixedRect& stop)
    {
        return isBeside(text, stop) ? centerOf(text) < centerOf(stop)
                                    : middleOf(text) > stop.top && text.left < stop.right;
    }

    std::optional<TextPlace> findLabelled(const PageLine& line) const
    {
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        const TabStop* const before = findBeside(line, false); // which the text is before
        const TabStop* const after = findBeside(line, true);
        const double toBefore = before ? double{before->place.left} - text.right : 0;
        const double toAfter = after ? double{text.left} - after->place.right : 0;
        if (after && (!before || toAfter <= toBefore)) {
            const double nearEnough = after->kind == Kind::box ? 4 : 0.5; // where units stand
            if (toAfter < nearEnough * height)
                return TextPlace{after->number, true, true};
        }
        const bool isLabel = before && !isTextBetween(line, before->place);
        if (before && toBefore <= 2 * height)
            return TextPlace{before->number, false, isLabel};
        if (const TabStop* const above = findCaptioned(line))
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
                && missOf(text, stop.place) > 0
                && (std::abs(double{text.left} - stop.place.left) < height
                    || std::abs(centerOf(text) - centerOf(stop.place)) < height))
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
        const double height = heightOf(text);
        const TabStop* above = nullptr;
        double gap = height;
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
                       return gapBelow(stop.place, other.place) < height;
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
    std::vector<std::vector<std::size_t>> columns_; // of each stop
    std::vector<std::size_t> next_; // the number of the stop that follows each line
};

}

std::vector<TextPlace> placeTexts(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
{
    return stops.empty() ? std::vector<TextPlace>(lines.size()) : Placing{stops, lines}.run();
}

}
