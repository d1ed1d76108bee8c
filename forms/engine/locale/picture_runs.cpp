/*
 * Writes values by the pieces of a picture and reads texts back by them, for dates and times
 * alike. WritePicture asks a callback for the text of a run, and PictureReader asks its subclass
 * through readRun, which in turn uses the protected read methods. These share the position in the
 * text and the view of the pieces still to come, with which a run of digits can tell how many to
 * leave to its neighbours.
 */
#include "forms/engine/locale/picture_runs.h"

#include <algorithm>
#include <vector>

// The exact names must be tested before the prefixes, or "zh_TW" would get the table for "zh".
// Those two tables differ only in the sign for zero.
const IdeographicNumeralTable* FindNumeralTable(std::string_view locale)
{
    static constexpr IdeographicNumeralTable japanese{
        U'〇', U'一', U'二', U'三', U'四', U'五', U'六', U'七', U'八', U'九', U'十', U'百', U'千'};
    static constexpr IdeographicNumeralTable traditional{
        U'零', U'一', U'二', U'三', U'四', U'五', U'六', U'七', U'八', U'九', U'十', U'百', U'千'};
    static constexpr IdeographicNumeralTable hangul{
        U'영', U'일', U'이', U'삼', U'사', U'오', U'육', U'칠', U'팔', U'구', U'십', U'백', U'천'};
    if (locale == "zh_TW" || locale == "zh_HK" || locale == "ko_KR_HANI")
        return &traditional;
    if (locale.starts_with("ja") || locale.starts_with("zh"))
        return &japanese;
    return locale.starts_with("ko") ? &hangul : nullptr;
}

// The count matters for Japanese only: a run of 3 gives plain digits, a run of 4 the brief form.
IdeographicForm GetNumeralForm(std::string_view locale, std::size_t count)
{
    if (locale.starts_with("zh"))
        return IdeographicForm::full;
    return locale.starts_with("ja") && count == 3 ? IdeographicForm::digits
                                                  : IdeographicForm::brief;
}

WrittenRun WriteShortNumber(
    std::int32_t value, const PictureItem& run, const xqLocaleFallbackList& locale)
{
    const bool isFullWidth = RunSymbol(run).isFullWidth;
    const DigitSet digits{locale.getZeroDigit(), isFullWidth};
    if (run.count == 1)
        return FormatDigits(value, 2, digits);
    if (run.count == 2)
        return FormatDigitsPadded(value, 2, digits);
    const auto* numerals = FindNumeralTable(locale.getName());
    // Three or four full-width symbols are written out, and only in a locale with a numeral table.
    // Any other run that gets here can't be written.
    if (!isFullWidth || run.count > 4 || !numerals)
        return std::nullopt;
    return FormatIdeographicNumber(value, numerals, GetNumeralForm(locale.getName(), run.count));
}

xqString WritePicture(std::span<const PictureItem> picture,
    const std::function<WrittenRun(const PictureItem&)>& writeRun)
{
    xqString result = xqString::getEmpty();
    for (const PictureItem& item : picture) {
        if (item.kind != PictureItem::symbol) {
            result.appendCodePoint(item.written());
        } else if (const WrittenRun run = writeRun(item)) {
            result.append(*run);
        } else {
            // One run that can't be written discards the pieces written before it, so a caller
            // never gets half a text.
            return xqString::getEmpty();
        }
    }
    return result;
}

bool PictureReader::readItem(const PictureItem& item)
{
    if (item.kind == PictureItem::symbol)
        return readRun(item);
    if (item.kind == PictureItem::literal)
        return SkipPictureLiteral(text_, position_, item.character);
    return readCharacters(item.character, 1);
}

bool PictureReader::readPicture(const xqString& picture, const xqString& symbols, bool mayEndEarly)
{
    const auto items = ReadPictureItems(picture, symbols);
    if (!items)
        return false;
    // This is only a view of the local items, so looking ahead works only while this method runs.
    next_ = *items;
    bool isAfterQuoted = false;
    while (!next_.empty()) {
        const PictureItem& item = next_.front();
        // The piece leaves the view before it is read, so that countDigitsNeededNext sees just
        // what follows it.
        next_ = next_.subspan(1);
        const bool isQuoted = item.kind == PictureItem::quoted;
        // With "HH'h'MM" the text "14h" may end here, before MM. A text that ends inside the
        // quoted part still fails, because the next piece is then quoted too.
        if (isAtEnd() && isAfterQuoted && !isQuoted && mayEndEarly)
            break;
        isAfterQuoted = isQuoted;
        if (!readItem(item))
            return false;
    }
    next_ = {};
    return isAtEnd();
}

// Adds up the runs that directly follow and are read as digits of the same width. A literal, a
// quoted character or a longer run such as MMMM ends the sum; F, J and Y count at any length.
std::size_t PictureReader::countDigitsNeededNext(bool isFullWidth) const
{
    std::size_t needed = 0;
    for (const PictureItem& item : next_) {
        const RunSymbol symbol(item);
        const bool isNumber = item.kind == PictureItem::symbol && symbol.isFullWidth == isFullWidth
            && numberSymbols_.containsCodePoint(symbol.letter)
            && (item.count <= 2 || "FJY"_xq.containsCodePoint(symbol.letter));
        if (!isNumber)
            break;
        needed += item.count;
    }
    return needed;
}

std::optional<PictureReader::Number> PictureReader::readDigits(
    std::size_t least, std::size_t most, bool isFullWidth)
{
    const DigitSet digits{zeroDigit_, isFullWidth};
    const std::size_t needed = countDigitsNeededNext(isFullWidth);
    const std::size_t found = CountDigitRun(text_, position_, most + needed, digits);
    if (found < least)
        return std::nullopt;
    // For "HMM" and "930", H finds 3 digits and MM needs 2, so H takes 1 and reads 9. With "1430"
    // it finds 4 and takes 2. The inner minimum keeps the unsigned difference from wrapping when
    // fewer digits are found than needed, and the clamp then still takes the least number.
    const std::size_t length = std::clamp(found - std::min(found, needed), least, most);
    const std::size_t end = AdvanceCodePoints(text_, position_, length);
    const auto value = static_cast<std::int32_t>(ParseDigitRun(text_, position_, end, digits));
    position_ = end;
    return Number{value, length};
}

std::optional<std::int32_t> PictureReader::readNumerals(std::size_t most, IdeographicForm form)
{
    const auto* numerals = FindNumeralTable(locale_.getName());
    const bool hasSigns = form != IdeographicForm::digits;
    const std::size_t length
        = numerals ? MatchIdeographicNumber(text_, position_, most, *numerals, hasSigns) : 0;
    // A locale without a table also ends here, so the table is not null below.
    if (length == 0)
        return std::nullopt;
    const std::size_t end = AdvanceCodePoints(text_, position_, length);
    const std::int64_t value = ParseIdeographicNumber(text_, position_, end, *numerals, hasSigns);
    position_ = end;
    return static_cast<std::int32_t>(value);
}

// Mirrors WriteShortNumber: a run of 1 takes one or two digits, a run of 2 exactly two, and
// full-width runs of 3 or 4 take numerals in the form they are written in.
std::optional<std::int32_t> PictureReader::readShortNumber(const PictureItem& run)
{
    const bool isFullWidth = RunSymbol(run).isFullWidth;
    if (run.count <= 2) {
        const auto number = readDigits(run.count, 2, isFullWidth);
        return number ? std::optional(number->value) : std::nullopt;
    }
    if (!isFullWidth || run.count > 4)
        return std::nullopt;
    return readNumerals(2, GetNumeralForm(locale_.getName(), run.count));
}

std::optional<std::size_t> PictureReader::readName(
    std::span<const xqString> names, bool ignoresCase, bool isFullWidth)
{
    std::vector<xqString> candidates(names.begin(), names.end());
    if (isFullWidth)
        for (const xqString& name : names)
            candidates.push_back(ToFullWidthText(name, true));
    const auto found = MatchLongestCandidate(text_, position_, candidates, ignoresCase);
    if (!found)
        return std::nullopt;
    position_ += candidates[*found].length();
    // The full-width names follow the plain ones in the same order, so the remainder gives the
    // index in names: of 12 names, candidate 14 is the full-width form of name 2.
    return *found % names.size();
}

std::optional<char32_t> PictureReader::readOneOf(const xqString& characters, bool isFullWidth)
{
    std::size_t end = position_;
    char32_t character = text_.nextCodePoint(end);
    if (isFullWidth)
        character = FromFullWidthChar(character);
    if (!characters.containsCodePoint(character))
        return std::nullopt;
    position_ = end;
    // For a full-width run this is the ordinary form of the character, so callers compare with one
    // form only.
    return character;
}

bool PictureReader::readCharacters(char32_t character, std::size_t count)
{
    // Works on a copy, so a mismatch after some equal characters leaves the position where it was.
    std::size_t end = position_;
    for (; count > 0; --count)
        if (text_.nextCodePoint(end) != character)
            return false;
    position_ = end;
    return true;
}
