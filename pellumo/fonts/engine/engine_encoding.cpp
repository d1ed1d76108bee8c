/*
 * Reads the first character or font code from a run of bytes, and appends characters as bytes.
 * Codes of a font itself pass through as single bytes, UTF-16 is taken apart here, and the other
 * character sets go through an ICU converter. The encodings of code pages are all made at the
 * first question for one, but each opens its converter when it is first used and keeps it. Reads
 * share that converter, so each must start by resetting it.
 */
#include "pellumo/fonts/engine/engine_encoding.h"

#include "pellumo/fonts/engine/errors.h"

#include <map>
#include <unicode/ucnv.h>
#include <unicode/utf16.h>

namespace pellumo::fonts {
namespace {

// The negative numbers stand for scripts, whose text comes in the character sets of Windows.
constexpr std::pair<std::int32_t, const char*> characterSets[]
    = {{1252, "windows-1252"}, {-10000, "macintosh"}, {-9999, "ibm-943_P15A-2003"}, {-9998, "GBK"},
        {-9997, "ibm-1363_P11B-1998"}, {-9996, "ibm-1373"}, {-9994, "windows-1250"},
        {-9991, "windows-1251"}, {-9989, "windows-1253"}, {-9988, "windows-1254"},
        {-9987, "windows-1255"}, {-9986, "windows-1256"}, {-9985, "windows-1258"},
        {-9984, "windows-874"}, {-9982, "ibm-943_P15A-2003"}, {100000, "Big5-HKSCS"},
        {932, "ibm-943_P15A-2003"}, {936, "GBK"}, {949, "ibm-1363_P11B-1998"}, {950, "ibm-1373"},
        {10000, "macintosh"}, {10001, "ibm-943_P15A-2003"}, {10002, "Big5"}, {10003, "EUC-KR"},
        {10025, "GB2312"}};

// Even bytes that are no character get a length, so that a caller can step over them: a single
// last byte counts 1, a lone surrogate 2.
EngineEncoding::Code readUTF16(std::string_view bytes, TpxPredefinedEncoding form)
{
    const bool hasPairs = form != TpxPredefinedEncoding::ucs2;
    // The offset of the high byte in a unit. For little endian it is 1, so 41 00 gives 00 << 8 |
    // 41, which is U+0041.
    const std::size_t high = form == TpxPredefinedEncoding::utf16LittleEndian;
    const auto unit = [&](std::size_t at) -> char32_t {
        return static_cast<std::uint8_t>(bytes[at + high]) << 8
            | static_cast<std::uint8_t>(bytes[at + 1 - high]);
    };
    if (bytes.size() < 2)
        return {std::nullopt, bytes.size()};
    if (!U16_IS_SURROGATE(unit(0)))
        return {unit(0), 2};
    // D83D DE00 becomes U+1F600 with length 4. Under ucs2 each half is read by itself and has no
    // value.
    if (hasPairs && U16_IS_LEAD(unit(0)) && bytes.size() >= 4 && U16_IS_TRAIL(unit(2)))
        return {U16_GET_SUPPLEMENTARY(unit(0), unit(2)), 4};
    return {std::nullopt, 2};
}

}

EngineEncoding* EngineEncoding::ofCodePage(std::int32_t codePage)
{
    // The map is not destroyed at exit, so the pointers lent from it stay valid.
    static const auto& known = *new std::map{[] {
        std::map<std::int32_t, EngineEncoding*> encodings;
        for (const auto& [number, characterSet] : characterSets)
            encodings[number] = new EngineEncoding{number, characterSet};
        return encodings;
    }()};
    const auto found = known.find(codePage);
    return found == known.end() ? nullptr : found->second;
}

UConverter* EngineEncoding::converter()
{
    if (converter_)
        return converter_;
    UErrorCode status = U_ZERO_ERROR;
    converter_ = ucnv_open(characterSet_, &status);
    if (!converter_)
        raiseNamedError(TpxErrorID::encoding, characterSet_, "the character set is missing");
    // Without these callbacks ICU would put in a substitute and report success, and neither read
    // nor write would notice what the character set lacks.
    ucnv_setToUCallBack(converter_, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
    ucnv_setFromUCallBack(
        converter_, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
    return converter_;
}

EngineEncoding::Code EngineEncoding::read(std::string_view bytes)
{
    if (!hasCharacters())
        return {static_cast<std::uint8_t>(bytes.front()), 1};
    if (!characterSet_)
        return readUTF16(bytes, predefined);
    UErrorCode status = U_ZERO_ERROR;
    const char* next = bytes.data();
    // Drops what an earlier, broken sequence may have left in the converter.
    ucnv_resetToUnicode(converter());
    const UChar32 character
        = ucnv_getNextUChar(converter(), &next, bytes.data() + bytes.size(), &status);
    // Steps over one byte, as the next may begin a good character.
    if (U_FAILURE(status))
        return {std::nullopt, 1};
    return {character, static_cast<std::size_t>(next - bytes.data())};
}

bool EngineEncoding::write(char32_t character, std::string& bytes)
{
    if (!hasCharacters()) {
        bytes += static_cast<char>(character);
        return character < 0x100;
    }
    UChar units[2];
    std::int32_t count = 0;
    U16_APPEND_UNSAFE(units, count, character);
    if (!characterSet_) {
        // U+20AC is written as AC 20 with shift 0 and as 20 AC with shift 8.
        const int shift = predefined == TpxPredefinedEncoding::utf16LittleEndian ? 0 : 8;
        for (std::int32_t i = 0; i < count; ++i)
            bytes += {
                static_cast<char>(units[i] >> shift), static_cast<char>(units[i] >> (8 - shift))};
        return count == 1 || predefined != TpxPredefinedEncoding::ucs2;
    }
    char code[8];
    UErrorCode status = U_ZERO_ERROR;
    // This call resets the converter itself, unlike the one in read.
    const std::int32_t length
        = ucnv_fromUChars(converter(), code, sizeof code, units, count, &status);
    if (U_FAILURE(status))
        return false;
    bytes.append(code, static_cast<std::size_t>(length));
    return true;
}

}
