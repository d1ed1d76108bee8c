#include "pellumo/app/words/page_sight.h"

#include <algorithm>
#include <utility>

namespace pellumo {

using namespace os;

namespace {

// How many rows of fields begin with a caption on the right, less those that do on the left. Boxes
// stand before their words.
std::int32_t countRowsFromRight(
    const std::vector<view::ShownText>& texts, const std::vector<TabStop>& stops)
{
    std::int32_t count = 0;
    for (const StopRow& row : findRows(stops)) {
        const auto isBox = [&](std::size_t i) { return stops[i].kind == TabStop::Kind::box; };
        if (std::ranges::any_of(row, isBox) && !std::ranges::all_of(row, isBox))
            continue;
        const FixedRect& first = stops[row.front()].place;
        const FixedRect& last = stops[row.back()].place;
        bool isTextOnLeft = false, isTextOnRight = false;
        for (const view::ShownText& text : texts)
            if (hasLetters(text.text)) {
                isTextOnLeft |= isBeside(text.place, first) && text.place.right < centerOf(first);
                isTextOnRight |= isBeside(text.place, last) && text.place.left > centerOf(last);
            }
        if (isTextOnLeft != isTextOnRight)
            count += isTextOnRight != isBox(row.front()) ? 1 : -1;
    }
    return count;
}

// Whether a page is read from its right side. Some have their texts in Arabic and their labels on
// the left still.
bool isReadFromRight(const std::vector<view::ShownText>& texts, const std::vector<TabStop>& stops)
{
    std::int32_t fromRight = 0;
    double center = 0, centerOfStops = 0;
    for (const view::ShownText& shown : texts) {
        fromRight += lettersFromRight(shown.text);
        center += (double{0} + shown.place.left + shown.place.right)
            / static_cast<double>(texts.size());
    }
    if (fromRight <= 0 || stops.empty())
        return fromRight > 0;
    if (const std::int32_t count = countRowsFromRight(texts, stops); count != 0)
        return count > 0;
    for (const TabStop& stop : stops)
        centerOfStops
            += (double{0} + stop.place.left + stop.place.right) / static_cast<double>(stops.size());
    return center > centerOfStops;
}

// The number or bullet of a list's item may stand well apart from it. Each goes to the text on its
// right, and leaves an empty one right before that. A field between them is what it numbers.
std::vector<std::string> withItemNumbers(const std::vector<view::ShownText>& texts,
    std::vector<FixedRect>& places, const std::vector<TabStop>& stops)
{
    std::vector<std::string> all;
    for (const view::ShownText& text : texts)
        all.push_back(text.text);
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (!isItemNumber(all[i]))
            continue;
        const Fixed middle = places[i].bottom / 2 + places[i].top / 2;
        std::size_t item = i;
        for (std::size_t k = 0; k < all.size(); ++k)
            if (places[k].left >= places[i].right
                && places[k].left - places[i].right < 4 * heightOf(places[i])
                && middle > places[k].bottom && middle < places[k].top
                && (item == i || places[k].left < places[item].left))
                item = k;
        const bool isBeforeField = std::ranges::any_of(stops, [&](const TabStop& stop) {
            return middle > stop.place.bottom && middle < stop.place.top
                && stop.place.left >= places[i].right && stop.place.right <= places[item].left;
        });
        if (item == i || isBeforeField)
            continue;
        all[item].insert(0, std::exchange(all[i], {}) + " ");
        if (places[item].left - places[i].right < heightOf(places[i]) / 2) // as words of one text
            places[item].left = places[i].left;
        places[i] = places[item];
        places[i].right = places[i].left;
    }
    return all;
}

}

PageSight::PageSight(const std::vector<view::ShownText>& texts, const std::vector<TabStop>& stops,
    std::int32_t rotation)
    : rotation_{rotation}
    , isFromRight_{isReadFromRight(texts, stops)}
{
    // Some pages lie on their side as they are seen.
    Fixed width = 0, height = 0;
    for (const view::ShownText& text : texts) {
        width = std::max(width, text.place.right - text.place.left);
        height = std::max(height, text.place.top - text.place.bottom);
    }
    if (rotation_ % 180 != 0 && width > height)
        rotation_ = 0;
}

FixedRect PageSight::turn(const FixedRect& place) const
{
    const auto [left, top, right, bottom] = place;
    const FixedRect seen = rotation_ == 90 ? FixedRect{bottom, -left, top, -right}
        : rotation_ == 180                 ? FixedRect{-right, -bottom, -left, -top}
        : rotation_ == 270                 ? FixedRect{-top, right, -bottom, left}
                                           : place;
    return isFromRight_ ? FixedRect{-seen.right, seen.top, -seen.left, seen.bottom} : seen;
}

PageTexts PageSight::see(
    const std::vector<view::ShownText>& texts, std::vector<TabStop>& stops) const
{
    for (TabStop& stop : stops)
        stop.place = turn(stop.place);
    PageTexts seen;
    for (const view::ShownText& text : texts) {
        seen.places.push_back(turn(text.place));
        seen.drawn.push_back(text.drawn);
    }
    seen.words = withItemNumbers(texts, seen.places, stops);
    return seen;
}

}
