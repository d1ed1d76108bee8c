#include "pellumo/app/words/reading_order.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace pellumo {
namespace {

bool isBefore(const FixedRect& text, const FixedRect& stop)
{
    return isBeside(text, stop) ? centerOf(text) < centerOf(stop)
                                : middleOf(text) > stop.top && text.left < stop.right;
}

// How many lines are read before each stop, by its number: up to its label, or to what stands on
// its left, or, where it has neither, to what is above it.
std::vector<std::size_t> findPlaces(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
{
    std::vector<const PageLine*> labels(stops.size());
    for (const PageLine& line : lines)
        if (line.labelled)
            labels[*line.labelled] = &line;
    std::vector<std::size_t> places(stops.size());
    for (const TabStop& stop : stops) {
        const PageLine* const label = labels[stop.number];
        std::size_t i = lines.size();
        if (label && label->isBehindLabelled)
            i = static_cast<std::size_t>(label - lines.data());
        else
            while (i > 0 && &lines[i - 1] != label
                && !(label ? !areApart(lines[i - 1].columns, label->columns)
                            && isBeside(lines[i - 1].place, stop.place)
                            && centerOf(lines[i - 1].place) < centerOf(stop.place)
                           : isBefore(lines[i - 1].place, stop.place)))
                --i;
        places[stop.number] = i;
    }
    return places;
}

// Whether a line is the next one of a text. The first may have a number before it.
bool goesOn(const PageLine& line, const PageLine& next, double longestNumber = 1)
{
    const double height = heightOf(next.place), indent = double(next.place.left) - line.place.left;
    return !areApart(line.columns, next.columns)
        && std::abs(heightOf(line.place) - height) < 0.2 * height
        && std::abs(double(line.place.bottom) - next.place.top) < height / 2 && indent > -height
        && indent < longestNumber * height;
}

// The line above with which a sentence has begun; others may stand between them.
std::optional<std::size_t> findFirstLine(const std::vector<PageLine>& lines, std::size_t line)
{
    for (std::size_t i = lines[line].beginsInSentence ? line : 0; i-- > 0;)
        if (goesOn(lines[i], lines[line]))
            return i;
    return std::nullopt;
}

// Of a label on the left of its stop that has several lines.
const PageLine* findOtherLine(const std::vector<PageLine>& lines, std::size_t line,
    const std::vector<TabStop>& stops, const std::vector<std::size_t>& indexes)
{
    constexpr double longestNumber = 3; // as parts of the line's height
    for (const std::size_t other : {line - 1, line + 1})
        if (other < lines.size() && lines[other].labelled && !lines[other].isBehindLabelled
            && (other < line ? goesOn(lines[other], lines[line], longestNumber)
                             : goesOn(lines[line], lines[other], longestNumber))
            && isBeside(lines[line].place, stops[indexes[*lines[other].labelled]].place))
            return &lines[other];
    // Its answers may stand beside its first line alone.
    const auto first = findFirstLine(lines, line);
    return first && lines[*first].labelled && !lines[*first].isBehindLabelled ? &lines[*first]
                                                                              : nullptr;
}

}

void arrangeStops(std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
{
    // Each has the number of the part of the page that it is in. Columns cut the parts.
    std::vector<std::size_t> parts;
    for (std::size_t i = 0; i < lines.size(); ++i)
        parts.push_back(i > 0 && lines[i].columns == lines[i - 1].columns ? parts.back() : i);
    const std::vector<std::size_t> places = findPlaces(stops, lines);
    std::vector<std::pair<std::size_t, TabStop>> order;
    for (const TabStop& stop : stops) {
        const std::size_t place = places[stop.number];
        const bool isFirst
            = place == 0 || (place < lines.size() && lines[place].labelled == stop.number);
        order.emplace_back(lines.empty() ? 0 : parts[isFirst ? place : place - 1], stop);
    }
    std::ranges::stable_sort(order, {}, [](const auto& one) { return one.first; });

    // Some programs have the boxes of a row before its fields, and those of Hebrew forms may stand
    // in the file from the left. Captions of one row may have their fields below and beside them.
    std::vector<std::optional<std::size_t>> rows(stops.size()); // of their captions
    for (const PageLine& line : lines)
        if (line.labelled && !line.isBehindLabelled)
            rows[*line.labelled] = line.row;
    const auto isInRow = [&](const auto& one, const auto& next) {
        return one.first == next.first
            && (missOf(one.second.place, next.second.place) == 0
                || (rows[one.second.number]
                    && rows[one.second.number] == rows[next.second.number]));
    };
    for (auto row = order.begin(); row != order.end();) {
        auto end = std::next(row);
        while (end != order.end() && isInRow(*std::prev(end), *end))
            ++end;
        std::ranges::stable_sort(
            row, end, {}, [](const auto& one) { return one.second.place.left; });
        row = end;
    }
    std::ranges::transform(order, stops.begin(), [](const auto& one) { return one.second; });
}

std::vector<TextPlace> placeTexts(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines)
{
    const std::vector<std::size_t> places = findPlaces(stops, lines);
    std::vector<std::size_t> indexes(stops.size()); // by their numbers
    std::vector<std::size_t> behind(lines.size() + 1, stops.size());
    for (std::size_t i = 0; i < stops.size(); ++i) {
        indexes[stops[i].number] = i;
        std::size_t& first = behind[places[stops[i].number]];
        first = std::min(first, i);
    }
    std::vector<std::size_t> next(lines.size()); // the stop that follows each line
    for (std::size_t i = lines.size(), following = stops.size(); i-- > 0;)
        following = next[i] = behind[i + 1] == stops.size() ? following : behind[i + 1];

    // Of questions beside each other, each goes to the box right below it. Those of a table, which
    // have no words of their own, are told by its rows.
    std::vector<bool> hasLabel(stops.size());
    for (const PageLine& line : lines)
        if (line.labelled)
            hasLabel[*line.labelled] = true;
    const auto findFirstAnswer = [&](const FixedRect& text, std::size_t next) {
        for (std::size_t i = next; i < stops.size() && stops[i].kind == TabStop::Kind::box
             && hasLabel[stops[i].number] && missOf(stops[i].place, stops[next].place) == 0;
             ++i)
            if (middleOf(text) > stops[i].place.top
                && text.bottom - stops[i].place.top < 3 * heightOf(text)
                && std::abs(double(text.left) - stops[i].place.left) < heightOf(text))
                return i;
        return next;
    };

    std::vector<TextPlace> found;
    // Of one below its stop, which is heard before that. A heading may follow as closely.
    const auto isEndOfLabel = [&](std::size_t line) {
        const FixedRect &text = lines[line].place, &before = lines[line - 1].place;
        return found[line - 1].isLabel
            && middleOf(before) < stops[found[line - 1].stop].place.bottom
            && std::abs(heightOf(text) - heightOf(before)) < 0.05 * heightOf(text);
    };
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const FixedRect& text = lines[i].place;
        const auto unit = std::ranges::find_if(stops, [&](const TabStop& stop) {
            const double gap = double(text.left) - stop.place.right;
            return isBeside(text, stop.place) && std::abs(gap) < 0.8 * heightOf(text);
        });
        if (lines[i].labelled)
            found.push_back({indexes[*lines[i].labelled], lines[i].isBehindLabelled, true});
        else if (const PageLine* const label = findOtherLine(lines, i, stops, indexes))
            found.push_back({indexes[*label->labelled], false, true});
        else if (unit != stops.end())
            found.push_back({static_cast<std::size_t>(unit - stops.begin()), true, true});
        else if (i > 0 && goesOn(lines[i - 1], lines[i])
            && (found[i - 1].isAfter || isEndOfLabel(i)))
            found.push_back(found[i - 1]);
        else if (const auto first = findFirstLine(lines, i); first && found[*first].isAfter)
            found.push_back(found[*first]);
        else
            found.push_back({findFirstAnswer(text, next[i])});
    }
    return found;
}

}
