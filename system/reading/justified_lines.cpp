/*
 * Moves the edges of texts together across the wide blanks of justified lines, so that these don't
 * look like gaps between columns. Copies of texts and stops are sorted from the left, each line is
 * gathered from its first item, and where it ends at the right margin its gaps are measured and
 * closed. Gaps are measured on the copies, so changes to the texts don't alter the widths found
 * later.
 */
#include "system/reading/justified_lines.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>

namespace os {
namespace {

class JustifiedLines {
public:
    JustifiedLines(PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
    {
        for (std::size_t i = 0; i < texts.places.size(); ++i)
            if (texts.places[i].right > texts.places[i].left)
                items_.push_back({texts.places[i], i, texts.drawn[i]});
        // Stops get the number behind the last text, by which isText tells them apart, and 0 for
        // drawn, so that a gap beside one never counts as drawn in one go.
        for (const TabStop& stop : stops)
            items_.push_back({stop.place, texts.places.size(), 0});
        for (const FixedRect& place : texts.places)
            margin_ = std::max(margin_, place.right);
        std::ranges::sort(items_, {}, [](const Item& item) { return item.place.left; });
    }

    void run()
    {
        for (const Item& first : items_) {
            std::vector<const Item*> line;
            for (const Item& item : items_)
                if (isBeside(item.place, first.place))
                    line.push_back(&item);
            // Only the leftmost item stands for its line. Another line must end at the margin as
            // well, or the longest line of a page would make a margin of its own.
            if (!line.empty() && line.front() == &first && endsAtMargin(line.back()->place)
                && isMarginOfOthers(first.place))
                closeGaps(line);
        }
    }

private:
    struct Item {
        FixedRect place;
        std::size_t text = 0; // the number of all texts for fields
        std::uint32_t drawn = 0;
    };

    bool isText(const Item& item) const { return item.text < texts_.places.size(); }

    bool endsAtMargin(const FixedRect& place) const { return place.right > margin_ - 2 * fixedOne; }

    bool isMarginOfOthers(const FixedRect& line) const
    {
        return std::ranges::any_of(texts_.places,
            [&](const FixedRect& text) { return endsAtMargin(text) && !isBeside(text, line); });
    }

    // Blanks are as wide everywhere, also before fields. Only what was drawn in one go tells that
    // they are blanks.
    void closeGaps(const std::vector<const Item*>& line)
    {
        const double height = heightOf(line.front()->place);
        double least = std::numeric_limits<double>::max(), most = 0;
        std::size_t inText = 0;
        const auto widthOf
            = [&](std::size_t i) { return double(line[i]->place.left) - line[i - 1]->place.right; };
        for (std::size_t i = 1; i < line.size(); ++i)
            if (const double width = widthOf(i); width > height / 2) {
                least = std::min(least, width);
                most = std::max(most, width);
                inText += line[i]->drawn != 0 && line[i]->drawn == line[i - 1]->drawn ? 1 : 0;
            }
        // Two gaps must be within what was drawn in one go, and the wide ones must be alike: 20,
        // 22 and 24 units differ by 4 and pass, 20 and 26 don't.
        if (inText < 2 || most - least > 5 * fixedOne)
            return;
        for (std::size_t i = 1; i < line.size(); ++i) {
            if (widthOf(i) <= height / 2)
                continue;
            const auto blank = static_cast<Fixed>(height / 4);
            // The text behind the gap is stretched back to what is before it. In front of a stop,
            // which is never moved, the text before the gap is stretched instead; between two
            // stops the gap stays.
            if (isText(*line[i]))
                texts_.places[line[i]->text].left = line[i - 1]->place.right + blank;
            else if (isText(*line[i - 1]))
                texts_.places[line[i - 1]->text].right = line[i]->place.left - blank;
        }
    }

    PageTexts& texts_;
    std::vector<Item> items_; // from the left
    Fixed margin_ = 0;
};

}

void closeJustifiedLines(PageTexts& texts, const std::vector<TabStop>& stops)
{
    JustifiedLines{texts, stops}.run();
}

}
