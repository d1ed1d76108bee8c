#include "system/reading/box_words.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <ranges>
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
    return words.ends_with('?') || words.ends_with(':') || words.ends_with("؟");
}

// As "(please tick)", and unlike "(a) smoking"
bool isRemark(const std::string& words)
{
    return !hasLetters(words) || (words.starts_with('(') && words.find(')') + 1 == words.size());
}

bool isNumber(const std::string& words)
{
    return !words.empty() && words.find_first_not_of("0123456789") == words.npos;
}

// What stands behind the mark of a question, as in "Are you married? yes" and "Status: single", but
// for a time of day; none without such a mark.
std::string findAnswer(const std::string& words)
{
    const std::size_t mark = words.find_last_of("?:");
    const bool isMark = mark != words.npos && mark > 0
        && (mark + 1 == words.size() || words[mark + 1] == ' ')
        && (words[mark] == '?' || !std::isdigit(static_cast<unsigned char>(words[mark - 1])));
    return isMark ? words.substr(std::min(mark + 2, words.size())) : "";
}

// The boxes of a line have their words all before them, or all behind them.
class Rows {
public:
    Rows(const std::vector<PageLine>& lines, const std::vector<std::string>& words,
        const std::vector<TabStop>& stops)
        : words_{words}
    {
        for (std::vector<Part>& parts : findLinesOfBoxes(lines, stops)) {
            leaveItemNumbers(parts);
            cutLine(parts, lines, stops);
        }
        decide();
        leaveQuestionsOfStacks(stops);
        findHeads(lines, stops);
    }

    std::vector<BoxWords> take() { return std::move(found_); }

private:
    enum class Side { unclear, before, behind };

    // Texts and boxes by turns
    struct Run {
        std::vector<Part> parts;
        Side side = Side::unclear;
        Side probable = Side::unclear; // where nothing tells it
        bool mayFollow = false; // the others of the page
    };

    static bool isBox(const Part& part) { return part.kind == Part::Kind::box; }
    static bool isText(const Part& part) { return part.kind == Part::Kind::text; }

    // Each from its left. What stands in another column may be half a line higher, so that a box is
    // in line with the text that is nearest to it.
    std::vector<std::vector<Part>> findLinesOfBoxes(
        const std::vector<PageLine>& lines, const std::vector<TabStop>& stops) const
    {
        std::vector<std::size_t> texts; // from the bottom
        double highest = 0;
        for (std::size_t i = 0; i < lines.size(); ++i)
            if (hasLetters(words_[i])) { // a sign says nothing
                texts.push_back(i);
                highest = std::max(highest, heightOf(lines[i].place));
            }
        const auto middleOfText = [&](std::size_t i) { return middleOf(lines[i].place); };
        std::ranges::stable_sort(texts, {}, middleOfText);
        const auto findTexts = [&](double bottom, double top) {
            return std::ranges::subrange(std::ranges::lower_bound(texts, bottom, {}, middleOfText),
                std::ranges::upper_bound(texts, top, {}, middleOfText));
        };
        const auto gapTo = [](const FixedRect& text, const FixedRect& box) {
            return std::max({double(text.left) - box.right, double(box.left) - text.right, 0.0});
        };
        const auto findTextsBeside = [&](const FixedRect& box) {
            return findTexts(box.bottom - highest, box.top + highest)
                | std::views::filter([&, box](std::size_t text) {
                      const FixedRect& place = lines[text].place;
                      return isBeside(place, box) && !isOver(place, box);
                  });
        };
        std::vector<double> raised; // texts right beside a box, above its middle
        for (const TabStop& stop : stops)
            if (stop.kind == TabStop::Kind::box)
                for (const std::size_t text : findTextsBeside(stop.place))
                    if (gapTo(lines[text].place, stop.place) < heightOf(lines[text].place))
                        raised.push_back(middleOfText(text) - middleOf(stop.place));
        const double usual = raised.empty() ? 0 : medianOf(std::move(raised));
        std::vector<std::pair<std::size_t, std::size_t>> boxes; // and the text of each
        for (std::size_t i = 0; i < stops.size(); ++i) {
            const FixedRect& box = stops[i].place;
            if (stops[i].kind != TabStop::Kind::box)
                continue;
            constexpr double aside = 0.05; // what a distance in the line counts to one across it
            double least = std::numeric_limits<double>::max();
            std::size_t nearest = 0;
            for (const std::size_t text : findTextsBeside(box)) {
                const double distance = std::abs(middleOfText(text) - middleOf(box) - usual)
                    + aside * gapTo(lines[text].place, box);
                if (distance < least) {
                    least = distance;
                    nearest = text;
                }
            }
            if (least < std::numeric_limits<double>::max())
                boxes.emplace_back(i, nearest);
        }
        std::ranges::stable_sort(
            boxes, std::greater{}, [&](const auto& box) { return middleOfText(box.second); });
        std::vector<std::vector<Part>> found;
        for (auto first = boxes.begin(), end = first; first != boxes.end(); first = end) {
            const FixedRect& line = lines[first->second].place;
            const double middle = middleOf(line), reach = heightOf(line) / 4;
            std::vector<Part> parts;
            for (; end != boxes.end() && middle - middleOfText(end->second) <= reach; ++end)
                parts.push_back({Part::Kind::box, end->first, stops[end->first].place});
            const std::vector<Part> own = parts;
            for (const std::size_t text : findTexts(middle - 2 * reach, middle + reach))
                if (std::ranges::none_of(
                        own, [&](const Part& box) { return isOver(lines[text].place, box.place); }))
                    parts.push_back({Part::Kind::text, text, lines[text].place});
            for (std::size_t i = 0; i < stops.size(); ++i)
                if (stops[i].kind != TabStop::Kind::box && isBeside(line, stops[i].place))
                    parts.push_back({Part::Kind::field, i, stops[i].place});
            std::ranges::stable_sort(
                parts, {}, [](const Part& part) { return centerOf(part.place); });
            found.push_back(std::move(parts));
        }
        return found;
    }

    // As the numbers of a scale below its boxes
    static bool isOver(const FixedRect& text, const FixedRect& box)
    {
        return centerOf(text) > box.left && centerOf(text) < box.right;
    }

    // The text that begins the next line, for which there was no room behind the last box. Where a
    // text stands before the first one, the order of the page has to say so.
    std::optional<std::size_t> findWrapped(
        Parts run, const std::vector<PageLine>& lines, const std::vector<TabStop>& stops) const
    {
        const Part &first = run.front(), &last = run.back();
        if (!isBox(last))
            return {};
        const double height = heightOf(last.place);
        std::optional<std::size_t> found;
        for (std::size_t i = 0; i < lines.size(); ++i) {
            const PageLine& line = lines[i];
            const double below = middleOf(last.place) - middleOf(line.place);
            const bool isNext = isBox(first) ? run.size() > 1 && below < 2 * height
                    && os::isNear(line.place.left, first.place.left, height / 2)
                                             : line.labelled == stops[last.number].number
                    && line.isBehindLabelled && line.place.left < last.place.left;
            if (isNext && below > height / 2 && !isQuestion(words_[i])
                && (!found || middleOf(line.place) > middleOf(lines[*found].place)))
                found = i;
        }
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

    // Whether a new run begins there.
    static bool areApart(Parts parts, std::size_t i)
    {
        const Part &one = parts[i - 1], &next = parts[i];
        if (one.kind != next.kind)
            return one.kind == Part::Kind::field || next.kind == Part::Kind::field;
        if (!isBox(one))
            return true;
        // The answers in two columns, and not the boxes of a scale between two words
        const bool haveTexts = i > 1 && isText(parts[i - 2]) && i + 1 < parts.size()
            && isText(parts[i + 1]) && isNear(next, parts[i + 1], 1);
        const bool areMore
            = (i > 2 && isBox(parts[i - 3])) || (i + 2 < parts.size() && isBox(parts[i + 2]));
        return haveTexts && areMore && !isNear(one, next, 1);
    }

    // Whether the last text is far from its box, and those between the boxes are near.
    static bool isTextOfOthers(Parts run)
    {
        const Part &box = run[run.size() - 2], &text = run.back();
        const double gap = gapBetween(box, text);
        return isText(text) && !isNear(box, text)
            && gap > 3 * gapBetween(run[run.size() - 4], run[run.size() - 3]);
    }

    // At fields, and at what stands in another cell.
    void cutLine(Parts parts, const std::vector<PageLine>& lines, const std::vector<TabStop>& stops)
    {
        for (std::size_t first = 0; first < parts.size();) {
            std::size_t end = first + 1;
            while (end < parts.size() && !areApart(parts, end))
                ++end;
            Run run{{parts.begin() + static_cast<std::ptrdiff_t>(first),
                parts.begin() + static_cast<std::ptrdiff_t>(end)}};
            if (end - first > 3 && isTextOfOthers(run.parts))
                run.parts.pop_back();
            const Part last = run.parts.back();
            if (const auto wrapped = findWrapped(run.parts, lines, stops))
                run.parts.push_back({Part::Kind::text, *wrapped,
                    {last.place.right, last.place.top, last.place.right, last.place.bottom}});
            if (std::ranges::any_of(run.parts, isBox)) {
                judge(run, end < parts.size() && parts[end].kind == Part::Kind::field);
                runs_.push_back(std::move(run));
            }
            first = end;
        }
    }

    // The texts between the boxes of a run, which belong to one of them for sure.
    struct Inner {
        std::size_t texts = 0, numbers = 0, remarked = 0, asking = 0;
        double height = 0;
        double toBefore = 0, toBehind = 0; // from the boxes behind and before them
    };

    Inner findInner(Parts run) const
    {
        Inner inner;
        for (std::size_t i = 1; i + 1 < run.size(); ++i)
            if (isText(run[i])) {
                const std::string& words = words_[run[i].number];
                ++inner.texts;
                inner.numbers += isNumber(words);
                inner.remarked += words.ends_with(')');
                inner.asking += isQuestion(words);
                inner.height += heightOf(run[i].place);
                inner.toBefore += gapBetween(run[i], run[i + 1]);
                inner.toBehind += gapBetween(run[i - 1], run[i]);
            }
        return inner;
    }

    static bool areNumbers(const Inner& inner)
    {
        return inner.texts > 0 && inner.numbers == inner.texts;
    }

    // What stands before the first box may as well be a question, with a remark or a sign, or say
    // what the least mark means.
    bool mayBeAnswer(const std::string& first, const Inner& inner) const
    {
        const std::string answer = findAnswer(first);
        const std::string& own = answer.empty() ? first : answer;
        return !isQuestion(first) && !isRemark(own)
            && !(own.ends_with(')') && inner.texts > 0 && inner.remarked == 0)
            && (areNumbers(inner) ? isNumber(own.substr(own.rfind(' ') + 1)) : !isNumber(answer));
    }

    // And behind the last one, the next question, a remark, or what the best mark means
    bool mayBeLastAnswer(const std::string& last, const Inner& inner) const
    {
        return !last.ends_with('?') && !isRemark(last)
            && (!areNumbers(inner) || isNumber(last.substr(0, last.find(' '))));
    }

    // On the side where each box has words of its own. Where both have some, what can be no answer
    // tells it, and then where they are nearer.
    void judge(Run& run, bool isBeforeField) const
    {
        const std::vector<Part>& parts = run.parts;
        const Part &first = parts.front(), &last = parts.back();
        const std::ptrdiff_t boxes = std::ranges::count_if(parts, isBox);
        Inner inner = findInner(parts);
        // In columns, boxes may stand well behind their words, or a little before them.
        const bool areInColumns = !isBeforeField && isText(first) && isBox(last)
            && (inner.texts == 0 || inner.toBefore <= inner.toBehind
                || gapBetween(first, parts[1]) * static_cast<double>(inner.texts)
                    < 3 * std::max(inner.toBefore, inner.height));
        const double widest = isBox(first) && isText(last) ? 4 : widestToWords;
        // As "Ill? [ ] no [ ] yes [ ]", and unlike "Yes: [ ] No: [ ]"
        const bool isAsked = isText(first) && isQuestion(words_[first.number]) && inner.texts > 0
            && inner.asking == 0;
        bool areBefore = !isAsked, areBehind = true;
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (isBox(parts[i])) {
                areBefore &= i > 0 && isText(parts[i - 1])
                    && (areInColumns || isNear(parts[i - 1], parts[i]));
                // The last of several may have a field to write its words into, or none.
                areBehind &= i + 1 < parts.size()
                    ? isText(parts[i + 1]) && isNear(parts[i], parts[i + 1], widest)
                    : inner.texts > 0
                        && (isBeforeField || (!areBefore && inner.texts > 1)
                            || inner.toBehind * 4 < inner.toBefore);
            }
        // As "Own car   [ ] Plate ___", where boxes of several lines stand below each other
        if (boxes == 1 && isBeforeField && isText(first) && isText(last) && areBehind
            && !isQuestion(words_[first.number])
            && words_[last.number].find(',') == std::string::npos)
            return;
        if (areBefore != areBehind) {
            run.side = areBefore ? Side::before : Side::behind;
            return;
        }
        if (!areBefore)
            return;
        const bool mayBeFirst = mayBeAnswer(words_[first.number], inner);
        const bool mayBeLast = isBox(last) || mayBeLastAnswer(words_[last.number], inner);
        if (boxes == 1)
            inner = {1, 0, 0, 0, heightOf(last.place), gapBetween(first, parts[1]),
                gapBetween(parts[1], last)};
        constexpr double clearly = 2;
        const bool isNearBefore = inner.toBefore * clearly < inner.toBehind;
        if (mayBeFirst != mayBeLast)
            run.side = mayBeFirst ? Side::before : Side::behind;
        else if (inner.toBehind * clearly < inner.toBefore)
            run.side = Side::behind;
        // Boxes wider than their squares stand a little apart from the words behind them, too.
        else if ((isNearBefore && inner.toBehind > inner.height)
            || !findAnswer(words_[first.number]).empty())
            run.side = Side::before;
        run.mayFollow = true;
        if (boxes > 1
            && (isBeforeField ? words_[last.number].find(',') != std::string::npos : !isNearBefore))
            run.probable = Side::behind;
    }

    // What the words of a run leave open is as on the rest of the page.
    void decide()
    {
        std::ptrdiff_t behind = 0; // less those before
        for (const Run& run : runs_)
            if (run.side != Side::unclear)
                behind += (run.side == Side::behind ? 1 : -1)
                    * std::ranges::count_if(run.parts, isBox);
        for (Run& run : runs_) {
            if (run.side == Side::unclear && run.mayFollow)
                run.side = behind > 0 ? Side::behind : behind < 0 ? Side::before : run.probable;
            if (run.side != Side::unclear)
                addWords(run);
        }
    }

    void addWords(const Run& run)
    {
        const std::vector<Part>& parts = run.parts;
        const bool areBefore = run.side == Side::before;
        std::optional<std::size_t> question;
        if (!areBefore && isText(parts[0]) && !isRemark(words_[parts[0].number])
            && (std::ranges::count_if(parts, isBox) > 1 || isQuestion(words_[parts[0].number])))
            question = parts[0].number;
        for (std::size_t i = 0; i < parts.size(); ++i)
            if (isBox(parts[i]) && (areBefore || i + 1 < parts.size()))
                found_.push_back(
                    {parts[i].number, parts[areBefore ? i - 1 : i + 1].number, question});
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
            const bool isNext = !heads.empty() && !places.empty()
                && std::ranges::none_of(texts,
                    [&](const Heads& between) { // as the next question
                        const double middle = middleOf(lines[between[0]].place);
                        return middle < last[0].bottom && middle > places[0].top;
                    })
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
        constexpr double widest = 5; // within a column, to the height of the boxes
        std::vector<double> starts; // where the boxes of each column begin
        std::vector<std::size_t> columns; // of each box
        std::set<std::string> own;
        double end = 0; // of the last one, with its words
        for (std::size_t i = 0; i < boxes.size(); ++i) {
            const std::string& answer = words_[boxes[i]->line];
            const FixedRect &box = places[i], &text = lines[boxes[i]->line].place;
            const double start = std::min(box.left, text.left);
            if (starts.empty() || own.contains(answer) || start - end > widest * heightOf(box)) {
                starts.push_back(start);
                own.clear();
            }
            own.insert(answer);
            columns.push_back(starts.size() - 1);
            end = std::max(box.right, text.right);
        }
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
            // Or they stand in the middle of their columns.
            heads.clear();
            for (const std::size_t text : *row)
                if (centerOf(lines[text].place) > starts[0])
                    heads.push_back(text);
            bool areInMiddle = heads.size() == starts.size();
            for (std::size_t k = 1; k < heads.size() && areInMiddle; ++k)
                areInMiddle = lines[heads[k - 1]].place.right < starts[k]
                    && centerOf(lines[heads[k]].place) > starts[k];
            if (!areInMiddle)
                continue;
            Heads ofBoxes;
            for (const std::size_t column : columns)
                ofBoxes.push_back(heads[column]);
            return ofBoxes;
        }
        return {};
    }

    const std::vector<std::string>& words_;
    std::vector<Run> runs_;
    std::vector<BoxWords> found_;
};

}

std::vector<BoxWords> findWordsOfBoxes(const std::vector<PageLine>& lines,
    const std::vector<std::string>& wordsOfLines, const std::vector<TabStop>& stops)
{
    return Rows{lines, wordsOfLines, stops}.take();
}

}
