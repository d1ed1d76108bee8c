/*
 * Moves the texts of questionnaires so that each question stands in one line right before its own
 * answer boxes. Rows of boxes with equal answers are stacked into columns, and columns beside each
 * other form a group. For each group the nearby lines are shared out among the rows, first those
 * on the left and, failing that, those on the right, and the split with the least misfit wins.
 * Only the places in the caller's texts change; the lines are joined once at the start and keep
 * the old positions. Upwards is the direction in which y grows.
 */
#include "system/reading/questionnaires.h"

#include "system/reading/reading_order.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace os {
namespace {

// Stands both for a split that can't be had and, with its sign, for an open margin. Adding a
// finite miss leaves it infinite, so comparing with == is exact.
constexpr double never = std::numeric_limits<double>::infinity();

// The boxes that answer one question, from the left, with their words.
struct Answers {
    // Reaches from the first box or word to the last. The top is raised to that of the highest
    // box, while the bottom stays that of the first part.
    FixedRect place;
    std::string words; // none where these stand above the column
    std::size_t count = 0; // of the boxes
};

// Below each other, from the top.
struct AnswerColumn {
    std::vector<Answers> rows;
    double left = 0, right = 0;
};

// Which line of a question its answers stand beside.
enum class Beside { first, middle, last };

// Keeps references to the texts and the stops, so both must outlive it. PageLine pointers in parts
// and questions point into lines_, which therefore must not be changed after construction.
class Questionnaire {
public:
    Questionnaire(PageTexts& texts, const std::vector<TabStop>& stops)
        : texts_{texts}
        , stops_{stops}
        , lines_{joinTextsFromTop(texts, stops)}
    {
    }

    // Relies on columns_ being sorted by their left edge. A group ends at the first column that
    // isn't beside its first one, so a column lower on the page that sorts between two others
    // separates them.
    void run()
    {
        findColumns();
        for (std::size_t first = 0, end = 0; first < columns_.size(); first = end) {
            end = first + 1;
            while (end < columns_.size() && isBesideColumn(columns_[first], columns_[end]))
                ++end;
            gather(first, end);
        }
    }

private:
    using Question = std::vector<const PageLine*>; // its lines, from the top

    // A null text means a stop, and isBox then tells a box from a field. A field must stay in the
    // row, since it breaks a series of answers.
    struct Part {
        FixedRect place;
        const PageLine* text = nullptr; // or else a box or a field
        bool isBox = false;
    };

    static double gapBetween(const Part& left, const Part& right)
    {
        return double(right.place.left) - left.place.right;
    }

    // Makes one row of parts from each row of stops that has two boxes or more. Each text beside
    // at least one of those boxes is added once, however many boxes it is beside. Sorting by the
    // left edge then makes boxes and words alternate, which findAnswers needs to take them in
    // pairs.
    std::vector<std::vector<Part>> findRowsOfBoxes() const
    {
        std::vector<std::vector<Part>> rows;
        for (const StopRow& row : findRows(stops_)) {
            std::vector<Part> parts;
            for (const std::size_t i : row)
                parts.push_back({stops_[i].place, nullptr, stops_[i].kind == TabStop::Kind::box});
            if (std::ranges::count_if(parts, &Part::isBox) < 2)
                continue;
            for (const PageLine& line : lines_)
                if (std::ranges::any_of(row, [&](std::size_t i) {
                        return stops_[i].kind == TabStop::Kind::box
                            && isBeside(line.place, stops_[i].place);
                    }))
                    parts.push_back({line.place, &line});
            std::ranges::stable_sort(parts, {}, [](const Part& part) { return part.place.left; });
            rows.push_back(std::move(parts));
        }
        return rows;
    }

    // With the words of each box behind it, or else before it.
    std::vector<Answers> findAnswers(const std::vector<Part>& row, bool areBehind) const
    {
        // Tries pairs from each part on. In "Smoker? [ ] yes [ ] no" with the words behind, the
        // pair at 0 fails because a text comes first, so i becomes 1; from there two pairs fit and
        // i ends at 5.
        std::vector<Answers> found;
        for (std::size_t i = 0; i + 1 < row.size();) {
            Answers answers{row[i].place};
            for (; i + 1 < row.size(); i += 2) {
                const Part &box = row[areBehind ? i : i + 1], &word = row[areBehind ? i + 1 : i];
                // The limit holds within a pair only: with words 10 high, a word may begin up to
                // 12 from its box, but the next pair may stand much farther away.
                if (!box.isBox || !word.text
                    || gapBetween(row[i], row[i + 1]) > farthestWord * heightOf(word.place))
                    break;
                // The line break keeps the words apart, so that "a" and "bc" don't compare equal
                // to "ab" and "c".
                answers.words += word.text->words + '\n';
                answers.place.right = row[i + 1].place.right;
                answers.place.top = std::max(answers.place.top, box.place.top);
                ++answers.count;
            }
            // A single box with its word is no choice between answers and is dropped, but i has
            // already moved past it.
            if (answers.count > 1)
                found.push_back(std::move(answers));
            // Without a pair the inner loop leaves i as it was, so this step is what lets the
            // outer loop end.
            if (answers.count == 0)
                ++i;
        }
        return found;
    }

    // Boxes without a text between them, below heads as "Yes" and "No".
    std::vector<Answers> findBareAnswers(const std::vector<Part>& row) const
    {
        // Collects series of boxes that directly follow each other. With boxes 10 high, a gap of
        // 49 continues a series and one of 50 ends it, as does a text or a field between. The
        // words stay empty, so such answers are compared by count and position alone.
        std::vector<Answers> found;
        for (std::size_t first = 0, end = 0; first < row.size(); first = end) {
            end = first + 1;
            while (end < row.size() && row[end - 1].isBox && row[end].isBox
                && gapBetween(row[end - 1], row[end]) < 5 * heightOf(row[end].place))
                ++end;
            if (end - first > 1)
                found.push_back({{row[first].place.left, row[first].place.top,
                                     row[end - 1].place.right, row[first].place.bottom},
                    {}, end - first});
        }
        return found;
    }

    // Those in which at least two questions have the same answers.
    void findColumns()
    {
        // Index 0 is for words before their boxes, 1 for words behind them and 2 for boxes without
        // words. The same boxes may be found in the first two ways, so only one of these is kept
        // at the end.
        std::vector<AnswerColumn> columns[3];
        std::size_t boxes[3] = {};
        const std::vector<std::vector<Part>> rows = findRowsOfBoxes();
        for (std::size_t kind = 0; kind < std::size(columns); ++kind) {
            std::vector<AnswerColumn>& all = columns[kind];
            for (const std::vector<Part>& row : rows)
                for (Answers& answers :
                    kind == 2 ? findBareAnswers(row) : findAnswers(row, kind == 1)) {
                    // Compares with the lowest row so far of each column, so a column may be long
                    // as long as its steps are short. With answers 10 high, a row 75 further down
                    // still joins, and one 80 further down begins a column of its own.
                    const auto column = std::ranges::find_if(all, [&](const AnswerColumn& one) {
                        const Answers& above = one.rows.back();
                        return above.words == answers.words && above.count == answers.count
                            && isNear(
                                above.place.left, answers.place.left, heightOf(answers.place) / 2)
                            && middleOf(above.place) - middleOf(answers.place)
                            < farthest * heightOf(answers.place);
                    });
                    (column == all.end() ? all.emplace_back() : *column)
                        .rows.push_back(std::move(answers));
                }
            // One row alone could be any boxes in a line, so it is kept only where a question
            // clearly follows it. This has to come before the boxes are counted, or such rows
            // would weigh in the choice below.
            std::erase_if(all, [&](const AnswerColumn& column) {
                return column.rows.size() < 2
                    && !(kind == 1 && isBeforeQuestion(column.rows[0].place));
            });
            for (AnswerColumn& column : all) {
                column.left = column.rows.front().place.left;
                for (const Answers& answers : column.rows) {
                    column.left = std::min(column.left, double(answers.place.left));
                    column.right = std::max(column.right, double(answers.place.right));
                    boxes[kind] += answers.count;
                }
            }
        }
        // The reading that explains more boxes wins, and words behind win a tie. In two close rows
        // of "[ ] yes [ ] no [ ] maybe" that reading has 6 boxes, while "yes [ ]" and "no [ ]"
        // give the other just 4.
        columns_ = std::move(columns[boxes[1] >= boxes[0]]);
        std::ranges::move(columns[2], std::back_inserter(columns_));
        // Both run and gather take the neighbour in this list for the neighbour on the page.
        std::ranges::stable_sort(columns_, {}, &AnswerColumn::left);
    }

    // As in "[ ] yes [ ] no  Do you smoke?", with nothing else in the line
    bool isBeforeQuestion(const FixedRect& answers) const
    {
        // Ends up as the rightmost line beside the answers. The words of the boxes are among the
        // lines looked at, but they begin right of the first box and so don't count as a text
        // before it.
        const PageLine* last = nullptr;
        for (const PageLine& line : lines_)
            if (isBeside(line.place, answers)) {
                if (line.place.left < answers.left)
                    return false;
                last = !last || last->place.left < line.place.left ? &line : last;
            }
        // The question must not have other answers: neither boxes below it, nor a stop to the left
        // of these answers or behind where the question begins.
        return last && last->last == '?' && last->place.left > answers.right
            && std::ranges::none_of(stops_, [&](const TabStop& stop) {
                   return isQuestionAbove(last->place, stop)
                       || (isBeside(last->place, stop.place)
                           && (stop.place.left < answers.left
                               || stop.place.left > last->place.left));
               });
    }

    // True where the two overlap in height. Columns from 700 down to 600 and from 650 down to 550
    // do, as 700 > 550 and 650 > 600; columns that merely touch don't.
    static bool isBesideColumn(const AnswerColumn& one, const AnswerColumn& other)
    {
        return one.rows.front().place.top > other.rows.back().place.bottom
            && other.rows.front().place.top > one.rows.back().place.bottom;
    }

    // The lines between two columns, or a column and the margin, without the captions of fields and
    // the words of boxes in other rows.
    Question findLines(const AnswerColumn& column, double left, double right, bool areBehind) const
    {
        // Keeps the order of lines_, from the top, which divide depends on.
        Question found;
        const double top = column.rows.front().place.top, bottom = column.rows.back().place.bottom;
        for (const PageLine& line : lines_) {
            const FixedRect& place = line.place;
            const double height = heightOf(place);
            // Whether a line belongs to a stop rather than to a question. A field beside it
            // settles this when looking on the left. On the right, a field is let pass if the text
            // begins before it and it is in a row of this column.
            const auto isItsStop = [&](const TabStop& stop) {
                if (!isBeside(place, stop.place))
                    return false;
                const double gap = double(place.left) - stop.place.right;
                const auto isOfRow
                    = [&](const Answers& answers) { return isBeside(answers.place, stop.place); };
                if (stop.kind == TabStop::Kind::field)
                    return !areBehind || gap > -height / 2
                        || std::ranges::none_of(column.rows, isOfRow);
                // Behind a box of the column's own rows a text may well be the question, so
                // closeness counts against it only for boxes of other rows.
                return (gap > -height / 2 && gap < farthestWord * height
                    && std::ranges::none_of(column.rows, isOfRow));
            };
            if (place.left > left - height / 2 && place.right < right + height / 2
                && place.bottom < top + mostLines * height
                && place.top > bottom - mostLines * height
                && std::ranges::none_of(stops_, isItsStop))
                found.push_back(&line);
        }
        return found;
    }

    // As in "The food  bad [ ] [ ] [ ] good", which ends with no question
    bool hasTextBefore(const AnswerColumn& column) const
    {
        return std::ranges::any_of(column.rows, [&](const Answers& answers) {
            return std::ranges::any_of(lines_, [&](const PageLine& line) {
                return isBeside(line.place, answers.place) && line.place.right < answers.place.left
                    && !isItemNumber(line.words);
            });
        });
    }

    struct Division {
        std::vector<Question> questions; // of each row; empty for none
        double miss = never; // in lines
    };

    // Gives each row its lines, one question after the other.
    static Division divide(const AnswerColumn& column, const Question& lines, Beside beside)
    {
        // Finds the cheapest split step by step: miss[r][e] is the least miss when the first r
        // rows have taken lines up to e, and start[r][e] is where the last of these questions
        // begins. A question begins where the one above it ended, so no line between two questions
        // is left out.
        const std::size_t rows = column.rows.size(), count = lines.size();
        // For the first rows, and as many lines
        std::vector<std::vector<double>> miss(rows + 1, std::vector<double>(count + 1, never));
        std::vector<std::vector<std::size_t>> start(rows + 1, std::vector<std::size_t>(count + 1));
        const auto isNext = [](const PageLine* line, const PageLine* next) {
            const double height = heightOf(next->place);
            return isNear(line->place.bottom, next->place.top, 0.6 * height)
                && isNear(line->place.left, next->place.left, height)
                && std::abs(heightOf(line->place) - height) < 0.15 * height;
        };
        // The right edge of the widest reaching line stands for the margin at which the texts were
        // broken.
        double right = std::numeric_limits<double>::lowest();
        for (const PageLine* line : lines)
            right = std::max(right, double(line->place.right));
        // Whether a text goes on there: its next word had no room, or isn't the first of a
        // sentence.
        const auto isWithin = [&](std::size_t i) {
            if (i == 0 || i >= count || !isNext(lines[i - 1], lines[i]))
                return false;
            const PageLine &line = *lines[i - 1], &next = *lines[i];
            // With the margin at 300, a line ending at 280 and 10 high, a next word 25 wide had no
            // room, as 280 + 3 + 25 is 308. One 15 wide would have ended at 298, so the break
            // there was meant.
            return next.beginsInSentence
                || (line.isLong
                    && std::string_view{".:?!"}.find(line.last) == std::string_view::npos
                    && line.place.right + 0.3 * heightOf(line.place) + next.firstWord > right);
        };
        constexpr double torn = 0.8; // a text that goes on, or else two in one
        // What is above or below them all is for none.
        for (std::size_t end = 0; end <= count; ++end)
            miss[0][end] = isWithin(end) ? torn : 0;
        for (std::size_t row = 0; row < rows; ++row) {
            const double middle = middleOf(column.rows[row].place);
            for (std::size_t first = 0; first < count; ++first) {
                if (miss[row][first] == never)
                    continue;
                double joined = 0;
                for (std::size_t end = first + 1; end <= count && end - first <= mostLines; ++end) {
                    // Longer questions from the same first line would contain this gap, too, so
                    // none of them needs a try.
                    if (end - first > 1 && !isNext(lines[end - 2], lines[end - 1]))
                        break;
                    joined += end - first > 1 && !isWithin(end - 1) ? torn : 0;
                    const double upper = middleOf(lines[first]->place);
                    const double lower = middleOf(lines[end - 1]->place);
                    const double own = beside == Beside::first ? upper
                        : beside == Beside::last               ? lower
                                                               : (upper + lower) / 2;
                    const double height = heightOf(lines[first]->place);
                    const double aside = std::abs(own - middle) / height;
                    // Goes on rather than stopping, since more lines may bring the question
                    // nearer. If its last line is to be beside a row at 96, lines at 120, 108 and
                    // 96 miss by 2.4, 1.2 and 0 heights, so only all three together fit.
                    if (aside > 0.7)
                        continue;
                    const double all = miss[row][first] + aside + joined
                        + (lines[first]->beginsInSentence && first > 0 ? 1 : 0);
                    if (all < miss[row + 1][end]) {
                        miss[row + 1][end] = all;
                        start[row + 1][end] = first;
                    }
                }
            }
        }
        Division best;
        std::size_t last = 0;
        // Lines below the last question may stay unused, but leaving one that directly follows
        // costs as much as a torn text. On a tie the shorter question stays.
        for (std::size_t end = 1; end <= count; ++end) {
            const double all
                = miss[rows][end] + (end < count && isNext(lines[end - 1], lines[end]) ? 0.8 : 0);
            if (all < best.miss) {
                best.miss = all;
                last = end;
            }
        }
        // Returned with an infinite miss and without questions. The sum in gather is then infinite
        // as well, so nobody looks up a row in it.
        if (best.miss == never)
            return best;
        best.questions.resize(rows);
        // Walks back from the last row, as start tells only where the question ending at a given
        // line began.
        for (std::size_t row = rows; row > 0; --row) {
            const std::size_t first = start[row][last];
            best.questions[row - 1].assign(lines.begin() + static_cast<std::ptrdiff_t>(first),
                lines.begin() + static_cast<std::ptrdiff_t>(last));
            last = first;
        }
        return best;
    }

    // Expects columns that are beside each other, from firstColumn up to but without endColumn.
    void gather(std::size_t firstColumn, std::size_t endColumn)
    {
        for (const bool areBehind : {false, true}) {
            // A text before the answers that couldn't be split among them still shows that they
            // have their words there, so what is behind is left alone.
            if (areBehind && hasTextBefore(columns_[firstColumn]))
                return;
            std::vector<Division> best;
            double least = never;
            // All columns of a group have to agree on one way. If one of them can't be divided,
            // the whole sum is infinite and that way is out.
            for (const Beside beside : {Beside::first, Beside::middle, Beside::last}) {
                std::vector<Division> all;
                double miss = 0;
                for (std::size_t i = firstColumn; i < endColumn; ++i) {
                    const double left = areBehind ? columns_[i].right
                        : i > firstColumn         ? columns_[i - 1].right
                                                  : -never;
                    const double right = !areBehind ? columns_[i].left
                        : i + 1 < endColumn         ? columns_[i + 1].left
                                                    : never;
                    all.push_back(divide(
                        columns_[i], findLines(columns_[i], left, right, areBehind), beside));
                    miss += all.back().miss;
                }
                // The small margin keeps rounding from deciding. Questions of one line have the
                // same middle in all three ways, so the first one stays.
                if (miss < least - 0.01) {
                    least = miss;
                    best = std::move(all);
                }
            }
            if (best.empty())
                continue;
            // A single line on the left already stands before its answers, and boxes without words
            // keep their question as it is. What is behind has to move in any case.
            for (std::size_t i = firstColumn; i < endColumn; ++i)
                for (std::size_t row = 0; row < columns_[i].rows.size(); ++row)
                    if (const Question& question = best[i - firstColumn].questions[row];
                        areBehind || (question.size() > 1 && !columns_[i].rows[row].words.empty()))
                        move(question, columns_[i].rows[row].place,
                            areBehind && i > firstColumn ? columns_[i - 1].right : -never);
            // A split on the left ends the search even if it moved nothing.
            return;
        }
    }

    // Into one line before the answers, and behind what ends on the left.
    void move(const Question& question, const FixedRect& answers, double start)
    {
        // The question has at least one line, since divide never gives a row fewer.
        const FixedRect& first = question.front()->place;
        const double height = heightOf(first), middle = middleOf(answers);
        double width = 0, widest = 0;
        for (const PageLine* line : question) {
            const double own = double(line->place.right) - line->place.left;
            width += own;
            widest = std::max(widest, own);
        }
        const bool isBefore = first.right < answers.left + height;
        const double end = answers.left - height / 4;
        double left = isBefore ? first.left : std::max(end - widest, start + height);
        // Lines of 200 and 100 put one after the other need 300. With left at 50 and answers at
        // 300 there is room for 200, the widest line, so each text shrinks to two thirds and the
        // last ends at 250. The lower bound of 1 avoids a division by zero.
        const double scale = std::min(widest, end - left) / std::max(width, 1.0);
        for (const PageLine* line : question)
            for (const std::size_t text : line->texts) {
                FixedRect& place = texts_.places[text];
                // Taken from the old width, so it must come before place is overwritten. All texts
                // get the same middle and height and touch each other, which puts them in one
                // line.
                const double next = left + scale * (double(place.right) - place.left);
                place = {static_cast<Fixed>(left), static_cast<Fixed>(middle + height / 2),
                    static_cast<Fixed>(next), static_cast<Fixed>(middle - height / 2)};
                left = next;
            }
    }

    static constexpr double farthest = 8; // from one row to the next, in heights
    static constexpr double farthestWord = 1.2; // from its box, in heights
    static constexpr std::size_t mostLines = 6; // of a question

    PageTexts& texts_;
    const std::vector<TabStop>& stops_;
    std::vector<PageLine> lines_; // from the top
    std::vector<AnswerColumn> columns_; // from the left
};

}

void gatherQuestions(PageTexts& texts, const std::vector<TabStop>& stops)
{
    constexpr std::size_t most = 2000; // each line is tried with each row of boxes
    // Larger pages keep their texts where they are.
    if (texts.places.size() + stops.size() > most)
        return;
    Questionnaire{texts, stops}.run();
}

}
