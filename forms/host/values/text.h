#pragma once

#include "forms/host/values/host_memory.h"
#include "pellumo/api/types.h"

#include <initializer_list>
#include <string>
#include <string_view>

namespace CAS {

// The forms in which a text is read from bytes and written to them. Some need a code beside them.
enum class TextFormat {
    pdf = 0, // PDFDocEncoding, or UTF-16BE after the mark FE FF
    script = 1, // the host's bytes of the writing script that the code names
    encoded = 2, // the host's bytes in the encoding that the code names
    platform = 3, // as `encoded`, in the encoding of the platform
    userInterface = 4, // as `encoded`, in the encoding of the user interface
    unicode = 5, // in the Unicode form that the code names
    markedUTF16 = 6, // UTF-16BE after the mark FE FF; when read, the same as `pdf`
};

// Unicode forms; the host has more.
enum : std::int16_t {
    unicodeBigEndian = 0,
    unicodeHostOrder = 1, // UTF-16 in the order of this machine
    unicodeUTF8 = 2,
};

// The code of a format for callers who have none of their own.
std::int32_t GetTextEncodingForFormat(TextFormat format);

// Owns a host text. A holder may also hold none; that counts as empty everywhere, but sorts before
// any text. Host errors pass through to the caller.
class Text {
public:
    // An empty text. A holder without one comes from fromTextHandle(nullptr).
    Text();
    Text(const Text& other);
    Text(Text&& other) noexcept;
    ~Text() { clear(); }
    Text& operator=(Text other) noexcept;

    static Text fromTextHandle(HostText text); // a copy of it
    static Text own(HostText text); // the text itself
    static Text fromBytes(
        const char* bytes, TextFormat format = TextFormat::pdf, std::int32_t code = 0);
    static Text fromUTF8(std::string_view bytes);
    static Text fromInt(std::int32_t value);
    static Text fromChar(char c);
    static Text concat(const Text& first, const Text& second);
    // The text of a name, a string or a stream; an empty one of any other object. With `useScript`
    // the bytes are read in that writing script or, when it is -1, in the platform's encoding. No
    // text for an empty stream.
    static Text fromCosObject(CosObj object, bool useScript = false, std::int32_t script = -1);

    // Lent; null when there is none.
    HostText handle() const { return text_; }
    // Hands the text over.
    HostText release();
    // Makes an empty text when there is none.
    void ensure();
    // No text any more.
    void clear();

    // What follows replaces the text. Null bytes count as the empty string.
    void setFromBytes(const char* bytes, TextFormat format, std::int32_t code = 0);
    void setFromBytesEx(std::string_view bytes, TextFormat format, std::int32_t code = 0);
    void setFromUnicode(std::u16string_view units);
    void setFromUTF8(std::string_view bytes);
    void setFromScriptCode(std::int16_t uiString); // the user-interface string of that number
    void adopt(std::int32_t value); // the decimal digits of the number

    // The bytes, lent until the text changes or is asked for others; null for an empty text.
    std::string_view getBytes(TextFormat format, std::int32_t code = 0) const;
    std::string getBytesCopy(TextFormat format, std::int32_t code = 0) const;
    std::size_t byteLength(TextFormat format, std::int32_t code = 0) const;
    std::u16string_view units() const; // UTF-16, lent in the same way
    std::size_t utf16Length() const { return units().size(); }
    std::string utf8() const { return getBytesCopy(TextFormat::unicode, unicodeUTF8); }
    std::int32_t toInt() const; // 0 unless it starts with a number
    Atom toAtom() const; // Atom::none for an empty text

    bool isEmpty() const;
    // Below 0, 0 or above 0.
    int compare(const Text& other) const;
    // Where the other text first occurs, in UTF-16 units; -1 when it doesn't, 0 for an empty one.
    std::int32_t compareUnicode(const Text& other) const;

    void append(HostText text);
    void append(const Text& other) { append(other.handle()); }
    void appendInt(std::int32_t value, int radix = 10); // the sign is written for radix 10 only
    void appendUInt(std::uint32_t value, int radix = 10);
    void replace(const Text& find, const Text& with); // every occurrence
    void replaceCString(const char* placeholder, const Text& with); // such as "%1"
    // Every "%1" gives way to the first text, "%2" to the next, and so on. What these hold stays: a
    // file may be called "100%2 sure".
    void fillIn(std::initializer_list<Text> texts);
    // Empties the text and keeps the host's object; callers rely on the text being empty then.
    void normalizeLineEnds();
    // All spaces, or those at both ends; no text is left when nothing else was there.
    void removeSpaces(bool all);
    // Writes the digits of one script in those of another; both are named by their digit zero. The
    // text stays as it is when either is not known.
    void convertDigits(char16_t fromZero, char16_t toZero);

    // Takes the piece between two markers, searching from a byte offset of the UTF-16 text. An
    // empty start marker matches at once; without an end marker the piece runs to the end of the
    // text. The offset behind the end marker; 0 when there is nothing to take.
    std::int32_t splitAtLength(
        std::int32_t offset, const Text& startMarker, const Text& endMarker, Text& out) const;
    // Takes one field of a comma-separated list and moves the position, again a byte offset of the
    // UTF-16 text, behind its comma. False when the field is empty or there is no more.
    bool nextCSVField(std::int32_t& position, Text& out) const;

private:
    explicit Text(HostText text)
        : text_(text)
    {
    }

    HostText text_ = nullptr;
    mutable HostMemory<char> bytes_; // what getBytes had to make itself
};

}
