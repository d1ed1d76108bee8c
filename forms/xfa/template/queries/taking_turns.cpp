#include "forms/xfa/template/queries/taking_turns.h"

#include "forms/xfa/template/queries/captions.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

bool endsWith(const xqString& text, std::string_view marks)
{
    return !text.isEmpty() && marks.find(text.view().back()) != marks.npos;
}

// Without the comma or the "and" behind which a sentence goes on with its next field.
xqString getUntilLink(xqString text)
{
    constexpr std::array<std::string_view, 11> links{
        " and", " or", " und", " oder", " sowie", " et", " ou", " y", " o", " e", " en"};
    const auto link = std::ranges::find_if(
        links, [&](std::string_view word) { return text.view().ends_with(word); });
    if (link != links.end())
        text.truncate(text.length() - link->size());
    if (endsWith(text, ",;"))
        text.truncate(text.length() - 1);
    return text;
}

}

std::optional<xqString> GetNameByTurns(const std::vector<XFARowPart>& parts)
{
    using enum XFARowPart::Kind;
    const auto own = static_cast<std::size_t>(
        std::ranges::find(parts, true, &XFARowPart::isOwn) - parts.begin());
    if (own == parts.size() || parts[own].kind == other)
        return {};
    const auto kind = parts[own].kind;
    const auto kindOf = [&](std::size_t i) { return i < parts.size() ? parts[i].kind : other; };
    const auto isField = [&](std::size_t i) { return kindOf(i) == box || kindOf(i) == field; };
    if (isField(own + 1) || kindOf(own - 1) == kind)
        return {};
    std::size_t first = own, last = own;
    const auto takesTurns = [&](std::size_t i, std::size_t next) {
        return kindOf(i) == (kindOf(next) == text ? kind : text);
    };
    while (takesTurns(first - 1, first))
        --first;
    while (takesTurns(last + 1, last))
        ++last;
    // A text before several fields heads them all, and one behind them may be a remark.
    if (kindOf(first) == kind && kindOf(first - 1) == kind)
        ++first;
    if (last > own && kindOf(last) == kind && kindOf(last + 1) == kind)
        last -= 2;
    const bool hasTextFirst = kindOf(first) == text;
    const auto isInBrackets = [&](std::size_t i) { return parts[i].text.view().starts_with('('); };
    if (hasTextFirst && last > first + 3 && isInBrackets(last) && !isInBrackets(last - 2))
        --last;
    const bool isOneOfSeveral = last - first > 2, isBehindOthers = isField(first - 1);
    if (kindOf(last) != text || (!isOneOfSeveral && (!isBehindOthers || kind == field)))
        return {};

    xqString behind = getUntilLink(parts[own + 1].text);
    // In "[ ] yes, since ___", the last words are those of the next field.
    const std::optional<std::size_t> comma = parts[last].text.findChar(',');
    const bool isBeforeOther = isField(last + 1) && kindOf(last + 2) != text;
    if (kind == box && isBeforeOther && own + 1 == last && comma)
        behind.truncate(*comma);
    if (!hasTextFirst)
        return behind;
    const xqString& start = parts[first].text;
    const bool isQuestion = endsWith(start, ":?");
    if (isBeforeOther && !comma && !isQuestion) // whose text is it?
        return kind == box ? std::optional(xqString::getEmpty()) : std::nullopt;
    if (kind == box)
        return JoinSpokenTexts(start, behind);
    bool isSentence = isQuestion;
    for (std::size_t i = first + 2; i < last; i += 2) {
        if (endsWith(parts[i].text, ":"))
            return {};
        isSentence |= isInBrackets(i) || getUntilLink(parts[i].text) != parts[i].text;
    }
    if (isSentence && own > first + 1 && !behind.view().starts_with(','))
        return behind;
    return xqString(parts[own - 1].text.view()).append(" ... ").append(behind);
}
