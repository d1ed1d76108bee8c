/*
 * Names boxes from two sources: the words beside them, with a question and the head of a column,
 * and the texts of their columns, with what is heard before them. Both are found first, and the
 * lines they use are marked as answers, so that only other lines can be taken for the text before
 * a stop. Names from columns are written last and replace the question and answer from words where
 * a box has both. Lines have two places here, the one they were read with and one drawn together
 * from their texts in a copy.
 */
#include "system/reading/box_names.h"

#include "system/reading/box_heads.h"
#include "system/reading/box_words.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <unordered_set>
#include <utility>

namespace os {
namespace {

// Whether a row of boxes stands between this text and another one, as between "never" and "always",
// which are no captions.
bool isEndOfScale(const PageLine& line, const std::vector<PageLine>& lines,
    const std::vector<TabStop>& stops, const std::vector<BoxHead>& heads)
{
    const auto isInRow = [&](const FixedRect& place) {
        return std::abs(middleOf(place) - middleOf(line.place)) < heightOf(line.place) / 2;
    };
    bool hasBoxBefore = false, hasBoxBehind = false;
    double left = line.place.left, right = line.place.right; // of the row's boxes and this text
    for (const BoxHead& box : heads)
        if (const FixedRect& place = stops[box.stop].place; isInRow(place)) {
            (place.left < line.place.left ? hasBoxBefore : hasBoxBehind) = true;
            // With "never" at 10 to 40, boxes from 50 to 80 and "always" at 90 to 120, the span is
            // 10 to 80 for "never" and 50 to 120 for "always", and each finds the other outside of
            // it.
            left = std::min(left, double(place.left));
            right = std::max(right, double(place.right));
        }
    // Boxes on both sides, or none, make it no end.
    if (hasBoxBefore == hasBoxBehind)
        return false;
    bool hasOtherEnd = false;
    for (const PageLine& other : lines)
        if (&other != &line && isInRow(other.place)) {
            // In "Pain: never [ ] [ ] always", the word "never" is within the span of "Pain:",
            // which therefore stays free to be the question.
            if (other.place.left > left && other.place.right < right)
                return false; // that is the end, and this one says what the row is for
            hasOtherEnd |= hasBoxBehind ? other.place.left >= right : other.place.right <= left;
        }
    // A further stop in the row, outside of the span, means that this is more than a scale.
    return hasOtherEnd && std::ranges::none_of(stops, [&](const TabStop& stop) {
        return isInRow(stop.place) && (stop.place.left > right || stop.place.right < left);
    });
}

// Whether each line says what boxes are for.
std::vector<bool> findAnswers(const ReadPage& read, const std::vector<TabStop>& stops,
    const std::vector<BoxWords>& boxes, const std::vector<BoxHead>& heads)
{
    std::vector<bool> isAnswer(read.lines.size());
    for (const BoxWords& box : boxes)
        isAnswer[box.line] = true;
    // Heads are known by the numbers of single texts and not of lines, so one such text is enough
    // to mark its line.
    std::unordered_set<std::size_t> textsOfHeads;
    for (const BoxHead& head : heads)
        textsOfHeads.insert(head.texts.begin(), head.texts.end());
    for (std::size_t i = 0; i < read.lines.size(); ++i)
        if (std::ranges::any_of(
                read.lines[i].texts, [&](std::size_t text) { return textsOfHeads.contains(text); })
            || isEndOfScale(read.lines[i], read.lines, stops, heads))
            isAnswer[i] = true;
    return isAnswer;
}

// The line that is heard last before each stop, other than those.
std::vector<std::optional<std::size_t>> findTextsBefore(
    const ReadPage& read, const std::vector<TabStop>& stops, const std::vector<bool>& isAnswer)
{
    std::vector<std::pair<TextPlace, std::size_t>> others;
    for (std::size_t i = 0; i < read.lines.size(); ++i)
        if (!isAnswer[i])
            others.emplace_back(read.places[i], i);
    std::ranges::stable_sort(
        others, [](const auto& one, const auto& other) { return one.first < other.first; });
    std::vector<std::optional<std::size_t>> last(stops.size());
    auto next = others.begin();
    for (std::size_t i = 0; i < stops.size(); ++i) {
        // Stops and sorted texts both go forward, so one pass is enough. A stop with no new text
        // before it keeps that of the stop before, and it stays empty until a first text comes.
        if (i > 0)
            last[i] = last[i - 1];
        for (; next != others.end() && next->first < TextPlace{i, true, true}; ++next)
            last[i] = next->second;
    }
    return last;
}

// As "Smoker" and unlike a paragraph
bool asks(const std::string& text)
{
    constexpr std::size_t longest = 100;
    // The length is in bytes, so letters of several bytes reach it sooner. An empty text passes,
    // too.
    return text.size() < longest && !text.ends_with('.');
}

// All from a text to the one after them
bool areBoxes(const std::vector<TabStop>& stops, const TextPlace& from, std::size_t end)
{
    // For a text after stop 4 and a box at 7, stops 5 and 6 have to be boxes. With none between
    // them it is true.
    for (std::size_t i = from.stop + (from.isAfter ? 1 : 0); i < end; ++i)
        if (stops[i].kind != TabStop::Kind::box)
            return false;
    return true;
}

// Where the first of the boxes beside each other begins, with its words.
std::vector<double> findStarts(const std::vector<PageLine>& lines,
    const std::vector<TabStop>& stops, const std::vector<BoxWords>& boxes)
{
    constexpr double widest = 5; // between them, to their height
    std::vector<const BoxWords*> ofStops(stops.size());
    for (const BoxWords& box : boxes)
        ofStops[box.stop] = &box;
    // Stops without words keep 0, which says nothing about their place.
    std::vector<double> starts(stops.size());
    for (const StopRow& row : findRows(stops)) {
        double start = 0;
        std::optional<double> end;
        for (const std::size_t i : row)
            if (ofStops[i]) {
                const FixedRect &box = stops[i].place, &text = lines[ofStops[i]->line].place;
                const double left = std::min(box.left, text.left);
                // With a box 10 high and the last words ending at 100, one that begins at 150
                // still belongs to them, and one at 151 starts anew.
                if (!end || left - *end > widest * heightOf(box))
                    start = left;
                starts[i] = start;
                end = std::max(box.right, text.right);
            }
    }
    return starts;
}

// The next line above a box that begins with these
std::optional<std::size_t> findQuestionAbove(const std::vector<PageLine>& lines,
    const std::vector<bool>& isAnswer, const FixedRect& box, double start)
{
    // The lowest of those that fit is taken. As the start is that of the whole group, "no" in "[ ]
    // yes [ ] no" finds the question above the first box, too.
    std::optional<std::size_t> found;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const FixedRect& place = lines[i].place;
        if (!isAnswer[i] && middleOf(place) > box.top
            && std::abs(place.left - start) < 3 * heightOf(place)
            && (!found || middleOf(place) < middleOf(lines[*found].place)))
            found = i;
    }
    return found;
}

std::string joinQuestion(std::string question, const std::string& answer)
{
    // "Smoker?" and "yes" become "Smoker? yes", and "Sex" and "female" become "Sex. female". In
    // "St. Mary" letters follow the last mark, so it gets a full stop, while "Name: *" gets none.
    const std::size_t mark = question.find_last_of(".:?!");
    const bool isClosed = question.ends_with("؟")
        || (mark != question.npos && !hasLetters(question.substr(mark))); // but a sign, maybe
    if (!question.empty())
        question += isClosed ? " " : ". ";
    return question + answer;
}

}

std::string BoxName::getWhole() const
{
    return joinQuestion(question, answer);
}

std::vector<BoxName> findNamesOfBoxes(const PageTexts& texts, const ReadPage& read,
    const std::vector<TabStop>& stops, const std::function<std::string(std::size_t)>& getParagraph)
{
    std::vector<std::string> words;
    for (const PageLine& line : read.lines) {
        words.emplace_back();
        for (const std::size_t text : line.texts)
            words.back() += text < texts.words.size() ? texts.words[text] : ""; // or a link
    }
    // A copy, as findAnswers and the names from heads still use the places in read.lines. Texts
    // that are not beside the first one don't widen the place, and a line needs at least one text.
    std::vector<PageLine> lines = read.lines;
    for (PageLine& line : lines) { // where they begin to be seen, and not where they were read
        line.place = texts.places[line.texts.front()];
        for (const std::size_t text : line.texts) {
            const FixedRect& place = texts.places[text];
            if (isBeside(place, line.place))
                line.place = {std::min(line.place.left, place.left),
                    std::max(line.place.top, place.top), std::max(line.place.right, place.right),
                    std::min(line.place.bottom, place.bottom)};
        }
    }
    // The order matters: heads are only sought where words are missing, answers need both, and the
    // texts before the stops need the answers.
    const std::vector<BoxWords> boxes = findWordsOfBoxes(lines, words, stops);
    const std::vector<BoxHead> heads = findHeadsOfBoxes(texts, stops, boxes);
    const std::vector<bool> isAnswer = findAnswers(read, stops, boxes, heads);
    const std::vector<std::optional<std::size_t>> last = findTextsBefore(read, stops, isAnswer);
    const std::vector<double> starts = findStarts(lines, stops, boxes);
    // How many boxes have the same answer, as "yes" below several questions.
    std::map<std::string, std::size_t> answers;
    for (const BoxWords& box : boxes)
        ++answers[getParagraph(box.line)];
    std::vector<BoxName> names(stops.size());
    for (const BoxWords& box : boxes) {
        std::string question = box.question ? getParagraph(*box.question) : "";
        // What stands in one line with them may end the question of another column.
        const std::string before = last[box.stop] ? getParagraph(*last[box.stop]) : "";
        // The question beside a box only counts if it is also what is heard last before it.
        // Paragraphs are compared, as two lines of one have different numbers.
        if (before != question)
            question.clear();
        // If "yes" stands at two boxes, and "Smoker" is right above the group with only boxes in
        // between, this one becomes "Smoker. yes". An answer that occurs once gets no question
        // this way.
        const std::string answer = getParagraph(box.line);
        // One that others have, too, says nothing alone, wherever the question stands.
        if (question.empty() && answers[answer] > 1
            && (before.ends_with('?')
                || (last[box.stop] && asks(before)
                    && areBoxes(stops, read.places[*last[box.stop]], box.stop)
                    && last[box.stop]
                        == findQuestionAbove(
                            lines, isAnswer, stops[box.stop].place, starts[box.stop]))))
            question = before;
        // What is asked below the head of a column belongs to no table of that, and another head
        // asks nothing.
        bool hasHead = box.head.has_value();
        if (hasHead && last[box.stop]) {
            // With the bottom of the head at 700 and the middle of the box at 600, a text from 645
            // to 655 stands between them and takes the head away. One from 595 to 607 is in line
            // with the box, and the head stays.
            const FixedRect &head = lines[*box.head].place, &asked = lines[*last[box.stop]].place;
            hasHead
                = middleOf(asked) > head.bottom || asked.bottom < middleOf(stops[box.stop].place);
            if (std::abs(middleOf(asked) - middleOf(head)) < heightOf(head) / 2)
                question.clear();
        }
        // The line is kept even if the loop over the heads replaces the other two.
        names[box.stop].line = box.line;
        names[box.stop].question = std::move(question);
        names[box.stop].answer = hasHead ? joinQuestion(words[*box.head], answer) : answer;
    }
    for (const BoxHead& box : heads) {
        const FixedRect& place = stops[box.stop].place;
        std::string question, head;
        if (last[box.stop]) {
            question = getParagraph(*last[box.stop]);
            const FixedRect& before = read.lines[*last[box.stop]].place;
            // A text in line with the box, ending before its center, names the row. Any other has
            // to end with a question mark to be kept.
            const bool isOfRow = std::abs(middleOf(before) - middleOf(place)) < heightOf(before) / 2
                && before.right < centerOf(place);
            if (!isOfRow && !question.ends_with('?'))
                question.clear();
        }
        // The texts come from the top, so a head of two lines is read in its order.
        for (const std::size_t text : box.texts)
            head.append(head.empty() ? "" : " ").append(texts.words[text]);
        names[box.stop].question = std::move(question);
        names[box.stop].answer = std::move(head);
    }
    return names;
}

}
