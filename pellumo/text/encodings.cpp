/*
 * Converts text between UTF-16 and byte encodings chosen by number, and between UTF-16 and five
 * numbered Unicode forms. decodeText and encodeText get an Encoding through findEncoding, which
 * builds it on first use and keeps it for the life of the process. SingleByte works from two
 * tables of its own and MultiByte hands the work to an ICU converter; both write a question mark
 * for what they cannot encode and set lossy. suitableEncoding relies on that flag to try one
 * candidate after the other. decodeUnicode and encodeUnicode need no Encoding and pick width and
 * byte order by form.
 */
#include "pellumo/text/encodings.h"

#include "pellumo/core/errors.h"
#include "pellumo/text/single_byte_encodings.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <memory>
#include <vector>

namespace pellumo {
namespace {

constexpr char substitute = '?';

class Encoding {
public:
    virtual ~Encoding() = default;
    virtual std::u16string decode(std::string_view bytes) const = 0;
    virtual EncodedText encode(std::u16string_view text) const = 0;
};

// These codes of PDFDocEncoding are no control characters.
constexpr char16_t pdfDocAccents[] = u"\u02D8\u02C7\u02C6\u02D9\u02DD\u02DB\u02DA\u02DC";
// The eight accents fill codes 0x18 to 0x1F, so encode has to look these up instead of passing
// them through like ASCII.
constexpr unsigned firstAccent = 0x18;

class SingleByte : public Encoding {
public:
    explicit SingleByte(const SingleByteEncoding& encoding)
    {
        for (unsigned code = 0; code < 256; ++code)
            characters_[code] = code < 0x80 ? char16_t(code) : encoding.upperHalf[code - 0x80];
        // This must come before codes_ is filled, or the accents could not be encoded.
        if (encoding.code == pdfDocEncoding)
            std::copy_n(pdfDocAccents, 8, &characters_[firstAccent]);
        // ASCII comes first and wins; the other duplicates are variants, and the last is the plain
        // one.
        for (unsigned code = 0; code < 256; ++code)
            if (const char16_t character = characters_[code]; character != 0xFFFD)
                if (const auto [known, isNew] = codes_.emplace(character, code);
                    !isNew && known->second >= 0x80)
                    known->second = static_cast<std::uint8_t>(code);
    }

    std::u16string decode(std::string_view bytes) const override
    {
        std::u16string text(bytes.size(), u'\0');
        // A char may be signed, so without the cast byte 0xA0 could become index -96.
        std::transform(bytes.begin(), bytes.end(), text.begin(),
            [&](char byte) { return characters_[static_cast<unsigned char>(byte)]; });
        return text;
    }

    EncodedText encode(std::u16string_view text) const override
    {
        EncodedText result;
        result.bytes.reserve(text.size());
        for (std::size_t i = 0; i < text.size(); ++i) {
            const char16_t unit = text[i];
            // Units 0x18 to 0x1F go on to the map. In PDFDocEncoding U+0018 is not there and
            // counts as lost, while U+02D8 is found as code 0x18.
            if (unit < firstAccent || (unit > 0x1F && unit < 0x80)) {
                result.bytes += static_cast<char>(unit);
                continue;
            }
            if (const auto found = codes_.find(unit); found != codes_.end()) {
                result.bytes += static_cast<char>(found->second);
                continue;
            }
            result.bytes += substitute;
            result.lossy = true;
            // A surrogate pair is one character and gets one mark. A lead without its trail gets
            // one too, and the next unit is then encoded by itself.
            if (U16_IS_LEAD(unit) && i + 1 < text.size() && U16_IS_TRAIL(text[i + 1]))
                ++i;
        }
        return result;
    }

private:
    std::array<char16_t, 256> characters_;
    std::map<char16_t, std::uint8_t> codes_;
};

class MultiByte : public Encoding {
public:
    explicit MultiByte(const char* name)
    {
        UErrorCode error = U_ZERO_ERROR;
        converter_.reset(ucnv_open(name, &error));
        if (U_FAILURE(error))
            raiseError(errMissingLibrary, name);
        // The converter keeps the address of lossy_, so the object must stay where it is;
        // findEncoding holds it by pointer.
        ucnv_setFromUCallBack(converter_.get(), writeSubstitute, &lossy_, nullptr, nullptr, &error);
    }

    std::u16string decode(std::string_view bytes) const override
    {
        UErrorCode error = U_ZERO_ERROR;
        // A byte gives at most one character, so two units for each byte leave room even for
        // surrogate pairs. The returned length then trims the string.
        std::u16string text(bytes.size() * 2, u'\0');
        text.resize(static_cast<std::size_t>(
            ucnv_toUChars(converter_.get(), text.data(), static_cast<std::int32_t>(text.size()),
                bytes.data(), static_cast<std::int32_t>(bytes.size()), &error)));
        return text;
    }

    EncodedText encode(std::u16string_view text) const override
    {
        UErrorCode error = U_ZERO_ERROR;
        // writeSubstitute only sets the flag, so each call clears it first. Flag and converter
        // belong to the object, so calls on one object must not overlap.
        lossy_ = false;
        EncodedText result;
        result.bytes.resize(
            text.size() * static_cast<std::size_t>(ucnv_getMaxCharSize(converter_.get())));
        result.bytes.resize(static_cast<std::size_t>(ucnv_fromUChars(converter_.get(),
            result.bytes.data(), static_cast<std::int32_t>(result.bytes.size()), text.data(),
            static_cast<std::int32_t>(text.size()), &error)));
        result.lossy = lossy_;
        return result;
    }

private:
    static void writeSubstitute(const void* lossy, UConverterFromUnicodeArgs* arguments,
        const UChar*, std::int32_t, UChar32, UConverterCallbackReason reason, UErrorCode* error)
    {
        // ICU also calls back when the converter is reset or closed, with reasons above
        // UCNV_IRREGULAR. Those must neither mark a loss nor write a byte.
        if (reason > UCNV_IRREGULAR)
            return;
        *static_cast<bool*>(const_cast<void*>(lossy)) = true;
        *error = U_ZERO_ERROR;
        ucnv_cbFromUWriteBytes(arguments, &substitute, 1, 0, error);
    }

    struct Close {
        void operator()(UConverter* converter) const { ucnv_close(converter); }
    };
    std::unique_ptr<UConverter, Close> converter_;
    mutable bool lossy_ = false;
};

// Four codes go to ICU and the rest are looked up in singleByteEncodings. Null means that the code
// is in neither place.
std::unique_ptr<Encoding> makeEncoding(std::int32_t code)
{
    switch (code) {
    case 1:
        return std::make_unique<MultiByte>("ibm-943_P15A-2003");
    case 2:
        return std::make_unique<MultiByte>("windows-950-2000");
    case 3:
        return std::make_unique<MultiByte>("windows-949-2000");
    case 25:
        return std::make_unique<MultiByte>("windows-936-2000");
    case 152: // once an encoding of its own, now the same as the Cyrillic one
        code = 7;
        break;
    }
    for (const SingleByteEncoding& encoding : singleByteEncodings())
        if (encoding.code == code)
            return std::make_unique<SingleByte>(encoding);
    return nullptr;
}

const Encoding* findEncoding(std::int32_t code)
{
    // The map is never freed, so encodings stay usable while static objects are destroyed at exit.
    static auto& encodings = *new std::map<std::int32_t, std::unique_ptr<Encoding>>;
    const auto known = encodings.find(code);
    if (known != encodings.end())
        return known->second.get();
    // An unknown code is stored as null, so it is searched for only once. Map entries do not move
    // when others are added, which keeps the returned pointers valid.
    return encodings.emplace(code, makeEncoding(code)).first->second.get();
}

const Encoding& encodingOrError(std::int32_t code)
{
    const Encoding* encoding = findEncoding(code);
    if (!encoding)
        raiseError(errBadParameter);
    return *encoding;
}

// Host order here means lowest byte first, as readUnit and writeUnit carry it out; forms 0 and 3
// have the highest byte first.
bool isHostByteOrder(std::int32_t form)
{
    return form == 1 || form == 4;
}

// Each step shifts the earlier bytes up, so the highest must be read first: 00 01 F6 00 gives
// 0x1F600 when hostOrder is false. Otherwise the index runs backwards.
template <class Unit> Unit readUnit(const char* bytes, bool hostOrder)
{
    Unit unit = 0;
    for (std::size_t i = 0; i < sizeof(Unit); ++i)
        unit = static_cast<Unit>(
            (unit << 8) | static_cast<unsigned char>(bytes[hostOrder ? sizeof(Unit) - 1 - i : i]));
    return unit;
}

template <class Unit> void writeUnit(std::string& bytes, Unit unit, bool hostOrder)
{
    for (std::size_t i = 0; i < sizeof(Unit); ++i)
        bytes += static_cast<char>(unit >> (8 * (hostOrder ? i : sizeof(Unit) - 1 - i)));
}

// How many ASCII letters come next, in whole blocks: without early ends within them, the compiler
// takes many letters at once.
constexpr std::size_t blockLength = 16;
// The result is a multiple of blockLength: forty letters give 32, and the caller's own loop takes
// the other eight.
template <class Text> std::size_t countPlain(Text text)
{
    std::size_t count = 0;
    for (; count + blockLength <= text.size(); count += blockLength) {
        unsigned all = 0;
        for (std::size_t i = 0; i < blockLength; ++i)
            all |= static_cast<unsigned>(text[count + i]);
        // A negative char widens to a huge unsigned value and a char16_t keeps its high bits, so
        // this one test serves both kinds of text.
        if (all >= 0x80)
            break;
    }
    return count;
}

// The system's swab takes one byte after the other.
void swapBytes(const char* from, char* to, std::size_t units)
{
    for (std::size_t i = 0; i < units; ++i) {
        char16_t unit;
        std::memcpy(&unit, from + 2 * i, sizeof unit);
        unit = static_cast<char16_t>(unit << 8 | unit >> 8);
        std::memcpy(to + 2 * i, &unit, sizeof unit);
    }
}

std::u16string decodeUTF8(std::string_view bytes)
{
    // No sequence gives more units than it has bytes: four bytes make a pair, and a bad byte makes
    // at most one U+FFFD.
    std::u16string text(bytes.size(), u'\0');
    char16_t* const units = text.data();
    std::size_t count = 0;
    for (std::size_t i = 0; i < bytes.size();) {
        const std::size_t plain = countPlain(bytes.substr(i));
        std::copy_n(&bytes[i], plain, &units[count]);
        i += plain;
        count += plain;
        // After at most one block of single steps the fast count gets another try. The end limits
        // where a character may begin; U8_NEXT can carry i past it.
        for (const std::size_t end = std::min(bytes.size(), i + blockLength); i < end;) {
            UChar32 character;
            U8_NEXT(bytes.data(), i, bytes.size(), character);
            U16_APPEND_UNSAFE(units, count, character < 0 ? 0xFFFD : character);
        }
    }
    text.resize(count);
    return text;
}

std::string encodeUTF8(std::u16string_view text)
{
    // A surrogate pair needs four bytes for its two units, so it stays below this bound.
    constexpr std::size_t longest = 3; // of a unit
    std::string bytes(text.size() * longest, '\0');
    char* const place = bytes.data();
    std::size_t count = 0;
    for (std::size_t i = 0; i < text.size();) {
        const std::size_t plain = countPlain(text.substr(i));
        std::transform(&text[i], &text[i] + plain, place + count,
            [](char16_t letter) { return static_cast<char>(letter); });
        i += plain;
        count += plain;
        for (const std::size_t end = std::min(text.size(), i + blockLength); i < end;) {
            UChar32 character;
            U16_NEXT_OR_FFFD(text.data(), i, text.size(), character);
            U8_APPEND_UNSAFE(place, count, character);
        }
    }
    bytes.resize(count);
    return bytes;
}

void append(std::u16string& text, UChar32 character)
{
    // A 32-bit value from 0x80000000 up arrives as a negative number, hence the first test.
    if (character < 0 || character > 0x10FFFF || U_IS_SURROGATE(character))
        character = 0xFFFD;
    if (character > 0xFFFF) {
        text += U16_LEAD(character);
        text += U16_TRAIL(character);
    } else {
        text += static_cast<char16_t>(character);
    }
}

}

std::u16string decodeText(std::string_view bytes, std::int32_t encoding)
{
    return encodingOrError(encoding).decode(bytes);
}

EncodedText encodeText(std::u16string_view text, std::int32_t encoding)
{
    return encodingOrError(encoding).encode(text);
}

// Encodes the whole text with each candidate until one loses nothing. An unknown wanted code, such
// as -1, is passed over; an empty text suits the first known one.
std::int32_t suitableEncoding(std::u16string_view text, std::int32_t wanted)
{
    // The small ones first: those of East Asia have Greek and Cyrillic letters too.
    for (std::int32_t encoding :
        {wanted, platformEncoding, 29, 35, 38, 36, 37, 6, 7, 5, 4, 21, 1, 25, 2, 3})
        if (const Encoding* candidate = findEncoding(encoding);
            candidate && !candidate->encode(text).lossy)
            return encoding;
    return -1;
}

std::int32_t scriptOfEncoding(std::int32_t encoding)
{
    switch (encoding) {
    case pdfDocEncoding:
    case 35:
    case 36:
    case 37:
    case 38:
        return 0;
    case 152:
        return 7;
    default:
        return findEncoding(encoding) ? encoding : -1;
    }
}

std::int32_t encodingOfScript(std::int32_t script)
{
    // The sign test is needed because scriptOfEncoding(-1) is -1 as well and would look like a
    // match. Code 152 has script 7, so as a script it gives platformEncoding.
    return script >= 0 && scriptOfEncoding(script) == script ? script : platformEncoding;
}

std::u16string decodeUnicode(std::string_view bytes, std::int32_t form)
{
    std::u16string text;
    switch (form) {
    case 0:
    case 1:
        // The division drops an odd last byte: five bytes give two units.
        text.resize(bytes.size() / 2);
        if (isHostByteOrder(form))
            bytes.copy(reinterpret_cast<char*>(text.data()), text.size() * 2);
        else
            swapBytes(bytes.data(), reinterpret_cast<char*>(text.data()), text.size());
        return text;
    case 2:
        return decodeUTF8(bytes);
    case 3:
    case 4:
        // Up to three bytes left over at the end are ignored.
        for (std::size_t i = 0; i + 4 <= bytes.size(); i += 4)
            append(
                text, static_cast<UChar32>(readUnit<char32_t>(&bytes[i], isHostByteOrder(form))));
        return text;
    default:
        raiseError(errBadParameter);
    }
}

std::string encodeUnicode(std::u16string_view text, std::int32_t form)
{
    std::string bytes;
    switch (form) {
    case 0:
    case 1:
        // For form 0 this copy only gives bytes its length; swapBytes then writes over it, reading
        // from the text.
        bytes.assign(reinterpret_cast<const char*>(text.data()), text.size() * 2);
        if (!isHostByteOrder(form))
            swapBytes(reinterpret_cast<const char*>(text.data()), bytes.data(), text.size());
        return bytes;
    case 2:
        return encodeUTF8(text);
    case 3:
    case 4:
        for (std::size_t i = 0; i < text.size();) {
            UChar32 character;
            U16_NEXT_OR_FFFD(text.data(), i, text.size(), character);
            writeUnit(bytes, static_cast<char32_t>(character), isHostByteOrder(form));
        }
        return bytes;
    default:
        raiseError(errBadParameter);
    }
}

}
