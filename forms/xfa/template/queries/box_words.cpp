/*
 * Finds the words that belong to a box on a form: its answer, such as "yes", and the question it
 * answers. BoxNamer works on the sketched parts around the box and the reading of them that
 * XFASurroundings provides. GetWordsOfBox asks getName first and findQuestion after it, because
 * getName notes in isWhole_ whether the name already contains the question. Positions grow to the
 * right and downwards, and the limits in the methods are distances between parts on that scale.
 */
#include "forms/xfa/template/queries/box_words.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surroundings.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

namespace {

class BoxNamer : public XFASurroundings {
public:
    using XFASurroundings::XFASurroundings;

    // Tries the running text first, then the turns that texts and boxes take in the line, then the
    // answer from the reading, and the heads last. An empty result means that no words could be
    // told to be the box's.
    xqString getName()
    {
        if (const std::optional<xqString> name = getNameInFlow())
            return *name;
        const Parts line = findLine();
        std::vector<XFANodeImpl*> nodes;
        for (const std::size_t i : line)
            nodes.push_back(parts_[i].node);
        // Nobody may be able to tell. As to distances, all texts may stand before their boxes, and
        // where people read from the right, on either side of their own room.
        if (const std::optional<xqString> name = GetNameByTurns(nodes, own());
            name && (name->isEmpty() || isBox(line.back()) || isFromRight_)) {
            // A line that starts with a text has the question in front, and the name by turns then
            // includes it. Without this note findQuestion would give it a second time.
            isWhole_ = !isBox(line.front());
            return *name;
        }
        const xqString& answer = reading_.parts[own_].answer;
        return answer.isEmpty()         ? getNameByHeads(line)
            : isCaptionIn(line, answer) ? xqString()
                                        : answer;
    }

    // What people read before they come to the first of several boxes.
    xqString findQuestion()
    {
        // The sources are tried from the surest to the vaguest: a question behind the boxes, one
        // above their stack, the one from the reading, and at last the text read before them. A
        // text found in the stack or before the boxes must label nothing else and must pass
        // checkQuestion.
        const xqString& question = reading_.parts[own_].question;
        const Parts line = findLine();
        if (isWhole_ || (parts_[own_].flow && isNameless(own_) && !isBox(line.front())))
            return isWhole_ ? xqString() : question; // a sentence may go on with its boxes
        if (const std::optional<std::size_t> behind = findQuestionBehind())
            return textOf(*behind);
        const bool hasWords = std::ranges::any_of(
            reading_.parts, [&](const auto& part) { return part.labelled == own_; });
        // The stack is searched just for a box that has a text as its label. Without one, a text
        // above or beside may be the answer and not the question.
        std::optional<std::size_t> text = hasWords ? findQuestionOfStack() : std::nullopt;
        if (!text && !question.isEmpty())
            return question;
        if (!text) {
            text = findTextBefore();
            if (text && isBeforeBoxes(*text) && !areInLine(parts_[*text], parts_[own_]))
                return {}; // the question of these
        }
        return text && !reading_.parts[*text].labelled ? checkQuestion(*text, isOneOfSeveral())
                                                       : xqString();
    }

private:
    // As "Driver", which stands before a field for each of two people
    bool isCaptionIn(const Parts& line, const xqString& words)
    {
        // The last part is left out, as a caption needs something behind it. A text right behind a
        // box doesn't count, since it may be the answer to that box: "[ ] Driver" before a field
        // stays an answer.
        for (std::size_t i = 0; i + 1 < line.size(); ++i)
            if (textOf(line[i]) == words && isFree(line[i + 1]) && (i == 0 || !isBox(line[i - 1])))
                return true;
        return false;
    }

    // As "[ ] yes [ ] no  Do you smoke?"
    std::optional<std::size_t> findQuestionBehind() const
    {
        constexpr double widestGap = 40;
        Parts line;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (parts_[i].left > parts_[own_].left && areInLine(parts_[i], parts_[own_]))
                line.push_back(i);
        std::ranges::stable_sort(line, {}, [&](std::size_t i) { return parts_[i].left; });
        // The gap is measured from the end of the part before, not from the box, so a row of
        // answers may be long as long as no single gap exceeds 40. The first part that is no
        // answer decides, whether it ends with a question mark or not.
        double end = parts_[own_].right;
        for (const std::size_t i : line) {
            if (parts_[i].left - end > widestGap)
                break;
            if (!isAnswer(i))
                return textOf(i).view().ends_with('?') ? std::optional(i) : std::nullopt;
            end = parts_[i].right;
        }
        return {};
    }

    // Another box counts if it stands in the same line, or right above or below with almost the
    // same left edge. A box from 100 to 110 and one that starts at 118 are 8 apart and belong
    // together.
    bool isOneOfSeveral()
    {
        constexpr double aside = 6, widestGap = 10;
        const XFASketchedPart& own = parts_[own_];
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (const XFASketchedPart& other = parts_[i]; i != own_ && isAnswer(i) && !isText(i)
                && (areInLine(other, own)
                    || (std::abs(other.left - own.left) < aside
                        && other.top - own.bottom < widestGap
                        && own.top - other.bottom < widestGap)))
                return true;
        return false;
    }

    // Where the boxes begin that stand beside it, with their words.
    double findStart()
    {
        constexpr double widestGap = 20;
        double start = parts_[own_].left;
        Parts line;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (parts_[i].left < start && areInLine(parts_[i], parts_[own_]) && isAnswer(i))
                line.push_back(i);
        std::ranges::stable_sort(
            line, std::greater{}, [&](std::size_t i) { return parts_[i].left; });
        // Going from right to left, each part that is near enough moves the start, and the next
        // gap is measured from there. For a box at 200, words from 150 to 190 and a box from 135
        // to 145 lead to 135; a part that ends at 100 is 35 away and is left out.
        for (const std::size_t i : line)
            if (start - parts_[i].right < widestGap)
                start = parts_[i].left;
        return start;
    }

    // What people read last but for boxes and their words.
    std::optional<std::size_t> findTextBefore()
    {
        const Parts& order = reading_.order;
        // The reverse iterator points to the part before the box, so the search never finds the
        // box itself. If the first part that is no answer is a field or the like, there is no
        // question.
        const auto own = std::make_reverse_iterator(std::ranges::find(order, own_));
        const auto before
            = std::find_if(own, order.rend(), [&](std::size_t i) { return !isAnswer(i); });
        return before != order.rend() && isText(*before) ? std::optional(*before) : std::nullopt;
    }

    // Columns of questions may stand beside each other, with their lines at other heights. Each has
    // its boxes right below it, or begins beside the first of them.
    std::optional<std::size_t> findQuestionOfStack()
    {
        constexpr double aside = 6, indent = 30, widestGap = 14;
        const double start = findStart();
        Parts above;
        // A question may begin up to 30 to the left of its boxes, which are often indented, but
        // hardly to their right: for a start at 100, between 70 and 106.
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (parts_[i].top < parts_[own_].top && parts_[i].left > start - indent
                && parts_[i].left < start + aside && (isText(i) || !isNameless(i) || isBox(i)))
                above.push_back(i);
        std::ranges::stable_sort(
            above, std::greater{}, [&](std::size_t i) { return parts_[i].top; });
        std::size_t first = own_;
        // Climbs from the box through the answers above it, nearest first, with first as the
        // topmost box or word reached so far. With the box at 130, an answer from 118 to 128 and a
        // text from 100 to 112, the gaps are 2 and 6, and the text is the question. A gap above
        // 14, or a box that has a name where this one has none, ends the stack.
        for (const std::size_t i : above) {
            // Comes before the look at the gap, so a question beside the topmost answer is found
            // even if other things follow far above.
            if (const std::optional<std::size_t> beside = findQuestionBeside(first, start))
                return beside;
            if (parts_[first].top - parts_[i].bottom > widestGap
                || (isBox(i) && isNameless(i) != isNameless(own_)))
                return {};
            if (!isAnswer(i))
                return isText(i) && !reading_.parts[i].labelled && !isBeforeBoxes(i)
                    ? std::optional(i)
                    : std::nullopt;
            first = i;
        }
        return findQuestionBeside(first, start);
    }

    bool isBeforeBoxes(std::size_t text) const
    {
        constexpr double widestGap = 36, widthOfLetter = 5;
        const auto letters = static_cast<double>(UTF8ToUCS4(textOf(text).view()).size());
        // A text's room may be much wider than its words. Seven letters from 50 on end at 85 even
        // in a room up to 200, so a box at 100 is 15 away. Letters are counted after decoding, as
        // an umlaut takes several bytes.
        const double end = std::min( // most texts begin at the start of their own room
            parts_[text].right, parts_[text].left + letters * widthOfLetter);
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (const double gap = parts_[i].left - end;
                gap > 0 && gap < widestGap && areInLine(parts_[i], parts_[text]) && isAnswer(i))
                return true;
        return false;
    }

    // Unless it has boxes of its own below it.
    std::optional<std::size_t> findQuestionBeside(std::size_t box, double start)
    {
        constexpr double aside = 6, indent = 30, widestGap = 14;
        std::optional<std::size_t> beside;
        // Takes the nearest part to the left of the boxes. If that one is no text, or labels
        // something else, texts further left are not tried.
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (areInLine(parts_[i], parts_[box]) && parts_[i].left < start
                && (!beside || parts_[i].left > parts_[*beside].left))
                beside = i;
        if (!beside || !isText(*beside) || reading_.parts[*beside].labelled)
            return {};
        // Boxes right behind the text settle it, so those below it are not looked at in this case.
        if (isBeforeBoxes(*beside))
            return beside;
        const XFASketchedPart& text = parts_[*beside];
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (isAnswer(i) && parts_[i].top > text.top && parts_[i].top - text.bottom < widestGap
                && parts_[i].left > text.left - aside && parts_[i].left < text.left + indent)
                return {};
        return beside;
    }

    // A box may well say all by itself, and a paragraph asks nothing.
    xqString checkQuestion(std::size_t text, bool areSeveral)
    {
        constexpr std::size_t longest = 150;
        const xqString& words = textOf(text);
        // "Gender" passes for one of several boxes but not for a single one, while "Do you smoke?"
        // passes for both. A full stop at the end or a length of 150 and more rules a text out.
        const bool asks = words.view().ends_with('?') || words.view().ends_with(':');
        return SaysWhat(words) && (asks || (areSeveral && !words.view().ends_with('.')))
                && words.length() < longest
            ? words
            : xqString();
    }

    bool isWhole_ = false; // the name has the question, too
};

}

// A given caption is taken as the answer without a search. An empty answer also leaves the
// question empty, and a box that isn't found among the parts keeps just its caption.
XFABoxWords GetWordsOfBox(XFANodeImpl& box, const xqString& caption)
{
    BoxNamer around(box);
    if (!around.isThere())
        return {caption, {}};
    const xqString answer = caption.isEmpty() ? around.getName() : caption;
    return {answer, answer.isEmpty() ? xqString() : around.findQuestion()};
}
