/*
 * Cuts the text of SOM expressions into steps and takes these apart into name, index, predicate
 * and method arguments. FindSOMChar is the base of this: it finds a character outside brackets and
 * quotes, so that dots and brackets inside a predicate or an argument don't split anything. The
 * small take functions consume the front of a view and leave the rest to their caller. Malformed
 * text gives an empty optional and no exception, so the caller decides on the error.
 */
#include "forms/xfa/dom/som/steps.h"

#include "forms/engine/base/number_text.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace {

constexpr std::string_view blanks = " \t\n\v\f\r";
constexpr auto npos = std::string_view::npos;

bool contains(std::string_view text, std::string_view anyOf)
{
    return text.find_first_of(anyOf) != npos;
}

bool take(std::string_view& text, std::string_view start)
{
    const bool isThere = text.starts_with(start);
    if (isThere)
        text.remove_prefix(start.size());
    return isThere;
}

std::string_view takeAll(std::string_view& text, std::string_view characters)
{
    // If nothing else follows, the position is npos and substr takes the whole text.
    const std::string_view taken = text.substr(0, text.find_first_not_of(characters));
    text.remove_prefix(taken.size());
    return taken;
}

// One that is too large is still larger than any count.
std::optional<std::int64_t> takeNumber(std::string_view& text)
{
    const std::string_view digits = takeAll(text, "0123456789");
    std::int64_t number = 0;
    // Capped after every digit, so that the product stays below 2147483647 * 10 + 10 and 64 bits
    // can't overflow however many digits there are.
    for (const char digit : digits)
        number = std::min<std::int64_t>(number * 10 + (digit - '0'), INT32_MAX);
    return digits.empty() ? std::nullopt : std::optional(number);
}

std::optional<SOMIndex> parseIndex(std::string_view text)
{
    text = trimmed(text, blanks);
    if (text == "*")
        return SOMIndex{SOMIndex::Kind::all};
    // A sign makes the index relative even if the number is 0, so "+0" differs from "0". Only one
    // sign is taken: in "+-1" no number follows the first, and the index is refused.
    const bool isNegative = take(text, "-");
    const bool isRelative = isNegative || take(text, "+");
    text = trimmed(text, blanks);
    const auto number = takeNumber(text);
    if (!number || !text.empty())
        return std::nullopt;
    return SOMIndex{isRelative ? SOMIndex::Kind::relative : SOMIndex::Kind::absolute,
        isNegative ? -*number : *number};
}

// What stands between the bracket and its partner, which must end the text.
std::optional<std::string_view> bracketedRest(std::string_view text, std::size_t open)
{
    // Nested brackets and quoted text are passed over on the way to the partner. In "a[1]b" the
    // partner is at 3 and not at the last position 4, so the text is refused.
    const auto close = FindSOMChar(text, text[open] == '(' ? ')' : ']', open + 1);
    if (close != text.size() - 1)
        return std::nullopt;
    return text.substr(open + 1, *close - open - 1);
}

bool isPlainName(std::string_view name)
{
    // Brackets within the parentheses of a method call don't count, as FindSOMChar skips them. A
    // "*" must be the whole name.
    return !FindSOMChar(name, '[') && !FindSOMChar(name, ']')
        && (name == "*" || !FindSOMChar(name, '*'));
}

std::optional<XFAScriptValue> takeString(std::string_view& text)
{
    const std::string_view quote = text.substr(0, 1);
    text.remove_prefix(1);
    std::string value;
    // A doubled quote stands for one: 'it''s' gives "it", then the quote added by the loop, then
    // "s". If the closing quote is missing, the loop runs out and there is no string.
    for (std::size_t end; (end = text.find(quote)) != npos; value += quote) {
        value += text.substr(0, end);
        text.remove_prefix(end + 1);
        if (!take(text, quote))
            return xqString(std::string_view(value));
    }
    return std::nullopt;
}

std::optional<XFAScriptValue> takeArgument(
    std::string_view& text, std::span<const xqObjRef> contextObjects)
{
    if (text.starts_with('"') || text.starts_with('\''))
        return takeString(text);
    if (take(text, "%null%"))
        return XFAScriptValue(nullptr);
    if (take(text, "#")) {
        const auto number = takeNumber(text);
        // Refused when there is no such context object, so the access below stays within the span.
        if (!number || *number >= std::ssize(contextObjects))
            return std::nullopt;
        return contextObjects[static_cast<std::size_t>(*number)];
    }
    const bool isNegative = take(text, "-");
    const std::string_view digits = takeAll(text, "0123456789.");
    const double number = ParseEngineNumber(xqString(digits), true);
    // A number may start with a dot only after a minus sign: "-.5" is taken and ".5" is not.
    if (digits.empty() || (!isNegative && digits.starts_with('.')) || !std::isfinite(number))
        return std::nullopt;
    return isNegative ? -number : number;
}

}

std::optional<std::size_t> FindSOMChar(std::string_view text, char wanted, std::size_t offset)
{
    // The closing brackets still expected, with the innermost last. The wanted character counts
    // only while this is empty: in "a[b.c].d" the first dot found is at 6, not at 3.
    std::string closers;
    for (std::size_t i = offset; i < text.size(); ++i) {
        const char c = text[i];
        // Comes before the brackets are handled, so that an opening bracket can itself be the one
        // wanted.
        if (closers.empty() && c == wanted)
            return i;
        // Skips the next character, so an escaped dot, bracket or quote has no meaning here.
        if (c == '\\')
            ++i;
        else if (c == '(' || c == '[')
            closers += c == '(' ? ')' : ']';
        else if (closers.ends_with(c))
            closers.pop_back();
        else if ((c == '"' || c == '\'')
            && (i = text.find(c, i + 1)) == npos) // a doubled one opens the next
            break;
    }
    return std::nullopt;
}

std::optional<std::size_t> FindNextSOMStep(std::string_view expression, std::size_t offset)
{
    auto dot = FindSOMChar(expression, '.', offset);
    // A dot before a bracket starts a predicate, which belongs to the same step. In "row.[$.y].x"
    // the dot at 3 is passed over, the one at 6 is inside the bracket, and the step ends at 9.
    while (dot && contains(expression.substr(*dot + 1, 1), "(["))
        dot = FindSOMChar(expression, '.', *dot + 1);
    return dot;
}

xqString UnescapeSOMName(const xqString& name)
{
    // Other escapes keep their backslash.
    return xqString(name).replaceAll("\\.", ".").replaceAll("\\-", "-");
}

std::optional<SOMStep> ParseSOMStep(std::string_view text)
{
    text = trimmed(text, blanks);
    SOMStep step;
    std::string_view name = text;
    // FindNextSOMStep has already split at the other dots, so one that is left must start a
    // predicate. That has to reach the end of the text, so nothing can follow it.
    if (const auto dot = FindSOMChar(text, '.')) {
        const std::size_t open = *dot + 1;
        const auto predicate
            = contains(text.substr(open, 1), "([") ? bracketedRest(text, open) : std::nullopt;
        if (!predicate)
            return std::nullopt;
        name = text.substr(0, *dot);
        // The predicate needs all occurrences to choose from. An index before it, as in
        // "row[1].[$.y]", stays in the name and is refused below.
        step.index.kind = SOMIndex::Kind::all;
        step.predicateLanguage = text[open] == '(' ? "javascript" : "formcalc";
        step.predicate = xqString(*predicate);
    } else if (const auto open = FindSOMChar(text, '[')) {
        const auto inside = bracketedRest(text, *open);
        const auto index = inside ? parseIndex(*inside) : std::nullopt;
        if (!index)
            return std::nullopt;
        name = trimmed(text.substr(0, *open), blanks);
        step.index = *index;
    }
    if (name.empty() || !isPlainName(name))
        return std::nullopt;
    step.name = xqString(name);
    // A method call keeps its backslashes, because they may be part of a quoted argument.
    if (contains(name, "\\") && !contains(name, "("))
        step.name = UnescapeSOMName(step.name);
    return step;
}

std::optional<SOMMethodCall> ParseSOMMethodCall(
    std::string_view name, std::size_t open, std::span<const xqObjRef> contextObjects)
{
    const auto inside = bracketedRest(name, open);
    if (!inside)
        return std::nullopt;
    SOMMethodCall call{xqString(trimmed(name.substr(0, open), blanks))};
    std::string_view rest = trimmed(*inside, blanks);
    while (!rest.empty()) {
        // From the second argument on a comma is needed. After a trailing one, as in "f(1,)", no
        // argument follows and the call is refused, while "f()" has none and is accepted.
        if (!call.arguments.empty() && !take(rest, ","))
            return std::nullopt;
        takeAll(rest, blanks);
        auto argument = takeArgument(rest, contextObjects);
        if (!argument)
            return std::nullopt;
        call.arguments.push_back(std::move(*argument));
        takeAll(rest, blanks);
    }
    return call;
}
