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
#include <string_view>
#include <utility>

namespace {

class BoxNamer : public XFASurroundings {
public:
    using XFASurroundings::XFASurroundings;

    xqString getName()
    {
        if (const std::optional<xqString> name = getNameInFlow())
            return *name;
        const Parts line = findLine();
        std::vector<XFANodeImpl*> nodes;
        for (const std::size_t i : line)
            nodes.push_back(parts_[i].node);
        // Nobody may be able to tell. Where people read from the right, texts may stand on either
        // side of their own room, so that distances tell nothing.
        if (const auto name = GetNameByTurns(nodes, own());
            name && (name->isEmpty() || isFromRight_))
            return *name;
        const xqString& answer = reading_.parts[own_].answer;
        return answer.isEmpty()         ? getNameByHeads(line)
            : isCaptionIn(line, answer) ? xqString()
                                        : answer;
    }

    // What people read before they come to the first of several boxes.
    xqString findQuestion()
    {
        const XFASketchReading::Part& own = reading_.parts[own_];
        const Parts line = findLine();
        // A sentence may go on with its boxes.
        if (!own.question.isEmpty()
            || (parts_[own_].flow && isNameless(own_) && !isBox(line.front())))
            return own.question;
        // As "[ ] yes [ ] no  Do you smoke?"
        constexpr double widestGap = 40;
        if (const std::size_t last = line.back(); isBox(line.front()) && last != line.front()
            && textOf(last).view().ends_with('?')
            && parts_[last].left - parts_[line.end()[-2]].right < widestGap)
            return textOf(last);
        std::optional<std::size_t> question = findQuestionAbove();
        if (!question)
            question = findTextBefore();
        if (!question || reading_.parts[*question].labelled)
            return {};
        return checkQuestion(*question, isOneOfSeveral());
    }

private:
    // As "Driver", which stands before a field for each of two people
    bool isCaptionIn(const Parts& line, const xqString& words)
    {
        for (std::size_t i = 0; i + 1 < line.size(); ++i)
            if (textOf(line[i]) == words && isFree(line[i + 1]) && (i == 0 || !isBox(line[i - 1])))
                return true;
        return false;
    }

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
        for (const std::size_t i : line)
            if (start - parts_[i].right < widestGap)
                start = parts_[i].left;
        return start;
    }

    // What people read last but for boxes and their words.
    std::optional<std::size_t> findTextBefore()
    {
        const Parts& order = reading_.order;
        const auto own = std::make_reverse_iterator(std::ranges::find(order, own_));
        const auto before
            = std::find_if(own, order.rend(), [&](std::size_t i) { return !isAnswer(i); });
        return before != order.rend() && isText(*before) ? std::optional(*before) : std::nullopt;
    }

    // Columns of questions may stand beside each other, with their lines at other heights. Each has
    // its boxes right below it, or begins beside the first of them.
    std::optional<std::size_t> findQuestionAbove()
    {
        constexpr double aside = 6, indent = 30, widestGap = 14;
        const double start = findStart();
        Parts above;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (parts_[i].top < parts_[own_].top && parts_[i].left > start - indent
                && parts_[i].left < start + aside && (isText(i) || !isNameless(i) || isBox(i)))
                above.push_back(i);
        std::ranges::stable_sort(
            above, std::greater{}, [&](std::size_t i) { return parts_[i].top; });
        std::size_t first = own_;
        for (const std::size_t i : above) {
            if (parts_[first].top - parts_[i].bottom > widestGap
                || (isBox(i) && isNameless(i) != isNameless(own_)))
                break;
            if (!isAnswer(i))
                return isText(i) && !reading_.parts[i].labelled ? std::optional(i) : std::nullopt;
            first = i;
        }
        std::optional<std::size_t> beside;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (areInLine(parts_[i], parts_[first]) && parts_[i].left < start
                && (!beside || parts_[i].left > parts_[*beside].left) && !isAnswer(i))
                beside = i;
        return beside && isText(*beside) ? beside : std::nullopt;
    }

    // A box may well say all by itself, and a paragraph asks nothing.
    xqString checkQuestion(std::size_t text, bool areSeveral)
    {
        constexpr std::size_t longest = 150;
        const xqString& words = textOf(text);
        const bool asks = words.view().ends_with('?') || words.view().ends_with(':');
        return SaysWhat(words) && (asks || (areSeveral && !words.view().ends_with('.')))
                && words.length() < longest
            ? words
            : xqString();
    }
};

}

XFABoxWords GetWordsOfBox(XFANodeImpl& box, const xqString& caption)
{
    BoxNamer around(box);
    if (!around.isThere())
        return {caption, {}};
    const xqString answer = caption.isEmpty() ? around.getName() : caption;
    return {answer, answer.isEmpty() ? xqString() : around.findQuestion()};
}
