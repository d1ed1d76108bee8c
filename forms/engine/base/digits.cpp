/*
 * Reads, writes and matches numbers and literals for pictures, in the digits of a DigitSet, in
 * ideographic numerals and in full-width forms. Matching and parsing are separate steps: the Count
 * and Match functions say how far a number reaches, and the Parse functions then compute its value
 * from that range. Positions are offsets into the text that nextCodePoint moves on, whereas counts
 * are in code points.
 */
#include "forms/engine/base/digits.h"

#include "forms/engine/base/unicode.h"

#include <algorithm>
#include <string>

namespace {

// "!" is 0x21 and its full-width form 0xFF01; the other visible ASCII characters keep the same
// distance.
constexpr char32_t toFullWidth = 0xFEE0; // from ASCII

// A numeral's place in the table; nothing for other characters.
std::optional<std::size_t> indexOf(const IdeographicNumeralTable& table, char32_t c)
{
    const auto found = std::ranges::find(table, c);
    // Zero is no numeral, even where the table holds a zero.
    if (c == 0 || found == table.end())
        return std::nullopt;
    return static_cast<std::size_t>(found - table.begin());
}

// The table has the digits 0 to 9 at their own places, then these signs.
constexpr std::size_t ten = 10;
constexpr std::size_t hundred = 11;
constexpr std::size_t thousand = 12;
constexpr char32_t firstYearOfEra = 0x5143;

}

char32_t ToFullWidthChar(char32_t c, bool isFullWidth) noexcept
{
    if (!isFullWidth)
        return c;
    // The space has its own wide form outside the shifted range. Control characters and everything
    // beyond ASCII stay as they are.
    return c > 0x20 && c < 0x7F ? c + toFullWidth : c == ' ' ? U'\u3000' : c;
}

char32_t FromFullWidthChar(char32_t c) noexcept
{
    return c >= 0xFF01 && c <= 0xFF5E ? c - toFullWidth : c == 0x3000 ? U' ' : c;
}

xqString ToFullWidthText(const xqString& text, bool isFullWidth)
{
    if (!isFullWidth)
        return text;
    xqString result = xqString::getEmpty();
    for (std::size_t position = 0; position < text.length();)
        result.appendCodePoint(ToFullWidthChar(text.nextCodePoint(position), true));
    return result;
}

// Doesn't check the characters: the range must hold digits of this set only, as CountDigitRun
// finds them.
std::int64_t ParseDigitRun(
    const xqString& text, std::size_t start, std::size_t end, const DigitSet& digits)
{
    std::uint64_t value = 0; // a run that is too long wraps around
    while (start < std::min(end, text.length()))
        value = value * 10 + (text.nextCodePoint(start) - digits.first());
    return static_cast<std::int64_t>(value);
}

std::size_t CountDigitRun(
    const xqString& text, std::size_t start, std::size_t maximum, const DigitSet& digits)
{
    std::size_t count = 0;
    // The subtraction is unsigned: a character before the set's zero wraps around to a huge value,
    // so one comparison checks both ends.
    while (
        count < maximum && start < text.length() && text.nextCodePoint(start) - digits.first() < 10)
        ++count;
    return count;
}

// A maximum below the number of digits cuts off the leading ones: 2024 with a maximum of 2 becomes
// "24".
xqString FormatDigits(std::int64_t value, std::size_t maximum, const DigitSet& digits)
{
    std::size_t count = 1;
    for (std::int64_t rest = value / 10; rest != 0; rest /= 10)
        ++count;
    return FormatDigitsPadded(value, std::min(count, maximum), digits);
}

xqString FormatDigitsPadded(std::int64_t value, std::size_t count, const DigitSet& digits)
{
    std::u32string text(count, digits.first());
    // Fills from the right: 7 with a count of 3 becomes "007". The sign is dropped digit by digit,
    // since the lowest 64-bit value has no positive counterpart.
    for (auto digit = text.rbegin(); digit != text.rend(); ++digit, value /= 10)
        *digit += static_cast<char32_t>(std::abs(value % 10));
    return xqString(text);
}

// Needs a value from 0 to 9999: there is no sign above the thousand, and a negative digit would
// index outside the table.
xqString FormatIdeographicNumber(
    std::int64_t value, const IdeographicNumeralTable* table, IdeographicForm form)
{
    if (!table)
        return xqString::getEmpty();
    const auto& numerals = *table;
    const auto digit = [&](std::int64_t place) {
        return numerals[static_cast<std::size_t>(value / place % 10)];
    };
    std::u32string text;
    if (form == IdeographicForm::digits) {
        // Skips leading zeros but keeps inner ones: 205 gives the numerals 2, 0 and 5. The units
        // always follow, so 0 gives one numeral.
        for (const int place : {1000, 100, 10}) {
            if (!text.empty() || value >= place)
                text += digit(place);
        }
        return xqString(text + digit(1));
    }

    const bool isFull = form == IdeographicForm::full;
    const std::int64_t units = value % 10;
    bool hasZero = false;
    // In the full form a zero marks a skipped place before the units: 205 is written 2, hundred,
    // 0, 5. Nothing is marked when the units are 0, as in 1010.
    const auto addZero = [&] {
        if (isFull && !hasZero && units > 0 && !text.empty()) {
            text += numerals[0];
            hasZero = true;
        }
    };
    if (value >= 1000) {
        // The shorter form leaves out a 1 before the thousand, and likewise before the hundred:
        // 1100 is just thousand, hundred.
        if (isFull || value >= 2000)
            text += digit(1000);
        text += numerals[thousand];
    }
    if (value % 1000 >= 100) {
        if (isFull || value % 1000 >= 200)
            text += digit(100);
        text += numerals[hundred];
    } else if (value % 100 >= 10) {
        addZero();
    }
    if (value % 100 >= 10) {
        // A 1 before the ten is left out in both forms: 15 is ten, 5.
        if (value % 100 >= 20)
            text += digit(10);
        text += numerals[ten];
    } else {
        addZero();
    }
    // The value 0 has written nothing so far and needs its numeral.
    if (units > 0 || text.empty())
        text += digit(1);
    return xqString(text);
}

// With signs, a digit waits in value until a sign takes it as its count; what waits at the end are
// the units. So 2, hundred, 0, 5 stores 2 hundreds and ends with 5, which makes 205. Without signs
// the digits form a decimal number that the first other character ends.
std::int64_t ParseIdeographicNumber(const xqString& text, std::size_t start, std::size_t end,
    const IdeographicNumeralTable& table, bool hasSigns)
{
    std::array<std::int64_t, 3> counts{}; // of tens, hundreds and thousands
    std::int64_t value = 0;
    end = std::min(end, text.length());
    while (start < end) {
        const auto index = indexOf(table, text.nextCodePoint(start));
        if (index && *index < ten) {
            value = (hasSigns ? 0 : value * 10) + static_cast<std::int64_t>(*index);
        } else if (!hasSigns) {
            break;
        } else if (index) {
            // A sign with no digit before it counts once: ten, 5 is 15.
            counts[*index - ten] = std::max<std::int64_t>(value, 1);
            value = 0;
        }
    }
    return value + counts[0] * 10 + counts[1] * 100 + counts[2] * 1000;
}

// Returns the number of code points that form a number, 0 for none. The maximum holds only without
// signs; with them the grammar ends the number: signs must go down, and two digits other than zero
// can't follow each other. So 2, hundred, 0, 5 counts 4, but 2, 5 only 1.
std::size_t MatchIdeographicNumber(const xqString& text, std::size_t start, std::size_t maximum,
    const IdeographicNumeralTable& table, bool hasSigns)
{
    std::size_t count = 0;
    std::size_t lowestSign = thousand + 1; // they go down
    bool hasDigit = false; // that no sign has counted yet
    while (start < text.length() && (hasSigns || count < maximum)) {
        const char32_t c = text.nextCodePoint(start);
        // Standing first, this character is a whole number of one code point. After numerals it
        // ends them and isn't counted.
        if (c == firstYearOfEra)
            return std::max<std::size_t>(count, 1);
        const auto index = indexOf(table, c);
        if (!index || (*index >= ten && (!hasSigns || *index >= lowestSign)))
            break;
        if (*index >= ten) {
            lowestSign = *index;
            hasDigit = false;
        } else if (hasSigns) {
            if (hasDigit)
                break;
            // A zero only marks a skipped place, so another digit may follow it.
            hasDigit = *index != 0;
        }
        ++count;
    }
    return count;
}

// Returns the position behind the literal, or nothing at the first difference. Only the text's
// characters are narrowed, so a wide "A" in the text matches a plain one in the literal, but not
// the reverse. An empty literal matches without moving.
std::optional<std::size_t> MatchPictureLiteral(
    const xqString& text, std::size_t position, const xqString& literal, bool allowsFullWidth)
{
    for (std::size_t i = 0; i < literal.length();) {
        const char32_t expected = literal.nextCodePoint(i);
        const char32_t found = text.nextCodePoint(position);
        if (found != expected && !(allowsFullWidth && FromFullWidthChar(found) == expected))
            return std::nullopt;
    }
    return position;
}

bool ContainsPictureChar(const xqString& set, char32_t codePoint)
{
    // The set must hold the plain form of a character: a wide one in it is never found, because
    // the character sought is narrowed first.
    const char32_t c = FromFullWidthChar(codePoint);
    return c < 0x80 ? set.view().find(static_cast<char>(c)) != std::string_view::npos
                    : set.containsCodePoint(c);
}

// Moves the position past the character whether it matches or not, so a caller that wants to try
// something else there must keep the old one.
bool PictureCharAtEquals(
    const xqString& text, std::size_t& position, char32_t character, bool isFullWidth)
{
    return text.nextCodePoint(position) == ToFullWidthChar(character, isFullWidth);
}

std::optional<std::size_t> MatchLongestCandidate(const xqString& text, std::size_t position,
    std::span<const xqString> candidates, bool ignoresCase)
{
    // The limit keeps substr from throwing for a position behind the end.
    const std::string_view rest = text.view().substr(std::min(position, text.length()));
    std::optional<std::size_t> longest;
    std::size_t length = 0;
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        const xqString& candidate = candidates[i];
        // Only a longer candidate can replace the one found: for "June", "June" beats "Jun" in
        // either order. Of equal ones the first wins, and empty ones never match.
        if (candidate.length() <= length || candidate.length() > rest.size())
            continue;
        const std::string_view found = rest.substr(0, candidate.length());
        if (ignoresCase ? candidate.compareNoCase(found) == 0 : candidate == found) {
            longest = i;
            length = candidate.length();
        }
    }
    return longest;
}

// Stops at the end of the text when fewer code points are left.
std::size_t AdvanceCodePoints(const xqString& text, std::size_t position, std::size_t count)
{
    for (; count > 0 && position < text.length(); --count)
        text.nextCodePoint(position);
    return position;
}
