/*
 * Provides the text functions of scripts, for searching, cutting, trimming, changing case, padding
 * and joining. Arguments become texts or integers first; positions are then carried from
 * characters to bytes, mainly by advance and findSpan, and the cutting itself works on bytes.
 * Negative counts become zero and starts beyond the text are moved back, so such arguments give a
 * text instead of an error. Padding beyond the limit throws.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/base/digits.h"
#include "forms/engine/base/uuid.h"
#include "forms/engine/formcalc/functions/arguments.h"
#include "forms/engine/formcalc/number_conversions.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/engine/locale/clock_reads.h"

#include <algorithm>

// Positions and lengths in scripts count characters from 1 on; those of strings count bytes.

namespace {

// A text that is nothing but padding isn't made longer than this.
constexpr std::int32_t maxPadding = 1 << 24;

// The position so many characters further on, or the end of the text.
std::size_t advance(const xqString& text, std::size_t position, std::int64_t characters)
{
    // Negative counts are cut to 0, since as std::size_t they would be huge.
    return AdvanceCodePoints(
        text, position, static_cast<std::size_t>(std::max<std::int64_t>(characters, 0)));
}

struct Span {
    std::size_t start;
    std::size_t length;
};

// What the second and third argument tell. A start behind the end is the last character.
Span findSpan(ParserImpl& engine, const xqString& text, CalcArguments arguments)
{
    // In "aéz", where é takes two bytes, a first of 2 and a count of 1 give start 1 and length 2.
    // A first of 9 runs to the end at byte 4 and steps back to the z at byte 3.
    const std::int32_t first = std::max(integerArgument(engine, arguments, 1), 1);
    const std::int32_t count = integerArgument(engine, arguments, 2);
    std::size_t start = advance(text, 0, first - 1);
    if (start == text.length())
        text.prevCodePoint(start);
    return {start, advance(text, start, count) - start};
}

template <class Map> CalcValue mapCharacters(const xqString& text, Map map)
{
    xqString mapped = xqString::getEmpty();
    mapped.reserve(text.length());
    for (std::size_t position = 0; position < text.length();) {
        const std::size_t start = position;
        const char32_t character = text.nextCodePoint(position);
        // Unchanged characters are copied as the bytes they had, without encoding them again.
        if (const char32_t other = map(character); other != character)
            mapped.appendCodePoint(other);
        else
            mapped.append(text.view().substr(start, position - start));
    }
    return CalcValue::makeText(mapped);
}

bool isSpace(char32_t character)
{
    return IsAsciiSpace(character) || IsSpaceChar(character);
}

}

namespace calc_functions {

CalcValue At(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    const auto found = text.find(engine.toText(arguments[1]));
    // What find gives is a byte offset. For z in "aéz" it is 3, with two characters before it, so
    // the answer is 3 as well; 0 means not found.
    return CalcValue::makeNumber(found ? 1.0 + text.countCodePoints(0, *found) : 0);
}

CalcValue Concat(ParserImpl& engine, CalcArguments arguments)
{
    std::vector<CalcValue> expanded;
    // When this returns false the result is null; otherwise nulls among the values are skipped.
    if (!ExpandArgAccessors(engine, arguments, expanded))
        return {};
    xqString text = xqString::getEmpty();
    for (const CalcValue& argument : arguments)
        for (const CalcValue& value : engine.expandValues(argument))
            if (!value.isNull())
                text.append(engine.toText(value).view());
    return CalcValue::makeText(text);
}

CalcValue Left(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    const std::int32_t count = integerArgument(engine, arguments, 1);
    return CalcValue::makeText(text.substring(0, advance(text, 0, count)));
}

CalcValue Len(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(engine.toText(arguments[0]).countCodePoints());
}

CalcValue Lower(ParserImpl& engine, CalcArguments arguments)
{
    // U+FF21 to U+FF3A are the fullwidth capitals A to Z; their small letters lie 0x20 further on.
    return mapCharacters(engine.toText(arguments[0]),
        [](char32_t c) { return c >= 0xFF21 && c <= 0xFF3A ? c + 0x20 : ToLowerLatin1(c); });
}

CalcValue LTrim(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    std::size_t start = 0;
    // The test itself moves next past the character it reads, and start follows just for spaces.
    // So start stops in front of the first other character: for " a" next ends at 2 and start at
    // 1.
    for (std::size_t next = 0; next < text.length() && isSpace(text.nextCodePoint(next));)
        start = next;
    return CalcValue::makeText(text.substring(start));
}

CalcValue Replace(ParserImpl& engine, CalcArguments arguments)
{
    xqString text = engine.toText(arguments[0]);
    const xqString searched = engine.toText(arguments[1]);
    const xqString replacement = textArgument(engine, arguments, 2);
    return CalcValue::makeText(text.replaceAll(searched, replacement));
}

CalcValue Right(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    // A negative count would put the start behind the text. A count above the length makes the
    // difference negative, which advance takes as 0, giving the whole text. "abcde" with 2 skips 3
    // characters and gives "de".
    const std::int32_t count = std::max(integerArgument(engine, arguments, 1), 0);
    const auto length = static_cast<std::int64_t>(text.countCodePoints());
    return CalcValue::makeText(text.substring(advance(text, 0, length - count)));
}

CalcValue RTrim(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    std::size_t end = text.length();
    // As in LTrim, but backwards: prevCodePoint moves before, and end follows while spaces are
    // found.
    for (std::size_t before = end; before > 0 && isSpace(text.prevCodePoint(before));)
        end = before;
    return CalcValue::makeText(text.substring(0, end));
}

CalcValue Space(ParserImpl& engine, CalcArguments arguments)
{
    const std::int32_t count = std::max(integerArgument(engine, arguments, 0), 0);
    if (count > maxPadding)
        throw xqCalcException();
    return CalcValue::makeText(xqString().fill(static_cast<std::size_t>(count), ' '));
}

// A number that is too wide becomes asterisks.
CalcValue Str(ParserImpl& engine, CalcArguments arguments)
{
    const double number = engine.toNumber(arguments[0]);
    std::int32_t width = integerArgument(engine, arguments, 1, 10);
    const std::int32_t decimals = integerArgument(engine, arguments, 2);
    // A negative width counts as not given.
    if (width < 0)
        width = 10;
    if (width > maxPadding)
        throw xqCalcException();

    const xqString text = FormatRounded(number, decimals);
    const auto wanted = static_cast<std::size_t>(width);
    // 12.5 with one decimal gets two leading blanks in a width of 6, and becomes "***" in a width
    // of 3.
    if (text.length() > wanted)
        return CalcValue::makeText(xqString().fill(wanted, '*'));
    return CalcValue::makeText(xqString().fill(wanted - text.length(), ' ').append(text.view()));
}

CalcValue Stuff(ParserImpl& engine, CalcArguments arguments)
{
    xqString text = engine.toText(arguments[0]);
    const auto [start, length] = findSpan(engine, text, arguments);
    const xqString inserted = textArgument(engine, arguments, 3);
    // A length of 0 removes nothing, so the text is just inserted at start. "abc" with 2, 1 and
    // "X" becomes "aXc".
    return CalcValue::makeText(text.replace(inserted, start, length));
}

CalcValue Substr(ParserImpl& engine, CalcArguments arguments)
{
    const xqString text = engine.toText(arguments[0]);
    const auto [start, length] = findSpan(engine, text, arguments);
    return CalcValue::makeText(text.substring(start, length));
}

CalcValue Upper(ParserImpl& engine, CalcArguments arguments)
{
    // The fullwidth small letters U+FF41 to U+FF5A are moved back to their capitals.
    return mapCharacters(engine.toText(arguments[0]),
        [](char32_t c) { return c >= 0xFF41 && c <= 0xFF5A ? c - 0x20 : ToUpperLatin1(c); });
}

CalcValue Uuid(ParserImpl& engine, CalcArguments arguments)
{
    ++xfaClockReads; // another one each time
    const bool hasHyphens = integerArgument(engine, arguments, 0) != 0;
    xqString text = xqUUID::random().toString();
    return CalcValue::makeText(hasHyphens ? text : text.replaceAll("-", ""));
}

}
