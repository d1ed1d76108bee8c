/*
 * Pairs numbers such as "1." or "3a" with the text that they stand before. The texts are tried one
 * by one: one without words or width is matched to the text that begins at the same place, while
 * one that reads as a number looks for a text to its right and is dropped if a head stands above
 * it. Nothing is changed; the result holds places among the texts.
 */
#include "system/reading/item_numbers.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>

namespace os {
namespace {

class ItemNumbers {
public:
    ItemNumbers(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
    {
    }

    std::vector<ItemNumber> run() const
    {
        std::vector<ItemNumber> found;
        // A number that has given its words away is taken without the tests of gaps and heads, as
        // there are no words left to test.
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const auto owner = findOwner(i))
                found.push_back({i, *owner});
            else if (isNumber(texts_.words[i]))
                if (const auto text = findTextBehind(i); text && !hasHead(i, *text))
                    found.push_back({i, *text});
        return found;
    }

private:
    // The text that has got the words of a number already, and its place.
    std::optional<std::size_t> findOwner(std::size_t number) const
    {
        const FixedRect& place = texts_.places[number];
        if (!texts_.words[number].empty() || place.left != place.right)
            return std::nullopt;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const FixedRect& text = texts_.places[i]; !texts_.words[i].empty()
                && text.left == place.left && text.top == place.top && text.bottom == place.bottom)
                return i;
        return std::nullopt;
    }

    static bool isNumber(const std::string& words)
    {
        // Digits alone give npos here, which is cut to the size. "12" and "12a" count, "123" and
        // "2024." don't, and neither does an empty text.
        const std::size_t digits = std::min(words.find_first_not_of("0123456789"), words.size());
        const std::string rest = words.substr(digits);
        const bool isPart = rest.size() == 1 && rest[0] >= 'a' && rest[0] <= 'z';
        return digits < 3 && ((digits > 0 && (rest.empty() || isPart)) || isItemNumber(words));
    }

    // Whether a number and the text behind it stand right above one field, as in the cells of tax
    // forms.
    bool isCaptionOfField(const FixedRect& number, const FixedRect& text) const
    {
        const double height = heightOf(number);
        return std::ranges::any_of(stops_, [&](const TabStop& stop) {
            return stop.kind == TabStop::Kind::field
                && isNear(stop.place.top, number.bottom, height)
                && isNear(stop.place.left, number.left, height)
                && text.right < stop.place.right + height;
        });
    }

    // That nothing stands before, but another cell, and no field between them.
    std::optional<std::size_t> findTextBehind(std::size_t number) const
    {
        constexpr double farthest = 4; // to its height
        const FixedRect& place = texts_.places[number];
        const double height = heightOf(place);
        std::optional<std::size_t> next;
        bool isFirst = true;
        for (std::size_t i = 0; i < texts_.places.size(); ++i) {
            const FixedRect& text = texts_.places[i];
            if (i == number || !isNear(middleOf(text), middleOf(place), height / 2))
                continue;
            // A text further left on this line means that the number isn't in the margin; it then
            // needs a field right below that both fit above.
            if (text.left < place.left)
                isFirst = false;
            else if (!next || text.left < texts_.places[*next].left)
                next = i;
        }
        if (!next || (!isFirst && !isCaptionOfField(place, texts_.places[*next])))
            return std::nullopt;
        const FixedRect& text = texts_.places[*next];
        const double gap = double(text.left) - place.right;
        // Holds for stops to the left of the number, too, so any that begins on this line before
        // the text rules the pair out.
        const auto isBefore = [&](const TabStop& stop) {
            return isBeside(place, stop.place) && stop.place.left < text.left;
        };
        // For a number 10 high the gap must be more than 5 and less than 40.
        return gap > height / 2 && gap < farthest * height && hasLetters(texts_.words[*next], false)
                && !isNumber(texts_.words[*next]) && std::ranges::none_of(stops_, isBefore)
            ? next
            : std::nullopt;
    }

    // As "No." above the first one.
    bool hasHead(std::size_t number, std::size_t text) const
    {
        const FixedRect& place = texts_.places[number];
        const double height = heightOf(place);
        std::optional<std::size_t> above;
        for (std::size_t i = 0; i < texts_.places.size(); ++i) {
            const FixedRect& other = texts_.places[i];
            // Looks for the lowest text above that overlaps the number, widened by half its height
            // on both sides. Other numbers are skipped, so "3." looks past "2." and "1." to the
            // "No." on top.
            if (other.left < place.right + height / 2 && other.right > place.left - height / 2
                && middleOf(other) > place.top && !isNumber(texts_.words[i])
                && (!above || middleOf(other) < middleOf(texts_.places[*above])))
                above = i;
        }
        // A head that ends before the text begins is one of the numbers alone. A title that spans
        // both is none.
        return above && texts_.places[*above].right < texts_.places[text].left;
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
};

}

std::vector<ItemNumber> findItemNumbers(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    return ItemNumbers{texts, stops}.run();
}

}
