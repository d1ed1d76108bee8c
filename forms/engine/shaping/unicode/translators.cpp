/*
 * Converts text between Unicode and code pages, by the codec where it has the page and otherwise,
 * in some functions, by the platform's encodings and a font's CMaps. The public methods are thin:
 * they pick the unit type and hand over to the templates above them. The incremental ones move the
 * caller's view past what was converted, so that the next call goes on from there. The translators
 * hold no state; fonts are reached through the global font access and font info.
 */
#include "forms/engine/shaping/unicode/translators.h"

#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/fonts/font_enumerator.h"
#include "forms/engine/shaping/fonts/font_info.h"
#include "forms/engine/shaping/fonts/library.h"
#include "forms/engine/shaping/unicode/languages.h"
#include "forms/engine/shaping/unicode/text_environment.h"

namespace shaping {

namespace {

constexpr int utf16CodePage = 1200;

bool isSymbolFont(FontID font)
{
    return font && isSymbolFontName(WRGetFontAccess()->getFontName(font));
}

// A symbol font rules out the codec even for a page that it knows, so such text goes to the
// platform or fails.
bool hasCodec(int codePage, FontID font)
{
    return HasDecoder(codePage) && !isSymbolFont(font);
}

FontID findFontWith(int codePage)
{
    IWRFontInfo& fonts = *WRGetFontInfo();
    // For pages in the Mac range the font is chosen by script, so 10001 looks for a font of script
    // 1. Other pages are asked of the font directly.
    const bool isOfMac = codePage >= 10000 && codePage <= 19999;
    return WRFontEnumerator(*WRGetFontAccess()).findFont([&](FontID font) {
        return isOfMac ? fonts.getScript(font) == ScriptCode(codePage - 10000)
                       : fonts.hasCodePage(font, codePage);
    });
}

// Unicode is UTF-16, little-endian.
Converted<char> convertByPlatform(
    bool toUnicode, int codePage, FontID font, std::string_view bytes, std::size_t capacity)
{
    // Failure is the starting value, so each way out below reports it unless convertText succeeds.
    Converted<char> converted{CodecResult::platformFailure};
    IWRFontAccess* access = WRGetFontAccess();
    if (access && !font)
        font = findFontWith(codePage);
    const Encoding encoding = font ? access->getEncoding(codePage) : nullptr;
    if (!encoding)
        return converted;
    if (const CMap own = access->getCMapForEncoding(font, encoding)) {
        const CMap unicode = access->getUnicodeCMap(font);
        // The buffer is filled in place and can't grow, so its size is fixed beforehand. Without a
        // limit it gets four bytes for each input byte, 12 for 3, and is cut to the written length
        // afterwards.
        std::string output(capacity > 0 ? capacity : 4 * bytes.size(), 0);
        std::size_t read = 0, written = 0;
        if (access->convertText(
                toUnicode ? own : unicode, bytes, read, toUnicode ? unicode : own, output, written)
            == Result::success)
            converted = {CodecResult::done, output.substr(0, written), read};
        // The CMap and the encoding are given back whether or not the conversion succeeded, so a
        // new early return must not skip these calls.
        access->releaseCMap(own);
    }
    access->releaseEncoding(encoding);
    return converted;
}

// Output that came before an error is dropped, so an empty string means either failure or empty
// input.
template <class Unit> std::basic_string<Unit> wholeOrNothing(Converted<Unit> converted)
{
    return converted.result == CodecResult::done ? std::move(converted.output)
                                                 : std::basic_string<Unit>();
}

template <class Text>
Converted<char> encodeWithFallback(
    unsigned flags, int codePage, FontID font, Text text, std::size_t capacity)
{
    if (hasCodec(codePage, font))
        return Encode(flags, codePage, text, capacity);
    // The platform reads bytes, so text of either width first becomes UTF-16. The caller's flags
    // aren't passed on, and so escapes have no effect on this path.
    return convertByPlatform(
        false, codePage, font, Encode(0, utf16CodePage, text).output, capacity);
}

template <class Text>
std::optional<std::size_t> measureEncoded(unsigned flags, int codePage, FontID font, Text text)
{
    if (!WRUnicodeTranslatorImpl::isCodePageSupported(codePage))
        return std::nullopt;
    // The text is really converted, without a limit, just to learn its length. An empty optional
    // stands for an unsupported page alone; a conversion that fails still gives the size of what
    // it returned.
    return encodeWithFallback(flags, codePage, font, text, 0).output.size();
}

// There is no way over the platform here. Running out of room counts as done, since the caller is
// expected to come again with the rest: it must check whether text is empty, not the result, to
// know if it has finished. On other errors the text still moves past what was consumed.
template <class Text>
Converted<char> encodeSome(
    unsigned flags, int codePage, FontID font, Text& text, std::size_t capacity)
{
    if (!hasCodec(codePage, font))
        return {CodecResult::platformFailure};
    auto converted = Encode(flags | keepCharactersWhole, codePage, text, capacity);
    text.remove_prefix(converted.consumed);
    if (converted.result == CodecResult::outputTooSmall)
        converted.result = CodecResult::done;
    return converted;
}

template <class Unit> Unit decodeFontCode(std::uint32_t code, FontID font)
{
    IWRFontAccess& access = *WRGetFontAccess();
    const int codePage = WRGetFontInfo()->getCodePage(font);
    const CMap cmap = codePage ? access.getCMap(singleByteCMapID) : nullptr;
    if (!cmap)
        return 0;
    const std::uint32_t value = access.mapCodes(cmap, code);
    access.releaseCMap(cmap);
    const char bytes[] = {static_cast<char>(value >> 8), static_cast<char>(value)};
    // The high byte is skipped when it is zero: 0x41 is decoded as one byte and 0x8140 as two,
    // high byte first. If decoding fails, the string is empty and its element 0 is the terminator,
    // so the answer is 0 as for a missing CMap.
    return wholeOrNothing(
        Decode<Unit>(0, codePage, std::string_view(bytes, 2).substr(value <= 0xFF), 1))[0];
}

template <class Unit>
Converted<Unit> decodeSome(
    unsigned flags, int codePage, FontID font, std::string_view& bytes, std::size_t capacity)
{
    Converted<Unit> converted;
    if (hasCodec(codePage, font)) {
        converted = Decode<Unit>(flags | keepCharactersWhole, codePage, bytes, capacity);
    } else {
        // The capacity counts units but the platform counts bytes, two for each UTF-16 unit: room
        // for 10 units becomes 20 bytes. Zero stays zero and still means no limit.
        const auto units = convertByPlatform(true, codePage, font, bytes, 2 * capacity);
        converted
            = {units.result, Decode<Unit>(0, utf16CodePage, units.output).output, units.consumed};
    }
    // Unlike encodeSome, a real error discards the output and uses up all the input, which ends a
    // caller's loop over the remaining bytes.
    if (converted.result != CodecResult::done && converted.result != CodecResult::outputTooSmall) {
        bytes.remove_prefix(bytes.size());
        return {converted.result};
    }
    // For UTF-16 the room should be at least 2 units: a surrogate pair that doesn't fit is left in
    // bytes, and the result is done all the same.
    bytes.remove_prefix(converted.consumed);
    converted.result = CodecResult::done;
    return converted;
}

// Gives the codec's result unchanged, outputTooSmall included, and never turns to the platform.
template <class Unit>
Converted<Unit> decodeAll(
    unsigned flags, int codePage, FontID font, std::string_view bytes, std::size_t capacity)
{
    return hasCodec(codePage, font) ? Decode<Unit>(flags, codePage, bytes, capacity)
                                    : Converted<Unit>{CodecResult::noCodec};
}

}

bool WRUnicodeTranslatorImpl::isCodePageSupported(int codePage)
{
    // These pages have no need of a decoder here, but converting them takes a font that supports
    // them, so a supported page can still fail.
    constexpr int ofThePlatform[] = {932, 936, 949, 950, 10001, 10002, 10003, 10025};
    return std::ranges::count(ofThePlatform, codePage) || HasDecoder(codePage);
}

int WRUnicodeTranslatorImpl::codePageOf(FontID font, ScriptCode script)
{
    if (script == ScriptCode::unknown)
        script = GetSystemScript(true);
    // The comparison relies on the order of the script codes, with Roman and the East Asian
    // scripts up to Korean at the start. For these, 0 says that there is no Mac page to use.
    if (script <= ScriptCode::korean || script == ScriptCode::simplifiedChinese
        || isSymbolFont(font))
        return 0;
    return MacCodePageOfScript(script);
}

std::string WRFromUnicodeTranslator::fromUTF16(
    Text16 text, std::size_t capacity, int codePage) const
{
    return wholeOrNothing(Encode(0, codePage, text, capacity));
}

std::string WRFromUnicodeTranslator::fromUTF32(
    Text32 text, std::size_t capacity, int codePage) const
{
    return wholeOrNothing(Encode(0, codePage, text, capacity));
}

std::optional<std::size_t> WRFromUnicodeTranslator::measureUTF16(
    unsigned flags, int codePage, FontID font, Text16 text) const
{
    return measureEncoded(flags, codePage, font, text);
}

std::optional<std::size_t> WRFromUnicodeTranslator::measureUTF32(
    unsigned flags, int codePage, FontID font, Text32 text) const
{
    return measureEncoded(flags, codePage, font, text);
}

Converted<char> WRFromUnicodeTranslator::fromUTF16Incremental(
    unsigned flags, int codePage, FontID font, Text16& text, std::size_t capacity) const
{
    return encodeSome(flags, codePage, font, text, capacity);
}

Converted<char> WRFromUnicodeTranslator::fromUTF32Incremental(
    unsigned flags, int codePage, FontID font, Text32& text, std::size_t capacity) const
{
    return encodeSome(flags, codePage, font, text, capacity);
}

Converted<char> WRFromUnicodeTranslator::fromUTF16WithFallback(
    unsigned flags, int codePage, FontID font, Text16 text, std::size_t capacity) const
{
    return encodeWithFallback(flags, codePage, font, text, capacity);
}

Converted<char> WRFromUnicodeTranslator::fromUTF32WithFallback(
    unsigned flags, int codePage, FontID font, Text32 text, std::size_t capacity) const
{
    return encodeWithFallback(flags, codePage, font, text, capacity);
}

std::u16string WRToUnicodeTranslator::toUTF16(Bytes bytes, std::size_t capacity, int codePage) const
{
    return wholeOrNothing(Decode<char16_t>(0, codePage, bytes, capacity));
}

std::u32string WRToUnicodeTranslator::toUTF32(Bytes bytes, std::size_t capacity, int codePage) const
{
    return wholeOrNothing(Decode<char32_t>(0, codePage, bytes, capacity));
}

char16_t WRToUnicodeTranslator::fontCodeToUTF16(std::uint32_t code, FontID font) const
{
    return decodeFontCode<char16_t>(code, font);
}

char32_t WRToUnicodeTranslator::fontCodeToUTF32(std::uint32_t code, FontID font) const
{
    return decodeFontCode<char32_t>(code, font);
}

std::optional<std::size_t> WRToUnicodeTranslator::measureToUnicode(
    unsigned flags, int codePage, FontID font, Bytes bytes) const
{
    if (!isCodePageSupported(codePage))
        return std::nullopt;
    // The parameter is a copy, so the caller's view doesn't move. The size counts UTF-32 units: an
    // emoji counts as 1 though toUTF16 needs 2 for it. A failed conversion measures 0.
    return toUTF32Incremental(flags, codePage, font, bytes, 0).output.size();
}

Converted<char16_t> WRToUnicodeTranslator::toUTF16Incremental(
    unsigned flags, int codePage, FontID font, Bytes& bytes, std::size_t capacity) const
{
    return decodeSome<char16_t>(flags, codePage, font, bytes, capacity);
}

Converted<char32_t> WRToUnicodeTranslator::toUTF32Incremental(
    unsigned flags, int codePage, FontID font, Bytes& bytes, std::size_t capacity) const
{
    return decodeSome<char32_t>(flags, codePage, font, bytes, capacity);
}

Converted<char16_t> WRToUnicodeTranslator::toUTF16Full(
    unsigned flags, int codePage, FontID font, Bytes bytes, std::size_t capacity) const
{
    return decodeAll<char16_t>(flags, codePage, font, bytes, capacity);
}

Converted<char32_t> WRToUnicodeTranslator::toUTF32Full(
    unsigned flags, int codePage, FontID font, Bytes bytes, std::size_t capacity) const
{
    return decodeAll<char32_t>(flags, codePage, font, bytes, capacity);
}

const WRFromUnicodeTranslator& WRGetFromUnicodeTranslator()
{
    // Built at compile time and without state, so all callers can share the one object.
    static constexpr WRFromUnicodeTranslator translator;
    return translator;
}

const WRToUnicodeTranslator& WRGetToUnicodeTranslator()
{
    static constexpr WRToUnicodeTranslator translator;
    return translator;
}

}
