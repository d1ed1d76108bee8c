#include "forms/xfa/template/queries/taking_turns.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/table_rows.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <string_view>
#include <unicode/uchar.h>

namespace {

// What stands beside each other in a line or in a row of a table.
struct Part {
    enum class Kind { text, box, field, other } kind; // a box or field has no words of its own
    xqString text;
    bool isOwn = false; // the field whose name is asked for
};

bool endsWith(const xqString& text, std::string_view marks)
{
    return !text.isEmpty() && marks.find(text.view().back()) != marks.npos;
}

// As "I pay by". "Yes", also behind a question, may be the answer of the box behind it.
bool beginsSentence(const xqString& text)
{
    return std::ranges::count(text.view(), ' ') > 1 && !text.containsChar('?');
}

// As "If yes, how many?", which asks for more than the box before it.
bool isCondition(const xqString& text)
{
    constexpr std::array<std::string_view, 10> words{
        "If ", "if ", "Wenn ", "wenn ", "Falls ", "falls ", "Si ", "si ", "Se ", "se "};
    return std::ranges::any_of(
        words, [&](std::string_view word) { return text.view().starts_with(word); });
}

// As "[ ] is in class [ ].", and unlike "[ ] adults [ ] children" and "[ ] Tage [ ] Std."
bool isSentenceOf(const std::vector<Part>& parts, std::size_t first, std::size_t last)
{
    return endsWith(parts[last].text, ".")
        && std::any_of(parts.begin() + static_cast<std::ptrdiff_t>(first),
            parts.begin() + static_cast<std::ptrdiff_t>(last),
            [](const Part& part) { return part.text.containsChar(' '); });
}

std::optional<xqString> getName(const std::vector<Part>& parts)
{
    using enum Part::Kind;
    const auto own
        = static_cast<std::size_t>(std::ranges::find(parts, true, &Part::isOwn) - parts.begin());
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
    // As "Do you smoke? yes [ ] no [ ]"
    if (kind == box && hasTextFirst && kindOf(last) == box && last > first + 2
        && !isField(last + 1))
        return JoinSpokenTexts(
            kindOf(first - 1) == text ? parts[first - 1].text : xqString(), parts[own - 1].text);
    const bool isOneOfSeveral = last - first > 2, isBehindOthers = isField(first - 1);
    const bool beginsLine = own == 0 && kind == box;
    if (kindOf(last) != text
        || (!isOneOfSeveral && !beginsLine && (!isBehindOthers || kind == field)))
        return {};

    xqString behind = GetUntilLink(parts[own + 1].text);
    // In "[ ] yes, since ___", the last words are those of the next field.
    const std::optional<std::size_t> comma = parts[last].text.findChar(',');
    const bool isBeforeOther = isField(last + 1) && (kind == box || kindOf(last + 2) != text);
    if (kind == box && isBeforeOther && isCondition(parts[last].text))
        return xqString::getEmpty(); // so the words may stand before their boxes
    if (kind == box && isBeforeOther && own + 1 == last && comma)
        behind.truncate(*comma);
    if (!hasTextFirst) {
        if (kind == box || !isSentenceOf(parts, first, last))
            return behind;
        if (own == first)
            return xqString("... ").append(behind);
        const xqString& before = parts[own - 1].text;
        return HasWord(behind) ? xqString(before.view()).append(" ... ").append(behind) : before;
    }
    const xqString& start = parts[first].text;
    const bool isQuestion = endsWith(start, ":?")
        || (kind == box && beginsSentence(start) && endsWith(parts[last].text, ":"));
    if (isBeforeOther && !comma && !isQuestion) // whose text is it?
        return kind == box ? std::optional(xqString::getEmpty()) : std::nullopt;
    if (kind == box)
        return JoinSpokenTexts(start, behind);
    bool isSentence = isQuestion;
    for (std::size_t i = first + 2; i < last; i += 2) {
        if (endsWith(parts[i].text, ":"))
            return {};
        isSentence |= isInBrackets(i) || GetUntilLink(parts[i].text) != parts[i].text;
    }
    if (isSentence && own > first + 1 && !behind.view().starts_with(','))
        return behind;
    return xqString(parts[own - 1].text.view()).append(" ... ").append(behind);
}

// As "M" among "S", "M" and "L", or "I," in a sentence.
bool isCapital(const xqString& text)
{
    std::u32string letters = UTF8ToUCS4(text.view());
    std::erase_if(letters, [](char32_t c) { return u_ispunct(static_cast<UChar32>(c)) != 0; });
    return letters.size() == 1 && u_isupper(static_cast<UChar32>(letters.front())) != 0;
}

// "EUR" and "1." name a field only where nothing else can: right behind a box, or in a line that
// begins with a field.
bool saysLittle(const std::vector<Part>& before, const xqString& words, bool isBeforeText)
{
    using enum Part::Kind;
    const auto last = before.empty() ? text : before.back().kind;
    if (isCapital(words) || SaysWhat(words) || (last == box && HasWord(words)))
        return false;
    return isBeforeText || (last != box && (last != field || before.front().kind == text));
}

}

std::optional<xqString> GetNameByTurns(
    const std::vector<XFANodeImpl*>& nodes, const XFANodeImpl& own)
{
    using enum Part::Kind;
    std::vector<Part> all, parts;
    bool isBehindField = false; // what nobody fills in there may be worked out of that
    for (XFANodeImpl* const node : nodes) {
        const bool isDraw = node->getTag() == XFATag::draw;
        const xqString words
            = isDraw || (!isBehindField && node != &own) ? GetXFACellText(*node) : xqString();
        if (isDraw ? !words.isEmpty() : HasWord(words)) {
            all.push_back({text, words});
        } else if (!isDraw) {
            const auto kind = !IsNamelessField(*node) ? other : IsXFACheckBox(*node) ? box : field;
            all.push_back({kind, {}, node == &own});
            isBehindField = true;
        }
    }
    for (std::size_t i = 0; i < all.size(); ++i)
        if (all[i].kind != text
            || (parts.empty() && HasWord(all[i].text) && i + 1 < all.size()
                && all[i + 1].kind == box)
            || !saysLittle(parts, all[i].text, i + 1 < all.size() && all[i + 1].kind == text))
            parts.push_back(all[i]);
    return getName(parts);
}
