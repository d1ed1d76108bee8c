/*
 * Converts between bytes of a code page and UTF-16 or UTF-32 text. Encode and Decode share one
 * loop, convert, which hands the rest of the input to encodeOne or decodeOne, adds what comes back
 * to the output and moves on by the number of units consumed. Those two choose by code page among
 * UTF-8, UTF-16, tables of single bytes and the cursive pages. A step that fails ends the loop,
 * and what was converted before it stays in the result together with the count consumed.
 */
#include "forms/engine/shaping/unicode/codec.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/shaping/fenlix/bounded_strings.h"
#include "forms/engine/shaping/unicode/code_pages.h"

#include <unicode/utf16.h>

#include <algorithm>
#include <charconv>

namespace shaping {

namespace {

constexpr int utf16LittleEndian = 1200, utf16BigEndian = 1201, utf8 = 65001;
constexpr int macHebrew = 10005, macThai = 10021;
// None of its codes are known.
constexpr int arabicFontCodePage = 10103;

// Single bytes of Mac Hebrew that stand for several characters. Both directions try these before
// anything else, since encoding the first letter alone would lose the match. No sequence begins
// another, so the order of the rows doesn't matter.
constexpr std::pair<char, std::u32string_view> hebrewSequences[]
    = {{'\x81', U"\u05D9\u05D9\u05B7"}, {'\xC0', U"\u05DC\u05B9"}, {'\xC7', U"\u05D5\u05B9"},
        {'\xC8', U"\u05D5\u05BC"}, {'\xD6', U"\u05E9\u05C1"}, {'\xD7', U"\u05E9\u05C2"}};

bool isCursive(int codePage)
{
    return codePage == macCursiveCodePage || codePage == windowsCursiveCodePage;
}

template <class Unit> Converted<Unit> failed(CodecResult result)
{
    return {result};
}

// Cut down to the bits that UTF-8 and UTF-16 have room for, a larger value would pass for another
// character, such as a slash in a path.
char32_t withinUnicode(char32_t code)
{
    return code <= 0x10FFFF ? code : 0xFFFD;
}

// Serves bytes and both widths of text. For 16 bits a code above 0xFFFF becomes a surrogate pair,
// as U+1F600 becomes 0xD83D 0xDE00; bytes and 32-bit units are added as they are.
template <class Unit> void appendUnits(std::basic_string<Unit>& text, char32_t code)
{
    if (sizeof(Unit) == 2)
        code = withinUnicode(code);
    if (sizeof(Unit) == 2 && code > 0xFFFF)
        text += {static_cast<Unit>(U16_LEAD(code)), static_cast<Unit>(U16_TRAIL(code))};
    else
        text += static_cast<Unit>(code);
}

// Setting bit 0x20 folds capitals onto small letters, so one range test covers both. The space
// counts as punctuation.
bool isPunctuation(char32_t code)
{
    const char32_t lower = code | 0x20;
    return code >= ' ' && code < 0x7F && (lower < 'a' || lower > 'z') && (code < '0' || code > '9');
}

// The character of a byte from 0x20 on.
char32_t characterOf(unsigned flags, int codePage, unsigned char byte)
{
    // A byte from 0x80 on needs a code page with a high table, as the index into an empty one
    // would be out of bounds. decodeOne and encodeOne see to that.
    const char32_t code = byte < 0x80 ? byte : GetHighTable(codePage)[byte - 0x80];
    if (!(flags & symbolArea))
        return code;
    if (const auto at = std::u32string_view(U"ABEHIKMNOPTXYZ").find(byte);
        codePage == 10200 && at != std::u32string_view::npos)
        return U"ΑΒΕΗΙΚΜΝΟΡΤΧΥΖ"[at];
    // The two halves of the table may hold the same sign. Separate offsets keep them apart: an
    // exclamation mark is 0xF021 from the lower half and 0xF221 from the upper, which the encoder
    // can lead back to its own byte.
    if ((codePage == 10000 || codePage == 10004 || codePage == macHebrew) && isPunctuation(code))
        return (byte < 0x80 ? 0xF000 : 0xF200) + code;
    return code;
}

// Nothing consumed and no error means that there is no escape here, and the caller reads the
// bracket as an ordinary character. An unknown form is an error even where no bracket stands.
Converted<char32_t> decodeEscape(unsigned flags, std::string_view bytes)
{
    const bool isPrefixed = (flags & escapeForms) == escapeAsPrefixedHex;
    if (!isPrefixed && (flags & escapeForms) != escapeAsHex)
        return failed<char32_t>(CodecResult::unknownEscape);
    if (isPrefixed ? !bytes.starts_with("<0x") && !bytes.starts_with("<0X")
                   : !bytes.starts_with('<'))
        return {};
    std::uint32_t value = 0;
    const char* const last = bytes.data() + bytes.size();
    const auto [end, error] = std::from_chars(bytes.data() + (isPrefixed ? 3 : 1), last, value, 16);
    const std::size_t length = end + 1 - bytes.data();
    // Reaching `last` must be ruled out before `end` is read. Without the prefix just four digits
    // will do: "<20AC>" has a length of 6. With it the number of digits is free, so "<0x1F600>"
    // has 9.
    if (error != std::errc() || end == last || *end != '>' || (!isPrefixed && length != 6))
        return {};
    return {CodecResult::done, {value & 0x1FFFFF}, length};
}

// Expects at least one byte, which the loop in convert ensures. The order is one of precedence:
// sequences, escapes, printing characters, and then the controls by mode.
Converted<char32_t> decodeSingleByte(unsigned flags, int codePage, std::string_view bytes)
{
    const auto one = [](char32_t code, std::size_t length = 1) {
        return Converted<char32_t>{CodecResult::done, {code}, length};
    };
    const auto byte = static_cast<unsigned char>(bytes[0]);
    for (const auto& [code, sequence] : hebrewSequences) {
        if (codePage == macHebrew && code == bytes[0])
            return {CodecResult::done, std::u32string(sequence), 1};
    }
    if (flags & withEscapes) {
        if (auto escape = decodeEscape(flags, bytes);
            escape.consumed || escape.result != CodecResult::done)
            return escape;
    }
    const unsigned mode = flags & controlModes;
    if (byte >= ' ') {
        const char32_t code = characterOf(flags, codePage, byte);
        return one(mode == rawControls && byte == 0xAD && code == 0xAD ? 0x2011 : code);
    }
    if (mode == rawControls || (flags & keepLineEnds && (byte == '\r' || byte == '\n')))
        return one(byte);
    // A pair of return and line feed becomes one return. With expandReturns the encoder makes two
    // bytes of it again.
    if (byte == '\r')
        return one(byte, bytes.starts_with("\r\n") ? 2 : 1);
    if (mode != manyControls && byte >= 0x1E)
        return one(byte == 0x1E ? 0x2011 : 0x00AD);
    // Bit n says whether control n is kept; the others turn into question marks. In the shorter
    // mask bit 9 is set, so a tab stays, while bit 7 isn't, so byte 7 becomes '?'. The longer one
    // keeps both.
    const std::uint32_t keptControls = mode == manyControls ? 0xEB03FA87 : 0x00002609;
    return one(keptControls >> byte & 1 ? byte : '?');
}

Converted<char32_t> decodeUTF8(std::string_view bytes)
{
    const auto lead = static_cast<unsigned char>(bytes[0]);
    const std::size_t length = lead < 0x80 ? 1 : lead >> 5 == 6 ? 2 : lead >> 4 == 14 ? 3 : 4;
    // A sequence cut off by the end of the input is an error and not consumed, so a caller with
    // more bytes can go on from there.
    if (length > bytes.size())
        return failed<char32_t>(CodecResult::invalid);
    // The shift binds before the mask, which leaves the lead byte its payload: 0x1F for two bytes.
    // So 0xC3 0xA9 gives 3, then 3 << 6 | 0x29, which is 0xE9.
    char32_t code = length == 1 ? lead : lead & 0x7F >> length;
    for (const char byte : bytes.substr(1, length - 1))
        code = code << 6 | (byte & 0x3F);
    return {CodecResult::done, {code}, length};
}

Converted<char32_t> decodeUTF16(bool isLittleEndian, std::string_view bytes)
{
    // The flag serves as an index: the high byte is the second of the two in little endian and the
    // first in big endian.
    const auto unitAt = [&](std::size_t at) -> char32_t {
        return static_cast<unsigned char>(bytes[at + isLittleEndian]) << 8
            | static_cast<unsigned char>(bytes[at + !isLittleEndian]);
    };
    if (bytes.size() >= 2 && !U16_IS_SURROGATE(unitAt(0)))
        return {CodecResult::done, {unitAt(0)}, 2};
    // A lone surrogate and a single byte left at the end are both invalid.
    if (bytes.size() < 4 || !U16_IS_LEAD(unitAt(0)) || !U16_IS_TRAIL(unitAt(2)))
        return failed<char32_t>(CodecResult::invalid);
    return {
        CodecResult::done, {static_cast<char32_t>(U16_GET_SUPPLEMENTARY(unitAt(0), unitAt(2)))}, 4};
}

// Tries every form of every row and keeps the longest that fits. Missing forms are empty and never
// win, as nothing is longer than nothing. The form itself is lost: all four give the same
// character.
Converted<char32_t> decodeCursive(unsigned flags, int codePage, std::string_view bytes)
{
    auto best = failed<char32_t>(CodecResult::invalid);
    for (const CursiveCodes& row : GetCursiveCodes(codePage)) {
        for (std::string codes; const std::string_view form : row.forms) {
            codes = form;
            // The bytes of a form are turned round, so that 0x47 0x42 is found as 0x42 0x47.
            if (flags & matchBackwards)
                std::ranges::reverse(codes);
            if (codes.size() > best.consumed && bytes.starts_with(codes))
                best = {CodecResult::done, {row.character}, codes.size()};
        }
    }
    return best;
}

Converted<char32_t> decodeOne(unsigned flags, int codePage, std::string_view bytes)
{
    if (codePage == utf8)
        return decodeUTF8(bytes);
    if (codePage == utf16LittleEndian || codePage == utf16BigEndian)
        return decodeUTF16(codePage == utf16LittleEndian, bytes);
    // The UTF code pages above never look at escapes. From here on a page without a high table
    // refuses them with an error of its own.
    if (!GetHighTable(codePage).empty())
        return decodeSingleByte(flags, codePage, bytes);
    if (flags & withEscapes)
        return failed<char32_t>(CodecResult::noEscapes);
    return isCursive(codePage) ? decodeCursive(flags, codePage, bytes)
                               : failed<char32_t>(CodecResult::invalid);
}

// Decoding run backwards: it tries the upper bytes through characterOf until one gives the
// character, so both directions agree under the same flags. The lowest byte wins where several
// fit.
Converted<char> encodeSingleByte(unsigned flags, int codePage, char32_t code)
{
    const auto written = [](std::string bytes) {
        return Converted<char>{CodecResult::done, std::move(bytes)};
    };
    // Must come before the test for codes below 0x80, which would write the return alone.
    if (code == '\r' && (flags & (expandReturns | keepLineEnds)) == expandReturns)
        return written("\r\n");
    if (code < 0x80)
        return written({static_cast<char>(code)});
    // The low bytes of Mac Thai hold displaced variants of the marks that follow.
    const bool isThaiLetter = codePage == macThai && code >= 0x0E00 && code <= 0x0E7F;
    for (int byte = isThaiLetter ? 0xA0 : 0x80; byte <= 0xFF; ++byte) {
        if (characterOf(flags, codePage, static_cast<unsigned char>(byte)) == code)
            return written({static_cast<char>(byte)});
    }
    if (!(flags & withEscapes))
        return failed<char>(CodecResult::invalid);
    switch (const unsigned form = flags & escapeForms) {
    // The character is left out without an error; encodeOne still counts it as consumed.
    case 0:
        return {};
    case escapeAsHex:
    case escapeAsPrefixedHex: {
        char text[16];
        formatString(text, sizeof text, "<%s%04X>", form == escapeAsHex ? "" : "0x",
            static_cast<unsigned>(code));
        return written(text);
    }
    case escapeAsQuestionMark:
        return written("?");
    case escapeAsByte1:
        return written("\1");
    default:
        return failed<char>(
            form == escapeAsError ? CodecResult::unmappable : CodecResult::unknownEscape);
    }
}

// Takes one character off the front of a text that isn't empty, and reports in `consumed` how many
// units of the input it filled.
template <class Unit>
Converted<char> encodeOne(unsigned flags, int codePage, std::basic_string_view<Unit> text)
{
    for (const auto& [code, sequence] : hebrewSequences) {
        if (codePage == macHebrew && std::ranges::equal(sequence, text.substr(0, sequence.size())))
            return {CodecResult::done, {code}, sequence.size()};
    }
    // Only 16-bit text has pairs to join. In 32-bit text each unit is a character.
    const bool isPair
        = sizeof(Unit) == 2 && text.size() > 1 && U16_IS_LEAD(text[0]) && U16_IS_TRAIL(text[1]);
    const char32_t code
        = isPair ? static_cast<char32_t>(U16_GET_SUPPLEMENTARY(text[0], text[1])) : text[0];
    Converted<char> step;
    if (codePage == utf8) {
        AppendUTF8Char(step.output, withinUnicode(code));
    } else if (codePage == utf16LittleEndian || codePage == utf16BigEndian) {
        std::u16string units;
        appendUnits(units, code);
        const int firstShift = codePage == utf16BigEndian ? 8 : 0;
        for (const char16_t unit : units)
            step.output += {
                static_cast<char>(unit >> firstShift), static_cast<char>(unit >> (8 - firstShift))};
    } else if (codePage == arabicFontCodePage) {
        // Each character becomes a zero byte, which keeps the count right though no codes are
        // known.
        step = flags & withEscapes ? failed<char>(CodecResult::noEscapes)
                                   : Converted<char>{CodecResult::done, {'\0'}};
    } else {
        step = encodeSingleByte(flags, codePage, code);
    }
    step.consumed = isPair ? 2 : 1;
    return step;
}

// A capacity of 0 means no limit, and otherwise it counts units of output. With oneCharacter the
// loop ends after the first step that consumed something.
template <class Unit, class Input, class Step>
Converted<Unit> convert(unsigned flags, Input input, std::size_t capacity, Step convertOne)
{
    Converted<Unit> all;
    while (all.consumed < input.size() && !(flags & oneCharacter && all.consumed > 0)) {
        const auto step = convertOne(input.substr(all.consumed));
        if ((all.result = step.result) != CodecResult::done)
            break;
        const std::size_t before = all.output.size();
        for (const auto code : step.output)
            appendUnits(all.output, code);
        // The character that doesn't fit isn't counted as consumed, even if part of it stays. Two
        // bytes of UTF-8 into a capacity of 1 leave one byte, or none with keepCharactersWhole.
        if (capacity > 0 && all.output.size() > capacity) {
            all.output.resize(flags & keepCharactersWhole ? before : capacity);
            all.result = CodecResult::outputTooSmall;
            break;
        }
        all.consumed += step.consumed;
    }
    return all;
}

}

bool HasDecoder(int codePage)
{
    return codePage == utf8 || codePage == utf16LittleEndian || codePage == utf16BigEndian
        || isCursive(codePage) || codePage == arabicFontCodePage || !GetHighTable(codePage).empty();
}

template <class Unit>
Converted<char> Encode(
    unsigned flags, int codePage, std::basic_string_view<Unit> text, std::size_t capacity)
{
    // The cursive pages can only be read: a character has several forms there, and nothing here
    // chooses among them.
    if (!HasDecoder(codePage) || isCursive(codePage))
        return failed<char>(CodecResult::noCodec);
    return convert<char>(
        flags, text, capacity, [&](auto rest) { return encodeOne(flags, codePage, rest); });
}

template <class Unit>
Converted<Unit> Decode(unsigned flags, int codePage, std::string_view bytes, std::size_t capacity)
{
    if (!HasDecoder(codePage))
        return failed<Unit>(CodecResult::noCodec);
    return convert<Unit>(
        flags, bytes, capacity, [&](auto rest) { return decodeOne(flags, codePage, rest); });
}

// The template bodies are in this file, so each combination that others call has to be
// instantiated here.
template Converted<char> Encode(unsigned, int, std::u16string_view, std::size_t);
template Converted<char> Encode(unsigned, int, std::u32string_view, std::size_t);
template Converted<char16_t> Decode(unsigned, int, std::string_view, std::size_t);
template Converted<char32_t> Decode(unsigned, int, std::string_view, std::size_t);

}
