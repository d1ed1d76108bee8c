#pragma once

#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/unicode/codec.h"
#include "forms/engine/shaping/unicode/languages.h"
#include "forms/engine/shaping/unicode/text_environment.h"

// Conversions by our own codecs, or by the font engine for symbol fonts and the code pages of East
// Asia. Units are char16_t or char32_t, a font may be null, and a capacity of 0 is no limit. The
// plain conversions give an empty text for any failure.
namespace shaping {

class WRUnicodeTranslatorImpl {
public:
    explicit WRUnicodeTranslatorImpl(IWRFontContext& context)
        : context_(context)
    {
    }

    static bool isCodePageSupported(int codePage);

protected:
    bool isSymbolFont(FontID font) const;
    bool hasCodec(int codePage, FontID font) const
    {
        return HasDecoder(codePage) && !isSymbolFont(font);
    }
    // 0 when text in that font and script isn't converted. An unknown script is the system's.
    int codePageOf(FontID font, ScriptCode script) const;
    // Unicode is UTF-16, little-endian.
    Converted<char> convertByPlatform(bool toUnicode, int codePage, FontID font,
        std::string_view bytes, std::size_t capacity) const;

    IWRFontContext& context_;
};

template <class Unit> class WRFromUnicodeTranslator : public WRUnicodeTranslatorImpl {
public:
    using Text = std::basic_string_view<Unit>;
    using WRUnicodeTranslatorImpl::WRUnicodeTranslatorImpl;

    std::string fromUnicode(Text text, std::size_t capacity, int codePage) const
    {
        auto converted = Encode(0, codePage, text, capacity);
        return converted.result == CodecResult::done ? std::move(converted.output) : "";
    }
    std::string fromUnicodeForScript(
        Text text, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return fromUnicode(text, capacity, codePageOf(font, script));
    }
    // Stops with CodecResult::unmappable at a character that the code page lacks.
    Converted<char> fromUnicodeChecked(Text text, std::size_t capacity, int codePage) const
    {
        return Encode(withEscapes | escapeAsError, codePage, text, capacity);
    }
    Converted<char> fromUnicodeCheckedForScript(
        Text text, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return fromUnicodeChecked(text, capacity, codePageOf(font, script));
    }
    std::optional<std::size_t> measure(unsigned flags, int codePage, FontID font, Text text) const
    {
        if (!isCodePageSupported(codePage))
            return std::nullopt;
        return fromUnicodeWithFallback(flags, codePage, font, text, 0).output.size();
    }
    // Takes what it converted off the text. A full output is no failure.
    Converted<char> fromUnicodeIncremental(
        unsigned flags, int codePage, FontID font, Text& text, std::size_t capacity) const
    {
        if (!hasCodec(codePage, font))
            return {CodecResult::platformFailure};
        auto converted = Encode(flags | keepCharactersWhole, codePage, text, capacity);
        text.remove_prefix(converted.consumed);
        if (converted.result == CodecResult::outputTooSmall)
            converted.result = CodecResult::done;
        return converted;
    }
    Converted<char> fromUnicodeWithFallback(
        unsigned flags, int codePage, FontID font, Text text, std::size_t capacity) const
    {
        if (hasCodec(codePage, font))
            return Encode(flags, codePage, text, capacity);
        return convertByPlatform(false, codePage, font, Encode(0, 1200, text).output, capacity);
    }
};

template <class Unit> class WRToUnicodeTranslator : public WRUnicodeTranslatorImpl {
public:
    using Text = std::basic_string<Unit>;
    using WRUnicodeTranslatorImpl::WRUnicodeTranslatorImpl;

    Text toUnicode(std::string_view bytes, std::size_t capacity, int codePage) const
    {
        auto converted = Decode<Unit>(0, codePage, bytes, capacity);
        return converted.result == CodecResult::done ? std::move(converted.output) : Text();
    }
    Text toUnicodeForScript(
        std::string_view bytes, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return toUnicode(bytes, capacity, codePageOf(font, script));
    }
    // 0 when the code stands for nothing.
    Unit fontCodeToUnicode(std::uint32_t code, FontID font) const
    {
        IWRFontAccess& access = *context_.getFontAccess();
        const int codePage = context_.getFontInfo()->getCodePage(font);
        const CMap cmap = codePage ? access.getCMap(singleByteCMapID) : nullptr;
        if (!cmap)
            return 0;
        const std::uint32_t value = access.mapCodes(cmap, code);
        access.releaseCMap(cmap);
        const char bytes[] = {static_cast<char>(value >> 8), static_cast<char>(value)};
        return toUnicode(std::string_view(bytes, 2).substr(value <= 0xFF), 1, codePage)[0];
    }
    std::optional<std::size_t> measureToUnicode(
        unsigned flags, int codePage, FontID font, std::string_view bytes) const
    {
        if (!isCodePageSupported(codePage))
            return std::nullopt;
        return toUnicodeIncremental(flags, codePage, font, bytes, 0).output.size();
    }
    // Takes what it converted off the bytes, and all of them after an error. A full output is none.
    Converted<Unit> toUnicodeIncremental(unsigned flags, int codePage, FontID font,
        std::string_view& bytes, std::size_t capacity) const
    {
        Converted<Unit> converted;
        if (hasCodec(codePage, font)) {
            converted = Decode<Unit>(flags | keepCharactersWhole, codePage, bytes, capacity);
        } else {
            const auto units = convertByPlatform(true, codePage, font, bytes, 2 * capacity);
            converted = {units.result, Decode<Unit>(0, 1200, units.output).output, units.consumed};
        }
        if (converted.result != CodecResult::done
            && converted.result != CodecResult::outputTooSmall) {
            bytes.remove_prefix(bytes.size());
            return {converted.result};
        }
        bytes.remove_prefix(converted.consumed);
        converted.result = CodecResult::done;
        return converted;
    }
    Converted<Unit> toUnicodeFull(unsigned flags, int codePage, FontID font, std::string_view bytes,
        std::size_t capacity) const
    {
        return hasCodec(codePage, font) ? Decode<Unit>(flags, codePage, bytes, capacity)
                                        : Converted<Unit>{CodecResult::noCodec};
    }
};

}
