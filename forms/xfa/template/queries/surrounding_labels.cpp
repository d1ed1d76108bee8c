#include "forms/xfa/template/queries/surrounding_labels.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surroundings.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

namespace {

class FieldNamer : public XFASurroundings {
public:
    using XFASurroundings::XFASurroundings;

    xqString getName()
    {
        if (const std::optional<xqString> name = getNameInFlow())
            return *name;
        const Parts line = findLine();
        if (const xqString name = getNameByHeads(line); !name.isEmpty())
            return name;
        if (hasLabelOutside(line))
            return reading_.parts[own_].words;
        const auto place = std::ranges::find(line, own_);
        const Parts before(std::make_reverse_iterator(place), line.rend());
        const xqString text = getWordsBefore(before, true);
        return text.isEmpty() ? getNameOutside(line) : goOnBehind(text, place + 1, line);
    }

private:
    // Above or below the field, where that is read with it.
    bool hasLabelOutside(const Parts& line) const
    {
        const std::optional<std::size_t> label = reading_.parts[own_].label;
        if (!label || std::ranges::find(line, *label) != line.end() || isInOtherTable(*label)
            || (isBelow(own_) && (!hasOtherBelow() || areHintsBelow())))
            return false;
        auto before = std::ranges::find(reading_.order, own_);
        while (before != reading_.order.begin() && isText(before[-1]))
            if (*--before == *label)
                return true;
        return false;
    }

    bool isInOtherTable(std::size_t i) const
    {
        return parts_[i].isInTable && !parts_[own_].isInTable;
    }

    bool isBelow(std::size_t field) const
    {
        const std::optional<std::size_t> label = reading_.parts[field].label;
        return label && parts_[*label].top > parts_[field].top
            && !areInLine(parts_[*label], parts_[field]);
    }

    // What stands below a single field may be anything.
    bool hasOtherBelow() const
    {
        return std::ranges::any_of(
            reading_.order, [&](std::size_t i) { return i != own_ && isBelow(i); });
    }

    // As "Name" above a field, and "(in full)" below it
    bool areHintsBelow() const
    {
        const Parts& order = reading_.order;
        return std::ranges::all_of(order, [&](std::size_t i) {
            if (!isBelow(i))
                return true;
            const std::size_t label = *reading_.parts[i].label;
            const auto place = std::ranges::find(order, label);
            return IsHint(textOf(label)) && place != order.begin() && isText(place[-1])
                && !reading_.parts[place[-1]].labelled;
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
    xqString getWordsBefore(const Parts& before, bool isInLine) const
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

    // With what follows in a sentence.
    xqString goOnBehind(xqString text, Parts::const_iterator next, const Parts& line) const
    {
        if (next == line.end() || own().getTag() == XFATag::exclGroup || !isText(*next))
            return text;
        const xqString& behind = textOf(*next);
        constexpr double widestGap = 10;
        const bool isNear
            = parts_[own_].flow || parts_[*next].left - parts_[own_].right < widestGap;
        // As "m²" in "___ rooms and ___ m²"
        if (isNear && !IsSign(behind) && HasWord(text) && GetUntilLink(text) != text)
            return behind;
        if (isNear && HasWord(behind) && !behind.view().ends_with(':')
            && (BeginsInSentence(IsHint(behind) ? text : behind)
                || (next + 1 == line.end() && endsLine(behind)
                    && (parts_[own_].flow || !isOfOther(*next)))))
            text.append(" ... ").append(GetUntilLink(behind));
        return text;
    }

    // Or the next line begins with the field that the text is for.
    bool isOfOther(std::size_t text) const
    {
        const auto next = std::ranges::find(reading_.order, text) + 1;
        return reading_.parts[text].labelled.value_or(own_) != own_
            || (next != reading_.order.end() && isFree(*next));
    }

    // What people read before they come to its line.
    xqString getNameOutside(const Parts& line)
    {
        // That is the first field's, which the others may be parts of, as those of a date.
        const auto own = std::ranges::find(line, own_);
        if (own != line.begin() && !isText(own[-1]) && !parts_[own_].flow) {
            constexpr double widestGap = 12;
            if (!isFree(own[-1]) || parts_[own_].left - parts_[own[-1]].right > widestGap)
                return {};
            own_ = own[-1];
            return getName();
        }
        const Parts& order = reading_.order;
        auto first = std::ranges::find(order, own_);
        while (first != order.begin() && std::ranges::find(line, first[-1]) != line.end())
            --first;
        Parts before(std::make_reverse_iterator(first), order.rend());
        before.erase(std::ranges::find_if(before, [&](std::size_t i) { return isInOtherTable(i); }),
            before.end());
        std::erase_if(before, [&](std::size_t i) { return parts_[i].top >= parts_[own_].bottom; });
        if (const xqString text = getWordsBefore(before, false); !text.isEmpty())
            return text;
        // One text may stand before or above several fields of a kind, as those of an address.
        if (before.empty() || !isFurtherLineOf(before.front()))
            return {};
        own_ = before.front();
        return getName();
    }

    bool isFurtherLineOf(std::size_t upper) const
    {
        constexpr double rounding = 1, widestGap = 20;
        return parts_[upper].node->getTag() == XFATag::field && isNameless(upper)
            && GetXFATag(PeekXFAChoice(parts_[upper].node, XFATag::ui))
            == GetXFATag(PeekXFAChoice(&own(), XFATag::ui))
            && std::abs(parts_[upper].left - parts_[own_].left) < rounding
            && parts_[own_].top - parts_[upper].bottom < widestGap;
    }
};

}

xqString GetNameBySurroundings(XFANodeImpl& field)
{
    FieldNamer around(field);
    return around.isThere() ? around.getName() : xqString();
}
