/*
 * Writes and reads numbers by pictures such as "z,zz9.99". To write, LcNumber::format finds the
 * picture and hands it to a NumberWriter, which first turns the number into a row of digits as
 * wide as the picture and then walks through the picture's items, each digit symbol taking the
 * next digit. To read, LcNumber::parse leaves the matching to ReadFormattedNumber and then works
 * out value and text, dividing percentages by 100. Numbers are rounded by their decimal text where
 * possible, because a double holds fewer digits than a form may store.
 */
#include "forms/engine/locale/lc_number.h"

#include "forms/engine/base/digits.h"
#include "forms/engine/base/number_text.h"
#include "forms/engine/locale/number_picture.h"
#include "forms/engine/locale/number_reader.h"
#include "forms/engine/locale/plain_digits.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

constexpr std::size_t maxDecimals = 15;
// 309 digits, the point and 15 decimals make 325. As setNumber refuses wider pictures,
// NumberBuffer has room for all that printNumber writes, with an exponent too.
constexpr std::size_t maxWidth = 325; // the largest number with all its decimals

using NumberBuffer = std::array<char, 400>;

// The result points into buffer, so it is good only as long as the buffer lives and isn't written
// again.
std::string_view printNumber(
    NumberBuffer& buffer, double value, std::chars_format format, std::size_t precision)
{
    const auto end = std::to_chars(
        buffer.data(), buffer.data() + buffer.size(), value, format, static_cast<int>(precision));
    return {buffer.data(), static_cast<std::size_t>(end.ptr - buffer.data())};
}

// Finite decimal text, perhaps with spaces around it; no text at all is 0.
std::optional<double> readNumber(const xqString& text)
{
    if (text.isEmpty())
        return 0;
    std::string_view number = text;
    number.remove_prefix(std::min(number.find_first_not_of(" \t\n\v\f\r"), number.size()));
    number = number.substr(0, number.find_last_not_of(' ') + 1);
    // from_chars takes a minus but no plus, so the plus is removed here. "+-5" keeps it and fails,
    // as it would otherwise be read as -5.
    if (number.starts_with('+') && !number.starts_with("+-"))
        number.remove_prefix(1);
    double value = 0;
    const char* const end = number.data() + number.size();
    const auto found = std::from_chars(number.data(), end, value);
    if (found.ec == std::errc::result_out_of_range)
        xqString(number).toDouble(value); // next to 0, or infinite
    // Text behind the number, as in "12a", stops from_chars early. It also reads "inf" and "nan",
    // which the second check turns away.
    if (found.ptr != end || !std::isfinite(value))
        return std::nullopt;
    return value;
}

std::size_t countDecimals(const xqString& number)
{
    const auto point = number.findChar('.');
    return point ? number.length() - *point - 1 : 0;
}

// The number without its sign, rounded by its digits as they stand in the text: there may be more
// than a double keeps. Nothing when the text isn't plain.
std::optional<std::string> roundDigits(std::string_view number, std::size_t decimals)
{
    // Only a leading minus is dropped. Text with an exponent, a plus or spaces gives nothing, and
    // setFixed then prints the double instead.
    number.remove_prefix(number.starts_with('-'));
    number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
    if (number.find_first_not_of("0123456789.") != number.npos)
        return std::nullopt;
    return RoundDecimals(number, decimals);
}

double roundValue(double value, std::size_t decimals)
{
    // From 15 decimals on, the value stays as it is, since a double has hardly more digits to
    // round.
    if (decimals < maxDecimals)
        xqString(RoundDecimals(value, decimals)).toDouble(value);
    return value;
}

// Writes a number by a picture, whose digit symbols take the number's digits one after the other.
class NumberWriter {
public:
    // Keeps references to the picture and the locale, so both must outlive the writer. It serves
    // for one number: setNumber, then write, then takeResult, which moves the text out.
    NumberWriter(const NumberPicture& picture, const xqLocaleFallbackList& locale)
        : picture_(picture)
        , locale_(locale)
        , zeroDigit_(locale.getZeroDigit())
        , hasSign_(picture.hasSign)
    {
    }

    // False when it is no number.
    bool setNumber(const xqString& text);
    // False when the number doesn't fit the picture.
    bool write();
    LcNumber::Formatted takeResult() { return {std::move(result_), radixPosition_}; }

private:
    void setFixed(double value, const xqString& text);
    void setScientific(double value);
    bool writeRun(NumberSymbol symbol, std::size_t count);
    bool writeDigits(NumberSymbol symbol, std::size_t count);
    bool writeRadix(NumberSymbol symbol);
    void writeExponent(bool isFullWidth);

    char takeDigit() { return position_ < digits_.size() ? digits_[position_++] : '\0'; }
    // Whether a 0 that "z" stands for is left out.
    bool isDropped() const
    {
        // Before the point, zeros are dropped until a digit has been written. A hidden zero loses
        // its decimals in the same way.
        if (!isPastRadix_ || isHidden_)
            return !hasDigit_;
        // After the point, a 0 goes only when nothing but zeros follows: 12.50 by "zz9.zz" gives
        // "12.5", but the first 0 of 12.05 stays. With a point that isn't shown, as in "zz9vzz",
        // the zeros must stay, or 12.50 would read 125 and not 1250.
        return hasOnlyZerosLeft() && !picture_.hidesRadix()
            && (hasDigit_ || picture_.hidesFraction);
    }
    bool hasOnlyZerosLeft() const
    {
        return digits_.find_first_of("123456789", position_) == digits_.npos;
    }
    void put(const xqString& text, bool isFullWidth)
    {
        result_.append(ToFullWidthText(text, isFullWidth).view());
    }
    void put(char32_t character, bool isFullWidth)
    {
        result_.appendCodePoint(ToFullWidthChar(character, isFullWidth));
    }

    const NumberPicture& picture_;
    const xqLocaleFallbackList& locale_;
    const char32_t zeroDigit_;
    std::string digits_; // with a "." when the picture has a radix point
    std::size_t position_ = 0; // the next of them
    std::int32_t exponent_ = 0;
    bool isNegative_ = false;
    bool isHidden_ = false; // a zero that isn't shown
    bool hasSign_; // or needs none
    bool hasDigit_ = false;
    bool isPastRadix_ = false;
    xqString result_ = xqString::getEmpty();
    std::optional<std::size_t> radixPosition_;
};

bool NumberWriter::setNumber(const xqString& text)
{
    const auto number = readNumber(text);
    const std::size_t width
        = picture_.integerDigits + picture_.fractionDigits + (picture_.radix != 0);
    if (!number || width > maxWidth)
        return false;
    // Rounds before the sign is looked at, so -0.001 by "9.99" becomes "0.00" without a minus. A
    // percentage needs two more decimals because it is multiplied by 100 afterwards. With an
    // exponent the integer digits count as well: 0.01234 by "9.99E" is rounded to 3 decimals,
    // 0.012, and written as "1.20E-2".
    const double value = roundValue(*number,
        picture_.fractionDigits + (picture_.hasExponent ? picture_.integerDigits : 0)
            + (picture_.hasPercent ? 2 : 0));
    isNegative_ = value < 0;
    isHidden_ = picture_.hidesZero && value == 0;
    const double shown = std::abs(value) * (picture_.hasPercent ? 100 : 1);
    // A finite number may become infinite when it is multiplied by 100.
    if (!std::isfinite(shown))
        return false;
    if (picture_.hasExponent)
        setScientific(shown);
    else
        setFixed(shown, text);
    // ".99" has no place for the 0 of "0.50".
    if (picture_.radix && picture_.integerDigits == 0 && digits_.starts_with("0."))
        digits_.erase(0, 1);
    return true;
}

void NumberWriter::setFixed(double value, const xqString& text)
{
    std::size_t decimals = picture_.fractionDigits;
    bool hasRadix = picture_.radix != 0;
    // Such a picture shows no more decimals than the text has. "0.500" by "zz9.88%" has three, of
    // which two move before the point, so one is left: "50.0%". The inner min keeps the unsigned
    // difference from wrapping when there are fewer than two.
    if (picture_.keepsFraction) {
        const std::size_t own = countDecimals(text);
        const std::size_t moved = picture_.hasPercent ? 2 : 0; // before the point of a percentage
        decimals = std::min(decimals, own - std::min(own, moved));
        hasRadix = decimals > 0;
    }
    // The text's digits serve only while they stand where the picture wants them; a percentage
    // moves the point, so it is printed from the double.
    const auto rounded = picture_.hasPercent ? std::nullopt : roundDigits(text, decimals);
    NumberBuffer buffer;
    digits_ = rounded
        ? *rounded
        : printNumber(buffer, value, std::chars_format::fixed, std::min(decimals, maxDecimals));
    if (hasRadix && decimals == 0)
        digits_ += '.';
    // Zeros in front give every digit symbol a digit: 5 by "zz9" becomes "005", whose first two
    // zeros are then dropped. A longer number isn't cut; write finds the digits that are left
    // over.
    const std::size_t width = picture_.integerDigits + hasRadix + decimals;
    if (digits_.size() < width)
        digits_.insert(0, width - digits_.size(), '0');
}

// As many digits before the point as the picture has, the first of them no 0.
void NumberWriter::setScientific(double value)
{
    const std::size_t integerDigits = std::max<std::size_t>(picture_.integerDigits, 1);
    NumberBuffer buffer;
    // Decimal halves round up.
    const double above = std::nextafter(value, value > 0 ? std::numeric_limits<double>::max() : 0);
    const std::string_view text = printNumber(buffer, above, std::chars_format::scientific,
        integerDigits - 1 + std::min(picture_.fractionDigits, maxDecimals));
    const std::size_t end = text.find('e');
    // The plus is skipped because from_chars doesn't accept one; a minus is left for it to read.
    const char* exponent = text.data() + end + (text[end + 1] == '+' ? 2 : 1);
    std::from_chars(exponent, text.data() + text.size(), exponent_);
    // The point moves right by the additional integer digits and the exponent shrinks by as many:
    // 1234 by "99.9E" is printed as 1.23e+03 and becomes "12.3" with exponent 2.
    exponent_ -= static_cast<std::int32_t>(integerDigits) - 1;
    digits_ = text.substr(0, end);
    std::erase(digits_, '.');
    if (picture_.radix)
        digits_.insert(integerDigits, 1, '.');
}

bool NumberWriter::write()
{
    // Result text may be half written when a run fails; format then discards it.
    for (const PictureItem& item : picture_.items) {
        if (item.kind != PictureItem::symbol)
            result_.appendCodePoint(item.written());
        else if (!writeRun(NumberSymbol(item.character), item.count))
            return false;
    }
    // Digits that are left have no place in the picture.
    return position_ == 0 || position_ == digits_.size();
}

bool NumberWriter::writeRun(NumberSymbol symbol, std::size_t count)
{
    const bool isFullWidth = symbol.isFullWidth;
    // Digits and the point come before the check for a hidden zero, since they must be used up
    // even when nothing is shown; otherwise write would find digits left over.
    switch (symbol.character) {
    case '8':
    case '9':
    case 'Z':
    case 'z':
        return writeDigits(symbol, count);
    case '.':
    case 'V':
    case 'v':
        return writeRadix(symbol);
    case ',':
        // No separator stands before the first digit, so 234.5 by "z,zzz,zz9.99" starts with
        // "234".
        for (; count > 0 && hasDigit_ && !isHidden_; --count)
            put(locale_.getGroupingSymbol(), isFullWidth);
        return true;
    }
    if (isHidden_)
        return true;
    switch (symbol.character) {
    case '$':
        // Each pair gives the currency code and a single one left over the symbol: "$$9" gives
        // "USD5".
        for (; count >= 2; count -= 2)
            put(locale_.getCurrencyCode(), isFullWidth);
        if (count > 0)
            put(locale_.getCurrencySymbol(), isFullWidth);
        break;
    case '%':
        for (; count > 0; --count)
            put(locale_.getPercentSymbol(), isFullWidth);
        break;
    // Here and for the credit and debit marks, capitals keep their width with spaces when the
    // number isn't negative, while small letters then write nothing.
    case 'S':
    case 's':
        for (; count > 0; --count) {
            if (isNegative_)
                put(locale_.getMinusSymbol(), isFullWidth);
            else if (symbol.character == 'S')
                put(' ', isFullWidth);
        }
        break;
    case '(':
    case ')':
        put(isNegative_ ? symbol.character : U' ', isFullWidth);
        break;
    case 'C':
    case 'c':
        for (; count > 0; --count)
            result_.append(isNegative_ ? "CR" : symbol.character == 'C' ? "  " : "");
        break;
    case 'D':
        result_.append(isNegative_ ? "DB" : "  ");
        break;
    case 'd':
        for (; count > 0; --count)
            result_.append(isNegative_ ? "DB" : "");
        break;
    case 'E':
        writeExponent(isFullWidth);
        break;
    case 't':
        for (; count > 0; --count)
            result_.appendChar('\t');
        break;
    default:
        result_.appendCodePoint(symbol.character);
    }
    return true;
}

bool NumberWriter::writeDigits(NumberSymbol symbol, std::size_t count)
{
    // A picture without a sign gets the minus before its first run of digit symbols, so -5 by
    // "$9.99" is "$-5.00" and by "ZZ9" is "-  5".
    if (isNegative_ && !hasDigit_ && !hasSign_) {
        put(locale_.getMinusSymbol(), symbol.isFullWidth);
        hasSign_ = true;
    }
    const DigitSet digits{zeroDigit_, symbol.isFullWidth};
    // The digits may run out before the symbols do, when the picture keeps only the decimals that
    // the text has.
    for (; count > 0 && position_ < digits_.size(); --count) {
        const char digit = takeDigit();
        if (digit == '.')
            return false;
        if (digit == '0' && symbol.character == 'Z' && !hasDigit_ && !isPastRadix_) {
            put(' ', symbol.isFullWidth);
            continue;
        }
        if (digit == '0' && symbol.character == 'z' && isDropped())
            continue;
        result_.appendCodePoint(digits.first() + static_cast<char32_t>(digit - '0'));
        hasDigit_ = true;
    }
    return true;
}

bool NumberWriter::writeRadix(NumberSymbol symbol)
{
    // The position is noted even when the point itself is then left out.
    radixPosition_ = result_.countCodePoints();
    isPastRadix_ = true;
    const char found = takeDigit();
    // No digits left means a number without decimals, which only a picture that keeps the fraction
    // allows. Another digit here means that the integer part is too long, as for 1.5 by ".99".
    if (found != '.')
        return picture_.keepsFraction && !found;
    const bool isShown = symbol.character == '.' ? !(picture_.hidesFraction && hasOnlyZerosLeft())
                                                 : !isHidden_ && !picture_.hidesRadix();
    if (isShown)
        put(locale_.getDecimalSymbol(), symbol.isFullWidth);
    return true;
}

void NumberWriter::writeExponent(bool isFullWidth)
{
    put('E', isFullWidth);
    // An exponent of 0 has no sign, as in "5E0". The sign is a plain one, not the locale's minus.
    if (exponent_ != 0)
        put(exponent_ < 0 ? '-' : '+', isFullWidth);
    result_.append(FormatDigits(std::abs(exponent_), 3, {zeroDigit_, isFullWidth}).view());
}

}

LcNumber::LcNumber(const xqString& canonicalText, const xqLocaleFallbackList& locale)
    : text_(canonicalText)
    , locale_(locale.forValues())
{
}

std::optional<LcNumber> LcNumber::parse(
    const xqString& text, const xqString& body, const xqLocaleFallbackList& locale)
{
    const auto picture = NumberPicture::find(body);
    if (!picture)
        return std::nullopt;
    const xqLocaleFallbackList own = locale.forValues();
    auto found = ReadFormattedNumber(text, *picture, own);
    // The text is first read with the locale's own digits and symbols; only when that fails is it
    // taken as typed with plain ones.
    if (!found)
        if (const auto typed = FromPlainDigits(text, own, true))
            found = ReadFormattedNumber(*typed, *picture, own);
    if (!found)
        return std::nullopt;
    LcNumber number(found->canonicalText, own);
    const auto value = readNumber(number.text_);
    if (!value)
        return std::nullopt;
    number.value_ = *value;
    // "12.5%" has one decimal and becomes 0.125 with three, so dividing loses none. Empty text,
    // which "%" by "z9%" gives, stays empty instead of becoming a zero.
    if (found->isPercent && !number.text_.isEmpty()) {
        const std::size_t decimals = countDecimals(number.text_);
        number.value_ /= 100;
        number.text_.assignDouble(
            number.value_, static_cast<std::int32_t>(std::min(decimals + 2, maxDecimals)), false);
    }
    constexpr std::size_t valueDecimals = 11;
    // Only the value is rounded to 11 decimals; the text keeps its own.
    number.value_ = roundValue(number.value_, valueDecimals);
    return number;
}

LcNumber::Formatted LcNumber::format(const xqString& body) const
{
    if (const auto picture = NumberPicture::find(body)) {
        NumberWriter writer(*picture, locale_);
        if (writer.setNumber(text_) && writer.write())
            return writer.takeResult();
    }
    return {xqString::getEmpty(), std::nullopt};
}
