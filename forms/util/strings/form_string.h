#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>
#include <vector>

namespace CAS {
class Text;
}

// The text of the forms code: bytes in one of several encodings, or UTF-16BE behind the mark FE FF.
// PDFDocEncoding and UTF-16BE are the two forms of a PDF text string.
//
// A FormString is a value: copies share their bytes until one of them changes. It may be null,
// which is no string at all and not the empty string; every operation takes a null string and
// answers as for an empty one unless it says otherwise. Used on the host's main thread only.
class FormString {
public:
    enum Kind : std::uint32_t {
        uiEncoding = 0,
        pdfDocEncoding = 1,
        utf16 = 2,
        detect = 3, // given with bytes: UTF-16 when they start with FE FF, else PDFDocEncoding
        pdfText = 3, // as a target: PDFDocEncoding where that holds every character, else UTF-16
        japanese = 4,
        hostEncoding = 5,
        roman = 6,
        cyrillic = 7,
        arabic = 8,
        hebrew = 9,
        centralEuropean = 10,
        greek = 11,
        turkish = 12,
        traditionalChinese = 13,
        simplifiedChinese = 14,
        korean = 15,
        platformEncoding = 16,
        croatian = 17,
        icelandic = 18,
        romanian = 19,
        ukrainian = 20,
        bestFit = 22, // as a target: the kind that suits the text best
    };

    FormString() = default;
    // A copy of the bytes up to their terminator: a zero byte, or a zero unit for UTF-16. Null
    // bytes give an empty string. A language escape in front of UTF-16 text becomes its language
    // and country.
    FormString(const char* bytes, Kind kind);
    // All of the bytes.
    FormString(std::string_view bytes, Kind kind);

    FormString(const FormString& other);
    FormString(FormString&& other) noexcept;
    FormString& operator=(const FormString& other);
    FormString& operator=(FormString&& other) noexcept;
    ~FormString();

    // In PDFDocEncoding, such as words of our own.
    static FormString plain(const char* text) { return {text, pdfDocEncoding}; }
    static FormString plain(std::string_view text) { return {text, pdfDocEncoding}; }
    static FormString fromResource(std::int32_t uiStringId);
    static FormString fromText(HostText text); // a null text gives an empty string
    // Null and numbers, names and strings as their text; "<<dict>>", "[array]", the data of a
    // stream.
    static FormString fromCosObj(CosObj object);

    // Whether there is a string at all, be it empty.
    explicit operator bool() const { return record_ != nullptr; }
    bool isEmpty() const;
    bool isBlank() const; // empty, or starting with a zero character

    Kind kind() const; // never detect or pdfText; uiEncoding for null
    // The bytes in use, with the mark of UTF-16 text. A zero byte follows them, or a zero unit.
    std::string_view bytes() const;
    const char* data() const; // null for a null string
    int length() const; // in bytes, with the mark
    std::u16string units() const; // as UTF-16, without the mark
    // ISO 639 and ISO 3166 codes, first letter in the high byte; 0 for none.
    std::uint16_t language() const;
    std::uint16_t country() const;
    std::uint32_t hash() const; // of the bytes; 0 for null alone

    // The bytes must be those of the kind, the mark included. Language and country stay.
    void setBytes(std::string_view bytes, Kind kind);
    void appendBytes(std::string_view bytes);
    void setLocale(std::uint16_t language, std::uint16_t country);
    void clear(); // to an empty string of the same kind; null stays null
    // Makes the string null. Its bytes are overwritten as soon as no copy shares them.
    void wipe();

    // Characters. Indexes count them (code points; bytes of other text than UTF-16) from 0, offsets
    // count bytes. Single-byte characters are read as PDFDocEncoding.

    int charCount() const;
    char32_t charAt(int index) const; // 0 when out of range
    char32_t lastChar() const; // 0 when empty
    int lastCharOffset() const; // -1 when empty
    int offsetOf(int index) const; // -1 when out of range
    // Read the character at the cursor, an offset, and step over it or back; false at the ends.
    bool nextChar(char32_t& character, int& cursor) const;
    bool previousChar(char32_t& character, int& cursor) const;

    // Searching: an index or -1.

    int findChar(char32_t character, int start = 0) const;
    int findLastChar(char32_t character) const;
    int find(const FormString& pattern, int start = 0) const;

    // Appends text of any kind; a string without text takes over the other one. Null adds nothing.
    FormString& append(const FormString& other);
    FormString& appendCString(const char* text);

    // Editing keeps the kind, to which other texts are converted. A null string stays null.

    void appendAsOwnKind(const FormString& other);
    void appendChar(char32_t character);
    void prepend(const char* text);
    void keepChars(int count); // 0 keeps all
    void dropChars(int count); // from the start
    void truncateUnits(int count);
    void trim();
    // Every occurrence; false when one of the three is null.
    bool replace(const FormString& what, const FormString& by);
    // Replaces the characters first to last, both included. False for kinds that are no PDF text.
    bool replaceRange(const FormString& by, int first, int last);

    // Parts, in the kind of the whole.

    FormString substring(int start, int count = -1) const; // -1: all the rest
    // The pieces between characters of `separators`. With maxPieces above 0 there are exactly that
    // many, the last one holding all the rest.
    std::vector<FormString> split(const FormString& separators, int maxPieces = 0) const;

    // Encodings

    // Characters that a single-byte kind can't hold become bullets; the result is then false.
    bool convertTo(Kind kind);
    FormString as(Kind kind) const; // a converted copy
    // The same of a text that comes from a PDF object; pdfText leaves it as it is stored.
    FormString storedAs(Kind kind) const { return kind == pdfText ? *this : as(kind); }
    Kind guessKind() const;
    Kind bestKind(Kind wanted) const;
    CAS::Text toText() const;

    // Comparing: below 0, 0 or above 0; 0 when either is null.

    int compareChars(const FormString& other) const;
    int compareNoCase(const FormString& other) const;
    int compare(const FormString& other) const; // by kind, then by characters
    // The same characters, whatever the kinds; null equals null alone.
    friend bool operator==(const FormString& a, const FormString& b);

private:
    struct Record;
    void takeLanguage(std::string_view bytes);
    Record& edit();
    void release();

    Record* record_ = nullptr;
};

std::int32_t KindToHostEncoding(FormString::Kind kind);
FormString::Kind HostEncodingToKind(std::int32_t encoding);
