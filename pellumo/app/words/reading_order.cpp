#include "pellumo/app/words/reading_order.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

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

class Placing {
public:
    Placing(const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
        : stops_{stops}
        , end_{std::ranges::max(stops, {}, &TabStop::number).number + 1}
        , places_(lines.size(), TextPlace{end_})
        , isPlaced_(lines.size())
        , isPart_(lines.size())
        , tableRows_(lines.size())
    {
        for (const PageLine& line : lines)
            texts_.push_back(line.place);
        findTables(lines);
    }

    std::vector<TextPlace> run()
    {
        for (std::size_t i = 0; i < texts_.size(); ++i)
            placeOf(i);
        keepTogether();
        return std::move(places_);
    }

private:
    TextPlace placeOf(std::size_t i)
    {
        if (!std::exchange(isPlaced_[i], true))
            places_[i] = findPlace(texts_[i], tableRows_[i]);
        return places_[i];
    }

    // The rows of a table without fields are told in one piece, whatever is below their parts. A
    // single row may have the headings of columns with fields.
    void findTables(const std::vector<PageLine>& lines)
    {
        struct Row {
            std::size_t first = 0, end = 0;
            FixedRect place;
            bool isFree = false;
        };
        std::vector<Row> rows;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const FixedRect& place = lines[i].place;
            if (i == 0 || lines[i].row != lines[i - 1].row)
                rows.push_back({i, i, place, true});
            else
                isPart_[i - 1] = isPart_[i] = true;
            Row& row = rows.back();
            row.end = i + 1;
            row.place = {std::min(row.place.left, place.left), std::max(row.place.top, place.top),
                std::max(row.place.right, place.right), std::min(row.place.bottom, place.bottom)};
            row.isFree
                &= !findBeside(place, false) && !findBeside(place, true) && !findBelow(place);
        }
        const auto isSpread = [&](std::size_t row) {
            return row < rows.size() && rows[row].isFree && rows[row].end - rows[row].first > 1;
        };
        const auto isWithNext = [&](std::size_t row) {
            return isSpread(row) && isSpread(row + 1)
                && std::ranges::none_of(stops_, [&](const TabStop& between) {
                       return middleOf(between.place) < middleOf(rows[row].place)
                           && middleOf(between.place) > middleOf(rows[row + 1].place);
                   });
        };
        for (std::size_t i = 0; i < rows.size(); ++i)
            if (isWithNext(i - 1) || isWithNext(i))
                std::fill(tableRows_.begin() + static_cast<std::ptrdiff_t>(rows[i].first),
                    tableRows_.begin() + static_cast<std::ptrdiff_t>(rows[i].end), rows[i].place);
    }

    TextPlace findPlace(const FixedRect& text, const std::optional<FixedRect>& tableRow)
    {
        const double height = heightOf(text);
        const TabStop* const before = findBeside(text, false); // which the text is before
        const TabStop* const after = findBeside(text, true);
        const double toBefore = before ? double{before->place.left} - text.right : 0;
        const double toAfter = after ? double{text.left} - after->place.right : 0;
        if (after && (!before || toAfter <= toBefore)) {
            const double nearEnough = after->kind == Kind::box ? 4 : 0.5; // where units stand
            if (toAfter < nearEnough * height)
                return {after->number, true, true};
        }
        const bool isLabel = before && !isTextBetween(text, before->place);
        if (before && toBefore <= 2 * height)
            return {before->number, false, isLabel};
        if (const TabStop* const above = tableRow ? nullptr : findCaptioned(text))
            return {above->number, true, true};
        if (const TabStop* const below = findBelow(text))
            return {below->number, false, true};
        if (before)
            return {before->number, false, isLabel};
        if (after && toAfter < 2 * height)
            return {after->number, true, true};
        // What has nothing beside it goes with what is below.
        const FixedRect& whole = tableRow ? *tableRow : text;
        if (const std::optional<TextPlace> next = findNext(whole, whole.left, whole.right))
            return *next;
        if (const std::optional<TextPlace> last = findLast(text))
            return *last;
        if (after)
            return {after->number, true, false};
        constexpr Fixed farthest = std::numeric_limits<Fixed>::max();
        for (const Fixed left : {text.left, -farthest})
            if (const std::optional<TextPlace> next = findNext(text, left, farthest))
                return *next;
        return {end_};
    }

    // The nearest stop on the line of a text, on its left or its right.
    const TabStop* findBeside(const FixedRect& text, bool isOnLeft) const
    {
        const TabStop* found = nullptr;
        double best = std::numeric_limits<double>::max();
        for (const TabStop& stop : stops_) {
            const double miss = missOf(text, stop.place);
            const bool isInside = text.left >= stop.place.left && text.right <= stop.place.right;
            const bool isAfter = !isInside && centerOf(text) > centerOf(stop.place);
            if (miss > 0.3 * heightOf(text) || isAfter != isOnLeft)
                continue;
            const double distance = std::max(isAfter ? double{text.left} - stop.place.right
                                                     : double{stop.place.left} - text.right,
                0.0);
            // Lines may be so close that the next one is in reach, too.
            if (const double all = distance + 100 * miss; all < best) {
                best = all;
                found = &stop;
            }
        }
        return found;
    }

    bool isTextBetween(const FixedRect& text, const FixedRect& stop) const
    {
        return std::ranges::any_of(texts_, [&](const FixedRect& other) {
            return missOf(other, stop) == 0 && other.left >= text.right && other.right <= stop.left;
        });
    }

    // The field right below a text that begins where that begins, or is in its middle.
    const TabStop* findBelow(const FixedRect& text) const
    {
        const double height = heightOf(text);
        for (const TabStop& stop : stops_) {
            const double gap = double{text.bottom} - stop.place.top;
            if (stop.kind == Kind::field && gap > -height / 2 && gap < height
                && missOf(text, stop.place) > 0
                && (std::abs(double{text.left} - stop.place.left) < height
                    || std::abs(centerOf(text) - centerOf(stop.place)) < height))
                return &stop;
        }
        return nullptr;
    }

    // The field right above a text, where all fields of that row have such a text, and it isn't as
    // near to one below.
    const TabStop* findCaptioned(const FixedRect& text) const
    {
        const auto gapBelow = [&](const FixedRect& place, const FixedRect& caption) {
            return isAboveOrBelow(place, caption) && middleOf(caption) < place.bottom
                ? double{place.bottom} - caption.top
                : std::numeric_limits<double>::max();
        };
        const double height = heightOf(text);
        const TabStop* above = nullptr;
        double gap = height;
        for (const TabStop& stop : stops_)
            if (const double own = gapBelow(stop.place, text);
                stop.kind == Kind::field && own < gap) {
                gap = own;
                above = &stop;
            }
        if (!above)
            return nullptr;
        for (const TabStop& stop : stops_) {
            if (isAboveOrBelow(stop.place, text) && middleOf(text) > stop.place.top
                && double{text.bottom} - stop.place.top <= gap + height / 4)
                return nullptr;
            if (missOf(above->place, stop.place) == 0
                && std::ranges::none_of(texts_,
                    [&](const FixedRect& other) { return gapBelow(stop.place, other) < height; }))
                return nullptr;
        }
        return above;
    }

    // Where that is heard which comes below a text, between these sides.
    std::optional<TextPlace> findNext(const FixedRect& text, Fixed left, Fixed right)
    {
        const FixedRect* next = nullptr;
        const TabStop* stop = nullptr;
        const auto isNext = [&](const FixedRect& place) {
            if (middleOf(place) >= text.bottom || place.left >= right || place.right <= left)
                return false;
            const bool isSameLine
                = next && std::abs(double{place.top} - next->top) < heightOf(text) / 2;
            if (next && (isSameLine ? place.left >= next->left : place.top <= next->top))
                return false;
            next = &place;
            return true;
        };
        for (const TabStop& one : stops_)
            if (isNext(one.place))
                stop = &one;
        std::size_t lower = texts_.size();
        for (std::size_t i = 0; i < texts_.size(); ++i)
            if (isNext(texts_[i]))
                lower = i;
        if (!next)
            return std::nullopt;
        TextPlace place = lower == texts_.size() ? TextPlace{stop->number} : placeOf(lower);
        place.isLabel = false;
        // A heading comes before all that is below it.
        for (const TabStop& one : stops_)
            if (one.number < place.stop && one.place.right > text.left
                && middleOf(one.place) < text.bottom && one.place.bottom >= next->top)
                place = {one.number};
        // Before the box that the lower text is behind, but behind a field above both.
        place.isAfter = place.isAfter && std::ranges::any_of(stops_, [&](const TabStop& one) {
            return one.number == place.stop && one.place.bottom > middleOf(text);
        });
        return place;
    }

    // Where the text on the left of another one is heard.
    std::optional<TextPlace> findLast(const FixedRect& text)
    {
        std::size_t last = texts_.size();
        for (std::size_t i = 0; i < texts_.size(); ++i)
            if (missOf(text, texts_[i]) == 0 && texts_[i].right <= text.left
                && (last == texts_.size() || texts_[i].right > texts_[last].right))
                last = i;
        if (last == texts_.size())
            return std::nullopt;
        TextPlace place = placeOf(last);
        place.isLabel = false;
        return place;
    }

    // The lines of a text, also beside fields that have labels of their own.
    void keepTogether()
    {
        for (std::size_t i = 1; i < texts_.size(); ++i) {
            const TabStop* const beside = findBeside(texts_[i], false);
            if (places_[i].isLabel || places_[i].isAfter || isPart_[i])
                continue;
            const auto isRightAbove = [&](std::size_t k) {
                return std::abs(double{texts_[k].bottom} - texts_[i].top) < heightOf(texts_[i]) / 2;
            };
            std::size_t last = i - 1;
            if (!places_[last].isAfter || places_[last].isLabel || isPart_[last]
                || !isRightAbove(last))
                for (last = 0; last < i; ++last)
                    if (isRightAbove(last) && !isPart_[last]
                        && std::abs(double{texts_[last].left} - texts_[i].left)
                            < heightOf(texts_[i]))
                        break;
            if (last < i && (places_[last].isAfter ? !beside : !places_[last].isLabel))
                places_[i] = places_[last];
        }
    }

    const std::vector<TabStop>& stops_;
    std::vector<FixedRect> texts_;
    std::size_t end_;
    std::vector<TextPlace> places_; // of each text
    std::vector<char> isPlaced_; // or about to be
    std::vector<char> isPart_; // of a row that has others
    std::vector<std::optional<FixedRect>> tableRows_; // that the texts are in
};

}

std::vector<TextPlace> placeTexts(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
{
    return stops.empty() ? std::vector<TextPlace>(lines.size()) : Placing{stops, lines}.run();
}

}
