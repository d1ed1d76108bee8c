/*
 * Makes date, time and number pictures from a locale's patterns. For numbers, getNumberPicture
 * takes the pattern of the style, works out the decimals and the length wanted, and has a
 * PictureBuilder change the fraction and then widen the whole part. Widening comes last because
 * the builder finds the radix point once and doesn't follow it when it shifts. Date and time
 * patterns are joined as they are, or get the locale's own letters by their position in a field
 * table.
 */
#include "forms/engine/base/unicode.h"
#include "forms/engine/locale/fallback_list.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <string>

// Pictures that are made of a locale's patterns.

namespace {

constexpr bool isDigitSymbol(char c)
{
    return c == '8' || c == '9' || c == 'z' || c == 'Z';
}
constexpr bool isRadixSymbol(char c)
{
    return c == '.' || c == 'v' || c == 'V';
}

// The picture of a number style, made of the locale's pattern.
class PictureBuilder {
public:
    explicit PictureBuilder(std::string pattern)
        : picture_(std::move(pattern))
        , radix_(findRadix())
        , hasRadix_(radix_ < picture_.size() && isRadixSymbol(picture_[radix_]))
    {
    }

    std::size_t countFractionDigits() const
    {
        // When radix_ is the length of the picture, the loop doesn't start and the count is 0.
        std::size_t end = radix_ + 1;
        while (end < picture_.size() && isDigitSymbol(picture_[end]))
            ++end;
        return end - radix_ - 1;
    }
    bool contains(char symbol) const { return picture_.find(symbol) != picture_.npos; }
    const std::string& getText() const { return picture_; }

    void removeFractionDigits()
    {
        // The position is capped because erase throws for one beyond the end.
        picture_.erase(std::min(radix_ + 1, picture_.size()), countFractionDigits());
    }
    void removeFraction()
    {
        // The decimals go first, while radix_ still marks the point. Afterwards radix_ is the end
        // of the whole digits, which widen relies on.
        removeFractionDigits();
        if (hasRadix_)
            picture_.erase(radix_, 1);
    }
    // All digits of the fraction become that symbol, and there are at least as many as the
    // precision.
    void setFraction(char from, char symbol, std::size_t precision)
    {
        if (!hasRadix_)
            return;
        const auto digits = picture_.begin() + static_cast<std::ptrdiff_t>(radix_) + 1;
        // Other symbols than the given one stay. With "z" for "9" and a precision of 3, "z9.99"
        // becomes "z9.zzz"; a smaller precision removes nothing.
        std::replace(digits, picture_.end(), from, symbol);
        if (const std::size_t count = countFractionDigits(); count < precision)
            picture_.insert(radix_ + 1, precision - count, symbol);
    }

    // Puts groups, or single digits, before the digits until the picture has the length.
    void widen(std::size_t length, bool hasGroups)
    {
        // The length counts all characters of the picture, not just digits. Inserting moves the
        // point but not radix_, so no other change may follow.
        std::size_t place = picture_.find("z,");
        std::string group = "z";
        if (place == picture_.npos) {
            place = std::min(picture_.find_first_of("89zZ"), picture_.size());
        } else {
            // A group reaches from the first comma to the next one or to the radix point: 4
            // characters in "z,zz9", 3 in "z,zz,zz9".
            const std::size_t next = std::min(picture_.find(',', place + 2), radix_);
            ++place;
            if (next > place + 1) {
                group.assign(next - place, 'z');
                if (hasGroups) {
                    group.front() = ',';
                    // The separators need room beside the digits: 10 becomes 10 + 14 / 4 = 13, and
                    // "z,zz9" grows to "z,zzz,zzz,zz9", which has 10 digits.
                    length += (group.size() + length) / group.size();
                } else {
                    // The commas become digit places: "z,zz9" is "zzzz9" before more are put in.
                    std::replace(picture_.begin() + place, picture_.begin() + radix_, ',', 'z');
                }
            }
        }
        // Groups go in whole, so the picture can end up longer than the length.
        while (picture_.size() < length)
            picture_.insert(place, group);
    }

private:
    // The end of the digits before the radix point: the point, or else what follows them.
    std::size_t findRadix() const
    {
        // The first symbol of this list that occurs decides, even if another stands further left.
        // "zz9 %" ends at 3, where the space follows a digit. In "$ zz9" it doesn't, so the end is
        // that of the picture.
        for (const char symbol : {'.', 'v', 'V', 'E', ' ', '%'}) {
            const std::size_t found = picture_.find(symbol);
            if (found == picture_.npos)
                continue;
            const bool isEnd
                = found > 0 ? isDigitSymbol(picture_[found - 1]) : isRadixSymbol(symbol);
            return isEnd ? found : picture_.size();
        }
        return picture_.size();
    }

    // The order of these members matters: radix_ is searched in picture_, and hasRadix_ reads
    // both.
    std::string picture_;
    std::size_t radix_;
    bool hasRadix_;
};

// A picture of many digits gives up decimals beyond those of the pattern.
std::size_t limitPrecision(std::size_t precision, std::size_t patternDigits, std::size_t length)
{
    constexpr std::size_t mostDigits = 16;
    // A dropped decimal shortens the length as well: 8 decimals at length 20, with 2 in the
    // pattern, end as 4 at length 16.
    while (precision > patternDigits && length > mostDigits) {
        --precision;
        --length;
    }
    return precision;
}

// The fields of a pattern in the symbols of pictures, in the order of the locales' pattern letters.
constexpr std::string_view dateFields = "GYMD     EJFWw     ";
// Dates and times need tables of their own because "M" is in both: index 2 in a date, 6 in a time.
constexpr std::string_view timeFields = "    KHMSF     AhkZz";

// A locale may have fewer letters than there are fields; the symbol then stays.
char32_t MapPatternLetter(char symbol, const xqUCS4& letters, std::string_view fields)
{
    // A letter that isn't among the fields gives npos, which fails the comparison too, so it stays
    // as well.
    const std::size_t field = fields.find(symbol);
    return field < letters.length() ? letters[field] : static_cast<char32_t>(symbol);
}

// Empty when a quote stays open.
xqString TranslatePatternLetters(
    std::string_view pattern, const xqUCS4& letters, std::string_view fields)
{
    xqString result = xqString::getEmpty();
    bool isQuoted = false;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const char c = pattern[i];
        if (c == '\'') {
            // Inside quotes, two quotes are one character: "'o''clock'" gives "o'clock". Outside,
            // the first opens and the second closes, and nothing is added.
            const bool isDoubled = isQuoted && pattern.substr(i + 1).starts_with('\'');
            if (isDoubled)
                result.appendChar(pattern[++i]);
            else
                isQuoted = !isQuoted;
        } else if (isQuoted) {
            result.appendChar(c);
        } else if (isASCIILetter(c)) {
            result.appendCodePoint(MapPatternLetter(c, letters, fields));
        } else {
            // Unquoted, these three are wildcards in pictures, so a blank takes their place.
            result.appendChar(c == '*' || c == '+' || c == '?' ? ' ' : c);
        }
    }
    return isQuoted ? xqString::getEmpty() : result;
}

}

xqString xqLocaleFallbackList::getLocalDatePattern(std::int32_t style) const
{
    return TranslatePatternLetters(getDatePattern(style), xqUCS4(getPatternLetters()), dateFields);
}

xqString xqLocaleFallbackList::getLocalTimePattern(std::int32_t style) const
{
    return TranslatePatternLetters(getTimePattern(style), xqUCS4(getPatternLetters()), timeFields);
}

xqString xqLocaleFallbackList::getDateTimePattern(std::int32_t style, DateTimeForm form) const
{
    const std::string date(getDatePattern(style).view());
    const std::string time(getTimePattern(style).view());
    return xqString(
        std::string_view(form == DateTimeForm::clauses ? "date{" + date + "} time{" + time + "}"
                                                       : date + " " + time));
}

xqString xqLocaleFallbackList::getNumberPicture(
    NumberStyle style, const NumberPictureOptions& options) const
{
    const bool isCurrency = style == NumberStyle::currency;
    const bool isPercent = style == NumberStyle::percent;
    std::string pattern(getNumberPattern(isCurrency ? 1 : isPercent ? 2 : 0).view());
    // The part up to the first bar is dropped.
    if (const std::size_t bar = pattern.find('|'); bar != pattern.npos)
        pattern.erase(0, bar + 1);
    PictureBuilder picture(std::move(pattern));

    if (style == NumberStyle::integer) {
        constexpr std::size_t length = 10;
        // Of the options, an integer heeds the grouping alone.
        picture.removeFraction();
        picture.widen(length, options.hasGroups);
        return xqString(std::string_view(picture.getText()));
    }

    const std::size_t patternDigits = picture.countFractionDigits();
    std::size_t precision = options.precision.value_or(patternDigits);
    std::size_t length = options.digitCount;
    // A symbol that occurs adds 1, however often it is repeated.
    for (const char sign : {'s', '(', ')'})
        length += picture.contains(sign);
    if (precision > 0 && precision < patternDigits)
        length += patternDigits - precision;
    // An exact precision skips this step, so its decimals aren't cut for a long picture.
    if (precision > 0 && !options.isExactPrecision && length > precision) {
        if (precision <= patternDigits)
            length += patternDigits - precision;
        else
            precision = limitPrecision(precision, patternDigits, length);
    }
    if (isCurrency)
        length += picture.contains('$') + picture.contains(' ');

    // The order of the cases decides: a percent picture loses its decimals whatever the precision,
    // and padding wins over keeping the fraction.
    if (isPercent) {
        length += picture.contains('%');
        picture.removeFractionDigits();
    } else if (precision == 0 && !options.keepsRadix) {
        picture.removeFraction();
    } else if (options.padsFraction) {
        picture.setFraction('z', '8', precision);
    } else if (!options.keepsFraction) {
        picture.setFraction('9', 'z', precision);
    }
    picture.widen(length, options.hasGroups);
    return xqString(std::string_view(picture.getText()));
}
