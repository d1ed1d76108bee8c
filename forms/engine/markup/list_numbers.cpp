/*
 * Turns a number into the text of a list marker. FormatListNumber takes a row of the table by the
 * style number, and the row says which function does the work and with which signs. A row without
 * a function goes to the positional digits, which also serve for what a style can't write. The
 * other functions take unsigned numbers, so negative ones are kept away from them.
 */
#include "forms/engine/markup/list_numbers.h"

#include <string>

namespace {

using Text = std::u32string;
using Signs = std::u32string_view;

// Takes the digits from the lowest up and puts each in front. The ten digits must follow `zero` as
// consecutive characters. The minus isn't counted in the minimum: -5 with two digits gives "-05".
Text FormatPositionalNumber(
    std::int64_t number, char32_t zero = U'0', std::size_t minimumDigits = 1)
{
    Text text;
    // The minimum also makes 0 give a digit, as the loop would otherwise not run.
    for (std::int64_t rest = std::abs(number); rest > 0 || text.size() < minimumDigits; rest /= 10)
        text.insert(0, 1, zero + static_cast<char32_t>(rest % 10));
    return number < 0 ? U'-' + text : text;
}

// There is no letter for zero, so each step works with number - 1. With 26 letters 26 is "z", and
// 27 gives "a", leaves 26 / 26 = 1, and gives another "a" in front: "aa".
Text FormatAlphabeticNumber(std::size_t number, Signs letters)
{
    Text text;
    for (; number > 0; number = (number - 1) / letters.size())
        text.insert(0, 1, letters[(number - 1) % letters.size()]);
    return text.empty() ? U"0" : text;
}

Text FormatRomanNumber(std::size_t number, Signs letters)
{
    // The letters end with the one for 1000, so the thousands can go no further than 3.
    if (number < 1 || number > 3999)
        return FormatPositionalNumber(static_cast<std::int64_t>(number));
    // Each digit by the letters for one, five and ten of its place.
    constexpr std::string_view patterns[]
        = {"", "0", "00", "000", "01", "1", "10", "100", "1000", "02"};
    Text text;
    // `one` is the index of the letter for one of the place: 6 for the thousands, then 4, 2 and 0.
    // It wraps round after the units, when the loop is over.
    for (std::size_t power = 1000, one = 6; power > 0; power /= 10, one -= 2) {
        // 1994 has the digits 1, 9, 9, 4 and so the patterns "0", "02", "02", "01", which give m,
        // cm, xc and iv.
        for (const char letter : patterns[number / power % 10])
            text += letters[one + static_cast<std::size_t>(letter - '0')];
    }
    return text;
}

// Takes 1 to 999, as there are nine signs for each place.
Text hebrewGroup(std::size_t value)
{
    // Spelt otherwise, as their letters would make words that are avoided.
    constexpr std::pair<std::size_t, Signs> exceptions[]
        = {{15, U"טו"}, {16, U"טז"}, {298, U"רחצ"}, {744, U"תשדמ"}};
    constexpr Signs hundreds[] = {U"ק", U"ר", U"ש", U"ת", U"תק", U"תר", U"תש", U"תת", U"תתק"};
    constexpr Signs tens = U"יכלמנסעפצ";
    constexpr Signs units = U"אבגדהוזחט";
    Text text;
    // The exceptions are looked up again for what is left at each place, so 115 is the sign for
    // 100 followed by the special spelling of 15.
    for (std::size_t place = 100; place > 0; value %= place, place /= 10) {
        for (const auto& [special, letters] : exceptions) {
            if (value == special)
                return text.append(letters);
        }
        if (const std::size_t digit = value / place; digit > 0)
            text += place == 100 ? hundreds[digit - 1]
                                 : (place == 10 ? tens : units).substr(digit - 1, 1);
    }
    return text;
}

// Goes through the number in groups of three digits from the highest. Words for thousands are
// written only when an empty group follows, so 5001 is just two letters with a space, while 5000
// is a letter and a word.
Text FormatHebrewNumber(std::size_t number, Signs)
{
    if (number == 0)
        return U"אפס";
    Text text;
    bool isOne = false;
    for (std::size_t divisor = 1000000000; divisor > 0;) {
        if (number == 2000)
            return text + U"אלפיים";
        const std::size_t group = number / divisor;
        number %= divisor;
        divisor /= 1000;
        if (group > 0) {
            // Kept for the next turn: if the group after a 1 is empty, the letter for one and the
            // ending joined to it make up the word for a thousand.
            isOne = group == 1;
            text += (text.empty() ? U"" : U" ") + hebrewGroup(group);
        } else if (!text.empty()) {
            // A word for each power of a thousand, and then on with the next group that there is.
            for (std::size_t level = divisor;; level /= 1000) {
                text += std::exchange(isOne, false) ? U"לף" : level > 0 ? U" אלפי" : U" אלפים";
                if (level == 0)
                    break;
            }
            // The words just written cover all empty groups down to the next one with a value.
            // Without this step they would be written again for each of these. With nothing left,
            // the divisor becomes 0 and ends the outer loop.
            while (divisor > number)
                divisor /= 1000;
        }
    }
    return text;
}

// The signs are those of 0 to 9, of 10, 100 and 1000, and of each further power of 10,000.
Text formatMyriads(std::size_t number, Signs signs, bool isChinese)
{
    if (number == 0)
        return {signs[0]};
    Text text;
    bool owesZero = false;
    // `word` is the index of the sign for the power of 10,000: 14 for 100,000,000 and 13 for
    // 10,000. The last group has none.
    for (std::size_t scale = 100000000, word = 14; scale > 0; scale /= 10000, --word) {
        const std::size_t group = number / scale % 10000;
        for (std::size_t place = 1000, placeWord = 12; place > 0; place /= 10, --placeWord) {
            const std::size_t digit = group / place % 10;
            if (digit == 0) {
                // A zero is only noted here and written once a further digit comes. So several
                // zeros in a row give one sign, and those at the end give none: 1005 is 一千〇五, but
                // 1000 is 一千.
                owesZero = isChinese && !text.empty();
                continue;
            }
            if (std::exchange(owesZero, false))
                text += signs[0];
            // A 1 before ten, hundred or thousand is left out, except in Chinese, where only
            // groups from 10 to 19 lack it: 12 is 十二, but 110 is 一百一十.
            if (digit > 1 || place == 1 || (isChinese && group / 10 != 1))
                text += signs[digit];
            if (place > 1)
                text += signs[placeWord];
        }
        if (group > 0 && scale > 1) {
            text += signs[word];
            // Zeros at the end of a group aren't written before the next one: 201,234 is
            // 二十万一千二百三十四. If the next group itself starts with a zero, that is noted anew.
            owesZero = false;
        }
    }
    return text;
}

Text FormatJapaneseNumber(std::size_t number, Signs signs)
{
    return formatMyriads(number, signs, false);
}

// Unlike the Japanese form, this one writes inner zeros and more of the ones: 1010 is 一千〇一十 here
// and 千十 there.
Text FormatChineseNumber(std::size_t number, Signs signs)
{
    return formatMyriads(number, signs, true);
}

struct Style {
    Text (*format)(std::size_t, Signs); // null for digits
    Signs signs; // of digits, the zero as often as there are digits at least
};
// The position of a row is its style number, so rows must keep their order. In a row for digits
// the length of the signs counts too: U"00" makes 7 into "07".
constexpr Style styles[] = {
    {nullptr, U"\u0660"},
    {nullptr, U"0"},
    {nullptr, U"0"},
    {nullptr, U"\u17E0"},
    {nullptr, U"0"},
    {nullptr, U"00"},
    {nullptr, U"0"},
    {FormatAlphabeticNumber, U"αβγδεζηθικλμνξοπρστυφχψω"},
    {FormatAlphabeticNumber, U"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ"},
    {FormatAlphabeticNumber, U"가나다라마바사아자차카타파하"},
    {FormatAlphabeticNumber, U"ㄱㄴㄷㄹㅁㅂㅅㅇㅈㅊㅋㅌㅍㅎ"},
    {FormatHebrewNumber, U""},
    {FormatAlphabeticNumber,
        U"あいうえおかきくけこさしすせそたちつてとなにぬねの"
        U"はひふへほまみむめもやゆよらりるれろわゐゑをん"},
    {FormatAlphabeticNumber,
        U"いろはにほへとちりぬるをわかよたれそつねならむ"
        U"うゐのおくやまけふこえてあさきゆめみしゑひもせす"},
    {FormatJapaneseNumber, U"零壱弐参四伍六七八九拾百千萬億兆"},
    {FormatJapaneseNumber, U"〇一二三四五六七八九十百千万億兆"},
    {FormatAlphabeticNumber,
        U"アイウエオカキクケコサシスセソタチツテトナニヌネノ"
        U"ハヒフヘホマミムメモヤユヨラリルレロワヰヱヲン"},
    {FormatAlphabeticNumber,
        U"イロハニホヘトチリヌルヲワカヨタレソツネナラム"
        U"ウヰノオクヤマケフコエテアサキユメミシヱヒモセス"},
    {nullptr, U"\u0ED0"},
    {FormatAlphabeticNumber, U"abcdefghijklmnopqrstuvwxyz"},
    {FormatAlphabeticNumber, U"ABCDEFGHIJKLMNOPQRSTUVWXYZ"},
    {nullptr, U"\u06F0"},
    {FormatRomanNumber, U"ivxlcdm"},
    {FormatRomanNumber, U"IVXLCDM"},
    {FormatChineseNumber, U"零壹贰叁肆伍陆柒捌玖拾佰仟萬億兆"},
    {FormatChineseNumber, U"〇一二三四五六七八九十百千万亿兆"},
    {nullptr, U"\u0E50"},
    {FormatChineseNumber, U"零壹貳叄肆伍陸柒捌玖拾佰仟萬億兆"},
    {FormatChineseNumber, U"〇一二三四五六七八九十百千萬億兆"},
};

}

xqString FormatListNumber(std::int32_t number, std::uint32_t style)
{
    if (style >= std::size(styles))
        return xqString::getEmpty();
    const auto& [format, signs] = styles[style];
    if (!format)
        return xqString(FormatPositionalNumber(number, signs[0], signs.size()));
    // A negative number would become a huge one in the cast, so it is written in decimal digits
    // with a minus, whatever the style.
    return xqString(number < 0 ? FormatPositionalNumber(number)
                               : format(static_cast<std::size_t>(number), signs));
}
