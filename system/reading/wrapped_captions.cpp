/*
 * Mends paragraphs of boxes and captions whose lines break between a box and its caption, inside a
 * caption, or between a caption and its field. The constructor joins the texts to lines, chains
 * lines and stops that follow each other into runs, and sorts the runs from the top. Then run()
 * goes down them once and, where one goes on in the next, changes the places of texts and stops so
 * that both parts stand in one line. Items point into lines_ and into the caller's stops, so
 * neither may grow or be reordered meanwhile. Tops are greater than bottoms.
 */
#include "system/reading/wrapped_captions.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <string_view>
#include <utility>

namespace os {
namespace {

class BoxParagraphs {
public:
    BoxParagraphs(PageTexts& texts, std::vector<TabStop>& stops)
        : texts_{texts}
        , lines_{joinNotedTexts(texts, stops)}
    {
        std::vector<Item> items;
        for (PageLine& line : lines_)
            items.push_back({line.place, &line});
        for (TabStop& stop : stops)
            items.push_back({stop.place, nullptr, &stop});
        // The right edge of the whole content is the end of a line where no other column limits
        // it, see isFull().
        for (const Item& item : items)
            end_ = std::max(end_, double(item.place.right));
        findRuns(std::move(items));
    }

    // Works downwards, as each change decides how the next line is read: a box put at the head of
    // a line makes it begin with a box, so its own last box may move on without the test of
    // isFull().
    void run()
    {
        for (std::size_t i = 0; i < runs_.size(); ++i) {
            const std::size_t next = findNext(i);
            if (next == runs_.size() || runs_[i].items.size() < 2)
                continue;
            std::vector<Item>&items = runs_[i].items, &below = runs_[next].items;
            // Copies, since the items they come from are erased or change vectors below.
            const Item last = items.back(), first = below.front();
            const bool isCaption
                = items.size() > 2 && first.text && !(below.size() > 1 && below[1].isField());
            if (last.text && last.text->last == ':' && first.isField() && !isBeforeStop(runs_[i])) {
                // With a caption from 100 to 200, the text is squeezed into 100 to 160 and the
                // field gets 160 to 200.
                first.stop->place = cut(*last.text, 0.6);
                below.erase(below.begin());
            } else if (isCaption && last.isBox() && !hasFieldBehind(last)
                && (items.front().isBox() || (isFull(i, next) && endsWithText(next)))) {
                // The order matters: cut() has already narrowed the caption when the box takes its
                // place. From 100 to 200, the box gets 100 to 130 and the caption 130 to 200.
                const FixedRect behind = cut(*first.text, 0.3);
                last.stop->place = first.text->place;
                put(*first.text, behind);
                below.insert(below.begin(), last);
                items.pop_back();
            } else if (isCaption && last.text && items.front().stop && first.text->beginsInSentence
                && isFull(i, next)) {
                // The last line keeps the left 60 % of its place, and the rest of the caption goes
                // into the right 40 %, so both are in one line.
                put(*first.text, cut(*last.text, 0.6));
                below.erase(below.begin());
            }
        }
    }

private:
    struct Item {
        FixedRect place;
        PageLine* text = nullptr; // or else
        TabStop* stop = nullptr;

        bool isBox() const { return stop && stop->kind == TabStop::Kind::box; }
        bool isField() const { return stop && stop->kind == TabStop::Kind::field; }
    };

    // Boxes, captions and fields that follow each other as words do. In a table they are apart.
    struct Run {
        FixedRect place;
        std::vector<Item> items; // from the left
    };

    // From the top.
    void findRuns(std::vector<Item> items)
    {
        // Sorted from the left, a run can only grow at its right end, so comparing with its last
        // item is enough.
        std::ranges::stable_sort(items, {}, [](const Item& item) { return item.place.left; });
        for (const Item& item : items) {
            // The words of a box may begin with a field. One alone is in the next column.
            const bool isAlone = item.isField()
                && std::ranges::none_of(items,
                    [&](const Item& next) { return next.text && isRightBehind(item, next); });
            const auto run = std::ranges::find_if(runs_, [&](const Run& one) {
                const Item& last = one.items.back();
                return isRightBehind(last, item) && !(isAlone && last.isBox());
            });
            if (run == runs_.end()) {
                runs_.push_back({item.place, {item}});
                continue;
            }
            run->items.push_back(item);
            run->place = {run->place.left, std::max(run->place.top, item.place.top),
                item.place.right, std::min(run->place.bottom, item.place.bottom)};
        }
        std::ranges::stable_sort(
            runs_, std::greater{}, [](const Run& run) { return middleOf(run.place); });
    }

    static bool isRightBehind(const Item& item, const Item& next)
    {
        // Two items of the same kind don't follow each other. At heights of 10 the gap may be from
        // -5 to 15.
        const auto [less, more] = std::minmax({heightOf(item.place), heightOf(next.place)});
        const double gap = double(next.place.left) - item.place.right;
        return (item.isBox() != next.isBox() || item.isField() != next.isField())
            && std::abs(middleOf(item.place) - middleOf(next.place)) < more / 2 && gap > -less / 2
            && gap < 1.5 * less;
    }

    // As for "something else", whose box has no other caption. One of the next column has its own
    // above it.
    bool hasFieldBehind(const Item& box) const
    {
        const auto isCaptionOf = [](const FixedRect& field, const FixedRect& text) {
            return std::abs(double(text.left) - field.left) < heightOf(text) / 2
                && std::abs(double(text.bottom) - field.top) < heightOf(text);
        };
        // findRuns() starts a run with such a field, so the first items are enough to look at.
        return std::ranges::any_of(runs_, [&](const Run& run) {
            return !run.items.empty() && run.items.front().isField()
                && isRightBehind(box, run.items.front())
                && std::ranges::none_of(lines_, [&](const PageLine& line) {
                       return isCaptionOf(run.items.front().place, line.place);
                   });
        });
    }

    // As "Received on:" behind the field of "Customer:", whose own one is in the next column.
    bool isBeforeStop(const Run& run) const
    {
        const Run* next = nullptr;
        for (const Run& other : runs_)
            if (!other.items.empty() && other.place.left > run.place.right
                && isBeside(run.place, other.place)
                && (!next || other.place.left < next->place.left))
                next = &other;
        return next && next->items.front().stop;
    }

    // What begins the next line of its paragraph; the end for none.
    std::size_t findNext(std::size_t run) const
    {
        const FixedRect& place = runs_[run].place;
        const double height = heightOf(place);
        for (std::size_t i = run + 1; i < runs_.size(); ++i) {
            const FixedRect& next = runs_[i].place;
            // The first run below with the same left edge decides. At a height of 10, a gap of 8
            // continues the paragraph, while 12 or more ends it.
            if (!runs_[i].items.empty() && std::abs(double(place.left) - next.left) < height / 2
                && middleOf(place) - middleOf(next) > height / 2)
                return double(place.bottom) - next.top < 1.2 * height ? i : runs_.size();
        }
        return runs_.size();
    }

    // Whether the first word of the next line had no room behind it, before the next column.
    bool isFull(std::size_t run, std::size_t next) const
    {
        // The next run has to begin with a text, which isCaption has made sure of.
        const FixedRect& place = runs_[run].place;
        const PageLine& text = *runs_[next].items.front().text;
        double end = end_;
        for (const Run& other : runs_)
            if (other.place.left > place.right
                && (isBeside(place, other.place) || isBeside(text.place, other.place)))
                end = std::min(end, double(other.place.left));
        // A line that ends at 480, with a height of 10 and a next word of 30, needs 513. It is
        // full if the next column begins at 510.
        return place.right + 0.3 * heightOf(text.place) + text.firstWord > end;
    }

    // Whether the captions of a paragraph stand behind their boxes, which the end of it tells.
    bool endsWithText(std::size_t run) const
    {
        // Lines that end with a box leave it open whether the captions are before or behind, so
        // the first one that doesn't decides.
        while (run < runs_.size() && runs_[run].items.back().isBox())
            run = findNext(run);
        if (run == runs_.size())
            return false;
        const std::vector<Item>& items = runs_[run].items;
        return std::ranges::any_of(items, &Item::isBox)
            || (items.front().text
                && (items.front().text->beginsInSentence
                    || (items.size() == 1
                        && std::string_view{".:?!"}.find(items.front().text->last)
                            == std::string_view::npos)));
    }

    // Leaves the first part of its place to a text, and returns the rest.
    FixedRect cut(PageLine& text, double part)
    {
        FixedRect first = text.place, rest = text.place;
        first.right = rest.left
            = first.left + static_cast<Fixed>(part * (double(first.right) - first.left));
        put(text, first);
        return rest;
    }

    void put(PageLine& text, const FixedRect& place)
    {
        const double scale = (double(place.right) - place.left)
            / std::max(double(text.place.right) - text.place.left, 1.0);
        // Keeps the relative position of each text: 150 within 100 to 200 becomes 180 within 160
        // to 200.
        for (const std::size_t i : text.texts) {
            const auto move = [&](Fixed x) {
                return static_cast<Fixed>(place.left + scale * (double(x) - text.place.left));
            };
            FixedRect& one = texts_.places[i];
            one = {move(one.left), place.top, move(one.right), place.bottom};
        }
        // Comes last, as move() still reads the old place.
        text.place = place;
    }

    PageTexts& texts_;
    std::vector<PageLine> lines_;
    std::vector<Run> runs_;
    double end_ = 0; // of the longest line
};

}

void joinWrappedCaptions(PageTexts& texts, std::vector<TabStop>& stops)
{
    BoxParagraphs{texts, stops}.run();
}

}
