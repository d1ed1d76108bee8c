#include "forms/xfa/template/queries/surrounding_labels.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surroundings.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>

namespace {

class FieldNamer : public XFASurroundings {
public:
    using XFASurroundings::XFASurroundings;

    xqString getName()
    {
        const bool isGroup = parts_[own_].node->getTag() == XFATag::exclGroup;
        if (const std::optional<xqString> name = getNameInFlow())
            return *name;
        const Parts line = parts_[own_].flow ? findFlow() : findLine(own_);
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
            && (BeginsInSentence(IsHint(behind) ? text : behind)
                || (place + 2 == line.end() && endsLine(behind))))
            text.append(" ... ").append(GetUntilLink(behind));
        return text;
    }

private:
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
                    = HasWord(nearest) && IsQuantity(nearest) && !BeginsInSentence(nearest);
                return isUnit ? xqString() : nearest;
            } else if (const xqString caption = GetNamingCaption(&node); !caption.isEmpty()) {
                return caption;
            }
        }
        return IsSign(nearest) ? xqString() : nearest;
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
            && !BeginsInSentence(textOf(line[1])) && !IsHint(textOf(line[1]));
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
            && BeginsInSentence(textOf(line.back())) && !textOf(line.back()).view().ends_with('.');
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
};

}

xqString GetNameBySurroundings(XFANodeImpl& field)
{
    FieldNamer around(field);
    return around.isThere() ? around.getName() : xqString();
}
