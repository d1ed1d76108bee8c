/*
 * Gives the boxes of a row the texts that stand in their columns, above the row or below it. The
 * stops are split into rows, and those with fewer than two boxes, or with words beside all their
 * boxes, are left out. The search then goes from row to row and carries along the last row and its
 * heads, so that a row without heads of its own can take over those before it while the columns
 * fit. Distances are measured by the height of boxes and texts and by the space between columns.
 * Places count upwards, so a top is greater than its bottom.
 */
#include "system/reading/box_heads.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <optional>
#include <string>
#include <utility>

namespace os {
namespace {

// As "++" and "-", and unlike a line or dots
bool saysSomething(const std::string& text)
{
    return text.find_first_not_of(" ._|") != std::string::npos;
}

class Heads {
public:
    Heads(const PageTexts& texts, const std::vector<TabStop>& stops,
        const std::vector<BoxWords>& beside)
        : texts_{texts}
        , stops_{stops}
        , hasWords_(stops.size())
    {
        for (const BoxWords& box : beside)
            hasWords_[box.stop] = true;
    }

    std::vector<BoxHead> find() const
    {
        // An entry of fields belongs to the row of the same number, so both lists grow together or
        // not at all.
        std::vector<StopRow> rows, fields; // beside the boxes of each row
        for (StopRow& row : findRows(stops_)) {
            // What is returned are the other stops, so its begin is also where the boxes end.
            // Being stable, it keeps the order that distanceOfColumns needs.
            const auto others = std::ranges::stable_partition(
                row, [&](std::size_t i) { return stops_[i].kind == TabStop::Kind::box; });
            StopRow boxes{row.begin(), others.begin()};
            if (boxes.size() < 2
                || std::ranges::all_of(boxes, [&](std::size_t i) { return hasWords_[i]; }))
                continue;
            rows.push_back(std::move(boxes));
            fields.emplace_back(others.begin(), others.end());
        }
        std::vector<BoxHead> found;
        std::vector<std::vector<std::size_t>> heads;
        // Points into rows, which must not grow from here on.
        const StopRow* last = nullptr;
        for (std::size_t r = 0; r < rows.size(); ++r) {
            const StopRow& row = rows[r];
            std::vector<std::vector<std::size_t>> own = findHeads(row, fields[r], true);
            // A row that goes on with a table looks only above itself. Texts found below would
            // replace the heads carried along.
            if (own.empty() && !(last && isNextOfTable(*last, row)))
                own = findHeads(row, fields[r], false);
            // Own heads win over those carried along. Once keepColumns finds no match, the heads
            // stay empty until a row has its own again.
            if (!own.empty() || !last)
                heads = std::move(own);
            else if (!heads.empty())
                heads = keepColumns(heads, *last, row);
            for (std::size_t i = 0; i < row.size() && !heads.empty(); ++i)
                found.push_back({row[i], heads[i]});
            last = &row;
        }
        return found;
    }

private:
    const FixedRect& placeOf(std::size_t stop) const { return stops_[stop].place; }

    // The heads that the next row has, too, which may be shorter; none where it has other columns.
    std::vector<std::vector<std::size_t>> keepColumns(
        const std::vector<std::vector<std::size_t>>& heads, const StopRow& row,
        const StopRow& next) const
    {
        // Below boxes centered at 100, 130 and 160, a row with 100 and 160 gets the first and
        // third heads. One more at 145 fits no column, and then the whole row gets none.
        std::vector<std::vector<std::size_t>> kept;
        for (const std::size_t i : next) {
            const auto above
                = std::ranges::find_if(row, [&](std::size_t k) { return areInOneColumn(k, i); });
            if (above == row.end())
                return {};
            kept.push_back(heads[static_cast<std::size_t>(above - row.begin())]);
        }
        return kept;
    }

    bool areInOneColumn(std::size_t one, std::size_t other) const
    {
        return std::abs(centerOf(placeOf(one)) - centerOf(placeOf(other)))
            < heightOf(placeOf(one)) / 4;
    }

    bool isNextOfTable(const StopRow& row, const StopRow& next) const
    {
        // If the first box is 10 high, the next row has to begin less than 40 below it, with as
        // many boxes in the same columns.
        const FixedRect& box = placeOf(row.front());
        return std::ranges::equal(row, next, std::bind_front(&Heads::areInOneColumn, this))
            && double(box.bottom) - placeOf(next.front()).top < 4 * heightOf(box);
    }

    double distanceOfColumns(const StopRow& row) const
    {
        double distance = std::numeric_limits<double>::max();
        for (std::size_t i = 1; i < row.size(); ++i)
            distance
                = std::min(distance, centerOf(placeOf(row[i])) - centerOf(placeOf(row[i - 1])));
        return distance;
    }

    // Which box a text stands above or below; none on the left of them all.
    std::optional<std::size_t> findColumn(
        const FixedRect& text, const StopRow& row, double distance) const
    {
        // With columns 30 apart, a head may be 36 wide, and its center has to be less than 10 from
        // that of the box. A third of the least distance is too little for two boxes to claim the
        // same text.
        if (double(text.right) - text.left > 1.2 * distance)
            return {};
        for (std::size_t i = 0; i < row.size(); ++i)
            if (std::abs(centerOf(text) - centerOf(placeOf(row[i]))) < distance / 3
                && isAboveOrBelow(text, placeOf(row[i])))
                return i;
        return {};
    }

    // The texts of each column in the nearest line above or below, and in those that go on from
    // there.
    std::vector<std::vector<std::size_t>> findHeads(
        const StopRow& row, const StopRow& fields, bool above) const
    {
        const auto isOfField = [&](const FixedRect& text) {
            return std::ranges::any_of(
                fields, [&](std::size_t i) { return isAboveOrBelow(text, placeOf(i)); });
        };
        const double distance = distanceOfColumns(row);
        std::vector<std::vector<std::size_t>> heads(row.size());
        const FixedRect& box = placeOf(row.front());
        double edge = above ? box.top : box.bottom;
        std::vector<bool> isTaken(texts_.words.size());
        double widest = 2; // from there to the next line, to its height
        // Refers to edge, and so measures from the last line once that has moved.
        const auto gapTo
            = [&](const FixedRect& text) { return above ? text.bottom - edge : edge - text.top; };
        while (true) {
            std::optional<std::size_t> nearest;
            for (std::size_t i = 0; i < texts_.words.size(); ++i) {
                const FixedRect& text = texts_.places[i];
                // A text may reach a little over the edge: one that is 9 high counts with a gap
                // above -3 and, in the first round, below 18.
                if (!isTaken[i] && saysSomething(texts_.words[i])
                    && gapTo(text) > -heightOf(text) / 3 && gapTo(text) < widest * heightOf(text)
                    && findColumn(text, row, distance)
                    && (!nearest || gapTo(text) < gapTo(texts_.places[*nearest])))
                    nearest = i;
            }
            if (!nearest)
                break;
            const FixedRect line = texts_.places[*nearest];
            std::vector<std::vector<std::size_t>> ofLine(row.size());
            bool isOfHeads = true; // and no sentence
            for (std::size_t i = 0; i < texts_.words.size(); ++i) {
                const FixedRect& text = texts_.places[i];
                // Texts well to the left of the boxes name the row, and those of a field belong to
                // that. Neither may turn the line into a sentence.
                if (isTaken[i] || !saysSomething(texts_.words[i]) || !isBeside(text, line)
                    || text.right < placeOf(row.front()).left - heightOf(text) || isOfField(text))
                    continue;
                if (const std::optional<std::size_t> column = findColumn(text, row, distance))
                    ofLine[*column].push_back(i);
                else
                    isOfHeads = false;
            }
            // Nothing of such a line is taken, but the lines before it stay.
            if (!isOfHeads)
                break;
            for (std::size_t i = 0; i < row.size(); ++i) {
                std::ranges::sort(
                    ofLine[i], {}, [&](std::size_t text) { return texts_.places[text].left; });
                // The search above goes upwards, so each further line is put in front to keep the
                // order from the top.
                heads[i].insert(
                    above ? heads[i].begin() : heads[i].end(), ofLine[i].begin(), ofLine[i].end());
                for (const std::size_t text : ofLine[i])
                    isTaken[text] = true;
            }
            // This also shuts out texts of the line that were not taken, as their gap is now
            // negative, and so the loop comes to an end.
            edge = above ? line.top : line.bottom;
            widest = 0.5;
        }
        // The result is either empty or has texts for every box, which find() needs when it goes
        // through both by the same number.
        if (std::ranges::any_of(heads, &std::vector<std::size_t>::empty))
            heads.clear();
        return heads;
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    std::vector<bool> hasWords_; // beside it, each stop
};

}

std::vector<BoxHead> findHeadsOfBoxes(
    const PageTexts& texts, const std::vector<TabStop>& stops, const std::vector<BoxWords>& beside)
{
    return Heads{texts, stops, beside}.find();
}

}
