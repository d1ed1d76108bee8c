#pragma once

#include "forms/engine/base/xq_string.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>

// How picture clauses read and write digits. Positions are bytes of the text.

// The digits of a script: its zero, or the full-width forms of ASCII.
struct DigitSet {
    char32_t zero = U'0';
    bool isFullWidth = false;

    char32_t first() const { return isFullWidth ? U'\uFF10' : zero; }
};

char32_t ToFullWidthChar(char32_t codePoint, bool isFullWidth) noexcept;
char32_t FromFullWidthChar(char32_t codePoint) noexcept; // others stay
xqString ToFullWidthText(const xqString& text, bool isFullWidth);

// The digits from start to end; they aren't checked.
std::int64_t ParseDigitRun(
    const xqString& text, std::size_t start, std::size_t end, const DigitSet& digits);
// How many digits stand there, up to that many characters; 0 for none.
std::size_t CountDigitRun(
    const xqString& text, std::size_t start, std::size_t maximum, const DigitSet& digits);
// The last digits of the value: at most that many, or exactly.
xqString FormatDigits(std::int64_t value, std::size_t maximum, const DigitSet& digits);
xqString FormatDigitsPadded(std::int64_t value, std::size_t count, const DigitSet& digits);

// 0 to 9, then the signs for ten, hundred and thousand.
using IdeographicNumeralTable = std::array<char32_t, 13>;

enum class IdeographicForm {
    digits, // two zero zero five
    full, // one thousand zero five
    brief, // thousand five
};
// 0 to 9999. Without a table, the text is empty.
xqString FormatIdeographicNumber(
    std::int64_t value, const IdeographicNumeralTable* table, IdeographicForm form);
std::int64_t ParseIdeographicNumber(const xqString& text, std::size_t start, std::size_t end,
    const IdeographicNumeralTable& table, bool hasSigns);
// How many characters form a number there; 0 for none. U+5143, the first year of an era, is one.
std::size_t MatchIdeographicNumber(const xqString& text, std::size_t start, std::size_t maximum,
    const IdeographicNumeralTable& table, bool hasSigns);

// The position behind the literal, when it stands there. Full-width text may match ASCII.
std::optional<std::size_t> MatchPictureLiteral(
    const xqString& text, std::size_t position, const xqString& literal, bool allowsFullWidth);
bool ContainsPictureChar(const xqString& set, char32_t codePoint);
// The position moves behind the character that was compared.
bool PictureCharAtEquals(
    const xqString& text, std::size_t& position, char32_t character, bool isFullWidth);
// The index of the longest text that stands there; of equally long ones the first.
std::optional<std::size_t> MatchLongestCandidate(const xqString& text, std::size_t position,
    std::span<const xqString> candidates, bool ignoresCase);
std::size_t AdvanceCodePoints(const xqString& text, std::size_t position, std::size_t count);
