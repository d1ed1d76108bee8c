#include "forms/xfa/template/queries/surrounding_labels.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/sketch.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>
#include <unicode/uchar.h>
#include <utility>
#include <vector>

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

bool beginsInSentence(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    return !letters.empty()
        && (letters.front() == ',' || u_islower(static_cast<UChar32>(letters.front())) != 0);
}

// What is around a field. The parts are known by their places in the order of the form.
class Surroundings {
public:
    explicit Surroundings(XFANodeImpl& own)
        : parts_(SketchAroundXFAField(own))
        , texts_(parts_.size())
        , own_(static_cast<std::size_t>(
              std::ranges::find(parts_, &own, &XFASketchedPart::node) - parts_.begin()))
    {
        if (!isThere())
            return;
        // Where people read from the right, so do the lines below.
        for (const std::size_t i : findLine(own_))
            isFromRight_ |= isReadFromRight(textOf(i));
        if (isFromRight_)
            for (XFASketchedPart& part : parts_)
                part.left = -std::exchange(part.right, -part.left);
    }

    bool isThere() const { return own_ < parts_.size(); }

    xqString getNameOfField()
    {
        const bool isGroup = parts_[own_].node->getTag() == XFATag::exclGroup;
        const Parts flow = findFlow();
        if (parts_[own_].flow)
            if (const std::optional<xqString> name = GetNameByTurns(nodesOf(cutFlow(flow)), own()))
                return *name;
        const Parts line = parts_[own_].flow ? flow : findLine(own_);
        const auto place = std::ranges::find(line, own_);
        if (place == line.begin() || !isText(place[-1]))
            if (const xqString below = getCaptionBelow(); !below.isEmpty())
                return below;
        if (const xqString name = getNameByHeads(findLine(own_)); !name.isEmpty())
            return name;
        const Parts before(std::make_reverse_iterator(place), line.rend());
        const bool isLast = place + 1 == line.end();
        xqString text = getWordsBefore(before, true);
        if (text.isEmpty()) {
            if (isBeforeItsWords(line) && hasSuchLineBeside(line))
                return textOf(line[1]);
            const xqString above = getNameInColumn();
            return above.isEmpty() && place == line.begin() ? getEndOfSentenceAbove() : above;
        }
        if (isGroup || isLast || !isText(place[1]))
            return text;
        const xqString& behind = textOf(place[1]);
        constexpr double widestGap = 10;
        const bool isNear
            = parts_[own_].flow || parts_[place[1]].left - parts_[own_].right < widestGap;
        // As "m²" in "___ rooms and ___ m²"
        if (isNear && !IsSign(behind) && HasWord(text) && GetUntilLink(text) != text)
            return behind;
        if (isNear && HasWord(behind) && !behind.view().ends_with(':')
            && (beginsInSentence(IsHint(behind) ? text : behind)
                || (place + 2 == line.end() && endsLine(behind))))
            text.append(" ... ").append(GetUntilLink(behind));
        return text;
    }

    xqString getNameOfBox()
    {
        if (parts_[own_].flow)
            if (const std::optional<xqString> name
                = GetNameByTurns(nodesOf(cutFlow(findFlow())), own()))
                return *name;
        const Parts line = findLine(own_);
        if (!parts_[own_].flow)
            if (const xqString name = getNameBeside(line); !name.isEmpty())
                return name;
        return getNameByHeads(line);
    }

    // What stands before all boxes of a line, or above those of several.
    xqString findQuestion()
    {
        constexpr int mostLines = 50;
        std::size_t first = own_;
        bool areSeveral = hasBoxBelow();
        // Texts may stand before their boxes, and a sentence may go on with them.
        const Parts ownLine = findLine(own_);
        if (isNameless(own_) && !isBox(ownLine.front()))
            return {};
        // As "[ ] yes [ ] no  Do you smoke?"
        const std::size_t end = ownLine.size();
        if (end > 2 && isText(ownLine[end - 1]) && isAnswer(ownLine[end - 2])
            && textOf(ownLine[end - 1]).view().ends_with('?'))
            return textOf(ownLine[end - 1]);
        for (int i = 0; i < mostLines; ++i) {
            const Parts line = findLine(first);
            auto place = std::ranges::find(line, first);
            areSeveral
                |= std::any_of(place + 1, line.end(), [&](std::size_t k) { return isBox(k); });
            while (place != line.begin() && (isBox(place[-1]) || isAnswer(place[-1]))) {
                --place;
                areSeveral |= isBox(*place);
            }
            if (place != line.begin())
                return isText(place[-1]) ? checkQuestion(place[-1], areSeveral) : xqString();
            if (const std::optional<std::size_t> beside = findTextBesideLines(first))
                return checkQuestion(*beside, true);
            const std::optional<std::size_t> above = findAbove(first);
            if (!above)
                return {};
            const bool isOfOther = isBox(*above) || isAnswer(*above);
            if (!isOfOther && first != *place && parts_[*above].left < parts_[*place].right) {
                first = *place; // the text stands above them all
                continue;
            }
            if (!isOfOther)
                return isText(*above) && !isOfItsLine(*above) ? checkQuestion(*above, areSeveral)
                                                              : xqString();
            areSeveral = true;
            first = *above;
        }
        return {};
    }

private:
    using Parts = std::vector<std::size_t>;

    XFANodeImpl& own() const { return *parts_[own_].node; }

    const xqString& textOf(std::size_t i)
    {
        if (!texts_[i])
            texts_[i] = parts_[i].node->getTag() == XFATag::draw
                    && GetPrintRelevance(parts_[i].node) != XFAPrintRelevance::printedOnly
                ? GetXFACellText(*parts_[i].node)
                : xqString();
        return *texts_[i];
    }

    bool isText(std::size_t i) { return !textOf(i).isEmpty(); }
    bool isNameless(std::size_t i) const { return IsNamelessField(*parts_[i].node); }
    bool isBox(std::size_t i) const { return IsXFACheckBox(*parts_[i].node); }
    bool isFree(std::size_t i) const { return isNameless(i) && !isBox(i); }

    std::vector<XFANodeImpl*> nodesOf(const Parts& parts) const
    {
        std::vector<XFANodeImpl*> nodes;
        for (const std::size_t i : parts)
            nodes.push_back(parts_[i].node);
        return nodes;
    }

    static bool areInLine(const XFASketchedPart& one, const XFASketchedPart& other)
    {
        const auto covers = [](const XFASketchedPart& high, const XFASketchedPart& low) {
            const double middle = (low.top + low.bottom) / 2;
            return high.top <= middle && middle <= high.bottom;
        };
        return covers(one, other) || covers(other, one);
    }

    // Whether a text goes on beside several lines with fields, and heads them all.
    bool isBesideLines(std::size_t text, std::size_t field) const
    {
        const XFASketchedPart &head = parts_[text], &own = parts_[field];
        return head.left < own.left
            && std::ranges::any_of(parts_, [&](const XFASketchedPart& part) {
                   return part.node->getTag() != XFATag::draw && part.left >= head.right
                       && areInLine(part, head) && !areInLine(part, own);
               });
    }

    std::optional<std::size_t> findTextBesideLines(std::size_t field)
    {
        std::optional<std::size_t> found;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (areInLine(parts_[i], parts_[field]) && parts_[i].right <= parts_[field].left
                && (!found || parts_[i].left > parts_[*found].left) && isText(i)
                && isBesideLines(i, field))
                found = i;
        return found;
    }

    // From side to side, in the order in which people read it.
    Parts findLine(std::size_t of)
    {
        Parts line;
        const XFASketchedPart& own = parts_[of];
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            const XFASketchedPart& part = parts_[i];
            const bool isOver
                = 2 * (std::min(part.right, own.right) - std::max(part.left, own.left))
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

    // All that goes on in the same lines, as a sentence does. A subform in these that has its own
    // words before its own fields stands for itself.
    Parts findFlow()
    {
        const auto isOther = [&](std::size_t i) { return parts_[i].flow != parts_[own_].flow; };
        const auto begins = [&](std::size_t i) {
            return parts_[i].beginsAnew && SaysWhat(textOf(i)) && !beginsInSentence(textOf(i));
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

    // Up to what has a name of its own, or a line, as a heading does. Empty where that is more than
    // a sentence.
    Parts cutFlow(const Parts& flow)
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

    bool isAloneInLine(std::size_t i)
    {
        return std::ranges::none_of(parts_, [&](const XFASketchedPart& part) {
            return &part != &parts_[i] && part.flow == parts_[i].flow && areInLine(part, parts_[i]);
        });
    }

    // As "Wochen." and "Zigaretten am Tag": German has capital letters there. A remark in brackets
    // is no part of the sentence.
    static bool endsLine(const xqString& text)
    {
        constexpr std::ptrdiff_t mostBlanks = 3;
        return !IsHint(text) && std::ranges::count(text.view(), ' ') <= mostBlanks;
    }

    // As of "[ ] Other:" and "( ) No ( ) Yes, namely", which ask for more behind them.
    static xqString getWordsOfBox(XFANodeImpl& node, bool isInLine)
    {
        XFANodeImpl* box = &node;
        if (node.getTag() == XFATag::exclGroup)
            for (XFANodeImpl* button : node.children())
                if (button->getTag() == XFATag::field)
                    box = button;
        const xqString words = IsXFACheckBox(*box) ? GetNamingCaption(box) : xqString();
        return words.view().ends_with(':') || (isInLine && words.containsChar(',')) ? words
                                                                                    : xqString();
    }

    // Of what stands before the field, or above it; the nearest come first. Signs, units and
    // numbers say less. The further parts of a date or number, as in "Born ___ / ___", have the
    // name of the first one.
    xqString getWordsBefore(const Parts& before, bool isInLine)
    {
        xqString nearest;
        for (const std::size_t i : before) {
            XFANodeImpl& node = *parts_[i].node;
            if (node.getTag() == XFATag::draw) {
                const xqString& text = textOf(i);
                if (text.isEmpty())
                    break;
                if (SaysWhat(text) && !IsHint(text))
                    return JoinHint(text, nearest);
                if (nearest.isEmpty())
                    nearest = text;
            } else if (nearest.isEmpty()) {
                return getWordsOfBox(node, isInLine);
            } else if (!IsSign(nearest)) {
                // Of the field before it; but "in" and "to" go on with this one.
                const bool isUnit
                    = HasWord(nearest) && IsQuantity(nearest) && !beginsInSentence(nearest);
                return isUnit ? xqString() : nearest;
            } else if (const xqString caption = GetNamingCaption(&node); !caption.isEmpty()) {
                return caption;
            }
        }
        return IsSign(nearest) ? xqString() : nearest;
    }

    // Columns

    bool isInColumn(std::size_t i) const
    {
        constexpr double least = 5;
        return std::min(parts_[i].right, parts_[own_].right)
            - std::max(parts_[i].left, parts_[own_].left)
            > least;
    }

    // A text before a field in its line is that field's.
    bool isOfItsLine(std::size_t text)
    {
        const Parts line = findLine(text);
        const auto next = std::ranges::find(line, text) + 1;
        return next != line.end() && !isText(*next);
    }

    // The parts above and below the field, from the top.
    Parts findColumn()
    {
        Parts column;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (i == own_
                || (isInColumn(i) && !areInLine(parts_[i], parts_[own_])
                    && (parts_[i].node->getTag() != XFATag::draw || isText(i))))
                column.push_back(i);
        std::ranges::stable_sort(column, {}, [&](std::size_t i) { return parts_[i].top; });
        return column;
    }

    xqString getCaptionBelow()
    {
        const Parts column = findColumn();
        const auto own = std::ranges::find(column, own_);
        return areCaptionsBelow(column, static_cast<std::size_t>(own - column.begin()))
            ? textOf(own[1])
            : xqString();
    }

    xqString getNameInColumn()
    {
        const Parts column = findColumn();
        const auto own = std::ranges::find(column, own_);
        if (const std::optional<std::size_t> beside = findTextBesideLines(own_))
            return textOf(*beside);
        constexpr double widestGap = 20;
        Parts above;
        double top = parts_[own_].top;
        for (auto part = own; part != column.begin();) {
            --part;
            if (top - parts_[*part].bottom > widestGap || parts_[*part].isInTable
                || (isText(*part) && isOfItsLine(*part)))
                break;
            top = parts_[*part].top;
            if (!above.empty() || !isFurtherLineOf(*part)) {
                above.push_back(*part);
                continue;
            }
            // One text may stand before or above several fields of a kind, as those of an address.
            const Parts line = findLine(*part);
            const auto upper = std::ranges::find(line, *part);
            if (upper != line.begin() && isText(upper[-1]))
                return textOf(upper[-1]);
        }
        return getWordsBefore(above, false);
    }

    // As in "[__] Bread roll  0.60"
    bool isBeforeItsWords(const Parts& line)
    {
        constexpr double widestGap = 15;
        return line.size() > 1 && isFree(line[0]) && isText(line[1])
            && parts_[line[1]].left - parts_[line[0]].right < widestGap && SaysWhat(textOf(line[1]))
            && !beginsInSentence(textOf(line[1])) && !IsHint(textOf(line[1]));
    }

    // Right above or below, as in a list.
    bool hasSuchLineBeside(const Parts& own)
    {
        const Parts column = findColumn();
        const auto place = std::ranges::find(column, own_);
        const auto isSuch
            = [&](std::size_t i) { return isFree(i) && isBeforeItsWords(findLine(i)); };
        return own.front() == own_
            && ((place != column.begin() && isSuch(place[-1]))
                || (place + 1 != column.end() && isSuch(place[1])));
    }

    // As "and pays", where the sentence goes on with a field in the next line.
    xqString getEndOfSentenceAbove()
    {
        const std::optional<std::size_t> above = findAbove(own_);
        constexpr double widestGap = 20;
        if (!above || parts_[own_].top - parts_[*above].bottom > widestGap)
            return {};
        const Parts line = findLine(*above);
        const bool goesOn = line.size() > 1 && isText(line.back()) && !isText(line.end()[-2])
            && beginsInSentence(textOf(line.back())) && !textOf(line.back()).view().ends_with('.');
        return goesOn ? textOf(line.back()) : xqString();
    }

    bool isFurtherLineOf(std::size_t upper) const
    {
        constexpr double rounding = 1;
        return parts_[upper].node->getTag() == XFATag::field && isNameless(upper)
            && GetXFATag(PeekXFAChoice(parts_[upper].node, XFATag::ui))
            == GetXFATag(PeekXFAChoice(&own(), XFATag::ui))
            && std::abs(parts_[upper].left - parts_[own_].left) < rounding;
    }

    // As in contracts, where "Place, date" and "Signature" stand below their lines, and the next
    // line follows at once. The first line has no words above it then, or a whole sentence, and the
    // last words no field below them; words in brackets need neither.
    bool areCaptionsBelow(const Parts& column, std::size_t own)
    {
        // One of two texts beside each other is no caption of a field as wide as both.
        const auto isTextAt = [&](std::size_t i) {
            return i < column.size() && isText(column[i])
                && std::ranges::none_of(column, [&](std::size_t other) {
                       return other != column[i] && isText(other)
                           && areInLine(parts_[other], parts_[column[i]]);
                   });
        };
        const auto isFieldAt
            = [&](std::size_t i) { return i < column.size() && isFree(column[i]); };
        constexpr double rounding = 5;
        if (!isTextAt(own + 1) || parts_[column[own + 1]].left < parts_[own_].left - rounding)
            return false;
        std::size_t first = own, last = own;
        while (isTextAt(first - 1) && isFieldAt(first - 2))
            first -= 2;
        while (isTextAt(last + 1) && isFieldAt(last + 2))
            last += 2;
        const auto isHintAt = [&](std::size_t i) {
            return isTextAt(i) && IsHint(textOf(column[i])) && HasWord(textOf(column[i]));
        };
        if (first < last && isHintAt(own + 1)
            && (isHintAt(own - 1) || (own < last && isHintAt(own + 3))))
            return true;
        if (!isTextAt(last + 1) || (last + 2 < column.size() && !isTextAt(last + 2))
            || (first == last && !hasSuchBeside(column[own + 1])))
            return false;
        const auto gapAbove
            = [&](std::size_t i) { return parts_[column[i]].top - parts_[column[i - 1]].bottom; };
        constexpr double clearly = 6;
        double widestBelow = 0, leastAbove = std::numeric_limits<double>::max();
        for (std::size_t i = first; i <= last; i += 2) {
            widestBelow = std::max(widestBelow, gapAbove(i + 1));
            if (i > first)
                leastAbove = std::min(leastAbove, gapAbove(i));
        }
        return !isTextAt(first - 1) || textOf(column[first - 1]).view().ends_with('.')
            || gapAbove(first) > widestBelow + clearly
            || (first < last && leastAbove > widestBelow + clearly);
    }

    // Another field in the same line, with a text below it in the line of this one.
    bool hasSuchBeside(std::size_t textBelow)
    {
        const Parts texts = findLine(textBelow);
        return std::ranges::any_of(findLine(own_), [&](std::size_t field) {
            return field != own_ && isFree(field) && std::ranges::any_of(texts, [&](std::size_t i) {
                return isText(i) && parts_[i].left < parts_[field].right
                    && parts_[i].right > parts_[field].left && i != textBelow;
            });
        });
    }

    // As "Food", in a row below "good", "fair" and "poor". The heads may stand above several such
    // rows.
    xqString getNameByHeads(const Parts& line)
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

    // Boxes

    // The room between them that people see: most texts begin at the start of their own.
    double getVisibleGap(std::size_t text, std::size_t box)
    {
        constexpr double widthOfLetter = 5;
        const auto letters = static_cast<double>(UTF8ToUCS4(textOf(text).view()).size());
        return parts_[box].left
            - std::min(parts_[text].right, parts_[text].left + letters * widthOfLetter);
    }

    xqString getNameBeside(const Parts& line)
    {
        constexpr double widestGap = 15;
        using Place = Parts::const_iterator;
        const auto isNamelessBox = [&](std::size_t i) { return isBox(i) && isNameless(i); };
        const auto namesBox = [&](std::size_t text) { // as "yes", or "5" in a scale
            constexpr std::size_t mostDigits = 2;
            const std::string_view words = textOf(text).view();
            return HasWord(textOf(text))
                || (words.size() <= mostDigits
                    && words.find_first_not_of("0123456789") == words.npos);
        };
        const auto hasWordsBefore = [&](Place one) {
            return one != line.begin() && isText(one[-1])
                && parts_[*one].left - parts_[one[-1]].right < widestGap && namesBox(one[-1]);
        };
        const auto hasWordsBehind = [&](Place one) {
            return one + 1 != line.end() && isText(one[1])
                && parts_[one[1]].left - parts_[*one].right < widestGap && namesBox(one[1]);
        };
        // As "Driver", which stands before a field for each of two people
        const auto hasCaptionBehind = [&](Place one) {
            const auto isCaption = [&](Place text) {
                return text + 1 != line.end() && !isText(text[1]) && !isBox(text[1]);
            };
            if (!hasWordsBehind(one) || !isCaption(one + 1))
                return false;
            const xqString& words = textOf(one[1]);
            // Or as "Own car   [ ] Plate ___", where boxes of several lines stand below each other
            if (one != line.begin() && isText(one[-1]) && !hasWordsBefore(one)
                && std::ranges::count_if(line, isNamelessBox) == 1
                && words.view().find(',') == std::string_view::npos) {
                const xqString& before = textOf(one[-1]);
                return !before.view().ends_with('?') && !before.view().ends_with(':');
            }
            for (auto other = line.begin(); other != line.end(); ++other)
                if (other != one + 1 && isText(*other) && isCaption(other)
                    && (other == line.begin() || !isNamelessBox(other[-1]))
                    && textOf(*other) == words)
                    return true;
            return false;
        };
        const auto own = std::ranges::find(line, own_);
        if (hasCaptionBehind(own))
            return {};
        bool areAllBefore = true, areAllBehind = true;
        double before = 0, behind = 0; // the room between boxes and words
        for (auto one = line.begin(); one != line.end(); ++one)
            if (isNamelessBox(*one) && !hasCaptionBehind(one)) {
                areAllBefore &= hasWordsBefore(one);
                areAllBehind &= hasWordsBehind(one);
                if (areAllBefore && areAllBehind) {
                    before += getVisibleGap(one[-1], *one);
                    behind += parts_[one[1]].left - parts_[*one].right;
                }
            }
        if (areAllBefore && areAllBehind) { // as "Photo [ ] enclosed"
            constexpr double clearly = 2;
            const xqString& first = textOf(line.front());
            areAllBehind = behind * clearly < before || first.view().ends_with('?');
            areAllBefore = !areAllBehind && before * clearly < behind;
        }
        if (areAllBefore && !areAllBehind) {
            // As "Marital status: single [ ] married [ ]"
            const auto first = std::ranges::find_if(line, isNamelessBox);
            const bool hasQuestion = first - line.begin() > 1 && isText(first[-2]);
            return JoinSpokenTexts(hasQuestion ? textOf(first[-2]) : xqString(), textOf(own[-1]));
        }
        return areAllBehind ? GetNameByTurns(nodesOf(line), this->own()).value_or(textOf(own[1]))
                            : xqString();
    }

    // Whether it says what the box before it is for.
    bool isAnswer(std::size_t text)
    {
        const Parts line = findLine(text);
        const auto place = std::ranges::find(line, text);
        return place != line.begin() && isBox(place[-1]) && isNameless(place[-1]);
    }

    // Answers may be indented.
    std::optional<std::size_t> findAbove(std::size_t box)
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

    bool hasBoxBelow()
    {
        constexpr double rounding = 1;
        std::optional<std::size_t> below;
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (isInColumn(i) && parts_[i].top >= parts_[own_].bottom - rounding
                && (!below || parts_[i].top < parts_[*below].top))
                below = i;
        return below && isBox(*below);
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

    std::vector<XFASketchedPart> parts_;
    std::vector<std::optional<xqString>> texts_;
    std::size_t own_;
    bool isFromRight_ = false;
};

}

xqString GetNameBySurroundings(XFANodeImpl& field)
{
    Surroundings around(field);
    return around.isThere() ? around.getNameOfField() : xqString();
}

XFABoxWords GetWordsOfBox(XFANodeImpl& box, const xqString& caption)
{
    Surroundings around(box);
    if (!around.isThere())
        return {caption, {}};
    const xqString answer = caption.isEmpty() ? around.getNameOfBox() : caption;
    return {answer, answer.isEmpty() ? xqString() : around.findQuestion()};
}
