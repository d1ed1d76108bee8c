/*
 * Finds fields that begin a line while their caption ends the line above, and moves them behind
 * that caption. Texts are joined to lines first; then a field with nothing to its left and no
 * caption below it is tried against the lines until one passes. The tests read an unchanged copy
 * of the stops, while the new places go into the caller's list under the same index.
 */
#include "system/reading/line_breaks.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cstddef>
#include <vector>

namespace os {
namespace {

class LineBreaks {
public:
    LineBreaks(const PageTexts& texts, const std::vector<TabStop>& stops)
        : stops_{stops}
        , lines_{joinNotedTexts(texts, stops)}
    {
    }

    // Null for a field that begins no line, or has its caption elsewhere.
    const PageLine* findCaption(const TabStop& field) const
    {
        const auto isBefore = [&](const FixedRect& place) {
            return place.left < field.place.left && isBeside(place, field.place);
        };
        if (field.kind != TabStop::Kind::field
            || std::ranges::any_of(lines_, isBefore, &PageLine::place)
            || std::ranges::any_of(stops_, isBefore, &TabStop::place) || hasCaptionBelow(field))
            return nullptr;
        const auto caption = std::ranges::find_if(
            lines_, [&](const PageLine& line) { return isBreak(line, field); });
        return caption == lines_.end() ? nullptr : &*caption;
    }

private:
    // Which no other field stands beside
    bool hasCaptionBelow(const TabStop& field) const
    {
        // A line close under the field that begins where it does is taken for its caption, unless
        // a stop stands beside that line, to which it may belong as well.
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            const double height = heightOf(line.place);
            return isNear(line.place.top, field.place.bottom, height / 2)
                && isNear(line.place.left, field.place.left, height)
                && std::ranges::none_of(
                    stops_, [&](const TabStop& stop) { return isBeside(line.place, stop.place); });
        });
    }

    struct Item {
        FixedRect place;
        const TabStop* stop = nullptr; // or else a text
    };

    std::vector<Item> findItemsBeside(const FixedRect& text) const
    {
        std::vector<Item> items;
        for (const PageLine& line : lines_)
            if (isNear(line.place.bottom, text.bottom, heightOf(text) / 4))
                items.push_back({line.place});
        for (const TabStop& stop : stops_)
            if (isBeside(text, stop.place))
                items.push_back({stop.place, &stop});
        std::ranges::sort(items, {}, [](const Item& item) { return item.place.left; });
        return items;
    }

    // Whether a caption ends the line above, which begins where the field does, with another field
    // or its caption.
    bool isBreak(const PageLine& caption, const TabStop& field) const
    {
        const FixedRect& text = caption.place;
        const double height = heightOf(text), gap = double(text.bottom) - field.place.top;
        // With a caption 10 high, the top of the field may be up to 5 above the caption's bottom
        // edge or 20 below it, and the caption must begin at least 20 to the right of the field.
        if (gap < -height / 2 || gap > 2 * height || text.left < field.place.left + 2 * height)
            return false;
        // Holds the caption itself at least, so the first and last items can be read before the
        // size is checked.
        const std::vector<Item> items = findItemsBeside(text);
        const Item &first = items.front(), &last = items.back();
        if (items.size() < 2 || last.stop || last.place.left != text.left
            || !isNear(first.place.left, field.place.left, height)
            || !(first.stop || items[1].stop))
            return false;
        // As a note on the field before it, or in a list with the fields in front
        if (caption.last == '.'
            || (caption.last != ':'
                && (caption.beginsInSentence || (first.stop && items.size() == 2))))
            return false;
        // A field has to come right before the caption. Without a colon, a text less than half its
        // height behind that field is a unit, as "euros".
        const Item& before = items[items.size() - 2];
        if (!before.stop || before.stop->kind != TabStop::Kind::field
            || (caption.last != ':' && text.left - before.place.right < height / 2)) // a unit
            return false;
        const auto isBetween = [&](const FixedRect& place) {
            return middleOf(place) < text.bottom && middleOf(place) > field.place.top;
        };
        // Another stop close under the caption has a better claim to it than the field at the
        // beginning of the line.
        const auto isBelow = [&](const TabStop& stop) { // with this as its caption
            return &stop != &field && middleOf(stop.place) < text.bottom
                && isNear(text.left, stop.place.left, height)
                && double(text.bottom) - stop.place.top < 2 * height;
        };
        return std::ranges::none_of(lines_, isBetween, &PageLine::place)
            && std::ranges::none_of(stops_, isBetween, &TabStop::place)
            && std::ranges::none_of(stops_, isBelow);
    }

    const std::vector<TabStop>& stops_;
    const std::vector<PageLine> lines_;
};

}

void joinLineBreaks(const PageTexts& texts, std::vector<TabStop>& stops)
{
    // The tests must see the fields where they were: one that is already behind its caption would
    // be the last item of that line and hide the caption.
    const std::vector<TabStop> all = stops;
    const LineBreaks breaks{texts, all};
    for (std::size_t i = 0; i < all.size(); ++i)
        if (const PageLine* const caption = breaks.findCaption(all[i])) {
            const FixedRect& text = caption->place;
            const auto height = static_cast<Fixed>(heightOf(text));
            // With a height of 12 and a caption that ends at 200, the field goes from 203 to 236.
            stops[i].place
                = {text.right + height / 4, text.top, text.right + 3 * height, text.bottom};
        }
}

}
