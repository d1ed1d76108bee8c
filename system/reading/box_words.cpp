#include "system/reading/box_words.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <iterator>
#include <limits>
#include <set>
#include <span>
#include <utility>

namespace os {
namespace {

// What stands beside each other.
struct Part {
    enum class Kind { text, box, field } kind;
    std::size_t number; // of the line or stop
    FixedRect place;
};
using Parts = std::span<const Part>;

bool isQuestion(const std::string& words)
{
    return words.ends_with('?') || words.ends_with(':');
}

// As "Are you married? yes" and "Status: single", whose next answers stand before their boxes, too.
bool endsWithAnswer(const std::string& words)
{
    const std::size_t mark = words.find_last_of("?:");
    if (mark == words.npos || mark == 0 || mark + 2 >= words.size() || words[mark + 1] != ' ')
        return false;
    return words[mark] == '?'
        || (!std::isdigit(static_cast<unsigned char>(words[mark - 1]))
            && words.find(' ', mark + 2) == words.npos);
}

class Rows {
public:
    Rows(const std::vector<PageLine>& lines, const std::vector<std::string>& words,
        const std::vector<TabStop>& stops)
        : words_{words}
    {
        std::vector<std::size_t> telling, wrapped;
        for (std::size_t i = 0; i < lines.size(); ++i)
            if (hasLetters(words[i])) // a sign says nothing
                (isWrapped(lines[i], stops) ? wrapped : telling).push_back(i);
        for (const StopRow& row : findRows(stops)) {
            std::vector<Part> parts;
            for (const std::size_t i : row)
                parts.push_back(
                    {stops[i].kind == TabStop::Kind::box ? Part::Kind::box : Part::Kind::field, i,
                        stops[i].place});
            const std::vector<Part> ofStops = parts;
            if (std::ranges::none_of(ofStops, isBox))
                continue;
            for (const std::size_t i : findTextsBeside(ofStops, lines, telling))
                parts.push_back({Part::Kind::text, i, lines[i].place});
            std::ranges::stable_sort(
                parts, {}, [](const Part& part) { return centerOf(part.place); });
            leaveItemNumbers(parts);
            const Part last = parts.back();
            for (const std::size_t i : wrapped)
                if (isBox(last) && lines[i].labelled == stops[last.number].number)
                    parts.push_back({Part::Kind::text, i,
                        {last.place.right, last.place.top, last.place.right, last.place.bottom}});
            readRow(parts);
        }
        followStacks(lines, stops);
        leaveQuestionsOfStacks(stops);
        findHeads(lines, stops);
    }

    std::vector<BoxWords> take() { return std::move(found_); }

private:
    static bool isBox(const Part& part) { return part.kind == Part::Kind::box; }
    static bool isText(const Part& part) { return part.kind == Part::Kind::text; }

    // Whether a text begins the line below its box, which had no room for it.
    static bool isWrapped(const PageLine& line, const std::vector<TabStop>& stops)
    {
        const auto box = line.labelled && line.isBehindLabelled
            ? std::ranges::find(stops, *line.labelled, &TabStop::number)
            : stops.end();
        return box != stops.end() && box->kind == TabStop::Kind::box
            && middleOf(line.place) < box->place.bottom && line.place.left < box->place.left;
    }

    // Boxes as high as their lines are apart reach into the next one, whose texts aren't theirs.
    static std::vector<std::size_t> findTextsBeside(
        Parts stops, const std::vector<PageLine>& lines, const std::vector<std::size_t>& telling)
    {
        std::vector<std::pair<std::size_t, double>> beside; // and how far from the middle of a box
        double nearest = std::numeric_limits<double>::max();
        for (const std::size_t i : telling) {
            double miss = std::numeric_limits<double>::max();
            const double center = centerOf(lines[i].place);
            if (std::ranges::any_of(stops, [&](const Part& stop) {
                    return center > stop.place.left && center < stop.place.right;
                }))
                continue; // as the numbers of a scale below its boxes
            for (const Part& stop : stops)
                if (isBox(stop) && isBeside(lines[i].place, stop.place))
                    miss
                        = std::min(miss, std::abs(middleOf(lines[i].place) - middleOf(stop.place)));
            if (miss < std::numeric_limits<double>::max())
                beside.emplace_back(i, miss);
            nearest = std::min(nearest, miss);
        }
        std::vector<std::size_t> found;
        for (const auto& [i, miss] : beside)
            if (miss - nearest < heightOf(lines[i].place) / 2)
                found.push_back(i);
        return found;
    }

    // "1. [ ] collect letters"
    void leaveItemNumbers(std::vector<Part>& parts) const
    {
        for (std::size_t i = 0; i + 2 < parts.size(); ++i)
            if (isText(parts[i]) && isItemNumber(words_[parts[i].number]) && isBox(parts[i + 1])
                && isText(parts[i + 2]) && !isItemNumber(words_[parts[i + 2].number])
                && isNear(parts[i + 1], parts[i + 2]))
                parts.erase(parts.begin() + static_cast<std::ptrdiff_t>(i));
    }

    static double gapBetween(const Part& left, const Part& right)
    {
        return double(right.place.left) - left.place.right;
    }

    static constexpr double widestToWords = 1.5; // from a box, to their height

    static bool isNear(const Part& left, const Part& right, double widest = widestToWords)
    {
        return gapBetween(left, right) < widest * heightOf((isText(left) ? left : right).place);
    }

    // The question beside answers that stand one below another is in line with one of them.
    void leaveQuestionsOfStacks(const std::vector<TabStop>& stops)
    {
        constexpr double widest = 2.5; // from one line to the next, to their height
        const std::vector<BoxWords> all = found_;
        for (BoxWords& box : found_) {
            const FixedRect& place = stops[box.stop].place;
            if (box.question && std::ranges::count(all, box.question, &BoxWords::question) == 1
                && std::ranges::any_of(all, [&](const BoxWords& other) {
                       const FixedRect& next = stops[other.stop].place;
                       return !other.question && isAboveOrBelow(next, place)
                           && std::abs(middleOf(next) - middleOf(place)) < widest * heightOf(place);
                   }))
                box.question.reset();
        }
    }

    // As "Sex [ ] male", above "[ ] female"
    void followStacks(const std::vector<PageLine>& lines, const std::vector<TabStop>& stops)
    {
        constexpr double widest = 2.5; // from one box to the next, to their height
        const std::vector<BoxWords> decided = found_;
        for (const Undecided& box : undecided_) {
            const FixedRect& place = stops[box.stop].place;
            const auto next = std::ranges::find_if(decided, [&](const BoxWords& other) {
                const FixedRect& one = stops[other.stop].place;
                return std::abs(double(one.left) - place.left) < heightOf(place) / 4
                    && std::abs(middleOf(one) - middleOf(place)) < widest * heightOf(place);
            });
            if (next != decided.end()) {
                const bool isBehind
                    = centerOf(lines[next->line].place) > centerOf(stops[next->stop].place);
                found_.push_back({box.stop, isBehind ? box.behind : box.before, {}});
            }
        }
    }

    using Heads = std::vector<std::size_t>; // lines beside each other, from the left

    // Where a row says the same twice, its columns have heads, and so they have in the next rows.
    void findHeads(const std::vector<PageLine>& lines, const std::vector<TabStop>& stops)
    {
        std::vector<BoxWords*> ofStops(stops.size());
        for (BoxWords& box : found_)
            ofStops[box.stop] = &box;
        const std::vector<Heads> texts = findRowsOfTexts(lines, stops);
        std::vector<FixedRect> last; // the boxes of the row above, if they have heads
        Heads heads;
        for (const StopRow& row : findRows(stops)) {
            std::vector<FixedRect> places;
            std::vector<BoxWords*> boxes;
            for (const std::size_t stop : row)
                if (ofStops[stop]) {
                    places.push_back(stops[stop].place);
                    boxes.push_back(ofStops[stop]);
                }
            const bool isNext = !heads.empty()
                && std::ranges::equal(
                    places, last, [](const FixedRect& one, const FixedRect& other) {
                        return os::isNear(one.left, other.left, heightOf(one) / 2);
                    });
            if (!isNext)
                heads = findHeadsAbove(boxes, places, lines, texts);
            last = std::move(places);
            for (std::size_t i = 0; i < boxes.size() && !heads.empty(); ++i)
                boxes[i]->head = heads[i];
        }
    }

    // Without those beside a stop, from the bottom
    std::vector<Heads> findRowsOfTexts(
        const std::vector<PageLine>& lines, const std::vector<TabStop>& stops) const
    {
        Heads free;
        for (std::size_t i = 0; i < lines.size(); ++i)
            if (hasLetters(words_[i]) && std::ranges::none_of(stops, [&](const TabStop& stop) {
                    return isBeside(lines[i].place, stop.place);
                }))
                free.push_back(i);
        std::ranges::stable_sort(free, {}, [&](std::size_t i) { return middleOf(lines[i].place); });
        std::vector<Heads> rows;
        for (const std::size_t i : free) {
            const FixedRect& place = lines[i].place;
            if (rows.empty()
                || middleOf(place) - middleOf(lines[rows.back()[0]].place) > heightOf(place) / 2)
                rows.emplace_back();
            rows.back().push_back(i);
        }
        for (Heads& row : rows)
            std::ranges::sort(row, {}, [&](std::size_t i) { return lines[i].place.left; });
        return rows;
    }

    // That of each box; none unless they tell those with the same words apart.
    Heads findHeadsAbove(const std::vector<BoxWords*>& boxes, const std::vector<FixedRect>& places,
        const std::vector<PageLine>& lines, const std::vector<Heads>& texts) const
    {
        std::set<std::pair<std::optional<std::size_t>, std::string>> different;
        for (const BoxWords* const box : boxes)
            different.emplace(box->question, words_[box->line]);
        if (different.size() == boxes.size())
            return {};
        constexpr std::ptrdiff_t farthest = 3; // of such rows
        auto row = std::ranges::find_if(texts,
            [&](const Heads& one) { return lines[one[0]].place.bottom > middleOf(places[0]); });
        for (std::ptrdiff_t i = 0; i < farthest && row != texts.end(); ++i, ++row) {
            Heads heads;
            std::set<std::pair<std::size_t, std::string>> apart;
            for (const BoxWords* const box : boxes) {
                const auto next = std::ranges::upper_bound(*row, lines[box->line].place.right, {},
                    [&](std::size_t text) { return lines[text].place.left; });
                if (next == row->begin())
                    break;
                heads.push_back(*std::prev(next));
                apart.emplace(heads.back(), words_[box->line]);
            }
            if (apart.size() == boxes.size())
                return heads;
        }
        return {};
    }

    // Texts and boxes by turns, up to a field or to what stands in another cell.
    void readRow(Parts parts)
    {
        for (std::size_t first = 0; first < parts.size();) {
            std::size_t end = first + 1;
            while (end < parts.size() && parts[end].kind != Part::Kind::field
                && parts[end - 1].kind != Part::Kind::field
                && !(isText(parts[end]) && isText(parts[end - 1])))
                ++end;
            readTurns(parts.subspan(first, end - first),
                end < parts.size() && parts[end].kind == Part::Kind::field);
            first = end;
        }
    }

    void readTurns(Parts parts, bool isBeforeField)
    {
        bool areBefore = true, areBehind = true;
        double before = 0, behind = 0, height = 0; // of those with texts on both sides
        std::ptrdiff_t boxes = 0;
        // In columns, boxes may stand well behind their words, or a little before them.
        const bool areInColumns = !isBeforeField && isText(parts.front()) && isBox(parts.back());
        const double widest = isBox(parts.front()) && isText(parts.back()) ? 4 : widestToWords;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            if (!isBox(parts[i]))
                continue;
            const bool hasBefore
                = i > 0 && isText(parts[i - 1]) && (areInColumns || isNear(parts[i - 1], parts[i]));
            const bool hasBehind = i + 1 < parts.size() && isText(parts[i + 1])
                && isNear(parts[i], parts[i + 1], widest);
            // The last of several may have a field to write its words into.
            const bool isOther = isBeforeField && i + 1 == parts.size() && boxes > 0;
            areBefore &= hasBefore;
            areBehind &= hasBehind || isOther;
            if (hasBefore && hasBehind) {
                before += gapBetween(parts[i - 1], parts[i]);
                behind += gapBetween(parts[i], parts[i + 1]);
                height += heightOf(parts[i + 1].place);
            }
            ++boxes;
        }
        if (boxes == 0)
            return;
        const bool isBetween = areBefore && areBehind && parts.size() == 3;
        if (areBefore && isText(parts[0]) && endsWithAnswer(words_[parts[0].number])) {
            areBehind = false;
        } else if (areBefore && areBehind) {
            constexpr double clearly = 2;
            const std::string last = isText(parts.back()) ? words_[parts.back().number] : "";
            const bool isClear = behind * clearly < before || isQuestion(words_[parts[0].number]);
            const bool isNearer = !isClear && before * clearly < behind;
            // Boxes wider than their squares stand a little apart from the words behind them, too.
            areBefore = isNearer && behind > height;
            // As "[ ] yes, since ___", and unlike "yes [ ] no [ ] Age ___"
            areBehind = isClear
                || (!areBefore && boxes > 1 && !last.starts_with('(')
                    && (isBeforeField ? last.find(',') != last.npos : !isNearer));
        }
        // As "Own car   [ ] Plate ___", where boxes of several lines stand below each other
        const bool isOfField = areBehind && !areBefore && boxes == 1 && isBeforeField
            && isText(parts[0]) && !isQuestion(words_[parts[0].number])
            && words_[parts.back().number].find(',') == std::string::npos;
        if (isOfField || areBefore == areBehind) {
            if (isBetween)
                undecided_.push_back({parts[1].number, parts[0].number, parts[2].number});
            return;
        }
        std::optional<std::size_t> question;
        if (areBehind && isText(parts[0]) && (boxes > 1 || isQuestion(words_[parts[0].number])))
            question = parts[0].number;
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (isBox(parts[i]) && (areBefore || i + 1 < parts.size()))
                found_.push_back(
                    {parts[i].number, parts[areBefore ? i - 1 : i + 1].number, question});
    }

    const std::vector<std::string>& words_;
    std::vector<BoxWords> found_;
    struct Undecided {
        std::size_t stop, before, behind;
    };
    std::vector<Undecided> undecided_; // boxes with words on both sides
};

}

std::vector<BoxWords> findWordsOfBoxes(const std::vector<PageLine>& lines,
    const std::vector<std::string>& wordsOfLines, const std::vector<TabStop>& stops)
{
    return Rows{lines, wordsOfLines, stops}.take();
}

}
