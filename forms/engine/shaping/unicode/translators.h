#pragma once

#include "forms/engine/shaping/types.h"
#include "forms/engine/shaping/unicode/codec.h"

#include <optional>

// Conversions by our own codecs, or by the font engine for symbol fonts and the code pages of East
// Asia. A font is one of the library's font context, or null. A capacity of 0 is no limit. The
// plain conversions give an empty text for any failure.
namespace shaping {

class WRUnicodeTranslatorImpl {
public:
    static bool isCodePageSupported(int codePage);

protected:
    // 0 when text in that font and script isn't converted. An unknown script is the system's.
    static int codePageOf(FontID font, ScriptCode script);
};

class WRFromUnicodeTranslator : public WRUnicodeTranslatorImpl {
public:
    using Text16 = std::u16string_view;
    using Text32 = std::u32string_view;
    using Bytes = Converted<char>;

    std::string fromUTF16(Text16 text, std::size_t capacity, int codePage) const;
    std::string fromUTF32(Text32 text, std::size_t capacity, int codePage) const;
    std::string fromUTF16ForScript(
        Text16 text, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return fromUTF16(text, capacity, codePageOf(font, script));
    }
    std::string fromUTF32ForScript(
        Text32 text, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return fromUTF32(text, capacity, codePageOf(font, script));
    }

    // These stop with CodecResult::unmappable at a character that the code page lacks.
    Bytes fromUTF16Checked(Text16 text, std::size_t capacity, int codePage) const
    {
        return Encode(withEscapes | escapeAsError, codePage, text, capacity);
    }
    Bytes fromUTF32Checked(Text32 text, std::size_t capacity, int codePage) const
    {
        return Encode(withEscapes | escapeAsError, codePage, text, capacity);
    }
    Bytes fromUTF16CheckedForScript(
        Text16 text, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return fromUTF16Checked(text, capacity, codePageOf(font, script));
    }
    Bytes fromUTF32CheckedForScript(
        Text32 text, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return fromUTF32Checked(text, capacity, codePageOf(font, script));
    }

    // Nothing for a code page that isn't supported.
    std::optional<std::size_t> measureUTF16(
        unsigned flags, int codePage, FontID font, Text16 text) const;
    std::optional<std::size_t> measureUTF32(
        unsigned flags, int codePage, FontID font, Text32 text) const;
    // These take what they converted off the text, and need a codec. A full output is no failure.
    Bytes fromUTF16Incremental(
        unsigned flags, int codePage, FontID font, Text16& text, std::size_t capacity) const;
    Bytes fromUTF32Incremental(
        unsigned flags, int codePage, FontID font, Text32& text, std::size_t capacity) const;
    Bytes fromUTF16WithFallback(
        unsigned flags, int codePage, FontID font, Text16 text, std::size_t capacity) const;
    Bytes fromUTF32WithFallback(
        unsigned flags, int codePage, FontID font, Text32 text, std::size_t capacity) const;
};

class WRToUnicodeTranslator : public WRUnicodeTranslatorImpl {
public:
    using Bytes = std::string_view;

    std::u16string toUTF16(Bytes bytes, std::size_t capacity, int codePage) const;
    std::u32string toUTF32(Bytes bytes, std::size_t capacity, int codePage) const;
    std::u16string toUTF16ForScript(
        Bytes bytes, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return toUTF16(bytes, capacity, codePageOf(font, script));
    }
    std::u32string toUTF32ForScript(
        Bytes bytes, std::size_t capacity, FontID font, ScriptCode script) const
    {
        return toUTF32(bytes, capacity, codePageOf(font, script));
    }
    // 0 when the code stands for nothing.
    char16_t fontCodeToUTF16(std::uint32_t code, FontID font) const;
    char32_t fontCodeToUTF32(std::uint32_t code, FontID font) const;

    // In code points; nothing for a code page that isn't supported.
    std::optional<std::size_t> measureToUnicode(
        unsigned flags, int codePage, FontID font, Bytes bytes) const;
    // These take what they converted off the bytes, and all of them after an error. A full output
    // is none.
    Converted<char16_t> toUTF16Incremental(
        unsigned flags, int codePage, FontID font, Bytes& bytes, std::size_t capacity) const;
    Converted<char32_t> toUTF32Incremental(
        unsigned flags, int codePage, FontID font, Bytes& bytes, std::size_t capacity) const;
    // These need a codec.
    Converted<char16_t> toUTF16Full(
        unsigned flags, int codePage, FontID font, Bytes bytes, std::size_t capacity) const;
    Converted<char32_t> toUTF32Full(
        unsigned flags, int codePage, FontID font, Bytes bytes, std::size_t capacity) const;
};

// The translators keep nothing from call to call, and so are always there.
const WRFromUnicodeTranslator& WRGetFromUnicodeTranslator();
const WRToUnicodeTranslator& WRGetToUnicodeTranslator();

}
