/*
 * Finds fields that are read together because not each has a caption, in three passes: lines below
 * each other beside other stops, fields side by side behind one question, and fields above the one
 * that has the caption. A group found is marked as taken, and the two later passes drop any group
 * with a taken field, so the order of the passes decides which reading wins. Nearly all distances
 * are measured in heights of the fields or texts concerned, and nothing on the page is changed.
 */
#include "system/reading/field_stacks.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <optional>
#include <string>

namespace os {
namespace {

class FieldStacks {
public:
    FieldStacks(const PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
    {
    }

    std::vector<FieldStack> run() const
    {
        std::vector<FieldStack> stacks;
        for (std::size_t i = 0; i < stops_.size(); ++i) {
            const std::vector<StopRow> lines = findStack(i);
            if (lines.size() < 2 || !isBesideOthers(lines))
                continue;
            const std::size_t last = lines.back().front();
            // With a text right below, the last line is nearest to the caption. Else the first one
            // is, also where there is no text at either end.
            const bool isLabelledBelow = isAnyTextRightBelow(stops_[last].place);
            if (isLabelledBelow && isAnyTextRightAbove(stops_[i].place))
                continue; // each has its own
            FieldStack& stack = stacks.emplace_back();
            for (const StopRow& line : lines)
                stack.fields.insert(stack.fields.end(), line.begin(), line.end());
            stack.nearest = isLabelledBelow ? last : i;
        }
        std::vector<bool> isTaken(stops_.size());
        for (const FieldStack& stack : stacks)
            for (const std::size_t field : stack.fields)
                isTaken[field] = true;
        for (std::size_t i = 0; i < stops_.size(); ++i) {
            const StopRow line = findLineBesideOther(i);
            if (line.empty()
                || std::ranges::any_of(line, [&](std::size_t field) { return isTaken[field]; }))
                continue;
            for (const std::size_t field : line)
                isTaken[field] = true;
            stacks.push_back({line, i});
        }
        // Here `i` is the lowest field, which has the caption, so it is both the last of its stack
        // and the nearest.
        for (std::size_t i = 0; i < stops_.size(); ++i) {
            const StopRow stack = findStackOverCaption(i);
            if (stack.size() < 2
                || std::ranges::any_of(stack, [&](std::size_t field) { return isTaken[field]; }))
                continue;
            for (const std::size_t field : stack)
                isTaken[field] = true;
            stacks.push_back({stack, i});
        }
        return stacks;
    }

private:
    // Below a field 16 high, the other may begin 4 aside, be 4 higher or lower in size, and leave
    // a gap of 16. A text parts them if its middle is anywhere from the top of the upper one to
    // the bottom of the lower one, so also inside either field.
    bool isRightBelow(const FixedRect& lower, const FixedRect& upper) const
    {
        const double height = heightOf(upper);
        const auto isBetween = [&](const FixedRect& text) {
            return isAboveOrBelow(text, lower) && middleOf(text) < upper.top
                && middleOf(text) > lower.bottom;
        };
        return isNear(lower.left, upper.left, height / 4) && isNear(lower.top, upper.bottom, height)
            && isNear(lower.top - lower.bottom, upper.top - upper.bottom, height / 4)
            && std::ranges::none_of(texts_.places, isBetween);
    }

    bool isAnyTextBeside(const FixedRect& field, double from, double to) const
    {
        return std::ranges::any_of(texts_.places, [&](const FixedRect& text) {
            return isBeside(text, field) && centerOf(text) > from && centerOf(text) < to;
        });
    }

    // As "euros", or what goes on with a sentence
    bool isWithinText(const FixedRect& field) const
    {
        std::optional<std::size_t> next;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const FixedRect& text = texts_.places[i]; isBeside(text, field)
                && centerOf(text) > field.right && (!next || text.left < texts_.places[*next].left))
                next = i;
        if (!next)
            return false;
        const FixedRect& text = texts_.places[*next];
        PageLine line{text, {*next}};
        noteWords(line, texts_.words);
        // A text 10 high that goes on with a sentence may begin 22 behind the field, any other
        // only 4. The line has to go through noteWords() before it can be asked this.
        const double reach = line.beginsInSentence ? 2.2 : 0.4;
        return isNear(text.left, field.right, reach * heightOf(text));
    }

    // A field with nothing on its left, and those right behind it, as postcode and town.
    StopRow findLine(std::size_t first) const
    {
        const FixedRect& place = stops_[first].place;
        const bool isFirst = stops_[first].kind == TabStop::Kind::field
            && !isAnyTextBeside(place, std::numeric_limits<double>::lowest(), place.right)
            && std::ranges::none_of(stops_, [&](const TabStop& other) {
                   return isBeside(other.place, place) && other.place.left < place.left;
               });
        if (!isFirst)
            return {};
        const StopRow line = withNextFields(first);
        return isWithinText(stops_[line.back()].place) ? StopRow{} : line;
    }

    // With those right behind it.
    StopRow withNextFields(std::size_t first) const
    {
        StopRow line{first};
        while (true) {
            const FixedRect& last = stops_[line.back()].place;
            const auto next = std::ranges::find_if(stops_, [&](const TabStop& other) {
                // Each next field has to begin further right than the last, which is what ends the
                // loop. Without this, a field narrower than it is high would be near its own right
                // side and find itself forever.
                return other.kind == TabStop::Kind::field && other.place.left > last.left
                    && isNear(other.place.left, last.right, heightOf(last))
                    && isNear(other.place.top, last.top, heightOf(last) / 4);
            });
            if (next == stops_.end())
                return line;
            line.push_back(static_cast<std::size_t>(next - stops_.begin()));
        }
    }

    // The words right before a field, with no other between.
    std::string findQuestion(const FixedRect& field) const
    {
        std::optional<std::size_t> nearest;
        for (std::size_t i = 0; i < texts_.places.size(); ++i)
            if (const FixedRect& text = texts_.places[i]; isBeside(text, field)
                && centerOf(text) < field.left
                && (!nearest || text.left > texts_.places[*nearest].left))
                nearest = i;
        const auto isBetween = [&](const TabStop& other) {
            return isBeside(other.place, field) && other.place.left < field.left
                && other.place.left > texts_.places[*nearest].left;
        };
        // In "Postcode, town [A] [B]" the text is the question of A, but B gets an empty one, as A
        // begins between. How far away the text is doesn't matter. `nearest` has to be tested
        // first, since isBetween() reads it.
        return !nearest || std::ranges::any_of(stops_, isBetween) ? "" : texts_.words[*nearest];
    }

    // "Postcode, town" with two fields, beside what another person is asked.
    StopRow findLineBesideOther(std::size_t first) const
    {
        const FixedRect& place = stops_[first].place;
        if (stops_[first].kind != TabStop::Kind::field)
            return {};
        const StopRow line = withNextFields(first);
        if (line.size() < 2)
            return {};
        const std::string question = findQuestion(place);
        // This may also meet a further field of the same line, but one with a question fails
        // hasOwn() below, so only a field outside the line can let it pass.
        const auto isOther = [&](const TabStop& other) {
            return &other != &stops_[first] && other.kind == TabStop::Kind::field
                && isBeside(other.place, place) && !findQuestion(other.place).empty();
        };
        // Not asked of the first field, which must have the question. A text of its own for any
        // other means that the fields are asked for separately.
        const auto hasOwn = [&](std::size_t i) {
            const FixedRect& field = stops_[i].place;
            return !findQuestion(field).empty() || isAnyTextRightAbove(field)
                || isAnyTextRightBelow(field);
        };
        return !question.empty() && std::ranges::any_of(stops_, isOther)
                && std::none_of(line.begin() + 1, line.end(), hasOwn)
            ? line
            : StopRow{};
    }

    // The lines below each other that begin with a field.
    std::vector<StopRow> findStack(std::size_t first) const
    {
        const auto findBelow = [&](const FixedRect& upper) {
            return std::ranges::find_if(
                stops_, [&](const TabStop& other) { return isRightBelow(other.place, upper); });
        };
        // Only the top field begins a stack, or its lower lines would be found again as stacks of
        // their own.
        if (std::ranges::any_of(stops_, [&](const TabStop& other) {
                return isRightBelow(stops_[first].place, other.place);
            }))
            return {};
        std::vector<StopRow> lines;
        for (StopRow line = findLine(first); !line.empty();) {
            // Measured from the first field, not from its whole line: if that ends at 300 and is
            // 16 high, a line that reaches beyond 316 ends the stack. The lines before it are
            // kept.
            if (stops_[line.back()].place.right
                > stops_[first].place.right + heightOf(stops_[first].place))
                break; // of a table
            lines.push_back(line);
            // Searched below the first field of this line. If the one found has a text on its
            // left, findLine() returns nothing, and the stack ends there.
            const auto next = findBelow(stops_[line.front()].place);
            line = next == stops_.end() ? StopRow{}
                                        : findLine(static_cast<std::size_t>(next - stops_.begin()));
        }
        return lines;
    }

    // Where captions stand at the bottom of their cells, the last field has the one of all. What is
    // above them is further away than they are from each other.
    StopRow findStackOverCaption(std::size_t last) const
    {
        if (stops_[last].kind != TabStop::Kind::field || findQuestion(stops_[last].place).empty())
            return {};
        StopRow stack{last};
        const double height = heightOf(stops_[last].place);
        double widest = 0;
        // Goes up from the captioned field and puts each one found in front, so the numbers are
        // from the top. Fields above must end at nearly the same right side and have nothing
        // beside them.
        while (true) {
            const FixedRect& lower = stops_[stack.front()].place;
            const auto upper = std::ranges::find_if(stops_, [&](const TabStop& other) {
                return isRightBelow(lower, other.place)
                    && isNear(lower.right, other.place.right, height / 4) && isAlone(other);
            });
            if (upper == stops_.end())
                break;
            widest = std::max(widest, double(upper->place.bottom) - lower.top);
            stack.insert(stack.begin(), static_cast<std::size_t>(upper - stops_.begin()));
        }
        const FixedRect& first = stops_[stack.front()].place;
        // With a widest gap of 6 in the stack and fields 16 high, another stop less than 10 above
        // the first is as near as the others are. Then it can't be told where the stack begins,
        // and none is returned.
        const auto isFieldAbove = [&](const TabStop& other) {
            return middleOf(other.place) > first.top && isAboveOrBelow(other.place, first)
                && double(other.place.bottom) - first.top < widest + height / 4;
        };
        // A text this near above, with no stop beside it, may be a caption of the first field, so
        // the one at the bottom isn't taken for all.
        const auto isCaptionAbove = [&](const FixedRect& text) {
            return middleOf(text) > first.top
                && double(text.bottom) - first.top < 0.6 * heightOf(text)
                && std::ranges::none_of(
                    stops_, [&](const TabStop& other) { return isBeside(text, other.place); });
        };
        return std::ranges::any_of(stops_, isFieldAbove)
                || std::ranges::any_of(texts_.places, isCaptionAbove)
            ? StopRow{}
            : stack;
    }

    // Whether nothing is beside a field.
    bool isAlone(const TabStop& field) const
    {
        constexpr double end = std::numeric_limits<double>::max();
        return field.kind == TabStop::Kind::field && !isAnyTextBeside(field.place, -end, end)
            && std::ranges::none_of(stops_, [&](const TabStop& other) {
                   // Compared by address, so `field` has to be an element of stops_ and not a
                   // copy.
                   return &other != &field && isBeside(other.place, field.place);
               });
    }

    // Each of these has a caption of its own, or none is beside the other lines. Others are rows of
    // a table, whose captions are the same in each.
    bool isBesideOthers(const std::vector<StopRow>& lines) const
    {
        // Lines beside "Phone", "Fax" and "Mail" pass. Beside "Amount" in each row they fail, as
        // the second one is in `captions` already. A stop beside two of the lines counts twice and
        // so repeats its own caption. If stops are beside the first line only, their captions
        // don't matter, but with none beside any line the answer is no.
        bool areCaptioned = true, isOnlyFirst = true;
        std::vector<std::string> captions;
        for (const StopRow& line : lines)
            for (std::size_t i = 0; i < stops_.size(); ++i) {
                if (std::ranges::find(line, i) != line.end()
                    || !isBeside(stops_[i].place, stops_[line.front()].place))
                    continue;
                const std::string caption = findCaption(stops_[i].place);
                areCaptioned = areCaptioned && !caption.empty()
                    && std::ranges::find(captions, caption) == captions.end();
                isOnlyFirst = isOnlyFirst && &line == &lines.front();
                captions.push_back(caption);
            }
        return !captions.empty() && (areCaptioned || isOnlyFirst);
    }

    // What is larger is a heading.
    static bool isRightAbove(const FixedRect& upper, const FixedRect& lower)
    {
        // The smaller height is the measure: a text 24 high above a field 12 high has to be within
        // 7.2 of its top and within 6 of its left side.
        const double height = std::min(heightOf(upper), heightOf(lower));
        return isNear(upper.left, lower.left, height / 2)
            && isNear(upper.bottom, lower.top, 0.6 * height);
    }

    bool isAnyTextRightAbove(const FixedRect& field) const
    {
        return std::ranges::any_of(
            texts_.places, [&](const FixedRect& text) { return isRightAbove(text, field); });
    }

    bool isAnyTextRightBelow(const FixedRect& field) const
    {
        return std::ranges::any_of(
            texts_.places, [&](const FixedRect& text) { return isRightAbove(field, text); });
    }

    std::string findCaption(const FixedRect& field) const
    {
        // A text beside the field has to end within its own height of it, while findQuestion()
        // takes the nearest at any distance. The first match in the order of the texts is used,
        // and the result is empty if there is none.
        const auto isCaption = [&](const FixedRect& text) {
            return isBeside(text, field)
                ? centerOf(text) < field.left && isNear(text.right, field.left, heightOf(text))
                : isRightAbove(text, field);
        };
        const auto caption = std::ranges::find_if(texts_.places, isCaption);
        return caption == texts_.places.end()
            ? ""
            : texts_.words[static_cast<std::size_t>(caption - texts_.places.begin())];
    }

    const PageTexts& texts_;
    const std::vector<TabStop>& stops_;
};

}

std::vector<FieldStack> findFieldStacks(const PageTexts& texts, const std::vector<TabStop>& stops)
{
    return FieldStacks{texts, stops}.run();
}

}
