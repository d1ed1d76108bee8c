/*
 * Implements text objects: they are made from bytes in an encoding, a script or a Unicode form,
 * changed in place, and given out again as bytes. The characters are kept as UTF-16 in a
 * HostTextRecord, and conversions go through the functions of encodings.h. The copy functions
 * return memory that the caller owns, while the get functions for encoded, script and Unicode
 * bytes lend memory that belongs to the text. Whatever changes the units must therefore clear the
 * lent bytes too, which setUnits does.
 */
#include "pellumo/text/text.h"

#include "pellumo/api/text_string.h"
#include "pellumo/core/errors.h"
#include "pellumo/support/memory.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text_record.h"

#include <unicode/uchar.h>
#include <unicode/ustring.h>

#include <cstring>

namespace pellumo {
namespace {

constexpr std::int32_t unicodeScript = 32;

// A null pointer and a length of zero or less both count as empty input.
std::string_view bytesOf(const void* bytes, std::int32_t length)
{
    return bytes && length > 0
        ? std::string_view{static_cast<const char*>(bytes), static_cast<std::size_t>(length)}
        : std::string_view{};
}

std::string_view bytesOf(const char* string)
{
    return string ? std::string_view{string} : std::string_view{};
}

// The characters of a Unicode form up to its first zero character.
std::string_view bytesOfForm(const void* bytes, std::int32_t form)
{
    // The input must end with a zero as wide as its characters. The loop moves by whole
    // characters, so in form 0 the bytes 01 00 00 31 00 00 give four bytes, although two zeros
    // meet in the middle.
    if (!bytes)
        return {};
    static constexpr char zero[4] = {};
    const std::size_t size = form == 2 ? 1 : form >= 3 ? 4 : 2;
    const char* end = static_cast<const char*>(bytes);
    while (std::memcmp(end, zero, size) != 0)
        end += size;
    return {static_cast<const char*>(bytes), end};
}

void wipe(std::u16string& units)
{
    // explicit_bzero is not optimized away, as a memset just before the memory is freed could be.
    explicit_bzero(units.data(), units.size() * sizeof(char16_t));
}

void wipe(std::string& bytes)
{
    explicit_bzero(bytes.data(), bytes.size());
}

// PDF text strings in UTF-16 may begin with an escape that names their language: U+001B, a unit of
// two letters, another one for the country if there is one, U+001B.
constexpr char16_t escape = 0x1B;

// Both halves must be ASCII letters of either case: 0x656E is "en" and 0x5553 is "US".
bool isTwoLetters(char16_t unit)
{
    const auto isLetter = [](int c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; };
    return isLetter(unit >> 8) && isLetter(unit & 0xFF);
}

// Takes a leading language escape off the text. The units 001B 656E 5553 001B 0048 give language
// 0x656E, country 0x5553 and the text "H". The country and the closing escape may be absent;
// without a language after it, U+001B stays in the text.
HostText newTextWithEscape(std::u16string_view units)
{
    std::uint16_t language = 0;
    std::uint16_t country = 0;
    if (units.size() >= 2 && units[0] == escape && isTwoLetters(units[1])) {
        language = units[1];
        units.remove_prefix(2);
        if (!units.empty() && isTwoLetters(units[0])) {
            country = units[0];
            units.remove_prefix(1);
        }
        if (!units.empty() && units[0] == escape)
            units.remove_prefix(1);
    }
    return new HostTextRecord{std::u16string{units}, language, country, {}};
}

constexpr std::string_view byteOrderMark = "\xFE\xFF";

std::string pdfTextString(HostText text)
{
    const std::u16string_view units = unitsOf(text);
    if (!text || !text->language) {
        EncodedText encoded = encodeText(units, pdfDocEncoding);
        // A text such as "þÿ" encodes to FE FF, which a reader would take for the byte order mark,
        // so it is written in UTF-16 instead.
        if (!encoded.lossy && !encoded.bytes.starts_with(byteOrderMark))
            return std::move(encoded.bytes);
        return std::string{byteOrderMark} + encodeUnicode(units, 0);
    }
    // The braces make a string of these two units; parentheses would mean 27 copies of the second.
    // A text with a language is written in UTF-16 even if it is all ASCII, since the escape exists
    // only there.
    std::u16string escaped{escape, text->language};
    if (text->country)
        escaped += text->country;
    escaped += escape;
    return std::string{byteOrderMark} + encodeUnicode(escaped.append(units), 0);
}

// Converts once for each kind and code and returns the stored bytes from then on. Adding an entry
// to the map moves no other, so pointers lent earlier stay valid until lent is cleared.
const char* lend(HostText text, HostTextRecord::Lent kind, std::int32_t code)
{
    // With the literal's own end these are four zero bytes, an empty string in every form.
    if (!text)
        return "\0\0\0";
    const auto known = text->lent.find({kind, code});
    if (known != text->lent.end())
        return known->second.c_str();
    std::string bytes = kind == HostTextRecord::Lent::encoded ? encodeText(text->units, code).bytes
                                                              : encodeUnicode(text->units, code);
    bytes.append(3, '\0'); // with the string's own, a zero character of any width
    return text->lent.emplace(std::pair{kind, code}, std::move(bytes)).first->second.c_str();
}

}

// The caller owns the record and gives it back through destroyText.
HostText newTextOf(std::u16string units)
{
    return new HostTextRecord{std::move(units), 0, 0, {}};
}

std::u16string_view unitsOf(HostText text)
{
    return text ? std::u16string_view{text->units} : std::u16string_view{};
}

// The text must not be null. Pointers from lend end here, while language and country stay as they
// are.
void setUnits(HostText text, std::u16string units)
{
    text->units = std::move(units);
    text->lent.clear();
}

std::string utf8Of(HostText text)
{
    return encodeUnicode(unitsOf(text), 2);
}

namespace text {

HostText newText()
{
    return newTextOf({});
}

void destroyText(HostText text)
{
    // Emptying first wipes the characters and the lent bytes before their memory is freed.
    if (text)
        makeTextEmpty(text);
    delete text;
}

HostText duplicateText(HostText text)
{
    // The copy starts with nothing lent, since lent bytes belong to one record.
    return text ? new HostTextRecord{text->units, text->language, text->country, {}} : nullptr;
}

HostText newTextFromString(const void* bytes, std::int16_t form)
{
    return newTextOf(decodeUnicode(bytesOfForm(bytes, form), form));
}

HostText newTextFromStringN(const void* bytes, std::int32_t length, std::int16_t form)
{
    return newTextOf(decodeUnicode(bytesOf(bytes, length), form));
}

HostText newTextFromEncoded(const char* bytes, std::int32_t encoding)
{
    return newTextOf(decodeText(bytesOf(bytes), encoding));
}

HostText newTextFromEncodedN(const char* bytes, std::int32_t length, std::int32_t encoding)
{
    return newTextOf(decodeText(bytesOf(bytes, length), encoding));
}

HostText newTextFromScriptBytes(const char* bytes, std::int32_t script)
{
    return newTextFromEncoded(bytes, encodingOfScript(script));
}

HostText newTextFromScriptBytesN(const char* bytes, std::int32_t length, std::int32_t script)
{
    return newTextFromEncodedN(bytes, length, encodingOfScript(script));
}

HostText newTextFromPlainString(const char* bytes)
{
    const std::string_view string = bytesOf(bytes);
    if (!string.starts_with(byteOrderMark))
        return newTextFromEncoded(bytes, pdfDocEncoding);
    // The first view ended at a zero byte, which UTF-16 has inside ordinary letters, so the length
    // is measured again in two-byte units from behind the mark.
    return newTextWithEscape(decodeUnicode(bytesOfForm(bytes + byteOrderMark.size(), 0), 0));
}

HostText newTextFromPlainStringN(const char* bytes, std::int32_t length)
{
    constexpr std::int16_t utf8 = 2;
    std::string string{bytesOf(bytes, length)};
    if (const auto units = decodeUnicodeTextString(
            string, [](std::string_view text) { return decodeUnicode(text, utf8); }))
        return newTextWithEscape(*units);
    // Zeros may go only now, after the string has proved not to be Unicode, because UTF-16 needs
    // them.
    std::erase(string, '\0');
    return newTextOf(decodeText(string, pdfDocEncoding));
}

HostText newTextFromInt(std::int32_t value)
{
    return newTextFromString(std::to_string(value).c_str(), 2);
}

void makeTextEmpty(HostText text)
{
    // Wiping has to come before setUnits, which lets go of the memory without clearing it.
    wipe(text->units);
    for (auto& [key, bytes] : text->lent)
        wipe(bytes);
    setUnits(text, {});
    text->language = 0;
    text->country = 0;
}

void copyText(HostText target, HostText source)
{
    if (target == source)
        return;
    // A null source leaves the target empty and without language or country.
    setUnits(target, std::u16string{unitsOf(source)});
    target->language = source ? source->language : 0;
    target->country = source ? source->country : 0;
}

void setTextFromString(HostText text, const void* bytes, std::int16_t form)
{
    setUnits(text, decodeUnicode(bytesOfForm(bytes, form), form));
}

void setTextFromSizedString(
    HostText text, const void* bytes, std::int32_t length, std::int16_t form)
{
    setUnits(text, decodeUnicode(bytesOf(bytes, length), form));
}

void setTextFromEncoded(HostText text, const char* bytes, std::int32_t encoding)
{
    setUnits(text, decodeText(bytesOf(bytes), encoding));
}

void setTextFromScript(HostText text, const char* bytes, std::int32_t script)
{
    setTextFromEncoded(text, bytes, encodingOfScript(script));
}

void setTextLanguage(HostText text, std::uint16_t language)
{
    text->language = language;
}

void setTextCountry(HostText text, std::uint16_t country)
{
    text->country = country;
}

bool isTextEmpty(HostText text)
{
    return unitsOf(text).empty();
}

std::int32_t compareText(HostText a, HostText b)
{
    const std::u16string_view left = unitsOf(a);
    const std::u16string_view right = unitsOf(b);
    // The last argument asks for code point order. By units U+1F600, which begins with D83D, would
    // sort before U+FB01.
    return u_strCompare(left.data(), static_cast<std::int32_t>(left.size()), right.data(),
        static_cast<std::int32_t>(right.size()), true);
}

void appendText(HostText text, HostText more)
{
    text->units.append(unitsOf(more));
    // The units are changed in place here, not through setUnits, so the lent bytes have to be
    // dropped by hand.
    text->lent.clear();
}

void replaceText(HostText text, HostText find, HostText with)
{
    const std::u16string wanted{unitsOf(find)};
    // An empty string is found at every position and would never move the search forward.
    if (wanted.empty())
        return;
    const std::u16string replacement{unitsOf(with)};
    std::u16string result;
    std::size_t from = 0;
    // Searches the old units and builds the result apart, so a replacement that contains the
    // wanted text is not replaced again: "%1" by "%1!" turns "%1%2" into "%1!%2".
    for (std::size_t at; (at = text->units.find(wanted, from)) != std::u16string::npos;
         from = at + wanted.size())
        result.append(text->units, from, at - from).append(replacement);
    setUnits(text, result.append(text->units, from));
}

void replaceTextPlaceholder(HostText text, const char* placeholder, HostText with)
{
    // A record on the stack is enough, as replaceText only reads it. A null placeholder becomes an
    // empty one and changes nothing.
    HostTextRecord wanted{decodeUnicode(bytesOf(placeholder), 2)};
    replaceText(text, &wanted, with);
}

void normalizeTextForUI(HostText) { }

void filterText(HostText text, std::int16_t filter)
{
    constexpr std::int16_t foldCase = 2;
    constexpr std::int16_t forDisplay = 7;
    if (filter == forDisplay)
        return normalizeTextForUI(text);
    if (filter != foldCase)
        raiseError(errNotSupported);
    UErrorCode error = U_ZERO_ERROR;
    const std::u16string& units = text->units;
    // Folding can lengthen a text, as when ß becomes "ss", so the buffer starts at the upper bound
    // and is then cut to the returned length.
    std::u16string folded(units.size() * 3, u'\0'); // no character becomes more than three
    folded.resize(static_cast<std::size_t>(
        u_strFoldCase(folded.data(), static_cast<std::int32_t>(folded.size()), units.data(),
            static_cast<std::int32_t>(units.size()), U_FOLD_CASE_DEFAULT, &error)));
    setUnits(text, std::move(folded));
}

char* copyTextEncoded(HostText text, std::int32_t encoding)
{
    return copyForCaller(encodeText(unitsOf(text), encoding).bytes);
}

char* copyTextScriptBytes(HostText text, std::int32_t script)
{
    return copyTextEncoded(text, encodingOfScript(script));
}

char* copyTextPlainString(HostText text, std::int32_t* length)
{
    const std::string bytes = pdfTextString(text);
    // The length leaves out the terminating zero. Callers need it for UTF-16 results, which
    // contain zero bytes.
    if (length)
        *length = static_cast<std::int32_t>(bytes.size());
    return copyForCaller(bytes);
}

char* getTextString(HostText text, std::int16_t form)
{
    return copyForCaller(encodeUnicode(unitsOf(text), form));
}

const char* getTextEncoded(HostText text, std::int32_t encoding)
{
    return lend(text, HostTextRecord::Lent::encoded, encoding);
}

const char* getTextScriptBytes(HostText text, std::int32_t script)
{
    return getTextEncoded(text, encodingOfScript(script));
}

const char* getTextUnicode(HostText text, std::int16_t form)
{
    constexpr std::int16_t asItIsKept = 1;
    // This form is the stored one, so the pointer leads straight into the units and lasts until
    // they change. A null text goes on to lend.
    if (text && form == asItIsKept)
        return reinterpret_cast<const char*>(text->units.c_str());
    return lend(text, HostTextRecord::Lent::unicode, form);
}

std::int32_t getEncodingScript(std::int32_t encoding)
{
    return scriptOfEncoding(encoding);
}

std::int32_t scriptToHostEncoding(std::int32_t script)
{
    return encodingOfScript(script);
}

std::int32_t getTextScript(HostText text, std::int32_t preferred)
{
    // The preference is a script and the search wants an encoding, so it is translated first, and
    // the encoding found is translated back: one that shares a script is reported as that script.
    const std::int32_t encoding
        = suitableEncoding(unitsOf(text), preferred < 0 ? preferred : encodingOfScript(preferred));
    return encoding < 0 ? unicodeScript : scriptOfEncoding(encoding);
}

}

}
