#include "forms/xfa/template/queries/surroundings.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <unicode/uchar.h>
#include <utility>

namespace {

bool isReadFromRight(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    const auto letter = std::ranges::find_if(
        letters, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    if (letter == letters.end())
        return false;
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(*letter));
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

}

XFASurroundings::XFASurroundings(XFANodeImpl& own)
    : parts_(SketchAroundXFAField(own))
    , own_(static_cast<std::size_t>(
          std::ranges::find(parts_, &own, &XFASketchedPart::node) - parts_.begin()))
    , texts_(parts_.size())
{
    if (!isThere())
        return;
    const Parts line = findLine(own_);
    if (std::ranges::any_of(line, [&](std::size_t i) { return isReadFromRight(textOf(i)); }))
        for (XFASketchedPart& part : parts_)
            part.left = -std::exchange(part.right, -part.left);
}

const xqString& XFASurroundings::textOf(std::size_t i)
{
    if (!texts_[i])
        texts_[i] = parts_[i].node->getTag() == XFATag::draw
                && GetPrintRelevance(parts_[i].node) != XFAPrintRelevance::printedOnly
            ? GetXFACellText(*parts_[i].node)
            : xqString();
    return *texts_[i];
}

std::vector<XFANodeImpl*> XFASurroundings::nodesOf(const Parts& parts) const
{
    std::vector<XFANodeImpl*> nodes;
    for (const std::size_t i : parts)
        nodes.push_back(parts_[i].node);
    return nodes;
}

bool XFASurroundings::areInLine(const XFASketchedPart& one, const XFASketchedPart& other)
{
    const auto covers = [](const XFASketchedPart& high, const XFASketchedPart& low) {
        const double middle = (low.top + low.bottom) / 2;
        return high.top <= middle && middle <= high.bottom;
    };
    return covers(one, other) || covers(other, one);
}

bool XFASurroundings::isBesideLines(std::size_t text, std::size_t field) const
{
    const XFASketchedPart &head = parts_[text], &own = parts_[field];
    return head.left < own.left && std::ranges::any_of(parts_, [&](const XFASketchedPart& part) {
        return part.node->getTag() != XFATag::draw && part.left >= head.right
            && areInLine(part, head) && !areInLine(part, own);
    });
}

std::optional<std::size_t> XFASurroundings::findTextBesideLines(std::size_t field)
{
    std::optional<std::size_t> found;
    for (std::size_t i = 0; i < parts_.size(); ++i)
        if (areInLine(parts_[i], parts_[field]) && parts_[i].right <= parts_[field].left
            && (!found || parts_[i].left > parts_[*found].left) && isText(i)
            && isBesideLines(i, field))
            found = i;
    return found;
}

XFASurroundings::Parts XFASurroundings::findLine(std::size_t of)
{
    Parts line;
    const XFASketchedPart& own = parts_[of];
    for (std::size_t i = 0; i < parts_.size(); ++i) {
        const XFASketchedPart& part = parts_[i];
        const bool isOver = 2 * (std::min(part.right, own.right) - std::max(part.left, own.left))
            > std::min(part.right - part.left, own.right - own.left);
        if (i == of
            || (areInLine(part, own)
                && (part.node->getTag() != XFATag::draw
                    || (!isOver && isText(i) && !isBesideLines(i, of)))))
            line.push_back(i);
    }
    std::ranges::stable_sort(line, {}, [&](std::size_t i) { return parts_[i].left; });
    return line;
}

bool XFASurroundings::isOfItsLine(std::size_t text)
{
    const Parts line = findLine(text);
    const auto next = std::ranges::find(line, text) + 1;
    return next != line.end() && !isText(*next);
}

bool XFASurroundings::isInColumn(std::size_t i) const
{
    constexpr double least = 5;
    return std::min(parts_[i].right, parts_[own_].right)
        - std::max(parts_[i].left, parts_[own_].left)
        > least;
}

std::optional<std::size_t> XFASurroundings::findAbove(std::size_t box)
{
    constexpr double indent = 30, rounding = 1;
    const auto rank = [&](std::size_t i) {
        return std::pair{parts_[i].bottom, parts_[i].right > parts_[box].left + rounding};
    };
    std::optional<std::size_t> above;
    for (std::size_t i = 0; i < parts_.size(); ++i)
        if (parts_[i].bottom <= parts_[box].top + rounding
            && parts_[i].right > parts_[box].left - indent && parts_[i].left < parts_[box].right
            && (!above || rank(i) > rank(*above))
            && (parts_[i].node->getTag() != XFATag::draw || isText(i)))
            above = i;
    return above;
}

XFASurroundings::Parts XFASurroundings::findFlow()
{
    const auto isOther = [&](std::size_t i) { return parts_[i].flow != parts_[own_].flow; };
    const auto begins = [&](std::size_t i) {
        return parts_[i].beginsAnew && SaysWhat(textOf(i)) && !BeginsInSentence(textOf(i));
    };
    std::size_t first = own_, end = own_ + 1;
    while (first > 0 && !begins(first) && !isOther(first - 1))
        --first;
    while (end < parts_.size() && !begins(end) && !isOther(end))
        ++end;
    Parts flow;
    for (std::size_t i = first; i < end; ++i)
        flow.push_back(i);
    return flow;
}

// Up to what has a name of its own, or a line, as a heading does. Empty where that is more than a
// sentence.
XFASurroundings::Parts XFASurroundings::cutFlow(const Parts& flow)
{
    constexpr std::size_t most = 30;
    const auto ends = [&](std::size_t i) {
        const bool isDraw = parts_[i].node->getTag() == XFATag::draw;
        return isDraw ? isAloneInLine(i) : !isNameless(i);
    };
    const auto own = std::ranges::find(flow, own_);
    const auto first = std::find_if(std::make_reverse_iterator(own), flow.rend(), ends).base();
    const auto end = std::find_if(own + 1, flow.end(), ends);
    return end - first > std::ptrdiff_t{most} ? Parts() : Parts(first, end);
}

bool XFASurroundings::isAloneInLine(std::size_t i)
{
    return std::ranges::none_of(parts_, [&](const XFASketchedPart& part) {
        return &part != &parts_[i] && part.flow == parts_[i].flow && areInLine(part, parts_[i]);
    });
}

std::optional<xqString> XFASurroundings::getNameInFlow()
{
    return parts_[own_].flow ? GetNameByTurns(nodesOf(cutFlow(findFlow())), own()) : std::nullopt;
}

xqString XFASurroundings::getNameByHeads(const Parts& line)
{
    const auto own = static_cast<std::size_t>(std::ranges::find(line, own_) - line.begin());
    const auto isAlike
        = [&](std::size_t i) { return isNameless(line[i]) && isBox(line[i]) == isBox(own_); };
    std::size_t first = own, end = own + 1;
    while (first > 0 && isAlike(first - 1))
        --first;
    while (end < line.size() && isAlike(end))
        ++end;
    if (end - first < 2)
        return {};
    const auto centerOf = [&](std::size_t i) { return (parts_[i].left + parts_[i].right) / 2; };
    double distance = std::numeric_limits<double>::max(); // of two columns
    for (std::size_t i = first + 1; i < end; ++i)
        distance = std::min(distance, std::abs(centerOf(line[i]) - centerOf(line[i - 1])));
    constexpr double sameLine = 3, sameStart = 1;
    const auto isAbove = [&](std::size_t text, std::size_t field) {
        return std::abs(parts_[text].left - parts_[field].left) < sameStart
            || (parts_[text].right - parts_[text].left <= 1.5 * distance
                && std::abs(centerOf(text) - centerOf(field)) < distance / 2);
    };
    Parts heads;
    for (std::size_t i = first; i < end; ++i) {
        std::optional<std::size_t> head;
        for (std::size_t k = 0; k < parts_.size(); ++k)
            if (parts_[k].top < parts_[line[i]].top && isAbove(k, line[i])
                && (!head || parts_[k].top > parts_[*head].top) && isText(k))
                head = k;
        if (!head
            || (!heads.empty()
                && (heads.back() == *head
                    || std::abs(parts_[heads.front()].top - parts_[*head].top) > sameLine)))
            return {};
        heads.push_back(*head);
    }
    std::size_t behind = first; // the question, which a price may follow
    while (behind > 0 && isText(line[behind - 1]) && !SaysWhat(textOf(line[behind - 1])))
        --behind;
    const xqString question
        = behind > 0 && isText(line[behind - 1]) ? textOf(line[behind - 1]) : xqString();
    return JoinSpokenTexts(question, textOf(heads[own - first]));
}
