/*
 * Reads a formatted number by its picture and returns it in canonical form, with a flag for
 * percent. ReadFormattedNumber sets up a NumberReader, which matches the picture's items from last
 * to first against the text from its end; readItem tells them apart by kind, readRun by symbol.
 * What was read collects in state_, the number in reverse, and takeResult turns it round and trims
 * zeros. A failed item ends the attempt, but at the first digits the state can be restored for a
 * second try with a minus.
 */
#include "forms/engine/locale/number_reader.h"

#include "forms/engine/base/digits.h"
#include "forms/engine/locale/char_classes.h"

#include <algorithm>
#include <string>

namespace {

// Goes from right to left, so that digits that are missing are the first ones.
class NumberReader {
public:
    // A number without a radix point is a whole one: no digit of it is a decimal.
    NumberReader(const xqString& text, const NumberPicture& picture,
        const xqLocaleFallbackList& locale, bool isWhole)
        : text_(text)
        , picture_(picture)
        , locale_(locale)
        , isWhole_(isWhole)
    {
        state_.position = text.length();
    }

    bool read() { return readBefore(picture_.items.size()) && (!isWhole_ || state_.hasDigit); }
    NumberText takeResult();

private:
    bool readBefore(std::size_t end);
    bool readItem(const PictureItem& item);
    bool readLiteral(char32_t character);
    bool readRun(NumberSymbol symbol, std::size_t count);
    bool readDigits(NumberSymbol symbol, std::size_t count);
    bool readSign(NumberSymbol symbol);
    bool readSignLetters(char32_t symbol);
    bool readParenthesis(NumberSymbol symbol);
    bool readGrouping(bool isFullWidth);
    bool readCurrency(std::size_t count, bool isFullWidth);
    bool readExponent(bool isFullWidth);

    char32_t peek() const
    {
        // A copy of the position moves, so peeking takes nothing.
        std::size_t position = state_.position;
        return text_.prevCodePoint(position);
    }
    bool take(const xqString& expected, bool isFullWidth = false);
    bool take(char32_t expected) { return take(xqString(std::u32string_view(&expected, 1))); }
    bool isDigit(char32_t character, bool isFullWidth) const
    {
        // The difference is unsigned: a character below the zero digit wraps to a large value and
        // fails as well.
        return character - DigitSet{locale_.getZeroDigit(), isFullWidth}.first() < 10;
    }
    std::optional<char> takeDigit(bool isFullWidth);

    // The reader holds references, so text, picture and locale must outlive it.
    const xqString& text_;
    const NumberPicture& picture_;
    const xqLocaleFallbackList& locale_;
    const bool isWhole_;
    // Kept in one struct so that readBefore can save and restore all of it at once.
    struct State {
        std::size_t position; // what stands before it is still to be read
        std::string number; // canonical, from right to left
        bool isNegative = false;
        bool isPercent = false;
        bool hasSign = false;
        bool hasDigit = false;
        bool isPastRadix = false;
        bool hasGroup = false; // a separator was read
        bool lacksDigit = false; // in the last group of the whole number
        bool lacksGrouping = false; // no digits may follow
    } state_;
};

// The items before that one, and all that is left of the text.
bool NumberReader::readBefore(std::size_t end)
{
    while (end > 0) {
        if (!readItem(picture_.items[--end]))
            return false;
        const bool isLastDigit
            = end == picture_.firstDigit && picture_.integerDigits + picture_.fractionDigits > 0;
        if (!isLastDigit || picture_.hasSign)
            continue;
        // Here a picture without a sign shows the minus, "$-5.00". But it may be a literal.
        const State before = state_;
        // To "$9.99", the "-" of "$-5.00" doesn't match "$", so this try fails; the second takes
        // the minus and then finds "$". The first digits are passed by then, so the recursion is
        // one level deep.
        if (readBefore(end))
            return true;
        state_ = before;
        state_.isNegative = state_.hasSign = true;
        return take(locale_.getMinusSymbol(),
                   NumberSymbol(picture_.items[end].character).isFullWidth)
            && readBefore(end);
    }
    // A sign may start the text even if the picture has none, and its absence is fine. Text that
    // is left over fails.
    return (state_.hasSign || readSign(NumberSymbol('s'))) && state_.position == 0;
}

bool NumberReader::readItem(const PictureItem& item)
{
    if (item.kind == PictureItem::quoted)
        return take(item.character);
    if (item.kind == PictureItem::literal)
        return readLiteral(item.character);
    if (state_.position > 0)
        return readRun(NumberSymbol(item.character), item.count);
    // Here no character of the text stands for the point. Zeros appended to the reversed number
    // are leading ones: "5" grows to "50." and is turned round to ".05".
    if (picture_.hidesRadix() && NumberSymbol(item.character).character == 'v' && state_.hasDigit) {
        // All digits are decimals: to "z9v99", "5" is 0.05.
        state_.number.resize(picture_.fractionDigits, '0');
        state_.number += '.';
        return true;
    }
    // With the text used up, digits, separators and "s" may be missing, but these symbols may not:
    // "5" fits "999" but not "$999". After a left-out separator "Z", "8" and "9" fail too.
    return !ContainsPictureChar("(%$.)BCDERS"_xq, item.character)
        && !(state_.lacksGrouping && ContainsPictureChar("Z89"_xq, item.character));
}

bool NumberReader::readLiteral(char32_t character)
{
    // "?" takes one character of any kind, "*" takes blanks or nothing, "+" needs at least one
    // blank.
    if (character == '?') {
        text_.prevCodePoint(state_.position);
        return true;
    }
    if (character != '*' && character != '+')
        return take(character);
    const std::size_t start = state_.position;
    while (IsSpaceChar(peek()))
        text_.prevCodePoint(state_.position);
    return character == '*' || state_.position < start;
}

bool NumberReader::readRun(NumberSymbol symbol, std::size_t count)
{
    const bool isFullWidth = symbol.isFullWidth;
    // Stops at the start of the text, so a run may be longer than what is left.
    const auto repeat = [&](auto read) {
        for (; count > 0 && state_.position > 0; --count)
            if (!read())
                return false;
        return true;
    };
    switch (symbol.character) {
    case '8':
    case '9':
    case 'Z':
    case 'z':
        return readDigits(symbol, count);
    case '.':
    case 'V':
    case 'v':
        // "." must be in the text unless the number is whole; "V" and "v" needn't be. The
        // canonical point is added even if none was taken: of "12.34" the number now holds "43.".
        if (!isWhole_ && !take(locale_.getDecimalSymbol(), isFullWidth) && symbol.character == '.')
            return false;
        state_.number += '.';
        state_.isPastRadix = true;
        return true;
    case ',':
        return repeat([&] { return readGrouping(isFullWidth); });
    case '$':
        return readCurrency(count, isFullWidth);
    case '%':
        state_.isPercent = true;
        return repeat([&] { return take(locale_.getPercentSymbol(), isFullWidth); });
    case 'S':
    case 's':
        return repeat([&] { return readSign(symbol); });
    case 'C':
    case 'c':
    case 'D':
    case 'd':
        return repeat([&] { return readSignLetters(symbol.character); });
    case '(':
    case ')':
        return readParenthesis(symbol);
    case 'E':
        return readExponent(isFullWidth);
    case 't':
        return repeat([&] { return take('\t'); });
    default:
        return take(symbol.character);
    }
}

bool NumberReader::readDigits(NumberSymbol symbol, std::size_t count)
{
    // In a whole number the decimals get no digit, which "z" and "8" allow and "9" doesn't: "12"
    // fits "zz9.zz" but not "zz9.99".
    const bool hasDecimals = !isWhole_ || state_.isPastRadix;
    for (; count > 0 && state_.position > 0; --count) {
        if (const auto digit = hasDecimals ? takeDigit(symbol.isFullWidth) : std::nullopt) {
            // Where "," groups, "1234" fails here for "z,zz9", at the "1".
            if (state_.lacksGrouping)
                return false;
            state_.number += *digit;
            state_.hasDigit = true;
        } else if (symbol.character == '9') {
            return false;
        } else if (symbol.character == 'Z') {
            // A blank among the decimals holds a place: "1.5 " to "9.ZZ" is "1.50" before
            // trimming. Left of the point it adds nothing.
            if (take(xqString::getSpace(), symbol.isFullWidth) && !state_.isPastRadix)
                state_.number += '0';
            state_.hasDigit = true;
        } else {
            state_.lacksDigit = !state_.hasGroup && (state_.isPastRadix || !picture_.radix);
        }
    }
    return true;
}

bool NumberReader::readSign(NumberSymbol symbol)
{
    // One sign at most: to "s9s", "-5-" fails at the second.
    if (state_.hasSign)
        return false;
    state_.hasSign = true;
    // No sign means positive. "S" then also takes a blank in its place, "s" takes nothing.
    if (take(locale_.getMinusSymbol(), symbol.isFullWidth))
        state_.isNegative = true;
    else if (!take(locale_.getPlusSymbol(), symbol.isFullWidth) && symbol.character == 'S')
        take(xqString::getSpace(), symbol.isFullWidth);
    return true;
}

bool NumberReader::readSignLetters(char32_t symbol)
{
    if (state_.hasSign)
        return false;
    state_.hasSign = true;
    // Without the letters the number is positive, and the capital symbols then take two blanks if
    // they are there.
    if (take(symbol == 'C' || symbol == 'c' ? "CR"_xq : "DB"_xq))
        state_.isNegative = true;
    else if (symbol == 'C' || symbol == 'D')
        take("  "_xq);
    return true;
}

bool NumberReader::readParenthesis(NumberSymbol symbol)
{
    // Going backwards, the digits come before "(", so one must have been read.
    if (symbol.character == '(' && !state_.hasDigit)
        return false;
    // Without the parenthesis a blank must stand in its place.
    if (!take(symbol.character == '(' ? "("_xq : ")"_xq, symbol.isFullWidth))
        return take(xqString::getSpace(), symbol.isFullWidth);
    state_.isNegative = true;
    return true;
}

bool NumberReader::readGrouping(bool isFullWidth)
{
    const xqString grouping = locale_.getGroupingSymbol();
    const bool isNoBreakSpace = grouping == "\u00a0"; // which keyboards lack
    const std::size_t start = state_.position;
    const bool isOwn = take(grouping, isFullWidth);
    const bool isTaken = isOwn || (isNoBreakSpace && take(xqString::getSpace()));
    // Between a digit and something else it belongs to a text before the number: "kr.500".
    const bool isPlaced = !state_.hasDigit || (isOwn && state_.position == 0);
    if (isTaken && (isPlaced || isDigit(peek(), isFullWidth))) {
        // For "1,5" to "z,zz9", the "5" fills the "9" and the "zz" stay empty, which sets
        // lacksDigit; the comma is found but refused.
        state_.hasGroup = state_.hasDigit;
        return !state_.lacksDigit; // "1,5" isn't 15
    }
    // The separator is given back and counts as left out. More digits then fail, unless the locale
    // groups by no-break spaces or not at all: there "1234" fits "z,zz9".
    state_.position = start;
    state_.lacksGrouping = !isNoBreakSpace && !grouping.isEmpty();
    return true;
}

// "$$$" is written as the ISO code and the symbol; the other order is read, too.
bool NumberReader::readCurrency(std::size_t count, bool isFullWidth)
{
    // An odd count asks for the symbol and each pair for a code: 1 is the symbol, 2 the code, 3
    // both.
    const auto takeSymbol
        = [&] { return count % 2 == 0 || take(locale_.getCurrencySymbol(), isFullWidth); };
    const auto takeCodes = [&] {
        for (std::size_t i = 0; i < count / 2; ++i)
            if (!take(locale_.getCurrencyCode(), isFullWidth))
                return false;
        return true;
    };
    const std::size_t start = state_.position;
    // Going backwards, the symbol comes first for "USD$". For "$USD" this fails, and the position
    // must be reset before the code is tried first.
    if (takeSymbol() && takeCodes())
        return true;
    state_.position = start;
    return takeCodes() && takeSymbol();
}

bool NumberReader::readExponent(bool isFullWidth)
{
    std::size_t count = 0;
    // A fourth digit would stand where the sign or "E" is due and fail there.
    for (; count < 3; ++count) {
        const auto digit = takeDigit(isFullWidth);
        if (!digit)
            break;
        state_.number += *digit;
    }
    if (count == 0)
        return false;
    // The sign is the ASCII one, not the locale's, and may be absent. "E-05" is stored as "50-E".
    if (take("+"_xq, isFullWidth))
        state_.number += '+';
    else if (take("-"_xq, isFullWidth))
        state_.number += '-';
    state_.number += 'E';
    return take("E"_xq, isFullWidth) || take("e"_xq, isFullWidth);
}

// A full-width symbol stands for either form of the text.
bool NumberReader::take(const xqString& expected, bool isFullWidth)
{
    // Steps back over as many code points as expected and compares forwards; the match must end at
    // the old position. On failure nothing moves, so callers can try one text after another.
    std::size_t start = state_.position;
    for (std::size_t count = expected.countCodePoints(); count > 0; --count)
        text_.prevCodePoint(start);
    if (MatchPictureLiteral(text_, start, expected, isFullWidth) != state_.position)
        return false;
    state_.position = start;
    return true;
}

std::optional<char> NumberReader::takeDigit(bool isFullWidth)
{
    if (!isDigit(peek(), isFullWidth))
        return std::nullopt;
    const char32_t digit = text_.prevCodePoint(state_.position);
    return static_cast<char>('0' + digit - DigitSet{locale_.getZeroDigit(), isFullWidth}.first());
}

NumberText NumberReader::takeResult()
{
    std::string number(state_.number.rbegin(), state_.number.rend());
    const std::size_t zeros = std::min(number.find_first_not_of('0'), number.size());
    const std::string_view rest = std::string_view(number).substr(zeros);
    const bool isOnlyZeros = rest.empty() || rest.starts_with('E') || rest.starts_with(".E");
    // "007" becomes "7" and "0.5" becomes ".5", but one zero stays if there is nothing else before
    // the end or the exponent: "000" gives "0", "00E5" gives "0E5".
    number.erase(0, isOnlyZeros && zeros > 0 ? zeros - 1 : zeros);
    // "5.50" becomes "5.5". With an exponent the last zeros belong to it, as in "1.5E10", so
    // nothing is cut.
    if (!picture_.hasExponent && !picture_.keepsFraction && number.find('.') != number.npos)
        number.erase(number.find_last_not_of('0') + 1);
    // "0.00" has lost all its zeros by now and needs one back.
    if (number == ".")
        number = picture_.keepsFraction ? "0" : ".0";
    // A picture can match without digits; the empty number then gets no minus.
    if (state_.isNegative && !number.empty())
        number.insert(0, 1, '-');
    return {xqString(std::string_view(number)), state_.isPercent};
}

}

std::optional<NumberText> ReadFormattedNumber(
    const xqString& text, const NumberPicture& picture, const xqLocaleFallbackList& locale)
{
    // "12" to "zz9.zz" fails at first, as the decimals take both digits and leave nothing for ".";
    // the second pass reads it as whole. Other pictures need no point in the text, so one pass is
    // enough.
    for (const bool isWhole : {false, true}) {
        NumberReader reader(text, picture, locale, isWhole);
        if (reader.read())
            return reader.takeResult();
        if (picture.radix != '.')
            break;
    }
    return std::nullopt;
}
