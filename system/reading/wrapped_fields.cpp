/*
 * Spreads fields that stand below each other over the captions in one row below them, the highest
 * field above the leftmost caption. For this run() goes through the lines from the top, takes a
 * row of two or more captions and asks findFieldsAbove() for as many fields. If areApart() agrees,
 * the caller's stops get new places in the line of the lowest field, while the texts stay. The
 * bottom of each finished row is kept in end_, so that its captions don't count as a text above
 * the next group.
 */
#include "system/reading/wrapped_fields.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <utility>

namespace os {
namespace {

class WrappedFields {
public:
    WrappedFields(const PageTexts& texts, std::vector<TabStop>& stops)
        : stops_{stops}
        , lines_{joinTexts(texts.places, stops)}
    {
        std::ranges::stable_sort(lines_, std::greater{}, [](const PageLine& line) {
            return std::pair{middleOf(line.place), -double(line.place.left)};
        });
    }

    void run()
    {
        for (const PageLine& first : lines_) {
            const std::vector<FixedRect> captions = findRow(first.place);
            // Each line finds its whole row again, so the work is left to the leftmost one.
            if (captions.size() < 2 || captions.front().left != first.place.left)
                continue;
            const StopRow fields = findFieldsAbove(captions.front(), captions.size());
            if (fields.empty() || !areApart(captions))
                continue;
            // A copy, since the loop overwrites the place of this field, too.
            const FixedRect last = stops_[fields.back()].place;
            const double indent = double(last.left) - captions.front().left;
            for (std::size_t i = 0; i < fields.size(); ++i) {
                FixedRect& place = stops_[fields[i]].place;
                const double width = double(place.right) - place.left,
                             left = captions[i].left + indent;
                double right = left + width;
                // A field keeps its width if there is room. With captions at 50 and 200, a height
                // of 10 and a width of 400, the first ends at 195. The last one has no such limit.
                if (i + 1 < fields.size())
                    right = std::min(right, captions[i + 1].left - heightOf(last) / 2);
                place
                    = {static_cast<Fixed>(left), last.top, static_cast<Fixed>(right), last.bottom};
            }
            end_ = captions.front().bottom;
        }
    }

private:
    // From the left; none if a field stands there.
    std::vector<FixedRect> findRow(const FixedRect& text) const
    {
        std::vector<FixedRect> row;
        const auto isHere = [&](const FixedRect& other) { return isBeside(other, text); };
        if (std::ranges::any_of(stops_, isHere, &TabStop::place))
            return {};
        for (const PageLine& line : lines_)
            if (isHere(line.place))
                row.push_back(line.place);
        std::ranges::sort(row, {}, &FixedRect::left);
        return row;
    }

    bool isAlone(const FixedRect& field) const
    {
        const auto isHere = [&](const FixedRect& other) {
            return other.bottom < middleOf(field) && middleOf(field) < other.top;
        };
        // The one stop that is counted is the field itself.
        return std::ranges::count_if(stops_, isHere, &TabStop::place) == 1
            && std::ranges::none_of(lines_, isHere, &PageLine::place);
    }

    // From the top: as many as there are captions, and nothing else beside or right above them.
    StopRow findFieldsAbove(const FixedRect& caption, std::size_t count) const
    {
        StopRow fields;
        // Climbs from the captions, each field found being the base for the next. Its own gap is
        // minus its height, so a field doesn't find itself.
        for (FixedRect below = caption;;) {
            const double height = heightOf(below);
            const auto isRightAbove = [&](const FixedRect& other) {
                const double gap = double(other.bottom) - below.top;
                return isAboveOrBelow(other, below) && gap > -height / 2 && gap < height / 2;
            };
            const auto next = std::ranges::find_if(stops_, isRightAbove, &TabStop::place);
            const bool isField = next != stops_.end() && next->kind == TabStop::Kind::field
                && std::abs(double(next->place.left) - caption.left) < height / 2
                && (fields.empty() || std::abs(heightOf(next->place) - height) < height / 10)
                && isAlone(next->place);
            if (isField && fields.size() < count) {
                // Found from below but put in front, so that the highest comes first and matches
                // the leftmost caption.
                fields.insert(fields.begin(), static_cast<std::size_t>(next - stops_.begin()));
                below = next->place;
                continue;
            }
            const auto isCaptionAbove = [&](const PageLine& line) {
                return isRightAbove(line.place) && line.place.bottom != end_
                    && heightOf(line.place) < 1.3 * heightOf(caption); // no heading
            };
            // Reached when the climb ends. One field too few, another stop above, or a text above
            // that is neither a heading nor a caption of the group before gives none.
            return fields.size() == count && next == stops_.end()
                    && std::ranges::none_of(lines_, isCaptionAbove)
                ? fields
                : StopRow{};
        }
    }

    // Whether there is nothing else that they could be the captions of.
    bool areApart(const std::vector<FixedRect>& captions) const
    {
        // The first caption is left out, as the fields are expected above it.
        return std::all_of(captions.begin() + 1, captions.end(), [&](const FixedRect& caption) {
            return std::ranges::none_of(stops_, [&](const TabStop& stop) {
                return isAboveOrBelow(stop.place, caption)
                    && std::abs(middleOf(stop.place) - middleOf(caption)) < 1.8 * heightOf(caption);
            });
        });
    }

    std::vector<TabStop>& stops_;
    std::vector<PageLine> lines_; // from the top
    Fixed end_ = 0; // of the captions before
};

}

void spreadWrappedFields(const PageTexts& texts, std::vector<TabStop>& stops)
{
    WrappedFields{texts, stops}.run();
}

}
