#include "forms/xfa/template/queries/line_labels.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/placed_labels.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <unicode/uchar.h>
#include <vector>

namespace {

XFANodeImpl* findNeighbour(XFANodeImpl& node, XFANodeImpl* (XFANodeImpl::*next)() const)
{
    XFANodeImpl* other = (node.*next)();
    while (other && (!other->isKindOf(classContainer) || !TakesRoomInXFATable(*other)))
        other = (other->*next)();
    return other;
}

bool beginsInSentence(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    return !letters.empty() && u_islower(static_cast<UChar32>(letters.front())) != 0;
}

// As "Wochen." and "Zigaretten am Tag": German has capital letters there. What asks for more is no
// part of the sentence, and neither is a remark in brackets.
bool endsLine(XFANodeImpl& draw, const xqString& text)
{
    constexpr std::ptrdiff_t mostBlanks = 3;
    return !IsHint(text) && !findNeighbour(draw, &XFANodeImpl::getNextSibling)
        && !text.view().ends_with(':') && std::ranges::count(text.view(), ' ') <= mostBlanks;
}

// What takes up a line alone, as a heading does, takes no turns with what is below it. A sentence
// may leave room for its box.
bool fillsLine(XFANodeImpl& node)
{
    const auto widthOf = [](XFANodeImpl& one) {
        return one.getMeasurement(XFATag::w).toUnits(MeasureUnit::point);
    };
    const double line = widthOf(*node.getParent());
    const auto fitsBeside = [&](XFANodeImpl* box) {
        return box && IsXFACheckBox(*box) && widthOf(*box) > 0
            && widthOf(node) + widthOf(*box) <= line;
    };
    return line > 0 && widthOf(node) > 0.9 * line
        && !fitsBeside(findNeighbour(node, &XFANodeImpl::getPreviousSibling));
}

// The field and what stands on both sides of it, up to what has a name of its own. Empty where that
// is more than a sentence.
std::vector<XFANodeImpl*> getLineAround(XFANodeImpl& field)
{
    constexpr std::size_t most = 30;
    std::vector<XFANodeImpl*> line{&field};
    const auto addAll = [&](XFANodeImpl* (XFANodeImpl::*next)() const) {
        XFANodeImpl* node = findNeighbour(field, next);
        for (; line.size() <= most && node && !fillsLine(*node)
             && (node->getTag() == XFATag::draw || IsNamelessField(*node));
             node = findNeighbour(*node, next))
            line.push_back(node);
    };
    addAll(&XFANodeImpl::getPreviousSibling);
    std::ranges::reverse(line);
    addAll(&XFANodeImpl::getNextSibling);
    return line.size() <= most ? line : std::vector<XFANodeImpl*>();
}

// As of "[ ] Other:" and "( ) No ( ) Yes, namely", which ask for more behind them.
xqString getWordsOfBox(XFANodeImpl& node)
{
    XFANodeImpl* box = &node;
    if (node.getTag() == XFATag::exclGroup)
        for (XFANodeImpl* button : node.children())
            if (button->getTag() == XFATag::field)
                box = button;
    const xqString words = IsXFACheckBox(*box) ? GetNamingCaption(box) : xqString();
    const bool isInLine
        = node.getParent()->getEnum<XFALayoutStrategy>(XFATag::layout) != XFALayoutStrategy::tb;
    return words.view().ends_with(':') || (isInLine && words.containsChar(',')) ? words
                                                                                : xqString();
}

// Signs, units and numbers between the words and the field say less. The further parts of a date or
// number, as in "Born ___ / ___", have the name of the first one.
xqString getWordsBefore(XFANodeImpl& field)
{
    constexpr int most = 10;
    xqString nearest;
    XFANodeImpl* node = &field;
    for (int i = 0; i < most; ++i) {
        node = findNeighbour(*node, &XFANodeImpl::getPreviousSibling);
        if (node && node->getTag() == XFATag::draw) {
            const xqString text = GetXFACellText(*node);
            if (text.isEmpty() || GetPrintRelevance(node) == XFAPrintRelevance::printedOnly)
                break;
            if (SaysWhat(text) && !IsHint(text))
                return JoinHint(text, nearest);
            if (nearest.isEmpty())
                nearest = text;
        } else if (node && nearest.isEmpty()) {
            return getWordsOfBox(*node);
        } else if (!node || !IsSign(nearest)) {
            break;
        } else if (const xqString caption = GetNamingCaption(node); !caption.isEmpty()) {
            return caption;
        }
    }
    // Of the field before it; but "in" and "to" go on with this one.
    const bool isUnit
        = node && HasWord(nearest) && IsQuantity(nearest) && !beginsInSentence(nearest);
    return isUnit || IsSign(nearest) ? xqString() : nearest;
}

xqString getHintBelow(XFANodeImpl& field)
{
    XFANodeImpl* const next = findNeighbour(field, &XFANodeImpl::getNextSibling);
    const xqString text
        = next && next->getTag() == XFATag::draw ? GetXFACellText(*next) : xqString();
    return IsHint(text) && HasWord(text) ? text : xqString();
}

// As in powers of attorney: "(Name)" and "(Address)" stand below their lines, and the next line
// follows at once.
bool hasCaptionsBelow(XFANodeImpl& parent)
{
    for (XFANodeImpl* const node : parent.children()) {
        if (!IsNamelessField(*node) || getHintBelow(*node).isEmpty())
            continue;
        XFANodeImpl* const hint = findNeighbour(*node, &XFANodeImpl::getNextSibling);
        XFANodeImpl* const next = findNeighbour(*hint, &XFANodeImpl::getNextSibling);
        if (next && IsNamelessField(*next) && !getHintBelow(*next).isEmpty())
            return true;
    }
    return false;
}

bool hasWordsBehind(XFANodeImpl& field)
{
    XFANodeImpl* const next = findNeighbour(field, &XFANodeImpl::getNextSibling);
    return IsXFACheckBox(field) && next && !GetXFACellText(*next).isEmpty();
}

}

// The text before a check box may belong to another one, and that before several fields heads them
// all. In a sentence, only the next words may say what is asked for: "We need", a number, "chairs".
xqString GetNameInLine(XFANodeImpl& field)
{
    if (field.getParent()->getTag() != XFATag::subform)
        return {};
    using enum XFALayoutStrategy;
    const auto layout = field.getParent()->getEnum<XFALayoutStrategy>(XFATag::layout);
    if (layout == position && IsXFACheckBox(field))
        return GetNameAtPlace(field);
    if (layout != tb && layout != lrTb && layout != rlTb)
        return {};
    if (layout != tb)
        if (const std::optional<xqString> name = GetNameByTurns(getLineAround(field), field))
            return *name;
    if (IsXFACheckBox(field))
        return {};
    if (const xqString below = layout == tb ? getHintBelow(field) : xqString();
        !below.isEmpty() && hasCaptionsBelow(*field.getParent()))
        return below;
    XFANodeImpl* const next = findNeighbour(field, &XFANodeImpl::getNextSibling);
    const bool isGroup = field.getTag() == XFATag::exclGroup;
    if (next && IsNamelessField(*next) && !hasWordsBehind(*next)
        && (!isGroup || getWordsOfBox(field).isEmpty()))
        return {};
    xqString text = getWordsBefore(field);
    if (layout != tb && !isGroup && !text.isEmpty() && next && next->getTag() == XFATag::draw)
        if (const xqString behind = GetXFACellText(*next); HasWord(behind)
            && (beginsInSentence(IsHint(behind) ? text : behind) || endsLine(*next, behind)))
            text.append(" ... ").append(behind);
    return text;
}
