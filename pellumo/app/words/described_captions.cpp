#include "pellumo/app/words/described_captions.h"

#include "pellumo/api/access_order.h"
#include "pellumo/app/words/field_labels.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace pellumo {
namespace {

using Desc = AccessibleObjectDesc;
using view::AccessibleItem;

// Turned round where people read from the right.
FixedRect placeOf(const AccessibleItem& item, bool isFromRight)
{
    static constexpr int most = std::numeric_limits<Fixed>::max() / fixedOne;
    const auto toFixed
        = [](std::int32_t pixels) { return fixedFromInt(std::clamp(pixels, -most, most)); };
    const DeviceRect& place = item.location;
    const Fixed left = toFixed(place.left), right = toFixed(place.right);
    return {isFromRight ? -right : left, -toFixed(place.top), isFromRight ? -left : right,
        -toFixed(place.bottom)};
}

struct Part {
    std::vector<AccessibleItem> items; // a text in pieces, or a field with its labels
    FixedRect place;
    Fixed left = 0; // with its labels
    std::optional<TabStop::Kind> kind; // none for texts
    bool hasLabel = false;
};

// What people read and don't fill in. The items of a list box have no parts.
bool isText(const AccessibleItem& item)
{
    if (item.role == Desc::list || item.role == Desc::listItem)
        return !item.children.empty() && std::ranges::all_of(item.children, isText);
    return item.role == Desc::staticText || item.role == Desc::heading || item.role == Desc::graphic
        || item.role == Desc::link;
}

// The caption that a form gives a field of its own comes right before it, and has its place.
std::vector<Part> joinPieces(std::span<AccessibleItem> items, bool isFromRight)
{
    std::vector<Part> parts;
    for (AccessibleItem& item : items) {
        const bool goesOn = !parts.empty() && !parts.back().kind && item.location != DeviceRect()
            && parts.back().items.back().location == item.location;
        if (!goesOn) {
            const FixedRect place = placeOf(item, isFromRight);
            parts.push_back({{}, place, place.left});
        }
        const bool isBox = item.role == Desc::checkButton || item.role == Desc::radioButton;
        if (!isText(item)) {
            parts.back().kind = isBox ? TabStop::Kind::box : TabStop::Kind::field;
            // Buttons say what they are for, and so do those of a group.
            parts.back().hasLabel
                = goesOn || item.role == Desc::group || item.role == Desc::pushButton;
        }
        parts.back().items.push_back(std::move(item));
    }
    return parts;
}

bool isOnOneLine(const FixedRect& one, const FixedRect& other)
{
    const double shared = double(std::min(one.top, other.top)) - std::max(one.bottom, other.bottom);
    return shared > std::min(heightOf(one), heightOf(other)) / 2;
}

// A line is told from its left, also where some of it begins a little higher. What an author has
// put behind something lower stays there.
void placeLines(std::vector<Part>& parts)
{
    for (auto part = parts.begin(); part != parts.end(); ++part) {
        auto first = part;
        while (first != parts.begin() && std::prev(first)->place.top >= part->place.top
            && isOnOneLine(part->place, std::prev(first)->place)
            && centerOf(part->place) < std::prev(first)->place.left)
            --first;
        std::rotate(first, part, std::next(part));
    }
}

// Whether any other field is where one looks from a text to this one.
bool isAnyBetween(const std::vector<TabStop>& stops, const FixedRect& text, const TabStop& field)
{
    const FixedRect all{std::min(text.left, field.place.left), std::max(text.top, field.place.top),
        std::max(text.right, field.place.right), std::min(text.bottom, field.place.bottom)};
    return std::ranges::any_of(stops, [&](const TabStop& stop) {
        const double middle = middleOf(stop.place);
        return stop.number != field.number && isAboveOrBelow(stop.place, all) && middle < all.top
            && middle > all.bottom;
    });
}

// Whether a text above a field is the head of its column: the row has its name on the left, and the
// next one follows right below.
bool isHeadOfColumn(const PageLine& text, const TabStop& field, const std::vector<PageLine>& lines,
    const std::vector<TabStop>& stops)
{
    const auto isBetween = [&](const FixedRect& place, const TabStop& next) {
        return isAboveOrBelow(place, field.place) && middleOf(place) < field.place.bottom
            && middleOf(place) > next.place.top;
    };
    return middleOf(text.place) > field.place.top
        && std::ranges::any_of(lines,
            [&](const PageLine& name) {
                return isBeside(name.place, field.place) && name.place.right <= field.place.left;
            })
        && std::ranges::any_of(stops, [&](const TabStop& next) {
               return next.place.left == field.place.left && next.place.right == field.place.right
                   && next.place.top <= field.place.bottom
                   && std::ranges::none_of(
                       lines, [&](const PageLine& line) { return isBetween(line.place, next); });
           });
}

void placeLabels(std::vector<Part>& parts)
{
    std::vector<PageLine> lines;
    std::vector<TabStop> stops;
    std::vector<std::size_t> partOfStop;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto& [items, place, left, kind, hasLabel] = parts[i];
        if (items.front().location == DeviceRect())
            continue;
        if (!kind) {
            lines.push_back({place, {i}});
        } else {
            stops.push_back({stops.size(), *kind, place, hasLabel});
            partOfStop.push_back(i);
        }
    }
    // The frame of a text may reach under the field behind it.
    for (PageLine& line : lines)
        for (const TabStop& stop : stops)
            if (isBeside(line.place, stop.place) && centerOf(line.place) < stop.place.left)
                line.place.right = std::min(line.place.right, stop.place.left);
    findLabels(lines, stops);
    for (const PageLine& line : lines)
        if (line.labelled && !isAnyBetween(stops, line.place, stops[*line.labelled])
            && !isHeadOfColumn(line, stops[*line.labelled], lines, stops)) {
            std::vector<AccessibleItem>& label = parts[line.texts.front()].items;
            Part& field = parts[partOfStop[*line.labelled]];
            field.items.insert(line.isBehindLabelled ? field.items.end() : field.items.begin(),
                std::move_iterator{label.begin()}, std::move_iterator{label.end()});
            field.left = std::min(field.left, line.place.left);
            field.hasLabel = true;
            label.clear();
        }
    std::erase_if(parts, [](const Part& part) { return part.items.empty(); });
}

// What stands on the left of fields comes before them, also where they begin a little higher.
void placeRows(std::vector<Part>& parts)
{
    for (auto text = parts.begin(); text != parts.end(); ++text) {
        if (text->place.top == text->place.bottom) // a table, which has its place in its rows
            continue;
        auto first = text;
        while (first != parts.begin() && std::prev(first)->kind
            && isBeside(text->place, std::prev(first)->place)
            && centerOf(text->place) < std::prev(first)->place.left)
            --first;
        std::rotate(first, text, std::next(text));
    }
}

// A question may stand on the left of its boxes at their middle, and still comes before the first.
// Those of the next question are farther away than they are from each other.
void placeCentredQuestions(std::vector<Part>& parts)
{
    for (auto first = parts.begin(); first != parts.end(); ++first) {
        const auto isBox = [&](const Part& part) {
            return part.kind == TabStop::Kind::box && part.hasLabel
                && part.place.left == first->place.left;
        };
        const auto isQuestion = [&](const Part& part) {
            return !part.kind && centerOf(part.place) < first->place.left;
        };
        if (!isBox(*first))
            continue;
        auto last = first;
        double step = 0;
        for (auto part = std::next(first); part != parts.end(); ++part) {
            if (isQuestion(*part))
                continue;
            const double below = middleOf(last->place) - middleOf(part->place);
            if (!isBox(*part) || below <= 0
                || (step > 0 && std::abs(below - step) > heightOf(part->place) / 8))
                break;
            step = below;
            last = part;
        }
        const auto question = std::find_if(first, last, isQuestion);
        const bool isFirstAsked = first != parts.begin() && isQuestion(*std::prev(first))
            && isBeside(std::prev(first)->place, first->place);
        const double middle = (middleOf(first->place) + middleOf(last->place)) / 2;
        if (!isFirstAsked && std::count_if(first, last, isQuestion) == 1
            && std::abs(middleOf(question->place) - middle) < heightOf(question->place) / 4)
            std::rotate(first, question, std::next(question));
        first = last;
    }
}

// Questions beside each other may have their boxes below them. Each is told with its own. What
// begins on the left of them all is the row of a table.
void placeAnswers(std::vector<Part>& parts)
{
    for (auto first = parts.begin(); first != parts.end();) {
        const double height = heightOf(first->place);
        const auto boxes = std::find_if(first, parts.end(),
            [&](const Part& part) { return part.kind || !isBeside(part.place, first->place); });
        FixedRect above = first->place;
        const auto end = std::find_if(boxes, parts.end(), [&](const Part& part) {
            const FixedRect last = std::exchange(above, part.place);
            // The last box may ask for more, in a field behind it.
            const bool isAnswer = part.kind == TabStop::Kind::box
                ? part.hasLabel
                : part.kind && !part.hasLabel && isOnOneLine(part.place, last);
            const bool isNext = isAnswer && part.left > first->place.left - height
                && std::abs(double(last.bottom) - part.place.top) < height + heightOf(part.place);
            return !isNext || middleOf(part.place) > first->place.bottom;
        });
        const bool areAnswered = std::all_of(first, boxes, [&](const Part& question) {
            return std::any_of(boxes, end, [&](const Part& box) {
                return std::abs(double(box.place.left) - question.place.left) < height;
            });
        });
        if (boxes - first > 1 && areAnswered) {
            std::vector<double> columns;
            for (auto question = first; question != boxes; ++question)
                columns.push_back(question->place.left - height);
            std::ranges::sort(columns);
            std::stable_sort(first, end, [&](const Part& one, const Part& other) {
                const auto columnOf = [&](const Part& part) {
                    return std::ranges::upper_bound(columns, double(part.place.left));
                };
                return columnOf(one) < columnOf(other);
            });
        }
        first = std::max(end, std::next(first));
    }
}

// Blocks beside each other, as of a sender and a recipient, have a heading each and below it fields
// with their labels, in line with each other.
void placeBlocks(std::vector<Part>& parts)
{
    for (auto first = parts.begin(); first != parts.end();) {
        const auto fields = std::find_if(first, parts.end(),
            [&](const Part& part) { return part.kind || !isBeside(part.place, first->place); });
        std::vector<Fixed> columns;
        for (auto heading = first; heading != fields; ++heading)
            columns.push_back(heading->place.left);
        std::ranges::sort(columns);
        const auto findColumn = [&](const Part& part) { // from 1
            return std::ranges::upper_bound(columns, part.place.left) - columns.begin();
        };
        std::vector<std::vector<Fixed>> begins(columns.size() + 1); // of the fields in each
        // Fields right behind labels of any length begin anywhere, but as those of the other
        // blocks.
        const auto hasTwin = [&](const Part& part, Fixed column) {
            return columns.size() > 1 && std::any_of(fields, parts.end(), [&](const Part& other) {
                const auto own = findColumn(other);
                const double shift = own > 0 ? double(columns[own - 1]) - column : 0;
                const auto isNear = [&](double one, double two) {
                    return std::abs(one - two) < heightOf(part.place) / 8;
                };
                return shift != 0 && other.kind == part.kind
                    && isNear(other.place.top, part.place.top)
                    && isNear(other.place.left, part.place.left + shift)
                    && isNear(other.place.right, part.place.right + shift);
            });
        };
        FixedRect last = first->place;
        const auto end = std::find_if(fields, parts.end(), [&](const Part& part) {
            const auto column = static_cast<std::size_t>(findColumn(part));
            const FixedRect &place = part.place, above = std::exchange(last, place);
            // An author may have given them another order than that of their places.
            const bool isNext = place.top <= above.top
                && double(above.bottom) - place.top < 0.7 * heightOf(place);
            if (!isNext || part.kind != TabStop::Kind::field || !part.hasLabel || column == 0
                || (column < columns.size() && place.right > columns[column])
                || (!begins[column].empty() && place.left != begins[column][0]
                    && !hasTwin(part, columns[column - 1])))
                return true;
            begins[column].push_back(place.left);
            return false;
        });
        const bool areBlocks = columns.size() > 1
            && std::all_of(begins.begin() + 1, begins.end(),
                [](const std::vector<Fixed>& column) { return column.size() > 1; });
        if (areBlocks)
            std::stable_sort(first, end, [&](const Part& one, const Part& other) {
                return findColumn(one) < findColumn(other);
            });
        first = areBlocks ? end : std::max(fields, std::next(first));
    }
}

void placeAmong(std::span<AccessibleItem> items, bool isFromRight)
{
    std::vector<Part> parts = joinPieces(items, isFromRight);
    placeLines(parts);
    placeLabels(parts);
    placeRows(parts);
    placeCentredQuestions(parts);
    placeAnswers(parts);
    placeBlocks(parts);
    auto next = items.begin();
    for (Part& part : parts)
        next = std::ranges::move(part.items, next).out;
}

void placeIn(AccessibleItem& item, bool isFromRight)
{
    for (AccessibleItem& child : item.children)
        placeIn(child, isFromRight);
    if (item.role != Desc::page && item.role != Desc::group)
        return;
    const auto isAlone = [](const AccessibleItem& child) {
        return (child.state & standsAloneState) != 0; // and stays where its form has it
    };
    const auto end = item.children.end();
    for (auto first = item.children.begin(); first != end;) {
        const auto next = std::find_if(first, end, isAlone);
        placeAmong({first, next}, isFromRight);
        first = std::find_if_not(next, end, isAlone);
    }
}

std::int32_t countFromRight(const AccessibleItem& item)
{
    std::int32_t count = item.role == Desc::staticText ? lettersFromRight(item.value) : 0;
    for (const AccessibleItem& child : item.children)
        count += countFromRight(child);
    return count;
}

}

void placeCaptions(AccessibleItem& document)
{
    placeIn(document, countFromRight(document) > 0);
}

}
