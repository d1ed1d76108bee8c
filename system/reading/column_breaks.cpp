/*
 * Moves a field at the top of one column beside the caption that was left at the end of the column
 * before. run() asks isFirstOfColumn() about each stop, then looks among the lines lower down on
 * its left for one that isLastOfColumn() accepts. Stops are changed in the caller's vector, so
 * later turns of the loop see those already moved, while the lines are joined once, from the stops
 * as they were at first. Places grow upwards: a top is greater than its bottom.
 */
#include "system/reading/column_breaks.h"

#include "system/reading/reading_order.h"

#include <algorithm>

namespace os {
namespace {

class ColumnBreaks {
public:
    ColumnBreaks(const PageTexts& texts, std::vector<TabStop>& stops)
        : stops_{stops}
        , lines_{joinNotedTexts(texts, stops)}
    {
    }

    void run()
    {
        for (TabStop& stop : stops_) {
            if (!isFirstOfColumn(stop))
                continue;
            const PageLine* caption = nullptr;
            // Of several captions, the one that begins furthest right wins, as it is in the
            // nearest column before the field.
            for (const PageLine& line : lines_)
                if (line.place.right < stop.place.left && middleOf(line.place) < stop.place.bottom
                    && (!caption || line.place.left > caption->place.left) && isLastOfColumn(line))
                    caption = &line;
            if (!caption)
                continue;
            const FixedRect& text = caption->place;
            const auto height = static_cast<Fixed>(heightOf(text));
            // Beside a caption that ends at 200 and is 12 high, the field goes from 203 to 236.
            // Its own width is given up, as it was measured in the other column.
            stop.place = {text.right + height / 4, text.top, text.right + 3 * height, text.bottom};
        }
    }

private:
    // With a height of 10, the left edges may differ by about 5, and the gap between both by about
    // 12.
    static bool isRightAbove(const FixedRect& upper, const FixedRect& lower, double height)
    {
        return isNear(upper.left, lower.left, height / 2)
            && isNear(upper.bottom, lower.top, 1.2 * height);
    }

    bool hasCaptionAbove(const TabStop& field) const
    {
        return std::ranges::any_of(lines_, [&](const PageLine& line) {
            return isRightAbove(line.place, field.place, heightOf(line.place));
        });
    }

    // Without a caption, above those that have theirs above them.
    bool isFirstOfColumn(const TabStop& field) const
    {
        if (field.kind != TabStop::Kind::field || hasCaptionAbove(field))
            return false;
        // A line up to 10 heights away on the left may be the caption of this field. If it has a
        // stop right below it, it counts just within 1.5 heights.
        const auto isBefore = [&](const PageLine& line) {
            const double height = heightOf(line.place);
            const auto isBelow
                = [&](const TabStop& stop) { return isRightAbove(line.place, stop.place, height); };
            // Another column has its own fields.
            const double most = std::ranges::any_of(stops_, isBelow) ? 1.5 : 10;
            return isBeside(line.place, field.place) && line.place.left < field.place.left
                && isNear(line.place.right, field.place.left, most * height);
        };
        const auto isNext = [&](const PageLine& line) {
            return isRightAbove(field.place, line.place, heightOf(line.place));
        };
        const auto isInRow = [&](const TabStop& other) {
            return &other != &field && missOf(other.place, field.place) == 0;
        };
        const auto isInColumn = [&](const TabStop& other) {
            return other.kind == field.kind
                && isNear(other.place.left, field.place.left, heightOf(field.place) / 4)
                && other.place.top < field.place.bottom && hasCaptionAbove(other);
        };
        // The last condition shows that captions in this column stand above their fields, so that
        // the text below this field is taken for the caption of another one.
        return std::ranges::none_of(lines_, isBefore) && std::ranges::any_of(lines_, isNext)
            && std::ranges::none_of(stops_, isInRow) && std::ranges::any_of(stops_, isInColumn);
    }

    // Without a field, right below one that has its caption above it.
    bool isLastOfColumn(const PageLine& line) const
    {
        const FixedRect& text = line.place;
        const double height = heightOf(text);
        bool isBelowField = false;
        // One stop that the line may already belong to rules it out, so all of them must be looked
        // at before isBelowField counts.
        for (const TabStop& stop : stops_) {
            // Boxes may belong to what follows the columns.
            if ((isRightAbove(text, stop.place, height)
                    && (stop.kind == TabStop::Kind::field || line.last == '?' || line.last == ':'))
                || (isBeside(text, stop.place)
                    && (isNear(text.left, stop.place.right, 1.5 * height)
                        || (isNear(text.right, stop.place.left, 8 * height)
                            && !hasCaptionAbove(stop)))))
                return false;
            isBelowField = isBelowField
                || (isRightAbove(stop.place, text, height) && stop.kind == TabStop::Kind::field
                    && hasCaptionAbove(stop));
        }
        return isBelowField;
    }

    std::vector<TabStop>& stops_;
    std::vector<PageLine> lines_;
};

}

void joinColumnBreaks(const PageTexts& texts, std::vector<TabStop>& stops)
{
    ColumnBreaks{texts, stops}.run();
}

}
